"""Builds bodies from a stack of flat layers, called a cake after layer cakes. This is the main tool for
designs. The bodies are closed and never overlap.

    cake([(tag, 0, 3, 'tag', {'top': 1}),          # region, lower and upper z in mm, name of its body
          (word, 3, 4.2, 'name'),
          (hole, 0, 9, None)],                     # a layer without a name cuts a hole
         {'tag': p.base, 'name': p.color})         # the color of each body

A later layer replaces earlier ones where they overlap, so an inlay is simply a later layer at the same height.
Options:
- `top`: radius in mm by which the upper edge is rounded
- `foot`: size in mm of the 45 degree bevel along the lower edge
- `lift`: function of (x, y, d) that returns by how many mm the top is raised at a point. `d` is the distance
  to the region's edge, at most `reach` (default 20) mm. {'lift': dome(6)} puffs the layer up like a cushion.
  Layers that stand on a raised one are raised with it.
"""

import numpy as np

from .body import Body
from .heal import healed
from .plane import distance, finer, inside, loops, neighbours, splinters, triangulate, unsplintered
from .work import area, box, buried, offset, shifted, soften


def steps(radius):
    """Returns the distances from a layer's edge at which extra lines are needed, so that a rounded edge looks
    round."""
    return radius * (1 - np.cos(np.linspace(0, np.pi / 2, 3 if radius < 0.7 else 5)[1:]))


def dome(high, wide=None):
    """A `lift` that rises from the edge like a cushion. `wide`: how far from the edge it keeps rising, in mm."""

    def lift(x, y, d):
        w = wide or max(float(d.max()), 0.1)
        u = np.clip(d / w, 0, 1)
        return high * np.sqrt(np.clip(u * (2 - u), 0, 1))

    return lift


def leaning(shape, z0, z1, name, far, **how):
    """Layers that lean outwards by `far` mm at 45 degrees and then go straight up: lips and ledges that print
    without supports.

    `shape(by)` returns the region that reaches out by `by` mm:
    *leaning(lambda by: offset(plate, by), 3, 9, 'Tray', 2.5)
    """
    # Each step must be narrower than a printed line, or the printer would draw its edge into the air.
    n = int(np.ceil(far / 0.25))
    slope = [(shape(far * (i + 1) / n), z0 + far * i / n, z0 + far * (i + 1) / n, name) for i in range(n)]
    return [*slope, (shape(far), z0 + far, z1, name, how)] if z1 > z0 + far else slope


def sunk(region, name, deep=0.6, ink=0.8):
    """Layers of a picture in the face that lies on the print bed. The picture is recessed by `deep` mm, so
    that it shows even in a print of one color.

    Broad shapes are recessed only along their edge, because their middle would be printed into the air.
    """
    broad = offset(region, -4)
    rest = soften(offset(region, -1.3), 0.4, 0) if broad else []
    return [(region, 0, deep, None), (region, deep, deep + ink, name), (rest, 0, deep, name)]


def cake(layers, colors):
    layers = [(loops(l[0]), l[1], l[2], l[3], l[4] if len(l) > 4 else {}) for l in layers]
    layers = [l for l in layers if l[0] and l[2] - l[1] > 1e-6]
    if not layers:
        return []
    layers = [([followed(a, l[0], l[4]) for a in l[0]], *l[1:]) if 'lift' in l[4] else l for l in layers]
    p, t = triangulate([r for l in layers for r in l[0]], *guides(layers))
    levels = np.unique(np.round([z for l in layers for z in l[1:3]], 4).astype(float))
    names = list(colors)
    if missing := {name for *_, name, _ in layers} - {None, *names}:
        raise ValueError(f'The colors lack these layers: {", ".join(sorted(missing))}')
    middle = p[t].mean(1)
    beside = neighbours(t, len(p))
    thin = splinters(p, t, beside)
    filled = np.full((len(levels) - 1, len(t)), -1, np.int16)
    high = np.repeat(levels[None], len(p), 0)
    feet = []
    for region, z0, z1, name, how in layers:
        cover = unsplintered(inside(middle, region), *thin)
        lo, hi = np.searchsorted(levels, np.round([z0, z1], 4))
        filled[lo:hi, cover] = -1 if name is None else names.index(name)
        if how:
            shape(high, p, np.unique(t[cover]), region, lo, hi, how)
        if how.get('foot'):
            feet.append((region, cover, lo, hi, how['foot']))
    for region, cover, lo, hi, r in feet:
        # Bevel the lower edge only where nothing continues beside the layer. Otherwise the print would have
        # less hold on the print bed.
        full = np.append(filled[lo] >= 0, False)
        at = np.setdiff1d(t[cover], t[full[:-1] & ~cover])
        a, b = np.nonzero(full[:-1, None] & ~full[beside])
        ends = list(p[np.stack([t[a, b], t[a, (b + 1) % 3]], 1)])
        d = np.maximum(distance(p[at], region, r + 1e-6), distance(p[at], ends, r + 1e-6))
        low = high[at, lo] + np.maximum(r - d, 0)
        # A straight bevel at 45 degrees, because a rounded lower edge would hang in the air.
        high[at, lo:hi] = np.maximum(high[at, lo:hi], low[:, None])
    return [
        Body(name, colors[name], *healed(*solid(p, t, beside, filled == i, high)))
        for i, name in enumerate(names)
        if (filled == i).any()
    ]


def guides(layers):
    """Returns extra points and line segments for the triangulation: without them, rounded edges and raised
    tops would stay flat."""
    pieces, dots = [], []
    for region, z0, z1, _, how in layers:
        for r in {how.get('top', 0), how.get('foot', 0)} - {0}:
            for by in steps(r) if r == how.get('top') else [r]:
                pieces.append(inner_line(region, by))
        if 'lift' in how:
            x0, y0, x1, y1 = box(region)
            step = pitch(region, how)
            xs, ys = np.meshgrid(np.arange(x0, x1, step), np.arange(y0, y1, step * 0.87))
            xs[1::2] += step / 2
            grid = np.stack([xs.ravel(), ys.ravel()], 1)
            grid = grid[inside(grid, region)]
            dots.append(grid[distance(grid, region, step) > step * 0.35])
            for by in (0.3 * step, 0.8 * step):
                pieces.append(inner_line(region, by))
    return (
        np.concatenate(dots) if dots else None,
        np.concatenate(pieces) if pieces else None,
    )


def pitch(region, how):
    """Returns the distance between the extra points under a raised top, in mm."""
    return how.get('grid') or max(0.4, (area(region) ** 0.5) / 45)


def followed(line, region, how):
    """Adds points along the straight edges of an outline where the raised top isn't level. With the corners
    alone, the edge would run straight past each dip and leave a thin wall there."""
    lift = lambda p: how['lift'](p[:, 0], p[:, 1], np.zeros(len(p)))
    fine = finer(np.column_stack([line, np.broadcast_to(lift(line), len(line))]), pitch(region, how))
    return fine[:, :2] if np.abs(lift(fine) - fine[:, 2]).max() > 0.1 else line


def inner_line(region, by):
    """Returns line segments inside the region that run `by` mm from its edge."""
    side = shifted(region, -by)[1]
    side = side[~buried(side, region, by)]
    return side[inside(side.mean(1), region)]


def shape(high, p, at, region, lo, hi, how):
    reach = max(how.get('top', 0), how.get('reach', 20) if 'lift' in how else 0)
    d = distance(p[at], region, reach + 1e-6)
    if 'lift' in how:
        high[at, hi:] += how['lift'](p[at, 0], p[at, 1], d)[:, None]
    r = how.get('top', 0)
    if r:
        top = high[at, hi] - r + np.sqrt(np.maximum(r * r - np.maximum(r - d, 0) ** 2, 0))
        high[at, lo + 1 : hi + 1] = np.minimum(high[at, lo + 1 : hi + 1], top[:, None])


def solid(p, t, beside, full, high):
    """Builds the surface around the filled cells. A cell is one triangle of the flat triangulation, between
    two neighboring heights."""
    slabs, m = full.shape
    n = slabs + 1
    faces = []
    under = np.vstack([np.zeros((1, m), bool), full])
    over = np.vstack([full, np.zeros((1, m), bool)])
    for level, tri in [np.nonzero(under & ~over)]:
        faces.append(t[tri] * n + level[:, None])
    for level, tri in [np.nonzero(over & ~under)]:
        faces.append(t[tri][:, ::-1] * n + level[:, None])
    a, b = t.ravel(), t[:, [1, 2, 0]].ravel()
    owner, beside = np.repeat(np.arange(m), 3), beside.ravel()
    padded = np.hstack([full, np.zeros((slabs, 1), bool)])
    slab, edge = np.nonzero(full[:, owner] & ~padded[:, beside])
    a, b = a[edge] * n + slab, b[edge] * n + slab
    faces += [np.stack([a, b, b + 1], 1), np.stack([a, b + 1, a + 1], 1)]
    points = np.column_stack([np.repeat(p, n, 0), high.ravel()])
    return points, np.concatenate(faces)
