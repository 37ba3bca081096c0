"""Shape tools: bending, repeating, scattering, exact blocks and holes, lining up."""

import itertools
from math import pi, radians

import numpy as np
from edit import op
from edit.add import stand
from edit.whole import frozen, in_one_palette, moved, settle
from mathutils import Euler, Vector
from scene import colors, flat_paint, footing, laid, parts, refine, shapes, solid, surface
from scene.mend import closed_part
from wire import Refused, counted

MOST = 400
"""Limit for the number of copies made at once."""


def thinner(size, a):
    """Returns the axis towards which a shape bends that is long along axis `a`: the thinner one of the other two."""
    return min(((a + 2) % 3, (a + 1) % 3), key=lambda i: round(float(size[i]), 3))


def deformed(points, kind, axis, amount, low, high):
    """Returns the deformed points. `axis`: the direction in which the shape is long. `amount`: for bending and
    twisting, the degrees over its whole length; for taper and stretch, the factor at the far end."""
    a = 'xyz'.index(axis)
    c = thinner(high - low, a) if kind == 'bend' else (a + 2) % 3
    b = 3 - a - c
    span = max(high[a] - low[a], 1e-9)
    middle = (low + high) / 2
    t = (points[:, a] - low[a]) / span
    u, v = points[:, b] - middle[b], points[:, c] - middle[c]
    out = points.copy()
    if kind == 'twist':
        angle = radians(amount) * t
        out[:, b] = middle[b] + u * np.cos(angle) - v * np.sin(angle)
        out[:, c] = middle[c] + u * np.sin(angle) + v * np.cos(angle)
    elif kind == 'taper':
        f = 1 + (amount - 1) * t
        out[:, b], out[:, c] = middle[b] + u * f, middle[c] + v * f
    elif kind == 'stretch':
        out[:, a] = low[a] + (points[:, a] - low[a]) * amount
    elif abs(amount) > 0.01:
        # Bend around a center far out along c, so that the middle line keeps its length.
        turn = radians(amount)
        r = span / turn
        angle = (t - 0.5) * turn
        out[:, a] = middle[a] + (r - v) * np.sin(angle)
        out[:, c] = middle[c] + r - (r - v) * np.cos(angle)
    return out


@op('deform')
def deform(ids, kind, axis, amount):
    chosen = parts.dressed(ids)
    limits = {'twist': (-3600, 3600), 'bend': (-350, 350), 'taper': (0.02, 20), 'stretch': (0.05, 20)}
    low, high = limits[kind]
    if not low <= amount <= high:
        factor = 100 if kind in ('taper', 'stretch') else 1
        unit = ' %' if factor > 1 else '°'
        raise Refused(f'Use an amount between {low * factor:g}{unit} and {high * factor:g}{unit}.')
    low, high = parts.bounds(chosen)
    way = np.eye(3)['xyz'.index(axis)]
    notes = frozen(chosen)
    flat_paint.flatten(chosen)
    # Faces that differ by five degrees look smooth. Finer ones would only take longer.
    steps = np.clip(abs(amount) / 5, 8, 72) if kind in ('bend', 'twist') else 8
    fine = max((high - low) @ way / steps, float((high - low).max()) / 150)
    with footing.kept_standing(chosen):
        for part in chosen:
            shape = parts.shape(part, True)
            if kind != 'stretch':
                shape = refine.refined(shape, fine, way if kind != 'twist' else None, 600_000)
            shape.points = deformed(shape.points, kind, axis, amount, low, high)
            if shape.volume() < 0:
                raise Refused('That is more than this shape can take. Use a smaller amount.')
            settle(part, shape, parts.palette(part), stiff=True)
    return {'select': ids, 'notes': notes}


def copies_at(chosen):
    """Returns a function `found(move, near)`. It tells whether these parts already have copies closer than `near` to
    the places where `move` would put new ones."""
    mesh = lambda part: parts.checksums(parts.shape(part, plain=True))[0]
    others = [(mesh(p), parts.matrix(p)) for p in parts.every() if p not in chosen]
    known = [
        (parts.matrix(part), np.reshape([m for other, m in others if other == own], (-1, 4, 4)))
        for part, own in zip(chosen, map(mesh, chosen))
    ]

    def found(move, near):
        off = [abs(other_matrix - move @ m) for m, other_matrix in known]
        return any(((o[:, :3, :3] < 1e-3).all((1, 2)) & (o[:, :3, 3] < near).all(1)).any() for o in off)

    return found


@op('repeat')
def repeat(ids, kind, axis, count, rows=1, step=None, radius=None, angle=360):
    chosen = parts.dressed(ids)
    count, rows = int(count), int(rows)
    total = count * (rows if kind == 'grid' else 1)
    if not 2 <= total <= MOST:
        raise Refused(f'Make between 2 and {MOST} copies.')
    low, high = parts.bounds(chosen)
    size, middle = high - low, (low + high) / 2
    a = 'xyz'.index(axis)
    taken = copies_at(chosen)
    if kind == 'circle':
        # Repeat around the axis. The originals stay where they are.
        full = abs(angle) >= 359.99
        out = np.eye(3)[(a + 1) % 3]
        b, c = (a + 1) % 3, (a + 2) % 3
        part = radians(min(abs(angle) / (count if full else count - 1), 180))
        # Without a given radius, keep neighbors apart. They would first meet at their inner corners.
        free = size[b] / 2 + 2 + (size[c] + 2) / 2 / np.tan(part / 2)
        center = middle - out * (radius or max(free, size[b] / 2 + 5))
        moves = []
        for i in range(1, count):
            turn = radians(angle) * i / (count if full else count - 1)
            m = np.eye(4)
            m[:3, :3] = np.array(Euler([turn * (k == a) for k in range(3)]).to_matrix())
            m[:3, 3] = center - m[:3, :3] @ center
            moves.append(m)
        moves = [m for m in moves if not taken(m, 0.1)]
        if not moves:
            raise Refused(
                'These copies are there already. To repeat the whole circle, select all of it first.'
            )
    else:
        gap = 2 if step is None else step
        b = 0 if a else 1
        rows = range(rows if kind == 'grid' else 1)
        steps = np.diag(size + gap)
        cells = lambda start: [
            moved(steps[a] * i + steps[b] * j) for j in rows for i in range(start, start + count) if i or j
        ]
        near = np.minimum(size, abs(size + gap)) - 0.01
        # If all of these copies exist already, continue behind them.
        moves = next(
            free
            for start in itertools.count(0, count)
            if (free := [m for m in cells(start) if not taken(m, near)])
        )
    made = [parts.id_of(p) for m in moves for p in parts.copies(chosen, m)[: len(ids)]]
    return {'select': ids + made}


@op('scatter')
def scatter(id, on, count, seed=1, smallest=0.8, largest=1.2):
    part, ground = parts.find(id), parts.find(on)
    if not 1 <= count <= MOST:
        raise Refused(f'Scatter between 1 and {MOST} copies.')
    if not 0.01 <= smallest <= largest <= 100:
        raise Refused('The smallest size must be above 0 and no more than the largest.')
    # A figure is scattered with its clothes. On a figure, things lie on the clothes and not on the skin below.
    thing = parts.dressed([id])
    shapes, palette = in_one_palette([(parts.shape(p, True), parts.palette(p)) for p in thing])
    shape = surface.merged(shapes)
    low, high = shape.points.min(0), shape.points.max(0)
    shape.points = shape.points - [*((low + high) / 2)[:2], low[2]]
    below = [p for p in parts.dressed([on]) if p not in thing] or [ground]
    floor = surface.merged([parts.shape(p, True) for p in below])
    if len(below) > 1:
        floor = solid.one(floor)
    t, _ = floor.triangles()
    p = floor.points
    normal = np.cross(p[t[:, 1]] - p[t[:, 0]], p[t[:, 2]] - p[t[:, 0]])
    area = np.linalg.norm(normal, axis=1)
    # Put nothing on surfaces that look down.
    area[normal[:, 2] < -0.2 * area] = 0
    if not area.sum():
        raise Refused("There's no surface to stand on.")
    luck = np.random.default_rng(int(seed) & 0xFFFFFFFF)
    made, taken = [], np.zeros((0, 3))
    for _ in range(int(count)):
        pick = luck.choice(len(t), 24, p=area / area.sum())
        u, v = luck.random((2, 24, 1))
        u, v = np.where(u + v > 1, 1 - u, u), np.where(u + v > 1, 1 - v, v)
        spots = p[t[pick, 0]] * (1 - u - v) + p[t[pick, 1]] * u + p[t[pick, 2]] * v
        # Of a few random spots take the one with the most room. That looks even, yet natural.
        gap = np.linalg.norm(spots[:, None] - taken, axis=2).min(1) if len(taken) else np.ones(24)
        best = int(gap.argmax())
        taken = np.concatenate([taken, spots[best : best + 1]])
        way = Vector(normal[pick[best]])
        m = np.eye(4)
        size = luck.uniform(smallest, largest)
        spin = Euler((0, 0, luck.uniform(0, 2 * pi))).to_matrix()
        m[:3, :3] = np.array(way.to_track_quat('Z', 'Y').to_matrix() @ spin) * size
        # Sink the copy into the ground a little, so that both print as one.
        m[:3, 3] = spots[best] - np.array(way.normalized()) * min(0.3, 0.05 * (high[2] - low[2]) * size)
        made.append(shape.moved(m))
    kind = 'hole' if parts.facts(part)['kind'] == 'hole' else 'mesh'
    new = parts.make(f'{parts.facts(part)["name"][:40]} scattered', surface.merged(made), palette, kind)
    return {'select': [parts.id_of(new)]}


@op('block')
def block(shape, size, hole, at=None, turn=(0, 0, 0), color=None):
    if min(size) < 0.05 or max(size) > 5000:
        raise Refused('Give the block a size between 0.05 and 5000 mm.')
    made = shapes.MAKERS[shape](size)
    m = stand(made, at)
    m[:3, :3] = np.array(Euler([radians(v) for v in turn]).to_matrix())
    name = f'{shape.capitalize()} hole' if hole else shape.capitalize()
    color = color or ('#8d99a6' if hole else colors.PLAIN)
    part = parts.make(name, made, [color], 'hole' if hole else 'mesh', m)
    return {'select': [parts.id_of(part)]}


@op('hole_cut')
def hole_cut(ids=None):
    holes = [h for h in parts.every(['hole']) if not ids or parts.id_of(h) in ids]
    if not holes:
        raise Refused('There are no hole blocks to cut.')
    cutters = [parts.shape(h, True) for h in holes]
    hit = []
    for part in counted('Cutting', parts.model()):
        near = [c for c in cutters if solid.overlap(parts.shape(part, True), c)]
        if near:
            shape = closed_part(part)
            main = shape.main_color()
            for c in near:
                c.colors[:] = main
            settle(part, solid.combine(shape, near, 'difference'), parts.palette(part))
            hit.append(parts.id_of(part))
    if not hit:
        raise Refused("The hole blocks don't touch anything, so there's nothing to cut.")
    for h in holes:
        parts.remove(h)
    return {'select': hit}


@op('align')
def align(ids, axis, to):
    # A figure and everything it wears are one thing here.
    chosen = [parts.dressed([id]) for id in ids if parts.facts(parts.find(id)).get('on') not in ids]
    boxes = [parts.bounds(group) for group in chosen]
    a = 'xyz'.index(axis)

    def move(group, way):
        for part in group:
            parts.place(part, moved(way) @ parts.matrix(part))

    if to == 'plate':
        solids = parts.solid()
        for thing in laid.touching([part for group in chosen for part in group]):
            low, _ = parts.bounds([p for p in thing if p in solids] or thing)
            move(thing, [0, 0, -low[2]])
            if abs(low[2]) > 0.01 and laid.needed(thing) and laid.inside_others(thing):
                # The upper half of a cut model would print inside the lower one, so give it a free place.
                low, high = parts.bounds(thing)
                spot = parts.free_spot(*(high - low)[:2])
                move(thing, [*(spot - (low + high)[:2] / 2), 0])
    elif to == 'plate_center':
        low, high = parts.bounds([part for group in chosen for part in group])
        middle = (low + high) / 2
        for group in chosen:
            move(group, [-middle[0], -middle[1], 0])
    elif to == 'spread':
        if len(chosen) < 3:
            raise Refused('Pick at least three parts to spread.')
        order = sorted(range(len(chosen)), key=lambda i: boxes[i][0][a] + boxes[i][1][a])
        start, end = boxes[order[0]][0][a], max(b[1][a] for b in boxes)
        gap = (end - start - sum(b[1][a] - b[0][a] for b in boxes)) / (len(chosen) - 1)
        at = start
        for i in order:
            move(chosen[i], np.eye(3)[a] * (at - boxes[i][0][a]))
            at += boxes[i][1][a] - boxes[i][0][a] + gap
    else:
        if len(chosen) < 2:
            raise Refused('Pick at least two parts to line up.')
        share = {'low': 0, 'middle': 0.5, 'high': 1}[to]
        goal = boxes[0][0][a] + share * (boxes[0][1][a] - boxes[0][0][a])
        for group, (low, high) in zip(chosen[1:], boxes[1:]):
            move(group, np.eye(3)[a] * (goal - low[a] - share * (high[a] - low[a])))
    return {'select': ids}


@op('mirror')
def mirror(ids, axis, copy=False):
    chosen = parts.dressed(ids)
    a = 'xyz'.index(axis)

    def around(thing):
        # Leave out hole blocks. They reach out of the model, which would sink into the plate.
        along = footing.joined(thing).points[:, a]
        m = np.eye(4)
        m[a, a], m[a, 3] = -1, along.min() + along.max()
        return dict.fromkeys(thing, m)

    ways = around(chosen)
    if axis == 'z':
        for stand in footing.standing(chosen):
            ways |= around(stand.thing)
    notes = frozen(chosen)
    mirrored = parts.copies(chosen, np.eye(4)) if copy else chosen
    flat_paint.flatten(mirrored)
    with footing.carrying(mirrored):
        for part, way in zip(mirrored, ways.values()):
            # Mirror the surface itself. With a mirrored matrix, other programs would show it inside out.
            settle(part, parts.shape(part, True).moved(way), parts.palette(part), stiff=True)
    return {'select': [parts.id_of(part) for part in mirrored[: len(ids)]], 'notes': notes}
