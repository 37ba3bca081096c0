"""Crisp closed solids for thin or sharp things: tubes along a line, turned shapes, sheets, domed stickers.

Each function returns (points, faces). Faces are quads. A triangle is a quad that repeats its last corner.
"""

import numpy as np

from .field import smooth_curve, unit

FLIP = [1, 0, 3, 2]
"""This order of corners turns a face over. A repeated corner stays last."""


def joined(*solids):
    points, faces, n = [], [], 0
    for p, f in solids:
        points.append(np.asarray(p, float))
        faces.append(np.asarray(f) + n)
        n += len(p)
    return np.concatenate(points), np.concatenate(faces)


def moved(solid, by, turn=None, size=1.0):
    p, f = solid
    p = np.asarray(p) * size
    if turn is not None:
        p = p @ np.asarray(turn).T
    return p + by, f


def mirrored(solid):
    p, f = solid
    return p * (-1, 1, 1), f[:, FLIP]


def outline(corners, n):
    """The closed line through the corners. Each side has `n` points, so that it can bend."""
    o = np.asarray(corners)
    return np.concatenate([np.linspace(a, b, n, endpoint=False) for a, b in zip(o, np.roll(o, -1, 0))])


def outward(solid):
    """Turns all faces of a solid so that they look outwards."""
    p, f = solid
    a, b, c, d = (p[f[:, i]] for i in range(4))
    v = np.einsum('ij,ij->i', a, np.cross(b, c)).sum() + np.einsum('ij,ij->i', a, np.cross(c, d)).sum()
    return (p, f) if v >= 0 else (p, f[:, FLIP])


def grid(rows, closed=True, caps=True):
    """A skin over rows of points (m, n, 3). Each row is a ring. Both ends are closed with a point in their middle."""
    m, n, _ = rows.shape
    i, j = np.meshgrid(np.arange(m - 1), np.arange(n), indexing='ij')
    k = (j + 1) % n
    f = np.stack([i * n + j, i * n + k, (i + 1) * n + k, (i + 1) * n + j], -1).reshape(-1, 4)
    p = rows.reshape(-1, 3)
    if caps:
        a, b = len(p), len(p) + 1
        j = np.arange(n)
        k = (j + 1) % n
        lo = np.stack([k, j, j * 0 + a, j * 0 + a], 1)
        e = (m - 1) * n
        hi = np.stack([e + j, e + k, j * 0 + b, j * 0 + b], 1)
        p = np.concatenate([p, rows[:1].mean(1), rows[-1:].mean(1)])
        f = np.concatenate([f, lo, hi])
    return outward((p, f))


def frames(path, up=None, closed=False):
    """The directions along, across and up at each point of a path, without sudden twists."""
    path = np.asarray(path, float)
    t = np.gradient(path, axis=0)
    if closed:
        t = np.roll(path, -1, 0) - np.roll(path, 1, 0)
    t = unit(t)
    if up is not None:
        u = np.broadcast_to(np.asarray(up, float), path.shape)
        u = unit(u - (u * t).sum(1, keepdims=True) * t)
        return t, np.cross(u, t), u
    u = np.zeros_like(path)
    first = np.eye(3)[np.argmin(np.abs(t[0]))]
    u[0] = unit(first - (first @ t[0]) * t[0])
    for i in range(1, len(path)):
        v = u[i - 1] - (u[i - 1] @ t[i]) * t[i]
        u[i] = unit(v)
    return t, np.cross(u, t), u


def sweep(path, radii, sides=10, up=None, flat=1.0, closed=False, smooth=0, shape=None):
    """A tube along a path. `flat`: its thickness along `up`, as a share of its width. `shape`: an outline (n, 2)
    instead of a circle.

    `smooth`: the number of points on a smooth curve through the path.
    """
    path = np.asarray(path, float)
    radii = (
        np.broadcast_to(np.asarray(radii, float), (len(path),))
        if np.ndim(radii) == 0
        else np.asarray(radii, float)
    )
    if smooth and not closed:
        if len(radii) != len(path):
            radii = smooth_curve(radii, len(path))
        path, radii = smooth_curve(path, smooth), np.maximum(smooth_curve(radii, smooth), 0.02)
        if up is not None and np.ndim(up) > 1:
            up = smooth_curve(np.asarray(up, float), smooth)
    elif len(radii) != len(path):
        radii = np.interp(np.linspace(0, 1, len(path)), np.linspace(0, 1, len(radii)), radii)
    t, side, u = frames(path, up, closed)
    if shape is None:
        a = np.linspace(0, 2 * np.pi, sides, endpoint=False)
        shape = np.stack([np.cos(a), np.sin(a)], 1)
    shape = np.asarray(shape, float) * (1, flat)
    rows = path[:, None] + radii[:, None, None] * (
        shape[None, :, :1] * side[:, None] + shape[None, :, 1:] * u[:, None]
    )
    return loop(rows) if closed else grid(rows)


def loop(rows):
    """A skin over rings that are themselves arranged in a ring."""
    m, n, _ = rows.shape
    i, j = np.meshgrid(np.arange(m), np.arange(n), indexing='ij')
    a, k = (i + 1) % m, (j + 1) % n
    f = np.stack([i * n + j, i * n + k, a * n + k, a * n + j], -1).reshape(-1, 4)
    return outward((rows.reshape(-1, 3), f))


def lathe(profile, sides=40, turn=None, smooth=0, closed=False, squash=(1, 1)):
    """Turns a profile of (radius, height) around the z axis. `closed` is for a ring with a hole."""
    p = np.asarray(profile, float)
    if smooth:
        p = smooth_curve(p, smooth)
        p[:, 0] = np.maximum(p[:, 0], 0.01)
    a = np.linspace(0, 2 * np.pi, sides, endpoint=False)
    c = np.stack([np.cos(a) * squash[0], np.sin(a) * squash[1]], 1)
    rows = np.concatenate([p[:, None, :1] * c[None], np.broadcast_to(p[:, None, 1:], (len(p), sides, 1))], -1)
    return loop(rows) if closed else grid(rows)


def sheet(top, thick, up=None):
    """A plate from a grid of points (m, n, 3). Half of its thickness is on each side, along `up` or its own
    normals."""
    top = np.asarray(top, float)
    m, n, _ = top.shape
    if up is None:
        u = np.cross(np.gradient(top, axis=0), np.gradient(top, axis=1))
        up = unit(u)
    thick = np.asarray(thick, float)
    if thick.ndim == 2:
        thick = thick[..., None]
    hi, lo = top + up * thick / 2, top - up * thick / 2
    number = np.arange(m * n).reshape(m, n)
    q = lambda a: np.stack([a[:-1, :-1], a[1:, :-1], a[1:, 1:], a[:-1, 1:]], -1).reshape(-1, 4)
    rim = np.concatenate([number[:-1, 0], number[-1, :-1], number[1:, -1][::-1], number[0, 1:][::-1]])
    nxt = np.roll(rim, -1)
    k = m * n
    f = np.concatenate([q(number), q(number + k)[:, FLIP], np.stack([nxt, rim, rim + k, nxt + k], 1)])
    return outward((np.concatenate([hi.reshape(-1, 3), lo.reshape(-1, 3)]), f))


def slab(outline, low, high, round=0.0, middle=None):
    """A flat shape (n, 2) from height `low` to `high`, with a rounded upper edge. All of its outline must be visible
    from its middle."""
    o = np.asarray(outline, float)
    c = o.mean(0) if middle is None else np.asarray(middle, float)
    r = min(round, (high - low) * 0.9)
    span = np.linalg.norm(o - c, axis=1, keepdims=True)
    steps = [(0, low), (0, high - r)]
    if r:
        steps += [(r * (1 - np.cos(a)), high - r + r * np.sin(a)) for a in np.radians((30, 60, 90))]
    rows = [
        np.concatenate([c + (o - c) * (1 - d / np.maximum(span, 1e-6)), np.full((len(o), 1), z)], 1)
        for d, z in steps
    ]
    return grid(np.array(rows))


def ball(c, r, sides=16):
    a = np.linspace(-np.pi / 2, np.pi / 2, sides // 2 + 2)[1:-1]
    r = np.broadcast_to(np.asarray(r, float), (3,))
    p, f = lathe(np.stack([np.cos(a), np.sin(a)], 1), sides)
    p[-2:] = (0, 0, -1), (0, 0, 1)
    return outward((p * r + np.asarray(c, float), f))


def box(low, high):
    (a, b, c), (x, y, z) = low, high
    return grid(np.array([[(a, b, h), (x, b, h), (x, y, h), (a, y, h)] for h in (c, z)], float))
