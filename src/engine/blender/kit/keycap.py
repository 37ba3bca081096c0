"""Keycaps for the common cross-shaped switches. They are 18 mm wide; the flat top is 13 mm wide and 8 mm
above the print bed."""

import numpy as np

from .cake import cake
from .outline import circle, rect
from .solid import loft
from .work import move, offset, union

TOP = 8.0
UNIT = 19.05
STEMS = {
    6.25: (-50, 0, 50),
    7: (-57.15, 0, 57.15),
    2: (-11.9, 0, 11.9),
    2.25: (-11.9, 0, 11.9),
    2.75: (-11.9, 0, 11.9),
}
"""For each long key, the positions of its posts in mm from the middle. The outer posts go on stabilizers."""


def keycap(name, color, fit=0.1, units=1.0):
    """A keycap. `fit`: clearance around the switch's stem in mm; `units`: width in normal keys."""
    more = (units - 1) * UNIT

    def frame(w, r, z):
        ring = rect(w + more, w, r, 5)[0]
        return np.column_stack([ring, np.full(len(ring), z)])

    shell = [(12.6, 1, 5.2), (15.4, 1, 0), (18, 1.6, 0), (17.6, 1.8, 2), (14, 2.4, 7.4), (13, 2.6, TOP)]
    cross = union(rect(4 + fit, 1.2 + fit), rect(1.2 + fit, 4 + fit))
    # The first layer gets squeezed wider. Without a larger mouth, it would block the hole.
    mouth = offset(cross, 0.2)
    layers = []
    for x in STEMS.get(units, (0,)):
        layers += [
            (move(circle(2.8), x), 0, 5.6, name),
            (move(mouth, x), 0, 0.3, None),
            (move(cross, x), 0, 4.2, None),
        ]
    return [loft(name, color, [frame(*s) for s in shell]), *cake(layers, {name: color})]
