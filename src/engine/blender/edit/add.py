"""New shapes."""

import numpy as np
from edit import op
from scene import colors, parts, shapes
from wire import Refused

SIZES = {'ring': (40, 40, 8), 'text': (0, 12, 4)}


def stand(shape, at):
    """The place for a new shape: its foot's middle at `at`, or free on the plate."""
    m = np.eye(4)
    if at is None:
        width, depth = np.ptp(shape.points, axis=0)[:2]
        m[:2, 3] = parts.free_spot(width, depth)
    else:
        m[:3, 3] = at
    return m


@op('add')
def add(shape, size=None, at=None, color=colors.PLAIN, text='Hello', font=None):
    size = size or SIZES.get(shape, (20, 20, 20))
    if min(size[1:]) <= 0 or max(size) > 5000 or (size[0] <= 0 and shape != 'text'):
        raise Refused('Give the new shape a size above 0.')
    if shape == 'text':
        from scene import lettering

        made = lettering.solid(text[:60], font, size)
        name = text.strip()[:30]
    else:
        made = shapes.MAKERS[shape](size)
        name = shape.capitalize()
    more = {'text': text[:60]} if shape == 'text' else {}
    part = parts.make(name, made, [color], 'text' if shape == 'text' else 'mesh', stand(made, at), **more)
    return {'select': [parts.id_of(part)]}
