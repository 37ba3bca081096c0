"""Operations on whole parts: deleting, coloring, copying and joining them."""

from dataclasses import replace

import numpy as np
from edit import op
from mathutils import Matrix
from scene import colors, flat_paint, footing, laid, parts, solid, surface, textures
from scene.mend import closed_part
from wire import Refused


@op('delete')
def delete(ids):
    undressed, stowed = set(), []
    for part in parts.every():
        f = parts.facts(part)
        if f['id'] in ids or f.get('on') in ids:
            undressed.add(f.get('on'))
            if 'instead_of' in f:
                stowed.append((f['instead_of'], footing.spot([part])))
            parts.remove(part)
    for figure, spot in stowed:
        if back := parts.unstow(figure):
            # The figure comes back where its mini stood, so the next mini will stand there as well.
            footing.put(back, spot)
    left = [p for p in parts.every(('figure',)) if parts.id_of(p) in undressed]
    if left:
        from figure import api

        # Hair springs back when a hat is gone, and an empty hand opens.
        for figure in left:
            api.changed(figure)


@op('color')
def color(ids, color, slot=None):
    for id in ids:
        part = parts.find(id)
        finish = parts.facts(part).get('finish', 'matte')
        mesh = part.data
        textures.plain(mesh, finish)
        if slot is not None and 0 <= slot < len(mesh.materials):
            mesh.materials[int(slot)] = colors.material(color, finish)
            repainted(part)
            continue
        mesh.materials.clear()
        mesh.materials.append(colors.material(color, finish))
        mesh.polygons.foreach_set('material_index', np.zeros(len(mesh.polygons), np.int32))
        mesh.update()
        repainted(part)


def repainted(part):
    """Removes the tints that lay over a part's old color, so that the new color looks as it was picked."""
    layers = parts.facts(part).get('layers')
    if layers:
        parts.note(part, under=None, layers=[l for l in layers if 'image' in l] or None)


@op('rename')
def rename(id, name):
    part = parts.find(id)
    parts.note(part, name=name.strip()[:60] or parts.facts(part)['name'])


@op('duplicate')
def duplicate(ids, by=None):
    chosen = parts.dressed(ids)
    made = parts.copies(chosen, moved(by or copy_shift(chosen)))
    return {'select': [parts.id_of(p) for p in made[: len(ids)]]}


GAP = 5.0


def copy_shift(chosen):
    """Returns how far to move a copy, so that it gets a free place. Inside the original it would neither show nor
    print."""
    low, high = parts.bounds(chosen)
    # Pieces that were cut apart don't count as holding each other, because they print side by side.
    is_piece = laid.needed(chosen)
    boxes = [
        (box, is_piece and laid.needed([p]))
        for p in parts.every()
        if p not in chosen and (box := parts.bounds([p]))
    ]

    def meets(box, by=0.0, near=0.0):
        return (box[0] < high + (by, 0, 0) + near).all() and (box[1] > low + (by, 0, 0) - near).all()

    middle = (low + high)[:2] / 2
    is_held = any(meets(box, near=0.01) and not lies for box, lies in boxes)
    if not is_held and (np.abs(middle) < parts.PLATE / 2).all():
        return *(parts.free_spot(*(high - low)[:2], middle) - middle), 0
    # A copy of something that stands on a base, or sticks out of it, stays there. It goes to the right, past
    # everything else on the base.
    taken = [box for box, lies in boxes if lies or not meets(box)]
    by = round(high[0] - low[0]) + GAP
    while blocking := [box[1][0] for box in taken if meets(box, by)]:
        by = round(max(blocking) - low[0]) + GAP
    return by, 0, 0


def moved(by):
    m = np.eye(4)
    m[:3, 3] = by
    return m


def together(id, with_, read=lambda part: parts.shape(part, True)):
    """Returns the first part, the others, and the surfaces of all of them in the world, with a common list of
    colors."""
    first = parts.find(id)
    others = [other for other in parts.dressed([other for other in with_ if other != id]) if other != first]
    if not others:
        raise Refused('Pick at least two parts.')
    flat_paint.flatten([first, *others])
    shapes, palette = in_one_palette([(read(p), parts.palette(p)) for p in (first, *others)])
    return first, others, shapes, palette


def in_one_palette(found):
    """Gives surfaces a common list of colors. `found`: each surface with its own colors."""
    palette = list(dict.fromkeys(c for _, names in found for c in names))
    for s, names in found:
        s.colors = np.array([palette.index(c) for c in names], np.int32)[np.minimum(s.colors, len(names) - 1)]
    return [s for s, _ in found], palette


def taken_in(first, others, needs=None):
    """Removes the others, which are part of the first one now. If they had replaced other parts, those come back
    when the first one is deleted."""
    stowed = [id for p in (first, *others) for id in parts.facts(p).get('instead_of', ())]
    if needs is None:
        # A vase that something was joined to can't be printed in one continuous line.
        needs = [need for need in parts.needs([first, *others]) if need != 'vase_mode']
    parts.note(first, instead_of=stowed or None, needs=needs)
    if not all(parts.bought(p) for p in (first, *others)):
        parts.note(first, buy=None)
    for other in others:
        parts.remove(other)


def filled(first, others):
    """Makes a hole block or support solid if something solid was joined to it."""
    kind = parts.facts(first)['kind']
    if kind in ('hole', 'support') and any(parts.facts(p)['kind'] != kind for p in others):
        parts.note(first, kind='mesh')
        first.display_type, first.hide_render = 'TEXTURED', False


def put_together(first, others):
    """Call this after `others` were joined to `first`, whose settings no longer describe it. If these were all pieces
    of a cut model, the model is whole again, and prints as it stands."""
    unset(first)
    pieces = [p for p in parts.model() if parts.facts(p).get('piece')]
    if len(pieces) > 1 and all(p in (first, *others) for p in pieces):
        parts.note(first, piece=None, stands=None, lies=None)


FIGURE = ('figure', 'worn')
FROZEN = "It keeps this form now: the figure can't be posed anymore."


def frozen(chosen):
    """Notes for operations after which a figure's joints no longer fit."""
    return [FROZEN] if any(parts.facts(p)['kind'] == 'figure' for p in chosen) else []


def settle(part, shape, palette, forget=False, stiff=False):
    """Gives a part a new surface, in world coordinates. A figure and its clothes can still be posed, unless `stiff` is
    set. A part that was made from settings can still be remade with others, unless `forget` makes it a plain mesh.
    Pictures on the part stay where they are, so flatten them before you move the surface."""
    part.modifiers.clear()
    used = np.unique(shape.colors)
    shape.colors = np.searchsorted(used, shape.colors)
    f = parts.facts(part)
    is_figure = f['kind'] in FIGURE
    posable = is_figure and not forget and not stiff
    has_settings = 'made' in f and not is_figure and not forget
    pictures = any('image' in l for l in f.get('layers', []))
    if not posable and not has_settings and not part.parent and not pictures:
        # Apply the part's scale to its points. Hard edges are found by their angle, which would be wrong on a
        # stretched part. Pictures depend on the scale, so it stays if there are any.
        place, turn, scale = part.matrix_basis.decompose()
        part.matrix_basis = Matrix.LocRotScale(place, turn, None)
        parts.shrunk(part, min(map(abs, scale)))
    parts.reshape(part, shape.moved(np.linalg.inv(parts.matrix(part))), [palette[i] for i in used])
    parts.note(part, mods=None)
    repainted(part)
    if posable:
        parts.note(part, edited=True)
    elif not has_settings:
        if is_figure or forget:
            parts.note(part, kind='mesh')
        parts.note(part, figure=None, **({'on': None} if forget else {}))
        unset(part)


LASTING = ('hole', 'support', 'mini')
"""These kinds say what a part is for, and not what it was made from."""


def unset(part):
    """Removes the settings of a part, because it has become more than they describe."""
    kind = parts.facts(part)['kind']
    if kind not in FIGURE:
        kind = kind if kind in LASTING else 'mesh'
        parts.note(part, kind=kind, **dict.fromkeys(('design', 'exact', 'letters', 'made')))


def reworked(part):
    """Call this after points of a figure were moved by hand. It is not built anew then, because that would undo the
    work."""
    if parts.facts(part)['kind'] in FIGURE:
        parts.note(part, edited=True)


def _combined(how, id, with_, keep):
    first, others, shapes, palette = together(id, with_, closed_part)
    if how == 'difference':
        # Surfaces that the cut exposes get the color of the part.
        for s in shapes[1:]:
            s.colors[:] = shapes[0].main_color()
        for worn in [p for p in parts.dressed([id]) if p not in (first, *others)]:
            # Cut through the clothes as well, or the shirt would close the hole in the chest.
            cloth = closed_part(worn)
            through = [replace(c, colors=np.full_like(c.colors, cloth.main_color())) for c in shapes[1:]]
            if through := [c for c in through if solid.overlap(cloth, c)]:
                settle(worn, solid.combine(cloth, through, how), parts.palette(worn))
    settle(first, solid.combine(shapes[0], shapes[1:], how), palette)
    if how == 'union':
        # If the parts could only be joined on a grid, their lowest tip was rounded off. So put them down again.
        parts.drop([first], min(s.points[:, 2].min() for s in shapes))
        put_together(first, others)
    if how != 'difference':
        filled(first, others)
    if not keep:
        # Parts that only cut something out of the first one don't pass their slicer settings on to it.
        taken_in(first, others, parts.needs([first]) if how == 'difference' else None)
    return {'select': [id]}


@op('union')
def union(id, with_, keep=False):
    return _combined('union', id, with_, keep)


@op('difference')
def difference(id, with_, keep=False):
    return _combined('difference', id, with_, keep)


@op('intersect')
def intersect(id, with_, keep=False):
    return _combined('intersect', id, with_, keep)


@op('join')
def join(ids):
    first, others, shapes, palette = together(ids[0], ids[1:])
    settle(first, surface.merged(shapes), palette)
    put_together(first, others)
    filled(first, others)
    taken_in(first, others)
    return {'select': [ids[0]]}
