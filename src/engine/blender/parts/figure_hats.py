"""Hats. Their sizes are in head units: 1 is half the width of the head."""

import numpy as np

from figure import solid
from figure.field import smooth_curve, unit
from figure.rig import turn as rotation
from figure.wearer import check, choice, color, dark, factor, light, wear

SIZE = factor('size', 'Size', 1.0, 0.8, 1.5)
WHITE, GOLD = '#f4f1ea', '#d8a93a'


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
        [(r0 * 1.11 - 0.08, z0), (r0 * 1.11 + thick, z0), (r1 * 1.11 + thick, z1), (r1 * 1.11 - 0.08, z1)],
        48,
        closed=True,
    )


def put(w, s, c=None, line=0.42, tilt=-7):
    return w.head(s, c, tilt, (0, 0.10, line))


def brim(r0, r1, z=0.0, thick=0.09, curl=0.0, droop=0.0, squash=(1, 1), wave=0.0):
    """A hat's brim. `curl` lifts its sides; `wave` ripples it."""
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
    'cap_baseball',
    'Baseball cap',
    'clothes',
    'Hats',
    '#d63a3a',
    SIZE,
    choice('turn', 'Visor', 'front', front='To the front', back='To the back'),
    color('visor', 'Visor', '#274472'),
    hat=True,
)
def cap_baseball(w, size, turn, visor):
    crown = solid.lathe(np.array([(1.0, -0.05), *dome(0.84 * size**0.6, wide=1.0)]) * (1.11, 1), 48)
    a = np.linspace(-1, 1, 19)
    rows = []
    # The visor is widest in the middle and bent down at its sides.
    for lift in (0, 0.085):
        for u in np.linspace(0, 1, 7) if not lift else np.linspace(1, 0, 7):
            reach = 1.0 + u * 0.62 * np.sqrt(np.clip(1 - (a * 0.97) ** 2, 0, 1)) * size
            t = a * 1.02
            rows.append(
                np.stack(
                    [
                        np.sin(t) * reach * 1.09,
                        -np.cos(t) * reach * 1.09,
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
                np.sign(np.cos(u)) * shape[0] * 1.11 * np.cos(t),
                np.sign(np.cos(u)) * shape[0] * 1.11 * np.sin(t),
                shape[1] * 0.84 * size**0.6,
            ],
            1,
        )
        out.append(put(w, solid.sweep(path, 0.018, 6), dark(w.color, 0.2)))
    return out


@wear(
    'beanie',
    'Beanie',
    'clothes',
    'Hats',
    '#2f9e8f',
    SIZE,
    check('pompom', 'Pompom'),
    color('cuff', 'Cuff', '#f2e6cf'),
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
    'top_hat',
    'Top hat',
    'clothes',
    'Hats',
    '#2b2a33',
    SIZE,
    factor('height', 'Height', 1.0, 0.5, 1.8),
    color('band', 'Band', '#b3263a'),
    hat=True,
)
def top_hat(w, size, height, **k):
    h = 1.15 * height * size
    s = solid.lathe(
        np.array([(0.98, -0.02), (0.95, h * 0.3), (0.95, h * 0.7), (1.02, h * 0.97), (0.97, h), (0.01, h)])
        * (1.11, 1),
        56,
    )
    return [
        put(w, s),
        put(w, brim(0.9, 1.52 * size**0.5, 0, 0.09, 0.12)),
        put(w, band(0.97, 0.95, 0.06, 0.28), k['band']),
    ]


@wear(
    'cowboy_hat',
    'Cowboy hat',
    'clothes',
    'Hats',
    '#a9713f',
    SIZE,
    factor('brim', 'Brim', 1.0, 0.7, 1.4),
    color('band', 'Band', '#4a2f1d'),
    hat=True,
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
        put(w, (p, f)),
        put(w, brim(0.9, r, 0, 0.09, 0.36 * k['brim'], 0.10, (1, 0.92))),
        put(w, band(1.0, 0.985, 0.05, 0.2), k['band']),
    ]


@wear(
    'wizard_hat',
    'Wizard hat',
    'clothes',
    'Hats',
    '#3f3a8c',
    SIZE,
    factor('height', 'Height', 1.0, 0.6, 1.6),
    factor('bend', 'Bend', 1.0, 0.0, 2.0),
    check('stars', 'Stars'),
    color('band', 'Band and stars', GOLD),
    hat=True,
)
def wizard_hat(w, size, height, bend, stars, **k):
    h = 2.0 * height * size
    us = np.linspace(0, 1, 26)
    r = 0.99 * (1 - us) ** 0.88 * (1 + 0.05 * np.sin(us * 22) * (1 - us)) + 0.02
    prof = np.stack([r * 1.11, us * h], 1)
    lean = 0.24 * bend / height
    s = bent(solid.lathe([(1.09, -0.03), *prof], 56), lean, 0.5, 0.04 * bend)
    out = [
        put(w, s),
        put(w, brim(0.9, 1.75, 0, 0.09, 0, 0.10, wave=0.035)),
        put(w, band(0.99, 0.92, 0.04, 0.2, 0.035), k['band']),
    ]
    if stars:
        a5 = np.linspace(0, 2 * np.pi, 10, endpoint=False) + np.pi / 2
        star = np.stack([np.cos(a5), np.sin(a5)], 1) * np.where(np.arange(10) % 2, 0.45, 1)[:, None]
        for az, u, r5 in (
            (-15, 0.24, 0.2),
            (38, 0.40, 0.15),
            (-50, 0.45, 0.14),
            (100, 0.28, 0.18),
            (160, 0.42, 0.16),
            (-110, 0.26, 0.18),
            (215, 0.2, 0.17),
            (5, 0.56, 0.11),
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
    'witch_hat',
    'Witch hat',
    'clothes',
    'Hats',
    '#3a2a4d',
    SIZE,
    factor('bend', 'Bend', 1.0, 0.0, 2.0),
    color('band', 'Band', '#e2762b'),
    hat=True,
)
def witch_hat(w, size, bend, **k):
    h = 1.75 * size
    us = np.linspace(0, 1, 24)
    r = 0.99 * (1 - us) ** 0.8 * (1 + 0.07 * np.sin(us * 17 + 1) * (1 - us)) + 0.02
    s = bent(
        solid.lathe([(1.09, -0.03), *np.stack([r * 1.11, us * h], 1)], 56), 0.20 * bend, 0.55, 0.36 * bend
    )
    buckle = solid.joined(
        *(
            solid.box(*b)
            for b in (
                ((-0.2, -1.2, 0.03), (-0.13, -1.0, 0.29)),
                ((0.13, -1.2, 0.03), (0.2, -1.0, 0.29)),
                ((-0.21, -1.21, 0.02), (0.21, -1.01, 0.08)),
                ((-0.21, -1.21, 0.24), (0.21, -1.01, 0.3)),
            )
        )
    )
    return [
        put(w, s),
        put(w, brim(0.9, 1.95, 0, 0.09, 0, 0.05, wave=0.05)),
        put(w, band(1.0, 0.9, 0.04, 0.28, 0.035), k['band']),
        put(w, buckle, GOLD),
    ]


@wear(
    'chef_hat',
    'Chef hat',
    'clothes',
    'Hats',
    '#f7f5ef',
    SIZE,
    factor('puff', 'Puff', 1.0, 0.7, 1.6),
    hat=True,
)
def chef_hat(w, size, puff):
    h = 0.62 * size
    b = solid.lathe(np.array([(1.0, -0.03), (1.02, h), (0.01, h)]) * (1.11, 1), 48)
    prof = smooth_curve(
        [
            (0.95, h - 0.1),
            (1.08 + 0.16 * puff, h + 0.18),
            (1.12 + 0.2 * puff, h + 0.42 * puff),
            (0.9, h + 0.66 * puff),
            (0.4, h + 0.72 * puff),
            (0.01, h + 0.7 * puff),
        ],
        22,
    )
    p, f = solid.lathe(np.maximum(prof, (0.01, 0)) * (1.11, 1), 90)
    a = np.arctan2(p[:, 1], p[:, 0])
    p = p * np.stack([1 + 0.055 * np.cos(11 * a)] * 2 + [a * 0 + 1], 1)
    return [put(w, b, light(w.color, 0.1)), put(w, (p, f), dark(w.color, 0.04))]


@wear(
    'santa_hat',
    'Santa hat',
    'clothes',
    'Hats',
    '#cf2e2e',
    SIZE,
    factor('droop', 'Droop', 1.0, 0.3, 1.5),
    hat=True,
)
def santa_hat(w, size, droop):
    path = smooth_curve(
        [
            (0, 0, -0.05),
            (0, 0, 0.45),
            (0.16 * droop, 0.05, 0.95),
            (0.72 * droop, 0.1, 1.2 - 0.2 * droop),
            (1.16 * droop, 0.12, 1.1 - 0.75 * droop),
        ],
        26,
    ) * (1, 1, size)
    s = solid.sweep(path, smooth_curve([1.1, 1.08, 0.66, 0.34, 0.12], 26), 40, up=(0, 1, 0))
    p, f = solid.lathe([(1.0, -0.12), (1.24, -0.1), (1.31, 0.05), (1.24, 0.2), (1.0, 0.22)], 80, closed=True)
    a = np.arctan2(p[:, 1], p[:, 0])
    p = p * np.stack([1 + 0.018 * np.sin(16 * a + 9 * p[:, 2])] * 2 + [a * 0 + 1], 1)
    return [put(w, s), put(w, (p, f), WHITE), put(w, pom(path[-1], 0.24), WHITE)]


@wear(
    'party_hat', 'Party hat', 'clothes', 'Hats', '#ef5da8', SIZE, color('dots', 'Dots', '#ffd23f'), hat=False
)
def party_hat(w, size, dots):
    h = 1.3 * size
    r = 0.6 * size
    s = solid.lathe([(r, 0), (r * 0.5, h * 0.5), (0.03, h)], 40)
    at = lambda s, c=None: w.head(s, c, 0, (0.1, 0.02, 0.98))
    out = [
        at(s),
        at(pom((0, 0, h), 0.16), dots),
        at(
            solid.lathe(
                [(r * 0.9, -0.04), (r * 1.08, -0.03), (r * 1.08, 0.07), (r * 0.9, 0.07)], 40, closed=True
            ),
            dots,
        ),
    ]
    for i, u in enumerate((0.22, 0.42, 0.62)):
        for a in np.linspace(0, 2 * np.pi, 7 - 2 * i, endpoint=False) + i:
            q = r * (1 - u)
            out.append(at(solid.ball((q * np.cos(a), q * np.sin(a), u * h), 0.085, 10), dots))
    return out


@wear(
    'grad_cap',
    'Graduation cap',
    'clothes',
    'Hats',
    '#26304f',
    SIZE,
    color('tassel', 'Tassel', GOLD),
    hat=True,
)
def grad_cap(w, size, tassel):
    s = solid.lathe(np.array([(1.0, -0.08), (1.0, 0.3), (0.92, 0.7), (0.01, 0.82)]) * (1.11, 1), 48)
    r = 1.42 * size
    o = np.array([(r, 0), (0, r), (-r, 0), (0, -r)])
    o = solid.outline(o, 8)
    board = solid.slab(o, 0.78, 0.89, 0.03)
    t = r * 0.55
    cord = solid.sweep(
        [(0, 0, 0.91), (t * 0.6, -t * 0.6, 0.93), (t * 0.97, -t * 0.97, 0.89), (t, -t, 0.59), (t, -t, 0.39)],
        0.035,
        8,
        smooth=24,
    )
    tuft = solid.lathe([(0.05, 0.12), (0.09, 0.06), (0.06, 0.02), (0.12, -0.3), (0.01, -0.3)], 16)
    return [
        put(w, s),
        put(w, board),
        put(w, cord, tassel),
        put(w, solid.moved(tuft, (t, -t, 0.31)), tassel),
        put(w, solid.ball((0, 0, 0.90), (0.1, 0.1, 0.05), 12), tassel),
    ]
