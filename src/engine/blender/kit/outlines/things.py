"""Everyday things, vehicles, clothes and tools."""

from ..outline import arc, blob, circle, curve, half, polygon, rect, stroke
from ..work import both, diff, move, soften, spin, union


def house():
    return soften(
        union(move(rect(13, 10), 0, -3), polygon([(-9, 1), (9, 1), (0, 9)]), move(rect(2.4, 5), 5, 5)),
        0.4,
        0.2,
    )


def house_lines():
    window = diff(rect(3, 3), rect(1.8, 1.8))
    return union(
        move(diff(rect(3.6, 6), rect(2.4, 4.8)), 0, -4.6), move(window, -4.2, -2.6), move(window, 4.2, -2.6)
    )


def car():
    body = blob(
        [
            (-11, -1.6),
            (-10, 1.2),
            (-5.6, 1.8),
            (-3, 5.2),
            (3.4, 5.4),
            (6.4, 1.8),
            (10.4, 0.8),
            (11, -3, 1),
            (-11, -3, 1),
        ],
        8,
    )
    return soften(union(body, move(circle(2.5), -6, -3.4), move(circle(2.5), 6, -3.4)), 0.3, 0.2)


def car_lines():
    wheel = diff(circle(1.5), circle(0.8))
    return union(
        move(wheel, -6, -3.4),
        move(wheel, 6, -3.4),
        soften(polygon([(-3.6, 1.8), (-2, 4), (-0.2, 4), (-0.2, 1.8)]), 0.2, 0),
        soften(polygon([(0.9, 1.8), (0.9, 4), (3, 4), (4.6, 1.8)]), 0.2, 0),
    )


def rocket():
    body = half([(0, 12, 1), (3.4, 7), (3.8, 0), (2.6, -6, 1), (0, -6)], 10)
    fin = polygon([(2.8, 0), (7, -5), (6.6, -8.4), (2.4, -5)])
    return soften(union(body, both(fin), half([(0, -5), (1.8, -6), (0, -10.4, 1)], 8)), 0.3, 0.3)


def rocket_lines():
    return union(move(diff(circle(1.9), circle(1.2)), 0, 4), stroke([(-2.4, -4.2), (2.4, -4.2)], 0.7))


def coffee_cup():
    cup = soften(polygon([(-6, 4), (5, 4), (4, -6), (-5, -6)]), 1.2, 0)
    return soften(union(cup, diff(move(circle(3.6), 5.6, 0), move(circle(1.9), 5.6, 0))), 0, 0.3)


def coffee_cup_lines():
    return union(
        *[stroke(curve([(x, -3), (x + 0.8, -1.4), (x - 0.6, 0.2), (x, 1.8)]), 0.7) for x in (-2.6, -0.4, 1.8)]
    )


def cupcake():
    base = soften(polygon([(-5.4, -1), (5.4, -1), (3.8, -9), (-3.8, -9)]), 0.5, 0)
    cream = union(*[move(circle(r, squash=0.62), 0, y) for r, y in ((6.6, 0.6), (5, 3.6), (3.2, 6.2))])
    return soften(union(base, cream, move(circle(1.6), 0, 9)), 0, 0.4)


def cupcake_lines():
    return union(*[stroke([(x * 1.15, -2.6), (x, -7.8)], 0.6) for x in (-2.6, 0, 2.6)])


def gingerbread():
    arms = stroke([(-7, 2), (7, 2)], 3.9)
    legs = [stroke([(0, -1), (x, -8)], 4.2) for x in (-3.4, 3.4)]
    return soften(union(move(circle(4.1), 0, 7), arms, *legs, stroke([(0, 3), (0, -2)], 6)), 0, 0.9)


def gingerbread_lines():
    return union(
        *[move(circle(0.7), *p) for p in ((-1.5, 7.8), (1.5, 7.8), (0, 2), (0, -0.6))],
        stroke(arc(2, 210, 330, 12) + (0, 7), 0.6),
    )


def snowman():
    hat = union(move(rect(5, 4, 0.4), 0, 11.4), move(rect(8, 1.4, 0.5), 0, 9.4))
    return soften(
        union(move(circle(5), 0, -4.4), move(circle(3.7), 0, 2), move(circle(2.9), 0, 7), hat), 0, 0.5
    )


def snowman_lines():
    return union(
        *[move(circle(0.6), *p) for p in ((-1, 7.6), (1, 7.6), (0, 2.4), (0, 0.4), (0, -3.4))],
        polygon([(0, 7), (0, 6), (2.2, 6.3)]),
        stroke(curve([(-2.8, 4.6), (0, 4), (2.8, 4.6)]), 0.8),
    )


def christmas_bauble():
    return union(
        move(circle(7.6), 0, -1.6),
        move(rect(3.6, 2.2, 0.4), 0, 6.6),
        diff(move(circle(1.5), 0, 8.6), move(circle(0.8), 0, 8.6)),
    )


def stocking():
    return soften(
        union(
            rect(7, 3, 0.6)[0] + (0, 8.4),
            polygon([(-3, 8), (3, 8), (3, -1), (8, -3.6), (8, -8), (-1, -8), (-3, -5)]),
        ),
        1,
        0.6,
    )


def bell():
    return soften(
        union(
            half([(0, 9), (3, 7.4), (4.4, 0), (7, -5.4, 1), (0, -5.4)], 10),
            move(circle(1.9), 0, -6),
            move(circle(1.2), 0, 9.4),
        ),
        0.3,
        0.2,
    )


def onesie():
    half_ = [(1.8, 8), (4.6, 8.4), (9.6, 4), (7, 0.8), (4.8, 2.6), (4.8, -3), (5, -6), (2, -8.6), (0, -8.6)]
    neck = move(circle(2.4), 0, 9)
    return soften(diff(polygon(half_ + [(-x, y) for x, y in reversed(half_[:-1])]), neck), 0.5, 0.4)


def baby_bottle():
    return soften(
        union(
            move(rect(8, 13, 2), 0, -3.4),
            move(rect(9, 2.2, 0.6), 0, 4.4),
            half([(0, 10), (1.4, 8.6), (1.6, 7), (3.4, 5), (0, 5)], 8),
        ),
        0,
        0.2,
    )


def baby_bottle_lines():
    return union(*[stroke([(1, y), (3, y)], 0.6) for y in (1, -1.6, -4.2, -6.8)])


def grad_cap():
    board = polygon([(0, 7), (12, 2), (0, -3), (-12, 2)])
    return soften(
        union(
            board,
            soften(polygon([(-6, 0), (6, 0), (5.4, -5), (0, -6.6), (-5.4, -5)]), 0.6, 0),
            stroke([(10.4, 2), (10.4, -5)], 1),
            move(circle(1.2, squash=1.7), 10.4, -6),
        ),
        0.2,
        0.2,
    )


def wedding_ring():
    return union(
        diff(move(circle(6.4), 0, -3), move(circle(4.8), 0, -3)),
        soften(polygon([(-2.4, 7.6), (2.4, 7.6), (4.2, 5.4), (0, 1.6), (-4.2, 5.4)]), 0.2, 0),
    )


def champagne():
    return soften(
        union(
            half([(0, 10), (2.8, 10, 1), (2.6, 4), (0, 0)], 10),
            stroke([(0, 1), (0, -8)], 1.1),
            move(rect(6.4, 1.3, 0.6), 0, -8.6),
        ),
        0.1,
        0.4,
    )


def wine_glass():
    return soften(
        union(
            half([(0, 9.4), (3.4, 9.4, 1), (4.8, 4), (0, -0.4)], 10),
            stroke([(0, 0), (0, -8)], 1.2),
            move(rect(7, 1.4, 0.6), 0, -8.6),
        ),
        0.1,
        0.5,
    )


def camera():
    return soften(union(rect(18, 12, 2), move(rect(7, 4, 1), 0, 6.4)), 0, 0.3)


def camera_lines():
    return union(diff(circle(4.2), circle(3.4)), circle(1.6), move(circle(0.7), 6.6, 3.8))


def game_controller():
    return half([(0, 4.4), (5, 5.4), (9.4, 3.4), (11.4, -4.4), (9, -6.6), (5, -2.4), (0, -2)], 10)


def game_controller_lines():
    return union(
        *[move(circle(0.8), 5.8 + x, 1.6 + y) for x, y in ((1.5, 0), (-1.5, 0), (0, 1.5), (0, -1.5))],
        move(union(rect(3.8, 1.2), rect(1.2, 3.8)), -5.8, 1.6),
    )


def guitar():
    body = half([(0, 0.6), (2.6, 0), (3.4, -2), (2.9, -3.8), (4.6, -6.6), (3.4, -10), (0, -10.8)], 10)
    return soften(union(body, stroke([(0, 0), (0, 10)], 1.6), move(rect(2.8, 3.4, 0.5), 0, 11.6)), 0.1, 0.2)


def guitar_lines():
    return union(
        diff(move(circle(1.6), 0, -3.6), move(circle(1), 0, -3.6)), stroke([(-1.8, -8), (1.8, -8)], 0.8)
    )


def sword():
    return union(
        polygon([(-1.1, -3), (1.1, -3), (1.1, 9), (0, 12), (-1.1, 9)]),
        stroke([(-3.6, -3.6), (3.6, -3.6)], 1.7),
        stroke([(0, -3), (0, -8)], 1.5),
        move(circle(1.3), 0, -8.8),
    )


def skull():
    head = half([(0, 9), (5.4, 7.2), (7, 1.6), (4.6, -2.6), (3.8, -3.2), (3.6, -7.4, 1), (0, -7.6)], 10)
    return soften(head, 0.4, 0.3)


def skull_lines():
    return union(
        both(move(circle(1.9, squash=1.1), 3, 1.2)),
        soften(polygon([(-0.9, -2.6), (0.9, -2.6), (0, -0.8)]), 0.2, 0),
        *[stroke([(x, -4.8), (x, -6.8)], 0.55) for x in (-1.6, 0, 1.6)],
    )


def witch_hat():
    return soften(
        union(
            polygon([(-5, -4), (5, -4), (2, 4), (4.4, 9), (-1.4, 5.6)]),
            circle(10, squash=0.22)[0] + (0, -4.6),
        ),
        0.3,
        0.6,
    )


def witch_hat_lines():
    return stroke(curve([(-3.9, -1.4), (0, -2.2), (3.5, -1.2)]), 1.3)


def tractor():
    body = union(
        move(rect(10, 4.6, 0.8), 3, 0.6),
        move(rect(6.4, 1.2, 0.4), -3.4, 8),
        stroke([(-6, 0), (-5.6, 8)], 1),
        stroke([(-0.8, 2), (-1.2, 8)], 1),
        stroke([(5.4, 2), (5.4, 6)], 1.2),
    )
    return soften(
        union(body, move(rect(5, 4), -3.4, 0), move(circle(4.8), -4.4, -3), move(circle(2.9), 6, -4.9)),
        0.1,
        0.2,
    )


def tractor_lines():
    return union(
        move(diff(circle(2.8), circle(2.1)), -4.4, -3), move(diff(circle(1.5), circle(0.8)), 6, -4.9)
    )


def hot_air_balloon():
    top = half([(0, 11), (5.6, 8.6), (7.4, 3.6), (4.4, -2), (1.9, -5), (0, -5)], 10)
    ropes = [stroke([(x * 1.1, -4.6), (x, -8)], 0.8) for x in (-1.5, 1.5)]
    return union(top, *ropes, move(rect(4.4, 3.2, 0.7), 0, -9.2))


def hot_air_balloon_lines():
    return both(union(stroke(curve([(1.4, 9.8), (3.2, 3.6), (0.9, -4)]), 0.6)))


def umbrella():
    top = diff(
        half([(0, 8), (7, 5), (10, -1, 1), (0, -1)], 10),
        *[move(circle(2.1, squash=0.6), x, -1.2) for x in (-6.6, -2.2, 2.2, 6.6)],
    )
    return union(
        top,
        stroke([*[(0, 7), (0, -7)], *(arc(1.8, 180, 350, 12) + (1.8, -7))], 1.1),
        stroke([(0, 7), (0, 9.6)], 0.9),
    )


def flag_pennant():
    return soften(polygon([(-10, 5), (10, 0), (-10, -5)]), 0.6, 0)


def tag():
    return diff(
        soften(polygon([(-10, -5), (6, -5), (10.5, -1.6), (10.5, 1.6), (6, 5), (-10, 5)]), 0.9, 0.5),
        move(circle(1.4), 7.4, 0),
    )


def ticket():
    return diff(rect(20, 10, 0.8), *[move(circle(1.9), x, 0) for x in (-10, 10)])


def scissors():
    blade = spin(polygon([(-0.9, -1), (0.9, -1), (1, 8), (-0.8, 10)]), 14)
    handle = lambda s: move(diff(circle(2.7, squash=1.3), circle(1.5, squash=1.4)), s * 2.9, -6)
    return union(
        both(blade),
        handle(1),
        handle(-1),
        stroke([(-2, -3.4), (0.6, 0)], 1.6),
        stroke([(2, -3.4), (-0.6, 0)], 1.6),
    )


def dice():
    return rect(16, 16, 3)


def dice_lines():
    return union(
        *[move(circle(1.5), x, y) for x, y in ((-4.4, -4.4), (4.4, 4.4), (0, 0), (-4.4, 4.4), (4.4, -4.4))]
    )
