"""Lithophanes: walls that show a photo when light shines through them. Bright parts are thin, dark parts
thick.

    see = photo(p.photo, wide / high)                              # brightness 0 to 1 at (u, v), v upwards
    panel = litho_panel('Photo', p.color, see, 100, 80)            # standing, lit from behind
    lamp = litho_tube('Shade', p.color, see, radius=40, high=110)  # all around

An empty path loads a sample photo. In pictures, the bodies glow according to their thickness.
"""

from dataclasses import replace
from pathlib import Path

import numpy as np

from . import picture_file
from .body import Body
from .solid import grid

SAMPLE = Path(__file__).parent / 'sample_photo.jpg'
THIN, THICK = 0.8, 3.0


def photo(path, shape=1.0, darker=1.0):
    """Returns a function see(u, v) that returns the photo's brightness; u, v and the result are from 0 to 1.
    The photo is cropped to its middle. `shape`: width divided by height."""
    gray = brightness(str(path) if path else str(SAMPLE))
    h, w = gray.shape
    if w / h > shape:
        cut = int((w - h * shape) / 2)
        gray = gray[:, cut : w - cut]
    else:
        cut = int((h - w / shape) / 2)
        gray = gray[cut : h - cut]
    gray = smaller(gray)
    # Use the full range of thickness. The darkest and the brightest 1 % of the pixels may be clipped.
    low, high = np.percentile(gray, (1, 99))
    gray = np.clip((gray - low) / max(high - low, 0.05), 0, 1) ** darker
    h, w = gray.shape

    def see(u, v):
        x, y = np.clip(u, 0, 1) * (w - 1), np.clip(v, 0, 1) * (h - 1)
        i, j = np.minimum(x.astype(int), w - 2), np.minimum(y.astype(int), h - 2)
        a, b = x - i, y - j
        top = gray[j + 1, i] * (1 - a) + gray[j + 1, i + 1] * a
        return (gray[j, i] * (1 - a) + gray[j, i + 1] * a) * (1 - b) + top * b

    return see


def brightness(path):
    """Returns the photo's brightness, from the bottom row up. Transparent pixels are white."""
    rgba = picture_file.read(path)[::-1]
    return rgba[..., :3] @ np.float32((0.299, 0.587, 0.114)) * rgba[..., 3] + 1 - rgba[..., 3]


def smaller(gray):
    """Shrinks the photo to about 600 pixels on its longer side."""
    h, w = gray.shape
    k = max(1, min(round(max(w, h) / 600), w, h))
    gray = gray[: h // k * k, : w // k * k]
    return gray.reshape(h // k, k, w // k, k).mean((1, 3))


def wall(light):
    return THICK - (THICK - THIN) * light


def glowing(light):
    """Returns how strongly a wall glows in pictures where the photo has this brightness."""
    return 0.05 + 1.1 * light**2.4


def litho_sheet(name, color, see, wide, high, place, step=0.45, closed=False):
    """A lithophane with a smooth back. `place(x, y, out)` returns the points in space for x from 0 to `wide`,
    y from 0 to `high`, and `out` mm of thickness."""
    nx, ny = max(8, int(wide / step)), max(8, int(high / step))
    x = np.arange(nx) * wide / nx if closed else np.linspace(0, wide, nx)
    x, y = np.meshgrid(x, np.linspace(0, high, ny))
    light = see(x / wide, y / high)
    front, back = place(x, y, wall(light)), place(x, y, np.zeros_like(x))
    rings = np.concatenate([front, back[::-1]]).reshape(-1, 3)
    glow = np.concatenate([glowing(light), np.full(light.shape, 0.06)]).ravel()
    faces = grid(2 * ny, nx, True)
    if not closed:
        faces = faces[faces[:, 1] % nx != 0]
        side = []
        for i, turn in ((0, 1), (nx - 1, -1)):
            rows = np.arange(ny - 1)
            a, b = rows * nx + i, (rows + 1) * nx + i
            c, d = (2 * ny - 2 - rows) * nx + i, (2 * ny - 1 - rows) * nx + i
            side.append(np.stack([a, b, c, d], 1)[:, ::turn])
        faces = np.concatenate([faces, *side])
    body = Body(name, color, rings, faces)
    if body.volume() < 0:
        body.faces = body.faces[:, ::-1]
    return replace(body, glow=glow)


def litho_panel(name, color, see, wide, high, bend=0.0, step=0.45, foot=0.0):
    """A standing lithophane with its picture to the front. `bend`: degrees of the arc that it forms, 0 for a
    flat one. `foot`: height in mm that is hidden in a groove. This part is thick, because the panel stands on
    it while it prints."""

    def place(x, y, out):
        if not bend:
            return np.stack([x - wide / 2, -out, y], 2)
        r = wide / np.radians(bend)
        a = (x - wide / 2) / r
        return np.stack([(r + out) * np.sin(a), r - (r + out) * np.cos(a), y], 2)

    seen = lambda u, v: see(u, v) * (v * high >= foot)
    return litho_sheet(name, color, seen, wide, high, place, step)


def litho_tube(name, color, see, radius, high, z=0.0, step=0.5, repeat=1):
    """A lithophane all around the z axis, with the middle of the photo to the front. `repeat`: how often the
    photo appears around it."""
    around = 2 * np.pi * radius

    start = -np.pi / 2 - np.pi / repeat

    def place(x, y, out):
        a = 2 * np.pi * x / around + start
        return np.stack([(radius + out) * np.cos(a), (radius + out) * np.sin(a), y + z], 2)

    # Fade to gray at the seam, where the photo's left and right edges meet.
    def seen(u, v):
        u = u * repeat % 1
        edge = np.clip(np.minimum(u, 1 - u) / 0.04, 0, 1)
        return see(u, v) * edge + 0.5 * (1 - edge)

    return litho_sheet(name, color, seen, around, high, place, step, closed=True)


def dimmed(bodies):
    """Switches off the glow, for a picture by day."""
    return [replace(b, glow=0.0) for b in bodies]


def litho_plate(name, color, see, region, step=0.6):
    """A lithophane with any outline that lies face up. `see` covers the region's bounding box."""
    from .cake import cake
    from .work import box

    x0, y0, x1, y1 = box(region)

    def lift(x, y, _):
        return wall(see((x - x0) / (x1 - x0), (y - y0) / (y1 - y0))) - THIN

    bodies = cake([(region, 0, THIN, name, {'lift': lift, 'grid': step, 'reach': 0.1})], {name: color})
    return [
        replace(b, glow=glowing((THICK - np.clip(b.points[:, 2], THIN, THICK)) / (THICK - THIN)))
        for b in bodies
    ]
