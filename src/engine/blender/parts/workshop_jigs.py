"""Dust ports, drilling jigs and parts for small repairs."""

import numpy as np
from kit import gear, props
from kit.cake import cake, sunk
from kit.colors import CREAM, GREEN, GREY, INK, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.fits import MAGNET
from kit.household import side
from kit.outline import circle, curve, polygon, rect, stroke, wave
from kit.place import around, moved, on_plate, row, stand, turned
from kit.solid import block, lathe, rod, tube
from kit.text import text
from kit.work import both, diff, inter, move, offset, soften, spin, union

from .registry import part
from .settings import color, number, select

PINE = '#d9b483'


def hose(start, tint=INK, radius=20.0, ring=6.0):
    """For pictures: a ribbed hose along a path."""
    path = curve(start, 14)
    far = np.concatenate([[0], np.cumsum(np.linalg.norm(np.diff(path, axis=0), axis=1))])
    at = np.arange(0, far[-1], ring / 4)
    fine = np.stack([np.interp(at, far, path[:, i]) for i in range(3)], 1)
    return [tube('Hose', tint, fine, radius + 1.3 * np.sin(at / ring * 2 * np.pi), 32, ends='flat')]


@part(
    id='stepped_dust_hose_adapter',
    name='Stepped dust hose adapter',
    cat='workshop',
    sub='Jigs and dust',
    blurb="One adapter for every hose in the shop: each step is another width, ribbed to hold. Saw off what you don't need.",
    note=(
        'PETG lasts longest. When you saw off the narrow end, take the collar below it off, too. '
        'Empty hose and tool before you grind metal: sparks and dust burn.'
    ),
    settings=[
        number('large', 'Widest step', 63, 45, 100, 0.5, 'mm'),
        number('small', 'Narrowest step', 32, 20, 42, 0.5, 'mm'),
        number('steps', 'Steps', 4, 2, 6),
        number('high', 'Step height', 22, 14, 32, 1, 'mm'),
        color('adapter', 'Adapter', MUSTARD),
        color('collars', 'Collars', TEAL),
    ],
    look={'tilt': 20, 'turn': 20},
)
def stepped_dust_hose_adapter(p):
    steps = np.linspace(p.large, p.small, p.steps)
    # Inside, a cone at 45 degrees leads to the next width. With few steps that differ a lot, the cone needs
    # more height.
    high = [max(p.high, (a - b) / 2 + 5) for a, b in zip(steps, steps[1:])] + [p.high]
    ends = np.cumsum(high)
    outer = []
    for d, long, end in zip(steps, high, ends):
        r, z = d / 2, end - long
        n = int(long // 5)
        outer += [(r - 0.4, z)]
        for k in range(n):
            a = z + 2 + k * (long - 4) / n
            # The barbs are symmetrical, because the hose of the wide end comes from below and that of the
            # narrow end from above.
            outer += [(r, a), (r + 0.7, a + 1.5), (r, a + 3)]
        outer += [(r - 0.4, end)]
    wall = 2.4
    inside = [(p.large / 2 - wall, 0)]
    for a, b, z in zip(steps, steps[1:], ends):
        inside += [(a / 2 - wall, z - (a - b) / 2 - 3), (b / 2 - wall, z - 3)]
    inside.append((p.small / 2 - wall, ends[-1]))
    body = [lathe('Adapter', p.adapter, [*outer, *inside[::-1]], 120)]
    # A colored collar at the end of each step shows how far to push the hose on.
    for d, z in zip(steps[:-1], ends):
        r = d / 2
        body.append(
            lathe(
                'Collars',
                p.collars,
                [
                    (r - 1.2, z - 4.6),
                    (r + 0.4, z - 4.6),
                    (r + 1.9, z - 3),
                    (r + 1.9, z - 0.8),
                    (r + 1.1, z),
                    (r - 1.2, z),
                ],
                120,
            )
        )
    top = ends[-1]
    r = p.small / 2
    return body, body + hose(
        [(0, 0, top - p.high * 0.7), (0, 0, top + 14), (10, 3, top + 36), (34, 8, top + 52)],
        '#3c4050',
        r + 2.6,
    )


@part(
    id='magnetic_dust_port_coupler',
    name='Magnetic dust port coupler',
    cat='workshop',
    sub='Jigs and dust',
    blurb='Move the hose from the saw to the sander with a click: two rings full of magnets find each other by themselves.',
    note=(
        'Glue the magnets in with all poles the same way on one ring, the other way on its partner; glue in the '
        'hose, too, or they pull it out. Keep magnets away from children and pacemakers.'
    ),
    settings=[
        number('hose', 'Hose, outside', 40, 25, 65, 0.5, 'mm'),
        number('port', 'Tool port, outside', 36, 25, 65, 0.5, 'mm'),
        select('magnet', 'Magnets', '8x3', {'6x2': '6 x 2 mm', '8x3': '8 x 3 mm', '10x2': '10 x 2 mm'}),
        number('count', 'Magnets in a ring', 6, 4, 8),
        color('one', 'Hose side', TEAL),
        color('two', 'Tool side', MUSTARD),
    ],
    look={'tilt': 26, 'turn': 30},
)
def magnetic_dust_port_coupler(p):
    mr, deep = MAGNET[p.magnet]
    inner = max(p.hose, p.port) / 2
    far = inner + 3.4 + mr
    spots = [spin(move(circle(mr), far), 360 * i / p.count) for i in range(p.count)]
    flange = soften(
        union(
            circle(inner + 5), *[spin(move(circle(mr + 2.6), far), 360 * i / p.count) for i in range(p.count)]
        ),
        0,
        5,
    )

    def half(name, tint, d):
        r = d / 2 + 0.2
        thick = deep + 2.4
        rings = [
            (flange, 0, thick, name, {'top': 0.8}),
            (union(*spots), 0, deep, None),
            (circle(r + 2.8), thick, thick + 26, name, {'top': 0.8}),
            (circle(r), thick, 99, None),
            (circle(r - 2), -1, 99, None),
        ]
        return cake(rings, {name: tint})

    one, two = half('Hose side', p.one, p.hose), half('Tool side', p.two, p.port)
    magnets = [
        lathe('Magnet', props.SILVER, [(0, 0.1), (mr - 0.1, 0.1), (mr - 0.1, deep), (0, deep)], 28)
        .moved(far)
        .turned('z', 360 * i / p.count)
        for i in range(p.count)
    ]
    lie = lambda bodies, x, way: [b.turned('y', way * 90).moved(x, 0, far + mr + 4) for b in bodies]
    up = lie(one + magnets, 17, 1) + lie(two + magnets, -17, -1)
    mid = far + mr + 4
    tube_ = hose([(28, 0, mid), (52, 0, mid), (74, 6, mid - 4)], '#3c4050', p.hose / 2 - 1.4)
    return row([one, two], 6), up + tube_


@part(
    id='grinder_dust_shroud',
    name='Grinder dust shroud',
    cat='workshop',
    sub='Jigs and dust',
    blurb='Clamps around the neck of an angle grinder and leads the dust of stone and plaster into your vacuum.',
    note=(
        'Only for diamond cup wheels on stone: metal sparks light dust. It replaces the guard: never fit a cutting '
        'disc. Wear goggles. PETG; glue collar and spout on. An M4 x 20 bolt tightens the collar.'
    ),
    settings=[
        select('disc', 'Disc', '115', {'115': '115 mm (4 1/2 in)', '125': '125 mm (5 in)'}),
        number('neck', 'Grinder neck', 42, 36, 55, 0.5, 'mm'),
        number('port', 'Vacuum port, outside', 35, 28, 50, 0.5, 'mm'),
        number(
            'reach',
            'Gear head to disc',
            42,
            32,
            65,
            1,
            'mm',
            hint='Measure with the disc on: from where the neck begins to the face that grinds.',
        ),
        color('shroud', 'Shroud', MUSTARD),
        color('collar', 'Collar and spout', NIGHT),
    ],
    look={'tilt': 30, 'turn': -52},
)
def grinder_dust_shroud(p):
    # The collar of the shroud is as high as the neck of a grinder is long. The grinding disc sticks out of
    # the shroud slightly, so that it touches the wall.
    n, r, neck = p.neck / 2 + 0.2, p.port / 2, 12
    h = p.reach - neck - 1
    # Keep the port away from the grinder's head, which is wider than its neck, so that the vacuum hose fits
    # next to it.
    R, far = int(p.disc) / 2 + 9, n + r + 19
    outline = soften(union(circle(R + 3), move(circle(r + 8), 0, far)), 0, 20)
    # The skirt prints upside down, with its roof on the print bed. Collar and spout are separate pieces that
    # are glued on.
    skirt = cake(
        [
            (outline, 0, h, 'Shroud', {'foot': 0.8, 'top': 0.8}),
            (offset(outline, -3), 3.4, h + 9, None),
            (move(circle(r - 2.6), 0, far), -1, 9, None),
            (circle(n), -1, 9, None),
        ],
        {'Shroud': p.shroud},
    )
    gap = move(rect(5, 40), 0, -n - 6)
    ears = diff(both(move(rect(5, 15, 1.5), 5, -n - 8)), circle(n))
    collar = cake(
        [
            (
                diff(circle(n + 8), circle(n), gap, move(circle(r + 5.3), 0, far)),
                0,
                2.4,
                'Collar',
                {'top': 0.6},
            ),
            (diff(union(circle(n + 4), ears), circle(n), gap), 0, neck, 'Collar', {'top': 0.8}),
            *gear.bores(neck + 2, [(-n - 9.8, 2.3, -9, 9, 'y')]),
        ],
        {'Collar': p.collar},
    )
    spout = cake(
        [
            (
                diff(circle(r + 5), circle(r - 2.6), move(circle(n + 4.3), 0, -far)),
                0,
                2.4,
                'Collar',
                {'top': 0.6},
            ),
            (diff(circle(r), circle(r - 2.6)), 0, 36, 'Collar', {'top': 0.8}),
        ],
        {'Collar': p.collar},
    )
    top = moved(turned(skirt, 'x', 180), 0, 0, h)
    head = [
        lathe(
            'Grinder',
            '#3c4050',
            [
                (0, h - 8),
                (n - 1, h - 8),
                (n - 1, h + neck),
                (n + 4, h + neck + 6),
                (n + 2, h + 46),
                (n - 8, h + 52),
                (0, h + 52),
            ],
            56,
        ),
        rod('Disc', GREY, (0, 0, -1), (0, 0, 5), R - 9),
    ]
    motor = [
        tube(
            'Grinder',
            TEAL,
            [(16, 0, h + 34), (60, 0, h + 35), (110, 0, h + 35), (190, 0, h + 35)],
            [25, 29, 25, 27],
            40,
        ),
        tube('Band', INK, [(26, 0, h + 34), (34, 0, h + 34)], 28.4, 40, ends='flat'),
    ]
    up = top + moved(turned(collar + moved(spout, 0, far), 'z', 180), 0, 0, h - 0.3)
    beside = R + n + 14
    return skirt + moved(collar, beside, -24) + moved(spout, beside, n + r), up + head + motor


def drilled(size):
    return circle(size / 2 + 0.1)


@part(
    id='drill_guide_block',
    name='Drill guide block',
    cat='workshop',
    sub='Jigs and dust',
    blurb='Straight holes without a drill press: hold the block on the wood and let the bit follow. The notch below centers it on edges and pipes.',
    note='Guides wear with time: print a fresh one when holes get loose. Keep fingers off the exit side.',
    settings=[
        number('first', 'Smallest bit', 3, 2, 6, 0.5, 'mm'),
        number('step', 'Size step', 1, 0.5, 2, 0.5, 'mm'),
        number('count', 'Holes', 6, 3, 8),
        number('high', 'Height', 32, 22, 50, 1, 'mm'),
        color('block', 'Block', TEAL),
        color('ink', 'Numbers', CREAM),
    ],
    look={'tilt': 34, 'turn': 26},
)
def drill_guide_block(p):
    sizes = [p.first + i * p.step for i in range(p.count)]
    xs, x = [], 8.0
    for d in sizes:
        x += d / 2 + 4
        xs.append(x)
        x += d / 2 + 4
    wide = x + 8
    xs = [q - wide / 2 for q in xs]
    # The notch on the underside of the block closes steeply, so that it needs no supports.
    whole = rect(wide, 40, 5)
    layers = [(whole, 0, p.high, 'Block', {'top': 1.4})]
    layers += [(rect(999, 2 * (9 - 0.4 * k)), k / 2, k / 2 + 0.5, None) for k in range(22)]
    marks = []
    for q, d in zip(xs, sizes):
        layers += [
            (
                move(text(f'{d:g}', 6.4, 'montserrat', fit=(d + 6, 6.4), thick=0.15), q, -13.5),
                p.high,
                p.high + 0.8,
                'Numbers',
            ),
            (move(rect(1, 4), q, 17), p.high, p.high + 0.8, 'Numbers'),
        ]
        marks.append((move(drilled(d), q, 0), -1, 99, None))
    body = cake(layers + marks, {'Block': p.block, 'Numbers': p.ink})
    i = p.count // 2
    wood = [block('Wood', PINE, wide + 24, 60, 14, 1, (0, 0, -14))]
    drill = [
        rod('Chuck', '#3c4050', (xs[i], 0, p.high + 30), (xs[i], 0, p.high + 46), 6, 15),
        rod('Chuck', '#3c4050', (xs[i], 0, p.high + 46), (xs[i], 0, p.high + 70), 15),
        *[
            b.turned('x', 180, (xs[i], 0, 0))
            for b in gear.bit((xs[i], 0, -p.high - 32), sizes[i] / 2, p.high + 40)
        ],
    ]
    return body, body + wood + drill


@part(
    id='pocket_hole_drill_jig',
    name='Pocket hole drill jig',
    cat='workshop',
    sub='Jigs and dust',
    blurb="Slanted holes for strong, hidden screw joints. Two guides at 15 degrees and a stop for the board's end.",
    note=(
        'Print solid. Clamp it to the board before you drill, and clear the chips often. '
        "Set the bit's collar: its tip must not reach the stop."
    ),
    settings=[
        number('bit', 'Step bit', 9.5, 6, 10, 0.1, 'mm'),
        number('board', 'Board thickness', 19, 12, 38, 1, 'mm'),
        number('apart', 'Holes apart', 24, 18, 40, 1, 'mm'),
        color('jig', 'Jig', RED),
        color('stop', 'Stop', NIGHT),
    ],
    look={'tilt': 30, 'turn': 142},
)
def pocket_hole_drill_jig(p):
    # The jig as seen from the side. The end of the board is at y = 0. The drill bit comes down at 15 degrees
    # and exits in the middle of the board's thickness.
    lean = np.tan(np.radians(15))
    wide, r = p.apart + p.bit + 16, p.bit / 2 + 0.15
    out = p.board / 2 / lean
    high = 2 * r + 12
    long = out + 66
    reach = lambda q: (q - out) * lean
    guide = polygon(
        [
            (out - 6, 0),
            (long - 8, 0),
            (long, reach(long) - r - 4 if reach(long) - r > 8 else 6),
            (long, reach(long) + r + 6),
            (out + 18, reach(out + 18) + r + 8),
            (out - 6, high * 0.62),
        ]
    )
    base = move(rect(long - out + 30, 5), (long + out) / 2 - 15, 2.5)
    section = soften(union(guide, base), 0, 6)
    # The jig is built from thin slices next to each other. Near a hole, each slice has a slanted channel, and
    # together these channels form a round hole.
    edges = np.linspace(-r, r, 19)
    cuts = []
    for s in (-1, 1):
        for a, b in zip(edges, edges[1:]):
            half = np.sqrt(max(r * r - ((a + b) / 2) ** 2, 0.01)) / np.cos(np.radians(15))
            slot = polygon(
                [
                    (out - 80, reach(out - 80) - half),
                    (long + 30, reach(long + 30) - half),
                    (long + 30, reach(long + 30) + half),
                    (out - 80, reach(out - 80) + half),
                ]
            )
            cuts.append((slot, wide / 2 + s * p.apart / 2 + a, wide / 2 + s * p.apart / 2 + b, None))
    fence = move(rect(6, p.board * 0.7 + 5, 1.5), -3, -p.board * 0.35 + 2.5)
    bar = union(move(rect(out + 10, 5), out / 2 - 1, 2.5), fence)
    body = cake(
        [
            (union(section, bar), 0, wide, 'Jig', {'top': 0.8, 'foot': 0.4}),
            (diff(fence, move(rect(40, 40), 0, 17)), 0, wide, 'Stop'),
            *cuts,
        ],
        {'Jig': p.jig, 'Stop': p.stop},
    )
    up = [b.turned('x', 90).turned('z', 90).moved(-wide / 2) for b in body]
    wood = [block('Wood', PINE, wide + 56, 150, p.board, 1, (0, 75.2, -p.board - 0.1))]
    s = p.apart / 2
    at = lambda q: (s, q, reach(q))
    drill = [
        rod('Bit', props.SILVER, at(out + 8), at(long + 42), p.bit / 2),
        rod('Chuck', '#3c4050', at(long + 38), at(long + 50), 6, 14),
        rod('Chuck', '#3c4050', at(long + 50), at(long + 72), 14),
    ]
    return on_plate(body), up + wood + drill


@part(
    id='dowel_centering_jig',
    name='Dowel centering jig',
    cat='workshop',
    sub='Jigs and dust',
    blurb='Turn it until both pins touch the board, and the hole sits dead center on the edge. Works on any thickness in between.',
    note='Glue the red guide onto the bar, with the bit in both holes to line them up.',
    settings=[
        number('bit', 'Dowel', 8, 4, 12, 0.5, 'mm'),
        number('board', 'Thickest board', 40, 18, 60, 1, 'mm'),
        number('guide', 'Guide height', 18, 10, 30, 1, 'mm'),
        color('jig', 'Jig', MUSTARD),
        color('ring', 'Ring', RED),
    ],
    look={'tilt': 34, 'turn': 26},
)
def dowel_centering_jig(p):
    far, r = p.board / 2 + 7, p.bit / 2 + 0.12
    bar = soften(union(*[move(circle(8), s * far) for s in (-1, 1)], circle(r + 9), rect(2 * far, 11)), 0, 9)
    pins = both(move(circle(5), far))
    hole = circle(r)
    # The jig prints on its face with its pins up. In use, the pins point down.
    marks = both(move(polygon([(-3, 0), (3, 4), (3, -4)]), far * 0.56 + r * 0.3))
    body = cake(
        [
            (bar, 0, 8, 'Jig', {'top': 1, 'foot': 0.6}),
            *sunk(marks, 'Ring'),
            (pins, 8, 26, 'Jig', {'top': 1.2}),
            (hole, -1, 99, None),
        ],
        {'Jig': p.jig, 'Ring': p.ring},
    )
    tower = cake(
        [
            (circle(r + 5), 0, p.guide, 'Ring', {'top': 1}),
            (diff(circle(r + 8), circle(r + 4)), 0, 2, 'Ring', {'top': 0.6}),
            (hole, -1, 99, None),
        ],
        {'Ring': p.ring},
    )
    thick = 22.0
    turn = np.degrees(np.arcsin(min(1, (thick + 10) / 2 / far)))
    jig = [b.turned('z', turn) for b in turned(body, 'x', 180)] + tower
    wood = [
        block('Wood', PINE, 190, thick, 74, 1, (0, 0, -82)),
        *[rod('Dowel', '#c99b66', (s * 66, 0, -9), (s * 66, 0, 14), p.bit / 2) for s in (-1, 1)],
    ]
    drill = [b.turned('x', 180) for b in gear.bit((0, 0, -p.guide - 36), p.bit / 2, p.guide + 44)] + [
        rod('Chuck', '#3c4050', (0, 0, p.guide + 32), (0, 0, p.guide + 44), 6, 13),
        rod('Chuck', '#3c4050', (0, 0, p.guide + 44), (0, 0, p.guide + 64), 13),
    ]
    return body + moved(tower, 0, r + 28), jig + wood + drill


@part(
    id='loc_hose_helping_hands_base',
    name='Helping hands base',
    cat='workshop',
    sub='Bench helpers',
    blurb='A steady foot for bendy snap-on coolant hose: add clips to the arms and you have four extra hands for soldering and painting.',
    note='Made for 1/4 in snap-together hose. A steel washer or a few coins glued below make it steadier.',
    settings=[
        number('arms', 'Arms', 4, 2, 6),
        number(
            'ball', 'Ball width', 11.6, 10, 16, 0.1, 'mm', hint='Measure the ball of one of your hose links.'
        ),
        number('wide', 'Base width', 110, 90, 160, 5, 'mm'),
        color('base', 'Base', NIGHT),
        color('tray', 'Tray', MUSTARD),
    ],
    look={'tilt': 22, 'turn': 20},
)
def loc_hose_helping_hands_base(p):
    R, r = p.wide / 2, p.ball / 2
    lobes = [spin(move(circle(r + 9), R - r - 9), 360 * i / p.arms) for i in range(p.arms)]
    foot = soften(union(circle(R * 0.76), *lobes), 0, 12)
    bowl = circle(R * 0.5)
    body = cake(
        [
            (foot, 0, 16, 'Base', {'top': 3, 'foot': 0.8}),
            (bowl, 4, 99, None),
            (bowl, 3, 4.2, 'Tray'),
            (diff(circle(R * 0.5 + 3), bowl), 16, 18, 'Tray', {'top': 0.8}),
        ],
        {'Base': p.base, 'Tray': p.tray},
    )
    # The lower part of the ball is a 45 degree cone, because a round one would hang in the air.
    k = r * 0.7071
    line = [
        (0, 14),
        (r + 4, 14),
        (r + 1, 17),
        (k, 19),
        *[(r * np.cos(a), 19 + k + r * np.sin(a)) for a in np.linspace(-np.pi / 4, np.pi * 0.42, 12)],
        (r * 0.24, 19 + k + r * 0.8),
        (0, 19 + k + r * 0.8),
    ]
    stud = lathe('Base', p.base, line, 48)
    body += around(stud, p.arms, R - r - 9)
    links = []
    tints = ('#e0703a', '#3c4050')
    for i in range(p.arms):
        a = 2 * np.pi * i / p.arms
        c, s = np.cos(a), np.sin(a)
        q = R - r - 9
        top = 120 + 24 * (i % 2)
        path = curve(
            [
                (c * q, s * q, 19 + k),
                (c * (q + 22), s * (q + 22), 60),
                (c * (q + 10), s * (q + 10), 100),
                (c * 26, s * 26, top),
            ],
            5,
        )
        for u, v in zip(path, path[1:]):
            links.append(
                tube(
                    'Link',
                    tints[i % 2],
                    [u + (v - u) * t for t in (0, 0.2, 0.7, 1.06)],
                    [r + 2.6, r + 3, r, r - 1.6],
                    20,
                    ends='flat',
                )
            )
        way = (path[-1] - path[-2]) / np.linalg.norm(path[-1] - path[-2])
        links.append(
            tube(
                'Clip', props.SILVER, [path[-1], path[-1] + way * 10, path[-1] + way * 27], [3, 4.6, 1.2], 12
            )
        )
    board = cake(
        [
            (rect(46, 34, 2), 0, 1.8, 'Board'),
            (
                union(*[move(rect(5, 5), x, y) for x, y in ((-14, 8), (12, 9), (14, -8))], rect(14, 12)),
                1.8,
                4,
                'Chips',
            ),
        ],
        {'Board': GREEN, 'Chips': INK},
    )
    screws = [
        lathe('Screw', props.SILVER, [(0, 0), (3, 0), (3, 2), (1.4, 2), (1.4, 9), (0, 9)], 16)
        .turned('x', 80)
        .moved(x, y, 7)
        for x, y in ((-9, 2), (4, 8), (8, -6), (-3, -10))
    ]
    return body, body + links + moved(turned(board, 'z', 12), 0, 0, 130) + screws


@part(
    id='blind_wand_handle',
    name='Blind wand handle',
    cat='workshop',
    sub='Quick fixes',
    blurb='A new handle for the rod of your blinds when the old one has cracked. Twisted ribs make it pleasant to turn.',
    note='A drop of glue keeps it on the rod.',
    settings=[
        number('rod', 'Rod width', 8, 4, 13, 0.1, 'mm'),
        select('kind', 'Rod', 'hex', {'hex': 'Six-sided', 'round': 'Round'}),
        number('long', 'Handle length', 85, 50, 130, 5, 'mm'),
        number('twist', 'Twist', 2.4, 0, 5, 0.2),
        color('handle', 'Handle', TEAL),
        color('tip', 'Tip', CREAM),
    ],
    look={'tilt': 16, 'turn': 20},
)
def blind_wand_handle(p):
    L, r = p.long, p.rod / 2 + 4.4
    line = curve([(r + 1.4, 8), (r + 3.4, L * 0.25), (r + 0.4, L * 0.62), (r, L - 4)], 10)
    # The hole begins at the top of the handle. It can have six sides, because the `mod` of `lathe` also
    # shapes the inner wall.
    sides = 72
    hole = p.rod / 2 + 0.15
    six = lambda a: (
        np.cos(np.pi / 6) / np.cos((a % (np.pi / 3)) - np.pi / 6) * 1.1547 if p.kind == 'hex' else 1.0 + 0 * a
    )

    def mod(a, q, z):
        w = 0.75 * np.cos(8 * (a + np.radians(p.twist) * z))
        return np.where(q <= hole + 0.01, hole * six(a), q + w)

    outer = [(r - 1, 7.6, 0), *[(*q, 1) for q in line], (r - 1.4, L, 0)]
    body = lathe(
        'Handle', p.handle, [(0, 7.6, 0), *outer, (hole, L, 1), (hole, 18, 1), (0, 18, 0)], sides, mod, 1.6
    )
    # A long handle stands on a wider tip. Otherwise it would fall over while it prints.
    t = max(r, L / 17 + 2)
    tip = lathe(
        'Tip',
        p.tip,
        [(0, 0), (t - 2, 0), *curve([(t - 0.6, 1), (t + 0.6, 4.4), (t - 0.4, 7.8)], 5).tolist(), (0, 7.8)],
        56,
    )
    bodies = [tip, body]
    # For the picture: the wand on a window with half-closed blinds.
    show = [b.moved(-22, -14, -10) for b in bodies]
    slats = [
        b.moved(4, 12, 78 - 17 * i)
        for i in range(5)
        for b in side('Slat', '#e9a58f', stroke(curve([(-8, -4), (0, 1.4), (8, 4)]), 1.6), 78)
    ]
    box = [block('Rail', CREAM, 86, 26, 18, 2, (4, 12, 88))]
    wand = [
        rod(
            'Rod',
            '#dfe8ea',
            (-22, -14, L - 24),
            (-22, -14, 92),
            p.rod / 2,
            None,
            6 if p.kind == 'hex' else 24,
        )
    ]
    return bodies, show + slats + box + wand


@part(
    id='d_shaft_appliance_knob',
    name='D-shaft appliance knob',
    cat='workshop',
    sub='Quick fixes',
    blurb='Replaces the lost knob of a washer, amplifier or fan. Measure the shaft, type it in, push it on.',
    note='Not for ovens and stoves: plastic softens there.',
    settings=[
        number('shaft', 'Shaft', 6, 4, 10, 0.1, 'mm'),
        number(
            'flat', 'Across the flat', 4.5, 2.5, 9, 0.1, 'mm', hint='From the flat side to the round one.'
        ),
        number('wide', 'Knob width', 38, 22, 60, 1, 'mm'),
        number('high', 'Knob height', 20, 14, 32, 1, 'mm'),
        select('style', 'Style', 'wing', {'wing': 'Wing grip', 'round': 'Round with ribs'}),
        color('knob', 'Knob', RED),
        color('mark', 'Pointer', CREAM),
    ],
    look={'tilt': 40, 'turn': 22},
)
def d_shaft_appliance_knob(p):
    R, h, r = p.wide / 2, p.high, p.shaft / 2 + 0.1
    cut = min(max(p.flat, p.shaft * 0.55), p.shaft - 0.2)
    bore = inter(circle(r), move(rect(99, 99), 0, cut - r - 49.5 + 0.1))
    if p.style == 'wing':
        grip = soften(union(rect(R * 0.62, 2 * R * 0.94, R * 0.24), circle(r + 2.6)), 0, 2)
        layers = [
            (circle(R), 0, h * 0.34, 'Knob', {'top': 1.6, 'foot': 0.3}),
            (grip, 0, h, 'Knob', {'top': 1.6}),
        ]
        pointer = move(rect(2.4, R * 0.5, 1), 0, R * 0.56)
    else:
        layers = [
            (circle(R), 0, 3, 'Knob', {'top': 0.8, 'foot': 0.3}),
            (wave(R - 1.4, 24, 1.6), 0, h, 'Knob', {'top': 1.8}),
        ]
        pointer = move(rect(2.4, R * 0.42, 1), 0, R * 0.58)
    layers += [(pointer, h - 0.2, h + 0.7, 'Pointer', {'top': 0.2}), (bore, -1, h - 3, None)]
    body = cake(layers, {'Knob': p.knob, 'Pointer': p.mark})
    # For the picture: a dial behind the knob, and a second knob from below that shows its D-shaped hole.
    dial = cake(
        [
            (rect(R * 3.5, R * 3.5, 6), -3, -0.4, 'Panel', {'top': 0.8}),
            (union(*[spin(move(rect(1.6, 5), 0, R + 6), a) for a in range(-135, 136, 27)]), -0.4, 0, 'Ticks'),
        ],
        {'Panel': '#3c4050', 'Ticks': CREAM},
    )
    other = [b.turned('x', 180).turned('x', 62).moved(R * 3.1, -R * 0.6, R * 0.9) for b in body]
    return body, [b.turned('z', -32) for b in body] + dial + other


@part(
    id='drawer_slide_stop_clip',
    name='Drawer slide stop clip',
    cat='workshop',
    sub='Quick fixes',
    blurb='Keeps a drawer from rolling out of its rails: press the clip into the rail, and the wheel stops right there. Four in a set.',
    note='Its springy side is open towards the front of the drawer. For a heavy one, put a screw through the clip and a free hole of the rail.',
    settings=[
        number(
            'rail', 'Room in the rail', 20, 15, 46, 0.5, 'mm', hint='Between its edges, where the wheel runs.'
        ),
        number('deep', 'Depth of the rail', 10, 6, 16, 0.5, 'mm'),
        number('long', 'Clip length', 18, 14, 30, 1, 'mm'),
        number('count', 'Clips', 4, 1, 8),
        color('clip', 'Clip', RED),
    ],
    look={'tilt': 20, 'turn': 30, 'wall': True},
)
def drawer_slide_stop_clip(p):
    h, L, deep = p.rail, p.long, p.deep - 0.5
    # A block with a springy leaf. The upper edge of the rail presses the leaf down.
    high = h - 4.4
    leaf = stroke([(1 - L / 2, high - 1), (1 - L / 2, h - 2.2), (L / 2 - 1.1, h - 0.3)], 2.2)
    region = union(move(rect(L, high, 1), 0, high / 2), inter(leaf, move(rect(L, 2 * h), 0, h)))
    screw = [
        (move(circle(r), 0, high / 2), z, 99, None) for r, z in ((2.2, -1), (min(4.2, high / 2 - 1.4), 3))
    ]
    clip = cake([(region, 0, deep, 'Clip', {'foot': 0.3}), *screw], {'Clip': p.clip})
    rows = [row([clip] * min(4, p.count - i), 5) for i in range(0, p.count, 4)]
    flat = [b for j, r in enumerate(rows) for b in moved(r, 0, j * (h + 6))]
    # For the picture: the clip in a rail, and a wheel that stops at it.
    flange = lambda y: move(rect(p.deep + 1.4, 1.4), 0.7 - p.deep / 2, y)
    channel = union(flange(-0.7), flange(h + 0.7), move(rect(1.4, h + 2), 0.7, h / 2))
    rail = side('Rail', props.SILVER, channel, 84)
    wheel = [
        b.turned('x', 90).moved(-L / 2 - h * 0.48, -0.5, h * 0.48)
        for b in [
            lathe('Wheel', CREAM, [(0, 0), (h * 0.48, 0), (h * 0.48, deep), (0, deep)], 48),
            lathe('Axle', '#3c4050', [(0, deep), (3, deep), (3, deep + 2), (0, deep + 2)], 24),
        ]
    ]
    wall = block('Cupboard', WOOD, 92, 8, h + 36, 2, (0, 5.4, -18))
    return flat, stand(clip) + rail + wheel + [wall]
