"""A plate whose top follows a function of (x, y), for wood, waves or dunes.

dunes = relief('Sand', p.color, 150, 150, lambda x, y: 4 + 2 * np.sin(x / 9 + y / 30))
"""

from dataclasses import replace

import numpy as np

from .photo import THICK, THIN, litho_sheet


def relief(name, color, wide, high, height, step=1.0):
    """A plate centered on (0, 0), with its flat side on the print bed. `height(x, y)` takes and returns
    arrays, in mm."""
    deepest = 100.0

    def see(u, v):
        return height((u - 0.5) * wide, (v - 0.5) * high) / deepest

    def place(x, y, out):
        z = np.where(out > 0, (THICK - out) / (THICK - THIN) * deepest, 0)
        return np.stack([x - wide / 2, y - high / 2, z], 2)

    return replace(litho_sheet(name, color, see, wide, high, place, step), glow=0.0)


def noise(size, seed=1, waves=12):
    """Returns a function of x and y: smooth hills from about -1 to 1. `size`: distance between the hills in
    mm."""
    rng = np.random.default_rng(seed)
    way = rng.normal(size=(waves, 2)) * 2.6 / size
    shift = rng.uniform(0, 7, waves)

    def f(x, y):
        return sum(np.sin(a * x + b * y + c) for (a, b), c in zip(way, shift)) / waves**0.5

    return f


def levels(wide, high, f, step=1.0):
    """Samples the function f over a rectangle. Returns the grid, x0 and y0 for `contour(grid, level, x0, y0,
    step)`."""
    x = np.arange(-wide / 2 - step, wide / 2 + 2 * step, step)
    y = np.arange(-high / 2 - step, high / 2 + 2 * step, step)
    return f(*np.meshgrid(x, y)), x[0], y[0]
