"""Toys to throw, spin, tilt and solve, and desk games."""

import numpy as np
from kit import field as f
from kit.cake import cake, leaning, sunk
from kit.colors import BROWN, CREAM, GREY, LILAC, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.critter import merged, soft
from kit.outline import arc, circle, curve, drop, polygon, rect, star, stroke, wave
from kit.outlines import shape
from kit.place import moved, on_plate, scaled, stand, turned, wrapped
from kit.solid import ball, cup, lathe, ribs, rod, tube
from kit.work import both, diff, inter, move, offset, ring, soften, spin, union

from .registry import part
from .settings import check, color, number, select

SMALL = 'Not for children under 3: small parts.'
STEEL = '#c3c8d0'


def marble(x, y, z, r=4.0, color=STEEL):
    return ball('Ball', color, (x, y, z + r), r, 24)


@part(
    id='kendama',
    name='Kendama',
    cat='toys',
    sub='Play',
    blurb='The old game of skill from Japan: toss the ball, catch it in a cup, then try for the spike.',
    note='Print ball and cross with 4 walls and supports. Glue the cross onto the handle; 40 cm of cord go through its small hole and the ball. '
    + SMALL,
    settings=[
        number('ball', 'Ball', 54, 44, 62, 1, 'mm'),
        color('wood', 'Handle', WOOD),
        color('cups', 'Cups', CREAM),
        color('ball_color', 'Ball color', RED),
    ],
    look={'tilt': 14, 'turn': 14},
)
def kendama(p):
    k = p.ball / 54
    grip = lathe(
        'Handle',
        p.wood,
        [
            (0, 0),
            (12, 0),
            (15, 3),
            (15.6, 6),
            *curve([(13, 10), (8.6, 22), (9, 62), (10.4, 74)], 8).tolist(),
            (8.1, 76),
            (8.1, 108),
            *curve([(6, 116), (4, 132), (2.4, 146), (0, 148)], 6).tolist(),
        ],
        64,
    )
    # The big and the small cup of the kendama are one piece that lies across the handle. It has a hole for
    # the handle.
    head = f.cut(
        f.blend(
            2,
            f.egg((0, 0, 35), (14, 14, 14)),
            f.rod((0, 0, 8), (0, 0, 35), 21, 10.5),
            f.rod((0, 0, 35), (0, 0, 63), 10.5, 23),
        ),
        # Cut the cups so that their rims, which the ball rests on, are level. The rims are three steps of the
        # mesh's grid wide.
        lambda q: q[:, 2] - 8,
        lambda q: 63 - q[:, 2],
        f.ball((0, 0, 63 + 19.4), 27.6),
        f.ball((0, 0, 8 - 21.5), 27.6),
        lambda q: np.hypot(q[:, 1], q[:, 2] - 35) - 8.5,
        lambda q: np.hypot(q[:, 0], q[:, 2] - 46.6) - 1.7,
    )
    cross = soft('Cups', p.cups, head, step=0.8)
    # The hole of the ball is wide at the bottom for the spike and the knot of the cord, and narrow at the
    # top.
    bore = lambda z: np.maximum(1.7, 4.6 + np.clip(9 - z, 0, 9) * 0.5 - np.clip(z - 34, 0, 99))
    sphere = f.cut(f.egg((0, 0, 26.4), (27, 27, 27)), lambda q: np.hypot(q[:, 0], q[:, 1]) - bore(q[:, 2]))
    toy = soft('Ball', p.ball_color, sphere, step=0.9)
    flat = [b.scaled(k) for b in (grip, *moved(on_plate([cross]), 46), *moved(on_plate([toy]), 0, 52))]
    across = cross.moved(0, 0, -35).turned('y', 90).moved(0, 0, 84)
    hang = toy.moved(66, -6, 0)
    cord = tube('Cord', CREAM, curve([(10, -8, 84), (34, -26, 50), (62, -22, 72), (66, -6, 53)], 10), 1.1, 10)
    return flat, [b.scaled(k) for b in (grip, across, hang, cord)]


@part(
    id='bubble_wand',
    name='Bubble wand',
    cat='toys',
    sub='Play',
    blurb='A big wand whose ribbed rim holds plenty of soap, for long rows of bubbles. Comes with a dish to dip it.',
    note='Wash it off after playing.',
    settings=[
        number('wide', 'Size', 74, 50, 110, 2, 'mm'),
        select(
            'shape', 'Shape', 'star', {'star': 'Star', 'heart': 'Heart', 'flower': 'Flower', 'cat': 'Cat'}
        ),
        check('dish', 'With dish', True),
        color('wand', 'Wand', LILAC),
        color('grip', 'Grip and dish', MUSTARD),
    ],
    look={'tilt': 46, 'turn': -16},
)
def bubble_wand(p):
    w = p.wide
    outer = star(5, w * 0.54, w * 0.27) if p.shape == 'star' else shape(p.shape, w)
    outer = soften(outer, 3, 3)
    hoop = diff(outer, offset(outer, -4.4))
    # Small teeth inside the rim hold the soap.
    inner = offset(outer, -4.4)[0]
    far = np.concatenate([[0], np.cumsum(np.hypot(*np.diff(inner, axis=0).T))])
    teeth = []
    for d in np.arange(0, far[-1] - 2, 4.2):
        teeth.append(move(circle(1.3), *(np.interp(d, far, inner[:, i]) for i in (0, 1))))
    low = min(q[1] for q in outer[0] if abs(q[0]) < 3)
    stick = stroke([(0, low + 2), (0, low - 66)], [6, 8])
    grips = union(*[move(rect(11, 3.4, 1.6), 0, low - 30 - 6 * i) for i in range(6)])
    wand = cake(
        [
            (diff(union(hoop, stick, *teeth), []), 0, 6, 'Wand', {'top': 1.2, 'foot': 0.5}),
            (grips, 0, 7.4, 'Grip', {'top': 1}),
        ],
        {'Wand': p.wand, 'Grip': p.grip},
    )
    if not p.dish:
        return wand
    # The dish for the soap also has room for a part of the stick. Otherwise the rim of the wand would stay
    # dry next to the stick.
    bowl = offset(soften(union(outer, stroke([(0, low), (0, low - 30)], 14)), 6, 10), 7)
    dish = cake(
        [(bowl, 0, 13, 'Grip', {'top': 1, 'foot': 1}), (offset(bowl, -2.2), 2, 99, None)], {'Grip': p.grip}
    )
    return wand + moved(dish, w * 1.02 + 10, low * 0.9)


@part(
    id='mini_catapult',
    name='Mini catapult',
    cat='toys',
    sub='Play',
    blurb='A small siege engine with wheels that fires balls of paper. All it needs is a rubber band.',
    note='Glue the three beams between the walls. The rubber band goes around arm and upper beam. Only for soft things, never at faces. '
    + SMALL,
    settings=[
        number('long', 'Length', 92, 76, 140, 2, 'mm'),
        color('wood', 'Frame', WOOD),
        color('wheels', 'Wheels', BROWN),
        color('arm', 'Arm', RED),
    ],
    look={'tilt': 20, 'turn': 38},
    fits='Frame, Wheels, Arm',
)
def mini_catapult(p):
    k = p.long / 92
    # The frame of the catapult as seen from the side, with x to the front and y up
    side = union(
        rect(92, 9, 2),
        move(polygon([(-4, 0), (16, 0), (12, 50), (3, 50)]), -2, 2),
        stroke([(34, 2), (8, 36)], 6),
        stroke([(-34, 2), (4, 36)], 6),
        move(circle(7), -6, 12),
    )
    # The corners of the axles are 3.15 mm away from their middle, so the holes must have a larger radius.
    holes = union(move(circle(3.5), -30, 0), move(circle(3.5), 30, 0), move(circle(3.5), -6, 12))
    wall = cake(
        [(soften(side, 0, 1.5), 0, 6, 'Frame', {'top': 0.8, 'foot': 0.4}), (holes, 0, 9, None)],
        {'Frame': p.wood},
    )
    wheel = cake(
        [
            (circle(13), 0, 6, 'Wheels', {'top': 1, 'foot': 0.4}),
            (
                diff(circle(10), union(*[spin(rect(22, 3.4), a) for a in (0, 60, 120)]), circle(4.6)),
                3.4,
                9,
                None,
            ),
            (circle(3), 0, 9, None),
        ],
        {'Wheels': p.wheels},
    )
    axle = cake([(rect(64, 5.2, 1), 0, 5.2, 'Wheels', {'top': 1.3, 'foot': 1.3})], {'Wheels': p.wheels})
    spoon = union(move(rect(67.8, 8), 8.1, 0), move(circle(12), 42, 0))
    arm = cake(
        [
            (soften(spoon, 0, 4), 0, 7, 'Arm', {'top': 1, 'foot': 0.4}),
            (move(circle(9.4), 42, 0), 2, 9, None),
        ],
        {'Arm': p.arm},
    )
    # The hub lies across the arm, like the axle. It keeps the arm in the middle between the walls.
    hub = diff(union(move(circle(6.5), 0, 6.5), move(rect(9.2, 2), 0, 1)), move(drop(3.5), 0, 6.5))
    arm += moved(stand(cake([(hub, 0, 28, 'Arm', {'top': 0.8, 'foot': 0.8})], {'Arm': p.arm})), -30, 14)
    beam = cake([(rect(30, 10, 2), 0, 8, 'Frame', {'top': 1, 'foot': 0.5})], {'Frame': p.wood})
    flat = wall + moved(wall, 0, 66) + moved(arm, 0, -24)
    for i in range(4):
        flat += moved(wheel, 62 + 30 * (i % 2), 4 + 30 * (i // 2))
    for i in range(3):
        flat += moved(axle, 82, 66 + 10 * i)
    for i in range(3):
        flat += moved(beam, 36 * i - 30, -48)
    show = []
    for y in (-18, 18):
        show += moved(turned(wall, 'x', 90), 0, y + 3, 13)
    for x in (-30, 30):
        show.append(rod('Wheels', p.wheels, (x, -32, 13), (x, 32, 13), 3))
        for y in (-21, 27):
            show += moved(turned(wheel, 'x', 90), x, y, 13)
    show.append(rod('Wheels', p.wheels, (-6, -20, 25), (-6, 20, 25), 3))
    show += [b.moved(30, 0, -6.5).turned('z', 180).turned('y', 38).moved(-6, 0, 25) for b in arm]
    show += (
        moved(turned(beam, 'z', 90), 7, 0, 56)
        + moved(turned(beam, 'z', 90), 40, 0, 9)
        + moved(turned(beam, 'z', 90), -40, 0, 9)
    )
    show = [b.scaled(k) for b in show]
    return [b.scaled(k) for b in flat], show


@part(
    id='maze_lid_puzzle_box',
    name='Maze lid puzzle box',
    cat='toys',
    sub='Puzzles and building',
    blurb='Only who finds the way through the hidden maze gets the lid off. Put money, a ring or a riddle inside.',
    note='Grease the maze lightly with a candle.',
    settings=[
        number('wide', 'Width', 56, 44, 80, 1, 'mm'),
        number('high', 'Height', 82, 66, 120, 2, 'mm'),
        select('maze', 'Maze', 'easy', {'easy': 'Easy', 'hard': 'Hard'}),
        color('box', 'Box', MUSTARD),
        color('way', 'Way through the maze', NIGHT),
        color('lid', 'Lid', RED),
    ],
    look={'tilt': 20, 'turn': 12},
)
def maze_lid_puzzle_box(p):
    r, base = p.wide / 2 - 5.2, 14.0
    high = p.high - 4
    # The corners of the path through the maze: (turns around the box, share of its height). `astray` are dead
    # ends.
    way = [(0, 1.2), (0, 0.84), (0.2, 0.84), (0.2, 0.62), (-0.1, 0.62), (-0.1, 0.4), (0.3, 0.4), (0.3, 0)]
    astray = [
        [(0.2, 0.84), (0.36, 0.84)],
        [(-0.1, 0.62), (-0.3, 0.62), (-0.3, 0.84), (-0.16, 0.84)],
        [(-0.1, 0.4), (-0.34, 0.4), (-0.34, 0.16), (0.12, 0.16)],
    ]
    if p.maze == 'hard':
        way = [
            (0, 1.2),
            (0, 0.88),
            (0.34, 0.88),
            (0.34, 0.72),
            (0.1, 0.72),
            (0.1, 0.56),
            (0.5, 0.56),
            (0.5, 0.4),
            (0.22, 0.4),
            (0.22, 0.26),
            (-0.12, 0.26),
            (-0.12, 0),
        ]
        astray = [
            [(0.1, 0.56), (-0.2, 0.56), (-0.2, 0.74)],
            [(0.5, 0.4), (0.66, 0.4), (0.66, 0.6)],
            [(0.22, 0.26), (0.4, 0.26)],
        ]
    room = high - base
    long = 2 * np.pi * r
    paths = [
        stroke([(u * long + shift, base + 3 + v * (room - 3)) for u, v in path], 5.8)
        for path in (way, *astray)
        for shift in (-long, 0, long)
    ]
    maze = inter(union(*paths), rect(long, 4 * high))
    core = r - 2
    box = lathe(
        'Way',
        p.way,
        [(core - 2.4, 2.4), (core - 2.4, high), (core + 0.1, high), (core + 0.1, base - 2), (core - 1, 2.4)],
        120,
    )
    walls = wrapped(
        [
            (move(rect(long, room + 1), 0, base + room / 2 - 0.5), -2, 0, 'Box', {'top': 0.5}),
            (maze, -3, 3, None),
        ],
        {'Box': p.box},
        r,
        angle=0,
    )
    foot = lathe(
        'Box',
        p.box,
        [
            (0, 0),
            (r + 4.4, 0),
            (r + 5.2, 0.8),
            (r + 5.2, base - 1),
            (r + 4.4, base),
            (core - 0.4, base),
            (core - 1.4, 2.4),
            (0, 2.4),
        ],
        120,
    )
    grip = ribs(12, 1.6)
    lid_high = room + 2.6
    hole = r + 0.35
    lid = lathe(
        'Lid',
        p.lid,
        [
            (0, 0, 0),
            (r + 4, 0, 1),
            (r + 5.2, 1.2, 1),
            (r + 5.2, lid_high, 1),
            (hole, lid_high, 0),
            (hole, 2.4, 0),
            (0, 2.4, 0),
        ],
        120,
        lambda a, q, z: np.where(q > hole + 1, grip(a, q, z) - 0.8, q),
        2,
    )
    nose = rod('Lid', p.lid, (hole + 1, 0, lid_high - 3), (hole - 1.5, 0, lid_high - 3), 2.4, 1.2)
    lid_bodies = [lid, nose]
    off = [b.turned('x', 180).moved(0, 0, lid_high) for b in lid_bodies]
    off = [b.turned('y', 26).moved(p.wide * 0.16, 0, high + 22) for b in off]
    gem_ = [ball('Coin', '#d9b24a', (0, 0, 0), (9, 2, 9), 24).turned('z', 30).moved(-4, 0, high + 5)]
    return [box, foot, *walls] + moved(lid_bodies, p.wide + 8), [
        b.turned('z', -80) for b in [box, foot, *walls]
    ] + off + gem_


@part(
    id='tangram_puzzle_set',
    nested=True,
    name='Tangram sailboat puzzle',
    cat='toys',
    sub='Puzzles and building',
    blurb='Seven flat pieces that turn into a boat, a cat or a house, and live in a tray with a lip for your finger.',
    note=SMALL,
    settings=[
        number('wide', 'Square', 100, 70, 160, 5, 'mm'),
        number('thick', 'Thickness', 5, 3, 8, 0.5, 'mm'),
        color('tray', 'Tray', CREAM),
        color('one', 'Large triangles', NIGHT),
        color('two', 'Middle pieces', LILAC),
        color('three', 'Small pieces', MUSTARD),
    ],
    look={'tilt': 52, 'turn': 12},
)
def tangram_puzzle_set(p):
    s = p.wide / 4
    pieces = [
        ([(0, 0), (0, 4), (2, 2)], 'Large'),
        ([(0, 4), (4, 4), (2, 2)], 'Large'),
        ([(0, 0), (2, 0), (1, 1)], 'Small'),
        ([(2, 2), (3, 1), (3, 3)], 'Small'),
        ([(1, 1), (2, 0), (3, 1), (2, 2)], 'Middle'),
        ([(3, 1), (4, 2), (4, 4), (3, 3)], 'Middle'),
        ([(2, 0), (4, 0), (4, 2)], 'Middle'),
    ]
    # The same seven pieces as a sailing boat. `h`: side of the square.
    h = 2**0.5
    boat = [
        ([(0.4, 0), (3.23, 0), (3.23, 2.83)], 'Large'),
        ([(3.4, 0), (6.23, 0), (3.4, 2.83)], 'Large'),
        ([(0, 0), (h, 0), (h, -h)], 'Small'),
        ([(h, 0), (2 * h, 0), (2 * h, -h), (h, -h)], 'Middle'),
        ([(2 * h, 0), (2 * h, -h), (3 * h, -h)], 'Small'),
        ([(2 * h, 0), (4 * h, 0), (3 * h, -h)], 'Middle'),
        ([(3 * h, -h), (4 * h, -h), (5 * h, 0), (4 * h, 0)], 'Middle'),
    ]
    tints = {'Large': p.one, 'Middle': p.two, 'Small': p.three}

    def laid(shapes):
        out = []
        for pts, name in shapes:
            region = offset(polygon([((x - 2) * s, (y - 2) * s) for x, y in pts]), -0.3)
            out += cake(
                [(soften(region, 0.8, 0), 0, p.thick, name, {'top': 0.8, 'foot': 0.3})], {name: tints[name]}
            )
        return out

    parts_ = laid(pieces)
    w = p.wide + 10
    tray = cake(
        [
            (rect(w, w, 7), 0, p.thick + 1, 'Tray', {'top': 1, 'foot': 0.5}),
            (rect(p.wide + 0.8, p.wide + 0.8), 2, 99, None),
            (union(move(circle(9), 0, -w / 2)), 2, 99, None),
        ],
        {'Tray': p.tray},
    )
    out = tray + moved(parts_, w + 2)
    return merged(out), moved(tray, 1.5 * s, 3.8 * s) + laid(boat)


def walls_of(n, seed):
    """Returns the walls of a maze of n x n cells in which every cell can be reached."""
    rng = np.random.default_rng(seed)
    open_, seen, path = set(), {(0, 0)}, [(0, 0)]
    while path:
        x, y = path[-1]
        near = [
            (x + a, y + b)
            for a, b in ((1, 0), (-1, 0), (0, 1), (0, -1))
            if 0 <= x + a < n and 0 <= y + b < n and (x + a, y + b) not in seen
        ]
        if not near:
            path.pop()
            continue
        q = near[rng.integers(len(near))]
        open_.add(frozenset(((x, y), q)))
        seen.add(q)
        path.append(q)
    out = []
    for x in range(n):
        for y in range(n):
            if x + 1 < n and frozenset(((x, y), (x + 1, y))) not in open_:
                out.append(((x + 1, y), (x + 1, y + 1)))
            if y + 1 < n and frozenset(((x, y), (x, y + 1))) not in open_:
                out.append(((x, y + 1), (x + 1, y + 1)))
    return out


@part(
    id='tilt_labyrinth_maze',
    name='Tilting labyrinth',
    cat='toys',
    sub='Puzzles and building',
    blurb='Tilt the board and bring the ball to the star, around all the holes. Every maze number is a new one.',
    note='Needs a steel ball or marble of 8 mm. ' + SMALL,
    settings=[
        number('wide', 'Width', 120, 100, 180, 5, 'mm'),
        number('maze', 'Maze number', 3, 1, 60),
        check('holes', 'Holes', True),
        color('board', 'Board', CREAM),
        color('walls', 'Walls', TEAL),
        color('goal', 'Goal', RED),
    ],
    look={'tilt': 44, 'turn': 20},
)
def tilt_labyrinth_maze(p):
    n = max(6, int((p.wide - 12) / 15))
    step = (p.wide - 8) / n
    at = lambda q: ((q[0] - n / 2) * step, (q[1] - n / 2) * step)
    lines = union(*[stroke([at(a), at(b)], 2.4) for a, b in walls_of(n, p.maze)])
    frame = rect(p.wide, p.wide, 7)
    inside = offset(frame, -3)
    cell = lambda x, y: at((x + 0.5, y + 0.5))
    layers = [
        (frame, 0, 4, 'Board', {'foot': 0.6}),
        (diff(frame, inside), 4, 13, 'Walls', {'top': 1}),
        (inter(lines, offset(inside, 0.5)), 4, 11, 'Walls', {'top': 0.6}),
    ]
    if p.holes:
        rng = np.random.default_rng(p.maze + 100)
        for _ in range(n - 1):
            x, y = cell(*rng.integers(1, n - 1, 2))
            # The hole is in a corner of its cell, so that the marble can pass.
            layers.append((move(circle(4.6), x + step * 0.17, y + step * 0.17), 1.2, 4.01, None))
    gx, gy = cell(n - 1, n - 1)
    goal = move(star(5, step * 0.36, step * 0.17), gx, gy)
    layers += [(goal, 2.8, 3.6, 'Goal'), (goal, 3.6, 4.01, None)]
    board = cake(layers, {'Board': p.board, 'Walls': p.walls, 'Goal': p.goal})
    return board, board + [marble(*cell(0, 0), 4)]


@part(
    id='pocket_round_maze',
    name='Pocket round maze',
    cat='toys',
    sub='Puzzles and building',
    blurb='Rings within rings: roll the ball into the middle. Small enough for the pocket and the waiting room.',
    note='Needs a steel ball of 6 mm. To keep it in, glue on a clear disc that is 5 mm narrower than the maze. '
    + SMALL,
    settings=[
        number('wide', 'Width', 78, 62, 120, 2, 'mm'),
        number('maze', 'Maze number', 4, 1, 60),
        color('case', 'Case', NIGHT),
        color('walls', 'Rings', MUSTARD),
        color('goal', 'Middle', RED),
    ],
    look={'tilt': 48, 'turn': 14},
)
def pocket_round_maze(p):
    r = p.wide / 2
    rng = np.random.default_rng(p.maze)
    count = int((r - 9) / 8.6)
    step = (r - 9.5) / count
    layers = [
        (soften(wave(r, 24, 0.8), 0.4, 0.4), 0, 13, 'Case', {'top': 1.4, 'foot': 0.8}),
        (circle(r - 3.2), 3, 99, None),
        (circle(r - 2.2), 10.6, 99, None),
    ]
    last = 0.0
    for i in range(count):
        q = 5.6 + i * step
        # Half the angle of the door in this ring. 7.6 mm are free between the round ends of the wall.
        half = np.degrees(np.arcsin(4.7 / q))
        door = last + rng.uniform(110, 250)
        layers.append(
            (
                stroke(arc(q, door + half, door + 360 - half, 60), 1.8),
                3,
                10,
                'Rings',
                {'top': 0.5},
            )
        )
        if i < count - 1:
            # One wall across each lane, so that only one way around the ring leads on to the next door.
            a = np.radians(door + rng.choice([-1, 1]) * (half + 27))
            layers.append(
                (
                    stroke(
                        [(q * np.cos(a), q * np.sin(a)), ((q + step) * np.cos(a), (q + step) * np.sin(a))],
                        1.8,
                    ),
                    3,
                    10,
                    'Rings',
                    {'top': 0.5},
                )
            )
        last = door
    layers += [(star(5, 3.8, 1.8), 1.8, 2.6, 'Goal'), (star(5, 3.8, 1.8), 2.6, 3.01, None)]
    board = cake(layers, {'Case': p.case, 'Rings': p.walls, 'Goal': p.goal})
    return board, board + [marble(0, -(r - 7.2), 3, 3)]


@part(
    id='mini_desk_sandbox',
    name='Mini desk sandbox',
    cat='toys',
    sub='Desk toys',
    blurb='A sandbox for the lunch break: with shovel, bucket and a mold for a very small castle.',
    note='Fill it with play sand or magic sand. ' + SMALL,
    settings=[
        number('wide', 'Width', 140, 110, 200, 5, 'mm'),
        color('box', 'Sandbox', WOOD),
        color('tools', 'Shovel', RED),
        color('bucket', 'Bucket', TEAL),
        color('mold', 'Castle mold', MUSTARD),
    ],
    look={'tilt': 34, 'turn': 18},
)
def mini_desk_sandbox(p):
    w, d = p.wide, p.wide * 0.72
    box = cake(
        [
            (rect(w, d, 4), 0, 20, 'Sandbox', {'foot': 0.6, 'top': 0.8}),
            (rect(w - 6, d - 6, 3), 2.4, 99, None),
        ],
        {'Sandbox': p.box},
    )
    box += [
        b.moved(x * (w / 2 - 8), y * (d / 2 - 8), 15)
        for x in (-1, 1)
        for y in (-1, 1)
        for b in cake(
            [
                (
                    inter(
                        rect(16, 16, 3),
                        move(polygon([(-20 * x, 30 * y), (20 * x, 30 * y), (20 * x, -10 * y)]), 0, 0),
                    ),
                    0,
                    5,
                    'Sandbox',
                    {'top': 1},
                )
            ],
            {'Sandbox': p.box},
        )
    ]
    blade = soften(polygon([(-8, 0), (8, 0), (8, 13), (0, 20), (-8, 13)]), 2, 0)
    shovel = cake(
        [
            (
                union(blade, stroke([(0, 1), (0, -30)], 4.4), move(rect(13, 4.4, 2), 0, -31)),
                0,
                3.4,
                'Shovel',
                {'top': 1},
            ),
            (offset(blade, -2), 1.4, 9, None),
        ],
        {'Shovel': p.tools},
    )
    pail = lathe('Bucket', p.bucket, cup([(9, 0), (13, 24)], 1.6, 1.8), 48)
    rim = lathe('Bucket', p.bucket, [(12.6, 21.4), (14.4, 23), (14.4, 24), (12, 24)], 48)
    tower = lambda q, h: lathe('Castle', '#e2c48d', [(0, 0), (q + 1, 0), (q, h), (0, h)], 8)
    mold = lathe('Mold', p.mold, cup([(11.4, 0), (14, 22)], 1.6, 1.8), 8)
    sand = cake(
        [
            (
                rect(w - 6.2, d - 6.2, 3),
                2,
                11,
                'Sand',
                {
                    'lift': lambda x, y, q: 1.3 * np.sin(x / 9) * np.cos(y / 8) * np.clip(q / 6, 0, 1),
                    'grid': 3,
                },
            )
        ],
        {'Sand': '#ecd3a2'},
    )
    castle = [tower(13, 20)] + [ball('Castle', '#e2c48d', (0, 0, 20), (9, 9, 3))]
    castle += [tower(6, 28).moved(x, y) for x, y in ((-14, 4), (14, 4), (0, -13))] + [
        lathe('Roofs', '#cda667', [(0, 28), (7.4, 28), (0, 39)], 24).moved(x, y)
        for x, y in ((-14, 4), (14, 4), (0, -13))
    ]
    flat = (
        box
        + moved(shovel, w / 2 + 14, 12)
        + [pail.moved(w / 2 + 40, -14), rim.moved(w / 2 + 40, -14), mold.moved(w / 2 + 40, 22)]
    )
    show = (
        box
        + sand
        + moved(castle, -w * 0.16, d * 0.1, 10)
        + [b.turned('z', 34).moved(w * 0.13, -d * 0.13, 13) for b in shovel]
        + [b.moved(w * 0.3, d * 0.16, 11) for b in (pail, rim)]
    )
    return flat, show


@part(
    id='zen_garden_rake_set',
    name='Zen garden with rake',
    cat='toys',
    sub='Desk toys',
    blurb='Draw slow circles around a stone and let the mail wait. With rake, stones and a little bridge.',
    note='Fill it with fine sand, about 8 mm deep. ' + SMALL,
    settings=[
        number('wide', 'Width', 150, 110, 210, 5, 'mm'),
        color('tray', 'Tray', '#3d3a44'),
        color('rake', 'Rake and bridge', RED),
        color('stones', 'Stones', GREY),
    ],
    look={'tilt': 38, 'turn': 18},
)
def zen_garden_rake_set(p):
    w, d = p.wide, p.wide * 0.64
    tray = cake(
        [(rect(w, d, 8), 0, 16, 'Tray', {'foot': 1, 'top': 1}), (rect(w - 5, d - 5, 6), 2.4, 99, None)],
        {'Tray': p.tray},
    )
    comb = union(
        rect(30, 5, 2),
        *[move(rect(2.4, 12, 1), x, -7) for x in np.linspace(-13, 13, 6)],
        stroke([(0, 0), (0, 62)], 5),
    )
    rake = cake([(soften(comb, 0, 0.8), 0, 4, 'Rake', {'top': 1, 'foot': 0.4})], {'Rake': p.rake})
    stones = [
        soft('Stones', p.stones, f.rough(f.egg((0, 0, h * 0.4), (a, b, h * 0.8)), 0.6, 7, s), step=0.9)
        for a, b, h, s in ((12, 9, 15, 1), (8, 7, 9, 2), (6, 5, 6, 3))
    ]
    arch = diff(inter(circle(19), move(rect(60, 30), 0, 20)), move(circle(13.6), 0, -0.5))
    bridge = cake([(move(arch, 0, -5), 0, 12, 'Rake', {'top': 0.6, 'foot': 0.4})], {'Rake': p.rake})

    cx, cy = -w * 0.22, d * 0.06

    def raked(x, y, q):
        away = np.hypot(x - cx, y - cy)
        lines = np.where(away < 33, np.cos(away * 1.6), np.cos(y * 1.6))
        return 0.9 * lines * np.clip(q / 3, 0, 1)

    sand = cake(
        [(rect(w - 5.2, d - 5.2, 6), 2, 9, 'Sand', {'lift': raked, 'grid': 1.1})], {'Sand': '#f0e3c8'}
    )
    flat = (
        tray
        + moved(rake, w / 2 + 22, -30)
        + [s.moved(w / 2 + 56, -26 + 24 * i) for i, s in enumerate(stones)]
        + moved(bridge, 0, d / 2 + 10)
    )
    show = tray + sand + [s.moved(cx + x, cy + y, 7.6) for s, x, y in zip(stones, (0, 14, -10), (0, -7, -9))]
    show += [b.turned('y', 0).turned('z', -66).moved(w * 0.1, -d * 0.28, 10) for b in rake] + moved(
        turned(bridge, 'x', 90), w * 0.26, d * 0.2, 8
    )
    return flat, show


@part(
    id='desk_pinball_board',
    name='Desk pinball',
    cat='toys',
    sub='Desk toys',
    blurb='Pull, let go, and watch the ball bounce off the pins into a pocket. Loser makes the coffee.',
    note='Needs 8 mm steel balls or beads, and a rubber band from one post around the end of the plunger to the other. '
    'Glue the foot under the upper end. ' + SMALL,
    settings=[
        number('long', 'Length', 170, 130, 230, 5, 'mm'),
        color('board', 'Board', NIGHT),
        color('pins', 'Pins', MUSTARD),
        color('bumpers', 'Bumpers and plunger', RED),
        color('frame', 'Frame', TEAL),
    ],
    look={'tilt': 38, 'turn': 16},
)
def desk_pinball_board(p):
    high, w = p.long, p.long * 0.6
    # The upper end of the board is round, so that the ball runs out of its lane along the curve.
    outer = union(move(rect(w, high - w / 2, 5), 0, -w / 4), move(circle(w / 2), 0, high / 2 - w / 2))
    inside = offset(outer, -3)
    lane = w / 2 - 3 - 12.5
    px = lane + 7
    # The ends of the rubber band go over two posts in front of the frame.
    posts = lambda r: [q for s in (-1, 1) for q in move(circle(r), px + s * 7.4, -high / 2 - 7)]
    shelf = move(rect(22, 20, 3), px, -high / 2 - 1)
    layers = [
        (union(outer, shelf), 0, 4, 'Board', {'foot': 0.6}),
        (diff(outer, inside), 4, 14, 'Frame', {'top': 1}),
        (posts(2.6), 4, 11, 'Frame'),
        (posts(3.3), 11, 13, 'Frame', {'top': 0.6}),
    ]
    layers.append((stroke([(lane, -high / 2 + 6), (lane, high * 0.2)], 2.4), 4, 12, 'Frame', {'top': 0.5}))
    left = -w / 2 + 3
    pins, edges = [], []
    for j, y in enumerate(np.arange(-high * 0.22, high * 0.2, 15)):
        # Spread the pins evenly between the wall and the lane, so that the ball fits past each of them.
        room = lane - left - 23
        apart = room / int(room / 15)
        pins += [(x, y) for x in np.arange(left + 11 + (j % 2) * apart / 2, lane - 11, apart)]
        edges += [(x, y) for x in (left, lane) if j % 2]
    # Make the small bumpers smaller on a short board, so that the ball still fits past them at the walls.
    small = min(8, 0.28 * (lane - left) - 10.7)
    bumpers = [
        (left + (lane - left) * u, high * v, r)
        for u, v, r in ((0.28, 0.06, small), (0.72, 0.06, small), (0.5, 0.27, 9.5))
    ]
    free = lambda q, room: all(np.hypot(q[0] - x, q[1] - y) > r + room for x, y, r in bumpers)
    pins = [q for q in pins if free(q, 10)]
    # Bumps on the walls change the ball's path. Along smooth walls, every ball would end in the same pocket,
    # however hard it is shot.
    bow, a = w / 2 - 3, np.radians(100)
    kicks = [move(circle(5), *q) for q in edges if free(q, 14)]
    kicks.append(move(circle(7), bow * np.cos(a), high / 2 - w / 2 + bow * np.sin(a)))
    kicks = inter(inter(union(*kicks), inside), move(rect(lane - left, 999), (lane + left) / 2))
    layers.append((kicks, 4, 12, 'Pins', {'top': 0.5}))
    layers.append((union(*[move(circle(1.8), *q) for q in pins]), 4, 12, 'Pins', {'top': 0.5}))
    for x, y, r in bumpers:
        layers += [
            (move(circle(r), x, y), 4, 11, 'Bumpers', {'top': 1.4}),
            (move(star(5, r * 0.6, r * 0.28), x, y), 11, 11.8, 'Pins'),
        ]
    for i in range(1, 5):
        x = left + (lane - left) * i / 5
        layers.append((stroke([(x, -high / 2 + 3), (x, -high / 2 + 22)], 2.2), 4, 11, 'Frame', {'top': 0.5}))
    layers.append((move(rect(6.6, 8), px, -high / 2 + 1), 5, 99, None))
    colors = {'Board': p.board, 'Pins': p.pins, 'Bumpers': p.bumpers, 'Frame': p.frame}
    board = cake(layers, colors)
    grip = move(rect(15, 8, 3), 0, -24)
    plunger = cake(
        [
            (
                union(rect(5.8, 44, 1), move(rect(10, 5, 2), 0, 20), grip),
                0,
                5.6,
                'Bumpers',
                {'top': 0.8, 'foot': 0.4},
            ),
            # A groove for the rubber band
            (inter(diff(grip, offset(grip, -1.2)), move(rect(99, 9), 0, -28)), 1.8, 4, None),
        ],
        colors,
    )
    tilt = lambda bodies: [b.turned('x', 7).moved(0, 0, high * 0.062) for b in bodies]
    foot = cake([(rect(w * 0.6, 10, 2), 0, high * 0.11, 'Frame', {'foot': 0.5})], colors)
    show = tilt(
        board
        + moved(plunger, px, -high / 2 + 3, 5.4)
        + [
            marble(px, -high / 2 + 33, 4),
            marble(left + 8, -high / 2 + 8, 4),
            marble(left + (lane - left) * 0.5, high * 0.06, 4),
        ]
    ) + moved(foot, 0, high * 0.38)
    return board + moved(plunger, w / 2 + 16) + moved(foot, 0, high / 2 + 10), show


@part(
    id='mini_hoop_shooter',
    name='Mini hoop shooter',
    cat='toys',
    sub='Desk toys',
    blurb='Basketball for two fingers: press the springy spoon and sink the ball from across the keyboard.',
    note='Glue post and spoon into the court, the cup onto the spoon. PETG keeps the spoon springy. Ball: 16 mm, wood or foam. '
    + SMALL,
    settings=[
        number('high', 'Hoop height', 96, 76, 140, 2, 'mm'),
        color('court', 'Court', '#c98a4b'),
        color('board', 'Backboard and post', CREAM),
        color('hoop', 'Hoop and spoon', '#e0602a'),
    ],
    look={'tilt': 24, 'turn': 44},
)
def mini_hoop_shooter(p):
    # The base plate (the court) reaches below the spoon. Otherwise, pressing the spoon would tip the toy
    # over.
    lines = union(ring(rect(142, 54, 6), 1.6), diff(circle(12), circle(10.6)), rect(1.6, 54))
    court = cake(
        [
            (move(rect(150, 62, 9), -15), 0, 5, 'Court', {'top': 0.8, 'foot': 0.5}),
            (move(lines, -15), 4.2, 5, 'Board'),
            (move(rect(8.4, 18.4), 50, 0), 1.6, 99, None),
            (move(rect(8.4, 14.4), -44, 0), 1.6, 99, None),
        ],
        {'Court': p.court, 'Board': p.board},
    )
    # Post and board print lying flat. The hoop is a separate piece that pushes into two slots.
    post = union(rect(18, p.high, 2), move(rect(48, 34, 4), 0, p.high / 2 - 8))
    box_ = ring(move(rect(20, 14, 1), 0, p.high / 2 - 12), 1.8)
    board = cake(
        [
            (post, 0, 8, 'Board', {'top': 0.6, 'foot': 0.4}),
            (box_, 7.4, 8.4, 'Hoop'),
            (move(rect(12.4, 4.4), 0, p.high / 2 - 22), 0, 99, None),
        ],
        {'Board': p.board, 'Hoop': p.hoop},
    )
    hoop = cake(
        [
            (
                union(diff(circle(13.4), circle(10.8)), diff(move(rect(12, 18), 0, 18), circle(12))),
                0,
                4,
                'Hoop',
                {'top': 0.8, 'foot': 0.4},
            )
        ],
        {'Hoop': p.hoop},
    )
    # The spoon as seen from the side: a foot, a thin curve that bends, and a cup.
    line = curve([(0, 0), (0, 9), (4, 16), (16, 19), (30, 19)], 8)
    side = union(move(rect(8, 12, 1), 0, -1), stroke(line, 2.6))
    spoon = cake([(side, 0, 14, 'Hoop')], {'Hoop': p.hoop})
    dish = lathe('Hoop', p.hoop, [(0, 0), (7, 0), (10, 4), (10, 6), (8.6, 6), (6, 2.4), (0, 1.8)], 40)
    ball_ = ball('Ball', '#e0602a', (0, 0, 0), 8, 32)
    post_up = moved(turned(turned(board, 'x', 90), 'z', -90), 54, 0, p.high / 2 + 1.6)
    hoop_up = moved(turned(hoop, 'z', -90), 29, 0, p.high - 22.4)
    spoon_up = moved(turned(spoon, 'x', 90), -44, 7, 8.4)
    spoon_up = [b.turned('z', 180, (-44, 0, 0)) for b in spoon_up]
    show = court + post_up + hoop_up + spoon_up + [dish.moved(-78, 0, 27.4), ball_.moved(-78, 0, 37.4)]
    flat = court + moved(board, 92, 20) + moved(hoop, -30, 52) + moved(spoon, 20, 50) + [dish.moved(2, 46)]
    return flat, show


@part(
    id='desk_catapult_toy',
    name='Desk catapult with castle',
    cat='toys',
    sub='Desk toys',
    blurb='One springy piece that flings paper balls, and a castle wall that is begging to be hit.',
    note='PETG keeps the arm springy. Only for soft things, never at faces. ' + SMALL,
    settings=[
        number('long', 'Length', 96, 76, 140, 2, 'mm'),
        number('blocks', 'Castle blocks', 6, 3, 10),
        color('arm', 'Catapult', WOOD),
        color('wheel', 'Wheels', RED),
        color('stone', 'Castle', GREY),
        color('flag', 'Flags', RED),
    ],
    look={'tilt': 16, 'turn': 30},
    fits='Flag, Castle',
)
def desk_catapult_toy(p):
    k = p.long / 96
    line = curve([(-40, 13), (30, 13), (44, 19), (40, 29), (24, 32), (-42, 50)], 10)
    cup_ = stroke(arc(9, 190, 350, 14) + (-49, 61), 3.8)
    side = union(stroke(line, [7, 7, 5.4, 3.4, 3, 3.6, 4.6]), move(rect(92, 8, 3), 0, 13), cup_)
    hub = lambda x: move(circle(12), x, 12)
    spokes = union(
        *[
            diff(move(circle(9), x, 12), move(union(rect(3, 30), rect(30, 3)), x, 12), move(circle(4), x, 12))
            for x in (-31, 31)
        ]
    )
    wheels = union(hub(-31), hub(31))
    layers = [
        (wheels, 0, 5, 'Wheels', {'foot': 0.4}),
        (soften(side, 0, 1), 5, 27, 'Catapult'),
        *leaning(
            lambda by: union(move(circle(4 + by), -31, 12), move(circle(4 + by), 31, 12)), 19, 27, 'Wheels', 8
        ),
        (wheels, 27, 32, 'Wheels', {'top': 0.8}),
        (spokes, 29.6, 40, None),
    ]
    body = cake(
        [(soften(side, 0, 1), 0, 5, 'Catapult', {'foot': 0.4}), *layers],
        {'Catapult': p.arm, 'Wheels': p.wheel},
    )
    stone = lambda w, h: cake(
        [
            (
                # The flag stands in the slit below the notch.
                diff(rect(w, h), move(rect(w * 0.24, h * 0.3), 0, h / 2), move(rect(2.9, h), 0, h / 2)),
                0,
                12,
                'Castle',
                {'top': 0.6, 'foot': 0.4},
            )
        ],
        {'Castle': p.stone},
    )
    one = stone(20, 15)
    flag = cake(
        [
            (
                union(rect(2.6, 26, 1), polygon([(0, 13), (14, 8), (0, 3)]), move(rect(11, 7, 0.5), 0, -9.5)),
                0,
                2.6,
                'Flag',
                {'foot': 0.3},
            )
        ],
        {'Flag': p.flag},
    )
    flat, show = list(body), [b.turned('x', 90).moved(-8, 16) for b in body]
    show.append(ball('Paper', '#fffdf4', (-57, 0, 62), 7.6, 14))
    placed, level, room = 0, 0, 4
    while placed < p.blocks:
        row_ = min(room, p.blocks - placed)
        for i in range(row_):
            show += moved(
                turned(turned(one, 'x', 90), 'z', 90), 66, (i - (row_ - 1) / 2) * 20.4, 7.5 + level * 15
            )
        placed, level, room = placed + row_, level + 1, max(1, room - 1)
    for i in range(p.blocks):
        flat += moved(one, -44 + 24 * (i % 5), -16 - 19 * (i // 5))
    flat += moved(flag, 66, 14)
    show += moved(turned(flag, 'x', 90), 72, (row_ - 1) * 10.2 + 1.3, level * 15 + 5.7)
    return [b.scaled(k) for b in flat], [b.scaled(k) for b in show]


@part(
    id='spinning_top_trio',
    name='Spinning top trio',
    cat='toys',
    sub='Play',
    blurb='Three tops with three tempers: one slow, one quick, one that hums. Which spins the longest?',
    note='Print with 100 % infill, as heavy tops spin longer, and with a brim. ' + SMALL,
    settings=[
        number('wide', 'Width', 42, 32, 60, 1, 'mm'),
        color('one', 'First top', RED),
        color('two', 'Second top', TEAL),
        color('three', 'Third top', MUSTARD),
        color('stripe', 'Stripes', CREAM),
    ],
    look={'tilt': 30, 'turn': 12},
)
def spinning_top_trio(p):
    k = p.wide / 42
    # The tops are wide and low. A tall top would have to spin faster than fingers can make it.
    lines = [
        [
            (0, 0),
            (1, 0),
            (3, 1),
            (18, 5),
            (21, 7.4),
            (21, 9),
            (20, 10.4),
            (5.4, 22.6),
            (3, 25.4),
            (2.6, 35.6),
            (6, 39),
            (6, 40),
            (0, 40),
        ],
        [
            (0, 0),
            (1, 0),
            (2.6, 1.2),
            (14, 4.6),
            (18.6, 7.6),
            (18.6, 9.4),
            (17.4, 10.8),
            (5, 22),
            (3, 24.6),
            (2.6, 34.6),
            (6, 38),
            (6, 39),
            (0, 39),
        ],
        [
            (0, 0),
            (1, 0),
            (3, 1),
            (20.4, 6),
            (21, 7.4),
            (21, 9.4),
            (20, 10.8),
            (5.4, 23),
            (3, 25.8),
            (2.6, 36),
            (6, 39.4),
            (6, 40.4),
            (0, 40.4),
        ],
    ]
    bands = [
        ((20, 6.6), (21, 8.2), (20.2, 10.2)),
        ((16.8, 6.4), (18.7, 8.5), (17.9, 10.2)),
        ((20.4, 6.2), (21.1, 8.4), (20.3, 10.4)),
    ]
    flat, show = [], []
    for i, (line, band) in enumerate(zip(lines, bands)):
        name, tint = (('First top', p.one), ('Second top', p.two), ('Third top', p.three))[i]
        smooth = [line[0], line[1], *line[2:]]
        body = lathe(
            name,
            tint,
            smooth,
            72,
            (lambda a, q, z: np.where(q > 8, ribs(14, 1.4)(a, q, z), q)) if i == 2 else None,
        )
        stripe = lathe(
            'Stripes',
            p.stripe,
            [(band[0][0] - 2, band[0][1]), *[(q + 0.5, z) for q, z in band], (band[2][0] - 2, band[2][1])],
            72,
        )
        # The top prints upside down on its handle, so it needs no supports. The tip prints last and stays
        # sharp.
        one = [body, stripe]
        high = line[-1][1]
        base = [b.turned('x', 180).moved(0, 0, high) for b in one]
        flat += moved(base, i * 48)
        lean = ((0, 0), (10, 30), (-12, -40))[i]
        show += [
            b.turned('y', lean[0]).turned('z', lean[1]).moved(*((0, 0, 0), (48, 14, 0), (26, -46, 0))[i])
            for b in one
        ]
    return [b.scaled(k) for b in flat], [b.scaled(k) for b in show]


@part(
    id='rattleback_spinner',
    name='Rattleback',
    cat='toys',
    sub='Play',
    blurb='Spin it one way and it goes on turning. Spin it the other way: it rattles, stops and turns back.',
    note='Print it flat side down, sand the belly smooth and turn it over and glue both weights into their hollows. '
    + SMALL,
    settings=[
        number('long', 'Length', 96, 70, 140, 2, 'mm'),
        color('body', 'Boat', TEAL),
        color('art', 'Arrows', CREAM),
        color('weights', 'Weights', MUSTARD),
    ],
    look={'tilt': 46, 'turn': 24},
)
def rattleback_spinner(p):
    k = p.long / 96
    plan = circle(48, 96, squash=0.33)
    hull = f.egg((0, 0, 1.2), (48, 15.8, 14))
    # The deck lies on the print bed. Its arrows show the direction in which the boat prefers to turn.
    bow = stroke(arc(9, 20, 165, 20), 2.6)
    arrow = union(bow, polygon([(-13, 3.4), (-4.6, 3.4), (-9.6, -4.2)]))
    planks = [diff(offset(plan, -2.2), offset(plan, -3.6)), *[move(rect(1, 22), x, 0) for x in (-20, 20)]]
    art = inter(union(*planks, arrow, spin(arrow, 180), circle(3)), offset(plan, -1.4))
    # The weights are off the long axis, which makes the boat turn in the direction of the arrows. That is the
    # whole secret.
    spots = [(s * 32, s * 4.4) for s in (-1, 1)]
    hollows = [q for at in spots for q in move(circle(6.2), *at)]
    deck = cake(
        [(plan, 0, 2.4, 'Boat'), *sunk(art, 'Arrows'), (hollows, -1, 0.8, None)],
        {'Boat': p.body, 'Arrows': p.art},
    )
    body = [*deck, f.skin('Boat', p.body, f.above(hull, 1), (-50, -18, 0), (50, 18, 18), 0.8)]
    weight = cake(
        [(circle(6), 0, 8, 'Weights', {'top': 1.4}), (shape('star', 6.4), 8, 8.8, 'Stars')],
        {'Weights': p.weights, 'Stars': p.body},
    )
    domes = [b for x, y in spots for b in moved(weight, x, -y)]
    flat = body + moved(domes, 0, -28)
    up = moved(turned(body, 'x', 180), 0, 0, 15) + moved(domes, 0, 0, 14.2)
    return scaled(flat, k), scaled(turned(turned(up, 'x', 7), 'y', -4), k)


@part(
    id='paddle_clacker',
    name='Paddle clacker',
    cat='toys',
    sub='Play',
    blurb='Three hands that clap louder than two. For the stadium, the finish line and the kitchen band.',
    note='Push the double pin through all three, glue its cap on and clap. ' + SMALL,
    settings=[
        number('long', 'Length', 150, 120, 200, 5, 'mm'),
        select('shape', 'Shape', 'hand', {'hand': 'Hand', 'heart': 'Heart', 'star': 'Star'}),
        color('middle', 'Middle and handle', MUSTARD),
        color('sides', 'Clapping sides', RED),
    ],
    look={'tilt': 40, 'turn': -22},
)
def paddle_clacker(p):
    k = p.long / 150
    palm = union(
        move(rect(42, 40, 14), 0, 22),
        *[stroke([(x, 34), (x * 1.5, y)], 9) for x, y in ((-15.4, 62), (-5.2, 71), (5.2, 70), (15.4, 59))],
        stroke([(15, 18), (31, 36)], 11),
    )
    face = {
        'hand': palm,
        'heart': move(shape('heart', 58), 0, 34),
        'star': move(soften(star(5, 36, 18), 2, 2), 0, 32),
    }[p.shape]
    neck = rect(28, 30, 3)
    # The pin that holds the three hands has two legs. On a single leg, the outer hands would turn away and
    # hang next to the handle.
    hole = both(move(circle(3.6), 7, -7))
    # The outer hands have longer holes, so that they can swing.
    slot = both(move(rect(7.2, 8.6, 3), 7, -7))
    middle = cake(
        [
            (
                soften(union(face, neck, stroke([(0, -8), (0, -72)], [17, 20])), 0, 3),
                0,
                5,
                'Middle',
                {'top': 1, 'foot': 0.5},
            ),
            (hole, 0, 9, None),
        ],
        {'Middle': p.middle},
    )
    side = cake(
        [
            (soften(union(face, neck), 0, 3), 0, 4, 'Sides', {'top': 1, 'foot': 0.5}),
            (slot, 0, 9, None),
        ],
        {'Sides': p.sides},
    )
    # The pin prints lying down. Clapping bends it, and a pin printed upright would break between two layers.
    staple = union(move(rect(22, 3, 1), 0, 1.5), *both(move(rect(5.4, 27), 7, 14.5)))
    pin = cake([(staple, 0, 5.4, 'Middle', {'top': 1.2, 'foot': 1.2})], {'Middle': p.middle})
    ends = both(move(circle(3.5), 7, 0))
    cap = cake([(diff(rect(25, 12, 5), ends), 0, 4, 'Cap', {'top': 0.6})], {'Cap': p.middle})
    flat = middle + moved(side, 74) + moved(side, -74) + moved(pin, 30, -50) + moved(cap, 32, -62)
    swing = lambda bodies, a, z: [b.moved(0, 7).turned('x', a).moved(0, -7, z) for b in bodies]
    show = (
        moved(middle, 0, 0, 15)
        + swing(side, 16, 23)
        + swing(side, -12, 9.4)
        + stand(pin, 0, -4.3, 4)
        + moved(cap, 0, -7, 28)
    )
    return [b.scaled(k) for b in flat], [b.scaled(k) for b in show]
