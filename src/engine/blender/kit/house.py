"""Small hollow houses with glowing windows, for villages, tealights and haunted hills.

bodies = house(60, 50, 40, 30, wall=CREAM, roof=RED, door=TEAL)     # open below, front to -y
"""

import numpy as np

from .cake import cake
from .colors import BROWN, WOOD
from .garden import door as planks
from .garden import gable
from .hull import hull
from .outline import circle, polygon, rect
from .place import lit, moved, stand, turned
from .solid import block, lathe
from .work import diff, inter, mirror, move, offset, soften, union

PANE = '#ffd27a'
SNOW = '#fbf8f0'


def pane_layers(holes, thick, bar=1.3):
    """Returns the flat layers (see cake.py) of windows with a cross. Their panes are thin enough for light to
    shine through."""
    out = []
    for hole in holes:
        x0, x1 = hole[0][:, 0].min(), hole[0][:, 0].max()
        y0, y1 = hole[0][:, 1].min(), hole[0][:, 1].max()
        cross = inter(
            union(move(rect(bar, 99), (x0 + x1) / 2, y0), move(rect(99, bar), x0, y0 + (y1 - y0) * 0.5)), hole
        )
        frame = diff(offset(hole, bar * 1.2), hole)
        out += [
            (hole, -1, 99, None),
            (hole, 0, 0.9, 'Panes'),
            (union(cross), 0.9, thick, 'Trim'),
            (frame, thick, thick + 1, 'Trim', {'top': 0.3}),
        ]
    return out


def house(
    w,
    d,
    h,
    up,
    wall,
    roof,
    door='#1f7f80',
    trim=WOOD,
    snow=True,
    windows=None,
    doors=0.3,
    t=2.0,
    over=5.0,
    round_=True,
    rows=4,
):
    """A hollow house. `up`: height of the roof above the walls. `windows`: (x, y, size) of each on the front,
    by default up to three. `doors`: width of the door as a share of the front."""
    face = gable(w, h, up)
    entry = max(7.0, w * doors)
    size = min(w, h) * 0.2
    spots = (
        windows
        if windows is not None
        else [
            (0, h + up * 0.3, size * 0.8),
            *([(s * w * 0.32, h * 0.55, size) for s in (-1, 1)] if w > 2.6 * entry else []),
        ]
    )
    holes = [move(circle(q / 2) if round_ and y > h else rect(q, q * 1.25, 0.4), x, y) for x, y, q in spots]
    layers, colors = (
        planks(entry, entry * 1.55, door, trim, 1.4, 0.12, t - 0.2)
        if doors
        else ([], {'Frame': trim, 'Door': door, 'Knob': trim})
    )
    paint = {'Walls': wall, 'Panes': PANE, 'Trim': trim, **colors}
    front = cake([(face, 0, t, 'Walls'), *pane_layers(holes, t), *layers], paint)
    back = cake([(face, 0, t, 'Walls')], paint)
    n = max(1, round(d / (h * 0.75)))
    beside = [move(rect(size, size * 1.25, 0.4), (i - (n - 1) / 2) * d / n, h * 0.55) for i in range(n)]
    side = cake([(move(rect(d - 2 * t + 0.6, h), 0, h / 2), 0, t, 'Walls'), *pane_layers(beside, t)], paint)
    out = stand(front, 0, -d / 2 + t) + turned(stand(back, 0, -d / 2 + t), 'z', 180)
    for s in (-1, 1):
        out += turned(stand(side, 0, -w / 2 + t), 'z', s * 90)
    lean = np.degrees(np.arctan2(up, w / 2))
    long, deep = np.hypot(w / 2, up) + over, d + (4 if over else 2)
    slab = move(rect(long, deep), long / 2)
    more = []
    if snow:
        y = np.linspace(-deep / 2, deep / 2, 40)
        edge = long * 0.86 + long * 0.1 * np.sin(y * 9 / deep * 2 + 1) * np.sin(y * 5 / deep + 2)
        white = inter(
            polygon([(-1, -deep / 2), *np.column_stack([edge, y]).tolist(), (-1, deep / 2)]),
            offset(slab, -0.2),
        )
        more = [(white, 2, 4, 'Snow', {'top': 1.2})]
    else:
        more = [
            (
                move(rect(long / rows - 0.8, deep - 0.3), (i + 0.5) * long / rows),
                2,
                2.8 + (0.5 if i % 2 else 0),
                'Roof',
                {'top': 0.3},
            )
            for i in range(rows)
        ]
    half = cake([(slab, 0, 2, 'Roof'), *more], {'Roof': roof, 'Snow': SNOW})
    right = turned(half, 'y', lean)
    left = turned(turned(half, 'z', 180), 'y', -lean)
    if over:
        # The eaves would start in mid-air. So a cornice supports them from the wall at 45 degrees.
        far, low = over * np.cos(np.radians(lean)), h - 0.6 - over * np.sin(np.radians(lean))
        under = polygon([(w / 2 - 1.5, h), (w / 2 + far, low + 0.2), (w / 2 - 1.5, low - far - 1.3)])
        out += stand(cake([(union(under, mirror(under)), 0, deep, 'Roof')], {'Roof': roof}), 0, deep / 2)
    return out + moved(right + left, 0, 0, h + up - 0.6)


def glowing(bodies, strength=1.3):
    """Makes the windows glow, for pictures in the dark."""
    return [lit([b], strength)[0] if b.name == 'Panes' else b for b in bodies]


def chimney(x, y, z, high, steep, tint=BROWN, cap=None):
    """A chimney that begins at height `z` on a roof that falls by `steep` mm per mm. Starting any lower, it
    would hang into the house."""
    foot = [(x + a, y + b, z - a * steep * np.sign(x)) for a in (-3.5, 3.5) for b in (-3.5, 3.5)]
    out = [hull('Chimney', tint, foot + [(*q[:2], z + high) for q in foot])]
    return out + [
        block('Snow' if cap == SNOW else 'Chimney', cap or tint, 9, 9, 2.4, 1, (x, y, z + high - 0.4))
    ]


def fir(high, green, snow=True, at=(0, 0, 0)):
    """A small fir made of three cones."""
    r = high * 0.3
    out = [lathe('Trunk', BROWN, [(0, 0), (r * 0.22, 0), (r * 0.22, high * 0.3), (0, high * 0.3)], 16)]
    for i, (z, s) in enumerate(((0.16, 1), (0.4, 0.78), (0.62, 0.55))):
        top = high * (z + 0.4 - 0.02 * i)
        # Each cone widens at 45 degrees from below, so that it doesn't begin in the air.
        low = max(0.0, high * z - r * s)
        out.append(
            lathe(
                'Firs',
                green,
                [
                    (0, low),
                    (r * s - high * z + low, low),
                    (r * s, high * z),
                    (r * s * 0.95, high * z + high * 0.04),
                    (0, top),
                ],
                28,
            )
        )
        if snow:
            k = 0.52
            out.append(
                lathe(
                    'Snow',
                    SNOW,
                    [
                        (0, high * z + (top - high * z) * (1 - k)),
                        (r * s * k + 0.5, high * z + (top - high * z) * (1 - k) - 0.2),
                        (0, top + 0.7),
                    ],
                    28,
                )
            )
    return [b.moved(*at) for b in out]


def drift(region, tint=SNOW, high=4.0, name='Snow'):
    return cake([(region, 0, high, name, {'top': 2, 'foot': 0.4})], {name: tint})


def mound(wide, deep):
    """A soft oval outline for a small landscape."""
    return soften(
        union(
            circle(wide / 2, squash=deep / wide),
            move(circle(wide * 0.17), wide * 0.36, -deep * 0.3),
            move(circle(wide * 0.14), -wide * 0.38, deep * 0.2),
        ),
        0,
        wide * 0.1,
    )
