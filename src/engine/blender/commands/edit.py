"""Commands of the editor. What each operation does is in edit/."""

import edit
from commands import command
from scene import glb, parts


@command('edit_apply')
def edit_apply(ops):
    reply = edit.apply(ops)
    return {
        'parts': [parts.record(p) for p in parts.every()],
        'scene': parts.summary(),
        'select': reply.get('select'),
        'msel': reply.get('msel'),
        'notes': reply.get('notes', []),
        'info': reply.get('info', {}),
    }


@command('edit_preview')
def edit_preview(ops, part, path):
    # This changes the scene. The caller reloads it afterwards.
    reply = edit.apply(ops)
    shown = parts.find(part)
    glb.write(path, [shown])
    return {
        'faces': len(parts.shape(shown).sizes),
        'notes': reply.get('notes', []),
        'info': reply.get('info', {}),
    }
