"""Adds blocks to the inside of a helmet's thin wall, along the cuts. They hold the magnets and pegs, for
which the wall is too thin."""

import numpy as np
from kit.fits import MAGNET_SIZES
from kit.solid import lathe
from mathutils import Vector
from scene import solid, surface

from .inspect import tree_of

SKIN = 1.2
"""How much of the wall is left outside a hole, in mm"""


def hole_radius(joining):
    return (MAGNET_SIZES[joining.magnet][0] if 'magnets' in joining.kind else joining.pin) / 2 + joining.play


def reach(joining, wall):
    """Returns how far a block stands out from a wall of this thickness."""
    return 2 * (hole_radius(joining) + SKIN) - wall


def thickened(shape, places, joining, middle):
    """Returns the shape with blocks at its cuts, and adds their positions to `joining`. `places`: (axis,
    position) of each cut. `middle`: a point in the middle of the hollow."""
    hole = hole_radius(joining)
    long = (MAGNET_SIZES[joining.magnet][1] if 'magnets' in joining.kind else 3.2 * joining.pin / 2) + 2.5
    tree = tree_of(shape)
    added = []
    for axis, at in places:
        center = np.array(middle, float)
        center[axis] = at
        # If there is a wall in between, the cut is outside of the hollow, such as between two ears.
        between = tree.ray_cast(Vector(middle), Vector(center - middle))[3]
        if between and between < abs(at - middle[axis]):
            continue
        u, v = np.eye(3)[[i for i in range(3) if i != axis]]
        for a in np.arange(0.5, 8) * np.pi / 4:
            direction = np.cos(a) * u + np.sin(a) * v
            # Skips openings and their edges, where there is no wall to hold a block.
            walls = [wall(tree, center + np.eye(3)[axis] * by, direction) for by in (-long, 0, long)]
            if None in walls:
                continue
            (inner, outer), least = walls[1], min(w[1] for w in walls)
            if max(abs(w[1] - outer) for w in walls) > long or outer - inner > 2 * (hole + SKIN):
                continue
            spot = center + direction * (least - SKIN - hole)
            if any(
                other != axis and abs(spot[other] - position) < long + hole + 2 for other, position in places
            ):
                continue
            joining.blocks.append(spot)
            added.append(block(hole + SKIN, long, axis, spot))
    return solid.combine(shape, added, 'union') if added else shape


def wall(tree, start, direction):
    """Returns the distances to the inside and the outside of the wall, or None if there is none."""
    near = tree.ray_cast(Vector(start), Vector(direction))[3]
    if near is None:
        return None
    far = tree.ray_cast(Vector(start + direction * (near + 0.05)), Vector(direction))[3]
    return None if far is None or far > 30 else (near, near + far)


def block(r, long, axis, spot):
    """Returns a round block across the cut. Both its ends are pointed, so that it prints without supports."""
    body = lathe('Block', '#888888', [(0, -long - r), (r, -long), (r, long), (0, long + r)], 24)
    shape = surface.from_bodies([body])[0]
    m = np.eye(4)
    m[:3, :3] = np.roll(np.eye(3), axis + 1, 0)
    m[:3, 3] = spot
    return shape.moved(m)
