"""Hair, beards, glasses and masks."""

import numpy as np

from figure import hair, solid
from figure.face import Canvas
from figure.field import mesh, smax, smooth_curve, unit
from figure.wearer import check, choice, color, dark, factor, light, wear
from figure.wings import feather

VOLUME = factor('volume', 'Volume', 1.0, 0.5, 1.8)
BROWN = '#5a3a22'


def locks(w, solids, c=None, how='head'):
    return [(c or w.color, s, how) for s in solids]


@wear(
    'hair_short',
    'Short hair',
    'hair',
    None,
    BROWN,
    VOLUME,
    factor('fringe', 'Fringe', 1.0, 0.0, 1.3),
    choice('parting', 'Parting', 'left', left='Left', right='Right'),
)
def hair_short(w, volume, fringe, parting):
    return locks(w, hair.short(w.fig, volume, 1 if parting == 'left' else -1, fringe))


@wear(
    'hair_long',
    'Long hair',
    'hair',
    None,
    '#6b3a1f',
    factor('length', 'Length', 1.0, 0.4, 2.0),
    VOLUME,
    choice('parting', 'Parting', 'left', left='Left', right='Right'),
)
def hair_long(w, length, volume, parting):
    s, p = w.scalp, 1 if parting == 'left' else -1
    out = [s.cap(0.07)]
    for i, az in enumerate(np.arange(74, 290, 15)):
        out.append(hair.hanging(s, az, 1.55 - 0.08 * (i % 2), 0.25, 0.08 * volume, 0.42, length))
    for az in np.arange(82, 282, 24):
        out.append(hair.hanging(s, az, 1.3, 0.26, 0.15 * volume, 0.4, length, 0.03))
    for az in (62, -62):
        out.append(hair.hanging(s, az, 1.2, 0.19, 0.10 * volume, 0.5, length))
    out += hair.bangs(s, volume, p, 1.0, False)
    return locks(w, out)


def tail(w, root, way_, length, wide, drop=1.0, count=5):
    """A bunch of locks that comes out of a hair tie."""
    out = []
    k = w.fig.w
    for i in range(count):
        t = (i - (count - 1) / 2) / count
        side = np.array([t * 1.1, 0.06 * np.cos(i * 2), 0])
        p = [
            root,
            root + np.array(way_) * 0.35 + side * 0.3,
            root + np.array(way_) * 0.6 + side + (0, 0.05, -0.35 * drop * length),
            root + np.array(way_) * 0.4 + side * 0.7 + (0, 0, -1.25 * length * drop),
        ]
        path = smooth_curve(w.scalp.mm(np.array(p)), 20)
        b = np.linspace(0, 2 * np.pi, 18, endpoint=False)
        shape = np.stack([np.cos(b), np.sin(b) * (1 + 0.14 * np.cos(6 * b) * (np.sin(b) > 0))], 1)
        r = np.interp(np.linspace(0, 1, 20), [0, 0.3, 0.6, 0.85, 1], [0.45, 0.95, 1, 0.7, 0.06]) * wide * k
        out.append(solid.sweep(path, r, up=(0, 1, 0.2), flat=0.7, shape=shape))
    return out


def tie(w, at, way_, c, r=0.17):
    t = unit(np.array(way_, float))
    a = np.linspace(0, 2 * np.pi, 24, endpoint=False)[:, None]
    u = unit(np.cross(t, (1, 0, 0)))
    P = np.array(at) + r * (np.cos(a) * u + np.sin(a) * np.cross(t, u))
    return (c, solid.sweep(w.scalp.mm(P), 0.07 * w.fig.w, 10, closed=True), 'head')


@wear(
    'hair_ponytail',
    'Ponytail',
    'hair',
    None,
    '#b8481f',
    factor('length', 'Length', 1.0, 0.4, 1.8),
    VOLUME,
    check('fringe', 'Fringe'),
    color('tie', 'Hair tie', '#3d7fd9'),
    look={'turn': 98},
)
def hair_ponytail(w, length, volume, fringe, **k):
    s = w.scalp
    goal = (0, 0.86, 0.62)
    out = hair.pulled(s, goal, volume)
    root = s.on([unit(goal)], 0.04)[0]
    bits = locks(w, out + tail(w, root, (0, 0.75, 0.22), length, 0.24 * volume))
    if fringe:
        bits += locks(w, hair.bangs(s, 0.8 * volume, 1, 1.0))
    return [*bits, tie(w, root + np.array((0, 0.75, 0.22)) * 0.22, (0, 0.75, 0.22), k['tie'], 0.2)]


@wear(
    'hair_bun',
    'Hair bun',
    'hair',
    None,
    '#5a3a22',
    factor('size', 'Bun size', 1.0, 0.6, 1.8),
    choice('buns', 'Buns', 'one', one='One', two='Two'),
    check('fringe', 'Fringe', False),
)
def hair_bun(w, size, buns, fringe):
    s = w.scalp
    out = hair.pulled(s, (0, 0.55, 0.9) if buns == 'one' else (0, 0.3, 1), 1.0)
    for x in (0,) if buns == 'one' else (0.62, -0.62):
        way_ = unit((x, 0.55 if not x else 0.2, 0.9))
        r = 0.36 * size * (1 if not x else 0.86)
        c = s.on([way_], r * 0.62)[0]
        # The bun is a rope of hair wound into a ball.
        t = np.linspace(0.02, 0.98, 90)
        u = unit(np.cross(way_, (1, 0.1, 0)))
        v = np.cross(way_, u)
        lat = (t - 0.5) * np.pi
        a = t * 2 * np.pi * 4.2
        P = c + r * 0.82 * (
            np.cos(lat)[:, None] * (np.cos(a)[:, None] * u + np.sin(a)[:, None] * v)
            + np.sin(lat)[:, None] * way_
        )
        out.append(solid.sweep(s.mm(P), 0.135 * size * w.fig.w, 10))
        b = solid.ball((0, 0, 0), r * 0.85, 18)
        out.append((s.mm(b[0] + c), b[1]))
    if fringe:
        out += hair.bangs(s, 0.9, 1, 1.0)
    return locks(w, out)


@wear(
    'hair_mohawk',
    'Mohawk',
    'hair',
    None,
    '#e0406b',
    factor('height', 'Height', 1.0, 0.4, 2.0),
    color('sides', 'Sides', '#4a3328'),
)
def hair_mohawk(w, height, sides):
    s = w.scalp
    out = [(sides, s.cap(0.03), 'head')]
    for i, t in enumerate(np.linspace(-0.62, 2.05, 12)):
        d = np.array([0, np.sin(t), np.cos(t)])
        p = s.on([d], -0.04)[0]
        h = 0.62 * height * (0.75 + 0.35 * np.sin(np.clip((t + 0.9) / 2.6, 0, 1) * np.pi))
        lean = np.array([0, 0.28, 0.1])
        for x in (-0.07, 0.07):
            q = [
                p + (x, 0, 0),
                p + d * h * 0.5 + (x * 1.1, 0.02, 0),
                p + d * h + lean * h * 0.7 + (x * 0.4, 0, 0),
            ]
            b = np.linspace(0, 2 * np.pi, 14, endpoint=False)
            shape = np.stack([np.cos(b), np.sin(b)], 1)
            out.append(
                (
                    w.color,
                    solid.sweep(
                        s.mm(np.array(q)),
                        np.array([0.2, 0.19, 0.015]) * w.fig.w,
                        up=(1, 0, 0),
                        flat=0.55,
                        shape=shape,
                        smooth=12,
                    ),
                    'head',
                )
            )
    return out


@wear('hair_afro', 'Afro', 'hair', None, '#33231c', factor('size', 'Size', 1.0, 0.4, 1.6))
def hair_afro(w, size):
    rng = np.random.default_rng(4)
    n = 260
    g = np.arange(n) + 0.5
    lat, lon = np.arccos(1 - 2 * g / n), np.pi * (1 + 5**0.5) * g
    C = np.stack([np.cos(lon) * np.sin(lat), np.sin(lon) * np.sin(lat), np.cos(lat)], 1) + rng.normal(
        0, 0.02, (n, 3)
    )
    C = unit(C)

    sc, fig = w.scalp, w.fig
    k = 0.22 + 0.24 * size

    def f(P):
        Q = (np.asarray(P) - fig.c) / (fig.w, fig.w, fig.w * fig.tall)
        v = Q - (0, 0.2, 0.3)
        r = np.linalg.norm(v, axis=1)
        close = np.max((v / np.maximum(r, 0.1)[:, None]).astype('f') @ C.T.astype('f'), axis=1)
        ball = r - 1.0 - k - 0.06 * np.clip((close - 0.975) / 0.025, -1, 1)
        d = np.minimum(ball, sc.f(Q.astype('f')) - 0.1)
        az = np.degrees(np.arctan2(np.abs(Q[:, 0]), -Q[:, 1]))
        # Leave the face free of hair. The opening gets wider towards the outside.
        face_ = np.interp(az, [0, 40, 62, 84, 100, 180], [0.56, 0.5, 0.2, -0.3, -0.62, -0.72])
        return smax(d, (face_ - Q[:, 2]) * 0.75, 0.16) * fig.w

    b = fig.w * (1.6 + k)
    s = mesh(
        f, fig.c - (b, b, 1.2 * fig.w), fig.c + (b, b, b * fig.tall), max(0.8, fig.w * 0.05), mirror=True
    )
    return [(w.color, s, 'head')]


# Glasses and masks ----------------------------------------------------------------------------------------


def canvas(w, f=None):
    return Canvas(f or w.fig.skin('head'), w.fig.c, w.fig.w, tall=w.fig.tall)


def frames_(w, size=1.0, shape='round', thick=0.035):
    """Returns the rims, the bridge and the temples of glasses, and the outlines of the lenses for dark glass."""
    k = canvas(w)
    eu, ev, rx, ry = w.fig.spec['eye']
    r = np.array([0.285, 0.275]) * size
    if shape == 'square':
        r = r * (1.08, 0.86)
    a = np.linspace(0, 2 * np.pi, 40, endpoint=False)
    p = {'round': 2.0, 'square': 4.2, 'cat': 2.6}[shape]
    o = np.stack(
        [
            np.sign(np.cos(a)) * np.abs(np.cos(a)) ** (2 / p) * r[0],
            np.sign(np.sin(a)) * np.abs(np.sin(a)) ** (2 / p) * r[1],
        ],
        1,
    )
    if shape == 'cat':
        o[:, 1] += np.clip(o[:, 0], 0, 1) * np.clip(o[:, 1], 0, 1) * 1.4
        o[:, 0] += np.clip(o[:, 1], 0, 1) * 0.12
    c = np.array([max(eu, r[0] + 0.07), ev - 0.01])
    P, _ = k.at([c + (0.9 * r[0], 0), c - (0.9 * r[0], 0), c + (0, r[1]), c - (0, r[1]), c], 0)
    Q = (P - w.fig.c) / (w.fig.w, w.fig.w, w.fig.w * w.fig.tall)
    # The lens is flat and just clears the cheek, the brow and the lashes.
    slope_ = (Q[0, 1] - Q[1, 1]) / (Q[0, 0] - Q[1, 0]) * 0.75
    y0 = min(float((Q[:, 1] - slope_ * (Q[:, 0] - Q[4, 0])).min()), Q[4, 1]) - 0.10
    at = lambda uv: np.stack([uv[:, 0], y0 + slope_ * (uv[:, 0] - Q[4, 0]), uv[:, 1]], 1)
    rim = at(c + o)
    out = [(rim, True)]
    bridge = np.array([rim[np.argmin(rim[:, 0] - 0.12 * rim[:, 2])]])
    b = bridge[0] * (1, 1, 1) + (0, 0, 0.02)
    out.append((np.array([b, (b[0] * 0.4, b[1] - 0.02, b[2] + 0.05), (0, b[1] - 0.02, b[2] + 0.06)]), False))
    e = rim[np.argmax(rim[:, 0] + 0.3 * rim[:, 2])]
    ear = 1.1
    out.append(
        (
            np.array(
                [
                    e,
                    (max(e[0] + 0.1, ear * 0.96), e[1] * 0.55, e[2]),
                    (ear, 0.02, e[2]),
                    (ear - 0.02, 0.26, e[2] - 0.16),
                ]
            ),
            False,
        )
    )
    return out, rim, thick


def spectacles(w, size, shape, thick, c=None):
    lines, rim, t = frames_(w, size, shape, thick)
    out = []
    for P, closed in lines:
        s = solid.sweep(P, t, 10, closed=True) if closed else solid.sweep(P, t, 10, smooth=18)
        for q in (s, solid.mirrored(s)):
            out.append(w.head(q, c))
    return out, rim


def lenses(w, rim, c):
    out = []
    mid = rim.mean(0)
    rows = [
        mid + (rim - mid) * u + (0, dy, 0)
        for u, dy in ((0.5, 0.035), (1.0, 0.035), (1.0, -0.025), (0.5, -0.04))
    ]
    s = solid.grid(np.array(rows))
    for q in (s, solid.mirrored(s)):
        out.append(w.head(q, c))
    return out


SHAPE = choice('shape', 'Shape', 'round', round='Round', square='Square', cat='Cat eye')


@wear(
    'glasses',
    'Glasses',
    'face',
    'Accessories',
    '#3a3550',
    factor('size', 'Size', 1.0, 0.8, 1.3),
    SHAPE,
    factor('thick', 'Frame thickness', 1.0, 0.7, 2.0),
    animals=True,
)
def glasses(w, size, shape, thick):
    return spectacles(w, size, shape, 0.034 * thick)[0]


@wear(
    'sunglasses',
    'Sunglasses',
    'face',
    'Accessories',
    '#2a2730',
    factor('size', 'Size', 1.0, 0.8, 1.4),
    choice('shape', 'Shape', 'square', round='Round', square='Square', cat='Cat eye'),
    color('lens', 'Lenses', '#4a5a78'),
    animals=True,
)
def sunglasses(w, size, shape, lens):
    out, rim = spectacles(w, size * 1.08, shape, 0.045)
    return out + lenses(w, rim, lens)


@wear(
    'goggles',
    'Goggles',
    'face',
    'Accessories',
    '#8a5a32',
    choice('place', 'Worn', 'up', up='On the forehead', eyes='Over the eyes'),
    color('lens', 'Lenses', '#7fd0d9'),
    color('rim', 'Rims', '#d8a93a'),
    animals=True,
)
def goggles(w, place, lens, rim):
    v = 0.62 if place == 'up' else w.fig.spec['eye'][1]
    f = lambda P: (
        w.scalp.f(((np.asarray(P) - w.fig.c) / (w.fig.w, w.fig.w, w.fig.w * w.fig.tall)).astype('f'))
        * w.fig.w
        - 0.13 * w.fig.w
    )
    k = canvas(w, f)
    a = np.linspace(0, 2 * np.pi, 64, endpoint=False)
    ways = np.stack([np.sin(a), -np.cos(a), np.full(64, 0.0)], 1)
    h = v - 0.10 * (1 + ways[:, 1])
    r = np.sqrt(np.clip(1 - h**2, 0.1, 1))
    P = w.scalp.on(np.stack([ways[:, 0] * r, ways[:, 1] * r, h], 1), 0.15)
    up = unit(P * (1, 1, 0.3))
    out = [w.head(solid.sweep(P, 0.10, 10, closed=True, up=up, flat=0.35))]
    for x in (1, -1):
        c = (x * 0.36, v)
        at, n = k.at([c])
        q, n = at[0], unit(n[0] * (1, 1, 0.6))
        u = unit(np.cross((0, 0, 1.0), n))
        R = np.stack([u, np.cross(n, u), n], 1)
        ring = solid.lathe(
            [(0.24, -0.12), (0.33, -0.12), (0.33, 0.10), (0.27, 0.15), (0.24, 0.12)], 32, closed=True
        )
        glass = solid.lathe([(0.25, -0.1), (0.25, 0.06), (0.12, 0.10), (0.01, 0.105)], 32)
        for s, col in ((ring, rim), (glass, lens)):
            out.append((col, (s[0] * w.fig.w @ R.T + q, s[1]), 'head'))
    k2 = k.at([(0, v)])[0][0]
    out.append((rim, solid.ball(k2, (0.12 * w.fig.w, 0.1 * w.fig.w, 0.06 * w.fig.w), 12), 'head'))
    return out


@wear(
    'eye_patch',
    'Eye patch',
    'face',
    'Accessories',
    '#26222b',
    choice('eye', 'Eye', 'left', left='Left', right='Right'),
    check('skull', 'Bone mark', False),
)
def eye_patch(w, eye, skull):
    x = 1 if eye == 'left' else -1
    eu, ev, rx, ry = w.fig.spec['eye']
    k = canvas(w)
    a = np.linspace(0, 2 * np.pi, 36, endpoint=False)
    o = np.stack([np.cos(a) * 0.27, np.sin(a) * 0.27 - 0.02 * np.cos(2 * a)], 1)
    o[:, 1] = np.minimum(o[:, 1], 0.2)
    out = [(w.color, k.sticker(o + (x * eu, ev), 0.07, 0.06, sink=0.02), 'head')]
    t = np.linspace(0, 2 * np.pi, 72, endpoint=False)
    d = np.stack([np.sin(t), -np.cos(t), np.zeros(72)], 1)
    # The band rises from the covered eye to the other side of the forehead.
    h = ev + 0.24 + 0.30 * (1 - np.sin(t) * x) * 0.5 + 0.05 * np.cos(t)
    r = np.sqrt(np.clip(1 - h**2, 0.1, 1))
    P = w.scalp.on(np.stack([d[:, 0] * r, d[:, 1] * r, h], 1), 0.07)
    out.append(w.head(solid.sweep(P, 0.06, 8, closed=True, up=unit(P), flat=0.7)))
    if skull:
        for p in ([(-0.12, -0.1), (0.12, 0.08)], [(-0.12, 0.08), (0.12, -0.1)]):
            uv = np.array(p) + (x * eu, ev)
            at = k.at(np.linspace(uv[0], uv[1], 7), 0.135)[0]
            out.append(('#f4f1ea', solid.sweep(at, 0.03 * w.fig.w, 8), 'head'))
    return out


@wear(
    'mask_masquerade',
    'Masquerade mask',
    'face',
    'Accessories',
    '#7a2f8f',
    color('trim', 'Trim', '#d8a93a'),
    check('feathers', 'Feathers'),
)
def mask_masquerade(w, trim, feathers):
    eu, ev, rx, ry = w.fig.spec['eye']
    k = canvas(w)
    n = 44
    # Half a mask with a hole for the eye: a ring from the edge of the hole to the edge of the mask.
    a = np.linspace(0, 2 * np.pi, n, endpoint=False)
    hole = np.stack([eu + np.cos(a) * rx * 1.3, ev + np.sin(a) * ry * 1.16], 1)
    edge = np.stack(
        [
            eu + np.cos(a) * np.where(np.cos(a) > 0, 0.46, eu + 0.005),
            ev + np.sin(a) * 0.36 + 0.10 * np.clip(np.cos(a), 0, 1) * (np.sin(a) > -0.3),
        ],
        1,
    )
    edge[:, 0] = np.maximum(edge[:, 0], 0.0)
    edge[:, 1] = np.where(edge[:, 0] < 0.06, np.clip(edge[:, 1], ev - 0.12, ev + 0.2), edge[:, 1])
    out = []
    for x in (1, -1):
        rows = []
        for u, lift in ((0, 0.0), (0, 0.07), (0.5, 0.10), (1, 0.08), (1, -0.02)):
            uv = (hole + (edge - hole) * u) * (x, 1)
            rows.append(k.at(uv, lift)[0])
        out.append((w.color, solid.loop(np.array(rows)), 'head'))
        out.append((trim, solid.sweep(k.at(hole * (x, 1), 0.08)[0], 0.032 * w.fig.w, 8, closed=True), 'head'))
        for t in (0.3, 0.9):
            c = np.array([eu + 0.36 * np.cos(t), ev + 0.30 * np.sin(t) + 0.05])
            out.append((trim, solid.ball(k.at([c * (x, 1)], 0.11)[0][0], 0.045 * w.fig.w, 10), 'head'))
    if feathers:
        for i, (dx, h) in enumerate(((0.10, 0.75), (0.0, 0.95), (-0.1, 0.8))):
            p = k.at([(eu + 0.34, ev + 0.3)], 0.08)[0][0]
            q = p + w.fig.w * np.array([0.28 + dx * 2.2, 0.05 * i, h])
            out.append(
                (
                    (trim, w.color, light(w.color, 0.4))[i],
                    feather(p, q, 0.14 * w.fig.w, (0.2, -1, 0), 0.3, 0.1 * w.fig.w),
                    'head',
                )
            )
    return out


# Beards ---------------------------------------------------------------------------------------------------


def whisker(k, w, uv, radii, lift=0.35, flat=0.75):
    return (w.color, k.strand(uv, radii, lift=lift, sides=14, steps=22, flat=flat), 'head')


SIZE = factor('size', 'Size', 1.0, 0.6, 1.8)


@wear('mustache_classic', 'Classic mustache', 'face', 'Facial hair', BROWN, SIZE)
def mustache_classic(w, size):
    k, v = canvas(w), w.fig.spec['mouth'] + 0.13
    out = []
    for x in (1, -1):
        out.append(
            whisker(
                k,
                w,
                [
                    (x * 0.0, v + 0.02),
                    (x * 0.13 * size, v + 0.02),
                    (x * 0.27 * size, v - 0.03),
                    (x * 0.42 * size, v - 0.13),
                ],
                np.array([0.05, 0.095, 0.085, 0.01]) * size,
            )
        )
        out.append(
            whisker(
                k,
                w,
                [(x * 0.02, v + 0.05), (x * 0.16 * size, v + 0.055), (x * 0.36 * size, v - 0.03)],
                np.array([0.04, 0.06, 0.01]) * size,
                0.8,
            )
        )
    return out


@wear(
    'mustache_handlebar',
    'Handlebar mustache',
    'face',
    'Facial hair',
    '#3a2419',
    SIZE,
    factor('curl', 'Curl', 1.0, 0.2, 1.8),
)
def mustache_handlebar(w, size, curl):
    k, v = canvas(w), w.fig.spec['mouth'] + 0.12
    out = []
    for x in (1, -1):
        p = [
            (0, v + 0.02),
            (0.18, v + 0.0),
            (0.36, v - 0.07),
            (0.50, v - 0.02 + 0.03 * curl),
            (0.52, v + 0.11 * curl),
            (0.44, v + 0.13 * curl),
        ]
        out.append(
            whisker(
                k,
                w,
                np.array([(x * a * size, b) for a, b in p]),
                np.array([0.05, 0.09, 0.07, 0.045, 0.04, 0.036]) * size,
            )
        )
    return out


def beard(w, long, wide, fullness=1.0):
    """A soft mass along the jaw with pointed locks on top. The mouth stays free."""
    s, fig = w.scalp, w.fig
    m = fig.spec['mouth']

    def f(P):
        Q = (np.asarray(P) - fig.c) / (fig.w, fig.w, fig.w * fig.tall)
        d = s.f(Q.astype('f')) - 0.10 * fullness
        az = np.degrees(np.arctan2(np.abs(Q[:, 0]), -Q[:, 1]))
        top = np.interp(az, [0, 14, 30, 48, 66, 80], [m - 0.13, m - 0.10, m + 0.06, m + 0.10, -0.14, 0.1])
        d = smax(d, (Q[:, 2] - top) * 0.8, 0.06)
        return smax(d, (az - wide) * 0.014, 0.05) * fig.w

    b = 1.3 * fig.w
    mass = mesh(
        f,
        fig.c - (b, b, b * fig.tall),
        fig.c + (b, b * 0.6, 0.3 * fig.w),
        max(0.7, fig.w * 0.05),
        mirror=True,
    )
    out = [(w.color, mass, 'head')]
    for row, (lift, share) in enumerate(((0.10, 1.0), (0.16, 0.72))):
        n = 11 - 2 * row
        for i in range(n):
            az = (i - (n - 1) / 2) / ((n - 1) / 2) * (wide - 14)
            top = np.interp(abs(az), [0, 14, 30, 48, 66], [m - 0.20, m - 0.16, m - 0.03, m, -0.2])
            d0 = hair.way(az, float(top))
            p0 = s.on([unit(d0)], lift * fullness - 0.03)[0]
            chin = np.array([p0[0] * 0.62, -0.80 + 0.25 * abs(az) / 80, -1.06])
            tip = chin + np.array(
                [-p0[0] * 0.15, -0.06, -0.42 * long * share * np.cos(np.radians(az)) ** 0.7 + 0.12 * row]
            )
            mid = (p0 + chin) / 2 + (p0 * (1, 1, 0)) * 0.10
            path = smooth_curve([p0, mid, chin, tip], 16)
            out.append(
                (
                    w.color if row == 0 else dark(w.color, 0.0),
                    s.strand(path, unit(path * (1, 1, 0.2)), 0.16, 0.5),
                    'head',
                )
            )
    return out


@wear(
    'beard_full',
    'Full beard',
    'face',
    'Facial hair',
    BROWN,
    factor('length', 'Length', 1.0, 0.3, 3.0),
    check('mustache', 'Mustache'),
)
def beard_full(w, length, mustache):
    return beard(w, length, 78) + (mustache_classic(w, 1.05) if mustache else [])


@wear(
    'goatee',
    'Goatee',
    'face',
    'Facial hair',
    BROWN,
    factor('length', 'Length', 1.0, 0.3, 2.0),
    check('mustache', 'Mustache', False),
)
def goatee(w, length, mustache):
    return beard(w, length * 0.8, 27, fullness=0.8) + (mustache_classic(w, 0.85) if mustache else [])
