"""The lines between the engine and Pelmora. `say('Cutting')` tells the owner what a long command does now."""

import errno
import json
import math
import os
import shutil
import sys
import traceback

MARK = b'@@PLM@@'
plate = (220.0, 220.0, 250.0)
"""What fits the owner's printer, as the last command said"""
_out = None
_now = None


class Refused(Exception):
    """What can't be done, as a plain sentence for the owner."""


def open_wire():
    """Takes standard output for itself: Blender and its add-ons print there from C and Python alike."""
    global _out
    _out = os.fdopen(os.dup(1), 'wb', buffering=0)
    os.dup2(2, 1)


def _plain(value):
    if isinstance(value, float):
        return value if math.isfinite(value) else None
    if isinstance(value, dict):
        return {str(k): _plain(v) for k, v in value.items()}
    if isinstance(value, (list, tuple)):
        return [_plain(v) for v in value]
    if hasattr(value, 'tolist'):
        return _plain(value.tolist())
    return value


def tell(message):
    # Half a character, as a build step may print it, has no bytes.
    text = json.dumps(_plain(message), ensure_ascii=False, allow_nan=False)
    line = MARK + text.encode(errors='replace') + b'\n'
    while line:
        line = line[_out.write(line) :]


def say(text):
    if _now is not None:
        tell({'id': _now, 'progress': text})


def counted(word, things):
    """Goes through them and tells the owner how far it is."""
    for i, thing in enumerate(things, 1):
        if len(things) > 1:
            say(f'{word}: {i} of {len(things)}…')
        yield thing


def _found_no_room(error, command):
    if getattr(error, 'errno', None) == errno.ENOSPC:
        return True
    # Blender names other reasons when a disk is full, or none, and what it has cut off fails whoever reads it.
    places = [it for it in command.values() if isinstance(it, str) and os.path.isabs(it)]
    folders = {it if os.path.isdir(it) else os.path.dirname(it) for it in places}
    return any(shutil.disk_usage(it).free < 100e6 for it in folders if os.path.isdir(it))


def serve(run):
    global _now, plate
    for line in sys.stdin.buffer:
        if not line.strip():
            continue
        command = json.loads(line)
        _now = command.pop('id', None)
        plate = command.pop('plate', plate)
        name = command.pop('cmd', '')
        if name == 'quit':
            tell({'id': _now, 'ok': True})
            break
        try:
            answer = {'ok': True, **(run(name, command) or {})}
        except Refused as error:
            answer = {'ok': False, 'error': str(error)}
        except MemoryError:
            answer = {'ok': False, 'error': 'That needs more memory than this computer has free.'}
        except Exception as error:
            if _found_no_room(error, command):
                answer = {'ok': False, 'error': 'Your disk is full. Free up some space, then try again.'}
            else:
                # To the error reports and, as `why`, to the log; the owner gets a sentence.
                traceback.print_exc()
                sys.stderr.flush()
                sorry = "The 3D engine couldn't do that."
                answer = {'ok': False, 'fault': True, 'error': sorry, 'why': traceback.format_exc()[-3000:]}
        tell({'id': _now, **answer})
    # Blender's own shutdown takes its time and may fail; nothing is left to save.
    os._exit(0)
