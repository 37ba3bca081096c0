"""Cuts a big model into pieces that fit the printer, with joints between them."""

import re

import numpy as np
from scene import fitting, laid, parts
from wire import Refused

from .shared import joints, pieces
from .shared.answer import asked, model, parted
from .shared.beds import volume

TINT = '#e0a33a'


def run(params, out, say):
    p = asked(params)
    chosen = parts.model()
    if not chosen:
        raise Refused("There's nothing printable in that model.")
    name = params.get('model_name') or 'Model'
    parts.drop(chosen)
    shape, palette = pieces.whole(chosen)
    join = joints.Joining(p.connector, p.pin_d, p.clearance, p.magnet)
    bed = None if p.mode == 'manual' else volume(p)
    plans = joints.planned(shape, bed, join.room()) if bed else [(shape, by_hand(p, *joints.box(shape)))]
    rows = [joints.divided(thing, places, join, say, bed) for thing, places in plans]
    found = [piece for row in rows for piece in row]
    uncut = [row[0] for row in rows if len(row) == 1]
    needs = parts.needs(chosen)
    for part in parts.every():
        parts.remove(part)
    made = pieces.parted(found, name, palette, uncut, needs)
    pins = joints.separate_pins(join, TINT)
    if pins:
        low, _ = parts.bounds(made)
        [lying] = parted([b.moved(low[0], low[1] - 12 - 8 * (len(pins) // 10 + 1), 0) for b in pins])
        for move in fitting.turns([parts.bounds([lying])], volume(p), 0, [parts.bounds(made)]).values():
            parts.place(lying, move)
        parts.note(lying, pins=True)
    say('Writing each piece')
    files = pieces.files(parts.printed(), out)
    if len(found) == 1:
        note = 'It fits that printer in one piece, so nothing was cut.'
        title = name
    elif len(uncut) == len(found):
        title = f'{name}, split'
        note = f'Each of its {len(found)} loose pieces fits that printer, so nothing was cut.'
    else:
        title = f'{name}, split'
        cut = [piece for piece in found if all(piece is not one for one in uncut)]
        # On its edge a piece of a sign would fall over, and one of a box would print its far wall in the air.
        if all(lies_well(piece) for piece in cut):
            lay = 'Print them as they lie.'
        else:
            lay = f'Lay each {"cut " if uncut else ""}piece on its flat cut face.'
        note = f'{len(found)} pieces. {joints.words(join)} {lay}'
    big = [part for part in made if p.mode == 'manual' and not fitting.fits(parts.bounds([part]), volume(p))]
    if big:
        note += f' {len(big)} of them {"is" if len(big) == 1 else "are"} still too big for that printer.'
    return model(
        out,
        None,
        title[:120],
        note.replace('  ', ' '),
        say,
        files=files,
        look='tools',
        colored=len(found) == 1,
        shot={'apart': made},
    )


def lies_well(piece):
    """Whether it is flat, or prints without supports as it is."""
    wide, deep, tall = np.ptp(piece.points, axis=0)
    if tall < min(wide, deep) / 2:
        return True
    normal = piece.normals()
    area = np.linalg.norm(normal, axis=1)
    high = piece.points[piece.corners[piece.starts()], 2] > piece.points[:, 2].min() + 0.05
    hanging = area[high & (normal[:, 2] < -0.72 * area)].sum()
    return hanging < 0.02 * area.sum() and np.allclose(laid.flat(piece), np.eye(4))


def by_hand(p, low, high):
    """Typed places count before equal pieces."""
    axis = 'XYZ'.index(p.axis)
    span = high[axis] - low[axis]
    # "12,5" is one place, "50,100" are two.
    numbers = re.findall(r'\d+(?:\.\d+|,\d(?!\d))?(?=[\s;,]|$|mm)', p.cuts)
    typed = [float(v.replace(',', '.')) for v in numbers]
    if p.cuts.strip():
        inside = sorted({v for v in typed if 0.5 < v < span - 0.5})
        if not inside:
            raise Refused(
                f'Type where to cut in millimeters, between 1 and {span - 1:.0f}, for example {span / 2:.0f}.'
            )
        return [(axis, low[axis] + v) for v in inside]
    n = round(p.count)
    return [(axis, low[axis] + span * i / n) for i in range(1, n)]
