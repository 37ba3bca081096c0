"""Converts a logo picture (PNG, JPG or SVG) to regions: its ink and its colors.

These words are also used in seen.py, pale.py and art.py:
- ink: everything that belongs to the logo
- paper: everything around it
- art: details on a larger shape of the logo, such as the words on a badge
- ground: the shape below the art

logo = traced(p.image, p.detail, p.threshold, p.invert, 80)     # 80 mm on its longest side
logo.ink                                                        # one region
logo.colors                                                     # [('#rrggbb', region)], the first lies lowest
"""

from dataclasses import dataclass

import numpy as np
from kit import picture_file, work
from kit.outline import rect
from kit.plane import distance, inside, segments, straightened
from wire import Refused

from . import svg
from .art import stands_out
from .pale import FAINT, behind, crossed
from .seen import seen
from .sheet import pieces
from .specks import without_specks
from .tints import apart, bright, grouped, rgb

NOTHING = 'No logo was found in that picture. Try another cut-off, or swap light and dark.'
DETAIL = {
    # pixels on the longest side, blur, how far a line may be straightened (in mm, for a logo of 100 mm),
    # smallest speck in pixels
    'more': (1600, 0.7, 0.03, 38),
    'normal': (1100, 0.7, 0.04, 18),
    'less': (800, 1.6, 0.1, 90),
}

SPECK = 7
"""Specks of so few original pixels are only noise"""
MADE = 0.1
"""Specks with a smaller area in the finished piece, in mm², can't be made by any blade, laser or nozzle"""
CRUMB = 0.01
"""Specks with a smaller area, in mm², come from rounding. A drawing has no other specks, so its smallest dots
stay."""

MOST_COLORS = 8
"""Nobody loads more filaments than this"""

HAIR = 0.3
"""Lines thinner than this, in mm, only mark where to cut"""


@dataclass
class Logo:
    ink: list
    colors: list
    note: str = ''
    """A message for the owner, starting with a space"""
    around: list | None = None
    """Everything that isn't paper, including the pale background of dark words"""


def traced(path, detail='normal', threshold=0, invert=False, longest=100.0, colored=False, around=False):
    size, blur, off, speck = DETAIL.get(detail, DETAIL['normal'])
    note = ''
    drawing = path.lower().endswith('.svg')
    if drawing:
        off /= 3
        shapes, missing, sheet = svg.shapes(path)
        note = left_out(missing)
        ink, tints = drawn(shapes, threshold, invert, colored, sheet)
        beyond = drawn(shapes, threshold, invert, True, sheet, False)[0] if around else []
    else:

        def clean(height, grain):
            """`grain`: how many pixels of the resized picture one original pixel became. In an enlarged
            picture, even noise has more pixels than a speck."""
            marks = np.argwhere(height > 0)
            wide = np.ptp(marks, 0).max() + 1 if len(marks) else 1
            least = max(speck, SPECK * grain**2, MADE * (wide / longest) ** 2)
            return without_specks(height, least)

        rgba = picture_file.read(path, 1600)
        ink, tints, beyond = seen(rgba, size, blur, threshold, invert, colored, around, clean)
    if not ink:
        raise Refused(NOTHING)
    x0, y0, x1, y1 = work.box(ink)
    k = longest / max(x1 - x0, y1 - y0, 1e-9)
    off *= longest / 100

    def placed(region, crumb=CRUMB):
        out = []
        for line in region:
            line = straightened((line - ((x0 + x1) / 2, (y0 + y1) / 2)) * k, off)
            if len(line) > 2 and abs(work.area([line])) > crumb:
                out.append(line)
        return work.union(out) if out else []

    ink = placed(ink)
    if detail == 'less' and ink:
        ink = work.soften(ink, 0, longest * 0.004)
    if not ink:
        raise Refused(NOTHING)
    # Between two colors of a picture, there are crumbs of both.
    crumb = CRUMB if drawing else speck * k**2
    tints = [(c, placed(r, crumb)) for c, r in tints]
    if len(tints) > 1:
        tints = [(c, work.inter(r, ink)) for c, r in tints if r]
    # Straightening may have moved the outline slightly, so the logo is centered and scaled again.
    w, h = work.size(ink)
    f = longest / max(w, h)
    x, y = (
        np.add(*p) / 2 for p in ((work.box(ink)[0], work.box(ink)[2]), (work.box(ink)[1], work.box(ink)[3]))
    )
    fit = lambda region: work.scale(work.move(region, -x, -y), f)
    return Logo(fit(ink), [(c, fit(r)) for c, r in tints if r], note, fit(placed(beyond)))


def surrounded(art):
    """Returns the areas inside a drawing's hairlines, if it has nothing else. A blade would cut each hairline
    twice, once along either side, and a printed stencil would have no hole."""
    rings = sorted(pieces(art), key=lambda ring: -work.area(ring[:1]))
    out = []
    for ring in rings:
        a, b = segments(ring)
        along = np.hypot(*(b - a).T).sum()
        if len(ring) != 2 or 2 * work.area(ring) > HAIR * along:
            return art
        out = (work.diff if out and inside(ring[0][:1], out)[0] else work.union)(out, ring[:1])
    return out


def left_out(missing):
    if not missing:
        return ''
    missing = list(dict.fromkeys(missing))
    named = ', '.join(missing[:4]) + (' and more' if len(missing) > 4 else '')
    text = any(name.startswith('"') for name in missing)
    how = (
        'Turn text into outlines in your design app, or use a PNG of it.'
        if text
        else 'Use a PNG of it to get what you see.'
    )
    return f' Left out of your SVG: {named}. {how}'


def drawn(shapes, threshold, invert, colored, sheet, tints=True):
    """Returns the ink of a drawing, and with `tints` also its colors. The ink is everything that isn't paper:
    the dark part, or all of it if the drawing is light throughout."""
    whole = work.box([line for _, r in shapes for line in r])
    k = 400 / max(whole[2] - whole[0], whole[3] - whole[1], 1e-9)
    shapes = [(c, work.scale(r, k)) for c, r in shapes]
    if not threshold and not colored:
        shapes = stacked(shapes)
    x0, y0, x1, y1 = (v * k for v in whole)
    full = work.move(rect(x1 - x0, y1 - y0), (x0 + x1) / 2, (y0 + y1) / 2)
    first = shapes[0]
    # A rectangle below everything else is the page.
    page = first[0] if len(shapes) > 1 and work.area(first[1]) > 0.97 * work.area(full) else None
    if page and colored and plate(page, whole, sheet):
        page = None
    if page:
        shapes = shapes[1:]
    if threshold:
        is_ink = lambda c: bright(c) < threshold / 100
    elif page and colored:
        is_ink = lambda c: apart(c, page) > 0.03
    elif page:
        is_ink = lambda c: abs(bright(c) - bright(page)) > 0.25 or apart(c, page) > 0.22
    else:
        # Without a page, nothing is paper, so white parts belong to the logo.
        is_ink = lambda c: True
    kinds = [bool(is_ink(c)) for c, _ in shapes]
    if not threshold and not colored:
        kinds = carved(shapes, with_pale(shapes, kinds, page))
    ink, run, dark = [], [], None
    # Shapes of the same kind in a row are joined first, because each union takes time.
    for (c, r), now in zip([*shapes, (None, [])], [*kinds, None]):
        if run and now != dark:
            ink = work.joined([ink, *run]) if dark else (work.diff(ink, work.joined(run)) if ink else [])
            run = []
        dark = now
        run.append(r)
    if invert:
        ink = work.diff(full, ink) if ink else full
        shapes = [(page or '#ffffff', full), *shapes]
    if not (colored and tints):
        return ink, []
    areas = {}
    for c, r in shapes:
        areas[c] = areas.get(c, 0) + work.area(r)
    heads = grouped(areas, 0, MOST_COLORS)
    names = list(dict.fromkeys(heads.values()))
    kinds = [names.index(heads[c]) for c, _ in shapes]
    # Paints all shapes at once. One after another, a flower pattern with a few hundred shapes would take
    # minutes.
    shown = work.painted([r for _, r in shapes], kinds)
    keep = [(names[i], work.inter(r, ink)) for i, r in shown.items()]
    return ink, sorted([(c, r) for c, r in keep if r], key=lambda t: -work.area(t[1]))


def plate(c, box, sheet):
    """Whether a rectangle below everything else isn't paper but a plate, such as a house number's. A plate is
    colored and ends before the page does."""
    if sheet is None or np.abs(rgb(c) - 1).max() < FAINT:
        return False
    (low, high), (start, end) = np.reshape(box, (2, 2)), sheet
    return bool((np.minimum(low - start, end - high) > 1e-3 * (end - start).max()).all())


def stacked(shapes):
    """Returns the same picture with shapes that lie on top of each other, instead of one filling a hole in
    the other. Traced logos have such holes."""
    rows = [(c, piece) for c, r in shapes for piece in pieces(r)]
    rim = lambda line: np.array((*work.box([line]), abs(work.area([line])) ** 0.5))
    rims = np.array([rim(piece[0]) for _, piece in rows])
    solid = np.array([abs(work.area(piece)) for _, piece in rows]) > 0.5 * rims[:, 4] ** 2
    place = np.arange(len(rows), dtype=float)
    unchanged = True
    for i in np.argsort(rims[:, 4]):
        c, (outer, *holes) = rows[i]
        kept = [outer]
        for hole in holes:
            hole_rim = rim(hole)
            filling = solid & (np.abs(rims - hole_rim) < 1).all(1)
            # A thin outline isn't filled by the shape inside it.
            if filling.any() and rims[i, 4] - hole_rim[4] > 4:
                place[i] = min(place[i], place[filling].min() - 1e-3)
                unchanged = False
            else:
                kept.append(hole)
        rows[i] = c, kept
    return shapes if unchanged else [rows[i] for i in np.argsort(place, kind='stable')]


def with_pale(shapes, inks, page):
    """Returns which shapes are ink when pale ones count too, except for those behind darker art."""
    white = page or '#ffffff'
    away = [np.abs(rgb(c) - rgb(white)).max() for c, _ in shapes]
    pale = [not ink and far > FAINT * max(away) for far, ink in zip(away, inks)]
    last = len(shapes)
    grid = on_grid(shapes)
    dark = np.append(inks, False)[grid]
    if any(pale):
        meant = np.append(pale, False)[grid]
        out = behind(np.where(meant, grid, -1), last, dark, ~dark & ~meant, 1)
        inks = [ink or (is_pale and not hidden) for ink, is_pale, hidden in zip(inks, pale, out)]
        dark = np.append(inks, False)[grid]
    light = np.array([1 - abs(bright(c) - bright(white)) for c, _ in shapes] + [1])[grid]
    ground = crossed(light, dark, 1)[0]
    count = lambda where: np.bincount(grid[where & (grid >= 0)], minlength=last)
    return [ink and not gone for ink, gone in zip(inks, count(ground) > 0.5 * count(dark))]


def on_grid(shapes):
    """Returns the index of the visible shape at each place, or -1 if there is none."""
    x0, y0, x1, y1 = work.box([line for _, r in shapes for line in r])
    xs, ys = np.arange(x0 - 2, x1 + 2, 0.5), np.arange(y0 - 2, y1 + 2, 0.5)
    grid = np.full((len(ys), len(xs)), -1)
    for i, (_, r) in enumerate(shapes):
        left, low, right, high = work.box(r)
        rows, columns = slice(*np.searchsorted(ys, (low, high))), slice(*np.searchsorted(xs, (left, right)))
        x, y = np.meshgrid(xs[columns], ys[rows])
        grid[rows, columns][inside(np.column_stack([x.ravel(), y.ravel()]), r).reshape(x.shape)] = i
    return grid


def carved(shapes, inks):
    """Returns which shapes are ink when art on a solid shape counts as holes in it (see art.py)."""
    boxes = np.array([work.box(r) for _, r in shapes])
    strong = lambda i, k: stands_out(bright(shapes[i][0]), bright(shapes[k][0]))
    lighter = lambda i, k: bright(shapes[i][0]) > bright(shapes[k][0])
    out = []
    for i, (_, r) in enumerate(shapes):
        points = along(r, 80)
        neighbors = (boxes[:, :2] < boxes[i, 2:]) & (boxes[:, 2:] > boxes[i, :2])
        neighbors = np.flatnonzero(neighbors.all(1))
        share = {}
        for k in neighbors[neighbors < i][::-1]:
            share[k] = inside(points, shapes[k][1]).mean()
            if sum(share.values()) > 0.95:
                break
        # White words may lie on two halves of different colors.
        below = next((k for k in share if share[k] > 0.5), None)
        if below is None and sum(share.values()) > 0.8:
            below = max(share, key=share.get)
        if below is not None:
            art = strong(i, below)
            if art:
                halves = [shapes[k][1] for k in share if share[k] > 0.1]
                under = work.union(*halves) if len(halves) > 1 else halves[0]
                # A hole at the outline would tear the shape open.
                beside = (~inside(points, under) | (distance(points, under, 9) < 2)).mean()
                art = beside < 0.3 or beside > 0.95 and len(r) > 1 and lighter(i, below)
            out.append(not art if out[below] else art or inks[i])
            continue
        # The shape is the white inside of an outline, which is drawn over its edge.
        outlined = any(
            strong(i, k) and lighter(i, k) and inside(points, shapes[k][1]).mean() > 0.8
            for k in neighbors
            if k > i
        )
        out.append(inks[i] and not outlined)
    return out


def along(region, n):
    """Returns `n` points, evenly spaced on the region's outlines."""
    a, b = segments(region)
    ends = np.cumsum(np.hypot(*(b - a).T))
    at = (np.arange(n) + 0.5) * ends[-1] / n
    i = np.minimum(np.searchsorted(ends, at), len(a) - 1)
    share = (ends[i] - at) / np.maximum(np.hypot(*(b - a)[i].T), 1e-9)
    return b[i] + (a - b)[i] * share[:, None]


def bolder(region, least=0.8):
    """Widens strokes that are too thin for a nozzle. Everything else stays."""
    region = work.union(region)
    out = [region]
    # The thinner a stroke is, the more it is widened.
    for width, more in ((1, 0.1), (0.75, 0.22), (0.45, 0.36)):
        core = work.offset(region, -least * width / 2)
        thick = work.offset(core, least * width / 2 + 0.02) if core else []
        thin = work.diff(region, thick) if thick else region
        thin = [line for line in thin if abs(work.area([line])) > 0.02]
        if not thin:
            break
        out.append(work.offset(thin, least * more))
    return work.union(*out) if len(out) > 1 else region
