"""Divides designs into small cubes (voxels), layer by layer as a printer builds them."""

import numpy as np


def cubes(bodies, step):
    """Returns a grid (layers, rows, columns) that is true where a cube is inside a solid, and the grid's
    lowest corner."""
    corners = np.concatenate([b.points[b.triangles()] for b in bodies])
    # Shifts the grid a little, because many walls are at round numbers and would run exactly through the
    # centers of cubes.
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
    # Works in portions, because a large plate would need too much memory at once.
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


def reached(free, wet):
    """Spreads like water within each layer: returns all free cubes that are connected to one in `wet`."""
    wet = free & wet
    rows, columns = runs(free), runs(free.transpose(0, 2, 1))
    before = -1
    while (now := int(wet.sum())) != before:
        before = now
        wet = flooded(rows, wet)
        wet = flooded(columns, wet.transpose(0, 2, 1)).transpose(0, 2, 1)
    return wet


def line(a):
    """Puts all rows one after another, with a cube between them that isn't free, so that each run ends there."""
    return np.pad(a, ((0, 0), (0, 0), (0, 1))).ravel()


def runs(free):
    """Returns the start and end of each unbroken run of free cubes."""
    turns = np.diff(line(free).astype(np.int8), prepend=0)
    return np.nonzero(turns == 1)[0], np.nonzero(turns == -1)[0]


def flooded(runs, wet):
    """Makes all cubes of a run wet if one of them is."""
    start, end = runs
    count = np.concatenate([[0], np.cumsum(line(wet), dtype=np.int32)])
    some = count[end] > count[start]
    change = np.zeros(len(count), np.int8)
    change[start[some]] = 1
    change[end[some]] = -1
    layers, rows, columns = wet.shape
    return (np.cumsum(change[:-1], dtype=np.int8) > 0).reshape(layers, rows, columns + 1)[..., :-1]
