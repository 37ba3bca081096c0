"""Builds a maker's answer: a 3D model or only files, with a summary for the owner."""

import math
import os
import re
import unicodedata
from types import SimpleNamespace

import numpy as np
from commands import files as write
from kit.body import Body
from kit.place import way_to
from kit.text import unknown
from scene import flat_paint, hanging, laid, parts, stl, surface
from wire import Refused

from . import pictures, threemf


def form_values(params):
    """Returns the form's values as attributes: p.width instead of params['width']."""
    return SimpleNamespace(**params)


def no_letters(words, ask):
    """Returns the error for a text that gives no letters: it is empty, or no font has its characters."""
    if not words.strip():
        return Refused(ask)
    return Refused(
        "These characters can't be made in 3D: no font here has them. Use letters from A to Z, numbers or signs."
    )


def skipped_characters(words):
    """Returns a sentence about characters that no font has, starting with a space, or an empty string."""
    left_out = unknown(words)
    return f' Left out, as no font here has it: {" ".join(left_out)}' if left_out else ''


def mm(*sizes):
    """Formats sizes like `modelSize` in the page, e.g. '60 × 25 × 4.2 mm'."""
    return ' × '.join(f'{halved_up(v):g}' for v in sizes) + ' mm'


def halved_up(v):
    # `round` alone would turn 72.5 into 72. The inner `round` is needed because a measured 72.5 may be
    # 72.4999.
    step = 1 if v >= 10 else 0.1
    return round(math.floor(round(v, 2) / step + 0.5) * step, 1)


def count(n, word):
    return f'{n} {word}' if n == 1 else f'{n} {word}s'


def file_name(text, ending):
    """Returns a file name that is valid on every system."""
    # Thai and Hindi write vowels as combining marks, so these are kept. U+FE0F only follows emoji, which are
    # removed.
    is_mark = lambda c: unicodedata.category(c) in ('Mn', 'Mc') and c != '\ufe0f'
    letters = [c for c in unicodedata.normalize('NFC', text) if re.match(r'[\w\s-]', c) or is_mark(c)]
    # Without the "&", "Zoë & Max" would have two spaces in the middle.
    name = ' '.join(''.join(letters).split())[:50].strip() or 'Model'
    # Windows reserves these names for devices. "Con" is also a person's name.
    if re.fullmatch(r'con|prn|aux|nul|(?:com|lpt)\d', name, re.I):
        name += ' model'
    return f'{name}.{ending}'


def free_path(out, name):
    """Returns a path in the job's folder that doesn't exist yet."""
    base, ending = os.path.splitext(name)
    path, n = os.path.join(out, name), 2
    while os.path.exists(path):
        path, n = os.path.join(out, f'{base} {n}{ending}'), n + 1
    return path


def file_entry(path, label, type_=None):
    return {'path': path, 'label': label, 'type': type_ or os.path.splitext(path)[1][1:]}


def parted(bodies, needs=()):
    """Converts the kit's bodies to parts of the model. Bodies with the same name become one part."""
    groups = {}
    for b in bodies:
        groups.setdefault(b.name, []).append(b)
    return [
        parts.make(name, *surface.from_bodies(group), needs=list(needs)) for name, group in groups.items()
    ]


def note_places(made, bodies, built):
    """Stores where each part belongs in the assembled object, and how long it is there. assembly.py needs
    both to put the parts together, even if the model was resized. `bodies`: as they print; `built`:
    assembled."""
    for part in made:
        name = parts.facts(part)['name']
        matrix = way_to(*(next(body for body in group if body.name == name) for group in (bodies, built)))
        matrix = (matrix @ parts.matrix(part)).round(5).tolist()
        parts.note(part, belongs={'way': matrix, 'long': longest(part)})


def longest(part):
    """Returns the diagonal of the part's own bounding box, in mm. It doesn't depend on how the part is
    rotated."""
    stretch = np.linalg.norm(parts.matrix(part)[:3, :3], axis=0)
    return float(np.linalg.norm(np.ptp(parts.shape(part).points, axis=0) * stretch))


def model(
    out,
    bodies,
    title,
    summary,
    say=None,
    show=None,
    files=(),
    look='print',
    shot=None,
    colored=True,
    size=True,
    plates=(),
    needs=(),
    built=(),
    doubt='',
):
    """Saves a model and returns the answer.

    - `bodies`: what is printed, or None for the parts that are in the scene already
    - `show`: what the picture shows instead of `bodies`
    - `shot`: more options for the picture, see `pictures.of_parts`
    - `built`: the same bodies, assembled
    - `colored`: if there are several colors, also save a 3MF with all of them. False if nobody has chosen the
      colors: on a plate with other models, the piece then takes a filament that is there anyway
    - `plates`: the files for each print, if one print isn't enough
    - `needs`: 'vase_mode' or 'solid_infill', if the bodies print correctly only with that slicer setting
    - `doubt`: the sentence of the summary that warns of a possible misprint. For a buyer's piece, the seller
      sees only this sentence.
    """
    files = list(files)
    if bodies is not None and not bodies:
        raise Refused('Nothing was left to make. Try other settings.')
    if say:
        say('Taking its picture')
    preview = os.path.join(out, 'preview.png')
    shot = shot or {}
    if bodies is not None:
        pictures.of_bodies(show or bodies, preview, look, **shot)
        made = parted(bodies, needs)
        if built:
            note_places(made, bodies, built)
        for part in [] if colored else made:
            parts.note(part, any_color=parts.palette(part))
    else:
        pictures.of_parts(parts.solid(), preview, look, **shot)
    if say:
        say('Saving the files')
    printed = parts.printed()
    low, high = parts.bounds(printed)
    with laid.out(printed):
        whole, asks = stl.whole(printed), hanging.needs(printed)
    place = {k: os.path.join(out, 'model.' + k) for k in ('blend', 'glb', 'stl')}
    stl.save(place['stl'], whole, asks)
    write.blend(place['blend'])
    write.glb(place['glb'])
    flat_paint.flatten(printed)
    tints = {c for part in printed for c in parts.palette(part)}
    # If the maker has written a 3MF with the pieces side by side, slicers should get that one.
    together = [f['path'] for f in files if f['path'].endswith('.3mf')]
    if colored and len(tints) > 1 and not together:
        path = free_path(out, file_name(title, '3mf'))
        threemf.save_things(path, *threemf.things(printed, title))
        files.append(file_entry(path, 'All colors in one file, for multicolor printers'))
        together = [path]
    dims = mm(*(high - low))
    return {
        'kind': 'model',
        'title': title,
        'summary': f'{dims}. {summary}' if size else summary,
        'doubt': doubt.strip(),
        'files': files,
        'preview': preview,
        'model': {
            **place,
            **({'threemf': together[0]} if len(together) == 1 else {}),
            **({'plates': list(plates)} if plates else {}),
            'preview': preview,
        },
        'stats': {'faces': len(whole.sizes), 'size_mm': np.round(high - low, 2)},
        'open_edges': whole.open_edges(),
    }


def only_files(title, summary, files, preview=None, **more):
    return {'kind': 'files', 'title': title, 'summary': summary, 'files': files, 'preview': preview, **more}


def of_part(part, name=None):
    """Splits a part of the open model into one body per color, for pictures and files."""
    shape = parts.shape(part, True)
    t, owner = shape.triangles()
    names = parts.palette(part)
    slots = np.minimum(shape.colors[owner], len(names) - 1)
    return [
        Body(name or parts.facts(part)['name'], names[s], shape.points, t[slots == s])
        for s in np.unique(slots)
    ]


def surface_of(bodies):
    return surface.from_bodies(bodies if isinstance(bodies, list) else [bodies])[0]


def body_of(shape, name, color):
    return Body(name, color, shape.points, shape.triangles()[0])
