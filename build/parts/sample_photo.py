"""Renders the sample photo for photo designs: a family and their dog on a beach. They are seen from behind,
so that it could be any family."""

from math import radians

import bpy
import numpy as np
from commands.making import parts_starter
from edit import figures
from figure import clothes
from scene import parts

# Figure, clothes and arm angles, then position, height in meters and turn in degrees.
PEOPLE = [
    ('body_man', (), {'arm_r': -6}, (-0.54, 0), 1.80, 5),
    ('body_woman', (('dress', {'length': 1.3}),), {'arm_l': -6}, (0.52, 0.02), 1.70, -5),
    ('body_child', (), {'arm_l': 84, 'arm_r': 84}, (0, -0.05), 1.16, 0),
    ('animal_dog', (), {}, (1.16, -0.35), 0.74, -12),
]


def take(file, size=600, samples=128):
    family = [walker(*one) for one in PEOPLE]
    for o in list(bpy.data.objects):
        bpy.data.objects.remove(o)
    for bits in family:
        for points, faces, material, tints in bits:
            o = solid(points, faces, [surface(tint, 0.8) for tint in tints])
            o.data.polygons.foreach_set('material_index', material)
    beach()
    evening_sky()
    scene = bpy.context.scene
    lens = bpy.data.cameras.new('camera')
    lens.lens = 70
    lens.dof.use_dof, lens.dof.focus_distance, lens.dof.aperture_fstop = True, 6.9, 2.2
    scene.camera = bpy.data.objects.new('camera', lens)
    scene.collection.objects.link(scene.camera)
    scene.camera.location = (0.2, -6.9, 0.86)
    scene.camera.rotation_euler = (radians(90.6), 0, 0)
    scene.render.engine = 'CYCLES'
    scene.cycles.samples = samples
    scene.cycles.use_denoising = False
    scene.cycles.sample_clamp_indirect = 4
    scene.render.resolution_x = scene.render.resolution_y = size
    scene.render.resolution_percentage = 100
    scene.view_settings.view_transform = 'AgX'
    scene.view_settings.look = 'AgX - High Contrast'
    # Dark enough to show the clouds. In designs made from photos, a white sky would be an empty surface.
    scene.view_settings.exposure = -1.1
    scene.render.image_settings.file_format = 'JPEG'
    scene.render.image_settings.quality = 88
    scene.render.filepath = str(file)
    bpy.ops.render.render(write_still=True)


def walker(starter, extra, arms, place, high, turn):
    """Returns a figure that walks away from the viewer: the points, triangles, materials and colors of each
    piece."""
    parts_starter(starter)
    body = next(o for o in bpy.data.objects if o.type == 'MESH' and parts.facts(o).get('figure'))
    for part, settings in extra:
        clothes.wear(body, part, settings)
    figures.pose(parts.id_of(body), 'walk', None, arms)
    graph = bpy.context.evaluated_depsgraph_get()
    out = []
    for o in bpy.data.objects:
        if o.type != 'MESH':
            continue
        mesh = o.evaluated_get(graph).to_mesh()
        mesh.calc_loop_triangles()
        points, n = np.empty(len(mesh.vertices) * 3), len(mesh.loop_triangles)
        faces, material = np.empty(n * 3, int), np.empty(n, int)
        mesh.vertices.foreach_get('co', points)
        mesh.loop_triangles.foreach_get('vertices', faces)
        mesh.loop_triangles.foreach_get('material_index', material)
        m = np.array(o.matrix_world)
        tints = [s.material.diffuse_color[:3] for s in o.material_slots if s.material] or [(0.8, 0.8, 0.8)]
        out.append((points.reshape(-1, 3) @ m[:3, :3].T + m[:3, 3], faces.reshape(-1, 3), material, tints))
    heights = np.concatenate([b[0][:, 2] for b in out])
    c, s = np.cos(radians(180 + turn)), np.sin(radians(180 + turn))
    frame = np.array(((c, s, 0), (-s, c, 0), (0, 0, 1))) * high / np.ptp(heights)
    return [((p - (0, 0, heights.min())) @ frame + (*place, 0), *rest) for p, *rest in out]


def solid(points, faces, materials):
    mesh = bpy.data.meshes.new('photo')
    mesh.from_pydata(np.asarray(points).tolist(), [], np.asarray(faces).tolist())
    mesh.polygons.foreach_set('use_smooth', np.ones(len(faces), bool))
    for one in materials:
        mesh.materials.append(one)
    o = bpy.data.objects.new('photo', mesh)
    bpy.context.scene.collection.objects.link(o)
    return o


def surface(tint, rough, scale=0.0, deep=0.0, stretch=(1, 1, 1)):
    """Returns a material with small waves. A larger `scale` makes them smaller, `deep` is their height."""
    material = bpy.data.materials.new('photo')
    material.use_nodes = True
    nodes, link = material.node_tree.nodes, material.node_tree.links.new
    shader = nodes['Principled BSDF']
    shader.inputs['Base Color'].default_value = (*tint, 1)
    shader.inputs['Roughness'].default_value = rough
    if scale:
        place, turn, noise, bump = (
            nodes.new(f'ShaderNode{kind}') for kind in ('NewGeometry', 'Mapping', 'TexNoise', 'Bump')
        )
        turn.inputs['Scale'].default_value = stretch
        noise.inputs['Scale'].default_value, noise.inputs['Detail'].default_value = scale, 7
        bump.inputs['Strength'].default_value, bump.inputs['Distance'].default_value = 0.55, deep
        link(place.outputs['Position'], turn.inputs['Vector'])
        link(turn.outputs['Vector'], noise.inputs['Vector'])
        link(noise.outputs['Fac'], bump.inputs['Height'])
        link(bump.outputs['Normal'], shader.inputs['Normal'])
    return material


def beach():
    def sheet(x, near, far, high, n, material):
        at = np.stack([*np.meshgrid(np.linspace(-x, x, n), np.linspace(near, far, n))], 2).reshape(-1, 2)
        i = np.arange(n * n).reshape(n, n)
        faces = np.stack([i[:-1, :-1], i[:-1, 1:], i[1:, 1:], i[1:, :-1]], 2).reshape(-1, 4)
        solid(np.column_stack([at, high(*at.T)]), faces, [material])

    sheet(30, -20, 2.2, lambda x, y: 0 * x, 2, surface((0.42, 0.33, 0.24), 0.34, 3.2, 0.04))
    sheet(
        900,
        1.4,
        1600,
        lambda x, y: 0 * x + 0.012,
        2,
        surface((0.03, 0.05, 0.07), 0.09, 1.4, 0.12, (0.35, 1, 1)),
    )
    surf = lambda x, y: (
        0.06 * np.exp(-(((y - 1.75 - 0.18 * np.sin(1.1 * x) - 0.1 * np.sin(2.7 * x + 1)) / 0.17) ** 2))
    )
    sheet(7, 1, 2.6, lambda x, y: surf(x, y) - 0.012, 260, surface((0.95, 0.95, 0.95), 0.6, 18, 0.03))


def evening_sky():
    """Sets the sky to a low sun below thin clouds."""
    world = bpy.data.worlds.new('photo')
    bpy.context.scene.world = world
    world.use_nodes = True
    nodes, link = world.node_tree.nodes, world.node_tree.links.new
    sky = nodes.new('ShaderNodeTexSky')
    sky.sky_type = 'NISHITA'
    sky.sun_elevation, sky.sun_rotation, sky.sun_size = radians(5.2), radians(1.5), radians(1.6)
    sky.sun_intensity, sky.dust_density, sky.air_density = 0.35, 2.6, 1.2
    link(sky.outputs['Color'], nodes['Background'].inputs['Color'])
    place, split, flat, noise, shade = (
        nodes.new(f'ShaderNode{kind}')
        for kind in ('TexCoord', 'SeparateXYZ', 'CombineXYZ', 'TexNoise', 'MapRange')
    )
    link(place.outputs['Generated'], split.inputs[0])

    def sum_(kind, a, b):
        node = nodes.new('ShaderNodeMath')
        node.operation = kind
        link(a, node.inputs[0])
        if isinstance(b, float):
            node.inputs[1].default_value = b
        else:
            link(b, node.inputs[1])
        return node.outputs[0]

    # The clouds are in a flat layer, so they get smaller toward the horizon.
    high = sum_('ADD', split.outputs[2], 0.09)
    for axis in (0, 1):
        link(sum_('DIVIDE', split.outputs[axis], high), flat.inputs[axis])
    noise.inputs['Scale'].default_value, noise.inputs['Detail'].default_value = 0.95, 9
    link(flat.outputs[0], noise.inputs['Vector'])
    for name, value in (('From Min', 0.45), ('From Max', 0.66), ('To Min', 0.2), ('To Max', 0.03)):
        shade.inputs[name].default_value = value
    link(noise.outputs['Fac'], shade.inputs['Value'])
    link(shade.outputs['Result'], nodes['Background'].inputs['Strength'])
