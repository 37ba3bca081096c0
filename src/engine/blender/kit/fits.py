"""Things that fit into each other: screw lids, press-on lids, hinges, magnets. The clearances are tested ones.

jar = screw_jar('Jar', p.color, inside=24, high=70)     # neck, thread and wall included
cap = screw_lid('Lid', p.lid, inside=24)                # prints with its top on the print bed
left, right = hinge(70, 14)                             # for two half boxes that print lying open
"""

import numpy as np
from mathutils import Vector

from . import outline, work
from .cake import cake
from .outline import curve
from .solid import ball, lathe, tube

PLAY = 0.25
"""Clearance between parts that are pushed together, in mm"""
THREAD_PLAY = 0.35
LID_TOP = 2.4
PITCH, DEEP = 4.0, 1.5
MAGNET_SIZES = {'6x2': (6, 2), '8x3': (8, 3), '10x2': (10, 2), '10x3': (10, 3)}
"""Diameter and thickness in mm of all magnets that owners can pick, in the editor and the 3D Studio as well"""
MAGNET = {size: (wide / 2 + 0.1, thick + 0.2) for size, (wide, thick) in MAGNET_SIZES.items()}
"""Radius and depth of the hole for each magnet, in mm. There is just enough room for a drop of glue."""
LID_WALL = 2.4
MINUTES, HOURS = 1.7, 2.55
"""Radii of the holes in a clock's hands, in mm. The hour hand sits on a sleeve around the shaft of the minute
hand."""


def thread(a, z, z0, z1):
    """Returns how far a thread stands out at angle `a` and height `z`. It has 45 degree flanks and fades out
    at z0 and z1."""
    at = (z / PITCH - a / (2 * np.pi)) % 1 * PITCH
    ridge = np.clip(PITCH / 2 - 0.25 - np.abs(at - PITCH / 2), 0, DEEP)
    return np.minimum(ridge, np.clip(np.minimum(z - z0, z1 - z), 0, DEEP))


def lid_radius(inside):
    """Returns the outer radius of jar and lid, for parts that should match them."""
    return inside + 2 + DEEP + THREAD_PLAY + LID_WALL


def screw_jar(name, color, inside, high, neck=11.0, mod=None, sides=120):
    """A jar whose opening has the radius `inside`. `high`: height without the lid; `mod`: shapes the belly,
    as in `lathe`."""
    root, belly = inside + 2, lid_radius(inside)
    z = high - neck
    slope = belly - 2.4 - inside
    profile = [
        (0, 0),
        (belly - 1, 0),
        (belly, 1, 1),
        (belly, z - 1, 1),
        (belly - 1, z),
        (root, z),
        (root, z + 0.6, 1),
        (root, high - 0.8, 1),
        (root - 0.8, high),
        (inside, high),
        (inside, z - 1),
        (belly - 2.4, z - 1 - slope),
        (belly - 2.4, 4),
        (belly - 4.4, 2),
        (0, 2),
    ]

    def shape(a, r, h):
        return np.where(h > z + 0.3, r + thread(a, h, z + 1, high - 0.8), mod(a, r, h) if mod else r)

    return lathe(name, color, [(*q[:2], q[2] if len(q) > 2 else 0) for q in profile], sides, shape, 0.5)


def screw_lid(name, color, inside, neck=11.0, grip=30, sides=120):
    """The lid of `screw_jar`, upside down as it prints. `grip`: number of ribs around the rim."""
    root = inside + 2 + DEEP + THREAD_PLAY
    out, high = lid_radius(inside), neck + 2.2
    profile = [
        (0, 0),
        (out - 1.2, 0),
        (out, 1.2, 1),
        (out, high, 1),
        (root, high),
        (root, high - 0.4, 1),
        (root, 3, 1),
        (root, LID_TOP),
        (0, LID_TOP),
    ]

    def shape(a, r, z):
        inner = r < root + 0.1
        ribs = r - 0.35 * (1 + np.cos(a * grip)) if grip else r
        return np.where(inner, r - thread(a, z, 3, high - 0.4), ribs)

    return lathe(name, color, [(*q[:2], q[2] if len(q) > 2 else 0) for q in profile], sides, shape, 0.5)


def bin_(region, high, wall=2.0, floor=2.0, name='Box', **how):
    """The flat layers (see cake.py) of an open box. `region`: its outline."""
    return [(region, 0, high, name, how), (work.offset(region, -wall), floor, high + 1, None)]


def press_lid(region, wall=2.0, thick=2.4, deep=6.0, name='Lid', **how):
    """The flat layers (see cake.py) of a lid that prints upside down. Its rim goes into the box of `bin_`."""
    plug = work.offset(region, -wall - PLAY)
    return [
        (region, 0, thick, name, how),
        (work.diff(plug, work.offset(plug, -1.6)), thick, thick + deep, name),
    ]


def hinge(long, high, left='#f1e6d2', right=None, radius=3.0, knuckles=5, gap=0.4):
    """A hinge that prints in place between two boxes lying open side by side.

    It runs along y at x = 0. Its axis is `high` above the print bed, as high as the rims of both boxes. Put
    the boxes' walls at x = -reach and x = reach, where reach = radius + gap. Returns the bodies of the left
    and of the right half. Give each the color of its box, so that the slicer merges them. The hinge folds by
    180 degrees.
    """
    each = (long - gap * (knuckles - 1)) / knuckles
    reach = radius + gap
    sides = ([], [])
    for i in range(knuckles):
        side = i % 2
        s = 1 if side else -1
        arm = outline.polygon(
            [
                (0, high - radius),
                (s * reach * 1.3, high - radius - reach * 1.3),
                (s * reach * 1.3, high),
                (0, high),
            ]
        )
        section = work.union(work.move(outline.circle(radius), 0, high), arm)
        start = -long / 2 + i * (each + gap)
        layers = [(section, 0, each, 'k')]
        # Each knuckle has a cone at one end, which turns in a hollow of the next knuckle.
        steps = [(k * 0.25, (k + 1) * 0.25, 1.8 - 0.25 * k) for k in range(7)]
        for z0, z1, r in steps:
            if i:
                layers.append((work.move(outline.circle(r + gap * 0.8), 0, high), z0, z1, None))
            if i < knuckles - 1:
                layers.append((work.move(outline.circle(r), 0, high), each + z0, each + z1, 'k'))
        knuckle = cake(layers, {'k': right or left if side else left})[0]
        # The section is drawn in x and z and extruded along y.
        sides[side].append(knuckle.turned('x', 90).scaled(1, -1, 1).moved(0, start))
    return sides


def catch(rim, x, wide=30.0):
    """Returns two regions that keep a hinged box shut: a bead on the lid's `rim`, and the dent that it snaps
    into. `x`: position of the rim's wall opposite the hinge."""
    spot = work.move(outline.rect(8, wide), x)
    return [work.inter(work.offset(rim, by), spot) for by in (0.45, 0.65)]


def shutting(outer, x, high):
    """Returns the flat layers (see cake.py) for the lid and those for the tray of a hinged box that snaps
    shut. The lid has a rim with a bead (see `catch`), the tray a groove for it. `high`: height of each
    half."""
    rim = work.diff(work.offset(outer, -1.1), work.offset(outer, -2.1))
    bead, dent = catch(rim, x)
    lid = [(rim, high, high + 1.3, 'Case'), (bead, high + 0.5, high + 1.1, 'Case')]
    groove = work.offset(rim, 0.2)
    return lid, [(groove, high - 1.6, 99, None), (work.mirror(dent), high - 1.4, high - 0.4, None)]


def screw_hole(at, way=(0, 0, 1), mm=4.0, deep=30.0, free=40.0):
    """A body to subtract, which makes a hole for a countersunk screw. The screw's head ends flush at `at` and
    faces `way`, where the screwdriver comes from."""
    r, head = mm / 2 + 0.25, mm + 0.3
    line = [(0, -deep), (r, -deep), (r, r - head), (head, 0), (head, free), (0, free)]
    turn = np.array(Vector(way).to_track_quat('Z', 'Y').to_matrix())
    return lathe('Screw hole', '#888888', line, 48).mapped(lambda q: q @ turn.T).moved(*at)


def magnet_hole(kind='6x2', z0=0.0):
    """Returns the region and the two heights of a layer (see cake.py) that makes room for a magnet."""
    radius, deep = MAGNET[kind]
    return outline.circle(radius), z0, z0 + deep


def cutter(region, high=14.0, name='Cutter'):
    """The flat layers (see cake.py) of a cookie cutter: a broad rim to press on, a stiff wall and a thin
    edge."""
    region = work.filled(region)
    grip, wall, edge = (work.diff(work.offset(region, by), region) for by in (4.2, 1.6, 0.8))
    return [(grip, 0, 2.4, name, {'foot': 0.4}), (wall, 2.4, high - 4, name), (edge, high - 4, high, name)]


def peg(name, tint, x, y, z=2.0, out=26.0, thick=4.6):
    """A hook on a part that prints lying on its back. The hook leans, so that it prints without supports."""
    path = curve([(x, y, 0.6), (x, y, z + 2), (x, y + 1.4, z + out * 0.5), (x, y + out * 0.42, z + out)], 8)
    return [
        tube(name, tint, path, [thick * 1.25, thick, thick * 0.95], 20, ends='flat'),
        ball(name, tint, path[-1], thick * 1.3, 20),
    ]
