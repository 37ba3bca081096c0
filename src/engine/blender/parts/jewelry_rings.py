"""Finger rings and bracelets."""

import numpy as np
from kit.cake import cake
from kit.colors import BLUSH, CREAM, MUSTARD, NIGHT, RED, TEAL
from kit.outline import circle, ngon, polygon, rect, scatter, voronoi
from kit.place import moved, row, wrapped
from kit.solid import ball, lathe
from kit.text import singly, text
from kit.work import inter, move, offset, scale, soften, spin, union

from .registry import part
from .settings import color, number, select
from .settings import text as words


@part(
    id='stacking_ring_trio',
    name='Stacking ring trio',
    cat='wearables',
    sub='Rings and bracelets',
    blurb='Twisted, beaded and faceted: three slim rings to wear together or on three fingers.',
    note='Print at 0.12 mm layers with the seam hidden at the back. Resin makes them shine.',
    settings=[
        number(
            'finger',
            'Inner width',
            17.3,
            14,
            23,
            0.1,
            'mm',
            hint='US sizes: 6 = 16.5, 7 = 17.3, 8 = 18.2, 9 = 19, 10 = 19.8.',
        ),
        number('high', 'Ring height', 4, 2.6, 7, 0.2, 'mm'),
        color('one', 'Twisted', MUSTARD),
        color('two', 'Beaded', BLUSH),
        color('three', 'Faceted', TEAL),
    ],
    look={'tilt': 28, 'turn': 16},
)
def stacking_ring_trio(p):
    r, h = p.finger / 2, p.high
    profile = [(r, 0), (r + 1.7, 0, 1), (r + 1.7, h, 1), (r, h)]
    weigh = [(q[0], q[1], q[2] if len(q) > 2 else 0) for q in profile]
    rope = lathe(
        'Twisted',
        p.one,
        weigh,
        192,
        lambda a, q, z: q + 0.75 * np.abs(np.sin(a * 9 + z * 1.5 / h * 2)) - 0.2,
        0.4,
    )
    n = int(2 * np.pi * (r + 1.4) / 3)
    beads = [lathe('Beaded', p.two, [(r, 0), (r + 1.3, 0), (r + 1.3, h), (r, h)], 96)] + [
        ball('Beaded', p.two, (r + 1.5, 0, h / 2), (1.35, 1.35, h / 2), 16).turned('z', 360 * i / n)
        for i in range(n)
    ]

    def cut(a, q, z):
        m = 14
        a = (a + np.where(z > h / 2, 0, np.pi / m)) % (2 * np.pi / m) - np.pi / m
        return q * np.cos(np.pi / m) / np.cos(a) + 0.5

    gem = lathe(
        'Faceted',
        p.three,
        [(r, 0, 0), (r + 1.3, 0, 1), (r + 2, h / 2, 1), (r + 1.3, h, 1), (r, h, 0)],
        168,
        cut,
        0.5,
    )
    sets = [[rope], beads, [gem]]
    # For the picture: the rings on a cone, as on a dressing table.
    cone = [
        lathe('Cone', CREAM, [(0, 0), (r - 0.6, 0), (r - 1, 5 * h), (2.4, 48), (0, 49)], 64),
        lathe('Dish', NIGHT, [(0, -4), (r + 9, -4), (r + 13, -0.5), (r + 12, 0.4), (r + 8, -1), (0, -1)], 72),
    ]
    shown = [b.turned('z', 40 * i).moved(0, 0, 1 + i * (h + 2.4)) for i, one in enumerate(sets) for b in one]
    return row(sets, 5), shown + cone


@part(
    id='elastic_link_bracelet',
    name='Elastic link bracelet',
    cat='wearables',
    sub='Rings and bracelets',
    blurb='Little tiles on two elastic cords: a bracelet in any size and color, with letters if you like.',
    note='Use 1 mm elastic cord. Not for children under 3.',
    settings=[
        words('text', 'Letters', 'LOVE', 10),
        number('wrist', 'Wrist', 165, 130, 220, 5, 'mm'),
        number('high', 'Tile height', 14, 11, 22, 1, 'mm'),
        color('one', 'Tiles', TEAL),
        color('two', 'Second tiles', CREAM),
        color('ink', 'Letters', RED),
    ],
    look={'tilt': 34, 'turn': 0},
)
def elastic_link_bracelet(p):
    w, h, t = 10.0, p.high, 5.4
    r = (p.wrist + 14) / 2 / np.pi
    n = round(2 * np.pi * r / (w + 0.6))
    letters = singly(p.text.replace(' ', ''))[:n]
    start = (n - len(letters)) // 2
    flat, up = [], []
    # The elastic cords run through two tunnels in each tile. Above each tunnel, the tile bridges only 2 mm.
    section = soften(rect(w, h), 1.6, 0)
    tunnels = union(*[move(rect(w + 4, 1.8), 0, s * h * 0.28) for s in (-1, 1)])
    for i in range(n):
        c = letters[i - start] if start <= i < start + len(letters) else ''
        name, tint = ('Tiles', p.one) if i % 2 or c else ('Second', p.two)
        name, tint = ('Second', p.two) if c else (name, tint)
        art = (
            text(c, h * 0.5, 'luckiest-guy', fit=(w * 0.74, h * 0.56))
            if c
            else ngon(4, 2.4, False)
            if i % 2
            else []
        )
        one = cake(
            [
                (section, 0, t, name, {'top': 1.1, 'foot': 0.4}),
                (tunnels, 1.6, 3.4, None),
                (art, t, t + 0.9, 'Letters'),
            ],
            {name: tint, 'Letters': p.ink},
        )
        flat += moved(one, (i % 5) * (w + 4), -(i // 5) * (h + 4))
        # For the picture: the bracelet stands in a circle, with its letters in front.
        a = -90 + (i - start - (len(letters) - 1) / 2) * 360 / n
        up += [b.turned('x', 90).moved(0, -r + 1.5, h / 2).turned('z', a + 90) for b in one]
    return flat, up


@part(
    id='lattice_cuff_bracelet',
    name='Lattice cuff bracelet',
    cat='wearables',
    sub='Rings and bracelets',
    blurb='An open net of leaves or cells around your wrist. Springs on from the side.',
    note='PETG or TPU stays springy. Bend PLA gently after a minute in warm water.',
    settings=[
        number('wrist', 'Inner width', 60, 48, 78, 1, 'mm'),
        number('high', 'Cuff height', 34, 18, 60, 1, 'mm'),
        select(
            'net', 'Pattern', 'cells', {'cells': 'Organic cells', 'leaves': 'Leaves', 'diamonds': 'Diamonds'}
        ),
        color('cuff', 'Cuff', RED),
    ],
    look={'tilt': 26, 'turn': 26},
)
def lattice_cuff_bracelet(p):
    r, h, t = p.wrist / 2, p.high, 2.6
    long = 2 * np.pi * r * 0.8
    band = rect(long, h, h * 0.34)
    inside = offset(band, -2.6)
    if p.net == 'cells':
        holes = voronoi(scatter(band, 9, seed=5), inside, 2.2, 1.2)
    elif p.net == 'diamonds':
        a = 10.0
        holes = inter(
            union(
                *[
                    move(
                        polygon([(0, a * 0.62), (a * 0.4, 0), (0, -a * 0.62), (-a * 0.4, 0)]),
                        i * a / 2 * 1.12,
                        (j + (i % 2) / 2) * a * 1.55,
                    )
                    for i in range(int(-long / a), int(long / a) + 1)
                    for j in range(-3, 4)
                ]
            ),
            inside,
        )
    else:
        # Two rows of leaves that meet at a stem. Each leaf is as high as its row.
        row_ = h / 2 - 3.8
        wide, bow = row_ * 0.5, row_ * 0.85
        leaf = spin(inter(move(circle(bow), bow - wide / 2), move(circle(bow), wide / 2 - bow)), -32)
        apart = (wide + 2.2) / np.cos(np.radians(32))
        some = [move(leaf, i * apart, h / 4 - 0.7) for i in range(-int(long / apart), int(long / apart) + 1)]
        holes = inter(union(*some, *[scale(one, 1, -1) for one in some]), inside)
    holes = soften(holes, 0.5, 0)
    return wrapped(
        [(band, 0, t, 'Cuff', {'top': 0.8}), (holes, -2, 9, None)], {'Cuff': p.cuff}, r, h / 2, 1.2
    )
