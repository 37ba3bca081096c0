"""Things that print in one go and then move, such as a hinge or a dragon of links."""

from itertools import combinations

import numpy as np

from . import solid, surface

MOST = 150
"""Solids. With more of them nobody can tell soon which ones meet."""


def single(shape):
    """Whether it is one thing, or none whose solids can be told apart."""
    return shape.open_edges() > 0 or not 0 < shape.shells().max(initial=0) < MOST


def joints(shape):
    """How many pairs of its solids reach into each other and yet don't touch. Crumbs don't count."""
    found = [] if single(shape) else solid.pieces(shape)
    least = solid.CRUMB * max((s.volume() for s in found), default=0)
    found = [s for s in found if s.volume() > least]
    near = [(a, b) for a, b in combinations(found, 2) if solid.boxes_meet(a, b)]
    return sum(not solid.overlap(a, b) for a, b in near)


def each(shape, work, size):
    """A new surface of faces of this size, by `work(shape, size)`: for solids that meet together, for all others by
    themselves. They would grow into each other where the gap between them is as fine as a face."""
    if single(shape):
        return work(shape, size)
    found = solid.pieces(shape)
    met = [(i, j) for i, j in combinations(range(len(found)), 2) if solid.overlap(found[i], found[j])]
    group = surface.linked(len(found), *np.array(met, int).reshape(-1, 2).T)
    together = [[found[i] for i in np.flatnonzero(group == g)] for g in np.unique(group)]
    return surface.merged([work(surface.merged(solids), size) for solids in together])
