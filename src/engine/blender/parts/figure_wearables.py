"""Accessories that figures wear on top: scarves, ties, belts, bags, capes, chains and headphones."""

import numpy as np

from figure import solid
from figure.field import settle, slope, smooth_curve, trace, unit
from figure.tailor import rounded
from figure.wearer import check, choice, color, dark, factor, light, wear
from parts.figure_tops import LENGTH

SIZE = factor('size', 'Size', 1.0, 0.8, 1.5)
WHITE, GOLD = '#f4f1ea', '#d8a93a'


@wear(
    'scarf',
    'Scarf',
    'clothes',
    'Wearables',
    '#d9483b',
    factor('thick', 'Thickness', 1.0, 0.6, 1.6),
    color('stripes', 'Stripes', '#f5e9d0'),
)
def scarf(w, thick, stripes):
    f = w.cloth(2.2, low=w.z(0.1), high=w.neck + 9, arm=0.4)
    s = w.size * thick
    P, way = w.neckline(w.cloth(1.9, low=w.z(0.1), high=w.neck, arm=0.4))
    a = np.linspace(0, 2 * np.pi, len(P), endpoint=False)
    out = [
        (
            w.color,
            solid.sweep(
                P + way * 1.0 * s + np.array([0, 0, 1]) * (1.0 + 0.5 * np.sin(a * 2))[:, None],
                2.5 * s,
                12,
                closed=True,
                flat=0.8,
                up=way,
            ),
            'chest',
        )
    ]
    out.append(
        (
            w.color,
            solid.sweep(
                P + way * 1.3 * s - np.array([0, 0, 2.0]), 2.3 * s, 12, closed=True, flat=0.8, up=way
            ),
            'chest',
        )
    )
    c = w.front(f, w.neck - 3)
    x = 4.4 * w.size
    long = w.z(0.9) - w.z(0.28)
    path, n = c.at(np.stack([np.linspace(x, x * 1.15, 16), np.linspace(1, -long, 16)], 1), 1.4 * s)
    out.append((w.color, solid.sweep(path, 3.0 * s, 14, up=n, flat=0.42), 'cloth'))
    for i in (9, 11, 13):
        out.append(
            (
                stripes,
                solid.sweep(
                    np.linspace(path[i], path[i] * 0.6 + path[i + 1] * 0.4, 3),
                    3.15 * s,
                    14,
                    up=n[i],
                    flat=0.46,
                ),
                'cloth',
            )
        )
    for dx in np.linspace(-2.2, 2.2, 5) * s:
        e = path[-1] + (dx, 0, 0)
        out.append(
            (stripes, solid.sweep([e + (0, 0, 0.4), e - (0, 0.2, 2.6 * s)], [0.6 * s, 0.45 * s], 7), 'cloth')
        )
    out.append((w.color, solid.ball(path[1], (2.9 * s, 2.3 * s, 2.6 * s), 14), 'chest'))
    return out


@wear(
    'tie',
    'Tie',
    'clothes',
    'Wearables',
    '#b3263a',
    LENGTH,
    choice('pattern', 'Pattern', 'stripes', plain='Plain', stripes='Stripes'),
)
def tie(w, length, pattern):
    f = w.cloth(2.5, low=w.z(0.0), high=w.neck, arm=0.4, flare=1.2)
    c, s = w.front(f, w.neck - 2), w.size
    L = (w.z(0.9) - w.z(0.2)) * length
    wide = lambda u: (1.2 + 1.9 * u) * s
    o = [(-wide(0), -2 * s), (wide(0), -2 * s), (wide(1), -L + 3 * s), (0, -L), (-wide(1), -L + 3 * s)]
    o = solid.outline(o, 7)
    out = [(w.color, c.patch(o, 0.9, 0.5), 'cloth')]
    knot = np.array([(-2.3, 1.0), (2.3, 1.0), (1.3, -2.6), (-1.3, -2.6)]) * s
    knot = solid.outline(knot, 5)
    out.append((dark(w.color, 0.15), c.patch(knot, 1.7, 0.7), 'cloth'))
    out.append(w.collar(f, w.color, 1.8, 1.2, 0.7))
    if pattern == 'stripes':
        for u in np.arange(0.22, 0.85, 0.17):
            x = wide(u) * 0.86
            out.append(
                (
                    light(w.color, 0.65),
                    c.seam([(-x, -L * u - 1.1 * s), (0, -L * u), (x, -L * u + 1.1 * s)], 0.5),
                    'cloth',
                )
            )
    return [(k, (p - (0, 1.25, 0) if k == light(w.color, 0.65) else p, q), h) for k, (p, q), h in out]


@wear('bow_tie', 'Bow tie', 'clothes', 'Wearables', '#7a2f8f', SIZE, check('dots', 'Dots'))
def bow_tie(w, size, dots):
    f = w.cloth(2.2, low=w.z(0.2), high=w.neck, arm=0.4)
    c, s = w.front(f.whole, w.neck - 2.6), w.size * size
    at = c.at([(0, 0)])[0][0] - (0, 1.2 * s, 0)
    out = [w.collar(f, w.color, 1.8, 1.2, 0.5)]
    for x in (1, -1):
        path = [at + (x * 0.3 * s, 0, 0), at + (x * 2.4 * s, 0, 0), at + (x * 5.6 * s, 0.6, 0)]
        out.append(
            (
                w.color,
                solid.sweep(path, [1.1 * s, 2.2 * s, 3.2 * s], 16, up=(0, 1, 0), flat=0.5, smooth=12),
                'chest',
            )
        )
        if dots:
            for d in ((2.4, 0.8), (4.2, -1.1), (4.5, 1.4)):
                out.append(
                    (
                        WHITE,
                        solid.ball(at + (x * d[0] * s, -(0.7 + 0.18 * d[0]) * s, d[1] * s), 0.68 * s, 10),
                        'chest',
                    )
                )
    out.append((dark(w.color, 0.2), solid.ball(at - (0, 0.3, 0), (1.2 * s, 1.4 * s, 1.5 * s), 14), 'chest'))
    return out


@wear(
    'belt',
    'Belt',
    'clothes',
    'Wearables',
    '#6b4226',
    factor('width', 'Width', 1.0, 0.6, 1.8),
    color('buckle', 'Buckle', GOLD),
    tight=True,
)
def belt(w, width, buckle):
    f = w.cloth(2.6, low=w.z(-0.1), high=w.z(0.8), leg=0.4, legs_join=6, flare=0.5)
    z, s = w.z(0.2), w.size
    wide = 3.4 * s * width
    out = w.band(f, z, w.color, wide, 1.2)
    c = w.front(f, z)
    at, n = c.at([(0, 0)])
    for o, k in (
        (rounded(0, 0, 6.4 * s, wide + 2, 1.0), buckle),
        (rounded(0, 0, 3.6 * s, wide - 1, 0.5), dark(w.color, 0.3)),
    ):
        out.append((k, c.patch(o, 1.3 if k == buckle else 1.75, 0.2), 'cloth'))
    # Attach the belt to the hips. As cloth, it would bend with the thighs.
    return [(tint, part, 'hips') for tint, part, _ in out]


@wear('backpack', 'Backpack', 'clothes', 'Wearables', '#2f8f6b', SIZE, color('pocket', 'Pocket', '#f0b13c'))
def backpack(w, size, pocket):
    s = w.size * size
    z = w.z(0.56)
    at = w.back(z, 1.4)
    o = rounded(0, 0, 17 * s, 21 * s, 5 * s, 8)
    b = solid.slab(o, 0, 8 * s, 3.6 * s)
    stand = lambda q, by=(0, 0, 0): (np.stack([-q[0][:, 0], q[0][:, 2], q[0][:, 1]], 1) + at + by, q[1])
    out = [(w.color, solid.outward(stand(b, (0, -1.5, 0))), 'chest')]
    p = solid.slab(rounded(0, -4.6 * s, 12 * s, 8.6 * s, 2 * s, 6), 0, 3.6 * s, 1.6 * s)
    out.append((pocket, solid.outward(stand(p, (0, 6.4 * s - 1.5, 0))), 'chest'))
    flap = solid.slab(rounded(0, 5.6 * s, 17.6 * s, 8 * s, 3.4 * s, 7), 0, 1.6 * s, 0.8 * s)
    out.append((dark(w.color, 0.2), solid.outward(stand(flap, (0, 7.2 * s - 1.5, 0))), 'chest'))
    out.append((pocket, solid.ball(at + (0, 8.6 * s, 2.6 * s), 1.1 * s, 10), 'chest'))
    out.append(
        (
            dark(w.color, 0.2),
            solid.sweep(
                [at + (-2.4 * s, 1, 9.6 * s), at + (0, 1.4, 13 * s), at + (2.4 * s, 1, 9.6 * s)],
                0.8 * s,
                8,
                smooth=14,
            ),
            'chest',
        )
    )
    f = w.cloth(2.7, low=w.z(0.1), high=w.neck + 4, arm=0.5)
    return out + straps(w, f, dark(w.color, 0.2), z + 8 * s, z - 7 * s)


def straps(w, f, color_, top_, low, wide=1.8):
    """Two straps from the back, over the shoulders and under the arms."""
    r = w.ring(w.z(0.8))[0] * 0.56
    out = []
    y = w.ring(w.z(0.6))[2]
    d = w.ring(w.z(0.6))[1] + 4
    pts = [
        (r * 0.8, y + d, top_),
        (r, y + d * 0.4, w.top + 6),
        (r * 1.05, y - d * 0.3, w.top + 5),
        (r * 1.08, y - d, w.z(0.72)),
        (r * 1.2, y - d, w.z(0.5)),
        (r * 1.75, y - d * 0.3, w.z(0.34)),
        (r * 1.5, y + d, low),
    ]
    path = settle(f, smooth_curve(pts, 48), 9)
    path = settle(f, path, 5)
    n = slope(f, path)
    s = solid.sweep(path + n * 0.5, wide * w.size, 10, up=n, flat=0.45)
    for t in (s, solid.mirrored(s)):
        out.append((color_, t, 'cloth'))
    return out


@wear(
    'cape',
    'Cape',
    'clothes',
    'Wearables',
    '#c4283c',
    factor('length', 'Length', 1.0, 0.4, 1.15),
    factor('width', 'Width', 1.0, 0.6, 1.6),
    color('clasp', 'Clasps', GOLD),
    cape=True,
)
def cape(w, length, width, clasp):
    s = w.size
    f = w.cloth(3.0, low=w.z(-0.2), high=w.neck, arm=0.4)
    P, way = w.neckline(f)
    low = max(w.neck - (w.neck - 3) * length * 0.94, 2)
    n = 49
    v = np.linspace(-1, 1, n)
    y0 = w.ring(w.z(0.9))[2]
    # The cape runs from the neckline over the shoulders, then behind the arms to the hem. Each row is
    # (height, half width, depth, degrees around to the front).
    a = np.arctan2(P[:, 0], P[:, 1] - y0)
    order = np.argsort(a)
    around = np.radians(112) * v
    ring = np.stack([np.interp(around, a[order], P[order, i], period=2 * np.pi) for i in range(3)], 1)
    rows = [ring + (0, 0, 0.6)]
    A = w.fig.A[0]
    deep = lambda z: max(w.ring(q)[1] + w.ring(q)[2] - y0 for q in np.linspace(z, w.top, 6))
    over = np.stack([(A[0] + 1.5) * np.sin(around), y0 + (deep(w.z(0.9)) + 3.5) * np.cos(around)], 1)
    top_ = trace(
        f.whole, np.concatenate([over, np.full((n, 1), w.neck + 14)], 1), np.array([0, 0, -1.0]), far=34
    )[:, 2]
    rows.append(np.concatenate([over, np.clip(top_ + 0.8, w.top - 9 * s, w.neck - 0.5)[:, None]], 1))
    wide = A[0] + 3
    for u, far, out_ in ((0.25, 74, 4.5), (0.55, 62, 9), (0.8, 60, 13), (1.0, 60, 16)):
        z = w.top - 7 * s - (w.top - 7 * s - low) * (u - 0.12) / 0.88
        t = np.radians(far) * v
        x = (wide * (0.94 + 0.2 * u) + 9 * s * u) * width * np.sin(t) / np.sin(np.radians(62))
        y = (
            y0
            + (deep(max(z, w.low)) + 3 + out_ * s) * (0.45 + 0.55 * np.cos(t))
            + 2.4 * s * u * np.cos(v * 14)
        )
        rows.append(np.stack([x, y, np.full(n, z)], 1))
    cloth = smooth_curve(np.array(rows).reshape(len(rows), -1), 30).reshape(30, n, 3)
    out = [(w.color, solid.sheet(cloth, np.full((30, n), 1.5)), 'cape'), w.collar(f, w.color, 2.6, 1.8, 0.4)]
    for i in (0, -1):
        out.append(
            (
                clasp,
                solid.ball(
                    ring[i] + unit((ring[i] - (0, y0, ring[i][2])) * (1, 1, 0)) * 1.2,
                    (1.9 * s, 1.6 * s, 1.9 * s),
                    14,
                ),
                'chest',
            )
        )
    return out


@wear(
    'chain_necklace',
    'Chain necklace',
    'clothes',
    'Wearables',
    GOLD,
    factor('thick', 'Thickness', 1.0, 0.6, 1.8),
    choice('pendant', 'Pendant', 'star', none='None', star='Star', heart='Heart', coin='Coin'),
)
def chain_necklace(w, thick, pendant):
    f = w.cloth(2.3, low=w.z(0.1), high=w.neck + 8, arm=0.4)
    s = w.size
    P, way, _ = w.outline(
        f.piece['trunk'], (0, w.ring(w.neck - 3)[2] + 1, w.neck - 2.6), unit((0, -0.55, 1)), 30
    )
    out = []
    for i, p in enumerate(P):
        t = unit(np.roll(P, -1, 0)[i] - p)
        up = way[i] if i % 2 else np.cross(t, way[i])
        a = np.linspace(0, 2 * np.pi, 12, endpoint=False)[:, None]
        r = np.linalg.norm(np.roll(P, -1, 0)[i] - p) * 0.66
        out.append(
            (
                w.color,
                solid.sweep(
                    p + way[i] * 0.5 + np.cos(a) * t * r + np.sin(a) * up * r * 0.62,
                    max(0.66 * thick * s, 0.48),
                    7,
                    closed=True,
                ),
                'chest',
            )
        )
    if pendant != 'none':
        p = P[np.argmin(P[:, 1] + P[:, 2] * 0.3)] - (0, 0.8, 2.8 * s)
        a = np.linspace(0, 2 * np.pi, 40, endpoint=False)
        o = {
            'star': np.stack([np.sin(a), np.cos(a)], 1)
            * (1 - 0.28 * (1 - np.abs((a * 5 / (2 * np.pi) % 1) * 2 - 1)) * 2 * 0.9)[:, None]
            * 3,
            'heart': np.stack(
                [16 * np.sin(a) ** 3, 13 * np.cos(a) - 5 * np.cos(2 * a) - 2 * np.cos(3 * a) - np.cos(4 * a)],
                1,
            )
            / 6,
            'coin': np.stack([np.sin(a), np.cos(a)], 1) * 2.7,
        }[pendant] * s
        b = solid.slab(o, -0.6, 0.9, 0.5, (0, 0))
        out.append(
            (w.color, solid.outward((np.stack([b[0][:, 0], -b[0][:, 2], b[0][:, 1]], 1) + p, b[1])), 'chest')
        )
    return out


@wear('headphones', 'Headphones', 'clothes', 'Wearables', '#32384a', SIZE, color('pads', 'Pads', '#f06a5a'))
def headphones(w, size, pads):
    a = np.linspace(-np.pi / 2, np.pi / 2, 25)
    path = np.stack([1.22 * np.sin(a), a * 0 + 0.08, -0.08 + 1.42 * np.cos(a) ** 0.9], 1)
    out = [
        w.head(solid.sweep(path, 0.09 * size, 12, up=np.stack([np.sin(a), a * 0, np.cos(a)], 1), flat=0.5))
    ]
    for x in (1, -1):
        cup = solid.lathe([(0.3, 0), (0.36, 0.08), (0.34, 0.22), (0.22, 0.28), (0.01, 0.28)], 32)
        pad = solid.lathe([(0.33, -0.13), (0.38, -0.05), (0.37, 0.05), (0.01, 0.06)], 32)
        for s, c in ((cup, None), (pad, pads)):
            q = s[0] * size
            q = np.stack([q[:, 2] * x, q[:, 0], q[:, 1]], 1) + (1.16 * x, 0.08, -0.14)
            out.append(w.head(solid.outward((q, s[1])), c))
    return out
