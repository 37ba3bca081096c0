"""Crowns, helmets and plate armor."""

import numpy as np

from figure import solid
from figure.face import Canvas
from figure.field import mesh, smax, smooth_curve, unit
from figure.tailor import rounded
from figure.wearer import both, check, choice, color, dark, factor, light, wear

SIZE = factor('size', 'Size', 1.0, 0.8, 1.5)
GOLD, STEEL = '#e0b23c', '#b9c3cf'


def armor(id, name, tint, *settings, **k):
    return wear(id, name, 'armor', None, tint, *settings, **k)


def on_hat(w, s, c=None, line=0.46, tilt=-7):
    return w.head(s, c, tilt, (0, 0.10, line))


@armor(
    'crown',
    'Crown',
    GOLD,
    SIZE,
    factor('points', 'Points', 7, 5, 10, 1),
    color('gems', 'Gems', '#d6336c'),
    hat=True,
    animals=True,
)
def crown(w, size, points, gems):
    n = int(points)
    m = n * 16
    a = np.linspace(0, 2 * np.pi, m, endpoint=False)
    up = 0.34 + 0.42 * size * np.abs(np.cos(a * n / 2)) ** 1.6
    r = 1.13 * size**0.4
    row = lambda rr, z: np.stack([rr * np.cos(a), rr * np.sin(a), z + a * 0], 1)
    flare = lambda z: r * (1 + 0.10 * z)
    rows = [
        row(r - 0.05, 0),
        row(r + 0.035, 0),
        row(r + 0.05, 0.12),
        row(r + 0.035, 0.2),
        row(flare(0.35) + 0.03, up * 0.6),
        row(flare(0.7) + 0.03, up),
        row(flare(0.7) - 0.04, up),
        row(flare(0.3) - 0.05, up * 0.5),
    ]
    out = [on_hat(w, solid.loop(np.array(rows)))]
    out.append(on_hat(w, solid.sweep(row(r + 0.02, 0.04), 0.055, 10, closed=True), light(w.color, 0.25)))
    for i in range(n):
        t = 2 * np.pi * i / n
        tip = np.array([flare(0.75) * np.cos(t), flare(0.75) * np.sin(t), 0.34 + 0.42 * size + 0.03])
        out.append(on_hat(w, solid.ball(tip, 0.085, 12), light(w.color, 0.25)))
        t += np.pi / n
        out.append(
            on_hat(
                w,
                solid.ball(((r + 0.05) * np.cos(t), (r + 0.05) * np.sin(t), 0.2), (0.075, 0.075, 0.09), 10),
                gems,
            )
        )
    # A soft cap inside closes the crown at the top.
    z = np.linspace(0, np.pi / 2, 8)
    out.append(
        on_hat(
            w,
            solid.lathe(
                [(r - 0.03, 0.02), *np.stack([(r - 0.04) * np.cos(z) + 0.002, 0.1 + 0.42 * np.sin(z)], 1)], 40
            ),
            gems,
        )
    )
    return out


@armor('tiara', 'Tiara', '#e8e6ee', SIZE, color('gems', 'Gems', '#5aa9e6'), animals=True)
def tiara(w, size, gems):
    a = np.linspace(-1.35, 1.35, 61)
    s = w.scalp
    ways = lambda h: np.stack([np.sin(a) * np.sqrt(1 - h**2), -np.cos(a) * np.sqrt(1 - h**2), h], 1)
    low = s.on(ways(0.70 + 0.06 * np.abs(a)), 0.25)
    peak = (
        0.10 + 0.42 * np.exp(-((a / 0.35) ** 2)) + 0.22 * np.exp(-(((np.abs(a) - 0.62) / 0.2) ** 2))
    ) * size
    high = low + np.array([0, 0.06, 1.0]) * peak[:, None]
    rows = []
    for y in (0.03, -0.03):
        rows.append([low + unit(low * (1, 1, 0)) * y, high + unit(low * (1, 1, 0)) * y])
    ring = np.array([rows[0][0], rows[0][1], rows[1][1], rows[1][0]]).transpose(1, 0, 2)
    out = [
        w.head(solid.grid(ring)),
        w.head(solid.sweep(high, 0.035, 8), light(w.color, 0.5)),
        w.head(solid.sweep(low, 0.045, 8), light(w.color, 0.5)),
    ]
    for i, r in ((30, 0.11), (16, 0.07), (44, 0.07), (5, 0.045), (55, 0.045)):
        p = low[i] * 0.45 + high[i] * 0.55
        out.append(w.head(solid.ball(p + unit(p * (1, 1, 0)) * 0.04, (r, r * 0.7, r * 1.25), 12), gems))
    return out


def dome(w, wide=1.14, high=0.92, low=0.0, power=2.2):
    t = np.linspace(0, np.pi / 2, 12)
    return [
        (wide, low),
        *np.stack([wide * np.cos(t) ** (2 / power) + 0.001, high * np.sin(t) ** (2 / power)], 1),
    ]


@armor(
    'helmet_viking',
    'Viking helmet',
    '#9aa5b4',
    SIZE,
    color('trim', 'Bands', '#b98a3a'),
    color('horns', 'Horns', '#efe6d2'),
    check('nose', 'Nose guard'),
    hat=True,
    animals=True,
)
def helmet_viking(w, size, trim, horns, nose):
    s = size**0.4
    out = [on_hat(w, solid.lathe(np.array(dome(w)) * (s, size), 48))]
    out.append(
        on_hat(
            w,
            solid.lathe(
                np.array([(1.1, -0.06), (1.21, -0.05), (1.22, 0.14), (1.1, 0.15)]) * (s, 1), 56, closed=True
            ),
            trim,
        )
    )
    for t in (0, np.pi / 2):
        u = np.linspace(0, np.pi, 25)
        p = np.stack(
            [1.15 * s * np.cos(u) * np.cos(t), 1.15 * s * np.cos(u) * np.sin(t), 0.93 * size * np.sin(u)], 1
        )
        out.append(on_hat(w, solid.sweep(p, 0.075, 8, flat=0.7), trim))
    for i in range(8):
        t = 2 * np.pi * (i + 0.5) / 8
        out.append(
            on_hat(
                w, solid.ball((1.22 * s * np.cos(t), 1.22 * s * np.sin(t), 0.045), 0.05, 8), light(trim, 0.35)
            )
        )
    for x in (1, -1):
        p = np.array([(1.02, 0, 0.3), (1.45, -0.02, 0.38), (1.72, -0.06, 0.78), (1.62, -0.1, 1.25)]) * (
            x * s,
            1,
            size,
        )
        out.append(on_hat(w, solid.sweep(p, np.array([0.22, 0.19, 0.12, 0.012]), 16, smooth=22), horns))
        out.append(
            on_hat(
                w, solid.sweep(p[:2] * (1, 1, 1) + np.array([[0, 0, 0], [-0.24 * x, 0, 0]]), 0.25, 16), trim
            )
        )
    if nose:
        out.append(
            on_hat(
                w,
                solid.sweep(
                    [(0, -1.2 * s, 0.1), (0, -1.24 * s, -0.2), (0, -1.26 * s, -0.5)],
                    (0.11, 0.09, 0.06),
                    10,
                    flat=0.6,
                    up=(0, 1, 0),
                ),
                trim,
            )
        )
    return out


@armor(
    'helmet_knight',
    'Knight helmet',
    STEEL,
    SIZE,
    choice('visor', 'Visor', 'closed', closed='Closed', open='Open'),
    color('plume', 'Plume', '#c4283c'),
    hat='helmet',
)
def helmet_knight(w, size, visor, plume):
    s = size**0.5
    out = []
    if visor == 'closed':
        prof = smooth_curve(
            [
                (0.82, -1.16),
                (0.98, -0.95),
                (1.16, -0.5),
                (1.22, 0.1),
                (1.14, 0.62),
                (0.8, 1.06),
                (0.35, 1.25),
                (0.002, 1.28),
            ],
            34,
        )
        p, f = solid.lathe(np.maximum(prof, (0.002, -9)) * (s, 1), 56)
        # Pull the front of the helmet forwards to a ridge.
        t = np.clip(-p[:, 1] / 1.2, 0, 1) ** 2
        p = p * (1, 1 + 0.10 * 1, 1) + np.stack(
            [
                0 * t,
                -0.13 * t * np.exp(-((p[:, 0] / 0.35) ** 2)) * np.exp(-(((p[:, 2] + 0.3) / 0.55) ** 2)),
                0 * t,
            ],
            1,
        )
        out.append(w.head((p, f)))
        top = lambda x, z: np.array(
            [
                x,
                -np.sqrt(np.maximum((1.22 * s) ** 2 - x * x, 0)) * 1.10 - 0.10 * np.exp(-((x / 0.35) ** 2)),
                z,
            ]
        )
        slit = np.array([top(x, 0.06 + 0.02 * x * x) for x in np.linspace(-0.72, 0.72, 19)])
        out.append(w.head(solid.sweep(slit, 0.075, 10, flat=0.7), '#1d1b22'))
        for x in (-0.46, -0.3, -0.14, 0.14, 0.3, 0.46):
            for z in (-0.42, -0.62):
                q = top(x, z) * (1, 0.96, 1)
                out.append(w.head(solid.ball(q, (0.045, 0.07, 0.055), 8), '#1d1b22'))
        brow = np.array([top(x, 0.25 + 0.05 * x * x) * (1, 0.995, 1) for x in np.linspace(-0.95, 0.95, 25)])
        out.append(w.head(solid.sweep(brow, 0.06, 10), dark(w.color, 0.2)))
    else:
        out.append(on_hat(w, solid.lathe(np.array(dome(w, 1.17, 0.96)) * (s, size), 48)))
        a = np.linspace(np.radians(38), np.radians(322), 57) - np.pi / 2
        rows = [
            np.stack([r * s * np.cos(a), r * s * np.sin(a) + 0.05, z + a * 0], 1)
            for r, z in (
                (1.17, 0.5),
                (1.21, 0.0),
                (1.16, -0.55),
                (1.02, -0.98),
                (0.95, -0.98),
                (1.08, -0.55),
                (1.12, 0.0),
                (1.08, 0.5),
            )
        ]
        out.append(w.head(solid.grid(np.array(rows).transpose(1, 0, 2))))
        a = np.linspace(-1.25, 1.25, 31) - np.pi / 2
        rows = [
            np.stack([1.2 * s * np.cos(a), 1.24 * s * np.sin(a) - 0.02 - y, z + a * 0], 1)
            for y, z in ((0, 0.55), (0.1, 0.66), (0.05, 1.0), (-0.08, 1.0), (-0.06, 0.58))
        ]
        out.append(w.head(solid.grid(np.array(rows).transpose(1, 0, 2)), light(w.color, 0.2)))
    ridge = np.stack(
        [np.zeros(21), np.linspace(-0.95, 1.0, 21), 1.0 + 0.33 * np.cos(np.linspace(-1.2, 1.2, 21))], 1
    )
    out.append(w.head(solid.sweep(ridge, 0.07, 10), dark(w.color, 0.2)))
    for x in (1, -1):
        out.append(w.head(solid.ball((1.2 * s * x, 0.02, 0.12), (0.07, 0.13, 0.13), 14), '#d8a93a'))
    for i in range(6):
        t = i / 5
        p = np.array(
            [
                (0, 0.15 + 0.08 * i, 1.26),
                (0.07 * (i % 2 * 2 - 1), 0.45 + 0.12 * i, 1.86 - 0.22 * t),
                (0.08 * (i % 2 * 2 - 1), 1.05 + 0.12 * i, 1.62 - 0.5 * t),
                (0, 1.30 + 0.08 * i, 1.15 - 0.6 * t),
            ]
        )
        out.append(
            w.head(
                solid.sweep(p, (0.10, 0.18, 0.17, 0.02), 12, smooth=20, flat=0.8),
                plume if i % 2 else dark(plume, 0.12),
            )
        )
    return out


@armor(
    'helmet_samurai',
    'Samurai helmet',
    '#a32f3a',
    SIZE,
    color('crest', 'Crest', GOLD),
    check('mask', 'Face mask', False),
    hat=True,
)
def helmet_samurai(w, size, crest, mask):
    s = size**0.4
    p, f = solid.lathe(np.array(dome(w, 1.16, 0.96)) * (s, size), 96)
    a = np.arctan2(p[:, 1], p[:, 0])
    p = p * np.stack([1 + 0.012 * np.cos(16 * a)] * 2 + [a * 0 + 1], 1)
    out = [on_hat(w, (p, f), dark(w.color, 0.45))]
    # The neck guard: three flared rows that are open in front.
    a = np.linspace(np.radians(52), np.radians(308), 61) - np.pi / 2
    for i in range(3):
        r0, z0 = 1.16 + 0.13 * i, 0.04 - 0.24 * i
        rows = [
            np.stack([r * s * np.cos(a), r * s * np.sin(a), z + a * 0], 1)
            for r, z in ((r0, z0), (r0 + 0.22, z0 - 0.28), (r0 + 0.16, z0 - 0.31), (r0 - 0.06, z0 - 0.02))
        ]
        out.append(
            on_hat(
                w,
                solid.grid(np.array(rows).transpose(1, 0, 2)),
                w.color if i % 2 == 0 else dark(w.color, 0.14),
            )
        )
        rim = np.stack([(r0 + 0.20) * s * np.cos(a), (r0 + 0.20) * s * np.sin(a), z0 - 0.28 + a * 0], 1)
        out.append(on_hat(w, solid.sweep(rim, 0.036, 8), crest))
    a = np.linspace(-1.05, 1.05, 25) - np.pi / 2
    rows = [
        np.stack([r * s * np.cos(a), r * s * np.sin(a), z + a * 0], 1)
        for r, z in ((1.1, 0.08), (1.42, -0.02), (1.42, 0.04), (1.1, 0.18))
    ]
    out.append(on_hat(w, solid.grid(np.array(rows).transpose(1, 0, 2)), dark(w.color, 0.45)))
    for x in (1, -1):
        q = np.array([(0.08, -1.2, 0.24), (0.40, -1.32, 0.56), (0.74, -1.36, 1.0), (0.78, -1.34, 1.52)]) * (
            x * s,
            s,
            size,
        )
        out.append(
            on_hat(
                w, solid.sweep(q, (0.10, 0.15, 0.12, 0.015), 12, up=(0, 1, 0), flat=0.45, smooth=20), crest
            )
        )
    out.append(on_hat(w, solid.ball((0, -1.24 * s, 0.28), (0.17, 0.09, 0.17), 16), crest))
    if mask:
        fig = w.fig
        v = fig.spec['mouth']
        head = fig.skin('head')
        f2 = lambda P: smax(
            smax(
                head(P) - 0.07 * fig.w, (np.asarray(P)[:, 2] - fig.c[2]) - (v + 0.26) * fig.w * fig.tall, 0.5
            ),
            np.asarray(P)[:, 1] - fig.c[1] + 0.25 * fig.w,
            0.5,
        )
        b = 1.2 * fig.w
        out.append(
            (
                dark(w.color, 0.3),
                mesh(
                    f2,
                    fig.c - (b, 1.5 * fig.w, 1.3 * b),
                    fig.c + (b, 0, 0),
                    max(0.8, fig.w * 0.05),
                    mirror=True,
                ),
                'head',
            )
        )
        k = Canvas(f2, fig.c, fig.w, tall=fig.tall)
        out.append(
            (
                '#1d1b22',
                k.strand([(-0.24, v - 0.05), (0, v + 0.02), (0.24, v - 0.05)], (0.03, 0.05, 0.03)),
                'head',
            )
        )
    return out


@armor(
    'shoulder_pads',
    'Shoulder pads',
    STEEL,
    factor('size', 'Size', 1.0, 0.6, 1.8),
    color('trim', 'Edges', GOLD),
    check('spikes', 'Spikes', False),
)
def shoulder_pads(w, size, trim, spikes):
    out = []
    A = w.fig.A
    way = unit(A[1] - A[0])
    up = unit(np.array([0, 0, 1.0]) - way * way[2])
    side = np.cross(up, way)
    r = (w.fig.spec['armr'][0] + 3.6) * size**0.7
    for i in range(3):
        c = A[0] + way * (-4.6 + 4.4 * i * w.size * size) + up * 0.8
        k = r * (1.12 - 0.10 * i)
        u = np.linspace(-1.5, 1.5, 25)
        v = np.array([-0.1, 0.25, 0.6, 0.95, 1.2]) if i == 0 else np.array([0.55, 0.8, 1.05, 1.25])
        rows = []
        for t, off in [*((q, 0) for q in v), *((q, 2.2) for q in v[::-1])]:
            rr = max(k * np.sin(np.clip(t, 0.12, 2) * 1.25 if i == 0 else 1.2 + 0.2 * t) - off, 0.2)
            z = way * ((t - 0.5) * k * 0.95)
            rows.append(c + z + rr * (np.sin(u)[:, None] * side + np.cos(u)[:, None] * up))
        s = solid.grid(np.array(rows).transpose(1, 0, 2))
        out += both(w.color if i % 2 == 0 else light(w.color, 0.18), 'arm', s)
        out += both(trim, 'arm', solid.sweep(rows[len(v) - 1], 0.95 * w.size, 8))
        if spikes and i == 0:
            for a in (-0.7, 0, 0.7):
                d = unit(np.sin(a) * side + np.cos(a) * up + way * 0.2)
                p = c + d * k * 0.92
                out += both(
                    trim, 'arm', solid.sweep([p, p + d * 8 * size * w.size], (1.9 * w.size, 0.25), 10)
                )
    return out


@armor(
    'chest_plate',
    'Chest plate',
    STEEL,
    factor('fit', 'Bulk', 1.0, 0.6, 2.0),
    color('trim', 'Edges', GOLD),
    choice('emblem', 'Emblem', 'cross', none='None', cross='Cross', sun='Sun'),
    slot='armor',
)
def chest_plate(w, fit, trim, emblem):
    grow = 2.4 + 1.1 * fit
    low, high = w.z(0.26), w.neck - 1.2
    f0 = w.cloth(grow, low=low, high=high, flare=0.4, dip=0.35)
    p, n = w.along('arm', 0.0)

    def f(P):
        P = np.asarray(P, 'f')
        Q = np.abs(P) * (1, 0, 0) + P * (0, 1, 1)
        # Cut out the arm holes.
        hole = w.fig.spec['armr'][0] + 2.2 - np.linalg.norm((Q - p) - ((Q - p) @ n)[:, None] * n, axis=1)
        return smax(f0(P), np.minimum(hole, Q[:, 0] - p[0] + w.fig.spec['armr'][0] * 0.9 + 2), 1.0)

    out = [w.sew(f, w.color, low, high + 8, step=1.0)]
    out.append(w.collar(f0, trim, 2.2, 1.6))
    out += w.band(f0, low + 1.2, trim, 2.4, 1.2)
    out += w.band(f0, low + 5.2 * w.size, dark(w.color, 0.22), 1.0, 0.9)
    # The plates of the skirt below the chest plate
    P, way, _ = w.outline(
        w.cloth(grow, leg=0.6, legs_join=6), (0, w.ring(w.z(0.12))[2], w.z(0.12)), (0, 0, 1), 12
    )
    for i, (q, d) in enumerate(zip(P, way)):
        side = np.cross((0, 0, 1.0), d)
        o = rounded(0, 0, np.linalg.norm(P[0] - P[1]) * 1.08, 13 * w.size, 2.0 * w.size)
        t = solid.slab(o, -0.9, 0.9, 0.5)
        M = np.stack([side, unit(np.array([0, 0, 1.0]) - d * 0.14), unit(d + np.array([0, 0, 0.14]))])
        out.append(
            (
                light(w.color, 0.14) if i % 2 else w.color,
                solid.outward((t[0] @ M + q + d * 1.6 + (0, 0, 0.5), t[1])),
                'skirt',
            )
        )
    c = w.front(f0, w.z(0.66))
    s = w.size
    if emblem == 'cross':
        out += [
            (trim, c.patch(rounded(0, 0, 3.2 * s, 17 * s, 0.8), 0.9, 0.3), 'chest'),
            (trim, c.patch(rounded(0, 2.6 * s, 13 * s, 3.2 * s, 0.8), 0.9, 0.3), 'chest'),
        ]
    if emblem == 'sun':
        a = np.linspace(0, 2 * np.pi, 64, endpoint=False)
        o = np.stack([np.cos(a), np.sin(a)], 1) * (4.6 + 1.5 * np.cos(8 * a))[:, None] * s
        out.append((trim, c.patch(o, 0.8, 0.8), 'chest'))
    return out


def gauntlet(w, tint, trim, size=1.0, cuff=1.15, plates=True):
    """A forearm and a hand in armor plates. The fingers can still bend."""
    grow = 1.3 + 0.5 * size
    named = w.fig.skin('fore', 'hand')
    p, n = w.along('arm', cuff)
    A = w.fig.A

    def f(P):
        P = np.asarray(P, 'f')
        Q = np.abs(P) * (1, 0, 0) + P * (0, 1, 1)
        t = np.clip(1 - ((Q - p) @ n) / 12, 0, 1)
        # The glove is thinner over the hand, where the finger plates begin.
        thick = 1.1 + (grow - 1.1) * np.clip(1 - ((Q - A[2]) @ n) / 4, 0, 1)
        return smax(named(P) - thick - 3.2 * size * t**2, -(Q - p) @ n, 0.6)

    a, t, nn = w.fig.palm
    low = np.minimum(A[1], A[2] + a * 12 * w.h) - 8
    high = np.maximum(A[1], A[2] + a * 12 * w.h) + 8
    x = high[0]
    s = mesh(f, (-x, low[1], low[2]), (x, high[1], high[2]), 0.9, mirror=True)
    out = [(tint, s, 'cloth')]
    ring = w.trim(f, p + n * 1.4, n, trim, 2.6, 1.6)
    out += ring
    if plates:
        for i, length in enumerate((6.4, 7.2, 6.6, 5.2)):
            q = A[2] + w.h * (a * 7.4 + t * (2.75 - 1.85 * i) + nn * 0.3)
            joint, tip = q + a * length * 0.55 * w.h, q + a * (length + 0.9) * w.h + nn * 0.6 * w.h
            out += both(dark(tint, 0.3), 'fing', solid.sweep([q, joint], 1.3 * w.h, 12))
            for bone, p0, p1 in (('fing', q, joint), ('tip', joint, tip)):
                # Each plate is wider where it overlaps the next one.
                path = [p0 + (p1 - p0) * u for u in (-0.08, 0.85, 1.04)]
                radii = np.array([1.35, 1.62, 1.4] if bone == 'fing' else [1.55, 1.3, 0.7]) * w.h
                out += both(light(tint, 0.15), bone, solid.sweep(path, radii, 14))
        guard = [
            A[2] + w.h * (a * (7.6 - 0.3 * j * j) + t * 2.3 * j - nn * (2.9 - 0.25 * j * j))
            for j in (-1.5, -0.5, 0.5, 1.5)
        ]
        out += both(trim, 'hand', solid.sweep(guard, np.array([1.0, 1.35, 1.35, 1.0]) * w.h, 14, smooth=14))
        q = A[2] + w.h * (a * 1.8 + t * 2.6 + nn * 0.6)
        e = A[2] + w.h * (a * 8.6 + t * 6.9 + nn * 2.0)
        path = [q + (e - q) * u for u in (0.25, 0.62, 0.66, 0.9, 1.0)]
        out += both(
            light(tint, 0.15), 'thumb', solid.sweep(path, np.array([2.1, 2.2, 1.8, 1.6, 0.9]) * w.h, 14)
        )
        q, _ = w.along('arm', 1.78)
        out += w.trim(f, q, n, trim, 2.0, 1.4)
        for u in (1.36, 1.57):
            q, _ = w.along('arm', u)
            out += w.trim(f, q, n, dark(tint, 0.35), 1.5, 1.0)
    return out


@armor(
    'gauntlets',
    'Gauntlets',
    STEEL,
    factor('size', 'Size', 1.0, 0.6, 1.8),
    color('trim', 'Edges', GOLD),
    form='arms',
)
def gauntlets(w, size, trim):
    return gauntlet(w, w.color, trim, size)
