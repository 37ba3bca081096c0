"""Films how a logo arrives, in five seconds. The owner gets a video, a poster and 3D files."""

import os

import numpy as np
from commands import files as write
from kit.cake import cake
from kit.place import stand
from kit.work import offset, size, union
from scene import parts, stl

from .logo_maker import whole
from .shared import film, finish
from .shared.answer import form_values, file_entry, only_files, parted, surface_of
from .shared.trace import bolder, traced

SECONDS = 5.0
ARRIVED = 2.4
BACKS = {
    # backdrop color, strengths of the ambient, key and rim light
    'dark': ('#15171d', 0.5, 0.9, 1.6),
    'light': ('#e9ebef', 0.9, 1.0, 0.5),
}


def run(params, out, say):
    p = form_values(params)
    say('Tracing your logo')
    logo = traced(p.image, p.detail, p.threshold, p.invert, 100, True)
    say('Making it 3D')
    rows = logo.colors or [('#2a2a2e', logo.ink)]
    names = {f'Logo {i}': shining(c) if p.style == 'neon' else c for i, (c, _) in enumerate(rows, 1)}
    if p.style == 'neon':
        layers = [
            layer for name, (_, r) in zip(names, rows) for layer in finish.neon(bolder(r, 3.4), 6, name)
        ]
        names.update({f'{name} back': finish.DARK for name in names})
    else:
        # In gold, all colors look the same. So the upper ones are raised.
        heights = 9 + 1.2 * np.minimum(np.arange(len(rows)), 3)
        regions = [bolder(r, 0.7) for _, r in rows]
        layers = []
        for i, (name, region, h) in enumerate(zip(names, regions, heights)):
            # Round the top only along the outer edge. So this last millimeter also covers the area of the
            # shapes on top. Otherwise, the surface would sink around them.
            cap = (union(*regions[i:]), h - 1, h, name, {'top': 0.9})
            layers += [(region, 0, h - 1, name, {'foot': 0.5}), cap]
    high = size(logo.ink)[1]
    flat = cake(layers, names)
    glb, solid = os.path.join(out, 'logo.glb'), os.path.join(out, 'logo.stl')
    # A plate connects letters and emblem. Otherwise, they would come off the printer one by one.
    plate = offset(whole(logo.ink, 2), 1)
    one_piece = [(plate, 0, 2.4, 'Logo'), *((*layer[:3], 'Logo', *layer[4:]) for layer in layers)]
    stl.save(solid, surface_of(cake(one_piece, {'Logo': finish.DARK})).printable())
    made = parted(stand(flat, 0, 4.5, high / 2))
    for part in made:
        finish.dressed(part, p.style, even=True)
    write.glb(glb)
    back = BACKS.get(p.background) or (p.bg_color, 0.7, 0.9, 1.0)
    if p.style == 'neon':
        back = (back[0], back[1] * 0.4, back[2] * 0.25, back[3] * 0.4)
    px = int(p.quality)
    frame = (px * 16 // 9, px) if p.aspect == 'wide' else (px, px)
    starts = [parts.matrix(part) for part in made]
    middle = (0, 0, high / 2)
    sweep = []

    def light(studio):
        finish.mirrored(studio, 0.25 if p.style == 'neon' else 0.9)
        sweep.append(
            finish.strip(studio, (-160, -130, high), middle, (14, 160), 0.0 if p.style == 'neon' else 4e5)
        )

    def move(t, _):
        k = film.ease(t / ARRIVED)
        # After its arrival, the logo keeps moving slightly.
        drift = 5 * np.sin((t - ARRIVED) * 0.9) * k
        pose = {
            'spin': {'angle': (1 - k) * -540 + drift, 'scale': 0.15 + 0.85 * k},
            'rise': {'angle': drift, 'shift': (0, 0, (1 - k) * -1.3 * high)},
            'flip': {'angle': (1 - k) * -360 + drift * 0.6, 'axis': 'X', 'scale': 0.3 + 0.7 * k},
        }[p.motion]
        for part, start in zip(made, starts):
            film.turned_by(part, start, about=middle, **pose)
        # A band of light moves across the front.
        x = -190 + 380 * min(max((t - 0.8) / 3.2, 0), 1)
        sweep[0].location = (x, -150, high * 0.8)

    poster = os.path.join(out, 'poster.png')
    video = film.shoot(
        made,
        os.path.join(out, 'logo.mp4'),
        back,
        frame,
        SECONDS,
        move,
        say,
        light,
        (0, 4),
        20,
        0.82,
        poster=(poster, SECONDS - 0.9, [v * 1080 // px for v in frame]),
    )
    files = [
        file_entry(video, f'Video, {p.quality}p'),
        file_entry(poster, 'Poster picture'),
        file_entry(glb, '3D file for presentations and web pages'),
        file_entry(solid, 'STL to print it as one piece'),
    ]
    text = f'5 seconds, {frame[0]} × {frame[1]} pixels, without sound.{logo.note}'
    return only_files('Logo animation', text, files, poster)


def shining(color):
    """Returns a bright version of the color. Black can't glow, so it becomes light blue."""
    light = [int(color[i : i + 2], 16) for i in (1, 3, 5)]
    if max(light) < 70:
        return '#38c9ff'
    k = 255 / max(light)
    return '#' + ''.join(f'{min(255, round(v * k)):02x}' for v in light)
