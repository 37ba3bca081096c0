"""Makes pairs of parts that screw into each other and print without supports."""

import numpy as np
from kit import fits
from kit.cake import cake
from kit.outline import ngon
from kit.place import moved, turned
from kit.solid import lathe
from scene import hanging, parts

from .shared import pieces
from .shared.answer import form_values, model, parted

PLAY = {'snug': 0.2, 'normal': 0.3, 'loose': 0.45}
ONE, TWO = '#3f76b5', '#f0a83a'
FLOOR = 3.0
LIFTED = 11.6
ROWS = 18
"""Rows of points for each turn of a thread. With fewer, the thread's corners would be cut off, and the parts
would get stuck."""


def run(params, out, say):
    p = form_values(params)
    say('Cutting the threads')
    title, bodies, built, tip = KINDS[p.preset](p, PLAY[p.fit])
    made = parted(bodies)
    files = pieces.files(made, out, 'threads', 'Both parts in one file')
    shapes = [parts.shape(part, True) for part in made]
    slim = any(hanging.wobbles(one, hanging.underside(one)[0]) for one in shapes)
    for part in made:
        parts.remove(part)
    return model(
        out,
        bodies,
        title,
        f'{tip} Print both as they lie, without supports{" but with a brim" if slim else ""}.',
        say,
        # A closed jar would hide its thread, so the lid is lifted in the picture.
        show=[b.moved(0, 0, LIFTED if b.name == 'Lid' else 0) for b in built],
        built=built,
        files=files,
        look='tools',
        colored=False,
    )


def thread(size):
    """Returns pitch and depth. A nozzle can't print threads as fine as metal ones."""
    pitch = {6: 1.5, 8: 2.0, 10: 2.0, 12: 2.5, 16: 3.0, 20: 3.5, 24: 4.0, 30: 4.5}[size]
    return pitch, pitch * 0.42


def ridge(a, z, pitch):
    """Returns how far the thread stands out, from 0 to 1. Its flanks have 45 degrees."""
    at = (z / pitch - a / (2 * np.pi)) % 1
    return np.clip(1.6 - np.abs(at - 0.5) * 4.6, 0, 1)


def outer(name, color, size, z0, z1, tip=True, foot=False):
    """Returns a threaded rod from z0 to z1. Its free ends are thinner."""
    pitch, deep = thread(size)
    root = size / 2 - deep

    def mod(a, r, z):
        fade = np.clip((z1 - 0.6 - z) / deep, 0, 1) if tip else 1
        fade = np.minimum(fade, np.clip((z - z0 - 0.6) / deep, 0, 1)) if foot else fade
        return r + deep * ridge(a, z, pitch) * fade

    c = 0.6
    end = [(root, z1 - c, 1), (root - c, z1, 0)] if tip else [(root, z1, 1)]
    start = [(root - c, z0, 0), (root, z0 + c, 1)] if foot else [(root, z0, 1)]
    return lathe(name, color, [(0, z0, 0), *start, *end, (0, z1, 0)], 96, mod, pitch / ROWS)


def inner(name, color, size, play, around, high, floor=0.0):
    """Returns a body with a threaded hole. `around(angle, z)`: the radius of its outside. `floor`: the height
    at which the hole ends, or 0 if it goes all the way through."""
    pitch, deep = thread(size)
    root = size / 2 - deep + play
    edge = size / 2 + play + 0.6
    far = edge + 50.0

    def mod(a, r, z):
        # The mouth is wider, so that a screw finds the first turn.
        mouth = np.clip(z - (high - deep - 0.5), 0, deep + 0.5)
        mouth = np.maximum(mouth, np.clip(deep + 0.5 - z, 0, deep + 0.5)) if not floor else mouth
        cut = np.maximum(root + deep * ridge(a, z, pitch), root + mouth)
        return np.where(r > far - 5, around(a, z), cut)

    if floor:
        profile = [(0, 0, 0), (far, 0, 1), (far, high, 1), (root, high, 1), (root, floor, 1), (0, floor, 0)]
    else:
        profile = [(root, 0, 1), (far, 0, 1), (far, high, 1), (root, high, 1)]
    return lathe(name, color, refined(profile, pitch / ROWS), 96, mod, 999)


def refined(profile, step):
    """Adds points to the profile where the thread runs. The top and the bottom stay coarse."""
    out = []
    for a, b in zip(profile, profile[1:] + profile[:1]):
        n = max(1, int(np.ceil(abs(a[1] - b[1]) / step)))
        out += [tuple(np.add(a, np.subtract(b, a) * k / n)) for k in range(n)]
    return out


def hexagon(flats, high):
    def around(a, z):
        b = a % (np.pi / 3) - np.pi / 6
        edge = np.clip(np.minimum(z, high - z), 0, 1)
        return np.minimum(flats / 2 / np.cos(b), flats / 2 * 1.1 + edge * 0.12 * flats)

    return around


def bolt(p, play):
    size = int(p.size[1:])
    flats, tall = size * 1.6, size * 0.6
    head = cake(
        [(ngon(6, flats / 2 / np.cos(np.pi / 6)), 0, tall, 'Bolt', {'foot': 0.8, 'top': 0.5})], {'Bolt': ONE}
    )
    shaft = outer('Bolt', ONE, size, tall - 0.5, tall + p.length)
    high = max(size * 0.75, 5)
    nut = inner('Nut', TWO, size, play, hexagon(flats, high), high)
    pitch = thread(size)[0]
    # The nut is moved by whole turns, so that the threads match in the picture.
    lift = np.ceil((tall + 1 + max(p.length * 0.45 - high / 2, 0)) / pitch) * pitch
    built = [*head, shaft, nut.moved(0, 0, lift)]
    return (
        f'Bolt and nut {p.size}',
        [*head, shaft, nut.moved(flats * 1.3 + 6)],
        built,
        f'{p.length:g} mm long, {play:g} mm play.',
    )


def hole(p, play):
    size = int(p.size[1:])
    # The hole is deeper than the screw is long, so that the screw's head reaches the block.
    high = max(p.length + 1.0, 8.0) + FLOOR
    wide = size * 2

    def around(a, _):
        # A square with round corners.
        c, s = np.abs(np.cos(a)), np.abs(np.sin(a))
        return wide / 2 / (c**9 + s**9) ** (1 / 9)

    block = inner('Block', TWO, size, play, around, high, FLOOR)
    tall = size * 0.55
    grip = size * 0.95
    knob = lathe(
        'Screw',
        ONE,
        [
            (0, 0, 0),
            (grip - 1, 0, 0),
            (grip, 1, 1),
            (grip, tall - 0.8, 1),
            (grip - 0.8, tall, 0),
            (0, tall, 0),
        ],
        96,
        lambda a, r, z: r - 0.06 * size * (1 + np.cos(a * 12)) / 2,
    )
    screw = outer('Screw', ONE, size, tall - 0.5, tall + p.length)
    # The picture shows the screw half driven in, with its head up.
    up = [b.turned('x', 180).moved(0, 0, high + tall + p.length * 0.5) for b in (knob, screw)]
    return (
        f'Threaded block and screw {p.size}',
        [block, *moved([knob, screw], wide / 2 + grip + 8)],
        [block, *up],
        f'{play:g} mm play.',
    )


def rod(p, play):
    size = int(p.size[1:])
    bar = outer('Rod', ONE, size, 0, p.length, foot=True)
    high = min(size * 0.9, max(p.length * 0.7, 6)) + FLOOR
    r = size * 0.85

    def around(a, z):
        edge = np.clip(1 - z, 0, 1)
        return r - edge - 0.05 * size * (1 + np.cos(a * 16)) / 2

    cap = inner('Cap', TWO, size, play, around, high, FLOOR)
    on = cap.turned('x', 180).moved(0, 0, p.length + high * 0.45)
    return (
        f'Threaded rod and cap {p.size}',
        [bar, cap.moved(size / 2 + r + 8)],
        [bar, on],
        f'{p.length:g} mm long, {play:g} mm play.',
    )


def jar(p, play):
    r = p.inner_d / 2
    body = fits.screw_jar('Jar', ONE, r, p.jar_h)
    # `fits.screw_lid` adds its own play, which is replaced with the one that the owner chose.
    lid = fits.screw_lid('Lid', TWO, r + play - fits.THREAD_PLAY)
    far = 2 * fits.lid_radius(r) + 8
    on = turned(lid, 'x', 180).moved(0, 0, p.jar_h + fits.LID_TOP)
    return (
        'Screw-on jar',
        [body, lid.moved(far)],
        [body, on],
        f'{p.inner_d:g} mm wide inside, {play:g} mm play.',
    )


KINDS = {'bolt': bolt, 'hole': hole, 'rod': rod, 'jar': jar}
