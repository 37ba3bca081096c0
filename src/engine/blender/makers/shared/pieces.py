"""Models that consist of several pieces. Each piece has its own STL, and one 3MF has all of them side by
side."""

import os

import numpy as np
from scene import flat_paint, laid, parts, solid, stl, surface

from . import threemf
from .answer import file_entry, file_name, free_path


def parted(shapes, name, palette, uncut=(), needs=()):
    """Replaces the model with its pieces, which are parts at their original positions. Those in `uncut` print
    as they stand."""
    made = []
    for i, shape in enumerate(shapes, 1):
        used = np.unique(shape.colors)
        shape.colors = np.searchsorted(used, shape.colors)
        made.append(
            parts.make(
                f'{name[:40]} {i}' if len(shapes) > 1 else name[:40],
                shape,
                [palette[min(int(c), len(palette) - 1)] for c in used],
                piece=True,
                stands=any(shape is other for other in uncut) or None,
                needs=list(needs),
            )
        )
    return made


def files(made, out, ending='pieces', label='All pieces in one file', lying=()):
    """Writes an STL for each part, standing on the print bed by itself, and one 3MF with all of them side by
    side. The parts in `lying` are rotated as in a print of the whole model."""
    entries, rows, palette = [], [], []
    with laid.out(made if lying else []):
        turned = {parts.id_of(part): parts.shape(part, True) for part in lying}
    x = y = deep = 0.0
    for part in made:
        painted = turned.get(parts.id_of(part)) or parts.shape(part, True)
        shape = solid.recolored(painted.printable(), painted)
        low, high = shape.points.min(0), shape.points.max(0)
        shape.points = shape.points - [*((low + high) / 2)[:2], low[2]]
        name = parts.facts(part)['name']
        path = free_path(out, file_name(name, 'stl'))
        stl.save(path, shape, parts.needs([part]))
        entries.append(file_entry(path, name))
        size = high - low
        if x and x + size[0] > 900:
            x, y, deep = 0.0, y + deep + 8, 0.0
        tints = parts.palette(part)
        palette += [tint for tint in tints if tint not in palette]
        t, owner = shape.triangles()
        slots = np.array([palette.index(tint) for tint in tints])[
            np.minimum(shape.colors[owner], len(tints) - 1)
        ]
        rows.append((name, shape.points + (x + size[0] / 2, y + size[1] / 2, 0), t, slots))
        x, deep = x + size[0] + 8, max(deep, size[1])
    if len(rows) > 1:
        path = os.path.join(out, f'all {ending}.3mf')
        threemf.save_things(path, [(row[0], [row]) for row in rows], palette)
        entries.insert(0, file_entry(path, label))
    return entries


def whole(chosen, palette=()):
    """Returns all parts as one surface with one list of colors, which continues `palette`."""
    palette, shapes = [*palette], []
    for part in chosen:
        shape, names = flat_paint.printed(part)
        for c in names:
            palette += [] if c in palette else [c]
        shape.colors = np.array([palette.index(c) for c in names])[
            np.minimum(shape.colors, len(names) - 1)
        ].astype(np.int32)
        shapes.append(shape)
    return surface.merged(shapes), palette
