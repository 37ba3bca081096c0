"""The brightest stars at their real positions: right ascension in hours, declination in degrees. After the
stars of a constellation come the lines that connect them, in the format that `pairs` reads.

points, lines = constellation('leo', 30)
points, lines = sky(6, 21, 22, 45, 60)     # above a place on 45 degrees north, June 21, 10 p.m.
"""

import numpy as np

STARS = {
    'aries': ([(2.83, 27.3), (2.12, 23.5), (1.91, 20.8), (1.89, 19.3)], '0123'),
    'taurus': (
        [(5.44, 28.6), (4.48, 19.2), (4.38, 17.5), (4.33, 15.6), (4.6, 16.5), (5.63, 21.1), (4.01, 12.5)],
        '012345 36',
    ),
    'gemini': (
        [
            (7.58, 31.9),
            (7.19, 30.2),
            (6.73, 25.1),
            (6.38, 22.5),
            (7.76, 28),
            (7.34, 22),
            (7.07, 20.6),
            (6.63, 16.4),
        ],
        '0123 4567 04',
    ),
    'cancer': ([(8.78, 28.8), (8.72, 21.5), (8.75, 18.2), (8.97, 11.9), (8.28, 9.2)], '0123 24'),
    'leo': (
        [
            (9.76, 23.8),
            (9.88, 26),
            (10.28, 23.4),
            (10.33, 19.8),
            (10.12, 16.8),
            (10.14, 12),
            (11.24, 15.4),
            (11.82, 14.6),
            (11.24, 20.5),
        ],
        '0123456783 68',
    ),
    'virgo': (
        [
            (11.85, 1.8),
            (12.33, -0.7),
            (12.69, -1.5),
            (13.17, -5.5),
            (13.42, -11.2),
            (12.93, 3.4),
            (13.04, 11),
            (13.58, -0.6),
            (14.03, 1.5),
            (14.77, 1.9),
        ],
        '01234 256 5789',
    ),
    'libra': ([(15.07, -25.3), (14.85, -16), (15.28, -9.4), (15.59, -14.8), (15.62, -28.1)], '01234 13'),
    'scorpius': (
        [
            (16.09, -19.8),
            (16, -22.6),
            (15.98, -26.1),
            (16.49, -26.4),
            (16.6, -28.2),
            (16.84, -34.3),
            (16.86, -38),
            (16.9, -42.4),
            (17.2, -43.2),
            (17.62, -43),
            (17.79, -40.1),
            (17.56, -37.1),
        ],
        '01345678 89ab 12',
    ),
    'sagittarius': (
        [
            (18.1, -30.4),
            (18.35, -29.8),
            (18.4, -34.4),
            (19.04, -29.9),
            (19.12, -27.7),
            (18.92, -26.3),
            (18.76, -27),
            (18.47, -25.4),
        ],
        '0123456710 63 61 02',
    ),
    'capricornus': (
        [
            (20.3, -12.5),
            (20.35, -14.8),
            (20.77, -25.3),
            (20.86, -26.9),
            (21.44, -22.4),
            (21.78, -16.1),
            (21.37, -16.8),
            (21.1, -17.2),
        ],
        '012345671',
    ),
    'aquarius': (
        [
            (20.79, -9.5),
            (21.53, -5.6),
            (22.1, -0.3),
            (22.36, -1.4),
            (22.59, -0.1),
            (22.88, -7.6),
            (22.91, -15.8),
            (22.28, -7.8),
        ],
        '0123456 27',
    ),
    'pisces': (
        [
            (1.32, 27.3),
            (1.53, 15.4),
            (1.76, 9.2),
            (2.03, 2.8),
            (1.05, 7.9),
            (0.81, 7.6),
            (23.99, 6.9),
            (23.67, 5.6),
            (23.29, 3.3),
            (23.7, 1.8),
        ],
        '01234567897',
    ),
    'big_dipper': (
        [(11.06, 61.8), (11.03, 56.4), (11.9, 53.7), (12.26, 57), (12.9, 56), (13.4, 54.9), (13.79, 49.3)],
        '0123456 03',
    ),
    'little_dipper': (
        [(2.53, 89.3), (17.5, 86.6), (16.77, 82), (15.73, 77.8), (14.85, 74.2), (15.35, 71.8), (16.29, 75.8)],
        '01234563',
    ),
    'cassiopeia': ([(0.15, 59.2), (0.68, 56.5), (0.95, 60.7), (1.43, 60.2), (1.9, 63.7)], '01234'),
    'orion': (
        [(5.92, 7.4), (5.42, 6.4), (5.53, -0.3), (5.6, -1.2), (5.68, -1.9), (5.8, -9.7), (5.24, -8.2)],
        '0123456 04 62 50',
    ),
    'cygnus': ([(20.69, 45.3), (20.37, 40.3), (19.51, 28), (20.77, 34), (19.75, 45.1)], '012 314'),
    'lyra': ([(18.62, 38.8), (18.75, 37.6), (18.83, 33.4), (18.98, 32.7), (18.9, 36.9)], '012341'),
    'aquila': (
        [(19.77, 10.6), (19.85, 8.9), (19.92, 6.4), (20.19, -0.8), (19.42, 3.1), (19.09, 13.9)],
        '0123 451',
    ),
    'pegasus': ([(23.08, 15.2), (23.06, 28.1), (0.14, 29.1), (0.22, 15.2), (21.74, 9.9)], '01230 04'),
    'bootes': (
        [(14.26, 19.2), (14.75, 27.1), (15.26, 33.3), (15.03, 40.4), (14.53, 38.3), (13.91, 18.4)],
        '012340 05',
    ),
    'perseus': ([(3.08, 53.5), (3.41, 49.9), (3.14, 41), (3.71, 47.8), (3.96, 40), (3.9, 31.9)], '01345 12'),
    'auriga': ([(5.28, 46), (5.99, 45), (6, 37.2), (5.44, 28.6), (4.95, 33.2)], '012340'),
    'big_dog': ([(6.38, -18), (6.75, -16.7), (7.14, -26.4), (6.98, -29), (7.4, -29.3)], '0123 24'),
    'southern_cross': ([(12.44, -63.1), (12.52, -57.1), (12.8, -59.7), (12.25, -58.8)], '01 23'),
    'centaur': ([(14.66, -60.8), (14.06, -60.4), (13.66, -53.5), (12.69, -49)], '0123'),
}
BRIGHT = {
    'taurus': 4,
    'gemini': 4,
    'leo': 5,
    'virgo': 4,
    'scorpius': 3,
    'orion': 6,
    'cygnus': 0,
    'lyra': 0,
    'aquila': 1,
    'bootes': 0,
    'auriga': 0,
    'big_dog': 1,
}
"""Index of the star in each constellation that is much brighter than the others"""


def pairs(way):
    """Returns the two ends of every line. For example, '012 35' is 0-1, 1-2, 3-5."""
    return [(int(a, 16), int(b, 16)) for run in way.split() for a, b in zip(run, run[1:])]


def constellation(name, wide, high=None):
    """Returns the stars of a constellation, scaled to fit around (0, 0), and the pairs of stars that a line
    connects."""
    stars, way = STARS[name]
    h, d = np.array(stars, float).T
    h = np.where(h - h[0] > 12, h - 24, np.where(h - h[0] < -12, h + 24, h))
    # On a sky map, east is on the left, because it is seen from below.
    p = np.column_stack([-(h - h.mean()) * 15 * np.cos(np.radians(d.mean())), d])
    low, top = p.min(0), p.max(0)
    f = min(wide / max(top[0] - low[0], 1), (high or wide) / max(top[1] - low[1], 1))
    return (p - (low + top) / 2) * f, pairs(way)


def sky(month, day, hour, north, radius):
    """Returns the visible stars as (x, y, whether it is a bright one), and the lines between them as pairs of
    points."""
    of_year = (month - 1) * 30.44 + day
    turn = (of_year - 80) * 24 / 365.25 + hour - 12
    lat = np.radians(north)
    dots, lines = [], []
    for name, (stars, way) in STARS.items():
        h, d = np.array(stars, float).T
        a, d = np.radians((turn - h) * 15), np.radians(d)
        up = np.sin(lat) * np.sin(d) + np.cos(lat) * np.cos(d) * np.cos(a)
        east = -np.cos(d) * np.sin(a)
        top = np.cos(lat) * np.sin(d) - np.sin(lat) * np.cos(d) * np.cos(a)
        p = radius * np.column_stack([-east, top]) / (1 + np.maximum(up, -0.9))[:, None]
        seen = up > 0.05
        dots += [(*q, i == BRIGHT.get(name)) for i, q in enumerate(p) if seen[i]]
        lines += [(p[i], p[j]) for i, j in pairs(way) if seen[i] and seen[j]]
    return dots, lines
