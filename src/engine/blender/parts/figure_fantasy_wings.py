"""Wings on the back."""

import numpy as np
from figure import solid
from figure.field import smooth_curve, unit
from figure.wearer import color, dark, factor, grown, light
from figure.wings import bat, feather

SPAN = factor('size', 'Size', 1.0, 0.5, 2.0)


def winged(id, name, tint, *settings):
    return grown(id, name, 'Wings', tint, SPAN, *settings, pair=True, animals=True)


def root(w, high=0.74, x=2.6):
    return w.back(w.z(high), 0.6) + (x * w.size, 0, 0)


def both_sides(bits):
    return bits + [(c, solid.mirrored(s), how) for c, s, how in bits]


BONES = color('bones', 'Bones', '#3a3340')


@winged('wings_bat', 'Bat wings', '#6b4f7a', BONES)
def wings_bat(w, size, bones):
    return both_sides(bat(root(w), 44 * size * w.size, w.color, bones, claw=bones))


@winged('wings_dragon', 'Dragon wings', '#d9552e', color('bones', 'Bones', '#7a2a22'))
def wings_dragon(w, size, bones):
    return both_sides(bat(root(w), 54 * size * w.size, w.color, bones, 5, -0.08, claw='#efe0c0', thick=1.6))


@winged('wings_demon_tattered', 'Tattered demon wings', '#4a2a35', color('bones', 'Bones', '#1f1a22'))
def wings_demon_tattered(w, size, bones):
    return both_sides(bat(root(w), 50 * size * w.size, w.color, bones, 5, 0.04, torn=True, claw='#b8a88a'))


@winged(
    'wings_angel',
    'Angel wings',
    '#f8f5ec',
    color('tips', 'Tips', '#dfe6f0'),
    factor('spread', 'Spread', 1.0, 0.4, 1.4),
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
            # Feathers fan out: the inner ones hang down, the outer ones point away from the body.
            a = np.radians(-100 + 92 * u**1.5)
            ln = long * (0.62 + 0.42 * np.sin(np.pi * (0.25 + 0.62 * u))) * s
            q = p + ln * np.array([np.cos(a) * spread**0.5, 0.26 * np.cos(a), np.sin(a)])
            out.append((c, feather(p, q, max(wide * s, 2.6), (0.25, -1, 0), 0.28, 0.6 * s), 'chest'))
    return both_sides(out)


def panel(r, outline, thick=1.3):
    """A thin wing from an outline of (outwards, up) in mm. Returns the solid, and a function that maps
    outline points to its surface."""
    o = np.asarray(outline, float)
    c = o.mean(0)
    away = lambda x: 0.35 * x + 0.2 * np.sqrt(np.abs(x) + 1)
    u = np.array([0.04, 0.35, 0.7, 1.0, 1.0, 0.7, 0.35, 0.04])[:, None, None]
    Q = c + (o - c)[None] * u
    h = np.array([-1, -1, -1, -0.7, 0.7, 1, 1, 1])[:, None] * thick / 2
    P = np.stack([Q[..., 0], away(Q[..., 0]) + h, Q[..., 1]], -1) + r
    at = lambda uv: r + np.stack([uv[:, 0], away(uv[:, 0]), uv[:, 1]], -1)
    return solid.grid(P), at


def lobe(points, s):
    p = np.array([*points, points[0]], float) * s
    return smooth_curve(p, 61)[:-1]


def insect(w, size, lobes, edge, veins, spots=()):
    s, r = size * w.size, root(w, 0.70, 1.2)
    out = []
    for k, (pts, c) in enumerate(lobes):
        o = lobe(pts, s)
        q, at = panel(r - (0, k * 0.8, 0), o, max(1.2 * s**0.5, 1.25))
        out.append((c, q, 'chest'))
        rim = at(o)
        out.append((edge, solid.sweep(rim, 0.95 * s**0.6, 8, closed=True), 'chest'))
        for v in veins[k]:
            line = smooth_curve(np.array(v, float) * s, 16)
            out.append((edge, solid.sweep(at(line), np.linspace(0.95, 0.6, 16) * s**0.5, 8), 'chest'))
    for x, z, rr, c in spots:
        a = np.linspace(0, 2 * np.pi, 24, endpoint=False)
        o = np.stack([x + rr * np.cos(a), z + rr * np.sin(a)], 1) * s
        out.append((c, panel(r, o, 2.4 * s**0.5)[0], 'chest'))
    return both_sides(out)


@winged('wings_fairy', 'Fairy wings', '#a8e6df', color('edge', 'Edges', '#4fb3a8'))
def wings_fairy(w, size, edge):
    up = [(0, 0), (8, 14), (20, 30), (34, 36), (38, 27), (32, 12), (16, 1)]
    low = [(0, -1), (13, -2), (26, -9), (29, -20), (21, -24), (9, -14)]
    veins = [[[(1, 1), (14, 15), (32, 32)], [(1, 1), (16, 9), (34, 22)]], [[(1, -2), (12, -8), (25, -18)]]]
    return insect(w, size, [(up, w.color), (low, light(w.color, 0.35))], edge, veins)


@winged(
    'wings_butterfly',
    'Butterfly wings',
    '#f28a2e',
    color('edge', 'Edges', '#2b2433'),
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
        (33, 28, 2.6, spots),
        (36, 20, 1.9, spots),
        (26, 26, 1.8, spots),
        (26, -19, 2.4, spots),
        (28, -10, 1.7, spots),
    ]
    return insect(w, size, [(up, w.color), (low, dark(w.color, 0.12))], edge, veins, marks)


@winged('wings_bee', 'Bee wings', '#dff0f5', color('edge', 'Edges', '#8fb3bf'))
def wings_bee(w, size, edge):
    up = [(0, 0), (8, 9), (20, 19), (32, 22), (37, 15), (30, 6), (14, 0)]
    low = [(0, -1), (12, -1), (23, -4), (26, -10), (19, -14), (8, -9)]
    veins = [[[(1, 1), (15, 11), (33, 18)], [(14, 10), (20, 6), (31, 10)]], [[(1, -2), (12, -6), (23, -9)]]]
    return insect(w, size, [(up, w.color), (low, light(w.color, 0.4))], edge, veins)


@winged(
    'wings_mech',
    'Mechanical wings',
    '#9aa9bd',
    color('glow', 'Lights', '#38d6ff'),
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
        d, ln = (
            np.array([np.cos(a), 0.3 * np.cos(a), np.sin(a)]),
            (29 + 9 * np.sin(np.pi * (0.3 + 0.6 * u))) * s,
        )
        side = unit(np.cross(d, (0, 1, 0)))
        wide = 3.5 * s * min(1, 5 / n + 0.1)
        o = np.array([(0, -0.5), (0.1, -1), (0.72, -1), (1, 0.5), (0.92, 1), (0, 0.5)]) * (ln, wide)
        o = solid.outline(o, 4)
        f = solid.slab(o, -0.9, 0.9, 0.3)
        M = np.stack([d, side, np.cross(d, side)])
        y = np.array([0, 0.9 * (i % 2) * s, 0])
        out.append(
            (w.color if i % 2 else light(w.color, 0.25), solid.outward((f[0] @ M + p + y, f[1])), 'chest')
        )
        out.append(
            (glow, solid.sweep([p + y + d * ln * 0.16, p + y + d * ln * 0.7], 1.15 * s**0.5, 8), 'chest')
        )
    return both_sides(out)
