"""Tools for sowing, potting and watering plants."""

import numpy as np
from kit import field as f
from kit import props
from kit.cake import cake, sunk
from kit.colors import GREEN, MUSTARD, RED, TEAL
from kit.outline import circle, curve, polygon, rect
from kit.outlines import shape
from kit.place import moved, turned
from kit.solid import ball, lathe, loft, rod, tube
from kit.work import diff, mirror, move, offset, soften, spin, union

from .registry import part
from .settings import color, number, select

CLAY = '#c9694a'


@part(
    id='repotting_funnel',
    name='Repotting funnel',
    cat='plants',
    sub='Tools',
    blurb='Sits on the pot and catches the soil that would land on the table. The gap leaves room for the plant.',
    settings=[
        number('pot', 'Pot opening', 110, 60, 165, 5, 'mm'),
        number('high', 'Height', 65, 40, 100, 5, 'mm'),
        number('gap', 'Gap for the plant', 70, 30, 110, 5, 'deg'),
        color('funnel', 'Funnel', RED),
    ],
    look={'tilt': 30, 'turn': 20},
)
def repotting_funnel(p):
    r, h = p.pot / 2 - 2, p.high
    t = 2.4
    big = r + h * 0.62
    half = np.radians(p.gap) / 2
    # Horizontal rings for the wall of the funnel, which is open in front.
    a = np.linspace(-np.pi / 2 + half, 1.5 * np.pi - half, 90)
    section = [
        (r - 3, 0),
        (r, 14),
        (big, 14 + h),
        (big + 3, 14 + h),
        (big + 3, 16 + h),
        (big - 1.4, 16 + h),
        (r - t, 16),
        (r - 3 - t, 0),
    ]
    rings = np.array([[(q * np.cos(x), q * np.sin(x), z) for q, z in section] for x in a])
    body = loft('Funnel', p.funnel, rings)
    flat = body.turned('x', 180).moved(0, 0, 16 + h)
    pot = [
        lathe(
            'Pot',
            CLAY,
            [
                (0, -r * 1.5),
                (r * 0.72, -r * 1.5),
                (r * 0.98, -8),
                (r + 8, -8),
                (r + 8, 14),
                (r + 2.6, 14),
                (r + 2, 0),
                (0, 0),
            ],
            80,
        )
    ]
    soil = [
        f.skin(
            'Soil',
            '#4a3427',
            f.above(f.rough(f.egg((0, r * 0.3, 6), (r * 0.96, r * 0.8, h * 0.6)), 3, 9)),
            (-r - 6, -r - 6, 0),
            (r + 6, r * 1.3, h),
            2.4,
        )
    ]
    plant = moved(props.leaves(r * 1.9, '#4f8f4d', 11), 0, -r * 0.24, h * 0.4)
    # For the picture: a trowel that pours in more soil.
    blade = [
        lathe(
            'Trowel', props.SILVER, [(0, 0), *curve([(10, 14), (20, 40), (21, 66)], 6).tolist(), (0, 66)], 40
        ).scaled(1, 0.3, 1),
        rod('Trowel', props.SILVER, (0, 0, 60), (0, 0, 92), 4),
        lathe('Grip', '#e2a233', [(0, 88), (8, 88), (10, 110), (8, 150), (0, 154)], 32),
    ]
    scoop = blade + [
        f.skin(
            'Soil',
            '#4a3427',
            f.rough(f.egg((0, -4, 40), (16, 9, 24)), 2, 7),
            (-22, -20, 8),
            (22, 10, 70),
            1.6,
        )
    ]
    scoop = moved(turned(turned(scoop, 'x', -20), 'y', 56), big * 0.2, r * 0.5, 16 + h * 1.1)
    return [flat], lambda: [body, *pot, *soil, *plant, *scoop]


@part(
    id='seed_dispenser',
    name='Seed dispenser',
    cat='plants',
    sub='Tools',
    blurb='Turn the dial to the size of your seeds and tap: they roll out one by one instead of all at once.',
    note='Glue the cap onto the post, so that the dial still turns. Fill the seeds in through the round hole.',
    settings=[
        number('wide', 'Width', 70, 55, 100, 1, 'mm'),
        number('smallest', 'Smallest hole', 2, 1.5, 3, 0.1, 'mm'),
        number('largest', 'Largest hole', 8, 5, 10, 0.5, 'mm'),
        color('case', 'Case', GREEN),
        color('dial', 'Dial', MUSTARD),
    ],
    look={'tilt': 34, 'turn': 26},
    fits='Case, Dial',
)
def seed_dispenser(p):
    r, h = p.wide / 2, 20
    spout = r + 26
    nose = union(
        circle(r), polygon([(-r * 0.62, -r * 0.66), (r * 0.62, -r * 0.66), (4.6, -spout), (-4.6, -spout)])
    )
    nose = soften(nose, 0, 10)
    room = offset(nose, -2.2)
    gate = polygon([(-5, -r - 1), (5, -r - 1), (4, -spout - 9), (-4, -spout - 9)])
    case = cake(
        [
            (nose, 0, h, 'Case', {'foot': 1}),
            (room, 2, h + 9, None),
            (gate, 2, h + 9, None),
            (circle(3.4), 0, h - 0.2, 'Case'),
            (circle(2), 0, h + 6.4, 'Case', {'top': 0.5}),
        ],
        {'Case': p.case},
    )
    # Below the dial, a wall goes around the seeds. It has a door for each seed size, and the one at the spout
    # lets seeds out. The dots on the dial show the sizes.
    sizes = np.linspace(p.smallest, p.largest, 6)
    dots = union(*[spin(move(circle(s / 2 + 0.2), 0, -r * 0.76), 60 * i) for i, s in enumerate(sizes)])
    end = 3.6 + h - 2
    doors = [
        (spin(move(rect(s + 0.6, 8), 0, 3 - r), 60 * i), end - s - 0.6, 99, None) for i, s in enumerate(sizes)
    ]
    grip = union(circle(r - 0.6), *[spin(move(circle(5), 0, r - 1), 30 * i) for i in range(12)])
    sprout = shape('leaf', r * 0.5)
    leaves = union(*[spin(move(sprout, 0, r * 0.36), 60 * i + 30) for i in range(5)])
    dial = cake(
        [
            (soften(grip, 0, 2), 0, 3.6, 'Dial', {'foot': 0.6}),
            (diff(circle(r - 2.6), circle(r - 4.4)), 3.6, end, 'Dial'),
            *doors,
            (dots, -1, 1.4, None),
            *sunk(mirror(leaves), 'Case'),
            (union(circle(2.3), spin(move(circle(r * 0.16), 0, r * 0.42), 30)), -1, 9, None),
        ],
        {'Dial': p.dial, 'Case': p.case},
    )
    cap = cake([(circle(8), 0, 3.4, 'Case', {'top': 1.2}), (circle(2.25), -1, 2.4, None)], {'Case': p.case})
    up = case + moved(turned(dial, 'y', 180), 0, 0, h + 4) + moved(cap, 0, 0, h + 4.2)
    # For the picture: the sower is tipped over a bed with a furrow, and the first rows have already sprouted.
    up = moved(turned(up, 'x', 32), 0, 0, 44)
    bed = cake(
        [
            (rect(150, 116, 12), -14, 0, 'Bed', {'top': 3}),
            *[(move(rect(130, 5, 2.5), 0, y), -3, 1, None) for y in (-38, -12, 14, 40)],
        ],
        {'Bed': '#5b3d2b'},
    )
    y0 = -spout * np.cos(np.radians(32))
    seeds = [ball('Seeds', '#f0cf8a', (x, -2, -1.4), (3, 2.2, 2.2), 10) for x in (0, 16, 32, 48, 62)] + [
        ball('Seeds', '#f0cf8a', (0, 0, z), (2.6, 2, 2.4), 10) for z in (7, 16)
    ]
    green = [
        b
        for x in range(-60, 61, 20)
        for y in (26, 52)
        for b in moved(
            [
                tube('Sprout', '#7fb04f', [(0, 0, 0), (0, 0, 8)], 1.2, 8),
                *[
                    ball('Sprout', '#7fb04f', (s * 4, 0, 10), (5, 2.6, 1.4), 12).turned('y', -s * 18)
                    for s in (-1, 1)
                ],
            ],
            x,
            y - 12 - 2,
            -1,
        )
    ]
    return case + moved(dial, 2 * r + 16) + moved(cap, r + 12, -r - 12), up + moved(
        bed + green, 0, y0 + 12
    ) + moved(seeds, 0, y0)


@part(
    id='bottle_watering_head',
    name='Bottle watering head',
    cat='plants',
    sub='Tools',
    blurb='Turns an empty soda bottle into a watering can: a soft shower for seedlings or one fine stream.',
    note='Fits bottles with the usual 28 mm neck. Glue the face on. PETG with four walls keeps tight.',
    settings=[
        select('head', 'Head', 'rose', {'rose': 'Shower', 'spout': 'Long spout'}),
        number('wide', 'Head width', 44, 34, 64, 1, 'mm'),
        number('hole', 'Holes', 1.6, 1, 3, 0.1, 'mm'),
        color('cap', 'Head color', TEAL),
        color('face', 'Face', MUSTARD),
    ],
    look={'tilt': 10, 'turn': 12, 'wall': True},
)
def bottle_watering_head(p):
    # The thread is short: the mouth of the bottle must reach its seat, 9 mm deep, before the broad ring below
    # the bottle's own thread gets in the way.
    inside, pitch, high = 14.0, 2.7, 7.6
    r = p.wide / 2

    def threaded(a, q, z):
        at = (z / pitch - a / (2 * np.pi)) % 1 * pitch
        ridge = np.clip(pitch / 2 - 0.2 - np.abs(at - pitch / 2), 0, 1.0)
        return np.where(
            q < inside + 0.1,
            q - ridge * np.clip((high - z) / 1.4, 0, 1) * np.clip(z / 1.0, 0, 1),
            q - 0.5 * (1 + np.cos(24 * a)),
        )

    tall = 22 if p.head == 'rose' else 64
    end = r if p.head == 'rose' else 6.0
    top = high + 2 + tall
    # The mouth of the bottle seals against this cone.
    line = [
        (inside, 0, 1),
        (inside, high, 1),
        (10.8, high + 3.2, 0),
        (end - 2.4, top, 0),
        (end, top, 0),
        (17.4, high + 4, 0),
        (17.4, high + 3, 1),
        (17.4, 0.6, 1),
        (16.8, 0, 0),
    ]
    body = lathe('Head', p.cap, line, 144, threaded, 0.5)
    if p.head == 'rose':
        holes = union(
            circle(p.hole / 2),
            *[
                spin(move(circle(p.hole / 2), q), 360 * i / n + 10 * n)
                for q, n in ((r * 0.28, 6), (r * 0.52, 11), (r * 0.76, 16))
                for i in range(n)
            ],
        )
        petals = soften(
            union(circle(r * 0.9), *[spin(move(circle(r * 0.3), r * 0.84), 36 * i) for i in range(10)]),
            0,
            0.8,
        )
        face = cake(
            [
                (circle(r), 0, 1.8, 'Face'),
                (diff(petals, circle(r - 0.5)), 0, 1.8, 'Face'),
                (holes, -1, 9, None),
                (diff(circle(r - 2.7), circle(r - 4.4)), 1.8, 5, 'Face'),
            ],
            {'Face': p.face},
        )
    else:
        face = cake(
            [
                (circle(end), 0, 1.8, 'Face'),
                (circle(p.hole / 2 + 0.6), -1, 9, None),
                (diff(circle(end - 2.7), circle(end - 4.1)), 1.8, 5, 'Face'),
            ],
            {'Face': p.face},
        )
    up = [body, *moved(turned(face, 'x', 180), 0, 0, top + 1.8)]
    bottle = lathe(
        'Bottle',
        '#bcdde2',
        [
            (0, -118),
            (24, -118),
            (32, -114),
            (33, -90),
            (31, -84),
            (33, -78),
            (33, -52),
            (26, -26),
            (13, -8),
            (13, 8),
            (0, 8),
        ],
        72,
    )
    label = lathe('Label', GREEN, [(32, -110), (33.5, -110), (33.5, -92), (32, -92)], 72)
    # For the picture, the water pours towards the viewer, so that the holes are visible.
    pour = lambda q: [b.turned('x', 108).turned('z', 34) for b in q]
    a, z_turn = np.radians(108), np.radians(34)
    drops = []
    for i in range(9 if p.head == 'rose' else 1):
        x, y = (r * 0.76 * np.cos(i * 2.4), r * 0.76 * np.sin(i * 2.4)) if p.head == 'rose' else (0, 0)
        for t in np.arange(3, 46, 6.5):
            q = np.array(
                (
                    x * (1 + t / 60),
                    np.cos(a) * y - np.sin(a) * (top + 2 + t),
                    np.sin(a) * y + np.cos(a) * (top + 2) - t * 0.3 - t * t * 0.016,
                )
            )
            at = (
                np.cos(z_turn) * q[0] - np.sin(z_turn) * q[1],
                np.sin(z_turn) * q[0] + np.cos(z_turn) * q[1],
                q[2],
            )
            drops.append(ball('Water', '#7fbfd4', at, (1.3, 1.3, 2), 10))
    return [body, *moved(face, max(end, 18) + 1.14 * end + 4)], pour([*up, bottle, label]) + drops
