"""Parts as wholes: colour, copies, and joining them into one."""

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
            # The next mini will stand where this one did.
            footing.put(back, spot)
    left = [p for p in parts.every(('figure',)) if parts.id_of(p) in undressed]
    if left:
        from figure import api

        # Hair springs back from under a hat, an empty hand opens.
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
    """A new colour shows as picked: tints that lay over the old one go."""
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
    made = parts.copies(chosen, moved(by or beside(chosen)))
    return {'select': [parts.id_of(p) for p in made[: len(ids)]]}


GAP = 5.0


def beside(chosen):
    """To a free place: a second copy in the first one would neither show nor print."""
    low, high = parts.bounds(chosen)
    # Pieces that were cut apart print beside each other.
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
    # What is on a base, or sticks out of it, stays there: to the right, past what else does.
    taken = [box for box, lies in boxes if lies or not meets(box)]
    by = round(high[0] - low[0]) + GAP
    while there := [box[1][0] for box in taken if meets(box, by)]:
        by = round(max(there) - low[0]) + GAP
    return by, 0, 0


def moved(by):
    m = np.eye(4)
    m[:3, 3] = by
    return m


def together(id, with_, read=lambda part: parts.shape(part, True)):
    """The first part, the others, and all their surfaces in the world with one colour list."""
    first = parts.find(id)
    others = [other for other in parts.dressed([other for other in with_ if other != id]) if other != first]
    if not others:
        raise Refused('Pick at least two parts.')
    flat_paint.flatten([first, *others])
    shapes, palette = in_one_palette([(read(p), parts.palette(p)) for p in (first, *others)])
    return first, others, shapes, palette


def in_one_palette(found):
    """Surfaces, each given with its colours, that all number the same list."""
    palette = list(dict.fromkeys(c for _, names in found for c in names))
    for s, names in found:
        s.colors = np.array([palette.index(c) for c in names], np.int32)[np.minimum(s.colors, len(names) - 1)]
    return [s for s, _ in found], palette


def taken_in(first, others, needs=None):
    """The others are part of the first one now, and what they stood in place of comes back with it."""
    stowed = [id for p in (first, *others) for id in parts.facts(p).get('instead_of', ())]
    if needs is None:
        # Nothing that was joined to a vase can be drawn in one line with it.
        needs = [need for need in parts.needs([first, *others]) if need != 'vase_mode']
    parts.note(first, instead_of=stowed or None, needs=needs)
    if not all(parts.bought(p) for p in (first, *others)):
        parts.note(first, buy=None)
    for other in others:
        parts.remove(other)


def filled(first, others):
    """A hole block or support that takes something solid in is solid, too."""
    kind = parts.facts(first)['kind']
    if kind in ('hole', 'support') and any(parts.facts(p)['kind'] != kind for p in others):
        parts.note(first, kind='mesh')
        first.display_type, first.hide_render = 'TEXTURED', False


def put_together(first, others):
    """It is more now than what its settings made. Where no other piece is left it is whole again, and prints as it stands."""
    unset(first)
    pieces = [p for p in parts.model() if parts.facts(p).get('piece')]
    if len(pieces) > 1 and all(p in (first, *others) for p in pieces):
        parts.note(first, piece=None, stands=None, lies=None)


FIGURE = ('figure', 'worn')
FROZEN = "It keeps this form now: the figure can't be posed anymore."


def frozen(chosen):
    """Notes for steps after which a figure's joints no longer fit."""
    return [FROZEN] if any(parts.facts(p)['kind'] == 'figure' for p in chosen) else []


def settle(part, shape, palette, forget=False, stiff=False):
    """Puts a surface from the world into a part. A figure and what it wears can still be posed unless that makes it
    `stiff`, and what was made from settings can be made anew from others; `forget` makes it a plain mesh. Pictures stay
    where they are: who moves the surface flattens them first."""
    part.modifiers.clear()
    used = np.unique(shape.colors)
    shape.colors = np.searchsorted(used, shape.colors)
    f = parts.facts(part)
    is_figure = f['kind'] in FIGURE
    posable = is_figure and not forget and not stiff
    has_settings = 'made' in f and not is_figure and not forget
    pictures = any('image' in l for l in f.get('layers', []))
    if not posable and not has_settings and not part.parent and not pictures:
        # Edges are told from curves by their angle, which a stretched part would falsify. Pictures count on its size.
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
"""Kinds that say what a part is for, and not what it was made from"""


def unset(part):
    """For parts that are more now than what their settings made and hand work on it."""
    kind = parts.facts(part)['kind']
    if kind not in FIGURE:
        kind = kind if kind in LASTING else 'mesh'
        parts.note(part, kind=kind, **dict.fromkeys(('design', 'exact', 'letters', 'made')))


def reworked(part):
    """After points were moved by hand: building the figure again would undo it."""
    if parts.facts(part)['kind'] in FIGURE:
        parts.note(part, edited=True)


def _combined(how, id, with_, keep):
    first, others, shapes, palette = together(id, with_, closed_part)
    if how == 'difference':
        # The cut shows the colour of what was cut.
        for s in shapes[1:]:
            s.colors[:] = shapes[0].main_color()
        for worn in [p for p in parts.dressed([id]) if p not in (first, *others)]:
            # Else the shirt would close the hole in the chest.
            cloth = closed_part(worn)
            through = [replace(c, colors=np.full_like(c.colors, cloth.main_color())) for c in shapes[1:]]
            if through := [c for c in through if solid.overlap(cloth, c)]:
                settle(worn, solid.combine(cloth, through, how), parts.palette(worn))
    settle(first, solid.combine(shapes[0], shapes[1:], how), palette)
    if how == 'union':
        # Where only a grid could join them, their lowest tip was rounded off.
        parts.drop([first], min(s.points[:, 2].min() for s in shapes))
        put_together(first, others)
    if how != 'difference':
        filled(first, others)
    if not keep:
        # Of what only cut it out, nothing is left to print.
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
