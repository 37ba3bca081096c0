"""Toadstools, doors, windows and flowers for little houses, planters and lamps.

bodies = toadstool(30, 60, p.cap, p.stem)            # put together, for the picture
pieces = toadstool(30, 60, p.cap, p.stem, apart=1)   # cap and stem side by side, flat on the print bed
"""

import numpy as np

from .cake import cake
from .colors import BROWN, CREAM, MUSTARD
from .outline import circle, curve, polygon, rect
from .place import moved, wrapped
from .solid import ball, lathe, tube
from .work import diff, inter, move, offset, union

FIT = 0.25


def roof_line(radius, high, edge=None):
    """Returns the outer profile of a mushroom cap from its rim to its top, as (r, z) points."""
    e = edge or high * 0.1
    return curve(
        [
            (radius - e * 0.5, 0),
            (radius, e),
            (radius * 0.93, high * 0.45),
            (radius * 0.68, high * 0.8),
            (radius * 0.35, high * 0.96),
            (0, high),
        ],
        8,
    )


def dots(line, name, color, places, sides=24):
    """Spots on a round roof with the profile `line`. `places`: (share of the radius, angle, size) of each
    spot."""
    line = np.asarray(line)[np.argmax(np.asarray(line)[:, 0]) :][::-1]
    high = lambda r: np.interp(r, line[:, 0], line[:, 1])
    out = []
    for share, angle, size in places:
        r = line[-1, 0] * share
        slope = np.degrees(np.arctan2(high(r - 0.4) - high(r + 0.4), 0.8)) if r > 0.5 else 0
        dot = ball(name, color, (0, 0, 0), (size, size, max(0.7, size * 0.24)), sides).turned('y', slope)
        out.append(dot.moved(r, 0, high(r)).turned('z', angle))
    return out


def usual_dots(k, few=False):
    """Returns places of spots for a cap of radius k. `few`: only those near the top."""
    places = [
        (0.12, 0, 0.17),
        *[(0.55, 30 + 72 * i, 0.14) for i in range(5)],
        *[(0.86, 66 + 51.4 * i, 0.12) for i in range(7)],
    ]
    return [(s, a, q * k) for s, a, q in places[: 6 if few else None]]


def cap(radius, high, color, dot=CREAM, name='Cap', socket=0.0, room=0.0, few=False):
    """A mushroom cap with its flat side on the print bed. `socket`: radius of the hole for a stem; `room`:
    radius of a hollow."""
    line = roof_line(radius, high)
    if room:
        # The ceiling rises at 45 degrees, so that it needs no supports.
        top = high - 3.4 - high * 0.05
        end = max(1.0, room - (top - 4))
        inner = [(0, top), (end, top), (room, top - (room - end)), (room, 0)]
    elif socket:
        deep = min(9.0, high * 0.55)
        inner = [(0, deep), (socket, deep), (socket, 0)]
    else:
        inner = [(0, 0)]
    return [
        lathe(name, color, [*inner, *line.tolist()], 96),
        *dots(line, 'Dots', dot, usual_dots(radius, few)),
    ]


def stem(radius, high, color, peg=0.0, name='Stem'):
    """A stem that stands upright. `peg`: radius of the cap's socket that its upper end fits into."""
    line = curve(
        [(radius * 1.35, 0), (radius * 1.1, high * 0.25), (radius * 0.95, high * 0.7), (radius * 1.1, high)],
        8,
    ).tolist()
    end = [(peg - FIT, high), (peg - FIT, high + 5), (0, high + 5)] if peg else [(0, high)]
    return [lathe(name, color, [(0, 0), *line, *end], 48)]


def toadstool(radius, high, color, trunk=CREAM, apart=0, name='Cap', share=0.3):
    """A toadstool that is `high` mm in total. `apart`: as it prints, with the cap next to the stem."""
    r, top = radius * share, radius * 0.72
    hat = cap(radius, top, color, trunk, name, socket=r * 0.7)
    leg = stem(r, high - top, trunk, r * 0.7)
    return moved(hat, radius + r * 1.4 + 4) + leg if apart else moved(hat, 0, 0, high - top) + leg


def arch(wide, high):
    """The outline of a door with a round top. Its foot is at y = 0; `high` is its total height."""
    return union(
        move(rect(wide, high - wide / 2), 0, (high - wide / 2) / 2),
        move(circle(wide / 2), 0, high - wide / 2),
    )


def door(wide, high, color, frame=BROWN, thick=2.4, border=0.15, z=0.0):
    """Returns the flat layers (see cake.py) of a plank door in its frame, and their colors."""
    leaf = arch(wide, high)
    b = wide * border
    casing = inter(diff(offset(leaf, b), leaf), move(rect(9 * wide, 9 * high), 0, 4.5 * high))
    gaps = union(*[move(rect(max(0.6, wide * 0.035), 3 * high), x * wide, high) for x in (-0.25, 0, 0.25)])
    knob = move(circle(max(1, wide * 0.07)), wide * 0.32, high * 0.42)
    layers = [
        (casing, z, z + thick * 1.25, 'Frame', {'top': min(0.6, b * 0.3)}),
        (leaf, z, z + thick * 0.8, 'Door'),
        (inter(gaps, offset(leaf, -0.4)), z + thick * 0.45, z + thick * 3, None),
        (knob, z + thick * 0.8, z + thick * 1.6, 'Knob', {'top': 0.4}),
    ]
    return layers, {'Frame': frame, 'Door': color, 'Knob': MUSTARD}


def window(radius, frame=BROWN, pane=MUSTARD, square=False, thick=2.0, y=0.0):
    """A small window with a cross, lying flat. Use it with `stick` or `stand`."""
    hole = move(rect(2 * radius, 2.2 * radius, 0.4) if square else circle(radius), 0, y)
    bar = max(0.9, radius * 0.2)
    cross = inter(move(union(rect(bar, 9 * radius), rect(9 * radius, bar)), 0, y), hole)
    return cake(
        [
            (diff(offset(hole, bar * 1.3), hole), 0, thick, 'Frame', {'top': 0.4}),
            (hole, 0, thick * 0.6, 'Pane'),
            (cross, thick * 0.6, thick * 0.9, 'Frame'),
        ],
        {'Frame': frame, 'Pane': pane},
    )


def round_wall(color, inner, high, panes=(), thick=3.0, z=3.0):
    """The wall of a round house. `inner(z)`: inner radius at a height; `panes`: (angle, height, radius) of
    each window. The wall is open behind the windows, so that a light shines through them."""
    mean = inner(high / 2)
    holes = union(*[move(circle(r - 0.5), np.radians(a + 90) * mean, y) for a, y, r in panes])
    around = move(rect(2 * np.pi * mean, high), 0, high / 2)
    layers = [(around, 0, thick, 'Walls'), (holes, -1, 99, None)]
    return wrapped(layers, {'Walls': color}, (mean, lambda _, h: inner(h - z)), z)


def blossom(radius, color, middle=MUSTARD, petals=6):
    """A small round flower that lies flat around (0, 0, 0)."""
    out = [
        ball('Flower', color, (0, 0, 0), (radius * 0.42, radius * 0.3, radius * 0.2), 14)
        .moved(radius * 0.58)
        .turned('z', 360 * i / petals)
        for i in range(petals)
    ]
    return out + [
        ball('Middle', middle, (0, 0, radius * 0.08), (radius * 0.3, radius * 0.3, radius * 0.24), 14)
    ]


def vine(path, color, leaf=3.0, every=7.0, thick=0.9):
    path = np.asarray(path, float)
    out = [tube('Vine', color, path, thick, 10)]
    far = np.concatenate([[0], np.cumsum(np.linalg.norm(np.diff(path, axis=0), axis=1))])
    for i, s in enumerate(np.arange(every * 0.5, far[-1], every)):
        at = [np.interp(s, far, path[:, k]) for k in range(3)]
        side = 1 if i % 2 else -1
        out.append(
            ball('Vine', color, (0, 0, 0), (leaf, leaf * 0.3, leaf * 0.6), 12)
            .turned('y', side * 35)
            .moved(at[0] + side * leaf * 0.7, at[1] - 0.6, at[2])
        )
    return out


def gable(wide, high, roof):
    """The end wall of a house, with its foot at y = 0. `high`: up to the eaves; `roof`: height of the gable
    above them."""
    return polygon([(-wide / 2, 0), (wide / 2, 0), (wide / 2, high), (0, high + roof), (-wide / 2, high)])


def grass(region, color, high=4.0, name='Garden'):
    return cake([(region, 0, high, name, {'top': min(2, high / 2), 'foot': 0.4})], {name: color})
