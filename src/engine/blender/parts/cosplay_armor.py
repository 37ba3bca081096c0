"""Armor made of overlapping sheets that are tied with straps. All of it prints standing on an edge."""

import numpy as np
from kit.cake import cake
from kit.colors import BROWN, CREAM, MUSTARD, RED, TEAL
from kit.outline import circle, curve, rect
from kit.outlines import emblem, shape
from kit.people import torso
from kit.place import grounded, moved, scaled, stand, turned
from kit.plate import plate
from kit.solid import ball, lathe, tube
from kit.work import both, diff, inter, move, offset, soften, spin, union

from .registry import part
from .settings import color, number, select

STEEL = '#aab1be'
STRAP = 'Join the sheets with leather or elastic: glue it in, or drill holes for it. Smooth all edges before wearing.'


def finger(name, tint, r, high, tip=None, tip_name='Claws', thick=1.6):
    """Returns three overlapping sheets for a finger that points up, each with the height of its lower edge."""
    out = []
    parts = ((0, 0.42), (0.36, 0.36), (0.66, 0.34))
    for i, (start, long) in enumerate(parts):
        k = r * (1 - 0.07 * i)
        last = i == 2

        def sheet(u, v, k=k, start=start, long=long, last=last, i=i):
            a = np.radians(-178 + 176 * u)
            z = high * (start + long * v)
            bulge = k * (1 + 0.1 * np.sin(np.pi * v))
            close = np.sqrt(np.clip(1 - np.clip((v - 0.55) / 0.46, 0, 1) ** 2, 0.03, 1)) if last else 1
            return bulge * close * np.cos(a), bulge * close * np.sin(a) - 0.8 * (2 - i), z

        one = [plate(name, tint, sheet, thick, 20, 10)]
        one.append(
            ball('Rivets', MUSTARD, (0, -k * 1.06 - 0.8 * (2 - i), high * (start + 0.05)), 1.5, 12)
            if not tip
            else ball(tip_name, tip, (0, -k * 1.1 - 0.8 * (2 - i), high * (start + 0.08)), (2, 1.6, 3), 12)
        )
        out.append((one, high * start))
    if tip:
        out[-1][0].append(
            tube(
                tip_name,
                tip,
                curve([(0, -r * 0.7, high * 0.86), (0, -r * 1.1, high * 1.06), (0, -r * 0.4, high * 1.36)]),
                [r * 0.62, r * 0.5, 0.6],
                20,
            )
        )
    return out


def gauntlet(k, cuff, name, tint, trim_name, trim, claws=None, scales=False):
    """A right-hand gauntlet, held up with the back of the hand to the front. Returns the pieces spread out to
    print, and the same pieces as worn.

    `k` scales the hand. It doesn't change the length of the cuff.
    """
    cuff /= k

    def arm(u, v):
        a = np.radians(-205 + 230 * u)
        r = 36 + 19 * (1 - v) ** 1.6
        return r * np.cos(a), r * 0.86 * np.sin(a), cuff * v

    low = [plate(name, tint, arm, 2.8, 56, 20)]

    def rim(v0, v1, grow, f=arm):
        def g(u, v):
            x, y, z = f(u, v0 + (v1 - v0) * v)
            return x * grow, y * grow, z

        return plate(trim_name, trim, g, 3.4, 56, 4)

    low += [rim(0, 0.07, 1.035), rim(0.9, 0.98, 1.045)]
    if scales:
        for j, z in enumerate((0.2, 0.36, 0.52, 0.68)):
            for i in range(-3, 4):
                a = np.radians(-90 + (i + 0.5 * (j % 2)) * 21)
                r = 36 + 19 * (1 - z) ** 1.6
                low.append(
                    ball(name, tint, (r * np.cos(a), r * 0.86 * np.sin(a), cuff * z), (6.4, 5, 9.5), 16)
                )
        low += [
            tube(
                trim_name,
                trim,
                curve([(s * 16, -40, k), (s * 22, -50, k + 4), (s * 27, -52, k + 18)]),
                [6, 0.8],
                16,
            )
            for s in (-1, 1)
            for k in (cuff * 0.25, cuff * 0.52)
        ]
    else:
        ridge = lambda a: tube(
            name,
            tint,
            [
                (
                    (36 + 19 * (1 - v) ** 1.6) * np.cos(a),
                    (36 + 19 * (1 - v) ** 1.6) * 0.86 * np.sin(a),
                    cuff * v,
                )
                for v in np.linspace(0.09, 0.88, 12)
            ],
            1.8,
            10,
        )
        low += [ridge(np.radians(q)) for q in (-130, -90, -50)]
        low += [
            ball(
                trim_name,
                trim,
                (37.4 * np.cos(np.radians(q)), 32 * np.sin(np.radians(q)), cuff * 0.94),
                2.3,
                14,
            )
            for q in (-150, -120, -90, -60, -30)
        ]

    def back(shift, high, wide, r=42.0):
        def f(u, v):
            a = np.radians(-90 + wide * (u - 0.5))
            q = r + 1.8 * np.sin(np.pi * v)
            return q * np.cos(a), q * 0.74 * np.sin(a) + 4, shift + high * v

        return plate(name, tint, f, 2.8, 36, 10)

    hand = [back(0, 26, 128, 42), back(20, 24, 122, 43.4), back(38, 26, 118, 44.6)]
    knuckles = [
        ball(trim_name, trim, (x, -30.5 + abs(x) * 0.14, 60), (7, 5.4, 6), 20)
        for x in (-28.5, -9.5, 9.5, 28.5)
    ]
    hand += knuckles
    if scales:
        hand += [
            ball(name, tint, (x, -29 + abs(x) * 0.12, z), (6.6, 4.6, 8), 16)
            for z, xs in ((14, (-20, 0, 20)), (28, (-28, -9, 9, 28)), (42, (-20, 0, 20)))
            for x in xs
        ]
    else:
        hand.append(ball('Gem', RED, (0, -28.6, 32), (6, 4, 8), 24))
    # A hand 90 mm wide has fingers about 18 mm wide, and slightly wider ones in a glove.
    sizes = ((-31, 52), (-10.4, 62), (10.4, 66), (31, 58))
    fingers = [finger(name, tint, 10.6, h, claws, trim_name) for _, h in sizes]
    thumb = finger(name, tint, 11.8, 46, claws, trim_name)
    whole = lambda one: [b for sheet, _ in one for b in sheet]
    show = low + moved(hand, 0, -1, cuff - 6)
    for (x, _), one in zip(sizes, fingers):
        show += moved(turned(turned(whole(one), 'y', x * 0.24), 'x', 8), x, -19 + abs(x) * 0.12, cuff + 56)
    show += moved(turned(whole(thumb), 'y', -42), -38, -12, cuff + 14)
    flat = low + moved(hand, 108, 6)
    for i, one in enumerate([*fingers, thumb]):
        # Each sheet is a separate piece, so that the fingers can bend.
        flat += [b for j, (sheet, z) in enumerate(one) for b in moved(sheet, i * 30 - 30, 78 + 22 * j, -z)]
    return scaled(grounded(flat), k), scaled(show, k)


HAND = number('size', 'Hand size', 100, 75, 120, 5, '%', hint='100 % fits a hand about 90 mm wide.')


@part(
    id='plated_knight_gauntlet',
    name="Knight's gauntlet",
    cat='cosplay',
    sub='Armor',
    note=STRAP,
    blurb='A flared cuff, three sheets over the hand and jointed fingers. Glue it onto a thin glove and it moves with you.',
    settings=[
        HAND,
        number('cuff', 'Cuff length', 88, 60, 130, 2, 'mm'),
        color('steel', 'Steel', STEEL),
        color('trim', 'Trim', MUSTARD),
    ],
    look={'tilt': 10, 'turn': 20},
)
def plated_knight_gauntlet(p):
    return gauntlet(p.size / 100, p.cuff, 'Steel', p.steel, 'Trim', p.trim)


@part(
    id='dragon_claw_gauntlet',
    name='Dragon claw gauntlet',
    cat='cosplay',
    sub='Armor',
    note=STRAP + ' The claws are blunt: keep them so.',
    blurb="Scales over wrist and hand and a claw on each finger. Your hand comes out of the dragon's side of the family.",
    settings=[
        HAND,
        number('cuff', 'Cuff length', 88, 60, 130, 2, 'mm'),
        color('scales', 'Scales', '#5a2f7c'),
        color('claws', 'Claws and spikes', CREAM),
    ],
    look={'tilt': 10, 'turn': 20},
)
def dragon_claw_gauntlet(p):
    return gauntlet(p.size / 100, p.cuff, 'Scales', p.scales, 'Claws', p.claws, p.claws, True)


@part(
    id='layered_pauldron_set',
    name='Layered pauldrons',
    cat='cosplay',
    sub='Armor',
    note='Print it twice, with supports. ' + STRAP,
    blurb='A pair of shoulders from four sheets each, with a gilded edge and an emblem on the cap.',
    settings=[
        number('wide', 'Width', 150, 110, 190, 5, 'mm'),
        select(
            'emblem', 'Emblem', 'star', {'star': 'Star', 'sun': 'Sun', 'skull': 'Skull', 'crown': 'Crown'}
        ),
        color('steel', 'Steel', STEEL),
        color('trim', 'Edges', MUSTARD),
        color('art', 'Emblem color', RED),
    ],
    look={'tilt': 12, 'turn': 14},
)
def layered_pauldron_set(p):
    R = p.wide / 2

    def lame(i, name='Steel', tint=None, v0=0.0, v1=1.0, grow=0.0):
        def f(u, v):
            w = v0 + (v1 - v0) * v
            a = np.radians(-192 + 204 * u)
            r = (R - 9) + 5.5 * (3 - i) * 0.9 + 9 * (1 - w) + grow
            return r * np.cos(a), r * 0.72 * np.sin(a), 34 * w

        return plate(name, tint or p.steel, f, 2.8, 60, 8)

    def sheet(i):
        return [lame(i), lame(i, 'Edges', p.trim, v0=0.0, v1=0.14, grow=1.2)] + [
            ball(
                'Edges',
                p.trim,
                ((R - 6 + 4.95 * (3 - i)) * np.cos(a), (R - 6 + 4.95 * (3 - i)) * 0.72 * np.sin(a), 26),
                2.6,
                14,
            )
            for a in np.radians((-160, -125, -90, -55, -20))
        ]

    def cap_(u, v):
        a = np.radians(-200 + 220 * u)
        t = v * np.radians(76)
        r = (R + 1) * np.cos(t)
        return r * np.cos(a), r * 0.74 * np.sin(a), R * 0.62 * np.sin(t)

    cap = [plate('Steel', p.steel, cap_, 3, 60, 20)]
    rim = lambda u, v: tuple(q * s for q, s in zip(cap_(u, 0.09 * v), (1.02, 1.02, 1.0)))
    cap.append(plate('Edges', p.trim, rim, 3.6, 60, 3))
    art = cake(
        [
            (circle(R * 0.27), 0, 3, 'Edges', {'top': 0.8}),
            (emblem(p.emblem, R * 0.38), 3, 4.6, 'Emblem', {'top': 0.4}),
        ],
        {'Edges': p.trim, 'Emblem': p.art},
    )
    cap += moved(turned(stand(art), 'x', -22), 0, -R * 0.665, R * 0.26)
    one = moved(cap, 0, 0, 66)
    sheets = [sheet(i) for i in range(3)]
    # The shoulder sheets get narrower down the arm.
    sheets = [[b.scaled(0.7 + 0.1 * i, 0.7 + 0.1 * i, 1) for b in s] for i, s in enumerate(sheets)]
    for i, s in enumerate(sheets):
        one += moved(s, 0, 0, i * 21)
    # On the print bed, the widest sheet is next to the shoulder cap, so that the ends of the sheets don't
    # touch.
    step = 0.4 * R + 13
    flat = cap + [b for i, s in enumerate(sheets[::-1]) for b in moved(s, 0, -(i + 1) * step)]
    worn = lambda s: moved(turned(turned(one, 'z', s * 44), 'y', s * 7), s * (R + 58), -4, 104 - R * 0.3)
    return grounded(flat), lambda: worn(-1) + worn(1) + torso('#7d3b34')


@part(
    id='segmented_chest_plate',
    name='Segmented chest plate',
    cat='cosplay',
    sub='Armor',
    note='Glue the emblem on. ' + STRAP,
    blurb='Two halves for the chest and three bands for the waist, each small enough for a usual printer.',
    settings=[
        number('wide', 'Chest width', 320, 240, 350, 10, 'mm'),
        select('print', 'Print', 'chest', {'chest': 'The chest', 'waist': 'The waist'}),
        select(
            'emblem',
            'Emblem',
            'dragon',
            {'dragon': 'Dragon', 'crown': 'Crown', 'sun': 'Sun', 'wings': 'None'},
        ),
        color('steel', 'Steel', STEEL),
        color('trim', 'Edges', MUSTARD),
        color('art', 'Emblem color', RED),
    ],
    look={'tilt': 10, 'turn': 18},
)
def segmented_chest_plate(p):
    k = p.wide / 320
    high = 190.0

    def chest(u, v):
        """Returns points of the right half, from the middle (u = 0) to the arm (u = 1)."""
        top = 0.8 + 0.26 * np.exp(-(((u - 0.5) / 0.15) ** 2)) - 0.2 * np.clip((u - 0.6) / 0.4, 0, 1)
        z = high * v * top
        arm = 1 - 0.3 * np.clip(v - 0.4, 0, 1) ** 1.2
        x = 160 * u * arm * (0.84 + 0.16 * np.clip(v * 2, 0, 1))
        muscle = 20 * np.exp(-(((u - 0.46) / 0.3) ** 2 + ((v - 0.5) / 0.27) ** 2))
        y = -86 * np.sqrt(np.clip(1 - (u * 0.93) ** 2.4, 0.02, 1)) - muscle + 22 * v**2
        return x, y, z

    sub = lambda u0, u1, v0, v1, out: (
        lambda u, v: (lambda x, y, z: (x, y - out, z))(*chest(u0 + (u1 - u0) * u, v0 + (v1 - v0) * v))
    )
    half_ = [
        plate('Steel', p.steel, chest, 3.2, 44, 40),
        plate('Edges', p.trim, sub(0.0, 1, 0.945, 1.0, 2.0), 4, 44, 3),
        plate('Edges', p.trim, sub(0, 0.045, 0, 1, 2.0), 4, 3, 30),
        plate('Edges', p.trim, sub(0, 1, 0, 0.05, 2.0), 4, 44, 3),
    ]
    left = [b.mirrored() for b in half_]
    bands = []
    for i in range(3):

        def band(u, v, i=i):
            a = np.radians(-168 + 156 * u)
            r = 1 - 0.035 * i + 0.05 * (1 - v) * (i == 2)
            return 114 * r * np.cos(a), 80 * r * np.sin(a) + 4, 44 * v

        edge = lambda u, v, f=band: (lambda x, y, z: (x * 1.014, y * 1.02, z))(*f(u, 0.12 * v))
        studs = [
            ball('Edges', p.trim, tuple(np.ravel(np.array(band(np.array(u), np.array(0.6))))), 3.6, 14)
            for u in (0.16, 0.39, 0.61, 0.84)
        ]
        bands.append(
            [plate('Steel', p.steel, band, 3, 60, 8), plate('Edges', p.trim, edge, 3.6, 60, 3), *studs]
        )
    art = []
    if p.emblem != 'wings':
        art = stand(
            cake(
                [
                    (shape('shield', 62), 0, 5, 'Edges', {'top': 1.2}),
                    (emblem(p.emblem, 36, 40), 5, 8, 'Emblem', {'top': 0.6}),
                ],
                {'Edges': p.trim, 'Emblem': p.art},
            )
        )
    show = half_ + left
    for i, b in enumerate(bands):
        show += moved(b, 0, 0, -34 * (i + 1) + 2)
    show += moved(turned(art, 'x', 6), 0, -87, 82)
    worn = lambda: scaled(show + torso('#7d3b34'), k)
    if p.print == 'waist':
        return scaled(grounded([b for i, s in enumerate(bands) for b in moved(s, 0, 42 * i)]), k), worn
    # The halves of the chest plate print one behind the other. Next to each other, they would be too wide for
    # a print bed.
    lying = moved(turned(art, 'x', -90), 120, 60) if art else []
    low = min([b.points[:, 2].min() for b in lying] or [0])
    return scaled(grounded(moved(half_, -80) + moved(left, 80, 96) + moved(lying, 0, 0, -low)), k), worn


@part(
    id='emblem_round_shield',
    name='Round shield',
    cat='cosplay',
    sub='Props',
    blurb='Planks, an iron rim and a boss with your emblem around it. With a grip for the hand on the back.',
    note='Glue the grip onto the back. A costume piece: it stops no blows.',
    settings=[
        number('wide', 'Width', 215, 150, 250, 5, 'mm'),
        select(
            'emblem',
            'Emblems',
            'dragon',
            {'dragon': 'Dragons', 'bird': 'Ravens', 'star': 'Stars', 'leaf': 'Leaves'},
        ),
        color('wood', 'Planks', TEAL),
        color('iron', 'Rim and boss', STEEL),
        color('art', 'Emblem color', CREAM),
    ],
    look={'tilt': 10, 'turn': 24},
)
def emblem_round_shield(p):
    r = p.wide / 2
    form = circle(r)
    lines = inter(
        union(*[move(rect(1.4, 3 * r), x, 0) for x in np.linspace(-r * 0.76, r * 0.76, 7)]),
        offset(form, -r * 0.09),
    )
    rivets = [q for i in range(16) for q in spin(move(circle(r * 0.024), 0, r * 0.945), 22.5 * i)]
    # Two emblems face each other. In a ring around the middle of the shield, some would be upside down.
    arts = both(move(emblem(p.emblem, r * 0.6, r * 0.86), r * 0.56, 0))
    bow = lambda x, y, d: r * 0.1 * np.sqrt(np.clip(1 - (np.hypot(x, y) / r) ** 2, 0, 1))
    face = cake(
        [
            (form, 0, 6, 'Planks', {'lift': bow, 'grid': r / 30}),
            (diff(form, offset(form, -r * 0.11)), 6, 9, 'Iron', {'top': 1}),
            (lines, 5, 99, None),
            (soften(diff(arts, lines), 0.5, 0), 6, 7.6, 'Emblem', {'top': 0.4}),
            (rivets, 9, 10.6, 'Iron', {'top': 0.8}),
            (diff(circle(r * 0.29), circle(r * 0.2)), 6, 8.6, 'Iron', {'top': 0.8}),
        ],
        {'Planks': p.wood, 'Iron': p.iron, 'Emblem': p.art},
    )
    a = np.linspace(0, np.pi / 2, 16)
    boss = lathe(
        'Iron',
        p.iron,
        [
            (0, 6),
            (r * 0.21, 6),
            *np.column_stack([r * 0.21 * np.cos(a), 8 + r * 0.1 + r * 0.17 * np.sin(a)])[:-1],
            (0, 8 + r * 0.27),
        ],
        64,
    )
    # The grip has a fixed size, because a hand is as wide behind a small shield as behind a large one.
    bar = cake(
        [
            (rect(130, 22, 9), 0, 7, 'Grip', {'top': 2, 'foot': 1}),
            (both(move(rect(18, 22, 5), 56, 0)), 7, 42, 'Grip', {'top': 0.6}),
        ],
        {'Grip': BROWN},
    )
    return [*face, boss] + moved(bar, 0, -r - 20), stand([*face, boss])
