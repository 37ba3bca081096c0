"""Which pale parts of a logo are meant when it is made in one colour: a leaf's light half is, and the cake below a cherry; the
ground of dark words isn't, or they would drown in it. Drawings and pictures of the same logo ask here."""

import numpy as np
from scene.surface import linked

from .art import STRONG, pieces
from .grid import blurred

FAINT = 0.16
"""What stands out less from the paper is its shade or a poor copy's dirt"""
BESIDE = 4
"""Pixels over which an edge goes from one colour to the next"""
SPECK = 12
"""So few pixels are no art"""
OVER, ON = 3, 1.5
"""How much the outline of art counts that reaches over its ground, and can't become a hole in it, and of art that lies on it,
against the ground's own: a face has eyes, but a ground has words"""


def otsu(values):
    """The cut that parts the values best into two kinds."""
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
    """As `otsu`, but never in the middle of one of the colours."""
    cut = np.clip(otsu(values), 0.2, 0.5)
    at = np.linspace(cut - 0.1, cut + 0.1, 21)
    near = [(np.abs(values - level) < 0.03).sum() for level in at]
    return float(at[np.argmin(near + 1e-3 * len(values) * np.abs(at - cut))])


def crossed(light, ink, soft=BESIDE):
    """Where the ink is only the ground of darker art that reaches over it, such as a sun behind a bicycle: that would drown."""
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
    """Whether each pale part, by its number below `count` on the grid `part` (-1 elsewhere), only lies behind the dark art.
    What is none of the three is the edge between them, `soft` pixels wide. `holes`: what lies inside becomes one."""
    rim = (part >= 0) & (widest(part, 1, np.minimum) < part)
    size, length = (np.bincount(part[where], minlength=count) for where in (part >= 0, rim))
    touching = np.bincount(part[rim & widest(dark, soft + 2, np.maximum)], minlength=count)
    # Dark art has it as a hole.
    enclosed = touching > 0.7 * length
    out = enclosed & (not holes)
    if not dark.any():
        return out
    art = pieces(dark)
    edge = dark & ~widest(dark, 1, np.minimum)
    bulk = np.bincount(art[dark])
    around = np.maximum(np.bincount(art[edge], minlength=len(bulk)), 1)

    # Between the letters of a word, too.
    near = part
    for reach in (1, 2, 3, 4, 4, 4):
        near = np.where(paper | (near >= 0), near, widest(near, reach, np.maximum))
    free = edge & ~widest(paper, soft, np.maximum)
    pairs, often = np.unique(
        (art * count + near)[free & (near >= 0) & (bulk[art] > SPECK)], return_counts=True
    )
    a, p = pairs // count, pairs % count
    # The shadow of letters: thin strips all along them. Pale letters on a badge are such strips along their own eyes.
    total = lambda of: np.maximum(np.bincount(a, of[p], len(bulk)), 1)
    strip = total(size) / total(length) < 0.4 * bulk / around
    out[p[(strip & (total(touching) > 0.35 * total(length)))[a] & ~(holes & enclosed[p])]] = True

    # Lines part their ground, and thick letters the stroke of colour that goes on below them.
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

    # Letters hide most of their stroke and reach far beyond it. A belt doesn't, nor do a bee's stripes.
    beside, letter = np.divmod(np.unique(stroke[p] * len(bulk) + a), len(bulk))
    beyond = np.bincount(beside, (around - on)[letter], count)
    hidden, shown = (np.bincount(stroke, of, count) for of in (touching, length - touching))
    parted = np.bincount(stroke, minlength=count) > 1
    under = (parted & (np.minimum(hidden, beyond) > shown))[stroke]
    eyes = enclosed[p] & (np.bincount(a, under[p], len(bulk)) > 0)[a]
    out[under] = out[p[eyes]] = True

    # What would drown, against what would be lost without the ground.
    inside = on > 0.82 * around
    # A shadow has its letters on one side.
    over = ~inside & (across > np.maximum(0.5 * on, 0.08 * around))
    seen = np.bincount(ground, length - touching, count)
    long = over[a] & (around[a] > 0.35 * seen[ground[p]])
    words = np.bincount(ground[p], long, count) > 0
    within = inside[a] & (words[ground[p]] | (not holes))
    drowned = np.bincount(ground[p], often * np.where(long, OVER, np.where(within, ON, over[a])), count)
    return out | (drowned > seen)[ground]


def goes_on(part, count, dark, paper, soft):
    """Whether each pale part goes on below the dark art: where both meet the paper, the outline that runs straight through is the
    art's. On a bee it is the paper's, and at the ears behind a face the face's."""
    reach = soft + 2
    near = widest(part, reach, np.maximum)
    meet = dark & ~widest(dark, 1, np.minimum) & (near >= 0) & widest(paper, reach, np.maximum)
    art, free = (blurred(where.astype(float), 6)[meet] for where in (dark, paper))
    # A straight outline has half of what is around it, a little less near a letter's corner.
    through = (art > 0.36) & (art > 1 - art - free)
    return np.bincount(near[meet], np.where(through, 1, -1), count) > 0


def flanks(part, paper, axis):
    """The pale parts before and after each pixel in its row or column, -1 where paper comes first, and how far apart they are."""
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
    """The lowest or highest value around each pixel."""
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
