"""Whole board games, and organizers for them."""

import numpy as np
from kit import props
from kit.body import extent
from kit.cake import cake, leaning
from kit.colors import BROWN, CREAM, GREEN, GREY, INK, LILAC, MOSS, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.game_props import deck, pawn, table_mix, tokens
from kit.outline import circle, curve, ngon, polygon, rect, stroke
from kit.outlines import emblem
from kit.place import moved, stand, turned
from kit.solid import lathe, rod
from kit.text import text
from kit.work import diff, inter, move, offset, soften, spin, union

from .registry import part
from .settings import check, color, number, select
from .settings import text as words


@part(
    id='game_box_insert',
    name='Game box insert',
    cat='gaming',
    sub='Boards and storage',
    blurb='Fits the bottom of your game box: cards in sleeves, tokens and pawns each have a place, and setting up takes a minute.',
    settings=[
        number('wide', 'Box width inside', 190, 120, 245, 1, 'mm'),
        number('deep', 'Box depth inside', 190, 120, 245, 1, 'mm'),
        number('high', 'Height', 38, 20, 60, 1, 'mm'),
        number('pots', 'Token compartments', 4, 2, 6),
        color('insert', 'Insert', TEAL),
    ],
    look={'tilt': 42, 'turn': 18},
)
def game_box_insert(p):
    w, d, t = p.wide - 1, p.deep - 1, 1.6
    card = 68
    x0, y0, y1 = -w / 2, -d / 2, d / 2
    left = w - card - 3 * t
    # Two compartments for decks of cards. In a small box, the second one only gets the room that the first
    # one leaves.
    deck_h = max(92, (d - 3 * t) / 2)
    decks = [deck_h, d - 3 * t - deck_h]
    holes, spots = [], []

    def hole(x, y, a, b):
        holes.append(move(rect(a, b, 5), x + a / 2, y + b / 2))
        return x + a / 2, y + b / 2

    for i, high in enumerate(decks):
        spots.append(hole(x0 + t, y0 + t + i * (deck_h + t), card, high))
    rows = -(-p.pots // 2)
    cells = []
    pot_h = (d * 0.66 - (rows + 1) * t) / rows
    for i in range(p.pots):
        last = i == p.pots - 1 and p.pots % 2
        a = left if last else (left - t) / 2
        cells.append(hole(x0 + 2 * t + card + (i % 2) * (a + t), y0 + t + (i // 2) * (pot_h + t), a, pot_h))
    top = y0 + t + rows * (pot_h + t)
    long = hole(x0 + 2 * t + card, top, left, y1 - t - top)
    # Finger holes for lifting the cards out. The wall of the game box closes the outer holes, so there are
    # more on the side of the next compartment.
    at = lambda x: [q for (_, y), high in zip(spots, decks) if high > 88 for q in move(circle(13), x, y)]
    layers = [
        (rect(w, d, 4), 0, p.high, 'Insert', {'foot': 0.4}),
        *[(h, 1.6, 99, None) for h in holes],
        (at(x0), -1, 99, None),
        (at(x0 + 1.5 * t + card), p.high * 0.4, 99, None),
    ]
    tray = cake(layers, {'Insert': p.insert})
    fill = [
        b
        for i, (x, y) in enumerate(spots)
        if decks[i] > 88
        for b in deck((x, y, 1.6), p.high * 0.72, (NIGHT, RED)[i])
    ]
    fill += table_mix(cells, 1.6) + [
        b
        for i in range(5)
        for b in pawn(
            (long[0] + (i - 2) * left / 5.6, long[1], 1.6), (RED, MUSTARD, CREAM, MOSS, LILAC)[i], 18
        )
    ]
    return tray, tray + fill


@part(
    id='paint_bottle_rack', name='Paint bottle rack', cat='gaming', sub='Boards and storage',
    blurb='Three steps of paint bottles with every color in sight, and a row of holes for brushes behind.',
    settings=[
        number('bottle', 'Bottle width', 26, 20, 38, 0.5, 'mm'),
        number('across', 'Bottles in a row', 6, 3, 8),
        number('rows', 'Rows', 3, 2, 4),
        check('brushes', 'Holes for brushes', True),
        color('rack', 'Rack', NIGHT),
    ],
    look={'tilt': 28, 'turn': 20},
)  # fmt: skip
def paint_bottle_rack(p):
    s = p.bottle + 3.4
    # Limit the number of columns to what fits on a print bed.
    across = min(p.across, int(250 / s))
    w, up = across * s + 4, 17.0
    show = []
    tints = (RED, MUSTARD, MOSS, TEAL, LILAC, CREAM, '#e8662c', NIGHT, GREEN, '#eda08f', '#3f8fc7', BROWN)
    layers = []
    for i in range(p.rows):
        y = i * s
        top = 22 + i * up
        layers.append((move(rect(w, s + 0.02), 0, y), 0, top, 'Rack', {}))
        for j in range(across):
            x = (j - (across - 1) / 2) * s
            layers.append((move(circle(p.bottle / 2 + 0.4), x, y), top - 19, 99, None))
            if (j, i) != (across - 2, 0):
                r = p.bottle / 2
                paint = lathe(
                    'Paint', tints[(j + i * 5) % 12], [(0, 0), (r, 0), (r, 42), (r * 0.5, 50), (0, 50)], 28
                )
                cap = lathe('Cap', '#f4f1ea', [(0, 50), (r * 0.52, 50), (r * 0.34, 68), (0, 68)], 20)
                show += moved([paint, cap], x, y, top - 19)
    back = (p.rows - 0.5) * s + 6
    if p.brushes:
        high = 22 + (p.rows - 1) * up + 12
        layers.append((move(rect(w, 12.02), 0, back), 0, high, 'Rack'))
        n = int(w / 15)
        for j in range(n):
            x = (j - (n - 1) / 2) * 15
            layers.append((move(circle(4), x, back), high - 40, 99, None))
            if j % 2:
                show += [
                    rod(
                        'Handle', (WOOD, RED, TEAL)[j % 3], (x, back, high - 38), (x, back, high + 32), 3, 2.2
                    ),
                    rod('Ferrule', props.SILVER, (x, back, high + 32), (x, back, high + 42), 2.2),
                    lathe('Hair', BROWN, [(0, 0), (2, 0), (2.4, 4), (0.2, 11), (0, 11)], 16).moved(
                        x, back, high + 42
                    ),
                ]
    rack = cake(layers, {'Rack': p.rack})
    return rack, rack + show


@part(
    id='cribbage_board',
    name='Cribbage board',
    cat='gaming',
    sub='Board games',
    blurb='Two rounds of sixty holes and one to win, with pegs in two colors and a place to keep them below the emblem.',
    settings=[
        number('long', 'Length', 240, 200, 250, 5, 'mm'),
        select('icon', 'Emblem', 'fox', {'fox': 'Fox', 'anchor': 'Anchor', 'crown': 'Crown', 'owl': 'Owl'}),
        color('board', 'Board', WOOD),
        color('one', 'First player', RED),
        color('two', 'Second player', NIGHT),
        color('ink', 'Lines and emblem', CREAM),
    ],
    look={'tilt': 52, 'turn': 22},
)
def cribbage_board(p):
    u = (p.long - 58) / 35.5
    holes, lines = [], []
    x0 = -p.long / 2 + 12
    for player, ys in ((0, (26, 8)), (1, (18.5, 0.5))):
        for lane, y in enumerate(ys):
            for i in range(30):
                holes += move(circle(1.6, 16), x0 + (i + (i // 5) * 1.1) * u, y - 13)
    for i in range(6):
        a = x0 + (i * 6.1 + 4.55) * u + 0.5 * u
        if i < 5:
            lines += move(rect(0.9, 33), a, 0.4)
    goal = x0 + 36.2 * u
    for y in (5.5, -4.6):
        holes += move(circle(1.6, 16), goal + 1, y)
    # The holes below the emblem hold the pegs between games.
    holes += [q for i in range(6) for q in move(circle(1.6, 16), p.long / 2 - 20 + (i - 2.5) * 5.8, -21)]
    art = move(emblem(p.icon, 28, 28), p.long / 2 - 20, 3)
    track = soften(
        union(
            move(rect(35.4 * u + 3, 17), x0 + 17.4 * u, 9.2),
            move(rect(35.4 * u + 3, 17), x0 + 17.4 * u, -8.7),
        ),
        2,
        0,
    )
    edge = diff(offset(track, 1.6), offset(track, 0.6))
    board = cake(
        [
            (rect(p.long, 56, 10), 0, 11, 'Board', {'top': 1.6, 'foot': 0.6}),
            (diff(union(edge, lines), offset(holes, 0.5)), 11, 11.5, 'Lines'),
            (art, 11, 11.8, 'Lines'),
            (holes, 3, 99, None),
        ],
        {'Board': p.board, 'Lines': p.ink},
    )
    # Keep the pegs thin enough to stand in neighboring holes.
    r = min(2.6, u / 2 - 0.2)
    peg = lambda tint, name: lathe(
        name,
        tint,
        [(0, 0), (r - 0.2, 0), (r, 0.8), (max(1.4, r - 0.7), 9), (1.4, 11), (1.35, 19), (0, 19)],
        20,
    )
    pegs = [
        peg(tint, f'Pegs {i}').moved(x0 + 12 * k + 60 * i, -40)
        for i, tint in enumerate((p.one, p.two))
        for k in range(3)
    ]
    at = lambda i, y: (x0 + (i + (i // 5) * 1.1) * u, y - 13)
    show = [
        peg(tint, 'Peg').turned('x', 180).moved(*at(i, y), 22)
        for tint, i, y in ((p.one, 12, 26), (p.one, 17, 26), (p.two, 8, 18.5), (p.two, 14, 18.5))
    ]
    return board + pegs, board + show


def domino(a, b, w, name, tint, ink, thick=7.0):
    pips = {
        0: [],
        1: [(0, 0)],
        2: [(-1, 1), (1, -1)],
        3: [(-1, 1), (0, 0), (1, -1)],
        4: [(x, y) for x in (-1, 1) for y in (-1, 1)],
    }
    pips[5] = pips[4] + [(0, 0)]
    pips[6] = pips[4] + [(-1, 0), (1, 0)]
    s = w * 0.26
    dots = [
        q
        for half_, n in ((1, a), (-1, b))
        for x, y in pips[n]
        for q in move(circle(w * 0.09, 20), x * s, half_ * w / 2 + y * s)
    ]
    bar = rect(w * 0.7, 1)
    return cake(
        [
            (rect(w, 2 * w, w * 0.13), 0, thick, name, {'top': 0.8, 'foot': 0.5}),
            # Recess the pips. If they were flush, all stones would be blank in a print of one color.
            (dots + bar, thick - 1.4, thick - 0.6, 'Pips'),
            (dots + bar, thick - 0.6, 99, None),
        ],
        {name: tint, 'Pips': ink},
    )


@part(
    id='domino_set', name='Domino set', cat='gaming', sub='Board games',
    blurb='All 28 stones from double blank to double six, with pips sunk into the face to see and to feel.',
    settings=[
        number('wide', 'Stone width', 22, 17, 28, 1, 'mm'),
        number('thick', 'Thickness', 7, 5, 10, 0.5, 'mm'),
        color('stone', 'Stones', CREAM),
        color('pips', 'Pips', RED),
    ],
    look={'tilt': 46, 'turn': 22},
)  # fmt: skip
def domino_set(p):
    pairs = [(a, b) for a in range(7) for b in range(a + 1)]
    flat = [
        b
        for i, (x, y) in enumerate(pairs)
        for b in moved(
            domino(x, y, p.wide, 'Stones', p.stone, p.pips, p.thick),
            (i % 7 - 3) * (p.wide + 3),
            (i // 7 - 1.5) * (2 * p.wide + 3),
        )
    ]
    u, out = p.wide, []
    for a, b, x, y, turn in (
        (6, 6, 0, 0, 0),
        (6, 4, 1.55, 0, 90),
        (4, 4, 3.1, 0, 0),
        (6, 1, -1.55, 0, 90),
        (1, 5, -3.1, -0.5, 0),
        (5, 3, -2.6, -2.05, 90),
        (4, 2, 3.1, -2.05, 0),
    ):
        out += moved(turned(domino(a, b, u, 'Stones', p.stone, p.pips, p.thick), 'z', turn), x * u, y * u)
    up = stand(domino(5, 2, u, 'Stones', p.stone, p.pips, p.thick), 0, 0, u)
    out += moved(up, -0.2 * u, 2.1 * u) + moved(turned(up, 'z', 14), 1.6 * u, 2.2 * u)
    return flat, out


@part(
    id='domino_rack_set', name='Domino racks', cat='gaming', sub='Board games',
    blurb='Curved racks that hold your stones upright and hidden. Easy on small and on stiff hands.',
    settings=[
        number('long', 'Length', 180, 120, 215, 5, 'mm'),
        number('slot', 'Stone thickness', 8, 5, 13, 0.5, 'mm'),
        number('count', 'Racks', 2, 1, 4),
        color('one', 'First rack', TEAL),
        color('two', 'Second rack', RED),
    ],
    look={'tilt': 26, 'turn': 18},
)  # fmt: skip
def domino_rack_set(p):
    r = p.long * 1.1
    a = np.degrees(p.long / 2 / r)
    from kit.outline import arc

    path = lambda by: arc(r + by, 90 - a, 90 + a, 40) - (0, r)
    form = soften(stroke(path(0)[1:-1], 46), 6, 0)
    slots = [stroke(path(by), p.slot + 0.8, 'flat') for by in (-9, 9)]
    out, show = [], []
    for i in range(p.count):
        tint, name = (p.one, p.two)[i % 2], f'Rack {i % 2 + 1}'
        step = inter(form, stroke(path(12)[1:-1], 26))
        rack = cake(
            [
                (form, 0, 11, name, {'foot': 0.5, 'top': 1}),
                # The back row of dominoes is so high that both halves of its stones show above the front row.
                # The slots are so shallow that the lowest pips stay visible.
                (step, 11, 34, name, {'top': 1}),
                (slots[0], 6, 99, None),
                (slots[1], 29, 99, None),
            ],
            {name: tint},
        )
        out += moved(rack, 0, -i * 54)
        show += moved(rack, 0, -i * 62)
        for k, by, z in ((0, 9, 29), (1, -9, 6)):
            n = int(p.long / 25)
            for j in range(n):
                if (j * 3 + k + i) % 4 == 3:
                    continue
                t = 90 - (j - (n - 1) / 2) * np.degrees(24 / r)
                q = (r + by) * np.array((np.cos(np.radians(t)), np.sin(np.radians(t)))) - (0, r)
                one = stand(
                    domino((j * 2 + k) % 7, (j + 3 * k + i) % 7, 20, 'Stones', CREAM, NIGHT, p.slot),
                    0,
                    p.slot / 2,
                    20,
                )
                show += moved(turned(one, 'z', t - 90), q[0], q[1] - i * 62, z)
    return out, show


@part(
    id='mancala_board',
    name='Mancala board',
    cat='gaming',
    sub='Board games',
    blurb='Twelve bowls, two stores and a bag of stones: one of the oldest games there is, learned in two minutes.',
    note='Small parts: not for children under 3.',
    settings=[
        number('long', 'Length', 240, 190, 250, 5, 'mm'),
        number('stones', 'Printed stones', 48, 24, 72, 12),
        color('board', 'Board', WOOD),
        color('rim', 'Bowl rims', CREAM),
        color('one', 'First stones', TEAL),
        color('two', 'Second stones', RED),
    ],
    look={'tilt': 42, 'turn': 16},
)
def mancala_board(p):
    k = p.long / 240
    pits = [((i - 2.5) * 29.5 * k, s * 18.5 * k) for i in range(6) for s in (-1, 1)]
    r = 12.6 * k
    bowls = [move(circle(r), *at) for at in pits]
    stores = [move(rect(19 * k, 62 * k, 9 * k), s * 104 * k, 0) for s in (-1, 1)]
    z = 17.0

    def sink(x, y, d):
        return -13.5 * np.sqrt(np.clip(1 - (1 - np.clip(d / r, 0, 1)) ** 2, 0, 1))

    rims = union(*[diff(offset(b, 1.8), b) for b in bowls], *[diff(offset(b, 1.8), b) for b in stores])
    holes = [q for b in bowls + stores for q in b]
    board = cake(
        [
            (diff(rect(p.long, 84 * k, 30 * k), holes), 0, z, 'Board', {'top': 2, 'foot': 0.8}),
            (holes, 0, z, 'Board', {'lift': sink, 'grid': 2.0}),
            (rims, z, z + 0.7, 'Rims'),
        ],
        {'Board': p.board, 'Rims': p.rim},
    )
    stone = lambda i, at: lathe(
        f'Stones {i % 2 + 1}',
        (p.one, p.two)[i % 2],
        [(0, 0), (3, 0), (4.5, 1.6), (4.2, 3.6), (2.4, 5), (0, 5.3)],
        20,
    ).moved(*at)
    n = p.long // 10
    flat = [stone(i, ((i % n - n / 2 + 0.5) * 10, 54 * k + (i // n) * 10.5, 0)) for i in range(p.stones)]
    show = []
    for i, (x, y) in enumerate(pits):
        for j in range((i * 5) % 4 + 2):
            a = j * 2.1 + i
            show.append(stone(i + j, (x + np.cos(a) * 4.6 * k, y + np.sin(a) * 4.6 * k, 5 + j * 0.9)))
    show += [stone(j, (104 * k + (j % 2 - 0.5) * 8, (j // 2 - 2) * 8.6, 5.4)) for j in range(9)]
    return board + flat, board + show


@part(
    id='tile_holder_rack', name='Letter tile rack', cat='gaming', sub='Board games',
    blurb='A rack for letter tiles with your name on its back, so everybody knows whose turn it is.',
    settings=[
        words('name', 'Name', 'GRANDMA', 14),
        number('long', 'Length', 175, 130, 230, 5, 'mm'),
        number('tile', 'Tile height', 20, 16, 32, 1, 'mm'),
        color('rack', 'Rack', GREEN),
        color('ink', 'Name color', CREAM),
    ],
    look={'tilt': 24, 'turn': 20},
)  # fmt: skip
def tile_holder_rack(p):
    t = p.tile
    side = polygon(
        [
            (0, 0),
            (34, 0),
            (34, 4),
            (22 + t * 0.1, t * 0.95 + 6),
            (17.6 + t * 0.1, t * 0.95 + 6),
            (10, 8),
            (7, 7),
            (5.4, 11),
            (0, 9),
        ]
    )
    side = soften(side, 0.9, 0.6)
    body = (
        cake([(side, 0, p.long, 'Rack', {'foot': 0.4})], {'Rack': p.rack})[0]
        .turned('x', 90)
        .turned('z', 90)
        .moved(-p.long / 2, 0, 0)
    )
    high = t * 0.95 + 2
    label = text(p.name, high * 0.5, 'luckiest-guy', fit=(p.long * 0.84, high * 0.5))
    # The back of the rack leans, so the name on it leans too.
    sign = cake([(label, -1, 1, 'Name')], {'Name': p.ink})
    foot, top = np.array((34, 4.0)), np.array((22 + t * 0.1, t * 0.95 + 6))
    up = (top - foot) / np.linalg.norm(top - foot)
    out = np.array((up[1], -up[0]))
    mid = (foot + top) / 2

    def lay(q):
        at = mid + q[:, 1:2] * up + q[:, 2:3] * out
        return np.column_stack([-q[:, 0], at[:, 0], at[:, 1]])

    sign = [b.mapped(lay) for b in sign]
    tiles = []
    for i, (c, n) in enumerate(zip('PLAYTIME', (3, 1, 1, 4, 1, 1, 3, 1))):
        one = cake(
            [
                (rect(18, t - 0.6, 1.5), 0, 4.4, 'Tile', {'top': 0.5}),
                (text(c, t * 0.48, 'montserrat'), 4.4, 4.7, 'Ink'),
                (move(text(str(n), t * 0.16, 'montserrat'), 6.2, -t * 0.34), 4.4, 4.7, 'Ink'),
            ],
            {'Tile': '#ecd9b0', 'Ink': INK},
        )
        tiles += moved(
            turned(stand(one, 0, 0, t / 2), 'x', -20), (i - 3.5) * 19.4 - (3 if i < 4 else -3), 11.4, 8.8
        )
    back = turned([body, *sign], 'z', 180)
    return [body, *sign], [body, *sign, *tiles] + moved(back, 12, 92)


@part(
    id='hex_tile_frames',
    name='Hexagon tile frame',
    cat='gaming',
    sub='Boards and storage',
    blurb='Six edge pieces that click together around the hexagon tiles of your game, so the island never slides again.',
    settings=[
        number('tile', 'Tile width, flat to flat', 79, 40, 80, 0.5, 'mm'),
        number('thick', 'Tile thickness', 2, 1, 6, 0.5, 'mm'),
        number('count', 'Tiles along one edge', 3, 2, 3),
        number('pieces', 'Pieces to print', 3, 1, 6, hint='A whole frame takes six.'),
        color('frame', 'Frame', '#3f8fc7'),
        color('waves', 'Waves', CREAM),
    ],
    look={'tilt': 48, 'turn': 14},
)
def hex_tile_frames(p):
    f, n = p.tile + 0.6, p.count
    R = f / 3**0.5
    centres = [(q, s) for q in range(-n + 1, n) for s in range(-n + 1, n) if abs(q + s) < n]
    at = lambda q, s: ((q + s / 2) * f, s * R * 1.5)
    tiles = [move(ngon(6, R, flat=False), *at(*c)) for c in centres]
    field = offset(union(*[offset(t, 0.05, sharp=True) for t in tiles]), 0.35)
    far = f * (n - 0.5) + 13
    # The outer hexagon of the frame is rotated by 30 degrees compared to the tiles.
    outer = soften(ngon(6, far / 0.866), 5, 0)
    ring_ = diff(outer, field)
    # One sixth of the frame, from corner to corner. A bulb at one end clicks into the next piece.
    wedge = polygon(
        [
            (0, 0),
            (2 * far * np.cos(np.radians(-120)), 2 * far * np.sin(np.radians(-120))),
            (2 * far * np.cos(np.radians(-60)), 2 * far * np.sin(np.radians(-60))),
        ]
    )
    edge_at = (far / 0.866 + f * (n - 0.5) / 0.866) / 2 - 1.0
    corner = lambda a: (edge_at * np.cos(np.radians(a)), edge_at * np.sin(np.radians(a)))
    way = np.radians(-60)
    knob = lambda grow: union(
        move(circle(3.4 + grow), corner(-60)[0] - np.sin(way) * 4.6, corner(-60)[1] + np.cos(way) * 4.6),
        stroke(
            [corner(-60), (corner(-60)[0] - np.sin(way) * 4, corner(-60)[1] + np.cos(way) * 4)],
            3.4 + 2 * grow,
        ),
    )
    piece = diff(union(inter(ring_, wedge), knob(0)), spin(knob(0.15), -60))
    high = p.thick + 2.6
    wave = [
        curve([(x, -far + 6 + 1.6 * (i % 2)) for i, x in enumerate(np.arange(-far * 0.42, far * 0.43, 5))], 3)
    ]
    line = stroke(wave[0], 1.6)
    one = cake(
        [
            (piece, 0, high, 'Frame', {'top': 0.8, 'foot': 0.3}),
            (inter(line, offset(piece, -1)), high, high + 0.7, 'Waves'),
        ],
        {'Frame': p.frame, 'Waves': p.waves},
    )
    lands = ('#d9b24c', GREEN, MOSS, '#b5603a', GREY, '#d9c08a')
    show = [b for i in range(6) for b in turned(one, 'z', 60 * i)]
    for k, tint in enumerate(lands):
        some = [i for i in range(len(centres)) if (i * 5 + i // 4) % 6 == k]
        fields = [q for i in some for q in offset(tiles[i], -0.4, sharp=True)]
        discs = [q for i in some for q in move(circle(f * 0.14), *at(*centres[i]))]
        show += cake(
            [(fields, 0, p.thick, 'Tile'), (discs, p.thick, p.thick + 0.5, 'Disc')],
            {'Tile': tint, 'Disc': CREAM},
        )
    low, high_ = extent(one)
    return [b for i in range(p.pieces) for b in moved(one, 0, i * (high_[1] - low[1] + 3))], show


@part(
    id='game_box_riser', name='Game table riser', cat='gaming', sub='Boards and storage',
    blurb='A little stage that lifts a board or the card market above the mess. Trays slide in below.',
    note='A drop of glue keeps the legs in when you lift it.',
    settings=[
        number('wide', 'Width', 200, 120, 245, 5, 'mm'),
        number('deep', 'Depth', 110, 70, 200, 5, 'mm'),
        number('high', 'Height', 48, 25, 90, 1, 'mm'),
        color('top', 'Top', WOOD),
        color('legs', 'Legs', NIGHT),
    ],
    look={'tilt': 26, 'turn': 24},
)  # fmt: skip
def game_box_riser(p):
    w, d = p.wide, p.deep
    corners = [(x * (w / 2 - 15), y * (d / 2 - 15)) for x in (-1, 1) for y in (-1, 1)]
    cups = [q for at in corners for q in move(diff(circle(9.4), circle(6.2)), *at)]
    lines = [q for y in np.arange(-d / 2 + 22, d / 2 - 10, 22) for q in move(rect(w * 3, 0.9), 0, y)]
    # The riser prints upside down. The legs are pushed into its cups.
    form = rect(w, d, 12)
    top = cake(
        [
            (form, 0, 4, 'Top', {'foot': 1}),
            (inter(lines, offset(form, -1)), -1, 0.7, None),
            (diff(offset(form, -2), offset(form, -5)), 4, 9, 'Top'),
            (cups, 4, 12, 'Top'),
        ],
        {'Top': p.top},
    )
    leg = lathe(
        'Legs',
        p.legs,
        [
            (0, 0),
            (6.6, 0),
            (7.4, 1),
            (7, p.high * 0.3),
            (9.2, p.high - 5.2),
            (9.2, p.high - 4),
            (6, p.high - 4),
            (6, p.high + 3.6),
            (0, p.high + 3.6),
        ],
        40,
    )
    flat = top + [leg.moved(x * 22, -d / 2 - 14) for x in (-1.5, -0.5, 0.5, 1.5)]
    up = moved(turned(top, 'x', 180), 0, 0, p.high + 8)
    show = up + [leg.moved(*at) for at in corners]
    z = p.high + 8
    show += [
        b
        for i in range(3)
        for b in deck(
            ((i - 1) * min(68, w / 3.1), 0, z),
            (12, 2, 2)[i],
            (NIGHT, RED, TEAL)[i],
            min(60, w / 3.5),
            min(84, d - 14),
        )
    ]
    show += (
        moved(
            cake(
                [(rect(w * 0.4, 46, 4), 0, 16, 'Tray'), (rect(w * 0.4 - 5, 41, 2), 2, 99, None)],
                {'Tray': RED},
            ),
            -w * 0.12,
            -d / 2 + 4,
        )
        + tokens((-w * 0.2, -d / 2 - 4, 2), MUSTARD, 9, 6)
        + tokens((-w * 0.06, -d / 2 - 4, 2), CREAM, 8, 5)
    )
    return flat, show


@part(
    id='puzzle_sort_trays', name='Puzzle sorting trays', cat='gaming', sub='Boards and storage',
    blurb='Edges here, sky there: flat trays that stack with the pieces in them, with a corner to pour from.',
    settings=[
        number('wide', 'Width', 150, 100, 240, 5, 'mm'),
        number('count', 'Trays', 2, 1, 4),
        color('one', 'First tray', TEAL),
        color('two', 'Second tray', MUSTARD),
    ],
    look={'tilt': 38, 'turn': 22},
)  # fmt: skip
def puzzle_sort_trays(p):
    from kit.outlines import shape

    w, d = p.wide, p.wide * 0.72
    out, show = [], []
    form = soften(
        union(rect(w, d), polygon([(w / 2 - 30, -d / 2), (w / 2 + 11, -d / 2 - 11), (w / 2, -d / 2 + 30)])),
        7,
        4,
    )
    piece = shape('puzzle_piece', 17)
    for i in range(p.count):
        tint, name = (p.one, p.two)[i % 2], f'Tray {i % 2 + 1}'
        big = shape('puzzle_piece', d * 0.5)
        one = cake(
            [
                (offset(form, -2.5), 0, 2.4, name, {'foot': 0.3}),
                *leaning(lambda by: offset(form, by - 2.5), 2.4, 18, name, 2.5),
                (offset(form, -5), 3.4, 99, None),
                (offset(form, -2), 5, 99, None),
                (big, 2.6, 99, None),
            ],
            {name: tint},
        )
        out += moved(one, 0, i * (d + 16))
        at = (i * w * 0.16, i * d * 0.3, i * 15.6)
        show += moved(one, *at)
        rng = np.random.default_rng(i + 3)
        for k in range(13 if i == p.count - 1 or i == 0 else 6):
            x, y = rng.uniform(-0.38, 0.38, 2) * (w, d)
            show += moved(
                turned(
                    cake(
                        [(piece, 0, 2, 'Pieces', {'top': 0.4})],
                        {'Pieces': ('#7fb3d9', '#e9d9b5', '#86a560')[(k + i) % 3]},
                    ),
                    'z',
                    rng.uniform(0, 360),
                ),
                at[0] + x,
                at[1] + y,
                at[2] + 3.6 + 0.7 * (k % 3),
            )
    return out, show
