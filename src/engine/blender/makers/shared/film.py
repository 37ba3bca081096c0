"""Renders short videos. The scene is set up only once, and then only the moving parts change."""

import math
import time
from contextlib import contextmanager

import bpy
import numpy as np
from kit.picture_file import scratch
from mathutils import Matrix, Vector
from scene import parts, video
from scene.look import LOOKS, Studio

from . import pictures

FPS = 24
LONGEST = 11 * 60
"""Time limit for rendering a video, in seconds. On slow computers, its later frames are smaller and
rougher."""
ROUGHEST = 0.12


def ease(t):
    """Starts fast and slows down towards the end."""
    t = min(max(t, 0.0), 1.0)
    return 1 - (1 - t) ** 3


def shoot(
    chosen,
    path,
    look,
    size,
    seconds,
    move,
    say,
    light=None,
    view='front',
    samples=20,
    zoom=1.0,
    floor=True,
    all_round=False,
    poster=None,
):
    """Renders a video and returns its path. `move(t, studio)` sets the scene for second t. `look`: a name in
    LOOKS of scene/look.py, or the values of such a look. `poster`: (path, second, size) of a finer picture.
    """
    name = look
    if not isinstance(look, str):
        name = 'film'
        LOOKS[name] = look
    k = pictures.QUALITY['scale']
    count = max(2, round(seconds * FPS * min(1, k * 2)))
    wide, high = (max(16, int(v * k) // 2 * 2) for v in size)
    with Studio(chosen, name, floor=floor) as studio, scratch() as folder:
        if all_round:
            studio.all_round()
        studio.aim(view, wide, high, zoom)
        if light:
            light(studio)
        pace = Pace(count)
        for i in range(count):
            if i % 6 == 0:
                say(f'Filming: {round(100 * i / count)}%')
            move(i / count * seconds, studio)
            with pace.frame(studio.scene.render, pictures.frame(folder, i)) as (path_, share, limit):
                studio.shoot(path_, max(1, samples * pictures.QUALITY['samples'] * share), limit)
        say('Putting the video together')
        made = video.join(folder, path, FPS, (wide, high))
        if poster:
            place, second, big = poster
            move(second, studio)
            studio.scene.render.resolution_x, studio.scene.render.resolution_y = (
                max(16, int(v * k)) for v in big
            )
            studio.shoot(place, max(1, 96 * pictures.QUALITY['samples']), 120)
    return made


class Pace:
    """Measures how long the frames take, and lowers the quality of the others if the video would take too
    long."""

    def __init__(self, count, longest=LONGEST, clock=time.monotonic):
        self.left, self.share, self.clock = count, 1.0, clock
        self.end = clock() + longest

    @contextmanager
    def frame(self, render, path):
        """Yields the path, the share of samples to use, and how many seconds they may take."""
        began = self.clock()
        render.resolution_percentage = round(100 * math.sqrt(self.share))
        yield path, self.share, max((self.end - began) / self.left, 0.5)
        if render.resolution_percentage < 100:
            enlarged(path, render.resolution_x, render.resolution_y)
            render.resolution_percentage = 100
        self.left -= 1
        took, room = self.clock() - began, (self.end - self.clock()) / max(self.left, 1)
        if took > room:
            self.share = max(ROUGHEST, self.share * min(max(room / took, 0.3), 0.9))


def enlarged(path, wide, high):
    image = bpy.data.images.load(path)
    image.scale(wide, high)
    image.save()
    bpy.data.images.remove(image)


def turned_by(part, start, angle=0.0, axis='Z', scale=1.0, shift=(0, 0, 0), about=(0, 0, 0)):
    """Places a part relative to `start`, its original position as a 4 x 4 matrix."""
    about = Vector(about)
    m = (
        Matrix.Translation(about + Vector(shift))
        @ Matrix.Rotation(math.radians(angle), 4, axis)
        @ Matrix.Scale(scale, 4)
    )
    parts.place(part, np.array(m @ Matrix.Translation(-about)) @ start)
