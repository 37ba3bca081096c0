"""Every part that can be built. A family's file describes its parts with `part` and is found by itself."""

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
FOLDERS = ('parts', 'figure/parts')
KINDS = ('design', 'wear', 'attach', 'hold', 'base')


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
    """Registers the function below it, which takes the settings as `p.key` and returns Bodies in print position.

    It may return (bodies, show): `show` are the bodies as the picture presents them, assembled or lit, or a
    function that makes them: whoever moves a slider needn't wait for a dummy that wears the armor.
    `look`: how the picture sees it, see tools/picture.py. `size`: function of `p` giving the promised
    (x, y, z) in mm, None where nothing is promised; the check holds the part to it. `thin`: the share of walls
    that may be under 0.75 mm, for gear teeth and the like. `moves`: of a design with joints that print in place, how
    many pieces come off the plate, a number or a function of `p`. `nested`: pieces lie in each other, as in a puzzle.
    `play`: the least gap between any of them, in mm; gear teeth get by with less. `holds`: whether it is filled with
    soil or water and may have no hole below its rim; known by itself of planters, vases and what is shown with soil.
    `fits`: names of bodies, with commas, that in its picture may not go into each other: a phone and its holder.
    A figure part (any other `kind`) gets the figure as second argument.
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
    """Registers a shape that a new model can begin with; the function takes nothing and returns Bodies."""

    def register(make):
        row = {'id': id, 'name': name, 'cat': cat, 'thumb': True}
        STARTER_SHAPES[id] = SimpleNamespace(
            id=id, make=lambda p: make(), kind='design', settings=[], look={}, row=row
        )
        return make

    return register


def families():
    """Every file that may hold parts, as module name and path."""
    root = Path(__file__).parent.parent
    for folder in FOLDERS:
        for path in sorted((root / folder).glob('*.py')):
            if path.stem != '__init__':
                yield f'{folder.replace("/", ".")}.{path.stem}', path


def load(word=None):
    """Imports the families, or only those whose text holds the word: an owner's click shall not wait for all."""
    for module, path in families():
        if word is None or word in path.read_text('utf-8'):
            try:
                import_module(module)
            except Exception as error:
                # One faulty file must not take the whole Library away.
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


def drawn(one, params=None, figure=None):
    """What a part's function gives for these settings: bodies to print, and those to show or None."""
    params = params if isinstance(params, dict) else {}
    as_sold = params.get('as_sold') is True
    p = SimpleNamespace(
        **{r['key']: meant(r, clean(r, params.get(r['key'], r['default']), as_sold)) for r in one.settings}
    )
    result = one.make(p) if one.kind == 'design' else one.make(p, figure)
    bodies, show = result if isinstance(result, tuple) else (result, None)
    return [b for b in bodies if len(b.faces)], show


def sound(bodies):
    for b in bodies:
        b.points, b.faces = healed(b.points, b.faces)
    return bodies


def made(part_id, params=None, figure=None):
    """Bodies to print, and the function that gives those to show."""
    bodies, show = drawn(find(part_id), params, figure)
    sound(bodies)
    return bodies, show if callable(show) else lambda: show or bodies


def build(part_id, params=None, figure=None):
    """The part as printable Bodies. Settings that it doesn't know are dropped, odd values put right."""
    return made(part_id, params, figure)[0]


def catalogue():
    """The catalogue as the page and the back end read it."""
    load()
    return {
        'ref_height': 150.0,
        'categories': CATEGORIES,
        'starter_categories': STARTERS,
        'parts': [{**p.row, **lettering(p)} for p in PARTS.values()],
        'starters': [s.row for s in STARTER_SHAPES.values()],
    }


def lettering(part):
    """The font of a design's words where no setting picks it: previews without the engine draw them with it."""
    words = next((r['key'] for r in part.settings if r['type'] == 'text'), None)
    if part.kind != 'design' or words is None or any(r['key'] == 'font' for r in part.settings):
        return {}
    code = inspect.getsource(part.make)
    own = re.search(rf"text\([^,()]*\bp\.{words}\b[^,]*,[^,]*,\s*'([a-z-]+)'", code)
    any_word = own or re.search(r"text\([^,]*,[^,]*,\s*'([a-z-]+)'", code)
    return {'lettering': any_word[1]} if any_word else {}
