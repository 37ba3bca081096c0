"""Creates the models for checks and pictures of the makers: models in several colors, a helmet, a mascot and
map tiles."""

import os

import numpy as np
from commands.scene import empty
from commands.files import blend, glb
from kit import field as f
from kit.cake import cake
from kit.critter import head
from kit.outline import circle, rect, star
from kit.place import stand
from kit.solid import ball, lathe
from kit.work import move, spin
from makers.shared import pictures
from makers.shared.answer import parted
from scene import parts, stl
from scene.colors import PLAIN

LAND = {'west': -122.0, 'south': 46.7, 'east': -121.5, 'north': 47.05}
ZOOM = 10


def tower():
    wall = lathe(
        'Tower',
        '#c9b79a',
        [(0, 0), (30, 0), (30, 6), (26, 10), (24, 80), (31, 90), (31, 100), (25, 100), (25, 90), (0, 90)],
        64,
    )
    roof = lathe('Roof', '#c0392b', [(0, 100), (34, 100), (32, 104), (0, 150)], 64)
    door = (
        cake([(move(rect(14, 22, 7), 0, 12), 0, 3, 'Door')], {'Door': '#6b4229'})[0]
        .turned('x', 90)
        .moved(0, -25.5)
    )
    flag = cake([(star(5, 6, 2.6), 0, 3, 'Star')], {'Star': '#e2a233'})[0].turned('x', 90).moved(0, 1.5, 153)
    window = [
        ball('Windows', '#27336b', (24.5 * np.cos(a), 24.5 * np.sin(a), 62), (3, 3, 5), 20)
        for a in np.radians([-60, -120, 0, 180])
    ]
    return [wall, roof.moved(0, 0, -0.2), door, flag, *window]


def helmet(*more):
    """Returns a helmet that is too small for a head, with an opening for the neck and a visor. `more` has
    shapes to add outside."""
    egg = f.blend(3, f.egg((0, 0, 100), (82, 98, 112)), *more)
    hollow = f.egg((0, 0, 98), (78, 94, 108))
    visor = f.cube((0, -100, 108), (110, 70, 34), 12)
    neck = f.egg((0, 4, 0), (62, 74, 60))
    return [
        f.skin(
            'Helmet',
            '#5f7f96',
            f.above(f.cut(egg, hollow, visor, neck), 14),
            (-90, -226 if more else -106, 13),
            (90, 106, 346 if more else 216),
            1.6,
        )
    ]


def flower():
    """Returns a flower with petals in ten colors, some of them nearly the same, and a center without a color."""
    tints = (
        '#d02a24',
        '#d12c26',
        '#f28a1d',
        '#f6cf34',
        '#f3c92c',
        '#2f8f46',
        '#2459c4',
        '#2a63cf',
        '#7442b0',
        '#f19bb5',
    )
    petal = circle(9, squash=1.7)
    layers = [(spin(move(petal, 0, 22), 36 * i), 0, 4, f'Petal {i + 1}', {'top': 1}) for i in range(10)]
    names = {f'Petal {i + 1}': c for i, c in enumerate(tints)}
    return stand(
        cake([*layers, (circle(10), 0, 7, 'Middle', {'top': 2})], {**names, 'Middle': PLAIN}), 0, 0, 38
    )


def save(folder, name, bodies):
    empty()
    parted(bodies)
    place = {k: os.path.join(folder, f'{name}.{k}') for k in ('blend', 'stl', 'glb')}
    blend(place['blend'])
    stl.save(place['stl'], stl.whole(parts.printed()))
    glb(place['glb'])
    return place


def mountains(a, b):
    """Returns heights with ridges that branch into finer ones (ridged noise in several octaves)."""
    luck = np.random.default_rng(11)
    total, weight, size = 0.0, 1.0, 3.0
    for _ in range(7):
        grid = luck.random((64, 64))
        x, y = a * size + 3, b * size + 5
        i, j = x.astype(int) % 63, y.astype(int) % 63
        u, v = x % 1, y % 1
        u, v = u * u * (3 - 2 * u), v * v * (3 - 2 * v)
        noise = (grid[j, i] * (1 - u) + grid[j, i + 1] * u) * (1 - v) + (
            grid[j + 1, i] * (1 - u) + grid[j + 1, i + 1] * u
        ) * v
        ridge = (1 - np.abs(2 * noise - 1)) ** 2
        total = total + ridge * weight
        # Fine ridges appear only on high ones, so valleys stay smooth.
        weight = np.clip(ridge * weight * 1.6, 0, 1) * 0.5
        size *= 2.1
    peak = np.exp(-((a - 0.58) ** 2 + (b - 0.42) ** 2) * 7)
    return 500 + 2700 * total * (0.25 + 0.75 * peak) + 1500 * peak


def tiles(folder):
    """Saves elevation tiles of a mountain by a lake."""
    n = 2**ZOOM
    column = lambda lon: (lon + 180) / 360 * n
    row = lambda lat: (1 - np.log(np.tan(np.radians(lat)) + 1 / np.cos(np.radians(lat))) / np.pi) / 2 * n
    out = []
    x0, x1, y0, y1 = column(LAND['west']), column(LAND['east']), row(LAND['north']), row(LAND['south'])
    for y in range(int(y0), int(y1) + 1):
        for x in range(int(x0), int(x1) + 1):
            v, u = np.mgrid[0:256, 0:256] / 256
            a, b = (u + x - x0) / (x1 - x0), (v + y - y0) / (y1 - y0)
            lake = (a - 0.24) ** 2 + (b - 0.74) ** 2 * 1.7 < 0.02
            height = np.where(lake, 900, np.maximum(mountains(a, b), 900))
            code = np.round((height + 32768) * 256).astype(int)
            rgba = np.stack([code >> 16 & 255, code >> 8 & 255, code & 255, code * 0 + 255], 2) / 255
            path = os.path.join(folder, f'{ZOOM}_{x}_{y}.png')
            pictures.write(rgba.astype(np.float32), path)
            out.append({'path': path, 'x': x, 'y': y})
    return {
        'tiles': out,
        'zoom': ZOOM,
        'bbox': LAND,
        'center': {'lat': 46.87, 'lon': -121.75},
        'place_label': 'Silver Peak',
    }


def write(folder):
    os.makedirs(folder, exist_ok=True)
    mascot = [b.moved(0, 0, 40) for b in head('#e07f3a', 14, 'point')]
    body = f.blend(
        6,
        f.egg((0, 0, 20), (13, 11, 20)),
        f.rod((-9, -4, 26), (-17, -8, 14), 4, 3.4),
        f.rod((9, -4, 26), (17, -8, 14), 4, 3.4),
        f.egg((-7, -3, 3), (6.5, 9, 5)),
        f.egg((7, -3, 3), (6.5, 9, 5)),
    )
    mascot.append(f.skin('Body', '#e07f3a', f.above(body), (-24, -16, 0), (24, 16, 44), 0.8))
    mascot.append(ball('Belly', '#f3e8d3', (0, -5.5, 19), (8, 6.5, 12), 32))
    ears = [f.rod((side * 9, 0, 36), (side * 11, 0, 64), 4, 2) for side in (-1, 1)]
    tail = f.rod((0, 13, 12), (0, 21, 47), 3)
    # One foot is slightly higher than the other, as in models made from a photo.
    feet = [f.rod((side * 8, -3, 10), (side * 8, -3, 3.6 + 0.6 * side), 3) for side in (-1, 1)]
    hare = f.above(f.blend(2, f.egg((0, 0, 24), (16, 14, 19)), tail, *ears, *feet))
    horns = [f.rod((side * 40, 0, 180), (side * 60, 0, 330), 20, 10) for side in (-1, 1)]
    # The dog's back is as high as its neck.
    legs = [f.rod((x, y, 24), (x, y, 3), 3) for x in (-5, 5) for y in (-10, 18)]
    chest = f.blend(3, f.egg((0, 4, 32), (9, 22, 9)), f.rod((0, -12, 34), (0, -15, 44), 6.5), *legs)
    dog = f.above(f.blend(2, chest, f.egg((0, -18, 54), (12, 12, 11)), f.egg((0, -30, 51), (5, 6, 4))))
    found = {
        'tower': save(folder, 'tower', tower()),
        'helmet': save(folder, 'helmet', helmet()),
        'dragon': save(folder, 'dragon', helmet(*horns, f.rod((0, -80, 80), (0, -190, 60), 42, 24))),
        'mascot': save(folder, 'mascot', mascot),
        'dog': save(folder, 'dog', [f.skin('Dog', '#c98a4b', dog, (-15, -40, 0), (15, 30, 70), 1)]),
        'hare': save(folder, 'hare', [f.skin('Hare', '#b08a60', hare, (-20, -18, 0), (20, 26, 68), 1)]),
    }
    badge = cake(
        [(star(7, 16, 11), 0, 4, 'Badge', {'top': 0.6}), (circle(5), 4, 6, 'Badge')], {'Badge': '#1f7f80'}
    )
    found['giant'] = save(folder, 'giant', [b.scaled(2.5) for b in tower()])
    found['flower'] = save(folder, 'flower', flower())
    found['badge'] = save(folder, 'badge', badge)
    empty()
    found['land'] = tiles(folder)
    return found
