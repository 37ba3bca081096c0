"""Hearts, stars, moons, weather and symbols."""

import numpy as np

from ..outline import arc, blob, circle, curve, half, ngon, pie, polygon, rect, star as _star, stroke
from ..work import diff, inter, move, offset, soften, spin, union


def heart():
    return half([(0, 6.6, 1), (2.6, 9.6), (6.2, 10.2), (9.6, 7.4), (9.7, 3.2), (6.6, -2.2), (0, -8.6, 1)], 14)


def star():
    return soften(_star(5, 10, 4.9), 1.0, 0.6)


def sparkle():
    return union(
        *[spin(polygon([(0, 10), (1.7, 1.7), (0, 0), (-1.7, 1.7)]), 90 * i) for i in range(4)], circle(1.9)
    )


def moon():
    return soften(diff(circle(10), move(circle(8.4), 4.6, 2.2)), 0.5, 0)


def sun():
    rays = [spin(move(soften(ngon(3, 2.6, True), 0.5, 0), 0, 8.9), i * 30) for i in range(12)]
    return union(circle(6.2), *rays, diff(circle(8), circle(6)))


def cloud():
    puffs = [(-7, 0, 4.2), (-2.4, 3.2, 5.6), (4, 2.2, 4.8), (8, -0.6, 3.6)]
    return soften(
        union(*[move(circle(r), x, y) for x, y, r in puffs], move(rect(16, 5, 2), 0.2, -1.7)), 0, 0.6
    )


def lightning():
    return soften(polygon([(-1, 10), (5, 10), (2, 3), (6, 3), (-3.5, -10), (-0.8, -1), (-5, -1)]), 0.5, 0.2)


def drop():
    return half([(0, 10, 1), (2.6, 4.6), (5.6, -1.6), (5.2, -6.6), (0, -9.4)], 14)


def snowflake():
    arm = union(
        stroke([(0, 0), (0, 10)], 1.7),
        stroke([(-3.2, 9), (0, 6), (3.2, 9)], 1.5),
        stroke([(-2.7, 5.2), (0, 2.8), (2.7, 5.2)], 1.5),
    )
    return soften(union(*[spin(arm, 60 * i) for i in range(6)]), 0, 0.25)


def flame():
    return blob(
        [
            (0.6, 10, 1),
            (3.6, 4.6),
            (6, -1),
            (4.6, -7),
            (0, -9),
            (-4.8, -7),
            (-5.8, -1.6),
            (-3.4, 2.4),
            (-2.4, 0.4),
            (-1, 4),
        ],
        12,
    )


def crown():
    base = polygon([(-9, -5), (9, -5), (10, 5), (4.8, 0.6), (0, 7.6), (-4.8, 0.6), (-10, 5)])
    return soften(
        union(base, move(circle(1.5), 0, 8), move(circle(1.4), 10, 5.4), move(circle(1.4), -10, 5.4)),
        0.5,
        0.4,
    )


def crown_lines():
    return [
        *move(rect(16, 1), 0, -2.6),
        *move(circle(1.2), 0, 1),
        *move(circle(0.9), -5, -0.4),
        *move(circle(0.9), 5, -0.4),
    ]


def arrow():
    return soften(polygon([(-10, -2), (1, -2), (1, -6), (10, 0), (1, 6), (1, 2), (-10, 2)]), 0.8, 0.3)


def banner():
    return polygon([(-14, -4), (14, -4), (11, 0), (14, 4), (-14, 4), (-11, 0)])


def ribbon_bow():
    loop = blob([(0.6, 0.8), (5, 5.2), (10, 5), (10.4, 0), (10, -4.2), (5, -3.6), (0.6, -0.8)], 10)
    tail = polygon([(0.2, -0.5), (3, -1), (7.4, -10), (4.8, -9.2), (3, -11)])
    one = union(loop, tail)
    return soften(union(one, [a[::-1] * (-1, 1) for a in one], circle(2.3)), 0.5, 0.3)


def ribbon_bow_lines():
    folds = [stroke(curve([(2.4, s * 0.4), (5, s * 1.6), (7.6, s * 1.5)]), 0.7) for s in (1, -1)]
    return union(diff(circle(2.5), circle(1.9)), *folds, *[[a[::-1] * (-1, 1) for a in f] for f in folds])


def speech_bubble():
    return soften(union(rect(20, 13, 4), polygon([(-5, -5), (0, -5), (-6.5, -11)])), 0.5, 0.4)


def music_note():
    heads = union(spin(circle(2.7, squash=0.75), 18, (0, 0)))
    return union(
        move(heads, -5, -7), move(heads, 4, -5.4),
        stroke([(-2.9, -6.6), (-2.9, 6.2)], 1.5), stroke([(6.1, -5), (6.1, 8)], 1.5),
        polygon([(-3.65, 3.2), (6.85, 5.2), (6.85, 8.8), (-3.65, 6.8)]),
    )  # fmt: skip


def anchor():
    hook = stroke(arc(8, 200, 340, 30), [1.6, 2.6, 1.6])
    tip = soften(ngon(3, 2.4), 0.3, 0)
    return union(
        diff(move(circle(2.7), 0, 8), move(circle(1.2), 0, 8)),
        stroke([(0, 6), (0, -8)], 2.2),
        stroke([(-4, 3.4), (4, 3.4)], 2),
        hook,
        move(spin(tip, 20), -7.8, -1.8),
        move(spin(tip, -20), 7.8, -1.8),
    )


def peace():
    return union(
        diff(circle(10), circle(8)),
        *[stroke([(0, 0), p], 2, 'flat') for p in ((0, 9), (0, -9), (6.4, -6.4), (-6.4, -6.4))],
    )


def shield():
    return half([(0, 10, 1), (4.5, 8.6), (8.6, 8, 1), (8.2, 0), (4.8, -6.4), (0, -10, 1)], 12)


def diamond():
    return soften(polygon([(-6, 6), (6, 6), (10, 1.5), (0, -9), (-10, 1.5)]), 0.4, 0)


def diamond_lines():
    edges = [
        [(-9, 1.5), (9, 1.5)],
        [(-6, 6), (-3.4, 1.5), (0, -7.6)],
        [(6, 6), (3.4, 1.5), (0, -7.6)],
        [(-3.4, 1.5), (0, 5.6), (3.4, 1.5)],
    ]
    return inter(union(*[stroke(e, 0.7) for e in edges]), offset(diamond(), -0.9))


def puzzle_piece():
    base = rect(14, 14, 0.8)
    knob = lambda x, y: union(
        move(circle(2.6), x * 1.24, y * 1.24), stroke([(x * 0.8, y * 0.8), (x * 1.2, y * 1.2)], 2.8)
    )
    return soften(diff(union(base, knob(7, 0), knob(0, 7)), knob(-5.2, 0), knob(0, -5.2)), 0.3, 0.3)


def rainbow():
    return inter(diff(circle(10), circle(3.4)), move(rect(30, 20), 0, 10))


def rainbow_lines():
    return inter(
        union(*[diff(circle(r + 0.35), circle(r - 0.35)) for r in (5.6, 7.8)]), move(rect(30, 20), 0, 10.6)
    )


def tooth():
    return half(
        [(0, 7), (3.4, 8.4), (6.8, 7), (7, 2), (5.4, -3.4), (4, -8.6), (2.2, -8), (1.4, -3.6), (0, -2)], 10
    )


def gear_wheel():
    teeth = [spin(polygon([(-1.9, 7), (1.9, 7), (1.3, 10), (-1.3, 10)]), 45 * i) for i in range(8)]
    return soften(diff(union(circle(7.6), *teeth), circle(3.2)), 0.4, 0.3)


def key():
    return union(
        diff(move(circle(4.4), -6, 0), move(circle(2.3), -6, 0)), stroke([(-2, 0), (10, 0)], 2),
        move(rect(1.8, 4), 9.1, -1.8), move(rect(1.8, 3), 5.8, -1.4),
    )  # fmt: skip


def egg():
    return half([(0, 10), (4.4, 7), (7, 0.4), (6, -5.6), (0, -8.8)], 14)


def egg_lines():
    zigzag = [(x, 1.1 if i % 2 else -1.1) for i, x in enumerate(range(-8, 9, 2))]
    bands = [stroke([(x, y + at) for x, y in zigzag], 0.8) for at in (-3, 3)]
    return inter(union(*bands, *[move(circle(0.8), x, 0) for x in (-4, 0, 4)]), offset(egg(), -1))


def candy_cane():
    path = np.concatenate([[(3.6, 1)], arc(3.6, 0, 180, 20) + (0, 4.4), [(-3.6, -9)]])
    return stroke(path, 2.8)


def pizza():
    return soften(pie(18, 252, 288), 0.6, 0)


def pizza_lines():
    return union(
        stroke(arc(15.6, 255, 285, 12), 0.7),
        *[move(circle(1.3), x, y) for x, y in ((0, -7.6), (1.7, -12.6), (-1.9, -11.6))],
    )
