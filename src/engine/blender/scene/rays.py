"""Parallel lines through a surface. They show whether a point lies in the solid, and how thick the solid is there.
Unlike a search tree they are ready quickly, even with a million faces."""

import numpy as np
from mathutils import Vector

SLANTED = (0.5377, 0.3121, 0.7832)
"""This direction is parallel to no edge of anything built straight."""


class Rays:
    def __init__(self, shape, way=SLANTED, at=None):
        """`at`: the only points that will be asked about. This makes a large mesh ready much sooner."""
        self.turn = np.array(Vector(way).to_track_quat('Z', 'Y').to_matrix())
        if at is not None:
            shape = shape.faces_kept(~self.missed(shape, at))
        corners = (shape.points @ self.turn)[shape.triangles()[0]]
        self.corners = corners
        self.low, self.high = corners[..., :2].min(1).T.copy(), corners[..., :2].max(1).T.copy()

    def missed(self, shape, at):
        """Flags the faces that no line through these points can hit."""
        flat, spots = (shape.points @ self.turn)[:, :2], (at @ self.turn)[:, :2]
        beside = np.hstack([flat < spots.min(0), flat > spots.max(0)])
        return np.logical_and.reduceat(beside[shape.corners], shape.starts()).any(1)

    def hits(self, point):
        """Where the line through a point hits the surface: the distances, negative behind the point, and whether the
        outside of the surface looks ahead there."""
        x, y, z = np.asarray(point, float) @ self.turn
        near = (self.low[0] <= x) & (self.high[0] >= x) & (self.low[1] <= y) & (self.high[1] >= y)
        p = self.corners[near] - (x, y, z)
        q = p[:, [1, 2, 0]]
        side = p[..., 0] * q[..., 1] - p[..., 1] * q[..., 0]
        # Hits on an edge count, too. Lines through straight things run along many edges.
        whole = side.sum(1)
        hit = ((side >= 0).all(1) | (side <= 0).all(1)) & (whole != 0)
        p, side, whole = p[hit], side[hit], whole[hit]
        # Weigh the height of each corner by the size of the triangle opposite to it.
        return (p[..., 2] * side[:, [1, 2, 0]]).sum(1) / whole, whole > 0

    def inside(self, point):
        """True if the point is inside the solid. Solids that run into each other count as one. The whole surface may
        be inside out."""
        far, out = self.hits(point)
        return int(out[far > 0].sum()) * 2 != int((far > 0).sum())

    def room(self, at):
        """The distance from a point on the surface through the solid ahead. 0 if there is none."""
        far, out = self.hits(at)
        ahead = far > 0.02
        if int(out[ahead].sum()) * 2 == int(ahead.sum()):
            return 0.0
        return float(far[ahead].min())

    def through(self, at):
        """Like `room`, for solids that run into each other: the distance to the air behind all of them."""
        far, out = self.hits(at)
        order = np.argsort(far)
        far, out = far[order], out[order]
        ahead = far > 0.02
        # Count the solids from the far end, because there is air behind the last surface.
        layers = np.cumsum(np.where(out[ahead], 1, -1)[::-1])[::-1]
        end = np.append(layers, 0)[1:] <= 0
        return float(far[ahead][end].min(initial=np.inf))


def room(shape, at, way):
    return Rays(shape, way).room(at)
