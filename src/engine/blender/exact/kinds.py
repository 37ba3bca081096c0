"""The kinds of exact parts. Each function takes the part's settings and returns its bodies as they print."""

from types import SimpleNamespace

import numpy as np
from kit import fits
from kit.cake import cake
from kit.outline import circle, gear as teeth_of, ngon, polygon, rect
from kit.solid import lathe, slab
from kit.work import diff, move, offset, union
from parts.settings import check, clean, number, select
from wire import Refused

KINDS = {}
MAIN, SECOND = '#7d94a3', '#e3a13b'
SCREWS = {'M2': 2.4, 'M2.5': 2.9, 'M3': 3.4, 'M4': 4.5, 'M5': 5.5, 'M6': 6.6, 'M8': 9.0}
"""Diameters in mm of holes that a screw slides through."""


def kind(id, name, blurb, *values, joint=None):
    """`joint`: which check in joints.py the part needs, such as 'hinge'."""

    def add(make):
        row = {'id': id, 'name': name, 'blurb': blurb, 'joint': bool(joint), 'values': list(values)}
        KINDS[id] = SimpleNamespace(id=id, make=make, joint=joint, row=row)
        return make

    return add


def mm(key, label, default, low, high, step=0.5):
    return number(key, label, default, low, high, step, 'mm')


def screw(default='M4', key='screw', label='Screw holes'):
    return select(key, label, default, {'none': 'None', **{s: s for s in SCREWS}})


def need(fits_, sentence):
    if not fits_:
        raise Refused(sentence)


def holes(places, size):
    return [move(circle(SCREWS[size] / 2), x, y) for x, y in places] if size != 'none' else []


@kind(
    'plate',
    'Plate',
    'A flat plate with screw holes in its corners.',
    mm('wide', 'Width', 60, 5, 500),
    mm('deep', 'Depth', 40, 5, 500),
    mm('thick', 'Thickness', 3, 0.6, 50, 0.1),
    mm('corner', 'Corner radius', 4, 0, 100),
    screw(),
    mm('edge', 'Holes from the edge', 7, 2, 100),
)
def plate(wide, deep, thick, corner, screw, edge):
    x, y = wide / 2 - edge, deep / 2 - edge
    need(screw == 'none' or min(x, y) > 0, 'The holes are too far from the edge for this plate.')
    places = [(a * x, b * y) for a in (-1, 1) for b in (-1, 1)]
    return cake([(diff(rect(wide, deep, corner), holes(places, screw)), 0, thick, 'Plate')], {'Plate': MAIN})


@kind(
    'bracket',
    'Corner bracket',
    'Holds two boards at a right angle.',
    mm('leg', 'Leg length', 40, 10, 300),
    mm('wide', 'Width', 20, 6, 200),
    mm('thick', 'Thickness', 4, 1.2, 30, 0.1),
    screw(),
    number('count', 'Holes in each leg', 2, 1, 6),
    check('brace', 'Brace in the corner', False),
)
def bracket(leg, wide, thick, screw, count, brace):
    need(leg > 2 * thick, 'The legs must be longer than twice the thickness.')
    side = polygon([(0, 0), (leg, 0), (leg, thick), (thick, thick), (thick, leg), (0, leg)])
    if brace:
        b = leg * 0.55
        side = union(side, polygon([(thick / 2, thick / 2), (b, thick / 2), (thick / 2, b)]))
    # The bracket lies on its side, so that the layers run around the corner and it doesn't split.
    body = cake([(side, 0, wide, 'Bracket')], {'Bracket': MAIN})[0]
    if screw == 'none':
        return [body]
    from scene import solid, surface

    r = SCREWS[screw] / 2
    start = thick + (leg * 0.55 - thick if brace else 0)
    places = start + (leg - start) * (np.arange(count) + 0.5) / count
    need(
        wide > 2 * r + 2 and (leg - start) / count > 2 * r + 1,
        'The holes need more room. Use fewer or smaller ones.',
    )
    # Each drill goes only through its own leg.
    drill = slab('d', MAIN, circle(r), -1, thick + 1)
    drills = [drill.turned('x', -90).moved(x, 0, wide / 2) for x in places]
    drills += [drill.turned('y', 90).moved(0, x, wide / 2) for x in places]
    shape, _ = surface.from_bodies([body])
    return from_surface(
        solid.combine(shape, [surface.from_bodies([d])[0] for d in drills], 'difference'), body
    )


def from_surface(shape, like):
    from kit.body import Body

    return [Body(like.name, like.color, shape.points, shape.triangles()[0])]


@kind(
    'box',
    'Box with lid',
    'A case for electronics or small things; the lid presses on.',
    mm('wide', 'Inside width', 60, 5, 400),
    mm('deep', 'Inside depth', 40, 5, 400),
    mm('high', 'Inside height', 25, 3, 300),
    mm('wall', 'Wall', 2, 0.8, 10, 0.1),
    mm('corner', 'Corner radius', 4, 0, 60),
    check('posts', 'Screw posts inside', False),
    check('vents', 'Air slots in the lid', False),
)
def box(wide, deep, high, wall, corner, posts, vents):
    outside = rect(wide + 2 * wall, deep + 2 * wall, corner)
    inner = offset(outside, -wall)
    layers = [(outside, 0, high + wall, 'Box', {'foot': 0.4}), (inner, wall, high + wall + 1, None)]
    if posts:
        need(min(wide, deep) >= 20, 'Screw posts need at least 20 mm inside.')
        for a in (-1, 1):
            for b in (-1, 1):
                x, y = a * (wide / 2 - 4.5), b * (deep / 2 - 4.5)
                layers += [
                    (move(circle(3.2), x, y), wall, wall + 6, 'Box'),
                    (move(circle(1.3), x, y), wall, wall + 6, None),
                ]
    lid = fits.press_lid(outside, wall, 2, min(5, high / 2), name='Lid', foot=0.4)
    if vents:
        n = int((wide - 16) // 6)
        need(n > 0 and deep >= 24, 'Air slots need a larger lid.')
        slots = [move(rect(2.4, deep - 18, 1.2), (i - (n - 1) / 2) * 6, 0) for i in range(n)]
        lid.append((union(slots), 0, 10, None))
    colors = {'Box': MAIN, 'Lid': SECOND}
    aside = wide + 2 * wall + 8
    return cake(layers, colors) + [b.moved(aside) for b in cake(lid, colors)]


@kind(
    'tube', 'Tube or spacer', 'A ring, sleeve, spacer or washer of any size.',
    mm('out', 'Outside diameter', 12, 1, 400, 0.1), mm('bore', 'Inside diameter', 5.5, 0, 398, 0.1),
    mm('high', 'Length', 10, 0.4, 400, 0.1),
)  # fmt: skip
def tube(out, bore, high):
    need(out - bore >= 0.8, 'The wall must be at least 0.4 mm thick.')
    region = circle(out / 2)
    return cake([(diff(region, circle(bore / 2)) if bore else region, 0, high, 'Tube')], {'Tube': MAIN})


@kind(
    'gear',
    'Gear',
    'Runs with every other gear of the same tooth size.',
    number('teeth', 'Teeth', 20, 8, 120),
    number(
        'module',
        'Tooth size (module)',
        1.5,
        0.8,
        6,
        0.1,
        hint='To copy a gear: its outside diameter divided by (teeth + 2). The copy is a little smaller, so it runs well.',
    ),
    mm('thick', 'Thickness', 6, 1, 60),
    mm('bore', 'Shaft', 5, 0, 100, 0.1),
    check('flat', 'D-shaped shaft', False),
)
def gear(teeth, module, thick, bore, flat):
    region = teeth_of(teeth, module)
    need(bore / 2 < teeth * module / 2 - 1.25 * module - 1, 'The shaft is too thick for this gear.')
    if bore:
        r = bore / 2 + 0.1
        hole = circle(r)
        if flat:
            hole = diff(hole, move(rect(4 * r, 2 * r), 0, 1.75 * r))
        region = diff(region, hole)
    return cake([(region, 0, thick, 'Gear', {'foot': 0.3})], {'Gear': MAIN})


@kind(
    'knob', 'Knob', 'Presses onto the shaft of a pot, a stove or a machine.',
    mm('out', 'Diameter', 28, 8, 120), mm('high', 'Height', 16, 6, 80), mm('shaft', 'Shaft', 6, 2, 30, 0.1),
    check('flat', 'D-shaped shaft'), number('ribs', 'Grips', 18, 0, 60),
)  # fmt: skip
def knob(out, high, shaft, flat, ribs):
    need(out > shaft + 4, 'The knob must be wider than its shaft.')
    r = out / 2
    edge = lambda a, x, z: x - 0.5 * (1 + np.cos(a * ribs)) * (x > r * 0.8) if ribs else x
    whole = lathe(
        'Knob',
        MAIN,
        [(0, 0), (r - 0.6, 0), (r, 0.6, 1), (r, high - 1.5, 1), (r - 1.5, high), (0, high)],
        180,
        edge,
    )
    s = shaft / 2 + 0.1
    hole = circle(s)
    if flat:
        # Knobs are mostly for 6 mm shafts, which are 4.5 mm thick at the flat side.
        flat_at = 1.5 + 0.1 if abs(shaft - 6) < 0.25 else 0.75 * s
        hole = diff(hole, move(rect(4 * s, 2 * s), 0, flat_at + s))
    from scene import solid, surface

    drill = surface.from_bodies([slab('h', MAIN, hole, -1, high - 3)])[0]
    # The hole opens on the plate, so the knob needs no supports.
    return from_surface(solid.combine(surface.from_bodies([whole])[0], [drill], 'difference'), whole)


def threaded(a, z, pitch):
    """How far a thread stands out at angle `a` and height `z`, from 0 to 1. Its flanks have 45 degrees."""
    at = (z / pitch - a / (2 * np.pi)) % 1
    return np.clip(1.5 - np.abs(at - 0.5) * 4, 0, 1)


@kind(
    'bolt', 'Bolt and nut', 'A thread that prints and turns by hand.',
    mm('size', 'Thread diameter', 12, 8, 60, 1), mm('long', 'Length', 30, 8, 200),
    number('play', 'Play', 0.35, 0.1, 0.8, 0.05, 'mm'), check('nut', 'With its nut'),
    joint='thread',
)  # fmt: skip
def bolt(size, long, play, nut):
    pitch = max(2.0, round(size / 6 * 2) / 2)
    deep, r = pitch * 0.45, size / 2
    root, head, tall = r - deep, size * 0.85, size * 0.55

    def thread(a, x, z):
        fade = np.clip(np.minimum(z - tall - 0.5, tall + long - 0.5 - z), 0, deep) / deep
        return x + deep * threaded(a, z, pitch) * fade

    rod = [
        (0, tall - 0.5),
        (root, tall - 0.5),
        (root, tall + 0.4, 1),
        (root, tall + long - 0.8, 1),
        (root - 0.6, tall + long),
        (0, tall + long),
    ]
    bodies = [
        slab('Bolt', MAIN, ngon(6, head), 0, tall, foot=0.5),
        lathe('Bolt', MAIN, rod, 96, thread, pitch / 8),
    ]
    from scene import solid, surface

    a, b = (surface.from_bodies([x])[0] for x in bodies)
    out = from_surface(solid.combine(a, [b], 'union'), bodies[0])
    if nut:
        high = size * 0.8
        hole = root + play

        def both(a, x, z):
            b = a % (np.pi / 3) - np.pi / 6
            outer = head * np.cos(np.pi / 6) / np.cos(b)
            return np.where(x > r + 0.5 + play, outer, hole + deep * threaded(a, z, pitch))

        ring = [(hole, 0, 1), (head, 0, 1), (head, high, 1), (hole, high, 1)]
        out.append(lathe('Nut', SECOND, ring, 96, both, pitch / 8).moved(head * 2 + 6))
    return out


@kind(
    'clip',
    'Snap clip',
    'Grips a tube, a cable or a broom handle.',
    mm('held', 'What it holds', 20, 3, 120),
    mm('wide', 'Width', 12, 3, 100),
    mm('thick', 'Thickness', 2.4, 0.8, 10, 0.1),
    number('open', 'Opening', 75, 50, 95, 1, '%'),
    screw(),
    joint='snap',
)
def clip(held, wide, thick, open, screw):
    r = held / 2 + 0.15
    half = held * open / 200
    ring = diff(circle(r + thick), circle(r))
    ring = diff(ring, polygon([(-half, 0), (half, 0), (half + r, 4 * r), (-half - r, 4 * r)]))
    base = move(rect(max(held * 0.7, 14), thick + 1.5, 0.8), 0, -r - thick / 2 - 0.75)
    body = slab('Clip', MAIN, diff(union(ring, base), circle(r)), 0, wide)
    if screw == 'none':
        return [body]
    from scene import solid, surface

    s = SCREWS[screw] / 2
    need(wide > 2 * s + 2, 'The screw hole needs a wider clip.')
    drill = slab('d', MAIN, circle(s), 0, thick + 8).turned('x', 90).moved(0, -r + 2.5, wide / 2)
    shape = surface.from_bodies([body])[0]
    return from_surface(solid.combine(shape, [surface.from_bodies([drill])[0]], 'difference'), body)


def hinge_radius(thick):
    """Returns the radius of the hinge. It is a little more than the thickness of the leaves, so that they don't rub
    when folded."""
    return max(thick + 0.2, 3.2)


@kind(
    'hinge',
    'Hinge',
    'Prints in one piece and folds right off the plate.',
    mm('long', 'Length', 50, 16, 300),
    mm('leaf', 'Width of each side', 20, 8, 150),
    mm('thick', 'Thickness', 3, 2, 10, 0.1),
    number('gap', 'Play', 0.4, 0.2, 0.8, 0.05, 'mm'),
    screw(),
    joint='hinge',
)
def hinge(long, leaf, thick, gap, screw):
    r = hinge_radius(thick)
    count = 5 if long >= 30 else 3
    each = (long - gap * (count - 1)) / count
    reach = r + gap
    layers = {'Left': [], 'Right': []}
    for i in range(count):
        side = 'Right' if i % 2 else 'Left'
        s = 1 if i % 2 else -1
        section = union(
            move(circle(r), 0, r),
            polygon([(0, 0), (s * (reach + 1), 0), (s * (reach + 1), thick), (0, thick)]),
        )
        knuckle = [(section, 0, each, side)]
        # A cone at one end of each section turns in a hollow of the next one.
        for k in range(7):
            cone = 2.0 - 0.25 * k
            z0, z1 = k * 0.25, (k + 1) * 0.25
            if i:
                knuckle.append((move(circle(cone + gap * 0.8), 0, r), z0, z1, None))
            if i < count - 1:
                knuckle.append((move(circle(cone), 0, r), each + z0, each + z1, side))
        start = -long / 2 + i * (each + gap)
        layers[side].append(
            cake(knuckle, {side: MAIN if side == 'Left' else SECOND})[0]
            .turned('x', 90)
            .scaled(1, -1, 1)
            .moved(0, start)
        )
    out = []
    for side, s in (('Left', -1), ('Right', 1)):
        n = max(1, int(long // 25))
        places = [(s * (reach + leaf * 0.55), (k + 0.5) * long / n - long / 2) for k in range(n)]
        region = diff(move(rect(leaf, long, 1.5), s * (reach + leaf / 2), 0), holes(places, screw))
        color = MAIN if side == 'Left' else SECOND
        out += [*layers[side], slab(side, color, region, 0, thick)]
    return out


@kind(
    'ball_joint',
    'Ball joint',
    'A ball that turns in its socket; presses in after printing.',
    mm('size', 'Ball', 12, 6, 60, 0.5),
    number('play', 'Play', 0.2, 0.05, 0.6, 0.05, 'mm'),
    mm('stem', 'Stem length', 12, 4, 100),
    joint='ball',
)
def ball_joint(size, play, stem):
    r = size / 2
    neck = r * 0.5
    a = np.linspace(-np.pi / 2 + np.arcsin(neck / r), np.pi / 2, 24)
    foot = r * 1.25
    profile = [(0, 0), (foot, 0), (foot, 2), (neck, 2 + foot - neck), (neck, stem)]
    middle = stem + r * np.cos(np.arcsin(neck / r))
    profile += [(max(r * np.cos(t), 0 if t > 1.57 else 1e-3), middle + r * np.sin(t)) for t in a[1:]]
    profile[-1] = (0, middle + r)
    pin = lathe('Ball', MAIN, profile, 64)
    # The socket holds a little more than half of the ball. It has four slots, so that it can open.
    inner, wall = r + play, max(1.6, r * 0.28)
    cup, high = inner + wall, r * 1.45 + wall
    t = np.linspace(-np.pi / 2, np.arcsin((high - wall - inner) / inner), 20)
    ring = [(0, 0), (cup, 0), (cup, high), (inner * np.cos(t[-1]), high)]
    ring += [(max(inner * np.cos(u), 0), wall + inner + inner * np.sin(u)) for u in t[::-1][1:]]
    ring[-1] = (0, wall)
    socket = lathe('Socket', SECOND, ring, 64)
    from scene import solid, surface

    cut = [
        surface.from_bodies([slab('s', MAIN, rect(*s), wall + inner * 0.6, high + 1)])[0]
        for s in ((1.2, 3 * cup), (3 * cup, 1.2))
    ]
    shape = surface.from_bodies([socket])[0]
    return [pin, from_surface(solid.combine(shape, cut, 'difference'), socket)[0].moved(foot + cup + 6)]


@kind(
    'snap_hook',
    'Snap hook',
    'The springy hook of a battery cover: a strip that bends and catches.',
    mm('long', 'Arm length', 18, 5, 80),
    mm('wide', 'Width', 8, 2, 60),
    mm('thick', 'Thickness', 1.8, 0.8, 6, 0.1),
    mm('catch', 'Catch', 1.2, 0.3, 6, 0.1),
    joint='snap',
)
def snap_hook(long, wide, thick, catch):
    side = polygon(
        [
            (0, 0),
            (long + 2 * catch + 1, 0),
            (long + 2 * catch + 1, thick * 0.6),
            (long + 0.6, thick + catch),
            (long, thick + catch),
            (long, thick),
            (0, thick),
        ]
    )
    base = move(rect(4, thick + 8, 0.6), -2, thick / 2)
    return [slab('Hook', MAIN, union(side, base), 0, wide)]


def build(kind, values):
    """Returns the bodies of a kind, and the values that were used."""
    if kind not in KINDS:
        raise Refused("That exact part isn't there anymore.")
    entry = KINDS[kind]
    used = {r['key']: clean(r, values.get(r['key'], r['default'])) for r in entry.row['values']}
    return entry.make(**used), used
