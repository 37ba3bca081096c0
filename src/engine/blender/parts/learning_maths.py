"""Math toys: fractions, base ten, shapes and counting."""

import numpy as np
from kit.cake import cake
from kit.colors import BLUSH, BROWN, CREAM, GREEN, LILAC, MOSS, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.hull import faceted
from kit.outline import circle, ngon, pie, polygon, rect, star
from kit.outlines import shape
from kit.place import moved, row, turned
from kit.solid import block, lathe
from kit.text import text
from kit.work import center, diff, move, offset, scale, soften, union

from .registry import part
from .settings import check, color, number

RAINBOW = (RED, MUSTARD, MOSS, TEAL, LILAC, BLUSH, NIGHT, GREEN)


@part(
    id='fraction_circles',
    name='Fraction circles',
    cat='learning',
    sub='Math',
    blurb='Whole, halves, thirds, quarters, sixths and eighths: children lay them on top of each other and see what is equal.',
    note='Not for children under 3: small pieces.',
    settings=[
        number('wide', 'Circle width', 68, 50, 80, 1, 'mm'),
        number('thick', 'Thickness', 4, 3, 8, 0.5, 'mm'),
        check('labels', 'Numbers on the pieces', True),
        color('one', 'Whole and quarters', RED),
        color('two', 'Halves and sixths', MUSTARD),
        color('three', 'Thirds and eighths', TEAL),
        color('ink', 'Numbers', CREAM),
    ],
    look={'tilt': 58, 'turn': 10},
    thin=0.05,
)
def fraction_circles(p):
    r, out = p.wide / 2, []
    for i, (n, tint) in enumerate(zip((1, 2, 3, 4, 6, 8), (p.one, p.two, p.three, p.one, p.two, p.three))):
        pieces, marks = [], []
        for k in range(n):
            a, b = 90 + 360 * k / n, 90 + 360 * (k + 1) / n
            mid = np.radians((a + b) / 2)
            one = circle(r) if n == 1 else soften(offset(pie(r, a, b), -0.5), 1, 0)
            pieces += one
            far = 0 if n == 1 else r * (0.5 if n < 4 else 0.62)
            word = text(
                '1' if n == 1 else f'1/{n}',
                14 if n < 3 else 9,
                'montserrat',
                fit=(r * (0.9 if n < 3 else 0.5), 20 if n < 3 else 10),
                thick=0.45,
            )
            # Shrink the text until it fits on its piece. Over the gap, it would join two pieces.
            at, room = (far * np.cos(mid), far * np.sin(mid)), offset(one, -0.6)
            while diff(move(word, *at), room):
                word = scale(word, 0.92)
            marks += move(word, *at)
        name = f'Circle {n}'
        one = cake(
            [
                (pieces, 0, p.thick, name, {'top': 0.6, 'foot': 0.3}),
                (marks if p.labels else [], p.thick, p.thick + 0.6, 'Numbers'),
            ],
            {name: tint, 'Numbers': p.ink},
        )
        out += moved(one, (i % 3 - 1) * (p.wide + 5), (0.5 - i // 3) * (p.wide + 5))
    return out


@part(
    id='fraction_bars',
    name='Fraction bars',
    cat='learning',
    sub='Math',
    blurb='A wall of bars from one whole to eighths. Two quarters are as long as a half: a child sees it at once.',
    note='Not for children under 3: small pieces.',
    settings=[
        number('long', 'Length', 170, 140, 230, 5, 'mm'),
        number('high', 'Bar height', 17, 13, 24, 1, 'mm'),
        number('thick', 'Thickness', 5, 3, 10, 0.5, 'mm'),
        color('first', 'First color', RED),
        color('second', 'Second color', MUSTARD),
        color('third', 'Third color', TEAL),
        color('ink', 'Numbers', CREAM),
    ],
    look={'tilt': 54, 'turn': 14},
    thin=0.05,
)
def fraction_bars(p):
    # The pieces print further apart, but their total length doesn't change: eight eighths are as long as the
    # whole.
    return bars_laid(p, 0.9), lambda: bars_laid(p, 0.3)


def bars_laid(p, apart):
    out = []
    for i, n in enumerate((1, 2, 3, 4, 5, 6, 8)):
        wide, bars, marks = p.long / n, [], []
        y = (3 - i) * (p.high + apart)
        words = '1' if n == 1 else f'1/{n}'
        mark = text(words, p.high * 0.5, 'montserrat', fit=(wide * 0.8, p.high * 0.56), thick=0.5)
        for k in range(n):
            x = (k + 0.5 - n / 2) * (wide + apart)
            bars += move(rect(wide, p.high, 2), x, y)
            marks += move(mark, x, y)
        name = f'Bars {n}'
        out += cake(
            [(bars, 0, p.thick, name, {'top': 0.8, 'foot': 0.3}), (marks, p.thick, p.thick + 0.6, 'Numbers')],
            {name: (p.first, p.second, p.third)[i % 3], 'Numbers': p.ink},
        )
    return out


@part(
    id='base_ten_blocks', name='Base ten blocks', cat='learning', sub='Math',
    blurb='A hundred, tens and ones to carry and borrow with. Ten of each are as long as one of the next.',
    note='Not for children under 3: the ones are small.',
    settings=[
        number('unit', 'Size of a one', 10, 8, 12, 0.5, 'mm'),
        number('tens', 'Tens', 5, 1, 10),
        number('ones', 'Ones', 10, 5, 20),
        color('hundred', 'Hundred', TEAL),
        color('ten', 'Tens', MUSTARD),
        color('one', 'Ones', RED),
    ],
    look={'tilt': 36, 'turn': 24},
)  # fmt: skip
def base_ten_blocks(p):
    u = p.unit

    def grooved(nx, ny, name, tint):
        lines = [move(rect(0.9, ny * u + 2), (i - nx / 2) * u, 0) for i in range(1, nx)] + [
            move(rect(nx * u + 2, 0.9), 0, (i - ny / 2) * u) for i in range(1, ny)
        ]
        cut = union(*lines) if lines else []
        return cake(
            [(rect(nx * u, ny * u, 0.8), 0, u, name, {'foot': 0.3}), (cut, u - 0.8, u + 1, None)],
            {name: tint},
        )

    out = grooved(10, 10, 'Hundred', p.hundred)
    for i in range(p.tens):
        out += moved(grooved(1, 10, 'Tens', p.ten), 5 * u + 8 + i * (u + 3) + u / 2)
    die = grooved(1, 1, 'Ones', p.one)
    for i in range(p.ones):
        out += moved(die, (i % 10 - 4.5) * (u + 3.5), -5 * u - 10 - (i // 10) * (u + 3.5))
    return out


@part(
    id='platonic_solids_set',
    name='Platonic solids set',
    cat='learning',
    sub='Shapes and puzzles',
    blurb='The only five bodies whose faces are all alike, each on a little stand that tells its number of faces.',
    note='Small parts: not for children under 3.',
    settings=[
        number('wide', 'Size', 42, 26, 60, 1, 'mm'),
        check('stands', 'Stands with numbers', True),
        color('one', 'First color', RED),
        color('two', 'Second color', TEAL),
        color('three', 'Third color', MUSTARD),
        color('stand', 'Stands', CREAM),
    ],
    look={'tilt': 26, 'turn': 12},
    fits='Stand, Number, 4 faces, 6 faces, 8 faces, 12 faces, 20 faces',
)
def platonic_solids_set(p):
    flat, show = [], []
    for i, kind in enumerate((4, 6, 8, 12, 20)):
        gap = p.wide + 12
        x, y = ((i - 1) * gap, 0) if i < 3 else ((i - 3.5) * gap, -gap * 1.05)
        name = f'{kind} faces'
        one = faceted(
            kind, p.wide / 2 * (1.2 if kind == 4 else 1.08), name, (p.one, p.two, p.three, p.two, p.one)[i]
        )
        flat += [one.moved(x, y)]
        if p.stands:
            low = one.points[one.points[:, 2] < 0.01][:, :2]
            # The number on the stand is in front of the solid, even of the part that bulges out above the
            # foot.
            at = min(-p.wide * 0.44, low[:, 1].min() - 6.4)
            foot = soften(union(circle(p.wide * 0.44), move(rect(p.wide * 0.56, 12, 3), 0, at)), 0, 3)
            turn = np.argsort(np.arctan2(*(low - low.mean(0)).T[::-1]))
            # Solids with many faces lean outwards from their lowest face. So the recess that holds them must
            # lean, too.
            lean = {8: 0.36, 12: 0.5, 20: 1.12}.get(kind, 0)
            bed = soften(offset([low[turn]], 0.3 + 0.8 * lean, sharp=True), lean, 0)
            stand = cake(
                [
                    (foot, 0, 4, 'Stand', {'top': 0.8, 'foot': 0.3}),
                    (bed, 3.2, 9, None),
                    (move(text(str(kind), 8, 'montserrat'), 0, at - 0.5), 4, 4.8, 'Number'),
                ],
                {'Stand': p.stand, 'Number': BROWN},
            )
            flat += moved(stand, x, y - 2.15 * gap)
            show += moved(stand, x, y)
        show.append(one.moved(x, y, 3.2 if p.stands else 0))
    return flat, show


@part(
    id='geometry_solids', name='Geometry solids', cat='learning', sub='Shapes and puzzles',
    blurb='Ball, cube, cylinder, cone, pyramid and prisms to feel, name and count edges on.',
    note='Small parts: not for children under 3.',
    settings=[
        number('size', 'Size', 40, 25, 60, 1, 'mm'),
        color('one', 'First color', RED),
        color('two', 'Second color', MUSTARD),
        color('three', 'Third color', TEAL),
        color('four', 'Fourth color', LILAC),
    ],
    look={'tilt': 28, 'turn': 16},
)  # fmt: skip
def geometry_solids(p):
    s, r = p.size, p.size / 2
    a = np.linspace(np.radians(-66), np.pi / 2, 26)
    round_ = [(0, -r * np.sin(np.radians(66))), *np.stack([r * np.cos(a), r * np.sin(a)], 1)[:-1], (0, r)]
    ball_ = lathe('Ball', p.one, round_, 64).moved(0, 0, r * np.sin(np.radians(66)))
    prism = lambda name, tint, sides, high: cake(
        [(ngon(sides, r * 1.08), 0, high, name, {'foot': 0.4, 'top': 0.4})], {name: tint}
    )
    bodies = [
        [lathe('Cone', p.two, [(0, 0), (r, 0), (0.6, s * 1.15), (0, s * 1.15)], 72)],
        prism('Cylinder', p.three, 64, s * 1.1),
        prism('Hexagonal prism', p.four, 6, s * 1.1),
        [lathe('Pyramid', p.one, [(0, 0), (r * 1.25, 0), (0.5, s * 1.1), (0, s * 1.1)], 4).turned('z', 45)],
        [ball_],
        [block('Cube', p.three, s * 0.86, s * 0.86, s * 0.86, 0.6, top=0.5, foot=0.4)],
        prism('Triangular prism', p.two, 3, s * 0.9),
        [
            lathe(
                'Half ball',
                p.four,
                [
                    (0, 0),
                    *[(r * np.cos(t), r * np.sin(t)) for t in np.linspace(0, np.pi / 2, 20)[:-1]],
                    (0, r),
                ],
                64,
            )
        ],
    ]
    return moved(row(bodies[:4], 9), 0, s * 0.8) + moved(row(bodies[4:], 9), 0, -s * 0.6)


@part(
    id='multiplication_wheel',
    name='Multiplication wheel',
    cat='learning',
    sub='Math',
    blurb='Turn the arrow to a number and the little window shows the answer. One wheel for each times table.',
    note='Put a drop of glue on the end of the pin; the disc turns around it. Small parts: not for children under 3.',
    settings=[
        number('table', 'Times table', 7, 2, 12),
        number('wide', 'Width', 120, 100, 160, 2, 'mm'),
        color('wheel', 'Wheel', TEAL),
        color('top', 'Top disc', MUSTARD),
        color('ink', 'Numbers', CREAM),
    ],
    look={'tilt': 58, 'turn': 0},
)
def multiplication_wheel(p):
    k = p.wide / 120
    at = lambda far, i: (far * np.sin(np.radians(30 * i)), far * np.cos(np.radians(30 * i)))
    outer = [
        r for i in range(1, 13) for r in move(text(str(i), 8.4 * k, 'montserrat', thick=0.2), *at(51 * k, i))
    ]
    # The window turns with the disc. On the left and on the right it is upright, so three digits must be
    # narrower there.
    room = lambda i: (14 - 4 * abs(np.sin(np.radians(30 * i)))) * k
    inner = [
        r
        for i in range(1, 13)
        for r in move(
            text(str(i * p.table), 6.6 * k, 'montserrat', fit=(room(i), 9 * k), thick=0.2), *at(33.5 * k, i)
        )
    ]
    pin = circle(6)
    wheel = cake(
        [
            (circle(60 * k), 0, 3, 'Wheel', {'top': 0.8, 'foot': 0.4}),
            (outer + inner, 3, 3.6, 'Numbers'),
            (pin, 3, 8.6, 'Wheel'),
            (circle(2.6), 1.2, 9, None),
        ],
        {'Wheel': p.wheel, 'Numbers': p.ink},
    )
    # The arrow and the window point up, to the 12.
    disc = union(circle(42 * k), polygon([(-7 * k, 40 * k), (0, 47 * k), (7 * k, 40 * k)]))
    window = move(rect(16 * k, 11 * k, 2), 0, 33.5 * k)
    sign = move(text(f'×{p.table}', 17 * k, 'luckiest-guy', thick=0.3), 0, -20 * k)
    top = cake(
        [
            (disc, 0, 2.4, 'Top disc', {'top': 0.6}),
            (diff(offset(window, 1.8), window), 2.4, 3.2, 'Numbers'),
            (sign, 2.4, 3.4, 'Numbers'),
            (window, -1, 9, None),
            (circle(6.35), -1, 9, None),
        ],
        {'Top disc': p.top, 'Numbers': p.ink},
    )
    cap = cake(
        [(circle(10), 0, 2.4, 'Wheel', {'foot': 0.8}), (circle(2.45), 2.4, 7.4, 'Wheel')], {'Wheel': p.wheel}
    )
    shut = moved(top, 0, 0, 3.8)
    return wheel + moved(top, 106 * k) + moved(cap, 60 * k, 52 * k), wheel + shut + moved(
        turned(cap, 'x', 180), 0, 0, 11
    )


@part(
    id='abacus',
    nested=True,
    name='Abacus',
    cat='learning',
    sub='Math',
    blurb='Rows of ten beads that slide with a soft click. Thread them on the rods, lay the rods into the frame and press the rails on.',
    note='Not for children under 3: the beads are small. A drop of glue under the rails holds for good.',
    settings=[
        number('rows', 'Rows', 6, 3, 10),
        number('wide', 'Width', 170, 140, 220, 5, 'mm'),
        color('frame', 'Frame', WOOD),
        color('one', 'First five beads', RED),
        color('two', 'Second five beads', CREAM),
        color('rods', 'Rods', BROWN),
    ],
    look={'tilt': 16, 'turn': 18},
)
def abacus(p):
    bead = min(10.5, (p.wide - 56) / 10.6)
    r, step = 7.6, 18.5
    high = p.rows * step + 26
    outer, hole = rect(p.wide, high, 7), rect(p.wide - 22, high - 22, 2)
    ys = [(i - (p.rows - 1) / 2) * step for i in range(p.rows)]
    slots = [q for y in ys for q in move(rect(p.wide - 8, 4.6), 0, y)]
    pegs = [
        c
        for s in (-1, 1)
        for y in (-high / 2 + 6, high / 2 - 6)
        for c in move(circle(2.2), s * (p.wide / 2 - 6), y)
    ]
    frame = cake(
        [
            (outer, 0, 10, 'Frame', {'top': 0.8, 'foot': 0.8}),
            (hole, -1, 99, None),
            (slots, 5.4, 99, None),
            (offset(pegs, 0.15), 5, 99, None),
        ],
        {'Frame': p.frame},
    )
    rail = cake(
        [
            (rect(11, high, 5), 0, 3, 'Frame', {'foot': 0.8}),
            (center(pegs[::2] if 0 else [c for c in pegs if c[:, 0].mean() > 0]), 3, 7, 'Frame'),
        ],
        {'Frame': p.frame},
    )
    # The rods are flat at the bottom and at the top, so they don't roll and need no supports.
    stick = cake([(rect(p.wide - 9, 4.2, 0.5), 0, 4.2, 'Rods', {'top': 0.8, 'foot': 0.8})], {'Rods': p.rods})
    line = [(3.1, 0), (r * 0.68, 0), (r, bead * 0.36), (r, bead * 0.64), (r * 0.68, bead), (3.1, bead)]
    bead_ = lambda i: lathe(f'Beads {1 + i // 5}', p.one if i < 5 else p.two, line, 36)
    flat = frame + moved(row([rail, rail], 6), p.wide / 2 + 22)
    flat += [b for i in range(p.rows) for b in moved(stick, 0, high / 2 + 8 + i * 8)]
    # As many beads as possible print inside the frame. The others print next to it.
    across, up = int((p.wide - 23) // 15.8), int((high - 23) // 15.8)
    for i in range(10 * p.rows):
        x, y = i % across, i // across
        y = (y - (up - 1) / 2) * 15.8 if y < up else high / 2 + 12 + p.rows * 8 + (y - up) * 16
        flat.append(bead_(i % 10).moved((x - (across - 1) / 2) * 15.8, y))
    show = list(frame)
    for j, y in enumerate(ys):
        show += moved(stick, 0, y, 5.5)
        moved_ = (j * 3 + 4) % 9 + 1
        for i in range(10):
            x = (
                -p.wide / 2 + 12 + i * (bead + 0.2)
                if i < moved_
                else p.wide / 2 - 12 - (10 - i) * (bead + 0.2)
            )
            show.append(bead_(i).turned('y', 90).moved(x, y, 7.6))
    show += [b for s in (-1, 1) for b in moved(turned(rail, 'y', 180), s * (p.wide / 2 - 6), 0, 13)]
    return flat, moved(turned(show, 'x', 84), 0, 0, high / 2)


@part(
    id='tangram',
    nested=True,
    name='Tangram',
    cat='learning',
    sub='Shapes and puzzles',
    blurb='The classic for the classroom: seven pieces that fill one square, for angles, halves and quarters.',
    note='Not for children under 3: small pieces.',
    settings=[
        number('wide', 'Size', 100, 70, 150, 5, 'mm'),
        number('thick', 'Thickness', 6, 4, 10, 1, 'mm'),
        color('one', 'First color', RED),
        color('two', 'Second color', MUSTARD),
        color('three', 'Third color', TEAL),
        color('tray', 'Tray', WOOD),
    ],
    look={'tilt': 54, 'turn': 14},
)
def tangram(p):
    u = p.wide / 4
    tris = (
        [(0, 0), (4, 0), (2, 2)],
        [(0, 0), (2, 2), (0, 4)],
        [(4, 4), (2, 4), (4, 2)],
        [(4, 0), (4, 2), (3, 1)],
        [(2, 2), (3, 1), (4, 2), (3, 3)],
        [(0, 4), (2, 4), (3, 3), (1, 3)],
        [(1, 3), (2, 2), (3, 3)],
    )
    tints = (p.one, p.three, p.two, p.one, p.three, p.one, p.two)
    pieces = []
    for i, (t, tint) in enumerate(zip(tris, tints)):
        region = soften(
            offset(polygon([((x - 2) * u, (y - 2) * u) for x, y in t]), -0.25, sharp=True), 0.8, 0
        )
        pieces += cake(
            [(region, 0, p.thick, f'Piece {i + 1}', {'top': 0.8, 'foot': 0.3})], {f'Piece {i + 1}': tint}
        )
    box_ = rect(p.wide + 12, p.wide + 12, 5)
    notch = move(circle(9), 0, -p.wide / 2 - 4)
    tray = cake(
        [
            (box_, 0, p.thick + 1, 'Tray', {'top': 1, 'foot': 0.4}),
            (union(rect(p.wide + 0.8, p.wide + 0.8), notch), 2, 99, None),
        ],
        {'Tray': p.tray},
    )
    away = p.wide + 16
    lifted = moved(pieces[:2] + pieces[3:], 0, 0, 2.1) + moved(
        turned([pieces[2]], 'z', 24), u * 3.1, u * -0.3, 0
    )
    return moved(pieces, away) + tray, tray + lifted


PENTOMINOES = 'NZZPPPWUUU NNZPPWWUXU VNZZWWFXXX VNYYYYFFXT VVVLYFFTTT LLLLIIIIIT'.split()


@part(
    id='pentominoes', nested=True, name='Pentominoes', cat='learning', sub='Shapes and puzzles',
    blurb='Twelve shapes of five squares fill the tray in 2,339 ways. Finding one takes an evening.',
    note='Not for children under 3: small pieces.',
    settings=[
        number('unit', 'Size of a square', 14, 10, 20, 1, 'mm'),
        number('thick', 'Thickness', 6, 4, 12, 1, 'mm'),
        color('one', 'First color', RED),
        color('two', 'Second color', MUSTARD),
        color('three', 'Third color', TEAL),
        color('four', 'Fourth color', CREAM),
        color('tray', 'Tray', BROWN),
    ],
    look={'tilt': 54, 'turn': 14},
)  # fmt: skip
def pentominoes(p):
    u, colors = (
        p.unit,
        dict(
            zip(
                'NUFLZXVTPYWI',
                (p.one, p.one, p.one, p.two, p.two, p.four, p.three, p.three, p.three, p.four, p.two, p.one),
            )
        ),
    )
    pieces = []
    for letter, tint in colors.items():
        cells = [
            move(rect(u + 0.02, u + 0.02), (x - 4.5) * u, (2.5 - y) * u)
            for y, line in enumerate(PENTOMINOES)
            for x, c in enumerate(line)
            if c == letter
        ]
        pieces += cake(
            [
                (
                    soften(offset(union(*cells), -0.25, sharp=True), 1, 0.4),
                    0,
                    p.thick,
                    f'Piece {letter}',
                    {'top': 0.8, 'foot': 0.3},
                )
            ],
            {f'Piece {letter}': tint},
        )
    tray = cake(
        [
            (rect(10 * u + 13, 6 * u + 13, 5), 0, p.thick + 1, 'Tray', {'top': 1, 'foot': 0.4}),
            (rect(10 * u + 0.8, 6 * u + 0.8), 2, 99, None),
        ],
        {'Tray': p.tray},
    )
    out = pieces.pop()
    show = tray + moved(pieces, 0, 0, 2.1) + [out.turned('z', 12).moved(-u, -u * 2.4, 0)]
    return moved(pieces + [out], 0, 6 * u + 17) + tray, show


@part(
    id='shape_sorter',
    name='Shape sorter',
    cat='learning',
    sub='Shapes and puzzles',
    blurb='A box with six openings and the blocks that fit them. Small hands learn to turn, try and let go.',
    note='Blocks are over 32 mm for safety. For children from 1 year on keep the size at 100 % or more and check for loose bits.',
    settings=[
        number('scale', 'Size', 100, 95, 110, 5, '%'),
        number('play', 'Play around the blocks', 1.2, 0.6, 2, 0.2, 'mm', hint='More makes it easier.'),
        color('box', 'Box', TEAL),
        color('lid', 'Lid', CREAM),
        color('one', 'First blocks', RED),
        color('two', 'Second blocks', MUSTARD),
    ],
    look={'tilt': 34, 'turn': 22},
    fits='Lid, Block 2, Block 4',
)
def shape_sorter(p):
    k = p.scale / 100
    # No piece fits through the opening of another, however it is turned. On its side, each piece is too long
    # for all of them.
    kinds = [
        soften(star(5, 24.5, 12.5), 2, 0),
        rect(32.4, 32.4, 2),
        soften(ngon(3, 26.5), 2, 0),
        shape('heart', 41),
        circle(19),
        soften(union(rect(42, 15), rect(15, 42)), 2, 0),
    ]
    high = 39 * k
    kinds = [center([a * k for a in r]) for r in kinds]
    places = [((i % 3 - 1) * 47 * k, (0.5 - i // 3) * 47 * k) for i in range(6)]
    body, deep = rect(154 * k, 106 * k, 14 * k), 62 * k
    box_ = cake([(body, 0, deep, 'Box', {'foot': 1.5}), (offset(body, -3), 2.4, 99, None)], {'Box': p.box})
    holes = [q for r, at in zip(kinds, places) for q in move(offset(r, p.play), *at)]
    lid = cake(
        [
            (offset(body, 2.8), 0, 9, 'Lid', {'top': 0, 'foot': 1}),
            (offset(body, 0.35), 3, 99, None),
            (holes, -1, 99, None),
        ],
        {'Lid': p.lid},
    )
    blocks = [
        cake(
            [(r, 0, high, f'Block {i + 1}', {'top': 1.5, 'foot': 0.6})],
            {f'Block {i + 1}': p.one if i % 2 else p.two},
        )
        for i, r in enumerate(kinds)
    ]
    shut = moved(turned(lid, 'x', 180), 0, 0, deep + 3)
    lying = [
        b for i, one in enumerate(blocks) for b in moved(one, (104 + 44 * (i % 2)) * k, (1 + i // 2 * 44) * k)
    ]
    away = 110 * k + 6
    some = moved(blocks[0], -47 * k, -80 * k) + moved(blocks[4], 30 * k, -84 * k)
    for i, z in ((1, -22), (3, -12)):
        some += moved(turned(blocks[i], 'z', 180), places[i][0], -places[i][1], deep + z * k)
    return box_ + moved(lid, 0, away) + lying, box_ + shut + some
