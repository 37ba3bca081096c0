"""For knitters, crocheters, sewers and painters."""

import numpy as np
from kit import props
from kit.cake import cake
from kit.colors import BLUSH, BROWN, CREAM, GREEN, GREY, LILAC, MOSS, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.fits import hinge
from kit.household import screw_holes, side, thread_spool, yarn
from kit.outline import blob, circle, curve, polygon, rect, stroke, wave
from kit.outlines import drawing, shape
from kit.place import moved, on_plate, stand, turned, wrapped
from kit.solid import ball, block, cup, lathe, rod, tube
from kit.text import text
from kit.work import both, box, diff, inter, mirror, move, offset, soften, spin, union

from .registry import part
from .settings import check, color, number, select


@part(
    id='rigid_heddle_table_loom',
    name='Rigid heddle table loom',
    cat='craft',
    sub='Yarn and knitting',
    blurb='A real little loom: heddle, two beams with pegs and a shuttle. For scarves, coasters and first weaving at the table.',
    note='Tie the warp around the pegs, thread every second yarn through a hole of the heddle, the others through its slots.',
    settings=[
        number('wide', 'Weaving width', 110, 60, 180, 5, 'mm'),
        number('long', 'Loom length', 200, 140, 245, 5, 'mm'),
        number('apart', 'Yarn spacing', 5, 3.6, 8, 0.2, 'mm'),
        color('frame', 'Frame', WOOD),
        color('heddle', 'Heddle', TEAL),
        color('shuttle', 'Shuttle', MUSTARD),
    ],
    look={'tilt': 32, 'turn': 30},
)
def rigid_heddle_table_loom(p):
    w, l, a = p.wide, p.long, p.apart
    outer = w + 44
    n = int(w / a)
    xs = [(i - (n - 1) / 2) * a for i in range(n)]
    frame = diff(rect(outer, l, 10), rect(outer - 30, l - 34, 6))
    base = cake([(frame, 0, 9, 'Frame', {'top': 1.4, 'foot': 0.5})], {'Frame': p.frame})
    # Pegs for the warp on both beams, every other one further back.
    pegs = [lathe('Frame', p.frame, [(0, 8), (1.3, 8), (1.3, 15), (0.8, 16), (0, 16)], 14).moved(x, s * (l / 2 - 7 - 4 * (i % 2))) for s in (-1, 1) for i, x in enumerate(xs)]
    posts = [q for s in (-1, 1) for q in side('Frame', p.frame, diff(union(move(rect(30, 33), 0, 16.5), move(circle(15), 0, 30)), move(rect(4.4, 24), 0, 36)), 9, s * (outer / 2 - 7.5))]
    h = 46.0
    slots = union(*[move(stroke([(0, -h / 2 + 10), (0, h / 2 - 10)], a * 0.34), x) for x in xs[::2]])
    eyes = union(*[move(circle(a * 0.26 + 0.3), x) for x in xs[1::2]])
    heddle = cake([(rect(outer - 2, h, 5), 0, 3.6, 'Heddle', {'top': 0.8}), (union(slots, eyes), -1, 9, None)], {'Heddle': p.heddle})
    shuttle = soften(diff(rect(w * 0.9, 24, 4), both(move(circle(7, squash=0.9), w * 0.45, 0))), 1.4)
    shuttle = cake([(shuttle, 0, 3, 'Shuttle', {'top': 0.8})], {'Shuttle': p.shuttle})
    up = stand(heddle, 0, 1.8, 36 + 6)
    warp = [rod('Warp', CREAM, (x, -l / 2 + 8, 13), (x, 0, 42 if i % 2 else 30), 0.7, None, 6) for i, x in enumerate(xs)] + [rod('Warp', CREAM, (x, 0, 42 if i % 2 else 30), (x, l / 2 - 8, 13), 0.7, None, 6) for i, x in enumerate(xs)]
    woven = []
    for k in range(int(l * 0.26 / 4)):
        y = -l / 2 + 14 + k * 4
        z = 13 + (y + l / 2 - 8) / (l / 2 - 8) * 23
        woven.append(rod('Weft', (RED, RED, BLUSH, BLUSH, MUSTARD, MUSTARD, TEAL, TEAL)[k % 8], (xs[0] - 2, y, z), (xs[-1] + 2, y, z), 2.3, None, 10))
    lying = [b.turned('z', -18).moved(-outer * 0.66, -l * 0.36) for b in shuttle]
    return base + pegs + posts + moved(heddle, 0, l / 2 + 30) + shuttle, base + pegs + posts + up + warp + woven + lying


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
    # A bead on one frame snaps into a groove of the other.
    a = cake([(diff(inner, room), 0, 8, 'Inner', {'foot': 0.4}), (diff(offset(inner, 0.5), room), 3.4, 4.6, 'Inner')], {'Inner': p.inner})
    eye = diff(move(circle(8), 0, h / 2 + 15), move(circle(4), 0, h / 2 + 16))
    b = cake([(diff(union(outer, eye), gap), 0, 8, 'Outer', {'top': 1.2, 'foot': 0.4}), (offset(gap, 0.6), 3.2, 4.8, None)], {'Outer': p.outer})
    cloth = cake([(offset(inner, 0), 8, 8.5, 'Fabric')], {'Fabric': '#fbf6ea'})
    k = min(w, h) * 0.66 / 13
    heart = ['..11...11..', '.1111.1111.', '11211111111', '12211111111', '11111111111', '.111111111.', '..1111111..', '...11111...', '....111....', '.....1.....']
    stitches = {'1': [], '2': [], '3': []}
    for j, line in enumerate(heart):
        for i, c in enumerate(line):
            if c != '.':
                stitches[c] += move(rect(k * 0.86, k * 0.86, k * 0.2), (i - 5) * k, (5 - j) * k)
    for i in range(int(w / k) - 2):
        for s in (-1, 1):
            stitches['3'] += move(spin(rect(k * 0.7, k * 0.7), 45), (i - (int(w / k) - 3) / 2) * k, s * (h / 2 - k * 1.4))
    art = cake([(stitches['1'], 8.5, 9.1, 'Red'), (stitches['2'], 8.5, 9.1, 'Pink'), (stitches['3'], 8.5, 9.1, 'Green')], {'Red': RED, 'Pink': '#f6b8a8', 'Green': GREEN})
    # Inside each other they would print into one piece.
    return a + moved(b, w + 17 + p.cloth), a + b + cloth + art


@part(
    id='tilting_hoop_stand',
    name='Tilting hoop stand',
    cat='craft',
    sub='Sewing',
    blurb='Holds your embroidery hoop at the angle you like, so both hands are free to stitch.',
    note='An M5 bolt with wing nut, 40 mm long, holds the joint.',
    settings=[
        number('hoop', 'Hoop thickness', 10, 6, 16, 0.5, 'mm'),
        number('high', 'Height', 150, 100, 220, 5, 'mm'),
        number('foot', 'Foot width', 130, 100, 180, 5, 'mm'),
        color('stand', 'Stand', MUSTARD),
        color('arm', 'Clamp', TEAL),
    ],
    look={'tilt': 14, 'turn': 28},
)
def tilting_hoop_stand(p):
    h, f = p.high, p.foot
    foot = soften(union(circle(f * 0.3), *[spin(stroke([(0, 0), (f / 2, 0)], [44, 26]), a) for a in (-90, 30, 150)]), 0, 14)
    base = cake([(foot, 0, 8, 'Stand', {'top': 2.4, 'foot': 0.5}), (rect(20.4, 12.4), 3, 30, None)], {'Stand': p.stand})
    post = soften(union(stroke([(0, 10), (0, h)], [22, 18]), move(circle(13), 0, h)), 0, 8)
    post = diff(union(post, move(rect(20, 14), 0, 5)), move(circle(2.7), 0, h))
    post = inter(post, move(rect(60, 400), 0, 200 - 1))
    pole = cake([(post, 0, 12, 'Stand', {'top': 1, 'foot': 0.4}), (move(circle(14), 0, h), 8, 20, None)], {'Stand': p.stand})
    # The clamp's two jaws spring onto the hoop's rim.
    g = p.hoop + 0.3
    jaw = union(stroke([(0, 0), (0, 24)], 18), stroke([(-g / 2 - 3, 30), (-g / 2 - 3, 58)], 6), stroke([(g / 2 + 3, 30), (g / 2 + 3, 58)], 6), stroke([(-g / 2 - 3, 30), (g / 2 + 3, 30)], 8), circle(13))
    bumps = both(move(circle(1.2), g / 2, 56))
    jaw = diff(soften(union(jaw, bumps), 0, 1.5), move(circle(2.7), 0, 0))
    clamp = cake([(jaw, 0, 12, 'Clamp', {'top': 1, 'foot': 0.4}), (circle(14), 8, 20, None)], {'Clamp': p.arm})
    pole_up = moved(turned(stand(pole), 'z', 90), -6, 0, 3.4)
    # The jaw leans with the hoop; both turn about the bolt.
    lean = -34
    up = [b.turned('x', 90).turned('z', -90).moved(6 + 4, 0, 0) for b in clamp]
    R = 74
    ring_ = [lathe('Hoop', WOOD, [(R, 0), (R + 5, 0), (R + 5, g - 0.4), (R, g - 0.4)], 96), lathe('Hoop', '#d9a869', [(R + 5.4, 0), (R + 10, 0), (R + 10, g - 0.4), (R + 5.4, g - 0.4)], 96)]
    fabric = cake([(circle(R + 1), g - 1, g - 0.4, 'Fabric')], {'Fabric': '#fbf6ea'})
    flower = shape('daisy', 62)
    stitched = cake([(move(flower, 0, 8), g - 0.4, g + 0.5, 'Flower', {}), (move(circle(9), 0, 8), g - 0.4, g + 1, 'Middle'), (union(stroke(curve([(0, -20), (-5, -38), (2, -56)]), 3), move(spin(shape('leaf', 99, 26), -60), 12, -42)), g - 0.4, g + 0.3, 'Stem')], {'Flower': RED, 'Middle': MUSTARD, 'Stem': GREEN})
    hoop = [b.turned('x', 90).moved(0, g / 2, R + 36) for b in ring_ + fabric + stitched]
    head = [b.turned('x', lean).moved(0, 0, h + 3.4) for b in up + hoop]
    bolt = [rod('Bolt', props.SILVER, (-14, 0, h + 3.4), (18, 0, h + 3.4), 2.4), rod('Bolt', props.SILVER, (14, 0, h + 3.4), (18, 0, h + 3.4), 6)]
    return base + moved(pole, f / 2 + 22, -h / 2) + moved(clamp, f / 2 + 54, -30), base + pole_up + head + bolt


@part(
    id='swirl_slot_yarn_bowl',
    name='Swirl yarn bowl',
    cat='craft',
    sub='Yarn and knitting',
    blurb='The ball stays in the bowl while the yarn runs through a curl in its side, without a knot or a cat.',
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
    shape_ = lambda a, z: r * (0.62 + 0.38 * np.sin(np.pi / 2 * np.clip(z / h * 1.25, 0, 1)) ** 0.8) - 0.05 * r * np.clip(z / h - 0.75, 0, 1) * 4
    mean = r * 0.95
    long = 2 * np.pi * mean
    # The slot begins at the rim and curls up like a snail.
    turn = np.linspace(0, 2 * np.pi * 1.25, 60)
    q = 4 + (h * 0.17) * turn / turn[-1]
    curl = np.column_stack([q * np.cos(turn + 0.3), h * 0.55 + q * np.sin(turn + 0.3)])
    way = np.vstack([curl, curve([curl[-1], curl[-1] + (-h * 0.06, h * 0.12), (h * 0.16, h + 4)], 10)[1:]])
    slot = stroke(way, 6.4)
    wall = wrapped([(move(rect(long, h), 0, h / 2), 0, t, 'Bowl', {}), (move(slot, -long / 4), -2, 12, None)], {'Bowl': p.bowl}, (mean, shape_), 0, 2.2)
    foot = [lathe('Bowl', p.bowl, [(0, 0), (shape_(0, 0) + t - 0.2, 0), (shape_(0, 0) + t - 0.2, 2), (shape_(0, 2), 3.4), (0, 3.4)], 96)]
    out = wall + foot
    if p.style == 'dots':
        n = 8
        hearts = [move(shape('heart', h * 0.2), -long / 4 + long * i / n, h * 0.56) for i in range(1, n)]
        out += wrapped([(union(*hearts), 0, 1.6, 'Hearts')], {'Hearts': p.art}, (mean, lambda a, z: shape_(a, z) + t - 0.4), 0, 1.5)
    else:
        out += [lathe('Hearts', p.art, [(shape_(0, h * 0.08) + t - 1.6, h * 0.05), (shape_(0, h * 0.08) + t + 1.2, h * 0.05 + 2.6), (shape_(0, h * 0.1) + t + 1.2, h * 0.05 + 4), (shape_(0, h * 0.1) + t - 1.6, h * 0.05 + 6.6)], 96)]
    wool = moved(yarn(RED, r * 0.66), 0, 0, 8)
    a = curl[10]
    tail = [tube('Yarn', RED, curve([(-6, -r * 0.5, h * 0.75), (a[0] * 0.9, -r * 0.92, h * 0.55), (a[0], -r - 8, h * 0.5), (12, -r - 26, 10), (60, -r - 34, 2), (96, -r - 12, 2)], 10), 1.8, 10)]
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
    look={'tilt': 26, 'turn': 18},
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
        out += [b.turned('z', a - 90).moved((r + 5) * np.cos(np.radians(a)), (r + 5) * np.sin(np.radians(a))) for b in cake([(loop, 0, 9, 'Loops', {'top': 0.8, 'foot': 0.4})], {'Loops': p.loops})]
    up = [b.turned('x', 72) for b in out]
    low = min(b.points[:, 2].min() for b in up)
    up = moved(up, 0, 0, -low)
    balls = moved(yarn(TEAL, 15), -26, 24, 0) + moved(yarn(MUSTARD, 15), 18, 34, 0)
    threads = []
    for i, tint in zip(range(p.yarns), (TEAL, MUSTARD, GREEN, NIGHT)):
        a = np.radians(90 + (i - (p.yarns - 1) / 2) * spread)
        x, z = (r + 5) * np.cos(a), (r + 5) * np.sin(a) - low - 1
        threads.append(tube('Yarn', tint, curve([(x * 2.4 + (i * 2 - 1) * 6, 34, 22), (x, 6, z + 1), (x, -7, z), (x * 0.6 + 4, -22, z * 0.5), (x + 26, -30, 1)], 8), 0.8, 8))
    return out, up + balls + threads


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
    sizes = [(2, '0'), (2.5, '1.5'), (3, '2.5'), (3.5, '4'), (4, '6'), (4.5, '7'), (5, '8'), (5.5, '9'), (6, '10'), (7, '10.75'), (8, '11'), (9, '13'), (10, '15')]
    k = p.wide / 125
    s = lambda region: [a * k for a in region]
    body = wave(38, 13, 7)
    body = s([q * (1.2, 0.98) for q in body])
    head = s(move(spin(circle(13, squash=1.3), 12), -52, 12))
    ears = s(union(move(spin(circle(4, squash=2.2), 66), -40, 24), move(spin(circle(4, squash=2.2), -50), -64, 24)))
    tuft = s(union(*[move(circle(6), x, y) for x, y in ((-58, 27), (-50, 30), (-43, 27))]))
    legs = s(union(*[stroke([(x, -26), (x, -50)], 10) for x in (-22, -8, 12, 26)]))
    spots = []
    rows_ = [(sizes[:5], 21), (sizes[5:9], 2), (sizes[9:], -20)]
    for line, y in rows_:
        total = sum(max(d, 7) + 5.4 for d, _ in line)
        x = -total / 2
        for d, us in line:
            wide = max(d, 7) + 5.4
            spots.append((x + wide / 2 + 1, y, d, us))
            x += wide
    holes = union(*[move(circle((d + p.play) / 2), x * k, y * k) for x, y, d, _ in spots])
    numbers = union(*[move(text(f'{d:g}' if p.unit == 'mm' else us, 4.6 * k, 'montserrat', fit=(10.4 * k, 4.6 * k)), x * k, (y - 5 - d / 2) * k) for x, y, d, us in spots])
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
        # A hook with a springy end: the yarn slips in at its side.
        hook = stroke(np.vstack([[(0, top - p.size * 0.3)], curve([(-1, top), (-2.4, top + 2), (-4, top + 7), (0, top + 11), (4, top + 7), (2.6, top + 2.4)], 8)]), 1.7)
        one = cake([(union(art, hook), 0, 2.2, name, {'top': 0.5}), (inter(lines, offset(art, -0.5)) if lines else [], 1.4, 3, None)], {name: tint})
        parts.append(one)
    n = 4 if p.count > 4 else p.count
    flat = [b for i, one in enumerate(parts) for b in moved(one, (i % n) * (p.size + 6), -(i // n) * (p.size + 17))]
    return flat


@part(
    id='crochet_hook_case',
    moves=2,
    name='Crochet hook case',
    cat='craft',
    sub='Yarn and knitting',
    blurb='A hinged case in one print: eight hooks lie in their grooves, scissors and needles beside them.',
    note='Free the hinge slowly the first time.',
    settings=[
        number('hook', 'Hook length', 145, 125, 190, 5, 'mm'),
        number('count', 'Hooks', 7, 4, 9),
        number('thick', 'Handle width', 11, 7, 15, 0.5, 'mm'),
        color('case', 'Case', LILAC),
        color('art', 'Flower', CREAM),
    ],
    look={'tilt': 44, 'turn': 18},
)
def crochet_hook_case(p):
    t = 2.6
    w, l = p.count * (p.thick + 2.2) + 8 + 2 * t, p.hook + 8 + 2 * t
    w = min(w, 118)
    high = p.thick / 2 + t + 2
    reach = 3.4
    at = reach + w / 2
    outer = rect(w, l, 9)
    step = (w - 2 * t - 4) / p.count
    rests = union(*[move(rect(w - 2 * t + 0.2, 8), 0, y) for y in (-l * 0.3, l * 0.28)])
    grooves = union(*[move(rect(min(step - 1.6, p.thick + 0.5), l - 2 * t - 3, 2), -w / 2 + t + 2 + step * (i + 0.5)) for i in range(p.count)])
    flower, lines = drawing('daisy', w * 0.62)

    def half_(x, layers):
        return cake([(move(r[0], x), *r[1:]) for r in [(outer, 0, high, 'Case', {'foot': 0.8}), *layers]], {'Case': p.case, 'Flower': p.art})

    room = offset(outer, -t)
    tray = half_(at, [(room, t, 99, None), (diff(rests, grooves), t, high - 0.4, 'Case')])
    lid = half_(-at, [(room, t, 99, None), (mirror(flower), 0, 0.8, 'Flower'), (inter(mirror(lines), flower) if lines else [], 0, 0.8, 'Case')])
    left, right = hinge(l - 24, high, p.case)
    body = tray + lid + left + right
    hooks = []
    for i in range(p.count):
        x = at - w / 2 + t + 2 + step * (i + 0.5)
        tint = (RED, MUSTARD, TEAL, BLUSH, GREEN, NIGHT, WOOD, CREAM, GREY)[i]
        r = 2 + i * 0.35
        z, y0 = t + p.thick / 2, -p.hook / 2
        hooks += [tube('Handle', tint, [(x, y0 + 4, z), (x, y0 + p.hook * 0.4, z), (x, y0 + p.hook * 0.6, z)], [p.thick * 0.42, p.thick * 0.46, p.thick * 0.34], 20), rod('Hook', props.SILVER, (x, y0 + p.hook * 0.55, z), (x, y0 + p.hook - 5, z), r, r * 0.8, 16), ball('Hook', props.SILVER, (x, y0 + p.hook - 4, z), (r, r * 1.6, r), 14)]
    shut = turned(lid + left, 'y', 128, (0, 0, high))
    return body, tray + right + shut + hooks


@part(
    id='wall_thread_spool_rack',
    name='Wall thread rack',
    cat='craft',
    sub='Sewing',
    blurb='All your threads as a rainbow on the wall. The pegs lean back, no spool falls off.',
    note='Two screws into the wall.',
    settings=[
        number('cols', 'Spools across', 5, 3, 8),
        number('rows', 'Rows', 4, 1, 6),
        number('apart', 'Space for a spool', 36, 28, 60, 1, 'mm'),
        color('rack', 'Rack', WOOD),
        color('pegs', 'Pegs', CREAM),
    ],
    look={'tilt': 26, 'turn': 42, 'wall': True},
)
def wall_thread_spool_rack(p):
    a = min(p.apart, 240 / max(p.cols, p.rows))
    w, h = a * p.cols, a * p.rows
    plate = diff(soften(union(rect(w, h, 10), both(move(circle(10), w * 0.3, h / 2)) ), 1, 6), both(screw_holes((w * 0.3, h / 2))))
    gaps = [move(rect(a * 0.46, a * 0.46, 5), (i - (p.cols - 2) / 2) * a, (j - (p.rows - 2) / 2) * a) for i in range(p.cols - 1) for j in range(p.rows - 1)]
    board = cake([(plate, 0, 4.6, 'Rack', {'top': 1, 'foot': 0.4}), (union(*gaps) if gaps else [], -1, 9, None)], {'Rack': p.rack})
    pegs, spools = [], []
    tints = ['#c8392f', '#e07b39', '#e2a233', '#efd27a', '#8aa653', '#2f7d4f', '#1f7f80', '#7fb0d0', '#27336b', '#7a5aa0', '#a98fd0', '#eda08f', '#c4577a', '#6b4229', '#b8793f', '#f3e8d3', '#8b93a3', '#3a3a44']
    for i in range(p.cols):
        for j in range(p.rows):
            x, y = (i - (p.cols - 1) / 2) * a, ((p.rows - 1) / 2 - j) * a - 2
            pegs += [tube('Pegs', p.pegs, [(x, y, 4), (x, y + 5, 26), (x, y + 8, 42)], [2.6, 2.3, 2], 14, ends='flat')]
            if (i * 5 + j * 7) % 11:
                spools += [b.turned('x', -11).moved(x, y + 0.6, 5.4) for b in thread_spool(tints[(i + j * p.cols) % 18], (0, 0, 0), min(32, a), a * 0.4)]
    return board + pegs, stand(board + pegs + spools)


@part(
    id='bobbin_post_tray',
    name='Bobbin tray',
    cat='craft',
    sub='Sewing',
    blurb='Every bobbin on its post, its thread tucked into a notch, in a tray that looks like a big button.',
    settings=[
        number('wide', 'Bobbin width', 21, 18, 28, 0.5, 'mm', hint='Class 15 and L bobbins are about 20.5 mm.'),
        number('rings', 'Rings of bobbins', 2, 1, 3),
        number('high', 'Post height', 12, 8, 26, 1, 'mm'),
        color('tray', 'Tray', RED),
        color('posts', 'Posts', CREAM),
    ],
    look={'tilt': 44, 'turn': 14},
)
def bobbin_post_tray(p):
    a = p.wide + 5
    spots = [(0, 0)]
    for k in range(1, p.rings + 1):
        n = 6 * k
        spots += [(a * k * np.cos(t), a * k * np.sin(t)) for t in np.arange(n) * 2 * np.pi / n + k * 0.26]
    R = a * (p.rings + 0.5) + 6
    dip = union(*[move(circle(p.wide / 2 + 1), x, y) for x, y in spots])
    tray = cake([(circle(R), 0, 9, 'Tray', {'top': 2.6, 'foot': 0.8}), (circle(R - 6), 5, 99, None), (dip, 3, 99, None)], {'Tray': p.tray})
    posts = [lathe('Posts', p.posts, [(0, 2.6), (2.7, 2.6), (2.7, p.high), (1.8, p.high + 2), (0, p.high + 2)], 20).moved(x, y) for x, y in spots]
    tints = ['#c8392f', '#e2a233', '#2f7d4f', '#1f7f80', '#7fb0d0', '#27336b', '#a98fd0', '#eda08f', '#c4577a', '#b8793f', '#f3e8d3', '#8aa653']
    r = p.wide / 2
    bobbins = []
    for i, (x, y) in enumerate(spots):
        if i % 7 == 5:
            continue
        z = 3.2
        bobbins += [lathe('Bobbin', '#dfe4e6', [(3.2, z), (r, z), (r, z + 1), (4.4, z + 1), (4.4, z + 10), (r, z + 10), (r, z + 11), (3.2, z + 11)], 32).moved(x, y), lathe('Thread', tints[i % 12], [(4, z + 1), (r - 1.4, z + 1), (r - 1, z + 3), (r - 1.4, z + 5), (r - 1, z + 7), (r - 1.4, z + 10), (4, z + 10)], 32).moved(x, y)]
    return tray + posts, tray + posts + bobbins


@part(
    id='pin_cushion_cup',
    name='Pin cushion cup',
    cat='craft',
    sub='Sewing',
    blurb='A teacup that holds a soft cushion for pins, with a saucer for the loose ones.',
    note='Fill a scrap of fabric with wadding or steel wool, tie it and glue it into the cup.',
    settings=[
        number('wide', 'Cup width', 70, 50, 100, 2, 'mm'),
        number('high', 'Cup height', 42, 30, 65, 1, 'mm'),
        color('cup', 'Cup', TEAL),
        color('saucer', 'Saucer', CREAM),
    ],
    look={'tilt': 26, 'turn': 18},
)
def pin_cushion_cup(p):
    r, h = p.wide / 2, p.high
    line = [(r * 0.52, 0), (r * 0.5, 3), (r * 0.82, h * 0.34), (r * 0.97, h * 0.72), (r, h)]
    body = lathe('Cup', p.cup, cup(line, 2.6, 4), 96)
    handle = tube('Cup', p.cup, curve([(r * 0.72, 0, h * 0.3), (r * 1.24, 0, h * 0.52), (r * 1.42, 0, h * 0.78), (r * 1.22, 0, h * 0.95), (r * 0.95, 0, h * 0.84)], 10), [3.4, 2.8, 3], 20)
    dots = [ball('Saucer', p.saucer, (r * 0.965 + 0.2, 0, h * 0.66), (1, 3, 3), 14).turned('z', 30 * i + 15) for i in range(12)]
    R = r * 1.7
    saucer = lathe('Saucer', p.saucer, [(0, 0), (R * 0.79, 0), (R, R * 0.2), (R - 1, R * 0.2 + 1.6), (R - 2.4, R * 0.2 + 1.2), (R * 0.79 - 1, 3), (r * 0.56 + 1.4, 3), (r * 0.56 + 0.4, 2), (0, 2)], 120)
    out = [body, handle, *dots]
    cushion = [ball('Cushion', RED, (0, 0, h - 2), (r - 3, r - 3, r * 0.62), 48)]
    cushion += [tube('Seam', '#f6b8a8', [((r - 2.6) * np.cos(t) * np.cos(a), (r - 2.6) * np.cos(t) * np.sin(a), h - 2 + (r * 0.63) * np.sin(t)) for t in np.linspace(0.1, np.pi / 2, 14)], 0.7, 8) for a in np.arange(6) * np.pi / 3]
    pins = []
    for i in range(9):
        a, q = i * 2.4, r * 0.6 * ((i + 1) / 9) ** 0.5
        x, y, z = q * np.cos(a), q * np.sin(a), h - 2 + r * 0.6 * np.sqrt(1 - (q / r) ** 2)
        tip = (x * 1.35, y * 1.35, z + 15)
        pins += [rod('Pin', props.SILVER, (x, y, z - 2), tip, 0.5, None, 8), ball('Head', (MUSTARD, '#fbf6ea', NIGHT, GREEN, LILAC)[i % 5], tip, 2.5, 14)]
    return out + [saucer.moved(R + r * 1.4 + 8)], moved(out + cushion + pins, 0, 0, 2.2) + [saucer]


@part(
    id='hem_step_seam_gauge',
    name='Hem and seam gauge',
    cat='craft',
    sub='Sewing',
    blurb='Each step is one seam allowance: fold the hem over it and press. Numbers you can read at the machine.',
    note='PLA softens under a hot iron: mark first, then take it away.',
    settings=[
        select('unit', 'Steps in', 'in', {'in': 'Inches', 'mm': 'Millimeters'}),
        number('long', 'Length', 150, 110, 200, 5, 'mm'),
        color('gauge', 'Gauge', MUSTARD),
        color('ink', 'Numbers', NIGHT),
    ],
    look={'tilt': 62, 'turn': -12},
)
def hem_step_seam_gauge(p):
    steps = [(25.4 * a, t) for a, t in ((0.25, '1/4'), (0.375, '3/8'), (0.5, '1/2'), (0.625, '5/8'), (0.75, '3/4'), (1, '1'), (1.5, '1½'), (2, '2'))] if p.unit == 'in' else [(a, str(a)) for a in (5, 7, 10, 12, 15, 20, 30, 40)]
    a = p.long / 8
    points = [(0, -12)]
    for i, (d, _) in enumerate(steps):
        points += [(i * a, d), ((i + 1) * a, d)]
    region = polygon([*points, (p.long, -12)])
    region = union(soften(region, 1.2, 0.4), move(rect(p.long, 10, 3), p.long / 2, -8))
    numbers = union(*[move(text(t, 7, 'montserrat', fit=(a * 0.7, 7)), (i + 0.5) * a, -5.6) for i, (_, t) in enumerate(steps)])
    ticks = [move(rect(a * 0.5, 0.9), (i + 0.5) * a, d - 3) for i, (d, _) in enumerate(steps)]
    art = move(spin(shape('scissors', 99, 30), -50), p.long - a * 1.05, 26) if p.unit == 'in' else move(spin(shape('scissors', 99, 20), -50), p.long - a * 0.95, 18)
    return cake([(region, 0, 2.6, 'Gauge', {'top': 0.5}), (inter(union(numbers, *ticks, art), offset(region, -0.5)), 2.6, 3.4, 'Numbers')], {'Gauge': p.gauge, 'Numbers': p.ink})


@part(
    id='rotary_cutter_desk_holder',
    name='Rotary cutter holder',
    cat='craft',
    sub='Craft tools',
    blurb='The blade rests safely in a slot, the handle looks out at you. With a groove for the ruler and a hole for scissors.',
    note='Blades are sharp: close the cutter\'s guard before you put it in.',
    settings=[
        number('blade', 'Blade width', 45, 28, 60, 1, 'mm'),
        number('thick', 'Cutter thickness', 16, 10, 26, 1, 'mm'),
        check('ruler', 'Groove for rulers', True),
        color('holder', 'Holder', TEAL),
        color('art', 'Stitches', CREAM),
    ],
    look={'tilt': 24, 'turn': 26},
)
def rotary_cutter_desk_holder(p):
    b, t = p.blade, p.thick + 1
    w, d, h = b + 62, t + (40 if p.ruler else 24), b * 0.62 + 14
    outer = rect(w, d, 14)
    slots = [(move(rect(b + 8, t, 4), -w / 2 + b / 2 + 12, -d / 2 + t / 2 + 7), 4, 200, None), (move(rect(26, t, 8), w / 2 - 21, -d / 2 + t / 2 + 7), 4, 200, None)]
    if p.ruler:
        slots.append((move(rect(w - 16, 4.4, 1), 0, d / 2 - 10), 4, 200, None))
    out = cake([(outer, 0, h, 'Holder', {'top': 3, 'foot': 1}), *slots], {'Holder': p.holder})
    dashes = union(*[move(rect(6, 1.7, 0.8), x, y) for y in (h / 2 - 6, 6 - h / 2) for x in np.arange(-w / 2 + 22, w / 2 - 18, 10)])
    art = union(dashes, spin(shape('scissors', 99, w * 0.34), -90))
    out += stand(cake([(art, 0, 1.4, 'Stitches')], {'Stitches': p.art}), 0, -d / 2 + 0.4, h / 2)
    x, y, z = -w / 2 + b / 2 + 12, -d / 2 + t / 2 + 7, 5 + b / 2
    cutter = stand(cake([(circle(b / 2), -1, 1, 'Blade'), (union(circle(b * 0.3), stroke(curve([(0, 0), (12, b * 0.6), (8, b * 1.2), (20, b * 2.5)]), [b * 0.5, b * 0.42, b * 0.5, b * 0.5])), -t * 0.4, t * 0.4, 'Handle', {'top': 3, 'foot': 3}), (circle(5), t * 0.4, t * 0.4 + 2, 'Blade')], {'Blade': props.SILVER, 'Handle': MUSTARD}), x, y, z)
    hands = stand(cake([(diff(union(move(circle(15, squash=1.3), -14, 96), move(circle(15, squash=1.3), 14, 96), stroke([(-8, 82), (3, 30)], 8), stroke([(8, 82), (-3, 30)], 8), stroke([(0, 40), (0, 6)], [9, 3])), both(move(circle(9, squash=1.4), 14, 96))), -2.5, 2.5, 'Scissors', {'top': 1.5, 'foot': 1.5})], {'Scissors': RED}), w / 2 - 21, y, 4)
    ruler = [block('Ruler', '#bfe0dc', w - 22, 3, 150, 2, (0, d / 2 - 10, 5))] if p.ruler else []
    return out, out + cutter + hands + ruler


@part(
    id='washi_tape_dispenser',
    name='Washi tape dispenser',
    cat='craft',
    sub='Craft tools',
    blurb='A row of rolls on one bar and a toothed edge that cuts them all. The arch keeps them in place, the bar lifts out.',
    settings=[
        number('long', 'Room for rolls', 130, 50, 200, 5, 'mm', hint='A common roll is 15 mm wide.'),
        number('roll', 'Roll width', 54, 40, 100, 1, 'mm', hint='Across the full roll.'),
        number('core', 'Hole of the roll', 32, 20, 76, 1, 'mm'),
        color('body', 'Dispenser', TEAL),
        color('bar', 'Bar', CREAM),
    ],
    look={'tilt': 26, 'turn': 30},
)
def washi_tape_dispenser(p):
    r, l = p.roll / 2 + 3, p.long
    z = r + 4
    core = min(p.core, p.roll - 8) / 2 - 1
    # From the side: cheeks like a wave, the cutter in front.
    cheek = soften(union(move(circle(r * 0.62), 0, z), polygon([(-r - 22, 0), (r + 4, 0), (r * 0.5, z), (-r * 0.5, z), (-r - 14, 16)])), 3, 10)
    cheek = inter(cheek, move(rect(400, 400), 0, 200))
    slot = stroke([(0, z), (r * 0.1, z + r)], 10.6)
    out = [b for s in (-1, 1) for b in side('Dispenser', p.body, diff(cheek, slot), 5, s * (l / 2 + 3))]
    out += cake([(move(rect(l + 11, 2 * r + 26, 4), 0, -9), 0, 3.4, 'Dispenser', {'foot': 0.5})], {'Dispenser': p.body})
    front = side('Dispenser', p.body, polygon([(-r - 21, 0), (-r - 12, 0), (-r - 12, 14), (-r - 16, 18), (-r - 21, 18)]), l + 6)
    n = int((l + 4) / 3)
    teeth = polygon([(-l / 2 - 2, 0), (l / 2 + 2, 0), *[(l / 2 + 2 - (l + 4) * i / (2 * n), 3.4 if i % 2 == 0 else 5.6) for i in range(2 * n + 1)]])
    front += stand(cake([(teeth, 0, 2.2, 'Bar')], {'Bar': p.bar}), 0, -r - 18.9, 15)
    taper = min(core - 4.4, l / 3)
    # It prints standing on one end, so that end widens at 45 degrees.
    hub = [rod('Bar', p.bar, (-l / 2 + 0.6 + taper, 0, 0), (l / 2 - 0.6, 0, 0), core, None, 64), rod('Bar', p.bar, (-l / 2 + 0.6, 0, 0), (-l / 2 + 0.7 + taper, 0, 0), 4.8, core, 64), rod('Bar', p.bar, (-l / 2 - 6, 0, 0), (l / 2 + 6, 0, 0), 4.9, None, 32)]
    upright = [b.turned('y', -90) for b in hub]
    up = moved(hub, 0, 0, z)
    rolls, x = [], -l / 2 + 2
    tints = (RED, MUSTARD, '#7fb0d0', BLUSH, GREEN, LILAC, CREAM, NIGHT, MOSS, TEAL, WOOD, RED)
    i = 0
    while x + 15 < l / 2:
        R = p.roll / 2 - (i % 3) * 1.6
        rolls += [lathe('Tape', tints[i % 12], [(core + 0.6, 0), (R, 0), (R, 15), (core + 0.6, 15)], 64).turned('y', 90).moved(x, 0, z)]
        x += 16.4
        i += 1
    strip = [side('Tape', RED, stroke([(-2, z + p.roll / 2 - 0.6), (-r - 17, 20.4), (-r - 24, 17)], 0.8), 15, -l / 2 + 9.5)[0]]
    return out + front + moved(on_plate(upright), 0, r + 22 + core), out + front + up + rolls + strip


@part(
    id='lidded_paint_palette',
    name='Paint palette with lid',
    cat='craft',
    sub='Craft tools',
    blurb='A pocket palette for watercolors or gouache: wells, a mixing area and a lid that keeps paint moist.',
    note='PETG or a wipe with varnish keeps the wells from staining.',
    settings=[
        number('wide', 'Width', 150, 100, 220, 5, 'mm'),
        number('wells', 'Wells', 10, 6, 16, 2),
        number('deep', 'Well depth', 9, 6, 16, 1, 'mm'),
        color('palette', 'Palette', CREAM),
        color('lid', 'Lid', RED),
    ],
    look={'tilt': 46, 'turn': 18},
)
def lidded_paint_palette(p):
    w = p.wide
    k = w / 150
    outer = [a * k for a in blob([(-75, 0), (-60, 40), (-10, 52), (50, 46), (75, 10), (60, -34), (22, -36), (4, -50), (-40, -46)], 12)]
    high = p.deep + 3
    n = p.wells
    line = curve([(-61, -14), (-56, 16), (-34, 36), (0, 40), (38, 36), (60, 12), (56, -18)], 14) * k
    step = np.concatenate([[0], np.cumsum(np.hypot(*np.diff(line, axis=0).T))])
    at = np.linspace(0, step[-1], n)
    spots = np.column_stack([np.interp(at, step, line[:, 0]), np.interp(at, step, line[:, 1])])
    r = min(9 * k, step[-1] / (n - 1) / 2 - 1.1)
    wells = union(*[move(circle(r), *q) for q in spots])
    mix = [a * k for a in soften(union(move(circle(27, squash=0.8), -12, -4), move(circle(18, squash=0.9), 22, -2)), 0, 8)]
    mix = diff(mix, offset(wells, 1.4))
    tray = cake([(outer, 0, high, 'Palette', {'foot': 0.8}), (wells, 2, 99, None), (mix, high - 3, 99, None), (diff(offset(outer, 0.1), offset(outer, -1.5)), high - 3.4, high + 1, None)], {'Palette': p.palette})
    shell = offset(outer, 1.5)
    brush = [a * k for a in union(stroke([(-34, -14), (18, 10)], [3.4, 6]), stroke([(18, 10), (27, 14)], 7), move(spin(shape('drop', 99, 20), -64), 34, 17))]
    lid = cake([(shell, 0, 2.2, 'Lid', {'foot': 0.6}), (diff(shell, offset(outer, -1.2)), 2.2, 8, 'Lid'), (brush, 0, 0.8, 'Palette')], {'Lid': p.lid, 'Palette': p.palette})
    # A lid that lies on its face must be the palette's mirror image.
    lid = [type(b)(b.name, b.color, b.points * (-1, 1, 1), b.faces[:, ::-1]) for b in lid]
    tints = ['#c8392f', '#e07b39', '#efc23a', '#8aa653', '#2f7d4f', '#1f7f80', '#3f7fc0', '#27336b', '#7a4aa0', '#c4577a', '#6b4229', '#3a3a44', '#f6b8a8', '#a98fd0', '#fdfaf3', '#b8793f']
    paint = [lathe('Paint', t, [(0, 2), (r - 0.3, 2), (r - 0.3, high - 2.4), (r * 0.5, high - 1.6), (0, high - 1.4)], 32).moved(*q) for q, t in zip(spots, tints)]
    smear = cake([([a * k for a in blob([(-30, -6), (-20, 8), (-6, 6), (-2, -6), (-14, -12)])], high - 3, high - 2.5, 'Blue'), ([a * k for a in blob([(8, -4), (16, 8), (30, 4), (24, -8)])], high - 3, high - 2.5, 'Pink')], {'Blue': '#7fb0d0', 'Pink': '#eda08f'})
    tool = [rod('Brush', WOOD, (-50 * k, -74 * k, 3), (34 * k, -62 * k, 4), 2, 3.4, 16), rod('Ferrule', props.SILVER, (34 * k, -62 * k, 4), (46 * k, -60.3 * k, 4), 3.6, None, 16), ball('Hair', BROWN, (53 * k, -59.4 * k, 4), (9, 3.4, 3.2), 16)]
    closed = [b.turned('y', 180).turned('z', -10).moved(38 * k, 88 * k, 9) for b in lid]
    return tray + moved(lid, 0, 104 * k + 8), tray + paint + smear + tool + closed
