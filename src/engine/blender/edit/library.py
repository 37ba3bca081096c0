"""Designs and figure parts of the Library."""

import ntpath
import os

import numpy as np
from edit import op
from edit.mods import remade
from scene import made, parts, surface
from wire import Refused


def found(id):
    from parts import registry

    try:
        return registry.find(id)
    except registry.UnknownPart as error:
        raise Refused(str(error)) from None


def checked(one, params, new=()):
    """
    Photos come from the Library photos folder only. Another computer, which built the model, has that elsewhere. With a
    `new` one, others that are gone count as not picked yet: the owner can only pick one after the other.
    """
    folder = os.environ.get('PLM_LIB_PHOTOS')
    rows = [row['key'] for row in one.settings if row['type'] == 'photo' and params.get(row['key'])]
    photos = {key: os.path.join(folder or '', ntpath.basename(str(params[key]))) for key in rows}
    for key, path in photos.items():
        if folder and os.path.isfile(path):
            continue
        if key in new or not any(other in new for other in rows):
            raise Refused('That photo is no longer there. Pick it again.')
        photos[key] = ''
    return {**params, **photos}


def design(one, params):
    from parts import registry

    bodies = registry.build(one.id, params)
    if not bodies:
        raise Refused('No font here has these letters, so nothing would be left. Use letters from A to Z.')
    return surface.from_bodies(bodies)


def needs(one):
    """Light draws a photo through its wall, and would show the pattern of the infill too."""
    return ['solid_infill'] if any(row['type'] == 'photo' for row in one.settings) else []


@op('part')
def part(part, params, plate=False, on=None, replace=None):
    one = found(part)
    params = checked(one, params)
    if one.kind != 'design':
        return worn(one, params, on)
    shape, palette = design(one, params)
    m = np.eye(4)
    if replace:
        old = parts.find(replace)
        m = parts.matrix(old)
        parts.remove(old)
    else:
        low, high = shape.points.min(0), shape.points.max(0)
        x, y = parts.free_spot(*(high - low)[:2])
        m[:2, 3] = x - (low[0] + high[0]) / 2, y - (low[1] + high[1]) / 2
    new = parts.make(
        parts.own_name(one.row['name']),
        shape,
        palette,
        'design',
        m,
        design={'part': part, 'params': params},
        needs=needs(one),
        **({'moves': True} if one.moves else {}),
    )
    made.done(new, palette)
    if plate:
        parts.drop([new])
    return {'select': [parts.id_of(new)]}


def worn(one, params, on):
    from figure import api

    figures = parts.every(['figure'])
    if on and parts.facts(parts.find(on))['kind'] == 'figure':
        figure = parts.find(on)
    elif figures:
        figure = figures[-1]
    else:
        raise Refused(f'{one.row["name"]} goes onto a figure. Start with one of the bodies first.')
    return {'select': [parts.id_of(api.wear(figure, one.id, params))]}


@op('part_update')
def part_update(id, params):
    old = parts.find(id)
    f = parts.facts(old)
    if 'design' not in f:
        raise Refused('This part has no settings to change.')
    one = found(f['design']['part'])
    params = checked(one, {**f['design']['params'], **params}, params)
    if f['kind'] == 'worn':
        from figure import api

        api.rewear(old, params)
        # A longer sleeve covers other skin.
        api.changed(parts.find(f['on']))
    else:
        shape, palette = design(one, params)
        remade(old, shape, palette)
        parts.note(old, design={'part': one.id, 'params': params}, moves=True if one.moves else None)
    return {'select': [id]}
