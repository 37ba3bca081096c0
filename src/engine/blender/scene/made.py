"""Parts that settings have made: what the owner did to them since, which the next setting would undo."""

import bpy
from scene import parts, surface


def done(part, palette):
    """Right after its settings have made it, in these colours."""
    parts.note(part, made=[*parts.prints(parts.shape(part, plain=True)), palette])


def would_be(part, shape, palette):
    """For parts saved before this was noted: what their settings make now, to compare with."""
    mesh = surface.write(shape)
    parts.note(part, made=[*parts.prints(surface.read(mesh)), palette])
    bpy.data.meshes.remove(mesh)


def palette(part, new):
    """The colours of its new surface: those the owner chose for it stay."""
    now = parts.palette(part)
    *_, old = parts.facts(part).get('made', [now])
    if len(now) == 1 < len(old):
        return now * len(new)
    if len(now) != len(old):
        return new
    own = {a: b for a, b in zip(old, now) if a != b}
    return [own.get(c, c) for c in new]
