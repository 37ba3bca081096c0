"""Heads and whole animals. The `_lines` functions draw eyes, mouths and markings."""

from ..outline import arc, blob, circle, curve, half, polygon, rect, stroke
from ..work import both, diff, inter, mirror, move, offset, soften, spin, union


def _smile(y=0.0, wide=1.6):
    return union(*[stroke(arc(wide / 2, 190, 350, 10) + (x, y), 0.6) for x in (-wide / 2, wide / 2)])


def _eyes(x, y, r=0.9):
    return union(move(circle(r), x, y), move(circle(r), -x, y))


def paw():
    pad = half([(0, 1.6), (2.6, 0.6), (5, -3.6), (3.6, -6.8), (1.6, -6), (0, -5.8)], 10)
    toes = [
        move(spin(circle(1.9, squash=1.35), a), x, y)
        for x, y, a in ((-2.2, 5.4, 6), (2.2, 5.4, -6), (-6, 1.8, 28), (6, 1.8, -28))
    ]
    return union(pad, *toes)


def bone():
    ends = [move(circle(2.9), x, y) for x in (-8, 8) for y in (-2.1, 2.1)]
    return soften(union(*ends, rect(16, 4.2)), 0, 0.7)


def cat():
    face = circle(8, squash=0.84)
    ear = soften(polygon([(1.2, 5), (5.9, 11), (7.4, 2)]), 0.7, 0)
    return soften(union(face, both(ear)), 0, 0.8)


def cat_lines():
    whiskers = union(stroke([(4.2, -1.2), (7.2, -0.6)], 0.55), stroke([(4.2, -2.6), (7, -3.2)], 0.55))
    nose = soften(polygon([(-0.9, -0.8), (0.9, -0.8), (0, -2)]), 0.2, 0)
    return union(_eyes(3.2, 0.8, 1.1), nose, _smile(-2.2), whiskers, mirror(whiskers))


def cat_sitting():
    body = blob([(-1, 3), (2.4, 3), (5, -3), (5.4, -9, 1), (-4.4, -9, 1), (-3.4, -3)], 10)
    head = move(
        union(circle(3.9, squash=0.9), both(soften(polygon([(0.9, 2.2), (3.4, 5.6), (3.8, 0.6)]), 0.3, 0))),
        -0.2,
        5.6,
    )
    tail = stroke(curve([(4.2, -8), (8, -7.8), (9.4, -4.6), (8, -1.6), (8.8, 1)]), [2.2, 1.6])
    return soften(union(body, head, tail), 0, 0.5)


def dog():
    head = half([(0, 7), (4, 6.6), (6, 3), (5, -1.6), (4, -6), (0, -7.6)], 10)
    ear = blob([(3.4, 6.8), (6.8, 7), (9.4, 2), (9, -3.4), (6.6, -4), (5.4, 0)], 10)
    return soften(union(head, both(ear)), 0, 0.4)


def dog_lines():
    fold = stroke(curve([(4.4, 6), (5.6, 2.6), (5.2, -2)]), 0.6)
    return union(_eyes(2.6, 1.4, 1), move(circle(1.5, squash=0.72), 0, -2), _smile(-4, 1.9), both(fold))


def dachshund():
    body = stroke([(-7, 0), (7, 0)], 5)
    head = union(
        move(circle(2.7), 9.6, 3.6),
        stroke([(9.6, 3.2), (13.4, 2.4)], [3.4, 2.2]),
        stroke([(7, 0.6), (9.4, 3)], 3.4),
    )
    ear = spin(circle(1.5, squash=2), 8)
    legs = [move(rect(2.2, 5, 0.7), x, -3.6) for x in (-8, -5.4, 5, 7.6)]
    tail = stroke(curve([(-8.6, 1), (-11.6, 2.6), (-13.4, 5.4)]), [1.9, 1.1])
    return soften(union(body, head, move(ear, 8, 2.8), *legs, tail), 0, 0.4)


def bunny():
    ear = move(spin(circle(2, squash=2.7), -10), 2.9, 8)
    return soften(union(move(circle(6.2, squash=0.88), 0, -1), both(ear)), 0, 0.5)


def bunny_lines():
    inner = move(spin(circle(0.8, squash=4), -10), 3, 8.4)
    return union(_eyes(2.5, -0.2), move(circle(0.8, squash=0.75), 0, -2), _smile(-2.8, 1.5), both(inner))


def bear():
    return soften(union(circle(7.6, squash=0.92), both(move(circle(2.9), 5.8, 5.8))), 0, 0.5)


def bear_lines():
    muzzle = move(circle(3.1, squash=0.8), 0, -2.6)
    return union(
        _eyes(3.1, 1.2),
        diff(muzzle, offset(muzzle, -0.6)),
        move(circle(1.1, squash=0.7), 0, -1.6),
        both(diff(move(circle(1.6), 5.8, 5.8), move(circle(1), 5.8, 5.8))),
    )


def fox():
    face = half([(0, 5), (4, 5.6), (8.4, 0.4, 1), (4.6, -4), (0, -8, 1)], 10)
    ear = soften(polygon([(2.2, 4), (6.8, 10.4), (7.6, 1.4)]), 0.5, 0)
    return soften(union(face, both(ear)), 0.2, 0.4)


def fox_lines():
    mask = stroke(curve([(7.2, 0.2), (3.8, -0.4), (1.2, -4.6)]), 0.6)
    return union(_eyes(2.9, 1.6), move(circle(1.1, squash=0.8), 0, -6.2), both(mask))


def panda():
    return bear()


def panda_lines():
    patch = move(spin(circle(1.8, squash=1.35), 28), 3.2, 0.8)
    return union(both(patch), move(circle(1.1, squash=0.7), 0, -2), _smile(-3, 1.6))


def elephant():
    ear = blob([(3, 5), (8.6, 6.6), (11, 1.4), (8.6, -4), (4, -2.6)], 10)
    trunk = stroke(curve([(0, 0), (0, -6), (1.4, -9), (3.8, -9)]), [5, 3, 2.4])
    return soften(union(move(circle(5.6), 0, 1.6), both(ear), trunk), 0, 0.5)


def elephant_lines():
    return union(
        _eyes(2.4, 2.2), stroke([(-1.2, -3.6), (1.2, -3.6)], 0.6), stroke([(-1, -5.4), (1.1, -5.4)], 0.6)
    )


def owl():
    body = half([(0, 7.4), (3, 7.6), (6, 10, 1), (7, 4), (6.6, -3.6), (3.6, -8.8), (0, -9.4)], 10)
    return body


def owl_lines():
    eye = diff(move(circle(2.6), 2.8, 3), move(circle(1.9), 2.8, 3))
    feathers = [
        stroke(arc(1.3, 200, 340, 8) + (x, y), 0.6)
        for x, y in ((-2.4, -2.6), (0, -2.6), (2.4, -2.6), (-1.2, -5), (1.2, -5))
    ]
    return union(
        both(eye),
        _eyes(2.8, 3, 0.9),
        soften(polygon([(-0.8, 1.6), (0.8, 1.6), (0, -0.4)]), 0.2, 0),
        *feathers,
    )


def frog():
    return soften(union(move(circle(8, squash=0.7), 0, -1.6), both(move(circle(2.8), 4.4, 3.4))), 0, 0.6)


def frog_lines():
    return union(_eyes(4.4, 3.6, 1.3), stroke(curve([(-5, -2), (0, -4.2), (5, -2)]), 0.7))


def turtle():
    legs = [
        move(spin(circle(2.2, squash=1.4), a), x, y)
        for x, y, a in ((-5.6, 4.8, 45), (5.6, 4.8, -45), (-5.6, -5, -45), (5.6, -5, 45))
    ]
    return soften(
        union(
            circle(6.8, squash=1.1),
            move(circle(2.7, squash=1.15), 0, 9),
            *legs,
            polygon([(-1, -7), (1, -7), (0, -10)]),
        ),
        0.2,
        0.4,
    )


def turtle_lines():
    from ..outline import ngon

    hexagon = ngon(6, 3)
    rays = [stroke([a, a * 2.1], 0.6) for a in hexagon[0]]
    return inter(union(diff(hexagon, offset(hexagon, -0.6)), *rays), circle(5.8, squash=1.1))


def fish():
    return soften(
        union(
            blob([(9.6, 0), (5, 4.4), (-1, 4.2), (-6, 0.9), (-6, -0.9), (-1, -4.2), (5, -4.4)], 10),
            polygon([(-5, 0), (-10.4, 5), (-8.8, 0), (-10.4, -5)]),
            blob([(3.4, 3), (0, 7, 1), (-2, 3)], 6),
        ),
        0.3,
        0.3,
    )


def fish_lines():
    return union(
        move(circle(0.9), 6.2, 1),
        stroke(arc(4.6, 130, 230, 12) + (7, 0), 0.6),
        *[stroke(arc(1.5, 110, 250, 8) + (x, y), 0.55) for x, y in ((1.4, 0), (-1.4, 1.5), (-1.4, -1.5))],
    )


def whale():
    body = blob(
        [
            (10, 1),
            (8, 5.4),
            (2.4, 6.2),
            (-3.6, 2.6),
            (-8, 2.6),
            (-8.6, -0.4),
            (-4, -4.6),
            (3, -5.4),
            (9, -3.6),
        ],
        10,
    )
    fluke = blob([(-7.6, 1), (-8.4, 5.4), (-12, 7.4, 1), (-11.4, 4.2), (-13.6, 2.6, 1), (-10, 1)], 8)
    return soften(union(body, fluke), 0.2, 0.5)


def whale_lines():
    return union(
        move(circle(0.9), 6, 0.6), stroke(curve([(10, -1.4), (5, -2.4), (0, -1.4), (-4, -1.6)]), 0.7)
    )


def dolphin():
    body = blob(
        [(12, 2.4, 1), (8.6, 4.4), (4, 6), (-2, 5), (-7, 0), (-9, -3.6), (-5.4, -1.6), (1, 0.4), (7, 1.2)], 10
    )
    return soften(
        union(
            body,
            blob([(3, 5), (-0.4, 9.6, 1), (-1.4, 4.4)], 8),
            blob([(4, 1.6), (1, -3.4, 1), (0.4, 1.4)], 8),
            blob([(-8, -1.8), (-11.6, -2.2, 1), (-9.6, -4), (-9, -7.6, 1), (-6.8, -4)], 8),
        ),
        0.15,
        0.4,
    )


def octopus():
    head = half([(0, 10), (4.8, 8.4), (6.2, 3.6), (4.4, -0.6), (0, -1.6)], 10)
    arms = [
        stroke(curve(p), [3, 1.5])
        for p in (
            [(3.4, 0), (7.6, -1.6), (10, 0.6)],
            [(2.6, -0.4), (5.6, -5), (9, -4.6)],
            [(0.9, -1), (2, -6), (4.6, -8.4)],
        )
    ]
    return soften(union(head, both([a for arm in arms for a in arm])), 0, 0.6)


def octopus_lines():
    return union(_eyes(2.4, 3.4, 1.1), _smile(1.2, 1.8))


def butterfly():
    wings = union(
        blob([(0.6, 1.4), (3, 7), (8.4, 9.4), (10.4, 6), (8, 1.4), (3, 0)], 10),
        blob([(0.6, 0.4), (4.6, 0.2), (8, -2.4), (6.6, -7.4), (3.6, -7), (1, -2.6)], 10),
    )
    feeler = stroke(curve([(0.2, 4.4), (1.4, 7.4), (3, 8.8)]), 0.8)
    return soften(union(both(wings), stroke([(0, 4), (0, -5.4)], 2), both(feeler)), 0, 0.3)


def butterfly_lines():
    return both(union(move(spin(circle(1.5, squash=1.3), -40), 6.8, 5.8), move(circle(1.2), 5, -3.8)))


def bird():
    body = blob(
        [
            (6.4, 6),
            (2.4, 7.8),
            (-0.8, 5),
            (-5, 2.6),
            (-11, 3.4, 1),
            (-6.4, -2.6),
            (-1, -6),
            (5, -4),
            (7.4, 1),
        ],
        10,
    )
    return soften(union(body, polygon([(6.4, 6.2), (10, 4.4), (6.8, 3)])), 0.2, 0.3)


def bird_lines():
    return union(move(circle(0.8), 4.6, 4.6), stroke(curve([(1.6, 1.8), (-1, -1.8), (-6, -0.4)]), 0.7))


def bee():
    wing = spin(circle(2.7, squash=1.7), -34)
    return soften(
        union(
            circle(7.4, squash=0.66), both(move(wing, 2.6, 6.4)), polygon([(-6.8, -1), (-6.8, 1), (-9.4, 0)])
        ),
        0,
        0.3,
    )


def bee_lines():
    return union(
        *[
            inter(move(rect(1.5, 12), x, 0), offset(circle(7.4, squash=0.66), -0.7))
            for x in (-4.2, -1.2, 1.8)
        ],
        move(circle(0.7), 5, 0.8),
    )


def dragon():
    body = blob(
        [
            (-2, 5),
            (1.4, 6.6),
            (4.6, 3),
            (4.8, -3),
            (2.4, -7.6),
            (-3, -8),
            (-5, -5),
            (-3.2, -0.6),
            (-3.4, 2.4),
        ],
        10,
    )
    head = union(move(circle(3.3), -2.6, 7.2), stroke([(-3, 6.6), (-7.4, 5.8)], [4.4, 3]))
    horns = [polygon([(-1.6, 9.4), (0.4, 8.4), (1.6, 12.6)]), polygon([(-3.8, 10), (-2, 10), (-1.8, 13)])]
    wing = polygon([(1.4, 2), (7, 10), (13.4, 8.6), (11.6, 5), (12.4, 2), (9, 1.4), (8.6, -1.2), (4, -1)])
    tail = stroke(curve([(1, -6.6), (7, -8.2), (11, -5.4), (11.4, -2.6)]), [4, 1.6])
    return soften(
        union(body, head, *horns, wing, tail, polygon([(9.4, -3), (13.4, -3), (11.6, 1)])), 0.3, 0.4
    )


def dragon_lines():
    belly = [stroke([(-4 + 0.2 * i, -5.6 + 2 * i), (-0.6, -5.4 + 2 * i)], 0.6) for i in range(5)]
    return union(
        move(circle(0.8), -3, 7.8),
        move(circle(0.4), -7.6, 6.6),
        *belly,
        stroke([(5, 1), (11, 7)], 0.6),
        stroke([(5.4, 0.4), (10.6, 3)], 0.6),
    )


def dinosaur():
    body = blob(
        [
            (-12, -5, 1),
            (-6, -3),
            (-2, 2.4),
            (3, 3.4),
            (5, 6),
            (5.4, 9.4),
            (8.4, 10),
            (11, 8.4),
            (10, 6.4),
            (7.6, 6),
            (8.4, 1),
            (6.4, -4),
            (0, -5.4),
        ],
        10,
    )
    legs = [move(rect(3, 5.4, 1), x, -6) for x in (-2.4, 4.6)]
    return soften(union(body, *legs), 0.2, 0.6)


def dinosaur_lines():
    return union(
        move(circle(0.6), 8.2, 8.4),
        stroke(curve([(8.2, 7), (9.6, 7.1), (10.4, 7.5)]), 0.5),
        *[move(circle(0.8), x, y) for x, y in ((-2, 0), (1.4, 1.4), (4.6, 1.6))],
    )


def unicorn():
    head = blob(
        [
            (-7.4, -2.6),
            (-8, -5),
            (-5.6, -6.4),
            (-1.6, -4),
            (1, -5),
            (1.6, -9.6, 1),
            (8.4, -9.6, 1),
            (7.4, -1),
            (4.4, 5),
            (0.6, 6.6),
            (-2.4, 4),
        ],
        10,
    )
    mane = union(
        *[
            move(circle(r), x, y)
            for x, y, r in ((3, 6, 2.4), (6, 4, 2.6), (7.8, 0.6, 2.6), (8.6, -3.4, 2.6), (8.8, -7, 2.4))
        ]
    )
    return soften(
        union(
            head,
            mane,
            polygon([(-1, 5.6), (1.4, 6.4), (-2.6, 13)]),
            polygon([(1.4, 6), (3.8, 5.4), (3.8, 9.6)]),
        ),
        0.2,
        0.4,
    )


def unicorn_lines():
    return union(
        stroke(arc(1.1, 200, 340, 10) + (-1.4, 1.6), 0.7),
        move(circle(0.5), -6.2, -3.6),
        stroke([(-1.6, 8), (0.4, 8.6)], 0.5),
        stroke([(-1.8, 10), (-0.4, 10.4)], 0.5),
    )


def snail():
    shell = move(circle(6), 1, 0.8)
    foot = blob([(-10, -1), (-8.6, 1), (-6, -2.6), (0, -4.6), (9.6, -4.6, 1), (7, -6.4), (-8, -6.4)], 8)
    stalks = [stroke([(-8.6, 0), (x, 5)], 1) for x in (-9.8, -7)]
    return soften(union(shell, foot, *stalks, *[move(circle(0.9), x, 5) for x in (-9.8, -7)]), 0, 0.4)


def snail_lines():
    import numpy as np

    t = np.linspace(0.6, 4.5 * np.pi, 50)
    return stroke(np.column_stack([1 + 0.33 * t * np.cos(t), 0.8 + 0.33 * t * np.sin(t)]), 0.8)


def ghost():
    top = half([(0, 10), (4.8, 8.2), (7, 3), (7.2, -8.6, 1), (0, -8.6)], 10)
    return soften(diff(top, *[move(circle(1.5), x, -9) for x in (-4.8, 0, 4.8)]), 0.9, 0)


def ghost_lines():
    return union(_eyes(2.5, 3.6, 1.1), move(circle(1.1, squash=1.4), 0, 0.2))


def bat():
    wing = polygon(
        [(0, 3), (4, 3), (8.4, 7), (13, 3), (12.4, -2), (9.6, -0.4), (7.4, -3.4), (5, -1), (2.4, -4), (0, -5)]
    )
    ear = polygon([(0.5, 4), (2.4, 7.6), (2.8, 3)])
    return soften(union(both(wing), move(circle(2.9, squash=1.2), 0, 2), both(ear)), 0.3, 0.3)


def spider():
    legs = [
        stroke(curve(p), 1.1)
        for p in (
            [(1, 2), (5.6, 6), (7.4, 2.6)],
            [(1, 1), (6.8, 2.6), (9.4, -1.4)],
            [(1, 0), (6.8, -1.6), (8.6, -6)],
            [(1, -1), (4.6, -5), (5, -9.4)],
        )
    ]
    return union(
        move(circle(3.6, squash=1.15), 0, -2),
        move(circle(2.3), 0, 2.8),
        both([a for leg in legs for a in leg]),
    )
