import numpy as np
from edit import op
from scene import colors, lettering, made, parts, shapes
from wire import Refused

SIZES = {'ring': (40, 40, 8), 'text': (0, 12, 4)}


def stand(shape, at):
    """Returns the matrix for a new shape, which puts the middle of its underside at `at`. Without `at`, the shape gets
    a free place on the plate."""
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
    if shape != 'text':
        solid = shapes.MAKERS[shape](size)
        part = parts.make(parts.own_name(shape.capitalize()), solid, [color], 'mesh', stand(solid, at))
        return {'select': [parts.id_of(part)]}
    solid = lettering.solid(text[:60], font, size)
    facts = {'text': text[:60], 'font': font or lettering.PLAIN, 'size': size}
    part = parts.make(text.strip()[:30], solid, [color], 'text', stand(solid, at), letters=facts)
    made.remember(part, [color])
    return {'select': [parts.id_of(part)]}
