"""A surface as arrays, the form all of the engine works on; and the way into and out of Blender's meshes.

Faces may have any number of corners. `colors` numbers the part's colour list.
"""

from dataclasses import dataclass, replace
from math import radians

import bpy
import numpy as np
from kit.body import Body
from kit.heal import doubles, healed, linked, marks, renumbered

SHARP = 35
"""Edges steeper than this many degrees are drawn hard."""
MOST_SHELLS = 1500
"""Whoever has more of them isn't a few loose things."""


@dataclass
class Surface:
    points: np.ndarray
    """(N, 3) float64"""
    corners: np.ndarray
    """the point of each corner, face after face"""
    sizes: np.ndarray
    """how many corners each face has"""
    colors: np.ndarray
    """the colour number of each face"""

    def starts(self):
        return (np.cumsum(self.sizes) - self.sizes).astype(np.int32)

    def triangles(self):
        """Triangles' points, and the face each lies in."""
        sizes = self.sizes
        starts = self.starts()
        tri = np.flatnonzero(sizes == 3)
        out, owner = [self.corners[starts[tri][:, None] + [0, 1, 2]]], [tri]
        quad, q = self.quads()
        if len(quad):
            out += [q[:, [0, 1, 2]], q[:, [0, 2, 3]]]
            owner += [quad, quad]
        many = np.flatnonzero(sizes > 4)
        if len(many):
            ring, face = _cut_up(self.faces_kept(np.isin(np.arange(len(sizes)), many), False))
            out.append(ring)
            owner.append(many[face])
        return np.concatenate(out).astype(np.int32), np.concatenate(owner)

    def quads(self):
        """The faces with four corners, and these corners from the one that each face is split at."""
        quad = np.flatnonzero(self.sizes == 4)
        q = self.corners[self.starts()[quad][:, None] + [0, 1, 2, 3]]
        a, b, c, d = (self.points[q[:, i]] for i in range(4))
        # A bent-in quad must be split at its inner corner.
        other = np.einsum('ij,ij->i', np.cross(b - a, c - a), np.cross(c - a, d - a)) < 0
        q[other] = np.roll(q[other], -1, 1)
        return quad, q

    def unbent(self):
        """Bent faces as triangles: each program would fold them its own way."""
        if (self.sizes == 3).all():
            return self
        normal = self.normals()
        normal /= np.maximum(np.linalg.norm(normal, axis=1, keepdims=True), 1e-12)
        starts = self.starts()
        away = self.points[self.corners] - np.repeat(self.points[self.corners[starts]], self.sizes, 0)
        off = np.abs((np.repeat(normal, self.sizes, 0) * away).sum(1))
        bent = np.maximum.reduceat(off, starts) > 1e-5 * float(np.ptp(self.points, axis=0).max())
        if not bent.any():
            return self
        rest = self.faces_kept(~bent, False)
        t, owner = self.faces_kept(bent, False).triangles()
        return Surface(
            self.points,
            np.concatenate([rest.corners, t.reshape(-1)]),
            np.concatenate([rest.sizes, np.full(len(t), 3, np.int32)]),
            np.concatenate([rest.colors, self.colors[bent][owner]]),
        )

    def normals(self):
        """One for each face, as long as twice its area."""
        p = self.points[self.corners]
        starts = self.starts()
        after = np.arange(1, len(self.corners) + 1)
        after[starts + self.sizes - 1] = starts
        return np.add.reduceat(np.cross(p, p[after]), starts, 0) if len(starts) else np.zeros((0, 3))

    def main_color(self):
        """The one that covers most of it. Paint and pictures lie on many small faces."""
        return np.bincount(self.colors, np.linalg.norm(self.normals(), axis=1)).argmax()

    def point_normals(self):
        """One for each point, of length 1: large faces count more."""
        n = np.zeros_like(self.points)
        f = np.repeat(self.normals(), self.sizes, 0)
        for i in range(3):
            n[:, i] = np.bincount(self.corners, f[:, i], len(n))
        return n / np.maximum(np.linalg.norm(n, axis=1, keepdims=True), 1e-9)

    def volume(self):
        if not len(self.sizes):
            return 0.0
        p = self.points - self.points.mean(0)
        a, b, c = (p[column] for column in self.triangles()[0].T)
        return float(np.einsum('ij,ij->i', a, np.cross(b, c)).sum() / 6)

    def inwards(self, label):
        """Flags of the groups of faces that look inwards, as a hollow's do; those of a piece with holes, too."""
        return self.volumes(label) < 0

    def volumes(self, label):
        """What each group of faces holds, less than nothing where they look inwards."""
        t, owner = self.triangles()
        of = label[owner]
        count = np.bincount(of)
        middle = np.stack([np.bincount(of, axis) for axis in self.points[t].mean(1).T], 1) / count[:, None]
        a, b, c = (self.points[t] - middle[of][:, None]).transpose(1, 0, 2)
        return np.bincount(of, np.einsum('ij,ij->i', a, np.cross(b, c))) / 6

    def edges(self):
        """Start and end of each corner's edge."""
        after = np.arange(1, len(self.corners) + 1)
        starts = self.starts()
        after[starts + self.sizes - 1] = starts
        return self.corners, self.corners[after]

    def meeting(self):
        """The number of each corner's edge, the same for all faces that meet there"""
        a, b = self.edges()
        return np.unique(
            np.minimum(a, b).astype(np.int64) * len(self.points) + np.maximum(a, b), return_inverse=True
        )[1]

    def open_edges(self):
        """How many edges lack the neighbour that runs the other way: 0 for a closed solid."""
        return int(self.lacking()[0].sum()) if len(self.sizes) else 0

    def lacking(self):
        """How many neighbours each edge lacks, and which edge each corner begins."""
        a, b = self.edges()
        which = self.meeting()
        return np.abs(np.bincount(which, np.where(a < b, 1, -1))), which

    def torn(self):
        """Flags of the faces whose shell isn't closed."""
        lacking, which = self.lacking()
        if not lacking.any():
            return np.zeros(len(self.sizes), bool)
        label = self.shells()
        return np.isin(label, np.repeat(label, self.sizes)[lacking[which] > 0])

    def moved(self, matrix):
        m = np.asarray(matrix, float)
        out = replace(self, points=self.points @ m[:3, :3].T + m[:3, 3])
        return out.flipped() if np.linalg.det(m[:3, :3]) < 0 else out

    def flipped(self):
        starts = np.repeat(self.starts(), self.sizes)
        place = np.arange(len(self.corners)) - starts
        return replace(self, corners=self.corners[starts + np.repeat(self.sizes, self.sizes) - 1 - place])

    def faces_kept(self, keep, tidy=True):
        """Only these faces (flags), without the points nobody uses unless `tidy` is off."""
        corners = self.corners[np.repeat(keep, self.sizes)]
        if not tidy:
            return Surface(self.points, corners, self.sizes[keep], self.colors[keep])
        used, corners = renumbered(corners, len(self.points))
        return Surface(self.points[used], corners, self.sizes[keep], self.colors[keep])

    def parted(self, label):
        """The surface of each group of faces. One after the other, thousands of them would take minutes."""
        face = np.argsort(label, kind='stable')
        sizes, colors = self.sizes[face], self.colors[face]
        ends = np.cumsum(sizes)
        corners = self.corners[
            np.arange(len(self.corners)) + np.repeat(self.starts()[face] + sizes - ends, sizes)
        ]
        n = len(self.points)
        used, corners = np.unique(
            np.repeat(label[face], sizes).astype(np.int64) * n + corners, return_inverse=True
        )
        points, groups = self.points[used % n], np.arange(label.max(initial=-1) + 2)
        at, first = np.searchsorted(used // n, groups), np.searchsorted(label[face], groups)
        corner = np.append(0, ends)[first]
        return [
            Surface(
                points[at[i] : at[i + 1]],
                (corners[corner[i] : corner[i + 1]] - at[i]).astype(np.int32),
                sizes[first[i] : first[i + 1]],
                colors[first[i] : first[i + 1]],
            )
            for i in groups[:-1]
        ]

    def welded(self, step=1e-4):
        """Triangles whose points on one spot are one; those that shrink to nothing go."""
        grid = np.round(self.points / step).astype(np.int64)
        first, to = _spots(grid)
        t, owner = self.triangles()
        t = to[t]
        real = (t[:, 0] != t[:, 1]) & (t[:, 1] != t[:, 2]) & (t[:, 2] != t[:, 0])
        t, owner = t[real], owner[real]
        used, t = renumbered(t, len(first))
        return from_triangles(grid[first[used]] * step, t, self.colors[owner])

    def spare(self, step):
        """Flags of the faces that lie on others and hold nothing. Where solids touch, back to back, both go. One stays of
        what somebody copied in place, and of a program's writing both sides of everything."""
        first, to = _spots(np.round(self.points / step).astype(np.int64))
        laid = replace(self, points=self.points[first], corners=to[self.corners])
        key = np.add.reduceat(marks(len(first))[laid.corners], self.starts())
        _, kept, same, many = np.unique(key, return_index=True, return_inverse=True, return_counts=True)
        twice = many[same] > 1
        both, again = np.zeros(len(twice), bool), np.ones(len(twice), bool)
        again[kept] = False
        if not twice.any():
            return both
        for alike, _, gone, _ in _doubled(laid, laid.corners, len(first)):
            both[alike[gone]] = True
        edge = laid.meeting()
        # Whether one stays is asked of each patch of such faces: of a single one nobody could tell.
        own, on = edge[self.starts()], np.repeat(twice, self.sizes)
        patch = linked(edge.max() + 1, edge[on], np.repeat(own, self.sizes)[on])

        def left(gone):
            return np.bincount(edge[np.repeat(~gone, self.sizes)], minlength=len(patch))

        def sums(edges):
            return np.bincount(patch, edges, len(patch))

        one, none = left(again), left(both)
        copied = sums((one == 1) + one % 2) < sums((none == 1) + none % 2)
        # A cape without thickness holds nothing, unless there is nothing else.
        alone = (sums(left(twice)) == 0) & ((sums(one == 1) == 0) | both.all())
        return np.where((copied | alone)[patch[own]], again, both)

    def once(self, step):
        """Without them"""
        spare = self.spare(step)
        return self.faces_kept(~spare) if spare.any() else self

    def printable(self):
        """As slicers like it: on a grid, without scraps and without solids that touch along an edge."""
        return from_triangles(*healed(self.points, self.triangles()[0]))

    def shells(self):
        """The separate pieces, as a number for each face."""
        label = linked(len(self.points), *self.edges())
        _, of_face = np.unique(label[self.corners[self.starts()]], return_inverse=True)
        return of_face

    def boxes(self, label):
        """Lowest and highest corners of groups of faces."""
        corner = np.repeat(label, self.sizes)
        low = np.full((label.max(initial=-1) + 1, 3), np.inf)
        high = -low
        np.minimum.at(low, corner, self.points[self.corners])
        np.maximum.at(high, corner, self.points[self.corners])
        return low, high

    def apart(self):
        """The same for things that lie beside each other, such as a jar and its lid: shells whose boxes touch are one. So
        are all when there are very many."""
        label = self.shells()
        count = label.max(initial=-1) + 1
        if count > MOST_SHELLS:
            return np.zeros_like(label)
        low, high = self.boxes(label)
        touch = (low[:, None] < high + 0.1).all(2) & (low < high[:, None] + 0.1).all(2)
        _, of_shell = np.unique(linked(count, *np.nonzero(touch)), return_inverse=True)
        return of_shell[label]


def _spots(grid):
    """The first point on each spot, and the number of each point's spot."""
    # One number a spot sorts much sooner than three; odd factors this large let no two spots meet.
    spot = grid @ np.array([0x9E3779B97F4A7C15, 0xC2B2AE3D27D4EB4F, 0x165667B19E3779F9], np.uint64).view(
        np.int64
    )
    _, first, to = np.unique(spot, return_index=True, return_inverse=True)
    return first, to


def gathered(points, near):
    """The same points, with those on one place that are this near to each other. A single grid has lines between some."""
    first, to = _spots(np.round(points / (0.01 * near)).astype(np.int64))
    own, a, b = points[first], [], []
    for shift in np.ndindex(2, 2, 2):
        spots, of = _spots(np.floor(own / (2 * near) + np.array(shift) / 2).astype(np.int64))
        a.append(np.arange(len(own)))
        b.append(spots[of])
    return own[linked(len(own), np.concatenate(a), np.concatenate(b))][to]


def _cut_up(shape):
    """Triangles of faces with many corners, by Blender: it leaves no corner out, so nothing tears open."""
    mesh = _mesh(shape, 'cut')
    try:
        mesh.update()
        mesh.calc_loop_triangles()
        n = len(mesh.loop_triangles)
        points, faces = np.empty(n * 3, np.int32), np.empty(n, np.int32)
        mesh.loop_triangles.foreach_get('vertices', points)
        mesh.loop_triangles.foreach_get('polygon_index', faces)
        return points.reshape(-1, 3), faces
    finally:
        bpy.data.meshes.remove(mesh)


def from_triangles(points, triangles, colors=0):
    n = len(triangles)
    return Surface(
        np.asarray(points, float).reshape(-1, 3),
        np.asarray(triangles, np.int32).reshape(-1),
        np.full(n, 3, np.int32),
        np.broadcast_to(np.asarray(colors, np.int32), n).copy(),
    )


def merged(surfaces):
    """Several as one, each keeping its own points."""
    at = np.cumsum([0] + [len(s.points) for s in surfaces])
    return Surface(
        np.concatenate([s.points for s in surfaces]),
        np.concatenate([s.corners + n for s, n in zip(surfaces, at)]).astype(np.int32),
        np.concatenate([s.sizes for s in surfaces]),
        np.concatenate([s.colors for s in surfaces]),
    )


def read(mesh):
    n, c, f = len(mesh.vertices), len(mesh.loops), len(mesh.polygons)
    points = np.empty(n * 3, np.float32)
    corners = np.empty(c, np.int32)
    starts = np.empty(f, np.int32)
    colors = np.zeros(f, np.int32)
    if f:
        # Attributes read into exactly their own type are a hundred times quicker than vertices and loops.
        mesh.attributes['.corner_vert'].data.foreach_get('value', corners)
        mesh.polygons.foreach_get('loop_start', starts)
        # Textured surfaces have their printable colours beside the picture.
        index = mesh.attributes.get('printed') or mesh.attributes.get('material_index')
        if index:
            index.data.foreach_get('value', colors)
    if n:
        mesh.attributes['position'].data.foreach_get('vector', points)
    sizes = np.diff(np.append(starts, c)).astype(np.int32)
    return Surface(points.reshape(-1, 3).astype(float), corners, sizes, colors)


def _mesh(surface, name):
    mesh = bpy.data.meshes.new(name)
    mesh.vertices.add(len(surface.points))
    mesh.loops.add(len(surface.corners))
    mesh.polygons.add(len(surface.sizes))
    if len(surface.sizes):
        mesh.attributes['position'].data.foreach_set('vector', surface.points.astype(np.float32).reshape(-1))
        mesh.attributes['.corner_vert'].data.foreach_set('value', surface.corners.astype(np.int32))
        mesh.polygons.foreach_set('loop_start', surface.starts())
        if surface.colors.any():
            mesh.attributes.new('material_index', 'INT', 'FACE').data.foreach_set(
                'value', surface.colors.astype(np.int32)
            )
    return mesh


def _doubled(surface, corners, count):
    """For each size of face: their numbers, their corners, and which of them lie on another one, back to back or looking
    the same way."""
    starts = surface.starts()
    for size in np.unique(surface.sizes):
        alike = np.flatnonzero(surface.sizes == size)
        own = corners[starts[alike][:, None] + np.arange(size)]
        yield alike, own, *doubles(own, count)


def unfolded(surface):
    """Of two faces with the same corners Blender keeps one, which tears the solid open. Back to back both go; where they
    look the same way, one gets a point in its middle."""
    points = surface.points
    keep = np.ones(len(surface.sizes), bool)
    fans = []
    for alike, corners, gone, again in _doubled(surface, surface.corners, len(points)):
        size = corners.shape[1]
        keep[alike[gone + again]] = False
        for i in again:
            middle = np.full(size, len(points) + len(fans))
            fan = np.stack([corners[i], np.roll(corners[i], -1), middle], 1)
            fans.append((points[corners[i]].mean(0), fan, np.full(size, surface.colors[alike[i]])))
    if keep.all():
        return surface
    left = surface.faces_kept(keep, False)
    if not fans:
        return left
    middles, triangles, colors = zip(*fans)
    added = from_triangles([], np.concatenate(triangles), np.concatenate(colors))
    return Surface(
        np.concatenate([points, middles]),
        np.concatenate([left.corners, added.corners]),
        np.concatenate([left.sizes, added.sizes]),
        np.concatenate([left.colors, added.colors]),
    )


def write(surface, name='part'):
    """A new Blender mesh."""
    mesh = _mesh(unfolded(surface), name)
    mesh.update(calc_edges=True)
    mesh.validate()
    shade(mesh)
    return mesh


def shade(mesh):
    """Curved surfaces smooth, edges hard."""
    if len(mesh.polygons):
        mesh.polygons.foreach_set('use_smooth', np.ones(len(mesh.polygons), bool))
        mesh.set_sharp_from_angle(angle=radians(SHARP))


def from_bodies(bodies, palette=None):
    """The kit's solids as one surface, and the colour list it numbers: a new one, or `palette` with what it lacked."""
    palette = [] if palette is None else palette
    out = []
    for b in bodies:
        tints, which = b.paint or ([b.color], 0)
        for tint in tints:
            if tint.lower() not in palette:
                palette.append(tint.lower())
        slots = np.array([palette.index(tint.lower()) for tint in tints], np.int32)[which]
        faces = np.asarray(b.faces, np.int32)
        out.append(
            Surface(
                np.asarray(b.points, float),
                faces.reshape(-1),
                np.full(len(faces), faces.shape[1], np.int32),
                np.broadcast_to(slots, len(faces)).copy(),
            )
        )
    return merged(out), palette


def to_bodies(shape, palette, name):
    """The kit's solids: one of all that are painted, and one for each colour of the others."""
    t, owner = shape.triangles()
    slots = np.minimum(shape.colors[owner], len(palette) - 1)
    piece = shape.shells()[owner]
    low, high = np.full(piece.max(initial=-1) + 1, len(palette)), np.zeros(piece.max(initial=-1) + 1, int)
    np.minimum.at(low, piece, slots)
    np.maximum.at(high, piece, slots)
    group = np.where(low[piece] < high[piece], -1, slots)
    out = []
    for i in np.unique(group):
        mine = group == i
        used, faces = np.unique(t[mine], return_inverse=True)
        tints, which = np.unique(slots[mine], return_inverse=True)
        names = tuple(palette[k] for k in tints)
        main = names[np.bincount(which).argmax()]
        paint = (names, which) if len(names) > 1 else None
        out.append(Body(str(name), main, shape.points[used], faces.reshape(-1, 3), paint=paint))
    return out
