"""Runs in Blender for `npm run parts`: checks, draws or lists parts, and writes one line of JSON for each
result."""

import json
import os
import sys
from pathlib import Path

# Blender prints its own messages to standard output. They are discarded, so that only results get there.
OUT = os.fdopen(os.dup(1), 'wb', buffering=0)
os.dup2(os.open(os.devnull, os.O_WRONLY), 1)
sys.dont_write_bytecode = True
sys.path[:0] = [str(Path(__file__).parents[2] / 'src/engine/blender'), str(Path(__file__).parent)]


def say(**result):
    line = json.dumps(result, ensure_ascii=False).encode() + b'\n'
    while line:
        line = line[OUT.write(line) :]


def draw(job):
    from parts import registry
    from picture import draw as picture
    from sweep import shown

    for part in job['ids']:
        try:
            bodies, show = registry.made(part, {**shown(registry.find(part)), **(job.get('params') or {})})
            file = Path(job['folder']) / f'{part}.{job.get("type", "jpg")}'
            picture(show(), file, registry.find(part).look, job['size'], job['samples'], job['threads'])
            say(id=part, file=str(file))
        except Exception as error:
            say(id=part, fault=trouble(error))


def check(job):
    from sweep import checked

    for part in job['ids']:
        try:
            say(id=part, faults=checked(part, job.get('quick')))
        except Exception as error:
            say(id=part, faults=[trouble(error)])


def stl(job):
    import numpy as np
    from parts import build

    for part in job['ids']:
        try:
            corners = np.concatenate([b.points[b.triangles()] for b in build(part, job.get('params'))])
            rows = np.zeros(len(corners), [('normal', '<f4', 3), ('points', '<f4', (3, 3)), ('none', '<u2')])
            rows['points'] = corners
            file = Path(job['folder']) / f'{part}.stl'
            file.write_bytes(b'part'.ljust(80) + np.array([len(rows)], '<u4').tobytes() + rows.tobytes())
            say(id=part, file=str(file))
        except Exception as error:
            say(id=part, fault=trouble(error))


def catalogue(job):
    from parts import registry

    found = registry.catalogue()
    files = {p.id: p.module for p in registry.PARTS.values()}
    say(catalogue=found, files=files, broken={m: trouble(e) for m, e in registry.BROKEN.items()})


def outlines(job):
    from kit.outlines import drawing, names

    for name in names():
        path = lambda region: ''.join('M' + ' '.join(f'{x:.2f},{-y:.2f}' for x, y in a) + 'Z' for a in region)
        outline, lines = drawing(name, 46)
        say(name=name, outline=path(outline), lines=path(lines))


def photo(job):
    from sample_photo import take

    take(job['file'])
    say(file=job['file'])


def trouble(error):
    """Returns the error message with the file and line where it happened in the project's own code."""
    place, trace = '', error.__traceback__
    while trace:
        file = trace.tb_frame.f_code.co_filename
        if 'blender/parts' in file or 'blender/figure' in file or not place:
            place = f'{Path(file).name}:{trace.tb_lineno}'
        trace = trace.tb_next
    return f'{type(error).__name__}: {error} ({place})'


job = json.loads(sys.argv[-1])
{'draw': draw, 'check': check, 'stl': stl, 'catalogue': catalogue, 'outlines': outlines, 'photo': photo}[
    job['do']
](job)
OUT.flush()
os._exit(0)
