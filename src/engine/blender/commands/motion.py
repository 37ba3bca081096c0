"""Commands for turntable videos, animations and game files."""

import os

from commands import command
from scene import parts, video
from scene.frames import Frames
from scene.look import Studio
from wire import Refused


@command('spin_frames')
def spin_frames(dir, start, count, total, look='studio', width=540, height=960, samples=10):
    shown = parts.solid()
    if not shown:
        raise Refused('Nothing to look at yet.')
    with Studio(shown, look) as studio:
        # The first frame is also the video's poster. Flat things are easiest to recognize from the front.
        start_at, up = (6, 42) if studio.flat else (28, 18)
        studio.all_round()
        frames = Frames(studio)
        for i in range(start, min(start + count, total)):
            studio.aim((start_at + 360 * i / total, up), width, height)
            frames.shoot(os.path.join(dir, f'f{i:04d}.png'), samples, 85)


@command('spin_video')
def spin_video(dir, path, total, fps):
    return {'path': video.join(dir, path, fps)}


@command('motion_render')
def motion_render(spec, dir, path, small=False):
    import motion

    return motion.render(spec, dir, path, small)


@command('motion_game')
def motion_game(levels, tex=1024, normal=True, scale='printed', ids=(), small=False):
    from motion import game

    return game.write(levels, 128 if small else tex, normal, scale, ids)
