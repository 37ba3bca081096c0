"""Saves the model as a painted 3MF, with a picture that shows which filament goes where."""

import os

import numpy as np
from kit.cake import cake
from kit.outline import circle
from kit.text import text
from kit.work import diff, move
from scene import colors, fitting, flat_paint, parts
from wire import Refused

from .shared import pictures, threemf, tints
from .shared.answer import form_values, file_entry, file_name, only_files
from .shared.beds import bed_size

NEAR = {'exact': 0.0, 'similar': 0.07, 'loose': 0.2}


def run(params, out, say):
    p = form_values(params)
    chosen = parts.printed()
    if not chosen:
        raise Refused("There's nothing printable in that model.")
    say('Sorting the colors')
    flat_paint.flatten(chosen)
    color_of = {
        c: p.default_color if c == colors.PLAIN else c for part in chosen for c in parts.palette(part)
    }
    weight = {}
    for part in chosen:
        shape = parts.shape(part, True)
        area = np.linalg.norm(shape.normals(), axis=1)
        names = parts.palette(part)
        for slot in np.unique(shape.colors):
            c = color_of[names[min(slot, len(names) - 1)]]
            weight[c] = weight.get(c, 0) + float(area[shape.colors == slot].sum())
    heads = tints.grouped(weight, NEAR[p.merge], p.max_colors)
    pick = lambda c: heads.get(color_of[c], color_of[c])
    order = [c for c in sorted(weight, key=lambda c: -weight[c]) if heads[c] == c]
    bed = bed_size(p)
    name = params.get('model_name') or 'Model'
    things, _ = threemf.things(chosen, name, order, pick)
    corners = [np.concatenate([row[1] for row in rows]) for _, rows in things]
    boxes = [(points.min(0), points.max(0)) for points in corners]
    fits = all(fitting.fits(box, bed) for box in boxes)
    for i, turn in fitting.turns(boxes, bed, 0).items() if fits else ():
        label, rows = things[i]
        things[i] = label, [(part, p @ turn[:3, :3].T + turn[:3, 3], *rest) for part, p, *rest in rows]
    say('Painting the 3MF')
    path = os.path.join(out, file_name(name, '3mf'))
    threemf.save_things(path, things, order, (bed[0] / 2, bed[1] / 2))
    picture = os.path.join(out, 'filaments.png')
    legend(order, picture)
    listed = ', '.join(f'{i} {tints.named(c).lower()}' for i, c in enumerate(order, 1))
    summary = f'{len(order)} {"filament" if len(order) == 1 else "filaments"}, in this order: {listed}.'
    if not fits:
        summary += (
            ' Careful: the model is bigger than that printer. Scale it in the slicer, or split it first.'
        )
    say('Taking its picture')
    preview = os.path.join(out, 'preview.png')
    painted(chosen, pick)
    pictures.of_parts(chosen, preview, 'tools', wide=800, high=500)
    files = [file_entry(path, '3MF for your slicer'), file_entry(picture, 'Which filament goes where')]
    return only_files(f'{name} in color'[:120], summary, files, preview, stats={'colors': order})


def painted(chosen, pick):
    """Gives the model the filaments' colors, because the picture should show these."""
    for part in chosen:
        parts.reshape(part, parts.shape(part), [pick(c) for c in parts.palette(part)])


def legend(order, path):
    """Takes a picture of the filament spools with the numbers that they have in the 3MF."""
    layers, names = [], {}
    for i, c in enumerate(order):
        x, y = (i % 6) * 44, -(i // 6) * 44
        spool = diff(circle(19), circle(5))
        light = tints.rgb(c).mean() > 0.5
        names[f'Spool {i}'], names[f'Number {i}'] = c, '#1c1c22' if light else '#ffffff'
        layers += [
            (move(spool, x, y), 0, 8, f'Spool {i}', {'top': 1}),
            (move(circle(5), x, y), 0, 3, f'Spool {i}'),
            (move(text(str(i + 1), 9, fit=(12, 9)), x, y + 12), 8, 8.8, f'Number {i}'),
        ]
    pictures.of_bodies(cake(layers, names), path, 'tools', view=(0, 78), wide=900, high=400)
