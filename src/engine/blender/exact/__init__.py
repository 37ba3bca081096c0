"""Exact parts, such as plates, brackets, boxes, gears and hinges, which are built from their measurements, and
hardware that is bought.

To add a kind, write a function in kinds.py. The page reads all kinds and the hardware from cad_kinds.json, which
contains the result of `listed()`. To update that file: `npx vitest run exact_kinds -u`.
"""

from . import hardware, joints, kinds
from .kinds import build


def listed():
    return {'kinds': [k.row for k in kinds.KINDS.values()], 'hardware': hardware.rows()}


__all__ = ['build', 'hardware', 'joints', 'listed']
