"""Finds holes in the sides of pots and vases, through which soil or water would run out."""

import numpy as np
from cubes import cubes, reached

STEP = 1.0
# Drain holes in the floor are smaller than this share of the space above them.
DRAIN = 0.25
# Gaps between two pieces are smaller than this area in mm².
WIDE = 100


def filled(part, shown):
    """Whether the design is meant to hold soil or water."""
    if part.holds is None:
        return part.row['sub'] in ('Planters', 'Vases') or any(b.name == 'Soil' for b in shown)
    return part.holds


def leaking(bodies):
    """Returns a fault if soil or water would run out below the rim."""
    full, low = cubes(bodies, STEP)
    edge = np.ones_like(full)
    edge[:, 1:-1, 1:-1] = False
    outside = reached(~full, edge)
    room = ~full & ~outside
    # The air below the plate counts as outside, too. So a ring or a tube doesn't count as a vessel.
    first = int(np.argmax(full.any((1, 2))))
    lost = (room[1:] & outside[:-1])[first:]
    area = lost.sum((1, 2))
    k = int(np.argmax(area))
    if area[k] * STEP**2 < WIDE or area[k] < DRAIN * room.sum((1, 2)).max():
        return []
    return [
        f'has a hole in its side: what it holds runs out at a height of {low[2] + (first + k + 1) * STEP:.0f} mm'
    ]
