"""Game files: the model as one mesh with few triangles. Its colors and fine shape are baked into pictures."""

import bpy
import numpy as np
from scene import colors, flat_paint, glb, parts, solid, surface, textures
from wire import Refused, say

TRIANGLES = {'full': 120_000, 'medium': 30_000, 'light': 12_000}
TALL = 1.75
"""Height in meters of a figure at life size."""


def write(levels, tex, normal, scale, ids):
    chosen = [p for p in parts.solid() if not ids or parts.id_of(p) in ids]
    if not chosen:
        raise Refused("There's nothing to export yet.")
    whole, shown = joined(chosen)
    low, top = whole.points.min(0), whole.points.max(0)
    middle = [*((low + top) / 2)[:2], low[2]]
    figure = any(parts.facts(p)['kind'] == 'figure' for p in chosen)
    # Only a figure is smaller than what it shows. Everything else has its real size already.
    factor = TALL / (top[2] - low[2]) if scale == 'life' and figure else 0.001
    files = []
    for level in ('full', 'medium', 'light'):
        if level in levels:
            say(f'Making the {level} version')
            count = make(whole, shown, TRIANGLES[level], levels[level], tex, normal, factor, middle)
            files.append({'level': level, 'tris': count})
    return {'files': files, 'tex': tex}


def joined(chosen):
    """Returns all parts as one surface, and the objects whose colors are baked onto it: each part that came with a
    picture, and one that holds all others."""
    whole = surface.merged([parts.shape(p, True) for p in chosen])
    # This changes the parts for good. That does no harm, because the model is a copy.
    flat_paint.in_faces([p for p in chosen if flat_paint.pictures(p)])
    pictured = [p for p in chosen if textures.KEY in p.data and parts.untouched(p)]
    palette, shapes = [], []
    for part in [p for p in chosen if p not in pictured]:
        s, names = parts.shape(part, True), parts.palette(part)
        palette += [c for c in names if c not in palette]
        s.colors = np.array([palette.index(c) for c in names], np.int32)[np.minimum(s.colors, len(names) - 1)]
        shapes.append(s)
    plain = [parts.make('all', surface.merged(shapes), palette)] if shapes else []
    return whole, [*pictured, *plain]


def lighter(shape, most):
    """Reduces the shape to at most `most` triangles. It becomes one skin, without anything hidden inside."""
    t = shape.triangles()[0]
    if len(t) <= most:
        return surface.from_triangles(shape.points, t, shape.colors[shape.triangles()[1]])
    size = solid.fine(shape, 260)
    skin = solid.skin(shape, size)
    for _ in range(6):
        t = len(skin.triangles()[0])
        if t <= most:
            break
        skin = solid.modified(skin, 'DECIMATE', ratio=0.97 * most / t, use_collapse_triangulate=True)
    t, owner = skin.triangles()
    return surface.from_triangles(skin.points, t, skin.colors[owner])


def make(whole, shown, most, path, tex, normal, factor, middle):
    shape = lighter(whole, most)
    low = parts.make('light', shape, ['#ffffff'])
    unwrap(low)
    pictures = bake(shown, low, tex, normal)
    save(path, low, pictures, factor, middle)
    count = len(low.data.polygons)
    for image in pictures.values():
        bpy.data.images.remove(image)
    parts.remove(low)
    return count


def only(part):
    view = bpy.context.view_layer
    for o in bpy.context.scene.objects:
        o.select_set(o == part)
    view.objects.active = part


def unwrap(part):
    only(part)
    bpy.ops.object.mode_set(mode='EDIT')
    bpy.ops.mesh.select_all(action='SELECT')
    bpy.ops.uv.smart_project(angle_limit=1.15, island_margin=0.004)
    bpy.ops.object.mode_set(mode='OBJECT')


def bake(shown, low, tex, normal):
    scene = bpy.context.scene
    scene.render.engine = 'CYCLES'
    scene.cycles.device, scene.cycles.samples = 'CPU', 1
    scene.cycles.use_denoising = False
    bake_ = scene.render.bake
    size = float(np.ptp(parts.shape(low).points, axis=0).max())
    bake_.use_selected_to_active = True
    bake_.cage_extrusion, bake_.max_ray_distance = size * 0.015, size * 0.04
    bake_.margin = max(2, tex // 128)
    material = bpy.data.materials.new('bake')
    material.use_nodes = True
    low.data.materials.clear()
    low.data.materials.append(material)
    node = material.node_tree.nodes.new('ShaderNodeTexImage')
    material.node_tree.nodes.active = node
    # A metallic surface would darken the color. In models from earlier versions its value may come from a picture.
    for m in {m for o in shown for m in o.data.materials if colors.principled(m)}:
        metallic = colors.principled(m).inputs['Metallic']
        for link in metallic.links:
            m.node_tree.links.remove(link)
        metallic.default_value = 0
    only(low)
    for o in shown:
        o.select_set(True)
    out = {}
    for kind in ('color', *(['normal'] if normal else [])):
        say('Painting the colors' if kind == 'color' else 'Painting the fine shape')
        image = bpy.data.images.new(f'game {kind}', tex, tex)
        if kind == 'normal':
            image.colorspace_settings.name = 'Non-Color'
        node.image = image
        if kind == 'color':
            bpy.ops.object.bake(type='DIFFUSE', pass_filter={'COLOR'})
        else:
            bpy.ops.object.bake(type='NORMAL', normal_space='TANGENT')
        out[kind] = image
    bpy.data.materials.remove(material)
    return out


def save(path, low, pictures, factor, middle):
    out = glb.Glb()
    uv = textures.uvs(low.data)
    shape = surface.read(low.data)
    normals = np.empty(len(low.data.loops) * 3, np.float32)
    low.data.corner_normals.foreach_get('vector', normals)
    normals = normals.reshape(-1, 3)
    key = np.ascontiguousarray(np.column_stack([shape.corners.astype(np.float32), uv, np.round(normals, 2)]))
    _, first, to = np.unique(
        key.view([('', np.float32)] * 6).reshape(-1), return_index=True, return_inverse=True
    )
    points = (shape.points - middle) * factor
    points = points[:, [0, 2, 1]] * [1, 1, -1]
    piece = {
        'attributes': {
            'POSITION': out.accessor(points[shape.corners[first]].astype(np.float32), 'VEC3', 34962, True),
            'NORMAL': out.accessor(np.float32(normals[first][:, [0, 2, 1]] * [1, 1, -1]), 'VEC3', 34962),
            'TEXCOORD_0': out.accessor(np.float32(uv[first] * [1, -1] + [0, 1]), 'VEC2', 34962),
        },
        'indices': out.accessor(to.reshape(-1).astype(np.uint32), 'SCALAR', 34963),
        'material': 0,
    }
    material = {
        'name': 'Model',
        'pbrMetallicRoughness': {
            'baseColorTexture': {'index': out.texture(pictures['color'], False)},
            'metallicFactor': 0,
            'roughnessFactor': 0.55,
        },
    }
    if 'normal' in pictures:
        material['normalTexture'] = {'index': out.texture(pictures['normal'], False)}
    out.json['materials'].append(material)
    out.node(name='Model', mesh=out.mesh([piece]))
    out.save(path)
