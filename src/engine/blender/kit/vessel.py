"""Pots, bowls and trays that several families of designs share.

pot = planter('Pot', p.color, [(30, 0), (42, 40), (38, 80)], drain=True)
tray = dish('Tray', p.color, rect(120, 80, 12), 18, flare=5)
"""

import numpy as np

from .body import Body
from .cake import cake
from .heal import healed
from .outline import circle
from .plane import loops
from .solid import cup, grid, lathe, loft, pull
from .work import area, move


def planter(name, color, line, wall=3.0, drain=True, mod=None, sides=120, floor=3.0):
    """A round pot. `line`: its outer (r, z) points; `drain`: makes drainage holes in its floor."""
    if not drain:
        return [lathe(name, color, cup(line, wall, floor), sides, mod)]
    r = line[0][0] - wall * 0.6
    holes = [
        move(circle(r * 0.09 + 0.8), r * 0.55 * np.cos(a), r * 0.55 * np.sin(a))
        for a in np.arange(5) * np.pi * 0.4
    ]
    z = line[0][1]
    base = cake([(circle(r), z, z + floor, name), *[(h, z - 1, z + 20, None) for h in holes]], {name: color})
    return [lathe(name, color, cup(line, wall, 0), sides, mod), *base]


def dish(name, color, region, high, flare=4.0, wall=2.4, floor=2.4, radial=False):
    """A tray of any outline whose wall leans outwards by `flare` mm. Its corners need a radius larger than
    `wall`.

    `radial`: scales the outline from its middle instead. Use it for petals, shells and scalloped edges, because the wall
    would fold in their narrow notches.
    """
    at = lambda z: flare * z / high
    steps = [
        (-0.5, 0),
        (at(0.5), 0.5),
        (at(high - 0.6), high - 0.6),
        (flare - 0.5, high),
        (flare - wall + 0.5, high),
    ]
    steps += [(at(high - 0.6) - wall, high - 0.6), (at(floor) - wall, floor)]
    if not radial:
        return pull(name, color, region, steps)
    line = max(loops(region), key=lambda a: abs(area([a])))
    # Use the median radius. With the largest one, the wall would get too thin at the notches, which are
    # nearest to the middle.
    r = np.median(np.hypot(*line.T))
    return loft(
        name, color, [np.column_stack([line * (r + by) / r, np.full(len(line), z)]) for by, z in steps]
    )


def gem(name, color, line, sides=8, wall=4.0, floor=3.0):
    """A pot with triangular facets like a cut stone. `line`: its outer (r, z) points, one for each row of
    corners."""
    inner = [(r - wall * 1.1, z) for r, z in line[1:]]
    rows = [
        (0.01, line[0][1]),
        *line,
        *inner[::-1],
        (line[0][0] - wall, line[0][1] + floor),
        (0.01, line[0][1] + floor),
    ]
    n = len(line)
    turns = [0, *range(n), *range(n - 1, 0, -1), 0, 0]
    a = np.arange(sides) * 2 * np.pi / sides
    rings = [
        np.column_stack(
            [r * np.cos(a - k * np.pi / sides), r * np.sin(a - k * np.pi / sides), np.full(sides, z)]
        )
        for (r, z), k in zip(rows, turns)
    ]
    # Shrink the two rings near the axis to points.
    points = np.concatenate(rings)
    points[np.hypot(points[:, 0], points[:, 1]) < 0.02, :2] = 0
    f = grid(len(rows), sides, False)
    body = Body(name, color, *healed(points, np.concatenate([f[:, [0, 1, 2]], f[:, [0, 2, 3]]])))
    if body.volume() < 0:
        body.faces = body.faces[:, ::-1]
    return body
