"""Measures a model before it is printed."""

import numpy as np
from mathutils import Vector
from mathutils.bvhtree import BVHTree


def tree_of(shape):
    return BVHTree.FromPolygons(shape.points.tolist(), shape.triangles()[0].tolist(), all_triangles=True)


def walls(shape, count=3000, seed=4, ways=False):
    """Places spread evenly over the surface, and how thick the solid is below each: (places, thicknesses), with `ways` also
    the ways into it."""
    t = shape.triangles()[0]
    p = shape.points[t]
    cross = np.cross(p[:, 1] - p[:, 0], p[:, 2] - p[:, 0])
    area = np.linalg.norm(cross, axis=1)
    luck = np.random.default_rng(seed)
    pick = luck.choice(len(t), count, p=area / area.sum())
    u, v = luck.random((2, count, 1))
    u, v = np.where(u + v > 1, 1 - u, u), np.where(u + v > 1, 1 - v, v)
    at = p[pick, 0] + u * (p[pick, 1] - p[pick, 0]) + v * (p[pick, 2] - p[pick, 0])
    way = -cross[pick] / area[pick][:, None]
    tree = tree_of(shape)
    thick = np.full(count, np.inf)
    for i, (a, w) in enumerate(zip(at, way)):
        hit, normal, _, far = tree.ray_cast(Vector(a + w * 1e-3), Vector(w))
        # A face that isn't about opposite belongs to an edge, not to a wall.
        if hit is not None and normal.dot(Vector(w)) > 0.7:
            thick[i] = far + 1e-3
    return (at, thick, way) if ways else (at, thick)


def thin(shape, least, whole):
    """The places whose wall is thinner than that, and their share of the surface. `whole`: Rays of all that prints as one
    with the shape. A shirt is as thick as the body in it."""
    at, thick, way = walls(shape, ways=True)
    found = thick < least - 0.02
    for i in np.flatnonzero(found):
        behind = (thick[i] + 0.03, max(least - 0.02, thick[i] + 0.03))
        found[i] = not (
            whole.inside(at[i] - 0.03 * way[i]) or all(whole.inside(at[i] + far * way[i]) for far in behind)
        )
    return at[found], float(found.mean())


def upright(shape):
    """The turn (3 x 3) that lays a model the way that needs the least support and stands best."""
    t = shape.triangles()[0]
    p = shape.points[t]
    cross = np.cross(p[:, 1] - p[:, 0], p[:, 2] - p[:, 0])
    area = np.linalg.norm(cross, axis=1)
    normal = cross / np.maximum(area[:, None], 1e-12)
    # Down may be any large flat side, or one of 26 plain directions.
    grid = np.array(
        [(x, y, z) for x in (-1, 0, 1) for y in (-1, 0, 1) for z in (-1, 0, 1) if x or y or z], float
    )
    key = np.round(normal * 20).astype(int)
    _, which = np.unique(key, axis=0, return_inverse=True)
    sums = np.bincount(which.reshape(-1), area)
    flat = [normal[(which.reshape(-1) == i)].mean(0) for i in np.argsort(-sums)[:24]]
    ways = np.concatenate([[(0, 0, -1.0)], grid / np.linalg.norm(grid, axis=1)[:, None], flat])
    ways /= np.linalg.norm(ways, axis=1)[:, None]
    middle = p.mean(1)
    best, worth = None, np.inf
    for i, down in enumerate(ways):
        high = -(shape.points @ down)
        low, top = high.min(), high.max()
        facing = normal @ down
        at = -(middle @ down)
        foot = (facing > 0.98) & (at < low + 0.15)
        hanging = area[(facing > 0.72) & ~foot].sum()
        # What stands on nothing falls over; low things print faster. The first, as it is now, wins a draw.
        cost = (
            hanging
            - 0.9 * area[foot].sum()
            + 0.03 * area.sum() * (top - low) / np.ptp(shape.points, axis=0).max()
        )
        cost += 0 if i == 0 else 0.004 * area.sum()
        if foot.sum() == 0 or area[foot].sum() < 0.002 * area.sum():
            cost += 0.25 * area.sum()
        if cost < worth:
            best, worth = down, cost
    return np.array(Vector(-best).rotation_difference(Vector((0, 0, 1))).to_matrix())
