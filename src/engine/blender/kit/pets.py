"""Animals that use a design in its picture, such as a cat on a shelf or a fish in a tank. They are never
printed.

return shelf, shelf + moved(cat(120), 0, -60, 20)
"""

import numpy as np

from . import field as f
from .colors import BLUSH, CREAM, INK
from .outline import curve
from .place import moved
from .solid import ball, block, lathe, tube


def cat(high=100.0, fur='#e2933f', light=CREAM):
    """A cat that sits upright on (0, 0, 0) and faces the front."""
    body = f.blend(
        5,
        f.egg((0, 4, 20), (20, 22, 21)),
        f.egg((0, -2, 42), (14, 14, 22)),
        f.mirrored(f.rod((6, -14, 3), (6, -10, 34), 4.6, 5)),
        f.mirrored(f.egg((16, 0, 9), (8, 14, 10))),
    )
    ear = f.rod((10, -3, 82), (14, -1, 97), 6.4, 1.6)
    head = f.blend(3, f.egg((0, -5, 72), (19, 16.5, 16)), f.mirrored(ear))
    out = [f.skin('Cat', fur, f.above(f.blend(4, body, head)), (-30, -32, 0), (30, 32, 104), 1.2)]
    out.append(
        tube('Cat', fur, curve([(12, 20, 5), (30, 14, 5), (34, -4, 5), (25, -15, 6)]), [5, 5, 4.4, 3], 16)
    )
    out.append(
        f.skin(
            'Light',
            light,
            f.patch(
                f.blend(4, body, head),
                f.blend(
                    2, f.egg((0, -16, 43), (8, 10, 14)), f.mirrored(f.egg((4.4, -20, 66), (5.6, 5, 4.6)))
                ),
            ),
            (-18, -34, 20),
            (18, 0, 80),
            1.1,
        )
    )
    for s in (-1, 1):
        out += [
            ball('Eyes', INK, (s * 8, -20, 75.4), (2.9, 1.8, 3.5), 20),
            ball('Glint', '#ffffff', (s * 8 + 1, -21.8, 77), 0.9, 8),
            ball('Inner ear', BLUSH, (s * 12, -6.4, 88), (3, 2.2, 5), 12),
        ]
    out.append(ball('Nose', '#d4695c', (0, -22.6, 69.6), (2, 1.4, 1.4), 12))
    return [b.scaled(high / 100) for b in out]


def fish(long=40.0, color='#e8762c', light=CREAM):
    """A fish around (0, 0, 0) that swims towards -x."""
    k = long / 40
    out = [ball('Fish', color, (-3, 0, 0), (14, 5.6, 8.6), 32)]
    out += [ball('Stripe', light, (x, 0, 0), (1.5, r, r * 1.52), 24) for x, r in ((-7, 5.7), (2, 5.5))]
    for z, turn in ((4, 30), (-4, -30)):
        out.append(ball('Fin', color, (0, 0, 0), (8, 1.2, 4), 16).turned('y', -turn).moved(14, 0, z))
    out += [
        ball('Fin', color, (-1, 0, 8.4), (7, 1, 3.6), 16),
        ball('Fin', color, (0, -5.6, -2.4), (4, 1, 2.4), 16).turned('y', 24),
    ]
    for s in (-1, 1):
        out += [
            ball('Eyes', '#ffffff', (-11.6, s * 4, 2), 2, 12),
            ball('Eyes', INK, (-12.4, s * 5.2, 2.1), 1.3, 12),
        ]
    return [b.scaled(k) for b in out]


def gecko(long=90.0, color='#e9b949', spots='#5b3f2a'):
    """A gecko that lies on the ground at z = 0, with its head towards -x."""
    spine = curve([(-40, 2, 8), (-22, 0, 7), (0, -3, 6.5), (20, 2, 5.4), (36, 10, 4), (50, 6, 2.4)], 5)
    legs = [
        f.chain([(x, s * 4, 5), (x + 3 * d, s * 14, 7), (x - 4, s * 19, 2)], [3, 2.4, 2.2])
        for x, d in ((-18, 1), (14, 1))
        for s in (-1, 1)
    ]
    body = f.blend(
        3, f.chain(spine, [7.4, 6, 8, 7.4, 6.4, 5.4, 3.6, 2]), f.egg((-42, 2, 9), (11, 8, 6)), *legs
    )
    out = [f.skin('Gecko', color, f.above(body), (-58, -28, 0), (58, 28, 24), 1)]
    rng = np.random.default_rng(2)
    for x in np.linspace(-30, 34, 13):
        y = float(rng.uniform(-4, 4)) + np.interp(x, spine[:, 0], spine[:, 1])
        top = np.interp(x, [-30, 0, 20, 36], [13.4, 14.2, 11.6, 7.6])
        out.append(ball('Spots', spots, (x, y, top - abs(y) * 0.25), (2.2, 1.8, 1.4), 12))
    for s in (-1, 1):
        out += [
            ball('Eyes', INK, (-44, 2 + s * 6.6, 12), 2.6, 16),
            ball('Glint', '#ffffff', (-45.6, 2 + s * 7.6, 13.4), 0.7, 8),
        ]
    return [b.scaled(long / 100) for b in out]


def bird(high=60.0, color='#5aa9a0', light='#f4d35e', beak='#e2933f'):
    """A small round bird that stands on (0, 0, 0) and faces the front."""
    body = f.blend(
        5,
        f.egg((0, 0, 24), (15, 17, 18)),
        f.egg((0, -5, 44), (12, 12, 12)),
        f.rod((0, 14, 20), (0, 34, 8), 5, 3),
    )
    out = [f.skin('Bird', color, body, (-22, -24, 1), (22, 42, 60), 1)]
    out.append(
        f.skin(
            'Breast', light, f.patch(body, f.egg((0, -15, 27), (10, 9, 14))), (-16, -24, 8), (16, 0, 48), 1
        )
    )
    for s in (-1, 1):
        out += [
            ball('Eyes', INK, (s * 6.4, -14.6, 47), 2, 14),
            ball('Glint', '#ffffff', (s * 6.4 + 0.6, -16.2, 48), 0.6, 8),
        ]
        out += [
            ball('Wing', color, (s * 14, 4, 25), (3.4, 13, 10), 20).turned('x', -18, (0, 4, 25)),
            tube('Feet', beak, [(s * 4, -2, 8), (s * 4, -2, 0)], 1.2, 8),
        ]
    out.append(lathe('Beak', beak, [(0, 0), (3, 0), (0, 7)], 16).turned('x', 100).moved(0, -15.6, 43.6))
    return [b.scaled(high / 57) for b in out]


def shrimp(long=30.0, color='#d8392b'):
    """A tiny shrimp that walks towards -x."""
    path = curve([(-13, 0, 5), (-4, 0, 7.4), (6, 0, 6), (13, 0, 2)], 6)
    out = [tube('Shrimp', color, path, [1.6, 3.2, 2.8, 1.2], 14)]
    out += [
        ball('Shrimp', color, (x, 0, z), (1.5, r, r), 14)
        for x, z, r in ((-1, 7.4, 3.4), (3, 6.9, 3.3), (7, 5.6, 2.9))
    ]
    for s in (-1, 1):
        out += [
            ball('Eyes', INK, (-11.6, s * 1.9, 7), 1, 10),
            tube('Feeler', color, curve([(-13, s, 6), (-20, s * 4, 11), (-25, s * 8, 9)]), 0.35, 6),
        ]
        out += [tube('Legs', color, [(x, s * 2, 5), (x - 1, s * 5, 0)], 0.5, 6) for x in (-7, -4, -1, 2)]
    return [b.scaled(long / 30) for b in out]


def kibble(radius, z, count=60, color='#a5673f', size=3.6):
    """A heap of dry pet food around (0, 0, z)."""
    out = [
        lathe(
            'Food',
            '#8f5835',
            [
                (0, z - 4),
                (radius, z - 4),
                (radius, z - 1),
                (radius * 0.5, z + radius * 0.05),
                (0, z + radius * 0.08),
            ],
            32,
        )
    ]
    for i in range(count):
        a, r = i * 2.4, radius * 0.94 * np.sqrt((i + 0.5) / count)
        out.append(
            ball(
                'Food',
                color,
                (r * np.cos(a), r * np.sin(a), z + (radius - r) * 0.1),
                (size, size, size * 0.7),
                8,
            ).turned('z', 0)
        )
    return out


def bowl(radius, high, z=0.0, food=True, color='#c3c8cf'):
    """A steel bowl whose rim rests at z."""
    out = [
        lathe(
            'Bowl',
            color,
            [
                (0, z - high),
                (radius * 0.7, z - high),
                (radius - 2, z - 1),
                (radius + 5, z),
                (radius + 5, z + 1.6),
                (radius - 3, z + 1.6),
                (radius * 0.68, z - high + 2),
                (0, z - high + 2),
            ],
            72,
        )
    ]
    return out + (moved(kibble(radius * 0.86, z - high * 0.25), 0, 0, 0) if food else [])


def pane(x, y, wide, high, thick, z=0.0):
    """An upright pane of glass along x."""
    return [block('Glass', '#c4e0e2', wide, thick, high, 0.5, (x, y, z))]
