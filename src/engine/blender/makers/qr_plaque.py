"""Makes a plate with a raised QR code, words below it and a stand."""

import numpy as np
from kit import work
from kit.cake import cake
from kit.outline import circle, rect
from kit.text import text

from .name_sign import too_small
from .shared.answer import form_values, model, skipped_characters
from .shared.stand import stand_for
from .shared.tints import bright

QUIET = 4
"""Width of the light margin around the code, counted in the code's small squares. Phones need it to read the
code."""
THICK = 3.0


def run(params, out, say):
    p = form_values(params)
    say('Drawing the code')
    n = p.qr['size']
    module = p.width / (n + 2 * QUIET)
    code = modules(np.array([*p.qr['bits']]).reshape(n, n) == '1', module)
    words = text(p.label, p.width * 0.1, fit=(p.width * 0.82, p.width * 0.12)) if p.label.strip() else []
    below = work.size(words)[1] + module * 2.5 if words else 0
    above = 9 if p.hole and p.style == 'flat' else 0
    # Add a rim at the lower edge of the plate, because the stand hides that edge.
    rim = 5 if p.style == 'stand' else 0
    high = p.width + below + above + rim
    plate = rect(p.width, high, min(6, p.width * 0.06))
    middle = (below + rim - above) / 2
    layers = [
        (plate, 0, THICK, 'Plate', {'top': 0.5, 'foot': 0.4}),
        (work.move(code, 0, middle), THICK, THICK + p.code_height, 'Code'),
    ]
    if words:
        y = -high / 2 + rim + module * 2.5 + work.size(words)[1] / 2
        layers.append((work.move(words, 0, y), THICK, THICK + p.code_height, 'Code'))
    if above:
        layers.append((work.move(circle(2.5), 0, high / 2 - 7), 0, 9, None))
    bodies = cake(layers, {'Plate': p.base_color, 'Code': p.code_color})
    # A filament change at one height affects everything on the print bed, so the stand has to be printed by
    # itself.
    alone = 'print the stand by itself and ' if p.style == 'stand' else ''
    tip = f'Print it flat: {alone}change the filament for the code, or use the multicolor file.'
    if bright(p.code_color) > bright(p.base_color) - 0.35:
        tip += ' Careful: phones need a dark code on a light plate.'
    elif module < 1:
        tip += f' Its squares are only {module:.1f} mm wide: make the plate wider if your printer blurs them.'
    if words:
        tip += too_small(p.label, 'montserrat', words, p.width, 200)
    if p.style == 'stand':
        foot, show = stand_for(p.width, high, THICK, p.base_color, bodies)
        bodies = bodies + foot
        shot = {'view': (18, 14)}
    else:
        show, shot = None, {'view': (10, 62)}
    title = {'wifi': 'Wi-Fi QR sign', 'text': 'QR sign'}.get(p.qr_kind, 'QR sign')
    tip += ' Scan it once before you sell it.' + skipped_characters(p.label)
    return model(out, bodies, title, tip, say, show=show, shot=shot, built=show or ())


def modules(dark, module):
    """Returns the dark squares as one region. Squares that only meet at a corner aren't connected."""
    n = len(dark)
    rows = []
    for j in range(n):
        i = 0
        while i < n:
            k = i
            while k < n and dark[j, k]:
                k += 1
            if k > i:
                x0, x1 = (i - n / 2) * module, (k - n / 2) * module
                y = (n / 2 - j) * module
                rows.append(np.array([(x0, y - module), (x1, y - module), (x1, y), (x0, y)]))
            i = k + 1
    return work.union(rows)
