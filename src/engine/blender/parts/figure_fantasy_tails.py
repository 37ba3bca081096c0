"""Tails, from a cat's to a mermaid's."""

import numpy as np
from figure import solid
from figure.field import mesh, smax, smin, smooth_curve, trace, unit
from figure.wearer import color, factor, grown, light

SIZE = factor('size', 'Size', 1.0, 0.4, 2.5)


def tail_root(w):
    if w.fig.four_legs:
        return np.array(w.fig.a['tail'][0], float)
    z = w.z(0.06)
    wide, deep, y = w.ring(z)
    return np.array([0, y + deep * 0.8, z])


def tail(w, path, radii):
    """Returns the tail as a (color, solid, bone) tuple, and 32 points along it."""
    s = w.size
    P = smooth_curve(tail_root(w) + np.array([(0, 0, 0), *path], float) * s, 32)
    return (w.color, solid.sweep(P, smooth_curve(np.array(radii, float) * s, 32).clip(0.25), 16), 'hips'), P


@grown('tail_cat', 'Cat tail', 'Tails', '#3b3340', SIZE, color('tip', 'Tip', '#f4f1ea'))
def tail_cat(w, size, tip):
    path = np.array([(0, 8, -3), (1, 17, 4), (-1, 20, 17), (3, 26, 28), (9, 28, 32)]) * size
    a, P = tail(w, path, np.array([2.0, 2.0, 1.9, 1.8, 1.8, 1.5]) * size**0.5)
    return [a, (tip, solid.sweep(P[25:], np.linspace(2.0, 1.7, 7) * w.size * size**0.5, 16), 'hips')]


@grown('tail_fox', 'Fox tail', 'Tails', '#e0672b', SIZE, color('tip', 'Tip', '#fbf1e4'))
def tail_fox(w, size, tip):
    path = np.array([(0, 9, -4), (4, 23, -5), (10, 36, 5), (11, 41, 21), (5, 41, 37)]) * size
    radii = np.array([2.2, 4.6, 8.2, 9.2, 6.4, 0.4]) * size
    a, P = tail(w, path, radii)
    t = smooth_curve(radii * w.size, 32).clip(0.25)
    b = np.linspace(0, 2 * np.pi, 24, endpoint=False)
    zig = 1.04 + 0.04 * np.cos(6 * b)
    return [
        a,
        (
            tip,
            solid.sweep(P[23:], t[23:] + 0.35, shape=np.stack([np.cos(b), np.sin(b)], 1) * zig[:, None]),
            'hips',
        ),
    ]


@grown('tail_dragon', 'Dragon tail', 'Tails', '#4fae7b', SIZE, color('spikes', 'Spikes', '#f2a24a'))
def tail_dragon(w, size, spikes):
    path = np.array([(0, 12, -7), (3, 29, -17), (9, 46, -19), (16, 58, -7), (16, 60, 9), (9, 54, 20)]) * size
    a, P = tail(w, path, np.array([6.4, 5.8, 4.8, 3.6, 2.6, 1.8, 1.0]) * size**0.7)
    out = [a]
    for i in range(3, 30, 4):
        r = np.interp(i, [0, 31], [6.2, 1.2]) * w.size * size**0.7
        t = unit(P[i + 1] - P[i - 1])
        up = unit(np.array([0, 0, 1.0]) - t * t[2])
        out.append(
            (
                spikes,
                solid.sweep(
                    [P[i] + up * r * 0.5, P[i] + up * r * 1.9 + t * r * 0.7], (r * 0.62, 0.25), 10, up=t
                ),
                'hips',
            )
        )
    e, t = P[-1], unit(P[-1] - P[-3])
    k = size * w.size
    leaf = solid.sweep(
        [e - t * 2 * k, e + t * 3.5 * k, e + t * 12 * k],
        (1.2 * k, 4.6 * k, 0.5),
        14,
        up=(0, 0, 1),
        flat=0.32,
        smooth=16,
    )
    return [*out, (spikes, leaf, 'hips')]


@grown('tail_devil', 'Devil tail', 'Tails', '#c2263f', SIZE, look={'turn': 278})
def tail_devil(w, size):
    path = (
        np.array([(0, 7, -3), (3, 17, -8), (9, 25, -7), (13, 29, 2), (10, 30, 13), (4, 30, 22), (7, 32, 31)])
        * size
    )
    a, P = tail(w, path, np.array([2.6, 2.4, 2.1, 1.9, 1.7, 1.6, 1.5, 1.4]) * size**0.4)
    t = unit(P[-1] - P[-3])
    side = unit(np.cross(t, (0.6, 0.8, 0.1)))
    half = np.array([(-1.6, 0), (-4.4, 6.4), (0.6, 5), (4.6, 3), (9.6, 0)])
    s = np.concatenate([half, half[-2:0:-1] * (1, -1)]) * size * w.size
    f = solid.slab(solid.outline(s, 4), -1.4, 1.4, 0.7, (1.4, 0))
    return [
        a,
        (w.color, solid.outward((f[0] @ np.stack([t, side, np.cross(t, side)]) + P[-1], f[1])), 'hips'),
    ]


@grown(
    'tail_mermaid',
    'Mermaid tail',
    'Tails',
    '#2fa7a0',
    factor('length', 'Length', 1.0, 0.7, 1.4),
    color('fin', 'Fin', '#f08fb5'),
    look={'tilt': 24, 'turn': 24},
    bust=True,
    one_limb=True,
)
def tail_mermaid(w, length, fin):
    # The tail replaces the legs: the hips continue into one tail around both legs.
    fig = w.fig
    top, low = w.z(0.26), 9.0
    skin, torso = fig.skin('leg', 'shin'), fig.skin('torso')
    hip = w.z(0.0)
    # From the knees down, the legs merge and fade out, so that only the tail is left.
    legs = lambda P: skin(P) + 0.3 * np.maximum(0.72 * hip - np.asarray(P)[:, 2], 0)

    def f(P):
        P = np.asarray(P, 'f')
        u = np.clip((hip - P[:, 2]) / (hip - low), 0, 1)
        # The tail is wide at the thighs and narrow above the fluke.
        half = fig.L[0][0] * (1 - 0.5 * u) + fig.spec['legr'][0] * (1 - 0.5 * u**1.3) + 1.5
        deep = fig.spec['legr'][0] * (1 - 0.38 * u**1.3) + 2.4
        q = np.sqrt((P[:, 0] / half) ** 2 + ((P[:, 1] - 0.8) / deep) ** 2)
        # Above the hips, this shape ends and the torso continues it.
        d = (q - 1) * np.minimum(half, deep) + 0.9 * np.maximum(P[:, 2] - hip, 0)
        d = smax(d, 1 - P[:, 2], 1.0)
        d = smin(d, smin(torso(P), legs(P), 6) - 1.6, 4)
        return smax(d, P[:, 2] - top, 0.6)

    x = fig.R[:, 1].max() + 8
    s = mesh(f, (-x, -22, 0), (x, 20, top + 2), 1.2, mirror=True)
    out = [(w.color, s, 'cloth')]
    out += w.trim(
        lambda P: smin(torso(P), legs(P), 6) - 1.6,
        (0, w.ring(top)[2], top - 1),
        (0, 0, 1),
        fin,
        2.4,
        1.4,
        both=False,
    )
    # Scales overlap like roof tiles. Each row is offset by half a scale.
    n = 13
    for row, z in enumerate(np.arange(top - 6.6, low + 4, -4.6)):
        a = (np.arange(n) + row % 2 * 0.5) / n * 2 * np.pi
        way = np.stack([np.cos(a), np.sin(a), a * 0], 1)
        P = trace(f, np.array([0, 0.8, z]) + way * 40, -way)
        far = np.linalg.norm(P[:, :2] - (0, 0.8), axis=1)
        for p, d, r in zip(P, way, far):
            across = np.array([-d[1], d[0], 0])
            lean = unit(np.array([0, 0, 1.0]) + d * 0.3)
            frame = np.stack([across, unit(np.cross(lean, across)), lean], 1)
            one = solid.ball((0, 0, 0), (r * np.pi / n * 1.1, 1.3, 3.9), 12)
            tint = light(w.color, (0.04, 0.2, 0.34)[row % 3])
            out.append((tint, solid.outward(solid.moved(one, p - d * 0.2, frame)), 'cloth'))
    # The fluke lies on the ground in front of the tail's end, so that the figure stands firmly.
    k = 1.25 * fig.spec['foot'] * length**0.5
    half = [(0, -13), (5, -17), (14, -25), (27, -28), (36, -20), (33, -8), (23, 3), (12, 9), (0, 11)]
    o = smooth_curve(np.array([*half, *[(-a, b) for a, b in half[-2:0:-1]], half[0]], float) * k, 145)[:-1]
    r = np.linalg.norm(o, axis=1) / k
    a = np.arctan2(o[:, 1], np.abs(o[:, 0]))
    rows = []
    for u, z in (
        (0.97, 0),
        (1.0, 0.9),
        (0.97, 2.2),
        (0.8, 3.2),
        (0.55, 4.6),
        (0.34, 7.5),
        (0.2, 12),
        (0.1, 13),
    ):
        # Ridges run from the tail to the edge of the fluke.
        ray = 0.7 * np.cos(a * 17) * np.clip(u * 1.6 - 0.4, 0, 1) * (0 < z < 5)
        up = np.clip(r / 36 * u - 0.5, 0, 1) * 7 * (z > 0)
        rows.append(np.concatenate([o * u, np.maximum(z * k**0.5 + ray + up, 0 * r)[:, None]], 1))
    out.append((fin, solid.grid(np.array(rows)), 'hips'))
    return out


@grown('tail_dino', 'Dinosaur tail', 'Tails', '#6fae4f', SIZE, color('plates', 'Plates', '#e2762b'))
def tail_dino(w, size, plates):
    path = np.array([(0, 14, -5), (2, 31, -11), (7, 48, -11), (14, 62, -2)]) * size
    a, P = tail(w, path, np.array([8.8, 8.2, 6.2, 3.8, 0.8]) * size**0.7)
    out = [a]
    for i in range(2, 28, 5):
        r = np.interp(i, [0, 31], [8.6, 1.4]) * w.size * size**0.7
        t = unit(P[i + 1] - P[i - 1])
        up = unit(np.array([0, 0.2, 1.0]) - t * (t @ (0, 0.2, 1.0)))
        h = r * 1.1
        s = np.array([(-0.7, 0), (-0.62, 0.7), (0, 1.35), (0.62, 0.7), (0.7, 0)]) * h
        o = solid.outline(s, 4)[::-1]
        f = solid.slab(o, -0.9, 0.9, 0.4)
        out.append(
            (
                plates,
                solid.outward((f[0] @ np.stack([t, up, np.cross(t, up)]) + P[i] + up * r * 0.8, f[1])),
                'hips',
            )
        )
    return out
