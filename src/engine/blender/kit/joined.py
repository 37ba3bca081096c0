"""Lettering that holds together in one piece, as cake toppers need it."""

from dataclasses import dataclass
from itertools import groupby, pairwise

import numpy as np

from .glyphs import font
from .outline import rect
from .text import letter_by_letter
from .work import area, box, diff, inter, move, offset, rim, scale, soften, tied, union

HIGH = 20.0
"""Height of the capitals. All lengths in this file are for this height."""
BITE = 0.8
"""How far letters overlap with the bar that they stand on"""
APART = 1.6
"""Least gap between parts that mustn't touch, such as two lines of text, which would read as one"""
STEM = 1.5
"""Least width of the stem that holds a dot or an accent"""
SLIM = 0.4
"""Least width of the stems of dots and accents, as a share of the posts' width"""
TAIL = 0.18 * HIGH
"""How far a letter with a tail reaches below its line. If a bar covered the tail, a y would read as a v and a
g as an a."""
LONG = 0.36 * HIGH
"""Length from which tails show again below the bar, so that the bar needn't go around them"""
FAR = 200.0


@dataclass
class Line:
    """One line of text, with its middle at x = 0 and its foot at y = 0."""

    region: list
    accented: list
    """The letters with dots or accents"""
    tops: list
    """(x, y) of the tops of the other tall letters, from left to right"""
    pits: list
    """The space around the short tails of letters such as g and y. Bars go around it."""


def joined(words, face, wide):
    """Stacks lines of text, with capitals HIGH mm high. Returns the region, and the `pits` of the last Line.

    Every line but the last gets a shelf on two posts; shelf and posts are `wide` mm thick. The last line
    stands on y = 0. Its letters aren't connected yet: the caller puts them on a bar.
    """
    rows = [row for row in (line_of(text, face, wide) for text in words.split('\n')) if row]
    posts = [standing(below, row, wide) for row, below in pairwise(rows)]
    whole, y = rows[-1].region, 0.0
    for i in reversed(range(len(rows) - 1)):
        row, below = rows[i], rows[i + 1]
        # The shelf is as wide as its words, and as the posts below and above it.
        x = [x for x, _ in [*posts[i], *(posts[i - 1] if i else [])]]
        left, _, right, _ = box(row.region)
        left, right = min(left, *(v - wide / 2 for v in x)), max(right, *(v + wide / 2 for v in x))
        shelf = move(rect(right - left, wide, wide / 2), (left + right) / 2, BITE - wide / 2)
        shelf = dipped(shelf, row.pits)
        # Tall letters reach the shelf, but accents mustn't touch it. Tails mustn't touch a letter or a shelf
        # below.
        up = max(
            -BITE - gap(below.region, shelf),
            APART - gap(below.accented, shelf),
            APART - gap(below.region, row.region),
            APART - gap(below.region, offset(row.pits, wide)),
        )
        held = [move(rect(wide, up - foot + BITE), x, y + (up + foot - BITE) / 2) for x, foot in posts[i]]
        y += up
        whole = union(
            whole, move(row.region, 0, y), move(shelf, 0, y), diff(union(*held), move(row.pits, 0, y))
        )
    return whole, rows[-1].pits


def dipped(bar, pits):
    """Returns the bar with a dip below each pit, so that it goes around the tails."""
    if not pits:
        return bar
    left, bottom, right, top = box(bar)
    thick = top - bottom
    around = inter(offset(pits, thick), move(rect(right - left, FAR), (left + right) / 2, top - FAR / 2))
    return soften(diff(union(bar, around), pits), 0.4 * thick, 0)


def standing(below, row, wide):
    """Returns (x, y) of the feet of the two posts between two lines. The posts stand on tall letters if two
    are far enough apart. On a low letter, a post would look like an accent. Otherwise, they stand on both
    sides of the lower line."""
    left, _, right, _ = box(row.region)
    free = []
    for x, top in below.tops:
        foot = rim(row.region, np.linspace(x - wide, x + wide, 9), min)
        # A tail above would merge with the post.
        if left + wide / 2 <= x <= right - wide / 2 and np.nanmin(foot, initial=FAR) > -0.05 * HIGH:
            free.append((x, top))
    # A shelf that dips rests on its posts alone. Thick posts then stand next to the line, because the stems
    # of its letters are too thin to carry them.
    slight = row.pits and wide > 0.2 * HIGH
    if free and not slight and free[-1][0] - free[0][0] > 0.4 * (right - left):
        return [free[0], free[-1]]
    x0, _, x1, _ = box(below.region)
    # Next to a tail, the bar is lower.
    floors = rim(below.pits, np.array([x0, x1]), min) if below.pits else [np.nan] * 2
    feet = [0 if np.isnan(floor) else floor + BITE - wide / 2 for floor in floors]
    return [(x0 - APART - wide / 2, feet[0]), (x1 + APART + wide / 2, feet[1])]


def line_of(row, face, wide):
    letters = font(face)
    found, _ = letter_by_letter(row.strip(), letters)
    short = short_tailed(letters)
    out, accented, tops, each = [], [], [], []
    for shapes in filter(None, found):
        letter = scale(union(shapes), HIGH / letters.capital)
        foot = box(letter)[1]
        if 0 < foot < 0.15 * HIGH:
            # In some fonts, letters jump up and down. Here, they must stand on the bar.
            letter = move(letter, 0, -foot)
        whole = one_piece(letter, max(STEM, wide * SLIM))
        out += whole
        each.append(letter)
        points = np.concatenate(letter)
        top = points[:, 1].max()
        if len(whole) != len(letter):
            accented += whole
        elif top > 0.85 * HIGH and not (short and foot < -TAIL):
            # A letter that stands on the tip of its tail can't carry a post.
            tops.append((points[points[:, 1] > top - 0.06 * HIGH][:, 0].mean(), top))
    if not out:
        return None
    x0, _, x1, _ = box(out)
    middle = (x0 + x1) / 2
    tops = [(x - middle, top) for x, top in tops]
    pits = pits_of(each) if short else []
    return Line(move(union(out), -middle), move(accented, -middle), tops, move(pits, -middle))


def short_tailed(letters):
    (shapes,), _ = letter_by_letter('g', letters)
    return TAIL < -box(union(shapes))[1] * HIGH / letters.capital < LONG


def pits_of(letters):
    """Returns one pit for each run of letters whose tails are equally long."""
    depth = lambda letter: round(-box(letter)[1]) if box(letter)[1] < -TAIL else 0
    runs = [(deep, list(run)) for deep, run in groupby(letters, depth)]
    floors = [BITE + (max(box(letter)[1] for letter in run) if deep else 0) for deep, run in runs]
    # Neighboring letters stand on the bar. It goes around the pits, so no pit may reach below these letters.
    feet = [inter(union(*run), move(rect(FAR**2, FAR), 0, y - FAR / 2)) for (_, run), y in zip(runs, floors)]
    out = []
    for (deep, run), floor, before, after in zip(runs, floors, [None, *feet], [*feet[1:], None]):
        if deep:
            left, _, right, _ = box(union(*run))
            left = max(left - APART, box(before)[2] if before else -np.inf)
            right = min(right + APART, box(after)[0] if after else np.inf)
            out.append(move(rect(right - left, HIGH, APART), (left + right) / 2, floor + HIGH / 2))
    return union(*out)


def one_piece(letter, wide):
    """Moves dots and accents a little closer to the letter and connects them with short stems."""
    pieces = sorted((line for line in letter if area(line) > 0), key=area)
    if len(pieces) < 2:
        return letter
    body = pieces[-1]
    # Keep the holes of the letter itself with the letter, and the hole of a ring accent with the accent.
    whole, rest = inter(letter, [body]), diff(letter, [body])
    if all(line[:, 1].mean() > body[:, 1].mean() for line in pieces[:-1]):
        # Slanted letters carry their accent next to their top. Move it above the letter, because a stem needs
        # something to stand on.
        top = body[body[:, 1] > body[:, 1].max() - 0.3 * np.ptp(body[:, 1])][:, 0]
        x0, _, x1, _ = box(rest)
        if x0 < top.min() or x1 > top.max():
            rest = move(rest, (top.min() + top.max() - x0 - x1) / 2)
        rest = move(rest, 0, -min(max(gap(whole, rest) - wide, 0), 1.6))
    return tied([*whole, *rest], wide)


def gap(first, then):
    """Returns the smallest vertical distance from the first region up to the second, where they overlap in x."""
    a, b = box(first), box(then)
    low, high = max(a[0], b[0]), min(a[2], b[2])
    if not first or low >= high:
        return FAR
    at = np.linspace(low, high, 202)[1:-1]
    return np.nanmin(rim(then, at, min) - rim(first, at, max), initial=FAR)
