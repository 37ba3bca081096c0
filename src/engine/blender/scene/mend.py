import bmesh
import bpy
import numpy as np
from wire import Refused

from . import flat_paint, parts, solid, surface


MOST_SHELLS = 60
"""If there are more shells than this, they aren't checked one by one."""
FLAKES = 0.05
"""Share of a model's surface that may be left out when the model is cut. Anything larger is a part of the model that
came apart."""


def worked(shape, work):
    """Runs `work(bm)` on a surface as a BMesh. Returns the new surface."""
    mesh = surface.write(shape)
    bm = bmesh.new()
    bm.from_mesh(mesh)
    try:
        work(bm)
        bm.to_mesh(mesh)
        return surface.read(mesh)
    finally:
        bm.free()
        bpy.data.meshes.remove(mesh)


def closed_part(part):
    """A part's surface in the world, closed, as it is needed to cut and combine it. Many files have small holes. If
    they can't be closed, the owner gets an error, because half the shape would vanish. A picture on the part becomes
    face colors, because it would move on another surface."""
    flat_paint.flatten([part])
    shape = parts.shape(part, True)
    if not shape.open_edges():
        return shape
    shape = closed(shape)
    if shape.open_edges():
        name = parts.facts(part)['name'][:40]
        raise Refused(
            f'"{name}" has holes that are too large to close. Thicken it, or use "Fix model" in the 3D Studio first.'
        )
    return shape


def closed(shape):
    """Merges points, fills holes, and turns every piece outwards. Pieces without holes keep all their points,
    because merging tears fine ones open."""
    shape = without_walls(shape, True)
    torn = shape.torn()
    sound, rest, best = shape.faces_kept(~torn), shape.faces_kept(torn), None
    # Some programs write each triangle slightly apart from its neighbors.
    for near in (1e-5, 1e-4, 1e-3) if torn.any() else ():
        out = _closed(rest, near)
        if best is None or out.open_edges() < best.open_edges():
            best = out
        if not best.open_edges():
            break
    # Anything still open is a loose triangle, or a door without thickness. It encloses nothing.
    if best and best.open_edges() and np.bincount(best.shells()).max() < 4:
        small, large = (np.linalg.norm(s.normals(), axis=1).sum() for s in (best, sound))
        best = best if small > FLAKES * large else None
    return solid.inside_out(surface.merged([sound, best] if best else [sound]))


def _closed(shape, near):
    def work(bm):
        bmesh.ops.remove_doubles(
            bm, verts=bm.verts, dist=max(1e-4, float(np.ptp(shape.points, axis=0).max()) * near)
        )
        loose = [v for v in bm.verts if not v.link_faces]
        bmesh.ops.delete(bm, geom=loose, context='VERTS')
        for again in range(8):
            border = [e for e in bm.edges if e.is_boundary]
            if not border:
                break
            if again > 1:
                # Holes that touch in a point can't be told apart. Without the faces between them they become one
                # hole.
                between = {f for e in border for v in e.verts for f in v.link_faces}
                if len(between) > len(bm.faces) / 4:
                    break
                bmesh.ops.delete(bm, geom=list(between), context='FACES')
                border = [e for e in bm.edges if e.is_boundary]
            bmesh.ops.holes_fill(bm, edges=border, sides=0)
            bmesh.ops.triangulate(bm, faces=[f for f in bm.faces if len(f.verts) > 4])

    out = one_way(worked(shape, work))
    label = out.shells()
    # Leave out crumbs without volume.
    whole = out.faces_kept((np.bincount(label) >= 4)[label])
    return whole if len(whole.sizes) else out


def one_way(shape):
    """Turns faces until all faces of a piece look the way that most of them did: outwards, except around cavities."""
    if not shape.open_edges():
        return shape
    whole = worked(shape, lambda bm: bmesh.ops.recalc_face_normals(bm, faces=bm.faces))
    if len(whole.sizes) != len(shape.sizes):
        return whole
    label = shape.shells()
    hollow = shape.inwards(label)[label]
    if not hollow.any():
        return whole
    return surface.merged([whole.faces_kept(~hollow), whole.faces_kept(hollow).flipped()])


def facing_out(shape):
    """Turns faces outwards. Some programs turn single faces of a closed surface inwards, which then look like holes,
    or all faces of a mirrored body."""
    if shape.open_edges():
        shape = surface.unfolded(without_walls(shape))
        whole = one_way(shape)
        if whole.open_edges() or len(whole.sizes) != len(shape.sizes):
            return shape
        shape = whole
    return solid.inside_out(shape) if shape.shells().max(initial=-1) < MOST_SHELLS else shape


def without_walls(shape, flaps=False):
    """Removes walls within a solid. Drawing programs leave them between the rooms of a house, for example. They
    enclose nothing, and look like holes, because their edges have one face too many. `flaps` also removes small
    sheets that stand on the solid, such as a roof's eaves."""
    if not shape.open_edges():
        return shape
    t, owner = shape.triangles()
    n = len(t)
    # Number both sides of each face: the front has the number of the face, and the back a number that is n
    # higher.
    a, b, c = t.ravel(), t[:, [1, 2, 0]].ravel(), t[:, [2, 0, 1]].ravel()
    low, high = np.minimum(a, b), np.maximum(a, b)
    edge = low.astype(np.int64) * len(shape.points) + high
    if np.unique(edge, return_counts=True)[1].max() < 3:
        return shape
    # Around each edge, one side of a face and the opposite side of the next face look at each other. They belong to
    # the same room.
    p = shape.points - shape.points.mean(0)
    axis = p[high] - p[low]
    side = np.cross(axis, np.eye(3)[np.abs(axis).argmin(1)])
    side /= np.maximum(np.linalg.norm(side, axis=1, keepdims=True), 1e-12)
    up = np.cross(axis, side) / np.maximum(np.linalg.norm(axis, axis=1, keepdims=True), 1e-12)
    way = p[c] - p[low]
    order = np.lexsort((np.arctan2((way * up).sum(1), (way * side).sum(1)), edge))
    first = np.flatnonzero(np.diff(edge[order], prepend=-1))
    after = np.arange(1, len(order) + 1)
    after[np.append(first[1:], len(order)) - 1] = first
    face, back = np.arange(3 * n) // 3, np.where(a < b, n, 0)
    room = surface.linked(2 * n, (face + n - back)[order], (face + back)[order[after]])
    normal = np.cross(p[t[:, 1]] - p[t[:, 0]], p[t[:, 2]] - p[t[:, 0]])
    volume, area = (p[t[:, 0]] * normal).sum(1), np.linalg.norm(normal, axis=1)
    inside = np.bincount(room, np.concatenate([-volume, volume]), 2 * n) > 0
    # If nearly all faces around a room look into it, it is a cavity. Otherwise it is solid, with inner walls.
    looking = np.bincount(room, np.concatenate([area, 0 * area]), 2 * n)
    hollow = looking > 0.9 * np.bincount(room, np.concatenate([area, area]), 2 * n)
    filled = (inside & ~hollow)[room]
    # Both sides of a sheet that ends somewhere look into the same room.
    flap = room[:n] == room[n:]
    removed = filled[:n] & filled[n:] & ~flap
    if flaps and 0 < area[flap].sum() < FLAKES * area.sum():
        loose = shape.faces_kept(np.bincount(owner, flap, len(shape.sizes)) > 0)
        # A sheet with more faces may be a chimney, which does print.
        if np.bincount(loose.shells()).max() < 4:
            removed |= flap
    return shape.faces_kept(np.bincount(owner, ~removed, len(shape.sizes)) > 0) if removed.any() else shape


def patched(shape):
    """Closes hair-fine cracks, which cuts may leave in one of many pieces. Only pieces with a crack are changed."""
    sound = shape.printable()
    if not sound.open_edges():
        return shape
    found = sound.parted(sound.shells())
    whole = surface.merged([closed(s) if s.open_edges() else s for s in found if len(s.sizes) > 3])
    return solid.recolored(whole, shape)
