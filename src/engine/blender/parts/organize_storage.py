"""Organizers for drawers, shelves, walls and bathrooms."""

import numpy as np
from kit import props
from kit.cake import cake, sunk
from kit.colors import BLUSH, CREAM, GREEN, GREY, INK, LILAC, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.household import side
from kit.outline import circle, curve, polygon, rect, stroke
from kit.outlines import shape
from kit.place import moved, on_plate, stand, turned
from kit.solid import ball, block, lathe, rod, tube
from kit.text import text
from kit.work import both, diff, inter, mirror, move, offset, ring, soften, spin, union

from .registry import part
from .settings import color, number, select
from .settings import text as words


def socks(x, y, z, tint, turn=0.0, size=21.0, stripe=CREAM):
    """For pictures: a rolled pair of socks."""
    roll = lathe('Socks', tint, [(0, 0), (size - 2, 0), (size, 3), (size, 32), (size - 2, 35), (0, 35)], 36)
    swirl = [
        tube(
            'Socks',
            stripe,
            [
                ((4 + 0.62 * t) * size / 22 * np.cos(t), (4 + 0.62 * t) * size / 22 * np.sin(t), 35)
                for t in np.linspace(0, 24, 70)
            ],
            0.9,
            8,
        )
    ]
    return [b.turned('z', turn).moved(x, y, z) for b in (roll, *swirl)]


def pen(x, y, z, long, tint, turn=0.0):
    """For pictures: a pen lying down."""
    out = [
        rod('Pen', tint, (-long / 2, 0, 4), (long / 2 - 8, 0, 4), 4, None, 16),
        rod('Tip', INK, (long / 2 - 8, 0, 4), (long / 2, 0, 4), 3, 0.8, 16),
    ]
    return [b.turned('z', turn).moved(x, y, z) for b in out]


@part(
    id='egg_crate_drawer_dividers',
    name='Egg crate drawer dividers',
    cat='organize',
    sub='Drawers and boxes',
    blurb='Strips that cross in slots and make a grid for socks, cables or craft supplies. Add as many as the drawer takes.',
    settings=[
        number('long', 'Long strips', 220, 120, 245, 5, 'mm'),
        number('short', 'Short strips', 150, 80, 245, 5, 'mm'),
        number('cols', 'Cells across', 3, 2, 5),
        number('rows', 'Cells deep', 2, 2, 4),
        number('high', 'Height', 45, 25, 80, 5, 'mm'),
        color('one', 'Long color', TEAL),
        color('two', 'Short color', MUSTARD),
    ],
    look={'tilt': 40, 'turn': 20},
)
def egg_crate_drawer_dividers(p):
    t, h = 2.4, p.high
    cells_x, cells_y = p.long / p.cols, p.short / p.rows
    xs = [-p.long / 2 + cells_x * (i + 1) for i in range(p.cols - 1)]
    ys = [-p.short / 2 + cells_y * (i + 1) for i in range(p.rows - 1)]
    dips = lambda long, cell, n: union(
        *[
            move(
                rect(cell * 0.46, h * 0.42, min(cell * 0.2, h * 0.2)), -long / 2 + cell * (i + 0.5), h * 0.55
            )
            for i in range(n)
        ]
    )
    # The dividers interlock: one has slots in its upper half, the other in its lower half.
    a = diff(
        move(rect(p.long, h, 3), 0, h / 2),
        dips(p.long, cells_x, p.cols),
        *[move(rect(t + 0.35, h), x, h) for x in xs],
    )
    b = diff(
        move(rect(p.short, h, 3), 0, h / 2),
        dips(p.short, cells_y, p.rows),
        *[move(rect(t + 0.35, h), y, 0) for y in ys],
    )
    one = lambda r, name, tint: cake([(r, 0, t, name)], {name: tint})
    longs, shorts = [one(a, 'Long', p.one)] * len(ys), [one(b, 'Short', p.two)] * len(xs)
    flat = [c for i, q in enumerate(longs + shorts) for c in moved(q, 0, i * (h + 4))]
    up = [c for y, q in zip(ys, longs) for c in stand(q, 0, y + t / 2)] + [
        c for x, q in zip(xs, shorts) for c in moved(turned(stand(q), 'z', 90), x - t / 2)
    ]
    tray = cake(
        [
            (rect(p.long + 14, p.short + 14, 3), -4, 0, 'Drawer'),
            (
                diff(rect(p.long + 14, p.short + 14, 3), rect(p.long + 1, p.short + 1)),
                0,
                h * 0.7,
                'Drawer',
                {'top': 1},
            ),
        ],
        {'Drawer': '#d9b483'},
    )
    r = min(cells_x, cells_y) / 2 - 6
    things = [
        c
        for i in range(p.cols)
        for j in range(p.rows)
        if (i + j * 2) % 4 != 3
        for c in socks(
            -p.long / 2 + cells_x * (i + 0.5),
            -p.short / 2 + cells_y * (j + 0.5),
            0,
            (RED, CREAM, NIGHT, BLUSH, GREEN, LILAC)[(i + j * p.cols) % 6],
            40 * i,
            min(r, 30),
            (CREAM, RED, MUSTARD)[(i + j) % 3],
        )
    ]
    return flat, up + tray + things


@part(
    id='modular_junk_drawer_bins',
    name='Modular junk drawer bins',
    cat='organize',
    sub='Drawers and boxes',
    blurb='Little trays in matching sizes that hook into each other: batteries, keys, tape and pens each get a home.',
    settings=[
        number(
            'unit', 'Unit', 55, 40, 80, 1, 'mm', hint='Your drawer less 2 mm, divided by the trays in a row.'
        ),
        number('high', 'Height', 34, 20, 60, 2, 'mm'),
        select(
            'set',
            'Pieces',
            'mixed',
            {'mixed': 'Mixed set of five', 'small': 'Four small ones', 'long': 'Two long ones'},
        ),
        color('one', 'First color', TEAL),
        color('two', 'Second color', MUSTARD),
        color('three', 'Third color', CREAM),
    ],
    look={'tilt': 44, 'turn': 18},
)
def modular_junk_drawer_bins(p):
    u, h = p.unit, p.high
    sets = {
        'mixed': [(0, 0, 3, 1), (0, 1, 1, 1), (1, 1, 1, 1), (0, 2, 2, 1), (2, 1, 1, 2)],
        'small': [(0, 0, 1, 1), (1, 0, 1, 1), (0, 1, 1, 1), (1, 1, 1, 1)],
        'long': [(0, 0, 3, 1), (0, 1, 3, 1)],
    }[p.set]
    flat, close = [], []
    for i, (x, y, w, d) in enumerate(sets):
        name, tint = (('First', p.one), ('Second', p.two), ('Third', p.three))[i % 3]
        wide, deep = w * u - 0.4, d * u - 0.4
        outer = rect(wide, deep, 5)
        # Dovetails connect the boxes. Two sides have tongues, the other two have grooves.
        key = polygon([(-4, -0.5), (4, -0.5), (5.4, 2), (-5.4, 2)])
        tongues = [move(key, -wide / 2 + u * (k + 0.5), deep / 2) for k in range(w)] + [
            move(spin(key, -90), wide / 2, -deep / 2 + u * (k + 0.5)) for k in range(d)
        ]
        grooves = [move(offset(key, 0.25), -wide / 2 + u * (k + 0.5), -deep / 2) for k in range(w)] + [
            move(spin(offset(key, 0.25), -90), -wide / 2, -deep / 2 + u * (k + 0.5)) for k in range(d)
        ]
        body = diff(union(outer, *tongues), *grooves)
        room = diff(rect(wide - 4, deep - 4, 4), *[offset(g, 1.6) for g in grooves])
        one = cake([(body, 0, h, name, {'top': 0.6, 'foot': 0.4}), (room, 2, h + 9, None)], {name: tint})
        close += moved(one, (x + w / 2) * u, (y + d / 2) * u)
        flat += moved(one, (x + w / 2) * u + x * 6, (y + d / 2) * u + y * 6)
    things = []
    if p.set == 'mixed':
        things += pen(1.5 * u, 0.62 * u, 3, 2.3 * u, RED, 3) + pen(1.4 * u, 0.36 * u, 3, 2.2 * u, NIGHT, -4)
        things += [
            rod('Battery', c, (0.2 * u, (1.28 + 0.22 * k) * u, 10), (0.8 * u, (1.28 + 0.22 * k) * u, 10), 5.4)
            for k, c in enumerate((INK, '#c98a3a', INK))
        ]
        things += [
            lathe('Tape', '#e9d9a4', [(9, 0), (18, 0), (18, 14), (9, 14)], 48).moved(1.5 * u, 1.5 * u, 3)
        ]
        things += [
            ball('Clips', c, ((0.35 + 0.3 * k) * u, (2.35 + 0.27 * (k % 2)) * u, 10), 8, 20)
            for k, c in enumerate((RED, LILAC, GREEN, BLUSH, RED))
        ]
        things += [
            b.turned('z', 70).moved(2.5 * u, 2 * u, 4)
            for b in cake([(shape('key', 1.5 * u), 0, 3, 'Key')], {'Key': props.SILVER})
        ]
    return flat, close + things


def lipstick(x, y, z, tint):
    return [
        lathe('Case', INK, [(0, 0), (9, 0), (9, 30), (7.6, 30), (7.6, 40), (0, 40)], 32).moved(x, y, z),
        lathe('Lipstick', tint, [(0, 40), (6, 40), (6, 50), (3, 57), (0, 58)], 28).moved(x, y, z),
    ]


@part(
    id='tiered_makeup_organizer',
    name='Tiered makeup organizer',
    cat='organize',
    sub='Bathroom and beauty',
    blurb='Lipsticks in front, palettes in the middle, brushes behind: steps let you see everything at once.',
    settings=[
        number('wide', 'Width', 180, 130, 240, 5, 'mm'),
        number('stick', 'Lipstick width', 21, 16, 28, 0.5, 'mm'),
        number('high', 'Height behind', 95, 70, 130, 5, 'mm'),
        color('body', 'Organizer', BLUSH),
    ],
    look={'tilt': 30, 'turn': 22},
    fits='Organizer, Palette',
)
def tiered_makeup_organizer(p):
    w, h, s = p.wide, p.high, p.stick + 1
    d1, d2, d3 = 2 * s + 14, 34.0, 62.0
    deep = d1 + d2 + d3
    front = lambda y0, y1: move(rect(w, y1 - y0), 0, (y0 + y1) / 2)
    n = int((w - 8) / (s + 4))
    holes = union(
        *[
            move(rect(s, s, 4), (i - (n - 1) / 2) * (w - 6) / n, 6 + s / 2 + j * (s + 4))
            for i in range(n)
            for j in range(2)
        ]
    )
    # Makeup palettes and compacts are 60 to 120 mm wide.
    m = max(1, int(w // 90))
    pans = union(
        *[
            move(rect((w - 4) / m - 4, d2 - 4, 3), (i - (m - 1) / 2) * (w - 4) / m, d1 + d2 / 2)
            for i in range(m)
        ]
    )
    cups_ = union(
        *[
            move(rect((w - 4) / 4 - 4, d3 - 6, 10), (i - 1.5) * (w - 4) / 4, d1 + d2 + d3 / 2 - 1)
            for i in range(4)
        ]
    )
    layers = [
        (soften(front(0, deep), 6, 0), 0, 3, 'Organizer', {'foot': 0.5}),
        (inter(front(0, d1), soften(front(0, deep), 6, 0)), 3, h * 0.32, 'Organizer', {'top': 0.8}),
        (front(d1 - 0.01, d1 + d2), 3, h * 0.56, 'Organizer', {'top': 0.8}),
        (inter(front(d1 + d2 - 0.01, deep), soften(front(0, deep), 6, 0)), 3, h, 'Organizer', {'top': 1}),
        (holes, 5, 200, None), (pans, 8, 200, None), (cups_, 4, 200, None),
    ]  # fmt: skip
    out = cake(layers, {'Organizer': p.body})
    things = []
    for i in range(n):
        for j in range(2):
            if (i * 3 + j) % 5 != 2:
                things += lipstick(
                    (i - (n - 1) / 2) * (w - 6) / n,
                    6 + s / 2 + j * (s + 4),
                    5,
                    (RED, '#b23a5a', '#d9776a')[(i + j) % 3],
                )
    for i, tint in enumerate((INK, TEAL)[:m]):
        at = ((i - (m - 1) / 2) * (w - 4) / m, d1 + d2 / 2, 8)
        things += [block('Palette', tint, 78, 14, 62, 3, at)]
    for i in range(8):
        x, y = (i // 2 - 1.5) * (w - 4) / 4 + (i % 2) * 11 - 5, d1 + d2 + 20 + (i % 3) * 10
        long = h + 26 + (i * 7) % 22
        things += [
            rod('Brush', (WOOD, INK, MUSTARD)[i % 3], (x, y, 6), (x, y, long), 2.6, 3.4, 14),
            rod('Ferrule', props.SILVER, (x, y, long), (x, y, long + 9), 3.6, None, 14),
            ball('Hair', ('#6b4229', '#2a2530', '#e8c8b4')[i % 3], (x, y, long + 17), (6.4, 6.4, 12), 18),
        ]
    return out, out + things


@part(
    id='skincare_step_riser',
    name='Skincare step riser',
    cat='organize',
    sub='Bathroom and beauty',
    blurb='Three soft steps show off serums and creams in the order in which you use them, each with its little number.',
    note='Glue the numbers on.',
    settings=[
        number('wide', 'Width', 200, 140, 245, 5, 'mm'),
        number('steps', 'Steps', 3, 2, 4),
        number('deep', 'Step depth', 52, 38, 75, 1, 'mm', hint='At most 62 mm with four steps.'),
        number('rise', 'Step height', 28, 15, 45, 1, 'mm'),
        color('riser', 'Riser', CREAM),
        color('ink', 'Numbers', TEAL),
    ],
    look={'tilt': 18, 'turn': 24},
)
def skincare_step_riser(p):
    w, h, n = p.wide, p.rise, p.steps
    d = min(p.deep, 250 // n)
    outer = polygon(
        [
            (0, 0),
            *[q for i in range(n) for q in ((i * d, (i + 1) * h), ((i + 1) * d, (i + 1) * h))],
            (n * d, 0),
        ]
    )
    line = np.array(
        [
            (0, 0),
            *[q for i in range(n) for q in ((i * d, (i + 1) * h), ((i + 1) * d, (i + 1) * h))],
            (n * d, 0),
        ],
        float,
    )
    shell = soften(inter(stroke(line, 7), outer), 0.8, 3)
    bars = [inter(stroke([(i * d + 1.5, 0), (i * d + 1.5, (i + 1) * h)], 4), outer) for i in range(1, n)]
    # The riser prints on its side, as a thin web of walls.
    body = cake([(union(shell, *bars), 0, w, 'Riser', {'top': 1, 'foot': 0.5})], {'Riser': p.riser})
    up = [b.turned('x', 90).turned('z', 90).moved(-w / 2) for b in body]
    numbers = []
    for i in range(n):
        one = cake(
            [
                (circle(h * 0.32), 0, 1.4, 'Numbers'),
                (text(str(i + 1), h * 0.34, 'luckiest-guy'), 1.4, 2.2, 'Digits'),
            ],
            {'Numbers': p.ink, 'Digits': p.riser},
        )
        numbers.append(one)
    badges = [b for i, one in enumerate(numbers) for b in stand(one, 0, i * d + 0.1, (i + 0.5) * h)]
    things = []
    for i in range(n):
        for j, (x, r, tall, tint, cap) in enumerate(
            (
                ((-0.32), 17, 92, '#b5794a', INK),
                (0.02, 20, 46, '#e9d9e2', '#d9b04f'),
                (0.33, 15, 104, '#8fb0a0', CREAM),
            )
        ):
            r, tall = min(r, d / 2 - 3), tall - 12 * ((i + j) % 2)
            tint = ('#b5794a', BLUSH, '#8fb0a0', LILAC, '#7fa6c0')[(i * 2 + j) % 5]
            jar = [
                lathe(
                    'Bottle',
                    tint,
                    [
                        (0, 0),
                        (r - 1, 0),
                        (r, 1.4),
                        (r, tall * 0.64),
                        (r * 0.5, tall * 0.74),
                        (0, tall * 0.74),
                    ],
                    40,
                ),
                lathe('Cap', cap, [(0, tall * 0.7), (r * 0.55, tall * 0.7), (r * 0.5, tall), (0, tall)], 28),
                lathe(
                    'Label',
                    '#fbf6ea',
                    [
                        (r - 1, tall * 0.16),
                        (r + 0.4, tall * 0.16),
                        (r + 0.4, tall * 0.46),
                        (r - 1, tall * 0.46),
                    ],
                    40,
                ),
            ]
            things += moved(jar, x * w + (i % 2) * 14 - 7, (i + 0.52) * d, (i + 1) * h)
    loose = [
        b
        for i, one in enumerate(numbers)
        for b in moved(one, n * d / 2 + (i - (n - 1) / 2) * h * 0.9, -h * 0.6)
    ]
    return body + loose, up + badges + things


@part(
    id='tiered_spice_drawer_insert',
    name='Spice drawer insert',
    cat='organize',
    sub='Kitchen and pantry',
    blurb="Jars lie in tiers with their labels up, and don't roll when the drawer opens. Put several side by side.",
    note='Usual jars, 45 mm wide and 100 mm long, need a drawer that is 85 mm high inside.',
    settings=[
        number('jar', 'Jar width', 45, 35, 60, 1, 'mm'),
        number('long', 'Jar length', 100, 70, 120, 5, 'mm'),
        number('tiers', 'Tiers', 2, 1, 2),
        number('count', 'Jars in a tier', 3, 1, 5, hint='Of wide jars only four fit.'),
        color('insert', 'Insert', TEAL),
    ],
    look={'tilt': 36, 'turn': 18},
)
def tiered_spice_drawer_insert(p):
    j, l = p.jar, p.long
    count = min(p.count, int(244 / (j + 3)))
    apart = min(j + 6, 244 / count)
    w = apart * count
    slope = np.radians(16)
    out, things = [], []
    # Two saddles per tier carry each jar in a hollow. The back saddle is higher, so that the jars lean.
    x = np.linspace(-w / 2, w / 2, 24 * count + 1)
    dip = 9 * np.abs(np.sin(np.pi * (x + w / 2) / apart)) ** 0.8
    for i in range(p.tiers):
        y0 = i * (l * np.cos(slope) + 6)
        for k, share in enumerate((0.2, 0.78)):
            high = 13 + l * share * np.sin(slope)
            ridge = polygon([(-w / 2, 0), (w / 2, 0), *np.column_stack([x, high + 5 - dip])[::-1]])
            out += stand(
                cake([(ridge, 0, 7, 'Insert', {'top': 0.8})], {'Insert': p.insert}), 0, y0 + l * share + 3.5
            )
        stop = polygon([(-w / 2, 0), (w / 2, 0), *np.column_stack([x, 22 - dip * 0.7])[::-1]])
        out += stand(cake([(stop, 0, 4, 'Insert', {'top': 0.8})], {'Insert': p.insert}), 0, y0 + 3)
        for k in range(count):
            tint = ('#b8402a', '#7d9a4b', '#d99a2b', '#6b4229', '#a9742c', '#5f7f4a')[(k + i * count) % 6]
            jar = [
                lathe(
                    'Spice',
                    tint,
                    [(0, 16), (j / 2 - 1, 16), (j / 2, 18), (j / 2, l - 2), (j / 2 - 2, l), (0, l)],
                    48,
                ),
                lathe('Lid', CREAM, [(0, 0), (j / 2 - 2, 0), (j / 2 - 2, 17), (0, 17)], 48),
            ]
            tag = [
                b.turned('z', 180)
                for b in cake([(rect(j * 0.62, l * 0.4, 3), 0, 0.8, 'Label')], {'Label': '#fbf6ea'})
            ]
            jar += [b.turned('x', 90).moved(0, -j / 2 + 0.3, l * 0.56) for b in tag]
            things += [
                b.turned('x', -90 + 16).moved((k - (count - 1) / 2) * apart, y0 + 5, 13 + j / 2) for b in jar
            ]
    deep = p.tiers * (l * np.cos(slope) + 6)
    frame = diff(
        move(rect(w, deep, 4), 0, deep / 2),
        *[
            move(rect(apart - 10, deep - 14, 8), (k - (count - 1) / 2) * apart, deep / 2)
            for k in range(count)
        ],
    )
    out += cake([(frame, 0, 3, 'Insert', {'foot': 0.4})], {'Insert': p.insert})
    return out, out + things


@part(
    id='bin_lip_pantry_labels',
    name='Clip-on pantry labels',
    cat='organize',
    sub='Kitchen and pantry',
    blurb='Slip them over the rim of a basket or bin: PASTA, SNACKS, BAKING. Change the word, not the glue.',
    note='Glue a clip behind each label.',
    settings=[
        words('names', 'Words, with commas', 'Pasta, Snacks, Baking', 80, names=6, needed=True),
        number('long', 'Length', 90, 60, 140, 5, 'mm'),
        number('rim', 'Rim thickness', 3, 1, 8, 0.5, 'mm'),
        color('plate', 'Labels', CREAM),
        color('ink', 'Words', GREEN),
    ],
    look={'tilt': 16, 'turn': -20},
)
def bin_lip_pantry_labels(p):
    # The round ends of the label add to its length, so make the plate between them shorter.
    l = p.long / 1.128
    h = l * 0.4
    parts, labels = [], []
    for name in p.names:
        plate = union(rect(l, h, h * 0.3), both(move(circle(h * 0.16), l / 2, 0)))
        word = text(name, h * 0.42, 'pacifico', fit=(l * 0.82, h * 0.6), thick=0.2)
        # The label prints face down. Behind it, two springy tongues go over the rim of a bin.
        lip = move(rect(l * 0.62, h * 0.78, 3), 0, 0)
        root = move(rect(l * 0.62, 4), 0, h * 0.37)
        z = 2.6
        labels.append(
            cake(
                [
                    (mirror(plate), 0, z, 'Labels', {'foot': 0.5}),
                    *sunk(mirror(union(word, ring(offset(plate, -1.8), 1))), 'Words'),
                ],
                {'Labels': p.plate, 'Words': p.ink},
            )
        )
        parts.append(
            cake(
                [
                    (mirror(plate), 0, z, 'Labels', {'foot': 0.5}),
                    (root, z, z + p.rim + 0.3, 'Labels'),
                    (lip, z + p.rim + 0.3, z + p.rim + 2.1, 'Labels'),
                    *sunk(mirror(union(word, ring(offset(plate, -1.8), 1))), 'Words'),
                ],
                {'Labels': p.plate, 'Words': p.ink},
            )
        )
    # The clips of the labels print separately, on their sides. Behind the labels, they would hang in the air.
    flat = [
        b
        for i, one in enumerate(labels)
        for b in moved(one, (i % 2) * (l + h * 0.4 + 6), -(i // 2) * (h + 6))
    ]
    wide = p.rim + 0.3
    clip = union(
        move(rect(1.8, h * 0.78), 0, 0),
        move(rect(wide + 3.6, 3), wide / 2 + 0.9, h * 0.39 - 1.5),
        move(rect(1.8, h * 0.78), wide + 1.8, 0),
    )
    clip = cake([(clip, 0, l * 0.4, 'Labels', {'foot': 0.3})], {'Labels': p.plate})
    flat += [
        b
        for i in range(len(p.names))
        for b in moved(clip, l * 0.5 - 4 + (i - len(p.names)) * (wide + 8), h * 0.5 + h * 0.45 + 6)
    ]
    show = []
    for i, one in enumerate(parts[:3]):
        x = i * (l * 1.32)
        wide, deep, high = l * 1.22, 90, 74
        base = cake(
            [
                (rect(wide, deep, 10), 0, 2, 'Basket'),
                (
                    diff(rect(wide, deep, 10), rect(wide - 2 * min(p.rim, 3), deep - 2 * min(p.rim, 3), 8)),
                    2,
                    high,
                    'Basket',
                    {'top': 0.6},
                ),
            ],
            {'Basket': ('#c99b66', TEAL, MUSTARD)[i]},
        )
        show += moved(base, x)
        show += [
            b.turned('y', 180).turned('x', 90).moved(x, -deep / 2 - 2.6 - 0.3 + 0.2, high - h * 0.4)
            for b in one
        ]
        food = ('#efd08a', RED, '#fbf6ea')[i]
        show += [
            ball(
                'Food',
                food if (k % 3) else ('#e2b45c', MUSTARD, '#d9b483')[i],
                (x + (k % 4 - 1.5) * wide * 0.21, (k // 4 - 1) * 24, high - 8 + (k * 5) % 9),
                (wide * 0.12, 13, 14),
                16,
            )
            for k in range(12)
        ]
    return flat, show


@part(
    id='under_shelf_hanging_basket',
    name='Under-shelf basket',
    cat='organize',
    sub='Kitchen and pantry',
    blurb='Slides onto a shelf and uses the air below it: for wraps, napkins, tea or the phone charger.',
    note='Up to 1 kg. Lies on its side for strength: switch on supports in the slicer.',
    settings=[
        number('shelf', 'Shelf thickness', 18, 8, 32, 0.5, 'mm'),
        number('wide', 'Width', 160, 90, 240, 5, 'mm'),
        number('deep', 'Depth', 130, 80, 180, 5, 'mm'),
        number('high', 'Basket height', 85, 40, 110, 5, 'mm'),
        color('basket', 'Basket', MUSTARD),
    ],
    look={'tilt': 4, 'turn': 30, 'wall': True},
    fits='Basket, Shelf, Napkins',
)
def under_shelf_hanging_basket(p):
    w, d, h, s = p.wide, p.deep, p.high, p.shelf + 0.6
    # The basket as seen from the side, with its front on the left. Two arms go over the shelf and down in
    # front of its edge to carry the basket. Between them, the basket is open above a low rim.
    line = [(0, -h * 0.58), (2, -h + 6), (8, -h), (d, -h), (d, -h * 0.25)]
    brace = union(
        stroke([(d * 0.75, s + 3), (0, s + 3), (0, -h + 8)], 6),
        stroke([(0, -3), (d * 0.75, -3)], 6),
        stroke(line, 4),
    )
    brace = soften(brace, 0, 1.5)
    n = max(4, round(w / 24))
    out = []
    for i in range(n + 1):
        x = -w / 2 + 4 + (w - 8) * i / n
        out += side(
            'Basket',
            p.basket,
            brace if i in (0, n) else soften(stroke(line, 4), 0, 2),
            10 if i in (0, n) else 5,
            x,
        )
    for y, z in ((0, -h * 0.58), (d * 0.5, -h), (0, s + 3), (d, -h * 0.25), (2, -h + 6)):
        out += side('Basket', p.basket, move(circle(3.2), y, z), w)
    # Side walls keep small things in.
    gable = soften(polygon([(2, -h), (d, -h), (d, -h * 0.25), (0, -h * 0.25)]), 2)
    web = diff(
        gable,
        *[move(rect((d - 30) / 4, h * 0.34, 4), 18 + (d - 20) / 4 * (i + 0.3), -h * 0.72) for i in range(4)],
    )
    for x in (-w / 2 + 2, w / 2 - 2):
        out += side('Basket', p.basket, web, 4, x)
    board = [block('Shelf', '#d9b483', w + 30, d + 30, p.shelf, 1, (0, d * 0.5 + 18.6, 0.3))]
    things = [
        rod(
            'Napkins',
            ('#fbf6ea', BLUSH, '#cfe0d4')[i % 3],
            (-w * 0.4, 22 + i * 26, -h + 16),
            (w * 0.4, 22 + i * 26, -h + 16),
            12,
        )
        for i in range(max(2, int((d - 20) / 26)))
    ]
    return on_plate(turned(out, 'y', 90)), out + board + things


@part(
    id='power_strip_cable_box',
    name='Power strip cable box',
    cat='organize',
    sub='Cables and charging',
    blurb='Hides a power strip of up to 235 mm and the knot of cables. A wavy vent lets the warmth out, the lid is a place for your phone.',
    note='Print in PETG or ABS, never cover the vents, and plug in no heaters.',
    settings=[
        number(
            'long',
            'Inner length',
            225,
            140,
            235,
            5,
            'mm',
            hint='Measure your power strip: those with six sockets are longer.',
        ),
        number('deep', 'Inner depth', 80, 60, 120, 5, 'mm'),
        number('high', 'Inner height', 75, 50, 110, 5, 'mm'),
        color('box', 'Box', CREAM),
        color('lid', 'Lid', WOOD),
    ],
    look={'tilt': 26, 'turn': 26},
)
def power_strip_cable_box(p):
    l, d, h, t = p.long, p.deep, p.high, 2.8
    w, dd = l + 2 * t, d + 2 * t
    outer = rect(w, dd, 16)
    gates = union(*[move(rect(40, 16, 8), s * w / 2, 0) for s in (-1, 1)])
    n = int((l - 60) / 12)
    vents = union(
        *[
            stroke(
                [
                    ((i - (n - 1) / 2) * 12, h * 0.28),
                    ((i - (n - 1) / 2) * 12, h * (0.52 + 0.16 * np.sin(i * 0.55))),
                ],
                4.4,
            )
            for i in range(n)
        ]
    )
    # The front panel is drawn flat. It stands in a frame in the wall.
    window = move(rect(l - 40, h), 0, -dd / 2)
    base = cake(
        [
            (outer, 0, h, 'Box', {'foot': 1, 'top': 0.6}),
            (offset(outer, -t), t, h + 9, None),
            (gates, h * 0.3, h + 9, None),
            (inter(window, diff(offset(outer, 1), offset(outer, -t - 0.2))), h * 0.2, h * 0.8, None),
        ],
        {'Box': p.box},
    )
    panel = diff(move(rect(l - 38, h * 0.64), 0, h * 0.5), vents)
    base += stand(cake([(panel, 0, t, 'Box')], {'Box': p.box}), 0, -dd / 2 + t)
    lid = cake(
        [
            (offset(outer, 1.5), 0, 5, 'Lid', {'top': 1.6, 'foot': 0.5}),
            (
                diff(
                    offset(outer, -t - 0.4),
                    offset(outer, -t - 2.4),
                    *[move(rect(50, 40), s * w / 2, 0) for s in (-1, 1)],
                ),
                5,
                10,
                'Lid',
            ),
        ],
        {'Lid': p.lid},
    )
    strip = [block('Strip', '#fbf8ef', l - 20, 50, 34, 6, (0, 0, t))] + [
        lathe('Socket', GREY, [(0, 0), (15, 0), (15, 1), (0, 1)], 32).moved(x, 0, t + 34)
        for x in np.linspace(-l * 0.36, l * 0.36, 5)
    ]
    strip += [block('Plug', INK, 26, 26, 20, 5, (x, 0, t + 34)) for x in (-l * 0.18, l * 0.18)]
    cable = [
        tube(
            'Cable',
            INK,
            curve(
                [
                    (w / 2 - 20, 0, h * 0.45),
                    (w / 2 + 14, 0, h * 0.4),
                    (w / 2 + 34, -8, 6),
                    (w / 2 + 60, -34, 4),
                ]
            ),
            3.4,
            14,
        )
    ]
    open_ = [b.turned('x', 180).moved(0, 0, 5) for b in lid]
    phone = [b.turned('x', -90).turned('z', 82) for b in props.phone(70, 8.2, 140)]
    return base + moved(lid, 0, dd + 10), base + strip + cable + moved(open_, 0, 0, h) + moved(
        phone, 46, 0, h + 9
    )
