"""What a part stands on, and that it still does once it has another shape."""

from contextlib import contextmanager

import numpy as np

from . import parts, surface
from .rays import Rays

ROUND = 0.025
"""Of its height: round letters reach so far below the line that the others stand on."""
NEAR = 0.1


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
        if (other.points.min(0) < foot.max(0)).all() and (other.points.max(0) > foot.min(0)).all()
    ]
    held = lambda points: np.mean(
        [any(rays.inside(p) for rays in below) for p in points[:: len(points) // 50 + 1]]
    )
    return bool(below) and held(foot) > held(top) + 0.3
