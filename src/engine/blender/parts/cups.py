"""Parts for mugs, glasses and cans. Parts for big tumblers are in cups_tumblers.py."""

import numpy as np
from kit import props
from kit.body import extent
from kit.cake import cake
from kit.colors import BLUSH, BROWN, CREAM, LILAC, MOSS, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.household import c_clip, drink, glass, mug, screw_holes, side, tin
from kit.outline import arc, circle, curve, ngon, polygon, rect, stroke, wave
from kit.outlines import drawing, shape
from kit.place import moved, on_plate, row, stand, stick, turned, wrapped
from kit.solid import ball, lathe, rod, tube
from kit.text import singly, text
from kit.work import both, box, diff, filled, firm, inter, move, offset, rim, size, soften, spin, tied, union

from .registry import part
from .settings import color, font, number, select
from .settings import text as words


def tumbler(foot=36.0, top=46.0, high=175.0, color=LILAC, straw=RED):
    """For pictures: a big insulated cup with a lid and a straw."""
    out = [
        lathe(
            'Tumbler',
            color,
            [
                (0, 0),
                (foot - 1, 0),
                (foot, 1),
                (foot + 1, high * 0.42),
                (top, high * 0.55),
                (top, high - 4),
                (0, high - 4),
            ],
            72,
        ),
        lathe('Steel', props.SILVER, [(0, high - 4), (top, high - 4), (top, high), (0, high)], 72),
        lathe('Cover', CREAM, [(0, high), (top - 2, high), (top - 3, high + 6), (0, high + 6)], 72),
    ]
    return out + ([rod('Straw', straw, (0, 0, high), (8, 0, high + 62), 4)] if straw else [])


@part(
    id='tumbler_wall_shelf',
    name='Tumbler wall shelf',
    cat='cups',
    sub='Coasters and holders',
    blurb='Your tumbler collection on the wall instead of in the way: each cup hangs safely in its own ring.',
    note='Two screws into a stud or good plugs. Up to 3 kg.',
    settings=[
        number('count', 'Tumblers', 2, 1, 2),
        number(
            'wide',
            'Tumbler width',
            78,
            65,
            98,
            1,
            'mm',
            hint='Measured where it shall rest, below its widest place.',
        ),
        color('shelf', 'Shelf', WOOD),
    ],
    look={'tilt': 18, 'turn': 26, 'wall': True},
    fits='Tumbler, Shelf',
)
def tumbler_wall_shelf(p):
    w, r = p.wide, p.wide / 2 + 1
    # A tumbler gets up to 22 mm wider above the ring that holds it. It mustn't touch the wall plate or the
    # next tumbler there.
    step = min(w + 30, 124)
    long = step * p.count + 4
    at = [(i - (p.count - 1) / 2) * step for i in range(p.count)]
    y, deep = -w / 2 - 18, w + 26
    plate = diff(move(rect(long, deep, 14), 0, -deep / 2), *[move(circle(r), x, y) for x in at])
    plate = union(plate, move(rect(long, 8), 0, -4))
    shelf = cake([(plate, 0, 7, 'Shelf', {'top': 2, 'foot': 0.8})], {'Shelf': p.shelf})
    back = diff(move(rect(long, 46, 6), 0, 23), screw_holes((-long / 2 + 14, 32), (long / 2 - 14, 32)))
    back = stand(cake([(back, 0, 6, 'Shelf', {'top': 1})], {'Shelf': p.shelf}))
    out = shelf + back
    for x in [-long / 2 + 3, *[(a + b) / 2 for a, b in zip(at, at[1:])], long / 2 - 3]:
        # Mirror the braces, so that they are in front of the back plate.
        out += [b.scaled(1, -1, 1) for b in side('Shelf', p.shelf, polygon([(0, 5), (34, 5), (0, 40)]), 5, x)]
    cups = [
        b.moved(x, y, -73)
        for x, tint in zip(at, (TEAL, BLUSH, MUSTARD))
        for b in tumbler(w / 2 - 1.5, w / 2 + 10.5, 180, tint, CREAM)
    ]
    return out, out + cups


def hook_spot(letter):
    """Returns the best place to hang a letter from: on one of its strokes, near its middle. In the gap of an
    H or U, the hook would change how the letter reads."""
    firm = offset(letter, -1)
    x0, _, x1, top = box(firm)
    at = np.linspace(x0, x1, 60)[1:-1]
    tops = rim(firm, at, max)
    i = np.nanargmin(np.abs(at - (x0 + x1) / 2) + 4 * (top - tops))
    return at[i], tops[i] + 1


@part(
    id='letter_wine_glass_charms',
    name='Letter wine glass charms',
    cat='cups',
    sub='Cups and glasses',
    blurb="A letter for each guest snaps around the stem, so every glass finds its way back. Write your guests' initials.",
    note='Small parts: not for children under 3.',
    settings=[
        words('letters', 'Letters', 'AJMT', 8, needed=True),
        font(default='roboto-slab', only=('roboto-slab', 'montserrat', 'luckiest-guy', 'lobster')),
        number('stem', 'Stem width', 8, 6, 12, 0.5, 'mm'),
        number('high', 'Letter height', 20, 14, 30, 1, 'mm'),
        color('one', 'First color', RED),
        color('two', 'Second color', TEAL),
        color('three', 'Third color', MUSTARD),
    ],
    look={'tilt': 50, 'turn': 12},
)
def letter_wine_glass_charms(p):
    out, tints = [], (p.one, p.two, p.three)
    r = p.stem / 2 + 0.2
    for i, char in enumerate(singly(p.letters.replace(' ', '').replace(',', ''))):
        letter = tied(text(char, p.high, p.font, thick=0.3) or shape('star', p.high), 3)
        x, y = hook_spot(letter)
        letter = move(letter, -x, -y - r - 6)
        clip = c_clip(r, 2.6, 106)
        out.append(
            cake(
                [
                    (
                        union(letter, soften(union(clip, move(rect(2.8, 7), 0, -r - 4.5)), 0, 0.8)),
                        0,
                        3.4,
                        f'Color {i % 3 + 1}',
                        {'top': 0.8, 'foot': 0.3},
                    )
                ],
                {f'Color {i % 3 + 1}': tints[i % 3]},
            )
        )
    half_ = (len(out) + 1) // 2
    flat = row(out, 5)
    if len(out) > 4:
        above, below = row(out[:half_], 5), row(out[half_:], 5)
        flat = moved(above, 0, 5 + extent(below)[1][1] - extent(above)[0][1]) + below
    wine = lathe(
        'Glass',
        '#dfe6e2',
        [
            (0, 0),
            (33, 0),
            (33, 1.2),
            (5, 3),
            (3.6, 8),
            (3.6, 62),
            (8, 68),
            *curve([(30, 84), (36, 104), (31, 140)], 8).tolist(),
            (29.6, 140),
            *curve([(34.4, 104), (28.6, 85), (0, 71)], 8).tolist(),
        ],
        72,
    )
    red = lathe(
        'Wine', '#8f2436', [(0, 72), *curve([(28.4, 86), (34, 104)], 6).tolist(), (34, 106), (0, 106)], 64
    )
    glasses = [wine, red] + moved(out[0], 0, 0, 24)
    side_ = [
        b.moved(64 + i * 6, -24 + i * 50, 0)
        for i, one in enumerate(out[1:3])
        for b in turned(one, 'z', 14 - 26 * i)
    ]
    return flat, glasses + side_


@part(
    id='name_bottle_stopper',
    name='Name bottle stopper',
    cat='cups',
    sub='Cups and glasses',
    blurb='Keeps the rest of the wine for tomorrow, with your name or a toast standing on the bottle.',
    note='Glue the word into its slot. Wrap the cone with a strip of plastic wrap for a tight seal, or slip on an O-ring.',
    settings=[
        words('name', 'Word', 'Cheers', 10),
        font(default='lobster'),
        number('neck', 'Bottle neck, inside', 18.5, 15, 24, 0.5, 'mm'),
        number('long', 'Word length', 64, 35, 90, 1, 'mm'),
        color('letters', 'Word color', RED),
        color('stopper', 'Stopper', CREAM),
    ],
    look={'tilt': 12, 'turn': -16},
)
def name_bottle_stopper(p):
    word = text(p.name, 26, p.font, fit=(p.long, p.long * 0.5), thick=0.6, fill=True) or shape('heart', 30)
    x0, y0, x1, _ = box(word)
    foot = move(rect(16, 9, 1), 0, y0 - 1)
    sign = cake(
        [
            (
                firm(tied(union(word, foot, move(rect(min(x1 - x0, 44), 3.4, 1.6), 0, y0 + 1.8)), 4)),
                0,
                6.4,
                'Word',
                {'top': 1},
            )
        ],
        {'Word': p.letters},
    )
    r = p.neck / 2
    plug = [
        (0, 5),
        (14.6, 5),
        (14.6, 7),
        (r + 0.1, 8),
        (r + 0.1, 13),
        (r - 0.7, 14),
        (r, 17),
        (r - 0.8, 19),
        (r - 0.2, 22),
        (r - 1.2, 24),
        (r - 1.6, 32),
        (r - 3, 33.4),
        (0, 33.4),
    ]
    # The stopper prints with the slot for the word at the bottom.
    body = cake(
        [(circle(16.4), 0, 6, 'Stopper', {'foot': 0.6, 'top': 1}), (rect(16.4, 6.8), 0, 5, None)],
        {'Stopper': p.stopper},
    )
    body.append(lathe('Stopper', p.stopper, plug, 72))
    standing = stand(sign, 0, 3.2, -(y0 - 5.5) - 5)
    neck = lathe(
        'Bottle',
        '#355c3a',
        [(r + 0.2, -60), (r + 5, -60), (r + 4, -8), (r + 6.4, -7), (r + 6.4, 0), (r + 0.2, 0)],
        64,
    )
    shoulder = lathe('Bottle', '#355c3a', [(0, -110), (38, -110), (38, -92), (r + 5, -58), (0, -58)], 64)
    return row([sign, body], 8), moved(standing, 0, 0, 6) + moved(turned(body, 'x', 180), 0, 0, 6) + [
        neck,
        shoulder,
    ]


@part(
    id='hex_can_cooler_shell',
    name='Hex can cooler',
    cat='cups',
    sub='Sleeves and koozies',
    blurb='A honeycomb shell around your can: air in its cells keeps the drink cold and your hand dry.',
    settings=[
        select(
            'can',
            'Can',
            'standard',
            {'standard': 'Standard 12 oz', 'slim': 'Slim 12 oz', 'bottle': 'Beer bottle 12 oz'},
        ),
        number('cell', 'Honeycomb size', 15, 10, 24, 1, 'mm'),
        words('name', 'Name', '', 10, placeholder='e.g. Dad'),
        color('shell', 'Shell', NIGHT),
        color('comb', 'Honeycomb', MUSTARD),
    ],
    look={'tilt': 20, 'turn': 10},
)
def hex_can_cooler_shell(p):
    r, high = {'standard': (33.5, 100), 'slim': (29.2, 125), 'bottle': (31.4, 110)}[p.can]
    inner = lathe(
        'Shell',
        p.shell,
        [(0, 0), (r + 1.4, 0), (r + 2.2, 0.8), (r + 2.2, high), (r + 0.4, high), (r + 0.4, 3), (0, 3)],
        120,
    )
    mean = r + 2
    long = 2 * np.pi * mean
    n = round(long / p.cell)
    step = long / n
    up = step * np.sqrt(3) / 2
    cells = [
        move(ngon(6, step * 0.49, False), (i + (j % 2) / 2) * step - long / 2, (j + 0.5) * up + 3)
        for j in range(int((high - 6) / up))
        for i in range(n)
    ]
    top = (int((high - 6) / up) + 0.15) * up + 3
    band = move(rect(long, top + 1), 0, (top - 1) / 2)
    # Raised rims around the honeycomb cells. A cell may cross the seam of the wall.
    comb = wrapped(
        [
            (band, 0, 2.6, 'Honeycomb', {}),
            *[
                (c, -1, 9, None)
                for c in (
                    union(
                        *cells,
                        *[move(c, long) for c in cells[::1] if box(c)[0] < -long / 2],
                        *[move(c, -long) for c in cells if box(c)[2] > long / 2],
                    ),
                )
            ],
        ],
        {'Honeycomb': p.comb},
        mean,
        1,
    )
    out = [inner, *comb]
    if p.name.strip():
        word = text(p.name, 18, 'luckiest-guy', fit=(r * 1.5, 20))
        plate = soften(filled(offset(word, 3.4)), 0, 4)
        out += stick(
            cake(
                [(plate, 0, 3.4, 'Shell', {'top': 0.6}), (word, 3.4, 4.4, 'Honeycomb')],
                {'Shell': p.shell, 'Honeycomb': p.comb},
            ),
            mean,
            high * 0.52,
        )
    return out, out + moved(tin(RED, r - 0.4, 122 if p.can == 'standard' else high + 28), 0, 0, 3)


@part(
    id='wall_mug_peg_rack',
    name='Wall mug rack',
    cat='cups',
    sub='Mugs',
    blurb='Two favorite mugs hang on soft round pegs beside the coffee machine, with a word of your own above them.',
    note='Two screws into the wall. Up to 1 kg a peg. Print another one for more mugs.',
    settings=[
        words('text', 'Words', 'but first, coffee', 24),
        number('count', 'Pegs', 2, 1, 2),
        number('apart', 'Space for a mug', 110, 90, 120, 2, 'mm', hint='Your highest mug and a little more.'),
        color('board', 'Board', CREAM),
        color('ink', 'Words and pegs', BROWN),
    ],
    look={'tilt': 14, 'turn': 24, 'wall': True},
)
def wall_mug_peg_rack(p):
    long = p.apart * p.count
    board = diff(rect(long, 74, 14), screw_holes((-long / 2 + 12, 0), (long / 2 - 12, 0)))
    word = move(text(p.text, 17, 'pacifico', fit=(long - 46, 24), thick=0.2), 0, 16)
    xs = [(i - (p.count - 1) / 2) * p.apart for i in range(p.count)]
    flat = cake(
        [(board, 0, 6, 'Board', {'top': 1.4, 'foot': 0.4}), (word, 6, 7.4, 'Pegs', {'top': 0.3})],
        {'Board': p.board, 'Pegs': p.ink},
    )
    for x in xs:
        path = curve([(x, -24, 3), (x, -23.4, 12), (x, -18, 34), (x, -8, 48)], 8)
        flat += [tube('Pegs', p.ink, path, [8, 6, 5.4], 24, ends='flat'), ball('Pegs', p.ink, path[-1], 7)]
    up = stand(flat)
    mugs = []
    for x, tint in zip(xs, (TEAL, MUSTARD, BLUSH, MOSS)):
        mugs += [b.turned('y', -90).moved(x + 45, -35, -68.5) for b in mug(tint, 36, 86, None)]
    return flat, up + mugs


@part(
    id='monogram_coaster_set',
    name='Monogram coaster set',
    cat='cups',
    sub='Coasters and holders',
    blurb='Coasters with your initial in a wreath, and a little stand that keeps them together.',
    settings=[
        words('letter', 'Initial', 'B', 3),
        font(default='roboto-slab'),
        number('wide', 'Coaster width', 92, 80, 110, 1, 'mm'),
        number('count', 'Coasters', 3, 1, 4),
        select(
            'shape',
            'Shape',
            'round',
            {'round': 'Round', 'square': 'Square', 'hex': 'Hexagon', 'wave': 'Scalloped'},
        ),
        color('one', 'Coasters', TEAL),
        color('ink', 'Initial', CREAM),
        color('stand', 'Stand', WOOD),
    ],
    look={'tilt': 32, 'turn': 16},
)
def monogram_coaster_set(p):
    w = p.wide
    outline_ = {
        'round': circle(w / 2),
        'square': rect(w, w, 12),
        'hex': soften(ngon(6, w * 0.56), 5),
        'wave': wave(w / 2 - 2, 16, 4),
    }[p.shape]
    letter = text(p.letter, w * 0.34, p.font, fit=(w * 0.42, w * 0.36)) or shape('heart', w * 0.36)
    leaf = [
        spin(
            move(spin(shape('drop', 99, w * 0.1), -38 if i % 2 else 38), (w * 0.335 if i % 2 else w * 0.29)),
            -76 + i * 8.6,
        )
        for i in range(20)
    ]
    wreath = both(union(*leaf, stroke(arc(w * 0.312, -88, 88, 30), 1.1)))
    one = cake(
        [
            (outline_, 0, 4, 'Coasters', {'top': 0.8, 'foot': 0.4}),
            (offset(outline_, -2.6), 3, 9, None),
            (union(wreath, letter), 3, 4, 'Initial'),
        ],
        {'Coasters': p.one, 'Initial': p.ink},
    )
    r = w / 2 + 1.6
    base = union(circle(r + 3.4))
    walls = (
        inter(
            diff(circle(r + 3.4), circle(r)),
            union(*[spin(move(rect(w, 22), w / 2), a) for a in (30, 150, 270)]),
        )
        if p.shape in ('round', 'wave')
        else []
    )
    if not walls:
        r = offset(outline_, 1.2)
        base = offset(outline_, 4.4)
        walls = diff(
            inter(diff(base, r), union(*[spin(move(rect(w * 1.4, 22), w * 0.7), a) for a in (30, 150, 270)])),
            [],
        )
    holder = cake(
        [(base, 0, 3, 'Stand', {'foot': 0.4}), (walls, 3, 27, 'Stand', {'top': 1.2})], {'Stand': p.stand}
    )
    stack = holder + [b for i in range(p.count) for b in moved(one, 0, 0, 3 + i * 4.2)]
    leaning = moved(turned(turned(one, 'x', 0), 'z', -12), w * 0.94, -w * 0.42)
    step = size(outline_)[0] + 6
    spots = [(0, 0), (step, 0), (0, -step), (step, -step)][: p.count]
    flat = [b for x, y in spots for b in moved(one, x, y)] + moved(
        holder, step + 5, -5 - step * (1 if p.count < 4 else 2)
    )
    return flat, stack + leaning + moved([b.scaled(0.86) for b in mug(RED)], w * 0.94, -w * 0.42, 4)


@part(
    id='rim_clip_drink_markers',
    name='Rim clip drink markers',
    cat='cups',
    sub='Cups and glasses',
    blurb='Six little characters clip onto the rim of a glass, so that everybody knows theirs. Fun for parties and kids.',
    note='Small parts: not for children under 3. Print with supports below the clips.',
    settings=[
        select('set', 'Set', 'garden', {'garden': 'Garden', 'animals': 'Animals', 'party': 'Party'}),
        number('rim', 'Glass thickness', 2.4, 1, 5, 0.2, 'mm'),
        number('size', 'Size', 26, 22, 38, 1, 'mm'),
        color('one', 'First color', RED),
        color('two', 'Second color', MUSTARD),
        color('three', 'Third color', TEAL),
        color('lines', 'Details', CREAM),
    ],
    look={'tilt': 22, 'turn': 14},
)
def rim_clip_drink_markers(p):
    kinds = {
        'garden': ['strawberry', 'butterfly', 'bee', 'daisy', 'snail', 'mushroom'],
        'animals': ['cat', 'fox', 'frog', 'bunny', 'bear', 'owl'],
        'party': ['crown', 'star', 'cupcake', 'guitar', 'diamond', 'unicorn'],
    }[p.set]
    parts, rims = [], []
    for i, kind in enumerate(kinds):
        region, lines = drawing(kind, p.size)
        name, tint = (('First', p.one), ('Second', p.two), ('Third', p.three))[i % 3]
        low = box(region)[1]
        # A tongue behind the figure is joined to it at the top. The rim of the glass goes between the two.
        top = box(inter(region, rect(9, 199)))[3]
        deep = min(p.size * 0.72, top - low - 3.5)
        rims.append(low + deep - 3)
        root = move(rect(9, 7, 2), 0, low + deep)
        tongue = move(rect(9, deep, 3), 0, low + deep / 2 + 1.5)
        lap = 2.4
        # The rim of a glass is curved, so flat tongues need more room than the glass is thick.
        z = lap + p.rim + 0.5
        # Cut figure and tongue off at the same height, so that both stand on the print bed when the charm
        # prints upright.
        region, tongue = (inter(q, move(rect(99, 99), 0, low + 51)) for q in (region, tongue))
        parts.append(
            cake(
                [
                    (tongue, 0, lap, name, {'foot': 0.3}),
                    (root, lap, z, name),
                    (region, z, z + 2.4, name, {'top': 0.4}),
                    (inter(lines, offset(region, -0.4)), z + 1.6, z + 2.9, 'Details'),
                ],
                {name: tint, 'Details': p.lines},
            )
        )
    upright = [on_plate(turned(one, 'x', 90)) for one in parts]
    flat = row(upright[:3], 5) + moved(row(upright[3:], 5), 0, -22 - p.rim)
    tumblers = []
    for i, one in enumerate(parts[:3]):
        x = (i - 1) * 62
        tumblers += moved(
            glass(27, 82, ('#dfe6e2', '#e9dcc6', '#d5e3e4')[i])
            + drink(22, 50, ('#e7a13a', '#c8434b', '#7fb08a')[i]),
            x,
            (i % 2) * -18,
        )
        tumblers += [b.turned('x', 90).moved(x, (i % 2) * -18 - 27 + z, 82 - rims[i]) for b in one]
    return flat, tumblers
