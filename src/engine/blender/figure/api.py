"""Figures as parts of the open model."""

import numpy as np


def follow_how(fig, how, P):
    """Bones and weights of a bit's points."""
    if how == 'cloth':
        return fig.weights(P)
    if how == 'skirt':
        # Hips above, both thighs below, blended from side to side so that the cloth doesn't tear.
        hip, knee = fig.L[0][2], fig.L[1][2]
        down = np.clip((hip + 4 - P[:, 2]) / (hip + 4 - knee), 0, 1) * 0.85
        side = 0.5 + 0.5 * np.clip(P[:, 0] / (fig.L[0][0] * 1.6), -1, 1)
        side = side * side * (3 - 2 * side)
        return ['hips', 'leg_l', 'leg_r'], np.stack([1 - down, down * side, down * (1 - side)], 1)
    if how == 'cape':
        t = np.clip((fig.A[0][2] - P[:, 2]) / 40, 0, 1)[:, None]
        return ['chest', 'hips'], np.concatenate([1 - t, t], 1)
    return [how], np.ones((len(P), 1))
