"""Cats, dogs and other land animals, large enough to use as a fidget toy."""

import numpy as np
from kit import field as f
from kit.colors import BLUSH, BROWN, CREAM, GREEN, INK, RED, TEAL, WOOD
from kit.critter import Critter, cone, front, gather, head, hit, soft
from kit.outline import curve
from kit.solid import ball, lathe, tube

from .flexi_minis import mini
from .flexi_sea import axolotl, hump
from .flexi_common import NOTE, long
from .registry import part
from .settings import check, color, number, select

LOOK = {'tilt': 38, 'turn': 8}


def furry(
    k,
    coat,
    face,
    paws=None,
    radii=(10.5, 12.5, 13.5, 13, 10, 8, 7.4, 7, 6),
    cuts=(0.19, 0.34, 0.49, 0.61, 0.72, 0.83),
    colors=None,
    size=5.6,
    spine=None,
):
    """A stretched-out animal with a long jointed tail that curls around to the front."""
    spine = spine or ((-32, -10), (-10, 4), (16, 9), (42, 4), (60, -14), (56, -38), (32, -46))
    a = Critter(spine, radii, cuts, k, 'Body', coat, 0.98, colors=colors)
    a.put(face, 0, 54, -6, 1)
    for i, share in ((0, 0.09), (2, 0.42)):
        if paws:
            for s in (-1, 1):
                x, y, d, r = a.at(share)
                a.out.append(
                    soft(
                        'Paws',
                        paws,
                        f.egg(
                            a.spot(share, -3, s * (r + 2), 2.8),
                            (size * 1.35, size * 0.95, size * 0.85),
                            f.turned(z=np.degrees(d) - s * 32),
                        ),
                    )
                )
        else:
            a.paws(i, share, size, 1.5)
    return a


@part(
    id='flexi_longtail_cat',
    moves=7,
    name='Long-tailed cat',
    cat='flexi',
    sub='Land animals',
    blurb='A tabby with a tail as long as the rest of it. It drapes itself over the edge of your screen.',
    note=NOTE,
    settings=[
        long(125, 110, 200),
        color('body', 'Fur', '#d98a3d'),
        color('stripes', 'Stripes', BROWN),
        color('light', 'Muzzle and paws', CREAM),
    ],
    look=LOOK,
)
def flexi_longtail_cat(p):
    def forehead(r):
        yield (
            p.stripes,
            f.blend(
                0,
                *(
                    f.egg((x, -r * 0.5, r * 1.64), (r * 0.07, r * 0.9, r * 0.26))
                    for x in (-r * 0.24, 0, r * 0.24)
                ),
            ),
        )

    face = head(p.body, 15.5, 'point', 1.14, (0.36, 0.24, 0.26), p.light, mask=forehead)
    a = furry(
        p.long / 125,
        p.body,
        face,
        p.light,
        colors=[p.body, p.body, p.body, p.body, p.stripes, p.body, p.stripes],
    )
    for u in (0.235, 0.285, 0.385, 0.435):
        a.dots([(u, s, 1) for s in (-0.5, 0, 0.5)], 2.6, p.stripes)
    return a.bodies()


@part(
    id='flexi_sphynx_cat',
    moves=7,
    name='Sphynx cat',
    cat='flexi',
    sub='Land animals',
    blurb='No fur, enormous ears and a wrinkled brow: elegant in its own way, with a thin whip of a tail.',
    note=NOTE,
    settings=[
        long(120, 105, 190),
        color('body', 'Skin', '#e0b3a0'),
        color('ears', 'Inner ears', '#c97f78'),
        color('eyes', 'Eyes', TEAL),
    ],
    look=LOOK,
)
def flexi_sphynx_cat(p):
    r = 14
    face = head(
        p.body, r, 'big', 1.02, (0.4, 0.24, 0.26), p.body, inner=p.ears, nose=p.ears, blush=False, eye=0.2
    )
    skull = f.egg((0, 0, r * 0.86), (r * 1.02, r * 0.95, r * 0.96))
    for s in (-1, 1):
        at = front(skull, s * r * 0.48, r * 1.02)
        face.append(ball('Iris', p.eyes, at + (0, 0.25, 0), (r * 0.27, r * 0.13, r * 0.27), 24))
    for z in (1.46, 1.58):
        face.append(
            tube(
                'Wrinkles',
                p.ears,
                [front(skull, x, r * z - 0.03 * x * x) for x in np.linspace(-4, 4, 7)],
                0.55,
                8,
            )
        )
    a = furry(p.long / 120, p.body, face, radii=(9, 10.5, 11.5, 11.5, 9, 7, 6.6, 6.2, 4))
    for u in (0.1, 0.235, 0.285, 0.385, 0.435):
        x, y, d, r_ = a.at(a.clear(u, 1))
        path = [a.spot(u, 0, v * r_) for v in np.linspace(-0.5, 0.5, 7)]
        a.out.append(tube('Wrinkles', p.ears, [(q[0], q[1], a.height(q[0], q[1])) for q in path], 0.7, 8))
    return a.bodies()


@part(
    id='flexi_breed_dog',
    moves=lambda p: 6 if p.breed == 'dachshund' else 5,
    name='Dog of your breed',
    cat='flexi',
    sub='Land animals',
    blurb='Pick the ears and the coat of your own dog: hound, shepherd, poodle or dachshund. The tail wags, of course.',
    note=NOTE,
    settings=[
        long(115, 100, 190),
        select(
            'breed',
            'Breed',
            'hound',
            {'hound': 'Hound', 'shepherd': 'Shepherd', 'poodle': 'Poodle', 'dachshund': 'Dachshund'},
        ),
        color('body', 'Coat', WOOD),
        color('ears', 'Ears and back', BROWN),
        color('light', 'Muzzle and paws', CREAM),
        color('collar', 'Collar', RED),
    ],
    look=LOOK,
)
def flexi_breed_dog(p):
    up = p.breed == 'shepherd'
    snout = {
        'hound': (0.48, 0.5, 0.4),
        'shepherd': (0.44, 0.72, 0.38),
        'poodle': (0.36, 0.62, 0.34),
        'dachshund': (0.4, 0.9, 0.36),
    }[p.breed]
    face = head(
        p.body,
        15,
        'point' if up else 'flop',
        1.0 if p.breed != 'dachshund' else 0.92,
        snout,
        p.light,
        ear_color=p.ears,
        inner=p.light,
    )
    if p.breed == 'poodle':
        face.append(
            soft(
                'Ears',
                p.ears,
                f.blend(
                    1.5,
                    *(f.ball(q, 5) for q in ((0, 0, 28), (-5, 1, 26), (5, 1, 26), (0, 5, 25), (0, -5, 26))),
                ),
            )
        )
    lean = p.breed == 'dachshund'
    spine = (
        ((-34, -8), (-10, 2), (20, 4), (48, 0), (70, -12), (80, -30))
        if lean
        else ((-26, -8), (-4, 4), (20, 6), (42, 0), (58, -14), (62, -34))
    )
    radii = (9.5, 11, 11.5, 11.5, 10.5, 7.4, 6.4, 4) if lean else (10.5, 13, 13.5, 13, 10.5, 7.4, 6.6, 4.4)
    cuts = (0.2, 0.34, 0.48, 0.62, 0.76) if lean else (0.24, 0.41, 0.58, 0.74)
    a = Critter(
        spine,
        radii,
        cuts,
        p.long / 115,
        'Body',
        p.body,
        0.98,
        colors=[p.body, *([p.ears] * (len(cuts) - 2)), p.body],
    )
    a.put(face, 0, 52, -6, 1)
    last = (a.cuts[-2] + a.cuts[-1]) / 2 - 0.03
    for share in (0.1 if lean else 0.13, last - 0.02):
        for s in (-1, 1):
            x, y, d, r = a.at(share)
            a.out.append(
                soft(
                    'Paws',
                    p.light,
                    f.egg(
                        a.spot(share, -2, s * (r + 1.5), 2.8),
                        (7.4, 5.4, 4.8),
                        f.turned(z=np.degrees(d) - s * 32),
                    ),
                )
            )
    x, y, d, r = a.at(0.11)
    t = np.linspace(0, np.pi, 21)
    band = [a.spot(0.11, 0, (r + 0.6) * np.cos(q), 1.9 + 17 * np.sin(q)) for q in t]
    a.out.append(tube('Collar', p.collar, band, 1.8, 12))
    return a.bodies()


@part(
    id='flexi_fox',
    moves=7,
    name='Flexi fox',
    cat='flexi',
    sub='Land animals',
    blurb='A clever little fox with dark socks and a thick brush that ends in white.',
    note=NOTE,
    settings=[
        long(125, 110, 200),
        color('body', 'Fur', '#d9652b'),
        color('light', 'Face and tail tip', CREAM),
        color('socks', 'Paws', '#4a3427'),
    ],
    look=LOOK,
)
def flexi_fox(p):
    def mask(r):
        yield p.light, f.mirrored(f.egg((r * 0.66, -r * 0.78, r * 0.46), (r * 0.56, r * 0.62, r * 0.42)))

    face = head(p.body, 15, 'big', 1.12, (0.36, 0.66, 0.34), p.light, inner=p.socks, mask=mask, blush=False)
    tints = [p.body] * 6 + [p.light]
    a = furry(p.long / 125, p.body, face, p.socks, (10, 12, 12.5, 11, 9, 10.5, 12, 11.5, 5), colors=tints)
    return a.bodies()


@part(
    id='flexi_bunny',
    moves=5,
    name='Flexi bunny',
    cat='flexi',
    sub='Land animals',
    blurb='Long ears, a fluffy tail and a carrot of its own. Hops into every Easter basket.',
    note=NOTE,
    settings=[
        long(90, 80, 150),
        select('ears', 'Ears', 'long', {'long': 'Upright', 'flop': 'Hanging'}),
        color('body', 'Fur', '#cbb29a'),
        color('light', 'Muzzle and tail', '#fff8ea'),
        color('carrot', 'Carrot', '#e8862e'),
    ],
    look={'tilt': 32, 'turn': 8},
)
def flexi_bunny(p):
    face = head(p.body, 15, p.ears, 1.06, (0.4, 0.26, 0.28), p.light, nose='#d77a78')
    for s in (-1, 1):
        face.append(ball('Muzzle', '#ffffff', (s * 0.95, -13.8, 4), (0.9, 0.8, 1.6), 10))
    a = mini(
        p.long / 90,
        p.body,
        face,
        (0.3, 0.52, 0.74),
        (10, 12.5, 14, 14.5, 13, 9),
        ((-20, -4), (2, 4), (26, 5), (46, -4)),
        paws=0,
    )
    a.paws(0, 0.14, 5.4, 1.5)
    a.paws(3, 0.88, 6.2, 1, -3, 1.8)
    a.out.append(soft('Tail', p.light, f.rough(f.egg(a.spot(1, 7, 0, 8), (7, 7, 7)), 0.8, 3)))
    at, way = a.spot(0.12, 12, -29), np.array([1.0, 0.2, 0])
    a.out.append(
        tube(
            'Carrot',
            p.carrot,
            [at + (0, 0, 3.6), at + way * 9 + (0, 0, 3.4), at + way * 22 + (0, 0, 1.4)],
            [3.6, 3.4, 1.2],
            16,
        )
    )
    for s in (-1, 0, 1):
        a.out.append(tube('Leaves', GREEN, [at + (1, 0, 3), at + (-8, s * 4, 1.8)], [1.8, 1.8], 12))
    return a.bodies()


@part(
    id='flexi_parrot',
    moves=5,
    name='Flexi parrot',
    cat='flexi',
    sub='Land animals',
    blurb='Three bright colors, a curved beak and a long tail that sways. Perches on shelves and plant pots.',
    note=NOTE,
    settings=[
        long(130, 115, 200),
        color('body', 'Feathers', RED),
        color('wing', 'Wings', '#edc23a'),
        color('tail', 'Wing tips and tail', '#2f6fb5'),
        color('beak', 'Beak', '#3a3a42'),
    ],
    look={'tilt': 56, 'turn': 4},
)
def flexi_parrot(p):
    # The parrot lies on its side, as if perching, so that its beak, wing and long tail are all visible.
    spine = ((-31, 40), (-24, 26), (-9, 8), (10, -8), (34, -27), (68, -55))
    a = Critter(
        spine,
        (10, 10.5, 13.5, 14.5, 13, 9.5, 7.6, 7, 6.6, 6.2, 4),
        (0.557, 0.662, 0.767, 0.872),
        p.long / 146,
        'Body',
        p.body,
        0.92,
        colors=[p.body, p.wing, p.tail, p.wing, p.tail],
        bead=0.1,
    )
    skull = f.blend(3, f.egg((-31, 41, 6), (13.5, 12.5, 10)), f.egg((-20, 24, 6), (12, 13, 10)))
    a.add(0, skull)
    top = lambda x, y: hit(skull, (x, y, 60), (0, 0, -1))
    cheek = f.egg((-37.5, 41, 14), (7.2, 7.6, 9))
    a.out += [
        soft('Face', '#fff8ea', f.patch(skull, cheek), step=0.7),
        ball('Eyes', INK, top(-36.4, 43) + (0, 0, 0.5), (2.5, 2.8, 1.5), 20),
        ball('Glint', '#ffffff', top(-37.2, 44) + (0, 0, 1.9), 0.85, 12),
    ]
    hook = curve([(-41, 42, 4.6), (-49, 41.4, 4.4), (-53, 35.6, 3.4), (-51.4, 29.4, 2.2)], 4)
    a.out += [
        soft('Beak', p.beak, f.chain(hook, [6.4, 5.8, 4.2, 1.3], 0), step=0.6),
        soft('Beak', p.beak, f.rod((-42, 34.6, 3), (-46.6, 31.6, 2.4), 3.6, 2), step=0.6),
    ]
    for x, y, u, v, far in ((-33, 51, -0.1, 1, 12), (-27, 51, 0.4, 1, 14), (-22, 47.6, 0.9, 0.8, 12)):
        a.out.append(cone('Wings', p.wing, (x, y, 3.4), (u, v, 0.04), 3.3, far, 1))
    body = a.core(0)
    for tint, at, size, proud in (
        (p.wing, (-3, 5.5, 17), (18, 9.5, 12), 0.5),
        (p.tail, (3.6, -2, 17), (11, 7.4, 12), 0.9),
        (p.body, (-11, 15, 17), (10, 9.5, 12), 0.9),
    ):
        feathers = f.egg(at, size, f.turned(z=-46))
        a.out.append(soft('Wings', tint, f.patch(body, feathers, proud), step=0.7))
    for x, y in ((-14.5, -7.5), (-7, -14)):
        a.out += [
            cone('Beak', p.beak, (x, y, 2.3), (u, v, 0), 2.2, 9, 1.3) for u, v in ((-1, -0.2), (-0.4, -1))
        ]
    return a.bodies()


def cow(k, coat, marks):
    def mask(r):
        yield marks, f.egg((r * 0.55, -r * 0.7, r * 1.1), (r * 0.4, r * 0.6, r * 0.5))

    face = head(coat, 14, 'side', 1.0, (0.66, 0.46, 0.4), BLUSH, mask=mask, ear_color=marks, nose=None)
    face += [cone('Horns', CREAM, (s * 6, 0, 23), (s * 0.5, 0, 1), 2.2, 7) for s in (-1, 1)]
    face += [ball('Eyes', INK, (s * 3.6, -17.4, 9.4), (1, 0.8, 1.2), 10) for s in (-1, 1)]
    a = mini(k, coat, face)
    a.dots([(0.46, 0.4, 1), (0.56, -0.3, 1.2), (0.8, -0.5, 1.4), (0.84, 0.3, 1)], 3.8, marks)
    return a.bodies()


def pig(k, coat, snout):
    face = head(coat, 14.5, 'point', 1.08, (0.42, 0.42, 0.34), snout, inner=snout, nose=None)
    face += [ball('Eyes', INK, (s * 2.2, -17.4, 9), (0.9, 0.9, 1.4), 10) for s in (-1, 1)]
    a = mini(k, coat, face, radii=(11, 13, 14, 13.5, 9))
    t = np.linspace(0, 1, 30)
    curl = np.column_stack([3 * np.cos(9 * t), 3 * np.sin(9 * t), 9 + 7 * t])
    x, y, _, _ = a.at(1)
    a.out.append(tube('Body', coat, curl + (x + 7, y, 0), [2, 1.4], 12))
    return a.bodies()


def sheep(k, wool, skin):
    face = head(skin, 12, 'side', 0.98, (0.5, 0.4, 0.36), skin, nose=None)
    face.append(
        soft(
            'Wool',
            wool,
            f.blend(
                1.5,
                *(
                    f.ball(q, 5)
                    for q in ((0, 0, 21), (-5.4, 1, 19.5), (5.4, 1, 19.5), (0, 5, 18), (0, -4.5, 20))
                ),
            ),
        )
    )
    a = mini(k, wool, face, radii=(10, 13, 14, 13, 9), paws=0)
    rng = np.random.default_rng(4)
    for i, (u, v) in enumerate(((0.02, 0.26), (0.38, 0.52), (0.72, 0.99))):
        for share in np.linspace(u, v, 2 if i < 2 else 3):
            for side in (-0.85, -0.45, 0, 0.45, 0.85):
                q = a.spot(share, rng.uniform(-1, 1), side * a.at(share)[3])
                a.add(i, f.ball((q[0], q[1], a.height(q[0], q[1]) - 2), 4.4))
    for share in (0.1, 0.87):
        for s in (-1, 1):
            a.out.append(
                soft('Feet', skin, f.egg(a.spot(share, 0, s * (a.at(share)[3] + 1.5), 2.4), (4.6, 4.6, 4)))
            )
    return a.bodies()


@part(
    id='mini_farm_set',
    moves=lambda p: 3 * p.count,
    name='Mini farm set',
    cat='flexi',
    sub='Mini animals',
    blurb='A spotted cow, a pig with a curly tail and a woolly sheep. Add more and the yard is full.',
    note=NOTE,
    settings=[
        long(76, 70, 110),
        number('count', 'Animals', 3, 1, 6),
        color('cow', 'Cow', '#fbf4e6'),
        color('spots', 'Cow spots', '#4a3a34'),
        color('pig', 'Pig', BLUSH),
        color('wool', 'Sheep wool', CREAM),
        color('skin', 'Sheep face', '#5b4a42'),
    ],
    look={'tilt': 40, 'turn': 8},
)
def mini_farm_set(p):
    k = p.long / 76
    makers = [
        lambda: cow(k, p.cow, p.spots),
        lambda: pig(k, p.pig, '#d98a80'),
        lambda: sheep(k, p.wool, p.skin),
    ]
    made = [make() for make in makers[: p.count]]
    return gather([made[i % 3] for i in range(p.count)])


@part(
    id='flexi_axolotl',
    moves=4,
    name='Flexi axolotl',
    cat='toys',
    sub='Flexi animals',
    blurb='The smiling classic for restless hands: short, chubby and quick to print, with soft gills.',
    note=NOTE,
    settings=[
        long(95, 85, 160),
        color('body', 'Axolotl', '#9fcfc4'),
        color('gills', 'Gills', '#d9607a'),
        color('spots', 'Spots', CREAM),
    ],
    look=LOOK,
)
def flexi_axolotl(p):
    a = axolotl(
        p.long / 95,
        p.body,
        p.gills,
        p.spots,
        16,
        (0.3, 0.52, 0.73),
        ((-18, -2), (4, 4), (30, 4), (54, -6), (62, -18)),
        (10.5, 13, 12.5, 9.5, 6.8, 3),
        0.9,
    )
    a.sail(0.86, hump(20, 8), p.gills, 'Gills')
    return a.bodies()


@part(
    id='flexi_capybara',
    moves=4,
    name='Capybara in a straw hat',
    cat='toys',
    sub='Flexi animals',
    blurb='A large flexi capybara on vacation, with a straw hat and a little bird on its back. Calm company for long meetings.',
    note=NOTE,
    settings=[
        long(105, 85, 170),
        check('bird', 'Bird on its back', True),
        color('body', 'Fur', '#8a6a55'),
        color('nose', 'Muzzle', BROWN),
        color('feathers', 'Bird', TEAL),
        color('straw', 'Hat', '#edc96a'),
    ],
    look=LOOK,
)
def flexi_capybara(p):
    face = head(p.body, 16.5, 'tiny', 0.98, (0.68, 0.62, 0.52), p.nose, eye=0.13, apart=0.62)
    a = Critter(
        ((-20, -4), (2, 4), (30, 5), (58, -4)),
        (12, 15, 16.5, 16.5, 15, 9),
        (0.27, 0.46, 0.65),
        p.long / 105,
        'Body',
        p.body,
        0.95,
    )
    hat = [
        lathe(
            'Hat',
            p.straw,
            [(0, 22), (11, 23.4), (15, 26.8), (15.6, 27.6), (8.8, 28.4), (7.6, 33), (0, 35)],
            40,
        ),
        lathe('Band', RED, [(0, 27.6), (9.3, 27.8), (8.9, 30.4), (0, 30.4)], 40),
    ]
    a.put(face + hat, 0, 58, -6, 1)
    a.paws(0, 0.14, 6, 1.5)
    a.paws(3, 0.86, 6.4, 1.5)
    if p.bird:
        x, y, _, _ = a.at(0.82)
        z = a.height(x, y)
        a.out += [
            ball('Bird', p.feathers, (x, y, z + 4), (6.4, 5, 5.4)),
            ball('Bird', p.feathers, (x - 4, y - 2.4, z + 10), 4.2),
            cone('Bird', p.feathers, (x + 3, y, z + 4), (1, 0, 0.5), 3, 9),
        ]
        a.out += [
            cone('Bill', '#e07a2d', (x - 6.6, y - 5, z + 9.6), (-0.8, -0.8, 0), 1.5, 3.6),
            ball('Eyes', INK, (x - 4.2, y - 6.3, z + 11), 0.9, 12),
            ball('Eyes', INK, (x - 7.9, y - 2.2, z + 11), 0.9, 12),
        ]
    return a.bodies()
