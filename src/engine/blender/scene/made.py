"""Parts that settings have made: what the owner did to them since, which the next setting would undo."""

import zlib

import bpy
from scene import parts, surface


def prints(s):
    """Of a surface's points, and of the colour of each face."""
    return [zlib.crc32(s.points.astype('<f4').tobytes()), zlib.crc32(s.colors.astype('<i4').tobytes())]


def done(part, palette):
    """Right after its settings have made it, in these colours."""
    parts.note(part, made=[*prints(parts.shape(part, plain=True)), palette])


def would_be(part, shape, palette):
    """For parts saved before this was noted: what their settings make now, to compare with."""
    mesh = surface.write(shape)
    parts.note(part, made=[*prints(surface.read(mesh)), palette])
    bpy.data.meshes.remove(mesh)


def by_hand(part):
    """Shaped or painted since. A part in one colour was only given that colour."""
    made = parts.facts(part).get('made')
    if not made:
        return False
    points, faces = prints(parts.shape(part, plain=True))
    return points != made[0] or (faces != made[1] and len(part.data.materials) > 1)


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
