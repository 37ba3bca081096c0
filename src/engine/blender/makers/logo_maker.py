"""Makes a cookie cutter, stamp, sign, magnet, keychain or coaster from a logo."""

import numpy as np
from kit.cake import cake
from kit.outline import circle, rect
from kit.plane import distance, inside
from kit.place import moved, turned
from kit.props import key_ring
from kit.solid import lathe
from kit.work import (
    area,
    box,
    center,
    diff,
    filled,
    inter,
    mirror,
    move,
    offset,
    ring,
    scale,
    size,
    soften,
    tied,
    union,
)

from .shared.answer import form_values, mm, model
from .shared.tints import apart, named
from .shared.trace import bolder, traced

SIZES = {
    'cookie_cutter': 'cutter_size', 'stamp': 'stamp_size', 'sign': 'sign_size', 'magnet': 'magnet_size',
    'keychain': 'keychain_size', 'coaster': 'coaster_size',
}  # fmt: skip
PASTRY = '#7a55c4'
INSET = 1.7
"""Distance between an embosser's picture and the cutting edge, in mm: a gap, and a border that holds the
picture"""
SAME = 0.08
"""If the difference between two colors is smaller, they look the same from across a room"""


def run(params, out, say):
    p = form_values(params)
    say('Tracing your logo')
    p.size = getattr(p, SIZES[p.kind])
    cutter = p.kind == 'cookie_cutter'
    colored = p.own_color and not cutter and p.kind != 'stamp'
    logo = traced(p.image, p.detail, p.threshold, p.invert, 100, colored, around=cutter)
    say('Building it')
    title, bodies, tip, options = KINDS[p.kind](p, logo)
    return model(out, bodies, title, tip + unseen(bodies, logo) + logo.note, say, look='logo', **options)


def unseen(bodies, logo):
    """Returns a warning if a color of the logo hardly shows on the base, or an empty string. White logos
    often come from a colored page, and bases are white by default."""
    tints = {body.name: body.color for body in bodies}
    base = tints.pop('Base', None)
    if not base:
        return ''
    regions = dict(logo.colors)
    clear = [line for c, r in logo.colors if apart(c, base) >= SAME for line in r]
    alike = (c for c in tints.values() if apart(c, base) < SAME)
    hidden = next((c for c in alike if not framed(regions.get(c, []), clear)), None)
    if not hidden:
        return ''
    return f" The logo's {named(hidden).lower()} hardly shows on this base: pick another base color."


def framed(region, others):
    """Whether another color surrounds the region. White letters on a badge show on any base."""
    around = edged(region) if region and others else []
    return area(inter(around, others)) > 0.7 * area(around) if around else False


def whole(region, reach):
    """Returns one outline around everything, without holes or notches in which dough would stick."""
    region = filled(region)
    # Wraps separate parts more and more loosely, until no narrow neck is left between them.
    for looseness in (1, 1.7, 2.6, 4, 6, 9):
        wrap = filled(offset(filled(offset(region, reach * looseness)), -reach * looseness))
        if len(wrap) == len(filled(offset(wrap, -reach))) == 1:
            break
    else:
        wrap = filled(tied(wrap, reach * 2.5))
    wrap = soften(wrap, 0, reach * 0.5)
    return [max(wrap, key=lambda line: area([line]))]


def to(region, longest):
    w, h = size(region)
    return scale(region, longest / max(w, h))


def inked(logo, longest, least=0.9):
    """Returns (color, region) for each layer of the logo, with the lowest first. Thin strokes are widened for
    the nozzle."""
    k = longest / max(size(logo.ink))
    rows = [(c, scale(r, k)) for c, r in logo.colors] or [(None, scale(logo.ink, k))]
    return [(c, bolder(r, least)) for c, r in rows]


def within(logo, radius):
    """Returns the logo's longest side if it fits a circle of this radius. Empty corners don't count, so a
    round badge fills the circle."""
    far = max(float(np.hypot(*line.T).max()) for line in logo.ink)
    return max(size(logo.ink)) * radius / far


def layers_of(p, rows, z0, z1, flush=False):
    """Returns the logo's layers for the function `cake`, and their colors. Each color has to show even in a
    print of one color. So a star is higher than the badge below it. If everything is `flush`, a groove runs
    around the star instead."""
    names = {}
    layers, grooves = [], []
    below = [0] * len(rows) if flush else under(rows)
    step = min(0.8, 0.6 * (z1 - z0) / max(2, *below))
    for i, (c, region) in enumerate(rows):
        name = 'Logo' if len(rows) == 1 else f'Logo color {i + 1}'
        names[name] = c or p.logo_color
        layers.append((region, z0, z1 - step * below[i], name))
        if flush:
            above = union(*[r for _, r in rows[i:]])
            grooves.append((diff(offset(region, 0.5), above), z1 - 0.6, z1, None))
    return [*layers, *grooves], names


def under(rows):
    """Returns for each color how many layers of other colors lie on it."""
    out = []
    for _, region in reversed(rows):
        # A color lies on another one if that surrounds a good part of it. Words that only touch an emblem lie
        # beside it.
        beside = lambda rim, region=region: area(inter(rim, region)) > 0.2 * area(rim)
        out.append((max((n + 1 for n, rim in out if beside(rim)), default=0), edged(region)))
    return [n for n, _ in reversed(out)]


def edged(region):
    return diff(offset(region, 0.5), region)


def cookie_cutter(p, logo):
    ground = logo.around
    if p.inner != 'none':
        # Adds room around the logo. Otherwise, a word would lose the tops and bottoms of its letters.
        ground = offset(ground, INSET * max(size(ground)) / (p.size - 2 * INSET))
    outline = whole(ground, 3.5 * max(size(ground)) / 100)
    shape = center(mirror(to(outline, p.size)))
    h, edge = p.cutter_height, p.wall
    around = lambda by: diff(offset(shape, by), shape)
    body = cake(
        [
            (around(edge + 3.6), 0, 2.4, 'Cutter', {'foot': 0.4}),
            (around(edge + 0.9), 2.4, h * 0.6, 'Cutter'),
            (around(edge), h * 0.6, h, 'Cutter'),
        ],
        {'Cutter': PASTRY},
    )
    title, tip = (
        'Cookie cutter',
        f'It cuts cookies of {mm(*size(shape))}. Print it as it lies, the cutting edge up. Wash it by hand.',
    )
    built = ()
    if p.inner != 'none':
        # The embosser is mirrored like the cutter, because it faces the dough.
        middle = np.add(box(outline)[:2], box(outline)[2:]) / 2
        art = scale(mirror(move(logo.ink, *-middle)), p.size / max(size(outline)))
        x0, y0, x1, y1 = box(shape)
        plate = offset(shape, -0.7)
        art = inter(bolder(art, 1.2), offset(shape, -INSET))
        if p.inner == 'press':
            layers = [(plate, 0, 3, 'Embosser', {'foot': 0.4}), (art, 3, 5.5, 'Embosser')]
        else:
            layers = [(plate, 0, 5.5, 'Embosser', {'foot': 0.4}), (art, 3, 9, None)]
        stamp = cake(layers, {'Embosser': '#e0a33a'})
        # The knob is long enough to stick out of the cutter.
        x, y, free = roomiest(plate)
        r, tall = min(10.0, max(4.0, free)), max(14, h)
        profile = [(0, 0), (r - 1, 0), (r, 1), (r, 4), (0.6 * r, 10), (0.6 * r, tall), (0, tall)]
        grip = lathe('Knob', '#e0a33a', profile, 48)
        gap = x1 - x0 + 12
        # In use, everything lies face down, with the narrow end of the knob on the back of the embosser.
        back = h - max(b.points[:, 2].max() for b in stamp)
        built = turned([*body, *moved(stamp, 0, 0, back), grip.moved(x, y, back - tall)], 'x', 180)
        body = body + moved(stamp, gap) + [grip.moved(gap / 2, y0 - 16)]
        title = 'Cookie cutter and embosser'
        tip += " Glue the knob to the embosser's back."
    return title, body, tip, {'built': built, 'colored': False, 'shot': {'view': (16, 44)}}


def stamp(p, logo):
    art = bolder(center(mirror(to(logo.ink, p.size - 5))), 0.8)
    w, h = size(art)
    # Even if the art is a single line of words, the handle's neck needs room, or it would break.
    neck = 5.0
    least = 2 * neck + 4
    plate = rect(max(w + 5, least), max(h + 5, least), 3)
    layers = [
        (plate, 0, 5, 'Stamp', {'foot': 0.4}),
        (art, 5, 7.4, 'Stamp'),
        (circle(neck + 0.15), 0, 3.2, None),
    ]
    bodies = cake(layers, {'Stamp': PASTRY})
    grip = min(13, max(8, min(w, h) / 2))
    profile = [
        (0, 0),
        (grip - 2, 0),
        (grip, 2),
        (grip * 0.95, 12),
        (grip * 0.55, 24),
        (grip * 0.8, 32),
        (neck, 32),
        (neck, 34.9),
        (0, 34.9),
    ]
    handle = lathe('Handle', '#e0a33a', profile, 64)
    x = w / 2 + grip + 10
    built = turned([*bodies, handle.moved(0, 0, -32)], 'x', 180)
    tip = 'Print it with the picture up; it is mirrored, so its print reads right. The handle pushes into the back.'
    options = {'built': built, 'colored': False, 'shot': {'view': (22, 42)}}
    return 'Stamp', [*bodies, handle.moved(x)], tip, options


def sign(p, logo):
    pad = p.size * 0.07
    hung = []
    if p.sign_shape == 'outline':
        rows = inked(logo, p.size * 0.9)
        art = union(*[r for _, r in rows])
        hung = mounts(art)
        plate = diff(offset(whole(art, p.size * 0.02), p.size * 0.05), hung)
    elif p.sign_shape == 'circle':
        rows = inked(logo, within(logo, 0.51 * (p.size - 2 * pad)))
        plate = circle(p.size / 2)
    else:
        rows = inked(logo, p.size - 2 * pad)
        w, h = size([line for _, r in rows for line in r])
        plate = rect(w + 2 * pad, h + 2 * pad, pad)
    t = p.sign_thickness
    layers, names = layers_of(p, rows, t, t + p.sign_relief)
    bodies = cake(
        [(plate, 0, t, 'Base', {'top': min(1, t / 3), 'foot': 0.4}), *layers], {'Base': p.base_color, **names}
    )
    high = size(plate)[1]
    show = moved(turned(bodies, 'x', 80), 0, 0, high / 2)
    by = ('with strong tape', 'by its hole', 'by its holes')[min(len(hung), 2)]
    return (
        'Logo sign',
        bodies,
        f'Print it flat. Hang it {by}.',
        {'show': show, 'shot': {'view': (16, 12)}},
    )


def mounts(art):
    """Returns holes for hanging the sign: the loop of an ornament, or the screw holes near a plaque's edge.
    Holes in eyes and letters don't count."""
    outer = filled(art)
    longest = max(size(art))
    round_holes = [hole for hole in holes(art) if is_round(hole)]

    def drilled(hole):
        wide = max(size(hole))
        around = [line for line in outer if inside(hole[0][:1], [line])[0]]
        small = max(2, 0.02 * longest) < wide < 0.1 * longest and area(around) > 30 * area(hole)
        return small and edge_gap(hole, art) < (0.05 * longest if len(round_holes) > 1 else 0.5 * wide)

    return (
        [line for hole in round_holes for line in hole] if all(drilled(hole) for hole in round_holes) else []
    )


def magnet(p, logo):
    edge = max(1.6, p.size * 0.035)
    rows = inked(logo, p.size - 2 * edge)
    plate = offset(whole(union(*[r for _, r in rows]), 1.5), edge)
    deep = p.magnet_h + 0.2
    t = deep + 1.0
    # The pocket is at the widest place of the plate.
    x, y, free = roomiest(plate)
    r = p.magnet_d / 2 + 0.15
    if free < r + 0.8:
        plate = soften(union(plate, move(circle(r + 1.6), x, y)), 0, 2)
    layers, names = layers_of(p, rows, t, t + 1.2)
    layers = [
        (plate, 0, t, 'Base', {'top': 0.6, 'foot': 0.3}),
        *layers,
        (move(circle(r), x, y), 0, deep, None),
    ]
    bodies = cake(layers, {'Base': p.base_color, **names})
    tip = f'Glue a {p.magnet_d:g} × {p.magnet_h:g} mm magnet into the pocket on its back.'
    return 'Fridge magnet', bodies, tip, {'shot': {'view': (10, 62)}}


def roomiest(region):
    x0, y0, x1, y1 = box(region)
    xs, ys = np.meshgrid(np.linspace(x0, x1, 50), np.linspace(y0, y1, 50))
    at = np.column_stack([xs.ravel(), ys.ravel()])
    at = at[inside(at, region)]
    d = distance(at, region, max(x1 - x0, y1 - y0))
    # If several places are about as wide, the one closest to the middle wins.
    i = int((d - 0.02 * np.hypot(at[:, 0] - (x0 + x1) / 2, at[:, 1] - (y0 + y1) / 2)).argmax())
    return float(at[i, 0]), float(at[i, 1]), float(d[i])


def keychain(p, logo):
    edge = 2.2
    rows = inked(logo, p.size - 2 * edge - 5, 0.8)
    art = union(*[r for _, r in rows])
    plate = offset(whole(art, 2), edge)
    hole = eye(art)
    if hole:
        x, y = np.mean([box(hole)[:2], box(hole)[2:]], axis=0)
        plate = diff(plate, hole)
    else:
        points = np.concatenate(plate)
        top = points[points[:, 1] > points[:, 1].max() - 1]
        # If two bumps are equally high, the loop is on one of them and not in between.
        x, y = top[np.abs(top[:, 0] - top[:, 0].mean()).argmin()] + (0, 2.2)
        loop = union(plate, move(circle(4.6), x, y), move(rect(8, 4), x, y - 3))
        plate = diff(filled(soften(loop, 0, 2)), move(circle(2.3), x, y))
    k = p.size / max(size(plate))
    plate, rows = scale(plate, k), [(c, scale(r, k)) for c, r in rows]
    layers, names = layers_of(p, rows, 3, 4.2)
    bodies = cake(
        [(plate, 0, 3, 'Base', {'top': 0.5, 'foot': 0.3}), *layers], {'Base': p.base_color, **names}
    )
    outwards = np.degrees(np.arctan2(y, x)) - 180 if hole else -90
    loop = [b.turned('z', outwards) for b in key_ring(0, 0, 0)]
    show = [*bodies, *moved(loop, x * k, y * k, 1.5)]
    return (
        'Logo keychain',
        bodies,
        'Print it flat; it takes a normal key ring.',
        {'show': show, 'shot': {'view': (12, 55)}},
    )


def eye(art):
    """Returns the hole for a key ring if the drawing already has one: a single round hole near the edge."""
    found = holes(art)
    if len(found) != 1:
        return None
    hole = found[0]
    fits = 3 < min(size(hole)) and max(size(hole)) < 10
    return hole if fits and is_round(hole) and edge_gap(hole, art) < 7 else None


def holes(art):
    """Returns the holes in the art, without the thin gaps between two colors."""
    return [[line] for line in diff(filled(art), art) if area([line]) > 0.3]


def is_round(region):
    w, h = size(region)
    return area(region) > 0.74 * w * h and max(w, h) < 1.1 * min(w, h)


def edge_gap(hole, art):
    return np.abs(np.subtract(box(hole), box(art))).min()


def coaster(p, logo):
    plate = circle(p.size / 2) if p.coaster_shape == 'round' else rect(p.size, p.size, p.size * 0.09)
    longest = p.size * p.logo_scale / 100
    if p.coaster_shape == 'round':
        longest = min(longest, within(logo, p.size / 2 - 4.5))
    rows = inked(logo, longest)
    # The logo is `flush` with the plate, so that a glass stands flat. The rim keeps drops inside.
    layers, names = layers_of(p, rows, 2.2, 3, flush=True)
    bodies = cake(
        [(plate, 0, 3, 'Base', {'foot': 0.4}), *layers, (ring(plate, 2.2), 3, 4.6, 'Base', {'top': 0.6})],
        {'Base': p.base_color, **names},
    )
    return (
        'Coaster',
        bodies,
        'The logo lies flush in the plate. Printed in one color, it shows by the groove around it.',
        {'shot': {'view': (12, 52)}},
    )


KINDS = {
    'cookie_cutter': cookie_cutter,
    'stamp': stamp,
    'sign': sign,
    'magnet': magnet,
    'keychain': keychain,
    'coaster': coaster,
}
