"""Counts the separate pieces of a finished print and measures the gaps between pieces that should move."""

from itertools import combinations, permutations

import numpy as np
from kit.body import shells
from kit.place import way_to
from mathutils import Vector
from mathutils.bvhtree import BVHTree

NEAR = 0.8
JAMMED = 0.15
UP = Vector((0.0137, 0.0291, 0.9995))
# How far to pull a piece, in mm, to see whether something holds it.
REACH = 10.0
WAYS = [
    Vector(w).normalized() * s
    for w in ((1, 0, 0), (0, 1, 0), (0, 0, 1), (1, 1, 0), (1, -1, 0))
    for s in (1, -1)
]


class Solid:
    def __init__(self, triangles, name=''):
        flat = triangles.reshape(-1, 3)
        self.name = name
        self.corners = flat
        self.low, self.high = flat.min(0), flat.max(0)
        faces = np.arange(len(flat)).reshape(-1, 3)
        self.tree = BVHTree.FromPolygons(flat.tolist(), faces.tolist(), all_triangles=True)
        self.some = None

    def spots(self):
        """Returns the corners of the solid and the centers of its edges."""
        if self.some is None:
            t = self.corners.reshape(-1, 3, 3)
            both = np.concatenate([t, (t + np.roll(t, 1, 1)) / 2], 1)
            self.some = np.unique(np.round(both.reshape(-1, 3), 3), axis=0)
        return self.some

    def holds(self, point, way=UP):
        """Whether a point is inside the solid."""
        level = 0
        for _ in range(60):
            place, normal, *_ = self.tree.ray_cast(point, way)
            if place is None:
                break
            level += 1 if normal.dot(way) > 0 else -1
            point = place + way * 1e-4
        return level > 0

    def depth(self, other):
        """Returns how deep this solid reaches into another one, measured at corners and at random points on
        its faces."""
        low, high = np.maximum(self.low, other.low), np.minimum(self.high, other.high)
        if (high - low < JAMMED).any():
            return 0.0
        t = self.corners.reshape(-1, 3, 3)
        t = t[((t.max(1) > low) & (t.min(1) < high)).all(1)]
        area = np.linalg.norm(np.cross(t[:, 1] - t[:, 0], t[:, 2] - t[:, 0]), axis=1) + 1e-9
        rng = np.random.default_rng(5)
        weights = rng.dirichlet((1, 1, 1), 3000 if len(t) else 0)
        chosen = rng.choice(len(t), len(weights), p=area / area.sum()) if len(t) else []
        points = np.concatenate([self.spots(), np.einsum('ij,ijk->ik', weights, t[chosen])])
        points = points[((points > low) & (points < high)).all(1)]
        deep = 0.0
        for p in rng.permutation(points)[:600].tolist():
            far = other.tree.find_nearest(p)[3] or 0.0
            # A single ray may slip through between two faces, so three must agree.
            if far > max(deep, JAMMED) and all(other.holds(p, way) for way in (UP, UP.zxy, UP.yzx)):
                deep = far
        return deep

    def meets(self, other):
        return bool(self.tree.overlap(other.tree)) or any(
            a.holds(b.corners[0].tolist()) for a, b in ((self, other), (other, self))
        )

    def gap(self, other):
        """Returns the distance between two solids (at most NEAR) and where it is."""
        best, at = NEAR, None
        for a, b in ((self, other), (other, self)):
            some = a.spots()
            for p in some[((some > b.low - best) & (some < b.high + best)).all(1)].tolist():
                far = b.tree.find_nearest(p, best)[3]
                if far is not None and far < best:
                    best, at = far, p
                    if best < 0.02:
                        return best, at
        return best, at


class Groups:
    def __init__(self, n):
        self.parent = list(range(n))

    def find(self, i):
        while self.parent[i] != i:
            self.parent[i] = self.parent[self.parent[i]]
            i = self.parent[i]
        return i

    def join(self, i, j):
        self.parent[self.find(i)] = self.find(j)

    def all(self):
        found = {}
        for i in range(len(self.parent)):
            found.setdefault(self.find(i), []).append(i)
        return list(found.values())


def pieces(bodies):
    """Returns the separate pieces as lists of solids, and the gaps between those that are close: {(i, j):
    (mm, place)}."""
    solids = [Solid(t, b.name) for b in bodies for t in shells([b])]
    low, high = (np.array([getattr(s, k) for s in solids]) for k in ('low', 'high'))
    groups, apart = Groups(len(solids)), []
    for i, one in enumerate(solids):
        for j in np.nonzero(((low[i] <= high + NEAR) & (high[i] >= low - NEAR)).all(1))[0].tolist():
            if j <= i or groups.find(i) == groups.find(j):
                continue
            if one.meets(solids[j]):
                groups.join(i, j)
            else:
                apart.append((i, j))
    gaps = []
    for i, j in apart:
        if groups.find(i) != groups.find(j):
            far, at = solids[i].gap(solids[j])
            if far < 0.02:
                groups.join(i, j)
            elif at:
                gaps.append((far, at, i, j))
    found = groups.all()
    number = {i: k for k, group in enumerate(found) for i in group}
    near = {}
    for far, at, i, j in sorted(gaps, key=lambda g: g[0]):
        if number[i] != number[j]:
            near.setdefault(tuple(sorted((number[i], number[j]))), (far, at))
    return [[solids[i] for i in group] for group in found], near


def jammed(shown, names):
    """Returns a fault for each pair of these named things that overlap in the picture."""
    solids = [(b.name, Solid(b.points[b.triangles()])) for b in shown if b.name in names]
    deep = {}
    for (a, one), (b, other) in permutations(solids, 2):
        if a != b:
            pair = tuple(sorted((a, b)))
            deep[pair] = max(deep.get(pair, 0), one.depth(other))
    return [f'{a} and {b} are {by:.1f} mm in each other' for (a, b), by in deep.items() if by > JAMMED] + [
        f'shows no {name}' for name in names if name not in [n for n, _ in solids]
    ]


def fused(flat, shown):
    """Returns a fault if two bodies overlap on the plate but are separate in the picture: they would be
    printed as one piece."""
    solids = [Solid(b.points[b.triangles()]) for b in flat]
    ways = [[way for other in shown if (way := way_to(b, other)) is not None] for b in flat]
    middle = [np.append(b.points.mean(0), 1) for b in flat]
    near = lambda a, b: (np.minimum(a.high, b.high) > np.maximum(a.low, b.low)).all()
    together = lambda a, b: any(
        all(np.abs((one - other) @ middle[i]).max() < 1 for i in (a, b))
        for one in ways[a]
        for other in ways[b]
    )
    for a, b in combinations(range(len(flat)), 2):
        if ways[a] and ways[b] and near(solids[a], solids[b]) and not together(a, b):
            if solids[a].meets(solids[b]):
                return [f'{flat[a].name} and {flat[b].name} print into one']
    return []


def grown(usual, now, as_many):
    """Returns a fault if pieces that are separate at the default size fuse at this one. Unlike `fused`, this
    also finds pieces that no picture shows separately."""
    before, after = ([{s.name for s in piece} for piece in found] for found in (usual, now))
    known = set().union(*before)
    for names in after:
        if not any(names & known <= one for one in before):
            return [f'{" and ".join(sorted(names & known))} print into one']
    if as_many and len(after) != len(before):
        return [f'comes off the plate in {len(after)} pieces instead of {len(before)}']
    return []


def slips(piece, others, reach=REACH):
    """Whether a piece can be pulled away from the others in some direction."""

    def corners(of, around):
        low, high = (f([getattr(s, k) for s in around], 0) for f, k in ((np.min, 'low'), (np.max, 'high')))
        p = np.concatenate([s.corners for s in of])
        p = np.unique(np.round(p[((p > low - REACH) & (p < high + REACH)).all(1)], 2), axis=0)
        return np.random.default_rng(1).permutation(p)[:6000].tolist()

    own, near = corners(piece, others), corners(others, piece)
    hit = lambda points, way, solids: any(s.tree.ray_cast(p, way, reach)[0] for p in points for s in solids)
    return any(not hit(own, way, others) and not hit(near, -way, piece) for way in WAYS)


def caged(both):
    """Returns the size of the outer piece if there are two pieces and one is inside the other, like a ball in
    a cage."""
    boxes = [(np.min([s.low for s in p], 0), np.max([s.high for s in p], 0)) for p in both]
    inside = lambda a, b: (a[0] > b[0] - 0.1).all() and (a[1] < b[1]).all()
    if len(boxes) == 2 and (inside(*boxes) or inside(*boxes[::-1])):
        return max(np.ptp(b, 0).max() for b in boxes)


def toppling(piece, brim=0.0):
    """Whether a piece is so heavy and tall, on such a small foot, that it would fall over during the print.
    `brim` is the width in mm that is printed around its foot."""
    t = np.concatenate([s.corners for s in piece]).reshape(-1, 3, 3)
    low, high = t[..., 2].min(), t[..., 2].max()
    areas = np.cross(t[:, 1] - t[:, 0], t[:, 2] - t[:, 0]) / 2
    foot = np.abs(areas[(t[..., 2] < low + 0.3).all(1), 2]).sum()
    return np.einsum('ij,ij->', t[:, 0], areas) / 3 > 1e4 and high - low > 10 * (np.sqrt(foot) + 2 * brim)


def unbalanced(bodies):
    """Whether the center of gravity is outside the foot, so that the finished piece falls over."""
    t = np.concatenate([b.points[b.triangles()] for b in bodies])
    volumes = np.einsum('ij,ij->i', t[:, 0], np.cross(t[:, 1], t[:, 2]))
    middle = volumes @ t.mean(1) * 0.75 / volumes.sum()
    foot = t[t[..., 2] < t[..., 2].min() + 0.3][:, :2]
    a = np.radians(np.arange(0, 360, 10))
    ways = np.array((np.cos(a), np.sin(a)))
    return bool((middle[:2] @ ways > (foot @ ways).max(0)).any())


def loose(found, near, moves, nested, least, supported=False, brim=0.0):
    """Returns the faults of the separate pieces of a print. The parameters from `moves` on are what the part
    declares."""
    place = lambda at: 'at ({:.0f}, {:.0f}, {:.0f})'.format(*at)
    far, at = min(near.values(), default=(NEAR, None))
    if moves is None:
        plate = min(s.low[2] for piece in found for s in piece)
        lows = [min(piece, key=lambda s: s.low[2]).low for piece in found]
        faults = [f'has a piece that touches nothing {place(low)}' for low in lows if low[2] > plate + 0.1][
            :1
        ]
        if at and (not nested or far < least):
            faults.append(f'has two pieces only {far:.2f} mm apart {place(at)}')
        if not supported and any(toppling(piece, brim) for piece in found):
            faults.append('has a piece that stands on a tip and falls over')
        return faults
    faults = [f'has only {far:.2f} mm of play {place(at)}'] if far < least else []
    if len(found) != moves:
        faults.append(f'comes off the plate in {len(found)} pieces instead of {moves}')
    chains = Groups(len(found))
    for pair in near:
        chains.join(*pair)
    for chain in chains.all():
        # A loose piece in a cage can move far before it meets the bars.
        reach = caged([found[i] for i in chain]) or REACH
        for i in chain if len(chain) > 1 else []:
            if slips(found[i], [s for k in chain if k != i for s in found[k]], reach):
                middle = np.mean([s.corners.mean(0) for s in found[i]], 0)
                return [*faults, f'has a piece that falls off {place(middle)}']
    return faults
