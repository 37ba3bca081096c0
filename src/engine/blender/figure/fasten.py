"""Connects what would fall off a print. Pieces that float beside the figure get a small peg to what is nearest."""

import numpy as np
from mathutils.bvhtree import BVHTree

from . import solid
from .field import slope

THICK = 1.1
FAR = 14
"""Length of the longest peg in mm. Something that floats farther away is meant to float, like a halo."""
IN = 2.8
"""How deep a peg goes in, in mm. It has to be this deep because covered skin is moved inwards, see
tuck.py."""
RIGID = ('hand', 'fing', 'tip', 'thumb')


def fastened(fig, bits):
    """Returns the parts of a garment with the pegs that they need. Something in the hand is held by the hand,
    and its pieces by each other."""
    pieces = [(c, part, how) for c, s, how in bits for part in apart(s)]
    trees = [BVHTree.FromPolygons(np.asarray(p).tolist(), quads(f)) for _, (p, f), _ in pieces]
    depth = [np.asarray(fig.field(p)) for _, (p, _), _ in pieces]
    held = any(how.startswith(RIGID) for _, _, how in pieces)
    biggest = max(range(len(pieces)), key=lambda i: np.prod(np.ptp(pieces[i][1][0], axis=0)), default=0)
    firm = [i for i in range(len(pieces)) if (i == biggest if held else depth[i].min() < -0.1)]
    loose = [i for i in range(len(pieces)) if i not in firm]
    out = []
    while loose:
        grown = [i for i in loose if any(touch(pieces, trees, i, k) for k in firm)]
        if grown:
            firm += grown
            loose = [i for i in loose if i not in grown]
            continue
        # Connect the nearest piece first, because other pieces may hang on it.
        ways = [nearest(fig, pieces, trees, depth, i, firm, held) for i in loose]
        k = int(np.argmin([w[0] for w in ways]))
        far, a, b = ways[k]
        i = loose.pop(k)
        firm.append(i)
        if far < FAR:
            way = (b - a) / max(np.linalg.norm(b - a), 1e-9)
            color, _, how = pieces[i]
            out.append((color, solid.sweep([a - way * 0.9, b + way * IN], THICK, 10), how))
    return [*bits, *out]


def apart(s):
    """Splits a solid into its separate pieces."""
    from scene.surface import linked

    p, f = np.asarray(s[0], float), np.asarray(s[1])
    label = linked(len(p), f.ravel(), np.roll(f, -1, 1).ravel())[f[:, 0]]
    out = []
    for k in np.unique(label):
        used, faces = np.unique(f[label == k], return_inverse=True)
        out.append((p[used], faces.reshape(-1, f.shape[1])))
    return out


def quads(f):
    return [row[:3] if len(row) == 4 and row[2] == row[3] else row for row in np.asarray(f).tolist()]


def touch(pieces, trees, i, k):
    a, b = pieces[i][1][0], pieces[k][1][0]
    if (a.min(0) > b.max(0)).any() or (b.min(0) > a.max(0)).any():
        return False
    if trees[i].overlap(trees[k]):
        return True
    return inside(trees[k], a[0]) or inside(trees[i], b[0])


def inside(tree, p):
    at, normal, _, _ = tree.find_nearest(p.tolist())
    return at is not None and (np.array(at) - p) @ np.array(normal) > 0


def nearest(fig, pieces, trees, depth, i, firm, held):
    """How far a piece floats from the others, and from where to where the shortest peg goes."""
    p = pieces[i][1][0]
    best = (np.inf, p[0], p[0])
    if not held:
        k = int(depth[i].argmin())
        way = slope(fig.field, p[k : k + 1])[0]
        best = float(depth[i][k]), p[k], p[k] - way * depth[i][k]
    for k in firm:
        for q in p[:: max(1, len(p) // 150)]:
            at, _, _, far = trees[k].find_nearest(q.tolist(), best[0])
            if at is not None and far < best[0]:
                best = far, q, np.array(at)
    return best
