"""Mushrooms, fairy doors and small things for the garden."""

import numpy as np
from kit import field as f
from kit import gear, props
from kit.cake import cake, dome
from kit.colors import BLUSH, BROWN, CREAM, GREEN, GREY, INK, LILAC, MOSS, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.garden import (
    arch,
    blossom,
    cap,
    door,
    dots,
    gable,
    grass,
    roof_line,
    round_wall,
    toadstool,
    vine,
    window,
)
from kit.outline import circle, curve, polygon, rect, stroke
from kit.outlines import shape
from kit.place import moved, on_plate, row, scaled, stand, stick, turned
from kit.solid import ball, cup, lathe, loft, rod, tube
from kit.text import text
from kit.work import both, diff, inter, move, offset, soften, spin, union

from .registry import part
from .settings import check, color, font, number, select
from .settings import text as words

LED = 'LED tealight only, never a candle.'


@part(
    id='mushroom_planter',
    name='Mushroom planter',
    cat='cottage',
    sub='Mushrooms',
    blurb='A toadstool with a succulent growing out of its cap. For a small plant or a nursery pot.',
    note='Water sparingly or leave the plant in its own pot.',
    settings=[
        number('pot', 'Plant pot width', 60, 40, 100, 5, 'mm'),
        check('drain', 'Drain hole', False),
        color('cap', 'Cap', RED),
        color('stem', 'Stem and dots', CREAM),
    ],
    look={'tilt': 22, 'turn': 14},
)
def mushroom_planter(p):
    r = p.pot / 2 + 1.5
    R, foot = r * 1.75, r + 2.6
    z = R - foot
    low = 16
    hole = 4 if p.drain else 0
    # The cap leans outwards at 45 degrees, so it needs no supports.
    line = curve(
        [
            (R - 1, low + z * 0.8),
            (R, low + z * 0.8 + 4),
            (R * 0.94, low + z * 0.8 + r * 0.5),
            (r + 4, low + z * 0.8 + r * 0.85),
            (r + 1.4, low + z * 0.8 + r * 0.88),
        ],
        8,
    )
    top = line[-1, 1]
    cap_ = lathe('Cap', p.cap, [(foot, low + 2), *line.tolist(), (r, top - 1), (r, low + 2)], 96)
    base = lathe(
        'Stem',
        p.stem,
        [
            (hole, 0),
            (foot * 1.08, 0),
            (foot * 1.12, 2),
            *curve([(foot * 1.02, low * 0.6), (foot, low), (foot, low + 3)], 5).tolist(),
            (r, low + 3),
            (r, 3),
            (hole, 3),
        ],
        96,
    )
    spots = [(0.8, 30 + 60 * i, r * 0.2) for i in range(6)] + [(0.965, 60 * i, r * 0.17) for i in range(6)]
    bodies = [base, cap_, *dots(line, 'Dots', p.stem, spots)]
    return bodies, bodies + props.soil(r - 0.5, top - 6) + moved(props.succulent(r * 1.05), 0, 0, top - 5)


@part(
    id='mushroom_trinket_box',
    name='Mushroom trinket box',
    cat='cottage',
    sub='Mushrooms',
    blurb='Rings and earrings sleep under the cap. Lift it by its brim.',
    settings=[
        number('wide', 'Cap width', 100, 70, 150, 5, 'mm'),
        number('high', 'Box height', 34, 24, 60, 1, 'mm'),
        color('cap', 'Cap', TEAL),
        color('stem', 'Box and dots', CREAM),
    ],
    look={'tilt': 20, 'turn': 16},
)
def mushroom_trinket_box(p):
    R = p.wide / 2
    r = R * 0.7
    line = [(r * 0.86, 0), (r * 1.02, p.high * 0.2), (r * 0.95, p.high - 4), (r * 0.95, p.high)]
    box_ = lathe('Box', p.stem, cup(line, 2.4, 2.4), 96)
    lip = lathe(
        'Box',
        p.stem,
        [
            (r * 0.95 - 2.4, p.high - 3),
            (r * 0.95 - 0.2, p.high - 3),
            (r * 0.95 - 0.2, p.high + 3),
            (r * 0.95 - 2.4, p.high + 3),
        ],
        96,
    )
    hat = cap(R, R * 0.68, p.cap, p.stem, room=r * 0.95 + 0.15)
    return [box_, lip] + moved(hat, R + r + 8), [box_, lip] + moved(hat, 0, 0, p.high)


@part(
    id='mushroom_tealight',
    name='Mushroom tealight',
    cat='cottage',
    sub='Mushrooms',
    blurb='Two toadstools that keep a tealight company. The caps are pushed onto their stems.',
    note=LED,
    settings=[
        number('high', 'Height', 90, 65, 130, 5, 'mm'),
        color('cap', 'Large cap', RED),
        color('other', 'Small cap', MUSTARD),
        color('stem', 'Stems', CREAM),
        color('base', 'Base', WOOD),
    ],
    look={'tilt': 24, 'turn': 12},
)
def mushroom_tealight(p):
    k = p.high / 90
    base = cake(
        [
            (
                soften(union(circle(44, squash=0.8), move(circle(26), 24, -10)), 0, 10),
                0,
                5,
                'Base',
                {'top': 1.6, 'foot': 0.4},
            ),
            (move(circle(19.8), 20, -12), 2, 9, None),
        ],
        {'Base': p.base},
    )
    ring_ = cake(
        [(diff(move(circle(22.2), 20, -12), move(circle(19.8), 20, -12)), 4, 9, 'Base', {'top': 0.8})],
        {'Base': p.base},
    )
    spots = [
        (-21, 4, 27 * k, p.high - 5, p.cap, 'Large cap'),
        (9, 19, 18 * k, p.high * 0.68, p.other, 'Small cap'),
    ]
    bodies, show, x = base + ring_, base + ring_ + props.tealight(20, -12, 2), 60.0
    for sx, sy, r, h, tint, name in spots:
        one = toadstool(r, h, tint, p.stem, name=name)
        hat, leg = one[:-1], one[-1]
        bodies += moved([leg], sx, sy, 4.6) + moved(on_plate(hat), x + r, 0)
        show += moved(one, sx, sy, 4.6)
        x += 2 * r + 6
    return bodies, show


def mushrooms_flat(groups, high=6.0):
    """Toadstools as thick flat pictures. `groups`: (x, y of the foot, height, name of the color)."""
    layers = []
    for x, y, h, name in groups:
        w = h * 0.34
        trunk = move(stroke([(0, 0), (0, h * 0.75)], [w * 0.9, w * 0.62], 'flat'), x, y)
        hat = move(inter(circle(h * 0.42, squash=0.95), move(rect(200, 200), 0, 100)), x, y + h * 0.6)
        hat = soften(hat, h * 0.05, 0)
        spots = [
            (0, 0.23, 0.075),
            (-0.22, 0.12, 0.055),
            (0.22, 0.12, 0.055),
            (-0.1, 0.06, 0.035),
            (0.12, 0.32, 0.035),
        ]
        layers += [
            (trunk, 0, high, 'Stems', {'lift': dome(h * 0.05)}),
            (hat, 0, high + h * 0.05, name, {'lift': dome(h * 0.08)}),
        ]
        layers += [
            (
                move(circle(h * s), x + h * u, y + h * (0.6 + v)),
                high,
                high + h * 0.05 + h * 0.02 + 0.8,
                'Stems',
            )
            for u, v, s in spots
        ]
    return layers


@part(
    id='mushroom_bookends',
    name='Mushroom bookends',
    cat='cottage',
    sub='Mushrooms',
    blurb='A family of toadstools on both sides of your books. The books themselves hold them up.',
    note='Glue the stems onto the plates. For heavy books put a strip of rubber below.',
    settings=[
        number('high', 'Height', 130, 90, 180, 5, 'mm'),
        color('cap', 'Large caps', RED),
        color('other', 'Small caps', MUSTARD),
        color('stem', 'Stems', CREAM),
        color('plate', 'Plates', GREEN),
    ],
    look={'tilt': 16, 'turn': 20},
)
def mushroom_bookends(p):
    h = p.high
    wide, foot = h * 0.72, 84
    # The upright of the bookend stands against the books, and its foot goes under them. The toadstools are on
    # the outside.
    hills = [
        move(circle(h * r), x * h, y * h)
        for x, y, r in ((-0.2, 0.34, 0.16), (0.06, 0.44, 0.2), (0.24, 0.28, 0.12))
    ]
    hills = inter(
        soften(union(move(rect(wide, h * 0.4), 0, h * 0.2), *hills), 0, 8), move(rect(wide, h * 2), 0, h)
    )
    upright = turned(
        turned(cake([(hills, 0, 4, 'Plates', {'top': 0.8})], {'Plates': p.plate}), 'x', 90), 'z', -90
    )
    ground = cake(
        [(rect(foot * 2 - 30, wide, 6), 0, 4, 'Plates', {'top': 1, 'foot': 0.4})], {'Plates': p.plate}
    )
    tufts = [
        ball('Plates', p.plate, (x, y, max(q, 4)), q, 16)
        for x, y, q in ((-8, -wide * 0.4, 5), (-12, wide * 0.38, 7), (-52, wide * 0.34, 4))
    ]
    plate = ground + upright + tufts
    group = [
        (-32, 4, h * 0.25, h * 0.88, p.cap, 'Large caps'),
        (-50, -wide * 0.29, h * 0.155, h * 0.5, p.other, 'Small caps'),
    ]
    show, loose = list(plate), []
    for x, y, q, tall, tint, name in group:
        one = toadstool(q, tall, tint, p.stem, name=name, share=0.27)
        show += moved(one, x, y, 3.6)
        loose.append(toadstool(q, tall, tint, p.stem, 1, name, 0.27))
    books = []
    for i, (w, q, tint) in enumerate(
        ((16, 1.02, NIGHT), (24, 0.85, CREAM), (14, 1.1, TEAL), (21, 0.9, BLUSH), (17, 1.04, MOSS))
    ):
        books.append(
            cake(
                [
                    (rect(w, wide, 1.5), 0, h * q, 'Book'),
                    (rect(w + 0.4, wide + 0.4, 1.5), h * q * 0.8, h * q * 0.84, 'Band'),
                ],
                {'Book': tint, 'Band': MUSTARD},
            )
        )
    books = moved(row(books, 0.6), 0, 0, 4)
    far = 48.5
    twin = [b.mirrored() for b in show]
    flat = moved(plate, 0, wide / 2 + 5) + moved(plate, 0, -wide / 2 - 5)
    # One set of toadstools for each bookend
    bits = turned(row([turned(q, 'z', -90) for q in loose * 2], 5), 'z', 90)
    return flat + moved(bits, foot - 9 + h * 0.36), moved(show, -far) + moved(twin, far) + books


@part(
    id='mushroom_wall_shelf',
    name='Mushroom wall shelf',
    cat='cottage',
    sub='Mushrooms',
    blurb='A small shelf with toadstools growing over it: for a plant, a candle light or treasures.',
    note='Screw the back to the wall first, then glue the tongues of the shelf into it and both braces below. Holds about 1 kg.',
    settings=[
        number('wide', 'Width', 160, 110, 220, 5, 'mm'),
        number('deep', 'Shelf depth', 60, 40, 90, 5, 'mm'),
        color('wall', 'Back', BLUSH),
        color('shelf', 'Shelf', WOOD),
        color('one', 'Red caps', RED),
        color('two', 'Yellow cap', MUSTARD),
    ],
    look={'tilt': 16, 'turn': 22},
)
def mushroom_wall_shelf(p):
    w, d = p.wide, p.deep
    back = arch(w * 0.72, w * 0.9)
    low = 20
    group = [
        (0, low + 4, min(w * 0.66, w * 0.82 - low - 11), 'Yellow cap'),
        (-w * 0.2, low + 4, w * 0.44, 'Red caps'),
        (w * 0.21, low + 4, w * 0.36, 'Red caps'),
    ]
    # Two tongues of the shelf go through the back panel.
    slots = both(move(rect(20.6, 6.5), w * 0.2, low))
    holes = move(circle(2.3), 0, w * 0.82)
    panel = cake(
        [
            (back, 0, 5, 'Back', {'top': 1.2}),
            *[(r, max(z, 4), t + 4, *rest) for r, z, t, *rest in mushrooms_flat(group, 3)],
            (slots, -1, 99, None),
            (union(both(move(circle(2.3), w * 0.12, 10)), holes), -1, 99, None),
        ],
        {'Back': p.wall, 'Red caps': p.one, 'Yellow cap': p.two, 'Stems': CREAM},
    )
    plank = cake(
        [
            (
                union(move(rect(w, d, 5), 0, d / 2), both(move(rect(20, 5), w * 0.2, -2.5))),
                0,
                6,
                'Shelf',
                {'top': 1, 'foot': 0.4},
            )
        ],
        {'Shelf': p.shelf},
    )
    brace = cake(
        [(soften(polygon([(0, 0), (d * 0.75, 0), (0, -low + 2)]), 2, 0), 0, 6, 'Shelf', {'top': 0.8})],
        {'Shelf': p.shelf},
    )
    up = stand(panel, 0, 0, 0) + moved(turned(plank, 'z', 180), 0, -5, low - 3)
    for s in (-1, 1):
        up += moved(turned(turned(brace, 'x', 90), 'z', -90), s * w * 0.3 - 3, -5, low - 3)
    pot = [
        lathe('Pot', CREAM, cup([(9, 0), (13, 20)], 1.6, 2), 40).moved(w * 0.34, -d * 0.6, low + 3)
    ] + moved(props.succulent(14), w * 0.34, -d * 0.6, low + 21)
    return panel + moved(plank, 0, -d - 8) + moved(brace, w / 2 + 8, 0) + moved(
        brace, w / 2 + 8, 30
    ), up + pot


def sill(wide, deep, tint, name='Step', y=-6.0):
    """Returns the layers and colors of a doorstep, to build together with a flat door. The doorstep makes the
    door stand."""
    return [(move(rect(wide, 6, 1.5), 0, y + 3), 0, deep, name, {'top': 1})], {name: tint}


@part(
    id='fairy_door_frame',
    name='Fairy door',
    cat='cottage',
    sub='Fairy and garden',
    blurb='A door in a stone arch, overgrown with ivy. Stands against a tree, a wall or a baseboard.',
    note='Outdoors print it in PETG or ASA.',
    settings=[
        number('high', 'Height', 130, 80, 200, 5, 'mm'),
        check('ivy', 'Ivy', True),
        color('door', 'Door', GREEN),
        color('stone', 'Stones', GREY),
        color('step', 'Doorstep', WOOD),
    ],
    look={'tilt': 14, 'turn': 20},
)
def fairy_door_frame(p):
    k = p.high / 130
    w, h = 62, 108
    layers, colors = door(w, h, p.door, BROWN, 5, 0.07, 4)
    leaf = arch(w, h)
    back = inter(offset(leaf, 17), move(rect(300, 300), 0, 150))
    rng = np.random.default_rng(2)
    straight = [(s * (w / 2 + 11), 7 + 14.6 * i) for s in (-1, 1) for i in range(5)]
    round_ = [
        ((w / 2 + 11) * np.cos(a), h - w / 2 + (w / 2 + 11) * np.sin(a))
        for a in np.linspace(0.02, np.pi - 0.02, 10)
    ]
    stones = []
    for x, y in straight + round_:
        a = np.degrees(np.arctan2(y - (h - w / 2), x)) if y > h - w / 2 else 0
        stone = soften(rect(13.5 + rng.uniform(0, 3), 13 + rng.uniform(-1, 0.6), 4), 0)
        stones.append(
            ([*move(spin(stone, a), x, y)], 0, 7.5 + rng.uniform(0, 2), 'Stones', {'lift': dome(2.4)})
        )
    low, tint = sill(w + 56, 26, p.step)
    back = [(back, 0, 4, 'Stones')]
    arcs = cake([*back, *stones, *layers, *low], {**colors, 'Stones': p.stone, **tint})
    if p.ivy:
        for s in (-1, 1):
            path = curve([(s * 52, 0, 12), (s * 46, 30, 11), (s * 50, 62, 11), (s * 44, 84, 11)], 8)
            arcs += [
                b.named('Ivy')
                for b in vine(
                    np.column_stack([path[:, 0], path[:, 1], path[:, 2] * 0 + 9.6]), MOSS, 5, 8, 1.4
                )
            ]
    flat = [b.scaled(k) for b in arcs]
    return flat, stand(flat)


@part(
    id='fairy_door_name',
    name='Fairy door with name',
    cat='cottage',
    sub='Fairy and garden',
    blurb="So the fairies know who lives here: a little door with your child's name on the sign.",
    settings=[
        words('name', 'Name', 'Rosie', 12),
        font(default='pacifico'),
        number('high', 'Height', 130, 80, 200, 5, 'mm'),
        color('door', 'Door', LILAC),
        color('frame', 'Frame', CREAM),
        color('ink', 'Name', NIGHT),
    ],
    look={'tilt': 14, 'turn': 16},
)
def fairy_door_name(p):
    k = p.high / 130
    w, h = 74, 116
    leaf = arch(w, h)
    frame = inter(diff(offset(leaf, 9), leaf), move(rect(300, 300), 0, 150))
    gaps = inter(union(*[move(rect(1.4, 300), x, 0) for x in (-24, -8, 8, 24)]), offset(leaf, -1))
    name = text(p.name, 17, p.font, fit=(w - 14, 21), thick=0.3)
    board = move(rect(w - 2, 29, 6), 0, 64)
    low, tint = sill(w + 46, 28, WOOD)
    group = [
        (-w / 2 - 10, 0, 34, 'Red caps'),
        (w / 2 + 8, 0, 28, 'Yellow caps'),
        (w / 2 + 19, 0, 19, 'Yellow caps'),
    ]
    layers = [
        (offset(leaf, 0.5), 0, 5, 'Door'),
        (gaps, 4, 9, None),
        (frame, 0, 8, 'Frame', {'top': 2}),
        (move(circle(8), 0, 93), 5, 7, 'Knob', {'lift': dome(1)}),
        (move(circle(3.6), 26, 38), 5, 8.6, 'Knob', {'lift': dome(2)}),
        (board, 5, 7.6, 'Frame', {'top': 0.8}),
        (move(name, 0, 64), 7.6, 9, 'Name', {'top': 0.3}),
        *[(r, z, t + 6, *rest) for r, z, t, *rest in mushrooms_flat(group, 6)],
        *low,
    ]
    flat = cake(
        layers,
        {
            'Door': p.door,
            'Frame': p.frame,
            'Knob': MUSTARD,
            'Name': p.ink,
            'Red caps': RED,
            'Yellow caps': MUSTARD,
            'Stems': CREAM,
            **tint,
        },
    )
    flat = [b.scaled(k) for b in flat]
    return flat, stand(flat)


@part(
    id='tooth_fairy_door',
    name='Tooth fairy door',
    cat='cottage',
    sub='Fairy and garden',
    blurb="Tonight she comes through here. Stands against the baseboard or the wall behind the nightstand, with your child's name if you like.",
    settings=[
        words('name', 'Name', '', 10, placeholder='e.g. Ben'),
        number('high', 'Height', 130, 90, 200, 5, 'mm'),
        color('door', 'Door', TEAL),
        color('frame', 'Frame', BLUSH),
        color('star', 'Star', MUSTARD),
    ],
    look={'tilt': 14, 'turn': 16},
)
def tooth_fairy_door(p):
    k = p.high / 130
    w, h = 58, 98
    leaf = arch(w, h)
    frame = inter(diff(offset(leaf, 10), leaf), move(rect(300, 300), 0, 150))
    tooth = move(shape('tooth', 32), 0, 62)
    low, tint = sill(w + 44, 30, WOOD)
    name = move(text(p.name, 10, 'pacifico', fit=(w - 10, 13), thick=0.25), 0, 26)
    eyes = union(both(move(circle(1.6), 5, 64)), stroke(curve([(-3, 60), (0, 58.6), (3, 60)]), 1.2))
    layers = [
        (offset(leaf, 0.5), 0, 5, 'Door'), (frame, 0, 8, 'Frame', {'top': 2}),
        (tooth, 5, 7, 'Tooth', {'lift': dome(3)}), (eyes, 6, 11, 'Face'),
        (both(move(circle(2), 8.4, 59.6)), 7, 10.2, 'Frame'),
        (move(circle(3.2), 21, 42), 5, 8.6, 'Star', {'lift': dome(2)}),
        (move(shape('star', 27), 0, h + 21), 0, 9, 'Star', {'lift': dome(3)}),
        (name, 5, 6.4, 'Tooth'), *low,
    ]  # fmt: skip
    flat = cake(
        layers, {'Door': p.door, 'Frame': p.frame, 'Tooth': '#fbf6ea', 'Face': INK, 'Star': p.star, **tint}
    )
    flat = [b.scaled(k) for b in flat]
    return flat, stand(flat)


@part(
    id='tooth_fairy_box',
    name='Tooth fairy box',
    cat='cottage',
    sub='Fairy and garden',
    blurb='A smiling tooth guards the lost one until morning, and the coin after that.',
    note='Glue the ring under the lid.',
    settings=[
        number('wide', 'Width', 70, 50, 110, 2, 'mm'),
        words('name', 'Name', '', 10, placeholder='e.g. Mia'),
        color('box', 'Box', TEAL),
        color('lid', 'Lid', MUSTARD),
        color('tooth', 'Tooth', '#fbf6ea'),
    ],
    look={'tilt': 18, 'turn': 14},
)
def tooth_fairy_box(p):
    k = p.wide / 70
    r, h = 33, 27
    pot = [lathe('Box', p.box, cup([(r, 0), (r, h)], 2.2, 2.2), 96)]
    name = text(p.name, 10, 'pacifico', fit=(46, 13), thick=0.25)
    if name:
        pot += stick(cake([(name, 0, 1.6, 'Tooth')], {'Tooth': p.tooth}), r, h / 2 - 2)
    else:
        pot += [
            ball('Tooth', p.tooth, (r, 0, z), (1.2, 3.4, 3.4), 20).turned(
                'z', 360 * i / 12 + (6 if z > 12 else 21)
            )
            for i in range(12)
            for z in ((8.4, 19)[i % 2],)
        ]
    lid = cake([(circle(r + 2.4), 5, 10, 'Lid', {'top': 1.8})], {'Lid': p.lid}) + [
        lathe('Lid', p.lid, [(r - 4.4, 0), (r - 2.5, 0), (r - 2.5, 5.4), (r - 4.4, 5.4)], 96)
    ]
    crown = f.blend(
        4, f.egg((0, 0, 27), (14.5, 9, 10)), f.egg((7, 0, 31), (8, 8, 6.4)), f.egg((-7, 0, 31), (8, 8, 6.4))
    )
    legs = f.blend(
        3, f.rod((7.6, 0, 22), (6.6, 0, 9.6), 5.8, 3.6), f.rod((-7.6, 0, 22), (-6.6, 0, 9.6), 5.8, 3.6)
    )
    tooth = f.above(f.blend(5, crown, legs), 9.4)
    lid.append(f.skin('Tooth', p.tooth, tooth, (-20, -14, 9.4), (20, 14, 42), 0.8))
    for s in (-1, 1):
        lid += [
            ball('Face', INK, (s * 5.4, -8.9, 28.5), (1.7, 0.9, 2.1), 16),
            ball('Cheeks', BLUSH, (s * 9.6, -7.6, 24.6), (2, 1, 1.4), 16),
        ]
    lid.append(tube('Face', INK, curve([(-3, -9.1, 25.4), (0, -9.2, 23.8), (3, -9.1, 25.4)]), 0.6, 10))
    # The lid's rim faces down. It prints as a separate ring, so that the lid lies flat on the print bed.
    disc = moved(lid, 0, 0, -5)
    loose = [b for b in disc if b.points[:, 2].min() >= -0.01]
    rim = [b for b in disc if b.points[:, 2].min() < -0.01]
    return scaled(pot + moved(loose, 2 * r + 12) + moved(on_plate(rim), 0, 2 * r + 12), k), scaled(
        pot + moved(lid, 0, 0, h - 5), k
    )


@part(
    id='fairy_garden_set',
    name='Fairy garden set',
    cat='cottage',
    sub='Fairy and garden',
    blurb='Bench, fence, bridge, signpost and toadstools: everything a fairy needs in a flower pot.',
    note='Outdoors print it in PETG or ASA. Glue the halves of the bridge. Supports help below bench and bridge.',
    settings=[
        number('size', 'Size', 100, 60, 160, 5, '%'),
        words('sign', 'Sign', 'Fairies', 10),
        color('wood', 'Wood', WOOD),
        color('fence', 'Fence', CREAM),
        color('cap', 'Toadstools', RED),
    ],
    look={'tilt': 26, 'turn': 16},
)
def fairy_garden_set(p):
    k = p.size / 100
    pale = polygon([(-3.4, 0), (3.4, 0), (3.4, 24), (0, 29), (-3.4, 24)])
    posts = union(*[move(pale, x, 0) for x in np.arange(-27, 28, 9)])
    fence = cake(
        [
            (union(move(rect(62, 3.6), 0, 8), move(rect(62, 3.6), 0, 18)), 0, 2.6, 'Fence'),
            (posts, 0, 4, 'Fence', {'top': 0.7}),
            (move(rect(62, 3), 0, 1.5), 0, 9, 'Fence'),
        ],
        {'Fence': p.fence},
    )
    name = text(p.sign, 7, 'pacifico', fit=(32, 9), thick=0.2)
    board = soften(polygon([(-20, 26), (20, 26), (26, 33), (20, 40), (-20, 40)]), 1, 0)
    sign = cake(
        [
            (move(rect(5, 46), 0, 23), 0, 4, 'Wood', {'top': 0.8}),
            (board, 0, 5, 'Wood', {'top': 0.8}),
            (move(name, 0, 33), 5, 6, 'Fence'),
            (move(rect(20, 4, 1), 0, 2), 0, 14, 'Wood'),
        ],
        {'Wood': p.wood, 'Fence': p.fence},
    )
    side = union(
        polygon([(0, 0), (3, 0), (3, 12), (15, 12), (15, 0), (18, 0), (18, 15), (3, 15), (0, 32), (-3, 32)])
    )
    bench = cake(
        [
            (side, 0, 3, 'Wood'),
            (side, 39, 42, 'Wood'),
            (
                union(
                    move(rect(4, 2.6), 4, 15.6),
                    move(rect(4, 2.6), 9, 15.6),
                    move(rect(4, 2.6), 14, 15.6),
                    move(rect(2.6, 6), 1.4, 21),
                    move(rect(2.6, 5), -0.6, 29),
                ),
                0,
                42,
                'Wood',
                {'top': 0.4},
            ),
        ],
        {'Wood': p.wood},
    )
    bench = on_plate(turned(turned(bench, 'x', 90), 'z', -90))
    a = np.radians(np.linspace(35, 145, 12))
    ends = np.column_stack([48 * np.cos(a), 48 * np.sin(a) - 27])
    deck = stroke(ends, 3, 'flat')
    rail = [move(stroke(ends, 2.4), 0, 11), *[stroke([q, q + (0, 11)], 2.4) for q in ends[1::3]]]
    bridge = cake(
        [(deck, 0, 30, 'Wood'), (union(*rail), 0, 2.6, 'Wood'), (union(*rail), 27.4, 30, 'Wood')],
        {'Wood': p.wood},
    )
    bridge = on_plate(turned(bridge, 'x', 90))
    # The bridge prints in halves, each lying on its railing.
    half = cake([(deck, 0, 15, 'Wood'), (union(*rail), 0, 2.6, 'Wood')], {'Wood': p.wood})
    halves = half + moved([b.mirrored() for b in half], 0, 25)
    tall, small = toadstool(15, 34, p.cap, p.fence), toadstool(10, 22, p.cap, p.fence)
    apart = toadstool(15, 34, p.cap, p.fence, 1), toadstool(10, 22, p.cap, p.fence, 1)
    turf = grass(soften(union(circle(76, squash=0.62), move(circle(30), 50, -20)), 0, 20), MOSS, 4)
    scene = (
        turf
        + moved(stand(fence), -34, 34, 4)
        + moved(stand(fence), 30, 34, 4)
        + moved(bench, -40, 6, 4)
        + moved(stand(sign), 8, 22, 4)
        + moved(bridge, 40, -20, 3)
        + moved(tall, -8, -24, 4)
        + moved(small, -24, -32, 4)
    )
    flat = row([fence + moved(fence, 0, 36), sign, bench], 6) + moved(row([halves, *apart], 6), 0, -66)
    return scaled(flat, k), scaled(scene, k)


@part(
    id='gnome_house',
    name='Gnome house',
    cat='cottage',
    sub='Little houses',
    blurb='A little round house with a pointed roof that lifts off. An LED tealight fits inside and lights the window.',
    note=LED,
    settings=[
        number('wide', 'Roof width', 96, 80, 150, 2, 'mm'),
        number('roof', 'Roof height', 78, 50, 110, 2, 'mm', hint='At least half its width.'),
        color('top', 'Roof', NIGHT),
        color('wall', 'Walls', CREAM),
        color('door', 'Door', RED),
        color('garden', 'Garden', MOSS),
    ],
    look={'tilt': 15, 'turn': 10},
)
def gnome_house(p):
    k = p.wide / 96
    # Limit how low the roof can be. The ceiling of a flatter roof would sag while printing.
    up = max(p.roof / k, 50)
    r, h = 30, 40
    ground = grass(soften(union(circle(46), move(circle(14), -4, -38)), 0, 10), p.garden)
    panes = [(a, 22, 5.4) for a in (-38, -134)]
    walls = round_wall(p.wall, lambda z: np.interp(z, (0, 17, h), (r - 2, r - 3, r - 2)), h, panes)
    layers, colors = door(15, 25, p.door)
    out = ground + walls + stick(cake(layers, colors), r, 4, -86)
    out += [b for a, z, q in panes for b in stick(window(q, BROWN), r, 3 + z, a)]
    for x, y, q in ((-4, -36, 5.4), (-2, -43.6, 4.4), (-6, -50, 3.4)):
        out += cake([(move(circle(q, squash=0.7), x, y), 3.4, 5, 'Stones', {'top': 0.6})], {'Stones': GREY})
    # The mailbox widens from its post. With a flat bottom, it would hang in the air.
    mail = union(rect(11, 7, 1.4), polygon([(-5.4, -2), (0, -8), (5.4, -2)]))
    out += [rod('Post', BROWN, (26, -30, 3.5), (26, -30, 18), 1.4)] + moved(
        stand(cake([(mail, 0, 6, 'Post', {'top': 0.7})], {'Post': BROWN})), 26, -27, 20
    )
    out += moved([ball('Garden', p.garden, (0, 0, 0), 6)], -33, -17, 6) + [
        b for x, y, t in ((-36, -23, BLUSH), (-30, -23, MUSTARD)) for b in moved(blossom(3, t), x, y, 9)
    ]
    line = curve([(47, 0), (48, 2.4), (31, up * 0.34), (13, up * 0.72), (3.4, up * 0.97), (0, up)], 10)
    tiles = lambda a, q, z: (
        q
        + 0.9
        * np.clip(1 - (z / 7.5 % 1), 0, 1)
        * (z > 1.5)
        * (q > 4)
        * (0.75 + 0.25 * np.cos(a * 26 + np.pi * (z // 7.5)))
    )
    inner = [(0, up * 0.7), (2, up * 0.7), (r + 1.6, 5), (r + 1.6, 0)]
    roof = [
        lathe('Roof', p.top, [*[(*q, 0) for q in inner], *[(*q, 1) for q in line.tolist()]], 160, tiles, 1.2),
        ball('Knob', MUSTARD, (0, 0, up + 1.5), 4.2),
    ]
    return scaled(out + moved(roof, 102), k), scaled(out + moved(roof, 0, 0, h + 1.5), k)


@part(
    id='acorn_box',
    name='Acorn box',
    cat='cottage',
    sub='Fairy and garden',
    blurb='A secret place for small treasures: the nubbly cap is the lid.',
    settings=[
        number('wide', 'Width', 76, 50, 120, 2, 'mm'),
        number('high', 'Nut height', 56, 40, 80, 2, 'mm'),
        color('nut', 'Nut', WOOD),
        color('cap', 'Cap', BROWN),
        color('leaf', 'Leaf', GREEN),
    ],
    look={'tilt': 16, 'turn': 20},
)
def acorn_box(p):
    R = p.wide / 2
    r, h = R * 0.84, p.high
    body = lathe(
        'Nut', p.nut, cup([(r * 0.42, 0), (r * 0.8, h * 0.3), (r, h * 0.72), (r * 0.97, h)], 2.4, 3), 96
    )
    lip = lathe(
        'Nut',
        p.nut,
        [(r * 0.97 - 2.4, h - 3), (r * 0.97 - 0.2, h - 3), (r * 0.97 - 0.2, h + 3), (r * 0.97 - 2.4, h + 3)],
        96,
    )
    high = R * 0.72
    line = roof_line(R, high)
    top = high - 4
    end = max(1.0, r - (top - 4))
    lid = [
        lathe(
            'Cap',
            p.cap,
            [
                (0, top),
                (end, top),
                (r * 0.97 + 0.2, top - (r * 0.97 + 0.2 - end)),
                (r * 0.97 + 0.2, 0),
                *line.tolist(),
            ],
            96,
        )
    ]
    spots = [
        (s, 360 / n * (i + (j % 2) / 2), R * 0.085)
        for j, (s, n) in enumerate(
            ((0.975, 26), (0.9, 24), (0.78, 20), (0.64, 16), (0.48, 12), (0.31, 8), (0.14, 4))
        )
        for i in range(n)
    ]
    nubs = dots(line, 'Cap', p.cap, [(s, a, q) for s, a, q in spots], 10)
    lid += nubs
    lid.append(
        tube(
            'Cap',
            p.cap,
            curve([(0, 0, high), (1, 0, high + 6), (5, 0, high + 13)], 6),
            [R * 0.07, R * 0.06],
            16,
        )
    )
    leaf = cake(
        [(move(shape('leaf', 99, R * 0.8), 0, R * 0.4), 0, 2, 'Leaf', {'top': 0.6})], {'Leaf': p.leaf}
    )
    # The leaf rises from its stalk. So every part of it has something below it to print on.
    lid += moved(turned(turned(turned(leaf, 'z', -90), 'x', 55), 'y', -28), 3.5, 0, high + 12)
    return [body, lip] + moved(lid, R + r + 8), [body, lip] + moved(lid, 0, 0, h)


@part(
    id='cottage_birdhouse',
    name='Cottage birdhouse',
    cat='cottage',
    sub='Little houses',
    blurb='A real nest box that looks like a storybook cottage. The front comes off for cleaning.',
    note=(
        'PETG or ASA. Glue strips and perch onto the front, which two 3 x 10 mm screws hold from the sides. '
        'Glue the roof on, its ridge with silicone. Hang it in the shade, clean it every fall.'
    ),
    settings=[
        select(
            'hole',
            'For which bird',
            '32',
            {
                '28': 'Blue tit, wren (28 mm)',
                '32': 'Chickadee, great tit (32 mm)',
                '26': 'Small tits (26 mm)',
            },
        ),
        number('high', 'Wall height', 130, 90, 170, 5, 'mm', hint="Lower, a cat's paw reaches the chicks."),
        color('wall', 'Walls', CREAM),
        color('roof', 'Roof', TEAL),
        color('trim', 'Trim', WOOD),
    ],
    look={'tilt': 16, 'turn': 28},
)
def cottage_birdhouse(p):
    w, h, deep = 98, p.high, 98
    up = w * 0.42
    lean = np.degrees(np.arctan2(up, w / 2))
    face = gable(w, h, up)
    # The house prints lying on its back wall.
    inner = offset(face, -3)
    shell = cake(
        [
            (face, 0, deep, 'Walls', {'foot': 0.4}),
            (inner, 3, deep + 1, None),
            (move(circle(2.6), 0, h + up * 0.35), -1, 9, None),
            *gear.bores(2 * deep - 6, [(h / 2, 1.7, -99, 99, 'y')]),
        ],
        {'Walls': p.wall},
    )
    # The entrance hole is as far above the nest as the gable allows. With a lower one, chicks would fall out
    # and cats could reach in.
    wide, door_z = int(p.hole) / 2, h + 4
    hole = move(circle(wide), 0, door_z)
    frame = diff(offset(hole, 7), hole)
    heart = move(shape('heart', 15), 0, door_z - wide - 34)
    lower = inter(face, move(rect(300, 12), 0, 6))
    boards = inter(union(*[move(rect(1.4, 400), x, 0) for x in np.arange(-40, 42, 16)]), offset(face, -4))
    front = cake(
        [
            (offset(face, -0.1), 0, 4, 'Walls'),
            (diff(boards, offset(hole, 8)), 3, 9, None),
            (frame, 3, 7, 'Trim', {'top': 1.4}),
            (heart, 3, 6, 'Trim', {'top': 0.8}),
            (lower, 3, 6, 'Trim', {'top': 0.8}),
            (hole, -1, 20, None),
        ],
        {'Walls': p.wall, 'Trim': p.trim},
    )
    # Strips glued behind the front of the birdhouse keep it between the walls and take the screws.
    post = [(rect(7, h - 24), 0, 6, 'Walls', {'foot': 0.3}), *gear.bores(6, [(0, 1.25, -9, 9, 'y')])]
    rail_ = [(rect(2.4, w - 24), 0, 6, 'Walls', {'foot': 0.3})]
    strips = [cake(layers, {'Walls': p.wall}) for layers in (post, post, rail_)]
    held = w / 2 - 6.9
    lip = (
        moved(strips[0], -held, h / 2)
        + moved(strips[1], held, h / 2)
        + moved(turned(strips[2], 'z', 90), 0, 4.6)
    )
    slope = np.hypot(up, w / 2) + 13
    shingles = [
        (
            move(rect(deep + 18, 15.4, 1), 0, y),
            3,
            5 + 0.0,
            'Roof',
            {'lift': lambda x, y_, d, y0=y: 2.6 * np.clip((y0 + 7.7 - y_) / 15.4, 0, 1)},
        )
        for y in np.arange(-slope / 2 + 7.7, slope / 2 - 4, 14.4)
    ]
    cuts = [
        (move(rect(1.2, 12.6), x + (i % 2) * 9, y - 1.2), 4.2, 30, None)
        for i, y in enumerate(np.arange(-slope / 2 + 7.7, slope / 2 - 4, 14.4))
        for x in np.arange(-deep / 2 - 4, deep / 2 + 4, 18)
    ]
    panel = cake(
        [(rect(deep + 18, slope, 2), 0, 3, 'Roof', {'foot': 0.4}), *shingles, *cuts], {'Roof': p.roof}
    )
    # For the picture: the roof panels on the house, with the ridge along y.
    tilted = [b.turned('z', -90).moved(-slope / 2, 0, 0) for b in panel]
    right = [b.turned('z', 180).turned('y', lean) for b in tilted]
    left = turned(tilted, 'y', -lean)
    peak = h + up + 4
    body = stand(shell, 0, deep) + stand(front) + stand(lip, 0, 6)
    perch = [
        rod(
            'Trim',
            p.trim,
            (0, -22, door_z - wide - 14),
            (0, 0, door_z - wide - 14),
            3.4,
        )
    ]
    show = body + perch + moved(right + left, 0, deep / 2, peak - 1)
    bird = f.blend(
        4,
        f.egg((0, 0, 12), (8, 11, 8)),
        f.egg((0, -7, 21), (6.6, 6.6, 6.4)),
        f.rod((0, 9, 14), (0, 22, 19), 3, 1.6),
    )
    bird = [
        f.skin('Bird', RED, bird, (-12, -18, 0), (12, 28, 32), 1),
        f.skin('Belly', CREAM, f.patch(bird, f.egg((0, -9, 11), (6, 6, 6))), (-12, -18, 0), (12, 28, 32), 1),
        lathe('Beak', MUSTARD, [(0, 0), (1.8, 0), (0, 4.4)], 16).turned('x', 90).moved(0, -13, 20.6),
        *[ball('Eyes', INK, (s * 4.2, -11.6, 22.6), 1.2, 12) for s in (-1, 1)],
    ]
    show += moved(turned(bird, 'z', -30), 0, -16, door_z - wide - 12)
    rail = rod('Trim', p.trim, (0, 0, 0), (0, 0, 22), 3.4)
    low = -slope / 2 - 6
    flat = (
        shell
        + moved(front, w + 6)
        + [b for i, one in enumerate(strips) for b in moved(one, w * 1.5 + 12 + 10 * i, h / 2)]
        + moved(panel, 10, low)
        + moved(panel, deep + 32, low)
    )
    return flat + [rail.moved(-w / 2 + 4, h + up - 8)], show


@part(
    id='tiny_watering_can',
    name='Tiny watering can',
    cat='cottage',
    sub='Fairy and garden',
    blurb='A doll-sized watering can for the fairy garden, or a vase for one dried flower.',
    settings=[
        number('high', 'Can height', 42, 30, 80, 1, 'mm'),
        select('flower', 'Decoration', 'flower', {'flower': 'Flower', 'heart': 'Heart', 'none': 'None'}),
        color('can', 'Can', TEAL),
        color('trim', 'Handle and rose', CREAM),
    ],
    look={'tilt': 20, 'turn': -18},
)
def tiny_watering_can(p):
    r, h = 22, 36
    k = p.high / h
    body = lathe('Can', p.can, cup([(r, 0), (r - 1.5, h / 2), (r - 3, h)], 2, 2), 80)
    bands = [
        lathe('Trim', p.trim, [(q - 1, z - 1), (q + 0.9, z + 0.9), (q + 0.9, z + 1.8), (q - 1, z + 1.8)], 80)
        for q, z in ((r, 1.6), (r - 2.6, h - 6))
    ]
    spout = tube('Can', p.can, [(-r + 3, 0, 7), (-r - 20, 0, h + 2)], [5, 2.8], 20)
    rose = (
        lathe('Trim', p.trim, [(0, 0), (2.6, 0), (6.4, 6.4), (6.4, 8), (0, 8.6)], 32)
        .turned('y', -48)
        .moved(-r - 18, 0, h - 0.4)
    )
    side = tube(
        'Trim',
        p.trim,
        curve([(r - 2, 0, h - 4), (r + 11, 0, h - 2), (r + 13, 0, 17), (r - 1, 0, 8)], 8),
        2.1,
        16,
    )
    over = tube(
        'Trim',
        p.trim,
        curve([(-r + 5, 0, h - 2), (-11, 0, h + 15), (11, 0, h + 15), (r - 5, 0, h - 2)], 8),
        2.1,
        16,
    )
    out = [body, *bands, spout, rose, side, over]
    if p.flower == 'flower':
        out += [b.turned('x', 90).moved(0, -r + 1, h * 0.46) for b in blossom(8, '#fbf6ea')]
    elif p.flower == 'heart':
        out += stick(
            cake([(shape('heart', 13), 0, 2, 'Trim', {'top': 0.6})], {'Trim': p.trim}), r - 1.2, h * 0.46
        )
    return [b.scaled(k) for b in out]


@part(
    id='tiny_wheelbarrow_planter',
    name='Tiny wheelbarrow planter',
    cat='cottage',
    sub='Fairy and garden',
    blurb='A little wheelbarrow full of succulents or moss. The wheel turns on its axle.',
    note="Glue the two side beams under the tub and the axle's end into its beam.",
    settings=[
        number('long', 'Length', 150, 100, 210, 5, 'mm'),
        check('drain', 'Drain holes', True),
        color('tub', 'Tub', RED),
        color('wood', 'Wheel and beams', WOOD),
    ],
    look={'tilt': 24, 'turn': 26},
)
def tiny_wheelbarrow_planter(p):
    k = p.long / 150

    def frame(w, d, z, x=0):
        line = rect(w, d, 3, 4)[0]
        return np.column_stack([line[:, 0] + x, line[:, 1], np.full(len(line), z)])

    tub = [loft('Tub', p.tub, [frame(50, 38, 0), frame(84, 60, 34), frame(79, 55, 34), frame(47, 34, 3)])]
    if p.drain:
        plate = cake(
            [
                (rect(44, 32, 2), 0, 3, 'Tub'),
                ([c for x in (-12, 0, 12) for c in move(circle(2.2), x)], -1, 9, None),
            ],
            {'Tub': p.tub},
        )
        tub = [
            loft(
                'Tub',
                p.tub,
                np.array(
                    [
                        frame(50, 38, 0),
                        frame(84, 60, 34),
                        frame(79, 55, 34),
                        frame(47, 34, 3),
                        frame(43, 31, 3),
                        frame(43, 31, 0),
                    ]
                ),
                True,
            )
        ] + plate
    beam = union(
        stroke([(-62, 15), (24, 21), (82, 42)], [5, 6, 6]),
        stroke([(12, 20), (20, 2.6)], 5.2),
        move(rect(13, 4, 1.4), 20, 2),
        move(circle(5.2), -58, 15.4),
    )
    beam = diff(soften(beam, 0, 2), move(circle(2.5), -58, 15.4))
    flat = cake([(beam, 0, 5, 'Beams', {'top': 0.8, 'foot': 0.3})], {'Beams': p.wood})
    spokes = union(diff(circle(15), circle(10.4)), rect(22, 3.6), rect(3.6, 22), circle(5))
    wheel = cake([(diff(spokes, circle(2.6)), 0, 7, 'Wheel', {'top': 1})], {'Wheel': p.wood})
    axle = cake([(circle(2.1), 0, 27, 'Axle'), (circle(4), 0, 1.6, 'Axle')], {'Axle': p.wood})
    side = lambda y: moved(stand(flat), 0, y)
    up = (
        side(-7.5)
        + side(12.5)
        + moved(stand(wheel), -58, 3.5, 15)
        + moved(stand(axle), -58, 14.2, 15.4)
        + moved(tub, 0, 0, 22.4)
    )
    plants, tints = props.soil(1, 0)[:0], (BLUSH, MUSTARD, '#fbf6ea', LILAC)
    plants += cake([(rect(78, 54, 3), 50, 52, 'Soil')], {'Soil': '#4a3427'})
    rng = np.random.default_rng(3)
    for i, (x, y) in enumerate([(x, y) for x in (-30, -15, 0, 15, 30) for y in (-17, 0, 17)]):
        z = 64 + rng.uniform(0, 10)
        plants += [rod('Stalk', GREEN, (x, y, 50), (x, y, z), 1.1)] + [
            b.turned('x', 24).moved(x, y, z) for b in blossom(7.4, tints[(i * 3) % 4])
        ]
        plants += [ball('Leaves', MOSS, (x + 3, y - 3, 54), (5, 4, 4.6), 12)]
    low = moved(flat, 0, 44) + moved(flat, 0, 80 + 14) + moved(wheel, 66, 6) + moved(axle, 66, -18)
    return scaled(tub + low, k), scaled(up + plants, k)
