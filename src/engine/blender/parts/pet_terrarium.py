"""Caves, ledges and dishes for terrariums."""

import numpy as np
from kit import field as f
from kit import props
from kit.cake import cake
from kit.colors import BROWN, CREAM, MOSS
from kit.outline import circle, polygon
from kit.pets import gecko, pane
from kit.place import moved, scaled, turned
from kit.solid import block, lathe, loft
from kit.work import diff, move, offset, soften, spin, union

from .registry import part
from .settings import check, color, number

SAFE = 'PETG or PLA without glitter or metal; rinse well before it goes in.'
ROCK = '#8a7f74'


def stone(body, tint, low, high, step=1.3, name='Rock'):
    return f.skin(name, tint, f.above(body), low, high, step)


@part(
    id='reptile_rock_hide',
    name='Rock hide',
    cat='petgear',
    sub='Fish and reptiles',
    blurb='A cave of layered rock with a door just big enough. Warm on top, dark inside.',
    note='Not under a heat lamp above 50 °C: take PETG or ABS, never PLA. Print with supports in the cave.',
    settings=[
        number('wide', 'Width', 150, 90, 230, 5, 'mm'),
        number('door', 'Door', 42, 26, 60, 1, '%'),
        color('rock', 'Rock', ROCK),
        color('moss', 'Moss', MOSS),
    ],
    look={'tilt': 18, 'turn': 16},
)
def reptile_rock_hide(p):
    layers = (
        (0, 0, 7, 148, 112),
        (-4, 3, 22, 136, 100),
        (3, 2, 37, 124, 94),
        (-5, 5, 51, 104, 78),
    )
    slabs = [f.cube((x, y, z), (w, d, 17), 5) for x, y, z, w, d in layers]
    # The slabs of the rock barely touch. Without these cores, the rough surface would leave cracks between
    # them.
    cores = [f.cube((x, y, z - 8), (w - 4, d - 4, 16), 5) for x, y, z, w, d in layers[1:]]
    rock = f.rough(f.blend(2.5, *slabs, *cores), 3.4, 18, 2)
    a = 150 * p.door / 100 / 2
    door = f.rod((10, -90, a * 0.3), (10, 0, a * 0.3), a * 0.9)
    # The room is a cone, because a wide round ceiling would sag while printing.
    room = f.rod((0, 4, -4), (0, 4, 42), 50, 5)
    body = f.cut(rock, room, door, soft=2)
    out = [f.whole(stone(body, p.rock, (-84, -66, 0), (84, 66, 70), 1.5))]
    tufts = [
        f.egg((x, y, z), (r, r * 0.8, r * 0.5))
        for x, y, z, r in (
            (-36, -14, 59, 14),
            (-24, -20, 58, 9),
            (34, 24, 58, 12),
            (60, -36, 16, 11),
            (-64, -42, 15, 10),
            (-66, -26, 30, 8),
        )
    ]
    out.append(stone(f.rough(f.blend(4, *tufts), 1.5, 5), p.moss, (-84, -66, 5), (84, 66, 76), 1.2, 'Moss'))
    k = p.wide / 150
    return scaled(out, k), lambda: scaled(out + moved(turned(gecko(118), 'z', 56), 14, -62, 0), k)


@part(
    id='reptile_rock_bridge_hide',
    name='Rock bridge',
    cat='petgear',
    sub='Fish and reptiles',
    blurb='An arch to climb over and to rest under, for geckos, turtles or fish.',
    note='Needs supports under the arch. Not under a hot lamp: take PETG or ABS. In water it floats unless it is solid: 100 % infill. '
    + SAFE,
    settings=[
        number('long', 'Length', 180, 100, 235, 5, 'mm'),
        number('steps', 'Foot size', 26, 18, 36, 1, 'mm'),
        color('rock', 'Rock', '#a5896a'),
        color('moss', 'Moss', MOSS),
    ],
    look={'tilt': 18, 'turn': 22},
)
def reptile_rock_bridge_hide(p):
    a = np.linspace(0, np.pi, 9)
    stones = []
    rng = np.random.default_rng(12)
    for i, t in enumerate(a):
        r = float(rng.uniform(0.92, 1.1))
        end = abs(np.cos(t))
        stones.append(
            f.cube(
                (72 * np.cos(t), float(rng.uniform(-3, 3)), 4 + 50 * np.sin(t)),
                (31 * r + end * (p.steps - 12), (52 + 12 * end) * r, 22 + end * 10),
                6,
            )
        )
    body = f.rough(f.blend(4, *stones), 3.6, 16, 5)
    out = [stone(body, p.rock, (-104, -48, 0), (104, 48, 78), 1.4)]
    tufts = [
        f.egg((x, y, z), (r, r * 0.8, r * 0.45))
        for x, y, z, r in (
            (-34, -14, 60, 12),
            (-46, -2, 54, 10),
            (50, 16, 50, 11),
            (86, -24, 16, 12),
            (-92, 20, 15, 12),
        )
    ]
    out.append(stone(f.rough(f.blend(4, *tufts), 1.4, 5), p.moss, (-108, -48, 5), (108, 48, 76), 1.1, 'Moss'))
    k = p.long / 206
    return scaled(out, k), lambda: scaled(
        out
        + moved(turned(gecko(110, '#7fae58', '#3f6b3a'), 'z', 24), 6, -4, 65)
        + moved(turned(gecko(84), 'z', 70), 4, -30, 0),
        k,
    )


@part(
    id='gecko_dome_cave',
    name='Gecko dome cave',
    cat='petgear',
    sub='Fish and reptiles',
    blurb='A humid hide for shedding time: damp moss inside, a little pool on the roof that keeps it cool.',
    note='PETG, with supports inside the dome. Change the moss weekly.',
    settings=[
        number('wide', 'Width', 130, 90, 200, 5, 'mm'),
        number('door', 'Door width', 42, 30, 60, 1, 'mm'),
        check('pool', 'Pool on top', True),
        color('dome', 'Dome', '#c9694a'),
        color('rim', 'Door frame', CREAM),
    ],
    look={'tilt': 22, 'turn': 16},
)
def gecko_dome_cave(p):
    r = p.wide / 2
    h = r * 1.05
    w = p.door / 2
    outer = f.egg((0, 0, 0), (r, r, h))
    inner = f.egg((0, 0, 0), (r - 3.4, r - 3.4, h - 3.4))
    door = f.rod((0, -2 * r, w * 0.5), (0, 0, w * 0.5), w)
    body = f.cut(outer, inner)
    frame = f.common(
        f.cut(f.rod((0, -2 * r, w * 0.5), (0, 0, w * 0.5), w + 6), door),
        f.cut(f.grown(outer, 2.6), f.grown(outer, -2)),
        lambda q: q[:, 1],
    )
    if p.pool:
        ring = f.cut(
            f.rod((0, 0, h - 6), (0, 0, h + 4), r * 0.46, r * 0.5),
            f.rod((0, 0, h + 1.5), (0, 0, h + 30), r * 0.42, r * 0.5),
        )
        pool = f.common(ring, lambda q: q[:, 2] - h - 5, lambda q: h * 0.78 - q[:, 2])
        body = f.blend(2, body, f.common(pool, lambda q: -inner(q)))
    out = [
        stone(f.cut(body, door), p.dome, (-r - 4, -r - 4, 0), (r + 4, r + 4, h + 10), 1.2, 'Dome'),
        stone(frame, p.rim, (-w - 12, -r - 6, 0), (w + 12, 4, 2 * w + 12), 0.9, 'Frame'),
    ]
    show = list(out)
    if p.pool:
        show += [lathe('Water', '#a9d3dd', [(0, h), (r * 0.42, h), (r * 0.42, h + 3.4), (0, h + 3.4)], 48)]
    return out, lambda: show + moved(turned(gecko(r * 1.55), 'z', 64), r * 0.1, -r * 0.95, 0)


@part(
    id='reptile_feeder_dish_stand',
    name='Gecko feeding stump',
    cat='petgear',
    sub='Fish and reptiles',
    blurb='A tree stump that holds two feeding cups at climbing height, and weighs enough to stay.',
    note='For usual 14 or 28 ml cups. Print it with 40 % infill, so that it is heavy.',
    settings=[
        number('cup', 'Cup width', 38, 28, 60, 1, 'mm'),
        number('cups', 'Cups', 2, 1, 3),
        number('high', 'Height', 70, 40, 140, 5, 'mm'),
        color('bark', 'Bark', BROWN),
        color('wood', 'Cut wood', '#d9a86a'),
    ],
    look={'tilt': 30, 'turn': 20},
)
def reptile_feeder_dish_stand(p):
    c, n, h = p.cup / 2, p.cups, p.high
    far = 0 if n == 1 else (c + 4) / np.sin(np.pi / n)
    wells = union(*[spin(move(circle(c + 0.5), far), 360 * i / n + 12) for i in range(n)])
    top = soften(offset(wells, 9), 0, 60) if n > 1 else offset(wells, 10)
    t = np.linspace(0, 2 * np.pi, 240, endpoint=False)
    line = max(top, key=len)
    a = np.unwrap(np.arctan2(line[:, 1], line[:, 0]))
    order = np.argsort(a % (2 * np.pi))
    r = np.interp(t, (a % (2 * np.pi))[order], np.hypot(*line.T)[order], period=2 * np.pi)
    bark = 1.5 * np.abs(np.sin(t * 17 + 1.4 * np.sin(t * 5))) ** 0.5
    rings = []
    for z in np.linspace(0, 1, 16):
        root = 1 + 0.34 * (1 - z) ** 4 * (0.6 + 0.4 * np.cos(5 * t))
        q = r * root + bark * np.clip((1 - z) * 12, 0, 1)
        rings.append(np.column_stack([q * np.cos(t), q * np.sin(t), np.full(240, z * (h - 14))]))
    trunk = loft('Bark', p.bark, np.array(rings))
    crown = polygon(np.column_stack([r * np.cos(t), r * np.sin(t)]))
    years = union(*[diff(offset(crown, -k), offset(crown, -k - 1.1)) for k in (3, 7, 11, 15)])
    plate = cake(
        [
            (crown, h - 14.4, h, 'Wood', {'top': 1}),
            (diff(years, offset(wells, 1.6)), h - 0.8, h + 1, None),
            (diff(crown, offset(crown, -1.6)), h - 14.4, h + 0.6, 'Bark', {'top': 0.5}),
            (wells, h - 12, h + 9, None),
        ],
        {'Wood': p.wood, 'Bark': p.bark},
    )
    show = [trunk, *plate]
    for i in range(n):
        cup_ = [
            lathe(
                'Cup',
                '#f4f4f0',
                [
                    (0, 0),
                    (c - 3, 0),
                    (c, 13),
                    (c + 1.6, 13),
                    (c + 1.6, 14.4),
                    (c - 1.4, 14.4),
                    (c - 4, 2),
                    (0, 2),
                ],
                48,
            ),
            lathe(
                'Food',
                ('#d98a4a', '#b5485a', '#d9a23f')[i % 3],
                [(0, 2), (c - 4, 2), (c - 2.4, 9), (0, 10)],
                40,
            ),
        ]
        show += [b.moved(far, 0, h - 11.6).turned('z', 360 * i / n + 12) for b in cup_]
    return [trunk, *plate], lambda: show + moved(turned(gecko(c * 4.6), 'z', 70), c * 0.5, -far - c * 2.6, 0)


@part(
    id='glass_clip_rock_ledge',
    name='Clip-on rock ledge',
    cat='petgear',
    sub='Fish and reptiles',
    blurb='A sunny place high up in the terrarium. Hooks over the edge of the glass, without glue or magnets.',
    note='Up to 200 g. PETG under a lamp.',
    settings=[
        number('wide', 'Width', 130, 80, 200, 5, 'mm'),
        number('deep', 'Depth', 70, 45, 110, 5, 'mm'),
        number('glass', 'Glass thickness', 5, 3, 12, 0.5, 'mm'),
        color('rock', 'Rock', ROCK),
    ],
    look={'tilt': 16, 'turn': 26, 'wall': True},
    fits='Rock, Glass',
)
def glass_clip_rock_ledge(p):
    w, d, g = p.wide, p.deep, p.glass + 0.5
    # Modeled as used, with the glass behind y = 0. It prints upside down on its flat top.
    rock = f.cut(
        f.rough(
            f.blend(
                6,
                f.egg((0, -d * 0.3, 0), (w * 0.5, d * 0.7, 14)),
                f.egg((w * 0.08, -d * 0.1, -16), (w * 0.36, d * 0.5, 24)),
                f.egg((-w * 0.2, -d * 0.1, -12), (w * 0.26, d * 0.44, 20)),
            ),
            4,
            16,
            7,
        ),
        lambda q: -q[:, 1],
        lambda q: -q[:, 2],
    )
    body = f.skin('Rock', p.rock, rock, (-w * 0.62, -d * 1.12, -52), (w * 0.62, 1, 1), 1.4)
    hook = [
        block('Rock', p.rock, w * 0.5, g + 7.4, 4, 0, (0, (g + 7.4) / 2 - 3.6, -4)),
        block('Rock', p.rock, w * 0.5, 4, 34, 0, (0, g + 2, -34)),
    ]
    up = [body.mapped(lambda q: np.column_stack([q[:, 0], q[:, 1], np.minimum(q[:, 2], 0)])), *hook]
    tufts = f.blend(
        3,
        *[
            f.egg((x * w, y * d, 0), (r, r * 0.8, r * 0.5))
            for x, y, r in ((-0.3, -0.3, 11), (-0.2, -0.52, 8), (0.34, -0.2, 9))
        ],
    )
    return turned(up, 'x', 180), lambda: [
        *up,
        f.skin('Moss', MOSS, f.rough(tufts, 1.3, 5), (-w * 0.6, -d, -4), (w * 0.6, 10, 14), 1),
        *moved(turned(gecko(w * 0.68), 'z', 14), w * 0.06, -d * 0.4, 0),
        *pane(0, g / 2, w * 1.4, 120, p.glass, -124),
    ]


def keyhole(x, z, k):
    """Returns fields that cut a keyhole for the head of a suction cup, with room for the cup in front of it.
    `k`: factor by which the slab is scaled afterwards."""
    neck = [f.rod((x, -40, z + up / k), (x, 5, z + up / k), 2.7 / k) for up in (4, 6, 8)]
    room = f.cube((x, -40 - 3.4 / k, z + 3 / k), (14 / k, 80, 20 / k), 2)
    return [f.rod((x, -40, z), (x, 5, z), 5.4 / k), *neck, room]


@part(
    id='moss_pocket_ledge',
    name='Moss pocket ledge',
    cat='petgear',
    sub='Fish and reptiles',
    blurb='Three little pockets in a piece of bark for moss and ferns. Turns the bare glass into a jungle.',
    note='Print with a brim. Hangs on two suction cups with a head of 8 to 10 mm, or on a drop of aquarium silicone. Print with supports.',
    settings=[
        number('wide', 'Width', 130, 80, 200, 5, 'mm'),
        number('pocket', 'Pocket depth', 34, 22, 50, 1, 'mm'),
        color('bark', 'Bark', BROWN),
    ],
    look={'tilt': 20, 'turn': 24, 'wall': True},
)
def moss_pocket_ledge(p):
    k = p.wide / 130
    d = p.pocket / k
    # A slab of cork bark with an uneven edge and vertical cracks.
    side = lambda q: 4 * np.sin(q[:, 2] * 0.11) + 2 * np.sin(q[:, 2] * 0.27 + 1)
    sheet = lambda q: f.cube((0, -2, 60), (116, 18, 120), 8)(
        q + np.stack([side(q), 0 * side(q), 3 * np.sin(q[:, 0] * 0.12)], 1)
    )
    spots = ((-28, 8, 27), (27, 36, 29), (-23, 70, 25))
    # Half bowls that grow out of the bark at 45 degrees, so that they print standing.
    bowl = lambda x, z, r, wall: f.chain(
        [(x, 2, z - 4), (x, -d * 0.36, z + 18), (x, -d * 0.36, z + 40)],
        [r * 0.4 - wall, r - wall, r - wall],
        0,
    )
    cups = [f.common(bowl(x, z, r, 0), lambda q, z=z: q[:, 2] - z - 22) for x, z, r in spots]
    holes = [f.common(bowl(x, z, r, 4), lambda q, z=z: z + 3 - q[:, 2]) for x, z, r in spots]
    fissure = lambda q: (
        1.5
        * np.abs(np.sin(q[:, 0] * 0.42 + 0.9 * np.sin(q[:, 2] * 0.09) + 0.4 * np.sin(q[:, 2] * 0.31))) ** 0.6
    )
    solid = f.blend(5, sheet, *cups)
    whole = f.cut(
        lambda q: solid(q) + 1.5 - fissure(q),
        lambda q: -q[:, 1],
        *[f.common(h, lambda q: q[:, 1] + 3.6) for h in holes],
        *[cut for x in (-24, 36) for cut in keyhole(x, min(98, 114 - 14 / k), k)],
    )
    out = [f.skin('Bark', p.bark, f.above(whole), (-72, -d * 0.4 - 40, 0), (72, 3, 130), 1.3)]
    green = []
    for i, (x, z, r) in enumerate(spots):
        y = -d * 0.36
        green.append(
            f.skin(
                'Moss',
                ('#7fae58', '#5c9a4b', '#94b45c')[i],
                f.common(f.rough(f.egg((x, y, z + 18), (r - 3, r - 3, 9)), 1.4, 6, i), lambda q: q[:, 1] + 3),
                (x - r, y - r, z + 4),
                (x + r, y + r, z + 36),
                1.2,
            )
        )
        green += moved(props.leaves(34, ('#4f8f4d', '#3f7f49', '#6fa04a')[i], 9), x, y, z + 24)
    return scaled(out, k), scaled(out + green, k)
