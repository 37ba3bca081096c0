"""Checks that texts are visible on prints in one color. An inlay that is flush with the surface would be
invisible."""

from contextlib import contextmanager, suppress

import numpy as np
from kit.glyphs import FONTS, font
from kit.outline import rect
from kit.work import move
from parts import registry
from pieces import Solid
from wire import Refused

# How deep or high letters must be, in mm. These are two layers. Less isn't visible among the printer's own lines.
DEEP = 0.4
SPOTS = 2500
ENOUGH = 4
PAIRS = ('Aa', 'Bb'), ('3', '4')
WORDS = ('Ava', 'Zoe')


def blank(part, usual):
    """Returns a fault for each text setting that is only visible with a second color."""
    return [
        f'{row["key"]} is flush: a print in one color has nothing of it'
        for row in part.settings
        if row['type'] == 'text' and not any(seen(a, b) for a, b in told_apart(part.id, usual, row))
    ]


def told_apart(part_id, usual, row):
    """Returns pairs of the same design, each with two different texts that have the same outline. If the
    design doesn't use normal letters (as with braille), returns one pair with two words."""
    build = lambda word: registry.build(part_id, {**usual, row['key']: word[: row['max']]})
    pairs = []
    for one, other in PAIRS:
        with stamps(one, other), suppress(Refused):
            pairs.append((build(one[0] * 3), build(other[0] * 3)))
    points = lambda bodies: np.concatenate([b.points for b in bodies])
    pairs = [(a, b) for a, b in pairs if not np.array_equal(points(a), points(b))]
    return pairs or [tuple(map(build, WORDS))]


@contextmanager
def stamps(one, other):
    """Replaces letters with blocks that have a window, either high or low. Their outline is the same, so only
    shapes that show the letters themselves differ."""
    faces = [font(name) for name in FONTS]
    usual = [(f.outline, f.advance, f.kern) for f in faces]
    for f in faces:
        window(f, {f.chars[ord(c)]: up for chars, up in ((one, 0.72), (other, 0.28)) for c in chars})
    try:
        yield
    finally:
        for f, own in zip(faces, usual):
            f.outline, f.advance, f.kern = own


def window(f, own):
    outline, advance, kern, high = f.outline, f.advance, f.kern, f.capital
    block = move(rect(0.7 * high, high), 0.45 * high, 0.5 * high)
    hole = lambda up: move(rect(0.36 * high, 0.3 * high), 0.45 * high, up * high)[0][::-1]
    f.outline = lambda g: [*block, hole(own[g])] if g in own else outline(g)
    f.advance = lambda g: 0.9 * high if g in own else advance(g)
    f.kern = lambda a, b: 0 if a in own or b in own else kern(a, b)


class Whole:
    def __init__(self, bodies):
        self.corners = np.concatenate([b.points[b.triangles()] for b in bodies])
        # The solids are kept separate, because a ray could miss a wall that two of them share.
        self.solids = [Solid(b.points[b.triangles()]) for b in bodies]

    def holds(self, point):
        return any(s.holds(point) for s in self.solids if (s.low < point).all() and (s.high > point).all())


def seen(a, b):
    """Whether a ball of diameter DEEP fits into the space where the two prints differ."""
    a, b = Whole(a), Whole(b)
    return beyond(a, b) or beyond(b, a)


def beyond(a, b):
    known = {tuple(c) for c in np.round(b.corners.mean(1), 2).tolist()}
    new = [tuple(c) not in known for c in np.round(a.corners.mean(1), 2).tolist()]
    corners = a.corners[new]
    cross = np.cross(corners[:, 1] - corners[:, 0], corners[:, 2] - corners[:, 0])
    size = np.linalg.norm(cross, axis=1)
    corners, cross, size = corners[size > 1e-4], cross[size > 1e-4], size[size > 1e-4]
    if not len(size):
        return False
    rng = np.random.default_rng(5)
    chosen = rng.choice(len(size), SPOTS, p=np.sqrt(size) / np.sqrt(size).sum())
    share = rng.dirichlet((1, 1, 1), SPOTS)
    r = DEEP / 2
    middles = (corners[chosen] * share[:, :, None]).sum(1) - cross[chosen] / size[chosen][:, None] * r * 1.01
    ball = np.concatenate([np.zeros((1, 3)), np.eye(3) * r * 0.95, np.eye(3) * -r * 0.95])
    found = 0
    for p in middles:
        if all(not b.holds(q) and a.holds(q) for q in (p + ball).tolist()):
            found += 1
            if found >= ENOUGH:
                return True
    return False
