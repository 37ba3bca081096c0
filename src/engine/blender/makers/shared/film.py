"""Short videos: the picture is set up once, then only what moves is moved."""

import math

import numpy as np
from mathutils import Matrix, Vector
from scene import parts, video
from scene.look import LOOKS, Studio

from . import pictures

FPS = 24
LONGEST = 11 * 60
"""Seconds a whole video may take to paint; then each picture gets less time and a little more grain"""


def ease(t):
    """Starts fast and arrives softly."""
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
    """`move(t, studio)` sets the scene for second t. `look` is a name or what stands behind one in scene/look.py.
    `poster`: (path, second, size) of a finer picture. Gives the video's path."""
    name = look
    if not isinstance(look, str):
        name = 'film'
        LOOKS[name] = look
    k = pictures.QUALITY['scale']
    count = max(2, round(seconds * FPS * min(1, k * 2)))
    wide, high = (max(16, int(v * k) // 2 * 2) for v in size)
    with Studio(chosen, name, floor=floor) as studio, pictures.frames() as folder:
        if all_round:
            studio.all_round()
        studio.aim(view, wide, high, zoom)
        if light:
            light(studio)
        for i in range(count):
            if i % 6 == 0:
                say(f'Filming: {round(100 * i / count)}%')
            move(i / count * seconds, studio)
            studio.shoot(
                pictures.frame(folder, i), max(1, samples * pictures.QUALITY['samples']), LONGEST / count
            )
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


def turned_by(part, start, angle=0.0, axis='Z', scale=1.0, shift=(0, 0, 0), about=(0, 0, 0)):
    """Places a part relative to where it stood (`start`, a 4 x 4 matrix)."""
    about = Vector(about)
    m = (
        Matrix.Translation(about + Vector(shift))
        @ Matrix.Rotation(math.radians(angle), 4, axis)
        @ Matrix.Scale(scale, 4)
    )
    parts.place(part, np.array(m @ Matrix.Translation(-about)) @ start)
