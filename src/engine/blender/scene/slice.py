"""Cuts solids in two along a plane. Both halves get the same cut face, called lid here, so they stay closed and fit
together."""

from dataclasses import replace

import numpy as np
from mathutils import Vector
from mathutils.geometry import delaunay_2d_cdt
from wire import Refused

from . import shapes, solid, surface


def frame(at, normal):
    """The matrix of a place at `at` whose z axis points along the normal."""
    turn = np.array(Vector(normal).to_track_quat('Z', 'Y').to_matrix())
    m = np.eye(4)
    m[:3, :3], m[:3, 3] = turn, at
    return m


SINK = 0.03
"""How far cut faces are moved back, in mm. Where solids run into each other, their cut faces would lie in one
plane and flicker on the screen. So all but that of the largest solid are moved."""


def halves(shape, at, normal, pins=(), held=None, rebuild=True):
    """Returns what lies below and above the plane. Either may be empty. Each solid is cut by itself and keeps its
    color.

    `pins` are pegs and holes on the cut faces: (place in the world, 0 for the lower or 1 for the upper half,
    profile). The profile is a list of (radius, height along the normal), beginning at the cut face. Pins are part of
    the lid, so they need no Boolean operation, however fine the surface is. The list `held` receives the pins that
    found their place.

    `rebuild`: if no lid closes, the piece may be made anew on a grid, which would fuse the joints of earlier cuts.
    """
    place = frame(at, normal)
    local = shape.moved(np.linalg.inv(place))
    back = np.linalg.inv(place)
    world_pins = pins
    pins = [((back[:3, :3] @ p + back[:3, 3])[:2], side, profile) for p, side, profile in pins]
    low, high, cut = [], [], []
    for piece in sorted(solid.pieces(local), key=lambda s: -s.volume()):
        z = piece.points[:, 2]
        if z.max() <= 1e-4:
            low.append(piece)
        elif z.min() >= -1e-4:
            high.append(piece)
        else:
            # Points on the plane would leave slivers. So look for a height without points, some thousandths of a
            # millimeter away.
            heights = (0, 0.0011, -0.0017, 0.0029, -0.0037, 0.0053)
            heights = sorted(heights, key=lambda h: -min(np.abs(z - h).min(), 4e-4))
            (a, b), got, off = _at_one_of(piece, heights, pins, rebuild)
            if held is not None:
                held += [
                    pin for pin, flat in zip(world_pins, pins) if any(flat is found_pin for found_pin in got)
                ]
            deep = SINK * any(solid.boxes_meet(piece, other) for other in cut)
            cut.append(piece)
            for half, into in ((a, -deep), (b, deep)):
                half.points[np.abs(half.points[:, 2]) < 1e-5, 2] = into
                half.points = half.points + (0, 0, off)
            low.append(a)
            high.append(b)
    nothing = shape.faces_kept(np.zeros(len(shape.sizes), bool))
    return [surface.merged(part).moved(place) if part else nothing for part in (low, high)]


def _at_one_of(piece, heights, pins, rebuild):
    """Returns both halves, the pins that they hold, and the height of the cut. If outlines have points very close to
    each other, no lid closes. A little higher or lower, it mostly does."""
    down = lambda off: replace(piece, points=piece.points - (0, 0, off))
    for off in heights[:4] if pins else heights[:1]:
        if made := _cut(down(off), pins):
            return *made, off
    off = heights[0]
    made = _cut(down(off), []) or _cut(down(off), [], _rings) or (_sturdy(down(off), rebuild), [])
    return *made, off


def _cut(piece, pins, fill=None):
    """Returns both halves and the pins that they hold, or None if the halves aren't closed."""
    t, owner = piece.triangles()
    colors = piece.colors[owner]
    p = piece.points.copy()
    # Move points off the plane, so that the cut always runs through edges.
    p[np.abs(p[:, 2]) < 2e-5, 2] = 2e-5
    up = p[:, 2] > 0
    n = up[t].sum(1)
    through = (n == 1) | (n == 2)
    if not through.any():
        # At the chosen height, the piece no longer reaches across the plane.
        nothing = piece.faces_kept(np.zeros(len(piece.sizes), bool))
        return ([nothing, piece] if up.any() else [piece, nothing]), []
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
    a, b, c = (p[t[through][:, i]] for i in range(3))
    # Weigh the colors by area, because paint beside the cut lies on many small faces.
    lid_color = np.bincount(mine, np.linalg.norm(np.cross(b - a, c - a), axis=1)).argmax()
    out, all_held = [], []
    for side in (0, 1):
        lid, spots, held = (fill or _lid)(new, border - len(p), [pin for pin in pins if pin[1] == side])
        all_held += held
        other = np.tile(above != side, 2)
        # The lid's own points come after all others.
        lid = np.where(lid < len(new), lid + len(p), lid - len(new) + len(points))
        faces = [t[n == 3 * side], tip[above == side], rest[other], lid[:, ::-1] if side else lid]
        tint = [
            colors[n == 3 * side],
            mine[above == side],
            np.tile(mine, 2)[other],
            np.full(len(lid), lid_color),
        ]
        half = surface.from_triangles(
            np.concatenate([points, spots]), np.concatenate(faces), np.concatenate(tint)
        )
        for sides in _pin_sides(held):
            sides.colors[:] = lid_color
            half = surface.merged([half, sides.flipped() if side else sides])
        out.append(half.welded(1e-5))
    full = piece.volume()
    changed = sum(_pin_volume(profile, side) for _, side, profile in pins)
    if any(s.open_edges() for s in out) or abs(sum(s.volume() for s in out) - full) > 1e-3 * abs(full) + abs(
        changed
    ):
        return None
    return out, all_held


def _pin_volume(profile, side):
    """The most by which the pin can change the volume."""
    return np.pi * max(r for r, _ in profile) ** 2 * abs(profile[-1][1]) * 1.05


RING = 40


def _ring(center, r):
    a = np.arange(RING) * 2 * np.pi / RING
    return center + r * np.stack([np.cos(a), np.sin(a)], 1)


def _pin_sides(held):
    """The walls and ends of pegs and holes. They are open where they meet the lid."""
    for center, _, profile in held:
        rings = [np.column_stack([_ring(center, r), np.full(RING, z)]) for r, z in profile]
        points = np.concatenate([*rings, [[*center, profile[-1][1]]]])
        i = np.arange(RING)
        j = (i + 1) % RING
        faces = []
        for k in range(len(rings) - 1):
            a, b = k * RING, (k + 1) * RING
            faces += [np.stack([a + i, a + j, b + j], 1), np.stack([a + i, b + j, b + i], 1)]
        last = (len(rings) - 1) * RING
        faces.append(np.stack([last + i, last + j, np.full(RING, len(points) - 1)], 1))
        yield surface.from_triangles(points, np.concatenate(faces))


def _lid(points, edges, pins):
    """Fills the outline of a cut with a lid, the new cut face. Returns its triangles, which look up and leave
    out the pins' circles; the points added for these circles, which are numbered after the others; and the
    pins that lie on this lid. All `edges` have the solid on the same side."""
    held = [pin for pin in pins if _around(np.array([pin[0]]), points[:, :2], edges)[0]]
    circles = [_ring(center, profile[0][0]) for center, _, profile in held]
    extra = np.concatenate([*circles, np.zeros((0, 2))])
    border = edges
    for k in range(len(held)):
        i = len(points) + k * RING + np.arange(RING)
        edges = np.concatenate([edges, np.stack([i, np.roll(i, -1)], 1)])
    flat = np.concatenate([points[:, :2], extra])
    grid = np.round(flat / 1e-5).astype(np.int64)
    _, first, spot_of = np.unique(grid, axis=0, return_index=True, return_inverse=True)
    spot_of = spot_of.reshape(-1)
    edges = spot_of[edges]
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
    if turn.sum() < 0:
        # Turn all triangles alike, because the direction of a single sliver may be wrong.
        t = t[:, ::-1]
    # The outline divides the triangles into areas. The largest triangle of each area decides whether the area
    # belongs to the lid. Slivers along a straight border would give wrong answers.
    sides = np.sort(np.stack([t, t[:, [1, 2, 0]]], 2).reshape(-1, 2), 1) @ [len(spots), 1]
    order = np.argsort(sides, kind='stable')
    pair = np.flatnonzero(sides[order][1:] == sides[order][:-1])
    line = np.isin(sides[order][pair], np.sort(edges, 1) @ [len(spots), 1])
    left, right = order[pair] // 3, order[pair + 1] // 3
    area = surface.linked(len(t), left[~line], right[~line])
    size = np.abs(turn)
    largest = np.lexsort((size, area))
    largest = largest[np.diff(area[largest], append=-1) != 0]
    middle = spots[t[largest]].mean(1)
    keep = _around(middle, points[:, :2], border)
    for center, _, profile in held:
        keep &= np.linalg.norm(middle - center, axis=1) > profile[0][0]
    # If an area consists only of slivers, it is the opposite of what lies across its border.
    number = np.searchsorted(area[largest], area)
    corners = spots[t[largest]]
    thin = size[largest] < 1e-3 * np.linalg.norm(corners - np.roll(corners, 1, 1), axis=2).max(1)
    left, right = number[left[line]], number[right[line]]
    keep[thin] = False
    for a, b in ((left, right), (right, left)):
        beside = thin[a] & ~thin[b]
        keep[a[beside]] = ~keep[b[beside]]
    return first[t[keep[number]]], np.column_stack([extra, np.zeros(len(extra))]), held


def _rings(points, edges, _):
    """Like `_lid`, for outlines that cross themselves. Each ring of the outline becomes one face."""
    ahead, rings = dict(edges.tolist()), []
    while ahead:
        ring = [*ahead.popitem()]
        while ring[-1] in ahead:
            ring.append(ahead.pop(ring[-1]))
        if len(ring) > 3:
            rings.append(ring[:-1])
    sizes = np.array([len(ring) for ring in rings], np.int32)
    lid = surface.Surface(points, np.array(sum(rings, []), np.int32), sizes, np.zeros_like(sizes))
    t = lid.triangles()[0]
    return t if lid.normals()[:, 2].sum() >= 0 else t[:, ::-1], np.zeros((0, 3)), []


def _around(places, points, edges):
    """True for each place that lies inside an outline."""
    start, end = points[edges[:, 0]], points[edges[:, 1]]
    out = np.zeros(len(places), bool)
    for i in range(0, len(places), 1000):
        q = places[i : i + 1000, None]
        side = (end - start)[:, 0] * (q[..., 1] - start[:, 1]) - (end - start)[:, 1] * (
            q[..., 0] - start[:, 0]
        )
        rising = (start[:, 1] <= q[..., 1]) & (end[:, 1] > q[..., 1]) & (side > 0)
        falling = (start[:, 1] > q[..., 1]) & (end[:, 1] <= q[..., 1]) & (side < 0)
        out[i : i + 1000] = rising.sum(1) != falling.sum(1)
    return out


def _sturdy(piece, rebuild):
    """Cuts surfaces that cross themselves, with Boolean operations."""
    low, high = piece.points.min(0) - 1, piece.points.max(0) + 1
    size = high - low
    out = []
    for z0, z1 in ((low[2], 0), (0, high[2])):
        block = shapes.box((size[0], size[1], z1 - z0))
        block.points += [*((low + high) / 2)[:2], z0]
        block.colors[:] = piece.main_color()
        try:
            out.append(solid.pair(piece, block, 'intersect', rebuild))
        except Refused:
            raise Refused("The model can't be cut there. Move the cut a little and try again.") from None
    return out


def faces(lower, at, normal):
    """All faces that lie in the plane of a cut."""
    # The cut may lie a little beside the plane, see `halves`.
    flat = np.abs((lower.points - at) @ frame(at, normal)[:3, 2]) < SINK + 8e-3
    return lower.faces_kept(np.logical_and.reduceat(flat[lower.corners], lower.starts()))


def narrower(low, high, at, normal):
    """The half with the smaller area in the plane of a cut. The other half's face may continue beside the cut, as
    the top of a base does around a figure, and a joint there would hold nothing."""
    area = lambda half: np.linalg.norm(faces(half, at, normal).normals(), axis=1).sum()
    return min((low, high), key=area)


def spots(lower, at, normal, most=2, enough=np.inf, least=0.0, known=()):
    """Finds places for pegs on the cut face: [(place in the world, free radius)], widest first and well apart. A
    radius above `enough` doesn't count as better, so pegs on a wide face stand far from each other. Places with less
    than `least` are used only if there are no others. `known`: places in the world that were made for pegs. Random
    points would hardly find the middle of a small one."""
    place = frame(at, normal)
    local = faces(lower, at, normal).moved(np.linalg.inv(place))
    t, _ = local.triangles()
    p = local.points
    if not len(t):
        return []
    a, b, c = (p[t[:, i], :2] for i in range(3))
    area = np.abs((b - a)[:, 0] * (c - a)[:, 1] - (b - a)[:, 1] * (c - a)[:, 0])
    edges = np.concatenate([t[:, [0, 1]], t[:, [1, 2]], t[:, [2, 0]]])
    key = np.sort(edges, 1) @ [len(p), 1]
    _, which, count = np.unique(key, return_inverse=True, return_counts=True)
    edges = edges[count[which.reshape(-1)] == 1]
    if not len(edges) or not area.any():
        # Where two solids touch, their faces may cancel each other out, or leave only a line.
        return []
    start, way = p[edges[:, 0], :2], p[edges[:, 1], :2] - p[edges[:, 0], :2]
    # With a fixed seed, the same cut always gets the same pegs.
    luck = np.random.default_rng(1)
    pick = luck.choice(len(t), 900, p=area / area.sum())
    u, v = luck.random((2, 900, 1))
    over = u + v > 1
    u, v = np.where(over, 1 - u, u), np.where(over, 1 - v, v)
    largest = np.argsort(-area, kind='stable')[:600]
    q = np.concatenate([a[pick] + u * (b - a)[pick] + v * (c - a)[pick], ((a + b + c) / 3)[largest]])
    if len(known):
        made = np.column_stack([known, np.ones(len(known))]) @ np.linalg.inv(place).T
        made = made[np.abs(made[:, 2]) < 1e-2, :2]
        q = np.concatenate([q, made[[enclosed(spot, start, way) for spot in made]]])
    free = np.empty(len(q))
    for i in range(0, len(q), 500):
        d = q[i : i + 500, None] - start
        along = np.clip((d * way).sum(2) / np.maximum((way * way).sum(1), 1e-12), 0, 1)
        free[i : i + 500] = np.linalg.norm(d - along[..., None] * way, axis=2).min(1)
    free = np.minimum(free, enough)
    out, worth = [], free.copy()
    if (free >= least).any():
        worth[free < least] = 0
    for _ in range(most):
        i = int(worth.argmax())
        if worth[i] <= 0 or (out and worth[i] < 0.35 * out[0][1]):
            break
        out.append((place[:3, :3] @ [*q[i], 0] + place[:3, 3], float(free[i])))
        apart = np.linalg.norm(q - q[i], axis=1)
        # Pegs far apart prevent turning better than pegs with a little more room.
        worth = np.where(apart > 2.2 * free[i], np.minimum(worth, free[i]) * (1 + apart / apart.max()), 0)
    if len(out) == 1 and most > 1:
        # The pieces could turn around a single peg in the middle. Two pegs beside the middle prevent that.
        both = np.flatnonzero(free >= ROOMY)
        away = np.linalg.norm(q[both, None] - q[both], axis=2)
        if away.max(initial=0) >= 2 * ROOMY:
            i, j = both[list(np.unravel_index(away.argmax(), away.shape))]
            out = [(place[:3, :3] @ [*q[k], 0] + place[:3, 3], float(free[k])) for k in (i, j)]
    return out


def enclosed(spot, start, way):
    """True if a point lies within these edges, which may be in any order."""
    before, after = start[:, 1] > spot[1], start[:, 1] + way[:, 1] > spot[1]
    cross = before != after
    x = start[cross, 0] + way[cross, 0] * (spot[1] - start[cross, 1]) / way[cross, 1]
    return bool((x > spot[0]).sum() % 2)


ROOMY = 6.0
"""A free radius in mm that is enough for a strong peg or a large magnet."""
