"""A photo carved into a plaque or an ornament."""

import numpy as np
from kit.cake import cake
from kit.outline import circle, rect
from kit.outlines import shape
from kit.place import moved, turned
from kit.work import box, fit, move, offset, ring, size, union

from .shared import pictures
from .shared.answer import asked, model
from .shared.grid import blurred, resized


def run(params, out, say):
    p = asked(params)
    say('Reading the photo')
    rgba = pictures.read(p.image, 1600)
    gray = rgba[..., :3] @ (0.299, 0.587, 0.114) * rgba[..., 3] + (1 - rgba[..., 3])
    h, w = gray.shape
    if p.shape in ('round', 'heart'):
        side = min(h, w)
        gray = gray[(h - side) // 2 :, (w - side) // 2 :][:side, :side]
    h, w = gray.shape
    plate = {
        'rect': lambda: rect(p.width, p.width * h / w, 2),
        'round': lambda: circle(p.width / 2),
        'oval': lambda: circle(p.width / 2, squash=h / w if abs(h / w - 1) > 0.12 else 1.28),
        'heart': lambda: fit(shape('heart', p.width), p.width),
    }[p.shape]()
    wide, high = size(plate)
    x0, y0, _, _ = box(plate)
    say('Carving')
    relief = carved(gray, p.invert)
    rows, columns = relief.shape
    # The picture fills the plate; what doesn't match its shape is cut away.
    k = max(wide / columns, high / rows)

    def lift(x, y, _):
        i = np.clip((x - x0 - wide / 2) / k + columns / 2, 0, columns - 1.001)
        j = np.clip(rows / 2 - (y - y0 - high / 2) / k, 0, rows - 1.001)
        a, b = i.astype(int), j.astype(int)
        u, v = i - a, j - b
        top = relief[b, a] * (1 - u) + relief[b, a + 1] * u
        return p.depth * (top * (1 - v) + (relief[b + 1, a] * (1 - u) + relief[b + 1, a + 1] * u) * v)

    step = max(0.42, (wide * high / 45_000) ** 0.5)
    back = max(p.base, 3.4) if p.hang == 'keyhole' else p.base
    inner = offset(plate, -max(2.5, p.width * 0.035)) if p.frame else plate
    layers = []
    if p.frame:
        layers.append((plate, 0, back + p.depth + 0.8, 'Relief', {'top': 0.8, 'foot': 0.3}))
        # What the picture leaves of the frame's height.
        layers.append((inner, back + 0.01, back + p.depth + 5, None))
    layers.append((inner, 0, back, 'Relief', {'lift': lift, 'grid': step}))
    if p.hang == 'keyhole':
        y = high * (0.2 if p.shape == 'heart' else 0.32)
        hole, slot = move(circle(4.3), 0, y - 5), move(rect(4.6, 10, 2.3), 0, y)
        room = union(hole, move(rect(8.6, 10 + 4.3, 4.3), 0, y))
        layers += [(union(hole, slot), 0, 1.2, None), (room, 1.2, back - 0.8, None)]
    if p.hang == 'loop':
        top = max(line[np.abs(line[:, 0]) < 1.5 + wide * 0.02][:, 1].max(initial=-1e9) for line in plate)
        top = top if top > -1e8 else high / 2
        eye = move(circle(5), 0, top + 2.2)
        layers += [(ring(eye, 2.6), 0, back + 0.4, 'Relief')]
        layers.append((move(circle(2.4), 0, top + 2.2), 0, 99, None))
    bodies = cake(layers, {'Relief': p.color})
    names = {'rect': 'Photo relief', 'round': 'Round photo relief', 'oval': 'Oval photo relief', 'heart': 'Heart photo relief'}
    hang = {'none': 'Lean it on a shelf.', 'keyhole': 'It hangs on one screw.', 'loop': 'Hang it on a ribbon.'}[p.hang]
    show = moved(turned(bodies, 'x', 78), 0, 0, high / 2)
    return model(out, bodies, names[p.shape], f'{hang} Print it flat on its back.', say, show=show, shot={'view': (14, 12)})


def carved(gray, invert):
    """Heights from 0 to 1: the large forms first, then their lines, as a carver would set them."""
    gray = resized(gray, min(900, max(gray.shape)))
    gray = blurred(gray, 1.0)
    gray = -gray if invert else gray
    n = max(gray.shape)
    local = blurred(gray, n / 18)
    spread = np.sqrt(np.maximum(blurred((gray - local) ** 2, n / 18), 1e-6))
    out = 0.55 * (gray - gray.mean()) / max(gray.std(), 0.02) + 0.45 * (gray - local) / np.maximum(spread, 0.05)
    low, high = np.percentile(out, (1, 99))
    u = np.clip((out - low) / max(high - low, 1e-3), 0, 1)
    return u * u * (3 - 2 * u) * 0.5 + u * 0.5
