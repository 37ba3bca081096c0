"""Finds art on a solid shape, such as the gold letters on a dark badge. In a single color, the art has to
become holes in the shape, because it would be invisible otherwise. trace.py explains words such as ink."""

import numpy as np
from scene import textures
from scene.surface import linked

from .grid import blurred

STRONG = 0.26
"""The least difference in lightness between art and the shape below it, from 0 to 1"""
WHITE, PALE = 0.96, 0.08
"""Anything lighter than WHITE counts as white. Against white, a difference of PALE is enough."""
NOISE = 0.08
"""Smaller differences in lightness between a pixel and its reduced color are noise. With a larger one, the pixel
keeps its own lightness."""
LIGHTNESS = np.array((0.299, 0.587, 0.114))
EDGE = 3
"""Width in pixels of the edge between two colors, where they are mixed"""


def stands_out(light, ground):
    return np.abs(light - ground) > np.where(light > WHITE, PALE, STRONG)


def carved(height, rgb, blur):
    """Cuts the art out of `height`, which is above 0 where there is ink."""
    ink = height > 0
    if not ink.any():
        return height
    light = blurred(rgb @ LIGHTNESS, blur)
    plain = colors(light, rgb, ink)
    sure = np.abs(plain - light) < NOISE
    plain = np.where(sure, plain, light)
    inner = blurred(ink.astype(float), EDGE) > 0.98
    piece = pieces(ink)
    rim = inner & (blurred(inner.astype(float), 1) < 0.98)
    below = ground(plain, piece, rim)
    strong = stands_out(plain, below)
    art = inner & strong
    label = pieces(art)
    count = label.max() + 1
    if not count:
        return height
    at_rim = np.bincount(label[art & rim], minlength=count)
    border = art & (blurred(art.astype(float), 1) < 0.98)
    around = np.bincount(label[border], minlength=count)
    size = np.bincount(label[art], minlength=count)
    # Art that reaches the outline is a part of the shape in another color. As a hole, it would tear the shape
    # open.
    keep = (at_rim < 0.2 * around) & (size > 12)
    level = np.bincount(label[art], light[art], count) / np.maximum(size, 1)
    keep &= ~on_art(label, size, level > np.bincount(label[art], below[art], count) / np.maximum(size, 1))
    if not keep.any():
        return height
    art &= keep[label]
    spread, weight = blurred(np.where(art, level[label], 0.0), EDGE), blurred(art.astype(float), EDGE)
    beside = weight > 1e-3
    away = spread / np.maximum(weight, 1e-9) - below
    # Pixels that differ from the shape in the opposite direction aren't art, such as light letters on a dark
    # bar.
    edge = np.abs(away) / 2 - np.sign(away) * (light - below)
    # A third color next to the art isn't art either, unless it is only a mix of the other two.
    edge[~strong & sure & (edge < 0)] = STRONG / 8
    out = np.where(beside, np.minimum(height, edge), height)
    return np.where(torn(out > 0, piece, inner), -STRONG, out)


def on_art(label, size, light):
    """Returns which pieces of art lie on a larger piece with the opposite contrast, such as black words on
    the white center of a badge. These must not become holes."""
    n = len(size)
    # Pixels along an edge belong to no piece, so the pieces grow until they touch.
    for _ in range(2 * EDGE):
        for axis in (0, 1):
            for step in (1, -1):
                label = np.where(label < 0, np.roll(label, step, axis), label)
    pairs = []
    for axis in (0, 1):
        for step in (1, -1):
            neighbor = np.roll(label, step, axis)
            out = (label >= 0) & (neighbor != label)
            pairs.append(label[out] * (n + 1) + neighbor[out] + 1)
    pairs, often = np.unique(np.concatenate(pairs), return_counts=True)
    a, b = pairs // (n + 1), pairs % (n + 1) - 1
    # Ignores smaller neighbors, which lie on this piece, such as the inside of an "o".
    beside = (b < 0) | (size[b] > size[a])
    around = np.bincount(a[beside], often[beside], n)
    under = np.flatnonzero(beside & (b >= 0) & (light[b] != light[a]) & (often > 0.5 * around[a]))
    out = np.zeros(n, bool)
    for i in under[np.argsort(-size[a[under]], kind='stable')]:
        out[a[i]] = not out[b[i]]
    return out


def torn(ink, before, inner):
    """Returns the crumbs that remain of a shape's outline next to the holes."""
    now = pieces(ink)
    size, core = np.bincount(now[ink]), np.bincount(now[ink], inner[ink])
    whole = np.bincount(before[before >= 0])
    return ink & (core[now] == 0) & (size[now] < 0.01 * whole[before])


def colors(light, rgb, ink):
    """Reduces the picture to a few colors and returns each pixel's lightness. Otherwise, the noise of a JPEG
    would break up art with little contrast."""
    names, index = textures.few(rgb[ink], 12)
    tints = np.array([[int(name[k : k + 2], 16) / 255 for k in (1, 3, 5)] for name in names])
    # Rare colors are mixes along edges, so no pixel keeps them.
    rare = np.bincount(index) < 0.015 * len(index)
    away = np.linalg.norm(tints[:, None] - tints[None], axis=2) + 9 * rare
    out = light.copy()
    out[ink] = (tints[away.argmin(1)] @ LIGHTNESS)[index]
    return out


def pieces(mask):
    """Returns a number for each connected piece, and -1 outside of the mask."""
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
    """Returns the lightness of the shape that each pixel belongs to, measured along the shape's outline."""
    out = np.zeros_like(light)
    for k in np.unique(piece[rim]):
        out[piece == k] = np.median(light[rim & (piece == k)])
    small = ~np.isin(piece, np.unique(piece[rim])) | (piece < 0)
    out[small] = light[small]
    return out
