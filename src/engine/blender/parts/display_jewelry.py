"""Stands and displays for jewelry, watches and glasses."""

import numpy as np
from kit import field as f
from kit.cake import cake, dome
from kit.colors import BLUSH, BROWN, CREAM, GREEN, INK, LILAC, MOSS, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.household import ring_prop
from kit.outline import blob, circle, curve, ngon, polygon, rect, stroke, wave
from kit.outlines import shape
from kit.people import pointing
from kit.place import moved, on_plate, row, split, stand
from kit.props import GOLD
from kit.solid import ball, lathe, rod, tube
from kit.text import text
from kit.work import both, box, diff, inter, move, offset, soften, spin, union

from .registry import part
from .settings import color, number, select
from .settings import text as words


def card_with_earrings(x, y, z, art, tint, lean=0.0, size=(50, 62)):
    """For pictures: an earring card that hangs from the slot at its top."""
    w, h = size
    card = cake(
        [
            (diff(rect(w, h, 4), move(rect(14, 4, 2), 0, h / 2 - 6)), 0, 0.8, 'Card'),
            (both(move(shape(art, w * 0.4), w * 0.24, -h * 0.06)), 0.8, 3, 'Earring', {'top': 0.7}),
        ],
        {'Card': tint, 'Earring': '#fdf3dc'},
    )
    return [b.turned('x', 90 + lean).moved(x, y, z) for b in moved(card, 0, -h / 2 + 6)]


@part(
    id='ladder_earring_card_rack',
    name='Ladder earring card rack',
    cat='jewelry',
    sub='Earrings',
    blurb='A folding ladder for market day: earring cards hang from its rungs, and it packs flat afterwards.',
    note='The two halves lean together in the notches at the top.',
    settings=[
        number('wide', 'Width', 150, 90, 240, 5, 'mm'),
        number('high', 'Height', 225, 165, 245, 5, 'mm'),
        number('rungs', 'Rungs', 3, 2, 3, hint='Three need a height of 225 mm.'),
        color('ladder', 'Ladder', WOOD),
    ],
    look={'tilt': 14, 'turn': 24},
)
def ladder_earring_card_rack(p):
    w, h, t = p.wide, p.high, 6.0
    # If the rungs were closer together, the cards would cover each other.
    n_rungs = min(p.rungs, int((h - 44) // 60))
    legs = both(stroke([(w / 2 - 6, -h / 2 + 5), (w / 2 - 14, h / 2 - 5)], 11))
    ys = [h / 2 - 16 - (h - 44) / n_rungs * i for i in range(n_rungs)]
    bars = [move(rect(w - 20, 7), 0, y) for y in ys]
    front = soften(union(legs, *bars), 0, 3)
    # Pegs on each rung keep the cards from sliding off.
    pegs = [
        move(rect(5, 4, 1), x, y + 2) for y in ys for x in np.linspace(-w * 0.3, w * 0.3, max(2, int(w / 62)))
    ]
    panel = cake(
        [(front, 0, t, 'Ladder', {'top': 1, 'foot': 0.4}), (union(*pegs), t, t + 5, 'Ladder', {})],
        {'Ladder': p.ladder},
    )
    back = union(
        both(stroke([(w * 0.26, -h / 2 + 5), (w * 0.2, h / 2 - 6)], 10)),
        move(rect(w * 0.44, 9), 0, h / 2 - 10),
        move(rect(w * 0.46, 7), 0, -h * 0.22),
    )
    rear = cake(
        [
            (soften(back, 0, 3), 0, t, 'Ladder', {'top': 1, 'foot': 0.4}),
            (both(move(rect(8, 12, 2), w * 0.12, h / 2 - 6)), t, t + 7, 'Ladder'),
        ],
        {'Ladder': p.ladder},
    )
    lean = 12
    c = np.cos(np.radians(lean))
    up = [b.turned('x', 90 - lean).moved(0, -h / 2 * np.sin(np.radians(lean)), h / 2 * c) for b in panel]
    up += [b.turned('x', 90 + lean).moved(0, h / 2 * np.sin(np.radians(lean)) + 3, h / 2 * c) for b in rear]
    cards = []
    n = max(2, int(w / 62))
    arts = ['heart', 'star', 'flower', 'moon', 'leaf', 'cloud', 'cat', 'drop', 'daisy']
    tall = min(74, (h - 44) / n_rungs - 3)
    for i, y in enumerate(ys):
        for j, x in enumerate(np.linspace(-w * 0.3, w * 0.3, n)):
            z = (y + h / 2) * c + 3
            depth = -h / 2 * np.sin(np.radians(lean)) + y * np.sin(np.radians(lean)) - t - 4
            cards += card_with_earrings(
                x,
                depth,
                z + 4,
                arts[(i * n + j) % 9],
                (RED, TEAL, NIGHT, GREEN, MUSTARD, LILAC)[(i * 2 + j) % 6],
                -4,
                (min(66, w / n - 8), tall),
            )
    return panel + moved(rear, w * 0.78 + 12), up + cards


@part(
    id='hand_ring_holder',
    name='Hand ring holder',
    cat='jewelry',
    sub='Rings, bracelets and necklaces',
    blurb='A graceful hand on a little dish: rings on the fingers, bracelets around the wrist, earrings below.',
    settings=[
        number('high', 'Height', 150, 100, 220, 5, 'mm'),
        select('pose', 'Pose', 'open', {'open': 'Open hand', 'rock': 'Rock on', 'peace': 'Peace sign'}),
        color('hand', 'Hand', CREAM),
        color('dish', 'Dish', TEAL),
        color('nails', 'Nails', RED),
    ],
    look={'tilt': 14, 'turn': 14},
    size=lambda p: (None, None, p.high),
)
def hand_ring_holder(p):
    palm = f.blend(
        7, f.chain([(0, 0, 0), (0, 0, 30), (0, 0, 54)], [17, 13.5, 16]), f.egg((-1, 0, 72), (21, 10, 22))
    )
    spots = [(-15.5, 84, -9, 31, 5.2), (-5.4, 91, -3, 38, 5.6), (5.2, 91, 3, 36, 5.5), (14.6, 84, 9, 27, 4.8)]
    bent = {'open': (), 'rock': (1, 2), 'peace': (2, 3)}[p.pose]
    fingers, nails = [], []
    for i, (x, z, lean, long, r) in enumerate(spots):
        a = np.radians(lean)
        if i in bent:
            path = [(x, 0, z - 4), (x * 1.05, -9, z + 9), (x * 0.95, -17, z + 1), (x * 0.8, -13, z - 11)]
            fingers.append(f.chain(path, [r * 1.15, r * 1.1, r, r * 0.92]))
            continue
        tip = (x + np.sin(a) * long, -2.4, z + np.cos(a) * long)
        fingers.append(
            f.chain(
                [(x * 0.92, 0, z - 8), (x + np.sin(a) * long * 0.5, 0.6, z + np.cos(a) * long * 0.5), tip],
                [r * 1.2, r, r * 0.8],
            )
        )
        nails.append(
            ball('Nails', p.nails, (0, 0, 0), (r * 0.56, 1.3, r * 0.9), 18)
            .turned('y', lean)
            .moved(tip[0], tip[1] - r * 0.72, tip[2] + 0.6)
        )
    thumb = (
        f.chain([(-14, 0, 60), (-27, -4, 74), (-34, -6, 89)], [8, 6.8, 5.4])
        if p.pose == 'open'
        else f.chain([(-15, -2, 62), (-20, -14, 74), (-6, -20, 80)], [8, 7, 5.6])
    )
    hand = f.blend(3, palm, f.blend(1, *fingers), thumb)
    body = f.skin('Hand', p.hand, f.above(hand, 2), (-48, -34, 1), (40, 24, 150), 0.9)
    dish = lathe(
        'Dish',
        p.dish,
        [(0, 0), (42, 0), (50, 8), (54, 13), (53.2, 14.4), (51.4, 14), (46, 7.6), (40, 3), (0, 3)],
        96,
    )
    k = p.high / max(b.points[:, 2].max() for b in (body, *nails))
    out = [b.scaled(k) for b in (body, dish, *nails)]
    sparkle = []
    for i, (x, z, lean, long, r) in enumerate(spots):
        if i in bent or i == 3:
            continue
        one = [b.turned('y', lean) for b in ring_prop(0, 0, 0, (r + 1.1) * k, ('#7fb6d6', RED, '#6fbf9a')[i])]
        sparkle += moved(one, (x + np.sin(np.radians(lean)) * long * 0.34) * k, 0, (z + long * 0.34) * k)
    a = np.linspace(0, 2 * np.pi, 60, endpoint=False)
    sparkle += [
        ball(
            'Beads',
            (GOLD, '#fbf6ea')[i % 2],
            (16.8 * k * np.cos(t), 16.8 * k * np.sin(t), (30 + 2 * np.sin(t)) * k),
            2.5 * k,
            12,
        )
        for i, t in enumerate(np.linspace(0, 2 * np.pi, 22, endpoint=False))
    ]
    sparkle += [
        tube(
            'Bangle',
            GOLD,
            np.column_stack([17 * k * np.cos(a), 17 * k * np.sin(a), (21 + 3 * np.cos(a)) * k]),
            1.4 * k,
            12,
            closed=True,
        )
    ]
    return out, out + sparkle


@part(
    id='ring_sizer_belt',
    name='Ring sizer belt',
    cat='jewelry',
    sub='Rings, bracelets and necklaces',
    blurb='Send it with the order question "Which size?": wrap it around the finger, pull it snug and read the number between the arrows.',
    note='Print in TPU or thin PETG. Measure in the evening, when fingers are warm.',
    settings=[
        select('unit', 'Scale', 'us', {'us': 'US sizes', 'mm': 'Inner diameter in mm'}),
        number('high', 'Belt height', 9, 7, 14, 0.5, 'mm'),
        words('text', 'Your shop', 'MOON & PINE', 18),
        color('belt', 'Belt', TEAL),
        color('ink', 'Numbers', CREAM),
    ],
    look={'tilt': 14, 'turn': 8, 'wall': True},
    thin=0.06,
)
def ring_sizer_belt(p):
    h, t = p.high, 1.0
    # US ring size 0 has an inner circumference of 36.5 mm; each full size adds 2.55 mm.
    sizes = (
        [(36.5 + 2.55 * n, str(n)) for n in range(3, 16)]
        if p.unit == 'us'
        else [(np.pi * d, str(d)) for d in range(14, 25)]
    )
    start = 9.0
    end = start + sizes[-1][0] + 12
    belt = union(move(rect(end, h, 1.5), end / 2), stroke([(end - 2, 0), (end + 16, 0)], [h - 2, h * 0.4]))
    head = move(rect(15, h + 7, 3), 3.5)
    gate = move(rect(2.6, h + 0.8), 5)
    # The mark for each size is 3 mm further along the belt than the finger's circumference. The belt's
    # thickness and the distance from the gate to the arrow need this extra length.
    marks = [move(rect(0.7, h * 0.36), start + s + 3, h * 0.3) for s, _ in sizes]
    numbers = [
        move(text(n, h * 0.42, 'montserrat', fit=(4.6, h * 0.44), thick=0.1), start + s + 3, -h * 0.16)
        for s, n in sizes[::2]
    ]
    shop = move(text(p.text, h * 0.42, 'montserrat', fit=(34, h * 0.5), thick=0.1), start + 19, 0)
    arrow = [
        polygon([(7.2, s * (h / 2 + 3)), (9.8, s * (h / 2 + 3)), (8.5, s * (h / 2 + 0.8))]) for s in (-1, 1)
    ]
    one = cake(
        [
            (union(belt, head), 0, t, 'Belt', {}),
            (head, t, t + 0.8, 'Belt', {}),
            (gate, -1, 9, None),
            (union(*marks, *numbers, shop), t, t + 0.8, 'Numbers'),
            (union(*arrow), t + 0.8, t + 1.6, 'Numbers'),
        ],
        {'Belt': p.belt, 'Numbers': p.ink},
    )
    # For the picture: the belt wraps around the finger once. The rest points to the side, with the numbers to
    # the front.
    r = 9.2
    round_ = 2 * np.pi * r

    def curl(b):
        def bend(q):
            a = -np.pi / 2 + np.clip(q[:, 0], 0, round_) / r
            out = r + q[:, 2] + 1.6 * np.clip(q[:, 0] / round_, 0, 1)
            rest = np.clip(q[:, 0] - round_, 0, None)
            return np.column_stack([out * np.cos(a) + rest, out * np.sin(a), q[:, 1] + 24])

        return split(b, 1.4).mapped(bend)

    return on_plate(one), lambda: [curl(b) for b in one] + pointing()


@part(
    id='branch_jewelry_tree',
    name='Branch jewelry tree',
    cat='jewelry',
    sub='Stands and holders',
    blurb='A little tree whose branches hold necklaces and bracelets, with a leaf-shaped dish for rings around the trunk.',
    note='Branches rise steeply enough to print without supports.',
    settings=[
        number('high', 'Height', 200, 140, 240, 5, 'mm'),
        number('branches', 'Branches', 7, 4, 10),
        color('tree', 'Tree', BROWN),
        color('leaves', 'Leaves', MOSS),
        color('dish', 'Dish', CREAM),
    ],
    look={'tilt': 14, 'turn': 16},
)
def branch_jewelry_tree(p):
    h = p.high
    k = h / 200
    trunk = curve([(0, 0, 2), (-4, 1, h * 0.3), (3, -2, h * 0.6), (0, 0, h * 0.93)], 14)
    out = [tube('Tree', p.tree, trunk, [10 * k, 6.5 * k, 4.6 * k, 2.6 * k], 20, ends='flat')]
    out += [
        tube(
            'Tree',
            p.tree,
            curve(
                [
                    (0, 0, 14 * k),
                    (9 * np.cos(a) * k, 9 * np.sin(a) * k, 6 * k),
                    (20 * np.cos(a) * k, 20 * np.sin(a) * k, 2.6),
                ],
                6,
            ),
            [5 * k, 4 * k, 2],
            12,
        )
        for a in np.arange(5) * 1.257
    ]
    tips = []
    for i in range(p.branches):
        a = i * 2.4 + 0.3
        z0 = h * (0.36 + 0.5 * i / p.branches)
        at = trunk[np.abs(trunk[:, 2] - z0).argmin()]
        long = h * (0.36 - 0.2 * i / p.branches)
        d = np.array((np.cos(a), np.sin(a)))
        path = [
            at,
            (*(at[:2] + d * long * 0.45), z0 + long * 0.5),
            (*(at[:2] + d * long * 0.85), z0 + long * 0.86),
            (*(at[:2] + d * long), z0 + long * 1.16),
        ]
        line = curve(path, 8)
        out.append(tube('Tree', p.tree, line, [3.8 * k, 2.7 * k, 1.9 * k], 14))
        tips.append(line)
        for q, s in ((line[-1], 0), (line[-6], 1), (line[-9], -1)):
            leaf = ball('Leaves', p.leaves, (0, 0, 7.5 * k), (3.6 * k, 1.3, 8 * k), 16)
            out.append(leaf.turned('y', 26 + 16 * s).turned('z', np.degrees(a) + 70 * s).moved(*q))
    dish = [
        lathe(
            'Dish',
            p.dish,
            [
                (0, 0),
                (44 * k, 0),
                (51 * k, 7),
                (56 * k, 14),
                (55 * k, 15.6),
                (53 * k, 15),
                (48 * k, 8.4),
                (42 * k, 3),
                (0, 3),
            ],
            96,
            lambda a, r, z: r * (1 + 0.05 * np.cos(a * 5)),
        )
    ]
    out += dish
    hung = []
    for i, line in enumerate(tips[:4]):
        q = line[-8]
        long, tint = h * (0.3, 0.36, 0.24, 0.28)[i], (GOLD, '#fbf6ea', RED, TEAL)[i]
        for t in np.linspace(0, 2 * np.pi, 46):
            z = q[2] + 3 - long * (1 - np.cos(t)) / 2
            x = np.sin(t) * 8 * (0.6 + 0.4 * (1 - np.cos(t)) / 2)
            hung.append(
                ball('Chain', tint, (q[0] + x, q[1] - 3.6 * np.cos(t / 2), z), 1.7 if i % 2 else 1.2, 8)
            )
        hung.append(
            ball(
                'Pendant',
                (RED, TEAL, GOLD, MUSTARD)[i],
                (q[0], q[1] + 3.6, q[2] - long - 1),
                (4.4, 2, 5.4),
                16,
            )
        )
    return out, out + hung + ring_prop(30 * k, -28 * k, 7, 8) + ring_prop(-28 * k, -32 * k, 7, 8, RED, 40)


@part(
    id='pillow_watch_stand',
    name='Pillow watch stand',
    cat='jewelry',
    sub='Stands and holders',
    blurb='A soft-edged cushion at just the right tilt shows your watch like the store window does.',
    note='Glue the fork into the foot; the cushion plugs onto it, the strap passes between. A strip of felt is kind to leather.',
    settings=[
        number('wrist', 'Cushion around', 170, 140, 210, 5, 'mm', hint='As long as the closed strap.'),
        number('wide', 'Cushion width', 62, 45, 80, 1, 'mm'),
        number('high', 'Height', 92, 75, 140, 1, 'mm'),
        color('pillow', 'Cushion', CREAM),
        color('stand', 'Stand', WOOD),
    ],
    look={'tilt': 16, 'turn': 28},
    fits='Cushion, Stand',
)
def pillow_watch_stand(p):
    # The cushion is an oval with the same circumference as the watch's strap. For such an oval, that is about
    # 3.1 times the sum of its half axes.
    a = p.wrist / 2 / np.pi * 1.18
    b = p.wrist / np.pi - a
    w, h = p.wide, p.high
    oval = circle(a, squash=b / a)
    hollow = circle(a - 7, squash=(b - 7) / (a - 7))
    tilt = 38
    # Two prongs of the stand reach into the wall of the cushion from below, so that it can't roll. The strap
    # has room between them.
    low = lambda a, b: box(inter(spin(circle(a, squash=b / a), tilt), move(rect(10, 200), 6, -100)))[1]
    core = circle(a - 5, squash=(b - 5) / (a - 5))
    pocket = diff(spin(move(rect(10.8, 200), 6, -108), -tilt), core)
    pillow = cake(
        [
            (oval, 0, w, 'Cushion', {'top': 5, 'foot': 3}),
            (hollow, 3, w + 9, None),
            *[(pocket, z - 3.2, z + 3.2, None) for z in (8, w - 8)],
        ],
        {'Cushion': p.pillow},
    )
    foot = cake(
        [
            (rect(w + 22, a * 1.9, 16), 0, 7, 'Stand', {'top': 2.4, 'foot': 0.6}),
            (move(rect(30.4, 10.4), 0, 6), 3, 20, None),
        ],
        {'Stand': p.stand},
    )
    top = h - 18.4 + low(a - 5, b - 5)
    bar = h - 18 + low(a, b) - 8
    fork = union(
        move(rect(30, bar - 6), 0, bar / 2),
        polygon(
            [
                (-15, bar - 14),
                (15, bar - 14),
                (w / 2 - 5, bar - 5),
                (w / 2 - 5, bar),
                (5 - w / 2, bar),
                (5 - w / 2, bar - 5),
            ]
        ),
        *[move(rect(6, top - bar + 4), s * (w / 2 - 8), (top + bar - 4) / 2) for s in (-1, 1)],
    )
    post = cake([(soften(fork, 0, 2), 0, 10, 'Stand', {'top': 0.8, 'foot': 0.4})], {'Stand': p.stand})
    saddle = stand(post, 0, 11)
    watch = [
        lathe('Watch', GOLD, [(0, 0), (19, 0), (20.5, 2), (20.5, 7), (18, 9), (0, 9)], 64),
        lathe('Dial', NIGHT, [(0, 8), (17.4, 8), (17.4, 9.4), (0, 9.4)], 48),
        rod('Crown', GOLD, (20, 0, 4.5), (24, 0, 4.5), 2),
    ]
    marks = cake(
        [
            (
                union(
                    *[spin(move(rect(1.1, 3), 0, 14), 30 * i) for i in range(12)],
                    stroke([(0, 0), (-4, 7)], 1.4),
                    stroke([(0, 0), (8, 6)], 1),
                ),
                9.2,
                9.9,
                'Marks',
            )
        ],
        {'Marks': CREAM},
    )
    face = [q.moved(0, 0, b + 1.8) for q in watch + marks]
    strap = []
    t = np.linspace(0, 2 * np.pi, 100, endpoint=False)
    path = np.column_stack([0 * t, (a + 1.6) * np.cos(t), (b + 1.6) * np.sin(t)])
    strap.append(tube('Strap', BROWN, path, 1, closed=True, section=[q * (10, 1.4) for q in circle(1)]))
    lean = [q.turned('x', tilt).moved(0, 0, h - 18) for q in strap + face]
    up = [
        q.turned('x', 90).turned('z', 90).moved(-w / 2, 0, 0).turned('x', tilt).moved(0, 0, h - 18)
        for q in pillow
    ]
    return row([pillow, foot, post], 8), up + foot + saddle + lean


@part(
    id='sunglasses_organizer',
    name='Sunglasses organizer',
    cat='jewelry',
    sub='Stands and holders',
    blurb='A row of noses on a wavy ladder: each pair of glasses sits on its own, lenses free of scratches.',
    note='Glue the leg into the pocket behind.',
    settings=[
        number('count', 'Glasses', 4, 2, 5, hint='As many as the height has room for.'),
        number('high', 'Height', 220, 120, 245, 5, 'mm'),
        color('body', 'Stand', WOOD),
        color('nose', 'Noses', BLUSH),
    ],
    look={'tilt': 14, 'turn': 22},
)
def sunglasses_organizer(p):
    h = p.high
    # With less height per pair, the glasses would lie on each other's lenses.
    n = min(p.count, int((h - 30) // 43))
    step = (h - 30) / n
    lean = 16
    spine = soften(union(stroke([(0, 8), (0, h - 12)], [46, 34]), move(rect(70, 16, 6), 0, 8)), 0, 12)
    spine = inter(spine, move(rect(200, 2 * h), 0, h + 0.01))
    board = [(spine, 0, 6, 'Stand', {'top': 1.4, 'foot': 0.4})]
    noses = []
    for i in range(n):
        y = 26 + step * (i + 0.4)
        nose = blob([(0, 15, 1), (6, 4), (9.5, -8), (5, -13), (0, -12), (-5, -13), (-9.5, -8), (-6, 4)], 8)
        noses.append((move(nose, 0, y), 6, 12, 'Noses', {'lift': dome(13)}))
    # A pocket about two thirds up the back takes the end of the leg.
    up_ = h * 0.62
    board.append((move(rect(24.8, 9), 0, up_ - 4.2), -1, 3.4, None))
    panel = cake([*board, *noses], {'Stand': p.body, 'Noses': p.nose})
    leg = soften(union(move(rect(24, up_), 0, up_ / 2), move(rect(60, 14, 5), 0, 7)), 0, 8)
    leg = cake(
        [(inter(leg, move(rect(200, 2 * h), 0, h + 0.01)), 0, 6, 'Stand', {'top': 1})], {'Stand': p.body}
    )
    up = [b.turned('x', 90 - lean).moved(0, 0, 2) for b in panel]
    away = up_ * np.sin(np.radians(lean))
    up += [b.turned('x', 90 + lean).moved(0, 2 * away + 2.2, 2) for b in leg]
    glasses = []
    for i in range(n):
        y = 26 + step * (i + 0.4)
        tint, lens = (
            (INK, '#4a4a55'),
            (RED, '#7a3a36'),
            ('#c08a4e', '#6b4a2c'),
            (TEAL, '#2c5a5a'),
            (CREAM, '#8f8a7c'),
        )[i]
        eye = [rect(48, 38, 15), circle(22), wave(21, 6, 3), rect(50, 34, 17), ngon(6, 24)][i]
        frames = both(move(offset(eye, 3.4), 31, 0))
        body = cake(
            [
                (
                    union(
                        diff(frames, both(move(eye, 31, 0))), stroke(curve([(-12, 6), (0, 10), (12, 6)]), 5)
                    ),
                    0,
                    4,
                    'Frame',
                    {'top': 1},
                ),
                (both(move(eye, 31, 0)), 1, 2.4, 'Lens'),
            ],
            {'Frame': tint, 'Lens': lens},
        )
        body += [rod('Arm', tint, (s * 57, 8, 1), (s * 52, 4, -96 + 20), 2.4) for s in (-1, 1)]
        glasses += [
            b.turned('x', 90 - lean).moved(
                0, (y - 2) * np.sin(np.radians(lean)) - 19, (y - 2) * np.cos(np.radians(lean)) + 7
            )
            for b in body
        ]
    return panel + moved(leg, 76), up + glasses
