"""Jointed sea animals."""

import numpy as np
from kit import field as f
from kit.cake import cake, dome
from kit.colors import BLUSH, CREAM, GREY, INK, LILAC, MOSS, MUSTARD, NIGHT, RED, TEAL
from kit.critter import Critter, cheeks, cone, eyes, front, gather, head, hit, merged, smile, soft
from kit.outline import blob, polygon
from kit.solid import ball, tube
from kit.work import soften

from .flexi_common import NOTE, long
from .registry import part
from .settings import check, color, number

LOOK = {'tilt': 40, 'turn': 8}


def fluke(a, color, size, name='Body', high=4.5, notch=0.35):
    """A tail fin that lies on the print bed at the end of the spine."""
    x, y, d, _ = a.at(1)
    s = size
    half = [
        (-0.35 * s, 0.18 * s),
        (0.1 * s, 0.3 * s),
        (0.55 * s, 0.95 * s),
        (0.8 * s, 0.8 * s),
        (notch * s + 0.2 * s, 0),
    ]
    region = soften(polygon([*half, *[(u, -v) for u, v in half[-2::-1]]]), 0.8, 2)
    a.out += [
        b.turned('z', np.degrees(d)).moved(x, y)
        for b in cake([(region, 0, high, name, {'top': 1.8})], {name: color})
    ]


def axolotl(
    k,
    coat,
    gills,
    spots,
    r=15,
    cuts=(0.26, 0.46, 0.63, 0.78),
    spine=((-22, -4), (0, 6), (26, 8), (50, -4), (58, -28), (40, -42)),
    radii=(10, 12, 12.5, 11, 8.5, 6.5, 3),
    frill=1.0,
):
    face = head(coat, r, None, 1.22, None, None, eye=0.13, apart=0.8, grin=False)
    skull = f.egg((0, 0, r * 0.86), (r * 1.22, r * 0.95, r * 0.96))
    face += smile(skull, r * 0.55, r * 0.5, deep=r * 0.14)
    for s in (-1, 1):
        # Even the lowest gills rise towards their tips. Otherwise the tips would have nothing below them to
        # print on.
        for angle, far in ((62, 0.85 * frill), (38, frill), (14, 0.9 * frill)):
            t = np.radians(angle)
            way = np.array([s * np.cos(t), 0.16, np.sin(t)])
            at = np.array([s * r * 0.86 * np.cos(t * 0.8), r * 0.3, r * (0.62 + 0.75 * np.sin(t))])
            tip = at + way * r * far
            face.append(
                tube(
                    'Gills',
                    gills,
                    [at, (at + tip) / 2 + (0, 0, 0.6), tip],
                    [r * 0.15, r * 0.13, r * 0.07],
                    14,
                )
            )
            for u in (0.45, 0.65, 0.85):
                for side in (-1, 1):
                    face.append(
                        ball(
                            'Gills',
                            gills,
                            at + (tip - at) * u + np.array([-np.sin(t) * s, 0, np.cos(t)]) * side * r * 0.13,
                            r * 0.1,
                            12,
                        )
                    )
    a = Critter(spine, radii, cuts, k, 'Body', coat, 0.9)
    a.put(face, 0, 54 if frill == 1 else 44, -6, 0)
    a.paws(0, 0.16, 4.6, 1.5, 0)
    if len(cuts) > 2:
        a.paws(2, 0.55, 4.8, 1.5, 0)
    else:
        a.paws(len(cuts), 0.72, 4.6, 1.5, 0)
    a.dots(
        [
            (u, s, g)
            for u, s, g in (
                (0.2, 0.3, 1),
                (0.34, -0.3, 1.2),
                (0.4, 0.35, 0.8),
                (0.53, 0.2, 1),
                (0.59, -0.35, 0.8),
                (0.7, 0.1, 0.9),
            )
        ],
        2.2,
        spots,
    )
    return a


def hump(long, high):
    """The outline of a soft low fin."""
    return blob(
        [
            (-long / 2, -2, 1),
            (-long * 0.2, high * 0.75),
            (long * 0.12, high),
            (long * 0.42, high * 0.5),
            (long / 2, -2, 1),
        ]
    )


@part(
    id='flexi_axolotl_frills',
    moves=5,
    name='Frilly axolotl',
    cat='flexi',
    sub='Sea life',
    blurb='A smiling axolotl with big feathery gills. The favorite of every market stall, in any color you like.',
    note=NOTE,
    settings=[
        long(120, 105, 200),
        color('body', 'Axolotl', BLUSH),
        color('gills', 'Gills', RED),
        color('spots', 'Spots', CREAM),
    ],
    look=LOOK,
)
def flexi_axolotl_frills(p):
    a = axolotl(p.long / 120, p.body, p.gills, p.spots)
    a.sail(0.88, hump(20, 8), p.gills, 'Gills')
    a.sail(0.7, hump(11, 6), p.gills, 'Gills')
    return a.bodies()


@part(
    id='baby_axolotl_trio',
    moves=lambda p: 3 * p.count,
    name='Baby axolotl trio',
    cat='flexi',
    sub='Sea life',
    blurb='Three baby axolotls in three colors, each with its own gills. They like to lie in a row.',
    note=NOTE,
    settings=[
        long(75, 68, 110),
        number('count', 'Axolotls', 3, 1, 6),
        color('one', 'First', BLUSH),
        color('two', 'Second', LILAC),
        color('three', 'Third', '#e9d9a8'),
        color('gills', 'Gills', RED),
    ],
    look=LOOK,
)
def baby_axolotl_trio(p):
    make = lambda tint: axolotl(
        p.long / 75,
        tint,
        p.gills,
        CREAM,
        13.5,
        (0.36, 0.66),
        ((-14, -2), (4, 3), (22, 3), (46, -5)),
        (9, 11, 10.5, 7, 2.6),
        0.72,
    ).bodies()
    made = [make(tint) for tint in (p.one, p.two, p.three)[: p.count]]
    return gather([made[i % 3] for i in range(p.count)])


def octopus(k, coat, light, curl, arms=8, r=17, far=46):
    """An octopus with a big head in the middle. Every arm has its own joints."""
    skull = f.egg((0, 0, r * 1.1), (r * 1.04, r, r * 1.22))
    out = [soft('Body', coat, f.blend(4, skull, f.egg((0, 0, 4), (r * 1.16, r * 1.16, 6))))]
    out += (
        eyes(skull, r * 0.46, r * 1.22, r * 0.19)
        + smile(skull, r * 0.88, r * 0.22)
        + cheeks(skull, r * 0.74, r * 0.96, r * 0.14)
    )
    for at in ((-0.34, 1.78, 0.18), (0.3, 1.86, 0.15), (0, 2.08, 0.12)):
        z = at[1] * r
        y = -r * np.sqrt(max(0, 1 - (at[0] / 1.02) ** 2 - ((at[1] - 1.1) / 1.22) ** 2))
        out.append(ball('Spots', light, (at[0] * r, y, z), at[2] * r, 16))
    out = [b.scaled(k) for b in out]
    for i in range(arms):
        a = 2 * np.pi * (i + 0.5) / arms
        t = np.linspace(0, 1, 9)
        bend = curl * np.clip(t - 0.35, 0, 1) ** 2
        way = a + bend
        start = r * 0.9
        step = far / 8
        x = start * np.cos(a) + np.concatenate([[0], np.cumsum(np.cos(way[:-1]))]) * step
        y = start * np.sin(a) + np.concatenate([[0], np.cumsum(np.sin(way[:-1]))]) * step
        arm = Critter(
            np.column_stack([x, y]),
            (7.4, 7.4, 7, 6.4, 5, 3.4),
            (0.27, 0.58),
            k,
            'Body',
            coat,
            0.95,
            joint=0.95,
        )
        arm.dots([(u, 0, 1) for u in (0.42, 0.78, 0.9)], 1.7, light, 'Spots')
        out += arm.bodies(0.9)
    return merged(out)


@part(
    id='flexi_octopus_curled',
    moves=17,
    name='Curly octopus',
    cat='flexi',
    sub='Sea life',
    blurb='Eight bendy arms with curled tips around a round, happy head. Lovely to fiddle with during calls.',
    note=NOTE,
    settings=[
        number('wide', 'Width', 130, 120, 200, 5, 'mm'),
        number('curl', 'Curl of the arms', 3, 0, 5, 0.5),
        color('body', 'Octopus', LILAC),
        color('spots', 'Spots', CREAM),
    ],
    look={'tilt': 42, 'turn': 0},
)
def flexi_octopus_curled(p):
    return octopus(p.wide / 130, p.body, p.spots, p.curl * 1.1)


@part(
    id='mini_octopus_pack',
    moves=lambda p: 7 * p.count,
    name='Mini octopus pack',
    cat='flexi',
    sub='Sea life',
    blurb='Little octopuses with six short arms, one in each color: small gifts that always find a taker.',
    note=NOTE,
    settings=[
        number('wide', 'Width', 72, 68, 100, 2, 'mm'),
        number('count', 'Octopuses', 3, 1, 4),
        color('one', 'First', TEAL),
        color('two', 'Second', RED),
        color('three', 'Third', MUSTARD),
        color('spots', 'Spots', CREAM),
    ],
    look={'tilt': 42, 'turn': 0},
)
def mini_octopus_pack(p):
    def small(tint):
        r, k = 14, p.wide / 72
        skull = f.egg((0, 0, r * 1.1), (r * 1.04, r, r * 1.2))
        out = [soft('Body', tint, f.blend(4, skull, f.egg((0, 0, 3.4), (r * 1.1, r * 1.1, 5))))]
        out += (
            eyes(skull, r * 0.46, r * 1.26, r * 0.21)
            + smile(skull, r * 0.9, r * 0.24)
            + cheeks(skull, r * 0.74, r * 0.98, r * 0.15)
        )
        out += [ball('Spots', p.spots, (x, -5, 30), s, 16) for x, s in ((-4, 2.4), (4, 3))]
        out = [b.scaled(k) for b in out]
        for i in range(6):
            a = 2 * np.pi * (i + 0.5) / 6
            way = np.array([np.cos(a), np.sin(a)])
            side = np.array([-way[1], way[0]])
            arm = Critter(
                [way * 11, way * 22, way * 30 + side * 2, way * 36 + side * 7],
                (7, 7, 6.2, 4),
                (0.42,),
                k,
                'Body',
                tint,
                0.95,
            )
            out += arm.bodies(0.9)
        return merged(out)

    made = [small(tint) for tint in (p.one, p.two, p.three)[: p.count]]
    return gather([made[i % 3] for i in range(p.count)], 2)


@part(
    id='flexi_squid', moves=11, name='Flexi squid', cat='flexi', sub='Sea life',
    blurb='A pointed hood with two broad fins, a friendly face and five bendy arms.',
    note=NOTE,
    settings=[long(140, 125, 210), color('body', 'Squid', '#e2607f'), color('fins', 'Fins and spots', '#f8bcc6')],
    look={'tilt': 58, 'turn': 8},
)  # fmt: skip
def flexi_squid(p):
    k = p.long / 134
    hood = f.blend(
        5,
        f.chain([(0, 8, 6), (0, 30, 7), (0, 50, 5.4), (0, 70, 3)], [12.5, 14.5, 10, 2.6]),
        f.egg((0, 12, 8), (15.5, 6, 12)),
    )
    skull = f.egg((0, -5, 9), (14, 12.5, 12.5))
    fin = soften(
        polygon([(0, 78), (10, 72), (31, 52), (27, 45), (9, 36), (-9, 36), (-27, 45), (-31, 52), (-10, 72)]),
        3,
        3,
    )
    out = [soft('Body', p.body, f.blend(1.5, hood, skull))]
    out += cake([(fin, 0, 4.6, 'Fins', {'top': 2})], {'Fins': p.fins})
    top = lambda x, y: hit(hood, (x, y, 60), (0, 0, -1))
    for x, y, r in ((-5, 24, 3), (4, 31, 3.6), (-4, 40, 2.6), (3, 49, 2), (7, 20, 2)):
        out.append(ball('Fins', p.fins, top(x, y) - (0, 0, 0.3), (r, r, 1), 20))
    out += eyes(skull, 8.4, 13, 3.8) + smile(skull, 7.6, 2.6) + cheeks(skull, 11, 8, 1.9)
    out = [b.scaled(k) for b in out]
    # The two outer arms are the long ones that a squid catches its prey with.
    for a, far in ((-168, 1.15), (-129, 0.9), (-90, 1), (-51, 0.9), (-12, 1.15)):
        way = np.array([np.cos(np.radians(a)), np.sin(np.radians(a))])
        down = np.array([way[0] * 0.42, -1.0])
        start = way * 9 + (0, -7)
        pts = [
            start,
            start + way * 12,
            start + way * 15 + down * 16 * far,
            start + way * 12 + down * 44 * far,
        ]
        arm = Critter(pts, (6, 6, 6, 6, 5.6, 4, 2.4), (0.36, 0.66), k, 'Body', p.body, 0.9, bead=0.08)
        arm.dots([(0.52, 0, 1), (0.8, 0, 0.9), (0.9, 0, 0.7)], 1.9, p.fins, 'Fins')
        out += arm.bodies(0.9)
    return merged(out)


def hammer_head(coat, belly, r):
    """A wide flat head with an eye at each end. The lower side leans outwards at 45 degrees, so that it needs
    no supports."""
    bar = f.mirrored(
        f.chain(
            [(0, -r * 1.05, r * 0.62), (r * 1.3, -r * 1.0, r * 0.62), (r * 2.2, -r * 0.62, r * 0.62)],
            [r * 0.56, r * 0.5, r * 0.5],
        )
    )
    foot = f.mirrored(f.rod((0, -r * 0.95, 0), (r * 2.0, -r * 0.62, 0), r * 0.4, r * 0.3))
    skull = f.blend(4, f.egg((0, r * 0.1, r * 0.62), (r * 0.86, r * 1.25, r * 0.74)), f.blend(2, bar, foot))
    face = [
        soft('Body', coat, skull),
        soft('Mask', belly, f.patch(skull, lambda q: q[:, 2] - r * 0.42), step=0.7),
    ]
    for s in (-1, 1):
        at = np.array((s * r * 2.42, -r * 0.9, r * 0.86))
        face += [
            ball('Eyes', INK, at, r * 0.25, 20),
            ball('Glint', '#ffffff', at + (r * 0.07, -r * 0.17, r * 0.13), r * 0.08, 10),
        ]
    return face, skull


@part(
    id='flexi_great_white', moves=5, name='Flexi great white', cat='flexi', sub='Sea life',
    blurb='A great white shark with a toothy grin that is friendlier than it looks. Swims in wide curves.',
    note=NOTE,
    settings=[long(140, 120, 220), color('body', 'Back', GREY), color('belly', 'Belly', CREAM)],
    look={'tilt': 56, 'turn': 4},
)  # fmt: skip
def flexi_great_white(p):
    # The shark lies on its side, so that its pointed nose, its jaws and its fins are visible.
    a = Critter(
        ((-64, 8), (-44, 8), (-14, 8), (16, 6), (44, 3), (64, 5), (78, 8)),
        (4, 9.5, 14, 16.5, 17, 16, 13.5, 10.5, 8.4, 7, 6, 5),
        (0.56, 0.67, 0.77, 0.865),
        p.long / 162,
        'Body',
        p.body,
        0.78,
        bead=0.06,
    )
    a.add(0, f.chain([(-24, -4, 5), (-40, -8, 4), (-50, -8, 3)], [9, 5, 3], 0))
    side = a.piece(0)
    top = lambda x, y, up=0.0: hit(side, (x, y, 60), (0, 0, -1)) + (0, 0, up)
    belly = f.patch(side, f.chain([(-52, -12, 3), (-30, -15, 5), (2, -13, 5)], [5, 9.5, 8], 0))
    a.out.append(soft('Belly', p.belly, belly, step=0.7))
    for t in np.linspace(0.05, 0.95, 6):
        a.out.append(
            cone('Teeth', '#ffffff', (-59 + 17 * t, 3.4 - 2.4 * t, 1.7), (-0.1, -1, 0), 1.6, 4.6, 0.6)
        )
    for t in (0.2, 0.5, 0.8):
        a.out.append(cone('Teeth', '#ffffff', (-50 + 10 * t, -6.4, 1.5), (-0.1, 1, 0), 1.4, 3.8, 0.6))
    a.out += [
        ball('Eyes', INK, top(-43, 11.5), (2.5, 2.7, 1.5), 20),
        ball('Glint', '#ffffff', top(-43.8, 12.6, 1.3), 0.85, 12),
        *[
            tube('Eyes', INK, [top(x + d, y) for d, y in ((0, 14), (1.4, 9), (0.6, 4))], 0.6, 10)
            for x in (-29, -25, -21)
        ],
    ]
    fins = (
        [(-20, 16), (-5, 41), (1, 42), (0, 31), (3, 16)],
        [(-21, -2), (-9, -32), (-3, -34), (-2, -22), (-4, -2)],
        [(72, 12), (87, 35), (93, 36), (88, 10), (93, -9), (88, -10), (72, 3)],
    )
    a.out += cake([(soften(polygon(q), 1.2, 3), 0, 5.5, 'Body', {'top': 2}) for q in fins], {'Body': p.body})
    return a.bodies()


@part(
    id='flexi_hammerhead', moves=6, name='Flexi hammerhead', cat='flexi', sub='Sea life',
    blurb='Eyes far out on its broad hammer: it sees everything on your desk.',
    note=NOTE,
    settings=[long(140, 120, 220), color('body', 'Back', TEAL), color('belly', 'Belly', CREAM)],
    look=LOOK,
)  # fmt: skip
def flexi_hammerhead(p):
    r, coat = 15, p.body
    face, skull = hammer_head(coat, p.belly, r)
    teeth = [
        ball('Teeth', '#ffffff', (0, 0, 0), (1.6, 1.0, 2.1), 10).moved(
            *front(skull, x, r * 0.5 + 0.03 * x * x)
        )
        for x in np.linspace(-6.5, 6.5, 6)
    ]
    face += smile(skull, r * 0.56, r * 0.55, deep=r * 0.14) + teeth
    spine = ((-34, -12), (-8, 2), (20, 6), (46, -4), (62, -26), (50, -48))
    a = Critter(
        spine, (12, 14.5, 14, 11.5, 9, 7, 5), (0.25, 0.42, 0.57, 0.71, 0.84), p.long / 140, 'Body', coat, 0.95
    )
    a.put(face, 0, 50, -4, 1)
    a.limb(1, 0.33, [(-2, 9, 4), (3, 19, 3), (10, 28, 2.4)], [5, 4, 2.2])
    dorsal = soften(polygon([(-9, -3), (8, -3), (7, 3), (12, 19), (4, 16)]), 1, 2)
    a.sail(0.32, dorsal, coat, 'Body', 3.4)
    a.sail(0.64, [q * 0.42 for q in dorsal], coat, 'Body', 2.4)
    tail = soften(polygon([(-6, -6), (3, -6), (8, -2), (9, 6), (20, 24), (4, 15), (-4, 4)]), 1, 2)
    a.sail(0.97, tail, coat, 'Body', 3.4)
    return a.bodies()


@part(
    id='flexi_manta_ray',
    moves=4,
    name='Flexi manta ray',
    cat='flexi',
    sub='Sea life',
    blurb='Broad wings, a white smile underneath and a long whip of a tail that follows every turn.',
    note=NOTE,
    settings=[
        number('wide', 'Wingspan', 140, 120, 210, 5, 'mm'),
        color('body', 'Back', NIGHT),
        color('spots', 'Markings', '#8fb6cf'),
    ],
    look={'tilt': 50, 'turn': -14},
)
def flexi_manta_ray(p):
    k = p.wide / 140
    wing = blob(
        [
            (0, -32),
            (10, -34),
            (20, -26),
            (44, -10),
            (70, 16, 1),
            (40, 17),
            (18, 26),
            (7, 32),
            (-7, 32),
            (-18, 26),
            (-40, 17),
            (-70, 16, 1),
            (-44, -10),
            (-20, -26),
            (-10, -34),
        ],
        10,
    )
    horns = [f.chain([(s * 11, -28, 4.5), (s * 13, -40, 4.5), (s * 9, -46, 4.5)], [5, 4, 3]) for s in (-1, 1)]
    body = cake([(wing, 0, 3.4, 'Body', {'lift': dome(11, 26), 'top': 1.4, 'grid': 1.6})], {'Body': p.body})
    hump = f.egg((0, -10, 3), (20, 25, 15))
    out = body + [soft('Body', p.body, f.blend(2, hump, *horns))]
    skull = f.blend(0, hump)
    out += eyes(skull, 11, 10, 3.3) + smile(skull, 6, 5, deep=1.6)
    for s in (-1, 1):
        for u, v, r in ((28, -2, 5.4), (40, 8, 4), (22, 12, 3.4)):
            q = (s * u, v)
            out.append(ball('Markings', p.spots, (*q, height_of(body[0], q) - 0.3), (r, r * 0.75, 1.1), 20))
    out = [b.scaled(k) for b in out]
    tail = Critter(
        ((0, 22), (0, 44), (5, 66), (18, 90)),
        (9.5, 9, 8, 7, 6.4, 4, 2.2),
        (0.24, 0.44, 0.62),
        k,
        'Body',
        p.body,
        0.9,
    )
    return merged(out + tail.bodies())


def height_of(body, q):
    away = np.hypot(*(body.points[:, :2] - q).T)
    return float(body.points[away < 3, 2].max())


@part(
    id='flexi_whale',
    moves=5,
    name='Flexi whale',
    cat='flexi',
    sub='Sea life',
    blurb='A gentle giant with a pale, grooved throat and a little fountain. The tail paddles up a storm.',
    note=NOTE,
    settings=[
        long(130, 115, 210),
        check('water', 'Fountain', True),
        color('body', 'Back', NIGHT),
        color('belly', 'Belly', CREAM),
        color('drops', 'Fountain color', '#8fc9d6'),
    ],
    look=LOOK,
)
def flexi_whale(p):
    r = 21

    def mask(r):
        yield p.belly, f.egg((0, -r * 0.5, r * 0.1), (r * 1.15, r * 0.9, r * 0.46))

    face = head(p.body, r, None, 1.08, None, None, mask=mask, eye=0.1, apart=0.68, grin=False)
    skull = f.egg((0, 0, r * 0.86), (r * 1.08, r * 0.95, r * 0.96))
    face += smile(skull, r * 0.62, r * 0.4, deep=r * 0.08)
    if p.water:
        for s in (-1, 1):
            path = [(0, 2, r * 1.72), (s * 0.8, 2, r * 2.0), (s * 4, 2, r * 2.28), (s * 8, 2, r * 2.3)]
            face.append(tube('Fountain', p.drops, path, [2.2, 2.4, 2.6, 2.4], 16))
    a = Critter(
        ((-24, -8), (6, 4), (36, 4), (58, -12), (60, -34)),
        (17, 19, 17, 12, 8.5, 6.5, 4.5),
        (0.32, 0.5, 0.66, 0.81),
        p.long / 130,
        'Body',
        p.body,
        0.9,
    )
    a.put(face, 0, 48, -4, 1)
    a.limb(0, 0.2, [(0, 14, 4), (6, 27, 3), (12, 33, 2.4)], [5.4, 4.4, 2.4])
    fluke(a, p.body, 22)
    return a.bodies()


@part(
    id='flexi_sea_turtle',
    moves=6,
    name='Flexi sea turtle',
    cat='flexi',
    sub='Sea life',
    blurb='Head, tail and all four flippers move on their own around a domed shell with a soft honeycomb.',
    note=NOTE,
    settings=[
        long(120, 110, 200),
        color('skin', 'Turtle', MOSS),
        color('shell', 'Shell', TEAL),
        color('marks', 'Shell pattern', MUSTARD),
    ],
    look={'tilt': 44, 'turn': 26},
)
def flexi_sea_turtle(p):
    k = p.long / 120
    out = []
    limbs = [
        (((0, -14), (0, -34), (0, -52)), (8, 8, 8, 8), 0.66),
        (((14, -12), (31, -20), (46, -18), (58, -4)), (8.5, 8.5, 8.5, 7, 4), 0.38),
        (((-14, -12), (-31, -20), (-46, -18), (-58, -4)), (8.5, 8.5, 8.5, 7, 4), 0.38),
        (((12, 14), (26, 30), (34, 46)), (7.5, 7.5, 7, 4), 0.6),
        (((-12, 14), (-26, 30), (-34, 46)), (7.5, 7.5, 7, 4), 0.6),
    ]
    for i, (path, radii, cut) in enumerate(limbs):
        limb = Critter(path, radii, (cut,), k, 'Body', p.skin, 0.85)
        if i == 0:
            limb.put(head(p.skin, 12.5, None, 1.0, (0.56, 0.44, 0.4), p.skin, nose=None, eye=0.17), 1, 180, 4)
        out += limb.bodies()
    dome_ = f.egg((0, 0, 4), (25, 29, 19))
    shell = [soft('Shell', p.shell, dome_)]
    for ring, n, size in ((0, 1, 7), (13, 6, 5.6), (21.5, 10, 3.6)):
        for j in range(n):
            t = 2 * np.pi * (j + 0.5 * (ring > 15)) / n
            u, v = ring * np.cos(t), ring * np.sin(t) * 1.16
            z = 4 + 19 * np.sqrt(max(0.02, 1 - (u / 25) ** 2 - (v / 29) ** 2))
            tilt = np.degrees(np.arctan2(ring, 25) * 1.1)
            plate = cake(
                [
                    (
                        soften(
                            polygon([(size * np.cos(q), size * np.sin(q)) for q in np.arange(6) * np.pi / 3]),
                            0.8,
                            0,
                        ),
                        0,
                        2.2,
                        'Marks',
                        {'top': 0.8},
                    )
                ],
                {'Marks': p.marks},
            )[0]
            shell.append(plate.moved(0, 0, -1.2).turned('y', tilt).turned('z', np.degrees(t)).moved(u, v, z))
    return merged([b.scaled(k) for b in shell] + out)
