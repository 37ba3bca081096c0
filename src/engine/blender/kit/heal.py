"""Makes a surface sound for any slicer: points on a grid, no flat scraps, no solids that touch along an edge."""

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
        _, first, same = np.unique(points, axis=0, return_index=True, return_inverse=True)
    else:
        _, first, same = np.unique(key, return_index=True, return_inverse=True)
    points, faces = points[first] * GRID, same.ravel()[faces]
    faces = without_scraps(faces, len(points))
    points, faces = unpinched(points, faces)
    used, faces = renumbered(faces, len(points))
    return points[used], faces


def renumbered(corners, n):
    """Which of the n points are used, and the corners with these points' new numbers."""
    used = np.zeros(n, bool)
    used[corners] = True
    return np.flatnonzero(used), (np.cumsum(used, dtype=np.int32) - 1)[corners]


def without_scraps(faces, n):
    """Drops faces without area and pairs that lie on each other back to back."""
    a, b, c = faces.T
    faces = faces[(a != b) & (b != c) & (c != a)]
    return np.delete(faces, doubles(faces, n)[0], 0)


def marks(n):
    """A large random number for each point: only faces with the same corners have the same sum of them."""
    return np.random.default_rng(1).integers(1 << 62, size=n)


def doubles(faces, n):
    """Of faces with the same corners (all of as many): the numbers of pairs back to back, which hold nothing, and of those
    left over that look the same way as another."""
    key = marks(n)[faces].sum(1)
    order = np.argsort(key)
    double = np.nonzero(key[order][1:] == key[order][:-1])[0]
    groups = {}
    for i in double.tolist():
        groups.setdefault(int(key[order[i]]), set()).update((int(order[i]), int(order[i + 1])))
    gone, again = [], []
    for group in groups.values():
        ways = {True: [], False: []}
        for f in sorted(group):
            ring = faces[f].tolist()
            first = ring.index(min(ring))
            ways[ring[first - 1] > ring[first + 1 - len(ring)]].append(f)
        pairs = min(map(len, ways.values()))
        gone += ways[True][:pairs] + ways[False][:pairs]
        again += (ways[True][pairs:] + ways[False][pairs:])[1:]
    return gone, again


def unpinched(points, faces):
    """Where solids touch along an edge or in a corner, each gets its own points, 0.01 mm apart."""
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
    # The corners there, three a face, and those that go on into each other: at nearly all edges just two faces meet.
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
    # What is one at a point is a fan of faces; where there are several, each gets a point of its own.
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
    # Those of one point are numbered in a row.
    _, first, same = np.unique(spot, return_index=True, return_inverse=True)
    row = np.argsort(first[same], kind='stable')
    row = row[several[row]]
    new = spot.copy()
    new[row] = n + np.arange(len(row))
    corners = near.ravel()
    corners[at] = new[fan]
    faces = faces.copy()
    faces[touching] = corners.reshape(-1, 3)
    return np.concatenate([points, moved[row]]), faces


def linked(count, a, b):
    """Numbers that are the same for all things connected by pairs (a, b), directly or through others."""
    label = np.arange(count)
    while True:
        one, two = label[a], label[b]
        apart = one != two
        if not apart.any():
            return label
        a, b, one, two = a[apart], b[apart], one[apart], two[apart]
        # Whole groups join at their first members, so a few rounds do for any number.
        np.minimum.at(label, np.maximum(one, two), np.minimum(one, two))
        while (label[label] != label).any():
            label = label[label]


def paired(points, faces, u, v, sharing):
    """The faces at an edge two by two, those with solid between them together."""
    if len(sharing) == 2:
        return [(sharing[0][0], sharing[1][0])]
    if len(sharing) % 2:
        # A wall inside a solid: whichever side lost it would stand open, and slicers leave that side out.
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
    # Solid lies clockwise of a face that runs along the edge, up to the next one that runs back.
    for i in [i for i, r in enumerate(row) if r[2]]:
        for k in range(1, len(row)):
            j = (i - k) % len(row)
            if j in free and j in ups:
                pairs.append((row[i][1], row[j][1]))
                free -= {i, j}
                break
    return pairs
