"""Lights, candle holders, trays and a clock for tables and shelves."""

from dataclasses import replace

import numpy as np
from kit import field as f
from kit import props
from kit.cake import cake, sunk
from kit.colors import BLUSH, CREAM, INK, MOSS, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.fits import HOURS, MINUTES
from kit.house import fir
from kit.outline import blob, circle, curve, polygon, rect, stroke, wave
from kit.outlines import shape
from kit.people import shoe
from kit.place import around, lit, moved, row, scaled, stand, turned
from kit.solid import ball, lathe, ribs, rod, tube
from kit.text import text
from kit.vessel import dish
from kit.work import diff, filled, inter, mirror, move, offset, ring, scale, soften, spin, union

from .registry import part
from .settings import check, color, font, number, select
from .settings import text as words


def shining(body, strength, count):
    """For the picture: a shade that is lit from inside. It is brighter at its lower edge, and its ribs stay
    visible."""
    q = body.points
    a, z = np.arctan2(q[:, 1], q[:, 0]), (q[:, 2] - q[:, 2].min()) / np.ptp(q[:, 2])
    return [replace(body, glow=strength * (1 - 0.65 * z) * (1 + (0.3 * np.cos(count * a) if count else 0)))]


LED = 'LED light only: no candle and no hot bulb.'


@part(
    id='mushroom_lamp',
    name='Mushroom lamp',
    cat='home',
    sub='Candles and lights',
    blurb='A soft glowing cap on a sturdy stem. A round light lies hidden on the stem: up to 65 mm under a cap of 150 mm, less under a smaller one.',
    note=LED + ' The cap needs supports inside.',
    settings=[
        number('wide', 'Cap width', 150, 100, 200, 5, 'mm'),
        number('high', 'Height', 150, 100, 210, 5, 'mm'),
        select('cap', 'Cap', 'ribs', {'ribs': 'Fine gills', 'plain': 'Smooth'}),
        color('shade', 'Cap color', '#f3cf9e'),
        color('stem', 'Stem', '#c9694a'),
    ],
    look={'dark': True, 'tilt': 10},
)
def mushroom_lamp(p):
    r, h = p.wide / 2, p.high
    cap = h * 0.5
    body = lathe(
        'Stem',
        p.stem,
        [
            (0, 0),
            *curve(
                [
                    (r * 0.5, 0),
                    (r * 0.44, h * 0.08),
                    (r * 0.26, h * 0.3),
                    (r * 0.3, h * 0.5),
                    (r * 0.5, h * 0.6),
                ],
                8,
            ),
            (r * 0.5, h * 0.64),
            (r * 0.46, h * 0.64),
            (r * 0.46, h * 0.61),
            (0, h * 0.61),
        ],
        96,
    )
    outer = curve(
        [(r * 0.97, 0), (r, cap * 0.14), (r * 0.86, cap * 0.55), (r * 0.46, cap * 0.92), (0.5, cap)], 10
    )
    inner = [(max(0, a - 2), z - 2 * (z / cap) ** 0.6) for a, z in outer]
    dome = lathe(
        'Cap',
        p.shade,
        [*outer[:-1], (0, cap), (0, cap - 2), *inner[::-1][1:]],
        180,
        ribs(48, 1.4) if p.cap == 'ribs' else None,
    )
    # Gills carry the cap. Their slanted steps rest on the rim of the stem, with room for the light above it.
    # The gills are joined to the wall of the cap, because they would wobble if they printed alone.
    seat = h * 0.64 - (h - cap)
    gill = polygon(
        [
            (r * 0.53, 0),
            (r * 0.97 - 1, 0),
            *[(q + 1, z + 0.6) for q, z in inner if q > r * 0.45],
            (r * 0.45, seat + r * 0.05),
            (r * 0.53, seat - r * 0.03),
        ]
    )
    gill = stand(cake([(gill, 0, 1.4, 'Cap')], {'Cap': p.shade}), 0, 0.7)
    gills = around(gill, 8)
    lamp = shining(dome, 1.1, 48 if p.cap == 'ribs' else 0) + lit([body], 0.08)
    return [dome, *gills, body.moved(r * 1.6 + 6)], moved(lamp[:1], 0, 0, h - cap) + lamp[1:]


@part(
    id='pendant_shade_ribbed',
    name='Ribbed pendant shade',
    cat='home',
    sub='Candles and lights',
    blurb='Deep ribs that spread warm light over the table. Slips onto the ring of a usual lamp socket.',
    note='LED bulbs up to 7 W only. Measure the ring of your socket first: 40 mm for E27, 28 mm for E14.',
    settings=[
        number('wide', 'Width', 200, 120, 240, 5, 'mm'),
        number('high', 'Height', 130, 80, 200, 5, 'mm'),
        number('socket', 'Socket hole', 41, 27, 46, 0.5, 'mm'),
        number('ribs', 'Ribs', 40, 16, 60, 2),
        color('shade', 'Shade', CREAM),
    ],
    look={'dark': True, 'tilt': -6},
)
def pendant_shade_ribbed(p):
    r, h, s = p.wide / 2, p.high, p.socket / 2
    outer = curve([(r, 0), (r * 0.97, h * 0.2), (r * 0.7, h * 0.6), (s + 14, h * 0.86), (s + 9, h)], 10)
    inner = [(q - 2, z) for q, z in outer if z < h * 0.84]
    flute = lambda a, q, z: q + np.clip(q / r, 0.25, 1) * 2.6 * np.cos(p.ribs * a)
    shade = lathe(
        'Shade',
        p.shade,
        [
            *[(q, z, 1) for q, z in outer],
            (s, h, 0),
            (s, h - 3, 0),
            (s + 5, h - 7, 0),
            *[(q, z, 1) for q, z in inner[::-1]],
        ],
        p.ribs * 6,
        flute,
    )
    bulb = lit([ball('Bulb', '#ffe2ae', (0, 0, h * 0.42), (22, 22, 25))], 8)
    cord = [
        rod('Socket', '#b98b45', (0, 0, h - 24), (0, 0, h + 20), s * 0.8, s * 0.5),
        rod('Cord', '#c9c2b4', (0, 0, h + 10), (0, 0, h + 130), 2.4),
    ]
    return [shade], shining(shade, 0.85, p.ribs) + bulb + lit(cord, 0.15)


@part(
    id='candle_plate',
    name='Candle plate with handle',
    cat='home',
    sub='Candles and lights',
    blurb='The old bedside candlestick, made for an LED tealight that you can carry to bed.',
    note='LED candles only: printed plastic softens near a flame.',
    settings=[
        number('candle', 'Candle width', 39, 20, 80, 1, 'mm'),
        select('edge', 'Edge', 'scallop', {'scallop': 'Scalloped', 'round': 'Round'}),
        color('plate', 'Plate', TEAL),
        color('rim', 'Candle ring', MUSTARD),
    ],
    look={'tilt': 32, 'turn': 30},
)
def candle_plate(p):
    c = p.candle / 2
    r = c + 30
    edge = soften(wave(r, 14, 5), 0, 4) if p.edge == 'scallop' else circle(r)
    plate = dish('Plate', p.plate, edge, 14, 9, 3, 2.6, radial=True)
    cupped = cake([(diff(circle(c + 4), circle(c + 0.6)), 2, 13, 'Ring', {'top': 1.4})], {'Ring': p.rim})
    # The handle is a whole ring. An open end would have nothing below it to print on.
    a = np.linspace(0, 2 * np.pi, 48, endpoint=False)
    ring_ = np.column_stack([r + 17 + 14 * np.cos(a), 0 * a, 14.6 + 11.4 * np.sin(a)])
    loop = tube('Plate', p.plate, ring_, 3.2, 16, closed=True)
    light = (
        props.tealight(0, 0, 2.6)
        if c < 23
        else [
            lathe('Candle', CREAM, [(0, 2), (c, 2), (c, 50 + c), (c - 2, 52 + c), (0, 48 + c)], 60),
            *moved(props.tealight()[1:], 0, 0, 36 + c),
        ]
    )
    # A pad below the handle, which would otherwise stand on a single point.
    pad = cake([(stroke([(r, 0), (r + 22, 0)], 9), 0, 3, 'Plate', {'top': 1})], {'Plate': p.plate})
    out = [plate, loop, *pad, *cupped]
    return out, out + light


@part(
    id='pillar_candle_holder_trio',
    name='Pillar candle holder trio',
    cat='home',
    sub='Candles and lights',
    blurb='Three turned candlesticks in three heights: a row on the mantelpiece, or a group on the table.',
    note='LED candles only: printed plastic softens near a flame.',
    settings=[
        number('high', 'Tallest', 150, 90, 220, 5, 'mm'),
        number('candle', 'Candle width', 60, 40, 80, 1, 'mm'),
        color('one', 'Tall', NIGHT),
        color('two', 'Middle', MUSTARD),
        color('three', 'Small', BLUSH),
    ],
    look={'tilt': 14, 'turn': 14},
)
def pillar_candle_holder_trio(p):
    c = p.candle / 2

    def holder(name, tint, h, kind):
        neck = c * 0.32
        knots = {
            0: [
                (neck, 0.26),
                (neck * 1.9, 0.34),
                (neck, 0.42),
                (neck * 0.9, 0.6),
                (neck * 1.5, 0.68),
                (neck * 0.9, 0.76),
            ],
            1: [(neck * 0.9, 0.3), (neck * 2.2, 0.52), (neck * 0.9, 0.74)],
            2: [(neck * 1.1, 0.34), (neck * 1.9, 0.46), (neck * 1.1, 0.58), (neck * 1.2, 0.7)],
        }[kind]
        # Below the plate for the candle, the stem widens at 45 degrees. A flat underside would hang in the
        # air while printing.
        opens = h - 5 - (c + 4 - neck)
        # High holders need a broad foot. Otherwise they fall over when somebody bumps the table.
        wide = max(c, h * 0.2)
        foot = curve(
            [
                (wide * 0.95, 4),
                (wide * 0.8, h * 0.1),
                *[(r, z * h) for r, z in knots if z * h < opens - 3],
                (neck, opens),
            ],
            8,
        )
        line = [
            (0, 0),
            (wide, 0),
            (wide, 4),
            *foot,
            (c + 4, h - 5),
            (c + 4, h),
            (c + 1, h),
            (c + 0.8, h - 4),
            (0, h - 4),
        ]
        stick_ = lathe(name, tint, line, 96)
        candle = lathe(
            'Candle',
            CREAM,
            [
                (0, h - 4),
                (c, h - 4),
                (c, h + c * 1.7),
                (c - 2, h + c * 1.7 + 2),
                (c - 5, h + c * 1.7),
                (0, h + c * 1.6),
            ],
            60,
        )
        flame = lathe('Flame', '#ffc95e', [(0, 0), (2.6, 3), (3.2, 6), (0, 16)], 20).moved(0, 0, h + c * 1.6)
        return [stick_], [stick_, candle, lit(flame, 1.2)]

    sets = [
        holder('Tall', p.one, p.high, 0),
        holder('Middle', p.two, p.high * 0.72, 1),
        holder('Small', p.three, p.high * 0.46, 2),
    ]
    k = max(c, p.high * 0.17)
    spots = ((-k * 1.7, k * 0.5), (k * 1.5, k * 0.7), (k * 0.2, -k * 1.9))
    return row([s[0] for s in sets], 6), [b for s, (x, y) in zip(sets, spots) for b in moved(s[1], x, y)]


@part(
    id='waterfall_incense_burner',
    name='Waterfall incense burner',
    cat='home',
    sub='Candles and lights',
    blurb='Smoke that flows downhill like water: over three ledges into a pool. For backflow incense cones.',
    note='Glows on top: put the cone on a metal washer, the burner on a plate, and stay in the room. Print it in PETG or ABS, without supports.',
    settings=[
        number('high', 'Height', 120, 80, 180, 5, 'mm'),
        number('hole', 'Smoke hole', 5, 3, 7, 0.5, 'mm'),
        check('tree', 'Little pine', True),
        color('rock', 'Rock', '#6f7683'),
        color('pool', 'Moss', MOSS),
    ],
    look={'tilt': 14, 'turn': 22},
)
def waterfall_incense_burner(p):
    k = p.high / 120
    # Rocks in steps, with the highest in the back. Each holds a pool that runs over into the next one.
    crags = (
        (0, 22, 112, 34, 30),
        (-17, 21, 92, 24, 32),
        (19, 20, 78, 26, 34),
        (-5, 6, 74, 38, 34),
        (-26, 8, 52, 24, 36),
        (10, -8, 42, 42, 34),
        (30, 4, 56, 22, 34),
        (-16, -10, 24, 40, 34),
    )

    def crag(i, x, y, h, w, d):
        block, turn = (
            f.cube((0, 0, 0), (w, d, h + 16), 2.4),
            f.turned(x=3 - i % 3 * 3, y=i % 2 * 6 - 3, z=i * 37 % 25 - 12),
        )
        return lambda q: block((q - (x, y, h / 2 - 8)) @ turn)

    rock = f.rough(f.blend(0.8, *[crag(i, *c) for i, c in enumerate(crags)]), 1.5, 17, 4)
    base = f.egg((0, 0, 0), (54, 47, 9))
    pools = ((-5, -3, 74, 12), (12, -17, 42, 13), (2, -35, 8, 21))
    bowls = [f.egg((x, y, z + 2), (r, r * 0.66, 6)) for x, y, z, r in pools]
    spill = [f.rod((x, y, z + 1.4), (x + 2, y - 16, z - 1), 3.4) for x, y, z, r in pools[:2]]
    # The channel for the smoke is so steep that slicers don't put supports into it. Nobody could get them
    # out.
    way = f.blend(
        0, f.rod((0, 22, 106), (-4, 4, 77), p.hole / 2 / k, 3.4), f.rod((-4, 4, 77), (-5, -4, 76), 3.4)
    )
    # The seat for the incense cone fits a standard cone at every size of the burner.
    seat = f.rod((0, 22, 110.5), (0, 22, 130), max(8.5, 7.5 / k))
    whole = f.cut(f.blend(2, rock, base), *bowls, *spill, way, seat, soft=0.8)
    out = [f.whole(f.skin('Rock', p.rock, f.above(whole), (-58, -58, 0), (58, 48, 122), 1.2), 400)]
    for i, (x, y, z, r) in enumerate(
        (
            (-30, -6, 50, 7),
            (-22, -26, 22, 8),
            (33, -10, 54, 7),
            (27, -24, 40, 6),
            (-17, 12, 91, 6),
            (40, -22, 6, 9),
            (-42, -18, 6, 9),
        )
    ):
        tuft = f.rough(f.egg((x, y, z), (r * 1.3, r, r * 0.7)), 0.9, 5, i)
        out.append(f.skin('Moss', p.pool, f.above(tuft), (x - 16, y - 14, 0), (x + 16, y + 14, z + 12), 1))
    if p.tree:
        for x, y, z, high in ((20, 22, 74, 36), (-28, 16, 49, 27)):
            out += fir(high, p.pool, False, (x, y, z))
    return scaled(out, k), lambda: scaled(out + smoke(pools), k)


def smoke(pools):
    """For the picture: smoke that flows over the edge of each pool, widens and fills the next one, below a
    glowing cone."""
    out = [ball('Smoke', '#ffffff', (x, y, z + 1), (r * 0.94, r * 0.62, 3.4)) for x, y, z, r in pools]
    for (x, y, z, _), (u, v, w, _) in zip(pools, pools[1:]):
        edge = y - 13
        for d in (-3.4, 0, 3.4):
            path = [
                (x + d, y - 4, z + 1),
                (x + d + 1, edge, z + 1),
                (x + d * 1.2 + 2, edge - 5, z - 8),
                (u + d * 1.5, v - 2, w + 2),
            ]
            out.append(tube('Smoke', '#ffffff', curve(path, 8), [2.6, 3.6, 3.8, 5], 14))
    cone = lathe('Cone', '#a5673f', [(0, 110), (6, 110), (1.4, 128), (0, 129)], 24).moved(0, 22)
    ember = ball('Ember', '#ff7a2e', (0, 22, 128.4), 1.8, 12)
    return lit(out, 0.12) + lit([ember], 1) + [cone]


@part(
    id='y2k_bubble_lamp',
    name='Bubble cube lamp',
    cat='home',
    sub='Candles and lights',
    blurb='Twenty-seven bubbles in a cube, straight from the year 2000. Glows softly with a small LED light inside.',
    note=LED + ' Print with supports inside.',
    settings=[
        number('wide', 'Width', 90, 75, 150, 5, 'mm'),
        number('rows', 'Bubbles a side', 3, 2, 5),
        color('shade', 'Bubbles', '#f2a6c4'),
    ],
    look={'dark': True, 'tilt': 20, 'turn': 36},
)
def y2k_bubble_lamp(p):
    # The bubbles fill a cube 90 mm wide, which is scaled to the chosen width at the end.
    n = p.rows
    s = 90 / n
    r = s * 0.565

    def bubbles(q):
        local = q - (0, 0, 44)
        near = np.clip(np.round(local / s + (n - 1) / 2), 0, n - 1) - (n - 1) / 2
        return np.linalg.norm(local - near * s, axis=1) - r

    # The inside is one hollow that reaches into each bubble. Walls between the bubbles would only block
    # light.
    hollow = f.cube((0, 0, 33), (60, 60, 82), 3)
    core = f.blend(0, f.grown(bubbles, -3.7), hollow)
    # An inner wall closes the gaps where four bubbles meet.
    whole = f.blend(0, bubbles, f.cube((0, 0, 33), (67, 67, 89), 3))
    shell = f.cut(whole, core, f.rod((0, 0, -21), (0, 0, 5), 25))
    body = f.skin('Bubbles', p.shade, f.above(shell), (-52, -52, 0), (52, 52, 100), 1.0)
    body = body.scaled(p.wide / 90)
    far = np.linalg.norm(body.points - (0, 0, p.wide / 2), axis=1) / p.wide
    return [body], [replace(body, glow=np.clip(1.35 - 1.9 * far, 0.02, 0.6))]


@part(
    id='valet_tray',
    name='Valet tray',
    cat='home',
    sub='Shelf and table',
    blurb='Phone, keys, coins and watch each have their place by the door, so that they are there in the morning.',
    settings=[
        number('long', 'Length', 220, 180, 240, 5, 'mm'),
        number('phone', 'Phone width', 80, 70, 90, 1, 'mm'),
        words('name', 'Initials', '', 6, placeholder='e.g. J.M.'),
        color('tray', 'Tray', NIGHT),
        color('inlay', 'Inlay', WOOD),
    ],
    look={'tilt': 46, 'turn': 18},
    fits='Tray, Phone, Coin',
)
def valet_tray(p):
    # Phones are slightly more than twice as long as wide.
    w, h, high = p.long, 2.15 * p.phone + 14, 20
    outer = rect(w, h, 18)
    a = p.phone + 6
    left = -w / 2 + 7
    phone = move(rect(a, h - 14, 12), left + a / 2, 0)
    rest = w - 21 - a
    x = left + a + 7 + rest / 2
    keys = move(rect(rest, h - 90, 12), x, -38)
    # A watch needs 42 mm. If there isn't enough room next to the coins, coins and watch share a compartment.
    r = min(31, (rest - 49) / 2)
    coins = move(circle(r), x - rest / 2 + r, h / 2 - 7 - 35) if r >= 16 else []
    left_over = rest - 2 * r - 7 if coins else rest
    watch = move(rect(left_over, 69, 10), x + rest / 2 - left_over / 2, h / 2 - 7 - 34.5)
    wells = union(phone, keys, coins, watch)
    # The phone lies below the rim with little room around it. Fingers reach its sides through these recesses.
    grips = union(*[move(circle(13), left + x, -30) for x in (0, a)])
    layers = [
        (outer, 0, high, 'Tray', {'top': 2, 'foot': 1}),
        (wells, 3, high + 9, None),
        (grips, 7, high + 9, None),
        (offset(wells, -0.4), 2.2, 3.6, 'Inlay'),
    ]
    word = move(text(p.name, 20, 'great-vibes', fit=(rest - 14, 40), thick=0.3), x, -h / 2 + 48)
    layers.append((word, 3.6, 4.4, 'Tray'))
    out = cake(layers, {'Tray': p.tray, 'Inlay': p.inlay})
    silver = props.SILVER
    things = [
        b
        for b in moved(
            [q.turned('x', -90) for q in props.phone(p.phone - 6, 8.2, h - 34)], left + a / 2, 17 - h / 2, 10
        )
    ]
    key = cake([(spin(shape('key', 46), 30), 0, 2.4, 'Key')], {'Key': silver}) + moved(
        cake([(spin(shape('key', 42), -20), 0, 2.4, 'Key')], {'Key': '#d6b25e'}), 6, -8, 2
    )
    things += moved(key, x, -h / 2 + 46, 4)
    for i, (dx, dy) in enumerate(((-8, 4), (7, 8), (2, -9), (0, 2))):
        things.append(
            rod(
                'Coin',
                (silver, '#d6b25e', '#c98a54', silver)[i],
                (x - rest / 2 + max(r, 20) + dx, h / 2 - 42 + dy, 3.6 + i * 0.8),
                (x - rest / 2 + max(r, 20) + dx, h / 2 - 42 + dy, 5.6 + i * 0.8),
                10 - i % 3,
            )
        )
    return out, out + things


@part(
    id='scalloped_decorative_tray',
    name='Scalloped tray',
    cat='home',
    sub='Shelf and table',
    blurb='An oval tray with a shell edge for perfume, candles or the good soap.',
    settings=[
        number('long', 'Length', 220, 120, 240, 5, 'mm'),
        number('waves', 'Scallops', 18, 12, 26, 2),
        number('high', 'Edge height', 16, 10, 28, 1, 'mm'),
        color('tray', 'Tray', BLUSH),
        color('inlay', 'Inlay', CREAM),
    ],
    look={'tilt': 38, 'turn': 16},
)
def scalloped_decorative_tray(p):
    r = p.long / 2 - 9
    a = np.linspace(0, 2 * np.pi, p.waves * 14, endpoint=False)
    q = r * (1 + 0.075 * (np.abs(np.cos(a * p.waves / 2)) ** 0.8 - 0.6))
    edge = soften([np.column_stack([q * np.cos(a), 0.72 * q * np.sin(a)])], 0, 2)
    body = dish('Tray', p.tray, edge, p.high, 7, 3, 2.8, radial=True)
    e = circle(r * 0.8, squash=0.72)
    inlay = cake([(diff(e, offset(e, -2.4)), 2.4, 3.8, 'Inlay', {'top': 0.5})], {'Inlay': p.inlay})
    feather = cake(
        [
            (
                union(
                    *[
                        stroke(
                            [
                                (0.34 * r * np.cos(t), 0.245 * r * np.sin(t)),
                                (0.7 * r * np.cos(t), 0.5 * r * np.sin(t)),
                            ],
                            [1.4, 2.8],
                        )
                        for t in np.arange(p.waves) * 2 * np.pi / p.waves
                    ]
                ),
                2.4,
                3.5,
                'Inlay',
                {'top': 0.4},
            )
        ],
        {'Inlay': p.inlay},
    )
    bottle = [
        lathe('Perfume', '#e7b56a', [(0, 0), (17, 0), (19, 4), (19, 30), (13, 38), (6, 40), (0, 40)], 8),
        lathe('Cap', INK, [(0, 39), (7, 39), (8, 54), (0, 56)], 40),
    ]
    jar = [
        lathe('Jar', TEAL, [(0, 0), (20, 0), (21, 2), (21, 19), (0, 19)], 60),
        lathe('Lid', CREAM, [(0, 19), (21.6, 19), (21.6, 27), (20, 29), (0, 29)], 60),
    ]
    s = min(1, r / 90)
    things = moved(bottle, -r * 0.3 / s, r * 0.2 / s, 4) + moved(jar, r * 0.26 / s, -r * 0.06 / s, 4)
    return [body, *inlay, *feather], [body, *inlay, *feather, *[b.scaled(s) for b in things]]


@part(
    id='trinket_dish_trio',
    name='Trinket dish trio',
    cat='home',
    sub='Shelf and table',
    blurb='A heart, a flower and a shell for rings, earrings and whatever is in your pockets at night.',
    settings=[
        number('wide', 'Width', 84, 60, 120, 2, 'mm'),
        number('high', 'Height', 16, 10, 26, 1, 'mm'),
        color('one', 'Heart', RED),
        color('two', 'Flower', CREAM),
        color('three', 'Shell', TEAL),
    ],
    look={'tilt': 44, 'turn': 12},
)
def trinket_dish_trio(p):
    w = p.wide - 10
    a = np.radians(np.linspace(-38, 218, 120))
    ridge = lambda t: 1 + 0.055 * np.abs(np.cos((t - np.pi / 2) * 4.5))
    q = w * 0.5 * ridge(a)
    fan = polygon(np.column_stack([q * np.cos(a), q * np.sin(a)]).tolist() + [(-9, -w * 0.5), (9, -w * 0.5)])
    outlines = [soften(shape('heart', w), 5, 5), soften(shape('flower', w), 4, 4), soften(fan, 4, 4)]
    heart, flower, shell = (
        dish(n, c, o, p.high, 5, 2.8, 2.4, radial=True)
        for n, c, o in zip(('Heart', 'Flower', 'Shell'), (p.one, p.two, p.three), outlines)
    )
    veins = union(
        *[
            stroke([(0, -w * 0.36), (0.4 * w * np.cos(t), 0.4 * w * np.sin(t))], [1.2, 2.6])
            for t in np.radians(np.linspace(0, 180, 7))
        ]
    )
    shells = [shell, *cake([(veins, 2, 3.6, 'Shell', {'top': 0.5})], {'Shell': p.three})]
    flowers = [flower, *cake([(circle(w * 0.13), 2, 3.8, 'Heart', {'top': 0.8})], {'Heart': MUSTARD})]
    flowers[1].name = 'Middle'
    far = w + 16
    spots = ((-far * 0.52, 0), (far * 0.52, 0), (0, -far * 0.92))
    out = [b for s, at in zip(([heart], flowers, shells), spots) for b in moved(s, *at)]
    t = np.linspace(0, 2 * np.pi, 49)[:-1]
    ring = lambda x, y, tint, stone: [
        tube(
            'Ring',
            tint,
            np.column_stack([x + 9 * np.cos(t), y + 9 * np.sin(t), np.full(48, 4.4)]),
            1.1,
            10,
            closed=True,
        ),
        ball('Stone', stone, (x, y - 9.6, 5.2), 2.8, 8),
    ]
    return out, out + ring(-far * 0.55, 4, '#d6b25e', TEAL) + ring(6, -far * 0.8, props.SILVER, RED) + ring(
        -far * 0.42, -8, props.SILVER, '#ffffff'
    )


@part(
    id='shoe_horn',
    name='Shoe horn',
    cat='home',
    sub='Bath and tidy',
    blurb='Long enough that you hardly bend, with a hole to hang it by the door and a name if you like.',
    note='Print with four walls, so that it stays stiff.',
    settings=[
        number('long', 'Length', 200, 120, 240, 5, 'mm'),
        number('wide', 'Width', 44, 36, 56, 1, 'mm'),
        words('name', 'Name', 'Papa', 10),
        font(default='pacifico'),
        color('horn', 'Shoe horn', MUSTARD),
        color('ink', 'Name color', RED),
    ],
    look={'tilt': 16, 'turn': 128},
)
def shoe_horn(p):
    l, w = p.long, p.wide / 2
    side = [
        (-l / 2, 0),
        (-l / 2 + 9, w * 0.84),
        (-l / 2 + w * 1.4, w),
        (-l * 0.08, w * 0.7),
        (l * 0.24, w * 0.5),
        (l / 2 - 14, w * 0.62),
        (l / 2, 0),
    ]
    body = blob(side + [(x, -y) for x, y in side[-2:0:-1]], 14)
    rim = 6.5
    # Only the sides bend upwards. The blade ends thin and flat, so that its tip doesn't catch on the heel.
    longer = filled(union(body, *[move(body, -by) for by in (6, 12, 18)]))
    bend = lambda x, y, d: rim * np.clip(1 - d / 13, 0, 1) ** 1.4 - 1.4 * np.clip((16 - l / 2 - x) / 16, 0, 1)
    word = text(p.name, 13, p.font, fit=(l * 0.3, w * 0.82), thick=0.15)
    horn = cake(
        [
            (longer, 0, 2.8, 'Horn', {'lift': bend, 'foot': rim, 'top': 0.8}),
            (diff(longer, body), -1, 30, None),
            (move(word, l * 0.14), 2.6, 3.8, 'Name'),
            (move(circle(4), l / 2 - 12), -1, 30, None),
        ],
        {'Horn': p.horn, 'Name': p.ink},
    )
    upright = [b.turned('y', -90).turned('z', 90).turned('x', -16).moved(0, 96, l / 2 + 42) for b in horn]
    return horn, lambda: shoe(TEAL) + upright


@part(
    id='minimal_desk_clock',
    name='Minimal desk clock',
    cat='home',
    sub='Clocks and frames',
    blurb='An arch, two hands and twelve quiet marks. A usual quartz movement fits in from behind.',
    note='For quartz movements of 56 x 56 mm with an 8 mm shaft; use its own hands or glue the printed ones on.',
    settings=[
        number('wide', 'Width', 120, 90, 180, 5, 'mm'),
        select('form', 'Shape', 'arch', {'arch': 'Arch', 'round': 'Round', 'hill': 'Pebble'}),
        select('marks', 'Marks', 'dots', {'dots': 'Dots', 'lines': 'Lines', 'four': 'Only four'}),
        color('case', 'Clock', '#c9694a'),
        color('ink', 'Marks and hands', CREAM),
        color('second', 'Short hand', MUSTARD),
    ],
    look={'tilt': 10, 'turn': 24},
)
def minimal_desk_clock(p):
    r = p.wide / 2
    body = {
        'arch': union(circle(r), move(rect(2 * r, r * 0.95), 0, -r * 0.475)),
        'round': union(circle(r), move(rect(r * 0.9, 12, 3), 0, -r + 4)),
        # On a smaller shape, the corners of the clock movement would stick out.
        'hill': union(
            blob(
                [
                    (-r * 1.1, -r * 0.8),
                    (-r * 0.95, r * 0.3),
                    (0, r * 0.98),
                    (r * 0.95, r * 0.36),
                    (r * 1.15, -r * 0.8),
                    (0, -r * 0.96),
                ],
                14,
            ),
            rect(64, 64, 9),
        ),
    }[p.form]
    floor = {'arch': -r * 0.95, 'round': -r - 2, 'hill': -r * 0.88}[p.form]
    body = soften(inter(body, move(rect(900, 900), 0, 450 + floor)), 4, 0)
    mark = {'dots': circle(r * 0.035), 'lines': rect(r * 0.03 + 1, r * 0.14), 'four': circle(r * 0.06)}[
        p.marks
    ]
    marks = union(
        *[
            spin(move(scale(mark, 1.8 if i % 3 == 0 else 1.2), 0, r * 0.74), 30 * i)
            for i in range(0, 12, 3 if p.marks == 'four' else 1)
        ],
        ring(offset(body, -r * 0.06), r * 0.035),
    )
    layers = [
        (body, 0, 38, 'Clock', {'top': 1, 'foot': 1}),
        (rect(58, 58, 2), 3, 50, None),
        (circle(4.2), -1, 9, None),
        *sunk(mirror(marks), 'Marks'),
    ]
    case = cake(layers, {'Clock': p.case, 'Marks': p.ink})
    hand = lambda long, wide, hole: diff(
        union(stroke([(0, -long * 0.14), (0, long)], [wide, wide * 0.8]), circle(wide * 1.1)), circle(hole)
    )
    hands = [
        cake([(hand(r * a, r * 0.08 + 1, hole), 0, 1.4, n)], {n: c})
        for a, hole, n, c in ((0.68, MINUTES, 'Long hand', p.ink), (0.46, HOURS, 'Short hand', p.second))
    ]
    shown = stand(turned(case, 'y', 180), 0, 0)
    for h, turn, z in ((hands[1], 60, -1), (hands[0], -60, -3)):
        shown += stand(turned(h, 'z', turn), 0, z)
    shown += stand(cake([(circle(2.6), 0, 6, 'Pin')], {'Pin': p.ink}))
    return case + moved(row(hands, 5), r * 1.2 + 24), shown
