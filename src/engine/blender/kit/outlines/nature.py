"""Plants, fruit and the garden."""

from ..outline import arc, blob, circle, curve, half, polygon, rect, stroke
from ..work import both, diff, inter, mirror, move, offset, ring, soften, spin, union


def flower():
    petals = [spin(move(circle(3.5, squash=1.25), 0, 6), 72 * i) for i in range(5)]
    return soften(union(*petals, circle(4)), 0, 0.5)


def flower_lines():
    return diff(circle(2.9), circle(2.1))


def daisy():
    return union(*[spin(move(circle(1.9, squash=2.1), 0, 6), 36 * i) for i in range(10)], circle(4))


def daisy_lines():
    return diff(circle(3.2), circle(2.5))


def tulip():
    cup = half([(0, 10, 1), (1.9, 6.6), (5.4, 9.4, 1), (6, 3.6), (3.4, -0.6), (0, -1.4)], 10)
    leaf = blob([(0, -10, 1), (3, -6.6), (5.8, -1.4, 1), (5.4, -6.4), (1.4, -10)], 8)
    return union(cup, stroke([(0, 0), (0, -10)], 1.4), both(leaf))


def rose():
    head = soften(
        union(
            move(circle(5), 0, 4.6),
            move(circle(3.4), -3.4, 3),
            move(circle(3.4), 3.4, 3),
            move(circle(3.2), 0, 0.8),
        ),
        0,
        1,
    )
    leaf = spin(_blade(3.6), -60, (0, 0))
    return union(head, stroke([(0, 0), (0.6, -10)], 1.3), move(leaf, 2.6, -5.4))


def rose_lines():
    spiral = [
        (0, 5.2),
        (1, 4.6),
        (0.4, 3.4),
        (-1.4, 3.6),
        (-2, 5.4),
        (-0.4, 7),
        (2, 6.4),
        (3, 4.4),
        (2, 2.2),
        (-0.6, 1.4),
    ]
    return stroke(curve(spiral), 0.7)


def _blade(long=10):
    return half([(0, long, 1), (long * 0.42, long * 0.1), (long * 0.3, -long * 0.6), (0, -long, 1)], 12)


def leaf():
    return union(_blade(9), stroke([(0, -8), (0, -12)], 1.2))


def leaf_lines():
    veins = [[(0, y), (2.4, y + 2)] for y in (-5, -2.4, 0.2, 2.8)]
    return inter(
        union(stroke([(0, -10), (0, 7)], 0.7), both([a for v in veins for a in stroke(v, 0.6)])),
        offset(_blade(9), -0.5),
    )


def maple_leaf():
    tips = [
        (0, 10, 1),
        (1.6, 6.4),
        (3.6, 7.2, 1),
        (3, 2.4, 1),
        (5.2, 4.8, 1),
        (6, 3.4, 1),
        (9.4, 4, 1),
        (8, 1, 1),
        (9.4, 0, 1),
        (4.6, -3.6, 1),
        (5, -5.4, 1),
        (0.5, -4.6, 1),
        (0.6, -9, 1),
    ]
    points = [t[:2] for t in tips]
    return soften(polygon(points + [(-x, y) for x, y in reversed(points[1:])]), 0.25, 0.2)


def monstera():
    base = half([(0, 5.6, 1), (3, 9), (8, 7), (9, 0), (5, -6.6), (0, -10.6, 1)], 12)
    cuts = [stroke([(2.8, y0), (11, y1)], [0.9, 1.7]) for y0, y1 in ((3.4, 5.4), (0.2, 0.6), (-2.8, -3.8))]
    return union(
        soften(diff(base, both([a for c in cuts for a in c])), 0.5, 0.3), stroke([(0, 5.6), (0, 10)], 1.2)
    )


def tree():
    tiers = [
        [(0, 11, 1), (4, 5), (3, 4.4)],
        [(0, 8, 1), (5.6, 0), (4, -0.6)],
        [(0, 4, 1), (7.4, -6), (0, -6.6)],
    ]
    return soften(union(*[half(t, 8) for t in tiers], move(rect(2.6, 4), 0, -8)), 0.5, 0.3)


def tree_lines():
    return union(
        *[
            move(circle(0.8), x, y)
            for x, y in ((0, 5.6), (-2, 1.6), (1.8, 0.6), (-3, -3.6), (0.6, -4), (3.8, -4.4))
        ]
    )


def oak():
    puffs = [(0, 6, 4.6), (-4.6, 3.4, 4), (4.6, 3.4, 4), (-3, 0, 3.6), (3, 0, 3.6), (0, 2, 5)]
    trunk = half([(0, 0), (1.4, 0, 1), (1.3, -6), (2.8, -10, 1), (0, -10)], 8)
    return soften(union(*[move(circle(r), x, y) for x, y, r in puffs], trunk), 0, 0.5)


def mushroom():
    cap = half([(0, 9), (5.6, 7), (9, 1.4), (7.6, -0.8), (0, -0.4)], 12)
    stem = half([(0, 0), (2.6, 0, 1), (2.4, -4), (3.6, -8), (0, -9)], 10)
    return soften(union(cap, stem), 0, 0.4)


def mushroom_lines():
    return union(
        *[
            move(circle(r), x, y)
            for x, y, r in ((0, 5.6, 1.7), (-4.6, 3, 1.3), (4.6, 3, 1.3), (0.4, 1.6, 0.9))
        ]
    )


def pumpkin():
    lobes = [move(circle(4.6, squash=1.35), x, -1) for x in (-4.6, 4.6)] + [
        move(circle(4.8, squash=1.42), 0, -1)
    ]
    return soften(union(*lobes, polygon([(-1.2, 5), (1.2, 5), (2.2, 9), (0.4, 9.4)])), 0.4, 0.5)


def pumpkin_lines():
    eye = soften(polygon([(-1.5, -0.6), (1.5, -0.6), (0, 2.2)]), 0.3, 0)
    mouth = diff(
        inter(circle(5), move(rect(12, 6), 0, -3.6)),
        move(circle(6), 0, 3.2),
        move(rect(1.5, 1.8), 1.6, -3),
        move(rect(1.5, 1.6), -1.8, -4.7),
    )
    return union(move(eye, -3, 0.6), move(eye, 3, 0.6), mouth)


def acorn():
    cap = union(half([(0, 8), (5, 6.4), (6.8, 2.4), (5, 1.6), (0, 1.6)], 10), stroke([(0, 7), (1, 10)], 1.5))
    return union(cap, half([(0, 2), (5.6, 2), (5, -3.6), (0, -9.4, 1)], 12))


def acorn_lines():
    return stroke(curve([(-5.6, 1.7), (0, 1.1), (5.6, 1.7)]), 0.8)


def cactus():
    arm = stroke(curve([(0, -1.6), (5, -1.4), (5.4, 0), (5.4, 3.6)]), 2.8)
    left = mirror(move(arm, 0, -2))
    return soften(union(stroke([(0, -10), (0, 7.4)], 4.6), arm, left), 0, 0.4)


def apple():
    fruit = half([(0, 5), (3, 6.4), (7, 4.6), (7.4, -1), (4.6, -7.4), (1.8, -8.2), (0, -7.6)], 10)
    return union(fruit, stroke([(0, 4.4), (0.8, 8.6)], 1.3), move(spin(_blade(2.8), -60), 3.4, 8))


def cherry():
    return union(
        move(circle(3.6), -4, -5),
        move(circle(3.6), 4.4, -6.4),
        stroke(curve([(-4, -2), (-2.6, 3.4), (1, 8)]), 1.1),
        stroke(curve([(4.4, -3), (3.8, 3), (1, 8)]), 1.1),
        move(spin(_blade(3.6), -75), 4, 7.6),
    )


def strawberry():
    fruit = half([(0, 5), (4, 5.6), (6.8, 2.6), (5, -4), (0, -9.4)], 12)
    leaves = [
        move(spin(half([(0, 3.4, 1), (1.1, 0.6), (0, -1)], 6), a), 0, 5.4) for a in (-80, -38, 0, 38, 80)
    ]
    return union(fruit, *leaves)


def strawberry_lines():
    return union(
        *[
            move(circle(0.6, squash=1.5), x, y)
            for x, y in ((0, 2), (-3, 1.6), (3, 1.6), (-1.6, -1.4), (1.6, -1.4), (0, -4.8))
        ]
    )


def avocado():
    return half([(0, 10), (3, 7.6), (5, 1), (6.2, -4), (4, -8.8), (0, -10)], 12)


def avocado_lines():
    return union(ring(offset(avocado(), -1.2), 0.7), move(circle(2.7), 0, -4.2))


def wheat_sprig():
    grains = [move(spin(_blade(2.1), -s * 32), s * 1.9, y) for y in (-1, 2, 5) for s in (1, -1)]
    return union(stroke([(0, -10), (0, 8)], 1), *grains, move(_blade(2.1), 0, 8.4))


def wave_line():
    return stroke(curve([(-10, 0), (-6, 2.4), (-2, 0), (2, -2.4), (6, 0), (10, 2.4)]), 1.8)


def mountain():
    return soften(polygon([(-11, -6), (-4, 4), (-1.6, 1.4), (3, 8), (11, -6)]), 0.5, 0.2)


def mountain_lines():
    return stroke([(0.2, 4), (1.6, 2.4), (2.8, 3.8), (4, 2.2), (5.4, 3.8)], 0.8)


def rainbow_arc():
    return stroke(arc(8, 0, 180, 30), 3)
