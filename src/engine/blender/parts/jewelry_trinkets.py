"""Accessories for hair, clothes, bags and shoes: combs, brooches, charms and cufflinks."""

import numpy as np
from kit import field as f
from kit import props
from kit.birth_flowers import bloom
from kit.body import scrapless
from kit.cake import cake, dome, sunk
from kit.colors import BLUSH, CREAM, GREEN, INK, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.outline import arc, circle, curve, ngon, polygon, rect, stroke
from kit.outlines import drawing, shape
from kit.place import moved, row, stand, turned
from kit.plane import distance, inside
from kit.solid import ball, lathe, tube
from kit.text import text
from kit.work import (
    both,
    box,
    diff,
    filled,
    firm,
    inter,
    mirror,
    move,
    offset,
    ring,
    soften,
    spin,
    tied,
    union,
)

from .registry import part
from .settings import color, font, number, select
from .settings import text as words


@part(
    id='decorative_hair_comb',
    name='Flower hair comb',
    cat='wearables',
    sub='Hair and pins',
    blurb='A crown of flowers on a comb that follows the head: for weddings, dances and good hair days.',
    settings=[
        number('wide', 'Width', 78, 50, 110, 2, 'mm'),
        number('teeth', 'Teeth length', 42, 28, 60, 1, 'mm'),
        color('comb', 'Comb', WOOD),
        color('one', 'Big flowers', CREAM),
        color('two', 'Small flowers', BLUSH),
        color('leaf', 'Leaves', GREEN),
    ],
    look={'tilt': 18, 'turn': 0, 'wall': True},
)
def decorative_hair_comb(p):
    w = p.wide
    n = int(w / 5.6)
    teeth = [
        # The teeth begin in the middle of the comb's spine, which is an arch.
        stroke([(x, 5 - 20 * (x / w) ** 2), (x * 0.96, -p.teeth * (1 - 1.2 * (x / w) ** 2))], [3, 1.8])
        for x in np.linspace(-w / 2 + 2, w / 2 - 2, n)
    ]
    spine = stroke(curve([(-w / 2, -1), (0, 6), (w / 2, -1)]), 7)
    comb = union(spine, *teeth, *[move(circle(2.5), x, -1) for x in np.linspace(-w / 2 + 2, w / 2 - 2, n)])
    layers = [(comb, 0, 2.8, 'Comb', {'top': 0.7})]
    k = w / 78
    # A stem holds each leaf behind the flowers.
    leaf = union(shape('leaf', 99, 20 * k), stroke([(0, -4 * k), (0, -13 * k)], 2.6))
    leaves = [
        move(spin(leaf, a), x * k, y * k)
        for x, y, a in ((-38, 9, 60), (-22, 18, 30), (22, 18, -30), (38, 9, -60), (-6, 24, 12), (9, 23, -14))
    ]
    layers.append((union(*leaves), 0, 4, 'Leaves', {'top': 0.4}))
    flowers = [
        (0, 10, 25, 'Big'),
        (-24, 7, 19, 'Small'),
        (24, 7, 19, 'Small'),
        (-38, 1, 12, 'Big'),
        (38, 1, 12, 'Big'),
    ]
    for i, (x, y, s, name) in enumerate(flowers):
        petal = shape('flower' if name == 'Big' else 'daisy', s * k)
        layers += [
            (move(spin(petal, 15 * i), x * k, y * k), 0, 5.4, name, {'top': 0.7}),
            (move(circle(s * k * 0.15), x * k, y * k), 5.4, 6.2, 'Middle', {'lift': dome(0.8)}),
        ]
    tints = {'Comb': p.comb, 'Leaves': p.leaf, 'Big': p.one, 'Small': p.two, 'Middle': MUSTARD}
    comb = scrapless(cake(layers, tints))
    # For the picture: the comb above a bun, seen from behind.
    r = w * 0.5
    return comb, lambda: moved(turned(stand(comb), 'x', -24), 0, r * 0.3, r * 1.02) + bun(r)


def bun(r, hair='#6b3f26'):
    """For pictures: the back of a head with twisted hair. The bun is at (0, 0, 0)."""
    t = np.linspace(0, 1, 90)
    a = 2 * np.pi * 2.6 * t
    q = r * (0.84 - 0.76 * t)
    out = [
        tube(
            'Hair',
            hair,
            np.column_stack([q * np.cos(a), -r * 0.1 - r * 0.5 * t, q * np.sin(a)]),
            [r * 0.2, r * 0.24, r * 0.2],
            20,
        ),
        ball('Hair', hair, (0, 2, 0), (r * 0.94, r * 0.5, r * 0.94), 40),
    ]
    head_ = f.egg((0, r * 1.5, -r * 0.7), (r * 1.75, r * 1.5, r * 1.9))
    strands = lambda q: head_(q) + r * 0.025 * np.cos(26 * np.arctan2(q[:, 0], q[:, 2]))
    out.append(
        f.skin(
            'Hair',
            hair,
            f.common(strands, lambda q: -q[:, 2] - r * 2.1),
            (-r * 2, -r * 0.3, -r * 2.3),
            (r * 2, r * 3.2, r * 1.5),
            r * 0.04,
        )
    )
    neck = f.blend(
        r * 0.3,
        f.rod((0, r * 1.5, -r * 1.6), (0, r * 1.5, -r * 3), r * 0.8),
        f.mirrored(f.egg((r * 1.78, r * 1.2, -r * 1.0), (r * 0.2, r * 0.34, r * 0.48))),
    )
    return [
        *out,
        f.skin('Neck', '#e8b58f', neck, (-r * 2.2, 0, -r * 2.9), (r * 2.2, r * 3, -r * 0.3), r * 0.06),
    ]


@part(
    id='flower_hair_stick',
    name='Flower hair stick',
    cat='wearables',
    sub='Hair and pins',
    blurb='Twist a bun, push it through: the flower sits on top. One long stick, slightly waved, so it holds.',
    note='Print it lying flat with four walls; sand the tip. The flower needs supports.',
    settings=[
        number('long', 'Length', 150, 110, 200, 5, 'mm'),
        number('flower', 'Flower width', 42, 22, 55, 1, 'mm'),
        select('kind', 'Flower', 'lotus', {'lotus': 'Lotus', 'daisy': 'Daisy', 'rose': 'Rose'}),
        color('stick', 'Stick', MUSTARD),
        color('petals', 'Petals', RED),
        color('middle', 'Middle', MUSTARD),
    ],
    look={'tilt': 18, 'turn': 0, 'wall': True},
)
def flower_hair_stick(p):
    l, s = p.long, p.flower / 20
    x = np.linspace(0, l, 50)
    stick = stroke(np.column_stack([x, 2.2 * np.sin(x / l * 2 * np.pi * 1.5)]), [6.5, 6, 5.4, 4.4, 2])
    month = {'lotus': '7', 'daisy': '4', 'rose': '6'}[p.kind]
    layers = [(stick, 0, 4.6, 'Stick', {'top': 1.6, 'foot': 0.8})]
    layers += [([a * s for a in spin(r[0], 90)], r[1] + 2.4, r[2] + 2.4, r[3], *r[4:]) for r in bloom(month)]
    # Where the flower is wider than the stick, it reaches down to the print bed, so that it needs no
    # supports.
    layers.insert(
        1,
        (
            [a * s for a in spin(union(*[r[0] for r in bloom(month)[:2] if r[3]]), 90)],
            0,
            2.4,
            'Leaves',
            {'foot': 0.4},
        ),
    )
    one = scrapless(cake(layers, {'Stick': p.stick, 'Leaves': GREEN, 'Petals': p.petals, 'Middle': p.middle}))
    # For the picture: the stick in a bun, seen from behind.
    worn = moved(turned(turned(one, 'x', 90), 'y', 32), -l * 0.42, -4, l * 0.27)
    return one, lambda: worn + bun(l * 0.3)


@part(
    id='bee_moon_brooch',
    name='Bee and moon brooch',
    cat='wearables',
    sub='Hair and pins',
    blurb='A sleepy moon with a plump bee on its lap. Glue a pin bar into the groove behind.',
    note='Fits common 25 mm brooch bars.',
    settings=[
        number('high', 'Height', 48, 45, 75, 1, 'mm'),
        color('moon', 'Moon', CREAM),
        color('bee', 'Bee', MUSTARD),
        color('dark', 'Stripes', INK),
        color('wings', 'Wings and stars', TEAL),
    ],
    look={'tilt': 62, 'turn': -10},
)
def bee_moon_brooch(p):
    k = p.high / 48
    s = lambda region: [a * k for a in region]
    # The moon reaches behind the bee's head. So the pin can be above the middle, and the brooch doesn't tip
    # forwards.
    moon = soften(union(diff(circle(24), move(circle(20.5), 10, 5)), move(circle(8.8), 1.6, -5)), 1, 4)
    # The bee sits in the curve of the moon and looks at the viewer.
    at = (11.5, -8)
    body = move(spin(circle(10, squash=0.8), 14), *at)
    stripes = inter(
        union(*[move(spin(rect(3, 30), 14), at[0] + x, at[1] + 0.25 * x) for x in (0.4, 6.2)]), body
    )
    sting = move(spin(polygon([(-1, 1.8), (4.4, 0), (-1, -1.8)]), 14), at[0] + 9.6, at[1] + 2.4)
    head_ = move(circle(6.6), 1.6, -5)
    wings = union(
        move(spin(circle(4.8, squash=1.75), -12), 11.5, 5.4), move(spin(circle(4, squash=1.7), -50), 18, 2.6)
    )
    feelers = union(
        stroke(curve([(0, 0), (-1.4, 4), (-4.4, 5.4)]), 1.4),
        stroke(curve([(3, 0), (4, 4.4), (2.4, 7)]), 1.4),
        move(circle(1.5), -4.8, 5.6),
        move(circle(1.5), 2.1, 7.4),
    )
    eyes = union(move(circle(1.25), -0.9, -4.4), move(circle(1.25), 4.1, -4.4))
    smile = stroke(arc(1.9, 205, 335, 14) + (1.6, -6), 0.9)
    asleep = union(
        stroke(arc(2.6, 200, 340, 14) + (-16, 4), 1.2), stroke(arc(1.6, 200, 340, 10) + (-12, -4), 1)
    )
    cheeks = union(move(circle(1.9), -17.4, -2), move(circle(1.1), -3, -6.9), move(circle(1.1), 6, -6.9))
    stars = union(
        *[move(shape('star', r), x, y) for x, y, r in ((-7, -16.4, 6), (2, -19.6, 4.6), (-10.6, 16.4, 5))]
    )
    return cake(
        [
            (s(moon), 0, 3.4, 'Moon', {'top': 1}),
            (s(wings), 0, 3.4, 'Wings', {'top': 0.6}),
            (s(union(feelers, sting)), 0, 3.6, 'Stripes', {'top': 0.3}),
            (s(body), 0, 4, 'Bee', {'lift': dome(2.2 * k)}),
            (s(stripes), 4, 5, 'Stripes'),
            (s(head_), 0, 5.4, 'Bee', {'lift': dome(1.8 * k)}),
            (s(union(eyes, smile)), 5.4, 6.2, 'Stripes'),
            (s(asleep), 3.4, 4.4, 'Stripes'),
            (s(stars), 3.4, 4.2, 'Wings'),
            (s(cheeks), 3.4, 4.2, 'Cheek'),
            (s(inter(cheeks, head_)), 5.4, 6, 'Cheek'),
            (move(rect(26, 5.4), -3 * k, -1.8 * k), -1, 1.2, None),
        ],
        {'Moon': p.moon, 'Bee': p.bee, 'Stripes': p.dark, 'Wings': p.wings, 'Cheek': BLUSH},
    )


@part(
    id='custom_text_lapel_pin',
    name='Text lapel pin',
    cat='wearables',
    sub='Hair and pins',
    blurb='Your pronouns, your team or your inside joke on a little banner, a cloud or a ticket.',
    note='Glue a pin back or a 10 × 2 mm magnet into the round pocket behind.',
    settings=[
        words('text', 'Words', 'be kind', 18),
        font(default='luckiest-guy'),
        select(
            'shape',
            'Shape',
            'cloud',
            {'cloud': 'Cloud', 'ticket': 'Ticket', 'speech': 'Speech bubble', 'oval': 'Oval'},
        ),
        number('long', 'Length', 46, 30, 75, 1, 'mm'),
        color('plate', 'Pin', RED),
        color('ink', 'Words and edge', CREAM),
    ],
    look={'tilt': 62, 'turn': -10},
)
def custom_text_lapel_pin(p):
    l = p.long
    word = text(p.text, l * 0.2, p.font, fit=(l * 0.74, l * 0.26), thick=0.1)
    plate = {
        'cloud': union(
            rect(l * 0.9, l * 0.36, l * 0.18),
            move(circle(l * 0.2), -l * 0.14, l * 0.12),
            move(circle(l * 0.15), l * 0.16, l * 0.12),
            move(circle(l * 0.13), l * 0.02, -l * 0.13),
            move(circle(l * 0.11), -l * 0.22, -l * 0.12),
            move(circle(l * 0.1), l * 0.24, -l * 0.12),
        ),
        'ticket': diff(rect(l, l * 0.46, 2), both(move(circle(l * 0.07), l / 2, 0))),
        'speech': union(
            rect(l * 0.94, l * 0.42, l * 0.12),
            polygon([(-l * 0.22, -l * 0.1), (-l * 0.06, -l * 0.1), (-l * 0.24, -l * 0.34)]),
        ),
        'oval': circle(l / 2, squash=0.56),
    }[p.shape]
    plate = soften(plate, 0.4, 0.8)
    return cake(
        [
            (plate, 0, 3.4, 'Pin', {'top': 0.6}),
            (ring(plate, 1.1), 2.4, 4, 'Words', {'top': 0.3}),
            (word, 3.4, 4.2, 'Words'),
            (circle(5.1), -1, 2.2, None),
        ],
        {'Pin': p.plate, 'Words': p.ink},
    )


@part(
    id='name_bag_charm',
    name='Name bag charm',
    cat='wearables',
    sub='Charms and cufflinks',
    blurb='A chunky name that swings from a backpack or handbag, with a flower on top and a hole for its ring.',
    settings=[
        words('name', 'Name', 'Mila', 10, needed=True),
        font(default='luckiest-guy'),
        number('high', 'Letter height', 24, 16, 34, 1, 'mm'),
        color('plate', 'Plate', CREAM),
        color('letters', 'Letters', TEAL),
        color('flower', 'Flower', RED),
    ],
    look={'tilt': 60, 'turn': -14},
)
def name_bag_charm(p):
    # The letters are below each other, as on a varsity ribbon.
    chars = p.name.replace(' ', '')
    step = min(p.high * 1.12, 190 / len(chars))
    k = step / (p.high * 1.12)
    letters, y, low = [], step, np.inf
    for i, c in enumerate(chars):
        letter = move(spin(text(c, p.high * k, p.font, thick=0.2), (6, -6)[i % 2]), (2, -2)[i % 2])
        # Leave more room for accents, which stand above the letter.
        y = min(y - step, low - 1.5 - box(letter)[3])
        low = y + box(letter)[1]
        letters.append(move(letter, 0, y))
    word = union(*letters)
    bloom = max(step * 0.95, box(word)[3] + 1 + p.high * 0.45)
    flower = move(shape('flower', p.high * 0.95), 0, bloom)
    plate = filled(soften(offset(union(word, flower), 3.2), 0, 4))
    plate = firm(tied(plate, 9), 7)
    top = box(plate)[3]
    eye = move(circle(5), 0, top + 1.6)
    out = cake(
        [
            (soften(union(plate, eye), 0, 2), 0, 3, 'Plate', {'top': 0.9, 'foot': 0.3}),
            (word, 3, 5, 'Letters', {'top': 0.5}),
            (flower, 3, 4.6, 'Flower', {'top': 0.6}),
            (move(circle(p.high * 0.14), 0, bloom), 4.6, 5.2, 'Plate', {'lift': dome(1)}),
            (move(circle(2.4), 0, top + 2.2), -1, 9, None),
        ],
        {'Plate': p.plate, 'Letters': p.letters, 'Flower': p.flower},
    )
    loop = [b.turned('z', -90).moved(0, top + 3.4) for b in props.key_ring(0, 0, 1.5, 11)]
    lay = lambda bodies: [b.turned('z', 10) for b in bodies]
    return out, lay(out + loop)


@part(
    id='clog_shoe_charms',
    name='Clog shoe charms',
    cat='wearables',
    sub='Charms and cufflinks',
    blurb='Six charms that push into the holes of foam clogs. Choose a theme, print, press in.',
    note='TPU holds best. Small parts: not for children under 3.',
    settings=[
        select(
            'set',
            'Theme',
            'nature',
            {'nature': 'Garden', 'animals': 'Animals', 'food': 'Food', 'space': 'Sky and space'},
        ),
        number('size', 'Size', 24, 18, 34, 1, 'mm'),
        number('hole', 'Hole in the shoe', 13, 10, 15, 0.5, 'mm'),
        color('one', 'First color', RED),
        color('two', 'Second color', MUSTARD),
        color('three', 'Third color', TEAL),
        color('lines', 'Details', CREAM),
    ],
    look={'tilt': 50, 'turn': 14},
)
def clog_shoe_charms(p):
    kinds = {
        'nature': ['mushroom', 'bee', 'butterfly', 'strawberry', 'daisy', 'snail'],
        'animals': ['cat', 'fox', 'frog', 'bunny', 'bear', 'whale'],
        'food': ['pizza', 'cupcake', 'avocado', 'strawberry', 'coffee_cup', 'carrot'],
        'space': ['rocket', 'star', 'cloud', 'rainbow', 'moon', 'lightning'],
    }[p.set]
    charms = []
    for i, kind in enumerate(kinds):
        region, lines = drawing(kind, p.size)
        # Some charms are drawn in two parts. Join them, because only one part would have the stud.
        region = tied(region, 4)
        # Put the stud where it is attached best, for example not into the hollow of the moon.
        x0, y0, x1, y1 = box(region)
        spots = np.stack(np.meshgrid(np.linspace(x0, x1, 41), np.linspace(y0, y1, 41)), 2).reshape(-1, 2)
        spots = np.array([(0, 0), *spots])
        spots = spots[inside(spots, region)]
        hold = distance(spots, region, p.hole / 2 - 2)
        x, y = spots[(hold - 0.1 * np.hypot(*spots.T)).argmax()]
        region, lines = move(region, -x, -y), move(lines, -x, -y)
        name, tint = (('First', p.one), ('Second', p.two), ('Third', p.three))[i % 3]
        art = cake(
            [
                (mirror(region), 0, 3, name, {'foot': 0.4}),
                *(sunk(mirror(inter(lines, offset(region, -0.4))), 'Details') if lines else []),
            ],
            {name: tint, 'Details': p.lines},
        )
        # The stud has a neck, and a head that squeezes through the hole of the shoe.
        r = p.hole / 2
        stud = lathe(
            name,
            tint,
            [(0, 2.6), (r - 2, 2.6), (r - 2, 5.2), (r + 1.2, 7.8), (r + 1.2, 8.4), (r - 1.4, 11), (0, 11)],
            40,
        )
        charms.append([*art, stud])
    flat = row(charms[:3], 5) + moved(row(charms[3:], 5), 0, -p.size - 9)
    face = [[b.turned('y', 180) for b in one] for one in charms]
    shoe = [row(face[:3], 7), moved(row(face[3:], 7), 0, -p.size - 9)]
    top = [b for line in shoe for b in line]
    foam = cake(
        [
            (move(rect(3 * p.size + 36, 2 * p.size + 34, 26), 0, -p.size / 2 - 4), 0, 6, 'Clog', {'top': 3}),
            (
                union(
                    *[
                        move(circle(p.hole / 2 - 1), x, y)
                        for x in (-1.5 * p.size - 8, 1.5 * p.size + 8)
                        for y in (-p.size / 2 - 4,)
                    ]
                ),
                -1,
                99,
                None,
            ),
        ],
        {'Clog': '#a9d0c4'},
    )
    return flat, moved(top, 0, 0, -1) + foam


@part(
    id='initial_cufflinks',
    name='Initial cufflinks',
    cat='wearables',
    sub='Charms and cufflinks',
    blurb='His initials, her initials or one of each, on sleek cufflinks with a bar that slips through the cuff.',
    note='Print with 0.12 mm layers. PETG for the neck, it bends before it breaks.',
    settings=[
        words('one', 'Left', 'J', 2),
        words('two', 'Right', '', 2, sample='D'),
        select('shape', 'Shape', 'round', {'round': 'Round', 'square': 'Square', 'hexagon': 'Hexagon'}),
        number('wide', 'Width', 17, 14, 24, 0.5, 'mm'),
        color('face', 'Face', NIGHT),
        color('ink', 'Letter and edge', MUSTARD),
    ],
    look={'tilt': 34, 'turn': -18},
)
def initial_cufflinks(p):
    w = p.wide
    plate = {'round': circle(w / 2), 'square': rect(w * 0.94, w * 0.94, 2.5), 'hexagon': ngon(6, w * 0.54)}[
        p.shape
    ]

    def one(char):
        letter = text(char, w * 0.52, 'roboto-slab', fit=(w * 0.66, w * 0.56)) or shape('star', w * 0.5)
        face = cake(
            [(plate, 0, 2.4, 'Face'), (ring(plate, 1.1), 0, 0.8, 'Letter'), *sunk(mirror(letter), 'Letter')],
            {'Face': p.face, 'Letter': p.ink},
        )
        neck = lathe('Face', p.face, [(0, 2), (3.4, 2), (2.3, 3.4), (2.3, 12.4), (0, 12.4)], 32)
        # The cufflink ends in a bean-shaped bar. Its lower side rises at 45 degrees, so that it needs no
        # supports.
        bean = tube(
            'Face',
            p.face,
            curve([(-7.4, 0, 15.6), (-3, 0, 13.6), (3, 0, 13.6), (7.4, 0, 15.6)]),
            [2.2, 2.6, 2.2],
            20,
        )
        return [*face, neck, bean]

    a, b = one(p.one), one(p.two)
    lying = [q.turned('y', 180).turned('x', 62) for q in b]
    drop = min(q.points[:, 2].min() for q in lying)
    first = [q.turned('y', 180).turned('x', 62).turned('z', 10) for q in a]
    return row([a, b], 8), moved(first, -w * 0.7, 0, -drop) + moved(
        [q.turned('z', -16) for q in lying], w * 0.7, -4, -drop
    )


@part(
    id='text_tie_clip',
    name='Text tie clip',
    cat='wearables',
    sub='Charms and cufflinks',
    blurb='A slim clip with a word only the curious will read: a name, a date, "Best Dad".',
    note='Print it on its side in PETG: the spring then bends along the layers.',
    settings=[
        words('text', 'Words', 'BEST DAD', 14),
        number('long', 'Length', 55, 40, 75, 1, 'mm'),
        number('high', 'Height', 11, 6, 13, 0.5, 'mm'),
        color('clip', 'Clip', MUSTARD),
        color('ink', 'Words', CREAM),
    ],
    look={'tilt': 62, 'turn': -14},
)
def text_tie_clip(p):
    l, h = p.long, p.high
    # The tie clip as seen from above: the front bar, a bend at one end, and the back bar that presses against
    # the front bar.
    bow = union(
        stroke([(0, 0), (l, 0)], 2.4),
        stroke(
            np.vstack(
                [
                    arc(3, -90, -270, 16) + (0, 3),
                    [(l * 0.5, 4.4), (l * 0.8, 2.9), (l * 0.94, 4.8)],
                ]
            ),
            2.2,
        ),
    )
    body = cake([(bow, 0, h, 'Clip', {'top': 0.5, 'foot': 0.3})], {'Clip': p.clip})
    word = text(p.text, h * 0.62, 'montserrat', fit=(l * 0.82, h * 0.66))
    sign = stand(cake([(word, 0, 0.9, 'Words')], {'Words': p.ink}), l * 0.5, -1, h / 2)
    out = body + sign
    silk = cake(
        [
            (polygon([(-31, 34), (31, 34), (36, -30), (0, -58), (-36, -30)]), 0, 3, 'Tie', {'top': 1.2}),
            *[
                (
                    inter(
                        polygon([(-60, y), (60, y + 60), (60, y + 66), (-60, y + 6)]),
                        polygon([(-30, 33), (30, 33), (35, -29), (0, -56), (-35, -29)]),
                    ),
                    2.6,
                    3.3,
                    'Stripes',
                )
                for y in range(-170, 60, 26)
            ],
        ],
        {'Tie': NIGHT, 'Stripes': RED},
    )
    on = [b.turned('x', -90).moved(-l / 2, h / 2 - 4, 4.4) for b in out]
    knot = cake(
        [(polygon([(-17, 58), (17, 58), (11, 33), (-11, 33)]), 0, 8, 'Tie', {'top': 2.5})], {'Tie': NIGHT}
    )
    shirt = cake(
        [(rect(124, 142, 6), -7, -1, 'Shirt', {'top': 1}), (move(rect(18, 142), 0, 0), -1, 0, 'Placket')],
        {'Shirt': '#cfe0ea', 'Placket': '#dce9f0'},
    )
    collar = cake(
        [(both(polygon([(2, 62), (18, 80), (58, 70), (40, 28)])), -1, 4, 'Collar', {'top': 1.4})],
        {'Collar': '#f4f8fa'},
    )
    return out, silk + on + knot + moved(shirt, 0, 5) + collar
