"""A surface as arrays, which is the form that all of the engine works on, and its conversion from and to Blender's
meshes.

Faces may have any number of corners. `colors` are indices into the part's list of colors.
"""

from dataclasses import dataclass, replace
from math import radians

import bpy
import numpy as np
from kit.body import Body
from kit.heal import doubles, healed, linked, marks, renumbered

SHARP = 35
"""Angle in degrees. Edges that are bent more than this are shaded as hard edges."""
MOST_SHELLS = 1500
"""A surface with more shells than this isn't just a few loose things, so its shells aren't looked at one by one."""


@dataclass
class Surface:
    points: np.ndarray
    """(N, 3) float64"""
    corners: np.ndarray
    """the point at each corner, face after face"""
    sizes: np.ndarray
    """the number of corners of each face"""
    colors: np.ndarray
    """the color index of each face"""

    def starts(self):
        return (np.cumsum(self.sizes) - self.sizes).astype(np.int32)

    def triangles(self):
        """Returns the points of each triangle, and the face that each triangle belongs to."""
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
        """Returns the faces with four corners, and their points. Each face is split into triangles at its first
        point."""
        quad = np.flatnonzero(self.sizes == 4)
        q = self.corners[self.starts()[quad][:, None] + [0, 1, 2, 3]]
        a, b, c, d = (self.points[q[:, i]] for i in range(4))
        # A quad with an inner corner must be split there.
        other = np.einsum('ij,ij->i', np.cross(b - a, c - a), np.cross(c - a, d - a)) < 0
        q[other] = np.roll(q[other], -1, 1)
        return quad, q

    def unbent(self):
        """Splits faces that aren't flat into triangles, because each program would fold them differently."""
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
        """One normal per face. Its length is twice the face's area."""
        p = self.points[self.corners]
        starts = self.starts()
        after = np.arange(1, len(self.corners) + 1)
        after[starts + self.sizes - 1] = starts
        return np.add.reduceat(np.cross(p, p[after]), starts, 0) if len(starts) else np.zeros((0, 3))

    def main_color(self):
        """The color that covers the largest area. Paint and pictures cover many small faces, so their number says
        little."""
        return np.bincount(self.colors, np.linalg.norm(self.normals(), axis=1)).argmax()

    def point_normals(self):
        """One normal of length 1 per point. Large faces around the point count more."""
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
        """Flags the groups of faces that look inwards, as those around a cavity do. Groups with holes work, too."""
        return self.volumes(label) < 0

    def volumes(self, label):
        """The volume of each group of faces. It is negative if the faces look inwards."""
        t, owner = self.triangles()
        of = label[owner]
        count = np.bincount(of)
        middle = np.stack([np.bincount(of, axis) for axis in self.points[t].mean(1).T], 1) / count[:, None]
        a, b, c = (self.points[t] - middle[of][:, None]).transpose(1, 0, 2)
        return np.bincount(of, np.einsum('ij,ij->i', a, np.cross(b, c))) / 6

    def edges(self):
        """The start and end point of the edge that begins at each corner."""
        after = np.arange(1, len(self.corners) + 1)
        starts = self.starts()
        after[starts + self.sizes - 1] = starts
        return self.corners, self.corners[after]

    def meeting(self):
        """The number of the edge that begins at each corner. All faces that meet at an edge have the same number for
        it."""
        a, b = self.edges()
        return np.unique(
            np.minimum(a, b).astype(np.int64) * len(self.points) + np.maximum(a, b), return_inverse=True
        )[1]

    def open_edges(self):
        """The number of edges that lack a neighbor running the other way. 0 for a closed solid."""
        return int(self.lacking()[0].sum()) if len(self.sizes) else 0

    def lacking(self):
        """Returns how many neighbors each edge lacks, and the number of the edge that begins at each corner."""
        a, b = self.edges()
        which = self.meeting()
        return np.abs(np.bincount(which, np.where(a < b, 1, -1))), which

    def torn(self):
        """Flags the faces whose shell isn't closed."""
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
        """Keeps only the flagged faces. Points that no face uses any more are removed, unless `tidy` is off."""
        corners = self.corners[np.repeat(keep, self.sizes)]
        if not tidy:
            return Surface(self.points, corners, self.sizes[keep], self.colors[keep])
        used, corners = renumbered(corners, len(self.points))
        return Surface(self.points[used], corners, self.sizes[keep], self.colors[keep])

    def parted(self, label):
        """One surface for each group of faces. They are made together, because thousands of them would take minutes
        one by one."""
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
        """Returns the surface as triangles, with points on the same spot merged. Triangles that shrink to
        nothing are removed."""
        grid = np.round(self.points / step).astype(np.int64)
        first, to = _spots(grid)
        t, owner = self.triangles()
        t = to[t]
        real = (t[:, 0] != t[:, 1]) & (t[:, 1] != t[:, 2]) & (t[:, 2] != t[:, 0])
        t, owner = t[real], owner[real]
        used, t = renumbered(t, len(first))
        return from_triangles(grid[first[used]] * step, t, self.colors[owner])

    def spare(self, step):
        """Flags duplicate faces, which enclose nothing. Where solids touch back to back, both faces are flagged.
        Where somebody copied a surface in place, or a program wrote both sides of every face, one face stays."""
        first, to = _spots(np.round(self.points / step).astype(np.int64))
        laid = replace(self, points=self.points[first], corners=to[self.corners])
        key = np.add.reduceat(marks(len(first))[laid.corners], self.starts())
        _, kept, group, many = np.unique(key, return_index=True, return_inverse=True, return_counts=True)
        twice = many[group] > 1
        both, again = np.zeros(len(twice), bool), np.ones(len(twice), bool)
        again[kept] = False
        if not twice.any():
            return both
        for faces, _, gone, _ in _doubled(laid, laid.corners, len(first)):
            both[faces[gone]] = True
        edge = laid.meeting()
        # Decide for each patch of duplicate faces whether one copy stays, because a single face doesn't tell.
        own, on = edge[self.starts()], np.repeat(twice, self.sizes)
        patch = linked(edge.max() + 1, edge[on], np.repeat(own, self.sizes)[on])

        def left(gone):
            return np.bincount(edge[np.repeat(~gone, self.sizes)], minlength=len(patch))

        def sums(edges):
            return np.bincount(patch, edges, len(patch))

        if_one_stays, if_both_go = left(again), left(both)
        copied = sums((if_one_stays == 1) + if_one_stays % 2) < sums((if_both_go == 1) + if_both_go % 2)
        # A patch that is connected to no other face stays if it is closed. An open one, such as a cape without
        # thickness, encloses nothing, and stays only if there is nothing else.
        alone = (sums(left(twice)) == 0) & ((sums(if_one_stays == 1) == 0) | both.all())
        return np.where((copied | alone)[patch[own]], again, both)

    def once(self, step):
        """Returns the surface without duplicate faces, see `spare`."""
        spare = self.spare(step)
        return self.faces_kept(~spare) if spare.any() else self

    def printable(self):
        """The surface as slicers need it: points on a grid, no scraps, and no solids that touch along an edge."""
        return from_triangles(*healed(self.points, self.triangles()[0]))

    def shells(self):
        """The number of each face's shell. A shell is a group of connected faces."""
        label = linked(len(self.points), *self.edges())
        _, of_face = np.unique(label[self.corners[self.starts()]], return_inverse=True)
        return of_face

    def boxes(self, label):
        """The lowest and highest corner of each group of faces."""
        corner = np.repeat(label, self.sizes)
        low = np.full((label.max(initial=-1) + 1, 3), np.inf)
        high = -low
        np.minimum.at(low, corner, self.points[self.corners])
        np.maximum.at(high, corner, self.points[self.corners])
        return low, high

    def apart(self):
        """Numbers the things that lie beside each other, such as a jar and its lid. Shells whose boxes touch are one
        thing. If there are very many shells, all of them are one thing."""
        label = self.shells()
        count = label.max(initial=-1) + 1
        if count > MOST_SHELLS:
            return np.zeros_like(label)
        low, high = self.boxes(label)
        touch = (low[:, None] < high + 0.1).all(2) & (low < high[:, None] + 0.1).all(2)
        _, of_shell = np.unique(linked(count, *np.nonzero(touch)), return_inverse=True)
        return of_shell[label]


def _spots(grid):
    """Returns the first point on each spot, and the number of each point's spot."""
    # One number per spot sorts much faster than three. With odd factors this large, different spots get different
    # numbers.
    spot = grid @ np.array([0x9E3779B97F4A7C15, 0xC2B2AE3D27D4EB4F, 0x165667B19E3779F9], np.uint64).view(
        np.int64
    )
    _, first, to = np.unique(spot, return_index=True, return_inverse=True)
    return first, to


def gathered(points, near):
    """Moves points that are this near to each other to the same place. A single grid wouldn't do, because its lines
    separate some neighbors."""
    first, to = _spots(np.round(points / (0.01 * near)).astype(np.int64))
    own, a, b = points[first], [], []
    for shift in np.ndindex(2, 2, 2):
        spots, of = _spots(np.floor(own / (2 * near) + np.array(shift) / 2).astype(np.int64))
        a.append(np.arange(len(own)))
        b.append(spots[of])
    return own[linked(len(own), np.concatenate(a), np.concatenate(b))][to]


def _cut_up(shape):
    """Splits faces with many corners into triangles. Blender does it, because it leaves out no corner, so the
    surface stays closed."""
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
    """Several surfaces as one. Each keeps its own points."""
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
        # Reading attributes into arrays of exactly their own type is a hundred times faster than reading vertices
        # and loops.
        mesh.attributes['.corner_vert'].data.foreach_get('value', corners)
        mesh.polygons.foreach_get('loop_start', starts)
        # Textured surfaces have their printable colors in a separate attribute.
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
    """For each size of face: the faces, their corners, and which of them lie on another face, first those back to
    back, then those that look the same way."""
    starts = surface.starts()
    for size in np.unique(surface.sizes):
        faces = np.flatnonzero(surface.sizes == size)
        own = corners[starts[faces][:, None] + np.arange(size)]
        yield faces, own, *doubles(own, count)


def unfolded(surface):
    """Blender keeps only one of two faces with the same corners, which would tear the solid open. So if the two are
    back to back, both are removed. If they look the same way, one of them gets another point in its middle."""
    points = surface.points
    keep = np.ones(len(surface.sizes), bool)
    fans = []
    for faces, corners, back_to_back, again in _doubled(surface, surface.corners, len(points)):
        size = corners.shape[1]
        keep[faces[back_to_back + again]] = False
        for i in again:
            middle = np.full(size, len(points) + len(fans))
            fan = np.stack([corners[i], np.roll(corners[i], -1), middle], 1)
            fans.append((points[corners[i]].mean(0), fan, np.full(size, surface.colors[faces[i]])))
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
    mesh = _mesh(unfolded(surface), name)
    mesh.update(calc_edges=True)
    mesh.validate()
    shade(mesh)
    return mesh


def shade(mesh):
    """Shades curved surfaces smoothly, but keeps edges hard."""
    if len(mesh.polygons):
        mesh.polygons.foreach_set('use_smooth', np.ones(len(mesh.polygons), bool))
        mesh.set_sharp_from_angle(angle=radians(SHARP))


def from_bodies(bodies, palette=None):
    """Turns bodies of the kit into one surface. Also returns its list of colors: a new one, or `palette`
    with the missing colors added."""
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
    """Turns a surface into bodies of the kit: one body for all painted shells, and one per color for the others."""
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
