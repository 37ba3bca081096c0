"""Turns pictures on a part into face colors, because a printer can't do more."""

import bpy
import numpy as np

from . import layers, parts, refine, textures

MOST = 8
"""Largest number of colors in a print. Most printers can't hold more."""


def printed(part):
    """A part's surface in the world and its list of colors, as they are printed."""
    if not pictures(part):
        return parts.shape(part, True), tints(part)
    shape, names = flattened(part, MOST)
    return shape.moved(parts.matrix(part)), names


def tints(part):
    """The colors in which a part prints. Supports use the model's color: with a filament of their own, the printer
    would stop at every layer."""
    if parts.facts(part)['kind'] == 'support' and (model := parts.model()):
        names, used = parts.palette(model[0]), parts.shape(model[0]).colors
        return [names[min(np.bincount(used, minlength=1).argmax(), len(names) - 1)]]
    return parts.palette(part)


def flatten(chosen, most=MOST):
    """Turns pictures into face colors for good. They can't be moved or hidden afterwards."""
    for part in chosen:
        if pictures(part):
            shape, names = flattened(part, most)
            part.modifiers.clear()
            parts.reshape(part, shape, names)
            parts.note(part, layers=None, under=None)


def in_faces(chosen, most=64):
    """Like `flatten`, but includes the pictures that parts were imported with. Used for file formats that have only
    one color per face."""
    textured = [part for part in chosen if textures.KEY in part.data]
    for part in textured:
        # All parts share the limit of a single one. Otherwise a scan of fifty parts would take minutes.
        untextured(part, most, 250_000 / len(textured))
    flatten(chosen, most)


def untextured(part, most, faces=250_000):
    """Splits a textured part's faces until they are fine enough for its picture, and colors them like the picture."""
    mesh = part.data
    if textures.KEY not in mesh:
        return
    levels = 0
    while len(mesh.polygons) * 4 ** (levels + 1) < faces:
        levels += 1
    if levels:
        finer = part.modifiers.new('split', 'SUBSURF')
        finer.levels, finer.subdivision_type = levels, 'SIMPLE'
        bpy.context.view_layer.update()
        new = bpy.data.meshes.new_from_object(part.evaluated_get(bpy.context.evaluated_depsgraph_get()))
        # The new mesh already includes the effect of all modifiers.
        part.modifiers.clear()
        part.data = new
    textures.bake(part.data, most)
    textures.plain(part.data, parts.facts(part).get('finish', 'matte'))


def pictured(part):
    """True if the part was imported with a picture, or has one laid on it."""
    return textures.KEY in part.data or bool(pictures(part))


def pictures(part):
    return [l for l in parts.facts(part).get('layers', []) if l['on'] and 'image' in l]


def flattened(part, most):
    """The part's own surface, fine enough for its pictures, and at most `most` colors."""
    laid = pictures(part)
    shape, palette = parts.shape(part), parts.palette(part)
    base = np.array([[int(c[i : i + 2], 16) / 255 for i in (1, 3, 5)] for c in palette])
    for layer in laid:
        # Make the faces only this fine, because a nozzle can't show finer details.
        fine = max(layer['size'] / 110, 0.35)
        shape = refine.refined(shape, fine, chosen=lambda p, t, l=layer: layers.covered(p, t, l)[0])
    triangles, owner = shape.triangles()
    tints = base[np.minimum(shape.colors, len(base) - 1)]
    touched = np.zeros(len(tints), bool)
    for layer in laid:
        hit, q = layers.covered(shape.points, triangles, layer)
        image = bpy.data.images.get(layer['image'])
        if not image:
            continue
        seen = layers.sample(image, q[triangles[hit]].mean(1)[:, :2])
        cover = seen[:, 3:] * layer['amount']
        tints[hit] = tints[hit] * (1 - cover) + seen[:, :3] * cover
        touched[hit] |= cover[:, 0] > 0.02
    names, slots = palette, shape.colors
    if touched.any() or len(palette) > most:
        names, slots = fewer(tints, touched, shape.colors, palette, most)
    shape.colors = slots
    return shape, names


def fewer(tints, touched, slots, palette, most):
    """Reduces the number of colors. The part's own colors stay exactly as they are if there is room for them beside
    the picture's."""
    own = np.unique(slots[~touched]) if (~touched).any() else np.zeros(0, int)
    if len(own) >= most or not touched.any():
        return textures.few(tints, most)
    added, near = textures.few(tints[touched], most - len(own))
    names = [palette[min(i, len(palette) - 1)] for i in own]
    out = np.zeros(len(tints), np.int32)
    out[~touched] = np.searchsorted(own, slots[~touched])
    place = []
    for c in added:
        close = [i for i, n in enumerate(names) if _apart(c, n) < 14]
        if not close:
            names.append(c)
        place.append(close[0] if close else len(names) - 1)
    out[touched] = np.array(place)[near]
    return names, out


def _apart(a, b):
    return max(abs(int(a[i : i + 2], 16) - int(b[i : i + 2], 16)) for i in (1, 3, 5))
