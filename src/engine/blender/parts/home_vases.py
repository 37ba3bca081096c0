"""Vases, sculptures and bookends for the shelf."""

import numpy as np
from kit import field as f
from kit import props
from kit.cake import cake
from kit.colors import BLUSH, BROWN, CREAM, GREY, INK, MOSS, MUSTARD, NIGHT, RED, TEAL
from kit.hull import hull
from kit.outline import circle, curve, polygon, rect
from kit.outlines import shape
from kit.place import grounded, lit, moved, row, scaled, stand, turned
from kit.solid import ball, block, cup, lathe, ribs, tube
from kit.text import text
from kit.work import diff, inter, move, offset, soften, union

from .registry import part
from .settings import check, color, number, select
from .settings import text as words

GLASS = 'For dried flowers. Printed walls may sweat: put a glass tube inside for fresh ones.'


@part(
    id='organic_wavy_vase',
    name='Organic wavy vase',
    cat='home',
    sub='Vases',
    blurb='Soft waves that wander around the vase like sand after the tide.',
    note=GLASS,
    settings=[
        number('wide', 'Width', 100, 60, 150, 5, 'mm'),
        number('high', 'Height', 170, 90, 240, 5, 'mm'),
        number('waves', 'Waves around', 5, 3, 9),
        number('deep', 'Wave depth', 7, 2, 12, 1, 'mm'),
        color('color', 'Vase', BLUSH),
    ],
    look={'tilt': 14},
)
def organic_wavy_vase(p):
    r, h = p.wide / 2 - p.deep / 2, p.high

    def wavy(a, q, z):
        grow = np.clip(z / (h * 0.2), 0.25, 1)
        return q + grow * p.deep / 2 * np.sin(p.waves * a + 2.6 * np.sin(2 * np.pi * z / h))

    line = [(r * 0.7, 0), (r * 0.98, h * 0.3), (r * 0.8, h * 0.62), (r * 0.56, h * 0.84), (r * 0.8, h)]
    vase = lathe('Vase', p.color, cup(line, 2.6, 3, smooth_inside=False), 144, wavy, 2.5)
    return [vase], [vase, *moved(props.pampas(h * 1.25, 6, 0.3), 0, 0, h * 0.35)]


@part(
    id='fluted_column_vase',
    name='Fluted column vase',
    cat='home',
    sub='Vases',
    blurb='A piece of an old temple for the table: flutes, a square foot and a capital that carries your flowers.',
    note=GLASS + ' The scrolls need supports.',
    settings=[
        number('wide', 'Column width', 64, 44, 100, 2, 'mm'),
        number('high', 'Height', 170, 100, 240, 5, 'mm'),
        number('flutes', 'Flutes', 16, 10, 24, 2),
        check('scrolls', 'Scrolls on the capital', True),
        color('color', 'Vase', CREAM),
    ],
    look={'tilt': 14, 'turn': 24},
)
def fluted_column_vase(p):
    r, h = p.wide / 2, p.high
    cap = r * 0.5
    flute = lambda a, q, z: q - r * 0.11 * np.abs(np.cos(p.flutes * a / 2)) ** 0.6
    shaft = [
        (r, 6, 0),
        (r * 1.12, 9, 0),
        (r * 1.12, 13, 0),
        (r, 17, 0),
        (r * 0.98, 20),
        (r * 0.9, h - cap - 6),
        (r * 0.9, h - cap - 4, 0),
        (r * 1.02, h - cap, 0),
    ]
    inner = [(r * 0.74, h, 0), (r * 0.74, 8, 0), (0, 8, 0)]
    column = lathe(
        'Vase',
        p.color,
        [(0, 5, 0), *shaft, (r * 1.1, h - 5, 0), (r * 1.1, h, 0), *inner],
        p.flutes * 10,
        flute,
        3,
    )
    foot = cake([(rect(r * 2.7, r * 2.7, 2), 0, 7, 'Vase', {'top': 1, 'foot': 0.4})], {'Vase': p.color})
    slab = cake(
        [(diff(rect(r * 2.4, r * 2.4, 2), circle(r * 0.76)), h - 6, h, 'Vase', {'top': 1, 'foot': 5})],
        {'Vase': p.color},
    )
    out = [column, *foot, *slab]
    if p.scrolls:
        turn = np.linspace(0, 4.4 * np.pi, 60)
        q = cap * 0.5 * (1 - turn / (5.2 * np.pi))
        for s in (-1, 1):
            roll = stand(
                cake([(circle(cap * 0.56), 0, r * 2.1, 'Vase')], {'Vase': p.color}),
                s * r * 1.0,
                r * 1.05,
                h - cap * 0.78,
            )
            line = [
                (s * (r * 1.0) + s * -a * np.cos(t), y * r * 1.06, h - cap * 0.78 + a * np.sin(t))
                for y in (-1,)
                for t, a in zip(turn, q)
            ]
            out += roll + [
                tube('Vase', p.color, line, cap * 0.06, 8),
                tube('Vase', p.color, [(x, -y, z) for x, y, z in line], cap * 0.06, 8),
            ]
    return out, out + moved(props.blooms(h * 0.7, size=r * 0.42, count=7, spread=0.4), 0, 0, h * 0.7)


@part(
    id='dried_flower_bottle_vase',
    name='Dried flower bottle vase',
    cat='home',
    sub='Vases',
    blurb='A round belly and a slim neck: three stems of dried grass stand in it as if arranged.',
    note='For dried flowers only.',
    settings=[
        number('high', 'Height', 180, 110, 240, 5, 'mm'),
        number('belly', 'Belly', 100, 60, 140, 5, 'mm'),
        number('neck', 'Neck', 24, 16, 40, 1, 'mm'),
        select('band', 'Decoration', 'dip', {'dip': 'Two colors', 'rings': 'Fine rings'}),
        color('color', 'Vase', '#c9694a'),
        color('second', 'Second color', CREAM),
    ],
    look={'tilt': 10},
)
def dried_flower_bottle_vase(p):
    r, h, n = p.belly / 2, p.high, p.neck / 2
    line = curve(
        [
            (r * 0.6, 0),
            (r * 0.98, h * 0.17),
            (r * 0.86, h * 0.38),
            (n * 1.05, h * 0.62),
            (n, h * 0.86),
            (n * 1.3, h),
        ],
        14,
    )
    if p.band == 'dip':
        cutz = h * 0.3
        low = line[line[:, 1] < cutz]
        high = line[line[:, 1] >= cutz]
        mid = (np.interp(cutz, line[:, 1], line[:, 0]), cutz)
        bottom = lathe(
            'Foot',
            p.second,
            [
                (0, 0),
                *low,
                mid,
                (mid[0] - 2.6, cutz),
                *[(q - 2.6, z) for q, z in low[::-1] if z > 3],
                (low[0][0] - 2.4, 3),
                (0, 3),
            ],
            120,
        )
        top = lathe(
            'Vase',
            p.color,
            [mid, *high, *[(max(q - 2.6, 2), z) for q, z in high[::-1]], (mid[0] - 2.6, cutz)],
            120,
        )
        out = [bottom, top]
    else:
        grooves = lambda a, q, z: q + 0.9 * np.cos(z * 2 * np.pi / 6)
        out = [
            lathe(
                'Vase',
                p.color,
                cup([tuple(q) for q in line[::7]] + [tuple(line[-1])], 2.6, 3),
                120,
                grooves,
                0.8,
            )
        ]
        out += cake(
            [
                (
                    diff(circle(n * 1.3 + 1.4), circle(n * 1.3 - 1.8)),
                    h - 3,
                    h + 1,
                    'Lip',
                    {'top': 1, 'foot': 1.2},
                )
            ],
            {'Lip': p.second},
        )
    return out, out + moved(props.pampas(h * 1.05, 5, 0.32), 0, 0, h * 0.55)


@part(
    id='bud_vase_trio',
    name='Bud vase trio',
    cat='home',
    sub='Vases',
    blurb='Three small vases that belong together: a drop, an hourglass and a ribbed bottle, one flower each.',
    note=GLASS,
    settings=[
        number('high', 'Tallest', 120, 70, 180, 5, 'mm'),
        number('neck', 'Opening', 16, 10, 26, 1, 'mm'),
        color('one', 'Drop', TEAL),
        color('two', 'Hourglass', MUSTARD),
        color('three', 'Bottle', CREAM),
    ],
    look={'tilt': 16, 'turn': 16},
)
def bud_vase_trio(p):
    h, n = p.high, p.neck / 2 + 2.4
    drop = lathe(
        'Drop',
        p.one,
        cup(
            [(h * 0.16, 0), (h * 0.27, h * 0.2), (h * 0.2, h * 0.42), (n, h * 0.66), (n * 1.1, h * 0.78)],
            2.4,
            3,
        ),
        96,
    )
    glass = lathe(
        'Hourglass',
        p.two,
        cup(
            [
                (h * 0.24, 0),
                (h * 0.21, h * 0.12),
                (n * 1.05, h * 0.36),
                (h * 0.18, h * 0.55),
                (n * 1.1, h * 0.62),
            ],
            2.4,
            3,
        ),
        96,
        ribs(14, 1.6, 0, True),
        2,
    )
    flask = lathe(
        'Bottle',
        p.three,
        cup(
            [
                (h * 0.18, 0),
                (h * 0.21, h * 0.3),
                (h * 0.17, h * 0.55),
                (n, h * 0.74),
                (n, h * 0.94),
                (n * 1.2, h),
            ],
            2.4,
            3,
        ),
        120,
        lambda a, r, z: r + 0.9 * np.cos(2 * np.pi * z / (h * 0.055)) * (z < h * 0.6),
        0.8,
    )
    flower = lambda tint, z, k: moved(props.blooms(h * 0.66, (tint,), 2, 0.16, h * 0.085), 0, 0, z)
    spots = ((-h * 0.46, -h * 0.12), (h * 0.02, -h * 0.3), (h * 0.36, h * 0.16))
    sets = [
        [drop, *flower(RED, h * 0.55, 0)],
        [glass, *flower(BLUSH, h * 0.4, 1)],
        [flask, *flower(MUSTARD, h * 0.75, 2)],
    ]
    return row([[drop], [glass], [flask]], 8), [b for s, (x, y) in zip(sets, spots) for b in moved(s, x, y)]


@part(
    id='pebble_stack_sculpture',
    name='Pebble stack sculpture',
    cat='home',
    sub='Sculptures and bookends',
    blurb='Smooth river stones in perfect balance. They are one piece, so the balance lasts.',
    settings=[
        number('high', 'Height', 130, 60, 220, 5, 'mm'),
        number('stones', 'Stones', 5, 3, 7),
        color('one', 'Stones', GREY),
        color('two', 'Every second', CREAM),
        color('three', 'Top stone', TEAL),
    ],
    look={'tilt': 10, 'turn': 18},
)
def pebble_stack_sculpture(p):
    rng = np.random.default_rng(8)
    out, z, x = [], 0.0, 0.0
    for i in range(p.stones):
        r = 44 * 0.8**i
        thick = r * (0.42 + 0.12 * (i % 2))
        turn = f.turned(y=float(rng.uniform(-5, 5)) if i else 0, z=40 * i)
        one = f.rough(f.egg((x, 0, z + thick * 0.7), (r, r * 0.82, thick), turn), r * 0.035, r * 1.3, i + 2)
        name, tint = (
            ('Top stone', p.three)
            if i == p.stones - 1
            else (('Stones', p.one), ('Every second', p.two))[i % 2]
        )
        # Each stone sits on a flat spot of the one below.
        out.append(
            f.skin(
                name,
                tint,
                f.above(one, z),
                (x - r - 4, -r - 4, z - 1),
                (x + r + 4, r + 4, z + 2 * thick + 4),
                1.1,
            )
        )
        z += thick * 1.3
        x += float(rng.uniform(-1, 1)) * r * 0.12
    k = p.high / max(b.points[:, 2].max() for b in out)
    return [b.scaled(k) for b in out]


@part(
    id='low_poly_fox_sculpture',
    name='Low-poly fox sculpture',
    cat='home',
    sub='Sculptures and bookends',
    blurb='A sitting fox of clear facets, with its tail around its paws. It keeps an eye on your books.',
    note='Print with supports below chin and tail.',
    settings=[
        number('high', 'Height', 120, 60, 200, 5, 'mm'),
        color('fur', 'Fox', '#dd6b2c'),
        color('light', 'Chest and tail tip', CREAM),
        color('dark', 'Paws and ears', BROWN),
    ],
    look={'tilt': 10, 'turn': 30, 'facets': True},
)
def low_poly_fox_sculpture(p):
    pair = lambda *points: [q for x, y, z in points for q in ((x, y, z), (-x, y, z))]
    torso = hull(
        'Fox',
        p.fur,
        pair(
            (7, -9, 46),
            (12, -8, 30),
            (10, -11, 8),
            (15, 4, 0),
            (17, 8, 0),
            (19, 6, 13),
            (12, 20, 0),
            (11, 19, 16),
            (10, 10, 36),
            (6, 3, 50),
        ),
    )
    legs = [
        hull(
            'Fox',
            p.fur,
            [
                (s * x, y, z)
                for x, y, z in (
                    (2, -17, 6),
                    (8.6, -17, 6),
                    (2, -9, 6),
                    (9, -9, 6),
                    (3, -13, 32),
                    (10, -10, 34),
                    (6, -4, 30),
                )
            ],
        )
        for s in (-1, 1)
    ]
    paws = [
        hull(
            'Paws',
            p.dark,
            [
                (s * x, y, z)
                for x, y, z in (
                    (1.6, -21, 0),
                    (9, -21, 0),
                    (1.6, -8, 0),
                    (9.4, -8, 0),
                    (2.4, -19, 5),
                    (8, -19, 5),
                    (1.8, -8.6, 8),
                    (9.2, -8.6, 8),
                )
            ],
        )
        for s in (-1, 1)
    ]
    haunch = [
        hull(
            'Fox',
            p.fur,
            [
                (s * x, y, z)
                for x, y, z in (
                    (11, -10, 0),
                    (20, -9, 0),
                    (22, 8, 0),
                    (12, 12, 0),
                    (22, 3, 12),
                    (15, -5, 14),
                    (17, 9, 20),
                    (12, 8, 20),
                )
            ],
        )
        for s in (-1, 1)
    ]
    chest = hull(
        'Light', p.light, [(0, -17.6, 36), *pair((7.4, -12.6, 46), (7, -13.4, 32), (3, -15, 20), (4, -6, 40))]
    )
    head = hull(
        'Fox',
        p.fur,
        [
            *pair(
                (17, -8, 56), (15, -4, 62), (8, -8, 71), (7, 5, 67), (9, 5, 54), (5, -2, 46), (2.4, -31, 52.6)
            ),
            (0, -14, 68),
        ],
    )
    cheek = [
        hull(
            'Light',
            p.light,
            [
                (s * x, y, z)
                for x, y, z in (
                    (18.4, -9, 54.6),
                    (16, -12, 58),
                    (2.8, -31.6, 51.6),
                    (0, -31.4, 47.6),
                    (0, -10, 45.4),
                    (8, -3, 46),
                    (8.4, -20, 55),
                )
            ],
        )
        for s in (-1, 1)
    ]
    nose = hull('Paws', p.dark, [*pair((2.8, -33, 53.4), (1.4, -34, 50), (2.6, -30, 54.4)), (0, -31, 49.6)])
    out = [torso, *legs, *paws, *haunch, chest, head, *cheek, nose]
    for s in (-1, 1):
        ear = lambda pts: [(s * x, y, z) for x, y, z in pts]
        out.append(
            hull(
                'Fox',
                p.fur,
                ear([(4, -6, 68), (14, -4, 62), (8, 4, 66), (13.4, -1, 83), (11.4, -2.4, 83), (12, 1, 82)]),
            )
        )
        out.append(
            hull('Paws', p.dark, ear([(13.9, -1, 82), (10.8, -2.8, 82), (12, 1.6, 81), (12.8, -0.6, 90)]))
        )
        out.append(hull('Light', p.light, ear([(6.6, -7, 69.4), (12, -6, 66), (11.6, -3, 79), (8, -2, 69)])))
        out.append(
            hull(
                'Eyes',
                INK,
                ear([(6, -18.4, 61.4), (10.4, -14.4, 61.6), (8, -16, 64.4), (8, -13, 60), (6.6, -19, 60.2)]),
            )
        )
    t = np.radians(np.linspace(60, -112, 7))
    path = np.column_stack([26 * np.cos(t) + 1, 26 * np.sin(t) + 2, (4, 5.6, 7, 7.6, 7.2, 6.4, 1)])
    hexagon = lambda name, tint, q, r: tube(name, tint, q, r, 6, ends='flat')
    out += [
        hexagon('Fox', p.fur, path[:6], [5, 7, 9, 9.6, 9, 8]),
        hexagon('Light', p.light, path[5:], [8.1, 1]),
    ]
    return scaled(grounded(out), p.high / 90)


@part(
    id='rainbow_arch_bookends',
    name='Rainbow arch bookends',
    cat='home',
    sub='Sculptures and bookends',
    blurb='Half a rainbow on each side of your books, in four colors of your own.',
    note='The books stand on the thin foot and hold the ends in place.',
    settings=[
        number('high', 'Height', 120, 90, 160, 5, 'mm'),
        number('deep', 'Depth', 60, 40, 100, 5, 'mm'),
        color('one', 'Outer arch', '#c9694a'),
        color('two', 'Second arch', MUSTARD),
        color('three', 'Third arch', CREAM),
        color('four', 'Inner arch', TEAL),
    ],
    look={'tilt': 12, 'turn': 20},
)
def rainbow_arch_bookends(p):
    h, band = p.high, p.high * 0.17
    tints = {'Outer': p.one, 'Second': p.two, 'Third': p.three, 'Inner': p.four}
    quarter = move(rect(600, 600), -300 - 3, 300)
    layers = [
        (
            union(move(rect(h * 0.5, 2.2), h * 0.25 - 3, 1.1), move(rect(5, h), -0.6, h / 2)),
            0,
            p.deep,
            'Outer',
        )
    ]
    for i, name in enumerate(tints):
        r = h - i * band
        arch = inter(diff(circle(r, 120), circle(r - band + 0.01, 120)), quarter)
        layers.append((arch, 0, p.deep - i * 3, name, {'top': 1.4}))
    one = cake(layers, tints)
    other = [b.mirrored() for b in one]
    books = lambda: [
        block('Book', tint, w, p.deep * 1.5, tall, 1, (x, -p.deep / 2 + 6, 2.4))
        for x, w, tall, tint in (
            (11, 20, h * 1.16, NIGHT),
            (30, 16, h * 1.02, CREAM),
            (50, 22, h * 1.22, RED),
            (70, 15, h * 1.08, MOSS),
            (87, 17, h * 1.14, BROWN),
        )
    ]
    up = stand(one, 0, 0) + moved(stand(other), 98) + books()
    return moved(one, h * 0.25) + moved(other, -h * 0.25, -h - 6), up


@part(
    id='dark_academia_bookends',
    name='Dark academia bookends',
    cat='home',
    sub='Sculptures and bookends',
    blurb='A skull and a burned-down candle on old leather books, under gothic arches. For novels that begin in November.',
    note='Put their thin feet under your own books, whose weight holds them.',
    settings=[
        number('high', 'Height', 150, 110, 200, 5, 'mm'),
        check('candle', 'Candle on the second one', True),
        color('arch', 'Arches', '#3a3540'),
        color('books', 'Books', '#6e2f2a'),
        color('second', 'Second book', '#2f4a3c'),
        color('bone', 'Skull, candle and pages', CREAM),
    ],
    look={'tilt': 12, 'turn': 16},
)
def dark_academia_bookends(p):
    w = 84
    side = curve([(w / 2, 84), (w * 0.36, 118), (0, 150)], 12)
    gothic = polygon([(-w / 2, 0), (w / 2, 0), *side, *[(-x, y) for x, y in side[::-1][1:]]])
    lancet = lambda x, y, a, b: move(
        polygon(
            [
                (-a, 0),
                (a, 0),
                (a, b),
                *[(a * np.cos(t) ** 1.4, b + a * 1.7 * np.sin(t)) for t in np.linspace(0.1, 1.57, 8)],
                *[(-a * np.cos(t) ** 1.4, b + a * 1.7 * np.sin(t)) for t in np.linspace(1.5, 0.1, 8)],
                (-a, b),
            ]
        ),
        x,
        y,
    )
    holes = union(lancet(-18, 12, 13, 66), lancet(18, 12, 13, 66), move(circle(9.6), 0, 114))
    panel = [
        (gothic, 0, 7, 'Arches', {'top': 1}),
        (offset(holes, 2.6), 5, 8, None),
        (holes, -1, 9, None),
        (move(diff(shape('flower', 21), circle(2)), 0, 114), 0, 4.6, 'Arches'),
    ]
    panel = stand(cake(panel, {'Arches': p.arch}), 0, 0)
    foot = block('Arches', p.arch, w, 86, 2.2, 3, (0, 36, 0))

    def book(tint, wide, deep, thick, z, turn):
        cover = cake(
            [
                (rect(wide, deep, 2), 0, thick, 'Cover', {'top': 0.8}),
                (inter(move(rect(wide - 3, deep, 1), 5, -4), rect(wide, deep, 2)), 2.4, thick - 2.4, 'Pages'),
                (
                    union(*[move(rect(2, 90), x, 0) for x in (-wide / 2 + 10, wide / 2 - 8)]),
                    thick - 0.01,
                    thick + 0.01,
                    'Trim',
                ),
            ],
            {'Cover': tint, 'Pages': p.bone, 'Trim': MUSTARD},
        )
        return moved(turned([b for b in cover if b.name != 'Trim'], 'z', turn), 0, -32, z)

    books = book(p.books, 74, 52, 17, 0, 2) + book(p.second, 64, 46, 14, 17, -6)
    cranium = f.blend(4, f.egg((0, 2, 24), (15, 18, 15)), f.cube((0, -5, 8), (21, 24, 16), 6))
    sockets = f.mirrored(f.egg((6.2, -16, 19), (4.6, 7, 4.8)))
    teeth = [f.rod((x, -18, 0), (x, -18, 6), 0.7) for x in (-4.5, -1.5, 1.5, 4.5)]
    skull = f.cut(
        cranium,
        sockets,
        f.rod((0, -18, 10), (0, -18, 13.6), 2.6, 1),
        *teeth,
        f.mirrored(f.egg((13, -8, 7), (5, 9, 7))),
        soft=1,
    )
    skull = (
        f.skin('Skull', p.bone, f.above(skull), (-18, -22, 0), (18, 24, 42), 0.8)
        .turned('z', 10)
        .moved(0, -36, 30.6)
    )
    eyes = [
        ball('Sockets', INK, (s * 6.2, -10, 19), (4.4, 4.4, 4.6)).turned('z', 10).moved(0, -36, 30.6)
        for s in (-1, 1)
    ]
    drip = lambda a, r, z: r + 1.3 * np.cos(5 * a) * (z > 12) + 1.6 * np.cos(3 * a + 1) * (z < 12)
    candle = lathe(
        'Candle',
        p.bone,
        [(0, 0), (15, 0), (14.4, 3), (11, 8), (11, 44), (9, 46), (6, 43), (0, 42)],
        80,
        drip,
        2,
    ).moved(4, -36, 30.6)
    wick = tube('Wick', INK, [(4, -36, 72), (4.4, -36, 79)], 1, 8)
    second = [candle, wick] if p.candle else moved([skull, *eyes], 0, 0)
    k = p.high / 150
    one = [*panel, foot, *books, skull, *eyes]
    two = [*panel, foot, *[b.mirrored() for b in books], *second]
    pair = scaled(moved(one, -48) + moved(two, 48), k)
    flame = (
        [lit(lathe('Flame', '#ffc95e', [(0, 76), (2.6, 79), (3, 82), (0, 91)], 20), 1.2).moved(52.4, -36)]
        if p.candle
        else []
    )
    return pair, pair + scaled(flame, k)


@part(
    id='alley_book_nook',
    name='Alley book nook',
    cat='home',
    sub='Sculptures and bookends',
    blurb='A narrow old street between your books, with lit windows, a lantern and a shop with your name.',
    note='Prints standing, in one piece. LED tealights only, behind the arch. Print with tree supports.',
    settings=[
        words('name', 'Shop sign', 'Books', 10),
        number('high', 'Height', 190, 150, 235, 5, 'mm'),
        number('wide', 'Width', 84, 64, 110, 2, 'mm'),
        color('one', 'Left house', '#a5573f'),
        color('two', 'Right house', TEAL),
        color('stone', 'Street and frame', GREY),
        color('light', 'Windows', '#f2c265'),
    ],
    look={'tilt': 10, 'turn': 14},
)
def alley_book_nook(p):
    w, h, deep, t = p.wide, p.high, 112, 3
    tints = {'One': p.one, 'Two': p.two, 'Stone': p.stone, 'Light': p.light, 'Wood': BROWN, 'Sign': CREAM}

    def window(x, y, a=20, b=26):
        pane = union(move(rect(a, b), x, y), move(circle(a / 2), x, y + b / 2))
        bars = union(
            move(rect(1.6, b + a), x, y + a / 4), move(rect(a, 1.6), x, y), move(rect(a, 1.6), x, y + b / 2)
        )
        return [
            (diff(offset(pane, 2.6), pane), t, t + 3, 'Wood', {'top': 0.6}),
            (pane, t - 1.2, t, 'Light'),
            (inter(bars, pane), t, t + 1.4, 'Wood'),
            (move(rect(a + 9, 3), x, y - b / 2 - 3), t, t + 5, 'Stone', {'top': 0.6}),
        ]

    def house(name, flip):
        rng = np.random.default_rng(5 if flip else 2)
        bricks = [
            move(rect(9.4, 4.6), x + (k % 2) * 5.2, y)
            for k, y in enumerate(np.arange(7, h - 4, 6.6))
            for x in np.arange(-deep / 2 + 8, deep / 2 - 10, 11)
            if rng.random() < 0.3
        ]
        door_x = -26 if flip else 26
        door = union(move(rect(25, 44), door_x, 22), move(circle(12.5), door_x, 44))
        bay = [
            *window(-door_x * 0.95, 36, 34, 30),
            *window(-30, h * 0.6),
            *window(28, h * 0.6),
            *window(0, h * 0.82, 18, 16),
        ]
        hole = union(*[offset(l[0], 1) for l in bay if l[3] in ('Wood', 'Stone')], offset(door, 3))
        hole = union([c for c in hole])
        ledge = move(rect(deep, 5), 0, h * 0.42)
        layers = [
            (move(rect(deep, h), 0, h / 2), 0, t, name),
            (soften(diff(union(*bricks), hole, ledge), 0.5, 0), t, t + 1, name),
            (diff(ledge, hole), t, t + 4, 'Wood', {'top': 1}),
            *bay,
        ]
        planks = inter(union(*[move(rect(1, 80), door_x + x, 25) for x in (-6, 0, 6)]), door)
        layers += [
            (diff(offset(door, 2.6), door, move(rect(300, 20), 0, -10)), t, t + 3.4, 'Stone', {'top': 0.6}),
            (door, t, t + 1.6, 'Wood'),
            (planks, t + 1, t + 4, None),
            (move(circle(1.6), door_x + 8, 24), t + 1.6, t + 3, 'Light'),
        ]
        return cake(layers, tints)

    left, right = house('One', False), house('Two', True)
    stones = [
        move(rect(10, 7, 1), x + (k % 2) * 6, y)
        for k, y in enumerate(np.arange(-deep / 2 + 6, deep / 2 - 3, 9))
        for x in np.arange(-w / 2 + 2, w / 2 + 4, 12)
    ]
    street = cake(
        [
            (rect(w, deep), 0, t, 'Stone'),
            (inter(union(*stones), rect(w - 10, deep - 2)), t, t + 1.4, 'Stone'),
        ],
        tints,
    )
    gate = union(move(rect(w * 0.44, h * 0.42), 0, h * 0.21), move(circle(w * 0.22), 0, h * 0.41))
    moon = move(circle(w * 0.14), w * 0.14, h * 0.8)
    back = cake(
        [
            (move(rect(w, h), 0, h / 2), 0, t, 'Night'),
            (move(rect(w, h * 0.62), 0, h * 0.31), t, t + 1.4, 'Stone'),
            (diff(offset(gate, 4), gate, move(rect(300, 20), 0, -10)), t, t + 4, 'Stone', {'top': 0.8}),
            (gate, t - 1, t + 9, None),
            (gate, 0, t, 'Light'),
            (moon, t, t + 1, 'Sign'),
        ],
        {**tints, 'Night': NIGHT},
    )
    opening = union(
        move(rect(w - 12, h - 62), 0, (h - 62) / 2 + 5), move(circle((w - 12) / 2, squash=0.85), 0, h - 57)
    )
    opening = inter(opening, move(rect(w, h), 0, h / 2 + 5))
    name = text(p.name, 12, 'lobster', fit=(w * 0.6, 13), thick=0.2)
    board = move(rect(w * 0.74, 18, 4), 0, h - 16)
    front = cake(
        [
            (diff(move(rect(w + 2 * t, h + 2), 0, h / 2 + 1), opening), 0, t, 'Wood', {'top': 0.8}),
            (board, 0, t + 2, 'Sign', {'top': 0.6}),
            (move(name, 0, h - 16), t + 2, t + 3.2, 'Wood'),
        ],
        tints,
    )
    arm = [
        tube('Lantern', INK, curve([(-w / 2 + 4, 0, 0), (-w / 2 + 14, 0, 7), (-w / 2 + 20, 0, 4)]), 1.2, 8),
        lathe('Light', p.light, [(0, -15), (5, -9), (5.6, 0), (0, 5)], 6).moved(-w / 2 + 20, 0, 0),
    ]
    inside = turned(stand(left, 0, 0), 'z', 90)
    inside = moved(inside, -w / 2 - 0, 0)
    other = moved(turned(stand(right), 'z', -90), w / 2, 0)
    show = (
        inside
        + other
        + street
        + stand(back, 0, deep / 2)
        + stand(front, 0, -deep / 2)
        + moved(arm, 0, -20, h * 0.55)
    )
    return show, [lit(b, 0.9) if b.name == 'Light' else b for b in show]
