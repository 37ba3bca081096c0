"""Parallel lines through a surface: whether a point lies in the solid, and how thick it is there. Quick to prepare,
also for a million faces, unlike a search tree."""

import numpy as np
from mathutils import Vector

SLANTED = (0.5377, 0.3121, 0.7832)
"""Runs along no edge of anything built straight."""


class Rays:
    def __init__(self, shape, way=SLANTED):
        self.turn = np.array(Vector(way).to_track_quat('Z', 'Y').to_matrix())
        corners = (shape.points @ self.turn)[shape.triangles()[0]]
        self.corners = corners
        self.low, self.high = corners[..., :2].min(1).T.copy(), corners[..., :2].max(1).T.copy()

    def hits(self, point):
        """How far along its line the surface is met, ahead and behind, and whether its outside looks ahead there."""
        x, y, z = np.asarray(point, float) @ self.turn
        near = (self.low[0] <= x) & (self.high[0] >= x) & (self.low[1] <= y) & (self.high[1] >= y)
        p = self.corners[near] - (x, y, z)
        q = p[:, [1, 2, 0]]
        side = p[..., 0] * q[..., 1] - p[..., 1] * q[..., 0]
        hit = (side > 0).all(1) | (side < 0).all(1)
        p, side = p[hit], side[hit]
        # Each corner counts as much as the triangle opposite to it.
        return (p[..., 2] * side[:, [1, 2, 0]]).sum(1) / side.sum(1), side[:, 0] > 0

    def inside(self, point):
        """Solids that run into each other count as one, and it may be all inside out."""
        far, out = self.hits(point)
        return int(out[far > 0].sum()) * 2 != int((far > 0).sum())


def room(shape, at, way):
    """How far one can go from a point on the surface into the solid."""
    far, _ = Rays(shape, way).hits(at)
    return float(min(far[far > 0.02] - 0.02, default=0.0))
