"""Moves skin and clothes inwards a little where others cover them, so that they don't come through when the figure
moves."""

import numpy as np
from mathutils.bvhtree import BVHTree
from scene import parts

from .field import slope
from .tailor import capped
from .wearer import worn_entry

MARK = 'tuck'
SKIN, CLOTH = 1.7, 0.8
NEAR = 8
"""Distance in mm up to which cloth above a point counts as covering it"""
OUTSIDE, UNDER = 5, 1.4
"""Two distances in mm: how far a garment may stand out of another one that is worn over it, and how deep
below that one it is then put"""
SLOPING = 5
"""Number of rows of points over which a garment slopes inwards, to get under another one"""
FREE = ('head', 'hand', 'fing', 'tip', 'thumb')


def tucked(fig, rows, tail=False):
    """Returns the new points of each part in the rest pose. `rows`: (part, points) of the figure, then of what it
    wears, the innermost first. `tail`: both legs are in one fish's tail."""
    shapes = []
    for o, P in rows:
        s = parts.shape(o, plain=True)
        s.points = P - read_shift(o, len(P))
        shapes.append(s)
    trees = [None if hangs(o) else tree(s) for (o, _), s in zip(rows, shapes)]
    garments = [i > 0 and covers(o) for i, (o, _) in enumerate(rows)]
    out = []
    for i, ((o, _), s) in enumerate(zip(rows, shapes)):
        over = [t for t in trees[i + 1 :] if t]
        deep = SKIN if i == 0 else CLOTH
        shift = np.zeros_like(s.points)
        if over and not hangs(o):
            normal = s.point_normals()
            may = free(o)
            cover = np.zeros(len(s.points))
            for k in np.flatnonzero(may > 0.5).tolist():
                p, n = s.points[k].tolist(), normal[k].tolist()
                cover[k] = any(t.ray_cast(p, n, NEAR)[0] is not None for t in over)
            a, b = s.edges()
            count = np.maximum(np.bincount(a, minlength=len(cover)), 1)
            for _ in range(2):
                # Points at the edge of the covering garment stay where they are. Those farther below it go in
                # gradually.
                cover = np.minimum(cover, np.bincount(a, cover[b], len(cover)) / count)
            shift = -normal * (deep * cover * may)[:, None]
            if garments[i]:
                # A shirt hangs over clothes that end at the waist, so leave those out.
                middle = (s.points[:, 2].min() + s.points[:, 2].max()) / 2
                outer = [
                    trees[j]
                    for j in range(i + 1, len(rows))
                    if garments[j] and shapes[j].points[:, 2].max() > middle
                ]
                shift = tucked_under(fig, s.points + shift, outer, a, b) - s.points
        if i == 0 and tail:
            shift = shift + thinner(fig, o, s.points)
        store_shift(o, shift)
        out.append(s.points + shift)
    return out


def maned(fig, o, P, bits, hat):
    """Returns an animal's points in the rest pose. A hat presses down its ears and mane. `bits`: its
    features, whose points come last."""
    from .build import weights

    P = P - read_shift(o, len(P))
    shift = np.zeros_like(P)
    # A bunny's ears are longer than any hat, and an elephant's hang beside it.
    if hat and fig.a['ears'] in ('point', 'round', 'flop', 'horse'):
        names, W = weights(o.data) or ([], None)
        if 'head' in names:
            shift = (capped(fig, (P, None))[0] - P) * W[:, [names.index('head')]]
    at = len(P) - sum(len(p) for _, (p, _), _ in bits)
    for color, (p, f), _ in bits:
        own = P[at : at + len(p)]
        # If the owner has cut or joined something, these numbers may belong to other points.
        if hat and color == fig.a.get('hair') and at >= 0 and np.median(np.abs(own - p)) < 1:
            shift[at : at + len(p)] = capped(fig, (p, f))[0] - p
        at += len(p)
    store_shift(o, shift)
    return P + shift


def tucked_under(fig, P, outer, a, b):
    """The points of a garment, moved so that none is outside of the garments over it. A bib, for example, is thicker
    than a robe. `a`, `b`: start and end points of the garment's edges."""
    if not outer:
        return P
    way = slope(fig.field, P)
    deep = np.zeros(len(P))
    for k, (p, n) in enumerate(zip(P, way)):
        for t in outer:
            at, normal, _, far = t.ray_cast(p.tolist(), (-n).tolist(), OUTSIDE)
            if at is not None and np.dot(normal, n) > 0:
                deep[k] = far + UNDER
                break
    # Slope in gradually, or the other garment's edge would make teeth in this one. Never go deeper than the skin.
    most = np.maximum(deep, fig.field(P) + 0.5 * SKIN)
    count = np.maximum(np.bincount(a, minlength=len(P)), 1)
    for _ in range(SLOPING):
        deep = np.minimum(np.maximum(deep, np.bincount(a, deep[b], len(P)) / count), most)
    return P - way * deep[:, None]


def thinner(fig, o, P):
    """How far to move each point, so that the legs shrink to half their thickness."""
    from .build import weights

    names, W = weights(o.data)
    leg = W[:, [i for i, n in enumerate(names) if n[:-2] in ('leg', 'shin', 'foot')]].sum(1)
    down = np.clip((fig.L[0][2] - 4 - P[:, 2]) / 12, 0, 1)
    x, y = (np.interp(-P[:, 2], -fig.L[:, 2], fig.L[:, i]) for i in (0, 1))
    middle = np.stack([np.sign(P[:, 0]) * x, y, P[:, 2]], 1)
    return (middle - P) * (0.5 * leg * down)[:, None]


def hangs(o):
    """True for parts that cover nothing: hair, hats, glasses and what is held."""
    f = parts.facts(o)
    if f['kind'] == 'figure':
        return False
    entry = worn_entry(f['design']['part'])
    return entry.cat != 'clothes' or entry.sub == 'Hats'


def covers(o):
    return worn_entry(parts.facts(o)['design']['part']).sub in ('Tops', 'Bottoms')


def tree(s):
    return BVHTree.FromPolygons(s.points.tolist(), s.triangles()[0].tolist(), all_triangles=True)


def free(o):
    """How much each point may move, from 0 to 1. The head and the hands keep their form."""
    from .build import weights

    found = weights(o.data)
    if not found:
        return np.zeros(len(o.data.vertices))
    names, W = found
    return 1 - W[:, [i for i, n in enumerate(names) if n.startswith(FREE)]].sum(1)


def read_shift(o, n):
    out = np.zeros((n, 3), np.float32)
    old = o.data.attributes.get(MARK)
    if old:
        old.data.foreach_get('vector', out.reshape(-1))
    return out.astype(float)


def store_shift(o, shift):
    old = o.data.attributes.get(MARK)
    if old:
        o.data.attributes.remove(old)
    if shift.any():
        o.data.attributes.new(MARK, 'FLOAT_VECTOR', 'POINT').data.foreach_set(
            'vector', shift.astype(np.float32).reshape(-1)
        )
