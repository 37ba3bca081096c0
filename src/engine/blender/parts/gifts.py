"""Personalized gifts: signs, plaques, tags and keepsakes."""

import numpy as np
from kit import props
from kit.body import scrapless
from kit.cake import cake, dome
from kit.colors import BLUSH, BROWN, CREAM, GREEN, GREY, MOSS, MUSTARD, NIGHT, RED, TEAL
from kit.household import side
from kit.outline import arc, circle, curve, polygon, rect, star, stroke
from kit.outlines import shape
from kit.place import moved, row, stand, turned
from kit.stars import sky
from kit.text import singly, text
from kit.work import both, box, diff, filled, inter, move, offset, ring, size, soften, spin, tied, union

from .registry import part
from .settings import color, font, number, select
from .settings import text as words

MONTHS = dict(
    zip(
        map(str, range(1, 13)),
        'January February March April May June July August September October November December'.split(),
    )
)


@part(
    id='star_map_plaque',
    name='Star map plaque',
    cat='gifts',
    sub='Signs and plaques',
    blurb='The real night sky of a wedding, a birth or a first kiss: the constellations as they stood above you, with names and date below.',
    settings=[
        words('names', 'Names', 'Emma & Noah', 24),
        words('line', 'Line below', '', 30, sample='June 21, 2025'),
        select('month', 'Month', '6', MONTHS),
        number('day', 'Day', 21, 1, 31),
        number('hour', 'Hour (24 = midnight)', 22, 18, 30),
        number('north', 'Latitude', 42, -60, 70, 1, 'deg', hint='New York 41, London 51, Sydney -34.'),
        number('wide', 'Width', 130, 100, 180, 5, 'mm'),
        color('sky', 'Sky', NIGHT),
        color('plate', 'Plate', CREAM),
        color('stars', 'Stars and words', MUSTARD),
    ],
    look={'tilt': 64, 'turn': -8},
)
def star_map_plaque(p):
    w, r = p.wide, p.wide * 0.43
    k = w / 130
    plate = move(rect(w, w * 1.3, 8), 0, -w * 0.15)
    dots, lines = sky(int(p.month), p.day, p.hour, p.north, r * 0.94)
    inside = circle(r - 1)
    threads = inter(union(*[stroke([a, b], max(0.8, 0.8 * k)) for a, b in lines]), inside) if lines else []
    points = union(*[move(star(4, 3 * k, 1.2 * k) if bright else circle(k), x, y) for x, y, bright in dots])
    names = move(text(p.names, 13 * k, 'great-vibes', fit=(w * 0.88, 17 * k), thick=0.5), 0, -w * 0.565)
    line = move(text(p.line, 5 * k, 'montserrat', fit=(w * 0.8, 6 * k)), 0, -w * 0.705)
    bodies = cake(
        [
            (plate, 0, 3, 'Plate', {'top': 0.8}),
            (circle(r), 3, 4, 'Sky'),
            (ring(circle(r + 2 * k), 2.6 * k), 3, 5, 'Stars', {'top': 0.5}),
            (threads, 4, 4.6, 'Threads'),
            (inter(points, inside), 4, 5.2, 'Stars'),
            (names, 3, 4.4, 'Sky'),
            (line, 3, 4.2, 'Sky'),
        ],
        {'Sky': p.sky, 'Plate': p.plate, 'Stars': p.stars, 'Threads': p.plate},
    )
    return scrapless(bodies)


def word_on_plank(p, word, deep, plank_tint, tint, front=None):
    """A word with a foot that slips into a separate plank. `front`: region on the front of the plank."""
    x0, y0, x1, _ = box(word)
    wide = x1 - x0
    foot = move(rect(wide * 0.86, 9, 1), (x0 + x1) / 2, y0 - 1.5)
    sign = cake([(tied(union(word, foot), 4), 0, deep, 'Letters', {'top': 0.8})], {'Letters': tint})
    long, thick = wide + 16, 18 if front else 10
    slot = rect(wide * 0.86 + 0.5, deep + 0.5)
    base = cake(
        [(rect(long, deep + 22, 5), 0, thick, 'Base', {'top': 2, 'foot': 0.4}), (slot, thick - 6, 99, None)],
        {'Base': plank_tint},
    )
    if front:
        base += moved(
            stand(cake([(front, 0, 1.4, 'Letters')], {'Letters': tint})), 0, -deep / 2 - 10.6, thick / 2
        )
    middle = (x0 + x1) / 2
    standing = stand(sign, -middle, deep / 2, -y0 + thick)
    return moved(sign, -middle) + moved(base, 0, y0 - deep / 2 - 24), base + standing


@part(
    id='mr_mrs_sign',
    name='Mr & Mrs sign',
    cat='gifts',
    sub='Weddings and babies',
    blurb='For the sweetheart table and the shelf at home afterwards: a flowing Mr & Mrs on a plank with your name.',
    settings=[
        select(
            'pair',
            'Words',
            'mrmrs',
            {'mrmrs': 'Mr & Mrs', 'mrsmr': 'Mrs & Mr', 'mrmr': 'Mr & Mr', 'mrsmrs': 'Mrs & Mrs'},
        ),
        words('name', 'Last name', 'MILLER', 20),
        font(default='lobster', only=('pacifico', 'lobster', 'great-vibes', 'luckiest-guy')),
        number('long', 'Length', 190, 120, 240, 5, 'mm'),
        color('letters', 'Words', GREEN),
        color('base', 'Plank', CREAM),
    ],
    look={'tilt': 14, 'turn': -16},
)
def mr_mrs_sign(p):
    word = {'mrmrs': 'Mr & Mrs', 'mrsmr': 'Mrs & Mr', 'mrmr': 'Mr & Mr', 'mrsmrs': 'Mrs & Mrs'}[p.pair]
    front = text(p.name, 9, 'montserrat', fit=(p.long * 0.7, 10), spacing=2)
    return word_on_plank(
        p, text(word, 60, p.font, fit=(p.long - 16, 80), thick=1), 12, p.base, p.letters, front or None
    )


@part(
    id='est_year_sign',
    name='Family est. year sign',
    cat='gifts',
    sub='Signs and plaques',
    blurb='Your family name between two laurel branches, with the year it all began. Hangs by the door or in the hall.',
    settings=[
        words('name', 'Family name', 'The Bakers', 20),
        words('year', 'Year', '', 6, sample='2019'),
        font(default='lobster'),
        number('wide', 'Width', 180, 120, 240, 5, 'mm'),
        color('plate', 'Plate', CREAM),
        color('words', 'Name', TEAL),
        color('leaves', 'Laurel', MOSS),
    ],
    look={'tilt': 66, 'turn': -8},
)
def est_year_sign(p):
    k = p.wide / 180
    s = lambda region: [a * k for a in region]
    plate = s(circle(90, squash=0.74))
    leaves = []
    for i in range(10):
        a = np.radians(-78 + i * 13)
        at = (77 * np.cos(a), 54 * np.sin(a))
        for lean in (-32, 34):
            leaf = spin(shape('drop', 99, 14), -np.degrees(a) + lean)
            leaves += move(
                leaf, *(np.array(at) + np.array((3 if lean < 0 else -3) * np.array((np.cos(a), np.sin(a)))))
            )
    stem = stroke([(77 * np.cos(a), 54 * np.sin(a)) for a in np.radians(np.linspace(-88, 46, 30))], 1.8)
    laurel = s(both(union(stem, *[[a] for a in leaves])))
    name = move(text(p.name, 30 * k, p.font, fit=(122 * k, 36 * k), thick=0.3), 0, 7 * k)
    year = text(p.year, 11 * k, 'roboto-slab', fit=(34 * k, 13 * k))
    est = text('EST.', 7 * k, 'roboto-slab')
    heart = move(shape('heart', 9 * k), -8 * k if year else 0, -27 * k)
    low = union(move(est, -28 * k, -27 * k), move(year, 20 * k, -27 * k), heart) if year else heart
    return cake(
        [
            (plate, 0, 4, 'Plate', {'top': 1.4, 'foot': 0.4}),
            (ring(offset(plate, -2.6), 1.2), 3.2, 9, None),
            (laurel, 4, 5.6, 'Laurel', {'top': 0.5}),
            (name, 4, 6.2, 'Name', {'top': 0.4}),
            (low, 4, 5.4, 'Name'),
            (union(*[move(circle(2), x * k, 52 * k) for x in (-24, 24)]), -1, 99, None),
        ],
        {'Plate': p.plate, 'Name': p.words, 'Laurel': p.leaves},
    )


@part(
    id='growth_chart',
    name='Growth chart ruler',
    cat='gifts',
    sub='Weddings and babies',
    blurb="A wall ruler from 60 to 160 cm with your child's name. Its pieces click together like a puzzle and move house with you.",
    note='Hang the lowest edge exactly 60 cm above the floor. Double-sided tape holds it.',
    settings=[
        words('name', 'Name', 'OLIVER', 12),
        number('wide', 'Width', 46, 36, 60, 2, 'mm'),
        number('count', 'Pieces of 20 cm', 5, 2, 5),
        select(
            'icon',
            'Friends beside the numbers',
            'dinosaur',
            {'dinosaur': 'Dinosaurs', 'rocket': 'Rockets', 'bunny': 'Bunnies', 'unicorn': 'Unicorns'},
        ),
        color('plate', 'Ruler', TEAL),
        color('ink', 'Marks and numbers', CREAM),
        color('accent', 'Friends', MUSTARD),
    ],
    look={'tilt': 64, 'turn': -14},
)
def growth_chart(p):
    w = p.wide
    pieces = []
    knob = lambda y, grow: (
        offset(soften(union(move(circle(5), 0, y + 6), move(rect(5, 8), 0, y + 1)), 0, 1), grow)
        if grow
        else soften(union(move(circle(5), 0, y + 6), move(rect(5, 8), 0, y + 1)), 0, 1)
    )
    for i in range(p.count):
        last = i == p.count - 1
        plate = rect(w, 200)
        if last:
            # The top is a flat arch no longer than a knob, so that the piece fits on a print bed of 220 mm.
            plate = union(plate, move(circle(w / 2, squash=22 / w), 0, 100))
        else:
            plate = union(plate, knob(100, 0))
        if i:
            plate = diff(plate, knob(-100, 0.15))
        ticks = [
            move(
                rect(w * (0.34 if k % 5 == 0 else 0.18), 1.4 if k % 5 == 0 else 1),
                w / 2 - w * (0.17 if k % 5 == 0 else 0.09) - 0.6,
                -100 + k * 10,
            )
            for k in range(1, 20)
        ]
        # Each number stands on its own line: the lower edge, or the line across the middle.
        numbers = [
            move(text(str(60 + 20 * i + 10 * j), 9.5, 'luckiest-guy', fit=(w / 2 - 7.6, 10)), -w / 4 - 2.2, y)
            for j, y in enumerate((-93.6, 6.2))
        ]
        numbers += [move(rect(w - 1.6, 1.4), 0, 0), move(rect(w / 2 - 7, 1.4), -w / 4 - 2.7, -99.3)]
        friend = move(shape(p.icon, w * 0.52), -w * 0.14, 46)
        label = move(text(p.name, 13, 'luckiest-guy', fit=(74, w * 0.42)), 0, 0)
        layers = [
            (plate, 0, 3, 'Ruler', {'top': 0.6}),
            (union(*ticks), 3, 3.8, 'Marks'),
            (union(*numbers), 3, 4, 'Marks'),
        ]
        if last and p.name.strip():
            layers.append((move(spin(label, 90), -w * 0.16, 58), 3, 4.2, 'Friends'))
        else:
            layers.append((friend, 3, 4.2, 'Friends', {'top': 0.4}))
        pieces.append(cake(layers, {'Ruler': p.plate, 'Marks': p.ink, 'Friends': p.accent}))
    return row(pieces, 5), row(pieces[-3:], 9)


SPOTS = [(0, 50), (-30, 38), (30, 38), (-47, 16), (0, 27), (47, 16), (-25, 9), (25, 9)]


@part(
    id='family_tree_plaque',
    name='Family tree plaque',
    cat='gifts',
    sub='Signs and plaques',
    blurb='A tree whose leaves carry up to eight names, with the family name at its roots. A gift that grandparents keep.',
    settings=[
        words(
            'names',
            'Names, with commas',
            'Nana, Pop, Mom, Dad, Leo, Mia, Ben, Zoe',
            100,
            names=8,
            needed=True,
        ),
        words('family', 'Family name', '', 20, sample='The Parkers'),
        number('wide', 'Width', 170, 130, 230, 5, 'mm'),
        color('leaves', 'Leaves', MOSS),
        color('trunk', 'Trunk', BROWN),
        color('plate', 'Plate and names', CREAM),
    ],
    look={'tilt': 66, 'turn': -8},
)
def family_tree_plaque(p):
    k = p.wide / 150
    s = lambda region: [a * k for a in region]
    spots = SPOTS[: len(p.names)] if len(p.names) > 2 else [(-26, 30), (26, 30)][: len(p.names)]
    plate = s(move(rect(150, 160, 22), 0, -5))
    trunk = union(
        stroke(curve([(0, -56), (-2, -30), (0, -4), (0, 20)]), [20, 11, 9, 6]),
        stroke(curve([(-26, -60), (-8, -56), (0, -40)]), [3, 8]),
        stroke(curve([(26, -60), (8, -56), (0, -40)]), [3, 8]),
    )
    boughs = [stroke(curve([(0, -18), (x * 0.5, y * 0.35 - 8), (x, y)]), [7, 5, 3]) for x, y in spots]
    cover = union(*[move(circle(17, squash=0.56), x, y) for x, y in spots])
    small = [
        move(spin(shape('drop', 99, 12), 47 * i), 62 * np.cos(a) * q, 18 + 46 * np.sin(a) * q)
        for i, (a, q) in enumerate(zip(np.linspace(-0.25, np.pi + 0.25, 15), [1.03, 0.98] * 8))
    ]
    ink = union(
        *[
            move(text(n, 7 * k, 'montserrat', fit=(26 * k, 8 * k)), x * k, y * k)
            for n, (x, y) in zip(p.names, spots)
        ]
    )
    family = move(text(p.family, 13 * k, 'pacifico', fit=(118 * k, 15 * k), thick=0.2), 0, -72 * k)
    return cake(
        [
            (plate, 0, 3.6, 'Plate', {'top': 1.2}),
            (ring(offset(plate, -3), 1.2), 3, 9, None),
            (s(union(trunk, *boughs)), 3.6, 5.4, 'Trunk', {'top': 0.6}),
            (s(union(*small)), 3.6, 4.8, 'Leaves', {'top': 0.4}),
            (s(cover), 3.6, 6.2, 'Leaves', {'top': 0.7}),
            (ink, 6.2, 7, 'Plate'),
            (family, 3.6, 5, 'Trunk'),
            (both(move(circle(2), 60 * k, 62 * k)), -1, 9, None),
        ],
        {'Plate': p.plate, 'Trunk': p.trunk, 'Leaves': p.leaves},
    )


@part(
    id='love_lock_pair',
    name='Love lock pair',
    cat='gifts',
    sub='Weddings and babies',
    blurb='Two heart padlocks, one with each name, that hang on to each other or on a railing. The shackle springs open sideways.',
    note='PETG: a shackle of PLA snaps sooner.',
    settings=[
        words('one', 'First name', 'Anna', 10),
        words('two', 'Second name', '', 10, sample='Ben'),
        number('wide', 'Width', 52, 40, 80, 1, 'mm'),
        color('left', 'First lock', RED),
        color('right', 'Second lock', TEAL),
        color('ink', 'Names', CREAM),
    ],
    look={'tilt': 62, 'turn': -10},
)
def love_lock_pair(p):
    k = p.wide / 52

    def lock(name, tint, body_name):
        heart = [a * k for a in shape('heart', 52)]
        hoop = union(
            stroke(
                np.array([(-13, 12), (-13, 27), *arc(13, 180, 0, 20) + (0, 27), (13, 27), (13, 19)]) * k,
                6.4 * k,
            )
        )
        # The free end of the shackle lies in a notch. It can be pulled out sideways and springs back.
        notch = stroke(np.array([(13, 40), (13, 19)]) * k, 6.4 * k + 1)
        body = diff(heart, notch)
        word = move(text(name, 11 * k, 'pacifico', fit=(36 * k, 14 * k), thick=0.2), 0, 0)
        hole = move(
            union(
                circle(2.6 * k),
                move(polygon(np.array([(-1.4, 0), (1.4, 0), (2.6, -6), (-2.6, -6)]) * k), 0, -1),
            ),
            0,
            -11 * k,
        )
        return cake(
            [
                (body, 0, 6, body_name, {'top': 1.4, 'foot': 0.4}),
                (hoop, 0, 3, 'Shackle', {'top': 0.8}),
                (move(hole, 0, -1), 5, 9, None),
                (word, 6, 7.2, 'Shackle'),
            ],
            {body_name: tint, 'Shackle': p.ink},
        )

    a, b = lock(p.one, p.left, 'First lock'), lock(p.two, p.right, 'Second lock')
    return row([a, b], 6), turned(a, 'z', 14) + moved(turned(b, 'z', -16), 46 * k, -12 * k, 0)


@part(
    id='coordinates_tag',
    name='Coordinates tag',
    cat='gifts',
    sub='Keychains and tags',
    blurb='The spot on the map that is yours: where you met, married or moved in. As a tag for keys, bags or a necklace.',
    settings=[
        words('north', 'Latitude', '', 16, sample='40.7829° N'),
        words('east', 'Longitude', '', 16, sample='73.9654° W'),
        words('line', 'Line above', 'WHERE WE MET', 20),
        number('long', 'Length', 78, 64, 125, 1, 'mm'),
        color('plate', 'Tag', NIGHT),
        color('ink', 'Words', CREAM),
        color('pin', 'Pin', RED),
    ],
    look={'tilt': 62, 'turn': -12},
    size=lambda p: (p.long, None, None),
)
def coordinates_tag(p):
    k = p.long / 78
    plate = [
        a * k
        for a in soften(union(rect(68, 30, 8), move(circle(15.5), -20, 0), move(circle(6), -38, 0)), 0, 4)
    ]
    pin = [a * k for a in move(union(circle(7.4), polygon([(-6.6, -3.4), (6.6, -3.4), (0, -14)])), -20, 3)]
    heart = move(shape('heart', 6.6 * k), -20 * k, 3 * k)
    rows = [(p.line, 4, 8.8), (p.north, 5, 1.2), (p.east, 5, -7.4)]
    ink = union(
        *[
            move(
                text(t, h * k, 'montserrat', fit=(38 * k, h * 1.3 * k), spacing=0.2, thick=0.1), 12 * k, y * k
            )
            for t, h, y in rows
        ]
    )
    hole = (-39 * k, 0)
    out = cake(
        [
            (plate, 0, 3, 'Tag', {'top': 0.9, 'foot': 0.3}),
            (pin, 3, 4.8, 'Pin', {'top': 0.6}),
            (heart, 4, 5.2, 'Words'),
            (ink, 3, 4, 'Words'),
            (move(circle(2.2), *hole), 0, 9, None),
        ],
        {'Tag': p.plate, 'Words': p.ink, 'Pin': p.pin},
    )
    return out, out + props.key_ring(hole[0] + 1, 0, 1.5, 9)


@part(
    id='initial_bookends',
    name='Initial bookends',
    cat='gifts',
    sub='Small keepsakes',
    blurb="Two big letters that hold up a row of books: initials, A and Z, or a sibling on each side. The books' own weight keeps them down.",
    note='Print with 25 % infill or more: weight helps.',
    settings=[
        words('one', 'Left letter', 'A', 2, needed=True),
        words('two', 'Right letter', 'Z', 2, needed=True),
        font(default='roboto-slab', only=('montserrat', 'roboto-slab', 'luckiest-guy', 'bebas')),
        number('high', 'Letter height', 105, 70, 130, 5, 'mm'),
        number('deep', 'Depth', 50, 30, 80, 5, 'mm'),
        color('left', 'Left color', RED),
        color('right', 'Right color', TEAL),
        color('base', 'Stand', CREAM),
    ],
    look={'tilt': 16, 'turn': -20},
)
def initial_bookends(p):
    def one(char, tint, way, name):
        letter = text(char, p.high, p.font, fit=(p.high * 1.1, p.high))
        w, h = size(letter)
        # The bookend as seen from the front. Books stand on the thin tongue behind the wall.
        wall = move(rect(5, p.high * 0.95), way * (w / 2 + 2.5), p.high * 0.475)
        foot = union(move(rect(w + 5, 5), way * 2.5, 2.5), move(rect(72, 2.4), way * (w / 2 + 36), 1.2))
        letter = move(tied(letter, 5), 0, h / 2 + 4.6)
        out = cake(
            [(union(wall, foot), 0, p.deep, 'Stand', {'foot': 0.4}), (letter, 0, p.deep, name, {'top': 1.2})],
            {'Stand': p.base, name: tint},
        )
        return out, w

    a, wa = one(p.one.strip(), p.left, 1, 'Left letter')
    b, wb = one(p.two.strip(), p.right, -1, 'Right letter')
    books, x = [], 0.0
    for thick, high, tint in (
        (19, 1.2, NIGHT),
        (13, 1.05, MUSTARD),
        (24, 1.3, BLUSH),
        (15, 1.12, GREEN),
        (17, 1.24, GREY),
    ):
        h = high * p.high
        books += [
            b_.moved(x, 3, 2.4)
            for b_ in side('Book', tint, move(rect(p.deep + 14, h, 2), p.deep / 2, h / 2), thick, thick / 2)
        ]
        books += [
            b_.moved(x, -5, 2.4)
            for b_ in side('Band', CREAM, move(rect(1, 3), 0.6, h * 0.8), thick, thick / 2)
        ]
        x += thick + 0.4
    books = [b_.moved(0, -p.deep) for b_ in books]
    show = stand(a, -wa / 2 - 5.4) + stand(b, x + wb / 2 + 5) + [b_.moved(0, 4) for b_ in books]
    return row([a], 8) + moved(row([b]), 0, p.high + 14), show


@part(
    id='key_cap_cover',
    name='Key cover',
    cat='gifts',
    sub='Keychains and tags',
    blurb='A soft cap for the head of a house key, so that you find the right one in the dark: a letter, a house, a paw or a heart.',
    note='Print it in TPU, which stretches over the head of the key. The ring goes through cover and key.',
    settings=[
        select('icon', 'Picture', 'house', {'house': 'House', 'paw': 'Paw', 'heart': 'Heart', 'car': 'Car'}),
        words('letter', 'Letter instead of the picture', '', 2, placeholder='e.g. M'),
        number('head', 'Key head width', 25, 20, 34, 0.5, 'mm'),
        number('thick', 'Key thickness', 2.4, 1.6, 4, 0.1, 'mm'),
        color('cap', 'Cover', MUSTARD),
        color('art', 'Picture', NIGHT),
    ],
    look={'tilt': 56, 'turn': -18},
)
def key_cap_cover(p):
    w, t = p.head, 1.6
    head = union(circle(w / 2 + 0.3), move(rect(w * 0.8, w), 0, -w * 0.5))
    outer = inter(offset(circle(w / 2 + 0.3), 2.2), move(rect(99, 99), 0, 99 / 2 - w * 0.3))
    outer = soften(outer, 0.6, 0)
    # The hole of the cover lies over the key's own hole. The picture goes below it.
    hole = move(circle(2.6), 0, w / 2 - 5.6)
    tall = w * 0.8 - 10.4
    low = lambda region: move(region, 0, tall / 2 - w * 0.3 + 1.2)
    art = low(text(p.letter, tall, 'luckiest-guy', fit=(w * 0.7, tall)) or shape(p.icon, tall))
    high = 2 * t + p.thick + 0.3

    def cover(art, tint):
        return cake(
            [
                (outer, 0, high, 'Cover', {'top': 0.9, 'foot': 0.4}),
                (head, t, high - t, None),
                (art, high, high + 0.9, 'Picture', {'top': 0.3}),
                (hole, -1, 99, None),
            ],
            {'Cover': tint, 'Picture': p.art},
        )

    out = cover(art, p.cap)
    bit = union(
        move(rect(8, 30), 0, -w * 0.4 - 14),
        *[move(polygon([(3, -2.6), (3, 2.6), (6.4, 0)]), 0, -w * 0.4 - 8 - 5 * i) for i in range(4)],
    )
    metal = cake([(union(bit, circle(w / 2)), t + 0.1, t + 0.1 + p.thick, 'Key')], {'Key': props.SILVER})
    more = cover(low(shape('paw' if p.icon != 'paw' else 'heart', tall)), TEAL)
    one, two = out + metal, more + metal
    return out, turned(one, 'z', 16) + moved(turned(two, 'z', -14), w * 1.5, -4)


@part(
    id='bubble_name_sign',
    name='Bubble name sign',
    cat='gifts',
    sub='Signs and plaques',
    blurb="Puffy letters like balloons, in three colors of your choice, for the door of a kid's room.",
    settings=[
        words('name', 'Name', 'RUBY', 10, needed=True),
        number('long', 'Length', 180, 90, 240, 5, 'mm'),
        number('puff', 'Puffiness', 9, 4, 14, 1, 'mm'),
        color('one', 'First color', RED),
        color('two', 'Second color', MUSTARD),
        color('three', 'Third color', TEAL),
        color('plate', 'Plate', CREAM),
    ],
    look={'tilt': 58, 'turn': -12},
)
def bubble_name_sign(p):
    letters, x = [], 0.0
    for i, char in enumerate(singly(p.name.strip())):
        one = soften(text(char, 54, 'luckiest-guy'), 3, 0.8)
        if not one:
            x += 16
            continue
        w = size(one)[0]
        letters.append((move(spin(one, (-5, 4, -3, 6)[i % 4]), x + w / 2, (2, -3, 3, -1)[i % 4]), i % 3))
        x += w + 0.6
    letters = letters or [(shape('heart', 50), 0)]
    k = min(1.6, (p.long - 10) / max(x, 1))
    x0 = x / 2
    letters = [([a * k for a in move(r, -x0)], i) for r, i in letters]
    names = ['First color', 'Second color', 'Third color']
    plate = filled(offset(union(*[r for r, _ in letters]), 4))
    plate = tied(soften(plate, 0, 5), 14)
    layers = [(plate, 0, 3, 'Plate', {'top': 1})]
    layers += [(r, 3, 4.4, names[i], {'lift': dome(p.puff, 9 * k)}) for r, i in letters]
    return cake(layers, dict(zip([*names, 'Plate'], (p.one, p.two, p.three, p.plate))))
