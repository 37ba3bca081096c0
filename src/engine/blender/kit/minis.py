"""Small figures for tabletop games. They are sturdy and have large heads, so that they print well and are
easy to recognize.

    one = person(skin='#e8b48c', top=RED, hands=((8, -4, 14), (-8, -3, 14)))
    return based(one + sword((8, -4, 14)), p.high)

They are drawn about 36 mm high, stand at z = 0 and face the front. `based` puts them on a base and scales them.
"""

import numpy as np

from . import field as f
from .bones import skull
from .cake import cake
from .colors import BROWN, CREAM, GREY, INK, MUSTARD
from .critter import eyes, front, soft
from .outline import circle, curve, polygon, rect
from .place import moved, stand, turned
from .solid import ball, lathe, rod, tube
from .work import diff, move, offset, soften

SKIN = '#e8b58f'
STEP = 0.55
HEAD = 26.4
STEEL = '#b4bac6'


def head_field(at=(0, 0, HEAD), r=6.6):
    return f.egg(at, (r, r * 0.94, r * 0.97))


def person(
    skin=SKIN,
    top=GREY,
    legs=BROWN,
    boots='#4a3428',
    hands=((8.4, -5, 13.5), (-8.4, -5, 13.5)),
    robe=False,
    bulk=1.0,
    head=6.6,
    ears=None,
    look=True,
    brow=None,
    sleeve=None,
    gloves=None,
    face=(),
):
    """A figure. `robe`: a robe down to the feet covers its legs. `face`: fields to merge into the head, such
    as noses and jaws."""
    b = bulk
    out = []
    if robe:
        body = f.blend(
            3, f.rod((0, 0, 1), (0, 0, 16), 7.6 * b, 4.4 * b), f.egg((0, 0, 17), (5.4 * b, 4.4 * b, 4))
        )
        ripple = lambda q: (
            body(q) + 0.35 * np.cos(9 * np.arctan2(q[:, 1], q[:, 0])) * np.clip((15 - q[:, 2]) / 12, 0, 1)
        )
        out.append(soft('Robe', top, ripple, step=STEP))
        out += [ball('Boots', boots, (s * 3, -7 * b, 1.4), (2.2, 2.8, 1.5), 16) for s in (-1, 1)]
    else:
        out.append(
            soft(
                'Legs',
                legs,
                f.blend(1, f.mirrored(f.rod((3.4 * b, 0, 1), (2.6 * b, 0, 10), 2.5 * b, 3 * b))),
                step=STEP,
            )
        )
        out.append(
            soft(
                'Boots',
                boots,
                f.mirrored(
                    f.blend(
                        1,
                        f.egg((3.5 * b, -1.4, 1.7), (2.6 * b, 4, 2.3)),
                        f.rod((3.4 * b, 0, 1), (3.3 * b, 0, 4.6), 2.8 * b),
                    )
                ),
                step=STEP,
            )
        )
        body = f.blend(
            2, f.egg((0, 0, 11.4), (5.2 * b, 4.2 * b, 3.6)), f.egg((0, 0, 16.6), (5.9 * b, 4.5 * b, 4.6))
        )
        out.append(soft('Tunic', top, body, step=STEP))
    for s, hand in zip((1, -1), hands):
        x, y, z = hand
        shoulder, elbow = (s * 5 * b, 0, 18), ((x + s * 8 * b) / 2 + s * 0.6, y * 0.25, (z + 17) / 2 - 1)
        out.append(
            soft(
                'Sleeves',
                sleeve or top,
                f.blend(0.8, f.rod(shoulder, elbow, 2.5 * b, 2.2 * b), f.rod(elbow, hand, 2.2 * b, 1.9 * b)),
                step=STEP,
            )
        )
        out.append(ball('Hands', gloves or skin, hand, 2.1 * b, 18))
    at = (0, -0.6, HEAD + (b - 1) * 3)
    parts = [head_field(at, head), *face]
    whole = f.blend(1, *parts)
    if ears:
        whole = f.blend(
            1,
            whole,
            f.mirrored(f.rod((head * 0.8, 0, at[2]), (head * ears[0], 1.4, at[2] + ears[1]), ears[2], 0.6)),
        )
    out.append(soft('Face', skin, whole, step=STEP))
    if look:
        r = head * 0.165
        out += eyes(whole, head * 0.38, at[2] + head * 0.04, r, sparkle=False)
        out += [
            ball(
                'Glint',
                '#ffffff',
                front(whole, s * head * 0.38, at[2] + head * 0.04) + (r * 0.36, 0.1 - r * 0.5, r * 0.46),
                0.5,
                10,
            )
            for s in (-1, 1)
        ]
        if brow:
            for s in (-1, 1):
                a, c = (
                    front(whole, s * head * 0.2, at[2] + head * 0.3),
                    front(whole, s * head * 0.56, at[2] + head * 0.42),
                )
                out.append(tube('Hair', brow, [a, c], 0.6, 10))
    return out


def based(bodies, high=40.0, ground='#6d7280', r=12.5, edge=INK, drawn=40.0):
    """Puts figures on a round base with cobblestones and scales all to size: a figure drawn `drawn` mm high
    becomes `high` mm."""
    rim = lathe('Base', edge, [(0, 0), (r + 0.6, 0), (r, 3), (0, 3)], 56)
    rng = np.random.default_rng(4)
    spots = [
        (a, q)
        for q, n in ((0.0, 1), (r * 0.4, 6), (r * 0.74, 11))
        for a in np.arange(n) * 2 * np.pi / n + rng.random()
    ]
    stones = [
        c for a, q in spots for c in move(soften(circle(r * 0.165, 7), 0.2, 0), q * np.cos(a), q * np.sin(a))
    ]
    top = cake(
        [(circle(r - 0.8), 2.6, 3.4, 'Ground'), (stones, 3.4, 3.9, 'Ground', {'top': 0.3})],
        {'Ground': ground},
    )
    k = high / drawn
    return [b.scaled(k) for b in [rim, *top, *moved(bodies, 0, 0, 3.2)]]


def sword(at, long=19.0, blade=STEEL, grip=MUSTARD, lean=0.0, turn=0.0, wide=2.6):
    """A sword with its point up. `at`: where a hand holds it."""
    edge = polygon([(-wide / 2, 0), (wide / 2, 0), (wide / 2, long - 3), (0, long), (-wide / 2, long - 3)])
    one = stand(cake([(edge, 0, 1.5, 'Blade', {'top': 0.4})], {'Blade': blade}), 0, 0.75, 2.4)
    one += stand(cake([(rect(7, 1.6, 0.6), 0, 2.2, 'Grip', {'top': 0.4})], {'Grip': grip}), 0, 1.1, 2.2)
    one += [rod('Grip', BROWN, (0, 0, -2.6), (0, 0, 2.2), 0.9), ball('Grip', grip, (0, 0, -3), 1.3, 12)]
    return moved(turned(turned(one, 'x', lean), 'y', turn), *at)


def axe(at, tint=STEEL, lean=0.0, turn=0.0, long=18.0):
    form = polygon([(0.4, -1.4), (4, -4.2), (6.4, -2), (6.8, 1), (5.6, 4), (0.4, 1.6)])
    one = [rod('Shaft', BROWN, (0, 0, -6), (0, 0, long - 6), 0.95)] + stand(
        cake([(form, 0, 1.6, 'Blade', {'top': 0.4})], {'Blade': tint}), 0, 0.8, long - 9
    )
    return moved(turned(turned(one, 'x', lean), 'y', turn), *at)


def shield(at, form, tint, rim, art=None, ink=CREAM, turn=0.0):
    layers = [(form, 0, 1.6, 'Shield'), (diff(form, offset(form, -1.1)), 0, 2.4, 'Rim', {'top': 0.4})]
    if art:
        layers.append((art, 1.6, 2.3, 'Emblem'))
    one = stand(cake(layers, {'Shield': tint, 'Rim': rim, 'Emblem': ink}), 0, 0, 0)
    return moved(turned(one, 'z', turn), *at)


def staff(at, high=34.0, tint=BROWN):
    """A staff. It stands on the ground, so that it prints without supports."""
    return [rod('Staff', tint, (at[0], at[1], 0), (at[0], at[1], high), 1.15, 0.95)]


def spear(at, high=36.0, tint=STEEL):
    return staff(at, high) + [
        lathe('Blade', tint, [(0, 0), (1, 0), (1.9, 2), (0.3, 7), (0, 7)], 4).moved(at[0], at[1], high - 1)
    ]


def bow(at, high=22.0, tint=BROWN, turn=0.0):
    """A bow whose string faces +x before it is turned."""
    path = curve(
        [
            (2.6, 0, -high / 2),
            (0.4, 0, -high * 0.36),
            (-2.4, 0, -high * 0.16),
            (-2, 0, 0),
            (-2.4, 0, high * 0.16),
            (0.4, 0, high * 0.36),
            (2.6, 0, high / 2),
        ]
    )
    one = [
        tube('Bow', tint, path, [0.7, 1.0, 0.7], 12),
        rod('String', CREAM, (2.4, 0, -high / 2), (2.4, 0, high / 2), 0.45),
    ]
    return moved(turned(moved(one, 2), 'z', turn), *at)


def hood(tint, r=6.6, cape=True, name='Hood'):
    """A hood that is open in front of the face. `cape`: adds a cape down the back."""
    outer = f.blend(
        2,
        f.egg((0, 0.6, HEAD + 0.5), (r + 1.5, r + 1.3, r + 1.6)),
        f.rod((0, 3, HEAD + 5), (0, 7.6, HEAD + 6.4), 3, 1),
    )
    hole = f.egg((0, -6.6, HEAD - 0.6), (r * 0.84, 6.8, r * 0.92))
    parts = [f.cut(outer, hole, soft=1), f.egg((0, 0.6, HEAD - 6.6), (6.8, 5.4, 2.6))]
    if cape:
        # The cape widens down to the ground, so that it needs no supports.
        back = lambda q: np.maximum(f.rod((0, 2.6, 2), (0, 1.6, 20), 8.6, 5.4)(q), 2.2 - q[:, 1])
        parts.append(back)
    return [soft(name, tint, f.blend(1, *parts), step=STEP)]


def bones(hands, tint=CREAM):
    """A standing skeleton."""
    out = [soft('Bones', tint, f.grown(skull(6.0, (0, -0.4, 20.4)), 0.05), step=0.42)]
    ribs = [rod('Bones', tint, (0, 0.6, 9), (0, 0.6, 25.5), 1.3)]
    a = np.linspace(0, 2 * np.pi, 25)[:-1]
    for z, w in ((18.6, 4.9), (16.2, 4.9), (13.9, 4.2)):
        ribs.append(
            tube(
                'Bones',
                tint,
                np.column_stack([w * np.cos(a), 3.2 * np.sin(a) - 0.6, z - 0.9 * np.cos(a + np.pi / 2)]),
                0.85,
                10,
                closed=True,
            )
        )
    hip = f.blend(1.4, f.mirrored(f.egg((2.4, 0, 9.4), (2.4, 2, 1.9))), f.egg((0, 0, 8.8), (2.4, 1.8, 1.5)))
    out.append(soft('Bones', tint, hip, step=STEP))
    for s, hand in zip((1, -1), hands):
        ribs += [
            rod('Bones', tint, (s * 3, 0, 9), (s * 3.4, 0, 1), 1.1),
            ball('Bones', tint, (s * 3.2, -0.2, 5), 1.6, 14),
        ]
        ribs.append(ball('Bones', tint, (s * 3.5, -1.2, 1), (1.7, 2.9, 1.3), 14))
        elbow = ((hand[0] + s * 7.6) / 2, 0, (hand[2] + 17) / 2 - 1.4)
        ribs += [
            tube('Bones', tint, [(0, 0.4, 19.2), (s * 5.6, 0, 19)], 1.0, 10),
            tube('Bones', tint, [(s * 5.6, 0, 19), elbow], 1.05, 10),
            tube('Bones', tint, [elbow, hand], 1.0, 10),
            ball('Bones', tint, hand, 1.7, 14),
            ball('Bones', tint, elbow, 1.4, 12),
        ]
    return out + ribs
