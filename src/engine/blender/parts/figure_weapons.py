"""Weapons for figures. They are drawn upright around the grip, with the point up and the cutting edge to the
front (-y)."""

import numpy as np

from figure import solid
from figure.field import unit
from figure.wearer import check, choice, color, dark, factor, light, wear

STEEL, LEATHER, GOLD, WOOD = '#c3cbd6', '#6b4226', '#d8a93a', '#8a5a32'
LENGTH = factor('length', 'Length', 1.0, 0.6, 1.5)
WIDTH = factor('width', 'Blade width', 1.0, 0.6, 1.8)
GRIP = color('grip', 'Grip', LEATHER)
GUARD = color('guard', 'Guard', GOLD)


def blade(rows, thick=0.9, curve=0.0, edge=0.45, groove=0.0, wave=0.0):
    """A blade through rows of (height, half width in front, half width in back)."""
    rows = np.asarray(rows, float)
    z0, z1 = rows[0, 0], rows[-1, 0]
    out = []
    for z, a, b in rows:
        u = (z - z0) / (z1 - z0)
        t = max(thick * min(1, (a + b) / 1.6), edge)
        g = t * (1 - groove)
        y = -curve * u * u + wave * np.sin(u * 18) * (1 - u * 0.6)
        out.append(
            [
                (x, y + q, z)
                for x, q in (
                    (edge, -a),
                    (t, -a * 0.45),
                    (g, 0),
                    (t, b * 0.45),
                    (edge, b),
                    (-edge, b),
                    (-t, b * 0.45),
                    (-g, 0),
                    (-t, -a * 0.45),
                    (-edge, -a),
                )
            ]
        )
    return solid.grid(np.array(out))


def straight(length, wide, base=4.0, tip=0.12, taper=0.78, n=10):
    z = np.concatenate([np.linspace(0, 1 - tip, n), 1 - tip * np.array([0.66, 0.33, 0.0])])
    w = wide * np.concatenate([np.linspace(1, taper, n), taper * np.array([0.72, 0.42, 0.12])])
    return np.stack([base + z * length, w, w], 1)


def handle(low=-6.0, high=4.6, r=1.5, wraps=5):
    z = np.linspace(low, high, wraps * 6 + 1)
    return solid.lathe(
        np.stack([r * (1 + 0.09 * np.sin(np.linspace(0, wraps * 2 * np.pi, len(z)))), z], 1), 18
    )


def bar(half, z=4.8, thick=1.0, curve=0.0, ends=1.35):
    """A cross guard along y."""
    y = np.linspace(-half, half, 15)
    path = np.stack([y * 0, y, z + curve * (y / half) ** 2], 1)
    r = thick * (1 + (ends - 1) * np.abs(y / half) ** 4)
    return solid.sweep(path, r, 12, up=(1, 0, 0))


def pommel(z=-7.4, r=2.1):
    return solid.ball((0, 0, z), (r, r, r * 0.9), 16)


def hilt(w, grip, guard, half=8.0, curve=0.0, low=-6.0, r=2.1):
    return [
        w.hold(handle(low), grip),
        w.hold(bar(half, curve=curve), guard),
        w.hold(pommel(low - 1.4, r), guard),
    ]


def sword(id, name, tint, *more, **k):
    return wear(id, name, 'weapons', 'Swords', tint, LENGTH, *more, kind='hold', **k)


@sword('sword_long', 'Longsword', STEEL, WIDTH, GRIP, GUARD)
def sword_long(w, length, width, grip, guard):
    return [w.hold(blade(straight(62 * length, 3.2 * width), 1.1, groove=0.3)), *hilt(w, grip, guard, 9.5)]


@sword(
    'katana',
    'Katana',
    '#d5dbe3',
    factor('curve', 'Curve', 1.0, 0.3, 2.0),
    color('grip', 'Grip', '#a32f3a'),
    color('guard', 'Guard', '#2b2730'),
)
def katana(w, length, curve, grip, guard):
    z = np.linspace(0, 1, 14)
    wide = np.interp(z, [0, 0.9, 1], [1.9, 1.6, 0.45])
    rows = np.stack([4 + z * 64 * length, wide * np.interp(z, [0.9, 1], [1, 0.4]), wide], 1)
    s = blade(rows, 1.0, edge=0.55, curve=-7 * curve)
    disc = solid.lathe([(0.1, 4.0), (3.9, 4.0), (4.2, 4.6), (3.9, 5.2), (0.1, 5.2)], 28)
    p, f = handle(-9.5, 4.4, 1.5, 1)
    out = [
        w.hold(s),
        w.hold(disc, guard),
        w.hold((p, f), grip),
        w.hold(solid.lathe([(1.7, -10.2), (1.75, -9), (1.6, -8.6)], 18), guard),
    ]
    for i in range(5):
        a = np.linspace(0, 2 * np.pi, 14, endpoint=False)
        for t in (1, -1):
            ring = np.stack([1.55 * np.cos(a), 1.55 * np.sin(a), -7.6 + i * 2.6 + 0.7 * t * np.cos(a)], 1)
            out.append(w.hold(solid.sweep(ring, 0.5, 8, closed=True), light(guard, 0.15)))
    return out


@sword('sword_broad', 'Broadsword', STEEL, WIDTH, GRIP, GUARD)
def sword_broad(w, length, width, grip, guard):
    return [
        w.hold(blade(straight(50 * length, 5.0 * width, taper=0.9, tip=0.2), 1.3, groove=0.45)),
        *hilt(w, grip, guard, 8.5, 2.2, r=2.5),
    ]


@sword('scimitar', 'Scimitar', '#d5dbe3', factor('curve', 'Curve', 1.0, 0.3, 1.8), GRIP, GUARD)
def scimitar(w, length, curve, grip, guard):
    z = np.linspace(0, 1, 18)
    front = np.interp(z, [0, 0.55, 0.8, 1], [2.0, 3.0, 3.9, 0.15])
    back = np.interp(z, [0, 0.7, 1], [2.0, 2.0, 0.2])
    s = blade(np.stack([4 + z * 52 * length, front, back], 1), 1.0, -14 * curve)
    return [
        w.hold(s),
        w.hold(handle(), grip),
        w.hold(bar(6, curve=1.6), guard),
        w.hold(solid.sweep([(0, 0, -6), (0, 0.6, -8), (0, 2.8, -9)], (1.6, 1.9, 1.1), 12, smooth=8), guard),
    ]


@sword('rapier', 'Rapier', '#d5dbe3', GRIP, GUARD)
def rapier(w, length, grip, guard):
    out = [
        w.hold(blade(straight(70 * length, 1.6, taper=0.9, tip=0.04), 1.15, edge=0.7)),
        *hilt(w, grip, guard, 7.5),
    ]
    cup = solid.lathe([(0.8, 3.2), (4.2, 4.0), (5.7, 6.4), (4.5, 6.8), (3.2, 5.4), (0.8, 4.6)], 32)
    out.append(w.hold(cup, guard))
    for t in (1, -1):
        bow = [(t * 1.0, -5.0, 4.6), (t * 1.6, -6.2, 0), (0.0, -2.0, -7)]
        out.append(w.hold(solid.sweep(bow, 0.6, 8, smooth=16), guard))
    return out


@sword('sword_viking', 'Viking sword', STEEL, WIDTH, GRIP, GUARD)
def sword_viking(w, length, width, grip, guard):
    s = blade(straight(52 * length, 3.7 * width, taper=0.84, tip=0.1), 1.15, groove=0.5)
    thick = solid.box((-1.5, -6.4, 3.8), (1.5, 6.4, 6.0))
    lobes = [solid.ball((0, y, -7.8 - (0.8 if not y else 0)), (1.7, 2.1, 2.0), 14) for y in (-2.6, 0, 2.6)]
    return [
        w.hold(s),
        w.hold(handle(), grip),
        w.hold(thick, guard),
        w.hold(solid.box((-1.4, -4.6, -7.4), (1.4, 4.6, -5.8)), guard),
        *(w.hold(q, guard) for q in lobes),
    ]


@sword('greatsword', 'Greatsword', '#b4bfcc', WIDTH, GRIP, GUARD)
def greatsword(w, length, width, grip, guard):
    rows = straight(84 * length, 5.4 * width, 6.0, 0.14, 0.92)
    rows[:2, 1:] *= 0.72
    out = [
        w.hold(blade(rows, 1.5, groove=0.4)),
        w.hold(handle(-14, 6, 1.6, 8), grip),
        w.hold(bar(12, 6, 1.4, -2.0), guard),
        w.hold(pommel(-15.4, 2.8), guard),
    ]
    for y in (1, -1):
        out.append(
            w.hold(
                solid.sweep(
                    [(0, y * 2.8, 14), (0, y * 6.6, 16.4), (0, y * 8.4, 18.6)], (1.5, 1.2, 0.3), 10, smooth=8
                ),
                w.color,
            )
        )
    return out


@sword('sword_crystal', 'Crystal sword', '#7fd6e8', GRIP, color('guard', 'Guard', '#8a8fb8'))
def sword_crystal(w, length, grip, guard):
    out = [*hilt(w, grip, guard, 6.5, 2)]
    for x, y, h, r, lean in (
        (0, 0, 58, 4.4, 0),
        (0, -3.4, 30, 2.6, -0.18),
        (0, 3.4, 36, 2.8, 0.14),
        (1.2, -1.4, 19, 2.0, -0.3),
        (-1.2, 1.6, 22, 2.0, 0.26),
    ):
        out.append(
            w.hold(
                crystal((x, y, 4), h * length, r, (0, lean, 1)), w.color if h > 40 else light(w.color, 0.35)
            )
        )
    return out


def crystal(at, high, r, way=(0, 0, 1), sides=6, flat=0.55):
    at, way = np.asarray(at, float), unit(way)
    p = [at, at + way * high * 0.12, at + way * high * 0.74, at + way * high]
    a = np.linspace(0, 2 * np.pi, sides, endpoint=False) + 0.3
    return solid.sweep(
        p, (r * 0.8, r, r * 0.86, 0.1), up=(1, 0, 0.001), flat=flat, shape=np.stack([np.cos(a), np.sin(a)], 1)
    )


@sword('sword_flame', 'Flame sword', '#f2762e', color('core', 'Core', '#ffd23f'), GRIP, GUARD)
def sword_flame(w, length, core, grip, guard):
    z = np.linspace(0, 1, 40)
    wide = np.interp(z, [0, 0.15, 0.8, 1], [2.4, 3.8, 2.6, 0.12])
    s = blade(np.stack([4 + z * 60 * length, wide, wide], 1), 1.0, wave=1.9)
    inner = blade(np.stack([4 + z * 46 * length, wide * 0.42, wide * 0.42], 1), 1.55, wave=1.5)
    out = [w.hold(s), w.hold(inner, core), *hilt(w, grip, guard, 7, 3)]
    for y, h in ((1, 12), (-1, 18)):
        out.append(
            w.hold(
                solid.sweep(
                    [(0, y * 2, h), (0, y * 5.4, h + 5), (0, y * 4.6, h + 11)],
                    (1.8, 1.4, 0.2),
                    10,
                    smooth=12,
                    flat=0.6,
                    up=(1, 0, 0),
                ),
                w.color,
            )
        )
    return out


@sword('dagger', 'Dagger', STEEL, WIDTH, GRIP, GUARD)
def dagger(w, length, width, grip, guard):
    return [
        w.hold(blade(straight(25 * length, 2.8 * width, tip=0.3), 1.0)),
        *hilt(w, grip, guard, 5.4, 1.0, r=1.8),
    ]


# Poles -----------------------------------------------------------------------------------------------------


def melee(id, name, tint, *more, **k):
    return wear(id, name, 'weapons', 'Melee', tint, LENGTH, *more, kind='hold', **k)


def pole(low, high, r=1.5, wobble=0.0):
    z = np.linspace(low, high, 24)
    return solid.sweep(np.stack([wobble * np.sin(z / 9), wobble * np.cos(z / 7), z], 1), r, 14)


SHAFT = color('shaft', 'Shaft', WOOD)


def crescent(high, reach, z, thick=1.1, back=1.0, edge=0.4, hook=0.0):
    """An axe blade that points from the shaft towards -y."""
    u = np.linspace(-1, 1, 13)
    rows = []
    for t, far in ((0.0, 0.0), (0.35, 0.45), (0.8, 0.86), (1.0, 1.0)):
        half = back + (high - back) * t**1.4
        y = -(0.6 + reach * far - 0.24 * reach * t * u**2)
        th = thick * (1 - t) + edge * t
        rows.append((half, y, th))
    top = np.array(
        [
            np.stack([u * 0 + th, y, z + u * half - hook * t * 0], 1)
            for (half, y, th), t in zip(rows, (0, 0.35, 0.8, 1))
        ]
    )
    low = top * (-1, 1, 1)
    ring = np.concatenate([top, low[::-1]])
    return solid.grid(ring.transpose(1, 0, 2))


@melee('axe_battle', 'Battle axe', STEEL, choice('blades', 'Blades', 'two', one='One', two='Two'), SHAFT)
def axe_battle(w, length, blades, shaft):
    z = 40 * length
    out = [
        w.hold(pole(-18, z + 5), shaft),
        w.hold(crescent(11, 13, z)),
        w.hold(solid.lathe([(2.2, z - 4), (2.5, z), (2.2, z + 4)], 16), dark(w.color)),
    ]
    if blades == 'two':
        p, f = crescent(11, 13, z)
        out.append(w.hold((p * (-1, -1, 1), f)))
    else:
        out.append(
            w.hold(
                solid.sweep([(0, 1, z), (0, 5, z), (0, 9, z - 1)], (1.9, 1.4, 0.2), 10), dark(w.color, 0.15)
            )
        )
    out.append(w.hold(solid.sweep([(0, 0, z + 4), (0, 0, z + 12)], (1.7, 0.2), 10), dark(w.color, 0.15)))
    return out


@melee(
    'hammer_war',
    'War hammer',
    '#9aa5b4',
    factor('size', 'Head size', 1.0, 0.6, 1.8),
    SHAFT,
    color('trim', 'Bands', GOLD),
)
def hammer_war(w, length, size, shaft, trim):
    z, s = 34 * length, size
    o = lambda r: (
        np.stack(
            [
                np.cos(np.linspace(0, 2 * np.pi, 8, endpoint=False) + np.pi / 8),
                np.sin(np.linspace(0, 2 * np.pi, 8, endpoint=False) + np.pi / 8),
            ],
            1,
        )
        * r
    )
    head = solid.sweep(
        [(0, -11 * s, z), (0, -9.5 * s, z), (0, -5 * s, z), (0, 5 * s, z), (0, 9.5 * s, z), (0, 11 * s, z)],
        np.array([5.4, 6.4, 5.2, 5.2, 6.4, 5.4]) * s,
        shape=o(1),
        up=(0, 0, 1),
    )
    out = [w.hold(pole(-16, z + 4), shaft), w.hold(head)]
    for y in (-7.4, 0, 7.4):
        out.append(
            w.hold(
                solid.sweep(
                    [(0, (y - 0.8) * s, z), (0, (y + 0.8) * s, z)],
                    6.35 * s if y else 5.9 * s,
                    shape=o(1),
                    up=(0, 0, 1),
                ),
                trim,
            )
        )
    return [*out, w.hold(pommel(-17, 2.2), trim)]


@melee('spear', 'Spear', STEEL, SHAFT, check('ribbon', 'Ribbon'))
def spear(w, length, shaft, ribbon):
    z = 46 * length
    tip = blade([(z, 1.4, 1.4), (z + 4, 3.4, 3.4), (z + 9, 2.8, 2.8), (z + 17, 0.45, 0.45)], 1.2)
    out = [
        w.hold(pole(-44 * length, z + 2, 1.3), shaft),
        w.hold(tip),
        w.hold(solid.lathe([(1.7, z - 3), (2.0, z), (1.4, z + 2)], 14), dark(w.color)),
    ]
    if ribbon:
        for t in (0.4, -0.5):
            out.append(
                w.hold(
                    solid.sweep(
                        [(0, 1, z - 3), (t * 3, 4, z - 6), (t * 5, 4.4, z - 12), (t * 8, 6, z - 17)],
                        (0.9, 1.6, 1.8, 0.7),
                        10,
                        up=(1, 0, 0),
                        flat=0.4,
                        smooth=20,
                    ),
                    '#d63a3a',
                )
            )
    return out


@melee('scythe', 'Scythe', '#aeb8c6', SHAFT)
def scythe(w, length, shaft):
    z = 46 * length
    u = np.linspace(0, 1, 16)
    path = np.stack([u * 0, -u * 34 * length, z + 5 * np.sin(u * 2.6) - 11 * u**2], 1)
    s = solid.sweep(
        path,
        np.interp(u, [0, 0.15, 1], [3.4, 4.0, 1.5]),
        up=(1, 0, 0),
        flat=0.26,
        shape=[(1.2, 0.4), (0.2, 1), (-1, 0.9), (-1, -0.9), (0.2, -1), (1.2, -0.4)],
    )
    q = [(0, 0, -42 * length), (0, 1.5, -10), (0, -0.5, 20), (0, 0, z + 2)]
    return [
        w.hold(solid.sweep(q, 1.4, 14, smooth=28), shaft),
        w.hold(s),
        w.hold(solid.lathe([(2.1, z - 3), (2.4, z), (2.1, z + 3.4)], 14), dark(w.color)),
        w.hold(solid.sweep([(0, 0, 16), (0, -6, 17)], 1.2, 10), shaft),
    ]


@melee('mace', 'Mace', '#9aa5b4', factor('spikes', 'Spikes', 1.0, 0.0, 2.0), GRIP)
def mace(w, length, spikes, grip):
    z = 32 * length
    out = [
        w.hold(pole(4, z), dark(w.color, 0.2)),
        w.hold(handle(-7, 5, 1.7), grip),
        w.hold(solid.ball((0, 0, z), 6.2, 24)),
        w.hold(pommel(-8.2, 2.1)),
    ]
    if spikes > 0.05:
        n = 22
        g = np.arange(n) + 0.5
        lat, lon = np.arccos(1 - 2 * g / n), np.pi * (1 + 5**0.5) * g
        for d in np.stack([np.cos(lon) * np.sin(lat), np.sin(lon) * np.sin(lat), np.cos(lat)], 1):
            if d[2] > -0.9:
                c = np.array([0, 0, z])
                out.append(
                    w.hold(
                        solid.sweep([c + d * 5.4, c + d * (6.4 + 3.0 * spikes)], (1.6, 0.25), 8),
                        light(w.color, 0.3),
                    )
                )
    return out


@melee('sai_twin', 'Sai', '#c3cbd6', color('grip', 'Grip', '#a32f3a'))
def sai_twin(w, length, grip):
    out = [
        w.hold(solid.sweep([(0, 0, 4), (0, 0, 34 * length), (0, 0, 38 * length)], (1.3, 1.0, 0.25), 12)),
        w.hold(handle(-6, 5, 1.45), grip),
        w.hold(pommel(-7, 1.9)),
    ]
    for y in (1, -1):
        out.append(
            w.hold(
                solid.sweep(
                    [(0, 0, 5), (0, y * 5, 5.6), (0, y * 7.2, 10), (0, y * 6.4, 18 * length)],
                    (1.2, 1.1, 1.0, 0.42),
                    10,
                    smooth=18,
                )
            )
        )
    return out


@melee('trident', 'Trident', GOLD, SHAFT)
def trident(w, length, shaft):
    z = 44 * length
    out = [
        w.hold(pole(-44 * length, z, 1.3), shaft),
        w.hold(solid.lathe([(1.7, z - 5), (2.3, z - 2), (1.6, z + 1)], 16)),
    ]
    for y in (1, -1):
        out.append(
            w.hold(
                solid.sweep(
                    [(0, 0, z), (0, y * 6, z + 2), (0, y * 8, z + 8), (0, y * 7, z + 17)],
                    (1.5, 1.4, 1.2, 0.7),
                    12,
                    smooth=18,
                )
            )
        )
        out.append(
            w.hold(
                moved(
                    blade([(z + 15, 1.2, 1.2), (z + 17, 2.4, 2.4), (z + 24, 0.45, 0.45)], 1.0), (0, y * 7, 0)
                )
            )
        )
    out.append(w.hold(solid.sweep([(0, 0, z), (0, 0, z + 20)], (1.4, 1.1), 12)))
    out.append(w.hold(blade([(z + 18, 1.3, 1.3), (z + 21, 2.8, 2.8), (z + 30, 0.45, 0.45)], 1.1)))
    return out


moved = solid.moved

# Ranged ----------------------------------------------------------------------------------------------------


@wear(
    'bow',
    'Bow',
    'weapons',
    'Ranged',
    WOOD,
    factor('size', 'Size', 1.0, 0.6, 1.5),
    color('grip', 'Grip', '#a32f3a'),
    check('arrow', 'Arrow'),
    kind='hold',
)
def bow(w, size, grip, arrow):
    s = size
    u = np.linspace(-1, 1, 33)
    # The bow is recurved: its tips bend forwards again.
    y = 12 * s * (u**2) - 6.5 * s * np.clip(np.abs(u) - 0.72, 0, 1) / 0.28
    path = np.stack([u * 0, y, u * 40 * s], 1)
    limb_ = solid.sweep(
        path, np.interp(np.abs(u), [0, 0.2, 1], [1.6, 1.75, 0.8]), 12, up=(1, 0, 0), flat=0.85
    )
    string = solid.sweep([path[2] + (0, 0.6, 0), path[-3] + (0, 0.6, 0)], 0.5, 8)
    out = [w.hold(limb_), w.hold(string, '#f4f1ea'), w.hold(handle(-4.5, 4.5, 2.0, 4), grip)]
    if arrow:
        z = 5.2
        back = path[2][1] + 0.6
        out.append(w.hold(solid.sweep([(0, back, z), (0, -22 * s, z)], 0.65, 8), '#e8d8b8'))
        out.append(
            w.hold(
                solid.sweep([(0, -21 * s, z), (0, -22 * s, z), (0, -27 * s, z)], (0.7, 1.8, 0.2), 4), STEEL
            )
        )
        for a in range(3):
            t = np.radians(90 + 120 * a)
            f = solid.sheet(
                np.array(
                    [
                        [(0, back - 1, 0), (0, back - 1, 2.2)],
                        [(0, back - 6, 0), (0, back - 5, 2.2)],
                        [(0, back - 8, 0), (0, back - 8, 0.4)],
                    ],
                    float,
                ),
                np.full((3, 2), 0.8),
            )
            R = np.array([[np.cos(t), 0, np.sin(t)], [0, 1, 0], [-np.sin(t), 0, np.cos(t)]])
            out.append(w.hold(moved(f, (0, 0, z), R), '#d63a3a'))
    return out


@wear(
    'crossbow',
    'Crossbow',
    'weapons',
    'Ranged',
    WOOD,
    factor('size', 'Size', 1.0, 0.6, 1.5),
    color('metal', 'Metal', STEEL),
    kind='hold',
)
def crossbow(w, size, metal):
    s = size
    stock = solid.sweep(
        [(0, 15, 3), (0, 10, 5), (0, 0, 6.5), (0, -30 * s, 7)],
        (3.0, 2.4, 1.9, 1.8),
        10,
        up=(1, 0, 0),
        flat=0.75,
        smooth=18,
    )
    u = np.linspace(-1, 1, 25)
    arms = np.stack([u * 22 * s, -27 * s + 8 * s * u**2, u * 0 + 7.4], 1)
    out = [
        w.hold(stock),
        w.hold(handle(-5, 5, 1.6, 3), dark(w.color, 0.3)),
        w.hold(
            solid.sweep(arms, np.interp(np.abs(u), [0, 1], [1.9, 0.9]), 10, up=(0, 0, 1), flat=0.8), metal
        ),
    ]
    out.append(w.hold(solid.sweep([arms[1], (0, -5, 8.6), arms[-2]], 0.5, 8), '#f4f1ea'))
    out.append(w.hold(solid.sweep([(0, -5, 9), (0, -33 * s, 9)], 0.75, 8), '#e8d8b8'))
    out.append(
        w.hold(solid.sweep([(0, -32 * s, 9), (0, -33 * s, 9), (0, -38 * s, 9)], (0.8, 1.7, 0.2), 4), metal)
    )
    a = np.linspace(0, 2 * np.pi, 16, endpoint=False)
    out.append(
        w.hold(
            solid.sweep(
                np.stack([3.0 * np.cos(a), a * 0 - 31 * s, 7 + 3.0 * np.sin(a)], 1), 0.7, 8, closed=True
            ),
            metal,
        )
    )
    return out
