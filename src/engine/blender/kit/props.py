"""Things that lie in, on or next to a design in its picture, so that its purpose is clear at a glance. They
are never printed. For example, this design prints a pot, and its picture shows a plant in it:

return pot, pot + moved(succulent(24), 0, 0, 60)
"""

import numpy as np

from . import outline, work
from .cake import cake
from .place import around
from .solid import ball, lathe, loft, tube

SILVER = '#b9bec6'
GOLD = '#d6b25e'
LEAF = '#6fa04a'


def key_ring(x=0.0, y=0.0, z=0.0, radius=11.0):
    """A steel ring through a hole at this place. It lies towards -x."""
    a = np.linspace(0, 2 * np.pi, 49)[:-1]
    path = np.column_stack([x - radius + radius * np.cos(a), y + 0 * a, z + 3.4 * np.sin(a)])
    path[:, 1] = y + radius * 0.94 * np.sin(a)
    path[:, 2] = z + 3.2 * np.cos(a)
    return [tube('Ring', SILVER, path, 0.95, 14, closed=True)]


def leafy(long, wide, bend=0.0, color=LEAF):
    """One fleshy leaf that begins at (0, 0, 0), runs along x and rises by `bend` degrees."""
    t = np.linspace(0, 1, 12)
    w = wide / 2 * np.sin(np.pi * np.clip(t * 0.94 + 0.06, 0, 1) ** 1.25) ** 0.8 + 0.02
    a = np.linspace(0, 2 * np.pi, 13)[:-1]
    up = np.radians(bend) * (0.4 + t * 0.9)
    x, z = np.cumsum(np.cos(up)) * long / 12, np.cumsum(np.sin(up)) * long / 12
    rings = np.stack(
        [np.repeat(x[:, None], 12, 1), w[:, None] * np.cos(a), z[:, None] + 0.42 * w[:, None] * np.sin(a)], 2
    )
    return loft('Leaf', color, rings)


def succulent(radius=20.0, color=LEAF):
    """A rosette of leaves around (0, 0, 0)."""
    out = []
    for i, (count, long, bend) in enumerate(((8, 1, 22), (7, 0.82, 42), (6, 0.6, 62), (4, 0.4, 78))):
        leaf = leafy(radius * long, radius * 0.5 * (1 - i * 0.12), bend, color).moved(
            radius * 0.05, 0, i * radius * 0.05
        )
        out += around(leaf, count, 0, i * 25)
    return out


def leaves(high=40.0, color='#4f8f4d', count=9):
    """Long leaves that lean out of a pot."""
    out = []
    for i in range(count):
        lean = 84 - 34 * ((i * 7) % count) / count
        leaf = leafy(high * (0.75 + 0.25 * ((i * 5) % 3) / 2), high * 0.2, lean, color)
        out.append(leaf.turned('z', i * 137.5))
    return out


def soil(radius, z):
    return [lathe('Soil', '#4a3427', [(0, z - 2), (radius, z - 2), (radius, z), (0, z + 1.5)], 40)]


def tealight(x=0.0, y=0.0, z=0.0):
    """An LED tealight, 38 mm wide."""
    cup = lathe(
        'Tealight', '#f7f2e6', [(0, 0), (18.5, 0), (19, 0.5), (19, 15), (17.5, 15.8), (17, 13), (0, 13)], 48
    )
    flame = lathe('Flame', '#ffc95e', [(0, 12), (2.4, 13.4), (3.2, 16), (1.8, 20), (0, 24)], 20)
    flame.glow = 1.2
    return [cup.moved(x, y, z), flame.moved(x, y, z)]


def phone(wide=74.0, thick=8.2, high=152.0):
    """An upright phone with its screen to the front and its lower edge at z = 0. The screen shows a picture,
    because a blank phone looks like a slab."""
    view = outline.rect(wide - 5, high - 5, 8)
    hills = work.inter(
        work.union(
            work.move(outline.circle(wide * 0.7), -wide * 0.3, -high * 0.5),
            work.move(outline.circle(wide * 0.6), wide * 0.34, -high * 0.52),
        ),
        view,
    )
    sun = work.move(outline.circle(wide * 0.13), wide * 0.16, high * 0.22)
    layers = [
        (outline.rect(wide, high, 10), 0, thick, 'Phone', {'top': 1.4}),
        (view, thick - 0.4, thick + 0.2, 'Screen'),
    ]
    layers += [(hills, thick, thick + 0.4, 'Hills'), (sun, thick, thick + 0.4, 'Sun')]
    case = cake(layers, {'Phone': '#1d1f27', 'Screen': '#8fc1cf', 'Hills': '#4f8a72', 'Sun': '#f3d35a'})
    return [b.turned('x', 90).moved(0, thick / 2, high / 2) for b in case]


def pencil(color, at=(0, 0, 0), long=120.0, lean=0.0, turn=0.0):
    """A standing pencil with its point up. `lean`: by how many degrees it leans."""
    body = lathe('Pencil', color, [(0, 0), (4, 0), (4, long - 16), (0, long - 16)], 6)
    wood = lathe('Wood', '#e8c79a', [(0, long - 16), (4, long - 16), (1.2, long - 4), (0, long - 4)], 12)
    tip = lathe('Tip', '#2b2b2b', [(0, long - 4), (1.2, long - 4), (0, long)], 12)
    return [b.turned('y', lean).turned('z', turn).moved(*at) for b in (body, wood, tip)]


def cards(count=20, wide=63.5, high=88.0, color='#27336b'):
    """A deck of cards that lies flat."""
    return cake(
        [
            (outline.rect(wide, high, 3), 0, count * 0.31, 'Cards'),
            (outline.rect(wide - 8, high - 8, 2), count * 0.31 - 0.1, count * 0.31 + 0.1, 'Back'),
        ],
        {'Cards': '#f7f3ea', 'Back': color},
    )


def die(at=(0, 0, 0), color='#d8392b', size=16.0, turn=20.0):
    pips = [(-4, -4), (4, 4), (0, 0), (-4, 4), (4, -4)]
    layers = [(outline.rect(size, size, 2.4), 0, size, 'Die', {'top': 1.6})]
    body = cake(layers, {'Die': color})
    dots = [
        ball('Pip', '#f7f3ea', (x * size / 16, y * size / 16, size - 0.2), (1.5, 1.5, 0.5), 12)
        for x, y in pips
    ]
    front = [
        ball('Pip', '#f7f3ea', (x, -size / 2 + 0.2, size / 2 + x), (1.5, 0.5, 1.5), 12) for x in (-3.4, 3.4)
    ]
    side = [ball('Pip', '#f7f3ea', (size / 2 - 0.2, 0, size / 2), (0.5, 1.5, 1.5), 12)]
    return [b.turned('z', turn).moved(*at) for b in body + dots + front + side]


def pegboard(wide, high, y=0.0):
    """A pegboard behind the design. Its holes are 25.4 mm apart; one is at (0, y, 0)."""
    n, m = int(wide / 25.4 / 2), int(high / 25.4 / 2)
    holes = [
        c
        for i in range(-n, n + 1)
        for j in range(-m, m + 1)
        for c in outline.circle(3.2, 16)[:1]
        for c in [c + (i * 25.4, j * 25.4)]
    ]
    board = cake([(outline.rect(wide, high, 3), 0, 5, 'Board'), (holes, 0, 9, None)], {'Board': '#c99b66'})
    return [b.turned('x', 90).moved(0, y + 5, 0) for b in board]


def earring_hook(x=0.0, y=0.0, z=0.0):
    """A wire hook that lies flat. The hole of the earring that hangs from it is at (x, y); up is +y."""
    path = outline.curve([(0, -1.6), (1, -0.4), (0, 1.2), (-0.4, 8), (1.6, 13), (5.4, 14), (7.6, 10), (8, 2)])
    return [tube('Hook', GOLD, np.column_stack([path + (x, y), np.full(len(path), z)]), 0.45, 10)]


def pampas(high=150.0, count=5, spread=0.3, color='#e3cda6'):
    """Dried grass for a vase. Its stems meet at (0, 0, 0)."""
    out = []
    for i in range(count):
        a, lean = i * 2.4, spread * (0.35 + 0.65 * ((i * 0.618) % 1))
        long = high * (0.78 + 0.22 * ((i * 3) % count) / count)
        at = lambda t: (np.cos(a) * lean * long * t**1.6, np.sin(a) * lean * long * t**1.6, long * t)
        out.append(tube('Stem', '#b79a63', [at(t) for t in np.linspace(0, 0.75, 8)], 0.9, 8))
        out.append(
            tube(
                'Plume',
                color,
                [at(t) for t in np.linspace(0.6, 1, 9)],
                [high * 0.01, high * 0.035, high * 0.032, high * 0.02, 0.4],
                12,
            )
        )
    return out


def blooms(high=110.0, colors=('#eda08f', '#f3e8d3', '#e2a233'), count=5, spread=0.3, size=9.0):
    """Fresh round flowers with a few leaves. Their stems meet at (0, 0, 0)."""
    out = []
    for i in range(count):
        a, lean = i * 2.4 + 0.5, spread * (0.3 + 0.7 * ((i * 0.618) % 1))
        long = high * (1 - 0.25 * ((i * 2) % count) / count)
        tip = np.array((np.cos(a) * lean * long, np.sin(a) * lean * long, long))
        out.append(tube('Stem', '#5c8a4a', [(0, 0, 0), tip * (0.45, 0.45, 0.55), tip], 0.9, 8))
        petal = ball(
            'Petal', colors[i % len(colors)], (size * 0.55, 0, 0), (size * 0.5, size * 0.3, size * 0.2), 14
        ).turned('y', -18)
        head = around(petal, 8) + [
            ball('Middle', '#8a5a2c', (0, 0, 0.4), (size * 0.26, size * 0.26, size * 0.2), 14)
        ]
        out += [b.turned('x', 34).turned('z', 12 * i).moved(*tip) for b in head]
        out.append(
            leafy(size * 2, size * 0.7, 40, '#6f9c58').turned('z', np.degrees(a) + 40).moved(*(tip * 0.55))
        )
    return out


def lettuce(radius, z=0.0, color='#8cc152'):
    """A head of lettuce around (0, 0, z)."""
    out = []
    for i, (count, long, bend) in enumerate(((7, 1, 34), (6, 0.85, 54), (5, 0.62, 72))):
        leaf = leafy(radius * long * 1.25, radius * 0.85 * (1 - i * 0.1), bend, color if i % 2 else '#6fae45')
        ruffle = leaf.mapped(
            lambda q: (
                q
                + np.column_stack(
                    [
                        0 * q[:, 0],
                        0 * q[:, 0],
                        radius * 0.06 * np.sin(q[:, 1] / radius * 16) * np.abs(q[:, 1]) / radius * 3,
                    ]
                )
            )
        )
        out += around(ruffle, count, 0, i * 27)
    return [b.moved(0, 0, z) for b in out]
