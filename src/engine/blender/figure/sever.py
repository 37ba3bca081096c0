"""Takes a limb off a surface along a plane. The plane only cuts that limb."""

import numpy as np
from mathutils.geometry import tessellate_polygon

from scene.surface import from_triangles


def severed(surface, share, at, normal, sunk=0.0):
    """Returns (rest, limb), both closed, or None if the plane also runs through the body.

    `share`: how much each point belongs to the limb, from 0 to 1. `sunk`: how far the cut faces are moved back from
    the plane.
    """
    P = surface.points
    T, owner = surface.triangles()
    color = surface.colors[owner]
    side = (P - at) @ normal
    out = side > 0
    label = grouped(len(P), T, out)
    limb = np.zeros(len(P), bool)
    for k in np.unique(label[out]):
        own = label == k
        if np.mean(share[own]) > 0.5:
            # Too many of these points belong elsewhere: the plane still goes through the body.
            if np.mean(share[own] < 0.4) > 0.06:
                return None
            limb |= own
    if not limb.any():
        return None
    inside = limb[T]
    count = inside.sum(1)
    keep, off = T[count == 0], T[count == 3]
    mixed = (count == 1) | (count == 2)
    made, new, ends = {}, [], []

    def crossing(a, b):
        key = (a, b) if a < b else (b, a)
        if key not in made:
            t = side[a] / (side[a] - side[b])
            made[key] = len(P) + len(new)
            new.append(P[a] + (P[b] - P[a]) * np.clip(t, 0.001, 0.999))
        return made[key]

    rest_t, limb_t, rest_c, limb_c = [], [], [], []
    for tri, c in zip(T[mixed].tolist(), color[mixed].tolist()):
        flags = [bool(limb[i]) for i in tri]
        corner = flags.index(True) if sum(flags) == 1 else flags.index(False)
        a, b, d = tri[corner], tri[(corner + 1) % 3], tri[(corner + 2) % 3]
        p, q = crossing(a, b), crossing(a, d)
        tip, stump = [(a, p, q)], [(p, b, d), (p, d, q)]
        if flags[corner]:
            limb_t += tip
            rest_t += stump
            ends.append((p, q))
        else:
            rest_t += tip
            limb_t += stump
            ends.append((q, p))
        limb_c += [c] * (1 if flags[corner] else 2)
        rest_c += [c] * (2 if flags[corner] else 1)
    points = np.concatenate([P, np.array(new).reshape(-1, 3)])
    main = int(np.bincount(limb_c).argmax()) if limb_c else int(color[count == 3][0])
    caps = covers(points, ends)
    rest = np.concatenate([keep, np.array(rest_t, int).reshape(-1, 3), caps])
    cut_off = np.concatenate([off, np.array(limb_t, int).reshape(-1, 3), caps[:, ::-1]])
    colors = [
        np.concatenate([color[count == 0], np.array(rest_c, int), np.full(len(caps), main)]),
        np.concatenate([color[count == 3], np.array(limb_c, int), np.full(len(caps), main)]),
    ]
    cut = np.arange(len(points))[:, None] >= len(P)
    moved = [points + cut * way * sunk * normal for way in (-1, 1)]
    return tuple(compact(p, t, c) for p, t, c in zip(moved, (rest, cut_off), colors))


def grouped(n, T, out):
    """A number for each point. Points that are connected on the limb's side have the same number."""
    label = np.arange(n)
    a, b = T.ravel(), T[:, [1, 2, 0]].ravel()
    ok = out[a] & out[b]
    a, b = a[ok], b[ok]
    while True:
        low = np.minimum(label[a], label[b])
        new = label.copy()
        np.minimum.at(new, a, low)
        np.minimum.at(new, b, low)
        new = new[new]
        if (new == label).all():
            return label
        label = new


def covers(points, ends):
    """Faces that close the openings which the cut has left. They look along the limb."""
    ahead = dict(ends)
    out = []
    while ahead:
        first, at = ahead.popitem()
        ring = [first]
        while at != first and at in ahead:
            ring.append(at)
            at = ahead.pop(at)
        if len(ring) < 3:
            continue
        flat = points[ring]
        want = np.cross(flat - flat[0], np.roll(flat, -1, 0) - flat[0]).sum(0)
        for t in tessellate_polygon([flat.tolist()]):
            a, b, c = flat[list(t)]
            t = t if np.cross(b - a, c - a) @ want >= 0 else t[::-1]
            out.append([ring[i] for i in t])
    return np.array(out, int).reshape(-1, 3)


def compact(points, triangles, colors):
    used, t = np.unique(triangles, return_inverse=True)
    return from_triangles(points[used], t.reshape(-1, 3), colors)
