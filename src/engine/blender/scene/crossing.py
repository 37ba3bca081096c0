"""Combines two closed solids by working only on the faces that meet. On a fine surface that takes a second, while
the exact solver alone needs a minute. The result may be wrong, so solid.py checks it, and uses the slow way if
necessary."""

from contextlib import contextmanager
from dataclasses import replace

import bpy
import numpy as np
from kit.heal import renumbered
from mathutils import Vector
from mathutils.bvhtree import BVHTree

from . import surface
from .rays import Rays

SLACK = 1e-4
HAIR = 0.003
"""A distance in mm that is too small to see or measure in a print"""
GRID = 2**-18


def combined(a, b, how, hair=HAIR):
    """Returns None if the solids can't be combined this way, for example because one of them crosses itself."""
    both = surface.merged([a, b])
    second = np.arange(len(both.sizes)) >= len(a.sizes)
    met, trees = _meeting(a, b)
    if met.any():
        both, source = _cut(both, met, second)
        second = second[source]
        if _frayed(both, second):
            # The solver can't handle edges that lie exactly in faces, such as those of a round hole in a figure made
            # of cubes. So try once more with a slightly larger cutter.
            return combined(a, larger(b, hair), how, 0) if hair and how == 'difference' else None
    keep = _kept(both, second, (a, b), trees, how)
    own, cutter = both.faces_kept(keep & ~second, False), both.faces_kept(keep & second, False)
    if how == 'difference':
        cutter = cutter.flipped()
    sizes = np.concatenate([own.sizes, cutter.sizes])
    out = surface.Surface(
        both.points,
        np.concatenate([own.corners, cutter.corners]),
        sizes,
        np.concatenate([own.colors, cutter.colors]),
    )
    return out.faces_kept(np.ones(len(sizes), bool))


def larger(shape, by):
    """Enlarges the shape by this much on all sides. A cutter that ends exactly at the solid's surface would leave a
    thin film."""
    low, high = shape.points.min(0), shape.points.max(0)
    middle = (low + high) / 2
    return replace(shape, points=middle + (shape.points - middle) * (1 + 2 * by / np.maximum(high - low, by)))


def trees_near(a, b):
    """For each solid, in the space that both share: a search tree of its triangles, their corners, and the faces
    that they belong to."""
    low = np.maximum(a.points.min(0), b.points.min(0)) - SLACK
    high = np.minimum(a.points.max(0), b.points.max(0)) + SLACK
    for s in (a, b):
        t, owner = s.triangles()
        p = s.points[t]
        here = (p.min(1) <= high).all(1) & (p.max(1) >= low).all(1)
        used, t = renumbered(t[here], len(s.points))
        tree = BVHTree.FromPolygons(s.points[used].tolist(), t.tolist(), all_triangles=True)
        yield tree, p[here], owner[here]


def _meeting(a, b):
    """Flags the faces that cross or touch the other solid, and those next to them: first a's faces, then b's. Also
    returns both search trees."""
    trees, corners, owners = zip(*trees_near(a, b))
    pairs = np.array(trees[0].overlap(trees[1]), int).reshape(-1, 2)
    planes = [_planes(p) for p in corners]
    flags = []
    for i, s in enumerate((a, b)):
        met = np.zeros(len(s.sizes), bool)
        met[owners[i][pairs[:, i]]] = True
        # Faces in the same plane may lie on each other without crossing.
        met[owners[i][np.isin(planes[i], planes[1 - i])]] = True
        spots = np.zeros(len(s.points), bool)
        spots[s.corners[np.repeat(met, s.sizes)]] = True
        flags.append(np.logical_or.reduceat(spots[s.corners], s.starts()))
    return np.concatenate(flags), trees


def _planes(corners):
    """A key for each triangle's plane. It is the same for all triangles in one plane, whichever way they look."""
    normal = np.cross(corners[:, 1] - corners[:, 0], corners[:, 2] - corners[:, 0])
    normal /= np.maximum(np.linalg.norm(normal, axis=1, keepdims=True), 1e-12)
    way = np.round(normal * 1e4)
    first = np.take_along_axis(way, (way != 0).argmax(1)[:, None], 1)
    turn = np.where(first < 0, -1, 1)
    height = (normal * corners[:, 0]).sum(1, keepdims=True)
    plane = np.column_stack([way * turn, np.round(height * turn / SLACK)]).astype(np.int64)
    return np.ascontiguousarray(plane).view('V32').ravel()


def _cut(both, met, second):
    """Cuts the faces that meet along their common lines. Returns the new surface, and the old face that each new one
    was part of."""
    patch = both.faces_kept(met)
    # Round the points: a tiny distance between points that should be one would leave a gap.
    patch.points = np.round(patch.points / GRID) * GRID
    used = np.unique(both.corners[np.repeat(met, both.sizes)])
    mesh = surface._mesh(patch, 'cut')
    mesh.update(calc_edges=True)
    number = np.flatnonzero(met).astype(np.int32)
    mesh.attributes.new('source', 'INT', 'FACE').data.foreach_set('value', number)
    mesh.polygons.foreach_set('select', ~second[met])
    with only_active(mesh):
        bpy.ops.object.mode_set(mode='EDIT')
        bpy.ops.mesh.intersect(mode='SELECT_UNSELECT', separate_mode='NONE', solver='EXACT')
        bpy.ops.object.mode_set(mode='OBJECT')
        new = surface.read(mesh)
        source = np.empty(len(new.sizes), np.int32)
        mesh.attributes['source'].data.foreach_get('value', source)
    rest = both.faces_kept(~met, False)
    # Merge points on the same spot. The solids' own points keep their exact places.
    spots = np.concatenate([patch.points, new.points]).astype(np.float32) + np.float32(0)
    _, first, spot = np.unique(spots, axis=0, return_index=True, return_inverse=True)
    numbers = np.concatenate([used, len(both.points) + np.arange(len(new.points))])
    to = numbers[first[spot.reshape(-1)]]
    table = np.arange(len(both.points))
    table[used] = to[: len(used)]
    whole = surface.Surface(
        np.concatenate([both.points, new.points]),
        np.concatenate([table[rest.corners], to[len(used) :][new.corners]]).astype(np.int32),
        np.concatenate([rest.sizes, new.sizes]),
        np.concatenate([rest.colors, both.colors[source]]),
    )
    return whole, np.concatenate([np.flatnonzero(~met), source])


@contextmanager
def only_active(mesh):
    """Makes the mesh the only active object for a moment. Afterwards the earlier selection is restored,
    because build steps (scripts by an AI) continue with it."""
    layer, tools = bpy.context.view_layer, bpy.context.tool_settings
    picks = tuple(tools.mesh_select_mode)
    active, chosen = layer.objects.active, bpy.context.selected_objects
    mode = active.mode if active else 'OBJECT'
    if mode != 'OBJECT':
        bpy.ops.object.mode_set(mode='OBJECT')
    for o in chosen:
        o.select_set(False)
    o = bpy.data.objects.new('cut', mesh)
    bpy.context.scene.collection.objects.link(o)
    layer.objects.active = o
    tools.mesh_select_mode = (False, False, True)
    try:
        yield
    finally:
        bpy.data.objects.remove(o)
        bpy.data.meshes.remove(mesh)
        layer.objects.active, tools.mesh_select_mode = active, picks
        for o in chosen:
            o.select_set(True)
        if mode != 'OBJECT':
            bpy.ops.object.mode_set(mode=mode)


def _edges(both, second):
    """Returns the edges, the faces sorted by their edges, where a new edge begins, and for each edge whether only
    faces of one solid meet there."""
    a, b = both.edges()
    edge = np.minimum(a, b).astype(np.int64) * len(both.points) + np.maximum(a, b)
    order = np.argsort(edge)
    edge, face = edge[order], np.repeat(np.arange(len(both.sizes)), both.sizes)[order]
    new = np.diff(edge, prepend=-1) != 0
    starts = np.flatnonzero(new)
    pure = np.minimum.reduceat(second[face], starts) == np.maximum.reduceat(second[face], starts)
    return edge[starts], face, new, pure


def _frayed(both, second):
    """True if the line along which the two solids cross ends anywhere. The faces inside and outside of the
    other solid are then connected, and one of these areas would disappear."""
    edge, _, _, pure = _edges(both, second)
    ends = np.concatenate([edge[~pure] // len(both.points), edge[~pure] % len(both.points)])
    return bool((np.bincount(ends) % 2).any())


def _areas(both, second):
    """A number for each face. Faces that are connected without crossing the other solid have the same number."""
    _, face, new, pure = _edges(both, second)
    joined = ~new & pure[np.cumsum(new) - 1]
    joined = np.flatnonzero(joined)
    return surface.linked(len(both.sizes), face[joined - 1], face[joined])


def _kept(both, second, solids, trees, how):
    """Flags the faces that belong to the result. In each connected area only the largest triangle is tested."""
    t, owner = both.triangles()
    p = both.points[t]
    normal = np.cross(p[:, 1] - p[:, 0], p[:, 2] - p[:, 0])
    area = _areas(both, second)
    order = np.lexsort(((normal * normal).sum(1), area[owner]))
    last = order[np.flatnonzero(np.diff(area[owner][order], append=-1))]
    rays = [None, None]
    keep = np.zeros(len(both.sizes), bool)
    for i in last:
        mine = int(second[owner[i]])
        point = p[i].mean(0)
        keep[area[owner[i]]] = _stays(point, normal[i], mine, how, solids, trees, rays)
    return keep[area]


def _stays(point, normal, mine, how, solids, trees, rays):
    other = 1 - mine
    _, facing, _, off = trees[other].find_nearest(point, SLACK)
    if off is not None:
        alignment = facing.dot(Vector(normal).normalized())
        if abs(alignment) > 1 - 1e-6:
            # The face lies on the other solid. If both have the same face, the solver has kept only one.
            return how != 'difference' if alignment > 0 else how == 'difference' and not mine
    rays[other] = rays[other] or Rays(solids[other])
    within = rays[other].inside(point)
    return within == (how == 'intersect' or (how == 'difference' and mine == 1))
