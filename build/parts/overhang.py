"""Finds parts that would be printed in midair. The design is divided into small cubes, and each layer is
compared with the one below."""

from itertools import product

import numpy as np
from cubes import cubes, reached
from kit.body import Body, shells
from pieces import Groups

STEP = 0.5
# How many cubes a layer may extend beyond the one below. This is a little more than 45 degrees, which printers
# can do.
REACH = 2
# The longest gap in mm that a printer can bridge between two supported places.
BRIDGE = 40.0
# Areas in midair, in mm². Less than SOME in one layer isn't noticeable. More than WORST in one layer fails, and
# so does more than MOST in all layers together.
SOME, WORST, MOST = 40, 100, 220
# The volume in mm³ up to which a piece may start in midair if it is connected higher up. Such a small piece droops
# a little and then joins the rest.
LUMP = 150


def grown(a, by):
    """Extends a shape by this many cubes in each direction of its layer."""
    for _ in range(by):
        a = a.copy()
        a[..., 1:] |= a[..., :-1].copy()
        a[..., :-1] |= a[..., 1:].copy()
        a[:, 1:] |= a[:, :-1].copy()
        a[:, :-1] |= a[:, 1:].copy()
    return a


def bridged(free, held, slope):
    """Returns the free cubes that a printer can bridge, because they are on a line with both ends supported.
    The line moves `slope` cubes sideways from row to row."""
    layers, rows, columns = free.shape
    aside = np.round(np.arange(rows) * slope).astype(int)
    i, j = np.arange(rows)[:, None], np.arange(columns)[None] + (aside - aside.min())[:, None]

    def lines(a):
        out = np.zeros((layers, np.ptp(aside) + columns, rows + 2), bool)
        out[:, j, i + 1] = a
        return out

    shape = (layers, np.ptp(aside) + columns, rows + 2)
    free, held = lines(free).ravel(), lines(held).ravel()
    turns = np.diff(free.astype(np.int8), prepend=0)
    start, end = np.nonzero(turns == 1)[0], np.nonzero(turns == -1)[0]
    good = held[start - 1] & held[end] & ((end - start) * np.hypot(1, slope) * STEP <= BRIDGE)
    out = np.zeros(len(free), np.int32)
    out[start[good]] += 1
    out[end[good]] -= 1
    return (np.cumsum(out) > 0).reshape(shape)[:, j, i + 1]


def drooping(full, low):
    """Returns the area in midair in mm² for each layer that has any, with a point in the middle of it."""
    first = int(np.argmax(full.any((1, 2))))
    free = full[first + 1 :] & ~grown(full[first:-1], REACH)
    layers = np.nonzero(free.any((1, 2)))[0]
    if not len(layers):
        return []
    free, held = free[layers], full[first + 1 :][layers] & ~free[layers]
    safe = np.zeros_like(free)
    for slope in (0, 0.27, -0.27, 0.58, -0.58, 1, -1):
        safe |= bridged(free, held, slope)
        if abs(slope) < 1:
            safe |= bridged(free.transpose(0, 2, 1), held.transpose(0, 2, 1), slope).transpose(0, 2, 1)
    bad = free & ~grown(safe, 1)
    out = []
    for k in np.nonzero(bad.any((1, 2)))[0]:
        spots = np.argwhere(bad[k])
        y, x = spots[len(spots) // 2]
        out.append((len(spots) * STEP**2, low + np.array((x, y, first + 1 + layers[k])) * STEP))
    return out


def apart(bodies):
    """Splits a design into the groups of bodies that are separate on the plate."""
    solids = [Body('', '', t.reshape(-1, 3), np.arange(3 * len(t)).reshape(-1, 3)) for t in shells(bodies)]
    low, high = (np.array([f(b.points, 0) for b in solids]) for f in (np.min, np.max))
    groups = Groups(len(solids))
    for i in range(len(solids)):
        for j in np.nonzero(((low[i] <= high) & (high[i] >= low))[i:, :2].all(1))[0].tolist():
            groups.join(i, i + j)
    found = groups.all()
    # A body that starts in midair has to be checked together with everything that could support it.
    if any(low[g, 2].min() > low[:, 2].min() + STEP for g in found):
        return [bodies]
    return [[solids[i] for i in g] for g in found]


def hanging(bodies):
    """Returns a fault if the design can't be printed without supports. Separate groups are checked one by
    one, because six pieces droop no more than one does."""
    return next((fault for one in apart(bodies) if (fault := unheld(one))), [])


def begun(full, low):
    """Returns the volume in mm³ and the lowest point of the largest piece that starts in midair."""
    # A piece that starts half a millimeter above the plate still sticks to it.
    first = int(np.argmax(full.any((1, 2)))) + 1
    held = full.copy()
    held[first + 1 :] = reached(full[first + 1 :], full[first:-1])
    # A piece that stands on a loose one is loose, too.
    for k in range(first + 1, len(full)):
        if (held[k - 1] != full[k - 1]).any():
            held[k] = reached(full[k : k + 1], held[k - 1 : k])[0]
    left, largest = {tuple(q) for q in np.argwhere(full & ~held).tolist()}, []
    while left:
        lump = [min(left)]
        left.remove(lump[0])
        for z, y, x in lump:
            near = {(z + a, y + b, x + c) for a, b, c in product((-1, 0, 1), repeat=3)} & left
            left -= near
            lump += near
        largest = max(largest, lump, key=len)
    return len(largest) * STEP**3, largest and low + np.array(largest[0][::-1]) * STEP


def unheld(bodies):
    full, low = cubes(bodies, STEP)
    size, at = begun(full, low)
    if size > LUMP:
        place = 'at ({:.0f}, {:.0f}, {:.0f})'.format(*at)
        return [
            f'begins in the air {place} and is held only higher up: change it or say "supports" in its note'
        ]
    found = drooping(full, low)
    if sum(area for area, _ in found) > WORST:
        # Bridges can run in any direction. A second check with the design turned finds those that are
        # diagonal.
        other = drooping(*cubes([b.turned('z', 23) for b in bodies], STEP))
        found = min(found, other, key=lambda f: sum(area for area, _ in f))
    total, worst = (
        sum(area for area, _ in found if area > SOME),
        max(found, key=lambda f: f[0], default=(0, None)),
    )
    if worst[0] <= WORST and total <= MOST:
        return []
    return [
        f'prints {total:.0f} mm² into the air, most of it at a height of {worst[1][2]:.0f} mm: change it or say "supports" in its note'
    ]
