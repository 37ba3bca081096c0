"""Changes a part's surface: rounds edges, makes faces finer or coarser, and edits the points and faces that are
picked in the Edit and Paint modes."""

from math import radians

import bmesh
import numpy as np
from edit import op
from edit.whole import repainted, reworked, settle
from mathutils import Vector
from mathutils.kdtree import KDTree
from scene import footing, jointed, parts, solid, surface, textures
from scene.mend import closed_part, worked
from wire import Refused, say

MOST = 3_000_000


def rounded(shape, radius, segments, angle=30, which=lambda edge, low, high: True):
    """Rounds edges that are bent by more than `angle`. Returns the surface, the radius that fitted, and the number
    of edges."""
    low, high = shape.points.min(0), shape.points.max(0)
    asked = radius
    closed = not shape.open_edges()
    before = shape.volume()
    # Blender's own limit would reduce the radius without telling us. Only very large surfaces need it.
    huge = len(shape.sizes) > 40_000
    if not huge:
        # Earlier cuts leave splinters in flat faces, which would stop the rounding.
        shape = worked(
            shape,
            lambda bm: bmesh.ops.dissolve_limit(
                bm, angle_limit=radians(0.2), verts=bm.verts, edges=bm.edges, delimit={'MATERIAL'}
            ),
        )
    for attempt in range(18):
        done = 0
        # Each radius is tried both ways. The flat face around a screw hole is split by edges that may leave the rim
        # almost sideways: sliding along them, the new points would end up far off. Beside a notch, only sliding works.
        slide = attempt % 2 == 1

        def work(bm):
            nonlocal done
            sharp = steep(bm, angle, which, low, high)
            done = len(sharp)
            if sharp:
                bmesh.ops.bevel(
                    bm,
                    geom=sharp,
                    offset=radius,
                    offset_type='OFFSET',
                    segments=segments,
                    profile=0.5,
                    affect='EDGES',
                    clamp_overlap=huge,
                    material=-1,
                    loop_slide=slide,
                )
                bmesh.ops.remove_doubles(bm, verts=bm.verts, dist=1e-4)

        out = worked(shape, work)
        if not done:
            return out, 0, 0
        inside = (out.points.min(0) > low - 1e-3).all() and (out.points.max(0) < high + 1e-3).all()
        sound = out.volume() > 0.05 * before and not (closed and out.open_edges())
        if inside and sound and not crossing(out):
            return out, radius, done
        if not slide:
            continue
        if huge or (radius < asked * 0.4 and closed and len(shape.sizes) > 60):
            # Stop here, unless the part is a simple block. Smaller radii only help with those. `softened` rounds the
            # edges of others.
            break
        radius *= 0.75
    return softened(shape, asked, angle, which), asked, done


def steep(bm, angle, which, low, high):
    return [
        e
        for e in bm.edges
        if len(e.link_faces) == 2 and e.calc_face_angle(0) > radians(angle) and which(e, low, high)
    ]


def softened(shape, radius, angle, which):
    """Rounds edges that a bevel can't: makes an evenly fine surface, and wears it down along these edges."""
    say('Rounding the edges')
    found = []
    low, high = shape.points.min(0), shape.points.max(0)
    area = np.linalg.norm(shape.normals(), axis=1).sum() / 2
    size = max(radius / 5, float((high - low).max()) / 700, (area / 500_000) ** 0.5)

    def work(bm):
        for e in steep(bm, angle, which, low, high):
            a, b = (np.array(v.co) for v in e.verts)
            n = max(2, int(np.linalg.norm(b - a) / size) + 2)
            found.append(a + (b - a) * np.linspace(0, 1, n)[:, None])

    worked(shape, work)
    check_size(shape, size)
    out = jointed.each(shape, solid.remeshed, size)
    lines = np.concatenate(found)
    tree = KDTree(len(lines))
    for i, p in enumerate(lines):
        tree.insert(p, i)
    tree.balance()
    away = np.array([tree.find(p)[2] for p in out.points])
    weight = 0.5 * np.clip(1.6 - 1.4 * away / radius, 0, 1)[:, None]
    a, b = out.edges()
    count = np.bincount(a, minlength=len(out.points))[:, None]
    for _ in range(int(0.6 * (radius / size) ** 2) + 2):
        around = np.stack([np.bincount(a, out.points[b, i], len(out.points)) for i in range(3)], 1) / count
        out.points = out.points + weight * (around - out.points)
    return out


def crossing(shape):
    """True if faces cut through each other. Large surfaces aren't checked, because that would take too long."""
    t, _ = shape.triangles()
    if len(t) > 60_000:
        return False
    # Faces that share a point always meet. So shrink each of them a little towards its middle.
    p = shape.points[t]
    p = p + (p.mean(1, keepdims=True) - p) * 0.02
    from mathutils.bvhtree import BVHTree

    tree = BVHTree.FromPolygons(p.reshape(-1, 3).tolist(), np.arange(len(t) * 3).reshape(-1, 3).tolist())
    return any(a != b for a, b in tree.overlap(tree))


def note_radius(asked, got, notes):
    if got < asked * 0.99:
        notes.append(f"More than {got:.2g} mm doesn't fit there, so that was used.")


@op('bevel')
def bevel(ids, width, segments=1, angle=30):
    if not 0.01 <= width <= 500:
        raise Refused('Give the edges a width above 0.')
    notes, done = [], 0
    for id in ids:
        part = parts.find(id)
        shape, got, count = rounded(parts.shape(part, True), width, int(max(1, min(segments, 16))), angle)
        if count:
            done += count
            settle(part, shape, parts.palette(part))
            note_radius(width, got, notes)
    if not done:
        raise Refused('There are no sharp edges to bevel.')
    return {'select': ids, 'notes': notes}


def _chosen(edges):
    def which(edge, low, high):
        if edges == 'all':
            return True
        a, b = edge.verts[0].co, edge.verts[1].co
        way = (b - a).normalized()
        slack = 0.02 * max(high[2] - low[2], 1)
        if edges == 'upright':
            return abs(way.z) > 0.7
        level = high[2] if edges == 'top' else low[2]
        return abs(a.z - level) < slack and abs(b.z - level) < slack

    return which


@op('round')
def round_(ids, radius, edges='all', shape='round'):
    if not 0.01 <= radius <= 500:
        raise Refused('Give the edges a size above 0.')
    segments = 1 if shape == 'flat' else (4 if radius < 1.5 else 7)
    notes, done, used = [], 0, radius
    for id in ids:
        part = parts.find(id)
        new, got, count = rounded(parts.shape(part, True), radius, segments, 30, _chosen(edges))
        if count:
            done += count
            used = min(used, got)
            settle(part, new, parts.palette(part))
            note_radius(radius, got, notes)
    if not done:
        raise Refused('There are no such edges on this part.')
    return {'select': ids, 'notes': notes, 'info': {'radius': used, 'edges': done}}


@op('simplify')
def simplify(ids, keep):
    keep = min(max(keep, 0.02), 1)
    done = 0
    for id in ids:
        part = parts.find(id)
        shape = parts.shape(part, True)
        new = simpler(shape, keep)
        if new is shape:
            continue
        done += 1
        # Keep its old height above the plate, or it would no longer stand on it.
        new.points[:, 2] += shape.points[:, 2].min() - new.points[:, 2].min()
        settle(part, new, parts.palette(part))
    if not done:
        raise Refused("That's as simple as it can get without losing its form.")
    return {'select': ids}


def simpler(shape, keep):
    """Returns the shape with fewer faces, or the shape itself if it would no longer be closed or would lose its
    form."""
    whole, full = not shape.open_edges(), shape.volume()
    while keep < 0.95:
        out = solid.modified(shape, 'DECIMATE', ratio=keep, use_collapse_triangulate=True)
        if not len(out.sizes) < len(shape.triangles()[0]):
            break
        if not whole or (not out.open_edges() and abs(out.volume() - full) < 0.1 * abs(full)):
            return out
        keep = (1 + keep) / 2
    return shape


@op('remesh')
def remesh(ids, size):
    for id in ids:
        part = parts.find(id)
        shape = closed_part(part)
        check_size(shape, size)
        with footing.kept_standing([part]):
            settle(part, jointed.each(shape, solid.remeshed, size), parts.palette(part))
    return {'select': ids}


def check_size(shape, size):
    """Refuses faces so small that they would fill the memory, or too large for the part."""
    area = np.linalg.norm(shape.normals(), axis=1).sum() / 2
    span = np.ptp(shape.points, axis=0).max() if len(shape.points) else 1
    if size <= 0 or area / size**2 > MOST:
        raise Refused(
            f'That is too fine for this part. Use at least {max((area / MOST) ** 0.5, 0.01):.2g} mm.'
        )
    if size > span / 3:
        raise Refused(f'That is too coarse for this part. Use at most {span / 3:.2g} mm.')


@op('subdiv')
def subdiv(ids, levels, smooth=True):
    levels = int(levels)
    if not 1 <= levels <= 5:
        raise Refused('Use 1 to 5 levels.')
    for id in ids:
        part = parts.find(id)
        shape = parts.shape(part, True)
        if len(shape.corners) * 4 ** (levels - 1) > MOST:
            raise Refused('That would be too many faces. Use fewer levels.')
        kind = 'CATMULL_CLARK' if smooth else 'SIMPLE'
        new = solid.modified(shape, 'SUBSURF', levels=levels, subdivision_type=kind, use_limit_surface=False)
        with footing.kept_standing([part]):
            settle(part, new, parts.palette(part))
    return {'select': ids}


def moved_points(path, count):
    """Reads point numbers and places from a file that the page has sent."""
    with open(path, 'rb') as file:
        data = file.read()
    n = len(data) // 16
    numbers = np.frombuffer(data, '<i4', n)
    places = np.frombuffer(data, '<f4', n * 3, n * 4).reshape(-1, 3).astype(float)
    if (
        len(data) != n * 16
        or (n and (numbers.min() < 0 or numbers.max() >= count))
        or not np.isfinite(places).all()
    ):
        raise Refused("Those changes don't fit this part anymore. Undo them and try again.")
    return numbers, places


@op('verts')
def verts(id, path):
    part = parts.find(id)
    shape = parts.shape(part, plain=True)
    numbers, places = moved_points(path, len(shape.points))
    shape.points[numbers] = places
    reposition(part, shape.points)
    reworked(part)


def reposition(part, points):
    """Moves the points of a part. Its faces, colors and layers stay."""
    part.data.attributes['position'].data.foreach_set('vector', points.astype(np.float32).reshape(-1))
    part.data.update()
    surface.shade(part.data)


@op('facemat')
def facemat(id, colors, path):
    from scene.colors import material

    part = parts.find(id)
    slots = np.fromfile(path, '<u2').astype(np.int32)
    if len(slots) != len(part.data.polygons) or not colors or slots.max(initial=0) >= len(colors):
        raise Refused("That paint doesn't fit this part anymore. Undo it and try again.")
    finish = parts.facts(part).get('finish', 'matte')
    textures.plain(part.data)
    used, slots = np.unique(slots, return_inverse=True)
    part.data.materials.clear()
    for i in used:
        part.data.materials.append(material(colors[i], finish))
    part.data.polygons.foreach_set('material_index', slots.reshape(-1).astype(np.int32))
    part.data.update()
    repainted(part)


STALE = "That selection doesn't fit this part anymore. Select again."


def _pick(bm, points, edges, faces):
    for table in (bm.verts, bm.edges, bm.faces):
        table.ensure_lookup_table()
    try:
        f = [bm.faces[int(i)] for i in faces]
        e = [bm.edges.get((bm.verts[int(a)], bm.verts[int(b)])) for a, b in edges]
        v = [bm.verts[int(i)] for i in points]
    except (IndexError, ValueError):
        e = [None]
    if None in e:
        raise Refused(STALE)
    return v, e, f


@op('mesh')
def mesh(id, do, points=(), edges=(), faces=(), amount=None, segments=None):
    part = parts.find(id)
    if parts.facts(part).get('mods'):
        part.modifiers.clear()
    shape = parts.shape(part, plain=True)
    chosen = {}

    def work(bm):
        v, e, f = _pick(bm, points, edges, faces)
        if not v and not e and not f:
            raise Refused('Select some points, edges or faces first.')
        new = CHANGES[do](bm, v, e, f, amount, int(segments or 1))
        bm.normal_update()
        for table in (bm.verts, bm.edges, bm.faces):
            table.index_update()
        alive = [g for g in new or () if g.is_valid]
        got_faces = [g for g in alive if isinstance(g, bmesh.types.BMFace)]
        chosen['faces'] = [g.index for g in got_faces]
        got = {g.index for g in alive if isinstance(g, bmesh.types.BMVert)}
        got |= {x.index for g in alive if isinstance(g, bmesh.types.BMEdge) for x in g.verts}
        chosen['points'] = sorted(got | {x.index for g in got_faces for x in g.verts})

    if do == 'separate':
        return _separate(part, shape, points, faces)
    new = worked(shape, work)
    was_open = shape.open_edges()
    if not len(new.sizes) or (do == 'extrude' and not was_open and new.volume() <= 0):
        raise Refused('Nothing would be left of this part. Delete it as a whole instead.')
    palette = parts.palette(part)
    mods = parts.facts(part).get('mods')
    parts.reshape(part, new, palette, levels=len(new.points) == len(shape.points))
    reworked(part)
    if mods:
        from edit.mods import rebuild

        rebuild(part, mods)
    notes = []
    if new.open_edges() > was_open:
        notes.append('This part is open now. Fill the hole before you print it.')
    return {'select': [id], 'msel': {'id': id, **chosen}, 'notes': notes}


def _need(found, what):
    if not found:
        raise Refused(f'Select {what} first.')
    return found


def _all_faces(v, e, f):
    """Returns the selected faces `f`, or else those whose points are all selected."""
    if f:
        return f
    chosen = set(v) | {x for edge in e for x in edge.verts}
    return [
        face for face in {g for x in chosen for g in x.link_faces} if all(x in chosen for x in face.verts)
    ]


def _all_points(v, e, f):
    return list({*v, *(x for g in [*e, *f] for x in g.verts)})


def _all_edges(v, e, f):
    if e or f:
        return list({*e, *(x for g in f for x in g.edges)})
    chosen = set(v)
    return [
        x
        for x in {g for p in v for g in p.link_edges}
        if x.other_vert(x.verts[0]) in chosen and x.verts[0] in chosen
    ]


def _extrude(bm, v, e, f, amount, segments):
    f = _need(_all_faces(v, e, f), 'faces')
    way = sum((g.normal * g.calc_area() for g in f), Vector()).normalized()
    if amount is not None and amount < 0 and whole_side(f, way):
        # The new walls would lie in the old ones, so only move the points.
        bmesh.ops.translate(bm, vec=way * amount, verts=list({x for g in f for x in g.verts}))
        return f
    new = bmesh.ops.extrude_face_region(bm, geom=f)['geom']
    bmesh.ops.translate(
        bm,
        vec=way * (5 if amount is None else amount),
        verts=[g for g in new if isinstance(g, bmesh.types.BMVert)],
    )
    bmesh.ops.delete(bm, geom=[g for g in f if g.is_valid], context='FACES')
    return [g for g in new if isinstance(g, bmesh.types.BMFace)]


def whole_side(f, way):
    """True if the faces make up a whole flat side, and the faces around it go straight down from its edges."""
    inside = set(f)
    around = [g for face in f for e in face.edges for g in e.link_faces if g not in inside]
    return (
        bool(around)
        and all(abs(g.normal.dot(way)) < 0.02 for g in around)
        and all(g.normal.dot(way) > 0.999 for g in f)
    )


def _inset(bm, v, e, f, amount, segments):
    f = _need(_all_faces(v, e, f), 'faces')
    amount = 1 if amount is None else amount
    before = [_sides(face) for face in f]
    bmesh.ops.inset_region(bm, faces=f, thickness=amount, use_even_offset=True, use_boundary=True)
    # The sides of a face get shorter evenly. If one points the other way now, it has gone past the middle.
    left = [
        new.dot(old) / max(old.length_squared, 1e-12)
        for face, sides in zip(f, before)
        for old, new in zip(sides, _sides(face))
    ]
    if min(left) < 0:
        most = amount / (1 - min(left))
        raise Refused(f'That is too much for a face this narrow. Use less than {most:.2g} mm.')
    return f


def _sides(face):
    corners = [loop.vert.co.copy() for loop in face.loops]
    return [b - a for a, b in zip(corners, corners[1:] + corners[:1])]


def _bevel_edges(bm, v, e, f, amount, segments):
    e = _need(_all_edges(v, e, f), 'edges')
    new = bmesh.ops.bevel(
        bm,
        geom=e,
        offset=1 if amount is None else amount,
        offset_type='OFFSET',
        segments=min(segments, 16),
        profile=0.5,
        affect='EDGES',
        clamp_overlap=True,
        material=-1,
    )
    return new['faces']


def _delete(bm, v, e, f, amount, segments):
    if f:
        bmesh.ops.delete(bm, geom=f, context='FACES')
    if e:
        bmesh.ops.delete(bm, geom=[g for g in e if g.is_valid], context='EDGES_FACES')
    if v and not f and not e:
        bmesh.ops.delete(bm, geom=v, context='VERTS')
    bmesh.ops.delete(bm, geom=[x for x in bm.verts if not x.link_faces], context='VERTS')


def _dissolve(bm, v, e, f, amount, segments):
    if f:
        return bmesh.ops.dissolve_faces(bm, faces=f, use_verts=True)['region']
    if e:
        return bmesh.ops.dissolve_edges(bm, edges=e, use_verts=True, use_face_split=False)['region']
    bmesh.ops.dissolve_verts(bm, verts=v)


def _fill(bm, v, e, f, amount, segments):
    """Closes the whole hole that the selection touches."""
    border = [x for x in _all_edges(v, e, f) if x.is_boundary]
    if not border:
        border = list({x for p in _all_points(v, e, f) for x in p.link_edges if x.is_boundary})
    _need(border, 'the border of a hole')
    seen, todo = set(border), list(border)
    while todo:
        for p in todo.pop().verts:
            for x in p.link_edges:
                if x.is_boundary and x not in seen:
                    seen.add(x)
                    todo.append(x)
    new = bmesh.ops.holes_fill(bm, edges=list(seen), sides=0)['faces']
    if not new:
        new = [
            g
            for g in bmesh.ops.triangle_fill(bm, edges=list(seen), use_beauty=True)['geom']
            if isinstance(g, bmesh.types.BMFace)
        ]
    bmesh.ops.recalc_face_normals(bm, faces=bm.faces)
    return _need(new, 'the border of a hole')


def _merge(bm, v, e, f, amount, segments):
    v = _all_points(v, e, f)
    if len(v) < 2:
        raise Refused('Select at least two points to merge.')
    middle = sum((x.co for x in v), Vector()) / len(v)
    bmesh.ops.pointmerge(bm, verts=v, merge_co=middle)
    return [x for x in v if x.is_valid]


def _subdivide(bm, v, e, f, amount, segments):
    e = _need(_all_edges(v, e, f), 'edges or faces')
    return bmesh.ops.subdivide_edges(bm, edges=e, cuts=min(segments, 20), use_grid_fill=True)['geom']


def _loopcut(bm, v, e, f, amount, segments):
    """Cuts across the band of four-sided faces that the edge belongs to."""
    e = _need(_all_edges(v, e, []), 'an edge')
    ring, todo = {e[0]}, [e[0]]
    while todo:
        edge = todo.pop()
        for face in edge.link_faces:
            if len(face.verts) == 4:
                other = next(x for x in face.edges if not set(x.verts) & set(edge.verts))
                if other not in ring:
                    ring.add(other)
                    todo.append(other)
    if len(ring) < 2:
        raise Refused('A loop cut needs four-sided faces beside the edge.')
    return bmesh.ops.subdivide_edges(bm, edges=list(ring), cuts=min(segments, 20), use_grid_fill=True)[
        'geom_inner'
    ]


def _bridge(bm, v, e, f, amount, segments):
    f = _all_faces(v, e, f) if f or not e else []
    if f:
        inside = {x for g in f for x in g.edges}
        e = [x for x in inside if sum(g in f for g in x.link_faces) == 1]
        bmesh.ops.delete(bm, geom=f, context='FACES_ONLY')
    try:
        return bmesh.ops.bridge_loops(bm, edges=_need(e, 'two borders'))['faces']
    except RuntimeError:
        raise Refused('Select two separate faces or borders to bridge.') from None


def _smooth(bm, v, e, f, amount, segments):
    v = _all_points(v, e, f)
    for _ in range(max(1, segments)):
        bmesh.ops.smooth_vert(
            bm,
            verts=v,
            factor=min(max(0.5 if amount is None else amount, 0), 1),
            use_axis_x=True,
            use_axis_y=True,
            use_axis_z=True,
        )
    return f or v


def _flatten(bm, v, e, f, amount, segments):
    v = _all_points(v, e, f)
    if len(v) < 3:
        raise Refused('Select at least three points to flatten.')
    p = np.array([x.co for x in v])
    middle = p.mean(0)
    normal = np.linalg.svd(p - middle)[2][2]
    for x, at in zip(v, p - np.outer((p - middle) @ normal, normal)):
        x.co = at
    return f or v


def _flip(bm, v, e, f, amount, segments):
    f = _need(_all_faces(v, e, f), 'faces')
    bmesh.ops.reverse_faces(bm, faces=f)
    return f


CHANGES = {
    'extrude': _extrude,
    'inset': _inset,
    'bevel': _bevel_edges,
    'delete': _delete,
    'dissolve': _dissolve,
    'fill': _fill,
    'merge': _merge,
    'subdivide': _subdivide,
    'loopcut': _loopcut,
    'bridge': _bridge,
    'smooth': _smooth,
    'flatten': _flatten,
    'flip': _flip,
}


def _separate(part, shape, points, faces):
    """Moves the selected faces to a new part."""
    take = np.zeros(len(shape.sizes), bool)
    if len(faces):
        numbers = np.array(faces, int)
        if numbers.min() < 0 or numbers.max() >= len(take):
            raise Refused(STALE)
        take[numbers] = True
    else:
        on = np.isin(shape.corners, np.array(points, int))
        take = np.add.reduceat(on.astype(int), shape.starts()) == shape.sizes
    if not take.any() or take.all():
        raise Refused('Select some of the faces first.')
    palette = parts.palette(part)
    other = parts.copy(part)
    parts.reshape(other, shape.faces_kept(take), palette)
    parts.reshape(part, shape.faces_kept(~take), palette)
    made = parts.id_of(other)
    notes = []
    if parts.shape(other).open_edges():
        notes.append('Both parts are open now. Fill their holes before you print them.')
    return {'select': [made], 'notes': notes}
