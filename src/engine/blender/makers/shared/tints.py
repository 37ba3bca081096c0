"""Compares colors, names them and merges similar ones."""

import numpy as np
from scene import colors

NAMES = {
    'White': '#f5f5f3',
    'Light gray': '#c8c8c8',
    'Gray': '#8a8a8a',
    'Dark gray': '#4a4a4a',
    'Black': '#161616',
    'Cream': '#f1e6d0',
    'Beige': '#d8c3a0',
    'Brown': '#6f4526',
    'Red': '#d02a24',
    'Dark red': '#7c1a1a',
    'Orange': '#f28a1d',
    'Yellow': '#f6cf34',
    'Gold': '#c99b35',
    'Lime': '#9ccc3c',
    'Green': '#2f8f46',
    'Dark green': '#1f5132',
    'Teal': '#1f8683',
    'Sky blue': '#7fc1ea',
    'Blue': '#2459c4',
    'Navy': '#1c2a5a',
    'Purple': '#7442b0',
    'Lilac': '#b79be0',
    'Pink': '#f19bb5',
    'Magenta': '#cf2d84',
    'Skin': '#eebd98',
}


def rgb(color):
    return np.array([int(color[i : i + 2], 16) for i in (1, 3, 5)]) / 255


def bright(color):
    """Returns the brightness as the eye sees it, from 0 to 1."""
    return float(rgb(color) @ (0.299, 0.587, 0.114))


def apart(a, b):
    """Returns how different two colors look: 0 for the same color, about 1 for black and white."""
    return float(np.sqrt((((rgb(a) - rgb(b)) ** 2) * (0.3, 0.5, 0.2)).sum()))


def named(color):
    """Returns the name of the most similar color. Hue counts the most: for a soft olive, the owner looks for
    a green spool, although gray may be closer."""
    wanted = hue(color)
    return min(NAMES, key=lambda n: np.linalg.norm((hue(NAMES[n]) - wanted) * (1, 3, 3)))


def hue(color):
    """Returns lightness, green to red, and blue to yellow. Equal steps look alike (Oklab)."""
    light = colors.linear(color)
    cones = np.cbrt(
        np.array([(0.4122, 0.5363, 0.0514), (0.2119, 0.6807, 0.1074), (0.0883, 0.2817, 0.63)]) @ light
    )
    return np.array([(0.2105, 0.7936, -0.0041), (1.978, -2.4286, 0.4506), (0.0259, 0.7828, -0.8087)]) @ cones


def grouped(weights, near, most):
    """Returns {color: the color that replaces it}. The most common colors stay, and others within `near` join
    them. At most `most` are left, chosen so that no common color changes a lot."""
    most = max(1, int(most))
    left = sorted(weights, key=lambda c: -weights[c])
    heads = []
    for c in left:
        if not near or all(apart(c, h) > near for h in heads):
            heads.append(c)
    if len(heads) > most:
        far = dict.fromkeys(heads, np.inf)
        heads = heads[:1]
        while len(heads) < most:
            far = {c: min(away, apart(c, heads[-1])) for c, away in far.items()}
            heads.append(max(far, key=lambda c: far[c] * weights[c] ** 0.5))
    return {c: c if c in heads else min(heads, key=lambda h: apart(h, c)) for c in left}
