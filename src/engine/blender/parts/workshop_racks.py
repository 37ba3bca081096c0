"""Racks for workshop tools: bits, drivers, clamps, batteries, nozzles."""

import numpy as np
from kit import gear, props
from kit.cake import cake
from kit.colors import CREAM, GREEN, GREY, INK, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.gear import front, ledge, on_side
from kit.household import screw_holes, side
from kit.outline import circle, curve, ngon, polygon, rect, stroke
from kit.place import moved, on_plate, row, stand, turned
from kit.solid import block, lathe, loft, rod, tube
from kit.text import text
from kit.work import diff, inter, move, offset, soften, spin, union

from .registry import part
from .settings import check, color, number, select
from .settings import text as words


@part(
    id='stepped_drill_bit_block',
    name='Stepped drill bit block',
    cat='workshop',
    sub='Bits and drivers',
    blurb='Drill bits in order of size on three steps, so the number in front of each is always in sight. No more squinting at shanks.',
    settings=[
        number('first', 'Smallest bit', 2, 1, 4, 0.5, 'mm'),
        number('step', 'Size step', 0.5, 0.5, 1, 0.5, 'mm'),
        number('count', 'Bits in a row', 6, 4, 8),
        number('rows', 'Rows', 3, 2, 4),
        color('block', 'Block', RED),
        color('ink', 'Numbers', CREAM),
    ],
    look={'tilt': 34, 'turn': 22},
)
def stepped_drill_bit_block(p):
    # Thick bits need more room than thin ones.
    last = p.first + (p.rows * p.count - 1) * p.step
    back = max(16.0, 9 + last / 2)
    pitch, deep, rise = max(17.0, last + 4.6), max(24.0, back + last / 2 + 3), 13.0
    wide = p.count * pitch + 8
    layers, ink, bits, holes = [], [], [], []
    for j in range(p.rows):
        y0, z = j * deep, 16 + j * rise
        step = inter(
            move(rect(wide, p.rows * deep, 4), 0, p.rows * deep / 2), move(rect(wide, 400), 0, y0 + 200)
        )
        layers.append((step, 0, z, 'Block', {'top': 1}))
        for i in range(p.count):
            d = p.first + (j * p.count + i) * p.step
            x = (i - (p.count - 1) / 2) * pitch
            holes.append((move(circle(d / 2 + 0.3), x, y0 + back), 3, 99, None))
            ink.append((text(f'{d:g}', 5, 'montserrat', fit=(14, 5), thick=0.1), x, y0 + 5.4, z))
            bits += gear.bit((x, y0 + back, 3), d / 2, z + 16 + d * 4.5)
    body = cake(
        [*layers, *[(move(r, x, y), z, z + 0.8, 'Numbers') for r, x, y, z in ink], *holes],
        {'Block': p.block, 'Numbers': p.ink},
    )
    return body, body + bits


@part(
    id='belt_clip_hex_bit_strip',
    name='Belt clip hex bit strip',
    cat='workshop',
    sub='Bits and drivers',
    blurb='Quarter inch bits on your belt or pocket, each in a springy hex seat. The clip on the back holds while you climb the ladder.',
    settings=[
        number('count', 'Bits', 6, 4, 10),
        number('grip', 'Hole play', 0.15, 0, 0.4, 0.05, 'mm', hint='Less holds tighter.'),
        words('name', 'Name', 'MIKE', 10),
        color('strip', 'Strip', MUSTARD),
        color('ink', 'Name color', INK),
    ],
    look={'tilt': 26, 'turn': 26},
)
def belt_clip_hex_bit_strip(p):
    pitch, high = 13.0, 24.0
    wide = p.count * pitch + 6
    spots = [(i - (p.count - 1) / 2) * pitch for i in range(p.count)]
    scallop = soften(union(*[move(circle(8.2), x) for x in spots], rect(wide - 14, 13)), 0, 2)
    flat = 6.35 / 2 + p.grip
    seat = ngon(6, flat / np.cos(np.pi / 6))
    # Slim ribs on every second side of the hexagonal hole pinch the bit. Otherwise it would fall out when the
    # owner bends down.
    ribs = inter(seat, union(*[spin(move(circle(0.5), flat + 0.25), a) for a in (30, 150, 270)]))
    body = [
        (scallop, 0, high, 'Strip', {'top': 1, 'foot': 0.5}),
        # Half of a 25 mm bit sticks out, so that fingers can pull it.
        *[(move(seat, x), 12, 99, None) for x in spots],
        *[(move(ribs, x), 12, high - 2, 'Strip') for x in spots],
    ]
    # The clip as seen from the side. It goes over a belt or a pocket and is open at the bottom. Its tongue
    # stands on the print bed. Even thick leather goes in without bending the clip, which would otherwise
    # break between two layers.
    hook = union(
        polygon([(5, high - 6), (17, high - 6), (17, high - 2.5), (15.5, high - 1), (5, high - 1)]),
        move(rect(2.8, high - 4), 15.6, high / 2 - 2),
        polygon([(14.4, 1), (13, 3.6), (13, 5), (14.4, 7.6)]),
    )
    strip = cake(body, {'Strip': p.strip}) + side('Strip', p.strip, soften(hook, 0, 1.4), 32)
    name = text(p.name, 10, 'bebas', fit=(wide - 20, 11), thick=0.1)
    plate = inter(rect(wide - 12, 18, 3), rect(wide, 99))
    badge = stand(cake([(plate, 0, 3, 'Strip', {'top': 0.6})], {'Strip': p.strip}), 0, -6.4, 12 - 2.4)
    badge = [b.moved(0, 0, -0.6) for b in badge]
    name_ = front('Name', p.ink, name, -9.4, 9.4)
    bits = []
    for i, x in enumerate(spots):
        tint = (RED, TEAL, GREEN, NIGHT, MUSTARD)[i % 5]
        bits += [
            lathe(
                'Bit',
                props.SILVER,
                [
                    (0, 12.1),
                    (3.6, 12.1),
                    (3.6, high + 3),
                    (2.3, high + 5),
                    (2.3, high + 10),
                    (0.6, high + 13),
                    (0, high + 13),
                ],
                6,
            ).moved(x),
            lathe(
                'Band', tint, [(0, high + 0.4), (4, high + 0.4), (4, high + 2.4), (0, high + 2.4)], 24
            ).moved(x),
        ]
    out = strip + badge + name_
    return out, out + bits


@part(
    id='router_bit_block',
    name='Router bit block',
    cat='workshop',
    sub='Bits and drivers',
    blurb='Router bits stand apart, so no carbide edge ever touches another. Two rows: big profiles behind, small ones in front.',
    settings=[
        select(
            'shank',
            'Shank',
            'quarter',
            {
                'quarter': '1/4 in',
                'half': '1/2 in',
                'eight': '8 mm',
                'both': '1/4 in in front, 1/2 in behind',
            },
        ),
        number('count', 'Bits in a row', 4, 3, 6),
        number('apart', 'Room for each', 38, 28, 50, 1, 'mm'),
        color('block', 'Block', WOOD),
        color('trim', 'Rings', TEAL),
    ],
    look={'tilt': 32, 'turn': 24},
)
def router_bit_block(p):
    a = p.apart
    wide, deep = p.count * a + 6, 2 * a
    size = {'quarter': (6.35, 6.35), 'half': (12.7, 12.7), 'eight': (8, 8), 'both': (6.35, 12.7)}[p.shank]
    whole = rect(wide, deep, 9)
    layers = [
        (whole, 0, 20, 'Block', {'top': 1.6, 'foot': 0.8}),
        (inter(whole, move(rect(wide, deep), 0, deep / 2)), 0, 36, 'Block', {'top': 1.6}),
    ]
    bits = []
    # Half profiles of the router bits: straight, ogee, round-over, dovetail and so on
    kinds = [
        [(7, 0), (7, 24)],
        [(5, 0), (5, 5), (10, 9), (12, 13), (14, 20)],
        [(6, 0), (6, 4), (8, 11), (15, 16), (15, 20)],
        [(12, 0), (8, 18)],
        [(2, 0), (9, 5), (12, 12), (11, 18)],
        [(4, 0), (4, 6), (14, 6), (14, 14)],
    ]
    for j, d in enumerate(size):
        z = 20 + 16 * j
        for i in range(p.count):
            x, y = (i - (p.count - 1) / 2) * a, (j - 0.5) * a
            layers += [
                (move(diff(circle(d / 2 + 4), circle(d / 2 + 0.2)), x, y), z, z + 1.6, 'Rings', {'top': 0.5}),
                (move(circle(d / 2 + 0.2), x, y), 4, 99, None),
            ]
            cut = kinds[(i + 3 * j) % 6]
            wing = lambda q, r, h: np.where(np.abs(np.cos(q)) > 0.72, r, np.minimum(r, 4.6))
            line = [(0, 0), *[(r, 26 - h) for r, h in cut[::-1]], (0, 26)]
            bits += [
                rod('Shank', props.SILVER, (x, y, 5), (x, y, z + 16), d / 2),
                lathe('Cutter', RED if (i + j) % 2 else '#5779b8', line, 72, wing, 1.5)
                .turned('z', 30 + 40 * i)
                .moved(x, y, z + 12),
            ]
    body = cake(layers, {'Block': p.block, 'Rings': p.trim})
    return body, body + bits


@part(
    id='bar_clamp_wall_rack',
    name='Bar clamp wall rack',
    cat='workshop',
    sub='French cleat',
    blurb='Bar clamps hang side by side in deep slots and slide out with one hand. Screw it to the wall or hook it on a French cleat.',
    note='Print in PETG with four walls. Screw it into wood or a stud: clamps are heavy. With the cleat it needs supports.',
    settings=[
        number('count', 'Clamps', 4, 2, 6),
        number('bar', 'Bar thickness', 9, 5, 14, 0.5, 'mm'),
        number('deep', 'Depth', 62, 45, 90, 1, 'mm'),
        check('cleat', 'French cleat hook', False),
        color('rack', 'Rack', NIGHT),
    ],
    look={'tilt': 18, 'turn': 28, 'wall': True},
)
def bar_clamp_wall_rack(p):
    pitch, t = 36.0, 11.0
    # All slots have the same narrow width, because the head of a clamp would fall through a wide one.
    wide = (p.count - 1) * pitch + p.bar + 1 + 2 * t
    # The fingers of the rack, drawn from the side, have a raised tip. A plate joins them in the back.
    finger = union(
        polygon(
            [
                (-1, 0),
                (-p.deep, 26),
                (-p.deep, 42),
                (-p.deep + 7, 42),
                (-p.deep + 10, 35),
                (-4, 35),
                (-4, 66),
                (-1, 66),
            ]
        )
    )
    finger = soften(finger, 1.2, 3)
    fingers = [
        b
        for i in range(p.count + 1)
        for b in side(
            'Rack',
            p.rack,
            finger,
            pitch - p.bar - 1 if 0 < i < p.count else t,
            np.clip((i - p.count / 2) * pitch, (t - wide) / 2, (wide - t) / 2),
            top=1,
            foot=1,
        )
    ]
    back = diff(
        move(rect(wide, 70, 5), 0, 35),
        screw_holes(*[((i - (p.count - 1) / 2) * pitch, 54) for i in (0, p.count - 1)], radius=2.4),
    )
    body = stand(cake([(back, 0, 5, 'Rack', {'top': 1})], {'Rack': p.rack})) + fingers
    cleat = []
    if p.cleat:
        hook = polygon([(-2, 50), (-2, 84), (19, 84), (19, 59), (0, 78), (0, 50)])
        body += side('Rack', p.rack, hook, wide)
        cleat = side(
            'Wall cleat', '#c99b66', polygon([(0.4, 30), (19, 30), (19, 58), (0.4, 76.6)]), wide + 70
        )
    clamps = []
    for i in range(p.count):
        x, y, tint = (i - (p.count - 1) / 2) * pitch, -p.deep * 0.52, (RED, MUSTARD)[i % 2]
        clamps += [
            block('Bar', props.SILVER, p.bar - 1, 24, 230, 1, (x, y, -170)),
            block('Jaw', tint, 17, 76, 20, 5, (x, y - 24, 36), top=3),
            rod('Pad', INK, (x, y - 52, 22), (x, y - 52, 37), 8),
            block('Slide', tint, 17, 72, 20, 5, (x, y - 22, -90), top=3),
            rod('Screw', props.SILVER, (x, y - 52, -126), (x, y - 52, -56), 4),
            rod('Grip', WOOD, (x, y - 52, -170), (x, y - 52, -120), 9, 11),
        ]
    printed = on_plate(turned(body, 'x', -90)) if not p.cleat else on_side(body)
    return printed, body + cleat + clamps


@part(
    id='screwdriver_wall_rack',
    name='Screwdriver wall rack',
    cat='workshop',
    sub='Bits and drivers',
    blurb='Every screwdriver in its own hole, handles up and easy to grab. Print a word on the front, so they find their way home.',
    note='Prints as it hangs. Two screws hold it.',
    settings=[
        number('count', 'Screwdrivers', 6, 3, 9, hint='Up to six with thick handles.'),
        number('hole', 'Hole width', 14, 8, 22, 0.5, 'mm'),
        words('text', 'Words', 'DRIVERS', 14),
        color('rack', 'Rack', TEAL),
        color('ink', 'Letters', CREAM),
    ],
    look={'tilt': 20, 'turn': 24, 'wall': True},
)
def screwdriver_wall_rack(p):
    # The handles of the screwdrivers need this much room.
    wide = min(240, p.count * 34 + 10)
    pitch = (wide - 10) / p.count
    spots = [((i - (p.count - 1) / 2) * pitch, -24) for i in range(p.count)]
    holes = union(*[move(circle(min(p.hole, pitch - 3) / 2), *s) for s in spots])
    rack = ledge('Rack', p.rack, wide, 44, 56, holes, 16)
    rack += front('Letters', p.ink, text(p.text, 9, 'bebas', fit=(wide - 30, 10), thick=0.1), -44, 8)
    tools = [
        b
        for i, s in enumerate(spots)
        for b in gear.screwdriver((RED, MUSTARD, GREEN, NIGHT)[i % 4], (*s, 16.4), 70 + 25 * (i % 3))
    ]
    return rack, rack + tools


@part(
    id='padded_tool_battery_caddy',
    name='Padded tool battery caddy',
    cat='workshop',
    sub='Power tools and batteries',
    blurb="Carry your drill's batteries without knocks: each stands in its own bay with room for a foam pad, under one sturdy handle.",
    note='Glue the handle into its pockets and stick foam into the bays. Keep charged batteries away from loose screws.',
    settings=[
        number('count', 'Batteries', 2, 1, 3, hint='Three fit up to 67 mm each, with their foam.'),
        number('wide', 'Battery width', 76, 50, 90, 1, 'mm'),
        number('long', 'Battery length', 114, 70, 130, 1, 'mm'),
        number('high', 'Battery height', 66, 40, 95, 1, 'mm'),
        number('pad', 'Foam thickness', 3, 0, 6, 0.5, 'mm'),
        color('caddy', 'Caddy', NIGHT),
        color('handle', 'Handle', MUSTARD),
    ],
    look={'tilt': 28, 'turn': 30},
    fits='Battery, Caddy, Handle',
)
def padded_tool_battery_caddy(p):
    bay_w, bay_l, t, wall = p.wide + 2 * p.pad, p.long + 2 * p.pad, 3.2, 32.0
    count = max(1, min(p.count, int((216 - t) / (bay_w + t))))
    pitch = bay_w + t
    wide, long = count * pitch + t, bay_l + 2 * t
    outer = rect(wide, long, 9)
    spots = [(i - (count - 1) / 2) * pitch for i in range(count)]
    bays = union(*[move(rect(bay_w, bay_l, 6), x) for x in spots])
    window = union(*[move(circle(min(bay_w, bay_l) * 0.26), x) for x in spots])
    body = cake(
        [(outer, 0, wall, 'Caddy', {'top': 1.4, 'foot': 1}), (bays, t, 99, None), (window, -1, 9, None)],
        {'Caddy': p.caddy},
    )
    # The handle prints lying down and is pushed into pockets at both ends. To take a battery out, the owner
    # lifts it over the wall and pulls it out below the handle, to the front or the back.
    half, top = wide / 2, wall + p.high + 13
    bow = soften(
        union(
            stroke(
                [
                    (-half - 5, 6),
                    (-half - 5, top - 10),
                    (-half + 5, top),
                    (half - 5, top),
                    (half + 5, top - 10),
                    (half + 5, 6),
                ],
                10,
            )
        ),
        0,
        3,
    )
    handle = cake([(bow, 0, 18, 'Handle', {'top': 2, 'foot': 1})], {'Handle': p.handle})
    sockets = []
    for s in (-1, 1):
        frame = diff(rect(15, 28, 3), move(rect(10.6, 18.6), -s * 0.2, 0))
        sockets += cake(
            [(move(frame, s * (half + 5.2), 0), 0, wall, 'Caddy', {'top': 0.8})], {'Caddy': p.caddy}
        )
    up = moved(stand(handle), 0, 9, 0)
    cells = [
        b.scaled(p.wide / 76, p.long / 114, p.high / 56).moved(x, 0, t + 0.2)
        for i, x in enumerate(spots)
        for b in gear.battery((0, 0, 0), (RED, TEAL, MUSTARD)[i])
    ]
    pads = (
        [block('Foam', GREY, bay_w - 2, 2.4, wall - 8, 0.5, (x, -bay_l / 2 + 1.3, t)) for x in spots]
        if p.pad
        else []
    )
    return body + sockets + moved(handle, 0, long / 2 - 2), body + sockets + up + cells + pads


@part(
    id='shop_vac_nozzle_holder',
    name='Shop vac nozzle holder',
    cat='workshop',
    sub='Jigs and dust',
    blurb='Crevice tool, brush and floor nozzle sit on tapered pegs by the wall, right where the shop vac lives.',
    note='Two screws into wood or good plugs.',
    settings=[
        number(
            'tube',
            'Nozzle opening',
            35,
            28,
            60,
            0.5,
            'mm',
            hint='The inside of the end that goes onto the hose.',
        ),
        number('count', 'Nozzles', 3, 1, 4),
        color('holder', 'Holder', MUSTARD),
    ],
    look={'tilt': 16, 'turn': 26, 'wall': True},
)
def shop_vac_nozzle_holder(p):
    pitch = min(p.tube + 26, 240 / p.count)
    wide, r = p.count * pitch, p.tube / 2 - 0.4
    # Leave room for a brace behind each nozzle.
    spots = [((i - (p.count - 1) / 2) * pitch, -r - 18) for i in range(p.count)]
    # The screws go in above the pegs.
    rack = ledge('Holder', p.holder, wide, 2 * r + 25, 62, thick=6, radius=r * 0.8, cheeks=False)
    for x, y in spots:
        rack.append(
            lathe('Holder', p.holder, [(r - 3, 3), (r, 3), (r, 24), (r - 1.4, 44), (r - 3.4, 44)], 64).moved(
                x, y
            )
        )
        rack += side('Holder', p.holder, polygon([(-3, 5), (-13, 5), (-3, 34)]), 5, x)
    nozzles = []
    # In the picture, one peg stays empty, so that it is visible.
    for i, (x, y) in enumerate(spots[: max(1, p.count - 1)]):
        R = p.tube / 2 + 2.4
        neck = lathe(
            'Nozzle', INK, [(R - 2, 7), (R + 1, 7), (R + 1, 13), (R, 14), (R * 0.9, 56), (R * 0.8, 56)], 48
        )
        ring = lambda w, d, z: np.column_stack([rect(w, d, min(w, d) / 2 - 0.1, 8)[0], np.full(36, z)])
        shape_ = (
            [(R * 1.8, R * 1.8, 54), (R * 1.6, R * 1.1, 90), (R * 1.5, 14, 170)]
            if i % 3 == 0
            else [
                (R * 1.8, R * 1.8, 54),
                (R * 2.2, R * 1.4, 78),
                (R * 2.9, R * 1.2, 96),
                (R * 2.9, R * 1.2, 106),
            ]
        )
        nozzles += [b.moved(x, y) for b in (neck, loft('Nozzle', INK, [ring(*q) for q in shape_]))]
        if i % 3:
            nozzles += [
                rod(
                    'Bristle',
                    '#b8793f' if i % 2 else RED,
                    (x + a, y + b, 104),
                    (x + a * 1.06, y + b * 1.2, 128),
                    2.2,
                    None,
                    8,
                )
                for a in np.linspace(-R * 1.25, R * 1.25, 9)
                for b in (-R * 0.3, R * 0.3)
            ]
    return rack, rack + nozzles


@part(
    id='bearing_spool_roller_stand',
    name='Bearing spool roller stand',
    cat='workshop',
    sub='Bench helpers',
    blurb='Filament rolls off with a fingertip: the spool rests on four 608 skate bearings and never pulls on your printer.',
    note='Needs four 608 bearings (22 x 8 x 7 mm). Push each axle through one into the wall; a drop of glue holds it there.',
    settings=[
        number('spool', 'Spool diameter', 200, 140, 220, 5, 'mm'),
        number('wide', 'Spool width', 66, 40, 90, 1, 'mm'),
        color('stand', 'Stand', TEAL),
        color('caps', 'Axles', RED),
    ],
    look={'tilt': 20, 'turn': 38},
)
def bearing_spool_roller_stand(p):
    # The rims of the spool roll on bearings that are 64 degrees apart, as seen from the middle of the spool.
    R, w = p.spool / 2, p.wide
    half = (R + 11) * np.sin(np.radians(32))
    z = 21.0
    cheek = union(
        move(rect(2 * half + 44, 10, 4), 0, 5),
        *[stroke([(s * half, 5), (s * half, z)], [34, 21]) for s in (-1, 1)],
    )
    bores = [q for s in (-1, 1) for q in move(circle(4.1), s * half, z)]
    cheek = diff(inter(soften(cheek, 0, 12), move(rect(999, 99), 0, 49.5)), bores)
    # The axles are separate pieces, because pins that stick out from the walls would print in the air.
    axle = lathe(
        'Axles', p.caps, [(0, 0), (6, 0), (6, 1.4), (3.95, 1.4), (3.95, 14.8), (3.3, 15.4), (0, 15.4)], 40
    )
    ring = lathe('Stand', p.stand, [(4.1, 0), (5.6, 0), (5.6, 1), (4.1, 1)], 40)
    race = lathe('Bearing', props.SILVER, [(4, 0), (11, 0), (11, 7), (4, 7)], 48)
    out, show = [], []
    x = w / 2 + 4.6
    for s in (-1, 1):
        wall = side('Stand', p.stand, cheek, 6, s * x)
        out += wall
        for q in (-1, 1):
            out.append(ring.turned('y', -s * 90).moved(s * (x - 2.8), q * half, z))
            show += [
                race.turned('y', -s * 90).moved(s * (x - 4), q * half, z),
                axle.turned('y', s * 90).moved(s * (x - 12.4), q * half, z),
            ]
    frame = diff(rect(2 * x + 6, 2 * half + 40, 5), rect(2 * x - 26, 2 * half - 6, 14))
    out += cake([(frame, 0, 5, 'Stand', {'foot': 0.5, 'top': 0.8})], {'Stand': p.stand})
    axles = [axle.moved(i * 16 - 24, half + 34) for i in range(4)]
    drop = z + np.sqrt((R + 11) ** 2 - half**2) - R
    return out + axles, out + show + gear.spool(RED, (0, 0, drop), R, w)


@part(
    id='spool_rim_filament_clips',
    name='Spool rim filament clips',
    cat='workshop',
    sub='Bench helpers',
    blurb="Small clips for the spool's rim that catch the loose end, before it slips under and tangles. A set in all your colors.",
    settings=[
        number('rim', 'Rim thickness', 4, 2, 8, 0.2, 'mm'),
        number('strand', 'Filament', 1.75, 1.75, 2.85, 0.05, 'mm'),
        number('count', 'Clips', 6, 1, 12),
        color('one', 'Clips', MUSTARD),
        color('two', 'Second color', TEAL),
    ],
    look={'tilt': 20, 'turn': 58},
)
def spool_rim_filament_clips(p):
    t, inner = 2.6, p.rim + 0.1
    # The clip is a U with soft lips. The hole for the filament has an opening that the strand snaps through.
    lips = union(*[move(circle(1.75), s * (inner / 2 + 1.1), 1) for s in (-1, 1)])
    u = union(
        stroke(
            [
                (inner / 2 + t / 2, 0),
                (inner / 2 + t / 2, 17),
                (-inner / 2 - t / 2, 17),
                (-inner / 2 - t / 2, 0),
            ],
            t,
        ),
        move(rect(inner + t, 3.6), 0, 16.8),
        lips,
    )
    eye = move(circle(p.strand / 2 + 2), inner / 2 + t + p.strand / 2 + 0.6, 12)
    mouth = move(spin(rect(9, p.strand * 0.86), 40), inner / 2 + t + 3.8 + p.strand / 2, 15)
    # Cut the slot for the rim of the spool after rounding the notches. Otherwise, the rounding would fill a
    # narrow slot.
    region = diff(
        soften(union(u, eye), 0, 1.4),
        diff(rect(inner, 30, 0.8), lips),
        move(circle(p.strand / 2 + 0.1), inner / 2 + t + p.strand / 2 + 0.6, 12),
        mouth,
    )
    clips = [
        cake(
            [(region, 0, 9, f'Clip {i % 2 + 1}', {'top': 0.6, 'foot': 0.3})],
            {f'Clip {i % 2 + 1}': (p.one, p.two)[i % 2]},
        )
        for i in range(p.count)
    ]
    rows = [row(clips[i : i + 4], 5) for i in range(0, p.count, 4)]
    flat = [b for j, r in enumerate(rows) for b in moved(r, 0, -j * 27)]
    # For the picture: the clips on the rim of a spool, with a strand in one of their holes.
    R, turn = 88.0, (-17, 0, 17)
    disc = diff(circle(R), circle(24), *[spin(move(circle(12), 50), 60 * i) for i in range(6)])
    wound = diff(circle(R - 15), circle(30))
    piece = cake([(disc, -p.rim / 2, p.rim / 2, 'Spool')], {'Spool': '#3c4050'}) + [
        b
        for i in range(14)
        for b in cake(
            [(offset(wound, -0.5 * (i % 2)), p.rim / 2 + i * 2.2, p.rim / 2 + i * 2.2 + 2.2, 'Filament')],
            {'Filament': RED},
        )
    ]
    piece += cake([(disc, p.rim / 2 + 30.8, p.rim / 2 + 30.8 + p.rim, 'Spool')], {'Spool': '#3c4050'})
    # The axis of the disc is along x. The filament is behind the holes of the clips.
    piece = [b.turned('z', -90).turned('y', -90).moved(0, 0, 15.2 - R) for b in piece]
    seat = lambda i: moved(stand(clips[i % len(clips)]), 0, 4.5, 0)
    on = [b.turned('x', a, (0, 0, 15.2 - R)) for i, a in enumerate(turn) for b in seat(i)]
    x = p.rim / 2 + 2.7 + p.strand / 2 + 0.6
    wire = tube(
        'Filament',
        RED,
        curve([(x, -38, -2), (x, -20, 9), (x, 0, 12), (x, 20, 9), (x + 6, 40, -8), (x + 20, 44, -22)]),
        p.strand / 2,
        12,
    )
    return flat, [*piece, *on, wire]
