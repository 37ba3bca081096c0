"""The engine with nothing of ours in it: runs each line that comes in and says when it is done."""

import json
import sys

import bpy

print('@@done', flush=True)
for line in sys.stdin:
    exec(json.loads(line), {'bpy': bpy})
    print('@@done', flush=True)
