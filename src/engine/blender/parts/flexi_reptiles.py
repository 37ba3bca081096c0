"""Snakes, lizards and dinosaurs that wiggle."""

import numpy as np
from kit import field as f
from kit.cake import cake
from kit.colors import BROWN, CREAM, GREEN, INK, LILAC, MOSS, MUSTARD, RED, TEAL
from kit.critter import Critter, cheeks, cone, eyes, hit, merged, smile, soft
from kit.outline import curve, polygon
from kit.solid import ball, tube

from .flexi_common import NOTE, long
from .registry import part
from .settings import color, number, select

LOOK = {'tilt': 42, 'turn': 8}


def spiral(turns, inner, outer, start=-100, n=16):
    """Returns the spine of a coiled snake. The head is on the outside, in front."""
    t = np.linspace(0, 1, n)
    a = np.radians(start) + 2 * np.pi * turns * t
    r = outer + (inner - outer) * t
    return np.column_stack([r * np.cos(a), r * np.sin(a)])


def snake_head(coat, light, r=12.5, tongue=RED):
    skull = f.blend(
        3,
        f.egg((0, 0, r * 0.72), (r * 1.02, r * 1.05, r * 0.8)),
        f.egg((0, -r * 0.85, r * 0.55), (r * 0.74, r * 0.7, r * 0.54)),
    )
    out = [
        soft('Body', coat, skull),
        soft(
            'Belly',
            light,
            f.patch(skull, f.egg((0, -r * 1.3, r * 0.14), (r * 0.8, r * 0.7, r * 0.32))),
            step=0.7,
        ),
    ]
    out += (
        eyes(skull, r * 0.62, r * 1.02, r * 0.2)
        + smile(skull, r * 0.5, r * 0.4)
        + cheeks(skull, r * 0.74, r * 0.62, r * 0.13)
    )
    for s in (-1, 1):
        out.append(
            tube(
                'Tongue',
                tongue,
                [(0, -r * 1.3, 1.4), (0, -r * 1.9, 1.4), (s * 2.6, -r * 2.3, 1.4)],
                [1.3, 1.2, 0.9],
                10,
            )
        )
    return out


def even(a, first, last, step):
    """Returns positions for joints that are about `step` mm apart, as shares of the spine's length."""
    long_ = a.far[-1] if isinstance(a, Critter) else float(np.hypot(*np.diff(np.asarray(a), axis=0).T).sum())
    return np.linspace(first, last, max(2, int((last - first) * long_ / step) + 1))


@part(
    id='flexi_rattlesnake',
    moves=15,
    name='Flexi rattlesnake',
    cat='flexi',
    sub='Reptiles and bugs',
    blurb='Coiled up with diamonds on its back and a rattle at the end. It hangs over a monitor or winds around a wrist.',
    note=NOTE,
    settings=[
        long(115, 100, 180),
        color('body', 'Snake', '#c79a5b'),
        color('marks', 'Diamonds', BROWN),
        color('rattle', 'Rattle and chin', CREAM),
    ],
    look=LOOK,
)
def flexi_rattlesnake(p):
    path = spiral(1.45, 15, 47)
    a = Critter(
        path, (9.5, 9.5, 9.5, 9, 8.5, 7.5, 6.6), even(path, 0.07, 0.9, 17), p.long / 115, 'Body', p.body, 0.95
    )
    a.put(snake_head(p.body, p.rattle), 0, 20, -4)
    ends = [0, *a.cuts, 1]
    for u, v in zip(ends[1:-1], ends[2:]):
        x, y, d, r = a.at(u + (v - u) * 0.36)
        one = cake(
            [(polygon([(-4.6, 0), (0, 4.6), (4.6, 0), (0, -4.6)]), 0, 3, 'Diamonds', {'top': 0.5})],
            {'Diamonds': p.marks},
        )[0]
        a.out.append(one.turned('z', np.degrees(d)).moved(x, y, a.height(x, y) - 2.2))
    for i in range(4):
        # The rattle continues the curl of the snake. If it were straight, it would merge with the coil around
        # it.
        far = 3 + i * 4.2
        a.out.append(
            soft(
                'Rattle',
                p.rattle,
                f.egg(
                    a.spot(1, far, far * far / 40, 4.4 - i * 0.5),
                    (3.4, 6.4 - i * 0.9, 5.6 - i * 0.7),
                    f.turned(z=np.degrees(a.at(1)[2] + far / 20)),
                ),
            )
        )
    return a.bodies()


@part(
    id='flexi_cobra',
    moves=9,
    name='Flexi cobra',
    cat='flexi',
    sub='Reptiles and bugs',
    blurb='Rears up with its hood wide open, as if somebody played the flute. The coil behind it moves.',
    note=NOTE,
    settings=[
        long(105, 95, 170),
        color('body', 'Cobra', GREEN),
        color('belly', 'Belly', MUSTARD),
        color('marks', 'Hood markings', CREAM),
    ],
    look={'tilt': 26, 'turn': 6},
)
def flexi_cobra(p):
    path = np.vstack([[(0, -22), (10, -21)], spiral(0.7, 20, 42, -44, 13)])
    a = Critter(
        path, (10, 10, 10, 9.5, 8.5, 7, 5), even(path, 0.13, 0.92, 17), p.long / 105, 'Body', p.body, 0.95
    )
    neck = f.chain([(0, 4, 6), (0, 4, 22), (0, 1, 42)], [10.5, 7.5, 7])
    hood = f.egg((0, 3, 36), (21, 5.4, 22))
    skull = f.blend(3, f.egg((0, -3, 53), (11, 11, 9)), f.egg((0, -10, 51), (7.6, 7, 5.6)))
    whole = f.blend(3, neck, hood, skull)
    face = [soft('Body', p.body, whole)]
    face.append(
        soft('Belly', p.belly, f.patch(f.blend(3, neck, hood), f.egg((0, -6, 24), (7, 8, 25))), step=0.7)
    )
    for s in (-1, 1):
        face.append(
            soft(
                'Markings',
                p.marks,
                f.patch(f.blend(3, neck, hood), f.egg((s * 13.5, -3, 39), (3.6, 6, 5.4))),
                step=0.7,
            )
        )
    face += eyes(skull, 6.4, 56, 2.4) + smile(skull, 50.6, 4)
    for s in (-1, 1):
        face.append(
            tube('Tongue', RED, [(0, -15, 49.6), (0, -20, 49.4), (s * 2, -23, 49.2)], [1.1, 0.9, 0.7], 10)
        )
    a.out += [b.moved(0, -23) for b in face]
    a.dots([(u, 0, 1) for u in (a.cuts[i] + 0.035 for i in range(len(a.cuts)))], 2.6, p.marks)
    return a.bodies()


@part(
    id='flexi_rainbow_snake',
    moves=14,
    name='Flexi rainbow snake',
    cat='flexi',
    sub='Reptiles and bugs',
    blurb='Every link in another color of the rainbow. The first toy that many children want to keep wiggling.',
    note=NOTE + ' One color works just as well.',
    settings=[
        long(120, 105, 190),
        color('one', 'First color', RED),
        color('two', 'Second color', '#e8862e'),
        color('three', 'Third color', '#edc23a'),
        color('four', 'Fourth color', '#5ea650'),
        color('five', 'Fifth color', '#3f86c4'),
        color('six', 'Sixth color', LILAC),
    ],
    look=LOOK,
)
def flexi_rainbow_snake(p):
    path = (
        (-50, -38),
        (-48, -10),
        (-30, 10),
        (-8, 2),
        (0, -20),
        (14, -38),
        (34, -30),
        (40, -6),
        (30, 18),
        (6, 30),
        (-20, 36),
    )
    tints = [p.one, p.two, p.three, p.four, p.five, p.six]
    a = Critter(
        path,
        (10, 11, 11, 11, 10.5, 10, 9.5, 8, 5),
        even(path, 0.075, 0.91, 16.4),
        p.long / 120,
        'Body',
        p.one,
        0.95,
        bead=0.28,
        colors=tints,
    )
    a.put(snake_head(p.one, CREAM, 14), 0, 6, -5)
    return merged(
        [
            b.named(
                {c: f'Color {i + 1}' for i, c in enumerate(tints)}.get(b.color)
                if b.name == 'Body'
                else b.name
            )
            for b in a.bodies()
        ]
    )


def lizard_head(coat, light, r=12.5, wide=1.0, more=(), eye=0.24):
    """A flat head with big round eyes that are far apart."""
    skull = f.blend(
        3,
        f.egg((0, 0, r * 0.7), (r * 1.02 * wide, r * 0.95, r * 0.76)),
        f.egg((0, -r * 0.75, r * 0.52), (r * 0.74 * wide, r * 0.72, r * 0.52)),
        *more,
    )
    out = [soft('Body', coat, skull)]
    for s in (-1, 1):
        at = np.array([s * r * 0.72 * wide, -r * 0.28, r * 1.14])
        out += [
            ball('Eyelids', light, at, r * (eye + 0.08)),
            ball('Eyes', INK, at + (s * r * 0.08, -r * 0.14, r * 0.06), r * eye),
            ball('Glint', '#ffffff', at + np.array((s * 0.42, -1.38, 0.83)) * r * eye, r * 0.07, 10),
        ]
    return out + smile(skull, r * 0.46, r * 0.44) + cheeks(skull, r * 0.72 * wide, r * 0.52, r * 0.13)


def lizard(
    k,
    coat,
    face,
    spine=((-34, -14), (-14, 2), (10, 8), (36, 4), (58, -10), (60, -34), (40, -46)),
    radii=(9, 10.5, 12.5, 12.5, 10.5, 9, 7.5, 6, 4, 2),
    cuts=(0.17, 0.34, 0.5, 0.62, 0.73, 0.83),
    legs=4.6,
    toes=None,
    colors=None,
):
    a = Critter(spine, radii, cuts, k, 'Body', coat, 0.85, colors=colors)
    a.put(face, 0, 40, -5)
    for i, share, way in ((1, 0.26, -1), (3, 0.56, 1)):
        _, _, _, r = a.at(share)
        a.limb(
            i,
            share,
            [(0, r - 4, 4.4), (way * 1, r + 7, 4.2), (way * 6, r + 13, 3.2)],
            [legs * 1.1, legs * 0.85, legs * 0.75],
        )
        for s in (-1, 1):
            for t in (-50, -10, 30, 70):
                q = np.radians(t + (10 if way > 0 else 0))
                tip = (way * (6 + 8 * np.cos(q)), s * (r + 13 + 8 * np.sin(q)))
                a.add(i, f.rod(a.spot(share, way * 6, s * (r + 13), 2), a.spot(share, *tip, 1.8), 1.8))
                if toes:
                    a.out.append(ball('Toes', toes, a.spot(share, *tip, 1.8), (2.6, 2.6, 1.8), 14))
    return a


@part(
    id='flexi_gecko',
    moves=7,
    name='Flexi gecko',
    cat='flexi',
    sub='Reptiles and bugs',
    blurb='A gecko that wiggles from neck to tail, straight off the printer, with round toes that seem to stick to the wall.',
    note=NOTE,
    settings=[
        long(130, 115, 220),
        select('pattern', 'Back', 'spots', {'spots': 'Spots', 'bands': 'Rings', 'plain': 'Plain'}),
        color('body', 'Body', MOSS),
        color('marks', 'Markings and toes', MUSTARD),
    ],
    look=LOOK,
)
def flexi_gecko(p):
    rings = [p.body, p.body, p.marks, p.body, p.marks, p.body, p.marks]
    a = lizard(
        p.long / 130,
        p.body,
        lizard_head(p.body, p.marks, 13.5),
        toes=p.marks,
        colors=rings if p.pattern == 'bands' else None,
    )
    if p.pattern == 'spots':
        a.dots(
            [
                (u, s, g)
                for u, s, g in (
                    (0.22, 0.4, 1),
                    (0.25, -0.3, 0.8),
                    (0.29, 0.1, 1.1),
                    (0.39, -0.4, 1),
                    (0.42, 0.3, 1.2),
                    (0.55, 0.1, 1),
                    (0.58, -0.4, 0.8),
                    (0.66, 0.3, 0.9),
                    (0.69, -0.3, 0.7),
                    (0.78, 0, 0.9),
                    (0.88, 0, 0.7),
                )
            ],
            2.5,
            p.marks,
        )
    return a.bodies()


@part(
    id='flexi_salamander', moves=7, name='Flexi salamander', cat='flexi', sub='Reptiles and bugs',
    blurb='Shiny black with bold yellow patches, just like the ones that come out after the rain.',
    note=NOTE,
    settings=[long(130, 115, 220), color('body', 'Body', '#2e2e38'), color('marks', 'Patches', '#edc23a')],
    look=LOOK,
)  # fmt: skip
def flexi_salamander(p):
    a = lizard(p.long / 130, p.body, lizard_head(p.body, p.marks, 13.5, 1.06, eye=0.19), legs=4.8)
    a.dots(
        [
            (0.24, 0.45, 1.2),
            (0.27, -0.45, 1),
            (0.4, 0.45, 1),
            (0.43, -0.4, 1.3),
            (0.55, 0.5, 1),
            (0.57, -0.5, 1),
            (0.67, 0.35, 0.9),
            (0.69, -0.4, 0.8),
            (0.78, 0, 1),
            (0.89, 0, 0.8),
        ],
        4,
        p.marks,
        'Markings',
        0.7,
    )
    return a.bodies()


@part(
    id='flexi_iguana',
    moves=7,
    name='Flexi iguana',
    cat='flexi',
    sub='Reptiles and bugs',
    blurb='A proud crest from head to tail and a striped tail longer than the rest. Basks on any sunny windowsill.',
    note=NOTE,
    settings=[
        long(135, 120, 220),
        number('crest', 'Crest', 8, 4, 11, 0.5, 'mm'),
        color('body', 'Body', '#5d9a4a'),
        color('spines', 'Crest', MUSTARD),
        color('rings', 'Tail rings', GREEN),
    ],
    look=LOOK,
)
def flexi_iguana(p):
    face = lizard_head(p.body, p.spines, 13, eye=0.17)
    face += [
        cone('Crest', p.spines, (0, y, z), (0, 0.5, 1), 2.2, 6.5) for y, z in ((-3, 13), (3, 13), (8, 11))
    ]
    a = lizard(p.long / 135, p.body, face, colors=[p.body, p.body, p.body, p.body, p.rings, p.body, p.rings])
    a.ridge(
        (0.13, 0.21, 0.26, 0.31, 0.38, 0.42, 0.46, 0.54, 0.58, 0.65, 0.69, 0.77, 0.88),
        p.crest,
        p.spines,
        'Crest',
        thick=0.34,
    )
    return a.bodies()


@part(
    id='flexi_chameleon',
    moves=7,
    name='Flexi chameleon',
    cat='flexi',
    sub='Reptiles and bugs',
    blurb='Turret eyes, a high crest and a tail rolled into a snail. Print it in a color that changes with the light.',
    note=NOTE,
    settings=[
        long(125, 110, 200),
        color('body', 'Body', '#58a65c'),
        color('bands', 'Bands', TEAL),
        color('crest', 'Crest and eyes', MUSTARD),
    ],
    look=LOOK,
)
def flexi_chameleon(p):
    r = 13.5
    crest = f.rod((0, -2, r * 0.9), (0, 8, r * 1.9), r * 0.55, r * 0.14)
    skull = f.blend(
        3,
        f.egg((0, 0, r * 0.8), (r * 0.92, r * 0.98, r * 0.86)),
        f.egg((0, -r * 0.8, r * 0.5), (r * 0.6, r * 0.66, r * 0.46)),
        crest,
    )
    face = [soft('Body', p.body, skull)] + smile(skull, r * 0.42, r * 0.36)
    for s in (-1, 1):
        at = np.array([s * r * 0.78, -r * 0.35, r * 1.05])
        way = np.array([s * 0.8, -0.6, 0.2])
        face += [
            ball('Crest', p.crest, at, r * 0.36),
            ball('Eyes', INK, at + way * r * 0.25, r * 0.2),
            ball('Glint', '#ffffff', at + way * r * 0.4 + (0, 0, 1), r * 0.07, 10),
        ]
    t = np.linspace(0, 1, 13)
    curl = np.column_stack(
        [
            (22 - 15.5 * t) * np.cos(np.radians(90 - 395 * t)),
            (22 - 15.5 * t) * np.sin(np.radians(90 - 395 * t)),
        ]
    ) + (58, -16)
    path = np.vstack([[(-42, -14), (-22, 0), (2, 6), (28, 8)], curl])
    a = Critter(
        path,
        (9, 11, 13, 12, 9.5, 8, 7, 6, 5, 4.4, 4),
        (0.13, 0.25, 0.37, 0.47, 0.57, 0.67),
        p.long / 125,
        'Body',
        p.body,
        1.0,
        colors=[p.body, p.body, p.bands, p.body, p.bands, p.body, p.bands],
    )
    a.put(face, 0, 44, -5)
    for i, share in ((1, 0.185), (3, 0.425)):
        a.limb(i, share, [(0, 7, 5), (0, 14, 4), (-2, 18, 3)], [4.4, 3.6, 4])
    a.ridge((0.1, 0.17, 0.21, 0.29, 0.33, 0.41, 0.44, 0.51, 0.61), 5, p.crest, 'Crest')
    return a.bodies()


@part(
    id='flexi_dino_skeleton',
    moves=7,
    name='Flexi dino skeleton',
    cat='flexi',
    sub='Reptiles and bugs',
    blurb='Skull, ribs and a rattling tail: a fossil that moves. Glow-in-the-dark filament makes it the star of the night.',
    note=NOTE,
    settings=[long(140, 125, 220), color('bone', 'Bones', CREAM), color('dark', 'Eye holes', '#4a3427')],
    look={'tilt': 56, 'turn': 4},
)
def flexi_dino_skeleton(p):
    # The skeleton lies on its side as in a museum, with long jaws, ribs and big hind legs.
    spine = ((-44, 30), (-34, 18), (-18, 10), (4, 8), (28, 11), (54, 18), (82, 17))
    a = Critter(
        spine,
        (7, 7, 7.4, 7.4, 3.6, 3.4, 7.4, 7, 6.6, 5.8, 4, 2),
        (0.14, 0.25, 0.58, 0.68, 0.78, 0.88),
        p.long / 156,
        'Bones',
        p.bone,
        0.86,
        bead=0.3,
    )
    skull = f.blend(
        2,
        f.egg((-50, 36, 5), (12, 10, 8)),
        f.rod((-54, 36, 3.6), (-74, 31, 3), 7, 5),
        f.rod((-50, 28, 2.4), (-69, 17, 2.2), 3.6, 2.8),
    )
    pits = [
        f.egg((-51, 38, 12.4), (3.9, 3.6, 4)),
        f.egg((-61, 35.5, 9.8), (3, 2.2, 3)),
        f.egg((-73, 33, 7.6), (1.4, 1.1, 2)),
    ]
    a.add(0, skull)
    a.out += [soft('Holes', p.dark, f.patch(skull, pit), step=0.7) for pit in pits]
    for t in np.linspace(0.08, 0.97, 7):
        a.out.append(
            cone('Teeth', '#ffffff', (-55 - 20 * t, 30.4 - 3.4 * t, 1.6), (-0.12, -1, 0), 1.5, 5, 0.6)
        )
    for t in (0.4, 0.68, 0.95):
        a.out.append(
            cone('Teeth', '#ffffff', (-51 - 18 * t, 30.6 - 10.4 * t, 1.5), (-0.3, 1, 0), 1.4, 4, 0.6)
        )

    def bone(i, *points, r=2.3):
        """A bone that is thin in the middle and has knobs where it meets the next one. All bones lie on the
        print bed."""
        a.add(i, f.chain([(*q, r * 0.8) for q in points], [r] * len(points), 0))
        a.add(i, *[f.egg((*q, r * 1.1), (r * 1.55, r * 1.55, r * 1.35)) for q in points[1:-1]])

    # The chest is one piece, because joints would cut off its ribs.
    for x, deep in ((-17, 21), (-9.5, 27), (-2, 26), (5, 19)):
        a.add(
            2,
            f.chain([(x, 8, 1.7), (x + 3, 8 - deep * 0.55, 1.5), (x - 1.5, 8 - deep, 1.4)], [2.2, 2, 1.8], 0),
        )
        a.add(2, f.egg((x, 9, 3), (3.2, 6, 6)), f.rod((x, 12, 1.9), (x + 2.5, 19, 1.3), 2.4, 1.7))
    for x, way in ((10, -2), (17, 8)):
        hip = np.array([x, 7])
        knee = hip + (way - 2, -19)
        heel = knee + (11, -13)
        foot = heel + (-6, -11)
        bone(2, hip, knee, heel, foot, foot + (-9, -1), r=2.5)
        a.add(2, f.rod((*foot, 1.6), (*(foot + (-7, 5)), 1.1), 2, 1.5))
    bone(2, (-19, 2), (-27, -5), (-34, -1), r=1.9)
    for i, deep in ((3, 9), (4, 7.5), (5, 6)):
        share = sum(a.ends(i)) / 2 - 0.028
        x, y, _ = a.spot(share)
        z = a.at(share)[3]
        for s in (-1, 1):
            a.add(i, f.rod((x, y + s * z * 0.6, 1.7), (x + 3, y + s * (z + deep * 0.7), 1.1), 2.2, 1.5))
    return a.bodies()


@part(
    id='flexi_raptor',
    moves=6,
    name='Flexi raptor',
    cat='flexi',
    sub='Reptiles and bugs',
    blurb='Quick, clever and slightly cheeky, with a feather crest and the famous big claws.',
    note=NOTE,
    settings=[
        long(135, 120, 220),
        color('body', 'Body', TEAL),
        color('stripes', 'Stripes and crest', '#e07a2d'),
        color('claws', 'Claws and teeth', CREAM),
    ],
    look={'tilt': 56, 'turn': 4},
)
def flexi_raptor(p):
    # The raptor lies on its side and runs to the left. From above, it wouldn't be recognizable.
    spine = ((-40, 27), (-31, 15), (-14, 5), (8, 3), (30, 9), (54, 17), (78, 18))
    a = Critter(
        spine,
        (7.5, 8, 10.5, 13.5, 13.5, 11.5, 9, 7.8, 6.8, 5.6, 4.2, 2),
        (0.17, 0.5, 0.61, 0.715, 0.82),
        p.long / 143,
        'Body',
        p.body,
        0.92,
        colors=[p.body, p.body, p.body, p.stripes, p.body, p.stripes],
        bead=0.12,
    )
    skull = f.blend(
        3,
        f.egg((-45, 31, 5), (11, 8.6, 7.6)),
        f.rod((-49, 31, 4), (-66, 27.5, 3), 6.4, 4.2),
        f.rod((-45, 25, 2.6), (-60, 15.5, 2.4), 4, 2.6),
    )
    a.add(0, skull)
    leg = lambda *points: f.chain(points, [9.5, 6.2, 3.7, 3.3, 2.9], 0)
    a.add(
        1,
        leg((2, -2, 6), (-10, -17, 5), (3, -28, 3.4), (-6, -38, 3), (-15, -38, 2.4)),
        leg((10, -3, 6), (14, -19, 5), (29, -26, 3.4), (25, -37, 3), (16, -39, 2.4)),
        f.chain([(-16, -3, 5), (-25, -10, 4), (-33, -6, 3)], [4, 3, 2.6], 0),
    )
    claw = lambda x, y, way, r, far: cone('Claws', p.claws, (x, y, r + 0.05), (*way, 0), r, far, 0.6)
    for x, y in ((-6, -38), (25, -37)):
        # The big claw rises from the foot.
        a.out.append(
            tube(
                'Claws',
                p.claws,
                curve([(x - 3, y, 2.6), (x - 8, y + 6, 3.2), (x - 14, y + 6, 3)], 8),
                [2.6, 2, 0.6],
                14,
            )
        )
        a.out += [claw(x - 9, y - d, (-1, -0.25 * d), 2, 7) for d in (0, 2.4)]
    a.out += [claw(-33, -6 + d, (-1, 0.35 * d), 1.5, 6) for d in (-1.6, 1.4)]
    for t in np.linspace(0.1, 0.95, 5):
        a.out.append(claw(-51 - 15 * t, 26.2 - 1.8 * t, (-0.1, -1), 1.5, 4.2))
    for t in (0.35, 0.65, 0.95):
        a.out.append(claw(-46 - 13 * t, 27 - 8.5 * t, (-0.3, 1), 1.3, 3.2))
    top = lambda x, y: hit(skull, (x, y, 60), (0, 0, -1))
    a.out += [
        ball('Claws', p.claws, top(-47, 33) - (0, 0, 0.7), (3.7, 3.5, 1.8), 24),
        ball('Eyes', INK, top(-48, 32.8) + (0, 0, 0.2), (2.1, 2.5, 1.5), 20),
        ball('Glint', '#ffffff', top(-48.8, 33.8) + (0, 0, 1.4), 0.75, 12),
        ball('Eyes', INK, top(-66, 29.5), (1.1, 0.8, 0.7), 12),
    ]
    for x, y, u, v, far in ((-44, 37, 0.3, 1, 13), (-39, 35, 0.75, 0.8, 15), (-35.5, 31, 1, 0.4, 12)):
        a.out.append(cone('Stripes', p.stripes, (x, y, 3.3), (u, v, 0.05), 3.2, far, 0.9))
    a.dots(
        [(u, s, k) for u, k in ((0.27, 0.9), (0.34, 1.1), (0.41, 1)) for s in (-0.5, -0.1)],
        2.7,
        p.stripes,
        'Stripes',
    )
    return a.bodies()


@part(
    id='flexi_long_neck_dino',
    moves=7,
    name='Flexi long-neck dino',
    cat='flexi',
    sub='Reptiles and bugs',
    blurb='A gentle giant with a neck and a tail that both swing. It peeks over the edge of any shelf.',
    note=NOTE,
    settings=[
        long(150, 130, 220),
        color('body', 'Dinosaur', LILAC),
        color('spots', 'Spots', MUSTARD),
        color('nails', 'Toenails', CREAM),
    ],
    look={'tilt': 56, 'turn': 4},
)
def flexi_long_neck_dino(p):
    # The dinosaur lies on its side, like the raptor, so that its neck, its round belly and all four legs are
    # visible.
    spine = ((-58, 52), (-50, 38), (-40, 22), (-22, 8), (2, 4), (26, 6), (48, 14), (70, 16), (90, 8))
    a = Critter(
        spine,
        (7.6, 7.6, 8, 9, 12.5, 18, 20, 18, 12, 9, 7.6, 6, 4, 2),
        (0.105, 0.2, 0.61, 0.7, 0.785, 0.87),
        p.long / 165,
        'Body',
        p.body,
        0.8,
        bead=0.12,
    )
    skull = f.blend(3, f.egg((-61, 57, 5.4), (10, 8.6, 8)), f.egg((-70, 53.5, 4), (8, 6.2, 5.6)))
    a.add(0, skull)
    feet = ((-27, -25), (-14.5, -28), (7, -28), (19.5, -25))
    for (x, y), hip in zip(feet, (-20, -13, 5, 12)):
        a.add(2, f.chain([(hip, 0, 6), (x, y * 0.55, 5), (x, y, 4)], [9, 6.4, 6], 0))
        a.out += [ball('Nails', p.nails, (x + d, y - 5.4, 2), (1.9, 1.9, 1.95), 14) for d in (-4, 0, 4)]
    top = lambda x, y: hit(skull, (x, y, 60), (0, 0, -1))
    a.out += [
        ball('Eyes', INK, top(-62, 58.5), (2.5, 2.9, 1.5), 20),
        ball('Glint', '#ffffff', top(-62.8, 59.6) + (0, 0, 1.3), 0.85, 12),
        ball('Eyes', INK, top(-75, 55.5), (0.9, 0.8, 0.7), 12),
        ball('Cheeks', '#f0a6b4', top(-62, 52.6) - (0, 0, 0.3), (2.4, 1.9, 0.9), 16),
        tube('Eyes', INK, [top(x, y) for x, y in ((-74, 51.2), (-71, 50), (-67.6, 50.4))], 0.55, 10),
    ]
    a.dots(
        [
            (0.155, -0.2, 0.7),
            (0.27, -0.4, 1),
            (0.32, 0.1, 1.3),
            (0.38, -0.4, 1.2),
            (0.44, 0.1, 1.4),
            (0.5, -0.4, 1),
            (0.655, -0.1, 0.8),
            (0.742, -0.1, 0.7),
            (0.828, 0, 0.6),
        ],
        3.4,
        p.spots,
    )
    return a.bodies()
