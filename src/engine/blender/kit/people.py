"""Life-size people who wear or use a design in its picture. They are never printed.

return plates, moved(plates, 0, 0, 20) + torso() + head(hair=BROWN)
"""

import numpy as np

from . import field as f
from .cake import cake
from .colors import BLUSH, CREAM, INK
from .outline import arc, curve
from .solid import ball, tube

SKIN = '#e8b58f'
LINEN = '#e9dcc6'


def torso(tint=LINEN, neck=True):
    """A dressmaker's dummy, 340 mm wide. Its waist is at z = 0, its shoulders are 190 mm above."""
    body = f.blend(
        45, f.egg((0, 0, 50), (136, 76, 190)), f.mirrored(f.rod((0, 0, 170), (128, 4, 156), 46, 42))
    )
    if neck:
        body = f.blend(40, body, f.rod((0, 4, 190), (0, 2, 262), 52, 46))
    low = lambda q: -110 - q[:, 2]
    return [
        f.skin(
            'Dummy',
            tint,
            f.common(body, low, lambda q: q[:, 2] - 262),
            (-190, -100, -118),
            (190, 100, 270),
            5,
        )
    ]


def skull():
    return f.blend(
        18,
        f.egg((0, 6, 26), (74, 90, 88)),
        f.egg((0, -14, -34), (52, 62, 62)),
        f.egg((0, -84, -14), (9, 15, 17)),
    )


def head(tint=SKIN, hair=None, ears=True):
    """A head around (0, 0, 0) that faces the front with closed eyes. It is 150 mm wide and 220 mm high."""
    whole = skull()
    look = f.blend(6, whole, f.mirrored(f.egg((76, 8, -4), (9, 17, 29)))) if ears else whole
    out = [f.skin('Head', tint, look, (-96, -110, -104), (96, 104, 122), 4)]
    at = lambda x, z: surface(whole, x, z)
    for s in (-1, 1):
        lid = arc(14, 200, 340, 9) + (s * 31, 9)
        out.append(tube('Eyes', INK, [at(*q) for q in lid], 2.2, 10))
        out += [
            tube(
                'Eyes',
                INK,
                [
                    at(s * 31 + 14 * np.cos(a), 9 + 14 * np.sin(a)),
                    at(s * 31 + 21 * np.cos(a), 9 + 21 * np.sin(a)) - (0, 3, 0),
                ],
                1.6,
                8,
            )
            for a in np.radians((215, 270, 325))
        ]
        out.append(
            tube(
                'Brows',
                hair or '#6b4229',
                [at(s * x, z) for x, z in ((17, 32), (32, 37), (47, 31))],
                [2.2, 3, 1.8],
                10,
            )
        )
        out.append(ball('Cheeks', BLUSH, at(s * 44, -24) + (0, 3, 0), (12, 5, 9), 18))
    out.append(
        tube('Lips', '#c8574e', [at(*q) for q in arc(22, 222, 318, 9) + (0, -34)], [2.4, 3.4, 2.4], 10)
    )
    if hair:
        # The hair has a side parting and leaves the face free.
        crown = f.blend(8, f.grown(whole, 7), f.egg((0, 34, 6), (80, 74, 96)))
        open_ = f.blend(10, f.egg((10, -96, -8), (62, 66, 66)), f.egg((0, -70, -100), (110, 90, 84)))
        strands = lambda q: crown(q) + 1.6 * np.sin(q[:, 0] * 0.32 + q[:, 2] * 0.08)
        out.append(
            f.skin(
                'Hair',
                hair,
                f.cut(strands, open_, lambda q: q[:, 2] + 70, soft=4),
                (-100, -112, -76),
                (100, 122, 128),
                3.4,
            )
        )
    return out


def surface(field, x, z):
    """Returns the point on the front of a field at x and z."""
    y = np.arange(-130, 60, 0.5)
    inside = field(np.column_stack([np.full(len(y), x), y, np.full(len(y), z)])) < 0
    return np.array((x, y[np.argmax(inside)], z))


def hand(tint=SKIN, sleeve=None, side=1):
    """A right hand that lies palm down, with its wrist at (0, 0, 0) and its fingers towards +y. `side`: -1
    makes it a left hand."""
    palm = f.blend(8, f.egg((0, 48, 15), (38, 46, 15)), f.rod((0, -60, 20), (0, 16, 16), 25, 22))
    tips = ((-27, 136), (-9, 152), (10, 147), (28, 122))
    fingers = [
        f.chain([(x * 0.95, 72, 15), (x * 1.08, (72 + y) / 2 + 6, 22), (x * 1.12, y, 9)], [10, 9, 7.4])
        for x, y in tips
    ]
    thumb = f.chain([(-26, 26, 14), (-46, 56, 14), (-50, 84, 9)], [12, 10, 8])
    out = [
        f.skin(
            'Hand', tint, f.blend(5, palm, f.blend(1.5, *fingers), thumb), (-70, -66, -8), (62, 168, 48), 2.2
        )
    ]
    if sleeve:
        out.append(tube('Sleeve', sleeve, [(0, -120, 26), (0, -34, 21)], [36, 31], 32, ends='flat'))
    return out if side > 0 else [b.mirrored() for b in out]


def pointing(tint=SKIN, sleeve=None, long=62.0):
    """A fist with one finger up. The finger begins at (0, 0, 0) and is 17 mm thick."""
    fist = f.blend(6, f.egg((14, 0, -27), (34, 17, 27)), f.rod((16, 2, -44), (18, 4, -90), 21, 23))
    bent = [
        f.chain([(x, -4, -8), (x, -20, -10), (x, -19, -30), (x, -8, -34)], [9, 9, 8.4, 8])
        for x in (17, 33, 47)
    ]
    thumb = f.chain([(-12, -4, -40), (-8, -24, -32), (14, -31, -26)], [10, 9, 8])
    finger = f.chain([(0, 2, -20), (0, 0, 20), (0, 0, long)], [9.6, 8.6, 7.6])
    out = [
        f.skin(
            'Hand',
            tint,
            f.blend(3, f.blend(1.5, fist, *bent), thumb, finger),
            (-34, -46, -90),
            (66, 34, long + 12),
            1.6,
        )
    ]
    out.append(ball('Nail', '#f6d9cc', (0, -7, long + 1), (4.6, 1.6, 6), 18))
    return out + (
        [tube('Sleeve', sleeve, [(18, 4, -120), (17, 3, -74)], [34, 30], 32, ends='flat')] if sleeve else []
    )


def shoe(tint, sole=CREAM, size=1.0):
    """One shoe with its toe to the front. At size 1, it is 270 mm long."""
    body = f.blend(
        14,
        f.egg((0, -84, 34), (42, 52, 28)),
        f.egg((0, 0, 42), (38, 80, 34)),
        f.egg((0, 76, 58), (34, 46, 52)),
    )
    hole = f.egg((0, 66, 112), (23, 44, 40))
    out = [f.skin('Shoe', tint, f.above(f.cut(body, hole, soft=6), 16), (-60, -150, 14), (60, 140, 130), 3)]
    foot = [
        q * (1, 1)
        for q in curve(
            [
                (0, -142),
                (40, -110),
                (42, -50),
                (33, 20),
                (35, 90),
                (0, 126),
                (-35, 90),
                (-33, 20),
                (-42, -50),
                (-40, -110),
            ],
            8,
            closed=True,
        )
    ]
    out += cake([([np.array(foot)], 0, 24, 'Sole', {'top': 5, 'foot': 5})], {'Sole': sole})
    for k in range(4):
        y = -44 + k * 19
        z = 63 + k * 8
        out.append(tube('Laces', sole, curve([(-21, y, z - 2), (0, y - 4, z + 5), (21, y, z - 2)]), 3, 10))
    return [b.scaled(size) for b in out]
