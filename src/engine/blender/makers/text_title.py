"""Makes 3D pictures of big words for thumbnails, banners and stories, and a file to print the words."""

import os

import numpy as np
from kit import picture_file
from kit.cake import cake, dome
from kit.outline import rect
from kit.place import finer, stand
from kit.text import text
from kit.work import area, box, move, scale, size, tied, union
from scene import parts, stl, surface

from .name_sign import on_bar
from .shared import film, finish, pictures
from .shared.answer import form_values, file_entry, only_files, parted, skipped_characters, no_letters

SIZES = {'thumb': (1920, 1080), 'square': (1080, 1080), 'story': (1080, 1920)}
VIEWS = {'straight': (0, 3), 'slight': (-16, 10), 'dynamic': (-30, -8)}
STUDIO = ('#1a1d26', 0.45, 1.0, 1.5)
SECONDS = 3.0


def run(params, out, say):
    p = form_values(params)
    wide, high = SIZES[p.preset]
    rows = lines(p, wide / high)
    art = words(p, rows, wide / high)
    say('Building the letters')
    options, deep, shape = {'top': 1.0, 'foot': 0.5}, 16, art
    if p.style == 'balloon':
        # Limit the depth by the width of the strokes, because thick cushions would look like tubes in small
        # letters.
        stroke = 2 * area(art) / sum(np.hypot(*(line - np.roll(line, 1, 0)).T).sum() for line in art)
        deep = min(7, 0.55 * stroke)
        options = {'lift': dome(deep), 'top': 0.3 * deep, 'foot': 0.5, 'grid': 0.7}
        # Adds points to the outline. Otherwise, long triangles next to a cushion's edge would look like white
        # specks.
        shape = [finer(line, 0.5) for line in art]
    layers = finish.neon(art, 9, 'Title') if p.style == 'neon' else [(shape, 0, deep, 'Title', options)]
    bodies = cake(layers, {'Title': p.color, 'Title back': finish.DARK})
    tall = size(art)[1]
    print_ = printable(rows, p.font, size(art)[0], p.color)
    solid = os.path.join(out, 'title.stl')
    stl.save(solid, surface.from_bodies(print_)[0].printable())
    made = parted(stand(bodies, 0, deep / 2, tall / 2))
    for part in made:
        finish.dressed(part, p.style)
    picture = os.path.join(out, 'title.png')
    say('Painting the picture')
    clear = p.background != 'dark'
    light = lighting(p.style, tall)
    look = STUDIO if p.style != 'neon' else (STUDIO[0], 0.16, 0.2, 0.5)
    pictures.LOOKS['title'] = look if not clear else ('#9aa0ad', 0.7, 1.0, 1.2)
    pictures.of_parts(
        made,
        picture,
        'title',
        view=VIEWS[p.angle],
        wide=wide,
        high=high,
        samples=72,
        transparent=clear,
        lights=light,
        zoom=0.97,
    )
    if p.background == 'gradient':
        over_gradient(picture, p.bg_color)
    label = f'Picture, {wide} × {high} pixels' + (', see-through' if p.background == 'transparent' else '')
    files = [file_entry(picture, label)]
    if p.animate:
        k = 720 / min(wide, high)
        back = (p.bg_color, 0.7, 0.9, 1.1) if p.background == 'gradient' else look
        path = fly_in(p, made, out, back, (round(wide * k), round(high * k)), light, tall, say)
        files.append(file_entry(path, 'Fly-in video'))
    files.append(file_entry(solid, 'STL to print it as one piece'))
    line = ' '.join(f'{p.text} {p.text2}'.split())
    summary = 'Ready for your thumbnail, banner or story. You can print it, too.' + skipped_characters(line)
    return only_files(line[:60], summary, files, picture)


def lines(p, shape):
    """Returns the typed lines. A single line is split in two if it would be small in the frame."""
    # An emoji that no font has must not get a line of its own.
    drawn = lambda typed: [t for t in typed if text(t, 30, p.font)]
    typed_lines = drawn([p.text, p.text2])
    if not typed_lines:
        raise no_letters(p.text + p.text2, 'Type the words for your title.')
    w, h = size(text(typed_lines[0], 30, p.font))
    if len(typed_lines) == 1 and ' ' in p.text.strip() and w / h > 2.2 * shape:
        each = drawn(p.text.split())
        half = (len(each) + 1) // 2
        typed_lines = drawn([' '.join(each[:half]), ' '.join(each[half:])])
    return typed_lines


def words(p, rows, shape):
    """Makes each line as wide as the frame allows."""
    out, y = [], 0.0
    for i, row in enumerate(text(t, 30, p.font) for t in rows):
        w, h = size(row)
        k = min(150 / w, (90 if shape < 1.2 else 58) / h)
        k *= 1 if i == 0 or not p.text2.strip() else 0.9
        # In an upright picture, one long word would be a thin line, so its letters are stretched.
        taller = min(max(0.17 * 150 / shape / (h * k), 1), 2.4) if shape < 1 else 1
        row = scale(row, k, k * taller)
        top = box(row)[3]
        out += move(row, 0, y - top)
        y -= size(row)[1] + 7
    art = union(out)
    x0, y0, x1, y1 = box(art)
    return move(art, -(x0 + x1) / 2, -(y0 + y1) / 2)


def printable(rows, face, wide, color):
    """Returns the words as one piece that stands on a shelf. Posts connect the lines. If the lines
    only touched each other, one could hang on the tail of a single letter."""
    bar = 5
    word, rail, _ = on_bar('\n'.join(rows), face, wide, 2 * wide, bar)
    x0, y0, x1, _ = box(rail)
    low = min(y0, box(word)[1])
    # The bar stands on legs, because the tails of letters may hang below it.
    legs = [move(rect(bar, y0 + bar - low), x, (y0 + bar + low) / 2) for x in (x0 + bar, x1 - bar)]
    return cake([(tied(union(word, rail, *legs), 4), 0, 14, 'Title', {'foot': 0.3})], {'Title': color})


def lighting(style, tall):
    def light(studio):
        finish.mirrored(studio, {'neon': 0.15, 'stone': 0.35, 'glossy': 0.6, 'balloon': 0.7}.get(style, 1.0))
        if style != 'neon':
            finish.strip(studio, (-120, -170, tall + 60), (0, 0, tall / 2), (20, 140), 3e5)

    return light


def over_gradient(path, color):
    """Puts the picture on a background that is lighter in the middle, so that the words stand out."""
    top = picture_file.read(path)
    h, w = top.shape[:2]
    y, x = np.mgrid[0:h, 0:w]
    far = np.hypot((x / w - 0.5) * w / max(w, h), (y / h - 0.45) * h / max(w, h)) * 1.7
    tint = np.array([int(color[i : i + 2], 16) / 255 for i in (1, 3, 5)])
    light, dark = tint + (1 - tint) * 0.42, tint * 0.42
    back = light + (dark - light) * np.clip(far, 0, 1)[..., None]
    a = top[..., 3:]
    pictures.write(np.concatenate([top[..., :3] * a + back * (1 - a), np.ones_like(a)], 2), path)


def fly_in(p, made, out, back, frame, light, tall, say):
    starts = [parts.matrix(part) for part in made]

    def move_(t, _):
        k = film.ease(t / 1.3)
        for part, start in zip(made, starts):
            film.turned_by(
                part,
                start,
                (1 - k) * 70 + 4 * np.sin(t),
                scale=0.3 + 0.7 * k,
                shift=(0, (1 - k) * 500, (1 - k) * 60),
                about=(0, 0, tall / 2),
            )

    return film.shoot(
        made, os.path.join(out, 'title.mp4'), back, frame, SECONDS, move_, say, light, VIEWS[p.angle], 16
    )
