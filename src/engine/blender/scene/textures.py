"""Pictures on surfaces. A textured part shows its picture on the screen. It also has one color per face from a short
list, because a printer can't do more. Operations that change the surface continue with these face colors."""

import bpy
import numpy as np
from kit.picture_file import pixels

from . import colors

KEY = 'printed'
"""Name of the face attribute with the color indices, and of the mesh property with the list ('#rrggbb,#rrggbb')."""


def source(material):
    """The node with the picture that colors a material, and the tint that the picture is multiplied with."""
    tree = material.node_tree if material and material.use_nodes else None
    for node in tree.nodes if tree else ():
        # Scans that include their own lighting use an emission node, so that they aren't lit again.
        name = {'BSDF_PRINCIPLED': 'Base Color', 'EMISSION': 'Color'}.get(node.type)
        for link in node.inputs[name].links if name else ():
            found, tint = link.from_node, (1.0, 1.0, 1.0)
            if found.type == 'MIX':
                for side in [s for s in found.inputs if s.type == 'RGBA']:
                    if not side.links:
                        tint = tuple(side.default_value)[:3]
                    elif side.links[0].from_node.type == 'TEX_IMAGE':
                        found = side.links[0].from_node
            if found.type == 'TEX_IMAGE' and found.image:
                return found, tint
    return None, None


def image_of(material):
    """The picture that colors a material, if it has one."""
    node, _ = source(material)
    return node and node.image


def uvs(mesh, layer=None):
    layer = layer or mesh.uv_layers.active
    if not layer:
        return None
    out = np.empty(len(mesh.loops) * 2, np.float32)
    layer.uv.foreach_get('vector', out)
    return out.reshape(-1, 2)


DARK = 0.5
"""Only a tint with a channel below this is worth a new, darker picture. Other tints hardly show."""


def simple(mesh):
    """Files may tint, turn and stretch their pictures, or have several UV maps. Our code handles only plain pictures
    and one UV map, so this converts the mesh."""
    uv = uvs(mesh)
    if uv is None:
        return
    slots = np.empty(len(mesh.polygons), np.int32)
    mesh.polygons.foreach_get('material_index', slots)
    sizes = np.empty(len(mesh.polygons), np.int32)
    mesh.polygons.foreach_get('loop_total', sizes)
    slots = np.repeat(slots, sizes)
    for i, material in enumerate(mesh.materials):
        node, tint = source(material)
        if not node:
            continue
        way = [link.from_node for link in node.inputs['Vector'].links]
        turn = next((n for n in way if n.type == 'MAPPING'), None)
        if turn:
            way = [link.from_node for link in turn.inputs['Vector'].links]
        layer = next((mesh.uv_layers.get(n.uv_map) for n in way if n.type == 'UVMAP'), None)
        mine = slots == i
        if layer:
            uv[mine] = uvs(mesh, layer)[mine]
        if turn:
            move, angle, size = (turn.inputs[key].default_value for key in ('Location', 'Rotation', 'Scale'))
            x, y = (uv[mine] * size[:2]).T
            c, s = np.cos(angle[2]), np.sin(angle[2])
            uv[mine] = np.stack([c * x - s * y, s * x + c * y], 1) + move[:2]
        mesh.materials[i] = _plain_picture(material, node.image, tint)
    mesh.uv_layers.active.uv.foreach_set('vector', uv.reshape(-1))


def _plain_picture(material, image, tint):
    made = material.get('plain')
    # A file may contain a text under this name.
    if isinstance(made, bpy.types.Material):
        return made
    if min(tint) < DARK:
        p = pixels(image)
        p[..., :3] *= np.maximum(tint, 0) ** (1 / 2.2)
        image = bpy.data.images.new(image.name, *image.size, alpha=True)
        image.pixels.foreach_set(p.astype(np.float32).reshape(-1))
        image.pack()
    out = material['plain'] = bpy.data.materials.new(material.name)
    out.use_nodes = True
    surface = colors.principled(out)
    for key, value in zip(('Roughness', 'Metallic'), colors.shine(material)):
        surface.inputs[key].default_value = value
    node = out.node_tree.nodes.new('ShaderNodeTexImage')
    node.image = image
    out.node_tree.links.new(node.outputs['Color'], surface.inputs['Base Color'])
    return out


def few(tints, most, weights=None):
    """Reduces (N, 3) tints to a short list of colors. Also returns the index of the nearest color for each row."""
    luck = np.random.default_rng(2)
    weights = np.ones(len(tints)) if weights is None else np.maximum(weights, 1e-12)
    sample = tints[luck.choice(len(tints), min(len(tints), 20_000), p=weights / weights.sum())]
    centers = sample[:1]
    while len(centers) < most:
        away = ((sample[:, None] - centers) ** 2).sum(2).min(1)
        if away.max() < 0.004:
            break
        centers = np.concatenate([centers, sample[[away.argmax()]]])
    for _ in range(12):
        near = ((sample[:, None] - centers) ** 2).sum(2).argmin(1)
        centers = np.array(
            [sample[near == i].mean(0) if (near == i).any() else c for i, c in enumerate(centers)]
        )
    near = np.empty(len(tints), np.int32)
    for i in range(0, len(tints), 100_000):
        near[i : i + 100_000] = ((tints[i : i + 100_000, None] - centers) ** 2).sum(2).argmin(1)
    used, near = np.unique(near, return_inverse=True)
    names = ['#' + ''.join(f'{round(float(np.clip(c, 0, 1)) * 255):02x}' for c in centers[i]) for i in used]
    return names, near.reshape(-1).astype(np.int32)


def bake(mesh, most=8):
    """Sets the face colors of a mesh that came with pictures. Other meshes stay as they are."""
    images = [image_of(m) for m in mesh.materials]
    uv = uvs(mesh)
    if uv is None or not any(images) or not len(mesh.polygons):
        return
    n = len(mesh.polygons)
    starts, slots, area = np.empty(n, np.int32), np.empty(n, np.int32), np.empty(n, np.float32)
    mesh.polygons.foreach_get('loop_start', starts)
    mesh.polygons.foreach_get('material_index', slots)
    mesh.polygons.foreach_get('area', area)
    sizes = np.diff(np.append(starts, len(mesh.loops)))
    middle = np.add.reduceat(uv, starts, 0) / sizes[:, None]
    tints = np.zeros((n, 3))
    for slot, image in enumerate(images):
        mine = slots == slot
        if image and image.size[0]:
            p = pixels(image)
            u = (middle[mine] % 1 * [p.shape[1], p.shape[0]]).astype(int)
            tints[mine] = p[np.minimum(u[:, 1], p.shape[0] - 1), np.minimum(u[:, 0], p.shape[1] - 1), :3]
        else:
            c = colors.of(mesh.materials[slot])
            tints[mine] = [int(c[i : i + 2], 16) / 255 for i in (1, 3, 5)]
    names, near = few(tints, most, area)
    layer = mesh.attributes.get(KEY) or mesh.attributes.new(KEY, 'INT', 'FACE')
    layer.data.foreach_set('value', near)
    mesh[KEY] = ','.join(names)


def plain(mesh, finish='matte'):
    """Removes the pictures. The faces keep their colors from the short list."""
    if KEY not in mesh:
        return
    near = np.empty(len(mesh.polygons), np.int32)
    mesh.attributes[KEY].data.foreach_get('value', near)
    names = mesh[KEY].split(',')
    mesh.materials.clear()
    for c in names:
        mesh.materials.append(colors.material(c, finish))
    mesh.polygons.foreach_set('material_index', near)
    mesh.attributes.remove(mesh.attributes[KEY])
    del mesh[KEY]
    mesh.update()
