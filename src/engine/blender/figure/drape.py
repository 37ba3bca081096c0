"""Skirts lie on the lap, capes over what is behind: cloth that something would come through is pushed out of it."""

import numpy as np

ROOM = 2.4
"""Between skin and cloth"""
SQUEEZED = 0.8
"""What lies behind each other in a leg lies within this outside it"""


def draped(fig, moves, names, W, rest, P):
    """Posed points of a skirt, moved out of both thighs and shins."""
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
            # From one leg to the other it hangs through only a little.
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
"""Of the grid on which a cape is compared with what it hangs over, in millimetres"""
OVER = 9
"""How far above the shoulders' joints it begins to hang"""
SLANT = 0.9
"""How steeply it falls off beside what holds it up"""


def hung(shoulder, P, others):
    """Posed points of a cape that hangs from the shoulders, behind all `others`. Above what pushes it back it is stretched, below it
    hangs straight down."""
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
    # In front of the shoulders it lies on the chest.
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
