"""Takes photos of what a maker has made. The light is always the same, and the backdrop has the color of the
maker's group."""

import os

import bpy
import numpy as np
from scene import colors, parts, surface
from scene.look import LOOKS, Studio

BACKDROPS = {
    # the backdrop for dark and colored objects, and a deeper one for pale objects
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
"""Size and number of samples of all pictures, as a share of the usual values. The checks of `npm run makers`
lower them, because rough pictures are enough to compare."""
CARD = {}
"""The size of the example pictures on the makers' cards, which are wide. `npm run makers -- pictures` sets
`wide` and `high`."""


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
    """`lights(studio)` may add more lights or objects. The parts in `apart` are moved away from each other."""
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
    """Returns a 4 x 4 matrix for each part that moves it away from the middle, for a picture."""
    low, high = parts.bounds(made)
    middle, span = (low + high) / 2, (high - low).max()
    out = []
    for part in made:
        a, b = parts.bounds([part])
        m = np.eye(4)
        direction = (a + b) / 2 - middle
        m[:3, 3] = direction * by * 2.2 * max(1, 0.6 * span / max(np.abs(direction).max() * 2, 0.3 * span))
        out.append(m)
    return out


def of_bodies(bodies, path, look='print', finish='matte', flat=False, **how):
    """Like `of_parts`, but for bodies that aren't in the model. Bodies with a `glow` shine. `flat`: every
    facet is visible."""
    shown_parts = [shown(b, 'clear' if b.name == 'Stone' else finish) for b in bodies]
    if flat:
        for part in shown_parts:
            part.data.shade_flat()
    try:
        of_parts(shown_parts, path, look, **how)
    finally:
        for part in shown_parts:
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
    """Converts an array from `picture_file.read` to an image for materials."""
    h, w = array.shape[:2]
    made = bpy.data.images.new(name, w, h, alpha=True)
    made.pixels.foreach_set(np.ascontiguousarray(array[::-1], np.float32).reshape(-1))
    made.pack()
    return made


def write(array, path):
    """Saves an array from `picture_file.read` as a PNG."""
    made = image(array)
    made.filepath_raw, made.file_format = path, 'PNG'
    made.save()
    bpy.data.images.remove(made)


def frame(folder, i):
    return os.path.join(folder, f'{i:04d}.png')
