"""Parts for the car, the trailer, the bike and fishing trips."""

import numpy as np
from kit import gear, props
from kit.cake import cake, leaning, sunk
from kit.colors import CREAM, GREEN, INK, MUSTARD, NIGHT, RED, TEAL
from kit.gear import on_side
from kit.household import bottle, c_clip, side
from kit.outline import blob, circle, curve, polygon, rect, rect_between, stroke
from kit.outlines import shape
from kit.place import moved, on_plate, stand, turned, wrapped
from kit.solid import ball, block, cup, lathe, pull, rod, tube
from kit.text import text
from kit.work import both, diff, inter, mirror, move, offset, scale, soften, union

from .phone_mounts import vent
from .registry import part
from .settings import color, font, number, select
from .settings import text as words


@part(
    id='vent_clip_phone_cradle',
    name='Vent clip phone cradle',
    cat='car',
    sub='Organizers',
    blurb=(
        'A soft-cornered cradle that clips onto the air vent. The phone drops in from above and stays '
        'put over bumps; the charging plug fits below.'
    ),
    note='PETG or ABS: cars get hot. Turn the heating away from the phone. Its claw needs supports.',
    settings=[
        number('phone', 'Phone width', 78, 62, 92, 0.5, 'mm', hint='With its case.'),
        number('thick', 'Phone thickness', 12, 8, 18, 0.5, 'mm', hint='With its case.'),
        number('louver', 'Louver thickness', 2.4, 1.2, 4, 0.1, 'mm'),
        color('cradle', 'Cradle', MUSTARD),
    ],
    look={'tilt': 14, 'turn': 28, 'wall': True},
    fits='Cradle, Phone',
)
def vent_clip_phone_cradle(p):
    w, t, g = p.phone + 0.8, p.thick + 0.6, p.louver
    plan = rect(w + 7, t + 7, 6)
    room = rect(w, t, 2)
    window = move(rect(w - 24, 40), 0, -t / 2 - 10)
    high = 62.0
    body = cake(
        [
            (plan, 0, high, 'Cradle', {'top': 1.4, 'foot': 1}),
            (room, 3.4, 99, None),
            (window, 9, 99, None),
            (rect(22, t + 0.1, 3), -1, 9, None),
        ],
        {'Cradle': p.cradle},
    )
    # The jaws of the claw reach back between the narrow louvers of the air vent and pinch one of them with
    # their tips.
    z, y = high * 0.56, t / 2 + 3
    jaw = union(
        polygon(
            [
                (y, z - g / 2 - 5),
                (y + 3, z - g / 2 - 4),
                (y + 16, z - g / 2 - 2),
                (y + 16, z - g / 2 - 0.5),
                (y + 14, z - g / 2 + 0.3),
                (y, z - g / 2 - 0.1),
            ]
        ),
        polygon(
            [
                (y, z + g / 2 + 0.1),
                (y + 14, z + g / 2 - 0.3),
                (y + 16, z + g / 2 + 0.5),
                (y + 16, z + g / 2 + 2.4),
                (y, z + g / 2 + 4),
            ]
        ),
    )
    body += side('Cradle', p.cradle, jaw, 16)
    phone = moved(props.phone(p.phone - 1, p.thick - 1), 0, 0, 3.6)
    return body, body + phone + vent((0, y + 0.4, z), 170, 5)


@part(
    id='cup_holder_plug_tray',
    name='Cup holder tray',
    cat='car',
    sub='Organizers',
    blurb='Turns the spare cup holder into a little table: fries in front, coins at the side, the phone upright behind.',
    note='Glue the tray onto the plug.',
    settings=[
        number('low', 'Cup holder, bottom', 66, 55, 85, 1, 'mm'),
        number('high', 'Cup holder, top', 74, 60, 100, 1, 'mm'),
        number('wide', 'Tray width', 160, 110, 210, 5, 'mm'),
        color('tray', 'Tray', NIGHT),
        color('plug', 'Plug', RED),
    ],
    look={'tilt': 30, 'turn': 24},
)
def cup_holder_plug_tray(p):
    w, d = p.wide, 124.0
    outer = rect(w, d, 22)
    inner = offset(outer, -3.4)
    cells = [
        soften(inter(inner, move(rect(a, d * 0.6), x, -d * 0.2)), 6, 0)
        for a, x in ((w * 0.6, -w * 0.2), (w * 0.4 - 4, w * 0.3 + 2))
    ]
    slot = move(rect(min(84, w - 26), 13, 3), 0, d * 0.3)
    a, b = p.low / 2 - 0.5, max(p.high, p.low) / 2 - 0.5
    # The plug for the car's cup holder has a rim, which fits into this groove below the tray.
    groove = diff(circle(b + 0.2), circle(b - 2.8))
    tray = cake(
        [
            (outer, 0, 22, 'Tray', {'top': 1.6, 'foot': 2}),
            (inter(outer, move(rect(w, 40), 0, d * 0.5 - 20)), 20, 34, 'Tray', {'top': 1.6}),
            (union(*cells), 6, 99, None),
            (slot, 8, 99, None),
            (groove, -1, 3, None),
        ],
        {'Tray': p.tray},
    )
    plug = [lathe('Plug', p.plug, cup([(a, 0), (b, 66)], 2.5), 96)]
    fries = pull('Fries', RED, rect(44, 24, 4), [(0, 0), (4, 36)])
    sticks = [
        block(
            'Fry',
            MUSTARD,
            5,
            5,
            30 + 5 * ((i * 7) % 4),
            0.6,
            (-w * 0.2 + (i % 7 - 3) * 6.2, -d * 0.2 + (i // 7 - 1) * 7, 28),
        ).turned('z', 0)
        for i in range(21)
    ]
    things = [fries.moved(-w * 0.2, -d * 0.2, 6.2), *sticks, *moved(props.phone(), 0, d * 0.3, 8.4)]
    things += [
        lathe('Coin', c, [(0, 0), (10, 0), (10, 2), (0, 2)], 32).moved(w * 0.3 + x, -d * 0.24 + y, 6.2 + z)
        for c, x, y, z in (
            (props.SILVER, 0, 0, 0),
            ('#d9b04f', 3, 3, 2),
            (props.SILVER, -3, 20, 0),
            ('#c98a5a', 0, 2, 4),
        )
    ]
    return tray + moved(plug, 0, d / 2 + b + 8), moved(tray + things, 0, 0, 63) + plug


def car_seat():
    """For the picture: the back of a front seat with its headrest. The side that the viewer sees is at y =
    0."""
    seat = stand(
        cake(
            [
                (
                    blob(
                        [
                            (0, 260),
                            (110, 250),
                            (140, 120),
                            (150, 0),
                            (0, -6),
                            (-150, 0),
                            (-140, 120),
                            (-110, 250),
                        ]
                    ),
                    0,
                    70,
                    'Seat',
                    {'top': 16, 'foot': 16},
                ),
                (rect(8, 0.1), 0, 1, 'Seat'),
            ],
            {'Seat': '#4a4d58'},
        ),
        0,
        70,
    )
    head = stand(
        cake(
            [(move(rect(170, 90, 34), 0, 330), 0, 60, 'Seat', {'top': 18, 'foot': 18})], {'Seat': '#4a4d58'}
        ),
        0,
        66,
    )
    return seat + head + [rod('Post', props.SILVER, (s * 36, 36, 240), (s * 36, 36, 310), 5) for s in (-1, 1)]


@part(
    id='seat_back_trash_bin',
    name='Seat back trash bin',
    cat='car',
    sub='Organizers',
    blurb='Wrappers and tissues go here, not onto the floor. Hangs from the headrest by a strap and takes a small bag under its frame.',
    note='Hang it with webbing or a luggage strap up to 25 mm wide.',
    settings=[
        number('wide', 'Width', 150, 100, 200, 5, 'mm'),
        number('deep', 'Depth', 90, 60, 130, 5, 'mm'),
        number('high', 'Height', 180, 120, 230, 5, 'mm'),
        words('text', 'Words', 'FEED ME', 12),
        color('bin', 'Bin', GREEN),
        color('frame', 'Frame and face', CREAM),
    ],
    look={'tilt': 18, 'turn': 28, 'wall': True},
)
def seat_back_trash_bin(p):
    w, d, h = p.wide, p.deep, p.high
    plan = rect(w - 16, d - 16, 16)
    body = [pull('Bin', p.bin, plan, [(0, 0), (8, h), (5.6, h), (-2.2, 2.4)])]
    ears = [move(diff(soften(rect(38, 26), 5, 0), rect(27, 5, 1)), s * (w / 2 - 28), h + 5) for s in (-1, 1)]
    body += [b for e in ears for b in stand(cake([(e, 0, 4, 'Bin', {'top': 0.8})], {'Bin': p.bin}), 0, d / 2)]
    rim = soften(rect(w + 6, d + 6, 20), 0, 0)
    frame = cake(
        [
            (diff(rim, rect(w - 18, d - 18, 12)), 0, 3, 'Frame', {'foot': 0.8}),
            (diff(rim, rect(w + 0.8, d + 0.8, 16.4)), 3, 14, 'Frame', {'top': 0.6}),
            (move(rect(w - 8, 30), 0, d / 2 + 8), -1, 99, None),
        ],
        {'Frame': p.frame},
    )
    # A face with an open mouth on the front of the bin. It leans like the wall.
    lean = np.degrees(np.arctan2(8, h))
    y = lambda z: -(d - 16) / 2 - 8 * z / h
    eyes = both(move(circle(9), w * 0.2, h * 0.66))
    pupils = union(*[move(circle(4.4), s * w * 0.2 + 2, h * 0.66 - 2) for s in (-1, 1)])
    mouth = inter(move(circle(w * 0.24), 0, h * 0.5), move(rect(w, h), 0, 0))
    word = move(text(p.text, 16, 'luckiest-guy', fit=(w * 0.7, 18)), 0, h * 0.15)
    face = cake(
        [(union(eyes, mouth, word), 0, 1.8, 'Frame', {'top': 0.4}), (pupils, 1.8, 2.6, 'Pupils')],
        {'Frame': p.frame, 'Pupils': p.bin},
    )
    face = [b.turned('x', lean).moved(0, y(0) + 0.5, 0) for b in stand(face)]
    strap = gear.strap(INK, [(d / 2 + 2, h - 2), (d / 2 + 2, h + 60), (d / 2 + 26, h + 112)], 24)
    straps = moved(strap, -w / 2 + 28) + moved(strap, w / 2 - 28)
    paper = [
        ball('Paper', CREAM, (-14, -6, h + 8), (15, 13, 13), 9),
        ball('Wrapper', RED, (20, 4, h + 6), (13, 12, 11), 8),
        ball('Paper', MUSTARD, (2, 12, h + 10), (11, 10, 12), 8),
    ]
    on = [b.turned('y', 180).moved(0, 0, h + 3.2) for b in frame]
    return body + face + moved(frame, 0, d + 26) if d < 100 else body + face + moved(
        frame, w + 20
    ), body + face + on + straps + paper + moved(car_seat(), 0, d / 2 + 6, h - 170)


@part(
    id='wedge_seat_gap_filler',
    name='Seat gap filler',
    cat='car',
    sub='Organizers',
    blurb='Closes the crack beside the seat that eats phones and fries, and gives you a pocket for both. Its soft wedge fits many gaps.',
    note='Mind the belt buckle: it must stay free. Print in PETG.',
    settings=[
        number('gap', 'Gap width', 32, 18, 60, 1, 'mm'),
        number('long', 'Length', 220, 140, 245, 5, 'mm'),
        number('deep', 'Depth', 75, 50, 110, 5, 'mm'),
        number('brim', 'Rim width', 14, 6, 22, 1, 'mm'),
        color('filler', 'Filler', NIGHT),
        color('coins', 'Coin tray', MUSTARD),
    ],
    look={'tilt': 30, 'turn': 42},
    fits='Filler, Coin tray',
)
def wedge_seat_gap_filler(p):
    g, L, h, k = p.gap - 6, p.long - 2 * p.brim - 6, p.deep, p.brim
    plan = rect(L, g, min(g, 30) / 2 - 0.5)
    line = [(0, 0), (3, h - k), (3 + k, h), (3 + k, h + 2.4), (3 - 1, h + 2.4), (0.6, h - k), (-2.4, 2.6)]
    body = [pull('Filler', p.filler, plan, line)]
    x = L * 0.2
    body.append(block('Filler', p.filler, 2.6, g - 0.6, h - k, 0, (x, 0, 1)))
    # A shallow coin tray hangs by its rim in the smaller compartment.
    cell = L / 2 - x + 2
    tray = rect(cell - 8, g - 1.5, min(g, 30) / 2 - 2)
    coins = cake(
        [
            (tray, 0, 18.8, 'Coin tray', {'foot': 1}),
            *leaning(lambda by: offset(tray, by), 18.8, 24, 'Coin tray', 5.2),
            (offset(tray, -2), 2, 99, None),
        ],
        {'Coin tray': p.coins},
    )
    at = (x + cell / 2 - 1, 0, h - 19)
    phone = [b.turned('z', 6).moved(-L * 0.2, 0, 4) for b in props.phone(74, 8, 140)] if g > 12 else []
    money = [
        lathe('Coin', c, [(0, 0), (9, 0), (9, 2), (0, 2)], 32)
        .turned('y', 70)
        .moved(at[0] - 8 + 6 * i, 0, h + 4)
        for i, c in enumerate((props.SILVER, '#d9b04f', props.SILVER, '#c98a5a'))
    ]
    # For the picture: the seat and the console on both sides of the gap.
    seats = [
        block('Seat', '#b98a63', L + 60, 84, h + 2, 16, (0, g / 2 + 47, -4), top=12),
        block('Console', '#5b6072', L + 60, 50, h - 2, 8, (0, -g / 2 - 30, -4), top=4),
    ]
    return body + moved(coins, 0, g / 2 + k + 16 + g / 2), body + moved(coins, *at) + phone + money + seats


@part(
    id='horn_tie_down_cleat',
    name='Horn tie-down cleat',
    cat='car',
    sub='Care and outside',
    blurb='Two turns around the horns and the rope holds: for the trailer, the roof box, the awning or a little boat.',
    note='For light loads only, never for securing cargo in traffic. Print solid, lying on its side, in PETG or ASA.',
    settings=[
        number('long', 'Length', 120, 70, 180, 5, 'mm'),
        number('rope', 'Rope', 8, 4, 14, 1, 'mm'),
        number('screw', 'Screw', 5, 3, 8, 0.5, 'mm'),
        color('cleat', 'Cleat', RED),
    ],
    look={'tilt': 38, 'turn': 24},
)
def horn_tie_down_cleat(p):
    L, r = p.long, p.rope
    wide, z = max(r * 0.6 + 16, 2 * p.screw + 12), 8 + r * 1.9
    horns = stroke(
        curve([(-L / 2 + 5, z + 9), (-L * 0.22, z + 4), (0, z + 3), (L * 0.22, z + 4), (L / 2 - 5, z + 9)]),
        [8, 15, 16, 15, 8],
    )
    posts = union(*[stroke([(s * L * 0.1, z), (s * L * 0.16, 5)], 14) for s in (-1, 1)])
    foot = move(rect(L * 0.98, 8, 3), 0, 4)
    region = soften(inter(union(horns, posts, foot), move(rect(999, 999), 0, 499.5)), 0, 6)
    # The screws go in from above, through the horns of the cleat. The upper part of each hole is wide enough
    # for the screw's head and the screwdriver.
    holes = [
        q
        for s in (-1, 1)
        for q in ((s * L * 0.38, p.screw / 2 + 0.2, -1, 9, 'z'), (s * L * 0.38, p.screw + 0.3, 5, 99, 'z'))
    ]
    up = [b.turned('z', 90) for b in gear.bored('Cleat', p.cleat, region, wide, holes, top=4, foot=4)]
    # For the picture: a rope on a jetty, with two turns around the cleat and the rest coiled next to it.
    e, low = wide / 2 + r / 2, 8 + r / 2
    a = np.linspace(-0.5 * np.pi, 3.5 * np.pi, 60)
    turns = np.column_stack(
        [L * 0.23 * np.cos(a), (e + 1) * np.sin(a), low + r * 0.9 * (a + 1.57) / 2 / np.pi]
    )
    b = np.linspace(0.5 * np.pi, 6.4 * np.pi, 90)
    q = 36 - 1.04 * r * b / 2 / np.pi
    coil = np.column_stack([L * 0.42 + q * np.cos(b), -e - 52 + q * np.sin(b), 0 * b + r / 2])
    line = np.concatenate(
        [
            curve([(-L * 0.7, -e - 8, r / 2), (-L * 0.4, -e - 4, low), turns[0]], 10),
            turns[1:-1],
            curve([turns[-1], (L * 0.22, -e - 6, low), coil[0]], 10),
            coil[1:],
        ]
    )
    twist = r / 2 * (1 + 0.08 * np.cos(np.arange(len(line)) * 2.1))
    planks = [
        block(
            'Jetty', ('#b98a55', '#c99b66')[i % 2], L * 1.5, 27, 8, 2, (L * 0.06, -84 + 28.4 * i, -8), top=1
        )
        for i in range(5)
    ]
    return on_plate(turned(up, 'x', -90)), [*up, tube('Rope', CREAM, line, twist, 16), *planks]


@part(
    id='initial_tow_hitch_cover',
    name='Initial tow hitch cover',
    cat='car',
    sub='Care and outside',
    blurb='Keeps dirt out of the receiver and puts your letter on the back of the truck. Takes the same pin as the hitch.',
    note="ASA or PETG. Take it out before you tow; it mustn't hide the plate or lights.",
    settings=[
        words('letter', 'Letters', 'M', 3),
        font(default='roboto-slab'),
        select('receiver', 'Receiver', 'two', {'small': '1 1/4 in', 'two': '2 in', 'big': '2 1/2 in'}),
        select('style', 'Shape', 'shield', {'shield': 'Shield', 'round': 'Round', 'square': 'Square'}),
        number(
            'pin',
            'Pin behind the opening',
            64,
            30,
            90,
            1,
            'mm',
            hint="From the receiver's opening to the middle of its pin hole.",
        ),
        number('wide', 'Width', 100, 85, 150, 5, 'mm'),
        color('cover', 'Cover', NIGHT),
        color('ink', 'Letter and rim', MUSTARD),
    ],
    look={'tilt': 12, 'turn': 28, 'wall': True},
    fits='Cover, Receiver',
)
def initial_tow_hitch_cover(p):
    w = p.wide
    k = w / 100
    shield = [
        a * k
        for a in blob(
            [
                (0, 58, 1),
                (24, 52),
                (50, 50, 1),
                (49, 8),
                (32, -34),
                (0, -58, 1),
                (-32, -34),
                (-49, 8),
                (-50, 50, 1),
                (-24, 52),
            ],
            10,
        )
    ]
    face = {'shield': shield, 'round': circle(w / 2), 'square': rect(w, w, 12)}[p.style]
    tube_ = {'small': 31.75, 'two': 50.8, 'big': 63.5}[p.receiver] - 1
    rim = diff(offset(face, -4), offset(face, -8))
    letter = (
        inter(text(p.letter, w * 0.56, p.font, fit=(w * 0.64, w * 0.6), thick=0.5), offset(face, -9))
        if p.letter.strip()
        else shape('star', w * 0.5)
    )
    # The picture is recessed into the lower face. On the back is the plug for the receiver, the square tube
    # of a trailer hitch. The hole for the hitch pin is 2 mm longer than wide, because owners can't measure
    # the pin's position more exactly. With this play, the cover can only move outwards.
    hole = 8.3 if p.receiver != 'small' else 6.7
    heights = np.linspace(-hole - 0.5, hole + 1.5, 45)
    wide_at = lambda z: 2 * np.sqrt(max(hole**2 - max(-0.5 - z, z - 1.5, 0) ** 2, 0.01))
    plug, at = rect(tube_, tube_, 5), 7 + p.pin
    body = cake(
        [
            (face, 0, 7, 'Cover', {'foot': 0.6}),
            *sunk(mirror(union(rim, letter)), 'Letters'),
            (diff(plug, rect(tube_ - 8, tube_ - 8, 2)), 7, at + 18, 'Cover', {'top': 1}),
            *[(rect(200, wide_at((a + b) / 2)), at + a, at + b, None) for a, b in zip(heights, heights[1:])],
        ],
        {'Cover': p.cover, 'Letters': p.ink},
    )
    s = tube_ + 1
    receiver = stand(
        cake(
            [
                (diff(rect(s + 16, s + 16, 5), rect(s, s, 3)), 0, 80, 'Receiver', {'top': 1}),
                (diff(rect(s + 26, s + 26, 6), rect(s, s, 3)), 68, 80, 'Receiver', {'top': 2}),
            ],
            {'Receiver': '#3c4050'},
        ),
        0,
        90,
    )
    return body, gear.faced(body, -18) + receiver


@part(
    id='strap_bar_phone_mount',
    thin=0.05,
    name='Strap-on bar phone mount',
    cat='car',
    sub='Bike and outdoor',
    blurb='For stroller, shopping cart, scooter or treadmill: two hook-and-loop straps tie it to any bar, no tools needed.',
    note='Two straps up to 20 mm wide. Glue the saddle below the holder, across or along. PETG keeps the jaws springy. Supports help below its jaws.',
    settings=[
        number('bar', 'Bar width', 30, 18, 50, 1, 'mm'),
        number('phone', 'Phone width', 77, 62, 92, 0.5, 'mm', hint='With its case.'),
        number('thick', 'Phone thickness', 11, 7, 17, 0.5, 'mm', hint='With its case.'),
        color('mount', 'Mount', TEAL),
    ],
    look={'tilt': 34, 'turn': 28},
    fits='Phone, Mount',
)
def strap_bar_phone_mount(p):
    w, t, r = p.phone - 0.4, p.thick + 0.4, p.bar / 2
    # The mount as seen from its end: jaws that squeeze the phone, and a saddle below them for the handlebar.
    jaws = soften(
        union(
            stroke(
                [
                    (-w / 2 + 5, t + 2.2),
                    (-w / 2 - 2, t + 2),
                    (-w / 2 - 2, -2),
                    (w / 2 + 2, -2),
                    (w / 2 + 2, t + 2),
                    (w / 2 - 5, t + 2.2),
                ],
                4,
            )
        ),
        0,
        1.4,
    )
    long = 70.0
    holder = cake(
        [
            (jaws, 0, long, 'Mount', {'top': 1, 'foot': 0.5}),
            (both(move(rect(40, 60), w / 2 + 2, t / 2 + 30)), 20, 36, None),
            *[(both(move(rect(40, 60), w / 2 + 2, t / 2 + 30 + i)), 36 + i, 37 + i, None) for i in range(11)],
            (both(move(rect(40, 60), w / 2 + 2, t / 2 + 41)), 47, long - 20, None),
            # The phone stands on these two blocks; its plug fits between them.
            (both(move(rect(w / 2 - 14, t + 3), w / 4 + 8, t / 2 - 0.5)), 0, 3, 'Mount', {'foot': 0.5}),
        ],
        {'Mount': p.mount},
    )
    saddle = diff(
        polygon([(-r - 3, 0), (r + 3, 0), (r - 1, -r * 0.7 - 6), (-r + 1, -r * 0.7 - 6)]),
        move(circle(r), 0, -r - 5),
    )
    saddle = union(saddle, rect(2 * r + 6, 4))
    # Holder and saddle print standing on their ends. The straps go through the slots of both and hold them
    # together.
    foot = cake(
        [
            (move(saddle, 0, -3), 0, 56, 'Mount', {'top': 0.8, 'foot': 0.5}),
            *[(move(rect(2 * r + 20, 2.6), 0, -6.2), z, z + 21, None) for z in (5, 30)],
        ],
        {'Mount': p.mount},
    )
    up = [b.turned('x', 90).turned('z', 180).moved(0, -long / 2) for b in holder]
    base = [b.turned('x', 90).turned('z', 90).moved(-28, 0, 0) for b in foot]
    z = -r - 8
    bar = [
        rod('Bar', '#3c4050', (-130, 0, z), (130, 0, z), r - 0.2),
        rod('Grip', INK, (-132, 0, z), (-64, 0, z), r + 2.4),
        rod('Grip', INK, (64, 0, z), (132, 0, z), r + 2.4),
    ]
    a = np.linspace(-0.5, np.pi + 0.5, 30)
    bands = [
        b.moved(x)
        for x in (-12.5, 12.5)
        for b in gear.strap(RED, [((r + 1.4) * np.cos(q), z - (r + 1.4) * np.sin(q)) for q in a], 20)
    ]
    phone = [
        b.turned('x', -90).moved(0, 3 - long / 2, t / 2 + 0.1)
        for b in props.phone(p.phone - 1, p.thick - 0.4)
    ]
    return holder + moved(foot, 0, -r - 16), [
        b.turned('x', 26, (0, 0, z)) for b in up + base + phone + bands
    ] + bar


@part(
    id='snap_bottle_cage',
    name='Snap-on bottle cage',
    cat='car',
    sub='Bike and outdoor',
    blurb='Snaps onto the frame of a bike, stroller or scooter that has no screws for a bottle. An extra strap makes it safe on rough roads.',
    note='PETG. Add a strap through the slots for real trails.',
    settings=[
        number('bottle', 'Bottle width', 74, 60, 90, 0.5, 'mm'),
        number('tube', 'Frame tube', 31, 22, 50, 0.5, 'mm'),
        number('high', 'Height', 105, 75, 140, 5, 'mm'),
        color('cage', 'Cage', RED),
    ],
    look={'tilt': 18, 'turn': -36},
)
def snap_bottle_cage(p):
    # The clip is slightly narrower than the bike's frame tube. Otherwise the bottle would turn around the
    # tube.
    R, r, h = p.bottle / 2 + 0.5, p.tube / 2 - 0.25, p.high
    wall = diff(circle(R + 3.4), circle(R))
    # The clip is as long as the cage is high. With the thick wall and neck that suit a thick tube, it would
    # be too stiff for a thin one.
    hug = c_clip(r, 1.6 + 0.036 * p.tube, 130)
    back = R + 3.4 + r + 1.4
    spine = union(
        diff(move(rect(min(26, p.tube * 0.6), 16, 2), 0, R + 4), circle(R), move(circle(r), 0, back)),
        diff(move(hug, 0, back), circle(R)),
    )
    spine = soften(spine, 0, 2)
    body = [
        (circle(R + 3.4), 0, 3, 'Cage', {'foot': 0.8}),
        (circle(R * 0.62), -1, 4, None),
        (wall, 3, 20, 'Cage'),
    ]
    cage = cake([*body, (diff(spine, circle(R)), 0, h, 'Cage', {'top': 1, 'foot': 0.5})], {'Cage': p.cage})
    # The net above the clip is drawn flat, with x in degrees around the bottle. Each window runs to a point
    # at the top, because a wide top edge would sag while printing.
    long = 2 * np.pi * R
    gable = 20 * long / 360
    window = lambda a: polygon(
        [(a, 30), (a + 40, 30), (a + 40, h - 16 - gable), (a + 20, h - 16), (a, h - 16 - gable)]
    )
    holes = union(*[window(a) for a in (-200, -20, 30, 110, 160)], rect_between(-124, -9, -56, 999))
    net = diff(rect_between(-long / 2, 19, long / 2, h), scale(holes, long / 360, 1))
    cage += wrapped([(net, 0, 3.4, 'Cage', {'top': 0.8})], {'Cage': p.cage}, R, angle=0)
    drink = moved(bottle(TEAL, p.bottle / 2, 195, MUSTARD, CREAM), 0, 0, 3.4)
    frame = [rod('Frame', NIGHT, (0, back, -70), (0, back, 220), r - 0.1)]
    return cage, [b.turned('y', 24).moved(0, 0, 40) for b in cage + drink + frame]


@part(
    id='wall_wheel_bike_hook',
    name='Wall wheel bike hook',
    cat='car',
    sub='Bike and outdoor',
    blurb=(
        'Hooks into the rim between two spokes and holds a spare wheel flat on the wall, off the floor. '
        'A light bike hangs from it, too, and leans on its handlebar.'
    ),
    note='PETG, solid, lying on its side; two 6 mm screws into a stud. For bikes up to 12 kg; check it now and then.',
    settings=[
        number('rim', 'Tire width', 45, 25, 65, 1, 'mm'),
        number('wide', 'Hook width', 24, 18, 36, 1, 'mm'),
        number('thick', 'Hook thickness', 14, 11, 20, 1, 'mm'),
        color('hook', 'Hook', MUSTARD),
    ],
    look={'tilt': 12, 'turn': 42, 'wall': True},
)
def wall_wheel_bike_hook(p):
    g, t = p.rim + 14, p.thick
    plate = stroke([(-5, 64), (-5, -56)], 10)
    hook = stroke(
        curve([(-6, 0), (-g * 0.45, -8), (-g - 2, -2), (-g - 8, 18), (-g - 5, 30)]),
        [t + 4, t, t, t * 0.9, t * 0.8],
    )
    brace = polygon([(-6, 4), (-6, -44), (-g * 0.62, -8)])
    region = soften(inter(union(plate, hook, brace), move(rect(400, 400), -200, 0)), 1, 7)
    holes = [q for z in (42, -46) for q in ((z, 3.2, -40, 3, 'y'), (z, 6.2, -60, -6, 'y'))]
    body = gear.bored('Hook', p.hook, region, p.wide, holes, top=3, foot=3)
    R, up = 165.0, t / 2 - 7
    a = np.linspace(0, 2 * np.pi, 90, endpoint=False)
    loop = lambda q: np.column_stack([q * np.cos(a), 0 * a, q * np.sin(a)])
    inner = R - p.rim * 0.4 - 9
    wheel = [
        tube('Tire', INK, loop(R), p.rim * 0.4, 20, closed=True),
        tube('Rim', props.SILVER, loop(inner + 6), 6, 12, closed=True),
        rod('Hub', RED, (0, -20, 0), (0, 20, 0), 10),
    ]
    wheel += [
        rod(
            'Spoke',
            props.SILVER,
            (0, 0, 0),
            ((inner + 3) * np.cos(q), 0, (inner + 3) * np.sin(q)),
            1.2,
            None,
            8,
        )
        for q in a[2::5]
    ]
    return on_side(body), body + moved(wheel, 0, -g * 0.5, up - inner)


@part(
    id='bucket_rim_rod_holder',
    name='Bucket rim rod holder',
    cat='car',
    sub='Bike and outdoor',
    blurb='Clips onto any bait bucket and keeps the fishing rod at a good angle, so your hands are free for coffee.',
    note='Fill the bucket with water or sand first. PETG or ASA.',
    settings=[
        number('rod', 'Rod handle width', 30, 18, 45, 1, 'mm'),
        number('rim', 'Bucket rim thickness', 5, 2, 12, 0.5, 'mm'),
        number('high', 'Tube height', 110, 70, 180, 5, 'mm'),
        color('holder', 'Holder', RED),
    ],
    look={'tilt': 24, 'turn': 40},
    fits='Bucket, Holder',
)
def bucket_rim_rod_holder(p):
    r, g, h = p.rod / 2 + 1, p.rim + 1.2, p.high
    # The tube for the fishing rod prints standing. The clip next to it goes over the bucket's rim, and its
    # roof is slanted so that it prints without supports. The inner leg leans, because buckets get narrower
    # towards the bottom.
    lean = 0.14 * (h - 10)
    body = [
        lathe(
            'Holder',
            p.holder,
            [
                (0, 0),
                (r + 2, 0),
                (r + 3, 1),
                (r + 3, h - 4),
                (r + 5.4, h),
                (r + 2, h),
                (r, h - 5),
                (r, 4),
                (0, 4),
            ],
            72,
        )
    ]
    y = r + 2
    clip = polygon(
        [
            (y - 2, h * 0.3),
            (y + 1.6, h * 0.3),
            (y + 1.6, h - 10 - g),
            (y + 1.6 + g, h - 10),
            (y + 1.6 + g + lean, 0),
            (y + 5.6 + g + lean, 0),
            (y + 5.6 + g, h - 10),
            (y + 5.6 + g, h - 4),
            (y - 2, h - 4),
        ]
    )
    body += side('Holder', p.holder, clip, 24, top=1, foot=1)
    R, z, deep = 84.0, h - 11 - g, max(130, h)
    inside = y + 2.2 + p.rim / 2 + R
    bucket = [
        lathe(
            'Bucket',
            TEAL,
            [
                (0, z - deep),
                (R - 0.12 * deep, z - deep),
                (R + p.rim / 2, z),
                (R - p.rim / 2, z),
                (R - 0.12 * deep - 3, z - deep + 3),
                (0, z - deep + 3),
            ],
            80,
        ).moved(0, inside)
    ]
    bucket += [
        lathe('Water', '#8fc1cf', [(0, z - 30), (R - 6, z - 30), (R - 6, z - 28), (0, z - 28)], 60).moved(
            0, inside
        )
    ]
    handle = [
        rod('Cork', '#c99b66', (0, 0, 5), (0, 0, h + 60), r - 1.4),
        rod('Rod', INK, (0, 0, h + 58), (0, 0, h + 130), 6, 5),
        rod('Reel', props.SILVER, (-20, -r - 14, h + 30), (20, -r - 14, h + 30), 17),
        rod('Reel', TEAL, (-9, -r - 14, h + 30), (9, -r - 14, h + 30), 18),
        rod('Reel', INK, (0, -r, h + 30), (0, 0, h + 30), 4),
    ]
    fish = [
        b.turned('x', 90).turned('z', 20).moved(20, inside - 10, z - 8)
        for b in cake([(shape('fish', 70), 0, 14, 'Fish', {'top': 5, 'foot': 5})], {'Fish': '#e0703a'})
    ]
    return body, body + bucket + handle + fish


def lantern(tint=RED):
    """For the picture: a camping lantern that hangs from (0, 0, 0)."""
    a = np.linspace(0, np.pi, 24)
    bow = tube('Bow', props.SILVER, np.column_stack([26 * np.cos(a), 0 * a, -34 + 32 * np.sin(a)]), 1.6, 10)
    glow = lathe('Light', '#ffe3a0', [(0, -92), (20, -92), (23, -74), (20, -56), (0, -56)], 40)
    glow.glow = 0.9
    return [
        bow,
        glow,
        lathe('Lantern', tint, [(0, -56), (25, -56), (27, -52), (18, -40), (9, -34), (0, -33)], 48),
        lathe('Lantern', tint, [(0, -112), (27, -112), (29, -108), (27, -94), (22, -92), (0, -92)], 48),
        *[
            rod(
                'Bar',
                tint,
                (23 * np.cos(q), 23 * np.sin(q), -93),
                (23 * np.cos(q), 23 * np.sin(q), -55),
                1.3,
                None,
                10,
            )
            for q in np.arange(4) * np.pi / 2 + 0.4
        ],
    ]


@part(
    id='pole_clamp_lantern_hook',
    name='Pole clamp lantern hook',
    cat='car',
    sub='Bike and outdoor',
    blurb='Snaps around a tent or awning pole and bites tighter the more hangs on it. For the lantern, a towel or wet shoes.',
    note='PETG or ASA. Up to 1 kg.',
    settings=[
        number('pole', 'Pole width', 25, 10, 45, 0.5, 'mm'),
        number('reach', 'Hook reach', 52, 35, 90, 1, 'mm'),
        number('thick', 'Thickness', 16, 10, 24, 1, 'mm'),
        color('hook', 'Hook', MUSTARD),
    ],
    look={'tilt': 12, 'turn': 28, 'wall': True},
    fits='Arm, Hook',
)
def pole_clamp_lantern_hook(p):
    # The clamp is slightly narrower than the pole. Otherwise it would slide down.
    r, L = p.pole / 2 - 0.2, p.reach
    # Two rings, drawn from above, clamp the pole. The hook between them is a separate piece, because it would
    # hang in the air while printing. A thin pole needs a thinner ring with a wider opening, because a thick
    # ring would be too stiff to snap on. Around a thick pole, a thin ring would let go when the weight on the
    # hook pulls at its upper edge.
    ring_ = c_clip(r, 1.05 + 0.08 * p.pole, max(105, 150 - 1.4 * p.pole), 180)
    tab = move(rect(16, 17, 3), r + 9, 0)
    clamp = cake(
        [
            (
                soften(diff(union(ring_, tab), circle(r)), 0, 2),
                0,
                2 * p.thick + 8,
                'Hook',
                {'top': 1, 'foot': 0.5},
            ),
            (move(rect(8.4, 8.4, 1), r + 10.5, 0), -1, 99, None),
        ],
        {'Hook': p.hook},
    )
    high = 2 * p.thick + 8
    line = curve(
        [
            (r + 10.5, high * 0.5 + 3),
            (r + 18, high * 0.5 + 12),
            (r + L * 0.6, high * 0.5 + 6),
            (r + L, high * 0.5 - 6),
            (r + L + 9, high * 0.5 + 2),
            (r + L + 10, high * 0.5 + 12),
        ],
        10,
    )
    post = move(rect(8, high + 4), r + 10.5, 2)
    arm = union(post, stroke(line, 8), move(circle(5.4), r + L + 10, high * 0.5 + 13))
    arm = cake([(arm, 0, 8, 'Arm', {'top': 1, 'foot': 0.4})], {'Arm': p.hook})
    up = stand(arm, 0, 4)
    pole = [rod('Pole', props.SILVER, (0, 0, -150), (0, 0, 90), r - 0.1)]
    hung = moved(turned(lantern(), 'z', 90), r + L, 0, high * 0.5 + 1.6)
    return clamp + moved(arm, 8, r + high), moved(clamp, 0, 0, -high / 2) + up + pole + hung
