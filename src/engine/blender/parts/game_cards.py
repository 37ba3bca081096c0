"""Boxes, trays and stands for cards, tokens and pawns."""

import numpy as np
from kit.cake import cake, sunk
from kit.colors import BROWN, CREAM, GREEN, LILAC, MOSS, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.game_props import d20, deck, meeple, pawn, table_mix, tokens
from kit.outline import circle, ngon, polygon, rect
from kit.outlines import emblem, shape
from kit.place import moved, row, stand, turned
from kit.props import pencil
from kit.solid import block, lathe
from kit.text import text
from kit.work import both, diff, inter, mirror, move, offset, size, soften, spin, union

from .registry import part
from .settings import check, color, number, select
from .settings import text as words

EMBLEMS = {
    'dragon': 'Dragon',
    'skull': 'Skull',
    'star': 'Star',
    'sword': 'Sword',
    'crown': 'Crown',
    'owl': 'Owl',
}
SLEEVE = (67.5, 92.5)
"""Room for a sleeved card: width and height in mm"""


@part(
    id='lidded_token_trays',
    name='Token trays with lids',
    cat='gaming',
    sub='Boards and storage',
    blurb='Scooped trays let small tokens slide right under your finger. The lids keep them in place on the way home.',
    settings=[
        number('wide', 'Width', 76, 50, 110, 2, 'mm'),
        number('deep', 'Depth', 56, 40, 90, 2, 'mm'),
        number('high', 'Height', 22, 16, 40, 1, 'mm'),
        number('count', 'Trays', 2, 1, 3),
        color('tray', 'Trays', TEAL),
        color('lid', 'Lids', CREAM),
    ],
    look={'tilt': 36, 'turn': 18},
)
def lidded_token_trays(p):
    w, d, h = p.wide, p.deep, p.high
    outer, inner = rect(w, d, 6), rect(w - 4, d - 4, 4)
    scoop = lambda x, y, q: (h - 6) * (1 - np.sqrt(np.clip(1 - (1 - np.clip(q / 11, 0, 1)) ** 2, 0, 1))) * 0.8
    # A bead on the long sides of the tray clicks into the lid.
    snap = lambda by: inter(diff(offset(outer, by), inner), rect(w * 0.4, 999))
    tray = cake(
        [
            (outer, 0, 2, 'Trays', {'foot': 0.5}),
            (diff(outer, inner), 2, h, 'Trays', {'top': 0.5}),
            (snap(0.25), h - 3.2, h - 2, 'Trays'),
            (snap(0.5), h - 2.9, h - 2.3, 'Trays'),
            (inner, 0, 2, 'Trays'),
        ],
        {'Trays': p.tray},
    )
    # Build the scooped floor as a separate stack of layers. In the same stack, everything that touches the
    # raised floor would be raised as well.
    tray += cake([(offset(inner, 0.5), 1, 2, 'Trays', {'lift': scoop, 'grid': 1.4})], {'Trays': p.tray})
    icons = ('star', 'heart', 'lightning')
    lid = lambda i: cake(
        [
            (offset(outer, 2.1), 0, 7, 'Lids', {'foot': 0.8}),
            (offset(outer, 0.25), 2, 99, None),
            (snap(0.65), 3.8, 5.4, None),
            *sunk(mirror(emblem(icons[i % 3], d * 0.5)), 'Trays'),
        ],
        {'Lids': p.lid, 'Trays': p.tray},
    )
    flat, show = [], []
    for i in range(p.count):
        flat += moved(tray, 0, i * (d + 9)) + moved(lid(i), w + 9, i * (d + 9))
        at = (i * (w + 10), 0)
        fill = [
            b
            for k in range(6)
            for b in tokens(
                (at[0] + (k % 3 - 1) * w * 0.26, (k // 3 - 0.5) * d * 0.36, 2.5),
                (RED, MUSTARD, LILAC)[(i + k) % 3],
                7.4,
                3 + k % 3,
                (0, 6, 4)[i],
            )
        ]
        show += moved(tray, *at) + fill
    show += moved(turned(lid(0), 'x', 180), w * 0.36, -d - 10, 7)
    return flat, show


@part(
    id='magnetic_hex_token_tray',
    name='Magnetic hexagon trays',
    cat='gaming',
    sub='Boards and storage',
    blurb="Little honeycomb bowls that snap together edge to edge. Build the bank that this evening's game needs.",
    note='Two 6 x 2 mm magnets a side, glued in from below: plus on the left, minus on the right.',
    settings=[
        number('wide', 'Width', 72, 54, 100, 2, 'mm'),
        number('high', 'Height', 20, 14, 30, 1, 'mm'),
        number('count', 'Trays', 3, 1, 7),
        color('one', 'First color', MUSTARD),
        color('two', 'Second color', TEAL),
        color('three', 'Third color', RED),
    ],
    look={'tilt': 42, 'turn': 14},
)
def magnetic_hex_token_tray(p):
    r = p.wide / 2 / 0.866
    outer = soften(ngon(6, r, flat=False), 2, 0)
    inner = soften(ngon(6, r - 8, flat=False), 6, 0)
    pockets = [
        q
        for i in range(6)
        for s in (-1, 1)
        for q in spin(move(rect(2.4, 6.4), p.wide / 2 - 2.2, s * r * 0.24), 60 * i)
    ]
    bowl = lambda x, y, d: (
        (p.high - 5) * (1 - np.sqrt(np.clip(1 - (1 - np.clip(d / 13, 0, 1)) ** 2, 0, 1))) * 0.86
    )
    places = [
        (0, 0),
        *[(np.cos(a) * (p.wide + 0.3), np.sin(a) * (p.wide + 0.3)) for a in np.arange(6) * np.pi / 3],
    ]
    flat, show = [], []
    for i in range(p.count):
        name, tint = f'Color {i % 3 + 1}', (p.one, p.two, p.three)[i % 3]
        one = cake(
            [
                (outer, 0, p.high, name, {'foot': 0.4, 'top': 1}),
                (inner, 0, 99, None),
                (pockets, -1, 6.6, None),
                (offset(inner, 0.3), 0, 1.2, name),
            ],
            {name: tint},
        )
        one += cake([(offset(inner, 0.5), 0.4, 1.6, name, {'lift': bowl, 'grid': 1.6})], {name: tint})
        x, y = places[i]
        flat += moved(one, *(np.array((x, y)) * 1.05))
        show += moved(one, x, y) + [
            b
            for k in range(4)
            for b in tokens(
                (x + (k % 2 - 0.5) * 22, y + (k // 2 - 0.5) * 20, 3),
                (CREAM, RED, MUSTARD, NIGHT)[(i + 1) % 4],
                8,
                2 + (k * 3 + i) % 3,
                6 if i % 2 else 0,
            )
        ]
    return flat, show


@part(
    id='stack_component_boxes',
    name='Stacking component boxes',
    cat='gaming',
    sub='Boards and storage',
    blurb='Boxes that stand on each other like bricks. A word in front tells what is inside.',
    settings=[
        number('wide', 'Width', 80, 50, 140, 2, 'mm'),
        number('deep', 'Depth', 60, 40, 110, 2, 'mm'),
        number('high', 'Height', 36, 24, 70, 1, 'mm'),
        words('one_word', 'First word', 'GOLD', 10),
        words('two_word', 'Second word', 'HEROES', 10),
        color('one', 'First box', NIGHT),
        color('two', 'Second box', RED),
        color('ink', 'Words', CREAM),
    ],
    look={'tilt': 24, 'turn': 22},
)
def stack_component_boxes(p):
    w, d, h = p.wide, p.deep, p.high
    outer = rect(w, d, 5)

    def one(word, name, tint):
        box = cake(
            [
                (offset(outer, -2.3), 0, 2.4, name, {'foot': 0.4}),
                (outer, 2.4, h, name, {'foot': 2.2}),
                (offset(outer, -2), 4, 99, None),
            ],
            {name: tint},
        )
        label = text(word, h * 0.3, 'bebas', fit=(w * 0.62, h * 0.32))
        plate = rect(w * 0.72, h * 0.46, 3)
        front = cake(
            [(diff(offset(plate, 1.2), plate), -1, 1.4, 'Words', {'top': 0.4}), (label, -1, 1.2, 'Words')],
            {'Words': p.ink},
        )
        return box + stand(front, 0, -d / 2 + 0.2, h * 0.52)

    a, b = one(p.one_word, 'First box', p.one), one(p.two_word, 'Second box', p.two)
    fill = table_mix([(-w * 0.25, -d * 0.15), (w * 0.22, -d * 0.1), (0, d * 0.2)], 4)
    show = (
        moved(a, -4)
        + moved(b, -4, 0, h - 2.4)
        + moved(a, w + 8, -6)
        + moved(fill, w + 8, -6, h * 0.25)
        + moved(fill, -4, 0, 1.25 * h)
    )
    return row([a, b], 8), show


@part(
    id='magnet_lid_deck_box', name='Deck box with magnets', cat='gaming', sub='Cards and counters',
    blurb='For a deck in sleeves: the lid snaps shut by itself and carries your emblem and name.',
    note='Two 6 x 2 mm magnets in the lid, two in the box. Check which sides attract before you glue.',
    settings=[
        number('count', 'Sleeved cards', 100, 40, 120, 5),
        words('name', 'Name', 'NOVA', 12),
        select('icon', 'Emblem', 'dragon', EMBLEMS),
        color('box', 'Box', NIGHT),
        color('lid', 'Lid', RED),
        color('trim', 'Emblem', MUSTARD),
    ],
    look={'tilt': 14, 'turn': 26},
)  # fmt: skip
def magnet_lid_deck_box(p):
    deep = p.count * 0.66 + 2
    w, h, t = SLEEVE[0] + 1, SLEEVE[1] + 3, 2.4
    ears = 8.0
    inner = rect(w, deep, 1)
    outer = rect(w + 2 * t + 2 * ears - 2, deep + 2 * t, 5)
    low = h * 0.66
    magnets = both(move(circle(3.1), w / 2 + 4.6, 0))
    neck = offset(inner, 1.3)
    box = cake(
        [
            (outer, 0, low, 'Box', {'foot': 1}),
            (neck, low, h - 3, 'Box'),
            (magnets, low - 2.3, low + 1, None),
            (inner, 2.4, 999, None),
        ],
        {'Box': p.box},
    )
    sleeve = offset(neck, 0.3)
    high = h - low + 2.4
    lid = cake(
        [(outer, 0, high, 'Lid', {'foot': 1.4}), (sleeve, 2.6, 99, None), (magnets, high - 2.3, 99, None)],
        {'Lid': p.lid},
    )
    gold = {'Emblem': p.trim}
    front = -deep / 2 - t + 0.1
    wide = w + 2 * t + 2 * ears - 2
    frame = diff(rect(wide - 10, low - 9, 4), rect(wide - 13, low - 12, 3))
    box += stand(
        cake(
            [
                (move(frame, 0, low / 2), -1, 1, 'Emblem'),
                (move(emblem(p.icon, w * 0.72, low * 0.78), 0, low / 2), -1, 1.4, 'Emblem', {'top': 0.4}),
            ],
            gold,
        ),
        0,
        front,
    )
    # The lid prints with its top on the print bed, so its name is upside down.
    label = move(text(p.name, 14, 'bebas', fit=(w * 0.86, high * 0.5)), 0, -high / 2)
    lid += (
        [
            b.turned('x', 180).turned('z', 180)
            for b in stand(cake([(label, -1, 1.2, 'Emblem')], gold), 0, front)
        ]
        if label
        else []
    )
    cards = deck((0, 0, 3), deep * 0.86, CREAM, 63, 90, up=True)
    lifted = moved(turned(turned(lid, 'y', 180), 'x', -9), 0, 4, h + 30)
    return box + moved(lid, 0, deep + 14), box + cards + lifted


@part(
    id='sleeved_card_tray', name='Sleeved card tray', cat='gaming', sub='Cards and counters',
    blurb='Cards in sleeves stand side by side, parted by dividers that you move where a new kind begins.',
    settings=[
        number('long', 'Length', 150, 60, 240, 5, 'mm'),
        number('high', 'Height', 60, 35, 90, 1, 'mm'),
        number('dividers', 'Dividers', 3, 0, 6),
        color('tray', 'Tray', WOOD),
        color('cards', 'Dividers', TEAL),
    ],
    look={'tilt': 32, 'turn': 34},
)  # fmt: skip
def sleeved_card_tray(p):
    w, L, t = SLEEVE[0] + 1, p.long, 2.2
    outer = rect(w + 2 * t, L, 4)
    combs = [
        q for y in np.arange(-L / 2 + 12, L / 2 - 8, 10) for q in both(move(rect(1.6, 2.4), w / 2 + 0.2, y))
    ]
    # The front wall has a gap for a finger.
    tray = cake(
        [
            (outer, 0, p.high, 'Tray', {'foot': 0.6}),
            (rect(w, L - 2 * t, 1), 2, 999, None),
            (combs, 2, 999, None),
            (move(rect(w * 0.5, 9), 0, -L / 2 + 1), p.high * 0.45, 999, None),
        ],
        {'Tray': p.tray},
    )
    # Dividers are as tall as the cards, with a tab on top.
    h = SLEEVE[1]
    tab = lambda i: soften(
        union(move(rect(w + 1.4, h), 0, h / 2), move(rect(w * 0.28, 14), (i % 3 - 1) * w * 0.33, h + 3)),
        1.5,
        1,
    )
    flat, show = list(tray), list(tray)
    for i in range(p.dividers):
        one = cake(
            [
                (tab(i), 0, 1.6, 'Dividers'),
                (
                    move(emblem(('sword', 'heart', 'star')[i % 3], 9), (i % 3 - 1) * w * 0.33, h + 3.6),
                    1.6,
                    2.2,
                    'Icon',
                ),
            ],
            {'Dividers': p.cards, 'Icon': CREAM},
        )
        flat += moved(one, w + 8 + (i // 2) * (w + 6), (i % 2) * (h + 14) - L / 2)
        y = -L / 2 + 12 + 10 * round((i + 0.4) * (L - 30) / max(p.dividers, 1) / 10)
        show += stand(one, 0, y + 0.8, 2)
    room = (L - 30) / max(p.dividers, 1)
    for i in range(max(p.dividers, 1)):
        show += deck(
            (0, -L / 2 + 12 + 10 * round((i + 0.4) * room / 10) + 3, 2),
            max(6, room * 0.62),
            (RED, NIGHT, MUSTARD)[i % 3],
            up=True,
        )
    return flat, show


@part(
    id='card_shuffle_stand',
    name='Card shuffle stand',
    cat='gaming',
    sub='Cards and counters',
    blurb='Deal the deck into two slanted nests and push them into each other: shuffling for small hands and thick decks.',
    settings=[
        number('count', 'Cards in sleeves', 60, 30, 120, 5),
        select(
            'kind',
            'Cards',
            'standard',
            {'standard': 'Standard, 63 x 88 mm', 'poker': 'Bridge, 57 x 88 mm', 'mini': 'Mini, 44 x 68 mm'},
        ),
        color('stand', 'Stand', GREEN),
        color('trim', 'Suits', CREAM),
    ],
    look={'tilt': 34, 'turn': 12},
)
def card_shuffle_stand(p):
    w, h = {'standard': (68, 91.5), 'poker': (62, 91.5), 'mini': (49, 71.5)}[p.kind]
    deep = p.count * 0.33 + 8
    # The stand as seen from the front: two slopes that fall towards the middle, where the halves meet.
    lean = np.tan(np.radians(16))
    side = polygon(
        [
            (0, 0),
            (h + 16, 0),
            (h + 16, (h + 16) * lean + 4 + deep),
            (h + 12, (h + 12) * lean + 4 + deep),
            (h + 12, (h + 12) * lean + 4),
            (0, 4),
        ]
    )
    ramp = cake([(both(side), 0, w, 'Stand')], {'Stand': p.stand})
    cheek = polygon(
        [
            (0, 0),
            (h + 16, 0),
            (h + 16, (h + 16) * lean + 4 + deep),
            (h - 4, (h - 4) * lean + 4 + deep * 0.8),
            (24, 14),
            (0, 9),
        ]
    )
    cheeks = cake([(soften(both(cheek), 2, 6), 0, 3.4, 'Stand', {'top': 0.5})], {'Stand': p.stand})
    suits = cake(
        [
            (
                union(
                    move(shape('heart', 13), h * 0.72, 15), move(mirror(shape('diamond', 13)), -h * 0.72, 15)
                ),
                0,
                1,
                'Suits',
                {'top': 0.3},
            )
        ],
        {'Suits': p.trim},
    )
    body = (
        moved(stand(ramp), 0, w / 2)
        + moved(stand(cheeks), 0, -w / 2 + 0.2)
        + moved(stand(cheeks), 0, w / 2 + 3.2)
        + moved(stand(suits), 0, -w / 2 - 3.1)
    )
    half_ = deck((0, 0, 0), deep * 0.5, RED, w - 5, h - 3.5)
    half_ = turned(half_, 'z', 90)
    show = (
        body
        + moved(turned(half_, 'y', -16), h * 0.62, 0, h * 0.62 * lean + 4.6)
        + moved(turned(half_, 'y', 16), -h * 0.62, 0, h * 0.62 * lean + 4.6)
    )
    return body, show


@part(
    id='two_deck_draw_stand',
    name='Draw and discard stand',
    cat='gaming',
    sub='Cards and counters',
    blurb='Draw from the left, discard to the right. Both decks lean toward you and stay neat to the last round.',
    settings=[
        number('count', 'Cards for each side', 60, 20, 100, 5),
        words('left', 'Left word', 'DRAW', 10),
        words('right', 'Right word', 'DISCARD', 10),
        color('stand', 'Stand', NIGHT),
        color('ink', 'Words', MUSTARD),
    ],
    look={'tilt': 34, 'turn': 16},
)
def two_deck_draw_stand(p):
    w, h, t = SLEEVE[0] + 0.5, SLEEVE[1], 3.0
    deep = p.count * 0.6 * 0.75 + 4
    W = 2 * w + 3 * t
    lean = np.tan(np.radians(14))
    # The stand is one wedge whose top leans to the front. `lift` makes this slope in a single body.
    slope = lambda x, y, d: (y + h / 2 + t) * lean
    form = rect(W, h + 2 * t, 4)
    nests = [move(rect(w, h), s * (w + t) / 2, 0) for s in (-1, 1)]
    thumbs = [move(rect(w * 0.44, 32, 10), s * (w + t) / 2, -h / 2 - 2) for s in (-1, 1)]
    walls = diff(form, *nests, *thumbs)
    band = move(rect(W, 15, 3), 0, -h / 2 - 8)
    base = cake(
        [
            (union(form, band), 0, 3, 'Stand', {'foot': 0.4}),
            (form, 3, 5, 'Stand', {'lift': slope, 'grid': 5}),
            (walls, 5, 5 + deep, 'Stand'),
        ],
        {'Stand': p.stand},
    )
    signs = [
        q
        for s, word in ((-1, p.left), (1, p.right))
        for q in move(text(word, 7, 'bebas', fit=(w * 0.8, 8)), s * (w + t) / 2, -h / 2 - 9.4)
    ]
    base += cake([(signs, 2.6, 3.8, 'Words')], {'Words': p.ink})
    cards = lambda s, n, tint: moved(
        turned(deck((0, 0, 0), n, tint, 63, 88), 'x', 14), s * (w + t) / 2, 0, 6 + (h / 2 + t) * lean
    )
    return base, base + cards(-1, deep * 0.9, RED) + cards(1, deep * 0.25, TEAL)


@part(
    id='card_discard_tray', name='Card tray with name', cat='gaming', sub='Cards and counters',
    blurb='One tidy pile for used cards, with a scooped front and any word you like along the edge.',
    settings=[
        words('word', 'Word', 'GRAVEYARD', 14),
        number('high', 'Height', 22, 12, 50, 1, 'mm'),
        select('icon', 'Emblem', 'skull', EMBLEMS),
        color('tray', 'Tray', BROWN),
        color('ink', 'Word and emblem', CREAM),
    ],
    look={'tilt': 46, 'turn': 16},
)  # fmt: skip
def card_discard_tray(p):
    w, h = SLEEVE
    form = move(rect(w + 7, h + 24, 7), 0, -8.5)
    posts = [
        q for x in (-1, 1) for y in (-1, 1) for q in move(circle(4.4), x * (w / 2 + 0.8), y * (h / 2 + 0.8))
    ]
    gaps = union(move(rect(w * 0.5, h + 60, 8), 0, 0), rect(w + 60, h * 0.45, 8))
    walls = diff(union(diff(offset(rect(w, h), 3.2), rect(w, h)), posts), gaps, rect(w, h))
    art = emblem(p.icon, w * 0.72, h * 0.6)
    sign = move(text(p.word, 8.6, 'bebas', fit=(w, 9)), 0, -h / 2 - 11.4)
    tray = cake(
        [
            (form, 0, 3, 'Tray', {'foot': 0.5, 'top': 0.8}),
            (walls, 3, p.high, 'Tray', {'top': 0.8}),
            (art, 1.6, 2.4, 'Emblem'),
            (art, 2.4, 3.01, None),
            (sign, 3, 3.9, 'Emblem'),
        ],
        {'Tray': p.tray, 'Emblem': p.ink},
    )
    one = moved(turned(deck((0, 0, 0), 0.8, RED, 60, 86), 'z', 9), w * 1.02, -8, 0)
    return tray, tray + one


@part(
    id='coin_money_tray', name='Coin and money tray', cat='gaming', sub='Cards and counters',
    blurb='The bank of the game: round gutters for coins by value, slots for bills behind them.',
    settings=[
        number('coin', 'Largest coin', 30, 20, 42, 1, 'mm'),
        number('sorts', 'Kinds of coins', 4, 2, 5),
        check('notes', 'Slots for notes', True),
        color('tray', 'Tray', GREEN),
        color('ink', 'Numbers', CREAM),
    ],
    look={'tilt': 34, 'turn': 20},
    fits='Tray, Coin',
)  # fmt: skip
def coin_money_tray(p):
    sizes = [p.coin * (1 - 0.1 * i) for i in range(p.sorts)]
    W = sum(sizes) + (p.sorts + 1) * 4
    deep, high = 76, p.coin * 0.5 + 4
    x, show, marks = -W / 2 + 4, [], []
    values = (50, 20, 10, 5, 1)
    cuts = []
    for i, s in enumerate(sizes):
        cuts.append(move(circle(s / 2 + 0.5, 48), x + s / 2, high + 1))
        marks += move(text(str(values[i]), 7, 'luckiest-guy'), x + s / 2, -deep / 2 - 7)
        show += [
            lathe(
                'Coin',
                (MUSTARD, '#b9bec6', '#c7783f', MUSTARD, '#b9bec6')[i],
                [(0, 0), (s / 2, 0), (s / 2, 2.2), (0, 2.2)],
                36,
            )
            .turned('x', 90 - 7)
            .moved(x + s / 2, -deep / 2 + 9 + k * 2.9, high + 1.6)
            for k in range(17 - 3 * i)
        ]
        x += s + 4
    front = diff(move(rect(W, high), 0, high / 2), *cuts)
    trough = cake([(front, 0, deep - 8, 'Tray')], {'Tray': p.tray})
    plate = cake([(move(rect(W, high), 0, high / 2), 0, 4.02, 'Tray')], {'Tray': p.tray})
    lip = cake(
        [
            (move(rect(W, 14, 3), 0, -deep / 2 - 6), 0, 4, 'Tray', {'foot': 0.5, 'top': 0.8}),
            (marks, 4, 4.9, 'Numbers'),
        ],
        {'Tray': p.tray, 'Numbers': p.ink},
    )
    body = (
        moved(stand(trough), 0, deep / 2 - 4)
        + moved(stand(plate), 0, deep / 2)
        + moved(stand(plate), 0, -deep / 2 + 4)
        + lip
    )
    if p.notes:
        back, slots, k = 34, [], max(1, int(W / 61))
        for i in range(k):
            slots += move(rect(W / k - 3, 12), (i - (k - 1) / 2) * W / k, deep / 2 + 8) + move(
                rect(W / k - 3, 12), (i - (k - 1) / 2) * W / k, deep / 2 + 23
            )
            for j in (8, 23):
                tint = ('#7fb38a', '#d9a0a8', '#8fb8d9', '#e0c47f')[(i + j) % 4]
                show.append(
                    block(
                        'Note',
                        tint,
                        W / k - 9,
                        4,
                        46 + j * 0.6,
                        1,
                        ((i - (k - 1) / 2) * W / k, deep / 2 + j, 2),
                    )
                )
        body += cake(
            [
                (
                    move(rect(W, back, 3), 0, deep / 2 + back / 2 - 2),
                    0,
                    high + 10,
                    'Tray',
                    {'foot': 0.4, 'top': 0.8},
                ),
                (slots, 2, 99, None),
            ],
            {'Tray': p.tray},
        )
    return body, body + show


@part(
    id='player_board_organizer',
    name='Player board organizer',
    cat='gaming',
    sub='Boards and storage',
    blurb="Everything of one player: wells for resources, a slot for hand cards and a rail for the pawn, in the player's color.",
    settings=[
        words('name', 'Player', 'PLAYER 1', 12),
        number('wide', 'Width', 200, 150, 240, 5, 'mm'),
        number('wells', 'Resource wells', 5, 3, 7),
        color('board', 'Board', RED),
        color('ink', 'Name and icons', CREAM),
    ],
    look={'tilt': 40, 'turn': 14},
)
def player_board_organizer(p):
    w, d, z = p.wide, 96.0, 14.0
    s = (w - 12) / p.wells
    wells = [q for i in range(p.wells) for q in move(rect(s - 4, 44, 9), (i - (p.wells - 1) / 2) * s, -17)]
    icons = [
        q
        for i in range(p.wells)
        for q in move(
            emblem(('heart', 'lightning', 'diamond', 'leaf', 'star', 'flame', 'drop')[i], s * 0.44, 20),
            (i - (p.wells - 1) / 2) * s,
            -17,
        )
    ]
    slot = move(rect(w - 16, 3.6), 0, 38)
    name = move(text(p.name, 9, 'luckiest-guy', fit=(w * 0.42, 10)), -w / 2 + w * 0.27, 19)
    steps = [q for i in range(8) for q in move(circle(w * 0.023), w * 0.06 + i * w * 0.054, 19)]
    body = cake(
        [
            (rect(w, d, 9), 0, z, 'Board', {'foot': 0.6, 'top': 1}),
            (wells, 2.4, 99, None),
            (icons, 2.4, 3, 'Icons'),
            (slot, 3, 99, None),
            (name, z, z + 0.9, 'Icons'),
            (steps, z - 1, z + 0.6, 'Icons'),
        ],
        {'Board': p.board, 'Icons': p.ink},
    )
    show = list(body)
    for i in range(4):
        show += moved(
            stand(deck((0, 0, 0), 0.7, (NIGHT, TEAL, GREEN, LILAC)[i], 56, 82)), (i - 1.5) * w * 0.24, 38, 46
        )
    for i in range(p.wells):
        x = (i - (p.wells - 1) / 2) * s
        show += tokens(
            (x - s * 0.1, -25, 3),
            (RED, MUSTARD, TEAL, MOSS, LILAC, CREAM, NIGHT)[(i + 1) % 7],
            min(8, s * 0.24),
            2 + i % 3,
            6 if i % 2 else 0,
        )
    show += pawn((w * 0.06 + 3 * w * 0.054, 19, z), MUSTARD, 17, 12)
    return body, show


@part(
    id='game_night_caddy',
    name='Game night caddy',
    cat='gaming',
    sub='Boards and storage',
    blurb='A tote with a handle for decks, dice, pens and the score pad. Everything comes to the table in one hand.',
    note='Glue the handle into its slots.',
    settings=[
        number('wide', 'Width', 190, 170, 240, 5, 'mm'),
        number('deep', 'Depth', 120, 90, 170, 5, 'mm'),
        number('high', 'Height', 50, 35, 80, 5, 'mm'),
        words('name', 'Words', 'GAME NIGHT', 16),
        color('caddy', 'Caddy', TEAL),
        color('grip', 'Handle', WOOD),
        color('ink', 'Words color', CREAM),
    ],
    look={'tilt': 28, 'turn': 24},
)
def game_night_caddy(p):
    w, d, h, t = p.wide, p.deep, p.high, 2.4
    outer = rect(w, d, 12)
    back_h = d / 2 - 7 - t
    y_back, y_front = 6 + back_h / 2, -6 - back_h / 2
    # Two decks in their boxes stand next to each other. Pens go into the remaining room.
    cell, x0 = SLEEVE[0], t - w / 2
    rest = w - 4 * t - 2 * cell
    first, second, third = x0 + cell / 2, x0 + cell * 1.5 + t, w / 2 - t - rest / 2
    wide = w - 3 * t - cell
    cells = [
        move(rect(cell, back_h, 4), x, y) for x, y in ((first, y_back), (second, y_back), (first, y_front))
    ]
    cells += [
        move(rect(rest, back_h, 4), third, y_back),
        move(rect(wide, back_h, 4), w / 2 - t - wide / 2, y_front),
    ]
    # The grip of the caddy is pushed into its middle wall.
    body = cake(
        [
            (outer, 0, h, 'Caddy', {'foot': 1.5, 'top': 0.8}),
            *[(c, 2.4, 999, None) for c in cells],
            (both(move(rect(16.4, 6.4), w * 0.28, 0)), h - 18, 999, None),
        ],
        {'Caddy': p.caddy},
    )
    top = 62
    bow = union(
        both(move(rect(16, top + 18), w * 0.28, top / 2 - 9)), move(rect(w * 0.56 + 16, 22, 11), 0, top - 4)
    )
    grip = cake([(soften(bow, 0, 12), 0, 6, 'Handle', {'top': 1.6, 'foot': 1})], {'Handle': p.grip})
    label = text(p.name, h * 0.36, 'luckiest-guy', fit=(w * 0.8, h * 0.4))
    sign = stand(cake([(label, -1, 1.2, 'Words', {'top': 0.3})], {'Words': p.ink}), 0, -d / 2 + 0.1, h * 0.48)
    fill = deck((first, y_back, 2.4), 22, RED, up=True) + deck((second, y_back, 2.4), 22, NIGHT, up=True)
    for i in range(3):
        fill += pencil((RED, MUSTARD, MOSS)[i], (third + (i - 1) * 9, y_back, 3), 105, 5 * (i - 1))
    fill += d20((first, y_front, 26), LILAC, 12) + table_mix(
        [(w / 2 - t - wide / 2 + (i - 1.5) * 24, y_front) for i in range(4)], h * 0.5
    )
    return body + sign + moved(grip, 0, d / 2 + 26), body + sign + fill + stand(grip, 0, 3, h + 0.2)


@part(
    id='pawn_meeple_trays', name='Pawn trays', cat='gaming', sub='Boards and storage',
    blurb='Each pawn lies in a nest of its own shape. One look tells whether all of them came home.',
    settings=[
        number('pawn', 'Pawn height', 17, 12, 30, 0.5, 'mm'),
        number('across', 'Pawns in a row', 6, 3, 8),
        number('rows', 'Rows', 4, 1, 6),
        color('tray', 'Tray', NIGHT),
        color('floor', 'Nests', MUSTARD),
    ],
    look={'tilt': 46, 'turn': 16},
)  # fmt: skip
def pawn_meeple_trays(p):
    # Pawns differ slightly from game to game, so the nest has extra room at the neck, at the waist and
    # between the legs.
    one = soften(offset(meeple(p.pawn), 0.7), 0, 2)
    sx, sy = size(one)[0] + 3, size(one)[1] + 4
    # Limit the number of columns to what fits on a print bed.
    across = min(p.across, int(240 / sx))
    places = [
        ((i - (across - 1) / 2) * sx, (j - (p.rows - 1) / 2) * sy)
        for j in range(p.rows)
        for i in range(across)
    ]
    nests = [q for at in places for q in move(one, *at)]
    w, d = across * sx + 9, p.rows * sy + 9
    form = rect(w, d, 7)
    tray = cake(
        [(form, 0, 9, 'Tray', {'foot': 0.5, 'top': 1}), (nests, 2, 2.8, 'Nests'), (nests, 2.8, 99, None)],
        {'Tray': p.tray, 'Nests': p.floor},
    )
    tints = (RED, TEAL, CREAM, MOSS, LILAC, '#e8662c')
    show = []
    for j in range(p.rows):
        some = [
            q
            for i in range(across)
            if (i + j * 2) % 7 != 5
            for q in move(meeple(p.pawn), *places[j * across + i])
        ]
        show += cake([(some, 2.9, 11, 'Pawn', {'top': 0.6})], {'Pawn': tints[j % 6]})
    return tray, tray + show + pawn((w / 2 + 12, -d / 3, 0), tints[0], p.pawn, 20) + pawn(
        (w / 2 + 15, -d / 8, 0), tints[1], p.pawn, -10
    )
