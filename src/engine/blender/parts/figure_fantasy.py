"""Horns, wings, tails, ears and magic: fastened to the head, back and hands."""

import numpy as np

from figure import solid
from figure.face import Canvas, ellipse
from figure.field import mesh, slope, smax, smin, smooth_curve, trace, unit
from figure.wearer import both, check, choice, color, dark, factor, light, wear
from figure.wings import bat, feather

SIZE = factor('size', 'Size', 1.0, 0.4, 2.5)
BONE = '#d8c9a8'
EAR_SIZE = factor('size', 'Size', 1.0, 0.6, 2.0)


def grown(id, name, sub, tint, *settings, **k):
    return wear(id, name, 'fantasy', sub, tint, *settings, kind='attach', **k)


# Horns: head units, from the hair outwards ------------------------------------------------------------------


def horn(
    w, path, r, ridges=0, tint=None, base=(0.46, -0.10, 0.86), twist=False, pair=True, sides=18, tip=0.02, power=1.0
):
    """A tapering horn from `base` through offsets `path`, with rings if wanted."""
    b = w.scalp.on([unit(base)], 0.0)[0]
    P = b + np.array([(0, 0, 0), *path], float)
    n = 46 if ridges else 26
    P = smooth_curve(P, n)
    u = np.linspace(0, 1, n)
    R = r * ((1 - u) ** power * (1 - tip) + tip)
    if ridges:
        R = R * (1 + 0.13 * np.sin(u * 2 * np.pi * ridges) * (1 - u))
    R = np.maximum(R, 0.42 / w.fig.w)
    a = np.linspace(0, 2 * np.pi, sides, endpoint=False)
    shape = np.stack([np.cos(a), np.sin(a)], 1) * (1 + (0.16 * np.cos(3 * a) if twist else 0 * a))[:, None]
    s = solid.sweep(P, R, shape=shape, twist=twist * 720 if twist else 0)
    out = [w.head(s, tint)]
    return out + ([w.head(solid.mirrored(s), tint)] if pair else [])


@grown(
    'horn_ram', 'Ram curl horns', 'Horns', BONE, SIZE, factor('curl', 'Curl', 1.0, 0.3, 1.6), check('ridges', 'Ridges'),
    pair=True,
)
def horn_ram(w, size, curl, ridges):
    t = np.linspace(0.0, 5.6 * curl, 22)
    r = 0.52 * size * (1 - 0.085 * t)
    # A spiral beside the ear that moves outwards as it turns.
    # Turned half to the front, or nobody would see that it curls.
    along = -r * np.cos(t)
    p = np.stack([0.66 * along + 0.075 * t * size, 0.75 * along - 0.05 * t, r * np.sin(t)], 1)
    p = p - p[0]
    return horn(w, p[1:] + (0.05, 0, 0), 0.24 * size, int(3 + 11 * min(curl, 1)) if ridges else 0, base=(0.7, -0.05, 0.72), power=0.6, tip=0.06)


@grown('horn_devil', 'Devil horns', 'Horns', '#c2263f', SIZE, factor('curve', 'Curve', 1.0, 0.0, 2.0), pair=True)
def horn_devil(w, size, curve):
    return horn(
        w,
        np.array([(0.14, -0.06, 0.26), (0.18 - 0.04 * curve, -0.10 * curve, 0.52), (0.10 - 0.14 * curve, -0.06, 0.74)])
        * size, 0.17 * size,
    )


@grown('horn_unicorn', 'Unicorn horn', 'Horns', '#f6d365', SIZE, color('spiral', 'Spiral', '#ffffff'), pair=False)
def horn_unicorn(w, size, spiral):
    b = w.scalp.on([unit((0, -0.62, 0.78))], 0.02)[0]
    way = unit((0, -0.42, 1))
    long = 1.15 * size
    out = [
        w.head(
            solid.sweep(
                [b - way * 0.15, b + way * long * 0.5, b + way * long], (0.19 * size, 0.11 * size, 0.03), 22, smooth=20
            )
        )
    ]
    u = np.linspace(0.02, 0.93, 90)
    a = u * 2 * np.pi * 5
    e1 = np.array([1.0, 0, 0])
    e2 = np.cross(way, e1)
    r = 0.19 * size * (1 - u * 0.97)
    P = b + way * (u * long)[:, None] + r[:, None] * (np.cos(a)[:, None] * e1 + np.sin(a)[:, None] * e2)
    return [*out, w.head(solid.sweep(P, np.maximum(0.036 * size * (1.15 - u), 0.42 / w.fig.w), 8), spiral)]


@grown('horn_bull', 'Bull horns', 'Horns', '#efe6d2', SIZE, color('tip', 'Tips', '#3a2f2b'), pair=True)
def horn_bull(w, size, tip):
    p = np.array([(0.42, -0.02, 0.02), (0.82, -0.10, 0.16), (0.98, -0.16, 0.52), (0.92, -0.18, 0.78)]) * size
    out = horn(w, p, 0.22 * size, base=(0.82, 0.02, 0.62), power=0.7)
    b = w.scalp.on([unit((0.82, 0.02, 0.62))], 0)[0]
    P = smooth_curve(b + np.array([(0, 0, 0), *p]), 26)[17:]
    u = np.linspace(0, 1, 26)[17:]
    s = solid.sweep(P, 0.22 * size * ((1 - u) ** 0.7 * 0.98 + 0.02) * 1.06, 18)
    return [*out, w.head(s, tip), w.head(solid.mirrored(s), tip)]


@grown(
    'horn_goat', 'Goat horns', 'Horns', '#a89878', SIZE, factor('curve', 'Curve', 1.0, 0.2, 1.8),
    check('ridges', 'Ridges'), pair=True,
)
def horn_goat(w, size, curve, ridges):
    p = (
        np.array(
            [(0.08, 0.02, 0.40), (0.20, 0.22 * curve, 0.78), (0.34, 0.66 * curve, 1.00), (0.46, 1.02 * curve, 0.92)]
        )
        * size
    )
    return horn(w, p, 0.18 * size, 13 if ridges else 0, base=(0.36, -0.2, 0.9), power=0.8)


@grown('horn_dragon', 'Dragon horns', 'Horns', '#5d4a66', SIZE, color('tip', 'Small horns', '#c9a2e0'), pair=True)
def horn_dragon(w, size, tip):
    out = horn(
        w, np.array([(0.16, 0.22, 0.28), (0.30, 0.62, 0.40), (0.36, 1.04, 0.78)]) * size, 0.19 * size, 9,
        base=(0.5, 0.0, 0.84),
    )
    out += horn(
        w, np.array([(0.22, 0.16, 0.06), (0.36, 0.40, 0.16)]) * size, 0.12 * size, tint=tip, base=(0.82, 0.0, 0.5)
    )
    return out + horn(
        w, np.array([(0.22, 0.14, -0.02), (0.34, 0.34, 0.02)]) * size, 0.09 * size, tint=tip, base=(0.93, 0.12, 0.16)
    )


@grown('horn_demon', 'Demon horns', 'Horns', '#2f2a35', SIZE, color('glow', 'Rings', '#e8542e'), pair=True)
def horn_demon(w, size, glow):
    p = np.array([(0.34, -0.08, 0.12), (0.56, -0.26, 0.48), (0.44, -0.44, 0.92), (0.20, -0.42, 1.18)]) * size
    out = horn(w, p, 0.23 * size, 10, base=(0.6, -0.02, 0.78), power=0.8)
    b = w.scalp.on([unit((0.6, -0.02, 0.78))], 0)[0]
    P = smooth_curve(b + np.array([(0, 0, 0), *p]), 46)
    for i in (9, 15, 21):
        r = 0.23 * size * ((1 - i / 45) ** 0.8) * 1.12
        s = solid.sweep(P[i : i + 3], r, 18)
        out += [w.head(s, glow), w.head(solid.mirrored(s), glow)]
    return out


@grown('antlers_deer', 'Deer antlers', 'Horns', '#8a6238', SIZE, factor('points', 'Points', 3, 1, 4, 1), pair=True)
def antlers_deer(w, size, points):
    base = unit((0.42, 0.0, 0.88))
    b = w.scalp.on([base], 0.0)[0]
    main = smooth_curve(
        b + size * np.array([(0, 0, 0), (0.22, 0.10, 0.46), (0.56, 0.10, 0.92), (0.60, -0.04, 1.5)]), 24
    )
    solids = [solid.sweep(main, np.linspace(0.115, 0.035, 24) * size, 12)]
    for k, (i, d) in enumerate(
        (
            ((5), (0.06, -0.42, 0.34)), ((11), (0.36, -0.06, 0.40)), ((15), (-0.26, 0.02, 0.44)),
            ((19), (0.30, 0.0, 0.28)),
        )
    ):
        if k < points:
            p = main[i]
            d = np.array(d) * size
            solids.append(
                solid.sweep(
                    [p, p + d * 0.55 + (0, 0, -0.05 * size), p + d], np.array([0.08, 0.07, 0.02]) * size, 10, smooth=10
                )
            )
    return [w.head(q) for s in solids for q in (s, solid.mirrored(s))]


# Ears ------------------------------------------------------------------------------------------------------


@grown('ears_elf', 'Elf ears', 'Ears', '#f0c09a', EAR_SIZE, pair=True)
def ears_elf(w, size):
    at = np.array([0.97, 0.10, -0.16])
    P = [
        at - (0.10, 0, 0.14), at + np.array([0.20, 0.10, 0.10]) * size, at + np.array([0.52, 0.24, 0.42]) * size,
        at + np.array([0.86, 0.36, 0.78]) * size,
    ]
    s = solid.sweep(P, np.array([0.22, 0.27, 0.16, 0.03]) * size, 20, up=(0.45, -0.9, 0.0), flat=0.68, smooth=20)
    dish = solid.sweep(
        np.array(P[1:]) + (0.02, -0.085 * size, 0.0), np.array([0.16, 0.11, 0.05]) * size, 14, up=(0.45, -0.9, 0.0),
        flat=0.5, smooth=16,
    )
    # The colour of the skin they grow from, unless the owner paints them.
    c = w.fig.spec['skin'] if w.color == '#f0c09a' else w.color
    return [w.head(q, t) for a, t in ((s, c), (dish, dark(c, 0.12))) for q in (a, solid.mirrored(a))]


def animal_ear(w, outline, size, inner, base=(0.52, -0.02, 0.82), lean=(0.3, 0, 1), thick=0.38, bend=0.0):
    """A flat ear from rows of (height, half width), with a coloured inside."""
    b = w.scalp.on([unit(base)], -0.06)[0]
    up = unit(lean)
    size = size * 1.15
    o = np.array(outline) * size
    P = b + o[:, :1] * up + np.array([0, 1.0, 0]) * bend * (o[:, :1] ** 2)
    out = []
    s = solid.sweep(P, np.maximum(o[:, 1], 0.01), 20, up=(0, -1, 0.05), flat=thick, smooth=18)
    q = solid.sweep(
        P[:] + (0, -0.055 * size, 0) + up * 0.02, np.maximum(o[:, 1] * 0.64, 0.008), 16, up=(0, -1, 0.05),
        flat=thick * 0.75, smooth=18,
    )
    for a, c in ((s, None), (q, inner)):
        out += [w.head(a, c), w.head(solid.mirrored(a), c)]
    return out


INNER = color('inner', 'Inside', '#f3b9c4')


@grown('ears_cat', 'Cat ears', 'Ears', '#3b3340', EAR_SIZE, INNER, pair=True)
def ears_cat(w, size, inner):
    return animal_ear(w, [(0, 0.34), (0.25, 0.33), (0.55, 0.19), (0.82, 0.035)], size, inner)


@grown(
    'ears_fox', 'Fox ears', 'Ears', '#e0672b', EAR_SIZE, color('inner', 'Inside', '#fbf1e4'),
    color('tip', 'Tips', '#3a2823'), pair=True,
)
def ears_fox(w, size, inner, tip):
    out = animal_ear(w, [(0, 0.36), (0.3, 0.36), (0.68, 0.21), (1.06, 0.035)], size, inner, lean=(0.22, 0, 1))
    b = w.scalp.on([unit((0.52, -0.02, 0.82))], -0.06)[0] + unit((0.22, 0, 1)) * 0.72 * size
    s = solid.sweep(
        [b, b + unit((0.22, 0, 1)) * 0.18 * size, b + unit((0.22, 0, 1)) * 0.37 * size],
        np.array([0.235, 0.13, 0.012]) * size, 18, up=(0, -1, 0.05), flat=0.42, smooth=8,
    )
    return [*out, w.head(s, tip), w.head(solid.mirrored(s), tip)]


@grown(
    'ears_bunny', 'Bunny ears', 'Ears', '#f4f1ea', EAR_SIZE, INNER,
    choice('fold', 'One ear folded', 'no', no='No', yes='Yes'), pair=True,
)
def ears_bunny(w, size, inner, fold):
    out = animal_ear(
        w, [(0, 0.2), (0.4, 0.25), (0.95, 0.26), (1.4, 0.18), (1.62, 0.03)], size, inner, (0.3, 0.02, 0.94),
        (0.16, 0.05, 1), 0.36,
    )
    if fold == 'yes':
        # The right ear falls forwards from half its height.
        half = []
        for c, (p, f), how in out:
            q = (p - w.fig.c) / w.fig.w
            if q[:, 0].mean() < 0:
                z0 = 1.62 + 0.25 * (size - 1)
                t = np.clip(q[:, 2] - z0, 0, None)
                a = np.minimum(t * 5.0, 2.5)
                q = q.copy()
                bend = t > 0
                r = 0.2
                q[bend, 2] = z0 + r * np.sin(a[bend]) - np.maximum(t[bend] - 0.5, 0) * 0.85
                q[bend, 1] -= r * (1 - np.cos(a[bend])) + np.maximum(t[bend] - 0.5, 0) * 0.45
                p = q * w.fig.w + w.fig.c
            half.append((c, (p, f), how))
        out = half
    return out


@grown('ears_bear', 'Bear ears', 'Ears', '#8a5a38', EAR_SIZE, color('inner', 'Inside', '#e3bf94'), pair=True)
def ears_bear(w, size, inner):
    b = w.scalp.on([unit((0.62, 0.0, 0.82))], 0.30 * size)[0]
    out = []
    for s, c in (
        (solid.ball(b, np.array([0.34, 0.17, 0.34]) * size, 22), None),
        (solid.ball(b - (0, 0.10 * size, 0.02), np.array([0.21, 0.12, 0.21]) * size, 18), inner),
    ):
        out += [w.head(s, c), w.head(solid.mirrored(s), c)]
    return out


@grown('ears_dog', 'Dog ears', 'Ears', '#8a5530', EAR_SIZE, pair=True)
def ears_dog(w, size):
    b = w.scalp.on([unit((0.60, 0.0, 0.80))], 0.12)[0]
    P = [
        b, b + np.array([0.22, -0.04, 0.18]) * size, b + np.array([0.46, -0.08, -0.08]) * size,
        b + np.array([0.52, -0.10, -0.58]) * size,
    ]
    s = solid.sweep(P, np.array([0.2, 0.24, 0.3, 0.16]) * size, 18, up=(0.8, 0, 0.6), flat=0.46, smooth=22)
    return [w.head(s), w.head(solid.mirrored(s))]


# Tails -----------------------------------------------------------------------------------------------------


def tail_root(w):
    if w.fig.four_legs:
        return np.array(w.fig.a['tail'][0], float)
    z = w.z(0.06)
    wide, deep, y = w.ring(z)
    return np.array([0, y + deep * 0.8, z])


def tail(w, path, radii, c=None, n=32, sides=16, **k):
    s = w.size
    P = smooth_curve(tail_root(w) + np.array([(0, 0, 0), *path], float) * s, n)
    return (c or w.color, solid.sweep(P, smooth_curve(np.array(radii, float) * s, n).clip(0.25), sides, **k), 'hips'), P


@grown('tail_cat', 'Cat tail', 'Tails', '#3b3340', SIZE, color('tip', 'Tip', '#f4f1ea'))
def tail_cat(w, size, tip):
    path = np.array([(0, 8, -3), (1, 17, 4), (-1, 20, 17), (3, 26, 28), (9, 28, 32)]) * size
    a, P = tail(w, path, np.array([2.0, 2.0, 1.9, 1.8, 1.8, 1.5]) * size**0.5)
    return [a, (tip, solid.sweep(P[25:], np.linspace(2.0, 1.7, 7) * w.size * size**0.5, 16), 'hips')]


@grown('tail_fox', 'Fox tail', 'Tails', '#e0672b', SIZE, color('tip', 'Tip', '#fbf1e4'))
def tail_fox(w, size, tip):
    path = np.array([(0, 9, -2), (3, 20, 0), (4, 29, 11), (2, 31, 26), (0, 27, 36)]) * size
    radii = np.array([2.2, 4.0, 6.8, 7.4, 5.0, 0.4]) * size
    a, P = tail(w, path, radii)
    t = smooth_curve(radii * w.size, 32).clip(0.25)
    b = np.linspace(0, 2 * np.pi, 24, endpoint=False)
    zig = 1.04 + 0.04 * np.cos(6 * b)
    return [
        a, (tip, solid.sweep(P[22:], t[22:] + 0.35, shape=np.stack([np.cos(b), np.sin(b)], 1) * zig[:, None]), 'hips'),
    ]


@grown('tail_dragon', 'Dragon tail', 'Tails', '#4fae7b', SIZE, color('spikes', 'Spikes', '#f2a24a'))
def tail_dragon(w, size, spikes):
    path = np.array([(0, 9, -8), (2, 20, -20), (7, 34, -28), (16, 47, -24), (24, 54, -13)]) * size
    a, P = tail(w, path, np.array([6.4, 5.4, 4.2, 3.0, 1.9, 0.8]) * size**0.7)
    out = [a]
    for i in range(3, 30, 4):
        r = np.interp(i, [0, 31], [6.2, 1.2]) * w.size * size**0.7
        t = unit(P[i + 1] - P[i - 1])
        up = unit(np.array([0, 0, 1.0]) - t * t[2])
        out.append(
            (
                spikes,
                solid.sweep([P[i] + up * r * 0.5, P[i] + up * r * 1.9 + t * r * 0.7], (r * 0.62, 0.25), 10, up=t),
                'hips',
            )
        )
    e, t = P[-1], unit(P[-1] - P[-3])
    k = size * w.size
    leaf = solid.sweep(
        [e - t * 2 * k, e + t * 3.5 * k, e + t * 12 * k], (1.2 * k, 4.6 * k, 0.5), 14, up=(0, 0, 1), flat=0.32,
        smooth=16,
    )
    return [*out, (spikes, leaf, 'hips')]


@grown('tail_devil', 'Devil tail', 'Tails', '#c2263f', SIZE)
def tail_devil(w, size):
    path = np.array([(0, 9, -8), (4, 19, -13), (10, 26, -2), (6, 27, 13), (12, 30, 24)]) * size
    a, P = tail(w, path, np.array([1.7, 1.6, 1.5, 1.4, 1.3, 1.2]) * size**0.4)
    t = unit(P[-1] - P[-3])
    side = unit(np.cross(t, (0, 1, 0.1)))
    s = np.array([(-1, 0), (-2, 3.6), (7, 0), (-2, -3.6)]) * size * w.size * 1.15
    o = np.concatenate([np.linspace(p, q, 5, endpoint=False) for p, q in zip(s, np.roll(s, -1, 0))])
    f = solid.slab(o, -0.9, 0.9, 0.4, (0.8, 0))
    return [a, (w.color, solid.outward((f[0] @ np.stack([t, side, np.cross(t, side)]) + P[-1], f[1])), 'hips')]


@grown(
    'tail_mermaid', 'Mermaid tail', 'Tails', '#2fa7a0', factor('length', 'Length', 1.0, 0.7, 1.4),
    color('fin', 'Fin', '#f08fb5'),
)
def tail_mermaid(w, length, fin):
    # Takes the place of the legs: hips flow into one tail around both of them.
    fig = w.fig
    top, _knee, foot_ = w.z(0.26), fig.L[1][2], 5.0
    legs, torso = fig.skin('leg', 'shin', 'foot'), fig.skin('torso')

    def f(P):
        P = np.asarray(P, 'f')
        u = np.clip((w.z(0.0) - P[:, 2]) / max(w.z(0.0) - 6, 1), 0, 1)
        half = fig.L[0][0] + fig.spec['legr'][0] * (1 - 0.55 * u) + 1.5 - 3.2 * u
        deep = fig.spec['legr'][0] * (1 - 0.42 * u) + 2.0
        q = np.sqrt((P[:, 0] / half) ** 2 + ((P[:, 1] - 0.8) / deep) ** 2)
        d = (q - 1) * np.minimum(half, deep)
        d = smax(d, foot_ - 4 - P[:, 2], 1.0)
        d = smin(d, smin(torso(P), legs(P), 6) - 1.6, 4)
        return smax(d, P[:, 2] - top, 0.6)

    x = fig.R[:, 1].max() + 8
    s = mesh(f, (-x, -22, 0), (x, 20, top + 2), 1.2, mirror=True)
    out = [(w.color, s, 'cloth')]
    out += w.trim(
        lambda P: smin(torso(P), legs(P), 6) - 1.6, (0, w.ring(top)[2], top - 1), (0, 0, 1), fin, 2.4, 1.4, both=False
    )
    # Scales in rows.
    for row, z in enumerate(np.arange(top - 5, 12, -4.3)):
        n = 18
        a = (np.arange(n) + row % 2 * 0.5) / n * 2 * np.pi
        way = np.stack([np.cos(a), np.sin(a), a * 0], 1)
        P = trace(f, np.array([0, 0.8, z]) + way * 40, -way)
        for p, d in zip(P, way):
            out.append((light(w.color, 0.16 + 0.12 * (row % 2)), solid.ball(p - d * 1.1, (2.0, 2.0, 2.5), 8), 'cloth'))
    # The fluke lies on the ground around the feet, which makes it a firm stand.
    k = fig.spec['foot']
    o = smooth_curve(
        np.array(
            [
                (0, 9), (12, 9), (24, 13), (33, 6), (27, -9), (15, -21), (5, -19), (0, -15), (-5, -19), (-15, -21),
                (-27, -9), (-33, 6), (-24, 13), (-12, 9), (0, 9),
            ]
        )
        * (k * length**0.5, k), 121,
    )[:-1]
    rows = []
    for u, z in ((1.0, 0), (1.03, 1.2), (0.97, 3.0), (0.8, 6.4 * k), (0.55, 9.2 * k), (0.2, 10.4 * k)):
        rows.append(np.concatenate([o * u * (1, 1) + (0, -3 * k * (1 - u)), np.full((len(o), 1), z)], 1))
    out.append((fin, solid.grid(np.array(rows)), 'hips'))
    for x_ in (1, -1):
        for a, b in (((6, 4), (26, 7)), ((6, 0), (25, -4)), ((5, -4), (16, -15))):
            t = np.linspace(0, 1, 10)[:, None]
            q = (np.array(a) + (np.array(b) - a) * t) * (x_ * k, k)
            z = 9.6 * k * (1 - t[:, 0]) ** 0.6 * 0.75 + 2.9
            out.append(
                (dark(fin, 0.15), solid.sweep(np.concatenate([q, z[:, None]], 1), np.linspace(1.1, 0.6, 10), 8), 'hips')
            )
    return out


@grown('tail_dino', 'Dinosaur tail', 'Tails', '#6fae4f', SIZE, color('plates', 'Plates', '#e2762b'))
def tail_dino(w, size, plates):
    path = np.array([(0, 10, -9), (0, 22, -19), (3, 35, -25), (7, 48, -22)]) * size
    a, P = tail(w, path, np.array([8.5, 7.4, 5.2, 3.0, 0.8]) * size**0.7)
    out = [a]
    for i in range(2, 28, 5):
        r = np.interp(i, [0, 31], [8.6, 1.4]) * w.size * size**0.7
        t = unit(P[i + 1] - P[i - 1])
        up = unit(np.array([0, 0.2, 1.0]) - t * (t @ (0, 0.2, 1.0)))
        h = r * 1.1
        s = np.array([(-0.7, 0), (-0.62, 0.7), (0, 1.35), (0.62, 0.7), (0.7, 0)]) * h
        o = np.concatenate([np.linspace(p, q, 4, endpoint=False) for p, q in zip(s, np.roll(s, -1, 0))])[::-1]
        f = solid.slab(o, -0.9, 0.9, 0.4)
        out.append(
            (plates, solid.outward((f[0] @ np.stack([t, up, np.cross(t, up)]) + P[i] + up * r * 0.8, f[1])), 'hips')
        )
    return out


# Details ---------------------------------------------------------------------------------------------------


@grown(
    'halo', 'Halo', 'Details', '#ffd23f', SIZE, factor('height', 'Height above', 1.0, 0.3, 2.0),
    check('stand', 'Hidden stand'), animals=True,
)
def halo(w, size, height, stand):
    a = np.linspace(0, 2 * np.pi, 56, endpoint=False)
    z = 1.22 + 0.3 * height
    r = 0.72 * size
    out = [
        w.head(
            solid.sweep(np.stack([r * np.cos(a), 0.1 + r * np.sin(a), z + 0.06 * np.sin(a)], 1), 0.085, 14, closed=True)
        )
    ]
    if stand:
        # It has to be held up when it is printed.
        out.append(
            w.head(solid.sweep([(0, 0.7, 0.7), (0, 0.1 + r + 0.12, 1.0), (0, 0.1 + r, z + 0.06)], 0.05, 8, smooth=10))
        )
    return out


def spine_path(w, n):
    """Down the back, over a shirt."""
    zs = np.linspace(w.neck, w.z(0.06), n)
    f = w.cloth(2.0, low=w.z(-0.2), high=None, arm=0.3)
    P = trace(f, np.stack([zs * 0, zs * 0 + 50, zs], 1), np.array([0, -1.0, 0]))
    return P, slope(f, P)


@grown(
    'spikes_row', 'Spikes down the back', 'Details', '#7a5a8f', SIZE, factor('count', 'Spikes', 7, 3, 12, 1), align=True
)
def spikes_row(w, size, count):
    P, n = spine_path(w, int(count))
    out = []
    for i, (p, d) in enumerate(zip(P, n)):
        h = 8.5 * w.size * size * (0.62 + 0.5 * np.sin(np.pi * (i + 1) / (count + 1)))
        r = min(h * 0.4, 17 * w.size / count * 1.25)
        tip = p + d * h + (0, 0, h * 0.28)
        out.append(
            (
                w.color, solid.sweep([p - d * 2, p + d * h * 0.5, tip], (r, r * 0.62, 0.25), 14, smooth=10),
                'chest' if p[2] > w.z(0.3) else 'hips',
            )
        )
    return out


@grown(
    'tentacle', 'Tentacles', 'Elemental', '#7a4fb0', SIZE, factor('count', 'Tentacles', 4, 1, 6, 1),
    color('cups', 'Suckers', '#e6b3e0'), align=True,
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
                b + (x * 2.5, -2, 3 - 4 * k), b + e * (0.4, 0.9, 0.2), b + e, b + e + curl,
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
        tip = p + h * size * (a * 3.4 + n * 1.5)
        out += both(
            w.color, 'tip',
            solid.sweep(
                [p - a * 1.0 * h - n * 0.5 * h, p + h * size * a * 1.6 - n * 0.3 * h, tip], (1.05 * h, 0.95 * h, 0.42),
                10, smooth=8,
            ),
        )
    p = w.fig.A[2] + h * (a * 7.6 + t * 6.4 + n * 1.9)
    out += both(w.color, 'thumb', solid.sweep([p - a * h, p + h * size * (a * 2.6 + t * 1.2)], (1.15 * h, 0.42), 10))
    return out


@grown('fangs', 'Fangs', 'Details', '#fdfcf8', SIZE, align=True)
def fangs(w, size):
    k = Canvas(w.fig.skin('head'), w.fig.c, w.fig.w, tall=w.fig.tall)
    v = w.fig.spec['mouth'] - 0.02
    out = []
    for x in (1, -1):
        P = k.at([(x * 0.13, v + 0.03), (x * 0.13, v - 0.06 * size), (x * 0.12, v - 0.23 * size)], [0.02, 0.05, 0.03])[
            0
        ]
        out.append(
            (w.color, solid.sweep(P, np.maximum(np.array([0.055, 0.05, 0.018]) * w.fig.w * size**0.6, 0.5), 12, smooth=10), 'head')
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


# Wings -----------------------------------------------------------------------------------------------------

SPAN = factor('size', 'Size', 1.0, 0.5, 2.0)


def winged(id, name, tint, *settings):
    return wear(id, name, 'fantasy', 'Wings', tint, SPAN, *settings, kind='attach', pair=True, animals=True)


def root(w, high=0.74, x=2.6):
    return w.back(w.z(high), 0.6) + (x * w.size, 0, 0)


def pair_(bits):
    return bits + [(c, solid.mirrored(s), how) for c, s, how in bits]


BONES = color('bones', 'Bones', '#3a3340')


@winged('wings_bat', 'Bat wings', '#6b4f7a', BONES)
def wings_bat(w, size, bones):
    return pair_(bat(root(w), 44 * size * w.size, w.color, bones, claw=bones))


@winged('wings_dragon', 'Dragon wings', '#d9552e', color('bones', 'Bones', '#7a2a22'))
def wings_dragon(w, size, bones):
    return pair_(bat(root(w), 54 * size * w.size, w.color, bones, 5, -0.08, claw='#efe0c0', thick=1.6))


@winged('wings_demon_tattered', 'Tattered demon wings', '#4a2a35', color('bones', 'Bones', '#1f1a22'))
def wings_demon_tattered(w, size, bones):
    return pair_(bat(root(w), 50 * size * w.size, w.color, bones, 5, 0.04, torn=True, claw='#b8a88a'))


@winged(
    'wings_angel', 'Angel wings', '#f8f5ec', color('tips', 'Tips', '#dfe6f0'), factor('spread', 'Spread', 1.0, 0.4, 1.4)
)
def wings_angel(w, size, tips, spread):
    s, r = size * w.size, root(w)
    at = lambda x, z: r + np.array([x * spread, 1.5 + 0.35 * x * spread, z]) * s
    arm = smooth_curve([at(0, 0), at(8, 12), at(19, 19), at(30, 18), at(37, 12)], 30)
    out = [(w.color, solid.sweep(arm, np.linspace(3.0, 1.6, 30) * s, 12, up=(0, 1, 0), flat=0.8), 'chest')]
    for row, (n, long, wide, dy, c) in enumerate(
        ((11, 40, 3.5, 0.0, tips), (10, 26, 3.3, -0.9, w.color), (9, 14, 3.0, -1.7, w.color))
    ):
        for i in range(n):
            u = i / (n - 1)
            p = arm[int(u * 27) + 1] + (0, dy * s, 0)
            # Feathers fan out from hanging to pointing away.
            a = np.radians(-100 + 92 * u**1.5)
            ln = long * (0.62 + 0.42 * np.sin(np.pi * (0.25 + 0.62 * u))) * s
            q = p + ln * np.array([np.cos(a) * spread**0.5, 0.26 * np.cos(a), np.sin(a)])
            out.append((c, feather(p, q, max(wide * s, 2.6), (0.25, -1, 0), 0.28, 0.6 * s), 'chest'))
    return pair_(out)


def panel(w, r, outline, thick=1.3, bow=0.2, back=0.35, hub=None):
    """A thin wing from an outline of (outwards, up) in millimetres, seen whole from `hub`."""
    o = np.asarray(outline, float)
    c = o.mean(0) if hub is None else np.asarray(hub, float)
    u = np.array([0.04, 0.35, 0.7, 1.0, 1.0, 0.7, 0.35, 0.04])[:, None, None]
    Q = c + (o - c)[None] * u
    y = back * Q[..., 0] + bow * np.sqrt(np.abs(Q[..., 0]) + 1)
    h = np.array([-1, -1, -1, -0.7, 0.7, 1, 1, 1])[:, None] * thick / 2
    P = np.stack([Q[..., 0], y + h, Q[..., 1]], -1) + r
    at = lambda uv, lift=0.0: (
        r
        + np.stack(
            [
                np.asarray(uv)[..., 0],
                back * np.asarray(uv)[..., 0] + bow * np.sqrt(np.abs(np.asarray(uv)[..., 0]) + 1) + lift,
                np.asarray(uv)[..., 1],
            ],
            -1,
        )
    )
    return solid.grid(P), at


def lobe(points, s):
    p = np.array([*points, points[0]], float) * s
    return smooth_curve(p, 61)[:-1]


def insect(w, size, lobes, edge, veins, spots=()):
    s, r = size * w.size, root(w, 0.70, 1.2)
    out = []
    for k, (pts, c) in enumerate(lobes):
        o = lobe(pts, s)
        q, at = panel(w, r - (0, k * 0.8, 0), o, max(1.2 * s**0.5, 1.25))
        out.append((c, q, 'chest'))
        rim = at(o)
        out.append((edge, solid.sweep(rim, 0.95 * s**0.6, 8, closed=True), 'chest'))
        for v in veins[k]:
            line = smooth_curve(np.array(v, float) * s, 16)
            out.append((edge, solid.sweep(at(line), np.linspace(0.95, 0.6, 16) * s**0.5, 8), 'chest'))
    for x, z, rr, c in spots:
        a = np.linspace(0, 2 * np.pi, 24, endpoint=False)
        o = np.stack([x + rr * np.cos(a), z + rr * np.sin(a)], 1) * s
        out.append((c, panel(w, r, o, 2.4 * s**0.5)[0], 'chest'))
    return pair_(out)


@winged('wings_fairy', 'Fairy wings', '#a8e6df', color('edge', 'Edges', '#4fb3a8'))
def wings_fairy(w, size, edge):
    up = [(0, 0), (8, 14), (20, 30), (34, 36), (38, 27), (32, 12), (16, 1)]
    low = [(0, -1), (13, -2), (26, -9), (29, -20), (21, -24), (9, -14)]
    veins = [[[(1, 1), (14, 15), (32, 32)], [(1, 1), (16, 9), (34, 22)]], [[(1, -2), (12, -8), (25, -18)]]]
    return insect(w, size, [(up, w.color), (low, light(w.color, 0.35))], edge, veins)


@winged(
    'wings_butterfly', 'Butterfly wings', '#f28a2e', color('edge', 'Edges', '#2b2433'),
    color('spots', 'Spots', '#ffe9a8'),
)
def wings_butterfly(w, size, edge, spots):
    up = [(0, 0), (6, 12), (17, 28), (33, 36), (42, 31), (40, 18), (30, 5), (14, 0)]
    low = [(0, -1), (14, -1), (29, -3), (33, -15), (25, -27), (14, -27), (6, -14)]
    veins = [
        [[(1, 1), (14, 14), (33, 33)], [(1, 1), (18, 9), (39, 22)]],
        [[(1, -2), (14, -9), (28, -16)], [(1, -2), (10, -13), (17, -25)]],
    ]
    marks = [
        (33, 28, 2.6, spots), (36, 20, 1.9, spots), (26, 26, 1.8, spots), (26, -19, 2.4, spots), (28, -10, 1.7, spots),
    ]
    return insect(w, size, [(up, w.color), (low, dark(w.color, 0.12))], edge, veins, marks)


@winged('wings_bee', 'Bee wings', '#dff0f5', color('edge', 'Edges', '#8fb3bf'))
def wings_bee(w, size, edge):
    up = [(0, 0), (8, 9), (20, 19), (32, 22), (37, 15), (30, 6), (14, 0)]
    low = [(0, -1), (12, -1), (23, -4), (26, -10), (19, -14), (8, -9)]
    veins = [[[(1, 1), (15, 11), (33, 18)], [(14, 10), (20, 6), (31, 10)]], [[(1, -2), (12, -6), (23, -9)]]]
    return insect(w, size, [(up, w.color), (low, light(w.color, 0.4))], edge, veins)


@winged(
    'wings_mech', 'Mechanical wings', '#9aa9bd', color('glow', 'Lights', '#38d6ff'),
    factor('plates', 'Plates', 5, 3, 7, 1),
)
def wings_mech(w, size, glow, plates):
    s, r = size * w.size, root(w)
    at = lambda x, z: r + np.array([x, 1.5 + 0.3 * x, z]) * s
    out = []
    joints = [at(0, 0), at(11, 13), at(27, 20)]
    for a, b in zip(joints, joints[1:]):
        out.append((dark(w.color, 0.4), solid.sweep([a, b], 1.9 * s, 10), 'chest'))
    for j in joints[:2]:
        out.append((glow, solid.ball(j, 2.9 * s, 14), 'chest'))
    n = int(plates)
    for i in range(n):
        u = i / (n - 1)
        p = joints[1] + (joints[2] - joints[1]) * u if u else joints[1]
        a = np.radians(-92 + 84 * u)
        d, ln = np.array([np.cos(a), 0.3 * np.cos(a), np.sin(a)]), (29 + 9 * np.sin(np.pi * (0.3 + 0.6 * u))) * s
        side = unit(np.cross(d, (0, 1, 0)))
        wide = 3.5 * s * min(1, 5 / n + 0.1)
        o = np.array([(0, -0.5), (0.1, -1), (0.72, -1), (1, 0.5), (0.92, 1), (0, 0.5)]) * (ln, wide)
        o = np.concatenate([np.linspace(x, y, 4, endpoint=False) for x, y in zip(o, np.roll(o, -1, 0))])
        f = solid.slab(o, -0.9, 0.9, 0.3)
        M = np.stack([d, side, np.cross(d, side)])
        y = np.array([0, 0.9 * (i % 2) * s, 0])
        out.append((w.color if i % 2 else light(w.color, 0.25), solid.outward((f[0] @ M + p + y, f[1])), 'chest'))
        out.append((glow, solid.sweep([p + y + d * ln * 0.16, p + y + d * ln * 0.7], 1.15 * s**0.5, 8), 'chest'))
    return pair_(out)
