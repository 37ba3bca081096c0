"""Displays for trophies, and wall mounts for sports gear."""

import numpy as np
from kit import field as f
from kit import gear, props
from kit.body import scrapless
from kit.cake import cake, leaning
from kit.colors import CREAM, GREEN, INK, LILAC, MOSS, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.fits import peg
from kit.gear import bored, front, on_side, seamed
from kit.household import screw_holes, side
from kit.outline import circle, curve, pie, polygon, rect, star, stroke
from kit.outlines import shape
from kit.place import moved, row, stand
from kit.solid import ball, block, lathe, rod, tube
from kit.text import text
from kit.work import both, box, diff, inter, move, offset, rim, size, soften, spin, tied, union

from .registry import part
from .settings import color, font, number, select
from .settings import text as words

ORANGE = '#e0703a'
BALLS = {
    'basket': ('Basketball (240 mm)', 120, ORANGE, INK),
    'soccer': ('Soccer ball (220 mm)', 110, '#fbf8ef', INK),
    'tennis': ('Tennis ball (67 mm)', 33.5, '#cfe04a', '#fbf8ef'),
    'base': ('Baseball (74 mm)', 37, '#fbf8ef', RED),
}


def sphere(kind):
    r, tint, seam = BALLS[kind][1:]
    return seamed(tint, seam, r, kind)


@part(
    id='ball_wall_cradle',
    name='Ball wall cradle',
    cat='sportgear',
    sub='Gear storage',
    blurb='A ring on the wall holds the ball like a trophy and gives it back with one grab. No more rolling through the hall.',
    note='Two screws. Prints as it hangs.',
    settings=[
        select('ball_', 'Ball', 'basket', {k: v[0] for k, v in BALLS.items()}),
        number('thick', 'Ring thickness', 12, 8, 18, 1, 'mm'),
        words('name', 'Name', 'NOAH', 10),
        color('cradle', 'Cradle', NIGHT),
        color('ink', 'Letters', MUSTARD),
    ],
    look={'tilt': 6, 'turn': 24, 'wall': True},
)
def ball_wall_cradle(p):
    R, t = BALLS[p.ball_][1], p.thick
    # A quarter of the ball sinks into a horizontal ring. The arms behind the ring keep the ball away from the
    # wall.
    r = R * 0.72
    far = R + 6
    ring_ = diff(circle(r + t / 2), circle(r - t / 2))
    arms = union(*[stroke([(s * r * 0.8, r * 0.55), (s * r * 0.62, far - 2)], t) for s in (-1, 1)])
    back = move(rect(r * 1.7, 8), 0, far - 4)
    flat = diff(union(ring_, arms, back), circle(r - t / 2))
    lift = 10.0
    body = cake([(soften(flat, 0, 5), 0, lift, 'Cradle', {'top': 2.5, 'foot': 1})], {'Cradle': p.cradle})
    wide, high = r * 1.7, max(44.0, R * 0.5)
    plate = diff(
        move(rect(wide, high, 8), 0, high / 2),
        screw_holes((-wide / 2 + 9, high - 10), (wide / 2 - 9, high - 10)),
    )
    body += stand(cake([(plate, 0, 5, 'Cradle', {'top': 1})], {'Cradle': p.cradle}), 0, far)
    drop = np.sqrt(R * R - (r - t / 2 + 1) ** 2)
    # The name plate is in front of the ring, so far out that it doesn't touch the ball.
    tall = max(13.0, r * 0.46)
    word = text(p.name, tall * 0.62, 'bebas', fit=(r * 1.2, tall * 0.7), thick=0.1)
    if word:
        wide = size(word)[0] + 16
        y = -np.sqrt(R * R - max(lift + drop - tall - 5, 0) ** 2) - 5
        sign = move(rect(wide, tall + 4, 5), 0, tall / 2 + 2)
        body += stand(
            cake(
                [(sign, 0, 4, 'Cradle', {'top': 1}), (move(word, 0, tall / 2 + 2), 4, 5.2, 'Letters')],
                {'Cradle': p.cradle, 'Letters': p.ink},
            ),
            0,
            y + 4,
        )
        body.append(block('Cradle', p.cradle, wide * 0.7, abs(y) - r + 2, 8, 1, (0, (y - r) / 2, 0)))
    return body, body + moved(sphere(p.ball_), 0, 0, lift - R + drop + 0.6)


@part(
    id='golf_ball_rack',
    name='Golf ball display rack',
    cat='sportgear',
    sub='Display',
    blurb='Every course has its ball, every ball its seat. Stand it on the shelf or hang it up, with the name of the club on top.',
    note='Two screws into the wall; a full rack weighs about 1 kg.',
    settings=[
        number('columns', 'In a row', 5, 3, 5),
        number('rows', 'Rows', 4, 1, 4),
        words('name', 'Title', 'HOLE IN ONE', 16),
        color('rack', 'Rack', GREEN),
        color('ink', 'Letters and rails', CREAM),
    ],
    look={'tilt': 10, 'turn': 24, 'wall': True},
    fits='Ball, Rack, Rails',
)
def golf_ball_rack(p):
    # The rows are so far apart that a ball goes in between the lip of its shelf and the shelf above.
    pitch, rise, R = 47.0, 52.0, 21.35
    wide, high = p.columns * pitch + 8, p.rows * rise + 8
    word = text(p.name, 13, 'bebas', fit=(wide - 40, 14), thick=0.1)
    top = 24 if word else 4
    spots = [
        ((i - (p.columns - 1) / 2) * pitch, 26 + j * rise) for j in range(p.rows) for i in range(p.columns)
    ]
    board = move(rect(wide, high + top, 8), 0, (high + top) / 2)
    seats = union(*[move(circle(13), *s) for s in spots])
    # Each row has a shelf whose front edge turns up, so that no ball rolls off.
    layers = [
        (board, 0, 5, 'Rack', {'foot': 0.6, 'top': 0.6}),
        (seats, 1.6, 9, None),
        (screw_holes((-wide / 2 + 10, high + top - 11), (wide / 2 - 10, high + top - 11)), -1, 99, None),
    ]
    for j in range(p.rows):
        y = 26 + j * rise - R - 2.2
        rail = lambda by, y=y: move(rect(wide - 6, 4.4 + by, 1), 0, y + by / 2)
        layers += [(rail(0), 5, 32, 'Rails'), *leaning(rail, 32, 38, 'Rails', 3, top=1)]
    layers += [(move(word, 0, high + top / 2 + 1), 5, 6.4, 'Rails', {'top': 0.4})] if word else []
    body = cake(layers, {'Rack': p.rack, 'Rails': p.ink})
    tints = ('#fbf8ef', '#fbf8ef', ORANGE, '#fbf8ef', '#f3d35a', '#fbf8ef', '#eda08f')
    dimples = []
    golden = np.pi * (3 - 5**0.5)
    balls = []
    for n, (x, y) in enumerate(spots[: len(spots) - 1] if len(spots) > 3 else spots):
        balls.append(ball('Ball', tints[(n * 3) % 7], (x, -23, y), R, 32))
        for i in range(26):
            z = 1 - 2 * (i + 0.5) / 52
            a, q = golden * i, np.sqrt(1 - z * z)
            dimples.append(
                ball(
                    'Dimple',
                    '#d9d4c6',
                    (
                        x + (R - 0.5) * q * np.cos(a),
                        -23 - (R - 0.5) * z,
                        y + (R - 0.5) * q * np.sin(a),
                    ),
                    1.9,
                    8,
                )
            )
    return body, stand(body) + balls + dimples


@part(
    id='puck_display_stand',
    name='Puck display stand',
    cat='sportgear',
    sub='Display',
    blurb='The puck of the first goal stands upright between two crossed sticks, with date and name in front.',
    settings=[
        number('puck', 'Puck thickness', 25.6, 24, 30, 0.2, 'mm'),
        words('name', 'Name', 'FIRST GOAL', 16),
        words('date', 'Second line', '', 18, sample='April 12, 2026'),
        color('stand', 'Stand', NIGHT),
        color('ink', 'Letters', CREAM),
        color('sticks', 'Sticks', MUSTARD),
    ],
    look={'tilt': 12, 'turn': 24},
)
def puck_display_stand(p):
    t, R, w = p.puck + 0.6, 38.1, 112.0
    deep = t + 44
    step = rect(w, deep, 8)
    body = [(step, 0, 26, 'Stand', {'top': 1.6, 'foot': 0.8})]
    # The seat for the puck is a round trough. It is made of stacked strips that follow the puck's circle.
    z0, lift = 26.0, 14.0
    for i in range(int(lift)):
        z = z0 - lift + i
        half = np.sqrt(max(R * R - (R - (i + 1)) ** 2, 1)) + 0.3
        body.append((move(rect(2 * half, t), 0, 8), z, z + 1 if i < lift - 1 else 99, None))
    name = text(p.name, 9, 'bebas', fit=(w - 16, 10), thick=0.1)
    date = text(p.date, 6, 'montserrat', fit=(w - 30, 6), thick=0.1)
    out = cake(body, {'Stand': p.stand})
    y = -deep / 2
    out += front('Letters', p.ink, union(move(name, 0, 17.5 if date else 13), move(date, 0, 7.4)), y, 0)
    # Two sticks cross behind the puck.
    one = soften(union(stroke([(-30, 96), (24, 4)], 6), stroke([(24, 4), (44, 3)], 9)), 0, 5)
    crossed = both(one)
    crossed = inter(crossed, move(rect(400, 400), 0, 200))
    plate = cake(
        [(crossed, 0, 4, 'Sticks', {'top': 1, 'foot': 0.3}), (move(rect(46, 12), 0, 5), 0, 4, 'Sticks')],
        {'Sticks': p.sticks},
    )
    behind = t / 2 + 8 + 6.6
    slot = cake(
        [(move(diff(rect(w - 12, 10, 2), rect(99, 4.4)), 0, behind - 1.8), 25, 32, 'Stand', {'top': 0.8})],
        {'Stand': p.stand},
    )
    up = stand(plate, 0, behind + 0.2, 25.6)
    puck = [
        rod(
            'Puck',
            INK,
            (0, 8 - p.puck / 2, z0 - lift + R + 0.3),
            (0, 8 + p.puck / 2, z0 - lift + R + 0.3),
            R,
            None,
            72,
        )
    ]
    puck += stand(
        cake(
            [(diff(circle(R - 4), circle(R - 6)), 0, 0.6, 'Ring'), (star(5, 18, 7.4), 0, 0.6, 'Star')],
            {'Ring': props.SILVER, 'Star': RED},
        ),
        0,
        8 - p.puck / 2 + 0.2,
        z0 - lift + R + 0.3,
    )
    return out + slot + moved(plate, 0, deep / 2 + 12), out + slot + up + puck


@part(
    id='ball_display_stand',
    name='Signed ball display stand',
    cat='sportgear',
    sub='Display',
    blurb='For the ball with the signatures: three curved arms carry it, so every name can be read, and a plate tells its story.',
    note='Glue the plate onto the front.',
    settings=[
        select('ball_', 'Ball', 'base', {k: v[0] for k, v in BALLS.items()}),
        words('name', 'Name', 'HOME RUN', 16),
        color('stand', 'Stand', WOOD),
        color('plate', 'Name plate', NIGHT),
        color('ink', 'Letters', MUSTARD),
    ],
    look={'tilt': 12, 'turn': 20},
)
def ball_display_stand(p):
    R = BALLS[p.ball_][1]
    r = R * 0.62
    base_r = max(r + 12, 36)
    low = 12.0
    line = [
        (0, 0),
        (base_r + 6, 0),
        (base_r + 8, 2),
        (base_r + 8, 6),
        (base_r + 2, 8),
        (base_r, low),
        (0, low),
    ]
    body = [lathe('Stand', p.stand, line, 96)]
    seat = low + R * 0.3
    # The arms rise outwards and end where the ball rests on them.
    tip = np.sqrt(R * R - r * r)
    for a in (90, 210, 330):
        path = curve([(r * 0.5, 0, low - 2), (r * 0.62, 0, low + R * 0.16), (r + 3, 0, seat + 3)], 10)
        body += [
            b.turned('z', a)
            for b in (
                tube(
                    'Stand',
                    p.stand,
                    path,
                    [min(R * 0.07 + 3.4, low - 2.6), R * 0.05 + 2.6, R * 0.04 + 2.4],
                    20,
                ),
                ball('Stand', p.stand, path[-1], R * 0.04 + 3.4, 20),
            )
        ]
    center = seat + 3 + tip + R * 0.04 + 1.6
    word = text(p.name, 8, 'bebas', fit=(base_r * 1.5, 9), thick=0.1)
    sign = cake(
        [(rect(base_r * 1.7, 14, 4), 0, 3, 'Plate', {'top': 0.8}), (word, 3, 4.2, 'Letters')],
        {'Plate': p.plate, 'Letters': p.ink},
    )
    # A straight ledge for the name plate to lean on. The flat plate would touch the round base in only one
    # point.
    desk = polygon([(-base_r - 12.6, 0), (-base_r - 4, 13.8), (-base_r, 13.8), (-base_r * 0.6, 0)])
    body += side('Stand', p.stand, desk, base_r * 1.7 - 4)
    lean = [b.turned('x', 58).moved(0, -base_r - 7, 9) for b in sign]
    return body + moved(sign, 0, -base_r - 26), body + lean + moved(sphere(p.ball_), 0, 0, center - R)


def medal(x, y, z, tint, ribbon, long=70.0):
    """For pictures: a medal that hangs from a peg at (x, y, z)."""
    band = lambda s: stand(
        cake(
            [(polygon([(s * 3, 0), (s * 14, 0), (s * 5.5, -long), (-s * 5.5, -long)]), 0, 1.2, 'Ribbon')],
            {'Ribbon': ribbon},
        ),
        x,
        y - s * 0.8,
        z,
    )
    disc = cake(
        [
            (circle(19), 0, 4, 'Medal', {'top': 1, 'foot': 1}),
            (diff(circle(16.6), circle(14.6)), 4, 4.8, 'Medal'),
            (star(5, 11, 4.8), 4, 5.2, 'Medal', {'top': 0.5}),
        ],
        {'Medal': tint},
    )
    return band(1) + band(-1) + stand(disc, x, y - 0.4, z - long - 16)


@part(
    id='medal_hanger',
    name='Medal hanger',
    cat='sportgear',
    sub='Display',
    blurb='Name or motto in big letters, and a peg for every finish line below. Medals belong on the wall, not into a drawer.',
    note='Two screws. Prints lying on its back.',
    settings=[
        words('name', 'Words', 'Finisher', 14, needed=True),
        font(default='lobster'),
        number('wide', 'Width', 220, 140, 245, 5, 'mm'),
        number('pegs', 'Pegs', 6, 3, 10, hint='On a narrow board fewer: at least 18 mm apart.'),
        color('board', 'Board', NIGHT),
        color('ink', 'Letters', MUSTARD),
    ],
    look={'tilt': 12, 'turn': 20, 'wall': True},
)
def medal_hanger(p):
    w = p.wide
    word = tied(text(p.name, 46, p.font, fit=(w - 16, 62), thick=0.5), 5)
    x0, low, x1 = box(word)[:3]
    bar_y = low - 9
    bar = move(rect(w, 24, 10), 0, bar_y)
    holes = screw_holes((-w / 2 + 10, bar_y + 4), (w / 2 - 10, bar_y + 4))
    # Two posts connect the name with the bar below. Only letters such as y would reach down to the bar.
    posts = []
    for share in (0.2, 0.8):
        near = x0 + (x1 - x0) * (share + np.linspace(-0.12, 0.12, 13))
        feet = np.nan_to_num(rim(word, near, min), nan=np.inf)
        top, x = min(zip(feet, near))
        posts += move(rect(9, top + 12 - low), x, (low + top) / 2 - 4)
    body = cake(
        [
            (union(bar, offset(word, 2.6), posts), 0, 5, 'Board', {'top': 1, 'foot': 0.5}),
            (word, 5, 7.4, 'Letters', {'top': 0.5}),
            (holes, -1, 99, None),
        ],
        {'Board': p.board, 'Letters': p.ink},
    )
    pegs = min(p.pegs, int((w - 40) / 18) + 1)
    xs = [(i - (pegs - 1) / 2) * (w - 40) / (pegs - 1) for i in range(pegs)]
    body = scrapless(body) + [b for x in xs for b in peg('Board', p.board, x, bar_y - 3, 4.4, 20, 4.4)]
    tints = (
        ('#d9b04f', RED),
        (props.SILVER, TEAL),
        ('#c98a5a', MUSTARD),
        ('#d9b04f', GREEN),
        (props.SILVER, RED),
        ('#d9b04f', TEAL),
    )
    hung = [
        b
        for i, x in enumerate(xs)
        for b in medal(x, -12 - 1.4 * (i % 3), bar_y + 2, *tints[i % 6], 62 + 14 * (i % 2))
    ]
    return body, stand(body) + hung


def helmet():
    """For pictures: a bike helmet. It is the upper half of a hollow egg with long vents."""
    outer = f.egg((0, 0, 0), (86, 118, 82))
    inner = f.egg((0, 0, -2), (72, 104, 68))
    vents = [f.egg((x, y, 66 - abs(x) * 0.5), (8.5, 40, 50)) for x in (-48, -17, 17, 48) for y in (-44, 44)]

    def solid(q):
        d = np.maximum(np.maximum(outer(q), -inner(q)), -16 - 0.1 * q[:, 1] - q[:, 2])
        for v in vents:
            d = np.maximum(d, -v(q))
        return d

    shell = f.skin('Helmet', RED, solid, (-92, -124, -40), (92, 124, 90), 2.2)
    edge = [
        (86 * 0.98 * np.cos(a), 118 * 0.98 * np.sin(a), -16 - 11.6 * np.sin(a))
        for a in np.linspace(0, 2 * np.pi, 60, endpoint=False)
    ]
    band = tube('Rim', INK, edge, 4, 12, closed=True)
    straps = [
        tube('Strap', INK, curve([(s * 70, 20, -12), (s * 44, 0, -70), (0, -6, -104)]), 2.4, 10)
        for s in (-1, 1)
    ]
    return [shell, band, *straps]


@part(
    id='helmet_wall_hook',
    name='Helmet wall hook',
    cat='sportgear',
    sub='Gear storage',
    blurb='A round head for the helmet and a small hook for its gloves. The shell keeps its shape and the strap stays out of the way.',
    note='Two screws. Prints on its side; PETG for heavy motorbike helmets.',
    settings=[
        number('reach', 'Reach', 130, 90, 170, 5, 'mm'),
        number('wide', 'Width', 34, 24, 50, 1, 'mm'),
        color('hook', 'Hook', MUSTARD),
    ],
    look={'tilt': 14, 'turn': 52, 'wall': True},
)
def helmet_wall_hook(p):
    L = p.reach
    # The hook as seen from the side: a bow that follows the inside of the helmet, and a small hook below it.
    bow = stroke(
        curve([(-5, -30), (-L * 0.3, 4), (-L * 0.62, 18), (-L * 0.94, 6), (-L, -14)]), [16, 13, 14, 14, 13]
    )
    plate = stroke([(-5, 48), (-5, -86)], 10)
    small = stroke(curve([(-5, -70), (-20, -76), (-31, -70), (-33, -58)]), [12, 8, 7, 7])
    region = soften(
        inter(
            union(bow, plate, small, polygon([(-5, -20), (-5, -62), (-L * 0.34, 0)])),
            move(rect(600, 600), -300, 0),
        ),
        1,
        6,
    )
    holes = [q for z in (37, -52) for q in ((z, 2.6, -90, 3, 'y'), (z, 5, -90, -6, 'y'))]
    body = bored('Hook', p.hook, region, p.wide, holes, top=3, foot=3)
    # For the picture: the helmet hangs like a hat on a peg, with its opening to the wall.
    on = lambda: [b.turned('x', 68).moved(0, 14 - L, -66) for b in helmet()]
    # For the picture: one hook holds a helmet, the other one is empty.
    return on_side(body), lambda: [*moved(body, -100), *moved(on(), -100), *moved(body, 76)]


def racket(tint=TEAL):
    """For pictures: a tennis racket with its head up and its throat at z = 0 and y = 0."""
    a = np.linspace(0, 2 * np.pi, 70, endpoint=False)
    head = tube(
        'Racket', tint, np.column_stack([104 * np.cos(a), 0 * a, 178 + 134 * np.sin(a)]), 7, 14, closed=True
    )
    strings = [
        tube('String', '#fbf8ef', [(x, 0, 178 - h), (x, 0, 178 + h)], 1, 6, ends='flat')
        for x in range(-84, 85, 14)
        for h in [134 * np.sqrt(1 - (x / 104) ** 2)]
    ]
    strings += [
        tube('String', '#fbf8ef', [(-w, 0, 178 + z), (w, 0, 178 + z)], 1, 6, ends='flat')
        for z in range(-112, 113, 14)
        for w in [104 * np.sqrt(1 - (z / 134) ** 2)]
    ]
    throat = [
        tube('Racket', tint, curve([(s * 66, 0, 72), (s * 34, 0, 10), (s * 8, 0, -50)]), 7, 14)
        for s in (-1, 1)
    ]
    grip = [
        tube('Grip', INK, [(0, 0, -46), (0, 0, -150)], 15, 8, ends='flat'),
        rod('Cap', tint, (0, 0, -148), (0, 0, -156), 17),
    ]
    return [head, *strings, *throat, *grip]


@part(
    id='racket_wall_mount',
    name='Racket wall mount',
    cat='sportgear',
    sub='Gear storage',
    blurb='Two prongs under the head hold a tennis, squash or badminton racket flat on the wall.',
    note='Two screws. Prints lying on its back.',
    settings=[
        number('throat', 'Room for the handle', 42, 16, 60, 1, 'mm'),
        number('deep', 'Prong length', 44, 30, 70, 1, 'mm'),
        select('emblem', 'Shape', 'round', {'round': 'Round', 'square': 'Square', 'heart': 'Heart'}),
        color('mount', 'Mount', MUSTARD),
    ],
    look={'tilt': 10, 'turn': 28, 'wall': True},
)
def racket_wall_mount(p):
    g, d = p.throat, p.deep
    w = g + 44
    plate = {
        'round': circle(w / 2, squash=0.8),
        'square': rect(w, w * 0.76, 10),
        'heart': shape('heart', w * 1.15),
    }[p.emblem]
    holes = screw_holes((0, 14), (0, -14), radius=2.4)
    body = [
        (plate, 0, 6, 'Mount', {'top': 1.6, 'foot': 0.6}),
        (holes, -1, 99, None),
        (move(circle(4.8), 0, 14), 3, 99, None),
        (move(circle(4.8), 0, -14), 3, 99, None),
    ]
    out = cake(body, {'Mount': p.mount})
    # The prongs that hold the racket lean upwards slightly and end in a knob.
    for s in (-1, 1):
        x = s * (g / 2 + 9.4)
        path = curve([(x, 0, 3), (x, 0.6, 10 + d * 0.5), (x, 7, 6 + d)], 8)
        out += [
            tube('Mount', p.mount, path, [10, 7, 7], 24, ends='flat'),
            ball('Mount', p.mount, path[-1], 9.4, 24),
        ]
    up = stand(out)
    return out, up + moved([b.scaled(0.62) for b in racket()], 0, -d * 0.55, 8)


def skateboard(long=560.0, wide=190.0):
    """For pictures: a skateboard that lies upside down, so that its artwork is visible."""
    deck = rect(long, wide, wide / 2 - 1)
    art = shape('lightning', 400, 150)
    stripes = inter(
        union(*[spin(move(rect(16, 900), x), -24) for x in (-150, -118, 118, 150)]), offset(deck, -6)
    )
    out = cake(
        [
            (deck, 0, 11, 'Deck', {'top': 3, 'foot': 3}),
            (stripes, 11, 11.6, 'Stripes'),
            (art, 11, 11.8, 'Art'),
        ],
        {'Deck': TEAL, 'Stripes': CREAM, 'Art': MUSTARD},
    )
    for x in (-long * 0.3, long * 0.3):
        out += [
            block('Truck', props.SILVER, 34, 56, 16, 6, (x, 0, 11)),
            rod('Axle', props.SILVER, (x, -76, 34), (x, 76, 34), 5),
            rod('Truck', props.SILVER, (x, -46, 32), (x, 46, 32), 9),
        ]
        out += [
            lathe('Wheel', RED, [(0, 0), (20, 0), (26, 4), (26, 26), (20, 30), (0, 30)], 40)
            .turned('x', 90)
            .moved(x, s * 66 + 15, 34)
            for s in (-1, 1)
        ]
    return out


@part(
    id='skateboard_wall_mount',
    name='Skateboard wall mount',
    cat='sportgear',
    sub='Gear storage',
    blurb="Two hooks show the deck's art across the wall and let go of the board in a second. Works for longboards and balance boards too.",
    note='One screw for each hook. PETG for heavy boards.',
    settings=[
        number('deck', 'Deck thickness', 12, 9, 24, 0.5, 'mm'),
        number(
            'gap',
            'Room behind the deck',
            10,
            4,
            110,
            1,
            'mm',
            hint='With the wheels towards the wall, measure from deck to wheel: about 80 mm.',
        ),
        number('wide', 'Hook width', 28, 20, 45, 1, 'mm'),
        color('hook', 'Hooks', RED),
    ],
    look={'tilt': 12, 'turn': 26, 'wall': True},
    fits='Deck, Hooks',
)
def skateboard_wall_mount(p):
    g, t = p.gap + 6, p.deck + 3
    region = union(
        stroke([(-4, 52), (-4, 4)], 8),
        stroke([(-4, 5), (-g - t - 5, 5), (-g - t - 8, 30)], 10),
        move(rect(7, 22, 2), -g + 3.5, 12),
        polygon([(-4, 2), (-4, -34), (-g - t * 0.5, 2)]),
        stroke([(-4, 10), (-4, -32)], 8),
    )
    region = soften(inter(region, move(rect(600, 600), -300, 0)), 0.8, 3)
    one = bored(
        'Hooks', p.hook, region, p.wide, [(40, 2.6, -20, 3, 'y'), (40, 5, -30, -5, 'y')], top=1.6, foot=1.6
    )
    flat = on_side(one)
    w = 190.0
    board = [
        b.moved(0, -g - p.deck - 1, 10.4 + w / 2)
        for b in stand([b.moved(0, 0, -11.5).scaled(1, 1, p.deck / 12) for b in skateboard()])
    ]
    return row([flat, flat], 8), moved(one, -105) + moved(one, 105) + board


@part(
    id='fishing_rod_rack',
    name='Fishing rod rack',
    cat='sportgear',
    sub='Gear storage',
    blurb='Cups below, soft clips above: your rods stand straight along the wall, lines untangled, reels free.',
    note='Two screws for each rail. PETG for the clips.',
    settings=[
        number('count', 'Rods', 4, 2, 5),
        number('butt', 'Handle end width', 30, 20, 40, 1, 'mm'),
        number('blank', 'Rod width at the clip', 12, 6, 20, 0.5, 'mm'),
        color('rails', 'Rails', WOOD),
        color('clips', 'Fish', TEAL),
    ],
    look={'tilt': 14, 'turn': 26, 'wall': True},
)
def fishing_rod_rack(p):
    r, c = p.butt / 2 + 1, p.blank / 2
    pitch = min(max(2 * r + 14, 60), 236 / p.count)
    wide = p.count * pitch
    xs = [(i - (p.count - 1) / 2) * pitch for i in range(p.count)]
    deep = 2 * r + 12
    # The screws are near the ends, where no clip is in the way of the screwdriver.
    screws = (6.5 - wide / 2, wide / 2 - 6.5)
    cups = union(*[move(circle(min(r, pitch / 2 - 2)), x, -r - 7) for x in xs])
    low = inter(move(rect(wide, deep + 40, 12), 0, -deep / 2 + 20), move(rect(wide, deep), 0, -deep / 2))
    rail = cake(
        [
            (low, 0, 28, 'Rails', {'top': 1.6, 'foot': 0.8}),
            (cups, 4, 99, None),
            (inter(low, move(rect(wide, 5), 0, -2.5)), 0, 54, 'Rails', {'top': 1}),
            *gear.bores(0, [(x, 2.3, -9, 5, 'z', 42) for x in screws]),
        ],
        {'Rails': p.rails},
    )
    fish = [
        b
        for x in ([q + pitch / 2 for q in xs[:-1]])
        for b in stand(
            cake([(shape('fish', min(30, pitch * 0.6)), 0, 2, 'Fish', {'top': 0.5})], {'Fish': p.clips}),
            x,
            -4.6,
            42,
        )
    ]
    # The clips open to the front. The upper rail prints lying down, in the position in which it is mounted.
    # Clips for thin rods have thinner walls, so that they flex.
    wall = min(3, 1.2 + 0.15 * p.blank)
    necks = [move(rect(9, r + 7), x, -(r + 7) / 2) for x in xs]
    high = soften(
        union(move(rect(wide, 6), 0, -3), *necks, *[move(circle(c + wall), x, -r - 7) for x in xs]), 0, 3
    )
    mouth = union(circle(c), pie(c * 3 + 3, 215, 325))
    high = diff(high, *[move(mouth, x, -r - 7) for x in xs])
    top = cake(
        [
            (soften(high, 1, 0), 0, 16, 'Rails', {'top': 1, 'foot': 0.5}),
            *gear.bores(16, [(x, 2.3, -9, 5, 'z') for x in screws]),
        ],
        {'Rails': p.rails},
    )
    rods = []
    for i, x in enumerate(xs):
        tint = (RED, NIGHT, GREEN, MUSTARD, LILAC)[i]
        y = -r - 7
        rods += [
            tube(
                'Cork',
                '#c99b66',
                [(x, y, 5), (x, y, 50), (x, y, 90), (x, y, 130)],
                [r - 1.4, r - 3, r - 4, c + 2],
                20,
                ends='flat',
            ),
            rod('Rod', tint, (x, y, 128), (x, y, 460), c - 0.2, 2),
            rod('Reel', props.SILVER, (x - 13, y - 26, 104), (x + 13, y - 26, 104), 15),
            rod('Reel', tint, (x - 7, y - 26, 104), (x + 7, y - 26, 104), 16),
            rod('Reel', INK, (x, y - 20, 104), (x, y, 104), 3.6),
        ]
        rods += [
            tube(
                'Guide',
                props.SILVER,
                [
                    (x + 4 * np.cos(a), y - c - 3 + 4 * np.sin(a), z)
                    for a in np.linspace(0, 2 * np.pi, 16, endpoint=False)
                ],
                0.9,
                8,
                closed=True,
            )
            for z in (320, 400)
        ]
    return rail + fish + moved(top, 0, -deep - 16), rail + fish + moved(top, 0, 0, 250) + rods


@part(
    id='yoga_mat_holder',
    name='Yoga mat holder',
    cat='sportgear',
    sub='Gear storage',
    blurb='Two open rings carry the rolled mat on the wall, so it airs out after class and is there tomorrow morning.',
    note='Print it twice; two screws for each ring. Glue the charms on.',
    settings=[
        number('roll', 'Roll width', 115, 70, 160, 5, 'mm'),
        number('wide', 'Ring width', 24, 16, 40, 1, 'mm'),
        select(
            'charm', 'Charm', 'flower', {'flower': 'Flower', 'leaf': 'Leaf', 'moon': 'Moon', 'none': 'None'}
        ),
        color('rings', 'Rings', WOOD),
        color('charm_', 'Charm color', LILAC),
    ],
    look={'tilt': 16, 'turn': 32, 'wall': True},
)
def yoga_mat_holder(p):
    R, t = p.roll / 2 + 1, 7.0
    at = (-R - t, 0)
    ring_ = diff(circle(R + t), circle(R), pie(R * 3, 62, 158))
    tips = union(
        *[
            move(circle(t * 0.72), (R + t / 2) * np.cos(np.radians(a)), (R + t / 2) * np.sin(np.radians(a)))
            for a in (62, 158)
        ]
    )
    # The wall plate is so high that a screwdriver passes over the front tip of the ring.
    up = (R + t / 2) * np.sin(np.radians(158)) + t * 0.72 + 4.5
    plate = move(rect(8, R * 0.65 + up + 7, 3), -4, (up + 7 - R * 0.65) / 2)
    region = soften(union(move(union(ring_, tips), *at), plate), 0, 7)
    region = diff(inter(region, move(rect(900, 900), -450, 0)), move(circle(R), *at))
    one = bored(
        'Rings',
        p.rings,
        region,
        p.wide,
        [
            (up, 2.5, -9, 3, 'y'),
            (up, 5, -30, -5, 'y'),
            (-R * 0.5, 2.5, -9, 3, 'y'),
            (-R * 0.5, 5, -30, -5, 'y'),
            # A hole through the front of the ring for the screwdriver
            (-R * 0.5, 3.4, -2 * R - 3 * t, -R, 'y'),
        ],
        top=1.6,
        foot=1.6,
    )
    charms = []
    if p.charm != 'none':
        # The charm is glued to the front of the ring, below the opening.
        charms = cake(
            [(shape(p.charm, 99, 34), 0, 4, 'Charm', {'top': 1.2, 'foot': 0.4})], {'Charm': p.charm_}
        )
    flat = on_side(one)
    a = np.linspace(0, 2 * np.pi * 5, 200)
    q = 9 + (R - 13) * a / a[-1]
    spiral = stroke(np.column_stack([q * np.cos(a), q * np.sin(a)]), (R - 13) / 5 * 0.86)
    mat = [
        b.turned('x', 90).turned('z', 90).moved(-190, at[0], -1.4)
        for b in cake([(spiral, 0, 380, 'Mat')], {'Mat': MOSS})
    ]
    lowest = [b.moved(x, -2 * R - 2 * t + 0.4, 0) for x in (-110, 110) for b in stand(charms)]
    return flat + moved(charms, R + 40), moved(one, -110) + moved(one, 110) + mat + lowest
