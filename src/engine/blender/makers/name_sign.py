"""Makes keychains, signs, cake toppers and desk name plates. Base and letters are separate parts."""

import re
from itertools import combinations, pairwise

import numpy as np
from kit.cake import cake
from kit.joined import HIGH, dipped, joined
from kit.outline import circle, polygon, rect
from kit.place import moved, turned
from kit.props import key_ring
from kit.solid import loft
from kit.text import text
from kit.work import (
    box,
    center,
    diff,
    filled,
    firm,
    inter,
    move,
    offset,
    ring,
    scale,
    size,
    soften,
    tied,
    union,
)

from .shared.answer import form_values, mm, model, skipped_characters, no_letters
from .shared.stand import length, stand_for

THICK = 3.0
LOOP = 2.3
"""Radius of the hole for a key ring, in mm"""
READABLE = 6.0
"""The least height of readable capitals, in mm. In smaller text, the nozzle closes the small letters."""
LEGIBLE = 16.0
"""The height that capitals of a cake topper should have, in mm"""
POST = 3.0
"""Width of the posts that carry a cake topper's upper lines, in mm"""


def run(params, out, say):
    # `p.raise` isn't possible, because `raise` is a Python keyword.
    p = form_values({**params, 'letters': params['raise']})
    words = '\n'.join(row.strip() for row in p.text.split('\n') if row.strip())
    if not text(words or ' ', 10, p.font):
        raise no_letters(words, 'Type a name or some words first.')
    say('Drawing the letters')
    bodies, show, tip, doubt, shot = KINDS[p.kind](p, words)
    tip += doubt + skipped_characters(words)
    name = ' '.join(words.split())
    kind = {'keychain': 'keychain', 'sign': 'sign', 'cake_topper': 'cake topper', 'name_plate': 'name plate'}[
        p.kind
    ]
    built = show if p.kind == 'sign' and p.mount == 'stand' else ()
    return model(out, bodies, f'{name} {kind}', tip, say, show=show, shot=shot, built=built, doubt=doubt)


def fitted(draw, wide):
    """Finds the text width at which the whole outline is `wide` mm wide. Returns what `draw` returns for
    it."""
    inner = wide * 0.8
    for _ in range(5):
        whole = draw(inner)[0]
        inner += wide - size(whole)[0]
    return draw(max(inner, 5))


def keychain(p, words):
    words = words.replace('\n', ' ')

    def draw(inner):
        name = text(words, 100, p.font)
        w, h = size(name)
        # Limits the height, because a single letter would have to be very tall to be as wide as a name.
        k = min(inner / w, p.kc_width * 0.6 / h)
        name = scale(name, k)
        if p.style != 'letters':
            name = offset(name, 0.15)
        if p.style == 'plate':
            w, h = size(name)
            plate = rect(max(w, h * 0.8) + 7, h + 8, (h + 8) * 0.28)
        elif p.style == 'letters':
            # Only the base connects the letters. On top, a bridge would look like a dash.
            name = offset(name, 0.35)
            plate = tied(name, 2.2)
        else:
            plate = soften(filled(offset(name, 2.6)), 0, 3)
            if sum(1 for _ in plate) > 1:
                plate = filled(tied(plate, 5))
        x0, y0, x1, y1 = box(plate)
        # Put the loop where the plate extends the furthest to the left, because it is always connected there.
        points = np.concatenate(plate)
        y = float(points[points[:, 0] < x0 + 1.5][:, 1].mean())
        hole = move(circle(LOOP), x0 - LOOP - 0.3, y)
        eye = move(circle(LOOP + 2.2), x0 - LOOP - 0.3, y)
        arm = move(rect(6, 4.4), x0 + 0.5, y) if p.style == 'letters' else move(rect(5, 4.4), x0 + 0.4, y)
        plate = diff(soften(union(plate, eye, arm), 0, 1.2 if p.style == 'outline' else 0), hole)
        return plate, name, hole

    # Without a plate, the border runs around the letters, which makes the keychain wider.
    rim = 1.4 if p.border and p.style == 'letters' else 0
    plate, name, hole = fitted(draw, p.kc_width - 2 * rim)
    if p.style == 'letters':
        plate = diff(firm(plate), hole)
    x = -(box(plate)[0] + box(plate)[2]) / 2
    plate, name, hole = (move(r, x) for r in (plate, name, hole))
    if p.style == 'letters':
        layers = [
            (plate, 0, THICK, 'Base', {'foot': 0.3}),
            (name, 1.2, THICK + p.letters, 'Text', {'top': 0.3}),
        ]
    else:
        layers = [
            (plate, 0, THICK, 'Base', {'top': 0.5, 'foot': 0.3}),
            (name, THICK, THICK + p.letters, 'Text', {'top': 0.3}),
        ]
    if p.border and p.style != 'letters':
        layers.append((ring(plate, 1.2), THICK - 0.6, THICK + p.letters, 'Text'))
    elif p.border:
        plate = diff(offset(plate, rim), hole)
        layers.append((plate, 0, 1.2, 'Base'))
    bodies = cake(layers, {'Base': p.base_color, 'Text': p.text_color})
    tip = 'Print it flat; it takes a normal key ring.' + too_tall(plate, p.kc_width, 'long')
    small = too_small(words, p.font, name, p.kc_width, 120, 'long')
    at = (np.array(box(hole)[:2]) + box(hole)[2:]) / 2
    show = [*bodies, *as_list(key_ring(at[0], at[1], THICK / 2))]
    return bodies, show, tip, small, {'view': (14, 50)}


def too_small(words, face, drawn, wide, widest, dimension='wide'):
    high = 100 * size(drawn)[0] / size(text(words, 100, face))[0]
    if high >= READABLE:
        return ''
    wider = min(int(np.ceil(wide * READABLE / high / 10)) * 10, widest)
    advice = f'make it {wider} mm {dimension}, or ' if wider > wide else ''
    return f' Its letters are only {high:.1f} mm high and may run together: {advice}use fewer letters.'


def too_tall(drawn, typed, dimension='wide'):
    got = size(drawn)[0]
    if got > 0.95 * typed:
        return ''
    return f' It is {mm(got)} {dimension}, not {typed:g}, or its letters would be too tall.'


def as_list(bodies):
    return bodies if isinstance(bodies, list) else [bodies]


def plate_of(p, words, wide, share=0.14):
    """Fits the text into a rectangle of this width, with margins. Returns (height of the rectangle, text)."""
    name = text(words, 100, p.font, leading=1.45)
    w, h = size(name)
    pad = wide * share / 2
    k = min((wide - 2 * pad) / w, wide * 0.62 / h)
    name = center(scale(name, k))
    return max(h * k + 2 * pad * 0.9, wide * 0.2), name


def sign(p, words):
    wide = p.sign_width
    high, name = plate_of(p, words, wide)
    if p.mount == 'stand':
        high, name = high + 5, move(name, 0, 2.5)
    r = min(high * 0.18, 14)
    holes = []
    if p.mount == 'screws':
        wide_free = size(name)[0]
        if wide_free > wide - 34:
            name = scale(name, (wide - 34) / wide_free)
        holes = [move(circle(2.3), x, 0) for x in (-wide / 2 + 8, wide / 2 - 8)]
    thick = 4.0
    small = too_small(words, p.font, name, wide, 300)
    plate = rect(wide, high, r)
    layers = [
        (plate, 0, thick, 'Base', {'top': 0.8, 'foot': 0.4}),
        (name, thick, thick + p.letters, 'Text', {'top': 0.3}),
    ]
    if p.border:
        # The border has a gap where the plate stands in the stand's groove.
        groove = move(rect(length(wide) + 4, 16), 0, -high / 2) if p.mount == 'stand' else []
        border = diff(offset(plate, -2.5), union(offset(plate, -4.5), groove))
        layers.append((border, thick, thick + p.letters, 'Text'))
    for h in holes:
        layers += [(h, 0, 99, None), (offset(h, 2), thick - 2, 99, None)]
    bodies = cake(layers, {'Base': p.base_color, 'Text': p.text_color})
    if p.mount != 'stand':
        tip = (
            'Two countersunk holes take 4 mm screws.'
            if holes
            else 'Hang it with tape, or lean it on a shelf.'
        )
        return bodies, moved(turned(bodies, 'x', 82), 0, 0, high / 2), tip, small, {'view': (16, 12)}
    foot, show = stand_for(wide, high, thick, p.base_color, bodies)
    return bodies + foot, show, 'Push the sign into the groove of its stand.', small, {'view': (18, 14)}


def topper(p, words):
    """Makes a cake topper in one piece: letters and lines that touch each other, on a bar with two stakes."""
    bar = 4.0
    typed, words = words, in_lines(words, p.font, p.topper_width)
    word, rail, pits = on_bar(words, p.font, p.topper_width, p.topper_width * 0.8, bar)
    mid, wide, y = (box(rail)[0] + box(rail)[2]) / 2, size(rail)[0], 0.7 - bar
    point = box(rail)[1] - 65
    stake = lambda x: polygon(
        [(x - 2.4, y + 3), (x - 2.4, point + 9), (x, point), (x + 2.4, point + 9), (x + 2.4, y + 3)]
    )
    stakes = diff(union(stake(mid - wide * 0.3), stake(mid + wide * 0.3)), pits)
    whole = tied(union(word, rail, stakes), 3)
    bodies = cake([(center(whole), 0, THICK, 'Text', {'top': 0.4})], {'Text': p.text_color})
    high = size(whole)[1]
    tip = 'One piece; print it lying flat, in a food-safe filament.'
    if words != typed:
        tip += ' Its words are on several lines, so that they are large enough: press Enter in the text to choose where each begins.'
    tip += too_tall(whole, p.topper_width)
    return bodies, moved(turned(bodies, 'x', 90), 0, 0, high / 2), tip, '', {'view': (14, 6)}


def on_bar(words, face, wide, high, bar):
    """Returns three regions: the lines of text, connected and at most this large; the bar below them; and the
    free space around the short tails of letters, which nothing else may fill."""
    k = wide / size(text(words, HIGH, face))[0]
    for _ in range(2):
        # The second round corrects the scale `k`. The posts between the lines keep their width in mm, so they
        # change the size of the whole.
        word, pits = joined(words, face, POST / k)
        w, h = size(word)
        k = min(wide / w, high / h)
    word = offset(scale(word, k), 0.35 if face == 'great-vibes' else 0.2)
    # The bar is below the last line, whose tails hang lower. It extends equally far to both sides of the
    # text's middle.
    feet = box(inter(word, move(rect(2 * w * k, 0.3 * HIGH * k), 0, 0.15 * HIGH * k)))
    mid = (box(word)[0] + box(word)[2]) / 2
    long = 2 * max(mid - feet[0], feet[2] - mid, 12)
    pits = scale(pits, k)
    return word, dipped(move(rect(long, bar, bar / 2), mid, 0.7 - bar / 2), pits), pits


def in_lines(words, face, wide):
    """Breaks text that was typed on one line into as many lines as it needs to be readable from across a
    table."""
    # "Mr & Mrs" stays on one line.
    row = re.split(r'(?<![&+]) (?![&+])', words)
    candidates = []
    for count in range(1, 1 if '\n' in words else min(len(row), 4) + 1):
        breaks = [(0, *at, len(row)) for at in combinations(range(1, len(row)), count - 1)]
        options = ['\n'.join(' '.join(row[a:b]) for a, b in pairwise(at)) for at in breaks]
        # The widest line decides how large the letters can be.
        w, option = min((size(text(option, HIGH, face))[0], option) for option in options)
        candidates.append((HIGH * wide / w, option))
        if candidates[-1][0] >= LEGIBLE:
            break
    return max(candidates)[1] if candidates else words


def name_plate(p, words):
    """Makes a wedge with a slanted front. It prints in the position in which it is used."""
    wide = p.plate_width
    high, name = plate_of(p, words, wide, 0.1)
    high = min(max(high, 28), 90)
    name = scale(name, min(1, high * 0.72 / size(name)[1]))
    lean = 62
    tall, run_ = high * np.sin(np.radians(lean)), high * np.cos(np.radians(lean))
    deep = run_ + max(14, high * 0.35)
    side = soften(polygon([(0, 0), (deep, 0), (run_ + 6, tall), (run_, tall)]), 1.2, 0)[0]
    rings = np.array([np.column_stack([np.full(len(side), x), side]) for x in (-wide / 2, wide / 2)])
    base = loft('Base', p.base_color, rings)
    letters = cake([(name, -0.4, p.letters, 'Text', {'top': 0.3})], {'Text': p.text_color})
    letters = moved(turned(letters, 'x', lean), 0, run_ / 2, tall / 2)
    bodies = [base, *letters]
    return (
        bodies,
        None,
        'It stands on your desk and prints as it stands, without supports.',
        too_small(words, p.font, name, wide, 280),
        {'view': (18, 16)},
    )


KINDS = {'keychain': keychain, 'sign': sign, 'cake_topper': topper, 'name_plate': name_plate}
