"""Models of a heart, a brain and a skull."""

import numpy as np
from kit import field as f
from kit.bones import skull
from kit.cake import cake
from kit.colors import BLUSH, CREAM, MUSTARD, NIGHT
from kit.critter import hit
from kit.outline import curve, rect
from kit.place import moved, turned
from kit.solid import lathe, tube
from kit.text import text
from kit.work import move

from .registry import part
from .settings import check, color, number
from .settings import text as words


def foot(wide, deep, tint, ink, word='', high=6.0):
    """A soft base with a word in front."""
    label = text(word, deep * 0.13, 'montserrat', fit=(wide * 0.7, deep * 0.15), thick=0.2) if word else []
    return cake(
        [
            (rect(wide, deep, deep * 0.3), 0, high, 'Base', {'top': 1.6, 'foot': 0.5}),
            (move(label, 0, -deep * 0.36), high, high + 0.8, 'Name'),
        ],
        {'Base': tint, 'Name': ink},
    )


@part(
    id='stylized_heart_model', name='Heart model', cat='learning', sub='STEM models',
    blurb='A heart as it really looks, with its chambers and the great vessels in red and blue.',
    note='Print it with tree supports below the vessels.',
    settings=[
        number('high', 'Height', 100, 70, 160, 5, 'mm'),
        words('name', 'Word on the base', 'HEART', 14),
        color('muscle', 'Heart', '#a8323a'),
        color('red', 'Aorta and arteries', '#e8604c'),
        color('blue', 'Veins', '#3e5fa8'),
        color('base', 'Base', CREAM),
    ],
    look={'tilt': 12, 'turn': 10},
)  # fmt: skip
def stylized_heart_model(p):
    body = f.blend(
        7,
        f.rod((11, -4, 14), (2, -1, 40), 8, 21),
        f.egg((-10, -4, 41), (17, 16, 19)),
        f.egg((-17, 1, 57), (11, 11, 10)),
        f.egg((17, 1, 57), (11, 10, 9)),
    )
    low, high = (-44, -34, 3), (44, 34, 112)
    # The aorta rises behind the blue pulmonary artery and arches over it to the back.
    aorta = f.blend(
        1.5,
        f.chain(
            curve([(-4, 2, 52), (-8, 1, 70), (-4, 3, 83), (6, 7, 86), (14, 11, 78), (15, 13, 58)], 4),
            [8, 7, 6],
            1,
        ),
        *[f.rod((x, 5, 84), (x * 1.5 - 1, 4, 101 - abs(x - 2) * 0.6), 3.3) for x in (-5, 2, 9)],
    )
    lungs = f.blend(1, *[f.rod((16, 7, z), (35, 9, z + 3), 3.4) for z in (51, 59)])
    blue = f.blend(
        1.5,
        f.rod((-21, 4, 54), (-21, 4, 88), 5.6),
        f.chain(
            curve([(2, -11, 52), (6, -10, 64), (13, -5, 72), (23, 1, 74), (34, 4, 76)], 4), [8, 6.6, 5], 1
        ),
        f.chain([(14, -5, 72), (24, 0, 68), (35, 4, 66)], [5, 4.4], 1),
    )
    k = p.high / 104
    out = [
        f.skin('Heart', p.muscle, body, low, high, 0.9),
        f.skin('Aorta', p.red, f.blend(0, aorta, lungs), low, high, 0.8),
        f.skin('Veins', p.blue, blue, low, high, 0.8),
    ]

    def vessel(name, tint, line, wide):
        """A blood vessel that winds over the front of the heart."""
        path = [hit(body, (x, -44, z), (0, 1, 0)) for x, z in curve(line, 6)[:, :2]]
        return tube(name, tint, path, [wide, wide * 0.45], 12)

    for line, wide in (
        ([(-2, 57), (6, 47), (9, 34), (13, 21), (13, 12)], 1.7),
        ([(8, 41), (16, 36), (20, 29)], 1.3),
        ([(9, 33), (2, 27), (1, 19)], 1.2),
        ([(-8, 57), (-17, 49), (-20, 38), (-14, 27)], 1.6),
        ([(-19, 42), (-11, 37), (-7, 30)], 1.2),
    ):
        out.append(vessel('Aorta', p.red, line, wide))
        out.append(vessel('Veins', p.blue, [(x + 3, z + 1) for x, z in line], wide * 0.85))
    stalk = lathe('Base', p.base, [(0, 0), (13, 0), (10, 4), (8.4, 11), (0, 11)], 48).moved(10, -4, 3)
    return [b.scaled(k) for b in foot(62, 52, p.base, p.muscle, p.name) + [stalk] + moved(out, 0, 0, 4)]


@part(
    id='brain_hemispheres_model', name='Brain halves model', cat='learning', sub='STEM models',
    blurb='Two halves that lie on their flat sides to print and meet to one brain, each in its own color.',
    settings=[
        number('long', 'Length', 100, 60, 150, 5, 'mm'),
        number('folds', 'Depth of the folds', 100, 50, 150, 10, '%'),
        check('magnets', 'Holes for 6 x 2 mm magnets', True),
        color('left', 'Left half', '#e58f86'),
        color('right', 'Right half', BLUSH),
        color('small', 'Cerebellum', MUSTARD),
    ],
    look={'tilt': 24, 'turn': 58},
)  # fmt: skip
def brain_hemispheres_model(p):
    k = p.long / 92
    rng = np.random.default_rng(5)
    waves, shift = rng.normal(size=(3, 5, 3)) * 0.085, rng.uniform(0, 6, (3, 5))

    def folds(q):
        # Folds are lines where a winding wave crosses zero. They run into each other like the folds of a real
        # brain.
        bent = q + np.stack([2.6 * np.sin(q @ waves[i].T + shift[i]).sum(1) for i in range(3)], 1)
        return np.sin(bent[:, 0] * 0.5 + 1) + np.sin(bent[:, 1] * 0.54) + np.sin(bent[:, 2] * 0.58 + 2)

    shape = f.blend(
        6,
        f.egg((13, -6, 4), (19, 37, 27)),
        f.egg((14, 14, 2), (19, 31, 25)),
        f.egg((21, -6, -12), (12, 24, 11)),
    )

    def half(q):
        # Fade the folds out near the flat side, where a fold would leave a rim too thin to print.
        deep = 3.0 * p.folds / 100 * np.clip((q[:, 0] - 1.5) / 4, 0, 1)
        return shape(q) + deep * np.exp(-((folds(q) / 0.46) ** 2))

    small = f.egg((9, 31, -21), (15, 13, 10))
    small_ = lambda q: small(q) + 0.7 * np.sin(q[:, 2] * 2.1)
    stem = f.rod((0, 10, -14), (0, 17, -27), 7, 5)
    holes = [
        lambda q, y=y: np.maximum(np.hypot(q[:, 1] - y, q[:, 2] - 6) - 3.1 / k, q[:, 0] - 2.3 / k)
        for y in (-22, 24)
    ]
    # Turn the field so that the inner side of the brain lies on the print bed. It then comes out perfectly
    # flat.
    lying = lambda field: f.above(lambda q: field(np.column_stack([q[:, 2], q[:, 1], -q[:, 0]])))
    low, high = (-36, -50, 0), (42, 52, 40)
    lobe = f.cut(half, *holes) if p.magnets else half

    def side(name, tint):
        return [
            f.whole(f.skin(name, tint, lying(lobe), low, high, 0.9)).scaled(k),
            f.skin('Cerebellum', p.small, lying(f.blend(0, small_, stem)), low, high, 0.8).scaled(k),
        ]

    right, left = side('Right half', p.right), [b.mirrored() for b in side('Left half', p.left)]
    show = moved(turned(left, 'y', -90), -1.2) + moved(turned(right, 'y', 90), 1.2)
    return moved(right, -36 * k) + moved(left, 36 * k), moved(show, 0, 0, 33 * k)


@part(
    id='skull_study_model',
    name='Skull study model',
    cat='learning',
    sub='STEM models',
    blurb='A skull to draw, study or put on the bookshelf, with sockets, cheekbones and teeth. Stands on its own base.',
    note='Print with 0.15 mm layers and tree supports below the cheekbones.',
    settings=[
        number('high', 'Height', 90, 50, 150, 5, 'mm'),
        check('base', 'Base', True),
        color('bone', 'Skull', CREAM),
        color('stand', 'Base color', NIGHT),
    ],
    look={'tilt': 10, 'turn': 26},
)
def skull_study_model(p):
    k = p.high / 24.6
    lift = 1.6 if p.base else 0
    one = f.skin('Skull', p.bone, f.above(skull(10, (0, 0, -0.3))), (-12, -13, 0), (12, 16, 25), 0.3)
    out = [one.scaled(k).moved(0, 0, lift * k)]
    if p.base:
        line = [(0, 0), (11, 0), (11.4, 0.5), (11, 1.4), (10.4, 1.8), (0, 1.8)]
        out.append(lathe('Base', p.stand, line, 72).scaled(k))
    # A neck supports the skull. On its jaw alone, the skull would fall backwards.
    neck = lathe('Neck', p.stand if p.base else p.bone, [(0, 1), (5, 1), (3.6, 3), (3.6, 9), (0, 9)], 40)
    out.append(neck.moved(0, 3.4, 0 if p.base else -1).scaled(k))
    return out
