"""For makers who sell: jewelry displays, boxes' insides, tags and bows."""

import numpy as np
from kit import field as f
from kit.cake import cake, dome
from kit.colors import BLUSH, BROWN, CREAM, GREEN, INK, LILAC, MOSS, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.fits import screw_jar, screw_lid
from kit.household import ring_prop, side
from kit.outline import blob, circle, curve, ngon, polygon, rect, stroke, wave
from kit.outlines import drawing, shape
from kit.people import pointing
from kit.place import moved, on_plate, row, split, stand, stick, turned
from kit.solid import ball, block, lathe, rod, tube
from kit.text import around as round_text
from kit.text import text
from kit.work import both, diff, inter, mirror, move, offset, ring, soften, spin, union

from .registry import part
from .settings import color, number, select
from .settings import text as words

GOLD = '#d6b25e'


def card_with_earrings(x, y, z, art, tint, lean=0.0, size=(50, 62)):
    """An earring card hanging from its slot at the top, for pictures."""
    w, h = size
    card = cake([(diff(rect(w, h, 4), move(rect(14, 4, 2), 0, h / 2 - 6)), 0, 0.8, 'Card'), (both(move(shape(art, w * 0.4), w * 0.24, -h * 0.06)), 0.8, 3, 'Earring', {'top': 0.7})], {'Card': tint, 'Earring': '#fdf3dc'})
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
        number('high', 'Height', 190, 140, 245, 5, 'mm'),
        number('rungs', 'Rungs', 2, 2, 5),
        color('ladder', 'Ladder', WOOD),
    ],
    look={'tilt': 14, 'turn': 24},
)
def ladder_earring_card_rack(p):
    w, h, t = p.wide, p.high, 6.0
    legs = both(stroke([(w / 2 - 6, -h / 2 + 5), (w / 2 - 14, h / 2 - 5)], 11))
    ys = [h / 2 - 16 - (h - 44) / p.rungs * i for i in range(p.rungs)]
    bars = [move(rect(w - 20, 7), 0, y) for y in ys]
    front = soften(union(legs, *bars), 0, 3)
    # A lip on each rung keeps the cards from sliding off.
    pegs = [move(rect(5, 4, 1), x, y + 2) for y in ys for x in np.linspace(-w * 0.3, w * 0.3, max(2, int(w / 62)))]
    panel = cake([(front, 0, t, 'Ladder', {'top': 1, 'foot': 0.4}), (union(*pegs), t, t + 5, 'Ladder', {})], {'Ladder': p.ladder})
    back = union(both(stroke([(w * 0.26, -h / 2 + 5), (w * 0.2, h / 2 - 6)], 10)), move(rect(w * 0.44, 9), 0, h / 2 - 10), move(rect(w * 0.46, 7), 0, -h * 0.22))
    rear = cake([(soften(back, 0, 3), 0, t, 'Ladder', {'top': 1, 'foot': 0.4}), (both(move(rect(8, 12, 2), w * 0.12, h / 2 - 6)), t, t + 7, 'Ladder')], {'Ladder': p.ladder})
    lean = 12
    c = np.cos(np.radians(lean))
    up = [b.turned('x', 90 - lean).moved(0, -h / 2 * np.sin(np.radians(lean)), h / 2 * c) for b in panel]
    up += [b.turned('x', 90 + lean).moved(0, h / 2 * np.sin(np.radians(lean)) + 3, h / 2 * c) for b in rear]
    cards = []
    n = max(2, int(w / 62))
    arts = ['heart', 'star', 'flower', 'moon', 'leaf', 'cloud', 'cat', 'drop', 'daisy']
    tall = min(74, (h - 44) / p.rungs - 3)
    for i, y in enumerate(ys):
        for j, x in enumerate(np.linspace(-w * 0.3, w * 0.3, n)):
            z = (y + h / 2) * c + 3
            depth = -h / 2 * np.sin(np.radians(lean)) + y * np.sin(np.radians(lean)) - t - 4
            cards += card_with_earrings(x, depth, z + 4, arts[(i * n + j) % 9], (RED, TEAL, NIGHT, GREEN, MUSTARD, LILAC)[(i * 2 + j) % 6], -4, (min(66, w / n - 8), tall))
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
)
def hand_ring_holder(p):
    k = p.high / 150
    palm = f.blend(7, f.chain([(0, 0, 0), (0, 0, 30), (0, 0, 54)], [17, 13.5, 16]), f.egg((-1, 0, 72), (21, 10, 22)))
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
        fingers.append(f.chain([(x * 0.92, 0, z - 8), (x + np.sin(a) * long * 0.5, 0.6, z + np.cos(a) * long * 0.5), tip], [r * 1.2, r, r * 0.8]))
        nails.append(ball('Nails', p.nails, (0, 0, 0), (r * 0.56, 1.3, r * 0.9), 18).turned('y', lean).moved(tip[0], tip[1] - r * 0.72, tip[2] + 0.6))
    thumb = f.chain([(-14, 0, 60), (-27, -4, 74), (-34, -6, 89)], [8, 6.8, 5.4]) if p.pose == 'open' else f.chain([(-15, -2, 62), (-20, -14, 74), (-6, -20, 80)], [8, 7, 5.6])
    hand = f.blend(3, palm, f.blend(1, *fingers), thumb)
    body = f.skin('Hand', p.hand, f.above(hand, 2), (-48, -34, 1), (40, 24, 150), 0.9)
    dish = lathe('Dish', p.dish, [(0, 0), (42, 0), (50, 8), (54, 13), (53.2, 14.4), (51.4, 14), (46, 7.6), (40, 3), (0, 3)], 96)
    out = [b.scaled(k) for b in (body, dish, *nails)]
    sparkle = []
    for i, (x, z, lean, long, r) in enumerate(spots):
        if i in bent or i == 3:
            continue
        one = [b.turned('y', lean) for b in ring_prop(0, 0, 0, (r + 1.1) * k, ('#7fb6d6', RED, '#6fbf9a')[i])]
        sparkle += moved(one, (x + np.sin(np.radians(lean)) * long * 0.34) * k, 0, (z + long * 0.34) * k)
    a = np.linspace(0, 2 * np.pi, 60, endpoint=False)
    sparkle += [ball('Beads', (GOLD, '#fbf6ea')[i % 2], (16.8 * k * np.cos(t), 16.8 * k * np.sin(t), (30 + 2 * np.sin(t)) * k), 2.5 * k, 12) for i, t in enumerate(np.linspace(0, 2 * np.pi, 22, endpoint=False))]
    sparkle += [tube('Bangle', GOLD, np.column_stack([17 * k * np.cos(a), 17 * k * np.sin(a), (21 + 3 * np.cos(a)) * k]), 1.4 * k, 12, closed=True)]
    return out, out + sparkle


@part(
    id='ring_sizer_belt',
    name='Ring sizer belt',
    cat='jewelry',
    sub='Rings, bracelets and necklaces',
    blurb='Send it with the order question "Which size?": wrap it around the finger, pull it snug and read the number.',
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
    # US size 0 has an inner length of 36.5 mm, each size more adds 2.55 mm.
    sizes = [(36.5 + 2.55 * n, str(n)) for n in range(3, 16)] if p.unit == 'us' else [(np.pi * d, str(d)) for d in range(14, 25)]
    start = 9.0
    end = start + sizes[-1][0] + 12
    belt = union(move(rect(end, h, 1.5), end / 2), stroke([(end - 2, 0), (end + 16, 0)], [h - 2, h * 0.4]))
    head = move(rect(15, h + 7, 3), 3.5)
    gate = move(rect(2.6, h + 0.8), 5)
    marks = [move(rect(0.7, h * 0.36), start + s - 2, h * 0.3) for s, _ in sizes]
    numbers = [move(text(n, h * 0.42, 'montserrat', fit=(4.6, h * 0.44), thick=0.1), start + s - 2, -h * 0.16) for s, n in sizes[::2]]
    shop = move(text(p.text, h * 0.42, 'montserrat', fit=(34, h * 0.5), thick=0.1), start + 19, 0)
    arrow = move(polygon([(-2, 0), (1.6, 1.8), (1.6, -1.8)]), 8.7, 0)
    one = cake([(union(belt, head), 0, t, 'Belt', {}), (head, t, t + 0.8, 'Belt', {}), (gate, -1, 9, None), (union(*marks, *numbers, shop), t, t + 0.8, 'Numbers'), (arrow, t + 0.8, t + 1.6, 'Numbers')], {'Belt': p.belt, 'Numbers': p.ink})
    # Once around the finger; what is left over points to the side, numbers to the front.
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
    out += [tube('Tree', p.tree, curve([(0, 0, 14 * k), (9 * np.cos(a) * k, 9 * np.sin(a) * k, 6 * k), (20 * np.cos(a) * k, 20 * np.sin(a) * k, 2.6)], 6), [5 * k, 4 * k, 2], 12) for a in np.arange(5) * 1.257]
    tips = []
    for i in range(p.branches):
        a = i * 2.4 + 0.3
        z0 = h * (0.36 + 0.5 * i / p.branches)
        at = trunk[np.abs(trunk[:, 2] - z0).argmin()]
        long = h * (0.36 - 0.2 * i / p.branches)
        d = np.array((np.cos(a), np.sin(a)))
        path = [at, (*(at[:2] + d * long * 0.45), z0 + long * 0.5), (*(at[:2] + d * long * 0.85), z0 + long * 0.86), (*(at[:2] + d * long), z0 + long * 1.16)]
        line = curve(path, 8)
        out.append(tube('Tree', p.tree, line, [3.8 * k, 2.7 * k, 1.9 * k], 14))
        tips.append(line)
        for q, s in ((line[-1], 0), (line[-6], 1), (line[-9], -1)):
            leaf = ball('Leaves', p.leaves, (0, 0, 7.5 * k), (3.6 * k, 1.3, 8 * k), 16)
            out.append(leaf.turned('y', 26 + 16 * s).turned('z', np.degrees(a) + 70 * s).moved(*q))
    dish = [lathe('Dish', p.dish, [(0, 0), (44 * k, 0), (51 * k, 7), (56 * k, 14), (55 * k, 15.6), (53 * k, 15), (48 * k, 8.4), (42 * k, 3), (0, 3)], 96, lambda a, r, z: r * (1 + 0.05 * np.cos(a * 5)))]
    out += dish
    hung = []
    for i, line in enumerate(tips[:4]):
        q = line[-8]
        long, tint = h * (0.3, 0.36, 0.24, 0.28)[i], (GOLD, '#fbf6ea', RED, TEAL)[i]
        for t in np.linspace(0, 2 * np.pi, 46):
            z = q[2] + 3 - long * (1 - np.cos(t)) / 2
            x = np.sin(t) * 8 * (0.6 + 0.4 * (1 - np.cos(t)) / 2)
            hung.append(ball('Chain', tint, (q[0] + x, q[1] - 3.6 * np.cos(t / 2), z), 1.7 if i % 2 else 1.2, 8))
        hung.append(ball('Pendant', (RED, TEAL, GOLD, MUSTARD)[i], (q[0], q[1] + 3.6, q[2] - long - 1), (4.4, 2, 5.4), 16))
    return out, out + hung + ring_prop(30 * k, -28 * k, 7, 8) + ring_prop(-28 * k, -32 * k, 7, 8, RED, 40)


@part(
    id='pillow_watch_stand',
    name='Pillow watch stand',
    cat='jewelry',
    sub='Stands and holders',
    blurb='A soft-edged cushion at just the right tilt shows your watch like the store window does.',
    note='A strip of felt on the cushion is kind to leather straps.',
    settings=[
        number('wrist', 'Cushion around', 170, 140, 210, 5, 'mm', hint='As long as the closed strap.'),
        number('wide', 'Cushion width', 62, 45, 80, 1, 'mm'),
        number('high', 'Height', 92, 75, 140, 1, 'mm'),
        color('pillow', 'Cushion', CREAM),
        color('stand', 'Stand', WOOD),
    ],
    look={'tilt': 16, 'turn': 28},
)
def pillow_watch_stand(p):
    # An oval whose round is the strap's: about 3.1 times its longer half plus a bit.
    a = p.wrist / 2 / np.pi * 1.18
    b = p.wrist / np.pi - a
    w, h = p.wide, p.high
    oval = circle(a, squash=b / a)
    hollow = circle(a - 7, squash=(b - 7) / (a - 7))
    pillow = cake([(oval, 0, w, 'Cushion', {'top': 5, 'foot': 3}), (hollow, 3, w + 9, None)], {'Cushion': p.pillow})
    tilt = 38
    foot = cake([(rect(w + 22, a * 1.9, 16), 0, 7, 'Stand', {'top': 2.4, 'foot': 0.6}), (move(rect(30.4, 10.4), 0, 6), 3, 20, None)], {'Stand': p.stand})
    # The fork holds the cushion's core from below.
    top = h - 18 - b - 1.5
    fork = union(move(rect(30, top + 4), 0, (top + 4) / 2 + 3), polygon([(-15, top - 12), (15, top - 12), (w / 2 - 6, top + 8), (-w / 2 + 6, top + 8)]))
    post = cake([(soften(fork, 0, 6), 0, 10, 'Stand', {'top': 1.2, 'foot': 0.4})], {'Stand': p.stand})
    saddle = stand(post, 0, 11)
    watch = [lathe('Watch', GOLD, [(0, 0), (19, 0), (20.5, 2), (20.5, 7), (18, 9), (0, 9)], 64), lathe('Dial', NIGHT, [(0, 8), (17.4, 8), (17.4, 9.4), (0, 9.4)], 48), rod('Crown', GOLD, (20, 0, 4.5), (24, 0, 4.5), 2)]
    marks = cake([(union(*[spin(move(rect(1.1, 3), 0, 14), 30 * i) for i in range(12)], stroke([(0, 0), (-4, 7)], 1.4), stroke([(0, 0), (8, 6)], 1)), 9.2, 9.9, 'Marks')], {'Marks': CREAM})
    face = [q.moved(0, 0, b + 1.8) for q in watch + marks]
    strap = []
    t = np.linspace(0, 2 * np.pi, 100, endpoint=False)
    path = np.column_stack([0 * t, (a + 1.6) * np.cos(t), (b + 1.6) * np.sin(t)])
    strap.append(tube('Strap', BROWN, path, 1, closed=True, section=[q * (10, 1.4) for q in circle(1)]))
    lean = [q.turned('x', tilt).moved(0, 0, h - 18) for q in strap + face]
    up = [q.turned('x', 90).turned('z', 90).moved(-w / 2, 0, 0).turned('x', tilt).moved(0, 0, h - 18) for q in pillow]
    return row([pillow, foot, post], 8), up + foot + saddle + lean


@part(
    id='sunglasses_organizer',
    name='Sunglasses organizer',
    cat='jewelry',
    sub='Stands and holders',
    blurb='A row of noses on a wavy ladder: each pair of glasses sits on its own, lenses free of scratches.',
    settings=[
        number('count', 'Glasses', 4, 2, 6),
        number('high', 'Height', 220, 120, 245, 5, 'mm'),
        color('body', 'Stand', WOOD),
        color('nose', 'Noses', BLUSH),
    ],
    look={'tilt': 14, 'turn': 22},
)
def sunglasses_organizer(p):
    h, n = p.high, p.count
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
    panel = cake([*board, *noses], {'Stand': p.body, 'Noses': p.nose})
    leg = soften(union(stroke([(0, 6), (0, h * 0.62)], 24), move(rect(60, 14, 5), 0, 7)), 0, 8)
    leg = cake([(inter(leg, move(rect(200, 2 * h), 0, h + 0.01)), 0, 6, 'Stand', {'top': 1})], {'Stand': p.body})
    up = [b.turned('x', 90 - lean).moved(0, 0, 2) for b in panel]
    away = h * 0.62 * np.sin(np.radians(lean))
    up += [b.turned('x', 90 + lean).moved(0, 2 * away + 4, 2) for b in leg]
    glasses = []
    for i in range(n):
        y = 26 + step * (i + 0.4)
        tint, lens = ((INK, '#4a4a55'), (RED, '#7a3a36'), ('#c08a4e', '#6b4a2c'), (TEAL, '#2c5a5a'), (CREAM, '#8f8a7c'), (LILAC, '#6a5a88'))[i]
        eye = [rect(48, 38, 15), circle(22), wave(21, 6, 3), rect(50, 34, 17), ngon(6, 24), circle(21)][i]
        frames = both(move(offset(eye, 3.4), 31, 0))
        body = cake([(union(diff(frames, both(move(eye, 31, 0))), stroke(curve([(-12, 6), (0, 10), (12, 6)]), 5)), 0, 4, 'Frame', {'top': 1}), (both(move(eye, 31, 0)), 1, 2.4, 'Lens')], {'Frame': tint, 'Lens': lens})
        body += [rod('Arm', tint, (s * 57, 8, 1), (s * 52, 4, -96 + 20), 2.4) for s in (-1, 1)]
        glasses += [b.turned('x', 90 - lean).moved(0, (y - 2) * np.sin(np.radians(lean)) - 19, (y - 2) * np.cos(np.radians(lean)) + 7) for b in body]
    return panel + moved(leg, 76), up + glasses


@part(
    id='coin_capsule',
    name='Coin capsule',
    cat='packaging',
    sub='Boxes',
    blurb='A collector\'s frame for one coin or challenge medal: two rings press together, both faces stay visible.',
    settings=[
        number('coin', 'Coin width', 30.6, 16, 60, 0.1, 'mm', hint='Half dollar 30.6, quarter 24.3, silver dollar 40.6.'),
        number('thick', 'Coin thickness', 2.2, 1, 5, 0.1, 'mm'),
        words('text', 'Around the edge', 'FIRST COIN * 2025 *', 30),
        color('case', 'Capsule', NIGHT),
        color('ink', 'Letters', MUSTARD),
    ],
    look={'tilt': 44, 'turn': -14},
)
def coin_capsule(p):
    r = p.coin / 2 + 0.2
    R = r + 10
    t = p.thick
    # The coin lies in a seat; the lid's rim goes into a groove around it.
    low = cake([(circle(R), 0, 2 + t + 1, 'Capsule', {'foot': 0.8}), (circle(r), 2, 99, None), (circle(r - 1.4), -1, 99, None), (diff(circle(r + 5), circle(r + 2.6)), 2.4, 99, None)], {'Capsule': p.case})
    word = mirror(round_text(p.text, R - 7.6 + 2.4, 3.6, 'montserrat'))
    lid = cake([(circle(R), 0, 2, 'Capsule', {'foot': 0.8}), (diff(circle(r + 4.85), circle(r + 2.8)), 2, 2 + t + 0.4, 'Capsule'), (circle(r - 1.4), -1, 99, None), (inter(word, diff(circle(R - 1), circle(r - 0.4))), 0, 0.8, 'Letters')], {'Capsule': p.case, 'Letters': p.ink})
    coin = [lathe('Coin', '#c9ced4', [(0, 2), (r - 0.4, 2), (r - 0.3, 2.2), (r - 0.3, 2 + t), (r - 1.6, 2 + t), (r - 1.8, 1.7 + t), (0, 1.7 + t)], 80)]
    coin += cake([(shape('crown', r * 1.0), 1.6 + t, 2.2 + t, 'Relief', {}), (union(*[spin(move(circle(0.6), 0, r * 0.82), 15 * i) for i in range(24)]), 1.6 + t, 2.1 + t, 'Relief')], {'Relief': '#dfe3e8'})
    shut = [b.turned('y', 180).moved(0, 0, 5 + t) for b in lid]
    # A second one stands behind it, with gold inside.
    gold = [b.named('Gold', {'#c9ced4': '#d9aa3f', '#dfe3e8': '#f0cf74'}[b.color]) for b in coin]
    other = [b if b.color != p.case else b.named('Second', GREEN) for b in low + shut]
    leaning_ = moved(turned(turned(other + gold, 'x', 74), 'z', -10), R * 0.7, R * 1.25, R - 1)
    return row([low, lid], 6), low + coin + shut + leaning_


@part(
    id='cash_gift_tube',
    name='Cash gift tube',
    cat='packaging',
    sub='Boxes',
    blurb='Money makes a better gift in a little barrel: roll up the bills, screw on the lid, add your wish around the side.',
    settings=[
        words('text', 'Wish', 'Happy Birthday!', 24),
        number('long', 'Inner length', 72, 60, 170, 2, 'mm', hint='Dollar bills: 66 mm wide, 156 mm long.'),
        number('wide', 'Opening', 28, 20, 45, 1, 'mm'),
        color('tube', 'Tube', RED),
        color('lid', 'Lid', CREAM),
        color('ink', 'Wish color', CREAM),
    ],
    look={'tilt': 18, 'turn': 10},
)
def cash_gift_tube(p):
    r = p.wide / 2
    high = p.long + 14
    jar = screw_jar('Tube', p.tube, r, high)
    R = r + 2 + 1.5 + 0.35 + 2.4
    word = text(p.text, 13, 'pacifico', fit=(p.long * 0.94, R * 1.5), thick=0.2)
    # Read along the tube, as on a firecracker.
    label = stick(cake([(spin(word, 90), 0, 1.4, 'Wish')], {'Wish': p.ink}), R, p.long * 0.55, -90)
    bands = [lathe('Wish', p.ink, [(R - 1, z), (R + 0.7, z + 1.6), (R + 0.7, z + 2.6), (R - 1, z + 4.2)], 96) for z in (1.2,)]
    lid = [screw_lid('Lid', p.lid, r)]
    jar_ = [jar, *label, *bands]
    t = np.linspace(0, 2 * np.pi * 3.2, 90)
    q = r - 2.4 - 0.5 * (3.2 - t / 2 / np.pi)
    bill = cake([(stroke(np.column_stack([q * np.cos(t), q * np.sin(t)]), 0.7), 0, 66, 'Money')], {'Money': '#9dbb8f'})
    lying = [b.turned('x', 90).turned('z', 64) for b in lid]
    low = min(b.points[:, 2].min() for b in lying)
    return row([jar_, lid], 8), jar_ + moved(bill, 0, 0, high - 44) + moved(lying, R * 2.2, -R * 1.2, -low)


@part(
    id='cavity_insert_tray',
    name='Cavity insert tray',
    cat='packaging',
    sub='Inserts and finishing',
    blurb='An insert for your gift box with a snug place for each thing: a jar, a candle, a bar of soap. Nothing rattles on the way.',
    settings=[
        number('wide', 'Box inside, width', 180, 90, 245, 1, 'mm'),
        number('deep', 'Box inside, depth', 120, 70, 245, 1, 'mm'),
        number('high', 'Height', 26, 12, 60, 1, 'mm'),
        number('jar', 'Round cavity', 62, 25, 95, 1, 'mm'),
        number('bar', 'Square cavity', 58, 25, 100, 1, 'mm'),
        color('tray', 'Tray', CREAM),
    ],
    look={'tilt': 44, 'turn': 18},
)
def cavity_insert_tray(p):
    w, d, h = p.wide - 0.6, p.deep - 0.6, p.high
    r = min(p.jar / 2, (w - 14) / 4, d / 2 - 5)
    bar = min(p.bar, w - 2 * r - 15)
    bar_d = min(p.bar * 0.62, d * 0.5 - 8)
    x1, x2 = -w / 2 + r + 5, w / 2 - bar / 2 - 5
    hold = [move(circle(r), x1, 0), move(rect(bar, bar_d, 6), x2, d / 2 - bar_d / 2 - 6), move(circle(min(bar, d - bar_d - 18) / 2 - 0.5, squash=1), x2, -d / 2 + min(bar, d - bar_d - 18) / 2 + 5)]
    # Room for a finger beside each.
    grips = [move(circle(9), x1, r - 1), move(circle(9), x1, -r + 1), move(circle(7), x2 - bar / 2 + 1, d / 2 - bar_d / 2 - 6)]
    rooms = soften(union(*hold, *grips), 0, 2)
    rooms = inter(rooms, offset(rect(w, d), -2.4))
    body = [(rect(w, d, 3), 0, h, 'Tray', {'top': 1}), (rooms, 2, h + 9, None)]
    out = cake(body, {'Tray': p.tray})
    cardboard = cake([(diff(rect(w + 8, d + 8, 3), rect(w + 1, d + 1)), 0, h + 16, 'Gift box')], {'Gift box': '#b98d5e'})
    jar = [lathe('Candle', BLUSH, [(0, 2), (r - 1, 2), (r - 1, h + 26), (r - 4, h + 26), (r - 4, h + 18), (0, h + 18)], 64).moved(x1), lathe('Wick', INK, [(0, h + 17), (1, h + 17), (1, h + 27), (0, h + 27)], 12).moved(x1)]
    jar += moved(stick(cake([(rect(r * 1.1, 20, 3), 0, 1, 'Label'), (shape('leaf', 99, 14), 1, 1.6, 'Leaf')], {'Label': '#fdfaf3', 'Leaf': GREEN}), r - 1, h + 13, -90), x1)
    soap = cake([(move(rect(bar - 2, bar_d - 2, 7), x2, d / 2 - bar_d / 2 - 6), 2, h + 10, 'Soap', {'top': 4}), (move(shape('flower', bar_d * 0.6), x2, d / 2 - bar_d / 2 - 6), h + 9.6, h + 11, 'Flower')], {'Soap': MOSS, 'Flower': CREAM})
    q = min(bar, d - bar_d - 18) / 2 - 1.5
    tin = [lathe('Tin', TEAL, [(0, 2), (q, 2), (q, h + 4), (q - 1, h + 6), (0, h + 6)], 48).moved(x2, -d / 2 + q + 6.5), *moved(cake([(shape('star', q), h + 6, h + 6.8, 'Star')], {'Star': MUSTARD}), x2, -d / 2 + q + 6.5)]
    return out, out + cardboard + jar + soap + tin


@part(
    id='box_corner_guards',
    name='Box corner guards',
    cat='packaging',
    sub='Inserts and finishing',
    blurb='Eight soft corners for framed pictures and boxes that travel by mail. Use them again and again.',
    note='TPU or 10 % infill makes them springy.',
    settings=[
        number('reach', 'Corner length', 42, 25, 70, 1, 'mm'),
        number('wall', 'Wall', 4, 2, 8, 0.5, 'mm'),
        number('count', 'Pieces', 4, 1, 8),
        color('guard', 'Guards', RED),
    ],
    look={'tilt': 24, 'turn': 30},
)
def box_corner_guards(p):
    a, t = p.reach, p.wall
    # Three triangles that meet in a corner, the floor open like honeycomb to save plastic.
    floor = soften(polygon([(0, 0), (a + t, 0), (0, a + t)]), 2, 0)
    walls = diff(floor, move(rect(2 * a, 2 * a), t + a, t + a))
    cells = union(*[move(ngon(6, 3.3), t + 7 + i * 7.4 + (j % 2) * 3.7, t + 7 + j * 6.4) for i in range(10) for j in range(10)])
    cells = inter(cells, offset(polygon([(t, t), (a, t), (t, a)]), -2.6))
    slope = lambda x, y, d: (a - 10) * np.clip(1 - np.maximum(x, y) / a, 0, 1)
    one = cake([(floor, 0, t, 'Guard', {'foot': 1}), (cells, -1, t + 1, None), (walls, t, t + 8, 'Guard', {'lift': slope, 'grid': 2.5})], {'Guard': p.guard})
    n = min(p.count, 4)
    flat = [b for i in range(p.count) for b in moved(one, (i % n) * (a * 0.56 + t + 8) * 1.7 if n < 4 else (i % 2) * (a + t + 8), (i // 2) * (a + t + 8) if n == 4 else 0)]
    w, d, h = 3.4 * a, 2.5 * a, 2 * a
    carton = [block('Carton', '#c69a68', w, d, h, 0.5, (0, 0, t)), block('Tape', '#e3cba4', w + 0.4, 24, h + 0.3, 0, (0, 0, t))]
    low = []
    for sx, sy in ((1, 1), (-1, 1), (1, -1), (-1, -1)):
        for up in (0, 1):
            for b in moved(one, -t, -t, -t):
                q = b.points * (sx, sy, -1 if up else 1) + (-sx * w / 2, -sy * d / 2, h + t if up else t)
                faces = b.faces if sx * sy * (-1 if up else 1) > 0 else b.faces[:, ::-1]
                low.append(type(b)(b.name, b.color, q, faces))
    return flat, carton + low


@part(
    id='bottle_neck_tag',
    name='Bottle neck tag',
    cat='packaging',
    sub='Inserts and finishing',
    blurb='Slips over the neck of a wine or syrup bottle: a gift tag that gets kept.',
    settings=[
        words('text', 'Words', 'with love', 18),
        words('line', 'Second line', 'from our kitchen', 24),
        number('neck', 'Neck width', 31, 22, 45, 1, 'mm'),
        select('icon', 'Picture', 'heart', {'heart': 'Heart', 'wine_glass': 'Wine glass', 'tree': 'Christmas tree', 'flower': 'Flower'}),
        color('tag', 'Tag', CREAM),
        color('ink', 'Words', GREEN),
        color('accent', 'Picture color', RED),
    ],
    look={'tilt': 14, 'turn': -14},
)
def bottle_neck_tag(p):
    r = p.neck / 2 + 0.4
    w = max(46, 2 * r + 14)
    plate = soften(union(rect(w, 74, 10), move(circle(r + 7), 0, 38)), 0, 8)
    hole = move(circle(r), 0, 38)
    # Small cuts let the edge spring over the neck's ring.
    cuts = union(*[spin(move(rect(1, 5), 0, r + 1.6), a) for a in range(30, 390, 60)])
    art = move(shape(p.icon, 14), 0, 38 - r - 11)
    word = move(text(p.text, 9, 'pacifico', fit=(w - 8, 12), thick=0.15), 0, -11 + min(0, 20 - r))
    line = move(text(p.line, 3.8, 'montserrat', fit=(w - 10, 5)), 0, -22 + min(0, 20 - r))
    rim = ring(offset(plate, -1.4), 0.9)
    out = cake([(plate, 0, 1.8, 'Tag', {'top': 0.4}), (inter(rim, offset(plate, -1)), 1.8, 2.4, 'Words'), (inter(union(word, line), offset(plate, -2.6)), 1.8, 2.6, 'Words'), (art, 1.8, 3, 'Picture', {'top': 0.4}), (union(hole, move(cuts, 0, 38)), -1, 9, None)], {'Tag': p.tag, 'Words': p.ink, 'Picture': p.accent})
    wine = [lathe('Bottle', '#2f5a3c', [(0, -112), (37, -112), (38, -110), (38, -66), *curve([(36, -56), (20, -32), (r - 1.6, -14), (r - 1.6, 26)], 8).tolist(), (r + 0.6, 27), (r + 0.6, 34), (r - 1.6, 35), (r - 1.6, 40), (0, 40)], 72), lathe('Foil', GOLD, [(r - 1.4, 4), (r - 1, 4), (r - 0.6, 26), (r + 1, 27), (r + 1, 34), (r - 1, 40.4), (0, 40.6), (0, 39), (r - 1.6, 39)], 56)]
    hung = [b.turned('x', 62) for b in moved(out, 0, -38)]
    return out, wine + moved(hung, 0, -3, 4)


@part(
    id='ribbon_dispenser',
    name='Ribbon dispenser',
    cat='packaging',
    sub='Inserts and finishing',
    blurb='Your gift ribbons in one row, each through its own slot: pull, cut, done. No more rolling away.',
    settings=[
        number('spool', 'Spool width', 70, 45, 110, 1, 'mm', hint='Across the biggest roll.'),
        number('long', 'Room for spools', 150, 80, 220, 5, 'mm'),
        number('slots', 'Ribbon slots', 5, 2, 9),
        color('box', 'Dispenser', TEAL),
        color('bar', 'Bar and front', CREAM),
    ],
    look={'tilt': 24, 'turn': 28},
)
def ribbon_dispenser(p):
    r, l = p.spool / 2 + 4, p.long
    cheek = soften(union(move(rect(2 * r, r + 3), 0, (r + 3) / 2), move(circle(r * 0.86), 0, r + 3)), 1, 8)
    cheek = inter(cheek, move(rect(900, 900), 0, 450))
    dip = stroke([(0, r + 4), (0, 3 * r)], 10.8)
    out = [b for s in (-1, 1) for b in side('Dispenser', p.box, diff(cheek, dip), 4, s * (l / 2 + 2.6))]
    out += cake([(rect(l + 9, 2 * r, 2), 0, 3, 'Dispenser', {'foot': 0.5}), (move(rect(l + 2, 3), 0, r - 1.5), 3, r * 0.9, 'Dispenser')], {'Dispenser': p.box})
    a = l / p.slots
    holes = [move(rect(a - 7, 3, 1.2), (i - (p.slots - 1) / 2) * a, r * 0.6) for i in range(p.slots)]
    front = diff(move(rect(l + 9.2, r * 0.94, 4), 0, r * 0.47), *holes)
    bow, lines = drawing('ribbon_bow', r * 0.62)
    out += stand(cake([(front, 0, 3, 'Front', {'top': 0.8}), (move(bow, 0, r * 0.27), 3, 4, 'Dispenser'), (move(lines, 0, r * 0.27) if lines else [], 3.6, 9, None)], {'Front': p.bar, 'Dispenser': p.box}), 0, -r + 1)
    bar = [rod('Front', p.bar, (-l / 2 - 5, 0, 0), (l / 2 + 5, 0, 0), 5, None, 32)]
    spools = []
    tints = (RED, MUSTARD, GREEN, BLUSH, NIGHT, LILAC, '#d9b04f', TEAL, CREAM)
    for i in range(p.slots):
        x = (i - (p.slots - 1) / 2) * a
        w, R = a - 6, p.spool / 2 - (i % 3) * 3
        spools += [b.turned('y', 90).moved(x - w / 2, 0, r + 4) for b in [lathe('Ribbon', tints[i], [(8, 1), (R - 2, 1), (R - 2, w - 1), (8, w - 1)], 56), lathe('Reel', '#fbf8ef', [(6, 0), (R, 0), (R, 1), (6, 1)], 56), lathe('Reel', '#fbf8ef', [(6, w - 1), (R, w - 1), (R, w), (6, w)], 56)]]
        tail = curve([(-r + 4, r * 0.6), (-r - 8, r * 0.6 - 2), (-r - 12, r * 0.3), (-r - 14 - (i % 2) * 8, 4)], 8)
        spools += side('Ribbon', tints[i], stroke(tail, 0.8), w - 3, x)
    return out + moved(bar, 0, r + 10, 5), out + moved(bar, 0, 0, r + 4) + spools


@part(
    id='gift_bow',
    name='Gift bow',
    cat='packaging',
    sub='Inserts and finishing',
    blurb='A full, round bow that never gets squashed and comes back every Christmas. Ribbon slips through below.',
    note='Print in silk PLA for the shine of satin. Print with tree supports.',
    settings=[
        number('wide', 'Width', 100, 60, 160, 5, 'mm'),
        number('loops', 'Loops in a ring', 8, 5, 11),
        color('bow', 'Bow', RED),
        color('inner', 'Inner loops', RED),
    ],
    look={'tilt': 32, 'turn': 16},
)
def gift_bow(p):
    R = p.wide / 2
    out = cake([(circle(R * 0.42), 0, 2.6, 'Bow', {'foot': 0.4}), (both(move(rect(3, R * 0.4, 1), R * 0.2)), -1, 9, None)], {'Bow': p.bow})

    def loop(long, lift, wide, name, tint, sharp=0.26):
        """A drop-shaped band seen from the side, leaning upwards; its lower half stays under 45 degrees."""
        t = np.linspace(0, 1, 40)
        x = long * np.sin(np.pi * t) ** 0.8
        z = long * sharp * np.sin(2 * np.pi * t) * -1
        a = np.radians(lift)
        line = np.column_stack([x * np.cos(a) - z * np.sin(a), x * np.sin(a) + z * np.cos(a)])
        line = line[line[:, 1] > -0.4 * long]
        return side(name, tint, stroke(line, 1.9), wide)

    w = min(2 * np.pi * R * 0.62 / p.loops, R * 0.4)
    place = lambda one, z, n, turn: [b.turned('z', turn + 360 * i / n).moved(0, 0, z) for i in range(n) for b in one]
    outer = place(loop(R, 17, w, 'Bow', p.bow, 0.27), 1.6, p.loops, 0)
    middle = place(loop(R * 0.84, 42, w * 0.9, 'Inner', p.inner, 0.25), 2, p.loops - 1, 14)
    top = place(loop(R * 0.68, 66, w * 0.72, 'Bow', p.bow, 0.24), 2.4, max(4, p.loops - 3), 30)
    body = outer + middle + top
    low = min(b.points[:, 2].min() for b in body)
    out += moved(body, 0, 0, max(0, -low))
    out += [lathe('Bow', p.bow, [(0, 0), (R * 0.16, 0), (R * 0.16, R * 0.3), (0, R * 0.4)], 32)]
    s = R * 1.5
    gift = [block('Gift', CREAM, 2 * s, 2 * s, s * 0.9, 2, (0, 0, -s * 0.9)), block('Ribbon', p.bow, w * 1.1, 2 * s + 1, s * 0.9 + 0.6, 0, (0, 0, -s * 0.9)), block('Ribbon', p.bow, 2 * s + 1, w * 1.1, s * 0.9 + 0.6, 0, (0, 0, -s * 0.9))]
    return out, out + gift


@part(
    id='product_hang_tag',
    name='Product hang tag',
    cat='packaging',
    sub='Inserts and finishing',
    blurb='A tag with your shop name for everything you make by hand. Sturdy enough to become a keychain.',
    settings=[
        words('name', 'Shop name', 'Fern & Co.', 20),
        words('line', 'Second line', 'MADE BY HAND', 24),
        select('icon', 'Picture', 'leaf', {'leaf': 'Leaf', 'heart': 'Heart', 'scissors': 'Scissors', 'bee': 'Bee', 'cat': 'Cat'}),
        number('high', 'Height', 72, 50, 110, 2, 'mm'),
        number('count', 'Tags', 2, 1, 6),
        color('tag', 'Tag', GREEN),
        color('ink', 'Words', CREAM),
    ],
    look={'tilt': 62, 'turn': -12},
)
def product_hang_tag(p):
    h = p.high
    w = h * 0.62
    plate = soften(polygon([(-w / 2, -h / 2), (w / 2, -h / 2), (w / 2, h / 2 - w * 0.3), (w * 0.2, h / 2), (-w * 0.2, h / 2), (-w / 2, h / 2 - w * 0.3)]), 2.4, 0)
    hole = move(circle(h * 0.045), 0, h / 2 - h * 0.09)
    art, lines = drawing(p.icon, w * 0.46, h * 0.3)
    art = move(diff(art, lines) if lines else art, 0, h * 0.12)
    name = move(text(p.name, h * 0.13, 'pacifico', fit=(w * 0.84, h * 0.16), thick=0.15), 0, -h * 0.17)
    line = move(text(p.line, h * 0.055, 'montserrat', fit=(w * 0.8, h * 0.06), spacing=0.2), 0, -h * 0.33)
    one = cake([(plate, 0, 2.2, 'Tag', {'top': 0.5}), (union(art, name, line, ring(offset(plate, -1.8), 0.9), diff(offset(hole, 2), hole)), 2.2, 3, 'Words'), (hole, -1, 9, None)], {'Tag': p.tag, 'Words': p.ink})
    n = min(p.count, 3)
    flat = [b for i in range(p.count) for b in moved(one, (i % n) * (w + 5), -(i // n) * (h + 5))]
    cord = [tube('Cord', '#c9a06a', curve([(-3, h * 0.41, 3), (0, h * 0.46, 3.4), (8, h * 0.66, 1.4), (-4, h * 0.82, 1.2), (-14, h * 0.68, 1.2), (-5, h * 0.5, 2.4), (0, h * 0.41, 1)], 10), 0.9, 10)]
    other = cake([(plate, 0, 2.2, 'Tag', {'top': 0.5}), (union(move(shape('heart', w * 0.5), 0, h * 0.08), move(text('$ 12', h * 0.14, 'roboto-slab'), 0, -h * 0.22), ring(offset(plate, -1.8), 0.9)), 2.2, 3, 'Words'), (hole, -1, 9, None)], {'Tag': p.ink, 'Words': RED})
    return flat, turned(one + cord, 'z', 8) + moved(turned(other + cord, 'z', -12), w * 1.16, -h * 0.08)
