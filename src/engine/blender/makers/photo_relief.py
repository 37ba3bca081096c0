"""Carves a photo into a plaque or an ornament."""

import numpy as np
from kit import picture_file
from kit.cake import cake
from kit.outline import circle, rect
from kit.outlines import shape
from kit.place import moved, turned
from kit.work import box, diff, fit, move, offset, ring, size, union

from .shared.answer import form_values, model
from .shared.finish import strip
from .shared.grid import blurred, flooded, resized, sampled


def run(params, out, say):
    p = form_values(params)
    say('Reading the photo')
    rgba = picture_file.read(p.image, 1600)
    rgb = rgba[..., :3] * rgba[..., 3:] + (1 - rgba[..., 3:])
    h, w = rgb.shape[:2]
    room = [(0, 0), (0, 0)]
    if p.shape in ('round', 'heart'):
        side = min(h, w)
        top = (h - side) // 2
        if p.shape == 'heart':
            # In a heart, the picture is smaller and lower. Otherwise, the notch would cut off a face's
            # forehead.
            rgb, room = framed(rgb, top + side * 0.42, side / 0.84)
        else:
            rgb = rgb[top:, (w - side) // 2 :][:side, :side]
    h, w = rgb.shape[:2]
    plate = {
        'rect': lambda: rect(p.width, p.width * h / w, 2),
        'round': lambda: circle(p.width / 2),
        'oval': lambda: circle(p.width / 2, squash=h / w if abs(h / w - 1) > 0.12 else 1.28),
        'heart': lambda: fit(shape('heart', p.width), p.width),
    }[p.shape]()
    wide, high = size(plate)
    x0, y0, _, _ = box(plate)
    say('Carving')
    relief = widened(carved(rgb, p.invert), room)
    rows, columns = relief.shape
    # The picture fills the plate. Anything that doesn't match the plate's shape is cut away.
    k = max(wide / columns, high / rows)
    step = max(0.42, (wide * high / 45_000) ** 0.5)

    def lift(x, y, d):
        i = np.clip((x - x0 - wide / 2) / k + columns / 2, 0, columns - 1.001)
        j = np.clip(rows / 2 - (y - y0 - high / 2) / k, 0, rows - 1.001)
        a, b = i.astype(int), j.astype(int)
        u, v = i - a, j - b
        top = relief[b, a] * (1 - u) + relief[b, a + 1] * u
        # The relief ends before the frame, which would be raised with it otherwise.
        rim = np.clip((d - 0.85 * step) / 2.5, 0, 1) ** 0.7
        return p.depth * rim * (top * (1 - v) + (relief[b + 1, a] * (1 - u) + relief[b + 1, a + 1] * u) * v)

    # Behind the slot, there has to be room for the head of a 4 mm screw.
    back = max(p.base, 5.0) if p.hang == 'keyhole' else p.base
    inner = offset(plate, -max(2.5, p.width * 0.035)) if p.frame else plate
    layers = []
    if p.frame:
        layers.append((plate, 0, back + p.depth + 0.8, 'Relief', {'top': 0.8, 'foot': 0.3}))
        # Removes the frame's material above the picture.
        layers.append((inner, back + 0.01, back + p.depth + 5, None))
    layers.append((inner, 0, back, 'Relief', {'lift': lift, 'grid': step}))
    if p.hang == 'keyhole':
        # The slot must not be too close to a heart's notch or to the upper edge of a low plate.
        edge = box(diff(move(rect(9, high), 0, high / 2), plate))[1]
        y = min(high * 0.32, edge - 9.3)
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
    names = {
        'rect': 'Photo relief',
        'round': 'Round photo relief',
        'oval': 'Oval photo relief',
        'heart': 'Heart photo relief',
    }
    hang = {
        'none': 'Lean it on a shelf.',
        'keyhole': 'It hangs on one 4 mm screw.',
        'loop': 'Hang it on a ribbon.',
    }[p.hang]
    show = moved(turned(bodies, 'x', 78), 0, 0, high / 2)
    return model(
        out,
        bodies,
        names[p.shape],
        f'{hang} Print it flat on its back.',
        say,
        show=show,
        shot={'view': (14, 12), 'lights': raking},
    )


def framed(rgb, middle, side):
    """Returns the part of the picture in a square of this size around row `middle`. Also returns which shares
    of the square are outside of the picture on each side."""
    h, w = rgb.shape[:2]
    out, room = rgb, []
    for axis, (at, n) in enumerate(((middle, h), (w / 2, w))):
        low, high = at - side / 2, at + side / 2
        room.append((max(0, -low) / side, max(0, high - n) / side))
        out = np.take(out, np.arange(max(0, round(low)), min(n, round(high))), axis)
    return out, room


def widened(relief, room):
    """Adds the space around the picture that `framed` has found missing. The picture's edge fades out in
    it."""
    shares = [1 - sum(pair) for pair in room]
    padding = [
        [round(n / share * missing) for missing in pair] for n, share, pair in zip(relief.shape, shares, room)
    ]
    if not np.any(padding):
        return relief
    ground = np.median(np.concatenate([relief[0], relief[:, 0], relief[:, -1]]))
    inner = np.pad(np.ones_like(relief), padding)
    n = max(relief.shape)
    keep = np.clip(2 * blurred(inner, n / 30) - 0.2, 0, 1)
    return np.pad(relief, padding, mode='edge') * keep + ground * (1 - keep)


def raking(studio):
    """Adds light along the surface, because it makes a low relief visible."""
    for name, power in (('light key', 0.3), ('light rim', 0.5)):
        next(o for o in studio.made if o.name.startswith(name)).data.energy *= power
    r = studio.size
    strip(
        studio,
        studio.middle + (-1.5 * r, -0.45 * r, 0.9 * r),
        studio.middle,
        (0.5 * r, 0.5 * r),
        14 * r * r,
        '#fff6ea',
    )


def carved(rgb, invert):
    """Returns heights from 0 to 1. A subject in front of a plain background bulges like the portrait on a
    medal. In any other picture, bright areas are higher than dark ones, or lower with `invert`."""
    rgb = resized(rgb, min(900, max(rgb.shape[:2])))
    gray = blurred(rgb @ (0.299, 0.587, 0.114), 1.0)
    subject = before_ground(rgb)
    if subject is None:
        # Smooths fur and skin, which would consist of thousands of pits otherwise.
        gray = clean(-gray if invert else gray)
        subject = in_focus(rgb)
        if subject is None:
            return tones(gray)
        n = max(gray.shape)
        # The subject gets the whole range of heights. A bright background would leave too little for the
        # subject's dark eyes.
        drawing = tones(np.where(subject > 0, gray, np.median(gray[subject > 0])))
        swell = blurred(subject, n / 14) ** 2
        return blurred(subject, n / 250) * (0.12 + 0.33 * swell + 0.55 * drawing)
    out = swollen(gray, subject)
    return 1 - out if invert else out


def tones(gray):
    n = max(gray.shape)
    local = blurred(gray, n / 18)
    spread = np.sqrt(np.maximum(blurred((gray - local) ** 2, n / 18), 1e-6))
    out = 0.55 * (gray - gray.mean()) / max(gray.std(), 0.02) + 0.45 * (gray - local) / np.maximum(
        spread, 0.05
    )
    low, high = np.percentile(out, (1, 99))
    u = np.clip((out - low) / max(high - low, 1e-3), 0, 1)
    return u * u * (3 - 2 * u) * 0.5 + u * 0.5


def clean(gray):
    """Removes fine grain, but keeps all edges."""
    r = max(gray.shape) / 110
    mean = blurred(gray, r)
    spread = np.maximum(blurred(gray * gray, r) - mean * mean, 0)
    keep = spread / (spread + 0.005)
    return blurred(keep, r) * gray + blurred(mean * (1 - keep), r)


def in_focus(rgb):
    """Returns 1 for a sharp subject in front of a blurred background, and 0 elsewhere. Returns None if there
    is no such background."""
    fine = rgb @ (0.299, 0.587, 0.114)
    n = max(fine.shape)
    detail = resized(blurred(np.abs(fine - blurred(fine, n / 300)), n / 45), 240)
    sharp = np.clip(detail / max(np.percentile(detail, 85), 1e-4) * 2.6 - 0.5, 0, 1)
    # Sharpness shows the subject's outline only roughly, so the outline is moved to where the colors change.
    small, r = sampled(blurred(rgb, n / 240), *sharp.shape), 14
    mean, level = blurred(small, r), blurred(sharp, r)
    pairs = blurred(small[..., :, None] * small[..., None, :], r) - mean[..., :, None] * mean[..., None, :]
    along = blurred(small * sharp[..., None], r) - mean * level[..., None]
    slope = np.linalg.solve(pairs + 0.0008 * np.eye(3), along[..., None])[..., 0]
    rest = blurred(level - (slope * mean).sum(2), r)
    sharpness = (sampled(blurred(slope, r), *fine.shape) * rgb).sum(2) + sampled(rest, *fine.shape)
    sharpness = blurred(np.clip(sharpness * 2 - 0.5, 0, 1), n / 250)
    # Smooth areas inside the subject belong to it.
    ground = flooded(beside(sharpness.shape), sharpness < 0.3)
    subject = 1.0 - ground
    # If the whole picture is sharp or smooth, there is no clear border between a subject and its background.
    unsure = (sharpness[ground] > 0.1).mean() if ground.any() else 1
    return subject if unsure < 0.12 and 0.08 < subject.mean() < 0.85 else None


def beside(shape):
    """Returns the edges of the picture, except for the lower one. Portraits reach that edge, so it doesn't
    show the background."""
    rim = np.zeros(shape, bool)
    rim[0] = rim[:, 0] = rim[:, -1] = True
    return rim


def before_ground(rgb):
    """Returns 1 for a subject in front of an even background, which may be shaded, and 0 elsewhere. Returns
    None if there is no such background."""
    h, w = rgb.shape[:2]
    n = max(h, w)
    rgb = blurred(rgb, n / 300)
    y, x = np.mgrid[-1 : 1 : h * 1j, -1 : 1 : w * 1j]
    terms = np.stack([np.ones_like(x), x, y, x * x, y * y, x * y], 2)
    rim = beside((h, w))
    places, tints = terms[rim], rgb[rim]
    fits = np.abs(tints - np.median(tints, 0)).max(1) < 0.2
    for _ in range(4):
        if fits.sum() < 20:
            return None
        shading = np.linalg.lstsq(places[fits], tints[fits], rcond=None)[0]
        fits = np.abs(places @ shading - tints).max(1) < 0.07
    if fits.mean() < 0.6:
        return None
    alike = np.abs(terms @ shading - rgb).max(2) < 0.055
    # Keeps away from edges, so that the background can't leak into the subject through a pale spot.
    r = n / 70
    wide = blurred(alike * 1.0, r) > 0.93
    ground = flooded(rim, wide)
    for _ in range(3):
        ground = (blurred(ground * 1.0, r / 2) > 0.02) & alike
    subject = (blurred(1.0 - ground, n / 150) > 0.5) * 1.0
    # In a close-up, the subject's lines matter the most, and the cushions would hide them.
    return subject if 0.08 < subject.mean() < 0.65 else None


def swollen(gray, subject):
    """Turns each even area into a cushion that is low at its edges, and adds fine lines on top."""
    n = max(gray.shape)
    inside = resized(subject, 200) > 0.5
    across, down = np.gradient(blurred(resized(gray, 200), 1))
    hold = 1.0012 + 3 * (across**2 + down**2)
    out = np.zeros(inside.shape)
    for _ in range(900):
        p = np.pad(out, 1, mode='edge')
        out = np.where(inside, ((p[:-2, 1:-1] + p[2:, 1:-1] + p[1:-1, :-2] + p[1:-1, 2:]) / 4 + 1) / hold, 0)
    out = np.sqrt(out)
    forms = blurred(sampled(out / np.percentile(out, 99.5), *gray.shape), n / 150) * blurred(subject, n / 300)
    lines = np.clip((gray - blurred(gray, n / 30)) / 0.3, -1, 1) * subject
    return np.clip(blurred(0.04 + 0.14 * subject + 0.7 * np.minimum(forms, 1.1) + 0.2 * lines, n / 400), 0, 1)
