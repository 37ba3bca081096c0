"""Prepares a model before it is cut to fit a print bed: separates loose things, and turns each the way it fits
best."""

from math import ceil, prod

import numpy as np

from . import surface
from .laid import GAP, rows

MOST_LOOSE = 60
"""Largest number of loose things that become separate parts. Nobody wants to have more of them."""
CHIP = 20
"""Volume in mm³. Smaller things that hang in the air are left out, because nobody would glue them on."""
QUARTER = np.array([[0.0, -1, 0, 0], [1, 0, 0, 0], [0, 0, 1, 0], [0, 0, 0, 1]])


def counts(size, bed, room=0):
    """Returns into how many equal pieces a thing has to be cut along each axis to fit on the print bed. Pegs
    need `room` in addition."""
    return [1 if mm <= side + 1e-3 else ceil(mm / max(side - room, 10)) for mm, side in zip(size, bed)]


def fits(box, bed):
    """True if a thing with this box fits on the print bed as it lies, or after a quarter turn."""
    size = box[1] - box[0]
    return any(prod(counts(way, bed)) == 1 for way in (size, size[[1, 0, 2]]))


def loose(whole, most=MOST_LOOSE):
    """Splits a surface into the things that lie beside each other. Returns [whole] if there is only one thing, too
    many, or nothing but crumbs."""
    label = whole.apart()
    if not 0 < label.max(initial=0) < most:
        return [whole]
    things = whole.parted(label)
    # Leave out the stray triangles beside downloaded models, because they can't be printed.
    return [
        thing for thing in things if len(thing.sizes) > 3 and np.ptp(thing.points, axis=0).min() > 1e-3
    ] or [whole]


def standing(piece, room):
    """Splits a piece that consists of several cut-off limbs. However such a piece is laid, one of its limbs would
    print in mid-air. So limbs that can stand on the same side are grouped. Pegs, which need `room`, point up, so
    nothing can stand on that side."""
    things = sorted(loose(piece), key=lambda thing: -thing.volume())
    sides = np.array(
        [np.append(thing.points.min(0), thing.points.max(0))[: 3 if room else 6] for thing in things]
    )
    out, left = [], np.arange(len(things))
    while len(left):
        level = np.abs(sides[left] - sides[left[0]]) < 0.2
        level = level[:, level.sum(0).argmax()]
        if level.all() and not out:
            return [piece]
        out.append(surface.merged([things[i] for i in left[level]]))
        left = left[~level]
    return [out[0], *(group for group in out[1:] if group.volume() > CHIP)]


def turns(boxes, bed, room, others=()):
    """{number: matrix} for the things in these boxes that need fewer pieces after a quarter turn. In their old
    places they would run into their neighbors, so they are moved behind the rest and the `others`."""
    sizes = {i: (high - low)[[1, 0, 2]] for i, (low, high) in enumerate(boxes)}
    better = lambda size: prod(counts(size, bed, room)) < prod(counts(size[[1, 0, 2]], bed, room))
    sizes = {i: size for i, size in sizes.items() if better(size)}
    if not sizes:
        return {}
    corners = np.array(rows(list(sizes.values())))
    start = -np.max([corner + size[:2] for corner, size in zip(corners, sizes.values())], 0) / 2
    staying = [*others, *(box for i, box in enumerate(boxes) if i not in sizes)]
    if staying:
        start[1] = max(high[1] for _, high in staying) + GAP
    out = {}
    for i, (x, y) in zip(sizes, corners + start):
        low, high = boxes[i]
        out[i] = QUARTER.copy()
        out[i][:2, 3] = x + high[1], y - low[0]
    return out
