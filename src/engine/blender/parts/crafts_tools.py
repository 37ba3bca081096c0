"""Tools for the sewing and craft table: threads, pins, blades, tape and paint."""

import numpy as np
from kit import props
from kit.cake import cake
from kit.colors import BLUSH, BROWN, CREAM, GREEN, LILAC, MOSS, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.household import screw_holes, side, thread_spool
from kit.outline import blob, circle, curve, polygon, rect, stroke
from kit.outlines import shape
from kit.place import moved, stand
from kit.solid import ball, block, cup, lathe, rod, tube
from kit.text import text
from kit.work import both, diff, inter, move, offset, soften, spin, union

from .registry import part
from .settings import check, color, number, select


@part(
    id='wall_thread_spool_rack',
    name='Wall thread rack',
    cat='craft',
    sub='Sewing',
    blurb='All your threads as a rainbow on the wall. The pegs lean back, no spool falls off.',
    note='Two screws into the wall.',
    settings=[
        number('cols', 'Spools across', 5, 3, 8),
        number('rows', 'Rows', 4, 1, 6),
        number('apart', 'Space for a spool', 36, 28, 60, 1, 'mm', hint='The rack gets at most 240 mm wide.'),
        color('rack', 'Rack', WOOD),
        color('pegs', 'Pegs', CREAM),
    ],
    look={'tilt': 26, 'turn': 42, 'wall': True},
)
def wall_thread_spool_rack(p):
    a = min(p.apart, 240 / max(p.cols, p.rows))
    w, h = a * p.cols, a * p.rows
    plate = diff(
        soften(union(rect(w, h, 10), both(move(circle(10), w * 0.3, h / 2))), 1, 6),
        both(screw_holes((w * 0.3, h / 2))),
    )
    gaps = [
        move(rect(a * 0.46, a * 0.46, 5), (i - (p.cols - 2) / 2) * a, (j - (p.rows - 2) / 2) * a)
        for i in range(p.cols - 1)
        for j in range(p.rows - 1)
    ]
    board = cake(
        [(plate, 0, 4.6, 'Rack', {'top': 1, 'foot': 0.4}), (union(*gaps) if gaps else [], -1, 9, None)],
        {'Rack': p.rack},
    )
    pegs, spools = [], []
    tints = [
        '#c8392f',
        '#e07b39',
        '#e2a233',
        '#efd27a',
        '#8aa653',
        '#2f7d4f',
        '#1f7f80',
        '#7fb0d0',
        '#27336b',
        '#7a5aa0',
        '#a98fd0',
        '#eda08f',
        '#c4577a',
        '#6b4229',
        '#b8793f',
        '#f3e8d3',
        '#8b93a3',
        '#3a3a44',
    ]
    for i in range(p.cols):
        for j in range(p.rows):
            x, y = (i - (p.cols - 1) / 2) * a, ((p.rows - 1) / 2 - j) * a - 2
            pegs += [
                tube(
                    'Pegs',
                    p.pegs,
                    [(x, y, 4), (x, y + 5, 26), (x, y + 8, 42)],
                    [2.6, 2.3, 2],
                    14,
                    ends='flat',
                )
            ]
            if (i * 5 + j * 7) % 11:
                spools += [
                    b.turned('x', -11).moved(x, y + 0.6, 5.4)
                    for b in thread_spool(tints[(i + j * p.cols) % 18], (0, 0, 0), min(32, a), a * 0.4)
                ]
    return board + pegs, stand(board + pegs + spools)


@part(
    id='bobbin_post_tray',
    name='Bobbin tray',
    cat='craft',
    sub='Sewing',
    blurb='Every bobbin on its post, in a tray that looks like a big button.',
    settings=[
        number(
            'wide', 'Bobbin width', 21, 18, 28, 0.5, 'mm', hint='Class 15 and L bobbins are about 20.5 mm.'
        ),
        number('rings', 'Rings of bobbins', 2, 1, 3),
        number('high', 'Post height', 12, 8, 26, 1, 'mm'),
        color('tray', 'Tray', RED),
        color('posts', 'Posts', CREAM),
    ],
    look={'tilt': 44, 'turn': 14},
)
def bobbin_post_tray(p):
    a = p.wide + 5
    spots = [(0, 0)]
    for k in range(1, p.rings + 1):
        n = 6 * k
        spots += [(a * k * np.cos(t), a * k * np.sin(t)) for t in np.arange(n) * 2 * np.pi / n + k * 0.26]
    R = a * (p.rings + 0.5) + 6
    dip = union(*[move(circle(p.wide / 2 + 1), x, y) for x, y in spots])
    tray = cake(
        [
            (circle(R), 0, 9, 'Tray', {'top': 2.6, 'foot': 0.8}),
            (circle(R - 6), 5, 99, None),
            (dip, 3, 99, None),
        ],
        {'Tray': p.tray},
    )
    posts = [
        lathe(
            'Posts', p.posts, [(0, 2.6), (2.7, 2.6), (2.7, p.high), (1.8, p.high + 2), (0, p.high + 2)], 20
        ).moved(x, y)
        for x, y in spots
    ]
    tints = [
        '#c8392f',
        '#e2a233',
        '#2f7d4f',
        '#1f7f80',
        '#7fb0d0',
        '#27336b',
        '#a98fd0',
        '#eda08f',
        '#c4577a',
        '#b8793f',
        '#f3e8d3',
        '#8aa653',
    ]
    r = p.wide / 2
    bobbins = []
    for i, (x, y) in enumerate(spots):
        if i % 7 == 5:
            continue
        z = 3.2
        bobbins += [
            lathe(
                'Bobbin',
                '#dfe4e6',
                [
                    (3.2, z),
                    (r, z),
                    (r, z + 1),
                    (4.4, z + 1),
                    (4.4, z + 10),
                    (r, z + 10),
                    (r, z + 11),
                    (3.2, z + 11),
                ],
                32,
            ).moved(x, y),
            lathe(
                'Thread',
                tints[i % 12],
                [
                    (4, z + 1),
                    (r - 1.4, z + 1),
                    (r - 1, z + 3),
                    (r - 1.4, z + 5),
                    (r - 1, z + 7),
                    (r - 1.4, z + 10),
                    (4, z + 10),
                ],
                32,
            ).moved(x, y),
        ]
    return tray + posts, tray + posts + bobbins


@part(
    id='pin_cushion_cup',
    name='Pin cushion cup',
    cat='craft',
    sub='Sewing',
    blurb='A teacup that holds a soft cushion for pins, with a saucer for the loose ones.',
    note='Fill a scrap of fabric with wadding or steel wool, tie it and glue it into the cup.',
    settings=[
        number('wide', 'Cup width', 70, 50, 100, 2, 'mm'),
        number('high', 'Cup height', 42, 30, 65, 1, 'mm'),
        color('cup', 'Cup', TEAL),
        color('saucer', 'Saucer', CREAM),
    ],
    look={'tilt': 26, 'turn': 18},
)
def pin_cushion_cup(p):
    r, h = p.wide / 2, p.high
    line = [(r * 0.52, 0), (r * 0.5, 3), (r * 0.82, h * 0.34), (r * 0.97, h * 0.72), (r, h)]
    body = lathe('Cup', p.cup, cup(line, 2.6, 4), 96)
    handle = tube(
        'Cup',
        p.cup,
        curve(
            [
                (r * 0.72, 0, h * 0.3),
                (r * 1.24, 0, h * 0.52),
                (r * 1.42, 0, h * 0.78),
                (r * 1.22, 0, h * 0.95),
                (r * 0.95, 0, h * 0.84),
            ],
            10,
        ),
        [3.4, 2.8, 3],
        20,
    )
    dots = [
        ball('Saucer', p.saucer, (r * 0.965 + 0.2, 0, h * 0.66), (1, 3, 3), 14).turned('z', 30 * i + 15)
        for i in range(12)
    ]
    R = r * 1.7
    saucer = lathe(
        'Saucer',
        p.saucer,
        [
            (0, 0),
            (R * 0.79, 0),
            (R, R * 0.2),
            (R - 1, R * 0.2 + 1.6),
            (R - 2.4, R * 0.2 + 1.2),
            (R * 0.79 - 1, 3),
            (r * 0.56 + 1.4, 3),
            (r * 0.56 + 0.4, 2),
            (0, 2),
        ],
        120,
    )
    out = [body, handle, *dots]
    cushion = [ball('Cushion', RED, (0, 0, h - 2), (r - 3, r - 3, r * 0.62), 48)]
    cushion += [
        tube(
            'Seam',
            '#f6b8a8',
            [
                (
                    (r - 2.6) * np.cos(t) * np.cos(a),
                    (r - 2.6) * np.cos(t) * np.sin(a),
                    h - 2 + (r * 0.63) * np.sin(t),
                )
                for t in np.linspace(0.1, np.pi / 2, 14)
            ],
            0.7,
            8,
        )
        for a in np.arange(6) * np.pi / 3
    ]
    pins = []
    for i in range(9):
        a, q = i * 2.4, r * 0.6 * ((i + 1) / 9) ** 0.5
        x, y, z = q * np.cos(a), q * np.sin(a), h - 2 + r * 0.6 * np.sqrt(1 - (q / r) ** 2)
        tip = (x * 1.35, y * 1.35, z + 15)
        pins += [
            rod('Pin', props.SILVER, (x, y, z - 2), tip, 0.5, None, 8),
            ball('Head', (MUSTARD, '#fbf6ea', NIGHT, GREEN, LILAC)[i % 5], tip, 2.5, 14),
        ]
    return out + [saucer.moved(R + r * 1.4 + 8)], moved(out + cushion + pins, 0, 0, 2.2) + [saucer]


@part(
    id='hem_step_seam_gauge',
    name='Hem and seam gauge',
    cat='craft',
    sub='Sewing',
    blurb='Each step is one seam allowance: fold the hem over it, down to the line, and press. Numbers you can read at the machine.',
    note='PLA softens under a hot iron: mark first, then take it away.',
    settings=[
        select('unit', 'Steps in', 'in', {'in': 'Inches', 'mm': 'Millimeters'}),
        number('long', 'Length', 150, 110, 200, 5, 'mm'),
        color('gauge', 'Gauge', MUSTARD),
        color('ink', 'Numbers', NIGHT),
    ],
    look={'tilt': 62, 'turn': -12},
)
def hem_step_seam_gauge(p):
    steps = (
        [
            (25.4 * a, t)
            for a, t in (
                (0.25, '1/4'),
                (0.375, '3/8'),
                (0.5, '1/2'),
                (0.625, '5/8'),
                (0.75, '3/4'),
                (1, '1'),
                (1.5, '1½'),
                (2, '2'),
            )
        ]
        if p.unit == 'in'
        else [(a, str(a)) for a in (5, 7, 10, 12, 15, 20, 30, 40)]
    )
    a = p.long / 8
    points = [(0, -12)]
    for i, (d, _) in enumerate(steps):
        points += [(i * a, d), ((i + 1) * a, d)]
    region = polygon([*points, (p.long, -12)])
    region = union(soften(region, 1.2, 0.4), move(rect(p.long, 10, 3), p.long / 2, -8))
    numbers = union(
        *[
            move(text(t, 7, 'montserrat', fit=(a * 0.7, 7)), (i + 0.5) * a, -5.6)
            for i, (_, t) in enumerate(steps)
        ]
    )
    # The gauge measures the width of a hem from this line to one of its steps.
    line = move(rect(2 * p.long, 0.9), p.long / 2, 0)
    art = (
        move(spin(shape('scissors', 99, 30), -50), p.long - a * 1.05, 26)
        if p.unit == 'in'
        else move(spin(shape('scissors', 99, 20), -50), p.long - a * 0.95, 18)
    )
    gauge = cake(
        [
            (region, 0, 2.6, 'Gauge', {'top': 0.5}),
            (inter(union(numbers, line, art), offset(region, -0.5)), 2.6, 3.4, 'Numbers'),
        ],
        {'Gauge': p.gauge, 'Numbers': p.ink},
    )
    # For the picture: the gauge on a skirt whose hem is folded up by one of the steps.
    cloth = [
        block('Cloth', '#7f9cc0', p.long + 60, 110, 1.6, 3, (p.long / 2, 12, -5)),
        block('Hem', '#a9bfd8', p.long + 60, 25, 1.8, 1, (p.long / 2, -30.5, -3.6)),
    ]
    seam = cake(
        [
            (
                union(*[move(rect(7, 1.2, 0.5), x, -20.4) for x in np.arange(-22, p.long + 24, 11)]),
                -2,
                -1.2,
                'Seam',
            )
        ],
        {'Seam': CREAM},
    )
    pins = [
        b
        for x in (-12, p.long + 12)
        for b in (
            rod('Pin', '#c3c8cf', (x, -40, -1), (x, -8, -0.6), 0.6),
            ball('Head', RED, (x, -41, 0), 3, 16),
        )
    ]
    return gauge, gauge + cloth + seam + pins


@part(
    id='rotary_cutter_desk_holder',
    name='Rotary cutter holder',
    cat='craft',
    sub='Craft tools',
    blurb='The blade rests safely in a slot, the handle looks out at you. With a groove for the ruler and a hole for scissors.',
    note="Blades are sharp: close the cutter's guard before you put it in.",
    settings=[
        number('blade', 'Blade width', 45, 28, 60, 1, 'mm'),
        number('thick', 'Cutter thickness', 16, 10, 26, 1, 'mm'),
        check('ruler', 'Groove for rulers', True),
        color('holder', 'Holder', TEAL),
        color('art', 'Stitches', CREAM),
    ],
    look={'tilt': 24, 'turn': 26},
)
def rotary_cutter_desk_holder(p):
    b, t = p.blade, p.thick + 1
    w, d, h = b + 62, t + (40 if p.ruler else 24), b * 0.62 + 14
    outer = rect(w, d, 14)
    slots = [
        (move(rect(b + 8, t, 4), -w / 2 + b / 2 + 12, -d / 2 + t / 2 + 7), 4, 200, None),
        (move(rect(26, t, 8), w / 2 - 21, -d / 2 + t / 2 + 7), 4, 200, None),
    ]
    if p.ruler:
        slots.append((move(rect(w + 9, 4.4), 0, d / 2 - 20), 4, 200, None))
    out = cake([(outer, 0, h, 'Holder', {'top': 3, 'foot': 1}), *slots], {'Holder': p.holder})
    dashes = union(
        *[
            move(rect(6, 1.7, 0.8), x, y)
            for y in (h / 2 - 6, 6 - h / 2)
            for x in np.arange(-w / 2 + 22, w / 2 - 18, 10)
        ]
    )
    art = union(dashes, spin(shape('scissors', 99, w * 0.34), -90))
    out += stand(cake([(art, 0, 1.4, 'Stitches')], {'Stitches': p.art}), 0, -d / 2 + 0.4, h / 2)
    x, y, z = -w / 2 + b / 2 + 12, -d / 2 + t / 2 + 7, 5 + b / 2
    cutter = stand(
        cake(
            [
                (circle(b / 2), -1, 1, 'Blade'),
                (
                    union(
                        circle(b * 0.3),
                        stroke(
                            curve([(0, 0), (12, b * 0.6), (8, b * 1.2), (20, b * 2.5)]),
                            [b * 0.5, b * 0.42, b * 0.5, b * 0.5],
                        ),
                    ),
                    -t * 0.4,
                    t * 0.4,
                    'Handle',
                    {'top': 3, 'foot': 3},
                ),
                (circle(5), t * 0.4, t * 0.4 + 2, 'Blade'),
            ],
            {'Blade': props.SILVER, 'Handle': MUSTARD},
        ),
        x,
        y,
        z,
    )
    hands = stand(
        cake(
            [
                (
                    diff(
                        union(
                            move(circle(15, squash=1.3), -14, 96),
                            move(circle(15, squash=1.3), 14, 96),
                            stroke([(-8, 82), (3, 30)], 8),
                            stroke([(8, 82), (-3, 30)], 8),
                            stroke([(0, 40), (0, 6)], [9, 3]),
                        ),
                        both(move(circle(9, squash=1.4), 14, 96)),
                    ),
                    -2.5,
                    2.5,
                    'Scissors',
                    {'top': 1.5, 'foot': 1.5},
                )
            ],
            {'Scissors': RED},
        ),
        w / 2 - 21,
        y,
        4,
    )
    ruler = [block('Ruler', '#bfe0dc', 114, 3, 165, 2, (0, d / 2 - 20, 5))] if p.ruler else []
    return out, out + cutter + hands + ruler


@part(
    id='washi_tape_dispenser',
    name='Washi tape dispenser',
    cat='craft',
    sub='Craft tools',
    blurb='A row of rolls on one bar and a toothed edge that cuts them all. The arch keeps them in place, the bar lifts out.',
    note='Print with a brim. The axle goes through the tube, the tube through the rolls.',
    settings=[
        number('long', 'Room for rolls', 130, 50, 200, 5, 'mm', hint='A common roll is 15 mm wide.'),
        number('roll', 'Roll width', 54, 40, 100, 1, 'mm', hint='Across the full roll.'),
        number('core', 'Hole of the roll', 32, 20, 76, 1, 'mm'),
        color('body', 'Dispenser', TEAL),
        color('bar', 'Bar', CREAM),
    ],
    fits='Axle, Bar, Dispenser',
    look={'tilt': 26, 'turn': 30},
)
def washi_tape_dispenser(p):
    r, l = p.roll / 2 + 3, p.long
    z = r + 4
    core = min(p.core, p.roll - 8) / 2 - 1
    # Seen from the side: the wavy side panels of the dispenser, with the cutter in front.
    cheek = soften(
        union(
            move(circle(r * 0.62), 0, z),
            polygon([(-r - 22, 0), (r + 4, 0), (r * 0.5, z), (-r * 0.5, z), (-r - 14, 16)]),
        ),
        3,
        10,
    )
    cheek = inter(cheek, move(rect(400, 400), 0, 200))
    slot = stroke([(0, z), (r * 0.1, z + r)], 10.6)
    out = [b for s in (-1, 1) for b in side('Dispenser', p.body, diff(cheek, slot), 5, s * (l / 2 + 3))]
    out += cake(
        [(move(rect(l + 11, 2 * r + 26, 4), 0, -9), 0, 3.4, 'Dispenser', {'foot': 0.5})],
        {'Dispenser': p.body},
    )
    front = side(
        'Dispenser',
        p.body,
        polygon([(-r - 21, 0), (-r - 12, 0), (-r - 12, 14), (-r - 16, 18), (-r - 21, 18)]),
        l + 6,
    )
    n = int((l + 4) / 3)
    teeth = polygon(
        [
            (-l / 2 - 2, 0),
            (l / 2 + 2, 0),
            *[(l / 2 + 2 - (l + 4) * i / (2 * n), 3.4 if i % 2 == 0 else 5.6) for i in range(2 * n + 1)],
        ]
    )
    front += stand(cake([(teeth, 0, 2.2, 'Bar')], {'Bar': p.bar}), 0, -r - 18.9, 15)
    # The axle and the tube around it are separate pieces. As one piece, the bar would have to print standing
    # on the axle's end.
    axle = cake([(rect(l + 12, 9.2, 1), 0, 8.4, 'Axle', {'top': 2.6, 'foot': 2.6})], {'Axle': p.bar})
    tube_ = lathe('Bar', p.bar, [(5.6, 0), (core, 0), (core, l - 1.2), (5.6, l - 1.2)], 64)
    up = moved(axle, 0, 0, z - 4.2) + [tube_.turned('y', 90).moved(-l / 2 + 0.6, 0, z)]
    rolls, x = [], -l / 2 + 2
    tints = (RED, MUSTARD, '#7fb0d0', BLUSH, GREEN, LILAC, CREAM, NIGHT, MOSS, TEAL, WOOD, RED)
    i = 0
    while x + 15 < l / 2:
        R = p.roll / 2 - (i % 3) * 1.6
        rolls += [
            lathe('Tape', tints[i % 12], [(core + 0.6, 0), (R, 0), (R, 15), (core + 0.6, 15)], 64)
            .turned('y', 90)
            .moved(x, 0, z)
        ]
        x += 16.4
        i += 1
    strip = [
        side(
            'Tape',
            RED,
            stroke([(-2, z + p.roll / 2 - 0.6), (-r - 17, 20.4), (-r - 24, 17)], 0.8),
            15,
            -l / 2 + 9.5,
        )[0]
    ]
    return out + front + [tube_.moved(0, r + 10 + core)] + moved(
        axle, 0, r + 18 + 2 * core
    ), out + front + up + rolls + strip


@part(
    id='lidded_paint_palette',
    name='Paint palette with lid',
    cat='craft',
    sub='Craft tools',
    blurb='A pocket palette for watercolors or gouache: wells, a mixing area and a lid that keeps paint moist.',
    note='PETG or a wipe with varnish keeps the wells from staining.',
    settings=[
        number('wide', 'Width', 150, 100, 220, 5, 'mm'),
        number('wells', 'Wells', 10, 6, 16, 2),
        number('deep', 'Well depth', 9, 6, 16, 1, 'mm'),
        color('palette', 'Palette', CREAM),
        color('lid', 'Lid', RED),
    ],
    look={'tilt': 46, 'turn': 18},
)
def lidded_paint_palette(p):
    w = p.wide
    k = w / 150
    outer = [
        a * k
        for a in blob(
            [(-75, 0), (-60, 40), (-10, 52), (50, 46), (75, 10), (60, -34), (22, -36), (4, -50), (-40, -46)],
            12,
        )
    ]
    high = p.deep + 3
    n = p.wells
    line = curve([(-56, -11), (-56, 16), (-34, 36), (0, 40), (38, 36), (60, 12), (56, -18)], 14) * k
    step = np.concatenate([[0], np.cumsum(np.hypot(*np.diff(line, axis=0).T))])
    at = np.linspace(0, step[-1], n)
    spots = np.column_stack([np.interp(at, step, line[:, 0]), np.interp(at, step, line[:, 1])])
    r = min(9 * k, step[-1] / (n - 1) / 2 - 1.1)
    wells = union(*[move(circle(r), *q) for q in spots])
    mix = [
        a * k
        for a in soften(
            union(move(circle(27, squash=0.8), -12, -4), move(circle(18, squash=0.9), 22, -2)), 0, 8
        )
    ]
    mix = diff(mix, offset(wells, 1.4))
    # A bead in the rim of the lid snaps into a dent at both ends.
    snap = rect(400, 24 * k)
    tray = cake(
        [
            (outer, 0, high, 'Palette', {'foot': 0.8}),
            (wells, 2, 99, None),
            (mix, high - 3, 99, None),
            (diff(offset(outer, 0.1), offset(outer, -1.5)), high - 3.4, high + 1, None),
            (inter(diff(outer, offset(outer, -2.1)), snap), high - 3.2, high - 1.6, None),
        ],
        {'Palette': p.palette},
    )
    shell = offset(outer, 1.5)
    brush = [
        a * k
        for a in union(
            stroke([(-34, -14), (18, 10)], [3.4, 6]),
            stroke([(18, 10), (27, 14)], 7),
            move(spin(shape('drop', 99, 20), -64), 34, 17),
        )
    ]
    lid = cake(
        [
            (shell, 0, 2.2, 'Lid', {'foot': 0.6}),
            (diff(shell, offset(outer, -1.2)), 2.2, 8, 'Lid'),
            (inter(diff(shell, offset(outer, -1.9)), snap), 6, 7, 'Lid'),
            (brush, 0, 0.8, 'Palette'),
        ],
        {'Lid': p.lid, 'Palette': p.palette},
    )
    # The lid prints lying on its face, so it must be the mirror image of the palette.
    lid = [type(b)(b.name, b.color, b.points * (-1, 1, 1), b.faces[:, ::-1]) for b in lid]
    tints = [
        '#c8392f',
        '#e07b39',
        '#efc23a',
        '#8aa653',
        '#2f7d4f',
        '#1f7f80',
        '#3f7fc0',
        '#27336b',
        '#7a4aa0',
        '#c4577a',
        '#6b4229',
        '#3a3a44',
        '#f6b8a8',
        '#a98fd0',
        '#fdfaf3',
        '#b8793f',
    ]
    paint = [
        lathe(
            'Paint',
            t,
            [(0, 2), (r - 0.3, 2), (r - 0.3, high - 2.4), (r * 0.5, high - 1.6), (0, high - 1.4)],
            32,
        ).moved(*q)
        for q, t in zip(spots, tints)
    ]
    smear = cake(
        [
            (
                [a * k for a in blob([(-30, -6), (-20, 8), (-6, 6), (-2, -6), (-14, -12)])],
                high - 3,
                high - 2.5,
                'Blue',
            ),
            ([a * k for a in blob([(8, -4), (16, 8), (30, 4), (24, -8)])], high - 3, high - 2.5, 'Pink'),
        ],
        {'Blue': '#7fb0d0', 'Pink': '#eda08f'},
    )
    tool = [
        rod('Brush', WOOD, (-50 * k, -74 * k, 3), (34 * k, -62 * k, 4), 2, 3.4, 16),
        rod('Ferrule', props.SILVER, (34 * k, -62 * k, 4), (46 * k, -60.3 * k, 4), 3.6, None, 16),
        ball('Hair', BROWN, (53 * k, -59.4 * k, 4), (9, 3.4, 3.2), 16),
    ]
    closed = [b.turned('y', 180).turned('z', -10).moved(38 * k, 88 * k, 9) for b in lid]
    return tray + moved(lid, 0, 104 * k + 8), tray + paint + smear + tool + closed
