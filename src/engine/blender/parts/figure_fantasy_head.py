"""Horns and ears. Their sizes are in head units: 1 is half the width of the head."""

import numpy as np
from figure import solid
from figure.field import smooth_curve, unit
from figure.wearer import check, choice, color, dark, factor, grown

SIZE = factor('size', 'Size', 1.0, 0.4, 2.5)
EAR_SIZE = factor('size', 'Size', 1.0, 0.6, 2.0)


def horn(w, path, r, ridges=0, tint=None, base=(0.46, -0.10, 0.86), tip=0.02, power=1.0):
    """A pair of tapering horns. `base`: direction of the root from the middle of the head; `path`: offsets
    from the root; `ridges`: number of rings."""
    b = w.scalp.on([unit(base)], 0.0)[0]
    P = b + np.array([(0, 0, 0), *path], float)
    n = 46 if ridges else 26
    P = smooth_curve(P, n)
    u = np.linspace(0, 1, n)
    R = r * ((1 - u) ** power * (1 - tip) + tip)
    if ridges:
        R = R * (1 + 0.13 * np.sin(u * 2 * np.pi * ridges) * (1 - u))
    R = np.maximum(R, 0.42 / w.fig.w)
    s = solid.sweep(P, R, 18)
    return [w.head(s, tint), w.head(solid.mirrored(s), tint)]


@grown(
    'horn_ram',
    'Ram curl horns',
    'Horns',
    '#d8c9a8',
    SIZE,
    factor('curl', 'Curl', 1.0, 0.3, 1.6),
    check('ridges', 'Ridges'),
    pair=True,
)
def horn_ram(w, size, curl, ridges):
    t = np.linspace(0.0, 5.6 * curl, 22)
    r = 0.52 * size * (1 - 0.085 * t)
    # A spiral next to the ear that moves outwards as it turns. It is turned halfway to the front, so that the
    # curl is visible from there.
    along = -r * np.cos(t)
    p = np.stack([0.66 * along + 0.075 * t * size, 0.75 * along - 0.05 * t, r * np.sin(t)], 1)
    p = p - p[0]
    return horn(
        w,
        p[1:] + (0.05, 0, 0),
        0.24 * size,
        int(3 + 11 * min(curl, 1)) if ridges else 0,
        base=(0.7, -0.05, 0.72),
        power=0.6,
        tip=0.06,
    )


@grown(
    'horn_devil', 'Devil horns', 'Horns', '#c2263f', SIZE, factor('curve', 'Curve', 1.0, 0.0, 2.0), pair=True
)
def horn_devil(w, size, curve):
    return horn(
        w,
        np.array(
            [
                (0.14, -0.06, 0.26),
                (0.18 - 0.04 * curve, -0.10 * curve, 0.52),
                (0.10 - 0.14 * curve, -0.06, 0.74),
            ]
        )
        * size,
        0.17 * size,
    )


@grown(
    'horn_unicorn', 'Unicorn horn', 'Horns', '#f6d365', SIZE, color('spiral', 'Spiral', '#ffffff'), pair=False
)
def horn_unicorn(w, size, spiral):
    b = w.scalp.on([unit((0, -0.62, 0.78))], 0.02)[0]
    way = unit((0, -0.42, 1))
    long = 1.15 * size
    out = [
        w.head(
            solid.sweep(
                [b - way * 0.15, b + way * long * 0.5, b + way * long],
                (0.19 * size, 0.11 * size, 0.03),
                22,
                smooth=20,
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
    'horn_goat',
    'Goat horns',
    'Horns',
    '#a89878',
    SIZE,
    factor('curve', 'Curve', 1.0, 0.2, 1.8),
    check('ridges', 'Ridges'),
    pair=True,
)
def horn_goat(w, size, curve, ridges):
    p = (
        np.array(
            [
                (0.08, 0.02, 0.40),
                (0.20, 0.22 * curve, 0.78),
                (0.34, 0.66 * curve, 1.00),
                (0.46, 1.02 * curve, 0.92),
            ]
        )
        * size
    )
    return horn(w, p, 0.18 * size, 13 if ridges else 0, base=(0.36, -0.2, 0.9), power=0.8)


@grown(
    'horn_dragon',
    'Dragon horns',
    'Horns',
    '#5d4a66',
    SIZE,
    color('tip', 'Small horns', '#c9a2e0'),
    pair=True,
    look={'turn': 48},
)
def horn_dragon(w, size, tip):
    out = horn(
        w,
        np.array([(0.20, 0.14, 0.30), (0.38, 0.50, 0.52), (0.50, 0.94, 0.62), (0.50, 1.30, 0.94)]) * size,
        0.27 * size,
        10,
        base=(0.5, 0.0, 0.84),
    )
    out += horn(
        w,
        np.array([(0.26, 0.18, 0.08), (0.46, 0.50, 0.24)]) * size,
        0.16 * size,
        tint=tip,
        base=(0.82, 0.0, 0.5),
    )
    return out + horn(
        w,
        np.array([(0.24, 0.16, -0.02), (0.40, 0.42, 0.06)]) * size,
        0.12 * size,
        tint=tip,
        base=(0.93, 0.12, 0.16),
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


@grown(
    'antlers_deer',
    'Deer antlers',
    'Horns',
    '#8a6238',
    SIZE,
    factor('points', 'Points', 3, 1, 4, 1),
    pair=True,
)
def antlers_deer(w, size, points):
    base = unit((0.42, 0.0, 0.88))
    b = w.scalp.on([base], 0.0)[0]
    main = smooth_curve(
        b + size * np.array([(0, 0, 0), (0.22, 0.10, 0.46), (0.56, 0.10, 0.92), (0.60, -0.04, 1.5)]), 24
    )
    solids = [solid.sweep(main, np.linspace(0.115, 0.035, 24) * size, 12)]
    for k, (i, d) in enumerate(
        (
            ((5), (0.06, -0.42, 0.34)),
            ((11), (0.36, -0.06, 0.40)),
            ((15), (-0.26, 0.02, 0.44)),
            ((19), (0.30, 0.0, 0.28)),
        )
    ):
        if k < points:
            p = main[i]
            d = np.array(d) * size
            solids.append(
                solid.sweep(
                    [p, p + d * 0.55 + (0, 0, -0.05 * size), p + d],
                    np.array([0.08, 0.07, 0.02]) * size,
                    10,
                    smooth=10,
                )
            )
    return [w.head(q) for s in solids for q in (s, solid.mirrored(s))]


@grown('ears_elf', 'Elf ears', 'Ears', '#f0c09a', EAR_SIZE, pair=True)
def ears_elf(w, size):
    at = np.array([0.97, 0.10, -0.16])
    P = [
        at - (0.10, 0, 0.14),
        at + np.array([0.20, 0.10, 0.10]) * size,
        at + np.array([0.52, 0.24, 0.42]) * size,
        at + np.array([0.86, 0.36, 0.78]) * size,
    ]
    s = solid.sweep(
        P, np.array([0.22, 0.27, 0.16, 0.03]) * size, 20, up=(0.45, -0.9, 0.0), flat=0.68, smooth=20
    )
    dish = solid.sweep(
        np.array(P[1:]) + (0.02, -0.085 * size, 0.0),
        np.array([0.16, 0.11, 0.05]) * size,
        14,
        up=(0.45, -0.9, 0.0),
        flat=0.5,
        smooth=16,
    )
    # Ears have the color of the skin unless the owner changed their color.
    c = w.fig.spec['skin'] if w.color == '#f0c09a' else w.color
    return [w.head(q, t) for a, t in ((s, c), (dish, dark(c, 0.12))) for q in (a, solid.mirrored(a))]


def animal_ear(w, outline, size, inner, base=(0.52, -0.02, 0.82), lean=(0.3, 0, 1), thick=0.38):
    """A flat ear with a colored inside. `outline`: rows of (height, half width)."""
    b = w.scalp.on([unit(base)], -0.06)[0]
    up = unit(lean)
    size = size * 1.15
    o = np.array(outline) * size
    P = b + o[:, :1] * up
    out = []
    s = solid.sweep(P, np.maximum(o[:, 1], 0.01), 20, up=(0, -1, 0.05), flat=thick, smooth=18)
    q = solid.sweep(
        P + (0, -0.055 * size, 0) + up * 0.02,
        np.maximum(o[:, 1] * 0.64, 0.008),
        16,
        up=(0, -1, 0.05),
        flat=thick * 0.75,
        smooth=18,
    )
    for a, c in ((s, None), (q, inner)):
        out += [w.head(a, c), w.head(solid.mirrored(a), c)]
    return out


INNER = color('inner', 'Inside', '#f3b9c4')


@grown('ears_cat', 'Cat ears', 'Ears', '#3b3340', EAR_SIZE, INNER, pair=True)
def ears_cat(w, size, inner):
    return animal_ear(w, [(0, 0.34), (0.25, 0.33), (0.55, 0.19), (0.82, 0.035)], size, inner)


@grown(
    'ears_fox',
    'Fox ears',
    'Ears',
    '#e0672b',
    EAR_SIZE,
    color('inner', 'Inside', '#fbf1e4'),
    color('tip', 'Tips', '#3a2823'),
    pair=True,
)
def ears_fox(w, size, inner, tip):
    out = animal_ear(w, [(0, 0.36), (0.3, 0.36), (0.68, 0.21), (1.06, 0.035)], size, inner, lean=(0.22, 0, 1))
    b = w.scalp.on([unit((0.52, -0.02, 0.82))], -0.06)[0] + unit((0.22, 0, 1)) * 0.72 * size
    s = solid.sweep(
        [b, b + unit((0.22, 0, 1)) * 0.18 * size, b + unit((0.22, 0, 1)) * 0.37 * size],
        np.array([0.235, 0.13, 0.012]) * size,
        18,
        up=(0, -1, 0.05),
        flat=0.42,
        smooth=8,
    )
    return [*out, w.head(s, tip), w.head(solid.mirrored(s), tip)]


@grown(
    'ears_bunny',
    'Bunny ears',
    'Ears',
    '#f4f1ea',
    EAR_SIZE,
    INNER,
    choice('fold', 'One ear folded', 'no', no='No', yes='Yes'),
    pair=True,
)
def ears_bunny(w, size, inner, fold):
    out = animal_ear(
        w,
        [(0, 0.2), (0.4, 0.25), (0.95, 0.26), (1.4, 0.18), (1.62, 0.03)],
        size,
        inner,
        (0.3, 0.02, 0.94),
        (0.16, 0.05, 1),
        0.36,
    )
    if fold == 'yes':
        # The right ear folds forwards at half its height.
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
        b,
        b + np.array([0.22, -0.04, 0.18]) * size,
        b + np.array([0.46, -0.08, -0.08]) * size,
        b + np.array([0.52, -0.10, -0.58]) * size,
    ]
    s = solid.sweep(P, np.array([0.2, 0.24, 0.3, 0.16]) * size, 18, up=(0.8, 0, 0.6), flat=0.46, smooth=22)
    return [w.head(s), w.head(solid.mirrored(s))]
