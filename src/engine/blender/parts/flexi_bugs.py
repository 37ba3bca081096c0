"""Beetles, spiders and other animals with many legs."""

import numpy as np
from kit import field as f
from kit.colors import CREAM, GREEN, INK, MOSS, MUSTARD, RED
from kit.critter import Critter, cheeks, cone, eyes, gather, head, merged, smile, soft
from kit.solid import ball, tube

from .flexi_common import NOTE, long
from .registry import part
from .settings import color, number, select


def face_on(skull, z, x=5.0, r=2.8, grin=3.0):
    """Eyes, a smile and cheeks on a head. `skull`: shape of the head, as a field (see kit/field.py); `z`:
    height of the eyes."""
    return (
        eyes(skull, x, z, r)
        + smile(skull, z - r * 1.7, grin)
        + cheeks(skull, x * 1.55, z - r * 1.3, r * 0.65)
    )


def pincer(at, way, size):
    """A claw that lies on the print bed: a thick palm and two fingers that nearly close."""
    at, way = np.asarray(at, float), np.asarray(way, float) / np.hypot(*way)
    side = np.array([-way[1], way[0]])
    spot = lambda u, v, z: np.array([*(at + way * u * size + side * v * size), z])
    turn = f.turned(z=np.degrees(np.arctan2(way[1], way[0])))
    palm = f.egg(spot(0.1, 0, size * 0.36), (size * 0.72, size * 0.58, size * 0.5), turn)
    thick = f.chain(
        [spot(0.3, 0.3, size * 0.3), spot(0.95, 0.5, size * 0.24), spot(1.5, 0.16, size * 0.1)],
        [size * 0.36, size * 0.3, size * 0.14],
    )
    thin = f.chain(
        [spot(0.3, -0.3, size * 0.26), spot(0.9, -0.48, size * 0.17), spot(1.36, -0.2, size * 0.09)],
        [size * 0.3, size * 0.22, size * 0.12],
    )
    return f.blend(2, palm, thick, thin)


def arm(k, color, path, claw=9.0, name='Body', radii=(7, 7, 7, 7), cut=0.5):
    """A limb with one joint and a claw at its end."""
    a = Critter(path, radii, (cut,), k, name, color, 0.9)
    x, y, d, _ = a.at(1)
    a.add(1, pincer((x, y), (np.cos(d), np.sin(d)), claw))
    return a.bodies()


def stalks(out, x, y, z, high, color, eye=3.4, lean=0.25):
    for s in (-1, 1):
        top = np.array([s * (x + high * lean), y - high * 0.2, z + high])
        out.append(tube('Body', color, [(s * x, y, z - 2), top], [2.2, 1.9], 14))
        out += [
            ball('Eyes', INK, top, eye),
            ball('Glint', '#ffffff', top + (eye * 0.3, -eye * 0.74, eye * 0.5), eye * 0.28, 10),
        ]


@part(
    id='flexi_crab', moves=9, name='Flexi crab', cat='flexi', sub='Reptiles and bugs',
    blurb='A cheerful crab that waves with both claws. They swing at the elbow, and so do its legs.',
    note=NOTE,
    settings=[long(120, 105, 190, 'Width'), color('body', 'Crab', RED), color('belly', 'Spots', '#f0a58e')],
    look={'tilt': 40, 'turn': 0},
)  # fmt: skip
def flexi_crab(p):
    k = p.long / 120
    shell = f.blend(2, f.egg((0, 0, 6), (30, 21, 15)), f.egg((0, 0, 3), (31, 22, 6)))
    body = [soft('Body', p.body, shell)] + face_on(shell, 11, 6, 2.2, 4)[4:]
    stalks(body, 7, -9, 17, 8, p.body, 4)
    for x, y, r in ((-13, 4, 4), (12, 7, 5), (-3, 11, 3.4), (2, 0, 2.6)):
        z = 6 + 15 * np.sqrt(1 - (x / 30) ** 2 - (y / 21) ** 2)
        body.append(ball('Spots', p.belly, (x, y, z - 0.4), (r, r, 1.4), 20))
    out = [b.scaled(k) for b in body]
    for s in (-1, 1):
        out += arm(k, p.body, [(s * 17, -11), (s * 38, -20), (s * 44, -31), (s * 36, -40)], 11)
        for a, far in ((6, 1), (32, 1), (59, 0.94)):
            t = np.radians(a)
            way = np.array([s * np.cos(t), np.sin(t)])
            side = np.array([0, -1.0])
            start = way * (22, 15)
            leg = Critter(
                [
                    start,
                    start + way * 16,
                    start + way * 27 * far + side * 2,
                    start + way * 36 * far + side * 7,
                ],
                (6.4, 6.4, 6, 4.6, 2),
                (0.45,),
                k,
                'Body',
                p.body,
                0.95,
                bead=0.1,
            )
            out += leg.bodies(0.9)
    return merged(out)


@part(
    id='flexi_lobster',
    moves=8,
    name='Flexi lobster',
    cat='flexi',
    sub='Reptiles and bugs',
    blurb='Two mighty claws, long feelers and a tail of rings that really curls up.',
    note=NOTE,
    settings=[
        long(150, 130, 220),
        color('body', 'Lobster', '#c8402e'),
        color('dark', 'Tail fan and claws', '#8f2a24'),
    ],
    look={'tilt': 46, 'turn': 22},
)
def flexi_lobster(p):
    k = p.long / 150
    a = Critter(
        ((0, -34), (0, -10), (0, 20), (3, 50), (12, 74)),
        (12, 16, 15.5, 14, 12.5, 11, 9, 8),
        (0.37, 0.51, 0.64, 0.77, 0.895),
        k,
        'Body',
        p.body,
        0.85,
        bead=0.3,
    )
    skull = f.egg((0, -32, 9), (14, 14, 10.5))
    a.add(0, skull)
    a.out += smile(f.egg((0, -32, 9), (14, 14, 10.5)), 8.4, 3.6)
    stalks(a.out, 6, -38, 16, 5, p.body, 3.4)
    for s in (-1, 1):
        a.out.append(
            soft(
                'Feelers',
                p.dark,
                f.chain([(s * 4, -40, 2.4), (s * 6, -58, 1.2), (s * 9, -74, 1)], [2.2, 1.7, 1.5]),
                (0, -50, 0),
                step=0.6,
            )
        )
        for u in (0.12, 0.2, 0.28):
            a.limb(0, u, [(0, 12, 2.4), (0, 24, 2), (5, 29, 1.5)], [3, 2.6, 2])
    x, y, d, _ = a.at(1)
    for t, far in ((-54, 0.9), (-26, 1), (0, 1.08), (26, 1), (54, 0.9)):
        q = d + np.radians(t)
        a.out.append(
            soft(
                'Fan',
                p.dark,
                f.egg(
                    (x + 12 * far * np.cos(q), y + 12 * far * np.sin(q), 1.6),
                    (10, 5.4, 3.4),
                    f.turned(z=np.degrees(q)),
                ),
            )
        )
    out = a.bodies()
    for s in (-1, 1):
        out += arm(
            k, p.dark, [(s * 9, -22), (s * 31, -27), (s * 36, -42), (s * 30, -58)], 13, 'Fan', cut=0.52
        )
    return merged(out)


@part(
    id='flexi_scorpion',
    moves=9,
    name='Flexi scorpion',
    cat='flexi',
    sub='Reptiles and bugs',
    blurb='Claws in front, sting behind, and a tail that curls whichever way you like. Glows nicely in UV filament.',
    note=NOTE,
    settings=[
        long(140, 125, 210),
        color('body', 'Scorpion', '#3a3442'),
        color('sting', 'Claws and sting', MUSTARD),
    ],
    look={'tilt': 46, 'turn': 16},
)
def flexi_scorpion(p):
    k = p.long / 140
    path = ((0, -34), (0, -12), (0, 14), (6, 38), (24, 54), (46, 48), (54, 26))
    a = Critter(
        path,
        (12, 15, 15.5, 12, 9, 8.5, 8.2, 8, 7.6),
        (0.25, 0.38, 0.51, 0.62, 0.73, 0.84),
        k,
        'Body',
        p.body,
        0.85,
        bead=0.3,
    )
    skull = f.egg((0, -31, 8), (14, 13, 10))
    a.add(0, skull)
    a.out += face_on(skull, 12, 5, 2.8)
    for i, shares in ((0, (0.1, 0.175)), (1, (0.29, 0.34))):
        for u in shares:
            a.limb(i, u, [(0, 12, 4), (-1, 23, 2.2), (4, 33, 1.4)], [3.2, 2.8, 1.8])
    x, y, d, _ = a.at(1)
    way = np.array([np.cos(d), np.sin(d)])
    bulb = f.egg((x + way[0] * 4, y + way[1] * 4, 6), (9, 8, 8), f.turned(z=np.degrees(d)))
    tip = f.rod((*(np.array([x, y]) + way * 8), 10), (*(np.array([x, y]) + way * 16), 19), 4, 1)
    a.out.append(soft('Sting', p.sting, f.blend(2, bulb, tip)))
    out = a.bodies()
    for s in (-1, 1):
        out += arm(
            k, p.sting, [(s * 8, -30), (s * 27, -36), (s * 32, -50), (s * 25, -64)], 10.5, 'Sting', cut=0.5
        )
    return merged(out)


@part(
    id='flexi_spider',
    moves=9,
    name='Flexi spider',
    cat='flexi',
    sub='Reptiles and bugs',
    blurb='Eight striped legs, each with a knee that bends. Too cute to scream at, but you may hide it under a napkin.',
    note=NOTE,
    settings=[
        long(125, 115, 200, 'Width'),
        color('body', 'Spider', '#4a3a5c'),
        color('stripes', 'Stripes', '#e07a2d'),
    ],
    look={'tilt': 46, 'turn': 0},
)
def flexi_spider(p):
    k = p.long / 125
    skull = f.egg((0, -10, 12), (16, 14, 13))
    back = f.egg((0, 17, 10), (19, 20, 17))
    body = [soft('Body', p.body, f.blend(2, skull, back, f.egg((0, 0, 2), (17, 17, 6))))] + face_on(
        skull, 15, 5.4, 3.4
    )
    for s in (-1, 1):
        body += [
            ball('Eyes', INK, (s * 9.6, -17.2, 20), 1.7, 14),
            cone('Fangs', CREAM, (s * 2.6, -22.4, 8), (0, -0.4, -1), 1.1, 3.4),
        ]
    for i in range(3):
        path = [
            (x, 17 + 20 * u, 10 + 17 * np.sqrt(max(0, 1 - (x / 19) ** 2 - u * u)))
            for x, u in zip(np.linspace(-10 + i * 1.6, 10 - i * 1.6, 9), np.full(9, -0.3 + 0.35 * i))
        ]
        body.append(tube('Stripes', p.stripes, path, 1.8, 12))
    out = [b.scaled(k) for b in body]
    for s in (-1, 1):
        for a, far, bend in ((-44, 1, -0.5), (-14, 0.94, -0.2), (16, 0.94, 0.2), (46, 1.06, 0.5)):
            t = np.radians(a)
            way = np.array([s * np.cos(t), np.sin(t)])
            start = np.array([0, -1.0]) + way * 10
            turn = np.array([s * np.cos(t + bend), np.sin(t + bend)])
            leg = Critter(
                [start, start + way * 20, start + way * 30, start + way * 30 + turn * 22 * far],
                (6.6, 6.6, 6.6, 6, 3),
                (0.47,),
                k,
                'Body',
                p.body,
                0.95,
                bead=0.1,
            )
            leg.dots([(0.66, 0, 1), (0.82, 0, 0.8)], 2.4, p.stripes, 'Stripes', 0.8)
            out += leg.bodies(0.9)
    return merged(out)


def beetle(k, coat, shell, marks, kind='horn', feet=True):
    """A beetle in three pieces: head, thorax and back. The back carries the wing cases."""
    a = Critter(((-30, -4), (-10, 2), (34, 2)), (10, 12, 14, 15.5, 13, 6), (0.25, 0.49), k, 'Body', coat, 0.8)
    r = 12.5
    face = head(coat, r, None, 1.05, None, None, eye=0.19)
    if kind == 'horn':
        face.append(
            soft(
                'Shell',
                shell,
                f.chain([(0, -6, r * 1.5), (0, -11, r * 2.1), (0, -12, r * 2.6)], [3.6, 2.8, 1.6]),
            )
        )
    else:
        for s in (-1, 1):
            face += [
                tube(
                    'Body',
                    coat,
                    [(s * 4, -2, r * 1.6), (s * 7, -5, r * 2.1), (s * 10, -7, r * 2.25)],
                    [1.4, 1.2],
                    12,
                ),
                ball('Marks', marks, (s * 10.4, -7, r * 2.3), 2.4, 16),
            ]
    a.put(face, 0, 52, -4)
    for s in (-1, 1):
        q = a.spot(0.74, 0, s * 0.6)
        case = f.egg((q[0], q[1], 5), (21, 18, 17))
        half = f.cut(
            case,
            lambda p, s=s, y=q[1]: (y + s * 0.35 - p[:, 1]) * -s,
            lambda p: p[:, 2] - 5,
            lambda p, x=q[0] - 13.5: p[:, 0] - x,
            soft=2,
        )
        a.out.append(soft('Shell', shell, half))
        for u, v, d in ((-5, 8, 3.4), (5, 10, 2.8), (1, 4, 2.2), (11, 5, 2.4)) if marks else ():
            z = 5 + 17 * np.sqrt(1 - (u / 21) ** 2 - (v / 18) ** 2)
            a.out.append(ball('Marks', marks, (q[0] + u, q[1] + s * v, z - 0.3), (d, d, 1.5), 18))
    if feet:
        a.limb(1, 0.295, [(0, 9, 4), (0, 18, 3.8), (-2, 24, 2.6)], [4, 3.6, 2.8])
        a.limb(2, 0.62, [(0, 14, 4), (1, 24, 3.4), (3, 27, 2.2)], [3.6, 3, 2.4])
        a.limb(2, 0.82, [(0, 12, 4), (5, 22, 3.4), (10, 25, 2.2)], [3.6, 3, 2.4])
    return a


@part(
    id='flexi_beetle',
    moves=3,
    name='Flexi beetle',
    cat='flexi',
    sub='Reptiles and bugs',
    blurb='A rhinoceros beetle with a fine horn and shiny wing cases. Head and breast move on their own.',
    note=NOTE,
    settings=[
        long(95, 85, 160),
        select('kind', 'Kind', 'horn', {'horn': 'With a horn', 'feelers': 'With feelers'}),
        color('body', 'Body', '#3a3442'),
        color('shell', 'Wing cases', GREEN),
        color('marks', 'Spots', MUSTARD),
    ],
    look={'tilt': 38, 'turn': 14},
)
def flexi_beetle(p):
    return beetle(p.long / 95, p.body, p.shell, p.marks, p.kind).bodies()


def wing_pair(a, share, color):
    """Two round wings that stand on the back and lean outwards."""
    _, _, d, r = a.at(share)
    for s in (-1, 1):
        q = a.spot(share, 0, s * r * 0.4)
        way = np.array([-np.sin(d) * s * 0.55, np.cos(d) * s * 0.55, 0.84])
        egg = f.egg(
            (*q[:2], 0) + way * 9 + (0, 0, a.height(*q[:2]) - 1.5),
            (6, 2, 10),
            f.turned(x=-s * 33, z=np.degrees(d)),
        )
        a.out.append(soft('Wings', color, egg, step=0.7))


def bee(k, yellow, dark, wing):
    face = head(yellow, 13, None, 1.04, None, None, eye=0.19)
    for s in (-1, 1):
        face += [
            tube('Dark', dark, [(s * 4, -2, 21), (s * 6, -5, 28), (s * 8, -8, 30)], [1.5, 1.2], 12),
            ball('Dark', dark, (s * 8, -8, 30), 2.4, 16),
        ]
    a = Critter(
        ((-14, -2), (6, 2), (30, 2), (48, 0)),
        (10, 12.5, 13, 11, 4),
        (0.27, 0.5, 0.73),
        k,
        'Body',
        yellow,
        1.0,
        colors=[yellow, dark, yellow, dark],
    )
    a.put(face, 0, 60, -5, 1)
    wing_pair(a, 0.37, wing)
    return a.bodies()


def caterpillar(k, one, two, feet):
    face = head(one, 13, None, 1.04, None, None, eye=0.19)
    for s in (-1, 1):
        face += [
            tube('Feet', feet, [(s * 4, -2, 21), (s * 6, -4, 29)], [1.5, 1.3], 12),
            ball('Feet', feet, (s * 6, -4, 30), 2.6, 16),
        ]
    a = Critter(
        ((-14, -2), (6, 4), (28, 0), (50, 4), (66, -2)),
        (10, 11, 11, 10.5, 9.5, 6.5),
        (0.22, 0.4, 0.58, 0.76),
        k,
        'Body',
        one,
        1.0,
        bead=0.34,
        colors=[one, two],
    )
    a.put(face, 0, 60, -5, 1)
    for u in (0.08, 0.245, 0.425, 0.605, 0.84):
        for s in (-1, 1):
            a.out.append(ball('Feet', feet, a.spot(u, 0, s * (a.at(u)[3] * 0.96), 2.2), (3, 3, 2.2), 16))
    return a.bodies()


@part(
    id='mini_bug_set',
    moves=lambda p: (0, 3, 8, 12, 15, 20, 24)[p.count],
    name='Mini bug set',
    cat='flexi',
    sub='Mini animals',
    blurb='A ladybug, a bee and a caterpillar that bend and buzz. For the plant shelf or a garden party.',
    note=NOTE,
    settings=[
        long(75, 70, 110),
        number('count', 'Bugs', 3, 1, 6),
        color('red', 'Ladybug', RED),
        color('yellow', 'Bee', '#edc23a'),
        color('green', 'Caterpillar', MOSS),
        color('dark', 'Dark parts', '#35303c'),
        color('wing', 'Wings', CREAM),
    ],
    look={'tilt': 42, 'turn': 8},
)
def mini_bug_set(p):
    k = p.long / 75
    makers = [
        lambda: beetle(k * 0.88, p.dark, p.red, p.dark, 'feelers', False).bodies(),
        lambda: caterpillar(k, p.green, '#c9d98a', p.dark),
        lambda: bee(k, p.yellow, p.dark, p.wing),
    ]
    made = [make() for make in makers[: p.count]]
    return gather([made[i % 3] for i in range(p.count)])


@part(
    id='flexi_praying_mantis',
    moves=6,
    name='Flexi praying mantis',
    cat='flexi',
    sub='Reptiles and bugs',
    blurb='Huge eyes, folded arms and a long, jointed body. It sits on a plant pot and keeps watch.',
    note=NOTE,
    settings=[
        long(140, 125, 210),
        color('body', 'Mantis', '#6fae3f'),
        color('wings', 'Wings', '#b7d272'),
        color('eyes', 'Eyes', MUSTARD),
    ],
    look={'tilt': 24, 'turn': 12},
)
def flexi_praying_mantis(p):
    a = Critter(
        ((-44, -14), (-18, 0), (8, 6), (36, 2), (62, -14)),
        (9, 8.6, 9, 11, 12, 11, 8.5, 4),
        (0.22, 0.38, 0.53, 0.67, 0.81),
        p.long / 140,
        'Body',
        p.body,
        1.0,
    )
    # The mantis sits up to pray: its neck leans forwards, and its folded arms lie on the print bed.
    neck = f.chain([(0, 8, 4), (0, 5, 16), (0, 0, 30), (0, -3, 42)], [8, 6.4, 5.4, 4.6])
    skull = f.blend(3, f.mirrored(f.egg((8, -5, 55), (8, 6.6, 6.4))), f.rod((0, -5, 54), (0, -9, 42), 8, 3.4))
    face = [soft('Body', p.body, f.blend(2, neck, skull))] + smile(skull, 45.4, 2.6)
    for s in (-1, 1):
        at = np.array([s * 15, -7, 58])
        face += [
            ball('Eyes', p.eyes, at, (6.6, 6.4, 8)),
            ball('Pupils', INK, at + (s * 0.2, -4.8, 0.4), (3, 2.4, 4)),
            ball('Glint', '#ffffff', at + (s * 0.2 + 1.2, -7, 2.4), 1.1, 10),
        ]
        face.append(tube('Body', p.body, [(s * 4, -3, 60), (s * 7, 0, 71), (s * 15, 1, 78)], [1.5, 1.1], 12))
        face.append(
            soft(
                'Body',
                p.body,
                f.chain([(s * 5, 1, 28), (s * 13, -7, 16), (s * 15, -17, 3.4)], [4.4, 4.6, 4.2]),
            )
        )
        face.append(
            soft(
                'Wings',
                p.wings,
                f.chain([(s * 15, -17, 3.6), (s * 12, -19, 18), (s * 8, -17, 33)], [4.2, 3.8, 2.6]),
            )
        )
        face.append(soft('Body', p.body, f.rod((s * 8, -17, 33), (s * 9.2, -22.4, 25), 2.7, 1.2)))
        face += [
            cone('Eyes', p.eyes, (s * 12.4 - s * 0.1 * z, -21.6 + 0.06 * z, z), (0, -1, 0.3), 1.5, 4.4)
            for z in (12, 18, 24)
        ]
    a.put(face, 0.07, 46, -1)
    for i, u, w in ((2, 0.41, -3), (3, 0.55, 1), (4, 0.69, 3)):
        a.limb(i, u, [(0, 7, 5), (w * 0.5, 20, 9), (w, 31, 2)], [3, 2.5, 2])
    for i, u in ((3, 0.55), (4, 0.69), (5, 0.9)):
        x, y, d, r = a.at(u)
        for s in (-1, 1):
            a.out.append(
                soft(
                    'Wings',
                    p.wings,
                    f.egg(
                        a.spot(u, 0 if i < 5 else 3, s * r * 0.42, r * 1.25),
                        (5.4 if i < 5 else 11, r * 0.5, 3.4),
                        f.turned(x=-s * 16, z=np.degrees(d)),
                    ),
                    step=0.7,
                )
            )
    return a.bodies()
