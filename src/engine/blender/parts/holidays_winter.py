"""Christmas: villages, and decorations for the mantel, the tree and presents."""

import numpy as np
from kit import field as f
from kit.body import scrapless
from kit.cake import cake, dome, sunk
from kit.colors import BLUSH, BROWN, CREAM, GREEN, GREY, INK, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.garden import arch
from kit.house import SNOW, chimney, drift, fir, glowing, house, mound
from kit.household import side as pulled
from kit.hull import hull
from kit.outline import arc, blob, circle, curve, polygon, rect, star, stroke
from kit.outlines import drawing, shape
from kit.place import moved, on_plate, row, scaled, stand, stick, turned
from kit.solid import ball, block, lathe, loft, rod, tube
from kit.text import text
from kit.work import both, box, diff, filled, inter, mirror, move, offset, ring, size, soften, spin, union

from .registry import part
from .settings import check, color, font, number, select
from .settings import text as words

LED = 'LED tealight or fairy lights only, never a candle.'
WINTER, VILLAGE = (
    {'cat': 'holidays', 'sub': 'Winter holidays'},
    {'cat': 'holidays', 'sub': 'Christmas village'},
)
DARK = {'dark': True, 'tilt': 14, 'turn': 20}


@part(
    id='village_house_light',
    thin=0.04,
    name='Village house light',
    **VILLAGE,
    note=LED,
    look=DARK,
    blurb='A snowed-in house with glowing windows. It is hollow: set it over an LED tealight.',
    settings=[
        number('wide', 'Width', 70, 55, 120, 5, 'mm'),
        color('wall', 'Walls', BLUSH),
        color('roof', 'Roof', RED),
        color('door', 'Door', TEAL),
    ],
)
def village_house_light(p):
    body = house(70, 60, 46, 38, p.wall, p.roof, p.door) + chimney(17, 6, 65.5, 16.5, 1.09, BROWN, SNOW)
    return scaled(body, p.wide / 70), scaled(
        glowing(body)
        + drift(mound(112, 96), '#e9edf2')
        + fir(40, GREEN, at=(44, -22, 3))
        + fir(28, GREEN, at=(-46, -20, 3)),
        p.wide / 70,
    )


@part(
    id='village_cottages',
    thin=0.04,
    name='Village cottages',
    **VILLAGE,
    note=LED,
    look={'tilt': 20, 'turn': 16},
    blurb='Three houses, each its own: put them along the window with fairy lights inside.',
    settings=[
        number('size', 'Size', 100, 70, 140, 5, '%'),
        color('one', 'First house', RED),
        color('two', 'Second house', TEAL),
        color('three', 'Third house', MUSTARD),
        color('roof', 'Roofs', BROWN),
    ],
)
def village_cottages(p):
    a = house(46, 44, 34, 30, p.one, p.roof, GREEN, CREAM) + chimney(12, 4, 48.3, 13.7, 1.3, GREY, SNOW)
    b = house(38, 40, 56, 32, p.two, p.roof, RED, CREAM, windows=[(0, 64, 8), (-9, 42, 8), (9, 42, 8)])
    c = house(60, 42, 28, 26, p.three, p.roof, TEAL, CREAM) + chimney(-16, 4, 40.1, 11.9, 0.87, GREY, SNOW)
    k = p.size / 100
    flat = row([a, b, c], 8)
    return scaled(flat, k), scaled(
        flat + fir(34, GREEN, at=(-30, -34, 0)) + fir(26, GREEN, at=(28, -36, 0)), k
    )


@part(
    id='village_church',
    thin=0.04,
    name='Village church',
    **VILLAGE,
    note=LED,
    look={'tilt': 14, 'turn': 26},
    blurb='The white church of the village, with a steeple, tall windows and snow on its roof.',
    settings=[
        number('high', 'Steeple height', 130, 90, 200, 5, 'mm'),
        color('wall', 'Walls', CREAM),
        color('roof', 'Roof', TEAL),
        color('door', 'Door', RED),
        color('cross', 'Top', MUSTARD),
    ],
)
def village_church(p):
    nave = moved(house(48, 70, 38, 32, p.wall, p.roof, p.door, WOOD, doors=0, windows=[]), 0, 30)
    tower = house(
        28, 28, 64, 14, p.wall, p.roof, p.door, WOOD, windows=[(0, 44, 9)], doors=0.42, snow=False, over=0
    )
    tower = moved([b for b in tower if b.name != 'Roof'], 0, -14)
    spire = (
        lathe('Roof', p.roof, [(0, 0), (21, 0), (21, 1.6), (9, 18), (0, 44)], 4)
        .turned('z', 45)
        .moved(0, -14, 63)
    )
    snow = lathe('Snow', SNOW, [(0, 24), (8.6, 20), (0, 46)], 4).turned('z', 45).moved(0, -14, 63)
    top = stand(
        cake([(union(rect(2.4, 14), move(rect(8, 2.4), 0, 2)), 0, 2.4, 'Top')], {'Top': p.cross}),
        0,
        -12.8,
        112,
    )
    # Cut off the tower's gable, which would stick out of the spire.
    tower = [
        b
        if b.points[:, 2].max() < 66
        else b.mapped(lambda q: np.column_stack([q[:, 0], q[:, 1], np.minimum(q[:, 2], 64)]))
        for b in tower
    ]
    k = p.high / 119
    body = nave + tower + [spire, snow] + top
    return scaled(body, k), scaled(body + fir(38, GREEN, at=(42, 4, 0)) + fir(26, GREEN, at=(34, -18, 0)), k)


@part(
    id='village_lamp_post',
    name='Village lamp post',
    **VILLAGE,
    note='A single LED of a fairy light goes into the lantern, which is open behind.',
    look={'dark': True, 'tilt': 10, 'turn': 16},
    blurb='A street lamp with a wreath and a bow, for the square in front of the church.',
    settings=[
        number('high', 'Height', 110, 70, 170, 5, 'mm'),
        check('wreath', 'Wreath', True),
        color('post', 'Post', NIGHT),
        color('bow', 'Bow', RED),
    ],
)
def village_lamp_post(p):
    post = lathe(
        'Post',
        p.post,
        [
            (0, 0),
            (15, 0),
            (15, 3),
            (10, 5),
            (8, 11),
            (4, 14),
            (3.4, 60),
            (4.8, 64),
            (3.4, 67),
            (3.4, 76),
            (9, 82),
            (9, 84),
            (0, 84),
        ],
        32,
    )
    # The lamp has no pane at the back, so that the light can be put in.
    a = np.radians(np.arange(120, 421, 60))
    panes = np.concatenate(
        [q * np.column_stack([np.cos(a), np.sin(a)])[::way] for q, way in ((1, 1), (0.8, -1))]
    )
    glass = loft(
        'Panes',
        '#ffd27a',
        [np.column_stack([q * panes, 0 * panes[:, 0] + z]) for q, z in ((7, 83), (10, 102))],
    )
    hat = lathe(
        'Post', p.post, [(0, 97), (9.4, 97), (14, 101.6), (14, 102.8), (3, 112), (2.4, 116), (0, 117)], 6
    )
    ribs = [
        tube(
            'Post',
            p.post,
            [(7.4 * np.cos(a), 7.4 * np.sin(a), 83), (10.4 * np.cos(a), 10.4 * np.sin(a), 102)],
            0.9,
            10,
        )
        for a in np.arange(6) * np.pi / 3
    ]
    out = [post, glass, hat, *ribs, lathe('Snow', SNOW, [(0, 109), (7, 107), (4, 112), (0, 118)], 24)]
    if p.wreath:
        a = np.linspace(0, 2 * np.pi, 25)[:-1]
        out += [
            ball('Wreath', GREEN, (11 * np.cos(t), -4.4, 62 + 11 * np.sin(t)), 3.1 + 0.7 * (i % 2), 14)
            for i, t in enumerate(a)
        ]
        out += [ball('Bow', p.bow, (11 * np.cos(t), -7.6, 62 + 11 * np.sin(t)), 1.3, 10) for t in a[1::4]]
        out += stand(
            cake([(shape('ribbon_bow', 15), 0, 3, 'Bow', {'top': 0.6})], {'Bow': p.bow}), 0, -6.6, 50
        )
    out = scaled(out, p.high / 118)
    return out, glowing(out, 2)


@part(
    id='snow_globe_scene',
    name='Snow globe scene',
    **WINTER,
    look={'tilt': 16, 'turn': 14},
    note='For a clear plastic ball of 80 or 100 mm. Cut it open below, 60 or 75 mm wide, and glue it over the scene.',
    blurb='House, fir and snowman on a foot that holds a clear ball. Fill it with flakes or leave it dry.',
    settings=[
        select('globe', 'Clear ball', '80', {'80': '80 mm', '100': '100 mm'}),
        words('words', 'Words', 'Let it snow', 18),
        color('foot', 'Foot', RED),
        color('house', 'House', WOOD),
        color('ink', 'Words', CREAM),
    ],
)
def snow_globe_scene(p):
    k = int(p.globe) / 80
    foot = lathe(
        'Foot', p.foot, [(0, 0), (40, 0), (41, 1.6), (37, 22), (34, 26), (29.6, 26), (29.6, 20), (0, 20)], 96
    )
    word = text(p.words, 10, 'pacifico', fit=(62, 13), thick=0.2)
    out = [foot] + (
        stick(cake([(word, 0, 1.6, 'Words')], {'Words': p.ink}), lambda z: 41 - z * 0.2, 11) if word else []
    )
    hill = lathe('Snow', SNOW, [(0, 19.6), (27, 19.6), (27, 23), (14, 28), (0, 29)], 48)
    home = moved(scaled(house(32, 28, 20, 18, p.house, RED, GREEN, CREAM), 0.62), -7, 4, 25)
    man = [ball('Snow', SNOW, (9, -9, z), r, 24) for z, r in ((29, 5), (36, 3.6), (41, 2.6))] + [
        lathe('Hat', INK, [(0, 0), (3, 0), (3, 0.7), (1.9, 0.7), (1.9, 3.6), (0, 3.6)], 24).moved(
            9, -9, 42.8
        ),
        ball('Scarf', p.foot, (9, -9, 38.6), (2.9, 2.9, 0.9), 20),
        lathe('Nose', MUSTARD, [(0, 0), (0.7, 0), (0, 3)], 12).turned('x', 90).moved(9, -11.2, 41),
    ]
    man += [
        ball('Hat', INK, (9 + x, -9 - y, z), 0.6, 10)
        for x, y, z in ((-1, 2.3, 42), (1, 2.3, 42), (0, 3.6, 37), (0, 3.7, 35))
    ]
    scene = [hill, *home, *man, *fir(30, GREEN, at=(12, 8, 24)), *fir(20, GREEN, at=(-19, -6, 23))]
    out += scene
    a = np.linspace(0, 2 * np.pi, 90)[:-1]
    rng = np.random.default_rng(3)
    sky = rng.normal(size=(60, 3))
    sky = sky / np.linalg.norm(sky, axis=1)[:, None] * rng.uniform(20, 36, 60)[:, None] + (0, 0, 54)
    flakes = [ball('Flake', '#ffffff', q, 0.9, 8) for q in sky if q[2] > 36]
    edge = [
        tube(
            'Glass',
            '#dfe9f2',
            np.column_stack([38.5 * np.cos(a), np.zeros(89) + 2, 54 + 38.5 * np.sin(a)]),
            0.7,
            10,
            closed=True,
        )
    ]
    return scaled(out, k), scaled(out + flakes + edge, k)


@part(
    id='tiny_elf_door',
    name='Tiny elf door',
    **WINTER,
    look={'tilt': 14, 'turn': 16},
    blurb='The elf moves in on December 1st. A red door with a wreath, candy canes and a name.',
    settings=[
        words('name', "Elf's name", 'Jingle', 12),
        number('high', 'Height', 130, 80, 200, 5, 'mm'),
        color('door', 'Door', RED),
        color('frame', 'Frame', GREEN),
        color('ink', 'Name', CREAM),
    ],
)
def tiny_elf_door(p):
    w, h = 62, 104
    leaf = arch(w, h)
    frame = inter(diff(offset(leaf, 10), leaf), move(rect(300, 300), 0, 150))
    gaps = inter(union(*[move(rect(1.3, 300), x) for x in (-16, 0, 16)]), offset(leaf, -1))
    wreath = [
        (move(circle(5.4), 15 * np.cos(a), 72 + 15 * np.sin(a)), 5, 8, 'Frame', {'lift': dome(2)})
        for a in np.arange(12) * np.pi / 6
    ]
    berries = [
        (move(circle(1.9), 15 * np.cos(a), 72 + 15 * np.sin(a)), 8, 11.6, 'Door', {'top': 0.8})
        for a in np.arange(0.3, 6.4, 1.05)
    ]
    bow = (move(shape('ribbon_bow', 19), 0, 56), 5, 12.4, 'Bow', {'top': 0.8})
    name = move(text(p.name, 13, 'pacifico', fit=(w - 10, 16), thick=0.25), 0, 26)
    cane = stroke([(0, 0), (0, 44), *(arc(8, 180, 0, 10) + (8, 44)).tolist()], 6.5)
    sticks, bands = [], []
    for s in (-1, 1):
        one = cane if s > 0 else mirror(cane)
        sticks += move(one, s * 44, 0)
        bands += inter(
            union(*[move(spin(rect(30, 4), 30 * s), s * 44 + s * 4, y) for y in range(0, 60, 10)]),
            move(one, s * 44, 0),
        )
    layers = [
        (offset(leaf, 0.5), 0, 5, 'Door'),
        (gaps, 4, 9, None),
        (frame, 0, 8, 'Frame', {'top': 2}),
        *wreath,
        *berries,
        bow,
        (name, 5, 6.6, 'Name', {'top': 0.3}),
        (move(circle(2.8), 24, 42), 5, 8.6, 'Bow', {'lift': dome(1.4)}),
        (sticks, 0, 9, 'Name', {'top': 1.4}),
        (bands, 5, 9.6, 'Door'),
        (move(rect(w + 56, 6, 1.5), 0, -3), 0, 28, 'Step', {'top': 1}),
    ]
    flat = scaled(
        cake(layers, {'Door': p.door, 'Frame': p.frame, 'Name': p.ink, 'Bow': MUSTARD, 'Step': SNOW}),
        p.high / 120,
    )
    return flat, stand(flat)


@part(
    id='santa_magic_key',
    name="Santa's magic key",
    **WINTER,
    look={'tilt': 60, 'turn': -24},
    blurb="No chimney? Hang this key on the door on Christmas Eve, with the family's name on it.",
    settings=[
        words('name', 'Family', 'The Millers', 16),
        number('long', 'Length', 150, 100, 220, 5, 'mm'),
        color('key', 'Key', MUSTARD),
        color('ink', 'Name and ribbon', RED),
    ],
)
def santa_magic_key(p):
    bow = union(
        *[
            move(diff(circle(17), circle(10)), 24 * np.cos(a), 24 * np.sin(a))
            for a in np.radians((90, 180, 270))
        ],
        diff(circle(16), circle(9)),
    )
    flake = shape('snowflake', 30)
    stem = move(rect(112, 9, 3), 64)
    bits = union(
        move(rect(8, 26, 1), 112, -13),
        move(rect(8, 20, 1), 98, -11),
        move(rect(24, 6, 1), 106, -16),
        *[move(circle(6.4), x, 0) for x in (14, 20)],
    )
    key = soften(union(bow, stem, bits, circle(15)), 0, 2)
    board = move(rect(78, 26, 8), 57, 0)
    name = move(text(p.name, 16, 'pacifico', fit=(71, 20), thick=0.3), 57, 0)
    layers = [
        (key, 0, 5, 'Key', {'top': 1.4}),
        (circle(17), 0, 5.6, 'Key', {'top': 1}),
        (flake, 5.6, 6.8, 'Ribbon'),
        (board, 0, 6, 'Key', {'top': 1}),
        (name, 6, 7.2, 'Ribbon', {'top': 0.3}),
    ]
    out = cake(layers, {'Key': p.key, 'Ribbon': p.ink})
    tie = tube('Tie', p.ink, curve([(-24, 2, 3), (-52, 12, 2), (-60, -8, 2), (-30, -4, 3)], 10), 1.6, 12)
    k = p.long / 158
    return scaled(out, k), scaled([*out, tie], k)


@part(
    id='reindeer_food_scoop',
    name='Reindeer food scoop',
    **WINTER,
    note='For oats and birdseed, not for glitter: birds eat it too.',
    look={'tilt': 34, 'turn': 30},
    blurb='A scoop with a reindeer on its handle: strew oats on the lawn so that they find your roof.',
    settings=[
        number('long', 'Length', 150, 110, 200, 5, 'mm'),
        words('name', 'Name', 'Rudolph', 12),
        color('scoop', 'Scoop', RED),
        color('deer', 'Reindeer', BROWN),
        color('ink', 'Name', CREAM),
    ],
)
def reindeer_food_scoop(p):
    face, lines = drawing('reindeer', 56)
    bowl = soften(polygon([(-26, 0), (26, 0), (35, 56), (-35, 56)]), 14, 0)
    badge = filled(offset(face, 3))
    wall = 1.9
    handle = move(rect(19, 62, 7), 0, -26)
    low = box(face)[1]
    layers = [
        (bowl, 0, 26, 'Scoop', {'foot': 1, 'top': 0.6}),
        (offset(bowl, -wall), 2, 99, None),
        (move(rect(100, 40), 0, 64), 5, 99, None),
        (
            diff(soften(union(handle, move(rect(34, 10), 0, 0)), 0, 6), bowl),
            0,
            5,
            'Scoop',
            {'top': 1.4, 'foot': 0.5},
        ),
        (move(badge, 0, -76), 0, 5, 'Name', {'foot': 0.5}),
        (move(face, 0, -76), 5, 7.4, 'Reindeer', {'top': 0.8}),
        (move(lines, 0, -76), 6, 9, None),
        (move(circle(4.4), 0, low - 70), 5, 10, 'Scoop', {'top': 1.4}),
        (move(spin(text(p.name, 9, 'pacifico', fit=(32, 11), thick=0.2), 90), 0, -25), 5, 6, 'Name'),
    ]
    out = scaled(cake(layers, {'Scoop': p.scoop, 'Reindeer': p.deer, 'Name': p.ink}), p.long / 140)
    rng = np.random.default_rng(2)
    oats = scaled(
        [
            ball(
                'Oats',
                ('#e3c48f', '#d8392b', '#8aa653')[i % 5 // 2],
                (x, y, 4 + 5 * rng.random()),
                (2.4, 1.7, 1.2),
                10,
            )
            for i, (x, y) in enumerate(rng.uniform((-22, 8), (22, 44), (90, 2)))
        ],
        p.long / 140,
    )
    return out, out + oats


@part(
    id='stocking_holder',
    name='Stocking holder',
    **WINTER,
    note="Glue the tree on and slide the hook in below until it touches the mantel's edge. Full of sand it holds 500 g, full of screws 1 kg.",
    look={'tilt': 16, 'turn': 24},
    blurb='Stands on the mantel and holds a full stocking by its hook: a hollow house to be filled with weight.',
    settings=[
        words('letter', 'Initial', 'M', 2),
        number('wide', 'Width', 80, 60, 110, 5, 'mm'),
        number('reach', 'Hook', 45, 30, 70, 5, 'mm'),
        color('body', 'Holder', GREEN),
        color('ink', 'Initial and hook', MUSTARD),
    ],
    fits='Hook, Mantel, Foot',
)
def stocking_holder(p):
    w = p.wide
    outline_ = soften(shape('tree', w * 1.3, w * 1.25), 1.5, 2)
    low = outline_[0][:, 1].min()
    letter = move(text(p.letter, w * 0.3, 'luckiest-guy', fit=(w * 0.34, w * 0.3)), 0, -w * 0.14)
    # The holder is filled with sand or screws. The heavier the filling is, and the further it is behind the
    # edge of the mantel, the more the hook can carry.
    deep = 60
    front = cake(
        [
            (outline_, 0, 8, 'Holder', {'top': 1.6}),
            (letter, 8, 10, 'Initial', {'top': 0.5}),
            *[
                (move(circle(w * 0.03), w * x, w * y), 8, 10.4, 'Initial', {'top': 0.6})
                for x, y in ((-0.2, -0.36), (0.2, -0.36), (0, 0.22), (-0.1, 0.1), (0.12, 0.08))
            ],
        ],
        {'Holder': p.body, 'Initial': p.ink},
    )
    tank = cake(
        [
            (rect(w, deep, 5), 0, 26, 'Foot', {'foot': 0.4, 'top': 0.8}),
            (offset(rect(w, deep, 5), -2.4), 2.4, 99, None),
            (rect(18, deep - 2), 0, 8.8, 'Foot'),
            (rect(12.6, 99), -1, 6.4, None),
        ],
        {'Foot': SNOW},
    )
    # The hook runs in a groove under the holder's foot and then down along the edge of the mantel.
    r = p.reach
    hook = stroke(
        [
            (deep - 14, 0),
            (-r + 4, 0),
            *(arc(4, 90, 180, 8) + (-r + 4, -4)).tolist(),
            (-r, -24),
            *(arc(9, 360, 180, 12) + (-r - 9, -30)).tolist(),
        ],
        6,
    )
    iron = cake([(hook, 0, 12, 'Hook', {'top': 0.8, 'foot': 0.4})], {'Hook': p.ink})
    up = turned(turned(iron, 'x', 90), 'z', 90)
    sock = cake(
        [
            (move(shape('stocking', 92), 0, -60), 0, 16, 'Stocking', {'lift': dome(8, 20)}),
            (move(rect(44, 19, 4), -14, -22), 0, 24, 'Cuff', {'top': 3}),
        ],
        {'Stocking': RED, 'Cuff': SNOW},
    )
    mantel = [block('Mantel', WOOD, w + 120, r + deep - 4, 14, 2, (0, 16 - r / 2, -14))]
    show = (
        stand(front, 0, -deep / 2 + 4, 6.6 - low)
        + moved(tank, 0, 4)
        + moved(up, -6, -deep / 2 + 14, 3.1)
        + mantel
        + moved(stand(sock), 10, -deep / 2 - r + 12, -9)
    )
    return front + moved(tank, w + 8) + moved(iron, r + 18 - w * 0.45, low - 9), show


@part(
    id='mantel_stocking_hanger',
    name='Mantel stocking clip',
    **WINTER,
    note='For shelves up to 40 mm thick; up to 1 kg. Glue the picture to the front. Felt inside spares the wood.',
    look={'tilt': 16, 'turn': 26},
    blurb='Clamps onto the mantel and carries a stocking, with a star, tree or snowflake in front.',
    settings=[
        number('shelf', 'Mantel thickness', 28, 12, 40, 1, 'mm'),
        select(
            'icon',
            'Picture',
            'snowflake',
            {'snowflake': 'Snowflake', 'star': 'Star', 'reindeer': 'Reindeer', 'tree': 'Tree'},
        ),
        color('clip', 'Clip', GREEN),
        color('icon_color', 'Picture', CREAM),
    ],
)
def mantel_stocking_hanger(p):
    t = p.shelf
    side = stroke([(58, t / 2 + 3), (0, t / 2 + 3), (0, -t / 2 - 2.6), (50, -t / 2 - 1.6)], 6)
    # The hook is open at the front and at the top, where the stocking's loop goes in.
    hook = stroke([(0, -t / 2 - 2), *(arc(10, 0, -200, 16) + (-10, -t / 2 - 16)).tolist()], 6)
    clip = cake(
        [(soften(union(side, hook), 0, 1.4), 0, 24, 'Clip', {'top': 1, 'foot': 0.4})], {'Clip': p.clip}
    )
    badge = cake(
        [(circle(27), 0, 3, 'Clip', {'top': 1}), (shape(p.icon, 42), 3, 5, 'Picture', {'top': 0.5})],
        {'Clip': p.clip, 'Picture': p.icon_color},
    )
    up = moved(turned(turned(clip, 'x', 90), 'z', 90), -12)
    shelf = [
        block('Mantel', WOOD, 170, 70, t, 2, (0, 39, -t / 2), top=1.5),
        block('Molding', '#a2672f', 152, 50, 10, 2, (0, 49, -t / 2 - 10)),
    ]
    # For the picture: a stocking with a cuff that hangs from the hook.
    foot = [
        a * 1.35
        for a in blob(
            [(-18, 40), (18, 40), (18, -4), (26, -18), (46, -24), (50, -40), (38, -50), (0, -50), (-18, -34)]
        )
    ]
    sock = [
        (foot, 0, 15, 'Stocking', {'top': 5, 'foot': 4}),
        (
            inter(foot, union(move(circle(22), 64, -54), move(circle(17), -24, -62))),
            4,
            15.4,
            'Cuff',
            {'top': 4},
        ),
        (move(rect(60, 26, 9), 0, 50), -2, 18, 'Cuff', {'top': 4, 'foot': 3}),
    ]
    sock = moved(stand(cake(sock, {'Stocking': RED, 'Cuff': CREAM})), -4, 2, -t / 2 - 88)
    loop = tube(
        'Loop',
        RED,
        curve([(x, -10, -t / 2 - z) for x, z in ((-13, 38), (-13, 22), (13, 22), (13, 38))]),
        1.6,
        10,
    )
    return clip + moved(badge, 30, -t - 56), up + stand(badge, 0, -2.8, 29 - t / 2) + shelf + sock + [loop]


@part(
    id='stocking_cuff_tag',
    name='Stocking cuff tags',
    **WINTER,
    look={'tilt': 60, 'turn': 10},
    blurb='A name for every stocking: sews or ties onto the cuff through two holes.',
    settings=[
        words('names', 'Names, with commas', 'Mia, Ben, Papa', 60, names=6, needed=True),
        font(default='pacifico'),
        number('wide', 'Width', 78, 50, 110, 2, 'mm'),
        color('tag', 'Tags', GREEN),
        color('ink', 'Names', CREAM),
        color('bow', 'Bows', RED),
    ],
)
def stocking_cuff_tag(p):
    w = p.wide
    out = []
    for i, name in enumerate(p.names):
        y = -i * 36
        tag = soften(union(rect(w, 25, 8), *[move(circle(8), s * (w / 2 - 4), 0) for s in (-1, 1)]), 0, 3)
        word = text(name, 13, p.font, fit=(w - 26, 17), thick=0.2)
        holes = both(move(circle(1.8), w / 2 - 2, 0))
        bow = move(shape('ribbon_bow', 19), 0, 14)
        layers = [
            (tag, 0, 3, 'Tags', {'top': 1}),
            (diff(offset(tag, -1.6), offset(tag, -2.8)), 3, 3.8, 'Names'),
            (word, 3, 4.2, 'Names', {'top': 0.3}),
            (bow, 0, 4.8, 'Bows', {'top': 0.7}),
            (holes, -1, 9, None),
        ]
        out += moved(
            cake([(r, *q) for r, *q in layers], {'Tags': p.tag, 'Names': p.ink, 'Bows': p.bow}), 0, y
        )
    return out


@part(
    id='gift_name_tags',
    name='Gift name tags',
    **WINTER,
    look={'tilt': 60, 'turn': 8},
    blurb='Tags in four shapes, one for each name you type: reusable every year.',
    settings=[
        words('names', 'Names, with commas', 'Emma, Liam, Mia, Max', 90, names=9, needed=True),
        number('wide', 'Width', 58, 45, 85, 1, 'mm'),
        color('one', 'Tags', RED),
        color('two', 'Other tags', GREEN),
        color('ink', 'Names', CREAM),
    ],
)
def gift_name_tags(p):
    kinds = ('christmas_bauble', 'mitten', 'tree', 'star')
    w, out, cords = p.wide, [], []
    across = 2 if len(p.names) < 5 else 3
    for i, name in enumerate(p.names):
        word = text(name, 15, 'pacifico', fit=(w * 0.94, 18), thick=0.3)
        high = w * 1.12
        region, lines = drawing(kinds[i % 4], w, high)
        band = move(rect(max(size(word)[0] + 10, w * 0.7), 21, 8), 0, -w * 0.1)
        body = soften(union(soften(region, 1, 1), band), 0, 2)
        top = max(a[:, 1].max() for a in body)
        edge = np.concatenate(body)
        x = edge[edge[:, 1].argmax()][0]
        body = union(body, move(circle(4.4), x, top))
        tint, other = ('Tags', 'Other tags')[:: 1 if i % 2 == 0 else -1]
        layers = [
            (body, 0, 2.6, tint, {'top': 0.8}),
            (diff(inter(lines, offset(region, -1)), offset(band, 1)) if lines else [], 2.6, 3.4, 'Names'),
            (band, 2.6, 3.6, other, {'top': 0.5}),
            (move(word, 0, -w * 0.1), 3.6, 4.8, 'Names', {'top': 0.3}),
            (move(circle(1.9), x, top + 0.4), -1, 9, None),
        ]
        at = (i % across) * (w + 12), -(i // across) * (high + 14)
        out += moved(scrapless(cake(layers, {'Tags': p.one, 'Other tags': p.two, 'Names': p.ink})), *at)
        cords.append(
            tube(
                'Cord',
                MUSTARD,
                curve(
                    [(x, top, 1), (x - 5, top + 8, 3), (x - 1, top + 15, 2), (x + 5, top + 8, 1), (x, top, 4)]
                ),
                0.9,
                8,
            ).moved(*at)
        )
    return out, out + cords


@part(
    id='burst_star_topper',
    thin=0.04,
    name='Star tree topper',
    **WINTER,
    look={'tilt': 10, 'turn': 18},
    blurb='A many-pointed star for the top of the tree, its rays sharp as frost. The cone fits the tip.',
    note="Glue the star onto the cone's flat side.",
    settings=[
        number('wide', 'Width', 150, 90, 220, 5, 'mm'),
        number('rays', 'Rays', 10, 6, 16),
        color('star', 'Star', MUSTARD),
        color('middle', 'Inner star', CREAM),
    ],
)
def burst_star_topper(p):
    r = p.wide / 2

    def facet(region_r, n, turn, z, high):
        # Each ray is shaped like a roof: high along its middle and low at its edges.
        return (
            spin(star(n, region_r, region_r * 0.42), turn),
            0,
            z,
            {'lift': lambda x, y, d: np.minimum(d * 0.9, high), 'grid': 3},
        )

    layers = []
    a, b = facet(r, p.rays, 0, 2.4, 9), facet(r * 0.66, p.rays, 180 / p.rays, 3.4, 12)
    layers += [
        (a[0], a[1], a[2], 'Star', a[3]),
        (b[0], b[1], b[2], 'Inner star', b[3]),
        (star(p.rays, r * 0.3, r * 0.15), 0, 12, 'Star', {'lift': dome(3)}),
    ]
    flat = cake(layers, {'Star': p.star, 'Inner star': p.middle})
    high = r + 18
    ledge = polygon([(-17, 0), (-14.8, 0), (-8.8, high), (-17, high)])
    cone = [
        lathe('Cone', p.star, [(14, 0), (16, 0), (10, high), (8, high)], 40),
        *pulled('Cone', p.star, ledge, 10),
    ]
    show = stand(flat, 0, 0, r + 34) + moved(cone, 0, 17, 12) + fir(60, GREEN, False, (0, 17, -16))
    return flat + moved(cone, r + 22), show


@part(
    id='s_ornament_hooks',
    name='Ornament hooks',
    **WINTER,
    look={'tilt': 62, 'turn': 12},
    blurb='Twelve S-hooks with a little star, leaf or heart in the middle. No more bent wire.',
    settings=[
        number('long', 'Length', 36, 26, 55, 1, 'mm'),
        number('count', 'Hooks', 12, 4, 24, 4),
        select('icon', 'Decoration', 'star', {'star': 'Star', 'heart': 'Heart', 'snowflake': 'Snowflake'}),
        color('one', 'Hooks', GREEN),
        color('two', 'Decoration', MUSTARD),
    ],
)
def s_ornament_hooks(p):
    k = p.long / 36
    path = [
        *(arc(6, 20, 180, 12) + (0, 12)).tolist(),
        (-5, 6),
        (5, -6),
        *(arc(5, 0, -200, 12) + (0, -12)).tolist(),
    ]
    line = stroke(curve(path, 3), 2.4)
    # Thicken small icons, because a small snowflake's arms would be too thin to print.
    icon = offset(shape(p.icon, 13), max(0.0, 0.5 / k - 0.5))
    layers = [(line, 0, 2.4, 'Hooks'), (icon, 0, 3.6, 'Decoration', {'top': 0.4})]
    one = scaled(scrapless(cake(layers, {'Hooks': p.one, 'Decoration': p.two})), k)
    flat = [b for i in range(p.count) for b in moved(one, (i % 4) * 19 * k, -(i // 4) * (p.long + 4 * k))]
    twig = [tube('Twig', BROWN, curve([(-30, 20, 2), (20, 24, 2), (74, 19, 2)], 10), [2.6, 2], 12)]
    needles = [
        rod('Needles', '#3f7a4f', (x, 21 + 2 * np.sin(x / 20), 2), (x + 9, 21 + s * 12, 3), 0.9, 0.3, 6)
        for x in np.arange(-30, 70, 3)
        for s in (-1, 1)
    ]
    tints = (RED, '#e9dcc3', '#2f7f86', RED)
    balls = [
        b
        for i in range(4)
        for b in (
            ball('Ball', tints[i], (i * 19 - 1, -33, 4), (8.6, 8.6, 6), 32),
            rod('Cap', MUSTARD, (i * 19 - 1, -25, 4), (i * 19 - 1, -21.6, 4), 2.4),
        )
    ]
    return (
        flat,
        lambda: scaled(twig + needles + balls, k) + [b for i in range(4) for b in moved(one, i * 19 * k)],
    )


@part(
    id='tree_card_holder',
    name='Tree place cards',
    **WINTER,
    look={'tilt': 18, 'turn': 18},
    blurb='A little fir with a slot that holds a place card or a photo. One for each guest.',
    fits='Trees, Card',
    settings=[
        number('high', 'Height', 70, 45, 110, 5, 'mm'),
        number('count', 'Trees', 3, 1, 6),
        color('tree', 'Trees', GREEN),
        color('star', 'Stars', MUSTARD),
        color('foot', 'Feet', WOOD),
    ],
)
def tree_card_holder(p):
    k = p.high / 70
    body = lathe(
        'Trees',
        p.tree,
        [
            (0, 5),
            (14, 5),
            *[q for i in range(4) for q in ((21 - 4.6 * i, 9 + 13 * i), (12.6 - 3.4 * i, 20 + 13 * i))],
            (0, 66),
        ],
        96,
        lambda a, r, z: r * (1 + 0.06 * np.cos(12 * a)),
    )
    foot = cake([(circle(18), 0, 6.4, 'Feet', {'top': 1, 'foot': 0.4})], {'Feet': p.foot})
    slot = cake(
        [
            (move(rect(54, 18, 4), 0, 1), 0, 9, 'Feet', {'top': 1.2, 'foot': 0.4}),
            (rect(60, 1.8), 3, 20, None),
        ],
        {'Feet': p.foot},
    )
    top = stand(cake([(shape('star', 15), 0, 4, 'Stars', {'top': 0.8})], {'Stars': p.star}), 0, 2, 70)
    # The slot for the card is in front of the lowest branches, which would keep the card out.
    one = scaled([body, *foot, *moved(slot, 0, -24.4), *top], k)
    trees = [b for i in range(p.count) for b in moved(one, (i % 3) * 66 * k, (i // 3) * 60 * k)]
    name = cake(
        [(rect(64, 34, 1.5), 0, 0.8, 'Card'), (text('Emma', 15, 'pacifico'), 0.8, 1.2, 'Ink')],
        {'Card': '#fffaf0', 'Ink': RED},
    )
    cards = [
        b for i in range(p.count) for b in scaled(stand(name, (i % 3) * 66, (i // 3) * 60 - 23.8, 20.2), k)
    ]
    return trees, trees + cards


@part(
    id='cocoa_bar_sign',
    name='Cocoa bar sign',
    **WINTER,
    look={'tilt': 14, 'turn': -14},
    blurb='Opens the hot chocolate season: a steaming mug with marshmallows beside your words.',
    settings=[
        words('top', 'First line', 'Hot Cocoa', 16),
        words('low', 'Second line', 'BAR', 16),
        number('wide', 'Width', 190, 120, 240, 5, 'mm'),
        color('board', 'Board', BROWN),
        color('ink', 'Words', CREAM),
        color('mug', 'Mug', RED),
    ],
)
def cocoa_bar_sign(p):
    board = soften(union(rect(190, 84, 12), move(circle(52), -62, 6)), 0, 8)
    cup_ = soften(polygon([(-21, 14), (21, 14), (17, -26), (-17, -26)]), 5, 0)
    ear = move(diff(circle(12), circle(6.4)), -22, -4)
    foam = union(
        move(rect(44, 9, 4), 0, 14),
        *[move(spin(rect(11, 9, 2.4), a), x, y) for x, y, a in ((-10, 21, 12), (3, 22, -10), (13, 19, 24))],
    )
    steam = union(
        *[stroke(curve([(x, 30), (x + 4, 36), (x - 2, 42), (x + 2, 49)]), [2, 3.6, 1.6]) for x in (-10, 4)]
    )
    at = lambda r: move(r, -62, 0)
    # Leave out the border where a foot holds the board.
    feet = (-30, 74)
    stands = [move(rect(14, 16), x, -42) for x in feet]
    layers = [
        (board, 0, 4, 'Board', {'top': 1.4}),
        (diff(offset(board, -3), offset(board, -4.8), *stands), 4, 4.8, 'Words'),
        (at(union(cup_, ear)), 4, 6, 'Mug', {'lift': dome(2.4)}),
        (at(foam), 4, 8.4, 'Words', {'top': 1}),
        (at(steam), 4, 5.6, 'Words', {'top': 0.4}),
        (at(move(shape('heart', 15), 0, -8)), 6, 8, 'Words', {'top': 0.4}),
        (move(text(p.top, 22, 'pacifico', fit=(106, 28), thick=0.2), 30, 14), 4, 5.6, 'Words', {'top': 0.4}),
        (move(text(p.low, 20, 'luckiest-guy', fit=(96, 22)), 30, -20), 4, 5.6, 'Mug', {'top': 0.4}),
    ]
    k = p.wide / 210
    flat = scaled(cake(layers, {'Board': p.board, 'Words': p.ink, 'Mug': p.mug}), k)
    foot = scaled(
        cake(
            [
                # The foot reaches as far to the front as to the back. Otherwise a draft could blow the board
                # over.
                (polygon([(0, 0), (52, 0), (52, 4), (31, 22), (28, 22), (24, 11), (0, 4)]), 0, 9, 'Feet'),
                (move(rect(4.6, 40), 26, 24), -1, 20, None),
            ],
            {'Feet': p.board},
        ),
        k,
    )
    legs = [b for x in feet for b in moved(turned(turned(foot, 'x', 90), 'z', 90), (x - 4.5) * k, -26 * k, 0)]
    return flat + moved(foot, -50 * k, -80 * k) + moved(foot, 10 * k, -80 * k), stand(
        flat, 0, 2 * k, 46 * k
    ) + legs


@part(
    id='snowman_build_kit',
    name='Snowman kit',
    **WINTER,
    note='Glue the pegs behind carrot and buttons. Outdoors print it in PETG or ASA.',
    look={'tilt': 8, 'turn': 16},
    blurb='Carrot, coal, pipe and buttons on pegs: all that a real snowman needs. The snow is up to you.',
    settings=[
        number('carrot', 'Carrot length', 95, 60, 140, 5, 'mm'),
        number('coals', 'Coals', 8, 5, 12),
        color('nose', 'Carrot', '#e8842c'),
        color('coal', 'Coals', INK),
        color('pipe', 'Pipe', BROWN),
        color('button', 'Buttons', RED),
    ],
)
def snowman_build_kit(p):
    n = p.carrot
    carrot = lathe(
        'Carrot',
        p.nose,
        [
            (0, 0),
            (n * 0.13, 0),
            (n * 0.15, 3),
            *[
                (n * 0.15 * (1 - t) ** 0.8 + 1.4 - 0.5 * (i % 2), 3 + n * t * 0.98)
                for i, t in enumerate(np.linspace(0.06, 0.98, 16))
            ],
            (0, n + 4),
        ],
        40,
    )
    peg = lathe('Pegs', p.nose, [(0, 0), (6, 0), (6, 2), (5, 4), (1.6, 46), (0, 48)], 20)
    rng = np.random.default_rng(6)
    coals = []
    for i in range(p.coals):
        lump = f.whole(
            f.skin(
                'Coals',
                p.coal,
                f.above(f.rough(f.egg((0, 0, 4), (12, 12, 10)), 1.6, 6, i + 1)),
                (-16, -16, 0),
                (16, 16, 20),
                1.2,
            ),
            200,
        )
        coals.append([lump.turned('z', float(rng.uniform(0, 300)))])
    button = cake(
        [
            (circle(13), 0, 4, 'Buttons', {'top': 1.4}),
            (ring(circle(13), 3), 4, 5, 'Buttons', {'top': 0.6}),
            (both(union(move(circle(2), 4, 4), move(circle(2), 4, -4))), 1.5, 9, None),
        ],
        {'Buttons': p.button},
    )
    pipe = cake(
        [
            (
                union(
                    move(rect(26, 26, 7), 0, 0),
                    stroke(curve([(8, -8), (30, -14), (56, 4), (76, 8)]), [9, 7, 7]),
                ),
                0,
                12,
                'Pipe',
                {'top': 3, 'foot': 0.6},
            ),
            (move(rect(30, 5, 2), 0, 11), 0, 14, 'Pipe', {'top': 1}),
        ],
        {'Pipe': p.pipe},
    )
    pegs = row([[peg]] * 6, 5)
    top = moved(row(coals[: (p.coals + 1) // 2], 5), 0, 0) + moved(
        row(coals[(p.coals + 1) // 2 :], 5), 0, -30
    )
    buttons = moved(row([button] * 3, 6), -52, -66)
    flat = top + buttons + moved(pipe, 20, -64) + moved([carrot], -30, 46) + moved(pegs, 50, 46)
    return flat, lambda: snowman([carrot], coals, button, pipe)


def snowman(nose, coals, button, pipe):
    """For the picture: the head and shoulders of a real snowman that wears the whole set."""
    head, body = (0, 0, 172), (0, 0, 42)
    snow = [
        f.skin('Snow', '#f6f9ff', f.above(f.rough(f.ball(at, r), 2, 26, i + 1)), low, high, 3)
        for i, (at, r, low, high) in enumerate(
            ((head, 74, (-82, -82, 92), (82, 82, 252)), (body, 104, (-112, -112, 0), (112, 112, 152)))
        )
    ]

    def on(bodies, at, r, side, up):
        """Puts bodies where they are pressed into a ball of snow. `side`, `up`: degrees to the right and
        above the middle."""
        a, e = np.radians((side, up))
        way = r * np.array([np.sin(a) * np.cos(e), -np.cos(a) * np.cos(e), np.sin(e)])
        return moved(turned(turned(bodies, 'x', 90 - up), 'z', side), *(way + at))

    out = on(nose, head, 72, 0, 2)
    for one, side in zip(coals, (-20, 20)):
        out += on(one, head, 70, side, 24)
    mouth = coals[2:]
    for one, side in zip(mouth, np.linspace(-30, 30, len(mouth))):
        out += on([b.scaled(0.8) for b in one], head, 70, side, -32 + 12 * (side / 30) ** 2)
    for up in (36, 16, -6):
        out += on(button, body, 103, 0, up)
    held = turned(moved(stand(pipe), -76), 'z', 124)
    return snow + out + moved(held, 27, -56, 143)


@part(
    id='advent_calendar_box',
    name='Advent calendar box',
    **WINTER,
    look={'tilt': 16, 'turn': 22},
    blurb='A town house with numbered doors: one drawer a day, each big enough for chocolate.',
    note='Print the drawers in several batches; set which half with "Pieces".',
    settings=[
        select(
            'print',
            'Pieces',
            'house',
            {'house': 'The house', 'drawers': 'Drawers 1 to 12', 'more': 'Drawers 13 to 24'},
        ),
        number('deep', 'Drawer depth', 46, 35, 60, 1, 'mm'),
        color('house', 'House', NIGHT),
        color('one', 'Drawers', RED),
        color('two', 'Other drawers', GREEN),
        color('ink', 'Numbers', CREAM),
    ],
)
def advent_calendar_box(p):
    w, h, wall = 36.0, 27.0, 2.0
    across, rows = 4, 6
    W, H = across * (w + wall) + wall, rows * (h + wall) + wall
    cells = [
        ((i - (across - 1) / 2) * (w + wall), wall + h / 2 + j * (h + wall))
        for j in range(rows)
        for i in range(across)
    ]
    roof = polygon(
        [
            (-W / 2, H - 1),
            (W / 2, H - 1),
            (W * 0.3, H + 24),
            (W * 0.12, H + 24),
            (0, H + 38),
            (-W * 0.12, H + 24),
            (-W * 0.3, H + 24),
        ]
    )
    body = union(move(rect(W, H), 0, H / 2), roof)
    snow = inter(diff(offset(body, 2), offset(body, -4)), move(rect(W * 2, 60), 0, H + 29))
    box_ = cake(
        [
            (body, 0, p.deep + 2.5, 'House', {'foot': 0.4}),
            ([c for q in cells for c in move(rect(w, h), *q)], 2, 999, None),
            (snow, 0, p.deep + 5.5, 'Snow', {'top': 1}),
            (move(shape('star', 15), 0, H + 17), p.deep + 1.5, p.deep + 4.5, 'Numbers', {'top': 0.5}),
        ],
        {'House': p.house, 'Snow': SNOW, 'Numbers': p.ink},
    )
    order = [7, 18, 3, 21, 12, 1, 24, 9, 15, 5, 20, 10, 2, 17, 13, 23, 8, 19, 4, 14, 22, 6, 16, 11]
    # The grip of the drawer slants outwards from below. A straight one would have nothing below it to print
    # on.
    grip = [(x, y - h / 2, z) for x in (-5, 5) for y, z in ((1.8, 1.6), (7.8, 1.6), (7.8, 6.6), (6.6, 6.6))]

    def drawer(day, tint):
        name = 'Drawers' if tint == p.one else 'Other drawers'
        face = rect(w - 0.8, h - 0.8, 1.4)
        number_ = text(str(day), 12, 'luckiest-guy', fit=(w - 12, 13))
        front = stand(
            cake(
                [
                    (face, 0, 2, name, {'top': 0.4}),
                    (move(number_, 0, 2), 2, 3, 'Numbers'),
                ],
                {name: tint, 'Numbers': p.ink},
            )
            + [hull('Numbers', p.ink, grip)],
            0,
            -p.deep / 2 + 2,
            h / 2 - 0.4,
        )
        tray = cake(
            [
                (rect(w - 0.8, p.deep, 1), 0, h - 5, name),
                (offset(rect(w - 0.8, p.deep, 1), -1.4), 1.2, 99, None),
            ],
            {name: tint},
        )
        return front + tray

    up = stand(box_, 0, p.deep / 2 + 2)
    drawers = {day: drawer(day, (p.one, p.two)[(i + i // 4) % 2]) for i, day in enumerate(order)}
    show = list(up)
    for (x, y), day in zip(cells, order):
        show += moved(drawers[day], x, -0.2 - (16 if day in (1, 9) else 0), y - h / 2 + 0.4)
    if p.print == 'house':
        # Add one drawer of each color, so that owners can test the fit.
        return box_ + moved(drawers[7], -W / 2 - w / 2 - 8, p.deep / 2) + moved(
            drawers[18], -W / 2 - w / 2 - 8, p.deep * 1.5 + 8
        ), show
    days = range(1, 13) if p.print == 'drawers' else range(13, 25)
    return [
        b for i, d in enumerate(days) for b in moved(drawers[d], (i % 4) * (w + 5), -(i // 4) * (p.deep + 8))
    ], show


@part(
    id='advent_drawer_tree',
    name='Advent drawer tree',
    **WINTER,
    look={'tilt': 12, 'turn': 16},
    blurb='A tree of ten round boxes around a trunk. Fill them for the last days before Christmas.',
    settings=[
        number('wide', 'Width', 150, 130, 210, 5, 'mm'),
        number('deep', 'Depth', 42, 30, 60, 1, 'mm'),
        color('tree', 'Tree', GREEN),
        color('one', 'Cups', RED),
        color('ink', 'Numbers', CREAM),
        color('star', 'Star', MUSTARD),
    ],
)
def advent_drawer_tree(p):
    r = p.wide / 8.6
    pitch = 2 * r + 2.4
    spots = [((i - (3 - j) / 2) * pitch, j * pitch * 0.87) for j in range(4) for i in range(4 - j)]
    trunk = move(rect(r * 1.5, r * 1.4, 2), 0, -r * 1.5)
    body = soften(union(*[move(circle(r + 3.4), *q) for q in spots]), 0, 6)
    body = union([a for a in body if a[:, 0].min() < -r], trunk)
    holes = [c for q in spots for c in move(circle(r), *q)]
    tip = (0, 3 * pitch * 0.87 + r * 1.7)
    frame = cake(
        [
            (body, 0, p.deep, 'Tree', {'foot': 0.4, 'top': 0.8}),
            (trunk, 0, p.deep, 'Trunk', {'top': 0.8}),
            # A wide foot, because the tree would easily fall over on its trunk alone.
            (move(rect(r * 5, 5, 2), 0, 2.5 - r * 2.2), 0, p.deep, 'Trunk', {'top': 0.8}),
            (holes, 2, 999, None),
            (move(shape('star', r * 1.7), *tip), 0, p.deep * 0.5, 'Star', {'top': 1}),
        ],
        {'Tree': p.tree, 'Trunk': BROWN, 'Star': p.star},
    )
    cups = []
    for i in range(10):
        number_ = text(str(24 - i), r * 0.75, 'luckiest-guy', fit=(r * 1.2, r))
        from_front = cake(
            [(circle(r - 0.5), 0, 2.4, 'Cups', {'top': 0.6}), (number_, 2.4, 3.4, 'Numbers')],
            {'Cups': p.one, 'Numbers': p.ink},
        )
        from_front += [
            lathe('Knob', p.star, [(0, 2), (r * 0.14, 2), (r * 0.2, 6), (0, 7.4)], 20).moved(0, -r * 0.68)
        ]
        # The drawers of this calendar are round cups. On wide cups, the walls lean inwards below the face,
        # which would otherwise sag between them.
        lean = max(r - 20, 0)
        inside = [(r - 2 - lean, 0.5), (r - 2, 0.5 - lean), (r - 2, -p.deep + 4)]
        sleeve = lathe('Cups', p.one, [*inside, (r - 0.5, -p.deep + 4), (r - 0.5, 0.5)], 56)
        cups.append([*from_front, sleeve])
    show = stand(frame, 0, p.deep)
    for q, c in zip(spots, cups):
        show += stand(moved(c, *q), 0, 0.6)
    # The cups print face up: the ring at the bottom stands on the print bed, and the face bridges it.
    flat = [
        b
        for i, c in enumerate(cups)
        for b in moved(on_plate(c), (i % 2) * (2 * r + 4), (i // 2) * (2 * r + 4))
    ]
    return frame + moved(flat, p.wide / 2 + r + 6, -r), show


@part(
    id='christmas_countdown_block',
    name='Christmas countdown',
    **WINTER,
    look={'tilt': 18, 'turn': 18},
    blurb='Two number blocks in a sleigh-red stand: turn them every morning until it is zero.',
    settings=[
        words('words', 'Words', 'days until Christmas', 24),
        number('size', 'Block', 42, 30, 60, 1, 'mm'),
        color('stand', 'Stand', RED),
        color('block', 'Blocks', CREAM),
        color('ink', 'Numbers', GREEN),
    ],
)
def christmas_countdown_block(p):
    s = p.size

    def cube(digits):
        """A cube with digits on its front, right, back, left, top and bottom."""
        below = mirror(text(digits[5], s * 0.62, 'luckiest-guy'))
        out = cake(
            [(rect(s, s, 2), 0, s, 'Blocks', {'top': 1.2, 'foot': 0.5}), *sunk(below, 'Numbers')],
            {'Blocks': p.block, 'Numbers': p.ink},
        )
        for i, d in enumerate(digits[:5]):
            glyph = cake([(text(d, s * 0.62, 'luckiest-guy'), 0, 1, 'Numbers')], {'Numbers': p.ink})
            face = stand(glyph, 0, -s / 2 + 0.3, s / 2)
            out += turned(face, 'z', 90 * i) if i < 4 else moved(glyph, 0, 0, s - 0.3)
        return out

    # Both cubes have 0, 1 and 2, so that they can show every date. The 6 is also used as a 9.
    left, right = cube('012345'), cube('201678')
    w = 2 * s + 12
    tray = cake(
        [
            (move(rect(w + 8, s + 19, 6), 0, 3.5), 0, 20, 'Stand', {'top': 1.4, 'foot': 0.5}),
            (rect(w - 6, s + 1, 1.5), 14, 99, None),
            # A recess takes the raised number on the underside of each block, so that the blocks don't rock.
            (rect(w - 6, s * 0.74), 13, 99, None),
            (move(rect(18.4, 5.4), 0, s / 2 + 6.4), 4, 99, None),
        ],
        {'Stand': p.stand},
    )
    word = text(p.words, 8, 'pacifico', fit=(w - 2, 11), thick=0.2)
    tray += stand(cake([(word, 0, 1.4, 'Words')], {'Words': p.block}), 0, -s / 2 - 5.7, 9.6) if word else []
    # The reindeer looks over the blocks from a slot behind them.
    head = shape('reindeer', s * 0.9)
    low, up = box(head)[1], s + 10
    neck = move(rect(18, up), 0, low + 4 - up / 2)
    deer = cake([(union(head, neck), 0, 5, 'Reindeer', {'top': 1})], {'Reindeer': BROWN})
    show = (
        tray
        + moved(turned(left, 'z', -90), -s / 2 - 1, 0, 14.2)
        + moved(turned(right, 'z', -180), s / 2 + 1, 0, 14.2)
        + stand(deer, 0, s / 2 + 8.9, up - low)
    )
    return tray + moved(left, -s / 2 - 3, s + 15) + moved(right, s / 2 + 3, s + 15) + moved(
        deer, w / 2 + s * 0.6 + 6, 0
    ), show


@part(
    id='flat_nativity_set',
    name='Nativity set',
    **WINTER,
    look={'tilt': 16, 'turn': 14},
    blurb='Mary, Joseph and the child under a star, simple shapes in soft colors. Stands on any shelf.',
    note='Small parts: not for children under 3.',
    settings=[
        number('high', 'Stable height', 120, 80, 180, 5, 'mm'),
        color('wood', 'Stable', WOOD),
        color('mary', 'Mary', TEAL),
        color('joseph', 'Joseph', BROWN),
        color('star', 'Star', MUSTARD),
    ],
)
def flat_nativity_set(p):
    k = p.high / 120
    frame = union(
        stroke([(-50, 0), (-50, 62), (0, 100), (50, 62), (50, 0)], 7),
        stroke([(-60, 55), (0, 102), (60, 55)], 8),
    )
    stable = cake(
        [
            (frame, 0, 26, 'Stable', {'top': 1}),
            (move(rect(124, 5, 1), 0, -2), 0, 52, 'Stable', {'top': 1}),
            (move(shape('star', 27), 0, 112), 0, 12, 'Star', {'top': 2}),
        ],
        {'Stable': p.wood, 'Star': p.star},
    )

    def person(x, h, tint, veil, name):
        body = lathe(
            name,
            tint,
            [(0, 0), *curve([(12, 0), (12.6, 3), (9, h * 0.4), (6, h * 0.68), (0, h * 0.7)], 8).tolist()],
            48,
        )
        head = ball('Faces', '#f0c9a4', (0, -1, h * 0.76), h * 0.13, 28)
        hood = f.skin(
            name + ' hood',
            veil,
            f.cut(
                f.egg((0, 0.6, h * 0.76), (h * 0.165, h * 0.16, h * 0.17)),
                f.egg((0, -h * 0.16, h * 0.74), (h * 0.115, h * 0.14, h * 0.12)),
            ),
            (-14, -14, h * 0.5),
            (14, 14, h),
            0.7,
        )
        hands = ball('Faces', '#f0c9a4', (0, -8.6, h * 0.42), (2.4, 2, 3), 16)
        eyes = [ball('Eyes', INK, (s * h * 0.045, -1 - h * 0.122, h * 0.765), 0.8, 10) for s in (-1, 1)]
        return moved([body, head, hood, hands, *eyes], x, -14)

    crib = cake(
        [(rect(27, 15, 3), 0, 9, 'Stable', {'top': 1}), (offset(rect(27, 15, 3), -2), 5, 20, None)],
        {'Stable': p.wood},
    )
    child = [
        ball('Child', CREAM, (1, 0, 9), (9, 5, 4.4), 24),
        ball('Faces', '#f0c9a4', (-7, 0, 10.6), 3.8, 20),
        *[ball('Eyes', INK, (-7 + s * 1.4, -2.9, 12.4), 0.6, 8) for s in (-1, 1)],
    ]
    family = (
        person(-29.5, 52, p.mary, CREAM, 'Mary')
        + person(29.5, 60, p.joseph, MUSTARD, 'Joseph')
        + moved(crib + child, 0, -18)
    )
    up = moved(stand(stable), 0, 12, 4.5)
    return scaled(stable + moved(family, 0, -34), k), scaled(up + moved(family, 0, -4, 5), k)
