"""Simulates a cloth that falls over a model. Blender's own simulation takes minutes and lets hair poke through.

The points of the cloth keep their distances from their neighbors, fall, and are pushed out of the model.
"""

import numpy as np
from mathutils import Vector
from mathutils.bvhtree import BVHTree
from scene import solid

STEPS, ROUNDS = 12, 5
"""Steps per frame, and how often each of them corrects the distances."""


def drape(model, side, wide, start, frames):
    """`model`: a surface about 1 in size, on the floor z = 0. Returns the (side², 3) points of each frame."""
    away = Field(solid.skin(model, 0.014))
    line = np.linspace(-wide / 2, wide / 2, side)
    x, y = np.meshgrid(line, line)
    p = np.stack([x, y, np.full_like(x, start)], 2)
    # Start with slight waves, because a perfectly flat sheet would stay flat when it hits the top.
    p[..., 2] += 0.004 * np.sin(7 * x + 2) * np.cos(6 * y)
    last, gap, t = p.copy(), wide / (side - 1), 1 / 24 / STEPS
    out = [p.reshape(-1, 3).copy()]
    for _ in range(frames - 1):
        for _ in range(STEPS):
            speed = (p - last) * 0.997
            last = p.copy()
            p = p + speed
            p[..., 2] -= 4.5 * t * t
            for _ in range(ROUNDS):
                for a, b, rest, stiff in pairs(p, gap):
                    way = b - a
                    long = np.linalg.norm(way, axis=2, keepdims=True)
                    move = way * (0.5 * stiff * (1 - rest / np.maximum(long, 1e-9)))
                    a += move
                    b -= move
            away.keep_out(p, last)
        out.append(p.reshape(-1, 3).copy())
    return out


def pairs(p, gap):
    """Yields neighboring points as views into the grid, in groups in which no point occurs twice."""
    for k in (0, 1):
        for rows, rest, stiff in ((1, gap, 1.0), (2, 2 * gap, 0.12)):
            for q in (p, p.swapaxes(0, 1)):
                # Take every second pair (or every second two pairs), so that they don't share points.
                first = q[k * rows :]
                n = (len(first) - rows) // (2 * rows) * 2 * rows
                for r in range(rows):
                    a, b = first[r : n + r + 1 : 2 * rows], first[r + rows :: 2 * rows]
                    m = min(len(a), len(b))
                    yield a[:m], b[:m], rest, stiff
        for left in (slice(None, -1), slice(1, None)):
            right = slice(1, None) if left == slice(None, -1) else slice(None, -1)
            a, b = p[k:-1:2, left], p[k + 1 :: 2, right]
            m = min(len(a), len(b))
            yield a[:m], b[:m], gap * 2**0.5, 0.5


class Field:
    """The distance from the model, on a grid."""

    MARGIN = 0.017

    def __init__(self, skin):
        t = skin.triangles()[0]
        tree = BVHTree.FromPolygons(skin.points.tolist(), t.tolist(), all_triangles=True)
        self.low = skin.points.min(0) - 0.08
        size = skin.points.max(0) + 0.08 - self.low
        self.step = float(size.max()) / 60
        self.count = np.ceil(size / self.step).astype(int) + 1
        values = []
        for i in np.ndindex(*self.count):
            spot = Vector(self.low + np.array(i) * self.step)
            near, normal, _, far = tree.find_nearest(spot)
            values.append(far if (spot - near).dot(normal) > 0 else -far)
        self.values = np.array(values).reshape(self.count)
        self.slope = np.stack(np.gradient(self.values, self.step), 3)

    def at(self, table, q):
        i = np.clip(q.astype(int), 0, self.count - 2)
        f = (q - i)[..., None] if table.ndim == 4 else q - i
        out = 0
        for corner in np.ndindex(2, 2, 2):
            share = np.prod([f[:, k] if corner[k] else 1 - f[:, k] for k in range(3)], 0)
            out = out + share * table[tuple((i + corner).T)]
        return out

    def keep_out(self, p, last):
        flat, old = p.reshape(-1, 3), last.reshape(-1, 3)
        q = (flat - self.low) / self.step
        near = np.flatnonzero(((q > 0) & (q < self.count - 1.001)).all(1))
        far = self.at(self.values, q[near])
        hit = far < self.MARGIN
        near, far = near[hit], far[hit]
        way = self.at(self.slope, q[near])
        way /= np.maximum(np.linalg.norm(way, axis=1, keepdims=True), 1e-6)
        flat[near] += way * (self.MARGIN - far)[:, None]
        # Slow down cloth that touches the model, or it would gradually slide off.
        old[near] += (flat[near] - old[near]) * 0.9
        under = flat[:, 2] < 0.004
        flat[under, 2] = 0.004
        old[under] += (flat[under] - old[under]) * 0.7
