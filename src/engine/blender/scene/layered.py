"""Colors a model for prints in which the filament is changed at certain heights, such as signs and layered
pictures."""

import numpy as np

from . import surface

LOW = 0.2
"""Smallest height difference in mm of an edge that is cut where the color changes. On flatter edges nobody
sees where exactly it changes, and a picture in relief has hundreds of thousands of them."""
MOST = 1_000_000
"""Largest number of triangles. Surfaces with more of them aren't cut at all."""


def colored(shape, palette, changes):
    """Colors the surface above each height. `changes`: (height, color), from the lowest up. Faces that cross a
    height are cut there, but the surface stays whole."""
    faces, owner = shape.triangles()
    shape, names = surface.from_triangles(shape.points, faces, shape.colors[owner]), [*palette]
    for height, color in changes:
        if height >= shape.points[:, 2].max() - 1e-4:
            break
        shape, above = cut(shape, height)
        if color not in names:
            names.append(color)
        shape.colors[above] = names.index(color)
    used, shape.colors = np.unique(shape.colors, return_inverse=True)
    # Merge points, because the faces on both sides of a cut may each have made their own.
    return shape.welded(1e-6 * float(np.ptp(shape.points, axis=0).max())), [names[i] for i in used]


def cut(shape, height):
    """Cuts the large triangles that cross the height. Also returns which triangles are above it."""
    points, t, tints = shape.points, shape.corners.reshape(-1, 3), shape.colors
    away = points[:, 2] - height
    away[np.abs(away) < 1e-4] = 0
    least = LOW if len(t) < MOST else np.inf
    while True:
        start, end = away[t], away[np.roll(t, -1, 1)]
        # Decide by the edge alone, so that the faces on both sides of it are cut in the same way.
        across = (start * end < 0) & (np.abs(start - end) > least)
        hit = np.flatnonzero(across.any(1))
        if not len(hit):
            break
        side = across[hit].argmax(1)
        a, b, c = (t[hit, (side + i) % 3].astype(np.int64) for i in range(3))
        edges, middle = np.unique(np.minimum(a, b) * len(points) + np.maximum(a, b), return_inverse=True)
        p, q = edges // len(points), edges % len(points)
        share = (away[p] / (away[p] - away[q]))[:, None]
        middle += len(points)
        points = np.concatenate([points, points[p] + share * (points[q] - points[p])])
        away = np.concatenate([away, np.zeros(len(edges))])
        t = np.concatenate([t, np.stack([middle, b, c], 1)])
        t[hit] = np.stack([a, middle, c], 1)
        tints = np.concatenate([tints, tints[hit]])
    shape = surface.from_triangles(points, t, tints)
    # Among faces exactly at this height, a top was printed before the change, and an underside after it.
    under = (away[t] == 0).all(1) & (shape.normals()[:, 2] < 0)
    return shape, (away[t].mean(1) > 0) | under
