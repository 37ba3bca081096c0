"""Soft shapes for animals, minis and rocks: distance fields that blend into each other, and the surface
around them.

    fox = blend(3, egg((0, 0, 12), (11, 9, 12)), rod((0, -6, 20), (0, -14, 17), 4, 2))
    body = skin('Fox', p.fur, above(fox), (-20, -20, 0), (20, 20, 40), 0.6)

A field is a function that takes (N, 3) points and returns their distance to the surface, negative inside. `step` is
the size of the finest detail: 0.5 to 0.8 mm for figures of 40 to 80 mm. Each color is a body of its own and stands
0.3 mm above the surface below it.
"""

import numpy as np

from .body import Body, scrapless
from .heal import healed

BLOCK = 8


def ball(at, radius):
    return lambda p: np.linalg.norm(p - at, axis=1) - radius


def egg(at, radii, turn=None):
    """An ellipsoid. `turn`: (3, 3) rotation matrix, see `turned`."""
    r = np.asarray(radii, float)

    def f(p):
        q = p - at
        if turn is not None:
            q = q @ turn
        k = np.linalg.norm(q / r, axis=1)
        return k * (k - 1) / np.maximum(np.linalg.norm(q / r**2, axis=1), 1e-9)

    return f


def turned(x=0, y=0, z=0):
    """Returns the matrix that rotates by x, y and z degrees around the three axes, in this order."""
    out = np.eye(3)
    for axis, deg in enumerate((x, y, z)):
        a, (i, j) = np.radians(deg), ((1, 2), (2, 0), (0, 1))[axis]
        m = np.eye(3)
        m[i, i] = m[j, j] = np.cos(a)
        m[i, j], m[j, i] = -np.sin(a), np.sin(a)
        out = m @ out
    return out


def rod(a, b, start, end=None):
    """A round bar from a to b. Its radius changes from `start` to `end`."""
    a, b = np.asarray(a, float), np.asarray(b, float)
    end = start if end is None else end

    def f(p):
        t = np.clip((p - a) @ (b - a) / max((b - a) @ (b - a), 1e-9), 0, 1)
        return np.linalg.norm(p - a - t[:, None] * (b - a), axis=1) - start - (end - start) * t

    return f


def chain(points, radii, melt=0.0):
    """Bars from point to point, for tails, arms and necks. `melt`: how far the bars blend into each other, in
    mm."""
    points = np.asarray(points, float)
    r = np.interp(
        np.linspace(0, 1, len(points)), np.linspace(0, 1, len(np.atleast_1d(radii))), np.atleast_1d(radii)
    )
    return blend(melt, *(rod(points[i], points[i + 1], r[i], r[i + 1]) for i in range(len(points) - 1)))


def cube(at, size, radius=1.0):
    half = np.asarray(size, float) / 2 - radius

    def f(p):
        q = np.abs(p - at) - half
        return np.linalg.norm(np.maximum(q, 0), axis=1) + np.minimum(q.max(1), 0) - radius

    return f


def blend(soft, *fields):
    """Joins fields. `soft`: how far they blend into each other, in mm (0: not at all)."""

    def f(p):
        d = fields[0](p)
        for g in fields[1:]:
            e = g(p)
            if soft > 0:
                h = np.maximum(soft - np.abs(d - e), 0)
                d = np.minimum(d, e) - h * h / (4 * soft)
            else:
                d = np.minimum(d, e)
        return d

    return f


def cut(field, *away, soft=0.0):
    def f(p):
        d = field(p)
        for g in away:
            e = -g(p)
            if soft > 0:
                h = np.maximum(soft - np.abs(d - e), 0)
                d = np.maximum(d, e) + h * h / (4 * soft)
            else:
                d = np.maximum(d, e)
        return d

    return f


def common(*fields):
    return lambda p: np.max([g(p) for g in fields], 0)


def patch(field, region, proud=0.45):
    """A belly, a muzzle or a marking in another color: the part of the surface inside `region`, raised by
    `proud` mm."""
    return cut(grown(field, proud), lambda p: -region(p), soft=1.2)


def above(field, z=0.0):
    """Cuts the field off flat below z, usually at the print bed."""
    return lambda p: np.maximum(field(p), z - p[:, 2])


def grown(field, by):
    return lambda p: field(p) - by


def mirrored(field):
    """The shape together with its mirror image (left and right swapped)."""
    return lambda p: np.minimum(field(p), field(p * (-1, 1, 1)))


def rough(field, deep, size, seed=1):
    """Makes the surface lumpy, like stone or bark. `size`: size of the lumps in mm."""
    rng = np.random.default_rng(seed)
    waves = rng.normal(size=(9, 3)) * 2.2 / size
    shift = rng.uniform(0, 7, 9)
    return lambda p: field(p) + deep / 3 * np.sin(p @ waves.T + shift).sum(1)


def skin(name, color, field, low, high, step=0.7):
    """Returns the field's surface as a body. The part outside the box from `low` to `high` is cut off."""
    low, high = np.asarray(low, float), np.asarray(high, float)
    # Put the print bed between two rows of samples, so that the foot comes out flat.
    low = low - step * np.array([1.5, 1.5, 1.5])
    blocks = np.maximum(np.ceil((high - low + 1.5 * step) / step / BLOCK), 1).astype(int)
    v = sampled(field, low, step, blocks)
    v = unchecked(v)
    first, faces = nets(v, low, step)
    points = first
    for _ in range(2):
        points = settled(field, points, faces, step)
    points = sharpened(field, points, faces, first, low, step)
    flat = np.abs(points[:, 2]) < 0.35 * step
    points[flat, 2] = 0
    return Body(name, color, *healed(points, faces))


def sampled(field, low, step, blocks):
    """Samples the field on a grid. All points of a block far from the surface get the same value, which saves
    most of the time."""
    centres = np.stack(np.meshgrid(*(np.arange(n) for n in blocks), indexing='ij'), 3).reshape(-1, 3)
    f = field(low + (centres + 0.5) * BLOCK * step)
    v = np.repeat(
        np.repeat(np.repeat(np.sign(f).reshape(blocks) * step * BLOCK, BLOCK, 0), BLOCK, 1), BLOCK, 2
    )
    near = centres[np.abs(f) < BLOCK * step * 1.2]
    if len(near):
        inner = np.stack(np.meshgrid(*[np.arange(BLOCK)] * 3, indexing='ij'), 3).reshape(-1, 3)
        at = (near[:, None] * BLOCK + inner).reshape(-1, 3)
        v[tuple(at.T)] = np.concatenate(
            [field(low + q * step) for q in np.array_split(at, len(at) // 200_000 + 1)]
        )
    for axis in range(3):
        for end in (0, -1):
            edge = [slice(None)] * 3
            edge[axis] = end
            v[tuple(edge)] = np.maximum(v[tuple(edge)], step * 0.1)
    return v


def unchecked(v):
    """Fills squares whose samples alternate between inside and outside like a chessboard. They would become
    edges with four faces."""
    for _ in range(20):
        s = v < 0
        found = False
        for axis in range(3):
            i, j = (k for k in range(3) if k != axis)

            def corner(a, b):
                cut_ = [slice(None)] * 3
                cut_[i] = slice(1, None) if a else slice(None, -1)
                cut_[j] = slice(1, None) if b else slice(None, -1)
                return tuple(cut_)

            a, b, c, d = (s[corner(*k)] for k in ((0, 0), (1, 0), (1, 1), (0, 1)))
            bad = (a == c) & (b == d) & (a != b)
            if bad.any():
                found = True
                view = v[corner(0, 0)]
                view[bad] = -np.abs(view[bad]) - 1e-3
                view = v[corner(1, 0)]
                view[bad] = -np.abs(view[bad]) - 1e-3
        if not found:
            break
    return v


def nets(v, low, step):
    """Returns one point for every cell that the surface crosses, and one face for every grid edge that it
    crosses."""
    s = v < 0
    shape = np.array(v.shape) - 1
    total = np.zeros((*shape, 3))
    count = np.zeros(shape)
    faces = []
    number = np.arange(np.prod(shape)).reshape(shape)
    for axis in range(3):
        a = np.moveaxis(v, axis, 0)
        sa = np.moveaxis(s, axis, 0)
        at = np.argwhere(sa[:-1] != sa[1:])
        x = a[tuple(at.T)]
        y = a[tuple((at + (1, 0, 0)).T)]
        t = x / (x - y)
        inward = sa[tuple(at.T)]
        i, j = (k for k in range(3) if k != axis)
        full = np.zeros((len(at), 3), int)
        full[:, axis], full[:, i], full[:, j] = at.T
        cross = full.astype(float)
        cross[:, axis] += t
        ok = (full[:, i] > 0) & (full[:, j] > 0) & (full[:, i] < shape[i]) & (full[:, j] < shape[j])
        ring = []
        for di, dj in ((0, 0), (1, 0), (1, 1), (0, 1)):
            cell = full.copy()
            cell[:, i] -= di
            cell[:, j] -= dj
            cell, c = cell[ok], cross[ok]
            np.add.at(total, tuple(cell.T), c)
            np.add.at(count, tuple(cell.T), 1)
            ring.append(number[tuple(cell.T)])
        quad = np.stack(ring, 1)
        turn = inward[ok] ^ (axis == 1)
        quad[~turn] = quad[~turn][:, ::-1]
        faces.append(quad)
    used = count > 0
    points = total[used] / count[used][:, None]
    rank = np.full(number.size, -1)
    rank[number[used]] = np.arange(len(points))
    return low + points * step, rank[np.concatenate(faces)]


def settled(field, points, faces, step):
    """Smooths the mesh, then moves its points back onto the surface."""
    total, count = np.zeros_like(points), np.zeros(len(points))
    for i in range(4):
        a, b = faces[:, i], faces[:, (i + 1) % 4]
        for k in range(3):
            total[:, k] += np.bincount(a, points[b, k], len(points))
        count += np.bincount(a, minlength=len(points))
    p = points + 0.5 * (total / np.maximum(count, 1)[:, None] - points)
    d = field(p)
    e = step * 0.2
    slope = np.stack([field(p + np.eye(3)[k] * e) - d for k in range(3)], 1) / e
    long = np.maximum((slope**2).sum(1), 0.25)
    move = -slope * (d / long)[:, None]
    size = np.linalg.norm(move, axis=1)
    return p + move * np.minimum(1, 0.6 * step / np.maximum(size, 1e-9))[:, None]


def sharpened(field, points, faces, first, low, step):
    """Moves points near a sharp edge onto that edge. Otherwise they would jump between the two faces, and the
    edge would look jagged."""
    edge = np.flatnonzero(bent(points, faces))
    if not len(edge):
        return points
    # Sample the surface around each of these points: its position and its normal.
    reach = 0.6 * step
    near = first[edge]
    cell = np.floor((near - low) / step) * step + low
    q = (near[:, None] + reach * PROBES).reshape(-1, 3)
    d = field(q)
    e = step * 0.05
    slope = np.stack([field(q + np.eye(3)[k] * e) - d for k in range(3)], 1) / e
    long = np.linalg.norm(slope, axis=1)
    n = slope / np.maximum(long, 1e-9)[:, None]
    q = q - n * (d / np.maximum(long, 0.3))[:, None]
    n, q = n.reshape(len(edge), -1, 3), q.reshape(len(edge), -1, 3)
    close = np.linalg.norm(q - near[:, None], axis=2) < 1.2 * step
    n = n * close[..., None]
    middle = (q * close[..., None]).sum(1) / np.maximum(close.sum(1), 1)[:, None]
    # The new point lies in all tangent planes at once. Along a straight edge, that leaves one direction free:
    # there it keeps its position.
    square = np.einsum('nki,nkj->nij', n, n)
    value, way = np.linalg.eigh(square)
    pull = np.einsum('nki,nk->ni', n, np.einsum('nki,nki->nk', n, q - middle[:, None]))
    share = np.where(value > 0.08 * value[:, -1:], 1 / np.maximum(value, 1e-9), 0)
    new = middle + np.einsum('nij,nj->ni', way, share * np.einsum('nij,ni->nj', way, pull))
    # A sharp edge may run through the next cell, which has no point of its own there. So a point may leave
    # its cell by half a step.
    wide, tight = (np.clip(new, cell - d * step, cell + (1 + d) * step) for d in (0.5, 0))
    out = points.copy()
    out[edge] = np.where((np.abs(field(wide)) < 0.25 * step)[:, None], wide, points[edge])
    folded = np.zeros(len(points), bool)
    folded[faces[np.einsum('ni,ni->n', facing(first, faces), facing(out, faces)) < 0.1]] = True
    folded = folded[edge]
    out[edge[folded]] = tight[folded]
    return out


PROBES = np.array([(x, y, z) for x in (-1, 1) for y in (-1, 1) for z in (-1, 1)]) / 3**0.5


def facing(points, faces):
    a, b, c, d = (points[faces[:, i]] for i in range(4))
    n = np.cross(c - a, d - b)
    return n / np.maximum(np.linalg.norm(n, axis=1), 1e-12)[:, None]


def bent(points, faces, least=0.9):
    """Returns which points touch a face whose normal differs from the average normal around that point."""
    n = facing(points, faces)
    total = np.stack([np.bincount(faces.ravel(), np.repeat(n[:, k], 4), len(points)) for k in range(3)], 1)
    total /= np.maximum(np.linalg.norm(total, axis=1), 1e-12)[:, None]
    agree = np.ones(len(points))
    np.minimum.at(agree, faces.ravel(), np.einsum('nki,ni->nk', total[faces], n).ravel())
    return agree < least


def whole(body, least=1.0):
    """Removes loose scraps and bubbles smaller than `least` mm³, which thin places can leave behind."""
    body = scrapless([body], least)[0]
    used, at = np.unique(body.faces, return_inverse=True)
    return Body(body.name, body.color, body.points[used], at.reshape(-1, 3))
