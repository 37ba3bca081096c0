"""Lettering that hangs together by itself, as cake toppers need it."""

import numpy as np

from .glyphs import font
from .outline import rect
from .text import letter_by_letter
from .work import area, box, move, rim, scale, tied, union

HIGH = 20.0
"""Of the capitals; all lengths here are for that"""
BITE = 0.6
"""How far letters and lines reach into each other"""
FAR = 200.0
CLOSER = 4.0
"""How far a letter may move to touch the one before it"""


def joined(words, face, wide):
    """Lines that stand on each other, capitals HIGH high; the last one stands on y = 0, its letters apart where they read
    better so: they need a bar to stand on. `wide`: of the few bridges that are left."""
    rows = [row for row in (line_of(text, face, wide) for text in words.split('\n')) if row]
    whole = union(*rows[-1])
    for row in reversed(rows[:-1]):
        whole = union(whole, above(row, whole, wide))
    return whole


def line_of(row, face, wide):
    """The words of a line, its middle at x = 0 and its foot on y = 0."""
    letters = font(face)
    found, _ = letter_by_letter(row.strip(), letters)
    words, last, back = [], None, 0.0
    for shapes in found:
        if not shapes:
            last = None
            continue
        letter = one_piece(scale(union(shapes), HIGH / letters.capital), wide)
        letter = move(letter, -back)
        if last:
            closer = touching(last, letter)
            back, letter = back + closer, move(letter, -closer)
            words[-1] = union(words[-1], letter)
        else:
            words.append(letter)
        last = letter
    if not words:
        return []
    x0, _, x1, _ = box([line for word in words for line in word])
    return [move(word, -(x0 + x1) / 2) for word in words]


def one_piece(letter, wide):
    """Its dots and accents come a little closer and stand on short stems."""
    pieces = sorted((line for line in letter if area(line) > 0), key=area)
    if len(pieces) < 2:
        return letter
    body = pieces[-1]
    rest = [line for line in letter if line is not body]
    if all(line[:, 1].mean() > body[:, 1].mean() for line in pieces[:-1]):
        # Slanted letters carry their accent beside their top: a stem needs something below it.
        top = body[body[:, 1] > body[:, 1].max() - 0.3 * np.ptp(body[:, 1])][:, 0]
        x0, _, x1, _ = box(rest)
        if x0 < top.min() or x1 > top.max():
            rest = move(rest, (top.min() + top.max() - x0 - x1) / 2)
        free = gaps([body], rest, 0)
        rest = move(rest, 0, -min(max(free.min(initial=FAR) - 1.2, 0), 1.6))
    return tied([body, *rest], wide)


def gaps(first, then, axis):
    """How far the second region is above the first (axis 0) or right of it (axis 1), wherever they face each other."""
    a, b = box(first), box(then)
    low, high = max(a[axis], b[axis]), min(a[axis + 2], b[axis + 2])
    if low >= high:
        return np.zeros(0)
    at = np.linspace(low, high, 102)[1:-1]
    gap = rim(then, at, min, axis) - rim(first, at, max, axis)
    return gap[~np.isnan(gap)]


def touching(last, letter):
    """How far a letter moves to touch the one before it. Beside each other, two stems would become a slab."""
    gap = gaps(last, letter, 1)
    closer = gap.min(initial=FAR) + BITE
    slab = (gap < closer + 0.6).mean() > 0.3 if len(gap) else True
    return 0 if slab or not 0 < closer < CLOSER else closer


def above(words, whole, wide):
    """A line that stands on what is below; on a bar of its own where one of its words would hang in the air."""
    free = [gaps(whole, word, 0).min(initial=FAR) for word in words]
    if max(free) - min(free) > 2:
        x0, _, x1, _ = box([line for word in words for line in word])
        words = [
            union(*words, move(rect(x1 - x0, wide * 1.3, wide * 0.6), (x0 + x1) / 2, BITE - wide * 0.65))
        ]
        free = [gaps(whole, words[0], 0).min(initial=FAR)]
    words = [move(word, 0, -gap - BITE) for word, gap in zip(words, free)]
    return union(*words, *stems(whole, union(*words), wide))


def stems(whole, line, wide):
    """Upright ones in the halves of a line that touch nothing: on one point alone it would turn."""
    a, b = box(whole), box(line)
    low, high = max(a[0], b[0]) + wide, min(a[2], b[2]) - wide
    found = []
    for half in np.array_split(np.linspace(low, high, 120), 2):
        top, foot = rim(whole, half, max), rim(line, half, min)
        gap = np.nan_to_num(foot - top, nan=FAR)
        i = int(gap.argmin())
        if 0 < gap[i] < 12:
            found.append(move(rect(wide, gap[i] + 2 * BITE + wide), half[i], (top[i] + foot[i]) / 2))
    return found
