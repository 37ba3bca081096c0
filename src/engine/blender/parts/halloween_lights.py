"""Halloween: haunted houses and other lights."""

from types import SimpleNamespace

import numpy as np
from kit import field as f
from kit import props
from kit.cake import cake
from kit.colors import BROWN, CREAM, GREEN, GREY, INK, MUSTARD
from kit.house import drift, glowing, house, mound
from kit.outline import circle, curve, polygon, rect, stroke
from kit.outlines import drawing, shape
from kit.place import lit, moved, on_plate, row, scaled, stand, stick, turned, wrapped
from kit.plane import distance, inside
from kit.solid import ball, lathe, tube
from kit.text import text
from kit.work import diff, mirror, move, scale, soften, union

from .holidays_halloween import HALLOWEEN, ORANGE, PURPLE, webbed
from .registry import part
from .settings import check, color, number, select
from .settings import text as words
from .show_round import castle_dice_tower

LED = 'LED tealight only, never a candle.'

DARK = {'dark': True, 'tilt': 14, 'turn': 16}


def through(region):
    """Returns a field (see kit/field.py) that cuts a hole with this outline from front to back."""

    def cut(p):
        q = np.ascontiguousarray(p[:, [0, 2]])
        d = distance(q, region, 6)
        return np.where(inside(q, region), -d, d)

    return cut


def jack(size=1.0):
    """The eyes, nose and toothy grin of a pumpkin, around (0, 0)."""
    tri = polygon([(-7, -5), (7, -5), (1, 7)])
    grin = diff(
        move(circle(21, squash=0.66), 0, -11),
        move(circle(23, squash=0.6), 0, -3),
        move(rect(6, 8), -6, -22),
        move(rect(6, 6), 5, -12),
    )
    return [
        a * size
        for a in union(
            move(tri, -11, 8), move(mirror(tri), 11, 8), polygon([(-3, -3), (3, -3), (0, 3)]), grin
        )
    ]


def bat_(wide, tint, thick=2.4, name='Bats'):
    return cake([(soften(shape('bat', wide), 0.3, 0.3), 0, thick, name, {'top': 0.5})], {name: tint})


def tombstone(w, tint, words_='RIP', name='Stones'):
    stone = union(move(rect(w, w), 0, w / 2), move(circle(w / 2), 0, w))
    return stand(
        cake(
            [
                (stone, 0, w * 0.32, name, {'top': w * 0.06}),
                (
                    move(text(words_, w * 0.3, 'luckiest-guy', fit=(w * 0.8, w * 0.4)), 0, w * 0.82),
                    w * 0.32 - 0.8,
                    99,
                    None,
                ),
            ],
            {name: tint},
        ),
        0,
        w * 0.16,
    )


def bare_tree(high, tint, name='Trees'):
    out = [
        tube(
            name,
            tint,
            curve(
                [
                    (0, 0, 0),
                    (high * 0.05, 0, high * 0.35),
                    (-high * 0.05, 0, high * 0.7),
                    (high * 0.06, 0, high),
                ],
                8,
            ),
            [high * 0.08, high * 0.045, high * 0.015],
            12,
        ).mapped(lambda q: np.maximum(q, (-1e9, -1e9, 0)))
    ]
    for s, z, q in ((1, 0.42, 0.34), (-1, 0.55, 0.3), (1, 0.7, 0.2)):
        out.append(
            tube(
                name,
                tint,
                curve(
                    [
                        (0, 0, high * z),
                        (s * high * q * 0.6, 0, high * (z + 0.1)),
                        (s * high * q, 0, high * (z + 0.3)),
                    ],
                    6,
                ),
                [high * 0.035, high * 0.012],
                10,
            )
        )
    return out


def pumpkin(r, tint, name='Pumpkins'):
    body = lathe(
        name,
        tint,
        [
            (0, 0),
            (r * 0.64, 0),
            *curve(
                [(r * 0.86, r * 0.24), (r, r * 0.7), (r * 0.75, r * 1.3), (r * 0.3, r * 1.42)], 6
            ).tolist(),
            (0, r * 1.3),
        ],
        64,
        lambda a, q, z: q * (0.93 + 0.09 * np.abs(np.cos(a * 4))),
    )
    return [
        body,
        tube(
            'Stalks',
            GREEN,
            curve([(0, 0, r * 1.25), (r * 0.05, 0, r * 1.6), (r * 0.25, 0, r * 1.8)], 5),
            [r * 0.14, r * 0.1],
            10,
        ),
    ]


def haunted(wall, roof, trim=MUSTARD, door=PURPLE):
    """A crooked tall house with a tower next to it."""
    main = house(
        52,
        44,
        56,
        44,
        wall,
        roof,
        door,
        trim,
        snow=False,
        windows=[(0, 72, 11), (-14, 44, 9), (14, 44, 9)],
        rows=5,
    )
    side = [
        b
        for b in house(
            26,
            28,
            78,
            4,
            wall,
            roof,
            door,
            trim,
            snow=False,
            windows=[(0, 60, 9), (0, 36, 9)],
            doors=0,
            over=0,
        )
        if b.name != 'Roof'
    ]
    spire = (
        lathe(
            'Roof',
            roof,
            [
                (0, -4.6),
                (18.4, -4.6),
                (23, 0),
                (23, 1.6),
                *curve([(12, 12), (6, 26), (1.4, 50)], 5).tolist(),
                (0, 51),
            ],
            4,
        )
        .turned('z', 45)
        .moved(0, 0, 78)
    )
    side = [b.mapped(lambda q: np.column_stack([q[:, 0], q[:, 1], np.minimum(q[:, 2], 79)])) for b in side]
    # Lean the house slightly, because a haunted house shouldn't be straight.
    lean = lambda q: np.column_stack([q[:, 0] + 0.0006 * q[:, 2] ** 2, q[:, 1], q[:, 2]])
    return [b.mapped(lean) for b in main + moved([*side, spire], -36, 4)]


@part(
    id='haunted_house_light',
    name='Haunted house light',
    **HALLOWEEN,
    note=LED + ' The tower takes one light of an LED string.',
    look=DARK,
    blurb='A leaning house with a tower; its windows glow as if somebody were at home. Set it over an LED tealight.',
    settings=[
        number('high', 'Height', 130, 130, 190, 5, 'mm'),
        check('bats', 'Bats', True),
        color('wall', 'Walls', '#8377bd'),
        color('roof', 'Roof', '#3a3550'),
        color('door', 'Door', ORANGE),
    ],
)
def haunted_house_light(p):
    k = p.high / 131
    out = haunted(p.wall, p.roof, MUSTARD, p.door)
    if p.bats:
        for x, z, w in ((32, 78, 22), (-36, 66, 17)):
            out += stand(bat_(w, p.roof), x, -21 if x > 0 else -9.4, z - (34 if x > 0 else 48))
    yard = (
        drift(mound(140, 104), '#3f5a3e', 4, 'Yard')
        + moved(tombstone(12, GREY), 36, -34, 3)
        + moved(pumpkin(7, ORANGE), -28, -36, 3)
        + moved(bare_tree(66, BROWN), 50, -4, 3)
    )
    return scaled(out, k), scaled(glowing(out, 1.7) + moved(yard, -8), k)


@part(
    id='halloween_village_set',
    thin=0.05,
    name='Halloween village',
    **HALLOWEEN,
    note='Fairy lights fit under the houses, from 100 % on an LED tealight under the large one. Supports help inside the houses.',
    look={'tilt': 20, 'turn': 14},
    blurb='Haunted house, crypt, crooked tree, graves and pumpkins for your own scary street.',
    settings=[
        number('size', 'Size', 80, 50, 120, 5, '%'),
        words('sign', 'On the crypt', 'BOO', 6),
        color('wall', 'Haunted house', PURPLE),
        color('roof', 'Roofs', INK),
        color('stone', 'Stones', GREY),
        color('pumpkin', 'Pumpkins', ORANGE),
    ],
)
def halloween_village_set(p):
    big = haunted(p.wall, p.roof, MUSTARD, p.pumpkin)
    crypt = house(
        44, 40, 30, 16, p.stone, p.stone, INK, '#5d6577', snow=False, windows=[], doors=0.34, rows=2
    )
    name = text(p.sign, 8, 'luckiest-guy', fit=(26, 8))
    crypt += stand(cake([(name, 0, 1.6, 'Sign')], {'Sign': p.pumpkin}), 0, -19.8, 34) if name else []
    tree = bare_tree(74, BROWN) + [
        lathe(
            'Trees',
            BROWN,
            [(0, 0), (11, 0), (5, 7), (0, 9)],
            12,
            lambda a, r, z: r * (1 + 0.2 * np.cos(a * 5)),
        )
    ]
    stones, gourds = (
        [tombstone(13, p.stone), tombstone(10, p.stone, 'X')],
        [pumpkin(9, p.pumpkin), pumpkin(7, p.pumpkin)],
    )
    k = p.size / 100
    flat = row([big, crypt, tree], 8) + moved(row([*stones, *gourds], 8), 0, -56)
    show = (
        moved(big, -6, 12)
        + moved(crypt, 62, 6)
        + moved(tree, -76, 6)
        + moved(stones[0], 44, -34)
        + moved(stones[1], 62, -38)
        + moved(gourds[0], -30, -36)
        + moved(gourds[1], -46, -32)
    )
    return scaled(flat, k), scaled(show, k)


@part(
    id='haunted_dice_tower',
    name='Haunted dice tower',
    **HALLOWEEN,
    look={'tilt': 18, 'turn': 26},
    fits='Hat, Stone',
    blurb='Lift the pointed hat, drop the dice in: they rattle down hidden ramps past the ghosts and out of the gate.',
    settings=[
        number('high', 'Tower height', 150, 120, 200, 5, 'mm'),
        number('wide', 'Tower width', 68, 60, 84, 2, 'mm'),
        color('stone', 'Walls', '#5a5478'),
        color('wood', 'Gate', INK),
        color('roof', 'Roof and banner', ORANGE),
    ],
)
def haunted_dice_tower(p):
    tower, scene = castle_dice_tower(
        SimpleNamespace(high=p.high, wide=p.wide, flag=False, stone=p.stone, wood=p.wood, banner=p.roof)
    )
    r, half = p.wide / 2 + 7, p.wide / 2
    # The collar of the hat goes between the battlements, and its eaves rest on them.
    collar, eaves = (half - 3.8) * 2**0.5, (half + 2) * 2**0.5
    brim = 5 + eaves - collar
    line = curve([(half * 0.72, half * 0.62), (half * 0.3, half * 1.6), (2, half * 2.7)], 8) + (0, brim)
    hat = [
        lathe(
            'Hat',
            p.roof,
            [
                (0, 0),
                (collar, 0),
                (collar, 5),
                (eaves, brim),
                (eaves + 0.6, brim + 2),
                *line.tolist(),
                (0, half * 2.72 + brim),
            ],
            4,
        ).turned('z', 45)
    ]
    hat = [
        b.mapped(lambda q: np.column_stack([q[:, 0] + 0.0022 * q[:, 2] ** 2, q[:, 1], q[:, 2]])) for b in hat
    ]
    extra = []
    for x, z in ((-half * 0.62, p.high * 0.42), (half * 0.62, p.high * 0.42)):
        extra += stand(
            cake(
                [
                    (shape('ghost', half * 0.5), 0, 1.8, 'Ghosts', {'top': 0.5}),
                    (drawing('ghost', half * 0.5)[1], 1, 9, None),
                ],
                {'Ghosts': CREAM},
            ),
            x,
            -half + 0.4,
            z,
        )
    extra += stand(bat_(half * 0.9, p.wood), 0, -half + 0.4, p.high * 0.88)
    dice = [b for b in scene if not any(b is t for t in tower)]
    return tower + extra + moved(hat, 2 * r + half + 8), tower + extra + moved(hat, 0, 0, p.high + 7.5) + dice


@part(
    id='haunted_house_tealight',
    name='Haunted skyline tealight',
    **HALLOWEEN,
    note=LED,
    look=DARK,
    blurb='A ring of crooked roofs, bare trees and bats around an LED tealight, with light in every window.',
    settings=[
        number('wide', 'Width', 84, 64, 130, 2, 'mm'),
        number('high', 'Height', 74, 50, 110, 2, 'mm'),
        color('wall', 'Houses', INK),
        color('light', 'Sky', ORANGE),
    ],
)
def haunted_house_tealight(p):
    r, h = p.wide / 2 - 3, p.high
    long = 2 * np.pi * r
    k = long / 240

    def home(x, w, tall, up):
        face = polygon(
            [
                (x - w / 2, 0),
                (x + w / 2, 0),
                (x + w * 0.56, tall),
                (x + w * 0.12, tall + up),
                (x - w * 0.5, tall),
            ]
        )
        panes = [
            move(rect(w * 0.2, w * 0.28), x + s * w * 0.23, tall * q) for s in (-1, 1) for q in (0.42, 0.76)
        ] + [move(circle(w * 0.1), x + w * 0.06, tall + up * 0.3)]
        return face, [a for q in panes for a in q]

    homes = [
        home(x, w, t, u)
        for x, w, t, u in (
            (-96, 30, 32, 22),
            (-60, 24, 44, 26),
            (-14, 36, 30, 28),
            (28, 22, 48, 24),
            (64, 32, 34, 20),
            (100, 22, 26, 24),
        )
    ]
    trees = [
        stroke(q, [5, 1.6])
        for x in (-38, 8, 46, 84)
        for q in ([(x, 4), (x + 2, 24), (x - 2, 42)], [(x, 20), (x + 9, 32)], [(x, 14), (x - 8, 28)])
    ]
    bats = [move(shape('bat', 22), x, y) for x, y in ((-80, 68), (-32, 66), (50, 70), (86, 62))]
    s = lambda region: scale(region, k, h / 78)
    skyline = s(union(move(rect(250, 8), 0, 4), *[q[0] for q in homes], *trees, *bats))
    panes = s([a for q in homes for a in q[1]])
    wall = wrapped([(move(skyline, 0, 0), 0, 2.2, 'Houses'), (panes, -1, 9, None)], {'Houses': p.wall}, r, 3)
    low = min(b.points[:, 2].min() for b in wall)
    glass = lathe('Sky', p.light, [(r - 0.9, 0), (r + 0.2, 0), (r + 0.2, h), (r - 0.9, h)], 96)
    foot = lathe('Foot', p.wall, [(r - 3, 0), (r + 4, 0), (r + 4, 3), (r - 3, 3)], 96)
    wall = moved(wall, 0, 0, 2.8 - low)
    return [*wall, glass, foot], [*wall, *lit([glass], 0.9), foot]


@part(
    id='pumpkin_lamp_shell',
    name='Pumpkin lantern',
    **HALLOWEEN,
    note=LED + ' Prints without supports.',
    look={**DARK, 'tilt': 12, 'turn': 8},
    blurb="A jack-o'-lantern that never rots. Lift its lid by the stalk to put an LED tealight inside.",
    settings=[
        number('wide', 'Width', 120, 90, 180, 5, 'mm'),
        number('ribs', 'Ribs', 10, 7, 13),
        color('pumpkin', 'Pumpkin', ORANGE),
        color('stalk', 'Stalk', GREEN),
    ],
)
def pumpkin_lamp_shell(p):
    mid, wall = 30, 3.6

    def body(q):
        a = np.arctan2(q[:, 1], q[:, 0])
        far = np.hypot(q[:, 0], q[:, 1])
        # Turn the ribs of the pumpkin so that a full rib is in front, where the face is.
        dent = 5.5 * (1 - np.abs(np.cos((a + np.pi / 2) * p.ribs / 2)) ** 0.55)
        return (
            f.egg((0, 0, mid), (60, 60, 49))(q)
            + dent * np.clip(far / 34, 0, 1)
            + 6 * np.exp(-((far / 15) ** 2)) * (q[:, 2] > mid)
        )

    far = lambda q: np.hypot(q[:, 0], q[:, 1])
    # The lid of the pumpkin is a plug that widens upwards. So it can't fall in, and both parts print without
    # supports.
    plug = lambda q: np.maximum(far(q) - 33 - (q[:, 2] - 62), 62 - q[:, 2]) * 0.7
    room = lambda q: np.maximum(
        np.maximum(f.grown(body, -wall)(q), 3 - q[:, 2]), (far(q) + q[:, 2] - 98) * 0.7
    )
    # Two teeth reach across the mouth. They support the upper lip while it prints.
    grin = diff(
        polygon([(-38, 36), (-24, 27), (0, 21), (24, 27), (38, 36), (29, 14), (12, 7), (-12, 7), (-29, 14)]),
        *[move(rect(6.5, 40), x, 15) for x in (-10.5, 10.5)],
    )
    eye = polygon([(-10, -7), (11, -4), (3, 12)])
    face = soften(
        union(move(eye, -20, 42), move(mirror(eye), 20, 42), polygon([(-5, 30), (5, 30), (0, 38)]), grin),
        0.8,
        0.8,
    )

    def front(q):
        # Measuring the distance to the face is slow, so do it only near the face.
        out = np.full(len(q), 20.0)
        near = (q[:, 1] < -8) & (np.abs(q[:, 0]) < 46) & (q[:, 2] < 62)
        out[near] = through(face)(q[near])
        return out

    shell = f.cut(body, room, front, f.grown(plug, 0.4))
    low, high = (-64, -64, 0), (64, 64, 84)
    shell = f.skin('Pumpkin', p.pumpkin, f.above(shell), low, high, 1.3)
    lid = f.skin('Lid', p.pumpkin, f.common(body, plug), (-56, -56, 60), (56, 56, 84), 1.3)
    stalk = tube(
        'Stalk', p.stalk, curve([(0, 0, 73), (0, 0, 81), (3, 0, 91), (11, 0, 99)], 8), [9, 6.4, 5, 6], 20
    )
    k = p.wide / 120
    top = [lid, stalk]
    light = lit([ball('Light', '#ffe600', (0, 2, 27), (50, 49, 31))], 1.3)
    return scaled(row([[shell], on_plate(top)]), k), scaled([*lit([shell, lid], 0.28), stalk, *light], k)


@part(
    id='witch_hat_tealight',
    name='Witch hat tealight',
    **HALLOWEEN,
    note=LED,
    look=DARK,
    blurb='A bent hat with glowing stars and moons. It lifts off its brim to change the light.',
    settings=[
        number('wide', 'Brim width', 110, 90, 160, 5, 'mm'),
        select('icon', 'Openings', 'star', {'star': 'Stars', 'moon': 'Moons', 'bat': 'Bats'}),
        color('hat', 'Hat', PURPLE),
        color('band', 'Band', ORANGE),
        color('light', 'Light', '#ffd27a'),
    ],
)
def witch_hat_tealight(p):
    R = 27.0
    radius = lambda a, z: R * (1 - np.clip(z, 0, 100) / 92) ** 0.85 + 2.4
    long = 2 * np.pi * R
    wall = rect(long, 72)
    marks = [
        c
        for j, (n, y, s) in enumerate(((5, -12, 17), (4, 8, 14), (3, 24, 12)))
        for i in range(n)
        for c in move(
            shape(p.icon, s), (i + 0.5 * (j % 2)) * long / n - long / 2 + long / 2 / n * (1 - j % 2), y
        )
    ]
    shell = wrapped(
        [(wall, -2.2, 0, 'Hat'), (marks, -9, 9, None), (marks, -1.4, 0, 'Light')],
        {'Hat': p.hat, 'Light': p.light},
        (R, radius),
        36,
    )
    shell = moved(shell, 0, 0, -min(b.points[:, 2].min() for b in shell))
    # The bent tip of the hat has a flat lower end that spans the hole in the hat. A round end would have
    # nothing below it to print on.
    bend = curve([(0, 0, 71.4), (2, 0, 86), (11, 0, 95), (21, 0, 97)], 8)
    tip = tube('Hat', p.hat, bend, [8.8, 4.6, 2], 24, ends='flat')
    knob = ball('Hat', p.hat, bend[-1], 2)
    band = lathe('Band', p.band, [(R + 1.8, 0), (R + 3.6, 0), (R + 1.2, 11), (R - 0.6, 11)], 80)
    buckle = stick(
        cake([(diff(rect(16, 14, 2), rect(9, 7, 1)), 0, 2.2, 'Buckle', {'top': 0.5})], {'Buckle': MUSTARD}),
        R + 2.4,
        7.1,
    )
    brim = [
        lathe(
            'Brim',
            p.hat,
            [
                (19.6, 0),
                (52, 0),
                (54, 1.6),
                (53, 3),
                # The hat stands inside this raised ring. The ring is wide enough for the buckle, which sticks
                # out from the hat's band.
                (R + 5.6, 4),
                (R + 5.6, 8),
                (R + 4.6, 8),
                (R + 4.6, 4),
                (19.6, 3),
            ],
            96,
            lambda a, r, z: r,
        )
    ]
    k = p.wide / 108
    cone = [*shell, tip, knob, band, *buckle]
    show = moved([lit([b], 1.4)[0] if b.name == 'Light' else b for b in cone], 0, 0, 4) + brim
    return scaled(cone + moved(brim, 92), k), scaled(show, k)


@part(
    id='web_candle_holders',
    name='Spider web tealights',
    **HALLOWEEN,
    note=LED + ' Supports help below the spiders.',
    look={'tilt': 40, 'turn': 16},
    blurb='Two webs with a tealight in the middle, each with its spider waiting at the edge.',
    settings=[
        number('wide', 'Width', 120, 90, 170, 5, 'mm'),
        number('spokes', 'Threads', 10, 7, 14),
        color('web', 'Web', CREAM),
        color('spider', 'Spider', INK),
        color('cup', 'Cup', PURPLE),
    ],
)
def web_candle_holders(p):
    r = p.wide / 2
    web = webbed(r, p.spokes, 2.6)
    body = cake(
        [
            (web, 0, 4, 'Web', {'top': 0.6}),
            (circle(23), 0, 4, 'Cup'),
            (diff(circle(23), circle(19.9)), 4, 15, 'Cup', {'top': 0.8}),
            (circle(19.9), 2.4, 99, None),
        ],
        {'Web': p.web, 'Cup': p.cup},
    )
    body += moved(spider(r * 0.24, p.spider), r * 0.66, -r * 0.38, 3.6)
    two = moved(turned(body, 'z', 70), 2 * r + 6)
    lights = props.tealight(0, 0, 2.4)
    return body + two, body + lights + moved(two + moved(lights, 2 * r + 6), 0, 0)


def spider(size, tint):
    """A spider that stands at z = 0 and faces -y."""
    out = [
        ball('Spider', tint, (0, size * 0.5, size * 0.5), (size * 0.56, size * 0.68, size * 0.52), 24),
        ball('Spider', tint, (0, -size * 0.3, size * 0.4), size * 0.36, 20),
    ]
    for s in (-1, 1):
        out.append(ball('Eyes', '#ffffff', (s * size * 0.15, -size * 0.58, size * 0.52), size * 0.13, 12))
        for i, a in enumerate((-46, -14, 18, 48)):
            c, d = s * np.cos(np.radians(a)), np.sin(np.radians(a))
            out.append(
                tube(
                    'Spider',
                    tint,
                    curve(
                        [
                            (0, 0, size * 0.35),
                            (c * size * 0.75, d * size * 0.75, size * 0.8),
                            (c * size * 1.35, d * size * 1.35, size * 0.06),
                        ],
                        5,
                    ),
                    max(0.8, size * 0.07),
                    8,
                )
            )
    return out
