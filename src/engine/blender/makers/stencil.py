"""A stencil without loose pieces: what would fall out hangs on bridges."""

import os

import numpy as np
from kit.cake import cake
from kit.outline import polygon, rect
from kit.plane import inside
from kit.text import text
from kit.work import area, box, center, diff, inter, scale, size, tied, union

from .shared import sheet
from .shared.answer import asked, entry, model, skipped, untyped
from .shared.trace import traced


def run(params, out, say):
    p = asked(params)
    note = ''
    if p.source == 'text':
        art = text(p.text, 30, p.font, leading=1.4)
        if not art:
            raise untyped(p.text, 'Type the words for your stencil.')
        art = center(scale(art, p.size / max(size(art))))
        note = skipped(p.text)
    else:
        say('Tracing your picture')
        logo = traced(p.image, p.detail, p.threshold, p.invert, p.size)
        art, note = logo.ink, logo.note
    say('Adding the bridges')
    w, h = size(art)
    plate = rect(w + 2 * p.margin, h + 2 * p.margin, min(4, p.margin * 0.6))
    film, bridges = held(plate, art, p.bridge)
    svg = os.path.join(out, 'stencil.svg')
    sheet.svg(svg, [('Stencil', '#000000', 'line', film)], 'Stencil')
    dxf = os.path.join(out, 'stencil.dxf')
    sheet.dxf(dxf, [('Stencil', '#000000', 'line', film)])
    bodies = cake([(film, 0, p.thickness, 'Stencil')], {'Stencil': p.color})
    files = [entry(svg, 'SVG to cut from stencil film'), entry(dxf, 'DXF to cut it with a laser')]
    tip = (
        f'{bridges} {"bridge holds" if bridges == 1 else "bridges hold"} the inner pieces.'
        if bridges
        else 'It needs no bridges.'
    )
    return model(
        out,
        bodies,
        'Stencil',
        f'{tip} Print it flat, or cut the film.{note}',
        say,
        files=files,
        look='logo',
        shot={'view': (10, 62)},
    )


def held(plate, art, wide):
    """The plate less the art, as one piece, and how many bridges that took."""
    film = diff(plate, art)
    count = 0
    for _ in range(8):
        pieces = sheet.pieces(film)
        pieces.sort(key=lambda piece: -area(piece))
        # Crumbs of the tracing aren't worth a bridge.
        crumbs = [piece for piece in pieces[1:] if area(piece) < wide * wide * 0.6]
        if crumbs:
            film = [line for piece in pieces if not any(piece is c for c in crumbs) for line in piece]
            pieces = [piece for piece in pieces if not any(piece is c for c in crumbs)]
        if len(pieces) == 1:
            return film, count
        strips = []
        for piece in pieces[1:]:
            found = across(piece, film, wide)
            strips += found
            count += len(found)
        film = union(film, inter(strips, plate)) if strips else tied(film, wide)
    return tied(film, wide), count


def across(piece, film, wide):
    """Bridges from two sides of a piece to its surroundings, upright ones first, as letters have them."""
    x0, y0, x1, y1 = box([piece[0]])
    far = max(size(film)) + 10
    best = None
    for flat in (False, True):
        lo, hi = (y0, y1) if flat else (x0, x1)
        for share in (0.5, 0.4, 0.6, 0.25, 0.75):
            at = lo + (hi - lo) * share
            ends = []
            for sign in (1, -1):
                line = np.arange(0.0, far, 0.25)
                p = (
                    np.column_stack([line * sign, line * 0 + at])
                    if flat
                    else np.column_stack([line * 0 + at, line * sign])
                )
                p[:, 0 if flat else 1] += ((x0 + x1) if flat else (y0 + y1)) / 2
                mine = inside(p, [piece[0]])
                if not mine.any():
                    continue
                # From the piece's last point out to the first point of anything else.
                last = int(np.flatnonzero(mine)[-1])
                other = inside(p, film)
                beyond = np.flatnonzero(other[last + 1 :] & ~mine[last + 1 :])
                if len(beyond):
                    ends.append(
                        (p[max(last - 4, 0)], p[min(last + 1 + beyond[0] + 4, len(p) - 1)], beyond[0] * 0.25)
                    )
            if not ends:
                continue
            cost = (
                sum(e[2] for e in ends) / len(ends) * (1.5 if flat else 1) * (1 + abs(share - 0.5))
                + (2 - len(ends)) * 4
            )
            if best is None or cost < best[0]:
                best = (cost, ends, flat)
    if not best:
        return []
    out = []
    for a, b, _ in best[1]:
        side = np.array([0, wide / 2]) if best[2] else np.array([wide / 2, 0])
        out += polygon([a - side, a + side, b + side, b - side])
    return out
