"""Dungeon rooms and starships for minis on a one-inch grid."""

import numpy as np
from kit.cake import cake
from kit.colors import BROWN, CREAM, GREY, INK, LILAC, MOSS, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.outline import circle, polygon, rect, stroke
from kit.outlines import emblem
from kit.place import grounded, moved, row, scaled, stand, turned
from kit.solid import ball, block, lathe, rod
from kit.terrain import INCH, barrel, floor, wall
from kit.work import both, diff, inter, move, offset, soften, spin, union

from .registry import part
from .settings import color, number

DARK = '#5d6472'
GRID = {'tilt': 36, 'turn': 26}


def gothic(w, h):
    """The outline of a pointed doorway that stands on y = 0."""
    straight = h - w * 0.8
    return union(
        move(rect(w, straight), 0, straight / 2),
        inter(
            move(circle(w), -w / 2, straight),
            inter(move(circle(w), w / 2, straight), move(rect(2 * w, 2 * w), 0, straight + w)),
        ),
    )


def room_wall(long, high, seed, holes=None, tint=GREY, mortar=DARK, thick=8.0):
    return wall(move(rect(long, high), 0, high / 2), long, high, thick, 'Stone', tint, mortar, holes, seed)


def torch(at):
    return [
        rod('Wood', BROWN, at, (at[0], at[1] - 2.2, at[2] + 6), 1),
        ball('Flame', '#f0a030', (at[0], at[1] - 2.4, at[2] + 8), (1.9, 1.9, 3), 14),
    ]


@part(
    id='dungeon_tile_starter', name='Dungeon starter set', cat='gaming', sub='Dungeon terrain',
    blurb='A corner room, a corridor and a doorway with uneven flagstones: tonight\'s adventure can begin.',
    settings=[
        number('grid', 'Size of a square', 25.4, 20, 32, 0.1, 'mm'),
        number('high', 'Wall height', 38, 20, 60, 1, 'mm'),
        color('stone', 'Stone', GREY),
        color('mortar', 'Joints', DARK),
        color('door', 'Door', BROWN),
    ],
    look=GRID,
    thin=0.05,
)  # fmt: skip
def dungeon_tile_starter(p):
    u, k = 4 * INCH, p.grid / INCH
    h = p.high / k
    base = floor(u, u, 'Stone', p.stone, p.mortar, 5)
    back = lambda holes=None, seed=2: moved(
        room_wall(u, h, seed, holes, p.stone, p.mortar), 0, u / 2 - 4, 3.6
    )
    side = turned(back(None, 7), 'z', 90)
    arch = gothic(20, 30)
    gate = back(arch, 4)
    frame = stand(
        cake(
            [(diff(offset(arch, 2.6), arch, move(rect(99, 20), 0, -10)), 0, 11, 'Joints', {'top': 0.5})],
            {'Joints': p.mortar},
        ),
        0,
        u / 2 - 4 + 5.5,
        3.6,
    )
    leaf = gothic(19.6, 29.6)
    planks = inter(union(*[move(rect(0.7, 80), x, 20) for x in (-5.8, 0, 5.8)]), leaf)
    door = cake(
        [
            (leaf, 0, 2.4, 'Door'),
            (planks, 1.8, 9, None),
            (inter(union(move(rect(50, 2), 0, 7), move(rect(50, 2), 0, 19)), leaf), 1.4, 3, 'Iron'),
            (move(circle(1.3), 6, 13), 2.4, 3.8, 'Iron'),
        ],
        {'Door': p.door, 'Iron': INK},
    )
    door = stand(door, 0, u / 2 - 2.6, 3.7)
    # Keep the torches on the wall, even if the wall is low.
    at = min(24, h - 4)
    corner = base + back() + side + torch((-14, u / 2 - 8, at)) + torch((16, u / 2 - 8, at))
    entry = (
        floor(u, u, 'Stone', p.stone, p.mortar, 9)
        + gate
        + frame
        + door
        + torch((-20, u / 2 - 8, at))
        + torch((20, u / 2 - 8, at))
    )
    path = floor(u, u / 2, 'Stone', p.stone, p.mortar, 12)
    flat = moved(corner, -u / 2 - 2) + moved(entry, u / 2 + 2) + moved(path, 0, -u * 0.75 - 4)
    show = moved(corner, -u / 2, 0) + moved(entry, u / 2, 0) + moved(path, u / 2, -u * 0.75)
    return scaled(flat, k), scaled(show, k)


@part(
    id='modular_dungeon_walls',
    name='Dungeon wall set',
    cat='gaming',
    sub='Dungeon terrain',
    blurb='Straight walls, a corner pillar, a window and a breach, each on its own foot, to set up rooms as you discover them.',
    settings=[
        number('high', 'Height', 42, 25, 70, 1, 'mm'),
        number('long', 'Length', 76, 50, 102, 1, 'mm'),
        color('stone', 'Stone', GREY),
        color('mortar', 'Joints', DARK),
        color('moss', 'Moss', MOSS),
    ],
    look=GRID,
)
def modular_dungeon_walls(p):
    L, h = p.long, p.high
    full = move(rect(L, h), 0, h / 2)
    broken = polygon(
        [
            (-L / 2, 0),
            (L / 2, 0),
            (L / 2, h * 0.5),
            (L * 0.32, h * 0.56),
            (L * 0.24, h * 0.3),
            (L * 0.02, h * 0.36),
            (-L * 0.08, h * 0.66),
            (-L * 0.24, h * 0.7),
            (-L * 0.3, h),
            (-L / 2, h),
        ]
    )
    bars = [rod('Iron', INK, (x, 0, h * 0.3), (x, 0, h * 0.8), 1.1) for x in (-5, 0, 5)]
    foot = lambda seed: cake(
        [
            (rect(L, 15, 1), 0, 3, 'Joints', {'top': 0.8, 'foot': 0.3}),
            (
                union(
                    *[
                        move(circle(r, squash=0.6), x * L, s * 6)
                        for x, r, s in ((-0.34, 4, -1), (0.2 + seed * 0.04, 5, -1), (-0.1, 4, 1))
                    ]
                ),
                2,
                4.4,
                'Moss',
                {'top': 1},
            ),
        ],
        {'Joints': p.mortar, 'Moss': p.moss},
    )
    make = lambda form, seed, holes=None: (
        foot(seed) + moved(wall(form, L, h, 9, 'Stone', p.stone, p.mortar, holes, seed), 0, 0, 2.8)
    )
    window = move(gothic(17, h * 0.5), 0, h * 0.3)
    post = [block('Joints', p.mortar, 15, 15, h + 3)]
    for i in range(int(h / 7)):
        post += cake(
            [
                (
                    rect(*((16.6, 15.4) if i % 2 else (15.4, 16.6)), 1),
                    0.4 + i * 7,
                    6.6 + i * 7,
                    'Stone',
                    {'top': 0.5},
                )
            ],
            {'Stone': p.stone},
        )
    post += [block('Stone', p.stone, 19, 19, 4, 1, (0, 0, h + 2), top=1, foot=1)]
    a, b, c = make(full, 1), make(full, 3, window) + moved(bars, 0, 0, 2.8), make(broken, 5)
    flat = (
        moved(a, 0, 0)
        + moved(b, 0, 24)
        + moved(c, 0, 48)
        + moved(post, -L / 2 - 14)
        + moved(post, -L / 2 - 14, 26)
    )
    show = (
        moved(b, 0, 0)
        + moved(post, -L / 2 - 8, 0)
        + moved(turned(a, 'z', 90), -L / 2 - 8, -L / 2 - 8)
        + moved(c, 8, -L * 0.62)
        + moved(post, L / 2 + 8)
    )
    return flat, show


@part(
    id='stone_floor_tiles', name='Stone floor tiles', cat='gaming', sub='Dungeon terrain',
    blurb='Flagstone tiles on a one-inch grid with a rune, a grate and a pit among them. No two look alike.',
    settings=[
        number('grid', 'Size of a square', 25.4, 20, 32, 0.1, 'mm'),
        number('count', 'Tiles', 6, 4, 9),
        color('stone', 'Stone', GREY),
        color('mortar', 'Joints', DARK),
        color('rune', 'Rune', TEAL),
    ],
    look={'tilt': 46, 'turn': 22},
)  # fmt: skip
def stone_floor_tiles(p):
    u, k, out = 2 * INCH, p.grid / INCH, []
    for i in range(p.count):
        kind = i % 6
        one = floor(u, u, 'Stone', p.stone, p.mortar, 3 + i * 4)
        if kind == 1:
            ring_ = diff(circle(19), circle(16.6))
            sign = union(
                ring_,
                *[spin(stroke([(0, 16), (-13.4, -8.4)], 1.8), a) for a in (0, 120, 240)],
                *[spin(move(circle(1.7), 0, 21.4), a) for a in range(0, 360, 60)],
            )
            one = cake(
                [
                    (rect(u, u), 0, 4, 'Joints', {'foot': 0.3}),
                    (diff(rect(u - 1, u - 1, 1), offset(sign, 0.25)), 4, 5, 'Stone', {'top': 0.3}),
                    (sign, 4, 5.5, 'Rune'),
                ],
                {'Joints': p.mortar, 'Stone': p.stone, 'Rune': p.rune},
            )
        if kind == 4:
            hole = circle(15)
            bars = inter(
                union(*[move(rect(2.2, 50), x, 0) for x in (-10, -5, 0, 5, 10)], rect(50, 2.2)), hole
            )
            edge = [
                q
                for a in range(0, 360, 45)
                for q in spin(
                    inter(diff(circle(21), circle(15.4)), polygon([(0, 0), (30, 10.6), (30, -10.6)])), a
                )
            ]
            rest = diff(rect(u - 1, u - 1, 1), circle(22))
            one = cake(
                [
                    (rect(u, u), 0, 4, 'Joints', {'foot': 0.3}),
                    (rest, 4, 5, 'Stone', {'top': 0.3}),
                    ([q for e in [edge] for q in offset(e, -0.4)], 4, 5.6, 'Stone', {'top': 0.4}),
                    (hole, 1.2, 99, None),
                    (bars, 1.2, 4.6, 'Iron'),
                ],
                {'Joints': p.mortar, 'Stone': p.stone, 'Iron': INK},
            )
        out += moved([b.scaled(k, k, 1) for b in one], (i % 3 - 1) * (u * k + 2), -(i // 3) * (u * k + 2))
    return out


@part(
    id='dungeon_doors_set',
    name='Dungeon doors',
    cat='gaming',
    sub='Dungeon terrain',
    blurb='An oak door, an iron gate and a sealed door with a skull. Put them where the players shall hesitate.',
    settings=[
        number('high', 'Height', 46, 30, 70, 1, 'mm'),
        color('stone', 'Frame', GREY),
        color('wood', 'Oak', WOOD),
        color('iron', 'Iron', INK),
        color('seal', 'Seal', RED),
    ],
    look={'tilt': 14, 'turn': 18},
)
def dungeon_doors_set(p):
    k = p.high / 46
    leaf = gothic(24, 36)
    frame = diff(offset(leaf, 5), leaf, move(rect(99, 20), 0, -10))
    joints = union(*[spin(rect(1, 120), a, (0, 0)) for a in range(15, 180, 22)])
    joints = inter(move(joints, 0, 16), offset(frame, 1))
    base = cake(
        [
            (rect(42, 18, 2), 0, 3, 'Frame', {'top': 0.8, 'foot': 0.3}),
            (both(move(rect(11, 14, 1), 15, 0)), 3, 4, 'Frame', {'top': 0.3}),
        ],
        {'Frame': p.stone},
    )

    def door(layers):
        arch = cake([(frame, 0, 10, 'Frame', {'top': 0.8}), (joints, 9, 99, None)], {'Frame': p.stone})
        inner = cake(layers, {'Oak': p.wood, 'Iron': p.iron, 'Seal': p.seal, 'Frame': p.stone, 'Bone': CREAM})
        return [b.scaled(k) for b in base + moved(stand(arch), 0, 5, 2.8) + moved(stand(inner), 0, 2, 2.8)]

    over = offset(leaf, 0.5)
    planks = union(*[move(rect(0.8, 80), x, 20) for x in (-7.2, -2.4, 2.4, 7.2)])
    bands = inter(union(move(rect(60, 3), 0, 8), move(rect(60, 3), 0, 23)), leaf)
    studs = [q for y in (8, 23) for x in (-9, -3, 3, 9) for q in move(circle(0.9), x, y)]
    oak = door(
        [
            (over, 0, 4, 'Oak'),
            (inter(planks, leaf), 3.2, 9, None),
            (bands, 2, 5, 'Iron', {'top': 0.4}),
            (studs, 5, 5.8, 'Iron'),
            (diff(move(circle(3), 7, 15.4), move(circle(1.6), 7, 15.4)), 3, 5.6, 'Iron'),
        ]
    )
    bars = inter(
        union(
            *[move(rect(2, 90), x, 20) for x in (-9.6, -4.8, 0, 4.8, 9.6)],
            move(rect(60, 2.2), 0, 8),
            move(rect(60, 2.2), 0, 18),
            move(rect(60, 2.2), 0, 28),
        ),
        over,
    )
    gate = door([(bars, 0.6, 3.4, 'Iron', {'top': 0.4})])
    skull = move(emblem('skull', 14), 0, 17)
    seal = door(
        [
            (over, 0, 4, 'Frame'),
            (diff(offset(leaf, -1.4), offset(leaf, -2.4)), 4, 4.8, 'Seal'),
            (move(circle(10), 0, 17), 4, 5.2, 'Seal', {'top': 0.5}),
            (skull, 5.2, 6.6, 'Bone', {'top': 0.5}),
        ]
    )
    return row([oak, gate, seal], 7)


def chest(open_=0.0, wood=WOOD, iron=MUSTARD, w=26.0, d=16.0):
    """A treasure chest. `open_`: by how many degrees the lid is open."""
    low = [block('Wood', wood, w, d, 10, 0.8)]
    low += [block('Iron', iron, 3, d + 1, 10.2, 0.3, (x, 0, 0)) for x in (-w * 0.33, w * 0.33)] + [
        block('Iron', iron, w + 0.8, d + 0.8, 1.8, 0.4, (0, 0, 8.4))
    ]
    bow = inter(circle(d / 2 * 1.06), move(rect(99, 99), 0, 49.5))
    top = [cake([(bow, 0, w, 'Wood')], {'Wood': wood})[0].turned('x', 90).turned('z', 90).moved(-w / 2, 0, 0)]
    band = inter(circle(d / 2 * 1.06 + 0.6), move(rect(99, 99), 0, 49.5))
    for x in (-w * 0.33, w * 0.33):
        top.append(
            cake([(band, 0, 3, 'Iron')], {'Iron': iron})[0]
            .turned('x', 90)
            .turned('z', 90)
            .moved(x - 1.5, 0, 0)
        )
    lock = stand(
        cake(
            [
                (union(rect(5, 5, 1), move(circle(2.5), 0, -2)), 0, 1.8, 'Iron', {'top': 0.4}),
                (move(circle(0.8), 0, -0.8), 1, 9, None),
            ],
            {'Iron': iron},
        ),
        0,
        -d / 2 + 0.2,
        9.4,
    )
    top = moved(top, 0, 0, 10.1)
    return low + (turned(top, 'x', -open_, (0, d / 2, 10.1)) if open_ else top) + ([] if open_ else lock)


def hoard(r, high, at=(0, 0, 0), seed=1):
    rng = np.random.default_rng(seed)
    out = [
        lathe('Gold', MUSTARD, [(0, 0), (r, 0), (r * 0.7, high * 0.6), (r * 0.3, high * 0.95), (0, high)], 24)
    ]
    for i in range(int(r * 3)):
        a, q = rng.uniform(0, 6.28), r * np.sqrt(rng.random()) * 0.94
        z = high * (1 - (q / r) ** 1.4) * 0.94
        coin = (
            lathe('Gold', MUSTARD, [(0, 0), (1.9, 0), (1.9, 0.9), (0, 0.9)], 12)
            .turned('x', rng.uniform(-35, 35))
            .turned('y', rng.uniform(-35, 35))
        )
        out.append(coin.moved(q * np.cos(a), q * np.sin(a), max(z, 0.9)))
    for i, tint in enumerate((RED, TEAL, LILAC)):
        a = i * 2.3 + 3.6
        out.append(
            lathe('Gems', tint, [(0, 0), (1.6, 1.4), (1.2, 2.8), (0, 2.8)], 6).moved(
                r * 0.5 * np.cos(a), r * 0.5 * np.sin(a), high * 0.66
            )
        )
    return moved(grounded(out), *at)


@part(
    id='treasure_chest_props',
    name='Treasure chests',
    cat='gaming',
    sub='Dungeon terrain',
    blurb='One closed, one open and full of gold, and a heap that nobody could carry. Rewards that players can touch.',
    settings=[
        number('size', 'Chest width', 26, 18, 50, 1, 'mm'),
        color('wood', 'Wood', WOOD),
        color('iron', 'Fittings', INK),
        color('gold', 'Gold', MUSTARD),
    ],
    look={'tilt': 24, 'turn': 18},
)
def treasure_chest_props(p):
    k = p.size / 26
    a = chest(0, p.wood, p.iron)
    b = chest(62, p.wood, p.iron) + hoard(7.4, 5, (0, -0.4, 9.6), 3)
    c = hoard(15, 9, (0, 0, 0), 5)
    bodies = [
        q.named(color=p.gold) if q.name == 'Gold' else q
        for q in moved(a, -20, 12) + moved(b, 18, 10) + moved(c, 0, -17)
    ]
    return [q.scaled(k) for q in bodies]


@part(
    id='tavern_furniture_set', name='Tavern furniture', cat='gaming', sub='Dungeon terrain',
    blurb='Tables, benches, stools, a bar with a barrel and mugs. Where every adventure starts.',
    note='Print with tree supports.',
    settings=[
        number('scale', 'Size', 100, 70, 200, 5, '%', hint='100 % suits minis of 28 to 32 mm.'),
        color('wood', 'Wood', WOOD),
        color('dark', 'Dark wood', BROWN),
        color('mugs', 'Mugs and plates', MUSTARD),
    ],
    look={'tilt': 32, 'turn': 24},
    thin=0.06,
)  # fmt: skip
def tavern_furniture_set(p):
    def top(w, d, z, r=1.0):
        lines = [q for y in np.arange(-d / 2 + 5, d / 2 - 2, 5) for q in move(rect(w * 2, 0.6), 0, y)]
        return cake(
            [(rect(w, d, r), z, z + 2, 'Wood'), (inter(lines, rect(w + 1, d + 1)), z + 1.5, 99, None)],
            {'Wood': p.wood},
        )

    def trestle(w, d, high, t=2.6):
        side = union(
            stroke([(-d * 0.42, 1.2), (d * 0.3, high)], t), stroke([(d * 0.42, 1.2), (-d * 0.3, high)], t)
        )
        side = inter(side, move(rect(99, high + 0.3), 0, (high + 0.3) / 2))
        one = cake([(side, 0, 2.6, 'Dark wood')], {'Dark wood': p.dark})
        return [b for x in (-w * 0.36, w * 0.36) for b in moved(turned(stand(one), 'z', 90), x - 1.3)]

    mug = lambda x, y, z: [
        lathe('Mugs', p.mugs, [(0, 0), (1.7, 0), (1.6, 3.8), (1.1, 3.8), (1.1, 2.6), (0, 2.6)], 20).moved(
            x, y, z
        ),
        block('Mugs', p.mugs, 1.4, 0.9, 2, 0, (x + 2, y, z + 0.9)),
    ]
    plate = lambda x, y, z: [lathe('Mugs', p.mugs, [(0, 0), (2.2, 0), (3, 0.9), (0, 0.9)], 24).moved(x, y, z)]
    table = (
        top(46, 22, 13)
        + trestle(46, 22, 13.2)
        + mug(-14, 4, 14.9)
        + mug(12, -5, 14.9)
        + plate(-4, -4, 14.9)
        + plate(17, 4, 14.9)
    )
    bench = top(42, 8, 7.4) + [block('Dark wood', p.dark, 3, 7, 7.6, 0, (x, 0, 0)) for x in (-15, 15)]
    stool = [lathe('Wood', p.wood, [(0, 6.4), (4.6, 6.4), (4.6, 8.4), (0, 8.4)], 28)] + [
        rod(
            'Dark wood',
            p.dark,
            (3.6 * np.cos(a), 3.6 * np.sin(a), 0),
            (2.4 * np.cos(a), 2.4 * np.sin(a), 7),
            1.1,
        )
        for a in (0.5, 2.6, 4.7)
    ]
    round_ = (
        [
            lathe('Wood', p.wood, [(0, 13), (12, 13), (12, 15), (0, 15)], 48),
            lathe('Dark wood', p.dark, [(0, 0), (7, 0), (2.4, 3), (2, 10), (5, 13.4), (0, 13.4)], 32),
        ]
        + mug(-4, 3, 14.9)
        + mug(5, -2, 14.9)
    )
    bar = (
        [block('Dark wood', p.dark, 58, 10, 17)]
        + top(62, 14, 16.8)
        + [block('Wood', p.wood, 3, 1.4, 16.8, 0, (x, -5.3, 0)) for x in np.linspace(-27, 27, 7)]
        + mug(-20, 0, 18.7)
        + mug(-14, 2, 18.7)
        + mug(10, -1, 18.7)
    )
    keg = [b.turned('x', 90) for b in barrel(6.4, 15, p.wood, INK)]
    keg = moved(keg, 22, 7, 18.6 + 6.4) + [block('Dark wood', p.dark, 9, 10, 3, 0, (22, 0, 18.4))]
    flat = (
        moved(bar + keg, 4, 34)
        + moved(table, -18, 2)
        + moved(bench, -18, 19)
        + moved(bench, -18, -16)
        + moved(round_, 32, 0)
        + moved(stool, 32, -19)
        + moved(stool, 48, 8)
        + moved(stool, 19, 13)
    )
    return [b.scaled(p.scale / 100) for b in grounded(flat)]


@part(
    id='scifi_crates_barrels', name='Space crates and barrels', cat='gaming', sub='Dungeon terrain',
    blurb='Cover for a firefight in the hangar: ribbed crates, a stack of boxes, fuel drums and a console.',
    settings=[
        number('scale', 'Size', 100, 70, 200, 5, '%', hint='100 % suits minis of 28 to 32 mm.'),
        color('hull', 'Crates', '#5c7a8a'),
        color('dark', 'Edges', NIGHT),
        color('warn', 'Drums and marks', MUSTARD),
        color('glow', 'Lights', '#3fc7c0'),
    ],
    look={'tilt': 26, 'turn': 26},
)  # fmt: skip
def scifi_crates_barrels(p):
    def box(w, d, h):
        out = [block('Crates', p.hull, w - 1.6, d - 1.6, h)]
        out += [
            block('Edges', p.dark, 3.4, 3.4, h + 0.6, 0.8, (x * (w / 2 - 1.5), y * (d / 2 - 1.5), 0), top=0.4)
            for x in (-1, 1)
            for y in (-1, 1)
        ]
        for a, s, far in ((0, w, d), (90, d, w), (180, w, d), (270, d, w)):
            panel = soften(
                diff(
                    rect(s - 8, h - 5),
                    *[
                        polygon(
                            [
                                (x * (s / 2 - 4), y * (h / 2 - 2.5)),
                                (x * (s / 2 - 7.4), y * (h / 2 - 2.5)),
                                (x * (s / 2 - 4), y * (h / 2 - 5.9)),
                            ]
                        )
                        for x in (-1, 1)
                        for y in (-1, 1)
                    ],
                ),
                0.3,
                0,
            )
            stripes = inter(
                union(
                    *[
                        polygon([(x, -h), (x + 2.2, -h), (x + 2.2 + h, 0), (x + h, 0)])
                        for x in np.arange(-s * 1.5, s, 5)
                    ]
                ),
                move(rect(s - 10, 2.6), 0, -h / 2 + 5),
            )
            stripes = soften(stripes, 0.3, 0)
            light = move(rect(4, 1.6, 0.6), s / 2 - 8, h / 2 - 5)
            face = cake(
                [
                    (panel, -1, 0.9, 'Crates', {'top': 0.3}),
                    (stripes, 0, 1.3, 'Marks'),
                    (light, 0, 1.5, 'Lights'),
                ],
                {'Crates': p.hull, 'Marks': p.warn, 'Lights': p.glow},
            )
            out += turned(stand(face, 0, -far / 2 + 0.8, h / 2), 'z', a)
        out += cake([(rect(w - 6, d - 6, 2), h - 0.2, h + 1, 'Edges', {'top': 0.4})], {'Edges': p.dark})
        return out

    def drum():
        line = [
            (0, 0),
            (6.4, 0),
            (6.4, 1.2),
            (5.9, 1.6),
            (5.9, 6),
            (6.4, 6.6),
            (6.4, 7.6),
            (5.9, 8.2),
            (5.9, 12.8),
            (6.4, 13.4),
            (6.4, 14.4),
            (5.9, 15),
            (5.9, 18.6),
            (6.4, 19),
            (6.4, 20),
            (5.5, 20),
            (5.5, 19),
            (0, 19),
        ]
        return [
            lathe('Marks', p.warn, line, 40),
            lathe('Edges', p.dark, [(0, 18.6), (1.4, 18.6), (1.4, 20), (0, 20)], 16).moved(3),
            lathe('Edges', p.dark, [(5.5, 9), (6.15, 9.1), (6.15, 11.9), (5.5, 12)], 40),
        ]

    desk = polygon([(-7, 0), (7, 0), (7, 22), (2, 22), (-8, 13), (-8, 10), (-5, 8)])
    console = [
        cake([(desk, 0, 22, 'Edges', {'foot': 0.3})], {'Edges': p.dark})[0]
        .turned('x', 90)
        .turned('z', 90)
        .moved(-11, 0, 0)
    ]
    slope = np.degrees(np.arctan2(9, 10))
    screen = cake(
        [
            (rect(17, 9, 1), -1, 0.8, 'Lights', {'top': 0.3}),
            (
                [q for i in range(4) for q in move(rect(2.6, 1), i * 4 - 6, -2.6)]
                + move(rect(13, 3, 0.5), 0, 1.4),
                0.8,
                1.4,
                'Marks',
            ),
        ],
        {'Lights': p.glow, 'Marks': p.warn},
    )
    console += moved(turned(screen, 'x', slope), 0, -3, 17.5)
    flat = (
        moved(box(36, 24, 20), -22, 12)
        + moved(box(20, 20, 16), 12, 14)
        + moved(drum(), 0, -10)
        + moved(drum(), 15, -8)
        + moved(drum(), 8, -22)
        + moved(console, -24, -18)
        + moved(box(18, 16, 13), 34, 10)
    )
    show = (
        moved(box(36, 24, 20), -16, 14)
        + moved(turned(box(20, 20, 16), 'z', 14), -18, 14, 20.9)
        + moved(drum(), 12, 10)
        + moved(drum(), 26, 12)
        + moved(drum(), 20, -2)
        + moved(turned(console, 'z', -10), -18, -16)
        + moved(turned(box(18, 16, 13), 'z', 20), 6, -16)
    )
    return [b.scaled(p.scale / 100) for b in flat], [b.scaled(p.scale / 100) for b in show]


@part(
    id='scifi_bulkhead_walls',
    name='Starship bulkheads',
    cat='gaming',
    sub='Dungeon terrain',
    blurb='Ribbed ship walls with a blast door, lights and pipes. They stand by themselves and line up to corridors.',
    settings=[
        number('high', 'Height', 48, 30, 75, 1, 'mm'),
        color('hull', 'Walls', '#8b97a6'),
        color('dark', 'Frames', NIGHT),
        color('warn', 'Warning stripes', MUSTARD),
        color('glow', 'Lights', '#3fc7c0'),
    ],
    look={'tilt': 18, 'turn': 24},
    thin=0.12,
)
def scifi_bulkhead_walls(p):
    k = p.high / 48
    L, h = 70.0, 44.0
    tints = {'Walls': p.hull, 'Frames': p.dark, 'Marks': p.warn, 'Lights': p.glow}
    foot = cake([(rect(L, 20, 2), 0, 4, 'Frames', {'top': 1, 'foot': 0.4})], {'Frames': p.dark})
    posts = [block('Frames', p.dark, 7, 13, h + 3.6, 1, (x, 0, 0)) for x in (-L / 2 + 3.5, L / 2 - 3.5)]
    beam = [block('Frames', p.dark, L, 11, 5, 1, (0, 0, h - 1.4), foot=2.4)]

    def sides(layers):
        face = cake(layers, tints)
        one = stand(face, 0, -3, 3.8)
        return one + turned(one, 'z', 180)

    wide = L - 14
    cut = lambda w, h_, c=4: polygon(
        [
            (-w / 2 + c, -h_ / 2),
            (w / 2 - c, -h_ / 2),
            (w / 2, -h_ / 2 + c),
            (w / 2, h_ / 2 - c),
            (w / 2 - c, h_ / 2),
            (-w / 2 + c, h_ / 2),
            (-w / 2, h_ / 2 - c),
            (-w / 2, -h_ / 2 + c),
        ]
    )
    plates = [move(cut(16, 25), x, 24) for x in (-18.4, 0, 18.4)]
    slits = [q for x in (-18.4, 18.4) for i in range(4) for q in move(rect(9, 1.4), x, 17 + i * 3.2)]
    lamp = [q for x in (-18.4, 18.4) for q in move(rect(9, 2.6, 1), x, 33)]
    vents = union(*[move(rect(wide - 4, 1.6), 0, y) for y in (3, 6, 9)])
    art = move(cut(9, 15, 2.4), 0, 24)
    core = [block('Walls', p.hull, wide + 1, 6, h, 0, (0, 0, 3.6))]
    panel = sides(
        [
            (vents, -1, 1, 'Frames'),
            *[(q, -1, 1.6, 'Walls', {'top': 0.5}) for q in plates],
            (slits, 0.9, 9, None),
            (slits, 0.6, 1.2, 'Frames'),
            (lamp, 1, 2.4, 'Lights', {'top': 0.4}),
            (art, 1, 2.4, 'Frames', {'top': 0.4}),
            (move(cut(5, 10, 1.5), 0, 24), 1.6, 3, 'Lights'),
        ]
    )
    a = foot + posts + beam + core + panel
    gate = move(cut(34, 34, 8), 0, 18)
    stripes = inter(
        union(
            *[polygon([(x, -5), (x + 3.4, -5), (x + 48.4, 40), (x + 45, 40)]) for x in np.arange(-90, 60, 7)]
        ),
        diff(offset(gate, 3.6), gate),
    )
    teeth = union(stroke([(0, 0), (0, 9), (4, 13), (4, 23), (0, 27), (0, 40)], 1.2, 'flat'))
    rib = [q for s in (-1, 1) for y in (8, 28) for q in move(rect(8, 5, 1), s * 10.4, y)]
    door = sides(
        [
            (diff(offset(gate, 3.6), gate), -1, 2.2, 'Frames'),
            (stripes, 1.6, 2.6, 'Marks'),
            (gate, -1, 0.8, 'Walls'),
            (inter(teeth, gate), 0, 9, None),
            (rib, 0.8, 1.6, 'Frames', {'top': 0.4}),
            (move(circle(2.6), -8, 18), 0.8, 1.8, 'Lights', {'top': 0.4}),
            (move(rect(4, 8, 1), 25, 20), -1, 2, 'Frames'),
            (move(rect(2.4, 2.4, 0.5), 25, 22), 1.6, 2.6, 'Lights'),
        ]
    )
    b = foot + posts + beam + core + door
    both_ = [moved(a, 0, 12), moved(b, 0, -12)]
    return scaled(both_[0] + both_[1], k), scaled(
        moved(a, -L / 2) + moved(b, L / 2) + moved(turned(a, 'z', 90), -L - 4, -L / 2 - 2), k
    )
