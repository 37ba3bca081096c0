"""Relief tiles and pictures for the wall."""

import numpy as np
from kit.cake import cake, dome
from kit.colors import BLUSH, BROWN, CREAM, GREEN, GREY, MOSS, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.outline import circle, contour, curve, polygon, rect, scatter, star, stroke, voronoi
from kit.outlines import drawing
from kit.place import moved
from kit.relief import levels, noise, relief
from kit.work import area, diff, inter, move, offset, ring, scale, soften, spin, union

from .registry import part
from .settings import color, number, select

STRIPS = 'Hangs on adhesive strips; several tiles side by side make a wall.'
NAIL = 'Hangs on one small nail or adhesive strips.'


def hung(layers, colors, y):
    """A picture with a hole for a nail in its back. Its first layer gets 1.4 mm thicker, so that the hole
    fits in."""
    (plate, _, z, *rest), *more = layers
    hole = (move(circle(2.4), 0, y), -2, 1.2, None)
    return moved(cake([(plate, -1.4, z, *rest), *more, hole], colors), 0, 0, 1.4)


LOOK = {'tilt': 62, 'turn': 14}


def tile(default=150):
    return number('wide', 'Tile size', default, 80, 220, 5, 'mm')


@part(
    id='wood_grain_panel',
    name='Wood grain panel',
    cat='wallart',
    sub='Textures',
    blurb='The grain of an old oak board with its knots, in two colors. Several panels continue like planks.',
    note=STRIPS,
    settings=[
        tile(),
        number('grain', 'Distance of the grain', 7, 4, 14, 0.5, 'mm'),
        select('look', 'Board', 'knots', {'knots': 'With knots', 'calm': 'Calm'}),
        color('light', 'Wood', WOOD),
        color('dark', 'Grain', BROWN),
    ],
    look=LOOK,
)
def wood_grain_panel(p):
    w, step = p.wide, max(0.5, p.grain / 10)
    hills = noise(w * 0.5, 4)
    knots = [(-0.18, 0.16, 0.1), (0.24, -0.22, 0.075)] if p.look == 'knots' else []

    def grain(x, y):
        u = x + w * 0.07 * hills(x * 1.6, y * 0.5)
        for a, b, size in knots:
            d2 = ((x - a * w) / (size * w)) ** 2 + ((y - b * w) / (size * w * 2.4)) ** 2
            u = u + (x - a * w) * 1.5 * np.exp(-d2 / 2.2) * -1 + size * w * 1.4 * np.exp(-d2)
        # Measure in millimeters, so that lines stay wide enough to print where a knot squeezes the grain.
        apart = p.grain / np.maximum(np.hypot(*np.gradient(u, step)), 0.3)
        aside = np.abs((u / p.grain + 0.25) % 1 - 0.5) * apart
        return np.minimum(
            np.maximum(0.21 * apart, 0.45) - aside, w / 2 - 1.5 - np.maximum(np.abs(x), np.abs(y))
        )

    h, x0, y0 = levels(w, w, grain, step)
    lines = contour(h, 0, x0, y0, step)
    planks = union(*[move(rect(1.6, w + 4), x * w) for x in (-0.25, 0.25)])
    return cake(
        [(rect(w, w, 2), 0, 4, 'Wood', {'foot': 0.4}), (lines, 4, 5.2, 'Grain'), (planks, 2.6, 9, None)],
        {'Wood': p.light, 'Grain': p.dark},
    )


@part(
    id='stacked_stone_tile',
    name='Stacked stone tile',
    cat='wallart',
    sub='Textures',
    blurb='Ledge stones in three tones, as if laid by hand. Their rows run on from tile to tile.',
    note=STRIPS,
    settings=[
        tile(),
        number('rows', 'Rows of stone', 7, 4, 12),
        number('deep', 'Depth', 9, 5, 16, 1, 'mm'),
        color('one', 'Stone', GREY),
        color('two', 'Light stone', CREAM),
        color('three', 'Dark stone', '#5d6577'),
    ],
    look=LOOK,
    thin=0.06,
)
def stacked_stone_tile(p):
    w = p.wide
    rng = np.random.default_rng(7)
    high = w / p.rows
    layers = [(rect(w, w), 0, 2.4, 'Dark stone')]
    for i in range(p.rows):
        x, y = -w / 2, (i + 0.5) * high - w / 2
        while x < w / 2 - 1:
            long = min(rng.uniform(1.3, 3) * high, w / 2 - x)
            if w / 2 - x - long < high:
                long = w / 2 - x
            stone = move(rect(long - 1, high - 1, 1.6), x + long / 2, y)
            a, b = rng.uniform(-0.06, 0.06, 2)
            tilt = lambda q, r, d, a=a, b=b, x=x, y=y: np.clip(a * (q - x) + b * (r - y), -1, 1.6)
            layers.append(
                (
                    stone,
                    2.4,
                    3.6 + p.deep * rng.uniform(0.2, 1),
                    ('Stone', 'Light stone', 'Stone', 'Dark stone')[rng.integers(4)],
                    {'top': 1.2, 'lift': tilt, 'grid': 3},
                )
            )
            x += long
    return cake(layers, {'Stone': p.one, 'Light stone': p.two, 'Dark stone': p.three})


@part(
    id='fluted_panel',
    name='Fluted panel',
    cat='wallart',
    sub='Textures',
    blurb='Round flutes that play with the light, straight or in a soft wave. Tiles continue without a seam.',
    note=STRIPS,
    settings=[
        tile(),
        number('flutes', 'Flutes', 12, 5, 24),
        number('deep', 'Depth', 8, 4, 14, 1, 'mm'),
        select('run', 'Flutes run', 'wave', {'wave': 'In a wave', 'straight': 'Straight'}),
        color('panel', 'Panel', TEAL),
    ],
    look=LOOK,
)
def fluted_panel(p):
    w, pitch = p.wide, p.wide / p.flutes
    bend = pitch * 1.4 if p.run == 'wave' else 0

    def height(x, y):
        u = (x + bend * np.sin(2 * np.pi * y / w) + w / 2) % pitch / pitch * 2 - 1
        return 3 + p.deep * np.sqrt(np.maximum(1 - u * u, 0))

    return [relief('Panel', p.panel, w, w, height, max(0.5, w / 220))]


@part(
    id='basket_weave_tile',
    name='Basket weave tile',
    cat='wallart',
    sub='Textures',
    blurb='Broad bands woven over and under, in two colors: a warm piece of craft for the wall.',
    note=STRIPS,
    settings=[
        tile(),
        number('bands', 'Bands', 6, 3, 10),
        color('one', 'Across', WOOD),
        color('two', 'Upright', CREAM),
    ],
    look=LOOK,
    thin=0.13,
)
def basket_weave_tile(p):
    w, n = p.wide, p.bands
    s = w / n
    layers = [(rect(w, w, 1), 0, 2.4, 'Across')]
    for i in range(n):
        for j in range(n):
            flat = (i + j) % 2
            x, y = (i + 0.5) * s - w / 2, (j + 0.5) * s - w / 2

            def weave(q, r, d, x=x, y=y, flat=flat):
                along, across = (q - x, r - y) if flat else (r - y, q - x)
                # Each band goes under its neighbors at both ends. It is made of three rounded canes.
                bow = s * 0.24 * np.cos(np.clip(along / (s / 2), -1, 1) * np.pi / 2)
                return bow + s * 0.07 * np.sqrt(np.abs(np.sin(3 * np.pi * (across / s + 0.5))))

            layers.append(
                (
                    move(rect(s - 0.5, s - 0.5), x, y),
                    2.4,
                    4,
                    'Across' if flat else 'Upright',
                    {'lift': weave, 'grid': s / 16},
                )
            )
    return cake(layers, {'Across': p.one, 'Upright': p.two})


@part(
    id='terrazzo_tile',
    name='Terrazzo tile',
    cat='wallart',
    sub='Textures',
    blurb='Confetti of stone chips in a smooth plate: four colors, no two chips alike. Also a fine coaster.',
    note='With one nozzle, change the filament at 5 mm: only the chips reach into the last layer.',
    settings=[
        tile(120),
        number('chips', 'Chip size', 11, 6, 20, 1, 'mm'),
        color('ground', 'Ground', CREAM),
        color('one', 'Chips', TEAL),
        color('two', 'More chips', BLUSH),
        color('three', 'Last chips', MUSTARD),
    ],
    look=LOOK,
)
def terrazzo_tile(p):
    w = p.wide
    plate = rect(w, w, 6)
    cells = voronoi(scatter(offset(plate, -2), p.chips, 5), offset(plate, -3), 2.2, 0.5)
    rng = np.random.default_rng(9)
    layers = [(plate, 0, 5, 'Ground', {'foot': 0.4, 'top': 1})]
    for cell in cells:
        k = rng.uniform(0.45, 1)
        middle = cell.mean(0)
        if k < 0.52:
            continue
        chip = [(cell - middle) * k + middle]
        layers.append((chip, 3.6, 5.25, ('Chips', 'More chips', 'Last chips')[rng.integers(3)]))
    return cake(layers, {'Ground': p.ground, 'Chips': p.one, 'More chips': p.two, 'Last chips': p.three})


@part(
    id='topo_relief_art',
    name='Topographic relief',
    cat='wallart',
    sub='Art',
    blurb='An island rising in layers from the deep sea, like a map come to life. Every number draws another island.',
    note=NAIL,
    settings=[
        tile(160),
        number('island', 'Island number', 3, 1, 40),
        select('shape', 'Shape', 'round', {'round': 'Round', 'square': 'Square'}),
        color('sea', 'Deep sea', NIGHT),
        color('water', 'Shallow water', TEAL),
        color('sand', 'Beach', CREAM),
        color('land', 'Land', MOSS),
    ],
    look={'tilt': 56, 'turn': 14},
)
def topo_relief_art(p):
    w = p.wide
    hills, rough = noise(w * 0.36, p.island), noise(w * 0.14, p.island + 50)
    f = lambda x, y: 1.25 - np.hypot(x, y) / (w * 0.34) + 0.62 * hills(x, y) + 0.16 * rough(x, y)
    step = w / 110
    h, x0, y0 = levels(w, w, f, step)
    plate = circle(w / 2) if p.shape == 'round' else rect(w, w, 5)
    names = ['Shallow water', 'Shallow water', 'Beach', 'Land', 'Land', 'Land', 'Land', 'Beach']
    layers = [(plate, 0, 4, 'Deep sea', {'foot': 0.4}), (ring(plate, 5), 4, 11, 'Deep sea', {'top': 1})]
    inside = offset(plate, -5.2)
    top = min(float(h.max()), 2.4)
    for i, level in enumerate(np.linspace(-0.55, top * 0.93, 8)):
        region = inter(soften(contour(h, level, x0, y0, step), 0.6, 0.4), inside)
        if region:
            layers.append((region, 4 + 1.5 * i, 5.5 + 1.5 * i, names[i], {'top': 0.4}))
    return cake(
        [*layers, (move(circle(2.6), 0, w * 0.4), 0, 2.4, None)],
        {'Deep sea': p.sea, 'Shallow water': p.water, 'Beach': p.sand, 'Land': p.land},
    )


def ridge(w, y, rough, seed):
    """The region below a line of mountains."""
    rng = np.random.default_rng(seed)
    line, gap = np.array([y + rng.uniform(-1, 1) * rough for _ in range(3)]), rough
    for _ in range(5):
        middle = (line[1:] + line[:-1]) / 2 + rng.uniform(-1, 1, len(line) - 1) * gap
        line = np.insert(line, range(1, len(line)), middle)
        gap *= 0.52
    x = np.linspace(-w / 2 - 4, w / 2 + 4, len(line))
    return polygon([(-w / 2 - 4, -w), (w / 2 + 4, -w), *np.column_stack([x, line])[::-1].tolist()])


@part(
    id='layered_mountain_art',
    name='Layered mountains',
    cat='wallart',
    sub='Art',
    blurb='Five ranges fade into the evening, one layer behind the other, under a low sun.',
    note=NAIL,
    settings=[
        tile(160),
        number('view', 'View number', 6, 1, 40),
        select('shape', 'Shape', 'round', {'round': 'Round', 'arch': 'Arch', 'square': 'Square'}),
        color('sky', 'Sky', CREAM),
        color('sun', 'Sun', MUSTARD),
        color('far', 'Far mountains', BLUSH),
        color('near', 'Near mountains', TEAL),
        color('front', 'Forest', NIGHT),
    ],
    look=LOOK,
)
def layered_mountain_art(p):
    w = p.wide
    plate = {
        'round': circle(w / 2),
        'square': rect(w, w, 4),
        'arch': union(move(rect(w * 0.76, w * 0.62), 0, -w * 0.19), move(circle(w * 0.38), 0, w * 0.12)),
    }[p.shape]
    inside = offset(plate, -4.4)
    layers = [
        (plate, 0, 3, 'Sky', {'foot': 0.4}),
        (inter(move(circle(w * 0.13), w * 0.12, w * 0.19), inside), 3, 4.4, 'Sun', {'top': 0.5}),
    ]
    for i, (y, rough, name) in enumerate(
        (
            (0.12, 0.13, 'Far mountains'),
            (0.0, 0.12, 'Far mountains'),
            (-0.13, 0.1, 'Near mountains'),
            (-0.25, 0.08, 'Near mountains'),
        )
    ):
        layers.append(
            (inter(ridge(w, y * w, rough * w, p.view * 7 + i), inside), 3, 5.2 + 2 * i, name, {'top': 0.5})
        )
    rng = np.random.default_rng(p.view)
    trees = []
    for x in np.arange(-w / 2, w / 2, w * 0.045):
        h = w * rng.uniform(0.09, 0.17)
        y = -w * 0.37 + w * 0.05 * np.sin(x / w * 7)
        trees += [
            *polygon([(x - h * 0.24, y), (x + h * 0.24, y), (x, y + h)]),
            *polygon([(x - h * 0.3, y - h * 0.3), (x + h * 0.3, y - h * 0.3), (x, y + h * 0.5)]),
        ]
    ground = polygon(
        [
            (-w, -w),
            (w, -w),
            *[(x, -w * 0.375 + w * 0.05 * np.sin(x / w * 7)) for x in np.linspace(w * 0.6, -w * 0.6, 40)],
        ]
    )
    layers.append((inter(union(ground, trees), inside), 3, 13, 'Forest', {'top': 0.5}))
    layers.append((ring(plate, 4.8), 3, 14.4, 'Sky', {'top': 1}))
    return hung(
        layers,
        {'Sky': p.sky, 'Sun': p.sun, 'Far mountains': p.far, 'Near mountains': p.near, 'Forest': p.front},
        w * 0.41,
    )


@part(
    id='ocean_wave_relief',
    name='Ocean wave relief',
    cat='wallart',
    sub='Art',
    blurb='A great wave curls over the sun, its foam standing out from the wall.',
    note=NAIL,
    settings=[
        tile(160),
        color('sky', 'Sky', CREAM),
        color('sun', 'Sun', RED),
        color('deep', 'Deep water', NIGHT),
        color('water', 'Wave', TEAL),
        color('foam', 'Foam', '#fbf6ea'),
    ],
    look=LOOK,
)
def ocean_wave_relief(p):
    w = p.wide
    k = w / 160
    plate = circle(80)
    inside = offset(plate, -4.4)
    # The breaking wave is a broad hook that ends in a spiral.
    wave = [
        (-90, -90),
        (-90, 8),
        (-66, 26),
        (-40, 46),
        (-10, 52),
        (18, 44),
        (34, 24),
        (33, 8),
        (24, 2),
        (22, 12),
        (10, 22),
        (-6, 20),
        (-18, 4),
        (-18, -18),
        (0, -36),
        (34, -46),
        (90, -44),
        (90, -90),
    ]
    body = polygon(curve(wave, 8))
    inner = lambda a, b: stroke(curve(a, 10), b)
    stripes = union(
        inner([(-80, -10), (-58, 8), (-36, 30), (-10, 38), (14, 32), (27, 18)], [3.4, 4, 2]),
        inner([(-80, -34), (-54, -10), (-36, 12), (-18, 27), (2, 29), (16, 24)], [3.4, 4, 2]),
        inner([(-80, -56), (-46, -30), (-32, -8), (-24, 8)], [3.4, 4, 2]),
    )
    crest = curve([(-66, 26), (-40, 46), (-10, 52), (18, 44), (34, 24), (33, 8), (24, 2)], 8)
    rng = np.random.default_rng(5)
    foam = union(
        *[
            move(circle(r), *q)
            for q, r in zip(
                crest[2:],
                np.interp(np.arange(len(crest) - 2), [0, 20, len(crest)], [3.4, 6.6, 4.6])
                * rng.uniform(0.8, 1.15, len(crest) - 2),
            )
        ]
    )
    spray = union(
        *[
            move(circle(r), x, y)
            for x, y, r in (
                (44, 30, 2.6),
                (48, 16, 2),
                (40, 2, 2.4),
                (50, 40, 1.8),
                (30, -6, 2),
                (46, 4, 1.6),
            )
        ]
    )
    front = polygon(
        [(-90, -90), (90, -90), *[(x, -47 + 7 * np.sin(x / 13) + x * 0.06) for x in np.linspace(90, -90, 60)]]
    )
    caps = union(
        *[
            stroke(
                [(x, -47 + 7 * np.sin(x / 13) + x * 0.06) for x in np.linspace(a - 9, a + 9, 9)],
                [1.6, 4, 1.6],
            )
            for a in (-61, 20.4, 102)
        ]
    )
    s = lambda r: [a * k for a in r]
    layers = [
        (plate, 0, 3, 'Sky', {'foot': 0.4}),
        (move(circle(19), 40, -14), 3, 4.6, 'Sun', {'top': 0.6}),
        (inter(body, inside), 3, 7, 'Wave', {'lift': dome(2.6, 16)}),
        (inter(stripes, inside), 5, 10, 'Deep water', {'top': 0.5}),
        (inter(union(foam, spray), inside), 3, 10.4, 'Foam', {'lift': dome(2.4, 5)}),
        (inter(front, inside), 3, 12, 'Deep water', {'top': 0.8}),
        (inter(caps, inside), 12, 13.4, 'Foam', {'top': 0.5}),
        (ring(plate, 4.4), 3, 14.4, 'Sky', {'top': 1}),
    ]
    return hung(
        [(s(r), *rest) for r, *rest in layers],
        {'Sky': p.sky, 'Sun': p.sun, 'Wave': p.water, 'Deep water': p.deep, 'Foam': p.foam},
        w * 0.41,
    )


@part(
    id='botanical_leaf_tile',
    name='Botanical leaf tile',
    cat='wallart',
    sub='Art',
    blurb='Pressed leaves that never fade: monstera, fern and friends on a soft ground, like a page of a herbarium.',
    note=NAIL,
    settings=[
        tile(150),
        select(
            'plant', 'Plant', 'monstera', {'monstera': 'Monstera', 'fern': 'Fern', 'eucalyptus': 'Eucalyptus'}
        ),
        color('ground', 'Ground', CREAM),
        color('leaf', 'Leaves', GREEN),
        color('accent', 'Frame', WOOD),
    ],
    look=LOOK,
)
def botanical_leaf_tile(p):
    w = p.wide
    k = w / 150
    page = rect(120, 150, 4)
    if p.plant == 'monstera':
        big, small = drawing('monstera', 84)[0], spin(drawing('monstera', 54)[0], -28)
        stems = union(
            stroke(curve([(0, -22), (-2, -45), (4, -66)]), 3),
            stroke(curve([(31, -30), (16, -48), (4, -62)]), 2.6),
        )
        leaves = [
            (stems, 4, 6.4, 'Leaves', {'top': 0.8}),
            (move(big, -9, 22), 4, 6, 'Leaves', {'lift': dome(2.4, 14)}),
            (move(small, 26, -20), 4, 7.4, 'Leaves', {'lift': dome(2.4, 10)}),
        ]
    else:
        stem = curve([(2, -68), (-3, -30), (3, 20), (-2, 64)], 14)
        fern = p.plant == 'fern'
        leaves = []
        for i, t in enumerate(np.linspace(0.14, 0.98, 15 if fern else 8)):
            x, y = np.array([np.interp(t, np.linspace(0, 1, len(stem)), stem[:, j]) for j in (0, 1)])
            long = (46 * np.sin(np.pi * (0.25 + 0.72 * t)) + 5) if fern else 27 - 9 * t
            for s in (-1, 1):
                wide = 8 if fern else long * 0.86
                a = (64 - 26 * t if fern else 58 - 20 * t) * -s
                leaf = spin(move(drawing('drop' if not fern else 'leaf', 99, long)[0], 0, long / 2), 0)
                leaf = scale(leaf, wide / max(np.ptp(leaf[0][:, 0]), 1), 1)
                if not fern:
                    leaf = move(circle(long * 0.43), 0, long * 0.55)
                leaves.append(
                    (
                        move(spin(leaf, a), x, y + (0 if fern else s * 3)),
                        4,
                        5.4 + (i % 2) * 0.8,
                        'Leaves',
                        {'lift': dome(1.6, 4)},
                    )
                )
        leaves.append((stroke(stem, [3.4, 1.8]), 4, 8.2, 'Frame' if not fern else 'Leaves', {'top': 0.8}))
    layers = [
        (page, 0, 4, 'Ground', {'foot': 0.4}),
        *[(inter(r, offset(page, -5)), *rest) for r, *rest in leaves],
        (ring(page, 5), 3, 10, 'Frame', {'top': 1.2}),
    ]
    nail = (move(circle(2.4), 0, 66 * k), 0, 2.6, None)
    return cake(
        [*[([a * k for a in r], *rest) for r, *rest in layers], nail],
        {'Ground': p.ground, 'Leaves': p.leaf, 'Frame': p.accent},
    )


@part(
    id='feather_relief',
    name='Feather relief',
    cat='wallart',
    sub='Art',
    blurb='Three feathers with fine barbs, floating on the wall in your colors.',
    note='Each feather hangs on an adhesive dot.',
    settings=[
        number('long', 'Length', 190, 100, 240, 5, 'mm'),
        number('count', 'Feathers', 3, 1, 4),
        color('one', 'Feather', TEAL),
        color('two', 'Tips', MUSTARD),
        color('quill', 'Quill', CREAM),
    ],
    look={'tilt': 64, 'turn': -16},
    thin=0.03,
)
def feather_relief(p):
    vane = polygon(
        curve(
            [
                (0, 90),
                (11, 72),
                (18, 36),
                (19, 0),
                (15, -32),
                (6, -52),
                (0, -56),
                (-5, -50),
                (-13, -30),
                (-16, 2),
                (-15, 38),
                (-9, 74),
                (0, 90),
            ],
            8,
        )[:-1]
    )
    quill = curve([(0, 84), (1.4, 40), (0, -10), (-3, -60), (-9, -92)], 12)
    side = lambda s: union(
        *[stroke([(0, y), (s * 9, y + 7), (s * 20, y + 17)], 1.2) for y in np.arange(-58, 84, 7.6)]
    )
    barbs = union(side(1), side(-1))
    nicks = union(
        *[
            polygon([(s * 5, y + 3), (s * 24, y + 22), (s * 24, y + 16)])
            for s, y in ((1, 16), (1, -34), (-1, 34), (-1, -18))
        ]
    )
    vane = soften(diff(vane, nicks), 0.6, 0.3)
    # This copy of the vane (the flat part of the feather) is 0.04 mm larger. Otherwise, slivers of the vane
    # would be left next to the stripes.
    edge = offset(vane, 0.04)
    tip = inter(edge, polygon([(-30, 100), (30, 100), (30, 50), (0, 32), (-30, 50)]))
    bar = inter(edge, polygon([(-30, 36), (0, 18), (30, 36), (30, 28), (0, 10), (-30, 28)]))

    half = np.linspace(0.7, 1.8, len(quill))[:, None] * (1, 0)
    stem = polygon(np.concatenate([quill + half, (quill - half)[::-1]]))
    barbs = [a for a in inter(barbs, offset(vane, -1.6)) if abs(area([a])) > 0.5]

    def one(k, angle, x):
        s = lambda r: move(spin([a * k for a in r], angle), x)
        lift = {'lift': dome(2 * k, 14 * k)}
        return [
            (s(vane), 0, 2.4, 'Feather', lift),
            (s(tip), 0, 2.4, 'Tips', lift),
            (s(bar), 0, 2.4, 'Tips', lift),
            (s(barbs), 1.6, 20, None),
            (s(stem), 0, 3.6, 'Quill', {'top': 0.8}),
        ]

    k = p.long / 186
    sizes = [(1, 8), (0.82, -10), (0.68, 14), (0.6, -6)][: p.count]
    layers, x = [], 0.0
    for q, angle in sizes:
        layers += one(k * q, angle, x)
        x += 53 * k * q
    return cake(layers, {'Feather': p.one, 'Tips': p.two, 'Quill': p.quill})


@part(
    id='zellige_pattern_tile',
    name='Zellige pattern tile',
    cat='wallart',
    sub='Textures',
    blurb='Stars and crosses as in a Moroccan courtyard, each piece a little uneven, as if cut by hand.',
    note=STRIPS,
    settings=[
        tile(),
        number('stars', 'Stars in a row', 3, 1, 5),
        color('star', 'Stars', TEAL),
        color('cross', 'Crosses', CREAM),
        color('middle', 'Middles', MUSTARD),
        color('joint', 'Joints', NIGHT),
    ],
    look=LOOK,
)
def zellige_pattern_tile(p):
    w, n = p.wide, p.stars
    s = w / n
    # Each star consists of two squares, one of them turned by 45 degrees. Four stars leave a pointed cross
    # between them.
    one = union(rect(s * 0.7071, s * 0.7071), spin(rect(s * 0.7071, s * 0.7071), 45))
    at = [((i - (n - 1) / 2) * s, (j - (n - 1) / 2) * s) for i in range(n) for j in range(n)]
    stars = [c for q in at for c in move(one, *q)]
    plate = rect(w, w)
    rest = diff(plate, stars)
    gap = 0.9
    slope = lambda x, y, d: 0.5 * np.sin(x * 0.37 + 2) * np.cos(y * 0.31)
    layers = [(plate, 0, 3, 'Joints')]
    layers += [(offset(rest, -gap), 3, 5, 'Crosses', {'lift': slope, 'top': 0.5, 'grid': 3})]
    for q in at:
        layers += [
            (move(offset(one, -gap), *q), 3, 5.2, 'Stars', {'lift': slope, 'top': 0.5, 'grid': 3}),
            (move(star(8, s * 0.27, s * 0.18), *q), 4, 99, None),
            (move(offset(star(8, s * 0.27, s * 0.18), -gap), *q), 4, 5.8, 'Middles', {'top': 0.5}),
        ]
    return cake(layers, {'Joints': p.joint, 'Crosses': p.cross, 'Stars': p.star, 'Middles': p.middle})


@part(
    id='acoustic_diffuser',
    name='Acoustic diffuser',
    cat='wallart',
    sub='Textures',
    blurb='A skyline of blocks that scatters sound instead of throwing it back. Nine tiles calm a home studio.',
    note='Print with 10 % infill: the blocks are hollow boxes to your printer. ' + STRIPS,
    settings=[
        tile(),
        number('blocks', 'Blocks in a row', 7, 5, 11, 2),
        number('deep', 'Deepest block', 40, 20, 70, 5, 'mm'),
        color('one', 'Blocks', WOOD),
        color('two', 'More blocks', CREAM),
        color('three', 'Last blocks', TEAL),
    ],
    look={'tilt': 46, 'turn': 26},
)
def acoustic_diffuser(p):
    w, n = p.wide, p.blocks
    s = w / n
    layers = [(rect(w, w), 0, 3, 'Blocks')]
    for i in range(n):
        for j in range(n):
            # The depths follow quadratic residues, a sequence that scatters sound instead of reflecting it as
            # an echo.
            k = (i * i + j * j) % n
            z = 4 + (p.deep - 4) * k / (n - 1)
            a = (1, -1)[(i + j) % 2] * 0.16
            tilt = lambda x, y, d, a=a, x0=(i + 0.5) * s - w / 2: a * (x - x0)
            layers.append(
                (
                    move(rect(s - 0.5, s - 0.5, 0.6), (i + 0.5) * s - w / 2, (j + 0.5) * s - w / 2),
                    2,
                    z + 2,
                    ('Blocks', 'More blocks', 'Blocks', 'Last blocks')[(i * 3 + j * 5 + k) % 4],
                    {'lift': tilt, 'grid': s},
                )
            )
    return cake(layers, {'Blocks': p.one, 'More blocks': p.two, 'Last blocks': p.three})
