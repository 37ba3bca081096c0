"""Repairs a mesh so that any slicer accepts it: merges equal points, drops faces without area, and separates
solids that touch along an edge."""

import numpy as np

GRID = 1e-4


def healed(points, faces):
    faces = np.asarray(faces)
    if faces.shape[1] == 4:
        faces = np.concatenate([faces[:, [0, 1, 2]], faces[:, [0, 2, 3]]])
    points = np.round(np.asarray(points, float) / GRID).astype(np.int64)
    low = points.min(0)
    a, b, c = (points - low).T
    key = (a << 42) | (b << 21) | c if (points.max(0) - low).max() < 1 << 21 else None
    if key is None:
        _, first, index = np.unique(points, axis=0, return_index=True, return_inverse=True)
    else:
        _, first, index = np.unique(key, return_index=True, return_inverse=True)
    points, faces = points[first] * GRID, index.ravel()[faces]
    faces = without_scraps(faces, len(points))
    points, faces = unpinched(points, faces)
    used, faces = renumbered(faces, len(points))
    return points[used], faces


def renumbered(corners, n):
    """Returns which of the n points are used, and the corners renumbered to match."""
    used = np.zeros(n, bool)
    used[corners] = True
    return np.flatnonzero(used), (np.cumsum(used, dtype=np.int32) - 1)[corners]


def without_scraps(faces, n):
    """Drops faces without area, and pairs of faces that lie back to back."""
    a, b, c = faces.T
    faces = faces[(a != b) & (b != c) & (c != a)]
    return np.delete(faces, doubles(faces, n)[0], 0)


def marks(n):
    """Returns a large random number for each point. Two faces have the same sum of these numbers only if they
    have the same corners."""
    return np.random.default_rng(1).integers(1 << 62, size=n)


def doubles(faces, n):
    """Finds faces that have the same corners as another face. Returns two lists of face numbers: pairs that
    lie back to back, which enclose nothing, and then those of the others that repeat a face."""
    key = marks(n)[faces].sum(1)
    order = np.argsort(key)
    double = np.nonzero(key[order][1:] == key[order][:-1])[0]
    groups = {}
    for i in double.tolist():
        groups.setdefault(int(key[order[i]]), set()).update((int(order[i]), int(order[i + 1])))
    opposed, repeated = [], []
    for group in groups.values():
        facing = {True: [], False: []}
        for f in sorted(group):
            ring = faces[f].tolist()
            first = ring.index(min(ring))
            facing[ring[first - 1] > ring[first + 1 - len(ring)]].append(f)
        pairs = min(map(len, facing.values()))
        opposed += facing[True][:pairs] + facing[False][:pairs]
        repeated += (facing[True][pairs:] + facing[False][pairs:])[1:]
    return opposed, repeated


def unpinched(points, faces):
    """Where solids touch along an edge or in a corner, gives each its own points, 0.01 mm apart."""
    n = len(points)
    a, b = faces.ravel(), faces[:, [1, 2, 0]].ravel()
    edge = np.minimum(a, b) * n + np.maximum(a, b)
    order = np.argsort(edge)
    starts = np.nonzero(np.diff(edge[order], prepend=-1))[0]
    counts = np.diff(np.append(starts, len(order)))
    crowded = np.nonzero(counts > 2)[0]
    if not len(crowded):
        return points, faces
    troubled = np.zeros(n, bool)
    first = order[starts[crowded]]
    troubled[a[first]] = troubled[b[first]] = True
    touching = np.nonzero(troubled[faces].any(1))[0]
    # Find the pairs of faces that continue into each other. At nearly all edges, exactly two faces meet; the
    # others go to `paired`.
    near = faces[touching]
    ahead = np.arange(near.size).reshape(-1, 3)[:, [1, 2, 0]].ravel()
    a, b = near.ravel(), near.ravel()[ahead]
    edge = np.minimum(a, b) * n + np.maximum(a, b)
    order = np.argsort(edge, kind='stable')
    order = order[(troubled[a] | troubled[b])[order]]
    starts = np.nonzero(np.diff(edge[order], prepend=-1))[0]
    counts = np.diff(np.append(starts, len(order)))
    two = starts[counts == 2]
    pairs = [np.stack([order[two], order[two + 1]], 1)]
    for i, count in zip(starts[counts > 2].tolist(), counts[counts > 2].tolist()):
        here = order[i : i + count]
        u, v = sorted((int(a[here[0]]), int(b[here[0]])))
        of = {int(touching[k // 3]): int(k) for k in here}
        sharing = [(int(touching[k // 3]), bool(a[k] < b[k])) for k in here]
        pairs.append(
            np.array([(of[f], of[g]) for f, g in paired(points, faces, u, v, sharing)], int).reshape(-1, 2)
        )
    one, other = np.concatenate(pairs).T
    turned = a[one] != a[other]
    label = linked(
        near.size,
        np.concatenate([one, ahead[one]]),
        np.concatenate([np.where(turned, ahead[other], other), np.where(turned, other, ahead[other])]),
    )
    # Connected faces around a point form a fan. Where a point has several fans, each fan gets its own point.
    at = np.nonzero(troubled[a])[0]
    fans, fan = np.unique(label[at], return_inverse=True)
    spot = a[fans]
    several = np.bincount(spot, minlength=n)[spot] > 1
    size = np.bincount(fan)
    middle = points[near].mean(1)[at // 3]
    way = np.stack([np.bincount(fan, axis) for axis in middle.T], 1) / size[:, None] - points[spot]
    way[:, 2] = 0
    long = np.linalg.norm(way, axis=1)
    moved = points[spot] + way * (np.minimum(0.006, long / 3) / np.maximum(long, 1e-9))[:, None]
    # Number the new points of one place in a row.
    _, first, index = np.unique(spot, return_index=True, return_inverse=True)
    row = np.argsort(first[index], kind='stable')
    row = row[several[row]]
    new = spot.copy()
    new[row] = n + np.arange(len(row))
    corners = near.ravel()
    corners[at] = new[fan]
    faces = faces.copy()
    faces[touching] = corners.reshape(-1, 3)
    return np.concatenate([points, moved[row]]), faces


def linked(count, a, b):
    """Returns a label for each of `count` things. Things connected by the pairs (a, b), directly or through
    others, get the same label."""
    label = np.arange(count)
    while True:
        first, second = label[a], label[b]
        apart = first != second
        if not apart.any():
            return label
        a, b, first, second = a[apart], b[apart], first[apart], second[apart]
        # Whole groups merge at their first members, so a few rounds are enough.
        np.minimum.at(label, np.maximum(first, second), np.minimum(first, second))
        while (label[label] != label).any():
            label = label[label]


def paired(points, faces, u, v, sharing):
    """Returns pairs of the faces that meet at the edge u-v. The two faces of a pair have solid material
    between them."""
    if len(sharing) == 2:
        return [(sharing[0][0], sharing[1][0])]
    if len(sharing) % 2:
        # An odd number of faces means a wall inside a solid. Keep all connected: separated, one side would be
        # left open, and slicers drop an open part.
        return [(sharing[0][0], f) for f, _ in sharing[1:]]
    axis = points[v] - points[u]
    axis = axis / max(np.linalg.norm(axis), 1e-9)
    side = np.cross(axis, (1, 0, 0) if abs(axis[0]) < 0.8 else (0, 1, 0))
    up = np.cross(axis, side)
    row = []
    for f, forward in sharing:
        w = next(int(i) for i in faces[f] if i not in (u, v))
        out = points[w] - points[u]
        row.append((np.arctan2(out @ up, out @ side), f, forward))
    row.sort()
    ups = [i for i, r in enumerate(row) if not r[2]]
    pairs, free = [], set(range(len(row)))
    # Solid material lies clockwise of a face that runs along the edge, up to the next face that runs the
    # other way.
    for i in [i for i, r in enumerate(row) if r[2]]:
        for k in range(1, len(row)):
            j = (i - k) % len(row)
            if j in free and j in ups:
                pairs.append((row[i][1], row[j][1]))
                free -= {i, j}
                break
    return pairs
