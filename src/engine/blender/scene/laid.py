"""Pieces as they are printed: side by side on the plate. In the editor they stay where they belong together.

A part's `piece` is true once it was cut, and "apart" when it was built as a piece of its own: a lid, a wheel. One that
`lies` has its own way to lie, in which its mesh was drawn. `plate` is the number of the print that it belongs to.
"""

from contextlib import contextmanager

import numpy as np
import wire
from mathutils import Vector

from . import parts, solid, surface
from .rays import Rays

GAP = 8
"""Between two pieces, with room for a brim around each"""
NEAR = 0.15
SMALL = 0.3
"""Of the largest: what isn't a piece but came loose among them, such as a sign that misses its wall, lies flat as well."""
APART = 'apart'


def needed(chosen):
    return any(parts.facts(p).get('piece') for p in chosen)


@contextmanager
def out(chosen):
    """Within it, pieces among these parts lie side by side; what was never cut stays as it stands."""
    if not needed(chosen):
        yield
        return
    before = [p.matrix_basis.copy() for p in chosen]
    moved = [(p, way @ parts.matrix(p)) for p, way in zip(chosen, places(chosen))]
    try:
        # Whoever has others hanging on it first: it takes them along.
        for p, there in sorted(moved, key=lambda row: ancestors(row[0])):
            parts.place(p, there)
        yield
    finally:
        for p, old in zip(chosen, before):
            p.matrix_basis = old


def plates(chosen):
    """The parts of each print, where one plate doesn't hold them all. What was added later goes with what is nearest."""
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
    """How each part moves, as a 4 x 4 matrix."""
    shapes = [parts.shape(p, True) for p in chosen]
    groups = together(chosen, shapes)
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
    """Numbers of the parts that print as one."""
    if not needed(chosen):
        return [list(range(len(chosen)))]
    return together(chosen, [parts.shape(p, True) for p in chosen])


def together(chosen, shapes):
    """The same for pieces: a body goes with its clothes, a piece with what was put on it later."""
    piece = [parts.facts(p).get('piece') for p in chosen]
    rays = [Rays(s) for s in shapes]
    meets = lambda i, j, by: (
        solid.boxes_meet(shapes[i], shapes[j], 1)
        and max(shared(shapes[i], rays[j], by), shared(shapes[j], rays[i], by))
    )
    cut = [i for i, p in enumerate(piece) if p and p != APART]
    # Neighbours only touch along their cut; those that belong together run into each other.
    pairs = [(a, b) for a, i in enumerate(cut) for b, j in enumerate(cut[:a]) if meets(i, j, -NEAR) > 0.1]
    label = surface.linked(len(cut), *np.array(pairs, int).reshape(-1, 2).T)
    groups = {int(k): [i for i, l in zip(cut, label) if l == k] for k in np.unique(label)}
    groups |= {-1 - i: [i] for i, p in enumerate(piece) if p == APART}
    loose = []
    main = max((i for i, p in enumerate(piece) if not p), key=lambda i: shapes[i].volume(), default=None)
    for i in [i for i, p in enumerate(piece) if not p]:
        # A jar only touches its lid, or meets its thread; the letters on the lid reach into it.
        by = lambda j: -NEAR if piece[j] == APART else NEAR
        found = [(meets(i, j, by(j)), k) for k, g in groups.items() for j in g if piece[j]]
        share, k = max(found, default=(0, None))
        least = 0.15 if i == main and k is not None and k < 0 else 0.02
        (groups[k] if share > least else loose).append(i)
    return [*groups.values(), *([loose] if loose else [])]


def things(chosen):
    """The parts by what they are once printed: those that touch are one body, and so is a figure with all it wears.
    Pieces that were cut apart stay apart."""
    piece = [parts.facts(p).get('piece') for p in chosen]
    out = []
    for row in groups(chosen):
        if any(piece[i] for i in row):
            out.append([chosen[i] for i in row])
        else:
            out += touching([chosen[i] for i in row])
    return out


def touching(chosen):
    """The parts by what hangs together as it stands, pieces too."""
    left = {p: parts.shape(p, True) for p in chosen}
    found = []
    while left:
        thing = around(next(iter(left)), left)
        found.append([p for p in chosen if p in thing])
        for p in thing:
            del left[p]
    return found


def around(part, shapes):
    """The part with all that hangs together with it, among parts with these shapes."""
    thing = [part]
    for one in thing:
        thing += [p for p in shapes if p not in thing and (wears(one, p) or touch(shapes[one], shapes[p]))]
    return thing


def inside_others(chosen):
    shapes = [parts.shape(p, True) for p in chosen]
    others = [parts.shape(p, True) for p in parts.model() if p not in chosen]
    return any(solid.overlap(one, other) for one in shapes for other in others)


def wears(a, b):
    """Whether one of them wears the other, or somebody wears both."""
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
    """The share of a surface that lies in another solid, once it has been moved outwards by so much."""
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
    """The turn that takes back how it was turned since."""
    u, _, v = np.linalg.svd(parts.matrix(part)[:3, :3])
    return (u @ v).T


def fits(points):
    """Whether they have room on the owner's printer."""
    *flat, high = np.ptp(points, axis=0)
    return high <= wire.plate[2] and (np.sort(flat) <= np.sort(wire.plate[:2])).all()


def flat(shape):
    """Turned onto a flat side, if it would hardly touch the plate as it stands and the printer has room for it."""
    normal = shape.normals()
    area = np.linalg.norm(normal, axis=1)
    normal = normal / np.maximum(area, 1e-12)[:, None]
    on = shape.points[shape.corners[shape.starts()]]

    def contact(way):
        """Of its flat sides that way, what would touch the plate and what would hang above it."""
        lowest = (shape.points @ way).max()
        level, touches = normal @ way > 0.999, on @ way > lowest - 0.05
        return area[level & touches].sum(), area[level & ~touches].sum()

    down = np.array([0, 0, -1.0])
    best, best_way = contact(down)[0] * 4, None
    too_large = not fits(shape.points)
    # Soft shapes have flat sides of many small faces.
    _, first, way = np.unique(normal.round(2), axis=0, return_index=True, return_inverse=True)
    for i in first[np.argsort(-np.bincount(way.ravel(), area))[:40]]:
        found, above = contact(normal[i])
        # Not upside down on its pegs, with the cut in the air.
        if found > best * 1.001 and found * 4 > above:
            m = np.array(Vector(normal[i]).rotation_difference(Vector(down)).to_matrix())
            if too_large or fits(shape.points @ m.T):
                best, best_way = found, m
    out_ = np.eye(4)
    if best_way is not None:
        out_[:3, :3] = best_way
    return out_


def rows(sizes):
    """Left front corners for things of these sizes, in the rows that come nearest to a square."""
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
