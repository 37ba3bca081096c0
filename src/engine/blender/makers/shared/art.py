"""Drawings that lie on a solid shape, such as the gold letters of a dark badge: in one colour they become its holes."""

import numpy as np
from scene import textures
from scene.surface import linked

from .grid import blurred

STRONG = 0.26
"""How much darker or lighter than the shape around it art has to be"""
WHITE, PALE = 0.96, 0.08
"""What is so light is white, which shows on any colour that is so much darker"""
NOISE = 0.08
"""What a pixel may differ from its colour and still be of it"""
LIGHTNESS = np.array((0.299, 0.587, 0.114))
EDGE = 3
"""Pixels along an outline that mix its colour with what is beyond"""


def stands_out(light, ground):
    return np.abs(light - ground) > np.where(light > WHITE, PALE, STRONG)


def carved(height, rgb, blur):
    """`height` (above 0 where there is ink) less the art in it."""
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
    own = ground(plain, piece, rim)
    strong = stands_out(plain, own)
    art = inner & strong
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
    level = np.bincount(label[art], light[art], count) / np.maximum(size, 1)
    keep &= ~on_art(label, size, level > np.bincount(label[art], own[art], count) / np.maximum(size, 1))
    if not keep.any():
        return height
    art &= keep[label]
    spread, weight = blurred(np.where(art, level[label], 0.0), EDGE), blurred(art.astype(float), EDGE)
    beside = weight > 1e-3
    away = spread / np.maximum(weight, 1e-9) - own
    # What differs the other way, such as light letters on a dark bar, is no art.
    edge = np.abs(away) / 2 - np.sign(away) * (light - own)
    # Nor is a third colour beside it, wherever it isn't just the two mixed.
    edge[~strong & sure & (edge < 0)] = STRONG / 8
    out = np.where(beside, np.minimum(height, edge), height)
    return np.where(torn(out > 0, piece, inner), -STRONG, out)


def on_art(label, size, light):
    """Which pieces of art lie on a larger one that stands out the other way: black words on a badge's white middle."""
    n = len(size)
    # Along each edge are pixels of neither.
    for _ in range(2 * EDGE):
        for axis in (0, 1):
            for way in (1, -1):
                label = np.where(label < 0, np.roll(label, way, axis), label)
    pairs = []
    for axis in (0, 1):
        for way in (1, -1):
            other = np.roll(label, way, axis)
            out = (label >= 0) & (other != label)
            pairs.append(label[out] * (n + 1) + other[out] + 1)
    pairs, often = np.unique(np.concatenate(pairs), return_counts=True)
    a, b = pairs // (n + 1), pairs % (n + 1) - 1
    # Smaller ones lie on it, such as the eyes of letters.
    beside = (b < 0) | (size[b] > size[a])
    around = np.bincount(a[beside], often[beside], n)
    under = np.flatnonzero(beside & (b >= 0) & (light[b] != light[a]) & (often > 0.5 * around[a]))
    out = np.zeros(n, bool)
    for i in under[np.argsort(-size[a[under]], kind='stable')]:
        out[a[i]] = not out[b[i]]
    return out


def torn(ink, before, inner):
    """Crumbs of a shape's outline, which art that ends there left over."""
    now = pieces(ink)
    size, core = np.bincount(now[ink]), np.bincount(now[ink], inner[ink])
    whole = np.bincount(before[before >= 0])
    return ink & (core[now] == 0) & (size[now] < 0.01 * whole[before])


def colors(light, rgb, ink):
    """How light each pixel's colour is throughout the picture: a JPEG's noise tears what stands out by little."""
    names, near = textures.few(rgb[ink], 12)
    tints = np.array([[int(name[k : k + 2], 16) / 255 for k in (1, 3, 5)] for name in names])
    # The edges of two colours make up others, which are rare.
    rare = np.bincount(near) < 0.015 * len(near)
    away = np.linalg.norm(tints[:, None] - tints[None], axis=2) + 9 * rare
    out = light.copy()
    out[ink] = (tints[away.argmin(1)] @ LIGHTNESS)[near]
    return out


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
