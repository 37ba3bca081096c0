"""Bases for figures. Their top is at height 0, where the feet are."""

import numpy as np

from figure import solid
from figure.field import unit
from figure.tailor import rounded
from figure.wearer import choice, color, dark, factor, light, wear
from kit.outline import circle, voronoi
from kit.solid import slab
from kit.text import text as lettering
from kit.work import box
from parts.figure_scifi import reach
from parts.figure_weapons import crystal
from parts.settings import any_font, text

GOLD = '#f0b13c'

SIZE = factor('size', 'Size', 1.0, 0.8, 1.8)
HEIGHT = factor('height', 'Height', 6.0, 3.0, 16.0, 0.5)


def base(id, name, tint, *settings, **k):
    return wear(id, name, 'bases', None, tint, *settings, kind='base', **k)


def turned(r, high, edge=1.4, sides=96, shape=None):
    """A disc with a rounded upper edge and a step at its bottom."""
    p, f = solid.lathe(
        [
            (r, -high),
            (r, -high + 1.2),
            (r * 0.975, -high + 1.5),
            (r * 0.95, -edge),
            (r * 0.95 - edge * 0.35, -edge * 0.3),
            (r * 0.95 - edge, 0),
            (0.01, 0),
        ],
        sides,
    )
    if shape is not None:
        a = np.arctan2(p[:, 1], p[:, 0])
        p = p * np.stack([shape(a)] * 2 + [a * 0 + 1], 1)
    return p, f


def poly(n):
    return lambda a: np.cos(np.pi / n) / np.cos((a + np.pi / n) % (2 * np.pi / n) - np.pi / n) * 1.1


@base('base_round', 'Round base', '#3a3f4c', SIZE, HEIGHT, color('ring', 'Ring', '#d8a93a'))
def base_round(w, size, height, ring):
    r = reach(w) * size
    return [
        (w.color, turned(r, height), 'base'),
        (
            ring,
            solid.lathe(
                [
                    (r * 0.93, -height * 0.62),
                    (r * 0.985, -height * 0.62),
                    (r * 0.985, -height * 0.4),
                    (r * 0.93, -height * 0.4),
                ],
                96,
                closed=True,
            ),
            'base',
        ),
    ]


@base('base_hex', 'Hexagon base', '#4b5a78', SIZE, HEIGHT, color('ring', 'Tiles', '#6f83a8'))
def base_hex(w, size, height, ring):
    r = reach(w) * size
    out = [(w.color, turned(r, height, 1.0, 96, poly(6)), 'base')]
    k = r * 0.30
    for i in range(-2, 3):
        for j in range(-2, 3):
            x, y = k * 1.5 * i, k * np.sqrt(3) * (j + i / 2)
            if np.hypot(x, y) > r * 0.80 or (np.hypot(x, y) > r * 0.55 and (i + j) % 2):
                continue
            a = np.radians(np.arange(6) * 60)
            o = np.stack([x + k * 0.92 * np.cos(a), y + k * 0.92 * np.sin(a)], 1)
            out.append(
                (
                    ring,
                    solid.slab(
                        solid.outline(o, 4),
                        -1.2,
                        0.5,
                        0.3,
                    ),
                    'base',
                )
            )
    return out


def land(w, size, height, rough, seed, sides=64, rings=18, flat=0.45):
    """A piece of ground with an uneven outline and top. It is level where the figure stands."""
    r = reach(w) * size
    rng = np.random.default_rng(seed)
    ph, a = rng.uniform(0, 6.28, 8), np.linspace(0, 2 * np.pi, sides, endpoint=False)
    edge = r * (
        1.05 + 0.05 * np.sin(2 * a + ph[0]) + 0.04 * np.sin(3 * a + ph[1]) + 0.03 * np.sin(5 * a + ph[2])
    )
    hill = lambda x, y: (
        np.sin(x / r * 4 + ph[3]) * np.sin(y / r * 3.4 + ph[4])
        + 0.5 * np.sin(x / r * 8 + ph[5]) * np.sin(y / r * 9 + ph[6])
    )
    rows = [
        np.stack([edge * np.cos(a), edge * np.sin(a), a * 0 - height], 1),
        np.stack([edge * 1.02 * np.cos(a), edge * 1.02 * np.sin(a), a * 0 - height * 0.55], 1),
    ]
    for u in np.linspace(1, 0.03, rings):
        x, y = edge * u * np.cos(a), edge * u * np.sin(a)
        t = np.clip((u - flat) / (1 - flat), 0, 1)
        z = rough * hill(x, y) * np.sin(np.pi * t) * 1.2 - height * 0.38 * t**3
        rows.append(np.stack([x, y, np.maximum(z, -height + 1.2)], 1))
    return solid.grid(np.array(rows)), r, rng


@base('base_rocky', 'Rocky base', '#8b8f98', SIZE, HEIGHT, factor('rocks', 'Rocks', 7, 0, 14, 1))
def base_rocky(w, size, height, rocks):
    s, r, rng = land(w, size, height, 1.3, 3)
    out = [(w.color, s, 'base')]
    for i in range(int(rocks)):
        a, u = 2.4 * i + 0.6, rng.uniform(0.76, 0.95)
        k = rng.uniform(0.10, 0.2) * r
        p, f = solid.ball((0, 0, 0), 1, 9)
        p = p * (1 + rng.uniform(-0.2, 0.2, (len(p), 1))) * k * np.array([1.15, 1, 0.85])
        out.append(
            (
                dark(w.color, rng.uniform(0, 0.2)),
                (p + (r * u * np.cos(a), r * u * np.sin(a), -0.4 * k), f),
                'base',
            )
        )
    return out


@base(
    'base_grass',
    'Grassy base',
    '#6fae4f',
    SIZE,
    HEIGHT,
    factor('flowers', 'Flowers', 6, 0, 14, 1),
    color('earth', 'Earth', '#8a5f3c'),
)
def base_grass(w, size, height, flowers, earth):
    s, r, rng = land(w, size, height, 0.8, 5)
    p, f = s
    out = [(earth, (p * (0.985, 0.985, 1) - (0, 0, 1) * (p[:, 2:] > -height + 0.1) * 0.9, f), 'base')]
    # The turf hangs over the edge in soft scallops.
    a = np.linspace(0, 2 * np.pi, 96, endpoint=False)
    q, _ = land(w, size, height, 0.8, 5, sides=96)[0]
    rows = q[:-2].reshape(-1, 96, 3).copy()
    rows[0, :, 2] = -height * (0.78 + 0.12 * np.cos(11 * a))
    rows[1, :, 2] = -height * 0.5
    rows[:2, :, :2] *= 1.025
    rows[2:, :, 2] += 0.4 * (np.arange(2, len(rows))[:, None] < len(rows) * 0.4)
    out.append((w.color, solid.grid(rows), 'base'))
    for i in range(26):
        t, u = rng.uniform(0, 6.28), rng.uniform(0.7, 0.93)
        c = np.array([r * u * np.cos(t), r * u * np.sin(t), -0.14 * height])
        for k in range(3):
            d = np.array([rng.uniform(-1, 1), rng.uniform(-1, 1), 0]) * 1.4
            h = rng.uniform(3.5, 6)
            out.append(
                (
                    light(w.color, 0.14 * k),
                    solid.sweep(
                        [c + d * 0.4 - (0, 0, 1.5), c + d + (0, 0, h * 0.6), c + d * 2.2 + (0, 0, h)],
                        (1.05, 0.95, 0.55),
                        7,
                        smooth=6,
                    ),
                    'base',
                )
            )
    for i in range(int(flowers)):
        t = 2.4 * i + 0.9
        u = rng.uniform(0.72, 0.9)
        c = np.array([r * u * np.cos(t), r * u * np.sin(t), 3.6 + rng.uniform(-0.5, 1)])
        tint = ('#ffffff', '#f6d365', '#ef7fb0', '#9a8cf0')[i % 4]
        out.append((dark(w.color, 0.2), solid.sweep([c - (0, 0, 6), c], 0.7, 8), 'base'))
        for k in range(5):
            b = 2 * np.pi * k / 5
            out.append(
                (tint, solid.ball(c + (1.5 * np.cos(b), 1.5 * np.sin(b), 0.2), (1.15, 1.15, 0.75), 8), 'base')
            )
        out.append(
            (
                '#e08a2e' if tint != '#f6d365' else '#7a4a22',
                solid.ball(c + (0, 0, 0.5), (0.95, 0.95, 0.8), 8),
                'base',
            )
        )
    return out


@base('base_lava', 'Lava base', '#3a3034', SIZE, HEIGHT, color('lava', 'Lava', '#ff7a2e'))
def base_lava(w, size, height, lava):
    r = reach(w) * size
    out = [(lava, turned(r * 0.985, height - 0.2, 1.2), 'base')]
    # A crust of cooled rock lies on the lava: one plate below the feet, surrounded by smaller ones.
    edge = circle(r * 0.95, 64)
    spots = [
        (r * far * np.cos(t), r * far * np.sin(t))
        for far, n in ((0.66, 9), (0.88, 13))
        for t in (np.arange(n) + 0.3 * np.sin(np.arange(n) * 2.3)) / n * 2 * np.pi
    ]
    for i, cell in enumerate(voronoi([(0, 0), *spots], edge, 0.05 * r)):
        # The rock is level below the feet.
        high = 0 if i < 10 else 0.4 + 1.3 * (i * 0.37 % 1)
        crust = slab('rock', '', [cell], -1.5, high, top=0.5)
        out.append((dark(w.color, 0.12 * (i % 3)), (crust.points, crust.triangles()), 'base'))
    return out


@base('base_cloud', 'Cloud base', '#f6f9fd', SIZE, factor('puffs', 'Puffs', 9, 6, 14, 1))
def base_cloud(w, size, puffs):
    r = reach(w) * size
    high = 13.0
    out = [(w.color, turned(r * 0.92, high * 0.8, 3.0), 'base')]
    n = int(puffs)
    for i in range(n):
        a = 2 * np.pi * i / n
        k = r * (0.30 + 0.07 * np.sin(i * 2.4)) * (9 / n) ** 0.4
        p, f = solid.ball((r * 0.86 * np.cos(a), r * 0.86 * np.sin(a), -high * 0.42), (k, k, k * 0.85), 22)
        p = p.copy()
        p[:, 2] = np.maximum(p[:, 2], -high * 0.8)
        out.append((w.color, (p, f), 'base'))
    return out


@base(
    'base_crystal',
    'Crystal base',
    '#5a4a78',
    SIZE,
    HEIGHT,
    color('crystals', 'Crystals', '#7fe0ff'),
    factor('count', 'Crystals', 9, 3, 16, 1),
)
def base_crystal(w, size, height, crystals, count):
    s, r, rng = land(w, size, height, 1.0, 9)
    out = [(w.color, s, 'base')]
    for i in range(int(count)):
        # The tall crystals stand behind the figure.
        a = np.pi / 2 + (i - (count - 1) / 2) * 5.2 / count
        back = np.sin(a)
        c = np.array([r * 0.86 * np.cos(a), r * 0.86 * np.sin(a), -0.45 * height])
        h = (9 + 13 * max(back, 0) + rng.uniform(-2, 3)) * size
        way = unit((0.5 * np.cos(a), 0.5 * np.sin(a), 1.6))
        out.append(
            (
                crystals if i % 3 else light(crystals, 0.4),
                crystal(c, h, 2.2 + 0.09 * h, way, flat=0.95),
                'base',
            )
        )
        out.append(
            (
                light(crystals, 0.25),
                crystal(
                    c + (rng.uniform(-3, 3), rng.uniform(-3, 3), 0),
                    h * 0.5,
                    1.8 + 0.05 * h,
                    unit(way + rng.uniform(-0.3, 0.3, 3)),
                    flat=0.95,
                ),
                'base',
            )
        )
    return out


@base(
    'base_nameplate',
    'Nameplate base',
    '#2f3340',
    text('text', 'Name', 'HERO', 24, placeholder='e.g. Sir Pip'),
    any_font('font', 'Font', 'luckiest-guy'),
    choice('shape', 'Shape', 'round', round='Round', rect='Rectangle'),
    factor('height', 'Height', 9.0, 6.0, 14.0, 0.5),
    look={'tilt': 26, 'turn': 12},
)
def base_nameplate(w, text, shape, height, **k):
    r = reach(w)
    high = height - 2.6
    words = lettering(text.strip() or ' ', high, k['font']) if text.strip() else []
    out = []
    span = 0.0
    if len(words):
        x0, y0, x1, y1 = box(words)
        low, top = np.array((x0, y0)), np.array((x1, y1))
        span = float(top[0] - low[0])
    if shape == 'rect':
        half = max(r, span / 2 + 4)
        out.append(
            (
                w.color,
                solid.moved(
                    solid.slab(rounded(0, 0, 2 * half, 2 * r * 0.9, 4, 8), 0, height, 1.2), (0, 0, -height)
                ),
                'base',
            )
        )
        far = r * 0.9
    else:
        r = max(r, span / 2.1)
        out.append((w.color, turned(r, height, 1.2), 'base'))
        far = r * 0.965
    if len(words):
        b = slab('letters', GOLD, words, 0, 2.0)
        p = b.points.copy()
        p[:, :2] -= (low + top) / 2
        if shape == 'rect':
            q = np.stack([p[:, 0], -far - p[:, 2] + 0.9, p[:, 1] - height / 2 + 0.1], 1)
        else:
            # Bend the text around the front of the disc.
            a = p[:, 0] / far
            d = far + p[:, 2] - 1.0
            q = np.stack([d * np.sin(a), -d * np.cos(a), p[:, 1] - height / 2 + 0.1], 1)
        t = b.triangles()
        out.append((GOLD, solid.outward((q, np.concatenate([t, t[:, 2:]], 1))), 'base'))
    return out
