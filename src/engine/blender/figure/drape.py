"""Skirts lie on the lap: cloth that the legs would come through is pushed out of them, to the front or to the back."""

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
