"""Mounts for phones and tablets that hang, lean, clip on or make the phone sound louder."""

import numpy as np
from kit import field as f
from kit import gear, props
from kit.cake import cake, leaning, sunk
from kit.colors import CREAM, GREY, INK, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.fits import MAGNET
from kit.gear import nut_slot, on_side
from kit.household import c_clip, side
from kit.outline import circle, curve, drop, ngon, polygon, rect, stroke
from kit.outlines import shape
from kit.place import moved, row, stand, turned
from kit.solid import ball, block, lathe, rod, tube
from kit.work import both, diff, inter, mirror, move, offset, soften, spin, union

from .registry import part
from .settings import color, number, select

WATER = '#8fc1cf'


@part(
    id='phone_tripod_clamp',
    name='Phone tripod clamp',
    cat='phone',
    sub='Mounts',
    blurb='Fits every phone in the family: the upper jaw slides, a rubber band pulls it tight. Any photo tripod screws in below.',
    note='Needs one 1/4 in nut and a strong rubber band.',
    settings=[
        number('largest', 'Widest phone', 88, 70, 170, 1, 'mm', hint='Small tablets need 140 mm and more.'),
        number('thick', 'Jaw depth', 13, 9, 20, 0.5, 'mm'),
        number('wide', 'Jaw width', 44, 34, 70, 1, 'mm'),
        color('frame', 'Frame', NIGHT),
        color('jaw', 'Sliding jaw', MUSTARD),
    ],
    look={'tilt': 14, 'turn': 30},
    fits='Phone, Frame, Jaw',
)
def phone_tripod_clamp(p):
    w, t, H = p.wide, p.thick, p.largest + 8
    z = 16.0
    # The back of the clamp is a rail, with the foot and its lip below. The sleeve of the upper jaw slides on
    # the rail. The phone leans against this sleeve, `rest` mm in front of the rail.
    rest = 5.0
    # The rail begins above the slot for the tripod nut, because the nut slides in from behind.
    rail = [block('Frame', p.frame, 20, 7, H + 4, 1.5, (0, 3.5, z - 4))]
    mid = -(t + rest) / 2
    foot = move(rect(w, t + rest + 14, 5), 0, mid)
    # These ears hold a rubber band that pulls the jaws together. It goes around their necks, below the ears
    # of the frame and above those of the jaw. Both pairs lie flat on the print bed. A sloped lower side would
    # print too, but the band would slip off it.
    ears = move(union(both(move(circle(3.2), w / 2 + 5.2)), diff(rect(w + 10, 3.6), rect(w - 4, 9))), 0, 2)
    base = cake(
        [(foot, 0, z, 'Frame', {'top': 0.8, 'foot': 0.8}), (ears, 0, 6, 'Frame'), *nut_slot(mid)],
        {'Frame': p.frame},
    )
    base.append(block('Frame', p.frame, w - 6, rest + 0.5, 12, 1, (0, 0.25 - rest / 2, z - 1)))
    lip = polygon([(-7, z - 1), (-7, z + 8), (-4, z + 8), (-1, z + 4), (-1, z - 1)])
    lip = move(lip, -t - rest)
    base += side('Frame', p.frame, lip, w, top=1, foot=1)
    # The sliding jaw prints upside down. It consists of a sleeve for the rail, an arm and its lip.
    sleeve = diff(move(rect(w, 17, 4), 0, 3.5), move(rect(20.6, 7.6, 1), 0, 3.5))
    jaw = cake(
        [
            (sleeve, 0, 22, 'Jaw', {'top': 0.8, 'foot': 0.6}),
            (
                diff(move(rect(w, t + 12, 3), 0, mid - 1), move(rect(99, 99), 0, 49)),
                0,
                7,
                'Jaw',
                {'foot': 0.6},
            ),
            (move(rect(w, 4.4, 1), 0, -t - rest - 4.8), 0, 15, 'Jaw', {'top': 1}),
            (ears, 0, 6, 'Jaw'),
        ],
        {'Jaw': p.jaw},
    )
    phone_w = min(77.0, H - 26)
    top = z + phone_w + 7.2
    shut = [b.turned('y', 180).moved(0, 0, top) for b in jaw]
    device = [b.turned('y', 90).moved(-76, -rest - 4.4, z + phone_w / 2 + 0.1) for b in props.phone(phone_w)]
    rubber = [
        tube(
            'Band',
            '#c65a4a',
            [(s * (w / 2 + 1.5), y, z) for y, z in ((-1, -0.6), (5, -0.6), (5, top + 1), (-1, top + 1))],
            1.3,
            10,
            closed=True,
        )
        for s in (-1, 1)
    ]
    body = rail + base
    flat = body + moved(jaw, w + 18)
    tripod = [
        lathe('Tripod', '#3c4050', [(0, -6), (17, -6), (17, -0.3), (0, -0.3)], 40),
        rod('Tripod', GREY, (0, mid, -44), (0, mid, -5), 9),
    ]
    return flat, body + shut + device + rubber + moved(tripod[:1], 0, mid) + tripod[1:]


def vent(at=(0, 0, 0), wide=150.0, count=5):
    """For pictures: the louvers of a car's air vent, with their front edges at y = 0. `at`: position of the
    middle one."""
    out = [b for i in range(count) for b in side('Louver', '#4a4d58', rect(30, 2.6, 1), wide)]
    louvers = [b.moved(0, 15, (i - (count - 1) / 2) * 15) for i, b in enumerate(out)]
    h = count * 15 + 4
    frame = stand(
        cake(
            [
                (diff(rect(wide + 18, h + 18, 14), rect(wide, h, 6)), 0, 32, 'Vent', {'top': 3}),
                (rect(wide, h), 0, 2, 'Dark'),
            ],
            {'Vent': '#3c4050', 'Dark': INK},
        ),
        0,
        32,
    )
    return moved(louvers + frame, *at)


@part(
    id='phone_vent_mount',
    name='Magnetic phone vent mount',
    cat='phone',
    sub='Mounts',
    blurb='A round magnetic button that bites onto a louver of the air vent. The phone snaps on and off with one hand.',
    note=(
        "Glue in six magnets. Needs a steel plate on the phone's case, 40 mm or wider; the rings of magnetic chargers are "
        'too wide for it. PETG or ABS: cars get hot. Turn the heating away from the phone.'
    ),
    settings=[
        number('wide', 'Button width', 46, 42, 62, 1, 'mm'),
        select('magnet', 'Magnets', '10x2', {'6x2': '6 x 2 mm', '8x3': '8 x 3 mm', '10x2': '10 x 2 mm'}),
        number('louver', 'Louver thickness', 2.4, 1.2, 4, 0.1, 'mm'),
        select(
            'emblem',
            'Emblem',
            'paw',
            {'paw': 'Paw', 'heart': 'Heart', 'star': 'Star', 'lightning': 'Lightning'},
        ),
        color('mount', 'Mount', RED),
        color('ink', 'Emblem color', CREAM),
    ],
    look={'tilt': 12, 'turn': 30, 'wall': True},
)
def phone_vent_mount(p):
    R, (mr, deep) = p.wide / 2, MAGNET[p.magnet]
    # All magnets lie within a circle of 41 mm, however wide the mount is. So they all face the phone's metal
    # plate, which can be as small as 40 mm.
    spots = union(*[spin(move(circle(mr), min(R, 23) - mr - 2.4), 60 * i) for i in range(6)])
    # The mount prints on its face. The magnets go in from behind.
    face = [
        (circle(R), 0, 7, 'Mount', {'foot': 1.4}),
        *sunk(mirror(shape(p.emblem, R * 1.3, R * 1.3)), 'Emblem', deep=0.4),
        (spots, 1.2, 1.2 + deep, None),
        (spots, 1.2 + deep, 99, None),
    ]
    # The claws are thick at their roots, which carry the whole force when a hand tilts the phone off the
    # mount.
    g = p.louver / 2
    claw = polygon(
        [
            (g, 10),
            (g + 3.8, 10),
            (g + 3.8, 13),
            (g + 2.6, 28),
            (g + 0.2, 28),
            (g - 0.35, 26.6),
            (g - 0.35, 24.4),
            (g, 23),
        ]
    )
    body = [
        *cake(
            [
                *face,
                # This block joins the claws to the face. It is so slim that the magnets can still be put in
                # next to it.
                (rect(16, 12, 3), 6, 12, 'Mount'),
            ],
            {'Mount': p.mount, 'Emblem': p.ink},
        ),
        *side('Mount', p.mount, both(claw), 16),
    ]
    # For the picture: one vent carries the phone, the other one shows the mount itself.
    on = gear.faced(body, -13)
    phone_ = moved(props.phone(), -66, -26, -66)
    route = stand(
        cake(
            [
                (stroke(curve([(-18, -50), (-14, -10), (14, 8), (10, 46)]), 7), 0, 0.6, 'Route'),
                (move(shape('heart', 17), 10, 52), 0, 1, 'Goal'),
            ],
            {'Route': CREAM, 'Goal': RED},
        ),
        -66,
        -30.5,
        10,
    )
    return body, moved(on, -66) + moved(on, 56) + vent((-66, 0, 0), 100) + vent(
        (56, 0, 0), 100
    ) + phone_ + route


@part(
    id='phone_bike_mount',
    name='Phone bike mount',
    cat='phone',
    sub='Mounts',
    blurb="Map and music on the handlebar. Two halves close around the bar, four hooks hold a silicone band over the phone's corners.",
    note='Needs a rubber band, always, and with nuts: two M4 x 12 mm countersunk screws, two M5 x 20 mm. PETG for sun and rain.',
    settings=[
        number('bar', 'Handlebar width', 31.8, 22, 36, 0.1, 'mm'),
        number('phone', 'Phone width', 76, 62, 92, 0.5, 'mm', hint='With its case.'),
        number('thick', 'Phone thickness', 10, 7, 16, 0.5, 'mm', hint='With its case.'),
        color('mount', 'Mount', NIGHT),
        color('clamp', 'Clamp', RED),
    ],
    look={'tilt': 30, 'turn': 32},
    fits='Clamp, Handlebar',
)
def phone_bike_mount(p):
    w, t, r = p.phone + 0.6, p.thick, p.bar / 2 + 0.1
    L = 104.0
    tray = rect(w + 6, L, 9)
    spots = [(x * (w / 2 + 5.4), y * (L / 2 - 14)) for x in (-1, 1) for y in (-1, 1)]
    hooks = union(*[move(circle(5.4), *at) for at in spots])
    # The walls are high only at the lower end. In the middle and at the top, they would press the phone's
    # buttons.
    walls = diff(tray, rect(w, 300))
    window = union(*[move(rect(w - 26, 13, 6), 0, y) for y in (-32, 32)])
    cradle = cake(
        [
            (union(tray, hooks), 0, 4, 'Mount', {'foot': 0.6, 'top': 0.6}),
            (walls, 4, 4 + t * 0.2, 'Mount'),
            (inter(walls, move(rect(200, 18), 0, 9 - L / 2)), 4, 4 + t * 0.8, 'Mount', {'top': 1}),
            (union(*[move(circle(3.4), *at) for at in spots]), 4, 7, 'Mount'),
            # The heads of the hooks keep the rubber band from sliding up.
            *leaning(lambda by: union(*[move(circle(3.4 + by), *at) for at in spots]), 7, 9.4, 'Mount', 1.2),
            (window, -1, 99, None),
            *[
                (union(move(circle(q), 0, 9), move(circle(q), 0, -9)), z, 99, None)
                for q, z in ((2.2, -1), (3.3, 2.3), (4.3, 3.2))
            ],
        ],
        {'Mount': p.mount},
    )
    # The clamp consists of two halves, because a handlebar with grips and brakes can't be pushed through a
    # ring. Two nuts for the cradle slide in above the ring.
    whole = union(circle(r + 4.4), rect(2 * r + 31, 14.2, 2), move(rect(30, 9, 1), 0, r + 5.4))
    whole = diff(soften(whole, 0, 1.5), circle(r))
    half = lambda s: inter(whole, move(rect(200, 100), 0, s * 50.6))
    ears = [(s * (r + 9.5), 2.7, -20, 20, 'z') for s in (-1, 1)]
    how = {'top': 1, 'foot': 0.4}
    upper = gear.bored(
        'Clamp',
        p.clamp,
        half(1),
        20,
        [*ears, *[(s * 9, 2.2, r + 1, r + 20, 'z') for s in (-1, 1)]],
        slots=[(both(move(rect(20, 3.6), 14.8, r + 5.2)), 6.3, 13.7, None)],
        **how,
    )
    lower = gear.bored('Clamp', p.clamp, half(-1), 20, ears, **how)
    z = -r - 9.9
    on_bar = moved(upper + lower, 0, 0, z)
    bar = [
        rod('Handlebar', '#3c4050', (-150, 0, z), (150, 0, z), r - 0.1),
        *[rod('Grip', INK, (s * 92, 0, z), (s * 152, 0, z), r + 2.5) for s in (-1, 1)],
    ]
    for y in (-r - 9.5, r + 9.5):
        on_bar += [
            rod('Screw', props.SILVER, (0, y, z - 10), (0, y, z + 10), 2.5),
            rod('Screw', props.SILVER, (0, y, z - 10), (0, y, z - 6.9), 4.3),
            rod('Screw', props.SILVER, (0, y, z + 6.9), (0, y, z + 11), 4.5, sides=6),
        ]
    phone = [b.turned('x', -90).moved(0, -76, 4 + t / 2 + 0.2) for b in props.phone(p.phone, t - 0.4)]
    band = [
        tube(
            'Band',
            '#c65a4a',
            [
                (x * (w / 2 + 5.4), y * (L / 2 - 14), 7),
                (x * (w / 2 - 4), y * 62, t + 5.5),
                (x * (w / 2 - 24), y * 68, t + 5.5),
            ],
            1.7,
            10,
        )
        for x in (-1, 1)
        for y in (-1, 1)
    ]
    up = [b.turned('x', 28, (0, 0, z)) for b in on_bar + cradle + phone + band]
    clamp = on_side(upper) + moved(on_side(lower), r + 20)
    return cradle + moved(clamp, w / 2 + 24), up + bar


@part(
    id='tablet_wall_mount',
    name='Tablet wall mount',
    cat='phone',
    sub='Mounts',
    blurb='Four small corners hold a tablet flat on the wall: for recipes, the smart home or the family calendar. It lifts out at any time.',
    note='A countersunk screw for each corner, or strong tape. The tablet slides in from above, its keys at the top.',
    settings=[
        number('thick', 'Tablet thickness', 8, 5, 16, 0.5, 'mm', hint='With its case.'),
        number('size', 'Corner length', 40, 26, 60, 1, 'mm'),
        number('corner', 'Corner rounding', 12, 4, 24, 1, 'mm'),
        color('corners', 'Corners', MUSTARD),
    ],
    look={'tilt': 10, 'turn': 26, 'wall': True},
)
def tablet_wall_mount(p):
    a, t, c = p.size, p.thick + 0.5, p.corner
    wall = 3.2
    # One lower corner of the mount. Its inner edges are along x = 0 and y = 0.
    plate = soften(polygon([(-wall, -wall), (a, -wall), (a, 8), (8, a), (-wall, a)]), 3, 0)
    room = move(rect(400, 400, c), 200, 200)
    lip = lambda by: diff(plate, move(rect(400, 400, c), 200 + by, 200 + by))
    # The heads of the screws are countersunk. Otherwise the tablet wouldn't fit in.
    hole = [
        (move(circle(2.2 + 0.4 * k), a * 0.34, a * 0.34), 0.4 * k - 0.01, 0.4 * k + 0.4, None)
        for k in range(6)
    ]
    one = cake(
        [
            (plate, 0, 2.4, 'Corners', {'foot': 0.4}),
            (diff(plate, room), 2.4, 2.4 + t, 'Corners'),
            *hole,
            *leaning(lip, 2.4 + t, 5.6 + t, 'Corners', 2.4, top=0.6),
        ],
        {'Corners': p.corners},
    )
    # The upper corners only guide the sides of the tablet, so that it can be lifted out. They also leave the
    # buttons near the corners free.
    side_ = diff(plate, move(rect(400, 900), 200, 0), move(rect(99, 99), 0, a * 0.75 - 49.5))
    free = cake(
        [
            (plate, 0, 2.4, 'Corners', {'foot': 0.4}),
            (side_, 2.4, 2.4 + t, 'Corners', {'top': 0.8}),
            *hole,
        ],
        {'Corners': p.corners},
    )
    spin_all = lambda bodies, angle: turned(bodies, 'z', angle)
    w, h = 250.0, 175.0
    flip = lambda bodies: [b.scaled(-1, 1, 1) for b in bodies]
    low = moved(one, -w / 2, 0) + moved(flip(one), w / 2, 0)
    high = moved(spin_all(free, 180), w / 2, h) + moved(flip(spin_all(free, 180)), -w / 2, h)
    tablet = [b.moved(0, -2.6 - p.thick / 2, 0) for b in gear.tablet(w, h, p.thick)]
    n = a + 14
    flat = one + moved(spin_all(one, 90), n + a) + moved(free, 0, n) + moved(flip(free), n + a, n)
    return flat, stand(low + high) + tablet


@part(
    id='phone_shower_holder',
    name='Phone shower holder',
    cat='phone',
    sub='Mounts',
    blurb='Two hooks for the glass door of the shower. The phone stays outside and dry; with its screen to the glass you watch from inside.',
    note="Hang them near the phone's edges, on the dry side, and glue the duck on one. Never use it with a charging cable near water.",
    settings=[
        number('glass', 'Glass thickness', 8, 5, 14, 0.5, 'mm'),
        number('thick', 'Phone thickness', 12, 8, 18, 0.5, 'mm', hint='With its case.'),
        number('drop', 'Below the edge', 150, 60, 200, 5, 'mm'),
        color('holder', 'Holder', TEAL),
        color('duck', 'Duck', MUSTARD),
    ],
    look={'tilt': 14, 'turn': 34, 'wall': True},
)
def phone_shower_holder(p):
    g, t, d = p.glass + 0.6, p.thick + 1, p.drop
    # The holder as seen from the side. The shower glass is behind x = 0, with its upper edge at y = 0. The
    # phone is in front of the glass.
    hook = union(
        stroke([(-3, -d - 8), (-3, 2.6), (g + 3, 2.6), (g + 3, -30)], 5.4),
        stroke([(g + 1.4, -30), (g + 3, -34)], 4),
    )
    seat = stroke([(-3, -d - 8), (-t - 13, -d - 12), (-t - 16, -d + 8)], 6)
    lean = polygon([(-3, -d + 34), (-3, -d - 10), (-9, -d - 10)])
    # Two narrow holders instead of a wide one, which would cover the screen for the person in the shower.
    body = side('Holder', p.holder, soften(union(hook, seat, lean), 0, 2), 12, top=1.4, foot=1.4)
    pair = moved(body, -30) + moved(body, 30)
    duck = [
        f.skin(
            'Duck',
            p.duck,
            f.above(
                f.blend(
                    3,
                    f.egg((0, 0, 7), (13, 9, 9)),
                    f.egg((-7, 0, 20), (7.6, 7.4, 7.4)),
                    f.egg((12, 0, 12), (6, 5, 5)),
                )
            ),
            (-17, -12, 0),
            (22, 12, 32),
            0.6,
        )
    ]
    duck += [
        ball('Beak', '#e0703a', (-15, 0, 19), (4, 3.2, 1.6), 16),
        *[ball('Eyes', INK, (-11, s * 5.4, 22), 1.4, 12) for s in (-1, 1)],
    ]
    glass = [block('Glass', '#cfe3e6', 170, p.glass, d + 50, 1, (0, g / 2, -d - 50.2))]
    phone = moved(props.phone(74, p.thick - 1), 0, -t / 2 - 6.4, -d - 7)
    drops = [
        ball('Drop', WATER, (a, -0.4, b), (1.6, 0.8, 2.2), 12)
        for a, b in ((-60, -40), (-52, -90), (66, -60), (54, -130), (-68, -140), (52, -24))
    ]
    flat = row([turned(on_side(body), 'z', 90)] * 2 + [duck], 6)
    return flat, pair + moved(duck, 30, g / 2, 5) + glass + phone + drops


@part(
    id='bedside_phone_shelf',
    name='Bedside phone shelf',
    cat='phone',
    sub='Stands and docks',
    blurb='A pocket for the night, hooked onto the bed frame: phone and glasses sleep in reach, the cable waits in its slot.',
    note="Hooks over the bed's board; up to 500 g. The hook needs supports.",
    settings=[
        number('board', 'Bed board thickness', 22, 10, 45, 0.5, 'mm'),
        number('wide', 'Width', 150, 100, 210, 5, 'mm'),
        number('deep', 'Shelf depth', 74, 50, 100, 1, 'mm'),
        select(
            'cut', 'Cut-out', 'moon', {'moon': 'Moon', 'star': 'Star', 'cloud': 'Cloud', 'heart': 'Heart'}
        ),
        color('shelf', 'Shelf', NIGHT),
        color('trim', 'Cut-out color', MUSTARD),
    ],
    look={'tilt': 24, 'turn': 28, 'wall': True},
)
def bedside_phone_shelf(p):
    w, d, g = p.wide, p.deep, p.board + 0.6
    floor = inter(move(rect(w, d + 40, 18), 0, -d / 2 + 20), move(rect(w, d), 0, -d / 2))
    cable = move(stroke([(0, -30), (0, 30)], 9), w / 2 - 26, -d)
    box = cake(
        [
            (floor, 0, 4, 'Shelf', {'foot': 0.8}),
            (diff(floor, offset(floor, -3.2)), 4, 30, 'Shelf', {'top': 1.2}),
            (inter(floor, move(rect(w, 4), 0, -2)), 0, 66, 'Shelf', {'top': 1}),
            (move(cable, 0, 0), -1, 99, None),
        ],
        {'Shelf': p.shelf},
    )
    art = move(shape(p.cut, 40, 20), -w * 0.14, 16)
    box += stand(cake([(art, 0, 1.8, 'Cut-out', {'top': 0.4})], {'Cut-out': p.trim}), 0, -d + 0.4)
    # The hook goes over the board of the bed. Its back leg reaches the print bed, so the printer has to
    # bridge only the top.
    clip = polygon([(-3.8, 60), (-3.8, 66), (g + 5, 66), (g + 5, 0), (g, 0), (g, 60)])
    box += [b for s in (-1, 1) for b in side('Shelf', p.shelf, clip, 30, s * (w / 2 - 24), top=1, foot=1)]
    bed = [
        block('Board', '#c99b66', w + 110, p.board, 150, 3, (0, g / 2 + 0.1, -90)),
        block('Pillow', CREAM, w + 90, 90, 40, 30, (0, g + 60, 10), top=16),
    ]
    phone = [b.turned('x', -14).moved(-w * 0.24, -d * 0.44, 4.5) for b in props.phone()]
    a = np.linspace(0, 2 * np.pi, 40, endpoint=False)
    lens = np.column_stack([17 * np.cos(a), 0 * a, 19 * np.sin(a)])
    glasses = [
        tube('Glasses', RED, lens + (w * 0.24 + k, -d * 0.45, 27), 1.8, 12, closed=True) for k in (-20, 20)
    ]
    glasses.append(rod('Glasses', RED, (w * 0.24 - 4, -d * 0.45, 30), (w * 0.24 + 4, -d * 0.45, 30), 1.5))
    return box, box + bed + phone + glasses


@part(
    id='stylus_holder_clip',
    name='Stylus holder clip',
    cat='phone',
    sub='Stands and docks',
    blurb='Clips onto the edge of your tablet and holds the pencil right there, where magnets give up and sofas swallow.',
    settings=[
        number('pen', 'Stylus width', 9, 6, 14, 0.1, 'mm'),
        number('tablet', 'Tablet thickness', 6.4, 5, 18, 0.1, 'mm', hint='With its case.'),
        number('long', 'Clip length', 38, 20, 70, 1, 'mm'),
        color('clip', 'Clip', RED),
    ],
    look={'tilt': 30, 'turn': 32},
)
def stylus_holder_clip(p):
    r, g = p.pen / 2 + 0.1, p.tablet + 0.1
    hug = c_clip(r, 2, 110, 90)
    jaw = union(
        stroke([(17, g / 2 + 1.1), (0, g / 2 + 1.1), (0, -g / 2 - 1.1), (17, -g / 2 - 1.1)], 2.2),
        *[move(circle(1.5), 16, s * (g / 2 + 0.7)) for s in (-1, 1)],
    )
    region = soften(union(move(hug, -r - 0.6, 0), jaw), 0, 1.6)
    region = diff(region, move(circle(r), -r - 0.6, 0), move(rect(r * 1.5, r * 2), -r - 0.6, r * 1.3))
    clip = cake([(region, 0, p.long, 'Clip', {'top': 0.6, 'foot': 0.3})], {'Clip': p.clip})
    # For the picture: the tablet lies flat, with the pencil next to its left edge.
    on = [b.turned('x', 90).moved(0, p.long / 2, g / 2 + 3) for b in clip]
    tablet = [b.turned('x', -90).moved(66, -50, g / 2 + 3) for b in gear.tablet(130, 100, p.tablet)]
    x, z = -r - 0.6, g / 2 + 3
    pen = [
        rod('Pencil', '#fbf8ef', (x, -66, z), (x, 72, z), r - 0.1),
        rod('Tip', '#fbf8ef', (x, -66, z), (x, -82, z), r - 0.1, 1),
        rod('Band', GREY, (x, 56, z), (x, 59, z), r + 0.1),
    ]
    return clip, on + tablet + pen


@part(
    id='passive_phone_speaker',
    name='Passive phone speaker',
    cat='phone',
    sub='Stands and docks',
    blurb='No battery, no cable: the sound of your phone travels through two horns and comes out warmer and louder.',
    note='Supports inside the horns make them crisper.',
    settings=[
        number('phone', 'Phone width', 79, 64, 92, 0.5, 'mm', hint='With its case.'),
        number('thick', 'Phone thickness', 12, 8, 17, 0.5, 'mm', hint='With its case.'),
        number('horn', 'Horn width', 46, 32, 60, 1, 'mm'),
        color('body', 'Speaker', WOOD),
        color('horns', 'Horns', CREAM),
    ],
    look={'tilt': 16, 'turn': 26},
)
def passive_phone_speaker(p):
    R, t = p.horn / 2, p.thick + 0.6
    apart = max(R + 6, p.phone * 0.3)
    # The horns run to a point at the top, because a round ceiling would sag.
    h = 2.42 * R + 20
    # Drawn from the front: a slot for the phone in the back, and two horns that open towards the listener.
    z0, deep = 8.0, 34.0
    front_, mid = z0 + t + deep, R + 9
    q = R + 9
    foot = polygon(
        [
            (-apart - 0.42 * q, 0),
            (apart + 0.42 * q, 0),
            (apart + 0.71 * q, 0.29 * q),
            (-apart - 0.71 * q, 0.29 * q),
        ]
    )
    face = soften(
        union(
            *[move(circle(q), s * apart, mid) for s in (-1, 1)],
            move(rect(2 * apart + R, h, 12), 0, h / 2),
            foot,
        ),
        0,
        9,
    )
    room = move(rect(p.phone + 0.6, 200, 8), 0, 110)
    layers = [
        (face, 0, front_, 'Speaker', {'foot': 1.5, 'top': 1.5}),
        (room, z0, z0 + t, None),
        # The speakers of a phone point down. The sound passes below the phone and up into the horns.
        (move(rect(p.phone - 26, 7), 0, 7.5), z0 + 2, z0 + t + 7, None),
        *[
            (
                move(rect(2 * apart + 13, mid + 2.5 - i), 0, 4 + (mid + 2.5 - i) / 2),
                z0 + t + i - 0.1,
                z0 + t + i + 1,
                None,
            )
            for i in range(7)
        ],
    ]
    for i in range(24):
        a, b = i / 24, (i + 1) / 24
        r = 7 + (R - 7) * a**1.7
        start = z0 + t + 7
        layers.append(
            (
                both(move(drop(r), apart, mid)),
                start + a * (deep - 7),
                start + b * (deep - 7) + (9 if i == 23 else 0),
                None,
            )
        )
    rims = both(move(diff(offset(drop(R), 2.8), offset(drop(R), 0.4)), apart, mid))
    layers.append((rims, front_ - 2, front_ + 0.7, 'Horns', {'top': 0.5}))
    body = stand(cake(layers, {'Speaker': p.body, 'Horns': p.horns}), 0, front_)
    phone = [b.moved(0, front_ - z0 - t / 2, 11) for b in props.phone(p.phone - 1, p.thick - 1)]
    return body, body + phone


@part(
    id='mini_tripod',
    name='Mini tripod',
    cat='phone',
    sub='Stands and docks',
    blurb='Three bowed legs push into a hub and come out again for the pocket. Carries a phone clamp, an action camera or a small lamp.',
    note='Needs a 1/4 in hex screw, 20 mm (3/4 in) long, with its head in the hub. Up to 400 g.',
    settings=[
        number('long', 'Leg length', 105, 70, 170, 5, 'mm'),
        number('thick', 'Leg thickness', 10, 8, 14, 0.5, 'mm'),
        color('hub', 'Hub', MUSTARD),
        color('legs', 'Legs', NIGHT),
    ],
    look={'tilt': 16, 'turn': 24},
)
def mini_tripod(p):
    L, t = p.long, p.thick
    # A leg as seen from the side
    line = curve([(14, 0), (30, -3), (L * 0.55, -L * 0.34), (L * 0.78, -L * 0.72)], 10)
    leg = soften(
        union(
            stroke(line, [13, 12, 10, 9]), move(circle(6.4), L * 0.78, -L * 0.72), move(rect(14, 13), 13, 0)
        ),
        0,
        3,
    )
    one = cake([(leg, 0, t, 'Legs', {'top': 1.4, 'foot': 0.5})], {'Legs': p.legs})
    # The slots get narrower towards the middle, so that the legs sit tight and don't drop out when the tripod
    # is lifted.
    wedge = polygon([(6.4, -t / 2), (22.4, -t / 2 - 0.2), (22.4, t / 2 + 0.2), (6.4, t / 2)])
    slots = union(*[spin(wedge, 120 * i - 90) for i in range(3)])
    hub = cake(
        [
            (circle(26), 0, 22, 'Hub', {'top': 2, 'foot': 1}),
            (slots, 4.4, 17.8, None),
            (union(*[spin(move(rect(14, t + 0.4), 24), 120 * i - 90) for i in range(3)]), -1, 17.8, None),
            (circle(3.4), -1, 99, None),
            # The recess for the head of the screw is so deep that 5 mm of the screw stick out at the top.
            (ngon(6, 11.3 / 2 / np.cos(np.pi / 6)), -1, 8, None),
            (diff(circle(19), circle(16)), 21, 23, 'Hub', {'top': 0.6}),
        ],
        {'Hub': p.hub},
    )
    z = L * 0.72 + 5
    up = [b.turned('x', 90).moved(0, t / 2, z).turned('z', 120 * i - 90) for i in range(3) for b in one]
    on = moved(hub, 0, 0, z - 11.2)
    screw = [rod('Screw', props.SILVER, (0, 0, z + 8), (0, 0, z + 20), 3.1)]
    cam = moved(gear.action_camera(), 0, 0, z + 13)
    flat = hub + [b.moved(36 - L * 0.2, 40 + i * 33 + L * 0.5, 0) for i in range(3) for b in one]
    return flat, up + on + screw + cam


@part(
    id='wall_charging_pocket',
    name='Wall charging pocket',
    cat='phone',
    sub='Stands and docks',
    blurb='Hangs on the charger in the wall socket: the phone rests in its pocket and the cable no longer trails across the floor.',
    note='Only for plug-in chargers that stay cool. The plug itself must reach fully into the socket.',
    settings=[
        select(
            'plug',
            'Charger',
            'us',
            {'us': 'US, 28 x 28 mm', 'eu': 'Europe, round 37 mm', 'cube': 'Big cube, 44 x 44 mm'},
        ),
        number('wide', 'Pocket width', 118, 90, 150, 1, 'mm'),
        number('deep', 'Pocket depth', 18, 12, 30, 1, 'mm'),
        select(
            'emblem',
            'Emblem',
            'lightning',
            {'lightning': 'Lightning', 'heart': 'Heart', 'leaf': 'Leaf', 'star': 'Star'},
        ),
        color('pocket', 'Pocket', TEAL),
        color('ink', 'Emblem color', MUSTARD),
    ],
    look={'tilt': 14, 'turn': 26, 'wall': True},
    fits='Phone, Pocket',
)
def wall_charging_pocket(p):
    w, d, high = p.wide, p.deep, 50.0
    hole = {'us': rect(29, 29, 3), 'eu': circle(19), 'cube': rect(45, 45, 4)}[p.plug]
    # The phone lies on its long side, below the plug.
    top = 108
    # The holder is in front of the wall, with y from 0 to -d. It prints on the floor of its pocket.
    floor = inter(move(rect(w, 2 * d + 12, d * 0.7), 0, 0), move(rect(w, 200), 0, -100))
    box = cake(
        [
            (floor, 0, high, 'Pocket', {'top': 1, 'foot': 1}),
            (inter(offset(floor, -2.6), move(rect(w, 200), 0, -102.6)), 3, 99, None),
            # A phone is longer than the pocket, so the pocket is open on both sides.
            (move(rect(w + 9, d - 2.6), 0, -2.6 - (d - 2.6) / 2), 3, 99, None),
        ],
        {'Pocket': p.pocket},
    )
    back = diff(
        soften(union(move(rect(w, high, 2), 0, high / 2), stroke([(0, high), (0, top)], 70)), 0, 12),
        move(hole, 0, top),
    )
    box += stand(cake([(back, 0, 2.6, 'Pocket', {'top': 0.6})], {'Pocket': p.pocket}))
    box += stand(
        cake([(move(shape(p.emblem, 30, 26), 0, 31), 0, 1.8, 'Emblem', {'top': 0.5})], {'Emblem': p.ink}),
        0,
        -d - 5.6,
    )
    body_ = {'us': rect(27, 27, 3), 'eu': circle(18), 'cube': rect(43, 43, 4)}[p.plug]
    charger = stand(cake([(body_, 0, 34, 'Charger', {'top': 3})], {'Charger': '#fbf8ef'}), 0, 0, top)
    socket = stand(cake([(rect(96, 128, 8), 0, 4, 'Plate', {'top': 1.4})], {'Plate': '#fbf8ef'}), 0, 5, top)
    phone = [b.turned('y', 90).moved(-76, -d / 2 - 1, 42) for b in props.phone()]
    cable = [
        tube(
            'Cable',
            '#fbf8ef',
            curve(
                [
                    (0, -33, top - 6),
                    (8, -48, top - 22),
                    (46, -44, top - 26),
                    (72, -30, 70),
                    (90, -d / 2, 56),
                    (84, -d / 2 - 1, 42),
                    (75, -d / 2 - 1, 42),
                ]
            ),
            1.8,
            12,
        )
    ]
    return box, box + charger + socket + phone + cable
