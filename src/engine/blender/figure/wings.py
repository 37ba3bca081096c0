"""Wings as thin closed sheets with strong edges. Only the left wing is drawn. `root`: where it grows from the back."""

import numpy as np

from . import solid
from .field import smooth_curve, unit


def bat(root, span, skin, bone, bones=4, droop=0.0, torn=False, claw=None, back=0.5, thick=1.4):
    """A bat's wing: an arm, its fingers, and the skin between them."""
    root = np.asarray(root, float)
    way = lambda x, z: root + span * np.array([x, back * (0.25 + 0.5 * x), z])
    wrist = way(0.42, 0.62)
    tips = [way(1.18, 0.72 - droop), way(1.12, 0.12 - droop), way(0.80, -0.28 - droop), way(0.44, -0.42)][
        : max(bones, 2)
    ]
    tips.append(way(0.06, -0.28))
    r = span * 0.045
    out = [
        (
            bone,
            solid.sweep(
                [root - (0, 1.5, 0), way(0.2, 0.38), wrist], (r * 1.5, r * 1.2, r * 1.15), 12, smooth=14
            ),
            'chest',
        )
    ]
    out.append((bone, solid.ball(wrist, r * 1.25, 12), 'chest'))
    bow = np.array([0, 0.05 * span, 0.05 * span])
    for t in tips[:-1]:
        out.append(
            (
                bone,
                solid.sweep([wrist, (wrist + t) / 2 + bow, t], (r * 0.95, r * 0.75, r * 0.28), 10, smooth=14),
                'chest',
            )
        )
    if claw:
        out.append(
            (
                claw,
                solid.sweep(
                    [wrist, wrist + (r * 1.2, -r * 0.6, r * 2.4), wrist + (r * 3, -r * 1.6, r * 3.8)],
                    (r * 0.9, r * 0.6, 0.25),
                    10,
                    smooth=10,
                ),
                'chest',
            )
        )
    # The skin follows the bowed fingers.
    n = 11
    rays = [
        wrist
        + (t - wrist) * np.linspace(0.04, 1, n)[:, None]
        + bow * (4 * np.linspace(0, 1, n) * (1 - np.linspace(0, 1, n)))[:, None] * 0.9
        for t in tips[:-1]
    ]
    arm = smooth_curve([wrist, way(0.2, 0.3), root - (0, 0, 0.02 * span), tips[-1]], n)
    rays.append(arm * 0.97 + wrist * 0.03)
    for i, (a, b) in enumerate(zip(rays, rays[1:])):
        m = 9
        u = np.linspace(0, 1, m)[:, None, None]
        G = a[None] * (1 - u) + b[None] * u
        t = np.linspace(0, 1, n)[None, :, None]
        hang = 4 * u * (1 - u) * t
        if torn:
            hang = hang + 0.35 * np.abs(np.sin(np.pi * 3 * u)) * t**3
        G = G + (wrist - G) * 0.20 * hang
        out.append((skin, solid.sheet(G, np.full((m, n), thick)), 'chest'))
    return out


def feather(a, b, wide, up, flat=0.22, curve=0.0):
    """A rounded feather from a to b, with a keel along it."""
    a, b = np.asarray(a, float), np.asarray(b, float)
    side = np.cross(unit(b - a), up)
    p = [a, a + (b - a) * 0.35 + side * curve * 0.6, a + (b - a) * 0.75 + side * curve, b]
    t = np.linspace(0, 2 * np.pi, 14, endpoint=False)
    shape = np.stack([np.cos(t), np.sin(t) * (1 + 0.9 * np.exp(-((np.cos(t) / 0.25) ** 2)))], 1)
    return solid.sweep(
        p,
        (wide * 0.45, wide * 0.85, wide, wide * 0.9, wide * 0.25),
        14,
        up=up,
        flat=flat,
        smooth=14,
        shape=shape,
    )
