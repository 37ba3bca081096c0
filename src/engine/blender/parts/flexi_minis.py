"""Small animals that lie down and turn their heads to the viewer."""

import numpy as np
from kit import field as f
from kit.cake import cake, dome
from kit.colors import BLUSH, BROWN, CREAM, GREEN, INK, MUSTARD, TEAL, WOOD
from kit.critter import Critter, cone, front, gather, head, hit, soft
from kit.outlines import shape
from kit.solid import ball

from .flexi_common import NOTE, long
from .registry import part
from .settings import check, color, number

LOOK = {'tilt': 34, 'turn': 8}


def mini(
    k,
    coat,
    face,
    cuts=(0.34, 0.66),
    radii=(10, 12, 12.5, 12, 7.5),
    spine=((-14, -2), (2, 3), (18, 3), (33, -4)),
    turn=62,
    paws=5.5,
    colors=None,
    tall=0.95,
):
    """A lying animal with its head in front."""
    a = Critter(spine, radii, cuts, k, 'Body', coat, tall, colors=colors)
    if paws:
        a.paws(0, 0.16, paws, 1)
        a.paws(len(cuts), 0.87, paws, 1.5)
    a.put(face, 0, turn, -5, 1)
    return a


def orange(color, r, x=0, z=0):
    fruit = [ball('Fruit', color, (x, 0, z + r * 0.8), (r, r, r * 0.92), 24)]
    fruit.append(ball('Leaf', GREEN, (x + r * 0.4, -0.4, z + r * 1.75), (r * 0.55, r * 0.26, r * 0.18), 14))
    return fruit


def capybara(k, fur, nose, fruit=None, hat=True):
    face = head(fur, 14.5, 'tiny', 0.98, (0.68, 0.6, 0.52), nose, eye=0.14, apart=0.62)
    if hat:
        face += orange(fruit or MUSTARD, 5.5, 0, 25.5)
    return mini(k, fur, face)


@part(
    id='mini_capybara',
    moves=3,
    name='Mini capybara',
    cat='flexi',
    sub='Mini animals',
    blurb='A round little capybara with an orange on its head, calm as ever. Its body wiggles in three pieces.',
    note=NOTE,
    settings=[
        long(),
        check('hat', 'Orange on its head', True),
        color('body', 'Fur', WOOD),
        color('nose', 'Muzzle', BROWN),
        color('fruit', 'Orange', MUSTARD),
    ],
    look=LOOK,
)
def mini_capybara(p):
    return capybara(p.long / 75, p.body, p.nose, p.fruit, p.hat).bodies()


@part(
    id='mini_capybara_family',
    moves=lambda p: 3 * p.babies + 3,
    name='Mini capybara family',
    cat='flexi',
    sub='Mini animals',
    blurb='A grown-up capybara and its little ones, every one of them flexible. Put them in a row on the shelf.',
    note=NOTE,
    settings=[
        long(85, 75, 130),
        number('babies', 'Little ones', 2, 1, 4),
        color('body', 'Fur', WOOD),
        color('young', 'Little ones', '#d3a163'),
        color('nose', 'Muzzles', BROWN),
        color('fruit', 'Orange', MUSTARD),
    ],
    look={'tilt': 38, 'turn': 8},
)
def mini_capybara_family(p):
    small = capybara(max(0.8, p.long / 75 * 0.72), p.young, p.nose, hat=False).bodies()
    return gather([small] * p.babies + [capybara(p.long / 75, p.body, p.nose, p.fruit).bodies()], 2, 5)


@part(
    id='mini_sloth',
    moves=3,
    name='Mini sloth',
    cat='flexi',
    sub='Mini animals',
    blurb='A sleepy sloth stretched out on its belly, with long arms, claws and a contented smile.',
    note=NOTE,
    settings=[
        long(85, 75, 140),
        color('body', 'Fur', '#9b7f62'),
        color('face', 'Face', CREAM),
        color('dark', 'Eye stripes and claws', BROWN),
    ],
    look=LOOK,
)
def mini_sloth(p):
    def mask(r):
        yield p.face, f.egg((0, -r * 0.95, r * 0.85), (r * 0.84, r * 0.7, r * 0.68))
        stripe = f.egg((r * 0.56, -r * 0.9, r * 0.92), (r * 0.36, r * 0.75, r * 0.17), f.turned(y=26))
        yield p.dark, f.mirrored(lambda q: stripe(q) + 0.0)

    face = head(p.body, 14.5, None, 1.1, (0.3, 0.2, 0.2), p.face, mask=mask, eye=0.13)
    a = mini(p.long / 85, p.body, face, paws=0)
    for i, share in ((0, 0.16), (2, 0.84)):
        way = -1 if i == 0 else 1
        a.limb(i, share, [(0, 8, 4), (way * 3, 17, 4), (way * 12 if i else way * 13, 20, 3.6)], [4.6, 4, 4.2])
        for s in (-1, 1):
            for c in (-2.2, 0, 2.2):
                at = a.spot(share, way * 14, s * (20 + c), 2.4)
                a.out.append(
                    cone('Claws', p.dark, at, a.spot(share, way * 20, s * (19 + c), 1.8) - at, 1.4, 5)
                )
    return a.bodies()


@part(
    id='mini_red_panda',
    moves=6,
    name='Mini red panda',
    cat='flexi',
    sub='Mini animals',
    blurb='White cheeks, dark paws and a fluffy ringed tail that swings from side to side.',
    note=NOTE,
    settings=[
        long(105, 95, 160),
        color('body', 'Fur', '#c4552d'),
        color('light', 'Face and rings', CREAM),
        color('dark', 'Paws', BROWN),
    ],
    look=LOOK,
)
def mini_red_panda(p):
    def mask(r):
        yield (
            p.light,
            f.mirrored(
                f.blend(
                    0,
                    f.egg((r * 0.78, -r * 0.7, r * 0.6), (r * 0.34, r * 0.5, r * 0.3)),
                    f.egg((r * 0.46, -r * 0.7, r * 1.38), (r * 0.2, r * 0.5, r * 0.12)),
                )
            ),
        )

    face = head(p.body, 15, 'round', 1.12, (0.44, 0.34, 0.32), p.light, inner=p.light, mask=mask, blush=False)
    a = mini(
        p.long / 105,
        p.body,
        face,
        (0.21, 0.42, 0.57, 0.71, 0.85),
        (10, 13, 13, 10, 10, 10.5, 10, 7),
        ((-14, -2), (8, 4), (30, 4), (52, -6), (58, -26), (42, -38)),
        paws=0,
        colors=[p.body, p.body, p.light, p.body, p.light, p.dark],
    )
    for share in (0.08, 0.33):
        for s in (-1, 1):
            _, _, _, r = a.at(share)
            a.out.append(soft('Paws', p.dark, f.egg(a.spot(share, 0, s * (r + 2), 2.6), (6, 5, 4.6))))
    return a.bodies()


@part(
    id='mini_otter',
    moves=5,
    name='Mini otter',
    cat='flexi',
    sub='Mini animals',
    blurb='A sleek otter with its favorite shell under its chin. Long, bendy and easy to love.',
    note=NOTE,
    settings=[
        long(100, 90, 160),
        color('body', 'Fur', '#7a5238'),
        color('light', 'Face', '#ecd3ae'),
        color('shell', 'Shell', TEAL),
    ],
    look=LOOK,
)
def mini_otter(p):
    def mask(r):
        yield p.light, f.egg((0, -r * 0.9, r * 0.36), (r * 0.95, r * 0.8, r * 0.5))

    face = head(p.body, 13.5, 'tiny', 1.1, (0.5, 0.34, 0.3), p.light, mask=mask, eye=0.15)
    shell = cake([(shape('heart', 12), 0, 3, 'Shell', {'lift': dome(3)})], {'Shell': p.shell})
    a = mini(
        p.long / 100,
        p.body,
        face,
        (0.25, 0.45, 0.64, 0.81),
        (10, 12, 12.5, 11.5, 9, 6.5, 3),
        ((-14, -2), (6, 6), (30, 6), (48, -8), (48, -30), (34, -42)),
        paws=0,
    )
    a.paws(0, 0.1, 5, 1.5, -3)
    a.paws(2, 0.56, 5, 1.5)
    a.put(shell, 0, 62, -2, -19)
    return a.bodies()


@part(
    id='mini_hedgehog',
    moves=3,
    name='Mini hedgehog',
    cat='flexi',
    sub='Mini animals',
    blurb='Soft to look at, prickly on the back: a hedgehog whose rows of spines move as it wiggles.',
    note=NOTE,
    settings=[
        long(),
        number('spine', 'Spine length', 5, 3, 7, 0.5, 'mm'),
        color('body', 'Spines', BROWN),
        color('face', 'Face', '#ecd3ae'),
    ],
    look=LOOK,
)
def mini_hedgehog(p):
    face = head(p.face, 13.5, 'round', 1.0, (0.4, 0.7, 0.36), p.face, inner=BLUSH, eye=0.17)
    a = mini(p.long / 75, p.body, face, radii=(11, 14, 14.5, 13, 8), tall=1.0, paws=0)
    for n, share in enumerate((0.08, 0.2, 0.4, 0.5, 0.7, 0.8, 0.9, 0.98)):
        for side in (-0.6, -0.2, 0.2, 0.6) if n % 2 else (-0.75, -0.4, 0, 0.4, 0.75):
            a.ridge([share], p.spine, p.body, 'Body', side, 28, 0.34)
    for share in (0.16, 0.87):
        for s in (-1, 1):
            a.out.append(
                soft('Paws', p.face, f.egg(a.spot(share, 0, s * (a.at(share)[3] + 0.5), 2), (4, 4, 3.4)))
            )
    return a.bodies()


@part(
    id='mini_bear',
    moves=3,
    name='Mini bear',
    cat='flexi',
    sub='Mini animals',
    blurb='A little bear with a warm cap, ready for a nap on your desk. Wiggles in three pieces.',
    note=NOTE,
    settings=[
        long(),
        color('body', 'Fur', '#8a5a3b'),
        color('light', 'Muzzle', CREAM),
        color('scarf', 'Cap', '#d8392b'),
    ],
    look=LOOK,
)
def mini_bear(p):
    def hat(r):
        yield p.scarf, lambda q: np.maximum(r * 1.4 - q[:, 2] - 0.12 * q[:, 1], np.abs(q[:, 0]) - r * 0.62)

    face = head(p.body, 15, 'round', 1.08, (0.46, 0.36, 0.36), p.light, inner=p.light, mask=hat)
    face.append(ball('Pompom', p.light, (0, 1, 28.6), 3.4, 20))
    a = mini(p.long / 75, p.body, face, radii=(10, 12.5, 13.5, 13, 9))
    a.out.append(soft('Body', p.body, f.egg(a.spot(1, 2, 0, 8), (4, 4, 4))))
    return a.bodies()


def wings(a, share, color, long=17.0, wide=6.0, name='Wings'):
    """Folded wings on both sides of the body."""
    x, y, d, r = a.at(share)
    for s in (-1, 1):
        egg = f.egg(
            a.spot(share, 3, s * (r + 0.6), 6.5),
            (long / 2, wide * 0.55, 6.5),
            f.turned(z=np.degrees(d) + s * 14),
        )
        a.out.append(soft(name, color, egg))


def bird(
    k,
    coat,
    belly,
    beak,
    disc=True,
    bill=(2.6, 3.4, 2),
    body=None,
    cuts=(0.42,),
    spine=((-12, 0), (6, 2), (30, 0)),
):
    """A bird with a big head, folded wings and a little tail, for owls, ducks and penguins."""
    r = 14.5

    def mask(r):
        if disc:
            yield belly, f.mirrored(f.egg((r * 0.42, -r * 0.9, r * 0.95), (r * 0.46, r * 0.7, r * 0.5)))

    face = head(
        coat,
        r,
        None,
        1.04,
        None,
        None,
        inner=coat,
        mask=mask,
        eye=0.2 if disc else 0.17,
        apart=0.42 if disc else 0.5,
        grin=False,
    )
    skull = f.egg((0, 0, r * 0.86), (r * 1.04, r * 0.95, r * 0.96))
    at = front(skull, 0, r * 0.68)
    face.append(ball('Beak', beak, at, bill, 20))
    a = Critter(spine, (10, 13, 12.5, 6), cuts, k, 'Body', body or coat, 0.95)
    a.put(face, 0, 62, -5, 1)
    return a


@part(
    id='mini_owl',
    moves=2,
    name='Mini owl',
    cat='flexi',
    sub='Mini animals',
    blurb='Big eyes, tufted ears and a head that turns: a wise little owl for readers and teachers.',
    note=NOTE,
    settings=[
        long(65, 60, 120),
        color('body', 'Feathers', '#8d6a9f'),
        color('wing', 'Wings', '#65477a'),
        color('face', 'Face and belly', CREAM),
        color('beak', 'Beak', MUSTARD),
    ],
    look={'tilt': 60, 'turn': 6},
)
def mini_owl(p):
    # The owl lies on its back and looks up, because from the side it isn't recognizable as an owl.
    k = p.long / 64
    a = Critter(
        ((0, 22), (0, 0), (0, -24)), (10, 15, 15, 16, 15.5, 11), (0.42,), k, 'Body', p.body, 0.86, bead=0.1
    )
    skull = f.blend(
        2,
        f.egg((0, 17, 7), (18, 13.5, 11.5)),
        f.mirrored(f.rod((9.5, 24, 5), (15.5, 34, 4.4), 5, 1.6)),
    )
    a.add(0, skull)
    top = lambda x, y: hit(skull, (x, y, 60), (0, 0, -1))
    disc = f.mirrored(f.egg((6.6, 16.6, 18), (8, 8.4, 9)))
    a.out.append(soft('Face', p.face, f.patch(skull, disc), step=0.7))
    for s in (-1, 1):
        a.out += [
            ball('Eyes', INK, top(s * 6.8, 17) + (0, 0, 0.5), (4.5, 4.7, 1.7), 28),
            ball('Glint', '#ffffff', top(s * 6.8 - 1.4, 19) + (0, 0, 1.9), 1.3, 14),
            ball('Glint', '#ffffff', top(s * 6.8 + 1.5, 15.4) + (0, 0, 1.9), 0.7, 10),
        ]
        wing = f.egg((s * 16, -13, 6), (5, 11, 7.4), f.turned(z=s * 12))
        a.out.append(soft('Wings', p.wing, wing))
        a.out += [ball('Feet', p.beak, (s * 6.5 + d, -27.5, 2.6), (1.9, 3.6, 2.6), 16) for d in (-3, 0, 3)]
    a.out.append(ball('Beak', p.beak, top(0, 11.8) + (0, 0, 0.4), (2.2, 3.4, 2.4), 20))
    belly = f.egg((0, -13.5, 18), (10, 10.5, 10))
    whole = a.core(1)
    a.out.append(soft('Face', p.face, f.patch(whole, belly), step=0.7))
    for x, y in ((-5, -9), (0, -9), (5, -9), (-2.6, -13), (2.6, -13), (-5, -17), (0, -17), (5, -17)):
        z = a.height(x, y)
        a.out.append(ball('Feathers', p.body, (x, y, z + 0.3), (1.5, 1.1, 0.7), 12))
    return a.bodies()
