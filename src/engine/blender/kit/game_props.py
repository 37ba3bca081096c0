"""Things on a gaming table, for pictures. The outlines of pawns and dice are useful for parts too."""

import numpy as np

from .cake import cake
from .colors import CREAM, MOSS, MUSTARD, NIGHT, RED, TEAL
from .hull import faceted
from .outline import blob, circle, ngon, rect
from .place import moved, stand, turned
from .text import text
from .work import fit, union


def d20(at=(0, 0, 0), tint=RED, r=11.0):
    """A twenty-sided die that shows its 20."""
    die = faceted(20, r, 'Die', tint).turned('z', 18)
    top = die.points[:, 2].max()
    return [
        die.moved(*at),
        *moved(
            cake([(text('20', r * 0.42, 'montserrat'), 0, 0.3, 'Pip')], {'Pip': CREAM}),
            at[0],
            at[1],
            at[2] + top - 0.1,
        ),
    ]


def meeple(high=16.0):
    """The outline of a wooden pawn."""
    right = [(0, 6), (2.4, 3.6), (6.8, 1.4), (7.4, -0.8), (3.6, -1.6), (6.2, -7, 1), (1.6, -7, 1), (0, -4.4)]
    left = [(-x, *more) for x, *more in right[-2:0:-1]]
    return fit(union(blob(right + left), [c + (0, 5.4) for c in circle(2.9)]), 99, high)


def pawn(at, tint=RED, high=16.0, turn=0.0, lying=False):
    figure = cake([(meeple(high), 0, 8, 'Pawn', {'top': 0.6})], {'Pawn': tint})
    figure = figure if lying else moved(stand(figure), 0, 4, high / 2)
    return moved(turned(figure, 'z', turn), *at)


def tokens(at, tint=MUSTARD, r=9.0, count=5, sides=0):
    """A slightly untidy pile of tokens."""
    rng = np.random.default_rng(int(r * 10) + count)
    out = []
    for i in range(count):
        shape = ngon(sides, r) if sides else circle(r, 32)
        token = cake([(shape, 0, 2.1, 'Token', {'top': 0.4})], {'Token': tint})
        out += moved(
            turned(token, 'z', rng.uniform(-9, 9) if sides else 0),
            at[0] + rng.uniform(-0.5, 0.5),
            at[1] + rng.uniform(-0.5, 0.5),
            at[2] + i * 2.2,
        )
    return out


def deck(at=(0, 0, 0), thick=18.0, tint=NIGHT, wide=63.0, high=88.0, up=False):
    """A deck of cards that lies face down. `up`: it stands upright instead, with the backs to the front."""
    cards = cake(
        [
            (rect(wide, high, 3), 0, thick, 'Cards'),
            (rect(wide, high, 3), thick - 0.4, thick, 'Back'),
            (rect(wide - 8, high - 8, 2), thick, thick + 0.2, 'Line'),
            (rect(wide - 11, high - 11, 2), thick, thick + 0.2, 'Back'),
            (ngon(4, wide * 0.22, flat=False), thick + 0.0, thick + 0.3, 'Line'),
        ],
        {'Cards': '#f7f3ea', 'Back': tint, 'Line': MUSTARD},
    )
    return moved(moved(stand(cards), 0, thick / 2, high / 2) if up else cards, *at)


def table_mix(places, z=0.0):
    """Puts a different small thing at each place."""
    out = []
    for i, (x, y) in enumerate(places):
        tint = (RED, MUSTARD, TEAL, MOSS, NIGHT, CREAM)[i % 6]
        out += (tokens((x, y, z), tint, 8, 4), pawn((x, y, z), tint), tokens((x, y, z), tint, 8, 3, 6))[i % 3]
    return out
