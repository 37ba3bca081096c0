"""Outlines in millimeters around (0, 0). Each function returns a region. See work.py for joining and cutting
regions.

heart_hole = move(circle(4), 0, 12)
cloud = blob([(-20, 0), (-12, 10), (0, 14), (13, 9), (20, 0)])
"""

from math import ceil, cos, pi, radians, sin

import numpy as np

from . import work

CROWDED = 100
"""`stroke` merges a line in portions if its pieces overlap more often than this"""


def circle(radius, sides=None, squash=1.0):
    """A circle, or an ellipse. `squash`: height divided by width."""
    n = sides or int(np.clip(ceil(2 * pi / work.arc_step(radius)), 24, 120))
    a = np.arange(n) * 2 * pi / n
    return [np.stack([radius * np.cos(a), radius * squash * np.sin(a)], 1)]


def drop(radius):
    """A round hole for upright walls. Its top runs to a blunt point, so that it prints without supports."""
    a = np.radians(np.linspace(135, 405, 48))
    blunt = min(0.2142 * radius, 0.4)
    top = radius * np.sqrt(2) - blunt
    return [np.vstack([np.column_stack([np.cos(a), np.sin(a)]) * radius, [(blunt, top), (-blunt, top)]])]


def rect(wide, high, radius=0.0, steps=None):
    """A rectangle with round corners. `steps`: number of points per corner, which must be equal in all rings
    of a loft."""
    x, y = wide / 2, high / 2
    r = min(radius, x, y)
    if r <= 0.01:
        return [np.array([(-x, -y), (x, -y), (x, y), (-x, y)], float)]
    n = steps or max(3, ceil(pi / 2 / work.arc_step(r)))
    a = np.arange(n + 1) * pi / 2 / n
    quarter = r * np.stack([np.cos(a), np.sin(a)], 1)
    out = []
    for i, (cx, cy) in enumerate([(x - r, y - r), (r - x, y - r), (r - x, r - y), (x - r, r - y)]):
        c, s = [(1, 0), (0, 1), (-1, 0), (0, -1)][i]
        out.append(quarter @ np.array([(c, s), (-s, c)]) + (cx, cy))
    line = np.concatenate(out)
    # Where two corners meet without a straight line between them, they share a point. Drop the duplicate.
    return [line if steps else line[np.hypot(*(line - np.roll(line, 1, 0)).T) > 1e-6]]


def ngon(sides, radius, flat=True):
    """A regular polygon. `radius`: to its corners; `flat`: a side is at the bottom instead of a corner."""
    a = -pi / 2 + (pi / sides if flat else 0) + np.arange(sides) * 2 * pi / sides
    return [radius * np.stack([np.cos(a), np.sin(a)], 1)]


def star(points, outer, inner):
    a = pi / 2 + np.arange(2 * points) * pi / points
    r = np.where(np.arange(2 * points) % 2, inner, outer)
    return [np.stack([r * np.cos(a), r * np.sin(a)], 1)]


def polygon(points):
    """Straight lines between the points, which may run in either direction."""
    line = np.asarray(points, float)[:, :2]
    return [line if work.area(line) > 0 else line[::-1]]


def blob(points, steps=8):
    """A smooth closed curve through the points. (x, y, 1) makes a point a sharp corner."""
    sharp = [len(p) > 2 and bool(p[2]) for p in points]
    line = curve([p[:2] for p in points], steps, closed=True, sharp=sharp)
    return polygon(line)


def half(points, steps=8):
    """A symmetrical shape. `points`: its right half from top to bottom, as in `blob`."""
    left = [(-p[0], *p[1:]) for p in reversed(points) if p[0] > 1e-6]
    return blob(list(points) + left, steps)


def curve(points, steps=8, closed=False, sharp=None):
    """Returns the points of a smooth line through the given points, in two or three dimensions."""
    p = np.asarray(points, float)
    n = len(p)
    if n < 3 and not closed:
        return p
    sharp = sharp or [False] * n
    gap = np.sqrt(np.maximum(np.linalg.norm(np.roll(p, -1, 0) - p, axis=1), 1e-9))
    ahead = np.zeros_like(p)
    behind = np.zeros_like(p)
    for i in range(n):
        a, b, c = p[i - 1], p[i], p[(i + 1) % n]
        g, h = gap[i - 1], gap[i]
        if sharp[i]:
            continue
        if not closed and i in (0, n - 1):
            continue
        # Use centripetal tangents. With them the curve never makes loops, however unevenly the points are
        # spaced.
        slope = (b - a) / g - (c - a) / (g + h) + (c - b) / h
        ahead[i], behind[i] = slope * h, slope * g
    t = (np.arange(steps) / steps)[:, None]
    out = []
    for i in range(n if closed else n - 1):
        a, b = p[i], p[(i + 1) % n]
        u, v = ahead[i], behind[(i + 1) % n]
        if not u.any() and not v.any():
            out.append(a[None])
            continue
        # An end without a direction of its own bends to match its neighbor.
        if not u.any():
            u = (3 * (b - a) - v) / 2
        if not v.any():
            v = (3 * (b - a) - u) / 2
        s = t * t
        c = s * t
        out.append((2 * c - 3 * s + 1) * a + (c - 2 * s + t) * u + (3 * s - 2 * c) * b + (c - s) * v)
    if not closed:
        out.append(p[-1:])
    return np.concatenate(out)


def stroke(path, wide, ends='round'):
    """A line along the path. `wide`: its width, or a list of widths from start to end. `ends`: 'round' or
    'flat'."""
    path = np.asarray(path, float)
    wide = np.atleast_1d(np.asarray(wide, float))
    r = np.interp(np.linspace(0, 1, len(path)), np.linspace(0, 1, len(wide)), wide) / 2
    step = np.diff(path, axis=0)
    long = np.maximum(np.hypot(*step.T), 1e-9)
    step /= long[:, None]
    side = np.stack([-step[:, 1], step[:, 0]], 1)
    parts = []
    for i in range(len(step)):
        a, b = path[i], path[i + 1]
        parts.append(
            np.array([a - side[i] * r[i], b - side[i] * r[i + 1], b + side[i] * r[i + 1], a + side[i] * r[i]])
        )
    for i in range(len(path)):
        if ends == 'round' or np.hypot(*(path[i] - path[[0, -1]]).T).min() >= r[i]:
            parts += [c + path[i] for c in circle(r[i])]
        elif 0 < i < len(path) - 1:
            parts.append(elbow(step[i - 1], step[i], r[i]) + path[i])
    if len(step) ** 2 * r.max() > CROWDED * long.sum():
        # Merge neighboring pieces first. Where a wide line bends a lot, merging all at once takes minutes.
        return work.joined([parts[i :: len(step)] for i in range(len(step))])
    return work.union(parts)


def elbow(before, after, radius):
    """Returns the shape that fills the outer side of a bend. A full disc would stick out beyond a flat end
    nearby."""
    turn = np.arctan2(before[0] * after[1] - before[1] * after[0], before @ after)
    start = np.arctan2(before[1], before[0]) - np.copysign(pi / 2, turn)
    a = start + np.linspace(0, turn, 2 + int(abs(turn) / work.arc_step(radius)))
    fan = np.concatenate([[(0, 0)], radius * np.stack([np.cos(a), np.sin(a)], 1)])
    return fan if turn > 0 else fan[::-1]


def arc(radius, start, end, n=24):
    """Returns points on a circle between two angles in degrees, for paths."""
    a = np.radians(np.linspace(start, end, n))
    return radius * np.stack([np.cos(a), np.sin(a)], 1)


def pie(radius, start, end):
    """A slice of a disc between two angles in degrees."""
    return polygon(np.concatenate([[(0, 0)], arc(radius, start, end, 48)]))


def wave(radius, waves, deep, sides=None):
    """A round, scalloped outline."""
    a = np.linspace(0, 2 * pi, sides or waves * 10, endpoint=False)
    r = radius + deep * (np.abs(np.cos(a * waves / 2)) - 0.5)
    return [np.stack([r * np.cos(a), r * np.sin(a)], 1)]


def gear(teeth, m, slack=0.14, inner=False, pressure=20):
    """An involute gear with the pitch radius teeth * m / 2. `slack`: clearance per flank; `inner`: the hole
    of a ring gear."""
    r = teeth * m / 2
    a = radians(pressure)
    base = r * cos(a)
    # Use short teeth: at full length, small gears rub at their roots.
    top = r + (1.2 if inner else 0.8) * m
    root = r - (0.8 if inner else 1.25) * m
    half_tooth = (pi * m / 2 / 2 + (slack if inner else -slack)) / r
    involute = lambda x: np.tan(x) - x
    rs = np.linspace(max(base, root), top, 7)
    flank = half_tooth + involute(a) - involute(np.arccos(np.minimum(1, base / rs)))
    flank = np.maximum(flank, 0.02)
    out = []
    for i in range(teeth):
        mid = 2 * pi * i / teeth
        side = [(root, -flank[0] - 0.01)] + list(zip(rs, -flank))
        for q, f in side + [(q, -f) for q, f in reversed(side)]:
            out.append((q * cos(mid + f), q * sin(mid + f)))
    return [np.array(out)]


def voronoi(points, within, gap=2.0, soft=1.0, wrap=None):
    """A pattern of cells inside `within`, one around each point and `gap` mm apart. Cut them out as holes.

    `wrap`: length in x after which the pattern repeats, for `wrapped`. Cells may then cross the seam.
    """
    points = np.asarray(points, float)
    own = len(points)
    if wrap:
        points = np.concatenate([points, points + (wrap, 0), points - (wrap, 0)])
    x0, y0, x1, y1 = work.box(within)
    reach = 2 * max(x1 - x0, y1 - y0) + 10
    cells = []
    for p in points[:own]:
        away = np.hypot(*(points - p).T)
        near = np.argsort(away)[1:40]
        # Start with a small square, so that few neighbors have to be checked. Only isolated points have
        # larger cells.
        far = min(reach, 4 * away[near[min(4, len(near) - 1)]]) if len(near) else reach
        cell = np.array([(-far, -far), (far, -far), (far, far), (-far, far)]) + p
        for j in near:
            if away[j] / 2 > np.hypot(*(cell - p).T).max():
                break
            n = (points[j] - p) / away[j]
            cell = clipped(cell, n, n @ (points[j] + p) / 2 - gap / 2)
            if len(cell) < 3:
                break
        if len(cell) > 2:
            cells.append(cell)
    cells = work.inter(cells, rect_between(x0 - reach, y0, x1 + reach, y1) if wrap else within)
    return work.soften(cells, soft, 0) if soft else cells


def peaked(cells):
    """Makes convex holes fit for upright walls: the top of each runs to a point at 45 degrees, so that it
    prints without supports."""
    out = []
    for cell in cells:
        x = (cell[:, 0].min() + cell[:, 0].max()) / 2
        top = (x, cell[:, 1].max())
        for side in (-1, 1):
            n = np.array((side, 1)) / np.sqrt(2)
            cell = clipped(cell, n, n @ top)
        out.append(cell)
    return out


def rect_between(x0, y0, x1, y1):
    return [np.array([(x0, y0), (x1, y0), (x1, y1), (x0, y1)], float)]


def clipped(loop, normal, limit):
    """Returns the part of a convex loop where `normal @ p <= limit`."""
    d = loop @ normal - limit
    out = []
    for i in range(len(loop)):
        a, b, da, db = loop[i - 1], loop[i], d[i - 1], d[i]
        if (da > 0) != (db > 0):
            out.append(a + (b - a) * da / (da - db))
        if db <= 0:
            out.append(b)
    return np.array(out).reshape(-1, 2)


def scatter(region, apart, seed=1, rounds=3):
    """Returns points spread evenly inside a region, about `apart` mm from each other."""
    from .plane import inside

    rng = np.random.default_rng(seed)
    x0, y0, x1, y1 = work.box(region)
    high = apart * 0.87
    rows = np.arange(y0 - apart, y1 + apart, high)
    xs = np.arange(x0 - apart, x1 + apart, apart)
    grid = np.array([(x + (k % 2) * apart / 2, y) for k, y in enumerate(rows) for x in xs])
    grid = grid + rng.uniform(-0.28, 0.28, grid.shape) * apart
    return grid[inside(grid, region)]


def contour(height, level, x0, y0, step):
    """Returns the region where a grid of heights is above `level`. Each row of the grid has one y."""
    h = np.asarray(height, float) - level
    h = np.pad(h, 1, constant_values=min(-1e-3, -np.abs(h).max()))
    h[h == 0] = 1e-9
    up = h > 0
    mixed = up[:-1, :-1] + 0 + up[1:, :-1] + up[:-1, 1:] + up[1:, 1:]
    after = {}
    for y, x in np.argwhere((mixed > 0) & (mixed < 4)).tolist():
        corners = [(x, y), (x + 1, y), (x + 1, y + 1), (x, y + 1)]
        cuts = []
        for a, b in zip(corners, corners[1:] + corners[:1]):
            if up[a[1], a[0]] != up[b[1], b[0]]:
                cuts.append((up[a[1], a[0]], min(a, b) + max(a, b)))
        # Begin each piece of the outline where the square's edge leaves the high ground. This keeps the high
        # ground on the left.
        for i, (leaving, cut) in enumerate(cuts):
            if leaving:
                after[cut] = cuts[(i + 1) % len(cuts)][1]
    lines = []
    while after:
        here = next(iter(after))
        line = []
        while here in after:
            ax, ay, bx, by = here
            va, vb = h[ay, ax], h[by, bx]
            t = va / (va - vb)
            line.append((x0 + (ax + t * (bx - ax) - 1) * step, y0 + (ay + t * (by - ay) - 1) * step))
            here = after.pop(here)
        if len(line) > 2:
            lines.append(np.array(line))
    return lines
