"""Packaging for makers who sell: boxes, inserts, tags and bows."""

import numpy as np
from kit.cake import cake, sunk
from kit.colors import BLUSH, CREAM, GREEN, INK, LILAC, MOSS, MUSTARD, NIGHT, RED, TEAL
from kit.fits import screw_jar, screw_lid
from kit.household import side
from kit.outline import circle, curve, ngon, polygon, rect, stroke
from kit.outlines import drawing, shape
from kit.place import grounded, moved, row, stand, stick, turned
from kit.props import GOLD
from kit.solid import block, lathe, rod, tube
from kit.text import around as round_text
from kit.text import text
from kit.work import both, diff, inter, mirror, move, offset, ring, soften, spin, union

from .registry import part
from .settings import color, number, select
from .settings import text as words


@part(
    id='coin_capsule',
    name='Coin capsule',
    cat='packaging',
    sub='Boxes',
    blurb="A collector's frame for one coin or challenge medal: two rings press together, both faces stay visible.",
    settings=[
        number(
            'coin',
            'Coin width',
            30.6,
            16,
            60,
            0.1,
            'mm',
            hint='Half dollar 30.6, quarter 24.3, silver dollar 40.6.',
        ),
        number('thick', 'Coin thickness', 2.2, 1, 5, 0.1, 'mm'),
        words('text', 'Around the edge', 'FIRST COIN * 2025 *', 30),
        color('case', 'Capsule', NIGHT),
        color('ink', 'Letters', MUSTARD),
    ],
    look={'tilt': 44, 'turn': -14},
)
def coin_capsule(p):
    r = p.coin / 2 + 0.2
    R = r + 10
    t = p.thick
    # The coin lies in a seat. The rim of the lid goes into a groove around it.
    low = cake(
        [
            (circle(R), 0, 2 + t + 1, 'Capsule', {'foot': 0.8}),
            (circle(r), 2, 99, None),
            (circle(r - 1.4), -1, 99, None),
            (diff(circle(r + 5), circle(r + 2.6)), 2.4, 99, None),
        ],
        {'Capsule': p.case},
    )
    word = mirror(round_text(p.text, R - 7.6 + 2.4, 3.6, 'montserrat'))
    lid = cake(
        [
            (circle(R), 0, 2, 'Capsule', {'foot': 0.8}),
            (diff(circle(r + 4.85), circle(r + 2.8)), 2, 2 + t + 0.4, 'Capsule'),
            # Small ribs jam in the groove. Without them, the capsule would open by itself.
            ([q for i in range(8) for q in spin(move(circle(0.7), r + 4.4), 45 * i)], 2, 1.7 + t, 'Capsule'),
            (circle(r - 0.2), 2, 2.8, 'Capsule'),
            (circle(r - 1.4), -1, 99, None),
            *sunk(inter(word, diff(circle(R - 1), circle(r - 0.4))), 'Letters'),
        ],
        {'Capsule': p.case, 'Letters': p.ink},
    )
    coin = [
        lathe(
            'Coin',
            '#c9ced4',
            [
                (0, 2),
                (r - 0.4, 2),
                (r - 0.3, 2.2),
                (r - 0.3, 2 + t),
                (r - 1.6, 2 + t),
                (r - 1.8, 1.7 + t),
                (0, 1.7 + t),
            ],
            80,
        )
    ]
    coin += cake(
        [
            (shape('crown', r * 1.0), 1.6 + t, 2.2 + t, 'Relief', {}),
            (
                union(*[spin(move(circle(0.6), 0, r * 0.82), 15 * i) for i in range(24)]),
                1.6 + t,
                2.1 + t,
                'Relief',
            ),
        ],
        {'Relief': '#dfe3e8'},
    )
    shut = [b.turned('y', 180).moved(0, 0, 5 + t) for b in lid]
    # For the picture: a second capsule behind the first one, with a gold coin inside.
    gold = [b.named('Gold', {'#c9ced4': '#d9aa3f', '#dfe3e8': '#f0cf74'}[b.color]) for b in coin]
    other = [b if b.color != p.case else b.named('Second', GREEN) for b in low + shut]
    leaning_ = moved(turned(turned(other + gold, 'x', 74), 'z', -10), R * 0.7, R * 1.25, R - 1)
    return row([low, lid], 6), low + coin + shut + leaning_


@part(
    id='cash_gift_tube',
    name='Cash gift tube',
    cat='packaging',
    sub='Boxes',
    blurb='Money makes a better gift in a little barrel: roll up the bills, screw on the lid, add your wish around the side.',
    settings=[
        words('text', 'Wish', 'Happy Birthday!', 24),
        number('long', 'Inner length', 72, 60, 170, 2, 'mm', hint='Dollar bills: 66 mm wide, 156 mm long.'),
        number('wide', 'Opening', 28, 20, 45, 1, 'mm'),
        color('tube', 'Tube', RED),
        color('lid', 'Lid', CREAM),
        color('ink', 'Wish color', CREAM),
    ],
    look={'tilt': 18, 'turn': 10},
)
def cash_gift_tube(p):
    r = p.wide / 2
    high = p.long + 14
    jar = screw_jar('Tube', p.tube, r, high)
    R = r + 2 + 1.5 + 0.35 + 2.4
    word = text(p.text, 13, 'pacifico', fit=(p.long * 0.94, R * 1.5), thick=0.2)
    # The text runs along the tube, as on a firecracker.
    label = stick(cake([(spin(word, 90), 0, 1.4, 'Wish')], {'Wish': p.ink}), R, p.long * 0.55, -90)
    bands = [
        lathe('Wish', p.ink, [(R - 1, z), (R + 0.7, z + 1.6), (R + 0.7, z + 2.6), (R - 1, z + 4.2)], 96)
        for z in (1.2,)
    ]
    lid = [screw_lid('Lid', p.lid, r)]
    jar_ = [jar, *label, *bands]
    t = np.linspace(0, 2 * np.pi * 3.2, 90)
    q = r - 2.4 - 0.5 * (3.2 - t / 2 / np.pi)
    bill = cake(
        [(stroke(np.column_stack([q * np.cos(t), q * np.sin(t)]), 0.7), 0, 66, 'Money')], {'Money': '#9dbb8f'}
    )
    lying = [b.turned('x', 90).turned('z', 64) for b in lid]
    low = min(b.points[:, 2].min() for b in lying)
    return row([jar_, lid], 8), jar_ + moved(bill, 0, 0, high - 44) + moved(lying, R * 2.2, -R * 1.2, -low)


@part(
    id='cavity_insert_tray',
    name='Cavity insert tray',
    cat='packaging',
    sub='Inserts and finishing',
    blurb='An insert for your gift box with a snug place for each thing: a jar, a candle, a bar of soap. Nothing rattles on the way.',
    settings=[
        number('wide', 'Box inside, width', 180, 90, 245, 1, 'mm'),
        number('deep', 'Box inside, depth', 120, 70, 245, 1, 'mm'),
        number('high', 'Height', 26, 12, 60, 1, 'mm'),
        number('jar', 'Round cavity', 62, 25, 95, 1, 'mm'),
        number(
            'bar',
            'Square cavity',
            58,
            25,
            100,
            1,
            'mm',
            hint='Left out when the box has no room for it beside the jar.',
        ),
        color('tray', 'Tray', CREAM),
    ],
    look={'tilt': 44, 'turn': 18},
    fits='Candle, Soap, Tray',
)
def cavity_insert_tray(p):
    w, d, h = p.wide - 0.6, p.deep - 0.6, p.high
    r, bar = min(p.jar / 2 + 0.5, w / 2 - 2.4, d / 2 - 2.4), p.bar + 1
    # The tray has a round and a square compartment, and both need walls around them. If the tray is too small
    # for that, leave out the square one.
    side, back = min(5, (w - 2 * r - bar) / 3), min(6, (d - bar) / 2)
    if min(side, back) < 2.4:
        bar = 0
    # Below the square compartment, there is room for a third one if it isn't too small.
    small = min(bar, d - bar - 18) / 2 - 0.5
    x1, x2, y2 = (side - w / 2 + r, w / 2 - bar / 2 - side, d / 2 - bar / 2 - back) if bar else (0, 0, 0)
    hold = [
        move(circle(r), x1, 0),
        *([move(rect(bar, bar, 6), x2, y2)] if bar else []),
        *([move(circle(small), x2, -d / 2 + small + 5.5)] if small > 7 else []),
    ]
    # Recesses next to each compartment, where a finger can lift out its contents.
    grips = [
        move(circle(9), x1, r - 1),
        move(circle(9), x1, -r + 1),
        *([move(circle(7), x2 - bar / 2 + 1, y2)] if bar else []),
    ]
    rooms = soften(union(*hold, *grips), 0, 2)
    rooms = inter(rooms, offset(rect(w, d), -2.4))
    body = [(rect(w, d, 3), 0, h, 'Tray', {'top': 1}), (rooms, 2, h + 9, None)]
    out = cake(body, {'Tray': p.tray})
    cardboard = cake(
        [(diff(rect(w + 8, d + 8, 3), rect(w + 1, d + 1)), 0, h + 16, 'Gift box')], {'Gift box': '#b98d5e'}
    )
    # The things in the picture have the sizes that the owner typed in, even where the compartments are
    # smaller.
    q = p.jar / 2
    jar = [
        lathe(
            'Candle',
            BLUSH,
            [(0, 2), (q, 2), (q, h + 26), (q - 3, h + 26), (q - 3, h + 18), (0, h + 18)],
            64,
        ).moved(x1),
        lathe('Wick', INK, [(0, h + 17), (1, h + 17), (1, h + 27), (0, h + 27)], 12).moved(x1),
    ]
    jar += moved(
        stick(
            cake(
                [(rect(q * 1.1, 20, 3), 0, 1, 'Label'), (shape('leaf', 99, 14), 1, 1.6, 'Leaf')],
                {'Label': '#fdfaf3', 'Leaf': GREEN},
            ),
            q,
            h + 13,
            -90,
        ),
        x1,
    )
    soap = cake(
        [
            (move(rect(p.bar, p.bar, 7), x2, y2), 2, h + 10, 'Soap', {'top': 4}),
            (move(shape('flower', p.bar * 0.6), x2, y2), h + 9.6, h + 11, 'Flower'),
        ],
        {'Soap': MOSS, 'Flower': CREAM},
    )
    q = max(small - 1, 1)
    tin = [
        lathe('Tin', TEAL, [(0, 2), (q, 2), (q, h + 4), (q - 1, h + 6), (0, h + 6)], 48),
        *cake([(shape('star', q), h + 6, h + 6.8, 'Star')], {'Star': MUSTARD}),
    ]
    third = moved(tin, x2, -d / 2 + small + 5.5) if small > 7 else []
    return out, out + cardboard + jar + (soap if bar else []) + third


@part(
    id='box_corner_guards',
    name='Box corner guards',
    cat='packaging',
    sub='Inserts and finishing',
    blurb='Soft corners for what travels by mail: four for a framed picture, eight for a box. Use them again and again.',
    note='TPU or 10 % infill makes them springy.',
    settings=[
        number('reach', 'Corner length', 42, 25, 70, 1, 'mm'),
        number('wall', 'Wall', 4, 2, 8, 0.5, 'mm'),
        number('count', 'Pieces', 4, 1, 8),
        color('guard', 'Guards', RED),
    ],
    look={'tilt': 24, 'turn': 30},
)
def box_corner_guards(p):
    a, t = p.reach, p.wall
    # The guard consists of three triangles that meet in a corner. Honeycomb holes in the floor save plastic.
    floor = soften(polygon([(0, 0), (a + t, 0), (0, a + t)]), 2, 0)
    walls = diff(floor, move(rect(2 * a, 2 * a), t + a, t + a))
    cells = union(
        *[
            move(ngon(6, 3.3), t + 7 + i * 7.4 + (j % 2) * 3.7, t + 7 + j * 6.4)
            for i in range(10)
            for j in range(10)
        ]
    )
    cells = inter(cells, offset(polygon([(t, t), (a, t), (t, a)]), -2.6))
    slope = lambda x, y, d: (a - 10) * np.clip(1 - np.maximum(x, y) / a, 0, 1)
    one = cake(
        [
            (floor, 0, t, 'Guard', {'foot': 1}),
            (cells, -1, t + 1, None),
            (walls, t, t + 8, 'Guard', {'lift': slope, 'grid': 2.5}),
        ],
        {'Guard': p.guard},
    )
    n = min(p.count, 4)
    flat = [
        b
        for i in range(p.count)
        for b in moved(
            one,
            (i % n) * (a * 0.56 + t + 8) * 1.7 if n < 4 else (i % 2) * (a + t + 8),
            (i // 2) * (a + t + 8) if n == 4 else 0,
        )
    ]
    w, d, h = 3.4 * a, 2.5 * a, 2 * a
    carton = [
        block('Carton', '#c69a68', w, d, h, 0.5, (0, 0, t)),
        block('Tape', '#e3cba4', w + 0.4, 24, h + 0.3, 0, (0, 0, t)),
    ]
    low = []
    for sx, sy in ((1, 1), (-1, 1), (1, -1), (-1, -1)):
        for up in (0, 1):
            for b in moved(one, -t, -t, -t):
                q = b.points * (sx, sy, -1 if up else 1) + (-sx * w / 2, -sy * d / 2, h + t if up else t)
                faces = b.faces if sx * sy * (-1 if up else 1) > 0 else b.faces[:, ::-1]
                low.append(type(b)(b.name, b.color, q, faces))
    return flat, carton + low


@part(
    id='bottle_neck_tag',
    name='Bottle neck tag',
    cat='packaging',
    sub='Inserts and finishing',
    blurb='Slips over the neck of a wine or syrup bottle: a gift tag that gets kept.',
    settings=[
        words('text', 'Words', 'with love', 18),
        words('line', 'Second line', 'from our kitchen', 24),
        number('neck', 'Neck width', 31, 22, 45, 1, 'mm', hint='At its widest, where the cork or cap sits.'),
        select(
            'icon',
            'Picture',
            'heart',
            {'heart': 'Heart', 'wine_glass': 'Wine glass', 'tree': 'Christmas tree', 'flower': 'Flower'},
        ),
        color('tag', 'Tag', CREAM),
        color('ink', 'Words', GREEN),
        color('accent', 'Picture color', RED),
    ],
    look={'tilt': 14, 'turn': -14},
    fits='Tag, Bottle',
)
def bottle_neck_tag(p):
    r = p.neck / 2 + 0.4
    w = max(46, 2 * r + 14)
    # The hole is longer than wide, so that the tag hangs down in front of the bottle instead of sticking out.
    top = (0, 38 + r)
    plate = soften(union(rect(w, 74, 10), stroke([(0, 38), top], 2 * r + 14)), 0, 8)
    hole = stroke([(0, 38), top], 2 * r)
    art = move(shape(p.icon, 14), 0, 38 - r - 11)
    word = move(text(p.text, 9, 'pacifico', fit=(w - 8, 12), thick=0.15), 0, -11 + min(0, 20 - r))
    line = move(text(p.line, 3.8, 'montserrat', fit=(w - 10, 5)), 0, -22 + min(0, 20 - r))
    rim = ring(offset(plate, -1.4), 0.9)
    out = cake(
        [
            (plate, 0, 1.8, 'Tag', {'top': 0.4}),
            (inter(rim, offset(plate, -1)), 1.8, 2.4, 'Words'),
            (inter(union(word, line), offset(plate, -2.6)), 1.8, 2.6, 'Words'),
            (art, 1.8, 3, 'Picture', {'top': 0.4}),
            (hole, -1, 9, None),
        ],
        {'Tag': p.tag, 'Words': p.ink, 'Picture': p.accent},
    )
    wine = [
        lathe(
            'Bottle',
            '#2f5a3c',
            [
                (0, -112),
                (37, -112),
                (38, -110),
                (38, -66),
                *curve([(36, -56), (20, -32), (r - 1.6, -14), (r - 1.6, 26)], 8).tolist(),
                (r + 0.6, 27),
                (r + 0.6, 34),
                (r - 1.6, 35),
                (r - 1.6, 40),
                (0, 40),
            ],
            72,
        ),
        lathe(
            'Foil',
            GOLD,
            [
                (r - 1.4, 4),
                (r - 1, 4),
                (r - 0.6, 26),
                (r + 1, 27),
                (r + 1, 34),
                (r - 1, 40.4),
                (0, 40.6),
                (0, 39),
                (r - 1.6, 39),
            ],
            56,
        ),
    ]
    hung = [b.turned('x', 46) for b in moved(out, 0, -38 - r / 2)]
    return out, wine + moved(hung, 0, 0, -2)


@part(
    id='ribbon_dispenser',
    name='Ribbon dispenser',
    cat='packaging',
    sub='Inserts and finishing',
    blurb='Your gift ribbons in one row, each through its own slot: pull, cut, done. No more rolling away.',
    settings=[
        number('spool', 'Spool width', 70, 45, 110, 1, 'mm', hint='Across the biggest roll.'),
        number('long', 'Room for spools', 150, 80, 220, 5, 'mm'),
        number('slots', 'Ribbon slots', 5, 2, 9),
        color('box', 'Dispenser', TEAL),
        color('bar', 'Bar and front', CREAM),
    ],
    look={'tilt': 24, 'turn': 28},
)
def ribbon_dispenser(p):
    r, l = p.spool / 2 + 4, p.long
    cheek = soften(union(move(rect(2 * r, r + 3), 0, (r + 3) / 2), move(circle(r * 0.86), 0, r + 3)), 1, 8)
    cheek = inter(cheek, move(rect(900, 900), 0, 450))
    dip = stroke([(0, r + 4), (0, 3 * r)], 10.8)
    out = [b for s in (-1, 1) for b in side('Dispenser', p.box, diff(cheek, dip), 4, s * (l / 2 + 2.6))]
    out += cake(
        [
            (rect(l + 9, 2 * r, 2), 0, 3, 'Dispenser', {'foot': 0.5}),
            (move(rect(l + 2, 3), 0, r - 1.5), 3, r * 0.9, 'Dispenser'),
        ],
        {'Dispenser': p.box},
    )
    a = l / p.slots
    wide = min(a - 6, 40)
    # The slots for the ribbon are at most as wide as the widest ribbon whose reel fits. The upper edge of a
    # wider slot would sag while printing.
    holes = [
        move(rect(min(a - 3.6, 39), 3, 1.2), (i - (p.slots - 1) / 2) * a, r * 0.6) for i in range(p.slots)
    ]
    front = diff(move(rect(l + 9.2, r * 0.94, 4), 0, r * 0.47), *holes)
    bow, lines = drawing('ribbon_bow', r * 0.62)
    out += stand(
        cake(
            [
                (front, 0, 3, 'Front', {'top': 0.8}),
                (move(bow, 0, r * 0.27), 3, 4, 'Dispenser'),
                (move(lines, 0, r * 0.27) if lines else [], 3.6, 9, None),
            ],
            {'Front': p.bar, 'Dispenser': p.box},
        ),
        0,
        -r + 1,
    )
    bar = [rod('Front', p.bar, (-l / 2 - 5, 0, 0), (l / 2 + 5, 0, 0), 5, None, 32)]
    spools = []
    tints = (RED, MUSTARD, GREEN, BLUSH, NIGHT, LILAC, '#d9b04f', TEAL, CREAM)
    for i in range(p.slots):
        x = (i - (p.slots - 1) / 2) * a
        w, R = wide, p.spool / 2 - (i % 3) * 3
        spools += [
            b.turned('y', 90).moved(x - w / 2, 0, r + 4)
            for b in [
                lathe('Ribbon', tints[i], [(8, 1), (R - 2, 1), (R - 2, w - 1), (8, w - 1)], 56),
                lathe('Reel', '#fbf8ef', [(6, 0), (R, 0), (R, 1), (6, 1)], 56),
                lathe('Reel', '#fbf8ef', [(6, w - 1), (R, w - 1), (R, w), (6, w)], 56),
            ]
        ]
        tail = curve(
            [(-r + 4, r * 0.6), (-r - 8, r * 0.6 - 2), (-r - 12, r * 0.3), (-r - 14 - (i % 2) * 8, 4)], 8
        )
        spools += side('Ribbon', tints[i], stroke(tail, 0.8), w - 3, x)
    # Flatten the bar slightly, so that it doesn't roll while it prints.
    return out + grounded(moved(bar, 0, r + 10, 3.6)), out + moved(bar, 0, 0, r + 4) + spools


@part(
    id='gift_bow',
    name='Gift bow',
    cat='packaging',
    sub='Inserts and finishing',
    blurb='A full, round bow that never gets squashed and comes back every Christmas. Ribbon slips through below.',
    note='Print in silk PLA for the shine of satin. Print with tree supports.',
    settings=[
        number('wide', 'Width', 100, 60, 160, 5, 'mm'),
        number('loops', 'Loops in a ring', 8, 5, 11),
        color('bow', 'Bow', RED),
        color('inner', 'Inner loops', RED),
    ],
    look={'tilt': 32, 'turn': 16},
)
def gift_bow(p):
    R = p.wide / 2
    # The ribbon comes up on one side of this bar and goes down on the other.
    out = cake(
        [
            (circle(R * 0.42), 0, 4.8, 'Bow', {'foot': 0.4}),
            (both(move(rect(4, R * 0.4), 6)), -1, 3.2, None),
            (rect(12, R * 0.4), 1.2, 3.2, None),
        ],
        {'Bow': p.bow},
    )

    def loop(long, lift, wide, name, tint, sharp=0.26):
        """A loop of the bow: a drop-shaped band that leans upwards. Its lower half leans outwards by less
        than 45 degrees, so that it needs no supports."""
        t = np.linspace(0, 1, 40)
        x = long * np.sin(np.pi * t) ** 0.8
        z = long * sharp * np.sin(2 * np.pi * t) * -1
        a = np.radians(lift)
        line = np.column_stack([x * np.cos(a) - z * np.sin(a), x * np.sin(a) + z * np.cos(a)])
        line = line[line[:, 1] > -0.4 * long]
        return side(name, tint, stroke(line, 1.9), wide)

    w = min(2 * np.pi * R * 0.62 / p.loops, R * 0.4)
    place = lambda one, z, n, turn: [
        b.turned('z', turn + 360 * i / n).moved(0, 0, z) for i in range(n) for b in one
    ]
    outer = place(loop(R, 17, w, 'Bow', p.bow, 0.27), 1.6, p.loops, 0)
    middle = place(loop(R * 0.84, 42, w * 0.9, 'Inner', p.inner, 0.25), 2, p.loops - 1, 14)
    top = place(loop(R * 0.68, 66, w * 0.72, 'Bow', p.bow, 0.24), 2.4, max(4, p.loops - 3), 30)
    body = outer + middle + top
    low = min(b.points[:, 2].min() for b in body)
    out += moved(body, 0, 0, max(0, -low) + 2.2)
    out += [lathe('Bow', p.bow, [(0, 4), (R * 0.16, 4), (R * 0.16, R * 0.3), (0, R * 0.4)], 32)]
    s = R * 1.5
    gift = [
        block('Gift', CREAM, 2 * s, 2 * s, s * 0.9, 2, (0, 0, -s * 0.9)),
        block('Ribbon', p.bow, w * 1.1, 2 * s + 1, s * 0.9 + 0.6, 0, (0, 0, -s * 0.9)),
        block('Ribbon', p.bow, 2 * s + 1, w * 1.1, s * 0.9 + 0.6, 0, (0, 0, -s * 0.9)),
    ]
    return out, out + gift


@part(
    id='product_hang_tag',
    name='Product hang tag',
    cat='packaging',
    sub='Inserts and finishing',
    blurb='A tag with your shop name for everything you make by hand. Sturdy enough to become a keychain.',
    settings=[
        words('name', 'Shop name', 'Fern & Co.', 20),
        words('line', 'Second line', 'MADE BY HAND', 24),
        select(
            'icon',
            'Picture',
            'leaf',
            {'leaf': 'Leaf', 'heart': 'Heart', 'scissors': 'Scissors', 'bee': 'Bee', 'cat': 'Cat'},
        ),
        number('high', 'Height', 72, 50, 110, 2, 'mm'),
        number('count', 'Tags', 2, 1, 6),
        color('tag', 'Tag', GREEN),
        color('ink', 'Words', CREAM),
    ],
    look={'tilt': 62, 'turn': -12},
)
def product_hang_tag(p):
    h = p.high
    w = h * 0.62
    plate = soften(
        polygon(
            [
                (-w / 2, -h / 2),
                (w / 2, -h / 2),
                (w / 2, h / 2 - w * 0.3),
                (w * 0.2, h / 2),
                (-w * 0.2, h / 2),
                (-w / 2, h / 2 - w * 0.3),
            ]
        ),
        2.4,
        0,
    )
    hole = move(circle(h * 0.045), 0, h / 2 - h * 0.09)
    art, lines = drawing(p.icon, w * 0.46, h * 0.3)
    art = move(diff(art, lines) if lines else art, 0, h * 0.12)
    name = move(text(p.name, h * 0.13, 'pacifico', fit=(w * 0.84, h * 0.16), thick=0.15), 0, -h * 0.17)
    line = move(text(p.line, h * 0.055, 'montserrat', fit=(w * 0.8, h * 0.06), spacing=0.2), 0, -h * 0.33)
    one = cake(
        [
            (plate, 0, 2.2, 'Tag', {'top': 0.5}),
            (
                union(art, name, line, ring(offset(plate, -1.8), 0.9), diff(offset(hole, 2), hole)),
                2.2,
                3,
                'Words',
            ),
            (hole, -1, 9, None),
        ],
        {'Tag': p.tag, 'Words': p.ink},
    )
    n = min(p.count, 3)
    flat = [b for i in range(p.count) for b in moved(one, (i % n) * (w + 5), -(i // n) * (h + 5))]
    cord = [
        tube(
            'Cord',
            '#c9a06a',
            curve(
                [
                    (-3, h * 0.41, 3),
                    (0, h * 0.46, 3.4),
                    (8, h * 0.66, 1.4),
                    (-4, h * 0.82, 1.2),
                    (-14, h * 0.68, 1.2),
                    (-5, h * 0.5, 2.4),
                    (0, h * 0.41, 1),
                ],
                10,
            ),
            0.9,
            10,
        )
    ]
    other = cake(
        [
            (plate, 0, 2.2, 'Tag', {'top': 0.5}),
            (
                union(
                    move(shape('heart', w * 0.5), 0, h * 0.08),
                    move(text('$ 12', h * 0.14, 'roboto-slab'), 0, -h * 0.22),
                    ring(offset(plate, -1.8), 0.9),
                ),
                2.2,
                3,
                'Words',
            ),
            (hole, -1, 9, None),
        ],
        {'Tag': p.ink, 'Words': RED},
    )
    return flat, turned(one + cord, 'z', 8) + moved(turned(other + cord, 'z', -12), w * 1.16, -h * 0.08)
