"""Celebrations, seasons and professions, mostly for cookie cutters, signs and tags."""

from ..outline import arc, blob, circle, curve, half, ngon, polygon, rect, star, stroke
from ..work import both, diff, fit, move, offset, soften, spin, union
from .signs import heart as _heart


def shamrock():
    leaf = move(fit(_heart(), 17), 0, 9.4)
    return union(
        leaf,
        spin(leaf, 112),
        spin(leaf, -112),
        stroke(curve([(0, 1), (1, -9), (5, -17)]), [2.4, 3.4]),
        circle(3),
    )


def shamrock_lines():
    vein = stroke([(0, 4), (0, 11)], 1.1)
    return union(vein, spin(vein, 112), spin(vein, -112))


def top_hat():
    return soften(
        union(polygon([(-11, -8), (11, -8), (9.4, 15), (-9.4, 15)]), move(rect(36, 5, 2.4), 0, -9)), 1, 1.4
    )


def top_hat_lines():
    buckle = diff(rect(8, 7, 1), rect(5, 4, 0.6))
    return move(union(both(move(rect(6, 1.2), 7, 2.4)), both(move(rect(6, 1.2), 7, -2.4)), buckle), 0, -1.6)


def pot_of_gold():
    coins = union(*[move(circle(4), x, y) for x, y in ((-8, 10), (0, 12), (8, 10), (-4, 14), (4, 14))])
    pot = half([(0, 9), (13, 9, 1), (13, 6, 1), (11, 5), (15, -3), (10, -12), (0, -14)])
    return union(coins, pot, both(move(circle(2.6), 7, -13)))


def pot_of_gold_lines():
    # Draw from back to front, so that each coin covers a part of those behind it.
    heap = []
    for x, y in ((-4.4, 13.4), (4.4, 13.4), (-8.8, 10.6), (8.8, 10.6), (0, 11)):
        heap = union(diff(heap, move(circle(3.9), x, y)), move(diff(circle(3.3), circle(2.4)), x, y))
    pot = union(rect(60, 2.6), move(rect(60, 30), 0, -15))
    leaf = move(fit(_heart(), 4.6), 0, 2.5)
    clover = union(leaf, spin(leaf, 112), spin(leaf, -112), stroke(curve([(0, 0), (0.6, -3), (2, -5)]), 1))
    return union(diff(heap, move(pot, 0, 8.4)), move(rect(25, 1.1), 0, 6.6), move(clover, 0, -3.6))


def carrot():
    leaves = union(*[spin(stroke([(0, 0), (0, 13)], [3, 5.4, 3]), a, (0, 0)) for a in (-32, 0, 32)])
    return union(half([(0, 7), (6.6, 5), (6, -4), (2, -17), (0, -20)]), move(leaves, 0, 6))


def carrot_lines():
    return union(
        stroke([(-5, 0), (0, 0.6)], 1.1),
        stroke([(5, -5), (0.4, -4.4)], 1.1),
        stroke([(-3.4, -10), (0, -9.6)], 1.1),
    )


def chick():
    body = union(
        move(circle(9), 0, 8),
        move(circle(12, squash=0.9), 0, -5),
        both(move(spin(circle(5, squash=0.55), 35), 12, -3)),
    )
    feet = both(move(circle(3, squash=0.6), 4.6, -16))
    return union(soften(body, 0, 2), feet, move(circle(1.8), 0, 17), move(circle(1.5), -2.6, 16))


def chick_lines():
    return union(
        both(move(circle(1.1), 3.4, 9)),
        polygon([(-1.8, 6.6), (1.8, 6.6), (0, 4)]),
        stroke(arc(7, 215, 325), 1),
    )


def pencil():
    return spin(soften(polygon([(-4.6, -20), (4.6, -20), (4.6, 13), (0, 23), (-4.6, 13)]), 1), -32)


def pencil_lines():
    return spin(
        union(move(rect(9.2, 1.1), 0, -14), move(rect(9.2, 1.1), 0, 12.6), move(rect(1, 25), 0, -0.6)), -32
    )


def book():
    return soften(both(blob([(0, 9, 1), (9, 13), (19, 11, 1), (19, -10, 1), (9, -8), (0, -12, 1)])), 0.8, 0)


def book_lines():
    return union(
        rect(1.1, 18),
        both([a for y in (6, 2, -2) for a in stroke(curve([(3.4, y - 1), (9, y + 1), (16, y)]), 1.1)]),
    )


def diploma():
    roll = spin(soften(union(rect(34, 11), both(move(rect(3, 13), 17, 0))), 1), 18)
    return union(
        roll,
        move(circle(5.6), 0, 0),
        polygon([(-1, 0), (-7, -14), (-3, -12), (0, -15), (3, -2)]),
        polygon([(1, 0), (7, -14), (3, -12), (0, -15), (-3, -2)]),
    )


def diploma_lines():
    return union(diff(circle(4.6), circle(3.4)), star(5, 2.6, 1.2))


def pram():
    hood = diff(circle(16), move(rect(40, 20), 0, -10), move(rect(20, 20), 10, 10))
    basket = diff(circle(16), move(rect(40, 20), 0, 10))
    handle = stroke(curve([(13, -2), (19, 5), (23, 5)]), 2.8)
    return union(hood, basket, handle, both(move(circle(5), 9, -17)), both(stroke([(6, -10), (9, -17)], 3)))


def pram_lines():
    return union(
        both(move(circle(2), 9, -17)),
        move(rect(30, 1.1), 0, 0),
        stroke([(0, 0), (-10, 10)], 1),
        stroke([(0, 0), (-4, 14)], 1),
        stroke([(0, 0), (-14, 4)], 1),
    )


def rattle():
    return spin(
        union(move(circle(9), 0, 11), rect(4.4, 20), move(diff(circle(5.4), circle(2.4)), 0, -13)), -30
    )


def rattle_lines():
    return spin(
        move(union(rect(17, 1.2), move(circle(1.3), 0, 4), both(move(circle(1.3), 4, -3.6))), 0, 11), -30
    )


def dress():
    return half(
        [
            (0, 12),
            (3, 13),
            (5.4, 20, 1),
            (7.4, 20, 1),
            (7, 11),
            (4.6, 4),
            (9, -6),
            (17, -20, 1),
            (8, -22),
            (0, -21),
        ]
    )


def dress_lines():
    return union(
        move(rect(10, 1.3), 0, 4),
        both(stroke(curve([(2, 0), (4, -8), (7, -18)]), 1)),
        stroke([(0, -4), (0, -18)], 1),
    )


def tier_cake():
    tiers = [move(rect(w, 9, 1), 0, y) for w, y in ((34, -12), (25, -3.6), (16, 4.8))]
    return union(*tiers, move(fit(_heart(), 9), 0, 13))


def tier_cake_lines():
    waves = [
        stroke(curve([(x, y + (1.2 if i % 2 else -1.2)) for i, x in enumerate(range(-w, w + 1, 4))]), 1.1)
        for w, y in ((12, -12), (8, -3.6), (4, 4.8))
    ]
    return union(*waves)


def lips():
    return soften(both(blob([(0, 5, 1), (5, 9), (12, 4), (20, 0, 1), (11, -8), (0, -10)])), 0.3, 0)


def lips_lines():
    return both(stroke(curve([(0, -0.6), (5, 0.8), (11, -0.6), (15, 0)]), [1.6, 1]))


def envelope():
    return rect(36, 25, 2)


def envelope_lines():
    return union(both(stroke([(16.4, 10), (0, -1)], 1.2)), move(fit(_heart(), 8), 0, -2))


def nurse_cap():
    return half([(0, 12), (9, 11), (17, 7, 1), (13, -9, 1), (7, -11), (0, -11.6)])


def nurse_cap_lines():
    band = stroke(curve([(-14.2, -3), (-7, -5), (0, -5.6), (7, -5), (14.2, -3)]), 1.2)
    return union(band, move(union(rect(8, 2.6), rect(2.6, 8)), 0, 3.4))


def stethoscope():
    """A heart, with the stethoscope drawn on it. The thin tubes alone would make no cookie."""
    return fit(_heart(), 36)


def stethoscope_lines():
    ears = stroke(curve([(-7, 9), (-7.4, 3), (0, -2.6), (7.4, 3), (7, 9)], 12), 1.5)
    tail = stroke(curve([(0, -2.6), (-0.6, -8), (3, -10.4), (6, -7), (7.4, -4.4)], 12), 1.5)
    return union(ears, tail, both(move(circle(1.5), 6.6, 9.6)), move(diff(circle(3), circle(1.5)), 8.6, -2.6))


def bandage():
    return spin(rect(38, 14, 7), 35)


def bandage_lines():
    pad = diff(rect(13, 11, 1.5), rect(10.8, 8.8, 1))
    return spin(union(pad, *[move(circle(0.8), x, y) for x in (-2.4, 2.4) for y in (-2, 2)]), 35)


def firework():
    rays = [
        spin(move(union(rect(2.6, 10, 1.2), move(circle(2), 0, 6)), 0, 12 + 3 * (i % 2)), 36 * i)
        for i in range(10)
    ]
    return fit(union(*rays, star(10, 13, 8)), 40)


def popsicle():
    return union(move(rect(17, 26, 8), 0, 5), move(rect(17, 12, 2), 0, -4), move(rect(5, 14, 2.4), 0, -15))


def popsicle_lines():
    return union(move(rect(17, 1.2), 0, 1), move(rect(17, 1.2), 0, 8), move(star(5, 3, 1.4), 0, 12.6))


def gift():
    bow = both(move(spin(diff(circle(6, squash=0.6), circle(3, squash=0.45)), 25), 5, 14.4))
    return union(move(rect(28, 20, 1), 0, -7), move(rect(32, 7, 1), 0, 6), bow, move(circle(3), 0, 12))


def gift_lines():
    return union(both(move(rect(1.1, 27), 2.4, -3.6)), both(move(rect(12, 1.1), 9, 2.6)))


def mitten():
    return union(
        blob([(-8, -12, 1), (8, -12, 1), (9, 4), (5, 14), (-4, 14), (-9, 4)]),
        stroke([(7, -6), (14, 3)], [7, 7]),
        move(rect(19, 6, 2), 0, -14),
    )


def mitten_lines():
    return union(*[move(rect(1.1, 4), x, -14) for x in (-6, -2, 2, 6)], move(star(6, 4.4, 1.7), -0.6, 3))


def coffin():
    return polygon([(-6, 20), (6, 20), (11, 10), (6, -20), (-6, -20), (-11, 10)])


def tombstone():
    return union(move(rect(24, 22), 0, -7), move(circle(12), 0, 4), move(rect(32, 5, 1.6), 0, -18))


def cauldron():
    pot = half([(0, 8), (15, 8, 1), (15, 4, 1), (12.4, 3), (17, -6), (11, -16), (0, -18)])
    feet = both(polygon([(7, -14), (13, -11), (11, -21)]))
    return union(
        pot,
        feet,
        move(circle(4), -6, 10),
        move(circle(5), 2, 11),
        move(circle(3), 9, 10),
        move(circle(2), 5, 19),
    )


def potion():
    flask = half([(0, 20), (4, 20, 1), (4, 17, 1), (3, 16), (3, 6), (13, -4), (11, -15), (0, -18)])
    return flask


def potion_lines():
    return union(
        move(rect(6, 1.1), 0, 14),
        stroke(curve([(-10, -4), (-4, -2), (3, -5), (10, -3.4)]), 1.2),
        move(circle(1.6), -3, -10),
        move(circle(1.1), 3.4, -9),
    )


def raven():
    return blob(
        [
            (-21, 9, 1),
            (-14, 14),
            (-7, 13),
            (-2, 7),
            (8, 2),
            (24, -12, 1),
            (14, -9),
            (6, -9),
            (-3, -10),
            (-10, -4),
            (-13, 5),
        ]
    )


def reindeer():
    head = half([(0, 6), (6, 5), (7, -4), (5, -14), (0, -17)])
    ear = both(move(spin(circle(5.4, squash=0.5), 12), 10, 2.6))
    antler = both(
        union(
            stroke(curve([(3, 5), (6, 12), (13, 20)]), 2.6),
            stroke([(7, 13), (4, 19)], 2.4),
            stroke([(9.6, 16), (15, 14)], 2.4),
        )
    )
    return union(head, ear, antler)


def reindeer_lines():
    return union(both(move(circle(1.2), 3.2, -2)), move(circle(2.7, squash=0.8), 0, -11))


def church():
    nave = polygon([(-4, -16), (18, -16), (18, -2), (14, 6), (-4, 6)])
    tower = polygon([(-14, -16), (-3, -16), (-3, 9), (-8.5, 22), (-14, 9)])
    return union(nave, tower, move(union(rect(1.8, 8), move(rect(5, 1.8), 0, 1)), -8.5, 24))


def shooting_star():
    return union(
        move(star(5, 9, 4.4), 10, 8),
        *[
            stroke([(6 + a, 3 + b), (-18 + a * 2, -12 + b * 2)], [4, 1.4])
            for a, b in ((-3, 3), (0, 0), (4, -3))
        ],
    )


def angel():
    skirt = half([(0, 4), (5, 3), (12, -18, 1), (0, -20)])
    wing = both(blob([(2, 1, 1), (12, 10), (18, 5), (14, -5), (4, -5, 1)]))
    return union(
        skirt,
        wing,
        move(circle(5.6), 0, 8),
        move(diff(circle(5, squash=0.4), circle(3.2, squash=0.25)), 0, 15),
    )


def hexagon():
    return ngon(6, 20)


def cross():
    return offset(union(rect(6, 34), move(rect(22, 6), 0, 5)), 1)
