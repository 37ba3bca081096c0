"""Sets of cookie cutters for holidays and professions."""

from kit.colors import BLUSH, BROWN, CREAM, GREEN, GREY, LILAC, MOSS, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.cookies import Piece, cutters, holes, lettered, piece
from kit.outline import arc, circle, polygon, rect, stroke
from kit.outlines import shape
from kit.text import singly, text
from kit.work import both, diff, filled, fit, inter, move, offset, ring, soften, spin, union

from .registry import part
from .settings import check, color, font, number, select
from .settings import text as words

NOTE = 'Print in PLA or PETG with clean outer walls, wash by hand and let it dry. Not for the dishwasher.'
LOOK = {'tilt': 56, 'turn': 10}


def usual(tints, wide=66, stamps=True):
    return [
        number('wide', 'Cookie size', wide, 40, 95, 1, 'mm'),
        number('high', 'Cutter height', 15, 11, 22, 1, 'mm'),
        *([check('stamps', 'With stamps for the pattern', True)] if stamps else []),
        *[
            color(k, label, tint)
            for k, label, tint in zip(
                ('one', 'two', 'three'), ('First color', 'Second color', 'Third color'), tints
            )
        ],
        *([color('ink', 'Stamps', CREAM)] if stamps else []),
    ]


def cutter_set(id, name, blurb, outlines, tints, columns=3):
    """Registers a set of cookie cutters. `outlines`: (name of the drawing, its size as a share of the cookie
    size)."""

    def make(p):
        paint = (p.one, p.two, p.three)
        pieces = [piece(o, p.wide * k, paint[i % 3]) for i, (o, k) in enumerate(outlines)]
        return cutters(pieces, columns, p.high, p.stamps, p.ink)

    part(
        id=id,
        name=name,
        cat='cookies',
        sub='Cookie cutters',
        blurb=blurb,
        note=NOTE,
        settings=usual(tints),
        look=LOOK,
    )(make)


cutter_set(
    id='wedding_cutter_set',
    name='Wedding cutters',
    blurb='Dress, ring, cake and heart for the cookies on every plate. The stamps press in the fine lines.',
    outlines=[('dress', 1), ('wedding_ring', 0.9), ('tier_cake', 0.9), ('heart', 0.68)],
    tints=(BLUSH, MUSTARD, LILAC),
    columns=2,
)
cutter_set(
    id='baby_shower_cutter_set',
    name='Baby shower cutters',
    blurb='A onesie, a bottle, a stroller and a rattle: sweet little cookies to welcome somebody new.',
    outlines=[('onesie', 0.85), ('baby_bottle', 0.95), ('pram', 0.95), ('rattle', 0.85)],
    tints=(TEAL, MUSTARD, BLUSH),
    columns=2,
)
cutter_set(
    id='bachelorette_cutter_set',
    name='Bachelorette cutters',
    blurb='Ring, lips, champagne and crown for the last party before the wedding.',
    outlines=[('wedding_ring', 0.9), ('champagne', 1.1), ('lips', 1), ('crown', 0.9)],
    tints=(MUSTARD, LILAC, RED),
    columns=2,
)
cutter_set(
    id='nurse_grad_cutter_set',
    name='Nurse graduation cutters',
    blurb="Nurse's cap, a heart with a stethoscope, bandage and graduation cap: to celebrate a new nurse.",
    outlines=[('nurse_cap', 0.95), ('stethoscope', 0.95), ('bandage', 0.8), ('grad_cap', 1)],
    tints=(TEAL, RED, NIGHT),
    columns=2,
)
cutter_set(
    id='teacher_cutter_set',
    name='Teacher cutters',
    blurb='Apple, pencil and open book: a thank-you that a teacher can eat.',
    outlines=[('apple', 0.9), ('pencil', 1), ('book', 1), ('heart', 0.7)],
    tints=(RED, MUSTARD, TEAL),
    columns=2,
)
cutter_set(
    id='easter_cutter_set',
    name='Easter cutters',
    blurb='Bunny, egg, chick and carrot for the Easter table.',
    outlines=[('bunny', 1.05), ('egg', 0.95), ('carrot', 1.05), ('chick', 0.95)],
    tints=(LILAC, MUSTARD, GREEN),
    columns=2,
)
cutter_set(
    id='valentine_cutter_set',
    name='Valentine cutters',
    blurb='A heart, a kiss and a love letter. The stamps write the letter for you.',
    outlines=[('envelope', 1), ('heart', 0.85), ('lips', 1), ('rose', 1)],
    tints=(BLUSH, RED, LILAC),
    columns=2,
)
cutter_set(
    id='st_patricks_cutter_set',
    name="St. Patrick's cutters",
    blurb='Shamrock, hat and pot of gold: green icing not included.',
    outlines=[('shamrock', 1), ('top_hat', 0.9), ('pot_of_gold', 0.95), ('rainbow', 1)],
    tints=(GREEN, MOSS, MUSTARD),
    columns=2,
)
cutter_set(
    id='fourth_july_cutter_set',
    name='Fourth of July cutters',
    blurb='Star, rocket, popsicle and fireworks for a red, white and blue picnic.',
    outlines=[('star', 0.9), ('rocket', 1.05), ('popsicle', 1), ('firework', 1)],
    tints=(RED, NIGHT, GREY),
    columns=2,
)
cutter_set(
    id='halloween_ghost_cutters',
    name='Halloween night cutters',
    blurb="A startled ghost, a bat, a cat and a witch's hat for the spookiest plate of the street.",
    outlines=[('ghost', 1), ('bat', 1.15), ('cat', 0.85), ('witch_hat', 0.95)],
    tints=(LILAC, NIGHT, MUSTARD),
    columns=2,
)
cutter_set(
    id='christmas_tree_cutters',
    name='Christmas cutters',
    blurb='Tree, reindeer, mitten and gingerbread man: the classics of the cookie jar.',
    outlines=[('tree', 1.1), ('reindeer', 1.1), ('mitten', 0.9), ('gingerbread', 1)],
    tints=(GREEN, WOOD, RED),
    columns=2,
)


@part(
    id='monogram_cutter_set',
    name='Monogram cutters',
    cat='cookies',
    sub='Cookie cutters',
    blurb='One cutter for each letter you type: initials, a short name or "LOVE".',
    note=NOTE,
    settings=[
        words('letters', 'Letters', 'LOVE', 6, needed=True),
        font(default='luckiest-guy', only=('luckiest-guy', 'montserrat', 'roboto-slab')),
        *usual((RED, TEAL, MUSTARD), 62, False),
    ],
    look=LOOK,
)
def monogram_cutter_set(p):
    tints = (p.one, p.two, p.three)
    pieces = []
    for i, letter in enumerate(singly(p.letters.replace(' ', ''))):
        glyph = fit(text(letter, p.wide, p.font), p.wide, p.wide)
        if glyph:
            pieces.append(
                Piece(letter, filled(soften(offset(glyph, -0.8), 0.6, 1.2)), holes(glyph), tints[i % 3])
            )
    return cutters(pieces, 2 if len(pieces) == 4 else 3, p.high, False)


@part(
    id='birthday_number_cutters',
    name='Birthday number cutters',
    cat='cookies',
    sub='Cookie cutters',
    blurb='The birthday number, a cupcake and a gift. Type any age.',
    note=NOTE,
    settings=[words('age', 'Age', '30', 3, needed=True), *usual((RED, TEAL, MUSTARD))],
    look=LOOK,
)
def birthday_number_cutters(p):
    tints = (p.one, p.two, p.three)
    digits = [piece_of(d, p.wide * 1.05, tints[i % 3]) for i, d in enumerate(p.age.replace(' ', ''))]
    more = [
        piece('cupcake', p.wide, p.three),
        piece('gift', p.wide * 0.92, p.two if len(digits) < 2 else p.one),
    ]
    return cutters([d for d in digits if d] + more, 2, p.high, p.stamps, p.ink)


def piece_of(digit, high, tint):
    region = fit(text(digit, high, 'montserrat', thick=0.2), high, high)
    if not region:
        return None
    inner = holes(region)
    region = filled(soften(offset(region, 0.8), 0.6, 1.2))
    return Piece(digit, region, union(ring(offset(region, -3.2), 1.3), inner), tint)


@part(
    id='pet_portrait_cutter',
    name='Pet portrait cutter',
    cat='cookies',
    sub='Cookie cutters',
    blurb="Your pet's face and name as cookies. Pick the animal, type the name.",
    note=NOTE,
    settings=[
        select(
            'pet',
            'Pet',
            'dog',
            {
                'dog': 'Dog',
                'cat': 'Cat',
                'bunny': 'Bunny',
                'turtle': 'Turtle',
                'fish': 'Fish',
                'bird': 'Bird',
            },
        ),
        words('name', 'Name', 'Milo', 10),
        *usual((TEAL, MUSTARD), 78),
    ],
    look=LOOK,
)
def pet_portrait_cutter(p):
    pieces = [piece(p.pet, p.wide, p.one), lettered(p.name, 24, 'luckiest-guy', p.two, (p.wide * 1.15, 30))]
    return cutters([q for q in pieces if q], 1, p.high, p.stamps, p.ink)


@part(
    id='logo_word_cutter',
    name='Word cutter',
    cat='cookies',
    sub='Cookie cutters',
    blurb="Your shop's name or any word as a cookie: the cutter follows the letters, the stamp presses them in.",
    note=NOTE,
    settings=[
        words('word', 'Word', 'Bakery', 14, needed=True),
        font(default='lobster'),
        number('long', 'Length', 110, 60, 170, 5, 'mm'),
        number('high', 'Cutter height', 15, 11, 22, 1, 'mm'),
        color('cutter', 'Cutter', RED),
        color('ink', 'Stamp', CREAM),
    ],
    look={'tilt': 50, 'turn': -14},
)
def logo_word_cutter(p):
    one = lettered(p.word, 34, p.font, p.cutter, (p.long - 8, p.long * 0.5), fill=True) or piece(
        'heart', p.long, p.cutter
    )
    return cutters([one], 1, p.high, True, p.ink)


@part(
    id='grad_cap_cutter_set',
    name='Graduation cutters',
    cat='cookies',
    sub='Cookie cutters',
    blurb='Cap, diploma and the year of the big day.',
    note=NOTE,
    settings=[words('year', 'Year', '2027', 6), *usual((NIGHT, MUSTARD, RED), 76)],
    look=LOOK,
)
def grad_cap_cutter_set(p):
    pieces = [
        piece('grad_cap', p.wide * 1.1, p.one),
        piece('diploma', p.wide * 0.85, p.three),
        lettered(p.year, 22, 'luckiest-guy', p.two, (p.wide, 30)),
    ]
    return cutters([q for q in pieces if q], 2, p.high, p.stamps, p.ink)


@part(
    id='halloween_pumpkin_cutters',
    name="Jack-o'-lantern cutters",
    cat='cookies',
    sub='Cookie cutters',
    blurb='One pumpkin and four faces: happy, grim, surprised and toothy. Mix them as you like.',
    note=NOTE,
    settings=usual((MUSTARD, WOOD, GREEN), 68),
    look=LOOK,
)
def halloween_pumpkin_cutters(p):
    body = shape('pumpkin', p.wide)
    body = filled(soften(offset(body, 0.6), 0.6, 1.2))
    k = p.wide / 60
    tri = polygon([(-5, -4), (5, -4), (0, 5)])
    eyes = {
        'Happy': both(move(tri, 11, 5)),
        'Grim': both(move(polygon([(-6, -3), (6, 4), (5, -4)]), 11, 6)),
        'Surprised': both(move(circle(4.6), 10, 6)),
        'Toothy': both(stroke(arc(5, 20, 160) + (11, 2), 2.6)),
    }
    smile = inter(move(circle(15, squash=0.95), 0, -4), move(rect(40, 16), 0, -14))
    mouths = {
        'Happy': smile,
        'Grim': union(
            *[polygon([(x, -14), (x + 8, -14), (x + 4, -7)]) for x in (-15, -8, -1, 6)],
            move(rect(29, 2.6), 0, -14),
        ),
        'Surprised': move(circle(5.6), 0, -9),
        'Toothy': diff(smile, move(rect(5, 5), -4, -8), move(rect(5, 5), 5, -17)),
    }
    scaled = lambda r: [a * k for a in r]
    pieces = [
        Piece(n, body, scaled(union(eyes[n], mouths[n])), (p.one, p.two)[i in (1, 2)])
        for i, n in enumerate(eyes)
    ]
    pieces[3].color = p.three
    return cutters(pieces, 2, p.high, p.stamps, p.ink)


@part(
    id='snowflake_cutter_set',
    name='Snowflake cutters',
    cat='cookies',
    sub='Cookie cutters',
    blurb='Three snowflakes, none like the other, to hang in the window or eat at once.',
    note=NOTE,
    settings=usual((TEAL, NIGHT, GREY), 84),
    look=LOOK,
)
def snowflake_cutter_set(p):
    def flake(twigs, r, end):
        arm = [
            stroke([(0, 0), (0, r)], 1.5),
            *[stroke([(0, y * r), (s * d * r, (y + d) * r)], 1.4) for y, d in twigs for s in (-1, 1)],
            move(circle(end), 0, r),
        ]
        return union(*[spin(a, 60 * i) for i in range(6) for a in arm])

    kinds = [((0.4, 0.2), (0.68, 0.17)), ((0.55, 0.26),), ((0.3, 0.14), (0.5, 0.18), (0.72, 0.14))]
    pieces = []
    for i, (twigs, share) in enumerate(zip(kinds, (1, 0.74, 0.6))):
        lines = flake(twigs, p.wide * share / 2 - 4, 1.6)
        edge = filled(soften(offset(lines, 3.4), 0, 2.6))
        pieces.append(Piece(f'Snowflake {i + 1}', edge, lines, (p.one, p.two, p.three)[i]))
    return cutters(pieces, 2, p.high, p.stamps, p.ink)


@part(
    id='gingerbread_house_cutters',
    name='Gingerbread house cutters',
    cat='cookies',
    sub='Cookie cutters',
    blurb='Gable, wall and roof: cut two of each, bake, and glue them with icing into a little house.',
    note='Cut each piece twice. Bake the dough about 5 mm thick. Wash the cutters by hand.',
    settings=usual((RED, GREEN, BROWN), 68),
    look=LOOK,
)
def gingerbread_house_cutters(p):
    w = p.wide
    door = union(move(rect(w * 0.2, w * 0.22), 0, -w * 0.4), move(circle(w * 0.1), 0, -w * 0.29))
    gable = polygon([(-w / 2, -w / 2), (w / 2, -w / 2), (w / 2, 0), (0, w / 2), (-w / 2, 0)])
    pane = diff(rect(w * 0.2, w * 0.2, 1), union(rect(1.6, w), rect(w, 1.6)))
    tiles = union(
        *[
            ring(move(circle(w * 0.1), (i - 3.5 + (j % 2) / 2) * w * 0.2, (1.6 - j) * w * 0.17), 1.4)
            for i in range(8)
            for j in range(4)
        ]
    )
    lower = union(*[move(rect(w * 1.2, w * 0.085), 0, (1.6 - j) * w * 0.17 - w * 0.05) for j in range(4)])
    pieces = [
        Piece('Gable', gable, union(ring(door, 1.6), move(shape('heart', w * 0.2), 0, w * 0.14)), p.one),
        Piece('Wall', rect(w * 0.92, w * 0.52), both(move(pane, w * 0.24, 0)), p.two),
        Piece('Roof', rect(w * 1.1, w * 0.76), inter(tiles, lower), p.three),
        Piece('Tree', piece('tree', w * 0.66, p.two).region, piece('tree', w * 0.66, p.two).lines, p.two),
    ]
    return cutters([pieces[0], pieces[2], pieces[1], pieces[3]], 2, p.high, p.stamps, p.ink)
