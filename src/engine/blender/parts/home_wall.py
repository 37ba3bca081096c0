"""Hooks, shelves and art for walls and doors."""

import numpy as np
from kit import props
from kit.cake import cake, dome
from kit.colors import BLUSH, BROWN, CREAM, GREEN, INK, LILAC, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.fits import peg
from kit.household import cloth
from kit.outline import arc, circle, curve, polygon, rect, scatter, star, stroke
from kit.outlines import drawing, shape
from kit.place import moved, row, stand
from kit.solid import ball, block, lathe, loft, rod, tube
from kit.text import text
from kit.work import area, both, box, diff, firm, inter, mirror, move, offset, scale, soften, spin, union

from .registry import part
from .settings import check, color, font, number, select
from .settings import text as words


def keys(x, y, z, tint='#d6b25e'):
    """For the picture: a bunch of keys that hangs from a point."""
    one = cake([(spin(shape('key', 44), -90 + 12), 0, 2, 'Key')], {'Key': tint})
    two = cake([(spin(shape('key', 38), -90 - 14), 0, 2, 'Key')], {'Key': props.SILVER})
    t = np.linspace(0, 2 * np.pi, 41)[:-1]
    loop = tube(
        'Ring',
        props.SILVER,
        np.column_stack([x + 10 * np.cos(t), np.full(40, y), z - 9 + 10 * np.sin(t)]),
        1,
        8,
        closed=True,
    )
    return [loop, *stand(one, x - 4, y - 1.6, z - 40), *stand(two, x + 6, y + 1, z - 36)]


@part(
    id='picture_ledge',
    name='Picture ledge',
    cat='home',
    sub='Wall and hooks',
    blurb='A slim shelf with a lip: lean pictures, cards and records on it and change them when you like.',
    note='Two screws into the wall; up to 2 kg. Put several in a row for a long one.',
    settings=[
        number('long', 'Length', 230, 120, 240, 5, 'mm'),
        number('deep', 'Depth', 60, 30, 100, 5, 'mm'),
        select('lip', 'Front edge', 'wave', {'wave': 'Waves', 'plain': 'Straight'}),
        color('ledge', 'Ledge', WOOD),
    ],
    look={'tilt': 14, 'turn': 24, 'wall': True},
)
def picture_ledge(p):
    l, d = p.long, p.deep
    shelf = cake([(move(rect(l, d, 2), 0, -d / 2), 0, 5, 'Ledge', {'foot': 0.6})], {'Ledge': p.ledge})
    back = diff(move(rect(l, 40, 5), 0, 20), *[move(circle(2.3), s * l * 0.36, 28) for s in (-1, 1)])
    back = stand(cake([(back, 0, 5, 'Ledge', {'top': 0.8})], {'Ledge': p.ledge}))
    x = np.linspace(-l / 2, l / 2, 160)
    edge = 13 + (
        4 * np.cos((x + l / 2) / l * 2 * np.pi * max(3, round(l / 30))) if p.lip == 'wave' else 0 * x
    )
    lip = polygon([(-l / 2, 0), (l / 2, 0), *np.column_stack([x, edge])[::-1]])
    lip = stand(cake([(lip, 0, 4, 'Ledge', {'top': 1})], {'Ledge': p.ledge}), 0, -d + 4)
    out = shelf + back + lip

    def picture(w, h, frame, art, x):
        layers = [
            (rect(w, h, 2), 0, 7, 'Frame', {'top': 1}),
            (rect(w - 10, h - 10), 5, 8, None),
            (rect(w - 10, h - 10), 4, 5, 'Paper'),
            *[(inter(a, rect(w - 10, h - 10)), 4.9, 5.3, f'Art {i}') for i, (a, _) in enumerate(art)],
        ]
        made = cake(
            layers, {'Frame': frame, 'Paper': '#fbf6ea', **{f'Art {i}': c for i, (_, c) in enumerate(art)}}
        )
        return [b.turned('x', 78).moved(x, -d * 0.62, 6 + h / 2) for b in made]

    k = l / 230
    art = picture(
        70 * k,
        100 * k,
        INK,
        [(move(shape('mountain', 60 * k), 0, -18 * k), TEAL), (move(circle(9 * k), 10 * k, 22 * k), MUSTARD)],
        -62 * k,
    )
    art += picture(56 * k, 70 * k, CREAM, [(shape('monstera', 40 * k), GREEN)], 8 * k)
    art += picture(52 * k, 84 * k, BROWN, [(shape('moon', 32 * k), NIGHT)], 74 * k)
    return out, out + art


@part(
    id='switch_plate_decor',
    name='Light switch plate decor',
    cat='home',
    sub='Wall and hooks',
    blurb='Leaves and flowers climb around the switch, in place of its old plate.',
    note='Print with supports. Switch the power off at the breaker first. The old screws hold a US plate, adhesive strips a European one.',
    settings=[
        select(
            'switch',
            'Switch',
            'toggle',
            {'toggle': 'Toggle (US)', 'rocker': 'Rocker (US)', 'europe': 'Square rocker 55 mm (EU)'},
        ),
        select(
            'flower', 'Flowers', 'daisy', {'daisy': 'Daisies', 'flower': 'Blossoms', 'mushroom': 'Toadstools'}
        ),
        number('grow', 'Leaf size', 22, 16, 30, 1, 'mm'),
        color('plate', 'Plate', CREAM),
        color('leaf', 'Leaves', GREEN),
        color('accent', 'Flowers', BLUSH),
    ],
    look={'tilt': 70, 'turn': -12},
)
def switch_plate_decor(p):
    w, h = (82, 82) if p.switch == 'europe' else (72, 117)
    hole, screws = {
        'toggle': (rect(10.6, 24.4), [(0, 30.2), (0, -30.2)]),
        'rocker': (rect(33.6, 67), [(0, 48.4), (0, -48.4)]),
        'europe': (rect(55.6, 55.6), []),
    }[p.switch]
    g = p.grow
    leaf, veins = drawing('leaf', 99, g)
    vine = stroke(
        curve(
            [
                (w / 2 - 2, -h / 2 - 6),
                (w / 2 + 3, -h / 5),
                (w / 2 - 3, h / 8),
                (w / 2 + 1, h / 2 + 2),
                (w / 5, h / 2 + 4),
                (-w / 4, h / 2 + 1),
                (-w / 2 - 4, h / 2 + 4),
            ]
        ),
        3.4,
    )
    second = stroke(
        curve(
            [
                (w / 4, -h / 2 - 3),
                (-w / 6, -h / 2 - 1),
                (-w / 2 - 2, -h / 2 - 2),
                (-w / 2 - 1, -h / 5),
                (-w / 2 + 2, 0),
            ]
        ),
        3.4,
    )
    spots = [
        (w / 2 + 9, -h * 0.36, -60),
        (w / 2 - 4, -h * 0.12, 30),
        (w / 2 + 8, h * 0.08, -50),
        (w / 2 + 8, h * 0.36, -40),
        (w * 0.3, h / 2 + 11, 20),
        (-w * 0.06, h / 2 - 4, 110),
        (-w * 0.28, h / 2 + 11, 40),
        (-w / 2 - 9, -h * 0.3, 50),
        (-w / 2 + 3, -h * 0.1, -20),
        (-w * 0.24, -h / 2 - 9, 120),
        (w * 0.1, -h / 2 - 6, 80),
        (-w / 2 - 6.5, -h * 0.02, 30),
    ]
    keep = offset(hole, 4)
    place = lambda r, x, y, a: move(spin(r, a), x, y)
    leaves = diff(union(*[place(leaf, *s) for s in spots]), keep)
    bloom = shape(p.flower, g * 0.95)
    blooms = [
        (w / 2 + 2, h / 2 + 3),
        (w / 2 - 1, -h / 2 + 2),
        (-w / 2 + 1, -h / 2 + 2),
        (-w / 2 - 2, h / 2 - 6),
    ]
    flowers = diff(
        union(
            *[
                move(spin(bloom, 20 * i), x, y) if p.flower != 'mushroom' else move(bloom, x, y)
                for i, (x, y) in enumerate(blooms)
            ]
        ),
        keep,
    )
    green = soften(union(vine, second, leaves, flowers), 0, 1)
    # Strengthen leaves that touch the rest only at their tips, because they would break off.
    bare = diff(rect(w, h, 5), green)
    green = diff(firm(union(bare, green), 3), bare)
    lines = union(*[place(veins, *s) for s in spots])
    flowers = soften(flowers, 0.4, 0)
    hearts = union(*[move(circle(g * 0.14), x, y) for x, y in blooms])
    # A recess in the back for the frame and the screws of the switch.
    room = rect(73, 73, 2) if p.switch == 'europe' else rect(46, 108, 2)
    layers = [
        (rect(w, h, 5), 0, 6, 'Plate', {'top': 1}),
        (green, 0, 7, 'Leaves', {'top': 0.6}),
        (lines, 6.4, 9, None),
        (flowers, 0, 6, 'Leaves'),
        (flowers, 6, 8.4, 'Flowers', {'top': 0.7}),
        (hearts, 8.2, 9.4, 'Middles', {'top': 0.6}),
        (room, -1, 3.2, None),
        (hole, -1, 20, None),
        *[(move(circle(2), *s), -1, 20, None) for s in screws],
    ]
    out = cake(layers, {'Plate': p.plate, 'Leaves': p.leaf, 'Flowers': p.accent, 'Middles': MUSTARD})
    lever = cake(
        [
            (offset(hole, -1.2), 0, 3 if p.switch != 'toggle' else 2, 'Switch'),
            *([(move(rect(7, 9, 1), 0, 4), 2, 13, 'Switch', {'top': 1})] if p.switch == 'toggle' else []),
        ],
        {'Switch': '#fbfaf5'},
    )
    pins = [ball('Screw', props.SILVER, (*s, 5.8), (3, 3, 1), 16) for s in screws]
    return out, out + moved(lever, 0, 0, 2.6) + pins


@part(
    id='curtain_tieback',
    name='Curtain tieback',
    cat='home',
    sub='Wall and hooks',
    blurb='A big blossom on a stem that holds the curtain aside. Tuck the cloth behind it and let the sun in.',
    note='Screw the foot to the wall, glue the stem onto it and the head onto the stem. Print two for a pair.',
    settings=[
        select(
            'form', 'Head', 'flower', {'flower': 'Blossom', 'sun': 'Sun', 'monstera': 'Leaf', 'star': 'Star'}
        ),
        number('wide', 'Head width', 80, 50, 110, 2, 'mm'),
        number('reach', 'Stem', 65, 40, 100, 5, 'mm'),
        color('head', 'Head color', MUSTARD),
        color('stem', 'Stem color', BROWN),
    ],
    look={'tilt': 10, 'turn': 18, 'wall': True},
)
def curtain_tieback(p):
    w = p.wide
    head = soften(shape(p.form, w), 0.6, 0.6)
    art = [(union(head, circle(13)), 0, 5, 'Head', {'top': 1.4})]
    if p.form == 'flower':
        art += [
            (spin(shape('flower', w * 0.62), 36), 5, 8, 'Head', {'top': 1.2}),
            (circle(w * 0.13), 5, 9.6, 'Stem', {'lift': dome(3)}),
        ]
    else:
        art += [(offset(head, -w * 0.09), 5, 6.6, 'Head', {'top': 0.6})]
    flower = cake(art, {'Head': p.head, 'Stem': p.stem})
    socket = 8.4
    # The stem is a tube that slips onto the pin of the wall plate.
    stem = cake(
        [(circle(socket + 3), 0, p.reach, 'Stem', {'top': 0.6}), (circle(socket / 2 + 2.2), 4, 200, None)],
        {'Stem': p.stem},
    )
    plate = cake(
        [
            (circle(21), 0, 4, 'Stem', {'top': 1}),
            (circle(socket / 2 + 2), 0, 18, 'Stem', {'top': 0.8}),
            (move(circle(2.2), 16), -1, 9, None),
            (move(circle(2.2), -16), -1, 9, None),
        ],
        {'Stem': p.stem},
    )
    flat = flower + moved(stem, w / 2 + 16) + moved(plate, -w / 2 - 26)
    # For the picture: the curtain hangs on the left of the stem.
    rows = []
    t = np.linspace(0, 1, 240)
    for z in np.linspace(-130, 190, 40):
        tight = np.exp(-((z / 62) ** 2))
        wide = 170 * (1 - 0.78 * tight)
        x = 26 - wide * t + (1 - tight) * 16 * (z < 0)
        y = -p.reach * 0.45 + (8 + 5 * tight) * np.sin(t * 2 * np.pi * 7)
        line = np.column_stack([x, y, np.full(240, z)])
        rows.append(np.concatenate([line, line[::-1] + (0, 1.6, 0)]))
    cloth = loft('Curtain', '#dfe5e2', np.array(rows))
    up = stand(flower, 0, -p.reach - 2, 0) + [rod('Stem', p.stem, (0, -p.reach, 0), (0, 0, 0), socket + 3)]
    return flat, up + [cloth.moved(10, 0, 0)]


@part(
    id='over_door_hook',
    name='Over-door hook',
    cat='home',
    sub='Wall and hooks',
    blurb='Hangs on the door without a screw: a big hook for the bathrobe, a small one for the bag.',
    note='Prints on its side, which makes it strong. Up to 4 kg in PETG. Glue the ornament on. Needs 2 mm of room above the door.',
    settings=[
        number('door', 'Door thickness', 40, 15, 60, 0.5, 'mm'),
        number('wide', 'Width', 26, 16, 50, 1, 'mm'),
        check('second', 'Second hook', True),
        select('sign', 'Ornament', 'heart', {'heart': 'Heart', 'star': 'Star', 'paw': 'Paw', 'none': 'None'}),
        color('hook', 'Hook', MUSTARD),
        color('accent', 'Ornament color', CREAM),
    ],
    look={'tilt': 26, 'turn': 34, 'wall': True},
    fits='Hook, Door',
)
def over_door_hook(p):
    t, d = 4.4, p.door + 0.6
    # The hook as seen from the side, with the door behind x = 0 and its top at y = 0. The hook is thin above
    # and behind the door, because there is hardly any room.
    band = union(
        stroke([(-d - 1, -38), (-d - 1, 1), (t / 2, 1)], 2), stroke([(t / 2, t / -2), (t / 2, -120)], t)
    )
    hook = stroke(curve([(t / 2, -96), (t / 2 + 1, -116), (16, -126), (34, -118), (40, -98)]), [t, t + 1, t])
    parts = [band, hook, move(circle(4.2), 40, -97)]
    if p.second:
        parts += [
            stroke(curve([(t / 2, -44), (6, -58), (17, -64), (26, -58), (29, -46)]), t),
            move(circle(3.8), 29, -45),
        ]
    side = diff(soften(union(*parts), 0, 3), move(rect(d, 200, 0.8), -d / 2, -100))
    out = cake([(side, 0, p.wide, 'Hook', {'top': 0.5, 'foot': 0.4})], {'Hook': p.hook})
    up = [b.turned('x', 90).turned('z', -90).moved(p.wide / 2) for b in out]
    sign = []
    if p.sign != 'none':
        size_ = p.wide + 22
        sign = cake(
            [
                (circle(size_ / 2), 0, 3, 'Hook', {'top': 0.8}),
                (shape(p.sign, size_ * 0.66), 3, 4.4, 'Ornament', {'top': 0.5}),
            ],
            {'Hook': p.hook, 'Ornament': p.accent},
        )
        up += stand(sign, 0, -t + 0.4, -22)
    green = '#6f9a8d'
    door = [block('Door', green, 190, p.door, 190, 1, (0, d / 2, -190))]
    panel = cake(
        [(diff(rect(150, 160, 2), rect(138, 148)), 0, 2.4, 'Panel', {'top': 1})], {'Panel': '#86ada1'}
    )
    door += stand(panel, 0, 0.2, -104)
    towel = cloth(62, 92, CREAM, RED)
    return out + moved(sign, -d - 40, -70), up + door + moved(towel, 0, -24, -108)


@part(
    id='moon_phase_wall_art',
    name='Moon phase wall art',
    cat='home',
    sub='Wall and hooks',
    blurb='A sleeping full moon under an arch of its own phases, with stars between. Hang the pieces as shown, or in a row over the bed.',
    note='Each piece hangs on a small nail or on a strip of tape.',
    settings=[
        number('wide', 'Full moon', 110, 70, 170, 5, 'mm'),
        select('count', 'Phases', '6', {'4': 'Four', '6': 'Six'}),
        check('face', 'Sleeping face', True),
        check('stars', 'Stars', True),
        color('moon', 'Moonlight', CREAM),
        color('night', 'Shadow', NIGHT),
        color('gold', 'Stars and cheeks', MUSTARD),
    ],
    look={'tilt': 66, 'turn': 0},
)
def moon_phase_wall_art(p):
    phases = {'4': (0.3, 0.6, -0.6, -0.3), '6': (0.2, 0.5, 0.8, -0.8, -0.5, -0.2)}[p.count]
    R = p.wide / 2
    colors = {'Shadow': p.night, 'Moonlight': p.moon, 'Craters': '#dcc9a0', 'Gold': p.gold}
    holes = scatter(circle(0.86), 0.34, 5)

    def moon(r, phase, face=False):
        disc = circle(r)
        # The line between light and shadow is half an ellipse.
        inner = 1 - 2 * abs(phase)
        t = np.linspace(-np.pi / 2, np.pi / 2, 40)
        light = (
            polygon(
                [
                    *np.column_stack([r * np.cos(t), r * np.sin(t)]),
                    *np.column_stack([inner * r * np.cos(t[::-1]), r * np.sin(t[::-1])])[1:-1],
                ]
            )
            if abs(phase) < 1
            else disc
        )
        # Make the lit part slightly larger than the moon, so that no sliver of shadow is left at its edge.
        light = inter(scale(light if phase > 0 else mirror(light), 1.04), disc)
        pits = [
            move(circle(r * (0.05 + 0.06 * ((k * 0.618 + phase) % 1))), *(q * r))
            for k, q in enumerate(holes)
            if not face or abs(q[1] - 0.05) > 0.42 or abs(q[0]) > 0.72
        ]
        pits = [c for c in inter(union(*pits), offset(light, -1.6)) if abs(area([c])) > 4]
        layers = [
            (disc, 0, 4, 'Shadow', {'top': 1}),
            (light, 0, 5, 'Moonlight', {'top': 0.8}),
            (pits, 4.2, 9, None),
            (pits, 3.4, 4.2, 'Craters'),
        ]
        if face:
            lid = [stroke(arc(r * 0.17, 200, 340) + (s * r * 0.36, r * 0.1), r * 0.05) for s in (-1, 1)]
            lashes = [
                stroke(
                    [
                        (s * r * 0.36 + r * 0.17 * np.cos(a), r * 0.1 + r * 0.17 * np.sin(a)),
                        (s * r * 0.36 + r * 0.25 * np.cos(a), r * 0.1 + r * 0.25 * np.sin(a)),
                    ],
                    r * 0.04,
                )
                for s in (-1, 1)
                for a in np.radians((215, 270, 325))
            ]
            smile = stroke(arc(r * 0.2, 215, 325) + (0, -r * 0.1), r * 0.05)
            layers += [
                (union(*lid, *lashes, smile), 5, 6, 'Shadow'),
                (
                    union(*[move(circle(r * 0.11), s * r * 0.58, -r * 0.17) for s in (-1, 1)]),
                    5,
                    5.8,
                    'Gold',
                    {'top': 0.4},
                ),
            ]
        return cake([*layers, (move(circle(2), 0, r * 0.72), -1, 2.6, None)], colors)

    small = R * (0.36 if len(phases) == 6 else 0.46)
    out, show = [moon(R, 1, p.face)], moon(R, 1, p.face)
    for phase, a in zip(phases, np.radians(np.linspace(186, -6, len(phases)))):
        out.append(moon(small, phase))
        show += moved(out[-1], R * 1.58 * np.cos(a), R * 1.58 * np.sin(a))
    if p.stars:
        for i, a in enumerate(np.radians((214, 166, 90, 14, -34))):
            one = cake(
                [
                    (
                        star(4 if i % 2 else 5, R * 0.15, R * (0.05 if i % 2 else 0.07)),
                        0,
                        4,
                        'Gold',
                        {'top': 0.6},
                    )
                ],
                colors,
            )
            out.append(one)
            far = R * (1.32, 2.04, 2.04, 2.04, 1.32)[i]
            show += moved(one, far * np.cos(a), far * np.sin(a))
    rest = row(out[1:4], 4), row(out[4:7], 4), row(out[7:], 4) if out[7:] else []
    return out[0] + [
        b for i, r in enumerate(rest) for b in moved(r, 0, -R - 6 - small - i * (2 * small + 4))
    ], show


@part(
    id='diamond_geometric_wall_shelf',
    name='Diamond wall shelf',
    cat='home',
    sub='Shelf and table',
    blurb='A diamond with four small floors for crystals, succulents and other treasures.',
    note='Two screws through the back bar; up to 1 kg.',
    settings=[
        number('wide', 'Width', 230, 140, 240, 5, 'mm'),
        number('deep', 'Depth', 60, 40, 90, 5, 'mm'),
        select('inside', 'Inside', 'cross', {'cross': 'Four rooms', 'floor': 'Two floors'}),
        color('shelf', 'Shelf', WOOD),
    ],
    look={'tilt': 10, 'turn': 22, 'wall': True},
)
def diamond_geometric_wall_shelf(p):
    r = p.wide / 2
    diamond = polygon([(-r, 0), (0, -r), (r, 0), (0, r)])
    inside = offset(diamond, -5, True)
    if p.inside == 'cross':
        walls = union(
            rect(2 * r, 4),
            move(rect(4, r * 0.42), 0, -r * 0.21),
            *[move(rect(2 * r, 4), 0, s * r * 0.42) for s in (-1, 1)],
        )
    else:
        walls = union(move(rect(2 * r, 4), 0, -r * 0.3), move(rect(2 * r, 4), 0, r * 0.28))
    walls = inter(walls, offset(diamond, -2))
    back = inter(move(rect(2 * r, 16), 0, r * 0.64), offset(diamond, -2))
    out = cake(
        [
            (union(diff(diamond, inside), walls), 0, p.deep, 'Shelf', {'top': 1, 'foot': 0.5}),
            (back, 0, 4, 'Shelf'),
            (both(move(circle(2.4), r * 0.1, r * 0.64)), -1, 9, None),
        ],
        {'Shelf': p.shelf},
    )
    k = r / 115
    pot = lambda tint: [
        lathe('Pot', tint, [(0, 0), (11, 0), (15, 20), (0, 20)], 40),
        *moved(props.succulent(15), 0, 0, 20),
    ]
    gem = [
        lathe('Crystal', t, [(0, 0), (6, 0), (6.6, h * 0.6), (0, h)], 6).moved(x)
        for t, h, x in ((LILAC, 38, 0), ('#c9b6e6', 26, 9), (LILAC, 20, -8))
    ]
    candle = props.tealight()
    y = -p.deep / 2
    floors = ((0, 2), (r * 0.42, 2)) if p.inside == 'cross' else ((-r * 0.3, 2), (r * 0.28, 2))
    place = lambda things, x, z: moved([b.scaled(k) for b in things], x, y, z)
    things = (
        place(pot(CREAM), -r * 0.42, floors[0][0] + 2)
        + place(gem, r * 0.36, floors[0][0] + 2)
        + place(pot(TEAL), 0, floors[1][0] + 2)
    )
    if p.inside == 'cross':
        things += place(candle, -r * 0.27, 2 - r * 0.42)
    return out, stand(out) + things


@part(
    id='shaped_wall_hook_set',
    name='Shaped wall hook set',
    cat='home',
    sub='Wall and hooks',
    blurb='Three friendly hooks for small coats and bags, each its own figure.',
    note='One screw or strong tape each; up to 2 kg with a screw.',
    settings=[
        select(
            'theme',
            'Figures',
            'animals',
            {
                'animals': 'Fox, bear and bunny',
                'sky': 'Sun, cloud and star',
                'forest': 'Mushroom, tree and acorn',
            },
        ),
        number('wide', 'Size', 70, 50, 110, 2, 'mm'),
        number('out', 'Hook length', 28, 18, 45, 1, 'mm'),
        color('one', 'First', '#dd6b2c'),
        color('two', 'Second', BROWN),
        color('three', 'Third', CREAM),
        color('hook', 'Hooks', MUSTARD),
    ],
    look={'tilt': 30, 'turn': 36, 'wall': True},
)
def shaped_wall_hook_set(p):
    names = {
        'animals': ('fox', 'bear', 'bunny'),
        'sky': ('sun', 'cloud', 'star'),
        'forest': ('mushroom', 'tree', 'acorn'),
    }[p.theme]
    sets = []
    for name, tint in zip(names, (p.one, p.two, p.three)):
        region, lines = drawing(name, p.wide)
        low = box(region)[1]
        body = union(region, move(rect(22, 36, 9), 0, low))
        line = INK if tint != BROWN else CREAM
        flat = cake(
            [
                (soften(body, 0, 2), 0, 5, 'Figure', {'top': 1.2}),
                (lines, 5, 6, 'Lines', {}),
                (move(circle(2.2), 0, low - 13.5), -1, 9, None),
            ],
            {'Figure': tint, 'Lines': line},
        )
        sets.append(flat + peg('Hooks', p.hook, 0, low - 3, 3, p.out))
    return row(sets, 8), stand(row(sets, 6))


@part(
    id='custom_key_hook_rack',
    name='Key rack with name',
    cat='home',
    sub='Wall and hooks',
    blurb='A little house by the door with your name on it and a hook for every key.',
    note='Two screws or strong tape.',
    settings=[
        words('name', 'Text', 'The Millers', 18),
        font(default='lobster'),
        number('hooks', 'Hooks', 4, 2, 7),
        number('long', 'Length', 200, 130, 240, 5, 'mm'),
        color('plate', 'Rack', TEAL),
        color('ink', 'Text color', CREAM),
        color('hook', 'Hooks color', MUSTARD),
    ],
    look={'tilt': 10, 'turn': 16, 'wall': True},
)
def custom_key_hook_rack(p):
    l = p.long
    roof = polygon([(-l / 2 - 4, 30), (0, 30 + l * 0.2), (l / 2 + 4, 30)])
    stack = move(rect(l * 0.08, l * 0.17), l * 0.27, 30 + l * 0.12)
    house = soften(union(move(rect(l, 64), 0, 0), roof, stack), 2, 1)
    word = text(p.name, 24, p.font, fit=(min(l * 0.86, l - 26), 30), thick=0.2)
    eaves = diff(roof, move(offset(roof, -5, True), 0, -2))
    heart = move(shape('heart', l * 0.08), 0, 28 + l * 0.09)
    xs = (
        (np.arange(p.hooks) - (p.hooks - 1) / 2)
        * (l - 24)
        / max(p.hooks - 1, 1)
        * (1 if p.hooks > 2 else 0.7)
    )
    screws = union(*[move(circle(2.2), s * (l / 2 - 8), 22) for s in (-1, 1)])
    rack = cake(
        [
            (house, 0, 4.4, 'Rack', {'top': 1, 'foot': 0.4}),
            (eaves, 4.4, 6, 'Text', {'top': 0.5}),
            (heart, 4.4, 6, 'Hooks', {'top': 0.5}),
            (move(word, 0, 11), 4.4, 6.2, 'Text', {'top': 0.3}),
            (screws, -1, 20, None),
        ],
        {'Rack': p.plate, 'Text': p.ink, 'Hooks': p.hook},
    )
    for x in xs:
        rack += peg('Hooks', p.hook, x, -20, 3, 19, 3.2)
    up = stand(rack)
    for i, x in enumerate(xs):
        if i % 2 == 0:
            up += keys(x, -16, -15)
    return rack, up
