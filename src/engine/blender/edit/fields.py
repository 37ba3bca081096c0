"""Checks an operation's fields against fields.json. The page's types come from the same file."""

import json
import math
import os
import re

from wire import Refused

with open(os.path.join(os.path.dirname(__file__), 'fields.json'), encoding='utf-8') as _file:
    FIELDS = json.load(_file)
BYTES = ('verts', 'facemat', 'sculpt_layers', 'lv_light', 'paint_image')
FAR = 1e6


def _number(v):
    return isinstance(v, (int, float)) and not isinstance(v, bool) and math.isfinite(v) and abs(v) <= 1e9


def _text(v):
    return isinstance(v, str) and len(v) <= 2000


def _vec(v):
    return isinstance(v, list) and len(v) == 3 and all(_number(x) and abs(x) <= FAR for x in v)


def _matrix(v):
    return isinstance(v, list) and len(v) == 16 and all(_number(x) and abs(x) <= FAR for x in v)


def _list(of):
    return lambda v: isinstance(v, list) and all(of(x) for x in v)


def _color(v):
    return isinstance(v, str) and re.fullmatch(r'#[0-9a-fA-F]{6}', v)


KINDS = {
    'id': lambda v: _text(v) and v,
    'ids': lambda v: _list(_text)(v) and v,
    'text': _text,
    'texts': _list(_text),
    'number': _number,
    'flag': lambda v: isinstance(v, bool),
    'color': _color,
    'colors': _list(_color),
    'vec': _vec,
    'matrix': _matrix,
    'numbers': _list(_number),
    'pairs': _list(lambda v: isinstance(v, list) and len(v) == 2 and all(_number(x) for x in v)),
    'record': lambda v: (
        isinstance(v, dict) and all(isinstance(x, (str, bool)) or _number(x) for x in v.values())
    ),
    'points': lambda v: isinstance(v, dict) and all(_vec(x) for x in v.values()),
    'moves': _list(lambda v: isinstance(v, dict) and _text(v.get('id')) and _matrix(v.get('matrix'))),
}


def check(name, given):
    """Returns the operation's fields without `op`. Raises an error that names the wrong field, if there is one."""
    known = FIELDS[name]
    out = {}
    for key, value in given.items():
        if key == 'op' or value is None:
            continue
        if key == 'path' and name in BYTES:
            out[key] = value
            continue
        if key not in known:
            raise Refused(f'That change ({name}) has an unknown setting: {key[:40]}.')
        kind = known[key].removesuffix('?')
        if not (KINDS[kind](value) if kind in KINDS else value in kind.split('|')):
            raise Refused(f"That change ({name}) has a setting that can't be used: {key}.")
        out[key] = value
    for key, kind in known.items():
        if not kind.endswith('?') and key not in out:
            raise Refused(f'That change ({name}) lacks a setting: {key}.')
    if name in BYTES and 'path' not in out:
        raise Refused('That change arrived without its data. Try again.')
    return out
