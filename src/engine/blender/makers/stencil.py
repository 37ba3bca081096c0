"""Makes a stencil. Bridges hold the inner pieces, which would fall out otherwise."""

import os
from itertools import combinations

import numpy as np
from kit.cake import cake
from kit.outline import polygon, rect
from kit.plane import distance, inside
from kit.text import text
from kit.work import area, box, center, diff, inter, offset, scale, size, tied, union

from .shared import sheet
from .shared.answer import form_values, file_entry, model, skipped_characters, no_letters
from .shared.trace import surrounded, traced


NARROWEST = 0.8
"""The narrowest bridge that holds, in mm: two lines of a common nozzle"""
LEAST = 0.6
"""The smallest inner piece that the narrowest bridge can hold, in mm²"""
LARGE = 35
"""The widest piece that two bridges can hold, in mm"""
LONGEST = 400
"""The longest stencil that the form allows, in mm"""


def run(params, out, say):
    p = form_values(params)
    note = ''
    if p.source == 'text':
        art = text(p.text, 30, p.font, leading=1.4)
        if not art:
            raise no_letters(p.text, 'Type the words for your stencil.')
        art = center(scale(art, p.size / max(size(art))))
        note = skipped_characters(p.text)
    else:
        say('Tracing your picture')
        logo = traced(p.image, p.detail, p.threshold, p.invert, p.size)
        art, note = surrounded(logo.ink), logo.note
    say('Adding the bridges')
    w, h = size(art)
    plate = rect(w + 2 * p.margin, h + 2 * p.margin, min(4, p.margin * 0.6))
    film, bridges, factors = held(plate, art, p.bridge)
    if factors:
        note += too_small(factors, p.size)
    svg = os.path.join(out, 'stencil.svg')
    sheet.svg(svg, [('Stencil', '#000000', 'line', film)], 'Stencil')
    dxf = os.path.join(out, 'stencil.dxf')
    sheet.dxf(dxf, [('Stencil', '#000000', 'line', film)])
    bodies = cake([(film, 0, p.thickness, 'Stencil')], {'Stencil': p.color})
    files = [file_entry(svg, 'SVG to cut from stencil film'), file_entry(dxf, 'DXF to cut it with a laser')]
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
        colored=params.get('color_chosen', True),
    )


def too_small(factors, longest):
    """Returns a warning about pieces that were left out. `factors`: for each, how many times as large it would
    have to be."""
    wanted = int(np.ceil(longest * max(factors) / 10) * 10)
    them = 'One inner piece is' if len(factors) == 1 else f'{len(factors)} inner pieces are'
    advice = f'Make it {wanted} mm long' if wanted <= LONGEST else 'Use fewer words or a simpler picture'
    return f' {them} too small to be held and left out. {advice} to keep {"it" if len(factors) == 1 else "them"}.'


def held(plate, art, wide):
    """Returns three things: the plate with the art cut out and all its pieces connected, the number of
    bridges, and for each piece that was too small for a bridge, how many times as large it would have to
    be."""
    film = diff(plate, art)
    count, factors = 0, []
    for _ in range(8):
        pieces = sorted(sheet.pieces(film), key=lambda piece: -area(piece))
        small = [piece for piece in pieces[1:] if area([piece[0]]) < LEAST]
        if small:
            factors += [float(np.sqrt(LEAST / area([piece[0]]))) for piece in small]
            pieces = [piece for piece in pieces if not any(piece is one for one in small)]
            film = [line for piece in pieces for line in piece]
        if len(pieces) == 1:
            return firmer(film), count, factors
        strips = []
        for piece in pieces[1:]:
            # In a small letter, the bridge is narrower, because the letter has to stay open beside it.
            found = across(piece, film, min(wide, max(NARROWEST, 0.4 * min(size([piece[0]])))))
            strips += found
            count += len(found)
        film = union(film, inter(strips, plate)) if strips else tied(film, wide)
    return firmer(tied(film, wide)), count, factors


def firmer(film):
    """Widens places that are narrower than a bridge, such as the connection to the inside of an e."""
    half = NARROWEST / 2 - 0.02
    for _ in range(3):
        cores = [core for core in sheet.pieces(offset(film, -half)) if area(core) > LEAST / 2]
        solid = [offset(core, half + 0.05) for core in cores]
        necks = [neck for a, b in combinations(solid, 2) if near(a, b) for neck in inter(film, inter(a, b))]
        for part in sheet.pieces(diff(film, union(*solid))) if len(solid) > 1 else []:
            points = np.concatenate(part)
            if sum(near(part, core) and distance(points, core, 0.1).min() < 0.02 for core in solid) > 1:
                necks += part
        if not necks:
            break
        film = union(film, offset(union(necks), NARROWEST / 4))
    return film


def near(a, b):
    a, b = box(a), box(b)
    return a[0] <= b[2] and b[0] <= a[2] and a[1] <= b[3] and b[1] <= a[3]


def across(piece, film, wide):
    """Returns bridges from two sides of a piece to its surroundings. Vertical ones are preferred, as in
    stencil letters. A large piece would swing on two bridges, so it gets them on all four sides if the others
    aren't much longer."""
    x0, y0, x1, y1 = box([piece[0]])
    far = max(size(film)) + 10
    step = min(0.25, wide / 6)
    best = {}
    for flat in (False, True):
        lo, hi = (y0, y1) if flat else (x0, x1)
        for share in (0.5, 0.4, 0.6, 0.25, 0.75):
            at = lo + (hi - lo) * share
            ends = []
            for sign in (1, -1):
                line = np.arange(0.0, far, step)
                p = (
                    np.column_stack([line * sign, line * 0 + at])
                    if flat
                    else np.column_stack([line * 0 + at, line * sign])
                )
                p[:, 0 if flat else 1] += ((x0 + x1) if flat else (y0 + y1)) / 2
                mine = inside(p, [piece[0]])
                if not mine.any():
                    continue
                # The bridge goes from the piece's last point to the first point of anything else.
                last = int(np.flatnonzero(mine)[-1])
                other = inside(p, film)
                beyond = np.flatnonzero(other[last + 1 :] & ~mine[last + 1 :])
                if len(beyond):
                    ends.append(
                        (p[max(last - 4, 0)], p[min(last + 1 + beyond[0] + 4, len(p) - 1)], beyond[0] * step)
                    )
            if not ends:
                continue
            cost = (
                sum(e[2] for e in ends) / len(ends) * (1.5 if flat else 1) * (1 + abs(share - 0.5))
                + (2 - len(ends)) * 4
            )
            if flat not in best or cost < best[flat][0]:
                best[flat] = cost, flat, ends
    least = min((cost for cost, *_ in best.values()), default=0)
    most = 3 * least if min(size([piece[0]])) > LARGE else least
    out = []
    for cost, flat, ends in best.values():
        if cost > most:
            continue
        side = np.array([0, wide / 2]) if flat else np.array([wide / 2, 0])
        for a, b, _ in ends:
            out += polygon([a - side, a + side, b + side, b - side])
    return out
