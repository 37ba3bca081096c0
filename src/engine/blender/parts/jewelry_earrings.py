"""Earrings. Pictures show how they hang from the ear."""

import numpy as np
from kit import props
from kit.cake import cake, dome
from kit.colors import BLUSH, CREAM, MUSTARD, RED, TEAL
from kit.outline import arc, circle, ngon, polygon, rect, stroke, wave
from kit.outlines import shape
from kit.people import head
from kit.place import moved, row, stand
from kit.solid import ball, tube
from kit.work import box, diff, inter, move, offset, ring, soften, union

from .registry import part
from .settings import color, number, select

WIRES = 'Wear ear wires of steel or silver; printed plastic only hangs from them.'


def pair(one, top):
    """Returns two earrings to print, and the same earrings with wires for the picture. `top`: y of the hole."""
    both_ = row([one, one], 8)
    low = min(b.points[:, 0].min() for b in one)
    high = max(b.points[:, 0].max() for b in one)
    y = -(min(b.points[:, 1].min() for b in one) + max(b.points[:, 1].max() for b in one)) / 2
    half_ = (high - low + 8) / 2
    middle = (low + high) / 2
    return both_, both_ + [b for s in (-1, 1) for b in props.earring_hook(s * half_ - middle, top + y, 1)]


@part(
    id='geometric_frame_earrings',
    name='Geometric frame earrings',
    cat='wearables',
    sub='Earrings',
    blurb='Light open frames with a second shape that floats inside. Hexagons, triangles, arches or drops.',
    note=WIRES,
    settings=[
        select(
            'shape',
            'Shape',
            'hexagon',
            {'hexagon': 'Hexagon', 'triangle': 'Triangle', 'diamond': 'Diamond', 'drop': 'Drop'},
        ),
        number('high', 'Height', 44, 28, 70, 1, 'mm'),
        number('line', 'Line width', 2.6, 1.8, 4.5, 0.2, 'mm'),
        color('frame', 'Frame', TEAL),
        color('inner', 'Inner shape', MUSTARD),
    ],
    look={'tilt': 62, 'turn': -10},
)
def geometric_frame_earrings(p):
    h = p.high
    outer = {
        'hexagon': ngon(6, h / 2, False),
        'triangle': polygon([(-h * 0.46, -h / 2), (h * 0.46, -h / 2), (0, h / 2)]),
        'diamond': polygon([(0, h / 2), (h * 0.34, 0), (0, -h / 2), (-h * 0.34, 0)]),
        'drop': shape('drop', 99, h),
    }[p.shape]
    outer = soften(outer, 1, 0)
    inner = offset(outer, -p.line - h * 0.1)
    low = box(inner)[1]
    # The inner shape rests on the lower corner of the frame.
    inner = move([a * 0.72 for a in inner], 0, (low - p.line * 0.2) * 0.28 - h * 0.1)
    ear = move(circle(2.6), 0, box(outer)[3] + 1.2)
    hole = (0, box(outer)[3] + 1.5)
    stem = stroke([(0, box(outer)[1] + p.line / 2), (0, box(inner)[1] + 1.5)], 2.2)
    one = cake(
        [
            (union(ring(outer, p.line), ear, stem), 0, 2.4, 'Frame', {'top': 0.5}),
            (inner, 0, 1.8, 'Inner', {'top': 0.4}),
            (offset(inner, -h * 0.09), 1.8, 3.2, 'Inner', {'top': 0.5}),
            (move(circle(0.9), *hole), -1, 9, None),
        ],
        {'Frame': p.frame, 'Inner': p.inner},
    )
    return pair(one, hole[1])


@part(
    id='statement_drop_earrings',
    name='Statement drop earrings',
    cat='wearables',
    sub='Earrings',
    blurb='Big, bold and feather-light: a sun, an arch and a drop, linked by little steel rings.',
    note=WIRES + ' Join the pieces with 6 mm jump rings.',
    settings=[
        number('wide', 'Width', 34, 22, 50, 1, 'mm'),
        select('middle', 'Middle piece', 'rainbow', {'rainbow': 'Rainbow', 'moon': 'Half moon'}),
        color('one', 'Top', MUSTARD),
        color('two', 'Arch', RED),
        color('three', 'Second arch', BLUSH),
        color('four', 'Drop', TEAL),
    ],
    look={'tilt': 62, 'turn': -8},
    fits='Top, Arch, Drop, Rings',
)
def statement_drop_earrings(p):
    k = p.wide / 34
    s = lambda region: [a * k for a in region]
    eye = lambda y: move(circle(0.85), 0, y)
    sun = s(union(wave(7.4, 12, 2.2)))
    # Every hole is 2 mm from the edge of its piece, so that a jump ring (a small open ring) can close around
    # it.
    high = box(sun)[3] - 2
    a = cake(
        [
            (sun, 0, 2, 'Top', {'top': 0.5}),
            (s(circle(4)), 2, 3, 'Top', {'lift': dome(0.8)}),
            (union(eye(high), eye(-high)), -1, 9, None),
        ],
        {'Top': p.one},
    )
    arch = lambda r: union(polygon([(-r, 0), (r, 0), *arc(r, 0, 180, 30)]), move(rect(2 * r, 5), 0, -2.4))
    layers = [(s(arch(17)), 0, 2, 'Arch', {'top': 0.5})]
    if p.middle == 'rainbow':
        layers += [
            (s(diff(arch(12.6), arch(8.4))), 1, 2.8, 'Second', {'top': 0.4}),
            (s(arch(4.4)), 1, 3, 'Top', {'top': 0.4}),
        ]
    else:
        layers += [
            (
                s(
                    inter(
                        union(
                            *[
                                move(circle(1.5), x, y)
                                for x, y in ((-11, 2), (-6, 9), (0, 4), (7, 10), (11, 2), (4, -1.6), (-5, -1))
                            ]
                        ),
                        arch(16),
                    )
                ),
                1.6,
                2.8,
                'Second',
            )
        ]
    b = cake(
        [*layers, (union(eye(17 * k - 2), eye(2 - 4.9 * k)), -1, 9, None)],
        {'Arch': p.two, 'Second': p.three, 'Top': p.one},
    )
    drop = s(shape('drop', 99, 26))
    tip = box(drop)[3]
    c = cake(
        [
            (soften(union(drop, move(circle(2), 0, tip)), 0, 1), 0, 2, 'Drop', {'top': 0.5}),
            (offset(drop, -3.6 * k), 2, 3, 'Second', {'top': 0.5}),
            (eye(tip), -1, 9, None),
        ],
        {'Drop': p.four, 'Second': p.three},
    )
    # A jump ring connects two holes that are 4.4 mm apart.
    y_b = -high - 4.4 - 17 * k + 2
    y_c = y_b + 2 - 4.9 * k - 4.4 - tip
    one = a + moved(b, 0, y_b) + moved(c, 0, y_c)
    out = row([a + moved(b, 0, -28 * k) + moved(c, 0, -52 * k)] * 2, 8)
    _, show = pair(one, high)
    rings_ = []
    low, top = min(q.points[:, 1].min() for q in one), max(q.points[:, 1].max() for q in one)
    for x in (-1, 1):
        for y, z in ((-high - 2.2, 1), (y_c + tip + 2.2, 1.5)):
            rings_.append(
                tube(
                    'Rings',
                    props.GOLD,
                    [
                        (
                            x * (17 * k + 4),
                            y - (low + top) / 2 + 2.6 * np.cos(t),
                            z + 2.6 * np.sin(t),
                        )
                        for t in np.linspace(0, 2 * np.pi, 21)[:-1]
                    ],
                    0.4,
                    8,
                    closed=True,
                )
            )
    return out, show + rings_


@part(
    id='organic_hoop_earrings',
    name='Organic hoop earrings',
    cat='wearables',
    sub='Earrings',
    blurb='Hoops like poured clay, thick below and slim above, with three pearls that sit in the wave.',
    note=WIRES,
    settings=[
        number('wide', 'Width', 52, 28, 65, 1, 'mm'),
        number('thick', 'Thickness', 7, 4, 8, 0.5, 'mm'),
        number('wild', 'Waves', 4, 0, 9),
        color('hoop', 'Hoop', TEAL),
        color('pearls', 'Pearls', CREAM),
    ],
    look={'tilt': 6, 'turn': 12, 'wall': True},
)
def organic_hoop_earrings(p):
    r = p.wide / 2 - p.thick / 2
    a = np.linspace(0, 2 * np.pi, 120, endpoint=False)
    q = r * (1 + 0.05 * np.sin(a * p.wild) * (p.wild > 0))
    thick = p.thick * (0.74 - 0.34 * np.sin(a) + 0.1 * np.sin(a * (p.wild + 1)))
    line = lambda f_: np.column_stack(
        [(q + f_ * thick / 2) * np.cos(a), (q + f_ * thick / 2) * np.sin(a) * 1.08]
    )
    hoop = diff([line(1)], [line(-1)])
    top = line(1)[np.argmax(line(1)[:, 1])]
    ear = move(circle(2.5), top[0], top[1] + 0.9)
    body = [
        (union(hoop, ear), 0, 3.6, 'Hoop', {'top': 1.5, 'foot': 0.6}),
        (move(circle(0.9), top[0], top[1] + 1.3), -1, 9, None),
    ]
    one = cake(body, {'Hoop': p.hoop})
    for i, t in enumerate((-118, -90, -62)):
        i_ = int((t % 360) / 3)
        x, y = (line(1)[i_] + line(-1)[i_]) / 2
        one.append(ball('Pearls', p.pearls, (x, y, 3.4), p.thick * (0.42 if i == 1 else 0.33), 20))
    # For the picture: the earrings on a head.
    hang = lambda s: moved(stand(one + props.earring_hook(top[0], top[1] + 1.3, 1)), s * 83, -8, -30 - top[1])
    return row([one, one], 8), lambda: hang(-1) + hang(1) + head(hair='#4a2c22')
