"""What stands on what, and that it still does once one of them has another shape."""

from contextlib import contextmanager

import numpy as np

from . import laid, parts, solid, surface
from .rays import Rays

ROUND = 0.025
"""Of its height: round letters reach so far below the line that the others stand on."""
NEAR = 0.1
UP = (0, 0, 1)


@contextmanager
def kept(chosen):
    """Around whatever gives these parts another surface. All else on the plate would print in the air above what sank
    into it, and a name in the air above its base."""
    before = joined(chosen)
    if not len(before.points):
        yield
        return
    on_plate = abs(lowest(before)) < 0.01
    line = sole(before) if not on_plate and rests(before, chosen) else None
    yield
    now = joined(chosen)
    if line is not None:
        parts.drop(chosen, line - sole(now) + lowest(now))
        now = joined(chosen)
    if on_plate or lowest(before) > 0 > lowest(now):
        parts.drop(chosen)


def joined(chosen):
    return surface.merged([parts.shape(p, True) for p in chosen])


def lowest(shape):
    return shape.points[:, 2].min()


def sole(shape):
    """The height at which most of it stands."""
    low = shape.boxes(shape.shells())[0][:, 2]
    return low[low <= low.min() + ROUND * np.ptp(shape.points[:, 2])].max()


def rests(shape, chosen):
    """Whether it stands on other parts. A name on the front of one only leans on it."""
    z = shape.points[:, 2]
    slack = ROUND * np.ptp(z)
    foot, top = shape.points[z <= z.min() + slack], shape.points[z >= z.max() - slack]
    foot = foot - (0, 0, slack + NEAR)
    below = [
        Rays(other)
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
def carrying(part):
    """Around other settings for a part: what stands on it comes along when its top rises or sinks."""
    loads = list(carried(part))
    yield
    top = Rays(parts.shape(part, True), UP)
    for load, spots, before in loads:
        by = np.median(tops(top, spots)) - before
        if np.isfinite(by):
            parts.drop(load, lowest(joined(load)) + by)


def carried(part):
    """Each thing on it, with where it stands there, and how high."""
    shape = parts.shape(part, True)
    others = [p for p in parts.model() if p != part and len(p.data.vertices)]
    if not any(solid.boxes_meet(shape, parts.shape(p, True), NEAR) for p in others):
        return
    top = Rays(shape, UP)
    for load in laid.touching(others):
        whole = joined(load)
        z = whole.points[:, 2]
        foot = whole.points[z <= z.min() + ROUND * np.ptp(z) + NEAR]
        spots = foot[:: len(foot) // 50 + 1]
        found = tops(top, spots)
        # Neither above nor below it: a name on its front has the part's whole height behind it.
        on_it = (found >= z.min() - NEAR) & (found <= z.max() + NEAR)
        if on_it.mean() > 0.5 and z.min() > 0.01:
            yield load, spots[on_it], np.median(found[on_it])


def tops(rays, spots):
    return np.array([spot[2] + rays.hits(spot)[0].max(initial=-np.inf) for spot in spots])
