"""Arranges pieces as they are printed: side by side on the plate. In the editor they stay assembled.

Three of a part's facts matter here. `piece` is true after the part was cut, and "apart" if it was built as a
separate piece, such as a lid or a wheel. `lies` means that its mesh was drawn in the position in which it prints.
`plate` is the number of the print that it belongs to.
"""

from contextlib import contextmanager

import numpy as np
import wire
from mathutils import Vector

from . import parts, solid, surface
from .rays import Rays

GAP = 8
"""Distance in mm between two pieces on the plate. There is room for a brim around each."""
NEAR = 0.15
SMALL = 0.3
"""Share of the largest thing's volume. Things that are smaller than this are laid flat like pieces, even if
they were never cut off. An example is a sign that doesn't quite touch its wall."""
APART = 'apart'


def needed(chosen):
    return any(parts.facts(p).get('piece') for p in chosen)


@contextmanager
def out(chosen):
    """Within this context, pieces among these parts lie side by side as they print. Parts that were never cut
    stay as they stand."""
    if not needed(chosen):
        yield
        return
    before = [p.matrix_basis.copy() for p in chosen]
    moved = [(p, way @ parts.matrix(p)) for p, way in zip(chosen, places(chosen))]
    try:
        # Move parents first, because their children move along.
        for p, target in sorted(moved, key=lambda row: ancestors(row[0])):
            parts.place(p, target)
        yield
    finally:
        for p, old in zip(chosen, before):
            p.matrix_basis = old


def plates(chosen):
    """Groups the parts by print, if one plate doesn't hold them all. Parts that were added later belong to the
    nearest print."""
    prints = {}
    for p in chosen:
        if n := parts.facts(p).get('plate'):
            prints.setdefault(n, []).append(p)
    if len(prints) < 2:
        return []
    boxes = {n: parts.bounds(found) for n, found in prints.items()}
    for p in chosen:
        if not parts.facts(p).get('plate'):
            low, high = parts.bounds([p])
            away = lambda n, low=low, high=high: np.maximum(0, [boxes[n][0] - high, low - boxes[n][1]]).sum()
            prints[min(boxes, key=away)].append(p)
    return [prints[n] for n in sorted(prints)]


def ancestors(part):
    return 1 + ancestors(part.parent) if part.parent else 0


def places(chosen):
    """How each part moves onto the plate, as a 4 x 4 matrix."""
    shapes = [parts.shape(p, True) for p in chosen]
    groups = by_piece(chosen, shapes)
    turned, boxes = [], []
    wholes = [surface.merged([shapes[i] for i in g]) for g in groups]
    large = SMALL * max(whole.volume() for whole in wholes)
    for g, whole in zip(groups, wholes):
        facts = parts.facts(chosen[g[0]])
        m = np.eye(4)
        if facts.get('lies'):
            m[:3, :3] = as_drawn(chosen[g[0]])
        elif (facts.get('piece') or whole.volume() < large) and not facts.get('stands'):
            m = flat(whole)
        points = whole.points @ m[:3, :3].T
        turned.append(m)
        boxes.append((points.min(0), points.max(0)))
    out_ = [None] * len(chosen)
    for g, m, (low, _), (x, y) in zip(groups, turned, boxes, rows([high - low for low, high in boxes])):
        m[:3, 3] = (x - low[0], y - low[1], -low[2])
        for i in g:
            out_[i] = m
    return out_


def groups(chosen):
    """Groups the parts that print as one piece. Each group is a list of indices."""
    if not needed(chosen):
        return [list(range(len(chosen)))]
    return by_piece(chosen, [parts.shape(p, True) for p in chosen])


def by_piece(chosen, shapes):
    """Groups the parts of each piece. A body belongs with its clothes, and a piece with what was put on it later."""
    piece = [parts.facts(p).get('piece') for p in chosen]
    rays = [Rays(s) for s in shapes]
    meets = lambda i, j, by: (
        solid.boxes_meet(shapes[i], shapes[j], 1)
        and max(shared(shapes[i], rays[j], by), shared(shapes[j], rays[i], by))
    )
    cut = [i for i, p in enumerate(piece) if p and p != APART]
    # Pieces that were cut apart only touch along the cut. Parts of the same piece run into each other.
    pairs = [(a, b) for a, i in enumerate(cut) for b, j in enumerate(cut[:a]) if meets(i, j, -NEAR) > 0.1]
    label = surface.linked(len(cut), *np.array(pairs, int).reshape(-1, 2).T)
    groups = {int(k): [i for i, l in zip(cut, label) if l == k] for k in np.unique(label)}
    groups |= {-1 - i: [i] for i, p in enumerate(piece) if p == APART}
    loose = []
    main = max((i for i, p in enumerate(piece) if not p), key=lambda i: shapes[i].volume(), default=None)
    for i in [i for i, p in enumerate(piece) if not p]:
        # A jar only touches its lid, or meets its thread, and must not be grouped with it. Letters on a lid
        # reach into the lid, and belong to it.
        by = lambda j: -NEAR if piece[j] == APART else NEAR
        found = [(meets(i, j, by(j)), k) for k, g in groups.items() for j in g if piece[j]]
        share, k = max(found, default=(0, None))
        least = 0.15 if i == main and k is not None and k < 0 else 0.02
        (groups[k] if share > least else loose).append(i)
    return [*groups.values(), *([loose] if loose else [])]


def things(chosen):
    """Groups the parts by the thing that they are once printed. Parts that touch are one thing, and so is a figure
    with everything it wears. Pieces that were cut apart stay separate."""
    piece = [parts.facts(p).get('piece') for p in chosen]
    out = []
    for row in groups(chosen):
        if any(piece[i] for i in row):
            out.append([chosen[i] for i in row])
        else:
            out += touching([chosen[i] for i in row])
    return out


def touching(chosen):
    """Groups the parts that are connected in the model, including pieces."""
    left = {p: parts.shape(p, True) for p in chosen}
    found = []
    while left:
        thing = connected_to(next(iter(left)), left)
        found.append([p for p in chosen if p in thing])
        for p in thing:
            del left[p]
    return found


def connected_to(part, shapes):
    """The part and everything that is connected to it, directly or through others. Only the parts in `shapes` are
    looked at."""
    thing = [part]
    for member in thing:
        thing += [
            p for p in shapes if p not in thing and (wears(member, p) or touch(shapes[member], shapes[p]))
        ]
    return thing


def inside_others(chosen):
    shapes = [parts.shape(p, True) for p in chosen]
    others = [parts.shape(p, True) for p in parts.model() if p not in chosen]
    return any(solid.overlap(shape, other) for shape in shapes for other in others)


def wears(a, b):
    """True if one part wears the other, or if a figure wears both."""
    a, b = ({parts.id_of(p), parts.facts(p).get('on')} - {None} for p in (a, b))
    return bool(a & b)


TOUCH = 0.02


def touch(a, b):
    if not solid.boxes_meet(a, b, TOUCH):
        return False
    if solid.overlap(a, b) or solid.near(a, b, TOUCH) or solid.near(b, a, TOUCH):
        return True
    return solid.across(a, b, TOUCH)


def shared(shape, other, by):
    """The share of a surface that lies inside another solid, after the surface was moved outwards by `by`."""
    t = shape.triangles()[0]
    if not len(t):
        return 0
    a, b, c = (shape.points[t[:, i]] for i in range(3))
    normal = np.cross(b - a, c - a)
    area = np.linalg.norm(normal, axis=1)
    luck = np.random.default_rng(1)
    pick = luck.choice(len(t), 120, p=area / area.sum())
    u, v = np.sort(luck.random((2, 120)), 0)[..., None]
    spots = a[pick] * u + b[pick] * (v - u) + c[pick] * (1 - v) + normal[pick] / area[pick, None] * by
    return np.mean([other.inside(p) for p in spots])


def as_drawn(part):
    """The rotation that undoes how the part was turned since it was drawn."""
    u, _, v = np.linalg.svd(parts.matrix(part)[:3, :3])
    return (u @ v).T


def fits(points):
    """True if the points fit on the owner's printer."""
    *flat, high = np.ptp(points, axis=0)
    return high <= wire.plate[2] and (np.sort(flat) <= np.sort(wire.plate[:2])).all()


def flat(shape):
    """The matrix that lays a shape on a flat side. The shape is turned only if it would hardly touch the plate as it
    stands, and if the printer has room for it."""
    normal = shape.normals()
    area = np.linalg.norm(normal, axis=1)
    normal = normal / np.maximum(area, 1e-12)[:, None]
    on = shape.points[shape.corners[shape.starts()]]

    def contact(way):
        """The area of the flat sides that look this way: those that would touch the plate, and those that would hang
        above it."""
        lowest = (shape.points @ way).max()
        level, touches = normal @ way > 0.999, on @ way > lowest - 0.05
        return area[level & touches].sum(), area[level & ~touches].sum()

    down = np.array([0, 0, -1.0])
    best, best_way = contact(down)[0] * 4, None
    too_large = not fits(shape.points)
    # The flat sides of soft shapes consist of many small faces, whose normals differ a little.
    _, first, way = np.unique(normal.round(2), axis=0, return_index=True, return_inverse=True)
    for i in first[np.argsort(-np.bincount(way.ravel(), area))[:40]]:
        found, above = contact(normal[i])
        # Don't turn a piece upside down onto its pegs, with the cut in the air.
        if found > best * 1.001 and found * 4 > above:
            m = np.array(Vector(normal[i]).rotation_difference(Vector(down)).to_matrix())
            if too_large or fits(shape.points @ m.T):
                best, best_way = found, m
    out_ = np.eye(4)
    if best_way is not None:
        out_[:3, :3] = best_way
    return out_


def rows(sizes):
    """Arranges things of these sizes in rows, as close to a square as possible. Returns their front left corners."""
    total = np.cumsum([s[0] + GAP for s in sizes])
    found = [in_rows(sizes, wide) for wide in total]
    far = lambda corners: np.max([np.add(c, s[:2]) for c, s in zip(corners, sizes)])
    return min(found, key=far)


def in_rows(sizes, wide):
    x = y = deep = 0.0
    out_ = []
    for w, d, _ in sizes:
        if x and x + w > wide:
            x, y, deep = 0.0, y + deep + GAP, 0.0
        out_.append((x, y))
        x, deep = x + w + GAP, max(deep, d)
    return out_
