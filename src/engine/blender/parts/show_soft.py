"""Soft shapes and gears."""

import numpy as np
from kit import field as f
from kit.body import scrapless
from kit.cake import cake
from kit.colors import BLUSH, CREAM, GREEN, INK, MOSS, MUSTARD, NIGHT, RED, TEAL
from kit.garden import toadstool
from kit.keycap import TOP, keycap
from kit.outline import circle, curve, gear, ngon
from kit.place import moved
from kit.solid import ball, lathe, tube
from kit.work import diff, move, soften, spin, union

from .registry import part
from .settings import check, color, number


@part(
    id='snail_figure',
    name='Snail figure',
    cat='cottage',
    sub='Fairy and garden',
    blurb='A cheerful snail for the flower pot or the desk, with its house in a color of your own.',
    settings=[
        number('long', 'Length', 80, 50, 140, 5, 'mm'),
        color('shell', 'Shell', TEAL),
        color('line', 'Spiral', CREAM),
        color('body', 'Snail', MUSTARD),
    ],
    look={'tilt': 12, 'turn': 36},
)
def snail_figure(p):
    k = p.long / 80
    body = f.blend(
        4,
        f.egg((2, 0, 3), (36, 9.5, 6)),
        f.chain([(18, 0, 5), (28, 0, 9), (32, 0, 17), (33, 0, 24)], [6, 7, 6, 6]),
        f.egg((34, 0, 27), (8.4, 7.6, 7.6)),
    )
    out = [f.skin('Snail', p.body, f.above(body), (-36, -14, 0), (46, 14, 40), 0.8)]
    out.append(ball('Shell', p.shell, (-5, 0, 28), (25, 12, 25), 64))
    t = np.linspace(0, 1, 110)
    a, r = np.radians(-50) + 2 * np.pi * 2.6 * t, 21.5 * (1 - t) ** 0.85 + 1
    for s in (-1, 1):
        y = s * 12 * np.sqrt(1 - (r / 25) ** 2)
        path = np.column_stack([-5 + r * np.cos(a), y, 28 + r * np.sin(a)])
        out.append(tube('Spiral', p.line, path, [2, 1.3], 14))
        eye = (38.5, s * 4.6, 41)
        out.append(tube('Snail', p.body, curve([(36, s * 3, 31), (37.4, s * 3.6, 36), eye]), [1.9, 1.5], 14))
        out.append(ball('Eyes', INK, eye, 2.9))
        out.append(ball('Spiral', p.line, (eye[0] + 0.9, eye[1] - 1.9, eye[2] + 1.5), 0.8, 12))
        out.append(ball('Cheeks', BLUSH, (39.6, s * 5.1, 24.6), (2.1, 1.5, 1.6)))
    out.append(tube('Eyes', INK, curve([(41.2, -2.6, 25.2), (42.2, 0, 24), (41.2, 2.6, 25.2)]), 0.55, 10))
    return [b.scaled(k) for b in out]


@part(
    id='frog_on_mushroom',
    name='Frog on a mushroom',
    cat='cottage',
    sub='Mushrooms',
    blurb='A happy frog that rests on a toadstool. Sits on a shelf, in a planter or next to your keyboard.',
    note='Glue the cap on its stem.',
    settings=[
        number('high', 'Height', 85, 60, 140, 5, 'mm'),
        color('frog', 'Frog', '#6fb042'),
        color('cap', 'Mushroom', RED),
        color('stem', 'Stem and dots', CREAM),
        color('grass', 'Grass', GREEN),
    ],
    look={'tilt': 14, 'turn': 16},
)
def frog_on_mushroom(p):
    k = p.high / 85
    base = cake(
        [
            (
                soften(union(circle(24), move(circle(8), 21, -5), move(circle(7), -20, -9)), 0, 6),
                0,
                4,
                'Grass',
                {'top': 2, 'foot': 0.4},
            )
        ],
        {'Grass': p.grass},
    )
    stem = lathe(
        'Stem', p.stem, [(0, 3), *curve([(11, 3), (8, 12), (7.6, 22), (10, 33)], 6).tolist(), (0, 33)], 64
    )
    top = curve([(28, 30), (30, 32.5), (27, 39), (18, 46), (8, 49), (0, 49.6)], 10)
    # The cap of the mushroom has a hole for the stem. It prints lying on its flat underside.
    under = [(0, 33.2), (10.3, 33.2), (10.3, 29), (26.6, 29)]
    cap = lathe('Mushroom', p.cap, [*under, *top], 96)
    out = [*base, stem, cap]
    height = lambda r: np.interp(r, top[::-1, 0], top[::-1, 1])
    for i in range(8):
        r, size = (24.6, 4.4) if i % 2 else (26.6, 3.2)
        slope = np.degrees(np.arctan2(height(r - 1) - height(r + 1), 2))
        dot = ball('Stem', p.stem, (0, 0, 0), (size, size, 1.2), 24).turned('y', slope)
        out.append(dot.moved(r, 0, height(r)).turned('z', 45 * i + 20))
    head = f.blend(
        3,
        f.egg((0, -1, 69), (13, 10.6, 9)),
        f.egg((7, -2, 76), (5, 5, 5.2)),
        f.egg((-7, -2, 76), (5, 5, 5.2)),
    )
    torso = f.egg((0, 1.5, 56), (11, 10, 11))
    leg = f.blend(2, f.egg((11.4, 0, 51), (5.4, 9.4, 6)), f.egg((12.5, -10, 48.6), (5, 5.6, 2.4)))
    arm = f.blend(
        1.5,
        f.chain([(8, -5, 60), (8.4, -10, 55), (5.4, -12, 50)], [3.2, 2.6]),
        f.egg((5.2, -13, 49.2), (3.4, 3.4, 2)),
    )
    frog = f.blend(3, head, torso, f.mirrored(leg), f.mirrored(arm))
    low, high = (-20, -20, 42), (20, 14, 86)
    out.append(f.skin('Frog', p.frog, frog, low, high, 0.7))
    out.append(
        f.skin(
            'Belly',
            CREAM,
            f.patch(f.blend(3, torso, head), f.egg((0, -9, 56.5), (6.8, 6, 7.4))),
            low,
            high,
            0.6,
        )
    )
    for s in (-1, 1):
        out.append(ball('Eyes', INK, (s * 7.4, -6, 76.6), (2.9, 1.9, 3.1)))
        out.append(ball('Belly', CREAM, (s * 7.4 + 0.9, -7.5, 78), 0.85, 12))
        out.append(ball('Cheeks', BLUSH, (s * 9.4, -8.4, 67.4), (2.1, 1.2, 1.5)))
    mouth = curve([(-6, -9.6, 68), (-3, -11.2, 66.1), (0, -11.7, 65.5), (3, -11.2, 66.1), (6, -9.6, 68)])
    out.append(tube('Eyes', INK, mouth, 0.5, 10))
    foot = [*base, stem]
    return [b.scaled(k) for b in foot + moved(out[len(foot) :], 60, 0, -29)], [b.scaled(k) for b in out]


@part(
    id='toadstool_keycap',
    name='Toadstool keycap',
    cat='keyboard',
    sub='Keycaps',
    blurb='A tiny toadstool on a meadow for the escape key. Fits the common cross-shaped switches.',
    note='Print slowly with 0.1 mm layers and with supports inside; a resin printer makes it finer still.',
    settings=[
        number('high', 'Mushroom height', 12, 8, 14, 0.5, 'mm'),
        check('baby', 'A little one beside it', True),
        number('fit', 'Stem play', 0.1, 0, 0.25, 0.05, 'mm', hint='More when it sits too tight.'),
        color('cap', 'Mushroom', RED),
        color('stem', 'Stem and dots', CREAM),
        color('key', 'Key', MOSS),
    ],
    look={'tilt': 22, 'turn': 24},
    thin=0.05,
)
def toadstool_keycap(p):
    grown = lambda high, x, y: [
        b.scaled(high / 60).moved(x, y, TOP - 0.3) for b in toadstool(30, 60, p.cap, p.stem)
    ]
    tufts = [
        ball('Key', p.key, (x, y, 8), r, 16)
        for x, y, r in ((-4.4, -3.6, 1.2), (3.4, -4.4, 1), (-4.6, 3.8, 1.4), (4.4, 1.2, 1))
    ]
    little = scrapless(grown(p.high * 0.62, 3.6, -3.4)) if p.baby else []
    return (
        keycap('Key', p.key, p.fit)
        + grown(p.high, -1.4 if p.baby else 0, 1.4 if p.baby else 0)
        + little
        + tufts
    )


@part(
    id='print_in_place_planetary',
    moves=7,
    play=0.14,
    name='Print-in-place planetary',
    cat='learning',
    sub='STEM models',
    blurb='Five gears that turn inside a ring, printed in one go. Hold the ring, turn the middle and watch the planets travel.',
    note='Turn it gently the first time to free the gears. Not for children under 3.',
    settings=[
        number('wide', 'Width', 84, 64, 130, 2, 'mm'),
        number('high', 'Height', 11, 8, 18, 1, 'mm'),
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
        color('ring', 'Ring', NIGHT),
        color('planets', 'Planets', MUSTARD),
        color('sun', 'Sun', RED),
    ],
    look={'tilt': 48, 'turn': 14},
    thin=0.08,
)
def print_in_place_planetary(p):
    return planetary(p)


def planetary(p, sun=12, planet=9, count=5, hole=None):
    """Planetary gears. `hole`: region of an opening through the sun gear."""
    ring_teeth = sun + 2 * planet
    m = (p.wide - 9) / (ring_teeth + 2.6)

    floors = np.linspace(0, p.high, 9)

    def herringbone(name, color, region, teeth, way, grip=0):
        """A gear whose teeth lean one way in its lower half and the other way in its upper half, so that it
        can't slide out."""
        last = len(floors) - 2
        layers = [
            (
                region,
                floors[i],
                floors[i + 1],
                name,
                {'foot': grip} if i == 0 else {'top': grip} if i == last else {},
            )
            for i in range(last + 1)
        ]
        slope = way * 0.5 / (m * teeth / 2)

        def lean(q):
            a = slope * (p.high / 2 - np.abs(q[:, 2] - p.high / 2))
            c, s = np.cos(a), np.sin(a)
            return np.column_stack([c * q[:, 0] - s * q[:, 1], s * q[:, 0] + c * q[:, 1], q[:, 2]])

        return cake(layers, {name: color})[0].mapped(lean)

    r = p.wide / 2
    rim = soften(diff(circle(r), *[move(circle(3), *(a * (r + 1.2))) for a in ngon(20, 1)[0]]), 0.8, 0)
    out = [
        herringbone('Ring', p.ring, diff(rim, gear(ring_teeth, m, p.play, inner=True)), ring_teeth, -1),
        herringbone('Sun', p.sun, diff(gear(sun, m, p.play), hole or ngon(6, m * sun * 0.24)), sun, 1),
    ]
    far = m * (sun + planet) / 2
    holes = union(*[spin(move(circle(m * 0.9), m * planet * 0.19), 72 * j) for j in range(5)])
    wheel = herringbone('Planets', p.planets, diff(gear(planet, m, p.play), holes), planet, -1)
    for i in range(count):
        # A planet gear fits only at angles where its teeth mesh with both the sun and the ring.
        a = 360 / (sun + ring_teeth) * round(i * (sun + ring_teeth) / count)
        own = 180 + 180 / planet + a * sun / planet
        out.append(wheel.turned('z', own).moved(far).turned('z', a))
    return out
