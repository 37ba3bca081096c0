"""Letters, clocks, maps and planets for children."""

import unicodedata

import numpy as np
from kit.cake import cake, dome
from kit.colors import BLUSH, BROWN, CREAM, GREEN, GREY, LILAC, MOSS, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.outline import circle, contour, ngon, polygon, rect, stroke
from kit.outlines.world import CONTINENTS, ISLANDS, land
from kit.place import moved, turned
from kit.solid import ball, lathe, loft
from kit.text import singly, text
from kit.work import box, center, diff, inter, move, offset, size, soften, spin, tied, union
from wire import Refused

from .registry import part
from .settings import check, color, number, select
from .settings import text as words

BRAILLE = dict(
    zip(
        'abcdefghijklmnopqrstuvwxyz',
        '1 12 14 145 15 124 1245 125 24 245 13 123 134 1345 135 1234 12345 1235 234 2345 136 1236 2456 1346 13456 1356'.split(),
    )
)
SPELLED = str.maketrans(
    {'ß': 'ss', 'æ': 'ae', 'œ': 'oe', 'ø': 'o', 'ł': 'l', 'đ': 'd', 'ı': 'i', 'þ': 'th', 'ð': 'd'}
)
RAINBOW = (RED, MUSTARD, MOSS, TEAL, LILAC, BLUSH)


@part(
    id='continent_puzzle', name='Continent puzzle', cat='learning', sub='Shapes and puzzles',
    blurb='Seven continents to lift by their knobs and put back where they belong.',
    note='Not for children under 3: the knobs are small.',
    settings=[
        number('wide', 'Width', 230, 180, 250, 5, 'mm'),
        number('play', 'Play around the pieces', 0.5, 0.3, 1.2, 0.1, 'mm'),
        color('sea', 'Sea', TEAL),
        color('islands', 'Islands and knobs', CREAM),
        color('one', 'Americas', RED),
        color('two', 'Africa and Australia', MUSTARD),
        color('three', 'Europe and Antarctica', LILAC),
        color('four', 'Asia', MOSS),
    ],
    look={'tilt': 56, 'turn': 8},
)  # fmt: skip
def continent_puzzle(p):
    s = (p.wide - 14) / 352
    tints = dict(zip(CONTINENTS, (p.one, p.one, p.two, p.three, p.four, p.two, p.three)))
    high = 186 * s + 12
    shift = lambda r: move(r, -6 * s, 3 * s)
    holes, pieces = [], []
    for name, tint in tints.items():
        whole = shift(soften(land(name, s), 0.9, 0.6))
        holes += whole
        # Put the knob of each puzzle piece where the land is widest.
        inner = whole
        while len(offset(inner, -0.8)):
            inner = offset(inner, -0.8)
        x0, y0, x1, y1 = box([inner[0]])
        at = ((x0 + x1) / 2, (y0 + y1) / 2)
        one = cake([(offset(whole, -p.play / 2), 0, 5, name, {'top': 0.7})], {name: tint})
        knob = lathe(
            'Knobs', p.islands, [(0, 0), (2.6, 0), (2.2, 2.4), (3.6, 5), (3.4, 6.6), (0, 7.2)], 32
        ).moved(*at, 4.8)
        pieces += [*one, knob]
    holes = union(*[offset([h], 0.001) for h in holes])
    spare = [r for name in ISLANDS for r in diff(shift(land(name, s)), offset(holes, 1))]
    board = cake(
        [
            (rect(p.wide, high, 7), 0, 6, 'Sea', {'top': 1, 'foot': 0.4}),
            (holes, 2, 99, None),
            (spare, 5, 6.8, 'Islands'),
        ],
        {'Sea': p.sea, 'Islands': p.islands},
    )
    lifted = moved(pieces, 0, 0, 2.1)
    return board + moved(pieces, 0, high + 6), board + lifted


def spelled(words):
    """Returns one braille letter per tile. In English braille, accented letters are written without accents.
    An unknown character raises an error, so that no letter is silently left out."""
    plain = unicodedata.normalize('NFKD', words.lower().translate(SPELLED))
    letters = [c for c in plain if not c.isspace() and not unicodedata.combining(c)]
    strange = [c for c in dict.fromkeys(letters) if c not in BRAILLE]
    if strange:
        raise Refused(f'These tiles have the letters from A to Z only. Take out {" ".join(strange)}')
    return letters


@part(
    id='braille_letter_tiles',
    name='Braille letter tiles',
    cat='learning',
    sub='Reading and science',
    blurb='Each tile has a letter to see and its braille dots to feel. Lay words with them or learn the alphabet by touch.',
    note='The notched corner is always at the top right. Print with 0.15 mm layers for smooth dots. Small parts: not for children under 3.',
    settings=[
        words('letters', 'Letters', 'abcdefghijklmnopqrstuvwxyz', 40, needed=True),
        number('high', 'Tile height', 38, 30, 60, 1, 'mm'),
        select('dots', 'Dots', 'big', {'big': 'Large, for learning', 'real': 'As in a book'}),
        color('tile', 'Tiles', NIGHT),
        color('letter', 'Letters', CREAM),
        color('dot', 'Dots', MUSTARD),
    ],
    look={'tilt': 56, 'turn': 12},
)
def braille_letter_tiles(p):
    w, h = p.high * 0.72, p.high
    letters = spelled(p.letters)
    gap, r = (5.2, 1.7) if p.dots == 'big' else (2.5, 0.8)
    across = min(len(letters), int(226 / (w + 3)))
    out, corner = [], polygon([(w / 2 - 5, h / 2 + 1), (w / 2 + 1, h / 2 + 1), (w / 2 + 1, h / 2 - 5)])
    plate = diff(rect(w, h, 2.5), corner)
    seen = {}
    for i, c in enumerate(letters):
        if c not in seen:
            spots = [
                move(circle(r, 16), ((int(d) > 3) - 0.5) * gap, -h * 0.24 + (1 - (int(d) - 1) % 3) * gap)
                for d in BRAILLE[c]
            ]
            sign = move(text(c.upper(), h * 0.36, 'montserrat', fit=(w * 0.7, h * 0.4)), 0, h * 0.22)
            seen[c] = cake(
                [
                    (plate, 0, 3, 'Tiles', {'top': 0.6, 'foot': 0.3}),
                    (sign, 3, 3.8, 'Letters'),
                    ([q for s in spots for q in s], 3, 3.2, 'Dots', {'lift': dome(r * 0.9), 'grid': 0.4}),
                ],
                {'Tiles': p.tile, 'Letters': p.letter, 'Dots': p.dot},
            )
        out += moved(seen[c], (i % across - (across - 1) / 2) * (w + 3), -(i // across) * (h + 3))
    return out


@part(
    id='letter_tracing_board',
    name='Letter tracing board',
    cat='learning',
    sub='Reading and science',
    blurb='Letters sunk into the board: follow them with a finger or the little pen until the hand knows the way.',
    settings=[
        words('letters', 'Letters', 'ABCabc123', 24, needed=True),
        number('wide', 'Width', 180, 120, 230, 5, 'mm'),
        number('deep', 'Groove depth', 2.4, 1.4, 4, 0.2, 'mm'),
        color('board', 'Board', TEAL),
        color('groove', 'Grooves', MUSTARD),
        color('pen', 'Pen', RED),
    ],
    look={'tilt': 56, 'turn': 12},
)
def letter_tracing_board(p):
    letters = [c for c in singly(p.letters) if not c.isspace()]
    across = 3 if len(letters) < 13 else 5
    across = min(across, len(letters))
    cell = (p.wide - 12) / across
    rows = -(-len(letters) // across)
    grooves = []
    for i, c in enumerate(letters):
        grooves += move(
            text(c, cell * 0.62, 'montserrat', fit=(cell * 0.8, cell * 0.8)),
            (i % across - (across - 1) / 2) * cell,
            ((rows - 1) / 2 - i // across) * cell,
        )
    high = rows * cell + 12
    z = 2 + p.deep
    bed = move(rect(p.wide - 30, 12, 6), 0, -high / 2 - 5)
    plate = move(rect(p.wide, high + 18, 9), 0, -9)
    board = cake(
        [
            (plate, 0, z, 'Board', {'top': 0.6, 'foot': 0.4}),
            (grooves, 0.8, 2, 'Grooves'),
            (grooves, 2, 99, None),
            (bed, 2, 99, None),
        ],
        {'Board': p.board, 'Grooves': p.groove},
    )
    # The lower side of the pen is flat, so that it prints lying down.
    eight = spin(circle(1, 8), 22.5)[0] + (0, np.cos(np.pi / 8))
    line = ((-42, 4), (-40, 4.6), (18, 4.8), (42, 1.7), (43, 1))
    pen = loft('Pen', p.pen, [np.column_stack([np.full(8, x), eight * r]) for x, r in line])
    return board + [pen.moved(0, -high / 2 - 30)], board + [pen.moved(0, -high / 2 - 5, 2)]


@part(
    id='kid_name_puzzle',
    name='Name puzzle',
    cat='learning',
    sub='Shapes and puzzles',
    blurb="A child's own name in big letters that lift out and go back in. Learned before kindergarten.",
    note='Not for children under 3: narrow letters and those of long names are small enough to swallow.',
    settings=[
        words('name', 'Name', 'Emma', 10, placeholder='e.g. Emma'),
        number(
            'high',
            'Letter height',
            44,
            34,
            70,
            1,
            'mm',
            hint='Long names get smaller, so that the board fits the printer.',
        ),
        select(
            'charm',
            'Picture',
            'heart',
            {'heart': 'Heart', 'star': 'Star', 'bear': 'Bear', 'car': 'Car', 'none': 'None'},
        ),
        color('board', 'Board', WOOD),
        color('one', 'First letter', RED),
        color('two', 'Second letter', TEAL),
        color('three', 'Third letter', MUSTARD),
    ],
    look={'tilt': 46, 'turn': 12},
)
def kid_name_puzzle(p):
    from kit.outlines import shape

    signs = [text(c, p.high, 'luckiest-guy', thick=0.6) for c in singly(p.name.upper()) if not c.isspace()]
    signs = [tied(s, 5) for s in signs if s]
    if p.charm != 'none' or not signs:
        signs.append(shape(p.charm if p.charm != 'none' else 'star', p.high * 1.1, p.high))
    x, pieces, letters = 0, [], []
    for i, s in enumerate(signs):
        s = center(soften(s, 0.6, 0.3))
        wide = size(s)[0]
        name = f'Letter {i + 1}'
        s = move(s, x + wide / 2)
        pieces.append(
            cake([(s, 0, 12, name, {'top': 1, 'foot': 0.4})], {name: (p.one, p.two, p.three)[i % 3]})
        )
        letters += s
        x += wide + 7
    # A letter with several accents, such as "Ộ", is much higher than the others and must still fit on the
    # board.
    high = max(p.high, size(letters)[1] - 10)
    # Boards are at most 216 mm wide, and as deep together with the letters that print behind them. Most print
    # beds measure 220 mm.
    k = min(1, 201 / x, 86 / high)
    pieces, x, high = [[b.scaled(k, k, 1) for b in one] for one in pieces], x * k, high * k
    # Round the holes, so that no hair-thin posts are left inside letters such as A.
    holes = soften(offset([loop * k for loop in letters], 0.6), 0, 1.2)
    mid = -(x - 7) / 2
    board = cake(
        [
            (rect(x + 15, high + 24, 10), 0, 7, 'Board', {'top': 1.4, 'foot': 0.5}),
            (move(holes, mid), 2, 99, None),
        ],
        {'Board': p.board},
    )
    all_ = [b for one in pieces for b in moved(one, mid)]
    show = (
        board
        + moved(all_[:-1], 0, 0, 2.1)
        + moved(turned(all_[-1:], 'z', -14, (-mid, 0, 0)), 0, -high * 0.98, 0)
    )
    return board + moved(all_, 0, high + 26), show


@part(
    id='teaching_clock', name='Teaching clock', cat='learning', sub='Math',
    blurb='Big hands to turn: the short one has the color of its hours, the long one reaches out to the minutes.',
    note='Put a drop of glue on the end of the pin; the hands turn around it. Small parts: not for children under 3.',
    settings=[
        number('wide', 'Width', 160, 120, 220, 5, 'mm'),
        select('minutes', 'Outer ring', 'five', {'five': 'Minutes in fives', 'dots': 'Only dots'}),
        color('face', 'Face', CREAM),
        color('rim', 'Rim', TEAL),
        color('hour', 'Hours', RED),
        color('minute', 'Minutes', NIGHT),
    ],
    look={'tilt': 62, 'turn': -8},
)  # fmt: skip
def teaching_clock(p):
    k = p.wide / 160
    at = lambda far, i: (far * k * np.sin(np.radians(30 * i)), far * k * np.cos(np.radians(30 * i)))
    hours = [
        r for i in range(1, 13) for r in move(text(str(i), 13 * k, 'luckiest-guy', thick=0.2), *at(49, i))
    ]
    minutes = [
        r
        for i in range(1, 13)
        for r in move(
            text(f'{i * 5 % 60:02}', 5.6 * k, 'montserrat', thick=0.35)
            if p.minutes == 'five'
            else circle(2.4 * k),
            *at(70, i),
        )
    ]
    r = 80 * k
    feet = [q for s in (-1, 1) for q in move(circle(13 * k), s * 46 * k, -70 * k)]
    face = cake(
        [
            (union(circle(r), feet), 0, 4, 'Rim', {'top': 1, 'foot': 0.4}),
            (circle(61 * k), 3, 4.4, 'Face'),
            (minutes, 4, 4.8, 'Face'),
            (hours, 4.4, 5.2, 'Hours'),
            (circle(6), 4.4, 12.2, 'Rim'),
            (circle(2.6), 1.2, 99, None),
        ],
        {'Rim': p.rim, 'Face': p.face, 'Hours': p.hour},
    )

    def hand(long, wide, name, tint):
        shape_ = union(
            circle(10.5),
            stroke([(0, 0), (0, long * 0.72)], [wide, wide * 0.8]),
            polygon([(-wide, long * 0.7), (0, long), (wide, long * 0.7)]),
        )
        return cake(
            [(soften(shape_, 0.8, 2), 0, 2.6, name, {'top': 0.6, 'foot': 0.3}), (circle(6.35), -1, 99, None)],
            {name: tint},
        )

    short, long = hand(38 * k, 9 * k, 'Hour hand', p.hour), hand(60 * k, 6.5 * k, 'Minute hand', p.minute)
    cap = cake([(circle(9), 0, 2.6, 'Rim', {'foot': 0.8}), (circle(2.45), 2.6, 8.4, 'Rim')], {'Rim': p.rim})
    show = (
        face
        + moved(turned(short, 'z', 60 - 5), 0, 0, 5.8)
        + moved(turned(long, 'z', -60), 0, 0, 8.8)
        + moved(turned(cap, 'x', 180), 0, 0, 14.6)
    )
    return face + moved(short, r + 16, -30 * k) + moved(long, r + 42, -30 * k) + moved(
        cap, r + 16, -60 * k
    ), show


# Name, radius, distance from the sun, angle on the orbit in degrees, color
PLANETS = (
    ('Mercury', 4.6, 27, 200, '#a59a8c'),
    ('Venus', 6.4, 36, 318, '#e6b96a'),
    ('Earth', 7, 46, 96, '#2f74b5'),
    ('Mars', 5.4, 57, 236, '#c9542f'),
    ('Jupiter', 14, 70, 18, '#d9a679'),
    ('Saturn', 11, 82, 152, '#e2c27e'),
    ('Uranus', 9, 90, 284, '#8fd0d0'),
    ('Neptune', 8, 100, 58, '#3450a8'),
)


@part(
    id='solar_system_set',
    name='Solar system set',
    cat='learning',
    sub='Reading and science',
    blurb='Eight planets around the sun. Each has its dimple on its own orbit, so a child can put them back in order.',
    note='Not to scale: beside a sun of this size the earth would be a grain. Not for children under 3.',
    settings=[
        number('wide', 'Width', 210, 170, 250, 5, 'mm'),
        check('names', 'Names', True),
        color('base', 'Sky', NIGHT),
        color('sun', 'Sun', MUSTARD),
        color('ink', 'Orbits and names', CREAM),
    ],
    look={'tilt': 42, 'turn': 0},
)
def solar_system_set(p):
    k = p.wide / 220
    flat, show, dips, names, orbits, x = [], [], [], [], [], -105 * k
    for name, r, far, angle, tint in PLANETS:
        r, far = r * k * 1.25, far * k
        at = (far * np.cos(np.radians(angle)), far * np.sin(np.radians(angle)))
        # Cut off the lower part of the ball, which would need supports.
        low = 0.82 * r
        circle_ = lambda a, b, grow, n=8: [
            (r * np.cos(t) + grow, r * np.sin(t) + low) for t in np.linspace(np.arcsin(a), np.arcsin(b), n)
        ]
        one = [lathe(name, tint, [(0, 0), *circle_(-0.82, 1, 0, 24)[:-1], (0, r + low)], 56)]
        if name == 'Jupiter':
            one += [
                lathe('Bands', '#a8643f', circle_(z, z + 0.16, 0.35) + circle_(z + 0.16, z, -0.8), 56)
                for z in (-0.45, -0.05, 0.34)
            ]
            one.append(
                ball(
                    'Spot', '#c9542f', (r * 0.34, -r * 0.9, low - r * 0.18), (r * 0.2, r * 0.09, r * 0.12), 20
                )
            )
        if name == 'Earth':
            one += [
                ball('Land', '#6a9a4c', (r * a, -r * 0.6, low + r * b), (r * 0.34, r * 0.44, r * 0.32), 16)
                for a, b in ((-0.4, 0.3), (0.36, 0))
            ]
            one.append(
                ball('Land', '#6a9a4c', (0.1 * r, 0.1 * r, low + r * 0.74), (r * 0.5, r * 0.45, r * 0.3), 16)
            )
        if name == 'Saturn':
            one.append(
                lathe(
                    'Ring',
                    '#b98d54',
                    [(r * 0.9, low - r * 0.5), (r * 1.46, low), (r * 1.46, low + 1.2), (r * 0.9, low + 1.2)],
                    72,
                )
            )
        orbits += diff(circle(far + 0.5), circle(far - 0.5))
        dips += move(circle(r * 0.575 + 0.25), *at)
        names += move(
            text(name, 4.4 * k, 'montserrat', thick=0.2),
            at[0],
            at[1] - r * (1.5 if name == 'Saturn' else 1.05) - 5 * k,
        )
        show += moved(one, *at, 4)
        wide = r * (1.46 if name == 'Saturn' else 1)
        flat += moved(one, x + wide, 126 * k)
        x += 2 * wide + 1.5
    words_ = names if p.names else []
    rays = [
        q
        for i in range(16)
        for q in move(circle(1.3 * k), 19.6 * k * np.cos(i * np.pi / 8), 19.6 * k * np.sin(i * np.pi / 8))
    ]
    lines = diff(orbits, offset(dips, 1), *([offset(words_, 1)] if words_ else []))
    base = cake(
        [
            (circle(p.wide / 2), 0, 5, 'Sky', {'top': 1, 'foot': 0.4}),
            (lines, 5, 5.5, 'Orbits'),
            (words_, 5, 5.8, 'Orbits'),
            (rays, 5, 6, 'Sun'),
            (dips, 4, 99, None),
        ],
        {'Sky': p.base, 'Orbits': p.ink, 'Sun': p.sun},
    )
    a = np.linspace(0, np.pi / 2, 20)
    base.append(
        lathe(
            'Sun',
            p.sun,
            [
                (0, 4.6),
                (16 * k, 4.6),
                *np.column_stack([16 * k * np.cos(a), 5 + 14 * k * np.sin(a)])[:-1],
                (0, 5 + 14 * k),
            ],
            64,
        )
    )
    return base + flat, base + show


def craters(rng, count, reach, wide):
    """Returns a function of (x, y) for the height of a surface with craters. Where craters overlap, only the
    youngest one shows."""
    sizes = np.sort(wide[0] + (wide[1] - wide[0]) * rng.random(count) ** 3.2)[::-1]
    found = []
    for s in sizes:
        far, a = reach * np.sqrt(rng.random(14)), rng.uniform(0, 2 * np.pi, 14)
        spots = np.column_stack([far * np.cos(a), far * np.sin(a)])
        room = [min((np.hypot(*(q - c)) - r for c, r in found), default=0) for q in spots]
        found.append((spots[int(np.argmax(room))], s))

    def f(x, y):
        h = np.zeros_like(x)
        for (cx, cy), s in found:
            u = np.hypot(x - cx, y - cy) / s
            bowl = -0.34 * np.clip(1.12 * (1 - u**2), 0, 0.8) + 0.16 * np.exp(-(((u - 1.02) / 0.17) ** 2))
            peak = 0.2 * np.clip(1 - u / 0.24, 0, 1) if s > 0.6 * wide[1] else 0
            h = h * np.clip((u - 0.8) / 0.4, 0, 1) + 1.7 * s * (bowl + peak)
        return h

    return f


SEAS = (
    (-0.3, 0.44, 0.26, 0.9),
    (-0.58, 0.1, 0.24, 1.7),
    (-0.28, -0.1, 0.2, 1.1),
    (0.16, 0.4, 0.17, 0.95),
    (0.34, 0.14, 0.2, 0.9),
    (0.52, -0.08, 0.14, 1.2),
    (0.7, 0.3, 0.1, 0.8),
)
"""The dark patches visible from Earth: x, y, half width (all as shares of the moon's radius), and height
divided by width"""


@part(
    id='moon_crater_relief',
    name='Moon crater relief',
    cat='learning',
    sub='Reading and science',
    blurb='The moon to touch: raised crater rims, deep bowls and dark seas. Hang it up and light it from the side.',
    note='Hangs on one screw with a head of up to 9 mm.',
    settings=[
        number('wide', 'Width', 150, 90, 220, 5, 'mm'),
        number('count', 'Craters', 70, 20, 110, 5),
        number('depth', 'Relief', 100, 50, 160, 10, '%'),
        color('land', 'Highlands', '#d9d4c8'),
        color('sea', 'Dark seas', '#858a96'),
    ],
    look={'tilt': 64, 'turn': 12},
    thin=0.09,
)
def moon_crater_relief(p):
    r = p.wide / 2
    f = craters(np.random.default_rng(23), p.count, r * 0.9, (r * 0.035, r * 0.17))

    def high(x, y, d):
        far = np.hypot(x, y) / r
        wet = np.max([1 - np.hypot((x / r - cx) / a, (y / r - cy) / a / q) for cx, cy, a, q in SEAS], 0)
        wet = np.clip(wet * 5 + 0.6, 0, 1)
        land = f(x, y) * (1 - 0.72 * wet) - 0.016 * r * wet
        return (
            3
            + r * 0.14 * np.sqrt(np.clip(1 - far**2, 0, 1))
            + land * p.depth / 100 * np.clip((1 - far) * 8, 0, 1)
        )

    seas = union(*[move(circle(a * r, squash=q), x * r, y * r) for x, y, a, q in SEAS])
    return cake(
        [
            (circle(r), 0, 7, 'Highlands', {'lift': high, 'grid': max(0.9, r / 75)}),
            (soften(seas, 0, r * 0.08), 7, 7.5, 'Seas'),
            # A keyhole: the head of the screw goes in at the bottom, then the moon slides down on it.
            (move(circle(4.9), 0, r - 18), -1, 6.4, None),
            (stroke([(0, r - 18), (0, r - 10)], 9.8), 2.4, 6.4, None),
            (stroke([(0, r - 18), (0, r - 10)], 4.8), -1, 2.4, None),
        ],
        {'Highlands': p.land, 'Seas': p.sea},
    )


def hills(seed, wide, high, peaks=1, step=1.6):
    """Returns a grid of heights from 0 to 1 with one or more summits and ridges, the x and y of its lower
    left corner, and its step."""
    rng = np.random.default_rng(seed)
    x, y = np.meshgrid(
        np.arange(-wide / 2, wide / 2 + step, step), np.arange(-high / 2, high / 2 + step, step)
    )
    s = min(wide, high) / 2
    h = np.zeros_like(x)
    for i in range(peaks):
        cx, cy = (0, 0) if peaks == 1 else rng.uniform(-0.8, 0.8, 2) * (wide / 2, high / 2)
        u = np.hypot(x - cx, y - cy) / s * (1 if peaks == 1 else 1.5)
        a = np.arctan2(y - cy, x - cx)
        u = u * (1 + 0.16 * np.cos(3 * a + rng.uniform(0, 6)) + 0.1 * np.cos(5 * a + rng.uniform(0, 6)))
        h = np.maximum(h, (1 - 0.25 * (i % 3)) * np.clip(1.12 - u, 0, 2) ** 1.25)
    for _ in range(7):
        k = rng.normal(size=2) * 5 / s
        h += 0.035 * np.sin(x * k[0] + y * k[1] + rng.uniform(0, 6)) * np.clip(h * 4, 0, 1)
    return h / h.max(), -wide / 2, -high / 2, step


@part(
    id='terraced_topo_mountain', name='Terraced mountain', cat='learning', sub='Reading and science',
    blurb='Every step is a contour line. Look from above and you see the map, from the side the mountain.',
    settings=[
        number('wide', 'Width', 130, 80, 200, 5, 'mm'),
        number('high', 'Height', 60, 30, 100, 5, 'mm'),
        number('steps', 'Steps', 12, 6, 20),
        number('seed', 'Mountain', 3, 1, 20, hint='Each number is another one.'),
        color('low', 'Meadows', GREEN),
        color('middle', 'Woods', MOSS),
        color('rock', 'Rock', BROWN),
        color('snow', 'Snow', CREAM),
    ],
    look={'tilt': 30, 'turn': 20},
)  # fmt: skip
def terraced_topo_mountain(p):
    h, x, y, step = hills(p.seed, p.wide, p.wide)
    each, layers = p.high / p.steps, []
    for i in range(p.steps):
        share = i / p.steps
        region = soften(contour(h, 0.04 + 0.9 * share, x, y, step), 0.8, 0)
        name = ('Meadows', 'Woods', 'Rock', 'Snow')[int(np.searchsorted([0.2, 0.45, 0.76], share, 'right'))]
        layers.append((region, i * each, (i + 1) * each, name, {'top': min(0.6, each / 3)}))
    return cake(layers, {'Meadows': p.low, 'Woods': p.middle, 'Rock': p.rock, 'Snow': p.snow})


@part(
    id='topo_art_with_name', name='Contour map with name', cat='learning', sub='Reading and science',
    blurb='Islands and depths in layers, framed, with the name of a place or a person below.',
    settings=[
        words('name', 'Name', 'Silver Lake', 22),
        number('wide', 'Width', 150, 100, 220, 5, 'mm'),
        number('seed', 'Landscape', 4, 1, 30, hint='Each number is another one.'),
        color('deep', 'Deep water', NIGHT),
        color('water', 'Water', TEAL),
        color('land', 'Land', MOSS),
        color('frame', 'Frame and name', CREAM),
    ],
    look={'tilt': 58, 'turn': 12},
)  # fmt: skip
def topo_art_with_name(p):
    w, h = p.wide, p.wide * 0.76
    grid, x, y, step = hills(p.seed, w, h, 5)
    inside = rect(w - 8, h - 8, 2)
    strip = p.wide * 0.16 if p.name.strip() else 0
    frame = move(rect(w + 4, h + 4 + strip, 4), 0, -strip / 2)
    layers = [
        (frame, 0, 3, 'Frame', {'foot': 0.4}),
        (diff(frame, inside), 3, 10, 'Frame', {'top': 0.8}),
        (inside, 1, 2.4, 'Deep water'),
    ]
    names = ('Deep water', 'Water', 'Water', 'Land', 'Land', 'Frame')
    for i, (level, name) in enumerate(zip((0.0, 0.16, 0.3, 0.44, 0.6, 0.76), names)):
        region = inside if i == 0 else soften(inter(contour(grid, level, x, y, step), inside), 0.7, 0)
        layers.append((region, 2 + i * 1.3, 3.3 + i * 1.3, name, {'top': 0.3} if i else {}))
    word = move(
        text(p.name, strip * 0.55, 'montserrat', fit=(w * 0.86, strip * 0.6), thick=0.2),
        0,
        -h / 2 - strip / 2 + 0.5,
    )
    layers.append((word, 10, 10.8, 'Deep water'))
    return cake(layers, {'Frame': p.frame, 'Deep water': p.deep, 'Water': p.water, 'Land': p.land})


# For each molecule: its formula, its atoms as "symbol,x,y", and the pairs of atoms that are bonded. `=` marks
# a double bond.
MOLECULES = {
    'Water': ('H₂O', 'O,0,3 H,-8,-4 H,8,-4', '01 02'),
    'Carbon dioxide': ('CO₂', 'C,0,0 O,-11,0 O,11,0', '01= 02='),
    'Methane': ('CH₄', 'C,0,0 H,0,10 H,-9.4,-3 H,9.4,-3 H,0,-10', '01 02 03 04'),
    'Ammonia': ('NH₃', 'N,0,2 H,0,12 H,-9,-4 H,9,-4', '01 02 03'),
    'Benzene': (
        'C₆H₆',
        'C,0,7 C,6,3.5 C,6,-3.5 C,0,-7 C,-6,-3.5 C,-6,3.5 H,0,13 H,11.4,6.5 H,11.4,-6.5 H,0,-13 H,-11.4,-6.5 H,-11.4,6.5',
        '01= 12 23= 34 45= 50 06 17 28 39 4a 5b',
    ),
    'Ethanol': (
        'C₂H₆O',
        'C,-6.5,-1 C,2,2.6 O,9.6,-2 H,-6.5,8 H,-13.5,-4 H,-5,-9.6 H,2,11 H,15,3 H,4,-7',
        '01 12 03 04 05 16 27 18',
    ),
}


@part(
    id='molecule_model_plaques',
    name='Molecule model plaques',
    cat='learning',
    sub='Reading and science',
    blurb='Six molecules as balls and sticks on honeycomb tiles, in the colors that chemists use. They fit together on a wall.',
    note='Adhesive dots hold them on the wall. Small parts: not for children under 3.',
    look={'tilt': 58, 'turn': 10},
)
def molecule_model_plaques(p):
    wide, out = 66, []
    tints = {'Carbon': GREY, 'Oxygen': RED, 'Nitrogen': '#4a86e0', 'Hydrogen': CREAM}
    for i, (name, (formula, atoms, bonds)) in enumerate(MOLECULES.items()):
        atoms = [a.split(',') for a in atoms.split()]
        atoms = [(a, float(x) * 1.25, float(y) * 1.1 + 5) for a, x, y in atoms]
        lines = []
        for a, b, *twice in bonds.split():
            line = np.array([atoms[int(a, 16)][1:], atoms[int(b, 16)][1:]])
            way = line[1] - line[0]
            side = np.array([-way[1], way[0]]) / np.hypot(*way)
            lines += [stroke(line + side * s, 1.6) for s in (-1.5, 1.5)] if twice else [stroke(line, 2.4)]
        tile = ngon(6, wide / 2, flat=False)
        label = move(text(name, 5.4, 'montserrat', fit=(wide * 0.62, 6), thick=0.25), 0, -18.5)
        one = cake(
            [
                (soften(tile, 2, 0), 0, 3, 'Tiles', {'top': 0.6, 'foot': 0.3}),
                (union(*lines), 3, 4.6, 'Hydrogen'),
                (label, 3, 3.8, 'Hydrogen'),
            ],
            {'Tiles': NIGHT, 'Hydrogen': CREAM},
        )
        for a, x, y in atoms:
            kind = {'C': 'Carbon', 'O': 'Oxygen', 'N': 'Nitrogen', 'H': 'Hydrogen'}[a]
            r = 3.4 if a == 'H' else 4.6 if len(atoms) > 7 else 6
            one.append(
                lathe(
                    kind,
                    tints[kind],
                    [
                        (0, 0),
                        (r, 0),
                        *[(r * np.cos(t), r * np.sin(t) + 1) for t in np.linspace(0, np.pi / 2, 10)[:-1]],
                        (0, r + 1),
                    ],
                    32,
                ).moved(x, y, 2.6)
            )
        out += moved(
            one,
            (i % 3 - 1 + (0.25 if i < 3 else -0.25)) * (wide * 0.866 + 2),
            (0.5 - i // 3) * (wide * 0.75 + 2),
        )
    return out
