"""Cuts a big model into pieces that fit the printer, with joints between them."""

import re

import numpy as np
from scene import parts
from wire import Refused

from .shared import joints, pieces
from .shared.answer import asked, model, parted
from .shared.beds import volume

TINT = '#e0a33a'


def run(params, out, say):
    p = asked(params)
    chosen = parts.printed()
    if not chosen:
        raise Refused("There's nothing printable in that model.")
    name = params.get('model_name') or 'Model'
    parts.drop(chosen)
    shape, palette = pieces.whole(chosen)
    low, high = shape.points.min(0), shape.points.max(0)
    join = joints.Joining(p.connector, p.pin_d, p.clearance, p.magnet)
    places = by_hand(p, low, high) if p.mode == 'manual' else joints.cuts(low, high, volume(p), join.room())
    found = joints.divided(shape, places, join, say)
    for part in parts.every():
        parts.remove(part)
    made = pieces.parted(found, name, palette)
    pins = joints.separate_pins(join, TINT)
    if pins:
        parted([b.moved(low[0], low[1] - 12 - 8 * (len(pins) // 10 + 1), 0) for b in pins])
    say('Writing each piece')
    files = pieces.files(parts.printed(), out)
    if len(found) == 1:
        note = 'It fits that printer in one piece, so nothing was cut.'
        title = name
    else:
        title = f'{name}, split'
        note = f'{len(found)} pieces. {joints.words(join)} Lay each piece on its flat cut face.'
    big = [parts.facts(part)['name'] for part in made if p.mode == 'manual' and too_big(part, volume(p))]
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


def by_hand(p, low, high):
    """Typed places count before equal pieces."""
    axis = 'XYZ'.index(p.axis)
    span = high[axis] - low[axis]
    typed = [float(v.replace(',', '.')) for v in re.findall(r'\d+(?:[.,]\d+)?(?=[\s;,]|$|mm)', p.cuts)]
    if p.cuts.strip():
        inside = sorted({v for v in typed if 0.5 < v < span - 0.5})
        if not inside:
            raise Refused(
                f'Type where to cut in millimeters, between 1 and {span - 1:.0f}, for example {span / 2:.0f}.'
            )
        return [(axis, low[axis] + v) for v in inside]
    n = round(p.count)
    return [(axis, low[axis] + span * i / n) for i in range(1, n)]


def too_big(part, bed):
    low, high = parts.bounds([part])
    size = high - low
    return bool((size > np.add(bed, 0.01)).any() and (size[[1, 0, 2]] > np.add(bed, 0.01)).any())
