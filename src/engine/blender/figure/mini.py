"""Makes a figure and everything it wears into one small body that a nozzle can print."""

import numpy as np

from scene import parts, solid, surface
from wire import Refused

from . import build
from .solid import slab


def minify(part, height=32.0, base='round', resin=False):
    """Makes a small copy of a figure with everything it wears, as one new part that can be printed. Thin
    things are thickened until a nozzle can print them."""
    group = parts.dressed([parts.id_of(part)])
    whole_ = [(parts.shape(o, True), parts.palette(o)) for o in group]
    low = min(s.points[:, 2].min() for s, _ in whole_)
    top = max(s.points[:, 2].max() for s, _ in whole_)
    if not 8 <= height <= 400:
        raise Refused('Give the mini a height between 8 and 400 mm.')
    # A base of 2.8 mm has room for a magnet that is 2 mm thick.
    foot = 0 if base == 'none' else min(max(height * 0.075, 2.8), 4)
    k = (height - foot) / (top - low)
    least = 0.35 if resin else 0.8
    grow = float(np.clip((least - 1.6 * k) / 2 / k, 0, 1.5)) * k
    palette, shapes = [], []
    middle = None
    for s, own in whole_:
        s.points = (s.points - (0, 0, low)) * k
        if middle is None:
            middle = (s.points.min(0) + s.points.max(0))[:2] / 2
        s.points[:, :2] -= middle
        if grow:
            s.points += grow * s.point_normals()
        for c in own:
            if c not in palette:
                palette.append(c)
        s.colors = np.array([palette.index(c) for c in own], np.int32)[np.minimum(s.colors, len(own) - 1)]
        shapes.append(s)
    if foot:
        feet = np.concatenate([s.points[s.points[:, 2] < 0.06 * height] for s in shapes])
        reach = max(np.linalg.norm(feet[:, :2], axis=1).max() + 0.04 * height, 0.24 * height)
        shapes = [
            s.moved(np.array([[1, 0, 0, 0], [0, 1, 0, 0], [0, 0, 1, foot - 0.02 * foot], [0, 0, 0, 1]]))
            for s in shapes
        ]
        palette.append('#3a3d46')
        shapes.append(plinth(base, reach, foot, len(palette) - 1))
    whole = surface.merged(shapes)
    # Wide things would otherwise get millions of faces.
    area = np.linalg.norm(whole.normals(), axis=1).sum() / 2
    mini = biggest(solid.skin(whole, max(height / 360, 0.09 if resin else 0.12, (area / 500_000) ** 0.5)))
    mini.points[:, 2] -= mini.points[:, 2].min()
    mini.points[:, 2][mini.points[:, 2] < height / 500] = 0
    used, mini.colors = np.unique(mini.colors, return_inverse=True)
    mini.colors = mini.colors.astype(np.int32)
    x, y = parts.free_spot(*np.ptp(mini.points, axis=0)[:2])
    m = np.eye(4)
    m[:2, 3] = x, y
    return parts.make(parts.facts(part)['name'] + ' mini', mini, [palette[i] for i in used], 'mini', m)


def plinth(base, reach, high, color):
    a = np.linspace(0, 2 * np.pi, 96, endpoint=False)
    o = np.stack([np.cos(a), np.sin(a)], 1)
    if base in ('square', 'hex'):
        n = 4 if base == 'square' else 6
        b = (a + (np.pi / 4 if n == 4 else 0)) % (2 * np.pi / n) - np.pi / n
        o = o * (np.cos(np.pi / n) / np.cos(b))[:, None] * (1.3 if n == 4 else 1.12)
    return build.from_solid(slab(o * reach, 0, high, high * 0.3, (0, 0)), color)


def biggest(s):
    """The surface without cavities and loose crumbs."""
    label = s.shells()
    if label.max(initial=0) == 0:
        return s
    volumes = s.volumes(label)
    return s.faces_kept((volumes > 0.01 * volumes.max())[label])
