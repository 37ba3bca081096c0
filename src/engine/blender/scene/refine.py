"""Makes triangles finer, so that a shape can bend or be painted in detail. Closed solids stay closed."""

import numpy as np

from . import surface


def refined(shape, longest, along=None, most=2_000_000, chosen=None):
    """Splits edges until none is longer than `longest`, measured in all directions or only along one axis. With
    `chosen(points, triangles)`, only edges of the triangles that it picks are split."""
    t, owner = shape.triangles()
    p, colors = shape.points, shape.colors[owner]
    for _ in range(20):
        # List every edge once. `which` has the numbers of each triangle's three edges.
        edge = np.stack([t, t[:, [1, 2, 0]]], 2).reshape(-1, 2)
        edge.sort(1)
        key, which = np.unique(edge[:, 0].astype(np.int64) * len(p) + edge[:, 1], return_inverse=True)
        a, b = key // len(p), key % len(p)
        gap = p[b] - p[a]
        length = np.abs(gap @ along) if along is not None else np.linalg.norm(gap, axis=1)
        split = length > longest
        if chosen:
            picked = np.zeros(len(key), bool)
            picked[which.reshape(-1, 3)[chosen(p, t)]] = True
            split &= picked
        if not split.any() or len(t) > most:
            break
        middle = np.full(len(key), -1)
        middle[split] = len(p) + np.arange(split.sum())
        p = np.concatenate([p, (p[a[split]] + p[b[split]]) / 2])
        m = middle[which].reshape(-1, 3)
        count = (m >= 0).sum(1)
        out, mine = [t[count == 0]], [colors[count == 0]]
        # Turn each triangle so that its split edges come first. Then the same few patterns fit every triangle.
        for n in (1, 2, 3):
            for turn in range(3) if n < 3 else (0,):
                order = np.roll([0, 1, 2], -turn)
                v, w = t[:, order], m[:, order]
                fits = (count == n) & (w[:, 0] >= 0) & ((n < 2) | (w[:, 1] >= 0))
                if not fits.any():
                    continue
                x, y, z = v[fits].T
                i, j, k = w[fits].T
                new = {
                    1: [(x, i, z), (i, y, z)],
                    2: [(x, i, z), (i, j, z), (i, y, j)],
                    3: [(x, i, k), (i, y, j), (k, j, z), (i, j, k)],
                }[n]
                for tri in new:
                    out.append(np.stack(tri, 1))
                    mine.append(colors[fits])
        t, colors = np.concatenate(out), np.concatenate(mine)
    return surface.from_triangles(p, t, colors)
