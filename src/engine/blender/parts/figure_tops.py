"""Shirts, jackets, dresses and robes. They are built from the figure's own measurements, so they fit every
figure."""

import numpy as np

from figure import solid
from figure.tailor import rounded
from figure.wearer import check, choice, color, dark, factor, light, wear

FIT = factor('fit', 'Looseness', 1.0, 0.5, 2.5)
LENGTH = factor('length', 'Length', 1.0, 0.5, 1.6)
SLEEVES = choice('sleeves', 'Sleeves', 'short', short='Short', long='Long')
WHITE, INK, GOLD = '#f4f1ea', '#2b2730', '#d8a93a'


def top(w, fit, length, sleeve, base=1.9, hem=0.04, neck=0.0, trim=None, flare=1.0, cuff=2.0, collar=True):
    """A shirt with sleeves and their bands. Returns its shape as a field, its pieces, and the heights of its
    lower and upper edge."""
    low = w.z(0.42 + (hem - 0.42) * length)
    grow = base + (fit - 1) * (1.4 if fit > 1 else 0.9)
    high = w.neck - neck
    f = w.cloth(
        grow,
        low=low,
        high=high,
        arm=sleeve,
        sleeve=grow + 0.3 + 0.6 * max(fit - 1, 0),
        flare=flare + (fit - 1) * 1.6,
        leg=0.5 if low < w.z(0.3) else None,
        legs_join=8,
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
    f, out, low, high = top(w, fit, length, None, neck=1.0, base=1.9)
    if stripe:
        out += w.band(f, w.z(0.68), WHITE, 4.2, 1.2)
    return out


@wear(
    'hoodie',
    'Hoodie',
    'clothes',
    'Tops',
    '#6c5bb5',
    FIT,
    LENGTH,
    check('pocket', 'Front pocket'),
    check('strings', 'Strings'),
    layer=2,
)
def hoodie(w, fit, length, pocket, strings):
    f, out, low, high = top(w, fit, length, 1.86, base=2.5, cuff=3.6, flare=0.6, collar=False, hem=0.0)
    # The hood lies in folds around the neck and is low in front.
    s = w.size
    P, way = w.neckline(f)
    back = np.clip(way[:, 1], -0.35, 1)
    path = P + way * (0.2 + 0.9 * back[:, None]) * s + np.array([0, 0, 1]) * (0.4 + 1.2 * back[:, None]) * s
    out.append((w.color, solid.sweep(path, s * (2.3 + 1.5 * np.clip(back, 0, 1)), 12, closed=True), 'chest'))
    front = w.front(f, w.z(0.22))
    if pocket:
        wide = w.ring(w.z(0.2))[0]
        o = np.array([(-0.62, 0), (0.62, 0), (0.62, 3.5), (0.4, 8.2), (-0.4, 8.2), (-0.62, 3.5)]) * (wide, s)
        o = solid.outline(o, 6)
        out.append((dark(w.color, 0.1), front.patch(o, 0.8, 0.4), 'cloth'))
    if strings:
        for x in (1, -1):
            f2 = w.front(f, high - 4)
            out.append(
                (
                    WHITE,
                    f2.seam([(x * 2.6 * s, 0), (x * 3.1 * s, -4 * s), (x * 2.8 * s, -9 * s)], 0.55),
                    'cloth',
                )
            )
    return out


def placket(w, f, low, high, trim, count=5, button=WHITE):
    """A row of buttons and the strip that they sit on."""
    c = w.front(f, (low + high) / 2)
    tall = high - low
    out = [(trim, c.patch(rounded(0, -0.5, 3.0, tall - 3, 0.7), 0.55, 0.1), 'cloth')]
    for z in np.linspace(-tall / 2 + 4, tall / 2 - 4, count):
        out.append((button, c.button(0, z, 0.85, 1.0), 'cloth'))
    return out


def flaps(w, f, high, color_, long=6.0, wide=5.0):
    """The two points of a shirt collar."""
    c, s, out = w.front(f, high), w.size, []
    for x in (1, -1):
        o = np.array([(0.3, -0.6), (wide, 2.2), (wide + 0.8, -0.5), (2.6, -long)]) * (x * s, s)
        o = solid.outline(o, 5)
        out.append((color_, c.patch(o, 1.1, 0.25), 'cloth'))
    return out


@wear(
    'button_shirt',
    'Button shirt',
    'clothes',
    'Tops',
    '#7fb3d9',
    FIT,
    LENGTH,
    choice('sleeves', 'Sleeves', 'long', short='Short', long='Long'),
    check('pocket', 'Chest pocket'),
)
def button_shirt(w, fit, length, sleeves, pocket):
    f, out, low, high = top(w, fit, length, 0.62 if sleeves == 'short' else 1.88, trim=light(w.color, 0.25))
    out += placket(w, f, low, high - 1, light(w.color, 0.25))
    out += flaps(w, f, high - 1.5, light(w.color, 0.35))
    if pocket:
        x = w.ring(w.z(0.66))[0] * 0.48
        c = w.front(f, w.z(0.62))
        out.append(
            (dark(w.color, 0.1), c.patch(rounded(x, 0, 5 * w.size, 5.4 * w.size, 0.8), 0.6, 0.2), 'cloth')
        )
    return out


@wear(
    'jacket',
    'Jacket',
    'clothes',
    'Tops',
    '#8a3b32',
    FIT,
    LENGTH,
    color('shirt', 'Shirt below', '#f0ead8'),
    choice('style', 'Style', 'bomber', bomber='Bomber', suit='Suit'),
    layer=3,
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
            [
                (-3.6, 0.5),
                (3.6, 0.5),
                (1.9 if not suit else 0.3, -deep / s),
                (-1.9 if not suit else -0.3, -deep / s),
            ]
        )
        * s
    )
    o = solid.outline(o, 9)
    out.append((shirt, c.patch(o, 0.35, 0.25), 'cloth'))
    if suit:
        for x in (1, -1):
            o = np.array(
                [(3.0, 1.6), (6.4, 0.4), (7.0, -deep * 0.36 / s), (5.2, -deep * 0.42 / s), (0.2, -deep / s)]
            ) * (x * s, s)
            o = solid.outline(o, 6)
            out.append((dark(w.color, 0.2), c.patch(o, 0.9, 0.3), 'cloth'))
        for z in (0, 4.6):
            out.append((INK, c.button(0.4, -deep - 2.2 - z * s, 0.9, 0.8), 'cloth'))
    else:
        for x in (1, -1):
            out.append(
                (
                    light(w.color, 0.55),
                    c.seam([(x * 3.5 * s, 0), (x * 2.6 * s, -deep * 0.5), (x * 2.1 * s, -deep)], 0.6),
                    'cloth',
                )
            )
            p = w.front(f, w.z(0.24))
            out.append(
                (dark(w.color, 0.3), p.seam([(x * 6.4 * s, -2.4 * s), (x * 8.6 * s, 2.4 * s)], 0.7), 'cloth')
            )
    return out


@wear(
    'sweater',
    'Sweater',
    'clothes',
    'Tops',
    '#c8553d',
    FIT,
    LENGTH,
    choice('pattern', 'Pattern', 'rows', plain='Plain', rows='Snowy rows', ribs='Ribs'),
    layer=2,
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


@wear(
    'dress',
    'Dress',
    'clothes',
    'Tops',
    '#e2604f',
    factor('length', 'Length', 1.0, 0.5, 2.0),
    factor('flare', 'Flare', 1.0, 0.2, 2.0),
    choice('sleeves', 'Sleeves', 'short', none='None', short='Short', long='Long'),
    check('dots', 'Dots'),
    skirt=True,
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
        p = s[1][0][: 12 * 96].reshape(12, 96, 3)
        for i in (3, 6, 9):
            for j in range((i // 3) % 2 * 4, 96, 8):
                out.append((light(w.color, 0.8), solid.ball(p[i, j], 1.15 * w.size, 8), 'skirt'))
    return out


@wear(
    'robe',
    'Robe',
    'clothes',
    'Tops',
    '#4b3f8f',
    factor('length', 'Length', 1.0, 0.6, 1.1),
    color('trim', 'Trim', GOLD),
    check('belt', 'Belt'),
    layer=2,
    skirt=True,
)
def robe(w, length, trim, belt):
    waist = w.z(0.34)
    f = w.cloth(2.3, low=waist - 2, high=w.neck, arm=1.8, sleeve=3.0)
    low = max(w.low * (1 - length) + 3, 3)
    out = [w.sew(f, w.color, waist - 2, w.neck + 6)]
    s = w.skirt(w.color, waist, low, 7 * w.size, 11, 0.8, grow=2.2, f=w.cloth(2.3, leg=1.99, legs_join=6))
    out += [s, *w.cuffs(f, 'arm', 1.8, trim, 2.4), w.collar(f, trim, 2.4, 1.6)]
    hem = s[1][0][11 * 96 : 12 * 96]
    out.append((trim, solid.sweep(hem + (0, 0, 0.8), 1.1, 8, closed=True), 'skirt'))
    c = w.front(f, w.z(0.66))
    t = w.z(0.98) - w.z(0.66)
    out.append((trim, c.patch(rounded(0, 0, 2.4 * w.size, 2 * t - 2, 0.8), 0.6, 0.3), 'cloth'))
    if belt:
        out += w.band(f, waist, dark(trim, 0.45), 2.8, 1.4)
    return out
