"""Soft shapes as distance fields: pieces that flow into each other, and the mesh around them.

    points, faces = mesh(lambda P: near(pieces, P), low, high, 1.2)

A field takes (N, 3) places and returns their distances to the surface in millimeters, negative inside.
"""

from dataclasses import dataclass
from typing import Callable

import numpy as np

F = np.float32


def smin(a, b, k):
    """The smaller of two distances. Where they differ by less than k, the shapes flow into each other."""
    if not np.any(k):
        return np.minimum(a, b)
    h = np.maximum(k - np.abs(a - b), 0) / k
    return np.minimum(a, b) - h * h * k * F(0.25)


def smax(a, b, k):
    return -smin(-a, -b, k)


def unit(v):
    v = np.asarray(v, float)
    return v / np.maximum(np.linalg.norm(v, axis=-1, keepdims=True), 1e-9)


@dataclass
class Piece:
    """A distance function with a ball around its shape. Far from this ball, the function needn't be
    calculated."""

    f: Callable
    c: np.ndarray
    r: float
    bone: str = ''
    k: float = 3.0
    """How softly the piece joins the pieces before it."""


def near(pieces, P, grow=0.0):
    P = np.asarray(P, F)
    d = np.full(len(P), F(1e3))
    for p in pieces:
        low = np.sqrt(((P - p.c.astype(F)) ** 2).sum(1)) - F(p.r)
        k = F(p.k)
        at = np.nonzero(low < np.minimum(d + k, 9 + k))[0]
        d2 = np.minimum(d, np.maximum(low, 4))
        if len(at):
            d2[at] = smin(d[at], p.f(P[at]).astype(F), k)
        d = d2
    return d - F(grow)


def ellipsoid(c, r, turn=None, **how):
    """`turn`: a matrix whose rows are the ellipsoid's own axes."""
    c, r = np.asarray(c, F), np.asarray(r, F)
    R = None if turn is None else np.asarray(turn, F)

    def f(P):
        q = P - c
        if R is not None:
            q = q @ R.T
        a = np.sqrt(((q / r) ** 2).sum(1)) + F(1e-6)
        b = np.sqrt(((q / r**2) ** 2).sum(1)) + F(1e-6)
        return a * (a - 1) / b

    return Piece(f, c, float(r.max()), **how)


def limb(a, b, radii, flat=1.0, across=None, **how):
    """A tube from a to b. Its radii are spread evenly along it. `flat` squeezes it along `across`."""
    a, b = np.asarray(a, F), np.asarray(b, F)
    ab = b - a
    ll = float(ab @ ab)
    radii = np.asarray(radii, float)
    fine = smooth_curve(radii, 33).astype(F)
    w = None if across is None else np.asarray(across, F)

    def f(P):
        q = P - a
        t = np.clip(q @ ab / F(ll), 0, 1)
        q = q - t[:, None] * ab
        if w is not None:
            q = q + ((q @ w) * F(1 / flat - 1))[:, None] * w
        u = t * 32
        i = np.minimum(u.astype(int), 31)
        r = fine[i] + (fine[i + 1] - fine[i]) * (u - i)
        return np.sqrt((q * q).sum(1)) - r

    return Piece(f, (a + b) / 2, ll**0.5 / 2 + float(radii.max()), **how)


def smooth_curve(rows, n):
    """A smooth line through evenly spaced values (Catmull-Rom)."""
    rows = np.asarray(rows, float)
    if len(rows) == 1:
        return np.repeat(rows, n, 0)
    u = np.linspace(0, len(rows) - 1, n)
    i = np.minimum(u.astype(int), len(rows) - 2)
    t = u - i
    if rows.ndim > 1:
        t = t[:, None]
    pad = np.concatenate([[2 * rows[0] - rows[1]], rows, [2 * rows[-1] - rows[-2]]])
    a, b, c, d = (pad[i + j] for j in range(4))
    return b + t * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a))) / 2


def rings(rows, power=2.4, **how):
    """A body made of rings (z, half width, half depth, y), from the lowest up."""
    rows = np.asarray(rows, float)
    z0, z1 = rows[0, 0], rows[-1, 0]
    zs = np.linspace(z0, z1, 161)
    # The rings have unequal distances. So first smooth them by their numbers, then look up by z.
    fine = smooth_curve(rows, 401)
    table = np.stack(
        [np.interp(zs, np.maximum.accumulate(fine[:, 0]), fine[:, i]) for i in (1, 2, 3)], 1
    ).astype(F)

    def f(P):
        u = np.clip((P[:, 2] - F(z0)) * F(160 / (z1 - z0)), 0, 159.99)
        i = u.astype(int)
        w, d, y = (table[i] + (table[i + 1] - table[i]) * (u - i)[:, None]).T
        x, v = np.abs(P[:, 0]), np.abs(P[:, 1] - y)
        g = ((x / w) ** F(power) + (v / d) ** F(power)) ** F(1 / power) + F(1e-6)
        side = np.sqrt(x * x + v * v) * (1 - 1 / g)
        side = np.where(g < 0.3, -np.minimum(w, d) * (1 - g), side)
        over = np.maximum(F(z0) - P[:, 2], P[:, 2] - F(z1))
        return smax(side, over, F(3))

    c = np.array([0, rows[:, 3].mean(), (z0 + z1) / 2])
    return Piece(f, c, float(np.hypot((z1 - z0) / 2, rows[:, 1].max() + 3)), **how)


EDGES = [(0, 1), (2, 3), (4, 5), (6, 7), (0, 2), (1, 3), (4, 6), (5, 7), (0, 4), (1, 5), (2, 6), (3, 7)]
CORNERS = np.array([(i & 1, i >> 1 & 1, i >> 2 & 1) for i in range(8)])


def mesh(f, low, high, step, polish=3, mirror=False):
    """Quads around the zero level of a field. The mesh is closed, and no edge is shared by more than two faces.

    `mirror`: the field is the same on both sides of x = 0, which halves the work.
    """
    low, high = np.asarray(low, float), np.asarray(high, float)
    if mirror:
        half = np.ceil(max(high[0], -low[0]) / step / 4) * 4 + 0.5
        low = np.array([-half * step, low[1], low[2]])
        n = np.array([int(2 * half + 1), 0, 0])
        n[1:] = np.ceil((high - low)[1:] / step).astype(int) + 2
    else:
        n = np.ceil((high - low) / step).astype(int) + 2
    n4 = -(-n // 4)
    V = lattice(f, low, step, n4, mirror and n[0])
    V = V[: n[0], : n[1], : n[2]]
    V[0] = V[-1] = 9
    V[:, 0] = V[:, -1] = 9
    V[:, :, 0] = V[:, :, -1] = 9
    no_checkers(V)
    points, faces = nets(V)
    points = points * step + low
    for _ in range(polish):
        points = average(points, faces)
    return settle(f, points, step), faces


def lattice(f, low, step, n4, width):
    """The field's values on a grid. Only blocks near the surface are calculated in detail."""
    B = 4
    gx = np.arange(n4[0])
    if width:
        # Only calculate blocks that reach x >= 0. The others are their mirror images.
        gx = gx[(gx * B + B - 1) * step + low[0] >= -0.01]
    g = np.stack(np.meshgrid(gx, np.arange(n4[1]), np.arange(n4[2]), indexing='ij'), -1).reshape(-1, 3)
    mid = f(low + (g * B + (B - 1) / 2) * step)
    V = np.full(n4 * B, 9, F)
    W = V.reshape(n4[0], B, n4[1], B, n4[2], B)
    inside = g[mid < 0]
    W[inside[:, 0], :, inside[:, 1], :, inside[:, 2], :] = -9
    g = g[np.abs(mid) < step * B * 1.25]
    o = np.stack(np.meshgrid(*[np.arange(B)] * 3, indexing='ij'), -1).reshape(-1, 3)
    at = (g[:, None] * B + o).reshape(-1, 3)
    V[at[:, 0], at[:, 1], at[:, 2]] = f(low + at * step)
    if width:
        h = width // 2
        V[:h] = V[width - h : width][::-1]
    return V


def no_checkers(V):
    """Changes squares of the grid whose corners are inside, outside, inside, outside. Four faces would share one
    edge there."""
    for _ in range(30):
        S = V < 0
        found = False
        for a, b in ((0, 1), (1, 2), (0, 2)):
            s = [[slice(None)] * 3 for _ in range(4)]
            for i, (p, q) in enumerate(((0, 0), (1, 0), (1, 1), (0, 1))):
                s[i][a] = slice(1, None) if p else slice(None, -1)
                s[i][b] = slice(1, None) if q else slice(None, -1)
            s = [tuple(x) for x in s]
            bad = (S[s[0]] == S[s[2]]) & (S[s[1]] == S[s[3]]) & (S[s[0]] != S[s[1]])
            at = np.argwhere(bad)
            if not len(at):
                continue
            found = True
            for i in (0, 1):
                p = at.copy()
                if i:
                    p[:, a] += 1
                v = V[p[:, 0], p[:, 1], p[:, 2]]
                p = p[v >= 0]
                V[p[:, 0], p[:, 1], p[:, 2]] = -0.01
        if not found:
            return


def nets(V):
    S = V < 0
    n = np.array(V.shape)
    count = np.zeros(n - 1, np.int8)
    for o in CORNERS:
        count += S[o[0] : o[0] + n[0] - 1, o[1] : o[1] + n[1] - 1, o[2] : o[2] + n[2] - 1]
    cell = np.argwhere((count > 0) & (count < 8))
    number = np.full(n - 1, -1)
    number[tuple(cell.T)] = np.arange(len(cell))
    at = cell[:, None] + CORNERS
    v = V[at[..., 0], at[..., 1], at[..., 2]]
    total, crossings = np.zeros((len(cell), 3)), np.zeros(len(cell))
    for a, b in EDGES:
        cut = (v[:, a] < 0) != (v[:, b] < 0)
        t = np.where(cut, v[:, a] / np.where(cut, v[:, a] - v[:, b], 1), 0)
        total += cut[:, None] * (CORNERS[a] + t[:, None] * (CORNERS[b] - CORNERS[a]))
        crossings += cut
    points = cell + total / crossings[:, None]
    faces = []
    for a in range(3):
        b, c = (a + 1) % 3, (a + 2) % 3
        lo, hi = [slice(None)] * 3, [slice(None)] * 3
        lo[a], hi[a] = slice(None, -1), slice(1, None)
        cut = S[tuple(lo)] != S[tuple(hi)]
        e = np.argwhere(cut)
        e = e[(e[:, b] > 0) & (e[:, c] > 0) & (e[:, b] < n[b] - 1) & (e[:, c] < n[c] - 1)]
        q = np.repeat(e[:, None], 4, 1)
        q[:, 0, b] -= 1
        q[:, 0, c] -= 1
        q[:, 1, c] -= 1
        q[:, 3, b] -= 1
        q = number[q[..., 0], q[..., 1], q[..., 2]]
        out = S[tuple(e.T)]
        faces.append(np.where(out[:, None], q, q[:, ::-1]))
    return points, np.concatenate(faces)


def average(points, faces, share=0.5):
    n = len(points)
    a = faces.ravel()
    b = np.roll(faces, -1, 1).ravel()
    count = np.bincount(a, minlength=n) + np.bincount(b, minlength=n)
    mean = (
        np.stack([np.bincount(a, points[b, i], n) + np.bincount(b, points[a, i], n) for i in range(3)], 1)
        / np.maximum(count, 1)[:, None]
    )
    return points + (mean - points) * share


def slope(f, P, e=0.25):
    """Unit vectors that point out of the surface."""
    k = np.array([(1, -1, -1), (-1, -1, 1), (-1, 1, -1), (1, 1, 1)], float)
    d = f((P[:, None] + e * k).reshape(-1, 3)).reshape(-1, 4)
    return unit(d @ k)


def settle(f, P, most):
    """Moves points onto the surface, but not farther than `most`."""
    return P - slope(f, P) * np.clip(f(P), -most, most)[:, None]


def trace(f, P, way, far=80.0):
    """Where rays from P first hit the surface."""
    P = np.array(P, float)
    way = unit(way)
    gone = np.zeros(len(P))
    for _ in range(48):
        d = f(P)
        d = np.where(gone > far, 0, d)
        P = P + way * (d * 0.85)[:, None]
        gone += d
    return P
