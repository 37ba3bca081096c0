"""Lettering that hangs together by itself, as cake toppers need it."""

from dataclasses import dataclass
from itertools import groupby, pairwise

import numpy as np

from .glyphs import font
from .outline import rect
from .text import letter_by_letter
from .work import area, box, diff, inter, move, offset, rim, scale, soften, tied, union

HIGH = 20.0
"""Of the capitals; all lengths here are for that"""
BITE = 0.8
"""How far letters and what they stand on reach into each other"""
APART = 1.6
"""Between what mustn't touch: two lines would read as one"""
STEM = 1.5
"""Of a dot or accent"""
SLIM = 0.4
"""Even small letters' stems are so wide, beside the post of a line"""
TAIL = 0.18 * HIGH
"""What hangs so far below its line is a tail. Sunk in a bar, a y would read as a v and a g as an a"""
LONG = 0.36 * HIGH
"""Longer tails come out again below the bar"""
FAR = 200.0


@dataclass
class Line:
    """Its middle at x = 0 and its foot on y = 0."""

    region: list
    accented: list
    """Of its letters those with dots or accents"""
    tops: list
    """Where its other tall letters end, from left to right"""
    pits: list
    """The room around its short tails, which no bar may fill"""


def joined(words, face, wide):
    """Lines above each other, capitals HIGH high. The last one stands on y = 0, its letters apart: they need a bar to stand
    on. Each of the others has its own shelf on two posts, all so `wide`. Gives them and the last line's pits."""
    rows = [row for row in (line_of(text, face, wide) for text in words.split('\n')) if row]
    posts = [standing(below, row, wide) for row, below in pairwise(rows)]
    whole, y = rows[-1].region, 0.0
    for i in reversed(range(len(rows) - 1)):
        row, below = rows[i], rows[i + 1]
        # As wide as its words, and as what it stands on and carries.
        x = [x for x, _ in [*posts[i], *(posts[i - 1] if i else [])]]
        left, _, right, _ = box(row.region)
        left, right = min(left, *(v - wide / 2 for v in x)), max(right, *(v + wide / 2 for v in x))
        shelf = move(rect(right - left, wide, wide / 2), (left + right) / 2, BITE - wide / 2)
        shelf = dipped(shelf, row.pits)
        # Tall letters reach the shelf, but no accent does, and no tail reaches a letter, nor what it stands on.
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
    """The bar, going around below these pits."""
    if not pits:
        return bar
    left, bottom, right, top = box(bar)
    thick = top - bottom
    around = inter(offset(pits, thick), move(rect(right - left, FAR), (left + right) / 2, top - FAR / 2))
    return soften(diff(union(bar, around), pits), 0.4 * thick, 0)


def standing(below, row, wide):
    """The feet of two posts between two lines: on tall letters well apart, since on a low one a post would look like its
    accent, else on both sides of the lower line."""
    left, _, right, _ = box(row.region)
    free = []
    for x, top in below.tops:
        foot = rim(row.region, np.linspace(x - wide, x + wide, 9), min)
        # A tail would grow together with the post.
        if left + wide / 2 <= x <= right - wide / 2 and np.nanmin(foot, initial=FAR) > -0.05 * HIGH:
            free.append((x, top))
    # A shelf that dips rests on nothing but its posts: the stems of small letters are too thin for that.
    slight = row.pits and wide > 0.2 * HIGH
    if free and not slight and free[-1][0] - free[0][0] > 0.4 * (right - left):
        return [free[0], free[-1]]
    x0, _, x1, _ = box(below.region)
    # Beside a tail the bar lies lower.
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
            # Some fonts' letters dance; these have to stand.
            letter = move(letter, 0, -foot)
        whole = one_piece(letter, max(STEM, wide * SLIM))
        out += whole
        each.append(letter)
        points = np.concatenate(letter)
        top = points[:, 1].max()
        if len(whole) != len(letter):
            accented += whole
        elif top > 0.85 * HIGH and not (short and foot < -TAIL):
            # What stands on the tip of its tail carries nothing.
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
    """One for each row of tails that are as long as each other, and stand on its floor."""
    depth = lambda letter: round(-box(letter)[1]) if box(letter)[1] < -TAIL else 0
    runs = [(deep, list(run)) for deep, run in groupby(letters, depth)]
    floors = [BITE + (max(box(letter)[1] for letter in run) if deep else 0) for deep, run in runs]
    # What its neighbours stand on stays.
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
    """Its dots and accents come a little closer and stand on short stems."""
    pieces = sorted((line for line in letter if area(line) > 0), key=area)
    if len(pieces) < 2:
        return letter
    body = pieces[-1]
    # The holes of an A stay where they are, that of its ring goes with it.
    whole, rest = inter(letter, [body]), diff(letter, [body])
    if all(line[:, 1].mean() > body[:, 1].mean() for line in pieces[:-1]):
        # Slanted letters carry their accent beside their top: a stem needs something below it.
        top = body[body[:, 1] > body[:, 1].max() - 0.3 * np.ptp(body[:, 1])][:, 0]
        x0, _, x1, _ = box(rest)
        if x0 < top.min() or x1 > top.max():
            rest = move(rest, (top.min() + top.max() - x0 - x1) / 2)
        rest = move(rest, 0, -min(max(gap(whole, rest) - wide, 0), 1.6))
    return tied([*whole, *rest], wide)


def gap(first, then):
    """How far the second region is above the first at least, where they face each other."""
    a, b = box(first), box(then)
    low, high = max(a[0], b[0]), min(a[2], b[2])
    if not first or low >= high:
        return FAR
    at = np.linspace(low, high, 202)[1:-1]
    return np.nanmin(rim(then, at, min) - rim(first, at, max), initial=FAR)
