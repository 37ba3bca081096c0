"""Stamps, rollers and helpers for cookies, cakes and bread."""

import numpy as np
from kit import field as f
from kit.cake import cake, dome, sunk
from kit.colors import CREAM, GREEN, LILAC, MOSS, MUSTARD, RED, TEAL, WOOD
from kit.cookies import DOUGH
from kit.outline import circle, curve, ngon, polygon, rect, scatter, stroke, wave
from kit.outlines import drawing, shape
from kit.place import moved, on_plate, row, turned, wrapped
from kit.solid import ball, lathe, rod
from kit.text import around as lettering
from kit.text import text
from kit.work import area, diff, filled, inter, mirror, move, offset, ring, size, soften, spin, tied, union

from .registry import part
from .settings import color, font, number, select
from .settings import text as words

WASH = 'Print in PLA or PETG, wash by hand and let it dry. Touches food only for a moment.'
KNOB = [(0, 0), (9, 0), (7, 5), (6.4, 12), (10, 18), (11.4, 23), (9, 28), (0, 30)]


def knob(name, tint, k=1.0):
    return lathe(name, tint, [(0, 0), *(np.array(curve(KNOB[1:], 6)) * k).tolist()], 56)


def biscuit(region, pattern, high=8.0, tint=DOUGH, pressed='#b9793f'):
    """A cookie with a pattern pressed into it."""
    return cake(
        [
            (region, 0, high, 'Cookie', {'top': 2.4}),
            (pattern, high - 0.9, high + 3, None),
            (pattern, high - 2.2, high - 0.9, 'Pressed'),
        ],
        {'Cookie': tint, 'Pressed': pressed},
    )


def stamp(region, pattern, thick=4.0, deep=2.2, tint=RED, face=CREAM, grip=1.0):
    """Returns a stamp to print face up with its knob next to it, and the assembled stamp for the picture."""
    plate = cake(
        [
            (mirror(region), 0, thick, 'Stamp', {'foot': 0.6}),
            (mirror(pattern), thick, thick + deep, 'Pattern'),
        ],
        {'Stamp': tint, 'Pattern': face},
    )
    handle = [knob('Knob', tint, grip)]
    far = size(region)[0] / 2 + 18 * grip
    up = turned(plate, 'y', 180, (0, 0, (thick + deep) / 2))
    return plate + moved(handle, far), up + moved(handle, 0, 0, thick + deep - 0.2)


@part(
    id='name_cookie_stamp',
    name='Name cookie stamp',
    cat='cookies',
    sub='Stamps and embossers',
    blurb='"Baked by Grandma" on every cookie: your words around a little picture, pressed in before baking.',
    note='Dust it with flour first. Glue the knob onto the back. Wash by hand.',
    settings=[
        words('top', 'Text above', 'BAKED BY', 16),
        words('name', 'Text below', 'GRANDMA', 16),
        select(
            'icon',
            'Picture',
            'heart',
            {'heart': 'Heart', 'cupcake': 'Cupcake', 'star': 'Star', 'wheat_sprig': 'Wheat', 'paw': 'Paw'},
        ),
        number('wide', 'Width', 64, 50, 90, 1, 'mm'),
        color('stamp', 'Stamp', RED),
        color('face', 'Letters', CREAM),
    ],
    look={'tilt': 40, 'turn': 12},
)
def name_cookie_stamp(p):
    r = p.wide / 2
    edge = wave(r - 1, 22, 1.6)
    rim = r - 4.5

    def fitted(words, bottom=False):
        """Fits words inside the ring, each text on its own half. On the lower half, letters lean towards each
        other at the top and need more room."""
        gap = 0.22 * bottom
        flat = text(words, 10, 'montserrat', spacing=10 * gap)
        if not flat:
            return []
        wide = size(flat)[0] / 10
        high = min(r * 0.22, 2.75 * rim / (wide + 2.75))
        return lettering(words, rim - high * (not bottom), high, 'montserrat', bottom, gap * high)

    icon = union(*drawing(p.icon, r * 0.72)[:1])
    pattern = union(
        diff(circle(r - 2.2), circle(r - 3.6)),
        icon,
        offset(union(fitted(p.top), fitted(p.name, bottom=True)), 0.12),
    )
    bodies, up = stamp(edge, pattern, tint=p.stamp, face=p.face)
    return bodies, moved(turned(up, 'y', -16), -r * 0.7, r * 0.9, 15) + moved(
        biscuit(wave(r + 2, 22, 1.6), pattern), r * 0.7, -r * 0.75
    )


@part(
    id='fondant_message_embosser',
    name='Fondant message embosser',
    cat='cookies',
    sub='Stamps and embossers',
    blurb='A whole message for fondant or cookies, in one press. Write up to three lines.',
    note='Glue the knob onto the back. ' + WASH,
    settings=[
        words('words', 'Message', 'Happy\nBirthday', 40, lines=3, needed=True),
        font(default='pacifico'),
        number('wide', 'Width', 80, 45, 130, 1, 'mm'),
        color('stamp', 'Embosser', TEAL),
        color('face', 'Letters', CREAM),
    ],
    look={'tilt': 48, 'turn': -12},
)
def fondant_message_embosser(p):
    word = text(p.words, 16, p.font, fit=(p.wide - 12, p.wide * 0.7), thick=0.25, leading=1.6)
    w, h = size(word)
    plate = rect(p.wide, h + 12, 8)
    tile = biscuit(rect(p.wide + 6, h + 18, 9), word, 6, '#fbf1ea', '#e59a94')
    body = cake(
        [(plate, 0, 3.4, 'Embosser', {'foot': 0.5}), (mirror(word), 3.4, 5.2, 'Letters')],
        {'Embosser': p.stamp, 'Letters': p.face},
    )
    grip = [knob('Knob', p.face, 1.2)]
    up = turned(body, 'y', 180, (0, 0, 2.6)) + moved(grip, 0, 0, 5)
    return body + moved(grip, 0, -h / 2 - 24), tile + moved(turned(up, 'x', 14), 0, h + 24, 6)


@part(
    id='fondant_lace_stamp',
    name='Fondant lace stamp',
    cat='cookies',
    sub='Stamps and embossers',
    blurb='Presses a border of lace into fondant: turn the cake, press again, and it runs all around.',
    note=WASH,
    settings=[
        number('long', 'Length', 120, 60, 180, 5, 'mm'),
        number('high', 'Height', 36, 24, 60, 1, 'mm'),
        select('style', 'Middle', 'heart', {'heart': 'Hearts', 'flower': 'Flowers', 'drop': 'Drops'}),
        color('stamp', 'Stamp', LILAC),
        color('face', 'Lace', CREAM),
    ],
    look={'tilt': 50, 'turn': 14},
)
def fondant_lace_stamp(p):
    n = max(2, round(p.long / p.high / 0.8))
    w = p.long / n
    r = w / 2
    lace = []
    for i in range(n):
        x = (i + 0.5) * w - p.long / 2
        fan = [diff(circle(r - 0.2), circle(r - 1.5)), diff(circle(r - 4.6), circle(r - 5.8))]
        beads = [move(circle(1), *(q * (r - 3))) for q in ngon(14, 1)[0]]
        lace += [move(union(*fan, *beads, shape(p.style, max(4, r * 0.8))), x, 0)]
    top = union(
        move(rect(p.long, 1.4), 0, p.high / 2 - 2),
        move(rect(p.long, 1.4), 0, p.high / 2 - 6),
        *[move(circle(1), x, p.high / 2 - 4) for x in np.arange(-p.long / 2 + 2, p.long / 2, 4)],
    )
    lace = union(
        *[
            move(a, 0, p.high / 2 - 6 - r)
            if r * 2 + 6 < p.high
            else inter(move(a, 0, p.high / 2 - 6 - r), move(rect(p.long, p.high), 0, 0))
            for a in lace
        ],
        top,
    )
    back = soften(union(offset(lace, 1.6), move(rect(p.long, p.high / 2), 0, p.high / 4)), 0.5, 1)
    body = cake(
        [([a for a in back if area([a]) > 0], 0, 3, 'Stamp', {'foot': 0.4}), (lace, 3, 4.8, 'Lace')],
        {'Stamp': p.stamp, 'Lace': p.face},
    )
    return body, lambda: moved(turned(body, 'z', -8), 0, -p.long * 0.62) + laced_cake(lace, p.long, p.high)


def laced_cake(lace, long, high):
    """For the picture: a fondant cake with the stamp's border all around."""
    r = 3 * long / 2 / np.pi
    sponge = lathe(
        'Fondant',
        '#f7e9e4',
        [
            (0, 0),
            (r, 0),
            (r, high * 1.7 - 5),
            (r - 1.5, high * 1.7 - 1.5),
            (r - 5, high * 1.7),
            (0, high * 1.7),
        ],
        96,
    )
    border = wrapped(
        [([a for i in (-1, 0, 1) for a in move(lace, i * long)], -0.4, 1.2, 'Border')],
        {'Border': '#d98ba0'},
        r,
        high * 1.7 - high / 2 - 5,
    )
    berries = [
        ball('Berries', RED, (r * 0.72 * np.cos(a), r * 0.72 * np.sin(a), high * 1.7 + 4), 5.6, 18)
        for a in np.arange(10) * np.pi / 5
    ]
    plate = lathe('Plate', TEAL, [(0, -5), (r * 0.7, -5), (r + 14, -1), (r + 14, 0), (0, 0)], 96)
    return [sponge, *border, *berries, plate]


def roller(long, radius, layers, tint, ink, ends):
    """A roller with a pattern all around, which prints standing, and its handle: an axle and two grips to
    glue on."""
    core = lathe('Roller', tint, [(5, 0), (radius, 0), (radius, long), (5, long)], 120)
    band = wrapped(layers, {'Pattern': ink}, radius - 0.4, long / 2)
    line = curve([(9, 0), (10.4, 2), (8, 12), (10, 26), (9.4, 37), (6.4, 38)], 5).tolist()
    grip = lathe('Handle', ends, [(0, 0), *line, (4.8, 38), (4.8, 16), (0, 16)], 48)
    # The axle prints lying down, so that pressing on the handle doesn't split its layers. It is longer than
    # the roller plus the holes of both grips. So the roller still turns when the grips are pushed on all the
    # way.
    axle = cake([(rect(long + 45.2, 8), 0, 7.6, 'Handle', {'top': 2.4, 'foot': 2.4})], {'Handle': ends})
    show = turned(
        moved(
            [core, *band, grip.moved(0, 0, -38.6), grip.turned('x', 180).moved(0, 0, long + 38.6)],
            0,
            0,
            -long / 2,
        ),
        'y',
        90,
    )
    show += moved(axle, 0, 0, -3.8)
    return row([[core, *band], turned(axle, 'z', 90), [grip], [grip]], 10), moved(show, 0, 0, radius)


@part(
    id='cake_pop_roller',
    name='Cake pop roller',
    cat='cookies',
    sub='Baking tools',
    blurb='Two grooved boards: lay a sausage of dough between them, push back and forth, and out come round cake pops.',
    note=WASH,
    settings=[
        number('ball', 'Cake pop', 30, 20, 40, 1, 'mm'),
        number('count', 'Pops at once', 4, 2, 5),
        color('lower', 'Lower board', TEAL),
        color('upper', 'Upper board', MUSTARD),
    ],
    look={'tilt': 34, 'turn': 26},
)
def cake_pop_roller(p):
    r, pitch = p.ball / 2, p.ball + 3
    wide, long = p.count * pitch + 6, 150
    # The board as seen from its end, with round grooves next to each other.
    x = np.linspace(-wide / 2, wide / 2, 40 * p.count)
    u = (x + p.count * pitch / 2) % pitch - pitch / 2
    groove = np.where(
        (np.abs(x) < p.count * pitch / 2) & (np.abs(u) < r), np.sqrt(np.maximum(r * r - u * u, 0)), 0
    )
    edge = polygon(
        [(-wide / 2, 0), (wide / 2, 0), *np.column_stack([x, r + 4 - groove * 0.94])[::-1].tolist()]
    )

    def board(name, tint, deep):
        body = cake([(edge, 0, deep, name)], {name: tint})
        return [b.turned('x', 90).moved(0, deep / 2) for b in body]

    low = board('Lower board', p.lower, long)
    top = board('Upper board', p.upper, 84)
    pops = [
        ball(
            'Pop',
            ('#f0b3a6', '#7a4a2e', '#f6e7cf')[i % 3],
            ((i - (p.count - 1) / 2) * pitch, -48, r + 5),
            r * 0.96,
        )
        for i in range(p.count)
    ]
    pops += [
        rod(
            'Stick',
            '#fbf6ea',
            (b.points[:, 0].mean(), -48, r * 2 + 2),
            (b.points[:, 0].mean(), -48, r * 2 + 42),
            1.8,
        )
        for b in pops
    ]
    up = moved(turned(top, 'y', 180), 0, 30, r * 2 + 11)
    return low + moved(top, 0, long / 2 + 50), low + up + pops


@part(
    id='cupcake_corer_tool',
    name='Cupcake corer',
    cat='cookies',
    sub='Baking tools',
    blurb='Push, turn, lift: a neat hole for jam or cream. The plunger pushes the plug out again.',
    note=WASH,
    settings=[
        number('wide', 'Hole', 24, 16, 34, 1, 'mm'),
        number('deep', 'Depth', 32, 22, 45, 1, 'mm'),
        color('corer', 'Corer', RED),
        color('plunger', 'Plunger', CREAM),
    ],
    look={'tilt': 18, 'turn': 20},
)
def cupcake_corer_tool(p):
    r, h = p.wide / 2, p.deep + 22
    # The corer stands on its flange, with the toothed cutting edge on top.
    ringed = cake(
        [
            (diff(circle(r + 11), circle(r)), 0, 3, 'Corer', {'foot': 0.4, 'top': 0.8}),
            (diff(circle(r + 1.6), circle(r)), 0, h - 3, 'Corer'),
        ],
        {'Corer': p.corer},
    )
    teeth = union(*[spin(move(rect(3, r * 0.32), r + 0.8, 0), 360 / 14 * i) for i in range(14)])
    ringed += cake(
        [(inter(diff(circle(r + 1.6), circle(r)), teeth), h - 3.4, h, 'Corer')], {'Corer': p.corer}
    )
    play = r - 0.5
    stem = lathe(
        'Plunger',
        p.plunger,
        [
            (0, 0),
            (r + 4, 0),
            (r + 5, 1.4),
            (r + 4, 5),
            (4, 6),
            (4, h + 2),
            (play, h + 2 + play - 4),
            (play, h + play + 2),
            (0, h + play + 2),
        ],
        64,
    )
    cupcake = [
        lathe(
            'Cup',
            '#e9bfae',
            [(0, 0), (24, 0), (33, 38), (0, 38)],
            120,
            lambda a, r_, z: r_ + 0.9 * np.cos(a * 30),
        ),
        lathe(
            'Cake',
            DOUGH,
            [(0, 37), (32, 37), *curve([(36, 42), (30, 50), (r, 54)], 6).tolist(), (r, 30), (0, 30)],
            72,
        ),
    ]
    whole = moved(turned(ringed, 'x', 180), 0, 0, h) + [stem.turned('x', 180).moved(0, 0, h + play + 14)]
    return ringed + [stem.moved(2 * r + 26)], moved(cupcake, 0, 0, 0) + moved(whole, 0, 0, 52)


@part(
    id='macaron_piping_mat',
    name='Macaron piping guide',
    cat='cookies',
    sub='Baking tools',
    blurb='Lay it under parchment paper and pipe into the rings: all macarons get the same size and find their partner.',
    note='Take it out before baking: it would melt in the oven.',
    settings=[
        number('wide', 'Macaron', 38, 25, 55, 1, 'mm', hint='Of big ones fewer fit onto the mat.'),
        number('across', 'In a row', 4, 2, 5),
        number('rows', 'Rows', 4, 2, 5),
        color('mat', 'Mat', CREAM),
        color('rings', 'Rings', RED),
    ],
    look={'tilt': 56, 'turn': 16},
)
def macaron_piping_mat(p):
    pitch, r = p.wide + 8, p.wide / 2
    a, b = (min(n, int(240 / pitch)) for n in (p.across, p.rows))
    at = [((i - (a - 1) / 2) * pitch, (j - (b - 1) / 2) * pitch) for i in range(a) for j in range(b)]
    mat = rect(a * pitch + 6, b * pitch + 6, 8)
    rings_ = [c for x, y in at for c in move(union(diff(circle(r), circle(r - 2)), circle(1.6)), x, y)]
    body = cake([(mat, 0, 1.6, 'Mat'), (rings_, 0.8, 2.2, 'Rings')], {'Mat': p.mat, 'Rings': p.rings})
    shell = lambda tint: [
        lathe(
            'Macaron',
            tint,
            [
                (0, 0),
                (r - 1.5, 0),
                (r - 0.6, 1.2),
                (r - 1.6, 2.6),
                *curve([(r - 1.4, 3), (r * 0.7, 8), (0, 9.6)], 6).tolist(),
            ],
            48,
        )
    ]
    tints = ('#f0a9a0', '#b9cf8e', '#c9b5e4', '#f2cf7d')
    some = [b_ for i, (x, y) in enumerate(at) if (i * 7) % 3 for b_ in moved(shell(tints[i % 4]), x, y, 2.2)]
    return body, body + some


@part(
    id='cookie_turntable',
    name='Cookie turntable',
    cat='cookies',
    sub='Baking tools',
    blurb='Turns under your hand while you ice: smooth circles without twisting your wrist.',
    note='Put the ring onto the foot and eight 10 mm balls or beads into its holes. A piece of rubber mat keeps the cookie in place.',
    settings=[
        number('wide', 'Width', 120, 90, 180, 5, 'mm'),
        select('lines', 'Guide lines', 'slices', {'slices': 'Slices and rings', 'rings': 'Rings'}),
        color('top', 'Plate', CREAM),
        color('ink', 'Guide lines', TEAL),
        color('foot', 'Foot', TEAL),
    ],
    look={'tilt': 30, 'turn': 16},
)
def cookie_turntable(p):
    r = p.wide / 2
    g = r * 0.62
    # Each half has a groove 4.2 mm deep for the balls, which are 10 mm wide.
    groove = lambda top: [
        (g + 5.6, top),
        *[(g + 5.6 * np.cos(a), top - 5.6 * np.sin(a) * 0.75) for a in np.linspace(0.2, np.pi - 0.2, 9)],
        (g - 5.6, top),
    ]
    foot = lathe(
        'Foot',
        p.foot,
        [(0, 0), (r * 0.86, 0), (r * 0.88, 1), (r * 0.8, 9), *groove(9), (5, 9), (5, 16), (0, 16)],
        120,
    )
    rings_ = [diff(circle(q * r), circle(q * r - 1.3)) for q in (0.3, 0.55, 0.8)]
    rays = [spin(move(rect(r * 0.74, 1.2), r * 0.5), 45 * i) for i in range(8)] if p.lines == 'slices' else []
    lines = union(*rings_, *rays)
    plate = cake(
        [(circle(r), 0, 1, 'Plate'), *sunk(mirror(lines), 'Lines', ink=0.4)], {'Lines': p.ink, 'Plate': p.top}
    )
    under = lathe(
        'Plate',
        p.top,
        [(0, 1), (r, 1), (r, 4), (r - 2, 6), (r * 0.84, 9), *groove(9), (5.6, 9), (5.6, 3), (0, 3)],
        120,
    )
    upper = moved(turned(plate + [under], 'x', 180), 0, 0, 20)
    # The cage keeps the balls apart. If all were on one side, the plate would tip.
    balls = union(*[spin(move(circle(5.4), g), 45 * i) for i in range(8)])
    cage = cake([(diff(circle(g + 8), circle(g - 8), balls), 0, 1, 'Foot')], {'Foot': p.foot})
    cookie = moved(
        cake(
            [
                (shape('heart', r * 0.95), 0, 7, 'Cookie', {'top': 2}),
                (offset(shape('heart', r * 0.95), -3), 7, 8, 'Icing', {'top': 0.6}),
            ],
            {'Cookie': DOUGH, 'Icing': '#e98f88'},
        ),
        0,
        0,
        20,
    )
    return [foot] + moved(plate + [under], 2 * r + 6) + moved(cage, 0, r * 0.88 + g + 14), [foot] + moved(
        cage, 0, 0, 9.2
    ) + upper + cookie


@part(
    id='sprinkle_funnel',
    name='Sprinkle funnel',
    cat='cookies',
    sub='Baking tools',
    blurb='A tray with a spout: decorate cookies on it, then pour what missed them back into the jar.',
    note=WASH,
    settings=[
        number('wide', 'Width', 130, 90, 190, 5, 'mm'),
        number('spout', 'Spout', 22, 14, 36, 1, 'mm'),
        number('high', 'Rim height', 22, 14, 34, 1, 'mm'),
        color('tray', 'Tray', TEAL),
    ],
    look={'tilt': 42, 'turn': 28},
)
def sprinkle_funnel(p):
    w, s = p.wide / 2, p.spout / 2 + 2
    outline_ = soften(
        polygon(
            [
                (-w, w * 0.8),
                (w, w * 0.8),
                (w, -w * 0.3),
                (s, -w * 0.95),
                (s, -w * 1.3),
                (-s, -w * 1.3),
                (-s, -w * 0.95),
                (-w, -w * 0.3),
            ]
        ),
        1.5,
        8,
    )
    outline_ = soften(outline_, 1.9, 0)
    gate = move(rect(2 * s - 4, 30), 0, -w * 1.3)
    tray = cake(
        [
            (outline_, 0, p.high, 'Tray', {'top': 0.8, 'foot': 0.6}),
            (offset(outline_, -2), 2, p.high + 5, None),
            (gate, 2, p.high + 5, None),
        ],
        {'Tray': p.tray},
    )
    rng = np.random.default_rng(4)
    spots = scatter(offset(outline_, -7), 8.5, 3)
    tints = (RED, MUSTARD, '#fbf1ea', LILAC, MOSS)
    sugar = [
        rod(
            'Sprinkle',
            tints[i % 5],
            (x - 2 * np.cos(a), y - 2 * np.sin(a), 3.2),
            (x + 2 * np.cos(a), y + 2 * np.sin(a), 3.2),
            1.1,
            sides=8,
        )
        for i, ((x, y), a) in enumerate(zip(spots, rng.uniform(0, 3, len(spots))))
    ]
    iced = moved(
        biscuit(shape('star', w * 0.9), [], 7)
        + cake([(offset(shape('star', w * 0.9), -3), 6.8, 8, 'Icing', {'top': 0.6})], {'Icing': '#f0a9a0'}),
        0,
        w * 0.2,
        2,
    )
    return tray, tray + sugar + iced


@part(
    id='cookie_stencil_frame',
    name='Cookie stencil and frame',
    cat='cookies',
    sub='Baking tools',
    blurb='The frame centers the cookie, the stencil lies on top: dust with cocoa or spread icing, lift, done.',
    note=WASH,
    settings=[
        number('wide', 'Cookie size', 74, 50, 100, 1, 'mm'),
        select(
            'icon',
            'Picture',
            'snowflake',
            {
                'snowflake': 'Snowflake',
                'heart': 'Heart',
                'bee': 'Bee',
                'maple_leaf': 'Maple leaf',
                'butterfly': 'Butterfly',
                'bunny': 'Bunny',
            },
        ),
        color('stencil', 'Stencil', RED),
        color('frame', 'Frame', CREAM),
    ],
    look={'tilt': 48, 'turn': 18},
)
def cookie_stencil_frame(p):
    r = p.wide / 2
    body, lines = drawing(p.icon, p.wide * 0.72)
    body = filled(body)
    cut = diff(body, offset(lines, 0.3)) if lines else body
    outside = rect(p.wide + 16, p.wide + 16, 8)
    # Bridges connect the stripes and eyes inside the picture, which would otherwise fall out.
    sheet = union(diff(outside, cut), tied(diff(offset(body, 3), cut), 1.5))
    keep = [a for a in sheet if area([a]) < 0]
    stencil = cake(
        [
            (sheet, 0, 1, 'Stencil'),
            (diff(outside, rect(p.wide + 10.6, p.wide + 10.6, 6)), 0, 5, 'Stencil', {'top': 0.5}),
            (move(rect(20, 12, 4), 0, r + 11), 0, 2, 'Stencil', {'top': 0.5}),
        ],
        {'Stencil': p.stencil},
    )
    frame = cake(
        [(rect(p.wide + 10, p.wide + 10, 5), 0, 8, 'Frame', {'foot': 0.4}), (circle(r + 0.8), 1.4, 12, None)],
        {'Frame': p.frame},
    )
    cookie = moved(
        cake(
            [(circle(r), 0, 7.4, 'Cookie', {'top': 2}), ([a[::-1] for a in keep], 7.3, 7.9, 'Sugar')],
            {'Cookie': '#8a5a3a', 'Sugar': '#fff8ea'},
        ),
        0,
        0,
        1.4,
    )
    far = p.wide + 24
    return stencil + moved(frame, far), moved(turned(stencil, 'z', -14), -far * 0.42, far * 0.4, 6) + moved(
        frame + cookie, far * 0.42, -far * 0.3
    )


@part(
    id='pie_crust_stamps',
    name='Pie crust stamps',
    cat='cookies',
    sub='Stamps and embossers',
    blurb='Leaf, apple and acorn, cut and patterned in one press, to lay on top of a pie.',
    note='Glue the knobs onto the backs. ' + WASH,
    settings=[
        number('wide', 'Size', 42, 30, 60, 1, 'mm'),
        select('set', 'Shapes', 'autumn', {'autumn': 'Fall', 'garden': 'Garden', 'love': 'Love'}),
        color('one', 'Stamps', GREEN),
        color('two', 'Second color', RED),
        color('three', 'Third color', MUSTARD),
    ],
    look={'tilt': 42, 'turn': 12},
)
def pie_crust_stamps(p):
    sets = {
        'autumn': ('maple_leaf', 'apple', 'acorn'),
        'garden': ('daisy', 'strawberry', 'butterfly'),
        'love': ('heart', 'rose', 'cherry'),
    }
    flat, up, crust = [], [], []
    for i, (name, tint) in enumerate(zip(sets[p.set], (p.two, p.one, p.three))):
        region, lines = drawing(name, p.wide)
        region = soften(offset(region, 1.2), 0.5, 1)
        region = [max(region, key=lambda a: area([a]))]
        lines = lines or ring(offset(region, -4), 1.2)
        label = name.replace('_', ' ').capitalize()
        press = cake(
            [
                (mirror(offset(region, 2.4)), 0, 3, label, {'foot': 0.4}),
                (mirror(ring(region, 1.1)), 3, 9, label),
                # The mark presses half as deep as the dough is thick.
                (mirror(inter(lines, offset(region, -1.4))), 3, 7.4, label),
            ],
            {label: tint},
        )
        grip = [knob(label, tint, 0.8)]
        flat.append(press)
        up.append(turned(press, 'y', 180, (0, 0, 4.5)) + moved(grip, 0, 0, 8.8))
        pie = biscuit(region, inter(lines, offset(region, -1)), 4)
        crust += moved(pie, (i - 1) * (p.wide + 12), -p.wide - 8)
    low = row(flat, 7)
    knobs = moved(row([[knob('Knob', t, 0.8)] for t in (p.two, p.one, p.three)], 24), 0, -p.wide / 2 - 18)
    return low + knobs, row(up, 7) + crust


@part(
    id='bread_lame_handle',
    name='Bread lame',
    cat='cookies',
    sub='Baking tools',
    blurb='Holds a razor blade to score sourdough, with a cap that covers it in the drawer.',
    note='Needs an M3 x 6 mm countersunk screw with nut. The blade is sharp: put it in with a cloth, keep the cap on and children away.',
    settings=[
        number('long', 'Handle', 120, 90, 160, 5, 'mm'),
        words('name', 'Name', 'Leo', 10),
        color('handle', 'Handle', WOOD),
        color('ink', 'Name and cap', CREAM),
    ],
    look={'tilt': 50, 'turn': -24},
)
def bread_lame_handle(p):
    n = p.long
    grip = blob_handle(n)
    name = move(text(p.name, 9, 'pacifico', fit=(n * 0.5, 11), thick=0.15), n * 0.04, 0)
    head = move(rect(36, 13, 2.5), -n / 2 - 14, 0)
    # A razor blade of 43 x 22 mm lies on the head, with a plate on top. The screw goes through the middle of
    # the blade.
    at = -n / 2 - 18.5
    body = cake(
        [
            (union(soften(union(grip, head), 0, 3)), 0, 5, 'Handle', {'top': 1.4, 'foot': 0.5}),
            (head, 2.4, 9, None),
            (move(circle(1.7), at), -1, 9, None),
            (move(ngon(6, 3.3), at), -1, 1.5, None),
            (name, 5, 5.8, 'Name'),
            (move(circle(2.6), n / 2 - 8), 0, 9, None),
        ],
        {'Handle': p.handle, 'Name': p.ink},
    )
    clip = cake(
        [
            (rect(34, 13, 2.5), 0, 2.4, 'Cap', {'top': 0.4}),
            *[(circle(q), z, 9, None) for q, z in ((1.7, -1), (2.5, 0.9), (3.2, 1.6))],
        ],
        {'Cap': p.ink},
    )
    cap = cake(
        [
            (rect(50, 30, 5), 0, 9.5, 'Cap', {'foot': 0.6, 'top': 0.8}),
            (move(rect(49, 24.4, 1), 4), 1.6, 7.9, None),
            # The cap snaps in behind the plate that holds the blade.
            *[(move(rect(1.5 + 0.7 * i, 10), 21.6), 6.4 + 0.4 * i, 6.8 + 0.4 * i, 'Cap') for i in range(4)],
        ],
        {'Cap': p.ink},
    )
    cap = turned(cap, 'y', -90)
    cap = moved(on_plate(cap), 0, -34)
    blade = cake([(diff(rect(43, 22, 2), rect(32, 3)), 0, 0.5, 'Blade')], {'Blade': '#c3c8cf'})
    shut = on_plate(turned(cap, 'y', 90))
    loaf = f.egg((0, 0, 18), (74, 44, 34))
    cuts = [f.egg((x, 0, 56), (5, 30, 12), f.turned(z=-24)) for x in (-42, -14, 14, 42)]
    crust = f.skin('Loaf', '#c98a4b', f.above(f.cut(loaf, *cuts, soft=2)), (-80, -50, 0), (80, 50, 58), 1.6)
    crumb = f.skin(
        'Crumb', '#f2ddb4', f.above(f.egg((0, 0, 17), (69, 39, 32.6))), (-80, -50, 0), (80, 50, 58), 2
    )
    return (
        body + cap + moved(clip, 34, -34),
        lambda: (
            body
            + moved(blade, at, 0, 2.4)
            + moved(clip, at, 0, 2.9)
            + moved(shut, n * 0.36, -34)
            + moved([crust, crumb], -6, 66)
        ),
    )


def blob_handle(n):
    line = curve([(-n / 2, 0), (-n * 0.2, 0), (n * 0.15, 0), (n / 2 - 8, 0)], 8)
    return stroke(line, [13, 15, 19, 17])


@part(
    id='dough_docker_roller',
    name='Dough docker',
    cat='cookies',
    sub='Baking tools',
    blurb='Pricks pizza, crackers and pie crust in one stroke, so that no bubble rises.',
    note='Glue both grips onto the axle. ' + WASH,
    settings=[
        number('long', 'Width', 80, 50, 120, 5, 'mm'),
        number('spikes', 'Spikes around', 14, 8, 18),
        color('roller', 'Roller', CREAM),
        color('spike', 'Spikes', RED),
        color('handle', 'Handle', WOOD),
    ],
    look={'tilt': 28, 'turn': 28},
    fits='Roller, Handle',
)
def dough_docker_roller(p):
    r, n = 17, p.spikes
    pitch = 2 * np.pi * (r - 0.4) / n
    rows = int((p.long - 8) / 9)
    dots = lambda size: [
        c
        for i in range(n)
        for j in range(rows)
        for c in move(circle(size, 12), (i + (j % 2) / 2) * pitch - np.pi * r, (j - (rows - 1) / 2) * 9)
    ]
    # The spikes stand out sideways while the roller prints. They are pointed, so that they need no supports.
    wide = min(3.4, pitch / 2 - 0.3)
    steps = np.linspace(0, 5.4, 6)
    spikes = [(dots(wide + (1 - wide) * a / 5.4), a, b, 'Pattern') for a, b in zip(steps, steps[1:])]
    return roller(p.long, r, spikes, p.roller, p.spike, p.handle)


@part(
    id='ice_mold_master',
    name='Ice mold master',
    cat='cookies',
    sub='Baking tools',
    blurb='The shape to cast a silicone mold from: big flowers, hearts or your initial as ice or chocolate.',
    note="Pour food-safe silicone over it and peel it off. Don't fill this print itself with food.",
    settings=[
        select(
            'icon',
            'Shape',
            'heart',
            {'heart': 'Hearts', 'star': 'Stars', 'flower': 'Flowers', 'skull': 'Skulls', 'paw': 'Paws'},
        ),
        words('letter', 'Initial instead', '', 2, placeholder='e.g. M'),
        number('wide', 'Piece', 36, 24, 50, 1, 'mm'),
        number('across', 'Pieces in a row', 3, 1, 4),
        color('tray', 'Box', TEAL),
        color('piece', 'Pieces', CREAM),
    ],
    look={'tilt': 40, 'turn': 24},
)
def ice_mold_master(p):
    w = p.wide
    region, lines = (text(p.letter, w, 'luckiest-guy', fit=(w, w)), [])
    if not region:
        region, lines = drawing(p.icon, w)
    rows = 2
    pitch = w + 9
    at = [((i - (p.across - 1) / 2) * pitch, (j - 0.5) * pitch) for i in range(p.across) for j in range(rows)]
    outer = rect(p.across * pitch + 12, rows * pitch + 12, 8)
    layers = [(outer, 0, w * 0.56 + 6, 'Box', {'foot': 0.5}), (offset(outer, -2.4), 2.4, 99, None)]
    for x, y in at:
        one = move(region, x, y)
        layers.append((one, 2.4, 2.4 + w * 0.4, 'Pieces', {'lift': dome(w * 0.16, w * 0.25)}))
        if lines:
            layers.append((move(lines, x, y), 2.4 + w * 0.4 - 1.2, 99, None))
    out = cake(layers, {'Box': p.tray, 'Pieces': p.piece})
    # For the picture: a drink with ice from the mold.
    x = p.across * pitch / 2 + 52
    drink = lathe('Drink', '#e9a08f', [(0, 2), (25, 2), (30, 62), (0, 62)], 56)
    cup_ = lathe(
        'Glass', '#dfe9ea', [(0, -1), (27, -1), (33.4, 84), (31.6, 84), (30.2, 62), (25.2, 2), (0, 2)], 64
    )
    ice = [
        b
        for i, (a, t) in enumerate(((-7, 24), (9, -30)))
        for b in moved(
            turned(
                turned(cake([(region, 0, w * 0.4, 'Ice', {'top': 2})], {'Ice': '#eef7fa'}), 'x', 62), 'z', t
            ),
            a,
            8 * i - 4,
            66,
        )
    ]
    return out, lambda: out + moved([drink, cup_, *ice], x, -4)
