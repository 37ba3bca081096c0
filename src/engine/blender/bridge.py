"""The 3D engine's side of the bridge: reads one JSON command a line, answers each with one marked line.

What a command does stands in commands/, one file for each family.
"""

import os
import sys

# Before any other import: compiled code comes only from the cache folder, never from beside the scripts,
# where a file dropped in would run. Below devnull nothing can lie.
sys.pycache_prefix = os.environ.get('PLM_PYC_DIR') or os.devnull

sys.path.insert(0, os.path.dirname(os.path.abspath(__file__)))

import faulthandler  # noqa: E402

import contain  # noqa: E402

# First of all: it may start the engine anew.
contain.shut_in()

import wire  # noqa: E402

wire.open_wire()

# After a crash in Blender's own code the log tells which of our lines led there.
faulthandler.enable()

import commands  # noqa: E402
import versions  # noqa: E402

commands.load()
wire.tell({'ready': True, 'blender': versions.name()})
wire.serve(commands.run)
