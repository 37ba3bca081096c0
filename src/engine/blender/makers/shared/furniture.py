"""Furniture made of rounded boxes, in mm. It stands around x = 0, with its back at y = 0 against the wall and
its front towards -y.

A box is (x, y, z, width, depth, height, corner radius, role). x and y are its center, and z is its lower end.
With the radius ROUND, it is an ellipsoid. The role decides its color, see `TINTS`; the plan may choose the
color of 'main'.
"""

import numpy as np
from kit.body import joined
from kit.cake import cake
from kit.outline import rect
from kit.solid import ball
from kit.work import move

ROUND = -1
TINTS = {
    'main': '#e8e4dc',
    'wood': '#b48a64',
    'dark': '#3a3d40',
    'white': '#f7f6f2',
    'metal': '#b9bdc2',
    'counter': '#ece9e2',
    'glass': '#eef6f7',
    'green': '#5b8a4f',
    'pot': '#c2683e',
    'linen': '#f4f1ea',
    'screen': '#16181d',
    'handle': '#8b9096',
    'art': '#c99a2e',
    'water': '#dfeef2',
    'mirror': '#dfe6ea',
}
NAMES = {
    'main': 'Fronts',
    'wood': 'Wood',
    'dark': 'Dark parts',
    'white': 'Ceramics',
    'metal': 'Metal',
    'counter': 'Countertop',
    'glass': 'Glass',
    'green': 'Plants',
    'pot': 'Plant pots',
    'linen': 'Fabric',
    'screen': 'Screens',
    'handle': 'Handles',
    'art': 'Accents',
    'water': 'Water',
    'mirror': 'Mirror',
}
SIZES = {
    # usual width and depth
    'base_cabinets': (1800, 600),
    'wall_cabinets': (1800, 350),
    'tall_cabinet': (600, 600),
    'island': (1800, 900),
    'sink': (600, 600),
    'range': (760, 640),
    'cooktop': (600, 600),
    'fridge': (900, 700),
    'dishwasher': (600, 600),
    'hood': (760, 450),
    'backsplash': (1800, 12),
    'vanity': (1000, 500),
    'mirror': (800, 30),
    'toilet': (380, 680),
    'bathtub': (1700, 750),
    'shower': (900, 900),
    'bed': (1600, 2080),
    'nightstand': (450, 400),
    'wardrobe': (1600, 600),
    'dresser': (1200, 480),
    'sofa': (2100, 900),
    'armchair': (800, 820),
    'coffee_table': (1100, 600),
    'dining_table': (1700, 900),
    'desk': (1400, 700),
    'tv': (1200, 60),
    'tv_console': (1700, 420),
    'shelves': (900, 320),
    'plant': (420, 420),
    'rug': (2300, 1600),
    'curtains': (1600, 120),
    'wall_art': (800, 30),
    'pendant_lights': (900, 260),
    'floor_lamp': (360, 360),
}


def rows(kind, w, d, style='slab', count=0):
    """Returns the boxes of one piece of furniture."""
    return MAKERS[kind](w, d, style, count)


def fronts(w, d, z, h, style, split=600, deep=18, rows_=1):
    """Returns doors side by side, with handles. Shaker doors also have a frame."""
    n = max(1, round(w / split))
    each = w / n
    out = []
    for i in range(n):
        for k in range(rows_):
            x, hh = -w / 2 + each * (i + 0.5), h / rows_
            zz = z + k * hh
            out.append((x, -d - deep / 2, zz + 2, each - 6, deep, hh - 4, 2, 'main'))
            if style == 'shaker' and each > 200 and hh > 200:
                edge = 62
                for dx, dz, ww, h2 in (
                    (0, 0, each - 6, edge),
                    (0, hh - 4 - edge, each - 6, edge),
                    (-each / 2 + 3 + edge / 2, edge, edge, hh - 4 - 2 * edge),
                    (each / 2 - 3 - edge / 2, edge, edge, hh - 4 - 2 * edge),
                ):
                    out.append((x + dx, -d - deep - 4, zz + 2 + dz, ww, 9, h2, 1, 'main'))
            out.append(
                (
                    x + (each / 2 - 55) * (1 if i % 2 == 0 else -1),
                    -d - deep - 18,
                    zz + hh * (0.78 if z < 500 else 0.12),
                    12,
                    22,
                    min(130, hh * 0.3),
                    4,
                    'handle',
                )
            )
    return out


def base_cabinets(w, d, style, _):
    return [
        (0, -d / 2 + 25, 0, w, d - 50, 100, 0, 'dark'),
        (0, -d / 2, 100, w, d, 760, 0, 'main'),
        *fronts(w, d, 105, 750, style),
        (0, -d / 2 - 15, 860, w + 4, d + 40, 38, 4, 'counter'),
    ]


def wall_cabinets(w, d, style, _):
    return [(0, -d / 2, 1450, w, d, 720, 0, 'main'), *fronts(w, d, 1452, 716, style)]


def tall_cabinet(w, d, style, _):
    return [(0, -d / 2, 0, w, d, 2150, 0, 'main'), *fronts(w, d, 90, 2050, style, rows_=2)]


def island(w, d, style, _):
    box = [(0, -d / 2, 0, w - 160, d - 260, 860, 0, 'main'), (0, -d / 2, 860, w, d, 45, 6, 'counter')]
    for x in np.linspace(-w / 2 + 380, w / 2 - 380, max(2, round(w / 700))):
        box += [
            (x, -d - 120, 0, 40, 40, 620, 10, 'handle'),
            (x, -d - 120, 0, 300, 300, 20, 100, 'handle'),
            (x, -d - 120, 620, 380, 380, 60, 120, 'wood'),
        ]
    return box


def sink(w, d, _s, _c):
    return [
        (0, -d / 2, 893, w * 0.88, d * 0.66, 8, 30, 'metal'),
        (0, -d / 2 - 10, 897, w * 0.78, d * 0.54, 6, 26, 'dark'),
        (0, -60, 898, 28, 28, 290, 12, 'handle'),
        (0, -150, 1160, 26, 200, 26, 10, 'handle'),
    ]


def range_(w, d, _s, _c):
    hobs = [(x, y, 912, 190, 190, 8, 94, 'dark') for x in (-w / 4, w / 4) for y in (-d * 0.32, -d * 0.7)]
    knobs = [(x, -d - 24, 800, 44, 30, 44, 18, 'handle') for x in np.linspace(-w * 0.36, w * 0.36, 5)]
    return [
        (0, -d / 2, 60, w, d, 850, 4, 'metal'),
        (0, -d / 2, 906, w, d, 8, 4, 'screen'),
        (0, -d - 8, 190, w - 120, 18, 480, 10, 'screen'),
        (0, -d - 36, 700, w - 120, 24, 26, 10, 'handle'),
        *hobs,
        *knobs,
    ]


def cooktop(w, d, _s, _c):
    return [
        (0, -d / 2, 896, w, d * 0.85, 8, 10, 'screen'),
        *[(x, y, 903, 170, 170, 3, 84, 'dark') for x in (-w / 4, w / 4) for y in (-d * 0.32, -d * 0.68)],
    ]


def fridge(w, d, _s, _c):
    return [
        (0, -d / 2, 30, w, d, 1780, 12, 'metal'),
        (-w / 4, -d - 20, 620, w / 2 - 6, 40, 1185, 10, 'metal'),
        (w / 4, -d - 20, 620, w / 2 - 6, 40, 1185, 10, 'metal'),
        (0, -d - 20, 40, w - 6, 40, 570, 10, 'metal'),
        (-32, -d - 62, 800, 22, 34, 700, 8, 'handle'),
        (32, -d - 62, 800, 22, 34, 700, 8, 'handle'),
        (0, -d - 62, 540, w * 0.7, 34, 22, 8, 'handle'),
    ]


def dishwasher(w, d, _s, _c):
    return [
        (0, -d / 2, 100, w, d, 760, 0, 'metal'),
        (0, -d - 10, 110, w - 8, 20, 745, 4, 'metal'),
        (0, -d - 34, 780, w - 140, 24, 24, 10, 'handle'),
        (0, -d / 2 - 15, 860, w + 4, d + 40, 38, 4, 'counter'),
    ]


def hood(w, d, _s, _c):
    return [
        (0, -d / 2, 1600, w, d, 70, 6, 'metal'),
        (0, -d / 3, 1670, w * 0.55, d * 0.6, 180, 6, 'metal'),
        (0, -d / 4, 1850, 290, d * 0.5, 700, 4, 'metal'),
    ]


def backsplash(w, d, _s, _c):
    tiles = []
    high, wide = 92, 190
    for r in range(6):
        n = max(1, round(w / wide))
        for i in range(n + r % 2):
            x = -w / 2 + w / n * (i + (0 if r % 2 else 0.5))
            a, b = max(x - w / n / 2 + 3, -w / 2), min(x + w / n / 2 - 3, w / 2)
            if b - a > 20:
                tiles.append(((a + b) / 2, -d / 2 - 2, 900 + r * high, b - a, d, high - 6, 0, 'main'))
    return [(0, -d / 2 + 3, 898, w, d - 4, 552, 0, 'linen'), *tiles]


def vanity(w, d, style, _):
    return [
        (0, -d / 2, 180, w, d, 620, 4, 'main'),
        *fronts(w, d, 185, 610, style, 480),
        (0, -d / 2 - 8, 800, w + 10, d + 20, 36, 6, 'counter'),
        (0, -d / 2 - 20, 836, min(w * 0.6, 520), d * 0.7, 100, 90, 'white'),
        (0, -d / 2 - 20, 932, min(w * 0.6, 520) - 60, d * 0.7 - 60, 6, 70, 'water'),
        (0, -50, 836, 34, 34, 240, 12, 'handle'),
        (0, -110, 1050, 30, 150, 26, 10, 'handle'),
    ]


def mirror(w, d, _s, _c):
    return [(0, -d / 2, 1080, w, d, 850, 10, 'handle'), (0, -d - 2, 1095, w - 30, 6, 820, 4, 'mirror')]


def toilet(w, d, _s, _c):
    return [
        (0, -100, 380, w * 0.95, 190, 400, 30, 'white'),
        (0, -d / 2 - 40, 0, w * 0.62, d - 260, 340, 90, 'white'),
        (0, -d / 2 - 70, 330, w, d - 200, 80, 170, 'white'),
        (0, -d / 2 - 70, 410, w * 0.96, d - 210, 26, 165, 'white'),
        (0, -100, 780, w, 200, 22, 30, 'white'),
    ]


def bathtub(w, d, _s, _c):
    return [
        (0, -d / 2, 0, w, d, 540, 60, 'white'),
        (0, -d / 2, 538, w - 130, d - 130, 5, 160, 'water'),
        (w / 2 - 140, -90, 540, 34, 34, 200, 12, 'handle'),
        (w / 2 - 140, -160, 715, 30, 160, 26, 10, 'handle'),
    ]


def shower(w, d, _s, _c):
    return [
        (0, -d / 2, 0, w, d, 50, 20, 'white'),
        (0, -d + 6, 50, w, 12, 1950, 0, 'glass'),
        (w / 2 - 6, -d / 2, 50, 12, d, 1950, 0, 'glass'),
        (0, -40, 900, 26, 26, 1200, 8, 'handle'),
        (0, -190, 2080, 26, 320, 22, 8, 'handle'),
        (0, -330, 2050, 240, 240, 26, 110, 'handle'),
    ]


def bed(w, d, _s, _c):
    pillows = [(x, -290, 520, w / 2 - 120, 360, 130, 60, 'white') for x in (-w / 4, w / 4)]
    return [
        (0, -35, 0, w + 80, 70, 1050, 20, 'wood'),
        (0, -d / 2 - 20, 90, w + 30, d - 40, 200, 20, 'wood'),
        (0, -d / 2 - 20, 285, w, d - 70, 240, 60, 'linen'),
        (0, -d / 2 - 330, 330, w + 40, d - 700, 230, 70, 'main'),
        *pillows,
        *[(x, y, 0, 70, 70, 95, 10, 'wood') for x in (-w / 2 + 60, w / 2 - 60) for y in (-100, -d + 60)],
    ]


def nightstand(w, d, _s, _c):
    return [
        (0, -d / 2, 90, w, d, 430, 10, 'main'),
        (0, -d - 8, 110, w - 20, 16, 185, 4, 'main'),
        (0, -d - 8, 310, w - 20, 16, 185, 4, 'main'),
        (0, -d / 2, 520, 150, 150, 30, 60, 'handle'),
        (0, -d / 2, 550, 24, 24, 180, 8, 'handle'),
        (0, -d / 2, 700, 240, 240, 190, 90, 'linen'),
        (0, -d / 2, 0, w - 80, d - 80, 90, 0, 'dark'),
    ]


def wardrobe(w, d, style, _):
    return [(0, -d / 2, 0, w, d, 2200, 4, 'main'), *fronts(w, d, 80, 2110, style, 530)]


def dresser(w, d, _s, _c):
    drawers = [
        (x, -d - 9, 130 + k * 225, w / 2 - 16, 18, 212, 4, 'main') for x in (-w / 4, w / 4) for k in range(3)
    ]
    knobs = [(x, -d - 30, 225 + k * 225, 110, 24, 18, 6, 'handle') for x in (-w / 4, w / 4) for k in range(3)]
    return [
        (0, -d / 2, 110, w, d, 710, 8, 'main'),
        (0, -d / 2, 0, w - 120, d - 100, 110, 0, 'dark'),
        *drawers,
        *knobs,
    ]


def sofa(w, d, _s, _c):
    n = 3 if w > 1900 else 2
    arm = 170
    each = (w - 2 * arm) / n
    seats = [
        (-w / 2 + arm + each * (i + 0.5), -d / 2 - 70, 290, each - 8, d - 260, 190, 60, 'main')
        for i in range(n)
    ]
    backs = [(-w / 2 + arm + each * (i + 0.5), -230, 430, each - 12, 190, 400, 70, 'main') for i in range(n)]
    arms = [(x, -d / 2, 80, arm, d, 540, 60, 'main') for x in (-w / 2 + arm / 2, w / 2 - arm / 2)]
    cushions = [(-w / 2 + arm + 190, -400, 470, 380, 150, 360, 70, 'art')]
    return [
        (0, -d / 2, 80, w - 60, d - 60, 230, 20, 'main'),
        (0, -80, 80, w - 60, 160, 700, 60, 'main'),
        *arms,
        *seats,
        *backs,
        *cushions,
        (0, -d / 2, 0, w - 160, d - 160, 80, 0, 'dark'),
    ]


def armchair(w, d, _s, _c):
    return [
        (0, -d / 2, 120, w, d, 210, 60, 'main'),
        (0, -90, 120, w, 180, 720, 80, 'main'),
        (0, -d / 2 - 70, 320, w - 270, d - 200, 150, 60, 'linen'),
        *[(x, -d / 2 - 20, 120, 140, d - 60, 480, 60, 'main') for x in (-w / 2 + 70, w / 2 - 70)],
        *[(x, y, 0, 50, 50, 130, 8, 'wood') for x in (-w / 2 + 80, w / 2 - 80) for y in (-90, -d + 80)],
    ]


def table(high):
    def make(w, d, _s, _c):
        legs = [
            (x, y, 0, 60, 60, high - 35, 8, 'wood') for x in (-w / 2 + 60, w / 2 - 60) for y in (-60, -d + 60)
        ]
        return [(0, -d / 2, high - 38, w, d, 38, 20, 'wood'), *legs]

    return make


def dining_table(w, d, s, c):
    out = table(750)(w, d, s, c)
    n = max(2, round(w / 650))
    for x in np.linspace(-w / 2 + w / n / 2, w / 2 - w / n / 2, n):
        for y, back in ((-d - 60, -1), (60, 1)):
            out += [
                (x, y, 430, 430, 420, 45, 60, 'main'),
                (x, y + back * 195, 470, 420, 35, 430, 14, 'main'),
                *[(x + a, y + b, 0, 32, 32, 432, 4, 'wood') for a in (-180, 180) for b in (-170, 170)],
            ]
    out += [(0, -d / 2, 750, 160, 160, 130, 70, 'white'), (0, -d / 2, 860, 260, 260, 190, 110, 'green')]
    return out


def desk(w, d, s, c):
    return [
        *table(740)(w, d, s, c),
        (0, -180, 740, 240, 160, 14, 30, 'dark'),
        (0, -170, 750, 40, 30, 160, 4, 'dark'),
        (0, -150, 880, 620, 26, 360, 8, 'screen'),
        (0, -430, 740, 430, 140, 14, 8, 'white'),
        (0, -d - 120, 440, 470, 450, 70, 90, 'main'),
        (0, -d - 320, 520, 440, 60, 520, 30, 'main'),
        (0, -d - 120, 90, 50, 50, 360, 10, 'dark'),
        (0, -d - 120, 0, 520, 520, 90, 200, 'dark'),
    ]


def tv(w, d, _s, _c):
    return [(0, -d / 2, 900, w, d, w * 0.57, 8, 'screen')]


def tv_console(w, d, style, _):
    return [
        (0, -d / 2, 140, w, d, 400, 8, 'wood'),
        *[(x, -d - 8, 150, w / 3 - 14, 16, 380, 3, 'main') for x in (-w / 3, 0, w / 3)],
        (0, -d / 2, 0, w - 240, d - 120, 140, 0, 'dark'),
    ]


def shelves(w, d, _s, _c):
    rng = np.random.default_rng(int(w))
    out = [(0, -8, 0, w, 16, 1900, 0, 'main')] + [
        (x, -d / 2, 0, 24, d, 1900, 0, 'main') for x in (-w / 2 + 12, w / 2 - 12)
    ]
    for k in range(6):
        z = 40 + k * 365
        out.append((0, -d / 2, z, w, d, 24, 0, 'main'))
        x = -w / 2 + 40
        while k < 5 and x < w / 2 - 120:
            t, h = rng.uniform(24, 52), rng.uniform(190, 290)
            if rng.random() < 0.78:
                out.append(
                    (
                        x + t / 2,
                        -d / 2 + 10,
                        z + 24,
                        t - 2,
                        d * 0.66,
                        h,
                        0,
                        rng.choice(['art', 'dark', 'linen', 'pot', 'green', 'wood']),
                    )
                )
            x += t
    return out


def plant(w, d, _s, _c):
    rng = np.random.default_rng(3)
    crown = []
    for i in range(34):
        a, up = i * 2.4, (i + 0.5) / 34
        r = w * 0.62 * np.sqrt(1 - (2 * up - 1) ** 2) * rng.uniform(0.8, 1.05)
        size = rng.uniform(0.3, 0.42) * w
        crown.append(
            (
                r * np.cos(a),
                -d / 2 + r * np.sin(a),
                800 + up * w * 1.35,
                size,
                size,
                size * 0.62,
                ROUND,
                'green',
            )
        )
    return [
        (0, -d / 2, 0, w * 0.8, d * 0.8, 330, w * 0.3, 'pot'),
        (0, -d / 2, 330, 34, 34, 760, 14, 'wood'),
        *crown,
    ]


def rug(w, d, _s, _c):
    return [(0, -d / 2, 0, w, d, 14, 20, 'main'), (0, -d / 2, 2, w - 220, d - 220, 16, 10, 'linen')]


def curtains(w, d, _s, _c):
    out = [(0, -d / 2, 2330, w + 260, 26, 26, 10, 'handle')]
    for side in (-1, 1):
        out += [
            (side * (w / 2 + 90 - i * 58), -d / 2 - (i % 2) * 26, 20, 62, 60, 2310, 26, 'main')
            for i in range(6)
        ]
    return out


def wall_art(w, d, _s, _c):
    h = w * 0.72
    return [
        (0, -d / 2, 1250, w, d, h, 2, 'dark'),
        (0, -d - 2, 1270, w - 40, 6, h - 40, 0, 'white'),
        (-w * 0.1, -d - 6, 1250 + h * 0.3, w * 0.42, 6, h * 0.4, w * 0.15, 'main'),
        (w * 0.14, -d - 9, 1250 + h * 0.36, w * 0.3, 6, h * 0.26, w * 0.1, 'art'),
    ]


def pendant_lights(w, d, _s, count):
    n = max(1, count or 3)
    out = []
    for x in np.linspace(-w / 2 + w / n / 2, w / 2 - w / n / 2, n) * 1.4:
        out += [
            (x, -d / 2, 1880, 8, 8, 620, 0, 'dark'),
            (x, -d / 2, 1740, 90, 90, 150, 40, 'handle'),
            (x, -d / 2, 1590, 260, 260, 170, 110, 'main'),
        ]
    return out


def floor_lamp(w, d, _s, _c):
    return [
        (0, -d / 2, 0, w * 0.8, d * 0.8, 26, w * 0.36, 'handle'),
        (0, -d / 2, 26, 24, 24, 1400, 8, 'handle'),
        (0, -d / 2, 1400, w, d, 280, w * 0.42, 'linen'),
    ]


MAKERS = {
    'range': range_,
    'coffee_table': table(420),
    **{
        f.__name__: f
        for f in (
            base_cabinets,
            wall_cabinets,
            tall_cabinet,
            island,
            sink,
            cooktop,
            fridge,
            dishwasher,
            hood,
            backsplash,
            vanity,
            mirror,
            toilet,
            bathtub,
            shower,
            bed,
            nightstand,
            wardrobe,
            dresser,
            sofa,
            armchair,
            dining_table,
            desk,
            tv,
            tv_console,
            shelves,
            plant,
            rug,
            curtains,
            wall_art,
            pendant_lights,
            floor_lamp,
        )
    },
}


def bodies(boxes, tints=None):
    """Joins the boxes to one body per role."""
    tints = {**TINTS, **(tints or {})}
    groups = {}
    for x, y, z, w, d, h, r, role in boxes:
        if r == ROUND:
            groups.setdefault(role, []).append(
                ball(role, tints[role], (x, y, z + h / 2), (w / 2, d / 2, h / 2), 14)
            )
            continue
        outline = move(rect(max(w, 1), max(d, 1), min(r, w / 2 - 0.5, d / 2 - 0.5) if r else 0), x, y)
        soft = min(r * 0.5, h * 0.4, 30) if r > 5 else 0
        groups.setdefault(role, []).append(
            cake([(outline, z, z + max(h, 1), role, {'top': soft} if soft else {})], {role: tints[role]})[0]
        )
    out = []
    for role, group in groups.items():
        out.append(joined(role, tints[role], group))
    return out


def blocks(boxes):
    """Simplifies the boxes for small prints. Only large ones are left, and they reach down to the floor."""
    out = []
    for x, y, z, w, d, h, r, role in boxes:
        if min(w, d) < 110 or w * d < 25_000 or z > 1500 or role == 'glass':
            continue
        out.append((x, y, 0, w, d, min(z + h, 1100 if z + h < 1200 else 1900), r, role))
    return out
