"""Things that print in one go and then move, such as a hinge or a dragon of links."""

import numpy as np

from . import solid, surface

MOST = 150
"""Solids. With more of them nobody can tell soon which ones meet."""


def each(shape, work, size):
    """A new surface of faces of this size, by `work(shape, size)`: for solids that meet together, for all others by
    themselves. They would grow into each other where the gap between them is as fine as a face."""
    if shape.open_edges() or not 0 < shape.shells().max(initial=0) < MOST:
        return work(shape, size)
    found = solid.pieces(shape)
    met = [(i, j) for j in range(len(found)) for i in range(j) if solid.overlap(found[i], found[j])]
    group = surface.linked(len(found), *np.array(met, int).reshape(-1, 2).T)
    together = [[found[i] for i in np.flatnonzero(group == g)] for g in np.unique(group)]
    return surface.merged([work(surface.merged(solids), size) for solids in together])
