"""Clothes for figures. All fit by construction: they grow out of the body's own measures."""

import numpy as np

from figure import solid
from figure.field import mesh, settle, slope, smax, smin, smooth_curve, trace, unit
from figure.rig import turn as rotation
from figure.tailor import Flat, rounded
from figure.wearer import both, check, choice, color, dark, factor, light, wear

FIT = factor('fit', 'Looseness', 1.0, 0.5, 2.5)
LENGTH = factor('length', 'Length', 1.0, 0.5, 1.6)
SLEEVES = choice('sleeves', 'Sleeves', 'short', short='Short', long='Long')
WHITE, INK, GOLD, LEATHER = '#f4f1ea', '#2b2730', '#d8a93a', '#7a4a2b'


def top(w, fit, length, sleeve, base=1.9, hem=0.04, neck=0.0, trim=None, flare=1.5, cuff=2.0, collar=True):
    """Shirt, sleeves and their bands; returns the field and the bits."""
    low = w.z(0.42 + (hem - 0.42) * length)
    grow = base + (fit - 1) * (1.4 if fit > 1 else 0.9)
    high = w.neck - neck
    f = w.cloth(
        grow, low=low, high=high, arm=sleeve, sleeve=grow + 0.3 + 0.6 * max(fit - 1, 0), flare=flare + (fit - 1) * 1.6,
        leg=0.5 if low < w.z(0.3) else None, legs_join=8,
    )
    out = [w.sew(f, w.color, low, high + 6)]
    trim = trim or dark(w.color, 0.18)
    if sleeve:
        out += w.cuffs(f, 'arm', sleeve, trim, cuff)
    out += w.band(f, low + 1.1, trim, 2.2)
    if collar:
        out.append(w.collar(f, trim))
    return f, out, low, high


@wear('tshirt', 'T-shirt', 'clothes', 'Tops', '#3d7fd9', FIT, LENGTH, SLEEVES)
def tshirt(w, fit, length, sleeves):
    return top(w, fit, length, 0.62 if sleeves == 'short' else 1.88)[1]


@wear('tank_top', 'Tank top', 'clothes', 'Tops', '#e8743b', FIT, LENGTH, check('stripe', 'Chest stripe'))
def tank_top(w, fit, length, stripe):
    f, out, low, high = top(w, fit, length, None, neck=1.0, base=1.6)
    for side in (1, -1):
        p, n = w.along('arm', 0.02)
        p, n = p * (side, 1, 1), n * (side, 0, 0.25)
        out += w.trim(f, p - n * 2.6, n, dark(w.color, 0.18), 1.8, both=False)
    if stripe:
        out += w.band(f, w.z(0.56), WHITE, 3.2, 1.5)
    return out


@wear(
    'hoodie', 'Hoodie', 'clothes', 'Tops', '#6c5bb5', FIT, LENGTH, check('pocket', 'Front pocket'),
    check('strings', 'Strings'), layer=2,
)
def hoodie(w, fit, length, pocket, strings):
    f, out, low, high = top(w, fit, length, 1.86, base=2.5, cuff=3.6, flare=0.6, collar=False, hem=0.0)
    # The hood lies in folds around the neck, low in front.
    s = w.size
    P, way = w.neckline(f)
    back = np.clip(way[:, 1], -0.35, 1)
    path = P + way * (0.2 + 0.9 * back[:, None]) * s + np.array([0, 0, 1]) * (0.4 + 1.2 * back[:, None]) * s
    out.append((w.color, solid.sweep(path, s * (2.3 + 1.5 * np.clip(back, 0, 1)), 12, closed=True), 'chest'))
    front = w.front(f, w.z(0.22))
    if pocket:
        wide = w.ring(w.z(0.2))[0]
        o = np.array([(-0.62, 0), (0.62, 0), (0.62, 3.5), (0.4, 8.2), (-0.4, 8.2), (-0.62, 3.5)]) * (wide, s)
        o = np.concatenate([np.linspace(p, q, 6, endpoint=False) for p, q in zip(o, np.roll(o, -1, 0))])
        out.append((dark(w.color, 0.1), front.patch(o, 0.8, 0.4), 'cloth'))
    if strings:
        for x in (1, -1):
            f2 = w.front(f, high - 4)
            out.append(
                (WHITE, f2.seam([(x * 2.6 * s, 0), (x * 3.1 * s, -4 * s), (x * 2.8 * s, -9 * s)], 0.55), 'cloth')
            )
    return out


def placket(w, f, low, high, trim, count=5, button=WHITE):
    """Buttons in a row and the strip they sit on."""
    c = w.front(f, (low + high) / 2)
    tall = high - low
    out = [(trim, c.patch(rounded(0, -0.5, 3.0, tall - 3, 0.7), 0.55, 0.1), 'cloth')]
    for z in np.linspace(-tall / 2 + 4, tall / 2 - 4, count):
        out.append((button, c.button(0, z, 0.85, 1.0), 'cloth'))
    return out


def flaps(w, f, high, color_, long=6.0, wide=5.0):
    """The two points of a shirt's collar."""
    c, s, out = w.front(f, high), w.size, []
    for x in (1, -1):
        o = np.array([(0.3, -0.6), (wide, 2.2), (wide + 0.8, -0.5), (2.6, -long)]) * (x * s, s)
        o = np.concatenate([np.linspace(p, q, 5, endpoint=False) for p, q in zip(o, np.roll(o, -1, 0))])
        out.append((color_, c.patch(o, 1.1, 0.25), 'cloth'))
    return out


@wear(
    'button_shirt', 'Button shirt', 'clothes', 'Tops', '#7fb3d9', FIT, LENGTH,
    choice('sleeves', 'Sleeves', 'long', short='Short', long='Long'), check('pocket', 'Chest pocket'),
)
def button_shirt(w, fit, length, sleeves, pocket):
    f, out, low, high = top(w, fit, length, 0.62 if sleeves == 'short' else 1.88, trim=light(w.color, 0.25))
    out += placket(w, f, low, high - 1, light(w.color, 0.25))
    out += flaps(w, f, high - 1.5, light(w.color, 0.35))
    if pocket:
        x = w.ring(w.z(0.66))[0] * 0.48
        c = w.front(f, w.z(0.62))
        out.append((dark(w.color, 0.1), c.patch(rounded(x, 0, 5 * w.size, 5.4 * w.size, 0.8), 0.6, 0.2), 'cloth'))
    return out


@wear(
    'jacket', 'Jacket', 'clothes', 'Tops', '#8a3b32', FIT, LENGTH, color('shirt', 'Shirt below', '#f0ead8'),
    choice('style', 'Style', 'bomber', bomber='Bomber', suit='Suit'), layer=3,
)
def jacket(w, fit, length, shirt, style):
    suit = style == 'suit'
    f, out, low, high = top(
        w, fit, length, 1.9, base=2.9, cuff=1.6 if suit else 3.2, hem=-0.06 if suit else 0.06, collar=not suit
    )
    c, s = w.front(f, high - 1), w.size
    tall = high - low
    deep = tall * (0.58 if suit else 0.9)
    o = (
        np.array(
            [(-3.6, 0.5), (3.6, 0.5), (1.9 if not suit else 0.3, -deep / s), (-1.9 if not suit else -0.3, -deep / s)]
        )
        * s
    )
    o = np.concatenate([np.linspace(p, q, 9, endpoint=False) for p, q in zip(o, np.roll(o, -1, 0))])
    out.append((shirt, c.patch(o, 0.35, 0.25), 'cloth'))
    if suit:
        for x in (1, -1):
            o = np.array(
                [(3.0, 1.6), (6.4, 0.4), (7.0, -deep * 0.36 / s), (5.2, -deep * 0.42 / s), (0.2, -deep / s)]
            ) * (x * s, s)
            o = np.concatenate([np.linspace(p, q, 6, endpoint=False) for p, q in zip(o, np.roll(o, -1, 0))])
            out.append((dark(w.color, 0.2), c.patch(o, 0.9, 0.3), 'cloth'))
        for z in (0, 4.6):
            out.append((INK, c.button(0.4, -deep - 2.2 - z * s, 0.9, 0.8), 'cloth'))
    else:
        for x in (1, -1):
            out.append(
                (
                    light(w.color, 0.55),
                    c.seam([(x * 3.5 * s, 0), (x * 2.6 * s, -deep * 0.5), (x * 2.1 * s, -deep)], 0.6), 'cloth',
                )
            )
            p = w.front(f, w.z(0.24))
            out.append((dark(w.color, 0.3), p.seam([(x * 6.4 * s, -2.4 * s), (x * 8.6 * s, 2.4 * s)], 0.7), 'cloth'))
    return out


@wear(
    'sweater', 'Sweater', 'clothes', 'Tops', '#c8553d', FIT, LENGTH,
    choice('pattern', 'Pattern', 'rows', plain='Plain', rows='Snowy rows', ribs='Ribs'), layer=2,
)
def sweater(w, fit, length, pattern):
    f, out, low, high = top(w, fit, length, 1.86, base=2.3, cuff=3.4)
    out.append(w.collar(f, dark(w.color, 0.18), 3.6, 2.4, 0.6))
    if pattern == 'rows':
        for u in (0.72, 0.56):
            out += w.band(f, w.z(u), WHITE, 1.3, 0.7)
        P, way, _ = w.outline(f.piece['trunk'], (0, w.ring(w.z(0.64))[2], w.z(0.64)), (0, 0, 1), 18)
        for p, n in zip(P, way):
            out.append((WHITE, solid.ball(p, 0.85 * w.size, 8), 'cloth'))
    if pattern == 'ribs':
        for x in np.arange(-4, 5) * 2.6 * w.size:
            for back in (False, True):
                c = w.front(f, (low + w.z(0.9)) / 2, back)
                t = (w.z(0.9) - low) / 2 - 2.4
                out.append((light(w.color, 0.12), c.seam([(x, -t), (x, 0), (x, t)], 0.5), 'cloth'))
    return out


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
    'jeans', 'Jeans', 'clothes', 'Bottoms', '#3a5a8c', FIT, factor('length', 'Length', 1.0, 0.4, 1.05),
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
                (thread, c.seam([(x * r * 0.35, -0.4), (x * r * 0.5, -4 * s), (x * r * 0.86, -5 * s)], 0.38), 'cloth')
            )
            out.append((dark(w.color, 0.14), b.patch(rounded(x * r * 0.46, 0, 6 * s, 6 * s, 0.9), 0.5, 0.25), 'cloth'))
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
    'cargo_pants', 'Cargo pants', 'clothes', 'Bottoms', '#7b7a4b', FIT, factor('length', 'Length', 1.0, 0.4, 1.05),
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
            out.append((dark(w.color, 0.25), c.patch(rounded(0, 3.4 * s, 7.8 * s, 2.6 * s, 0.7), 1.8, 0.2), 'cloth'))
    return out


@wear(
    'leggings', 'Leggings', 'clothes', 'Bottoms', '#3b3552', factor('length', 'Length', 1.0, 0.4, 1.05),
    check('stripes', 'Side stripes'), layer=0,
)
def leggings(w, length, stripes):
    f, out, z = trousers(w, 1.0, leg_length(length, 1.9), base=0.8, cuff=dark(w.color, 0.1), wide=1.4)
    return out + (side_stripes(w, f, z, leg_length(length, 1.9), '#ef7f9a') if stripes else [])


@wear(
    'overalls', 'Overalls', 'clothes', 'Bottoms', '#4a76ad', FIT, factor('length', 'Length', 1.0, 0.4, 1.05),
    color('buttons', 'Buttons', GOLD), layer=2,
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
        # Straps over the shoulders, crossing behind.
        up = [(x * r * 0.5, w.z(0.72) - w.z(0.56)), (x * r * 0.52, w.z(0.92) - w.z(0.56))]
        P = [c.at(p, 0.6)[0][0] for p in up]
        b = w.front(over, w.z(0.56), back=True)
        Q = [
            b.at(p, 0.6)[0][0]
            for p in [
                (-x * r * 0.48, w.z(0.9) - w.z(0.56)), (x * r * 0.02, w.z(0.62) - w.z(0.56)),
                (x * r * 0.42, w.z(0.32) - w.z(0.56)),
            ]
        ]
        over_top = (P[-1] + Q[0]) / 2
        over_top[2] = max(P[-1][2], Q[0][2]) + 3.4 * s
        path = np.array([*P, over_top, *Q])
        path = smooth_curve(path, 40)
        path = settle(over, path, 6)
        n = slope(over, path)
        out.append((w.color, solid.sweep(path + n * 0.6, 1.7 * s, 10, up=n, flat=0.45), 'cloth'))
        out.append((buttons, c.button(x * r * 0.5, w.z(0.73) - w.z(0.56), 1.25 * s, 2.0), 'cloth'))
    return out


@wear(
    'skirt', 'Skirt', 'clothes', 'Bottoms', '#d9568c', factor('length', 'Length', 1.0, 0.5, 2.2),
    factor('flare', 'Flare', 1.0, 0.2, 2.0), check('pleats', 'Pleats'),
)
def skirt(w, length, flare, pleats):
    z = w.z(0.32)
    low = max(w.z(0.1) - 0.34 * w.low * length, 5)
    out = [w.skirt(w.color, z, low, 7 * flare * w.size, 22 if pleats else 0, 0.9)]
    f = w.cloth(1.7, low=w.z(0.0), high=w.z(0.6))
    return out + w.band(f, z - 0.3, dark(w.color, 0.2), 3.0, 1.2)


@wear(
    'dress', 'Dress', 'clothes', 'Tops', '#e2604f', factor('length', 'Length', 1.0, 0.5, 2.0),
    factor('flare', 'Flare', 1.0, 0.2, 2.0),
    choice('sleeves', 'Sleeves', 'short', none='None', short='Short', long='Long'), check('dots', 'Dots'),
)
def dress(w, length, flare, sleeves, dots):
    waist = w.z(0.36)
    sleeve = {'none': None, 'short': 0.5, 'long': 1.88}[sleeves]
    f = w.cloth(1.5, low=waist - 2, high=w.neck - 0.5, arm=sleeve, sleeve=2.0)
    low = max(w.z(0.1) - 0.42 * w.low * length, 4)
    out = [w.sew(f, w.color, waist - 2, w.neck + 6)]
    s = w.skirt(w.color, waist, low, 9 * flare * w.size, 9, 0.8)
    out += [s, *w.band(f, waist + 0.4, light(w.color, 0.75), 2.8, 1.2), w.collar(f, light(w.color, 0.75))]
    if sleeve:
        out += w.cuffs(f, 'arm', sleeve, light(w.color, 0.75), 1.8)
    if dots:
        p = s[1][0].reshape(24, 96, 3)
        for i in (3, 6, 9):
            for j in range((i // 3) % 2 * 4, 96, 8):
                out.append((light(w.color, 0.8), solid.ball(p[i, j], 1.15 * w.size, 8), 'skirt'))
    return out


@wear(
    'robe', 'Robe', 'clothes', 'Tops', '#4b3f8f', factor('length', 'Length', 1.0, 0.6, 1.1),
    color('trim', 'Trim', GOLD), check('belt', 'Belt'), layer=2,
)
def robe(w, length, trim, belt):
    waist = w.z(0.34)
    f = w.cloth(2.3, low=waist - 2, high=w.neck, arm=1.8, sleeve=3.0)
    low = max(w.low * (1 - length) + 3, 3)
    out = [w.sew(f, w.color, waist - 2, w.neck + 6)]
    s = w.skirt(w.color, waist, low, 7 * w.size, 11, 0.8, grow=2.2, f=w.cloth(2.3, leg=1.99, legs_join=6))
    out += [s, *w.cuffs(f, 'arm', 1.8, trim, 2.4), w.collar(f, trim, 2.4, 1.6)]
    hem = s[1][0].reshape(24, 96, 3)[11]
    out.append((trim, solid.sweep(hem + (0, 0, 0.8), 1.1, 8, closed=True), 'skirt'))
    c = w.front(f, w.z(0.66))
    t = w.z(0.98) - w.z(0.66)
    out.append((trim, c.patch(rounded(0, 0, 2.4 * w.size, 2 * t - 2, 0.8), 0.6, 0.3), 'cloth'))
    if belt:
        out += w.band(f, waist, dark(trim, 0.45), 2.8, 1.4)
    return out


# Shoes -----------------------------------------------------------------------------------------------------


def shoe(w, grow=1.3, high=1.0, color_=None, below=-0.8):
    """The foot in leather up to `high` (in foot heights); both feet as one solid."""
    s = w.fig.spec['foot']
    top_ = 7.4 * s * high
    pieces, shin = w.fig.skin('foot'), w.fig.skin('shin')
    # A shaft goes over trousers.
    shaft = grow + (1.1 if high > 1.4 else 0)

    def f(P):
        P = np.asarray(P)
        d = pieces(P) - grow
        if high > 0.9:
            d = smin(d, shin(P) - shaft, 3.0)
        # Left and right stay apart.
        d = smax(d, 0.5 - np.abs(P[:, 0]), 0.3)
        return smax(smax(d, P[:, 2] - top_, 0.5), below - P[:, 2], 0.4)

    x = w.fig.L[2][0] + 8 * s + grow + 1
    lo, hi = np.array([-x, -17 * s - grow - 3, below - 1]), np.array([x, 9 * s + grow, top_ + 1.5])
    return f, (color_ or w.color, mesh(f, lo, hi, 1.0, mirror=True), 'cloth'), top_


def sole(w, f, color_, low=-2.2, high=1.0, out=0.7, heel=0.0):
    s = w.fig.spec['foot']
    c = w.fig.L[2] * (1, 1, 0) + np.array([0.4 * s, -4.6 * s, 2.0])
    a = np.linspace(0, 2 * np.pi, 56, endpoint=False)
    way = np.stack([np.cos(a), np.sin(a), a * 0], 1)
    P = trace(lambda Q: -f(Q), np.broadcast_to(c, way.shape), way) + way * out
    t = solid.slab(P[:, :2], 0, high - low, 0.5, c[:2])
    p = t[0] + (0, 0, low)
    if heel:
        p = p.copy()
        back = np.clip((p[:, 1] - c[1]) / (8 * s), -1, 1)
        p[:, 2] -= np.where(p[:, 2] < low + 0.01, heel * np.clip(back * 4, 0, 1), 0)
    return both(color_, 'foot', (p, t[1]))


def laces(w, f, top_, color_, count=3):
    """Over the instep, or up the shaft of a boot."""
    s = w.fig.spec['foot']
    x, y, _ = w.fig.L[2]
    out = []
    if top_ > 10 * s:
        c = Flat(f, (x, y, 0), (0, 1, 0))
        spots = [(c, top_ * u) for u in np.linspace(0.5, 0.78, count)]
    else:
        c = Flat(f, (x + 0.5 * s, y - 8.0 * s, 0), (0, 0, -1), (0, -1, 0))
        spots = [(c, -1.4 * s + i * 1.9 * s) for i in range(count)]
    for c, v in spots:
        out.append(c.seam([(-1.9 * s, v), (0, v + 0.2), (1.9 * s, v)], 0.5 * s))
    return both(color_, 'foot', *out)


@wear(
    'sneakers', 'Sneakers', 'clothes', 'Shoes', '#e5484d', color('sole', 'Sole', WHITE), check('laces', 'Laces'),
    choice('cut', 'Cut', 'low', low='Low', high='High'),
)
def sneakers(w, sole_=None, laces_=None, cut='low', **k):
    f, s, top_ = shoe(w, 1.4, 1.24 if cut == 'low' else 1.8)
    out = [s, *sole(w, f, k['sole'])]
    p = w.fig.L[2] * (1, 1, 0) + (0, 0.3, top_ - 0.6)
    out += w.trim(f, p - (0, 0, 0.5), (0, 0, 1), k['sole'], 1.3, 0.9)
    if k['laces']:
        out += laces(w, f, top_, WHITE if k['sole'] != w.color else INK)
    return out


@wear(
    'boots', 'Boots', 'clothes', 'Shoes', '#6b4a33', factor('height', 'Height', 1.0, 0.7, 1.6),
    color('sole', 'Sole', '#2f2622'),
)
def boots(w, height, **k):
    f, s, top_ = shoe(w, 1.6, 2.3 * height)
    p = w.fig.L[2] * (1, 1, 0) + (0, 0, top_ - 1.2)
    return [
        s, *sole(w, f, k['sole'], -2.6, 0.8, 0.7, 0.0), *w.trim(f, p, (0, 0, 1), light(w.color, 0.2), 2.8, 1.4),
        *laces(w, f, top_, GOLD, 3),
    ]


@wear(
    'heels', 'Heels', 'clothes', 'Shoes', '#c2263f', factor('height', 'Heel height', 1.0, 0.5, 1.6),
    check('strap', 'Ankle strap'),
)
def heels(w, height, strap):
    s = w.fig.spec['foot']
    f, body, top_ = shoe(w, 0.9, 0.5)
    # Open on top: the instep shows.
    out = [body, *sole(w, f, dark(w.color, 0.3), -2.0 * height - 1, 0.9, 0.3)]
    x, y, _ = w.fig.L[2]
    h = 5.2 * height + 1.0
    heel = solid.lathe([(2.5 * s, 0.5), (1.9 * s, -h * 0.5), (1.7 * s, -h)], 20)
    toe = solid.lathe([(4.6 * s, 0.5), (4.4 * s, -h)], 28, squash=(1, 1.1))
    out = [
        body,
        *both(
            dark(w.color, 0.2), 'foot', solid.moved(heel, (x, y + 3.2 * s, 0.2)),
            solid.moved(toe, (x + 0.4, y - 8 * s, 0.2)),
        ),
    ]
    if strap:
        out += w.trim(w.fig.skin('foot', 'shin'), w.fig.L[2] + (0, 0, 1.5), (0, 0, 1), w.color, 1.4, 1.1)
    return out


@wear(
    'sandals', 'Sandals', 'clothes', 'Shoes', '#a8713d', color('sole', 'Sole', '#5d4330'),
    factor('straps', 'Straps', 2, 1, 3, 1),
)
def sandals(w, straps, **k):
    s = w.fig.spec['foot']
    f = w.fig.skin('foot')
    out = sole(w, lambda P: f(P) - 0.8, k['sole'], -1.8, 0.5, 0.5)
    x, y, _ = w.fig.L[2]
    for i in range(int(straps)):
        p = np.array([x + 0.6 * s, y - (9.4 - 4.0 * i) * s, 2.4 * s])
        out += w.trim(f, p, unit((0, -1, 0.25)), w.color, 2.4 * s, 1.2)
    out += w.trim(w.fig.skin('foot', 'shin'), w.fig.L[2] + (0, 0, 0.5), (0, 0.1, 1), w.color, 1.6, 1.2)
    return out


@wear(
    'slippers', 'Slippers', 'clothes', 'Shoes', '#f2a0b5',
    choice('ears', 'Look', 'bunny', plain='Plain', bunny='Bunny'),
)
def slippers(w, ears):
    s = w.fig.spec['foot']
    f, body, top_ = shoe(w, 2.0, 0.82)
    out = [body, *sole(w, f, WHITE, -2.0, 0.4, 0.3)]
    out += w.trim(f, w.fig.L[2] * (1, 1, 0) + (0, 0.3, top_ - 0.5), (0, 0, 1), WHITE, 1.8, 2.0)
    if ears == 'bunny':
        x, y, _ = w.fig.L[2]
        top_ = lambda dx, dy: np.array([x + dx * s, y + dy * s, 6.0 * s])
        for d in (1.7, -1.7):
            out += both(
                w.color, 'foot',
                solid.sweep(
                    [top_(d, -9), top_(d * 1.4, -8) + (0, 0, 4 * s), top_(d * 1.6, -5.6) + (0, 0, 7 * s)],
                    [1.0 * s, 1.7 * s, 0.4 * s], 10, flat=0.6, up=(0, -1, 0), smooth=12,
                ),
            )
            out += both(INK, 'foot', solid.ball((x + d * 0.8 * s + 0.4, y - 14.6 * s - 0.6, 4.4 * s), 0.7 * s, 10))
        out += both('#e0607f', 'foot', solid.ball((x + 0.4, y - 15.6 * s - 1, 3.2 * s), 0.8 * s, 10))
    return out


@wear(
    'cowboy_boots', 'Cowboy boots', 'clothes', 'Shoes', '#9a5b34', factor('height', 'Height', 1.0, 0.7, 1.4),
    color('trim', 'Stitching', '#f0d9a8'),
)
def cowboy_boots(w, height, trim):
    s = w.fig.spec['foot']
    f, body, top_ = shoe(w, 1.7, 2.9 * height)
    x, y, _ = w.fig.L[2]
    heel = solid.box((x - 3.4 * s, y + 0.5 * s, -3.2), (x + 3.6 * s, y + 5.4 * s, 0.5))
    out = [body, *sole(w, f, dark(w.color, 0.45), -1.6, 0.5, 0.5), *both(dark(w.color, 0.45), 'foot', heel)]
    out += w.trim(f, np.array([x, y + 0.2, top_ - 0.8]), (0, 0, 1), trim, 1.6, 1.2)
    for x2 in (1, -1):
        c = Flat(f, (x * x2 + 0, y, top_ * 0.66), (0, 1, 0))
        v = [(-2.6 * s, top_ * 0.2), (0, -top_ * 0.06), (2.6 * s, top_ * 0.2)]
        out.append((trim, c.seam(v, 0.5), 'cloth'))
        out.append((trim, c.seam([(a, b - 3.2) for a, b in v], 0.45), 'cloth'))
    return out


# Hats ------------------------------------------------------------------------------------------------------

SIZE = factor('size', 'Size', 1.0, 0.8, 1.5)


def dome(high, steps=10, wide=1.0, power=2.3):
    t = np.linspace(0, np.pi / 2, steps)
    return [(wide * np.cos(a) ** (2 / power) + 0.001, high * np.sin(a) ** (2 / power)) for a in t]


def bent(s, lean, start=0.4, side=0.0):
    """Leans the upper part of a hat backwards and sideways."""
    p, f = s
    t = np.maximum(p[:, 2] - start, 0)
    p = p.copy()
    p[:, 1] += lean * t**2
    p[:, 0] += side * t**2
    return p, f


def band(r0, r1, z0, z1, thick=0.03):
    """A ribbon around a hat."""
    return solid.lathe(
        [(r0 * 1.11 - 0.08, z0), (r0 * 1.11 + thick, z0), (r1 * 1.11 + thick, z1), (r1 * 1.11 - 0.08, z1)], 48,
        closed=True,
    )


def put(w, s, c=None, line=0.42, tilt=-7):
    return w.head(s, c, tilt, (0, 0.10, line))


def brim(r0, r1, z=0.0, thick=0.09, curl=0.0, droop=0.0, squash=(1, 1), wave=0.0):
    """A hat's brim; `curl` lifts its sides, `wave` ripples it."""
    a = np.linspace(0, 2 * np.pi, 72, endpoint=False)
    rows = []
    us = [0, 0.3, 0.6, 0.85, 1.0]
    for side in (0, 1):
        for u in us if side == 0 else us[::-1]:
            r = 1.11 * (r0 + (r1 - r0) * u)
            h = z - droop * u**2 + curl * u**2 * np.cos(a) ** 2 + wave * u * np.sin(5 * a)
            h = h + (0 if side == 0 else thick * (1 - 0.25 * u))
            rows.append(np.stack([r * np.cos(a) * squash[0], r * np.sin(a) * squash[1], h + a * 0], 1))
    return solid.loop(np.array(rows))


@wear(
    'cap_baseball', 'Baseball cap', 'clothes', 'Hats', '#d63a3a', SIZE,
    choice('turn', 'Visor', 'front', front='To the front', back='To the back'), color('visor', 'Visor', '#274472'),
    hat=True,
)
def cap_baseball(w, size, turn, visor):
    crown = solid.lathe(np.array([(1.0, -0.05), *dome(0.84 * size**0.6, wide=1.0)]) * (1.11, 1), 48)
    a = np.linspace(-1, 1, 19)
    rows = []
    # The visor: widest in the middle, bent down at its sides.
    for lift in (0, 0.085):
        for u in np.linspace(0, 1, 7) if not lift else np.linspace(1, 0, 7):
            reach = 1.0 + u * 0.62 * np.sqrt(np.clip(1 - (a * 0.97) ** 2, 0, 1)) * size
            t = a * 1.02
            rows.append(
                np.stack(
                    [
                        np.sin(t) * reach * 1.09, -np.cos(t) * reach * 1.09,
                        lift - 0.02 - 0.15 * a**2 * u - 0.10 * u * u + a * 0,
                    ],
                    1,
                )
            )
    s = solid.grid(np.array(rows).transpose(1, 0, 2))
    R = rotation((0, 0, 1), 180 if turn == 'back' else 0)
    out = [put(w, crown), put(w, solid.moved(s, 0, R), visor)]
    out.append(put(w, solid.ball((0, 0, 0.85 * size**0.6), (0.1, 0.1, 0.05), 12), visor))
    out.append(put(w, band(1.0, 1.0, -0.06, 0.05, 0.02), dark(w.color, 0.2)))
    for t in np.radians([0, 60, 120]):
        u = np.linspace(0.05, np.pi - 0.05, 25)
        shape = np.abs(np.cos(u)) ** (2 / 2.3), np.sin(u) ** (2 / 2.3)
        path = np.stack(
            [
                np.sign(np.cos(u)) * shape[0] * 1.11 * np.cos(t), np.sign(np.cos(u)) * shape[0] * 1.11 * np.sin(t),
                shape[1] * 0.84 * size**0.6,
            ],
            1,
        )
        out.append(put(w, solid.sweep(path, 0.018, 6), dark(w.color, 0.2)))
    return out


@wear(
    'beanie', 'Beanie', 'clothes', 'Hats', '#2f9e8f', SIZE, check('pompom', 'Pompom'), color('cuff', 'Cuff', '#f2e6cf'),
    hat=True,
)
def beanie(w, size, pompom, cuff):
    s = solid.lathe(np.array([(1.0, 0.0), *dome(0.94 * size**0.7, wide=1.02, power=2.1)]) * (1.11, 1), 72)
    p, f = s
    a = np.arctan2(p[:, 1], p[:, 0])
    s = p * np.stack([1 + 0.018 * np.cos(18 * a)] * 2 + [a * 0 + 1], 1), f
    ring = solid.lathe([(1.08, -0.08), (1.2, -0.07), (1.23, 0.06), (1.2, 0.2), (1.08, 0.22)], 72, closed=True)
    p, f = ring
    a = np.arctan2(p[:, 1], p[:, 0])
    ring = p * np.stack([1 + 0.014 * np.cos(36 * a)] * 2 + [a * 0 + 1], 1), f
    out = [put(w, s), put(w, ring, cuff)]
    if pompom:
        out.append(put(w, pom((0, 0, 0.94 * size**0.7 + 0.2), 0.27), cuff))
    return out


def pom(c, r):
    p, f = solid.ball((0, 0, 0), 1, 22)
    n = unit(p)
    bump = 1 + 0.10 * np.sin(9 * n[:, 0] + 1) * np.sin(9 * n[:, 1]) * np.sin(9 * n[:, 2] + 2) * 2
    return p * bump[:, None] * r + np.asarray(c), f


@wear(
    'top_hat', 'Top hat', 'clothes', 'Hats', '#2b2a33', SIZE, factor('height', 'Height', 1.0, 0.5, 1.8),
    color('band', 'Band', '#b3263a'), hat=True,
)
def top_hat(w, size, height, **k):
    h = 1.15 * height * size
    s = solid.lathe(
        np.array([(0.98, -0.02), (0.95, h * 0.3), (0.95, h * 0.7), (1.02, h * 0.97), (0.97, h), (0.01, h)]) * (1.11, 1),
        56,
    )
    return [
        put(w, s), put(w, brim(0.9, 1.52 * size**0.5, 0, 0.09, 0.12)), put(w, band(0.97, 0.95, 0.06, 0.28), k['band']),
    ]


@wear(
    'cowboy_hat', 'Cowboy hat', 'clothes', 'Hats', '#a9713f', SIZE, factor('brim', 'Brim', 1.0, 0.7, 1.4),
    color('band', 'Band', '#4a2f1d'), hat=True,
)
def cowboy_hat(w, size, **k):
    h = 1.06 * size**0.7
    p, f = solid.lathe(np.array([(1.0, -0.02), *dome(h, wide=0.98, power=3.2)]) * (1.11, 1), 64)
    p = p.copy()
    t = np.clip(p[:, 2] / h, 0, 1)
    # A crease along the top and two dents in front.
    p[:, 2] -= 0.2 * size * t**3 * np.exp(-((p[:, 0] / 0.30) ** 2))
    p[:, 0] *= 1 - 0.20 * t**2 * np.clip(0.4 - p[:, 1], 0, 1.2)
    r = 1.0 + 0.78 * k['brim']
    return [
        put(w, (p, f)), put(w, brim(0.9, r, 0, 0.09, 0.36 * k['brim'], 0.10, (1, 0.92))),
        put(w, band(1.0, 0.985, 0.05, 0.2), k['band']),
    ]


@wear(
    'wizard_hat', 'Wizard hat', 'clothes', 'Hats', '#3f3a8c', SIZE, factor('height', 'Height', 1.0, 0.6, 1.6),
    factor('bend', 'Bend', 1.0, 0.0, 2.0), check('stars', 'Stars'), color('band', 'Band and stars', GOLD), hat=True,
)
def wizard_hat(w, size, height, bend, stars, **k):
    h = 2.0 * height * size
    us = np.linspace(0, 1, 26)
    r = 0.99 * (1 - us) ** 0.88 * (1 + 0.05 * np.sin(us * 22) * (1 - us)) + 0.02
    prof = np.stack([r * 1.11, us * h], 1)
    lean = 0.24 * bend / height
    s = bent(solid.lathe([(1.09, -0.03), *prof], 56), lean, 0.5, 0.04 * bend)
    out = [
        put(w, s), put(w, brim(0.9, 1.75, 0, 0.09, 0, 0.10, wave=0.035)),
        put(w, band(0.99, 0.92, 0.04, 0.2, 0.035), k['band']),
    ]
    if stars:
        a5 = np.linspace(0, 2 * np.pi, 10, endpoint=False) + np.pi / 2
        star = np.stack([np.cos(a5), np.sin(a5)], 1) * np.where(np.arange(10) % 2, 0.45, 1)[:, None]
        for az, u, r5 in (
            (-15, 0.24, 0.2), (38, 0.40, 0.15), (-50, 0.45, 0.14), (100, 0.28, 0.18), (160, 0.42, 0.16),
            (-110, 0.26, 0.18), (215, 0.2, 0.17), (5, 0.56, 0.11),
        ):
            a = np.radians(az)
            rad = 1.11 * float(np.interp(u, us, r))
            slope_ = np.arctan2(1.0, h)
            out_ = np.array([np.sin(a) * np.cos(slope_), -np.cos(a) * np.cos(slope_), np.sin(slope_)])
            side = np.array([np.cos(a), np.sin(a), 0])
            up = np.cross(out_, side)
            o = solid.slab(star * r5, -0.03, 0.035, 0.0)
            q = o[0] @ np.stack([side, up, out_]) + np.array([np.sin(a) * rad, -np.cos(a) * rad, u * h])
            out.append(put(w, solid.outward(bent((q, o[1]), lean, 0.5, 0.04 * bend)), k['band']))
    return out


@wear(
    'witch_hat', 'Witch hat', 'clothes', 'Hats', '#3a2a4d', SIZE, factor('bend', 'Bend', 1.0, 0.0, 2.0),
    color('band', 'Band', '#e2762b'), hat=True,
)
def witch_hat(w, size, bend, **k):
    h = 1.75 * size
    us = np.linspace(0, 1, 24)
    r = 0.99 * (1 - us) ** 0.8 * (1 + 0.07 * np.sin(us * 17 + 1) * (1 - us)) + 0.02
    s = bent(solid.lathe([(1.09, -0.03), *np.stack([r * 1.11, us * h], 1)], 56), 0.20 * bend, 0.55, 0.36 * bend)
    buckle = solid.joined(
        *(
            solid.box(*b)
            for b in (
                ((-0.2, -1.2, 0.03), (-0.13, -1.0, 0.29)), ((0.13, -1.2, 0.03), (0.2, -1.0, 0.29)),
                ((-0.21, -1.21, 0.02), (0.21, -1.01, 0.08)), ((-0.21, -1.21, 0.24), (0.21, -1.01, 0.3)),
            )
        )
    )
    return [
        put(w, s), put(w, brim(0.9, 1.95, 0, 0.09, 0, 0.05, wave=0.05)),
        put(w, band(1.0, 0.9, 0.04, 0.28, 0.035), k['band']), put(w, buckle, GOLD),
    ]


@wear('chef_hat', 'Chef hat', 'clothes', 'Hats', '#f7f5ef', SIZE, factor('puff', 'Puff', 1.0, 0.7, 1.6), hat=True)
def chef_hat(w, size, puff):
    h = 0.62 * size
    b = solid.lathe(np.array([(1.0, -0.03), (1.02, h), (0.01, h)]) * (1.11, 1), 48)
    prof = smooth_curve(
        [
            (0.95, h - 0.1), (1.08 + 0.16 * puff, h + 0.18), (1.12 + 0.2 * puff, h + 0.42 * puff),
            (0.9, h + 0.66 * puff), (0.4, h + 0.72 * puff), (0.01, h + 0.7 * puff),
        ],
        22,
    )
    p, f = solid.lathe(np.maximum(prof, (0.01, 0)) * (1.11, 1), 90)
    a = np.arctan2(p[:, 1], p[:, 0])
    p = p * np.stack([1 + 0.055 * np.cos(11 * a)] * 2 + [a * 0 + 1], 1)
    return [put(w, b, light(w.color, 0.1)), put(w, (p, f), dark(w.color, 0.04))]


@wear('santa_hat', 'Santa hat', 'clothes', 'Hats', '#cf2e2e', SIZE, factor('droop', 'Droop', 1.0, 0.3, 1.5), hat=True)
def santa_hat(w, size, droop):
    path = smooth_curve(
        [
            (0, 0, -0.05), (0, 0, 0.45), (0.16 * droop, 0.05, 0.95), (0.72 * droop, 0.1, 1.2 - 0.2 * droop),
            (1.16 * droop, 0.12, 1.1 - 0.75 * droop),
        ],
        26,
    ) * (1, 1, size)
    s = solid.sweep(path, smooth_curve([1.1, 1.08, 0.66, 0.34, 0.12], 26), 40, up=(0, 1, 0))
    p, f = solid.lathe([(1.0, -0.12), (1.24, -0.1), (1.31, 0.05), (1.24, 0.2), (1.0, 0.22)], 80, closed=True)
    a = np.arctan2(p[:, 1], p[:, 0])
    p = p * np.stack([1 + 0.018 * np.sin(16 * a + 9 * p[:, 2])] * 2 + [a * 0 + 1], 1)
    return [put(w, s), put(w, (p, f), WHITE), put(w, pom(path[-1], 0.24), WHITE)]


@wear('party_hat', 'Party hat', 'clothes', 'Hats', '#ef5da8', SIZE, color('dots', 'Dots', '#ffd23f'), hat=False)
def party_hat(w, size, dots):
    h = 1.3 * size
    r = 0.6 * size
    s = solid.lathe([(r, 0), (r * 0.5, h * 0.5), (0.03, h)], 40)
    at = lambda s, c=None: w.head(s, c, 0, (0.1, 0.02, 0.98))
    out = [
        at(s), at(pom((0, 0, h), 0.16), dots),
        at(
            solid.lathe([(r * 0.9, -0.04), (r * 1.08, -0.03), (r * 1.08, 0.07), (r * 0.9, 0.07)], 40, closed=True), dots
        ),
    ]
    for i, u in enumerate((0.22, 0.42, 0.62)):
        for a in np.linspace(0, 2 * np.pi, 7 - 2 * i, endpoint=False) + i:
            q = r * (1 - u)
            out.append(at(solid.ball((q * np.cos(a), q * np.sin(a), u * h), 0.085, 10), dots))
    return out


@wear('grad_cap', 'Graduation cap', 'clothes', 'Hats', '#26304f', SIZE, color('tassel', 'Tassel', GOLD), hat=True)
def grad_cap(w, size, tassel):
    s = solid.lathe(np.array([(1.0, -0.08), (1.0, 0.3), (0.92, 0.7), (0.01, 0.82)]) * (1.11, 1), 48)
    r = 1.42 * size
    o = np.array([(r, 0), (0, r), (-r, 0), (0, -r)])
    o = np.concatenate([np.linspace(p, q, 8, endpoint=False) for p, q in zip(o, np.roll(o, -1, 0))])
    board = solid.slab(o, 0.78, 0.89, 0.03)
    t = r * 0.55
    cord = solid.sweep(
        [(0, 0, 0.91), (t * 0.6, -t * 0.6, 0.93), (t * 0.97, -t * 0.97, 0.89), (t, -t, 0.59), (t, -t, 0.39)], 0.035, 8,
        smooth=24,
    )
    tuft = solid.lathe([(0.05, 0.12), (0.09, 0.06), (0.06, 0.02), (0.12, -0.3), (0.01, -0.3)], 16)
    return [
        put(w, s), put(w, board), put(w, cord, tassel), put(w, solid.moved(tuft, (t, -t, 0.31)), tassel),
        put(w, solid.ball((0, 0, 0.90), (0.1, 0.1, 0.05), 12), tassel),
    ]


# Worn on top -----------------------------------------------------------------------------------------------


@wear(
    'scarf', 'Scarf', 'clothes', 'Wearables', '#d9483b', factor('thick', 'Thickness', 1.0, 0.6, 1.6),
    color('stripes', 'Stripes', '#f5e9d0'),
)
def scarf(w, thick, stripes):
    f = w.cloth(2.2, low=w.z(0.1), high=w.neck + 9, arm=0.4)
    s = w.size * thick
    w.neck + 0.6
    P, way = w.neckline(w.cloth(1.9, low=w.z(0.1), high=w.neck, arm=0.4))
    a = np.linspace(0, 2 * np.pi, len(P), endpoint=False)
    out = [
        (
            w.color,
            solid.sweep(
                P + way * 1.0 * s + np.array([0, 0, 1]) * (1.0 + 0.5 * np.sin(a * 2))[:, None], 2.5 * s, 12,
                closed=True, flat=0.8, up=way,
            ),
            'chest',
        )
    ]
    out.append(
        (
            w.color, solid.sweep(P + way * 1.3 * s - np.array([0, 0, 2.0]), 2.3 * s, 12, closed=True, flat=0.8, up=way),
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
                    np.linspace(path[i], path[i] * 0.6 + path[i + 1] * 0.4, 3), 3.15 * s, 14, up=n[i], flat=0.46
                ),
                'cloth',
            )
        )
    for dx in np.linspace(-2.2, 2.2, 5) * s:
        e = path[-1] + (dx, 0, 0)
        out.append((stripes, solid.sweep([e + (0, 0, 0.4), e - (0, 0.2, 2.6 * s)], [0.6 * s, 0.45 * s], 7), 'cloth'))
    out.append((w.color, solid.ball(path[1], (2.9 * s, 2.3 * s, 2.6 * s), 14), 'chest'))
    return out


@wear(
    'tie', 'Tie', 'clothes', 'Wearables', '#b3263a', LENGTH,
    choice('pattern', 'Pattern', 'stripes', plain='Plain', stripes='Stripes'),
)
def tie(w, length, pattern):
    f = w.cloth(2.5, low=w.z(0.0), high=w.neck, arm=0.4, flare=1.2)
    c, s = w.front(f, w.neck - 2), w.size
    L = (w.z(0.9) - w.z(0.2)) * length
    wide = lambda u: (1.2 + 1.9 * u) * s
    o = [(-wide(0), -2 * s), (wide(0), -2 * s), (wide(1), -L + 3 * s), (0, -L), (-wide(1), -L + 3 * s)]
    o = np.concatenate([np.linspace(p, q, 7, endpoint=False) for p, q in zip(np.array(o), np.roll(o, -1, 0))])
    out = [(w.color, c.patch(o, 0.9, 0.5), 'cloth')]
    knot = np.array([(-2.3, 1.0), (2.3, 1.0), (1.3, -2.6), (-1.3, -2.6)]) * s
    knot = np.concatenate([np.linspace(p, q, 5, endpoint=False) for p, q in zip(knot, np.roll(knot, -1, 0))])
    out.append((dark(w.color, 0.15), c.patch(knot, 1.7, 0.7), 'cloth'))
    out.append(w.collar(f, w.color, 1.8, 1.2, 0.7))
    if pattern == 'stripes':
        for u in np.arange(0.22, 0.85, 0.17):
            x = wide(u) * 0.86
            out.append(
                (
                    light(w.color, 0.65), c.seam([(-x, -L * u - 1.1 * s), (0, -L * u), (x, -L * u + 1.1 * s)], 0.5),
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
            (w.color, solid.sweep(path, [1.1 * s, 2.2 * s, 3.2 * s], 16, up=(0, 1, 0), flat=0.5, smooth=12), 'chest')
        )
        if dots:
            for d in ((2.4, 0.8), (4.2, -1.1), (4.5, 1.4)):
                out.append(
                    (WHITE, solid.ball(at + (x * d[0] * s, -(0.7 + 0.18 * d[0]) * s, d[1] * s), 0.68 * s, 10), 'chest')
                )
    out.append((dark(w.color, 0.2), solid.ball(at - (0, 0.3, 0), (1.2 * s, 1.4 * s, 1.5 * s), 14), 'chest'))
    return out


@wear(
    'belt', 'Belt', 'clothes', 'Wearables', '#6b4226', factor('width', 'Width', 1.0, 0.6, 1.8),
    color('buckle', 'Buckle', GOLD),
)
def belt(w, width, buckle):
    f = w.cloth(2.6, low=w.z(-0.1), high=w.z(0.8), leg=0.4, legs_join=6, flare=0.5)
    z, s = w.z(0.2), w.size
    wide = 3.4 * s * width
    out = w.band(f, z, w.color, wide, 1.2)
    c = w.front(f, z)
    at, n = c.at([(0, 0)])
    for o, k in (
        (rounded(0, 0, 6.4 * s, wide + 2, 1.0), buckle), (rounded(0, 0, 3.6 * s, wide - 1, 0.5), dark(w.color, 0.3)),
    ):
        out.append((k, c.patch(o, 1.3 if k == buckle else 1.75, 0.2), 'cloth'))
    return out


@wear('backpack', 'Backpack', 'clothes', 'Wearables', '#2f8f6b', SIZE, color('pocket', 'Pocket', '#f0b13c'))
def backpack(w, size, pocket):
    s = w.size * size
    z = w.z(0.56)
    at = w.back(z, 2.0)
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
                [at + (-2.4 * s, 1, 9.6 * s), at + (0, 1.4, 13 * s), at + (2.4 * s, 1, 9.6 * s)], 0.8 * s, 8, smooth=14
            ),
            'chest',
        )
    )
    f = w.cloth(2.7, low=w.z(0.1), high=w.neck + 4, arm=0.5)
    return out + straps(w, f, dark(w.color, 0.2), z + 8 * s, z - 7 * s)


def straps(w, f, color_, top_, low, wide=1.8):
    """Two straps from the back over the shoulders and under the arms."""
    r = w.ring(w.z(0.8))[0] * 0.56
    out = []
    y = w.ring(w.z(0.6))[2]
    d = w.ring(w.z(0.6))[1] + 4
    pts = [
        (r * 0.8, y + d, top_), (r, y + d * 0.4, w.top + 6), (r * 1.05, y - d * 0.3, w.top + 5),
        (r * 1.08, y - d, w.z(0.72)), (r * 1.2, y - d, w.z(0.5)), (r * 1.75, y - d * 0.3, w.z(0.34)),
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
    'cape', 'Cape', 'clothes', 'Wearables', '#c4283c', factor('length', 'Length', 1.0, 0.4, 1.15),
    factor('width', 'Width', 1.0, 0.6, 1.6), color('clasp', 'Clasps', GOLD),
)
def cape(w, length, width, clasp):
    s = w.size
    f = w.cloth(3.0, low=w.z(-0.2), high=w.neck, arm=0.4)
    P, way = w.neckline(f)
    low = max(w.neck - (w.neck - 3) * length * 0.94, 2)
    n = 49
    v = np.linspace(-1, 1, n)
    y0 = w.ring(w.z(0.9))[2]
    # From the neckline over the shoulders, then behind the arms to the hem: (height, half width, depth, how far
    # round to the front in degrees).
    a = np.arctan2(P[:, 0], P[:, 1] - y0)
    order = np.argsort(a)
    around = np.radians(112) * v
    ring = np.stack([np.interp(around, a[order], P[order, i], period=2 * np.pi) for i in range(3)], 1)
    rows = [ring + (0, 0, 0.6)]
    A = w.fig.A[0]
    deep = lambda z: max(w.ring(q)[1] + w.ring(q)[2] - y0 for q in np.linspace(z, w.top, 6))
    over = np.stack([(A[0] + 1.5) * np.sin(around), y0 + (deep(w.z(0.9)) + 3.5) * np.cos(around)], 1)
    top_ = trace(f.whole, np.concatenate([over, np.full((n, 1), w.neck + 14)], 1), np.array([0, 0, -1.0]), far=34)[:, 2]
    rows.append(np.concatenate([over, np.clip(top_ + 0.8, w.top - 9 * s, w.neck - 0.5)[:, None]], 1))
    wide = A[0] + 3
    for u, far, out_ in ((0.25, 74, 4.5), (0.55, 62, 9), (0.8, 60, 13), (1.0, 60, 16)):
        z = w.top - 7 * s - (w.top - 7 * s - low) * (u - 0.12) / 0.88
        t = np.radians(far) * v
        x = (wide * (0.94 + 0.2 * u) + 9 * s * u) * width * np.sin(t) / np.sin(np.radians(62))
        y = y0 + (deep(max(z, w.low)) + 3 + out_ * s) * (0.45 + 0.55 * np.cos(t)) + 2.4 * s * u * np.cos(v * 14)
        rows.append(np.stack([x, y, np.full(n, z)], 1))
    cloth = smooth_curve(np.array(rows).reshape(len(rows), -1), 30).reshape(30, n, 3)
    out = [(w.color, solid.sheet(cloth, np.full((30, n), 1.5)), 'cape'), w.collar(f, w.color, 2.6, 1.8, 0.4)]
    for i in (0, -1):
        out.append(
            (
                clasp,
                solid.ball(
                    ring[i] + unit((ring[i] - (0, y0, ring[i][2])) * (1, 1, 0)) * 1.2, (1.9 * s, 1.6 * s, 1.9 * s), 14
                ),
                'chest',
            )
        )
    return out


@wear(
    'chain_necklace', 'Chain necklace', 'clothes', 'Wearables', GOLD, factor('thick', 'Thickness', 1.0, 0.6, 1.8),
    choice('pendant', 'Pendant', 'star', none='None', star='Star', heart='Heart', coin='Coin'),
)
def chain_necklace(w, thick, pendant):
    f = w.cloth(2.3, low=w.z(0.1), high=w.neck + 8, arm=0.4)
    s = w.size
    P, way, _ = w.outline(f.piece['trunk'], (0, w.ring(w.neck - 3)[2] + 1, w.neck - 2.6), unit((0, -0.55, 1)), 30)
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
                    p + way[i] * 0.5 + np.cos(a) * t * r + np.sin(a) * up * r * 0.62, max(0.66 * thick * s, 0.48), 7,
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
                [16 * np.sin(a) ** 3, 13 * np.cos(a) - 5 * np.cos(2 * a) - 2 * np.cos(3 * a) - np.cos(4 * a)], 1
            )
            / 6, 'coin': np.stack([np.sin(a), np.cos(a)], 1) * 2.7,
        }[pendant] * s
        b = solid.slab(o, -0.6, 0.9, 0.5, (0, 0))
        out.append((w.color, solid.outward((np.stack([b[0][:, 0], -b[0][:, 2], b[0][:, 1]], 1) + p, b[1])), 'chest'))
    return out


@wear('headphones', 'Headphones', 'clothes', 'Wearables', '#32384a', SIZE, color('pads', 'Pads', '#f06a5a'))
def headphones(w, size, pads):
    a = np.linspace(-np.pi / 2, np.pi / 2, 25)
    path = np.stack([1.22 * np.sin(a), a * 0 + 0.08, -0.08 + 1.42 * np.cos(a) ** 0.9], 1)
    out = [w.head(solid.sweep(path, 0.09 * size, 12, up=np.stack([np.sin(a), a * 0, np.cos(a)], 1), flat=0.5))]
    for x in (1, -1):
        cup = solid.lathe([(0.3, 0), (0.36, 0.08), (0.34, 0.22), (0.22, 0.28), (0.01, 0.28)], 32)
        pad = solid.lathe([(0.33, -0.13), (0.38, -0.05), (0.37, 0.05), (0.01, 0.06)], 32)
        for s, c in ((cup, None), (pad, pads)):
            q = s[0] * size
            q = np.stack([q[:, 2] * x, q[:, 0], q[:, 1]], 1) + (1.16 * x, 0.08, -0.14)
            out.append(w.head(solid.outward((q, s[1])), c))
    return out
