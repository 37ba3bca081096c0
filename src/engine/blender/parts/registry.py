"""Finds the parts of the Library: designs, and clothes and other parts for figures.

Each part is a function in one of the files of this folder. It is registered with `part`, and returns bodies:
closed meshes with a name and a color. kit/README.md explains how to write a part.
"""

import inspect
import re
from importlib import import_module
from pathlib import Path
from traceback import print_exception
from types import SimpleNamespace

from kit.heal import healed

from .categories import CATEGORIES, STARTERS
from .settings import clean, meant

PARTS = {}
STARTER_SHAPES = {}
BROKEN = {}


class UnknownPart(ValueError):
    pass


def part(
    id,
    name,
    cat,
    sub=None,
    settings=(),
    blurb=None,
    note=None,
    kind='design',
    color=None,
    pair=False,
    align=False,
    look=None,
    size=None,
    thin=0.02,
    moves=None,
    nested=False,
    play=0.27,
    holds=None,
    fits='',
):
    """Registers the function below it as a part. The function gets `p`, with the chosen value of each setting
    under the setting's key. It returns the bodies in the position in which they print.

    It may also return (bodies, show). `show` are the bodies for the picture, for example assembled or lit. If
    they take long to build, `show` is a function that returns them, because an owner who moves a slider
    shouldn't wait for them.

    - `look`: camera and light of the picture, see build/parts/picture.py
    - `size`: function of `p` that returns the promised (x, y, z) in mm, with None for a length that isn't
      promised. `npm run parts -- check` compares the part with it.
    - `thin`: share of the walls that may be thinner than 0.75 mm, for gear teeth and the like
    - `moves`: for parts with joints that print in place, how many pieces the print consists of. Pieces that
      a joint links count separately. A number, or a function of `p`.
    - `nested`: the pieces lie inside each other, as in a puzzle
    - `play`: least gap between any two pieces, in mm; gear teeth need less
    - `holds`: whether the part is filled with soil or water and so mustn't have a hole below its rim. By
      default, this is true for planters, vases and parts that are shown with soil.
    - `fits`: names of bodies, separated by commas, that mustn't overlap in the picture, such as a phone and
      its holder
    - `kind`: anything other than 'design' is a part for figures. Its function gets the figure as a second
      argument.
    """

    def register(make):
        if id in PARTS:
            raise ValueError(f'Two parts are called {id}.')
        rows = list(settings)
        PARTS[id] = SimpleNamespace(
            id=id,
            make=make,
            kind=kind,
            settings=rows,
            look=look or {},
            size=size,
            thin=thin,
            moves=moves,
            nested=nested,
            play=play,
            holds=holds,
            fits=[name for name in fits.split(', ') if name],
            module=make.__module__,
            row={
                'id': id,
                'name': name,
                'cat': cat,
                'sub': sub,
                'kind': kind,
                'pair': pair,
                **({'align': True} if align else {}),
                'color': color or next((r['default'] for r in rows if r['type'] == 'color'), '#f1e6d2'),
                'params': rows,
                **({'blurb': blurb} if blurb else {}),
                **({'note': note} if note else {}),
                'thumb': True,
            },
        )
        return make

    return register


def starter(id, name, cat):
    """Registers a shape that a new model can start from. Its function takes no arguments and returns
    bodies."""

    def register(make):
        row = {'id': id, 'name': name, 'cat': cat, 'thumb': True}
        STARTER_SHAPES[id] = SimpleNamespace(
            id=id, make=lambda p: make(), kind='design', settings=[], look={}, row=row
        )
        return make

    return register


def families():
    """Yields the module name and the path of every file in this folder."""
    for path in sorted(Path(__file__).parent.glob('*.py')):
        if path.stem != '__init__':
            yield f'parts.{path.stem}', path


def load(word=None):
    """Imports the files that define parts. With `word`, imports only files that contain it, so that an
    owner's click doesn't wait for all of them."""
    for module, path in families():
        if word is None or word in path.read_text('utf-8'):
            try:
                import_module(module)
            except Exception as error:
                # Skip a broken file, so that the rest of the Library still works.
                BROKEN[module] = error
                print_exception(error)


def find(part_id):
    if part_id not in PARTS:
        load(f"'{part_id}'")
    if part_id not in PARTS:
        load()
    if part_id in STARTER_SHAPES:
        return STARTER_SHAPES[part_id]
    if part_id not in PARTS:
        raise UnknownPart('This design is not in the Library any more.')
    return PARTS[part_id]


def drawn(entry, params=None, figure=None):
    """Calls a part's function with these settings. Returns the bodies to print, and what the function
    returned as `show`, or None."""
    params = params if isinstance(params, dict) else {}
    as_sold = params.get('as_sold') is True
    p = SimpleNamespace(
        **{r['key']: meant(r, clean(r, params.get(r['key'], r['default']), as_sold)) for r in entry.settings}
    )
    result = entry.make(p) if entry.kind == 'design' else entry.make(p, figure)
    bodies, show = result if isinstance(result, tuple) else (result, None)
    return [b for b in bodies if len(b.faces)], show


def sound(bodies):
    for b in bodies:
        b.points, b.faces = healed(b.points, b.faces)
    return bodies


def made(part_id, params=None, figure=None):
    """Returns the bodies to print, and a function that returns those for the picture."""
    bodies, show = drawn(find(part_id), params, figure)
    sound(bodies)
    return bodies, show if callable(show) else lambda: show or bodies


def build(part_id, params=None, figure=None):
    """Returns the bodies to print. Unknown settings are ignored, and invalid values are corrected."""
    return made(part_id, params, figure)[0]


def catalogue():
    """Returns the catalogue for the page and the back end."""
    load()
    return {
        'ref_height': 150.0,
        'categories': CATEGORIES,
        'starter_categories': STARTERS,
        'parts': [{**p.row, **lettering(p)} for p in PARTS.values()],
        'starters': [s.row for s in STARTER_SHAPES.values()],
    }


def lettering(part):
    """Returns the font that a design uses for its words, if no setting chooses it. Previews that are drawn
    without the engine use this font. It is read from the source code of the design's function."""
    words = next((r['key'] for r in part.settings if r['type'] == 'text'), None)
    if part.kind != 'design' or words is None or any(r['key'] == 'font' for r in part.settings):
        return {}
    code = inspect.getsource(part.make)
    own = re.search(rf"text\([^,()]*\bp\.{words}\b[^,]*,[^,]*,\s*'([a-z-]+)'", code)
    any_word = own or re.search(r"text\([^,]*,[^,]*,\s*'([a-z-]+)'", code)
    return {'lettering': any_word[1]} if any_word else {}
