"""Messages between the engine and Pelmora. `say('Cutting')` tells the owner what a long command is doing."""

import errno
import json
import math
import os
import shutil
import sys
import traceback

MARK = b'@@PLM@@'
plate = (220.0, 220.0, 250.0)
"""Build volume of the owner's printer in mm, as sent with the last command."""
_out = None
_now = None


class Refused(Exception):
    """Raised when something can't be done. The text is shown to the owner."""


def open_wire():
    """Reserves stdout for our messages. Everything that Blender and its add-ons print there goes to stderr instead."""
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
    # Text printed by a build step may contain half of a surrogate pair, which can't be encoded.
    text = json.dumps(_plain(message), ensure_ascii=False, allow_nan=False)
    line = MARK + text.encode(errors='replace') + b'\n'
    while line:
        line = line[_out.write(line) :]


def say(text):
    if _now is not None:
        tell({'id': _now, 'progress': text})


def counted(word, things):
    """Yields each thing and reports the progress, such as "Cutting: 2 of 5…"."""
    for i, thing in enumerate(things, 1):
        if len(things) > 1:
            say(f'{word}: {i} of {len(things)}…')
        yield thing


def _found_no_room(error, command):
    if getattr(error, 'errno', None) == errno.ENOSPC:
        return True
    # When a disk is full, Blender reports other errors or none, and reading the incomplete file fails later. So
    # check the free space.
    places = [value for value in command.values() if isinstance(value, str) and os.path.isabs(value)]
    folders = {value if os.path.isdir(value) else os.path.dirname(value) for value in places}
    return any(shutil.disk_usage(value).free < 100e6 for value in folders if os.path.isdir(value))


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
                # The traceback goes to the error reports and, as `why`, to the log. The owner gets a plain sentence.
                traceback.print_exc()
                sys.stderr.flush()
                sorry = "The 3D engine couldn't do that."
                answer = {'ok': False, 'fault': True, 'error': sorry, 'why': traceback.format_exc()[-3000:]}
        tell({'id': _now, **answer})
    # Skip Blender's own shutdown. It is slow and may fail, and nothing is left to save.
    os._exit(0)
