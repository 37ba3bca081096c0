"""Tells a picture's dirt from the small things that it means."""

import numpy as np

from .art import pieces

LEAST = 4
"""Fewer pixels are noise, whatever the picture holds"""
SHARE, AWAY = 0.5, 3
"""How much of a line's square width a dot beside it has at least, and how many of its own widths away it stands at most"""
NOISY = 1000
"""With more specks than that a picture is a photo's noise, of which some always lies beside something thin"""


def without_specks(height, least):
    """`height` (above 0 where there is ink) without dots and holes of fewer than `least` pixels. Those about as wide as the lines
    beside them are meant: the dots of an i, a full stop, the eye of an e in small words. Image to SVG has the same rule."""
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
    # The stem of an i comes before its dot.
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
    """Each piece's first row and column, and its last ones."""
    out = np.empty((count, 4), int)
    for axis, at in enumerate(np.indices(piece.shape)):
        first, last = np.full(count, piece.size), np.zeros(count, int)
        np.minimum.at(first, piece, at)
        np.maximum.at(last, piece, at)
        out[:, axis], out[:, axis + 2] = first, last
    return out
