"""Parts for the tent, the tarp and the campfire."""

import numpy as np
from kit.body import scrapless
from kit.cake import cake
from kit.colors import CREAM, INK, MOSS, MUSTARD, NIGHT, RED, TEAL
from kit.household import side
from kit.outline import arc, blob, circle, curve, polygon, rect, stroke
from kit.outlines import shape
from kit.place import moved, row, stand, turned
from kit.solid import ball, block, loft, tube
from kit.work import both, diff, inter, move, offset, soften, spin, union

from .car import lantern
from .registry import part
from .settings import color, number, select

ORANGE = '#e0703a'


def cord(points, radius=1.8, tint=CREAM, speck=None):
    """For pictures: a cord through points in space. `speck`: color of small spots on it."""
    line = curve(points, 14)
    out = [tube('Cord', tint, line, radius, 12)]
    if speck:
        out += [ball('Speck', speck, q, radius * 1.12, 10) for q in line[2::5]]
    return out


@part(
    id='guyline_tensioner',
    name='Guyline tensioner set',
    cat='outdoor',
    sub='Camping',
    blurb='Slide it up and the tent stands tight, even after a wet night. Bright little runners that nobody trips over; a set for one tent.',
    note='PETG or ASA stands the sun. Print solid.',
    settings=[
        number('line', 'Line thickness', 3, 1.5, 6, 0.5, 'mm'),
        number('long', 'Length', 42, 32, 70, 1, 'mm'),
        number('count', 'Pieces', 6, 1, 10),
        color('one', 'Tensioners', ORANGE),
        color('two', 'Second color', MUSTARD),
    ],
    look={'tilt': 48, 'turn': 24},
)
def guyline_tensioner(p):
    L, r = p.long, p.line / 2 + 0.5
    k = L / 42
    body = [
        a * k
        for a in blob(
            [(-21, 0), (-15, 7.4), (0, 5), (15, 8.4), (21, 0), (15, -8.4), (0, -5), (-15, -7.4)], 10
        )
    ]
    body = offset(body, max(0, r + 2.2 - 5 * k))
    slot = union(
        move(circle(r), -L * 0.33), move(circle(r), L * 0.33), stroke([(-L * 0.06, 0), (L * 0.06, 0)], 2 * r)
    )
    thick = 6 + p.line
    one = lambda i: cake(
        [(body, 0, thick, f'Tensioner {i}', {'top': 1.6, 'foot': 0.8}), (slot, -1, 99, None)],
        {f'Tensioner {i}': (p.one, p.two)[i - 1]},
    )
    pieces = [one(1 + i % 2) for i in range(p.count)]
    flat = [b for i, q in enumerate(pieces) for b in moved(q, (i % 2) * (L + 6), -(i // 2) * (24 * k + r))]
    a, b, c = -L * 0.33, 0, L * 0.33
    t = thick
    line = cord(
        [
            (-L * 1.5, 8, 2),
            (a - 12, 2, t + 3),
            (a, 0, t + 1),
            (a, 0, -2.6),
            (b, 0, -2.4),
            (b, 0, t + 2),
            (c, 0, t + 2.4),
            (c, 0, -2),
            (c + 20, -2, 0),
            (L * 1.5, -8, 2),
        ],
        p.line / 2,
        CREAM,
        TEAL,
    )
    rest_ = [
        b
        for i, q in enumerate(pieces[1:4])
        for b in moved(turned(q, 'z', 20 - 24 * i), (i - 1) * (L + 4), -26 * k - 6)
    ]
    return flat, moved(pieces[0] + line, 0, 0, 3.4) + rest_


@part(
    id='tent_peg_y',
    name='Y tent pegs',
    cat='outdoor',
    sub='Camping',
    blurb='Three ribs hold where thin wire pegs pull out: sand, wet grass, forest floor. The broad head keeps the line on and your palm whole.',
    note='Print solid, lying as they are, in PETG. For soft ground; push or tap them in gently.',
    settings=[
        number('long', 'Length', 150, 110, 230, 5, 'mm'),
        number('rib', 'Rib width', 13, 10, 20, 0.5, 'mm'),
        number('count', 'Pegs', 4, 1, 8),
        color('one', 'Pegs', ORANGE),
        color('two', 'Second color', MUSTARD),
    ],
    look={'tilt': 20, 'turn': 22},
)
def tent_peg_y(p):
    c, L = p.rib, p.long
    above = move(rect(400, 400), 0, 200)
    section = inter(
        union(stroke([(0, c), (0, c * 1.75)], 3.6), stroke([(-c - 3, -3), (0, c), (c + 3, -3)], 4)), above
    )
    head = inter(offset(section, 3), above)
    head = soften(union(head, polygon([(-c - 4, 0), (c + 4, 0), (0, c * 1.75 + 3)])), 2, 0)
    xs = [*np.linspace(0, L - 34, 6), L - 22, L - 10, L]
    sizes = [1] * 6 + [0.72, 0.4, 0.12]
    ring_ = section[0]
    rings = [
        np.column_stack([np.full(len(ring_), x), ring_[:, 0] * k, ring_[:, 1] * k]) for x, k in zip(xs, sizes)
    ]
    pegs = []
    for i in range(p.count):
        name, tint = (f'Peg {i % 2 + 1}', (p.one, p.two)[i % 2])
        cap = cake([(head, 0, 4.4, name, {'top': 1, 'foot': 1})], {name: tint})
        pegs.append([loft(name, tint, rings)] + [b.turned('x', 90).turned('z', 90).moved(-4) for b in cap])
    flat = [b for i, q in enumerate(pegs) for b in moved(q, 0, i * (2 * c + 14))]
    # For the picture: one peg in the ground with a line up to a tent, and another one in the grass.
    top = (L - 34) * 0.6
    stump = [loft('Peg 1', p.one, rings[:4]), *pegs[0][1:]]
    upright = [b.turned('y', 90).turned('z', 90).turned('x', 8).moved(-52, -40, top - 8) for b in stump]
    grass = cake(
        [
            (
                soften(
                    union(circle(120, squash=0.8), move(circle(60), 96, 40), move(circle(54), -90, 22)), 0, 20
                ),
                -14,
                0,
                'Grass',
                {'top': 5},
            )
        ],
        {'Grass': MOSS},
    )
    cloth = cake(
        [
            (polygon([(-74, 0), (74, 0), (0, 128)]), 0, 120, 'Tent', {'top': 2, 'foot': 2}),
            (polygon([(-30, 0), (30, 0), (0, 92)]), 119, 120.6, 'Door'),
            (polygon([(-1.6, 0), (1.6, 0), (0, 90)]), 120.6, 121.6, 'Tent'),
        ],
        {'Tent': TEAL, 'Door': CREAM},
    )
    tent = [b.turned('x', 90).turned('z', 24).moved(34, 92) for b in cloth]
    z = top - 17
    line = cord(
        [
            (-52, -36 + c, z - 6),
            (-52 - c - 4, -40, z),
            (-52, -46 - c, z + 2),
            (-47 + c, -40, z + 1),
            (-30, -22, z + 12),
            (0, -18, 100),
            (22, -20, 126),
        ],
        2,
        CREAM,
        RED,
    )
    spare = [b for i, q in enumerate(pegs[1:2]) for b in moved(turned(q, 'z', -14), -L * 0.24, -92, 0)]
    return flat, upright + grass + tent + line + spare


@part(
    id='lantern_s_hook',
    name='Lantern S-hook',
    cat='outdoor',
    sub='Camping',
    blurb="Hangs the lantern from a branch, a line or the tent's loop. The lower end curls in, so nothing jumps off in the wind.",
    note='PETG, solid, lying flat. Up to 2 kg.',
    settings=[
        number('top', 'Upper opening', 34, 10, 60, 1, 'mm'),
        number('low', 'Lower opening', 16, 8, 40, 1, 'mm'),
        number('thick', 'Thickness', 9, 6, 14, 0.5, 'mm'),
        number('count', 'Hooks', 2, 1, 6),
        color('hook', 'Hooks', MUSTARD),
    ],
    look={'tilt': 12, 'turn': 26, 'wall': True},
)
def lantern_s_hook(p):
    t, a, b = p.thick, (p.top + p.thick) / 2, (p.low + p.thick) / 2
    # The upper bow opens to the left, the lower one to the right. They meet on the line x = 0.
    upper = np.vstack([(-2 * a, -0.3 * a), arc(a, 180, -8, 30) + (-a, 0)])
    lower = arc(b, 172, 400, 30) + (b, -a * 0.5 - b - 12)
    line = np.concatenate([upper, curve([upper[-1], (0, -a * 0.5 - 2), lower[0]], 8)[1:-1], lower])
    # The upper knob sticks out from the end of the hook. So a rail as thick as the opening still fits in.
    knobs = [move(circle(t * 0.62), x, y) for x, y in (line[0] - (t * 0.18, 0), line[-1])]
    region = union(stroke(line, t), *knobs)
    one = cake(
        [(region, 0, t * 0.9, 'Hook', {'top': min(2, t * 0.25), 'foot': min(1.6, t * 0.2)})], {'Hook': p.hook}
    )
    up = stand(one, 0, t * 0.45)
    branch = [
        tube(
            'Branch',
            '#7a5233',
            curve(
                [
                    (-a - 4, -80, a * 0.1 - 6),
                    (-a, 0, a - t / 2 - min(a - t / 2, 13) - 0.2),
                    (-a + 6, 80, a * 0.3 + 4),
                ]
            ),
            [10, min(a - t / 2, 13), 9],
            20,
        ),
        tube('Branch', '#7a5233', curve([(-a, 20, a * 0.3), (-a - 26, 44, a + 24)]), [6, 3], 14),
    ]
    leaf = [
        b.turned('x', 60).moved(-a - 34, 46, a + 30)
        for b in cake([(shape('leaf', 99, 34), 0, 1.6, 'Leaf', {'top': 0.6})], {'Leaf': MOSS})
    ]
    bottom = -a * 0.5 - 12 - 2 * b + t / 2
    hung = moved(turned(lantern(), 'z', 90), b, 0, bottom + 2)
    return row([one] * p.count, 6) if p.count < 4 else row([one] * 3, 6) + moved(
        row([one] * (p.count - 3), 6), 0, 2 * a + 2 * b + 30
    ), up + branch + leaf + hung


@part(
    id='cord_winder',
    name='Cord winder',
    cat='outdoor',
    sub='Camping',
    blurb='Up to ten meters of line without a knot. Wind it around the belly, clip the end into the tail and throw it into the pack.',
    settings=[
        select('style', 'Shape', 'fish', {'fish': 'Fish', 'bone': 'Bone', 'plain': 'Plain'}),
        number('long', 'Length', 110, 70, 180, 5, 'mm'),
        number('line', 'Line thickness', 2, 1.5, 7, 0.5, 'mm'),
        color('winder', 'Winder', TEAL),
    ],
    look={'tilt': 52, 'turn': 22},
)
def cord_winder(p):
    L, r = p.long, p.line / 2 + 0.1
    k = L / 110
    if p.style == 'fish':
        body = [
            a * k
            for a in blob(
                [
                    (-55, 0),
                    (-44, 16),
                    (-24, 24),
                    (-10, 14),
                    (14, 13),
                    (30, 15),
                    (52, 28, 1),
                    (47, 0, 1),
                    (52, -28, 1),
                    (30, -15),
                    (14, -13),
                    (-10, -14),
                    (-24, -24),
                    (-44, -16),
                ],
                10,
            )
        ]
    elif p.style == 'bone':
        body = soften(
            union(
                rect(70 * k, 24 * k),
                *[move(circle(17 * k), x * 39 * k, y * 14 * k) for x in (-1, 1) for y in (-1, 1)],
            ),
            0,
            5,
        )
    else:
        body = soften(
            diff(rect(L, 52 * k, 8), *[move(rect(54 * k, 30 * k, 9), 0, y * 28 * k) for y in (-1, 1)]), 4, 0
        )
    cut = lambda x, y, a: union(move(circle(r * 1.05), x, y), move(spin(move(rect(14, r * 1.5), 7), a), x, y))
    eye = move(circle(3.6 * k), -40 * k, 5 * k) if p.style == 'fish' else []
    notches = (
        [cut(44 * k, 15 * k, 60), cut(-30 * k, -16 * k, -110)]
        if p.style == 'fish'
        else [cut(44 * k, 16 * k, 50), cut(-44 * k, -16 * k, 230)]
    )
    ring_hole = move(circle(3), 40 * k, -9 * k) if p.style == 'fish' else move(circle(3), 40 * k, -12 * k)
    one = scrapless(
        cake(
            [
                (body, 0, 5, 'Winder', {'top': 1.4, 'foot': 0.6}),
                (union(eye, ring_hole, *notches), -1, 99, None),
            ],
            {'Winder': p.winder},
        ),
        30,
    )
    # For the picture: fishing line in many turns that cross slightly.
    w, n = 15 * k, int(44 * k / p.line)
    path = []
    for i in range(n * 2):
        x = -6 * k + (i % n) * p.line * 0.96 + (2 if i >= n else 0)
        lift = 2.5 + r * (1 + (i >= n) * 1.6)
        path += [
            (x, -w - lift * 0.6, 2.5),
            (x + 0.6, -w * 0.7, 2.5 + lift),
            (x + 1.4, w * 0.7, 2.5 + lift),
            (x + 2, w + lift * 0.6, 2.5),
            (x + 2, w * 0.7, 2.5 - lift),
            (x + 2.4, -w * 0.7, 2.5 - lift),
        ]
    wound = tube('Cord', ORANGE, curve(path, 4), r * 0.94, 10)
    end = tube(
        'Cord',
        ORANGE,
        curve(
            [path[-1], (40 * k, 4 * k, 7.4), (45 * k, 16 * k, 5), (60 * k, 34 * k, 2), (88 * k, 30 * k, 0)]
        ),
        r * 0.94,
        10,
    )
    return one, [*one, wound, end]


REACH = 22.0
"""Distance in mm from the root of a buckle's arms to their catches. Shorter arms would break."""
HOUSE = REACH + 12


def buckle(wide, male, female, slot, loops=False):
    """Returns the two halves of a side-release buckle as they print. The arms snap into the windows of the
    housing."""
    W = wide + 11.0
    a, T = W / 2, 9.0
    # `throat`: half the width of the opening; `x`: outer faces of the arms inside it. The arms bend by 2.4
    # mm.
    throat = a - 3
    x = throat - 0.4
    arm = stroke([(x - 1.1, -2), (x - 1.1, REACH + 4)], 2.2, 'flat')
    barb = polygon(
        [
            (x - 2.2, REACH),
            (x + 2.4, REACH),
            (x + 2.4, REACH + 1.6),
            (x - 0.9, REACH + 9),
            (x - 2.2, REACH + 9),
        ]
    )
    # Straps are rarely narrower than their nominal width, and slots print slightly too narrow. So make the
    # slot wider.
    eye = lambda y: move(rect(wide + 1, slot, min(slot, 3) / 2 - 0.05), 0, y)
    tail = (
        union(move(rect(W, 2 * slot + 11, 3), 0, -slot - 8))
        if not loops
        else move(rect(W, slot + 9, 5), 0, -slot / 2 - 7)
    )
    holes = (
        union(eye(-7 - slot / 2), eye(-11 - slot * 1.5))
        if not loops
        else move(rect(wide, slot, slot / 2 - 0.1), 0, -7 - slot / 2)
    )
    root = soften(union(move(rect(W, 9, 2), 0, -4.5), both(arm), tail), 0, 1.6)
    # The corners of the catches stay sharp. With round corners, they would slip out.
    plug = diff(union(root, both(barb)), holes)
    one = cake([(plug, 0, T - 4.4, 'Buckle', {'top': 0.6, 'foot': 0.3})], {'Buckle': male})
    # Recesses for two fingers. The wall stays thick where it holds the catches.
    grips = [move(circle(15), s * (throat + 13.6), REACH + 9) for s in (-1, 1)]
    house = soften(diff(move(rect(W + 1, HOUSE), 0, HOUSE / 2), *grips), 1.5, 2)
    back = move(rect(W, slot + 9, 4), 0, HOUSE + slot / 2 + 2)
    # A rib in the middle of the housing supports its top while it prints.
    room = diff(
        union(
            move(rect(2 * throat, REACH + 20), 0, REACH / 2),
            move(rect(W + 20, 10.6), 0, REACH + 4.9),
            # Room for the round corners at the roots of the arms
            move(rect(2 * throat + 3.4, 4), 0, -0.2),
        ),
        move(rect(2.4, 99), 0, 50.5),
    )
    other = cake(
        [
            (union(house, back), 0, T, 'Housing', {'top': 1, 'foot': 0.6}),
            (room, 2, T - 2, None),
            (eye(HOUSE + 1.6 + slot / 2), -1, 99, None),
        ],
        {'Housing': female},
    )
    return one, other


@part(
    id='webbing_buckle',
    name='Webbing buckle',
    cat='outdoor',
    sub='Camping',
    blurb='A real side-release buckle for backpack, dog coat or luggage strap. It clicks shut, opens with two fingers, and matches your color.',
    note="PETG, nylon or ABS; PLA breaks at the arms. Never for climbing, child seats or other safety uses. Supports help below the strap's slots.",
    settings=[
        number('strap', 'Strap width', 25, 15, 50, 1, 'mm'),
        number('slot', 'Slot height', 4, 3, 6, 0.5, 'mm', hint='Room for the strap, folded once.'),
        color('plug', 'Plug', MUSTARD),
        color('house', 'Housing', NIGHT),
    ],
    look={'tilt': 50, 'turn': 28},
)
def webbing_buckle(p):
    one, other = buckle(p.strap, p.plug, p.house, p.slot)
    apart = 14
    show = moved(one, 0, 0, 2.3) + moved(other, 0, apart)
    band = lambda y0, y1: block('Strap', RED, p.strap - 1, abs(y1 - y0), 2, 0.2, (0, (y0 + y1) / 2, 3.6))
    loop = lambda y, s: (
        [band(y, y + s * 70)]
        + side(
            'Strap',
            RED,
            stroke(curve([(y + s * 9, 7), (y, 8), (y - s * 3.4, 4.6), (y, 1.4), (y + s * 9, 3)]), 1.6),
            p.strap - 1,
        )
    )
    return one + moved(other, p.strap + 20), show + loop(-7 - p.slot - 2, -1) + loop(
        apart + HOUSE + p.slot + 3, 1
    )


@part(
    id='paracord_buckle',
    name='Paracord bracelet buckle',
    cat='outdoor',
    sub='Camping',
    blurb='The small click buckle for bracelets woven from paracord, with round bars that are kind to the cord.',
    note='PETG or nylon. A bracelet must not hold body weight. Supports help in its slots.',
    settings=[
        number('cord', 'Cord thickness', 4, 2, 6, 0.5, 'mm'),
        number('wide', 'Room for cords', 15, 12, 25, 1, 'mm'),
        color('plug', 'Plug', ORANGE),
        color('house', 'Housing', INK),
    ],
    look={'tilt': 44, 'turn': 26},
)
def paracord_buckle(p):
    one, other = buckle(p.wide, p.plug, p.house, p.cord + 1, loops=True)
    # For the picture: a woven bracelet that lies in a circle, with the open buckle in front.
    r, R = p.cord / 2, 36.0
    t = np.linspace(0, 1, 340)
    a = np.radians(-62 + 304 * t)
    out = []
    for i, tint in enumerate((ORANGE, TEAL)):
        q = 2 * np.pi * 15 * t + i * np.pi
        high = 11 + 8.5 * np.sin(q)
        deep = R + 3.2 * np.cos(2 * q + 0.5)
        out.append(
            tube('Cord', tint, np.column_stack([deep * np.cos(a), deep * np.sin(a), high]), r * 1.25, 10)
        )
    core = tube(
        'Core',
        INK,
        np.column_stack([R * np.cos(a), R * np.sin(a), 11 + 0 * a]),
        1,
        12,
        section=rect(13, 3, 1),
        ends='flat',
    )
    left = [b.turned('z', -90).turned('x', 90).moved(-25, -R + 2, 11) for b in one]
    right = [b.turned('z', -90).turned('x', 90).moved(-14, -R + 2, 11) for b in other]
    return one + moved(other, p.wide + 20), [*out, core, *left, *right]
