"""Finds out how the model would print, which pictures don't show: what starts in mid-air, and how well each piece
stands on the plate."""

from functools import cached_property, partial

import numpy as np
from mathutils.bvhtree import BVHTree

from . import laid, parts, solid, stl, surface
from .rays import Rays

NEAR = 0.1
"""Distance in mm at which two solids still hold each other in a print"""
LAYER = 0.4
STEEP = 0.8
"""How directly a face must look down to print in mid-air. 1 is straight down."""
SAMPLES = 300
MOST_SPOTS = 4
FOOTHOLD, WEAK = 150, 0.16
"""A print may come loose if it stands on less than FOOTHOLD mm², and if the square root of that area is also less
than this share of its height."""


class Shell:
    """One solid of a part. Its surface is only extracted when another solid comes near."""

    def __init__(self, part, low, high, cut_out):
        self.part, self.low, self.high, self.cut_out = part, low, high, cut_out

    @cached_property
    def shape(self):
        return self.cut_out()

    @cached_property
    def tree(self):
        triangles = self.shape.triangles()[0].tolist()
        return BVHTree.FromPolygons(self.shape.points.tolist(), triangles, all_triangles=True)

    @cached_property
    def rays(self):
        return Rays(self.shape)

    def touches(self, other):
        if (self.low > other.high + NEAR).any() or (other.low > self.high + NEAR).any():
            return False
        if self.rays.inside(other.shape.points[0]) or other.rays.inside(self.shape.points[0]):
            return True
        if self.tree.overlap(other.tree) or self.near(other) or other.near(self):
            return True
        return solid.across(self.shape, other.shape, NEAR)

    def near(self, other):
        p = self.shape.points
        p = p[((p >= other.low - NEAR) & (p <= other.high + NEAR)).all(1)]
        return any(other.tree.find_nearest(q, NEAR)[0] for q in p[:: max(1, len(p) // 2000)])


def shells(chosen, shapes):
    """All solids of these parts. Returns None if there are too many to be a few loose things."""
    out = []
    for part, shape in zip(chosen, shapes):
        label = shape.shells()
        count = label.max(initial=-1) + 1
        if count + len(out) > surface.MOST_SHELLS:
            return None
        low, high = shape.boxes(label)
        kept = lambda i, shape=shape, label=label: shape.faces_kept(label == i)
        out += [Shell(part, low[i], high[i], partial(kept, i)) for i in range(count)]
    return out


def loose(chosen, shapes=None):
    """The solids that touch neither the plate nor anything that stands on it."""
    if shapes is None:
        with laid.out(chosen):
            shapes = [parts.shape(p, True) for p in chosen]
    found = shells(chosen, shapes)
    if not found:
        return []
    floor = min(s.low[2] for s in found) + NEAR
    free = [s for s in found if s.low[2] > floor]
    new = [s for s in found if s.low[2] <= floor]
    while free and new:
        held = [s for s in free if any(s.touches(other) for other in new)]
        free, new = [s for s in free if s not in held], held
    return free


def needs(lying):
    """Everything that these parts need to print well, as it is written into their file."""
    return parts.needs(lying) + ([stl.HOLD] if names(lying) else [])


known = {}
"""The last result of `names`, because saving a model asks twice: for its print file and for the model itself."""


def names(lying):
    """Names of the parts that have a solid in mid-air. The parts must lie as they print."""
    shapes = [parts.shape(p, True) for p in lying]
    called = [parts.facts(p)['name'] for p in lying]
    key = tuple(
        (name, hash(s.points.tobytes()), hash(s.corners.tobytes())) for name, s in zip(called, shapes)
    )
    if key not in known:
        known.clear()
        known[key] = list(dict.fromkeys(parts.facts(s.part)['name'] for s in loose(lying, shapes)))
    return known[key]


def report(chosen):
    """A report for an AI: what starts in mid-air and where, and how well each piece stands on the plate."""
    together = laid.groups(chosen)
    with laid.out(chosen):
        shapes = [parts.shape(p, True) for p in chosen]
        lying = {parts.id_of(p): parts.matrix(p) for p in chosen}
    found = loose(chosen, shapes)
    rows = []
    for group in together:
        whole = surface.merged([shapes[i] for i in group])
        on_plate, over, at = underside(whole)
        row = {'parts': [parts.facts(chosen[i])['name'] for i in group], 'on_plate_mm2': round(on_plate)}
        if wobbles(whole, on_plate):
            row['weak_hold'] = True
        if over >= 1:
            row |= {'overhang_mm2': round(over), 'most_at_height': round(at)}
        rows.append(row)
    out = {'prints_as': rows}
    if found:
        out['in_the_air'] = spots = {}
        for s in found:
            # Give the place in the assembled model, because that is how the AI has built it.
            back = parts.matrix(s.part) @ np.linalg.inv(lying[parts.id_of(s.part)])
            at = back @ [*(s.low + s.high) / 2, 1]
            spots.setdefault(parts.facts(s.part)['name'], []).append(at[:3].round().tolist())
        for name, places in spots.items():
            spots[name] = places[:MOST_SPOTS]
    return out


def wobbles(shape, on_plate):
    """True if a piece may come loose while it prints, because it is high and stands on a small area."""
    return on_plate < FOOTHOLD and on_plate**0.5 < WEAK * np.ptp(shape.points[:, 2])


def underside(shape):
    """Returns the area on the plate in mm², the area that looks down with nothing below it, and the height where
    most of that is."""
    t = shape.triangles()[0]
    p = shape.points[t]
    normal = np.cross(p[:, 1] - p[:, 0], p[:, 2] - p[:, 0]) / 2
    area = np.linalg.norm(normal, axis=1)
    floor = shape.points[:, 2].min()
    down = normal[:, 2] < -STEEP * area
    on_plate = area[down & (p[..., 2].max(1) < floor + 0.05)].sum()
    over = np.flatnonzero(down & (p[..., 2].min(1) > floor + LAYER))
    if not len(over):
        return on_plate, 0.0, 0.0
    luck = np.random.default_rng(1)
    pick = luck.choice(over, SAMPLES, p=area[over] / area[over].sum())
    u, v = np.sort(luck.random((2, SAMPLES)), 0)[..., None]
    a, b, c = p[pick].transpose(1, 0, 2)
    spots = a * u + b * (v - u) + c * (1 - v) - (0, 0, 0.05)
    rays = Rays(shape)
    # An overhang that lies within a neighboring solid is held by it.
    free = np.array([not rays.inside(s) for s in spots])
    return on_plate, area[over].sum() * free.mean(), np.median(spots[free, 2]) - floor if free.any() else 0.0
