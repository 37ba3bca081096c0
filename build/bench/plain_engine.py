"""Runs in Blender without Pelmora's scripts: executes each line of Python that it is sent, then prints @@done."""

import json
import sys

import bpy

print('@@done', flush=True)
for line in sys.stdin:
    exec(json.loads(line), {'bpy': bpy})
    print('@@done', flush=True)
