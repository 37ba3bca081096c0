"""Operations around sculpting: fine faces, clean-up, stroke layers, and coarser levels of the same surface."""

from dataclasses import replace

import numpy as np
from edit import op
from edit.faces import check_size, moved_points, reposition
from edit.whole import reworked, settle
from mathutils.bvhtree import BVHTree
from scene import footing, jointed, parts, refine, solid, surface
from scene.mend import closed, closed_part
from wire import Refused

MOST = 3_000_000
PLAIN = 3000


@op('sculpt_detail')
def sculpt_detail(id, size, keep=False, split=False):
    part = parts.find(id)
    # Splitting the faces keeps all details. A part with few plain faces has none, so it gets a new surface with even
    # faces, which is easier to shape.
    if split or (keep and (len(parts.palette(part)) > 1 or len(part.data.polygons) > PLAIN)):
        return divided(part, size)
    shape = closed_part(part)
    check_size(shape, size)
    new = jointed.each(shape, evened, size)
    with footing.kept_standing([part]):
        settle(part, new, parts.palette(part))
    return {'select': [id], 'info': {'faces': len(new.sizes)}}


def evened(shape, size):
    new = solid.remeshed(shape, size)
    # The new surface cuts edges off by the size of a face. So move its points back onto the old surface.
    tree = BVHTree.FromPolygons(shape.points.tolist(), shape.triangles()[0].tolist(), all_triangles=True)
    for i, p in enumerate(new.points):
        spot, _, _, away = tree.find_nearest(p, size)
        if spot is not None:
            new.points[i] = spot
    if new.open_edges() or new.volume() < 0.8 * shape.volume():
        new = solid.remeshed(shape, size)
    return new


def divided(part, size):
    """Splits faces without changing the shape or its colors. Sculpting levels and strokes are deleted, because they are
    stored for each point."""
    shape = parts.shape(part, True)
    check_size(shape, size)
    new = refine.refined(shape, size)
    if parts.facts(part).get('mods'):
        settle(part, new, parts.palette(part))
    else:
        parts.reshape(part, new.moved(np.linalg.inv(parts.matrix(part))))
        reworked(part)
    return {'select': [parts.id_of(part)], 'info': {'faces': len(new.sizes)}}


@op('sculpt_cleanup')
def sculpt_cleanup(id, do):
    part = parts.find(id)
    shape = parts.shape(part, True)
    notes = []
    if do in ('holes', 'all'):
        before = shape.open_edges()
        if before:
            shape = closed(shape)
            left = shape.open_edges()
            notes.append(
                'All holes are closed.'
                if not left
                else 'Some holes are too large to close. Thicken the part first.'
            )
        elif do == 'holes':
            notes.append('There are no holes.')
    if do in ('loose', 'all'):
        label = shape.shells()
        sizes = np.bincount(label, np.linalg.norm(shape.normals(), axis=1))
        keep = sizes > 0.01 * sizes.max()
        if keep.all() and do == 'loose':
            notes.append('There are no loose bits.')
        shape = shape.faces_kept(keep[label])
    if do in ('smooth', 'all'):
        if shape.open_edges():
            # Connect sides that only lie on each other. Smoothing would pull them apart.
            whole = closed(shape)
            shape = shape if whole.open_edges() else whole
        # Refine the shape first. With only a few points, smoothing would change the whole form.
        shape = smoothed(refine.refined(shape, np.ptp(shape.points, axis=0).max() / 40), 4)
    # A scan may have stood on crumbs that were removed, so put it down again.
    with footing.kept_standing([part]):
        settle(part, shape, parts.palette(part))
    return {'select': [id], 'notes': notes}


def smoothed(shape, rounds):
    """Smooths without shrinking: each step inwards is followed by one outwards."""
    a, b = shape.edges()
    count = np.maximum(np.bincount(a, minlength=len(shape.points)), 1)[:, None]
    p = shape.points.copy()
    for _ in range(rounds):
        for share in (0.5, -0.53):
            around = np.stack([np.bincount(a, p[b, i], len(p)) for i in range(3)], 1) / count
            p = p + share * (around - p)
    low = shape.points[:, 2].min()
    flat = shape.points[:, 2] < low + 1e-3
    p[:, 2] = np.where(flat, low, np.maximum(p[:, 2], low))
    shape.points = p
    return shape


# Stroke layers: each stores an offset for every point as an attribute of the mesh. The points include these offsets.


def offsets(mesh, name):
    layer = mesh.attributes.get('strokes ' + name)
    out = np.zeros(len(mesh.vertices) * 3, np.float32)
    if layer:
        layer.data.foreach_get('vector', out)
    return out.reshape(-1, 3).astype(float)


def keep(mesh, name, offset):
    layer = mesh.attributes.new('strokes ' + name, 'FLOAT_VECTOR', 'POINT')
    layer.data.foreach_set('vector', np.asarray(offset, np.float32).reshape(-1))
    return layer.name.removeprefix('strokes ')


@op('sculpt_layers')
def sculpt_layers(id, names, amounts, path):
    part = parts.find(id)
    mesh = part.data
    n = len(mesh.vertices)
    data = np.fromfile(path, '<f4').astype(float)
    if len(names) != len(amounts) or len(set(names)) != len(names) or len(names) > 30:
        raise Refused("These layers can't be used. Give each its own name.")
    old = parts.facts(part).get('strokes', [])
    if not len(data):
        # Only the amounts have changed.
        new = [offsets(mesh, name) for name in names]
    elif len(data) == len(names) * n * 3 and np.isfinite(data).all():
        new = data.reshape(len(names), n, 3)
    elif len(data) == n * 3 and np.isfinite(data).all():
        new = [*[offsets(mesh, name) for name in names[:-1]], data.reshape(n, 3)]
    else:
        raise Refused("Those strokes don't fit this part anymore. Undo them and try again.")
    base = parts.shape(part, plain=True).points
    for layer in old:
        base = base - layer['amount'] * offsets(mesh, layer['name'])
        mesh.attributes.remove(mesh.attributes['strokes ' + layer['name']])
    rows = []
    for name, amount, offset in zip(names, amounts, new):
        amount = min(max(amount, 0), 1)
        base = base + amount * np.asarray(offset)
        rows.append({'name': keep(mesh, name, offset), 'amount': amount})
    reposition(part, base)
    reworked(part)
    parts.note(part, strokes=rows or None)


# Levels: the part's own mesh is the finest. The coarser ones are stored in its custom properties.


def finer(shape):
    return solid.modified(
        shape, 'SUBSURF', levels=1, subdivision_type='CATMULL_CLARK', use_limit_surface=False
    )


@op('sculpt_levels')
def sculpt_levels(id, do, level=None):
    part = parts.find(id)
    levels = parts.facts(part).get('levels', {'count': 1, 'now': 0})
    count = levels['count']
    if do == 'add':
        shape = parts.shape(part, plain=True)
        if len(shape.corners) > MOST or count >= 6:
            raise Refused('This part is as fine as it can get.')
        part[f'level {count - 1}'] = light = part.data.copy()
        strokes, fine = parts.facts(part).get('strokes'), finer(shape)
        parts.reshape(part, fine, levels=True)
        for name in [stroke['name'] for stroke in strokes or ()]:
            moved = replace(shape, points=shape.points + offsets(light, name))
            keep(part.data, name, finer(moved).points - fine.points)
        parts.note(part, strokes=strokes)
        levels = {'count': count + 1, 'now': count}
    elif count == 1:
        raise Refused('This part has only one level.')
    elif do == 'remove':
        below = part[f'level {count - 2}']
        parts.reshape(part, surface.read(below), levels=True)
        del part[f'level {count - 2}']
        levels = {'count': count - 1, 'now': min(levels['now'], count - 2)}
    elif do == 'apply':
        for i in range(count - 1):
            del part[f'level {i}']
        levels = None
    else:
        levels['now'] = int(min(max(level or 0, 0), count - 1))
    parts.note(part, levels=levels if levels and levels['count'] > 1 else None)
    return {'select': [id]}


@op('lv_light')
def lv_light(id, level, path):
    part = parts.find(id)
    level, count = int(level), parts.facts(part).get('levels', {}).get('count', 1)
    if not 0 <= level < count - 1:
        raise Refused("That level isn't there anymore.")
    shape = surface.read(part[f'level {level}'])
    numbers, places = moved_points(path, len(shape.points))
    before = finer(shape).points
    shape.points[numbers] = places
    store(part, level, shape.points)
    # Details that were sculpted on finer levels move along with the changed form.
    for i in range(level + 1, count):
        own = surface.read(part.data if i == count - 1 else part[f'level {i}'])
        after = finer(shape).points
        detail = own.points - before
        before = finer(own).points if i < count - 1 else None
        own.points = after + detail
        if i == count - 1:
            reposition(part, own.points)
        else:
            store(part, i, own.points)
            shape = own


def store(part, level, points):
    mesh = part[f'level {level}'].copy()
    mesh.attributes['position'].data.foreach_set('vector', points.astype(np.float32).reshape(-1))
    mesh.update()
    part[f'level {level}'] = mesh
