"""Shared shapes for household parts: pieces drawn from the side, clips, tags that print face down. For
pictures only: mugs, bottles, towels and the like.

rail = side('Rail', p.color, polygon([(0, 0), (20, 0), (20, 5)]), 120)     # x to the back, y up, 120 mm wide
clip = c_clip(4, 2)                                                        # an outline that snaps around an 8 mm bar
"""

import numpy as np

from . import outline, work
from .cake import cake, sunk
from .place import stand
from .props import SILVER
from .solid import ball, lathe, tube

GLASS = '#cfdcda'


def side(name, color, region, wide, x=0.0, **how):
    """Extrudes a region drawn from the side (x to the back, y up) along x. `x`: middle of the piece."""
    return [
        b.turned('x', 90).turned('z', 90).moved(x - wide / 2)
        for b in cake([(region, 0, wide, name, how)], {name: color})
    ]


def c_clip(radius, wall=2.4, gap=100.0, at=90.0):
    """A ring with soft lips that is open by `gap` degrees. `at`: direction of the opening in degrees."""
    ring = work.diff(
        outline.circle(radius + wall),
        outline.circle(radius),
        outline.pie(radius * 3 + wall, at - gap / 2, at + gap / 2),
    )
    return work.soften(ring, wall * 0.4, 0)


def over_door(door, front, back, thick=5.0, top=2.4):
    """The side view of a hook that hangs over a door. The door is behind x = 0 and below y = 0. `front` and
    `back`: how far the hook reaches down on each side. Its top is thin, because otherwise the door wouldn't
    shut."""
    legs = [(-thick, 0, -front), (door, door + thick, -back), (-thick, door + thick, 0)]
    return work.union(*[outline.polygon([(a, low), (b, low), (b, top), (a, top)]) for a, b, low in legs])


def face_down(plate, art, thick, colors, **how):
    """A tag that prints lying on its picture, which is recessed into its face (see `sunk`). `colors`: first
    the plate's name and color, then the picture's."""
    (a, tint), (b, art_tint) = colors.items()
    return cake(
        [
            (work.mirror(plate), 0, thick, a, how),
            *(sunk(work.mirror(work.inter(art, plate)), b) if art else []),
        ],
        {a: tint, b: art_tint},
    )


def screw_holes(*spots, radius=2.2):
    return work.union(*[work.move(outline.circle(radius), x, y) for x, y in spots])


# Everything below is only shown in pictures and never printed.


def glass(radius, high, tint=GLASS, foot=None, name='Glass'):
    foot = foot or radius * 0.8
    return [
        lathe(name, tint, [(0, 0), (foot, 0), (radius, high), (radius - 2, high), (foot - 2, 3), (0, 3)], 64)
    ]


def drink(radius, z, tint='#8b5a34'):
    return [lathe('Drink', tint, [(0, z - 1), (radius, z - 1), (radius, z), (0, z)], 48)]


def mug(color, radius=40.0, high=92.0, filling='#5a3420'):
    """A standing mug with its handle towards +x."""
    body = lathe(
        'Mug',
        color,
        [
            (0, 0),
            (radius - 3, 0),
            (radius, 3),
            (radius, high - 1),
            (radius - 1.5, high),
            (radius - 4, high - 1),
            (radius - 4, 5),
            (0, 5),
        ],
        72,
    )
    path = outline.curve(
        [
            (radius - 2, 0, high * 0.8),
            (radius + 22, 0, high * 0.76),
            (radius + 24, 0, high * 0.36),
            (radius - 2, 0, high * 0.24),
        ],
        10,
    )
    return [body, tube('Mug', color, path, 5), *(drink(radius - 4, high * 0.88, filling) if filling else [])]


def bottle(color, radius=33.0, high=200.0, cap='#e2a233', label=None):
    r, h = radius, high
    line = [
        (0, 0),
        (r - 2, 0),
        (r, 2),
        *outline.curve(
            [(r, h * 0.55), (r * 0.9, h * 0.68), (r * 0.42, h * 0.8), (r * 0.36, h * 0.95)], 8
        ).tolist(),
        (0, h * 0.95),
    ]
    out = [
        lathe('Bottle', color, line, 56),
        lathe('Cap', cap, [(0, h * 0.94), (r * 0.46, h * 0.94), (r * 0.46, h), (0, h)], 40),
    ]
    return out + (
        [
            lathe(
                'Label',
                label,
                [(r - 1, h * 0.14), (r + 0.5, h * 0.14), (r + 0.5, h * 0.46), (r - 1, h * 0.46)],
                56,
            )
        ]
        if label
        else []
    )


def tin(color, radius=33.0, high=110.0):
    """A standing can."""
    r, h = radius, high
    return [
        lathe('Can', color, [(0, 3), (r, 3), (r, h - 3), (0, h - 3)], 56),
        lathe('Rim', SILVER, [(0, 0), (r - 2, 0), (r + 0.8, 2), (r + 0.8, 4), (0, 4)], 56),
        lathe(
            'Rim',
            SILVER,
            [(0, h - 4), (r + 0.8, h - 4), (r + 0.8, h - 1.4), (r - 1, h), (r - 2, h - 2), (0, h - 2)],
            56,
        ),
    ]


def spoon(long=180.0, wide=38.0, color='#c99b66', thick=4.0):
    """A spoon that lies along x, with its bowl at the left end."""
    bowl = work.move(outline.circle(wide * 0.7, squash=0.7), wide * 0.7)
    region = work.soften(work.union(bowl, outline.stroke([(wide, 0), (long, 0)], [6, 10])), 0, 8)
    return cake(
        [(region, 0, thick, 'Spoon', {'top': 1.5}), (work.offset(bowl, -3), thick * 0.5, 9, None)],
        {'Spoon': color},
    )


def cloth(wide, high, color, stripe=None):
    """A towel that hangs from a bar along x through (0, 0, 0)."""
    fold = work.soften(outline.stroke([(-6, -high), (-6, -2), (0, 5), (6, -2), (6, -high * 0.8)], 2), 0.4)
    out = side('Towel', color, fold, wide)
    if stripe:
        out += [
            b.moved(0, -7.3, -high + k)
            for k in (14, 22)
            for b in stand(cake([(outline.rect(wide, 4), 0, 0.6, 'Stripe')], {'Stripe': stripe}))
        ]
    return out


def yarn(color, radius=34.0):
    """A ball of wool that rests on (0, 0, 0)."""
    out = [ball('Yarn', color, (0, 0, radius), radius * 0.95)]
    a = np.linspace(0, 2 * np.pi, 40, endpoint=False)
    for k in range(11):
        r = radius * 0.97
        off = (k % 4 - 1.5) * radius * 0.2
        s = np.sqrt(r * r - off * off)
        strand = tube(
            'Yarn',
            color,
            np.column_stack([s * np.cos(a), s * np.sin(a), 0 * a + off]),
            radius * 0.075,
            8,
            closed=True,
        )
        out.append(strand.turned('x', 40 + 47 * (k // 4)).turned('z', 73 * (k // 4)).moved(0, 0, radius))
    return out


def thread_spool(color, at=(0, 0, 0), high=32.0, radius=11.0):
    h, r = high, radius
    parts = [
        lathe(
            'Spool',
            '#f3e8d3',
            [(2.8, 0), (r, 0), (r, 2.4), (r * 0.5, 5), (r * 0.5, h - 5), (r, h - 2.4), (r, h), (2.8, h)],
            32,
        )
    ]
    wound = [
        (0, 4),
        *[(r * 0.86 + 0.4 * np.cos(k * np.pi), z) for k, z in enumerate(np.linspace(4, h - 4, 22))],
        (0, h - 4),
    ]
    parts.append(lathe('Thread', color, [(max(3, q), z) for q, z in wound], 32))
    return [b.moved(*at) for b in parts]


def ring_prop(x=0.0, y=0.0, z=0.0, radius=9.5, stone='#7fb6d6', turn=0.0):
    """A finger ring that lies flat, with its stone to the front."""
    a = np.linspace(0, 2 * np.pi, 48, endpoint=False)
    out = [
        tube(
            'Gold',
            '#d9b04f',
            np.column_stack([radius * np.cos(a), radius * np.sin(a), 0 * a]),
            1.1,
            12,
            closed=True,
        ),
        ball('Stone', stone, (0, -radius - 1.4, 0), 2.6, 12),
    ]
    return [b.turned('z', turn).moved(x, y, z + 1.2) for b in out]
