"""A stand for plates on a desk."""

import numpy as np
from kit.cake import cake
from kit.outline import polygon
from kit.place import moved, turned
from kit.work import diff, soften


def length(wide):
    """Returns how much of a plate's lower edge is in the groove."""
    return min(wide * 0.62, 160)


def stand_for(wide, high, thick, color, bodies, lean=12):
    """Returns a separate stand with a groove that holds a plate leaning back: (stand next to the plate, both
    assembled)."""
    long, deep = length(wide), max(28, high * 0.42)
    t = thick + 0.3
    tan = np.tan(np.radians(lean))
    # The profile as seen from the side. The groove leans like the plate, and the front is low so that it
    # doesn't hide words.
    side = polygon(
        [
            (-deep / 2, 0),
            (deep / 2, 0),
            (deep / 2, 5),
            (deep * 0.12 + 9, 13),
            (1, 13),
            (-t / 2 - 2.4, 7.5),
            (-deep / 2, 4),
        ]
    )
    x = -t / 2 - 1
    groove = polygon([(x, 3), (x + t, 3), (x + t + 11 * tan, 14), (x + 11 * tan, 14)])
    foot = cake(
        [(soften(diff(side, groove), 0.4, 0), 0, long, 'Stand', {'foot': 0.4, 'top': 0.4})], {'Stand': color}
    )
    upright = moved(turned(turned(foot, 'x', 90), 'z', 90), -long / 2)
    lying = moved(upright, 0, -high / 2 - deep / 2 - 8)
    plate = turned(bodies, 'x', 90 - lean)
    c, s = np.cos(np.radians(90 - lean)), np.sin(np.radians(90 - lean))
    low = np.array([-high / 2 * c, -high / 2 * s])
    return lying, [*moved(plate, 0, x + t - low[0], 3 - low[1]), *upright]
