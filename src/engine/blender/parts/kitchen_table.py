"""Rests, stands and photo frames for the kitchen."""

import numpy as np
from kit.cake import cake
from kit.colors import BLUSH, CREAM, INK, MUSTARD, RED, TEAL, WOOD
from kit.household import mug, spoon
from kit.outline import arc, blob, circle, curve, rect, stroke
from kit.outlines import shape
from kit.place import moved, on_plate, row, stand, turned
from kit.solid import lathe
from kit.text import text
from kit.work import diff, inter, move, offset, soften, union

from .kitchen_gadgets import HAND
from .registry import part
from .settings import color, number, select
from .settings import text as words


@part(
    id='oval_spoon_rest',
    name='Oval spoon rest',
    cat='kitchen',
    sub='Table',
    blurb='A shallow leaf-smooth dish beside the stove. The handle rests on its narrow end, the dish catches the sauce.',
    note='Keep it beside the stove, not on it. ' + HAND,
    settings=[
        number('long', 'Length', 165, 120, 220, 5, 'mm'),
        number('deep', 'Depth', 16, 10, 26, 1, 'mm'),
        words('text', 'Words', 'stir it up', 20),
        color('dish', 'Dish', TEAL),
        color('ink', 'Words', CREAM),
    ],
    look={'tilt': 40, 'turn': 24},
)
def oval_spoon_rest(p):
    l = p.long
    egg = blob(
        [
            (-l * 0.5, 0),
            (-l * 0.36, l * 0.24),
            (0, l * 0.25),
            (l * 0.38, l * 0.12),
            (l * 0.5, 0),
            (l * 0.38, -l * 0.12),
            (0, -l * 0.25),
            (-l * 0.36, -l * 0.24),
        ],
        10,
    )
    wall = lambda x, y, d: p.deep * np.clip(1 - d / (p.deep * 1.5), 0, 1) ** 1.3
    ink = move(text(p.text, 18, 'pacifico', fit=(l * 0.5, l * 0.2), thick=0.4), -l * 0.17, 0)
    out = cake(
        [(egg, 0, 2.6, 'Dish', {'lift': wall, 'foot': p.deep * 0.9, 'top': 0.8}), (ink, 2, 3, 'Words')],
        {'Dish': p.dish, 'Words': p.ink},
    )
    wood = [b.turned('y', -5).moved(l * 0.1, 0, 5) for b in spoon(l * 0.95, l * 0.2)]
    return out, out + wood


@part(
    id='teapot_tea_bag_rest',
    name='Teapot tea bag rest',
    cat='kitchen',
    sub='Table',
    blurb='A little teapot-shaped saucer for the used tea bag. A set of two, one for you and one for company.',
    note=HAND,
    settings=[
        number('wide', 'Width', 115, 85, 150, 5, 'mm'),
        words('text', 'Words', 'tea time', 16),
        color('one', 'First', TEAL),
        color('two', 'Second', BLUSH),
        color('ink', 'Words', CREAM),
    ],
    look={'tilt': 50, 'turn': 14},
)
def teapot_tea_bag_rest(p):
    k = p.wide / 115
    belly = move(circle(38, squash=0.88), -2, 0)
    spout = stroke(curve([(28, -12), (42, -4), (47, 14), (55, 22)]), [22, 16, 11, 10])
    handle = diff(move(circle(22, squash=1.05), -41, 2), move(circle(13, squash=1.1), -42, 2))
    lid = union(move(circle(25, squash=0.5), -2, 29), move(circle(6), -2, 45))
    pot = [a * k for a in soften(union(belly, spout, handle, lid), 1, 2)]
    hollow = [a * k for a in soften(union(offset(belly, -4)), 1)]
    word = move(text(p.text, 13 * k, 'pacifico', fit=(52 * k, 17 * k), thick=0.2), -2 * k, 0)
    seam = [a * k for a in inter(stroke(arc(40, 50, 130, 20) + (-2, -3), 1.6), offset(union(belly, lid), -2))]

    def one(name, tint):
        return cake(
            [
                (pot, 0, 9, name, {'top': 2, 'foot': 0.6}),
                (hollow, 2.6, 99, None),
                (word, 2.6, 3.6, 'Words'),
                (seam, 8, 10, 'Words'),
            ],
            {name: tint, 'Words': p.ink},
        )

    a, b = one('First', p.one), one('Second', p.two)
    flat = moved(a, 0, 52 * k) + moved(b, 0, -52 * k)
    tag = cake(
        [(union(rect(26, 34, 3)), 0, 4, 'Bag', {'top': 1.6}), (shape('leaf', 99, 16), 4, 4.6, 'Leaf')],
        {'Bag': '#e9d9b4', 'Leaf': '#8a6a3c'},
    )
    return flat, moved(a, 0, 0) + moved(turned(b, 'z', -10), 78 * k, -74 * k) + [
        c.turned('z', 24).moved(-4, 2, 4) for c in tag
    ]


@part(
    id='pour_over_coffee_stand',
    name='Pour-over coffee stand',
    cat='kitchen',
    sub='Table',
    blurb='Holds your dripper above the mug, so that you see how much is in. The foot catches the last drops.',
    note='Glue the back into foot and ring. Hot water stays in the dripper; print in PETG all the same. Supports help above the slot of the ring.',
    settings=[
        number('ring', 'Dripper, below its rim', 78, 55, 110, 1, 'mm'),
        number('high', 'Height', 150, 110, 200, 5, 'mm', hint="Your mug plus the dripper's lower part."),
        color('stand', 'Stand', WOOD),
        color('tray', 'Drip tray', INK),
    ],
    look={'tilt': 16, 'turn': 26},
)
def pour_over_coffee_stand(p):
    r, h = p.ring / 2 + 0.5, p.high
    w = max(120, 2 * r + 34)
    foot = rect(w, w, 26)
    base = cake(
        [
            (foot, 0, 10, 'Stand', {'top': 2.4, 'foot': 0.6}),
            (circle(w * 0.39), 4, 99, None),
            (
                diff(
                    circle(w * 0.385),
                    *[move(rect(w * 0.6, 3.4, 1.7), 0, y) for y in np.arange(-w * 0.24, w * 0.25, 8)],
                ),
                4,
                8.8,
                'Tray',
            ),
            (move(rect(w * 0.62, 16.4, 2), 0, w / 2 - 15), 3.4, 99, None),
        ],
        {'Stand': p.stand, 'Tray': p.tray},
    )
    # The back and the ring are separate flat panels that slot together.
    top = soften(union(circle(r + 12), move(rect(w * 0.62, 36, 6), 0, w / 2 - 21)), 0, 16)
    top = cake(
        [
            (top, 0, 9, 'Stand', {'top': 1.6, 'foot': 0.6}),
            (circle(r), -1, 99, None),
            (move(rect(w * 0.4, 16.4, 2), 0, w / 2 - 15), -1, 6, None),
        ],
        {'Stand': p.stand},
    )
    wide = w * 0.62 - 0.5
    back = union(
        move(rect(wide, h - 12, 2), 0, (h - 12) / 2), move(rect(w * 0.4 - 0.5, h - 6.2, 2), 0, (h - 6.2) / 2)
    )
    window = move(stroke([(0, h * 0.3), (0, h * 0.66)], wide * 0.5), 0, 0)
    panel = cake([(back, 0, 16, 'Stand', {'top': 1}), (window, -1, 99, None)], {'Stand': p.stand})
    up = base + moved(stand(panel), 0, w / 2 - 7, 3.6) + moved(top, 0, 0, h - 8)
    drip = [
        lathe(
            'Dripper',
            CREAM,
            [
                (8, -26),
                (r - 8, -2),
                (r - 2, -2),
                (r - 2, 0),
                (r + 8, 0),
                (r + 8, 3),
                (r, 3),
                (r + 18, 46),
                (r + 15, 46),
                (r - 4, 3),
                (6, -22),
            ],
            80,
        ),
        lathe(
            'Filter',
            '#fbf8ef',
            [(0, 2), (r + 13.6, 44), (r + 17, 54), (r + 15.6, 54), (r + 12, 43), (0, 6)],
            80,
        ),
        lathe('Coffee', '#4a2c1a', [(0, 26), (r + 6, 30), (r + 6, 32), (0, 29)], 60),
    ]
    see = (
        up
        + moved(drip, 0, 0, h + 1)
        + [b.scaled(0.92, 0.92, 0.8).turned('z', -30).moved(0, 0, 9) for b in mug(RED, 36, 82)]
    )
    return base + moved(top, w + 10) + moved(turned(panel, 'z', 90), h / 2, w / 2 + 12 + wide / 2), see


@part(
    id='photo_fridge_magnet_frames',
    name='Fridge magnet photo frames',
    cat='kitchen',
    sub='Table',
    blurb='Little frames for instant photos on the fridge door. Slide the picture in from above; magnets sit behind.',
    note='Glue the fronts on their backs and 6 × 2 mm magnets into the holes. Not for small children: magnets are dangerous when swallowed.',
    settings=[
        select(
            'photo',
            'Photo',
            'mini',
            {
                'mini': 'Instant mini, 54 × 86 mm',
                'square': 'Instant square, 72 × 86 mm',
                'wallet': 'Wallet print, 64 × 89 mm',
            },
        ),
        select('edge', 'Frame', 'wave', {'wave': 'Wavy', 'plain': 'Plain', 'polaroid': 'With heart'}),
        number('rim', 'Frame width', 8, 6, 16, 1, 'mm'),
        color('one', 'First frame', MUSTARD),
        color('two', 'Second frame', TEAL),
    ],
    look={'tilt': 62, 'turn': -10},
)
def photo_fridge_magnet_frames(p):
    pw, ph = {'mini': (54, 86), 'square': (72, 86), 'wallet': (64, 89)}[p.photo]
    w, h = pw + 2 * p.rim, ph + 2 * p.rim
    plate = rect(w, h, 6)
    if p.edge == 'wave':
        n, m = round(w / 13), round(h / 13)
        bumps = [
            move(circle(w / n * 0.56), -w / 2 + w * (i + 0.5) / n, s * (h / 2 - 1))
            for i in range(n)
            for s in (-1, 1)
        ] + [
            move(circle(h / m * 0.56), s * (w / 2 - 1), -h / 2 + h * (i + 0.5) / m)
            for i in range(m)
            for s in (-1, 1)
        ]
        plate = soften(union(plate, *bumps), 0, 1)
    heart = move(shape('heart', 17), w / 2 - 5, -h / 2 + 5) if p.edge == 'polaroid' else []
    window = rect(pw - 8, ph - 16, 3)
    slot = union(rect(pw + 0.8, ph + 0.8), move(rect(pw + 0.8, 40), 0, ph / 2 + 10))
    magnets = union(
        *[move(circle(3.1), x * (pw / 2 - 9), y * (ph / 2 - 9)) for x in (-1, 1) for y in (-1, 1)]
    )

    def one(name, tint):
        return cake(
            [
                (union(plate, heart) if heart else plate, 3.2, 6.4, name, {'top': 0.5}),
                (slot, 3.2, 4.4, None),
                (window, 4.4, 99, None),
                (heart, 5.4, 6.4, 'Heart'),
            ],
            {name: tint, 'Heart': RED},
        )

    def back(name, tint):
        return cake(
            [(union(plate, heart) if heart else plate, 0, 3.2, name, {'foot': 0.3}), (magnets, 0, 2.2, None)],
            {name: tint},
        )

    def picture(sky, hill, sun):
        land = inter(
            union(
                move(circle(pw * 0.6), -pw * 0.24, -ph * 0.62), move(circle(pw * 0.5), pw * 0.34, -ph * 0.6)
            ),
            window,
        )
        return cake(
            [
                (rect(pw, ph), 3.3, 4.1, 'Sky'),
                (land, 4.1, 4.5, 'Hills'),
                (move(circle(pw * 0.13), pw * 0.14, ph * 0.14), 4.1, 4.4, 'Sun'),
            ],
            {'Sky': sky, 'Hills': hill, 'Sun': sun},
        )

    a, b = one('First frame', p.one), one('Second frame', p.two)
    rear = back('First frame', p.one), back('Second frame', p.two)
    # The fronts print on their faces, so that the gap for the photo is open at the top.
    fronts = [on_plate(turned(one_, 'y', 180)) for one_ in (a, b)]
    flat = row(fronts, 8) + moved(row(rear, 8), 0, -h - 24)
    a, b = a + rear[0], b + rear[1]
    return flat, turned(a + picture('#a9d3df', '#5c9a5a', '#fff3c4'), 'z', 6) + moved(
        turned(b + picture('#f3b79a', '#7a5a94', '#fbe28c'), 'z', -8), w + 12, -8
    )
