"""Models made light enough for phones and web pages."""

import numpy as np
from scene import colors, parts, solid


def lightened(chosen, most):
    """The parts' surfaces in the world, together with at most about so many triangles: [(part, surface)]."""
    found = [(part, parts.shape(part, True)) for part in chosen]
    total = sum(len(s.triangles()[0]) for _, s in found)
    if total <= most:
        return found
    less = lambda s: solid.modified(s, 'DECIMATE', ratio=most / total, use_collapse_triangulate=True)
    return [(part, less(s) if len(s.sizes) > 400 else s) for part, s in found]


def painted(found):
    """Triangles with a colour each: points (N, 3, 3) and colours (N, 3) from 0 to 255."""
    points, tints = [], []
    for part, shape in found:
        t, owner = shape.triangles()
        names = parts.palette(part)
        rgb = np.array([[int(c[i : i + 2], 16) for i in (1, 3, 5)] for c in names], np.uint8)
        points.append(shape.points[t])
        tints.append(rgb[np.minimum(shape.colors[owner], len(names) - 1)])
    return np.concatenate(points), np.concatenate(tints)


def smooth_normals(points, hard=38):
    """One for each corner of each triangle: smooth over soft edges, sharp at hard ones."""
    length = lambda v: np.maximum(np.linalg.norm(v, axis=-1, keepdims=True), 1e-12)
    flat = np.cross(points[:, 1] - points[:, 0], points[:, 2] - points[:, 0])
    unit = flat / length(flat)
    # By its angle at the corner a side counts the same, however finely it is split.
    way = np.roll(points, -1, 1) - points
    way /= length(way)
    angle = np.arccos(np.clip(-(way * np.roll(way, 1, 1)).sum(2), -1, 1)).reshape(-1, 1)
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
