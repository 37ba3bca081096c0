"""Heroes for the gaming table."""

import numpy as np
from kit import field as f
from kit.cake import cake
from kit.colors import BROWN, CREAM, GREEN, INK, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.critter import front, soft
from kit.hull import crystal
from kit.minis import HEAD, SKIN, STEEL, STEP, based, bow, hood, person, shield, staff, sword
from kit.outline import circle, curve, polygon, rect
from kit.outlines import shape
from kit.place import moved, stand, stick, turned
from kit.solid import ball, lathe, rod, tube
from kit.work import diff, move, spin, union

from .registry import part
from .settings import check, color, number, select

HIGH = number('high', 'Height', 42, 32, 100, 1, 'mm', hint='About 42 mm fits the usual minis of 28 to 32 mm.')
LOOK = {'tilt': 12, 'turn': 16}
NOTE = 'Print with 0.12 mm layers and tree supports below arms and head.'
SUB = 'Hero and monster minis'


def belt(z, r, tint=BROWN, buckle=MUSTARD):
    out = [
        lathe('Belt', tint, [(r - 2, z - 0.9), (r, z - 0.9), (r, z + 0.9), (r - 2, z + 0.9)], 40).scaled(
            1, 0.82, 1
        )
    ]
    return out + stand(
        cake([(diff(rect(2.8, 2.6, 0.5), rect(1.2, 1)), 0, 1, 'Buckle')], {'Buckle': buckle}),
        0,
        -r * 0.82 + 0.3,
        z,
    )


@part(
    id='wizard_hero_mini',
    name='Wizard',
    cat='gaming',
    sub=SUB,
    note=NOTE,
    blurb='Long beard, crooked hat and a staff with a glowing crystal. Knows the spell, forgot the key.',
    settings=[
        HIGH,
        select('beard', 'Beard', 'long', {'long': 'Long', 'short': 'Short', 'none': 'None'}),
        color('robe', 'Robe', NIGHT),
        color('trim', 'Trim and stars', MUSTARD),
        color('crystal', 'Crystal', '#3fc7c0'),
    ],
    look=LOOK,
    thin=0.06,
)
def wizard_hero_mini(p):
    one = person(
        top=p.robe,
        robe=True,
        hands=((9.2, -4.6, 15), (-8, -6, 14)),
        face=[f.egg((0, -7.2, HEAD - 0.8), (1.2, 1.7, 1.3))],
        brow='#e9e6df',
    )
    if p.beard != 'none':
        long = 12 if p.beard == 'long' else 20
        beard = f.blend(
            1.5, f.egg((0, -4.6, HEAD - 4.4), (5, 3, 3)), f.rod((0, -5.8, HEAD - 5), (0, -7, long), 3.6, 1.0)
        )
        groove = lambda q: beard(q) + 0.28 * np.cos(q[:, 0] * 3.4)
        one.append(soft('Beard', '#e9e6df', groove, step=0.45))
        one += [
            tube(
                'Beard',
                '#e9e6df',
                curve(
                    [
                        front(f.egg((0, -0.6, HEAD), (6.8, 6.4, 6.6)), s * 0.3, HEAD - 2),
                        front(f.egg((0, -0.6, HEAD), (6.8, 6.4, 6.6)), s * 3, HEAD - 2.8),
                        (s * 4.8, -5.6, HEAD - 4.4),
                    ]
                ),
                [1.1, 0.6],
                10,
            )
            for s in (-1, 1)
        ]
    z = HEAD + 3.2
    hat = lathe(
        'Robe',
        p.robe,
        [(0, 0), (10.6, -0.8), (10.8, 0.2), (6.4, 1.6), (5, 6), (2.8, 12), (0.5, 18), (0, 18)],
        48,
        fine=1.5,
    )
    hat = (
        hat.mapped(
            lambda q: np.column_stack([q[:, 0] + 0.016 * np.clip(q[:, 2], 0, 99) ** 2, q[:, 1], q[:, 2]])
        )
        .turned('x', 8)
        .moved(0, 0.4, z)
    )
    band = (
        lathe('Trim', p.trim, [(5, 1.3), (6.9, 1.3), (6.2, 3.4), (4.8, 3.4)], 40)
        .turned('x', 8)
        .moved(0.1, 0.4, z)
    )
    hem = lathe('Trim', p.trim, [(6, 0), (8.7, 0), (8.5, 1.8), (6, 1.8)], 48)
    stars = [
        b
        for a, q in ((-70, 6), (-118, 8.6), (-40, 9.6), (-150, 5))
        for b in stick(
            cake([(shape('star', 3.2), 0, 0.9, 'Trim')], {'Trim': p.trim}), lambda h: 7.9 - 0.2 * h, q, a
        )
    ]
    rod_ = staff((9.4, -5.4), 34) + [
        tube('Staff', BROWN, curve([(9.4, -5.4, 33), (7.2, -5.4, 36), (7.4, -5.4, 40)]), [1, 0.7], 10),
        tube('Staff', BROWN, curve([(9.4, -5.4, 33), (11.6, -5.4, 36), (11.4, -5.4, 40)]), [1, 0.7], 10),
        crystal('Crystal', p.crystal, 2, 8).moved(9.4, -5.4, 33.4),
    ]
    book = turned(
        cake(
            [
                (rect(6.4, 8, 0.5), 0, 2.2, 'Book'),
                (rect(7, 8.6, 0.7), -0.6, 0, 'Cover'),
                (rect(7, 8.6, 0.7), 2.2, 2.8, 'Cover'),
            ],
            {'Book': CREAM, 'Cover': RED},
        ),
        'x',
        62,
    )
    return based(
        one + [hat, band, hem] + stars + belt(13, 5.9, BROWN, p.trim) + rod_ + moved(book, -7.4, -8, 15),
        p.high,
        drawn=50,
    )


@part(
    id='knight_hero_mini',
    name='Knight',
    cat='gaming',
    sub=SUB,
    note=NOTE,
    blurb='Full plate, a plume and a shield with your emblem. First through every door.',
    settings=[
        HIGH,
        select(
            'emblem', 'Emblem', 'dragon', {'dragon': 'Dragon', 'crown': 'Crown', 'star': 'Star', 'sun': 'Sun'}
        ),
        color('armor', 'Armor', STEEL),
        color('cloth', 'Shield and plume', RED),
        color('trim', 'Trim', MUSTARD),
    ],
    look=LOOK,
    thin=0.06,
)
def knight_hero_mini(p):
    one = person(
        skin=p.armor,
        top=p.armor,
        legs='#7d8493',
        boots=p.armor,
        gloves='#7d8493',
        hands=((9, -5, 15.5), (-8, -6.4, 13)),
        look=False,
        bulk=1.06,
    )
    one += [soft('Armor', p.armor, f.mirrored(f.egg((6.6, 0, 19.4), (3.8, 3.7, 2.9))), step=STEP)]
    one += [soft('Armor', p.armor, f.mirrored(f.egg((3.5, -2, 6.4), (2.3, 2, 2))), step=STEP)]
    # A helmet with a beak, a slit for the eyes and breathing holes.
    helm = f.blend(
        1.5,
        f.egg((0, 0, HEAD + 0.6), (7.3, 7.3, 7.5)),
        f.rod((0, -5.4, HEAD - 1.6), (0, -8, HEAD - 2), 4.6, 2.4),
    )
    slit = f.cube((0, -9, HEAD + 1.6), (9.6, 7, 1.5), 0.3)
    holes = [
        f.rod((s * x, -14, HEAD - 2.6 + y), (s * x, -5, HEAD - 2.6 + y), 0.42)
        for s in (-1, 1)
        for x, y in ((1.6, 0), (2.9, 0.3), (2.2, -1.3))
    ]
    one.append(soft('Armor', p.armor, f.cut(helm, slit, *holes), step=0.45))
    one.append(ball('Dark', INK, (0, -1.2, HEAD + 1.2), (6.2, 6.2, 3), 24))
    one.append(
        tube(
            'Trim',
            p.trim,
            [(0, -6.6, HEAD + 4.4), (0, -4, HEAD + 7.2), (0, 0, HEAD + 8.3), (0, 4.6, HEAD + 6.6)],
            0.9,
            10,
        )
    )
    plume = f.blend(
        1.5,
        f.egg((0, 0, HEAD + 10), (1.8, 3.6, 3)),
        f.chain(
            [(0, 1, HEAD + 11), (0, 6.6, HEAD + 10), (0, 9.6, HEAD + 4), (0, 9.4, HEAD - 2)], [3, 1.2], 1
        ),
    )
    one.append(soft('Cloth', p.cloth, plume, step=STEP))
    tabard = polygon([(-3.6, 9), (3.6, 9), (4.4, -4), (0, -6.4), (-4.4, -4)])
    one += stand(
        cake(
            [(tabard, 0, 1.4, 'Cloth', {'top': 0.3}), (move(shape('crown', 4.6), 0, 3), 1.4, 2, 'Trim')],
            {'Cloth': p.cloth, 'Trim': p.trim},
        ),
        0,
        -4,
        10,
    ) + belt(11, 6.5, BROWN, p.trim)
    form = polygon([(-6.4, 6), (0, 7.4), (6.4, 6), (6, -1.4), (0, -8.6), (-6, -1.4)])
    art = shape(p.emblem, 7.4, 8)
    return based(
        one
        + sword((9, -5.6, 15.5), 22, STEEL, p.trim, 12, 10, 3.2)
        + shield((-8.6, -8.4, 12.6), form, p.cloth, p.trim, art, CREAM, -14),
        p.high,
        drawn=44,
    )


@part(
    id='rogue_hero_mini',
    name='Rogue',
    cat='gaming',
    sub=SUB,
    note=NOTE,
    blurb='Hood up, mask on, a dagger in each hand. You only see this one because it wants to be seen.',
    settings=[
        HIGH,
        color('cloak', 'Cloak', '#3c4352'),
        color('clothes', 'Clothes', BROWN),
        color('mask', 'Mask', RED),
        color('skin', 'Skin', SKIN),
    ],
    look=LOOK,
)
def rogue_hero_mini(p):
    one = person(
        skin=p.skin,
        top=p.clothes,
        legs='#4a4a55',
        hands=((9.4, -6, 13), (-8.6, -7, 16)),
        sleeve='#4a4a55',
        gloves=INK,
        brow=BROWN,
    )
    mask = f.patch(
        f.egg((0, -0.6, HEAD), (6.6, 6.2, 6.4)), f.cube((0, -6, HEAD - 4.4), (14, 10, 5.4), 1), 0.7
    )
    one.append(soft('Mask', p.mask, mask, step=0.45))
    one += hood(p.cloak, name='Cloak')
    one += belt(11.6, 5.7) + [ball('Pouch', WOOD, (s * 4, -3.6, 10.6), (1.6, 1.2, 1.7), 12) for s in (-1, 1)]
    one += [tube('Belt', WOOD, curve([(4.6, -3.4, 18.6), (0.6, -5.2, 15), (-4.4, -3.6, 11.8)]), 0.9, 10)]
    dagger = lambda at, lean, turn: sword(at, 9.6, STEEL, MUSTARD, lean, turn, 2.2)
    return based(one + dagger((9.4, -6.4, 13), 60, 20) + dagger((-8.6, -7.4, 16), 14, -24), p.high, drawn=42)


@part(
    id='ranger_hero_mini',
    name='Ranger',
    cat='gaming',
    sub=SUB,
    note=NOTE,
    blurb='Bow, full quiver and a fox that follows everywhere. At home where the map ends.',
    settings=[
        HIGH,
        check('fox', 'With a fox', True),
        color('cloak', 'Cloak', GREEN),
        color('clothes', 'Clothes', WOOD),
        color('hair', 'Hair', '#a8532a'),
        color('skin', 'Skin', SKIN),
    ],
    look=LOOK,
)
def ranger_hero_mini(p):
    one = person(
        skin=p.skin,
        top=p.clothes,
        legs='#6a6a4a',
        hands=((9.6, -5.4, 16), (-8, -4, 12)),
        sleeve=CREAM,
        gloves=BROWN,
        ears=(1.36, 2.6, 1.5),
        brow=p.hair,
    )
    skull = f.egg((0, 0.4, HEAD + 0.8), (7.2, 6.9, 6.9))
    cap = f.cut(skull, f.egg((0, -7.4, HEAD - 2), (6.2, 6, 6.6)), soft=1.4)
    tail = f.chain([(0, 6, HEAD + 3), (2, 9.4, HEAD), (2.6, 9, HEAD - 7)], [2.6, 1], 1)
    one.append(soft('Hair', p.hair, f.blend(1.5, cap, tail), step=0.5))
    cape = lambda q: np.maximum(f.rod((0, 1.8, 1.4), (0, 1.4, 18), 8.4, 5.8)(q), 1.8 - q[:, 1])
    one.append(soft('Cloak', p.cloak, f.blend(1, cape, f.egg((0, 0.6, 20), (7, 5.6, 2.2))), step=STEP))
    one += [ball('Clasp', MUSTARD, (0, -4.9, 19.6), 1.2, 14)] + belt(11.6, 5.7)
    quiver = (
        [rod('Quiver', BROWN, (-2, 7.6, 10), (-6, 8.4, 24), 2.4, 2.8)]
        + [
            rod('Arrows', CREAM, (-5.6 + dx, 8.4 + dy, 22), (-7 + dx, 8.8 + dy, 28.6), 0.6)
            for dx, dy in ((0, -1), (1.2, 0.6), (-1.2, 0.6))
        ]
        + [
            ball('Feathers', RED, (-7 + dx, 8.8 + dy, 28.6), (0.9, 0.9, 1.7), 10)
            for dx, dy in ((0, -1), (1.2, 0.6), (-1.2, 0.6))
        ]
    )
    out = one + quiver + bow((9.6, -6, 16), 28, BROWN, 30)
    if p.fox:
        body = f.blend(
            1.4,
            f.egg((0, 1, 3.4), (2.2, 3, 3)),
            f.egg((0, -1, 7.6), (2.9, 2.7, 2.4)),
            f.rod((0, -3, 7), (0, -4.6, 6.6), 1.3, 0.6),
            f.mirrored(f.rod((1.6, -0.6, 9), (2.2, -0.4, 11.6), 1.1, 0.3)),
            f.mirrored(f.rod((1, -1.6, 1), (1, -1, 4), 0.9)),
            f.chain([(0, 3, 1.6), (3, 4.4, 2), (4.6, 2, 3.4)], [1.3, 1.6], 0.6),
        )
        pet = [
            soft('Fox', '#d9702b', body, step=0.42),
            ball('Eyes', INK, (0, -5, 6.7), 0.6, 10),
            *[ball('Eyes', INK, (s * 1.3, -3.3, 8.2), 0.5, 10) for s in (-1, 1)],
            ball('Chest', CREAM, (0, -1.4, 4), (1.4, 1.1, 1.8), 12),
        ]
        out += moved(turned(pet, 'z', -16), -8.4, -8.2, 0)
    return based(out, p.high, drawn=42, ground='#7f8a55', r=14)


@part(
    id='cleric_hero_mini',
    name='Cleric',
    cat='gaming',
    sub=SUB,
    note=NOTE,
    blurb="A heavy mace, a shining sun and kind words, in this order. Everybody's favorite after the fight.",
    settings=[
        HIGH,
        color('robe', 'Robe', CREAM),
        color('trim', 'Trim and sun', MUSTARD),
        color('cloth', 'Stole', TEAL),
        color('hair', 'Hair', '#5a3a28'),
        color('skin', 'Skin', '#b77f58'),
    ],
    look=LOOK,
)
def cleric_hero_mini(p):
    one = person(skin=p.skin, top=p.robe, robe=True, hands=((9, -5, 15), (-8.6, -6, 15)), brow=p.hair)
    cap = f.cut(
        f.egg((0, 0.6, HEAD + 0.9), (7.3, 7, 7)), f.egg((0, -7.6, HEAD - 2.2), (6.2, 6, 6.6)), soft=1.4
    )
    one.append(
        soft(
            'Hair',
            p.hair,
            f.blend(
                1.6,
                cap,
                f.egg((0, 3, HEAD + 8), (3, 3, 2.7)),
                f.mirrored(f.egg((6, 0.6, HEAD - 3.4), (1.9, 2.6, 4))),
            ),
            step=0.5,
        )
    )
    hem = lathe('Trim', p.trim, [(6, 0), (8.7, 0), (8.5, 1.8), (6, 1.8)], 48)
    stole = []
    for s in (-1, 1):
        path = curve([(s * 3.4, 1.4, 21), (s * 3.6, -4.2, 19), (s * 2.8, -6.1, 13), (s * 3, -7.6, 5)])
        stole.append(tube('Stole', p.cloth, path, 1.0, section=rect(3, 1.3, 0.4, 3)))
    one += [hem, *stole] + belt(12, 6.2, p.trim, p.trim)
    rays = cake(
        [
            (
                union(
                    diff(circle(9.4), circle(7.4)),
                    *[spin(polygon([(-1.3, 9), (0, 12.4), (1.3, 9)]), a) for a in range(0, 360, 30)],
                ),
                0,
                1.5,
                'Trim',
                {'top': 0.3},
            )
        ],
        {'Trim': p.trim},
    )
    halo = moved(stand(rays), 0, 7.6, HEAD + 2) + [
        rod('Trim', p.trim, (0, 3.6, 15), (0, 6.8, HEAD - 5.6), 1.3)
    ]
    mace = [
        rod('Shaft', BROWN, (0, 0, -6), (0, 0, 9), 0.95),
        lathe(
            'Mace',
            STEEL,
            [(0, 8), (1.4, 8), (3, 10.4), (3, 12), (1.4, 14.6), (0, 15)],
            36,
            lambda a, q, z: q * (1 + 0.3 * np.cos(6 * a)),
        ),
    ]
    sun = shape('sun', 10)
    return based(
        one
        + halo
        + moved(turned(mace, 'y', 12), 9, -5.4, 15)
        + shield((-8.8, -8, 14), circle(6.6), p.cloth, p.trim, sun, p.trim, -16),
        p.high,
        drawn=44,
    )
