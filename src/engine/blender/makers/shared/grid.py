"""Blurs, resizes and fills pictures and height maps, which are numpy arrays."""

import numpy as np


def blurred(a, radius):
    """Approximates a Gaussian blur with two box blurs along each axis."""
    n = max(1, round(radius * 1.2))
    for axis in (0, 1):
        for _ in range(2):
            pad = [(0, 0)] * a.ndim
            pad[axis] = (n, n)
            sums = np.cumsum(np.pad(a, pad, mode='edge'), axis, dtype=np.float64)
            sums = np.concatenate([np.zeros_like(np.take(sums, [0], axis)), sums], axis)
            m = a.shape[axis]
            a = (np.take(sums, np.arange(m) + 2 * n + 1, axis) - np.take(sums, np.arange(m), axis)) / (
                2 * n + 1
            )
    return a


def resized(a, longest):
    h, w = a.shape[:2]
    k = longest / max(h, w)
    if k < 1:
        # Without this blur, thin lines would break up instead of getting paler.
        a = blurred(a, 0.42 / k) if k < 0.7 else a
    return sampled(a, max(2, round(h * k)), max(2, round(w * k)))


def sampled(a, nh, nw):
    """Returns the array with `nh` rows and `nw` columns."""
    h, w = a.shape[:2]
    y, x = (np.arange(nh) + 0.5) * h / nh - 0.5, (np.arange(nw) + 0.5) * w / nw - 0.5
    y, x = np.clip(y, 0, h - 1), np.clip(x, 0, w - 1)
    i, j = np.minimum(y.astype(int), max(h - 2, 0)), np.minimum(x.astype(int), max(w - 2, 0))
    u, v = (y - i).reshape(-1, 1, *[1] * (a.ndim - 2)), (x - j).reshape(1, -1, *[1] * (a.ndim - 2))
    i2, j2 = np.minimum(i + 1, h - 1), np.minimum(j + 1, w - 1)
    top = a[i][:, j] * (1 - v) + a[i][:, j2] * v
    return top * (1 - u) + (a[i2][:, j] * (1 - v) + a[i2][:, j2] * v) * u


def flooded(seeds, ground):
    """Returns the parts of `ground` that are connected to a seed. It sweeps back and forth, because that
    fills even winding areas in a few rounds."""
    reached = seeds & ground
    for _ in range(40):
        before = reached.sum()
        for axis in (0, 1):
            for flip in (False, True):
                r = np.flip(reached, axis) if flip else reached
                g = np.flip(ground, axis) if flip else ground
                r, g = (np.moveaxis(a, axis, 0) for a in (r, g))
                n = np.arange(len(g))[:, None]
                wall = np.maximum.accumulate(np.where(g, -1, n), 0)
                seed = np.maximum.accumulate(np.where(r, n, -1), 0)
                r |= g & (seed > wall)
        if reached.sum() == before:
            break
    return reached
