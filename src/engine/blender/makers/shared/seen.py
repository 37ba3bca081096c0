"""Finds a logo in the pixels of its picture, and which of its colours each part has."""

from itertools import combinations_with_replacement

import numpy as np
from kit.outline import contour
from scene import textures

from .art import LIGHTNESS, carved, pieces
from .grid import blurred, resized
from .pale import BESIDE, FAINT, behind, crossed, gap, widest
from .tints import apart


def seen(rgba, size, blur, threshold, invert, colored, around, clean):
    """The ink; [(colour, region)] when colours are wanted: the first is all of it, the others lie on it and reach over its edge; and
    all that isn't paper, when that is wanted `around` the ink. `clean` takes the specks out."""
    rgba = rgba.astype(np.float64)
    clear = (rgba[..., 3] < 0.5).mean() > 0.01
    # What is see-through has no colour of its own that could bleed into edges.
    backing = unlike(rgba) if clear and colored else np.ones(3)
    under = np.where(even(rgba[..., 3])[..., None], 1, backing)
    rgba[..., :3] = rgba[..., :3] * rgba[..., 3:] + under * (1 - rgba[..., 3:])
    paper = backing if clear else np.median(border(rgba[..., :3]), 0)
    if not threshold and not invert:
        far = rgba[..., 3] if clear else np.abs(rgba[..., :3] - paper).max(2)
        rgba = cropped(rgba, blurred(far, 1), not clear)
    small = resized(rgba, size)
    # How many of its pixels one of a small picture became.
    grain = small.shape[1] / rgba.shape[1]
    wide = max(1, int(grain))
    rgb, alpha = small[..., :3], small[..., 3]
    if threshold:
        height = threshold / 100 - blurred(rgb @ (0.299, 0.587, 0.114), blur)
        if clear:
            height = np.minimum(height, blurred(alpha, blur) - 0.5)
    elif clear:
        # Its edge alone tells the shape: white and pale parts are meant, and half see-through ones, but no shadow.
        height = inked(alpha, 0.5, blur)
    else:
        far = np.abs(rgb - paper).max(2)
        if colored or around:
            dirty = dirt(rgba[..., :3], paper)
            height = unlike_paper(far, blur, 2 * wide, dirty)
    beyond = contour(clean(-height if invert else height, grain)[::-1], 0, 0, 0, 1.0) if around else []
    if not (threshold or clear or colored):
        far = np.clip(far / max(np.percentile(far, 99.5), 0.08), 0, 1)
        height = inked(far, gap(far), blur)
    if not threshold and not colored:
        light = 1 - np.abs(blurred((rgb - paper) @ LIGHTNESS, blur))
        ground, cut = crossed(light, height > 0)
        height = np.where(ground, np.minimum(height, cut - light), height)
        height = carved(height, rgb, blur)
    height = fine = clean(-height if invert else height, grain)
    reach = round(2 * grain)
    if colored and not (threshold or clear or invert) and reach > 2 * wide:
        # Small words run together in their edges' blur unless all of it is looked through. Colours are told without:
        # flecks would become some.
        fine = clean(unlike_paper(far, blur, reach, dirty), grain)
    ink = contour(fine[::-1], 0, 0, 0, 1.0)
    if not colored or not ink:
        return ink, [], beyond
    return ink, tinted(rgb, paper, height > 0, ink, blur, (alpha > 0.9) | even(alpha), wide), beyond


def even(alpha):
    """Where something half see-through has a colour of its own, the one that it shows on white."""
    return (alpha > FAINT) & (widest(alpha, 2, np.maximum) - widest(alpha, 2, np.minimum) < 0.1)


def unlike(rgba):
    """A colour that the logo doesn't have, to lie behind it: white is one of its own there."""
    solid = rgba[rgba[..., 3] > 0.9][:, :3]
    if not len(solid):
        return np.ones(3)
    solid = solid[:: max(1, len(solid) // 4000)]
    found = np.stack(np.meshgrid(*[[1, 0.5, 0]] * 3), -1).reshape(-1, 3)
    away = np.linalg.norm(solid[:, None] - found, axis=2)
    return found[np.percentile(away, 2, axis=0).argmax()]


def border(a):
    sides = (a[:2], a[-2:], a[:, :2], a[:, -2:])
    return np.concatenate([side.reshape(-1, *a.shape[2:]) for side in sides])


def cropped(rgba, far, pale):
    """Without the empty paper around a small logo, which would cost it its details."""
    mark = far > (paper_cut(far) if pale else 0.2 * np.percentile(far, 99.5))
    rows, columns = np.flatnonzero(mark.any(1)), np.flatnonzero(mark.any(0))
    if not len(rows):
        return rgba
    more = round(0.06 * max(rgba.shape[:2]))
    (top, bottom), (left, right) = ((max(i[0] - more, 0), i[-1] + more + 1) for i in (rows, columns))
    return rgba[top:bottom, left:right]


def inked(far, cut, blur):
    """Above 0 where there is ink. A thin line is paler than the cut; it counts where it stands out from its surroundings."""
    soft = blurred(far, blur)
    low, high = widest(soft, BESIDE, np.minimum), widest(soft, BESIDE, np.maximum)
    # The edge of a pale shape under dark art stands out as well, but it is no line.
    thin = soft - widest(low, BESIDE, np.maximum)
    fine = np.minimum.reduce([soft - (low + high) / 2, high - low - FAINT, thin - FAINT / 2])
    # Of the thin lines only those well inside a pale ground tell that it is one: a pale letter's own lines do not.
    dark = (soft > cut + 0.04) | (fine > 0) & (widest(low, BESIDE, np.minimum) > FAINT)
    return np.maximum.reduce([soft - cut, fine, with_pale(soft, low, high, dark, cut)])


def with_pale(soft, low, high, dark, cut):
    """Above 0 on the pale parts that are meant."""
    part = pieces((soft > FAINT) & (high < cut) & ~dark)
    count = part.max() + 1
    if not count:
        return np.full(soft.shape, -1.0)
    solid = (part >= 0) & (low > FAINT)
    size = np.bincount(part[solid], minlength=count)
    level = np.bincount(part[solid], soft[solid], count) / np.maximum(size, 1)
    # A blurred shadow has no edge.
    rim = (part >= 0) & (widest(soft, 1, np.minimum) < FAINT)
    sharp = np.bincount(part[rim], (high - low > 0.6 * level[part])[rim], count)
    keep = (size > 0) & (sharp >= 0.3 * np.bincount(part[rim], minlength=count))
    part = np.where(keep[part] & (part >= 0), part, -1)
    if not keep.any():
        return np.full(soft.shape, -1.0)
    keep &= ~behind(part, count, dark, soft < 0.75 * FAINT)
    near = widest(part, BESIDE + 2, np.maximum)
    return np.where((near >= 0) & keep[near], soft - level[near] / 2, -1)


def unlike_paper(far, blur, reach, dirt):
    """Above 0 for every colour that isn't the paper's own, however pale. `reach`: how far an edge's blur goes to both sides."""
    soft = blurred(far, blur)
    cut = max(paper_cut(soft), dirt)
    low, high = widest(soft, reach, np.minimum), widest(soft, reach, np.maximum)
    # The edge of a dark shape lies halfway to the paper, not where the first grey begins.
    return soft - np.where(low < cut, np.maximum(cut, high / 2), cut)


def paper_cut(far):
    """How far from its colour paper still is: in a photo it is uneven."""
    return np.clip(0.03 + 1.3 * np.percentile(border(far), 80), 0.045, 0.3)


def dirt(rgb, paper):
    """How far from paper a JPG's flecks around its art are."""
    far = np.abs(rgb - paper).max(2)
    art = far > 0.35
    around = widest(art, 8, np.maximum) & ~widest(art, 2, np.maximum)
    if not around.any():
        return 0
    uneven = np.max([widest(c, 1, np.maximum) - widest(c, 1, np.minimum) for c in np.moveaxis(rgb, 2, 0)], 0)
    # What is paler than the art may still be meant.
    uneven[widest(far, 1, np.maximum) > 0.15] = 0
    return min(2 * np.percentile(uneven[around], 80), 0.25)


def tinted(rgb, paper, ink, whole, blur, solid, wide):
    """The ink by its colours. `solid`: where nothing shines through."""
    # Edge pixels mix ink and paper and would come out as colours of their own.
    firm = blurred(ink.astype(float), 1.5 * wide) > 0.93
    firm = firm if firm.sum() > 50 else ink
    # Thin lines have no firm pixels.
    tone = np.where(firm[..., None], rgb, strongest(rgb, paper, wide))
    sure = ink & solid if (ink & solid).any() else ink
    edge = between(tone)
    clear = sure & ~edge if (sure & ~edge).sum() > 50 else sure
    names = meant(*textures.few(tone[clear], 12), [paper] if solid.all() else [])
    near = nearest(tone, np.array([tint_of(name) for name in names]), paper, edge)
    # A little beyond the ink too: its outline cuts the colours off.
    near[~widest(ink, 2, np.maximum)] = -1
    soft = np.stack([blurred((near == i).astype(float), max(blur, 1.2)) for i in range(len(names))])
    out = [(names[0], whole)]
    for i in range(1, len(names)):
        region = contour((soft[i] - np.delete(soft, i, 0).max(0) - 1e-3)[::-1], 0, 0, 0, 1.0)
        if region:
            out.append((names[i], region))
    return out


def meant(names, near, beside):
    """The logo's own colours among those found: the large ones, and small ones that differ strongly, such as a name's.
    `beside`: what else their edges mix with."""
    share = np.bincount(near, minlength=len(names)) / len(near)
    keep = []
    for i in np.argsort(-share):
        if share[i] > 0.012 and all(apart(names[i], names[k]) > 0.1 for k in keep):
            keep.append(i)
    keep = keep[:6] or [int(share.argmax())]
    small = [i for i in range(len(names)) if 0.001 < share[i] <= 0.012]
    while small and len(keep) < 6:
        # The most unlike first: what is between it and the others comes of their edges.
        away = [unmixed(tint_of(names[i]), [*beside, *(tint_of(names[k]) for k in keep)]) for i in small]
        if max(away) < 0.25:
            break
        keep.append(small.pop(int(np.argmax(away))))
    return [names[i] for i in keep]


def tint_of(name):
    return np.array([int(name[k : k + 2], 16) / 255 for k in (1, 3, 5)])


def unmixed(tint, others):
    """How far a colour is from all that two of the others can be mixed to."""
    found = []
    for a, b in combinations_with_replacement(others, 2):
        way = b - a
        share = np.clip((tint - a) @ way / max(way @ way, 1e-6), 0, 1)
        found.append(np.linalg.norm(tint - a - share * way))
    return min(found)


def between(rgb):
    """Where a picture that is small or was enlarged goes over from one colour to the next: what lies there is neither."""
    low, high = (
        np.stack([widest(c, 3, pick) for c in np.moveaxis(rgb, 2, 0)], 2) for pick in (np.minimum, np.maximum)
    )
    most = (high - low).argmax(2)[..., None]
    here, low, high = (np.take_along_axis(a, most, 2)[..., 0] for a in (rgb, low, high))
    span = high - low
    step = np.max([np.hypot(*np.gradient(c)) for c in np.moveaxis(rgb, 2, 0)], 0)
    return (span > 0.1) & (np.abs(here - (low + high) / 2) < 0.38 * span) & (step > 0.08 * span)


def nearest(rgb, tints, paper, edge):
    """The number of each pixel's colour, which may be mixed with some paper. On an `edge` it is one of those beside it."""
    away = []
    for tint in tints:
        way = tint - paper
        share = np.clip((rgb - paper) @ way / max(way @ way, 1e-6), 0.3, 1)
        away.append(np.linalg.norm(rgb - paper - share[..., None] * way, axis=2) + 0.25 * (1 - share))
    near = np.argmin(away, 0)
    beside = [widest((near == i) & ~edge, 4, np.maximum) for i in range(len(tints))]
    return np.argmin(np.where(edge & ~np.array(beside), 9, 0) + away, 0)


def strongest(rgb, paper, wide):
    """For each pixel the colour around it that is least like paper: the middle of its line."""
    best, far = rgb, np.abs(rgb - paper).max(2)
    h, w = far.shape
    reach = 2 * wide
    padded = np.pad(rgb, ((reach, reach), (reach, reach), (0, 0)), mode='edge')
    for y in range(0, 2 * reach + 1, wide):
        for x in range(0, 2 * reach + 1, wide):
            other = padded[y : y + h, x : x + w]
            there = np.abs(other - paper).max(2)
            best = np.where((there > far)[..., None], other, best)
            far = np.maximum(far, there)
    return best
