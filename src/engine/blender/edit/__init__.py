"""The operations that change the open model, such as "rename" or "cut". To add one, describe its fields in the
editor's contract.ts and write a function in a file of this folder:

    @op('rename')
    def rename(id, name):
        parts.note(parts.find(id), name=name)

The fields have been checked already. If a field's name is a Python keyword, its argument ends in "_": `with_`. Five
operations come with binary data. They get `path`, the file that contains it.

A function may return a dict for the reply: `select` (ids of the parts to select), `msel` (the points and faces to
select in Edit mode), `notes` (sentences for the owner) and `info` (other results).

scene/__init__.py explains words such as part, facts and hole block.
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
    """Carries out the operations in order. Returns their combined results for the reply."""
    if len(OPS) < len(fields.FIELDS):
        _load()
    from edit import supports

    reply = {}
    with supports.kept(ops) as notes:
        for operation in ops:
            name = operation.get('op')
            if name not in OPS:
                raise Refused("The 3D engine can't do that change yet.")
            arguments = fields.check(name, operation)
            result = OPS[name](**{k + '_' * keyword.iskeyword(k): v for k, v in arguments.items()}) or {}
            reply['notes'] = reply.get('notes', []) + result.pop('notes', [])
            reply['info'] = {**reply.get('info', {}), **result.pop('info', {})}
            reply.update(result)
    reply['notes'] = reply.get('notes', []) + notes
    return reply
