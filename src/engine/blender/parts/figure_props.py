"""Everyday and magic things for a figure's hand."""

import numpy as np

from figure import solid
from figure.field import smooth_curve
from figure.tailor import rounded
from figure.rig import turn as rotation
from figure.wearer import check, choice, color, dark, factor, light, wear
from kit import work
from kit.outline import circle as disc
from kit.outline import rect, stroke
from kit.solid import slab
from parts.figure_shields import circle
from parts.figure_weapons import crystal, handle, pole

SIZE = factor('size', 'Size', 1.0, 0.6, 1.8)
GOLD = '#d8a93a'


def prop(id, name, tint, *settings, **k):
    k.setdefault('look', {'turn': 26})
    return wear(id, name, 'props', None, tint, *settings, kind='hold', **k)


def front(s, at=(0, 0, 0)):
    """Turns a shape that was drawn flat, with points of (x, up, thickness), so that it faces -y."""
    p, f = s
    return solid.outward((np.stack([p[:, 0], -p[:, 2], p[:, 1]], 1) + at, f))


@prop(
    'staff_magic',
    'Magic staff',
    '#7a5232',
    factor('length', 'Length', 1.0, 0.6, 1.3),
    color('gem', 'Gem', '#7fd6ff'),
)
def staff_magic(w, length, gem):
    z = 44 * length
    out = [w.hold(pole(-44 * length, z, 1.5, 0.45))]
    for t, far in ((0, 6.5), (2.1, 5.6), (4.2, 6.0)):
        d = np.array([np.cos(t), np.sin(t), 0])
        out.append(
            w.hold(
                solid.sweep(
                    [
                        (0, 0, z - 3),
                        d * far * 0.8 + (0, 0, z + 2),
                        d * far + (0, 0, z + 9),
                        d * far * 0.2 + (0, 0, z + 15),
                    ],
                    (1.5, 1.6, 1.2, 0.3),
                    10,
                    smooth=22,
                )
            )
        )
    out += [w.hold(crystal((0, 0, z - 1), 14, 4.0, flat=1.0), gem)]
    out.append(w.hold(handle(-5, 5, 1.85, 6), light(w.color, 0.35)))
    return out


@prop(
    'wand',
    'Wand',
    '#3a2f4a',
    SIZE,
    choice('tip', 'Tip', 'star', star='Star', ball='Ball'),
    color('glow', 'Tip color', '#ffd23f'),
)
def wand(w, size, tip, glow):
    s = size
    out = [
        w.hold(solid.sweep([(0, 0, -6), (0, 0, 6), (0, 0, 28 * s)], (1.5, 1.25, 0.9), 14)),
        w.hold(handle(-6.5, 4, 1.6, 3), light(w.color, 0.3)),
    ]
    if tip == 'star':
        t = np.linspace(0, 2 * np.pi, 10, endpoint=False)
        o = np.stack([np.sin(t), np.cos(t)], 1) * np.where(np.arange(10) % 2, 0.48, 1)[:, None] * 7 * s
        rows = [
            np.concatenate([o * u, np.full((10, 1), h)], 1)
            for u, h in ((0.15, -2.2), (1, -0.5), (1, 0.5), (0.15, 2.2))
        ]
        return [*out, w.hold(front(solid.grid(np.array(rows)), (0, 0, 31 * s)), glow)]
    return [*out, w.hold(solid.ball((0, 0, 30 * s), 3.6 * s, 20), glow)]


@prop('lantern', 'Lantern', '#4a4f5e', SIZE, color('light', 'Light', '#ffc94a'))
def lantern(w, size, **k):
    s = size
    a = np.linspace(0, np.pi, 17)
    hoop = np.stack([a * 0, 3.2 * np.cos(a), 3.6 * np.sin(a) - 3.6], 1) * (1, s, 1)
    z = -5.0 - 3 * s
    out = [
        w.hold(solid.sweep(np.concatenate([[(0, 3.4 * s, z)], hoop, [(0, -3.4 * s, z)]]), 0.75, 8)),
        w.hold(solid.sweep([(0, -4, 0), (0, 4, 0)], 1.4, 12), '#8a5a32'),
    ]
    prof = lambda *q: solid.moved(solid.lathe([(r * s, h * s) for r, h in q], 24), (0, 0, z))
    out.append(w.hold(prof((4.6, -1.6), (4.8, -0.8), (2.6, 1.4), (0.8, 2.0), (0.01, 2.0))))
    out.append(w.hold(prof((3.5, -12), (3.9, -7), (3.5, -1.4), (0.01, -1.4)), k['light']))
    out.append(w.hold(prof((5.0, -14.4), (5.0, -13), (4.2, -11.8), (0.01, -11.8))))
    for i in range(6):
        t = np.radians(60 * i + 30)
        d = np.array([np.cos(t), np.sin(t), 0]) * 4.2 * s
        out.append(w.hold(solid.sweep([d + (0, 0, z - 12.4 * s), d + (0, 0, z - 1 * s)], 0.65, 8)))
    return out


@prop(
    'coffee_cup',
    'Coffee cup',
    '#f4f1ea',
    SIZE,
    choice('kind', 'Cup', 'mug', mug='Mug', togo='To go'),
    color('accent', 'Accent', '#c8553d'),
    look={'turn': 74},
)
def coffee_cup(w, size, kind, accent):
    s = size
    if kind == 'togo':
        c = lambda *q: solid.moved(solid.lathe([(r * s, h * s) for r, h in q], 36), (0, -1.5 * s, 0))
        return [
            w.hold(c((3.1, -7.5), (4.2, 7), (0.01, 7))),
            w.hold(c((3.62, -3), (3.98, 3.0), (4.1, 3.0), (3.72, -3)), accent),
            w.hold(c((4.5, 6.8), (4.6, 8), (4.1, 8.4), (3.9, 9.4), (0.01, 9.4)), '#3a2f2b'),
        ]
    at = (0, -7.2 * s, 0)
    out = [
        w.hold(
            solid.moved(
                solid.lathe(
                    [
                        (4.6 * s, -6 * s),
                        (5.4 * s, -5 * s),
                        (5.6 * s, 6 * s),
                        (4.2 * s, 6 * s),
                        (4.1 * s, 4.2 * s),
                        (0.01, 4.2 * s),
                    ],
                    40,
                ),
                at,
            )
        )
    ]
    out.append(
        w.hold(
            solid.moved(solid.lathe([(4.4 * s, 2.4 * s), (4.4 * s, 4.6 * s), (0.01, 4.7 * s)], 32), at),
            '#5a3a22',
        )
    )
    out.append(
        w.hold(
            solid.sweep(
                [
                    (0, -2.6 * s, 4 * s),
                    (0, 2.2 * s, 3.8 * s),
                    (0, 2.9 * s, 0),
                    (0, 1.4 * s, -3.4 * s),
                    (0, -2.6 * s, -3.8 * s),
                ],
                1.15 * s**0.5,
                12,
                smooth=26,
            )
        )
    )
    t = np.linspace(0, 2 * np.pi, 40)
    heart = (
        np.stack(
            [16 * np.sin(t) ** 3, 13 * np.cos(t) - 5 * np.cos(2 * t) - 2 * np.cos(3 * t) - np.cos(4 * t)], 1
        )[:-1]
        / 6.4
        * s
    )
    p, f = solid.slab(heart, -1.0, 0.9, 0.3, (0, 0))
    y = -np.sqrt(np.maximum((5.5 * s) ** 2 - p[:, 0] ** 2, 1))
    # Turn the heart to the side that the hand doesn't hide.
    p = np.stack([p[:, 0], y - p[:, 2], p[:, 1] + 0.4 * s], 1) @ rotation((0, 0, 1), 62).T + at
    return [*out, w.hold(solid.outward((p, f)), accent)]


@prop('microphone', 'Microphone', '#33384a', SIZE, color('head', 'Head', '#c3cbd6'))
def microphone(w, size, head):
    s = size
    z = 8 * s
    out = [
        w.hold(solid.lathe([(1.3, -9), (1.6, -8), (1.9, 5), (2.5 * s**0.5, z)], 24)),
        w.hold(solid.ball((0, 0, z + 3.6 * s), 4.2 * s, 24), head),
    ]
    a = np.linspace(0, 2 * np.pi, 36, endpoint=False)
    for t in (-0.5, 0, 0.5):
        r, h = 4.25 * s * np.cos(t), 4.25 * s * np.sin(t)
        out.append(
            w.hold(
                solid.sweep(
                    np.stack([r * np.cos(a), r * np.sin(a), z + 3.6 * s + h + a * 0], 1),
                    max(0.5 * s, 0.45),
                    8,
                    closed=True,
                ),
                dark(head, 0.2),
            )
        )
    out.append(
        w.hold(
            solid.sweep(
                np.stack([2.9 * s * np.cos(a), 2.9 * s * np.sin(a), z + a * 0 + 0.5], 1),
                0.8 * s,
                8,
                closed=True,
            ),
            GOLD,
        )
    )
    return [*out, w.hold(solid.ball((0, -1.9, 2), (0.7, 0.6, 1.3), 10), '#d63a3a')]


@prop('game_controller', 'Game controller', '#3d4660', SIZE, color('buttons', 'Buttons', '#ff6b6b'))
def game_controller(w, size, buttons):
    s = size
    # The figure holds the controller by one of its grips.
    c = np.array([0, -6.5 * s, 3.0 * s])
    dark_, pale = dark(w.color, 0.45), light(w.color, 0.3)

    def face(region, low, high, tint=None, top=0.5):
        one = slab('pad', '', work.scale(region, s), low * s, high * s, top=top * s, foot=min(top, 0.8) * s)
        t = one.triangles()
        return w.hold(front((one.points, t[:, [0, 1, 2, 2]]), c), tint)

    grips = work.both(stroke([(8.4, 0.6), (10.2, -6.6)], [8, 5.4]))
    body = work.soften(work.union(work.move(rect(20, 9, 4.2), 0, 0.6), grips), 0, 2.4)
    out = [
        face(body, -2.2, 2.2, top=1.3),
        face(work.both(work.move(rect(5, 2.6, 1.2), 6.6, 4.2)), -1.2, 1.2, dark_),
        face(work.move(rect(4.4, 2, 0.6), 0, 2.6), 1.6, 2.5, pale, 0.2),
        face(
            work.move(work.union(rect(4.2, 1.5, 0.3), rect(1.5, 4.2, 0.3)), -7.4, 1.6), 1.6, 3.1, dark_, 0.2
        ),
    ]
    # A rod inside the fist keeps the controller attached when the figure is printed.
    out.append(w.hold(solid.sweep([(0, 0, -4), (0, 0, 2), (0, -5 * s, 3 * s)], 1.7, 12, smooth=10)))
    for x, y, tint in ((0, 1.8, buttons), (1.8, 0, '#ffd23f'), (-1.8, 0, '#5aa9e6'), (0, -1.8, '#4fd18b')):
        out.append(face(work.move(disc(1.05), 7.4 + x, 1.6 + y), 1.6, 3.1, tint, 0.3))
    for x in (-3.6, 3.6):
        out.append(face(work.move(disc(2.1), x, -1.5), 1.6, 2.6, pale, 0.2))
        out.append(face(work.move(disc(1.4), x, -1.5), 2, 4, dark_, 0.5))
    return out


@prop(
    'balloon',
    'Balloon',
    '#e5484d',
    SIZE,
    choice('shape', 'Shape', 'round', round='Round', heart='Heart'),
    factor('string', 'String', 1.0, 0.5, 1.5),
)
def balloon(w, size, shape, string):
    s = size
    z = 30 * string
    out = [
        w.hold(
            solid.sweep([(0, 0, -7), (0.6, 0, 0), (0, 1.2, z * 0.5), (0, 0, z)], 0.9, 10, smooth=26),
            '#f4f1ea',
        )
    ]
    if shape == 'heart':
        t = np.linspace(0, 2 * np.pi, 61)[:-1]
        o = (
            np.stack(
                [16 * np.sin(t) ** 3, 13 * np.cos(t) - 5 * np.cos(2 * t) - 2 * np.cos(3 * t) - np.cos(4 * t)],
                1,
            )
            * 0.86
            * s
        )
        u = np.linspace(0.04, 1, 9)
        h = 6.5 * s * np.sqrt(1 - u**2)
        rows = [np.concatenate([o * k, np.full((60, 1), -q)], 1) for k, q in zip(u, h)] + [
            np.concatenate([o * k, np.full((60, 1), q)], 1) for k, q in zip(u[-2::-1], h[-2::-1])
        ]
        return [*out, w.hold(front(solid.grid(np.array(rows)), (0, 0, z + 14 * s)))]
    prof = (
        smooth_curve([(0.9, 0), (2.2, 1.6), (8.4, 9), (11, 17), (9.4, 24.5), (4.6, 28.4), (0.01, 29.4)], 30)
        * s
    )
    out.append(w.hold(solid.moved(solid.lathe(np.maximum(prof, (0.01, 0)), 40), (0, 0, z))))
    out.append(
        w.hold(
            solid.moved(
                solid.lathe([(1.9 * s, -1.6 * s), (0.8 * s, 0.4 * s), (0.01, 0.6 * s)], 16), (0, 0, z)
            )
        )
    )
    return [
        *out,
        w.hold(
            solid.ball((-5 * s, -7.6 * s, z + 21 * s), (1.4 * s, 1.0 * s, 2.4 * s), 12), light(w.color, 0.65)
        ),
    ]


@prop(
    'book',
    'Book',
    '#8a2f4a',
    SIZE,
    choice('open', 'Book is', 'closed', closed='Closed', open='Open'),
    color('mark', 'Emblem', GOLD),
    look={'tilt': 32, 'turn': 40},
)
def book(w, size, mark, **k):
    s = size
    # The hand holds the book by its spine.
    if k['open'] == 'closed':
        c = np.array([0, -7.5 * s, 2 * s])
        b = lambda lo, hi: solid.box(c + np.array(lo) * s, c + np.array(hi) * s)
        out = [
            w.hold(b((-3.9, -7.4, -10.4), (-2.2, 8, 10.4))),
            w.hold(b((2.2, -7.4, -10.4), (3.9, 8, 10.4))),
            w.hold(solid.sweep([c + (0, 7.8 * s, -10 * s), c + (0, 7.8 * s, 10 * s)], 3.4 * s, 14)),
        ]
        out.append(w.hold(b((-2.7, -6.2, -9.2), (2.7, 7, 9.2)), '#f4ead2'))
        for x in (-1, 1):
            for z in (-1, 1):
                lo, hi = sorted((x * 2.2, x * 4.3)), sorted((z * 7.8, z * 10.8))
                out.append(w.hold(b((lo[0], -7.8, hi[0]), (lo[1], -4.8, hi[1])), mark))
        for x in (-1, 1):
            a = np.arange(10) * np.pi / 5 + np.pi / 2
            o = np.stack([np.cos(a), np.sin(a)], 1) * np.where(np.arange(10) % 2, 2.1, 4.6)[:, None] * s
            p, f = solid.slab(o, 0, 0.8, 0.2)
            out.append(
                w.hold(
                    solid.outward(
                        (np.stack([x * (p[:, 2] + 3.7 * s), p[:, 0] - 7.5 * s, p[:, 1] + 2 * s], 1), f)
                    ),
                    mark,
                )
            )
        return out
    out = []
    for x in (1, -1):
        u = np.linspace(0, 1, 9)
        bow = np.stack([x * u * 13 * s, -6.6 - 2.2 * np.sin(u * 2.4) * s + 5.0 * u * s, u * 0], 1)
        for thick, high, c, dy in ((1.2, 9.6, None, 0.0), (2.2, 8.8, '#f4ead2', -1.4)):
            top = (
                bow[:, None]
                + np.array([(0, dy * s, -high * s + 2), (0, dy * s, 0), (0, dy * s, high * s + 2)])[None]
            )
            if c:
                top[:, :, 0] *= 0.94
            out.append(w.hold(solid.sheet(top, np.full((9, 3), thick * s), up=(0, 1, 0)), c))
    out.append(w.hold(solid.sweep([(0, -5.6, -8 * s), (0, -5.6, 11 * s)], 1.5 * s, 10)))
    return [
        *out,
        w.hold(solid.sweep([(0, -4.6, -3), (0, 0, 0), (0, 0.6, 3)], 1.4, 10)),
        w.hold(
            solid.sweep(
                [(1.5 * s, -9.2 * s, 9 * s), (2 * s, -9.6 * s, -4 * s), (2.4 * s, -9.0 * s, -10 * s)],
                0.8 * s,
                8,
                smooth=12,
            ),
            mark,
        ),
    ]


@prop(
    'guitar',
    'Guitar',
    '#c0702f',
    SIZE,
    choice('kind', 'Kind', 'acoustic', acoustic='Acoustic', electric='Electric'),
    color('neck', 'Neck', '#4a2c1c'),
)
def guitar(w, size, kind, neck):
    s = size
    if kind == 'acoustic':
        pts = [(0, 10), (5.5, 9.6), (8, 5), (6.2, -0.5), (8.6, -5), (10.6, -11), (7.2, -17), (0, -18.6)]
    else:
        pts = [(0, 5), (3.0, 6), (5.5, 12), (8.6, 11), (7.4, 2), (9.4, -7), (9.0, -14), (0, -17)]
    o = smooth_curve(np.array([*pts, *[(-x, y) for x, y in pts[-2:0:-1]], pts[0]], float) * s, 91)[:-1]
    if kind == 'electric':
        o[:, 1] -= np.clip(-o[:, 0], 0, 20) * 0.22
    z = -21 * s
    deep = 5.6 if kind == 'acoustic' else 3.4
    put = lambda q: front(q, (0, 0.6 * s, z))
    body = solid.slab(o, -deep / 2 * s, deep / 2 * s, 0.9 * s, (0, -6 * s))
    out = [w.hold(put(body))]
    # The hand holds the neck of the guitar.
    out.append(w.hold(solid.sweep([(0, 0, z + 4 * s), (0, 0, 16 * s)], (1.55, 1.3), 12, up=(1, 0, 0)), neck))
    head = np.array([(-1.5, 0), (1.5, 0), (2.5, 7), (1.4, 8.6), (-1.4, 8.6), (-2.5, 7)]) * s
    out.append(w.hold(front(solid.slab(head, -0.9, 0.9, 0.3), (0, 0, 15 * s)), neck))
    face = deep / 2 * s
    out.append(
        w.hold(
            put(solid.moved(solid.slab(circle(3.0 * s, 32), face - 0.6, face + 0.6, 0.2), (0, -3 * s, 0))),
            '#2a1c18',
        )
    )
    out.append(
        w.hold(put(solid.slab(rounded(0, -11.5 * s, 7 * s, 1.8 * s, 0.5), face - 0.6, face + 1.2, 0.3)), neck)
    )
    for x in (-1.0, 0, 1.0):
        p = np.array(
            [
                (x * s, -(face + 0.9) + 0.6 * s, z - 11.5 * s),
                (x * 0.75 * s, -1.5, z + 10 * s),
                (x * 0.7, -1.5, 15 * s),
            ]
        )
        out.append(w.hold(solid.sweep(p, 0.5, 8), '#e8e4da'))
    for y in (2, 4.4, 6.8):
        for x in (1, -1):
            out.append(w.hold(solid.ball((x * 2.9 * s, 0, (15 + y) * s), 0.9 * s, 8), '#d8a93a'))
    return out


@prop(
    'potion',
    'Potion',
    '#7a4fd0',
    SIZE,
    choice('bottle', 'Bottle', 'round', round='Round', flask='Flask'),
    color('cork', 'Cork', '#b98a5a'),
)
def potion(w, size, bottle, cork):
    s = size
    if bottle == 'round':
        t = np.radians(np.linspace(-62, 70, 20))
        belly = np.stack([7.8 * np.cos(t), -6 + 7.8 * np.sin(t)], 1)
    else:
        belly = np.array([(7.2, -12.8), (7.6, -11.8), (7, -10), (3, 0.4)])
    foot, level = belly[0, 1], -4.2
    wall = lambda z: np.interp(z, belly[:, 1], belly[:, 0])
    # The part above the liquid is clear glass.
    below = belly[belly[:, 1] < level]
    full = np.array([(0.01, foot), *below, (wall(level), level), (0.01, level)])
    rest = belly[belly[:, 1] > level]
    empty = [(0.01, level - 0.4), (wall(level) - 0.3, level - 0.4), *(rest - (0.3, 0)), (2.3, 2.2), (2.3, 5)]
    lip = [(3.2, 5.2), (3.2, 6.4), (0.01, 6.4)]
    glass = light(w.color, 0.78)
    out = [
        w.hold(solid.lathe(full * s, 44), w.color),
        w.hold(solid.lathe(np.array([*empty, *lip]) * s, 44), glass),
        w.hold(solid.lathe(np.array([(1.9, 6), (2.4, 9.4), (2.0, 10), (0.01, 10)]) * s, 24), cork),
    ]
    a = np.linspace(0, 2 * np.pi, 28, endpoint=False)
    ring = np.stack([2.6 * s * np.cos(a), 2.6 * s * np.sin(a), a * 0 + 1.9 * s], 1)
    out.append(w.hold(solid.sweep(ring, 0.7 * s, 8, closed=True), GOLD))
    # Bubbles rise all around the glass.
    for turn_, z, r in (
        (-110, -9.6, 1.5),
        (-78, -7.2, 1.1),
        (-128, -6.4, 0.8),
        (-20, -8, 1.4),
        (-48, -10.4, 0.9),
        (70, -8, 1.4),
        (160, -9, 1.2),
    ):
        t, far = np.radians(turn_), wall(z) - 0.25 * r
        at = np.array([far * np.cos(t), far * np.sin(t), z]) * s
        out.append(w.hold(solid.ball(at, r * s, 12), light(w.color, 0.55)))
    return out


@prop(
    'flag',
    'Flag',
    '#d63a3a',
    SIZE,
    color('second', 'Second color', '#f4f1ea'),
    choice('pattern', 'Pattern', 'stripe', plain='Plain', stripe='Stripe', check='Finish'),
    check('ball', 'Ball on top'),
    look={'turn': 64},
)
def flag(w, size, second, pattern, ball):
    s = size
    z = 44
    out = [w.hold(pole(-24, z, 1.15), '#b98a5a')]
    m, n = 25, 13
    u, v = np.linspace(0, 1, m)[:, None], np.linspace(0, 1, n)[None]
    grid = lambda u, v: np.stack(
        [
            2.4 * np.sin(u * 8 + 1) * u * s + 0 * v,
            0.8 + u * 30 * s + 0 * v,
            z - 1.5 - v * 20 * s - 1.6 * u * s + 0.9 * np.sin(u * 6) * s,
        ],
        -1,
    )
    out.append(w.hold(solid.sheet(grid(u, v), np.full((m, n), 1.3))))
    patches = (
        [(0, 1, 0.34, 0.66)]
        if pattern == 'stripe'
        else [(i / 6, (i + 1) / 6, j / 4, (j + 1) / 4) for i in range(6) for j in range(4) if (i + j) % 2]
        if pattern == 'check'
        else []
    )
    for a, b, c, d in patches:
        q = grid(np.linspace(a, b, max(5, int(24 * (b - a))))[:, None], np.linspace(c, d, 5)[None])
        out.append(w.hold(solid.sheet(q, np.full(q.shape[:2], 2.1)), second))
    if ball:
        out.append(w.hold(solid.ball((0, 0, z + 1.2), 2.1, 14), GOLD))
    return out
