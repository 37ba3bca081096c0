"""Faceted bodies made from their corners: crystals, gems, rocks and dice.

gem = hull('Gem', p.color, points)          # the convex hull
gem = resting(gem)                          # its largest face on the print bed
"""

import numpy as np

from .body import Body


def hull(name, color, points, tidy=1e-5):
    """Returns the convex hull of up to about 60 points. A plane through three points is a face if all other
    points lie on one side of it."""
    p = np.unique(np.round(np.asarray(points, float), 5), axis=0)
    i, j, k = np.array(
        [(a, b, c) for a in range(len(p)) for b in range(a + 1, len(p)) for c in range(b + 1, len(p))]
    ).T
    n = np.cross(p[j] - p[i], p[k] - p[i])
    size = np.linalg.norm(n, axis=1)
    ok = size > 1e-7
    n, i = n[ok] / size[ok][:, None], i[ok]
    near = tidy * max(np.ptp(p), 1)
    side = n @ p.T - (n * p[i]).sum(1)[:, None]
    outer = side.max(1) <= near
    inner = (side.min(1) >= -near) & ~outer
    planes = {}
    for way, s in [*zip(n[outer], side[outer]), *zip(-n[inner], side[inner])]:
        planes.setdefault(tuple(np.flatnonzero(np.abs(s) <= near)), way)
    faces, done = [], []
    # Start with the faces that have the most corners. The same face may be found again through a slim
    # triangle, which misses some of its corners.
    for on, way in sorted(planes.items(), key=lambda q: -len(q[0])):
        if any(len(seen.intersection(on)) > 2 for seen in done):
            continue
        done.append(set(on))
        ring = corners(p, on, way)
        faces += [(ring[0], ring[m], ring[m + 1]) for m in range(1, len(ring) - 1)]
    faces = np.array(faces)
    used, at = np.unique(faces, return_inverse=True)
    return Body(name, color, p[used], at.reshape(-1, 3))


def corners(p, on, way):
    """Returns the corners of a face, counterclockwise as seen from outside. `on`: all points in its plane."""
    x = p[on[1]] - p[on[0]]
    x = x / np.linalg.norm(x)
    flat = sorted((float(p[i] @ x), float(p[i] @ np.cross(way, x)), i) for i in on)

    def chain(points):
        out = []
        for q in points:
            while (
                len(out) > 1
                and (out[-1][0] - out[-2][0]) * (q[1] - out[-2][1])
                - (out[-1][1] - out[-2][1]) * (q[0] - out[-2][0])
                <= 1e-6
            ):
                out.pop()
            out.append(q)
        return out[:-1]

    return [q[2] for q in chain(flat) + chain(flat[::-1])]


def resting(body):
    """Turns a body so that its largest flat side lies at z = 0, and centers it above (0, 0)."""
    t = body.triangles()
    n = np.cross(body.points[t[:, 1]] - body.points[t[:, 0]], body.points[t[:, 2]] - body.points[t[:, 0]])
    way = n / np.maximum(np.linalg.norm(n, axis=1), 1e-12)[:, None]
    total = ((way @ way.T) > 0.9999) @ np.linalg.norm(n, axis=1)
    down = way[np.argmax(np.round(total, 3))]
    x = np.cross(down, (0, 0, 1) if abs(down[2]) < 0.9 else (1, 0, 0))
    x /= np.linalg.norm(x)
    turn = np.stack([x, np.cross(-down, x), -down])
    q = body.points @ turn.T
    low, high = q.min(0), q.max(0)
    q = q - ((low[0] + high[0]) / 2, (low[1] + high[1]) / 2, low[2])
    q[np.abs(q[:, 2]) < 1e-3, 2] = 0
    return Body(body.name, body.color, q, body.faces)


def faceted(kind, r, name='Die', tint='#d8392b'):
    """A regular solid with 4, 6, 8, 12 or 20 faces, standing on one of them."""
    g = (1 + 5**0.5) / 2
    signs = [(a, b) for a in (-1, 1) for b in (-1, 1)]
    cube = [(a, b, c) for a, b in signs for c in (-1, 1)]
    turns = lambda x, y: [
        q for a, b in signs for q in ((0, a * x, b * y), (a * x, b * y, 0), (b * y, 0, a * x))
    ]
    points = {
        4: [(1, 1, 1), (1, -1, -1), (-1, 1, -1), (-1, -1, 1)],
        6: cube,
        8: [(1, 0, 0), (-1, 0, 0), (0, 1, 0), (0, -1, 0), (0, 0, 1), (0, 0, -1)],
        12: cube + turns(1 / g, g),
        20: turns(1, g),
    }[kind]
    q = np.array(points, float)
    return resting(hull(name, tint, q / np.linalg.norm(q[0]) * r))


def rock(name, color, size, seed=1, count=26):
    """An angular stone. `size`: (width, depth, height)."""
    q = np.random.default_rng(seed).normal(size=(count, 3))
    q /= np.linalg.norm(q, axis=1)[:, None]
    q = q * np.asarray(size, float) / 2
    # Cut the stone off a little above its lower end, so that it stands.
    floor = -0.28 * size[2]
    foot = q[q[:, 2] < floor + size[2] * 0.25] * (0.86, 0.86, 0)
    q = np.concatenate([q[q[:, 2] > floor], foot + (0, 0, floor)]) if len(foot) > 2 else q
    stone = hull(name, color, q)
    return stone.moved(0, 0, -stone.points[:, 2].min())


def crystal(name, color, radius, high, sides=6, tip=0.3):
    a = np.arange(sides) * 2 * np.pi / sides
    c, s = np.cos(a), np.sin(a)
    low = np.column_stack([c * radius * 0.8, s * radius * 0.8, 0 * a])
    wide = np.column_stack([c * radius, s * radius, 0 * a + high * (1 - tip)])
    return hull(name, color, [*low, *wide, (radius * 0.2, 0, high)])
