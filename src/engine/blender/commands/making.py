"""Models that come from outside the editor: imported files, starter shapes, the 3D Studio's makers."""

import importlib
import os
import re

import contain
import numpy as np
from commands import command
from commands.scene import empty
from scene import hanging, importing, parts
from wire import Refused, say


@command('import')
def import_(path, name, size_mm, fit='longest', location=(0, 0, 0)):
    """Adds a model that an online AI service has made, standing on `location`. `size_mm` is its height if `fit` is
    'height', else its longest side."""
    made = importing.parts_of(path, 'glb', name or 'Model')
    low, high = parts.bounds(made)
    size = high - low
    scale = size_mm / max(size[2] if fit == 'height' and size[2] > 0 else size.max(), 1e-9)
    importing.scaled(made, scale)
    low, high = parts.bounds(made)
    way = np.array(location, float) - [*((low + high) / 2)[:2], low[2]]
    for part in made:
        m = parts.matrix(part)
        m[:3, 3] += way
        parts.place(part, m)
    return {'scene': parts.summary()}


@command('user_import')
def user_import(path, fmt, name):
    empty()
    made = importing.parts_of(path, fmt, name)
    low, high = parts.bounds(made)
    return {'size': high - low, 'faces': sum(len(parts.shape(p).sizes) for p in made)}


@command('user_import_finish')
def user_import_finish(scale, simplify=0):
    from edit.faces import simpler

    made = parts.every()
    if not made:
        raise Refused('Open the file first.')
    importing.scaled(made, scale)
    faces = sum(len(p.data.polygons) for p in made)
    if simplify and faces > simplify:
        say('Simplifying')
        for part in made:
            shape = parts.shape(part)
            parts.reshape(part, simpler(shape, simplify / faces))
    parts.drop(made)
    low, high = parts.bounds(made)
    for part in made:
        m = parts.matrix(part)
        m[:2, 3] -= ((low + high) / 2)[:2]
        parts.place(part, m)


@command('parts_starter')
def parts_starter(starter):
    from figure import starters

    empty()
    made = starters.start(starter)
    # Some starters make several parts. The first one names the model.
    first = made[0] if isinstance(made, (list, tuple)) else made
    return {'name': parts.facts(first)['name']}


@command('studio')
def studio(recipe, params, out, open=None):
    """Runs a maker, which is a program that makes one kind of thing for the 3D Studio, such as rings. Each maker is a
    file makers/<recipe>.py, see makers/__init__.py. `params`: the values of its form. `out`: the folder for its files.
    `open`: the project file of the model to work on."""
    here = os.path.join(os.path.dirname(os.path.dirname(__file__)), 'makers')
    if not re.fullmatch(r'[a-z0-9_]{1,48}', recipe) or not os.path.isfile(os.path.join(here, recipe + '.py')):
        raise Refused("That maker isn't there yet.")
    if open:
        from commands.scene import load

        load(open)
    else:
        empty()
    maker = importlib.import_module('makers.' + recipe)
    return maker.run(params, out, say)


@command('helper_landmarks')
def helper_landmarks(targets):
    from figure import api

    return {'bodies': api.landmarks([t for t in targets if isinstance(t, str)][:4])}


@command('designs')
def designs(ids):
    """Describes Library designs in the same way as the function `designs` of build steps."""
    from parts.registry import find
    from sandbox import ready

    return {'designs': [ready.described(find(id).row) for id in ids]}


@command('exec')
def exec_(code):
    if not os.environ.get('PLM_PINNED') and not os.environ.get('PLM_STEPS_ANY_ENGINE'):
        raise Refused('Build steps run only in the built-in 3D engine.')
    if os.environ.get('PLM_SANDBOXED') and not contain.holds():
        raise Refused(
            "This Mac didn't shut the 3D engine in, so no build steps run in it. Restart your Mac, then try again."
        )
    import sandbox

    printed, error, scene = sandbox.run(code)
    answer = {'printed': printed, 'scene': scene}
    if scene['total_faces']:
        answer['printing'] = hanging.report(parts.printed())
    # Other commands report errors to the owner. This one reports to the AI, which needs to know what failed on which
    # line.
    return answer if error is None else {**answer, 'ok': False, 'error': error}
