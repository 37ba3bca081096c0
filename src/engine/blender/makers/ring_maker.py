"""Makes rings, bangles and cuffs. Their inner size is exact, so patterns only change the outside."""

import numpy as np
from kit.body import Body, joined
from kit.cake import cake
from kit.outline import circle, rect
from kit.place import moved, turned, wrapped
from kit.solid import lathe, loft, rod, tube
from kit.text import text
from kit.work import diff, inter, mirror, offset, scale, size
from scene import solid

from .shared.answer import form_values, body_of, model, skipped_characters, surface_of

US = dict(
    zip(
        [f'{n / 2:g}' for n in range(6, 27)],
        [*(14.1 + 0.4 * i for i in range(13)), *(19.4 + 0.4 * i for i in range(8))],
    )
)
UK = {letter: 14.0 + 0.4 * i for i, letter in enumerate('FGHIJKLMNOPQRSTUVWXYZ')}
WRISTS = {'s': 15, 'm': 17, 'l': 19}
HAND = 4.0
"""How much longer than the wrist's circumference a closed bangle is, in cm, so that it slips over the hand"""
OPENING = 28.0
GOLD = '#d9a63a'
READABLE = {'fdm': 2.0, 'resin': 1.0}
"""The least height of readable engraved capitals, in mm"""


def inside(p):
    """Returns the inner diameter in mm."""
    if p.kind == 'ring':
        return {'us': lambda: US[p.size_us], 'uk': lambda: UK[p.size_uk], 'eu': lambda: p.size_eu / np.pi}[
            p.size_system
        ]()
    wrist = p.wrist_cm if p.wrist == 'custom' else WRISTS[p.wrist]
    return 10 * (wrist + (HAND if p.kind == 'bangle' else 1.2)) / np.pi


def run(params, out, say):
    p = form_values(params)
    small = p.kind == 'ring'
    wide, thick = (p.band_w, p.band_t) if small else (p.bangle_w, p.bangle_t)
    if p.style == 'stackable':
        wide, thick = max(1.5, wide * 0.5), max(1.0, thick * 0.8)
    fdm = p.printer == 'fdm'
    d = inside(p)
    r = d / 2
    color = GOLD
    say('Bending the band')
    letters, high = engraving(p, r, wide)
    bodies = [band(p, r, wide, thick, color, fdm, letters)]
    gem = []
    if small and p.style == 'signet':
        bodies.append(signet(p, r, wide, thick, color))
    if small and p.stone != 'none':
        head, gem = stone(p, r, wide, thick, color, fdm)
        bodies += head
    low = min(b.points[:, 2].min() for b in bodies)
    bodies, gem = moved(bodies, 0, 0, -low), moved(gem, 0, 0, -low)
    name = {'ring': 'Ring', 'bangle': 'Bangle', 'cuff': 'Cuff'}[p.kind]
    sizes = {'us': f'US {p.size_us}', 'uk': f'UK {p.size_uk}', 'eu': f'EU {p.size_eu:g}'}
    fits = f'{sizes[p.size_system]}, {d:.1f} mm inside' if small else f'{d:.0f} mm inside'
    tip = 'Print it in castable or tough resin.'
    if fdm:
        # A setting that is wider than the band lifts the band off the print bed.
        held = ', with tree supports under the band' if low < -wide / 2 - 0.1 else ''
        tip = f'Print it lying flat in 0.12 mm layers{held}.'
    if p.style == 'stackable':
        # These sizes are smaller than those that the owner typed.
        tip += f' The thin band is {wide:g} mm wide and {thick:.1f} mm thick.'
    if gem:
        across = ' × '.join(f'{v:g}' for v in dict.fromkeys(np.round(size(cut_of(p)), 1)))
        holder = 'rim' if p.setting == 'bezel' else 'prongs'
        tip += f' Made for a stone of {across} mm; glue it in or press the {holder} over it.'
    doubt = ''
    if letters and high < READABLE[p.printer]:
        doubt = f' The engraved letters are only {high:.1f} mm high and may not be readable: make the band wider, or use fewer letters.'
    if letters and behind(p):
        tip += ' The engraving is at the back.'
    tip += doubt + skipped_characters(p.engrave + (p.signet_text if small and p.style == 'signet' else ''))
    title = f'{name}, {sizes[p.size_system]}' if small else name
    # An engraving on the inside is only visible on the far side, so the ring is turned for the picture.
    hidden = letters and not outside(p) and len(bodies) == 1
    show = [turned(b, 'z', 180 if hidden else 0) for b in [*bodies, *gem]]
    show = [turned(b, 'x', -78) for b in show] if small else show
    return model(
        out,
        bodies,
        title,
        f'{fits}. {tip}',
        say,
        show=show,
        colored=False,
        shot={'view': (24, 20), 'finish': 'metal'},
        doubt=doubt,
    )


def outside(p):
    return p.engrave_where == 'outside' or p.kind == 'cuff'


def behind(p):
    """Whether an engraving on the outside goes to the back, because a plate or a stone is at the front."""
    return p.kind == 'ring' and outside(p) and (p.style == 'signet' or p.stone != 'none')


def engraving(p, r, wide):
    """Returns the letters of the engraving, and the height of its capitals."""
    words = p.engrave.strip()
    long = 2 * np.pi * r
    room = long - OPENING - wide if p.kind == 'cuff' else long * (0.6 if behind(p) else 0.94)
    most = min(wide * 0.55, 9)
    letters = text(words, most, p.font, fit=(room, wide * 0.66)) if words else []
    return letters, letters and most * size(letters)[0] / size(text(words, most, p.font))[0]


def band(p, r, wide, thick, color, fdm, letters):
    """Returns the band with its engraving. The inside is exactly round, and the styles only change the
    outside."""
    body = bent(p, r, wide, thick, color) if p.kind == 'cuff' else smooth(p, r, wide, thick, color, fdm)
    if letters:
        # A twisted band is thinner between its strands. There, letters on the outside have to be deeper, and
        # letters on the inside must not break through.
        stranded = p.style in ('twisted', 'braided')
        deep = min(0.5 if fdm else 0.3, thick * (0.4 * (1 - VALLEY) if stranded else 0.4))
        if stranded and outside(p):
            deep = thick * 0.55
        layer = (
            (letters, thick - deep, thick + 1, 'Cut') if outside(p) else (mirror(letters), -1, deep, 'Cut')
        )
        cut = wrapped([layer], {'Cut': color}, r, 0, 0.6 if r < 15 else 1.2, 0)
        cut = turned(cut, 'z', 180 if behind(p) else 0)
        body = body_of(solid.combine(surface_of(body), [surface_of(cut)], 'difference'), 'Band', color)
    return body.turned('z', -90)


def bent(p, r, wide, thick, color):
    """Returns an open band with round ends."""
    strip = rect(2 * np.pi * r - OPENING, wide, wide / 2.2)
    edge = {'comfort': 0.45, 'twisted': 0.3, 'braided': 0.3}.get(p.style, 0.15) * min(thick, wide / 2)
    foot = min(edge * 0.6, thick * 0.3) if p.style == 'comfort' else 0.1
    fine = 1.1 if p.printer == 'fdm' else 0.8
    body = wrapped([(strip, 0, thick, 'Band', {'top': edge, 'foot': foot})], {'Band': color}, r, 0, fine, 0)[
        0
    ]
    if p.style not in ('twisted', 'braided'):
        return body
    distances = np.hypot(body.points[:, 0], body.points[:, 1])
    new = patterned(
        p, r, wide, thick, np.arctan2(body.points[:, 1], body.points[:, 0]), distances, body.points[:, 2]
    )
    return Body(
        'Band',
        color,
        body.points * np.column_stack([new / distances, new / distances, np.ones(len(distances))]),
        body.faces,
    )


def smooth(p, r, wide, thick, color, fdm):
    """Returns a closed band with so many sides that it looks round."""
    comfort = p.style == 'comfort'
    out = min(thick * (0.45 if comfort else 0.25), wide * 0.35, 0.6 if fdm else 1.5)
    inn = min(thick * 0.3, wide * 0.2) if comfort else 0.1
    a = np.linspace(0, np.pi / 2, 7)
    half = wide / 2
    corner = lambda rr, x, y, sx, sy: [(x + sx * rr * np.sin(t), y + sy * rr * np.cos(t)) for t in a]
    upper = corner(out, r + thick - out, half - out, 1, 1)[::-1]
    lower = corner(inn, r + inn, half - inn, -1, 1)
    profile = [*upper, *lower]
    profile += [(x, -y) for x, y in profile[::-1]]
    mod = (
        (lambda b, q, z: patterned(p, r, wide, thick, b, q, z)) if p.style in ('twisted', 'braided') else None
    )
    sides = int(np.clip(r * (12 if fdm else 18), 160, 480))
    if p.style != 'twisted':
        return lathe('Band', color, profile, sides, mod, wide / 14 if mod else None)
    # The strands are straight at first and wound afterwards. So the edges follow the strands, and the valleys
    # between them aren't jagged.
    n = strands(p, r, wide)
    body = lathe(
        'Band',
        color,
        profile,
        n * max(8, round(sides / n)),
        lambda b, q, z: patterned(p, r, wide, thick, b, q, z * 0),
        wide / 14,
    )
    x, y, z = body.points.T
    turn = -2 * SLANT * z / (wide / 2) / n
    wound = np.column_stack([x * np.cos(turn) - y * np.sin(turn), x * np.sin(turn) + y * np.cos(turn), z])
    return Body('Band', color, wound, body.faces)


SLANT = 1.3
"""How slanted the strands of a twisted band are: the phase by which their wave shifts from the middle of the
band to its edge, in radians"""


VALLEY = 0.42
"""How much thinner a twisted or braided band is between two strands, as a share of its thickness"""


def strands(p, r, wide):
    return max(8, round(2 * np.pi * r / (wide * 0.9 if p.style == 'braided' else max(wide * 0.55, 1.6))))


def patterned(p, r, wide, thick, a, distance, z):
    """Returns each point's new distance from the ring's center. The inside stays round."""
    z = z / (wide / 2)
    n = strands(p, r, wide)
    if p.style == 'twisted':
        wave = np.abs(np.sin(n * a / 2 + z * SLANT))
    else:
        wave = np.maximum(np.abs(np.cos(n * a / 2 + z * 1.6)), np.abs(np.cos(n * a / 2 - z * 1.6)))
    share = np.clip((distance - r) / thick, 0, 1)
    return r + (distance - r) * (1 - VALLEY * share * (1 - wave))


def outwards(bodies, r):
    """Moves bodies that lie on z = 0 to the front of a ring that lies flat, so that they face outwards."""
    return [b.turned('x', 90).moved(0, -r) for b in bodies]


def signet(p, r, wide, thick, color):
    """Returns an oval plate that widens out of the band, with the initials cut in."""
    high = max(wide * 1.5, 9.0)
    plate = circle(high * 0.56, squash=0.88)
    # The plate begins just outside the finger and ends slightly above the band.
    base, up = r + 0.35, thick + 0.3
    root = [line * (0.9, min(0.95, wide * 1.1 / high)) for line in plate]
    rings = [np.column_stack([line, np.full(len(line), z)]) for line, z in ((root[0], 0), (plate[0], up))]
    neck = loft('Band', color, np.array(rings))
    layers = [(plate, up - 0.1, up + 1.1, 'Band', {'top': 0.3})]
    letters = p.signet_text.strip()
    if letters:
        cut = text(letters, high * 0.5, p.font, fit=(high * 0.8, high * 0.5))
        layers.append((cut, up + 0.6, 9 + up, None))
    return merged(outwards([neck, *cake(layers, {'Band': color})], base), color)


def merged(bodies, color):
    return joined('Band', color, bodies)


def stone(p, r, wide, thick, color, fdm):
    """Returns a setting with prongs or a rim, and the stone for the picture. The setting is open below, so
    that light comes in."""
    s, base = p.stone_mm, r + thick * 0.5
    play = 0.15 if fdm else 0.05
    wire = max(0.9 if fdm else 0.6, s * 0.11)
    shape = cut_of(p)
    lift = 2.5 if p.style == 'signet' else 0
    z0 = 0.4 * thick + lift
    deep = s * 0.42
    table = z0 + deep + 0.8
    out = []
    rim = scale(shape, (s + 2 * play) / s)
    if p.setting == 'bezel':
        wall = diff(offset(rim, wire), rim)
        seat = diff(offset(rim, wire), offset(rim, -0.6))
        out += cake(
            [(seat, z0, table, 'Band'), (wall, table, table + s * 0.16, 'Band', {'top': 0.25})],
            {'Band': color},
        )
        # The rim goes down into the band, but not as far as the finger.
        feet = cake([(inter(seat, rect(99, wide)), -base, z0 + 0.1, 'Band')], {'Band': color})
        far = r + 0.4 * thick
        finger = lathe('Finger', color, [(0, -99), (far, -99), (far, 99), (0, 99)], 160)
        finger = surface_of(finger.turned('x', 90).moved(0, 0, -base))
        out.append(body_of(solid.combine(surface_of(feet), [finger], 'difference'), 'Band', color))
    else:
        n = 6 if p.setting == 'prong6' else 4
        w, h = size(shape)
        angles = np.radians(45 + 360 / n * np.arange(n))
        if p.stone == 'princess':
            angles = (
                np.radians(45 + 90 * np.arange(4)) if n == 4 else np.radians([45, 90, 135, 225, 270, 315])
            )
        for a in angles:
            direction = np.array([np.cos(a), np.sin(a)])
            if p.stone == 'princess':
                edge = direction * (s / 2 + play) / max(abs(direction))
            else:
                edge = direction * (w / 2 + play, h / 2 + play)
            foot = edge * 0.42
            # The prong stands outside of the stone's edge, because the stone has to fit between the prongs.
            tip = edge + direction * wire * 0.58
            out.append(rod('Band', color, (*foot, 0), (*tip, table), wire / 2 * 1.15, wire / 2, 16))
            if abs(foot[1]) + wire / 2 > wide / 2:
                # If the band is so narrow that the prong stands beside it, an arm connects both.
                arm = min(wire / 2 * 1.15, thick / 2)
                out.append(rod('Band', color, (foot[0], 0, 0), (*(foot * (1, 1.05)), 0), arm, arm, 16))
            out.append(
                rod(
                    'Band',
                    color,
                    (*tip, table - 0.1),
                    (*(tip - direction * wire * 0.35), table + s * 0.17),
                    wire / 2,
                    wire * 0.4,
                    16,
                )
            )
        # Two wires hold the prongs together and carry the stone.
        for share, z in ((0.62, table * 0.38), (0.86, table * 0.76)):
            ring_ = scale(shape, share + 0.04)[0]
            out.append(
                tube(
                    'Band',
                    color,
                    np.column_stack([ring_, np.full(len(ring_), z)]),
                    wire * 0.42,
                    12,
                    closed=True,
                )
            )
    gem = facets(shape, s, table)
    head = outwards(out, base)
    return [merged(head, color)], outwards(gem, base)


def cut_of(p):
    """Returns the stone's outline. Oval stones are sold as 8 × 6 or 10 × 8 mm, so their width is 2 mm less
    than their length."""
    s = p.stone_mm
    if p.stone == 'princess':
        return rect(s, s)
    return circle(s / 2, squash=max(0.75, 1 - 2 / s) if p.stone == 'oval' else 1)


def facets(shape, s, table):
    """A cut stone, for the picture."""
    ring_ = shape[0][:: max(1, len(shape[0]) // 16)] if len(shape[0]) > 12 else shape[0]
    levels = [(0.04, table - s * 0.42), (1, table), (1, table + s * 0.03), (0.6, table + s * 0.16)]
    return [
        loft(
            'Stone',
            '#bfe3f2',
            np.array([np.column_stack([ring_ * k, np.full(len(ring_), z)]) for k, z in levels]),
        )
    ]
