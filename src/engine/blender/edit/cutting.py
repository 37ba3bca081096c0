"""Cutting a model into printable pieces, and the pegs, holes and magnets that join them."""

import numpy as np
from edit import op
from edit.whole import in_one_palette, join as joined, settle, taken_in
from kit.fits import MAGNET_SIZES
from mathutils import Vector
from scene import fitting, laid, parts, shapes, slice, solid, surface
from scene.mend import closed_part
from scene.rays import Rays, room
from wire import Refused, counted

PLAY = 0.2
"""In mm: the gap between a peg and its hole, all around."""
PEGS = 9
"""In mm: the length that pegs add to a piece, which has to fit on the print bed as well."""


ROOM = 14.0
"""In mm: enough free space around a peg. Places with more count as equally good, so that two pegs on a wide face stand
far apart. This keeps the pieces from turning against each other."""


def pocket(size):
    """Returns the diameter and depth of the pocket for a magnet, such as '6x2'."""
    wide, deep = MAGNET_SIZES[size]
    return wide + 0.25, deep + 0.25


def pin(at, way, dia, long, tip=True, back=0.3):
    """Returns a round pin from `at` along `way`. Its root reaches `back` mm below `at`."""
    r = dia / 2
    ends = [(r, long - 0.4 * r), (0.65 * r, long)] if tip else [(r, long)]
    return shapes.lathe([(r, -back), *ends], 48).moved(slice.frame(at, way))


def tinted(shape, base):
    shape.colors[:] = base.main_color()
    return shape


NARROW = 'Where a cut is too narrow for pegs or magnets, its faces are flat.'


def fittings(low, high, at, normal, join, size):
    """Returns the pegs, holes and magnet pockets for both cut faces, in the form that `slice.halves` takes."""
    dia, deep = pocket(size or '6x2')
    face = slice.narrower(low, high, at, normal)
    found = slice.spots(face, at, normal, enough=ROOM, least=dia / 2 + RIM if join == 'magnets' else 0)
    below, above = Rays(low, -normal), Rays(high, normal)
    pins = []
    if join == 'magnets':
        fits = lambda place, rays: depth(rays, place, normal, dia / 2, deep) >= deep
        for place, free in found:
            if free >= dia / 2 + RIM and fits(place, below) and fits(place, above):
                pins += [
                    (place, 0, [(dia / 2, 0), (dia / 2, -deep)]),
                    (place, 1, [(dia / 2, 0), (dia / 2, deep)]),
                ]
        return pins
    # The peg stands on the lower piece and points up. The upper piece prints with its hole on the plate.
    up = 1 if normal[2] >= 0 else -1
    root, into = (below, above) if up > 0 else (above, below)
    for place, free in found:
        r = min(free * 0.5, 4)
        hole = r + PLAY
        rim = min(RIM, (free - hole) / 2)
        long = depth(into, place, normal, hole, 2 * r + 1 + 2 * PLAY, rim) - 2 * PLAY
        if free >= 1.6 and long >= 1.5 and root.room(place):
            peg = [(r, 0), (r, up * (long - 0.4 * r)), (0.65 * r, up * long)]
            hole = [(r + PLAY, 0), (r + PLAY, up * (long + 2 * PLAY))]
            pins += [(place, 0 if up > 0 else 1, peg), (place, 1 if up > 0 else 0, hole)]
    return pins


RIM = 0.8
"""In mm: the wall around a hole."""


def depth(rays, spot, way, r, wanted, wall=RIM):
    """Returns how deep a hole of this radius can go into the solid, up to `wanted`, with a wall left all around."""
    across, side, _ = slice.frame(spot, way)[:3, :3].T
    rim = [np.cos(a) * across + np.sin(a) * side for a in np.arange(8) * np.pi / 4]
    starts = [spot, *(spot + out * (r + wall) for out in rim)]
    return min([wanted, *(rays.room(start) - 1.2 for start in starts)])


def depths(chosen):
    """Returns how far each part's cut face is moved back, in mm. A body and its clothes are cut by the same plane.
    Without this, their cut faces would lie on each other and flicker on the screen."""
    shapes = [parts.shape(p, True) for p in chosen]
    return [
        slice.SINK * sum(solid.boxes_meet(s, other) for other in shapes[:i]) for i, s in enumerate(shapes)
    ]


def divide(part, at, normal, join, size, notes):
    """Cuts one part in two. Returns the new parts, or the old one if the plane misses it."""
    normal = np.asarray(normal, float)
    normal = normal / np.linalg.norm(normal)
    whole = closed_part(part)
    rebuild = not parts.facts(part).get('piece')
    low, high = slice.halves(whole, at, normal, rebuild=rebuild)
    if min(abs(low.volume()), abs(high.volume())) < 1e-5 * abs(whole.volume()):
        return [part]
    if join != 'flat':
        pins = fittings(low, high, np.asarray(at, float), normal, join, size)
        if pins:
            low, high, pins = pinned((low, high), whole, at, normal, pins, rebuild)
        if not pins and NARROW not in notes:
            notes.append(NARROW)
    other = parts.copy(part)
    palette = parts.palette(part)
    settle(part, low, palette, forget=True)
    settle(other, high, palette, forget=True)
    return [part, other]


def pinned(flat, whole, at, normal, pins, rebuild):
    """Returns the two halves with `pins` on their cut faces, and those pins that found their place. A pin is a peg or
    a hole here, and no hole is made without its peg. `flat`: the halves without pins."""
    held = []
    made = slice.halves(whole, at, normal, pins, held=held, rebuild=rebuild)
    held = {id(pin) for pin in held}
    joints = [[pin for pin in pins if pin[0] is place] for place in {id(p[0]): p[0] for p in pins}.values()]
    ready = [pin for joint in joints if held.issuperset(map(id, joint)) for pin in joint]
    if len(ready) == len(pins):
        return *made, pins
    # Where the outline of a cut crosses itself, pins can't be part of the cut face. So they are added as separate
    # solids.
    made = slice.halves(whole, at, normal, ready, rebuild=rebuild) if ready else flat
    for joint in joints:
        if not held.issuperset(map(id, joint)):
            try:
                made = fastened(made, joint, normal)
                ready += joint
            except Refused:
                pass
    return *made, ready


def fastened(halves, pins, normal):
    """Adds pegs as separate solids, and drills holes. The halves aren't rebuilt on a grid for that, because this would
    fuse the joints of earlier cuts."""
    halves = list(halves)
    for place, side, profile in pins:
        (r, _), *_, (_, far) = profile
        way = normal * np.sign(far)
        if (far > 0) == (side == 0):
            peg = pin(place, way, 2 * r, abs(far), back=0.8)
            halves[side] = surface.merged([halves[side], solid.recolored(peg, halves[side])])
        else:
            halves[side] = drilled(halves[side], pin(place, way, 2 * r, abs(far), False), False)
    return halves


def made_one(thing):
    """Joins parts that print as one piece, such as a figure and its clothes, to a single part. Pegs have to connect
    whole pieces, not each part by itself."""
    if len(thing) == 1:
        return thing[0]
    room = lambda part: np.prod(np.ptp(parts.shape(part, True).points, axis=0))
    thing = sorted(thing, key=lambda part: (parts.facts(part)['kind'] != 'figure', -room(part)))
    joined([parts.id_of(part) for part in thing])
    return thing[0]


def grown_together(part):
    """Merges solids that overlap, such as a figure's body and its clothes. None of them alone is thick enough to hold
    a peg."""
    whole = closed_part(part)
    if whole.shells().any():
        settle(part, solid.one(whole), parts.palette(part), forget=True)


def named(found, name, stands=None):
    """Numbers the pieces in the order in which lists show them. `stands`: they print in their present position."""
    places = sorted(parts.facts(p).get('n', 0) for p in found)
    for i, (piece, n) in enumerate(zip(found, places), 1):
        parts.note(piece, name=f'{name[:50]} {i}', piece=True, n=n, stands=stands)


@op('cut')
def cut(join, ids=None, at=None, normal=None, target=None, bed=None, magnet=None):
    chosen = [p for p in parts.model() if not ids or p in parts.dressed([parts.wearer(id) for id in ids])]
    notes = []
    if target:
        return limb(target, chosen, join, magnet, notes)
    if not bed and (at is None or normal is None or not any(normal)):
        raise Refused('Pick where to cut first.')
    if bed and min(bed) < 20:
        raise Refused('The print bed must be at least 20 mm in each direction.')
    pieces, pegs = [], PEGS if join == 'pegs' else 0
    things = laid.things(chosen)
    if bed:
        fits = lambda thing: fitting.fits(parts.bounds(thing), bed)
        split = [[thing] if fits(thing) else [[p] for p in loosened(made_one(thing))] for thing in things]
        pieces = [piece for found in split if len(found) > 1 for [piece] in found]
        things = [thing for found in split for thing in found]
        turned = turn(things, bed, pegs)
        notes += ['What fits better the other way round was turned.'] if turned else []
        pieces += [piece for piece in turned if piece not in pieces]
    else:
        fits = lambda thing: not any(crosses(part, at, normal) for part in thing)

    def sawn(found, planes):
        for place, way in counted('Cutting', planes):
            found = [piece for p in found for piece in divide(p, place, way, join, magnet, notes)]
        return found

    for part in [made_one(thing) for thing in things if not fits(thing)]:
        grown_together(part)
        name = parts.facts(part)['name']
        found = fitted([part], bed, pegs, sawn) if bed else sawn([part], [(at, normal)])
        if bed and len(found) > 1:
            found = [
                standing_piece
                for p in found
                for standing_piece in parted(p, lambda shape: fitting.standing(shape, pegs))
            ]
        if len(found) > 1:
            named(found, name)
            pieces += [piece for piece in found if piece not in pieces]
    if not pieces:
        if bed:
            return {'notes': ['Everything already fits on the bed.'], 'info': {'pieces': []}}
        raise Refused("That cut doesn't go through the model.")
    made = [parts.id_of(p) for p in pieces]
    return {'select': made, 'notes': notes, 'info': {'pieces': made}}


def crosses(part, at, normal):
    shape = parts.shape(part, True)
    far = (shape.points - at) @ normal
    return len(far) and far.min() < 0 < far.max() and not parted_at(part, shape, at, normal)


def parted_at(part, shape, at, normal):
    """True if an earlier cut along this plane has separated the part from another piece. Only its pegs still reach
    across."""
    if not parts.facts(part).get('piece'):
        return False
    face = slice.faces(shape, at, normal)
    corners = face.points[face.triangles()[0]]
    if not len(corners):
        return False
    ways = np.cross(corners[:, 1] - corners[:, 0], corners[:, 2] - corners[:, 0])
    size = np.linalg.norm(ways, axis=1)
    largest = np.argsort(-size)[:50]
    beyond = corners[largest].mean(1) + 0.2 * ways[largest] / size[largest, None]
    pieces = [p for p in parts.model() if p != part and parts.facts(p).get('piece')]
    others = [Rays(parts.shape(p, True), at=beyond) for p in pieces]
    return any(other.inside(spot) for other in others for spot in beyond)


def plugged(rest, off, at, normal, join, size, notes):
    """Adds one peg or a pair of magnets in the middle of a figure's joint. Its faces needn't be flat."""
    if join == 'flat':
        return rest, off
    thick = min(room(s, at + way * 0.3, way) for s, way in ((off, normal), (rest, -normal)))
    side = Vector(normal).orthogonal().normalized()
    across = Vector(normal).cross(side)
    ways = (side, across, -side, -across)
    free = min(room(off, np.array(at) + normal * 0.6, np.array(w)) for w in ways)
    if join == 'magnets':
        dia, deep = pocket(size or '6x2')
    else:
        dia = min(free, 8)
        deep = min(dia + 2, thick * 0.6)
    if free < dia / 2 + 0.6 or deep < 1.5 or thick < deep + 1:
        notes.append(NARROW)
        return rest, off
    if join == 'magnets':
        return drilled(rest, pin(at, -normal, dia, deep, False)), drilled(
            off, pin(at, normal, dia, deep, False)
        )
    rest = solid.attached(
        rest, solid.recolored(pin(at, normal, dia, deep, back=0.8), rest), at - normal * 0.5
    )
    return rest, drilled(off, pin(at, normal, dia + 2 * PLAY, deep + 2 * PLAY))


def drilled(shape, hole, rebuild=True):
    """Drills the hole, if it reaches into the shape."""
    if not solid.overlap(shape, hole):
        return shape
    return solid.combine(shape, [tinted(hole, shape)], 'difference', rebuild)


def limb(target, chosen, join, size, notes):
    """Takes an arm, a leg or the head off a figure, with the sleeve or shoe around it."""
    from figure import api

    figures = [p for p in chosen if parts.facts(p)['kind'] == 'figure']
    if not figures:
        raise Refused('Pick a figure first.')
    made = []
    for figure in figures:
        name = parts.facts(figure)['name']
        group = [figure, *api.worn(figure)]
        halves = []
        for part, sunk in zip(group, depths(group)):
            try:
                halves.append(api.cut(part, target, sunk))
            except Refused:
                # This piece of clothing doesn't reach the joint.
                halves.append(None)
            except (KeyError, ValueError, IndexError):
                raise Refused("This figure can't be cut there. Pick another joint.") from None
        if halves[0] is None:
            raise Refused("This figure can't be cut there. Pick another joint.")
        *_, at, normal = halves[0]
        rests, offs = [], []
        for part, half in zip(group, halves):
            names = parts.palette(part)
            # A part goes with the limb as a whole if only a small tip of it would stay behind, such as long hair with
            # the head.
            if half and half[0].volume() > 0.04 * half[1].volume():
                rests.append((half[0], names))
                offs.append((half[1], names))
            else:
                (offs if half else rests).append((parts.shape(part, True), names))
        (rests, colors), (offs, tints) = in_one_palette(rests), in_one_palette(offs)
        rest, off = (solid.one(surface.merged(found)) for found in (rests, offs))
        rest, off = plugged(rest, off, at, normal, join, size, notes)
        word = target.split('@')[0].replace('_l', ', left').replace('_r', ', right')
        other = parts.copy(figure, name=f'{name[:40]} {word}')
        for part, shape, palette in ((figure, rest, colors), (other, off, tints)):
            settle(part, shape, palette, forget=True)
            # Remove the layers of paint, because a picture on the skin would now appear on the clothes.
            parts.note(part, piece=True, layers=None)
            made.append(parts.id_of(part))
        taken_in(figure, group[1:])
    return {'select': made, 'notes': notes, 'info': {'pieces': made}}


def loosened(part):
    """Splits a part that consists of several things beside each other. Returns [part] if there is only one thing, too
    many, or nothing but crumbs."""
    name = parts.facts(part)['name']
    found = parted(part, fitting.loose)
    if len(found) > 1:
        named(found, name, stands=True)
    return found


def parted(part, how):
    whole = parts.shape(part, True)
    things = how(whole)
    if things[0] is whole:
        return [part]
    palette = parts.palette(part)
    found = [part, *(parts.copy(part) for _ in things[1:])]
    for piece, shape in zip(found, things):
        settle(piece, shape, palette, forget=True)
    return found


def turn(things, bed, pegs):
    """Rotates those things that need fewer pieces that way, so that they already fit when a slicer opens them. Returns
    their parts."""
    chosen = [part for thing in things for part in thing]
    others = [box for p in parts.solid() if p not in chosen and (box := parts.bounds([p]))]
    turned = []
    for i, move in fitting.turns([parts.bounds(thing) for thing in things], bed, pegs, others).items():
        shapes = [parts.shape(p, True) for p in things[i]]
        # Hole blocks move with the parts that they are meant for.
        holes = [
            h for h in parts.every(['hole']) if any(solid.boxes_meet(parts.shape(h, True), s) for s in shapes)
        ]
        for part in [*things[i], *holes]:
            parts.place(part, move @ parts.matrix(part))
        turned += things[i]
    return turned


def fitted(found, bed, pegs, sawn, axes=(0, 1, 2)):
    """Cuts first along the axis on which the model exceeds the bed by most. Pieces that fit then stay whole: planes
    through everything would cut thin slices off them."""
    low, high = parts.bounds(found)
    span = high - low
    counts = fitting.counts(span, bed, pegs)
    over = [axis for axis in axes if counts[axis] > 1]
    if not over:
        return found
    axis = max(over, key=lambda a: span[a] / bed[a])
    count = counts[axis]
    planes = []
    for i in range(1, count):
        at = (low + high) / 2
        at[axis] = low[axis] + span[axis] * i / count
        planes.append((at, np.eye(3)[axis]))
    blocks = [[] for _ in range(count)]
    for piece in sawn(found, planes):
        # Sort the pieces by their lowest point. Their highest one may be that of a peg, which reaches into the next
        # block.
        foot = parts.bounds([piece])[0][axis] + 0.1
        blocks[sum(foot > at[axis] for at, _ in planes)].append(piece)
    rest = [a for a in axes if a != axis]
    return [piece for block in blocks if block for piece in fitted(block, bed, pegs, sawn, rest)]


WALL = 0.4
"""In mm: the thinnest wall around a magnet, which is one line of a nozzle."""


def walled(shape, at, normal, dia, depth):
    """Refuses a magnet's pocket that would go through the part or open at its side."""
    thick = Rays(shape, -normal).through(at)
    if thick < depth + WALL:
        thinner = any(pocket(size)[1] < depth for size in MAGNET_SIZES)
        raise Refused(
            f"The part is only {thick:.1f} mm thick there, and this magnet's pocket takes {depth + WALL:.1f} mm. "
            f'Pick a thicker spot{" or a thinner magnet" if thinner else ""}.'
        )
    side = np.array(Vector(normal).orthogonal().normalized())
    across = np.cross(normal, side)
    rays = Rays(shape)
    for a in np.arange(16) * np.pi / 8:
        rim = at + (np.cos(a) * side + np.sin(a) * across) * (dia / 2 + WALL)
        if not all(rays.inside(rim - normal * d) for d in (0.4 * depth, depth)):
            raise Refused(
                "That's too near an edge: the magnet's pocket would open beside it. Pick a spot further in."
            )


@op('joint')
def joint(id, kind, at, normal, magnet=None, dia=None, depth=None):
    part = parts.find(id)
    if not any(normal):
        raise Refused('Pick a spot on the surface first.')
    normal = np.array(normal, float) / np.linalg.norm(normal)
    if kind == 'magnet':
        dia, depth = pocket(magnet or '6x2')
    else:
        dia, depth = dia or 5, depth or 6
    if not (0.5 <= dia <= 200 and 0.2 <= depth <= 500):
        raise Refused('Give it a width of at least 0.5 mm and a depth of at least 0.2 mm.')
    if kind == 'peg':
        shape = closed_part(part)
        peg = tinted(pin(at, normal, dia, depth, back=0.8), shape)
        settle(part, solid.attached(shape, peg, np.array(at) - normal * 0.5), parts.palette(part))
        return {'select': [id]}
    hole = pin(at, -normal, dia, depth, False, 0.5)
    near = [p for p in parts.model() if p != part and solid.boxes_meet(parts.shape(p, True), hole)]
    # Drill all parts that print as one with this one. Otherwise, the body below a shirt would fill the shirt's hole
    # again.
    [thing] = [found for found in laid.things([part, *near]) if part in found]
    body = [(p, closed_part(p)) for p in thing]
    if kind == 'magnet':
        walled(surface.merged([shape for _, shape in body]), np.array(at, float), normal, dia, depth)
    for p, shape in body:
        if p == part or solid.overlap(shape, hole):
            settle(p, solid.combine(shape, [tinted(hole, shape)], 'difference'), parts.palette(p))
    return {'select': [id]}
