"""Sets of cookie cutters. Each has its stamp inside; the picture also shows the cookie that it makes.

print_, show = cutters([piece('cat', 60, MUSTARD), Piece('Heart', region, lines, RED)], columns=3)
"""

from dataclasses import dataclass

import numpy as np

from .cake import cake
from .colors import CREAM
from .fits import cutter
from .outlines import drawing
from .place import turned
from .text import text
from .work import (
    area,
    box,
    center,
    diff,
    filled,
    inter,
    mirror,
    move,
    offset,
    ring,
    size,
    soften,
    tied,
    union,
)

DOUGH = '#dca763'


@dataclass
class Piece:
    name: str
    region: list
    lines: list
    color: str


def piece(outline, wide, color, high=None, soft=1.2, grow=0.8):
    """Makes a drawn outline fit for dough: removes notches that dough would stick in and necks that would
    break."""
    region, lines = drawing(outline, wide, high or wide)
    lines = union(lines, holes(region))
    region = filled(soften(offset(region, grow), 0.6, soft))
    # Keep only the largest shape, because a loose dot would need a cutter of its own.
    region = [max(region, key=lambda a: area([a]))]
    return Piece(outline.replace('_', ' ').capitalize(), region, lines, color)


def holes(region):
    """Returns a line around each hole of an outline. The cookie itself has no holes, so an O or a ring is
    recognized by this line."""
    inner = [a[::-1] for a in region if area([a]) < -30]
    return ring(inner, 1.5) if inner else []


def spread(pieces, columns, gap=13.0):
    """Returns the position of each piece, in rows of `columns`."""
    out, y = [], 0.0
    for i in range(0, len(pieces), columns):
        line = pieces[i : i + columns]
        wide = sum(size(q.region)[0] for q in line) + gap * (len(line) - 1)
        high = max(size(q.region)[1] for q in line)
        x = -wide / 2
        for q in line:
            x0, y0, x1, y1 = box(q.region)
            out.append((x - x0, y - high / 2 - (y0 + y1) / 2))
            x += x1 - x0 + gap
        y -= high + gap
    return out


def cutters(pieces, columns=3, high=15.0, stamps=True, ink=CREAM):
    """Returns the bodies to print, with the blades up, and the bodies for the picture, with the rims up and
    the cookies inside."""
    layers, stamp, cookie, colors = [], [], [], {}
    for i, (q, (x, y)) in enumerate(zip(pieces, spread(pieces, columns))):
        name = (
            f'{q.name} cutter {i + 1}' if len({p.name for p in pieces}) < len(pieces) else f'{q.name} cutter'
        )
        colors[name] = q.color
        region, lines = move(q.region, x, y), move(q.lines, x, y)
        layers += cutter(mirror(region), high, name)
        if stamps:
            # The stamp lies loose inside its cutter. It presses its pattern into the dough, so it is mirrored
            # as well.
            plate = offset(mirror(region), -1.3)
            raised = inter(mirror(lines), offset(plate, -0.4)) if lines else []
            stamp += [(plate, 0, 3, 'Stamps', {'foot': 0.3}), (raised, 3, 5, 'Stamps')]
        dough = offset(region, -0.5)
        cookie += [(dough, 3, high - 3, 'Cookies', {'top': 2})]
        if lines:
            cookie += [(inter(lines, offset(dough, -1)), high - 4, high - 2.2, 'Icing', {'top': 0.4})]
        else:
            icing = offset(dough, -3.4)
            cookie += [(diff(icing, offset(icing, -1.5)), high - 4, high - 2.2, 'Icing', {'top': 0.4})]
    bodies = cake(layers, colors)
    icing = '#fff8ea'
    show = turned(bodies, 'y', 180, (0, 0, high / 2)) + cake(cookie, {'Cookies': DOUGH, 'Icing': icing})
    return bodies + cake(stamp, {'Stamps': ink}), show


def lettered(words, high, face, color, fit=None, grow=3.0, fill=False):
    """A cutter whose outline follows a word, with a stamp that presses the word into the dough."""
    word = text(words, high, face, fit=fit, thick=0.3, fill=fill)
    if not word:
        return None
    edge = tied(filled(soften(offset(word, grow), 0, 4)), 9)
    edge = filled(soften(edge, 0.6, 3))
    dx, dy = np.subtract(box(center(edge))[:2], box(edge)[:2])
    return Piece(str(words).strip()[:14] or 'Word', move(edge, dx, dy), move(word, dx, dy), color)
