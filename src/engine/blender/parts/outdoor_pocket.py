"""Small things for the pocket and the backpack."""

import numpy as np
from kit.cake import cake, sunk
from kit.colors import CREAM, GREY, MUSTARD, NIGHT, RED, TEAL
from kit.household import c_clip
from kit.outline import circle, polygon, rect, stroke
from kit.outlines import drawing
from kit.place import moved
from kit.solid import ball, block, lathe, rod, tube
from kit.text import text
from kit.work import diff, inter, mirror, move, soften, spin, union

from .registry import part
from .settings import color, number, select


@part(
    id='earbud_case',
    name='Earbud case',
    cat='outdoor',
    sub='Travel',
    blurb='Wired earbuds wind around the middle, the little ones rest on top, and the lid holds tight. No more knots in the bag.',
    settings=[
        number('wide', 'Inner width', 62, 48, 80, 1, 'mm'),
        number('high', 'Inner height', 20, 14, 32, 1, 'mm'),
        select('face', 'Lid', 'panda', {'panda': 'Panda', 'cat': 'Cat', 'heart': 'Heart', 'star': 'Star'}),
        color('box', 'Box', TEAL),
        color('lid', 'Lid color', CREAM),
        color('ink', 'Picture', NIGHT),
    ],
    look={'tilt': 36, 'turn': 24},
)
def earbud_case(p):
    r, h, wall = p.wide / 2, p.high, 3.0
    # A bead on two sides of the rim clicks into the lid.
    snap = lambda by: inter(diff(circle(r + wall * 0.5 + by), circle(r)), rect(r * 0.8, 999))
    box = cake(
        [
            (circle(r + wall), 0, h, 'Box', {'foot': 1.6}),
            (circle(r + wall * 0.5 - 0.1), h, h + 4, 'Box', {'top': 0.4}),
            (circle(r), 2, 999, None),
            # The post is low enough for the earbuds to lie on top, below the lid.
            (diff(circle(r * 0.42), circle(r * 0.42 - 2)), 2, h - 7, 'Box', {'top': 0.8}),
            (rect(2 * r, 4), 5, 999, None),
            (diff(circle(r + wall * 0.5 - 0.1), circle(r)), 5, h + 4, 'Box', {'top': 0.4}),
            (diff(circle(r + wall), circle(r)), 5, h, 'Box'),
            (snap(0.2), h + 1.4, h + 2.6, 'Box'),
            (snap(0.4), h + 1.7, h + 2.3, 'Box'),
        ],
        {'Box': p.box},
    )
    whole, lines = drawing(p.face, r * 1.35, r * 1.35)
    art = diff(whole, lines) if lines else whole
    lid = cake(
        [
            (circle(r + wall), 0, 8, 'Lid', {'foot': 1}),
            *sunk(mirror(art), 'Picture'),
            (circle(r), 2, 999, None),
            (circle(r + wall * 0.5 + 0.15), 3.6, 999, None),
            (snap(0.5), 5.2, 6.8, None),
        ],
        {'Lid': p.lid, 'Picture': p.ink},
    )
    a = np.linspace(0, 2 * np.pi * 5, 160)
    q = r * 0.42 + 3 + 2.4 * (a / a[-1]) * 3
    coil = tube(
        'Cable',
        '#fbf8ef',
        np.column_stack([q * np.cos(a), q * np.sin(a), 5 + (h - 8) * (0.5 + 0.5 * np.sin(a * 0.37))]),
        1.2,
        10,
    )
    buds = []
    for s in (-1, 1):
        x = s * r * 0.2
        buds += [
            ball('Bud', '#fbf8ef', (x, s * 4, h - 2), (6, 6, 5)),
            ball('Tip', GREY, (x + s * 4.6, s * 4, h - 1), (3.4, 4.2, 4.2)),
            rod('Stem', '#fbf8ef', (x, s * 4, h - 5), (x - s * 2, s * 14, h - 6), 2),
        ]
    leaned = [
        b.turned('y', 180).moved(0, 0, 8).turned('x', 60).moved(0, r * 1.2 + 14, r * 0.86 + 3) for b in lid
    ]
    return box + moved(lid, 2 * r + 12), [*box, coil, *buds, *leaned]


@part(
    id='bottle_loop_clip',
    name='Bottle loop clip',
    cat='outdoor',
    sub='Travel',
    blurb='Snaps under the neck of a water bottle and hangs it on a strap of your pack or stroller. Both hands stay free for the ice cream.',
    note='PETG. For bottles up to one liter. Bend the strap and tuck its edges behind the two hooks.',
    settings=[
        number('neck', 'Neck width', 28, 24, 45, 0.5, 'mm', hint="Right below the bottle's collar."),
        number('strap', 'Strap width', 40, 22, 55, 1, 'mm'),
        number('thick', 'Thickness', 5, 4, 8, 0.5, 'mm'),
        color('clip', 'Clip', RED),
    ],
    look={'tilt': 20, 'turn': 20, 'wall': True},
)
def bottle_loop_clip(p):
    r, s = p.neck / 2 + 0.1, p.strap
    hug = c_clip(r, 5, 100, -90)
    top = r + 20
    loop, slot = move(rect(s + 12, 21, 7), 0, top), move(rect(s, 9, 4), 0, top + 1)
    # The ends of the strap are sewn to the backpack, so it can't be threaded through. Instead, it is bent,
    # and its edges slip behind two hooks.
    slot = union(slot, move(rect(s * 0.5, 20), 0, top + 12))
    region = soften(union(hug, loop, move(rect(13, 16), 0, r + 7)), 0, 5)
    one = cake(
        [(diff(region, circle(r), slot), 0, p.thick, 'Clip', {'top': 1.2, 'foot': 0.5})], {'Clip': p.clip}
    )
    k = r / 14
    flask = [
        lathe(
            'Bottle',
            '#bfe0ea',
            [
                (0, -118 * k),
                (30 * k, -118 * k),
                (33 * k, -114 * k),
                (33 * k, -62 * k),
                (r - 1, -14),
                (r - 1, 9),
                (0, 9),
            ],
            64,
        ),
        lathe(
            'Collar',
            '#bfe0ea',
            [(0, p.thick + 0.4), (r + 2.6, p.thick + 0.4), (r + 2.6, p.thick + 2.4), (0, p.thick + 2.4)],
            48,
        ),
        lathe(
            'Cap',
            TEAL,
            [(0, p.thick + 3), (r + 1, p.thick + 3), (r + 1, p.thick + 17), (0, p.thick + 17)],
            40,
        ),
        lathe(
            'Label',
            CREAM,
            [(32 * k, -102 * k), (33.4 * k, -102 * k), (33.4 * k, -66 * k), (32 * k, -66 * k)],
            64,
        ),
    ]
    # For the picture: the bottle on the strap of a backpack.
    belt = [block('Belt', MUSTARD, s - 3, 4, 150, 1, (0, top + 1, -104))]
    belt += [
        block('Backpack', '#a8432f', 150, 62, 160, 26, (26, top + 36, -112), top=16),
        block('Pocket', '#c9563c', 70, 14, 66, 12, (58, top + 2, -100), top=5),
    ]
    return one, one + flask + belt


@part(
    id='pocket_sundial',
    name='Pocket sundial',
    cat='outdoor',
    sub='Travel',
    blurb='Tells the time without a battery, made for your own latitude: put up the pointer, turn it north, read the shadow.',
    note="Shows sun time: add an hour in summer, and some minutes east or west of your time zone's middle. North of the equator, 15 to 65 degrees.",
    settings=[
        number('lat', 'Your latitude', 41, 15, 65, 1, 'deg', hint='New York 41, London 51, Los Angeles 34.'),
        number('wide', 'Width', 86, 60, 140, 2, 'mm'),
        select('numbers', 'Hours', 'roman', {'roman': 'Roman', 'plain': 'Plain'}),
        color('disc', 'Disc', CREAM),
        color('ink', 'Lines and hours', NIGHT),
        color('pointer', 'Pointer', MUSTARD),
    ],
    look={'tilt': 42, 'turn': 26},
)
def pocket_sundial(p):
    R, lat = p.wide / 2, np.radians(p.lat)
    roman = ('VI', 'VII', 'VIII', 'IX', 'X', 'XI', 'XII', 'I', 'II', 'III', 'IV', 'V', 'VI')
    # The pointer of the sundial begins south of the middle. The latitude determines the angles of the hour
    # lines.
    foot = -R * 0.2
    lines, hours = [], []
    edge = R - 12
    for i in range(13):
        turn = np.radians((i - 6) * 15)
        a = np.pi / 2 - (np.arctan2(np.sin(lat) * np.sin(turn), np.cos(turn)))
        way = np.array((np.cos(a), np.sin(a)))
        # Each hour line runs from the foot of the pointer to the ring near the edge of the disc.
        b = way[1] * foot
        far = -b + np.sqrt(max(b * b - foot**2 + edge**2, 1))
        start, end = way * R * 0.16 + (0, foot), way * far + (0, foot)
        lines.append(stroke([start, end], 0.9 if i % 3 else 1.6))
        label = roman[i] if p.numbers == 'roman' else str((i + 5) % 12 + 1)
        spot = end * (R - 6.4) / np.hypot(*end)
        hours.append(
            move(
                spin(
                    text(label, 5 * R / 43, 'roboto-slab', fit=(9 * R / 43, 5 * R / 43), thick=0.12),
                    np.degrees(np.arctan2(spot[1], spot[0])) - 90,
                ),
                *spot,
            )
        )
    north = move(text('N', 5, 'montserrat', thick=0.1), 0, -R * 0.62)
    north = union(north, move(polygon([(-4, 0), (4, 0), (0, 7)]), 0, -R * 0.62 + 5))
    slot = move(rect(2.9, R * 0.7), 0, foot + R * 0.35)
    ring_ = diff(circle(edge + 0.9), circle(edge))
    disc = cake(
        [
            (circle(R), 0, 6, 'Disc', {'top': 1.2, 'foot': 0.8}),
            (union(ring_, *lines, *hours, north), 5.2, 6.6, 'Lines'),
            (slot, 1.6, 99, None),
        ],
        {'Disc': p.disc, 'Lines': p.ink},
    )
    long = R * 0.7 - 0.4
    high = long * np.tan(lat)
    # The long edge of the pointer must be parallel to the earth's axis. The pointer prints flat and folds
    # flat for the pocket.
    fin = polygon(
        [
            (0, 4.4),
            (0, 0),
            (long, 0),
            (long, 4.4 + min(high, R * 1.2)),
            (long * max(0, 1 - 0), 4.4 + min(high, R * 1.2)),
        ]
    )
    fin = union(move(rect(long, 4.6), long / 2, 2.2), polygon([(0, 4.4), (long, 4.4), (long, 4.4 + high)]))
    hole = move(circle(min(long, high) * 0.16), long * 0.72, 4.4 + high * 0.3)
    one = cake([(diff(fin, hole), 0, 2.6, 'Pointer', {'top': 0.3})], {'Pointer': p.pointer})
    up = [b.turned('x', 90).turned('z', 90).moved(-1.3, foot + 0.2, 1.7) for b in one]
    return disc + moved(one, R + 8, -R * 0.5), disc + up
