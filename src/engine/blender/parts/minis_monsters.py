"""Monsters for tabletop games."""

import numpy as np
from kit import field as f
from kit.cake import cake
from kit.colors import BROWN, CREAM, INK, MUSTARD, RED, WOOD
from kit.critter import front, soft
from kit.minis import HEAD, STEEL, STEP, axe, based, bones, bow, person, shield, spear, sword
from kit.outline import circle, curve, ngon, stroke
from kit.outlines import emblem, shape
from kit.place import grounded, moved, row, stand
from kit.solid import ball, lathe, tube
from kit.work import diff, inter, union

from .registry import part
from .settings import color, number
from .terrain_dungeon import chest

SUB = 'Hero and monster minis'
NOTE = 'Print with 0.12 mm layers and tree supports below the arms.'
LOOK = {'tilt': 16, 'turn': 12}


def tall(default, low=20, high=90):
    return number('high', 'Height', default, low, high, 1, 'mm')


def band(figures, gap=3.0):
    """Returns figures in a row to print. For the picture, the middle one of three stands in front."""
    flat = row(figures, gap)
    if len(figures) < 3:
        return flat
    a, b, c = figures
    r = np.ptp(np.concatenate([q.points for q in a])[:, 0]) * 0.92
    return flat, moved(a, -r, 4) + moved(b, 0, -r * 0.34) + moved(c, r, 4)


@part(
    id='goblin_war_band',
    name='Goblin war band',
    cat='gaming',
    sub=SUB,
    note=NOTE,
    blurb='Three goblins, one plan, no idea. Big ears, bigger weapons.',
    settings=[
        tall(32),
        color('skin', 'Skin', '#7fa83f'),
        color('one', 'First tunic', BROWN),
        color('two', 'Second tunic', RED),
        color('three', 'Third tunic', '#5b5f7a'),
    ],
    look=LOOK,
)
def goblin_war_band(p):
    def goblin(top, hands):
        nose = [
            f.rod((0, -6.4, HEAD - 0.6), (0, -10.6, HEAD - 2.4), 1.7, 1.1),
            f.egg((0, -3, HEAD - 3.6), (5.4, 4.4, 3)),
        ]
        one = person(
            skin=p.skin,
            top=top,
            legs='#6b5a3c',
            boots=p.skin,
            hands=hands,
            head=7.2,
            ears=(2.3, 2.4, 2.3),
            brow='#4b6a24',
            face=nose,
            sleeve=p.skin,
            bulk=0.92,
        )
        one += [
            lathe('Teeth', CREAM, [(0, 0), (0.7, 0), (0.15, 2.2), (0, 2.2)], 10).moved(
                s * 2.1, -7.3, HEAD - 4.8
            )
            for s in (-1, 1)
        ]
        return one + [
            lathe('Belt', '#3f3026', [(3, 10.4), (5.5, 10.4), (5.5, 12), (3, 12)], 36).scaled(1, 0.84, 1)
        ]

    a = goblin(p.one, ((8.8, -5, 14), (-8.4, -5, 12))) + spear((8.8, -5.6), 36)
    b = (
        goblin(p.two, ((9, -6, 18), (-8.6, -6, 13)))
        + axe((9, -6.4, 18), STEEL, 16, 14)
        + shield((-8.8, -7.8, 12.6), circle(6), WOOD, INK, circle(1.8), STEEL, -14)
    )
    pot = lathe(
        'Helmet',
        STEEL,
        [(0, 8.6), (3, 8), (6, 5), (7.5, 0.6), (8.4, 0), (8.4, -0.8), (6.6, -0.8), (0, 0)],
        40,
    ).moved(0, 0, HEAD + 2.8)
    c = (
        goblin(p.three, ((8.6, -6.4, 13), (-9, -4, 15)))
        + [pot]
        + sword((8.6, -7, 13), 13, '#a39a8c', BROWN, 30, 22, 3)
    )
    return band([based(x, p.high, '#7f7a55', drawn=37) for x in (a, b, c)])


@part(
    id='skeleton_warriors_set',
    name='Skeleton warriors',
    cat='gaming',
    sub=SUB,
    note=NOTE,
    blurb="Sword, bow and spear in bony hands. They rattle, they don't tire and they come in threes.",
    settings=[
        tall(36),
        color('bone', 'Bones', CREAM),
        color('cloth', 'Shields', '#5b3f7a'),
        color('rust', 'Weapons', '#a5714b'),
    ],
    look=LOOK,
    thin=0.05,
)
def skeleton_warriors_set(p):
    a = (
        bones(((8.6, -5, 15), (-8, -5, 13)), p.bone)
        + sword((8.6, -5.4, 15), 17, p.rust, BROWN, 10, 12, 2.6)
        + shield((-8.4, -6, 13), circle(6.2), p.cloth, p.rust, emblem('skull', 7), p.bone, -12)
    )
    b = bones(((9, -5.6, 17), (-5.4, -6, 16)), p.bone) + bow((9, -6, 17), 24, BROWN, 26)
    c = (
        bones(((8.8, -4.6, 14), (-7.6, -3, 11)), p.bone)
        + spear((8.8, -5), 36, p.rust)
        + [
            lathe('Helmet', p.rust, [(0, 7.4), (3, 6.6), (5.6, 3.6), (6.5, 0), (5.4, 0), (0, 3)], 36).moved(
                0, 1.2, 30.4
            ),
            lathe('Helmet', p.rust, [(0, 0), (0.9, 0), (0.2, 3), (0, 3)], 10).moved(0, 1.2, 37.4),
        ]
    )
    return band([based(x, p.high, '#5f5a66', drawn=38) for x in (a, b, c)])


@part(
    id='orc_raiders_set',
    name='Orc raiders',
    cat='gaming',
    sub=SUB,
    note=NOTE,
    blurb='Broad shoulders, tusks and axes that need two hands. They came for the village, you came for them.',
    settings=[
        tall(44, 28),
        color('skin', 'Skin', '#5d8a4a'),
        color('armor', 'Armor', '#5a5f6b'),
        color('cloth', 'Cloth', RED),
        color('fur', 'Fur', BROWN),
    ],
    look=LOOK,
)
def orc_raiders_set(p):
    def orc(hands, hair):
        z = HEAD + 0.9
        jaw = [f.egg((0, -4.2, z - 3.4), (5.4, 4.2, 3.2)), f.egg((0, -6.8, z - 0.2), (1.8, 1.3, 1.2))]
        one = person(
            skin=p.skin,
            top=p.skin,
            legs=p.cloth,
            boots=p.fur,
            hands=hands,
            bulk=1.3,
            head=6.2,
            ears=(1.7, 1.4, 1.7),
            brow='#2f4a26',
            face=jaw,
        )
        one += [
            lathe('Tusks', CREAM, [(0, 0), (0.9, 0), (0.2, 3.4), (0, 3.4)], 12).moved(s * 2.8, -7.8, z - 4)
            for s in (-1, 1)
        ]
        fur = f.rough(f.egg((0, 0.6, 20.8), (9.6, 6.8, 2.8)), 0.5, 2.4, 4)
        one.append(soft('Fur', p.fur, fur, step=0.5))
        one += [
            lathe('Armor', p.armor, [(4, 9.6), (7.3, 9.6), (7.3, 12.2), (4, 12.2)], 40).scaled(1, 0.82, 1)
        ]
        one += stand(cake([(emblem('skull', 5), 0, 1.4, 'Tusks')], {'Tusks': CREAM}), 0, -5.6, 11)
        one += [tube('Armor', p.armor, curve([(6.4, -3.4, 19), (0, -6.3, 15.6), (-6, -4.6, 12)]), 1.2, 10)]
        if hair:
            one.append(
                soft(
                    'Hair',
                    INK,
                    f.chain([(0, -2, z + 6), (0, 3, z + 7), (0, 7, z + 3)], [1.6, 2, 1.2], 1),
                    step=0.5,
                )
            )
        return one

    big = lambda at, lean, turn: axe(at, p.armor, lean, turn, 26)
    a = orc(((11, -6.4, 14), (-11, -4, 15)), True) + big((11, -7, 14), 8, 10)
    pad = soft('Armor', p.armor, f.egg((9, 0, 21), (4.6, 4.6, 3.6)), step=STEP)
    spikes = [
        lathe('Tusks', CREAM, [(0, 0), (1.1, 0), (0.2, 4), (0, 4)], 12)
        .turned('y', a_)
        .moved(9 + 3 * np.sin(np.radians(a_)), 0, 22.6 + 1.6 * np.cos(np.radians(a_)))
        for a_ in (-30, 10, 50)
    ]
    b = (
        orc(((11, -7, 17), (-10.6, -7.4, 13)), False)
        + [pad, *spikes]
        + sword((11, -7.6, 17), 20, '#8f8a84', p.fur, 16, 12, 4.4)
        + shield((-11, -9.4, 13), circle(7.4), WOOD, p.armor, shape('sun', 8), p.cloth, -12)
    )
    flat = row([based(x, p.high, '#7b6a55', r=15, drawn=40) for x in (a, b)], 3)
    return flat


@part(
    id='giant_spider_mini',
    name='Giant spider',
    cat='gaming',
    sub=SUB,
    blurb='Eight legs, eight eyes and a pattern that warns you. Sits on a web over its last guests.',
    note='Print with 0.12 mm layers and tree supports below body and legs.',
    settings=[
        number('wide', 'Width', 60, 40, 130, 2, 'mm'),
        color('body', 'Body', '#3b3540'),
        color('mark', 'Markings', RED),
        color('eyes', 'Eyes', '#b7e34d'),
        color('web', 'Web', CREAM),
    ],
    look={'tilt': 26, 'turn': 26},
    thin=0.13,
)
def giant_spider_mini(p):
    rear, chest = f.egg((0, 9.6, 14), (9.4, 10.6, 9)), f.egg((0, -4.4, 11), (6, 6.4, 4.8))
    head = f.egg((0, -10, 10.4), (4, 3.6, 3.6))
    body = f.blend(2.4, rear, chest, head)
    out = [soft('Spider', p.body, f.rough(body, 0.25, 1.6, 3), step=0.6)]
    mark = f.blend(
        1,
        f.egg((0, 10, 23), (2.4, 5.4, 3)),
        f.mirrored(f.egg((4, 13, 21), (1.6, 2.4, 3))),
        f.mirrored(f.egg((4.4, 6.6, 21), (1.6, 2, 3))),
    )
    out.append(soft('Markings', p.mark, f.patch(rear, mark, 0.6), step=0.5))
    for s in (-1, 1):
        for i, (a, reach, lift) in enumerate(((-54, 27, 18), (-18, 26, 20), (16, 27, 21), (50, 30, 19))):
            c, q = np.cos(np.radians(a)), np.sin(np.radians(a))
            start = (s * 4, -5 + i * 1.6, 10.6)
            knee = (s * (4 + c * reach * 0.48), -4 + q * reach * 0.5, lift)
            shin = (s * (4 + c * reach * 0.84), -4 + q * reach * 0.86, lift * 0.52)
            tip = (s * (4 + c * reach), -4 + q * reach * 1.02, 0.8)
            out.append(tube('Spider', p.body, curve([start, knee, shin, tip], 7), [1.9, 1.7, 1.5, 1.0], 14))
            out.append(ball('Markings', p.mark, knee, 2.05, 14))
        out.append(
            tube(
                'Fangs',
                CREAM,
                curve([(s * 1.8, -12.6, 9), (s * 2.2, -14.4, 7), (s * 1.2, -14.4, 4.6)]),
                [1.2, 0.4],
                10,
            )
        )
        for x, z, r in ((1.2, 12, 1.1), (2.9, 12.6, 0.8), (1.6, 13.6, 0.6), (3, 10.8, 0.6)):
            out.append(ball('Eyes', p.eyes, front(f.blend(2.4, head, chest), s * x, z), r, 12))
    out = moved(out, 0, 0, 2.4)
    r = 33.0
    threads = [
        stroke([(-r * np.cos(t), -r * np.sin(t)), (r * np.cos(t), r * np.sin(t))], 1.2)
        for t in np.arange(4) * np.pi / 4
    ]
    web = inter(
        union(
            *threads,
            *[diff(ngon(8, q + 0.6, flat=False), ngon(8, q - 0.6, flat=False)) for q in (9, 16, 23, 30)],
        ),
        circle(r - 1.6),
    )
    base = cake(
        [(circle(r), 0, 2.4, 'Ground', {'top': 0.8, 'foot': 0.3}), (web, 2.4, 3.2, 'Web')],
        {'Ground': '#5c5a66', 'Web': p.web},
    )
    cocoon = [
        lathe(
            'Web',
            p.web,
            [(0, 0), (2.6, 1), (3.2, 5), (2.2, 9), (0, 11)],
            28,
            lambda a, q, z: q + 0.25 * np.sin(z * 3 + 2 * a),
            0.4,
        )
        .turned('x', 80)
        .moved(20, -14, 5.4)
    ]
    return [b.scaled(p.wide / (2 * r)) for b in base + out + cocoon]


@part(
    id='owl_bear_beast',
    name='Owlbear',
    cat='gaming',
    sub=SUB,
    note=NOTE,
    blurb='The body of a bear, the face of an owl and the temper of both.',
    settings=[
        tall(50, 30, 110),
        color('fur', 'Fur', BROWN),
        color('face', 'Face and chest', '#d9b98a'),
        color('beak', 'Beak and claws', MUSTARD),
    ],
    look={'tilt': 12, 'turn': 20},
)
def owl_bear_beast(p):
    trunk = f.blend(5, f.egg((0, 2, 13), (12, 10.6, 12)), f.egg((0, 0, 25), (10.6, 9, 9)))
    legs = f.mirrored(f.blend(2, f.egg((7.6, 0, 5), (5.4, 6, 6)), f.egg((8, -5, 2.2), (4.6, 5, 2.6))))
    head = f.blend(
        2, f.egg((0, -2.6, 38), (10, 8.8, 8.4)), f.mirrored(f.rod((6, -3, 43), (9.4, -1.4, 49.6), 3.2, 0.8))
    )
    arm = f.blend(
        1.5,
        f.chain([(9, -1, 29), (15, -5, 24), (13.6, -12, 24.6)], [4.8, 3.8], 1),
        f.egg((13.4, -13, 24.6), (3.8, 3.8, 3.6)),
    )
    whole = f.blend(2.5, trunk, legs, head, f.mirrored(arm))

    def feathers(q):
        # Feathers: rows of scallops that overlap like roof tiles.
        rows = q[:, 2] / 3.2
        a = np.arctan2(q[:, 1], q[:, 0]) * 7 + np.pi * np.floor(rows)
        return whole(q) + 0.5 * (rows % 1) * (0.5 + 0.5 * np.cos(a))

    out = [soft('Fur', p.fur, feathers, step=0.62)]
    disc = f.mirrored(f.egg((4, -11, 38.6), (4.7, 4.4, 5)))
    out.append(soft('Face', p.face, f.patch(f.blend(2.5, head, trunk), disc, 0.9), step=0.5))
    out.append(
        soft('Face', p.face, f.patch(f.blend(5, trunk), f.egg((0, -10, 19), (7, 6, 10)), 0.7), step=0.6)
    )
    shape_ = f.grown(head, 0.8)
    for s in (-1, 1):
        at = front(shape_, s * 3.9, 39.4)
        out += [
            ball('Eyes', MUSTARD, at + (0, 0.5, 0), (2.8, 1.3, 2.8), 20),
            ball('Pupils', INK, at + (0, -0.5, 0), (1.6, 0.8, 1.7), 16),
        ]
        out.append(
            tube(
                'Fur',
                p.fur,
                [front(shape_, s * 1.4, 41.8) + (0, -0.3, 0), front(shape_, s * 7, 44) + (0, -0.2, 0)],
                [1, 1.2],
                10,
            )
        )
        out += [
            tube(
                'Beak',
                p.beak,
                curve(
                    [
                        (s * (13.4 + d), -15.4, 26),
                        (s * (13.4 + d * 1.2), -18, 25),
                        (s * (13 + d * 1.2), -18.8, 22.6),
                    ]
                ),
                [1.1, 0.4],
                10,
            )
            for d in (-2.2, 0, 2.2)
        ]
        out += [
            tube('Beak', p.beak, [(s * (8 + d), -8.6, 1.8), (s * (8 + d * 1.1), -11.6, 0.9)], [1.1, 0.5], 10)
            for d in (-2.4, 0, 2.4)
        ]
    beak = f.chain([(0, -9.6, 37.4), (0, -13.4, 36.6), (0, -14, 33.4)], [2.4, 0.7], 0.6)
    out.append(soft('Beak', p.beak, beak, step=0.45))
    return based(out, p.high, '#7f8a55', r=19, drawn=53)


@part(
    id='mimic_chest_mini',
    name='Mimic chest',
    cat='gaming',
    sub=SUB,
    blurb='Looks like treasure, bites like a wolf. Swap it for a real chest when nobody is looking.',
    note='Switch on tree supports: the upper teeth hang in the mouth.',
    settings=[
        number('wide', 'Chest width', 34, 20, 80, 1, 'mm'),
        color('wood', 'Wood', WOOD),
        color('iron', 'Fittings', INK),
        color('tongue', 'Tongue', '#c93f6a'),
        color('teeth', 'Teeth', CREAM),
    ],
    look={'tilt': 14, 'turn': 22},
)
def mimic_chest_mini(p):
    out = chest(48, p.wood, p.iron)
    tooth = lambda r, h: lathe('Teeth', p.teeth, [(0, 0), (r, 0), (r * 0.8, h * 0.4), (0.2, h), (0, h)], 14)
    for i, x in enumerate(np.linspace(-11, 11, 8)):
        out.append(tooth(1.5, 4.6 if i % 2 else 3.4).moved(x, -7.2, 9.8))
        up = tooth(1.5, 3.6 if i % 2 else 4.8).turned('x', 180).moved(x, -7.2, 10.5)
        out.append(up.turned('x', -48, (0, 8, 10.1)))
    for s in (-1, 1):
        for y in (-3, 1.6):
            out.append(tooth(1.4, 3.6).moved(s * 11.6, y, 9.8))
    out.append(ball('Mouth', '#5a1f35', (0, 0.4, 9.6), (11.6, 7, 2.2), 32))
    tongue = curve(
        [(1, 4, 11), (0, -4, 13), (-1, -9.4, 12), (-2, -12, 6.6), (-0.6, -13, 1.9), (3, -17, 1.3)], 8
    )
    out.append(
        tube('Tongue', p.tongue, tongue, [3.2, 3, 2.6, 1.2], section=[c * (1, 0.46) for c in circle(1, 24)])
    )
    for x, r in ((-4.6, 2.6), (4.6, 3.3)):
        out += [
            tube('Tongue', p.tongue, [(x, 5, 10), (x, 2.6, 17)], 1.2, 12),
            ball('Eyes', '#f0dc6a', (x, 1.2, 18.6), r, 20),
            ball('Pupils', INK, (x, 1.2 - r * 0.82, 18.6), (r * 0.24, r * 0.34, r * 0.7), 14),
        ]
    for s in (-1, 1):
        for y in (-5, 5):
            out.append(
                tube(
                    'Claws',
                    p.iron,
                    curve([(s * 11, y, 3), (s * 15.4, y * 1.2, 4.4), (s * 17, y * 1.3, 0.8)]),
                    [1.6, 0.8],
                    12,
                )
            )
    return [b.scaled(p.wide / 26) for b in grounded(out)]
