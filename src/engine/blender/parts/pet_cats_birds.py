"""Things for cats, small animals and birds."""

import numpy as np
from kit import gear, household, props
from kit.cake import cake
from kit.colors import BLUSH, CREAM, GREEN, GREY, INK, MUSTARD, RED, TEAL, WOOD
from kit.flexi import flexi, joints
from kit.outline import blob, circle, curve, polygon, rect, stroke
from kit.outlines import shape
from kit.pets import bird, cat
from kit.place import moved, stand, turned
from kit.solid import ball, block, lathe, rod, tube
from kit.work import both, box, diff, inter, move, offset, soften, spin, union

from .registry import part
from .settings import check, color, number


@part(
    id='cat_lattice_ball',
    name='Lattice ball with bell',
    cat='petgear',
    sub='Cats and small pets',
    blurb='Light enough for a paw, loud enough for the whole apartment: a cat toy with a second ball that rattles inside.',
    note='Print in PETG with a brim. Throw it away when a bar has broken.',
    settings=[
        number('wide', 'Width', 55, 40, 90, 1, 'mm'),
        number('bar', 'Bar thickness', 3, 2.4, 5, 0.2, 'mm'),
        check('inner', 'Ball inside', True),
        color('ball', 'Ball', TEAL),
        color('bell', 'Inner ball', MUSTARD),
    ],
    look={'tilt': 22, 'turn': 20},
    moves=lambda p: 2 if p.inner else 1,
)
def cat_lattice_ball(p):
    r, b = p.wide / 2 - p.bar / 2, p.bar / 2
    g = (1 + 5**0.5) / 2
    corners = np.array(
        [q for a in (-1, 1) for c in (-g, g) for q in ((0, a, c), (a, c, 0), (c, 0, a))], float
    )
    pairs = [
        (i, j) for i in range(12) for j in range(i) if abs(np.linalg.norm(corners[i] - corners[j]) - 2) < 1e-6
    ]
    # A net like on a soccer ball: each edge of an icosahedron is cut in thirds.
    bars = []
    third = lambda i, j: corners[i] * 2 / 3 + corners[j] / 3
    bars += [(third(i, j), third(j, i)) for i, j in pairs]
    for i in range(12):
        near = [j for j in range(12) if abs(np.linalg.norm(corners[i] - corners[j]) - 2) < 1e-6]
        bars += [
            (third(i, j), third(i, k))
            for j in near
            for k in near
            if j < k and abs(np.linalg.norm(corners[j] - corners[k]) - 2) < 1e-6
        ]
    points = np.unique(np.round([q for s in bars for q in s], 6), axis=0)
    # Turn the ball so that it stands on one of its hexagons.
    down = np.array((1, 1, 1.0)) / 3**0.5
    x = np.cross(down, (0, 0, 1))
    x /= np.linalg.norm(x)
    turn = np.stack([x, np.cross(-down, x), -down])
    place = lambda q: turn @ (np.asarray(q) / np.linalg.norm(q)) * r
    low = min(place(q)[2] for q in points)
    up = np.array((0, 0, -low + b * 0.7))
    out = []
    for s, e in bars:
        s, e = place(s), place(e)
        t = np.linspace(0, 1, 7)[:, None]
        path = s + (e - s) * t
        out.append(tube('Ball', p.ball, path / np.linalg.norm(path, axis=1)[:, None] * r + up, b, 10))
    out += [ball('Ball', p.ball, place(q) + up, b * 1.25, 12) for q in points]
    foot = min(np.hypot(*place(q)[:2]) for q in points if place(q)[2] < low + 0.01)
    down = min(body.points[:, 2].min() for body in out)
    out = moved(out, 0, 0, -down)
    out += cake(
        [(diff(circle(foot + b), circle(foot - b)), 0, p.bar, 'Ball', {'top': 0.8})], {'Ball': p.ball}
    )
    if p.inner:
        # The neck of the inner ball stands on the print bed, in the middle of a hexagon. Above the bars of
        # the outer ball, the inner one is too wide to come out.
        s, neck = r * 0.5, foot * np.cos(np.pi / 6) - b - 0.5
        rise = max(p.bar * 0.71 + 0.2, p.bar + neck + 0.7 - foot + b)
        middle = rise - neck + s * 2**0.5
        inside = lathe(
            'Inner ball',
            p.bell,
            [
                (0, 0),
                (neck, 0),
                (neck, rise),
                *[(s * np.cos(a), middle + s * np.sin(a)) for a in np.linspace(-np.pi / 4, 1.5, 24)],
                (0, middle + s),
            ],
            48,
        )
        out.append(inside)
    return out


@part(
    id='cat_scratch_frame',
    name='Cat scratch frame',
    cat='petgear',
    sub='Cats and small pets',
    blurb='Filled with strips from your shipping boxes it saves the sofa. The ears tell whose it is.',
    note='Cut corrugated cardboard into strips and press them in upright, tightly. Put felt underneath.',
    settings=[
        number('long', 'Length', 230, 160, 240, 5, 'mm'),
        number('wide', 'Width', 130, 90, 200, 5, 'mm'),
        number('high', 'Height', 35, 20, 60, 5, 'mm'),
        color('frame', 'Frame', TEAL),
        color('ears', 'Ears and paws', BLUSH),
    ],
    look={'tilt': 38, 'turn': 30},
)
def cat_scratch_frame(p):
    l, w = p.long - 26, p.wide
    x = -13
    core = move(rect(l, w, 16), x)
    ear = soften(polygon([(0, w * 0.1), (0, w * 0.46), (29, w * 0.4)]), 2, 0)
    right = x + l / 2 - 4
    ears = union(move(ear, right), move([q[::-1] * (1, -1) for q in ear], right))
    inner = offset(core, -4)
    inlay = soften(offset(ears, -4), 1, 0)
    inlay = diff(inlay, offset(core, 2))
    frame = cake(
        [
            (soften(union(core, ears), 0, 3), 0, p.high, 'Frame', {'top': 1.6, 'foot': 0.6}),
            (inner, 2.4, 999, None),
            (inlay, p.high - 0.6, p.high + 0.8, 'Ears', {'top': 0.4}),
        ],
        {'Frame': p.frame, 'Ears': p.ears},
    )
    names = stand(
        cake(
            [
                (
                    union(
                        *[
                            move(spin(shape('paw', p.high * 0.56), 14 * (-1) ** i), (i - 1.5) * l * 0.2, 0)
                            for i in range(4)
                        ]
                    ),
                    0,
                    1.4,
                    'Ears',
                    {'top': 0.4},
                )
            ],
            {'Ears': p.ears},
        ),
        x,
        -w / 2 + 0.3,
        p.high * 0.5,
    )
    strips = []
    ys = np.arange(-w / 2 + 8, w / 2 - 9, 5.2)
    for y in ys:
        t = np.linspace(x - l / 2 + 9, x + l / 2 - 9, 60)
        wave_ = np.column_stack([t, y + 1.2 * (-1.0) ** np.arange(len(t))])
        strips += [
            *move(rect(l - 18, 0.9), x, y + 2.6),
            *polygon([*(wave_ - (0, 0.45)), *(wave_ + (0, 0.45))[::-1]]),
        ]
    card = cake(
        [(inner, 3, p.high - 7, 'Dark'), (strips, p.high - 7, p.high - 3, 'Cardboard')],
        {'Cardboard': '#c99b66', 'Dark': '#7d5a36'},
    )
    return (
        frame + names,
        lambda: (
            frame + names + card + moved(turned(cat(w * 1.05, GREY), 'z', 16), x - l * 0.16, 6, p.high - 4)
        ),
    )


@part(
    id='litter_scoop_holder',
    name='Litter scoop holder',
    cat='petgear',
    sub='Cats and small pets',
    blurb='A patient cat that holds the scoop, catches what falls off it and never comments.',
    settings=[
        number('scoop', 'Scoop width', 110, 70, 140, 5, 'mm'),
        number('deep', 'Scoop depth', 45, 25, 70, 5, 'mm'),
        number('high', 'Height', 90, 60, 140, 5, 'mm'),
        color('cat', 'Cat', GREY),
        color('face', 'Face', CREAM),
    ],
    look={'tilt': 16, 'turn': 22},
)
def litter_scoop_holder(p):
    w, d, h = p.scoop + 12, p.deep + 12, p.high
    outer = rect(w, d, min(20, d / 2 - 1))
    box_ = cake(
        [(outer, 0, h, 'Cat', {'top': 1.2, 'foot': 1}), (offset(outer, -2.6), 2.6, h + 9, None)],
        {'Cat': p.cat},
    )
    s = min(w, 1.5 * h) / 120
    big = lambda r: [q * s for q in r]
    ear = both(soften(polygon([(18, -8), (50, -8), (46, 26)]), 2, 0))
    inner = both(soften(polygon([(27, -2), (44, -2), (42.6, 17)]), 1.4, 0))
    ears = cake(
        [(big(ear), 0, 3, 'Cat', {'top': 0.6}), (big(inner), 3, 3.8, 'Nose')], {'Cat': p.cat, 'Nose': BLUSH}
    )
    face = [
        (both(move(circle(6.4, squash=1.15), 22, 12)), 1.1, 'Eyes'),
        (both(move(circle(13, squash=0.8), 10, -9)), 0.9, 'Face'),
        (soften(polygon([(-5, 0), (5, 0), (0, -6)]), 1, 0), 1.5, 'Nose'),
        (both(stroke(curve([(0, -5), (3, -11), (10, -10)]), 1.8)), 1.5, 'Eyes'),
        (
            both(union(*[stroke([(28, -8 + 3 * i), (45, -9 + 7 * i)], [2.2, 1.4]) for i in (-1, 0, 1)])),
            0.9,
            'Face',
        ),
        (union(move(circle(2), -20, 15), move(circle(2), 24, 15)), 1.5, 'Face'),
    ]
    face = cake([(big(r), 0, t, n) for r, t, n in face], {'Eyes': INK, 'Face': p.face, 'Nose': BLUSH})
    front = -d / 2 + 0.3
    out = box_ + stand(ears, 0, -d / 2 + 3.2, h) + stand(face, 0, front, h * 0.5)
    blade = soften(rect(p.scoop - 8, 100, 12), 2, 0)
    slots = union(
        *[move(rect(5, 62, 2.5), x, -8) for x in np.arange(-p.scoop / 2 + 18, p.scoop / 2 - 13, 12)]
    )
    scoop = cake(
        [
            (diff(blade, slots), 0, 3, 'Scoop'),
            (diff(blade, offset(blade, -3), move(rect(300, 30), 0, -50)), 0, 16, 'Scoop', {'top': 1}),
            (stroke([(0, 46), (0, 130)], [20, 24]), 0, 9, 'Scoop', {'top': 3}),
            (move(circle(5), 0, 128), -1, 20, None),
        ],
        {'Scoop': TEAL},
    )
    return out, out + stand(scoop, 0, 4, 56)


@part(
    id='cat_window_sill_brackets',
    name='Window sill cat brackets',
    cat='petgear',
    sub='Cats and small pets',
    blurb='A pair of supports that make the window sill broad enough for a whole cat. They clamp on without drilling.',
    note='Screw a board of 15 mm or more on from above, with 4 mm screws. PETG, 6 walls, 50 % infill. Test with 8 kg before the cat does.',
    settings=[
        number('sill', 'Sill thickness', 25, 15, 45, 1, 'mm'),
        number('over', 'Sill stands out', 40, 25, 60, 1, 'mm', hint='From the wall below it to its edge.'),
        number('reach', 'Board depth', 190, 120, 205, 5, 'mm'),
        number('wide', 'Bracket width', 28, 20, 45, 1, 'mm'),
        color('bracket', 'Brackets', TEAL),
        color('paw', 'Paws', CREAM),
    ],
    look={'tilt': 10, 'turn': 32, 'wall': True},
)
def cat_window_sill_brackets(p):
    s, r = p.sill + 0.6, p.reach
    # The bracket as seen from the side. The window sill ends at x = 0, its top is at y = 0, and the room is
    # on the right.
    side = union(
        polygon([(-46, 0), (r - 8, 0), (r, 5), (r, 8), (-46, 8)]),
        polygon([(2 - p.over, -s), (0, -s), (0, -s - 10), (2 - p.over, -s - 7)]),
        polygon([(0, 8), (r - 14, 4), (r - 20, -4), (12, -s - 58), (0, -s - 58)]),
    )
    hole = soften(polygon([(11, -8), (r - 62, -8), (11, -s - 38)]), 6, 0)
    side = soften(diff(side, hole), 1.6, 2)
    pilots = gear.bores(p.wide, [(r * share, 1.6, -4, 9, 'z') for share in (0.25, 0.8)])
    flat = cake([(side, 0, p.wide, 'Bracket', {'top': 1, 'foot': 0.6}), *pilots], {'Bracket': p.bracket})
    paw = cake(
        [(circle(22), 4 - p.wide, 5, 'Bracket', {'top': 1}), (shape('paw', 32), 5, 6.4, 'Paw', {'top': 0.5})],
        {'Bracket': p.bracket, 'Paw': p.paw},
    )
    paw = moved(paw, 30, -s - 18, p.wide - 4)
    one = flat + paw
    place = lambda x: [b.turned('x', 90).turned('z', -90).moved(x) for b in one]
    up = place(-104) + place(84)
    # For the picture: the cat's window, with its sill and a piece of the wall below.
    frame = union(diff(rect(330, 300, 3), rect(298, 268)), rect(12, 290), rect(290, 9))
    window = stand(
        cake(
            [
                (frame, 0, 16, 'Frame', {'top': 2}),
                (rect(300, 270), 4, 6, 'Sky'),
                (move(circle(24), 84, 84), 6, 7, 'Sun'),
                (
                    inter(rect(298, 268), union(move(circle(120), -70, -190), move(circle(150), 90, -226))),
                    6,
                    7,
                    'Hill',
                ),
            ],
            {'Frame': '#fbf7ee', 'Sky': '#a9d3e0', 'Sun': '#f4d67a', 'Hill': '#8fb573'},
        ),
        0,
        66,
        150,
    )
    sill = [
        block('Sill', '#fbf7ee', 350, 70, p.sill, 2, (0, 35, -p.sill)),
        block('Wall', '#cfa58e', 330, 30, 100, 1, (0, p.over + 15, -p.sill - 100)),
    ]
    board = [
        block('Board', WOOD, 270, r - 6, 14, 3, (0, -r / 2 + 4, 8.2), top=2),
        block('Cushion', RED, 210, r - 46, 16, 20, (0, -r / 2, 22), top=7),
    ]
    pet = lambda: moved(turned(cat(200), 'z', 12), 0, -r / 2 + 12, 36)
    return one + moved(one, 0, -s - 86), lambda: up + window + sill + board + pet()


@part(
    id='cat_wall_shelf_brackets',
    name='Cat shelf brackets',
    cat='petgear',
    sub='Cats and small pets',
    blurb='Two brackets with a cat in each. Add a plank, and the wall becomes a climbing path.',
    note='Three 5 mm screws each into the wall, two of 4 mm through the plank from above. PETG, 6 walls, 50 % infill. Test with 10 kg first.',
    settings=[
        number('deep', 'Shelf depth', 180, 120, 230, 5, 'mm'),
        number('high', 'Height', 130, 90, 200, 5, 'mm'),
        number('wide', 'Bracket width', 24, 18, 40, 1, 'mm'),
        color('bracket', 'Brackets', TEAL),
    ],
    look={'tilt': 5, 'turn': 62, 'wall': True},
)
def cat_wall_shelf_brackets(p):
    d, h, t = p.deep, p.high, 9
    frame = union(polygon([(0, 0), (d, 0), (d, -t), (0, -t)]), polygon([(0, 0), (t, 0), (t, -h), (0, -h)]))
    brace = stroke(curve([(t / 2, -h + 5), (d * 0.34, -h * 0.62), (d - 12, -t / 2)]), t)
    # Limit the size of the cat. If it reached beyond the brace, it would touch the other bracket on the print
    # bed.
    pet = shape('cat_sitting', 99, min(h * 0.56, d * 0.63))
    x0, y0, x1, y1 = box(pet)
    # The cat sits on the curve of the brace and leans its back against the wall side.
    pet = move(pet, t + (x1 - x0) / 2 + 2, -h * 0.7 + (y1 - y0) / 2 + 1)
    legs = inter(
        polygon([(0, 0), (d, 0), (0, -h)]), move(rect(x1 - x0, h * 0.3), t + (x1 - x0) / 2 + 2, -h * 0.77)
    )
    side = soften(
        union(frame, brace, pet, inter(legs, polygon([(0, 0), (d, 0), (d * 0.34, -h * 0.6), (0, -h)]))),
        0,
        1.4,
    )
    # The bracket is wider along the wall, because the screws go in next to the cat.
    screws = [
        (y, radius, start, 20, 'y', 9)
        for y in (-14, -h / 2, 14 - h)
        for radius, start in ((2.7, -9), (5, t - 3))
    ]
    pilots = [(d * share, 1.6, -t, 1, 'z', -p.wide / 2) for share in (0.3, 0.75)]
    one = cake(
        [
            (side, 0, p.wide, 'Bracket', {'top': 1, 'foot': 0.6}),
            (polygon([(0, 0), (t, 0), (t, -h), (0, -h)]), 0.6, p.wide + 18, 'Bracket', {'top': 1}),
            *gear.bores(2 * p.wide, screws + pilots),
        ],
        {'Bracket': p.bracket},
    )
    place = lambda x: [b.turned('x', 90).turned('z', -90).moved(x) for b in one]
    plank = [block('Board', '#d9a86a', 280, d + 14, 16, 3, (0, -d / 2 - 4, 0), top=2)]
    flat = one + [b.turned('z', 180).moved(d + 16, -h - 16) for b in one]
    guest = lambda: moved(turned(cat(170), 'z', 14), 20, -d / 2 + 6, 16)
    return flat, lambda: place(-74) + place(112) + plank + guest()


@part(
    id='jointed_cat_toy_wand',
    moves=lambda p: p.joints + 6,
    name='Cat wand with jointed fish',
    cat='petgear',
    sub='Cats and small pets',
    blurb='A cat toy: a rod in three pieces, a cord and a fish that wriggles in all its joints, printed in one go.',
    note='Glue the rod together with its two pins. Put it away after playing: cats swallow cord.',
    settings=[
        number('rod', 'Rod piece', 150, 100, 230, 5, 'mm'),
        number('fish', 'Fish length', 90, 76, 130, 2, 'mm'),
        number('joints', 'Joints', 3, 2, 3),
        color('fish_color', 'Fish', '#e8762c'),
        color('stripes', 'Stripes', CREAM),
        color('wand', 'Rod', TEAL),
    ],
    look={'tilt': 56, 'turn': 8},
)
def jointed_cat_toy_wand(p):
    l = p.fish
    k = l / 90
    body = blob(
        [
            (-45, 0),
            (-38, 10),
            (-20, 17),
            (4, 13),
            (24, 7),
            (31, 7),
            (45, 17, 1),
            (41, 0),
            (45, -17, 1),
            (31, -7),
            (24, -7),
            (4, -13),
            (-20, -17),
            (-38, -10),
        ],
        10,
    )
    body = [q * k for q in body]
    places = joints([(-l / 2, 0), (l / 2, 0)], np.linspace(0.36, 0.72, p.joints))
    layers, cuts = flexi(body, places, 10, 'Fish', top=2.4)
    pieces = layers[0][0]
    stripes = inter(
        union(*[move(rect(3.6 * k, 60), x * k, 0) for x in (-22, -3.5, 13, 25)]), offset(pieces, -1.4)
    )
    eye = move(circle(3 * k), -35 * k, 2.4 * k)
    fish = cake(
        [
            *layers,
            (soften(stripes, 0.4, 0), 10, 10.8, 'Stripes'),
            (eye, 10, 11, 'Stripes'),
            (move(circle(1.7 * k), -35.6 * k, 2.4 * k), 11, 11.8, 'Eye'),
            *cuts,
            (move(circle(1.8), -l / 2 + 5.4), -1, 30, None),
        ],
        {'Fish': p.fish_color, 'Stripes': p.stripes, 'Eye': INK},
    )
    n = p.rod
    # Rods and the pins between them have eight sides, so that they lie flat to print.
    eight = lambda r: spin(circle(r, 8), 22.5)

    def lying(r, long, *holes):
        up = cake([(eight(r), 0, long, 'Rod', {'top': 0.6}), *holes], {'Rod': p.wand})
        return [b.turned('y', 90).moved(0, 0, r * np.cos(np.pi / 8)) for b in up]

    before, behind = (eight(3.4), -1, 15, None), (eight(3.4), n - 15, n + 1, None)
    pieces_ = [
        lying(7.6, n, behind),
        lying(6, n, before, behind),
        lying(6, n, before, (rect(3, 99), n - 9, n - 5, None)),
    ]
    flat = fish + [b for i, q in enumerate(pieces_) for b in moved(q, -n / 2, -l * 0.3 - 14 - 20 * i)]
    flat += [b for x in (-40, 12) for b in moved(lying(3.15, 28), x, -l * 0.3 - 68)]
    joined_ = [b for i, q in enumerate(pieces_) for b in moved(q, i * n)]
    s = 0.36
    a = 32
    wand = [b.scaled(s * 1.0, s * 1.5, s * 1.5).turned('z', a).moved(-62 * k, -46 * k) for b in joined_]
    end = np.array((-62 * k, -46 * k)) + 3 * n * s * np.array((np.cos(np.radians(a)), np.sin(np.radians(a))))
    mouth = np.array(
        (4 * k - l * 0.45 * np.cos(np.radians(20)), -46 * k - 0 + l * 0.45 * np.sin(np.radians(20)) - 6 * k)
    )
    swim = [b.turned('z', -20).moved(4 * k + 14 * k, -46 * k - 6 * k) for b in fish]
    mouth = mouth + (14 * k, 0)
    cord = tube(
        'Cord',
        '#b9784a',
        curve(
            [
                (*end, 4),
                (end[0] + 16, end[1] - 16, 1.4),
                (end[0] - 6, end[1] - 50, 1.4),
                (mouth[0] + 20, mouth[1] + 26, 1.4),
                (*mouth, 3),
            ]
        ),
        1.1,
        8,
    )
    return flat, wand + swim + [cord]


@part(
    id='window_tray_bird_feeder',
    name='Window bird feeder',
    cat='petgear',
    sub='Birds',
    blurb='A little open house on the window pane: breakfast with the tits, half an arm away.',
    note='For two suction cups with a head of 8 to 10 mm. Glue the two halves of the roof on. Clean it with hot water every week.',
    settings=[
        number('wide', 'Width', 150, 110, 220, 5, 'mm'),
        number('deep', 'Depth', 80, 60, 120, 5, 'mm'),
        color('house', 'House', CREAM),
        color('roof', 'Roof', RED),
        color('tray', 'Tray', GREEN),
    ],
    look={'tilt': 16, 'turn': 26, 'wall': True},
)
def window_tray_bird_feeder(p):
    w, d = p.wide, p.deep
    h = w * 0.62
    tray = cake(
        [
            (move(rect(w, d, 8), 0, -d / 2), 0, 18, 'Tray', {'top': 1.4, 'foot': 0.6}),
            (move(rect(w - 6, d - 6, 5), 0, -d / 2), 2.6, 30, None),
            *[
                (move(circle(1.6), x, y), -1, 9, None)
                for x in np.linspace(-w * 0.38, w * 0.38, 6)
                for y in (-d * 0.3, -d * 0.7)
            ],
        ],
        {'Tray': p.tray},
    )
    top = h + (w / 2 - 4) * 0.6
    gable = union(move(rect(w - 8, h), 0, h / 2), polygon([(-w / 2 + 4, h), (w / 2 - 4, h), (0, top)]))
    window = soften(
        union(
            move(rect(w - 54, h * 0.6), 0, h * 0.5),
            polygon([(-w / 2 + 27, h * 0.8), (w / 2 - 27, h * 0.8), (0, h * 0.8 + w * 0.2)]),
        ),
        6,
        0,
    )
    # The suction cups are near the top of the feeder. If they were low, the full house would lean away from
    # the window.
    cup, up_ = w / 2 - 15.5, h - 30
    cups = both(union(move(circle(5.2), cup, up_), move(stroke([(0, 0), (0, 9)], 5), cup, up_)))
    back = cake([(diff(gable, window), 0, 4, 'House', {'top': 0.8}), (cups, -1, 9, None)], {'House': p.house})
    # The roof prints flat in two halves that are glued on. A ridge hides the joint.
    slope = np.hypot(w / 2 + 8, (w / 2 + 8) * 0.6)
    over = d * 0.92
    rows = [move(rect(over, 1.2), 0, y) for y in np.arange(9, slope - 4, 10)]
    half = cake(
        [(move(rect(over, slope), 0, slope / 2), 0, 3, 'Roof', {'top': 0.6}), (union(*rows), 2.2, 9, None)],
        {'Roof': p.roof},
    )
    lean = np.degrees(np.arctan(0.6))

    def side(s):
        one = [b.turned('z', 180).turned('z', 90 * s) for b in half]
        return [b.turned('y', lean * s).moved(0, -over / 2, top) for b in one]

    up = tray + stand(back) + side(1) + side(-1)
    seeds = [
        ball(
            'Seeds',
            ('#3b332b', '#c99b66', '#8a6a3c')[i % 3],
            ((i * 0.618 % 1 - 0.5) * (w - 22), -d / 2 + (i * 0.381 % 1 - 0.5) * (d - 20), 4.4),
            (3.4, 2.2, 1.8),
            8,
        )
        for i in range(90)
    ]
    guest = moved(turned(bird(62, '#4f86a8', '#f4d35e'), 'z', 22), -w * 0.14, -d * 0.42, 4)
    discs = [
        rod('Suction cup', '#d5e3e6', (s * cup, 0.5, up_ + 8), (s * cup, 7, up_ + 8), 8, 17) for s in (-1, 1)
    ]
    roofs = [b.turned('z', 90) for b in half]
    return tray + stand(back) + moved(roofs, -w / 2 + slope * 0.98, -d - over / 2 - 6) + moved(
        roofs, w / 2 + slope + 6, -d / 2
    ), up + seeds + guest + discs


@part(
    id='parrot_ladder_perch_toy',
    name='Parrot ladder',
    cat='petgear',
    sub='Birds',
    blurb='Climbing, ringing, spinning beads: a ladder that hooks onto the bars of the cage.',
    note='Tie beads and stars to a step with cotton cord. Natural PLA or PETG. Take it out once your bird bites pieces off.',
    settings=[
        number('steps', 'Steps', 5, 3, 6),
        number('wide', 'Width', 80, 55, 120, 5, 'mm'),
        number('perch', 'Perch thickness', 10, 8, 16, 1, 'mm'),
        color('rails', 'Rails', MUSTARD),
        color('steps_color', 'Steps', TEAL),
        color('beads', 'Beads', RED),
    ],
    look={'tilt': 12, 'turn': 24, 'wall': True},
    fits='Rails, Cage',
)
def parrot_ladder_perch_toy(p):
    gap, w, t = 34, p.wide, p.perch
    h = p.steps * gap
    rail = stroke([(0, 0), (0, h)], 9)
    # The ladder prints on its front. The hooks rise from its back and reach down over a bar of the cage.
    hook = polygon(
        [
            (h - 3, 0),
            (h + 4, 0),
            (h + 4, t + 4),
            (h - 10, t + 18),
            (h - 10, t + 12.5),
            (h - 1, t + 3.5),
            (h - 1, t - 1),
            (h - 3, t - 1),
        ]
    )
    out = []
    for s in (-1, 1):
        out += cake([(move(rail, s * w / 2), 0, t, 'Rails', {'top': 1.6, 'foot': 1})], {'Rails': p.rails})
        out += household.side('Rails', p.rails, hook, 6, s * w / 2)
    for i in range(p.steps):
        bar = move(rect(w - 6, t, 0), 0, gap * (i + 0.4))
        out += cake([(bar, 0, t, 'Steps', {'top': t * 0.34, 'foot': t * 0.22})], {'Steps': p.steps_color})
        # The beads turn on the cord that the stars hang from.
    r = t * 0.75 + 4.6
    line = [(2.2, 0), (r - 2.4, 0), (r, 2.4), (r, 7.6), (r - 2.4, 10), (2.2, 10)]
    bead = lathe('Beads', p.beads, line, 12)
    many = [bead.moved(w * 0.5 + 22 + r, 14 + i * (2 * r + 5)) for i in range(4)]
    chime = [
        b
        for s in (-1, 1)
        for b in cake(
            [
                (
                    diff(move(soften(shape('star', 26), 1, 0), s * 15, -20), move(circle(1.9), s * 15, -11)),
                    0,
                    5,
                    'Beads',
                    {'top': 1},
                )
            ],
            {'Beads': p.beads},
        )
    ]
    up = moved(turned(stand(out), 'z', 180), 0, -t)
    up += [
        rod('Cage', props.SILVER, (-w / 2 - 30, 1.7, z), (w / 2 + 30, 1.7, z), 1.2)
        for z in np.arange(h - 2.4, -50, -16)
    ]
    # For the picture: stars that hang from the lowest step.
    low = gap * 0.4
    for s in (-1, 1):
        up += stand(
            cake([(soften(shape('star', 26), 1, 0), 0, 5, 'Beads', {'top': 1})], {'Beads': p.beads}),
            s * w * 0.24,
            -t / 2 + 2,
            low - 54,
        )
        up.append(
            tube('Cord', '#b9784a', [(s * w * 0.24, -t / 2, low), (s * w * 0.24, -t / 2, low - 44)], 1, 8)
        )
        up += [bead.moved(s * w * 0.24, -t / 2, low - z) for z in (29, 41)]
    parrot = bird(74, '#5fae4c', '#f4d35e', '#d9604a')
    return out + chime + many, up + moved(
        turned(parrot, 'z', 18), 0, -t / 2, gap * (min(p.steps - 1, 2) + 0.4) + t / 2
    )
