"""Wands, blades and blasters for costumes."""

import numpy as np
from kit.cake import cake, dome
from kit.colors import BROWN, CREAM, MUSTARD, RED, TEAL
from kit.hull import crystal
from kit.outline import circle, curve, ngon, polygon, rect, stroke
from kit.outlines import emblem, shape
from kit.place import grounded, moved, scaled, stand, turned
from kit.solid import ball, lathe, rod, tube
from kit.work import both, diff, inter, move, offset, soften, spin, union

from .registry import part
from .settings import color, number, select

STEEL = '#b4bac6'


@part(
    id='wizard_staff_topper_and_cap',
    name='Wizard staff topper and cap',
    cat='cosplay',
    sub='Props',
    blurb='Roots that hold a crystal, and a cap for the other end. Push both on a broomstick and the staff is done.',
    note='Print with a brim. A drop of glue or a small screw keeps it on the stick.',
    settings=[
        number('stick', 'Stick width', 25, 16, 35, 0.5, 'mm'),
        number('high', 'Height', 170, 110, 220, 5, 'mm'),
        color('wood', 'Roots', '#8a5a34'),
        color('crystal', 'Crystal', '#3fc7c0'),
        color('band', 'Bands', MUSTARD),
    ],
    look={'tilt': 8, 'turn': 12},
)
def wizard_staff_topper_and_cap(p):
    r, k = p.stick / 2 + 0.3, p.high / 170
    sleeve = lathe(
        'Roots',
        p.wood,
        [
            (r, 0),
            (r + 4.2, 0),
            (r + 4.6, 20),
            (r + 5.4, 44 * k),
            (r + 2, 54 * k),
            (0, 54 * k),
            (0, 50 * k),
            (r, 40 * k),
        ],
        72,
        lambda a, q, z: np.where(q > r + 1, q + 0.8 * np.cos(9 * a + z * 0.09), q),
        3,
    )
    out = [sleeve]
    for i in range(5):
        a0 = 2 * np.pi * i / 5
        pts = []
        for t in np.linspace(0, 1, 9):
            a = a0 + 1.15 * t
            q = (
                (r - 1)
                + 21 * k * np.sin(np.pi * min(t * 0.94 + 0.05, 1)) ** 1.1 * (1 - 0.2 * t)
                - (r - 4) * t**2.2
            )
            pts.append((q * np.cos(a), q * np.sin(a), (42 + 122 * t) * k))
        out.append(tube('Roots', p.wood, curve(pts, 6), [8 * k, 6 * k, 4.6 * k, 1.6], 18))
    out += [crystal('Crystal', p.crystal, 13 * k, 76 * k, 6, 0.36).moved(0, 0, 51 * k)]
    out += [
        crystal('Crystal', p.crystal, 6 * k, 32 * k, 6, 0.4)
        .turned('y', 16)
        .turned('z', a)
        .moved(8 * k * np.cos(np.radians(a)), 8 * k * np.sin(np.radians(a)), 51 * k)
        for a in (30, 150, 270)
    ]
    band = lambda z: lathe(
        'Bands', p.band, [(r + 2, z - 2.6), (r + 6.2, z + 1.6), (r + 6.2, z + 5.6), (r + 2, z + 7)], 72
    )
    out += [band(7), band(29 * k)]
    cap = [
        lathe('Bands', p.band, [(0, 0), (r - 2, 0), (r + 3, 7), (r + 3, 34), (r, 34), (r, 8), (0, 8)], 64),
        lathe('Roots', p.wood, [(r + 2, 24.6), (r + 4.4, 27), (r + 4.4, 31), (r + 2, 32)], 64),
    ]
    stick = [rod('Stick', '#c99b66', (0, 0, -70), (0, 0, 20), r - 0.4)]
    return out + moved(cap, 3 * r + 34 * k), out + stick + moved(cap, 2 * r + 34 * k, -20, -70)


@part(
    id='spiral_wood_look_wand',
    name='Twisted wooden wand',
    cat='cosplay',
    sub='Props',
    blurb='A wand as if grown: a spiral of bark, a carved grip and a knot at its end. Every one chooses its own witch.',
    note='Prints lying on a narrow flat side: turn that away from the audience.',
    settings=[
        number('long', 'Length', 235, 160, 250, 5, 'mm'),
        number('twist', 'Turns', 5, 1, 9),
        select('end', 'End', 'knot', {'knot': 'Knot', 'gem': 'Gem', 'star': 'Star'}),
        color('wood', 'Wood', BROWN),
        color('trim', 'Rings and end', MUSTARD),
    ],
    look={'tilt': 40, 'turn': 40},
)
def spiral_wood_look_wand(p):
    L = p.long - {'knot': 15, 'gem': 17, 'star': 21}[p.end]
    g = L * 0.32

    def bark(a, q, z):
        grip = z < g
        spiral = np.cos(2 * (a - 2 * np.pi * p.twist * (z - g) / (L - g)))
        carve = np.cos(6 * a + z * 0.24) * 0.5
        return np.where(
            grip,
            q + carve,
            q + 1.25 * spiral * np.clip((L - z) / 60, 0.25, 1) + 0.25 * np.cos(7 * a + z * 0.5),
        )

    line = [
        (0, 0),
        (6.6, 0),
        (8.4, 8),
        (7.4, g * 0.5),
        (8.8, g - 4),
        (6.6, g + 4),
        (5.4, L * 0.6),
        (3, L - 3),
        (0, L),
    ]
    out = [lathe('Wood', p.wood, line, 56, bark, 1.2)]
    for z, r in ((5, 9.6), (g - 1, 10), (g + 5, 8.8)):
        out.append(
            lathe('Rings', p.trim, [(4, z - 2.2), (r - 1, z - 2), (r, z), (r - 1, z + 2), (4, z + 2.2)], 48)
        )
    if p.end == 'knot':
        out += [ball('Wood', p.wood, (0, 0, -4), (9, 9, 8), 28), ball('Rings', p.trim, (0, 0, -11), 4, 20)]
    elif p.end == 'gem':
        out.append(lathe('Rings', p.trim, [(0, 2), (5, 1), (8, -6), (5, -14), (0, -17)], 6))
    else:
        out += moved(
            stand(cake([(shape('star', 24), 0, 7, 'Rings', {'top': 1})], {'Rings': p.trim})), 0, 3.5, -9
        )
    # The wand gets thinner, so tilt it until its tip touches the print bed too.
    flat = moved(turned(out, 'y', 90 + np.degrees(np.arctan(2.6 / L))), 0, 0, 5)
    return grounded(flat), turned(out, 'y', 90)


@part(
    id='segmented_fantasy_sword',
    name='Fantasy sword in pieces',
    cat='cosplay',
    sub='Props',
    blurb='A sword of nearly a yard from a usual printer: blade pieces plug together, a tongue joins the grip through the guard.',
    note='Glue the joints. Edges stay blunt: it is a costume piece. Supports help in the pockets.',
    settings=[
        number('pieces', 'Blade pieces', 3, 2, 4),
        number('each', 'Length of a piece', 200, 120, 225, 5, 'mm'),
        number('wide', 'Blade width', 46, 36, 70, 2, 'mm'),
        color('blade', 'Blade', STEEL),
        color('guard', 'Guard', MUSTARD),
        color('grip', 'Grip', '#6b2530'),
        color('gem', 'Gem and runes', '#3f8fc7'),
    ],
    look={'tilt': 60, 'turn': 38},
    fits='Blade, Grip',
)
def segmented_fantasy_sword(p):
    w, L = p.wide, p.each
    tongue = 22.0
    pieces, show = [], []
    runes = ('moon', 'star', 'flame', 'sun')
    for i in range(p.pieces):
        tip = i == p.pieces - 1
        form = (
            polygon([(0, -w / 2), (L - w * 1.2, -w * 0.44), (L, 0), (L - w * 1.2, w * 0.44), (0, w / 2)])
            if tip
            else polygon([(0, -w / 2), (L, -w / 2), (L, w / 2), (0, w / 2)])
        )
        # Bevel only the long edges of the blade, so that the joints between its pieces stay flush.
        half_w = lambda x, t=tip: np.where(
            t & (x > L - w * 1.2),
            np.clip((L - x) / (w * 1.2), 0, 1) * w * 0.44,
            w / 2 - (w * 0.06 * x / L if t else 0),
        )
        ridge = lambda x, y, d, hw=half_w: 5.6 * np.clip((hw(x) - np.abs(y)) / (w * 0.3), 0, 1)
        sock = move(rect(2 * tongue, w * 0.42 + 0.5), 0, 0)
        tenon = move(rect(2 * tongue - 1, w * 0.42), L, 0)
        fuller = move(rect(L * (0.5 if tip else 0.86), w * 0.1, w * 0.05), L * (0.3 if tip else 0.5), 0)
        art = spin(shape(runes[i], w * 0.3), -90)
        deco = cake(
            [
                (diff(fuller, offset(move(art, L * 0.5), 3)), 9.2, 10.2, 'Blade'),
                (move(art, L * (0.42 if tip else 0.5)), 8.6, 10.4, 'Runes', {'top': 0.3}),
            ],
            {'Blade': '#8f97a6', 'Runes': p.gem},
        )
        # A pocket in the lower side of each blade piece takes the tongue of the next one.
        one = cake(
            [
                (diff(form, sock), 0, 4.3, 'Blade'),
                (form, 4.3, 4.6, 'Blade', {'lift': ridge, 'grid': 3.0}),
                *([(diff(tenon, form), 0, 4, 'Blade')] if not tip else []),
            ],
            {'Blade': p.blade},
        )
        pieces.append(one + deco)
        show += moved(one + deco, i * L)
    hilt = []
    # Flatten the guard on both sides, where the blade and the grip meet it.
    face, back = w * 0.12, -w * 0.46
    wing = diff(half_guard(w), move(rect(w, w + 0.6), face + w / 2, 0), move(rect(w, 25), back - w / 2, 0))
    hilt += cake(
        [
            (wing, 0, 16, 'Guard', {'top': 2.5, 'foot': 1}),
            (move(circle(w * 0.2), -w * 0.16, 0), 16, 17, 'Runes', {'lift': dome(5)}),
            (
                diff(move(circle(w * 0.28), -w * 0.16, 0), move(circle(w * 0.2), -w * 0.16, 0)),
                15,
                18.6,
                'Guard',
                {'top': 0.8},
            ),
            (rect(9 * w, w * 0.42 + 0.5), -1, 4.4, None),
        ],
        {'Guard': p.guard, 'Runes': p.gem},
    )
    long = 120
    reach = face - back + tongue - 0.5
    grip = cake(
        [
            (move(rect(long, 24, 6), -long / 2, 0), 0, 17, 'Grip', {'top': 5, 'foot': 2}),
            (union(move(rect(reach, w * 0.42), reach / 2 + 0.2, 0), rect(16, 18)), 0, 4, 'Grip'),
        ],
        {'Grip': p.grip},
    )
    wraps = cake(
        [
            (
                [q for i in range(9) for q in move(spin(rect(4.4, 27, 1.5), 14), -14 - i * 11.6, 0)],
                0,
                18.4,
                'Wrap',
                {'top': 4, 'foot': 1.6},
            )
        ],
        {'Wrap': '#8a3a46'},
    )
    knob = cake(
        [
            (move(ngon(8, 19), -long - 10, 0), 0, 19, 'Guard', {'top': 4, 'foot': 2}),
            (move(circle(8), -long - 10, 0), 18, 20, 'Runes', {'lift': dome(3)}),
        ],
        {'Guard': p.guard, 'Runes': p.gem},
    )
    handle = moved(grip + wraps + knob, back - 0.2)
    flat = (
        [b for i, q in enumerate(pieces) for b in moved(q, -L / 2, i * (w + 6))]
        + moved(turned(hilt, 'z', 90), 0, -w * 0.95)
        + moved(handle, 50, -w * 1.9 - 8)
    )
    both_ = moved(show, face + 0.2) + hilt + handle
    return flat, both_


def half_guard(w):
    """Half a guard, with wings on both sides of the blade."""
    up = [
        (-w * 0.5, 0),
        (-w * 0.44, w * 0.36),
        (-w * 0.3, w * 0.9),
        (w * 0.16, w * 1.5, 1),
        (w * 0.02, w * 1.0),
        (w * 0.14, w * 0.5),
        (w * 0.24, 0),
    ]
    down = [(x, -y, *more) for x, y, *more in up[-2:0:-1]]
    from kit.outline import blob

    return blob(up + down, 10)


@part(
    id='toy_scifi_blaster',
    name='Toy space blaster',
    cat='cosplay',
    sub='Props',
    blurb='Fins, rings and a glowing tank: a ray gun as the old comics drew it, printed in two halves.',
    note='Glue the halves together. Keep the tip orange and never point it at strangers: even a toy can be mistaken.',
    settings=[
        number('long', 'Length', 200, 140, 245, 5, 'mm'),
        color('body', 'Body', TEAL),
        color('trim', 'Fins and grip', CREAM),
        color('glow', 'Tank', RED),
        color('tip', 'Tip', '#f07a24'),
    ],
    look={'tilt': 18, 'turn': -14},
    size=lambda p: (p.long, None, None),
)
def toy_scifi_blaster(p):
    k = p.long / 183

    def side():
        """The left half lying on its cut face, drawn from the side: x towards the muzzle, y up."""
        out = []
        round_ = lambda name, tint, line, n=64: lathe(name, tint, line, n).turned('y', 90)
        belly = [(0, -62), (10, -62), (22, -54), (27, -34), (26, -8), (20, 18), (13, 34), (0, 34)]
        out.append(round_('Body', p.body, belly))
        out.append(round_('Trim', p.trim, [(0, 30), (9, 30), (8, 92), (0, 92)]))
        for x, r in ((40, 17), (52, 15), (64, 13), (76, 11.6)):
            out.append(
                round_(
                    'Body', p.body, [(0, x - 2.6), (r - 1, x - 2.6), (r, x), (r - 1, x + 2.6), (0, x + 2.6)]
                )
            )
        out.append(round_('Tip', p.tip, [(0, 90), (7, 90), (12.5, 99), (13, 104), (8, 112), (0, 113)]))
        out.append(round_('Trim', p.trim, [(0, -70), (9, -70), (11, -66), (11, -60), (0, -60)]))
        tank = ball('Tank', p.glow, (-16, 30, 0), (22, 11, 11), 36)
        out += [
            tank,
            *[
                tube(
                    'Trim',
                    p.trim,
                    [
                        (
                            -16 + dx,
                            30 + 11.4 * np.sqrt(max(0, 1 - (dx / 22) ** 2)) * np.cos(a),
                            11.4 * np.sqrt(max(0, 1 - (dx / 22) ** 2)) * np.sin(a),
                        )
                        for a in np.linspace(0, 2 * np.pi, 33)[:-1]
                    ],
                    1.5,
                    10,
                    closed=True,
                )
                for dx in (-9, 0, 9)
            ],
        ]
        fin = polygon([(-58, 12), (-30, 20), (-44, 46), (-66, 54), (-62, 32)])
        out += cake([(soften(fin, 2, 1), -3.4, 3.4, 'Trim', {'top': 1})], {'Trim': p.trim})
        grip = soften(polygon([(-46, -14), (-16, -20), (-26, -50), (-34, -78), (-64, -74), (-54, -44)]), 6, 3)
        out += cake(
            [
                (grip, -11, 11, 'Trim', {'top': 4}),
                (
                    [
                        q
                        for i in range(5)
                        for q in soften(
                            inter(
                                move(spin(rect(40, 2.6), 8), -45 - i * 2.6, -36 - i * 7.4), offset(grip, -4)
                            ),
                            0.6,
                            0,
                        )
                    ],
                    9,
                    12.4,
                    'Body',
                    {'top': 0.4},
                ),
            ],
            {'Trim': p.trim, 'Body': p.body},
        )
        guard = diff(
            soften(polygon([(-22, -18), (16, -14), (8, -42), (-28, -44)]), 8, 0),
            soften(polygon([(-18, -10), (10, -10), (3, -37), (-23, -39)]), 6, 0),
        )
        trigger = stroke(curve([(-8, -20), (-11, -28), (-6, -35)]), [6, 3.6])
        out += cake(
            [(guard, -4, 4, 'Body', {'top': 1}), (trigger, -3.4, 3.4, 'Tip', {'top': 0.8})],
            {'Body': p.body, 'Tip': p.tip},
        )
        out += cake(
            [
                (move(circle(11), -22, 0), 20, 28.4, 'Trim', {'top': 1}),
                (move(shape('lightning', 12, 14), -22, 0), 28.4, 30, 'Tip', {'top': 0.4}),
            ],
            {'Trim': p.trim, 'Tip': p.tip},
        )
        return out

    whole = side()
    # The blaster is symmetrical. To print half of it, simply flatten everything below the cut.
    left = grounded(whole)
    # Rotate the right half by 180 degrees, so that its grip fits next to the other half's muzzle.
    right = [b.scaled(-1, 1, 1).moved(43) for b in left]
    up = [b.turned('x', 90) for b in whole]
    other = [b.scaled(1, -1, 1) for b in up]
    return scaled(moved(left, 0, 48) + moved(right, 0, -48), k), scaled(up + other, k)


@part(
    id='belt_pouch_and_buckle',
    name='Belt pouch and buckle',
    cat='cosplay',
    sub='Props',
    blurb='A hard pouch that looks like stitched leather, for phone money and healing potions, with a buckle to match.',
    note='Glue the flap onto the front; the lid snaps on. Pouch and buckle slide onto your belt.',
    settings=[
        number('belt', 'Belt width', 40, 25, 60, 1, 'mm'),
        number('wide', 'Pouch width', 90, 70, 130, 5, 'mm'),
        select(
            'emblem', 'Emblem', 'dragon', {'dragon': 'Dragon', 'leaf': 'Leaf', 'sun': 'Sun', 'skull': 'Skull'}
        ),
        color('leather', 'Pouch', BROWN),
        color('metal', 'Buckle and emblem', MUSTARD),
        color('seam', 'Stitches', CREAM),
    ],
    look={'tilt': 24, 'turn': 18},
)
def belt_pouch_and_buckle(p):
    # The pouch must be high enough for the belt loops.
    w, h, d = p.wide, max(p.wide * 0.98, (p.belt + 19) / 0.9), 36.0
    base = soften(rect(w, d), 9, 0)
    # A bead on the rim of the lid snaps into a dent in the long walls.
    snap = rect(30, 99)
    body = cake(
        [
            (base, 0, h, 'Pouch', {'foot': 4}),
            (offset(base, -2.8), 3, 999, None),
            (inter(offset(base, -2.2), snap), h - 4.4, h - 2.8, None),
        ],
        {'Pouch': p.leather},
    )
    edge = soften(
        polygon(
            [
                (-w / 2 + 3, h - 2),
                (w / 2 - 3, h - 2),
                (w / 2 - 3, h * 0.55),
                (w * 0.16, h * 0.3),
                (-w * 0.16, h * 0.3),
                (-w / 2 + 3, h * 0.55),
            ]
        ),
        5,
        0,
    )
    stitches = lambda region, by, gap=6.4: dashes(offset(region, -by)[0], gap)
    art = move(emblem(p.emblem, w * 0.36, h * 0.36), 0, h * 0.66)
    pin = move(circle(5), 0, h * 0.36)
    flap = cake(
        [
            (edge, 0, 3, 'Flap', {'top': 1}),
            (stitches(edge, 4), 3, 3.9, 'Stitches', {'top': 0.3}),
            (art, 3, 4.8, 'Metal', {'top': 0.4}),
            (pin, 3, 7, 'Metal', {'top': 1.6}),
        ],
        {'Flap': shade(p.leather), 'Stitches': p.seam, 'Metal': p.metal},
    )
    panel = soften(rect(w - 12, h - 12), 6, 0)
    seam = stand(
        cake(
            [(diff(stitches(move(panel, 0, h / 2), 1), offset(edge, 1)), -1, 1, 'Stitches', {'top': 0.3})],
            {'Stitches': p.seam},
        ),
        0,
        -d / 2 + 0.1,
        0,
    )
    lid = cake(
        [
            (offset(base, 0.6), 0, 4, 'Flap', {'foot': 1.5}),
            (diff(offset(base, -3.1), offset(base, -5)), 4, 10, 'Flap'),
            (inter(diff(offset(base, -2.4), offset(base, -5)), snap), 7, 8, 'Flap'),
        ],
        {'Flap': shade(p.leather)},
    )
    loops_ = []
    for s in (-1, 1):
        side = polygon(
            [
                (0, h * 0.94),
                (9.4, h * 0.94 - 9.4),
                (9.4, h * 0.9 - p.belt - 10),
                (0, h * 0.9 - p.belt - 19),
                (0, h * 0.9 - p.belt - 12),
                (5.6, h * 0.9 - p.belt - 6.4),
                (5.6, h * 0.86 - 5),
                (0, h * 0.86 + 0.6),
            ]
        )
        loops_.append(
            cake([(side, 0, 14, 'Pouch')], {'Pouch': p.leather})[0]
            .turned('x', 90)
            .turned('z', 90)
            .moved(s * w * 0.27 - 7, d / 2 - 0.3, 0)
        )
    pouch = body + seam + loops_
    b = p.belt
    hoop = soften(rect(b + 26, b + 24), 10, 0)
    slot = both(move(rect(7, b + 3, 2), b / 2 + 3, 0))
    knot = emblem(p.emblem, b * 0.7)
    buckle = cake(
        [
            (hoop, 0, 4, 'Metal', {'top': 1.2, 'foot': 0.6}),
            (diff(hoop, offset(hoop, -4)), 4, 6.4, 'Metal', {'top': 1}),
            (knot, 4, 6.4, 'Pouch', {'top': 0.5}),
            (slot, -1, 99, None),
            (diff(dots_(hoop), offset(slot, 1)), 6.4, 7.6, 'Metal', {'top': 0.5}),
        ],
        {'Metal': p.metal, 'Pouch': p.leather},
    )
    front = stand(flap, 0, -d / 2 - 0.2, 0)
    shut = moved(turned(lid, 'x', 180), 0, 0, h + 4)
    return pouch + moved(lid, w + 12) + moved(flap, 0, -d / 2 - h - 8) + moved(
        buckle, w + 12, -d / 2 - b / 2 - 20
    ), pouch + front + shut + moved(turned(stand(buckle, 0, 0, b / 2 + 12), 'x', -14), w * 0.5 + b * 0.9, -14)


def dashes(line, gap):
    """Stitches along an outline."""
    step = np.hypot(*(np.roll(line, -1, 0) - line).T)
    way = np.concatenate([[0], np.cumsum(step)])
    n = int(way[-1] / gap)
    closed = np.vstack([line, line[:1]])
    at = lambda s: np.column_stack([np.interp(s % way[-1], way, closed[:, i]) for i in range(2)])
    return [q for i in range(n) for q in stroke(at(np.array([i, i + 0.55]) * way[-1] / n), 1.5)]


def dots_(region):
    line = offset(region, -2)[0]
    return [q for d in dashes(line, 9) for q in move(circle(1.1, 12), *d.mean(0))]


def shade(tint, by=0.78):
    return '#' + ''.join(f'{int(int(tint[i : i + 2], 16) * by):02x}' for i in (1, 3, 5))
