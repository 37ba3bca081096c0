"""Build steps written by an AI. What a step may use stands in API.md; everything else is refused before any of
it runs."""

import ast
import warnings

import bpy
from scene import parts

from . import check, guards, offer
from .before import Before
from .patience import Patience, TooLong

LONGEST = 60_000
SECONDS = 160
"""The back end waits 180."""
_names = {}


def run(code, seconds=SECONDS):
    """Runs one step; returns what it printed, why it failed or None, and the scene. Names live on from step to step;
    of a step that fails nothing stays."""
    printed = []
    try:
        ready = checked(code)
    except (check.Forbidden, SyntaxError, RecursionError, ValueError) as why:
        return (
            '',
            f'Line {why.lineno}: {why.msg}' if isinstance(why, SyntaxError) else str(why),
            parts.summary(),
        )
    before, error = Before(_names), None
    try:
        # The scene may have been loaded anew, and a step may have put something else under these names.
        _names.update(offer.fixed(printed) | guards.GUARDS)
        with Patience(seconds), warnings.catch_warnings():
            # To show one, such as numpy's of a root of -1, Python wants to import in the step's name.
            warnings.simplefilter('ignore')
            exec(ready, _names)
        scene = left(before)
    except TooLong as why:
        error = f'{line(why)}this took too long. Does a loop never end?'
    except RecursionError as why:
        error = f'{line(why)}this calls itself without end.'
    except Exception as why:
        error = f'{line(why)}{type(why).__name__}: {why}'[:4000]
    finally:
        if error:
            lost = before.restore()
            if lost:
                error += f'\nNot there anymore, look them up or make them again: {", ".join(lost)}.'
        before.forget()
    return ''.join(printed)[:20_000], error, scene if error is None else parts.summary()


def checked(code):
    if len(code) > LONGEST:
        raise check.Forbidden('This step is too long. Split it into smaller ones.')
    tree = ast.parse(code, '<step>')
    tree.body = [node for node in tree.body if not needless(node)]
    check.step(tree)
    return compile(tree, '<step>', 'exec')


def left(before):
    if bpy.context.object and bpy.context.object.mode != 'OBJECT':
        bpy.ops.object.mode_set(mode='OBJECT')
    before.tidy()
    parts.found()
    return parts.summary()


def needless(node):
    """AIs begin steps with imports out of habit. Of what is there anyway they do no harm; sending the step back costs."""
    if isinstance(node, ast.Import):
        return all(a.name in ('bpy', 'bmesh', 'math', 'mathutils') and not a.asname for a in node.names)
    if isinstance(node, ast.ImportFrom):
        return node.module in ('math', 'mathutils') and all(
            a.name in offer.tools() and not a.asname for a in node.names
        )
    return False


def line(error):
    """The step's own line, not one inside our tools."""
    at, trace = None, error.__traceback__
    while trace:
        if trace.tb_frame.f_code.co_filename == '<step>':
            at = trace.tb_lineno
        trace = trace.tb_next
    return f'Line {at}: ' if at else ''
