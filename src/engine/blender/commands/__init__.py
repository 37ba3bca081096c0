"""The commands that Pelmora sends to the 3D engine. To add one, write a function in a file of this folder:

@command('glb')
def glb(path, units='m'):
    ...
    return {'faces': 12}   # sent along with `ok: true`

If it can't do what was asked, it raises Refused('...') with a text for the owner.
"""

import importlib
import inspect
import os

from wire import Refused

COMMANDS = {}


def command(name):
    def add(f):
        COMMANDS[name] = f
        return f

    return add


def load():
    for file in sorted(os.listdir(os.path.dirname(__file__))):
        if file.endswith('.py') and file != '__init__.py':
            importlib.import_module('commands.' + file[:-3])


def run(name, arguments):
    f = COMMANDS.get(name)
    if not f:
        raise Refused("The 3D engine doesn't know that command.")
    try:
        inspect.signature(f).bind(**arguments)
    except TypeError as error:
        raise Refused(f'Bad request: {name}, {error}.') from None
    return f(**arguments)
