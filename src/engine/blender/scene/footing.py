"""Keeps things standing on each other when one of them gets another shape."""

from contextlib import contextmanager

import numpy as np
from wire import Refused

from . import laid, parts, solid, surface
from .rays import Rays

ROUND = 0.025
"""How far round letters reach below the line that the other letters stand on, as a share of their height"""
NEAR = 0.1
UP = (0, 0, 1)
WAYS = [np.array(way) for way in (UP, (0, -1, 0), (0, 1, 0), (-1, 0, 0), (1, 0, 0))]


class Stand:
    """Remembers what a thing stands on, and how high. A thing is a list of connected parts."""

    def __init__(self, thing, chosen):
        shape = joined(thing)
        self.thing, self.low = thing, lowest(shape)
        self.on_plate = on_plate(shape)
        self.line = sole(thing) if not self.on_plate and rests(shape, chosen) else None

    def put_back(self):
        """Puts the thing back at its old height. Returns how far it was moved."""
        now = joined(self.thing)
        if self.low < lowest(now) == np.inf:
            raise Refused('Nothing would be left. Try a smaller change.')
        by = 0 if self.line is None else self.line - sole(self.thing)
        if self.on_plate or self.low > 0 > lowest(now) + by:
            by = -lowest(now)
        shift(self.thing, (0, 0, by))
        return by


def apart(chosen):
    """Groups the parts into things that stand beside each other. Things that consist only of hole blocks are
    left out, because those may hang anywhere."""
    boxes = {part: box for part in chosen if (box := parts.bounds([part]))}
    low, high = np.reshape(list(boxes.values()), (-1, 2, 3)).swapaxes(0, 1)
    meet = (low[:, None] < high + NEAR).all(2)
    label = surface.linked(len(boxes), *np.nonzero(meet & meet.T))
    things = [[part for part, own in zip(boxes, label) if own == number] for number in np.unique(label)]
    return [thing for thing in things if not all(map(is_hole, thing))]


def standing(chosen):
    """Returns one Stand for each thing that stands by itself. If one of them hangs free, as a halo does, all parts
    are treated as one thing."""
    each = [Stand(thing, chosen) for thing in apart(chosen)] if len(chosen) > 1 else []
    if len(each) > 1 and all(stand.on_plate or stand.line is not None for stand in each):
        return each
    return [Stand(chosen, chosen)]


@contextmanager
def kept_standing(chosen):
    """Use this around anything that gives these parts another surface. It keeps them at the height they stood at. If
    a part sank below the plate, everything else on the plate would print in mid-air. If a base got lower, the name
    on it would hang in the air."""
    if not len(joined(chosen).points):
        yield
        return
    each = standing(chosen)
    with carrying(chosen):
        yield
        moved = [stand.put_back() for stand in each]
        if len(each) > 1 and len(apart(chosen)) < len(each):
            # Things that were put back one by one may now run into each other. Then move all by the same
            # amount.
            for stand, by in zip(each, moved):
                shift(stand.thing, (0, 0, max(moved) - by))


@contextmanager
def resting(chosen):
    """Use this around turning parts over. A part that stood on another one then still stands on it. Parts
    that stood on the plate are left to the page. So are parts that touch no others: the page may send their
    turn late, together with a later move."""
    if not chosen:
        yield
        return
    others = [parts.shape(p, True) for p in parts.model() if p not in chosen]
    near = lambda shape: any(solid.boxes_meet(shape, other, NEAR) for other in others)
    shapes = [(thing, joined(thing)) for thing in apart(chosen)]
    stood = [(thing, lowest(shape)) for thing, shape in shapes if near(shape) and rests(shape, chosen)]
    yield
    for thing, low in stood:
        shift(thing, (0, 0, low - sole(thing)))


@contextmanager
def making_room(part):
    """Use this around a change of a part's settings. With a longer name, for example, a sign could grow into the
    next thing on the plate and print as one with it. The next thing is moved aside, with everything on it."""
    things = apart([p for p in parts.every() if parts.facts(p)['kind'] != 'support'])
    yield
    shape = parts.shape(part, True)
    meet = lambda thing: any(solid.overlap(shape, parts.shape(p, True)) for p in solids(thing))
    near = [thing for thing in things if part not in thing and meet(thing)]
    own = [thing for thing in things if part in thing]
    if near and own and on_plate(joined(*own)):
        for thing in near:
            if on_plate(joined(thing)):
                low, high = parts.bounds(solids(thing))
                middle = (low + high)[:2] / 2
                shift(thing, (*(parts.free_spot(*(high - low)[:2], middle, thing) - middle), 0))


def spot(thing):
    """Returns x and y of the thing, and the height at which it stands."""
    return np.append(parts.matrix(thing[0])[:2, 3], lowest(joined(thing)))


def put(thing, target):
    shift(thing, target - spot(thing))


def shift(chosen, by):
    for p in chosen:
        m = parts.matrix(p)
        m[:3, 3] += by
        parts.place(p, m)


def joined(chosen):
    """The parts as one surface, without hole blocks. Those reach beyond what they will be cut out of, even
    below the plate."""
    return surface.merged([parts.shape(p, True) for p in solids(chosen)])


def solids(chosen):
    return [p for p in chosen if not is_hole(p)] or chosen


def is_hole(part):
    return parts.facts(part)['kind'] == 'hole'


def lowest(shape):
    return shape.points[:, 2].min(initial=np.inf)


def on_plate(shape):
    return abs(lowest(shape)) < 0.01


def sole(thing):
    """Returns the height at which the thing stands. For a text, this is its baseline, although round letters reach
    slightly below it."""
    shape = min((parts.shape(p, True) for p in solids(thing)), key=lowest)
    z = shape.points[:, 2]
    shell = surface.linked(len(z), *shape.edges())
    low = np.full(len(z), np.inf)
    np.minimum.at(low, shell[shape.corners], z[shape.corners])
    return low[low <= low.min() + ROUND * np.ptp(z)].max()


def rests(shape, chosen):
    """True if the shape stands on other parts. A name on the front of a part only leans on it, which doesn't count."""
    z = shape.points[:, 2]
    slack = ROUND * np.ptp(z)
    foot, top = shape.points[z <= z.min() + slack], shape.points[z >= z.max() - slack]
    foot = foot - (0, 0, slack + NEAR)
    below = [
        Rays(other, at=np.concatenate([foot, top]))
        for other in (parts.shape(p, True) for p in parts.model() if p not in chosen)
        if len(other.points)
        and (other.points.min(0) < foot.max(0)).all()
        and (other.points.max(0) > foot.min(0)).all()
    ]
    held = lambda points: np.mean(
        [any(rays.inside(p) for rays in below) for p in points[:: len(points) // 50 + 1]]
    )
    return bool(below) and held(foot) > held(top) + 0.3


@contextmanager
def carrying(chosen):
    """Use this around anything that changes the size or surface of these parts. Things that stand on them move up or
    down with their top. A name on the front moves with the front."""
    loads = [(load, parts.bounds(load)[0], *on) for load, *on in carried(chosen)]
    yield
    for way in WAYS:
        if not (on_this_side := [row for row in loads if row[2] is way]):
            continue
        side = turned_up(joined(chosen), way)
        top = Rays(side, UP, np.concatenate([spots for *_, spots, _, _ in on_this_side]))
        for load, low, _, spots, before, share in on_this_side:
            rose = levels(top, spots, before, lowest(side) + share * np.ptp(side.points[:, 2])) - before
            # A smaller base may no longer reach under the whole thing.
            rose = rose[np.isfinite(rose)]
            by = np.median(rose) if len(rose) else 0
            # If a longer name now runs under half of the thing, for example, there is no single height to move to.
            # So it stays.
            if by and np.mean(abs(rose - by) < NEAR + abs(by) / 4) > 0.5:
                shift(load, low + by * way - parts.bounds(load)[0])


def turned_up(shape, way):
    """The shape, turned so that `way` points up."""
    m = np.eye(4)
    m[:3, :3] = np.roll(way, 1), np.roll(way, 2), way
    return shape.moved(m)


def carried(chosen):
    """Yields for each thing on these parts: its parts, the side that it is on, the points where it stands, the
    heights there, and these heights as a share of the parts' own height."""
    if all(map(is_hole, chosen)):
        return
    shape = joined(chosen)
    own = parts.dressed([parts.id_of(p) for p in chosen])
    model = {p: parts.shape(p, True) for p in parts.model() if p not in own}
    near = [p for p, other in model.items() if solid.boxes_meet(shape, other, NEAR)]
    # Holes that aren't cut yet, and screws. They move along with the parts that they are in.
    extras = {
        p: parts.shape(p, True) for p in parts.every() if p not in own and (is_hole(p) or parts.bought(p))
    }
    into = [p for p, extra in extras.items() if laid.touch(extra, shape)]
    shapes = {**model, **extras}
    taken = set()
    for i, way in enumerate(WAYS):
        near = [p for p in near if p not in taken]
        if i == 1:
            # Something that stands on the plate or on other parts doesn't lean on these.
            near = [p for p in near if lowest(model[p]) > 0.01 and not rests(model[p], [p, *own])]
        into = [p for p in into if p not in taken]
        if not near and not into:
            return
        side = turned_up(shape, way)
        top = Top(side, [turned_up(shapes[p], way) for p in near + into])
        floor = lowest(side) if i else max(lowest(side), 0)
        on = lambda found, way=way, side=side: (
            way,
            *found,
            (found[1] - lowest(side)) / np.ptp(side.points[:, 2]),
        )
        for p in near:
            # First test each part by itself, because finding everything that is connected to it takes long with
            # large meshes.
            if p in taken or not stands(top, floor, turned_up(model[p], way)):
                continue
            load = laid.connected_to(p, {q: other for q, other in model.items() if q not in taken})
            taken.update(load)
            whole = surface.merged([model[p] for p in load])
            if i and lowest(whole) <= 0.01:
                continue
            if found := stands(top, floor, turned_up(whole, way)):
                along = [
                    e
                    for e, extra in extras.items()
                    if e not in into and e not in taken and any(laid.touch(extra, model[p]) for p in load)
                ]
                taken.update(along)
                yield load + along, *on(found)
        for p in into:
            # A hole or screw that reaches through the part stays where it is.
            if found := stands(top, floor, turned_up(extras[p], way)):
                taken.add(p)
                yield [p], *on(found)


SUNK = 1
"""How far a lid or a table top may reach into what it lies on, in mm"""


class Top(Rays):
    """One side of a part, turned up, for things that may stand on it."""

    def __init__(self, shape, things):
        super().__init__(shape, UP, np.concatenate([thing.points for thing in things]))
        self.points = shape.points


def stands(top, floor, shape):
    """Returns the points where a thing stands on `top`, and the heights there. Returns None if it doesn't stand on
    it."""
    z = shape.points[:, 2]
    if z.min() <= floor + 0.01:
        return None
    foot = shape.points[z <= z.min() + ROUND * np.ptp(z) + NEAR]
    spots = foot[:: len(foot) // 50 + 1]
    found = tops(top, spots)
    # The thing only stands on the part if the part's surface ends within the thing's height. Behind a name on
    # the front, for example, the part goes on far above the name.
    on_it = (found >= z.min() - NEAR) & (found <= z.max() + NEAR)
    if on_it.mean() <= 0.5:
        return lies(top, shape)
    # Add points further in, because a smaller part won't reach under the thing's corners.
    inner = (spots[on_it] + spots.mean(0)) / 2
    under = tops(top, inner)
    held = (under >= z.min() - NEAR) & (under <= z.max() + NEAR)
    return np.concatenate([spots[on_it], inner[held]]), np.concatenate([found[on_it], under[held]])


def lies(top, shape):
    """Like `stands`, for things that reach out over the part, as a table top does over its legs."""
    p = shape.points
    low = np.maximum(top.points.min(0), p.min(0))[:2] + 0.3
    high = np.minimum(top.points.max(0), p.max(0))[:2] - 0.3
    if (low >= high).any():
        return None
    # Use a net of points wherever both overlap. Thin legs would slip through the net, so add the part's own points.
    net = np.stack(np.meshgrid(*np.linspace(low, high, 12).T), -1).reshape(-1, 2)
    own = top.points[
        (top.points > [*low, p[:, 2].min() - NEAR]).all(1) & (top.points < [*high, p[:, 2].max()]).all(1)
    ]
    spots = np.pad(np.concatenate([net, own[:: len(own) // 100 + 1, :2]]), ((0, 0), (0, 1)))
    under = Rays(shape, UP, spots)
    spots[:, 2] = [under.hits(spot)[0].min(initial=np.inf) for spot in spots]
    spots = spots[np.isfinite(spots[:, 2])]
    found = tops(top, spots)
    into = found - spots[:, 2]
    on_it = (into >= -NEAR) & (into <= SUNK)
    return (spots[on_it], found[on_it]) if on_it.sum() > (into > SUNK).sum() else None


def tops(rays, spots):
    return np.array([spot[2] + rays.hits(spot)[0].max(initial=-np.inf) for spot in spots])


def levels(rays, spots, *near):
    """How high the surface is now at these spots. If it is met several times, the height nearest to the old ones
    counts: a name on a monster's base stays there when the monster grows over it."""

    def level(spot, *wanted):
        far, _ = rays.hits(spot)
        free = np.array([spot[2] + up for up in far if not rays.inside(spot + (0, 0, up + NEAR))])
        return free[np.max([abs(free - height) for height in wanted], 0).argmin()] if len(free) else -np.inf

    return np.array([level(*row) for row in zip(spots, *near)])
