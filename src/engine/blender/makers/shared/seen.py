"""Finds a logo in the pixels of its picture, and the colors of its parts. trace.py explains words such as ink
and art."""

from itertools import combinations_with_replacement

import numpy as np
from kit.outline import contour
from scene import textures

from .art import LIGHTNESS, carved, pieces
from .grid import blurred, resized
from .pale import BESIDE, FAINT, behind, crossed, gap, widest
from .tints import apart


def seen(rgba, size, blur, threshold, invert, colored, around, clean):
    """Returns three things:

    - the ink, as a region
    - [(color, region)] if `colored`. The first region is the whole logo, and the others lie on it and extend
      slightly over its edge.
    - everything that isn't paper, if `around`

    `clean` removes specks.
    """
    rgba = rgba.astype(np.float64)
    clear = (rgba[..., 3] < 0.5).mean() > 0.01
    # Puts a color behind transparent pixels, because their own meaningless color could bleed into the edges.
    backing = unlike(rgba) if clear and colored else np.ones(3)
    under = np.where(even(rgba[..., 3])[..., None], 1, backing)
    rgba[..., :3] = rgba[..., :3] * rgba[..., 3:] + under * (1 - rgba[..., 3:])
    paper = backing if clear else np.median(border(rgba[..., :3]), 0)
    if not threshold and not invert:
        contrast = rgba[..., 3] if clear else np.abs(rgba[..., :3] - paper).max(2)
        rgba = cropped(rgba, blurred(contrast, 1), not clear)
    small = resized(rgba, size)
    # How many pixels of the resized picture one original pixel became. For small pictures, it is above 1.
    grain = small.shape[1] / rgba.shape[1]
    wide = max(1, int(grain))
    rgb, alpha = small[..., :3], small[..., 3]
    if threshold:
        height = threshold / 100 - blurred(rgb @ (0.299, 0.587, 0.114), blur)
        if clear:
            height = np.minimum(height, blurred(alpha, blur) - 0.5)
    elif clear:
        # Only transparency defines the shape here. So white, pale and half-transparent parts are included,
        # but no shadows.
        height = inked(alpha, 0.5, blur)
    else:
        contrast = np.abs(rgb - paper).max(2)
        if colored or around:
            dirty = dirt(rgba[..., :3], paper)
            height = unlike_paper(contrast, blur, 2 * wide, dirty)
    beyond = contour(clean(-height if invert else height, grain)[::-1], 0, 0, 0, 1.0) if around else []
    if not (threshold or clear or colored):
        contrast = np.clip(contrast / max(np.percentile(contrast, 99.5), 0.08), 0, 1)
        height = inked(contrast, gap(contrast), blur)
    if not threshold and not colored:
        light = 1 - np.abs(blurred((rgb - paper) @ LIGHTNESS, blur))
        ground, cut = crossed(light, height > 0)
        height = np.where(ground, np.minimum(height, cut - light), height)
        height = carved(height, rgb, blur)
    height = fine = clean(-height if invert else height, grain)
    reach = round(2 * grain)
    if colored and not (threshold or clear or invert) and reach > 2 * wide:
        # The blurred edges of small words would run together, so the outline is found with a wider search.
        # The colors are found without it, because specks would become colors of their own.
        fine = clean(unlike_paper(contrast, blur, reach, dirty), grain)
    ink = contour(fine[::-1], 0, 0, 0, 1.0)
    if not colored or not ink:
        return ink, [], beyond
    return ink, tinted(rgb, paper, height > 0, ink, blur, (alpha > 0.9) | even(alpha), wide), beyond


def even(alpha):
    """Returns where the picture is evenly half-transparent. Such areas have a color of their own: the one
    that they show on white."""
    return (alpha > FAINT) & (widest(alpha, 2, np.maximum) - widest(alpha, 2, np.minimum) < 0.1)


def unlike(rgba):
    """Returns a color for the background that doesn't occur in the logo. White may be one of the logo's
    colors."""
    solid = rgba[rgba[..., 3] > 0.9][:, :3]
    if not len(solid):
        return np.ones(3)
    solid = solid[:: max(1, len(solid) // 4000)]
    candidates = np.stack(np.meshgrid(*[[1, 0.5, 0]] * 3), -1).reshape(-1, 3)
    away = np.linalg.norm(solid[:, None] - candidates, axis=2)
    return candidates[np.percentile(away, 2, axis=0).argmax()]


def border(a):
    sides = (a[:2], a[-2:], a[:, :2], a[:, -2:])
    return np.concatenate([side.reshape(-1, *a.shape[2:]) for side in sides])


def cropped(rgba, contrast, pale):
    """Removes the empty paper around a small logo, because the logo would lose its details when the picture
    is resized."""
    mark = contrast > (paper_cut(contrast) if pale else 0.2 * np.percentile(contrast, 99.5))
    rows, columns = np.flatnonzero(mark.any(1)), np.flatnonzero(mark.any(0))
    if not len(rows):
        return rgba
    margin = round(0.06 * max(rgba.shape[:2]))
    (top, bottom), (left, right) = ((max(i[0] - margin, 0), i[-1] + margin + 1) for i in (rows, columns))
    return rgba[top:bottom, left:right]


def inked(contrast, cut, blur):
    """Returns a grid that is above 0 where there is ink. A thin line is paler than `cut`, so it counts if it
    stands out from its surroundings."""
    soft = blurred(contrast, blur)
    low, high = widest(soft, BESIDE, np.minimum), widest(soft, BESIDE, np.maximum)
    # The edge of a pale shape below dark art also stands out, but it isn't a line.
    thin = soft - widest(low, BESIDE, np.maximum)
    fine = np.minimum.reduce([soft - (low + high) / 2, high - low - FAINT, thin - FAINT / 2])
    # Thin lines only count as dark art if they are well inside a pale area. Otherwise, the strokes of a pale
    # letter would count too.
    dark = (soft > cut + 0.04) | (fine > 0) & (widest(low, BESIDE, np.minimum) > FAINT)
    return np.maximum.reduce([soft - cut, fine, with_pale(soft, low, high, dark, cut)])


def with_pale(soft, low, high, dark, cut):
    """Returns a grid that is above 0 on the pale parts that are shapes and not background (see pale.py)."""
    part = pieces((soft > FAINT) & (high < cut) & ~dark)
    count = part.max() + 1
    if not count:
        return np.full(soft.shape, -1.0)
    solid = (part >= 0) & (low > FAINT)
    size = np.bincount(part[solid], minlength=count)
    level = np.bincount(part[solid], soft[solid], count) / np.maximum(size, 1)
    # A blurred shadow has no clear edge.
    rim = (part >= 0) & (widest(soft, 1, np.minimum) < FAINT)
    sharp = np.bincount(part[rim], (high - low > 0.6 * level[part])[rim], count)
    keep = (size > 0) & (sharp >= 0.3 * np.bincount(part[rim], minlength=count))
    part = np.where(keep[part] & (part >= 0), part, -1)
    if not keep.any():
        return np.full(soft.shape, -1.0)
    keep &= ~behind(part, count, dark, soft < 0.75 * FAINT)
    near = widest(part, BESIDE + 2, np.maximum)
    return np.where((near >= 0) & keep[near], soft - level[near] / 2, -1)


def unlike_paper(contrast, blur, reach, dirt):
    """Returns a grid that is above 0 for every color but the paper's own, however pale. `reach`: how far a
    blurred edge extends to both sides, in pixels."""
    soft = blurred(contrast, blur)
    cut = max(paper_cut(soft), dirt)
    low, high = widest(soft, reach, np.minimum), widest(soft, reach, np.maximum)
    # The edge of a dark shape is halfway to the paper, and not where the first gray begins.
    return soft - np.where(low < cut, np.maximum(cut, high / 2), cut)


def paper_cut(contrast):
    """Returns how much the paper may differ from its own color. In photos, paper is uneven."""
    return np.clip(0.03 + 1.3 * np.percentile(border(contrast), 80), 0.045, 0.3)


def dirt(rgb, paper):
    """Returns how much a JPEG's artifacts around the art differ from the paper."""
    contrast = np.abs(rgb - paper).max(2)
    art = contrast > 0.35
    around = widest(art, 8, np.maximum) & ~widest(art, 2, np.maximum)
    if not around.any():
        return 0
    uneven = np.max([widest(c, 1, np.maximum) - widest(c, 1, np.minimum) for c in np.moveaxis(rgb, 2, 0)], 0)
    # Pale colors next to the art may be part of the logo, so they don't count as dirt.
    uneven[widest(contrast, 1, np.maximum) > 0.15] = 0
    return min(2 * np.percentile(uneven[around], 80), 0.25)


def tinted(rgb, paper, ink, whole, blur, solid, wide):
    """Splits the ink by color. `solid`: where the picture isn't transparent."""
    # Edge pixels are mixes of ink and paper. They would count as colors of their own.
    firm = blurred(ink.astype(float), 1.5 * wide) > 0.93
    firm = firm if firm.sum() > 50 else ink
    # Thin lines consist only of edge pixels, so they get the strongest color nearby.
    tone = np.where(firm[..., None], rgb, strongest(rgb, paper, wide))
    sure = ink & solid if (ink & solid).any() else ink
    edge = between(tone)
    clear = sure & ~edge if (sure & ~edge).sum() > 50 else sure
    names = meant(*textures.few(tone[clear], 12), [paper] if solid.all() else [])
    index = nearest(tone, np.array([tint_of(name) for name in names]), paper, edge)
    # Includes a few pixels beyond the ink. The outline cuts them off later.
    index[~widest(ink, 2, np.maximum)] = -1
    soft = np.stack([blurred((index == i).astype(float), max(blur, 1.2)) for i in range(len(names))])
    out = [(names[0], whole)]
    for i in range(1, len(names)):
        region = contour((soft[i] - np.delete(soft, i, 0).max(0) - 1e-3)[::-1], 0, 0, 0, 1.0)
        if region:
            out.append((names[i], region))
    return out


def meant(names, index, beside):
    """Returns the logo's own colors among those found: large ones, and small ones that differ strongly, such
    as the color of a name. `beside`: other colors that edges may be mixed with."""
    share = np.bincount(index, minlength=len(names)) / len(index)
    keep = []
    for i in np.argsort(-share):
        if share[i] > 0.012 and all(apart(names[i], names[k]) > 0.1 for k in keep):
            keep.append(i)
    keep = keep[:6] or [int(share.argmax())]
    small = [i for i in range(len(names)) if 0.001 < share[i] <= 0.012]
    while small and len(keep) < 6:
        # Starts with the most different color, because colors between the others are mixes along edges.
        away = [unmixed(tint_of(names[i]), [*beside, *(tint_of(names[k]) for k in keep)]) for i in small]
        if max(away) < 0.25:
            break
        keep.append(small.pop(int(np.argmax(away))))
    return [names[i] for i in keep]


def tint_of(name):
    return np.array([int(name[k : k + 2], 16) / 255 for k in (1, 3, 5)])


def unmixed(tint, others):
    """Returns how far a color is from every mix of two others."""
    found = []
    for a, b in combinations_with_replacement(others, 2):
        way = b - a
        share = np.clip((tint - a) @ way / max(way @ way, 1e-6), 0, 1)
        found.append(np.linalg.norm(tint - a - share * way))
    return min(found)


def between(rgb):
    """Returns where one color changes into the next over several pixels, as in small or enlarged pictures.
    These pixels have neither color."""
    low, high = (
        np.stack([widest(c, 3, pick) for c in np.moveaxis(rgb, 2, 0)], 2) for pick in (np.minimum, np.maximum)
    )
    most = (high - low).argmax(2)[..., None]
    here, low, high = (np.take_along_axis(a, most, 2)[..., 0] for a in (rgb, low, high))
    span = high - low
    step = np.max([np.hypot(*np.gradient(c)) for c in np.moveaxis(rgb, 2, 0)], 0)
    return (span > 0.1) & (np.abs(here - (low + high) / 2) < 0.38 * span) & (step > 0.08 * span)


def nearest(rgb, tints, paper, edge):
    """Returns the index of each pixel's color, which may be mixed with some paper. On an `edge`, it is one of
    the colors next to the pixel."""
    away = []
    for tint in tints:
        way = tint - paper
        share = np.clip((rgb - paper) @ way / max(way @ way, 1e-6), 0.3, 1)
        away.append(np.linalg.norm(rgb - paper - share[..., None] * way, axis=2) + 0.25 * (1 - share))
    near = np.argmin(away, 0)
    beside = [widest((near == i) & ~edge, 4, np.maximum) for i in range(len(tints))]
    return np.argmin(np.where(edge & ~np.array(beside), 9, 0) + away, 0)


def strongest(rgb, paper, wide):
    """Returns for each pixel the nearby color that differs the most from paper, which is the middle of its
    line."""
    best, contrast = rgb, np.abs(rgb - paper).max(2)
    h, w = contrast.shape
    reach = 2 * wide
    padded = np.pad(rgb, ((reach, reach), (reach, reach), (0, 0)), mode='edge')
    for y in range(0, 2 * reach + 1, wide):
        for x in range(0, 2 * reach + 1, wide):
            other = padded[y : y + h, x : x + w]
            other_contrast = np.abs(other - paper).max(2)
            best = np.where((other_contrast > contrast)[..., None], other, best)
            contrast = np.maximum(contrast, other_contrast)
    return best
