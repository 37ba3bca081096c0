"""Designs and figure parts of the Library."""

import ntpath
import os

import numpy as np
from edit import op
from edit.mods import remade
from scene import made, parts, surface
from wire import Refused


def find_entry(id):
    from parts import registry

    try:
        return registry.find(id)
    except registry.UnknownPart as error:
        raise Refused(str(error)) from None


def checked(entry, params, new=()):
    """Gives photo settings their full path. Photos may only come from the Library photos folder. The model may have
    been built on another computer, where that folder is elsewhere, so only the file's name counts.

    `new`: the settings that the owner has just changed. If a photo is among them, other missing photos count as not
    picked yet, because the owner can only pick one after the other.
    """
    folder = os.environ.get('PLM_LIB_PHOTOS')
    rows = [row['key'] for row in entry.settings if row['type'] == 'photo' and params.get(row['key'])]
    photos = {key: os.path.join(folder or '', ntpath.basename(str(params[key]))) for key in rows}
    for key, path in photos.items():
        if folder and os.path.isfile(path):
            continue
        if key in new or not any(other in new for other in rows):
            raise Refused('That photo is no longer there. Pick it again.')
        photos[key] = ''
    return {**params, **photos}


def design(entry, params):
    from parts import registry

    bodies = registry.build(entry.id, params)
    if not bodies:
        raise Refused('No font here has these letters, so nothing would be left. Use letters from A to Z.')
    return surface.from_bodies(bodies)


def needs(entry):
    """A wall with a photo must be solid. Light that shines through it would also show the pattern of the infill."""
    return ['solid_infill'] if any(row['type'] == 'photo' for row in entry.settings) else []


@op('part')
def part(part, params, plate=False, on=None, replace=None):
    entry = find_entry(part)
    params = checked(entry, params)
    if entry.kind != 'design':
        return worn(entry, params, on)
    shape, palette = design(entry, params)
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
        parts.own_name(entry.row['name']),
        shape,
        palette,
        'design',
        m,
        design={'part': part, 'params': params},
        needs=needs(entry),
        **({'moves': True} if entry.moves else {}),
    )
    made.remember(new, palette)
    if plate:
        parts.drop([new])
    return {'select': [parts.id_of(new)]}


def worn(entry, params, on):
    from figure import api

    figures = parts.every(['figure'])
    if on and parts.facts(parts.find(on))['kind'] == 'figure':
        figure = parts.find(on)
    elif figures:
        figure = figures[-1]
    else:
        raise Refused(f'{entry.row["name"]} goes onto a figure. Start with one of the bodies first.')
    return {'select': [parts.id_of(api.wear(figure, entry.id, params))]}


@op('part_update')
def part_update(id, params):
    old = parts.find(id)
    f = parts.facts(old)
    if 'design' not in f:
        raise Refused('This part has no settings to change.')
    entry = find_entry(f['design']['part'])
    params = checked(entry, {**f['design']['params'], **params}, params)
    if f['kind'] == 'worn':
        from figure import api

        api.rewear(old, params)
        # A longer sleeve, for example, covers more skin.
        api.changed(parts.find(f['on']))
    else:
        shape, palette = design(entry, params)
        remade(old, shape, palette)
        parts.note(old, design={'part': entry.id, 'params': params}, moves=True if entry.moves else None)
    return {'select': [id]}
