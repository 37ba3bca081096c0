"""Fidget toys that spin, slide, click and roll."""

import numpy as np
from kit import field as f
from kit import props
from kit.cake import cake, dome
from kit.colors import BLUSH, CREAM, GREY, LILAC, MUSTARD, NIGHT, RED, TEAL
from kit.critter import Critter, merged, soft
from kit.fits import hinge, magnet_hole, thread
from kit.outline import arc, circle, gear, ngon, polygon, rect, star, stroke, wave
from kit.outlines import shape
from kit.place import moved, row, stick, turned
from kit.solid import facets, lathe, ribs, tube
from kit.work import area, diff, fit, inter, move, offset, scale, size, soften, spin, union

from .registry import part
from .settings import color, number, select
from .show_soft import planetary

GAP = 0.4
NOTE = 'Prints in one piece; turn or push it firmly once to free it. Small parts: not for children under 3.'


def barrel(r, high, swell):
    """Returns the profile of a wall that is widest at half its height, so that a ring around it can't slip
    off."""
    return [(r, 0), (r + swell, high / 2), (r, high)]


def groove(region, high, grow=1.0, name=None, steps=10, slack=0.0):
    """Returns layers for `cake` that make the region widest at half the height. If they cut a hole, the piece
    inside can't fall out.

    A step must be smaller than the gap. Otherwise it touches the neighboring piece one layer higher.
    """
    out = []
    for i in range(steps):
        z0, z1 = high * i / steps, high * (i + 1) / steps
        by = grow * (1 - abs((z0 + z1) / high - 1))
        out.append((offset(region, by + slack), z0, z1, name))
    return out


@part(
    id='spinner_ring',
    moves=2,
    name='Spinner ring',
    cat='toys',
    sub='Fidgets',
    blurb='A ring for your finger with a second one that spins around it. Nobody notices, and your hands have something to do.',
    note=NOTE,
    settings=[
        number(
            'size',
            'Finger',
            19,
            14,
            24,
            0.5,
            'mm',
            hint='Inner diameter: 17 mm is small, 19 medium, 21 large.',
        ),
        select('style', 'Outer ring', 'hearts', {'hearts': 'Hearts', 'ribs': 'Ribs', 'facets': 'Facets'}),
        color('inner', 'Inner ring', MUSTARD),
        color('outer', 'Spinning ring', TEAL),
    ],
    look={'tilt': 34, 'turn': 10},
)
def spinner_ring(p):
    r, high = p.size / 2, 8.0
    inner = lathe(
        'Inner ring',
        p.inner,
        [(r + 0.4, 0), *barrel(r + 1.8, high, 1.2), (r + 0.4, high), (r, high - 0.6), (r, 0.6)],
        96,
    )
    mod = {'hearts': None, 'ribs': ribs(24, 1.0), 'facets': facets(12)}[p.style]
    out = r + 5.4
    wall = [(q + GAP, z, 0) for q, z in barrel(r + 1.8, high, 1.2)]
    outer = lathe(
        'Spinning ring',
        p.outer,
        [(out - 0.6, 0, 1), (out, 0.6, 1), (out, high - 0.6, 1), (out - 0.6, high, 1), *wall[::-1]],
        96,
        mod,
    )
    bodies = [inner, outer]
    if p.style == 'hearts':
        heart = cake([(shape('heart', 5), 0, 1.2, 'Inner ring', {'top': 0.3})], {'Inner ring': p.inner})
        bodies += [b.turned('z', 45 * i) for i in range(8) for b in stick(heart, out, high / 2)]
    return bodies, bodies + [
        b.turned('x', 90).turned('z', 24).moved(p.size * 1.15, p.size * 0.9, out) for b in bodies
    ]


@part(
    id='gear_spinner_ring',
    moves=8,
    play=0.14,
    name='Gear spinner ring',
    cat='toys',
    sub='Fidgets',
    blurb='Put a finger through the middle and roll the rim with your thumb: gears run around inside.',
    note=NOTE,
    settings=[
        number('wide', 'Width', 62, 56, 90, 2, 'mm'),
        number('high', 'Height', 9, 7, 14, 1, 'mm'),
        number(
            'play',
            'Play between teeth',
            0.22,
            0.2,
            0.4,
            0.02,
            'mm',
            hint='More when the gears stick together.',
        ),
        color('ring', 'Rim', RED),
        color('planets', 'Gears', CREAM),
        color('sun', 'Finger ring', NIGHT),
    ],
    look={'tilt': 46, 'turn': 12},
    thin=0.1,
)
def gear_spinner_ring(p):
    m = (p.wide - 9) / (41 + 2.6)
    return planetary(p, 23, 9, 6, circle(min(11, m * 23 / 2 - m * 1.25 - 1.6)))


@part(
    id='infinity_flip_chain',
    moves=lambda p: p.beads,
    name='Endless chain',
    cat='toys',
    sub='Fidgets',
    blurb='A chain without beginning or end. Push it round, long or wavy and let it run through your fingers, again and again.',
    note=NOTE,
    settings=[
        number('wide', 'Width', 92, 80, 150, 2, 'mm'),
        number('beads', 'Links', 12, 9, 14),
        color('one', 'First color', TEAL),
        color('two', 'Second color', MUSTARD),
        color('three', 'Third color', CREAM),
    ],
    look={'tilt': 44, 'turn': 10},
)
def infinity_flip_chain(p):
    t = np.radians(np.arange(0, 360, 15))
    r = 38 + 5 * np.cos(3 * t)
    path = np.column_stack([r * np.cos(t), r * np.sin(t)])
    tints = [p.one, p.two, p.three]
    a = Critter(
        path,
        (8.4, 8.4),
        np.arange(p.beads) / p.beads,
        p.wide / 92,
        'Links',
        p.one,
        1.05,
        bead=0.3,
        colors=tints,
        closed=True,
    )
    return [
        b.named({c: n for c, n in zip(tints, ('First links', 'Second links', 'Third links'))}[b.color])
        for b in a.bodies()
    ]


def spring(r, inner, turns=0.62, arms=3, wide=1.5):
    """Returns the slits that leave spiral arms between a button and its frame. The arms act as a spring."""
    slits = []
    for i in range(arms):
        t = np.linspace(0, 1, 40)
        a = 2 * np.pi * (turns * t + i / arms)
        q = inner + (r - inner) * t
        slits.append(stroke(np.column_stack([q * np.cos(a), q * np.sin(a)]), wide))
    return union(*slits)


@part(
    id='quiet_clicker_fidget',
    name='Quiet clicker',
    cat='toys',
    sub='Fidgets',
    blurb='Four soft buttons on springs that give way without a sound. Made for meetings, lessons and trains.',
    note='Hold it by its rim: the buttons give way downwards. PETG or TPU keeps the springs alive longest. Not for children under 3.',
    settings=[
        number('wide', 'Width', 64, 52, 96, 2, 'mm'),
        number(
            'soft', 'Softness', 1.4, 1, 2.2, 0.2, 'mm', hint='Thickness of the springs: thinner is softer.'
        ),
        color('body', 'Body', NIGHT),
        color('one', 'First buttons', RED),
        color('two', 'Second buttons', MUSTARD),
    ],
    look={'tilt': 44, 'turn': 16},
)
def quiet_clicker_fidget(p):
    w = p.wide
    r = w * 0.185
    plate = rect(w, w, w * 0.26)
    spots = [(x * w * 0.23, y * w * 0.23) for x in (-1, 1) for y in (-1, 1)]
    layers = [(plate, 0, 8, 'Body', {'top': 2.4, 'foot': 0.6})]
    web = diff(circle(r + 0.4), spring(r + 0.6, r * 0.55, 0.75, wide=0.8))
    for i, (x, y) in enumerate(spots):
        name = 'First buttons' if i in (0, 3) else 'Second buttons'
        layers += [
            (move(circle(r), x, y), 0, 99, None),
            (move(web, x, y), 0, p.soft, 'Body'),
            (move(circle(r * 0.6), x, y), p.soft, 9, name, {'lift': dome(2.4)}),
        ]
    return cake(layers, {'Body': p.body, 'First buttons': p.one, 'Second buttons': p.two})


@part(
    id='push_button_keychain',
    name='Push button keychain',
    cat='toys',
    sub='Fidgets',
    blurb='A big button on a spring for your keys. Press it when you are bored, nervous or right.',
    note='Hold it by its rim: the button gives way downwards. PETG keeps the spring alive longest. Not for children under 3.',
    settings=[
        number('wide', 'Width', 44, 36, 64, 1, 'mm'),
        select('shape', 'Shape', 'round', {'round': 'Round', 'square': 'Square', 'flower': 'Flower'}),
        color('body', 'Body', TEAL),
        color('button', 'Button', RED),
        color('star', 'Star', CREAM),
    ],
    look={'tilt': 46, 'turn': 14},
)
def push_button_keychain(p):
    r = p.wide / 2
    plate = {
        'round': circle(r),
        'square': rect(2 * r, 2 * r, r * 0.4),
        'flower': soften(wave(r * 0.98, 8, r * 0.16), 1, 2),
    }[p.shape]
    tab = union(plate, soften(union(move(circle(5), 0, r + 3), move(rect(10, r), 0, r * 0.55)), 0, 2))
    inner = r * 0.74
    web = diff(circle(inner + 0.4), spring(inner + 0.6, inner * 0.62, wide=0.8))
    body = cake(
        [
            (soften(tab, 0, 2), 0, 8, 'Body', {'top': 1.6, 'foot': 0.6}),
            (circle(inner), 0, 99, None),
            (move(circle(2.4), 0, r + 3.6), 0, 99, None),
            (web, 0, 1.6, 'Body'),
            (circle(inner * 0.72), 1.6, 10, 'Button', {'top': 2}),
            (star(5, inner * 0.44, inner * 0.21), 10, 10.8, 'Star'),
        ],
        {'Body': p.body, 'Button': p.button, 'Star': p.star},
    )
    return body, body + [b.turned('z', -90).moved(0, r + 4) for b in props.key_ring(0, 0, 4, 9)]


TEXTURES = ('waves', 'dots', 'ridges', 'scales', 'grid', 'swirl', 'stars')


def texture(kind, r):
    inside = offset(ngon(6, r), -2.4)
    if kind == 'waves':
        u = np.linspace(-r, r, 40)
        lines = [stroke(np.column_stack([u, y + 1.3 * np.sin(u * 0.9)]), 1.6) for y in np.arange(-r, r, 4)]
    elif kind == 'dots':
        lines = [
            move(circle(1.5), x + (j % 2) * 2.4, y)
            for j, y in enumerate(np.arange(-r, r, 4.2))
            for x in np.arange(-r, r, 4.8)
        ]
    elif kind == 'ridges':
        lines = [move(spin(rect(2 * r, 1.6), 30), 0, y) for y in np.arange(-1.6 * r, 1.6 * r, 3.8)]
    elif kind == 'scales':
        lines = [
            stroke(arc(3.2, 190, 350, 12) + (x + (j % 2) * 3.2, y), 1.3)
            for j, y in enumerate(np.arange(-r, r + 3, 3.4))
            for x in np.arange(-r, r + 3, 6.4)
        ]
    elif kind == 'grid':
        lines = [move(rect(3, 3, 0.6), x, y) for x in np.arange(-r, r, 4.8) for y in np.arange(-r, r, 4.8)]
    elif kind == 'swirl':
        t = np.linspace(0.5, 6.5 * np.pi, 120)
        lines = [stroke(np.column_stack([0.75 * t * np.cos(t), 0.75 * t * np.sin(t)]), 1.7)]
    else:
        lines = [
            move(star(5, 2.7, 1.3), x + (j % 2) * 3.2, y)
            for j, y in enumerate(np.arange(-r, r, 5.4))
            for x in np.arange(-r, r, 6.4)
        ]
    return [a for a in inter(union(*lines), inside) if abs(area([a])) > 0.8]


@part(
    id='texture_tile_set',
    name='Texture tiles',
    cat='toys',
    sub='Fidgets',
    blurb='Seven hexagons, seven ways to feel: waves, dots, ridges, scales and more. They fit together like honeycomb.',
    note='Not for children under 3: small parts.',
    settings=[
        number('wide', 'Tile width', 36, 28, 56, 1, 'mm'),
        number('deep', 'Depth of the pattern', 1.2, 0.8, 2.4, 0.2, 'mm'),
        color('one', 'First color', TEAL),
        color('two', 'Second color', MUSTARD),
        color('three', 'Third color', BLUSH),
        color('pattern', 'Patterns', CREAM),
    ],
    look={'tilt': 48, 'turn': 8},
)
def texture_tile_set(p):
    r = p.wide / 2
    out = []
    for i, kind in enumerate(TEXTURES):
        name, tint = (('First', p.one), ('Second', p.two), ('Third', p.three))[0 if i == 6 else 1 + i % 2]
        tile = cake(
            [
                (soften(ngon(6, r), 1.4, 0), 0, 4, name, {'top': 1, 'foot': 0.4}),
                (texture(kind, r), 4, 4 + p.deep, 'Patterns'),
            ],
            {name: tint, 'Patterns': p.pattern},
        )
        a = np.radians(30 + 60 * i)
        far = 0 if i == 6 else r * np.sqrt(3) + 1.4
        out += moved(tile, far * np.cos(a), far * np.sin(a))
    return merged(out)


@part(
    id='worry_stone',
    name='Worry stone',
    cat='toys',
    sub='Fidgets',
    blurb='A smooth pebble with a hollow just right for your thumb, and a little sign of calm beside it.',
    note='Sand and polish it a little: the smoother, the better it calms.',
    settings=[
        number('wide', 'Length', 54, 40, 76, 1, 'mm'),
        select(
            'sign',
            'Sign',
            'heart',
            {'leaf': 'Leaf', 'heart': 'Heart', 'star': 'Star', 'paw': 'Paw', 'none': 'None'},
        ),
        color('stone', 'Stone', '#7fa3a1'),
        color('ink', 'Sign', CREAM),
    ],
    look={'tilt': 44, 'turn': 18},
)
def worry_stone(p):
    one = pebble(p.wide, p.sign, p.stone, p.ink)
    k = p.wide / 54
    others = moved(turned(pebble(p.wide * 0.8, 'paw', BLUSH, CREAM), 'z', -30), 33 * k, 27 * k) + moved(
        turned(pebble(p.wide * 0.7, 'star', NIGHT, MUSTARD), 'z', 40), -17 * k, 32 * k
    )
    return one, lambda: one + others


def pebble(wide, sign, tint, ink):
    k = wide / 54
    body = f.egg((0, 0, 6), (27, 20, 9.6))
    stone = f.cut(body, f.egg((-8, 0, 18), (14, 12.5, 8.5)), soft=3)
    out = [soft('Stone', tint, stone, step=0.7)]
    if sign != 'none':
        art = shape(sign, 13)
        z = 6 + 9.6 * np.sqrt(1 - (15 / 27) ** 2)
        tilt = np.degrees(np.arctan2(15 * 9.6**2, (z - 6) * 27**2))
        one = cake([(art, 0, 2.2, 'Sign', {'top': 0.4})], {'Sign': ink})
        out += [b.moved(0, 0, -1.2).turned('y', tilt).moved(15, 0, z) for b in one]
    return [b.scaled(k) for b in out]


@part(
    id='spinning_bolt_fidget',
    name='Spinning bolt',
    cat='toys',
    sub='Fidgets',
    blurb='A chunky bolt with two nuts that whirl down the steep thread by themselves. Flip it over and start again.',
    note='Turn the nuts on, then glue the cap onto the end. A drop of dry lubricant makes them race. Not for children under 3.',
    settings=[
        number('high', 'Length', 82, 60, 130, 2, 'mm'),
        number('play', 'Play', 0.45, 0.3, 0.8, 0.05, 'mm'),
        color('bolt', 'Bolt', NIGHT),
        color('one', 'First nut', MUSTARD),
        color('two', 'Second nut', RED),
    ],
    fits='Bolt, Cap, First nut, Second nut',
    look={'tilt': 24, 'turn': 20},
)
def spinning_bolt_fidget(p):
    r, high = 8.5, p.high - 10
    # Eight parallel threads rise by 40 mm per turn, at 35 degrees. Only on such a steep thread do nuts spin
    # down by their own weight.
    steep = lambda a, z, z0, z1: thread(8 * a, z / 1.25, z0 / 1.25, z1 / 1.25)
    grip = [(0, 0), (16, 0, 1), (17.5, 1.5, 1), (17.5, 8.5, 1), (16, 10, 1)]
    head = lathe('Bolt', p.bolt, [*grip, (0, 10)], 96, ribs(16, 1.8))
    # The cap keeps the nuts on when the bolt is turned over.
    cap = lathe('Cap', p.bolt, [*grip, (5.7, 10, 0), (5.7, 1.8, 0), (0, 1.8, 0)], 96, ribs(16, 1.8))
    shaft = lathe(
        'Bolt',
        p.bolt,
        [
            (0, 9, 0),
            (r, 9, 0),
            (r, 11, 1),
            (r, high - 2, 1),
            (r - 1.5, high, 0),
            (5.5, high, 0),
            (5.5, high + 8, 0),
            (0, high + 8, 0),
        ],
        168,
        lambda a, q, z: np.where(z > 10.5, q + steep(a, z, 11, high - 2), q),
        0.5,
    )
    root = r + 1.5 + p.play

    def nut(name, tint, sides):
        outer = facets(sides) if sides == 6 else ribs(sides, 1.8)
        # Fade the flat sides of the nut out towards its hole, because they would otherwise reach into it.
        side = lambda a, q, z: q + (outer(a, 15.0, z) - 15) * np.clip((q - root) / (15 - root), 0, 1)
        mod = lambda a, q, z: np.where(q < root + 0.1, q - steep(a, z, -3, 20), side(a, q, z))
        line = [(root, 0.02, 1), (15, 0, 1), (16.4, 1.4, 1), (16.4, 10.6, 1), (15, 12, 1), (root, 11.98, 1)]
        return lathe(name, tint, line, 168, mod, 0.5)

    one, two = nut('First nut', p.one, 6), nut('Second nut', p.two, 12)
    # For the picture: turn each nut until its threads mesh with the bolt.
    on = lambda b, z: b.turned('z', 9 * z + 22.5).moved(0, 0, z)
    flat = [head, shaft, cap.moved(0, 38), one.moved(40), two.moved(40, 38)]
    return flat, [head, shaft, cap.turned('x', 180).moved(0, 0, high + 10), on(one, 18), on(two, high * 0.66)]


@part(
    id='ratchet_slider_fidget',
    moves=2,
    name='Ratchet slider',
    cat='toys',
    sub='Fidgets',
    blurb="Push the slider along its track and feel every notch. It prints in one piece and can't fall out.",
    note=NOTE,
    settings=[
        number('long', 'Length', 82, 64, 120, 2, 'mm'),
        number('notch', 'Notches', 7, 4, 10),
        color('frame', 'Frame', NIGHT),
        color('slider', 'Slider', MUSTARD),
    ],
    look={'tilt': 46, 'turn': 20},
)
def ratchet_slider_fidget(p):
    high, wide, long_ = 9.0, 20.0, p.long - 14
    at, half = -long_ * 0.27, long_ * 0.21
    # Each side of the slider has a springy arm with a nose, which clicks into the dents of the track.
    nose = polygon([(-1.8, -0.6), (-0.3, 1.2), (0.3, 1.2), (1.8, -0.6)])
    tip = at + half - 4.5
    dents = [tip - 2 * at * i / (p.notch - 1) for i in range(p.notch)]

    twice = lambda region: union(region, scale(region, 1, -1))

    def toothed(layers, tooth, spots, back=0.0):
        for region, z0, z1, name in layers:
            y = size(region)[1] / 2 - back
            yield union(region, *[twice(move(tooth, x, y)) for x in spots]), z0, z1, name

    slack = GAP + 0.1
    track = groove(rect(long_, wide, 2.5), high)
    shoe = groove(move(rect(2 * half, wide, 2.5), at), high, name='Slider', slack=-slack)
    slit = twice(move(rect(26, 1.2), tip + 1, wide / 2 - 2))
    grips = [move(rect(2.4, wide - 6, 1.1), at + x) for x in (-7.5, -2.5, 2.5, 7.5)]
    scale_ = [move(rect(1.2, 3.4, 0.5), x, s * 14.8) for x in dents for s in (-1, 1)]
    layers = [
        (rect(p.long, 36, 12), 0, high, 'Frame', {'top': 1.2, 'foot': 0.5}),
        *toothed(track, offset(nose, slack), dents, slack),
        *[(diff(region, slit), *how) for region, *how in toothed(shoe, nose, [tip])],
        (union(*grips), high, high + 2, 'Slider', {'top': 0.6}),
        (union(*scale_), high, high + 0.8, 'Slider'),
    ]
    return cake(layers, {'Frame': p.frame, 'Slider': p.slider})


@part(
    id='magnetic_slider_fidget',
    name='Magnetic slider',
    cat='toys',
    sub='Fidgets',
    blurb='Two plates that snap past each other with a satisfying clack. Takes eight small magnets.',
    note='Needs eight 6 x 2 mm magnets, glued in with opposite poles facing. Magnets are dangerous when swallowed: never for children.',
    settings=[
        number('long', 'Length', 58, 48, 80, 2, 'mm'),
        select('sign', 'Sign', 'bolt', {'bolt': 'Bolt', 'star': 'Star', 'skull': 'Skull', 'heart': 'Heart'}),
        color('one', 'Upper plate', RED),
        color('two', 'Lower plate', NIGHT),
        color('sign_color', 'Sign', CREAM),
    ],
    look={'tilt': 36, 'turn': 24},
)
def magnetic_slider_fidget(p):
    wide = 26
    plate = rect(p.long, wide, 8)
    hole = magnet_hole()[0]
    spots = [move(hole, x * p.long * 0.3 + d, 0) for x in (-1, 1) for d in (-4.5, 4.5)]
    bolt = polygon([(2, 8), (-5, -1), (-0.6, -1), (-2, -8), (5, 1.4), (0.6, 1.4)])
    sign = fit(bolt, 17, 17) if p.sign == 'bolt' else shape(p.sign, 16)

    def half(name, tint, layers, up):
        return cake(
            [(plate, 0, 7, name, {'top': 1.8 if up else 0.4, 'foot': 0.4}), *layers],
            {name: tint, 'Sign': p.sign_color},
        )

    magnets = (union(*spots), 0, 2.3, None)
    grips = union(*[move(rect(2, wide - 9, 1), s * (p.long / 2 - x)) for s in (-1, 1) for x in (5, 9)])
    top = half(
        'Upper plate',
        p.one,
        [magnets, (sign, 7, 7.8, 'Sign'), (grips, 7, 8.2, 'Upper plate', {'top': 0.5})],
        True,
    )
    low = half('Lower plate', p.two, [magnets, (grips, 7, 8.2, 'Lower plate', {'top': 0.5})], True)
    show = turned(low, 'x', 180, (0, 0, 4.1)) + moved(top, p.long * 0.3, 0, 8.3)
    return row([top, low], 6), show


@part(
    id='bead_fidget_ring',
    moves=4,
    name='Bead ring',
    cat='toys',
    sub='Fidgets',
    blurb='Three colored beads slide along the front of this finger ring. Quiet, small and always with you.',
    note=NOTE,
    settings=[
        number(
            'size',
            'Finger',
            19,
            14,
            24,
            0.5,
            'mm',
            hint='Inner diameter: 17 mm is small, 19 medium, 21 large.',
        ),
        color('ring', 'Ring', MUSTARD),
        color('one', 'Outer beads', TEAL),
        color('two', 'Middle bead', RED),
    ],
    look={'tilt': 40, 'turn': 8},
)
def bead_fidget_ring(p):
    # The part with the beads is as flat as a signet ring. Otherwise it would catch in every pocket.
    r = p.size / 2
    y, reach, z = -r - 4.7, 10.4, 2.7
    posts = [
        stroke([(s * r * 0.8, -r * 0.62), (s * reach, y + 2), (s * reach, y)], [3, 2.6, 3.4]) for s in (-1, 1)
    ]
    band = cake(
        [
            (
                diff(soften(union(*posts, circle(r + 1.6)), 0, 1.6), circle(r)),
                0,
                5.4,
                'Ring',
                {'top': 0.9, 'foot': 0.5},
            )
        ],
        {'Ring': p.ring},
    )
    band.append(tube('Ring', p.ring, [(-reach, y, z), (reach, y, z)], 1.05, 20))
    for i, x in enumerate((-5.7, 0, 5.7)):
        bead = f.cut(
            f.egg((x, y, z - 0.15), (2.6, 2.75, 2.75)), lambda q: np.hypot(q[:, 1] - y, q[:, 2] - z) - 1.55
        )
        band.append(
            soft('Middle bead' if i == 1 else 'Outer beads', p.two if i == 1 else p.one, bead, step=0.3)
        )
    return merged(band)


def links(shapes, gap_wide, high, colors, names):
    """Flat pieces in a row, joined by hinges that print in place. `shapes`: (layers, half length) of each
    piece."""
    reach = 3.0
    out, x = [], 0.0
    for i, (layers, half) in enumerate(shapes):
        if i:
            x += half
        out += moved(cake(layers, colors), x)
        if i + 1 < len(shapes):
            axis = x + half + reach
            left, right = hinge(
                gap_wide, high, colors[names[i]], colors[names[i + 1]], radius=2.6, knuckles=3
            )
            out += [b.named(names[i]).moved(axis) for b in left] + [
                b.named(names[i + 1]).moved(axis) for b in right
            ]
            x = axis + reach
    return merged(out)


@part(
    id='rolling_flat_chain',
    moves=lambda p: p.count,
    name='Rolling chain',
    cat='toys',
    sub='Flexi and fidgets',
    blurb='Flat on the table, a wheel in your hand: the links roll up until the last one touches the first.',
    note=NOTE,
    settings=[
        number('count', 'Links', 8, 6, 10),
        number('wide', 'Width', 26, 20, 40, 1, 'mm'),
        color('one', 'First color', TEAL),
        color('two', 'Second color', MUSTARD),
    ],
    look={'tilt': 34, 'turn': 26},
)
def rolling_flat_chain(p):
    half, high = 6.4, 9.0
    names = ['First links' if i % 2 == 0 else 'Second links' for i in range(p.count)]
    colors = {'First links': p.one, 'Second links': p.two}
    shapes = [
        (
            [
                (rect(2 * half, p.wide, 2.4), 0, high, n, {'top': 1.2, 'foot': 0.5}),
                (circle(2.6), 3, 99, None),
            ],
            half,
        )
        for n in names
    ]
    flat = links(shapes, p.wide - 8, high, colors, names)
    return flat, flat + coiled(shapes, colors, p)


def coiled(shapes, colors, p):
    """For the picture: the same chain rolled up, behind the flat one."""
    n = len(shapes)
    side = 2 * shapes[0][1] + 6
    r = side / 2 / np.tan(np.pi / n)
    out = []
    for i, (layers, _) in enumerate(shapes):
        one = moved(turned(cake(layers, colors), 'y', 180), 0, 0, r + 9)
        a = p.wide / 2 - 4
        one += [
            tube(one[0].name, one[0].color, [(side / 2, -a, r), (side / 2, a, r)], 2.6, ends='flat'),
            tube(
                one[0].name,
                one[0].color,
                [(side / 2 - 6, 0, r + 2.5), (side / 2, 0, r + 0.6)],
                2,
                section=rect(2 * a, 3.4),
            ),
        ]
        out += turned(one, 'y', 360 * i / n)
    return moved(turned(out, 'z', 58), (n - 1) * side / 2, p.wide * 2.1, r + 9)


@part(
    id='coin_flip_chain',
    moves=lambda p: p.count,
    name='Coin flip chain',
    cat='toys',
    sub='Flexi and fidgets',
    blurb='Five big coins that flip over one after another and roll up in your palm. Heads or tails?',
    note=NOTE,
    settings=[
        number('count', 'Coins', 5, 3, 7),
        number('wide', 'Coin width', 28, 24, 32, 1, 'mm'),
        color('one', 'Gold coins', MUSTARD),
        color('two', 'Silver coins', GREY),
        color('sign', 'Signs', CREAM),
    ],
    look={'tilt': 40, 'turn': 24},
)
def coin_flip_chain(p):
    r, high = p.wide / 2, 8.4
    names = ['Gold coins' if i % 2 == 0 else 'Silver coins' for i in range(p.count)]
    colors = {'Gold coins': p.one, 'Silver coins': p.two, 'Signs': p.sign}
    shapes = []
    for i, n in enumerate(names):
        coin = inter(circle(r), rect(2 * r - 2.4, 99))
        sign = star(5, r * 0.52, r * 0.25) if i % 2 == 0 else shape('heart', r * 0.95)
        shapes.append(
            (
                [
                    (coin, 0, high, n, {'top': 0.8, 'foot': 0.5}),
                    (circle(r - 3), high - 0.8, 99, None),
                    (sign, high - 0.8, high, 'Signs', {'top': 0.3}),
                ],
                r - 1.2,
            )
        )
    return links(shapes, 10, high, colors, names)


@part(
    id='twist_ring_egg',
    name='Twist ring egg',
    cat='toys',
    sub='Flexi and fidgets',
    blurb='An egg cut into rings that turn on a hidden core. Twist it into a wild spiral and back into order.',
    note='Print the rings flat, stack them on the core and press on the top. Not for children under 3.',
    settings=[
        number('high', 'Height', 74, 60, 110, 2, 'mm'),
        number('ribs', 'Ribs', 8, 5, 14),
        color('one', 'First color', LILAC),
        color('two', 'Second color', MUSTARD),
    ],
    look={'tilt': 16, 'turn': 0},
)
def twist_ring_egg(p):
    high, n = p.high, 6
    z = np.linspace(0, 1, 60)
    r = high * 0.37 * np.sqrt(np.clip(1 - ((z - 0.42) / np.where(z < 0.42, 0.5, 0.6)) ** 2, 0.01, 1))
    wall = lambda h: np.interp(h / high, z, r)
    mod = ribs(p.ribs, high * 0.05)
    cuts = np.linspace(0, high, n + 1)
    flat, show = [], []
    core = 6.0
    for i in range(n):
        a, b = cuts[i], cuts[i + 1]
        hs = np.linspace(a, b - 0.2, 8)
        name, tint = ('First rings', p.one) if i % 2 == 0 else ('Second rings', p.two)
        outer = [(float(wall(h)), h - a, 1) for h in hs]
        tall = b - a - 0.2
        if i == 0:
            one = lathe(
                name,
                tint,
                [
                    (0, 0, 0),
                    *outer,
                    (core, tall, 0),
                    (core, high * 5 / 6 - a + high * 0.07, 0),
                    (0, high * 5 / 6 - a + high * 0.07, 0),
                ],
                120,
                mod,
                2,
            )
        elif i < n - 1:
            one = lathe(name, tint, [(core + 0.35, 0, 0), *outer, (core + 0.35, tall, 0)], 120, mod, 2)
        else:
            one = lathe(
                name,
                tint,
                [
                    (core + 0.12, 0, 0),
                    *outer,
                    (0, tall, 0),
                    (0, high * 0.075, 0),
                    (core + 0.12, high * 0.075, 0),
                ],
                120,
                mod,
                2,
            )
        step = high * 0.8
        flat.append(one.moved((i % 3) * step, (i // 3) * step))
        show.append(one.turned('z', 360 / p.ribs * 0.3 * i).moved(0, 0, a))
    return flat, show


@part(
    id='mini_gear_box',
    name='Mini gear box',
    cat='toys',
    sub='Flexi and fidgets',
    blurb='Turn the handle and five bright gears whirl in both directions. Pure mechanics to look at.',
    note='Put the gears on their posts and turn. Not for children under 3.',
    settings=[
        number('wide', 'Width', 84, 68, 130, 2, 'mm'),
        color('box', 'Box', CREAM),
        color('one', 'Large gears', TEAL),
        color('two', 'Small gears', RED),
        color('knob', 'Handle', MUSTARD),
    ],
    look={'tilt': 44, 'turn': 14},
    thin=0.08,
)
def mini_gear_box(p):
    k = p.wide / 84
    m = 2.0 * k
    # A large gear in the middle, and small ones in the corners around it.
    far = (14 + 10) * m / 2 + 0.25
    spots = [(0, 0, 14), *[(far * np.cos(a), far * np.sin(a), 10) for a in np.radians((45, 135, 225, 315))]]
    half = p.wide / 2
    post = 3.0 * k
    walls = rect(p.wide, p.wide, 9 * k)
    layers = [(walls, 0, 14, 'Box', {'top': 1, 'foot': 0.6}), (offset(walls, -2.4), 3, 99, None)]
    layers += [(move(circle(post + 2), x, y), 3, 3.8, 'Box') for x, y, _ in spots] + [
        (move(circle(post), x, y), 3, 13, 'Box', {'top': 0.5}) for x, y, _ in spots
    ]
    box = cake(layers, {'Box': p.box})
    show, flat = list(box), list(box)
    for i, (x, y, teeth) in enumerate(spots):
        name, tint = ('Large gears', p.one) if i == 0 else ('Small gears', p.two)
        r = teeth * m / 2
        holes = union(*[spin(move(circle(r * 0.17), r * 0.58), 72 * j) for j in range(5)])
        wheel = [
            (diff(gear(teeth, m, 0.2), circle(post + 0.3)), 0, 7, name, {'top': 0.5, 'foot': 0.4}),
            (holes, 4, 99, None),
        ]
        if i == 0:
            wheel.append((move(circle(2.6 * k), r * 0.62), 0, 16, 'Handle', {'top': 1.2}))
        one = cake(wheel, {name: tint, 'Handle': p.knob})
        a = np.arctan2(y, x)
        turn = 0 if i == 0 else np.degrees(a) + 180 + 180 / teeth + np.degrees(a) * 14 / teeth
        show += moved(turned(one, 'z', turn), x, y, 4)
        flat += moved(one, half + 22 * k + (i % 2) * 29 * k, (i // 2 - 1) * 31 * k)
    return flat, show


@part(
    id='wave_slider_board',
    moves=lambda p: p.tracks + 1,
    name='Wave slider board',
    cat='toys',
    sub='Fidgets',
    blurb='Three pucks glide along wavy tracks. Follow the curve with your thumb and breathe along.',
    note=NOTE,
    settings=[
        number('long', 'Length', 110, 90, 160, 5, 'mm'),
        number('tracks', 'Tracks', 3, 1, 4),
        color('board', 'Board', NIGHT),
        color('one', 'First puck', RED),
        color('two', 'Second puck', MUSTARD),
        color('three', 'Third puck', TEAL),
    ],
    look={'tilt': 46, 'turn': 16},
)
def wave_slider_board(p):
    high, r, apart = 8.0, 8.4, 25.0
    u = np.linspace(-p.long / 2 + 16, p.long / 2 - 16, 60)
    board = rect(p.long, p.tracks * apart + 12, 12)
    layers = [(board, 0, high, 'Board', {'top': 1.2, 'foot': 0.5})]
    names, tints = ('First puck', 'Second puck', 'Third puck'), (p.one, p.two, p.three)
    pucks = []
    for i in range(p.tracks):
        y = (i - (p.tracks - 1) / 2) * apart
        line = np.column_stack([u, y + 2.9 * np.sin((u - u[0]) * 2 * np.pi / 44)])
        layers += [(q[0], q[1], q[2], None) for q in groove(stroke(line, 2 * r), high)]
        x0, y0 = line[(8, 44, 26, 12)[i]]
        name = names[i % 3]
        pucks += groove(move(circle(r), x0, y0), high, name=name, slack=-GAP - 0.1)
        pucks += [
            (move(circle(r - 1.2), x0, y0), high, high + 2.6, name, {'top': 0.8}),
            (move(circle(r - 3.4), x0, y0), high + 1.4, high + 9, None),
        ]
    return cake(layers + pucks, {'Board': p.board, **dict(zip(names, tints))})


@part(
    id='popper_board',
    name='Popper board',
    cat='toys',
    sub='Fidgets',
    blurb='Rows of little domes to press through, then turn the board over and start again.',
    note="Print it in soft TPU filament: in hard plastic the domes don't pop. Not for children under 3.",
    settings=[
        number('rows', 'Rows', 4, 2, 6),
        number('across', 'Domes in a row', 5, 3, 7),
        number('size', 'Dome', 17, 14, 24, 1, 'mm'),
        color('board', 'Board', CREAM),
        color('one', 'First color', RED),
        color('two', 'Second color', MUSTARD),
        color('three', 'Third color', TEAL),
        color('four', 'Fourth color', LILAC),
    ],
    look={'tilt': 46, 'turn': 14},
    thin=0.6,
)
def popper_board(p):
    r, step = p.size / 2, p.size + 4
    w, h = p.across * step + 6, p.rows * step + 6
    spots = [
        ((i - (p.across - 1) / 2) * step, (j - (p.rows - 1) / 2) * step, j)
        for j in range(p.rows)
        for i in range(p.across)
    ]
    board = cake(
        [
            (rect(w, h, 10), 0, 3, 'Board', {'top': 0.8, 'foot': 0.4}),
            (union(*[move(circle(r - 0.3), x, y) for x, y, _ in spots]), 0, 9, None),
        ],
        {'Board': p.board},
    )
    a = np.linspace(0, np.pi / 2, 14)
    high = r * 0.78
    out = [(r * np.cos(q), 0.4 + high * np.sin(q)) for q in a]
    inn = [((r - 1) * np.cos(q), 0.4 + (high - 0.8) * np.sin(q)) for q in a[::-1]]
    line = [(r, 0), *out[:-1], (0, out[-1][1]), (0, inn[0][1]), *inn[1:], (r - 1, 0)]
    tints = (p.one, p.two, p.three, p.four)
    one = lathe('x', p.one, line, 40)
    for x, y, j in spots:
        board.append(one.named(f'Row color {j % 4 + 1}', tints[(p.rows - 1 - j) % 4]).moved(x, y))
    return merged(board)
