"""Cuts a big model into pieces that fit the printer, with joints between them."""

import re

import numpy as np
from edit.cutting import made_one
from scene import fitting, laid, parts
from wire import Refused

from .shared import joints, pieces
from .shared.answer import form_values, model, parted
from .shared.beds import bed_size

TINT = '#e0a33a'


def run(params, out, say):
    p = form_values(params)
    earlier = [part for part in parts.model() if parts.facts(part).get('pins')]
    chosen = [part for part in parts.model() if part not in earlier]
    if not chosen:
        raise Refused("There's nothing printable in that model.")
    name = params.get('model_name') or 'Model'
    parts.drop(chosen)
    join = joints.Joining(p.connector, p.pin_d, p.clearance, p.magnet)
    bed = None if p.mode == 'manual' else bed_size(p)
    planes = [] if bed else by_hand(p, *parts.bounds(chosen))
    kept, things = apart(chosen, bed, planes)
    shapes, palette = [], []
    for thing in things:
        shape, palette = pieces.whole(thing, palette)
        shapes.append(shape)
    boxes = [parts.bounds([part]) for part in kept]
    plans = joints.planned(shapes, bed, join.room(), boxes) if bed else [(one, planes) for one in shapes]
    rows = [joints.divided(thing, places, join, say, bed) for thing, places in plans]
    new_pieces = [piece for row in rows for piece in row]
    uncut = [row[0] for row in rows if len(row) == 1]
    needs = parts.needs([part for thing in things for part in thing])
    for part in parts.every():
        if part not in [*kept, *earlier]:
            parts.remove(part)
    made = [*kept, *pieces.parted(new_pieces, name, palette, uncut, needs)]
    pins = joints.separate_pins(join, TINT)
    if pins:
        box = parts.bounds([*made, *earlier])
        low, _ = box
        [lying] = parted([b.moved(low[0], low[1] - 12 - 8 * (len(pins) // 10 + 1), 0) for b in pins])
        for move in fitting.turns([parts.bounds([lying])], bed_size(p), 0, [box]).values():
            parts.place(lying, move)
        parts.note(lying, pins=True)
    say('Writing each piece')
    files = pieces.files(parts.printed(), out, lying=kept)
    count, still = len(kept) + len(new_pieces), len(kept) + len(uncut)
    if count == 1:
        note = 'It fits that printer in one piece, so nothing was cut.'
        title = name
    elif still == count:
        title = f'{name}, split'
        note = f'Each of its {count} loose pieces fits that printer, so nothing was cut.'
    else:
        title = f'{name}, split'
        cut = [piece for piece in new_pieces if all(piece is not one for one in uncut)]
        # Say how the pieces have to lie. On its edge, a piece of a sign would fall over, and a piece of a box
        # would print one wall in the air.
        if all(lies_well(piece) for piece in cut):
            lay = 'Print them as they lie.'
        else:
            lay = f'Lay each {"cut " if still else ""}piece on its flat cut face.'
        note = f'{count} pieces. {joints.words(join)} {lay}'
    too_big = [
        part for part in made if p.mode == 'manual' and not fitting.fits(parts.bounds([part]), bed_size(p))
    ]
    if too_big:
        note += (
            f' {len(too_big)} of them {"is" if len(too_big) == 1 else "are"} still too big for that printer.'
        )
    return model(
        out,
        None,
        title[:120],
        note.replace('  ', ' '),
        say,
        files=files,
        look='tools',
        shot={'apart': made},
    )


def apart(chosen, bed, places):
    """Separates the parts that already fit. Returns them, and a list of things to cut, each with its parts. A
    box and its lid are two things, because they would be joined if they were cut as one."""
    groups = laid.groups(chosen)
    if len(groups) == 1:
        return [], [chosen]
    found = [made_one([chosen[i] for i in group]) for group in groups]
    with laid.out(found):
        printed = [parts.bounds([part]) for part in found]
    kept = []
    for part, (low, high) in zip(found, printed):
        a, b = parts.bounds([part])
        fits = (high - low <= bed).all() if bed else not any(a[axis] < at < b[axis] for axis, at in places)
        if fits:
            kept.append(part)
    return kept, [[part] for part in found if part not in kept]


def lies_well(piece):
    """Whether a piece is flat, or prints without supports in its current position."""
    wide, deep, tall = np.ptp(piece.points, axis=0)
    if tall < min(wide, deep) / 2:
        return True
    normal = piece.normals()
    area = np.linalg.norm(normal, axis=1)
    high = piece.points[piece.corners[piece.starts()], 2] > piece.points[:, 2].min() + 0.05
    hanging = area[high & (normal[:, 2] < -0.72 * area)].sum()
    return hanging < 0.02 * area.sum() and np.allclose(laid.flat(piece), np.eye(4))


def by_hand(p, low, high):
    """Returns the cuts that the owner has typed, or else those for equal pieces."""
    axis = 'XYZ'.index(p.axis)
    span = high[axis] - low[axis]
    # Inches are often typed as 2 1/2.
    broken = lambda found: str(int(found[1] or 0) + int(found[2]) / int(found[3]))
    places = re.sub(r'(?:(\d+)[ -]+)?(\d+)/([1-9]\d*)', broken, p.cuts.lower())
    # "12,5" is one position, but "50,100" are two.
    numbers = re.findall(r'(\d+(?:\.\d+|,\d(?!\d))?)(?=[\s;,"]|$|mm|cm|in)\s*(mm|cm|in|")?', places)
    typed, unit = [], 'mm'
    # In "10, 20 cm", both numbers are in centimeters.
    for v, own_unit in reversed(numbers):
        unit = own_unit or unit
        typed.append(float(v.replace(',', '.')) * {'mm': 1, 'cm': 10}.get(unit, 25.4))
    if p.cuts.strip():
        inside = sorted({v for v in typed if 0.5 < v < span - 0.5})
        if not inside:
            raise Refused(
                f'Type where to cut in millimeters, between 1 and {span - 1:.0f}, for example {span / 2:.0f}.'
            )
        return [(axis, low[axis] + v) for v in inside]
    n = round(p.count)
    return [(axis, low[axis] + span * i / n) for i in range(1, n)]
