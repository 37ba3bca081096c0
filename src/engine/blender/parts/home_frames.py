"""Clocks, mirrors and frames for the home."""

import numpy as np
from kit.cake import cake, sunk
from kit.colors import BLUSH, BROWN, CREAM, INK, MOSS, MUSTARD, NIGHT, TEAL, WOOD
from kit.fits import HOURS, MINUTES
from kit.outline import circle, curve, polygon, rect, stroke
from kit.outlines import shape
from kit.place import moved, stand, turned
from kit.text import text
from kit.work import diff, filled, inter, mirror, move, offset, soften, spin, union

from .registry import part
from .settings import check, color, number, select
from .settings import text as words


@part(
    id='shadow_box_frame',
    name='Shadow box frame',
    cat='home',
    sub='Clocks and frames',
    blurb='A deep frame with three layers of landscape: hills, firs and a moon, one behind the other. Leave the layers out for keepsakes.',
    note='Each layer has its own step in the frame: lay them in from behind, the firs first, and fix each with a drop of glue.',
    settings=[
        number('wide', 'Width', 120, 100, 220, 5, 'mm'),
        number('deep', 'Depth', 38, 26, 60, 2, 'mm'),
        check('scene', 'With landscape', True),
        color('frame', 'Frame', WOOD),
        color('sky', 'Sky', '#f0b48c'),
        color('far', 'Far hills', '#c9694a'),
        color('near', 'Near hills', NIGHT),
    ],
    look={'tilt': 10, 'turn': 16},
    fits='Frame, Sky, Far hills, Near hills',
)
def shadow_box_frame(p):
    w = p.wide
    h = w * 1.02
    outer, inner = rect(w, h, 3), rect(w - 18, h - 18)
    # Firs, hills and sky are on steps. Each step is further back and slightly wider.
    steps = [(14, p.deep * 0.32), (11, p.deep * 0.64), (8, p.deep - 2.8)]
    frame = cake(
        [
            (outer, 0, p.deep, 'Frame', {'foot': 1}),
            (inner, -1, 99, None),
            *[(rect(w - by, h - by), z, 99, None) for by, z in steps],
        ],
        {'Frame': p.frame},
    )
    first, second, panel = (rect(w - by - 0.6, h - by - 0.6) for by, _ in steps)
    a = w / 150
    s = lambda r: [q * a for q in r]
    moon = s(move(circle(17), 22, 34))
    back = cake(
        [(panel, 0, 2.4, 'Sky'), (moon, 2.4, 3.2, 'Moon', {'top': 0.4})], {'Sky': p.sky, 'Moon': CREAM}
    )
    under = lambda line: inter(s(polygon([(-90, -100), (90, -100), *curve(line, 10)[::-1]])), panel)
    far = under([(-90, 4), (-50, 20), (-16, -4), (20, 12), (52, -2), (90, 14)])
    near = under([(-90, -32), (-40, -22), (0, -40), (44, -30), (90, -46)])
    firs = s(
        union(
            *[
                move(shape('tree', 99, q), x, y)
                for x, y, q in ((-50, -6, 42), (-30, -10, 34), (48, -16, 44), (31, -24, 30), (60, -20, 30))
            ]
        )
    )
    hold = lambda r, edge, name, tint: cake(
        [(union(inter(r, edge), diff(edge, offset(edge, -2.6))), 0, 2, name, {})], {name: tint}
    )
    hills = hold(far, second, 'Far hills', p.far)
    woods = hold(union(near, move(firs, 0, -4 * a)), first, 'Near hills', p.near)
    show = stand(turned(frame, 'y', 180), 0, 0)
    flat = frame + moved(back, w + 6)
    show += stand(back, 0, steps[2][1] + 2.4)
    if p.scene:
        flat += moved(hills, 0, -h - 6) + moved(woods, w + 6, -h - 6)
        show += stand(hills, 0, steps[1][1] + 2) + stand(woods, 0, steps[0][1] + 2)
    return flat, show


@part(
    id='double_sided_hanging_clock',
    name='Double-sided station clock',
    cat='home',
    sub='Clocks and frames',
    blurb='The clock of an old railway platform, on its iron arm. Both faces tell the time; or put a name on one.',
    note='For two quartz movements of 56 x 56 mm. The halves close around the T of the arm; glue the arm into the wall plate.',
    settings=[
        number('wide', 'Clock width', 120, 100, 220, 5, 'mm'),
        words('name', 'Station', 'Home', 14),
        select('marks', 'Numbers', 'roman', {'roman': 'Roman', 'lines': 'Lines'}),
        color('case', 'Case and arm', '#2c3a35'),
        color('face', 'Face', CREAM),
        color('ink', 'Numbers and hands', INK),
    ],
    look={'tilt': 8, 'turn': 30, 'wall': True},
)
def double_sided_hanging_clock(p):
    r = p.wide / 2
    tints = {'Case': p.case, 'Face': p.face, 'Ink': p.ink}
    roman = ('XII', 'I', 'II', 'III', 'IV', 'V', 'VI', 'VII', 'VIII', 'IX', 'X', 'XI')
    if p.marks == 'roman':
        numbers = union(
            *[
                spin(move(text(n, r * 0.17, 'roboto-slab', thick=0.1), 0, r * 0.69), -30 * i)
                for i, n in enumerate(roman)
            ]
        )
    else:
        numbers = union(
            *[
                spin(move(rect(r * (0.07 if i % 3 == 0 else 0.035), r * 0.2), 0, r * 0.7), 30 * i)
                for i in range(12)
            ]
        )
    name = move(text(p.name, r * 0.12, 'bebas', fit=(r * 0.6, r * 0.15)), 0, -r * 0.32)
    minutes = diff(circle(r * 0.86), circle(r * 0.84))
    half = [
        (circle(r, 120), 0, 24, 'Case', {'foot': 1.6}),
        (circle(r * 0.88, 120), 0, 4, 'Face'),
        *sunk(mirror(union(numbers, name, minutes)), 'Ink'),
        (circle(r - 4, 120), 4, 99, None),
        (circle(4.2), -1, 9, None),
    ]
    # The case of the clock has two halves. The rim of one goes into the other, and both leave room for the
    # end of the arm.
    gap = [(move(rect(12.6, 9), 0, r), 18.8, 99, None)]
    lip = [
        (diff(circle(r - 3.8, 120), circle(r - 6.2, 120)), 4, 24, 'Case'),
        (diff(circle(r - 4.15, 120), circle(r - 6.2, 120)), 24, 30, 'Case'),
        (move(rect(28, 10), 0, r - 9), 16, 99, None),
    ]
    case, other = cake(half + gap, tints), cake(half + lip + gap, tints)
    hand = lambda long, wide, hole: diff(
        union(stroke([(0, -long * 0.18), (0, long)], [wide, wide * 0.5]), circle(wide)), circle(hole)
    )
    hands = [
        cake([(hand(r * a, r * w, hole), 0, 1.4, 'Ink')], tints)
        for a, w, hole in ((0.7, 0.06, MINUTES), (0.46, 0.085, HOURS))
    ]
    far, top = r + 34, r * 0.62
    bar = stroke([(0, top), (far, top)], 8)
    curl = lambda x, y, q, s: stroke(
        [
            (x + s * q * (1 - k / 60) * np.cos(k / 6), y + q * (1 - k / 60) * np.sin(k / 6))
            for k in range(0, 44)
        ],
        [4, 2.4],
    )
    scroll = union(
        stroke(curve([(far, -top * 0.7), (far * 0.72, -top * 0.1), (far * 0.5, top * 0.8)]), 5),
        curl(far * 0.82, top * 0.48, r * 0.2, 1),
        move(circle(6), 0, top),
    )
    plate = stroke([(far + 2, -top - 8), (far + 2, top + 16)], 10)
    hang = union(move(rect(12, 22), 0, top - 11), move(rect(22, 5), 0, top - 20.4))
    arm = cake([(union(soften(union(bar, scroll, plate), 0, 1.5), hang), 0, 10, 'Case', {'top': 1})], tints)
    # The end plate of the arm sits in a groove of this wall plate, with the screws next to it.
    flange = cake(
        [
            (move(rect(36, 2 * top + 46, 8), 0, 4), 0, 8, 'Case', {'top': 1}),
            # The groove has square ends, like the arm's plate.
            (move(rect(10.5, 2 * top + 34.6), 0, 4), 5, 99, None),
            *[(move(circle(2.4), x, 4 + s * top), -1, 9, None) for s in (-1, 1) for x in (-11.6, 11.6)],
        ],
        tints,
    )
    pointers = stand(turned(hands[0], 'z', -50), 0, -24.2) + stand(turned(hands[1], 'z', 62), 0, -25.8)
    up = (
        stand(turned(case, 'y', 180), 0, -24)
        + pointers
        + [b.turned('z', 180) for b in stand(turned(other, 'y', 180), 0, -24) + pointers]
    )
    up += moved(stand(arm, 0, 5), 0, 0, r + 12 - top)
    wall = moved(turned(stand(flange), 'z', -90), far + 12, 0, r + 12 - top)
    flat = (
        case
        + moved(other, 0, -2 * r - 6)
        + moved(arm, r + 16, 0)
        + moved(flange, r + 30, -2 * r - 6)
        + [b for i in range(4) for b in moved(hands[i % 2], r + 60 + (0.16 * r + 4) * i, -2 * r - 6)]
    )
    return flat, up + wall


@part(
    id='scalloped_round_mirror_frame',
    name='Scalloped mirror frame',
    cat='home',
    sub='Clocks and frames',
    blurb='Petals all around a small round mirror. Craft shops sell the glass in every size.',
    note='Glue the mirror into the recess from the front.',
    settings=[
        number('mirror', 'Mirror width', 120, 60, 160, 1, 'mm'),
        number('waves', 'Petals', 14, 8, 22),
        number('rim', 'Frame width', 30, 18, 40, 1, 'mm'),
        color('frame', 'Frame', BLUSH),
        color('line', 'Inner ring', MUSTARD),
    ],
    look={'tilt': 74, 'turn': 14},
)
def scalloped_round_mirror_frame(p):
    m = p.mirror / 2 + 0.4
    r = m + p.rim
    size_ = np.pi * (r - 4) / p.waves
    petal = lambda k, by: spin(move(circle(size_ * 1.06 - by, squash=1), r - size_), 360 * k / p.waves)
    outer = filled(union(circle(r - size_), *[petal(k, 0) for k in range(p.waves)]))
    fans = [
        stroke([(m + 6, 0), (r - 5, 0)], [1.6, 3.4]),
        spin(stroke([(m + 6, 0), (r - 8, 0)], [1.4, 2.6]), 150 / p.waves * 0.6),
        spin(stroke([(m + 6, 0), (r - 8, 0)], [1.4, 2.6]), -150 / p.waves * 0.6),
    ]
    rays = union(*[spin(union(*fans), 360 * k / p.waves) for k in range(p.waves)])
    puff = lambda x, y, d: 5 * np.sqrt(np.clip(d / 9, 0, 1))
    frame = cake(
        [
            (outer, 0, 4, 'Frame', {'lift': puff, 'foot': 0.6}),
            (inter(rays, offset(outer, -3)), 6, 30, None),
            (circle(m + 5), 3, 30, None),
            (diff(circle(m + 5, 120), circle(m, 120)), 0, 9, 'Ring', {'top': 1.6}),
            (circle(m, 120), 2, 30, None),
            (move(circle(2.4), 0, m + 9), -1, 3, None),
        ],
        {'Frame': p.frame, 'Ring': p.line},
    )
    glass = cake(
        [
            (circle(m - 0.4, 120), 2, 5, 'Mirror'),
            (
                inter(
                    union(
                        stroke([(-m, -m * 0.2), (m * 0.4, m)], m * 0.22),
                        stroke([(-m * 0.6, -m * 0.4), (m * 0.7, m * 0.75)], m * 0.07),
                    ),
                    circle(m - 3),
                ),
                5,
                5.1,
                'Shine',
            ),
        ],
        {'Mirror': '#b9ccd6', 'Shine': '#e3edf1'},
    )
    return frame, frame + glass


@part(
    id='floating_photo_frame',
    name='Floating photo frame',
    cat='home',
    sub='Clocks and frames',
    blurb='Your photo hovers in an open frame, held only at its corners. Stands on its own foot.',
    settings=[
        select(
            'photo',
            'Photo',
            'small',
            {
                'small': '4 x 6 in (10 x 15 cm)',
                'square': 'Square 10 x 10 cm',
                'instant': 'Instant picture 54 x 86 mm',
            },
        ),
        number('gap', 'Free space', 16, 8, 30, 1, 'mm'),
        select('turn', 'Picture', 'upright', {'upright': 'Upright', 'wide': 'Sideways'}),
        color('frame', 'Frame', BROWN),
        color('corners', 'Corners', MUSTARD),
    ],
    look={'tilt': 10, 'turn': 24},
)
def floating_photo_frame(p):
    w, h = {'small': (102, 152), 'square': (100, 100), 'instant': (54, 86)}[p.photo]
    if p.turn == 'wide':
        w, h = h, w
    # A square photo looks the same when it is turned. Instead, its frame gets broader at the bottom, as on
    # posters.
    low = 10 if p.photo == 'square' and p.turn == 'wide' else 0
    inner = rect(w + 2 * p.gap, h + 2 * p.gap)
    outer = union(
        offset(inner, 8, True), move(rect(w + 2 * p.gap + 16, 10 + low), 0, -h / 2 - p.gap - 4 - low / 2)
    )
    # A photo is bent to go in. The smaller the photo, the less it can bend, so the pockets are smaller too.
    deep = min(w, h) * 0.15
    arms, pockets = [], []
    for sx in (-1, 1):
        for sy in (-1, 1):
            a = np.array((sx * (w / 2 - 3), sy * (h / 2 - 3)))
            b = np.array((sx * (w / 2 + p.gap + 2), sy * (h / 2 + p.gap + 2)))
            arms += stroke([a, b], 4)
            pockets += polygon(
                [
                    (sx * (w / 2 + 2), sy * (h / 2 + 2)),
                    (sx * (w / 2 - deep), sy * (h / 2 + 2)),
                    (sx * (w / 2 + 2), sy * (h / 2 - deep)),
                ]
            )
    slot = inter(union(*[[q] for q in pockets]), rect(w + 0.8, h + 0.8))
    frame = cake(
        [
            (diff(outer, inner), 0, 12, 'Frame', {'top': 1, 'foot': 0.5}),
            (union(*[[q] for q in arms]), 0, 3, 'Frame'),
            (union(*[[q] for q in pockets]), 0, 5.2, 'Corners', {'top': 0.5}),
            (slot, 2, 3.2, None),
        ],
        {'Frame': p.frame, 'Corners': p.corners},
    )
    bottom = -h / 2 - p.gap - 8 - (1 + low if low else 1)
    foot_w = min(w, 90)
    foot = cake(
        [
            (rect(foot_w, 62, 8), 0, 9, 'Frame', {'top': 1.6, 'foot': 0.5}),
            (rect(foot_w + 9, 12.5), 4, 20, None),
        ],
        {'Frame': p.frame},
    )
    up = stand(frame, 0, 6, -bottom + 4)
    view = rect(w, h)
    layers = [
        (view, 2.2, 2.8, 'Sky'),
        (move(circle(min(w, h) * 0.13), w * 0.16, h * 0.18), 2.8, 3, 'Sun'),
        (
            inter(
                polygon(
                    [
                        (-w, -h),
                        (w, -h),
                        *curve(
                            [
                                (-w, -h * 0.1),
                                (-w * 0.3, h * 0.08),
                                (0, -h * 0.1),
                                (w * 0.3, h * 0.02),
                                (w, -h * 0.16),
                            ]
                        )[::-1],
                    ]
                ),
                view,
            ),
            2.8,
            3,
            'Hills',
        ),
        (
            inter(
                polygon([(-w, -h), (w, -h), *curve([(-w, -h * 0.2), (0, -h * 0.32), (w, -h * 0.18)])[::-1]]),
                view,
            ),
            2.9,
            3.1,
            'Meadow',
        ),
    ]
    photo = cake(layers, {'Sky': '#f4d2a8', 'Sun': '#f7f0dc', 'Hills': TEAL, 'Meadow': MOSS})
    return frame + moved(foot, w / 2 + p.gap + foot_w / 2 + 16), up + foot + stand(photo, 0, 6, -bottom + 4)
