"""Finds holes in the sides of what is filled with soil or water."""

import numpy as np
from overhang import cubes

STEP = 1.0
DRAIN = 0.25
"""Holes in the floor are a smaller share of the room above them."""
WIDE = 100
"""Square millimetres: a gap between two pieces is less."""


def filled(part, shown):
    """Whether somebody pours soil or water into it."""
    if part.holds is None:
        return part.row['sub'] in ('Planters', 'Vases') or any(b.name == 'Soil' for b in shown)
    return part.holds


def leaking(bodies):
    """The fault, if what is poured in from above runs out below the rim."""
    full, low = cubes(bodies, STEP)
    outside = reached(~full)
    room = ~full & ~outside
    # Below the plate everything is outside: a ring or a tube is no vessel.
    first = int(np.argmax(full.any((1, 2))))
    lost = (room[1:] & outside[:-1])[first:]
    area = lost.sum((1, 2))
    k = int(np.argmax(area))
    if area[k] * STEP**2 < WIDE or area[k] < DRAIN * room.sum((1, 2)).max():
        return []
    return [
        f'has a hole in its side: what it holds runs out at a height of {low[2] + (first + k + 1) * STEP:.0f} mm'
    ]


def reached(free):
    """The free cubes of each layer that a way leads to from beyond its edge."""
    wet = np.zeros_like(free)
    wet[:, 0] = wet[:, -1] = wet[:, :, 0] = wet[:, :, -1] = True
    wet &= free
    rows, columns = runs(free), runs(free.transpose(0, 2, 1))
    before = -1
    while (now := int(wet.sum())) != before:
        before = now
        wet = flooded(rows, wet)
        wet = flooded(columns, wet.transpose(0, 2, 1)).transpose(0, 2, 1)
    return wet


def line(a):
    """All rows one after the other, with a wall between them."""
    return np.pad(a, ((0, 0), (0, 0), (0, 1))).ravel()


def runs(free):
    """Where each unbroken run of free cubes begins and ends."""
    turns = np.diff(line(free).astype(np.int8), prepend=0)
    return np.nonzero(turns == 1)[0], np.nonzero(turns == -1)[0]


def flooded(runs, wet):
    """A run with one wet cube is wet as a whole."""
    start, end = runs
    count = np.concatenate([[0], np.cumsum(line(wet), dtype=np.int32)])
    some = count[end] > count[start]
    change = np.zeros(len(count), np.int8)
    change[start[some]] = 1
    change[end[some]] = -1
    layers, rows, columns = wet.shape
    return (np.cumsum(change[:-1], dtype=np.int8) > 0).reshape(layers, rows, columns + 1)[..., :-1]
