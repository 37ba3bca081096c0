"""Registers the starter shapes for the Library. figure/starters.py builds them."""

import numpy as np

from figure.starters import STARTERS
from kit.body import Body
from parts.registry import starter


def bodies(id):
    """Builds the shape in Blender's scene like a real one, returns it as bodies, and removes it from the
    scene."""
    from scene import parts

    out = []
    for part in STARTERS[id].make():
        s, palette = parts.shape(part, True), parts.palette(part)
        t, owner = s.triangles()
        color = s.colors[owner]
        for i in np.unique(color):
            used, faces = np.unique(t[color == i], return_inverse=True)
            out.append(Body(f'{id} {i}', palette[i], s.points[used], faces.reshape(-1, 3)))
        parts.remove(part)
    return out


for _one in STARTERS.values():
    starter(_one.id, _one.name, _one.cat)(lambda id=_one.id: bodies(id))
