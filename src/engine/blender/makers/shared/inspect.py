"""Measures a model before it is printed."""

import numpy as np
from mathutils import Vector
from mathutils.bvhtree import BVHTree


def tree_of(shape):
    return BVHTree.FromPolygons(shape.points.tolist(), shape.triangles()[0].tolist(), all_triangles=True)


def walls(shape, count=3000, seed=4, ways=False):
    """Measures how thick the model is below random points, which are spread evenly over the surface. Returns
    (points, thicknesses), and with `ways` also the directions into the model."""
    t = shape.triangles()[0]
    p = shape.points[t]
    cross = np.cross(p[:, 1] - p[:, 0], p[:, 2] - p[:, 0])
    area = np.linalg.norm(cross, axis=1)
    rng = np.random.default_rng(seed)
    pick = rng.choice(len(t), count, p=area / area.sum())
    u, v = rng.random((2, count, 1))
    u, v = np.where(u + v > 1, 1 - u, u), np.where(u + v > 1, 1 - v, v)
    at = p[pick, 0] + u * (p[pick, 1] - p[pick, 0]) + v * (p[pick, 2] - p[pick, 0])
    inward = -cross[pick] / area[pick][:, None]
    tree = tree_of(shape)
    thick = np.full(count, np.inf)
    for i, (a, w) in enumerate(zip(at, inward)):
        hit, normal, _, far = tree.ray_cast(Vector(a + w * 1e-3), Vector(w))
        # If the opposite face isn't roughly parallel, the ray has found an edge and not a wall.
        if hit is not None and normal.dot(Vector(w)) > 0.7:
            thick[i] = far + 1e-3
    return (at, thick, inward) if ways else (at, thick)


def thin(shape, least, whole):
    """Returns the points where the wall is thinner than `least`, and their share of the surface. `whole`:
    rays of everything that prints in one piece with the shape. So a thin shirt counts as thick if there is a
    body in it."""
    at, thick, inward = walls(shape, ways=True)
    is_thin = thick < least - 0.02
    for i in np.flatnonzero(is_thin):
        behind = (thick[i] + 0.03, max(least - 0.02, thick[i] + 0.03))
        is_thin[i] = not (
            whole.inside(at[i] - 0.03 * inward[i])
            or all(whole.inside(at[i] + far * inward[i]) for far in behind)
        )
    return at[is_thin], float(is_thin.mean())


def upright(shape):
    """Returns the rotation (3 x 3) in which a model needs the least support and stands best."""
    t = shape.triangles()[0]
    p = shape.points[t]
    cross = np.cross(p[:, 1] - p[:, 0], p[:, 2] - p[:, 0])
    area = np.linalg.norm(cross, axis=1)
    normal = cross / np.maximum(area[:, None], 1e-12)
    # Tries the largest flat sides and 26 fixed directions as the bottom.
    grid = np.array(
        [(x, y, z) for x in (-1, 0, 1) for y in (-1, 0, 1) for z in (-1, 0, 1) if x or y or z], float
    )
    key = np.round(normal * 20).astype(int)
    _, which = np.unique(key, axis=0, return_inverse=True)
    sums = np.bincount(which.reshape(-1), area)
    flat = [normal[(which.reshape(-1) == i)].mean(0) for i in np.argsort(-sums)[:24]]
    directions = np.concatenate([[(0, 0, -1.0)], grid / np.linalg.norm(grid, axis=1)[:, None], flat])
    directions /= np.linalg.norm(directions, axis=1)[:, None]
    middle = p.mean(1)
    best, best_cost = None, np.inf
    for i, down in enumerate(directions):
        high = -(shape.points @ down)
        low, top = high.min(), high.max()
        facing = normal @ down
        at = -(middle @ down)
        foot = (facing > 0.98) & (at < low + 0.15)
        hanging = area[(facing > 0.72) & ~foot].sum()
        # A larger base keeps the model from falling over, and a lower model prints faster. In a tie, the
        # current position wins, because it is the first.
        cost = (
            hanging
            - 0.9 * area[foot].sum()
            + 0.03 * area.sum() * (top - low) / np.ptp(shape.points, axis=0).max()
        )
        cost += 0 if i == 0 else 0.004 * area.sum()
        if foot.sum() == 0 or area[foot].sum() < 0.002 * area.sum():
            cost += 0.25 * area.sum()
        if cost < best_cost:
            best, best_cost = down, cost
    return np.array(Vector(-best).rotation_difference(Vector((0, 0, 1))).to_matrix())
