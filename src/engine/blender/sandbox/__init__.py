"""Build steps written by an AI. What a step may use stands in API.md; everything else is refused before any of
it runs."""

import ast

import bpy
from scene import parts

from . import check, offer

LONGEST = 60_000
_names = {}


def run(code):
    """Runs one step; returns what it printed, and why it failed or None. Names live on from step to step."""
    printed = []
    if len(code) > LONGEST:
        return '', 'This step is too long. Split it into smaller ones.'
    if not _names:
        _names.update(offer.names())
    # The scene may have been loaded anew, and a step may have put something else under these names.
    _names.update(offer.fixed(printed))
    error = None
    try:
        tree = ast.parse(code, '<step>')
        tree.body = [node for node in tree.body if not needless(node)]
        check.step(tree)
        exec(compile(tree, '<step>', 'exec'), _names)
    except check.Forbidden as why:
        error = str(why)
    except SyntaxError as why:
        error = f'Line {why.lineno}: {why.msg}'
    except Exception as why:
        error = f'{line(why)}{type(why).__name__}: {why}'[:4000]
    except RecursionError:
        error = 'The step calls itself without end.'
    if bpy.context.object and bpy.context.object.mode != 'OBJECT':
        bpy.ops.object.mode_set(mode='OBJECT')
    parts.found()
    return ''.join(printed)[:20_000], error


def needless(node):
    """AIs begin steps with imports out of habit. Of what is there anyway they do no harm; sending the step back costs."""
    if isinstance(node, ast.Import):
        return all(a.name in ('bpy', 'bmesh', 'math', 'mathutils') and not a.asname for a in node.names)
    if isinstance(node, ast.ImportFrom):
        return node.module in ('math', 'mathutils') and all(a.name in _names and not a.asname for a in node.names)
    return False


def line(error):
    """The step's own line, not one inside our tools."""
    at, trace = None, error.__traceback__
    while trace:
        if trace.tb_frame.f_code.co_filename == '<step>':
            at = trace.tb_lineno
        trace = trace.tb_next
    return f'Line {at}: ' if at else ''
