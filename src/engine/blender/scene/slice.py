"""Cuts solids in two along a plane; both halves get the same lid, so they stay closed and fit together."""

import numpy as np
from mathutils import Matrix, Vector
from mathutils.geometry import delaunay_2d_cdt

from . import shapes, solid, surface


def frame(at, normal):
    """A place whose z looks along the normal."""
    turn = np.array(Vector(normal).to_track_quat('Z', 'Y').to_matrix())
    m = np.eye(4)
    m[:3, :3], m[:3, 3] = turn, at
    return m


def halves(shape, at, normal):
    """What lies below and above the plane; either may be empty. Works piece by piece, each with its colour."""
    place = frame(at, normal)
    local = shape.moved(np.linalg.inv(place))
    low, high = [], []
    for piece in solid.pieces(local):
        z = piece.points[:, 2]
        if z.max() <= 1e-4:
            low.append(piece)
        elif z.min() >= -1e-4:
            high.append(piece)
        else:
            a, b = _cut(piece)
            low.append(a)
            high.append(b)
    nothing = shape.faces_kept(np.zeros(len(shape.sizes), bool))
    return [surface.merged(part).moved(place) if part else nothing for part in (low, high)]


def _cut(piece):
    t, owner = piece.triangles()
    colors = piece.colors[owner]
    p = piece.points.copy()
    # No point may lie on the plane: the cut then always runs through edges.
    p[np.abs(p[:, 2]) < 2e-5, 2] = 2e-5
    up = p[:, 2] > 0
    n = up[t].sum(1)
    through = (n == 1) | (n == 2)
    lone = np.where(n[through] == 1, up[t[through]].argmax(1), (~up[t[through]]).argmax(1))
    x, y, z = (t[through][np.arange(through.sum()), (lone + i) % 3] for i in range(3))
    above = up[x]
    pairs = np.sort(np.concatenate([np.stack([x, y], 1), np.stack([x, z], 1)]), 1)
    key, which = np.unique(pairs[:, 0].astype(np.int64) * len(p) + pairs[:, 1], return_inverse=True)
    a, b = p[key // len(p)], p[key % len(p)]
    new = a + (b - a) * (a[:, 2] / (a[:, 2] - b[:, 2]))[:, None]
    new[:, 2] = 0
    xy, xz = which[: len(x)] + len(p), which[len(x) :] + len(p)
    points = np.concatenate([p, new])
    tip = np.stack([x, xy, xz], 1)
    rest = np.concatenate([np.stack([xy, y, z], 1), np.stack([xy, z, xz], 1)])
    mine = colors[through]
    border = np.where(above[:, None], np.stack([xy, xz], 1), np.stack([xz, xy], 1))
    lid = _lid(new, border - len(p)) + len(p)
    lid_color = np.bincount(mine).argmax()
    out = []
    for side in (False, True):
        other = np.tile(above != side, 2)
        faces = [t[n == 3 * side], tip[above == side], rest[other], lid[:, ::-1] if side else lid]
        tint = [colors[n == 3 * side], mine[above == side], np.tile(mine, 2)[other]]
        tint.append(np.full(len(lid), lid_color))
        out.append(surface.from_triangles(points, np.concatenate(faces), np.concatenate(tint)).welded(1e-5))
    full = piece.volume()
    if any(s.open_edges() for s in out) or abs(sum(s.volume() for s in out) - full) > 1e-3 * abs(full):
        return _sturdy(piece)
    return out


def _lid(points, edges):
    """Triangles that fill the outline, looking up. `edges` run with the solid on their left, seen from above."""
    flat = points[:, :2]
    grid = np.round(flat / 1e-5).astype(np.int64)
    _, first, same = np.unique(grid, axis=0, return_index=True, return_inverse=True)
    same = same.reshape(-1)
    edges = same[edges]
    edges = edges[edges[:, 0] != edges[:, 1]]
    spots = flat[first]
    middle = (spots.min(0) + spots.max(0)) / 2
    got, _, t, origin, _, _ = delaunay_2d_cdt(
        [Vector(v) for v in spots - middle], edges.tolist(), [], 0, 1e-6, True
    )
    t = np.array([f for f in t if len(f) == 3], int).reshape(-1, 3)
    back = np.array([o[0] if o else -1 for o in origin])
    t = t[(back[t] >= 0).all(1)]
    t = back[t]
    a, b, c = (spots[t[:, i]] for i in range(3))
    turn = (b - a)[:, 0] * (c - a)[:, 1] - (b - a)[:, 1] * (c - a)[:, 0]
    t[turn < 0] = t[turn < 0][:, ::-1]
    middle = spots[t].mean(1)
    start, end = spots[edges[:, 0]], spots[edges[:, 1]]
    winding = np.zeros(len(t))
    for i in range(0, len(t), 2000):
        q = middle[i : i + 2000, None]
        side = (end - start)[:, 0] * (q[..., 1] - start[:, 1]) - (end - start)[:, 1] * (q[..., 0] - start[:, 0])
        rising = (start[:, 1] <= q[..., 1]) & (end[:, 1] > q[..., 1]) & (side > 0)
        falling = (start[:, 1] > q[..., 1]) & (end[:, 1] <= q[..., 1]) & (side < 0)
        winding[i : i + 2000] = rising.sum(1) - falling.sum(1)
    return first[t[winding != 0]]


def _sturdy(piece):
    """For surfaces that cross themselves."""
    low, high = piece.points.min(0) - 1, piece.points.max(0) + 1
    size = high - low
    out = []
    for z0, z1 in ((low[2], 0), (0, high[2])):
        block = shapes.box((size[0], size[1], z1 - z0))
        block.points += [*((low + high) / 2)[:2], z0]
        block.colors[:] = np.bincount(piece.colors).argmax()
        out.append(solid.pair(piece, block, 'intersect'))
    return out


def spots(lower, at, normal, most=2):
    """Where pegs fit on the cut face: [(place in the world, free radius)], widest first and well apart."""
    place = frame(at, normal)
    local = lower.moved(np.linalg.inv(place))
    t, _ = local.triangles()
    p = local.points
    t = t[(np.abs(p[t][:, :, 2]) < 1e-3).all(1)]
    if not len(t):
        return []
    a, b, c = (p[t[:, i], :2] for i in range(3))
    area = np.abs((b - a)[:, 0] * (c - a)[:, 1] - (b - a)[:, 1] * (c - a)[:, 0])
    edges = np.concatenate([t[:, [0, 1]], t[:, [1, 2]], t[:, [2, 0]]])
    key = np.sort(edges, 1) @ [len(p), 1]
    _, which, count = np.unique(key, return_inverse=True, return_counts=True)
    edges = edges[count[which.reshape(-1)] == 1]
    start, way = p[edges[:, 0], :2], p[edges[:, 1], :2] - p[edges[:, 0], :2]
    # A fixed seed: the same cut always gets the same pegs.
    luck = np.random.default_rng(1)
    pick = luck.choice(len(t), 900, p=area / area.sum())
    u, v = luck.random((2, 900, 1))
    over = u + v > 1
    u, v = np.where(over, 1 - u, u), np.where(over, 1 - v, v)
    q = np.concatenate([a[pick] + u * (b - a)[pick] + v * (c - a)[pick], (a + b + c) / 3])
    free = np.empty(len(q))
    for i in range(0, len(q), 500):
        d = q[i : i + 500, None] - start
        along = np.clip((d * way).sum(2) / np.maximum((way * way).sum(1), 1e-12), 0, 1)
        free[i : i + 500] = np.linalg.norm(d - along[..., None] * way, axis=2).min(1)
    out, worth = [], free.copy()
    for _ in range(most):
        i = int(worth.argmax())
        if worth[i] <= 0 or (out and worth[i] < 0.35 * out[0][1]):
            break
        out.append((place[:3, :3] @ [*q[i], 0] + place[:3, 3], float(free[i])))
        apart = np.linalg.norm(q - q[i], axis=1)
        # Far apart holds better against turning than a little more room.
        worth = np.where(apart > 2.2 * free[i], np.minimum(worth, free[i]) * (1 + apart / apart.max()), 0)
    return out
