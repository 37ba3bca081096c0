"""Parts for the desk: drawers, clamps, reading aids, and holders for routers and laptops."""

import numpy as np
from kit import gear, props
from kit.cake import cake, sunk
from kit.colors import BLUSH, CREAM, GREEN, GREY, INK, LILAC, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.fits import hinge, shutting
from kit.household import mug, screw_holes, side
from kit.outline import arc, blob, circle, curve, polygon, rect, stroke
from kit.outlines import drawing, shape
from kit.place import moved, on_plate, row, stand, turned
from kit.solid import ball, block, lathe, rod, tube
from kit.text import text
from kit.work import both, diff, filled, inter, mirror, move, offset, ring, soften, spin, union

from .registry import part
from .settings import color, number, select
from .settings import text as words

TOP = '#d9b483'


def screen(wide=330.0, high=200.0, z=0.0, y=0.0):
    """For pictures: a monitor without its stand. Its lower edge is at z."""
    body = cake(
        [
            (rect(wide, high, 6), 0, 12, 'Monitor', {'top': 2}),
            (rect(wide - 12, high - 12, 3), 12, 12.4, 'Screen'),
            (
                inter(
                    union(
                        move(circle(high * 0.62), -wide * 0.22, -high * 0.72),
                        move(circle(high * 0.5), wide * 0.2, -high * 0.68),
                    ),
                    rect(wide - 12, high - 12, 3),
                ),
                12.4,
                12.6,
                'Hills',
            ),
        ],
        {'Monitor': INK, 'Screen': '#8fc1cf', 'Hills': '#4f8a72'},
    )
    return stand(body, 0, y, z + high / 2)


@part(
    id='under_desk_drawer',
    name='Under-desk drawer',
    cat='desk',
    sub='Trays and organizers',
    blurb='A secret drawer for pens, sticky notes and snacks. Two rails screw or stick below the desk, the drawer glides in.',
    note='Short screws or strong double-sided tape.',
    settings=[
        number('wide', 'Drawer width', 170, 100, 220, 5, 'mm'),
        number('deep', 'Drawer depth', 150, 100, 240, 5, 'mm'),
        number('high', 'Drawer height', 38, 22, 70, 2, 'mm'),
        color('drawer', 'Drawer', TEAL),
        color('rails', 'Rails', CREAM),
    ],
    look={'tilt': 22, 'turn': 26, 'wall': True},
)
def under_desk_drawer(p):
    w, d, h = p.wide, p.deep, p.high
    outer = rect(w, d, 5)
    grip = move(circle(17, squash=0.7), 0, h)
    drawer = cake(
        [(outer, 0, h, 'Drawer', {'foot': 0.8, 'top': 0.6}), (offset(outer, -2.4), 2, h + 9, None)],
        {'Drawer': p.drawer},
    )
    front = diff(move(rect(w + 22, h + 3, 5), 0, (h + 3) / 2), grip)
    drawer += stand(cake([(front, 0, 4, 'Drawer', {'top': 1.4})], {'Drawer': p.drawer}), 0, -d / 2 + 0.6)
    # Wings along both edges of the drawer run in the rails. Below the wings, the wall of the drawer slants
    # outwards at 45 degrees.
    wing = polygon([(w / 2 - 1, h - 9), (w / 2 + 5, h - 3), (w / 2 + 5, h), (w / 2 - 1, h)])
    drawer += [
        b.moved(0, d / 2) for b in stand(cake([(both(wing), 0, d - 4, 'Drawer')], {'Drawer': p.drawer}))
    ]
    rail = polygon(
        [
            (w / 2 + 0.6, h - 10),
            (w / 2 + 0.6, h - 8),
            (w / 2 + 5.6, h - 3.2),
            (w / 2 + 5.6, h + 0.6),
            (w / 2 - 6, h + 0.6),
            (w / 2 - 6, h + 4),
            (w / 2 + 22, h + 4),
            (w / 2 + 22, h + 0.6),
            (w / 2 + 9, h + 0.6),
            (w / 2 + 9, h - 4.6),
            (w / 2 + 3, h - 10),
        ]
    )
    one, other = (
        cake(
            [
                (region, 0, d - 6, 'Rails'),
                *gear.bores(
                    d - 6, [(s * (w / 2 + 15.5), 2.2, h - 1, h + 9, 'z', q * (d / 2 - 24)) for q in (-1, 1)]
                ),
            ],
            {'Rails': p.rails},
        )
        for s, region in ((1, rail), (-1, mirror(rail)))
    )
    up = [b.moved(0, d / 2) for b in stand(one + other)]
    desk = [block('Desk', TOP, w + 70, d + 30, 18, 2, (0, 10, h + 4))]
    things = []
    for i, tint in enumerate((RED, MUSTARD, NIGHT)):
        things += [
            rod(
                'Pen', tint, (-w * 0.36 + i * 11, -d * 0.4, 7), (-w * 0.36 + i * 11, d * 0.36, 7), 4, None, 14
            )
        ]
    things += [
        block('Notes', t, 40, 40, 9, 1, (w * 0.08 + i * 6, -d * 0.18 + i * 14, 2 + i * 9)).turned('z', 4)
        for i, t in enumerate(('#f3d35a', BLUSH))
    ]
    things += [
        ball('Candy', t, (w * 0.34, -d * 0.34 + 17 * i, 9), 7, 16)
        for i, t in enumerate((RED, TEAL, CREAM, MUSTARD, RED))
    ]
    opened = moved(drawer + things, 0, -d * 0.56)
    # The rails print upside down on their flanges. On their ends, they would fall over.
    flat = row([turned(stand(rail), 'x', 180) for rail in (one, other)])
    return drawer + moved(turned(flat, 'z', 90), 0, d / 2 + 36), opened + up + desk


@part(
    id='desk_cup_clamp',
    name='Desk cup clamp',
    cat='desk',
    sub='Desk add-ons',
    blurb="Your coffee hangs beside the desk, not over the keyboard. Slides onto the edge, room for the mug's handle.",
    note='Print the arm on its side with 40 % infill. Up to 700 g.',
    settings=[
        number('desk', 'Desk thickness', 25, 12, 45, 0.5, 'mm'),
        number('cup', 'Cup width', 86, 60, 100, 1, 'mm'),
        number('high', 'Cup holder height', 55, 30, 90, 5, 'mm'),
        color('clamp', 'Clamp', NIGHT),
        color('cup_color', 'Cup holder', MUSTARD),
    ],
    look={'tilt': 20, 'turn': -30, 'wall': True},
    fits='Clamp, Cup, Mug',
)
def desk_cup_clamp(p):
    t, r, h = p.desk + 0.6, p.cup / 2 + 1, p.high
    # The clamp as seen from the side, with the desk on the right. A long lower jaw takes the weight.
    jaw = union(stroke([(50, t + 4), (-5, t + 4), (-5, -5), (86, -5)], 9), stroke([(-5, -5), (-5, -h)], 9))
    # The end of the arm turns up and forms a tongue. The back of the cup holder slips over it from above.
    tongue = stroke([(-5, -h - 1), (-19, -h - 1), (-19, -h + 21)], 6)
    arm = side('Clamp', p.clamp, union(soften(jaw, 0, 2), tongue), 34)
    arm_flat = on_plate(turned(arm, 'y', 90))
    gap = move(rect(30, 60), 0, -r - 12)
    pocket = move(rect(46, 17, 3), 0, r + 7.1)
    cup_ = cake(
        [
            (union(circle(r + 3), pocket), 0, 3, 'Cup', {'foot': 0.6}),
            (union(diff(circle(r + 3), circle(r)), diff(pocket, circle(r))), 3, h, 'Cup', {'top': 1.2}),
            # The gap in the wall reaches low enough for the handle of a mug.
            (diff(gap, circle(r * 0.5)), min(h * 0.36, 19), h + 9, None),
            (move(rect(35, 7.4), 0, r + 7), -1, 24, None),
            (circle(r - 16), -1, 9, None),
        ],
        {'Cup': p.cup_color},
    )
    desk = [block('Desk', TOP, 230, 130, p.desk, 2, (0, 65.4, 0.3))]
    up = moved(cup_, 0, -r - 25.6, -h + 2)
    coffee = [b.turned('z', -90).moved(0, -r - 25.6, -h + 6) for b in mug(RED, r - 2, 92)]
    return arm_flat + moved(cup_, 0, -r - 76), arm + up + desk + coffee


@part(
    id='monitor_top_shelf',
    name='Monitor top shelf',
    cat='desk',
    sub='Desk add-ons',
    blurb='A slim shelf on top of the screen for a plant, a webcam or the little friend who watches you work.',
    note='For small things: up to 500 g.',
    settings=[
        number('screen', 'Monitor thickness', 16, 6, 45, 0.5, 'mm', hint='At its upper edge.'),
        number('wide', 'Width', 150, 80, 235, 5, 'mm'),
        number('deep', 'Shelf depth', 70, 40, 110, 5, 'mm'),
        color('shelf', 'Shelf', WOOD),
    ],
    look={'tilt': 15, 'turn': 22, 'wall': True},
)
def monitor_top_shelf(p):
    # The shelf must reach over the whole monitor, even if the owner chose a smaller depth.
    s, w, d = p.screen + 0.5, p.wide, max(p.deep, p.screen + 16)
    # The shelf as seen from the side, with the front of the monitor at y = 0: a short lip in front and a long
    # leg behind.
    section = union(
        stroke([(-2, -7), (-2, 2)], 4),
        move(rect(d, 4), d / 2 - 4, 2),
        stroke([(s + 2, 2), (s + 2, -42)], 4),
        polygon([(s + 2, 0), (min(d - 8, s + 30), 0), (s + 2, -28)]),
        move(rect(3, 8, 1), d - 5.5, 4),
    )
    section = soften(section, 0, 2)
    out = side('Shelf', p.shelf, section, w, 0)
    tv = screen(250, 104, -104, 12.2)
    back = [block('Monitor', INK, 170, max(2, p.screen - 12), 80, 4, (0, 12 + (p.screen - 12) / 2, -92))]
    z = 4.2
    pot = [lathe('Pot', RED, [(0, 0), (13, 0), (17, 24), (14.6, 24), (14, 21), (0, 21)], 40)] + moved(
        props.succulent(20), 0, 0, 22
    )
    duck = [
        ball('Duck', MUSTARD, (0, 0, 12), (15, 12, 12)),
        ball('Duck', MUSTARD, (-7, 0, 27), 9.4),
        ball('Beak', '#e0703a', (-16.4, 0, 26), (4.4, 4, 1.8), 16),
        ball('Duck', MUSTARD, (14, 0, 17), (6, 5, 5)),
        ball('Eye', INK, (-13, -5.8, 29.6), 1.5, 12),
        ball('Eye', INK, (-13, 5.8, 29.6), 1.5, 12),
    ]
    middle = d / 2 - 3
    return on_plate(turned(out, 'y', 90)), out + tv + back + moved(pot, -w * 0.3, middle, z) + [
        b.turned('z', 58).moved(w * 0.04, middle, z) for b in duck
    ] + [lathe('Dice', TEAL, [(0, 0), (11, 0), (11, 20), (0, 20)], 6).moved(w * 0.33, middle, z)]


@part(
    id='mouse_bungee',
    name='Mouse bungee',
    cat='desk',
    sub='Cables and charging',
    blurb='Holds the mouse cable up on a springy snail, so it never drags while you play or work.',
    note='A few coins glued into the foot keep it in place. PETG is the better spring.',
    settings=[
        number('cable', 'Cable thickness', 4, 2, 6, 0.2, 'mm'),
        number('high', 'Height', 105, 80, 140, 5, 'mm'),
        color('body', 'Snail', TEAL),
        color('foot', 'Foot', MUSTARD),
    ],
    look={'tilt': 16, 'turn': 30},
    fits='Snail, Foot',
)
def mouse_bungee(p):
    h, c = p.high, p.cable / 2
    k = h / 105
    # The holder as seen from the side: a snail whose neck is a spring. The mouse cable clips into its
    # feelers.
    t = np.linspace(0, 2 * np.pi * 2.1, 70)
    q = (4 + 21 * t / t[-1]) * k
    coil = np.column_stack([18 * k + q * np.cos(t + 2.7), 36 * k + q * np.sin(t + 2.7)])
    spiral = stroke(coil, [4.4, 6.4])
    neck = stroke(
        curve(np.array([(40, 7), (10, 7), (-16, 10), (-27, 34), (-27, 62), (-20, 90)]) * k, 10),
        [11, 12, 12, 9, 7],
    )
    at = np.array((-20, 90)) * k + (1, c + 3)
    clip = diff(
        move(circle(c + 3.2), *at),
        move(circle(c + 0.1), *at),
        move(rect(max(1.4, c * 1.5), 14), at[0], at[1] + 7),
    )
    eye = np.array((-30, 80)) * k
    body = soften(union(spiral, neck, stroke([coil[-1], (22 * k, 8 * k)], 6)), 0, 1.5)
    base_cut = move(rect(300, 60), 0, -30 + 4)
    body = diff(union(body, clip), base_cut)
    flat = cake(
        [
            (body, 0, 12, 'Snail', {'top': 1.4, 'foot': 0.8}),
            (move(circle(1.9), *eye + (5, -2)), 12, 13.4, 'Eye', {'top': 0.6}),
        ],
        {'Snail': p.body, 'Eye': INK},
    )
    # The slot in the base is as long as the snail's own foot.
    ends = np.concatenate(inter(body, move(rect(400, 6), 0, 7)))[:, 0]
    mid, long = (ends.max() + ends.min()) / 2, np.ptp(ends)
    feet = [
        (move(rect(long + 18 * k, 62 * k, 30 * k), mid), 0, 9, 'Foot', {'top': 2.6, 'foot': 0.8}),
        (move(rect(long + 0.5, 12.4), mid), 4, 30, None),
    ]
    foot = cake(feet, {'Foot': p.foot})
    up = moved(stand(flat), 0, 6, 0)
    z = at[1]
    cable = [
        tube(
            'Cable',
            INK,
            curve(
                [
                    (70, 54, 3),
                    (30, 40, 14),
                    (at[0] + 12, 16, z + 4),
                    (at[0] + 2, 0, z),
                    (at[0] - 8, -22, z - 8),
                    (at[0] - 22, -60, 30),
                    (at[0] - 16, -84, 14),
                ],
                10,
            ),
            c,
            12,
        )
    ]
    mouse = [
        ball('Mouse', CREAM, (at[0] - 14, -108, 10), (20, 32, 16), 40),
        ball('Wheel', RED, (at[0] - 14, -92, 23), (2.4, 6, 4), 16),
    ]
    return row([flat, foot], 8), up + foot + cable + mouse


@part(
    id='page_holder',
    name='Thumb page holder',
    cat='desk',
    sub='Reading and writing',
    blurb='Slip it over your thumb and read with one hand: its wings hold both pages open, in bed, bath or train.',
    settings=[
        number('thumb', 'Thumb width', 21, 16, 28, 0.5, 'mm'),
        number('wide', 'Width', 92, 70, 120, 2, 'mm'),
        select(
            'style',
            'Shape',
            'butterfly',
            {'butterfly': 'Butterfly', 'bat': 'Bat', 'leaf': 'Leaves', 'plain': 'Plain'},
        ),
        color('holder', 'Holder', RED),
        color('lines', 'Details', CREAM),
    ],
    look={'tilt': 50, 'turn': 12},
)
def page_holder(p):
    w, r = p.wide, p.thumb / 2 + 0.4
    lines = []
    if p.style == 'butterfly':
        art, lines = drawing('butterfly', w, w)
        wings = art
    elif p.style == 'bat':
        wings = shape('bat', w * 1.1)
    elif p.style == 'leaf':
        leaf, vein = drawing('leaf', 99, w * 0.56)
        wings = both(move(spin(leaf, 74), w * 0.26, 4))
        lines = both(move(spin(vein, 74), w * 0.26, 4))
    else:
        wings = blob(
            [
                (0, 8),
                (w * 0.3, 13),
                (w / 2, 9),
                (w / 2, -4),
                (w * 0.25, -9),
                (0, -14),
                (-w * 0.25, -9),
                (-w / 2, -4),
                (-w / 2, 9),
                (-w * 0.3, 13),
            ],
            8,
        )
    body = soften(union(wings, circle(r + 5)), 0, 3)
    keep = circle(r + 3)
    lines = (
        diff(inter(lines, offset(body, -1.2)), keep) if lines else ring(diff(offset(body, -2.2), keep), 1.1)
    )
    out = cake(
        [
            (body, 0, 6, 'Holder', {'top': 1.6, 'foot': 0.8}),
            (lines, 6, 6.8, 'Details'),
            (circle(r), -1, 20, None),
        ],
        {'Holder': p.holder, 'Details': p.lines},
    )
    sheet = lambda s: side(
        'Pages',
        '#fdfaf3',
        stroke(
            [
                (s * x, 16 * np.sin(min(1, x / 40) * np.pi / 2) * (1 - x / 330) - 22)
                for x in np.linspace(0, 100, 24)
            ],
            5,
        ),
        150,
    )
    book = [b.turned('z', 90).moved(0, 52, 0) for s in (-1, 1) for b in sheet(s)]
    cover = [
        b.turned('z', 90).moved(0, 52, 0)
        for b in side(
            'Cover', TEAL, stroke([(-103, -13), (-40, -12), (0, -25), (40, -12), (103, -13)], 2), 156
        )
    ]
    text_ = []
    for s in (-1, 1):
        for k in range(7):
            y = 112 - k * 11
            text_ += [block('Lines', '#c4b9a4', 62 if k % 4 != 3 else 40, 2, 0.6, 0, (s * 56, y, -3.4))]
    return out, moved(out, 0, 0, -1) + book + cover + text_


@part(
    id='journal_stencil',
    name='Journal stencil',
    cat='desk',
    sub='Reading and writing',
    blurb='Boxes, banners, weather, moods and lines for your bullet journal on one card that doubles as a bookmark.',
    note='Two layers thin: print slowly, with a smooth first layer.',
    settings=[
        select(
            'theme',
            'Pictures',
            'daily',
            {'daily': 'Weather and mood', 'garden': 'Garden', 'travel': 'Travel and home'},
        ),
        number('high', 'Height', 150, 110, 210, 5, 'mm'),
        number('thick', 'Thickness', 1.2, 0.8, 2, 0.2, 'mm'),
        color('stencil', 'Stencil', BLUSH),
    ],
    look={'tilt': 62, 'turn': -16},
)
def journal_stencil(p):
    h = p.high
    k = h / 150
    sets = {
        'daily': ['sun', 'cloud', 'drop', 'snowflake', 'lightning', 'moon', 'heart', 'star', 'coffee_cup'],
        'garden': ['leaf', 'daisy', 'tulip', 'butterfly', 'bee', 'mushroom', 'bird', 'acorn', 'cactus'],
        'travel': ['house', 'car', 'tree', 'mountain', 'camera', 'anchor', 'umbrella', 'key', 'gift'],
    }[p.theme]
    cut = []
    for i, name in enumerate(sets):
        # Fill inner holes, because their middle would fall out of a stencil.
        art = filled(shape(name, 13.5))
        cut += move(art, (i % 3 - 1) * 18, 60 - (i // 3) * 17)
    # Squares, circles and a ruler for drawing boxes and lines.
    cut += [c for i in range(5) for c in move(rect(6.4, 6.4), (i - 2) * 10.4, 11)]
    cut += [c for i in range(4) for c in move(circle(2 + i * 1.3), -21 + i * 13.4, -1)]
    cut += [c for i in range(3) for c in move(rect(46, 1.6, 0.8), 0, -12 - i * 6)]
    cut += move(polygon([(-24, 5), (24, 5), (19, 0), (24, -5), (-24, -5), (-19, 0)]), 0, -36)
    cut += move(union(rect(26, 12, 5), polygon([(-8, -4), (-2, -4), (-9, -11)])), -11, -53)
    cut += move(shape('arrow', 17), 15, -51)
    plate = rect(60, 150, 7)
    # The ruler's marks are 5 mm apart at every size of the stencil.
    n = int((h - 10) / 5)
    marks = [
        move(rect(2.4 if i % 5 else 4.4, 0.9), 30 - (1.2 if i % 5 else 2.2), (i - n / 2) * 5 / k)
        for i in range(n + 1)
    ]
    tassel = move(circle(2.5), -23, 69)
    out = cake(
        [
            ([a * k for a in plate], 0, p.thick, 'Stencil', {}),
            ([a * k for a in union(cut, *marks)], -1, 9, None),
            ([a * k for a in tassel], -1, 9, None),
        ],
        {'Stencil': p.stencil},
    )
    page = [
        block('Page', '#fdfaf3', 108 * k, 160 * k, 3, 3, (22 * k, -4 * k, -3.2)),
        block('Cover', TEAL, 114 * k, 166 * k, 3, 4, (21 * k, -4 * k, -6.2)),
    ]
    drawn = cake(
        [
            ([a * k for a in move(ring(shape(n, 15), 1.1), 56, 54 - i * 20)], -0.2, 0.1, 'Ink')
            for i, n in enumerate(sets[:5])
        ],
        {'Ink': NIGHT},
    )
    pen = [
        rod('Pen', RED, (50 * k, -70 * k, 5), (68 * k, 2 * k, 5), 4),
        rod('Tip', INK, (68 * k, 2 * k, 5), (70 * k, 9 * k, 4), 3, 0.7),
    ]
    return out, out + page + drawn + pen


@part(
    id='letter_opener',
    name='Letter opener',
    cat='desk',
    sub='Small helpers',
    blurb='A little sword for the daily mail: rounded tip, a fine wedge of an edge and a hilt with your initial.',
    note='Sand the edge once with fine paper. Not a toy for small children.',
    settings=[
        number('long', 'Length', 175, 130, 235, 5, 'mm'),
        words('letter', 'Initial', 'K', 2),
        select('style', 'Hilt', 'knight', {'knight': 'Knight', 'leaf': 'Leaf'}),
        color('blade', 'Blade', GREY),
        color('hilt', 'Hilt', RED),
        color('gold', 'Trim', MUSTARD),
    ],
    look={'tilt': 60, 'turn': -36},
)
def letter_opener(p):
    l = p.long
    start = -l / 2 + 54
    blade = blob(
        [
            (start - 6, 8, 1),
            (start + (l - 54) * 0.55, 8.4),
            (l / 2 - 12, 5),
            (l / 2, 0),
            (l / 2 - 12, -5),
            (start + (l - 54) * 0.55, -8.4),
            (start - 6, -8, 1),
        ],
        10,
    )
    # The blade rises from a thin edge to a ridge.
    wedge = lambda x, y, d: np.clip(d * 0.42, 0, 2.6)
    grip = stroke([(start - 4, 0), (-l / 2 + 14, 0)], [13, 15, 12])
    knob = move(circle(12), -l / 2 + 12)
    if p.style == 'knight':
        guard = union(
            stroke(
                curve([(start + 5, -24), (start - 2, -10), (start - 3, 0), (start - 2, 10), (start + 5, 24)]),
                7.5,
            ),
            move(circle(5.4), start + 5, 24),
            move(circle(5.4), start + 5, -24),
        )
    else:
        leaf = spin(shape('leaf', 99, 34), -62)
        guard = soften(
            union(
                move(leaf, start + 1, 15),
                move([(a * (1, -1))[::-1] for a in leaf], start + 1, -15),
                move(circle(8), start - 3),
            ),
            0.3,
            0.8,
        )
    wraps = [
        inter(move(spin(rect(2.2, 40), 24), x), offset(grip, 0.01))
        for x in np.arange(-l / 2 + 24, start - 8, 6.5)
    ]
    letter = move(text(p.letter, 11, 'roboto-slab', fit=(14, 12)) or shape('star', 12), -l / 2 + 12)
    return cake(
        [
            (blade, 0, 0.9, 'Blade', {'lift': wedge}),
            (grip, 0, 6, 'Hilt', {'top': 2.4, 'foot': 0.8}),
            (union(*wraps), 5, 6.6, 'Trim', {}),
            (guard, 0, 6.6, 'Trim', {'top': 1.6, 'foot': 0.6}),
            (knob, 0, 6.6, 'Trim', {'top': 1.2, 'foot': 0.6}),
            (letter, 6.6, 7.4, 'Hilt'),
        ],
        {'Blade': p.blade, 'Hilt': p.hilt, 'Trim': p.gold},
    )


@part(
    id='pocket_card_case',
    name='Pocket card case',
    cat='desk',
    sub='Small helpers',
    blurb='Push with the thumb and your business cards fan out. Slim enough for a shirt pocket, with your name on it.',
    settings=[
        words('name', 'Name', 'Jordan Lee', 20),
        select(
            'card',
            'Cards',
            'us',
            {'us': 'US, 89 × 51 mm', 'europe': 'Europe, 85 × 55 mm', 'eu': 'Credit card size, 86 × 54 mm'},
        ),
        number('count', 'Cards', 15, 5, 40),
        color('case', 'Case', NIGHT),
        color('ink', 'Name and edge', MUSTARD),
    ],
    look={'tilt': 46, 'turn': -20},
)
def pocket_card_case(p):
    cw, ch = {'us': (89, 51), 'europe': (85, 55), 'eu': (85.6, 54)}[p.card]
    room = p.count * 0.4 + 0.8
    t = 1.6
    w, h, high = cw + 2 * t + 1, ch + 2 * t + 1, room + 2 * t
    outer = rect(w, h, 5)
    inside = union(move(rect(cw + 1, ch + 1), 0.01), move(rect(20, ch + 1), w / 2))
    # Small bumps at the opening keep the cards in.
    bumps = [move(circle(4), w / 2 - 6, s * (ch / 2 + 3.8)) for s in (-1, 1)]
    inside = diff(inside, *bumps)
    thumb = union(move(circle(13), w / 2 - 3), move(rect(30, 26), w / 2 + 12))
    window = stroke([(-w * 0.18, -h * 0.24), (w * 0.16, -h * 0.24)], 15)
    word = move(text(p.name, 10, 'pacifico', fit=(w * 0.62, 15), thick=0.15), -w * 0.08, h * 0.1)
    face = diff(outer, thumb, window)
    out = cake(
        [
            (outer, 0, t, 'Case', {'foot': 0.5}),
            (diff(outer, inside), t, t + room, 'Case'),
            (face, t + room, high, 'Case', {'top': 0.5}),
            (inter(thumb, outer), t + room, high + 1, None),
            (move(circle(10), w / 2), -1, t + 0.01, None),
            (word, high, high + 0.8, 'Trim'),
            (diff(offset(window, 2.2), window), high, high + 0.8, 'Trim'),
        ],
        {'Case': p.case, 'Trim': p.ink},
    )
    cards = []
    for i in range(4):
        z = t + 0.3 + i * room / 4.4
        one = cake(
            [
                (rect(cw, ch), z, z + 0.5, 'Card'),
                (
                    union(
                        move(rect(28, 3.4), 16, 8), move(rect(20, 1.8), 12, 0), move(rect(24, 1.8), 14, -5)
                    ),
                    z + 0.5,
                    z + 0.6,
                    'Print',
                ),
                (move(circle(5), 34, -14), z + 0.5, z + 0.6, 'Logo'),
            ],
            {'Card': '#fdfaf3', 'Print': GREY, 'Logo': RED},
        )
        cards += [b.turned('z', (i - 1.5) * 4, (-cw / 2, 0, 0)).moved(34 + i * 3) for b in one]
    # The case prints standing on its closed end. Lying down, its window would sag over the room for the
    # cards.
    return on_plate(turned(out, 'y', -90)), out + cards


@part(
    id='dongle_case',
    moves=2,
    name='Dongle case',
    cat='electronics',
    sub='Small helpers',
    blurb='USB sticks, memory cards and that one adapter: each in its own slot, in a case that snaps shut.',
    note='Free the hinge slowly the first time.',
    settings=[
        number('sticks', 'USB sticks', 4, 2, 7),
        number('cards', 'SD cards', 3, 0, 5),
        words('text', 'Lid text', 'TECH', 10),
        color('case', 'Case', TEAL),
        color('ink', 'Lid letters', CREAM),
    ],
    look={'tilt': 46, 'turn': 18},
)
def dongle_case(p):
    t, high, reach = 3.2, 16.0, 3.4
    w, pitch = 72.0, 24.0
    l = p.sticks * pitch + p.cards * 7.2 + 2 * t + 28
    outer = rect(w, l, 8)
    at = reach + w / 2
    room = offset(outer, -t)
    # USB sticks lie flat; memory cards stand on their long edge, 24 mm high.
    stick_y = [l / 2 - t - 2 - (i + 0.5) * pitch for i in range(p.sticks)]
    card_y = [l / 2 - t - 5 - p.sticks * pitch - i * 7.2 for i in range(p.cards)]
    bay = [move(rect(w - 2 * t - 3, 21.8, 1.5), 0, y) for y in stick_y]
    sd = [move(rect(33, 3.2, 0.5), 0, y) for y in card_y]
    word = spin(text(p.text, 19, 'luckiest-guy', fit=(l - 26, 22)), 90)
    rim, groove = shutting(outer, -w / 2, high)
    half_ = lambda x, layers: cake(
        [(move(r[0], x), *r[1:]) for r in [(outer, 0, high, 'Case', {'foot': 0.8}), *layers]],
        {'Case': p.case, 'Letters': p.ink},
    )
    tray = half_(
        at,
        [
            (room, high - 5, 99, None),
            (union(*bay, *sd), 3, 99, None),
            (move(rect(w - 2 * t - 8, 13, 4), 0, -l / 2 + t + 10), 3, 99, None),
            *groove,
        ],
    )
    lid = half_(
        -at,
        [
            (room, t, 99, None),
            *sunk(mirror(word), 'Letters'),
            *rim,
        ],
    )
    left, right = hinge(l - 22, high, p.case)
    things = []
    for y, tint in zip(stick_y, (RED, INK, MUSTARD, CREAM, LILAC, NIGHT, GREEN)):
        things += [
            block('Stick', tint, 42, 18, 8, 2, (at - 8, y, 3.2)),
            block('Plug', props.SILVER, 12, 12, 4.6, 0, (at + 19, y, 5)),
        ]
    for i, y in enumerate(card_y):
        things += [
            block(
                'Card',
                (NIGHT, RED, MUSTARD, INK, GREEN)[i],
                32,
                2.1,
                24,
                0.4,
                (at, y, 3.1),
            )
        ]
    things += [
        tube(
            'Adapter',
            INK,
            curve([(at - 18, -l / 2 + t + 10, 8), (at, -l / 2 + t + 13, 9), (at + 14, -l / 2 + t + 10, 8)]),
            2.6,
            12,
        ),
        block('Adapter', CREAM, 17, 10, 7, 2, (at + 14, -l / 2 + t + 10, 5)),
        block('Adapter', CREAM, 11, 9, 6, 2, (at - 18, -l / 2 + t + 10, 5)),
    ]
    open_ = turned(lid + left, 'y', 62, (0, 0, high))
    return tray + lid + left + right, tray + right + open_ + things


@part(
    id='router_wall_shelf',
    name='Router wall shelf',
    cat='electronics',
    sub='Under the desk',
    blurb='Gets the router off the floor and up where its signal reaches. Air flows through the waves, cables leave behind.',
    note='Print in PETG. Two screws into the wall.',
    settings=[
        number('wide', 'Width', 210, 130, 240, 5, 'mm'),
        number('deep', 'Depth', 130, 90, 190, 5, 'mm'),
        number('lip', 'Front edge', 10, 4, 30, 1, 'mm'),
        color('shelf', 'Shelf', WOOD),
    ],
    look={'tilt': 18, 'turn': 26, 'wall': True},
)
def router_wall_shelf(p):
    w, d = p.wide, p.deep
    plate = inter(
        union(move(rect(w, d, 14), 0, -d / 2), move(rect(w, 30), 0, -15)), move(rect(w, d), 0, -d / 2)
    )
    # Vents shaped like radio waves that spread from the middle.
    arcs = []
    for i in range(1, 6):
        r = 13 * i
        arcs += stroke(arc(r, 38, 142, 24) + (0, -d + 24), 5)
    vents = inter(union(arcs, move(circle(5), 0, -d + 24)), move(rect(w - 24, d - 34), 0, -d / 2 - 2))
    gate = move(rect(62, 22, 8), 0, -4)
    shelf = cake(
        [
            (plate, 0, 5, 'Shelf', {'foot': 0.6}),
            (diff(plate, offset(plate, -3.4), move(rect(w, 14), 0, -2)), 5, 5 + p.lip, 'Shelf', {'top': 1.2}),
            (vents, -1, 5.01, None),
            (gate, -1, 99, None),
        ],
        {'Shelf': p.shelf},
    )
    back = diff(
        inter(move(rect(w, 66, 8), 0, 24), move(rect(w, 99), 0, 49.5)),
        screw_holes((-w / 2 + 16, 44), (w / 2 - 16, 44)),
        move(rect(30, 44, 12), 0, 10),
    )
    shelf += stand(cake([(back, 0, 4, 'Shelf', {'top': 1})], {'Shelf': p.shelf}))
    shelf += [
        b
        for s in (-1, 1)
        for b in side('Shelf', p.shelf, polygon([(-0.5, 2), (-44, 2), (-0.5, 50)]), 4, s * (w / 2 - 2))
    ]
    router = cake(
        [(rect(w * 0.78, d * 0.66, 12), 0, 26, 'Router', {'top': 6, 'foot': 2})], {'Router': '#fbf8ef'}
    )
    router += [
        lathe('Light', '#5fd08a', [(0, 0), (2, 0), (2, 1), (0, 1)], 16)
        .turned('x', 90)
        .moved(-30 + i * 10, -d * 0.33 + 0.2, 12)
        for i in range(4)
    ]
    router += [
        b
        for s in (-1, 0, 1)
        for b in [rod('Antenna', INK, (s * w * 0.32, d * 0.28, 14), (s * w * 0.36, d * 0.3, 118), 4, 3)]
    ]
    cable = [
        tube(
            'Cable',
            INK,
            curve([(6, d * 0.3, 10), (6, d * 0.45, 6), (4, d * 0.5 - 4, -16), (10, d * 0.5 - 4, -70)]),
            2.6,
            12,
        )
    ]
    return shelf, shelf + moved(router + cable, 0, -d * 0.54, 5)


@part(
    id='vertical_laptop_dock',
    name='Vertical laptop dock',
    cat='electronics',
    sub='Under the desk',
    blurb='Closed laptop, open desk: the dock holds it upright on soft waves and leaves the ports free.',
    note="Glue the two feet below. A strip of felt in the slot spares the lid. Leave the laptop's vents clear.",
    settings=[
        number('laptop', 'Laptop thickness', 18, 10, 32, 0.5, 'mm'),
        number(
            'second', 'Second slot', 0, 0, 30, 0.5, 'mm', hint='For a tablet or another laptop; 0 for none.'
        ),
        number('long', 'Length', 170, 110, 235, 5, 'mm'),
        color('dock', 'Dock', TEAL),
        color('foot', 'Foot', MUSTARD),
    ],
    look={'tilt': 20, 'turn': 34},
    fits='Laptop, Dock',
)
def vertical_laptop_dock(p):
    slots = [p.laptop + 1.2] + ([p.second + 1.2] if p.second > 1 else [])
    h, rib = 62.0, 16.0
    # The dock as seen from its front end: a hill on each side of every slot.
    x, rooms, hills = 0.0, [], [(0, h)]
    for i, s in enumerate(slots):
        rooms.append((x + rib / 2 + s / 2, s))
        x += rib + s
        hills.append((x, h - 14 * (i + 1) if len(slots) > 1 else h))
    region = union(
        move(rect(x + rib + 52, 11, 5), x / 2, 5.5),
        *[union(stroke([(q, 6), (q, top - rib / 2)], [rib + 10, rib])) for q, top in hills],
    )
    region = soften(region, 0, 12)
    region = diff(region, *[move(rect(s, 200, 2), q, 107) for q, s in rooms])
    region = inter(region, move(rect(900, 900), 0, 450))
    body = cake([(region, 0, p.long, 'Dock', {'top': 1.6, 'foot': 0.8})], {'Dock': p.dock})
    up = moved(stand(body), -x / 2, p.long / 2)
    pad = block('Foot', p.foot, x + rib + 56, 14, 5, 4)
    pads = [pad.moved(0, s * (p.long / 2 - 18)) for s in (-1, 1)]
    laptops = []
    for (q, s), tint, size in zip(rooms, (props.SILVER, INK), ((250, 172), (190, 140))):
        one = cake(
            [
                (rect(*size, 9), 0, s - 1.2, 'Laptop', {'top': 1.6, 'foot': 1.6}),
                (shape('leaf', 99, 34), s - 1.2, s - 0.9, 'Logo'),
            ],
            {'Laptop': tint, 'Logo': '#fbf8ef'},
        )
        laptops += [
            b.turned('x', 90).turned('z', 90).moved(q - x / 2 - s / 2 + 0.6, 0, size[1] / 2 + 12.2)
            for b in one
        ]
    return body + [pad.moved(x / 2, y) for y in (-14, -34)], moved(up, 0, 0, 5) + pads + laptops
