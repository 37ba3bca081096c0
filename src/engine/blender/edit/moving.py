"""Moving, turning and resizing parts."""

import numpy as np
from edit import op
from edit.faces import reposition
from edit.mods import grown, place
from edit.sculpt import offsets, store
from edit.whole import reworked
from scene import footing, parts, surface
from wire import Refused


def matrix(move):
    return np.array(move['matrix'], float).reshape(4, 4)


def resizes(move):
    return not np.allclose(np.linalg.norm(matrix(move)[:3, :3], axis=0), grown(parts.find(move['id'])), 1e-4)


def upwards(m):
    """Returns the direction within the part that points up in the world."""
    return m[2, :3] / np.linalg.norm(m[2, :3])


def tips(move):
    return not np.allclose(upwards(matrix(move)), upwards(parts.matrix(parts.find(move['id']))), atol=1e-4)


def slants(m):
    """True if the matrix slants right angles, as pulling a turned part wider does."""
    ways = m[:3, :3] / np.linalg.norm(m[:3, :3], axis=0)
    return not np.allclose(ways.T @ ways, np.eye(3), atol=1e-4)


def worked_in(part, m):
    """Applies a slanting matrix to the points of the part, because a part itself only has a place, a rotation and a
    size. Returns the rest of the matrix, which is the place."""
    turn = m[:3, :3].T
    f = parts.facts(part)
    for level in range(f.get('levels', {'count': 1})['count'] - 1):
        store(part, level, surface.read(part[f'level {level}']).points @ turn)
    for stroke in f.get('strokes', []):
        offset = offsets(part.data, stroke['name']) @ turn
        layer = part.data.attributes['strokes ' + stroke['name']]
        layer.data.foreach_set('vector', offset.astype(np.float32).reshape(-1))
    reposition(part, parts.shape(part, plain=True).points @ turn)
    reworked(part)
    left = np.eye(4)
    left[:3, 3] = m[:3, 3]
    return left


@op('xform')
def xform(items):
    moved_ids = {move['id'] for move in items}
    # Supports that were picked as well aren't moved. They are made anew for the moved model, see supports.py.
    moved = parts.dressed(moved_ids)
    with (
        footing.carrying(moved if any(map(resizes, items)) else []),
        footing.resting(parts.dressed([move['id'] for move in items if tips(move)])),
    ):
        for move in items:
            part = parts.find(move['id'])
            if part not in moved:
                continue
            old, new = parts.matrix(part), matrix(move)
            if abs(np.linalg.det(new[:3, :3])) < 1e-15:
                raise Refused('A part needs a size above 0 in every direction.')
            place(part, worked_in(part, new) if slants(new) else new)
            # Everything that a figure wears moves along, unless the page has moved it, too.
            for worn in parts.every():
                if parts.facts(worn).get('on') == move['id'] and parts.id_of(worn) not in moved_ids:
                    place(worn, new @ np.linalg.inv(old) @ parts.matrix(worn))
