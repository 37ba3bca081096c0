"""Turns a photo into a wall of varying thickness. When light shines through it, the photo appears."""

import numpy as np
from kit.body import Body
from kit.cake import cake
from kit.outline import circle, polygon, rect
from kit.photo import brightness
from kit.solid import slab
from kit.work import diff, inter, move, offset, union

from .shared import pictures
from .shared.answer import form_values, model

CROPS = {'square': 1, 'landscape': 4 / 3, 'portrait': 3 / 4, 'wide': 2}
CELLS = {'normal': (0.2, 650_000), 'high': (0.12, 1_100_000)}
"""The photo becomes a grid of cells. For each level of detail: the size of a cell in mm, and the most cells
that slicers can handle"""
GROOVE = 5.0
"""How deep the night light's picture stands in its base, in mm"""


def run(params, out, say):
    p = form_values(params)
    say('Reading the photo')
    gray = photo(p)
    see, shape = cropped(gray, CROPS.get(p.crop))
    thick = max(p.max_thick, p.min_thick + 0.4)
    say('Carving the light')
    if p.shape == 'lamp':
        wall, size = lamp(p, see, shape, thick)
    else:
        wall, size = panel(p, see, shape, thick)
    bodies = [wall]
    if p.shape == 'flat' and p.stand:
        bodies += feet(size[0], size[1], thick + 1)
    built = ()
    if p.shape == 'nightlight':
        foot = base(p, size[2], thick + 1)
        built = [wall.moved(0, 0, 10 - GROOVE), foot]
        # Put the base beside the picture. If they were printed with the picture in its groove, they would be
        # joined.
        bodies.append(foot.moved(0, wall.points[:, 1].max() + 8 - foot.points[:, 1].min()))
    names = {
        'flat': 'Lithophane',
        'curved': 'Curved lithophane',
        'nightlight': 'Lithophane night light',
        'lamp': 'Lithophane lamp',
    }
    tips = {
        'flat': 'Stand it in front of a window or a lamp.',
        'curved': 'It stands by itself; put a small light behind it.',
        'nightlight': 'The picture clicks into the groove of its base, which holds an LED tealight.',
        'lamp': 'Put it over an LED light, never over a candle.',
    }
    shown = [*built, light(size[2])] if built else bodies
    return model(
        out, bodies, names[p.shape], f'{tips[p.shape]} Print it standing up in white, with 100% infill.', say,
        show=shown, look='night', shot={'view': (12, 6) if p.shape == 'flat' else (8, 14)},
        needs=['solid_infill'], built=built,
    )  # fmt: skip


def photo(p):
    gray = brightness(p.image)[::-1]
    low, high = np.percentile(gray, (0.5, 99.5))
    gray = np.clip((gray - low) / max(high - low, 0.05), 0, 1)
    gray = np.clip((gray - 0.5) * 2 ** (p.contrast / 35) + 0.5 + p.brightness / 125, 0, 1)
    return 1 - gray if p.invert else gray


def cropped(gray, shape):
    """Returns the middle of the picture as a function of u and v (upwards) from 0 to 1, and its aspect ratio."""
    h, w = gray.shape
    if shape:
        cw, ch = min(w, round(h * shape)), min(h, round(w / shape))
        x, y = (w - cw) // 2, (h - ch) // 2
        gray = gray[y : y + max(ch, 2), x : x + max(cw, 2)]
    gray = gray[::-1]
    h, w = gray.shape

    def see(u, v):
        x, y = np.clip(u * w - 0.5, 0, w - 1), np.clip(v * h - 0.5, 0, h - 1)
        i, j = np.minimum(x.astype(int), max(w - 2, 0)), np.minimum(y.astype(int), max(h - 2, 0))
        a, b = x - i, y - j
        i2, j2 = np.minimum(i + 1, w - 1), np.minimum(j + 1, h - 1)
        return (gray[j, i] * (1 - a) + gray[j, i2] * a) * (1 - b) + (
            gray[j2, i] * (1 - a) + gray[j2, i2] * a
        ) * b

    return see, w / h


def sheet(p, see, thick, wide, high, place, closed=False, repeat=1):
    """Returns the wall that shows the photo. `place(x, y, out)`: a function that returns points in space. The
    back consists of vertical strips, because the wall only bends in one direction."""
    step, most = CELLS[p.detail]
    step = max(step, (wide * high / (most * pictures.QUALITY['scale'])) ** 0.5)
    nx, ny = max(8, round(wide / step)), max(8, round(high / step))
    x = np.arange(nx) * wide / nx if closed else np.linspace(0, wide, nx + 1)
    y = np.linspace(0, high, ny + 1)
    gx, gy = np.meshgrid(x, y)
    f = p.frame
    sides = np.full_like(gx, f) if closed else np.minimum(gx, wide - gx)
    edge = np.minimum(sides, np.minimum(gy, high - gy))
    inner = high - 2 * f
    if closed:
        u = gx / wide * repeat % 1
        # The picture fades to gray where its two ends meet.
        soft = np.clip(np.minimum(u, 1 - u) / 0.03, 0, 1)
        seen = see(u, (gy - f) / inner) * soft + 0.5 * (1 - soft)
    else:
        seen = see((gx - f) / (wide - 2 * f), (gy - f) / inner)
    t = p.min_thick + (thick - p.min_thick) * (1 - seen)
    framed = edge < f - 1e-6
    if p.shape == 'nightlight':
        # The lower edge always has a frame, which holds the picture in its groove.
        framed |= gy < GROOVE
    t = np.where(framed, thick + 1, t)
    # The underside of the upper frame is slanted, so that it prints without supports.
    above = (gy > high - f) & (sides >= f - 1e-6)
    t = np.where(above, np.minimum(t, p.min_thick + 0.3 + gy - (high - f)), t)
    n = len(x)
    front = place(gx, gy, t).reshape(-1, 3)
    back = np.concatenate([place(x, x * 0 + h, x * 0) for h in (0, high)])
    i, j = np.meshgrid(np.arange(ny), np.arange(n if closed else n - 1), indexing='ij')
    a = (i * n + j).ravel()
    b = (i * n + (j + 1) % n).ravel()
    faces = [np.stack([a, b, b + n], 1), np.stack([a, b + n, a + n], 1)]
    low, top = len(front), len(front) + n
    j = np.arange(n if closed else n - 1)
    k = (j + 1) % n
    last = ny * n
    faces += [
        np.stack([low + k, low + j, top + j], 1), np.stack([low + k, top + j, top + k], 1),
        np.stack([j, low + j, low + k], 1), np.stack([j, low + k, k], 1),
        np.stack([last + j, last + k, top + k], 1), np.stack([last + j, top + k, top + j], 1),
    ]  # fmt: skip
    if not closed:
        rows = np.arange(ny)
        for column, turn in ((0, 1), (n - 1, -1)):
            foot, head = low + column, top + column
            side = np.stack([rows * n + column, (rows + 1) * n + column, np.full(ny, foot)], 1)
            side = np.concatenate([side, [[last + column, head, foot]]])
            faces.append(side[:, ::turn])
    glow = np.concatenate([np.where(framed, 0.02, 0.03 + 1.15 * seen**2.2).ravel(), np.full(2 * n, 0.05)])
    body = Body('Picture', '#f7f4ec', np.concatenate([front, back]), np.concatenate(faces), glow)
    if body.volume() < 0:
        body.faces = body.faces[:, ::-1]
    return body


def panel(p, see, shape, thick):
    """Returns a flat or a bent wall. The owner's `width` is measured straight across, even if the wall is
    bent."""
    bend = np.radians(p.angle) if p.shape != 'flat' else 0
    wide = p.width * (bend / 2) / np.sin(bend / 2) if bend else p.width
    high = (wide - 2 * p.frame) / shape + 2 * p.frame
    if not bend:
        place = lambda x, y, out: np.stack([x - wide / 2, -out, y], -1)
        return sheet(p, see, thick, wide, high, place), (wide, high, 0)
    r = wide / bend - (thick + 1)

    def place(x, y, out):
        a = (x - wide / 2) / wide * bend
        return np.stack([(r + out) * np.sin(a), -(r + out) * np.cos(a), y], -1)

    return sheet(p, see, thick, wide, high, place), (wide, high, r)


def lamp(p, see, shape, thick):
    around = np.pi * p.width
    repeat = 1
    while around / repeat / shape > min(1.7 * p.width, 250) and repeat < 12:
        repeat += 1
    high = around / repeat / shape + 2 * p.frame
    r = p.width / 2 - thick - 1
    start = -np.pi / 2 - np.pi / repeat

    def place(x, y, out):
        a = 2 * np.pi * x / around + start
        return np.stack([(r + out) * np.cos(a), (r + out) * np.sin(a), y], -1)

    return sheet(p, see, thick, around, high, place, True, repeat), (p.width, high, r)


def feet(wide, high, thick):
    """Returns two wedges for the lower corners. They are long enough that a nudge doesn't tip the picture
    over."""
    reach = max(12, high * 0.16)
    side = polygon([(-reach, 0), (reach, 0), (reach, 2), (thick / 2, 9), (-thick / 2, 9), (-reach, 2)])
    foot = slab('Picture', '#f7f4ec', side, 0, 7).turned('x', 90).turned('z', 90)
    y = -thick / 2
    return [foot.moved(x, y) for x in (-wide / 2 + 6, wide / 2 - 13)]


def base(p, r, thick):
    """Returns a plate with a groove for the bent picture, and room for a tealight behind it."""
    half = np.radians(p.angle) / 2
    play = 0.3
    groove = diff(circle(r + thick + play), circle(r - play))
    a = np.linspace(-half - 0.02, half + 0.02, 60) - np.pi / 2
    far = 3 * r
    slice_ = polygon([(0, 0), *np.stack([far * np.cos(a), far * np.sin(a)], 1)])
    groove = inter(groove, slice_)
    spot = spot_of(r)
    body = union(offset(groove, 5), move(circle(24), 0, spot), inter(circle(r), slice_))
    body = offset(offset(body, 12), -12)
    layers = [
        (body, 0, 10, 'Base', {'top': 1.5, 'foot': 0.5}),
        (groove, 10 - GROOVE, 11, None),
        (move(circle(19.6), 0, spot), 2, 11, None),
        (move(rect(8, 60), 0, spot + 30), 2, 11, None),
    ]
    return cake(layers, {'Base': p.base_color})[0]


def light(r):
    return slab('Light', '#fff3d6', circle(18), 2, 8).moved(0, spot_of(r))


def spot_of(r):
    """Returns how far behind the center of the bend there is room for a tealight."""
    return 0 if r > 26 else 27 - r
