"""Round and free-form bodies: turned on a lathe, bent along a path or stretched between rings.
All functions take a name and a color first.

vase = lathe('Vase', p.color, cup([(30, 0), (42, 40), (26, 110)], wall=2), mod=ribs(24, 1.2))
handle = tube('Handle', p.color, curve([(40, 0, 20), (62, 0, 40), (38, 0, 70)]), 4)
knob = ball('Knob', '#d9a03f', (0, 0, 80), 6)
"""

from dataclasses import replace

import numpy as np
from mathutils.geometry import tessellate_polygon

from . import outline, work
from .body import Body
from .cake import cake
from .heal import GRID, healed
from .plane import cross, inside, loops


def slab(name, color, region, z0, z1, **how):
    """Makes a body from a single flat layer. Takes the same options as a layer in cake.py: `top`, `foot` and
    `lift`."""
    return cake([(region, z0, z1, name, how)], {name: color})[0]


def block(name, color, wide, deep, high, radius=0.0, at=(0, 0, 0), **how):
    """A box with round upright edges that stands on the point `at`."""
    return slab(name, color, outline.rect(wide, deep, radius), 0, high, **how).moved(*at)


INSIDE = -1.0
"""Value for the third number of a profile's point on the inside of a wall: ribs leave the point alone, but
flat sides (`facets`) move it, because they would otherwise cut through the wall. Values between -1 and 0 are
for the rim, where a `mod` fades out: -0.25 takes 75 % of ribs and 100 % of flat sides."""


def lathe(name, color, profile, sides=None, mod=None, fine=None):
    """Turns a closed profile of (r, z) points around the z axis. The profile may begin and end on the axis.

    `mod(angle, r, z)` returns the new r of each point, for ribs, threads and patterns. A third number in a
    profile's point scales this change: 0 leaves the point alone, 1 is the default. `fine`: longest step along
    the profile in mm.
    """
    count, twist = getattr(mod, 'count', 1), getattr(mod, 'twist', 0.0)
    # Each rib must get the same number of points. Otherwise some ribs would stand out further than others.
    sides = int(count * np.ceil((sides or max(96, 8 * count)) / count))
    p = np.array([(*q[:2], q[2] if len(q) > 2 else 1.0) for q in profile], float)
    inside = p[:, 2] < 0
    p[inside, 2] = 1 if getattr(mod, 'flat', False) else p[inside, 2] - INSIDE
    if fine or mod:
        p = refined(p, fine or 2.0)
    if work.area([p[:, :2]]) < 0:
        p = p[::-1]
    a = np.arange(sides) * 2 * np.pi / sides
    r = np.repeat(p[:, 0][:, None], sides, 1)
    z = np.repeat(p[:, 1][:, None], sides, 1)
    # Twist the grid of points along with the ribs. Otherwise their edges would be jagged.
    a = a[None, :] - np.radians(twist) * z
    if mod:
        r = np.where(r > 1e-6, np.maximum(0.01, r + p[:, 2][:, None] * (mod(a, r, z) - r)), 0)
    points = np.stack([r * np.cos(a), r * np.sin(a), z], 2)
    return Body(name, color, *healed(points.reshape(-1, 3), grid(len(p), sides, True)))


def refined(p, longest):
    out = []
    for a, b in zip(p, np.roll(p, -1, 0)):
        on_axis = a[0] < 1e-6 and b[0] < 1e-6
        n = 1 if on_axis else max(1, int(np.ceil(np.hypot(*(b - a)[:2]) / longest)))
        out += [a + (b - a) * k / n for k in range(n)]
    return np.array(out)


def grid(rows, across, closed):
    """Returns faces between consecutive rings. `closed`: the last ring connects to the first."""
    i, j = np.meshgrid(np.arange(rows if closed else rows - 1), np.arange(across), indexing='ij')
    i, j = i.ravel(), j.ravel()
    k, m = (i + 1) % rows, (j + 1) % across
    return np.stack([i * across + j, i * across + m, k * across + m, k * across + j], 1)


def cup(outside, wall=2.0, floor=None, smooth_inside=True, rim=True):
    """Returns the profile of a hollow vessel. `outside`: its outer (r, z) points from bottom to top, joined
    by a smooth line.

    `smooth_inside`: ribs on the outside don't show on the inside. `floor`: thickness of the bottom in mm; 0
    leaves it open.
    """
    rim = rim and wall > 1.2
    if rim:
        # Lower the last point, so that the rounded rim ends at the height that was asked for.
        *rest, (r, high) = outside
        outside = [*rest, (r, high - wall / 2)]
    line = outline.curve(outside, 10) if len(outside) > 2 else np.array(outside, float)
    floor = wall if floor is None else floor
    bottom, top = line[0, 1], line[-1, 1]
    step = np.gradient(line, axis=0)
    step /= np.maximum(np.hypot(*step.T), 1e-9)[:, None]
    inner = line - np.stack([step[:, 1], -step[:, 0]], 1) * wall
    inner = inner[(inner[:, 1] > bottom + floor) & (inner[:, 1] < top - 0.01) & (inner[:, 0] > 0.5)]
    inner = np.vstack([[(np.interp(bottom + floor, line[:, 1], line[:, 0]) - wall, bottom + floor)], inner])
    inner = np.vstack([inner, [(line[-1, 0] - wall, top)]])
    if rim:
        a = np.linspace(0, np.pi, 7)[1:-1]
        middle = (line[-1] + inner[-1]) / 2
        edge = middle + np.stack([np.cos(a) * wall / 2, np.sin(a) * wall / 2], 1)
    else:
        a, edge = np.zeros(0), np.zeros((0, 2))
    weigh = lambda rows, v: [(*q, k) for q, k in zip(rows, np.broadcast_to(v, len(rows)))]
    # Along the rim, the ribs of the outside fade out.
    rim, w = (INSIDE * a / np.pi, INSIDE) if smooth_inside else (1.0, 1.0)
    whole = weigh(line, 1.0) + weigh(edge, rim) + weigh(inner[::-1], w)
    return whole if floor == 0 else [(0, bottom), *whole, (0, bottom + floor)]


def ribs(count, deep, twist=0.0, sharp=False):
    """A `mod` for `lathe` that makes ribs. `twist`: degrees by which they turn per mm of height."""

    def mod(a, r, z):
        w = np.cos(count * (a + np.radians(twist) * z))
        return r + deep / 2 * (1 - 2 * np.abs(w) ** 0.7 if sharp else w)

    # A sharp rib needs four points: one on each edge and one in each groove.
    mod.count, mod.twist = 4 * count if sharp else count, twist
    return mod


def facets(count, twist=0.0):
    """A `mod` for `lathe` that makes flat sides instead of a round wall."""

    def mod(a, r, z):
        a = (a + np.radians(twist) * z) % (2 * np.pi / count) - np.pi / count
        return r * np.cos(np.pi / count) / np.cos(a)

    mod.count, mod.twist, mod.flat = count, twist, True
    return mod


def ball(name, color, at, radius, sides=32):
    """A ball, or an egg if `radius` has three numbers."""
    a = np.linspace(-np.pi / 2, np.pi / 2, sides // 2 + 1)
    sphere = lathe(name, color, np.stack([np.cos(a) * (np.abs(a) < 1.57), np.sin(a)], 1), sides)
    return sphere.scaled(*np.broadcast_to(np.asarray(radius, float), 3)).moved(*at)


def rod(name, color, a, b, radius, end=None, sides=32):
    """A straight bar with flat ends. `end`: its radius at b."""
    return tube(name, color, [a, b], [radius, radius if end is None else end], sides, ends='flat')


def tube(name, color, path, radii, sides=24, closed=False, ends='round', section=None):
    """A round bar along a path in space. `radii`: one radius, or several from start to end.

    `section`: a cross-section other than a circle, as an outline with one loop around (0, 0). `radii` then
    scale it.
    """
    path = np.asarray(path, float)
    r = np.atleast_1d(np.asarray(radii, float))
    r = np.interp(np.linspace(0, 1, len(path)), np.linspace(0, 1, len(r)), r)
    if closed:
        way = np.roll(path, -1, 0) - np.roll(path, 1, 0)
    else:
        way = np.gradient(path, axis=0)
    way /= np.maximum(np.linalg.norm(way, axis=1), 1e-9)[:, None]
    across, up = frames(way, closed)
    if not closed and ends == 'round' and section is None:
        path, r, way, across, up = rounded_ends(path, r, way, across, up)
    ring = outline.circle(1, sides)[0] if section is None else loops(section)[0]
    rings = path[:, None] + r[:, None, None] * (
        ring[None, :, :1] * across[:, None] + ring[None, :, 1:] * up[:, None]
    )
    return loft(name, color, rings, closed)


def frames(way, closed):
    """Returns two directions across the path for each point. They don't rotate around the path, so the tube
    isn't twisted."""
    first = np.array((0, 0, 1.0)) if abs(way[0, 2]) < 0.9 else np.array((0, -1.0, 0))
    up = np.zeros_like(way)
    last = first
    for i, w in enumerate(way):
        last = last - w * (last @ w)
        last = last / max(np.linalg.norm(last), 1e-9)
        up[i] = last
    across = np.cross(up, way)
    if closed:
        # After one round, the directions don't match those at the start. Spread the difference over the whole
        # path.
        end = up[-1] - way[0] * (up[-1] @ way[0])
        turn = np.arctan2(end @ across[0], end @ up[0])
        t = -turn * np.arange(len(way)) / len(way)
        c, s = np.cos(t)[:, None], np.sin(t)[:, None]
        up, across = c * up + s * across, c * across - s * up
    return across, up


def rounded_ends(path, r, way, across, up):
    a = np.linspace(0, np.pi / 2, 6)[1:]
    out = [path, r, way, across, up]
    for end, sign in ((0, -1), (-1, 1)):
        k = len(a)
        cap = path[end] + sign * way[end] * r[end] * np.sin(a)[:, None]
        small = np.maximum(r[end] * np.cos(a), 1e-3)
        more = [cap, small] + [np.repeat(v[end][None], k, 0) for v in (way, across, up)]
        if sign < 0:
            out = [np.concatenate([m[::-1], o]) for m, o in zip(more, out)]
        else:
            out = [np.concatenate([o, m]) for m, o in zip(more, out)]
    return out


def loft(name, color, rings, closed=False):
    """A surface over rings that all have the same number of points, as (rows, n, 3). The ends are closed by
    flat faces."""
    rings = np.asarray(rings, float)
    rows, n, _ = rings.shape
    faces = grid(rows, n, closed)
    faces = np.concatenate([faces[:, [0, 1, 2]], faces[:, [0, 2, 3]]])
    if not closed:
        low = lid(rings[0])
        high = lid(rings[-1])
        faces = np.concatenate([faces, low[:, ::-1], high + (rows - 1) * n])
    body = Body(name, color, *healed(rings.reshape(-1, 3), faces))
    if body.volume() < 0:
        body.faces = body.faces[:, ::-1]
    return body


def lid(ring):
    """Triangulates a flat ring. The triangles turn the same way as the ring."""
    t = np.array(tessellate_polygon([ring.tolist()]), int).reshape(-1, 3)
    a, b, c = (ring[t[:, i]] for i in range(3))
    ahead = np.roll(ring, -1, 0)
    around = np.cross(ring - ring[0], ahead - ring[0]).sum(0)
    wrong = (np.cross(b - a, c - a) @ around) < 0
    t[wrong] = t[wrong][:, ::-1]
    return t


def pull(name, color, region, steps, closed=False):
    """Pulls an outline of any shape upwards: dishes, trays with slanted walls, cutters.

    `steps`: (grow, z), by how many mm the outline grows at which height. `closed`: the steps go once around a
    wall, so that the middle stays open.
    """
    lines = loops(region)
    if len(lines) > 1 or work.area(lines) < 0:
        lines = work.union([line if work.area(line) > 0 or len(lines) > 1 else line[::-1] for line in lines])
    points, faces, n = [], [], 0
    for outer in [line for line in lines if work.area(line) > 0]:
        group = [outer, *(hole for hole in lines if work.area(hole) < 0 and inside(hole[:1], [outer])[0])]
        ends = []
        for line in group:
            rows = [np.column_stack([tidied(mitred(line, by)), np.full(len(line), z)]) for by, z in steps]
            quads = grid(len(steps), len(line), closed) + n
            faces += [quads[:, [0, 1, 2]], quads[:, [0, 2, 3]]]
            ends.append(n + np.arange(len(line)))
            points += rows
            n += len(steps) * len(line)
        if not closed:
            flat = np.concatenate(points)
            first, last = ([at + k * len(line) for at, line in zip(ends, group)] for k in (0, len(steps) - 1))
            faces += [cover(flat, first)[:, ::-1], cover(flat, last)]
    body = Body(name, color, *healed(np.concatenate(points), np.concatenate(faces)))
    return body if body.volume() > 0 else replace(body, faces=body.faces[:, ::-1])


def tidied(line):
    """Merges points that nearly touch."""
    out = np.round(line / GRID) * GRID
    near = (np.abs(out - np.roll(out, 1, 0)) < 10 * GRID).all(1)
    keep = np.flatnonzero(~near)
    return (
        out[keep[np.maximum(np.searchsorted(keep, np.arange(len(line)), 'right') - 1, -1)]]
        if len(keep)
        else out
    )


def cover(points, rings):
    """Triangulates a flat outline with its holes, counterclockwise as seen from above."""
    # Skip points that were merged into their neighbor.
    rings = [r[(points[r] != points[np.roll(r, 1)]).any(1)] for r in rings]
    at = np.concatenate(rings)
    t = at[np.array(tessellate_polygon([points[r].tolist() for r in rings]), int).reshape(-1, 3)]
    a, b, c = (points[t[:, i], :2] for i in range(3))
    wrong = cross(b - a, c - a) < 0
    t[wrong] = t[wrong][:, ::-1]
    return t


def mitred(line, by):
    """Moves a loop outwards by `by` mm and keeps the number of its points. Where corners would cross each
    other, their points are put onto the correct outline instead."""
    if not by:
        return line
    step = np.roll(line, -1, 0) - line
    step /= np.maximum(np.hypot(*step.T), 1e-9)[:, None]
    n = np.stack([step[:, 1], -step[:, 0]], 1)
    way = n + np.roll(n, 1, 0)
    out = line + by * way * (2 / np.maximum((way * way).sum(1), 1.0))[:, None]
    hole = work.area(line) < 0
    found = work.offset([line[::-1] if hole else line], -by if hole else by, sharp=True)
    if len(found) != 1:
        raise ValueError(
            f'pulled by {by} mm this outline falls into pieces or is gone. Use less, or a broader outline'
        )
    if ((np.roll(out, -1, 0) - out) * step).sum(1).min() >= -1e-6:
        return out
    return along(out, found[0][::-1] if hole else found[0])


def along(points, line):
    """Moves the points of a loop onto another loop: each to the nearest place that keeps the points in order."""
    a, b = line, np.roll(line, -1, 0) - line
    long = np.hypot(*b.T)
    share = np.clip(((points[:, None] - a) * b).sum(2) / np.maximum(long**2, 1e-12), 0, 1)
    side = (((a + share[..., None] * b - points[:, None]) ** 2).sum(2)).argmin(1)
    start = np.append(0, np.cumsum(long))
    at = start[side] + share[np.arange(len(points)), side] * long[side]
    round_ = start[-1]
    step = (np.diff(at) + round_ / 2) % round_ - round_ / 2
    at = np.minimum(np.maximum.accumulate(at[0] + np.append(0, np.cumsum(step))), at[0] + round_) % round_
    return np.column_stack([np.interp(at, start, np.append(line[:, k], line[0, k])) for k in (0, 1)])
