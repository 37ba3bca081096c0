"""Curved sheets of even thickness: armor, masks and anything else that follows a body.

plate('Chest', p.steel, lambda u, v: (x, y, z), 3)      # u and v run from 0 to 1, arrays in, arrays out
"""

import numpy as np

from .body import Body
from .heal import healed


def plate(name, color, surface, thick=3.0, across=40, up=24, tidy=True):
    """A sheet of even thickness. `surface(u, v)` returns its outer side; u runs counterclockwise as seen from
    above. The sheet thickens towards the inside.

    `tidy`: its lower and upper edges are level, so that it stands flat on the print bed.
    """
    u, v = np.meshgrid(np.linspace(0, 1, across + 1), np.linspace(0, 1, up + 1))
    at = lambda a, b: np.stack(np.broadcast_arrays(*surface(a, b)), -1).astype(float)
    out = at(u, v)
    e = 1e-3
    lo, hi = lambda q: np.maximum(q - e, 0), lambda q: np.minimum(q + e, 1)
    du, dv = at(hi(u), v) - at(lo(u), v), at(u, hi(v)) - at(u, lo(v))
    n = np.cross(du, dv)
    n /= np.maximum(np.linalg.norm(n, axis=2), 1e-12)[..., None]
    inner = out - n * thick
    if tidy:
        # Level both edges, because a sheet prints standing on one of them.
        inner[0, :, 2], inner[-1, :, 2] = out[0, :, 2], out[-1, :, 2]
    w = across + 1
    ring = np.concatenate([out, inner[:, ::-1]], 1)
    points = ring.reshape(-1, 3)
    m = 2 * w
    i, j = np.meshgrid(np.arange(up), np.arange(m), indexing='ij')
    i, j = i.ravel(), j.ravel()
    k = (j + 1) % m
    sides = np.stack([i * m + j, i * m + k, (i + 1) * m + k, (i + 1) * m + j], 1)
    q = np.arange(across)
    low = np.stack([q, m - 1 - q, m - 2 - q, q + 1], 1)
    faces = np.concatenate([sides, low, low[:, ::-1] + up * m])
    faces = np.concatenate([faces[:, [0, 1, 2]], faces[:, [0, 2, 3]]])
    body = Body(name, color, *healed(points, faces))
    if body.volume() < 0:
        body.faces = body.faces[:, ::-1]
    return body
