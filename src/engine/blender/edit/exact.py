"""Operations for exact parts, which the Part maker builds from measurements."""

import numpy as np
from edit import op
from edit.add import stand
from edit.mods import remade
from scene import lettering, made, parts, surface
from wire import Refused


def solid(kind, values):
    """Returns the part's surface with its origin in the middle of the underside, its colors, and all values that were
    used."""
    import exact

    bodies, used = exact.build(kind, values)
    shape, palette = surface.from_bodies(bodies)
    low, high = shape.points.min(0), shape.points.max(0)
    shape.points = shape.points - [*((low + high) / 2)[:2], low[2]]
    return shape, palette, used


@op('cad_new')
def cad_new(kind, values):
    import exact

    shape, palette, used = solid(kind, values)
    name = exact.kinds.KINDS[kind].row['name']
    new = parts.make(name, shape, palette, 'exact', stand(shape, None), exact={'kind': kind, 'values': used})
    made.remember(new, palette)
    return {'select': [parts.id_of(new)]}


def reword(part, values):
    """Replaces the letters of a text. Their place and size stay."""
    f = parts.facts(part)
    old = f['letters']
    now = {**old, **values, 'text': str(values.get('text', old['text']))[:60]}
    color = parts.palette(part)[:1]
    remade(part, lettering.solid(now['text'], now['font'], now['size']), color)
    named = f['name'] == old['text'].strip()[:30]
    parts.note(part, letters=now, name=now['text'].strip()[:30] if named else f['name'])


@op('cad_rebuild')
def cad_rebuild(id, values):
    part = parts.find(id)
    if 'letters' in parts.facts(part):
        reword(part, values)
        return {'select': [id]}
    now = parts.facts(part).get('exact')
    if not now or now['kind'].startswith('hw_'):
        raise Refused('This part has no numbers to change.')
    shape, palette, used = solid(now['kind'], {**now['values'], **values})
    remade(part, shape, palette)
    parts.note(part, exact={'kind': now['kind'], 'values': used})
    return {'select': [id]}


@op('cad_hw_place')
def cad_hw_place(hardware, size, at=None, hole=False):
    import exact

    name, bodies = exact.hardware.build(hardware, size, hole)
    shape, palette = surface.from_bodies(bodies)
    m = np.eye(4)
    if at is None:
        m = stand(shape, None)
        m[2, 3] = -shape.points[:, 2].min()
    else:
        m[:3, 3] = at
    facts = {'exact': {'kind': f'hw_{hardware}', 'values': {'size': size}}}
    if hole:
        part = parts.make(f'{name} hole', shape, ['#8d99a6'], 'hole', m, **facts)
    else:
        # Hardware is bought, not printed.
        part = parts.make(name, shape, palette, 'exact', m, 'metal', buy=name, **facts)
    return {'select': [parts.id_of(part)]}
