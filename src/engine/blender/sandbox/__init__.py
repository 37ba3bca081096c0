"""Runs build steps. A build step is a Python script in which an AI builds or changes the model. API.md lists what it
may use. Anything else is refused before the step runs."""

import ast
import warnings

import bpy
from scene import parts

from . import check, guards, offer
from .before import Before
from .patience import Patience, TooLong

LONGEST = 60_000
SECONDS = 160
"""Time limit for a step. It is shorter than the 180 seconds after which the back end ends the whole engine."""
_names = {}


def run(code, seconds=SECONDS):
    """Runs one step. Returns what it printed, its error or None, and the scene. Its variables stay for later steps.
    A step that fails changes nothing."""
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
        # Set these before each step. The scene may have been reloaded, or a step may have overwritten the names.
        _names.update(offer.fixed(printed) | guards.GUARDS)
        with Patience(seconds), warnings.catch_warnings():
            # To show a warning, such as numpy's for the root of -1, Python would import a module on behalf of the
            # step, which isn't allowed.
            warnings.simplefilter('ignore')
            exec(ready, _names)
        scene = clean_up(before)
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


def clean_up(before):
    if bpy.context.object and bpy.context.object.mode != 'OBJECT':
        bpy.ops.object.mode_set(mode='OBJECT')
    before.tidy()
    parts.adopt_new()
    return parts.summary()


def needless(node):
    """True for an import of something that is available anyway. AIs write such imports out of habit, and refusing
    the step would cost another request."""
    if isinstance(node, ast.Import):
        return all(a.name in ('bpy', 'bmesh', 'math', 'mathutils') and not a.asname for a in node.names)
    if isinstance(node, ast.ImportFrom):
        return node.module in ('math', 'mathutils') and all(
            a.name in offer.tools() and not a.asname for a in node.names
        )
    return False


def line(error):
    """The line of the step that caused the error, not a line inside our tools."""
    at, trace = None, error.__traceback__
    while trace:
        if trace.tb_frame.f_code.co_filename == '<step>':
            at = trace.tb_lineno
        trace = trace.tb_next
    return f'Line {at}: ' if at else ''
