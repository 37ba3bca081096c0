"""Gears, bridges and machines to build and try out."""

import numpy as np
from kit.cake import cake
from kit.colors import BROWN, CREAM, GREY, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.outline import circle, gear, ngon, polygon, rect, star, stroke
from kit.place import moved, row, scaled, stand, turned, twisted
from kit.solid import ball, block, lathe
from kit.text import text
from kit.work import both, diff, inter, move, offset, soften, spin, union

from .registry import part
from .settings import color, number

PLAY = 0.25


def wheel(teeth, m, high, name, tint, bore, handle=None):
    """A gear that turns on a peg. `handle`: radius of the hole for a grip."""
    layers = [(gear(teeth, m, 0.16), 0, high, name, {'foot': 0.3}), (circle(bore), -1, 99, None)]
    if handle:
        layers.append((move(circle(handle), 0, teeth * m * 0.3), -1, 99, None))
    return cake(layers, {name: tint})


def peg(name, tint, high, low, r=4.0, foot=2.4):
    """A peg that prints head down. Its collar lies on the board, and its foot goes into a hole."""
    return lathe(
        name,
        tint,
        [
            (0, 0),
            (r + 1.6, 0),
            (r + 1.6, 1.6),
            (r, 1.6),
            (r, high + 1.6),
            (foot, high + 1.6),
            (foot, high + low + 1.6),
            (0, high + low + 1.6),
        ],
        40,
    )


@part(
    id='gear_science_kit',
    name='Gear science kit',
    cat='learning',
    sub='STEM models',
    blurb='Six gears and a board full of holes. Any two fit side by side, so children build trains of gears and crank them.',
    note='Not for children under 3: small pieces.',
    settings=[
        number('wide', 'Board width', 170, 130, 230, 10, 'mm'),
        number('high', 'Gear thickness', 7, 5, 12, 1, 'mm'),
        color('board', 'Board', CREAM),
        color('one', 'Large gears', TEAL),
        color('two', 'Middle gears', MUSTARD),
        color('three', 'Small gears', RED),
        color('pegs', 'Pegs and handle', NIGHT),
    ],
    look={'tilt': 44, 'turn': 14},
    thin=0.06,
)
def gear_science_kit(p):
    w, h = p.wide, 130
    holes = [
        c
        for x in np.arange(-w / 2 + 15, w / 2 - 9, 10)
        for y in np.arange(-h / 2 + 15, h / 2 - 9, 10)
        for c in move(circle(2.6, 20), x, y)
    ]
    board = cake(
        [(rect(w, h, 8), 0, 5, 'Board', {'top': 1, 'foot': 0.4}), (holes, -1, 99, None)], {'Board': p.board}
    )
    # The gears have pitch radii of 10, 15 and 20 mm, and the holes are 10 mm apart. So two gears of the same
    # size mesh when they stand in the same row of holes.
    x0, y0 = -w / 2 + 15, -h / 2 + 15
    places = [
        (30, 3, 3, 'a'),
        (30, 9, 3, 'a'),
        (20, 4, 8, 'b'),
        (10, 1, 8, 'c'),
        (20, 8, 8, 'b'),
        (10, 11, 8, 'c'),
    ]
    kinds = {'a': p.one, 'b': p.two, 'c': p.three}
    pin = peg('Pegs', p.pegs, p.high + 0.6, 4.6)
    grip = lathe(
        'Pegs',
        p.pegs,
        [(0, 0), (4.6, 0), (5, 1), (4, 14), (2.35, 14), (2.35, 14 + p.high), (0, 14 + p.high)],
        32,
    )
    flat, show, x = [], [], -w / 2
    for i, (teeth, gx, gy, kind) in enumerate(places):
        tint = kinds[kind]
        one = wheel(teeth, 2, p.high, f'Gear {teeth}', tint, 4.25, handle=2.5 if teeth > 10 else None)
        at = (x0 + gx * 10, y0 + gy * 10)
        show += moved(turned(one, 'z', 180 / teeth if i % 2 else 0), *at, 5.3)
        show.append(pin.turned('x', 180).moved(*at, 5.9 + p.high + 1.6))
        if i == 1:
            show.append(grip.turned('x', 180).moved(at[0], at[1] + 18, 5.3 + p.high + 14))
        flat.append((one, teeth + 3))
    out, x, y = list(board), -w / 2, h / 2 + 36
    for one, r in flat:
        if x + 2 * r > max(w / 2, 110):
            x, y = -w / 2, y + 60
        out += moved(one, x + r, y)
        x += 2 * r + 2
    for i in range(7):
        out.append((pin if i < 6 else grip).moved(-w / 2 - 12, -h / 2 + 8 + i * 16))
    return out, board + show


@part(
    id='gear_ratio_board',
    name='Gear ratio board',
    cat='learning',
    sub='STEM models',
    blurb='Turn the large gear once and count how often the small ones go round. Arrows and numbers make ratios easy to see.',
    note='Small parts: not for children under 3.',
    settings=[
        number('small', 'Teeth of the small gear', 12, 10, 18, 2),
        number(
            'size',
            'Tooth size',
            2,
            1.6,
            2.6,
            0.2,
            'mm',
            hint='Many teeth get smaller, so that the board fits the printer.',
        ),
        color('board', 'Board', NIGHT),
        color('one', 'Small gear', RED),
        color('two', 'Middle gear', MUSTARD),
        color('three', 'Large gear', TEAL),
        color('ink', 'Numbers', CREAM),
    ],
    look={'tilt': 48, 'turn': 12},
    thin=0.06,
)
def gear_ratio_board(p):
    m, t = min(p.size, 39 / p.small), (p.small, p.small * 2, p.small * 3)
    r = [q * m / 2 for q in t]
    xs = [0, r[0] + r[1], r[0] + 2 * r[1] + r[2]]
    mid = (xs[2] + r[2] - r[0]) / 2
    xs = [x - mid for x in xs]
    wide, high = 2 * (mid + r[0]) + 16, 2 * r[2] + 34
    holes, marks, show, flat = [], [], [], []
    for i, (x, name, tint) in enumerate(
        zip(xs, ('Small gear', 'Middle gear', 'Large gear'), (p.one, p.two, p.three))
    ):
        marks += move(text(f'{(6, 3, 2)[i]}x', 9, 'montserrat', thick=0.2), x, -r[2] - 11)
        arrow = polygon([(-3, r[i] * 0.5), (0, r[i] * 0.84), (3, r[i] * 0.5)])
        one = wheel(t[i], m, 7, name, tint, 4.25, handle=2.5 if i == 2 else None)
        one += cake(
            [
                (arrow if i < 2 else spin(arrow, 90), 6.8, 7.8, 'Numbers'),
                (
                    move(
                        text(str(t[i]), 5 if i == 0 else 8, 'montserrat', thick=0.2),
                        0,
                        -r[i] * (0.6 if i else 0.62),
                    ),
                    6.8,
                    7.8,
                    'Numbers',
                ),
            ],
            {'Numbers': p.ink},
        )
        show += moved(turned(one, 'z', 0 if i != 1 else 180 / t[1]), x, 6, 5.3)
        flat.append(one)
        holes += move(circle(4), x, 6)
    board = cake(
        [
            (rect(wide, high, 9), 0, 5, 'Board', {'top': 1, 'foot': 0.4}),
            (marks, 5, 6, 'Numbers'),
            (holes, 5, 13.6, 'Board'),
            ([c for x in xs for c in move(circle(2.5), x, 6)], 3, 99, None),
        ],
        {'Board': p.board, 'Numbers': p.ink},
    )
    cap = lathe('Board', p.board, [(0, 0), (6.4, 0), (6.4, 1.6), (2.35, 1.6), (2.35, 8), (0, 8)], 36)
    grip = lathe(
        'Small gear', p.one, [(0, 0), (5, 0), (5.4, 1), (4.2, 15), (2.35, 15), (2.35, 21), (0, 21)], 32
    )
    show += [cap.turned('x', 180).moved(x, 6, 15.4) for x in xs] + [
        grip.turned('x', 180).moved(xs[2], 6 + r[2] * 0.6, 27.4)
    ]
    loose = (
        moved(row(flat, 4), 0, high / 2 + r[2] + 8)
        + [cap.moved(-20 + i * 16, -high / 2 - 10) for i in range(3)]
        + [grip.moved(30, -high / 2 - 10)]
    )
    return board + loose, board + show


@part(
    id='hand_turned_orrery',
    name='Hand-turned orrery',
    cat='learning',
    sub='STEM models',
    blurb='Push the arm around the sun: the gear rolls along and sends the moon around the earth.',
    note='The moon goes round four times a year here; the real one needs about thirteen. Small parts: not for children under 3.',
    settings=[
        number('sun', 'Sun width', 40, 28, 50, 1, 'mm'),
        number('tooth', 'Tooth size', 1.8, 1.6, 2.4, 0.2, 'mm'),
        color('base', 'Base', NIGHT),
        color('brass', 'Gears and arm', MUSTARD),
        color('glow', 'Sun', '#e8662c'),
        color('earth', 'Earth', '#2f74b5'),
    ],
    look={'tilt': 26, 'turn': 14},
    thin=0.06,
)
def hand_turned_orrery(p):
    m = p.tooth
    far = m * (36 + 12) / 2
    hexa = ngon(6, 6)
    sparks = [q for i in range(12) for q in spin(move(star(4, 2.2, 0.8), far + 4 + (i * 7 % 5)), i * 30 + 8)]
    base = cake(
        [
            (circle(far + 16), 0, 5, 'Base', {'top': 1.4, 'foot': 0.5}),
            (sparks, 4, 5, 'Moon'),
            (circle(8), 5, 10.4, 'Base'),
            (hexa, 10.4, 24, 'Base'),
        ],
        {'Base': p.base, 'Moon': CREAM},
    )
    arm_ = soften(union(stroke([(0, 0), (far + 25, 0)], 11), circle(13), move(circle(9), far)), 0, 4)
    arm = cake(
        [
            (arm_, 0, 4, 'Arm', {'foot': 0.3, 'top': 0.6}),
            (circle(8.3), -1, 99, None),
            (move(circle(4), far), 4, 13, 'Arm'),
            (move(circle(5), far + 25), 4, 16, 'Arm', {'top': 1.5}),
        ],
        {'Arm': p.brass},
    )
    fixed = cake(
        [
            (gear(36, m, 0.18), 0, 6, 'Sun gear', {'foot': 0.3}),
            (offset(hexa, 0.2, sharp=True), -1, 99, None),
            ([q for i in range(6) for q in spin(move(circle(m * 4.2), m * 10.8), 60 * i)], -1, 99, None),
        ],
        {'Sun gear': p.brass},
    )
    # Moon and earth stand on the rolling gear.
    tail = gear(12, m, 0.18)
    roll = cake(
        [
            (tail, 0, 8.2, 'Earth gear', {'foot': 0.3}),
            (circle(4.3), -1, 99, None),
            (move(circle(1.6), m * 4.2), 8.2, 10.6, 'Earth gear'),
        ],
        {'Earth gear': p.brass},
    )
    away = 16.5
    top = cake(
        [
            (soften(union(circle(8), stroke([(0, 0), (away, 0)], 6)), 0, 3), 0, 3, 'Moon arm', {'foot': 0.3}),
            (circle(4.3), -1, 1.2, None),
            (move(circle(1.8), m * 4.2), -1, 99, None),
            (circle(2.6), 3, 8, 'Moon arm'),
            (move(circle(1.6), away), 3, 7.8, 'Moon arm'),
        ],
        {'Moon arm': p.brass},
    )

    def globe(name, tint, r, bore, deep, neck=0.0):
        a = np.linspace(np.arcsin(-0.8), np.pi / 2, 24)
        line = [
            (0, deep),
            (bore, deep),
            (bore, 0),
            *([(max(bore + 2.4, 0.6 * r - neck), 0)] if neck else []),
            *np.column_stack([r * np.cos(a), r * np.sin(a) + 0.8 * r + neck])[:-1],
            (0, 1.8 * r + neck),
        ]
        return lathe(name, tint, line, 64)

    # A large sun stands on a neck. Otherwise the moon would hit it.
    r = p.sun / 2
    neck = max(0, np.sqrt(max(0, (r + 5.8) ** 2 - (far - away) ** 2)) + 8 - 0.8 * r)
    sun, earth, moon = (
        globe('Sun', p.glow, r, 6.3, 9, neck),
        globe('Earth', p.earth, 9.5, 2.8, 5.4),
        globe('Moon', CREAM, 4.6, 1.8, 5),
    )
    land = [
        ball('Land', '#6a9a4c', (x, y, z), s, 16)
        for x, y, z, s in ((-4.6, -6, 9, 3.2), (4.4, -6.6, 6, 2.4), (1, 3, 14, 4.6))
    ]
    flat = (
        base
        + moved(arm, -20, far + 30)
        + moved(fixed, 0, -far - 18 - 20 * m)
        + moved(roll, far + 20 + 7 * m, 0)
        + moved(top, far + 26, 27)
    )
    flat += [
        sun.moved(far + 30, -7 * m - r - 3),
        *moved([earth, *land], far + 24, 50),
        moved(moon, far + 42, 50),
    ]
    there = (
        moved(roll, 0, 0, 9.4)
        + moved(top, 0, 0, 17.6)
        + moved([earth, *land], 0, 0, 20.6)
        + [moon.moved(away, 0, 20.8)]
    )
    there = moved(turned(there, 'z', -70), far)
    out = turned(moved(arm, 0, 0, 5.2) + there, 'z', -28)
    return flat, base + moved(fixed, 0, 0, 10.4) + [sun.moved(0, 0, 16.6)] + out


@part(
    id='dna_helix_kit',
    name='DNA helix kit',
    cat='learning',
    sub='STEM models',
    blurb='Stack the steps in any order you like: each one turns by itself and the double helix winds upwards.',
    note='Small parts: not for children under 3.',
    settings=[
        number('steps', 'Steps', 12, 6, 20),
        number('wide', 'Width', 52, 44, 60, 2, 'mm'),
        color('strand', 'Strands', NIGHT),
        color('a', 'Adenine', RED),
        color('t', 'Thymine', MUSTARD),
        color('g', 'Guanine', TEAL),
        color('c', 'Cytosine', CREAM),
    ],
    look={'tilt': 14, 'turn': 20},
)
def dna_helix_kit(p):
    r, high = p.wide / 2 - 4.5, 11.0
    turn = 28.0
    pairs = [('A', 'T'), ('G', 'C'), ('T', 'A'), ('C', 'G'), ('G', 'C'), ('A', 'T')]
    tints = {'A': p.a, 'T': p.t, 'G': p.g, 'C': p.c}
    square = rect(6, 6, 0.5)

    def step(left, right):
        ends = both(move(circle(4.4), r))
        posts = twisted(cake([(ends, 0, high, 'Strands')], {'Strands': p.strand}), turn / high)
        bar = diff(rect(2 * r, 8.5), offset(ends, -0.4))
        half_ = lambda s: inter(bar, move(rect(r, 20), s * (r / 2 + 0.01)))
        hub = circle(6)
        names = {f'Base {left}': tints[left], f'Base {right}': tints[right], 'Strands': p.strand}
        signs = [
            move(text(c, 5.6, 'montserrat', thick=0.2), s * (r * 0.5 + 1.6), 0)
            for c, s in ((left, -1), (right, 1))
        ]
        core = cake(
            [
                (half_(-1), 0, 5, f'Base {left}'),
                (half_(1), 0, 5, f'Base {right}'),
                (union(*signs), 4.4, 5.6, 'Strands'),
                (hub, 0, high, 'Strands'),
                (spin(square, turn), high, high + 4, 'Strands'),
                (offset(square, 0.2), -1, 4.6, None),
            ],
            names,
        )
        return posts + core

    foot = cake(
        [(circle(r + 9), 0, 5, 'Strands', {'top': 1.4, 'foot': 0.4}), (square, 5, 9, 'Strands')],
        {'Strands': p.strand},
    )
    flat, show = [], list(foot)
    across = int(230 // (p.wide + 4))
    for i in range(p.steps):
        one = step(*pairs[i % 6])
        flat += moved(one, (i % across) * (p.wide + 4), (i // across) * 24 + r + 26)
        show += moved(turned(one, 'z', turn * i), 0, 0, 5 + i * high)
    return flat + foot, show


@part(
    id='double_helix_tower', name='Double helix tower', cat='learning', sub='STEM models',
    blurb='The shape of life as a sculpture for the desk or the science room, printed standing in one piece.',
    settings=[
        number('high', 'Height', 160, 90, 230, 5, 'mm'),
        number('turns', 'Turns', 1.5, 0.5, 2, 0.1),
        color('one', 'First strand', TEAL),
        color('two', 'Second strand', RED),
        color('steps', 'Steps', CREAM),
        color('base', 'Base', NIGHT),
    ],
    look={'tilt': 12, 'turn': 0},
)  # fmt: skip
def double_helix_tower(p):
    turn = 360 * p.turns / p.high
    # Limit the radius, so that the strands lean by at most 45 degrees at any number of turns.
    r = min(17.5, 1.0 / np.radians(turn))
    strand = lambda s, name, tint: twisted(
        cake([(move(circle(5.2, squash=0.9), s * r), 0, p.high, name)], {name: tint}), turn, 3
    )
    out = strand(-1, 'First strand', p.one) + strand(1, 'Second strand', p.two)
    gap = 11.0
    for i in range(int((p.high - 8) / gap)):
        z = 8 + i * gap
        out.append(
            block('Steps', p.steps, 2 * r, 4.4, 4, 0, (0, 0, 0)).turned('z', turn * (z + 2)).moved(0, 0, z)
        )
    base = cake(
        [
            (circle(r + 15), -8, -2, 'Base', {'foot': 0.5, 'top': 1.5}),
            (circle(r + 9), -2, 1, 'Base', {'top': 1}),
        ],
        {'Base': p.base},
    )
    return moved(base + out, 0, 0, 8)


@part(
    id='warren_truss_bridge',
    name='Warren truss bridge',
    cat='learning',
    sub='STEM models',
    blurb='Triangles carry the load: put the bridge together, lay books on it and find out how many it holds.',
    note='A drop of glue in each joint keeps it together. Small parts: not for children under 3.',
    settings=[
        number('long', 'Length', 200, 140, 245, 5, 'mm'),
        number('fields', 'Triangles', 5, 3, 7),
        number('wide', 'Road width', 50, 40, 80, 5, 'mm'),
        color('steel', 'Trusses', RED),
        color('road', 'Road', GREY),
    ],
    look={'tilt': 18, 'turn': 30},
)
def warren_truss_bridge(p):
    each = p.long / p.fields
    high = min(52, each * 1.1)
    xs = [i * each - p.long / 2 for i in range(p.fields + 1)]
    tops = [x + each / 2 for x in xs[:-1]]
    diagonals = [stroke([(a, 0), (b, high)], 4.4) for a, b in [*zip(xs, tops), *zip(xs[1:], tops)]]
    plates = [move(circle(5), x, y) for row_, y in ((xs, 0), (tops, high)) for x in row_]
    side = union(
        stroke([(xs[0], 0), (xs[-1], 0)], 7.5),
        stroke([(tops[0], high), (tops[-1], high)], 6),
        *diagonals,
        *plates,
    )
    holes = [q for x in tops for q in move(rect(8.5, 3.5), x, 0)]
    rivets = [q for row_, y in ((xs, 0), (tops, high)) for x in row_ for q in move(circle(1.4), x, y)]
    tabs = [q for x in tops for s in (-1, 1) for q in move(rect(8, 5), x, s * (p.wide / 2 + 1.8))]
    lines = [q for i in range(int(p.long / 16)) for q in move(rect(8, 1.6), i * 16 - p.long / 2 + 12, 0)]
    road = cake(
        [(union(rect(p.long, p.wide), *tabs), 0, 3, 'Road', {'foot': 0.2}), (lines, 3, 3.6, 'Lines')],
        {'Road': p.road, 'Lines': CREAM},
    )
    pin = union(rect(p.wide + 8, 5), *[move(rect(3, 9), s * (p.wide / 2 - 1.8), 0) for s in (-1, 1)])
    beam = cake([(pin, 0, 4, 'Trusses', {'foot': 0.3})], {'Trusses': p.steel})
    notch = [q for x in tops for q in move(rect(5.5, 4.5), x, high)]
    truss = cake(
        [
            (
                soften(union(side, *[move(circle(5.8), x, high) for x in tops]), 0, 1.4),
                0,
                4,
                'Trusses',
                {'foot': 0.3},
            ),
            (holes, -1, 99, None),
            (notch, -1, 99, None),
            (diff(rivets, offset(notch, 1)), 4, 4.9, 'Trusses'),
        ],
        {'Trusses': p.steel},
    )
    up = moved(stand(truss), 0, -p.wide / 2, 6)
    show = up + turned(up, 'z', 180) + moved(road, 0, 0, 4.4)
    for x in tops:
        show += moved(turned(beam, 'z', 90), x, 0, high + 4)
    piers = [
        block('Pier', '#cfc0a4', 22, p.wide + 22, 14, 2, (s * (p.long / 2 - 4), 0, -14)) for s in (-1, 1)
    ]
    flat = road + moved(truss, 0, p.wide / 2 + 14) + moved(truss, 0, p.wide / 2 + 14 + high + 14)
    flat += [
        b
        for i in range(len(tops))
        for b in moved(
            beam, -p.long / 2 + (i % 3) * (p.wide + 13) + p.wide / 2, -p.wide / 2 - 14 - 12 * (i // 3)
        )
    ]
    return flat, show + piers


@part(
    id='mini_trebuchet_kit',
    name='Mini trebuchet kit',
    cat='learning',
    sub='STEM models',
    blurb='Fill the bucket with coins, pull the arm down, let go. The heavier the bucket, the farther the paper ball flies.',
    note='Glue the frames into the base. Throw paper or marshmallows only, never at people or animals. Small parts: not for children under 3.',
    settings=[
        number('arm', 'Throwing arm', 92, 70, 120, 2, 'mm'),
        number('bucket', 'Bucket width', 26, 22, 28, 1, 'mm'),
        color('wood', 'Frame', WOOD),
        color('dark', 'Base', BROWN),
        color('metal', 'Arm', MUSTARD),
        color('load', 'Bucket', RED),
    ],
    look={'tilt': 18, 'turn': 32},
)
def mini_trebuchet_kit(p):
    gap, high = 38.0, 72.0
    legs = union(
        stroke([(-40, 4), (0, high)], 8),
        stroke([(40, 4), (0, high)], 8),
        stroke([(-46, 4), (46, 4)], 8),
        stroke([(-21, 36), (21, 36)], 6),
        move(circle(8.5), 0, high),
    )
    tenons = both(move(rect(12, 5.8), 26, -0.9))
    slot = union(move(circle(3.9), 0, high), move(rect(7.4, 20), 0, high + 10))
    side = cake(
        [(union(soften(diff(legs, slot), 0, 2), tenons), 0, 5, 'Frame', {'foot': 0.3, 'top': 0.5})],
        {'Frame': p.wood},
    )
    holes = [q for s in (-1, 1) for q in both(move(rect(12.5, 5.5), 26, s * (gap / 2 + 2.5)))]
    planks = [q for y in (-24, -8, 8, 24) for q in move(rect(300, 0.9), 0, y)]
    base = cake(
        [
            (rect(126, gap + 28, 4), 0, 5, 'Base', {'top': 0.8, 'foot': 0.4}),
            (planks, 4.2, 99, None),
            (holes, 1, 99, None),
        ],
        {'Base': p.dark},
    )
    # The arm and both of its axles print flat as one piece. Axles with eight sides print cleanly.
    beam = stroke([(-p.arm, 0), (30, 0)], [7, 10])
    axles = union(rect(6, gap + 16), move(rect(5, p.bucket + 7), 27, 0))
    arm = cake(
        [
            (
                soften(union(beam, axles, move(circle(11), -p.arm, 0)), 0, 1.6),
                0,
                5.6,
                'Arm',
                {'top': 1.4, 'foot': 1.2},
            )
        ],
        {'Arm': p.metal},
    )
    arm.append(
        lathe('Arm', p.metal, [(0, 3), (10, 3), (13, 13), (11.4, 13), (8.4, 5.6), (0, 5.6)], 40).moved(-p.arm)
    )
    w = p.bucket
    ear = union(rect(12, 20), move(circle(6), 0, 10))
    # The ear of the bucket is open at its side, so that it hooks onto the axle. The axle rests above this
    # opening, so the bucket doesn't slip off.
    ear = diff(ear, move(circle(3.5), 0, 10), move(rect(12, 6), 6, 8.3))
    tub = cake(
        [(rect(22, w, 2), 0, 20, 'Bucket', {'foot': 1}), (rect(18, w - 4, 1), 2, 99, None)],
        {'Bucket': p.load},
    )
    for s in (-1, 1):
        tub += moved(
            stand(cake([(ear, 0, 2.4, 'Bucket')], {'Bucket': p.load})), 0, s * (w / 2 - 1.2) + 1.2, 22
        )
    tilt = 34
    up = moved(turned(moved(arm, 0, 0, -2.8), 'y', -tilt), 0, 0, high + 5)
    c, s = np.cos(np.radians(tilt)), np.sin(np.radians(tilt))
    show = base + moved(stand(side), 0, -gap / 2, 5) + moved(stand(side), 0, gap / 2 + 5, 5) + up
    show += moved(tub, 27 * c, 0, high + 5 + 27 * s - 32)
    show.append(ball('Paper', CREAM, (-p.arm * c - 5, 0, high + 5 - p.arm * s + 14), 8, 10))
    flat = (
        base
        + moved(side, 0, 50)
        + moved(turned(side, 'z', 180), 76, 122)
        + moved(arm, p.arm / 2 - 30, -66)
        + moved(tub, 82, 0)
    )
    return flat, show


@part(
    id='gothic_cathedral_kit',
    name='Gothic cathedral kit',
    cat='learning',
    sub='STEM models',
    blurb='Front, nave, roof and two spires to put together, with pointed arches, buttresses and a rose window.',
    note=(
        'The pieces stand by themselves; a drop of glue makes it lasting. Tree supports keep the arches '
        'crisp. Small parts: not for children under 3.'
    ),
    settings=[
        number('high', 'Height', 170, 120, 230, 5, 'mm'),
        number('bays', 'Windows on each side', 4, 2, 6),
        color('stone', 'Stone', CREAM),
        color('roof', 'Roofs', TEAL),
        color('glass', 'Windows', NIGHT),
        color('door', 'Doors', BROWN),
    ],
    look={'tilt': 20, 'turn': 32},
)
def gothic_cathedral_kit(p):
    tints = {'Stone': p.stone, 'Windows': p.glass, 'Doors': p.door}

    def arch(w, h):
        """A pointed arch that stands on y = 0."""
        bow = inter(move(circle(w), -w / 2, h - w * 0.866), move(circle(w), w / 2, h - w * 0.866))
        return union(
            move(rect(w, h - w * 0.866), 0, (h - w * 0.866) / 2),
            inter(bow, move(rect(w, w), 0, h - w * 0.866 + w / 2)),
        )

    def window(w, h, x, y, name='Windows'):
        a = arch(w, h)
        bar = inter(a, union(rect(1, 3 * h), move(rect(3 * w, 1), 0, h * 0.55)))
        glow = diff(a, bar) if name == 'Windows' else a
        return [
            (move(diff(offset(a, 1.2), a), x, y), -2, 1.8, 'Stone'),
            (move(a, x, y), -2, 0.7, 'Stone'),
            (move(glow, x, y), -1, 0.9, name),
        ]

    long = 22 * p.bays
    tower = [block('Stone', p.stone, 26, 26, 92)]
    for z in (30, 60, 90):
        tower.append(block('Stone', p.stone, 28.6, 28.6, 3, 0, (0, 0, z), foot=1.2))
    tower += [block('Stone', p.stone, 5, 5, 86, 0, (x, y, 0)) for x in (-13, 13) for y in (-13, 13)]
    tower += [
        lathe('Stone', p.stone, [(0, 0), (3.6, 0), (0.5, 12), (0, 12)], 4).turned('z', 45).moved(x, y, 93)
        for x in (-11.6, 11.6)
        for y in (-11.6, 11.6)
    ]
    face = cake(window(8, 20, 0, 36) + window(9, 22, 0, 65) + window(8, 22, 0, 2), tints)
    for a in (0, 90, 180, 270):
        tower += turned(stand(moved(face, 0, 0, 12.8)), 'z', a)
    spire = [
        lathe('Roofs', p.roof, [(0, 0), (12, 0), (0.9, 56), (0, 56)], 8),
        ball('Cross', MUSTARD, (0, 0, 56.5), 2, 16),
    ]
    tower_roof = moved(spire, 0, 0, 93)
    front = cake(
        [(union(rect(34, 74), polygon([(-17, 37), (17, 37), (0, 62)])), 0, 22, 'Stone', {'foot': 0})],
        {'Stone': p.stone},
    )
    front = moved(stand(front), 0, 11, 37)
    rose = [q for i in range(8) for q in spin(move(circle(2.1), 5.7), 45 * i)] + circle(2.2)
    deco = [
        *window(13, 26, 0, 1.4, 'Doors'),
        (move(circle(11), 0, 48), -2, 1.6, 'Stone'),
        (move(rose, 0, 48), -0.5, 1.9, 'Windows'),
    ]
    for i in (1, 2):
        a = arch(13 + 4.6 * i, 26 + 3.2 * i)
        deco.insert(0, (diff(a, arch(13 + 4.6 * i - 2, 26 + 3.2 * i - 1.6)), -2, 1.4 + i * 0.7, 'Stone'))
    front += stand(moved(cake(deco, tints), 0, 0, 10.8))
    nave = [block('Stone', p.stone, 36, long, 66)]
    wall = [q for i in range(p.bays) for q in window(11, 40, (i - (p.bays - 1) / 2) * 22, 12)]
    panel = cake(wall, tints)
    for a in (90, -90):
        nave += turned(stand(moved(panel, 0, 0, 17.8)), 'z', a)
    brace = polygon([(0, 0), (14, 0), (14, 30), (9, 36), (0, 56)])
    # The front has no buttresses, because the towers are there.
    for i in range(1, p.bays + 1):
        one = (
            cake([(brace, 0, 4, 'Stone')], {'Stone': p.stone})[0]
            .turned('x', 90)
            .moved(17.5, 2 + (i - p.bays / 2) * 22 * (1 - 4 / long))
        )
        tip = (
            lathe('Stone', p.stone, [(0, 0), (2.6, 0), (0.4, 9), (0, 9)], 4)
            .turned('z', 45)
            .moved(28.8, (i - p.bays / 2) * 22 * (1 - 4 / long), 31)
        )
        nave += [one, one.turned('z', 180), tip, tip.turned('z', 180)]
    gable = polygon([(-20, 0), (20, 0), (0, 27)])
    ribs = [cake([(gable, 0, long, 'Roofs')], {'Roofs': p.roof})[0].turned('x', 90).moved(0, long / 2, 0)]
    ribs += [
        cake([(polygon([(-21.4, 0), (21.4, 0), (0, 29)]), 0, 1.6, 'Roofs')], {'Roofs': p.roof})[0]
        .turned('x', 90)
        .moved(0, y + 0.8, 0)
        for y in np.linspace(-long / 2 + 1, long / 2 - 1, p.bays * 2 + 1)
    ]
    k = p.high / 152
    show = (
        front
        + moved(tower + tower_roof, -33.6)
        + moved(tower + tower_roof, 33.6)
        + moved(nave + moved(ribs, 0, 0, 66), 0, long / 2 + 11)
    )
    flat = (
        front
        + moved(tower, -34)
        + moved(tower, 34)
        + moved(nave, 0, long / 2 + 18)
        + moved(ribs, 56, long / 2 + 20)
        + moved(spire, -46, 34)
        + moved(spire, -46, 62)
    )
    return scaled(flat, k), scaled(show, k)
