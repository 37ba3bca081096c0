"""What is done before anything is cut for a print bed: loose things are parted, and laid the way round they fit best."""

from math import ceil, prod

import numpy as np

from . import surface
from .laid import GAP, rows

MOST_LOOSE = 60
"""More things than that nobody wants to have as parts."""
CHIP = 20
"""In mm³: what hangs in the air and is smaller is left out. Nobody would glue it on."""
QUARTER = np.array([[0.0, -1, 0, 0], [1, 0, 0, 0], [0, 0, 1, 0], [0, 0, 0, 1]])


def counts(size, bed, room=0):
    """As many equal pieces as it takes along each axis; pegs need `room` too."""
    return [1 if mm <= side + 1e-3 else ceil(mm / max(side - room, 10)) for mm, side in zip(size, bed)]


def fits(box, bed):
    """As it lies, or turned by a quarter."""
    size = box[1] - box[0]
    return any(prod(counts(way, bed)) == 1 for way in (size, size[[1, 0, 2]]))


def loose(whole, most=MOST_LOOSE):
    """The things that lie beside each other in one surface: [whole] when there is but one, or crumbs."""
    label = whole.apart()
    if not 0 < label.max(initial=0) < most:
        return [whole]
    things = whole.parted(label)
    # Downloaded models have stray triangles beside them, which no printer makes.
    return [one for one in things if len(one.sizes) > 3 and np.ptp(one.points, axis=0).min() > 1e-3] or [
        whole
    ]


def standing(piece, room):
    """What was cut off several limbs at once, put together by the side that they can stand on: whichever way such a piece
    is laid, another limb would be printed in the air. Pegs, which take `room`, point up and stand on nothing."""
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
    return [out[0], *(one for one in out[1:] if one.volume() > CHIP)]


def turns(boxes, bed, room, others=()):
    """{number: matrix} for the things in these boxes that take fewer pieces when turned by a quarter. Where they lay they
    would run into their neighbours, so they go behind the rest and the `others`."""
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
