"""Adds raised or engraved text to one side of a model. The text follows the model's surface."""

import numpy as np
from edit.whole import settle
from kit.cake import cake
from kit.text import text
from kit.work import size
from mathutils import Vector
from parts.settings import meant
from scene import parts, refine, solid, surface
from scene.mend import closed
from wire import Refused

from .shared import pieces
from .shared.answer import form_values, model, skipped_characters, surface_of, no_letters
from .shared.inspect import tree_of

SIDES = {
    # for each side: the direction out of the model, and the direction that is up when you look at it
    'front': ((0, -1, 0), (0, 0, 1)),
    'back': ((0, 1, 0), (0, 0, 1)),
    'left': ((-1, 0, 0), (0, 0, 1)),
    'right': ((1, 0, 0), (0, 0, 1)),
    'top': ((0, 0, 1), (0, 1, 0)),
    'bottom': ((0, 0, -1), (0, -1, 0)),
}
ROOT = 0.4
"""How deep raised letters reach into the model, in mm"""
WALL = 0.8
"""How much of the wall stays behind engraved letters, in mm: two lines of a common nozzle"""
LOW = 10
"""If the text is more than this below the top, in mm, the owner is told where it is"""
VIEWS = {
    'front': (12, 14),
    'back': (192, 14),
    'left': (-78, 14),
    'right': (102, 14),
    'top': (12, 60),
    'bottom': (12, -50),
}


def run(params, out, say):
    p = form_values(params)
    words = meant({'type': 'text', 'lines': 3}, p.text)
    letters = text(words, p.height, p.font, leading=1.45) if words else []
    if not letters:
        raise no_letters(words, 'Type the text first.')
    chosen = parts.model()
    if not chosen:
        raise Refused("There's nothing printable in that model.")
    say('Placing the text')
    whole, _ = pieces.whole(chosen)
    out_, up = (np.array(v, float) for v in SIDES[p.place])
    right = np.cross(up, out_)
    moved = right * abs(np.ptp(whole.points, 0) @ right) * p.offset_h / 100
    moved = moved + up * abs(np.ptp(whole.points, 0) @ up) * p.offset_v / 100
    whole, middle = written_on(loose(whole), moved, right, up)
    wide, tall = (abs(np.ptp(whole.points, 0) @ axis) for axis in (right, up))
    w, h = size(letters)
    fits = min(1, 0.98 * wide / w, 0.98 * tall / h)
    if not p.offset_h and not p.offset_v:
        middle, fits = roomy(whole, middle, right, up, out_, (wide, tall), (w, h), fits)
    note = ''
    if fits < 1:
        letters = text(words, p.height * fits, p.font, leading=1.45)
        note = f' The letters are {p.height * fits:.1f} mm high, so that they fit on that side.'
    bent = laid(letters, whole, middle, right, up, out_, p)
    if p.style == 'engrave' and (deep := held(bent, whole, out_, p.depth)) < p.depth - 0.05:
        p.depth = deep
        bent = laid(letters, whole, middle, right, up, out_, p)
        note += f' They are {deep:.1f} mm deep, so that the wall behind them holds.'
    if p.place == 'top' and whole.points[:, 2].max() - bent.points[:, 2].max() > LOW:
        # Tell the owner where the text is. Nobody would look for it at the bottom of a deep vase.
        note += ' There is no room for it at the very top, so it stands further down: look from above.'
        note += ' Pick "Front" to read it from the side.'
    if p.style == 'emboss':
        parts.make('Text', bent, [p.color])
        # Put the model on the print bed again, because text on the underside lifts it.
        parts.drop(parts.printed())
        tip = 'The text is a part of its own: print it in a second color.'
    else:
        say('Cutting the letters')
        cut(chosen, bent)
        tip = 'The letters are cut in.'
    name = params.get('model_name') or 'Model'
    line = ' '.join(words.split())
    return model(
        out,
        None,
        f'{name} with "{line}"'[:120],
        tip + note + skipped_characters(words),
        say,
        look='tools',
        shot={'view': VIEWS[p.place], 'floor': p.place != 'bottom'},
    )


def loose(whole):
    return whole.parted(whole.apart())


def written_on(bodies, moved, right, up):
    """Returns the body that gets the text, and the middle for the text. It is the largest body as seen from
    this side, unless the owner has moved the text to another one."""
    box = lambda body: (body.points.min(0), body.points.max(0))
    middle = lambda body: sum(box(body)) / 2
    most = max(bodies, key=lambda body: np.prod([abs(np.ptp(body.points, 0) @ axis) for axis in (right, up)]))
    at = middle(most) + moved

    def away(body):
        off = at - np.clip(at, *box(body))
        return np.hypot(off @ right, off @ up)

    nearest = min(bodies, key=lambda body: (away(body), body is not most))
    return nearest, at if nearest is most else middle(nearest)


class Side:
    """The model as seen straight from one side: a grid of cells around `middle` with the depth of the surface
    in each."""

    def __init__(self, whole, middle, right, up, outward, wide, tall, cell):
        self.middle, self.right, self.up, self.outward, self.cell = middle, right, up, outward, cell
        self.nx, self.ny = (max(1, round(s / cell)) for s in (wide, tall))
        tree, far = tree_of(whole), reach(whole)
        self.depth = np.full((self.ny, self.nx), np.nan)
        for j, i in np.ndindex(self.ny, self.nx):
            hit = tree.ray_cast(Vector(self.at(i + 0.5, j + 0.5) + outward * far), Vector(-outward))
            if hit[0] is not None:
                self.depth[j, i] = far - hit[3]
        self.surface = self.surfaces()

    def at(self, i, j):
        return (
            self.middle + self.right * (i - self.nx / 2) * self.cell + self.up * (j - self.ny / 2) * self.cell
        )

    def surfaces(self):
        """Returns a number for each cell. Cells have the same number if there is no steep step between them.
        So a pot's rim is one surface, and its inside is another."""
        number = np.arange(self.depth.size).reshape(self.depth.shape)
        pairs = []
        for one, two in ((np.s_[:, 1:], np.s_[:, :-1]), (np.s_[1:], np.s_[:-1])):
            # Next to the model, the depth is NaN, which makes this comparison false. So these cells are
            # connected to nothing.
            near = np.abs(self.depth[one] - self.depth[two]) < STEEP * self.cell + EDGE
            pairs.append((number[one][near], number[two][near]))
        a, b = (np.concatenate(p) for p in zip(*pairs))
        return np.where(np.isnan(self.depth), -1, surface.linked(number.size, a, b).reshape(number.shape))

    def ahead(self, wide, tall):
        """Returns how much smaller the text has to be so that all of it faces the viewer. Around a vase, the
        first and the last letters would be stretched along its sides."""
        falls = [np.abs(np.diff(self.depth, axis=axis)) > ASIDE * self.cell for axis in (0, 1)]
        for scale in (1, 0.9, 0.8, 0.7, 0.6):
            w, h = (scale * s / 2 / self.cell for s in (wide, tall))
            j, i = (
                slice(max(0, round(n / 2 - s)), round(n / 2 + s) + 1) for n, s in ((self.ny, h), (self.nx, w))
            )
            if sum(fall[j, i].mean() if fall[j, i].size else 0 for fall in falls) < 0.03:
                return scale
        return 1

    def largest(self, most):
        found, cells = np.unique(self.surface[self.surface >= 0], return_counts=True)
        return found[np.argsort(-cells)[:most]]


STEEP, EDGE = 3, 1.5
"""If the depth changes by more than this slope plus this step in mm, another surface begins. Text doesn't
continue there."""


ASIDE = 1.7
"""Surfaces that are steeper than this hardly face the viewer"""


def reach(whole):
    return float(np.linalg.norm(np.ptp(whole.points, axis=0))) + 10


def roomy(whole, middle, right, up, outward, side, letters, fits):
    """Returns the place closest to the side's middle that has room for the text, and the text's scale. For
    example, the middle between a frog and its mushroom is empty. If no place is better, the given one is
    returned."""
    seen = Side(whole, middle, right, up, outward, *side, max(side) / 70)
    cell, nx, ny = seen.cell, seen.nx, seen.ny
    for scale in (fits, *(k * fits for k in (0.8, 0.6, 0.45, 0.3))):
        w, h = (min(n, max(1, round(s * scale / cell))) for n, s in zip((nx, ny), letters))

        def windows(values):
            return np.lib.stride_tricks.sliding_window_view(values, (h, w)).reshape(
                ny - h + 1, nx - w + 1, -1
            )

        missing = windows(np.isnan(seen.depth)).mean(2)
        covered = np.max([windows(seen.surface == k).mean(2) for k in seen.largest(6)], axis=0)
        step = np.ptp(np.nan_to_num(windows(seen.depth), nan=-1e6), axis=2)
        j, i = np.indices(covered.shape)
        away = np.hypot(i + w / 2 - nx / 2, j + h / 2 - ny / 2) * cell
        nearest = away.argmin()
        if scale == fits and missing.flat[nearest] < 0.2 and (covered + missing).flat[nearest] > 0.97:
            return middle, fits * seen.ahead(*(s * fits for s in letters))
        good = (covered > 0.98) & (step < 0.2 * max(letters) * scale + 1.5)
        if good.any():
            j, i = np.unravel_index(np.where(good, away, np.inf).argmin(), good.shape)
            return middle + right * (i + w / 2 - nx / 2) * cell + up * (j + h / 2 - ny / 2) * cell, scale
    return middle, fits


def laid(letters, whole, middle, right, up, outward, p):
    """Returns the letters as a solid. Its bottom and top follow the model's surface."""
    body = cake([(letters, 0, 1, 'Text')], {'Text': p.color})[0]
    step = max(0.7, min(size(letters)) / 14)
    flat = refine.refined(surface_of(body), step if p.conform else 1e9, most=60_000)
    tree = tree_of(whole)
    far = reach(whole)
    xy, which = np.unique(np.round(flat.points[:, :2], 4), axis=0, return_inverse=True)
    start = middle + xy[:, :1] * right + xy[:, 1:] * up
    start = start - outward * ((start - middle) @ outward)[:, None] + outward * far
    depth = np.full(len(xy), np.nan)
    for i, at in enumerate(start):
        hit = tree.ray_cast(Vector(at), Vector(-outward))
        if hit[0] is not None:
            depth[i] = far - hit[3]
    depth[fallen(depth, xy, letters, whole, middle, right, up, outward)] = np.nan
    missed = np.isnan(depth)
    if missed.mean() > 0.35:
        raise Refused(
            "There isn't enough surface there for the text. Move it, make it smaller, or pick another side."
        )
    if missed.any():
        # Beside the model and over its openings, the letters have the same depth as at the closest point on
        # the model.
        known = np.flatnonzero(~missed)
        for i in np.flatnonzero(missed):
            depth[i] = depth[known[np.hypot(*(xy[known] - xy[i]).T).argmin()]]
    # Anything far behind that is visible through a gap doesn't belong to this side.
    front = np.percentile(depth, 90)
    depth = np.maximum(depth, front - max(0.25 * far, 6)) if p.conform else depth
    top, bottom = (
        (depth, depth) if p.conform else (np.full_like(depth, depth.max()), np.full_like(depth, depth.min()))
    )
    if p.style == 'emboss':
        high, low = top + p.depth, bottom - ROOT
    else:
        high, low = top + 1, (bottom if p.conform else top) - p.depth
    which = which.reshape(-1)
    z = np.where(flat.points[:, 2] > 0.5, high[which], low[which])
    part_way = (flat.points[:, 2] > 1e-6) & (flat.points[:, 2] < 1 - 1e-6)
    z = np.where(part_way, low[which] + (high - low)[which] * flat.points[:, 2], z)
    points = middle + flat.points[:, :1] * right + flat.points[:, 1:2] * up + outward * z[:, None]
    return surface.from_triangles(points, flat.triangles()[0])


def fallen(depth, xy, letters, whole, middle, right, up, outward):
    """Returns which points of the letters lie on another surface than most of them, such as the inside or the
    rim of a pot."""
    w, h = size(letters)
    seen = Side(whole, middle, right, up, outward, 1.1 * w + 2, 1.1 * h + 2, max(w, h) / 70)
    i, j = (
        np.clip((xy[:, k] / seen.cell + n / 2).astype(int), 0, n - 1) for k, n in ((0, seen.nx), (1, seen.ny))
    )
    under = seen.surface[j, i]
    if not (under >= 0).any():
        return np.zeros(len(xy), bool)
    found, points = np.unique(under[under >= 0], return_counts=True)
    # A cell at the edge of a step contains points of both surfaces, so also compare the depth of each point.
    off = np.abs(depth - seen.depth[j, i]) > STEEP * seen.cell + EDGE
    return ((under != found[points.argmax()]) | off) & ~np.isnan(depth)


def held(tool, whole, outward, deep):
    """Returns how deep the letters may be, so that the thin wall of a vase doesn't break behind them. If the
    owner has typed a much larger depth than the wall has, the letters are meant to go through it."""
    t = tool.points[tool.triangles()[0]]
    ground = t[np.cross(t[:, 1] - t[:, 0], t[:, 2] - t[:, 0]) @ outward < -1e-9].mean(1)
    tree = tree_of(whole)
    hits = [
        tree.ray_cast(Vector(at + outward * (deep - 0.01)), Vector(-outward))
        for at in ground[:: max(1, len(ground) // 400)]
    ]
    walls = [far for _, normal, _, far in hits if far is not None and normal @ Vector(outward) < 0]
    wall = np.percentile(walls, 10) if walls else np.inf
    return deep if deep > 2 * wall else min(deep, max(wall - WALL, wall / 3))


def cut(chosen, tool):
    hit = False
    for part in chosen:
        shape = parts.shape(part, True)
        if shape.open_edges():
            # Close a vase that consists of a single surface. It prints as if it was solid.
            shape = closed(shape)
        if not solid.overlap(shape, tool):
            continue
        tool.colors[:] = np.bincount(shape.colors).argmax()
        settle(part, solid.combine(shape, [tool], 'difference'), parts.palette(part), forget=True)
        hit = True
    if not hit:
        raise Refused("The text doesn't touch the model there. Move it, or pick another side.")
