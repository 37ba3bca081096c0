"""Masks, helmets and crowns in real sizes."""

import numpy as np
from kit import field as f
from kit.body import extent
from kit.cake import cake, dome
from kit.colors import BROWN, CREAM, GREEN, INK, LILAC, MUSTARD, NIGHT, RED, TEAL
from kit.hull import crystal
from kit.outline import arc, blob, circle, curve, gear, half, polygon, rect, stroke
from kit.outlines import shape
from kit.people import head
from kit.place import grounded, moved, scaled, stand, stick, turned, wrapped
from kit.solid import ball, lathe, rod, tube
from kit.work import both, box, diff, inter, move, offset, soften, spin, union

from .registry import part
from .settings import check, color, number, select

STEEL = '#aab1be'
NOSE = 60
"""By how many mm a head with its nose is longer than it is wide. Helmets need the same extra length."""
FIT = 'Line the inside with foam. Smooth all edges, and mind that you see and breathe less below it.'


@part(
    id='crusader_bucket_helm',
    name='Crusader bucket helm',
    cat='cosplay',
    sub='Masks and headwear',
    note=FIT + ' Print with supports.',
    blurb='The great helm with a golden cross, narrow slits and a pattern of breathing holes. Prints on its flat top.',
    settings=[
        number('wide', 'Inner width', 180, 150, 195, 1, 'mm'),
        number('high', 'Height', 240, 200, 250, 5, 'mm'),
        color('steel', 'Steel', STEEL),
        color('cross', 'Cross', MUSTARD),
    ],
    look={'tilt': 10, 'turn': 24},
)
def crusader_bucket_helm(p):
    r, h = p.wide / 2 + 3.4, p.high
    long = 2 * np.pi * r
    # The helmet is as wide at the bottom as at the eyes, so that a head fits through. Its length is limited
    # to 240 mm, because more wouldn't fit on a printer.
    deep = (min(p.wide + NOSE, 240) / 2 + 3.4) / (1.01 * r)

    def wall(a, z):
        u = np.clip(z / h, 0.48, 1)
        oval = 1 + (deep - 1) * np.sin(a) ** 2
        return (
            r
            * oval
            * (0.95 + 0.06 * np.sin(np.pi * np.clip(u * 1.04, 0, 1)) - 0.1 * np.clip((u - 0.62) / 0.38, 0, 1))
        )

    # The top of the wearer's head touches the lid of the helmet, with a little foam in between. The eyes are
    # halfway down the head.
    eye = h - 5 - 0.65 * p.wide
    slits = [move(rect(62, 8, 3), s * 43, eye) for s in (-1, 1)]
    holes = [
        q
        for s in (-1, 1)
        for i in range(5)
        for j in range(4)
        if i + j < 7
        for q in move(circle(2.6, 14), s * (22 + i * 12), eye * (0.26 + j * 0.125 + (i % 2) * 0.06))
    ]
    upright = union(
        move(rect(17, h), 0, h / 2),
        move(rect(168, 23), 0, eye),
        both(move(rect(9, 34, 3), 84, eye)),
    )
    cross = diff(upright, *[offset(s, 0.1) for s in slits])
    rivets = [
        q
        for y in [eye * t for t in (0.2, 0.5, 0.8)] + [eye + (h - eye) * t for t in (0.25, 0.5, 0.8)]
        for q in move(circle(3), 0, y)
    ]
    body = wrapped(
        [
            (move(rect(long, h), 0, h / 2), 0, 3.4, 'Steel'),
            (cross, 3.4, 5.8, 'Cross'),
            (rivets, 5.8, 7.4, 'Cross'),
            (move(rect(long, 6), 0, h * 0.745), 3.4, 5, 'Steel'),
            (union(*slits), -9, 99, None),
            (holes, -9, 99, None),
        ],
        {'Steel': p.steel, 'Cross': p.cross},
        (r, lambda a, z: wall(a, z) - 3.4),
        0,
        5,
    )
    oval = [
        np.column_stack([wall(a, h) * np.cos(a), wall(a, h) * np.sin(a)])
        for a in [np.linspace(0, 2 * np.pi, 97)[:-1]]
    ]
    lid = cake(
        [(oval, h - 3, h, 'Steel'), (union(rect(17, 400), rect(400, 17)), h, h, 'Cross')],
        {'Steel': p.steel, 'Cross': p.cross},
    )
    helm = [
        b.mapped(lambda q: np.column_stack([q[:, 0], q[:, 1], np.clip(q[:, 2], 0, h)])) for b in body
    ] + lid
    return turned(helm, 'x', 180, (0, 0, h / 2)), helm


@part(
    id='scifi_visor_helmet',
    name='Space helmet with visor',
    cat='cosplay',
    sub='Masks and headwear',
    note=FIT + ' Print with supports. Print the visor by itself, in clear PETG, and glue it in.',
    blurb="A smooth pilot's helmet with a wide visor, ear pods and an antenna.",
    settings=[
        number('wide', 'Inner width', 185, 155, 205, 1, 'mm'),
        select('print', 'Print', 'helmet', {'helmet': 'The helmet', 'visor': 'The visor'}),
        check('antenna', 'Antenna', True),
        color('shell', 'Shell', CREAM),
        color('visor', 'Visor and ear lights', '#e8862c'),
        color('trim', 'Trim', NIGHT),
        color('stripe', 'Stripes', RED),
    ],
    look={'tilt': 10, 'turn': 24},
)
def scifi_visor_helmet(p):
    k = (p.wide / 2 + 4) / 100
    # Limit the length of the helmet to what fits on a printer.
    deep = min(p.wide + NOSE, 231) / 192
    R, H = 100.0, 232.0

    def radius(z):
        t = np.clip((z - 112) / 120, -1, 1)
        upper = R * np.sqrt(np.clip(1 - np.clip(t, 0, 1) ** 2.2, 0, 1))
        # The lower part of the helmet is hardly narrower than the middle, because a head must fit through.
        lower = R * (1 - 0.02 * np.clip(-t, 0, 1) ** 1.6)
        return np.where(z > 112, upper, lower)

    zs = np.concatenate([np.linspace(0, 200, 34), 232 - 32 * (1 - np.linspace(0.06, 1, 14)) ** 2])
    outer = [(float(radius(z)), z) for z in zs[:-1]] + [(0, H)]
    inner = [(max(float(radius(z)) - 4, 0), z) for z in zs[:-1] if radius(z) > 24]
    # `wrapped` makes the wall, because it has an opening for the face. `lathe` makes the dome above it.
    edge = 196.0
    form = half([(0, 38), (40, 37), (74, 28), (88, 6), (78, -20), (44, -38), (0, -44)], 10)
    around = lambda q: np.column_stack([q[:, 0] * R / radius(q[:, 1] + 126), q[:, 1] + 126])
    long = 2 * np.pi * R
    out = wrapped(
        [
            (move(rect(long, edge), 0, edge / 2), 0, 4, 'Shell'),
            ([around(q) for q in offset(form, -4)], -9, 99, None),
        ],
        {'Shell': p.shell},
        (R, lambda a, z: radius(z) - 4),
        0,
        4,
    )
    dome_ = [q for q in outer if q[1] > edge] + [(0, H - 5)] + [q for q in inner[::-1] if q[1] > edge]
    ring_ = [(float(radius(edge)) - 4, edge - 0.4), (float(radius(edge)), edge - 0.4)]
    out.append(lathe('Shell', p.shell, ring_ + dome_, 112))
    # The visor is a separate piece that the frame holds.
    frame = cake([(diff(offset(form, 8), form), -1, 5, 'Trim', {'top': 1.6})], {'Trim': p.trim})
    pane = cake(
        [
            (offset(form, -0.4), 0.6, 3.6, 'Visor', {'top': 1.4}),
            (move(rect(130, 3, 1), 0, 22), 3.6, 4.1, 'Shine'),
        ],
        {'Visor': p.visor, 'Shine': '#ffd9a8'},
    )
    frame, visor = (stick(b, lambda z: radius(np.asarray(z, float)), 126) for b in (frame, pane))
    out += frame
    collar = lathe('Trim', p.trim, [(94, 0), (103, 0), (105, 4), (105, 12), (101, 16), (94, 16)], 96)
    out.append(collar)
    mouth = cake(
        [
            (move(rect(66, 26, 9), 0, 0), -1, 5, 'Trim', {'top': 1.6}),
            (
                [q for i in range(5) for q in move(rect(5, 15, 2), (i - 2) * 10.5, 0)],
                5,
                6.4,
                'Stripes',
                {'top': 0.5},
            ),
        ],
        {'Trim': p.trim, 'Stripes': p.stripe},
    )
    out += stick(mouth, lambda z: radius(np.asarray(z, float)), 46)
    stripe = cake([(move(rect(16, 60, 3), 0, 0), -1, 2, 'Stripes', {'top': 0.6})], {'Stripes': p.stripe})
    out += (
        stick(stripe, lambda z: radius(np.asarray(z, float)), 199)
        + stick(
            cake([(rect(10, 44, 3), -1, 2, 'Stripes')], {'Stripes': p.stripe}),
            lambda z: radius(np.asarray(z, float)),
            190,
            -68,
        )
        + stick(
            cake([(rect(10, 44, 3), -1, 2, 'Stripes')], {'Stripes': p.stripe}),
            lambda z: radius(np.asarray(z, float)),
            190,
            -112,
        )
    )
    for s in (-1, 1):
        pod = [
            lathe('Trim', p.trim, [(0, 0), (32, 0), (32, 8), (26, 14), (0, 14)], 56),
            lathe('Stripes', p.stripe, [(0, 13), (19, 13), (17, 18), (0, 18)], 48),
            lathe('Lights', p.visor, [(0, 17), (9, 17), (8, 21), (0, 21)], 8),
        ]
        out += moved(turned(pod, 'y', s * 90), s * 95, 6, 112)
    if p.antenna:
        out += [
            rod('Trim', p.trim, (108, 10, 122), (112, 14, 214), 3, 2),
            ball('Stripes', p.stripe, (112, 14, 216), 6, 20),
        ]
    helm, visor = ([b.scaled(k, deep, k) for b in bodies] for bodies in (out, visor))
    if p.print == 'visor':
        # Flatten the visor slightly where it stands on the print bed.
        return grounded(moved(visor, 0, 90, -extent(visor)[0][2] - 1)), helm + visor
    return grounded(helm), helm + visor


@part(
    id='brass_steampunk_goggles',
    name='Steampunk goggles',
    cat='cosplay',
    sub='Masks and headwear',
    blurb='Brass rims with gears, rivets and side vents, to wear on your forehead. The lenses snap in, a leather strap goes through the slots.',
    note='For looks only: these are no safety goggles.',
    settings=[
        number('lens', 'Lens width', 50, 40, 60, 0.5, 'mm'),
        number('apart', 'Between the eyes', 68, 62, 80, 1, 'mm'),
        color('brass', 'Brass', '#c8923a'),
        color('copper', 'Gears and screws', '#8f4f2c'),
        color('glass', 'Lenses', '#2f8f86'),
    ],
    look={'tilt': 30, 'turn': 16},
)
def brass_steampunk_goggles(p):
    r, x = p.lens / 2, max(p.apart, p.lens + 15) / 2
    a = np.linspace(0, 2 * np.pi, 9)[:-1]
    # The goggles print with the side towards the face down, so that the lenses look up.
    cups = []
    for s in (-1, 1):
        line = [
            (r + 7, 0),
            (r + 6, 1),
            (r + 4.4, 12),
            (r + 4.4, 18),
            (r + 7, 20.6),
            (r + 7, 27),
            (r + 4, 29),
            (r + 0.5, 29),
            # The lens snaps in behind this lip.
            (r - 0.5, 26),
            (r - 0.5, 24.8),
            (r + 0.3, 24),
            (r + 0.3, 22),
            (r - 2, 20),
            (r + 1, 12),
            (r + 3.4, 0),
        ]
        cups.append(lathe('Brass', p.brass, line, 96).moved(s * x))
        cups += [
            ball(
                'Copper',
                p.copper,
                (s * x + (r + 4.6) * np.cos(q), (r + 4.6) * np.sin(q), 28.4),
                (1.9, 1.9, 1.3),
                14,
            )
            for q in a + 0.39
        ]
        vents = [
            ball(
                'Copper',
                p.copper,
                (s * x + (r + 5) * np.cos(q), (r + 5) * np.sin(q), 11),
                (2.4, 2.4, 3.4),
                14,
            )
            for q in np.radians((60, 90, 120, 240, 270, 300))
        ]
        cups += vents
        strap = cake(
            [(diff(rect(16, 30, 4), rect(5, 24, 1.5)), 0, 5, 'Brass', {'top': 1, 'foot': 0.4})],
            {'Brass': p.brass},
        )
        cups += moved(strap, s * (x + r + 12), 0, 0)
    bridge = tube('Brass', p.brass, curve([(-x + r + 3, 4, 9), (0, 8, 13), (x - r - 3, 4, 9)]), 4)
    cog = cake(
        [
            (diff(gear(12, 1.9, 0), circle(4)), 0, 3.4, 'Copper', {'top': 0.5}),
            (circle(3), 0, 4.4, 'Brass', {'top': 0.8}),
        ],
        {'Copper': p.copper, 'Brass': p.brass},
    )
    small = cake([(diff(gear(9, 1.6, 0), circle(2.6)), 0, 3.2, 'Copper', {'top': 0.5})], {'Copper': p.copper})
    deco = moved(cog, x + r * 0.98, r * 0.72, 28) + moved(small, x + r * 0.46, r * 1.12, 28.4)
    post = [
        rod('Brass', p.brass, (x + r * 0.98, r * 0.72, 0), (x + r * 0.98, r * 0.72, 28.6), 4.2),
        rod('Brass', p.brass, (x + r * 0.98, r * 0.72, 18), (x + r * 0.98, r * 0.72, 28.2), 3, 12.4),
        rod('Brass', p.brass, (x + r * 0.46, r * 1.12, 20), (x + r * 0.46, r * 1.12, 28.6), 1, 8.6),
    ]
    body = cups + [bridge] + deco + post
    loose = [
        lathe('Lens', p.glass, [(0, 0), (r - 0.2, 0), (r - 0.2, 1.6), (0, 2.4)], 64).moved(
            s * (r + 4), -2 * r - 22
        )
        for s in (-1, 1)
    ]
    glass = [
        lathe('Lens', p.glass, [(0, 22.4), (r, 22.4), (r, 24), (0, 25.4)], 64).moved(s * x) for s in (-1, 1)
    ]
    # For the picture: the goggles pushed up onto the forehead, with the strap around the head.
    a = np.radians(np.linspace(-48, 228, 60))
    band = tube(
        'Strap',
        BROWN,
        np.column_stack([87 * np.cos(a), 6 + 100 * np.sin(a), 0 * a]),
        1,
        section=rect(2.6, 22, 1),
    )
    worn = [b.turned('x', 90).scaled(0.9).moved(0, -76, 0) for b in body + glass] + [band]
    return body + loose, lambda: moved(turned(worn, 'x', -18), 0, 0, 58) + head(hair='#5a3a26')


@part(
    id='filigree_masquerade_mask',
    name='Filigree masquerade mask',
    cat='cosplay',
    sub='Masks and headwear',
    blurb='Swirls like lace around the eyes and a jewel on the forehead. Light enough for a whole ball.',
    note='Prints flat; warm it in hot water and bend it gently to your face. Tie it with a ribbon.',
    settings=[
        number('wide', 'Width', 175, 140, 200, 5, 'mm'),
        number('thick', 'Thickness', 2.4, 1.6, 4, 0.2, 'mm'),
        color('lace', 'Lace', NIGHT),
        color('edge', 'Edges and swirls', MUSTARD),
        color('jewel', 'Jewels', RED),
    ],
    look={'tilt': 8, 'turn': 14},
    thin=0.13,
)
def filigree_masquerade_mask(p):
    k = p.wide / 175
    right = [
        (0, 20),
        (14, 34),
        (30, 46),
        (52, 50),
        (74, 62),
        (92, 70, 1),
        (86, 44),
        (80, 14),
        (66, -16),
        (44, -28),
        (22, -24),
        (9, -10),
        (0, -6),
    ]
    form = half(right, 10)
    eye = both(blob([(14, 2), (28, 15), (48, 17), (62, 8, 1), (50, -6), (30, -9)], 10))
    rim = diff(offset(eye, 3.4), eye)
    swirl = lambda x, y, r, a, s=1: stroke(
        [
            (
                x + s * r * (1 - t) ** 0.9 * np.cos(np.radians(a) + s * 7.4 * t),
                y + r * (1 - t) ** 0.9 * np.sin(np.radians(a) + s * 7.4 * t),
            )
            for t in np.linspace(0, 0.93, 34)
        ],
        [3, 1.8],
    )
    lines = union(
        swirl(68, 34, 15, 200),
        swirl(44, 33, 12, 250, -1),
        swirl(22, 25, 10, 200),
        swirl(71, 8, 10, 100, -1),
        swirl(52, -17, 9, 60),
        swirl(30, -16, 7, 120, -1),
        stroke(curve([(62, 8), (72, 24), (80, 46), (90, 66)]), [3, 2]),
        stroke(curve([(6, 8), (16, 20), (34, 24), (56, 26), (66, 20)]), [2.4, 2]),
    )
    lines = inter(both(lines), offset(form, -0.6))
    edge = diff(form, offset(form, -2.6))
    # Holes between the swirls make the mask look like lace.
    from kit.outline import scatter

    dots = [q for x, y in scatter(offset(form, -6), 7.2, seed=5) for q in move(circle(1.9, 12), x, y)]
    holes = diff(dots, offset(union(lines, rim), 0.9))
    ties = both(move(circle(2.2), 78.5, 34))
    gem = union(
        move(circle(5.4, squash=1.5), 0, 17), both(union(move(circle(2.6), 14, 33), move(circle(2.2), 66, 8)))
    )
    t = p.thick
    out = cake(
        [
            (form, 0, t, 'Lace'),
            (holes, -1, 99, None),
            (union(edge, lines, rim), 0.6, t + 1.4, 'Edges', {'top': 0.5}),
            (offset(gem, 1.4), 0.6, t + 1.6, 'Edges', {'top': 0.4}),
            (gem, t + 0.4, t + 1.8, 'Jewels', {'lift': dome(2.4)}),
            (eye, -1, 99, None),
            (ties, -1, 99, None),
        ],
        {'Lace': p.lace, 'Edges': p.edge, 'Jewels': p.jewel},
    )
    out = [b.scaled(k, k, 1) for b in out]
    return out, lambda: stick(out, 98, 6) + moved(head(hair='#7a2f3a'), 0, -10, 0)


@part(
    id='kitsune_fox_mask',
    name='Kitsune fox mask',
    cat='cosplay',
    sub='Masks and headwear',
    note=FIT + ' Tie an elastic through the holes. Print lying, with supports inside.',
    blurb='The clever fox of the shrine: pointed ears, slanted eyes and painted signs in red and gold.',
    settings=[
        number('wide', 'Width', 165, 130, 190, 5, 'mm'),
        color('mask', 'Mask', '#f6efe2'),
        color('red', 'Signs', RED),
        color('gold', 'Gold', MUSTARD),
        color('ink', 'Nose and lines', INK),
    ],
    look={'tilt': 56, 'turn': -12},
)
def kitsune_fox_mask(p):
    k = p.wide / 164
    ear = f.blend(6, f.rod((50, 78, 4), (66, 136, 10), 22, 5), f.rod((34, 70, 10), (64, 130, 10), 13, 4))
    snout = f.rod((0, -24, 34), (0, -46, 82), 23, 11)
    brow = f.egg((30, 30, 46), (26, 11, 11), f.turned(z=24))
    cheek = f.egg((44, -12, 20), (28, 26, 22), f.turned(z=30))
    solid = f.blend(
        12,
        f.egg((0, 20, 0), (78, 70, 54)),
        f.egg((0, -32, 0), (48, 44, 30)),
        f.mirrored(ear),
        snout,
        f.mirrored(brow),
        f.mirrored(cheek),
    )
    eye = f.mirrored(upright(blob([(15, 6), (30, 16), (54, 27, 1), (44, 10), (28, 3)]), 12))
    dip = f.mirrored(f.egg((55, 104, 24), (10, 22, 9), f.turned(z=-14)))
    whole = f.cut(solid, dip, soft=4)
    band = f.mirrored(f.rod((58, 14, 9), (110, 14, 9), 3))
    shell = f.cut(whole, f.grown(whole, -3.8), eye, band)
    low, high = (-96, -96, 0), (96, 150, 104)
    out = [f.skin('Mask', p.mask, f.above(shell), low, high, 1.8)]

    def paint(name, tint, region, proud=0.8):
        mark = upright(region, 5)
        skin_ = f.cut(f.common(f.grown(whole, proud), mark), f.grown(whole, -1.6), eye)
        x0, y0, x1, y1 = box(region)
        one = f.whole(f.skin(name, tint, f.above(skin_), (x0 - 3, y0 - 3, 0), (x1 + 3, y1 + 3, 104), 1.2), 4)
        out.extend([one, one.mirrored()] if x0 > 1 else [one])

    around_eye = diff(
        blob([(10, 4), (28, 22), (64, 38, 1), (50, 8), (28, -4)]),
        blob([(14, 6), (30, 17), (54, 28, 1), (45, 9), (28, 2)]),
    )
    whisk = union(
        stroke(curve([(30, -26), (44, -25), (60, -16)]), [6, 2]),
        stroke(curve([(27, -38), (36, -40), (46, -36)]), [5, 2]),
    )
    ears = blob([(47, 88), (56, 84), (64, 122, 1)])
    for sign in (around_eye, whisk, ears):
        paint('Signs', p.red, sign)
    flame = union(move(shape('drop', 13, 30), 0, 56), both(move(spin(shape('drop', 9, 20), -28), 12, 49)))
    paint('Gold', p.gold, flame)
    nose = f.egg((0, -47, 93), (8, 6.4, 5))
    out.append(f.skin('Nose', p.ink, nose, (-12, -60, 84), (12, -36, 102), 0.9))
    return [b.scaled(k) for b in out]


def upright(region, low):
    """Returns a field (see kit/field.py): the region extruded upwards from the height `low`. Distances are
    looked up in a grid, because a mask needs millions of them."""
    from kit.plane import distance, inside

    x0, y0, x1, y1 = box(region)
    xs, ys = np.arange(x0 - 6, x1 + 7), np.arange(y0 - 6, y1 + 7)
    flat = np.stack(np.meshgrid(xs, ys, indexing='ij'), 2).reshape(-1, 2)
    far = distance(flat, region, 9.0)
    far = np.where(inside(flat, region), -far, far).reshape(len(xs), len(ys))

    def field(q):
        u = np.clip(q[:, 0] - xs[0], 0, len(xs) - 1.001)
        v = np.clip(q[:, 1] - ys[0], 0, len(ys) - 1.001)
        i, j = u.astype(int), v.astype(int)
        s, t = u - i, v - j
        d = (far[i, j] * (1 - s) + far[i + 1, j] * s) * (1 - t) + (
            far[i, j + 1] * (1 - s) + far[i + 1, j + 1] * s
        ) * t
        beyond = np.hypot(q[:, 0] - xs[0] - u, q[:, 1] - ys[0] - v)
        return np.maximum(d + beyond, low - q[:, 2])

    return field


@part(
    id='plague_doctor_beak_mask',
    name='Plague doctor mask',
    cat='cosplay',
    sub='Masks and headwear',
    note=FIT + ' Glue the glasses in. Print lying, with supports inside; the holes take an elastic.',
    blurb='The long beak, round glasses and stitched seams. Put dried lavender inside, as they did.',
    settings=[
        number('wide', 'Width', 160, 130, 185, 5, 'mm'),
        number('beak', 'Beak length', 145, 70, 160, 5, 'mm'),
        color('leather', 'Leather', '#5b3a26'),
        color('brass', 'Brass', '#c8923a'),
        color('glass', 'Glasses', '#3a6f66'),
    ],
    look={'tilt': 8, 'turn': 48},
)
def plague_doctor_beak_mask(p):
    k = p.wide / 156
    B = p.beak / k
    line = [(0, -12, 26), (0, -16, 36 + B * 0.3), (0, -32, 38 + B * 0.68), (0, -66, 40 + B)]
    radii = [44, 32, 19, 5]
    beak = f.chain(curve(line, 5), radii, 4)
    solid = f.blend(10, f.egg((0, 4, 0), (76, 92, 50)), beak, f.mirrored(f.egg((33, 26, 36), (24, 22, 12))))
    holes = f.mirrored(f.rod((33, 26, 0), (33, 26, 90), 15.5))
    air = f.mirrored(
        lambda q: np.min(
            [f.rod((0, -30 - i * 2.4, 54 + i * 9), (60, -30 - i * 2.4, 54 + i * 9), 2)(q) for i in range(3)],
            0,
        )
    )
    band = f.mirrored(f.rod((56, 8, 9), (110, 8, 9), 3))
    shell = f.cut(solid, f.grown(solid, -3.8), holes, air, band)
    top = 60 + B
    out = [f.skin('Leather', p.leather, f.above(shell), (-92, -100, 0), (92, 110, top), 1.6)]

    def height(x, y):
        z = np.arange(140, 0, -0.5)
        return z[np.argmax(solid(np.column_stack([np.full_like(z, x), np.full_like(z, y), z])) < 0)]

    z = height(33, 26)
    ring_ = [
        lathe('Brass', p.brass, [(14, -5), (21, -5), (21, 3), (19, 6), (16, 6), (14, 3)], 56),
        *[
            ball('Brass', p.brass, (18 * np.cos(a), 18 * np.sin(a), 5.6), (2, 2, 1.4), 12)
            for a in np.arange(6) * np.pi / 3
        ],
    ]
    for s in (-1, 1):
        out += moved(ring_, s * 33, 26, z)
    path = [(0, y, height(0, y) + 0.4) for y in np.arange(88, 20, -6)]
    out.append(tube('Leather', p.leather, path, 2.4, 12))
    for y in np.arange(84, 22, -10):
        out.append(
            tube(
                'Brass',
                p.brass,
                [(-5, y, height(-5, y) + 1), (0, y, height(0, y) + 3), (5, y, height(5, y) + 1)],
                1.2,
                10,
            )
        )
    c = curve(line, 9)
    for i in (7, 12, 17, 22):
        way = c[i + 1] - c[i - 1]
        way /= np.linalg.norm(way)
        r = np.interp(i / (len(c) - 1), [0, 1 / 3, 2 / 3, 1], radii) + 0.7
        u = np.array((1.0, 0, 0))
        v = np.cross(way, u)
        a = np.linspace(0, 2 * np.pi, 41)[:-1]
        out.append(
            tube(
                'Brass',
                p.brass,
                c[i] + r * (np.cos(a)[:, None] * u + np.sin(a)[:, None] * v),
                1.5,
                10,
                closed=True,
            )
        )
    glass = [
        lathe('Glass', p.glass, [(0, -1), (15, -1), (15, 1), (0, 4)], 48).moved(s * 33, 26, z)
        for s in (-1, 1)
    ]
    loose = [
        lathe('Glass', p.glass, [(0, 0), (15, 0), (15, 1.6), (0, 2.6)], 48).moved(s * 20, -120)
        for s in (-1, 1)
    ]

    def worn():
        # The doctor's black hat and hood make the mask easy to recognize.
        hood = [ball('Hood', '#2b2a33', (0, 0, -34), (88, 104, 66), 40)]
        hat = lathe('Hat', '#23222a', [(0, 0), (150, 0), (152, 4), (92, 8), (84, 76), (0, 80)], 72)
        up = turned(scaled(out + glass + hood, k), 'x', 84)
        return up + [hat.scaled(k).moved(0, 24 * k, 70 * k)]

    return scaled(out + loose, k), worn


@part(
    id='pointed_elf_ear_tips',
    name='Elf ear tips',
    cat='cosplay',
    sub='Masks and headwear',
    blurb='A pair of tips that slip over your own ears. Try them on, paint them in your skin color, speak fluent forest.',
    note='Print in soft TPU for a long evening. Size 100 % fits most grown-up ears. Print standing, with supports.',
    settings=[
        number('size', 'Size', 100, 75, 125, 5, '%'),
        number('tip', 'Length of the tip', 46, 12, 70, 2, 'mm'),
        color('skin', 'Color', '#e8b58f'),
        check('ring', 'With an ear cuff', True),
        color('cuff', 'Cuff', MUSTARD),
    ],
    look={'tilt': 8, 'turn': 0},
    thin=0.06,
)
def pointed_elf_ear_tips(p):
    k = p.size / 100
    t = p.tip / k
    # Below its widest place, the ear tip goes straight down, so that the wearer's own ear fits in.
    wide = lambda shape, z: lambda q: shape(np.column_stack([q[:, :2], np.maximum(q[:, 2], z)]))
    outer = f.blend(
        5,
        wide(f.egg((0, 0, 17), (18.6, 8.5, 21)), 17),
        f.rod((3, 0, 26), (10 + t * 0.16, 2, 36 + t), 9.5, 1.7),
    )
    rim = f.chain(
        curve(
            [
                (-15, -6.6, 4),
                (-15.5, -7, 18),
                (-9, -8, 31),
                (2 + t * 0.1, -5.6, 38 + t * 0.4),
                (8 + t * 0.16, -0.6, 34 + t),
            ],
            6,
        ),
        [2.6, 2.4, 1.5],
        1,
    )
    fold = f.chain(curve([(8, -6.6, 8), (8, -8, 20), (2, -8.6, 29), (4, -7, 37)], 5), [1.8, 1.4], 1)
    bowl = f.egg((-2, -11, 17), (7, 4.2, 11))
    whole = f.cut(f.blend(2.4, outer, rim, fold), bowl, soft=2)
    inside = f.blend(
        5, wide(f.egg((0, 1.4, 14), (16.2, 5.8, 19)), 14), f.rod((3, 1, 24), (6, 1.4, 34), 5.4, 2)
    )
    # The wearer's ear is attached to the head from 15 mm below its top. Without this slit, the tip would sit
    # only on the part above.
    slit = f.egg((-19, 1.4, 0), (10, 4.6, 18))
    hollow = f.cut(whole, f.common(f.grown(inside, -0.4), f.grown(outer, -1.8)), slit)
    ear = [f.whole(f.skin('Ears', p.skin, f.above(hollow), (-24, -16, 0), (30 + t * 0.2, 16, 44 + t), 0.75))]
    if p.ring:
        a = np.linspace(0, 2 * np.pi, 41)[:-1]
        z = 33 + t * 0.18
        x = 4 + t * 0.04
        ear += [
            tube(
                'Cuff',
                p.cuff,
                np.column_stack([x + 11.4 * np.cos(a), 9.6 * np.sin(a) - 0.6, z + d + 2.4 * np.cos(a)]),
                1.2,
                12,
                closed=True,
            )
            for d in (0, 3.4)
        ]
        ear.append(ball('Jewel', GREEN, (x - 1, -10.8, z + 1.6), 2.6, 16))
    ear = [b.scaled(k) for b in ear]
    other = [b.mirrored() for b in ear]
    lobe = ball('Own ear', p.skin, (-2 * k, 0, 3 * k), (14 * k, 6 * k, 20 * k))
    worn = lambda bodies, s: moved(turned([*bodies, lobe], 'y', s * 16), s * 74, -2, -18)
    return moved(ear, 30 * k) + moved(
        other, -30 * k
    ), lambda: worn(ear, 1) + worn(other, -1) + head(p.skin, '#c98a3c', ears=False)


def headband(tint, inner=140.0, wide=9.0, name='Band', seats=()):
    """A slightly springy headband that prints lying flat. `seats`: angles at which it gets small plates to
    glue something onto."""
    r = inner / 2
    plates = []
    for a in seats:
        # Turn each plate to the normal of the oval, so that it faces outwards.
        x, y = r * np.cos(np.radians(a)), r * 1.18 * np.sin(np.radians(a))
        out = np.degrees(np.arctan2(y / 1.18**2, x))
        plates.append(
            (move(spin(move(rect(4, 26, 1), 2.4), out), x, y), 0, 26, name, {'top': 0.8, 'foot': 0.6})
        )
    path = [(x * 1.0, y * 1.18) for x, y in arc(r, -42, 222, 60)]
    return cake(
        [
            (
                union(
                    stroke(path, [3.4, 4.6, 3.4]), move(circle(3.4), *path[0]), move(circle(3.4), *path[-1])
                ),
                0,
                wide,
                name,
                {'top': 0.8, 'foot': 0.6},
            ),
            *plates,
        ],
        {name: tint},
    )


@part(
    id='curved_horns_headband',
    name='Horned headband',
    cat='cosplay',
    sub='Masks and headwear',
    blurb='Ribbed horns that curl back from a springy headband. Demon, ram or dragon: the rest is up to you.',
    note='Glue the horns onto the two plates of the band. Print them with supports.',
    settings=[
        number('head', 'Headband width', 140, 115, 160, 1, 'mm'),
        number('long', 'Horn length', 100, 50, 150, 5, '%'),
        select('style', 'Horns', 'ram', {'ram': 'Curled', 'demon': 'Upright'}),
        color('horn', 'Horns', '#4a3340'),
        color('tip', 'Rings', MUSTARD),
        color('band', 'Band', INK),
    ],
    look={'tilt': 10, 'turn': 16},
    fits='Head, Horns',
)
def curved_horns_headband(p):
    k = p.long / 100
    if p.style == 'ram':
        t = np.linspace(0, 1, 46)
        a = np.radians(180 - 400 * t)
        q = 37 * (1 - 0.62 * t)
        path = np.column_stack([q * np.cos(a), -26 * t, q * np.sin(a)])
        path = path - path[0]
    else:
        path = curve([(0, 0, 0), (14, 0, 26), (22, -2, 56), (12, -8, 88), (2, -12, 104)], 12)
    path = path * k
    if p.style == 'ram':
        # The horn curls back below its root. Without this straight neck, it would end inside the head.
        path = np.concatenate([[(0, 0, z) for z in range(0, 16, 4)], path + (0, 0, 16)])
    n = len(path)
    u = np.linspace(0, 1, n)
    thick = 14.5 * (1 - u) ** 0.8 + 1.4
    fine = np.linspace(0, n - 1, 130)
    path = np.column_stack([np.interp(fine, np.arange(n), path[:, i]) for i in range(3)])
    u = fine / (n - 1)
    thick = np.interp(fine, np.arange(n), thick) * (1 + 0.07 * np.sin(u * 92)) * (0.75 + 0.25 * min(k, 1.2))
    horn = [tube('Horns', p.horn, path, thick, 28, ends='flat')]
    way = path[9] - path[5]
    way /= np.linalg.norm(way)
    side = np.cross(way, (0, 1, 0.2))
    side /= np.linalg.norm(side)
    other = np.cross(way, side)
    a = np.linspace(0, 2 * np.pi, 41)[:-1]
    r = thick[7] * 1.04
    horn.append(
        tube(
            'Rings',
            p.tip,
            path[7] + r * (np.cos(a)[:, None] * side + np.sin(a)[:, None] * other),
            2.2,
            12,
            closed=True,
        )
    )
    at = np.radians(56)
    band = headband(p.band, p.head, seats=(56, 124))
    top = p.head / 2 * 1.18
    up = moved(stand(band), 0, 13, p.head * 0.4)
    lean = 90 - np.degrees(np.arctan2(np.sin(at) / 1.18, np.cos(at)))
    x, z = p.head / 2 * np.cos(at), top * np.sin(at) + p.head * 0.4
    foot = np.radians(90 - lean)
    right = moved(turned(horn, 'y', lean), x + 4.3 * np.cos(foot), 0, z + 4.3 * np.sin(foot))
    show = lambda: (
        up
        + right
        + [b.mirrored() for b in right]
        + [b.scaled(p.head / 158).moved(0, 4, p.head * 0.2) for b in head(hair='#8a3b32')]
    )
    # The horns print lying down. Flatten their undersides slightly, so that they stick to the print bed.
    lying = turned(horn, 'x', 90)
    low, high = extent(lying)
    flat = grounded(moved(lying, 4 - low[0], extent(band)[0][1] - 8 - high[1], -low[2] - 1.5))
    return band + flat + [b.mirrored() for b in flat], show


@part(
    id='pointed_fantasy_crown',
    name='Fantasy crown',
    cat='cosplay',
    sub='Masks and headwear',
    blurb='High points, pearls and stones all around. Heavy is the head, light is the crown.',
    settings=[
        number(
            'head',
            'Head width',
            175,
            140,
            200,
            1,
            'mm',
            hint='Measure around your head and divide by 3.3: 575 mm make 174.',
        ),
        number('high', 'Height', 78, 45, 120, 1, 'mm'),
        number('points', 'Points', 10, 6, 14),
        color('gold', 'Crown', MUSTARD),
        color('stone', 'Stones', RED),
        color('pearl', 'Pearls', CREAM),
    ],
    look={'tilt': 18, 'turn': 10},
)
def pointed_fantasy_crown(p):
    r = p.head / 2 + 2.6
    long = 2 * np.pi * r
    n, h = p.points, p.high
    s = long / n
    low = h * 0.32
    parts, holes, gems = [], [], []
    tips = []
    for i in range(n):
        x = (i + 0.5) * s - long / 2
        top = h if i % 2 == 0 else h * 0.74
        parts.append(
            soften(
                polygon(
                    [
                        (x - s * 0.5, low - 1),
                        (x - s * 0.16, low + (top - low) * 0.4),
                        (x, top),
                        (x + s * 0.16, low + (top - low) * 0.4),
                        (x + s * 0.5, low - 1),
                    ]
                ),
                0.6,
                0,
            )
        )
        holes.append(move(shape('drop', s * 0.17, (top - low) * 0.36), x, low + (top - low) * 0.2))
        gems.append((x, i))
        tips.append((x / r, top))
    form = union(*parts)
    body = wrapped(
        [(form, 0, 2.8, 'Crown'), (union(*holes), -1, 99, None)],
        {'Crown': p.gold},
        (r, lambda a, z: r + 0.12 * z),
        0,
        4,
        0,
    )
    out_ = lambda z: r + 0.12 * z
    body.append(
        lathe(
            'Crown',
            p.gold,
            [
                (out_(0), 0),
                (out_(0) + 4.6, 0),
                (out_(4) + 4.6, 3.4),
                (out_(5) + 2.8, 5.4),
                (out_(low) + 2.8, low - 4.6),
                (out_(low) + 4.4, low - 3),
                (out_(low) + 4.4, low - 0.6),
                (out_(low) + 3, low),
                (out_(low), low),
            ],
            140,
        )
    )
    stones = []
    for x, i in gems:
        a = np.degrees(x / r)
        q, far = x / r, r + 4.4 + 0.06 * low
        gem = lathe(
            'Stones' if i % 2 == 0 else 'Second stones',
            p.stone if i % 2 == 0 else TEAL,
            [(0, -2), (low * 0.22, -2), (low * 0.22, 0), (low * 0.12, 1.8), (0, 1.8)],
            4 if i % 2 else 28,
        )
        rim = lathe(
            'Crown',
            p.gold,
            [(low * 0.19, -2.4), (low * 0.3, -2.4), (low * 0.3, 0.4), (low * 0.27, 1), (low * 0.19, 1)],
            4 if i % 2 else 28,
        )
        stones += [
            b.turned('y', 90).turned('z', a).moved(far * np.cos(q), far * np.sin(q), low * 0.52)
            for b in (gem, rim)
        ]
    pearls = [
        ball(
            'Pearls',
            p.pearl,
            ((r + 0.12 * z + 1.4) * np.cos(a), (r + 0.12 * z + 1.4) * np.sin(a), z),
            3.4,
            20,
        )
        for a, z in tips
    ]
    crown = [b.scaled(0.97, 1.08, 1) for b in grounded(body + stones + pearls)]
    k = p.head / 188
    return crown, lambda: moved(crown, 0, 4 * k, 56 * k) + [b.scaled(k) for b in head(hair=BROWN)]


@part(
    id='crystal_spike_tiara',
    name='Crystal tiara',
    cat='cosplay',
    sub='Masks and headwear',
    blurb='Crystals grow from the forehead to the temples on a band that springs. For ice queens and moon witches.',
    note='Translucent filament catches the light.',
    settings=[
        number('head', 'Head width', 150, 120, 170, 1, 'mm'),
        number('high', 'Longest crystal', 62, 30, 100, 2, 'mm'),
        number('count', 'Crystals', 13, 7, 17, 2),
        color('crystal', 'Crystals', '#9fd3e6'),
        color('second', 'Second color', LILAC),
        color('band', 'Band', '#c9ced8'),
    ],
    look={'tilt': 16, 'turn': 10},
)
def crystal_spike_tiara(p):
    r = p.head / 2
    path = [(x, y) for x, y in arc(r, -205, 25, 70)]
    band = cake(
        [
            (
                union(stroke(path, [3.4, 6, 3.4]), move(circle(3.2), *path[0]), move(circle(3.2), *path[-1])),
                0,
                8,
                'Band',
                {'top': 0.8, 'foot': 0.5},
            )
        ],
        {'Band': p.band},
    )
    out, m = list(band), p.count // 2
    for i in range(-m, m + 1):
        u = abs(i) / m
        a = -90 + i * 66 / m
        h = p.high * (1 - 0.72 * u**0.9) * (1 if i % 2 == 0 else 0.72)
        size = 5.6 * (1 - 0.36 * u)
        tint, name = (p.crystal, 'Crystals') if i % 2 == 0 else (p.second, 'Second crystals')
        one = crystal(name, tint, size, h, 6, 0.32).turned('z', i * 23).turned('x', 5)
        lean = one.turned('y', i * 14 / m)
        # Tilt each crystal away from the face and to its own side.
        out.append(lean.moved(r * np.cos(np.radians(a)), r * np.sin(np.radians(a)), 1.4))
        if i % 2:
            out.append(
                crystal('Crystals', p.crystal, size * 0.62, h * 0.5, 6, 0.34)
                .turned('x', 16)
                .moved((r + 4) * np.cos(np.radians(a)), (r + 4) * np.sin(np.radians(a)), 1.6)
            )
    worn = [b.scaled(1, 1.16, 1).turned('x', -14).moved(0, 2, 60) for b in grounded(out)]
    return grounded(out), lambda: worn + head(hair='#3f3a52')
