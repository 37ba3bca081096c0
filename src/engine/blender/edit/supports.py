"""Supports for resin printers: thin pillars with small tips under everything that would hang in the air."""

from contextlib import contextmanager

import numpy as np
from edit import op
from mathutils import Vector
from mathutils.bvhtree import BVHTree
from scene import laid, parts, shapes, stl, surface
from wire import Refused

UP = Vector((0, 0, 1))


@op('supports')
def supports(on, gap=3.5, tip=0.4, lift=5):
    """In mm. `gap`: the distance between pillars. `lift`: how high the model hangs above the plate."""
    old = parts.every(['support'])
    lifted = max((parts.facts(s).get('lift', 0) for s in old), default=0)
    for s in old:
        parts.remove(s)
    model = parts.model()
    if not model:
        raise Refused("There's nothing to support yet.")
    if lifted:
        low = parts.bounds(model)[0][2]
        raised(model, max(low - lifted, 0))
    if not on:
        return None
    if laid.needed(model):
        raise Refused(
            "The pieces print side by side, where these supports wouldn't reach them. Your slicer can add supports to each."
        )
    if not (0.8 <= gap <= 50 and 0.1 <= tip <= 3 and 0 <= lift <= 100):
        raise Refused('Use pillars 0.8 to 50 mm apart, tips of 0.1 to 3 mm and a lift of up to 100 mm.')
    low = parts.bounds(model)[0][2]
    raised(model, low + lift)
    shape = stl.whole(model)
    t = shape.triangles()[0]
    tree = BVHTree.FromPolygons(shape.points.tolist(), t.tolist(), all_triangles=True)
    pillars = [pillar(x, y, z0, z1, tip) for x, y, z0, z1 in spots(shape, t, tree, gap)]
    if not pillars:
        raised(model, low)
        raise Refused('Nothing needs support here.')
    made = {'gap': float(gap), 'tip': float(tip)}
    part = parts.make(
        'Supports', surface.merged(pillars), ['#b9c6cf'], 'support', lift=float(lift), pillars=made
    )
    return {'select': [parts.id_of(part)], 'info': {'pillars': len(pillars)}}


def raised(model, to):
    """Moves the model until its lowest point is at `to`. Hole blocks and screws move along."""
    by = to - parts.bounds(model)[0][2]
    for part in [*model, *(p for p in parts.every() if parts.facts(p)['kind'] == 'hole' or parts.bought(p))]:
        m = parts.matrix(part)
        m[2, 3] += by
        parts.place(part, m)


@contextmanager
def kept(ops):
    """Use this around operations. If they move, resize or reshape the model, its supports are made anew. Yields a
    list, to which notes for the owner are added."""
    notes = []
    before = None if any(operation.get('op') == 'supports' for operation in ops) else snapshot()
    yield notes
    if before is None or not (old := parts.every(['support'])) or (now := snapshot()) == before:
        return
    if not now:
        # There is nothing left to support, and the supports would print alone.
        parts.remove(old[0])
        return
    facts = parts.facts(old[0])
    if laid.needed(parts.model()):
        supports(False)
        notes.append('The pieces print side by side, so the supports of the whole are gone.')
        return
    new = [p for p in parts.model() if parts.id_of(p) not in before]
    for p in new:
        # A new part is put on the plate, while the others are lifted by their supports. So lift it as well.
        if parts.bounds([p])[0][2] < facts['lift']:
            parts.drop([p], facts['lift'])
    if not new and any(resized(now[id], before[id]) for id in now):
        # A part that was made smaller or turned hangs no higher than before.
        raised(parts.model(), min(low[2] for _, low, _ in before.values()))
    try:
        supports(True, lift=facts['lift'], **facts.get('pillars', {}))
    except Refused:
        notes.append("The model needs no supports anymore, so they're gone.")


def snapshot():
    """Describes shape and place of the model's parts, to notice changes. Returns None without supports."""
    if not parts.every(['support']):
        return None
    return {parts.id_of(p): measured(parts.shape(p, True)) for p in parts.model()}


def measured(shape):
    return parts.checksums(shape)[0], shape.points.min(0).tolist(), shape.points.max(0).tolist()


def resized(now, before):
    return not np.allclose(*(np.subtract(high, low) for _, low, high in (now, before)), atol=1e-3)


def spots(shape, t, tree, gap):
    """Where pillars go, as (x, y, from, to): on a grid wherever the surface looks down, and under every lowest tip."""
    low, high = shape.points.min(0), shape.points.max(0)
    xs = np.arange(low[0] + gap / 4, high[0], gap)
    ys = np.arange(low[1] + gap / 4, high[1], gap)
    places = [(x + (j % 2) * gap / 2, y) for j, y in enumerate(ys) for x in xs]
    first, others = tips(shape, t)
    places = first + places + others
    out, taken = [], np.zeros((0, 3))
    for x, y in places:
        # Parts that run into each other count as one: only surfaces with free air below them need support.
        z, floor, free = low[2] - 1, 0.0, True
        while len(out) < 3000:
            hit, normal, _, _ = tree.ray_cast(Vector((x, y, z)), UP)
            if hit is None:
                break
            if free and normal.z < -0.6 and hit.z - floor > 0.6:
                spot = np.array([x, y, hit.z])
                if not len(taken) or np.linalg.norm(taken - spot, axis=1).min() > 0.6 * gap:
                    out.append((x, y, floor, hit.z))
                    taken = np.vstack([taken, spot])
            free = normal.z > 0
            if free:
                floor = hit.z
            z = hit.z + 1e-3
    return out


def tips(shape, t):
    """Points lower than all their neighbors, which would begin as loose islands in print. Returns two lists: the 400
    lowest, and those of the others that have nothing lower within a millimeter along the surface. A rough surface
    has thousands."""
    z = shape.points[:, 2]
    edges = np.concatenate([t[:, [i, j]] for i, j in ((0, 1), (1, 2), (2, 0))])
    a, b = np.concatenate([edges, edges[:, ::-1]]).T
    lowest = np.full(len(z), np.inf)
    np.minimum.at(lowest, a, z[b])
    found = np.flatnonzero(z < lowest - 1e-4)
    found = found[np.argsort(z[found])]
    first, others = found[:400], found[400:]
    if len(others):
        long = np.median(np.linalg.norm(shape.points[edges[:, 0]] - shape.points[edges[:, 1]], axis=1))
        for _ in range(min(int(1 / max(long, 1e-3)), 20)):
            np.minimum.at(lowest, a, lowest[b])
        others = others[z[others] <= lowest[others]]
    return [[tuple(shape.points[i, :2] + 1e-4) for i in some] for some in (first, others)]


def pillar(x, y, z0, z1, tip):
    r = max(0.55, tip)
    long = z1 - z0
    point = min(2.0, long * 0.45)
    # The tip reaches a little into the model. A pillar that stands on the model has a foot as thin as its tip.
    if z0:
        foot = [(tip / 2, -0.15), (r, min(1, long * 0.3))]
    else:
        foot = [(r * 3, 0), (r * 3, 0.4), (r, 1.2)] if long > 3.5 else [(r * 2, 0), (r, min(0.4, long * 0.3))]
    shape = shapes.lathe([*foot, (r, long - point), (tip / 2, long + 0.15)], 10)
    shape.points += (x, y, z0)
    return shape
