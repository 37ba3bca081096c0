"""Places bodies: moves, turns and bends them.

sign = stand(cake(...))                            # drawn lying down, now stands with its front to -y
door = stick(cake(...), lambda z: 30 - z / 8, z=20, angle=-90)    # bent onto a round wall
band = wrapped([(flowers, 0, 1.2, 'flowers')], colors, radius=30, z=10)   # all around a pot
"""

from dataclasses import replace

import numpy as np

from . import work
from .body import Body, extent, listed
from .cake import cake
from .heal import healed
from .plane import finer, loops


def each(bodies, f):
    return f(bodies) if isinstance(bodies, Body) else [f(b) for b in listed(bodies)]


def moved(bodies, x=0, y=0, z=0):
    return each(bodies, lambda b: b.moved(x, y, z))


def turned(bodies, axis, degrees, about=(0, 0, 0)):
    return each(bodies, lambda b: b.turned(axis, degrees, about))


def scaled(bodies, k):
    return each(bodies, lambda b: b.scaled(k))


def stand(bodies, x=0, y=0, z=0):
    """Stands up bodies that were drawn lying down (+y becomes up) and turns them to the front."""
    return each(bodies, lambda b: b.turned('x', 90).moved(x, y, z))


def on_plate(bodies):
    """Moves all bodies together so that their middle is at (0, 0) and their lowest point at z = 0."""
    low, high = extent(bodies)
    return moved(bodies, *(-(low + high)[:2] / 2), -low[2])


def grounded(bodies):
    """Flattens what reaches slightly below the print bed, such as slanted ends."""
    return [b.mapped(lambda q: np.column_stack([q[:, 0], q[:, 1], np.maximum(q[:, 2], 0)])) for b in bodies]


def split(body, longest):
    """Returns the same surface in smaller triangles, with edges up to `longest` mm, so that it can bend."""
    points, faces = body.points, body.triangles()
    for _ in range(12):
        n = len(points)
        a, b = faces, faces[:, [1, 2, 0]]
        key = np.minimum(a, b).astype(np.int64) * n + np.maximum(a, b)
        edges, at = np.unique(key, return_inverse=True)
        at = at.reshape(-1, 3)
        u, v = edges // n, edges % n
        cut = np.linalg.norm(points[u] - points[v], axis=1) > longest
        if not cut.any():
            break
        mid = np.full(len(edges), -1)
        mid[cut] = n + np.arange(cut.sum())
        points = np.concatenate([points, (points[u[cut]] + points[v[cut]]) / 2])
        out = []
        m, marks = mid[at], cut[at]
        count = marks.sum(1)
        out.append(faces[count == 0])
        f, k = faces[count == 3], m[count == 3]
        out += [np.stack([f[:, i], k[:, i], k[:, i - 1]], 1) for i in range(3)] + [k]
        for i in range(3):
            one = (count == 1) & marks[:, i]
            f, k = np.roll(faces[one], -i, 1), m[one, i]
            out += [np.stack([f[:, 0], k, f[:, 2]], 1), np.stack([k, f[:, 1], f[:, 2]], 1)]
            two = (count == 2) & ~marks[:, i - 1]
            f, k, q = np.roll(faces[two], -i, 1), m[two, i], m[two, (i + 1) % 3]
            out += [
                np.stack([k, f[:, 1], q], 1),
                np.stack([f[:, 0], k, q], 1),
                np.stack([f[:, 0], q, f[:, 2]], 1),
            ]
        faces = np.concatenate(out)
    return replace(body, points=points, faces=faces, glow=0.0, paint=None)


def stick(bodies, radius, z=0.0, angle=-90.0, sink=0.4):
    """Bends flat bodies (x right, y up, z out) onto a round wall; angle -90 is the front.

    `radius` is a number or a function of the height. The bodies sink into the wall by `sink` mm, so that no
    gap is left.
    """

    def bend(b):
        def f(p):
            high = p[:, 1] + z
            r = np.asarray(radius(high) if callable(radius) else radius, float) * np.ones(len(p))
            a = np.radians(angle) + p[:, 0] / r
            out = r + p[:, 2] - sink
            return np.column_stack([out * np.cos(a), out * np.sin(a), high])

        return split(b, 1.5).mapped(f)

    return each(bodies, bend)


def wrapped(layers, colors, radius, z=0.0, longest=1.5, angle=-90.0):
    """Rolls a stack of flat layers (see cake.py) around the z axis, for patterns on round walls. The regions'
    x runs around the axis, with x = 0 at `angle` (-90 is the front). Their y points up, and the heights of
    the layers point outwards from the radius.

    Once around is 2 * pi * radius, so rect(2 * pi * radius, h) covers the whole wall. Regions may cross the
    seam. For a wall that isn't round, pass (mean radius, function of angle and height that returns the
    radius).
    """
    mean, shape = radius if isinstance(radius, tuple) else (radius, None)
    low = min(work.box(l[0])[1] for l in layers if loops(l[0]))

    def ring(line):
        line = finer(line, longest)
        a, r = line[:, 0] / mean, mean + line[:, 1] - low
        # Seen from outside the ring, the drawing is mirrored, so its loops must run the other way.
        return np.column_stack([r * np.cos(a), r * np.sin(a)])[::-1]

    def roll(p):
        a = np.arctan2(p[:, 1], p[:, 0]) + np.radians(angle)
        high = np.hypot(p[:, 0], p[:, 1]) - mean + low + z
        r = (shape(a, high) if shape else mean) + p[:, 2]
        return np.column_stack([r * np.cos(a), r * np.sin(a), high])

    flat = cake([([ring(r) for r in loops(l[0])], *l[1:]) for l in layers], colors)
    out = []
    for b in flat:
        # The layers are built on a flat ring, where they rise upwards. On the standing wall they point
        # outwards. This doesn't mirror the bodies, so their faces keep looking outwards.
        b = split(b, longest * 1.4).mapped(roll)
        b.points, b.faces = healed(b.points, b.faces)
        if b.volume() < 0:
            b.faces = b.faces[:, ::-1]
        out.append(b)
    return out


def twisted(bodies, degrees, longest=2.0):
    """Twists bodies around the z axis by `degrees` per mm of height, for helical gears and twisted posts."""

    def turn(b):
        def f(p):
            a = np.radians(degrees) * p[:, 2]
            c, s = np.cos(a), np.sin(a)
            return np.column_stack([c * p[:, 0] - s * p[:, 1], s * p[:, 0] + c * p[:, 1], p[:, 2]])

        return split(b, longest).mapped(f)

    return each(bodies, turn)


def around(bodies, count, radius=0.0, start=0.0):
    """Returns copies in a circle, each turned to match its position."""
    bodies = listed(bodies)
    return [b.moved(radius).turned('z', start + 360 * i / count) for i in range(count) for b in bodies]


def row(parts, gap=6.0):
    """Puts several lists of bodies side by side on the print bed, for sets."""
    out, x = [], 0.0
    for bodies in parts:
        low, high = extent(bodies)
        out += moved(bodies, x - low[0], -(low[1] + high[1]) / 2, -low[2])
        x += high[0] - low[0] + gap
    return moved(out, -(x - gap) / 2)


def lit(bodies, strength=1.0):
    """Makes bodies glow like a lamp. For `show` only."""

    return each(bodies, lambda b: replace(b, glow=strength))


def way_to(body, other):
    """Returns the 4x4 matrix that moves `body` onto `other`, or None if they aren't the same shape."""
    a, b = body.points, other.points
    if len(a) != len(b) or body.name != other.name:
        return None
    middle, there = a.mean(0), b.mean(0)
    u, _, v = np.linalg.svd((a - middle).T @ (b - there))
    turn = (u @ np.diag([1, 1, np.sign(np.linalg.det(u @ v))]) @ v).T
    if np.abs((a - middle) @ turn.T + there - b).max() > 0.02:
        return None
    out = np.eye(4)
    out[:3, :3], out[:3, 3] = turn, there - turn @ middle
    return out
