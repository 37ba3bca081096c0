"""Planters for the home: with faces, hands and shells, for walls, hanging or self-watering."""

import numpy as np
from kit import field as f
from kit import props
from kit.cake import cake, dome
from kit.colors import BLUSH, BROWN, CREAM, GREY, INK, MOSS, MUSTARD, TEAL, WOOD
from kit.heal import healed
from kit.outline import arc, circle, curve, ngon, polygon, rect, stroke
from kit.outlines import shape
from kit.place import moved, scaled, stand, stick, turned
from kit.solid import ball, lathe, loft, mitred, rod, tube
from kit.text import text
from kit.vessel import gem, planter
from kit.work import both, diff, inter, move, offset, spin, union

from .registry import part
from .settings import check, color, number, select
from .settings import text as words


def greenery(radius, z, high=0.0):
    """For pictures: soil and a plant at height z."""
    plant = props.leaves(high) if high else props.succulent(radius * 1.05)
    return props.soil(radius, z) + moved(plant, 0, 0, z)


@part(
    id='self_watering_herb_trough',
    name='Self-watering herb trough',
    cat='home',
    sub='Planters',
    blurb='Basil, mint and chives drink what they need for a week. Cotton cords draw the water up from the tank; you fill it through the corner.',
    note='PETG, with three walls or more so that the tank stays tight. Pull a cotton cord through each hole in the liner.',
    settings=[
        words('label', 'Label', 'Herbs', 14),
        number('long', 'Length', 210, 150, 240, 5, 'mm'),
        number('tank', 'Tank height', 30, 20, 50, 2, 'mm'),
        color('outer', 'Trough', TEAL),
        color('inner', 'Liner', CREAM),
    ],
    look={'tilt': 24, 'turn': 20},
)
def self_watering_herb_trough(p):
    wide, high = 86, p.tank + 62
    outer = rect(p.long, wide, 16)
    posts = union(
        *[move(circle(5), x, y) for x in np.linspace(-p.long / 2 + 26, p.long / 2 - 26, 4) for y in (-24, 24)]
    )
    tank = cake(
        [
            (outer, 0, high, 'Trough', {'foot': 1, 'top': 1}),
            (offset(outer, -2.8), 2.6, high + 1, None),
            (posts, 2, p.tank, 'Trough'),
        ],
        {'Trough': p.outer},
    )
    corner = move(circle(17), p.long / 2 - 9, wide / 2 - 9)
    inner = diff(offset(outer, -3.2), corner)
    wicks = union(*[move(circle(3), x, 0) for x in np.linspace(-p.long / 3, p.long / 3, 3)])
    deep = 68
    liner = cake(
        [
            (inner, 0, deep, 'Liner', {'top': 0.8}),
            (offset(inner, -2), 2.4, deep + 1, None),
            (wicks, -1, 9, None),
        ],
        {'Liner': p.inner},
    )
    ribs = union(
        *[move(rect(2.2, high - 16, 1), x, high / 2) for x in np.arange(-p.long / 2 + 20, p.long / 2 - 19, 7)]
    )
    word = text(p.label, 22, 'lobster', fit=(p.long * 0.6, 30), thick=0.2)
    plate = offset(word, 5) if word else []
    front = [(diff(ribs, move(plate, 0, high / 2)) if word else ribs, 0, 1.4, 'Trough', {'top': 0.5})]
    art = cake(
        [*front, (move(word, 0, high / 2), 0, 1.8, 'Letters')], {'Trough': p.outer, 'Letters': p.inner}
    )
    tank += stand(art, 0, -wide / 2 + 0.4)
    earth = cake([(offset(inner, -2), 8, deep - 6, 'Soil')], {'Soil': '#4a3427'})
    herbs = [
        b
        for i, x in enumerate((-0.32, 0, 0.3))
        for b in moved(
            props.leaves(62 + 14 * (i % 2), ('#5c9a4b', '#3f7f49', '#7fae58')[i], 16), x * p.long, 0, deep - 7
        )
    ]
    return tank + moved(liner, 0, wide + 8), tank + moved(liner + earth + herbs, 0, 0, p.tank)


@part(
    id='wick_fed_diamond_pot',
    name='Wick-fed diamond pot',
    cat='home',
    sub='Planters',
    blurb='A pot cut like a gemstone that sits on its own water bowl. A cotton cord waters the plant while you are away.',
    note='The lid lies on the bowl, its rim inside, and carries the pot. Pull a cotton cord through both holes. PETG stays tight best.',
    settings=[
        number('wide', 'Width', 100, 70, 150, 5, 'mm'),
        number('facets', 'Facets around', 7, 6, 12),
        number('high', 'Pot height', 75, 60, 130, 5, 'mm'),
        color('pot', 'Pot', BLUSH),
        color('bowl', 'Water bowl', TEAL),
    ],
    look={'tilt': 20, 'facets': True},
    fits='Pot, Bowl, Lid',
)
def wick_fed_diamond_pot(p):
    r, h = p.wide / 2, p.high
    line = [(r * 0.6, 0), (r * 1.02, h * 0.42), (r * 0.98, h * 0.74), (r * 0.78, h)]
    pot = opened(line, p.facets, p.pot)
    bowl = gem('Bowl', p.bowl, [(r * 0.6, 0), (r * 0.86, 18), (r * 0.8, 34)], p.facets, 3)
    # A lid whose rim reaches into the bowl. A loose ring would slip off the edge, together with the pot.
    edge = spin(ngon(p.facets, r * 0.8, flat=False), 90)
    # The bowl's facets fold inwards below its edge, so the rim must be smaller than the edge.
    a = np.pi / p.facets
    rim = circle(0.87 * (r * 0.8 - 3.3) * np.cos(a) + 0.13 * (r * 0.86 - 3.3) * np.cos(2 * a) - 0.3)
    lid = cake(
        [
            (diff(edge, circle(r * 0.2)), 0, 3, 'Lid', {'foot': 0.4}),
            (diff(rim, offset(rim, -2.4)), 3, 5, 'Lid'),
        ],
        {'Lid': p.pot},
    )
    plant = (
        props.soil(r * 0.62, h - 7)
        + moved(props.leaves(r * 1.7, '#4f8f4d', 16), 0, 0, h - 8)
        + moved(props.succulent(r * 0.9, '#8db85a'), 0, 0, h - 4)
    )
    up = moved(pot + plant, 0, 0, 37) + [bowl] + moved(turned(lid, 'x', 180), 0, 0, 37)
    return pot + [bowl.moved(2 * r + 8)] + moved(lid, 0, 2 * r + 4), up


def opened(line, sides, tint):
    """A pot like `gem`, but its floor has a hole for the wick."""
    rows = [(r, z, k) for k, (r, z) in enumerate(line)]
    rows += [(r - 4.4, z, k) for r, z, k in rows[::-1]]
    a = np.arange(sides) * 2 * np.pi / sides
    rings = [
        np.column_stack(
            [r * np.cos(a - k * np.pi / sides), r * np.sin(a - k * np.pi / sides), np.full(sides, z)]
        )
        for r, z, k in rows
    ]
    body = loft('Pot', tint, rings, closed=True)
    body.points, body.faces = healed(body.points, body.faces)
    r = line[0][0]
    floor = spin(ngon(sides, r - 1.5, flat=False), 90)
    return [body, *cake([(diff(floor, circle(3)), 0, 3, 'Pot')], {'Pot': tint})]


@part(
    id='wall_propagation_tubes',
    name='Wall propagation tubes',
    cat='home',
    sub='Planters',
    blurb='A little wall shelf for glass tubes, where cuttings grow roots that you can watch.',
    note='For glass tubes with a rim, which rests on the shelf. Hang it with two screws.',
    settings=[
        number('tubes', 'Tubes', 3, 1, 5),
        number('tube', 'Tube width', 25, 15, 35, 1, 'mm'),
        select('style', 'Back', 'arch', {'arch': 'Arches', 'cloud': 'Soft hills', 'plain': 'Straight'}),
        color('shelf', 'Shelf', WOOD),
    ],
    look={'tilt': 12, 'turn': 24, 'wall': True},
)
def wall_propagation_tubes(p):
    step, t = p.tube + 20, p.tube
    # Limit the number of tubes to what fits on a print bed.
    tubes = min(p.tubes, int(245 / step))
    wide = tubes * step + 8
    xs = (np.arange(tubes) - (tubes - 1) / 2) * step
    top = {
        'arch': lambda x: union(move(rect(step + 8, 44), x, 22), move(circle(step / 2 + 4), x, 44)),
        'cloud': lambda x: move(circle(step * 0.72, squash=1.4), x, 34),
        'plain': lambda x: move(rect(step + 8, 62, 5), x, 31),
    }[p.style]
    back = inter(union(*[top(x) for x in xs], move(rect(wide, 20), 0, 10)), move(rect(wide, 300), 0, 150))
    screws = union(*[move(circle(2.3), x, 46) for x in ([xs[0], xs[-1]] if tubes > 1 else [0])])
    board = stand(cake([(back, 0, 5, 'Shelf', {'top': 0.8}), (screws, -1, 9, None)], {'Shelf': p.shelf}))
    seat = move(rect(wide, t + 20, 6), 0, -(t + 20) / 2)
    holes = union(*[move(circle(t / 2 + 0.5), x, -t / 2 - 10) for x in xs])
    shelf = cake([(seat, 0, 7, 'Shelf', {'top': 1, 'foot': 0.5}), (holes, -1, 9, None)], {'Shelf': p.shelf})
    glass = lathe(
        'Glass',
        '#cfe6e6',
        [
            (0, -80 + t / 2),
            *[(t / 2 * np.sin(a), -80 + t / 2 - t / 2 * np.cos(a)) for a in np.linspace(0.1, 1.57, 8)],
            (t / 2, 7),
            (t / 2 + 2, 7.5),
            (t / 2 + 2, 9),
            (0, 9),
        ],
        40,
    )
    out = []
    for i, x in enumerate(xs):
        out += moved([glass, *moved(props.leaves(58 - 9 * (i % 2), '#4f8f4d', 5), 0, 0, 6)], x, -t / 2 - 10)
    return board + shelf, board + shelf + out


@part(
    id='macrame_look_hanging_planter',
    name='Macrame-look hanging planter',
    cat='home',
    sub='Planters',
    blurb='A bowl in a net of knotted cord, all printed. Thread three strings through the loops and hang it in the window.',
    note='Up to 1 kg with its plant and water. Use a hook that is screwed in.',
    settings=[
        number('wide', 'Width', 120, 80, 170, 5, 'mm'),
        number('knots', 'Knots around', 9, 6, 15, 3),
        check('drain', 'Drain holes', False),
        color('pot', 'Bowl', TEAL),
        color('cord', 'Cord', CREAM),
    ],
    look={'tilt': 8, 'turn': 10, 'wall': True},
)
def macrame_look_hanging_planter(p):
    r = p.wide / 2
    h = r * 1.35
    line = [(r * 0.5, 0), (r * 0.9, h * 0.3), (r, h * 0.62), (r * 0.92, h)]
    fine = curve(line, 10)
    radius = lambda z: np.interp(z, fine[:, 1], fine[:, 0])
    bowl = planter('Bowl', p.pot, line, 3, p.drain)
    out, n = [], p.knots
    t = np.linspace(0, 1, 30)
    for s in (-1, 1):
        for i in range(n):
            z = 3 + (h - 8) * t
            a = 2 * np.pi * i / n + s * t * 2 * np.pi / n * 1.5
            q = radius(z) + 0.6
            out.append(tube('Cord', p.cord, np.column_stack([q * np.cos(a), q * np.sin(a), z]), 1.7, 10))
    for k in range(1, 4):
        # Knots where the cords cross
        z = 3 + (h - 8) * k / 3
        for i in range(n):
            a = 2 * np.pi * i / n + k / 3 * 2 * np.pi / n * 1.5
            out.append(
                ball(
                    'Cord', p.cord, ((radius(z) + 1.2) * np.cos(a), (radius(z) + 1.2) * np.sin(a), z), 3.4, 14
                )
            )
    ring = cake(
        [
            (
                diff(circle(radius(h) + 2.5), circle(radius(h) - 3)),
                h - 4,
                h + 1.6,
                'Cord',
                {'top': 1.2, 'foot': 2},
            )
        ],
        {'Cord': p.cord},
    )
    ears = [
        b
        for i in range(3)
        for b in turned(
            moved(
                turned(
                    stand(
                        cake(
                            [(diff(move(circle(7), 0, h + 4), move(circle(3), 0, h + 5)), 0, 4, 'Cord')],
                            {'Cord': p.cord},
                        ),
                        0,
                        2,
                    ),
                    'z',
                    90,
                ),
                radius(h) - 1,
            ),
            'z',
            90 + 120 * i,
        )
    ]
    top = h + r * 2.3
    cords = [
        tube(
            'String',
            CREAM,
            [((radius(h) - 1) * np.cos(a), (radius(h) - 1) * np.sin(a), h + 5), (0, 0, top)],
            1.1,
            8,
        )
        for a in np.radians((90, 210, 330))
    ]
    bead = [ball('Bead', WOOD, (0, 0, top - 4), 6, 24)]
    return bowl + out + ring + ears, bowl + out + ring + ears + cords + bead + greenery(
        r * 0.88, h - 6, r * 1.2
    )


@part(
    id='sleeping_face_planter',
    name='Sleeping face planter',
    cat='home',
    sub='Planters',
    blurb='A calm face with closed eyes; whatever you plant becomes its hair.',
    settings=[
        number('wide', 'Width', 100, 60, 150, 5, 'mm'),
        select('mouth', 'Mouth', 'lips', {'lips': 'Lips', 'smile': 'Smile'}),
        check('cheeks', 'Rosy cheeks', True),
        check('drain', 'Drain hole', True),
        color('pot', 'Face', '#e9c9a8'),
        color('ink', 'Lashes', BROWN),
        color('lips', 'Lips and cheeks', '#d4695c'),
    ],
    look={'tilt': 10, 'turn': 14},
)
def sleeping_face_planter(p):
    line = [(32, 0), (44, 18), (50, 50), (46, 92)]
    fine = curve(line, 10)
    radius = lambda z: np.interp(z, fine[:, 1], fine[:, 0])
    pot = planter('Face', p.pot, line, 3.4, p.drain)
    eye = curve([(9, 0), (13, -4), (19, -5.4), (25, -4), (29, 1)])
    lashes = [
        stroke([(x, y), (x * 1.06 + (x - 19) * 0.3, y - 6)], [2, 1.3])
        for x, y in ((12.5, -3.4), (17, -5), (21.6, -5), (26, -3))
    ]
    brow = stroke(curve([(9, 14), (18, 18.4), (29, 14)]), [3, 2.6, 1.6])
    lids = both(union(stroke(eye, 2.6), *lashes, brow))
    mouth = shape('lips', 22) if p.mouth == 'lips' else stroke(curve([(-11, 3), (0, -4), (11, 3)]), 2.8)
    face = [
        (move(lids, 0, 56), 0, 1.8, 'Lashes', {'top': 0.6}),
        (move(mouth, 0, 24), 0, 3, 'Lips', {'lift': dome(2)} if p.mouth == 'lips' else {'top': 0.8}),
    ]
    if p.cheeks:
        face.append((both(move(circle(5.4), 28, 33)), 0, 1.2, 'Lips', {'top': 0.6}))
    face = stick(cake(face, {'Lashes': p.ink, 'Lips': p.lips}), radius)
    nose = f.blend(
        4,
        f.rod((0, -49, 58), (0, -53, 43), 2.4, 4),
        f.egg((-4.4, -49, 41.6), (3.8, 4, 3.2)),
        f.egg((4.4, -49, 41.6), (3.8, 4, 3.2)),
    )
    nose = f.skin(
        'Face',
        p.pot,
        f.cut(nose, lambda q: np.hypot(q[:, 0], q[:, 1]) - 47),
        (-12, -62, 34),
        (12, -42, 66),
        0.7,
    )
    k = p.wide / 100
    out = pot + face + [nose]
    return scaled(out, k), scaled(out + greenery(43, 84, 62), k)


@part(
    id='cupped_hands_planter',
    name='Cupped hands planter',
    cat='home',
    sub='Planters',
    blurb='Two hands that hold a small bowl. For a succulent, or for rings and keys.',
    settings=[
        number('wide', 'Width', 110, 80, 160, 5, 'mm'),
        color('hands', 'Hands', '#d9a27e'),
        color('bowl', 'Bowl', CREAM),
    ],
    look={'tilt': 18, 'turn': 14},
)
def cupped_hands_planter(p):
    # The bowl is part of a sphere with radius R around height c. The fingers follow the sphere upwards.
    R, c = 40.0, 46.0
    at = lambda a, up, far=0.0: (
        (R + far) * np.cos(np.radians(up)) * np.cos(np.radians(a)),
        (R + far) * np.cos(np.radians(up)) * np.sin(np.radians(a)),
        c + (R + far) * np.sin(np.radians(up)),
    )
    fingers = []
    for a, tip in ((-62, 8), (-39, 18), (-15, 21), (10, 14)):
        fingers.append(
            f.chain(
                [at(a * 0.7 + 4, -62), at(a * 0.92, -36), at(a, -12), at(a, tip)], [7.4, 6.8, 6.2, 5.4], 2
            )
        )
    thumb = f.chain([at(30, -58, 1), at(46, -28, 2), at(58, -4, 1.4), at(60, 10, 0)], [8.4, 7.4, 6.2, 5.4], 2)
    palm = f.cut(f.egg((8, 0, 26), (35, 27, 20)), f.ball((0, 0, c), R - 5), soft=2)
    wrist = f.rod((11, 0, -4), (15, 0, 18), 17, 15)
    hand = f.blend(2.6, *fingers, thumb, f.blend(6, palm, wrist))
    hands = f.cut(f.mirrored(hand), f.ball((0, 0, c), R - 4.6))
    k = p.wide / 96
    skin = f.skin('Hands', p.hands, f.above(hands), (-58, -58, 0), (58, 58, 76), 1.0)
    b = lambda up, r: (r * np.cos(np.radians(up)), c + r * np.sin(np.radians(up)))
    ups = np.linspace(-89.9, 22, 26)
    bowl = lathe('Bowl', p.bowl, [*[b(u, R - 4) for u in ups], *[b(u, R - 7) for u in ups[::-1]]], 96)
    out = [skin.scaled(k), bowl.scaled(k)]
    return out, out + [q.scaled(k) for q in greenery(30, c + 9)]


@part(
    id='cat_face_planter',
    name='Cat face planter',
    cat='home',
    sub='Planters',
    blurb='A round cat with pointed ears and whiskers. Cat grass looks splendid in it.',
    settings=[
        number('wide', 'Width', 100, 60, 150, 5, 'mm'),
        select('eyes', 'Eyes', 'open', {'open': 'Awake', 'asleep': 'Asleep'}),
        check('drain', 'Drain holes', True),
        color('pot', 'Cat', GREY),
        color('light', 'Muzzle', CREAM),
        color('nose', 'Nose and ears', BLUSH),
    ],
    look={'tilt': 12, 'turn': 14},
)
def cat_face_planter(p):
    line = [(34, 0), (47, 20), (50, 44), (44, 74)]
    fine = curve(line, 10)
    radius = lambda z: np.interp(z, fine[:, 1], fine[:, 0])
    pot = planter('Cat', p.pot, line, 3.4, p.drain)
    eye = (
        both(move(circle(5.6, squash=1.15), 17, 44))
        if p.eyes == 'open'
        else both(stroke(curve([(10, 44), (17, 39.6), (24, 44)]), 2.6))
    )
    muzzle = both(move(circle(10.5, squash=0.8), 7.6, 28))
    nose = polygon([(-4.4, 36), (4.4, 36), (0, 31)])
    mouth = both(stroke(curve([(0, 32), (1.6, 27.4), (6, 26), (9.4, 28.4)]), 1.7))
    hair = both(union(*[stroke([(23, 28 + i * 2), (39, 27 + 6 * i)], [2, 1.3]) for i in (-1, 0, 1)]))
    marks = union(*[stroke([(x, 70 - abs(x) * 0.3), (x * 0.7, 58)], [3.6, 1.6]) for x in (-11, 0, 11)])
    face = [
        (muzzle, 0, 3, 'Muzzle', {'lift': dome(3)}),
        (nose, 2, 8, 'Nose', {'top': 1}),
        (mouth, 2, 7.2, 'Ink', {}),
        (hair, 0, 1.6, 'Muzzle'),
        (marks, 0, 1.4, 'Muzzle', {'top': 0.4}),
        (eye, 0, 2, 'Ink', {'top': 0.8}),
    ]
    if p.eyes == 'open':
        face.append((union(move(circle(1.8), -15, 46.6), move(circle(1.8), 19, 46.6)), 2, 2.7, 'Muzzle'))
    face = stick(cake(face, {'Muzzle': p.light, 'Nose': p.nose, 'Ink': INK}), radius)
    ear = polygon([(-14, -10), (0, -24), (14, -10), (8, 22)])
    ear = [
        (offset(offset(ear, -3), 3), 0, 7, 'Cat', {'top': 2}),
        (offset(ear, -5.5), 6, 7.6, 'Nose', {'top': 0.4}),
    ]
    one = stand(cake(ear, {'Cat': p.pot, 'Nose': p.nose}), 0, 0)
    ears = moved(turned(one, 'z', 22), 28, -31, 76) + moved(
        turned([b.mirrored() for b in one], 'z', -22), -28, -31, 76
    )
    k = p.wide / 100
    grass = [
        rod('Grass', '#77ad4d', (x, y, 62), (x * 1.5, y * 1.5, 104 + (i * 7) % 14), 1.5, 0.3, 8)
        for i, (x, y) in enumerate(
            (q * (0.2 + 0.8 * (i * 0.618 % 1)) for i, q in enumerate(arc(33, 0, 360 * 21, 70)))
        )
    ]
    return scaled(pot + face + ears, k), scaled(pot + face + ears + props.soil(41, 66) + grass, k)


@part(
    id='turtle_succulent_planter',
    name='Turtle succulent planter',
    cat='home',
    sub='Planters',
    blurb='A sturdy little turtle that carries a succulent on its back.',
    note='Supports help below the head.',
    settings=[
        number('long', 'Length', 130, 90, 200, 5, 'mm'),
        number(
            'well', 'Opening', 50, 40, 58, 1, 'mm', hint='For a turtle of 130 mm; it grows with the length.'
        ),
        color('shell', 'Shell', TEAL),
        color('plates', 'Shell plates', MUSTARD),
        color('body', 'Turtle', MOSS),
    ],
    look={'tilt': 22, 'turn': 34},
)
def turtle_succulent_planter(p):
    legs = f.mirrored(
        f.blend(0, f.rod((25, -30, 4), (33, -38, 4), 9, 8), f.rod((25, 28, 4), (31, 36, 4), 8.4, 7))
    )
    head = f.blend(5, f.egg((0, -57, 24), (11.5, 12.5, 11.5)), f.rod((0, -34, 12), (0, -50, 19), 8, 7))
    body = f.blend(3, f.egg((0, 0, 10), (40, 44, 10)), legs, head, f.rod((0, 40, 5), (0, 56, 1.2), 5, 1.6))
    out = [f.skin('Turtle', p.body, f.above(body), (-52, -74, 0), (52, 62, 40), 1.0)]
    out.append(lathe('Turtle', p.body, [(0, 0), (33, 0), (41, 8), (0, 8)], 96).scaled(1, 1.06, 1))
    w = p.well / 2
    line = [(41, 8), (42.6, 12), (40, 24), (34, 35), (w + 3.2, 43)]
    fine = curve(line, 8)
    radius = lambda z: np.interp(z, fine[:, 1], fine[:, 0])
    shell = lathe('Shell', p.shell, [(0, 7), *[(r, z) for r, z in fine], (w, 43), (w - 1, 16), (0, 14)], 96)
    out.append(shell)
    plate = offset(polygon([(-11, -9), (11, -9), (8, 9), (-8, 9)]), -0.6)
    plate = cake([(offset(offset(plate, -2), 2), 0, 1.1, 'Plates', {'top': 0.5})], {'Plates': p.plates})
    for i in range(9):
        out += stick(plate, radius, 24, 40 * i + 10)
    out += cake([(diff(circle(w + 4), circle(w)), 41, 44.6, 'Plates', {'top': 1.2})], {'Plates': p.plates})
    for s in (-1, 1):
        out.append(ball('Eyes', INK, (s * 6.6, -66.6, 27.4), (2.2, 2, 2.8), 20))
        out.append(ball('Glint', '#ffffff', (s * 6.6 + 0.7, -68.3, 28.6), 0.7, 10))
        out.append(ball('Cheeks', BLUSH, (s * 8.8, -65.4, 21.6), (2, 1.5, 1.5), 14))
    out.append(tube('Eyes', INK, curve([(-3.6, -68.4, 20.6), (0, -69.4, 19), (3.6, -68.4, 20.6)]), 0.55, 8))
    k = p.long / 130
    return scaled(out, k), scaled(out + greenery(w, 39), k)


@part(
    id='jellyfish_air_plant_holder',
    name='Jellyfish air plant holder',
    cat='home',
    sub='Planters',
    blurb='Push an air plant in from below and its leaves become the tentacles. Hangs on a thread in the window.',
    note="Tie the plant's foot to the loop with thread. Air plants need no soil: dip them in water once a week and let them dry before they go back.",
    settings=[
        number('wide', 'Width', 70, 45, 110, 5, 'mm'),
        number('hole', 'Plant foot', 16, 8, 24, 1, 'mm'),
        check('face', 'Little face', True),
        color('bell', 'Jellyfish', BLUSH),
        color('dots', 'Dots', CREAM),
    ],
    look={'tilt': 4, 'turn': 0, 'wall': True},
)
def jellyfish_air_plant_holder(p):
    r = p.wide / 2
    high = r * 1.15
    top = p.hole / 2
    a = np.linspace(0, np.pi / 2 - np.arcsin(min(0.9, top / r)), 18)
    outer = [(r * np.cos(t) ** 0.9, 3 + (high - 3) * np.sin(t)) for t in a]
    inner = [(max(top, q - 2.6), z - 2.4 * (z - 3) / high) for q, z in outer]
    frill = lambda t, q, z: q + np.clip(1 - z / (r * 0.5), 0, 1) * r * 0.05 * np.cos(12 * t)
    bell = lathe('Jellyfish', p.bell, [(r - 0.6, 0), *outer, *inner[::-1], (r - 3.2, 0)], 144, frill)
    z0 = outer[-1][1]
    arch = tube(
        'Jellyfish',
        p.bell,
        [((top + 1.6) * np.cos(t), 0, z0 - 1.6 + (top + 3) * np.sin(t)) for t in np.linspace(0, np.pi, 20)],
        1.7,
        12,
    )
    out = [bell, arch]
    radius = lambda z: np.interp(z, [q[1] for q in outer], [q[0] for q in outer])
    s = r / 35
    dot = lambda size: cake([(circle(size * s), 0, 1.1, 'Dots', {'top': 0.5})], {'Dots': p.dots})
    for i in range(10):
        out += stick(dot(2.6 if i % 2 else 1.8), radius, high * (0.66 if i % 2 else 0.76), 36 * i + 36)
    if p.face:
        face = union(
            both(move(circle(2.4 * s), 7.5 * s, 0)),
            stroke(curve([(-3 * s, -2 * s), (0, -4.4 * s), (3 * s, -2 * s)]), 1.3 * s),
        )
        out += stick(cake([(face, 0, 1.2, 'Eyes', {'top': 0.3})], {'Eyes': INK}), radius, high * 0.36)
    plant = []
    for i in range(22):
        t, far = i * 2.4, r * (0.25 + 0.75 * (i * 0.618 % 1))
        x, y = np.cos(t), np.sin(t)
        plant.append(
            tube(
                'Plant',
                ('#7fa883', '#96b98f')[i % 2],
                curve(
                    [
                        (0, 0, high * 0.7),
                        (x * far * 0.4, y * far * 0.4, 0),
                        (x * far, y * far, -r * 1.1),
                        (x * far * 1.25, y * far * 1.25, -r * 1.9 + far * 0.4),
                    ]
                ),
                [2.6 * s, 2 * s, 1.2 * s, 0.3],
                8,
            )
        )
    string = [tube('String', CREAM, [(0, 0, z0 + top), (0, 0, z0 + r)], 0.7, 8)]
    return out, out + plant + string


@part(
    id='wall_pocket_planter_trio',
    name='Wall pocket planter trio',
    cat='home',
    sub='Planters',
    blurb='Three pockets for the wall, each with its own pattern. Trailing plants love them.',
    note='One screw each. There are no drain holes: lay pebbles below the soil and water little.',
    settings=[
        number('wide', 'Width', 90, 60, 110, 5, 'mm'),
        number('high', 'Height', 85, 60, 110, 5, 'mm'),
        color('one', 'First', CREAM),
        color('two', 'Second', TEAL),
        color('three', 'Third', '#c9694a'),
    ],
    look={'tilt': 14, 'turn': 18, 'wall': True},
)
def wall_pocket_planter_trio(p):
    w, h = p.wide, p.high
    r = w / 2

    def pocket(tint, accent, kind):
        half = polygon([(-r * 0.8, 0), *arc(r * 0.8, 180, 360, 40)[1:-1], (r * 0.8, 0)])
        half = offset(offset(half, -4), 4)
        # The pocket widens from the middle of its back, so that the back stays flat against the wall.
        line, thin = half[0], mitred(half[0], -2.2)
        ring = lambda q, z: np.column_stack([q * (1 + 0.25 * z / h), np.full(len(q), z)])
        body = loft('Pocket', tint, [ring(line, 0), ring(line, h), ring(thin, h), ring(thin, 2.6)])
        front = lambda z: r * (0.8 + 0.2 * z / h)
        lines = {
            'arcs': union(
                *[
                    diff(
                        move(circle(q), x, h * 0.3),
                        move(circle(q - 2), x, h * 0.3),
                        move(rect(300, 200), 0, h * 0.3 - 100),
                    )
                    for x in (-r * 0.62, r * 0.62)
                    for q in (8, 14, 20)
                ],
                *[
                    diff(
                        move(circle(q), 0, h * 0.62),
                        move(circle(q - 2), 0, h * 0.62),
                        move(rect(300, 200), 0, h * 0.62 - 100),
                    )
                    for q in (8, 14, 20)
                ],
            ),
            'lines': union(
                *[move(rect(2.4, h * 0.82), x, h / 2) for x in np.linspace(-r * 1.05, r * 1.05, 13)]
            ),
            'dots': union(
                *[
                    move(circle(3.2), x + (k % 2) * r * 0.17, z)
                    for k, z in enumerate(np.linspace(h * 0.16, h * 0.84, 5))
                    for x in np.linspace(-r * 0.95, r * 0.8, 5)
                ]
            ),
        }[kind]
        art = stick(cake([(lines, 0, 1.5, 'Pattern', {'top': 0.5})], {'Pattern': accent}), front)
        tab = union(move(rect(r, 16, 3), 0, h + 1), move(circle(r / 2), 0, h + 7))
        tab = cake(
            [(diff(tab, move(circle(2.4), 0, h + 10)), 0, 3, 'Pocket', {'top': 0.8})], {'Pocket': tint}
        )
        return [body, *art, *stand(tab, 0, -0.2)]

    kinds = [pocket(p.one, p.three, 'arcs'), pocket(p.two, p.one, 'lines'), pocket(p.three, p.one, 'dots')]
    plants = [
        moved(props.leaves(h * 0.75, tint, 9), 0, -r * 0.45, h - 12)
        for tint in ('#4f8f4d', '#7fae58', '#3f7f49')
    ]
    show = [moved(k + g, (i - 1) * (w + 12), 0, (0, 34, 0)[i]) for i, (k, g) in enumerate(zip(kinds, plants))]
    return moved(kinds[0], -w * 0.55) + moved(kinds[1], w * 0.55) + moved(kinds[2], 0, -w * 0.75), [
        b for s in show for b in s
    ]


@part(
    id='floating_ring_plant_shelf',
    name='Floating ring plant shelf',
    cat='home',
    sub='Shelf and table',
    blurb='A hoop for the wall with a little floor inside. A potted plant seems to float in it.',
    note='Two screws into the wall; up to 1 kg.',
    settings=[
        number('wide', 'Hoop', 190, 120, 240, 5, 'mm'),
        number('deep', 'Depth', 80, 50, 110, 5, 'mm'),
        number('floor', 'Shelf height', 28, 18, 40, 1, '%'),
        color('ring', 'Hoop', CREAM),
        color('pot', 'Shelf', WOOD),
    ],
    look={'tilt': 10, 'turn': 26},
)
def floating_ring_plant_shelf(p):
    r = p.wide / 2
    y = -r + p.wide * p.floor / 100
    hoop = diff(circle(r, 120), circle(r - 5, 120))
    inside = circle(r - 4.6, 120)
    floor = inter(inside, move(rect(p.wide, 6), 0, y - 3))
    back = inter(inside, move(rect(p.wide, 30), 0, r * 0.62))
    screws = both(move(circle(2.4), r * 0.4, r * 0.64))
    brace = inter(inside, move(rect(p.wide, 400), 0, y - 203))
    out = cake(
        [
            (hoop, 0, p.deep, 'Hoop', {'top': 1.5, 'foot': 0.5}),
            (back, 0, 4, 'Hoop'),
            (brace, 0, 4, 'Hoop'),
            (floor, 0, p.deep - 2, 'Shelf', {'top': 1}),
            (screws, -1, 9, None),
        ],
        {'Hoop': p.ring, 'Shelf': p.pot},
    )
    pot = lathe(
        'Terracotta',
        '#c9694a',
        [
            (0, 0),
            (r * 0.22, 0),
            (r * 0.3, r * 0.42),
            (r * 0.34, r * 0.42),
            (r * 0.34, r * 0.54),
            (0, r * 0.54),
        ],
        60,
    )
    plant = moved([pot, *moved(props.leaves(r * 0.72), 0, 0, r * 0.5)], 0, -p.deep / 2, y)
    return out, stand(out) + plant
