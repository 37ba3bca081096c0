"""Simplifies models for phones and web pages."""

import numpy as np
from scene import colors, parts, solid


def lightened(chosen, most):
    """Returns [(part, surface)] with at most about `most` triangles in total, in world coordinates."""
    surfaces = [(part, parts.shape(part, True)) for part in chosen]
    total = sum(len(s.triangles()[0]) for _, s in surfaces)
    if total <= most:
        return surfaces
    less = lambda s: solid.modified(s, 'DECIMATE', ratio=most / total, use_collapse_triangulate=True)
    return [(part, less(s) if len(s.sizes) > 400 else s) for part, s in surfaces]


def painted(surfaces):
    """Returns all triangles with one color each: points (N, 3, 3) and colors (N, 3) from 0 to 255."""
    points, tints = [], []
    for part, shape in surfaces:
        t, owner = shape.triangles()
        names = parts.palette(part)
        rgb = np.array([[int(c[i : i + 2], 16) for i in (1, 3, 5)] for c in names], np.uint8)
        points.append(shape.points[t])
        tints.append(rgb[np.minimum(shape.colors[owner], len(names) - 1)])
    return np.concatenate(points), np.concatenate(tints)


def smooth_normals(points, hard=38):
    """Returns a normal for each corner of each triangle. Edges of more than `hard` degrees stay sharp, and
    others are smoothed."""
    length = lambda v: np.maximum(np.linalg.norm(v, axis=-1, keepdims=True), 1e-12)
    flat = np.cross(points[:, 1] - points[:, 0], points[:, 2] - points[:, 0])
    unit = flat / length(flat)
    # Weights each face by its angle at the corner. So it counts the same, however finely it is split.
    edges = np.roll(points, -1, 1) - points
    edges /= length(edges)
    angle = np.arccos(np.clip(-(edges * np.roll(edges, 1, 1)).sum(2), -1, 1)).reshape(-1, 1)
    grid = np.round(points.reshape(-1, 3) / 1e-3).astype(np.int64)
    _, which = np.unique(grid, axis=0, return_inverse=True)
    which = which.reshape(-1)
    owner = np.repeat(np.arange(len(points)), 3)
    total = np.zeros((which.max() + 1, 3))
    np.add.at(total, which, unit[owner] * angle)
    mean = total[which]
    mean /= length(mean)
    soft = (mean * unit[owner]).sum(1) > np.cos(np.radians(hard))
    return np.where(soft[:, None], mean, unit[owner]).reshape(-1, 3, 3)


def shine(part):
    return colors.shine(part.data.materials[0] if part.data.materials else None)
