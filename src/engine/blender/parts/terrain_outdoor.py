"""Forests, ruins and markets for minis on a one-inch grid."""

import numpy as np
from kit import field as f
from kit.cake import cake
from kit.colors import BROWN, CREAM, GREEN, GREY, INK, LILAC, MOSS, MUSTARD, RED, TEAL, WOOD
from kit.critter import soft
from kit.outline import blob, circle, curve, ngon, polygon, rect, stroke
from kit.place import grounded, moved, row, stand, turned, wrapped
from kit.plane import inside
from kit.solid import ball, block, lathe, loft, rod, tube
from kit.terrain import barrel, boulders, bricks, crate, floor, pine, trimmed
from kit.text import text
from kit.work import both, diff, inter, move, offset, soften, spin, union

from .registry import part
from .settings import check, color, number, select

DARK = '#5d6472'
SCALE = number('scale', 'Size', 100, 60, 200, 5, '%', hint='100 % suits minis of 28 to 32 mm.')


def sized(bodies, p):
    return [b.scaled(p.scale / 100) for b in bodies]


def meadow(region, tint=MOSS, high=3.0):
    return cake([(region, 0, high, 'Meadow', {'top': 1.6, 'foot': 0.3})], {'Meadow': tint})


def tufts(places, tint=GREEN):
    out = []
    for i, (x, y, z) in enumerate(places):
        for j in range(4):
            a = j * 1.6 + i
            out.append(
                lathe('Grass', tint, [(0, 0), (0.9, 0), (0.25, 3.6 + j % 2), (0, 3.6 + j % 2)], 6)
                .turned('y', 13)
                .turned('z', np.degrees(a))
                .moved(x + np.cos(a) * 0.7, y + np.sin(a) * 0.7, z - 0.3)
            )
    return out


@part(
    id='market_stall_terrain',
    name='Market stalls',
    cat='gaming',
    sub='Terrain and minis',
    blurb='Two stalls with striped roofs, fruit, bread and barrels. Good for shopping, better for chases.',
    note='Print with tree supports.',
    settings=[
        SCALE,
        color('roof', 'First roof', RED),
        color('second', 'Second roof', TEAL),
        color('wood', 'Wood', WOOD),
        color('cloth', 'Stripes', CREAM),
    ],
    look={'tilt': 20, 'turn': 26},
    thin=0.06,
)
def market_stall_terrain(p):
    def stall(tint, name, goods):
        w, d = 46.0, 28.0
        out = [block('Wood', p.wood, w, d * 0.62, 13, 0.6, (0, -d * 0.1, 0))]
        out += [
            block('Dark wood', BROWN, 1.6, 0.9, 12, 0, (x, -d * 0.41 - 0.3, 0.5))
            for x in np.linspace(-w / 2 + 3, w / 2 - 3, 8)
        ]
        out += [block('Dark wood', BROWN, w + 2, d * 0.62 + 2, 1.8, 0.6, (0, -d * 0.1, 12.6))]
        out += [
            rod('Dark wood', BROWN, (x, y, 0), (x, y, 36 if y > 0 else 30), 1.5)
            for x in (-w / 2 + 1.6, w / 2 - 1.6)
            for y in (-d * 0.38, d * 0.42)
        ]
        # A striped awning that slopes down to the front, with scallops at its front edge.
        n = 8
        s = (w + 6) / n
        side = polygon([(-d * 0.66, 27), (d * 0.5, 35.6), (d * 0.5, 37.4), (-d * 0.66, 28.8)])
        for i in range(n):
            x = -w / 2 - 3 + i * s
            c = (name, tint) if i % 2 else ('Stripes', p.cloth)
            out.append(
                cake([(side, 0, s + 0.02, c[0])], {c[0]: c[1]})[0]
                .turned('x', 90)
                .turned('z', 90)
                .moved(x, 0, 0)
            )
            flap = union(move(rect(s - 0.1, 3), 0, 0), move(circle(s / 2 - 0.05), 0, -1.4))
            out += stand(cake([(flap, 0, 1.4, c[0])], {c[0]: c[1]}), x + s / 2, -d * 0.66 + 1.2, 27.2)
        for i, g in enumerate(goods):
            x = (i - (len(goods) - 1) / 2) * 14.4
            tray = cake(
                [(rect(12.4, 12, 0.8), 0, 3.4, 'Wood'), (rect(10.6, 10.2), 1, 9, None)], {'Wood': p.wood}
            )
            out += moved(tray, x, -d * 0.1, 14.2)
            r = (1.9, 2.3, 1.6)[i % 3]
            rng = np.random.default_rng(i)
            out += [
                ball(
                    'Goods',
                    g,
                    (
                        x + u * 3.4 + rng.uniform(-0.4, 0.4),
                        -d * 0.1 + v * 3.3,
                        15.6 + 1.0 * ((u + v) % 2 == 0),
                    ),
                    r + 0.4,
                    12,
                )
                for u in (-1, 0, 1)
                for v in (-1, 0, 1)
            ]
        return out

    a, b = (
        stall(p.roof, 'First roof', (RED, MUSTARD, MOSS)),
        stall(p.second, 'Second roof', ('#c9894a', '#e8662c', LILAC)),
    )
    extra = barrel(5, 12, p.wood, INK, (0, -10, 0)) + crate(10, 'Wood', p.wood, BROWN, (0, 4, 0), 12)
    return sized(moved(a, -32) + extra + moved(b, 32), p), sized(
        moved(a, -28, 8) + moved(extra, 4, -4) + moved(turned(b, 'z', -24), 38, -2), p
    )


@part(
    id='ruined_tower_terrain',
    name='Ruined tower',
    cat='gaming',
    sub='Terrain and minis',
    blurb='A broken watchtower with a doorway, a floor to stand on and ivy. Somebody hides up there.',
    settings=[
        number('wide', 'Width', 84, 60, 130, 2, 'mm'),
        number('high', 'Height', 92, 60, 140, 2, 'mm'),
        color('stone', 'Stone', GREY),
        color('floor', 'Upper floor', WOOD),
        color('moss', 'Ivy and grass', MOSS),
    ],
    look={'tilt': 24, 'turn': 24},
)
def ruined_tower_terrain(p):
    r, h, t = p.wide / 2 - 8, p.high, 6.0
    long = 2 * np.pi * r
    rng = np.random.default_rng(6)
    # The broken top of the wall, which is higher in the back than in front. x = 0 is the right side.
    n = 30
    xs = np.linspace(-long / 2, long / 2, n + 1)
    tops = [
        h * (0.62 + 0.36 * np.cos(2 * np.pi * x / long - np.pi / 2 - 0.3)) + rng.uniform(-3, 3) for x in xs
    ]
    tops = [max(h * 0.24, min(h, round(q / 6.4) * 6.4)) for q in tops]
    tops[-1] = tops[0]
    steps = (
        [(xs[0], 0)] + [q for i in range(n) for q in ((xs[i], tops[i]), (xs[i + 1], tops[i]))] + [(xs[-1], 0)]
    )
    form = polygon(steps)
    front = -long / 4
    gate = union(move(rect(20, 24), front, 11), move(circle(10), front, 23))
    slit = union(*[move(rect(5, 15, 2), x, h * 0.5) for x in (long * 0.12, long * 0.36)])
    keep = diff(form, gate, slit)
    within = offset(keep, -0.3)
    shell = lambda seed, z0, z1: wrapped(
        [(trimmed(bricks(long, h, size=(11.0, 6.4), seed=seed), within), z0, z1, 'Stone')],
        {'Stone': p.stone},
        r,
        0,
        3,
        angle=0,
    )
    core = wrapped([(keep, -t, 0, 'Joints')], {'Joints': DARK}, r, 0, 3, angle=0)
    face, inner = shell(4, -0.4, 0.7), shell(8, -t - 0.7, -t + 0.4)
    ground = floor(
        2 * r + 26,
        2 * r + 26,
        'Stone',
        p.stone,
        DARK,
        3,
        3,
        form=blob(
            [
                (r + 9, 0),
                (r * 0.8, r * 0.8),
                (0, r + 10),
                (-r * 0.85, r * 0.74),
                (-r - 8, -4),
                (-r * 0.7, -r * 0.9),
                (0, -r - 12),
                (r * 0.9, -r * 0.7),
            ]
        ),
    )
    # An upper floor on a stone vault. The vault leans inwards at 45 degrees, so that nothing hangs in the
    # air.
    z, deep = (42.0 if h > 70 else h * 0.45), min(22.0, r * 0.6)
    out_, low = r - t + 1, max(1.0, z - deep)
    rim = np.radians(np.linspace(4, 176, 40))
    vault = [
        [(q * np.cos(a), q * np.sin(a), y) for q, y in ((out_, low), (out_ - (z - low), z), (out_, z))]
        for a in rim
    ]
    half_ = polygon(
        [(q * np.cos(a), q * np.sin(a)) for q, way in ((out_, 1), (out_ - (z - low), -1)) for a in rim[::way]]
    )
    lines = inter(union(*[move(rect(0.8, 4 * r), x, 0) for x in np.arange(-r, r, 6)]), half_)
    gallery = [
        loft('Stone', p.stone, vault),
        *cake([(half_, z, z + 3, 'Upper floor'), (lines, z + 2.2, 99, None)], {'Upper floor': p.floor}),
    ]
    ivy = []
    for i in range(34):
        a, q = np.radians(rng.choice([-50, -140, -62]) + rng.uniform(-11, 11)), rng.uniform(4, h * 0.42)
        # Place ivy only on the wall, not above it or in the doorway.
        if not inside(np.array([[a * r, q]]), keep)[0]:
            continue
        ivy.append(
            ball('Ivy', p.moss, ((r + 0.8) * np.cos(a), (r + 0.8) * np.sin(a), q), rng.uniform(1.6, 3), 10)
        )
    rubble = boulders(
        [(r * 0.62, -r * 0.84, 8), (r * 0.9, -r * 0.5, 5), (-r * 0.5, -r * 0.9, 6), (-r * 0.3, -r * 1.02, 4)],
        p.stone,
        'Stone',
    )
    return ground + moved(core + face + inner + gallery + ivy, 0, 0, 2.8) + moved(rubble, 0, 0, 2.4)


@part(
    id='forest_tree_set',
    name='Forest trees',
    cat='gaming',
    sub='Terrain and minis',
    blurb='Firs, an old oak with a face and a bare haunted tree. Scatter them and the table is a forest.',
    note='Print with tree supports below crown and branches.',
    settings=[
        SCALE,
        color('needles', 'Firs', GREEN),
        color('leaves', 'Oak leaves', MOSS),
        color('bark', 'Bark', BROWN),
    ],
    look={'tilt': 16, 'turn': 16},
    thin=0.09,
)
def forest_tree_set(p):
    foot = lambda r, i: cake(
        [
            (
                blob(
                    [
                        (r, 0),
                        (r * 0.6, r * 0.8),
                        (-r * 0.4, r * 0.9),
                        (-r, r * 0.1),
                        (-r * 0.6, -r * 0.8),
                        (r * 0.5, -r * 0.85),
                    ]
                ),
                0,
                3,
                'Meadow',
                {'top': 1.5, 'foot': 0.3},
            )
        ],
        {'Meadow': '#a9a45c'},
    )
    fir = foot(11, 0) + pine((0, 0, 2.5), 66, p.needles) + boulders([(8, -5, 5)])
    small = foot(8, 1) + pine((0, 0, 2.5), 44, p.needles, 2)
    roots = [
        f.rod((0, 0, 6), (10 * np.cos(a), 10 * np.sin(a), 1.6), 4, 1.6) for a in np.arange(6) * 1.05 + 0.3
    ]
    trunk = f.blend(
        4,
        f.rod((0, 0, 3), (1, 0, 32), 6.4, 5),
        *roots,
        f.rod((1, 0, 26), (11, 2, 42), 3.6, 2),
        f.rod((0, 0, 24), (-11, 0, 40), 3.4, 2),
    )
    face = [f.egg((s * 2.4, -7, 20), (1.3, 3, 1.7)) for s in (-1, 1)] + [f.egg((0, -7, 13.6), (3, 3.4, 1.5))]
    bark = f.cut(f.rough(trunk, 0.5, 4, 3), *face)
    crown = f.rough(
        f.blend(
            3,
            f.egg((0, 0, 50), (17, 15, 12)),
            f.egg((13, 2, 45), (10, 10, 8)),
            f.egg((-13, 1, 44), (11, 10, 8.6)),
            f.egg((2, -6, 42), (10, 9, 7)),
        ),
        2.4,
        6,
        5,
    )
    oak = foot(14, 2) + moved(
        [soft('Bark', p.bark, bark, step=0.9), soft('Leaves', p.leaves, crown, step=1.1)], 0, 0, 2
    )
    bare = f.blend(
        2,
        f.rod((0, 0, 1), (1, 0, 22), 4.6, 3.2),
        f.chain([(1, 0, 20), (-5, 0, 31), (-3, 1, 42), (-8, 0, 50)], [2.8, 0.9]),
        f.chain([(1, 0, 20), (8, -1, 30), (7, 0, 38), (13, 0, 47)], [2.8, 0.9]),
        f.chain([(-4.4, 0, 32), (-13, 1, 38), (-15, 0, 45)], [1.7, 0.8]),
        f.chain([(7.6, 0, 31), (15, 1, 35), (17, 0, 40)], [1.7, 0.8]),
        *[f.rod((0, 0, 4), (8 * np.cos(a), 8 * np.sin(a), 1), 3, 1.2) for a in (0.4, 1.7, 3, 4.2, 5.4)],
    )
    haunted = foot(10, 3) + moved([soft('Dead wood', '#6e6460', bare, step=0.7)], 0, 0, 2)
    sets = [small, oak, fir, haunted]
    flat = row(sets, 5)
    return sized(flat, p), sized(
        moved(fir, -22, 14) + moved(small, -34, -12) + moved(oak, 8, -6) + moved(haunted, 38, 6), p
    )


@part(
    id='rock_boulder_set',
    name='Rocks and boulders',
    cat='gaming',
    sub='Terrain and minis',
    blurb='Angular rocks in all sizes, one with a crystal vein and one that is split. Cover for everybody.',
    settings=[
        SCALE,
        number('count', 'Rocks', 9, 4, 14),
        color('rock', 'Rock', GREY),
        color('crystal', 'Crystals', '#7a4fc0'),
        color('moss', 'Moss', MOSS),
    ],
    look={'tilt': 24, 'turn': 18},
)
def rock_boulder_set(p):
    from kit.hull import crystal, rock

    sizes = [
        (44, 34, 34),
        (32, 28, 24),
        (26, 20, 28),
        (20, 18, 13),
        (16, 14, 12),
        (24, 16, 11),
        (12, 10, 9),
        (14, 10, 8),
        (9, 9, 7),
        (18, 14, 16),
        (11, 12, 9),
        (10, 8, 6),
        (22, 20, 12),
        (9, 8, 8),
    ]
    spots = [
        (-16, 14),
        (22, 12),
        (2, -14),
        (-24, -16),
        (24, -14),
        (-46, 2),
        (12, -28),
        (-8, -30),
        (38, -2),
        (46, 16),
        (34, -26),
        (-38, -26),
        (-40, 24),
        (52, -8),
    ]
    out = []
    for i in range(p.count):
        x, y = spots[i]
        one = rock('Rock', p.rock, sizes[i], i + 4, 30)
        out.append(one.moved(x, y, 0))
        if i in (0, 3, 5):
            top = one.points[np.argmax(one.points[:, 2])]
            out.append(
                ball(
                    'Moss',
                    p.moss,
                    (x + top[0] * 0.8, y + top[1] * 0.8, top[2] - 0.6),
                    (sizes[i][0] * 0.17, sizes[i][1] * 0.17, 1.4),
                    14,
                )
            )
    for dx, dy, r, h, lean, a in (
        (0, 0, 3.4, 24, 4, 0),
        (5, 2, 2.6, 17, 20, 20),
        (-4.6, 1, 2.4, 15, 20, 170),
        (1, -5, 2.4, 13, 20, 280),
        (2, 5, 2, 12, 18, 80),
    ):
        c = crystal('Crystals', p.crystal, r, h).turned('y', lean).turned('z', a)
        out.append(c.moved(22 + dx, 12 + dy, 9))
    return sized(grounded(out), p)


@part(
    id='river_bridge_set',
    name='River and bridge',
    cat='gaming',
    sub='Terrain and minis',
    blurb='Two pieces of river that join to any length, with reeds, stones and a stone arch to defend.',
    note='Print the bridge with supports under its arch.',
    settings=[
        number('wide', 'River width', 60, 44, 80, 2, 'mm'),
        number('long', 'Length of a piece', 90, 70, 120, 5, 'mm'),
        color('water', 'Water', '#3f8fc7'),
        color('bank', 'Bank', MOSS),
        color('stone', 'Bridge', GREY),
    ],
    look={'tilt': 34, 'turn': 24},
    fits='Bridge, Bank',
)
def river_bridge_set(p):
    w, L = p.wide, p.long

    def piece(seed):
        y = np.linspace(-L / 2, L / 2, 13)
        bend = np.sin((y / L + 0.5) * np.pi) ** 2
        left = [(-w / 2 - 6 * b * np.sin(seed + i), q) for i, (q, b) in enumerate(zip(y, bend))]
        right = [(w / 2 + 6 * b * np.sin(seed * 2 + i), q) for i, (q, b) in enumerate(zip(y, bend))]
        form = polygon(left + right[::-1])
        inner = polygon([(x + 9, q) for x, q in left] + [(x - 9, q) for x, q in right[::-1]])
        flow = union(
            *[
                stroke(curve([(x + 1.5 * np.sin(seed + j), y0 + j * 6) for j in range(4)]), [0.5, 1.6, 0.5])
                for x, y0 in (
                    (-w * 0.2, -L * 0.4),
                    (w * 0.12, -L * 0.26),
                    (-w * 0.06, L * 0.02),
                    (w * 0.2, L * 0.16),
                    (-w * 0.22, L * 0.24),
                )
            ]
        )
        out = cake(
            [
                (form, 0, 5, 'Bank', {'top': 1.4}),
                (inner, 2.4, 99, None),
                (inner, 0, 2.4, 'Water'),
                (inter(flow, inner), 2.4, 3, 'Foam'),
            ],
            {'Bank': p.bank, 'Water': p.water, 'Foam': '#cfe4ee'},
        )
        s = [
            (-w * 0.36, L * 0.2 * (1 if seed % 2 else -1), 7),
            (w * 0.33, -L * 0.3, 6),
            (w * 0.1, L * 0.32, 5),
        ]
        out += moved(boulders(s, p.stone), 0, 0, 2)
        return out + tufts(
            [(-w / 2 + 5, -L * 0.3, 4.6), (w / 2 - 5, L * 0.28, 4.6), (w / 2 - 4, L * 0.2, 4.6)]
        )

    # The arch of the bridge must clear the banks of the river, which wind by 6 mm.
    half = w * 0.525 + 7.5
    span = 2 * half + 36
    rise = 17.0
    # The bridge as seen from the side: a hump with a round arch.
    x = np.linspace(-span / 2, span / 2, 41)
    road = 2.4 + rise * np.cos(x / span * np.pi) ** 1.3 * (np.abs(x) < span / 2)
    body = polygon([(-span / 2, 0), *zip(x, road + 4), (span / 2, 0)])
    rail = polygon([(-span / 2, 0), *zip(x, road + 11), (span / 2, 0)])
    arch = circle(half, squash=(rise + 1) / half)
    stones = diff(offset(arch, 4), arch)
    joints = union(*[spin(rect(0.9, 400), a) for a in range(9, 180, 15)])
    mid = cake([(diff(body, arch), 0, 32, 'Bridge')], {'Bridge': p.stone})
    side = cake(
        [
            (diff(rail, arch), 0, 4, 'Joints'),
            (
                soften(
                    inter(
                        bricks(span, 40, size=(10, 5.4), seed=3), offset(diff(rail, offset(arch, 4.4)), -0.4)
                    ),
                    0.5,
                    0,
                ),
                4,
                5,
                'Bridge',
                {'top': 0.3},
            ),
            (soften(inter(diff(stones, joints), offset(rail, -0.4)), 0.5, 0), 4, 5.6, 'Bridge', {'top': 0.4}),
        ],
        {'Joints': DARK, 'Bridge': p.stone},
    )
    bridge = (
        moved(stand(mid), 0, 16) + moved(stand(side), 0, -15) + turned(moved(stand(side), 0, -15), 'z', 180)
    )
    paving = cake(
        [
            (
                [
                    q
                    for i in range(int(span / 7))
                    for j in range(4)
                    for q in move(rect(6, 6.4, 1), (i + 0.5) * 7 - span / 2 + 1, (j - 1.5) * 7.2)
                ],
                0,
                1,
                'Joints',
                {'top': 0.3},
            )
        ],
        {'Joints': DARK},
    )
    paving = [
        b.mapped(
            lambda q: np.column_stack([q[:, 0], q[:, 1], q[:, 2] - 0.3 + np.interp(q[:, 0], x, road + 4)])
        )
        for b in paving
    ]
    bridge += paving
    a, b = piece(1), piece(4)
    return moved(a, -w / 2 - 8, 0) + moved(b, w / 2 + 8, 0) + moved(bridge, 0, L / 2 + 26), moved(
        a, 0, -L / 2
    ) + moved(b, 0, L / 2) + moved(bridge, 0, 0, 0.1)


@part(
    id='graveyard_terrain',
    name='Graveyard',
    cat='gaming',
    sub='Terrain and minis',
    blurb='Crooked stones, an open grave, an iron fence and a bare tree. Something is about to climb out.',
    note='Print tree and hand with supports.',
    settings=[
        number('wide', 'Width', 120, 90, 180, 5, 'mm'),
        color('ground', 'Ground', '#7d7a4a'),
        color('stone', 'Stones', GREY),
        color('iron', 'Fence', INK),
        color('bone', 'Bones', CREAM),
    ],
    look={'tilt': 30, 'turn': 18},
    thin=0.05,
)
def graveyard_terrain(p):
    k = p.wide / 120
    form = soften(rect(120, 84), 12, 0)
    pit = move(rect(18, 32, 2), 14, -8)
    out = cake(
        [(form, 0, 6, 'Ground', {'top': 2, 'foot': 0.4}), (pit, 1.4, 99, None), (pit, 0.9, 1.4, 'Earth')],
        {'Ground': p.ground, 'Earth': '#4a3a2a'},
    )
    out += [
        ball('Earth', '#4a3a2a', (31 + dx, -8 + dy, 5.4), (s, s * 1.2, s * 0.6), 12)
        for dx, dy, s in ((0, -8, 5), (1, 0, 6), (0, 8, 5), (3, 4, 4))
    ]
    heads = [
        union(rect(13, 14), move(circle(6.5), 0, 7)),
        union(move(rect(4.4, 24), 0, 4), move(rect(14, 4.4), 0, 8)),
        polygon([(-6, -7), (6, -7), (6, 10), (0, 15), (-6, 10)]),
        union(rect(14, 12), both(move(circle(3), 4, 6)), move(circle(4), 0, 8)),
    ]
    for i, (x, y, lean, turn, kind) in enumerate(
        (
            (14, 14, 4, 0, 0),
            (-10, 12, -5, 6, 1),
            (-34, 14, 3, -8, 2),
            (-34, -16, -6, 5, 0),
            (-10, -16, 5, -4, 3),
            (40, 16, -3, 8, 1),
        )
    ):
        shape_ = heads[kind]
        mark = text('RIP', 4, 'bebas') if kind in (0, 3) else []
        one = stand(
            cake(
                [(shape_, 0, 4, 'Stones', {'top': 0.8}), (move(mark, 0, 4) if mark else [], 3.2, 9, None)],
                {'Stones': p.stone},
            ),
            0,
            2,
            7,
        )
        foot = block('Stones', p.stone, 17, 7, 2.4, 0.8, (0, 0, -1.6), top=0.5)
        out += moved(turned(turned(one, 'y', lean), 'z', turn) + [foot], x, y, 6)
    # A bony hand reaches out of the open grave.
    out += [
        tube('Bones', p.bone, curve([(14, -14, 2.8), (14, -14, 8), (14, -14.4, 11)]), [1.6, 1.4], 12),
        ball('Bones', p.bone, (14, -14.6, 12), (2.6, 1.4, 2.2), 14),
    ]
    out += [
        tube(
            'Bones',
            p.bone,
            curve(
                [(14 + s * 0.9, -14.6, 13), (14 + s * 1.7, -15, 16), (14 + s * 2, -16.6, 18.4 - abs(s) * 0.7)]
            ),
            [0.8, 0.6],
            10,
        )
        for s in (-2, -1, 0, 1, 2)
    ]
    for x in np.arange(-54, 55, 6):
        if abs(x + 6) > 4:
            out += [
                rod('Fence', p.iron, (x, 37, 4), (x, 37, 21), 0.9),
                lathe('Fence', p.iron, [(0, 0), (1.5, 1.5), (0.3, 5), (0, 5)], 4).moved(x, 37, 20),
            ]
    out += [block('Fence', p.iron, 112, 1.4, 1.6, 0, (0, 37, z)) for z in (9, 17)]
    tree = f.blend(
        2,
        f.rod((0, 0, 1), (0, 0, 20), 4, 2.8),
        f.chain([(0, 0, 18), (-6, -1, 28), (-4, 0, 38)], [2.6, 0.8]),
        f.chain([(0, 0, 19), (7, 0, 27), (12, 0, 37)], [2.4, 0.8]),
        f.chain([(-5, 0, 27), (-12, 0, 33)], [1.5, 0.8]),
        *[f.rod((0, 0, 3), (7 * np.cos(a), 7 * np.sin(a), 0.6), 2.4, 1) for a in (0.4, 1.9, 3.3, 4.6)],
    )
    out += moved([soft('Tree', '#5b504a', tree, step=0.7)], -50, 8, 5)
    return [b.scaled(k) for b in out]


@part(
    id='textured_mini_bases',
    name='Textured mini bases',
    cat='gaming',
    sub='Terrain and minis',
    blurb='Cobbles, planks, meadow, lava, ice and ruins: six round bases that bring any mini to a place.',
    settings=[
        number('wide', 'Base width', 32, 20, 80, 1, 'mm'),
        select('rim', 'Shape', 'round', {'round': 'Round', 'hex': 'Hexagon', 'square': 'Square'}),
        check('magnet', 'Hole for a 6 x 2 mm magnet', False),
        color('edge', 'Edge', INK),
        color('stone', 'Stone', GREY),
    ],
    look={'tilt': 44, 'turn': 12},
    thin=0.2,
)
def textured_mini_bases(p):
    from kit.hull import crystal
    from kit.outline import scatter, voronoi
    from kit.terrain import flagstones

    u = 16.0
    shapes = {
        'round': (circle(u), circle(u - 1.4)),
        'hex': (ngon(6, u * 1.1), ngon(6, u * 1.1 - 1.6)),
        'square': (rect(2 * u, 2 * u, 1), rect(2 * u - 2.8, 2 * u - 2.8, 0.6)),
    }
    low, top = shapes[p.rim]
    k = p.wide / 32
    inner = offset(top, -0.3)
    cells = soften(inter(voronoi(scatter(rect(34, 34), 6.4, seed=3), rect(34, 34), 1.1, 0.8), inner), 0.5, 0)
    plates = inter(voronoi(scatter(rect(34, 34), 9, seed=8), rect(34, 34), 1.7, 0.4), inner)
    planks = inter(union(*[move(rect(5, 40), x, 0) for x in np.arange(-15, 16, 5.8)]), inner)
    nails = [q for x in np.arange(-9.2, 10, 5.8) for y in (-8, 7) for q in move(circle(0.6, 10), x, y)]
    flags = [soften(inter(s, inner), 0.8, 0) for s in flagstones(34, 34, 15, 6)]
    kinds = [
        ('#55524e', [(cells, 'Stone', p.stone, 1.5, {'top': 0.6})], []),
        (BROWN, [(planks, 'Planks', WOOD, 1.2, {'top': 0.3}), (nails, 'Nails', INK, 1.6, {})], []),
        (
            '#a99a5a',
            [
                (
                    inter(blob([(-14, 4), (-4, 12), (12, 8), (13, -6), (2, -3), (-8, -12)]), inner),
                    'Meadow',
                    MOSS,
                    1.4,
                    {'top': 0.8},
                )
            ],
            tufts([(-7, 4, 4.4), (7, 4, 4.4), (8, -5, 4.4)])
            + moved(boulders([(-6, -7, 7), (-1, -9, 4)]), 0, 0, 3),
        ),
        ('#f07a24', [(plates, 'Lava rock', '#3b3434', 2.0, {'top': 0.4})], []),
        (
            '#8fc3dd',
            [(plates, 'Ice', '#d8ecf3', 1.1, {'top': 0.4})],
            [
                crystal('Ice', '#bfe2f0', r, h).turned('y', a).turned('z', t).moved(x, y, 3)
                for x, y, r, h, a, t in (
                    (8, 7, 2.4, 12, 8, 40),
                    (11, 3, 1.8, 8, 16, 0),
                    (4, 10, 1.7, 7, 16, 90),
                )
            ],
        ),
        (
            '#5d6472',
            [(s, 'Stone', p.stone, 0.8 + 0.5 * i, {'top': 0.3}) for i, s in enumerate(flags) if s],
            [
                lathe(
                    'Column',
                    CREAM,
                    [(0, 0), (4.4, 0), (4.4, 1.6), (3.3, 2.4), (3.3, 9), (0, 11)],
                    40,
                    lambda a, q, z: q - 0.25 * (np.cos(10 * a) > 0.3) * (q < 3.6),
                ).moved(-6, 7, 3.4)
            ],
        ),
    ]
    out = []
    for i, (soil, layers, extra) in enumerate(kinds):
        # The edge leans inwards slightly, as on every gaming base. Its height isn't scaled, because the
        # magnet needs it.
        rim = cake(
            [(low, 0, 3, 'Edge', {'foot': 0, 'top': 1.2})]
            + ([(circle(3.1 / k), -1, 2.2 / max(k, 1), None)] if p.magnet else []),
            {'Edge': p.edge},
        )
        names = {'Soil': soil, **{n: c for _, n, c, _, _ in layers}}
        face = cake(
            [
                (offset(top, -0.1), 2.4, 3.5, 'Soil'),
                *[(region, 3.5, 3.5 + h, n, how) for region, n, c, h, how in layers],
            ],
            names,
        )
        one = [b.scaled(k, k, max(k, 1)) for b in rim + face + extra]
        out += moved(one, (i % 3 - 1) * (p.wide * 1.12 + 3), (0.5 - i // 3) * (p.wide * 1.12 + 3))
    return out
