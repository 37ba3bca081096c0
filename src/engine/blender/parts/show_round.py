"""Designs turned around the z axis, with patterns on their walls: jars, planters, lamps and towers."""

import numpy as np
from kit import props
from kit.cake import cake, leaning, sunk
from kit.colors import BROWN, CREAM, GREY, MOSS, RED, TEAL, WOOD
from kit.dice_tower import ramps
from kit.fits import lid_radius, screw_jar, screw_lid
from kit.garden import cap, door, grass, roof_line, round_wall, window
from kit.outline import circle, drop, peaked, polygon, rect, scatter, star, voronoi
from kit.outlines import shape
from kit.photo import litho_tube
from kit.photo import photo as picture
from kit.place import lit, moved, stand, stick, turned, wrapped
from kit.solid import ball, cup, lathe, ribs, rod
from kit.text import text
from kit.work import diff, inter, mirror, move, offset, scale, soften, union

from .registry import part
from .settings import check, color, font, number, photo, select
from .settings import text as words


@part(
    id='pet_treat_jar_with_name',
    name='Pet treat jar with name',
    cat='petgear',
    sub='Feeding and walking',
    blurb="A screw-top jar for treats with your pet's name and a paw on the lid.",
    note='Wash it by hand. For open treats put in a food-safe bag or liner.',
    settings=[
        words('name', 'Pet name', 'Buddy', 12, placeholder='e.g. Buddy'),
        font(default='luckiest-guy'),
        number('wide', 'Opening', 64, 40, 90, 1, 'mm'),
        number('high', 'Height', 95, 60, 150, 5, 'mm'),
        color('jar', 'Jar', TEAL),
        color('lid', 'Lid', CREAM),
        color('ink', 'Name and paw', RED),
    ],
    look={'tilt': 26, 'turn': 6},
)
def pet_treat_jar_with_name(p):
    inside = p.wide / 2
    out = lid_radius(inside)
    jar = screw_jar('Jar', p.jar, inside, p.high)
    room = p.high - 13
    sign = text(p.name, 22, p.font, fit=(out * 1.55, room * 0.5))
    back = offset(sign, 2.6) if sign else []
    label = cake(
        [(back, 0, 1.4, 'Lid', {'top': 0.5}), (sign, 1.4, 2.6, 'Name')], {'Lid': p.lid, 'Name': p.ink}
    )
    label = stick(label, out, room * 0.52)
    paw = shape('paw', out * 1.15)
    top = cake(
        [(circle(out - 1.2), 0, 1.4, 'Lid'), *sunk(mirror(paw), 'Name')], {'Lid': p.lid, 'Name': p.ink}
    )
    lid = top + [screw_lid('Lid', p.lid, inside).moved(0, 0, 0.8)]
    closed = moved(turned(lid, 'y', 180), 0, 0, p.high + 3.4)
    return [jar, *label, *moved(lid, 2 * out + 8)], [jar, *label, *closed]


@part(
    id='japandi_ribbed_planter',
    name='Ribbed planter',
    cat='home',
    sub='Planters',
    blurb='A calm ribbed pot with a saucer that catches the water. Sized by the nursery pot that goes inside.',
    note='PETG stands sun and water best.',
    settings=[
        number('pot', 'Inner pot width', 100, 50, 180, 5, 'mm'),
        number('high', 'Height', 95, 50, 170, 5, 'mm'),
        number('ribs', 'Ribs', 36, 12, 60, 2),
        select('twist', 'Ribs run', 'straight', {'straight': 'Straight up', 'twist': 'In a twist'}),
        check('drain', 'Drain holes', True),
        color('color', 'Planter', CREAM),
        color('saucer', 'Saucer', WOOD),
    ],
    look={'tilt': 22},
)
def japandi_ribbed_planter(p):
    r = p.pot / 2 + 4
    line = [(r * 0.8, 0), (r * 0.93, p.high * 0.3), (r, p.high * 0.72), (r, p.high)]
    flute = min(2.2, r * 2.4 / p.ribs)
    twist = 50 / p.high if p.twist == 'twist' else 0
    pot = [
        lathe(
            'Planter',
            p.color,
            cup(line, 3.4, 3),
            144,
            ribs(p.ribs, flute, twist, True),
        )
    ]
    if p.drain:
        floor = cake(
            [
                (circle(r * 0.8 - 3), 0, 3, 'Planter'),
                *[(move(circle(3), *(q * r * 0.42)), 0, 9, None) for q in star(5, 1, 1)[0][::2]],
            ],
            {'Planter': p.color},
        )
        pot = [
            lathe(
                'Planter',
                p.color,
                [q for q in cup(line, 3.4, 3) if q[0] > 0.1][:-1]
                + [(r * 0.8 - 3.8, 3, 0), (r * 0.8 - 3.8, 0, 0)],
                144,
                ribs(p.ribs, flute, twist, True),
            )
        ]
        pot += floor
    dish = lathe('Saucer', p.saucer, cup([(r * 0.95, 0), (r * 1.08, 7), (r * 1.12, 14)], 2.6, 2.4), 96)
    plant = props.soil(r - 6, p.high - 10) + moved(props.leaves(p.pot * 1.05), 0, 0, p.high - 10)
    return pot + [dish.moved(2.2 * r + 10)], moved(pot + plant, 0, 0, 2.4) + [dish]


@part(
    id='litho_cylinder_lamp',
    name='Photo cylinder lamp',
    cat='litho',
    sub='Lamps',
    blurb='Your photo appears when the light goes on. A shade with the picture inside its wall and a base for an LED light.',
    note='LED only, never a candle. Print the shade in white, 100 % infill, 0.12 mm layers.',
    settings=[
        photo(),
        number('diameter', 'Diameter', 80, 60, 120, 1, 'mm'),
        number('height', 'Height', 120, 80, 180, 1, 'mm'),
        select(
            'print',
            'Print',
            'both',
            {'both': 'Shade and base together', 'shade': 'Only the shade', 'base': 'Only the base'},
        ),
        color('shade', 'Shade color', '#f4f1ea'),
        color('base', 'Base color', '#2d2a32'),
    ],
    look={'dark': True, 'tilt': 10, 'turn': 0},
)
def litho_cylinder_lamp(p):
    r = p.diameter / 2 - 3
    see = picture(p.photo, np.pi * r / p.height)
    shade = litho_tube('Shade', p.shade, see, r, p.height, repeat=2)
    base = lathe(
        'Base',
        p.base,
        [
            (0, 0),
            (r + 7, 0),
            (r + 8, 1),
            (r + 8, 9),
            (r + 5, 14),
            (r - 0.4, 14),
            (r - 0.4, 18),
            (r - 3, 18),
            (r - 3, 4),
            (0, 4),
        ],
        120,
    )
    out = ([shade] if p.print != 'base' else []) + (
        [base.moved(2 * r + 22 if p.print == 'both' else 0)] if p.print != 'shade' else []
    )
    return out, [shade.moved(0, 0, 14), base] if p.print == 'both' else out


@part(
    id='voronoi_lamp',
    name='Voronoi lamp',
    cat='litho',
    sub='Lamp shades',
    blurb='An organic net that throws soft shadows on the wall. Stands over an LED tealight or a small lamp.',
    note='LED only, never a candle.',
    settings=[
        number('wide', 'Width', 110, 70, 170, 5, 'mm'),
        number('high', 'Height', 130, 80, 200, 5, 'mm'),
        number('cells', 'Cell size', 20, 13, 32, 1, 'mm'),
        color('shade', 'Shade', CREAM),
    ],
    look={'dark': True, 'tilt': 14},
)
def voronoi_lamp(p):
    r = p.wide / 2
    mean = r * 0.86
    long = 2 * np.pi * mean
    # Use tall cells. The tops of the cells are cut to a point, which removes less of a tall one.
    tall = 1.5
    points = scatter(rect(long, p.high / tall), p.cells * 0.9, seed=4)
    cells = voronoi(points, rect(long, (p.high - 12) / tall), 2.6, 0, wrap=long)
    holes = soften(peaked(scale(cells, 1, tall)), 1.6, 0)
    round_ = lambda a, z: r * (0.66 + 0.34 * np.sin(np.pi * (0.12 + 0.8 * np.clip(z / p.high, 0, 1))))
    net = wrapped(
        [(rect(long, p.high), 0, 2.4, 'Shade'), (holes, -1, 4, None)],
        {'Shade': p.shade},
        (mean, round_),
        p.high / 2,
    )
    bulb = lit([ball('Light', '#ffd9a0', (0, 0, p.high * 0.4), (r * 0.34, r * 0.34, p.high * 0.26))], 9)
    return net, lit(net, 0.3) + bulb


@part(
    id='twisted_square_vase',
    name='Twisted square vase',
    cat='home',
    sub='Vases',
    blurb='Four soft corners that turn on their way up. For dried flowers, or fresh ones in a glass tube.',
    settings=[
        number('wide', 'Width', 78, 50, 130, 2, 'mm'),
        number('high', 'Height', 170, 90, 240, 5, 'mm'),
        number('turn', 'Twist', 90, 0, 270, 5, 'deg'),
        color('color', 'Vase', TEAL),
    ],
    look={'tilt': 14},
)
def twisted_square_vase(p):
    r = p.wide / 2

    def square(a, radius, z):
        a = a + np.radians(p.turn) * z / p.high
        return radius * (np.abs(np.cos(a)) ** 5 + np.abs(np.sin(a)) ** 5) ** (-1 / 5) * 0.9

    line = [(r * 0.72, 0), (r, p.high * 0.36), (r * 0.62, p.high * 0.84), (r * 0.74, p.high)]
    vase = [lathe('Vase', p.color, cup(line, 2.4, 3, smooth_inside=False), 128, square, 2.5)]
    return vase, vase + moved(
        props.blooms(p.high * 0.78, count=7, spread=0.42, size=r * 0.52), 0, 0, p.high * 0.8
    )


@part(
    id='toadstool_house',
    name='Toadstool house',
    cat='cottage',
    sub='Little houses',
    blurb='A mushroom cottage for the fairy garden. The roof lifts off and an LED tealight makes the windows glow.',
    note='LED tealight only, never a candle.',
    settings=[
        number('wide', 'Roof width', 110, 90, 160, 5, 'mm'),
        select('dots', 'Dots on the roof', 'many', {'many': 'Many', 'few': 'Few'}),
        check('chimney', 'Chimney', True),
        color('roof', 'Roof', RED),
        color('wall', 'Walls and dots', CREAM),
        color('door', 'Door', TEAL),
        color('garden', 'Garden', MOSS),
    ],
    look={'tilt': 16, 'turn': 8},
)
def toadstool_house(p):
    wall_r = lambda z: 27.5 + 5 * ((np.clip(z, 0, 52) - 26) / 26) ** 2
    panes = [(a, 24, 6) for a in (-40, -140)]
    front = lambda h: wall_r(h - 3)
    house = grass(soften(union(circle(46), move(circle(17), 0, -34)), 0, 9), p.garden)
    house += round_wall(p.wall, lambda z: wall_r(z) - 3, 52, panes)
    house += stick(cake(*door(13, 22, p.door)), front, 4, -90)
    house += [b for a, z, r in panes for b in stick(window(r), front, 3 + z, a)]
    house += cake(
        [
            (move(circle(r, squash=0.7), x, y), 3.4, 5, 'Stone', {'top': 0.6})
            for x, y, r in ((0, -35, 5), (3, -42, 4), (-1, -47.6, 3.2))
        ],
        {'Stone': GREY},
    )
    house += [
        ball('Garden', p.garden, (x, y, s), s)
        for x, y, s in ((-33, -14, 6), (-38, -7, 5), (34, -12, 6.5), (38, -4, 4.6))
    ]
    house += [
        ball('Cap', p.roof, (x, y, h), 1.5, 12)
        for x, y, h in ((-35, -19, 8), (-31, -18.4, 5.4), (33, -18, 7), (37, -14.4, 9))
    ]
    # The roof rests on the wall of the house. It prints standing on its rim.
    R, high = 55, 44.5
    roof = cap(R, high, p.roof, p.wall, room=wall_r(52) + 0.6, few=p.dots == 'few')
    if p.chimney:
        x, up = R * 0.5, np.interp(-R * 0.5, -roof_line(R, high)[:, 0], roof_line(R, high)[:, 1])
        roof += [
            rod('Stone', GREY, (x, 4, up - 8), (x, 4, up + 14), 5, 5),
            lathe('Stone', GREY, [(0, 0), (6.6, 0), (6.6, 3.4), (0, 3.4)], 32).moved(x, 4, up + 13),
        ]
    grown = lambda bodies: [b.scaled(p.wide / 110) for b in bodies]
    return grown(house + moved(roof, R + 54)), grown(house + moved(roof, 0, 0, 47))


@part(
    id='castle_dice_tower',
    name='Castle dice tower',
    cat='gaming',
    sub='Dice towers and trays',
    blurb='Drop the dice between the battlements: hidden ramps tumble them out of the gate into the walled yard.',
    settings=[
        number('high', 'Tower height', 150, 120, 210, 5, 'mm'),
        number('wide', 'Tower width', 68, 60, 90, 2, 'mm'),
        check('flag', 'Flag', True),
        color('stone', 'Stone', GREY),
        color('wood', 'Gate and roof', BROWN),
        color('banner', 'Banner', RED),
    ],
    look={'tilt': 24, 'turn': 28},
)
def castle_dice_tower(p):
    w, h, t = p.wide, p.high, 3.2
    rng = np.random.default_rng(3)

    def bricks(wide, high, free=()):
        """Returns a few bricks that stand out, as on an old wall."""
        out = []
        for row in range(int(high / 8)):
            for x in np.arange(-wide / 2 + 8, wide / 2 - 6, 14) + (row % 2) * 7:
                if rng.random() < 0.34 and x < wide / 2 - 7:
                    out += move(rect(11, 5.6, 1), x, row * 8 + 6)
        return diff(out, *free) if free and out else out

    # The gate is almost as wide as the room behind it. Next to a narrow gate, dice would get stuck.
    gate_w = w - 17
    gate_top = 18 + t + 0.7 * gate_w
    gate = union(move(rect(gate_w, 18), 0, 9 + t), move(drop(gate_w / 2), 0, 18 + t))
    slit = union(rect(4, 16), move(circle(2), 0, 8), move(circle(2), 0, -8))
    banner = polygon([(-8, 13), (8, 13), (8, -10), (0, -16), (-8, -10)])

    def wall(holes, extra, less=0.0):
        # Make some walls slightly smaller. Walls that share a plane at the corners would flicker in pictures.
        face = move(rect(w - less, h - less), 0, (h - less) / 2)
        return cake(
            [
                (face, 0, t, 'Stone'),
                (bricks(w, h, [offset(c, 2) for c in holes]), t, t + 0.6, 'Stone', {'top': 0.4}),
                *[(c, -1, 9, None) for c in holes],
                *extra,
            ],
            {'Stone': p.stone, 'Banner': p.banner, 'Wood': p.wood},
        )

    mid = max(h * 0.62, gate_top + 21)
    front = wall(
        [gate],
        [
            (diff(offset(gate, 3), gate, move(rect(200, 20), 0, -10)), 0, t + 1.8, 'Wood', {'top': 0.6}),
            (move(banner, 0, mid), t, t + 1.2, 'Banner', {'top': 0.4}),
            (move(shape('crown', 11), 0, mid + 1), t + 1.2, t + 1.8, 'Stone'),
        ],
    )
    side = wall([move(slit, 0, h * 0.45), move(slit, 0, h * 0.75)], [], 0.6)
    back = wall([], [])
    half = w / 2
    standing = lambda panel, angle: turned(stand(panel, 0, -half + t), 'z', angle)
    tower = standing(front, 0) + standing(side, 90) + standing(side, -90) + standing(back, 180)
    inner = ramps(w - 2, h - 24, gate_top + 2)
    for shape_ in inner:
        one = cake([(shape_, 0, w - 2, 'Stone')], {'Stone': p.stone})
        tower += [c.turned('x', 90).turned('z', 90).moved(-half + 1, 0, 0) for c in one]
    ring = diff(rect(w + 9, w + 9, 1.5), rect(w - 2 * t, w - 2 * t))
    merlons = [
        inter(ring, move(rect(9, 9), x, y))
        for x in np.linspace(-half, half, 4)
        for y in np.linspace(-half, half, 4)
        if max(abs(x), abs(y)) > half - 1
    ]
    crown = cake(
        leaning(
            lambda by: diff(rect(w + 2 * by, w + 2 * by, 1), rect(w - 2 * t, w - 2 * t)),
            h - 6,
            h,
            'Stone',
            4.5,
        )
        + [(ring, h, h + 5, 'Stone'), (union(*merlons), h + 5, h + 13, 'Stone', {'top': 0.8})],
        {'Stone': p.stone},
    )
    yard_w, deep = w + 34, 84
    yard = move(rect(yard_w, deep, 5), 0, -half - deep / 2 + 6)
    rim = diff(yard, offset(yard, -4))
    x0, y0 = -yard_w / 2, -half - deep + 6
    teeth = [move(rect(8, 8), x, y0 + 2) for x in np.linspace(x0 + 4, -x0 - 4, 7)] + [
        move(rect(8, 8), s * (yard_w / 2 - 2), y)
        for s in (-1, 1)
        for y in np.linspace(y0 + 4, -half + 2, 6)[1:]
    ]
    inside = rect(w - 2 * t, w - 2 * t)
    court = cake(
        [
            (yard, 0, t, 'Stone', {'foot': 0.4}),
            (offset(yard, -4), t - 1, t, 'Wood'),
            (diff(rim, rect(w - 1, w - 1)), t, 15, 'Stone'),
            (diff(inter(rim, union(*teeth)), rect(w + 10, w + 10)), 15, 21, 'Stone', {'top': 0.8}),
            (inside, 0, t, 'Stone'),
        ],
        {'Stone': p.stone, 'Wood': p.wood},
    )
    bodies = tower + crown + court
    if p.flag:
        x = half + 1
        bodies += [rod('Wood', p.wood, (x, x, h + 8), (x, x, h + 42), 1.6)]
        cloth = cake([(polygon([(0, 0), (-16, -1), (0, -18)]), 0, 1.6, 'Banner')], {'Banner': p.banner})
        bodies += moved(stand(cloth), x, x + 0.8, h + 41)
    dice = props.die((-16, -half - 42, t), p.banner, 14, 25) + props.die(
        (16, -half - 52, t), '#f7f3ea', 14, 50
    )
    return bodies, bodies + dice
