"""Makes videos and stills of the model, with a moving camera. actors.py moves the model itself."""

import os
import time

from scene import look, parts, video
from scene.frames import Frames
from wire import Refused, say

from . import actors

SIZES = {
    '480p': (854, 480),
    '720p': (1280, 720),
    '1080p': (1920, 1080),
    'square': (1080, 1080),
    'tall': (1080, 1920),
}
CAMERAS = {
    # degrees around, degrees up, zoom
    'front': (0, 8, 1),
    'three_quarter': (32, 18, 1),
    'side': (90, 8, 1),
    'low': (24, 1, 1.05),
    'top': (15, 65, 1),
    'close': (20, 12, 1.55),
}
SAMPLES = {'quick': 8, 'best': 48}
MINUTES = {'quick': 17, 'best': 54}
"""Time limit for a video, however slow the computer is."""


def render(spec, folder, path, small=False):
    if spec.get('kind') not in actors.KINDS:
        raise Refused('Pick what to make.')
    if not parts.solid():
        raise Refused("There's nothing to film yet.")
    studio = spec.get('studio', {})
    wide, high = SIZES.get(studio.get('size'), SIZES['720p'])
    if small:
        wide, high = wide // 8 * 2, high // 8 * 2
    still = spec['kind'] == 'still'
    fps = 30 if studio.get('fps') == 30 else 24
    actor = actors.make(spec, fps, small)
    seconds = actor.seconds
    count = 1 if still else max(2, round(seconds * fps))
    clear = bool(studio.get('transparent')) and still
    with look.Studio(actor.shown, studio.get('look', 'studio'), clear) as shot:
        shot.frame(actor.room(shot.points))
        if studio.get('move') in ('orbit', 'turntable'):
            shot.all_round()
        pace = Pace(shot, studio.get('quality', 'quick'), count, still, small)
        for i in range(count):
            actor.show(i / fps)
            say(f'Drawing frame {i + 1} of {count}{pace.to_go()}')
            shot.aim(*camera(studio, i / count, wide, high))
            file = path if still else os.path.join(folder, f'f{i:04d}.png')
            pace.shoot(file)
    actor.end()
    if not still:
        say('Joining the frames')
        path = video.join(folder, path, fps, (wide, high))
    return {
        'frames': count,
        'seconds': 0 if still else count / fps,
        'width': wide,
        'height': high,
        'path': path,
    }


def camera(studio, t, wide, high):
    """View, size and zoom at the moment `t`, from 0 (start) to 1 (end)."""
    round_, up, near = CAMERAS.get(studio.get('camera'), CAMERAS['three_quarter'])
    move = studio.get('move', 'still')
    eased = t * t * (3 - 2 * t)
    if move == 'turntable':
        round_ += 360 * t
    elif move == 'orbit':
        round_ += -25 + 50 * eased
    elif move == 'push':
        near *= 1 + 0.3 * eased
    return (round_, up), wide, high, near


class Pace:
    """Renders as finely as the time limit allows."""

    def __init__(self, shot, quality, count, still, small):
        self.shot, self.left, self.took = shot, count, 0
        # `Frames` renders the empty studio only once for all frames, so it doesn't help with a single picture.
        self.frames = shot if still else Frames(shot)
        self.samples = 2 if small else 96 if still else SAMPLES.get(quality, 14)
        self.end = time.time() + 60 * MINUTES.get(quality, 17)
        self.share = 100

    def to_go(self):
        minutes = self.took * self.left / 60
        return f', about {round(minutes)} minutes to go' if minutes > 1.5 else ''

    def shoot(self, path):
        start = time.time()
        self.shot.scene.render.resolution_percentage = self.share
        self.frames.shoot(path, self.samples)
        self.left -= 1
        self.took = time.time() - start
        late = self.took * self.left / max(self.end - time.time(), 1)
        if late > 1:
            # Reduce the samples first, then the resolution.
            fewer = max(4, int(self.samples / late))
            if fewer == self.samples and self.share > 40:
                self.share = max(40, int(self.share / late**0.5))
            self.samples = fewer
