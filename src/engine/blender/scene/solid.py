"""Union, difference and intersection with checked results.

Blender's exact solver sometimes returns an unchanged, open or half-empty solid without an error. So each result is
measured. If it can't be right, a more robust method is tried.
"""

from dataclasses import replace
from functools import cached_property

import bpy
import numpy as np
from mathutils.bvhtree import BVHTree
from wire import Refused, counted, say

from . import crossing, surface, voxels
from .rays import Rays

HOW = {'union': 'UNION', 'difference': 'DIFFERENCE', 'intersect': 'INTERSECT'}


def boxes_meet(a, b, slack=1e-4):
    return bool(
        len(a.points)
        and len(b.points)
        and (a.points.min(0) <= b.points.max(0) + slack).all()
        and (b.points.min(0) <= a.points.max(0) + slack).all()
    )


def _object(shape, slots):
    mesh = surface.write(shape)
    for i in range(slots):
        # Blender 4.x would accept empty slots. 5.x takes them all for one color.
        name = f'slot {i}'
        mesh.materials.append(bpy.data.materials.get(name) or bpy.data.materials.new(name))
    o = bpy.data.objects.new('solid', mesh)
    bpy.context.scene.collection.objects.link(o)
    return o


def _run(a, b, how, sturdy=False):
    slots = int(max(a.colors.max(initial=0), b.colors.max(initial=0))) + 1
    objects = [_object(a, slots), _object(b, slots)]
    try:
        change = objects[0].modifiers.new('solid', 'BOOLEAN')
        change.operation = HOW[how]
        change.solver = 'EXACT'
        change.material_mode = 'INDEX'
        change.use_self = sturdy
        change.use_hole_tolerant = sturdy
        change.object = objects[1]
        bpy.context.view_layer.update()
        seen = objects[0].evaluated_get(bpy.context.evaluated_depsgraph_get())
        out = surface.read(seen.to_mesh())
        seen.to_mesh_clear()
        return out
    finally:
        for o in objects:
            mesh = o.data
            bpy.data.objects.remove(o)
            bpy.data.meshes.remove(mesh)


def remeshed(shape, size):
    """Gives the solid a new, even surface. Closed cavities stay, or a hollow model would print as a heavy block."""
    out = skin(shape, size)
    rooms = closed_rooms(shape, out, size)
    return surface.merged([out, recolored(rooms.flipped(), shape)]) if rooms else out


def closed_rooms(shape, around, size):
    """Returns the cavities of a solid, or None. `around` is its new surface, which has none. Several solids may enclose
    a cavity together."""
    found = voxels.rooms(shape, around, size)
    if not found or shape.open_edges():
        return None
    right = inside_out(shape)
    return found if right is shape else voxels.rooms(right, around, size)


def inside_out(shape):
    """Turns pieces outwards that are inside out. A piece within another one stays a cavity if it was one."""
    label = shape.shells()
    wrong = shape.inwards(label)
    low, high = shape.boxes(label)
    rays = {}
    for i in np.flatnonzero(wrong):
        spots = shape.faces_kept(label == i).points
        around = np.flatnonzero((low < low[i]).all(1) & (high > high[i]).all(1))
        for other in around:
            rays[other] = rays.get(other) or Rays(shape.faces_kept(label == other))
        wrong[i] = not any(_within(spots, rays[other]) for other in around)
    if not wrong.any():
        return shape
    wrong = wrong[label]
    return surface.merged([shape.faces_kept(~wrong), shape.faces_kept(wrong).flipped()])


def _within(spots, rays):
    return all(rays.inside(spot) for spot in spots[:: max(1, len(spots) // 40)])


WALL = 3
"""Thickness in grid cells. Walls thinner than this may get holes."""


def skin(shape, size):
    """An even, closed skin around the solid, with nothing inside. An open surface, such as a cape without thickness,
    encloses nothing and would disappear. So it is made into a wall."""
    even = lambda s: modified(s, 'REMESH', mode='VOXEL', voxel_size=size)
    out = even(shape)
    missing = left_out(shape, out, size)
    if missing.any():
        wall = modified(shape.faces_kept(missing), 'SOLIDIFY', thickness=WALL * size, offset=0)
        out = even(surface.merged([shape.faces_kept(~missing), wall]))
    return recolored(unbroken(out, shape, size), shape)


def unbroken(out, shape, size):
    """Removes the crumbs into which tips thinner than the grid break. They would print in mid-air."""
    fits = lambda s, label: (np.subtract(*s.boxes(label)[::-1]) < WALL * size).all(1)
    label, own = out.shells(), shape.shells()
    crumbs = fits(out, label)
    if not crumbs.any() or crumbs.all():
        return out
    tree, (_, owner), small = _tree(shape), shape.triangles(), fits(shape, own)
    for i, middle in zip(np.flatnonzero(crumbs), np.mean(out.boxes(label), 0)[crumbs]):
        # A solid that was this small before, such as the dot of an i, is no crumb.
        crumbs[i] = not small[own[owner[tree.find_nearest(middle)[2]]]]
    return out.faces_kept(~crumbs[label])


def left_out(shape, out, near):
    """Returns flags for the faces of open shells that are missing in `out`, the new surface. A shell is missing if most
    of it is farther than `near` from that surface."""
    torn = shape.torn()
    if not torn.any():
        return torn
    t, owner = shape.triangles()
    label = shape.shells()
    t, shell = t[torn[owner]], label[owner[torn[owner]]]
    order = np.argsort(shell, kind='stable')
    t, shell = t[order], shell[order]
    count = np.bincount(shell, minlength=label.max() + 1)
    # Look at only a few hundred triangles of each shell, because these are enough.
    some = (np.arange(len(t)) - (np.cumsum(count) - count)[shell]) % (count // 200 + 1)[shell] == 0
    t, shell, tree = t[some], shell[some], _tree(out)
    far = [tree.find_nearest(spot, near)[0] is None for spot in shape.points[t].mean(1)]
    return torn & (np.bincount(shell, far, len(count)) > np.bincount(shell, minlength=len(count)) / 2)[label]


def modified(shape, kind, **settings):
    """Returns the shape as a Blender modifier changes it."""
    o = _object(shape, int(shape.colors.max(initial=0)) + 1)
    try:
        change = o.modifiers.new('work', kind)
        for key, value in settings.items():
            setattr(change, key, value)
        bpy.context.view_layer.update()
        seen = o.evaluated_get(bpy.context.evaluated_depsgraph_get())
        out = surface.read(seen.to_mesh())
        seen.to_mesh_clear()
        return out
    finally:
        mesh = o.data
        bpy.data.objects.remove(o)
        bpy.data.meshes.remove(mesh)


def recolored(new, old):
    """Gives each new face the color of the nearest old face."""
    if not len(new.sizes) or not len(old.sizes) or (old.colors == old.colors[0]).all():
        new.colors[:] = old.colors[0] if len(old.sizes) else 0
        return new
    triangles, owner = old.triangles()
    tree = BVHTree.FromPolygons(old.points.tolist(), triangles.tolist(), all_triangles=True)
    middle = np.add.reduceat(new.points[new.corners], new.starts(), 0) / new.sizes[:, None]
    new.colors = np.array([old.colors[owner[tree.find_nearest(p)[2]]] for p in middle], np.int32)
    return new


def fine(shape, part=150):
    return max(float(np.ptp(shape.points, axis=0).max()) / part, 0.15)


def _tree(shape):
    return BVHTree.FromPolygons(shape.points.tolist(), shape.triangles()[0].tolist(), all_triangles=True)


def _whole(out, a, b, how):
    """True if points that must be on the result are there. A solid may come back closed, but without one half."""
    result = _tree(out) if len(out.sizes) else None
    slack = 1e-2 + 1e-4 * float(np.ptp(a.points, axis=0).max())
    for shape, other, within in ((a, b, how == 'intersect'), (b, a, how != 'union')):
        tree, rays, own = _tree(other), Rays(other), Rays(shape)
        step = max(1, len(shape.points) // 60)
        for p, normal in zip(shape.points[::step], shape.point_normals()[::step]):
            if tree.find_nearest(p)[3] > slack and rays.inside(p) == within:
                # Where locks of hair run into each other, points inside them are rightly missing from the result.
                if not (result and result.find_nearest(p)[3] <= slack or own.inside(p + normal * slack)):
                    return False
    return True


def _right(out, a, b, how, slack=1e-4):
    """True if the result is closed and has a possible volume. `slack`: by which share of the larger volume it may be
    off."""
    if not len(out.sizes):
        return how == 'intersect' or how == 'difference'
    if out.open_edges():
        return False
    va, vb, v = a.volume(), b.volume(), out.volume()
    slack = slack * max(va, vb) + 1e-6
    if how == 'union':
        return max(va, vb) - slack <= v <= va + vb + slack
    if how == 'difference':
        return va - vb - slack <= v <= va + slack
    low, high = np.maximum(a.points.min(0), b.points.min(0)), np.minimum(a.points.max(0), b.points.max(0))
    within = (out.points > low - 1e-2).all() and (out.points < high + 1e-2).all()
    return within and v <= min(va, vb) + slack


def overlap(a, b):
    """True if two solids share space. Touching surfaces count."""
    if not boxes_meet(a, b):
        return False
    (ta, *_), (tb, *_) = crossing.trees_near(a, b)
    return bool(ta.overlap(tb)) or Rays(a).inside(b.points[0]) or Rays(b).inside(a.points[0])


def near(a, b, gap):
    """True if a point of `a` comes within `gap` of `b`."""
    p = a.points
    p = p[((p > b.points.min(0) - gap) & (p < b.points.max(0) + gap)).all(1)]
    tree = _tree(b) if len(p) else None
    return any(tree.find_nearest(spot, gap)[0] is not None for spot in p)


def across(a, b, gap):
    """True if flat sides lie on each other crosswise, such as a board on two walls. No corner of one is near the
    other then."""
    for one, other in ((a, b), (b, a)):
        low, high = one.points.min(0), other.points.max(0)
        for i in np.flatnonzero(abs(low - high) <= gap):
            if overlap(replace(one, points=one.points - 2 * gap * np.eye(3)[i]), other):
                return True
    return False


def pair(a, b, how, rebuild=True):
    """Combines two closed solids. With `rebuild` the last attempt makes them anew on a grid, which rounds off fine
    details."""
    a, b = a.unbent(), b.unbent()
    if not boxes_meet(a, b):
        empty = a.faces_kept(np.zeros(len(a.sizes), bool))
        return {'union': lambda: surface.merged([a, b]), 'difference': lambda: a}.get(how, lambda: empty)()
    out = crossing.combined(a, b, how)
    if out and _right(out, a, b, how) and (len(out.sizes) or _whole(out, a, b, how)):
        return out
    say('These shapes are tricky, so this takes longer…')
    tries = [
        lambda: _run(a, b, how),
        lambda: _run(a, b, how, True),
        lambda: _run(remeshed(a, fine(a)), remeshed(b, fine(b)), how),
    ][: 2 + rebuild]
    for i, attempt in enumerate(tries):
        out = attempt()
        # Later attempts may have other volumes. In a surface that crosses itself the overlap has counted twice until
        # now, and the rounded surfaces of the last attempt hold a little more or less than the originals.
        if (_right(out, a, b, how, 0.3 if i else 1e-4) and _whole(out, a, b, how)) or (
            i == 2 and len(out.sizes) and not out.open_edges()
        ):
            return out
    raise Refused("These shapes couldn't be combined. Move one of them a little and try again.")


def pieces(shape):
    """The separate solids of a surface. Cavities stay with the solid around them."""
    label = shape.shells()
    if label.max(initial=0) == 0:
        return [shape]
    out = shape.parted(label)
    # In a doll within a doll, each cavity belongs to the smallest solid around it. Compare the volumes of the outer
    # shells only: the outer doll's wall may hold less than the whole inner doll.
    volumes, (low, high) = shape.volumes(label), shape.boxes(label)
    full = volumes >= 0
    rooms = {i: [] for i in np.flatnonzero(full)}
    for i in np.flatnonzero(~full):
        around = np.flatnonzero(full & (low <= low[i]).all(1) & (high >= high[i]).all(1))
        if len(around):
            rooms[around[volumes[around].argmin()]].append(out[i])
        else:
            rooms[i] = []
            out[i] = out[i].flipped()
    return [surface.merged([out[i], *held]) if held else out[i] for i, held in rooms.items()]


CRUMB = 0.01
"""Share of the largest solid's volume. Solids smaller than this, such as buttons and seams, may stay
separate: there are many of them, and nothing is attached to them."""


WORTHY = 0.05
"""Share of the body's volume. Something larger, such as armor, has to be united with the body even if that is
slow. Otherwise a cut through both would find no room for pegs."""


def one(shape):
    """Unites the solids of a surface that run into each other, such as a figure's body and its clothes. Solids that
    only touch stay separate, each with its color."""
    found = [(s.volume(), s) for s in pieces(shape)]
    found.sort(key=lambda row: -row[0])
    count = sum(volume > CRUMB * found[0][0] for volume, _ in found)
    found = [s for _, s in found]
    rest, out = [Inside(s) for s in found[:count]], found[count:]
    while rest:
        whole, *rest = rest
        while near := next((s for s in rest if whole.meets(s)), None):
            rest.remove(near)
            joined = grown(whole.shape, near.shape)
            if joined:
                whole = Inside(joined)
            else:
                out.append(near.shape)
        out.append(whole.shape)
    return surface.merged(out)


def grown(a, b):
    """Unites two solids. Returns None if that isn't possible, or if it would take long for something small, such as
    a lock of hair."""
    a, b = a.unbent(), b.unbent()
    out = crossing.combined(a, b, 'union')
    if out and _right(out, a, b, 'union'):
        return out
    if b.volume() < WORTHY * a.volume():
        return None
    say('These shapes are tricky, so this takes longer…')
    out = _run(a, b, 'union')
    if not (_right(out, a, b, 'union') and _whole(out, a, b, 'union')):
        # Try again with the solver's more robust settings. This takes ten times as long.
        out = _run(a, b, 'union', True)
    return out if _right(out, a, b, 'union') else None


def batched(shapes):
    """Puts shapes that don't meet into one surface, and returns as few surfaces as possible. Each of them is
    combined with the base in one step, and each step has to process the whole base."""
    rounds = []
    for s in shapes:
        free = next((r for r in rounds if not any(overlap(s, other) for other in r)), None)
        if free is None:
            rounds.append([s])
        else:
            free.append(s)
    return [surface.merged(r) for r in rounds]


class Inside:
    """Tells whether solids share more than a touching face. The search structures for this are made only once."""

    def __init__(self, shape):
        self.shape = shape

    @cached_property
    def tree(self):
        return _tree(self.shape)

    @cached_property
    def rays(self):
        return Rays(self.shape)

    @cached_property
    def spots(self):
        p = self.shape.points
        return np.concatenate([p, p[self.shape.triangles()[0]].mean(1)])

    def meets(self, other):
        return boxes_meet(self.shape, other.shape) and (self.reaches(other) or other.reaches(self))

    def reaches(self, other):
        p = other.shape.points
        spots = self.spots[((self.spots > p.min(0)) & (self.spots < p.max(0))).all(1)]
        return any(
            other.tree.find_nearest(p)[3] > 0.01 and other.rays.inside(p)
            for p in spots[:: max(1, len(spots) // 200)]
        )


def united(found, new):
    """Adds the solids `new` to the list `found`. Each is united with the largest solid that it meets. Other solids
    that it meets, such as letters on a jar, stay whole inside it: cut to fit, they would share edges with it, which
    slicers can't handle."""
    for i in sorted(range(len(found)), key=lambda i: -found[i].volume()):
        met = [s for s in new if overlap(found[i], s)]
        new = [s for s in new if not any(s is other for other in met)]
        for r in batched(met):
            found[i] = pair(found[i], r, 'union')
    return [*found, one(surface.merged(new))] if new else found


def combine(base, others, how, rebuild=True):
    """`base` united with all the others, without them, or only what it shares with them. Each separate solid of the
    base is processed by itself: solids of different colors only touch, and the solver can't handle that within one
    mesh."""
    return combined([(base, others)], how, rebuild)[0]


def combined(rows, how, rebuild=True):
    """Like `combine`, for several bases, each with its others. Returns None for a base of which nothing is left."""
    out, before, after = [], 0, 0
    for base, others in rows:
        found = pieces(base)
        before += sum(s.volume() for s in found)
        cutters = [pieces(other) for other in others]
        if how == 'union':
            for c in counted('Combining', cutters):
                found = united(found, c)
        elif how == 'difference':
            for c in counted('Combining', batched([c for group in cutters for c in group])):
                found = [left for left in (pair(s, c, how, rebuild) for s in found) if len(left.sizes)]
        else:
            for group in counted('Combining', cutters):
                found = [left for left in (pair(s, c, how) for s in found for c in group) if len(left.sizes)]
        after += sum(s.volume() for s in found)
        out.append(surface.merged(found) if found else None)
    if not any(out) or after < 1e-6 * before:
        raise Refused('Nothing would be left. Move or resize the parts first.')
    if how == 'difference' and before - after < 1e-6 * before:
        raise Refused("These parts don't overlap, so there's nothing to take away.")
    return out


def attached(base, peg, root):
    """Unites a peg with the one solid of the base that contains the peg's root. The other solids stay as they are."""
    found = pieces(base)
    holds = [i for i, s in enumerate(found) if boxes_meet(s, peg) and Rays(s).inside(root)]
    i = max(holds or range(len(found)), key=lambda i: found[i].volume())
    found[i] = pair(found[i], peg, 'union')
    return surface.merged(found)
