"""Moving, turning and resizing parts."""

import numpy as np
from edit import op
from edit.mods import grown, place
from scene import footing, parts
from wire import Refused


def matrix(move):
    return np.array(move['matrix'], float).reshape(4, 4)


def resizes(move):
    return not np.allclose(np.linalg.norm(matrix(move)[:3, :3], axis=0), grown(parts.find(move['id'])), 1e-4)


@op('xform')
def xform(items):
    given = {move['id'] for move in items}
    # Supports are made anew for what moves with them.
    moved = parts.dressed(given)
    with footing.carrying(moved if any(map(resizes, items)) else []):
        for move in items:
            part = parts.find(move['id'])
            if part not in moved:
                continue
            old, new = parts.matrix(part), matrix(move)
            if abs(np.linalg.det(new[:3, :3])) < 1e-15:
                raise Refused('A part needs a size above 0 in every direction.')
            place(part, new)
            # What a figure wears goes along, unless the page moved it too.
            for worn in parts.every():
                if parts.facts(worn).get('on') == move['id'] and parts.id_of(worn) not in given:
                    place(worn, new @ np.linalg.inv(old) @ parts.matrix(worn))
