"""Edit steps; what each operation does stands in edit/."""

import edit
from commands import command
from scene import glb, parts


@command('edit_apply')
def edit_apply(ops):
    told = edit.apply(ops)
    return {
        'parts': [parts.record(p) for p in parts.every()],
        'scene': parts.summary(),
        'select': told.get('select'),
        'msel': told.get('msel'),
        'notes': told.get('notes', []),
        'info': told.get('info', {}),
    }


@command('edit_preview')
def edit_preview(ops, part, path):
    # The sender reloads the scene afterwards, so it may be changed.
    told = edit.apply(ops)
    shown = parts.find(part)
    glb.write(path, [shown])
    return {
        'faces': len(parts.shape(shown).sizes),
        'notes': told.get('notes', []),
        'info': told.get('info', {}),
    }
