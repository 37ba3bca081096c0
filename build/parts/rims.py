"""Finds rims that are thinner than the grid from which a soft shape is made. Such rims become ragged."""

from contextlib import contextmanager

import numpy as np
from kit import field

# A ragged rim shorter than this, in mm, isn't noticeable.
LONG = 12.0


@contextmanager
def noted():
    """While designs are built in this context, records for each soft shape how many mm of rim are missing,
    and where."""
    found, own = [], field.sharpened

    def sharpened(shape, points, faces, first, low, step):
        out = own(shape, points, faces, first, low, step)
        found.append(lost(shape, out, faces, step))
        return out

    field.sharpened = sharpened
    try:
        yield found
    finally:
        field.sharpened = own


def lost(shape, points, faces, step):
    """Returns how much of the shape, in mm, is missing from its surface, and where. This happens at thin
    walls, which are left as a row of teeth."""
    n = np.zeros_like(points)
    for corner in faces.T:
        np.add.at(n, corner, field.facing(points, faces))
    n /= np.maximum(np.linalg.norm(n, axis=1), 1e-12)[:, None]
    beyond = points + 0.6 * step * n
    beyond = beyond[shape(beyond) < -0.05 * step]
    # If the shape is thick right next to this, nothing is missing: only a groove was rounded, or the shape's
    # bounding box cuts it off.
    around = (beyond[:, None] + 0.8 * step * field.PROBES).reshape(-1, 3)
    bad = beyond[shape(around).reshape(len(beyond), -1).min(1) > -0.7 * step] if len(beyond) else beyond
    return len(bad) * step, bad[len(bad) // 2] if len(bad) else None


def ragged(found):
    long, at = max(found, key=lambda one: one[0], default=(0, None))
    if long < LONG:
        return []
    x, y, z = at
    return [
        f'has {long:.0f} mm of ragged rim, where a wall is thinner than its grid, at ({x:.0f}, {y:.0f}, {z:.0f}) as it is drawn'
    ]
