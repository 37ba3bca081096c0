"""A bag charm, a bobblehead or a figurine from a photo's 3D model."""

import numpy as np
from kit.solid import rod, tube
from scene import importing, laid, parts, slice, solid, surface
from scene.rays import Rays, room

from .shared import pieces
from .shared.answer import asked, model, parted, skipped, surface_of
from .shared.figures import brought, footprint, main_color, piece, plinth, sole, sound, thickness, unread


NOD = 1.2
"""The head's play above the body"""
SKIN = 0.8
"""What is left around the hollow in the head"""
HAIR = 0.05
SLOPE = 0.6
"""How steeply a cut rises from the neck to leave an animal its back"""
WIRE = 1.25
"""Half of a loop's thickness"""


def run(params, out, say):
    p = asked(params)
    say('Shaping the figure')
    return {'bag_charm': charm, 'bobblehead': bobblehead, 'figurine': figurine}[p.kind](p, out, say)


def charm(p, out, say):
    """The loop counts for its height, as it hangs."""
    made = brought(p.mesh, p.charm_height)
    shape, palette = sound(made)
    x, y, top = crown(shape)
    k = min(1, (p.charm_height - p.hole - 2 * WIRE) / top)
    importing.scaled(made, k)
    x, y, top = x * k, y * k, top * k
    r = p.hole / 2 + WIRE
    a = np.linspace(0, 2 * np.pi, 40, endpoint=False)
    path = np.column_stack([x + r * np.cos(a), np.full(40, y), top + r - WIRE + r * np.sin(a)])
    # It reaches into the head as far as it takes to hold.
    loop = tube('Loop', main_color(shape, palette), path, WIRE, 16, closed=True)
    root = tube('Loop', loop.color, [(x, y, top - 3.5), (x, y, top)], 1.9)
    parted([loop, root])
    tip = f'The loop takes a {p.hole:g} mm ring or cord. Print it with tree supports.'
    return model(out, None, 'Bag charm', tip, say, look='scenes', shot={'view': (16, 10)})


def crown(shape):
    """The top of the head, which may lie between two ears or beside a raised hand."""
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
    made = brought(p.mesh, p.figure_height)
    shape, _ = sound(made)
    small = place(p, made, shape, sole(shape))
    return model(
        out,
        None,
        titled(p, 'Figurine'),
        'Print it with tree supports.' + skipped(p.name) + small,
        say,
        look='scenes',
        shot={'view': (16, 10)},
    )


def place(p, made, shape, sunk=0.0):
    """Sets the figure on its base, so deep, and tells what is wrong with the name on that."""
    middle, r = footprint(shape)
    base, high = plinth(p.base_shape, foot(r), p.name, p.font, p.base_color, p.name_color)
    # One part with its name, or the letters would be a file of their own.
    parted([b.named('Base').moved(0, 0, high) for b in base])
    for part in made:
        m = parts.matrix(part)
        m[:3, 3] += [-middle[0], -middle[1], high - sunk]
        parts.place(part, m)
    return unread(base)


def foot(r):
    return max(r * 1.22, 12)


def titled(p, kind):
    name = p.name.strip()
    return f'{name}, {kind.lower()}' if name else kind


def bobblehead(p, out, say):
    """The head rests on a tip in a wide hollow: touch it and it nods."""
    made = brought(p.mesh, p.bobble_height)
    shape, palette = sound(made)
    for part in made:
        parts.remove(part)
    up = np.array([0, 0, 1.0])
    # Its feet are cut level, to be glued on.
    under = sole(shape)
    shape = slice.halves(shape, (0, 0, under), up)[1]
    shape.points = shape.points - (0, 0, under)
    # Its base counts for its height.
    r, k = footprint(shape)[1], 1.0
    tall = np.ptp(shape.points[:, 2])
    for _ in range(4):
        k = (p.bobble_height - thickness(foot(r * k)) - NOD) / tall
    shape.points = shape.points * k
    z = tall * k * p.neck / 100
    low, high = slice.halves(shape, (0, 0, z), up)
    back = back_of(low, high, z, tall * k)
    neck = loose(low)[0]
    if back:
        neck = slice.halves(neck, *back)[0]
    # A dog's muzzle below the cut may be wider than its neck; a head that only touches its body has none.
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
            # Where the cut runs through the chin, the tip would stand on a thin slice of that, above a thin neck, or go
            # to the head with it.
            root = surface_of(rod('Root', '#ffffff', spot - 2 * r * up, spot + 0.3 * up, r * 0.9))
            root.colors[:] = np.bincount(low.colors).argmax()
            low = surface.merged([low, root])
        else:
            nods = False
    if back:
        at, way = back
        rising = (up - SLOPE * way) / np.hypot(1, SLOPE)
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
        # Printed where it stands, the head would grow together with the body.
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
        f'{tip} Print them with tree supports.{skipped(p.name)}{small}',
        say,
        files=files,
        look='scenes',
        shot={'view': (16, 10)},
    )


def loose(shape):
    """Its bodies, those that run into each other as one, the largest first."""
    found = solid.pieces(shape)
    pairs = [(i, j) for i, a in enumerate(found) for j, b in enumerate(found[:i]) if solid.overlap(a, b)]
    label = surface.linked(len(found), *np.array(pairs, int).reshape(-1, 2).T)
    bodies = [surface.merged([s for s, l in zip(found, label) if l == k]) for k in np.unique(label)]
    return sorted(bodies, key=lambda s: -s.volume())


def back_of(low, high, z, tall):
    """Where a cut through an animal's neck also takes a slice off its back, which the head would carry along: the place
    behind its neck and the way from there, or nothing."""
    up = np.array([0, 0, 1.0])
    face = slice.faces(low, (0, 0, z), up)
    t, _ = face.triangles()
    a, b, c = (face.points[t[:, i]] for i in range(3))
    area = np.linalg.norm(np.cross(b - a, c - a), axis=1)
    if not area.any():
        return None
    luck = np.random.default_rng(1)
    pick = luck.choice(len(t), 300, p=area / area.sum())
    u, v = np.sort(luck.random((2, 300, 1)), 0)
    spots = u * a[pick] + (v - u) * b[pick] + (1 - v) * c[pick]
    above, below = (np.array([*map(Rays(half, way).room, spots)]) for half, way in ((high, up), (low, -up)))
    neck = spots[(above > 0.12 * tall) & (above < np.inf)]
    # Below a muzzle there is soon air, below a back a whole body.
    back = spots[(above < 0.12 * tall) & (below > 0.18 * tall) & (below < np.inf)]
    if min(len(neck), len(back)) < 30:
        return None
    middle = np.median(neck, 0)
    way = back.mean(0) - middle
    way /= np.linalg.norm(way)
    # A raised tail is far away.
    far = np.linalg.norm(neck - middle, axis=1)
    edge = np.percentile((neck[far < 2.5 * np.median(far)] - middle) @ way, 97)
    # Shoulders reach out less, and to both sides.
    return (middle + edge * way, way) if ((back - middle) @ way > 2 * edge).sum() > 30 else None


def grown_together(low, high, at, normal):
    """The two halves of a cut, a raised tail left on the body and the tips of long ears on the head."""
    halves = [loose(half) for half in (low, high)]
    out = [[main] for main, *_ in halves]
    for i, (_, *rest) in enumerate(halves):
        for one in rest:
            if np.abs((one.points - at) @ normal).min() < HAIR:
                # A hair into what it was cut from, so that both print as one.
                one.points = one.points + (0, 0, HAIR - 2 * HAIR * i)
                out[1 - i].append(one)
            else:
                out[i].append(one)
    return [surface.merged(half) for half in out]


def hollowed(head, spot, mouth, end, deep):
    """How deep a hollow that narrows from `mouth` to `end` goes without coming out at the back of the neck."""
    metal = Rays(head)
    ways = [np.array([np.cos(a), np.sin(a), 0]) for a in np.arange(12) * np.pi / 6]
    inner = lambda deep: all(
        metal.inside(spot + way * (mouth + (end - mouth) * k + SKIN) + (0, 0, deep * k))
        for k in (0.15, 0.4, 0.7, 1)
        for way in ways
    )
    while deep > 3 and not inner(deep):
        deep *= 0.85
    return deep
