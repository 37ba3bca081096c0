"""Keycaps for the common cross-shaped switches: 18 mm wide, the flat top 13 mm wide and 8 mm above the plate."""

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
"""Where long keys have posts for their stabilizers, mm from the middle"""


def keycap(name, color, fit=0.1, units=1.0):
    """`fit`: the stem's play in mm; `units`: how many keys it is wide."""
    more = (units - 1) * UNIT

    def frame(w, r, z):
        ring = rect(w + more, w, r, 5)[0]
        return np.column_stack([ring, np.full(len(ring), z)])

    shell = [(12.6, 1, 5.2), (15.4, 1, 0), (18, 1.6, 0), (17.6, 1.8, 2), (14, 2.4, 7.4), (13, 2.6, TOP)]
    cross = union(rect(4 + fit, 1.2 + fit), rect(1.2 + fit, 4 + fit))
    # The first layer spreads: without a wider mouth it would close the way in.
    mouth = offset(cross, 0.2)
    layers = []
    for x in STEMS.get(units, (0,)):
        layers += [
            (move(circle(2.8), x), 0, 5.6, name),
            (move(mouth, x), 0, 0.3, None),
            (move(cross, x), 0, 4.2, None),
        ]
    return [loft(name, color, [frame(*s) for s in shell]), *cake(layers, {name: color})]
