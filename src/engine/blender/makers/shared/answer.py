"""What a maker gives back: the model with its files, or files alone, and the sentence that goes with them."""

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


def asked(params):
    """The form's values as p.width instead of params['width']."""
    return SimpleNamespace(**params)


def untyped(words, ask):
    """Why there are no letters: nothing was typed, or nothing that can be drawn."""
    if not words.strip():
        return Refused(ask)
    return Refused(
        "These characters can't be made in 3D: no font here has them. Use letters from A to Z, numbers or signs."
    )


def skipped(words):
    """Tells the owner which characters are missing, after a blank."""
    left_out = unknown(words)
    return f' Left out, as no font here has it: {" ".join(left_out)}' if left_out else ''


def mm(*sizes):
    """'60 × 25 × 4.2 mm', as the page says it (`modelSize`)."""
    return ' × '.join(f'{halved_up(v):g}' for v in sizes) + ' mm'


def halved_up(v):
    # Python's own rounding makes 72 of 72.5, and what was measured is never quite 72.5.
    step = 1 if v >= 10 else 0.1
    return round(math.floor(round(v, 2) / step + 0.5) * step, 1)


def count(n, word):
    return f'{n} {word}' if n == 1 else f'{n} {word}s'


def file_name(text, ending):
    """A name that every system takes."""
    # Thai and Hindi write vowels as marks; an emoji's mark goes with it.
    is_mark = lambda c: unicodedata.category(c) in ('Mn', 'Mc') and c != '\ufe0f'
    letters = [c for c in unicodedata.normalize('NFC', text) if re.match(r'[\w\s-]', c) or is_mark(c)]
    # "Zoë & Max" has one blank in the middle, not two.
    name = ' '.join(''.join(letters).split())[:50].strip() or 'Model'
    # Windows keeps these names for devices. Con is also a person's.
    if re.fullmatch(r'con|prn|aux|nul|(?:com|lpt)\d', name, re.I):
        name += ' model'
    return f'{name}.{ending}'


def free(out, name):
    """A path in the job's folder that is still free."""
    base, ending = os.path.splitext(name)
    path, n = os.path.join(out, name), 2
    while os.path.exists(path):
        path, n = os.path.join(out, f'{base} {n}{ending}'), n + 1
    return path


def entry(path, label, type_=None):
    return {'path': path, 'label': label, 'type': type_ or os.path.splitext(path)[1][1:]}


def parted(bodies, needs=()):
    """The kit's bodies as the model's parts, one for each name."""
    groups = {}
    for b in bodies:
        groups.setdefault(b.name, []).append(b)
    return [
        parts.make(name, *surface.from_bodies(group), needs=list(needs)) for name, group in groups.items()
    ]


def belong(made, bodies, built):
    """Keeps with each part where it stands in the finished thing, and how long it is there."""
    for part in made:
        name = parts.facts(part)['name']
        way = way_to(*(next(one for one in some if one.name == name) for some in (bodies, built)))
        way = (way @ parts.matrix(part)).round(5).tolist()
        parts.note(part, belongs={'way': way, 'long': longest(part)})


def longest(part):
    """From corner to corner, whichever way it lies."""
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
    """Answers a model. `bodies`: what is printed, or None for the parts that are in the scene already. `show`: what
    the picture shows instead; `shot`: how, see pictures.take. `built`: the same bodies put together.
    `colored`: several colours also as one 3MF. `plates`: the files of each print, where one doesn't hold all.
    `needs`: 'vase_mode' or 'solid_infill', where only that setting of a slicer prints the bodies right. `doubt`: what of the
    summary may cost a print; of a buyer's piece its seller hears that alone."""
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
            belong(made, bodies, built)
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
    # The pieces on their plates, in their colours, are what a slicer wants of such a model.
    together = [f['path'] for f in files if f['path'].endswith('.3mf')]
    if colored and len(tints) > 1 and not together:
        path = free(out, file_name(title, '3mf'))
        threemf.save_things(path, *threemf.things(printed, title))
        files.append(entry(path, 'All colors in one file, for multicolor printers'))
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
    """A part of the open model as one body for each of its colours, for pictures and files."""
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
