"""Parts of models saved before it was noted what their settings had made, or which print they belong to."""

import os
import re

import bpy
from edit import exact, library
from scene import lettering, made, parts


def again(f):
    """The surface and colours that a part's settings make; None when it has none."""
    if f['kind'] == 'design' and 'design' in f:
        one = library.found(f['design']['part'])
        return library.design(one, library.checked(one, f['design']['params']))
    if 'letters' in f:
        words = f['letters']
        return lettering.solid(words['text'], words['font'], words['size']), []
    if 'exact' in f and not f['exact']['kind'].startswith('hw_'):
        return exact.solid(f['exact']['kind'], f['exact']['values'])[:2]
    return None


def plates():
    """The 3D Studio laid the second plate's file beside such a model."""
    if os.path.exists(os.path.join(os.path.dirname(bpy.data.filepath), 'plate_2.stl')):
        for part in parts.every():
            f = parts.facts(part)
            if 'plate' not in f and (n := re.match(r'Plate (\d+)\b', f['name'])):
                parts.note(part, plate=int(n[1]))


def recall():
    """So that they tell, too, what was shaped or painted by hand."""
    plates()
    for part in parts.every():
        f = parts.facts(part)
        if 'made' in f:
            continue
        try:
            found = again(f)
        except Exception:  # A design or photo that is gone can't have other settings either.
            continue
        if found:
            made.would_be(part, *found)
