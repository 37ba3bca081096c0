"""The triangulation that all work on regions is based on. Designs use outline.py, work.py and cake.py instead.

A region is a list of closed loops, (N, 2) arrays: outer ones counterclockwise, holes clockwise.
"""

import numpy as np
from mathutils.geometry import delaunay_2d_cdt

GRID = 1e-3


def loops(region):
    """Flattens one loop, a region or a list of regions to a list of loops."""
    if region is None:
        return []
    if isinstance(region, np.ndarray):
        return [region]
    return [loop for part in region for loop in loops(part)]


def tidy(loop, least=2 * GRID):
    """Rounds the points to the grid and removes repeated ones, which would grow spikes when the loop is
    offset."""
    loop = np.round(np.asarray(loop, float) / GRID) * GRID
    keep = np.hypot(*(loop - np.roll(loop, 1, 0)).T) > least
    return loop[keep]


def finer(line, longest):
    """Adds points until they are at most `longest` mm apart. Columns after x and y are interpolated too."""
    out = []
    for a, b in zip(line, np.roll(line, -1, 0)):
        n = max(1, int(np.ceil(np.hypot(*(b - a)[:2]) / longest)))
        out.append(a + (b - a) * (np.arange(n) / n)[:, None])
    return np.concatenate(out)


def triangulate(lines, dots=None, pieces=None):
    """Triangulates all loops together. Returns points (N, 2) and counterclockwise triangles (M, 3).

    `dots` are loose points, `pieces` loose line segments (K, 2, 2).
    """
    points, edges, n = [], [], 0
    for line in lines:
        line = tidy(line)
        k = len(line)
        if k < 3:
            continue
        points.append(line)
        i = np.arange(n, n + k)
        edges.append(np.stack([i, np.concatenate([i[1:], i[:1]])], 1))
        n += k
    if pieces is not None and len(pieces):
        points.append(np.round(pieces.reshape(-1, 2) / GRID) * GRID)
        edges.append(np.arange(n, n + 2 * len(pieces)).reshape(-1, 2))
    if not points:
        return np.zeros((0, 2)), np.zeros((0, 3), int)
    if dots is not None and len(dots):
        points.append(np.round(dots / GRID) * GRID)
    flat = np.concatenate(points)
    # The triangulation calculates in single precision, which is accurate enough only near (0, 0).
    middle = np.round((flat.min(0) + flat.max(0)) / 2)
    p, _, t, *_ = delaunay_2d_cdt(
        (flat - middle).tolist(), np.concatenate(edges).tolist(), [], 0, GRID / 10, False
    )
    p = np.array([(v[0], v[1]) for v in p]) + middle
    t = np.array(t, int).reshape(-1, 3)
    a, b, c = p[t[:, 0]], p[t[:, 1]], p[t[:, 2]]
    turned = cross(b - a, c - a) < 0
    t[turned] = t[turned][:, ::-1]
    return p, t


def cross(a, b):
    return a[..., 0] * b[..., 1] - a[..., 1] * b[..., 0]


def neighbours(t, n):
    """Returns, for each triangle, its neighbor across each side (side i runs from corner i to i + 1), or -1
    at the border."""
    a, b = t.ravel().astype(np.int64), t[:, [1, 2, 0]].ravel().astype(np.int64)
    key, back = a * n + b, b * n + a
    order = np.argsort(key)
    at = np.minimum(np.searchsorted(key[order], back), len(key) - 1)
    return np.where(key[order[at]] == back, order[at] // 3, -1).reshape(-1, 3)


def splinters(p, t, beside):
    """Returns the splinters, and for each the neighbor across its long side.

    Splinters are triangles so thin that their middle doesn't tell whether they are inside a region. They lie
    between two outlines that nearly share a line.
    """
    side = np.hypot(*(p[t[:, [1, 2, 0]]] - p[t]).transpose(2, 0, 1))
    height = np.abs(cross(p[t[:, 1]] - p[t[:, 0]], p[t[:, 2]] - p[t[:, 0]])) / np.maximum(side.max(1), 1e-9)
    thin = np.nonzero(height < 3 * GRID)[0]
    thin = thin[np.argsort(-height[thin])]
    order = side[thin].argsort(1)
    along = beside[thin, order[:, 2]]
    to = np.full(len(t) + 1, -1)
    to[thin] = along
    # If two splinters are each other's neighbors, they would only swap values. The narrower one then takes
    # the neighbor across its other long side.
    second = np.append(np.sort(side, 1)[:, 1], 0)
    pair = (to[along] == thin) & (
        (second[thin] > second[along]) | ((second[thin] == second[along]) & (thin < along))
    )
    along[pair] = beside[thin[pair], order[pair, 1]]
    # A splinter at the border has no neighbor across its long side. It takes the one below it instead.
    # Otherwise a thin film would span from tip to tip.
    edge = along < 0
    below = beside[thin[edge], order[edge, 1]]
    along[edge] = np.where(to[below] < 0, below, -1)
    return thin[along >= 0], along[along >= 0]


def unsplintered(values, thin, along):
    """Gives each splinter the value of its neighbor. `values`: (..., triangles)."""
    for _ in range(3):
        values[..., thin] = values[..., along]
    return values


def spans(lo, hi):
    """Returns the numbers from lo[i] to hi[i] - 1 for every row i, as two flat arrays: rows and numbers."""
    n = np.maximum(hi - lo, 0)
    row = np.repeat(np.arange(len(lo)), n)
    return row, np.arange(len(row)) - np.repeat(np.cumsum(n) - n, n) + np.repeat(lo, n)


def loop_steps(lengths):
    """For loops stored one after the other, returns the index of the previous and of the next point of every
    point."""
    lengths = np.asarray(lengths)
    ends = np.cumsum(lengths)
    i = np.arange(ends[-1])
    before, after = i - 1, i + 1
    before[ends - lengths], after[ends - 1] = ends - 1, ends - lengths
    return before, after


def segments(region):
    region = loops(region)
    if not region:
        return np.zeros((0, 2)), np.zeros((0, 2))
    a = np.concatenate(region)
    return a, a[loop_steps([len(r) for r in region])[1]]


def winding(points, region):
    """Returns the winding number of the region's loops around each point: how often they run around it."""
    a, b = segments(region)
    if not len(a):
        return np.zeros(len(points), int)
    near = ((points >= a.min(0)) & (points <= a.max(0))).all(1)
    if not near.all():
        out = np.zeros(len(points), int)
        if near.any():
            out[near] = winding(points[near], region)
        return out
    order = np.argsort(points[:, 1])
    y = points[order, 1]
    up = b[:, 1] > a[:, 1]
    lo = np.searchsorted(y, np.minimum(a[:, 1], b[:, 1]))
    hi = np.searchsorted(y, np.maximum(a[:, 1], b[:, 1]))
    seg, at = spans(lo, hi)
    p = points[order[at]]
    side = cross((b - a)[seg], p - a[seg])
    left = np.where(up[seg], side > 0, side < 0)
    turns = np.where(up[seg], 1.0, -1.0) * left
    return np.rint(np.bincount(order[at], turns, len(points))).astype(int)


def inside(points, region):
    return winding(points, region) > 0


def distance(points, region, reach):
    """Returns the distance from each point to the nearest line of the region, at most `reach`."""
    a, b = segments(region)
    found = np.full(len(points), float(reach))
    order = np.argsort(points[:, 0])
    x = points[order, 0]
    lo = np.searchsorted(x, np.minimum(a[:, 0], b[:, 0]) - reach)
    hi = np.searchsorted(x, np.maximum(a[:, 0], b[:, 0]) + reach)
    # Work in portions, because the pattern of a lamp would otherwise fill the memory.
    ends = np.cumsum(np.maximum(hi - lo, 0))
    start = 0
    while start < len(a):
        stop = max(start + 1, int(np.searchsorted(ends, (ends[start - 1] if start else 0) + 4_000_000)))
        seg, at = spans(lo[start:stop], hi[start:stop])
        seg += start
        at = order[at]
        p = points[at]
        near = (p[:, 1] > np.minimum(a[seg, 1], b[seg, 1]) - reach) & (
            p[:, 1] < np.maximum(a[seg, 1], b[seg, 1]) + reach
        )
        seg, at, p = seg[near], at[near], p[near]
        d = (b - a)[seg]
        t = ((p - a[seg]) * d).sum(1) / np.maximum((d * d).sum(1), 1e-12)
        away = np.hypot(*(p - a[seg] - np.clip(t, 0, 1)[:, None] * d).T)
        np.minimum.at(found, at, away)
        start = stop
    return found


def borders(p, t, keep):
    """Returns the loops around the kept triangles."""
    t = t[keep]
    a = t.ravel()
    b = t[:, [1, 2, 0]].ravel()
    n = len(p)
    lone = ~np.isin(a * n + b, b * n + a)
    a, b = a[lone], b[lone]
    after = {}
    for i, j in zip(a.tolist(), b.tolist()):
        after.setdefault(i, []).append(j)
    found = []
    while after:
        first = here = next(iter(after))
        line, before = [], None
        while True:
            line.append(here)
            ways = after[here]
            i = 0
            if len(ways) > 1 and before is not None:
                # Where two outlines touch in a point, continue along the same outline.
                back = p[before] - p[here]
                out = p[ways] - p[here]
                angle = np.arctan2(cross(out, back), (out * back).sum(1)) % (2 * np.pi)
                i = int(np.argmin(angle))
            before, here = here, ways.pop(i)
            if not ways:
                del after[before]
            if here == first:
                break
            if here not in after:
                break
        found.append(straightened(p[line]))
    # Drop tiny loops, which are left over from rounding.
    return [f for f in found if len(f) > 2 and abs(cross(f, np.roll(f, -1, 0)).sum()) > 0.02]


def straightened(loop, off=0.4 * GRID):
    """Removes points that lie nearly on the line between their neighbors."""
    for _ in range(6):
        before, after = np.roll(loop, 1, 0), np.roll(loop, -1, 0)
        width = np.hypot(*(after - before).T)
        away = np.abs(cross(loop - before, after - before)) / np.maximum(width, 1e-9)
        drop = away < off
        # Never drop two neighbors at once, because each was judged by the other's position.
        drop[1::2] &= ~(drop[0::2][: len(drop[1::2])] | np.roll(drop, -1)[1::2])
        if len(loop) % 2:
            drop[-1] &= not drop[0]
        if not drop.any() or len(loop) - drop.sum() < 3:
            break
        loop = loop[~drop]
    return loop
