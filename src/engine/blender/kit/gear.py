"""Wall shelves with a back plate. For pictures only: the tools, devices and balls that a holder is made for.

rack = ledge('Rack', p.color, 200, 40, 60, holes)     # prints as it hangs: shelf at z = 0, wall at y = 0
"""

import numpy as np

from . import outline, work
from .cake import cake
from .cake import leaning as leaning_out
from .household import screw_holes, side
from .outline import arc, blob, circle, curve, polygon, rect
from .place import on_plate, stand, turned
from .props import SILVER
from .solid import ball, block, lathe, rod, tube

INK = '#23232b'


def ledge(name, tint, wide, deep, high, holes=(), thick=5.0, radius=10.0, cheeks=True):
    """A shelf in front of its own back plate, which has two screw holes. `holes`: region to cut through the
    shelf."""
    half = lambda w, h, r: work.inter(
        work.move(rect(w, h + 40, r), 0, -h / 2 + 20), work.move(rect(w, h), 0, -h / 2)
    )
    shelf = half(wide, deep, radius)
    back = work.diff(
        work.scale(half(wide, high, radius), 1, -1),
        screw_holes((-wide / 2 + 14, high - 12), (wide / 2 - 14, high - 12)),
    )
    out = cake(
        [
            (shelf, 0, thick, name, {'top': 0.8, 'foot': 0.6}),
            *([(holes, -1, 99, None)] if len(holes) else []),
        ],
        {name: tint},
    )
    out += stand(cake([(back, 0, 4, name, {'top': 1})], {name: tint}))
    if cheeks:
        brace = polygon(
            [(-0.5, 0.5), (-deep * 0.6, 0.5), (-deep * 0.6, thick), (-3.5, high * 0.62), (-0.5, high * 0.62)]
        )
        out += [b for s in (-1, 1) for b in side(name, tint, brace, 4, s * (wide / 2 - 2.2))]
    return out


def on_side(bodies):
    """Turns bodies from `side` so that they print lying on their drawn outline. The layers then follow its curves."""
    return on_plate(turned(bodies, 'y', 90))


def faced(bodies, y=0.0, z=0.0):
    """Stands up bodies that print face down. Their face then looks to the front and lies at `y`."""
    return [b.turned('x', -90).turned('y', 180).moved(0, y, z) for b in bodies]


def bores(wide, holes):
    """Returns flat layers (see cake.py) that cut round holes into a piece drawn from the side. Each hole is
    (at, radius, from, to, 'y' or 'z').

    'y': from front to back at height `at`; 'z': upwards at depth `at`. The hole is in the middle of the width. A sixth
    number moves it to the side.
    """
    layers = []
    for at, radius, low, high, way, *beside in holes:
        mid = wide / 2 + sum(beside)
        edges = np.linspace(-1.38, 1.38, 19) * radius
        for a, b in zip(edges, edges[1:]):
            # The hole is pointed at both ends, so that its ceiling prints well whichever way the piece lies.
            at_ = abs(a + b) / 2
            half = np.sqrt(radius**2 - at_**2) if at_ < radius * 0.7 else radius * 1.414 - at_
            cut = rect(high - low, 2 * half) if way == 'y' else rect(2 * half, high - low)
            to = ((low + high) / 2, at) if way == 'y' else (at, (low + high) / 2)
            layers.append((work.move(cut, *to), mid + a, mid + b, None))
    return layers


def bored(name, tint, region, wide, holes, x=0.0, slots=(), **how):
    """Like `side`, with holes as in `bores`. `slots`: more layers, for example to cut slots."""
    layers = [(region, 0, wide, name, how), *slots, *bores(wide, holes)]
    return [b.turned('x', 90).turned('z', 90).moved(x - wide / 2) for b in cake(layers, {name: tint})]


def front(name, tint, region, y, z, x=0.0, high=1.2, **how):
    """Letters or an emblem on an upright face."""
    return (
        stand(cake([(region, 0, high + 0.4, name, how)], {name: tint}), x, y + 0.4, z) if len(region) else []
    )


def rest(name, tint, region, thick, lean, y, z, **how):
    """A panel that leans back by `lean` degrees. It is drawn upwards from its lower edge, and its foot sinks
    into the base."""
    return [
        b.turned('x', -lean).moved(0, y, z)
        for b in stand(cake([(region, 0, thick, name, how)], {name: tint}))
    ]


def leaning(device, lean, y, z):
    """Leans a standing phone, tablet or console against a panel from `rest`."""
    return [b.turned('x', -lean).moved(0, y, z) for b in device]


TRIPOD_NUT = 11.3, 5.8
"""Room for the quarter-inch nut that a tripod screws into: width across its flats, and depth, in mm"""


def nut_slot(y=0.0):
    """The flat layers (see cake.py) of a slot for the nut of a tripod screw. The nut slides in from behind,
    and the screw pulls it tight from below. The floor is only 1.6 mm thick, because a tripod's screw stands
    out by just 4.5 to 5.5 mm."""
    flats, deep = TRIPOD_NUT
    z = 1.6
    way = work.union(outline.ngon(6, flats / 2 / np.cos(np.pi / 6)), work.move(rect(flats, 99), 0, 49.5))
    return [(work.move(way, 0, y), z, z + deep, None), (work.move(circle(3.4), 0, y), -99, z + 0.1, None)]


def fingers(name, tint, count=3, high=22.0, gap=3.3, nut=False):
    """The hinge of an action camera mount, standing at z = 0. The axis of its screw runs along x. `count`:
    number of fingers, 2 or 3. `nut`: makes room for an M5 nut in the outermost finger on the left."""
    eye = work.diff(
        work.union(work.move(circle(7.5), 0, high - 7.5), work.move(rect(15, high - 7), 0, (high - 8) / 2)),
        work.move(circle(2.6), 0, high - 7.5),
    )
    pitch = 3.0 + gap
    out = [b for i in range(nut, count) for b in side(name, tint, eye, 3.0, (i - (count - 1) / 2) * pitch)]
    if nut:
        z, far = high - 7.5, (count - 1) / 2 * pitch - 1.5
        room = work.move(outline.ngon(6, 4.75, False), 0, z)
        # The thicker part of the finger leans out from below, so that it needs no supports.
        above = lambda by: work.inter(eye, work.move(rect(99, 99), 0, z + 38.75 + by))
        outer = cake(
            [(eye, 0, 3, name), *leaning_out(above, 3, 6, name, 3), (room, 1.2, 99, None)], {name: tint}
        )
        out += [b.turned('x', 90).turned('z', 90).moved(far).mirrored() for b in outer]
    return out


# Everything below is only shown in pictures and never printed.


def placed(bodies, at, turn=0.0):
    return [b.turned('z', turn).moved(*at) for b in bodies]


def screwdriver(tint, at=(0, 0, 0), shaft=70.0, cap=INK):
    """A screwdriver that hangs point down. `at`: position of its collar."""
    return placed(
        [
            lathe(
                'Handle',
                tint,
                [(0, 0), (6, 0), (8.5, 4), (10, 16), (8.5, 26), (11, 48), (11, 68), (0, 68)],
                12,
            ),
            lathe('Cap', cap, [(0, 67), (11.2, 67), (11, 74), (8, 78), (0, 78)], 32),
            rod('Shaft', SILVER, (0, 0, -shaft), (0, 0, 2), 3),
        ],
        at,
    )


def bit(at, radius=3.0, long=60.0, tint=SILVER):
    """A twist drill that stands with its point up."""
    groove = lambda a, r, z: (
        r * (1 - 0.24 * np.clip(np.cos(2 * (a - z / radius * 0.55)), 0, 1) * (z > long * 0.3))
    )
    line = [(0, 0), (radius, 0), (radius, long - radius), (0.2, long), (0, long)]
    return placed([lathe('Bit', tint, line, 24, groove, 1.0)], at)


def battery(at, tint='#e2a233', turn=0.0):
    """The battery of a power tool, with its rails up."""
    return placed(
        [
            block('Battery', INK, 74, 112, 42, 8, top=4),
            block('Band', tint, 75, 30, 30, 6, (0, -30, 5)),
            block('Rail', '#4a4d58', 50, 76, 16, 3, (0, 6, 40), top=2),
            block('Contact', SILVER, 26, 20, 17, 1, (0, 30, 40)),
        ],
        at,
        turn,
    )


def spool(tint, at=(0, 0, 0), radius=100.0, wide=64.0):
    """A spool of filament with its axis along x and its lowest point at z = 0."""
    flange = lambda z: cake(
        [
            (
                work.diff(
                    circle(radius),
                    circle(27),
                    *[work.spin(work.move(circle(15), 58), 60 * i) for i in range(6)],
                ),
                z,
                z + 4,
                'Spool',
            )
        ],
        {'Spool': '#3c4050'},
    )
    wound = [
        (34, 4),
        (radius * 0.82, 4),
        *[(radius * 0.82 + 0.8 * (i % 2), 4 + (wide - 8) * i / 30) for i in range(31)],
        (34, wide - 4),
    ]
    all_ = flange(0) + flange(wide - 4) + [lathe('Filament', tint, wound, 80)]
    return [b.turned('y', 90).moved(-wide / 2, 0, radius).moved(*at) for b in all_]


def laptop(at=(0, 0, 0), wide=300.0, deep=205.0, lean=18.0, tint=SILVER):
    """An open laptop with its front edge towards -y."""
    base = cake(
        [
            (rect(wide, deep, 9), 0, 9, 'Laptop', {'top': 1.6, 'foot': 1.6}),
            (work.move(rect(wide - 36, deep * 0.42, 3), 0, deep * 0.16), 9, 9.6, 'Keys'),
            (work.move(rect(90, 50, 3), 0, -deep * 0.3), 9, 9.4, 'Pad'),
        ],
        {'Laptop': tint, 'Keys': INK, 'Pad': '#9da3ad'},
    )
    lid = cake(
        [
            (work.move(rect(wide, deep, 9), 0, deep / 2), 0, 6, 'Laptop', {'top': 1.2}),
            (work.move(rect(wide - 14, deep - 16, 4), 0, deep / 2), 6, 6.4, 'Screen'),
            (
                work.inter(
                    work.union(work.move(circle(95), -60, 0), work.move(circle(70), 70, 0)),
                    work.move(rect(wide - 14, deep - 16, 4), 0, deep / 2),
                ),
                6.4,
                6.6,
                'Hill',
            ),
        ],
        {'Laptop': tint, 'Screen': '#8fc1cf', 'Hill': '#4f8a72'},
    )
    return placed(base + [b.turned('x', 90 - lean).moved(0, deep / 2 - 1, 8) for b in lid], at)


def tablet(wide=250.0, high=175.0, thick=7.5, tint='#1d1f27'):
    """A standing tablet with its screen to the front."""
    inner = rect(wide - 16, high - 16, 5)
    hills = work.inter(
        work.union(
            work.move(circle(high * 0.5), -wide * 0.24, -high * 0.6),
            work.move(circle(high * 0.42), wide * 0.2, -high * 0.56),
        ),
        inner,
    )
    out = cake(
        [
            (rect(wide, high, 11), 0, thick, 'Tablet', {'top': 1.2}),
            (inner, thick - 0.4, thick + 0.2, 'Screen'),
            (hills, thick + 0.2, thick + 0.4, 'Hills'),
            (work.move(circle(high * 0.09), wide * 0.26, high * 0.24), thick + 0.2, thick + 0.4, 'Sun'),
        ],
        {'Tablet': tint, 'Screen': '#8fc1cf', 'Hills': '#4f8a72', 'Sun': '#f3d35a'},
    )
    return stand(out, 0, thick / 2, high / 2)


def controller(tint='#f3e8d3', accent=INK):
    """A game controller that lies face up, with its grips towards -y. It is about 155 mm wide."""
    body = work.both(
        blob(
            [
                (0, 36, 1),
                (30, 38),
                (56, 36),
                (70, 18),
                (78, -34),
                (68, -52),
                (54, -46),
                (38, -16),
                (16, -12),
                (0, -12, 1),
            ],
            8,
        )
    )
    dots = [
        (work.move(circle(4), 46 + x, 16 + y), 'Key' + str(i))
        for i, (x, y) in enumerate(((0, 9), (9, 0), (0, -9), (-9, 0)))
    ]
    colors = {
        'Pad': tint,
        'Dark': accent,
        'Key0': '#e2a233',
        'Key1': '#d8392b',
        'Key2': '#2f7d4f',
        'Key3': '#27336b',
    }
    cross = work.move(work.union(rect(22, 7, 1), rect(7, 22, 1)), -46, 16)
    out = cake(
        [
            (body, 0, 26, 'Pad', {'top': 9, 'foot': 7}),
            (cross, 26, 28, 'Dark'),
            *[(r, 26, 28.4, n) for r, n in dots],
        ],
        colors,
    )
    for s in (-1, 1):
        out.append(
            lathe(
                'Dark', accent, [(0, 24), (5, 24), (5, 31), (9, 32), (9, 34), (6, 33.4), (0, 33)], 32
            ).moved(s * 22, -2, 0)
        )
    return out


def headphones(tint='#23232b', accent='#d8392b'):
    """Headphones that hang by their band. The band's inner top is at (0, 0, 0), and the cups face left and
    right."""
    path = np.column_stack(
        [0.9 * arc(84, 200, -20, 40)[:, 0], 0 * np.arange(40), arc(84, 200, -20, 40)[:, 1] - 80]
    )
    out = [tube('Band', tint, path, 1, 16, section=rect(8, 26, 3), ends='flat')]
    for s in (-1, 1):
        cup = [
            lathe('Cup', tint, [(0, 0), (30, 0), (36, 4), (36, 14), (0, 14)], 48),
            lathe('Pad', '#4a4d58', [(16, 13), (34, 13), (36, 18), (30, 26), (18, 24)], 48),
            lathe('Ring', accent, [(0, -1), (20, -1), (20, 1), (0, 1)], 48),
        ]
        out += [b.scaled(1, 1.2, 1).turned('y', -s * 90).turned('x', 90).moved(s * 92, 0, -124) for b in cup]
    return out


def handheld(tint=INK, left='#1f7f80', right='#d8392b'):
    """A standing handheld game console of 240 x 102 x 14 mm, with its screen to the front."""
    end = lambda s: work.inter(rect(240, 102, 26), work.move(rect(36, 120), s * 102, 0))
    picture = rect(152, 86)
    hill = work.inter(work.union(work.move(circle(52), -40, -62), work.move(circle(44), 38, -58)), picture)
    dots = [work.move(circle(3), 102 + x, 18 + y) for x, y in ((0, 7), (7, 0), (0, -7), (-7, 0))] + [
        work.move(circle(3), -102 + x, -14 + y) for x, y in ((0, 7), (7, 0), (0, -7), (-7, 0))
    ]
    sticks = [work.move(circle(7.5), -102, 22), work.move(circle(7.5), 102, -16)]
    out = cake(
        [
            (rect(168, 102, 2), 0, 14, 'Console', {'top': 1}),
            (end(-1), 0, 14, 'Left', {'top': 2}),
            (end(1), 0, 14, 'Right', {'top': 2}),
            (picture, 13.6, 14.2, 'Screen'),
            (hill, 14.2, 14.5, 'Hill'),
            (work.union(*dots), 14, 15.4, 'Console'),
            (work.union(*sticks), 14, 20, 'Console', {'top': 2}),
        ],
        {'Console': tint, 'Left': left, 'Right': right, 'Screen': '#8fc1cf', 'Hill': '#8aa653'},
    )
    return stand(out, 0, 7, 51)


def strap(tint, path, wide=20.0, thick=1.8):
    """A flat band along a path drawn from the side, as (y, z) points. `wide`: its width along x."""
    return side('Strap', tint, outline.stroke(curve(path), thick), wide)


def seamed(tint, seam, radius, kind='basket'):
    """A ball that rests on (0, 0, 0), with its seams. `kind`: 'basket', 'tennis', 'soccer' or 'base'."""
    r = radius
    if kind == 'soccer':
        g = (1 + 5**0.5) / 2
        spots = np.array([(0, a, b * g) for a in (-1, 1) for b in (-1, 1)])
        spots = np.concatenate([np.roll(spots, i, 1) for i in range(3)]) / np.hypot(1, g)
        out = [ball('Ball', tint, (0, 0, 0), r, 48)]
        for q in spots:
            pitch, yaw = np.degrees(np.arccos(q[2])), np.degrees(np.arctan2(q[1], q[0]))
            patch = lathe(
                'Patch',
                seam,
                [
                    (0, r * 0.9),
                    (r * 0.36, r * 0.9),
                    (r * 0.36, r * 0.937),
                    (r * 0.18, r * 0.992),
                    (0, r * 1.01),
                ],
                5,
            )
            out.append(patch.turned('y', pitch).turned('z', yaw))
        return [b.turned('x', 20).moved(0, 0, r) for b in out]
    a = np.linspace(0, 2 * np.pi, 100, endpoint=False)
    out = [ball('Ball', tint, (0, 0, 0), r, 48)]
    if kind == 'basket':
        rings = [
            np.column_stack([np.cos(a), np.sin(a), 0 * a]),
            np.column_stack([0 * a, np.cos(a), np.sin(a)]),
        ]
        for s in (-1, 1):
            t = np.column_stack([s * (0.62 - 0.16 * np.cos(2 * a)), np.cos(a), np.sin(a)])
            t[:, 1:] *= np.sqrt(1 - t[:, :1] ** 2)
            rings.append(t)
    else:
        t = np.column_stack(
            [np.cos(a) + 0.36 * np.cos(3 * a), np.sin(a) - 0.36 * np.sin(3 * a), 1.2 * np.sin(2 * a)]
        )
        rings = [t / np.linalg.norm(t, axis=1)[:, None]]
    out += [tube('Seam', seam, q * r * 1.0, r * 0.024, 10, closed=True) for q in rings]
    return [b.turned('z', 25).turned('x', 18).moved(0, 0, r) for b in out]


def watch(strap_tint='#eda08f'):
    """A smart watch that lies on its back, with its strap open along y."""
    band = cake(
        [
            (
                work.union(work.move(rect(22, 92, 8), 0, 62), work.move(rect(22, 78, 8), 0, -56)),
                0,
                3,
                'Strap',
                {'top': 0.8},
            ),
            (rect(38, 44, 10), -1, 10, 'Watch', {'top': 3, 'foot': 2}),
            (rect(32, 38, 8), 10, 10.3, 'Screen'),
            (work.diff(circle(13), circle(10)), 10.3, 10.6, 'Ring'),
            (outline.stroke([(0, 7), (0, 0), (5, 3)], 1.8), 10.3, 10.7, 'Hands'),
        ],
        {'Strap': strap_tint, 'Watch': SILVER, 'Screen': INK, 'Ring': '#8fd06a', 'Hands': '#fbf8ef'},
    )
    return band


def action_camera(at=(0, 0, 0), tint='#3c4050'):
    body = stand(
        cake(
            [
                (rect(66, 48, 7), 0, 26, 'Camera', {'top': 3, 'foot': 3}),
                (work.move(rect(24, 24, 5), 16, 8), 26, 31, 'Lens', {'top': 1.5}),
                (work.move(circle(8), 16, 8), 31, 31.6, 'Glass'),
                (work.move(rect(24, 18, 2), -15, 6), 26, 26.4, 'Screen'),
            ],
            {'Camera': tint, 'Lens': INK, 'Glass': '#5779b8', 'Screen': '#8fc1cf'},
        ),
        0,
        13,
        24,
    )
    return placed(body, at)
