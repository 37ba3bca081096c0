"""Stone floors, walls, planks and trees for 28 to 32 mm minis on a one-inch grid."""

import numpy as np

from . import outline, work
from .cake import cake
from .colors import BROWN, GREEN, GREY
from .hull import rock
from .place import moved, stand, turned
from .plane import distance, inside
from .solid import block, lathe

INCH = 25.4


def flagstones(wide, high, size=INCH, seed=1, gap=1.1):
    """Returns three regions of uneven stones for a floor. Each is meant for a different height."""
    rng = np.random.default_rng(seed)
    out = ([], [], [])
    nx, ny = max(1, round(wide / size)), max(1, round(high / size))
    sx, sy = wide / nx, high / ny
    for i in range(nx):
        for j in range(ny):
            x0, y0 = i * sx - wide / 2, j * sy - high / 2
            kind = rng.integers(0, 4)
            a, b = rng.uniform(0.36, 0.64, 2)
            cells = (
                [(0, 0, 1, 1)],
                [(0, 0, a, 1), (a, 0, 1, 1)],
                [(0, 0, 1, a), (0, a, b, 1), (b, a, 1, 1)],
                [(0, 0, a, b), (a, 0, 1, b), (0, b, 1, 1)],
            )[kind]
            for u0, v0, u1, v1 in cells:
                w, h = (u1 - u0) * sx - gap, (v1 - v0) * sy - gap
                stone = work.move(
                    outline.rect(w, h, 1.2, 3), x0 + (u0 + u1) / 2 * sx, y0 + (v0 + v1) / 2 * sy
                )
                out[rng.integers(0, 3)].extend(stone)
    return out


def trimmed(stones, form, edge=0.4):
    """Cuts the stones to an outline and rounds their new corners. Stones well inside it stay as they are,
    which saves time."""
    stones = work.loops(stones)
    points = np.concatenate(stones)
    free = inside(points, form) & (distance(points, form, 1.0) > 0.5)
    whole = np.logical_and.reduceat(free, np.cumsum([0] + [len(s) for s in stones[:-1]]))
    cut = [s for s, keep in zip(stones, whole) if not keep]
    return [s for s, keep in zip(stones, whole) if keep] + (
        work.soften(work.inter(cut, form), edge, 0) if cut else []
    )


def floor(wide, high, name, tint, mortar, seed=1, thick=4.0, form=None):
    """A paved piece of ground. `form`: its outline, if it isn't a rectangle."""
    plain = form is None
    form = outline.rect(wide, high) if plain else form
    layers = [(form, 0, thick, 'Mortar', {'foot': 0.3})]
    for i, stones in enumerate(flagstones(wide, high, seed=seed)):
        if stones:
            # Stones on a rectangle need no cutting. For other outlines, keep the stones away from the beveled
            # lower edge.
            stones = stones if plain else trimmed(stones, work.offset(form, -0.5), 0.7)
            layers.append((stones, thick, thick + 0.9 + 0.35 * i, name, {'top': 0.35}))
    return cake(layers, {'Mortar': mortar, name: tint})


def bricks(wide, high, free=None, size=(12.0, 6.4), seed=1, share=1.0):
    """Returns the bricks of a wall, drawn upwards from y = 0. `free`: region without bricks; `share`: share
    of the bricks that are kept."""
    rng = np.random.default_rng(seed)
    out = []
    rows = max(1, round(high / size[1]))
    h = high / rows
    for j in range(rows):
        x = -wide / 2 - (j % 2) * size[0] / 2
        while x < wide / 2 - 0.5:
            w = size[0] * rng.uniform(0.75, 1.25)
            a, b = max(x, -wide / 2), min(x + w, wide / 2)
            if wide / 2 - b < 4:
                b = wide / 2
            if b - a > 2 and rng.random() < share:
                out += work.move(outline.rect(b - a - 0.8, h - 0.8, 0.8, 3), (a + b) / 2, (j + 0.5) * h)
            x = b if b > x else x + w
    return work.diff(out, free) if free else out


def wall(form, wide, high, thick, name, tint, mortar, holes=None, seed=1):
    """An upright brick wall with bricks on both faces, centered on y = 0. `form` and `holes` are drawn
    upright."""
    keep = work.diff(form, holes) if holes else form
    core = cake([(keep, 0, thick - 1.6, 'Mortar')], {'Mortar': mortar})
    out = moved(stand(core), 0, thick / 2 - 0.8)
    inner = work.offset(keep, -0.25)
    plain = not holes and len(form[0]) <= 4
    face = []
    for k in (0, 1):
        if k and plain:
            # Reuse the first face, because both sides are never seen at once.
            out += turned(face, 'z', 180)
            break
        side = work.mirror(inner) if k else inner
        stones = bricks(wide, high, seed=seed + k)
        if not plain:
            stones = trimmed(stones, side)
        face = cake([(stones, 0, 1.3, name, {'top': 0.4})], {name: tint})
        face = moved(stand(face), 0, -thick / 2 + 1.3)
        out += turned(face, 'z', 180) if k else face
    return out


def pine(at, high=60.0, tint=GREEN, seed=0):
    """A fir that prints without supports, because each layer of branches is a cone."""
    r = high * 0.24
    out = [
        lathe('Trunk', BROWN, [(0, 0), (high * 0.07, 0), (high * 0.045, high * 0.24), (0, high * 0.24)], 12)
    ]
    fold = lambda a, q, z: q * (1 + 0.13 * np.cos(9 * a + seed))
    for i in range(4):
        z, s = high * (0.14 + 0.19 * i), 1 - 0.2 * i
        top = z + high * 0.36 * (1 - 0.08 * i)
        out.append(
            lathe(
                'Branches',
                tint,
                [
                    (0, max(0, z - r * s)),
                    (max(0, r * s - z), max(0, z - r * s)),
                    (r * s, z),
                    (r * s * 0.92, z + 1.4),
                    (0.5, top),
                    (0, top),
                ],
                54,
                fold,
                4,
            ).turned('z', 17 * i)
        )
    return moved(out, *at)


def boulders(places, tint=GREY, name='Rocks'):
    """Rocks. `places`: (x, y, size) of each."""
    return [
        rock(name, tint, (s * 1.2, s, s * 0.9), int(x * 7 + y * 3) % 91).moved(x, y, 0) for x, y, s in places
    ]


def crate(size, name, tint, dark, at=(0, 0, 0), turn=0.0):
    """A wooden box with a frame and a diagonal board on each side."""
    out = [block('Wood', dark, size - 1.2, size - 1.2, size - 0.6)]
    frame = work.union(
        work.diff(outline.rect(size, size), outline.rect(size - 0.36 * size, size - 0.36 * size)),
        outline.stroke([(-size * 0.38, -size * 0.38), (size * 0.38, size * 0.38)], size * 0.16),
    )
    frame = work.inter(frame, outline.rect(size - 0.05, size - 0.05))
    for a in (0, 90, 180, 270):
        out += turned(
            stand(cake([(frame, 0, 1.2, name)], {name: tint}), 0, -size / 2 + 1.2, size / 2), 'z', a
        )
    out += cake([(frame, size - 1.2, size, name)], {name: tint})
    return moved(turned(out, 'z', turn), *at)


def barrel(r, high, wood, iron, at=(0, 0, 0)):
    line = [(r * 0.8, 0), (r * 0.96, high * 0.25), (r, high * 0.5), (r * 0.96, high * 0.75), (r * 0.8, high)]
    at_z = lambda z: np.interp(z, [q[1] for q in line], [q[0] for q in line])
    out = [
        lathe(
            'Wood',
            wood,
            [(0, 0), *line, (r * 0.68, high), (r * 0.68, high - 0.8), (0, high - 0.8)],
            48,
            lambda a, q, z: q - 0.3 * (np.cos(12 * a) > 0.82),
        )
    ]
    for z in (0.16, 0.36, 0.64, 0.84):
        z *= high
        out.append(
            lathe(
                'Iron',
                iron,
                [
                    (at_z(z) - 1, z - 0.9),
                    (at_z(z) + 0.35, z - 0.6),
                    (at_z(z) + 0.35, z + 0.6),
                    (at_z(z) - 1, z + 0.9),
                ],
                48,
            )
        )
    return moved(out, *at)
