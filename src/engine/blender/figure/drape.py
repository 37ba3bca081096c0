"""Keeps cloth outside of the body when a figure is posed. Skirts lie on the lap, and capes over what is behind.
Belts are pulled tight."""

import numpy as np

ROOM = 2.4
"""Distance between skin and cloth in mm."""
SQUEEZED = 0.8
"""Skirt points inside a leg are pushed out into a layer of this thickness, in mm, and keep their order in it."""


def draped(fig, moves, names, W, rest, P):
    """Moves the posed points of a skirt out of both thighs and shins."""
    legs = [i for i, n in enumerate(names) if n[:-2] in ('leg', 'shin')]
    loose = np.clip(W[:, legs].sum(1) / 0.4, 0, 1)
    thick = np.asarray(fig.spec['legr'], float)
    out = P
    for side, x in (('_l', 1), ('_r', -1)):
        for i, bone in enumerate(('leg', 'shin')):
            R, t = moves[bone + side]
            a, b = fig.L[i] * (x, 1, 1), fig.L[i + 1] * (x, 1, 1)
            q = (out - t) @ R
            u = (a[2] - q[:, 2]) / (a[2] - b[2])
            off = q - (a + (b - a) * u[:, None])
            r = np.interp(i + u, np.linspace(0, 2, 5), thick) + ROOM
            half = np.sqrt(np.maximum(r**2 - off[:, 0] ** 2, 0))
            # Between the legs the skirt sags only a little.
            between = (off[:, 0] * x < 0) & (off[:, 0] * x > -2 * r)
            half = np.where(between, np.maximum(half, 0.6 * r), half)
            front = np.where(rest[:, 1] < a[1], -1.0, 1.0)
            behind = half - front * off[:, 1]
            wrong = (behind > 0) & (half > 0) & (u > 0) & (u < 1.08)
            y = front * (half - SQUEEZED * (1 - np.exp(-np.maximum(behind, 0) / r)))
            push = np.where(wrong, (y - off[:, 1]) * loose * np.clip(u / 0.2, 0, 1), 0)
            out = out + push[:, None] * R[:, 1]
    return out


CELL = 2.0
"""Size in mm of the grid cells in which a cape is compared with what it hangs over."""
OVER = 9
"""Height in mm above the shoulder joints at which a cape begins to hang."""
SLANT = 0.9
"""How steeply a cape falls back to the sides of something that pushes it out, in mm per mm."""


def hung(shoulder, P, others):
    """Moves the posed points of a cape behind all `others`. It hangs from the shoulders. Above a place that pushes
    it back, it is stretched. Below that place, it hangs straight down."""
    low, high = P[:, [0, 2]].min(0) - 2 * CELL, P[:, [0, 2]].max(0) + 2 * CELL
    size = np.ceil((high - low) / CELL).astype(int) + 1
    back = np.full(size, -np.inf)
    Q = others[(np.abs(others[:, [0, 2]] - (low + high) / 2) < (high - low) / 2 - CELL).all(1)]
    x, z = np.round((Q[:, [0, 2]] - low) / CELL).astype(int).T
    for i in (-1, 0, 1):
        for k in (-1, 0, 1):
            np.maximum.at(back, (x + i, z + k), Q[:, 1])
    at = (P[:, [0, 2]] - low) / CELL
    x, z = np.round(at).astype(int).T
    push = np.zeros(size)
    # Only push back what is behind the shoulders. In front of them, the cape lies on the chest.
    behind = P[:, 1] > shoulder[1] + 2
    np.maximum.at(push, (x[behind], z[behind]), (back[x, z] + ROOM - P[:, 1])[behind])
    top = shoulder[2] + OVER
    height = low[1] + np.arange(size[1]) * CELL
    push[:, height > top - CELL] = 0
    if not push.any():
        return P
    hang = np.clip(top - height, 0, None)
    push = np.max(push[:, :, None] * np.minimum(1, hang / np.maximum(hang[:, None], CELL)), 1)
    columns = np.arange(size[0]) * CELL
    beside = SLANT * np.abs(columns[:, None] - columns)
    push = np.max(np.maximum(push[:, None] - beside[:, :, None], 0), 0)
    i, k = np.floor(at).astype(int).T
    u, v = (at - np.floor(at)).T
    far = (push[i, k] * (1 - u) + push[i + 1, k] * u) * (1 - v) + (
        push[i, k + 1] * (1 - u) + push[i + 1, k + 1] * u
    ) * v
    return P + far[:, None] * (0, 1, 0)


SIDES = 36
"""Number of directions in which a belt is compared with what it goes around."""
SNUG = 0.3
"""How deep a belt lies in the cloth, in mm."""


def girt(hips, P, others):
    """Pulls the posed points of a belt tight around the points of what it goes over. `hips`: how the hips have
    moved."""
    R, t = hips
    q, o = (P - t) @ R, (others - t) @ R
    middle = np.array([0, q[:, 1].mean()])

    def around(p):
        away = p[:, :2] - middle
        # Turn the directions a little, because many points lie exactly on the middle of the body.
        turn = np.arctan2(away[:, 1], away[:, 0]) / (2 * np.pi) + 0.01
        return turn * SIDES % SIDES, np.hypot(*away.T)

    (at, wide), (side, far) = around(q), around(o)
    k, i = at.astype(int) % SIDES, side.astype(int) % SIDES
    inner = np.full(SIDES, np.inf)
    np.minimum.at(inner, k, wide)
    low, high = np.full(SIDES, np.inf), np.full(SIDES, -np.inf)
    np.minimum.at(low, k, q[:, 2])
    np.maximum.at(high, k, q[:, 2])
    # Use only points close to the belt. Those farther out belong to the lap or a hand, those farther in to
    # the other side of the cloth.
    near = np.abs(far - inner[i] + 3) < 5
    height = lambda z, k: (z - low[k]) / np.maximum(high[k] - low[k], 1e-6)
    up, rows = height(o[:, 2], i), []
    for edge in (0, 1):
        # Look at both edges of the belt separately. A body that gets wider below only pushes out the lower edge.
        below = near & (np.abs(up - edge) < 0.5)
        skin = np.full(SIDES, -np.inf)
        np.maximum.at(skin, i[below], far[below])
        known = np.flatnonzero(np.isfinite(skin) & np.isfinite(inner))
        if not len(known):
            return P
        pull = np.interp(np.arange(SIDES), known, (skin - inner)[known] - SNUG, period=SIDES)
        for _ in range(2):
            pull = (np.roll(pull, 1) + 2 * pull + np.roll(pull, -1)) / 4
        rows.append(np.interp(at, np.arange(SIDES) + 0.5, pull, period=SIDES))
    u = np.clip(height(q[:, 2], k), 0, 1)
    by = (rows[0] * (1 - u) + rows[1] * u) / np.maximum(wide, 1)
    return P + np.column_stack([(q[:, :2] - middle) * by[:, None], 0 * by]) @ R.T
