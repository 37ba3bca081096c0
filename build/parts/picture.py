"""Renders the Library's picture of a part. All pictures have the same light, lens and plastic.

A part can change its picture with `look`:

    tilt    the camera's angle above the horizon, in degrees
    turn    the camera's angle around the part, in degrees
    zoom    how large the part is shown: 1 is the usual size
    dark    True for lamps: the room is dark
    wall    True for things that hang on a wall: they get no shadow on the ground
    facets  True for designs with many flat faces: the edges between the faces are drawn sharp
"""

import math
import tempfile
from pathlib import Path

import bpy
import numpy as np
from mathutils import Matrix, Vector

LENS = 85
FAR = 9.0
# The width of the picture at the object's distance, in scene units.
FRAME = FAR * 36 / LENS

# Each light has a position, a size, a strength and a color.
LIGHTS = [
    ((-4.2, -4.0, 6.2), 3.4, 520, (1, 0.95, 0.87)),
    ((5.5, -4.5, 2.6), 5, 120, (0.86, 0.92, 1)),
    ((2.5, 5.5, 5.0), 3, 330, (1, 0.97, 0.93)),
]


def draw(bodies, file, look=None, size=400, samples=64, threads=0):
    """Saves a picture of the bodies as JPEG or PNG. Doesn't change the bodies."""
    look = look or {}
    points = np.concatenate([b.points for b in bodies])
    low, high = points.min(0), points.max(0)
    span = high - low
    flatness = span[2] / max(span[0], span[1], 1e-6)
    tilt = look.get('tilt', 60 if flatness < 0.16 else 36 if flatness < 0.42 else 17)
    turn = look.get('turn', 10 if tilt > 50 else 22)
    scene = fresh(size, samples, threads)
    view, place = framed(points, tilt, turn, look.get('zoom', 1))
    objects = [shown(scene, b, place, i, 5 if look.get('facets') else 38) for i, b in enumerate(bodies)]
    camera(scene, view)
    for at, wide, power, tint in LIGHTS:
        light(scene, at, wide, power * (0.2 if look.get('dark') else 1), tint, turn)
    world(scene, 0.16 if look.get('dark') else 0.55)
    with tempfile.TemporaryDirectory() as folder:
        body = rendered(scene, folder)
        shade = None
        if not look.get('wall'):
            ground(scene, float((place @ Vector((0, 0, low[2])))[2]))
            for o in objects:
                o.visible_camera = False
            scene.render.resolution_percentage = 50
            scene.cycles.samples = max(8, samples // 3)
            shade = rendered(scene, folder)[..., 3]
    save(composed(body, shade, look.get('dark')), file)


def fresh(size, samples, threads):
    for data in (
        bpy.data.objects,
        bpy.data.meshes,
        bpy.data.materials,
        bpy.data.lights,
        bpy.data.cameras,
        bpy.data.images,
    ):
        for one in list(data):
            data.remove(one)
    scene = bpy.context.scene
    scene.render.engine = 'CYCLES'
    scene.cycles.device = 'CPU'
    scene.cycles.samples = samples
    scene.cycles.use_denoising = False
    scene.cycles.use_adaptive_sampling = True
    scene.cycles.adaptive_threshold = 0.02
    scene.cycles.max_bounces = 3
    scene.cycles.diffuse_bounces = 2
    scene.cycles.sample_clamp_indirect = 2
    scene.cycles.caustics_reflective = False
    scene.render.threads_mode = 'FIXED' if threads else 'AUTO'
    if threads:
        scene.render.threads = threads
    scene.render.film_transparent = True
    scene.render.resolution_x = scene.render.resolution_y = size
    scene.render.resolution_percentage = 100
    scene.render.image_settings.file_format = 'PNG'
    scene.render.image_settings.color_mode = 'RGBA'
    scene.view_settings.view_transform = 'Khronos PBR Neutral'
    return scene


def framed(points, tilt, turn, zoom):
    """Returns the direction of the camera, and the matrix that scales each object so that all look equally
    large in their pictures."""
    a, b = math.radians(tilt), math.radians(turn)
    back = Vector((math.sin(b) * math.cos(a), -math.cos(b) * math.cos(a), math.sin(a)))
    view = back.to_track_quat('Z', 'Y').to_matrix()
    p = points if len(points) < 60000 else points[:: len(points) // 60000 + 1]
    middle = (p.min(0) + p.max(0)) / 2
    q = (p - middle) @ np.array(view)
    scale, shift = 1 / max(np.ptp(q[:, 0]), 1e-6), np.zeros(3)
    for _ in range(8):
        s = q * scale + shift
        flat = s[:, :2] * (FAR / (FAR - s[:, 2]))[:, None]
        low, high = flat.min(0), flat.max(0)
        w, h = (high - low) / FRAME
        k = min(0.84 / w, 0.8 / h, 0.66 / math.sqrt(w * h)) * zoom
        scale *= k
        shift[:2] = (shift[:2] - (low + high) / 2) * k
    offset = view @ Vector(shift) - Vector(middle) * scale
    return view, Matrix.Translation(offset) @ Matrix.Scale(scale, 4)


def shown(scene, body, place, rank, crease=38):
    mesh = bpy.data.meshes.new(body.name)
    tris = body.triangles()
    mesh.vertices.add(len(body.points))
    mesh.vertices.foreach_set('co', body.points.astype(np.float32).ravel())
    mesh.loops.add(tris.size)
    mesh.loops.foreach_set('vertex_index', tris.ravel().astype(np.int32))
    mesh.polygons.add(len(tris))
    mesh.polygons.foreach_set('loop_start', np.arange(0, tris.size, 3, dtype=np.int32))
    mesh.polygons.foreach_set('use_smooth', np.ones(len(tris), bool))
    mesh.update(calc_edges=True)
    # Moves each body's surface outward by a tiny, different amount. Two faces in exactly the same plane would
    # be rendered black.
    normals = np.empty(len(body.points) * 3, np.float32)
    mesh.vertex_normals.foreach_get('vector', normals)
    out = rank % 12 * 2e-4 / place.median_scale
    mesh.vertices.foreach_set('co', (body.points + normals.reshape(-1, 3) * out).astype(np.float32).ravel())
    mesh.set_sharp_from_angle(angle=math.radians(crease))
    if np.ndim(body.glow):
        glow = mesh.attributes.new('glow', 'FLOAT', 'POINT')
        glow.data.foreach_set('value', np.asarray(body.glow, np.float32))
    mesh.materials.append(plastic(body))
    one = bpy.data.objects.new(body.name, mesh)
    one.matrix_world = place
    scene.collection.objects.link(one)
    return one


def linear(color):
    c = np.array([int(color[i : i + 2], 16) / 255 for i in (1, 3, 5)])
    return (*np.where(c <= 0.04045, c / 12.92, ((c + 0.055) / 1.055) ** 2.4), 1)


def plastic(body):
    material = bpy.data.materials.new(body.name)
    material.use_nodes = True
    nodes, links = material.node_tree.nodes, material.node_tree.links
    shader = nodes['Principled BSDF']
    shader.inputs['Base Color'].default_value = linear(body.color)
    shader.inputs['Roughness'].default_value = 0.5
    shader.inputs['Specular IOR Level'].default_value = 0.35
    edge = nodes.new('ShaderNodeBevel')
    edge.samples = 4
    edge.inputs['Radius'].default_value = 0.012
    links.new(edge.outputs[0], shader.inputs['Normal'])
    if np.ndim(body.glow) or body.glow:
        warm = [a * b for a, b in zip(linear(body.color), (1, 0.78, 0.5, 1))]
        shader.inputs['Emission Color'].default_value = warm
        if np.ndim(body.glow):
            value = nodes.new('ShaderNodeAttribute')
            value.attribute_name = 'glow'
            links.new(value.outputs['Fac'], shader.inputs['Emission Strength'])
        else:
            shader.inputs['Emission Strength'].default_value = body.glow
    return material


def camera(scene, view):
    data = bpy.data.cameras.new('camera')
    data.lens = LENS
    one = bpy.data.objects.new('camera', data)
    one.matrix_world = Matrix.Translation(view @ Vector((0, 0, FAR))) @ view.to_4x4()
    scene.collection.objects.link(one)
    scene.camera = one


def light(scene, at, wide, power, tint, turn):
    """Adds a light. Lights turn with the camera, so that all pictures are lit from the same side."""
    data = bpy.data.lights.new('light', 'AREA')
    data.size, data.energy, data.color = wide, power, tint
    one = bpy.data.objects.new('light', data)
    at = Matrix.Rotation(math.radians(turn), 3, 'Z') @ Vector(at)
    one.matrix_world = Matrix.Translation(at) @ at.to_track_quat('Z', 'Y').to_matrix().to_4x4()
    scene.collection.objects.link(one)


def world(scene, strength):
    scene.world = scene.world or bpy.data.worlds.new('world')
    scene.world.use_nodes = True
    back = scene.world.node_tree.nodes['Background']
    back.inputs[0].default_value = (1, 0.97, 0.93, 1)
    back.inputs[1].default_value = strength


def ground(scene, z):
    mesh = bpy.data.meshes.new('ground')
    mesh.from_pydata([(-20, -20, z), (20, -20, z), (20, 20, z), (-20, 20, z)], [], [(0, 1, 2, 3)])
    one = bpy.data.objects.new('ground', mesh)
    one.is_shadow_catcher = True
    scene.collection.objects.link(one)


def rendered(scene, folder):
    scene.render.filepath = str(Path(folder) / 'picture.png')
    bpy.ops.render.render(write_still=True)
    image = bpy.data.images.load(scene.render.filepath)
    w, h = image.size
    pixels = np.empty(w * h * 4, np.float32)
    image.pixels.foreach_get(pixels)
    bpy.data.images.remove(image)
    return pixels.reshape(h, w, 4)


def blurred(a, radius):
    k = np.exp(-0.5 * (np.arange(-3 * radius, 3 * radius + 1) / max(radius, 1)) ** 2)
    k /= k.sum()
    for axis in (0, 1):
        a = np.pad(a, [(3 * radius, 3 * radius) if i == axis else (0, 0) for i in (0, 1)], mode='edge')
        a = np.apply_along_axis(np.convolve, axis, a, k, 'valid')
    return a


def composed(body, shade, dark):
    size = len(body)
    y, x = np.mgrid[0:size, 0:size] / (size - 1) - 0.5
    away = np.clip(np.hypot(x, y - 0.02) / 0.7, 0, 1)[..., None] ** 1.5
    middle, edge = (
        ((0.30, 0.25, 0.25), (0.13, 0.12, 0.16)) if dark else ((0.962, 0.932, 0.878), (0.890, 0.845, 0.765))
    )
    paper = np.array(middle) * (1 - away) + np.array(edge) * away
    if shade is not None:
        shade = blurred(shade, max(1, size // 130)).repeat(2, 0).repeat(2, 1)[:size, :size]
        shade = blurred(shade, max(1, size // 200))[..., None] * (0.5 if dark else 0.8)
        paper = paper * (1 - shade) + paper * np.array((0.42, 0.30, 0.20)) * shade
    a = body[..., 3:]
    return body[..., :3] * a + paper * (1 - a)


def save(picture, file):
    h, w, _ = picture.shape
    image = bpy.data.images.new('out', w, h)
    image.pixels.foreach_set(np.dstack([picture, np.ones((h, w))]).astype(np.float32).ravel())
    image.file_format = 'PNG' if str(file).endswith('.png') else 'JPEG'
    image.filepath_raw = str(file)
    image.save(quality=84)
    bpy.data.images.remove(image)
