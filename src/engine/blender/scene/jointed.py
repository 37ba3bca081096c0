"""Things that are printed in one go and can move afterwards, such as a hinge or a dragon made of links."""

from itertools import combinations

import numpy as np

from . import solid, surface

MOST = 150
"""Limit for the number of solids. With more of them it takes too long to find out which ones meet."""


def single(shape):
    """True if the shape is a single thing, or if its solids can't be told apart."""
    return shape.open_edges() > 0 or not 0 < shape.shells().max(initial=0) < MOST


def joints(shape):
    """The number of joints: pairs of solids that reach into each other without touching. Crumbs don't count."""
    found = [] if single(shape) else solid.pieces(shape)
    least = solid.CRUMB * max((s.volume() for s in found), default=0)
    found = [s for s in found if s.volume() > least]
    near = [(a, b) for a, b in combinations(found, 2) if solid.boxes_meet(a, b)]
    return sum(not solid.overlap(a, b) for a, b in near)


def each(shape, work, size):
    """Makes a new surface with `work(shape, size)`, where `size` is the size of its faces. Only solids that touch
    are processed together. Others could grow into each other where the gap between them is as fine as a face."""
    if single(shape):
        return work(shape, size)
    found = solid.pieces(shape)
    met = [(i, j) for i, j in combinations(range(len(found)), 2) if solid.overlap(found[i], found[j])]
    group = surface.linked(len(found), *np.array(met, int).reshape(-1, 2).T)
    together = [[found[i] for i in np.flatnonzero(group == g)] for g in np.unique(group)]
    return surface.merged([work(surface.merged(solids), size) for solids in together])
