"""Turns a logo into files for vinyl cutters and lasers."""

import os

from kit.cake import cake
from kit.outline import rect
from kit.work import diff, filled, offset, size, tied, union

from .shared import pictures, sheet
from .shared.answer import form_values, file_entry, mm, only_files
from .shared.trace import surrounded, traced

INK, LINE = '#000000', '#ff00ff'


def run(params, out, say):
    p = form_values(params)
    say('Tracing your logo')
    logo = traced(p.image, p.detail, p.threshold, p.invert, p.size)
    art = surrounded(logo.ink)
    rows = [('Logo', INK, 'fill' if p.style == 'filled' else 'line', art)]
    around = []
    if p.contour:
        say('Drawing the cut line')
        around = sticker(art, p.contour_mm)
        rows.append(('Cut line', LINE, 'line', around))
    say('Writing the files')
    files = [
        (os.path.join(out, f'logo.{kind}'), label)
        for kind, label in (
            ('svg', 'SVG for Cricut, Silhouette and design apps'),
            ('dxf', 'DXF for laser cutters'),
        )
    ]
    sheet.svg(files[0][0], rows, 'Logo')
    sheet.dxf(files[1][0], rows)
    preview = os.path.join(out, 'preview.png')
    picture(art, around, p, preview)
    w, h = size(art)
    pieces = len(sheet.pieces(art))
    text = f'{mm(w, h)}, {pieces} {"piece" if pieces == 1 else "pieces"}.'
    if around:
        text += f' The pink cut line runs {p.contour_mm:g} mm outside.'
    text += ' The files are in true size: import them at 100%.' + logo.note
    return only_files('Cut files', text, [file_entry(*f) for f in files], preview)


def sticker(art, space):
    """Returns the cut line of a sticker: one closed line around the art, at the distance `space` in mm."""
    line = filled(offset(filled(art), space))
    return line if len(line) == 1 else filled(tied(line, max(4, space * 2)))


def picture(art, around, p, path):
    k = 100 / p.size
    art, around = ([line * k for line in r] for r in (art, around))
    w, h = size(union(art, around) if around else art)
    mat = rect(w + 22, h + 22, 5)
    layers = [(mat, 0, 2, 'Mat', {'top': 0.6})]
    if around:
        layers.append((around, 2, 2.4, 'Paper'))
    z = 2.4 if around else 2
    if p.style == 'filled':
        layers.append((art, z, z + 0.5, 'Vinyl'))
    else:
        layers.append((sheet_lines(art), z, z + 0.3, 'Vinyl'))
    bodies = cake(
        layers, {'Mat': '#3f7f77', 'Paper': '#ffffff', 'Vinyl': '#f4c14a' if not around else '#5b3fa3'}
    )
    pictures.of_bodies(bodies, path, 'logo', view=(10, 60), wide=800, high=500)


def sheet_lines(art):
    return diff(offset(art, 0.35), offset(art, -0.35))
