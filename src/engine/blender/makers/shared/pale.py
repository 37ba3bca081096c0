"""Which pale parts of a logo are meant when it is made in one colour: a leaf's light half is, the ground of dark words isn't,
or they would drown in it. Drawings and pictures of the same logo ask here."""

import numpy as np

from .art import pieces

FAINT = 0.16
"""What stands out less from the paper is its shade or a poor copy's dirt"""
BESIDE = 4
"""Pixels over which an edge goes from one colour to the next"""
SPECK = 12
"""So few pixels are no art"""


def behind(part, count, dark, paper, soft=BESIDE):
    """Whether each pale part, by its number below `count` on the grid `part` (-1 elsewhere), only lies behind the dark art.
    What is none of the three is the edge between them, `soft` pixels wide."""
    rim = (part >= 0) & (widest(part, 1, np.minimum) < part)
    size, length = (np.bincount(part[where], minlength=count) for where in (part >= 0, rim))
    touching = np.bincount(part[rim & widest(dark, soft + 2, np.maximum)], minlength=count)
    # Dark art has it as a hole.
    out = touching > 0.7 * length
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
    on = free & (near >= 0)
    pairs, often = np.unique((art * count + near)[on & (bulk[art] > SPECK)], return_counts=True)
    a, p = pairs // count, pairs % count
    out[p[often > 0.5 * around[a]]] = True
    # The shadow of letters: thin strips all along them.
    total = lambda of: np.maximum(np.bincount(a, of[p], len(bulk)), 1)
    strip = total(size) / total(length) < 0.55 * bulk / around
    out[p[(strip & (total(touching) > 0.35 * total(length)))[a]]] = True
    # Words that are longer than their ground have it on both sides of their lines, or in the eyes of their letters.
    crossed = np.zeros(dark.shape, bool)
    for axis in (0, 1):
        one, other, apart = flanks(part, paper, axis)
        same = (one == other) | out[one] | out[other]
        narrow = apart < 0.3 * np.maximum(size[one], size[other]) ** 0.5
        crossed |= edge & (one >= 0) & (other >= 0) & same & narrow
    lost = np.bincount(art[crossed], minlength=len(bulk)) / around
    longer = np.bincount(art[free], minlength=len(bulk)) < 0.9 * around
    out[p[((lost > 0.08) & longer)[a]]] = True
    return out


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
