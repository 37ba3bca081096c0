"""Cuts models into pieces and shapes what joins them: pegs, pins, magnets, dovetails."""

from dataclasses import dataclass, field

import numpy as np
from edit.cutting import RIM, depth, pinned
from kit.solid import lathe
from scene import fitting, slice, solid, surface
from scene.mend import closed, patched
from scene.rays import Rays
from wire import Refused

from .answer import count


MAGNETS = {'6x2': (6, 2), '8x3': (8, 3), '10x2': (10, 2), '10x3': (10, 3)}
MOST = 120
"""Pieces of one model"""


@dataclass
class Joining:
    kind: str
    """dowel, pegs, dovetail, magnets, pegs_magnets or none"""
    pin: float = 5.0
    play: float = 0.25
    magnet: str = '6x2'
    most: int = 3
    """On one face between two pieces"""
    pins: list = field(default_factory=list)
    """Lengths of the separate pins that are needed."""
    magnets: int = 0
    flat: int = 0
    """Cuts too narrow for any joint."""
    blocks: list = field(default_factory=list)
    """Where the wall was made thicker for joints"""

    def room(self):
        """How far a peg may stand out of its piece."""
        return {'pegs': 1.6 * self.pin, 'pegs_magnets': 1.6 * self.pin, 'dovetail': 7}.get(self.kind, 0)


def box(shape):
    return shape.points.min(0), shape.points.max(0)


def planned(shapes, bed, room, others=()):
    """[(thing, where it is cut)]: loose things each by itself, lying as they fit best. `others`: boxes of what stays
    where it is."""
    whole = lambda shape: fitting.fits(box(shape), bed)
    things = [thing for one in shapes for thing in ([one] if whole(one) else fitting.loose(one))]
    for i, move in fitting.turns([box(thing) for thing in things], bed, room, others).items():
        things[i] = things[i].moved(move)
    # Where it is too large by most comes first.
    over = lambda thing: -np.ptp(thing.points, axis=0) / bed
    return [
        (thing, sorted(cuts(*box(thing), bed, room), key=lambda place: over(thing)[place[0]]))
        for thing in things
    ]


def cuts(low, high, bed, room):
    """[(axis, place)]: the fewest equal pieces that fit the printer, its width and depth whichever way fits better."""
    span = high - low
    best = min((fitting.counts(span, b, room) for b in (bed, (bed[1], bed[0], bed[2]))), key=np.prod)
    if np.prod(best) > MOST:
        raise Refused(
            f'That would take {np.prod(best)} pieces. Make the model smaller first, or use a bigger printer.'
        )
    return [(axis, low[axis] + span[axis] * i / n) for axis, n in enumerate(best) for i in range(1, n)]


def divided(shape, places, joining, say, bed=None):
    """The shape cut at every (axis, place), as pieces. What fits the `bed` meanwhile stays whole: planes through
    everything would take thin slices off it."""
    if places and shape.open_edges():
        # Of a scan that is open below, one half would vanish. Welding would tear the fine lettering of a large model
        # that is closed already.
        shape = closed(shape)
    if places and shape.shells().any():
        # Of solids that run into each other, as a figure's body and clothes, none is thick enough to hold a peg.
        shape = solid.one(shape)
    found = [shape]
    for i, (axis, at) in enumerate(places):
        say(f'Cutting: {i + 1} of {len(places)}')
        cut = lambda piece: halved(piece, axis, at, joining, places[i + 1 :], not i)
        fits = lambda piece: bed and (np.ptp(piece.points, axis=0) <= bed).all()
        found = [half for piece in found for half in ([piece] if fits(piece) else cut(piece))]
    found = [patched(s) for s in found if len(s.sizes)]
    return (
        [thing for piece in found for thing in fitting.standing(piece, joining.room())]
        if len(found) > 1
        else found
    )


def halved(shape, axis, at, joining, later=(), first=True):
    """`later`: the cuts that the two halves still have to come through. `first`: it has no joints yet."""
    p = shape.points[:, axis]
    if p.max() <= at + 1e-3 or p.min() >= at - 1e-3:
        return [shape]
    normal = np.eye(3)[axis]
    place = (shape.points.min(0) + shape.points.max(0)) / 2
    place[axis] = at
    rebuild = first or joining.kind == 'none'
    low, high = slice.halves(shape, place, normal, rebuild=rebuild)
    if not len(low.sizes) or not len(high.sizes):
        return [shape]
    if joining.kind == 'none':
        return [low, high]
    if joining.kind == 'dovetail':
        return dovetail(shape, low, high, axis, at, joining)
    cells = [slice.narrower(low, high, place, normal)]
    for other, there in later:
        if other != axis:
            cells = [
                part
                for cell in cells
                for part in slice.halves(cell, np.eye(3)[other] * there, np.eye(3)[other])
                if len(part.sizes)
            ]
    below, above = Rays(low, -normal), Rays(high, normal)
    joints = []
    for cell in cells:
        # Joints at the back of a helmet don't hold its front: each face gets its own.
        cut = slice.faces(cell, place, normal)
        for face in cut.parted(cut.shells()):
            own = fittings(face, below, above, place, normal, joining)
            joints += own
            joining.flat += not own and np.linalg.norm(face.normals(), axis=1).sum() / 2 > CRUMB
    if not joints:
        # Whoever asked for pins hears it, also where the cut went through a grid's thin bars alone.
        joining.flat += 1
        return [low, high]
    pins = [pin for own, _, _ in joints for pin in own]
    low, high, made = pinned((low, high), shape, place, normal, pins, rebuild)
    made = {id(pin) for pin in made}
    for own, magnets, loose in joints:
        if id(own[0]) in made:
            joining.magnets += magnets
            joining.pins += loose
    return [low, high]


CRUMB = 25
"""In mm²: so little holds by itself or not at all, and nobody looks for a joint there."""


def fittings(face, below, above, place, normal, joining):
    """Pegs and holes for both sides of one face of a cut, as slice.halves takes them."""
    wide, deep = MAGNETS[joining.magnet]
    magnets = 'magnets' in joining.kind
    # A thinner peg beside the blocks that were made for it, or a place that takes no magnet, would only cost a good one.
    picky = joining.blocks or joining.kind == 'magnets'
    found = slice.spots(
        face,
        place,
        normal,
        joining.most + (joining.kind == 'pegs_magnets'),
        1.6 * joining.pin + 2,
        ((wide + joining.play) / 2 if magnets else joining.pin / 2 + joining.play) + RIM if picky else 0,
        joining.blocks,
    )
    out = []
    for i, (spot, free) in enumerate(found):
        magnet = joining.kind == 'magnets' or (joining.kind == 'pegs_magnets' and i % 2 == 0)
        if magnet:
            r, d = wide / 2 + joining.play / 2, deep + 0.2
            if (
                free >= r + RIM
                and min(depth(below, spot, normal, r, d), depth(above, spot, normal, r, d)) >= d
            ):
                out.append(([(spot, 0, [(r, 0), (r, -d)]), (spot, 1, [(r, 0), (r, d)])], 2, []))
            continue
        # Thin places take a thinner peg: better than none.
        r = min(joining.pin / 2, free - joining.play - RIM)
        if r < 1.2:
            continue
        # The peg stands up where it can, so that the other piece prints with its hole open.
        hole = r + joining.play / 2
        up = depth(above, spot, normal, hole, 3.2 * r + joining.play) - joining.play
        if joining.kind == 'dowel':
            down = depth(below, spot, normal, hole, 3.2 * r + joining.play) - joining.play
            if min(up, down) >= 2:
                own = [
                    (spot, 0, [(hole, 0), (hole, -down - joining.play)]),
                    (spot, 1, [(hole, 0), (hole, up + joining.play)]),
                ]
                out.append((own, 0, [(round(r, 2), round(up + down, 1))]))
        elif up >= 1.5:
            own = [
                (spot, 0, [(r, 0), (r, up - 0.4 * r), (0.65 * r, up)]),
                (spot, 1, [(hole, 0), (hole, up + joining.play)]),
            ]
            out.append((own, 0, []))
    return out


def dovetail(shape, low, high, axis, at, joining):
    """A tongue on the lower piece that slides into the other from the side. All by plane cuts, which hold on any
    model; what belongs together overlaps by a hair, and the slicer makes it one."""
    across = [a for a in range(3) if a != axis]
    # Upright cuts slide from above, level ones along their longer side.
    run = 2 if axis != 2 else max(across, key=lambda a: np.ptp(low.points[:, a]))
    side = next(a for a in across if a != run)
    face = low.points[np.abs(low.points[:, axis] - at) < 1e-2]
    wide = float(np.ptp(face[:, side])) if len(face) > 2 else 0.0
    if wide < 8:
        joining.flat += 1
        return [low, high]
    middle = float(face[:, side].min() + wide / 2)
    deep, half = float(np.clip(wide * 0.14, 2, 6)), float(np.clip(wide * 0.16, 1.6, 9))
    n, hair, play = np.eye(3)[axis], 0.04, joining.play

    def flank(sign, more):
        """A point of a slanted side, and its way out of the tongue."""
        out = np.zeros(3)
        out[side], out[axis] = sign * deep, -half * 0.5
        place = np.zeros(3)
        place[side], place[axis] = middle + sign * (half + more), at
        return place, out / np.linalg.norm(out)

    place = lambda z: n * z
    tongue = slice.halves(slice.halves(shape, place(at - hair), n)[1], place(at + deep), n)[0]
    for sign in (-1, 1):
        tongue = slice.halves(tongue, *flank(sign, 0))[0]
    above = slice.halves(high, place(at + deep + play), n)[1]
    beside = slice.halves(high, place(at + deep + play + hair), n)[0]
    cheeks = [slice.halves(beside, *flank(sign, play))[1] for sign in (-1, 1)]
    parts_ = [s for s in (above, *cheeks) if len(s.sizes)]
    if not len(tongue.sizes) or not parts_:
        joining.flat += 1
        return [low, high]
    return [surface.merged([low, tongue]), surface.merged(parts_)]


def separate_pins(joining, color):
    """The loose pins, lying in rows."""
    out, x, y = [], 0.0, 0.0
    for i, (r, long) in enumerate(joining.pins):
        c = min(0.5, r / 3)
        pin = lathe('Pins', color, [(0, 0), (r - c, 0), (r, c), (r, long - c), (r - c, long), (0, long)], 32)
        out.append(pin.moved(x, y))
        x += 2 * r + 3
        if i % 10 == 9:
            x, y = 0.0, y + 2 * r + 4
    return out


def words(joining):
    """What the owner has to have at hand."""
    out = []
    if joining.pins:
        n = len(joining.pins)
        out.append(f'{count(n, "pin")} to print {"joins" if n == 1 else "join"} them.')
    if joining.magnets:
        w, h = MAGNETS[joining.magnet]
        out.append(
            f'You need {joining.magnets} magnets, {w} × {h} mm. Mind their poles when you glue them in.'
        )
    if joining.flat:
        out.append('Where a cut was too narrow for a joint its faces are flat: glue them.')
    return ' '.join(out)
