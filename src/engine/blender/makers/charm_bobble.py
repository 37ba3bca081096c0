"""Makes a bag charm, a bobblehead or a figurine from a photo's 3D model."""

import numpy as np
from kit.solid import rod, tube
from scene import importing, laid, parts, slice, solid, surface
from scene.rays import Rays, room

from .shared import pieces
from .shared.answer import form_values, model, parted, skipped_characters, surface_of
from .shared.figures import (
    imported_figure,
    footprint,
    main_color,
    piece,
    plinth,
    sink_depth,
    closed_shape,
    base_height,
    small_name_warning,
)


NOD = 1.2
"""The gap between head and body, in mm"""
SKIN = 0.8
"""How much of the head stays around its hollow, in mm"""
HAIR = 0.05
SLOPE = 0.6
"""How steeply the cut behind an animal's neck rises, so that its back stays on the body"""
WIRE = 1.25
"""Half the thickness of the charm's loop, in mm"""


def run(params, out, say):
    p = form_values(params)
    say('Shaping the figure')
    return {'bag_charm': charm, 'bobblehead': bobblehead, 'figurine': figurine}[p.kind](p, out, say)


def charm(p, out, say):
    """Adds a loop to the figure. The loop is part of the height that the owner has typed."""
    made = imported_figure(p.mesh, p.charm_height)
    shape, palette = closed_shape(made)
    x, y, top = crown(shape)
    k = min(1, (p.charm_height - p.hole - 2 * WIRE) / top)
    importing.scaled(made, k)
    x, y, top = x * k, y * k, top * k
    r = p.hole / 2 + WIRE
    a = np.linspace(0, 2 * np.pi, 40, endpoint=False)
    path = np.column_stack([x + r * np.cos(a), np.full(40, y), top + r - WIRE + r * np.sin(a)])
    # The loop has a root that reaches into the head, so that it doesn't break off.
    loop = tube('Loop', main_color(shape, palette), path, WIRE, 16, closed=True)
    root = tube('Loop', loop.color, [(x, y, top - 3.5), (x, y, top)], 1.9)
    parted([loop, root])
    tip = f'The loop takes a {p.hole:g} mm ring or cord. Print it with tree supports.'
    return model(out, None, 'Bag charm', tip, say, look='scenes', shot={'view': (16, 10)})


def crown(shape):
    """Returns the top of the head. It isn't always the highest point, which may be an ear or a raised hand."""
    low, up = shape.points.min(0), np.array([0, 0, 1.0])
    high = np.ptp(shape.points[:, 2])
    found = []
    for share in np.linspace(0.04, 0.4, 10):
        at = (0, 0, low[2] + high * (1 - share))
        found += slice.spots(slice.halves(shape, at, up)[0], at, up, 1)
    found.append((shape.points[shape.points[:, 2].argmax()], 0.0))
    broad = max(free for _, free in found) / 2
    spot = next(spot for spot, free in found if free >= broad)
    return *spot[:2], spot[2] + Rays(shape, up).hits(spot)[0].max(initial=0)


def figurine(p, out, say):
    made = imported_figure(p.mesh, p.figure_height)
    shape, _ = closed_shape(made)
    small = place(p, made, shape, sink_depth(shape))
    return model(
        out,
        None,
        titled(p, 'Figurine'),
        'Print it with tree supports.' + skipped_characters(p.name) + small,
        say,
        look='scenes',
        shot={'view': (16, 10)},
    )


def place(p, made, shape, sunk=0.0):
    """Puts the figure on a base and sinks it by `sunk` mm. Returns a warning if the name on the base is too
    small."""
    middle, r = footprint(shape)
    base, high = plinth(p.base_shape, foot(r), p.name, p.font, p.base_color, p.name_color)
    # The name and the base are one part. Otherwise, the letters would be a separate file.
    parted([b.named('Base').moved(0, 0, high) for b in base])
    for part in made:
        m = parts.matrix(part)
        m[:3, 3] += [-middle[0], -middle[1], high - sunk]
        parts.place(part, m)
    return small_name_warning(base)


def foot(r):
    return max(r * 1.22, 12)


def titled(p, kind):
    name = p.name.strip()
    return f'{name}, {kind.lower()}' if name else kind


def bobblehead(p, out, say):
    """Cuts off the head and puts it back on a peg. The peg's tip stands in a wide hollow, so the head nods
    when it is touched."""
    made = imported_figure(p.mesh, p.bobble_height)
    shape, palette = closed_shape(made)
    for part in made:
        parts.remove(part)
    up = np.array([0, 0, 1.0])
    # Cuts the feet level, because the owner glues them to the base.
    under = sink_depth(shape)
    shape = slice.halves(shape, (0, 0, under), up)[1]
    shape.points = shape.points - (0, 0, under)
    # The base is part of the height that the owner has typed.
    r, k = footprint(shape)[1], 1.0
    tall = np.ptp(shape.points[:, 2])
    for _ in range(4):
        k = (p.bobble_height - base_height(foot(r * k)) - NOD) / tall
    shape.points = shape.points * k
    z = tall * k * p.neck / 100
    low, high = slice.halves(shape, (0, 0, z), up)
    back = back_of(low, high, z, tall * k)
    neck = loose(low)[0]
    if back:
        neck = slice.halves(neck, *back)[0]
    # Look for the neck in the largest body below the cut. A dog's muzzle, which is cut off there as well, may
    # be wider. If the head only touches that body, it has no neck, so look in all bodies.
    spots = slice.spots(neck, (0, 0, z), up, 1) or slice.spots(low, (0, 0, z), up, 1)
    nods = bool(spots) and spots[0][1] > 2.6
    if nods:
        spot, free = spots[0]
        r = min(free * 0.42, 4.0)
        mouth = min(free - SKIN, r * 2.1)
        deep = hollowed(high, spot, mouth, r * 0.7, min(room(high, spot, up) * 0.7, 9 * r))
        if deep > 3:
            peg = [(r, 0), (r * 0.8, deep * 0.7), (r * 0.35, deep + 1.2)]
            hollow = [(mouth, 0), (r * 0.7, deep)]
            low, high = slice.halves(shape, (0, 0, z), up, [(spot, 0, peg), (spot, 1, hollow)])
            # If the cut goes through the chin, the peg would stand on a thin slice of it, or come off with
            # the head. So a root connects the peg to the neck.
            root = surface_of(rod('Root', '#ffffff', spot - 2 * r * up, spot + 0.3 * up, r * 0.9))
            root.colors[:] = np.bincount(low.colors).argmax()
            low = surface.merged([low, root])
        else:
            nods = False
    if back:
        at, direction = back
        rising = (up - SLOPE * direction) / np.hypot(1, SLOPE)
        slab, high = slice.halves(high, at, rising)
        slab.points = slab.points - (0, 0, HAIR)
        low, high = grown_together(surface.merged([low, slab]), high, at, rising)
    low, high = grown_together(low, high, (0, 0, z), up)
    nods = nods and Rays(low).inside(spot + up)
    body = piece('Body', low, palette)
    head = piece('Head', high, palette)
    small = place(p, [body, head], low)
    if nods:
        m = parts.matrix(head)
        m[2, 3] += NOD
        parts.place(head, m)
    for part in parts.printed():
        # Print the head separately. In its place, it would be joined to the body.
        parts.note(part, piece=laid.APART)
    files = pieces.files(parts.printed(), out)
    tip = 'Head, body and base are files of their own: glue the body onto its base. '
    tip += (
        'Set the head on its tip: it nods.'
        if nods
        else 'The neck is too thin for a joint: glue the head on a small spring.'
    )
    return model(
        out,
        None,
        titled(p, 'Bobblehead'),
        f'{tip} Print them with tree supports.{skipped_characters(p.name)}{small}',
        say,
        files=files,
        look='scenes',
        shot={'view': (16, 10)},
    )


def loose(shape):
    """Returns the shape's bodies, the largest first. Bodies that overlap count as one."""
    solids = solid.pieces(shape)
    pairs = [(i, j) for i, a in enumerate(solids) for j, b in enumerate(solids[:i]) if solid.overlap(a, b)]
    label = surface.linked(len(solids), *np.array(pairs, int).reshape(-1, 2).T)
    bodies = [surface.merged([s for s, l in zip(solids, label) if l == k]) for k in np.unique(label)]
    return sorted(bodies, key=lambda s: -s.volume())


def back_of(low, high, z, tall):
    """A cut through an animal's neck may also take a slice off its back, which would then move with the head.
    Returns the point behind the neck and the direction from there to the back, or None if the cut only goes
    through the neck."""
    up = np.array([0, 0, 1.0])
    face = slice.faces(low, (0, 0, z), up)
    t, _ = face.triangles()
    a, b, c = (face.points[t[:, i]] for i in range(3))
    area = np.linalg.norm(np.cross(b - a, c - a), axis=1)
    if not area.any():
        return None
    rng = np.random.default_rng(1)
    pick = rng.choice(len(t), 300, p=area / area.sum())
    u, v = np.sort(rng.random((2, 300, 1)), 0)
    spots = u * a[pick] + (v - u) * b[pick] + (1 - v) * c[pick]
    above, below = (
        np.array([*map(Rays(half, direction).room, spots)]) for half, direction in ((high, up), (low, -up))
    )
    neck = spots[(above > 0.12 * tall) & (above < np.inf)]
    # Tell a back from a muzzle: below a muzzle there is soon air, but below a back there is a whole body.
    back = spots[(above < 0.12 * tall) & (below > 0.18 * tall) & (below < np.inf)]
    if min(len(neck), len(back)) < 30:
        return None
    middle = np.median(neck, 0)
    direction = back.mean(0) - middle
    direction /= np.linalg.norm(direction)
    # Ignores raised tails, which are far away.
    distances = np.linalg.norm(neck - middle, axis=1)
    edge = np.percentile((neck[distances < 2.5 * np.median(distances)] - middle) @ direction, 97)
    # Shoulders also lie beside the neck, but closer to it and on both sides. Only a back reaches this far.
    return (
        (middle + edge * direction, direction)
        if ((back - middle) @ direction > 2 * edge).sum() > 30
        else None
    )


def grown_together(low, high, at, normal):
    """Returns the two halves of a cut. Pieces that the cut has separated go to the half that they belong to:
    a raised tail stays on the body, and the tips of long ears stay on the head."""
    halves = [loose(half) for half in (low, high)]
    out = [[main] for main, *_ in halves]
    for i, (_, *others) in enumerate(halves):
        for body in others:
            if np.abs((body.points - at) @ normal).min() < HAIR:
                # Overlaps slightly with the other half, so that both print as one.
                body.points = body.points + (0, 0, HAIR - 2 * HAIR * i)
                out[1 - i].append(body)
            else:
                out[i].append(body)
    return [surface.merged(half) for half in out]


def hollowed(head, spot, mouth, end, deep):
    """Returns how deep a hollow that narrows from `mouth` to `end` can be without breaking through the back
    of the neck."""
    rays = Rays(head)
    directions = [np.array([np.cos(a), np.sin(a), 0]) for a in np.arange(12) * np.pi / 6]
    inner = lambda deep: all(
        rays.inside(spot + direction * (mouth + (end - mouth) * k + SKIN) + (0, 0, deep * k))
        for k in (0.15, 0.4, 0.7, 1)
        for direction in directions
    )
    while deep > 3 and not inner(deep):
        deep *= 0.85
    return deep
