"""Stands, docks and wall mounts for consoles, controllers and headsets."""

import numpy as np
from kit import gear
from kit.cake import cake
from kit.colors import BLUSH, CREAM, GREEN, GREY, INK, LILAC, MUSTARD, NIGHT, RED, TEAL
from kit.gear import controller, leaning, on_side, rest
from kit.household import screw_holes, side
from kit.outline import arc, circle, curve, drop, polygon, rect, stroke
from kit.outlines import shape
from kit.place import moved, on_plate, row, stand, turned
from kit.solid import ball, block, tube
from kit.text import text
from kit.work import box, diff, inter, move, soften, spin, union

from .registry import part
from .settings import check, color, number, select
from .settings import text as words


@part(
    id='handheld_console_cradle',
    name='Handheld console cradle',
    cat='stands',
    sub='Gaming',
    blurb='Your handheld rests at eye level between two rounds, with its favorite games in a row before it. The plug fits in from below.',
    note='To charge it there, take a cable whose plug is angled to its flat side: up or down, not left or right.',
    settings=[
        number('thick', 'Console thickness', 14.5, 10, 45, 0.5, 'mm', hint='With its case, if it wears one.'),
        number('wide', 'Width', 150, 90, 200, 5, 'mm'),
        number('games', 'Game slots', 5, 0, 7),
        color('cradle', 'Cradle', TEAL),
        color('trim', 'Buttons', MUSTARD),
    ],
    look={'tilt': 18, 'turn': 26},
)
def handheld_console_cradle(p):
    w, t, lean = p.wide, p.thick + 0.8, 18
    y0 = -30 if p.games else -14
    deep = -y0 + t + 44
    plan = move(rect(w, deep, 14), 0, y0 + deep / 2)
    n = min(p.games, int((w - 16) / 25))
    slots = [move(rect(22.6, 4.4, 0.6), (i - (n - 1) / 2) * 25, y0 + 12) for i in range(n)]
    lip = move(rect(w - 16, 7, 3), 0, -3.6)
    plug = move(rect(26, 16, 4), 0, t / 2)
    # Leave 14 mm below the console for the cable of an angled plug, which leans with the console.
    up = 14
    layers = [
        (plan, 0, up + 4, 'Cradle', {'top': 2.4, 'foot': 0.8}),
        (lip, up + 4, up + 12, 'Cradle', {'top': 1.5}),
        (move(rect(44, 20), 0, -4), up + 4, 99, None),
    ]
    layers += [(move(rect(w + 9, t), 0, t / 2), up, 99, None), (plug, -1, 99, None)]
    layers += [(move(rect(13, 200), 0, t / 2 + 100), -1, up, None)]
    layers += [(union(*slots), up - 6, 99, None)] if slots else []
    body = cake(layers, {'Cradle': p.cradle})
    panel = diff(
        inter(
            soften(union(move(rect(w - 8, 44, 10), 0, 20), move(circle(31), 0, 40)), 0, 12),
            move(rect(999, 400), 0, 200),
        ),
        move(drop(13), 0, 44),
    )
    # The opening for the plug runs to a point at the top, so that the printer doesn't have to bridge it.
    panel = diff(panel, polygon([(-13, -1), (13, -1), (13, 10), (1, 22), (-1, 22), (-13, 10)]))
    # The front of the panel must touch the back of the console, which leans.
    body += rest('Cradle', p.cradle, panel, 6, lean, t + 7.4, up - 6)
    pads = [
        (move(circle(4.4), w / 2 - 26 + x, 24 + y), 5.6, 7.2, 'Buttons', {'top': 0.7})
        for x, y in ((0, 7), (7, 0), (0, -7), (-7, 0))
    ]
    cross = move(union(rect(20, 7, 1), rect(7, 20, 1)), -w / 2 + 26, 24)
    if w > 100:
        body += [
            b.turned('x', -lean).moved(0, t + 7.4, up - 6)
            for b in stand(cake([*pads, (cross, 5.6, 7.2, 'Buttons', {'top': 0.7})], {'Buttons': p.trim}))
        ]
    console = leaning(gear.handheld(), lean, t / 2 - 0.6, up + 2)
    carts = [
        block(
            'Game',
            (RED, NIGHT, CREAM, GREEN, LILAC, GREY, BLUSH)[i],
            21,
            3.4,
            31,
            1,
            ((i - (n - 1) / 2) * 25, y0 + 12, up - 6),
        )
        for i in range(n)
    ]
    return body, body + console + carts


@part(
    id='adjustable_angle_handheld_stand',
    name='Adjustable handheld stand',
    cat='stands',
    sub='Gaming',
    blurb='Five slots, five angles: push the back plate where you like it, for table play, train or bed. Comes apart flat for the bag.',
    settings=[
        number('thick', 'Console thickness', 14.5, 10, 35, 0.5, 'mm'),
        number('wide', 'Width', 110, 70, 170, 5, 'mm'),
        number('high', 'Back plate height', 78, 55, 110, 1, 'mm'),
        select(
            'emblem',
            'Emblem',
            'lightning',
            {'lightning': 'Lightning', 'star': 'Star', 'heart': 'Heart', 'crown': 'Crown'},
        ),
        color('base', 'Base', NIGHT),
        color('plate', 'Back plate', MUSTARD),
    ],
    look={'tilt': 18, 'turn': 214},
    fits='Console, Back plate, Base',
)
def adjustable_angle_handheld_stand(p):
    # The console stands on the rails, behind their lip, and leans against the plate. The slots for the plate
    # begin right behind the console.
    plate, pitch, floor = 4.0, 8.0, 16.0
    angles, first = (10, 16, 22, 28, 34), p.thick + 12
    long = first + pitch * 4 + 22
    rail = union(
        move(rect(long, floor, 4), long / 2, floor / 2), move(rect(8, floor + 10, 3), 4, floor / 2 + 5)
    )
    slots = [
        move(spin(move(rect(plate + 0.4, 60), 0, 30), -a), first + i * pitch, 5.6)
        for i, a in enumerate(angles)
    ]
    rail = diff(rail, *slots)
    body = [b for s in (-1, 1) for b in side('Base', p.base, rail, 12, s * (p.wide / 2 - 6), top=1, foot=1)]
    body += [block('Base', p.base, p.wide - 14, long - 16, 5, 3, (0, long / 2, 0))]
    face = soften(
        union(
            move(rect(p.wide, p.high * 0.7, 10), 0, p.high * 0.35),
            move(circle(p.high * 0.4), 0, p.high * 0.6),
        ),
        0,
        10,
    )
    face = diff(face, move(shape(p.emblem, 40, p.high * 0.38), 0, p.high * 0.58))
    back = cake([(face, 0, plate, 'Back plate', {'top': 0.8, 'foot': 0.4})], {'Back plate': p.plate})
    stood = leaning(stand(back, 0, plate / 2), angles[1], first + pitch, 6.4)
    a = np.radians(angles[1])
    edge = first + pitch + p.high * np.sin(a) - plate / 2 * np.cos(a), p.high * np.cos(a) - 9
    lean = 0.0
    for _ in range(9):
        lean = np.arctan2(edge[0] - 8.5 - 14 * np.cos(lean), edge[1])
    console = leaning(
        gear.handheld(), np.degrees(lean), 8.4 + 7 * np.cos(lean), floor + 0.1 + 7 * np.sin(lean)
    )
    return body + moved(back, 0, -p.high - 12), body + stood + console


@part(
    id='two_tier_controller_stand',
    name='Two-tier controller stand',
    cat='stands',
    sub='Gaming',
    blurb='Two controllers, one above the other, on the space of a cup. Player one may choose the upper place.',
    note='Glue the sign onto the front.',
    settings=[
        number('wide', 'Width', 62, 45, 72, 1, 'mm'),
        number('apart', 'Between the tiers', 82, 70, 110, 1, 'mm'),
        words('name', 'Words', 'PLAYER 1', 14),
        color('stand', 'Stand', NIGHT),
        color('ink', 'Letters', MUSTARD),
    ],
    look={'tilt': 14, 'turn': 32},
)
def two_tier_controller_stand(p):
    # The stand as seen from the side: two hooks on one spine, which hold the controllers between their grips.
    # The grips of the lower controller stay above the table.
    tiers = (52, 52 + p.apart)
    hook = stroke([(-15.6, 17), (-15.6, -3.4), (24, -3.4)], 6)
    arm = lambda z: union(
        move(spin(hook, 60), 0, z),
        stroke([(13, z + 17), (32, z + 22)], 8),
        stroke([(-6, z - 14), (32, z - 30)], 7),
    )
    region = union(
        move(rect(92, 8), 4, 4),
        stroke([(32, 4), (32, tiers[1] + 22)], [14, 9]),
        *[arm(z) for z in tiers],
    )
    region = soften(inter(region, move(rect(300, 600), 0, 300)), 0, 6)
    body = side('Stand', p.stand, region, p.wide, top=1.4, foot=1.4)
    word = text(p.name, 11, 'bebas', fit=(p.wide + 14, 12), thick=0.1)
    sign = cake(
        [
            (move(rect(p.wide + 24, 20, 6), 0, 10), 0, 5, 'Stand', {'top': 1}),
            (move(word, 0, 10), 5, 6.2, 'Letters'),
        ],
        {'Stand': p.stand, 'Letters': p.ink},
    )
    pads = [
        b.turned('x', 60).moved(0, 0, z)
        for z, tint in zip(tiers, (CREAM, RED))
        for b in gear.controller(tint)
    ]
    flat = on_side(body)
    return flat + moved(sign, 0, -80), body + stand(sign, 0, -42) + pads


@part(
    id='controller_wall_prongs',
    name='Controller wall prongs',
    cat='stands',
    sub='Gaming',
    blurb='Two soft prongs and your favorite emblem: the controller floats on the wall, out of the way and always found.',
    note='Two screws or strong tape.',
    settings=[
        number('apart', 'Prongs apart', 46, 36, 60, 1, 'mm'),
        number('deep', 'Prong length', 70, 66, 90, 1, 'mm'),
        select(
            'emblem',
            'Emblem',
            'crown',
            {'crown': 'Crown', 'star': 'Star', 'skull': 'Skull', 'lightning': 'Lightning', 'heart': 'Heart'},
        ),
        color('mount', 'Mount', NIGHT),
        color('ink', 'Emblem color', MUSTARD),
    ],
    look={'tilt': 14, 'turn': 28, 'wall': True},
    fits='Mount, Pad',
)
def controller_wall_prongs(p):
    a, d = p.apart / 2, p.deep
    plate = soften(union(move(rect(p.apart + 20, 30, 12), 0, 0), move(circle(24), 0, 40)), 0, 10)
    holes = screw_holes((-a + 10, 8), (a - 10, 8), radius=2)
    art = move(shape(p.emblem, 32, 30), 0, 42)
    back = stand(
        cake(
            [(diff(plate, holes), 0, 4.4, 'Mount', {'top': 1.2}), (art, 4.4, 6, 'Emblem', {'top': 0.5})],
            {'Mount': p.mount, 'Emblem': p.ink},
        )
    )
    # The prongs rise at 45 degrees at their ends, so that the mount prints on its back without supports.
    path = curve([(0, -6), (-d * 0.4, -7), (-d * 0.8, -4), (-d, 6)])
    prong = soften(union(stroke(path, [13, 8, 8]), polygon([(0.5, -15), (0.5, 4), (-12, -4)])), 0.8, 2)
    arms = [
        b
        for s in (-1, 1)
        for b in side(
            'Mount', p.mount, inter(prong, move(rect(200, 200), -100.6, 0)), 9, s * a, top=1.5, foot=1.5
        )
    ]
    body = back + arms
    pad = [b.moved(0, -44, -0.4) for b in gear.controller(CREAM)]
    return on_plate(turned(body, 'x', -90)), body + pad


@part(
    id='headset_stand_side_hook',
    name='Headset stand with side hook',
    cat='stands',
    sub='Gaming',
    blurb='A tall stand with a soft saddle for your headset or headphones, and a hook on its side for the controller or the cable.',
    note='Glue the stand into its foot.',
    settings=[
        number('high', 'Height', 236, 180, 244, 2, 'mm'),
        number('band', 'Headband width', 42, 28, 60, 1, 'mm'),
        select(
            'emblem',
            'Emblem',
            'lightning',
            {'lightning': 'Lightning', 'star': 'Star', 'heart': 'Heart', 'skull': 'Skull'},
        ),
        check('hook', 'Side hook', True),
        color('stand', 'Stand', TEAL),
        color('accent', 'Foot and emblem', MUSTARD),
    ],
    look={'tilt': 14, 'turn': 26},
)
def headset_stand_side_hook(p):
    h = p.high
    # Drawn from the front. The stand prints lying on its back.
    saddle = move(inter(diff(circle(46), circle(33)), move(rect(200, 100), 0, 57)), 0, h - 46)
    column = stroke([(0, 0), (0, h - 16)], [34, 20, 26])
    hook = (
        stroke(curve([(6, h * 0.3), (34, h * 0.27), (46, h * 0.3), (49, h * 0.38)]), [12, 9, 8])
        if p.hook
        else []
    )
    region = soften(
        inter(
            union(column, saddle, stroke([(0, h - 50), (0, h - 21)], [18, 40]), hook),
            move(rect(400, 900), 0, 450),
        ),
        0,
        9,
    )
    slit = stroke([(0, h * 0.2), (0, h * 0.42)], 7)
    art = move(shape(p.emblem, 22, 26), 0, h * 0.56)
    deep = p.band * 0.62
    body = cake(
        [
            (region, 0, deep, 'Stand', {'top': 2, 'foot': 0.8}),
            (slit, -1, 99, None),
            (art, deep, deep + 1.6, 'Accent', {'top': 0.5}),
        ],
        {'Stand': p.stand, 'Accent': p.accent},
    )
    # The foot of the stand goes into a slot of the base.
    tip = inter(region, move(rect(99, 0.4), 0, 1))
    wide = box(tip)[2] * 2
    base = cake(
        [
            (rect(130, 112, 30), 0, 12, 'Accent', {'top': 4, 'foot': 0.8}),
            (rect(wide + 0.5, deep + 0.5), 3, 99, None),
        ],
        {'Accent': p.accent},
    )
    up = stand(body, 0, deep / 2, 3)
    phones = moved(gear.headphones(INK, RED), 0, 0, h + 3)
    return body + moved(turned(base, 'z', 90), -112, h / 2), up + base + phones


CARTS = {
    'switch': ((21.6, 31.4, 3.6), 'Thin cards (21 x 31 mm)'),
    'boy': ((57.4, 65.4, 8), 'Classic handheld (57 x 65 mm)'),
    'ds': ((33.4, 35.4, 4.2), 'Dual screen (33 x 35 mm)'),
}


@part(
    id='game_cartridge_wall_display',
    name='Game cartridge wall display',
    cat='stands',
    sub='Gaming',
    blurb='Your games are too pretty for a drawer. Rows of little ledges show every label, and each cartridge lifts out with a finger.',
    note='Two screws or strong tape.',
    settings=[
        select('kind', 'Cartridges', 'switch', {k: v[1] for k, v in CARTS.items()}),
        number('columns', 'In a row', 5, 2, 7),
        number('rows', 'Rows', 3, 1, 4),
        words('name', 'Title', 'GAME ON', 14),
        color('board', 'Board', NIGHT),
        color('trim', 'Ledges', MUSTARD),
    ],
    look={'tilt': 10, 'turn': 20, 'wall': True},
    fits='Game, Ledges, Board',
)
def game_cartridge_wall_display(p):
    w, h, t = CARTS[p.kind][0]
    px, py = w + 7, h + 10
    columns, rows = min(p.columns, int(230 / px)), min(p.rows, int(205 / py))
    wide, high = columns * px + 10, rows * py + 12
    word = text(p.name, 13, 'luckiest-guy', fit=(wide - 30, 14))
    top = 24 if word else 2
    board = move(rect(wide, high + top, 9), 0, (high + top) / 2)
    ledges, tips, carts = [], [], []
    tints = (RED, TEAL, MUSTARD, GREEN, CREAM, LILAC, BLUSH, GREY)
    for j in range(rows):
        for i in range(columns):
            x, y = (i - (columns - 1) / 2) * px, 9 + j * py
            pocket = union(
                move(rect(w + 5, 10), x, y + 1),
                *[move(rect(2.4, h * 0.55), x + s * (w / 2 + 1.4), y + h * 0.27) for s in (-1, 1)],
            )
            ledges.append(diff(pocket, move(rect(w + 0.4, h), x, y + h / 2)))
            # The lip in front is open in the middle, so that the game's label stays visible.
            lip = diff(pocket, move(rect(w - 2.2, h), x, y + h / 2 + 1.4))
            tips.append(lip)
            tint = tints[(i * 3 + j * 5) % 8]
            cart = cake(
                [
                    (rect(w, h, 1.6), 0, t - 0.6, 'Game', {'top': 0.5}),
                    (rect(w * 0.8, h * 0.66, 1), t - 0.6, t - 0.3, 'Label'),
                    (
                        shape(
                            ('star', 'heart', 'lightning', 'mushroom', 'crown', 'ghost')[(i + 2 * j) % 6],
                            w * 0.5,
                            h * 0.42,
                        ),
                        t - 0.3,
                        t,
                        'Art',
                    ),
                ],
                {
                    'Game': '#4a4d58',
                    'Label': tint,
                    'Art': NIGHT if tint in (CREAM, MUSTARD, BLUSH) else CREAM,
                },
            )
            carts += moved(cart, x, y + h / 2, 3.2)
    layers = [
        (board, 0, 3, 'Board', {'foot': 0.4}),
        (union(*ledges), 3, 3 + t, 'Ledges'),
        (union(*tips), 3 + t, 4.4 + t, 'Ledges'),
    ]
    layers += [(move(word, 0, high + top / 2 - 2), 3, 4.6, 'Ledges', {'top': 0.4})] if word else []
    layers.append((screw_holes(*[(s * (wide / 2 - 8), high + top - 8) for s in (-1, 1)]), -1, 99, None))
    body = cake(layers, {'Board': p.board, 'Ledges': p.trim})
    return body, stand(body + carts)


@part(
    id='slim_console_wall_brackets',
    name='Slim console wall brackets',
    cat='stands',
    sub='Gaming',
    blurb='Hang a slim console beside the TV: two brackets carry it upright, open at the sides, so the fans breathe freely.',
    note='PETG, 40 % infill. Screw into a stud or use wall plugs; up to 4 kg.',
    settings=[
        number('thick', 'Console thickness', 62, 30, 110, 1, 'mm'),
        number('wide', 'Bracket width', 38, 24, 60, 1, 'mm'),
        number('lip', 'Front lip', 40, 18, 60, 1, 'mm'),
        check('signs', 'Cross and ring on the lips', True),
        color('bracket', 'Brackets', MUSTARD),
        color('ink', 'Signs', NIGHT),
    ],
    look={'tilt': 14, 'turn': 30, 'wall': True},
    fits='Console, Brackets',
)
def slim_console_wall_brackets(p):
    t = p.thick + 1.5
    high = max(96, p.lip + 50)
    region = union(
        stroke([(-3, high), (-3, 3), (-t - 9, 3), (-t - 9, 3 + p.lip)], 6),
        polygon([(-3, -26), (-3, 4), (-t * 0.75, 4)]),
    )
    region = soften(region, 1.2, 3)
    # Two countersunk screws go in behind the console, above the lip.
    holes = [q for z in (p.lip + 14, high - 12) for q in ((z, 2.4, -9, 3, 'y'), (z, 4.6, -9, -3, 'y'))]
    one = gear.bored('Brackets', p.bracket, region, p.wide, holes, top=1, foot=1)
    pair = []
    s = min(p.wide, p.lip + 6) * 0.6
    for sign in (union(rect(s, s * 0.32, 1), rect(s * 0.32, s, 1)), diff(circle(s / 2), circle(s * 0.27))):
        art = (
            stand(
                cake([(sign, 0, 1.2, 'Signs', {'top': 0.3})], {'Signs': p.ink}), 0, -t - 11.8, 2 + p.lip / 2
            )
            if p.signs
            else []
        )
        pair.append(one + art)
    w, h = 250.0, 170.0
    case = [
        (rect(w, h, 12), 0, p.thick, 'Console', {'top': 5, 'foot': 4}),
        (move(rect(w, 5), 0, h * 0.2), p.thick - 1, p.thick + 0.6, 'Light'),
        (move(rect(70, 5, 2.5), -w * 0.24, h * 0.34), p.thick, p.thick + 0.5, 'Slot'),
        (move(circle(6), w * 0.38, h * 0.34), p.thick, p.thick + 1, 'Light'),
    ]
    console = stand(cake(case, {'Console': '#3c4050', 'Light': '#6fc7d6', 'Slot': INK}), 0, -6.4, h / 2 + 6.2)
    pad = [b.turned('x', 74).moved(0, -p.thick * 0.5, h + 58) for b in controller()]
    return row([on_side(b) for b in pair], 8), moved(pair[0], -72) + moved(pair[1], 72) + console + pad


@part(
    id='vr_headset_stand',
    name='VR headset stand',
    cat='stands',
    sub='Gaming',
    blurb='A friendly head wears your headset between the games, so the lenses stay clean and in the shade. Two arms take the controllers.',
    note='Glue the head into its base.',
    settings=[
        number('high', 'Height', 230, 220, 245, 5, 'mm'),
        number('head', 'Head width', 120, 100, 145, 1, 'mm'),
        check('arms', 'Controller arms', True),
        color('stand', 'Stand', TEAL),
        color('accent', 'Base', MUSTARD),
    ],
    look={'tilt': 12, 'turn': 30},
)
def vr_headset_stand(p):
    h, R = p.high, p.head / 2
    # A face with ears, seen from the front. It is flat, so that it prints fast and weighs little.
    head = soften(
        union(
            move(circle(R, squash=1.05), 0, h - R * 1.05),
            move(rect(R * 1.1, R * 1.2, 16), 0, h - R * 1.9),
            stroke([(0, 0), (0, h - R * 1.5)], [44, 30]),
        ),
        0,
        14,
    )
    head = inter(head, move(rect(600, 800), 0, 400))
    # The arms are just below the headset, because a controller that hangs from them by its ring needs 12 cm.
    low = h - R * 0.72 - 63
    bend = lambda s: curve([(0, low), (s * R * 0.8, low - 6), (s * (R + 14), low), (s * (R + 20), low + 21)])
    arms = union(*[stroke(bend(s), [16, 11, 10]) for s in (-1, 1)]) if p.arms else []
    region = soften(union(head, arms), 0, 4)
    smile = stroke(arc(R * 0.36, 200, 340) + (0, h - R * 1.46), 6)
    body = cake(
        [(region, 0, 16, 'Stand', {'top': 2.4, 'foot': 0.8}), (smile, 10, 99, None)], {'Stand': p.stand}
    )
    foot = box(inter(region, move(rect(199, 0.4), 0, 1)))[2] * 2
    base = cake(
        [
            (circle(56), 0, 13, 'Base', {'top': 4, 'foot': 0.8}),
            (move(rect(foot + 0.5, 16.5), 0, 14), 3, 99, None),
        ],
        {'Base': p.accent},
    )
    up = stand(body, 0, 8, 3)
    eye = h - R * 0.72
    goggles = stand(
        cake(
            [
                (
                    soften(diff(union(rect(172, 82, 30)), move(circle(17), 0, -45)), 0, 8),
                    0,
                    62,
                    'Headset',
                    {'top': 20, 'foot': 4},
                ),
                (
                    union(*[move(circle(6), x, y) for x in (-58, 58) for y in (-16, 18)]),
                    55,
                    62.5,
                    'Cameras',
                    {'top': 1},
                ),
            ],
            {'Headset': CREAM, 'Cameras': INK},
        ),
        0,
        -12,
        eye,
    )
    a = np.linspace(0, np.pi, 40)
    strap = tube(
        'Strap',
        '#3c4050',
        np.column_stack([84 * np.cos(a), -16 + 96 * np.sin(a), eye + 10 * np.sin(a)]),
        1,
        12,
        section=rect(24, 4, 1.6),
        ends='flat',
    )
    rings = []
    if p.arms:
        for s in (-1, 1):
            # The ring of the controller hangs around the arm.
            x, z = s * (R + 3), low - 23
            t = np.linspace(0, 2 * np.pi, 48, endpoint=False)
            rings += [
                tube(
                    'Controller',
                    CREAM,
                    np.column_stack([x - s * 5 * np.cos(t), -29.6 * np.cos(t), z + 30 * np.sin(t)]),
                    4.6,
                    14,
                    closed=True,
                ),
                tube(
                    'Controller',
                    CREAM,
                    [(x, -2, z - 28), (x, -8, z - 50), (x, -8, z - 74)],
                    [13, 14, 11],
                    24,
                ),
                ball('Buttons', INK, (x, -18, z - 38), 4),
            ]
    # The base prints below an arm, next to the neck. It reaches to the front, where the weight of the headset
    # is.
    neck = box(inter(region, move(rect(600, 99), 0, 49.5)))[2]
    return body + moved(base, neck + 60, low - 70), up + moved(base, 0, -14) + goggles + [strap] + rings
