"""The table or floor for product photos, and pictures that are printed on products."""

import bpy
import numpy as np
from kit import picture_file
from mathutils import Matrix
from scene import colors, parts
from scene.look import LOOKS

from . import pictures
from .grid import flooded

FLOORS = {
    # color of the wall, strengths of the ambient, key and rim light
    'white': ('#f1f1f0', 0.62, 1.0, 0.5),
    'wood': ('#e9dccb', 0.7, 1.05, 0.6),
    'marble': ('#e3e1dc', 0.62, 1.0, 0.5),
    'dark': ('#2b2d33', 0.4, 1.1, 1.5),
}


def photo(chosen, path, background, view, wide, high, samples=64, zoom=1.0, more=None):
    """Takes a photo of parts that stand on a table or floor. `background`: a key of FLOORS. `more(studio)`
    may add other objects."""
    LOOKS['table ' + background] = FLOORS[background]

    def lights(studio):
        if background in ('wood', 'marble'):
            table(studio, background)
        if more:
            more(studio)

    pictures.of_parts(
        chosen,
        path,
        'table ' + background,
        view=view,
        wide=wide,
        high=high,
        samples=samples,
        zoom=zoom,
        lights=lights,
    )


def table(studio, kind):
    """Adds a tabletop that ends behind the objects, in front of the backdrop."""
    r = studio.size
    z = float(studio.low[2])
    mesh = bpy.data.meshes.new('table')
    wide, front, back = 9 * r, -9 * r, 1.6 * r
    thick = 0.12 * r
    points = [
        (x, y, h)
        for h in (0, -thick)
        for x, y in ((-wide, front), (wide, front), (wide, back), (-wide, back))
    ]
    mesh.from_pydata(
        points, [], [(0, 1, 2, 3), (7, 6, 5, 4), (3, 2, 6, 7), (2, 1, 5, 6), (0, 3, 7, 4), (1, 0, 4, 5)]
    )
    mesh.materials.append(grain(kind, r))
    o = studio.add('table', mesh)
    angle = studio.scene.camera.matrix_basis.to_euler().z
    o.matrix_basis = Matrix.Translation(
        (float(studio.middle[0]), float(studio.middle[1]), z)
    ) @ Matrix.Rotation(angle, 4, 'Z')
    for other in studio.made:
        # Lowers the curved backdrop, which would show through the table otherwise.
        if other.name.startswith('backdrop'):
            other.location.z -= 0.6 * r


def grain(kind, r):
    m = bpy.data.materials.new('table ' + kind)
    m.use_nodes = True
    tree, node = m.node_tree, colors.principled(m)
    place = tree.nodes.new('ShaderNodeTexCoord')
    turn = tree.nodes.new('ShaderNodeMapping')
    noise = tree.nodes.new('ShaderNodeTexNoise')
    ramp = tree.nodes.new('ShaderNodeValToRGB')
    low, high = ramp.color_ramp.elements
    if kind == 'wood':
        turn.inputs['Scale'].default_value = (0.35 / r, 7 / r, 1 / r)
        noise.inputs['Scale'].default_value = 2.2
        noise.inputs['Detail'].default_value = 9
        noise.inputs['Distortion'].default_value = 0.5
        low.color, high.color = (*colors.linear('#8a5a35'), 1), (*colors.linear('#c9955f'), 1)
        low.position, high.position = 0.3, 0.72
        node.inputs['Roughness'].default_value = 0.5
    else:
        turn.inputs['Scale'].default_value = (1.1 / r,) * 3
        noise.inputs['Scale'].default_value = 1.4
        noise.inputs['Detail'].default_value = 12
        noise.inputs['Distortion'].default_value = 2.4
        low.color, high.color = (*colors.linear('#f2f0ec'), 1), (*colors.linear('#f2f0ec'), 1)
        low.position, high.position = 0.47, 0.56
        vein = ramp.color_ramp.elements.new(0.51)
        vein.color = (*colors.linear('#b9b5ae'), 1)
        node.inputs['Roughness'].default_value = 0.18
    tree.links.new(place.outputs['Object'], turn.inputs['Vector'])
    tree.links.new(turn.outputs['Vector'], noise.inputs['Vector'])
    tree.links.new(noise.outputs['Fac'], ramp.inputs['Fac'])
    tree.links.new(ramp.outputs['Color'], node.inputs['Base Color'])
    return m


def artwork(path, knockout):
    """Returns the owner's picture for `printed`, without empty margins, and its aspect ratio. `knockout`: a
    plain white background becomes transparent."""
    rgba = picture_file.read(path, 2000)
    if knockout and (rgba[..., 3] < 0.5).mean() < 0.01:
        rgba = cut_out(rgba)
    seen = rgba[..., 3] > 0.03
    if seen.any():
        rows, columns = np.flatnonzero(seen.any(1)), np.flatnonzero(seen.any(0))
        rgba = rgba[rows[0] : rows[-1] + 1, columns[0] : columns[-1] + 1]
    return pictures.image(rgba, 'artwork'), rgba.shape[1] / rgba.shape[0]


def cut_out(rgba):
    """Makes white transparent where it is connected to the border, so white inside the drawing stays. In
    photos, white paper is slightly gray."""
    white = rgba[..., :3].min(2)
    border = np.concatenate([white[0], white[-1], white[:, 0], white[:, -1]])
    paper = np.median(border)
    if paper < 0.75:
        return rgba
    ground = white > min(0.9, paper - 0.08)
    rim = np.ones_like(ground)
    rim[1:-1, 1:-1] = False
    reached = flooded(rim, ground)
    out = rgba.copy()
    # Pixels at the edge of the background are partly white, so they become partly transparent.
    near = reached.copy()
    for axis in (0, 1):
        near |= np.roll(reached, 1, axis) | np.roll(reached, -1, axis)
    fade = np.clip((paper - white) / 0.45, 0, 1)
    out[..., 3] = np.where(reached, 0, np.where(near, fade, out[..., 3]))
    return out


def printed(image, place, wide, high, name='print', steps=(48, 48), gloss=0.45):
    """Returns a part that shows the picture on a surface. `place(x, y)` returns points in space, for x from
    -wide/2 and y from -high/2."""
    nx, ny = steps
    x, y = np.meshgrid(np.linspace(-wide / 2, wide / 2, nx + 1), np.linspace(-high / 2, high / 2, ny + 1))
    points = place(x.ravel(), y.ravel())
    i, j = np.meshgrid(np.arange(nx), np.arange(ny))
    a = (j * (nx + 1) + i).ravel()
    faces = np.stack([a, a + 1, a + nx + 2, a + nx + 1], 1)
    mesh = bpy.data.meshes.new(name)
    mesh.from_pydata(np.asarray(points).tolist(), [], faces.tolist())
    uv = np.column_stack([(x.ravel() / wide + 0.5), (y.ravel() / high + 0.5)])
    layer = mesh.uv_layers.new()
    layer.uv.foreach_set('vector', uv[faces.ravel()].astype(np.float32).ravel())
    m = bpy.data.materials.new(name)
    m.use_nodes = True
    node = colors.principled(m)
    texture = m.node_tree.nodes.new('ShaderNodeTexImage')
    texture.image, texture.extension = image, 'CLIP'
    m.node_tree.links.new(texture.outputs['Color'], node.inputs['Base Color'])
    m.node_tree.links.new(texture.outputs['Alpha'], node.inputs['Alpha'])
    node.inputs['Roughness'].default_value = gloss
    mesh.materials.append(m)
    mesh.polygons.foreach_set('use_smooth', [True] * len(faces))
    o = bpy.data.objects.new(name, mesh)
    bpy.context.scene.collection.objects.link(o)
    return parts.adopt(o, name)


def flat(at, right, up):
    """Returns a `place` function for a plane. `at`: its center. `right` and `up`: the directions of x and y."""
    at, right, up = (np.asarray(v, float) for v in (at, right, up))
    return lambda x, y: at + x[:, None] * right + y[:, None] * up
