"""Exact parts: plates, brackets, boxes, gears, hinges ... built from their numbers, and ready hardware.

To add a kind, write a function in kinds.py. The page reads all kinds, their numbers and the hardware from
cad_kinds.json, which `listed()` gives; exact_kinds.test.ts writes it anew when told to (`-u`).
"""

from . import hardware, joints, kinds
from .kinds import build


def listed():
    return {'kinds': [k.row for k in kinds.KINDS.values()], 'hardware': hardware.rows()}


__all__ = ['build', 'hardware', 'joints', 'listed']
