"""Parts that go onto, around or under a big tumbler."""

import numpy as np
from kit.cake import cake, dome
from kit.colors import BLUSH, BROWN, CREAM, INK, LILAC, MUSTARD, NIGHT, RED, TEAL
from kit.household import c_clip, face_down, glass
from kit.outline import arc, circle, curve, polygon, rect, stroke
from kit.outlines import drawing, shape
from kit.place import around, moved, row, scaled, stand, stick, turned, wrapped
from kit.solid import ball, lathe, rod, tube
from kit.text import singly, text
from kit.work import both, box, diff, filled, inter, move, offset, ring, size, soften, spin, tied, union

from .cups import tumbler
from .registry import part
from .settings import check, color, font, number, select
from .settings import text as words


@part(
    id='tumbler_sleeve_handle',
    name='Tumbler sleeve with handle',
    cat='cups',
    sub='Tumbler add-ons',
    blurb='Slides over a tumbler from below and gives it a handle. The open ribs keep it light.',
    note='PETG for cups that stand in a hot car.',
    settings=[
        number('foot', 'Tumbler width below', 73, 60, 90, 0.5, 'mm'),
        number('top', "Width at the sleeve's top", 78, 62, 104, 0.5, 'mm'),
        number('high', 'Sleeve height', 95, 70, 130, 5, 'mm'),
        color('sleeve', 'Sleeve', TEAL),
    ],
    look={'tilt': 15, 'turn': 20},
    fits='Tumbler, Sleeve',
)
def tumbler_sleeve_handle(p):
    t, h = 3.0, p.high
    r0 = p.foot / 2 + 0.3
    r1 = max(p.top / 2 + 0.3, r0)
    wall = lambda z: r0 + (r1 - r0) * np.clip(z / h, 0, 1)
    mean = (r0 + r1) / 2 + t
    long = 2 * np.pi * mean
    n = 10
    window = stroke([(0, 24), (0, h - 24)], long / n * 0.55)
    holes = union(*[move(window, -long / 2 + (i + 0.5) * long / n) for i in range(n)])
    grip = wrapped(
        [(move(rect(long, h), 0, h / 2), 0, t, 'Sleeve'), (holes, -2, 9, None)],
        {'Sleeve': p.sleeve},
        (mean, lambda a, z: wall(z)),
        angle=0,
    )
    floor = cake(
        [(circle(r0 + t - 0.3), 0, 3, 'Sleeve', {'foot': 0.5}), (circle(r0 - 10), -1, 9, None)],
        {'Sleeve': p.sleeve},
    )
    bead = lathe(
        'Sleeve', p.sleeve, [(r1, h - 6), (r1 + t, h - 6), (r1 + t + 1.6, h - 3), (r1 + t, h), (r1, h)], 96
    )
    # The handle leaves the wall at 45 degrees, so that the sleeve prints standing. Its ends mustn't reach the
    # tumbler.
    path = curve(
        [
            (wall(8) + 8.3, 0, 8),
            (wall(8) + 24, 0, 30),
            (wall(h) + 34, 0, h * 0.6),
            (wall(h) + 24, 0, h - 10),
            (wall(h) + 7.3, 0, h - 7),
        ],
        10,
    )
    handle = tube('Sleeve', p.sleeve, path, [8, 6.5, 7, 6.5, 7], 28)
    out = [*grip, *floor, bead, handle]
    return out, out + moved(tumbler(r0 - 1.2, max(r1 + 2, 45), max(185, h / 0.42), CREAM, RED), 0, 0, 3)


@part(
    id='name_straw_topper',
    name='Name straw topper',
    cat='cups',
    sub='Tumbler add-ons',
    blurb='Your name rides on your straw. Nobody takes the wrong cup at the party or the gym again.',
    note='Wash by hand. Small parts: not for children under 3.',
    settings=[
        words('name', 'Name', 'Chloe', 12),
        font(),
        number('straw', 'Straw width', 8, 5, 13, 0.5, 'mm'),
        number('long', 'Length', 62, 40, 90, 1, 'mm'),
        color('plate', 'Plate', CREAM),
        color('ink', 'Name', RED),
    ],
    look={'tilt': 12, 'turn': -16},
)
def name_straw_topper(p):
    word = text(p.name, 17, p.font, fit=(p.long - 7, p.long * 0.42), thick=0.2, fill=True) or shape(
        'heart', p.long * 0.36
    )
    plate = tied(soften(filled(offset(word, 3.2)), 0, 4), 10)
    plate = union(plate, rect(16, min(18, size(plate)[1])))
    r = p.straw / 2 + 0.15
    # The clip prints standing, so its arms can split between layers. Thin arms with a wide opening don't
    # break when a hard straw is pushed in.
    clip = c_clip(r, 1.6, 125)
    deep = min(15, size(plate)[1] - 4)
    tag = face_down(plate, word, 2.6, {'Plate': p.plate, 'Name': p.ink})
    back = 2.2 + r + 1.2
    hold = moved(stand(cake([(clip, 0, deep, 'Plate')], {'Plate': p.plate})), 0, deep / 2, back)
    out = tag + hold
    up = turned(out, 'y', 180)
    up = moved(turned(up, 'x', 90), 0, 0, 0)
    show = moved(up, 0, -back, 0)
    straw = [rod('Straw', TEAL, (0, 0, -95), (0, 0, 40), p.straw / 2)]
    return out, show + straw + moved(glass(33, 74, LILAC), 0, 0, -98)


@part(
    id='tumbler_name_tag',
    name='Tumbler name tag',
    cat='cups',
    sub='Tumbler add-ons',
    blurb='A name plate with a ring that snaps around the neck or the handle of your tumbler.',
    settings=[
        words('name', 'Name', 'Harper', 12),
        font(default='lobster'),
        select(
            'icon',
            'Little picture',
            'daisy',
            {'daisy': 'Daisy', 'paw': 'Paw', 'heart': 'Heart', 'star': 'Star'},
        ),
        number('bar', 'Handle thickness', 16, 8, 30, 1, 'mm'),
        color('plate', 'Plate', NIGHT),
        color('ink', 'Name', CREAM),
        color('accent', 'Picture', MUSTARD),
    ],
    look={'tilt': 50, 'turn': -14},
)
def tumbler_name_tag(p):
    word = text(p.name, 15, p.font, fit=(54, 20), thick=0.2)
    plate = rect(70, 28, 14)
    hoop = move(spin(c_clip(p.bar / 2 + 0.3, 3.4, 106), -90), 35 + p.bar / 2 + 2, 0)
    # The ring is open at its end, so that the plate can hang from the handle.
    body = soften(union(plate, hoop), 0, 2)
    icon = move(shape(p.icon, 13), -24, 0)
    tag = cake(
        [
            (body, 0, 3.4, 'Plate', {'top': 0.9, 'foot': 0.3}),
            (ring(offset(plate, -1.8), 1), 3.4, 4, 'Picture'),
            (icon, 3.4, 4.8, 'Picture', {'top': 0.4}),
            (move(scale_to(word, 40), 6, 0), 3.4, 4.8, 'Name'),
        ],
        {'Plate': p.plate, 'Name': p.ink, 'Picture': p.accent},
    )
    # For the picture: the tag next to its cup.
    cup_ = [
        *tumbler(36, 47, 175, BLUSH, None),
        tube(
            'Handle',
            '#f3cfc6',
            curve([(44, 0, 150), (80, 0, 150), (88, 0, 110), (80, 0, 66), (42, 0, 66)], 8),
            p.bar / 2,
            20,
        ),
    ]
    lying = turned(turned(scaled(cup_, 0.62), 'y', 90), 'x', 90)
    return tag, lambda: tag + moved(lying, -48, 56, 29)


def scale_to(region, wide):
    w = size(region)[0] if region else 1
    return [a * min(1, wide / w) for a in region]


@part(
    id='tumbler_snack_ring',
    name='Tumbler snack ring',
    cat='cups',
    sub='Tumbler add-ons',
    blurb='A bowl that sits on your tumbler, with the straw through its middle: popcorn and drink in one hand.',
    note='Wash by hand; line it with paper for open snacks.',
    settings=[
        number('top', 'Tumbler width at the top', 92, 70, 110, 1, 'mm', hint='With its lid on.'),
        number('wide', 'Bowl width', 150, 120, 200, 5, 'mm'),
        number('rooms', 'Rooms', 3, 1, 5),
        color('bowl', 'Bowl', RED),
        color('walls', 'Walls', CREAM),
    ],
    look={'tilt': 34, 'turn': 14},
    fits='Bowl, Tumbler, Steel, Cover',
)
def tumbler_snack_ring(p):
    r, R = p.top / 2 + 0.5, p.wide / 2
    # Leave room around the middle of the lid, where many straws are.
    free = max(min(28, r - 12), r - 20)
    # A skirt goes around the tumbler's rim. Above it, the floor rises towards the middle, over anything that
    # stands out of the lid. A flat floor would lie on that and slide off.
    skirt = 10.0
    rise = max(22.0, (R - r - 3) * 0.95)
    steep, h, inner = rise / (R - r - 3), skirt - 2 + rise, skirt + r - free
    # `low`: moves the corner where the two inner slopes of the bowl meet
    low = (0.4 * steep + 5) / (steep + 1)
    bowl = [
        (r, 0),
        (r + 3, 0),
        (r + 3, skirt - 2),
        (R, h),
        (R - 1.2, h + 1.4),
        (R - 2.6, h),
        (r + low, skirt + 3 - low),
        (free + 1, inner + 2),
        (free, inner + 1.4),
        (free, inner),
        (r, skirt),
    ]
    out = [lathe('Bowl', p.bowl, bowl, 120)]
    if p.rooms > 1:
        top = min(h, inner) - 4
        panel = polygon(
            [(r + 2, skirt), (R - 2 - (h - top) / steep, top), (r + skirt + 2.4 - top, top), (r, skirt + 2)]
        )
        wall = stand(cake([(panel, 0, 2.4, 'Walls')], {'Walls': p.walls}))
        out += around(moved(wall, 0, 1.2), p.rooms, 0, 50)
    rng = np.random.default_rng(2)
    food = []
    for i in range(130):
        a, q = i * 2.4, r + 2 + rng.uniform(-11, min(15, R - r - 8))
        tint = ('#f6dfa0', '#b5652f', '#7fb04a')[int((np.degrees(a) - 50) % 360 / 360 * p.rooms) % 3]
        food.append(
            ball(
                'Snack',
                tint,
                (q * np.cos(a), q * np.sin(a), skirt + max(11, 6 + abs(q - r - 2)) + rng.uniform(0, 4)),
                (5.5, 4.6, 4),
                10,
            )
        )
    cup_ = moved(tumbler(36, r - 0.6, 120, TEAL, None), 0, 0, skirt - 122.6)
    return out, out + food + cup_ + [rod('Straw', MUSTARD, (14, 8, 0), (18, 8, 85), 4)]


@part(
    id='tumbler_car_cup_adapter',
    name='Car cup holder adapter',
    cat='cups',
    sub='Tumbler add-ons',
    blurb='Big bottles and tumblers stand firmly in a small car cup holder: the foot fits the car, the cup fits your drink.',
    note='Print in PETG or ASA: a parked car softens PLA.',
    settings=[
        number('car', 'Car holder width', 72, 62, 90, 0.5, 'mm'),
        number('drink', 'Bottle width', 92, 74, 115, 0.5, 'mm'),
        number('high', 'Cup height', 62, 40, 90, 2, 'mm'),
        check('gap', 'Opening for a handle', True),
        color('body', 'Adapter', NIGHT),
        color('band', 'Band', MUSTARD),
    ],
    look={'tilt': 22, 'turn': 28},
    fits='Band, Console',
)
def tumbler_car_cup_adapter(p):
    # Leave room for the ribs, which stand out by 0.9 mm.
    a, b, h = p.car / 2 - 1.2, p.drink / 2 + 0.8, p.high
    foot = 62.0
    rise = max(4.0, (b + 3 - a) * 1.1)
    z = foot + rise
    outline_ = [
        (a - 3, 0),
        (a, 3),
        (a, foot),
        (b + 3, z),
        (b + 3, z + h - 1.5),
        (b + 1.5, z + h),
        (b, z + h - 1.5),
        (b, z + 3),
        (a - 3.6, z + 3 - 0.01),
        (a - 3.6, 8),
        (a - 7, 3),
        (0, 3),
        (0, 0),
    ]
    body = lathe('Adapter', p.body, outline_, 120)
    grip = [
        lathe(
            'Band',
            p.band,
            [(b + 2.4, z + q), (b + 4.2, z + q + 1.8), (b + 4.2, z + q + 5), (b + 2.4, z + q + 6.8)],
            120,
        )
        for q in (h * 0.62,)
    ]
    fins = [
        b_
        for i in range(12)
        for b_ in [
            rod('Band', p.band, (a - 0.6, 0, 12), (a - 0.6, 0, foot - 6), 1.5, None, 12).turned('z', 30 * i)
        ]
    ]
    out = [body, *fins]
    # For the picture: the adapter in a car's console, with a big tumbler in it.
    console = cake(
        [
            (rect(2 * a + 74, 2 * a + 60, 22), 4, foot - 4, 'Console', {'top': 4, 'foot': 2}),
            (circle(p.car / 2), 0, 99, None),
        ],
        {'Console': '#3c4050'},
    )
    seen = moved(tumbler(b * 0.8, b - 1, 190, BLUSH, RED), 0, 0, z + 3) + console
    if not p.gap:
        return out + grip, out + grip + seen
    # `cake` makes these walls, because `lathe` can't leave a gap at the side for the handle.
    gate = move(rect(60, 30), b + 10, 0)
    shell = lambda r, z0, z1, name: (diff(circle(r), circle(b), gate), z0, z1, name, {})
    floor = z + 3
    base = lathe('Adapter', p.body, [*outline_[:4], (b + 3, floor), *outline_[8:]], 120)
    walls = cake(
        [shell(b + 3, floor - 0.5, z + h, 'Adapter'), shell(b + 4.2, z + h * 0.62, z + h * 0.62 + 6, 'Band')],
        {'Adapter': p.body, 'Band': p.band},
    )
    return [base, *fins, *walls], [base, *fins, *walls, *seen]


@part(
    id='name_lid_charm',
    name='Name lid charm',
    cat='cups',
    sub='Tumbler add-ons',
    blurb='Letter beads in a row with a cute charm: tie it to the lid or the handle of your cup.',
    settings=[
        words('name', 'Name', 'LILY', 8, needed=True),
        select(
            'icon',
            'Charm',
            'strawberry',
            {'strawberry': 'Strawberry', 'butterfly': 'Butterfly', 'star': 'Star', 'cat': 'Cat'},
        ),
        number('bead', 'Bead size', 15, 11, 22, 1, 'mm'),
        color('one', 'First beads', BLUSH),
        color('two', 'Second beads', TEAL),
        color('ink', 'Letters', CREAM),
        color('charm', 'Charm color', RED),
    ],
    look={'tilt': 58, 'turn': -14},
)
def name_lid_charm(p):
    b = p.bead
    parts = []
    for i, char in enumerate(singly(p.name.replace(' ', ''))):
        name, tint = (('First beads', p.one), ('Second beads', p.two))[i % 2]
        letter = text(char, b * 0.6, 'luckiest-guy', fit=(b * 0.74, b * 0.66))
        # Each bead is made of two layers, with a slot for the thread between them.
        bead = rect(b, b, b * 0.3)
        channel = rect(b + 9, 2.6)
        parts.append(
            (
                cake(
                    [
                        (bead, 0, 6.6, name, {'top': 1.2, 'foot': 0.5}),
                        (channel, 2, 4.6, None),
                        (letter, 6.6, 7.6, 'Letters'),
                    ],
                    {name: tint, 'Letters': p.ink},
                ),
                b,
            )
        )
    art, lines = drawing(p.icon, b * 1.9)
    # The eyelet has a stem that reaches into the charm, even between a cat's ears.
    eye = union(move(circle(3.6), 0, b * 0.95 + 1.4), stroke([(0, 0), (0, b * 0.95 + 1.4)], 4))
    charm = cake(
        [
            (union(art, eye), 0, 3, 'Charm', {'top': 0.6}),
            (inter(lines, art), 2, 3.8, 'Letters'),
            (move(circle(1.6), 0, b * 0.95 + 2), -1, 9, None),
        ],
        {'Charm': p.charm, 'Letters': p.ink},
    )
    out = row([q for q, _ in parts] + [charm], 2.5)
    line, x = [], 0.0
    for q, w in parts:
        line += moved(q, x)
        x += w + 0.8
    line += moved(turned(charm, 'z', 90), x + b * 0.7 + 1)
    loop = np.array(
        [(-b / 2 - 15 + 11 * np.cos(t), 10 * np.sin(t), 3.3) for t in np.linspace(0.05, 2 * np.pi - 0.05, 40)]
    )
    cord = [tube('Cord', BROWN, loop, 1, 10), rod('Cord', BROWN, (-b / 2 - 8, 0, 3.3), (x, 0, 3.3), 1)]
    return out, line + cord


@part(
    id='flex_fin_cup_holder_expander',
    name='Flexible cup holder expander',
    cat='cups',
    sub='Tumbler add-ons',
    blurb='Curved fins bend around whatever you put in: a slim can, a coffee to go or a wide bottle, none of them rattles.',
    note='Print in TPU: harder plastic lets no wide bottle in and keeps hold of it.',
    settings=[
        number('car', 'Car holder width', 78, 65, 100, 0.5, 'mm'),
        number('small', 'Slimmest drink', 54, 45, 70, 1, 'mm'),
        number('fins', 'Fins', 9, 6, 14),
        number('high', 'Height', 45, 30, 70, 1, 'mm'),
        color('body', 'Expander', MUSTARD),
    ],
    look={'tilt': 36, 'turn': 20},
)
def flex_fin_cup_holder_expander(p):
    r = p.car / 2 - 0.5
    s = min(p.small / 2, r - 9)
    outer = diff(circle(r), circle(r - 2.4))
    fins = []
    for i in range(p.fins):
        t = np.linspace(0, 1, 14)
        a = np.radians(360 * i / p.fins) + t**1.4 * 0.85
        q = r - 1.2 - (r - 1.2 - s) * t
        fins += stroke(np.column_stack([q * np.cos(a), q * np.sin(a)]), [2, 1.4])
    one = cake(
        [
            # The expander has no floor, because fins that stand on a floor couldn't bend.
            (union(outer, fins), 0, p.high, 'Expander', {'top': 0.5}),
            (
                diff(circle(r + 3.4), circle(r - 2.4)),
                p.high - 3.4,
                p.high,
                'Expander',
                {'top': 0.8, 'foot': 3.2},
            ),
        ],
        {'Expander': p.body},
    )
    # For the picture: the console between the seats, with one cup holder in use and one free.
    apart, z = 2 * r + 24, p.high - 3.6
    holes = both(move(circle(r + 0.5), apart / 2))
    console = cake(
        [
            (rect(apart + 2 * r + 34, 2 * r + 34, 26), -8, z, 'Console', {'top': 5, 'foot': 2}),
            (holes, 0, z + 9, None),
        ],
        {'Console': '#3c4050'},
    )
    cup = [
        lathe('Cup', CREAM, [(0, 0), (s - 0.4, 0), (s + 8, 104), (0, 104)], 64),
        lathe('Sleeve', TEAL, [(s + 2.6, 48), (s + 4.4, 48), (s + 8, 84), (s + 5, 84)], 64),
        lathe(
            'Lid',
            RED,
            [
                (0, 102),
                (s + 10, 102),
                (s + 10, 107),
                (s + 6, 109),
                (s + 5, 115),
                (s + 1, 115),
                (s, 112),
                (0, 112),
            ],
            64,
        ),
    ]
    heart = stick(
        cake([(shape('heart', 20), 0, 1, 'Heart', {'top': 0.4})], {'Heart': CREAM}),
        lambda h: s + 4.4 + (h - 48) * 0.1,
        66,
        -70,
    )
    return one, moved(one, -apart / 2) + moved(one, apart / 2) + console + moved(cup + heart, -apart / 2)


@part(
    id='straw_tip_covers',
    name='Straw tip covers',
    cat='cups',
    sub='Tumbler add-ons',
    blurb='A toadstool, a flower, a cloud and a cat keep dust and bugs out of your straws.',
    note='Choking hazard: not for children under 3. Wash by hand. Print with supports below the heads.',
    settings=[
        number('straw', 'Straw width', 8, 5, 13, 0.5, 'mm'),
        number('size', 'Size', 22, 20, 32, 1, 'mm'),
        color('one', 'Toadstool', RED),
        color('two', 'Flower', BLUSH),
        color('three', 'Cloud', TEAL),
        color('four', 'Cat', MUSTARD),
    ],
    look={'tilt': 16, 'turn': 12},
    fits='Straw, Cat, Cloud, Cream, Flower',
)
def straw_tip_covers(p):
    r, s = p.straw / 2 + 0.15, max(p.size, p.straw + 12)
    k = s / 22

    def socket(name, tint, deep=15):
        line = [(r, 0), (r + 1.8, 0), (r + 1.8, deep + 1.8), (0, deep + 1.8), (0, deep), (r, deep)]
        return lathe(name, tint, line, 40)

    hat = [
        socket('Cream', CREAM, 12),
        lathe(
            'Toadstool',
            p.one,
            [
                (r + 1, max(1, 9.5 - 10.4 * k + r + 1)),
                (10.4 * k, 9.5),
                *curve([(11 * k, 11), (9.6 * k, 15.4), (5.6 * k, 19), (0, 20.4)], 6).tolist(),
                (0, 13.2),
                (r + 1, 13.2),
            ],
            56,
        ),
    ]
    hat += around(ball('Cream', CREAM, (8.2 * k, 0, 16.4), (2.2 * k, 2.2 * k, 1.1), 16), 5) + [
        ball('Cream', CREAM, (0, 0, 20.2), (2.6 * k, 2.6 * k, 0.8), 16)
    ]

    def flat(region, name, tint, extra=()):
        """A drawing that stands on the straw and is thick enough to hide the straw's end."""
        thick = 2 * r + 3.4
        _, low, _, _ = box(region)
        one = stand(
            cake(
                [(region, 0, thick, name, {'top': 1.6, 'foot': 1.2}), *extra(thick)],
                {name: tint, 'Cream': CREAM, 'Ink': INK},
            ),
            0,
            thick / 2,
            -low + 8,
        )
        return one + [socket(name, tint, 8)]

    petals = lambda t: [(circle(3.6 * k), t, t + 1.4, 'Cream', {'lift': dome(1)})]
    face = lambda t: [
        (union(move(circle(1.3 * k), -4 * k, 0), move(circle(1.3 * k), 4 * k, 0)), t, t + 0.7, 'Ink'),
        (stroke(arc(2 * k, 200, 340, 12) + (0, -0.6 * k), 0.9), t, t + 0.7, 'Ink'),
    ]
    flower = flat(union(shape('flower', s), move(rect(6, 4), 0, -s * 0.42)), 'Flower', p.two, petals)
    cloud = flat(shape('cloud', s * 1.2), 'Cloud', p.three, face)
    cat = flat(shape('cat', s), 'Cat', p.four, face)
    sets = [hat, flower, cloud, cat]
    show = []
    for i, (one, tint) in enumerate(zip(sets, (TEAL, MUSTARD, CREAM, NIGHT))):
        high = 44 + (i % 2) * 10
        x = (i - 1.5) * (s * 1.2 + 3)
        show += moved(one, x, 0, high - (7.8 if i else 11)) + [
            rod('Straw', tint, (x, 0, 0), (x, 0, high), p.straw / 2)
        ]
    return row(sets, 5), show
