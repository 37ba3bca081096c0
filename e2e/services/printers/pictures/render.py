"""Renders pictures for the cameras of stand-in printers: good prints and failed ones.

blender -b --factory-startup -P render.py [-- NAME ...]
"""

import math
import random
import sys
from pathlib import Path

import bpy
from mathutils import Vector

HERE = Path(__file__).parent
RED, TEAL = (0.75, 0.07, 0.03), (0.02, 0.32, 0.28)


def material(name, color, rough=0.5):
    made = bpy.data.materials.new(name)
    made.use_nodes = True
    skin = made.node_tree.nodes["Principled BSDF"]
    skin.inputs["Base Color"].default_value = (*color, 1)
    skin.inputs["Roughness"].default_value = rough
    return made


def box(size, at, skin, bevel=0.0, turn=(0, 0, 0)):
    bpy.ops.mesh.primitive_cube_add(size=1, location=at, rotation=turn)
    made = bpy.context.object
    made.scale = size
    bpy.ops.object.transform_apply(location=False, rotation=False)
    if bevel:
        made.modifiers.new("", "BEVEL").width = bevel
    made.data.materials.append(skin)
    return made


def printer(head_height, head_x=0.0):
    """Adds the printer. Sizes are in centimeters, and the top of the plate is at z = 0."""
    dark = material("frame", (0.02, 0.02, 0.025), 0.4)
    steel = material("steel", (0.35, 0.35, 0.38), 0.3)
    white = material("head", (0.8, 0.8, 0.78), 0.4)
    yellow = material("badge", (0.8, 0.45, 0.08), 0.5)
    box((24, 24, 0.6), (0, 0, -0.3), material("plate", (0.07, 0.07, 0.075), 0.7))
    line = material("lines", (0.16, 0.16, 0.17), 0.8)
    for i in range(-5, 6):
        box((0.06, 23, 0.02), (i * 2.2, 0, 0.005), line)
        box((23, 0.06, 0.02), (0, i * 2.2, 0.005), line)
    box((80, 80, 1), (0, 0, -4), material("table", (0.42, 0.27, 0.16), 0.6))
    box((80, 1, 60), (0, 26, 20), material("wall", (0.5, 0.42, 0.34), 0.9))
    for side in (-1, 1):
        box((2, 2, 44), (side * 15, 8, 17), dark, 0.2)
    rail = head_height + 4.5
    box((32, 1.2, 1.6), (0, 7, rail), steel, 0.1)
    box((5, 5, 5.5), (head_x, 3, rail), white, 0.5)
    box((2.6, 0.3, 2), (head_x, 0.45, rail), yellow, 0.1)
    bpy.ops.mesh.primitive_cone_add(
        radius1=0.15, radius2=1, depth=1.6, location=(head_x, 2.2, head_height + 0.9)
    )
    bpy.context.object.data.materials.append(material("nozzle", (0.6, 0.35, 0.1), 0.3))


def vase(height, skin):
    """Adds a twisted vase of 12 cm, printed up to `height`."""
    layers, around = max(2, int(height * 4)), 96
    points, faces = [], []
    for layer in range(layers + 1):
        z = height * layer / layers
        for i in range(around):
            angle = math.tau * i / around
            r = 3.2 + 1.1 * math.sin(z / 12 * math.pi * 0.9) + 0.3 * math.cos(8 * angle)
            turned = angle + z * 0.09
            points.append((r * math.cos(turned), r * math.sin(turned) + 2, z))
    for layer in range(layers):
        for i in range(around):
            a, b = layer * around + i, layer * around + (i + 1) % around
            faces.append((a, b, b + around, a + around))
    faces.append(tuple(range(around))[::-1])
    mesh = bpy.data.meshes.new("vase")
    mesh.from_pydata(points, [], faces)
    made = bpy.data.objects.new("vase", mesh)
    made.modifiers.new("", "SOLIDIFY").thickness = 0.15
    mesh.materials.append(skin)
    bpy.context.collection.objects.link(made)


def tangle(skin, strands, middle, reach, seed=4):
    luck = random.Random(seed)
    for _ in range(strands):
        curve = bpy.data.curves.new("strand", "CURVE")
        curve.dimensions, curve.bevel_depth, curve.resolution_u = "3D", 0.05, 8
        spline = curve.splines.new("BEZIER")
        spline.bezier_points.add(13)
        at = Vector(middle) + Vector([luck.gauss(0, reach * 0.5) for _ in range(3)])
        for point in spline.bezier_points:
            at += Vector([luck.gauss(0, reach * 0.45) for _ in range(3)])
            at = at.lerp(Vector(middle), 0.22)
            at.z = max(0.08, at.z)
            point.co = at
            point.handle_left_type = point.handle_right_type = "AUTO"
        curve.materials.append(skin)
        bpy.context.collection.objects.link(bpy.data.objects.new("strand", curve))


def fine():
    printer(8.5, 2)
    vase(8, material("print", TEAL))


def half():
    printer(3.6, -2)
    vase(3, material("print", TEAL))


def spaghetti():
    printer(8)
    red = material("print", RED)
    box((6, 5, 3.4), (-3.5, 1.5, 1.7), red, 0.2, (0, 0, 0.2))
    tangle(red, 46, (1.5, 0, 2.2), 3.4)


def loose():
    """A print that was knocked over and dragged to the edge of the plate."""
    printer(8, 1)
    red = material("print", RED)
    box((4, 4, 8), (-6, -4, 2), red, 0.3, (0.1, math.pi / 2, 0.7))
    tangle(red, 7, (1, 1.5, 4), 2.2, 9)


def empty():
    printer(12, -6)


def lights():
    world = bpy.data.worlds.new("room")
    world.use_nodes = True
    world.node_tree.nodes["Background"].inputs[0].default_value = (0.55, 0.5, 0.45, 1)
    world.node_tree.nodes["Background"].inputs[1].default_value = 0.5
    bpy.context.scene.world = world
    for at, power, size in (((-18, -14, 26), 9000, 8), ((20, -20, 18), 3500, 10)):
        bpy.ops.object.light_add(type="AREA", location=at)
        lamp = bpy.context.object
        lamp.data.energy, lamp.data.size = power, size
        lamp.rotation_euler = (Vector((0, 0, 3)) - Vector(at)).to_track_quat("-Z", "Y").to_euler()


def picture(name, scene):
    bpy.ops.wm.read_factory_settings(use_empty=True)
    scene()
    lights()
    at = Vector((7, -27, 17))
    bpy.ops.object.camera_add(location=at)
    camera = bpy.context.object
    camera.rotation_euler = (Vector((0, 1, 4.2)) - at).to_track_quat("-Z", "Y").to_euler()
    camera.data.lens = 38
    made = bpy.context.scene
    made.camera = camera
    made.render.engine = "CYCLES"
    made.cycles.samples, made.cycles.use_denoising = 400, False
    made.view_settings.view_transform = "AgX"
    made.render.resolution_x, made.render.resolution_y = 640, 480
    made.render.image_settings.file_format = "JPEG"
    made.render.image_settings.quality = 82
    made.render.filepath = str(HERE / f"{name}.jpg")
    bpy.ops.render.render(write_still=True)


scenes = {f.__name__: f for f in (fine, half, spaghetti, loose, empty)}
wanted = sys.argv[sys.argv.index("--") + 1 :] if "--" in sys.argv else scenes
for one in wanted:
    picture(one, scenes[one])
