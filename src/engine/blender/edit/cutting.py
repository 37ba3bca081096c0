"""Cutting a model into printable pieces, and the pegs, holes and magnets that join them."""

from math import ceil

import numpy as np
from edit import op
from edit.whole import settle
from scene import parts, shapes, slice, solid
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


def joined(low, high, at, normal, join, size):
    """Both halves with what joins them; and a note when nothing fits."""
    if join == 'flat':
        return low, high, None
    found = slice.spots(low, at, normal)
    if join == 'magnets':
        dia, deep = pocket(size or '6x2')
        found = [place for place, free in found if free >= dia / 2 + 0.8]
        for place in found:
            low = solid.combine(low, [tinted(pin(place, -normal, dia, deep, False), low)], 'difference')
            high = solid.combine(high, [tinted(pin(place, normal, dia, deep, False), high)], 'difference')
    else:
        # The peg stands on the lower piece and points up; the other prints with its hole on the plate.
        up = normal[2] >= 0
        way = normal if up else -normal
        found = [(place, min(free * 0.5, 4)) for place, free in found if free >= 1.6]
        for place, r in found:
            one, other = (low, high) if up else (high, low)
            long = min(2 * r + 1, solid.room(other, place, way) - 1.2 - 2 * PLAY)
            if long < 1.5:
                continue
            peg, hole = pin(place, way, 2 * r, long), pin(place, way, 2 * (r + PLAY), long + 2 * PLAY)
            other = solid.combine(other, [tinted(hole, other)], 'difference')
            one = solid.combine(one, [tinted(peg, one)], 'union')
            low, high = (one, other) if up else (other, one)
    return low, high, None if found else 'The cut is too narrow for pegs or magnets there, so its faces are flat.'


def divide(part, at, normal, join, size, notes):
    """Cuts one part in two; returns the new parts, or the old one when the plane misses it."""
    normal = np.asarray(normal, float)
    normal = normal / np.linalg.norm(normal)
    whole = parts.shape(part, True)
    low, high = slice.halves(whole, at, normal)
    if min(abs(low.volume()), abs(high.volume())) < 1e-5 * abs(whole.volume()):
        return [part]
    low, high, note = joined(low, high, np.asarray(at, float), normal, join, size)
    if note and note not in notes:
        notes.append(note)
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
    chosen = [parts.find(id) for id in ids] if ids else parts.solid()
    notes = []
    if target:
        return limb(target, chosen, join, magnet, notes)
    if not bed and (at is None or normal is None or not any(normal)):
        raise Refused('Pick where to cut first.')
    if bed and min(bed) < 20:
        raise Refused('The print bed must be at least 20 mm in each direction.')
    pieces = []
    for part in chosen:
        name = parts.facts(part)['name']
        if bed:
            found = fitted(part, bed, join, magnet, notes)
        else:
            found = divide(part, at, normal, join, magnet, notes)
        if len(found) > 1:
            named(found, name)
            pieces += found
    if not pieces:
        if bed:
            return {'notes': ['Everything already fits on the bed.'], 'info': {'pieces': []}}
        raise Refused("That cut doesn't go through the model.")
    made = [parts.id_of(p) for p in pieces]
    return {'select': made, 'notes': notes, 'info': {'pieces': made}}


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
        for part in group:
            try:
                halves.append(api.cut(part, target))
            except Refused:
                # This piece of clothing doesn't reach there.
                halves.append(None)
            except (KeyError, ValueError, IndexError):
                raise Refused("This figure can't be cut there. Pick another joint.") from None
        if halves[0] is None:
            raise Refused("This figure can't be cut there. Pick another joint.")
        rest, off, at, normal = halves[0]
        rest, off, note = joined(rest, off, at, normal, join, size)
        if note and note not in notes:
            notes.append(note)
        halves[0] = rest, off, at, normal
        # A hand that brushes the trousers doesn't take a scrap of them along.
        for i, half in enumerate(halves[1:], 1):
            if half and half[1].volume() < 0.04 * half[0].volume():
                halves[i] = None
        word = target.split('@')[0].replace('_l', ', left').replace('_r', ', right')
        for part, half in zip(group, halves):
            if half:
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


def fitted(part, bed, join, size, notes):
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
            found = [new for old in found for new in divide(old, at, normal, join, size, notes)]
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
    shape = parts.shape(part, True)
    if kind == 'peg':
        new = solid.combine(shape, [tinted(pin(at, normal, dia, depth, back=0.8), shape)], 'union')
    else:
        new = solid.combine(shape, [tinted(pin(at, -normal, dia, depth, False, 0.5), shape)], 'difference')
    settle(part, new, parts.palette(part))
    return {'select': [id]}
