"""Finds what would be printed into the air: the design in little cubes, each looked at from the layer below."""

import numpy as np
from kit.body import Body, shells
from pieces import Groups

STEP = 0.5
REACH = 2
"""So many cubes may a layer stand out over the one below it; a little more than 45 degrees, as printers do."""
BRIDGE = 40.0
"""Plastic spans this many mm between two places that hold it."""
SOME, WORST, MOST = 40, 100, 220
"""Square millimetres in the air: in one layer below SOME nobody sees them, over WORST it fails; MOST in all others."""


def cubes(bodies, step=STEP):
    """Whether each cube lies in a solid, as (layers, rows, columns), and the lowest corner."""
    corners = np.concatenate([b.points[b.triangles()] for b in bodies])
    # Off the drawing's own grid, so that no wall runs through the cubes' middles.
    low = corners.min((0, 1)) - step + (0.0137, 0.0071, 0)
    wide, deep, high = np.ceil((corners.max((0, 1)) + step - low) / step).astype(int)
    p = (corners - low) / step
    cross = lambda a, b, x, y: (b[:, 0] - a[:, 0]) * (y - a[:, 1]) - (b[:, 1] - a[:, 1]) * (x - a[:, 0])
    size = cross(p[:, 0], p[:, 1], p[:, 2, 0], p[:, 2, 1])
    p, size = p[np.abs(size) > 1e-9], size[np.abs(size) > 1e-9]
    first = np.ceil(p[:, :, :2].min(1) - 0.5).astype(int)
    count = np.maximum(np.floor(p[:, :, :2].max(1) - 0.5).astype(int) - first + 1, 0)
    each = count[:, 0] * count[:, 1]
    grid = np.zeros((high + 1, deep, wide), np.int8)
    # In portions, or a large plate would fill the memory.
    for some in np.array_split(np.arange(len(p)), 1 + each.sum() // 3_000_000):
        row = np.repeat(some, each[some])
        k = np.arange(len(row)) - np.repeat(np.cumsum(each[some]) - each[some], each[some])
        i, j = first[row, 0] + k % count[row, 0], first[row, 1] + k // count[row, 0]
        a, b, c = (p[row, n] for n in range(3))
        share = [cross(u, v, i + 0.5, j + 0.5) / size[row] for u, v in ((b, c), (c, a), (a, b))]
        over = np.min(share, 0) >= 0
        z = sum(s * q[:, 2] for s, q in zip(share, (a, b, c)))[over]
        level = np.clip(np.ceil(z - 0.5).astype(int), 0, high)
        np.add.at(grid, (level, j[over], i[over]), np.where(size[row][over] < 0, 1, -1).astype(np.int8))
    return np.cumsum(grid, 0, dtype=np.int16) > 0, low


def grown(a, by):
    """Wider by so many cubes to all sides of its layer."""
    for _ in range(by):
        a = a.copy()
        a[..., 1:] |= a[..., :-1].copy()
        a[..., :-1] |= a[..., 1:].copy()
        a[:, 1:] |= a[:, :-1].copy()
        a[:, :-1] |= a[:, 1:].copy()
    return a


def bridged(free, held, slope):
    """The free cubes on lines that both ends of which are held; a line goes down the rows, `slope` cubes aside at each."""
    layers, rows, columns = free.shape
    aside = np.round(np.arange(rows) * slope).astype(int)
    i, j = np.arange(rows)[:, None], np.arange(columns)[None] + (aside - aside.min())[:, None]

    def lines(a):
        out = np.zeros((layers, np.ptp(aside) + columns, rows + 2), bool)
        out[:, j, i + 1] = a
        return out

    shape = (layers, np.ptp(aside) + columns, rows + 2)
    free, held = lines(free).ravel(), lines(held).ravel()
    turns = np.diff(free.astype(np.int8), prepend=0)
    start, end = np.nonzero(turns == 1)[0], np.nonzero(turns == -1)[0]
    good = held[start - 1] & held[end] & ((end - start) * np.hypot(1, slope) * STEP <= BRIDGE)
    out = np.zeros(len(free), np.int32)
    out[start[good]] += 1
    out[end[good]] -= 1
    return (np.cumsum(out) > 0).reshape(shape)[:, j, i + 1]


def drooping(bodies):
    """Square millimetres in the air for each layer that has any, and a place in the middle of them."""
    full, low = cubes(bodies)
    first = int(np.argmax(full.any((1, 2))))
    free = full[first + 1 :] & ~grown(full[first:-1], REACH)
    layers = np.nonzero(free.any((1, 2)))[0]
    if not len(layers):
        return []
    free, held = free[layers], full[first + 1 :][layers] & ~free[layers]
    safe = np.zeros_like(free)
    for slope in (0, 0.27, -0.27, 0.58, -0.58, 1, -1):
        safe |= bridged(free, held, slope)
        if abs(slope) < 1:
            safe |= bridged(free.transpose(0, 2, 1), held.transpose(0, 2, 1), slope).transpose(0, 2, 1)
    bad = free & ~grown(safe, 1)
    out = []
    for k in np.nonzero(bad.any((1, 2)))[0]:
        spots = np.argwhere(bad[k])
        y, x = spots[len(spots) // 2]
        out.append((len(spots) * STEP**2, low + np.array((x, y, first + 1 + layers[k])) * STEP))
    return out


def apart(bodies):
    """What lies beside each other on the plate, each as bodies of its own."""
    solids = [Body('', '', t.reshape(-1, 3), np.arange(3 * len(t)).reshape(-1, 3)) for t in shells(bodies)]
    low, high = (np.array([f(b.points, 0) for b in solids]) for f in (np.min, np.max))
    groups = Groups(len(solids))
    for i in range(len(solids)):
        for j in np.nonzero(((low[i] <= high) & (high[i] >= low))[i:, :2].all(1))[0].tolist():
            groups.join(i, i + j)
    found = groups.all()
    # What begins in the air is looked at together with all that could hold it.
    if any(low[g, 2].min() > low[:, 2].min() + STEP for g in found):
        return [bodies]
    return [[solids[i] for i in g] for g in found]


def hanging(bodies):
    """The fault, if a print would need supports. Six pieces droop no more than one."""
    return next((fault for one in apart(bodies) if (fault := unheld(one))), [])


def unheld(bodies):
    found = drooping(bodies)
    if sum(area for area, _ in found) > WORST:
        # Bridges may run in any direction: a second look, turned, forgives those that lay askew.
        other = drooping([b.turned('z', 23) for b in bodies])
        found = min(found, other, key=lambda f: sum(area for area, _ in f))
    total, worst = (
        sum(area for area, _ in found if area > SOME),
        max(found, key=lambda f: f[0], default=(0, None)),
    )
    if worst[0] <= WORST and total <= MOST:
        return []
    return [
        f'prints {total:.0f} mm² into the air, most of it at a height of {worst[1][2]:.0f} mm: change it or say "supports" in its note'
    ]
