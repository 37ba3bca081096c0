"""Tools for weaving, embroidery, knitting and crochet."""

import numpy as np
from kit import props
from kit.cake import cake, sunk
from kit.colors import BLUSH, CREAM, GREEN, GREY, LILAC, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.fits import hinge, shutting
from kit.household import side, yarn
from kit.outline import circle, curve, polygon, rect, stroke, wave
from kit.outlines import drawing, shape
from kit.people import pointing
from kit.place import moved, on_plate, scaled, stand, turned, wrapped
from kit.solid import ball, lathe, rod, tube
from kit.text import text
from kit.work import both, box, diff, inter, mirror, move, offset, soften, spin, union

from .registry import part
from .settings import color, number, select


@part(
    id='rigid_heddle_table_loom',
    name='Rigid heddle table loom',
    cat='craft',
    sub='Yarn and knitting',
    blurb='A real little loom: heddle, two beams with pegs and a shuttle. For coasters, bookmarks and first weaving at the table.',
    note=(
        'Glue the posts into the frame. Tie the warp to the pegs, every second yarn through a hole of the heddle, '
        'the others through its slots. On the posts it opens one shed, below their hooks the other.'
    ),
    settings=[
        number('wide', 'Weaving width', 110, 60, 180, 5, 'mm'),
        number('long', 'Loom length', 200, 140, 245, 5, 'mm'),
        number('apart', 'Yarn spacing', 5, 3.6, 8, 0.2, 'mm'),
        color('frame', 'Frame', WOOD),
        color('heddle', 'Heddle', TEAL),
        color('shuttle', 'Shuttle', MUSTARD),
    ],
    look={'tilt': 32, 'turn': 30},
    fits='Frame, Heddle',
)
def rigid_heddle_table_loom(p):
    w, l, a = p.wide, p.long, p.apart
    outer = w + 44
    n = int(w / a)
    xs = [(i - (n - 1) / 2) * a for i in range(n)]
    mortises = [both(move(rect(7.5, 8.5), outer / 2 - 7.5, y)) for y in (0, 23.8)]
    frame = diff(rect(outer, l, 10), rect(outer - 30, l - 34, 6), *mortises)
    base = cake([(frame, 0, 9, 'Frame', {'top': 1.4, 'foot': 0.5})], {'Frame': p.frame})
    # The warp (the threads stretched over the loom) must be so high that the heddle can lift and lower it.
    warp_z = 42.0
    bays = int(outer / 34)
    arch = lambda x, a: polygon([(x - a, 9), (x + a, 9), (x + a, 34 - a), (x, 34), (x - a, 34 - a)])
    beam = diff(
        move(rect(outer - 8, warp_z), 0, warp_z / 2),
        *[
            arch((i - (bays - 1) / 2) * (outer - 12) / bays, (outer - 12) / bays / 2 - 3.5)
            for i in range(bays)
        ],
    )
    beam = cake([(beam, 0, 16, 'Frame', {'top': 0.8})], {'Frame': p.frame})
    base += [b for y in (16 - l / 2, l / 2) for b in stand(beam, 0, y)]
    # Both beams have pegs for the warp. Every other peg is further back.
    pegs = [
        lathe('Frame', p.frame, [(0, -1), (1.3, -1), (1.3, 6), (0.8, 7), (0, 7)], 14).moved(
            x, s * (l / 2 - 6 - 4 * (i % 2)), warp_z
        )
        for s in (-1, 1)
        for i, x in enumerate(xs)
    ]
    # The taut warp pulls the heddle back to its middle. So the weaver sets the heddle on the post, or presses
    # it down and catches it under the hook.
    post = diff(
        union(
            move(rect(18, 37), 0, 27.5),
            move(rect(36.8, 5), 9.4, 11.5),
            move(rect(7, 50.6), 24.3, 34.3),
            move(rect(13.6, 5), 21, 57.1),
            move(rect(2, 6.9), 15.2, 56.15),
            *[move(rect(8, 9), y, 4.7) for y in (0, 23.8)],
        ),
        move(rect(4.4, 9), 0, 46.7),
    )
    post = soften(post, 0.6, 0.6)
    posts = [q for s in (-1, 1) for q in side('Frame', p.frame, post, 7, s * (outer / 2 - 7.5))]
    flat_posts = [
        b
        for y in (-1, 1)
        for b in cake([(move(spin(post, 90), 30, 33 * y - 9.4), 0, 7, 'Frame')], {'Frame': p.frame})
    ]
    h = 46.0
    slots = union(*[move(stroke([(0, -h / 2 + 10), (0, h / 2 - 10)], a * 0.34), x) for x in xs[::2]])
    eyes = union(*[move(circle(a * 0.26 + 0.3), x) for x in xs[1::2]])
    # The ends of the heddle stand on the posts and the frame. Its middle goes down between the rails.
    ends = both(move(rect(40, 16), outer / 2 + 3.5, -h / 2))
    form = soften(diff(rect(outer - 2, h, 5), ends), 1, 1)
    heddle = cake(
        [(form, 0, 3.6, 'Heddle', {'top': 0.8}), (union(slots, eyes), -1, 9, None)],
        {'Heddle': p.heddle},
    )
    shuttle = soften(diff(rect(w * 0.9, 24, 4), both(move(circle(7, squash=0.9), w * 0.45, 0))), 1.4)
    shuttle = cake([(shuttle, 0, 3, 'Shuttle', {'top': 0.8})], {'Shuttle': p.shuttle})
    up = stand(heddle, 0, 1.8, 34.4 + h / 2)
    high = [34 + h / 2 - 13 + (13 if i % 2 else 0) for i in range(n)]
    warp = [
        rod('Warp', CREAM, (x, -l / 2 + 8, warp_z + 2), (x, 0, high[i]), 0.7, None, 6)
        for i, x in enumerate(xs)
    ] + [
        rod('Warp', CREAM, (x, 0, high[i]), (x, l / 2 - 8, warp_z + 2), 0.7, None, 6)
        for i, x in enumerate(xs)
    ]
    woven = []
    for k in range(int(l * 0.26 / 4)):
        y = -l / 2 + 19 + k * 4
        z = warp_z + 2 + (y + l / 2 - 8) / (l / 2 - 8) * 8
        woven.append(
            rod(
                'Weft',
                (RED, RED, BLUSH, BLUSH, MUSTARD, MUSTARD, TEAL, TEAL)[k % 8],
                (xs[0] - 2, y, z),
                (xs[-1] + 2, y, z),
                2.3,
                None,
                10,
            )
        )
    lying = [b.turned('z', -18).moved(-outer * 0.66, -l * 0.36) for b in shuttle]
    return base + pegs + flat_posts + moved(
        heddle, 0, l / 2 + 30
    ) + shuttle, base + pegs + posts + up + warp + woven + lying


@part(
    id='snap_cross_stitch_frame',
    name='Snap cross stitch frame',
    cat='craft',
    sub='Sewing',
    blurb='Lay the fabric over the inner frame, press the outer one on: drum-tight, without a screw. Pretty enough for the wall.',
    settings=[
        number('wide', 'Inner width', 110, 60, 180, 5, 'mm'),
        number('high', 'Inner height', 110, 60, 180, 5, 'mm'),
        number('cloth', 'Fabric thickness', 0.5, 0.2, 1.5, 0.1, 'mm'),
        color('outer', 'Outer frame', TEAL),
        color('inner', 'Inner frame', CREAM),
    ],
    look={'tilt': 60, 'turn': -14},
)
def snap_cross_stitch_frame(p):
    w, h = p.wide, p.high
    room = soften(rect(w, h), 14, 0)
    inner = offset(room, 4)
    gap = offset(inner, 0.15 + p.cloth)
    outer = offset(gap, 6)
    # A bead on one frame snaps into a groove of the other. The corners have no bead, because they can't flex.
    bead = inter(offset(inner, 0.5), union(rect(w * 0.5, 2 * h), rect(2 * w, h * 0.5)))
    a = cake(
        [
            (diff(inner, room), 0, 8, 'Inner', {'foot': 0.4}),
            (diff(bead, room), 3.4, 4.6, 'Inner'),
        ],
        {'Inner': p.inner},
    )
    eye = diff(move(circle(8), 0, h / 2 + 15), move(circle(4), 0, h / 2 + 16))
    b = cake(
        [
            (diff(union(outer, eye), gap), 0, 8, 'Outer', {'top': 1.2, 'foot': 0.4}),
            (offset(gap, 0.6), 3.2, 4.8, None),
        ],
        {'Outer': p.outer},
    )
    cloth = cake([(offset(inner, 0), 8, 8.5, 'Fabric')], {'Fabric': '#fbf6ea'})
    k = min(w, h) * 0.66 / 13
    heart = [
        '..11...11..',
        '.1111.1111.',
        '11211111111',
        '12211111111',
        '11111111111',
        '.111111111.',
        '..1111111..',
        '...11111...',
        '....111....',
        '.....1.....',
    ]
    stitches = {'1': [], '2': [], '3': []}
    for j, line in enumerate(heart):
        for i, c in enumerate(line):
            if c != '.':
                stitches[c] += move(rect(k * 0.86, k * 0.86, k * 0.2), (i - 5) * k, (5 - j) * k)
    for i in range(int(w / k) - 2):
        for s in (-1, 1):
            stitches['3'] += move(
                spin(rect(k * 0.7, k * 0.7), 45), (i - (int(w / k) - 3) / 2) * k, s * (h / 2 - k * 1.4)
            )
    art = cake(
        [
            (stitches['1'], 8.5, 9.1, 'Red'),
            (stitches['2'], 8.5, 9.1, 'Pink'),
            (stitches['3'], 8.5, 9.1, 'Green'),
        ],
        {'Red': RED, 'Pink': '#f6b8a8', 'Green': GREEN},
    )
    # The frames print next to each other. Inside each other, they would fuse.
    return a + moved(b, w + 17 + p.cloth), a + b + cloth + art


@part(
    id='tilting_hoop_stand',
    name='Tilting hoop stand',
    cat='craft',
    sub='Sewing',
    blurb='Holds your embroidery hoop at the angle you like, so both hands are free to stitch.',
    note=(
        'Needs an M5 bolt, 40 mm long, with wing nut. Glue the post into the foot, press the hoop between the jaws. '
        'Clamp or tape the foot to the table: stitching pushes a loose one over.'
    ),
    settings=[
        number('hoop', 'Hoop thickness', 10, 6, 16, 0.5, 'mm'),
        number('high', 'Height', 150, 100, 220, 5, 'mm'),
        number('foot', 'Foot width', 130, 100, 180, 5, 'mm'),
        color('stand', 'Stand', MUSTARD),
        color('arm', 'Clamp', TEAL),
    ],
    look={'tilt': 14, 'turn': 28},
    fits='Hoop, Clamp',
)
def tilting_hoop_stand(p):
    h, f = p.high, p.foot
    # One leg reaches back below the hoop, because the weight is there.
    foot = soften(
        union(circle(f * 0.3), *[spin(stroke([(0, 0), (f / 2, 0)], [44, 26]), a) for a in (90, 210, 330)]),
        0,
        14,
    )
    base = cake(
        [
            (foot, 0, 8, 'Stand', {'top': 2.4, 'foot': 0.5}),
            (rect(22, 30, 5), 0, 24, 'Stand', {'top': 2}),
            (rect(12.4, 20.4), 3, 30, None),
        ],
        {'Stand': p.stand},
    )
    post = soften(union(stroke([(0, 10), (0, h)], [20, 18]), move(circle(13), 0, h)), 0, 8)
    post = diff(union(post, move(rect(20, 14), 0, 5)), move(circle(2.7), 0, h))
    post = inter(post, move(rect(60, 400), 0, 200 - 1))
    pole = cake(
        [(post, 0, 12, 'Stand', {'top': 1, 'foot': 0.4}), (move(circle(14), 0, h), 8, 20, None)],
        {'Stand': p.stand},
    )
    # The gap between the jaws gets narrower towards the bottom. So a hoop that is pressed in sticks and can't
    # roll out sideways.
    g = p.hoop
    jaw = union(
        stroke([(0, 0), (0, 24)], 18),
        both(polygon([(g / 2 - 0.6, 28), (g / 2 + 6, 28), (g / 2 + 6, 58), (g / 2 + 0.4, 58)])),
        stroke([(-g / 2 - 3, 30), (g / 2 + 3, 30)], 8),
        circle(13),
    )
    jaw = diff(soften(jaw, 0, 1.5), move(circle(2.7), 0, 0))
    clamp = cake(
        [
            (jaw, 0, 12, 'Clamp', {'top': 1, 'foot': 0.4}),
            (inter(jaw, move(rect(99, 40), 0, 46)), 0, 24, 'Clamp', {'top': 1, 'foot': 0.4}),
            (circle(14), 8, 20, None),
        ],
        {'Clamp': p.arm},
    )
    pole_up = moved(turned(stand(pole), 'z', 90), -6, 0, 3.4)
    # For the picture: the clamp leans together with the hoop; both turn about the bolt.
    lean = -34
    up = [b.turned('x', 90).turned('z', -90).moved(6 + 4, 0, 0) for b in clamp]
    R = 74
    ring_ = [
        lathe('Hoop', WOOD, [(R, 0), (R + 5, 0), (R + 5, g - 0.4), (R, g - 0.4)], 96),
        lathe('Hoop', '#d9a869', [(R + 5.4, 0), (R + 10, 0), (R + 10, g - 0.4), (R + 5.4, g - 0.4)], 96),
    ]
    fabric = cake([(circle(R + 1), g - 1, g - 0.4, 'Fabric')], {'Fabric': '#fbf6ea'})
    flower = shape('daisy', 62)
    stitched = cake(
        [
            (move(flower, 0, 8), g - 0.4, g + 0.5, 'Flower', {}),
            (move(circle(9), 0, 8), g - 0.4, g + 1, 'Middle'),
            (
                union(
                    stroke(curve([(0, -20), (-5, -38), (2, -56)]), 3),
                    move(spin(shape('leaf', 99, 26), -60), 12, -42),
                ),
                g - 0.4,
                g + 0.3,
                'Stem',
            ),
        ],
        {'Flower': RED, 'Middle': MUSTARD, 'Stem': GREEN},
    )
    hoop = [b.turned('x', 90).moved(0, g / 2 - 0.2, R + 59) for b in ring_ + fabric + stitched]
    head = [b.turned('x', lean).moved(0, 0, h + 3.4) for b in up + hoop]
    bolt = [
        rod('Bolt', props.SILVER, (-14, 0, h + 3.4), (18, 0, h + 3.4), 2.4),
        rod('Bolt', props.SILVER, (14, 0, h + 3.4), (18, 0, h + 3.4), 6),
    ]
    return base + moved(pole, f / 2 + 22, -h / 2) + moved(
        clamp, f / 2 + 54, -30
    ), base + pole_up + head + bolt


@part(
    id='swirl_slot_yarn_bowl',
    name='Swirl yarn bowl',
    cat='craft',
    sub='Yarn and knitting',
    blurb='The ball stays in the bowl while the yarn runs through a curl in its side, without a knot or a cat.',
    note='Cut the two little posts out of the curl and sand the place smooth: they only hold it while it prints.',
    settings=[
        number('wide', 'Width', 140, 110, 200, 5, 'mm'),
        number('high', 'Height', 85, 65, 130, 5, 'mm'),
        select('style', 'Pattern', 'dots', {'dots': 'Hearts all around', 'plain': 'Plain'}),
        color('bowl', 'Bowl', TEAL),
        color('art', 'Hearts', CREAM),
    ],
    look={'tilt': 28, 'turn': 12},
)
def swirl_slot_yarn_bowl(p):
    r, h = p.wide / 2, p.high
    t = 3.2
    shape_ = lambda a, z: (
        r * (0.62 + 0.38 * np.sin(np.pi / 2 * np.clip(z / h * 1.25, 0, 1)) ** 0.8)
        - 0.05 * r * np.clip(z / h - 0.75, 0, 1) * 4
    )
    mean = r * 0.95
    long = 2 * np.pi * mean
    # The yarn slot begins at the rim and curls like a snail shell.
    turn = np.linspace(0, 2 * np.pi * 1.25, 60)
    q = 4 + (h * 0.17) * turn / turn[-1]
    curl = np.column_stack([q * np.cos(turn + 0.3), h * 0.55 + q * np.sin(turn + 0.3)])
    way = np.vstack([curl, curve([curl[-1], curl[-1] + (-h * 0.06, h * 0.12), (h * 0.16, h + 4)], 10)[1:]])
    # Posts support the part inside the curl, which would otherwise have nothing below it to print on.
    low = 0.455 * h - 4
    posts = both(move(rect(1.6, 9), 2.6, low))
    slot = diff(stroke(way, 6.4), posts)
    wall = wrapped(
        [(move(rect(long, h), 0, h / 2), 0, t, 'Bowl', {}), (slot, -2, 12, None)],
        {'Bowl': p.bowl},
        (mean, shape_),
        0,
        2.2,
    )
    foot = [
        lathe(
            'Bowl',
            p.bowl,
            [(0, 0), (shape_(0, 0) + t - 0.2, 0), (shape_(0, 0) + t - 0.2, 2), (shape_(0, 2), 3.4), (0, 3.4)],
            96,
        )
    ]
    out = wall + foot
    if p.style == 'dots':
        n = 8
        hearts = [move(shape('heart', h * 0.2), long * i / n, h * 0.56) for i in range(1, n)]
        out += wrapped(
            [(union(*hearts), 0, 1.6, 'Hearts')],
            {'Hearts': p.art},
            (mean, lambda a, z: shape_(a, z) + t - 0.4),
            0,
            1.5,
        )
    else:
        out += [
            lathe(
                'Hearts',
                p.art,
                [
                    (shape_(0, h * 0.05) + t - 1.6, h * 0.05),
                    (shape_(0, h * 0.08) + t + 1.2, h * 0.05 + 2.6),
                    (shape_(0, h * 0.1) + t + 1.2, h * 0.05 + 4),
                    (shape_(0, h * 0.1) + t - 1.6, h * 0.05 + 6.6),
                ],
                96,
            )
        ]
    wool = moved(yarn(RED, r * 0.66), 0, 0, 8)
    a = curl[10]
    tail = [
        tube(
            'Yarn',
            RED,
            curve(
                [
                    (-6, -r * 0.5, h * 0.75),
                    (a[0] * 0.9, -r * 0.92, h * 0.55),
                    (a[0], -r - 8, h * 0.5),
                    (12, -r - 26, 10),
                    (60, -r - 34, 2),
                    (96, -r - 12, 2),
                ],
                10,
            ),
            1.8,
            10,
        )
    ]
    return on_plate(out), out + wool + tail


@part(
    id='colorwork_yarn_guide_ring',
    name='Colorwork yarn guide ring',
    cat='craft',
    sub='Yarn and knitting',
    blurb='A ring with small loops keeps two or three yarns apart on your finger: Norwegian patterns without a tangle.',
    note='Sand the loops lightly, or wool may catch. Try the size before a long evening.',
    settings=[
        number('finger', 'Inner width', 18, 14, 24, 0.5, 'mm', hint='US size 8 is 18 mm.'),
        number('yarns', 'Yarns', 2, 2, 4),
        color('ring', 'Ring', RED),
        color('loops', 'Loops', CREAM),
    ],
    look={'tilt': 14, 'turn': 14},
)
def colorwork_yarn_guide_ring(p):
    r = p.finger / 2
    band = diff(circle(r + 2.2), circle(r), move(rect(3, 12), 0, -r))
    out = cake([(soften(band, 0.6, 0), 0, 9, 'Ring', {'top': 1, 'foot': 0.5})], {'Ring': p.ring})
    spread = 34
    for i in range(p.yarns):
        a = 90 + (i - (p.yarns - 1) / 2) * spread
        eye = diff(circle(4), circle(1.9), spin(move(rect(5, 1.3), 3), 38))
        loop = soften(eye, 0.4, 0)
        out += [
            b.turned('z', a - 90).moved((r + 5) * np.cos(np.radians(a)), (r + 5) * np.sin(np.radians(a)))
            for b in cake([(loop, 0, 9, 'Loops', {'top': 0.8, 'foot': 0.4})], {'Loops': p.loops})
        ]
    # For the picture: the ring on the finger that guides the yarns.
    k = (p.finger - 0.4) / 17.6
    up = moved(turned(out, 'z', 180), 0, 0, 26)
    balls = moved(yarn(TEAL, 17), -52, 6, -66) + moved(yarn(MUSTARD, 17), -34, -44, -66)
    threads = []
    for i, tint in zip(range(p.yarns), (TEAL, MUSTARD, GREEN, NIGHT)):
        a = np.radians(-90 + (i - (p.yarns - 1) / 2) * spread)
        x, y = (r + 5) * np.cos(a), (r + 5) * np.sin(a)
        threads.append(
            tube(
                'Yarn',
                tint,
                curve(
                    [
                        (-46 + 12 * i, 4 - 40 * i, -52),
                        (-34 + 8 * i, -8 - 16 * i, -10),
                        (x, y, 24),
                        (x, y, 36),
                        (x + 30, y - 4, 52),
                        (x + 66, y, 44),
                    ],
                    8,
                ),
                1.1,
                8,
            )
        )
    return out, lambda: up + balls + threads + scaled(pointing(sleeve=CREAM), k)


@part(
    id='knitting_needle_size_gauge',
    name='Needle size gauge',
    cat='craft',
    sub='Yarn and knitting',
    blurb='A sheep that knows every needle: push it through the holes and read the size, in millimeters or US numbers.',
    note='Print with the outer wall first; check one needle and set the play if it is tight.',
    settings=[
        select('unit', 'Sizes', 'mm', {'mm': 'Millimeters', 'us': 'US numbers'}),
        number('wide', 'Width', 125, 115, 170, 5, 'mm'),
        number('play', 'Play in the holes', 0.25, 0.1, 0.5, 0.05, 'mm'),
        color('wool', 'Sheep', CREAM),
        color('face', 'Face and numbers', NIGHT),
    ],
    look={'tilt': 62, 'turn': -10},
)
def knitting_needle_size_gauge(p):
    rows_ = [
        (25.4, [(2, '0'), (2.25, '1'), (2.5, '1.5'), (2.75, '2'), (3, '2.5')]),
        (13, [(3.25, '3'), (3.5, '4'), (3.75, '5'), (4, '6'), (4.5, '7')]),
        (-0.7, [(5, '8'), (5.5, '9'), (6, '10'), (6.5, '10.5')]),
        (-17.5, [(7, '10.75'), (8, '11'), (9, '13'), (10, '15')]),
    ]
    k = p.wide / 125
    s = lambda region: [a * k for a in region]
    body = spin(wave(38, 13, 7), 20)
    body = s([q * (1.2, 0.98) for q in body])
    head = s(move(spin(circle(13, squash=1.3), 12), -52, 12))
    ears = s(
        union(move(spin(circle(4, squash=2.2), 66), -40, 24), move(spin(circle(4, squash=2.2), -50), -64, 24))
    )
    tuft = s(union(*[move(circle(6), x, y) for x, y in ((-58, 27), (-50, 30), (-43, 27))]))
    legs = s(union(*[stroke([(x, -26), (x, -50)], 10) for x in (-22, -8, 12, 26)]))
    spots = []
    for y, line in rows_:
        total = sum(max(d, 7) + 5.4 for d, _ in line)
        x = -total / 2
        for d, us in line:
            wide = max(d, 7) + 5.4
            spots.append((x + wide / 2 + 1, y, d, us))
            x += wide
    holes = union(*[move(circle((d + p.play) / 2), x * k, y * k) for x, y, d, _ in spots])
    numbers = union(
        *[
            move(
                text(f'{d:g}' if p.unit == 'mm' else us, 4.6 * k, 'montserrat', fit=(10.4 * k, 4.6 * k)),
                x * k,
                (y - 5 - d / 2) * k,
            )
            for x, y, d, us in spots
        ]
    )
    eyes = s(union(move(circle(2), -57, 13), move(circle(2), -47, 15)))
    return cake(
        [
            (legs, 0, 3, 'Face', {'top': 0.6}),
            (body, 0, 3.4, 'Sheep', {'top': 0.8}),
            (union(head, ears), 0, 4.6, 'Face', {'top': 1.2}),
            (tuft, 0, 5.6, 'Sheep', {'top': 1.2}),
            (eyes, 4.6, 5.2, 'Sheep'),
            (numbers, 3.4, 4.2, 'Face'),
            (holes, -1, 20, None),
        ],
        {'Sheep': p.wool, 'Face': p.face},
    )


@part(
    id='shape_stitch_markers',
    name='Stitch markers',
    cat='craft',
    sub='Yarn and knitting',
    blurb='Twelve tiny hearts, stars, leaves and mushrooms that slip on and off the stitch. Never lose count again.',
    note='Small parts: keep them away from children under 3 and from cats.',
    settings=[
        number('size', 'Size', 17, 13, 26, 1, 'mm'),
        number('count', 'Markers', 12, 4, 20),
        color('one', 'First color', RED),
        color('two', 'Second color', MUSTARD),
        color('three', 'Third color', TEAL),
    ],
    look={'tilt': 56, 'turn': 14},
)
def shape_stitch_markers(p):
    kinds = ['heart', 'star', 'leaf', 'mushroom', 'flower', 'cat']
    parts = []
    for i in range(p.count):
        name, tint = (('First', p.one), ('Second', p.two), ('Third', p.three))[i % 3]
        art, lines = drawing(kinds[i % 6], p.size)
        top = box(art)[3]
        # A hook with a springy end. The yarn slips into the stitch marker from the side.
        hook = stroke(
            np.vstack(
                [
                    [(0, top - p.size * 0.3)],
                    curve(
                        [
                            (-1, top),
                            (-2.4, top + 2),
                            (-4, top + 7),
                            (0, top + 11),
                            (4, top + 7),
                            (2.6, top + 2.4),
                        ],
                        8,
                    ),
                ]
            ),
            1.7,
        )
        one = cake(
            [
                (union(art, hook), 0, 2.2, name, {'top': 0.5}),
                (inter(lines, offset(art, -0.5)) if lines else [], 1.4, 3, None),
            ],
            {name: tint},
        )
        parts.append(one)
    n = 4 if p.count > 4 else p.count
    flat = [
        b
        for i, one in enumerate(parts)
        for b in moved(one, (i % n) * (p.size + 6), -(i // n) * (p.size + 17))
    ]
    return flat


@part(
    id='crochet_hook_case',
    moves=2,
    name='Crochet hook case',
    cat='craft',
    sub='Yarn and knitting',
    blurb='A hinged case in one print that snaps shut: your hooks lie side by side, each in its groove.',
    note='Free the hinge slowly the first time.',
    settings=[
        number('hook', 'Hook length', 145, 125, 190, 5, 'mm'),
        number('count', 'Hooks', 7, 4, 9, hint='Of thick ones fewer fit.'),
        number('thick', 'Handle width', 11, 7, 15, 0.5, 'mm'),
        color('case', 'Case', LILAC),
        color('art', 'Flower', CREAM),
    ],
    look={'tilt': 44, 'turn': 18},
)
def crochet_hook_case(p):
    t = 3.2
    n = min(p.count, int((118 - 2 * t - 4) / (p.thick + 2.1)))
    w, l = n * (p.thick + 2.2) + 8 + 2 * t, p.hook + 8 + 2 * t
    w = min(w, 118)
    high = p.thick / 2 + t + 2
    reach = 3.4
    at = reach + w / 2
    outer = rect(w, l, 9)
    step = (w - 2 * t - 4) / n
    rests = union(*[move(rect(w - 2 * t + 0.2, 8), 0, y) for y in (-l * 0.3, l * 0.28)])
    grooves = union(
        *[
            move(rect(min(step - 1.6, p.thick + 0.5), l - 2 * t - 3, 2), -w / 2 + t + 2 + step * (i + 0.5))
            for i in range(n)
        ]
    )
    flower, lines = drawing('daisy', w * 0.62)

    def half_(x, layers):
        return cake(
            [(move(r[0], x), *r[1:]) for r in [(outer, 0, high, 'Case', {'foot': 0.8}), *layers]],
            {'Case': p.case, 'Flower': p.art},
        )

    room = offset(outer, -t)
    rim, groove = shutting(outer, -w / 2, high)
    tray = half_(
        at,
        [
            (room, t, 99, None),
            (diff(rests, grooves), t, high - 0.4, 'Case'),
            *groove,
        ],
    )
    lid = half_(
        -at,
        [
            (room, t, 99, None),
            *sunk(mirror(diff(flower, lines) if lines else flower), 'Flower'),
            *rim,
        ],
    )
    left, right = hinge(l - 24, high, p.case)
    body = tray + lid + left + right
    hooks = []
    for i in range(n):
        x = at - w / 2 + t + 2 + step * (i + 0.5)
        tint = (RED, MUSTARD, TEAL, BLUSH, GREEN, NIGHT, WOOD, CREAM, GREY)[i]
        r = 2 + i * 0.35
        z, y0 = t + p.thick / 2, -p.hook / 2
        hooks += [
            tube(
                'Handle',
                tint,
                [(x, y0 + 4, z), (x, y0 + p.hook * 0.4, z), (x, y0 + p.hook * 0.6, z)],
                [p.thick * 0.42, p.thick * 0.46, p.thick * 0.34],
                20,
            ),
            rod('Hook', props.SILVER, (x, y0 + p.hook * 0.55, z), (x, y0 + p.hook - 5, z), r, r * 0.8, 16),
            ball('Hook', props.SILVER, (x, y0 + p.hook - 4, z), (r, r * 1.6, r), 14),
        ]
    shut = turned(lid + left, 'y', 128, (0, 0, high))
    return body, tray + right + shut + hooks
