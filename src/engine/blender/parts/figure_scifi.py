"""Blasters, jetpacks and armor from the future."""

import numpy as np

from figure import solid
from figure.field import unit
from figure.tailor import rounded
from figure.wearer import both, check, choice, color, dark, factor, light, wear
from parts.figure_armor import gauntlet
from parts.figure_wearables import straps
from parts.figure_shields import arm_grip, plate, rim
from parts.figure_weapons import handle, pole

SIZE = factor('size', 'Size', 1.0, 0.6, 1.6)
GLOW = color('glow', 'Lights', '#38d6ff')
METAL, INK = '#8e9bb0', '#2b2f3a'


def gun(id, name, tint, *settings, **k):
    return wear(id, name, 'scifi', 'Weapons', tint, *settings, kind='hold', **k)


def gear(id, name, tint, *settings, kind='attach', **k):
    return wear(id, name, 'scifi', 'Gear', tint, *settings, kind=kind, **k)


def tube(path, r, sides=20, **k):
    return solid.sweep(path, r, sides, **k)


@gun(
    'laser_sword',
    'Laser sword',
    '#4be37a',
    factor('length', 'Length', 1.0, 0.6, 1.5),
    choice('blades', 'Blades', 'one', one='One', two='Two'),
    color('grip', 'Grip', '#3a3f4c'),
)
def laser_sword(w, length, blades, grip):
    z = 62 * length
    rod = solid.lathe([(1.3, 7), (1.7, 8), (1.7, z - 3), (1.4, z - 0.8), (0.01, z)], 20)
    out = [
        w.hold(rod),
        w.hold(
            solid.lathe(
                [(1.6, -8), (1.9, -7.6), (1.6, -6), (1.6, 5), (2.3, 5.6), (2.3, 8), (1.9, 8.6), (0.01, 8.6)],
                24,
            ),
            grip,
        ),
    ]
    for i in range(6):
        a = np.radians(60 * i)
        d = np.array([np.cos(a), np.sin(a), 0]) * 1.7
        out.append(w.hold(tube([d + (0, 0, -5.6), d + (0, 0, 3.6)], 0.45, 8), light(grip, 0.35)))
    out.append(w.hold(solid.ball((0, -2.2, 6.8), (0.8, 0.8, 0.8), 10), '#d63a3a'))
    if blades == 'two':
        p, f = rod
        out.append(w.hold((p * (-1, 1, -1), f)))
    else:
        out.append(w.hold(solid.ball((0, 0, -8), (1.9, 1.9, 1.2), 14), light(grip, 0.35)))
    return out


def pistol_grip(w, c):
    return w.hold(
        tube([(0, 1.6, -6.4), (0, 0.2, 0), (0, -0.4, 4.6)], (1.9, 1.6, 1.8), 14, up=(1, 0, 0), flat=0.8), c
    )


@gun('blaster_pistol', 'Blaster pistol', '#d7dce6', SIZE, GLOW, color('grip', 'Grip', INK))
def blaster_pistol(w, size, glow, grip):
    s = size
    z = 6.4
    body = tube(
        [(0, 5, z), (0, 3.4, z), (0, -6 * s, z), (0, -9 * s, z - 0.3)],
        np.array([1.8, 2.9, 2.7, 1.9]) * s**0.5,
        16,
        up=(1, 0, 0),
        flat=0.72,
        smooth=18,
    )
    out = [
        w.hold(body),
        pistol_grip(w, grip),
        w.hold(tube([(0, -8 * s, z), (0, -16 * s, z)], 1.25 * s**0.5), dark(w.color, 0.45)),
    ]
    out.append(
        w.hold(
            tube(
                [(0, -15 * s, z), (0, -15.6 * s, z), (0, -17.4 * s, z), (0, -18 * s, z)],
                np.array([1.2, 2.1, 2.1, 1.3]) * s**0.5,
            ),
            glow,
        )
    )
    for i in range(3):
        out.append(
            w.hold(
                tube(
                    [(0, (-2.4 - 2.4 * i) * s, z), (0, (-2.4 - 2.4 * i) * s - 1.2, z)],
                    3.0 * s**0.5,
                    16,
                    up=(1, 0, 0),
                    flat=0.76,
                ),
                glow,
            )
        )
    out.append(
        w.hold(tube([(0, 1, z + 2.4 * s**0.5), (0, -4 * s, z + 3.2 * s**0.5)], 0.8, 8), dark(w.color, 0.45))
    )
    guard = [(0, -0.6, 3.6), (0, -4.4, 3.0), (0, -4.0, -0.6), (0, -1.2, -0.8)]
    return [*out, w.hold(tube(guard, 0.6, 8, smooth=16), dark(w.color, 0.45))]


@gun('plasma_rifle', 'Plasma rifle', '#5b6b8c', SIZE, GLOW, color('grip', 'Grip', INK), two=True)
def plasma_rifle(w, size, glow, grip):
    s, z = size, 7.2
    out = [pistol_grip(w, grip)]
    out.append(
        w.hold(
            tube(
                [(0, 5, z), (0, 2, z + 0.4), (0, -14 * s, z + 0.2), (0, -20 * s, z)],
                np.array([2.3, 3.2, 3.0, 2.1]),
                16,
                up=(1, 0, 0),
                flat=0.72,
                smooth=20,
            )
        )
    )
    out.append(
        w.hold(
            tube(
                [(0, 4, z), (0, 10 * s, z - 1), (0, 17 * s, z - 2.6)],
                (1.9, 1.7, 2.9),
                12,
                up=(1, 0, 0),
                flat=0.62,
                smooth=12,
            ),
            dark(w.color, 0.3),
        )
    )
    out.append(w.hold(tube([(0, -18 * s, z), (0, -34 * s, z)], 1.4), dark(w.color, 0.45)))
    for i in range(4):
        y = (-21 - 3.2 * i) * s
        out.append(w.hold(tube([(0, y, z), (0, y - 1.2, z)], 2.3 - 0.12 * i), glow))
    out.append(w.hold(tube([(0, -33 * s, z), (0, -36 * s, z)], (2.1, 1.6)), dark(w.color, 0.3)))
    out.append(w.hold(solid.ball((0, -7 * s, z + 3.6), (1.9, 3.8 * s, 1.9), 16), glow))
    out.append(w.hold(tube([(0, -14 * s, z - 2), (0, -14.6 * s, z - 7)], (1.7, 1.5), 12), grip))
    return [
        *out,
        w.hold(tube([(0, 0, z + 2.6), (0, 0, z + 5), (0, -3, z + 5.2)], 0.9, 8), dark(w.color, 0.45)),
    ]


@gun(
    'ray_gun_retro',
    'Retro ray gun',
    '#e2574c',
    SIZE,
    color('rings', 'Rings', '#f6d365'),
    color('tip', 'Tip', '#7fe0d4'),
)
def ray_gun_retro(w, size, rings, tip):
    s, z = size, 6.6
    out = [pistol_grip(w, dark(w.color, 0.35))]
    out.append(
        w.hold(
            tube(
                [(0, 7, z), (0, 4, z), (0, -1, z), (0, -8 * s, z), (0, -11 * s, z)],
                np.array([0.4, 3.4, 4.5, 3.0, 1.4]) * s**0.5,
                24,
                smooth=26,
            )
        )
    )
    out.append(w.hold(tube([(0, -9 * s, z), (0, -20 * s, z)], 1.15), light(w.color, 0.5)))
    for i, r in enumerate((4.0, 3.3, 2.6)):
        y = (-11 - 2.8 * i) * s
        out.append(
            w.hold(
                solid.moved(
                    solid.lathe([(0.9, -0.5), (r, -0.5), (r + 0.2, 0), (r, 0.5), (0.9, 0.5)], 28),
                    (0, y, z),
                    np.array([[1, 0, 0], [0, 0, -1], [0, 1, 0]]),
                ),
                rings,
            )
        )
    out.append(w.hold(solid.ball((0, -21 * s, z), 2.1, 16), tip))
    fin = np.array([(0, 6, z + 2), (0, 4, z + 7.5), (0, -2, z + 4)], float)
    return [*out, w.hold(tube(fin, (1.4, 1.2, 0.6), 10, smooth=12, up=(1, 0, 0), flat=0.5), rings)]


@gear(
    'arm_cannon',
    'Arm cannon',
    '#3f6fc4',
    SIZE,
    GLOW,
    align=True,
    form='arms',
    aim=(-0.62, -0.72, 0.3),
    look={'turn': 0},
)
def arm_cannon(w, size, glow):
    p, n = w.along('arm', 1.12)
    long = (w.fig.A[2] + n * 20 * w.h - p) @ n
    r = (w.radius('arm', 1.5) + 3.2) * size**0.7
    back = unit(w.fig.palm[2] - (w.fig.palm[2] @ n) * n)
    frame = np.stack([np.cross(back, n), back, n])

    def turned(profile, color, closed=False):
        """A ring or a barrel around the forearm. `profile`: (radius, position along the arm) points."""
        q, f = solid.lathe([(x * r, z * long) for x, z in profile], 40, closed=closed)
        return color, solid.mirrored(solid.outward((q @ frame + p, f))), 'fore_r'

    band = lambda z, wide, out, color: turned(
        [
            (out - 0.3, z),
            (out - 0.05, z),
            (out, z + 0.012),
            (out, z + wide - 0.012),
            (out - 0.05, z + wide),
            (out - 0.3, z + wide),
        ],
        color,
        True,
    )
    white, dim = light(w.color, 0.75), dark(w.color, 0.6)
    out = [
        # The sleeve of the cannon, then a wide muzzle that is hollow down to its light
        turned(
            [(0.01, 0), (0.86, 0), (1.0, 0.04), (1.08, 0.3), (1.08, 0.6), (0.9, 0.66), (0.01, 0.66)], w.color
        ),
        turned([(0.01, 0.58), (1.14, 0.58), (1.14, 0.74), (0.01, 0.74)], dim),
        turned(
            [
                (0.01, 0.72),
                (1.12, 0.72),
                (1.36, 0.78),
                (1.42, 0.98),
                (1.34, 1.02),
                (1.06, 1.02),
                (0.98, 0.98),
                (0.9, 0.84),
                (0.01, 0.84),
            ],
            w.color,
        ),
        turned([(0.01, 0.8), (0.82, 0.8), (0.74, 0.88), (0.45, 0.93), (0.01, 0.95)], glow),
        band(0.955, 0.075, 1.47, white),
        band(0.08, 0.06, 1.13, white),
        band(0.36, 0.05, 1.16, glow),
        band(0.46, 0.05, 1.16, glow),
    ]
    for k in range(3):
        a = 2 * np.pi * k / 3 + np.pi / 2
        d = np.array([np.cos(a), np.sin(a), 0])
        fin = [d * r * x + (0, 0, z * long) for x, z in ((1.1, 0.18), (1.22, 0.5), (1.34, 0.82))]
        q, f = tube(np.array(fin) @ frame + p, np.array([0.1, 0.17, 0.2]) * r, 10)
        out.append((white, solid.mirrored((q, f)), 'fore_r'))
    return out


@gun('energy_staff', 'Energy staff', '#5a4a8c', factor('length', 'Length', 1.0, 0.6, 1.3), GLOW)
def energy_staff(w, length, glow):
    z = 46 * length
    out = [w.hold(pole(-44 * length, z, 1.35)), w.hold(handle(-6, 6, 1.7, 6), dark(w.color, 0.4))]
    for t in range(3):
        a = np.radians(120 * t + 30)
        d = np.array([np.cos(a), np.sin(a), 0])
        out.append(
            w.hold(
                tube(
                    [
                        (0, 0, z - 1),
                        d * 5.4 + (0, 0, z + 4),
                        d * 5.0 + (0, 0, z + 11),
                        d * 1.6 + (0, 0, z + 16),
                    ],
                    (1.2, 1.3, 1.0, 0.3),
                    10,
                    smooth=20,
                ),
                light(w.color, 0.3),
            )
        )
    out.append(w.hold(solid.ball((0, 0, z + 6.4), 3.6, 20), glow))
    out.append(w.hold(tube([(0, 0, z), (0, 0, z + 4)], 1.0, 10), light(w.color, 0.3)))
    for q in (z - 6, -38 * length):
        out.append(
            w.hold(solid.lathe([(1.3, q - 1), (2.1, q - 0.4), (2.1, q + 0.4), (1.3, q + 1)], 20), glow)
        )
    return out


@gun('energy_shield', 'Energy shield', '#6fe3ff', SIZE, color('frame', 'Frame', METAL), hand='l', pair=True)
def energy_shield(w, size, frame):
    a = np.linspace(0, 2 * np.pi, 48, endpoint=False)
    six = np.cos(np.pi / 6) / np.cos((a + np.pi / 6) % (np.pi / 3) - np.pi / 6)
    o = np.stack([np.cos(a), np.sin(a) * 1.2], 1) * six[:, None] * 17 * size
    s, at = plate(o, 3.4, 1.4)
    out = [w.strap(s), w.strap(rim(o, 1.1, 1.4), light(w.color, 0.55))]
    for q in (0.42, 0.72):
        out.append(w.strap(solid.sweep(at(o * q), 0.55, 8, closed=True), light(w.color, 0.55)))
    for i in range(6):
        t = np.radians(60 * i + 30)
        line = np.linspace(0.42, 0.96, 8)[:, None] * np.array([np.cos(t), 1.2 * np.sin(t)]) * 14.8 * size
        out.append(w.strap(solid.sweep(at(line), 0.5, 8), light(w.color, 0.55)))
    return [
        *out,
        arm_grip(w, 3.4, size, frame, 6),
        w.strap(solid.ball((0, -5.0, 0), (3, 1.6, 3), 16), frame),
    ]


@gun(
    'plasma_whip',
    'Plasma whip',
    '#ff5fb0',
    factor('length', 'Length', 1.0, 0.5, 1.6),
    color('grip', 'Grip', INK),
)
def plasma_whip(w, length, grip):
    t = np.linspace(0, 1, 60)
    path = np.stack(
        [
            7 * np.sin(t * 9) * t,
            -4 - 42 * t * length + 5 * np.sin(t * 7),
            8 + 22 * np.sin(t * 3.4) * length - 26 * t**2 * length,
        ],
        1,
    )
    path = np.concatenate([[(0, 0, 6)], path])
    out = [
        w.hold(tube(path, np.linspace(1.5, 0.6, 61), 12)),
        w.hold(handle(-7, 6.5, 1.7, 5), grip),
        w.hold(solid.lathe([(1.7, 5), (2.6, 5.6), (2.6, 7), (1.6, 7.8)], 20), light(grip, 0.4)),
    ]
    for i in (14, 26, 38, 50):
        out.append(w.hold(solid.ball(path[i], 1.8 - i * 0.012, 12), light(w.color, 0.5)))
    return out


# Gear for the back -----------------------------------------------------------------------------------------


def flame(at, r, long, c1, c2, how='chest'):
    at = np.asarray(at, float)
    return [
        (
            c1,
            tube(
                [at + (0, 0, 1), at - (0, 0, long * 0.3), at - (0, 0, long)],
                (r * 0.9, r * 1.05, 0.3),
                16,
                smooth=14,
            ),
            how,
        ),
        (
            c2,
            tube(
                [at + (0, -r * 0.7, 0.6), at - (0, r * 0.75, long * 0.22), at - (0, r * 0.3, long * 0.6)],
                (r * 0.5, r * 0.6, 0.25),
                12,
                smooth=12,
            ),
            how,
        ),
    ]


@gear('jetpack', 'Jetpack', '#d7dce6', SIZE, color('trim', 'Stripes', '#e2574c'), check('flames', 'Flames'))
def jetpack(w, size, trim, flames):
    s = w.size * size
    b = w.back(w.z(0.56), 1.2)
    out = []
    for x in (1, -1):
        c = b + (x * 5.2 * s, 5.0 * s, 0)
        at = lambda z, c=c: c + (0, 0, z * s)
        out.append(
            (
                w.color,
                tube([at(-9), at(-8), at(7), at(10), at(12.4)], np.array([4.0, 4.8, 4.8, 3.4, 0.5]) * s, 24),
                'chest',
            )
        )
        out.append((trim, tube([at(2.6), at(5)], 4.98 * s, 24), 'chest'))
        out.append((trim, tube([at(10.2), at(11), at(13.4)], np.array([3.3, 2.6, 0.4]) * s, 20), 'chest'))
        out.append(
            (
                dark(w.color, 0.55),
                tube([at(-8), at(-9.4), at(-12.5)], np.array([2.4, 2.6, 4.2]) * s, 20),
                'chest',
            )
        )
        if flames:
            out += flame(at(-12), 3.1 * s, 15 * s, '#f28a2e', '#ffd23f')
        fin = tube(
            [at(-2) + (x * 4 * s, 0, 0), at(-8) + (x * 9 * s, 1, 0), at(-11) + (x * 8.4 * s, 1, 0)],
            np.array([2.4, 2.0, 0.6]) * s,
            10,
            up=(0, 1, 0),
            flat=0.4,
            smooth=12,
        )
        out.append((trim, fin, 'chest'))
    out.append(
        (
            dark(w.color, 0.4),
            solid.box(b + np.array((-5, -1.5, -6)) * s, b + np.array((5, 5, 6)) * s),
            'chest',
        )
    )
    f = w.cloth(2.7, low=w.z(0.1), high=w.neck + 4, arm=0.5)
    return out + straps(w, f, dark(w.color, 0.55), b[2] + 5 * s, b[2] - 5 * s)


@gear('mech_thrusters', 'Thrusters', '#d9453f', SIZE, color('glow', 'Flames', '#ffa62b'))
def mech_thrusters(w, size, glow):
    s = w.size * size
    b = w.back(w.z(0.7), 0.8)
    dim, white = '#39414f', '#eef1f5'
    out = [
        (dim, solid.box(b + np.array((-6, -2, -6)) * s, b + np.array((6, 4.5, 6)) * s), 'chest'),
        (glow, solid.ball(b + np.array((0, 4.6, 0)) * s, np.array([3, 1.6, 3]) * s, 18), 'chest'),
    ]
    for x in (1, -1):
        # An arm carries each engine. The engine's flame points down and outwards.
        d = unit(np.array([x * 0.3, 0.12, -1.0]))
        p = b + np.array([x * 15.5, 6, 5]) * s
        at = lambda *u: np.array([p + d * k * s for k in u])
        hull = at(-17, -15, -11, -5, 3, 7, 8)
        side = unit(np.cross(d, (0, 1, 0))) * -x
        fin = [p + (side * 5 + d * -3) * s, p + (side * 10 + d * 4) * s, p + (side * 12.5 + d * 11) * s]
        out += [
            (dim, tube([b + np.array((x * 3, 2, 2)) * s, p], 2.6 * s, 12), 'chest'),
            (w.color, tube(hull, np.array([0.8, 3.4, 5.6, 6.8, 6.8, 5.6, 4]) * s, 28), 'chest'),
            (white, tube(at(-9, -8.6, -5.4, -5), np.array([6.2, 6.8, 7.3, 6.8]) * s, 28), 'chest'),
            (
                white,
                tube(fin, np.array([3.6, 3.0, 1.3]) * s, 14, up=(0, 1, 0), flat=0.32, smooth=10),
                'chest',
            ),
            (dim, tube(at(7, 9, 14), np.array([3.6, 4.2, 6.6]) * s, 28), 'chest'),
            (
                glow,
                tube(at(12, 15, 19, 26, 34), np.array([5.4, 5.6, 4.8, 2.6, 0.6]) * s, 20, smooth=20),
                'chest',
            ),
            ('#fff0b8', tube(at(13, 14.8), np.array([5.95, 5.7]) * s, 20), 'chest'),
        ]
    return out


@gear(
    'drone_companion',
    'Drone companion',
    '#f1f3f7',
    SIZE,
    GLOW,
    choice('side', 'Side', 'left', left='Left', right='Right'),
    pair=True,
)
def drone_companion(w, size, glow, side):
    x = 1 if side == 'left' else -1
    s = w.size * size
    A = w.fig.A[0]
    c = np.array([x * (A[0] + 13 * s + 4), 2 + 4 * s, w.top + 20 * s])
    out = [(w.color, solid.ball(c, np.array([7, 7, 6.2]) * s, 26), 'chest')]
    out.append((INK, solid.ball(c - (0, 3.0 * s, 0), np.array([4.8, 4.6, 4.2]) * s, 22), 'chest'))
    out.append((glow, solid.ball(c - (0, 6.4 * s, 0), np.array([2.2, 1.6, 2.2]) * s, 16), 'chest'))
    for t in (1, -1):
        p = c + (t * 7.6 * s, 0, 1.5 * s)
        out.append(
            (dark(w.color, 0.25), tube([c + (t * 5 * s, 0, 0), p + (t * 2 * s, 0, 0)], 1.2 * s, 10), 'chest')
        )
        a = np.linspace(0, 2 * np.pi, 28, endpoint=False)
        ring = p + (t * 4.6 * s, 0, 0) + np.stack([np.cos(a), np.sin(a), a * 0], 1) * 4.2 * s
        out.append((dark(w.color, 0.45), tube(ring, max(0.9 * s, 0.6), 10, closed=True), 'chest'))
        out.append((glow, solid.ball(p + (t * 4.6 * s, 0, 0), np.array([3.6, 3.6, 1.1]) * s, 14), 'chest'))
    out.append((INK, tube([c + (0, 0, 5 * s), c + (0, 0.5, 10 * s)], max(0.7 * s, 0.55), 8), 'chest'))
    out.append((glow, solid.ball(c + (0, 0.5, 10.4 * s), 1.3 * s, 10), 'chest'))
    # A clear stalk holds the drone up when the figure is printed.
    q = np.array([x * (A[0] - 1), 1.0, A[2] + w.fig.spec['armr'][0] * 0.5])
    return [
        *out,
        ('#dfe8ee', tube([q, q + (x * 3, 1, 9 * s), c - (0, 0, 4 * s)], 1.1, 8, smooth=14), 'chest'),
    ]


@gear(
    'wrist_holo',
    'Wrist hologram',
    '#6fe3ff',
    SIZE,
    color('band', 'Band', INK),
    align=True,
    form='arms',
    look={'turn': -58},
)
def wrist_holo(w, size, band):
    x = 1
    p, n = w.along('arm', 1.72)
    f = w.fig.skin('fore')
    out = [(c, s, 'fore_l') for c, s, _ in w.trim(f, p, n, band, 6 * w.h, 2.4, both=False)]
    m = np.array([x, 1, 1])
    a, t, nn = w.fig.palm
    up = -nn * m
    c = p + up * (w.radius('arm', 1.72) + 1.6)
    out.append((band, solid.ball(c, 2.2 * w.h, 14), 'fore_l'))
    side = np.cross(n, up)
    o = rounded(0, 0, 19 * size * w.size, 13 * size * w.size, 1.6)
    q = solid.slab(o, -0.7, 0.7, 0.3)
    mid = c + up * 11 * w.size * size
    out.append((w.color, solid.outward((q[0] @ np.stack([n, up, np.cross(n, up)]) + mid, q[1])), 'fore_l'))
    for i, ln in enumerate((7, 5, 6)):
        b = mid + up * (3.6 - 3.2 * i) * w.size * size
        out.append(
            (
                light(w.color, 0.7),
                tube([b - n * ln * w.size * size, b + n * ln * 0.6 * w.size * size], 1.1, 8),
                'fore_l',
            )
        )
    out.append(
        (
            light(w.color, 0.4),
            tube([c, mid - up * 5 * w.size * size], (1.2, 2.6), 10, up=side, flat=0.4),
            'fore_l',
        )
    )
    return out


@gear('energy_core', 'Energy core', '#38d6ff', SIZE, color('ring', 'Ring', METAL), align=True)
def energy_core(w, size, ring):
    f = w.cloth(2.2, low=w.z(0.1), high=None, arm=0.3)
    c, s = w.front(f, w.z(0.7)), w.size * size
    at, n = c.at([(0, 0)])
    p, d = at[0], n[0]
    u = unit(np.cross((0, 0, 1.0), d))
    R = np.stack([u, np.cross(d, u), d], 1)
    out = [
        (
            ring,
            solid.moved(
                solid.lathe(
                    [(3.2, -1.5), (6.2, -1.5), (6.0, 1.0), (5.0, 2.0), (3.8, 2.0), (3.2, 1.2)],
                    32,
                    closed=True,
                ),
                p,
                R,
                s,
            ),
            'chest',
        )
    ]
    out.append(
        (
            w.color,
            solid.moved(solid.lathe([(3.5, -1.5), (3.5, 1.2), (2.2, 2.4), (0.01, 2.8)], 28), p, R, s),
            'chest',
        )
    )
    for i in range(6):
        a = np.radians(60 * i)
        b = np.array([np.cos(a), np.sin(a), 0])
        out.append(
            (
                light(w.color, 0.5),
                solid.moved(solid.ball(b * 5.0 + (0, 0, 1.7), (0.8, 0.8, 0.6), 8), p, R, s),
                'chest',
            )
        )
    return out


@gear(
    'antenna_set',
    'Antennas',
    '#4a5568',
    SIZE,
    color('tips', 'Tips', '#ff6b6b'),
    choice('style', 'Style', 'spring', spring='Springs', rod='Rods'),
    pair=True,
    animals=True,
)
def antenna_set(w, size, tips, style):
    b = w.scalp.on([unit((0.36, -0.15, 0.92))], 0.05)[0]
    way = unit((0.34, -0.05, 1))
    t = np.linspace(0, 1, 70)
    P = b + way * (t * 0.78 * size)[:, None]
    if style == 'spring':
        a = t * 2 * np.pi * 6
        e = np.cross(way, (0, 1, 0))
        P = P + 0.075 * (np.cos(a)[:, None] * e + np.sin(a)[:, None] * np.cross(way, e))
    s = solid.sweep(P, 0.042 * size**0.3, 8)
    q = solid.ball(b + way * 0.88 * size, 0.15 * size, 16)
    foot = solid.ball(b, (0.14, 0.14, 0.1), 14)
    return [w.head(x, c) for i, c in ((s, None), (q, tips), (foot, None)) for x in (i, solid.mirrored(i))]


@gear(
    'hover_disc',
    'Hover disc',
    '#4b5a78',
    factor('size', 'Size', 1.0, 0.8, 1.6),
    GLOW,
    kind='base',
    slot='base',
)
def hover_disc(w, size, glow):
    r = reach(w) * size
    body = solid.lathe(
        [(r * 0.5, -11), (r * 0.98, -8), (r * 1.08, -5), (r, -1.4), (r * 0.86, 0), (0.01, 0)], 72
    )
    out = [
        (w.color, body, 'base'),
        (
            glow,
            solid.lathe(
                [(r * 0.96, -6), (r * 1.13, -5.8), (r * 1.13, -4.2), (r * 0.96, -4)], 72, closed=True
            ),
            'base',
        ),
    ]
    out.append(
        (glow, solid.lathe([(r * 0.2, -13), (r * 0.52, -13), (r * 0.6, -10), (r * 0.2, -10)], 56), 'base')
    )
    # Rings of light where the figure stands
    for q in (0.42, 0.74):
        out.append(
            (
                glow,
                solid.lathe(
                    [(r * q, -1), (r * (q + 0.035), -1), (r * (q + 0.035), 0.35), (r * q, 0.35)],
                    72,
                    closed=True,
                ),
                'base',
            )
        )
    for i in range(8):
        a = np.radians(45 * i + 22)
        out.append(
            (
                light(w.color, 0.35),
                solid.ball((r * 0.92 * np.cos(a), r * 0.92 * np.sin(a), -0.7), (1.6, 1.6, 1.2), 10),
                'base',
            )
        )
    return out


def reach(w):
    """Returns the radius that a base needs to carry the figure."""
    if w.fig.four_legs:
        _, front, rear, _, paw = w.fig.a['legs']
        return float(max(-front, rear) + 2.2 * paw)
    return float(w.fig.stand[2][0] + 16 * w.fig.spec['foot'] + 6)


# Suits -----------------------------------------------------------------------------------------------------


def suit(id, name, tint, *settings, **k):
    return wear(id, name, 'scifi', 'Armor & suits', tint, *settings, **k)


@suit(
    'power_armor',
    'Power armor',
    '#c23b3b',
    factor('fit', 'Bulk', 1.0, 0.6, 1.8),
    color('trim', 'Plates', '#e9b83a'),
    GLOW,
    slot='armor',
)
def power_armor(w, fit, trim, glow):
    grow = 1.7 + 0.9 * fit
    high = w.neck - 0.5
    f = w.cloth(grow, low=None, high=high, arm=1.86, sleeve=grow, leg=1.86)
    out = [w.sew(f, w.color, None, high + 6)]
    out.append(w.collar(f, trim, 2.4, 1.6))
    for limb, ts in (('arm', (0.42, 1.06, 1.8)), ('leg', (0.4, 1.0, 1.8))):
        for t in ts:
            out += w.cuffs(f, limb, t, trim if t > 0.5 else dark(w.color, 0.35), 2.4, 1.4)
    out += w.band(f, w.z(0.16), dark(w.color, 0.4), 3.4, 1.4)
    c, s = w.front(f, w.z(0.68)), w.size
    wd = w.ring(w.z(0.68))[0]
    for x in (1, -1):
        o = np.array([(0.08, 0.36), (0.62, 0.42), (0.70, 0.1), (0.5, -0.36), (0.08, -0.26)]) * wd * (x, 1)
        o = solid.outline(o, 5)
        out.append((trim, c.patch(o, 1.0, 0.5), 'chest'))
        k = w.front(f, w.fig.L[1][2], x=x * w.fig.L[1][0])
        out.append(
            (trim, k.patch(rounded(0, 0, 7.4 * s, 8.4 * s, 2 * s), 1.2, 0.9), 'shin_l' if x > 0 else 'shin_r')
        )
        for i in range(2):
            b = w.front(f, w.z(0.36 - 0.11 * i))
            out.append(
                (dark(w.color, 0.25), b.patch(rounded(x * 3.6 * s, 0, 6 * s, 3 * s, 0.9), 0.7, 0.3), 'cloth')
            )
    a = np.linspace(0, 2 * np.pi, 32, endpoint=False)
    out.append(
        (dark(w.color, 0.4), c.patch(np.stack([np.cos(a), np.sin(a)], 1) * 3.9 * s, 1.6, 0.2), 'chest')
    )
    out.append((glow, c.patch(np.stack([np.cos(a), np.sin(a)], 1) * 2.9 * s, 2.0, 0.7), 'chest'))
    return out


@suit(
    'mech_shoulders',
    'Mech shoulders',
    '#5b6b8c',
    factor('size', 'Size', 1.0, 0.6, 1.7),
    color('trim', 'Stripes', '#f0b13c'),
    GLOW,
)
def mech_shoulders(w, size, trim, glow):
    A = w.fig.A
    r = (w.fig.spec['armr'][0] + 4.4) * size**0.8
    c = A[0] + unit(A[1] - A[0]) * 3.5 + (0, 0, 2.2)
    o = rounded(0, 0, 2.1 * r, 2.2 * r, 0.5 * r, 5)
    b = solid.slab(o, -0.75 * r, 0.95 * r, 0.5 * r)
    R = np.array([[0.94, 0, 0.34], [0, 1, 0], [-0.34, 0, 0.94]])
    put = lambda s: solid.moved(s, c, R)
    out = both(w.color, 'arm', put(b))
    q = solid.slab(rounded(0, 0, 1.1 * r, 2.26 * r, 0.3 * r, 5), 0.3 * r, 1.02 * r, 0.4 * r)
    out += both(trim, 'arm', put(q))
    for y in (-0.55, 0.55):
        out += both(
            glow, 'arm', put(solid.ball((0.98 * r, y * r, 0.1 * r), np.array([0.2, 0.26, 0.26]) * r, 14))
        )
    out += both(
        dark(w.color, 0.35),
        'arm',
        put(tube([(0.2 * r, 0.6 * r, 0.7 * r), (0.2 * r, 0.7 * r, 1.7 * r)], 0.14 * r, 10)),
    )
    return out


@suit('tech_gauntlets', 'Tech gauntlets', '#4b5a78', factor('size', 'Size', 1.0, 0.6, 1.7), GLOW, form='arms')
def tech_gauntlets(w, size, glow):
    out = gauntlet(w, w.color, glow, size, 1.1)
    a, t, n = w.fig.palm
    A = w.fig.A
    d = unit(A[2] - A[1])
    up = unit(-n + d * (n @ d))
    for u in (1.3, 1.52, 1.74):
        p, _ = w.along('arm', u)
        p = p + up * (w.radius('arm', u) + 2.2 + 0.6 * size)
        out += both(
            light(w.color, 0.3), 'fore', solid.ball(p, np.array([2.0, 1.8, 1.8]) * w.h * size**0.5, 12)
        )
    p = A[2] + w.h * (a * 4.2) + up * 3.4 * w.h
    return out + both(glow, 'hand', solid.ball(p, np.array([2.0, 2.0, 1.9]) * w.h, 14))
