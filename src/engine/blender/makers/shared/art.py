"""Drawings that lie on a solid shape, such as the gold letters of a dark badge: in one colour they become its holes."""

import numpy as np
from scene.surface import linked

from .grid import blurred

STRONG = 0.26
"""How much darker or lighter than the shape around it art has to be"""
WHITE, PALE = 0.96, 0.08
"""What is so light is white, which shows on any colour that is so much darker"""
EDGE = 3
"""Pixels along an outline that mix its colour with what is beyond"""


def stands_out(light, ground):
    return np.abs(light - ground) > np.where(light > WHITE, PALE, STRONG)


def carved(height, rgb, blur):
    """`height` (above 0 where there is ink) less the art in it."""
    ink = height > 0
    light = blurred(rgb @ (0.299, 0.587, 0.114), blur)
    inner = blurred(ink.astype(float), EDGE) > 0.98
    piece = pieces(ink)
    rim = inner & (blurred(inner.astype(float), 1) < 0.98)
    own = ground(light, piece, rim)
    art = inner & stands_out(light, own)
    label = pieces(art)
    count = label.max() + 1
    if not count:
        return height
    near = np.bincount(label[art & rim], minlength=count)
    border = art & (blurred(art.astype(float), 1) < 0.98)
    around = np.bincount(label[border], minlength=count)
    size = np.bincount(label[art], minlength=count)
    # What reaches the outline is a part of the shape in another colour: a hole would tear the shape.
    keep = (near < 0.2 * around) & (size > 12)
    if not keep.any():
        return height
    art &= keep[label]
    level = np.bincount(label[art], light[art], count) / np.maximum(
        np.bincount(label[art], minlength=count), 1
    )
    spread, weight = blurred(np.where(art, level[label], 0.0), EDGE), blurred(art.astype(float), EDGE)
    beside = weight > 1e-3
    middle = np.abs(spread / np.maximum(weight, 1e-9) - own) / 2
    return np.where(beside, np.minimum(height, middle - np.abs(light - own)), height)


def pieces(mask):
    """A number for each connected piece, -1 elsewhere."""
    out = np.full(mask.shape, -1)
    n = int(mask.sum())
    if not n:
        return out
    out[mask] = np.arange(n)
    pairs = [
        (a[both], b[both])
        for a, b in ((out[1:], out[:-1]), (out[:, 1:], out[:, :-1]))
        for both in [(a >= 0) & (b >= 0)]
    ]
    label = linked(n, *(np.concatenate(side) for side in zip(*pairs)))
    out[mask] = np.unique(label, return_inverse=True)[1].reshape(-1)
    return out


def ground(light, piece, rim):
    """How light the shape around each pixel is: what most of its piece's outline shows."""
    out = np.zeros_like(light)
    for k in np.unique(piece[rim]):
        out[piece == k] = np.median(light[rim & (piece == k)])
    small = ~np.isin(piece, np.unique(piece[rim])) | (piece < 0)
    out[small] = light[small]
    return out
