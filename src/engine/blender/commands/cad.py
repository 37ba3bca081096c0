"""The Part maker's drawing sheet and joint check."""

import numpy as np
from commands import command
from scene import parts
from wire import Refused


@command('cad_check')
def cad_check(part):
    from exact import joints

    found = parts.find(part)
    exact = parts.facts(found).get('exact')
    if not exact:
        raise Refused('Pick a hinge, a ball joint, a clip or a bolt first.')
    return joints.check(
        exact['kind'], exact['values'], np.linalg.svd(parts.matrix(found)[:3, :3], compute_uv=False).min()
    )


@command('cad_drawing')
def cad_drawing(path, title, sheet='A4', ids=()):
    from exact import drawing

    chosen = [p for p in parts.solid() if not ids or parts.id_of(p) in ids]
    if not chosen:
        raise Refused("There's nothing to draw yet.")
    return drawing.write(path, chosen, title, sheet)
