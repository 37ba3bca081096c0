"""A logo picture (PNG, JPG or SVG) as regions: its ink, and its colours.

    logo = traced(p.image, p.detail, p.threshold, p.invert, 80)     # 80 mm on its longest side
    logo.ink                                                        # one region
    logo.colors                                                     # [('#rrggbb', region)], the first lies lowest
"""

from dataclasses import dataclass

import numpy as np
from kit import work
from kit.outline import contour, rect
from kit.plane import straightened
from scene import textures
from wire import Refused

from . import pictures, svg
from .tints import bright

NOTHING = 'No logo was found in that picture. Try another cut-off, or swap light and dark.'
DETAIL = {
    # pixels on the longest side, blur, how far a line may be straightened (mm of 100), smallest speck (mm² of 100²)
    'more': (1100, 0.7, 0.03, 0.15),
    'normal': (760, 1.1, 0.06, 0.6),
    'less': (420, 2.2, 0.14, 5.0),
}


@dataclass
class Logo:
    ink: list
    colors: list


def traced(path, detail='normal', threshold=0, invert=False, longest=100.0, colored=False):
    size, blur, off, speck = DETAIL.get(detail, DETAIL['normal'])
    if path.lower().endswith('.svg'):
        ink, tints = drawn(svg.shapes(path), threshold, invert, colored)
    else:
        ink, tints = seen(pictures.read(path, 1600), size, blur, threshold, invert, colored)
    if not ink:
        raise Refused(NOTHING)
    x0, y0, x1, y1 = work.box(ink)
    k = longest / max(x1 - x0, y1 - y0, 1e-9)
    off, speck = off * longest / 100, speck * (longest / 100) ** 2

    def placed(region):
        out = []
        for line in region:
            line = straightened((line - ((x0 + x1) / 2, (y0 + y1) / 2)) * k, off)
            if len(line) > 2 and abs(work.area([line])) > speck:
                out.append(line)
        return work.union(out) if out else []

    ink = placed(ink)
    if detail == 'less' and ink:
        ink = work.soften(ink, 0, longest * 0.004)
    if not ink:
        raise Refused(NOTHING)
    tints = [(c, placed(r)) for c, r in tints]
    if len(tints) > 1 and not path.lower().endswith('.svg'):
        # Every outline was straightened by itself: up to the ink's edge a colour takes the ink's own.
        rim = work.ring(ink, longest * 0.006)
        tints = [tints[0], *((c, work.union(r, work.inter(work.offset(r, longest * 0.008), rim))) for c, r in tints[1:] if r)]
    # Straightening may have moved the outline a little.
    w, h = work.size(ink)
    f = longest / max(w, h)
    x, y = (np.add(*p) / 2 for p in ((work.box(ink)[0], work.box(ink)[2]), (work.box(ink)[1], work.box(ink)[3])))
    fit = lambda region: work.scale(work.move(region, -x, -y), f)
    return Logo(fit(ink), [(c, fit(r)) for c, r in tints if r])


def drawn(found, threshold, invert, colored):
    """Ink is what isn't paper: the dark part of the drawing, or all of it when it is light throughout."""
    whole = work.box([line for _, r in found for line in r])
    k = 400 / max(whole[2] - whole[0], whole[3] - whole[1], 1e-9)
    found = [(c, work.scale(r, k)) for c, r in found]
    x0, y0, x1, y1 = (v * k for v in whole)
    full = work.move(rect(x1 - x0, y1 - y0), (x0 + x1) / 2, (y0 + y1) / 2)
    first = found[0]
    # A rectangle below everything else is the page.
    page = first[0] if len(found) > 1 and work.area(first[1]) > 0.97 * work.area(full) else None
    if page:
        found = found[1:]
    lights = [bright(c) for c, _ in found]
    if threshold:
        is_ink = lambda c: bright(c) < threshold / 100
    elif page:
        is_ink = lambda c: abs(bright(c) - bright(page)) > 0.25 or apart(c, page) > 0.3
    elif min(lights) > 0.85:
        is_ink = lambda c: True
    else:
        is_ink = lambda c: bright(c) < 0.93
    ink, tints, run, dark = [], {}, [], None
    # Neighbours of one kind go together: each union costs.
    for c, r in [*found, (None, [])]:
        now = None if c is None else bool(is_ink(c))
        if run and now != dark:
            ink = work.union(ink, *run) if dark else (work.diff(ink, work.union(*run)) if ink else [])
            run = []
        dark = now
        run.append(r)
    if invert:
        ink = work.diff(full, ink) if ink else full
        found = [(page or '#ffffff', full), *found]
    if not colored:
        return ink, []
    for c, r in found:
        if len({*tints, c}) > 8:
            c = min(tints, key=lambda t: apart(t, c))
        for other in tints:
            if other != c and tints[other]:
                tints[other] = work.diff(tints[other], r)
        tints[c] = work.union(tints.get(c, []), r)
    keep = [(c, work.inter(r, ink)) for c, r in tints.items() if r]
    return ink, sorted([(c, r) for c, r in keep if r], key=lambda t: -work.area(t[1]))


def apart(a, b):
    return max(abs(int(a[i : i + 2], 16) - int(b[i : i + 2], 16)) for i in (1, 3, 5)) / 255


def blurred(a, radius):
    """A Gaussian's look by four short means."""
    n = max(1, round(radius * 1.2))
    for axis in (0, 1):
        for _ in range(2):
            pad = [(0, 0)] * a.ndim
            pad[axis] = (n, n)
            sums = np.cumsum(np.pad(a, pad, mode='edge'), axis, dtype=np.float64)
            sums = np.concatenate([np.zeros_like(np.take(sums, [0], axis)), sums], axis)
            m = a.shape[axis]
            a = (np.take(sums, np.arange(m) + 2 * n + 1, axis) - np.take(sums, np.arange(m), axis)) / (2 * n + 1)
    return a


def resized(a, longest):
    h, w = a.shape[:2]
    k = longest / max(h, w)
    if k < 1:
        # Means first, so that thin lines grow paler instead of breaking up.
        a = blurred(a, 0.42 / k) if k < 0.7 else a
    nh, nw = max(2, round(h * k)), max(2, round(w * k))
    y, x = (np.arange(nh) + 0.5) * h / nh - 0.5, (np.arange(nw) + 0.5) * w / nw - 0.5
    y, x = np.clip(y, 0, h - 1), np.clip(x, 0, w - 1)
    i, j = np.minimum(y.astype(int), max(h - 2, 0)), np.minimum(x.astype(int), max(w - 2, 0))
    u, v = (y - i).reshape(-1, 1, *[1] * (a.ndim - 2)), (x - j).reshape(1, -1, *[1] * (a.ndim - 2))
    i2, j2 = np.minimum(i + 1, h - 1), np.minimum(j + 1, w - 1)
    top = a[i][:, j] * (1 - v) + a[i][:, j2] * v
    return top * (1 - u) + (a[i2][:, j] * (1 - v) + a[i2][:, j2] * v) * u


def otsu(values, weights=None):
    """The cut that parts the values best into two kinds."""
    n, edges = np.histogram(values, 128, (0, 1), weights=weights)
    middle = (edges[1:] + edges[:-1]) / 2
    low = np.cumsum(n)
    high = low[-1] - low
    sums = np.cumsum(n * middle)
    with np.errstate(divide='ignore', invalid='ignore'):
        between = low * high * (sums / low - (sums[-1] - sums) / high) ** 2
    between = np.nan_to_num(between)
    best = np.flatnonzero(between >= between.max() * 0.9999)
    return float(edges[1:][best].mean())


def seen(rgba, size, blur, threshold, invert, colored):
    rgba = rgba.astype(np.float64)
    alpha = rgba[..., 3:]
    clear = (alpha < 0.5).mean() > 0.01
    # What is see-through has no colour of its own that could bleed into edges.
    rgb = rgba[..., :3] * alpha + (1 - alpha)
    small = resized(np.concatenate([rgb, alpha], 2), size)
    rgb, alpha = small[..., :3], small[..., 3]
    gray = rgb @ (0.299, 0.587, 0.114)
    if threshold:
        height = threshold / 100 - blurred(gray, blur)
        if clear:
            height = np.minimum(height, blurred(alpha, blur) - 0.5)
    else:
        if clear:
            solid = alpha > 0.9
            light = gray[solid].mean() if solid.any() else 1
            if light > 0.85:
                far, cut = alpha, 0.5
            else:
                far, cut = np.abs(1 - rgb).max(2), 0.3
        else:
            edge = np.concatenate([rgb[:2].reshape(-1, 3), rgb[-2:].reshape(-1, 3), rgb[:, :2].reshape(-1, 3), rgb[:, -2:].reshape(-1, 3)])
            paper = np.median(edge, 0)
            far = np.abs(rgb - paper).max(2)
            far = far / max(np.percentile(far, 99.5), 0.08)
            cut = min(max(otsu(np.clip(far, 0, 1)), 0.2), 0.5)
        height = blurred(far, blur) - cut
    if invert:
        height = -height
        if clear:
            # The picture's own box becomes the stone that the logo is cut from.
            pass
    step = 1.0
    rows = height[::-1]
    ink = contour(rows, 0, 0, 0, step)
    if not colored or not ink:
        return ink, []
    return ink, tinted(rgb, alpha, height, rows, blur)


def tinted(rgb, alpha, height, rows, blur):
    """The ink by its colours: each pixel goes to the nearest, smoothed so that edges stay clean."""
    # Edge pixels mix ink and paper and would come out as colours of their own.
    firm = blurred((height > 0).astype(float), 1.5) > 0.93
    firm = firm if firm.sum() > 50 else height > 0
    pixels = rgb[firm]
    names, near = textures.few(pixels, 6)
    share = np.bincount(near, minlength=len(names)) / len(near)
    keep = []
    for i in np.argsort(-share):
        if share[i] > 0.012 and all(apart(names[i], names[k]) > 0.16 for k in keep):
            keep.append(i)
    keep = keep or [int(share.argmax())]
    tints = np.array([[int(names[i][k : k + 2], 16) / 255 for k in (1, 3, 5)] for i in keep])
    near = ((rgb[..., None, :] - tints) ** 2).sum(3).argmin(2)
    near[~firm] = -1
    soft = np.stack([blurred((near == i).astype(float), max(blur, 1.2)) for i in range(len(keep))])
    out = []
    whole = contour(rows, 0, 0, 0, 1.0)
    for i in range(len(keep)):
        if i == 0:
            out.append((names[keep[0]], whole))
            continue
        others = np.delete(soft, i, 0).max(0)
        region = contour((soft[i] - others - 1e-3)[::-1], 0, 0, 0, 1.0)
        # Reaches over the ink's edge, so that no rim of the lowest colour stays.
        if region:
            out.append((names[keep[i]], work.inter(work.offset(region, 1.2), whole)))
    return out


def bolder(region, least=0.8):
    """Strokes thinner than a nozzle are drawn that wide; everything else stays."""
    region = work.union(region)
    core = work.offset(region, -least / 2)
    thick = work.offset(core, least / 2 + 0.02) if core else []
    thin = work.diff(region, thick) if thick else region
    thin = [line for line in thin if abs(work.area([line])) > 0.02]
    if not thin:
        return region
    return work.union(region, work.offset(thin, least * 0.3))
