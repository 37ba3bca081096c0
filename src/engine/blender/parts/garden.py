"""Parts for the garden and the balcony."""

import numpy as np
from kit import gear, props
from kit.cake import cake
from kit.colors import BLUSH, CREAM, GREEN, INK, MUSTARD, RED, TEAL
from kit.outline import circle, curve, polygon, rect, stroke
from kit.outlines import drawing, shape
from kit.place import moved, turned
from kit.solid import ball, block, lathe, rod, tube
from kit.vessel import dish
from kit.work import diff, inter, move, offset, soften, spin, union

from .registry import part
from .settings import color, number, select


@part(
    id='raised_bed_corner',
    name='Raised bed corner',
    cat='garden',
    sub='Growing',
    blurb='Push four boards into four corners and the raised bed is ready. They stack for deeper beds.',
    note='Print four. ASA or PETG; 4 mm screws through the holes keep it together for years.',
    settings=[
        number('board', 'Board thickness', 24, 12, 45, 0.5, 'mm'),
        number('high', 'Board height', 140, 80, 220, 5, 'mm'),
        select('top', 'Top', 'ball', {'ball': 'Ball', 'acorn': 'Acorn', 'flat': 'Flat, to stack'}),
        color('corner', 'Corner', TEAL),
    ],
    look={'tilt': 30, 'turn': 34},
)
def raised_bed_corner(p):
    # The boards stand on a floor 4 mm thick and end level with the corner piece.
    b, h, t = p.board + 0.6, p.high + 4, 4
    w = b + 2 * t
    peg = min(w - 6, 30)
    long = 62
    # The post stands in the corner of the bed. Two pockets for the boards lead away from it at a right angle.
    post = rect(w, w, 4)
    x_arm = move(rect(long, w), w / 2 + long / 2 - 2, 0)
    y_arm = move(rect(w, long), 0, w / 2 + long / 2 - 2)
    pockets = union(
        move(rect(long + 4, b), w / 2 + long / 2 + 4, 0), move(rect(b, long + 4), 0, w / 2 + long / 2 + 4)
    )
    layers = [
        (soften(union(post, x_arm, y_arm), 1.6, 0), 0, h, 'Corner', {'top': 1.2, 'foot': 0.8}),
        (pockets, 4, h + 9, None),
        (rect(peg, peg, 3), -1, 12 if p.top == 'flat' else 0, None),
        # Two screws per board go in from outside.
        *gear.bores(
            h, [(w / 2 + 36, 2.3, -w / 2 - 1, -w / 2 + 5, way, s * h / 4) for way in 'yz' for s in (-1, 1)]
        ),
    ]
    if p.top == 'flat':
        layers += [(rect(peg - 0.6, peg - 0.6, 3), h, h + 11, 'Corner', {'top': 1})]
    out = cake(layers, {'Corner': p.corner})
    # The ball on top is smaller on high corners, because most printers can print only up to 250 mm high.
    r = min(w * 0.5, (244 - h) / 2.3)
    if p.top == 'ball':
        out.append(
            lathe(
                'Corner',
                p.corner,
                [
                    (0, h - 2),
                    (r * 0.9, h - 2),
                    (r * 0.9, h + 3),
                    (r * 0.5, h + 6),
                    *[(r * np.cos(a), h + 6 + r * 0.82 + r * np.sin(a)) for a in np.linspace(-0.95, 1.5, 18)],
                    (0, h + 6 + r * 1.82),
                ],
                60,
            )
        )
    elif p.top == 'acorn':
        out.append(
            lathe(
                'Corner',
                p.corner,
                [
                    (0, h - 2),
                    (r * 0.9, h - 2),
                    (r * 0.9, h + 2),
                    (r * 0.55, h + 5),
                    (r * 0.98, h + 5 + r * 0.5),
                    (r * 1.02, h + 5 + r * 0.7),
                    (r * 0.82, h + 5 + r * 0.95),
                    *curve(
                        [(r * 0.84, h + 5 + r), (r * 0.66, h + 5 + r * 1.7), (r * 0.1, h + 5 + r * 2.2)], 8
                    ),
                    (0, h + 5 + r * 2.3),
                ],
                60,
            )
        )
    # For the picture: a whole bed with four corners.
    half = h * 1.35
    show = [part_.moved(-half, -half).turned('z', 90 * i) for i in range(4) for part_ in out]
    for i in range(4):
        boards = [
            block(
                'Boards',
                ('#d2a26c', '#c08f58')[k],
                2 * half - w - 4,
                p.board,
                h / 2 - 5,
                1,
                (0, -half, 5 + k * h / 2 - 2),
            )
            for k in (0, 1)
        ]
        show += turned(boards, 'z', 90 * i)
    show.append(block('Soil', '#4a3427', 2 * half - w, 2 * half - w, h - 30, 3, (0, 0, 6)))
    for i, (x, y) in enumerate((x, y) for y in (-0.55, 0, 0.55) for x in (-0.55, 0, 0.55)):
        kind = (x > 0.1) + 2 * (y > 0.1)
        plant = (
            props.lettuce(h * 0.32, 0, ('#8cc152', '#9c4f64')[i % 2])
            if kind == 0
            else [
                ball(
                    'Tomatoes',
                    RED,
                    (h * 0.2 * np.cos(a), h * 0.2 * np.sin(a), h * 0.24 + 4 * a),
                    h * 0.075,
                    16,
                )
                for a in range(6)
            ]
            + props.leaves(h * 0.5, '#4f8f4d', 14)
            if kind > 1
            else props.leaves(h * 0.42, '#6fa04a', 16)
            + [ball('Carrots', '#e8792b', (0, 0, 2), (h * 0.09, h * 0.09, h * 0.07), 16)]
        )
        show += moved(plant, x * half, y * half, h - 25)
    return out, show


@part(
    id='seed_spacing_template',
    name='Seed spacing template',
    cat='garden',
    sub='Growing',
    blurb='Press it on the soil and poke through the holes: carrots, beets and lettuce each get their room.',
    note='A quarter of a square foot, so lay it down four times. Colors tell which holes belong together.',
    settings=[
        number('wide', 'Side', 152, 100, 220, 1, 'mm', hint='152 mm is half a foot.'),
        number('hole', 'Hole', 11, 7, 16, 1, 'mm'),
        color('plate', 'Plate', GREEN),
        color('many', 'Nine plants', '#e8762c'),
        color('four', 'Four plants', MUSTARD),
        color('one', 'One plant', RED),
    ],
    look={'tilt': 54, 'turn': 14},
)
def seed_spacing_template(p):
    w = p.wide
    # Limit the size of the holes by the smallest distance between two of them. That is between a hole for
    # nine plants and one for four.
    near = w * (1 / 3 - 1 / 4) * 2**0.5
    h = min(p.hole, near - 3) / 2
    band = min(3.4, near / 2 - h)
    nine = [(x * w / 3, y * w / 3) for x in (-1, 0, 1) for y in (-1, 0, 1) if (x, y) != (0, 0)]
    four = [(x * w / 4, y * w / 4) for x in (-1, 1) for y in (-1, 1)]
    rings = lambda spots, by: union(*[move(circle(h + by), *s) for s in spots])
    plate = rect(w, w, 9)
    mark = lambda name, x, y, s, a=0: move(spin(shape(name, s), a), x, y)
    s = w * 0.11
    # Pictures between the holes: a carrot for nine plants, a leaf for four, an apple for one.
    tail = move(union(rect(34, 22, 8)), 0, w / 2 + 7)
    body = soften(union(plate, tail), 0, 4)
    layers = [
        (body, 0, 3, 'Plate', {'foot': 0.5}),
        (diff(body, offset(body, -4)), 3, 6, 'Plate', {'top': 0.8}),
        (rings(nine, band), 2, 4.6, 'Nine', {'top': 0.6}),
        (rings(four, band), 2, 4.6, 'Four', {'top': 0.6}),
        (rings([(0, 0)], 4.4), 2, 5.2, 'One', {'top': 0.6}),
        (
            union(*[mark('carrot', x, y, s, 20) for x, y in ((-w / 6, w / 3), (w / 6, -w / 3))]),
            3,
            4,
            'Nine',
            {'top': 0.3},
        ),
        (
            union(*[mark('leaf', x, y, s, 30) for x, y in ((w / 6, w / 3), (-w / 6, -w / 3))]),
            3,
            4,
            'Four',
            {'top': 0.3},
        ),
        (
            union(*[mark('apple', x, y, s * 0.8) for x, y in ((-w / 3, w / 6), (w / 3, -w / 6))]),
            3,
            4,
            'One',
            {'top': 0.3},
        ),
        (union(rings(nine + four, 0), circle(h * 1.2), move(rect(20, 8, 4), 0, w / 2 + 9)), -1, 20, None),
    ]
    out = cake(layers, {'Plate': p.plate, 'Nine': p.many, 'Four': p.four, 'One': p.one})
    # For the picture: the template on a bed with the first seedlings.
    bed = cake(
        [
            (rect(w + 44, w + 52, 12), -16, -0.4, 'Soil', {'top': 3}),
            *[(move(rect(w + 30, 3, 1.4), 0, y), -0.8, 0.6, 'Soil') for y in (-w / 2 - 16, w / 2 + 20)],
        ],
        {'Soil': '#5a3f2c'},
    )
    sprouts = [
        b
        for x, y in nine
        for b in (
            ball('Sprout', '#8cc152', (x - 5, y, 11), (6, 3.4, 1.6), 16),
            ball('Sprout', '#7ab33f', (x + 5, y + 1, 12), (6, 3.4, 1.6), 16),
            rod('Stem', '#8cc152', (x, y, -2), (x, y, 11), 1.1),
        )
    ]
    return out, lambda: out + bed + sprouts


@part(
    id='butterfly_feeder',
    name='Butterfly feeder',
    cat='garden',
    sub='Birds and bees',
    blurb='A big blossom with a cup of sugar water. Butterflies land on the petals; hang it between real flowers.',
    note='One part sugar, ten parts water, on a sponge so that nobody drowns. Rinse every two days. The stick may be 6 mm thick.',
    settings=[
        number('wide', 'Width', 150, 100, 220, 5, 'mm'),
        number('petals', 'Petals', 8, 5, 12),
        select('hang', 'Place', 'hang', {'hang': 'To hang up', 'stake': 'For a stick in the bed'}),
        color('petals_color', 'Petals color', BLUSH),
        color('middle', 'Cup', MUSTARD),
    ],
    look={'tilt': 30, 'turn': 16, 'wall': True},
)
def butterfly_feeder(p):
    r, n = p.wide / 2, p.petals
    c = r * 0.34
    wide = min(r * 0.62, 2 * np.pi * r * 0.62 / n * 1.04)
    petal = lambda by, long: polygon(
        [
            (q * long, s)
            for q, s in [
                (0.1, wide * 0.2 - by),
                (0.4, wide * 0.42 - by),
                (0.72, wide * 0.5 - by),
                (0.92, wide * 0.34 - by),
                (1 - by / long, 0),
            ]
        ]
        + [
            (q * long, -s)
            for q, s in [
                (0.92, wide * 0.34 - by),
                (0.72, wide * 0.5 - by),
                (0.4, wide * 0.42 - by),
                (0.1, wide * 0.2 - by),
            ]
        ]
    )
    one = soften(petal(0, r), wide * 0.16, 0)
    flower = soften(union(circle(c + 6), *[spin(one, 360 * i / n) for i in range(n)]), 0, 2)
    veins = union(
        *[
            spin(
                union(
                    stroke([(c + 8, 0), (r * 0.86, 0)], [2, 1.2]),
                    stroke([(c + 8, 2), (r * 0.72, wide * 0.2)], [1.6, 1]),
                    stroke([(c + 8, -2), (r * 0.72, -wide * 0.2)], [1.6, 1]),
                ),
                360 * i / n,
            )
            for i in range(n)
        ]
    )
    # Each petal rises to its tip like a shallow dish. The feeder hangs from three strings that are spread
    # around it, so that the sugar water doesn't tip out.
    strings = [360 * round(i * n / 3) / n for i in range(3)]
    holes = union(*[spin(move(circle(2.2), r * 0.88), a) for a in strings]) if p.hang == 'hang' else []
    layers = [
        (flower, 0, 4, 'Petals', {'top': 1, 'foot': 0.6}),
        (veins, 3.2, 9, None),
        (circle(c + 3), 0, 17, 'Cup', {'top': 1.4}),
        (circle(c), 3, 30, None),
        (holes, -1, 30, None),
    ]
    if p.hang == 'stake':
        layers = [
            (flower, 0, 4, 'Petals', {'top': 1, 'foot': 0.6}),
            (veins, 3.2, 9, None),
            (circle(c + 3), 0, 17, 'Cup', {'top': 1.4}),
            (circle(c), 3, 30, None),
            (circle(8), 0, 16, 'Cup', {'top': 1}),
            (circle(3.2), -1, 13, None),
        ]
    out = cake(layers, {'Petals': p.petals_color, 'Cup': p.middle})
    sponge = cake(
        [
            (
                diff(circle(c - 1), circle(8.5)) if p.hang == 'stake' else circle(c - 1),
                3,
                15.4,
                'Sponge',
                {'top': 1.4},
            )
        ],
        {'Sponge': '#7fc4c9'},
    )

    def butterfly(size_, tint, x, y, z, a):
        wings, lines = drawing('butterfly', size_)
        half = [
            cake(
                [
                    (inter(wings, move(rect(999, 999), s * 499.5, 0)), 0, 1.2, 'Wings'),
                    (inter(lines, move(rect(999, 999), s * 499.5, 0)), 1.2, 1.6, 'Marks'),
                ],
                {'Wings': tint, 'Marks': CREAM},
            )
            for s in (-1, 1)
        ]
        bodies = [b.turned('y', -s * 38) for s, q in zip((-1, 1), half) for b in q] + [
            ball('Body', INK, (0, 0, 1), (size_ * 0.035, size_ * 0.3, size_ * 0.04), 14)
        ]
        return [b.turned('z', a).moved(x, y, z) for b in bodies]

    guests = butterfly(r * 0.8, '#e8762c', r * 0.5, -r * 0.34, 7, 50) + butterfly(
        r * 0.62, '#4f7fc4', -r * 0.46, r * 0.2, 7, -60
    )
    show = []
    if p.hang == 'hang':
        tops = [spin([np.array([(r * 0.88, 0.0)])], a)[0][0] for a in strings]
        show = [tube('Cord', '#b9784a', [(x, y, 3), (0, 0, r * 1.5)], 0.9, 8) for x, y in tops] + [
            tube('Cord', '#b9784a', [(0, 0, r * 1.5), (0, 0, r * 1.9)], 0.9, 8)
        ]
    else:
        show = [rod('Stick', '#7fae58', (0, 0, -r * 1.4), (0, 0, 10), 3)]
    return out, out + sponge + guests + show


@part(
    id='railing_planter_hook',
    name='Balcony railing hook',
    cat='garden',
    sub='Yard and decor',
    blurb='Carries a flower box on the balcony railing, inside or outside. The curl below keeps it from swinging.',
    note=(
        'Two or three for a box of up to 8 kg. ASA or PETG, 6 walls. Where the bars stand back below the handrail, '
        'pad the gap. Above a street secure the box with a cord too.'
    ),
    settings=[
        number('rail', 'Railing thickness', 45, 15, 75, 1, 'mm'),
        number('box', 'Flower box depth', 130, 90, 150, 5, 'mm'),
        number('wide', 'Hook width', 24, 16, 40, 1, 'mm'),
        color('hook', 'Hooks', INK),
    ],
    look={'tilt': 14, 'turn': 40, 'wall': True},
)
def railing_planter_hook(p):
    t, s, g, b = 11, 7, p.rail + 1, p.box + 2
    # The hook as seen from the side, with the flower box on the right. The railing is on the left of x = 0,
    # and its top is at y = 0. The upright and the bar below the box carry the weight, so they are thick.
    drop = 118
    bar = lambda x0, y0, x1, y1: move(rect(x1 - x0, y1 - y0), (x0 + x1) / 2, (y0 + y1) / 2)
    line = union(
        bar(-g - s, -60, -g, t),
        bar(-g - s, 0, t, t),
        bar(0, -drop - 50, t, t),
        bar(0, -drop - t / 2, b + t + s, -drop + t / 2),
        bar(b + t, -drop, b + t + s, -drop + 42),
        move(circle(5.5), b + t + s / 2, -drop + 42),
    )
    turn = np.linspace(0, 3.3 * np.pi, 46)
    curl = lambda x, y, r, s: stroke(
        np.column_stack([x + s * r * (1 - turn / 13) * np.cos(turn), y + r * (1 - turn / 13) * np.sin(turn)]),
        [6, 4],
    )
    brace = stroke(curve([(t / 2, -drop - 44), (b * 0.3, -drop - 30), (b * 0.72, -drop)]), 8)
    side = soften(union(line, brace, curl(b * 0.21, -drop - 13.5, 10.5, 1)), 1.5, 1.6)
    one = cake([(side, 0, p.wide, 'Hook', {'top': 1, 'foot': 0.6})], {'Hook': p.hook})
    place = lambda x: [q.turned('x', 90).turned('z', -90).moved(x) for q in one]
    up = place(-72) + place(96)
    rail = [block('Railing', '#e9e2d2', 300, p.rail, 14, 3, (0, g / 2, -14))]
    rail += [
        rod('Railing', '#e9e2d2', (x, g / 2, -200), (x, g / 2, -10), 5) for x in np.arange(-130, 131, 32)
    ]
    box_ = [
        dish('Box', '#c9694a', rect(236, b - 26, 8), 104, 11, 4, 4).moved(0, -t - b / 2 - 1, -drop + t / 2),
        block('Soil', '#4a3427', 238, b - 24, 10, 8, (0, -t - b / 2 - 1, -drop + 88)),
    ]
    flowers = [
        q
        for i, x in enumerate((-88, -44, 0, 44, 88))
        for q in moved(
            props.blooms(66 + 8 * (i % 2), (RED, BLUSH, CREAM, MUSTARD)[i % 3 : i % 3 + 2], 7, 0.45, 15)
            + props.leaves(38, '#5c9a4b', 9),
            x,
            -t - b / 2,
            -drop + 96,
        )
    ]
    return one, up + rail + box_ + flowers
