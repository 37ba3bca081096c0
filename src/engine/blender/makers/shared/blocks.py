"""Gives the thin wall of a helmet blocks on its inside, along the cuts, for magnets and pegs that it can't hold itself."""

import numpy as np
from kit.solid import lathe
from mathutils import Vector
from scene import solid, surface

from .inspect import tree_of
from .joints import MAGNETS

SKIN = 1.2
"""What is left of the wall outside a hole, in mm"""


def radius(joining):
    """Of a block's hole"""
    return (MAGNETS[joining.magnet][0] if 'magnets' in joining.kind else joining.pin) / 2 + joining.play


def reach(joining, wall):
    """How far blocks stand out of a wall this thick"""
    return 2 * (radius(joining) + SKIN) - wall


def thickened(shape, places, joining, middle):
    """The shape with blocks at the cuts (axis, place), which the joining then knows. `middle`: of its hollow."""
    hole = radius(joining)
    long = (MAGNETS[joining.magnet][1] if 'magnets' in joining.kind else 3.2 * joining.pin / 2) + 2.5
    tree = tree_of(shape)
    found = []
    for axis, at in places:
        center = np.array(middle, float)
        center[axis] = at
        # Beyond the hollow's own wall, as between two ears, blocks would stand outside.
        between = tree.ray_cast(Vector(middle), Vector(center - middle))[3]
        if between and between < abs(at - middle[axis]):
            continue
        u, v = np.eye(3)[[i for i in range(3) if i != axis]]
        for a in np.arange(0.5, 8) * np.pi / 4:
            way = np.cos(a) * u + np.sin(a) * v
            # Through openings and near their edges there is no wall to hold a block.
            walls = [wall(tree, center + np.eye(3)[axis] * by, way) for by in (-long, 0, long)]
            if None in walls:
                continue
            (inner, outer), least = walls[1], min(w[1] for w in walls)
            if max(abs(w[1] - outer) for w in walls) > long or outer - inner > 2 * (hole + SKIN):
                continue
            spot = center + way * (least - SKIN - hole)
            if any(other != axis and abs(spot[other] - there) < long + hole + 2 for other, there in places):
                continue
            joining.blocks.append(spot)
            found.append(block(hole + SKIN, long, axis, spot))
    return solid.combine(shape, found, 'union') if found else shape


def wall(tree, start, way):
    """How far away the wall's inside and outside are."""
    near = tree.ray_cast(Vector(start), Vector(way))[3]
    if near is None:
        return None
    far = tree.ray_cast(Vector(start + way * (near + 0.05)), Vector(way))[3]
    return None if far is None or far > 30 else (near, near + far)


def block(r, long, axis, spot):
    """A round block through the cut, pointed at both ends so that it prints without supports."""
    body = lathe('Block', '#888888', [(0, -long - r), (r, -long), (r, long), (0, long + r)], 24)
    shape = surface.from_bodies([body])[0]
    m = np.eye(4)
    m[:3, :3] = np.roll(np.eye(3), axis + 1, 0)
    m[:3, 3] = spot
    return shape.moved(m)
