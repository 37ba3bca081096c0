"""Works on regions: joins, cuts, grows, rounds and moves them. All functions take and return regions.

tag = union(rect(60, 25, 6), move(circle(9), -32, 0))
tag = diff(soften(tag, outer=1, inner=4), move(circle(2.5), -34, 0))
"""

import numpy as np

from .plane import (
    GRID,
    borders,
    cross,
    distance,
    inside,
    loop_steps,
    loops,
    neighbours,
    spans,
    splinters,
    straightened,
    tidy,
    triangulate,
    unsplintered,
)


def merged(choose, *regions):
    regions = [loops(r) for r in regions]
    p, t = triangulate([line for r in regions for line in r])
    if not len(t):
        return []
    middle = p[t].mean(1)
    keep = choose(*(inside(middle, r) for r in regions))
    return borders(p, t, unsplintered(keep, *splinters(p, t, neighbours(t, len(p)))))


def painted(regions, kinds):
    """Paints the regions one over the other, each with its kind (a number). Returns the region that remains
    visible of each kind."""
    regions = [loops(r) for r in regions]
    p, t = triangulate([line for r in regions for line in r])
    if not len(t):
        return {}
    middle = p[t].mean(1)
    top = np.full(len(t), -1)
    for region, kind in zip(regions, kinds, strict=True):
        top[inside(middle, region)] = kind
    top = unsplintered(top, *splinters(p, t, neighbours(t, len(p))))
    return {kind: borders(p, t, top == kind) for kind in np.unique(top[top >= 0]).tolist()}


def union(*regions):
    """Returns everything that any of the regions covers."""
    return merged(lambda a: a, loops(list(regions)))


def joined(regions, most=16):
    """Like `union`, but merges in portions. For a thousand overlapping shapes, this takes a tenth of the
    time."""
    while len(regions) > most:
        regions = [union(*regions[i : i + most]) for i in range(0, len(regions), most)]
    return union(*regions)


def diff(region, *cut):
    return merged(lambda a, b: a & ~b, region, union(*cut) if len(cut) > 1 else cut[0])


def inter(a, b):
    return merged(lambda a, b: a & b, a, b)


def offset(region, by, sharp=False):
    """Grows a region by `by` mm, or shrinks it if `by` is negative. `sharp`: corners stay pointed."""
    if abs(by) < GRID:
        return loops(region)
    lines = [tidy(straightened(line, min(0.01, abs(by) / 50)), 0.01) for line in loops(region)]
    lines = [line for line in lines if len(line) > 2]
    if not lines:
        return []
    curves, pieces = shifted(lines, by, sharp)
    # Most of the raw curve is deep inside, where only its winding number matters.
    p, t = triangulate([], pieces=pieces[~buried(pieces, lines, abs(by))])
    if not len(t):
        return []
    keep = unsplintered(inside(p[t].mean(1), curves), *splinters(p, t, neighbours(t, len(p))))
    return [straightened(a, 0.008) for a in borders(p, t, keep)]


def buried(pieces, lines, by):
    a, b = pieces[:, 0], pieces[:, 1]
    long = np.hypot(*(b - a).T)
    n = np.clip(np.ceil(long / (by / 3)), 1, 40).astype(int)
    row, k = spans(np.zeros(len(n), int), n)
    at = a[row] + (b - a)[row] * ((k + 0.5) / n[row])[:, None]
    free = distance(at, lines, by) > by - long[row] / n[row] / 2 - 0.03 - by * 0.02
    return np.bincount(row, free, len(pieces)) == 0


def shifted(lines, by, sharp=False):
    """Moves loops sideways by `by` mm. Returns the raw closed curves, and the line segments that can be part
    of the new outline.

    Where a raw curve crosses itself, it winds backwards. So the winding number tells which areas to keep.
    """
    # Work on all loops at once, because a wall has hundreds of bricks.
    line = np.concatenate(lines)
    before, after = loop_steps([len(a) for a in lines])
    step = line[after] - line
    step /= np.hypot(*step.T)[:, None]
    normal = np.stack([step[:, 1], -step[:, 0]], 1)
    last = normal[before]
    turn = np.arctan2(cross(last, normal), (last * normal).sum(1))
    inward = turn * by <= 0
    plain = ~inward & (np.abs(turn) < (2.2 if sharp else 0.25))
    arc = ~inward & ~plain
    count = np.where(inward, 3, np.where(plain, 1, np.ceil(np.abs(turn) / arc_step(abs(by))).astype(int) + 1))
    at = np.cumsum(count) - count
    out, firm = np.empty((count.sum(), 2)), np.ones(count.sum(), bool)
    out[at[inward]] = (line + by * last)[inward]
    out[at[inward] + 1] = line[inward]
    out[at[inward] + 2] = (line + by * normal)[inward]
    firm[at[inward]] = firm[at[inward] + 1] = False
    way = (last + normal)[plain]
    out[at[plain]] = line[plain] + by * way * 2 / (way * way).sum(1)[:, None]
    row, k = spans(np.zeros(arc.sum(), int), count[arc])
    angle = np.arctan2(last[:, 1], last[:, 0])[arc][row] + turn[arc][row] * k / (count[arc][row] - 1)
    out[at[arc][row] + k] = line[arc][row] + by * np.stack([np.cos(angle), np.sin(angle)], 1)
    ends = np.cumsum([len(a) for a in lines])
    curves = np.split(out, (at + count)[ends[:-1] - 1])
    return curves, np.stack([out, out[loop_steps([len(a) for a in curves])[1]]], 1)[firm]


def arc_step(radius, off=0.02):
    """Returns the angle between the points of an arc so that it looks round."""
    return min(0.5, max(0.06, 2 * np.arccos(max(0.0, 1 - off / max(radius, off)))))


def soften(region, outer=0.0, inner=None):
    """Rounds corners. `outer`: radius for corners that point outwards; `inner`: radius for notches, by
    default the same."""
    inner = outer if inner is None else inner
    if outer:
        region = offset(offset(region, -outer), outer)
    if inner:
        region = offset(offset(region, inner), -inner)
    return loops(region)


def move(region, x=0, y=0):
    return [line + (x, y) for line in loops(region)]


def spin(region, degrees, about=(0, 0)):
    a = np.radians(degrees)
    turn = np.array([[np.cos(a), np.sin(a)], [-np.sin(a), np.cos(a)]])
    return [(line - about) @ turn + about for line in loops(region)]


def scale(region, x, y=None):
    y = x if y is None else y
    return [(line * (x, y))[:: -1 if x * y < 0 else 1] for line in loops(region)]


def mirror(region):
    """Swaps left and right, for example for stamps."""
    return scale(region, -1, 1)


def both(region):
    """Returns the region together with its mirror image."""
    return union(region, mirror(region))


def ring(region, wide):
    """Returns the band of this width just inside the outline."""
    return diff(region, offset(region, -wide))


def filled(region):
    """Fills the holes of a region."""
    return union([line for line in loops(region) if area(line) > 0])


def area(region):
    """Returns the area of a region in mm². Holes are subtracted."""
    return sum(
        float((a[:, 0] * np.roll(a[:, 1], -1) - np.roll(a[:, 0], -1) * a[:, 1]).sum() / 2)
        for a in loops(region)
    )


def box(region):
    """Returns the bounding box: left, bottom, right, top."""
    p = np.concatenate(loops(region)) if loops(region) else np.zeros((1, 2))
    return (*p.min(0).tolist(), *p.max(0).tolist())


def size(region):
    x0, y0, x1, y1 = box(region)
    return x1 - x0, y1 - y0


def center(region, x=0, y=0):
    x0, y0, x1, y1 = box(region)
    return move(region, x - (x0 + x1) / 2, y - (y0 + y1) / 2)


def fit(region, wide, high=None):
    """Scales the region to fit into a box, and centers it."""
    w, h = size(region)
    f = min(wide / max(w, 1e-6), (high or 1e9) / max(h, 1e-6))
    return center(scale(region, f))


def tied(region, wide=2.0):
    """Joins a region to one piece with small bridges, for example between an i and its dot. Bridges are
    vertical or horizontal where possible."""
    region = union(region)
    pieces = [[a] for a in region if area(a) > 0]
    bridges = []
    extent = lambda piece: float(np.prod(size(piece)))
    while len(pieces) > 1:
        # Connect the smallest piece first, and to something larger. Otherwise, the two dots of an ö would
        # become a bar.
        pieces.sort(key=extent)
        first, rest = pieces[0], pieces[1:]
        least = 1.6 * extent(first)
        larger = [([line for line in other if extent([line]) > least], other) for other in rest]
        larger = [pair for pair in larger if pair[0]] or [(other, other) for other in rest]
        found = [(*bridge(first, lines, wide), other) for lines, other in larger]
        _, a, b, other = min(found, key=lambda option: option[0])
        way = (b - a) / max(np.hypot(*(b - a)), 1e-9)
        side = np.array([-way[1], way[0]]) * wide / 2
        a, b = a - way * wide * 0.6, b + way * wide * 0.6
        bridges.append(np.array([a - side, b - side, b + side, a + side]))
        pieces = [first + other, *(a for a in rest if a is not other)]
    return union(region, bridges) if bridges else region


def firm(region, wide=1.5):
    """Strengthens places where letters only just touch, because they would break there. All parts then hold
    together by at least `wide` mm, or by half the stroke width if the lettering is thin."""
    around = sum(np.hypot(*(line - np.roll(line, 1, 0)).T).sum() for line in region)
    wide = min(wide, area(region) / max(around, 1e-9))
    # Ignore the smallest cores, which are tips of letters.
    cores = [line for line in offset(region, -wide / 2) if not 0 < area([line]) < 0.15]
    return union(region, offset(tied(cores, 0.2), wide / 2))


def bridge(a, b, wide):
    """Returns the cost of the best bridge between two regions (lower is better), and its two ends."""
    p, q = np.concatenate(a), np.concatenate(b)
    gap = np.hypot(*(p[:, None] - q[None]).transpose(2, 0, 1))
    i, j = np.unravel_index(gap.argmin(), gap.shape)
    best = (gap[i, j] * 1.5 + wide / 2, p[i], q[j])
    for axis in (0, 1):
        low, high = np.maximum(p.min(0), q.min(0))[axis], np.minimum(p.max(0), q.max(0))[axis]
        if high - low < wide * 0.6:
            continue
        at = np.linspace(low, high, 17)[1:-1]
        over, under = (a, b) if p.mean(0)[1 - axis] > q.mean(0)[1 - axis] else (b, a)
        tops, feet = rim(under, at, max, axis), rim(over, at, min, axis)
        # Prefer vertical bridges in the middle, and horizontal ones low: high ones would look like a line
        # through the word.
        off = np.abs(at - (low + high) / 2) if axis == 0 else at - low
        cost = np.where(feet > tops, feet - tops, np.inf) + off * 0.3
        k = int(cost.argmin())
        if cost[k] < best[0]:
            ends = [np.array([at[k], end][:: -1 if axis else 1]) for end in (feet[k], tops[k])]
            best = (cost[k], *(ends if over is a else ends[::-1]))
    return best


def rim(region, at, pick, axis=0):
    """Returns the lowest or highest y of a region at each x, or nan where there is none. `pick`: min or max;
    `axis` 1: returns x at each y."""
    a = np.concatenate(region)
    b = np.concatenate([np.roll(line, -1, 0) for line in region])
    out = np.full(len(at), np.nan)
    for i, x in enumerate(at):
        cut = (a[:, axis] <= x) != (b[:, axis] <= x)
        if cut.any():
            p, q = a[cut], b[cut]
            share = (x - p[:, axis]) / (q[:, axis] - p[:, axis])
            out[i] = pick(p[:, 1 - axis] + share * (q[:, 1 - axis] - p[:, 1 - axis]))
    return out
