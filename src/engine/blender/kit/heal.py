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
    troubled = set()
    for i in crowded.tolist():
        e = order[starts[i]]
        troubled |= {int(a[e]), int(b[e])}
    mask = np.zeros(n, bool)
    mask[list(troubled)] = True
    touching = np.nonzero(mask[faces].any(1))[0]
    around = {}
    for f in touching.tolist():
        x, y, z = faces[f].tolist()
        for u, v in ((x, y), (y, z), (z, x)):
            if u in troubled or v in troubled:
                around.setdefault((min(u, v), max(u, v)), []).append((f, u < v))
    parent = {}

    def find(x):
        while parent.setdefault(x, x) != x:
            parent[x] = parent[parent[x]]
            x = parent[x]
        return x

    for (u, v), sharing in around.items():
        for f, g in paired(points, faces, u, v, sharing):
            for w in (u, v):
                if w in troubled:
                    parent[find((f, w))] = find((g, w))
    groups = {}
    for f in touching.tolist():
        for w in faces[f].tolist():
            if w in troubled:
                groups.setdefault(w, {}).setdefault(find((f, w)), []).append(f)
    old, faces = faces, faces.copy()
    extra = []
    for w, fans in groups.items():
        if len(fans) < 2:
            continue
        for fan in fans.values():
            new = n + len(extra)
            way = points[old[fan]].mean((0, 1)) - points[w]
            way[2] = 0
            long = np.linalg.norm(way)
            extra.append(points[w] + way / max(long, 1e-9) * min(0.006, long / 3))
            for f in fan:
                faces[f][old[f] == w] = new
    if extra:
        points = np.concatenate([points, extra])
    return points, faces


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
