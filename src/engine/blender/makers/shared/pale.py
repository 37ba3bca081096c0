"""Decides which pale parts of a logo stay when it is made in one color. Some are shapes, such as the light
half of a leaf, or the cake below a cherry. Others are only the background of dark words, which would be lost
if it stayed.

Drawings and pictures of a logo both use this, so that they give the same result. trace.py explains words such
as ink and art.
"""

import numpy as np
from scene.surface import linked

from .art import STRONG, pieces
from .grid import blurred

FAINT = 0.16
"""Anything with less contrast to the paper is a shadow, or dirt from a poor copy"""
BESIDE = 4
"""Width in pixels of the edge between two colors"""
SPECK = 12
"""Art with so few pixels is ignored"""
OVER, ON = 3, 1.5
"""How much the outline of dark art counts against the visible outline of the pale shape below it. OVER is for
art that extends beyond the shape, and so can't become a hole in it. ON is for art that lies on the shape: a
face with eyes is a shape, but an area with words is a background."""


def otsu(values):
    """Returns the threshold that best separates the values into two groups (Otsu's method)."""
    n, edges = np.histogram(values, 128, (0, 1))
    middle = (edges[1:] + edges[:-1]) / 2
    low = np.cumsum(n)
    high = low[-1] - low
    sums = np.cumsum(n * middle)
    with np.errstate(divide='ignore', invalid='ignore'):
        between = low * high * (sums / low - (sums[-1] - sums) / high) ** 2
    between = np.nan_to_num(between)
    best = np.flatnonzero(between >= between.max() * 0.9999)
    return float(edges[1:][best].mean())


def gap(values):
    """Like `otsu`, but never returns a value in the middle of one of the colors."""
    cut = np.clip(otsu(values), 0.2, 0.5)
    at = np.linspace(cut - 0.1, cut + 0.1, 21)
    counts = [(np.abs(values - level) < 0.03).sum() for level in at]
    return float(at[np.argmin(counts + 1e-3 * len(values) * np.abs(at - cut))])


def crossed(light, ink, soft=BESIDE):
    """Returns where the ink is only the background of darker art that extends beyond it, such as a sun behind
    a bicycle, because that art would be lost. Also returns the threshold between the two."""
    cut = otsu(light[ink])
    low = widest(light, soft, np.minimum)
    part = pieces(ink & (low > cut))
    count = part.max() + 1
    dark = ink & (light < cut)
    if not count or not dark.any():
        return np.zeros(ink.shape, bool), cut
    on = part >= 0
    level = np.bincount(part[on], light[on], count) / np.bincount(part[on], minlength=count)
    out = behind(part, count, dark, ~ink, soft, holes=True) & (level - np.median(light[dark]) > STRONG)
    near = widest(part, soft + 2, np.maximum)
    return ~dark & (near >= 0) & out[near], cut


def behind(part, count, dark, paper, soft=BESIDE, holes=False):
    """Returns for each pale part whether it is only the background of the dark art. `part`: a grid with the
    number of the pale part at each pixel, below `count`, or -1. Pixels that are neither pale, dark nor paper
    are the edges in between, `soft` pixels wide. `holes`: art inside a pale part will become a hole in it, so
    it isn't lost."""
    rim = (part >= 0) & (widest(part, 1, np.minimum) < part)
    size, length = (np.bincount(part[where], minlength=count) for where in (part >= 0, rim))
    touching = np.bincount(part[rim & widest(dark, soft + 2, np.maximum)], minlength=count)
    # Parts that fill a hole in the dark art touch it almost all around.
    enclosed = touching > 0.7 * length
    out = enclosed & (not holes)
    if not dark.any():
        return out
    art = pieces(dark)
    edge = dark & ~widest(dark, 1, np.minimum)
    bulk = np.bincount(art[dark])
    around = np.maximum(np.bincount(art[edge], minlength=len(bulk)), 1)

    # Extends the parts into the gaps around them, also between the letters of a word.
    near = part
    for reach in (1, 2, 3, 4, 4, 4):
        near = np.where(paper | (near >= 0), near, widest(near, reach, np.maximum))
    free = edge & ~widest(paper, soft, np.maximum)
    pairs, often = np.unique(
        (art * count + near)[free & (near >= 0) & (bulk[art] > SPECK)], return_counts=True
    )
    a, p = pairs // count, pairs % count
    # Thin strips all along dark letters are their shadow. Pale letters on a badge are thin strips too, along
    # their own holes, but they have to stay.
    total = lambda of: np.maximum(np.bincount(a, of[p], len(bulk)), 1)
    strip = total(size) / total(length) < 0.4 * bulk / around
    out[p[(strip & (total(touching) > 0.35 * total(length)))[a] & ~(holes & enclosed[p])]] = True

    # Lines split their background into parts, and thick letters do the same with a stroke of color below
    # them. These parts belong together.
    ground, stroke, between = np.arange(count), np.arange(count), np.zeros(dark.shape, bool)
    below = goes_on(part, count, dark, paper, soft)
    for axis in (0, 1):
        one, other, apart = flanks(part, paper, axis)
        both = free & (one >= 0) & (other >= 0)
        thin = both & (apart < 0.3 * np.maximum(size[one], size[other]) ** 0.5)
        between |= thin
        ground = linked(count, np.r_[np.arange(count), one[thin]], np.r_[ground, other[thin]])
        both &= below[one] & below[other]
        stroke = linked(count, np.r_[np.arange(count), one[both]], np.r_[stroke, other[both]])
    on, across = (np.bincount(art[where], minlength=len(bulk)) for where in (free, between))

    # A stroke of color is the background of letters if they hide most of its outline and extend far beyond it.
    # A bee isn't the background of its stripes, because most of its outline is visible.
    beside, letter = np.divmod(np.unique(stroke[p] * len(bulk) + a), len(bulk))
    beyond = np.bincount(beside, (around - on)[letter], count)
    hidden, shown = (np.bincount(stroke, of, count) for of in (touching, length - touching))
    parted = np.bincount(stroke, minlength=count) > 1
    under = (parted & (np.minimum(hidden, beyond) > shown))[stroke]
    eyes = enclosed[p] & (np.bincount(a, under[p], len(bulk)) > 0)[a]
    out[under] = out[p[eyes]] = True

    # Compares the art that would be lost on this background with what would be lost without the background.
    inside = on > 0.82 * around
    # Count only art that has the background on both sides. Letters have their shadow on only one side.
    over = ~inside & (across > np.maximum(0.5 * on, 0.08 * around))
    seen = np.bincount(ground, length - touching, count)
    long = over[a] & (around[a] > 0.35 * seen[ground[p]])
    words = np.bincount(ground[p], long, count) > 0
    within = inside[a] & (words[ground[p]] | (not holes))
    drowned = np.bincount(ground[p], often * np.where(long, OVER, np.where(within, ON, over[a])), count)
    return out | (drowned > seen)[ground]


def goes_on(part, count, dark, paper, soft):
    """Returns for each pale part whether it continues below the dark art. Where both meet the paper, the
    outline of one of them runs straight on. If it is the art's outline, the art covers the pale part. The
    stripes of a bee don't cover its body, because the straight outline is that of the whole bee."""
    reach = soft + 2
    near = widest(part, reach, np.maximum)
    meet = dark & ~widest(dark, 1, np.minimum) & (near >= 0) & widest(paper, reach, np.maximum)
    art, free = (blurred(where.astype(float), 6)[meet] for where in (dark, paper))
    # The art fills half of the area around a straight outline, and slightly less near the corner of a letter.
    through = (art > 0.36) & (art > 1 - art - free)
    return np.bincount(near[meet], np.where(through, 1, -1), count) > 0


def flanks(part, paper, axis):
    """Returns the pale parts before and after each pixel in its row or column, or -1 if there is paper first,
    and the distance between them."""
    at = np.arange(part.shape[axis]).reshape((-1, 1) if axis == 0 else (1, -1))
    found = []
    for turned in (lambda a: a, lambda a: np.flip(a, axis)):
        last = lambda mask: np.maximum.accumulate(np.where(turned(mask), at, -1), axis)
        here = last(part >= 0)
        number = np.take_along_axis(turned(part), np.maximum(here, 0), axis)
        found.append((turned(np.where(here > last(paper), number, -1)), turned(at - here)))
    (one, before), (other, after) = found
    return one, other, before + after


def widest(a, reach, pick):
    """Returns the lowest or highest value around each pixel. `pick`: np.minimum or np.maximum."""
    for axis in (0, 1):
        a = np.pad(a, [(reach, reach) if i == axis else (0, 0) for i in (0, 1)], mode='edge')
        a = np.moveaxis(a, axis, 0)
        have, wanted = 1, 2 * reach + 1
        while have < wanted:
            step = min(have, wanted - have)
            a = pick(a[:-step], a[step:])
            have += step
        a = np.moveaxis(a, 0, axis)
    return a
