"""Cutting a model into printable pieces, and the pegs, holes and magnets that join them."""

from math import ceil

import numpy as np
from edit import op
from edit.whole import settle
from mathutils import Vector
from scene import parts, shapes, slice, solid
from scene.mend import closed_part
from wire import Refused

PLAY = 0.2
"""What a hole is wider than its peg, all round."""


def pocket(size):
    """Its pocket's diameter and depth."""
    wide, deep = map(float, size.split('x'))
    return wide + 0.25, deep + 0.25


def pin(at, way, dia, long, tip=True, back=0.3):
    """A round pin from `at` along `way`, rooted `back` below."""
    r = dia / 2
    ends = [(r, long - 0.4 * r), (0.65 * r, long)] if tip else [(r, long)]
    return shapes.lathe([(r, -back), *ends], 48).moved(slice.frame(at, way))


def tinted(shape, base):
    shape.colors[:] = np.bincount(base.colors).argmax()
    return shape


NARROW = 'The cut is too narrow for pegs or magnets there, so its faces are flat.'


def fittings(low, high, at, normal, join, size):
    """Pins for both cut faces, as slice.halves takes them."""
    found = slice.spots(low, at, normal)
    pins = []
    if join == 'magnets':
        dia, deep = pocket(size or '6x2')
        for place, free in found:
            if free >= dia / 2 + 0.8:
                pins += [(place, 0, [(dia / 2, 0), (dia / 2, -deep)]), (place, 1, [(dia / 2, 0), (dia / 2, deep)])]
        return pins
    # The peg stands on the lower piece and points up; the other prints with its hole on the plate.
    up = 1 if normal[2] >= 0 else -1
    for place, free in found:
        r = min(free * 0.5, 4)
        long = min(2 * r + 1, solid.room(high if up > 0 else low, place, normal * up) - 1.2 - 2 * PLAY)
        if free >= 1.6 and long >= 1.5:
            peg = [(r, 0), (r, up * (long - 0.4 * r)), (0.65 * r, up * long)]
            hole = [(r + PLAY, 0), (r + PLAY, up * (long + 2 * PLAY))]
            pins += [(place, 0 if up > 0 else 1, peg), (place, 1 if up > 0 else 0, hole)]
    return pins


SINK = 0.03


def depths(chosen):
    """Clothes and the body in them are cut by one plane: where two cut faces would lie on each other and flicker,
    the later part's lies back by a hair."""
    shapes = [parts.shape(p, True) for p in chosen]
    return [SINK * sum(solid.boxes_meet(s, other) for other in shapes[:i]) for i, s in enumerate(shapes)]


def divide(part, at, normal, join, size, notes, sunk=0.0):
    """Cuts one part in two; returns the new parts, or the old one when the plane misses it."""
    normal = np.asarray(normal, float)
    normal = normal / np.linalg.norm(normal)
    whole = closed_part(part)
    low, high = slice.halves(whole, at, normal)
    if min(abs(low.volume()), abs(high.volume())) < 1e-5 * abs(whole.volume()):
        return [part]
    pins = fittings(low, high, np.asarray(at, float), normal, join, size) if join != 'flat' else []
    if join != 'flat' and not pins and NARROW not in notes:
        notes.append(NARROW)
    if pins or sunk:
        low, high = slice.halves(whole, at, normal, pins, sunk)
    other = parts.copy(part)
    palette = parts.palette(part)
    settle(part, low, palette, forget=True)
    settle(other, high, palette, forget=True)
    return [part, other]


def named(found, name):
    for i, piece in enumerate(found, 1):
        parts.note(piece, name=f'{name[:50]} {i}', piece=True)


@op('cut')
def cut(join, ids=None, at=None, normal=None, target=None, bed=None, magnet=None):
    chosen = parts.dressed(ids) if ids else parts.solid()
    notes = []
    if target:
        return limb(target, chosen, join, magnet, notes)
    if not bed and (at is None or normal is None or not any(normal)):
        raise Refused('Pick where to cut first.')
    if bed and min(bed) < 20:
        raise Refused('The print bed must be at least 20 mm in each direction.')
    pieces = []
    for part, sunk in zip(chosen, depths(chosen)):
        name = parts.facts(part)['name']
        if bed:
            found = fitted(part, bed, join, magnet, notes, sunk)
        else:
            found = divide(part, at, normal, join, magnet, notes, sunk)
        if len(found) > 1:
            named(found, name)
            pieces += found
    if not pieces:
        if bed:
            return {'notes': ['Everything already fits on the bed.'], 'info': {'pieces': []}}
        raise Refused("That cut doesn't go through the model.")
    made = [parts.id_of(p) for p in pieces]
    return {'select': made, 'notes': notes, 'info': {'pieces': made}}


def plugged(rest, off, at, normal, join, size, notes):
    """One peg or a pair of magnets in the middle of a joint, whose faces needn't be flat."""
    if join == 'flat':
        return rest, off
    thick = min(solid.room(s, at + way * 0.3, way) for s, way in ((off, normal), (rest, -normal)))
    side = Vector(normal).orthogonal().normalized()
    across = Vector(normal).cross(side)
    ways = (side, across, -side, -across)
    free = min(solid.room(off, np.array(at) + normal * 0.6, np.array(w)) for w in ways)
    if join == 'magnets':
        dia, deep = pocket(size or '6x2')
    else:
        dia, deep = min(free, 8), min(free + 2, thick * 0.6)
    if free < dia / 2 + 0.6 or deep < 1.5 or thick < deep + 1:
        notes.append(NARROW)
        return rest, off
    if join == 'magnets':
        rest = solid.combine(rest, [tinted(pin(at, -normal, dia, deep, False), rest)], 'difference')
        return rest, solid.combine(off, [tinted(pin(at, normal, dia, deep, False), off)], 'difference')
    off = solid.combine(off, [tinted(pin(at, normal, dia + 2 * PLAY, deep + 2 * PLAY), off)], 'difference')
    return solid.attached(rest, tinted(pin(at, normal, dia, deep, back=0.8), rest), at - normal * 0.5), off


def limb(target, chosen, join, size, notes):
    """Takes an arm, a leg, the head ... off a figure, with the sleeve or shoe around it."""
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
                # This piece of clothing doesn't reach there.
                halves.append(None)
            except (KeyError, ValueError, IndexError):
                raise Refused("This figure can't be cut there. Pick another joint.") from None
        if halves[0] is None:
            raise Refused("This figure can't be cut there. Pick another joint.")
        rest, off, at, normal = halves[0]
        rest, off = plugged(rest, off, at, normal, join, size, notes)
        halves[0] = rest, off, at, normal
        word = target.split('@')[0].replace('_l', ', left').replace('_r', ', right')
        for part, half in zip(group, halves):
            # Hair goes whole with the head, without leaving a tip behind.
            if half and half[0].volume() > 0.04 * half[1].volume():
                palette = parts.palette(part)
                other = parts.copy(part, name=f'{parts.facts(part)["name"][:40]} {word}')
                settle(part, half[0], palette, forget=True)
                settle(other, half[1], palette, forget=True)
                parts.note(other, piece=True)
                made.append(parts.id_of(other))
            else:
                parts.note(part, kind='mesh', design=None, on=None)
        parts.note(figure, name=name, piece=True)
        made.insert(0, parts.id_of(figure))
    return {'select': made, 'notes': notes, 'info': {'pieces': made}}


def fitted(part, bed, join, size, notes, sunk):
    """As many equal pieces as it takes; pegs need room too."""
    found = [part]
    room = 9 if join == 'pegs' else 0
    for axis in range(3):
        low, high = parts.bounds([part] if len(found) == 1 else found)
        span = high[axis] - low[axis]
        if span <= bed[axis] + 1e-3:
            continue
        count = ceil(span / max(bed[axis] - room, 10))
        normal = np.eye(3)[axis]
        for i in range(1, count):
            at = (low + high) / 2
            at[axis] = low[axis] + span * i / count
            found = [new for old in found for new in divide(old, at, normal, join, size, notes, sunk)]
    return found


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
    shape = closed_part(part)
    if kind == 'peg':
        peg = tinted(pin(at, normal, dia, depth, back=0.8), shape)
        new = solid.attached(shape, peg, np.array(at) - normal * 0.5)
    else:
        new = solid.combine(shape, [tinted(pin(at, -normal, dia, depth, False, 0.5), shape)], 'difference')
    settle(part, new, parts.palette(part))
    return {'select': [id]}
