"""Photos of what a maker made, in the Studio's one light, on a backdrop tinted by the maker's group."""

import os

import bpy
import numpy as np
from scene import colors, parts, surface
from scene.look import LOOKS, Studio

BACKDROPS = {
    # for dark and coloured things, and for pale ones, which would vanish on the first
    'print': ('#f3e2c0', '#e8cb98'),
    'logo': ('#e6d9f2', '#bba3d8'),
    'tools': ('#dbe6f3', '#a3bcd9'),
    'scenes': ('#dcead8', '#a5c4a3'),
    'night': ('#2a2740', '#2a2740'),
}
for name, (pale, deep) in BACKDROPS.items():
    light = (0.12, 0.25, 0.5) if name == 'night' else (0.75, 1.0, 0.5)
    LOOKS[name] = (pale, *light)
    LOOKS[name + ' deep'] = (deep, light[0] * 0.85, light[1], light[2])

QUALITY = {'scale': 1.0, 'samples': 1.0}
"""The checks turn this down: there it only matters whether a picture changed."""
CARD = {}
"""The cards' example pictures are wide: `npm run makers -- pictures` sets `wide` and `high` here."""


def of_parts(
    chosen,
    path,
    look='print',
    view='hero',
    wide=640,
    high=640,
    samples=32,
    transparent=False,
    zoom=1.0,
    lights=None,
    floor=True,
    apart=(),
):
    """`lights(studio)` may add what else the picture needs. The parts in `apart` move away from each other."""
    if len(apart) > 1:
        return pulled_apart(
            apart, chosen, path, look, view=view, wide=wide, high=high, samples=samples, lights=lights
        )
    k = QUALITY['scale']
    wide, high = CARD.get('wide', wide), CARD.get('high', high)
    with Studio(chosen, look, transparent, floor) as studio:
        studio.aim(view, max(16, wide * k), max(16, high * k), zoom)
        if lights:
            lights(studio)
        studio.shoot(path, max(1, samples * QUALITY['samples']), 120)


def pulled_apart(made, chosen, path, look, **how):
    before = [parts.matrix(part) for part in made]
    try:
        for part, m, old in zip(made, exploded(made), before):
            parts.place(part, m @ old)
        of_parts(chosen, path, look, **how)
    finally:
        for part, old in zip(made, before):
            parts.place(part, old)


def exploded(made, by=0.22):
    """How far each part moves away from the middle for a picture: a 4 x 4 matrix for each."""
    low, high = parts.bounds(made)
    middle, span = (low + high) / 2, (high - low).max()
    out = []
    for part in made:
        a, b = parts.bounds([part])
        m = np.eye(4)
        way = (a + b) / 2 - middle
        m[:3, 3] = way * by * 2.2 * max(1, 0.6 * span / max(np.abs(way).max() * 2, 0.3 * span))
        out.append(m)
    return out


def of_bodies(bodies, path, look='print', finish='matte', flat=False, **how):
    """As of_parts, of things that aren't part of the model. A body's `glow` shines; `flat` shows every facet."""
    made = [shown(b, 'clear' if b.name == 'Stone' else finish) for b in bodies]
    if flat:
        for part in made:
            part.data.shade_flat()
    try:
        of_parts(made, path, look, **how)
    finally:
        for part in made:
            parts.remove(part)


def shown(body, finish='matte'):
    part = parts.make(body.name, *surface.from_bodies([body]), finish=finish)
    if np.ndim(body.glow) or body.glow:
        glowing(part, body)
    return part


def glowing(part, body):
    mesh = part.data
    m = colors.material(body.color).copy()
    m['color'] = body.color
    node = colors.principled(m)
    light = [a * b for a, b in zip(colors.linear(body.color), (1, 0.76, 0.44))]
    node.inputs['Emission Color'].default_value = (*light, 1)
    if np.ndim(body.glow):
        layer = mesh.attributes.new('glow', 'FLOAT', 'POINT')
        layer.data.foreach_set('value', np.asarray(body.glow, np.float32))
        value = m.node_tree.nodes.new('ShaderNodeAttribute')
        value.attribute_name = 'glow'
        m.node_tree.links.new(value.outputs['Fac'], node.inputs['Emission Strength'])
    else:
        node.inputs['Emission Strength'].default_value = body.glow
    mesh.materials[0] = m


def image(array, name='picture'):
    """An array as `read` gives it, for materials."""
    h, w = array.shape[:2]
    made = bpy.data.images.new(name, w, h, alpha=True)
    made.pixels.foreach_set(np.ascontiguousarray(array[::-1], np.float32).reshape(-1))
    made.pack()
    return made


def write(array, path):
    """A PNG of an array as `read` gives it."""
    made = image(array)
    made.filepath_raw, made.file_format = path, 'PNG'
    made.save()
    bpy.data.images.remove(made)


def frame(folder, i):
    return os.path.join(folder, f'{i:04d}.png')
