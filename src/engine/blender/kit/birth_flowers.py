"""The birth flower of each month, as flat layers that cake.py stacks into bodies."""

import numpy as np

from .cake import dome
from .outline import blob, circle, curve, polygon, stroke, wave
from .work import diff, move, ring, spin, union


def petals(count, long, wide, start=0.0, tip=0.5):
    """Returns `count` petals around (0, 0). `tip`: where along its length a petal is widest, from 0 to 1."""
    petal = blob(
        [
            (0, 0),
            (wide / 2, long * tip),
            (wide * 0.22, long * 0.96),
            (0, long),
            (-wide * 0.22, long * 0.96),
            (-wide / 2, long * tip),
        ],
        6,
    )
    return union(*[spin(petal, start + 360 * i / count) for i in range(count)])


def bloom(month):
    """Returns the flat layers of a month's flower ('1' to '12'), about 20 mm wide. They belong to the bodies
    'Petals', 'Middle' and 'Leaves'."""
    P, M, L = 'Petals', 'Middle', 'Leaves'
    leaf = lambda *spins: union(*[spin(petals(1, 13.5, 6), a) for a in spins])
    disc = lambda r, z: (circle(r), z, z + 0.8, M, {'lift': dome(0.8)})
    flowers = {
        '1': [
            (leaf(150, 215), 0, 1.6, L),
            (wave(8.6, 13, 2.4), 0, 2, P),
            (spin(wave(6.2, 11, 2), 12), 2, 2.9, P),
            (wave(3.8, 8, 1.6), 2.9, 3.8, P),
            (ring(wave(6.2, 11, 2), 0.5), 2.8, 3, M),
        ],
        '2': [
            (leaf(120, 240), 0, 1.6, L),
            (
                union(
                    petals(1, 9, 8, 36),
                    petals(1, 9, 8, -36),
                    petals(1, 8, 7, 108),
                    petals(1, 8, 7, -108),
                    petals(1, 10, 10, 180),
                ),
                0,
                2.2,
                P,
                {'top': 0.6},
            ),
            (union(*[spin(stroke([(0, 1), (0, 5)], 0.7), a) for a in (150, 180, 210)]), 2.2, 2.8, M),
            disc(1.7, 2.2),
        ],
        '3': [
            (leaf(160, 205), 0, 1.6, L),
            (petals(6, 10, 6.6), 0, 2, P, {'top': 0.5}),
            (wave(4.6, 10, 1.2), 2, 4, M, {'top': 0.5}),
            (circle(2.6), 2.8, 9, None),
            (circle(1), 2.8, 3.8, M),
        ],
        '4': [
            (leaf(140, 220), 0, 1.6, L),
            (petals(13, 10, 3.4, 0, 0.7), 0, 2, P, {'top': 0.4}),
            disc(3.6, 2),
        ],
        '5': [
            (union(petals(1, 19, 8, 24), petals(1, 18, 8, -6)), 0, 1.6, L),
            (stroke(curve([(0, -2), (5, 8), (12, 10)]), 1.3), 1.6, 2.4, L),
            (
                union(
                    *[
                        move(union(circle(2.4), move(wave(2.2, 5, 0.9), 0, -1.6)), x, y)
                        for x, y in ((2.4, 1.6), (6.6, 4.6), (10.4, 6.2), (13.4, 6.4))
                    ]
                ),
                1.4,
                3.6,
                P,
                {'top': 0.8},
            ),
            (
                union(*[move(circle(0.6), x, y - 2.4) for x, y in ((2.4, 1.6), (6.6, 4.6), (10.4, 6.2))]),
                3.4,
                4.2,
                M,
            ),
        ],
        '6': [
            (leaf(100, 180, 260), 0, 1.6, L),
            (wave(8.8, 5, 2.2), 0, 2, P, {'top': 0.5}),
            (spin(wave(6.4, 5, 1.8), 36), 2, 3, P, {'top': 0.5}),
            (
                stroke([(0.42 * t * np.cos(t), 0.42 * t * np.sin(t)) for t in np.linspace(1, 11, 60)], 0.9),
                3,
                3.7,
                M,
            ),
        ],
        '7': [
            (circle(11), 0, 1.2, L),
            (polygon([(0, 0), (-5, -14), (5, -14)]), -1, 1.2, None),
            (petals(8, 10, 4.6), 1.2, 2.2, P, {'top': 0.4}),
            (petals(8, 7, 3.6, 22), 2.2, 3.2, P, {'top': 0.4}),
            disc(2, 3.2),
        ],
        '8': [
            (leaf(150, 210), 0, 1.6, L),
            (petals(4, 10.4, 12.5, 45, 0.66), 0, 1.8, P, {'top': 0.5}),
            (petals(4, 8, 9, 0, 0.66), 1.8, 2.8, P, {'top': 0.4}),
            disc(2.8, 2.8),
            (union(*[spin(move(circle(0.6), 0, 4), 36 * i) for i in range(10)]), 2.8, 3.4, M),
        ],
        '9': [
            (leaf(140, 220), 0, 1.6, L),
            (petals(18, 10, 2.4, 0, 0.6), 0, 1.8, P),
            (petals(14, 7.4, 2.2, 9, 0.6), 1.8, 2.6, P),
            disc(2.8, 2.6),
        ],
        '10': [
            (leaf(120, 240), 0, 1.6, L),
            (wave(9, 16, 1.6), 0, 1.8, P),
            (wave(7, 13, 1.5), 1.8, 2.6, M),
            (wave(5, 10, 1.4), 2.6, 3.4, P),
            (wave(2.8, 7, 1.2), 3.4, 4.2, M),
        ],
        '11': [
            (leaf(130, 230), 0, 1.6, L),
            (petals(16, 10, 3, 0, 0.8), 0, 1.8, P, {'top': 0.4}),
            (petals(14, 7.6, 2.8, 11, 0.8), 1.8, 2.7, P, {'top': 0.4}),
            (petals(10, 5, 2.6, 5, 0.8), 2.7, 3.6, P, {'top': 0.4}),
            disc(1.4, 3.6),
        ],
        '12': [
            (
                union(
                    *[
                        spin(
                            move(
                                diff(
                                    circle(10, squash=0.56),
                                    *[move(circle(2.2), x, s * 6) for x in (-6, -1.6, 3) for s in (-1, 1)],
                                ),
                                8,
                                0,
                            ),
                            a,
                        )
                        for a in (20, 160, 270)
                    ]
                ),
                0,
                2,
                L,
                {'top': 0.4},
            ),
            (union(*[spin(stroke([(1, 0), (15, 0)], 0.7), a) for a in (20, 160, 270)]), 1.4, 2.4, None),
            (union(*[spin(move(circle(2.3), 2.4), a) for a in (90, 210, 330)]), 1.4, 4, P, {'top': 1.2}),
            (union(*[spin(move(circle(0.5), 2.4), a) for a in (90, 210, 330)]), 3.8, 4.4, M),
        ],
    }
    return flowers[month]
