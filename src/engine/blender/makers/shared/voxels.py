"""A model as a grid of filled cells: what can be answered there doesn't mind holes, overlaps or inside-out faces."""

import numpy as np
from kit.field import nets, unchecked
from kit.plane import spans
from scene import surface


def filled(shape, step, room=3):
    """(cells, low): cell (i, j, k) is the solid at low + (i, j, k) * step. Needs closed pieces; they may overlap."""
    low = shape.points.min(0) - room * step
    n = np.ceil((shape.points.max(0) - low) / step).astype(int) + room
    # A little aside, so that no column runs exactly along an edge.
    t = (shape.points[shape.triangles()[0]] - low) / step + (0.00137, 0.00291, 0)
    a, b, c = t[:, 0], t[:, 1], t[:, 2]
    side = (b[:, 0] - a[:, 0]) * (c[:, 1] - a[:, 1]) - (b[:, 1] - a[:, 1]) * (c[:, 0] - a[:, 0])
    turns = np.zeros((n[0], n[1], n[2] + 1), np.int16)
    keep = np.abs(side) > 1e-12
    t, side = t[keep], side[keep]
    lo, hi = np.ceil(t[:, :, :2].min(1)).astype(int), np.floor(t[:, :, :2].max(1)).astype(int) + 1
    wide = np.maximum(hi - lo, 0)
    cells = wide[:, 0] * wide[:, 1]
    # In portions, or huge faces on fine grids would fill the memory.
    order = np.flatnonzero(cells)
    for part in np.split(order, np.flatnonzero(np.diff(np.cumsum(cells[order]) // 3_000_000)) + 1):
        row, k = spans(np.zeros(len(part), int), cells[part])
        f = part[row]
        x, y = lo[f, 0] + k % wide[f, 0], lo[f, 1] + k // wide[f, 0]
        p = t[f]
        u = (
            (p[:, 1, 1] - p[:, 2, 1]) * (x - p[:, 2, 0]) + (p[:, 2, 0] - p[:, 1, 0]) * (y - p[:, 2, 1])
        ) / side[f]
        v = (
            (p[:, 2, 1] - p[:, 0, 1]) * (x - p[:, 2, 0]) + (p[:, 0, 0] - p[:, 2, 0]) * (y - p[:, 2, 1])
        ) / side[f]
        hit = (u >= 0) & (v >= 0) & (u + v <= 1)
        z = (u * p[:, 0, 2] + v * p[:, 1, 2] + (1 - u - v) * p[:, 2, 2])[hit]
        np.add.at(
            turns,
            (x[hit], y[hit], np.clip(np.ceil(z).astype(int), 0, n[2])),
            np.where(side[f][hit] < 0, 1, -1),
        )
    return np.cumsum(turns, 2)[:, :, :-1] > 0, low


def depth(cells, reach):
    """How many cells it is from each filled cell to the nearest empty one, up to `reach`."""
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
    """The surface between negative (inside) and positive values."""
    for axis in range(3):
        values = (
            np.take(values, np.clip(np.arange(values.shape[axis]) - 1, 0, None), axis)
            + 2 * values
            + np.take(values, np.clip(np.arange(values.shape[axis]) + 1, None, values.shape[axis] - 1), axis)
        ) / 4
    if not (values < 0).any():
        return None
    points, faces = nets(unchecked(values), low, step)
    t = np.concatenate([faces[:, [0, 1, 2]], faces[:, [0, 2, 3]]])
    return surface.from_triangles(points, t)


def hollow(shape, wall):
    """The room inside a solid that leaves this wall everywhere, or None where there is none; and how much it all holds."""
    span = float(np.ptp(shape.points, axis=0).max())
    step = max(span / 160, wall / 5, 0.25)
    cells, low = filled(shape, step)
    reach = int(np.ceil(wall / step)) + 2
    d = depth(cells, reach)
    # Half a cell for the surface's place between two cells, half for the smoothing.
    return skin((wall / step + 0.9) - d, low, step), cells.sum() * step**3
