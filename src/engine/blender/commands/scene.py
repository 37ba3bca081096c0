"""Commands that open, empty or describe the scene."""

import bpy
from commands import command
from scene import hanging, laid, parts
from wire import Refused


def empty():
    bpy.ops.wm.read_factory_settings(use_empty=True)
    units = bpy.context.scene.unit_settings
    units.system, units.scale_length, units.length_unit = 'METRIC', 0.001, 'MILLIMETERS'


def load(path):
    try:
        # Other programs can write to the folder of project files, so scripts inside these files must not run.
        bpy.ops.wm.open_mainfile(filepath=path, load_ui=False, use_scripts=False)
    except RuntimeError:
        raise Refused("That model couldn't be opened. It may be damaged.") from None
    parts.adopt_new()
    parts.flattened()
    for part in parts.every():
        # Files of earlier versions may list sculpted layers that were lost when the surface was replaced.
        layers = ['strokes ' + stroke['name'] for stroke in parts.facts(part).get('strokes', [])]
        if any(layer not in part.data.attributes for layer in layers):
            parts.note(part, strokes=None)


@command('reset')
def reset():
    empty()


@command('open')
def open_(path):
    load(path)
    return {'scene': parts.summary(), 'photos': parts.photos()}


@command('edit_open')
def edit_open(path):
    load(path)
    return {
        'parts': [parts.record(p) for p in parts.every()],
        'scene': parts.summary(),
        'select': None,
        'photos': parts.photos(),
    }


@command('scene')
def scene():
    return {'scene': parts.summary()}


@command('check')
def check():
    out = {}
    for p in parts.printed():
        name = parts.facts(p)['name']
        out[name] = out.get(name, 0) + parts.shape(p, True).printable().open_edges()
    with laid.out(parts.printed()):
        return {'open_edges': out, 'in_the_air': hanging.names(parts.printed())}
