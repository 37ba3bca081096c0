"""Keycaps with figures on top, and accessories for keyboards."""

import numpy as np
from kit import field as f
from kit.cake import cake, leaning
from kit.colors import BLUSH, BROWN, CREAM, GREEN, INK, LILAC, MOSS, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.keycap import TOP, UNIT, keycap
from kit.outline import circle, curve, polygon, rect, stroke
from kit.outlines import drawing
from kit.people import hand
from kit.place import grounded, moved, row, turned
from kit.solid import ball, cup, lathe, tube
from kit.text import singly, text
from kit.work import both, diff, move, offset, soften, spin, union

from .registry import part
from .settings import color, font, number, select
from .settings import text as words

FINE = 'Print slowly with 0.1 mm layers and with supports inside; a resin printer makes it finer still. Fits the common cross-shaped switches.'
PLAY = number('fit', 'Stem play', 0.1, 0, 0.25, 0.05, 'mm', hint='More when it sits too tight.')
LOOK = {'tilt': 26, 'turn': 22}


def eyes(x, y, z, r, shine=True):
    out = []
    for s in (-1, 1):
        out.append(ball('Eyes', INK, (s * x, y, z), (r, r * 0.6, r * 1.1), 20))
        if shine:
            out.append(ball('Shine', '#ffffff', (s * x + r * 0.3, y - r * 0.5, z + r * 0.45), r * 0.46, 10))
    return out


@part(
    id='animal_artisan_keycap',
    name='Animal keycap',
    cat='keyboard',
    sub='Keycaps',
    blurb='A small face that looks up at you from the escape key: cat, bear, bunny or frog.',
    note=FINE,
    settings=[
        select('animal', 'Animal', 'cat', {'cat': 'Cat', 'bear': 'Bear', 'bunny': 'Bunny', 'frog': 'Frog'}),
        PLAY,
        color('fur', 'Animal', MUSTARD),
        color('muzzle', 'Muzzle', CREAM),
        color('key', 'Key', TEAL),
    ],
    look=LOOK,
    thin=0.05,
)
def animal_artisan_keycap(p):
    z = TOP + 5
    head = f.egg((0, 0, z), (6.6, 5.6, 5.6))
    ears = {
        'cat': f.rod((4, 0, z + 3), (5.4, 0.4, z + 6.6), 2.3, 0.7),
        'bear': f.egg((5, 0.4, z + 4.6), (2.3, 1.7, 2.3)),
        'bunny': f.rod((2.8, 0.6, z + 4), (4, 1, z + 11.4), 1.6, 1.5),
        'frog': f.egg((3.8, -1.4, z + 4.7), (2.4, 2.4, 2.4)),
    }[p.animal]
    body = f.blend(1, head, f.mirrored(ears), f.egg((0, 0, TOP), (6.2, 5.8, 1.6)))
    low, high = (-10, -10, TOP - 0.6), (10, 10, z + 14)
    out = keycap('Key', p.key, p.fit) + [f.skin('Animal', p.fur, f.above(body, TOP - 0.5), low, high, 0.33)]
    out.append(
        f.skin('Muzzle', p.muzzle, f.patch(body, f.egg((0, -6, z - 2), (3.6, 4, 2.4)), 0.35), low, high, 0.3)
    )
    if p.animal == 'frog':
        out += eyes(3.8, -3.4, z + 5, 1.3) + [
            tube(
                'Eyes',
                INK,
                [(x, -5.9 + x * x * 0.06, z - 1.2 + x * x * 0.06) for x in np.linspace(-3, 3, 9)],
                0.3,
                8,
            )
        ]
    else:
        out += eyes(2.9, -5, z + 0.7, 1.05) + [ball('Eyes', INK, (0, -6, z - 0.9), (0.95, 0.6, 0.65), 14)]
        inner = {'cat': (4.5, -1.4, z + 4.6), 'bear': (5, -1.2, z + 4.6), 'bunny': (3.5, -0.6, z + 8.4)}[
            p.animal
        ]
        size = (0.9, 0.5, 2.6) if p.animal == 'bunny' else (1.1, 0.7, 1.2)
        out += [ball('Cheeks', BLUSH, (s * inner[0], *inner[1:]), size, 14) for s in (-1, 1)]
    return out + [ball('Cheeks', BLUSH, (s * 4.8, -3.9, z - 1.1), (1.1, 0.6, 0.8), 14) for s in (-1, 1)]


@part(
    id='slime_creature_keycap',
    name='Slime keycap',
    cat='keyboard',
    sub='Keycaps',
    blurb='A happy slime that melts over its key. Two drops at its side, one on its head.',
    note=FINE,
    settings=[
        number('high', 'Height', 10, 7, 13, 0.5, 'mm'),
        select('mood', 'Mood', 'happy', {'happy': 'Happy', 'sleepy': 'Sleepy'}),
        PLAY,
        color('slime', 'Slime', '#7fbf5a'),
        color('key', 'Key', NIGHT),
    ],
    look=LOOK,
    thin=0.05,
)
def slime_creature_keycap(p):
    h = p.high
    z = TOP
    body = f.blend(
        2,
        f.egg((0, 0, z + h * 0.34), (6.4, 6, h * 0.46)),
        f.rod((0, 0, z + h * 0.6), (0.5, 0, z + h), 2.4, 0.8),
        f.egg((0, 0, z), (7.4, 7.4, 1.5)),
    )
    for x, y, deep in ((-7, -3, 3.4), (3, -7.3, 2.6), (7.2, 1, 4), (-2.5, 7.2, 3)):
        body = f.blend(1, body, f.rod((x * 0.9, y * 0.9, z), (x * 1.12, y * 1.12, z - deep), 1.4, 1.1))
    out = keycap('Key', p.key, p.fit) + [
        f.skin('Slime', p.slime, body, (-11, -11, z - 7), (11, 11, z + h + 3), 0.36)
    ]
    y = -5.8
    if p.mood == 'happy':
        out += eyes(2.4, y + 0.3, z + h * 0.42, 1.05)
    else:
        out += [
            tube(
                'Eyes',
                INK,
                [
                    (s * 2.5 + x, y - 0.1 + abs(s * 2.5 + x) * 0.1, z + h * 0.42 - np.cos(x) * 0.7)
                    for x in np.linspace(-1.2, 1.2, 7)
                ],
                0.32,
                8,
            )
            for s in (-1, 1)
        ]
    out.append(
        tube(
            'Eyes',
            INK,
            [(x, y - 0.25 + x * x * 0.06, z + h * 0.25 + x * x * 0.25) for x in np.linspace(-1.3, 1.3, 7)],
            0.32,
            8,
        )
    )
    return out + [ball('Cheeks', BLUSH, (s * 4.2, y + 1.5, z + h * 0.3), (1, 0.7, 0.7), 14) for s in (-1, 1)]


@part(
    id='coffee_mug_keycap',
    name='Coffee mug keycap',
    cat='keyboard',
    sub='Keycaps',
    blurb='A full cup on your keyboard, with a heart in the foam. Never gets cold.',
    note=FINE,
    settings=[
        number('high', 'Mug height', 9, 6, 12, 0.5, 'mm'),
        select('art', 'Foam picture', 'heart', {'heart': 'Heart', 'leaf': 'Leaf', 'cat': 'Cat'}),
        PLAY,
        color('mug', 'Mug', RED),
        color('coffee', 'Coffee', BROWN),
        color('key', 'Key', CREAM),
    ],
    look={'tilt': 40, 'turn': 22},
    thin=0.09,
)
def coffee_mug_keycap(p):
    h, z = p.high, TOP - 0.2
    mug = lathe('Mug', p.mug, cup([(4.4, 0), (5.4, h * 0.3), (5.6, h)], 1.1, 1), 56)
    coffee = cake(
        [
            (circle(4.8), h * 0.2, h - 1, 'Coffee'),
            (drawing(p.art, 6.4)[0], h - 2, h - 0.5, 'Foam', {'top': 0.2}),
        ],
        {'Coffee': p.coffee, 'Foam': CREAM},
    )
    handle = tube(
        'Mug',
        p.mug,
        curve([(5, 0, h * 0.82), (7.8, 0, h * 0.8), (8.2, 0, h * 0.45), (5, 0, h * 0.2)], 6),
        0.85,
        14,
    )
    saucer = lathe('Saucer', CREAM if p.key != CREAM else p.mug, [(0, 0), (5.6, 0), (6.4, 0.9), (0, 0.9)], 56)
    cup_ = [b.turned('z', -30) for b in [mug, *coffee, handle]]
    return keycap('Key', p.key, p.fit) + moved([saucer], 0, 0, z) + moved(cup_, -0.6, 0.3, z + 0.7)


@part(
    id='succulent_pot_keycap',
    name='Succulent keycap',
    cat='keyboard',
    sub='Keycaps',
    blurb='A succulent in a tiny clay pot. The only plant that thrives on a keyboard.',
    note=FINE,
    settings=[
        select('plant', 'Plant', 'rosette', {'rosette': 'Rosette', 'cactus': 'Cactus'}),
        number('high', 'Pot height', 5.5, 4, 8, 0.5, 'mm'),
        PLAY,
        color('leaf', 'Plant', MOSS),
        color('pot', 'Pot', WOOD),
        color('key', 'Key', CREAM),
    ],
    look={'tilt': 34, 'turn': 22},
    thin=0.06,
)
def succulent_pot_keycap(p):
    z, h = TOP - 0.2, p.high
    pot = lathe(
        'Pot',
        p.pot,
        [(0, 0), (3.8, 0), (4.8, h - 1.6), (5.5, h - 1.6), (5.6, h), (4.6, h), (4.5, h - 0.8), (0, h - 0.8)],
        48,
    )
    out = keycap('Key', p.key, p.fit) + [pot.moved(0, 0, z)]
    top = z + h - 0.9
    if p.plant == 'cactus':
        out.append(
            lathe(
                'Plant',
                p.leaf,
                [(0, 0), (2.6, 0), *curve([(3.4, 2.5), (3, 6), (1.4, 8), (0, 8.4)], 6).tolist()],
                80,
                lambda a, r, q: r * (1 + 0.09 * np.cos(10 * a)),
            ).moved(0, 0, top)
        )
        out += [
            ball('Flower', BLUSH, (0, 0, 0), (1.1, 0.7, 0.4), 14).moved(0.9, 0, top + 8.6).turned('z', 72 * i)
            for i in range(5)
        ]
        return out + [ball('Flower', BLUSH, (0, 0, top + 8.7), 0.7, 12)]
    leaves = []
    for i, (n, long, lean) in enumerate(((7, 5.6, 12), (6, 4.6, 34), (5, 3.4, 54), (3, 2.2, 72))):
        leaf = (
            ball('Plant', p.leaf, (long * 0.55, 0, 0), (long * 0.56, long * 0.27, 0.85), 20)
            .turned('y', -lean)
            .moved(0, 0, 0.6 + i * 0.7)
        )
        tip = (
            ball('Flower', BLUSH, (long * 1.07, 0, 0), 0.36, 10).turned('y', -lean).moved(0, 0, 0.6 + i * 0.7)
        )
        leaves += [b.turned('z', 360 / n * k + i * 26) for k in range(n) for b in (leaf, tip)]
    return out + moved(leaves, 0, 0, top) + [ball('Plant', p.leaf, (0, 0, top + 0.8), (3, 3, 1.8), 20)]


def legend(region, name='Legend', z=TOP):
    return [(region, z - 0.3, z + 0.7, name, {'top': 0.2})] if region else []


@part(
    id='name_letter_keycaps',
    name='Name keycaps',
    cat='keyboard',
    sub='Keycaps',
    blurb='A name, one key for each letter: for the keyboard, or on a desk as a tiny sign.',
    note=FINE,
    settings=[
        words('name', 'Name', 'ZOE', 10, needed=True),
        font(default='luckiest-guy'),
        PLAY,
        color('key', 'Keys', MUSTARD),
        color('other', 'Every other key', TEAL),
        color('ink', 'Letters', CREAM),
    ],
    look={'tilt': 44, 'turn': 12},
    thin=0.05,
)
def name_letter_keycaps(p):
    keys = []
    for i, letter in enumerate(singly(p.name.replace(' ', ''))):
        glyph = text(letter, 9.5, p.font, fit=(11, 11), thick=0.1)
        keys.append(
            keycap('Other keys' if i % 2 else 'Keys', p.other if i % 2 else p.key, p.fit)
            + cake(legend(glyph), {'Legend': p.ink})
        )
    long = len(keys) > 6
    half = (len(keys) + 1) // 2 if long else len(keys)
    flat = moved(row(keys[:half], 3), 0, 11 if long else 0) + (
        moved(row(keys[half:], 3), 0, -11) if long else []
    )
    # For the picture: the keys in their place on a keyboard, between plain keys.
    wide = len(keys[:half]) * UNIT
    board = cake(
        [(rect(wide + 8, 3 * UNIT + 8, 6), -7, 2, 'Keyboard', {'top': 1.5})], {'Keyboard': '#3c4050'}
    )
    plain = [
        b
        for y in (-UNIT, UNIT)
        for i in range(half)
        for b in moved(keycap('Plain keys', '#e9e2d4', 0.1), (i + 0.5) * UNIT - wide / 2, y, 1)
    ]
    mine = [b for i, key in enumerate(keys[:half]) for b in moved(key, (i + 0.5) * UNIT - wide / 2, 0, 1)]
    return flat, flat if long else board + plain + mine


@part(
    id='icon_escape_keycap',
    name='Icon keycap',
    cat='keyboard',
    sub='Keycaps',
    blurb='An escape key that says what you feel: rocket, ghost, heart, skull and more.',
    note=FINE,
    settings=[
        select(
            'icon',
            'Picture',
            'rocket',
            {
                k: k.replace('_', ' ').capitalize()
                for k in (
                    'rocket',
                    'ghost',
                    'heart',
                    'skull',
                    'lightning',
                    'paw',
                    'game_controller',
                    'coffee_cup',
                    'moon',
                )
            },
        ),
        PLAY,
        color('key', 'Key', NIGHT),
        color('ink', 'Picture', MUSTARD),
    ],
    look={'tilt': 44, 'turn': 20},
    thin=0.05,
)
def icon_escape_keycap(p):
    region, lines = drawing(p.icon, 11)
    return keycap('Key', p.key, p.fit) + cake(
        [(region, TOP - 0.4, TOP + 1, 'Picture', {'top': 0.3}), (lines, TOP + 0.2, 20, None)],
        {'Picture': p.ink},
    )


@part(
    id='custom_text_spacebar',
    name='Spacebar with text',
    cat='keyboard',
    sub='Keycaps',
    blurb='A space bar with your own words. Has the posts for the stabilizers.',
    note='Fits 6.25 unit space bars, the usual size. Print it as it lies, with 0.12 mm layers. Use supports below.',
    settings=[
        words('words', 'Text', 'make it so', 22),
        font(default='pacifico'),
        select('units', 'Size', 'usual', {'usual': '6.25 units', 'long': '7 units'}),
        PLAY,
        color('key', 'Key', RED),
        color('ink', 'Text color', CREAM),
    ],
    look={'tilt': 46, 'turn': 12},
    thin=0.05,
)
def custom_text_spacebar(p):
    units = 6.25 if p.units == 'usual' else 7
    word = text(p.words, 10, p.font, fit=(units * UNIT - 14, 12.4), thick=0.12)
    bar = keycap('Key', p.key, p.fit, units) + cake(legend(word), {'Legend': p.ink})
    # For the picture: the space bar below three rows of a keyboard.
    wide = units * UNIT
    show = cake(
        [(move(rect(wide + 8, 4 * UNIT + 8, 6), 0, 1.5 * UNIT), -7, 2, 'Keyboard', {'top': 1.5})],
        {'Keyboard': '#3c4050'},
    )
    for j, letters in enumerate(('ZXCVBN', 'ASDFGH', 'QWERTY')):
        for i, letter in enumerate(letters):
            key = keycap('Letters', '#e9e2d4') + cake(
                legend(text(letter, 5, 'montserrat')), {'Legend': '#3c4050'}
            )
            show += moved(key, (i - 2.5) * wide / 6, (j + 1) * UNIT, 1)
    return bar, moved(bar, 0, 0, 1) + show


@part(
    id='wire_style_keycap_puller',
    name='Keycap puller',
    cat='keyboard',
    sub='Keyboard gear',
    blurb='Two springy arms slide under a keycap and lift it straight off, without scratches.',
    note='Print in PETG: it bends without breaking.',
    settings=[
        number('wide', 'Keycap width', 18, 16, 20, 0.5, 'mm'),
        number('long', 'Length', 78, 60, 110, 2, 'mm'),
        words('name', 'Text on the grip', 'PULL', 8),
        color('puller', 'Puller', MUSTARD),
        color('ink', 'Text color', NIGHT),
    ],
    look={'tilt': 44, 'turn': 28},
    fits='Puller, Keycap',
)
def wire_style_keycap_puller(p):
    w, n = p.wide / 2, p.long
    low = -n * 0.5
    arm = stroke(
        curve([(0, -low), (w, n * 0.42), (w + 3.6, n * 0.1), (w + 1.4, low + 16), (w + 0.6, low + 7)], 10),
        [3.4, 3, 2.6, 2.4],
    )
    # The tips of the puller go between two keys. The gap is 1 mm, and wider at the top, where keys are
    # narrower.
    tip = [(0.1, 0), (-0.6, 0), (-0.6, -1), (0.3, -2.2), (0.9, -2.2), (0.9, 3), (1.8, 8), (-0.6, 8), (0.1, 3)]
    tips = both(polygon([(w + x, low + y) for x, y in tip]))
    grip = move(rect(34, 15, 7), 0, n * 0.5 + 4)
    word = move(text(p.name, 6.5, 'bebas', fit=(26, 8)), 0, n * 0.5 + 4)
    shape_ = soften(union(both(arm), grip), 0.3, 1)
    body = cake(
        [
            (shape_, 0, 7, 'Puller', {'top': 0.8, 'foot': 0.4}),
            (tips, 0, 7, 'Puller'),
            (word, 7, 7.8, 'Text'),
        ],
        {'Puller': p.puller, 'Text': p.ink},
    )
    key = [b.scaled(p.wide / 18).turned('x', -90) for b in keycap('Keycap', TEAL)]
    return body, body + moved(key, 0, low, 3.5)


@part(
    id='switch_puller_tweezer',
    name='Switch puller',
    cat='keyboard',
    sub='Keyboard gear',
    blurb='Grips the two clips of a switch and pulls it out of a hot-swap keyboard.',
    note='Print in PETG with solid walls. Pull straight up.',
    settings=[
        number('long', 'Length', 80, 60, 110, 2, 'mm'),
        number('thick', 'Width', 9, 7, 12, 0.5, 'mm'),
        color('puller', 'Puller', RED),
    ],
    look={'tilt': 40, 'turn': 30},
)
def switch_puller_tweezer(p):
    n = p.long
    arm = stroke(
        curve([(0, n / 2), (7, n / 2 - 3), (10, n / 4), (11.4, 0), (9, -n / 2 + 5)], 10), [5, 4, 3.2, 3.4]
    )
    tip = polygon(
        [
            (10.6, -n / 2 + 8),
            (7.4, -n / 2 + 8),
            (6.9, -n / 2 + 1.6),
            (5.4, -n / 2 + 1),
            (5.4, -n / 2),
            (9.4, -n / 2),
        ]
    )
    ridges = [move(spin(rect(2, 2), 45), 13 - abs(y) * 0.01, y) for y in np.arange(-9, 10, 3.2)]
    shape_ = soften(both(union(arm, tip, *ridges)), 0.2, 0.4)
    body = cake([(shape_, 0, p.thick, 'Puller', {'top': 0.7, 'foot': 0.4})], {'Puller': p.puller})
    switch = cake(
        [
            (rect(13.6, 9, 1), 0, 13.6, 'Switch'),
            (move(rect(15.6, 1.2), 0, 4.6), -1, 14.6, 'Switch'),
            (move(rect(10, 5, 1), 0, 8), 2, 11.6, 'Switch', {'top': 1}),
            (move(rect(4, 4), 0, 12), 4.8, 8.8, 'Stem'),
        ],
        {'Switch': '#3a3c46', 'Stem': TEAL},
    )
    return body, body + moved(switch, 0, -n / 2 - 5.3, p.thick / 2 - 6.8)


@part(
    id='contoured_palm_rest',
    name='Palm rest',
    cat='keyboard',
    sub='Keyboard gear',
    blurb='A rounded rest at the height of your keyboard. Prints in two halves that lock with a dovetail.',
    note="Stick thin felt or silicone feet underneath so that it doesn't slide.",
    settings=[
        select(
            'size',
            'Keyboard',
            'compact',
            {'compact': 'Compact, 300 mm', 'tkl': 'Without number pad, 360 mm', 'full': 'Full size, 440 mm'},
        ),
        number('deep', 'Depth', 75, 55, 95, 1, 'mm'),
        number('high', 'Height', 18, 12, 26, 1, 'mm'),
        color('rest', 'Palm rest', MUSTARD),
        color('other', 'Second half', MUSTARD),
    ],
    look={'tilt': 40, 'turn': 16},
)
def contoured_palm_rest(p):
    half = {'compact': 150, 'tkl': 180, 'full': 220}[p.size]
    tail = polygon([(-1, -8), (10, -13), (10, 13), (-1, 8)])
    # The top of the palm rest slopes towards the hands and has a hollow for each palm.
    top = lambda x, y, d: (
        -0.28 * p.high * np.clip(0.5 - y / p.deep, 0, 1) ** 1.5
        - 2.6 * np.exp(-(((np.abs(x) - half * 0.5) / (half * 0.3)) ** 2))
        + 0 * d
    )

    def piece(side, tint, name):
        outline = polygon(
            [(0, -p.deep / 2), (side * half, -p.deep / 2), (side * half, p.deep / 2), (0, p.deep / 2)]
        )
        outline = soften(outline, 9, 0) if side else outline
        outline = union(
            outline,
            polygon([(0, -p.deep / 2), (side * 20, -p.deep / 2), (side * 20, p.deep / 2), (0, p.deep / 2)]),
        )
        outline = union(outline, tail) if side < 0 else diff(outline, offset(tail, 0.2))
        return cake(
            [(outline, 0, p.high, name, {'lift': top, 'top': 3.4 if side else 1, 'foot': 0.6, 'grid': 4})],
            {name: tint},
        )

    left, right = piece(-1, p.rest, 'Left half'), piece(1, p.other, 'Right half')
    far = p.deep / 2
    keys = cake(
        [(move(rect(half * 2, 88, 6), 0, far + 48), 0, p.high + 1, 'Keyboard', {'top': 1.5})],
        {'Keyboard': '#3c4050'},
    )
    size = half * 2 / int(half * 2 / UNIT)
    board = [
        (
            move(rect(size - 2.4, UNIT - 2.4, 2), (i + 0.5) * size - half, far + 10 + UNIT * (j + 0.5)),
            p.high,
            p.high + 7,
            ('Keys', 'Accent')[(i * 5 + j * 3) % 11 == 0],
            {'top': 1},
        )
        for i in range(int(half * 2 / UNIT))
        for j in range(4)
    ]
    keys += cake(board, {'Keys': '#f8f4ea', 'Accent': RED})
    hands = lambda: [
        b
        for s in (-1, 1)
        for b in moved(turned(hand(sleeve=TEAL, side=s), 'z', s * 12), s * half * 0.56, -far - 34, p.high - 5)
    ]
    return moved(left, half / 2, -p.deep / 2 - 4) + moved(
        right, -half / 2, p.deep / 2 + 4
    ), lambda: left + right + keys + hands()


@part(
    id='keyboard_tilt_risers',
    name='Keyboard risers',
    cat='keyboard',
    sub='Keyboard gear',
    blurb='Two feet that raise the back of a flat keyboard. Choose the angle that suits your wrists.',
    note='A strip of rubber or felt below keeps them in place.',
    settings=[
        number('angle', 'Angle', 7, 3, 14, 0.5, 'deg'),
        number('long', 'Keyboard depth', 120, 90, 150, 5, 'mm'),
        number('wide', 'Foot width', 16, 12, 30, 1, 'mm'),
        color('riser', 'Risers', RED),
    ],
    look={'tilt': 17, 'turn': 50},
    fits='Risers, Keyboard',
)
def keyboard_tilt_risers(p):
    n = p.long + 1.5
    rise = n * np.tan(np.radians(p.angle))
    side = polygon(
        [(-4, 0), (n, 0), (n + 4, rise + 10), (n, rise + 10), (n - 0.6, rise + 4), (0, 4), (0, 9), (-4, 9)]
    )
    side = soften(side, 1, 0.8)
    window = offset(polygon([(n * 0.35, 0), (n, 0), (n, rise + 4), (n * 0.35, 4 + rise * 0.35)]), -6)
    window = soften(window, 2.5, 0) if window else []
    one = cake(
        [(side, 0, p.wide, 'Risers', {'top': 0.8, 'foot': 0.4}), (window, 0, 99, None)], {'Risers': p.riser}
    )
    up = moved(turned(turned(one, 'x', 90), 'z', 90), 0, -n / 2)
    pair = moved(up, -62) + moved(up, 62 + p.wide)
    board = cake(
        [
            (rect(150, p.long, 5), 0, 9, 'Keyboard', {'top': 1.4, 'foot': 1}),
            *[
                (move(rect(16.4, 16.4, 2), (i - 3) * 19, (j - 2) * 19), 9, 15, 'Keys', {'top': 1})
                for i in range(7)
                for j in range(5)
            ],
        ],
        {'Keyboard': '#3c4258', 'Keys': '#f4eee1'},
    )
    accent = cake(
        [
            (
                union(
                    *[
                        move(rect(16.4, 16.4, 2), (i - 3) * 19, (j - 2) * 19)
                        for i, j in ((0, 3), (6, 0), (6, 1), (2, 0), (3, 0), (4, 0))
                    ]
                ),
                9,
                15.4,
                'Accent',
                {'top': 1},
            )
        ],
        {'Accent': TEAL},
    )
    board = moved(turned(board + accent, 'x', p.angle), p.wide / 2, 0, 4.6 + rise / 2)
    return one + moved(one, 0, rise + 18), pair + board + moved(up, 62 + p.wide + 46)


@part(
    id='coiled_cable_display_stand',
    name='Coiled cable stand',
    cat='keyboard',
    sub='Keyboard gear',
    blurb="Shows off a coiled keyboard cable while it isn't in use, and keeps its coils in shape.",
    settings=[
        number('coil', 'Inside of the coil', 10, 6, 20, 0.5, 'mm'),
        number('long', 'Coil length', 130, 80, 200, 5, 'mm'),
        color('stand', 'Stand', CREAM),
        color('rod', 'Rod', WOOD),
    ],
    look={'tilt': 20, 'turn': 22},
)
def coiled_cable_display_stand(p):
    r, n = p.coil / 2 - 0.6, p.long + 14
    high = 34 + r
    cheek = polygon([(-19, 0), (19, 0), (r + 5, high), (-r - 5, high)])
    cheek = soften(union(cheek, move(circle(r + 6), 0, high)), 3, 6)
    slot = union(move(circle(r + 0.3), 0, high), move(rect(2 * r + 0.2, 40), 0, high + 20))
    flat = cake([(cheek, 0, 6, 'Stand', {'top': 1.2, 'foot': 0.4}), (slot, 0, 9, None)], {'Stand': p.stand})
    up = turned(turned(flat, 'x', 90), 'z', 90)
    base = cake([(rect(n + 12, 46, 8), 0, 5, 'Stand', {'top': 1.4, 'foot': 0.4})], {'Stand': p.stand})
    joined = base + moved(up, -n / 2) + moved(up, n / 2 - 6)
    bar = [lathe('Rod', p.rod, [(0, 0), (r + 3, 0), (r + 3, 3), (r, 3 + 2), (r, n + 7), (0, n + 7)], 40)]
    a = np.linspace(0, 2 * np.pi * p.long / 6, int(p.long * 4))
    coil = tube(
        'Cable',
        TEAL,
        np.column_stack(
            [(a / a[-1] - 0.5) * (p.long - 8), (r + 3) * np.cos(a), high + 4 + (r + 3) * np.sin(a)]
        ),
        2.3,
        12,
    )
    ends = [
        tube(
            'Cable',
            TEAL,
            curve(
                [
                    (s * (p.long / 2 - 4), r + 3, high + 4),
                    (s * (p.long / 2 - 14), 26, high - 10),
                    (s * 30, 34, 8),
                    (s * 34, 52, 2.3),
                ],
                10,
            ),
            2.3,
            12,
        )
        for s in (-1, 1)
    ]
    # The rod that holds the cable prints lying down, slightly flattened. Standing on its end, it would fall
    # over.
    bar = grounded(moved(turned(bar, 'y', 90), -n / 2 - 5.5, 0, r * 0.7))
    lying = moved(bar, 0, 0, high + 5 - r * 0.7)
    return joined + moved(bar, 0, 40), joined + lying + [coil] + ends


@part(
    id='keycap_grid_tray',
    name='Keycap tray',
    cat='keyboard',
    sub='Keyboard gear',
    blurb='A tray with a nest for each keycap, so that a spare set stays in order. Trays stack.',
    settings=[
        number('across', 'Keys in a row', 6, 3, 11),
        number('rows', 'Rows', 4, 1, 8),
        color('tray', 'Tray', TEAL),
    ],
    look={'tilt': 44, 'turn': 22},
    fits='Tray, Keys',
)
def keycap_grid_tray(p):
    pitch = 20.4
    w, h = p.across * pitch + 3, p.rows * pitch + 3
    at = [
        ((i - (p.across - 1) / 2) * pitch, ((p.rows - 1) / 2 - j) * pitch)
        for j in range(p.rows)
        for i in range(p.across)
    ]
    cells = [c for x, y in at for c in move(rect(18.8, 18.8, 1.6), x, y)]
    layers = [
        # The foot of a tray goes into the rim of the tray below.
        (rect(w, h, 2.7), 0, 2.2, 'Tray', {'foot': 0.4}),
        *leaning(lambda by: rect(w + 2 * by, h + 2 * by, 2.7 + by), 2.2, 16, 'Tray', 2),
        # The rim is above the tallest keys, which are those with the digits.
        (rect(w + 0.6, h + 0.6, 3), 14, 99, None),
        (cells, 1.6, 99, None),
        ([c for x, y in at for c in move(circle(4), x, y)], 0, 9, None),
    ]
    tray = cake(layers, {'Tray': p.tray})
    tints = (CREAM, CREAM, MUSTARD, CREAM, BLUSH)
    letters = 'QWERTYUIOPASDFGHJKLZXCVBNM'
    keys = []
    for k, (x, y) in enumerate(at[: max(1, len(at) - 3)]):
        keys += moved(
            keycap('Keys', tints[k % 5])
            + cake(legend(text(letters[k % 26], 6, 'montserrat')), {'Legend': NIGHT}),
            x,
            y,
            1.7,
        )
    return tray, tray + keys


@part(
    id='macropad_3x3_case',
    name='Macro pad case',
    cat='keyboard',
    sub='Keyboard gear',
    blurb='A case for nine switches and a small controller board. Switches click into the plate.',
    note='Takes nine cross-stem switches (14 mm holes), a controller up to 33 x 18 mm and four M3 x 10 mm screws. Wiring is up to you.',
    settings=[
        number('across', 'Keys in a row', 3, 2, 5),
        number('rows', 'Rows', 3, 1, 4),
        number('high', 'Inner height', 16, 12, 28, 1, 'mm'),
        words('name', 'Text', 'MACRO', 10),
        color('case', 'Case', NIGHT),
        color('plate', 'Plate', CREAM),
        color('ink', 'Text color', MUSTARD),
    ],
    look={'tilt': 36, 'turn': 26},
)
def macropad_3x3_case(p):
    w, h = p.across * UNIT + 14, p.rows * UNIT + 26
    at = [
        ((i - (p.across - 1) / 2) * UNIT, (j - (p.rows - 1) / 2) * UNIT + 5)
        for i in range(p.across)
        for j in range(p.rows)
    ]
    outer, pegs = rect(w, h, 6), [(s * (w / 2 - 5.4), t * (h / 2 - 5.4)) for s in (-1, 1) for t in (-1, 1)]
    posts = [c for q in pegs for c in move(circle(3.4), *q)]
    holes = [c for q in pegs for c in move(circle(1.3), *q)]
    port = move(rect(13, 12), 0, h / 2)
    case = cake(
        [
            (outer, 0, p.high + 2, 'Case', {'foot': 0.8}),
            (diff(offset(outer, -2.4), posts), 2, 99, None),
            (holes, 4, 99, None),
            (port, 2, 11, None),
        ],
        {'Case': p.case},
    )
    name = move(text(p.name, 7, 'bebas', fit=(w - 20, 8)), 0, -h / 2 + 9)
    squares = [c for q in at for c in move(rect(14, 14), *q)]
    wells = [c for q in at for c in move(rect(16, 16), *q)]
    # The plate must be 1.5 mm thick around the holes, because the switches clip onto it there.
    plate = cake(
        [
            (outer, 0, 3.4, 'Plate', {'top': 0.8}),
            (wells, 0, 1.9, None),
            (squares, 0, 9, None),
            ([c for q in pegs for c in move(circle(1.7), *q)], 0, 9, None),
            (name, 3.4, 4, 'Text'),
        ],
        {'Plate': p.plate, 'Text': p.ink},
    )
    icons = ('heart', 'star', 'music_note', 'camera', 'lightning', 'moon', 'rocket', 'scissors', 'flame')
    keys = []
    for k, q in enumerate(at):
        cap = keycap('Keys', (TEAL, BLUSH, LILAC, MUSTARD, GREEN)[(k * 2) % 5]) + cake(
            [(drawing(icons[k % 9], 8.5)[0], TOP - 0.3, TOP + 0.6, 'Icons')], {'Icons': '#fffaf0'}
        )
        keys += moved(cap, *q, p.high + 9)
    return case + moved(plate, w + 8), case + moved(plate, 0, 0, p.high + 2) + keys
