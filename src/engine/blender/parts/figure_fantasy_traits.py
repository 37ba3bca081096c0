"""Small features of magical beings: halo, spikes, tentacles, claws, fangs and a third eye."""

import numpy as np
from figure import solid
from figure.face import Canvas, ellipse
from figure.field import slope, smooth_curve, trace, unit
from figure.wearer import both, check, color, factor, grown

SIZE = factor('size', 'Size', 1.0, 0.4, 2.5)


@grown(
    'halo',
    'Halo',
    'Details',
    '#ffd23f',
    SIZE,
    factor('height', 'Height above', 1.0, 0.3, 2.0),
    check('stand', 'Hidden stand'),
    animals=True,
)
def halo(w, size, height, stand):
    a = np.linspace(0, 2 * np.pi, 56, endpoint=False)
    z = 1.22 + 0.3 * height
    r = 0.72 * size
    out = [
        w.head(
            solid.sweep(
                np.stack([r * np.cos(a), 0.1 + r * np.sin(a), z + 0.06 * np.sin(a)], 1),
                0.085,
                14,
                closed=True,
            )
        )
    ]
    if stand:
        # A rod holds the halo up when the figure is printed.
        out.append(
            w.head(
                solid.sweep(
                    [(0, 0.7, 0.7), (0, 0.1 + r + 0.12, 1.0), (0, 0.1 + r, z + 0.06)], 0.05, 8, smooth=10
                )
            )
        )
    return out


def spine_path(w, n):
    """Returns points down the back, on top of a shirt, and their normals."""
    zs = np.linspace(w.neck, w.z(0.06), n)
    f = w.cloth(2.0, low=w.z(-0.2), high=None, arm=0.3)
    P = trace(f, np.stack([zs * 0, zs * 0 + 50, zs], 1), np.array([0, -1.0, 0]))
    return P, slope(f, P)


@grown(
    'spikes_row',
    'Spikes down the back',
    'Details',
    '#7a5a8f',
    SIZE,
    factor('count', 'Spikes', 7, 3, 12, 1),
    align=True,
    look={'turn': 252},
)
def spikes_row(w, size, count):
    P, n = spine_path(w, int(count))
    out = []
    for i, (p, d) in enumerate(zip(P, n)):
        h = 13.5 * w.size * size * (0.5 + 0.55 * np.sin(np.pi * (i + 1) / (count + 1)))
        # The spikes are flat like a dragon's crest. Each begins where the one above it ends.
        r = min(h * 0.6, 0.54 * np.ptp(P[:, 2]) / (count - 1))
        out.append(
            (
                w.color,
                solid.sweep(
                    [p - d * 2, p + d * h * 0.45, p + d * h + (0, 0, h * 0.12)],
                    (r, r * 0.62, 0.8),
                    18,
                    up=(1, 0, 0),
                    flat=0.5,
                    smooth=8,
                ),
                'chest' if p[2] > w.z(0.3) else 'hips',
            )
        )
    return out


@grown(
    'tentacle',
    'Tentacles',
    'Elemental',
    '#7a4fb0',
    SIZE,
    factor('count', 'Tentacles', 4, 1, 6, 1),
    color('cups', 'Suckers', '#e6b3e0'),
    align=True,
)
def tentacle(w, size, count, cups):
    out, s = [], w.size * size
    b = w.back(w.z(0.55), 0.0)
    n = int(count)
    for i in range(n):
        x = 1 if i % 2 else -1
        k = i // 2
        e = np.array([x * (16 + 7 * k), 20 - 3 * k, 22 - 22 * k]) * s
        curl = np.array([x * 6, -3, 5 if k < 2 else -5]) * s
        P = smooth_curve(
            [
                b + (x * 2.5, -2, 3 - 4 * k),
                b + e * (0.4, 0.9, 0.2),
                b + e,
                b + e + curl,
                b + e + curl * (0.2, 1.4, 2.0),
            ],
            34,
        )
        r = np.linspace(3.4, 0.7, 34) * s**0.8
        out.append((w.color, solid.sweep(P, r, 14), 'chest'))
        t, side, up = solid.frames(P)
        for j in range(7, 33, 3):
            d = unit(np.array([0, -1.0, -0.4]) - t[j] * (t[j] @ (0, -1.0, -0.4)))
            out.append((cups, solid.ball(P[j] + d * r[j] * 0.9, max(r[j] * 0.42, 0.6), 8), 'chest'))
    return out


@grown('claws', 'Claws', 'Details', '#2f2a35', SIZE, align=True, form='arms')
def claws(w, size):
    out = []
    h = w.h
    a, t, n = w.fig.palm
    for i, length in enumerate((6.4, 7.2, 6.6, 5.2)):
        p = w.fig.A[2] + h * (a * (7.4 + length) + t * (2.75 - 1.85 * i) + n * 0.9)
        # A curved claw: thick where it grows out of the finger, and bent towards the palm.
        fan = t * (1.5 - i) * 0.55
        bow = [p - a * 0.9 * h - n * 0.8 * h]
        bow += [
            p + h * size * (a * u + n * v + fan * u)
            for u, v in ((1.0, -1.0), (3.2, -0.8), (5.2, 0.9), (6.4, 2.4))
        ]
        out += both(
            w.color, 'tip', solid.sweep(bow, np.array([0.95, 1.08, 0.85, 0.62, 0.42]) * h, 14, smooth=24)
        )
    p = w.fig.A[2] + h * (a * 7.6 + t * 6.4 + n * 1.9)
    out += both(
        w.color,
        'thumb',
        solid.sweep(
            [p - a * h - n * 0.4 * h, p + h * size * (a * 1.6 + t * 1.6), p + h * size * (a * 4.8 + t * 1.8)],
            np.array([0.95, 1.0, 0.45]) * h,
            14,
            smooth=14,
        ),
    )
    return out


@grown('fangs', 'Fangs', 'Details', '#fdfcf8', SIZE, align=True)
def fangs(w, size):
    k = Canvas(w.fig.skin('head'), w.fig.c, w.fig.w, tall=w.fig.tall)
    v = w.fig.spec['mouth'] - 0.02
    out = []
    for x in (1, -1):
        P = k.at(
            [(x * 0.17, v + 0.03), (x * 0.17, v - 0.04 * size), (x * 0.16, v - 0.15 * size)],
            [0.02, 0.045, 0.03],
        )[0]
        out.append(
            (
                w.color,
                solid.sweep(
                    P, np.maximum(np.array([0.05, 0.042, 0.014]) * w.fig.w * size**0.6, 0.5), 12, smooth=10
                ),
                'head',
            )
        )
    return out


@grown('third_eye', 'Third eye', 'Details', '#8a3ffc', SIZE, color('rim', 'Lids', '#d8a93a'), align=True)
def third_eye(w, size, rim):
    k = Canvas(w.fig.skin('head'), w.fig.c, w.fig.w, tall=w.fig.tall)
    c = np.array([0, 0.42])
    a = np.linspace(0, 2 * np.pi, 40, endpoint=False)
    o = np.stack([np.cos(a) * 0.25, np.sin(a) * 0.155 * np.abs(np.sin(a)) ** 0.25], 1) * size
    out = [
        ('#fdfcf8', k.sticker(o + c, 0.02, 0.03), 'head'),
        (w.color, k.sticker(ellipse(c, np.array([0.11, 0.11]) * size), 0.045, 0.035), 'head'),
    ]
    out.append(('#17110f', k.sticker(ellipse(c, np.array([0.05, 0.085]) * size), 0.07, 0.02), 'head'))
    out.append((rim, solid.sweep(k.at(o * 1.06 + c, 0.02)[0], 0.035 * w.fig.w, 10, closed=True), 'head'))
    return out
