"""Removes dirt from a picture, but keeps small details."""

import numpy as np

from .art import pieces

LEAST = 4
"""Anything with fewer pixels is noise, whatever the picture shows"""
SHARE, AWAY = 0.5, 3
"""A dot belongs to a line nearby if its area is at least SHARE of the line's squared width. Nearby means at
most AWAY times the dot's own width."""
NOISY = 1000
"""With more specks than this, the picture is a noisy photo, where some noise is always next to a thin line"""


def without_specks(height, least):
    """Removes dots and holes of fewer than `least` pixels from `height`, which is above 0 where there is ink.
    Those that are about as wide as the lines next to them stay: the dot of an i, a period, the hole in a
    small e. Image to SVG has the same rule."""
    ink = height > 0
    dark, light = pieces(ink), pieces(~ink)
    piece = np.where(ink, dark, light + dark.max() + 1)
    size = np.bincount(piece.ravel())
    if (size >= least).all():
        return height
    edge = np.zeros(len(size))
    for a, b in ((piece[1:], piece[:-1]), (piece[:, 1:], piece[:, :-1])):
        beside = a != b
        edge += np.bincount(a[beside], minlength=len(size)) + np.bincount(b[beside], minlength=len(size))
    square = (2 * size / np.maximum(edge, 1)) ** 2
    speck = size < least
    every = speck.copy()
    wide = np.where(speck, np.inf, square)
    boxes = bounds(piece, len(size))
    small = np.flatnonzero(speck & (size >= LEAST))
    # Starts with the largest, because the stem of an i has to be kept before its dot.
    for i in small[np.argsort(-size[small], kind='stable')]:
        room = int(np.ceil(AWAY * size[i] ** 0.5))
        top, left, bottom, right = boxes[i] + (-room, -room, room + 1, room + 1)
        near = piece[max(top, 0) : bottom, max(left, 0) : right]
        if wide[near].min() <= size[i] / SHARE:
            speck[i] = False
            wide[i] = square[i]
    if speck.sum() > NOISY:
        speck = every
    return np.where(speck[piece], -height, height)


def bounds(piece, count):
    """Returns the first row and column of each piece, and the last ones."""
    out = np.empty((count, 4), int)
    for axis, at in enumerate(np.indices(piece.shape)):
        first, last = np.full(count, piece.size), np.zeros(count, int)
        np.minimum.at(first, piece, at)
        np.maximum.at(last, piece, at)
        out[:, axis], out[:, axis + 2] = first, last
    return out
