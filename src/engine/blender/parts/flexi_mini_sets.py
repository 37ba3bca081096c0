"""Sets of small animals."""

import numpy as np
from kit import field as f
from kit.cake import cake
from kit.colors import BLUSH, BROWN, CREAM, GREY, LILAC, MOSS, MUSTARD, NIGHT, TEAL, WOOD
from kit.critter import Critter, cone, eyes, gather, head, soft, smile
from kit.outline import curve, stroke, wave
from kit.solid import ball
from kit.work import offset, soften, union

from .flexi_common import NOTE, long
from .flexi_minis import bird, mini, wings
from .registry import part
from .settings import color, number

LOOK = {'tilt': 38, 'turn': 8}


def frog(k, coat, light):
    r = 14
    knobs = f.egg((r * 0.56, -1, r * 1.62), (r * 0.33, r * 0.33, r * 0.36))
    skull = f.egg((0, 0, r * 0.76), (r * 1.16, r * 0.95, r * 0.84))
    face = [soft('Body', coat, f.blend(2, skull, f.mirrored(knobs)))]
    face += eyes(f.mirrored(knobs), r * 0.56, r * 1.68, 3)
    face += smile(skull, r * 0.66, r * 0.5, deep=r * 0.16)
    face += [ball('Cheeks', BLUSH, (s * r * 0.86, -r * 0.6, r * 0.6), (2, 1.6, 1.6), 16) for s in (-1, 1)]
    a = Critter([(-13, 0), (4, 3), (28, 0)], (9, 12, 11, 5), [0.46], k, 'Body', coat, 0.85)
    a.put(face, 0, 62, -5, 1)
    a.paws(0, 0.12, 4.6, 1.5, -4)
    a.limb(1, 0.8, [(0, 6, 4.5), (-3, 15, 4.5), (6, 17, 3.4), (10, 20, 2.6)], [5.4, 4.4, 3.6, 3.4])
    a.dots([(0.64, 0.3, 1), (0.74, -0.35, 1.3), (0.84, 0.2, 0.8)], 2.2, light)
    return a.bodies()


@part(
    id='mini_frog_set',
    moves=lambda p: 2 * p.count,
    name='Mini frog set',
    cat='flexi',
    sub='Mini animals',
    blurb='Three little frogs with round eyes and long legs. They bend in the middle, as if about to hop.',
    note=NOTE,
    settings=[
        long(60, 55, 100),
        number('count', 'Frogs', 3, 1, 6),
        color('one', 'First frog', '#6fb042'),
        color('two', 'Second frog', TEAL),
        color('three', 'Third frog', MUSTARD),
        color('spots', 'Spots', CREAM),
    ],
    look=LOOK,
)
def mini_frog_set(p):
    kinds = [frog(p.long / 60, tint, p.spots) for tint in (p.one, p.two, p.three)[: p.count]]
    return gather([kinds[i % 3] for i in range(p.count)])


def duck(k, coat, beak, wing):
    a = bird(k, coat, coat, beak, disc=False, bill=(4.6, 4.2, 1.6))
    wings(a, 0.72, wing, 19)
    a.add(1, f.rod(a.spot(0.92, 0, 0, 7), a.spot(1, 6, 0, 13), 4.6, 1.6))
    return a.bodies()


@part(
    id='mini_duck_set',
    moves=lambda p: 2 * p.count,
    name='Mini duck set',
    cat='flexi',
    sub='Mini animals',
    blurb='Ducklings in a row that waddle with their tails. Hide them around the office and see who finds them.',
    note=NOTE,
    settings=[
        long(62, 56, 100),
        number('count', 'Ducks', 3, 1, 8),
        color('body', 'Ducks', '#f0c23c'),
        color('wing', 'Wings', CREAM),
        color('beak', 'Beaks', '#e07a2d'),
    ],
    look=LOOK,
)
def mini_duck_set(p):
    return gather([duck(p.long / 62, p.body, p.beak, p.wing)] * p.count)


def penguin(k, coat, belly, beak):
    a = bird(k, coat, belly, beak)
    a.limb(0, 0.2, [(0, 9, 6), (0, 17, 3.6), (5, 21, 2.6)], [4, 3.4, 2.4])
    for s in (-1, 1):
        a.out.append(soft('Beak', beak, f.egg(a.spot(0.96, 5, s * 6, 1.8), (6, 4, 2.6), f.turned(z=s * 18))))
    return a.bodies()


@part(
    id='mini_penguin_set',
    moves=lambda p: 2 * p.count,
    name='Mini penguin set',
    cat='flexi',
    sub='Mini animals',
    blurb='Penguins sliding on their bellies, flippers out. One alone is cute, three are a race.',
    note=NOTE,
    settings=[
        long(62, 56, 100),
        number('count', 'Penguins', 3, 1, 6),
        color('body', 'Coat', NIGHT),
        color('face', 'Face', CREAM),
        color('beak', 'Beak and feet', MUSTARD),
    ],
    look=LOOK,
)
def mini_penguin_set(p):
    return gather([penguin(p.long / 62, p.body, p.face, p.beak)] * p.count)


def cat(k, coat, light, marks=None, tail=((0, 0, 5), (10, 2, 4), (16, 10, 3.6), (12, 18, 3.6))):
    def forehead(r):
        yield (
            marks,
            f.blend(
                0,
                *(
                    f.egg((x, -r * 0.5, r * 1.64), (r * 0.07, r * 0.9, r * 0.26))
                    for x in (-r * 0.24, 0, r * 0.24)
                ),
            ),
        )

    face = head(coat, 14, 'point', 1.14, (0.36, 0.24, 0.26), light, mask=forehead if marks else None)
    a = mini(k, coat, face)
    a.add(2, f.chain([a.spot(0.96, u, v, w) for u, v, w in curve(tail, 4)], [3.8, 3.2]))
    if marks:
        a.dots([(u, s, 1) for u in (0.46, 0.54, 0.76, 0.86) for s in (-0.35, 0.35)], 2.4, marks)
    return a.bodies()


@part(
    id='mini_cat_set',
    moves=lambda p: 3 * p.count,
    name='Mini cat set',
    cat='flexi',
    sub='Mini animals',
    blurb='A tabby, a black one and a cream one: three cats stretched out, with tails that curl around.',
    note=NOTE,
    settings=[
        long(78, 70, 120),
        number('count', 'Cats', 3, 1, 6),
        color('one', 'Tabby', '#d98a3d'),
        color('two', 'Dark cat', '#4a4a58'),
        color('three', 'Light cat', '#ead6b5'),
        color('marks', 'Tabby spots', BROWN),
    ],
    look=LOOK,
)
def mini_cat_set(p):
    kinds = [(p.one, CREAM, p.marks), (p.two, CREAM, None), (p.three, '#fff8ea', None)][: p.count]
    made = [cat(p.long / 78, *kind) for kind in kinds]
    return gather([made[i % 3] for i in range(p.count)])


def dog(k, coat, light, ears, ear_color=None, patch=None):
    def eye_patch(r):
        yield patch, f.egg((r * 0.5, -r * 0.8, r * 1.05), (r * 0.36, r * 0.5, r * 0.42))

    face = head(
        coat,
        14,
        ears,
        1.04,
        (0.46, 0.46, 0.38),
        light,
        ear_color=ear_color,
        mask=eye_patch if patch else None,
    )
    a = mini(k, coat, face, (0.355, 0.67))
    a.add(2, f.chain([a.spot(0.95, u, v, w) for u, v, w in ((0, 0, 8), (6, 0, 12), (8, 0, 17))], [3.6, 2.4]))
    if patch:
        a.dots([(0.5, 0.3, 1.2), (0.8, -0.3, 1.5)], 4, patch)
    return a.bodies()


@part(
    id='mini_dog_set',
    moves=lambda p: 3 * p.count,
    name='Mini dog set',
    cat='flexi',
    sub='Mini animals',
    blurb='Floppy ears, pointy ears and a patch over one eye: three good dogs that wag from nose to tail.',
    note=NOTE,
    settings=[
        long(76, 68, 120),
        number('count', 'Dogs', 3, 1, 6),
        color('one', 'Hound', WOOD),
        color('two', 'Patch dog', '#f1e6d2'),
        color('three', 'Spitz', '#d98a3d'),
        color('ears', 'Ears and patch', BROWN),
    ],
    look=LOOK,
)
def mini_dog_set(p):
    kinds = [
        (p.one, CREAM, 'flop', p.ears),
        (p.two, '#fffaf0', 'flop', p.ears, p.ears),
        (p.three, CREAM, 'point'),
    ][: p.count]
    made = [dog(p.long / 76, *kind) for kind in kinds]
    return gather([made[i % 3] for i in range(p.count)])


def dino(k, kind, coat, accent):
    """A small dinosaur. `kind` chooses a long neck, a plated back, or a horned face with a frill."""
    horns = []
    face = head(
        coat,
        13 if kind != 'neck' else 11.5,
        None,
        1.0,
        (0.62, 0.62, 0.42),
        coat,
        nose=None,
        eye=0.16,
        apart=0.6,
    )
    if kind == 'horns':
        frill = soft('Accent', accent, f.egg((0, 5, 16), (17, 3, 14), f.turned(x=-16)))
        horns = [
            frill,
            *[cone('Horns', CREAM, (s * 6, -7, 19), (s * 0.3, -0.6, 0.7), 2, 9) for s in (-1, 1)],
            cone('Horns', CREAM, (0, -18, 9), (0, -0.5, 0.8), 1.9, 6),
        ]
    if kind == 'neck':
        face = [b.moved(0, -3, 13) for b in face]
        # The neck leans forwards below the snout, which would otherwise hang in the air.
        horns = [
            soft(
                'Body',
                coat,
                f.blend(2, f.rod((0, 2, 3), (0, 0, 22), 8, 6.5), f.rod((0, 0, 4), (0, -9, 14), 6, 5)),
            )
        ]
    a = mini(
        k,
        coat,
        face + horns,
        (0.26, 0.5, 0.74),
        (9, 12.5, 13, 9.5, 5.5, 3),
        ((-14, -2), (6, 4), (28, 4), (46, -6), (52, -20)),
        paws=0,
    )
    a.paws(0, 0.1, 5, 1.5)
    a.paws(2, 0.6, 5.5, 1.5)
    if kind == 'plates':
        a.ridge((0.2, 0.34, 0.42, 0.58, 0.67, 0.84), 9, accent, 'Accent', thick=0.5)
    else:
        a.dots(
            [(u, s, 1) for u, s in ((0.33, 0.4), (0.4, -0.3), (0.56, 0.3), (0.65, -0.2), (0.8, 0))],
            2.6,
            accent,
            'Accent',
        )
    return a.bodies()


@part(
    id='mini_dinosaur_set',
    moves=lambda p: 4 * p.count,
    name='Mini dinosaur set',
    cat='flexi',
    sub='Mini animals',
    blurb='A long neck, a plated back and three horns: a pocket herd of dinosaurs with tails that swing.',
    note=NOTE,
    settings=[
        long(80, 74, 120),
        number('count', 'Dinosaurs', 3, 1, 6),
        color('one', 'Plated', MOSS),
        color('two', 'Three horns', TEAL),
        color('three', 'Long neck', LILAC),
        color('accent', 'Plates and spots', MUSTARD),
    ],
    look=LOOK,
)
def mini_dinosaur_set(p):
    kinds = [('plates', p.one), ('horns', p.two), ('neck', p.three)][: p.count]
    made = [dino(p.long / 80, *kind, p.accent) for kind in kinds]
    return gather([made[i % 3] for i in range(p.count)])


def whale(k, coat, belly):
    r = 15

    def mask(r):
        yield belly, f.egg((0, -r * 0.6, r * 0.1), (r * 1.1, r * 0.9, r * 0.5))

    face = head(coat, r, None, 1.08, None, None, mask=mask, eye=0.14, apart=0.66, grin=False)
    a = Critter(
        [(-12, 0), (8, 3), (26, 2), (44, -4)], (12, 13.5, 10, 6.5, 4), [0.38, 0.66], k, 'Body', coat, 0.95
    )
    a.put(face, 0, 62, -4, 1)
    a.limb(0, 0.2, [(0, 8, 4), (5, 19, 2.6)], [4.4, 2.6])
    for s in (-1, 1):
        a.add(2, f.egg(a.spot(1, 3, s * 7, 2.6), (5, 9, 2.8), f.turned(z=s * 32)))
    return a.bodies()


def shark(k, coat, belly):
    face = head(coat, 13.5, None, 1.0, (0.55, 0.5, 0.4), belly, nose=None, eye=0.14, apart=0.66)
    a = Critter(
        [(-12, 0), (8, 3), (28, 2), (46, -4)], (11, 12.5, 10, 6.5, 4), [0.38, 0.66], k, 'Body', coat, 0.95
    )
    a.put(face, 0, 62, -4, 1)
    a.limb(0, 0.2, [(0, 8, 4), (6, 20, 2.6)], [4.2, 2])
    a.add(1, f.rod(a.spot(0.5, 0, 0, 10), a.spot(0.56, 4, 0, 24), 4.4, 1.4))
    a.add(2, f.rod(a.spot(0.94, 0, 0, 4), a.spot(1, 6, 0, 17), 3.6, 1.4))
    return a.bodies()


def turtle(k, skin, shell, marks):
    """A turtle whose head moves. Shell, tail and flippers are one piece."""
    face = head(skin, 10, None, 1.0, (0.5, 0.36, 0.34), skin, nose=None, eye=0.18)
    a = Critter([(-22, 0), (0, 0), (20, 0), (34, 0)], (7, 8, 12, 16, 14, 7), [0.24], k, 'Body', skin, 0.5)
    a.put(face, 0, 58, -5)
    a.limb(1, 0.5, [(0, 8, 3.4), (-3, 17, 3), (3, 25, 2.8)], [4.4, 4.6, 3.4])
    a.limb(1, 0.86, [(0, 7, 3.4), (6, 15, 3)], [4.2, 3.6])
    x, y = a.spot(0.7)[:2]
    dome = f.egg((x, y, 3.4), (17.5, 15, 13))
    a.out.append(soft('Shell', shell, lambda p: np.maximum(dome(p), 3.4 - p[:, 2])))
    spots = [(0, 0)] + [(10 * np.cos(t), 8.6 * np.sin(t)) for t in np.arange(6) * np.pi / 3]
    for u, v in spots:
        z = 3.4 + 13 * np.sqrt(1 - (u / 17.5) ** 2 - (v / 15) ** 2)
        a.out.append(ball('Marks', marks, (x + u, y + v, z - 1), (3.6, 3.6, 1.7), 6))
    return a.bodies()


@part(
    id='mini_ocean_set',
    moves=lambda p: (0, 3, 5, 8, 11, 13, 16)[p.count],
    name='Mini ocean set',
    cat='flexi',
    sub='Mini animals',
    blurb='A whale, a shark and a sea turtle for the edge of the bath or the desk. Each one swims when you wiggle it.',
    note=NOTE,
    settings=[
        long(72, 66, 110),
        number('count', 'Animals', 3, 1, 6),
        color('one', 'Whale', NIGHT),
        color('two', 'Shark', GREY),
        color('three', 'Turtle', MOSS),
        color('shell', 'Shell', TEAL),
        color('light', 'Bellies', CREAM),
    ],
    look=LOOK,
)
def mini_ocean_set(p):
    k = p.long / 72
    makers = [
        lambda: whale(k, p.one, p.light),
        lambda: turtle(k, p.three, p.shell, p.light),
        lambda: shark(k, p.two, p.light),
    ]
    made = [make() for make in makers[: p.count]]
    return gather([made[i % 3] for i in range(p.count)])


@part(
    id='mini_turtle_sandbox',
    moves=lambda p: 2 * p.count + 1,
    name='Mini turtle sandbox',
    cat='flexi',
    sub='Mini animals',
    blurb='Baby turtles on their way to the sea. They live in a shell-shaped tray that you can fill with play sand.',
    note=NOTE,
    settings=[
        number('wide', 'Sandbox width', 150, 120, 200, 5, 'mm'),
        number('count', 'Turtles', 2, 1, 4),
        color('skin', 'Turtles', MOSS),
        color('shell', 'Shells', TEAL),
        color('marks', 'Shell pattern', MUSTARD),
        color('sand', 'Sandbox', '#e8cf9c'),
    ],
    look={'tilt': 46, 'turn': 8},
)
def mini_turtle_sandbox(p):
    r = p.wide / 2
    edge = soften(wave(r - 2, 12, 4), 1, 2)
    waves = union(
        *[
            stroke([(r * 0.8 * np.cos(t) * u, r * 0.8 * np.sin(t) * u) for u in np.linspace(0.3, 1, 9)], 1.6)
            for t in np.arange(12) * np.pi / 6 + np.pi / 12
        ]
    )
    tray = cake(
        [
            (edge, 0, 15, 'Sandbox', {'top': 1, 'foot': 0.8}),
            (offset(edge, -3), 2.4, 99, None),
            (waves, 2.4, 3.2, 'Sandbox'),
        ],
        {'Sandbox': p.sand},
    )
    one = turtle(0.9, p.skin, p.shell, p.marks)
    spots = [
        (-r * 0.33, -r * 0.24, 8),
        (r * 0.35, r * 0.22, 24),
        (-r * 0.2, r * 0.5, -14),
        (r * 0.3, -r * 0.45, -8),
    ][: p.count]
    if p.count == 1:
        spots = [(0, 0, 12)]
    inside = [b.turned('z', a).moved(x, y, 3.2) for x, y, a in spots for b in one]
    apart = gather([one] * p.count, 2)
    top = max(b.points[:, 1].max() for b in apart)
    return tray + [b.moved(0, -r - 6 - top) for b in apart], tray + inside
