"""Paint layers. A tint is mixed into a part's colors. A picture lies on the surface as a separate thin skin, so the
part needs no UV map and the picture stays sharp."""

import bpy
import numpy as np

from . import colors, parts, textures


def mixed(base, layers):
    """The visible colors, with all tints mixed in."""
    out = []
    for c in base:
        light = np.array([int(c[i : i + 2], 16) for i in (1, 3, 5)], float)
        for l in layers:
            if l['on'] and 'color' in l:
                tint = np.array([int(l['color'][i : i + 2], 16) for i in (1, 3, 5)])
                light += (tint - light) * l['amount']
        out.append('#' + ''.join(f'{round(v):02x}' for v in light))
    return out


def frame(layer, k=1.0):
    """The matrix and origin that lead from the part's space to the picture's. There, the picture is 1 wide and 1
    high, and z points towards the viewer."""
    normal = np.array(layer['normal'], float)
    normal /= np.linalg.norm(normal)
    up = np.array(layer['up'], float)
    up -= normal * (up @ normal)
    if np.linalg.norm(up) < 1e-6:
        up = np.cross(normal, [1, 0, 0] if abs(normal[0]) < 0.9 else [0, 1, 0])
    up /= np.linalg.norm(up)
    right = np.cross(up, normal)
    wide, high = layer['size'], layer['size'] * layer['height'] / layer['width']
    return np.stack([right / wide, up / high, normal]), np.array(layer['at'], float)


def covered(points, triangles, layer):
    """Which triangles a picture covers, and all points in the picture's space."""
    turn, at = frame(layer)
    q = (points - at) @ turn.T
    q[:, :2] += 0.5
    t = q[triangles]
    facing = np.cross(t[:, 1, :2] - t[:, 0, :2], t[:, 2, :2] - t[:, 0, :2])
    deep = 0.6 * layer['size']
    hit = (facing > 1e-9) & (t[..., 2].min(1) < deep) & (t[..., 2].max(1) > -deep)
    hit &= (t[..., :2].max(1) > 0).all(1) & (t[..., :2].min(1) < 1).all(1)
    return hit, q


def skins(part):
    """Yields (points, triangles, uv, picture, opacity, layer id) for each picture, in the part's own space."""
    layers = [l for l in parts.facts(part).get('layers', []) if l['on'] and 'image' in l]
    if not layers:
        return
    shape = parts.shape(part)
    triangles, _ = shape.triangles()
    size = np.ptp(shape.points, axis=0).max()
    for i, layer in enumerate(layers, 1):
        image = bpy.data.images.get(layer['image'])
        hit, q = covered(shape.points, triangles, layer)
        if not image or not hit.any():
            continue
        used, t = np.unique(triangles[hit], return_inverse=True)
        t = t.reshape(-1, 3)
        p = shape.points[used]
        normal = np.zeros_like(p)
        n = np.cross(p[t[:, 1]] - p[t[:, 0]], p[t[:, 2]] - p[t[:, 0]])
        for k in range(3):
            np.add.at(normal, t[:, k], n)
        normal /= np.maximum(np.linalg.norm(normal, axis=1, keepdims=True), 1e-12)
        yield p + normal * size * 4e-4 * i, t, q[used][:, :2], image, layer['amount'], layer['id']


def drop_unused():
    """Leaves pictures of deleted layers out of the project file."""
    used = {l.get('image') for p in parts.stored() for l in parts.facts(p).get('layers', [])}
    for image in bpy.data.images:
        if image.name.startswith('layer '):
            image.use_fake_user = image.name in used


def skin_object(part, points, triangles, uv, image, amount):
    """A picture's skin as an object that can be rendered."""
    mesh = bpy.data.meshes.new('skin')
    mesh.from_pydata(points.tolist(), [], triangles.tolist())
    layer = mesh.uv_layers.new()
    layer.uv.foreach_set('vector', uv[triangles.reshape(-1)].astype(np.float32).reshape(-1))
    m = bpy.data.materials.new('skin')
    m.use_nodes = True
    node = colors.principled(m)
    texture = m.node_tree.nodes.new('ShaderNodeTexImage')
    texture.image, texture.extension = image, 'CLIP'
    strength = m.node_tree.nodes.new('ShaderNodeMath')
    strength.operation = 'MULTIPLY'
    strength.inputs[1].default_value = amount
    links = m.node_tree.links
    links.new(texture.outputs['Color'], node.inputs['Base Color'])
    links.new(texture.outputs['Alpha'], strength.inputs[0])
    links.new(strength.outputs[0], node.inputs['Alpha'])
    mesh.materials.append(m)
    o = bpy.data.objects.new('skin', mesh)
    # As a child of the part, the picture moves with it in a video.
    o.parent = part
    return o


def sample(image, uv):
    """The color and opacity (N, 4) of a picture at places on it."""
    p = textures.pixels(image)
    h, w = p.shape[:2]
    inside = ((uv >= 0) & (uv <= 1)).all(1)
    x = np.clip((uv[:, 0] * w).astype(int), 0, w - 1)
    y = np.clip((uv[:, 1] * h).astype(int), 0, h - 1)
    return p[y, x] * inside[:, None]
