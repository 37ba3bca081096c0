"""Organizers for the entry, the closet, the bathroom counter and the charger."""

import numpy as np
from kit import gear, props
from kit.cake import cake
from kit.colors import BLUSH, BROWN, CREAM, GREEN, GREY, INK, LILAC, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.household import ring_prop, screw_holes, side
from kit.outline import circle, curve, ngon, polygon, rect, stroke
from kit.outlines import shape
from kit.people import shoe
from kit.place import moved, on_plate, row, stand, turned
from kit.solid import ball, block, lathe, rod, tube
from kit.text import text
from kit.vessel import dish
from kit.work import both, box, diff, inter, move, offset, soften, spin, union

from .registry import part
from .settings import color, number, select
from .settings import text as words


def remote(x, y, z, tint, long, wide, thick):
    """For pictures: a standing remote control with its keys to the front."""
    keys = union(*[move(circle(3), i * 9, long * 0.2 - j * 10) for i in (-1, 0, 1) for j in range(5)])
    out = cake(
        [
            (rect(wide, long, 10), 0, thick, 'Remote', {'top': 3, 'foot': 2}),
            (keys, thick, thick + 0.8, 'Keys'),
            (move(circle(4), -11, long * 0.38), thick, thick + 0.8, 'Power'),
        ],
        {'Remote': tint, 'Keys': GREY if tint != GREY else CREAM, 'Power': RED},
    )
    return stand(out, x, y + thick / 2, z + long / 2)


@part(
    id='stepped_remote_holder',
    name='Stepped remote holder',
    cat='organize',
    sub='Entry and closet',
    blurb='TV, sound and lights: each remote has its step, and none of them hides between the cushions.',
    settings=[
        number('count', 'Remotes', 3, 2, 4),
        number('wide', 'Remote width', 50, 40, 65, 1, 'mm'),
        number('thick', 'Remote thickness', 26, 18, 36, 1, 'mm'),
        words('text', 'Words', 'TV time', 14),
        color('holder', 'Holder', TEAL),
        color('ink', 'Words', CREAM),
    ],
    look={'tilt': 22, 'turn': -26},
    fits='Holder, Remote, Keys',
)
def stepped_remote_holder(p):
    thick = p.thick + 3
    w, d, n = p.wide + 24, thick + 3.4, p.count
    deep = n * d + 3.4
    outer = move(rect(w, deep, 8), 0, deep / 2)
    layers = [(outer, 0, 3, 'Holder', {'foot': 0.8})]
    for i in range(n):
        piece = inter(outer, move(rect(w, deep), 0, deep / 2 + i * d))
        layers.append((piece, 3 if i == 0 else 44 + (i - 1) * 26, 44 + i * 26, 'Holder', {'top': 1}))
    rooms = [(move(rect(p.wide + 14, thick, 5), 0, 3.4 + thick / 2 + i * d), 3, 300, None) for i in range(n)]
    body = cake([*layers, *rooms], {'Holder': p.holder})
    word = text(p.text, 18, 'pacifico', fit=(w * 0.8, 26), thick=0.2)
    label = stand(cake([(word, 0, 1.6, 'Words')], {'Words': p.ink}), 0, 0.3, 22)
    out = body + label
    remotes = [
        b
        for i in range(n)
        for b in remote(
            0, 3.4 + thick / 2 + i * d, 3.2, (INK, CREAM, GREY, RED)[i], 118 + i * 26, p.wide, p.thick
        )
    ]
    return out, out + remotes


@part(
    id='gravity_aa_battery_dispenser',
    name='Battery dispenser',
    cat='organize',
    sub='Drawers and boxes',
    blurb='Batteries roll down a zigzag into a little tray. Shows at a glance when to buy new ones.',
    note='Glue the frame onto the front. Fill in batteries through the gap on top.',
    settings=[
        select('size', 'Battery', 'aa', {'aa': 'AA', 'aaa': 'AAA'}),
        number('high', 'Height', 150, 100, 220, 5, 'mm'),
        color('body', 'Dispenser', NIGHT),
        color('front', 'Front and letters', MUSTARD),
    ],
    look={'tilt': 14, 'turn': 26},
)
def gravity_aa_battery_dispenser(p):
    d, l = (14.6, 51) if p.size == 'aa' else (10.6, 45)
    w, h, t = 3.4 * d + 10, p.high, 3.0
    lane = d + 1.6
    # The dispenser as seen from the front. The ends of the batteries point to the viewer, and they roll from
    # shelf to shelf.
    shell = soften(rect(w, h), 8, 0)
    room = offset(shell, -t)
    step = lane + 7
    shelves = []
    y, s = -h / 2 + t + lane + 9, 1
    # Stop where a battery would no longer fit between a shelf and the top of the box.
    while y < h / 2 - lane - 5:
        x0, x1 = s * (w / 2), -s * (w / 2 - t - lane - 1.5)
        shelves.append(stroke([(x0, y + 5), (x1, y - 2)], 2.6))
        y += step
        s = -s
    slope = polygon(
        [(-w / 2, -h / 2 + 1), (w / 2, -h / 2 + 1), (w / 2, -h / 2 + t), (-w / 2, -h / 2 + t + 6)]
    )
    mouth = move(rect(20, lane + 3), w / 2, -h / 2 + t + lane / 2 + 1)
    filler = move(rect(lane + 2, 30), -s * (w / 2 - t - lane / 2 - 2), h / 2)
    walls = union(diff(shell, room, mouth, filler), *[inter(q, shell) for q in shelves], inter(slope, shell))
    tray = move(
        diff(rect(d * 2.6, lane + 4, 4), move(rect(d * 2.6 + 0.5, lane + 4), -2.75, 2.6)),
        w / 2 + d * 1.3 - 2,
        -h / 2 + lane / 2 + 2,
    )
    name = text('AA' if p.size == 'aa' else 'AAA', 15, 'luckiest-guy', fit=(w * 0.6, 15))
    plate = cake(
        [
            (
                union(shell, move(rect(d * 2.6, lane + 4, 4), w / 2 + d * 1.3 - 2, -h / 2 + lane / 2 + 2)),
                0,
                2.6,
                'Dispenser',
                {'foot': 0.4},
            ),
            (union(walls, tray), 2.6, l + 4, 'Dispenser', {}),
        ],
        {'Dispenser': p.body},
    )
    band = diff(shell, offset(shell, -7), mouth, filler)
    lid = cake(
        [
            (union(band, move(rect(w * 0.8, 20, 6), 0, h / 2 - 17)), 0, 2.4, 'Front', {'top': 0.8}),
            (move(name, 0, h / 2 - 17), 2.4, 3.6, 'Dispenser'),
        ],
        {'Front': p.front, 'Dispenser': p.body},
    )
    cells = []
    y, s = -h / 2 + t + lane + 9, 1
    spots = [(w / 2 + d * 0.5 + k * d, -h / 2 + t + d / 2 + 2) for k in (0, 1)] + [
        (k * d - d * 0.9, -h / 2 + t + d / 2 + 4.4) for k in (0, 1)
    ]
    while y < h / 2 - lane - 5:
        spots += [(s * (w / 2 - t - d * (0.6 + k)), y + 4 + d / 2 + 2.2 - k * 2.4) for k in (0, 1)]
        y, s = y + step, -s
    for x, q in spots:
        cells += [
            lathe(
                'Battery', INK, [(0, 0), (d / 2 - 0.4, 0), (d / 2 - 0.4, l * 0.72), (0, l * 0.72)], 28
            ).moved(x, q, 3),
            lathe(
                'Copper',
                '#d08b3a',
                [(0, l * 0.7), (d / 2 - 0.4, l * 0.7), (d / 2 - 0.4, l - 2), (2.6, l - 2), (2.6, l), (0, l)],
                28,
            ).moved(x, q, 3),
        ]
    up = lambda bodies: stand(bodies, 0, l / 2, h / 2)
    return plate + moved(lid, -w - 12), up(plate + moved(lid, 0, 0, l + 4) + cells)


@part(
    id='phone_watch_buds_charging_station',
    name='Phone, watch and buds station',
    cat='organize',
    sub='Cables and charging',
    blurb='One place by the bed for everything that charges overnight. Your own chargers go in, cables run out of sight.',
    note="Supports help above the cable's channel.",
    settings=[
        number('phone', 'Phone with case', 12, 8, 18, 0.5, 'mm'),
        number('puck', 'Watch charger width', 29, 24, 34, 0.5, 'mm'),
        number('buds', 'Earbud case width', 62, 45, 75, 1, 'mm'),
        color('body', 'Station', CREAM),
        color('accent', 'Watch arm', WOOD),
    ],
    look={'tilt': 20, 'turn': 22},
    fits='Station, Phone, Buds',
)
def phone_watch_buds_charging_station(p):
    w, d = 188.0, 92.0
    base = rect(w, d, 14)
    px, wx, by = -48.0, 52.0, -12.0
    # Phone and earbuds stand so high that a standard plug fits below them. The cable comes in from the front.
    up = 26.0
    groove = move(rect(84, p.phone + 4.4), px, by)
    dish_ = move(rect(p.buds, 26, 10), wx, -27)
    seats = inter(union(move(rect(96, p.phone + 29, 8), px, by + 3), offset(dish_, 5)), offset(base, -1))
    plugs = union(*[move(rect(13, 60), x, y - 23) for x, y in ((px, by), (wx, -27))])
    cable = union(
        move(rect(13, 26), px, by),
        move(rect(7, 60), px, by + 30),
        move(rect(107, 7), px + 50, by + 34),
        move(rect(13, 26), wx, -27),
        move(rect(7, 58), wx, -3),
        move(rect(7, 40), 0, 36),
    )
    body = cake(
        [
            (base, 0, 15, 'Station', {'top': 3, 'foot': 1}),
            (seats, 15, 15 + up, 'Station', {'top': 2}),
            (groove, 7 + up, 99, None),
            (dish_, 7 + up, 99, None),
            (plugs, 15, 99, None),
            (union(*[move(rect(13, 14, 2), x, y) for x, y in ((px, by), (wx, -27))]), -1, 99, None),
            (cable, 0, 5, None),
        ],
        {'Station': p.body},
    )
    rest = soften(union(rect(70, 88, 20), move(rect(70, 20), 0, -34)), 0)
    rest = diff(rest, move(stroke([(0, -12), (0, 18)], 26), 0, 0))
    back = [
        b.turned('x', -14).moved(px, by + p.phone / 2 + 15, 54 + up)
        for b in stand(cake([(rest, 0, 6, 'Station', {'top': 1.4})], {'Station': p.body}), 0, 3)
    ]
    # The watch arm is a post with a ring for the charger. The ring is tilted towards the viewer.
    r = p.puck / 2 + 0.3
    post = side(
        'Arm', p.accent, soften(union(stroke([(18, 13), (18, 62 + up), (8.6, 76.6 + up)], 15)), 0, 6), 20, wx
    )
    ring_ = cake(
        [
            (circle(r + 4), 0, 11, 'Arm', {'top': 2, 'foot': 1.5}),
            (circle(r), 4, 30, None),
            (move(rect(6, r + 8), 0, -r / 2 - 4), 4, 30, None),
        ],
        {'Arm': p.accent},
    )
    head = [b.turned('x', 62).moved(wx, 6, 80 + up) for b in ring_]
    out = body + back + post + head
    phone = [b.turned('x', -14).moved(px, by - 1, 9.4 + up) for b in props.phone(76, p.phone)]
    watch = cake(
        [(rect(36, 42, 11), 0, 10, 'Watch', {'top': 3}), (rect(30, 35, 8), 10, 10.4, 'Screen')],
        {'Watch': INK, 'Screen': '#3c8f8a'},
    )
    watch += [
        tube(
            'Strap',
            RED,
            curve([(0, s * 20, 5), (0, s * 30, -2), (0, s * 27, -22), (0, s * 10, -33), (0, s * 0.5, -35)]),
            1,
            section=[q * (3, 11) for q in circle(1)],
        )
        for s in (-1, 1)
    ]
    watch = [b.turned('x', 62).moved(wx, -6, 88 + up) for b in watch]
    buds = cake(
        [
            (rect(p.buds - 5, 22, 11), 0, 44, 'Buds', {'top': 8, 'foot': 4}),
            (diff(rect(p.buds - 4.6, 22.4, 11), rect(p.buds - 6, 21)), 28, 28.6, 'Line'),
        ],
        {'Buds': '#fbf8ef', 'Line': GREY},
    )
    return out, out + phone + watch + moved(buds, wx, -27, 7 + up)


@part(
    id='mail_and_key_wall_organizer',
    name='Mail and key organizer',
    cat='organize',
    sub='Entry and closet',
    blurb='Letters stay in the wavy pocket, keys hang below: nothing goes missing between door and kitchen.',
    note='Print with a brim. Two screws into the wall. Up to 1 kg.',
    settings=[
        words('text', 'Words', 'home', 16),
        number('wide', 'Width', 230, 120, 250, 5, 'mm', hint='Long US envelopes need 250 mm.'),
        number('deep', 'Pocket depth', 32, 18, 60, 2, 'mm'),
        number('hooks', 'Key hooks', 4, 2, 6),
        color('body', 'Organizer', NIGHT),
        color('ink', 'Words and hooks', MUSTARD),
    ],
    look={'tilt': 14, 'turn': 22, 'wall': True},
)
def mail_and_key_wall_organizer(p):
    w, d = p.wide, p.deep
    # The floor of the pocket rises from the wall at 45 degrees, so that nothing hangs in the air.
    low = d + 8
    h = low + 86
    plate = diff(move(rect(w, h, 12), 0, h / 2), screw_holes((-w / 2 + 16, h - 13), (w / 2 - 16, h - 13)))
    back = stand(cake([(plate, 0, 4, 'Organizer', {'top': 1})], {'Organizer': p.body}))
    x = np.linspace(-w / 2, w / 2, 60)
    front = polygon(
        [
            (-w / 2, low + 1),
            (w / 2, low + 1),
            *np.column_stack([x, low + 44 + 8 * np.sin(x / w * 2 * np.pi)])[::-1],
        ]
    )
    word = move(text(p.text, 26, 'pacifico', fit=(w * 0.7, 30), thick=0.3), 0, low + 21)
    face = stand(
        cake(
            [(soften(front, 3, 0), 0, 3.4, 'Organizer', {'top': 1}), (word, 3.4, 5, 'Words')],
            {'Organizer': p.body, 'Words': p.ink},
        ),
        0,
        -4 - d + 0.4,
    )
    wedge = polygon([(0, 2), (0, low + 4), (-d - 7, low + 4), (-d - 7, low + 1)])
    body = back + face + side('Organizer', p.body, wedge, w - 1)
    cheek = polygon([(0, low), (-d - 6, low), (-d - 6, low + 36), (0, low + 58)])
    body += [b for s in (-1, 1) for b in side('Organizer', p.body, cheek, 3, s * (w / 2 - 1.6))]
    # The hooks are at the bottom, so they lie on the print bed.
    hook = soften(
        polygon([(1, 0), (-26, 0), (-26, 13), (-21, 13), (-18, 5), (-9, 5), (-4, 12), (1, 12)]), 1, 1
    )
    at = [(i - (p.hooks - 1) / 2) * (w - 26) / max(p.hooks - 1, 1) for i in range(p.hooks)]
    out = body + [b for q in at for b in side('Words', p.ink, hook, 6, q, top=1, foot=0.6)]
    mail = [
        b
        for k, (tint, ww, z) in enumerate(((CREAM, 0.72, 116), ('#f2c9b8', 0.6, 104), ('#fbf8ef', 0.66, 94)))
        for b in [
            block('Letter', tint, w * ww, 1.4, 62, 1, ((k - 1) * 12, -9 - k * 7, low + z - 84)).turned(
                'y', (k - 1) * 3
            )
        ]
    ]
    keys = []
    for q in at[:: p.hooks - 1]:
        keys += [
            tube(
                'Ring',
                props.SILVER,
                [(q + 9 * np.cos(a), -13.5, -3 + 9 * np.sin(a)) for a in np.linspace(0, 2 * np.pi, 33)[:-1]],
                0.9,
                8,
                closed=True,
            )
        ]
        keys += stand(
            cake([(spin(shape('key', 44), -90 + 8), 0, 2, 'Key')], {'Key': '#d6b25e'}), q + 2, -13, -32
        ) + stand(cake([(shape('heart', 18), 0, 4, 'Tag', {'top': 1})], {'Tag': RED}), q - 10, -15, -20)
    return out, out + mail + keys


@part(
    id='cleat_rail_with_bins',
    name='Wall rail with bins',
    cat='organize',
    sub='Entry and closet',
    blurb='A slanted rail on the wall and bins that hang on it: move them around as you like, add more later.',
    note='The rail needs two screws. Up to 1 kg a bin. The hooks of the bins need supports.',
    settings=[
        number('rail', 'Rail length', 230, 120, 240, 5, 'mm'),
        number('wide', 'Bin width', 60, 45, 110, 1, 'mm'),
        number('high', 'Bin height', 62, 40, 120, 5, 'mm'),
        number('count', 'Bins', 3, 1, 4),
        color('rail_color', 'Rail', WOOD),
        color('one', 'First bins', TEAL),
        color('two', 'Second bins', MUSTARD),
    ],
    look={'tilt': 20, 'turn': 24, 'wall': True},
    fits='Rail, First',
)
def cleat_rail_with_bins(p):
    # The rail as seen from the side, with the wall at x = 0 and the front on the left. The top of the rail
    # slopes down towards the wall, so that a bin hooks behind it.
    cleat = polygon([(0, 0), (-5, 0), (-14, 9), (-14, 34), (0, 20)])
    screws = [
        (14, radius, -20, to, 'y', s * (p.rail / 2 - 25))
        for s in (-1, 1)
        for radius, to in ((2.3, 5), (4.6, -9))
    ]
    rail = gear.bored('Rail', p.rail_color, cleat, p.rail, screws)
    flat_rail = on_plate(turned(rail, 'x', -90))
    w, h, d = p.wide, p.high, p.wide * 0.8
    parts = []
    for i in range(p.count):
        name, tint = (('First', p.one), ('Second', p.two))[i % 2]
        wall = 2.6
        outer = inter(
            union(move(rect(w, d, 14), 0, -d / 2), move(rect(w, d / 2), 0, -d / 4)),
            move(rect(w, d), 0, -d / 2),
        )
        dots = cake(
            [(outer, 0, h, name, {'foot': 0.8, 'top': 0.8}), (offset(outer, -wall), wall, h + 9, None)],
            {name: tint},
        )
        hook = polygon([(-0.5, h - 30), (-0.5, h), (13.6, h), (13.6, h - 16.4), (0, h - 2.8)])
        dots += side(name, tint, hook, w - 12)
        parts.append(dots)
    things = [
        lambda: [
            b
            for k in range(5)
            for b in props.pencil(
                (RED, TEAL, CREAM, MUSTARD, NIGHT)[k],
                ((k - 2) * w * 0.13, -d * (0.35 + 0.1 * (k % 3)), 4),
                h + 46 + 6 * k,
                (k - 2) * 3,
            )
        ],
        lambda: moved(props.succulent(d * 0.46), 0, -d / 2, h - 4),
        lambda: [
            lathe('Tape', t, [(9, 0), (20, 0), (20, 12), (9, 12)], 40)
            .turned('y', 84)
            .moved(-w * 0.3 + k * 15, -d / 2, h - 4)
            for k, t in enumerate((RED, CREAM, LILAC))
        ],
    ]
    show = list(rail)
    for i, one in enumerate(parts):
        x = (i - (p.count - 1) / 2) * (w + 6)
        show += moved(one + things[i % 3](), x, -14, 36.9 - h)
    return moved(flat_rail, 0, 30) + moved(row(parts, 5), 0, -d / 2 - 6), show


@part(
    id='floating_sneaker_shelf',
    name='Floating sneaker shelf',
    cat='organize',
    sub='Entry and closet',
    blurb='Your best pair floats on the wall like in the store. The shelf hides behind the sole.',
    note='Two screws a shelf; glue the sign below its front edge. You print one for each shoe.',
    settings=[
        number('wide', 'Shelf width', 92, 75, 120, 1, 'mm'),
        number('deep', 'Shelf depth', 190, 150, 235, 5, 'mm'),
        words('text', 'Front text', 'No. 1', 10),
        color('shelf', 'Shelf', MUSTARD),
        color('ink', 'Text', NIGHT),
    ],
    look={'tilt': -8, 'turn': 38, 'wall': True},
    fits='Shelf, Sole',
)
def floating_sneaker_shelf(p):
    w, d = p.wide, p.deep
    board = move(rect(w, d, 20), 0, -d / 2)
    board = union(board, move(rect(w, 30), 0, -15))
    holes = [move(rect(w - 34, (d - 80) / 3, 8), 0, -46 - (d - 70) / 3 * (i + 0.3)) for i in range(3)]
    shelf = cake(
        [(board, 0, 6, 'Shelf', {'top': 2, 'foot': 0.6}), (union(*holes), -1, 20, None)], {'Shelf': p.shelf}
    )
    back = diff(move(rect(w, 62, 8), 0, 24), screw_holes((-w / 2 + 14, 44), (w / 2 - 14, 44)))
    shelf += [
        b
        for b in stand(
            cake([(inter(back, move(rect(w, 99), 0, 49.5)), 0, 5, 'Shelf', {'top': 1})], {'Shelf': p.shelf})
        )
    ]
    shelf += [
        b
        for s in (-1, 1)
        for b in side('Shelf', p.shelf, polygon([(-1, 2), (-40, 2), (-1, 48)]), 5, s * (w / 2 - 2.6))
    ]
    sign = text(p.text, 9, 'luckiest-guy', fit=(w * 0.6, 9))
    # The tag hangs below the edge of the shelf. Above it, the shoe would stand on the tag.
    tag = cake(
        [(rect(w * 0.72, 14, 5), 0, 4, 'Shelf', {'top': 1}), (sign, 4, 5, 'Text')],
        {'Shelf': p.shelf, 'Text': p.ink},
    )
    up = shelf + stand(tag, 0, -d + 0.2, -1.4)
    return shelf + moved(tag, 0, -d - 12), lambda: up + moved(shoe(RED, size=0.92), 0, -124, 6.1)


@part(
    id='round_knob_hat_rack',
    name='Round knob hat rack',
    cat='organize',
    sub='Entry and closet',
    blurb='Soft domes that carry hats and caps without a dent. One screw each, in any pattern on the wall.',
    note='One 4 x 40 mm screw each, through the hole in the middle; the cap hides it.',
    settings=[
        number('wide', 'Knob width', 56, 40, 90, 2, 'mm'),
        number('count', 'Knobs', 3, 1, 6),
        number('out', 'Distance from the wall', 42, 25, 70, 1, 'mm'),
        color('one', 'First color', MUSTARD),
        color('two', 'Second color', TEAL),
        color('three', 'Third color', BLUSH),
    ],
    look={'tilt': 12, 'turn': 26, 'wall': True},
)
def round_knob_hat_rack(p):
    r, h = p.wide / 2, p.out
    parts, up = [], []
    for i in range(p.count):
        name, tint = (('First', p.one), ('Second', p.two), ('Third', p.three))[i % 3]
        # The knob prints with its dome down on a flat spot. Its neck and its foot widen at 45 degrees, so
        # that they need no supports.
        line = [
            (4.8, 0),
            (r - 9, 0),
            *[(r - 9 + 9 * np.sin(a), 9 - 9 * np.cos(a)) for a in np.linspace(0.2, np.pi * 0.75, 10)],
            (r * 0.34, min(h - 6, 9 + r * 0.62)),
            (r * 0.34, h - 4),
            (r * 0.34 + 4, h),
            (2.3, h),
            (2.3, h - 11),
            (4.8, h - 13.5),
        ]
        knob = lathe(name, tint, line, 80)
        cap = lathe('Cap', CREAM, [(0, 0), (9, 0), (9, 0.8), (7.5, 1.8), (4.72, 2), (4.66, 7), (0, 7)], 48)
        parts.append([knob, cap.moved(r + 13)])
        x, z = ((78, 62), (78, -34), (-42, 44), (-42, -110), (78, -130), (-42, 130))[i]
        up += [b.turned('x', -90).moved(x, -h, z) for b in (knob, cap.moved(0, 0, -0.6))]
    hat = [
        lathe(
            'Hat',
            '#d9a860',
            [
                (0, 60),
                *curve([(40, 60), (56, 50), (60, 8), (66, 0), (106, -6), (106, -9)], 6).tolist(),
                (62, -4),
                (56, 6),
                (50, 50),
                (0, 56),
            ],
            96,
        ),
        lathe('Band', RED, [(58, 8), (62, 8), (61.6, 24), (58, 24)], 96),
    ]
    hat = [b.scaled(0.8).turned('x', 64).moved(-42, -26, 30) for b in hat] if p.count > 2 else []
    wall = cake([(rect(290, 260, 12), -4, 0, 'Wall', {'top': 2})], {'Wall': '#dfe6dc'})
    return row(parts, 6), up + hat + stand(wall)


@part(
    id='rolled_belt_drawer_cells',
    name='Honeycomb belt cells',
    cat='organize',
    sub='Drawers and boxes',
    blurb='Belts, ties and scarves rolled up in a honeycomb. One look into the drawer and you find yours.',
    settings=[
        number(
            'cell', 'Cell width', 85, 50, 95, 1, 'mm', hint='A rolled-up belt needs about 85 mm, a tie 60.'
        ),
        number('count', 'Cells', 4, 3, 7, hint='Of cells wider than 78 mm only four fit the printer.'),
        number('high', 'Height', 45, 25, 80, 5, 'mm'),
        color('cells', 'Honeycomb', MUSTARD),
    ],
    look={'tilt': 46, 'turn': 16},
    fits='Belt, Honeycomb',
)
def rolled_belt_drawer_cells(p):
    c = p.cell / 2
    count = p.count if p.cell <= 78 else min(p.count, 4)
    s = 2 * c + 2.4
    spots = [(0, 0), *[(s * np.cos(a), s * np.sin(a)) for a in np.radians([0, 60, 120, 180, 240, 300])]][
        :count
    ]
    hexes = [move(ngon(6, c * 2 / np.sqrt(3), False), x, y) for x, y in spots]
    outer = soften(union(*[offset(q, 2.6) for q in hexes]), 1.4, 0)
    out = cake(
        [
            (outer, 0, 1.8, 'Honeycomb'),
            (diff(outer, *[soften(q, 3, 0) for q in hexes]), 1.8, p.high, 'Honeycomb', {'top': 0.7}),
        ],
        {'Honeycomb': p.cells},
    )

    def filled():
        # For the picture: a belt of 105 cm, or a tie if the belt is too long for the cell.
        rolled = min(36, c - 6) - 7
        t = np.linspace(0, 2 * np.pi * rolled / 3.7, 240)
        q = 7 + rolled * t / t[-1]
        path = np.column_stack([q * np.cos(t), q * np.sin(t)])
        belt = cake([(stroke(path, 3.3), 0, 33, 'Belt')], {'Belt': BROWN})
        buckle = cake([(rect(5, 20, 2), -17, 17, 'Buckle')], {'Buckle': '#d9b04f'})
        buckle = turned(buckle, 'z', np.degrees(t[-1]))
        show = [*out]
        # One cell stays empty.
        for (x, y), tint in zip(spots, (BROWN, INK, TEAL, None, '#c08a4e', NIGHT, CREAM)):
            if tint:
                show += [b.named(color=tint).moved(x, y, 2) for b in belt]
                show += moved(buckle, x + path[-1, 0], y + path[-1, 1], 18)
        return show

    return out, filled


@part(
    id='jewelry_drawer_tray_insert',
    name='Jewelry drawer tray',
    cat='organize',
    sub='Drawers and boxes',
    blurb='Soft ridges for rings, rooms for earrings and chains, all in one flat tray for the top drawer.',
    settings=[
        number('wide', 'Width', 220, 150, 245, 5, 'mm'),
        number('deep', 'Depth', 150, 110, 240, 5, 'mm'),
        number('high', 'Height', 28, 20, 45, 1, 'mm'),
        color('tray', 'Tray', CREAM),
        color('rings', 'Ring cushion', BLUSH),
    ],
    look={'tilt': 46, 'turn': 16},
)
def jewelry_drawer_tray_insert(p):
    w, d, h = p.wide, p.deep, p.high
    outer = rect(w, d, 6)
    cw = w * 0.46
    pad = move(rect(cw, d - 10), -w / 2 + 5 + cw / 2, 0)
    m = 2
    rest = w - cw - 13
    rooms = [
        move(
            rect(rest / 2 - 1.5, (d - 16) / 3, 5),
            -w / 2 + cw + 8 + rest / 4 + i * rest / 2,
            d / 2 - 5 - (d - 16) / 6 - j * ((d - 16) / 3 + 3),
        )
        for i in range(m)
        for j in range(2)
    ]
    rooms.append(move(rect(rest, (d - 16) / 3, 5), -w / 2 + cw + 8 + rest / 2, -d / 2 + 5 + (d - 16) / 6))
    tray = cake(
        [
            (outer, 0, h, 'Tray', {'top': 1, 'foot': 0.6}),
            (pad, 2, 99, None),
            *[(r, 2, 99, None) for r in rooms],
        ],
        {'Tray': p.tray},
    )
    n = max(4, int((d - 10) / 15))
    y = np.linspace(-d / 2 + 5, d / 2 - 5, 16 * n + 1)
    z = 4 + (h - 9) * np.abs(np.sin(np.pi * n * (y - y[0]) / (y[-1] - y[0]))) ** 0.55
    waves = polygon([(y[0], 1), (y[-1], 1), *np.column_stack([y, z])[::-1]])
    tray += side('Cushion', p.rings, waves, cw, -w / 2 + 5 + cw / 2)
    things = []
    for i in range(n - 1):
        for j in range(3):
            if (i * 2 + j) % 3 != 1:
                yy = -d / 2 + 5 + (d - 10) * (i + 1) / n
                one = [
                    b.turned('x', -78)
                    for b in ring_prop(0, 0, 0, 8.5, ('#7fb6d6', RED, '#6fbf9a', LILAC)[(i + j) % 4])
                ]
                things += moved(one, -w / 2 + 5 + cw * (0.2 + 0.3 * j), yy, h - 1)
    rx = -w / 2 + cw + 8
    for i, t in enumerate((RED, TEAL, '#d9b04f', LILAC)):
        x, q = rx + rest * (0.25 + 0.5 * (i % 2)), d / 2 - 5 - (d - 16) / 6 - (i // 2) * ((d - 16) / 3 + 3)
        for s in (-1, 1):
            things += [
                b.turned('z', 20 * s).moved(x + s * 10, q, 2)
                for b in cake(
                    [(shape(('heart', 'star', 'flower', 'moon')[i], 17), 0, 3, 'Earring', {'top': 0.8})],
                    {'Earring': t},
                )
            ]
    a = np.linspace(0, 1, 140)
    chain = np.column_stack(
        [
            rx + rest * (0.12 + 0.76 * a),
            -d / 2 + 5 + (d - 16) / 6 + (d - 16) * 0.11 * np.sin(a * 26),
            4 + 0 * a,
        ]
    )
    things += [ball('Pearls', '#fbf6ea', q, 3, 10) for q in chain[::2]]
    return tray, tray + things


@part(
    id='bathroom_counter_caddy',
    name='Bathroom counter caddy',
    cat='organize',
    sub='Bathroom and beauty',
    blurb='A pebble-smooth caddy with rooms for cotton, a soap bottle and brushes. Water runs out below.',
    settings=[
        number('wide', 'Width', 190, 140, 240, 5, 'mm', hint='At least 85 mm more than the bottle.'),
        number('high', 'Height', 72, 50, 110, 2, 'mm'),
        number('pump', 'Bottle width', 64, 45, 85, 1, 'mm'),
        color('caddy', 'Caddy', TEAL),
        color('tray', 'Tray', CREAM),
    ],
    look={'tilt': 30, 'turn': 20},
)
def bathroom_counter_caddy(p):
    h, b = p.high, p.pump / 2 + 1.5
    w = max(p.wide, 2 * b + 82)
    rest = w - 2 * b - 12
    spots = [
        (-w / 2 + b + 3, 0, b),
        (-w / 2 + 2 * b + 9 + rest * 0.29, 12, rest * 0.28),
        (w / 2 - rest * 0.23 - 2, -7, rest * 0.22),
    ]
    pods = [(move(circle(r + 3), x, y), q) for (x, y, r), q in zip(spots, (0.8, 1, 1.3))]
    body = soften(union(*[o for o, _ in pods]), 0, 8)
    layers = [(body, 0, 12, 'Caddy', {'foot': 0.8})]
    layers += [(o, 12, h * q, 'Caddy', {'top': 1.3}) for o, q in pods]
    holes = [(move(circle(r), x, y), 2.6, 300, None) for x, y, r in spots]
    drains = [
        (move(circle(2.4), x + dx, y + dy), -1, 9, None)
        for x, y, r in spots
        for dx, dy in ((0, 0), (r * 0.5, 0), (-r * 0.5, 0), (0, r * 0.5), (0, -r * 0.5))
    ]
    caddy = cake([*layers, *holes, *drains], {'Caddy': p.caddy})
    tray = soften(offset(body, 7), 0, 20)
    saucer = cake(
        [
            (tray, 0, 9, 'Tray', {'foot': 0.8, 'top': 1}),
            (offset(tray, -2.6), 2, 20, None),
            (union(*[inter(move(rect(w, 3), 0, y), offset(body, -6)) for y in (-14, 0, 14)]), 2, 4.4, 'Tray'),
        ],
        {'Tray': p.tray},
    )
    x, _, _ = spots[0]
    soap = [
        lathe(
            'Bottle',
            MUSTARD,
            [(0, 0), (b - 4, 0), (b - 3, 2), (b - 3, 96), (b * 0.5, 112), (9, 116), (0, 116)],
            56,
        ),
        lathe('Pump', INK, [(0, 114), (10, 114), (10, 124), (4, 126), (4, 138), (0, 138)], 32),
        rod('Pump', INK, (4, 0, 136), (-30, 0, 134), 4, 3, 16),
    ]
    x2, y2, r2 = spots[1]
    wool = [
        ball(
            'Cotton', '#fdfaf3', (x2 + q * np.cos(a), y2 + q * np.sin(a), h - 6 + (7 if q < 5 else 0)), 11, 18
        )
        for a, q in [(0, 0)] + [(k * 1.05, r2 * 0.56) for k in range(6)]
    ]
    x3, y3, _ = spots[2]
    brushes = toothbrushes([(x3 - 6, y3 - 4, 5), (x3 + 6, y3 + 3, 5)], (RED, BLUSH), 175)
    return caddy + moved(saucer, 0, box(body)[3] - box(tray)[1] + 6), moved(
        caddy + moved(soap, x, 0, 3) + wool + brushes, 0, 0, 4.4
    ) + saucer


def toothbrushes(spots, tints, long=180.0):
    out = []
    for i, ((x, y, z), tint) in enumerate(zip(spots, tints)):
        lean = (-5, 5, -4, 4)[i % 4]
        one = stand(
            cake(
                [
                    (
                        stroke(
                            curve([(0, 0), (0, long * 0.5), (0, long * 0.72), (0, long)]), [11, 12, 6, 10]
                        ),
                        0,
                        6,
                        'Brush',
                        {'top': 2, 'foot': 1.5},
                    ),
                    (union(*[move(rect(8, 2.6), 0, long - 2 - 4 * k) for k in range(6)]), 6, 16, 'Bristles'),
                ],
                {'Brush': tint, 'Bristles': '#fdfaf3'},
            ),
            0,
            3,
        )
        out += [b.turned('y', lean).moved(x, y, z) for b in one]
    return out


@part(
    id='toothbrush_block_with_tray',
    name='Toothbrush block with tray',
    cat='organize',
    sub='Bathroom and beauty',
    blurb='Brushes stand apart and dry quickly, the toothpaste beside them; drips land in a tray that rinses in seconds.',
    settings=[
        number('count', 'Brushes', 4, 2, 6),
        words('names', 'Initials', '', 6, sample='MDLE', hint='One letter for each brush, or none.'),
        number(
            'hole',
            'Hole width',
            17,
            12,
            34,
            0.5,
            'mm',
            hint='Electric brushes need about 30; five of them fit.',
        ),
        color('block', 'Block', CREAM),
        color('tray', 'Tray and letters', TEAL),
    ],
    look={'tilt': 26, 'turn': 18},
)
def toothbrush_block_with_tray(p):
    letters = p.names.replace(' ', '')
    count = max(p.count, len(letters))
    step = p.hole + 11
    w, h = step * count + 58, 78.0
    if w > 244:
        count = min(count, int((244 - 58) / (p.hole + 5)))
        step = min(step, (244 - 58) / count)
        w = step * count + 58
    d = max(46, p.hole + 20)
    xs = [-w / 2 + 8 + step * (i + 0.5) for i in range(count)]
    tube_x = w / 2 - 29
    outer = rect(w, d, d * 0.4)
    # A low arch below a thick top. It lets air in, and the printer only has to bridge short gaps.
    top = cake(
        [
            (outer, 0, 15, 'Block', {'foot': 1.4, 'top': 0.6}),
            *[(move(circle(p.hole / 2), x), -1, 20, None) for x in xs],
            (move(rect(42, 30, 14), tube_x), -1, 20, None),
        ],
        {'Block': p.block},
    )
    legs = cake(
        [
            (
                union(
                    *[inter(outer, move(rect(5, d + 2), x)) for x in (-w / 2 + 10, w / 2 - 10, tube_x - 25)]
                ),
                14,
                h,
                'Block',
            )
        ],
        {'Block': p.block},
    )
    block_ = top + legs
    signs = []
    for x, c in zip(xs, letters):
        one = text(c, 10.5, 'luckiest-guy', fit=(step * 0.8, 10.5))
        signs += stand(cake([(one, 0, 1.4, 'Letters')], {'Letters': p.tray}), x, -d / 2 + 0.2, h - 7.6)
    up = turned(block_, 'x', 180, (0, 0, h / 2))
    tray = cake(
        [(offset(outer, 8), 0, 8, 'Tray', {'foot': 0.8, 'top': 1}), (offset(outer, 5.4), 2, 20, None)],
        {'Tray': p.tray},
    )
    brushes = toothbrushes([(x, 0, 4) for x in xs], (RED, MUSTARD, GREEN, LILAC, NIGHT, BLUSH), 170)
    paste = [
        b.moved(tube_x, 0, 8)
        for b in (
            lathe('Cap', CREAM, [(0, 0), (11, 0), (11, 14), (0, 14)], 32),
            tube('Paste', RED, [(0, 0, 14), (0, 0, 132)], 1, section=[c * (16, 12) for c in circle(1)]),
        )
    ]
    flat = on_plate(turned(signs, 'x', 180, (0, 0, h / 2)) + block_)
    return flat + moved(tray, 0, d + 18), moved(up + signs, 0, 0, 2) + tray + brushes + paste


@part(
    id='handled_cleaning_caddy',
    name='Cleaning caddy',
    cat='organize',
    sub='Bathroom and beauty',
    blurb='Carry sprays, sponge and cloths from room to room with one hand.',
    note='Slide the grip onto the posts with a drop of glue. Print with five walls. Up to 3 kg.',
    settings=[
        number('wide', 'Width', 220, 160, 245, 5, 'mm'),
        number('deep', 'Depth', 190, 170, 240, 5, 'mm', hint='190 mm for usual sprays, 220 for thick ones.'),
        number('high', 'Box height', 60, 50, 110, 5, 'mm'),
        color('box', 'Box', RED),
        color('handle', 'Handle', CREAM),
    ],
    look={'tilt': 22, 'turn': 28},
    fits='Box, Handle, Spray, Head',
)
def handled_cleaning_caddy(p):
    w, d, h = p.wide, p.deep, p.high
    body = dish('Box', p.box, rect(w - 16, d - 16, 16), h, 8, 3, 3)
    # The grip is high enough that a hand has room above the spray bottles. The tops of the posts widen
    # upwards, and the grip slides onto them.
    grip, mid = 180 + h / 2, w / 2 - 24

    def head(play):
        neck, top = 7 + play, 14 + play
        right = [(neck, grip - 30), (neck, grip), (top, grip + 7), (top, grip + 11 + play)]
        return move(polygon([*right, *[(-x, z) for x, z in right[::-1]]]), mid)

    post = polygon(
        [
            (mid - 13, 2),
            (w / 2 - 9.5, 2),
            (w / 2 - 2, h - 3),
            (mid + 7, h + 40),
            (mid + 7, grip - 20),
            (mid - 7, grip - 20),
            (mid - 7, h + 40),
        ]
    )
    posts = stand(cake([(both(union(post, head(0))), 0, 18, 'Box', {'top': 1})], {'Box': p.box}), 0, 9)
    bar = diff(move(rect(w - 4, 24, 9), 0, grip + 6), both(head(0.2)))
    handle = cake([(bar, 0, 18, 'Handle', {'top': 3, 'foot': 1.5})], {'Handle': p.handle})
    things = []
    r = 30
    x0, y0 = r + 13 - w / 2, d / 2 - 12 - r
    for x, y, tint, cap, tall in (
        (x0, -y0, TEAL, MUSTARD, 240),
        (x0 + 62, -y0, MUSTARD, RED, 225),
        (x0, y0, GREEN, CREAM, 260),
        (x0 + 62, y0, '#7fa6c0', INK, 250),
    )[:: 1 if w > 195 else 2]:
        things += [
            lathe(
                'Spray',
                tint,
                [
                    (0, 0),
                    (r, 0),
                    (r, tall * 0.48),
                    *curve([(r * 0.9, tall * 0.56), (r * 0.4, tall * 0.72)]).tolist(),
                    (0, tall * 0.74),
                ],
                40,
            ).moved(x, y, 4),
            rod('Neck', cap, (x, y, tall * 0.72), (x, y, tall * 0.84), r * 0.5),
            block('Head', cap, r * 1.8, r * 0.7, r * 0.7, 3, (x - r * 0.3, y, tall * 0.82 + 4)),
            rod('Trigger', cap, (x - r * 0.6, y, tall * 0.84), (x - r * 0.9, y, tall * 0.72), 2.6),
        ]
    things += [
        block('Sponge', '#f0c64a', 46, 60, h + 20, 6, (w / 2 - 38, -d * 0.25, 4)),
        block('Cloth', BLUSH, 48, 60, h + 12, 12, (w / 2 - 38, d * 0.25, 4)),
    ]
    flat = moved(handle, 0, d / 2 + 10 - grip)
    return [body, *posts, *flat], [body, *posts, *stand(handle, 0, 9), *things]
