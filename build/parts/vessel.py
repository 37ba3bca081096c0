"""Finds holes in the sides of what is filled with soil or water."""

import numpy as np
from cubes import cubes, reached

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
    edge = np.ones_like(full)
    edge[:, 1:-1, 1:-1] = False
    outside = reached(~full, edge)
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
