"""Cuts models into pieces, and adds the joints that connect them: pegs, pins, magnets and dovetails."""

from dataclasses import dataclass, field

import numpy as np
from edit.cutting import RIM, depth, pinned
from kit.fits import MAGNET_SIZES
from kit.solid import lathe
from scene import fitting, slice, solid, surface
from scene.mend import closed, patched
from scene.rays import Rays
from wire import Refused

from .answer import count

MOST = 120
"""The most pieces that a model is cut into"""


@dataclass
class Joining:
    kind: str
    """'dowel' (separate pins), 'pegs', 'dovetail', 'magnets', 'pegs_magnets' or 'none'"""
    pin: float = 5.0
    play: float = 0.25
    magnet: str = '6x2'
    most: int = 3
    """The most joints on one face between two pieces"""
    pins: list = field(default_factory=list)
    """(radius, length) of each separate pin that has to be printed"""
    magnets: int = 0
    flat: int = 0
    """How many cuts had no room for a joint"""
    blocks: list = field(default_factory=list)
    """Positions of the blocks that make the wall thicker for joints, see blocks.py"""

    def room(self):
        """Returns how far a peg may stand out from its piece, in mm."""
        return {'pegs': 1.6 * self.pin, 'pegs_magnets': 1.6 * self.pin, 'dovetail': 7}.get(self.kind, 0)


def box(shape):
    return shape.points.min(0), shape.points.max(0)


def planned(shapes, bed, room, others=()):
    """Plans the cuts. Returns [(shape, its cuts)], with loose pieces as shapes of their own, rotated and
    placed so that they fit best. `others`: bounding boxes of parts that stay where they are."""
    whole = lambda shape: fitting.fits(box(shape), bed)
    things = [thing for one in shapes for thing in ([one] if whole(one) else fitting.loose(one))]
    for i, move in fitting.turns([box(thing) for thing in things], bed, room, others).items():
        things[i] = things[i].moved(move)
    # The first cuts are along the axis on which the shape is the most oversized.
    over = lambda thing: -np.ptp(thing.points, axis=0) / bed
    return [
        (thing, sorted(cuts(*box(thing), bed, room), key=lambda place: over(thing)[place[0]]))
        for thing in things
    ]


def cuts(low, high, bed, room):
    """Returns [(axis, position)] for the fewest equal pieces that fit the printer. Width and depth of the bed
    may be swapped."""
    span = high - low
    best = min((fitting.counts(span, b, room) for b in (bed, (bed[1], bed[0], bed[2]))), key=np.prod)
    if np.prod(best) > MOST:
        raise Refused(
            f'That would take {np.prod(best)} pieces. Make the model smaller first, or use a bigger printer.'
        )
    return [(axis, low[axis] + span[axis] * i / n) for axis, n in enumerate(best) for i in range(1, n)]


def divided(shape, places, joining, say, bed=None):
    """Cuts the shape at each (axis, position) and returns the pieces. A piece that already fits the `bed`
    isn't cut again, because planes through everything would take thin slices off it."""
    if places and shape.open_edges():
        # One half of a scan that is open below would disappear. A closed model isn't welded, because that
        # would tear the fine lettering of a large one.
        shape = closed(shape)
    if places and shape.shells().any():
        # Solids that overlap, such as a figure's body and clothes, are merged. Each by itself would be too
        # thin for a peg.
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
    """Cuts the shape into two halves with joints. `later`: the cuts that these halves will still get.
    `first`: the shape has no joints yet."""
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
    for other_axis, position in later:
        if other_axis != axis:
            cells = [
                part
                for cell in cells
                for part in slice.halves(cell, np.eye(3)[other_axis] * position, np.eye(3)[other_axis])
                if len(part.sizes)
            ]
    below, above = Rays(low, -normal), Rays(high, normal)
    joints = []
    for cell in cells:
        # Each separate face gets its own joints, because those at the back of a helmet don't hold its front.
        cut = slice.faces(cell, place, normal)
        for face in cut.parted(cut.shells()):
            own = fittings(face, below, above, place, normal, joining)
            joints += own
            joining.flat += not own and np.linalg.norm(face.normals(), axis=1).sum() / 2 > CRUMB
    if not joints:
        # Reports the missing joints to an owner who has asked for them, even if the cut only went through the
        # thin bars of a grid.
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
"""In mm². Faces smaller than this hold by themselves or not at all, and nobody expects a joint there."""


def fittings(face, below, above, place, normal, joining):
    """Returns the joints for one face of a cut. Each is (its pegs and holes in the format of `slice.halves`,
    the number of its magnets, its separate pins)."""
    wide, deep = MAGNET_SIZES[joining.magnet]
    magnets = 'magnets' in joining.kind
    # Accept only spots with enough space if there are blocks for the pegs, or if there are only magnets.
    # Otherwise, a spot that is too narrow could take the place of a good one.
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
        # Narrow spots get a thinner peg, which is better than none.
        r = min(joining.pin / 2, free - joining.play - RIM)
        if r < 1.2:
            continue
        # The peg stands on the lower piece, so that the other piece prints with its hole open.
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
    """Adds a tongue to the lower piece, which slides into the other one from the side. Everything is cut
    along planes, because that works on any model. Bodies that belong together overlap slightly, so the slicer
    merges them."""
    across = [a for a in range(3) if a != axis]
    # With a vertical cut, the pieces slide together from above. With a horizontal one, they slide along its
    # longer side.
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
        """Returns a point on a slanted side of the tongue, and the direction out of the tongue."""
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
    """Returns sentences about what the owner needs to join the pieces."""
    out = []
    if joining.pins:
        n = len(joining.pins)
        out.append(f'{count(n, "pin")} to print {"joins" if n == 1 else "join"} them.')
    if joining.magnets:
        w, h = MAGNET_SIZES[joining.magnet]
        out.append(
            f'You need {joining.magnets} magnets, {w} × {h} mm. Mind their poles when you glue them in.'
        )
    if joining.flat:
        out.append('Where a cut was too narrow for a joint its faces are flat: glue them.')
    return ' '.join(out)
