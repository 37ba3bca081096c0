"""Parts for plants: hydroponics, pots, supports and tools."""

import numpy as np
from kit import field as f
from kit import props
from kit.cake import cake, leaning
from kit.colors import BLUSH, BROWN, CREAM, GREEN, INK, LILAC, MUSTARD, RED, TEAL, WOOD
from kit.outline import arc, circle, curve, half, polygon, rect, stroke
from kit.outlines import shape
from kit.place import moved, row, scaled, stand, stick, turned, wrapped
from kit.solid import ball, cup, lathe, rod, tube
from kit.text import text
from kit.vessel import planter
from kit.work import both, box, diff, inter, move, offset, size, soften, spin, union

from .registry import part
from .settings import check, color, number, select
from .settings import text as words

CLAY = '#c9694a'


def roots(radius, z, long):
    out = []
    for i in range(9):
        a = i * 2.4
        path = [
            (
                radius * 0.6 * np.cos(a) * (1 + 0.3 * t) + 2 * np.sin(7 * t + i),
                radius * 0.6 * np.sin(a) * (1 + 0.3 * t),
                z - long * t * (0.7 + 0.3 * (i % 3) / 2),
            )
            for t in np.linspace(0, 1, 12)
        ]
        out.append(tube('Roots', '#efe4cd', path, [1.1, 0.8, 0.4], 6))
    return out


def clay(radius, z, count=44):
    return [
        ball(
            'Clay',
            ('#b5654a', '#9c5540')[i % 2],
            (
                radius * np.sqrt((i + 0.5) / count) * np.cos(i * 2.4),
                radius * np.sqrt((i + 0.5) / count) * np.sin(i * 2.4),
                z,
            ),
            radius * 0.17,
            10,
        )
        for i in range(count)
    ]


def net(name, tint, top, low, high, bars=16, floors=3, wall=1.8):
    """A conical basket with slots all around and in its floor."""
    r = lambda a, z: low + (top - low) * np.clip(z / high, 0, 1)
    mean = (top + low) / 2
    long = 2 * np.pi * mean
    step = long / bars
    tall = (high - 10) / floors
    slots = [
        move(
            rect(step * 0.56, tall - 3.4, step * 0.26),
            (i + 0.5) * step - long / 2,
            -high / 2 + 6 + (k + 0.5) * tall,
        )
        for i in range(bars)
        for k in range(floors)
    ]
    side = wrapped(
        [(rect(long, high), -wall, 0, name), ([q for s in slots for q in s], -9, 9, None)],
        {name: tint},
        (mean, r),
        high / 2,
        2,
    )
    # Straight slots, which leave straight bars in the floor of the basket. When it prints upside down, the
    # printer can bridge such bars.
    rays = inter(circle(low * 0.84), union(*[move(rect(99, 4.4), 0, y) for y in np.arange(-56, 57, 8)]))
    return side + cake([(circle(low - 0.2), 0, 2, name), (rays, -1, 9, None)], {name: tint})


@part(
    id='net_cup',
    name='Net cup',
    cat='plants',
    sub='Hydroponics',
    blurb='The basket for water gardens: roots grow out through the slots, the rim hangs in any hole.',
    note='PETG: PLA gets brittle in nutrient solution.',
    settings=[
        number('hole', 'Hole that it hangs in', 50, 30, 100, 1, 'mm'),
        number('high', 'Height', 55, 30, 100, 1, 'mm'),
        number('bars', 'Bars', 16, 10, 24, 2),
        color('cup', 'Cup', INK),
    ],
    look={'tilt': 20, 'turn': 16},
)
def net_cup(p):
    r = p.hole / 2 - 0.47
    body = net('Cup', p.cup, r, r * 0.72, p.high, p.bars)
    # The cup gets narrower towards the bottom, so its wall is further in where the rim begins.
    low = r - 0.28 * r * 4.6 / p.high
    far = r + 5 - low
    lip = lambda by: diff(circle(low + by), circle(low - 1.8))
    rim = cake(
        leaning(lip, p.high - 4.6, p.high + far - 3.6, 'Cup', far, top=0.5),
        {'Cup': p.cup},
    )
    one = body + rim
    full = (
        one
        + clay(r * 0.8, p.high - 7)
        + props.lettuce(r * 1.5, p.high - 4)
        + roots(r * 0.9, p.high * 0.3, p.high * 0.3)
    )
    return one, full + moved(one, 2.5 * r + 8, -r * 0.9)


@part(
    id='kratky_jar_lid',
    name='Jar lid for a water garden',
    cat='plants',
    sub='Hydroponics',
    blurb='Lettuce from a mason jar, without a pump or soil. The basket is built into the lid, and a hole lets you top up the water.',
    note='Wrap the jar in paper or paint it: light makes algae grow. Supports help inside the lid.',
    settings=[
        select('jar', 'Jar', 'wide', {'wide': 'Wide mouth (86 mm)', 'regular': 'Regular mouth (70 mm)'}),
        number('basket', 'Basket depth', 50, 30, 80, 5, 'mm'),
        words('label', 'Label', 'Lettuce', 12),
        color('lid', 'Lid', RED),
        color('ink', 'Label color', CREAM),
    ],
    look={'tilt': 16, 'turn': 8},
)
def kratky_jar_lid(p):
    r = (87 if p.jar == 'wide' else 71) / 2
    n, rim = r * 0.56, 19.0
    hole = move(circle(n), 0, r * 0.14)
    refill = move(circle(r * 0.13 + 1), r * 0.5, -r * 0.58)
    # The lid prints upside down, with the basket and the rim growing upwards.
    top = cake(
        [
            (circle(r + 3), 0, 3, 'Lid', {'foot': 0.8}),
            (diff(circle(r + 3), circle(r + 0.3)), 3, rim, 'Lid', {'top': 0.5}),
            (union(hole, refill), -1, 4, None),
        ],
        {'Lid': p.lid},
    )
    word = text(p.label, 10, 'pacifico', fit=(r * 1.7, 13), thick=0.2)
    top += [
        b.turned('y', 180).moved(0, 0, rim)
        for b in stick(cake([(word, 0, 1.6, 'Label')], {'Label': p.ink}), r + 3, rim / 2 - 0.4)
    ]
    basket = [
        b.turned('x', 180).moved(0, r * 0.14, p.basket)
        for b in net('Lid', p.lid, n + 0.6, n * 0.75, p.basket, 14)
    ]
    flat = top + basket
    up = moved(turned(flat, 'y', 180), 0, 0, 3)
    h, w = r * 2.5, r * 1.16
    line = [(0, -h), (w - 6, -h), (w, -h + 6), (w, -r * 0.9), (r * 0.99, -r * 0.5), (r * 0.99, 0), (0, 0)]
    glass = [
        lathe('Jar', '#d3e7e6', line, 72),
        lathe('Water', '#8fc4d2', [(0, -h + 5), (w + 0.3, -h + 7), (w + 0.3, -h * 0.56), (0, -h * 0.56)], 72),
    ]
    # For the picture: roots that are visible through the glass.
    strands = union(
        *[
            stroke(
                curve(
                    [
                        (x * 0.35, 34),
                        (x * 0.6 + 3, 12),
                        (x, -6 - (i % 3) * 7),
                        (x * 1.15 - 3, -22 - (i % 2) * 9),
                    ]
                ),
                [2.4, 1.6, 0.9],
            )
            for i, x in enumerate(np.linspace(-r * 0.62, r * 0.62, 8))
        ]
    )
    glass += stick(cake([(strands, 0, 1.2, 'Roots', {'top': 0.4})], {'Roots': '#fbf4e2'}), w + 0.4, -h * 0.6)
    return flat, up + glass + moved(props.lettuce(r * 1.25, 2) + clay(n * 0.85, 1, 30), 0, r * 0.14)


@part(
    id='hydro_tower_pot',
    name='Hydroponic tower pot',
    cat='plants',
    sub='Hydroponics',
    blurb='Stack as many as you like: every floor feeds three plants, and the water trickles down inside.',
    note='PETG. A small pump in the bucket below lifts the water to the top.',
    settings=[
        number('wide', 'Tower width', 90, 70, 120, 5, 'mm'),
        number('cup', 'Net cup hole', 44, 34, 52, 1, 'mm'),
        number('pockets', 'Pockets', 3, 2, 4),
        color('tower', 'Tower', CREAM),
        color('ring', 'Second color', TEAL),
    ],
    look={'tilt': 12, 'turn': 0},
    fits='Basket, Ring, Tower',
)
def hydro_tower_pot(p):
    r, c = p.wide / 2, p.cup / 2
    h = c * 2 + 62
    # The pockets lean outwards at 45 degrees, so they need no supports.
    dirs = [np.radians(360 * i / p.pockets - 90) for i in range(p.pockets)]
    foot, far = r * 0.5, r + c * 0.9
    z1 = h - 14
    arm = lambda a, q, end=0.0: f.rod(
        (foot * np.cos(a), foot * np.sin(a), z1 - (far - foot) * 1.05),
        ((far + end) * np.cos(a), (far + end) * np.sin(a), z1 + end * 1.05),
        q,
    )
    shell = f.rod((0, 0, -40), (0, 0, h + 40), r)
    slab = lambda q: np.maximum(q[:, 2] - h, -q[:, 2])
    outer = f.blend(7, shell, *[arm(a, c + 3) for a in dirs])
    inner = f.blend(0, f.rod((0, 0, -60), (0, 0, h + 60), r - 3), *[arm(a, c, 40) for a in dirs])
    mouths = lambda q: np.max(
        [(q @ np.array((np.cos(a), np.sin(a), 1.05))) - (far + z1 * 1.05) for a in dirs], 0
    )
    body = f.cut(f.common(outer, slab, mouths), inner)
    reach = far + c + 4
    tower = f.skin('Tower', p.tower, body, (-reach, -reach, 0), (reach, reach, h + 2), 1.6)
    # The collar connects two floors of the tower. It plugs into the floor below and holds the one above like
    # a saucer that slopes inwards. If the joint reached up inside the walls instead, water that runs down
    # them would seep out.
    inside, seat, out = r - 3.4, r + 0.4, r + 2.8
    line = [
        (r - 6, 0),
        (inside, 0),
        (inside, 7),
        (r - 1, 9.4),
        # The collar is narrow here, because the rims of the net cups come close.
        (r - 1, 12.6),
        (out, 16.4),
        (out, 28),
        (seat, 28),
        (seat, 17.7),
        (r - 6, 11.3),
    ]
    collar = [lathe('Ring', p.ring, line, 96)]
    # With three pockets, the collar fits between two of them on the print bed.
    x, far_off = c + r + 18, 2 * r + 7
    low = min(r - reach, -np.sqrt(max(0, far_off**2 - x**2)))
    spot = moved(collar, x, low) if p.pockets == 3 else moved(collar, reach + r + 6)
    basket = lathe(
        'Basket', INK, [(0, -50), (c * 0.7, -50), (c - 0.6, 0), (c + 4, 0), (c + 4, 2), (0, 2)], 48
    )
    show = [
        lathe(
            'Bucket',
            p.ring,
            [(0, -r * 1.25), (r * 1.6, -r * 1.25), (r * 1.85, -8), (r * 1.95, -8), (r * 1.95, -2), (0, -2)],
            60,
        )
    ]
    for k in range(3):
        green = []
        for i, a in enumerate(dirs):
            head = props.lettuce(c * 2.1, 0, ('#8cc152', '#a6c957', '#9c4f64')[(i + k) % 3])
            if (i + k) % 3 == 1:
                head += [
                    ball(
                        'Berries',
                        '#d8392b',
                        (c * 1.3 * np.cos(b), c * 1.3 * np.sin(b), c * 0.9),
                        (6, 6, 8),
                        14,
                    )
                    for b in np.arange(0, 6, 1.05)
                ]
            green += [
                b.turned('y', 36)
                .turned('z', np.degrees(a))
                .moved(far * 0.98 * np.cos(a), far * 0.98 * np.sin(a), z1 - 2)
                for b in head
            ]
            lean = np.degrees(np.arctan(1 / 1.05))
            green.append(
                basket.turned('y', lean)
                .turned('z', np.degrees(a))
                .moved(far * np.cos(a), far * np.sin(a), z1 + 0.3)
            )
        show += [
            b.turned('z', 180 / p.pockets * k).moved(0, 0, k * (h + 10))
            for b in [tower, *(moved(collar, 0, 0, h - 7.4) if k < 2 else []), *green]
        ]
    return [tower, *spot], show + moved(props.lettuce(r * 1.2, 0, '#a6c957'), 0, 0, 3 * h + 20)


@part(
    id='orchid_pot',
    name='Orchid pot',
    cat='plants',
    sub='Pots and supports',
    blurb='Orchids breathe with their roots. This pot lets air in on all sides and has a saucer for the rest.',
    settings=[
        number('wide', 'Width', 110, 80, 180, 5, 'mm'),
        number('high', 'Height', 105, 70, 170, 5, 'mm'),
        select('holes', 'Openings', 'leaf', {'leaf': 'Petals', 'round': 'Round'}),
        color('pot', 'Pot', LILAC),
        color('saucer', 'Saucer', CREAM),
    ],
    look={'tilt': 12, 'turn': 14},
)
def orchid_pot(p):
    r, h = p.wide / 2, p.high
    radius = lambda a, z: r * (0.74 + 0.26 * np.sin(np.clip(z / h, 0, 1) * np.pi / 2))
    mean = r * 0.9
    long = 2 * np.pi * mean
    n = 12
    step = long / n
    one = (
        (lambda k: circle(step * 0.26, squash=2.0 if k == 1 else 1.5))
        if p.holes == 'leaf'
        else (lambda k: circle(step * (0.3 if k == 1 else 0.22)))
    )
    holes = [
        q
        for i in range(n)
        for k, z in enumerate((0.22, 0.5, 0.78))
        for q in move(one(k), (i + 0.5 * (k == 1) + 0.25) * step - long / 2, (z - 0.5) * h)
    ]
    wall = wrapped(
        [(rect(long, h), -3, 0, 'Pot'), (holes, -9, 9, None)],
        {'Pot': p.pot},
        (mean, radius),
        h / 2 + 0.03,
        2.4,
    )
    base = cake(
        [
            (circle(r * 0.74 - 0.3), 0, 3, 'Pot'),
            *[(spin(move(rect(r * 0.3, 5, 2.4), r * 0.42), 45 * i), -1, 9, None) for i in range(8)],
            (diff(circle(r + 1.4), circle(r - 3)), h - 4, h + 1, 'Pot', {'top': 1.4, 'foot': 1.4}),
        ],
        {'Pot': p.pot},
    )
    dish = lathe('Saucer', p.saucer, cup([(r * 0.86, 0), (r * 1.0, 7), (r * 1.04, 14)], 2.6, 2.4), 96)
    bark = [
        ball(
            'Bark',
            ('#7d5a36', '#9a7045', '#5f4329')[i % 3],
            (
                r * 0.86 * np.sqrt((i + 0.5) / 60) * np.cos(i * 2.4),
                r * 0.86 * np.sqrt((i + 0.5) / 60) * np.sin(i * 2.4),
                h - 10 + i % 3,
            ),
            (r * 0.14, r * 0.1, r * 0.08),
            8,
        ).turned('z', 0)
        for i in range(60)
    ]
    show = wall + base + bark + moved(orchid(h * 1.35), 0, 0, h - 8)
    return wall + base + [dish.moved(2.1 * r + 10)], moved(show, 0, 0, 2.6) + [dish]


def orchid(high):
    """For the picture: an orchid with broad leaves and an arching stem with blossoms."""
    out = [
        props.leafy(high * 0.5, high * 0.16, b, '#4b8a4a').turned('z', a)
        for a, b in ((-10, 18), (170, 22), (75, 40), (-100, 34), (215, 48))
    ]
    stem = curve(
        [
            (0, 0, 0),
            (-high * 0.03, 0, high * 0.5),
            (high * 0.06, 0, high * 0.92),
            (high * 0.32, -2, high * 1.0),
            (high * 0.52, -4, high * 0.84),
        ],
        10,
    )
    out.append(tube('Stem', '#6b8a45', stem, high * 0.011, 10))
    petal = ball('Petals', '#e7a6c8', (0, high * 0.062, 0), (high * 0.045, high * 0.062, high * 0.012), 16)
    for share, k in ((0.55, 1), (0.68, 1.05), (0.81, 1), (0.92, 0.8), (1, 0.6)):
        at = stem[int(share * (len(stem) - 1))]
        head = [petal.turned('z', 72 * i).scaled(k) for i in range(5)] + [
            ball('Lip', '#b5407a', (0, -high * 0.012, high * 0.012), high * 0.02 * k, 12)
        ]
        out += [
            b.turned('x', 78).turned('z', 10).moved(at[0], at[1] - high * 0.03, at[2] - high * 0.02)
            for b in head
        ]
    return out


@part(
    id='moss_pole',
    name='Moss pole',
    cat='plants',
    sub='Pots and supports',
    blurb='Climbing plants root in the moss inside and grow bigger leaves. Pieces stack, so the pole grows with them.',
    note='Fill it with damp sphagnum moss. Pieces plug into each other, the crossed spike plugs in below.',
    holds=False,
    settings=[
        number('wide', 'Width', 55, 35, 80, 1, 'mm'),
        number('high', 'Height of a piece', 170, 100, 230, 5, 'mm'),
        number('mesh', 'Mesh', 15, 11, 22, 1, 'mm'),
        check('spike', 'Spike for the soil', True),
        color('pole', 'Pole', BROWN),
    ],
    look={'tilt': 8, 'turn': 16},
)
def moss_pole(p):
    r, h = p.wide / 2, p.high
    long = 2 * np.pi * r
    n = max(5, round(long / p.mesh))
    step = long / n
    rows = int((h - 16) / step / 0.87)
    holes = [
        q
        for k in range(rows)
        for i in range(n)
        for q in move(
            spin(polygon(arc(step * 0.46, 0, 300, 6)), 30),
            (i + 0.5 * (k % 2) + 0.25) * step - long / 2,
            -h / 2 + 10 + (k + 0.5) * step * 0.87,
        )
    ]
    pole = wrapped([(rect(long, h), -2.2, 0, 'Pole'), (holes, -9, 9, None)], {'Pole': p.pole}, r, h / 2, 3)
    rim = cake(
        [
            (diff(circle(r + 0.8), circle(r - 2.4)), 0, 4, 'Pole'),
            (diff(circle(r + 0.8), circle(r - 2.4)), h - 4, h, 'Pole', {'foot': 0.8}),
            (diff(circle(r - 0.1), circle(r - 2.4)), h - 3, h, 'Pole'),
        ],
        {'Pole': p.pole},
    )
    # A plug at the top of the pole. The foot of the next piece slips over it.
    plug = [
        (r - 4.6, h - 4.6),
        (r - 2.2, h - 7),
        (r - 2.2, h - 0.2),
        (r - 2.7, h),
        (r - 2.7, h + 7),
        (r - 3.4, h + 8),
        (r - 4.6, h + 8),
    ]
    out = [*pole, *rim, lathe('Pole', p.pole, plug, 60)]
    flat = list(out)
    if p.spike:
        # The spike of the pole consists of two blades that slot into each other. They are long enough to hold
        # a pole full of wet moss in loose soil.
        a, b = r - 2.8, r + 0.8
        blade = polygon(
            [(-a, 20), (a, 20), (a, 0), (b, 0), (b, -6), (5, -95), (-5, -95), (-b, -6), (-b, 0), (-a, 0)]
        )
        for i, cut in enumerate((move(rect(3.3, 99), 0, 11), move(rect(3.3, 99), 0, -88))):
            flat += moved(
                cake([(diff(blade, cut), 0, 3, 'Pole')], {'Pole': p.pole}), 2 * r + 14, 98 - 123 * i
            )
    moss = [
        f.skin(
            'Moss',
            '#8f9a4e',
            f.above(f.rough(f.rod((0, 0, 4), (0, 0, h - 8), r - 2.6), 1.6, 6)),
            (-r, -r, 0),
            (r, r, h + 12),
            1.8,
        )
    ]
    pot = [
        lathe(
            'Pot',
            CREAM,
            [
                (0, -r * 2.1),
                (r * 1.5, -r * 2.1),
                (r * 2.0, -4),
                (r * 2.0, 4),
                (r * 1.86, 4),
                (r * 1.8, -6),
                (0, -6),
            ],
            72,
        ),
        *props.soil(r * 1.82, -3),
    ]
    leaves = []
    for i, (z, a, s) in enumerate(
        ((0.12, -150, 0.72), (0.28, -40, 0.85), (0.46, -128, 0.95), (0.64, -56, 1.05), (0.84, -110, 1.15))
    ):
        size_ = r * 2.5 * s
        leaf = cake(
            [(move(shape('monstera', size_), 0, -size_ * 0.62), 0, 1.6, 'Leaf', {'top': 0.5})],
            {'Leaf': ('#3f7f49', '#4f9450')[i % 2]},
        )
        c, q = np.cos(np.radians(a)), np.sin(np.radians(a))
        at = ((r + 16) * c, (r + 16) * q, h * z + 22)
        leaves += [b.turned('x', 58).turned('z', a + 90).moved(*at) for b in leaf]
        leaves.append(
            tube(
                'Stem',
                '#5c8a4a',
                curve(
                    [(r * 0.95 * c, r * 0.95 * q, h * z - 6), ((r + 10) * c, (r + 10) * q, h * z + 12), at]
                ),
                1.7,
                8,
            )
        )
    return flat, out + moss + pot + leaves


@part(
    id='pot_trellis',
    name='Pot trellis',
    cat='plants',
    sub='Pots and supports',
    blurb='A little climbing frame for the windowsill: ivy, hoya and sweet peas find their own way up.',
    settings=[
        select(
            'form', 'Shape', 'moon', {'moon': 'Moon', 'heart': 'Heart', 'leaf': 'Leaf', 'ladder': 'Ladder'}
        ),
        number('wide', 'Width', 120, 70, 170, 5, 'mm'),
        number(
            'legs', 'Leg length', 75, 40, 110, 5, 'mm', hint='Shorter below a large trellis: 250 mm in all.'
        ),
        color('trellis', 'Trellis', MUSTARD),
    ],
    look={'tilt': 8, 'turn': 14},
)
def pot_trellis(p):
    w, t = p.wide, 4.4
    r = w / 2
    if p.form == 'moon':
        full = circle(r, 96)
        inside = diff(full, move(circle(r * 0.74, 96), r * 0.16, r * 0.1))
        bars = union(
            *[
                stroke([(0, 0), (1.2 * r * np.cos(a), 1.2 * r * np.sin(a))], 3)
                for a in np.radians(np.arange(110, 350, 22))
            ]
        )
        cells = union(diff(inside, offset(inside, -3.6)), inter(bars, inside))
        star = move(soften(shape('star', r * 0.46), 0.8, 0.8), r * 0.36, r * 0.18)
        hang = inter(move(rect(3, 2 * r), r * 0.36, r * 1.1), full)
        body = union(cells, star, hang)
    elif p.form == 'heart':
        full = shape('heart', w)
        small = offset(full, -r * 0.36)
        body = union(
            diff(full, offset(full, -t)),
            diff(small, offset(small, -3)),
            inter(
                union(
                    rect(3, 2 * w),
                    stroke([(-w, -w * 0.7), (w, w * 0.9)], 3),
                    stroke([(w, -w * 0.7), (-w, w * 0.9)], 3),
                ),
                diff(full, offset(small, -1)),
            ),
        )
    elif p.form == 'leaf':
        full = half(
            [
                (0, r * 1.25, 1),
                (r * 0.62, r * 0.55),
                (r * 0.74, -r * 0.2),
                (r * 0.34, -r * 0.95),
                (0, -r * 1.15, 1),
            ],
            12,
        )
        veins = both(
            union(
                *[
                    stroke(curve([(0, y), (r * 0.4, y + r * 0.24), (r, y + r * 0.42)]), 3)
                    for y in np.linspace(-r * 0.95, r * 0.7, 6)
                ]
            )
        )
        body = union(diff(full, offset(full, -t)), inter(union(veins, rect(4, 9 * r)), full))
    else:
        body = union(
            both(stroke([(r * 0.5, -r), (r * 0.82, r * 1.3)], t)),
            stroke([(0, -r), (0, r * 1.4)], 3.4),
            *[
                stroke([(-r * (0.56 + 0.14 * i), y), (r * (0.56 + 0.14 * i), y)], 3.4)
                for i, y in enumerate(np.linspace(-r * 0.66, r * 1.16, 5) * 1.0)
            ],
        )
    low = box(body)[1]
    long = min(p.legs, 250 - size(body)[1])
    x = {'moon': r * 0.42, 'heart': r * 0.16, 'leaf': r * 0.14, 'ladder': r * 0.5}[p.form]
    base = {'moon': low + r * 0.12, 'heart': low + r * 0.2, 'leaf': low + r * 0.14, 'ladder': low + 3}[p.form]
    legs = both(stroke([(x, base + 2), (x * 0.94, low - long)], [5.4, 5, 2.4]))
    flat = cake([(union(body, legs), 0, 4, 'Trellis', {'top': 1, 'foot': 0.4})], {'Trellis': p.trellis})
    up = stand(flat, 0, 2, -low)
    pot = [
        lathe(
            'Pot',
            CLAY,
            [(0, -long - 8), (30, -long - 8), (40, -14), (44, -14), (44, 2), (40, 2), (39, -7), (0, -7)],
            72,
        ),
        *props.soil(39, -4),
    ]
    vine = []
    for s, phase in ((-1, 0), (1, 1.4)):
        t_ = np.linspace(0, 1, 60)
        z = t_ * w * 0.98
        edge = r * 0.34 + r * 0.55 * np.sin(np.pi * np.clip(t_ * 0.98, 0, 1)) ** 0.8
        path = np.column_stack([s * edge * (0.86 + 0.1 * np.sin(9 * t_)), 4 * np.sin(16 * t_ + phase), z - 4])
        vine.append(tube('Vine', '#4f8f4d', path, [1.5, 1], 8))
        for k in range(4, 58, 5):
            leaf = props.leafy(w * 0.13, w * 0.085, 10, ('#5c9a4b', '#4f8f4d')[k % 2])
            vine.append(
                leaf.turned('x', 70)
                .turned('y', -60 + (k * 67) % 120)
                .moved(path[k, 0], path[k, 1] - 3, path[k, 2])
            )
    return flat, up + pot + vine


@part(
    id='propagation_station',
    name='Propagation station',
    cat='plants',
    sub='Pots and supports',
    blurb='Glass tubes before an arch: cuttings root on your desk and look like flowers in a vase.',
    note='For glass tubes of the width that you choose; craft shops sell them in sets. Push the shelf into the arch from the front.',
    settings=[
        number('tubes', 'Tubes', 3, 1, 5),
        number('tube', 'Tube width', 25, 14, 36, 1, 'mm'),
        number('high', 'Tube length', 110, 70, 160, 5, 'mm'),
        color('stand', 'Stand', WOOD),
        color('base', 'Foot', CREAM),
    ],
    look={'tilt': 12, 'turn': 20},
    fits='Foot, Glass, Stand',
)
def propagation_station(p):
    t, n = p.tube, p.tubes
    step = t + 15
    w = n * step + 26
    h = p.high * 0.84
    r = min(w / 2, 34)
    outer = union(move(rect(w, h, 0), 0, h / 2), move(rect(w, 2 * r, r), 0, h))
    arch = diff(outer, offset(union(outer, move(rect(w, 60), 0, -28)), -8))
    xs = (np.arange(n) - (n - 1) / 2) * step
    # The tubes are in front of the arch, so that they can be lifted out. The shelf's tongue slides between
    # the rests of the arch.
    deep, y = t + 9, -t / 2 - 10
    tubes = union(*[move(circle(t / 2 + 0.4), x, y) for x in xs])
    shelf = cake(
        [
            (
                union(move(rect(w, deep, 5), 0, -6.3 - deep / 2), move(rect(w - 16.5, 16), 0, -2)),
                0,
                6,
                'Stand',
                {'top': 1, 'foot': 0.5},
            ),
            (tubes, -1, 9, None),
        ],
        {'Stand': p.stand},
    )
    rests = union(*[both(move(rect(4, high), w / 2 - 9, h * 0.66 + up)) for high, up in ((12, 0), (6, 15.4))])
    arch = cake([(union(arch, rests), 0, 12, 'Stand', {'top': 1.4, 'foot': 0.5})], {'Stand': p.stand})
    foot = cake(
        [
            (move(rect(w + 16, deep + 30, 12), 0, y + 4), 0, 10, 'Foot', {'top': 2, 'foot': 0.6}),
            (tubes, 4, 20, None),
            *[(move(rect(8.5, 12.5), s * (w / 2 - 4)), 4, 20, None) for s in (-1, 1)],
        ],
        {'Foot': p.base},
    )
    up = foot + stand(arch, 0, 6, 4) + moved(shelf, 0, 0, 4 + h * 0.66 + 6)
    show = []
    for i, x in enumerate(xs):
        glass = lathe(
            'Glass',
            '#cfe6e6',
            [
                (0, 4),
                (t * 0.3, 4),
                (t / 2, 4 + t * 0.3),
                (t / 2, p.high),
                (t / 2 + 1.4, p.high + 1),
                (0, p.high + 1),
            ],
            40,
        )
        water = lathe(
            'Water',
            '#a3cdd3',
            [
                (0, 6),
                (t * 0.3, 6),
                (t / 2 + 0.15, 8 + t * 0.3),
                (t / 2 + 0.15, p.high * 0.55),
                (0, p.high * 0.55),
            ],
            40,
        )
        show += moved(
            [
                glass,
                water,
                *moved(
                    props.leaves(58 + 8 * (i % 2), ('#4f8f4d', '#7fae58', '#3f7f49')[i % 3], 5),
                    0,
                    0,
                    p.high - 4,
                ),
            ],
            x,
            y,
        )
    return arch + moved(shelf, 0, -12) + moved(foot, 0, -deep - 38), up + show


@part(
    id='propagation_dome',
    name='Seedling dome',
    cat='plants',
    sub='Pots and supports',
    blurb='A greenhouse for the windowsill: cells for seeds below, a clear dome with a vent above.',
    note='Print the dome in clear PETG with 0.3 mm layers, two walls and supports inside. Put a plate below: water drains.',
    settings=[
        number('cells', 'Cells', 7, 4, 7, 3),
        number('wide', 'Width', 110, 90, 220, 5, 'mm'),
        number('high', 'Dome height', 65, 45, 120, 5, 'mm'),
        color('tray', 'Tray', GREEN),
        color('dome', 'Dome', '#cfe6e4'),
    ],
    look={'tilt': 28, 'turn': 16},
)
def propagation_dome(p):
    r = p.wide / 2
    c = (r - 9) / 3 - 1.5 if p.cells == 7 else (r - 9) * 0.38
    far = r - 8 - c
    spots = [(0, 0)] * (p.cells == 7) + [
        (far * np.cos(a), far * np.sin(a))
        for a in np.arange(p.cells - (p.cells == 7)) * 2 * np.pi / (p.cells - (p.cells == 7)) + 0.3
    ]
    cells = union(*[move(circle(c), *s) for s in spots])
    tray = cake(
        [
            (circle(r, 96), 0, 34, 'Tray', {'foot': 1}),
            (diff(circle(r + 4, 96), circle(r - 1, 96)), 22, 26, 'Tray', {'foot': 3}),
            (cells, 3, 99, None),
            *[(move(circle(2), *s), -1, 9, None) for s in spots],
        ],
        {'Tray': p.tray},
    )
    h = p.high
    a = np.linspace(0, np.pi / 2, 20)
    outer = [
        (r + 3.4, 0),
        (r + 3.4, 8),
        *[((r + 3.4) * np.cos(t) ** 0.8, 8 + (h - 8) * np.sin(t)) for t in a[1:-2]],
    ]
    end = outer[-1]
    inner = [(max(q - 1.6, 0.1), z - 1.4 * (z > 9)) for q, z in outer]
    dome = [lathe('Dome', p.dome, [*outer, *inner[::-1]], 96)]
    # A knob that closes the vent. It prints upside down.
    e = end[0]
    plug = [(0, -4), (e - 2.4, -4), (e - 2.4, 0), (e + 3, 0), (e + 3, 2), (7, e - 2), (8, e + 3), (0, e + 3)]
    knob = lathe('Tray', p.tray, plug, 48)
    ribs_ = [
        tube(
            'Dome', p.dome, [((q + 0.2) * np.cos(t), (q + 0.2) * np.sin(t), z) for q, z in outer[1:]], 1.5, 8
        )
        for t in np.arange(8) * np.pi / 4
    ]
    dome += ribs_
    soil = cake([(offset(cells, -0.2), 4, 30, 'Soil')], {'Soil': '#4a3427'})
    sprouts = []
    for i, (x, y) in enumerate(spots):
        tall = 20 + 7 * (i % 3)
        sprouts.append(tube('Stem', '#8cc152', [(x, y, 30), (x + 1, y, 30 + tall * 0.7)], 1.2, 8))
        sprouts += moved(
            [props.leafy(tall * 0.75, tall * 0.42, 16, '#76b341').turned('z', t + i * 40) for t in (0, 180)],
            x + 1,
            y,
            30 + tall * 0.66,
        )
    lifted = [
        b.turned('x', 58).moved(0, r * 0.98, r * 0.94 + 4) for b in dome + [knob.moved(0, 0, end[1] - 0.5)]
    ]
    return tray + moved(dome, 0, 2 * r + 14) + [
        knob.turned('x', 180).moved(r + e + 12, r + 8, e + 3)
    ], tray + soil + sprouts + lifted


@part(
    id='pot_feet',
    name='Pot feet',
    cat='plants',
    sub='Pots and supports',
    blurb='Bare feet, cat paws or frogs carry the pot, so that water runs off and the balcony stays clean.',
    note='Four carry up to 15 kg. ASA or PETG outdoors.',
    settings=[
        select('kind', 'Feet', 'feet', {'feet': 'Bare feet', 'paws': 'Cat paws', 'frogs': 'Frogs'}),
        number('long', 'Length', 62, 45, 90, 1, 'mm'),
        number('count', 'Set of', 3, 3, 4),
        color('feet', 'Feet color', '#e0a583'),
        color('accent', 'Nails, pads or bellies', RED),
    ],
    look={'tilt': 20, 'turn': 20},
)
def pot_feet(p):
    k = p.long / 62
    low, high = (-34, -48, 0), (34, 34, 44)
    flat_top = lambda q: np.where(q[:, 1] > -4, q[:, 2] - 21, -9)
    if p.kind == 'feet':

        def foot(s):
            toes = [
                f.egg((s * x, y, 4.6), (r, r * 1.1, r * 0.95))
                for x, y, r in (
                    (-8, -29, 6.4),
                    (-0.6, -31, 4.6),
                    (5.6, -29, 4.2),
                    (10.8, -26, 3.8),
                    (15, -22, 3.4),
                )
            ]
            body = f.blend(
                5,
                f.egg((0, -12, 6), (14, 18, 9)),
                f.egg((0, 14, 9), (12, 14, 13)),
                f.rod((0, 12, 8), (0, 14, 30), 11, 12),
            )
            body = f.common(f.blend(2, body, *toes), flat_top)
            nails = [
                ball(
                    'Accent',
                    p.accent,
                    (s * x, y - r * 0.72, 4.6 + r * 0.55),
                    (r * 0.46, r * 0.5, r * 0.3),
                    12,
                )
                for x, y, r in (
                    (-8, -29, 6.4),
                    (-0.6, -31, 4.6),
                    (5.6, -29, 4.2),
                    (10.8, -26, 3.8),
                    (15, -22, 3.4),
                )
            ]
            return [f.skin('Feet', p.feet, f.above(body), low, high, 0.9), *nails]
    elif p.kind == 'paws':

        def foot(s):
            toes = [f.egg((x, -24 + abs(x) * 0.25, 7), (6.6, 9, 7.4)) for x in (-13.5, -4.6, 4.6, 13.5)]
            body = f.common(
                f.blend(3, f.egg((0, -8, 9), (18, 18, 11)), f.rod((0, 12, 8), (0, 14, 30), 15, 15), *toes),
                flat_top,
            )
            lines = [
                tube('Accent', p.accent, curve([(x, -29.4, 2.6), (x, -30.4, 7), (x, -27, 12)]), 1, 8)
                for x in (-9, 0, 9)
            ]
            return [f.skin('Feet', p.feet, f.above(body), low, high, 0.9), *lines]
    else:

        def foot(s):
            eyes = f.mirrored(f.egg((8.4, -18, 20), (6, 6, 6.4)))
            body = f.blend(
                3,
                f.egg((0, -12, 8), (17, 15, 15)),
                f.egg((0, 12, 10), (17, 18, 16)),
                f.mirrored(f.egg((17, 6, 6), (7, 14, 8))),
                f.mirrored(f.egg((11, -24, 2.6), (6, 7, 3))),
            )
            body = f.blend(2, f.common(body, flat_top), eyes)
            face = [ball('Eyes', INK, (t * 8.8, -23, 21.4), (2.9, 2, 3.2), 16) for t in (-1, 1)] + [
                tube('Eyes', INK, curve([(-8, -25.2, 12), (0, -27.4, 9.6), (8, -25.2, 12)]), 0.7, 8)
            ]
            belly = f.skin(
                'Accent', p.accent, f.patch(body, f.egg((0, -28, 4.4), (8, 8, 4.4))), low, high, 0.9
            )
            return [f.skin('Feet', p.feet, f.above(body), low, high, 0.9), belly, *face]

    pair = [foot(-1), foot(1)]
    pair = [[b.scaled(k) for b in q] for q in pair]
    sets = [pair[i % 2] for i in range(p.count)]
    r = 32 * k
    z = 21 * k
    pot = [
        lathe(
            'Pot',
            CREAM,
            [
                (0, z),
                (r * 1.25, z),
                (r * 1.6, z + 62 * k),
                (r * 1.72, z + 62 * k),
                (r * 1.72, z + 80 * k),
                (r * 1.58, z + 80 * k),
                (r * 1.5, z + 66 * k),
                (0, z + 66 * k),
            ],
            80,
        ),
        *props.soil(r * 1.55, z + 70 * k),
        *moved(props.leaves(86 * k), 0, 0, z + 68 * k),
    ]
    show = []
    if p.kind == 'feet':
        show = moved(pair[0], -19 * k, -r * 0.5) + moved(pair[1], 17 * k, -r * 0.5)
    else:
        for i in range(p.count):
            show += turned(moved(pair[0], 0, -r * 1.0), 'z', 360 / p.count * i + (0 if p.count == 3 else 45))
    return row(sets, 6), show + pot


@part(
    id='window_herb_rail',
    name='Window herb rail',
    cat='plants',
    sub='Pots and supports',
    blurb='Fresh herbs at eye level: little pots hang from a rail on the window and turn around for watering.',
    note="For three or four suction cups with a head of 8 to 10 mm. The pots' hooks need supports.",
    settings=[
        number('pots', 'Pots', 3, 2, 4),
        number('pot', 'Pot width', 64, 45, 76, 1, 'mm'),
        number('high', 'Pot height', 62, 45, 90, 1, 'mm'),
        color('rail', 'Rail', WOOD),
        color('pots_color', 'Pots color', CREAM),
        color('second', 'Every second pot', TEAL),
    ],
    look={'tilt': 14, 'turn': 20, 'wall': True},
    fits='Pot, Second pot, Rail',
)
def window_herb_rail(p):
    r, h, n = p.pot / 2, p.high, p.pots
    step = min(max(p.pot + 13, 74), 238 / n)
    r = min(r, step / 2 - 1.5)
    w = n * step
    # The hooks of the pots drop into the gap between the rail and the window, next to the cups.
    xs = (np.arange(n) - (n - 1) / 2) * step
    held = [*(xs[1:] - step / 2), *([10 - w / 2, w / 2 - 10] if n < 4 else [])]
    keys = union(*[union(move(circle(5.4), x, -5), move(rect(5.2, 10), x, 1)) for x in held])
    rail = cake(
        [
            (rect(w, 24, 6), 0, 4, 'Rail', {'foot': 0.5}),
            (keys, -1, 9, None),
        ],
        {'Rail': p.rail},
    )

    def pot(tint, name):
        body = planter(name, tint, [(r * 0.72, 0), (r * 0.9, h * 0.5), (r, h)], 2.4, False)
        hook = stroke([(0, -18), (0, 5), (7.7, 5), (7.7, -7)], 3)
        hook = cake([(hook, 0, 18, name, {'top': 0.5})], {name: tint})
        side = [b.turned('x', 90).turned('z', 90).moved(-9, r - 1.8, h - 6.5) for b in hook]
        return body + side

    names = ['Pot', 'Second pot']
    tints = [p.pots_color, p.second]
    sets = [pot(tints[i % 2], names[i % 2]) for i in range(n)]
    herbs = []
    for i, x in enumerate(xs):
        tint = ('#5c9a4b', '#3f7f49', '#7fae58', '#8a9a5c')[i]
        plant = props.leaves((50, 42, 60, 46)[i], tint, (16, 22, 13, 18)[i])
        herbs += moved(sets[i] + props.soil(r - 3, h - 6) + moved(plant, 0, 0, h - 7), x, -r - 4.1, 15 - h)
    flat = moved(rail, 0, r + 22) + (row(sets, 4) if w < 250 else row(sets[:2], 4))
    cups = [rod('Suction cup', '#d5e3e6', (x, 1, 3), (x, 8, 3), 8, 16) for x in held]
    return flat, stand(rail) + herbs + cups


@part(
    id='air_plant_holder',
    name='Air plant snail',
    cat='plants',
    sub='Pots and supports',
    blurb='A snail that carries an air plant for a house. Every plant gives it another one.',
    note='Take the plant out for its weekly bath and let it dry before it goes back.',
    settings=[
        number('long', 'Length', 95, 60, 160, 5, 'mm'),
        number(
            'seat', 'Plant foot', 24, 16, 32, 1, 'mm', hint='For a snail of 95 mm; it grows with the length.'
        ),
        color('snail', 'Snail', MUSTARD),
        color('ring', 'Seat', TEAL),
    ],
    look={'tilt': 14, 'turn': 34},
)
def air_plant_holder(p):
    k = p.long / 82
    s = p.seat / 2
    body = f.blend(
        4,
        f.egg((2, 0, 3), (36, 10, 6.4)),
        f.chain([(18, 0, 5), (28, 0, 9), (32, 0, 17), (33, 0, 24)], [6.4, 7, 6, 6]),
        f.egg((34, 0, 27), (8.6, 7.8, 7.8)),
        f.rod((-6, 0, 2), (-6, 0, 11), 10, s * 0.8),
    )
    # Keep the seat free for the plant.
    body = f.cut(body, f.cube((-6, 0, 29), (2 * s + 5, 40, 39), 0))
    out = [f.skin('Snail', p.snail, f.above(body), (-36, -17, 0), (46, 17, 40), 0.8)]
    seat = lathe(
        'Seat',
        p.ring,
        [
            (0, 7),
            (s * 0.6, 7),
            (s + 2.2, 14),
            (s + 2.8, 19),
            (s + 2, 20),
            (s + 0.4, 19),
            (s * 0.5, 11),
            (0, 10.4),
        ],
        72,
        lambda a, r, z: r * (1 + 0.05 * np.cos(9 * a) * (z > 12)),
    ).moved(-6)
    out.append(seat)
    for q in (-1, 1):
        eye = (38.5, q * 4.6, 41)
        out += [
            tube('Snail', p.snail, curve([(36, q * 3, 31), (37.4, q * 3.6, 36), eye]), [1.9, 1.5], 14),
            ball('Eyes', INK, eye, 3),
        ]
        out += [
            ball('Glint', '#ffffff', (eye[0] + 1, eye[1] - 2, eye[2] + 1.5), 0.8, 12),
            ball('Cheeks', BLUSH, (39.8, q * 5.2, 24.6), (2.1, 1.5, 1.6)),
        ]
    out.append(tube('Eyes', INK, curve([(41.4, -2.6, 25.2), (42.4, 0, 24), (41.4, 2.6, 25.2)]), 0.55, 10))
    plant = []
    for i in range(34):
        t, up = i * 2.4, 0.25 + 0.75 * i / 34
        x, y = np.cos(t), np.sin(t)
        far = 36 * (1.1 - up * 0.8)
        plant.append(
            tube(
                'Plant',
                ('#7fa883', '#96b98f', '#8a9f7c')[i % 3],
                curve(
                    [
                        (-6 + x * 3, y * 3, 12),
                        (-6 + x * far * 0.5, y * far * 0.5, 20 + 26 * up),
                        (-6 + x * far, y * far, 24 + 34 * up),
                        (-6 + x * far * 1.25, y * far * 1.25, 17 + 38 * up),
                    ]
                ),
                [2.8, 2.2, 1.3, 0.3],
                8,
            )
        )
    return scaled(out, k), scaled(out + plant, k)
