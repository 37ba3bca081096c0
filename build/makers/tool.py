"""Runs in Blender for `npm run makers`. Reads jobs from standard input and writes results to standard output,
as one line of JSON each."""

import json
import os
import re
import sys
import time
import traceback
from pathlib import Path

# Blender prints its own messages to standard output. They are discarded, so that only results get there.
OUT = os.fdopen(os.dup(1), 'wb', buffering=0)
os.dup2(os.open(os.devnull, os.O_WRONLY), 1)
sys.dont_write_bytecode = True
sys.path[:0] = [str(Path(__file__).parents[2] / 'src/engine/blender'), str(Path(__file__).parent)]

import commands  # noqa: E402
import wire  # noqa: E402

commands.load()

from scene.look import Studio  # noqa: E402

SHOOT = Studio.shoot


def say(**result):
    line = json.dumps(wire._plain(result), ensure_ascii=False).encode() + b'\n'
    while line:
        line = line[OUT.write(line) :]


def run(job):
    """Runs one maker in the same way as the application does."""
    from makers.shared import pictures

    pictures.QUALITY.update(job.get('quality') or {'scale': 1.0, 'samples': 1.0})
    pictures.CARD.clear()
    pictures.CARD.update(job.get('card') or {})
    blank = [] if job.get('judge') else None
    only(job.get('shot'), blank)
    os.makedirs(job['out'], exist_ok=True)
    start = time.process_time()
    command = {k: job[k] for k in ('recipe', 'params', 'out', 'open') if job.get(k) is not None}
    try:
        reply = {'ok': True, **commands.run('studio', command)}
    except wire.Refused as error:
        reply = {'ok': False, 'error': str(error)}
    except Exception:
        reply = {'ok': False, 'error': 'crashed', 'detail': traceback.format_exc()[-3000:]}
    answer = {'id': job.get('id'), 'reply': reply, 'seconds': round(time.process_time() - start, 1)}
    if job.get('judge') and reply['ok']:
        from judge import faults, print_of

        answer['faults'] = faults(reply, job) + [f'{name} does not show it' for name in blank]
        answer['print'] = print_of(reply, job['out'])
    return answer


def only(wanted, blank=None):
    """Renders all pictures of the next maker roughly, except the one with the number `wanted`. Adds the names
    of pictures that don't show the model to `blank`."""
    count = iter(range(10_000))

    def shoot(self, path, samples=24, seconds=0):
        SHOOT(self, path, samples if wanted is None or next(count) == wanted else 1, seconds)
        name = os.path.basename(path)
        # In a video, the model may appear later, so its frames aren't checked.
        if blank is not None and not re.fullmatch(r'\d+\.png', name) and empty(self, path):
            blank.append(name)

    Studio.shoot = shoot


def empty(studio, path):
    """Whether the picture looks the same without the model."""
    from kit import picture_file

    before = [o.hide_render for o in studio.shown]
    other = path + '.empty.png'
    for o in studio.shown:
        o.hide_render = True
    SHOOT(studio, other, 1)
    for o, was in zip(studio.shown, before):
        o.hide_render = was
    change = abs(picture_file.read(path) - picture_file.read(other)).max(2)
    os.remove(other)
    return (change > 0.12).mean() < 0.004


def main():
    for line in sys.stdin.buffer:
        job = json.loads(line)
        if job.get('do') == 'things':
            from things import write

            say(things=write(job['out']))
        else:
            say(**run(job))
    os._exit(0)


main()
