"""Pants, shorts, overalls and skirts."""

import numpy as np

from figure import solid
from figure.field import settle, slope, smooth_curve, trace
from figure.tailor import Flat, rounded
from figure.wearer import check, color, dark, factor, light, wear
from parts.figure_tops import FIT, LENGTH

WHITE, GOLD = '#f4f1ea', '#d8a93a'


def trousers(w, fit, leg, base=1.2, high=0.3, cuff=None, belt=None, flare=0.0, wide=2.0, loose=1.0):
    grow = base + (fit - 1) * (1.4 if fit > 1 else 0.6) * loose
    z = w.z(high)
    f = w.cloth(grow, high=z, leg=leg, dip=0, leg_flare=flare + max(fit - 1, 0) * 1.4)
    cuff = cuff or light(w.color, 0.18)
    out = [w.sew(f, w.color, None, z)]
    out += w.cuffs(f, 'leg', leg, cuff, wide)
    out += w.band(f, z - 1.3, belt or dark(w.color, 0.15), 2.8, 1.0)
    return f, out, z


def leg_length(length, most=1.84):
    return float(np.clip(0.3 + (most - 0.3) * length, 0.25, 1.95))


@wear(
    'jeans',
    'Jeans',
    'clothes',
    'Bottoms',
    '#3a5a8c',
    FIT,
    factor('length', 'Length', 1.0, 0.4, 1.05),
    check('patches', 'Pockets and seams'),
)
def jeans(w, fit, length, patches):
    f, out, z = trousers(w, fit, leg_length(length), wide=2.6, cuff=light(w.color, 0.35))
    if patches:
        s, thread = w.size, '#d59a4a'
        c, b = w.front(f, z - 3), w.front(f, z - 7 * s, back=True)
        for x in (1, -1):
            r = w.ring(z)[0]
            out.append(
                (
                    thread,
                    c.seam([(x * r * 0.35, -0.4), (x * r * 0.5, -4 * s), (x * r * 0.86, -5 * s)], 0.38),
                    'cloth',
                )
            )
            out.append(
                (
                    dark(w.color, 0.14),
                    b.patch(rounded(x * r * 0.46, 0, 6 * s, 6 * s, 0.9), 0.5, 0.25),
                    'cloth',
                )
            )
        out.append((thread, c.button(0, 1.6, 1.0, 0.9), 'cloth'))
        out.append((thread, c.seam([(1.5, 0), (1.7, -4 * s), (0.2, -7 * s)], 0.36), 'cloth'))
    return out


@wear('shorts', 'Shorts', 'clothes', 'Bottoms', '#e0a73c', FIT, LENGTH, check('stripes', 'Side stripes'))
def shorts(w, fit, length, stripes):
    f, out, z = trousers(w, fit, leg_length(length, 0.86), base=1.6, flare=1.2)
    if stripes:
        out += side_stripes(w, f, z, leg_length(length, 0.86), WHITE)
    return out


def side_stripes(w, f, z, leg, tint):
    out = []
    for x in (1, -1):
        p, _ = w.along('leg', leg)
        c = Flat(f, (0, w.fig.L[0][1], 0), (-x, 0, 0))
        zs = np.linspace(z - 4, p[2] + 2.4, 6)
        s = c.strand(np.stack([zs * 0, zs], 1), [0.9] * 6, lift=0.0, steps=24, flat=0.6)
        out.append((tint, s, 'cloth'))
    return out


@wear(
    'cargo_pants',
    'Cargo pants',
    'clothes',
    'Bottoms',
    '#7b7a4b',
    FIT,
    factor('length', 'Length', 1.0, 0.4, 1.05),
    check('pockets', 'Side pockets'),
)
def cargo_pants(w, fit, length, pockets):
    f, out, z = trousers(w, fit, leg_length(length), base=1.7, wide=2.8)
    if pockets and length > 0.45:
        s = w.size
        p, _ = w.along('leg', 0.72)
        for x in (1, -1):
            c = Flat(f, (0, p[1], p[2]), (-x, 0, 0))
            out.append((dark(w.color, 0.12), c.patch(rounded(0, 0, 7 * s, 8 * s, 0.9), 1.3, 0.3), 'cloth'))
            out.append(
                (dark(w.color, 0.25), c.patch(rounded(0, 3.4 * s, 7.8 * s, 2.6 * s, 0.7), 1.8, 0.2), 'cloth')
            )
    return out


@wear(
    'leggings',
    'Leggings',
    'clothes',
    'Bottoms',
    '#3b3552',
    factor('length', 'Length', 1.0, 0.4, 1.05),
    check('stripes', 'Side stripes'),
    layer=0,
)
def leggings(w, length, stripes):
    f, out, z = trousers(w, 1.0, leg_length(length, 1.9), base=0.8, cuff=dark(w.color, 0.1), wide=1.4)
    return out + (side_stripes(w, f, z, leg_length(length, 1.9), '#ef7f9a') if stripes else [])


@wear(
    'overalls',
    'Overalls',
    'clothes',
    'Bottoms',
    '#4a76ad',
    FIT,
    factor('length', 'Length', 1.0, 0.4, 1.05),
    color('buttons', 'Buttons', GOLD),
    layer=2,
)
def overalls(w, fit, length, buttons):
    f, out, z = trousers(w, fit, leg_length(length), base=2.3, high=0.36, wide=2.8, cuff=light(w.color, 0.35))
    s = w.size
    over = w.cloth(2.3, low=w.z(0.1), high=w.neck + 4, arm=0.3)
    c = w.front(over, w.z(0.56))
    r = w.ring(w.z(0.6))[0]
    bib = rounded(0, -1, r * 1.25, w.z(0.78) - w.z(0.3), 1.6)
    out.append((w.color, c.patch(bib, 0.9, 0.3), 'cloth'))
    out.append((dark(w.color, 0.14), c.patch(rounded(0, 0.2, r * 0.66, 6.4 * s, 1.0), 1.7, 0.3), 'cloth'))
    for x in (1, -1):
        # The straps go over the shoulders and cross in the back.
        up = [(x * r * 0.5, w.z(0.72) - w.z(0.56)), (x * r * 0.58, w.z(0.9) - w.z(0.56))]
        P = [c.at(p, 0.6)[0][0] for p in up]
        b = w.front(over, w.z(0.56), back=True)
        Q = [
            b.at(p, 0.6)[0][0]
            for p in [
                (-x * r * 0.6, w.z(0.88) - w.z(0.56)),
                (x * r * 0.02, w.z(0.62) - w.z(0.56)),
                (x * r * 0.42, w.z(0.32) - w.z(0.56)),
            ]
        ]
        # Find the shoulder's surface from above. A straight line from the chest to the back would run through
        # the shoulder.
        y = np.linspace(P[-1][1], Q[0][1], 7)[1:-1]
        top = np.stack([np.full(5, x * r * 0.74), y, np.full(5, w.neck + 30)], 1)
        path = np.array([*P, *trace(over, top, np.array([0, 0, -1.0])), *Q])
        path = smooth_curve(path, 40)
        path = settle(over, path, 6)
        n = slope(over, path)
        out.append((w.color, solid.sweep(path + n * 0.6, 1.7 * s, 10, up=n, flat=0.45), 'cloth'))
        out.append((buttons, c.button(x * r * 0.5, w.z(0.73) - w.z(0.56), 1.25 * s, 2.0), 'cloth'))
    return out


@wear(
    'skirt',
    'Skirt',
    'clothes',
    'Bottoms',
    '#d9568c',
    factor('length', 'Length', 1.0, 0.5, 2.2),
    factor('flare', 'Flare', 1.0, 0.2, 2.0),
    check('pleats', 'Pleats'),
    skirt=True,
)
def skirt(w, length, flare, pleats):
    z = w.z(0.32)
    low = max(w.z(0.1) - 0.34 * w.low * length, 5)
    out = [w.skirt(w.color, z, low, 7 * flare * w.size, 22 if pleats else 0, 0.9)]
    f = w.cloth(1.7, low=w.z(0.0), high=w.z(0.6))
    return out + w.band(f, z - 0.3, dark(w.color, 0.2), 3.0, 1.2)
