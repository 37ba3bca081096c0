"""Every edit operation. To add one, describe its fields in the editor's contract.ts and write a function in a
file of this folder:

    @op('rename')
    def rename(id, name):
        parts.note(parts.find(id), name=name)

Fields arrive checked. One whose name Python keeps for itself ends in "_": `with_`. The five operations that
carry bytes get `path`, the file that holds them. A dict it returns goes into the answer: `select`, `msel`,
`notes`, `info`.
"""

import importlib
import keyword
import os

from edit import fields
from wire import Refused

OPS = {}


def op(name):
    def add(f):
        OPS[name] = f
        return f

    return add


def _load():
    here = os.path.dirname(__file__)
    for file in sorted(os.listdir(here)):
        if file.endswith('.py') and file not in ('__init__.py', 'fields.py'):
            importlib.import_module('edit.' + file[:-3])


def apply(ops):
    """Carries the operations out in order; returns what they told."""
    if len(OPS) < len(fields.FIELDS):
        _load()
    from edit import supports

    told = {}
    with supports.kept(ops) as notes:
        for one in ops:
            name = one.get('op')
            if name not in OPS:
                raise Refused("The 3D engine can't do that change yet.")
            given = fields.check(name, one)
            said = OPS[name](**{k + '_' * keyword.iskeyword(k): v for k, v in given.items()}) or {}
            told['notes'] = told.get('notes', []) + said.pop('notes', [])
            told['info'] = {**told.get('info', {}), **said.pop('info', {})}
            told.update(said)
    told['notes'] = told.get('notes', []) + notes
    return told
