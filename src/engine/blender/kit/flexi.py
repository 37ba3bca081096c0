"""Print-in-place joints: animals that wiggle as soon as they come off the print bed.

    spine = curve([(-60, 0), (-20, 8), (20, -6), (60, 0)])
    body, cuts = flexi(outline, joints(spine, [0.25, 0.45, 0.65]), 9, 'body')
    cake(body + [(spots, 9, 9.8, 'spots')] + cuts, {'body': p.color, 'spots': p.spots})

Keep markings off the cuts: inter(spots, offset(body[0][0], -1)), since body[0][0] is the outline of the
pieces. The first end of the spine is the head. Each joint turns 25 degrees each way and can't be pulled,
lifted or dropped apart. The body should be at least 11 mm wide at a joint and 8 mm high; thinner ones get a
smaller joint.
"""

import numpy as np

from . import work
from .outline import circle, polygon
from .plane import inside

GAP = 0.45
RING = 4.6
"""Height of the ring around the pin. Above the ring, the next piece reaches over it and carries the pin."""


def joints(path, at):
    """Returns the places of joints along a path as (x, y, direction in degrees). `at`: shares of the path's
    length, or the number of joints, which are then spread evenly."""
    path = np.asarray(path, float)[:, :2]
    if np.ndim(at) == 0:
        at = (np.arange(at) + 1) / (at + 1)
    step = np.hypot(*np.diff(path, axis=0).T)
    far = np.concatenate([[0], np.cumsum(step)])
    out = []
    for share in at:
        x, y = (np.interp(share * far[-1], far, path[:, k]) for k in (0, 1))
        a, b = (np.array([np.interp(share * far[-1] + d, far, path[:, k]) for k in (0, 1)]) for d in (-2, 2))
        out.append((x, y, float(np.degrees(np.arctan2(*(b - a)[::-1])))))
    return out


def flexi(outline, places, high, name, top=1.6, wedge=13, wide=None):
    """Returns the layers of the jointed body, and the cuts, which must come last in the stack of layers (see
    cake.py).

    `places`: (x, y, direction towards the tail). `wide`: how far a cut reaches to each side when it shouldn't
    go through everything, for example past a leg.
    """
    gaps, rings, hollow, pins = [], [], [], []
    for x, y, heading in places:
        put = lambda region, x=x, y=y, heading=heading: work.move(work.spin(region, heading), x, y)
        left, right = (reach(outline, x, y, heading + side) for side in (90, -90))
        half = min(left, right)
        pin = float(np.clip(half / 4, 1.3, 1.8))
        flare = 0.9 if pin < 1.5 else 1.2
        outer = pin + flare + GAP + 1.0
        back = outer + GAP + 0.2
        slope = np.tan(np.radians(wedge))
        far = (wide or max(left, right)) + 1.5
        gaps.append(
            put(
                polygon(
                    [
                        (-back, 0),
                        (-back + far * slope, far),
                        (-back - GAP - far * slope, far),
                        (-back - GAP, 0),
                        (-back - GAP - far * slope, -far),
                        (-back + far * slope, -far),
                    ]
                )
            )
        )
        neck = 2 * pin + 0.6
        swing = np.tan(np.radians(25)) * (back + 2)
        rings.append((put, outer, pin, flare, neck, back))
        hollow.append(
            put(
                work.union(
                    circle(outer + GAP),
                    polygon(
                        [
                            (0, -neck / 2),
                            (-back - GAP, -neck / 2 - swing),
                            (-back - GAP, neck / 2 + swing),
                            (0, neck / 2),
                        ]
                    ),
                )
            )
        )
        pins.append((put, pin, flare))
    if not places:
        return [(outline, 0, high, name, {'top': top})], []
    gap = work.union(gaps)
    pieces = work.soften(work.diff(outline, gap), 1, 0)
    layers = [(pieces, 0, high, name, {'top': top, 'foot': 0.3})]
    layers.append((work.union(hollow), 0, RING + GAP, None))
    for put, outer, pin, flare, neck, back in rings:
        arm = work.union(
            circle(outer),
            polygon(
                [(-back - GAP - 1.5, -neck / 2), (0, -neck / 2), (0, neck / 2), (-back - GAP - 1.5, neck / 2)]
            ),
        )
        layers.append((put(arm), 0, RING, name))
        # The pin's foot is wider than the ring's hole, so that the ring can't drop off. The pin hangs from
        # above, and a pull would break it there, between two layers. So it widens towards the top as well,
        # and its foot has the most clearance.
        more = [flare, flare * 0.7, flare * 0.35, 0, 0, 0, 0.25, 0.5, 0.75]
        heights = [0, 0.4, 0.8, 1.2, 1.6, 2, 2.6, 3.2, 3.8, RING + GAP]
        for i, wider in enumerate(more):
            # Each slice of the hole must be wide enough for the slices of the pin above and below it too.
            # Otherwise pin and ring would nearly touch at the steps.
            hole = max(more[max(i - 1, 0) : i + 2]) + GAP + 0.15 * (i < 2)
            layers.append((put(circle(pin + hole)), heights[i], heights[i + 1], None))
            layers.append((put(circle(pin + wider)), heights[i], heights[i + 1], name))
    return layers, [(gap, RING + GAP, high + 60, None)]


def reach(outline, x, y, heading):
    """Returns how far the outline reaches from a point in one direction, in mm."""
    a = np.radians(heading)
    d = np.arange(0, 80, 0.4)
    p = np.column_stack([x + d * np.cos(a), y + d * np.sin(a)])
    out = ~inside(p, outline)
    return float(d[np.argmax(out)]) if out.any() else 80.0
