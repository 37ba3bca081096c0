"""Exact parts: plates, brackets, boxes, gears, hinges ... built from their numbers, and ready hardware.

To add a kind, write a function in kinds.py. The page reads all kinds, their numbers and the hardware from
cad_kinds.json, which `listed()` gives; exact_kinds.test.ts writes it anew when told to (`-u`).
"""

from wire import Refused

from . import hardware, joints, kinds


def listed():
    return {'kinds': [k.row for k in kinds.KINDS.values()], 'hardware': hardware.rows()}


def build(kind, values):
    """Bodies of a kind, and the values that were used."""
    from parts.settings import clean

    if kind not in kinds.KINDS:
        raise Refused("That exact part isn't there anymore.")
    one = kinds.KINDS[kind]
    used = {r['key']: clean(r, values.get(r['key'], r['default'])) for r in one.row['values']}
    try:
        return one.make(**used), used
    except ValueError as error:
        raise Refused(str(error)) from None


__all__ = ['build', 'hardware', 'joints', 'listed']
