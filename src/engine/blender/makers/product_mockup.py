"""Takes photos of products with the owner's logo on them, for listings."""

import os

import numpy as np
from kit.cake import cake
from kit.outline import circle, curve, half, rect, stroke
from kit.place import moved, turned
from kit.solid import cup, lathe, tube
from kit.work import diff, move, offset, union
from scene import parts

from .shared import pictures, stage
from .shared.answer import form_values, file_entry, only_files

NAMES = {
    'mug': 'Mug',
    't_shirt': 'T-shirt',
    'tote_bag': 'Tote bag',
    'phone_case': 'Phone case',
    'poster_frame': 'Framed poster',
    'business_cards': 'Business cards',
    'water_bottle': 'Water bottle',
    'box': 'Gift box',
}


def run(params, out, say):
    p = form_values(params)
    say('Preparing your artwork')
    art, shape = stage.artwork(p.image, p.knockout)
    say('Building the product')
    views = PRODUCTS[p.product](p, art, shape)
    px = int(p.px)
    high = px if p.format == 'square' else px * 5 // 4
    chosen = parts.every()
    files = []
    count = int(p.angles)
    for i, view in enumerate(views[:count], 1):
        say(f'Taking photo {i} of {count}')
        path = os.path.join(out, f'{p.product} {i}.png')
        stage.photo(chosen, path, p.background, view, px, high, 72)
        files.append(file_entry(path, f'Photo {i}'))
    name = NAMES[p.product]
    return only_files(
        f'{name} mockup',
        f'{count} photos, {px} × {high} pixels, ready for your listing.',
        files,
        files[0]['path'],
    )


def fitted(shape, wide, high, percent):
    """Returns width and height of the artwork in a printable area."""
    k = min(wide, high * shape) * percent / 100
    return k, k / shape


def placed(bodies, finish='matte'):
    return [pictures.shown(b, finish) for b in bodies]


def mug(p, art, shape):
    r = 41.0
    outside = [(r - 4, 0), (r - 0.9, 1.6), (r, 6), *[(r, z) for z in range(12, 96, 12)], (r, 95)]
    body = lathe('Mug', p.product_color, cup(outside, 3.6), 128)
    handle = tube(
        'Mug',
        p.product_color,
        curve([(r - 2, 0, 78), (r + 18, 0, 80), (r + 27, 0, 58), (r + 20, 0, 32), (r - 2, 0, 20)], 12),
        [5.4, 4.8, 5.4],
        24,
    )
    handle = handle.scaled(1, 1.35, 1)
    placed([body, handle], 'shiny')
    w, h = fitted(shape, 84, 74, p.art_size)

    def place(x, y):
        a = -np.pi / 2 + 0.05 + x / r
        return np.column_stack([(r + 0.12) * np.cos(a), (r + 0.12) * np.sin(a), 49 + y])

    stage.printed(art, place, w, h, gloss=0.15)
    return (8, 10), (-20, 18), (30, 26)


def folds(points, seed=3):
    """Returns the heights of soft cloth: slow waves, slanted like hanging folds."""
    x, y = points[:, 0], points[:, 1]
    rng = np.random.default_rng(seed)
    out = np.zeros(len(x))
    for k in range(7):
        a = rng.uniform(-0.9, 0.9)
        size = rng.uniform(50, 150)
        out += np.sin((x * np.cos(a) + y * np.sin(a)) / size * 2 * np.pi + rng.uniform(0, 6)) * size / 150
    return out * 1.5


def cloth(region, name, color, high, reach):
    """Returns a flat piece of cloth with puffed edges and folds, and the function that gives the height of
    its surface."""

    def top(x, y, d):
        u = np.clip(d / reach, 0, 1)
        return high * np.sqrt(u * (2 - u)) + folds(np.column_stack([x, y])) * u

    body = cake([(region, 0, 2, name, {'lift': top, 'reach': reach, 'grid': 7})], {name: color})
    return body, lambda x, y: 2 + high + folds(np.column_stack([x, y]))


def t_shirt(p, art, shape):
    """The shirt lies flat, as in many shops' photos."""
    outline = half(
        [
            (0, 300),
            (52, 318, 1),
            (86, 326),
            (120, 314),
            (176, 288),
            (262, 186, 1),
            (206, 138, 1),
            (168, 176, 1),
            (163, 40),
            (166, -176, 1),
            (0, -180),
        ],
        10,
    )
    body, top = cloth(outline, 'Shirt', p.product_color, 9, 40)
    neck = curve([(-86, 326), (-62, 284), (0, 262), (62, 284), (86, 326)], 14)
    collar = cake([(stroke(neck, 15), 8, 14, 'Collar', {'top': 3})], {'Collar': p.product_color})
    inside = cake(
        [
            (
                stroke(np.array(curve([(-74, 322), (-40, 300), (0, 292), (40, 300), (74, 322)], 12)), 34),
                9,
                11.6,
                'Inside',
                {'top': 2},
            )
        ],
        {'Inside': darker(p.product_color)},
    )
    placed([*body, *collar, *inside])
    w, h = fitted(shape, 230, 260, p.art_size)
    cloth_print(art, top, w, h, 0, 90 - max(0, h - 200) / 2)
    return (0, 70), (-14, 48), (10, 55)


def darker(color, k=0.8):
    return '#' + ''.join(f'{round(int(color[i : i + 2], 16) * k):02x}' for i in (1, 3, 5))


def cloth_print(art, top, w, h, x0, y0):
    stage.printed(
        art,
        lambda x, y: np.column_stack([x + x0, y + y0, top(x + x0, y + y0) + 0.7]),
        w,
        h,
        gloss=0.7,
        steps=(60, 60),
    )


def tote_bag(p, art, shape):
    body, top = cloth(rect(360, 400, 16), 'Bag', p.product_color, 12, 45)
    seam = cake([(move(rect(350, 26, 5), 0, 186), 12, 17, 'Hem', {'top': 2})], {'Hem': p.product_color})
    out = [*body, *seam]
    for y, tint in ((0, p.product_color), (12, darker(p.product_color, 0.9))):
        path = curve(
            [
                (-90, 180),
                (-92, 290 + y),
                (-60, 370 + y),
                (0, 392 + y),
                (60, 370 + y),
                (92, 290 + y),
                (90, 180),
            ],
            12,
        )
        out += cake(
            [(stroke(path, 24), 3 if y else 6, 8 if y else 12, f'Handle {y}', {'top': 2})],
            {f'Handle {y}': tint},
        )
    placed(out)
    w, h = fitted(shape, 270, 290, p.art_size)
    cloth_print(art, top, w, h, 0, -20)
    return (0, 70), (-16, 48), (12, 54)


def phone_case(p, art, shape):
    """The case leans back slightly, and its back faces the viewer."""
    wide, high, deep = 76.0, 154.0, 10.5
    back = rect(wide, high, 13)
    island = move(rect(34, 36, 8), -15, 53)
    layers = [
        (back, 0, deep, 'Case', {'top': 2.4, 'foot': 1}),
        (offset(island, 1.6), deep, deep + 1, 'Case', {'top': 0.6}),
        (island, deep - 1.5, deep + 2, None),
        (island, deep - 1.6, deep - 0.3, 'Camera', {'top': 0.4}),
    ]
    for x, y in ((-23, 61), (-23, 45), (-7, 53)):
        layers.append((move(circle(6.4), x, y), deep - 0.3, deep + 1.2, 'Rings', {'top': 0.4}))
        layers.append((move(circle(4.9), x, y), deep + 0.4, deep + 1.25, 'Lenses'))
    case = cake(
        layers, {'Case': p.product_color, 'Camera': '#2a2b30', 'Rings': '#6b6e76', 'Lenses': '#0c0d12'}
    )
    lean = 80
    up = np.array([0, np.cos(np.radians(lean)), np.sin(np.radians(lean))])
    out = np.array([0, -np.sin(np.radians(lean)), np.cos(np.radians(lean))])
    case = moved(turned(case, 'x', lean), 0, 0, up[2] * high / 2)
    placed(case, 'silk')
    w, h = fitted(shape, 60, 84, p.art_size)
    at = np.array([0, 0, up[2] * high / 2]) - up * 22 + out * (deep + 0.08)
    stage.printed(art, stage.flat(at, (1, 0, 0), up), w, h, steps=(1, 1), gloss=0.3)
    return (14, 8), (-32, 12), (34, 20)


def poster_frame(p, art, shape):
    wide, high = (420.0, 594.0) if shape < 1.15 else (594.0, 420.0)
    frame = union(rect(wide + 36, high + 36))
    layers = [
        (frame, 0, 6, 'Frame'),
        (diff(frame, rect(wide, high)), 6, 24, 'Frame', {'top': 2}),
        (rect(wide, high), 6, 7, 'Paper'),
    ]
    made = cake(
        layers, {'Frame': p.product_color if p.product_color != '#ffffff' else '#c79a68', 'Paper': '#fdfdfb'}
    )
    lean = 84
    up = np.array([0, np.cos(np.radians(lean)), np.sin(np.radians(lean))])
    out = np.array([0, -np.sin(np.radians(lean)), np.cos(np.radians(lean))])
    middle = np.array([0, 0, up[2] * (high + 36) / 2])
    placed(moved(turned(made, 'x', lean), 0, 0, middle[2]), 'silk')
    w, h = fitted(shape, wide, high, min(p.art_size, 100))
    stage.printed(art, stage.flat(middle + out * 7.3, (1, 0, 0), up), w, h, steps=(1, 1), gloss=0.6)
    return (10, 6), (-28, 8), (30, 14)


def business_cards(p, art, shape):
    """A stack of cards, and two more in front of it."""
    wide, high = 88.9, 50.8
    rng = np.random.default_rng(2)
    tops = []

    def card(x, y, z, turn, tilt=0.0):
        body = cake([(rect(wide, high, 1.2), 0, 0.45, 'Card')], {'Card': p.product_color})
        body = moved(turned(turned(body, 'x', tilt), 'z', turn), x, y, z)
        a, b = np.radians(turn), np.radians(tilt)
        right = np.array([np.cos(a), np.sin(a), 0])
        up = np.array([-np.sin(a) * np.cos(b), np.cos(a) * np.cos(b), np.sin(b)])
        tops.append((np.array([x, y, z]) + np.cross(right, up) * 0.52, right, up))
        return body

    out = []
    for i in range(26):
        out += card(rng.normal(0, 0.35), rng.normal(0, 0.35) + 22, i * 0.47, rng.normal(0, 0.5))
    tops[:-1] = []
    out += card(-50, -44, 0, 12)
    out += card(50, -56, 0.6, -9)
    placed(out)
    w, h = fitted(shape, wide - 10, high - 8, p.art_size)
    for at, right, up in tops:
        stage.printed(art, stage.flat(at, right, up), w, h, steps=(1, 1), gloss=0.6)
    return (10, 42), (-24, 30), (20, 60)


def water_bottle(p, art, shape):
    r = 36.0
    shoulder = curve([(r, 160), (r, 172), (r - 3, 188), (r - 12, 200), (22, 208)], 8)[8:]
    profile = [(0, 0), (r - 3, 0), (r, 3), *shoulder, (22, 214), (0, 214)]
    body = lathe('Bottle', p.product_color, profile, 128)
    cap = lathe('Cap', '#2b2d33', [(0, 212), (23.5, 212), (24.5, 213), (24.5, 236), (22, 240), (0, 240)], 96)
    loop = tube(
        'Cap',
        '#2b2d33',
        curve([(-17, 0, 236), (-15, 0, 252), (0, 0, 259), (15, 0, 252), (17, 0, 236)], 10),
        3.2,
        16,
    )
    placed([body, cap, loop], 'silk')
    w, h = fitted(shape, 62, 120, p.art_size)

    def place(x, y):
        a = -np.pi / 2 + x / r
        return np.column_stack([(r + 0.12) * np.cos(a), (r + 0.12) * np.sin(a), 102 + y])

    stage.printed(art, place, w, h, gloss=0.3)
    return (4, 8), (-26, 12), (24, 20)


def box(p, art, shape):
    w0, d0, h0 = 180.0, 140.0, 72.0
    body = cake(
        [(rect(w0, d0, 1), 0, h0, 'Box'), (rect(w0 + 4, d0 + 4, 1.4), h0 - 26, h0 + 2, 'Lid', {'top': 0.8})],
        {'Box': p.product_color, 'Lid': p.product_color},
    )
    placed(body)
    w, h = fitted(shape, w0 - 30, d0 - 26, p.art_size)
    stage.printed(art, stage.flat((0, 0, h0 + 2.1), (1, 0, 0), (0, 1, 0)), w, h, steps=(1, 1), gloss=0.6)
    w, h = fitted(shape, w0 - 40, h0 - 34, p.art_size)
    stage.printed(
        art,
        stage.flat((0, -d0 / 2 - 0.1, (h0 - 26) / 2), (1, 0, 0), (0, 0, 1)),
        w,
        h,
        steps=(1, 1),
        gloss=0.6,
    )
    return (22, 36), (-30, 26), (4, 58)


PRODUCTS = {
    'mug': mug,
    't_shirt': t_shirt,
    'tote_bag': tote_bag,
    'phone_case': phone_case,
    'poster_frame': poster_frame,
    'business_cards': business_cards,
    'water_bottle': water_bottle,
    'box': box,
}
