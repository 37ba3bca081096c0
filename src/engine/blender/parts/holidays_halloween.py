"""Halloween: planters, figures and decorations for the porch. Lights are in halloween_lights.py."""

import numpy as np
from kit import field as f
from kit import props
from kit.body import scrapless
from kit.cake import cake, dome
from kit.colors import BLUSH, CREAM, GREEN, GREY, INK, LILAC, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.household import ring_prop
from kit.outline import arc, circle, curve, half, polygon, rect, stroke, wave
from kit.outlines import drawing, shape
from kit.place import moved, on_plate, row, scaled, stand, stick, turned
from kit.solid import ball, cup, lathe, rod, tube
from kit.text import around as lettering
from kit.text import text
from kit.work import both, diff, inter, move, offset, ring, soften, spin, union

from .registry import part
from .settings import check, color, number, select
from .settings import text as words

HALLOWEEN = {'cat': 'holidays', 'sub': 'Halloween'}

ORANGE, PURPLE, BONE = '#e8842c', '#6d4fa3', '#f3ead6'


def webbed(r, spokes, thick):
    """The outline of a spider web. Its threads sag between the spokes."""
    a = np.arange(spokes) * 2 * np.pi / spokes
    lines = [stroke([(0, 0), (r * np.cos(t), r * np.sin(t))], thick) for t in a]
    for q in (0.97, 0.76, 0.55, 0.35):
        for t, u in zip(a, np.roll(a, -1)):
            u = u if u > t else u + 2 * np.pi
            m = (t + u) / 2
            sag = np.cos((u - t) / 2) * 0.88
            lines.append(
                stroke(
                    curve(
                        [
                            (q * r * np.cos(t), q * r * np.sin(t)),
                            (q * r * sag * np.cos(m), q * r * sag * np.sin(m)),
                            (q * r * np.cos(u), q * r * np.sin(u)),
                        ],
                        5,
                    ),
                    thick * 0.9,
                )
            )
    return union(*lines)


@part(
    id='spider_web_coasters',
    name='Spider web coasters',
    **HALLOWEEN,
    look={'tilt': 52, 'turn': 14},
    blurb="Web coasters for witches' brew and party drinks. The threads hold the drops back.",
    settings=[
        number('wide', 'Width', 92, 80, 115, 1, 'mm'),
        number('count', 'Coasters', 4, 1, 4),
        number('spokes', 'Threads', 9, 7, 12),
        color('base', 'Ground', PURPLE),
        color('web', 'Web', CREAM),
        color('spider', 'Spider', INK),
    ],
)
def spider_web_coasters(p):
    r = p.wide / 2
    plate = circle(r)
    web = inter(move(webbed(r * 1.5, p.spokes, 2), r * 0.2, r * 0.2), offset(plate, -3))
    # The spider is as high as the web, so that a cup doesn't rock on it.
    spider = move(spin(drawing('spider', r * 0.5)[0], 25), -r * 0.4, -r * 0.42)
    one = cake(
        [
            (plate, 0, 3, 'Ground', {'foot': 0.4}),
            (ring(plate, 3), 3, 5.4, 'Ground', {'top': 0.8}),
            (diff(web, offset(spider, 0.8)), 3, 4.2, 'Web'),
            (spider, 3, 4.2, 'Spider'),
        ],
        {'Ground': p.base, 'Web': p.web, 'Spider': p.spider},
    )
    one = scrapless(one)
    out = [
        b
        for i in range(p.count)
        for b in moved(turned(one, 'z', 40 * i), (i % 2) * (p.wide + 6), -(i // 2) * (p.wide + 6))
    ]
    return out


@part(
    id='skull_face_planter',
    name='Skull planter',
    **HALLOWEEN,
    look={'tilt': 14, 'turn': 20},
    blurb='A friendly skull with a plant for a hairdo. Works all year in the right company.',
    settings=[
        number('wide', 'Width', 90, 60, 150, 5, 'mm'),
        check('drain', 'Drain hole', False),
        color('bone', 'Skull', BONE),
        color('eyes', 'Eyes', INK),
    ],
)
def skull_face_planter(p):
    head = f.egg((0, 4, 48), (41, 44, 38))
    jaw = f.cube((0, -10, 15), (46, 46, 34), 10)
    cheeks = f.mirrored(f.egg((24, -22, 27), (11, 12, 9)))
    skull = f.blend(8, head, jaw, cheeks)
    sockets = f.mirrored(f.egg((15.5, -38, 42), (10.5, 12, 11)))
    nose = f.mirrored(f.rod((1.6, -50, 33), (4, -48, 25), 2.4, 3))
    teeth = f.blend(
        0,
        *[f.cube((x, -36, 8), (1.5, 12, 15), 0.6) for x in (-15, -9, -3, 3, 9, 15)],
        f.cube((0, -36, 9), (40, 10, 1.6), 0.7),
    )
    skull = f.cut(skull, sockets, nose, teeth, soft=1.4)
    skull = f.cut(skull, room(skull, 29, 5, 8), lambda q: 70 - q[:, 2])
    if p.drain:
        skull = f.cut(skull, lambda q: np.hypot(q[:, 0], q[:, 1] - 2) - 4)
    body = f.skin('Skull', p.bone, f.above(skull), (-46, -50, 0), (46, 52, 74), 1.1)
    eyes = [ball('Eyes', p.eyes, (s * 15.5, -29, 42), (9.4, 5, 9.8), 28) for s in (-1, 1)]
    k = p.wide / 82
    plant = moved(props.soil(27, 65), 0, 5) + moved(props.succulent(34), 0, 5, 65)
    return scaled([body, *eyes], k), scaled([body, *eyes, *plant], k)


def room(head, radius, y, floor, wall=4.0):
    """The room for a plant inside a head: a round hole from above that leaves the wall standing everywhere."""
    hole = lambda q: np.maximum(np.hypot(q[:, 0], q[:, 1] - y) - radius, floor - q[:, 2])
    return f.common(hole, f.grown(head, -wall))


@part(
    id='ghost_planter',
    thin=0.04,
    name='Ghost planter',
    **HALLOWEEN,
    look={'tilt': 16, 'turn': 14},
    blurb='A small startled ghost with your plant on its head: the pot that goes among the pumpkins.',
    settings=[
        number('wide', 'Plant pot width', 60, 40, 100, 5, 'mm'),
        select('mood', 'Mood', 'boo', {'boo': 'Boo!', 'happy': 'Happy'}),
        check('drain', 'Drain hole', False),
        color('ghost', 'Ghost', '#f4f0e6'),
        color('face', 'Face', INK),
    ],
)
def ghost_planter(p):
    k = p.wide / 60
    line = [(37, 0), (35.4, 16), (35, 44), (34, 66)]
    # The folds and the arms only stick out from the ghost. If they also went inwards, they would cut into the
    # pot.
    hem = lambda a, r, z: r + 3.4 * (1 + np.cos(9 * a)) * np.clip(1 - z / 28, 0, 1) ** 1.5
    profile = cup(line, 2.6, 3)
    if p.drain:
        profile = [q for q in profile if q[0] > 0.1] + [(4, 3, 0), (4, 0, 0)]
    body = lathe('Ghost', p.ghost, profile, 144, hem, 2)
    arms = [
        f.skin(
            'Ghost',
            p.ghost,
            f.rod((s * 37, -9, 34), (s * 45, -16, 42), 6, 4.4),
            (-54, -26, 24),
            (54, 4, 52),
            1,
        )
        for s in (-1, 1)
    ]
    r = 34.6
    marks = both(move(circle(4.6, squash=1.35), 11, 8))
    mouth = (
        move(circle(4.4, squash=1.4), 0, -9) if p.mood == 'boo' else stroke(arc(8, 200, 340) + (0, 0), 2.6)
    )
    face = stick(cake([(union(marks, mouth), 0, 1.2, 'Face', {'top': 0.4})], {'Face': p.face}), r, 42)
    cheeks = stick(
        cake([(both(move(circle(3.4, squash=0.7), 19, -2)), 0, 1, 'Cheeks')], {'Cheeks': BLUSH}), r, 42
    )
    out = [body, *arms, *face, *cheeks]
    return scaled(out, k), scaled(out + props.soil(31, 58) + moved(props.leaves(52), 0, 0, 57), k)


@part(
    id='doll_head_planter',
    name='Doll head planter',
    **HALLOWEEN,
    look={'tilt': 14, 'turn': 20},
    blurb='An old doll with a crack in her cheek and a garden in her head. Sweet, until it gets dark.',
    settings=[
        number('wide', 'Width', 90, 60, 150, 5, 'mm'),
        select('eyes', 'Eyes', 'black', {'black': 'All black', 'button': 'Buttons'}),
        color('skin', 'Doll', '#f1cdb6'),
        color('lips', 'Lips and cheeks', RED),
        color('ink', 'Eyes and cracks', INK),
    ],
)
def doll_head_planter(p):
    head = f.blend(
        9,
        f.egg((0, 0, 46), (40, 38, 37)),
        f.egg((0, -10, 26), (31, 27, 22)),
        f.rod((0, 2, 0), (0, 2, 20), 19, 17),
    )
    head = f.blend(4, head, f.mirrored(f.egg((39, 2, 38), (5, 6, 9))), f.egg((0, -39, 35), (4, 4.4, 3.6)))
    edge = lambda q: 66 + 2.4 * np.sin(np.arctan2(q[:, 1], q[:, 0]) * 7) - q[:, 2]
    body = f.skin(
        'Doll', p.skin, f.above(f.cut(head, room(head, 27, 0, 12), edge)), (-48, -48, 0), (48, 42, 74), 1.1
    )
    at = lambda x, z: front(head, x, z)
    out = [body]
    for s in (-1, 1):
        x, y, z = at(s * 15, 41)
        if p.eyes == 'black':
            out += [
                ball('Eyes', p.ink, (x, y + 1, z), (7, 3, 7.6), 28),
                ball('Shine', '#ffffff', (x + 2, y - 1.6, z + 3), 1.6, 12),
            ]
        else:
            out += stand(
                moved(
                    cake(
                        [
                            (circle(7.4), 0, 3, 'Eyes', {'top': 0.8}),
                            (both(union(move(circle(1.1), 2, 2), move(circle(1.1), 2, -2))), 1, 9, None),
                        ],
                        {'Eyes': p.ink},
                    ),
                    x,
                    z,
                    0,
                ),
                0,
                y + 1.6,
                0,
            )
        c = at(s * 22, 27)
        out.append(ball('Lips', '#e79a86', c, (5, 1.6, 3.6), 20))
        out += [tube('Eyes', p.ink, [at(s * (15 + d), 53 - 0.07 * d * d) for d in (-6, -3, 0, 3, 6)], 0.9, 8)]
    out += [ball('Lips', p.lips, at(s * 2.6, 21), (3.6, 1.8, 2.2), 18) for s in (-1, 1)]
    crack = [(26, 66), (22, 58), (27, 52), (22, 45), (26, 39)]
    out.append(tube('Eyes', p.ink, [at(*q) for q in crack], [1.3, 0.6], 8))
    k = p.wide / 88
    return scaled(out, k), scaled(out + props.soil(26.6, 60) + moved(props.succulent(33), 0, 0, 60), k)


def front(field, x, z):
    """Returns the point on the front surface of a field at x and z."""
    q = np.array([[x, -80.0, z]])
    for _ in range(80):
        q[0, 1] += max(float(field(q)[0]), 0) * 0.8
    return tuple(q[0])


@part(
    id='raven_figure',
    name='Raven figure',
    **HALLOWEEN,
    look={'tilt': 12, 'turn': 40},
    blurb='Nevermore, says the raven on its skull. It watches your bookshelf.',
    note='Print with tree supports below beak and tail.',
    settings=[
        number('high', 'Height', 100, 60, 160, 5, 'mm'),
        select('seat', 'It sits on', 'skull', {'skull': 'A skull', 'books': 'Books'}),
        color('raven', 'Raven', '#2c2d3d'),
        color('seat_color', 'Seat', BONE),
        color('eye', 'Eyes', MUSTARD),
    ],
)
def raven_figure(p):
    z = 30
    body = f.blend(
        6,
        f.egg((0, 4, z + 24), (15, 24, 15), f.turned(x=-32)),
        f.egg((0, -12, z + 44), (11, 12, 11)),
        f.rod((0, 20, z + 12), (0, 42, z - 2), 8, 4),
    )
    wing = f.mirrored(f.egg((12.5, 9, z + 22), (4.6, 26, 11), f.turned(x=-36)))
    beak = f.rod((0, -21, z + 44), (0, -37, z + 39), 4.6, 1.1)
    raven = f.blend(2, body, wing, beak)
    tufts = f.blend(0, *[f.rod((x, -14, z + 34), (x * 1.2, -20, z + 28), 3, 0.9) for x in (-6, -2, 2, 6)])
    out = [f.skin('Raven', p.raven, f.blend(1.5, raven, tufts), (-22, -44, z - 10), (22, 52, z + 60), 0.9)]
    for s in (-1, 1):
        out += [
            ball('Eyes', p.eye, (s * 8.6, -18, z + 47), 2.5, 18),
            ball('Pupils', INK, (s * 10.2, -19.2, z + 47.2), 1.4, 12),
        ]
        # The legs are thick, because thin ones break between layers when the supports come off.
        out += [rod('Raven', p.raven, (s * 5, 0, z - 6), (s * 5, 2, z + 14), 2.8, 3.8)]
    if p.seat == 'skull':
        # The skull's foot reaches below the raven's tail. Otherwise the raven would fall over backwards.
        skull = f.blend(
            5,
            f.egg((0, 4, 18), (19, 22, 16)),
            f.cube((0, -8, 6), (22, 20, 14), 4),
            f.cube((0, 8, 5), (20, 24, 12), 4),
        )
        skull = f.cut(
            skull,
            f.mirrored(f.egg((7, -17, 16), (5, 7, 5))),
            f.rod((0, -20, 10), (0, -18, 8), 2),
            *[f.cube((x, -18, 3), (0.9, 6, 7), 0.3) for x in (-6, -2, 2, 6)],
            soft=0.8,
        )
        out.append(f.skin('Seat', p.seat_color, f.above(skull), (-22, -24, 0), (22, 30, 38), 0.9))
    else:
        out += cake(
            [
                (rect(52, 62, 1), 0, 12, 'Seat', {'top': 1}),
                (spin(rect(46, 56, 1), 12), 12, 23, 'Book', {'top': 1}),
                (rect(42, 50, 1), 23, 32, 'Seat', {'top': 1}),
            ],
            {'Seat': p.seat_color, 'Book': RED},
        )
    k = p.high / 90
    return scaled(out, k)


@part(
    id='bat_wall_flock',
    name='Bat flock',
    **HALLOWEEN,
    note='Hang them with adhesive dots; bend the wings forward a little while still warm.',
    look={'tilt': 64, 'turn': 8},
    blurb='A flock of bats in three sizes that swarm over your wall or door.',
    settings=[
        number('wide', 'Largest bat', 90, 60, 130, 5, 'mm'),
        number('count', 'Bats', 9, 3, 12),
        color('one', 'Bats', INK),
        color('two', 'Other bats', PURPLE),
    ],
)
def bat_wall_flock(p):
    flat, show, kinds = [], [], []
    rng = np.random.default_rng(11)
    for i in range(p.count):
        w = p.wide * (1, 0.72, 0.5)[i % 3]
        name, tint = ('Other bats', p.two) if i % 4 == 1 else ('Bats', p.one)
        region = soften(shape('bat', w), 0.3, 0.4)
        eyes = both(move(circle(w * 0.012), w * 0.025, w * 0.1))
        bat = cake(
            [
                (region, 0, 2.4, name, {'top': 0.6}),
                (
                    inter(move(circle(w * 0.1, squash=1.7), 0, 0), region),
                    0,
                    3,
                    name,
                    {'lift': dome(w * 0.03)},
                ),
                (eyes, 2, 99, None),
            ],
            {name: tint},
        )
        kinds.append((w, bat))
    for i in range(0, p.count, 3):
        flat += moved(row([bat for _, bat in kinds[i : i + 3]], 5), 0, -i / 3 * p.wide * 0.5)
    # For the picture, the bats come out of the distance, with the biggest in front.
    kinds.sort(key=lambda q: -q[0])
    y = 0.0
    for i in range(0, len(kinds), 3):
        w = kinds[i][0]
        for j, (_, bat) in enumerate(kinds[i : i + 3]):
            show += moved(
                turned(bat, 'z', float(rng.uniform(-14, 14))),
                (j - 1) * w * 1.02 + i * p.wide * 0.06,
                y + (j % 2) * w * 0.14,
                3,
            )
        y += w * 0.62
    return flat, show


@part(
    id='coffin_trinket_box',
    name='Coffin jewelry box',
    **HALLOWEEN,
    look={'tilt': 38, 'turn': 28},
    blurb='A velvet-lined last resting place for rings and earrings, with a cross and your name on its lid.',
    note='Glue the rim under the lid.',
    settings=[
        number('long', 'Length', 130, 80, 200, 5, 'mm'),
        number('high', 'Height', 32, 20, 60, 2, 'mm'),
        words('name', 'On the lid', 'Lenore', 10),
        color('box', 'Coffin', NIGHT),
        color('lining', 'Lining', LILAC),
        color('trim', 'Trim', CREAM),
    ],
)
def coffin_trinket_box(p):
    outer = soften(shape('coffin', 999, p.long), 2, 0)
    w = p.long / 40
    box_ = cake(
        [
            (outer, 0, p.high, 'Coffin', {'foot': 1}),
            (offset(outer, -2.6), 2, 999, None),
            (offset(outer, -2.6), 2, 3.2, 'Lining'),
        ],
        {'Coffin': p.box, 'Lining': p.lining},
    )
    name = move(text(p.name, w * 4, 'luckiest-guy', fit=(w * 14, w * 5)), 0, w * 9)
    cross = union(move(rect(w * 2.2, w * 18, 0.6), 0, -w * 4), move(rect(w * 8, w * 2.2, 0.6), 0, -w * 0.4))
    plug = offset(outer, -2.9)
    lid = cake(
        [
            (offset(outer, 1), 0, 3, 'Coffin', {'top': 0.6}),
            (offset(outer, -4), 3, 5, 'Coffin', {'top': 1}),
            (diff(offset(outer, -1), offset(outer, -2.6)), 3, 4, 'Trim'),
            (cross, 5, 6.6, 'Trim', {'top': 0.5}),
            (name, 5, 6.4, 'Trim'),
        ],
        {'Coffin': p.box, 'Trim': p.trim},
    )
    lip = cake([(diff(plug, offset(plug, -2)), 0, 4, 'Coffin')], {'Coffin': p.box})
    far = np.ptp(outer[0][:, 0]) + 8
    leaning = moved(on_plate(turned(lid, 'y', 66)), far * 0.74)
    rings = ring_prop(0, p.long * 0.14, 5, 10, RED, 20) + ring_prop(2, -p.long * 0.14, 5, 9, TEAL, -30)
    return box_ + moved(lid, far) + moved(lip, 2 * far), box_ + rings + leaning


@part(
    id='skeleton_hand_stand',
    name='Skeleton hand',
    **HALLOWEEN,
    look={'tilt': 12, 'turn': 20},
    blurb="A bony hand rises from the grave and holds your rings, a cookie or your phone's earbuds.",
    settings=[
        number('high', 'Height', 130, 80, 190, 5, 'mm'),
        select('pose', 'Fingers', 'open', {'open': 'Open', 'rock': 'Rock on'}),
        color('bone', 'Bones', BONE),
        color('earth', 'Grave', '#4b3a31'),
    ],
)
def skeleton_hand_stand(p):
    bones = []
    wrist = [rod_ for s in (-1, 1) for rod_ in [f.rod((s * 6, 0, 8), (s * 6, 0, 40), 4.4, 4.8)]]
    knob = [f.ball((x, 0, 47), 5.2) for x in (-9, 0, 9)]
    tips = []
    for i, (x, long, lean) in enumerate(((-16, 0.88, -13), (-6, 1, -4), (5, 0.97, 5), (15, 0.78, 15))):
        a = np.radians(lean)
        way = np.array([np.sin(a), 0, np.cos(a)])
        start = np.array([x * 0.6, 0, 52.0])
        folded = p.pose == 'rock' and i in (1, 2)
        lengths = [22, 17 * long, 12 * long, 9 * long]
        for j, n in enumerate(lengths):
            if j and folded:
                # The fingertip lies on the palm and supports the knuckle while it prints.
                way = np.array([(0, -0.94, 0.34), (0, 0.58, -0.82), (0, 0.58, -0.82)][j - 1])
            elif j:
                way = way + (0, -0.07, 0)
            end = start + way * n
            r = 3.5 - 0.35 * j
            bones.append(
                f.blend(1.5, f.rod(start, end, r * 0.78), f.ball(start, r * 1.22), f.ball(end, r * 1.1))
            )
            start = end + way * 1.4
        tips.append(start)
    thumb = [np.array(q, float) for q in ((-12, -2, 50), (-25, -6, 60), (-34, -10, 74), (-38, -13, 86))]
    for j in range(3):
        r = 3.8 - 0.4 * j
        bones.append(
            f.blend(
                1.5,
                f.rod(thumb[j], thumb[j + 1], r * 0.78),
                f.ball(thumb[j], r * 1.2),
                f.ball(thumb[j + 1], r * 1.1),
            )
        )
    hand = f.blend(1, *wrist, *knob, *bones)
    out = [f.skin('Bones', p.bone, hand, (-46, -34, 5), (36, 12, 124), 1)]
    heap = f.above(f.rough(f.egg((0, 0, 0), (35, 30, 15)), 1.6, 9, 4))
    out.append(f.skin('Grave', p.earth, heap, (-42, -38, 0), (42, 38, 22), 1.2))
    k = p.high / 120
    rings = [
        tube(
            'Ring',
            MUSTARD,
            np.column_stack(
                [
                    -1 + 5 * np.cos(np.linspace(0, 6.28, 25)[:-1]),
                    5 * np.sin(np.linspace(0, 6.28, 25)[:-1]) - 1,
                    np.full(24, 84),
                ]
            ),
            1.2,
            10,
            closed=True,
        )
    ]
    return scaled(out, k), scaled(out + (rings if p.pose == 'open' else []), k)


@part(
    id='tombstone_yard_sign',
    name='Tombstone yard sign',
    **HALLOWEEN,
    note='Outdoors print it in PETG or ASA.',
    look={'tilt': 12, 'turn': 18},
    blurb='A weathered gravestone with your own inscription and two stakes for the lawn.',
    settings=[
        words('top', 'First line', 'R.I.P.', 12),
        words('name', 'Name', 'Ben Dover', 18),
        words('line', 'Last line', 'too much candy', 24),
        number('high', 'Height', 190, 120, 240, 5, 'mm'),
        color('stone', 'Stone', GREY),
        color('ink', 'Inscription', INK),
    ],
)
def tombstone_yard_sign(p):
    h = p.high * 0.74
    w = h * 0.8
    stone = union(
        move(rect(w, h * 0.7), 0, h * 0.35),
        move(circle(w * 0.4), 0, h * 0.64),
        both(move(circle(w * 0.1), w * 0.4, h * 0.7)),
    )
    chips = [
        polygon([(w * 0.5, h * 0.5), (w * 0.44, h * 0.46), (w * 0.52, h * 0.42)]),
        polygon([(-w * 0.52, h * 0.3), (-w * 0.45, h * 0.26), (-w * 0.52, h * 0.2)]),
    ]
    crack = stroke(
        [(w * 0.16, h * 1.1), (w * 0.2, h * 0.96), (w * 0.13, h * 0.9), (w * 0.19, h * 0.83)], [2.6, 2.2, 1.4]
    )
    stone = diff(soften(stone, 1, 3), *chips, crack)
    line = lambda s, y, size, face: move(text(s, size, face, fit=(w * 0.82, size * 1.3), thick=0.15), 0, y)
    skull, holes = drawing('skull', h * 0.17)
    marks = union(
        line(p.top, h * 0.6, h * 0.14, 'luckiest-guy'),
        line(p.name, h * 0.4, h * 0.1, 'lobster'),
        line(p.line, h * 0.24, h * 0.055, 'montserrat'),
        move(diff(skull, holes), 0, h * 0.83),
    )
    stakes = both(
        move(
            polygon([(-5, 4), (5, 4), (4, -p.high * 0.2), (0, -p.high * 0.26), (-4, -p.high * 0.2)]), w * 0.28
        )
    )
    grass = union(
        *[
            polygon([(x - 4, -1), (x + 4, -1), (x + q, g)])
            for x, q, g in zip(np.linspace(-w * 0.5, w * 0.5, 15), (2, -2, 3) * 5, (12, 18, 9, 15, 11) * 3)
        ],
        rect(w * 1.06, 5),
    )
    return cake(
        [
            (stakes, 0, 5, 'Stone', {'top': 1}),
            (stone, 0, 6, 'Stone', {'top': 1.6}),
            (marks, 4.8, 99, None),
            (marks, 4.2, 5.2, 'Inscription'),
            (grass, 0, 8, 'Grass', {'top': 0.6}),
        ],
        {'Stone': p.stone, 'Inscription': p.ink, 'Grass': GREEN},
    ), stand(
        cake(
            [
                (stone, 0, 6, 'Stone', {'top': 1.6}),
                (marks, 4.8, 99, None),
                (marks, 4.2, 5.2, 'Inscription'),
                (inter(grass, move(rect(999, 200), 0, 100)), 0, 8, 'Grass', {'top': 0.6}),
            ],
            {'Stone': p.stone, 'Inscription': p.ink, 'Grass': GREEN},
        )
    )


@part(
    id='halloween_door_sign',
    name='Halloween door sign',
    **HALLOWEEN,
    look={'tilt': 64, 'turn': 8},
    blurb="A full moon, a witch's hat and your words: the neighborhood knows where to ring.",
    settings=[
        words('top', 'Above', 'TRICK OR TREAT', 22),
        words('low', 'Below', '', 18, sample='The Millers'),
        select(
            'icon',
            'Picture',
            'pumpkin',
            {
                'pumpkin': 'Pumpkin',
                'witch_hat': 'Witch hat',
                'ghost': 'Ghost',
                'cauldron': 'Cauldron',
                'cat': 'Black cat',
            },
        ),
        number('wide', 'Width', 180, 110, 240, 5, 'mm'),
        color('board', 'Sign', INK),
        color('moon', 'Moon and words', MUSTARD),
        color('icon_color', 'Picture', ORANGE),
    ],
)
def halloween_door_sign(p):
    r = p.wide / 2
    plate = circle(r)
    region, lines = drawing(p.icon, r * 0.86)
    long = max(len(p.top), 8)
    # The text is below the two holes at the upper edge of the sign.
    top = r - 9.5
    high = top * min(0.187, 2.9 / long)
    above = lettering(p.top, top - high, high, 'luckiest-guy') if p.top.strip() else []
    band = soften(
        polygon(
            [
                (-r * 1.02, -r * 0.76),
                (r * 1.02, -r * 0.76),
                (r * 0.9, -r * 0.57),
                (r * 1.02, -r * 0.38),
                (-r * 1.02, -r * 0.38),
                (-r * 0.9, -r * 0.57),
            ]
        ),
        1,
        0,
    )
    name = move(text(p.low, r * 0.2, 'pacifico', fit=(r * 1.6, r * 0.3), thick=0.2), 0, -r * 0.57)
    bats = [
        move(spin(shape('bat', r * 0.3), a), x * r, y * r)
        for a, x, y in ((18, -0.62, 0.1), (-14, 0.62, 0.16))
    ]
    moon = move(circle(r * 0.5), 0, r * 0.1)
    layers = [
        (plate, 0, 4, 'Sign', {'foot': 0.4, 'top': 1.2}),
        (diff(circle(r - 3), circle(r - 5)), 4, 5, 'Words'),
        (moon, 4, 5, 'Words'),
        (above, 4, 5.6, 'Words'),
        (move(region, 0, r * 0.1), 4, 7, 'Picture', {'top': 0.6}),
        (move(lines, 0, r * 0.1), 5.4, 99, None),
        (bats, 4, 5.6, 'Words'),
        (band, 0, 7, 'Picture', {'top': 0.8}),
        (name, 7, 8.2, 'Sign', {'top': 0.3}),
        (both(move(circle(2.2), r * 0.2, np.sqrt((r - 6) ** 2 - (r * 0.2) ** 2))), -1, 99, None),
    ]
    return cake(layers, {'Sign': p.board, 'Words': p.moon, 'Picture': p.icon_color})


@part(
    id='sugar_skull_plaque',
    name='Sugar skull',
    **HALLOWEEN,
    look={'tilt': 64, 'turn': 10},
    blurb='A bright sugar skull full of flowers for the Day of the Dead, the wall or the altar.',
    note='Hangs on a small nail, which goes into the hole behind.',
    settings=[
        number('high', 'Height', 170, 100, 240, 5, 'mm'),
        words('name', 'Name on the forehead', '', 12, placeholder='e.g. Abuela'),
        color('skull', 'Skull', '#f8f2e4'),
        color('one', 'Flowers', RED),
        color('two', 'Leaves', TEAL),
        color('three', 'Dots', MUSTARD),
        color('ink', 'Eyes', NIGHT),
    ],
)
def sugar_skull_plaque(p):
    k = p.high / 168
    skull = half(
        [
            (0, 85),
            (34, 79),
            (56, 54),
            (60, 22),
            (52, -6),
            (42, -22),
            (36, -40),
            (34, -68),
            (20, -80),
            (0, -82),
        ],
        10,
    )
    sockets = both(move(wave(18, 9, 5), 25, 10))
    eyes = both(move(circle(11), 25, 10))
    nose = both(move(spin(shape('drop', 99, 19), -14), 5, -18))
    teeth = union(move(rect(54, 2.4, 1), 0, -52), *[move(rect(2, 22, 1), x, -52) for x in range(-24, 25, 8)])
    crown = [move(shape('flower', s), x, y) for s, x, y in ((31, 0, 52), (22, -27, 50), (22, 27, 50))]
    leaves = both(
        union(
            move(spin(shape('leaf', 99, 26), -70), 44, 38),
            move(spin(shape('leaf', 99, 20), 30), 12, 74),
            move(spin(shape('leaf', 99, 20), -50), 39, 59),
        )
    )
    chin = union(move(shape('heart', 13), 0, -72), both(move(circle(2.4), 12, -72)))
    dots = both(
        union(
            *[
                move(circle(2.2), 25 + 26 * np.cos(a), 10 + 26 * np.sin(a))
                for a in np.linspace(-2.4, 1.2, 10)
            ],
            move(shape('flower', 14), 42, -16),
        )
    )
    curls = both(
        union(
            stroke(curve([(38, -36), (28, -32), (26, -40), (32, -42)]), 2),
            stroke(curve([(5, 30), (9, 36), (4, 40), (1, 36)]), 2),
        )
    )
    name = move(text(p.name, 9, 'pacifico', fit=(58, 11), thick=0.2), 0, 31)
    middles = [move(circle(s), x, y) for s, x, y in ((5, 0, 52), (3.6, -27, 50), (3.6, 27, 50))]
    layers = [
        (skull, 0, 4, 'Skull', {'lift': dome(3, 22), 'foot': 0.4}),
        (diff(sockets, offset(name, 1.5)), 0, 8, 'Flowers', {'top': 0.6}),
        (eyes, 0, 9, 'Eyes', {'top': 0.8}),
        (nose, 0, 7.4, 'Eyes'),
        (inter(teeth, offset(skull, -2)), 0, 7.6, 'Eyes'),
        (leaves, 0, 8, 'Leaves', {'top': 0.6}),
        (crown, 0, 9.4, 'Flowers', {'top': 0.7}),
        (middles, 0, 10.6, 'Dots', {'top': 0.7}),
        (chin, 0, 7.8, 'Flowers'),
        (dots, 0, 8, 'Dots'),
        (
            curls if not name else both(stroke(curve([(38, -36), (28, -32), (26, -40), (32, -42)]), 2)),
            0,
            7.8,
            'Leaves',
        ),
        (name, 0, 8, 'Eyes'),
        (move(circle(2 / k), 0, 61), -1, 3 / k, None),
    ]
    return scaled(
        cake(layers, {'Skull': p.skull, 'Flowers': p.one, 'Leaves': p.two, 'Dots': p.three, 'Eyes': p.ink}), k
    )


@part(
    id='cauldron_candy_bowl',
    name='Cauldron candy bowl',
    **HALLOWEEN,
    note='For wrapped candy; put a napkin in for anything else. Supports help below the drips.',
    look={'tilt': 24, 'turn': 18},
    blurb='A bubbling cauldron with slime over its rim. Fill it with candy before the doorbell rings.',
    settings=[
        number('wide', 'Width', 140, 90, 200, 5, 'mm'),
        check('slime', 'Slime', True),
        color('pot', 'Cauldron', '#3a3b4a'),
        color('slime_color', 'Slime', '#8fc94a'),
        color('handle', 'Handles', GREY),
    ],
)
def cauldron_candy_bowl(p):
    pot = lathe('Cauldron', p.pot, cup([(31, 0), (58, 27), (64, 50), (53, 74), (56, 82)], 3, 3), 112)
    feet = [
        f.skin(
            'Cauldron',
            p.pot,
            f.above(f.rod((38 * np.cos(a), 38 * np.sin(a), 20), (46 * np.cos(a), 46 * np.sin(a), 3), 9, 6)),
            (-60, -60, 0),
            (60, 60, 32),
            1.3,
        )
        for a in np.radians((30, 150, 270))
    ]
    t = np.linspace(0, 2 * np.pi, 33)[:-1]
    loops = [
        tube(
            'Handles',
            p.handle,
            np.column_stack([np.full(32, s * 64.0), 10 * np.cos(t), 56 + 10 * np.sin(t)]),
            2.6,
            12,
            closed=True,
        )
        for s in (-1, 1)
    ]
    out = [pot, *feet, *loops]
    if p.slime:
        rim = f.chain(
            np.column_stack([54.6 * np.cos(t), 54.6 * np.sin(t), np.full(32, 82.0)]).tolist()
            + [(54.6, 0, 82)],
            [4.4],
        )
        drops = [
            f.chain(
                [
                    (r * np.cos(a), r * np.sin(a), z)
                    for r, z in ((56, 82), (56, 74), (57, 74 - n * 0.5), (60.5, 74 - n))
                ],
                [4.6, 4, 5],
            )
            for a, n in (
                (-1.9, 16),
                (-1.5, 8),
                (-1.1, 20),
                (-0.6, 11),
                (0.2, 16),
                (1.0, 9),
                (1.9, 15),
                (2.7, 10),
                (3.5, 18),
                (3.95, 8),
            )
        ]
        out.append(f.skin('Slime', p.slime_color, f.blend(3, rim, *drops), (-70, -70, 44), (70, 70, 90), 1.5))
    k = p.wide / 134
    rng = np.random.default_rng(5)
    sweets = [
        ball(
            'Candy',
            (ORANGE, PURPLE, MUSTARD, RED, '#8fc94a')[i % 5],
            (q * np.cos(a), q * np.sin(a), 76 + 8 * rng.random() + (46 - q) * 0.2),
            (8, 8, 6),
            14,
        )
        for i, (q, a) in enumerate(zip(46 * np.sqrt(rng.random(46)), rng.uniform(0, 6.28, 46)))
    ]
    return scaled(out, k), scaled(out + sweets, k)


@part(
    id='potion_bottle_set',
    name='Potion bottles',
    **HALLOWEEN,
    note='Decoration only: the bottles are no vessels for drinks.',
    look={'tilt': 14, 'turn': 14},
    blurb='Three bottles with corks and labels in your own words: poison, love and giggles.',
    settings=[
        words('one', 'First label', 'POISON', 10),
        words('two', 'Second label', 'LOVE', 10),
        words('three', 'Third label', 'GIGGLES', 10),
        number('high', 'Tallest bottle', 100, 60, 150, 5, 'mm'),
        color('tint', 'First bottle', PURPLE),
        color('tint_two', 'Second bottle', RED),
        color('tint_three', 'Third bottle', '#5f9f4a'),
    ],
)
def potion_bottle_set(p):
    shapes = [
        ([(22, 0), (25, 6), (25, 44), (20, 56), (9, 66), (8.4, 80)], 25, 26, 10),
        ([(12, 0), (27, 14), (29, 28), (20, 44), (9, 54), (8.4, 64)], 28.6, 27, 6),
        ([(27, 0), (25, 14), (16, 38), (9, 54), (8.4, 68)], 24.4, 17, -8),
    ]
    out = []
    for i, ((line, r, z, _), word, tint) in enumerate(
        zip(shapes, (p.one, p.two, p.three), (p.tint, p.tint_two, p.tint_three))
    ):
        top = line[-1][1]
        name = f'Bottle {i + 1}'
        smooth = curve(line, 8)
        glass = lathe(name, tint, cup(line, 2, 2.4), 64)
        lip = lathe(
            name, tint, [(6.6, top - 6.6), (8, top - 6.6), (11, top - 3.6), (11, top), (6.6, top)], 40
        )
        cork = lathe(
            'Corks', WOOD, [(0, top - 1), (7.4, top - 1), (7.8, top + 8), (7, top + 9), (0, top + 9)], 32
        )
        wall = lambda q, s=smooth: np.interp(q, s[:, 1], s[:, 0])
        label = rect(34, 19, 3)
        glyph = text(word, 9, 'luckiest-guy', fit=(28, 10))
        tag = stick(
            cake(
                [(label, 0, 1.2, 'Labels', {'top': 0.3}), (glyph, 1.2, 2, 'Words')],
                {'Labels': CREAM, 'Words': INK},
            ),
            wall,
            z,
        )
        skull = (
            stick(cake([(diff(*drawing('skull', 11)), 0, 1.6, 'Words')], {'Words': CREAM}), wall, z + 17)
            if i == 0
            else []
        )
        out.append([glass, lip, cork, *tag, *skull])
    return scaled(row(out, 7), p.high / 89)


@part(
    id='spellbook_box',
    name='Spellbook box',
    **HALLOWEEN,
    look={'tilt': 34, 'turn': 26},
    blurb='Looks like an old book of spells, opens like a box. For cards, dice and secrets.',
    note='Glue the rim under the lid.',
    settings=[
        words('title', 'Title', 'SPELLS', 12),
        number('wide', 'Width', 90, 80, 140, 5, 'mm'),
        number('high', 'Height', 34, 22, 60, 2, 'mm'),
        select(
            'icon',
            'Emblem',
            'moon',
            {'moon': 'Moon', 'skull': 'Skull', 'sun': 'Sun', 'cat': 'Cat', 'raven': 'Raven'},
        ),
        color('cover', 'Cover', PURPLE),
        color('pages', 'Pages', CREAM),
        color('trim', 'Emblem', MUSTARD),
    ],
)
def spellbook_box(p):
    w = p.wide
    d = w * 1.34
    cover = rect(w, d, 3)
    inner = move(rect(w - 7, d - 8, 1.5), 1.5)
    grooves = [
        (diff(offset(inner, 1), offset(inner, -0.6)), z, z + 0.8, None) for z in np.arange(5, p.high - 1, 2.4)
    ]
    spine = move(rect(5, d, 2), -w / 2 + 1.6)
    lower = cake(
        [
            (cover, 0, 3, 'Cover', {'foot': 0.6}),
            (inner, 3, p.high, 'Pages'),
            *grooves,
            (spine, 3, p.high, 'Cover'),
            (offset(inner, -3), 3, 999, None),
        ],
        {'Cover': p.cover, 'Pages': p.pages},
    )
    corners = both(
        union(
            *[
                move(
                    polygon([(0, 0), (-w * 0.2, 0), (0, -w * 0.2)])
                    if s > 0
                    else polygon([(0, 0), (-w * 0.2, 0), (0, w * 0.2)]),
                    w / 2,
                    s * d / 2,
                )
                for s in (-1, 1)
            ]
        )
    )
    corners = inter(corners, cover)
    disc = move(circle(w * 0.28), 0, w * 0.1)
    icon = move(shape(p.icon, w * 0.36), 0, w * 0.1)
    title = move(text(p.title, w * 0.13, 'luckiest-guy', fit=(w * 0.74, w * 0.16)), 0, -w * 0.38)
    lid = cake(
        [
            (cover, 0, 3, 'Cover', {'top': 0.6}),
            (corners, 0, 4, 'Emblem', {'top': 0.4}),
            (diff(disc, offset(disc, -2)), 3, 4.4, 'Emblem'),
            (icon, 3, 4.8, 'Emblem', {'top': 0.4}),
            (title, 3, 4.4, 'Emblem'),
        ],
        {'Cover': p.cover, 'Emblem': p.trim},
    )
    plug = offset(inner, -3.3)
    lip = cake([(diff(plug, offset(plug, -1.8)), 0, 5, 'Cover')], {'Cover': p.cover})
    up = moved(lid + moved(lip, 0, 0, -4.6), 0, 0, p.high)
    return lower + moved(lid, w + 8) + moved(lip, 0, -d - 6), lower + up
