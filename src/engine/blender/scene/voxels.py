"""A model as a grid of filled cells. Solids that overlap cause no trouble there."""

import numpy as np
from kit.field import nets, unchecked
from kit.plane import spans
from mathutils.bvhtree import BVHTree

from . import surface


def filled(shape, step, room=3, around=None):
    """Returns (cells, low). Cell (i, j, k) is true if the solid fills the point low + (i, j, k) * step. The solids
    must be closed, but may overlap. `around`: another shape whose grid is used."""
    box = (around or shape).points
    low = box.min(0) - room * step
    n = np.ceil((box.max(0) - low) / step).astype(int) + room
    # Shift the points a little, so that no column runs exactly along an edge.
    p = (shape.points - low) / step + (0.00137, 0.00291, 0)
    a, b, c = (p[corner] for corner in shape.triangles()[0].T)
    side = (b[:, 0] - a[:, 0]) * (c[:, 1] - a[:, 1]) - (b[:, 1] - a[:, 1]) * (c[:, 0] - a[:, 0])
    lo = np.ceil(np.minimum(np.minimum(a, b), c)[:, :2]).astype(int)
    wide = np.maximum(np.floor(np.maximum(np.maximum(a, b), c)[:, :2]).astype(int) + 1 - lo, 0)
    cells = np.where(np.abs(side) > 1e-12, wide[:, 0] * wide[:, 1], 0)
    turns = np.zeros((n[0], n[1], n[2] + 1), np.int16)
    # Work in portions, because huge faces on a fine grid would fill the memory.
    order = np.flatnonzero(cells)
    for part in np.split(order, np.flatnonzero(np.diff(np.cumsum(cells[order]) // 3_000_000)) + 1):
        row, k = spans(np.zeros(len(part), int), cells[part])
        f = part[row]
        x, y = lo[f, 0] + k % wide[f, 0], lo[f, 1] + k // wide[f, 0]
        p, q, r = a[f], b[f], c[f]
        u = ((q[:, 1] - r[:, 1]) * (x - r[:, 0]) + (r[:, 0] - q[:, 0]) * (y - r[:, 1])) / side[f]
        v = ((r[:, 1] - p[:, 1]) * (x - r[:, 0]) + (p[:, 0] - r[:, 0]) * (y - r[:, 1])) / side[f]
        hit = (u >= 0) & (v >= 0) & (u + v <= 1)
        z = (u * p[:, 2] + v * q[:, 2] + (1 - u - v) * r[:, 2])[hit]
        np.add.at(
            turns,
            (x[hit], y[hit], np.clip(np.ceil(z).astype(int), 0, n[2])),
            np.where(side[f][hit] < 0, 1, -1),
        )
    return np.cumsum(turns, 2, np.int16)[:, :, :-1] > 0, low


def depth(cells, reach):
    """The distance from each filled cell to the nearest empty one, in cells. It is measured only up to `reach`."""
    far = (reach + 1) ** 2
    d = np.where(cells, far, 0).astype(np.int32)
    for axis in range(3):
        old = np.moveaxis(d, axis, 0)
        new = old.copy()
        for k in range(1, reach + 1):
            np.minimum(new[k:], old[:-k] + k * k, out=new[k:])
            np.minimum(new[:-k], old[k:] + k * k, out=new[:-k])
        d = np.moveaxis(new, 0, axis)
    return np.sqrt(d)


def skin(values, low, step):
    """The surface between negative (inside) and positive values: its points, and the four corners of each face."""
    for axis in range(3):
        values = (
            np.take(values, np.clip(np.arange(values.shape[axis]) - 1, 0, None), axis)
            + 2 * values
            + np.take(values, np.clip(np.arange(values.shape[axis]) + 1, None, values.shape[axis] - 1), axis)
        ) / 4
    return nets(unchecked(values), low, step) if (values < 0).any() else None


def hollow(shape, wall):
    """Returns the cavity that leaves a wall this thick everywhere, or None if there is no room for one. Also returns
    the volume of the whole solid."""
    span = float(np.ptp(shape.points, axis=0).max())
    step = max(span / 160, wall / 5, 0.25)
    cells, low = filled(shape, step)
    reach = int(np.ceil(wall / step)) + 2
    d = depth(cells, reach)
    # Add half a cell because the surface lies between two cells, and about as much for the smoothing.
    found = skin((wall / step + 0.9) - d, low, step)
    if found:
        points, faces = found
        found = surface.from_triangles(points, np.concatenate([faces[:, [0, 1, 2]], faces[:, [0, 2, 3]]]))
    return found, cells.sum() * step**3


MOST = 1e7
"""Limit for the number of cells. More of them, with all the calculations, wouldn't fit into the memory."""


def rooms(shape, around, step):
    """Returns the closed cavities of a shape as solids, or None. `around`: the shape's outer surface, without cavities.
    Gaps narrower than three cells are left out, because there are such gaps wherever solids meet. But a cavity that was
    made on purpose, for example for a magnet, may be narrower."""
    label = shape.shells()
    if not label.any():
        return None
    step = max(step, float(np.prod(np.ptp(shape.points, axis=0)) / MOST) ** (1 / 3))
    cells, low = filled(shape, step)
    free = filled(around, step, around=shape)[0] & ~cells
    core = ~spread(~free)
    hollow = shape.inwards(label)[label]
    if hollow.any():
        core |= free & filled(shape.faces_kept(hollow).flipped(), step, around=shape)[0]
    if not core.any():
        return None
    free &= spread(spread(core))
    sides = [np.flatnonzero(free.any(axes)) for axes in ((1, 2), (0, 2), (0, 1))]
    first = np.array([side[0] for side in sides]) - 2
    inside = free[tuple(slice(a, side[-1] + 3) for a, side in zip(first, sides))]
    found = skin(np.where(inside, -1.0, 1.0), low + first * step, step)
    if not found:
        return None
    points, faces = found
    tree = BVHTree.FromPolygons(shape.points.tolist(), shape.triangles()[0].tolist(), all_triangles=True)
    for i, p in enumerate(points):
        spot = tree.find_nearest(p, 1.5 * step)[0]
        if spot is not None:
            points[i] = spot
    n = len(faces)
    return surface.Surface(
        points, faces.reshape(-1).astype(np.int32), np.full(n, 4, np.int32), np.zeros(n, np.int32)
    )


def spread(cells):
    """The filled cells and all cells beside them."""
    for axis in range(3):
        old = np.moveaxis(cells, axis, 0)
        new = old.copy()
        new[1:] |= old[:-1]
        new[:-1] |= old[1:]
        cells = np.moveaxis(new, 0, axis)
    return cells
