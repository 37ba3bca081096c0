"""Repairs faces that meet along an edge without sharing all corners on it.

Programs that build from cubes write such faces, because they make each face as large as possible. For a slicer such
an edge is a tear: it leaves out whole layers of a solid that looks closed.
"""

import bmesh
import numpy as np
from mathutils.bvhtree import BVHTree

from . import surface

NEAR = 1e-5
"""Share of the model's size. A corner that is this close to an edge lies on it."""
MOST = 300_000
"""Limit for open edges. A surface with more of them is torn all over."""


def sewn(shape):
    """Splits faces at each corner that lies on their edge."""
    torn = shape.open_edges()
    if not 0 < torn < MOST:
        return shape
    t, owner = shape.triangles()
    found = _on_edges(surface.from_triangles(shape.points, t))
    if not found:
        return shape
    count = len(shape.points)
    split = np.isin(t.astype(np.int64) * count + t[:, [1, 2, 0]], [a * count + b for a, b in found]).any(1)
    new, of = [], []
    for ring, face in zip(t[split].tolist(), owner[split].tolist(), strict=True):
        parts = _split(ring, found)
        new += parts
        of += [face] * len(parts)
    t, owner = np.concatenate([t[~split], new]), np.concatenate([owner[~split], of])
    out = surface.from_triangles(shape.points, t, shape.colors[owner])
    return out if out.open_edges() < torn else shape


def sew(mesh):
    """Splits a mesh's faces at each corner that lies on their edge. A picture on the mesh stays in place."""
    shape = surface.read(mesh)
    found = _on_edges(shape) if 0 < shape.open_edges() < MOST else {}
    if not found:
        return
    bm = bmesh.new()
    bm.from_mesh(mesh)
    corners, merged = [*bm.verts], {}
    for (start, end), on in found.items():
        if start > end and (end, start) in found:
            continue
        at = corners[start]
        for i in on:
            edge = bm.edges.get((at, corners[end]))
            far = (corners[i].co - at.co).length / edge.calc_length()
            _, at = bmesh.utils.edge_split(edge, at, far)
            merged[at] = corners[i]
    bmesh.ops.weld_verts(bm, targetmap=merged)
    bm.to_mesh(mesh)
    bm.free()


def _on_edges(shape):
    """{(start, end) of an open edge: the corners of other edges that lie on it, in order}"""
    lacking, edge = shape.lacking()
    ends = np.unique(np.stack(shape.edges(), 1)[lacking[edge] > 0], axis=0)
    points = shape.points - shape.points.mean(0)
    near = NEAR * float(np.ptp(points, axis=0).max())
    tree = BVHTree.FromPolygons(points.tolist(), ends[:, [0, 1, 1]].tolist(), all_triangles=True)
    found = {}
    for i in np.unique(ends).tolist():
        for _, _, edge, _ in tree.find_nearest_range(points[i].tolist(), near):
            start, end = ends[edge].tolist()
            line = points[end] - points[start]
            long = np.linalg.norm(line)
            far = (points[i] - points[start]) @ line / max(long, 1e-12)
            if near < far < long - near:
                found.setdefault((start, end), []).append((far, i))
    return {edge: [i for _, i in sorted(on)] for edge, on in found.items()}


def _split(ring, found):
    for _ in range(3):
        a, b, c = ring
        if on := found.get((a, b)):
            row = [a, *on, b]
            return [t for pair in zip(row, row[1:]) for t in _split([*pair, c], found)]
        ring = [b, c, a]
    return [ring]
