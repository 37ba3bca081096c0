"""Turns a brand's mascot into a figure, with studio photos and a turntable video."""

import os

from scene import parts, solid
from scene.look import LOOKS

from .shared import film, pictures
from .shared.answer import form_values, file_entry, model, parted, skipped_characters
from .shared.figures import (
    imported_figure,
    footprint,
    piece,
    plinth,
    sink_depth,
    closed_shape,
    small_name_warning,
)

VIEWS = (((18, 10), 'Front'), ((-42, 14), 'Three-quarter view'), ((16, 4), 'Portrait for posts'))
SECONDS = 4.0


def run(params, out, say):
    p = form_values(params)
    say('Polishing the figure')
    made = imported_figure(p.mesh, p.height)
    shape, palette = closed_shape(made)
    lift = 0.0
    if p.base_shape != 'none':
        middle, r = footprint(shape)
        base, high = plinth(p.base_shape, max(r * 1.25, 14), p.name, p.font, p.base_color, p.name_color)
        parted([b.moved(middle[0], middle[1], high) for b in base])
        lift = high - sink_depth(shape)
    for part in made:
        m = parts.matrix(part)
        m[2, 3] += lift
        parts.place(part, m)
    files = []
    shown = parts.solid()
    for i, (view, label) in enumerate(VIEWS, 1):
        say(f'Taking photo {i} of {len(VIEWS)}')
        path = os.path.join(out, f'photo {i}.png')
        wide, tall = (1080, 1350) if i == 3 else (1400, 1400)
        pictures.of_parts(shown, path, p.look, view=view, wide=wide, high=tall, samples=64)
        files.append(file_entry(path, label))
    if p.video:
        starts = [parts.matrix(part) for part in shown]

        def move(t, _):
            for part, start in zip(shown, starts):
                film.turned_by(part, start, 360 * t / SECONDS)

        path = film.shoot(
            shown,
            os.path.join(out, 'turntable.mp4'),
            LOOKS[p.look],
            (720, 720),
            SECONDS,
            move,
            say,
            view=(0, 10),
            all_round=True,
        )
        files.insert(0, file_entry(path, 'Turntable video'))
        for part, start in zip(shown, starts):
            parts.place(part, start)
    if p.printable:
        say('Making it one piece')
        united(made, shape, palette, lift)
    name = p.name.strip() or 'Mascot'
    tip = (
        'One solid piece: print it with tree supports.'
        if p.printable
        else 'For pictures and screens; turn on "one solid piece" to print it.'
    )
    if p.base_shape != 'none':
        tip += skipped_characters(p.name) + small_name_warning(base)
    return model(
        out,
        None,
        f'{name}, 3D mascot' if p.name.strip() else '3D mascot',
        tip,
        say,
        files=files,
        look='scenes',
        shot={'view': (16, 10)},
    )


def united(made, shape, palette, lift):
    """Joins the figure's parts to one closed solid, without anything hidden inside."""
    shape.points = shape.points + (0, 0, lift)
    for part in made:
        parts.remove(part)
    if len(solid.pieces(shape)) > 1:
        shape = solid.skin(shape, solid.fine(shape, 260))
    piece('Figure', shape, palette)
