"""Stands for phones, tablets, watches and things around a monitor."""

import numpy as np
from kit import gear, props
from kit.cake import cake
from kit.colors import BLUSH, CREAM, GREY, INK, LILAC, MOSS, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.gear import front, leaning, on_side
from kit.household import side
from kit.outline import circle, curve, drop, polygon, rect, stroke
from kit.outlines import shape
from kit.place import moved, row, stand, turned
from kit.solid import ball, block, lathe, rod, tube
from kit.work import diff, inter, move, soften, spin, union

from .registry import part
from .settings import color, number, select

TOP = '#d9b483'


@part(
    id='crosslap_folding_phone_stand',
    name='Cross-lap phone stand',
    cat='stands',
    sub='Phones and tablets',
    blurb='Two flat pieces slide into each other and hold your phone. Apart, they are flat enough for a coat pocket or a birthday card.',
    settings=[
        number('phone', 'Phone with case', 12, 7, 18, 0.5, 'mm'),
        number('high', 'Height', 78, 60, 110, 1, 'mm'),
        number('thick', 'Plate thickness', 4, 3, 6, 0.2, 'mm'),
        color('one', 'First piece', TEAL),
        color('two', 'Second piece', MUSTARD),
    ],
    look={'tilt': 18, 'turn': 66},
)
def crosslap_folding_phone_stand(p):
    t, h, cross = p.phone / np.cos(np.radians(45)) + 1, p.high, 50.0
    back = 14 + t
    # The stand as seen from the side, with x to the back: a lip, the room for the phone, a leaning back and a
    # foot behind it.
    plate = polygon(
        [
            (0, 0),
            (110, 0),
            (110, 9),
            (cross + 12, 26),
            (back + h * 0.46, h),
            (back + h * 0.46 - 12, h),
            (back, 14),
            (14, 14),
            (9, 30),
            (0, 30),
        ]
    )
    plate = soften(plate, 2.4, 3)
    plate = (
        diff(
            plate,
            soften(polygon([(back + 16, 14), (cross - 7, 14), (cross - 7, 34), (back + 20, 32)]), 1.5, 0),
        )
        if cross - 7 - back - 16 > 8
        else plate
    )
    top = max(q[1] for loop in inter(plate, move(rect(0.5, 999), cross)) for q in loop)
    slit = p.thick + 0.3
    from_below = diff(plate, move(rect(slit, top), cross, 0))
    from_above = diff(plate, move(rect(slit, top), cross, top))
    pieces = [
        cake([(move(r, -cross), 0, p.thick, n, {'top': 0.6, 'foot': 0.3})], {n: c})
        for r, n, c in ((from_below, 'First piece', p.one), (from_above, 'Second piece', p.two))
    ]
    flat = pieces[0] + moved(pieces[1], 0, h + 8)
    up = [
        b.turned('x', 90).turned('z', 90).moved(-p.thick / 2).turned('z', a)
        for piece, a in zip(pieces, (45, -45))
        for b in piece
    ]
    c = np.cos(np.radians(45))
    lean = np.degrees(np.arctan2((0.46 * h - 12) * c, h - 14))
    return flat, up + leaning(props.phone(), lean, (14 + t / 2 - cross) * c, 14)


@part(
    id='magnetic_puck_charger_stand',
    name='Magnetic charger stand',
    cat='stands',
    sub='Phones and tablets',
    blurb='Puts your round magnetic charger upright: the phone snaps on, floats over the desk and shows the time at night.',
    note='Double-sided tape holds the puck, or it comes off with the phone. Its cable runs down the back. For heavy phones glue coins below.',
    settings=[
        number('puck', 'Charger width', 56, 50, 62, 0.1, 'mm'),
        number('deep', 'Charger thickness', 5.4, 4, 9, 0.1, 'mm'),
        number(
            'high', 'Charger height', 92, 80, 120, 1, 'mm', hint='From the desk to the middle of the charger.'
        ),
        color('stand', 'Stand', CREAM),
        color('base', 'Base', TEAL),
    ],
    look={'tilt': 14, 'turn': 40},
)
def magnetic_puck_charger_stand(p):
    r, lean = p.puck / 2 + 0.15, 18
    deep, thick = p.deep + 0.1, p.deep + 3.6
    face = soften(union(move(circle(r + 4), 0, p.high), stroke([(0, 0), (0, p.high)], [46, 26])), 0, 20)
    face = inter(face, move(rect(200, 400), 0, 200))
    panel = cake(
        [
            (face, 0, thick, 'Stand', {'top': 1}),
            (move(circle(r), 0, p.high), thick - deep, 99, None),
            (move(rect(r * 1.42, r), 0, p.high + r * 1.2), thick - deep, 99, None),
            (move(drop(r * 0.3), 0, p.high), -1, 99, None),
            (move(rect(7, r + 9), 0, p.high - r * 0.8), thick - deep, 99, None),
            (move(rect(7, r + 6), 0, p.high - r / 2 - 9), -1, 99, None),
        ],
        {'Stand': p.stand},
    )
    body = leaning(stand(panel), lean, 4, 5)
    base = cake(
        [
            (move(rect(84, 100, 30), 0, 6), 0, 9, 'Base', {'top': 3, 'foot': 0.8}),
            (move(stroke([(0, 14), (0, 70)], 6), 0, 0), 5, 99, None),
        ],
        {'Base': p.base},
    )
    puck = leaning(
        stand(
            [
                lathe(
                    'Charger',
                    '#fbf8ef',
                    [
                        (0, thick - deep + 0.1),
                        (r - 0.2, thick - deep + 0.1),
                        (r - 0.2, thick + 0.2),
                        (0, thick + 0.2),
                    ],
                    64,
                ).moved(0, p.high)
            ]
        ),
        lean,
        4,
        5,
    )
    phone = leaning(moved(props.phone(), 0, -thick - 4.3, p.high - 76), lean, 4, 5)
    cable = [
        tube(
            'Cable',
            '#fbf8ef',
            curve([(0, 22, p.high * 0.55), (0, 34, 30), (0, 50, 9), (30, 72, 2.4), (70, 60, 2.4)]),
            1.9,
            12,
        )
    ]
    return body + base, body + base + puck + phone + cable


@part(
    id='notched_tablet_easel',
    name='Notched tablet easel',
    cat='stands',
    sub='Phones and tablets',
    blurb='Three notches, three angles: drawing, reading, watching. Two frames and two bars plug together and come apart for the suitcase.',
    settings=[
        number('thick', 'Tablet with case', 11, 6, 20, 0.5, 'mm'),
        number('wide', 'Width', 150, 100, 220, 5, 'mm'),
        number('high', 'Height', 135, 100, 180, 5, 'mm'),
        color('frames', 'Frames', WOOD),
        color('bars', 'Bars', MUSTARD),
    ],
    look={'tilt': 16, 'turn': 42},
)
def notched_tablet_easel(p):
    h, t, pitch = p.high, p.thick + 1.5, p.thick + 8
    first = 8 + t / 2
    long = first + 2 * pitch + t / 2 + h * 0.62 + 12
    knee = first + 2 * pitch + t / 2 + 7
    frame = union(
        stroke([(4, 7), (long - 7, 7)], 14),
        stroke([(knee, 7), (knee + h * 0.42, h)], [13, 10]),
        stroke([(knee + h * 0.4, h - 4), (long - 7, 8)], [10, 13]),
    )
    frame = soften(inter(frame, move(rect(999, 999), 0, 499.5)), 0, 6)
    notches = [move(spin(move(rect(t, 60, 2), 0, 30), -20), first + i * pitch, 6) for i in range(3)]
    # Each notch widens to the back, so that a leaning tablet fits in.
    heel = t / 2 * np.cos(np.radians(20))
    notches += [
        polygon([(x + heel, 6 - t / 2 * np.sin(np.radians(20))), (knee + h * 0.42 - 6, h), (x, h), (x, 9)])
        for x in (first, first + pitch)
    ]
    foot = union(frame, *[move(rect(6, 22, 2.5), first - t / 2 - 3 + i * pitch, 11) for i in range(3)])
    region = soften(diff(foot, *notches), 0.6, 0)
    low, high = (knee + 26, 7), (knee + h * 0.4, h - 4)
    hole = lambda at: move(rect(6.4, 6.4, 0.5), *at)
    one = cake(
        [(region, 0, 10, 'Frames', {'top': 1.2, 'foot': 0.4}), (union(hole(low), hole(high)), -1, 99, None)],
        {'Frames': p.frames},
    )
    w = p.wide
    bar = cake(
        [(rect(w - 20, 12, 3), 0, 6, 'Bars', {'top': 0.8}), (rect(w, 6), 0, 6, 'Bars')], {'Bars': p.bars}
    )
    up = [b.turned('x', 90).turned('z', 90) for b in one]
    up = moved(up, -w / 2) + moved(up, w / 2 - 10)
    ups = [b.turned('x', 90).moved(0, at[0] + 3, at[1]) for at in (low, high) for b in bar]
    # The second frame prints upside down in the free corner of the first one.
    flat = (
        one
        + [b.turned('z', 180).moved(long, h + 32) for b in one]
        + moved(bar, long / 2, -12)
        + moved(bar, long / 2, -28)
    )
    tablet = leaning(gear.tablet(), 24, first + 2 * pitch, 9)
    return flat, up + ups + tablet


def worn(strap_tint=BLUSH):
    """For the picture: a watch on its closed strap that lies on its side like a bedside clock. Its back is at
    (0, 0, 0), and the strap goes around the holder."""
    face = [
        b.turned('z', 90 * (b.name in ('Watch', 'Screen')))
        for b in gear.watch(strap_tint)
        if b.name != 'Strap'
    ]
    flank = [(21, -3, 0), (32, 6, 0), (36, 26, 0), (25, 47, 0)]
    ring = curve([*flank, (0, 55, 0), *[(-x, y, 0) for x, y, _ in flank[::-1]]], 10)
    return stand(face) + [tube('Strap', strap_tint, ring, 1, 12, section=rect(3, 22, 1), ends='flat')]


@part(
    id='smartwatch_charger_stand',
    name='Smartwatch charger stand',
    cat='stands',
    sub='Phones and tablets',
    blurb='The watch hangs on its charger as on a wrist, ready as a bedside clock. The cable hides in a groove of the arm.',
    note='Glue the head onto the arm and the arm into the base. Stick the charger in with double-sided tape.',
    settings=[
        number('puck', 'Charger width', 28, 24, 36, 0.1, 'mm'),
        number('deep', 'Charger thickness', 8, 5, 11, 0.1, 'mm'),
        number('high', 'Height', 86, 74, 120, 1, 'mm'),
        color('stand', 'Stand', NIGHT),
        color('base', 'Base', MUSTARD),
    ],
    look={'tilt': 18, 'turn': 38},
    fits='Stand, Strap',
)
def smartwatch_charger_stand(p):
    r, h = p.puck / 2 + 0.1, p.high
    # The stand as seen from the side: the arm bends forwards to the head, which holds the watch.
    arm = soften(
        union(
            stroke(curve([(30, 4), (30, h * 0.45), (20, h - 18), (4, h - 12)]), [20, 14, 13, 15]),
            stroke([(10, 5), (44, 5)], 10),
        ),
        0,
        8,
    )
    # Cut the end of the arm flat, so that the head can be attached.
    arm = inter(arm, move(rect(400, 400), 202, 200))
    groove = stroke(curve([(0, h - 12), (19, h - 18), (30, h * 0.45), (31, 17), (60, 14)]), 4.6)
    body = gear.bored('Stand', p.stand, arm, 17, [], slots=[(groove, 11.5, 99, None)], top=2, foot=2)
    head = cake(
        [
            (circle(r + 3), 0, p.deep + 3, 'Stand', {'top': 1}),
            (circle(r), 3, 99, None),
            (move(rect(5, r + 9), 0, -r), 3, 99, None),
        ],
        {'Stand': p.stand},
    )
    z = h - 12
    top = stand(head, 0, 2, z)
    puck = stand(
        [lathe('Charger', '#fbf8ef', [(0, 3), (r - 0.1, 3), (r - 0.1, p.deep + 3.3), (0, p.deep + 3.3)], 48)],
        0,
        2,
        z,
    )
    base = cake(
        [
            (circle(46, squash=0.94), 0, 10, 'Base', {'top': 3.5, 'foot': 0.8}),
            (circle(33, squash=0.9), 8, 99, None),
        ],
        {'Base': p.base},
    )
    watch = moved(worn(), 0, -p.deep - 1.6, z)
    return row([on_side(body), head]) + moved(base, 0, -h / 2 - 50), moved(
        body + top + puck + watch, 0, -18, 8
    ) + base


@part(
    id='earbud_case_dock',
    name='Earbud case dock',
    cat='stands',
    sub='Phones and tablets',
    blurb="A little bed for your earbuds' case, with ears if you like. The plug waits inside, so charging is just putting it down.",
    note='Takes a cable whose plug is angled to its flat side: up or down, not left or right.',
    settings=[
        number('wide', 'Case width', 61, 40, 75, 0.5, 'mm'),
        number('thick', 'Case thickness', 22, 18, 35, 0.5, 'mm'),
        number('high', 'Dock height', 34, 24, 45, 1, 'mm'),
        select('style', 'Style', 'cat', {'cat': 'Cat', 'bear': 'Bear', 'plain': 'Plain'}),
        color('dock', 'Dock', LILAC),
        color('face', 'Face', INK),
    ],
    look={'tilt': 20, 'turn': 22},
    fits='Case, Dock',
)
def earbud_case_dock(p):
    w, t, h = p.wide + 0.8, p.thick + 0.8, p.high
    outer = rect(w + 16, t + 20, (t + 20) / 2 - 0.2)
    # The slot has only small round corners, because not every earbud case is round at its ends.
    slot = rect(w, t, min(t * 0.3, 7))
    body = cake(
        [
            (outer, 0, h, 'Dock', {'top': 5, 'foot': 1}),
            (slot, 10, 99, None),
            # An angled plug is 9 to 11 mm high without its tip. It goes into this recess below the case, so
            # that the whole tip reaches into the case.
            (rect(13, 9, 2), -1, 99, None),
            (move(rect(13, 99), 0, 45), -1, 9, None),
        ],
        {'Dock': p.dock},
    )
    y = -(t + 20) / 2
    if p.style != 'plain':
        # The front of the dock is flat in the middle and curves to the back on both sides. The eyes and
        # cheeks must follow this curve.
        bend = t / 2 + 9.8
        front_at = lambda x: y + bend - np.sqrt(bend**2 - max(x - (w + 16) / 2 + bend, 0) ** 2)
        for s in (-1, 1):
            x = s * (w / 2 - 4)
            ear = (
                soften(polygon([(-10, 0), (10, 0), (s * 4, 17)]), 2, 0)
                if p.style == 'cat'
                else move(circle(9), 0, 5)
            )
            body += stand(
                cake([(move(ear, x, h - 3), 0, 7, 'Dock', {'top': 1.5})], {'Dock': p.dock}), 0, y + 9.6
            )
            body.append(ball('Face', p.face, (s * 11, front_at(11) + 0.4, h * 0.56), (2.6, 1.6, 3)))
            body.append(
                ball(
                    'Cheeks',
                    BLUSH if p.dock != BLUSH else RED,
                    (s * 19, front_at(19) + 0.7, h * 0.42),
                    (3, 1.2, 2),
                )
            )
        mouth = curve(
            [
                (-5, y - 0.1, h * 0.45),
                (-2.5, y - 0.4, h * 0.39),
                (0, y - 0.4, h * 0.45),
                (2.5, y - 0.4, h * 0.39),
                (5, y - 0.1, h * 0.45),
            ]
        )
        body.append(tube('Face', p.face, mouth, 0.7, 10))
    else:
        body += front('Face', p.face, stroke([(-w * 0.2, 0), (w * 0.2, 0)], 3), y, h * 0.5)
    case = stand(
        cake(
            [
                (rect(p.wide, 48, 20), 0, p.thick, 'Case', {'top': 8, 'foot': 8}),
                (move(rect(p.wide + 0.4, 0.8), 0, 5), 9, p.thick - 9, 'Line'),
                (move(circle(1.4), 0, 0), p.thick - 0.4, p.thick + 0.3, 'Light'),
            ],
            {'Case': '#fbf8ef', 'Line': GREY, 'Light': MOSS},
        ),
        0,
        p.thick / 2,
        35,
    )
    return body, body + case


@part(
    id='wedge_laptop_riser_pair',
    name='Wedge laptop risers',
    cat='stands',
    sub='Computer and desk',
    blurb='Two small wedges lift the back of your laptop: cooler feet, better typing, and they fit into any bag.',
    note='Glue two pads onto each.',
    settings=[
        number('high', 'Height', 46, 25, 80, 1, 'mm'),
        number('long', 'Length', 190, 170, 220, 5, 'mm', hint='170 will do for laptops up to 14 inches.'),
        number('wide', 'Width of each', 26, 18, 45, 1, 'mm'),
        color('wedge', 'Wedges', MUSTARD),
        color('lip', 'Pads', RED),
    ],
    look={'tilt': 8, 'turn': 68},
)
def wedge_laptop_riser_pair(p):
    h, L = p.high, p.long
    slope = (h - 10) / L
    region = union(polygon([(0, 0), (L, 0), (L, h), (0, 10)]), move(rect(8, 21, 3), 2, 10.5))
    windows = []
    for i in range(3):
        x = L * (0.3 + 0.24 * i)
        r = (10 + slope * x) / 2 - 4.6
        if r > 3:
            windows.append(move(circle(min(r, L * 0.1)), x, 0.5 * (10 + slope * x)))
    region = diff(soften(region, 2, 2), *windows) if windows else soften(region, 2, 2)
    one = cake([(region, 0, p.wide, 'Wedge', {'top': 1.2, 'foot': 0.5})], {'Wedge': p.wedge})
    pad = cake([(rect(14, p.wide - 8, 3), 0, 1.6, 'Pads', {'top': 0.5})], {'Pads': p.lip})
    up = [b.turned('x', 90).turned('z', 90).moved(-p.wide / 2) for b in one]
    tilt = np.degrees(np.arctan(slope))
    # The rear pad is behind the center of gravity of an open laptop. Otherwise the laptop would tip over
    # backwards.
    up += [
        b.turned('z', 90).turned('x', tilt).moved(0, y, 10 + slope * y - 0.3)
        for y in (L * 0.2, L - 10)
        for b in pad
    ]
    device = turned(gear.laptop((0, 112, 0.6), 290, 205), 'x', tilt)
    pads = moved(row([pad] * 4, 6), L / 2, -p.wide)
    return one + moved(one, 0, h + 12) + pads, moved(up, -96) + moved(up, 96) + moved(device, 0, 0, 10)


@part(
    id='two_slot_laptop_dock',
    name='Laptop and tablet dock',
    cat='stands',
    sub='Computer and desk',
    blurb='Laptop and tablet stand side by side like books, and half of your desk is free again. Three arches hold them without pressing the vents.',
    settings=[
        number('one', 'First slot', 19, 10, 35, 0.5, 'mm'),
        number('two', 'Second slot', 12, 8, 35, 0.5, 'mm'),
        number('long', 'Length', 150, 100, 220, 5, 'mm'),
        color('dock', 'Dock', NIGHT),
        color('arch', 'Arches', MUSTARD),
    ],
    look={'tilt': 20, 'turn': 38},
)
def two_slot_laptop_dock(p):
    L, wall = p.long, 10.0
    xs = [0, wall + p.one, 2 * wall + p.one + p.two]
    wide = xs[-1] + wall
    base = cake([(rect(wide + 46, L + 10, 14), 0, 9, 'Dock', {'top': 2.5, 'foot': 0.8})], {'Dock': p.dock})
    arches = []
    for x, high in zip(xs, (72, 60, 48)):
        # One end of the dock as seen from the side: an arch with a tent-shaped opening.
        gate = inter(union(move(circle(L / 2, squash=high / (L / 2)), 0, 0)), move(rect(999, 400), 0, 200))
        # The opening is pointed, because a round arch this wide would sag.
        hole = soften(polygon([(18 - L / 2, 0), (L / 2 - 18, 0), (0, high - 14)]), 3, 0)
        one = cake([(diff(gate, hole), 0, wall, 'Arches', {'top': 2, 'foot': 2})], {'Arches': p.arch})
        arches += [b.turned('x', 90).turned('z', 90).moved(x - wide / 2, 0, 8) for b in one]
    laptops = []
    for x, s, size, tint in (
        (xs[0] + wall, p.one, (290, 200), props.SILVER),
        (xs[1] + wall, p.two, (230, 165), INK),
    ):
        one = cake(
            [
                (rect(*size, 9), 0, s - 1, 'Laptop', {'top': 1.6, 'foot': 1.6}),
                (shape('leaf', 99, 30), s - 1, s - 0.7, 'Logo'),
            ],
            {'Laptop': tint, 'Logo': '#fbf8ef'},
        )
        laptops += [
            b.turned('x', 90).turned('z', 90).moved(x - wide / 2 + 0.5, 0, size[1] / 2 + 9) for b in one
        ]
    return base + arches, base + arches + laptops


def screen(wide=330.0, high=190.0, at=(0, 0, 0), thick=12.0):
    """For pictures: a monitor without its stand. `at`: position of the middle of its lower front edge."""
    inner = rect(wide - 12, high - 12, 3)
    hills = inter(
        union(
            move(circle(high * 0.62), -wide * 0.22, -high * 0.72),
            move(circle(high * 0.5), wide * 0.2, -high * 0.68),
        ),
        inner,
    )
    body = cake(
        [
            (rect(wide, high, 6), 0, thick, 'Monitor', {'top': 1.4}),
            (inner, thick, thick + 0.4, 'Screen'),
            (hills, thick + 0.4, thick + 0.6, 'Hills'),
        ],
        {'Monitor': INK, 'Screen': '#8fc1cf', 'Hills': '#4f8a72'},
    )
    return moved(stand(body, 0, thick, high / 2), *at)


@part(
    id='monitor_riser_legs',
    name='Monitor riser legs',
    cat='stands',
    sub='Computer and desk',
    blurb='Add any plank and you have a solid monitor shelf, with room for the keyboard below. Choose the height that your neck likes.',
    note='Print with 30 % infill and four walls; screw the plank on from below.',
    settings=[
        number('high', 'Height', 95, 60, 160, 5, 'mm'),
        number('deep', 'Plank depth', 190, 120, 230, 5, 'mm'),
        number('plank', 'Plank thickness', 18, 10, 28, 0.5, 'mm'),
        color('legs', 'Legs', TEAL),
    ],
    look={'tilt': 14, 'turn': 28},
    fits='Plank, Legs',
)
def monitor_riser_legs(p):
    h, d, t = p.high, p.deep + 10, p.plank + 0.4
    frame = polygon([(-d / 2 - 4, 0), (d / 2 + 4, 0), (d / 2, h + t * 0.7), (-d / 2, h + t * 0.7)])
    hole = soften(
        polygon([(-d / 2 + 16, 14), (d / 2 - 16, 14), (d / 2 - 20, h - 13), (-d / 2 + 20, h - 13)]),
        min(18, h * 0.18),
        0,
    )
    strut = stroke([(-d / 2 + 8, 6), (0, h - 6), (d / 2 - 8, 6)], 10)
    region = soften(union(diff(frame, hole), inter(strut, frame)), 1, 3)
    region = diff(region, move(rect(d - 9, t * 2), 0, h + t))
    # The screwdriver comes from below, through the bottom bar and the strut.
    screws = [
        (s * d * 0.3, radius, *z, 'z')
        for s in (-1, 1)
        for radius, z in ((2.2, (h - 15, h + 9)), (5.5, (-1, h - 13)))
    ]
    one = cake(
        [(region, 0, 28, 'Legs', {'top': 1.4, 'foot': 0.6}), *gear.bores(28, screws)], {'Legs': p.legs}
    )
    up = [b.turned('x', 90).turned('z', 90).moved(-14) for b in one]
    wood = [block('Plank', TOP, 430, d - 10, p.plank, 2, (0, 0, h + 0.2))]
    z = h + p.plank
    tv = [
        block('Foot', INK, 130, 90, 5, 10, (0, 0, z)),
        block('Neck', INK, 34, 10, 70, 2, (0, 18, z)),
    ] + screen(320, 180, (0, 0, z + 40))
    keys = lambda: cake(
        [
            (rect(230, 78, 8), 0, 10, 'Keyboard', {'top': 2}),
            (
                union(
                    *[
                        move(rect(12, 12, 2), (i - 6.5) * 15, (j - 1.5) * 16)
                        for i in range(14)
                        for j in range(4)
                    ]
                ),
                10,
                14,
                'Keys',
                {'top': 1},
            ),
        ],
        {'Keyboard': GREY, 'Keys': CREAM},
    )
    flat = one + moved(one, 0, h + t + 10)
    return flat, lambda: moved(up, -170) + moved(up, 170) + wood + tv + moved(keys(), 0, -d * 0.36)


@part(
    id='monitor_light_bar_clips',
    name='Monitor light bar clips',
    cat='stands',
    sub='Computer and desk',
    blurb='Two clips carry an LED tube over your screen: light on the desk, none in your eyes. Tilts by turning the tube.',
    note='For LED tubes and strips in a profile that stay cool.',
    settings=[
        number(
            'screen', 'Monitor edge', 14, 5, 45, 0.5, 'mm', hint='Thickness of the monitor at its upper edge.'
        ),
        number('tube', 'Tube width', 16, 8, 28, 0.5, 'mm'),
        number('reach', 'Reach to the front', 34, 20, 60, 1, 'mm'),
        color('clips', 'Clips', MUSTARD),
    ],
    look={'tilt': 16, 'turn': 30, 'wall': True},
)
def monitor_light_bar_clips(p):
    s, r = p.screen + 0.4, p.tube / 2 + 0.1
    at = (-p.reach, 12 + r)
    hug = diff(
        circle(r + 2.8), circle(r), spin(polygon([(0, 0), (-r * 0.9, -r * 2.6), (r * 0.9, -r * 2.6)]), 12)
    )
    grip = union(
        stroke([(-2, -6), (-2, 2), (s + 2, 2), (s + 2, -40)], 4.4),
        polygon([(s + 1, -34), (s + 14, -34), (s + 14, -26), (s + 1, -4)]),
    )
    arm = stroke(curve([(4, 3), (-p.reach * 0.4, 8), (at[0] + r * 0.7, at[1] + r + 0.6)]), [8, 6])
    region = union(diff(union(grip, arm), move(circle(r + 0.2), *at)), move(hug, *at))
    region = soften(region, 0, 2)
    one = side('Clips', p.clips, region, 18, top=1, foot=1)
    flat = on_side(one)
    light = [
        rod('Lamp', '#fff1c9', (-150, *at), (150, *at), r - 0.2),
        rod('Ends', INK, (-158, *at), (-144, *at), r),
        rod('Ends', INK, (144, *at), (158, *at), r),
    ]
    light[0].glow = 0.9
    return row([flat, flat], 8), moved(one, -95) + moved(one, 95) + light + screen(
        340, 150, (0, 0, -150), p.screen
    )
