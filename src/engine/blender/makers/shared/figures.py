"""Puts the 3D model that Image to 3D made from a photo on a base with a name."""

import numpy as np
from kit.cake import cake
from kit.outline import circle, ngon
from kit.place import moved, stand, stick
from kit.text import text
from scene import importing, parts, solid, surface
from wire import Refused

from .pieces import whole

UNEVEN = 0.025
"""How far above the lowest foot other feet may end, as a share of the figure's height. What ends higher, such as a
hand, isn't a foot."""
READABLE = 2.8
"""The least height of readable capitals on an upright face, in mm. Letters on a level face need more, because
the nozzle draws their outlines."""


def imported_figure(path, high):
    """Imports the model and returns its parts, centered on the print bed and `high` mm high."""
    made = importing.parts_of(path, 'glb', 'Figure')
    low, top = parts.bounds(made)
    if top[2] - low[2] < 1e-9:
        raise Refused('The 3D model of your picture came out empty. Try a clearer picture.')
    importing.scaled(made, high / (top[2] - low[2]))
    low, top = parts.bounds(made)
    for part in made:
        m = parts.matrix(part)
        m[:3, 3] -= [*((low + top) / 2)[:2], low[2]]
        parts.place(part, m)
    return made


def closed_shape(made):
    """Returns all parts as one closed surface, and its colors. A damaged model gets a new skin."""
    shape, palette = whole(made)
    shape = shape.welded(1e-3)
    if shape.open_edges() or shape.volume() <= 0:
        shape = solid.skin(shape, solid.fine(shape, 260))
    return shape, palette


def footprint(shape, share=0.12):
    """Returns the center and the radius of what stands near the ground."""
    p = shape.points[shape.points[:, 2] < shape.points[:, 2].min() + share * np.ptp(shape.points[:, 2])]
    middle = (p[:, :2].min(0) + p[:, :2].max(0)) / 2
    return middle, float(np.hypot(*(p[:, :2] - middle).T).max())


def sink_depth(shape):
    """Returns how deep a figure has to stand in its base so that all its feet reach into it, in mm."""
    high = np.ptp(shape.points[:, 2])
    z = shape.points[:, 2] - shape.points[:, 2].min()
    a, b = shape.edges()
    near = np.maximum(z[a], z[b]) < UNEVEN * high
    a, b = a[near], b[near]
    feet = np.full(len(z), np.inf)
    np.minimum.at(feet, surface.linked(len(z), a, b)[a], z[a])
    return feet[np.isfinite(feet)].max(initial=0) + max(0.5, 0.01 * high)


def base_height(radius):
    return float(np.clip(radius * 0.32, 6, 14))


def plinth(kind, radius, name, font, tint, ink):
    """Returns a base with the name on its front, and its height. Its top is at z = 0."""
    high = base_height(radius)
    top = min(1.2, high / 6)
    out = cake(
        [
            (
                circle(radius) if kind == 'round' else ngon(6, radius * 1.12),
                -high,
                0,
                'Base',
                {'top': top, 'foot': 0.5},
            )
        ],
        {'Base': tint},
    )
    if name.strip():
        room = radius * (1.5 if kind == 'round' else 1.0)
        words = text(name.strip(), high * 0.56, font, fit=(room, high * 0.66))
        letters = cake([(words, 0, 1.2, 'Name')], {'Name': ink})
        if kind == 'round':
            out += stick(letters, radius, -high / 2, sink=0.3)
        else:
            out += moved(stand(letters), 0, -radius * 1.12 * np.cos(np.pi / 6) + 0.3, -high / 2)
    return out, high


def small_name_warning(base):
    """Returns a warning if the base's letters are too small to read, starting with a space, or an empty
    string."""
    high = max((np.ptp(b.points[:, 2]) for b in base if b.name == 'Name'), default=READABLE)
    if high >= READABLE:
        return ''
    return (
        f" The base's letters are only {high:.1f} mm high and may run together: use fewer, or make it larger."
    )


def piece(name, shape, palette):
    """Creates a part from a surface, with only those colors that it uses."""
    used = np.unique(shape.colors)
    shape.colors = np.searchsorted(used, shape.colors).astype(np.int32)
    return parts.make(name, shape, [palette[min(int(c), len(palette) - 1)] for c in used])


def main_color(shape, palette):
    area = np.linalg.norm(shape.normals(), axis=1)
    return palette[min(int(np.bincount(shape.colors, area).argmax()), len(palette) - 1)]
