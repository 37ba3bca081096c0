"""The engine's side of the connection to Pelmora. Reads one JSON command per line and answers each with one marked
line.

The commands are in commands/, one file per topic.
"""

import os
import sys

# Set this before any other import. Python would otherwise load compiled code from beside the scripts, where anybody
# could drop a file. No file can exist below os.devnull.
sys.pycache_prefix = os.environ.get('PLM_PYC_DIR') or os.devnull

sys.path.insert(0, os.path.dirname(os.path.abspath(__file__)))

import faulthandler  # noqa: E402

import contain  # noqa: E402

# Must come first, because it may restart the engine.
contain.shut_in()

import wire  # noqa: E402

wire.open_wire()

# After a crash in Blender's own code, the log then shows which of our Python lines led to it.
faulthandler.enable()

import commands  # noqa: E402
import versions  # noqa: E402

commands.load()
wire.tell({'ready': True, 'blender': versions.name()})
wire.serve(commands.run)
