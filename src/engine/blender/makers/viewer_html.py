"""Makes a web page that contains a model and a viewer for it."""

import base64
import json
import os
import re
from html import escape

import numpy as np
from scene import flat_paint, parts
from wire import Refused

from .shared import pictures
from .shared.answer import form_values, file_entry, file_name, mm, only_files
from .shared.light import lightened, painted, smooth_normals

MOST = 220_000
"""Limit for the number of triangles. It gives a page of about 6 MB, which can still be sent by mail."""
PAGE = os.path.join(os.path.dirname(__file__), 'shared', 'viewer.html')


def run(params, out, say):
    p = form_values(params)
    chosen = parts.solid()
    if not chosen:
        raise Refused('That model is empty.')
    say('Packing the model')
    title = p.title.strip() or params.get('model_name') or 'Model'
    flat_paint.in_faces(chosen)
    points, tints = painted(lightened(chosen, MOST))
    low, high = points.reshape(-1, 3).min(0), points.reshape(-1, 3).max(0)
    span = float((high - low).max())
    normals = np.round(smooth_normals(points) * 127).astype(np.int8)
    # With 16 bits per coordinate, a small model is exact to 0.001 mm.
    places = np.round((points - low) / span * 65535).astype('<u2')
    corner = np.zeros((len(points), 3), [('p', '<u2', 3), ('n', 'i1', 3), ('c', 'u1', 3)])
    corner['p'], corner['n'], corner['c'] = places, normals, tints[:, None]
    facts = {
        'n': len(points) * 3,
        'span': span,
        'size': (high - low).round(2).tolist(),
        'spin': bool(p.auto_rotate),
        'shadow': bool(p.shadow),
        'back': p.background,
        'label': mm(*(high - low)) if p.show_size else '',
    }
    with open(PAGE, encoding='utf-8') as file:
        page = file.read()
    light = sum(int(p.background[i : i + 2], 16) for i in (1, 3, 5)) > 380
    # The facts are inside a script element, so they must not contain its end tag.
    safe = json.dumps(facts).replace('<', '\\u003c')
    values = {
        'TITLE': escape(title), 'BACK': p.background, 'INK': '#222a44' if light else '#ffffff', 'FACTS': safe,
        'DATA': base64.b64encode(corner.tobytes()).decode(),
    }  # fmt: skip
    # Replace all placeholders, such as {{TITLE}}, at once. A title may contain such a placeholder itself.
    page = re.sub(r'\{\{([A-Z]+)\}\}', lambda m: values[m[1]], page)
    path = os.path.join(out, file_name(title, 'html'))
    with open(path, 'w', encoding='utf-8', newline='\n') as file:
        file.write(page)
    preview = os.path.join(out, 'preview.png')
    say('Taking its picture')
    pictures.LOOKS['page'] = (p.background, 0.9, 0.9, 0.4)
    pictures.of_parts(chosen, preview, 'page', wide=800, high=500, floor=p.shadow)
    size = os.path.getsize(path) / 1e6
    return only_files(
        f'{title}, as a web page'[:120],
        f'{max(size, 0.1):.1f} MB. Mail it, or put it on your website: it opens in any browser.',
        [file_entry(path, 'Web page with the model inside', 'html')],
        preview,
    )
