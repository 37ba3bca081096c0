"""Lamps that enclose their light: photo lanterns, shades, toadstools, clouds and signs."""

from dataclasses import replace

import numpy as np
from kit import field as f
from kit.cake import cake
from kit.colors import BLUSH, CREAM, GREY, MOSS, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.garden import blossom, cap, grass
from kit.outline import arc, circle, curve, ngon, polygon, rect, star, stroke
from kit.outlines import shape
from kit.photo import dimmed, litho_panel, litho_sheet, litho_tube
from kit.photo import photo as picture
from kit.place import lit, moved, on_plate, scaled, stand, stick, turned, wrapped
from kit.plane import finer
from kit.solid import ball, facets, lathe, tube
from kit.text import propped, text
from kit.work import box, diff, inter, move, offset, ring, size, soften, spin, tied, union

from .registry import part
from .settings import check, color, font, number, photo, select
from .settings import text as words

WHITE = '#f4f1ea'
NOTE = 'LED only, never a candle. Print the picture in white, 100 % infill, 0.12 mm layers.'
LED = 'LED only, never a candle.'
DARK = {'dark': True, 'tilt': 12, 'turn': 0}


def plinth(r, tint, high=14, room=20.0):
    """A round base for an LED tealight. The shade with radius r stands around its collar."""
    return lathe(
        'Base',
        tint,
        [
            (0, 0),
            (r + 7, 0),
            (r + 8, 1),
            (r + 8, high - 5),
            (r + 5, high),
            (r - 0.4, high),
            (r - 0.4, high + 4),
            (r - 3, high + 4),
            (min(room, r - 4), 3),
            (0, 3),
        ],
        96,
    )


@part(
    id='litho_moon_lamp',
    name='Photo moon lamp',
    cat='litho',
    sub='Lamps',
    note=NOTE + ' Print the moon with supports.',
    look=DARK,
    blurb='A full moon with craters, and your photo among them as soon as it glows.',
    settings=[
        photo(),
        number('wide', 'Width', 120, 80, 180, 5, 'mm'),
        select('show', 'Moon', 'photo', {'photo': 'With photo', 'moon': 'Only craters'}),
        color('moon', 'Moon', WHITE),
        color('stand', 'Stand', WOOD),
    ],
)
def litho_moon_lamp(p):
    r = p.wide / 2 - 3
    see = picture(p.photo, 1)
    rng = np.random.default_rng(8)
    holes = rng.normal(size=(46, 3))
    holes /= np.linalg.norm(holes, axis=1)[:, None]
    deep = rng.uniform(0.06, 0.2, 46)
    seas = f.rough(lambda q: np.zeros(len(q)), 1, 0.8, 3)
    # The opening lets an LED tealight through, however small the moon is.
    low = -np.pi / 2 + max(0.42, np.arcsin(23.2 / r))

    def light(u, v):
        a, b = u * 2 * np.pi - np.pi * 1.5, low + v * (np.pi / 2 - 0.02 - low)
        q = np.stack([np.cos(a) * np.cos(b), np.sin(a) * np.cos(b), np.sin(b)], -1)
        flat = q.reshape(-1, 3)
        out = 0.76 + 0.22 * seas(flat)
        for c, s in zip(holes, deep):
            d = np.linalg.norm(flat - c, axis=1) / s
            out -= 0.22 * (d < 0.8) - 0.16 * np.exp(-(((d - 1) / 0.16) ** 2))
        out = np.clip(out.reshape(u.shape), 0.1, 1)
        if p.show == 'moon':
            return out
        x, z = q[..., 0] / 0.78, q[..., 2] / 0.78
        inside = np.clip((1 - np.hypot(x, z)) / 0.22, 0, 1) * (q[..., 1] < 0)
        return out * (1 - inside) + see(x / 2 + 0.5, z / 2 + 0.5) * inside

    def place(x, y, out):
        a, b = x / (2 * np.pi * r) * 2 * np.pi - np.pi * 1.5, low + y / (np.pi * r) * (np.pi / 2 - 0.02 - low)
        q = r + out
        return np.stack([q * np.cos(a) * np.cos(b), q * np.sin(a) * np.cos(b), q * np.sin(b)], 2)

    moon = litho_sheet('Moon', p.moon, light, 2 * np.pi * r, np.pi * r, place, 0.7, closed=True)
    moon = moon.moved(0, 0, -moon.points[:, 2].min())
    neck = r * np.cos(low)
    foot = lathe(
        'Stand',
        p.stand,
        [
            (0, 0),
            (neck + 12, 0),
            (neck + 13, 1.4),
            (neck + 8, 10),
            (neck + 7, 15),
            (neck + 4.4, 15),
            (neck + 1.6, 11),
            (neck - 3, 11),
            (neck - 3, 3),
            (0, 3),
        ],
        96,
    )
    return dimmed([moon]) + [foot.moved(p.wide / 2 + neck + 22)], [moon.moved(0, 0, 11), foot]


@part(
    id='litho_cube_lamp',
    name='Photo cube lamp',
    cat='litho',
    sub='Lamps',
    note=NOTE + ' The pictures need a brim.',
    look={'dark': True, 'tilt': 20, 'turn': 34},
    blurb='Four photos on four sides: a cube of light that you turn to the memory of the day.',
    settings=[
        photo(),
        photo('second', 'Second photo'),
        photo('third', 'Third photo'),
        photo('fourth', 'Fourth photo'),
        number('wide', 'Width', 90, 70, 130, 2, 'mm'),
        color('shade', 'Pictures', WHITE),
        color('frame', 'Frame', TEAL),
    ],
    fits='Photo, Frame',
)
def litho_cube_lamp(p):
    w = p.wide
    files = [p.photo, p.second or p.photo, p.third or p.photo, p.fourth or p.photo]
    see = (w - 20) / (w - 10)
    panels = [
        litho_panel('Photo', p.shade, picture(q, see), w - 20, w - 10, step=0.6, foot=1.8) for q in files
    ]
    outer = rect(w, w, 4)
    # The posts have a groove on both inner sides. The panels slide in from above and don't touch each other
    # in the corners.
    posts = [
        c for a in (-1, 1) for b in (-1, 1) for c in move(rect(12, 12, 2), a * (w / 2 - 6), b * (w / 2 - 6))
    ]
    slots = union(*[spin(move(rect(w - 19.4, 3.6), 0, -w / 2 + 5), 90 * i) for i in range(4)])
    frame = cake(
        [
            (outer, 0, 7, 'Frame', {'foot': 0.8}),
            (posts, 7, w - 1, 'Frame'),
            (slots, 5, 999, None),
            (circle(20), 3, 999, None),
        ],
        {'Frame': p.frame},
    )
    lid = cake(
        [
            (outer, 0, 4, 'Frame', {'foot': 1}),
            (diff(offset(outer, -12.4), offset(outer, -15)), 4, 8, 'Frame'),
            (offset(outer, -18), -1, 9, None),
        ],
        {'Frame': p.frame},
    )
    up = [b.turned('z', 90 * i) for i, b in enumerate(moved(panels, 0, -w / 2 + 6.6, 5.2))]
    # The photo panels print standing, which gives the best picture.
    flat = [b for i, q in enumerate(panels) for b in on_plate([q.turned('z', 90)])]
    flat = [b.moved(w + 8 + 7 * i, w / 2) for i, b in enumerate(flat)]
    show = frame + up + moved(turned(lid, 'x', 180), 0, 0, w + 3)
    return dimmed(flat) + frame + moved(lid, 0, w + 6), show


@part(
    id='litho_lantern_6',
    name='Six-sided photo lantern',
    cat='litho',
    sub='Lamps',
    note=NOTE + ' Print with a brim. Glue the ring onto the roof; it is no handle.',
    look={'dark': True, 'tilt': 14, 'turn': 0},
    blurb='A lantern with a little roof and three of your photos, twice around.',
    settings=[
        photo(),
        photo('second', 'Second photo'),
        photo('third', 'Third photo'),
        number('high', 'Picture height', 90, 60, 130, 2, 'mm'),
        number('side', 'Picture width', 52, 46, 75, 1, 'mm'),
        color('shade', 'Pictures', WHITE),
        color('frame', 'Frame and roof', NIGHT),
        color('ring', 'Ring', MUSTARD),
    ],
    fits='Photo, Frame, Roof',
)
def litho_lantern_6(p):
    h = p.high
    # The side of a hexagon is as long as its radius `R`. The photos are 11 mm narrower than a side. Otherwise
    # nothing would be left to hold the inner sides of the posts.
    R = p.side + 11
    apothem = R * np.cos(np.pi / 6)
    hexagon = ngon(6, R + 3)
    posts = inter(hexagon, union(*[spin(move(circle(7), R - 3.7), 60 * i) for i in range(6)]))
    slots = union(*[spin(move(rect(p.side + 0.6, 3.7), 0, -apothem + 3.2), 60 * i) for i in range(6)])
    frame = cake(
        [
            (offset(hexagon, 4), 0, 4, 'Frame', {'top': 1.2, 'foot': 0.4}),
            (hexagon, 4, 8, 'Frame'),
            (posts, 8, h + 7, 'Frame'),
            # The inner edges of the posts reach into the roof. Without them, the roof would slide off.
            (inter(posts, ngon(6, R - 4.6)), h + 7, h + 9.4, 'Frame'),
            (slots, 6, 999, None),
            (circle(20), 3, 999, None),
        ],
        {'Frame': p.frame},
    )
    files = [p.photo, p.second or p.photo, p.third or p.photo] * 2
    panels = [
        litho_panel('Photo', p.shade, picture(q, p.side / h), p.side, h, step=0.6, foot=1.8)
        for q in files[:3]
    ]
    up = [panels[i % 3].moved(0, -apothem + 5, 6).turned('z', 60 * i) for i in range(6)]
    out = R + 8
    roof = lathe(
        'Roof',
        p.frame,
        [
            (R - 4, 0),
            (out, 0),
            (out, 2),
            (R * 0.35, R * 0.78),
            (R * 0.3, R * 0.88),
            (0, R * 0.88),
            (0, R * 0.88 - 4),
            (R * 0.06, R * 0.8),
            (R - 4, 3),
        ],
        96,
        facets(6),
    )
    # The ring on the roof has a flat side that is glued on.
    a = np.radians(np.linspace(-36, 216, 40))
    path = np.column_stack([10 * np.cos(a), 0 * a, R * 0.88 + 7.6 + 10 * np.sin(a)])
    loop = tube('Ring', p.ring, path, 2, 14, closed=True)
    flat = [
        on_plate([panels[i % 3].turned('z', 90)])[0].moved(R + 18 + 7 * (i // 3), (i % 3 - 1) * (p.side + 4))
        for i in range(6)
    ]
    ring_ = moved(on_plate([turned(loop, 'x', 90)]), R + 40)
    return dimmed(flat) + moved(frame, 0, -R) + [roof.moved(0, R + 4)] + ring_, frame + up + moved(
        [roof, loop], 0, 0, h + 7
    )


@part(
    id='litho_tealight_sleeve',
    name='Photo tealight sleeve',
    cat='litho',
    sub='Lamps',
    note=NOTE,
    look=DARK,
    blurb='Slips over an LED tealight: a small photo light for every place at the table.',
    settings=[
        photo(),
        number('high', 'Height', 62, 45, 100, 1, 'mm'),
        number('light', 'Tealight width', 39, 36, 50, 0.5, 'mm'),
        check('feet', 'Scalloped rims', True),
        color('shade', 'Picture', WHITE),
        color('rim', 'Rims', BLUSH),
    ],
)
def litho_tealight_sleeve(p):
    r = p.light / 2 + 1.4
    tube_ = litho_tube('Picture', p.shade, picture(p.photo, np.pi * r / p.high), r, p.high, 3, repeat=2)
    wave = (lambda a, q, z: np.where(q > r + 3, q + 0.9 * np.cos(a * 18), q)) if p.feet else None
    edge = lathe('Rims', p.rim, [(r - 0.6, 0), (r + 4, 0, 1), (r + 4, 3.4, 1), (r - 0.6, 3.4)], 144, wave)
    upper = lathe(
        'Rims', p.rim, [(r - 0.6, 0), (r + 1.2, 0), (r + 4, 2.8, 1), (r + 4, 4, 1), (r - 0.6, 4)], 144, wave
    ).moved(0, 0, p.high + 2)
    return dimmed([tube_]) + [edge, upper], [tube_, edge, upper]


@part(
    id='litho_cylinder_name_lamp',
    name='Photo lamp with name',
    cat='litho',
    sub='Lamps',
    note=NOTE,
    look=DARK,
    blurb='Your photo in a round shade, a name in big letters around its foot.',
    settings=[
        photo(),
        words('name', 'Name', 'Sophie', 14),
        font(default='luckiest-guy'),
        number('wide', 'Width', 80, 60, 120, 2, 'mm'),
        number('high', 'Picture height', 95, 60, 160, 5, 'mm'),
        color('shade', 'Picture', WHITE),
        color('base', 'Base', TEAL),
        color('ink', 'Name', CREAM),
    ],
)
def litho_cylinder_name_lamp(p):
    r = p.wide / 2 - 3
    shade = litho_tube('Picture', p.shade, picture(p.photo, np.pi * r / p.high), r, p.high, repeat=2)
    high = 30
    foot = plinth(r, p.base, high)
    word = text(p.name, 17, p.font, fit=((r + 8) * 2, 19), thick=0.2)
    name = stick(cake([(word, 0, 2.4, 'Name', {'top': 0.4})], {'Name': p.ink}), r + 8, 12.6) if word else []
    return dimmed([shade]) + moved([foot, *name], 2 * r + 26), [shade.moved(0, 0, high), foot, *name]


@part(
    id='litho_round_lantern',
    name='Round photo lantern',
    cat='litho',
    sub='Lamps',
    note=NOTE + ' Glue the handle to the sides of the foot.',
    look={'dark': True, 'tilt': 10, 'turn': 8},
    blurb='A storm lantern with a photo for its glass: hat, handle and all.',
    settings=[
        photo(),
        number('wide', 'Width', 76, 60, 110, 2, 'mm'),
        number('high', 'Picture height', 80, 60, 130, 5, 'mm'),
        color('shade', 'Picture', WHITE),
        color('metal', 'Lantern', RED),
        color('handle', 'Handle', GREY),
    ],
    fits='Picture, Lantern, Handle',
)
def litho_round_lantern(p):
    r, h = p.wide / 2 - 3, p.high
    shade = litho_tube('Picture', p.shade, picture(p.photo, np.pi * r / h), r, h, repeat=2)
    foot = plinth(r, p.metal, 20)
    # The roof of the lantern is hollow like a hat. A wide roof needs a wide neck, because its top would
    # otherwise break off.
    neck = max(r * 0.55, r - 19.6)
    hat_line = [
        (r - 5, 0),
        (r - 0.6, 0),
        (r - 0.6, 3),
        (r + 6.6, 10),
        (r + 7, 11.4),
        (r + 2, 14),
        (neck + r * 0.07, 22),
        (neck, 23),
        (neck, 31),
        (neck - r * 0.13, 35),
        (0, 36),
        (0, 32),
        (max(1.0, r - 31), 31.6),
        (r - 5, 6),
    ]
    hat = lathe('Lantern', p.metal, hat_line, 96)
    # The roof prints as it is, because its collar is its lowest part. Upside down, it would need supports.
    top = 20 + h
    bow = tube(
        'Handle',
        p.handle,
        curve(
            [
                (-r - 10, 0, 2.4),
                (-r - 10, 0, 14),
                (-r - 13, 0, top * 0.6),
                (-r - 13, 0, top + 12),
                (-r * 0.7, 0, top + 46),
                (0, 0, top + 56),
                (r * 0.7, 0, top + 46),
                (r + 13, 0, top + 12),
                (r + 13, 0, top * 0.6),
                (r + 10, 0, 14),
                (r + 10, 0, 2.4),
            ],
            10,
        ),
        2.2,
        14,
    )
    flat_bow = [bow.turned('x', -90)]
    flat_bow = on_plate(flat_bow)
    return dimmed([shade]) + [foot.moved(2 * r + 24)] + moved([hat], 0, 2 * r + 22) + moved(
        flat_bow, 2 * r + 24, top / 2 + 60
    ), [shade.moved(0, 0, 20), foot, hat.moved(0, 0, top - 3.3), bow]


@part(
    id='spiral_lamp_shade',
    name='Spiral lamp shade',
    cat='litho',
    sub='Lamp shades',
    note=LED,
    look={'dark': True, 'tilt': 14},
    blurb='Deep waves wind up around the light and throw a soft spiral on the wall.',
    settings=[
        number('wide', 'Width', 130, 80, 200, 5, 'mm'),
        number('high', 'Height', 140, 80, 220, 5, 'mm'),
        number('waves', 'Waves', 14, 6, 28),
        number('turn', 'Twist', 120, 0, 240, 10, 'deg'),
        select('fits', 'Opening on top', 'e27', {'e27': 'E26/E27 lamp holder', 'none': 'Open'}),
        color('shade', 'Shade', '#f6dcb0'),
    ],
)
def spiral_lamp_shade(p):
    r, h = p.wide / 2, p.high
    deep = min(r * 0.13, r * 1.2 / p.waves)

    def wave(a, q, z):
        t = z / h
        return q + deep * np.sin(p.waves * (a + np.radians(p.turn) * t)) * np.clip(
            np.minimum(t, 1.04 - t) * 8, 0.1, 1
        )

    wave.twist = p.turn / h
    top = max(r * 0.5, 26 if p.fits == 'e27' else 0)
    line = curve([(r * 0.66, 0), (r * 0.88, h * 0.3), (r * 0.86, h * 0.6), (top, h)], 16)
    profile = [(q, z) for q, z in line] + [(q - 2.6, z) for q, z in line[::-1]]
    out = [lathe('Shade', p.shade, profile, max(160, p.waves * 12), wave, 2.5)]
    if p.fits == 'e27':
        # Each spoke of the lamp holder ends inside the wall. The wall is wavy, so the spokes may differ in
        # length.
        ends = [wave(np.radians(120 * i), top - 1.8, h - 1.5) for i in range(3)]
        spokes = [spin(move(rect(end, 7), end / 2), 120 * i) for i, end in enumerate(ends)]
        holder = diff(union(circle(25), *spokes), circle(20.8))
        out += cake([(holder, h - 3, h, 'Shade')], {'Shade': p.shade})
    # The shade prints upside down, so that the holder lies on the print bed. In the picture, it is brightest
    # around the bulb.
    glow = lambda z: 0.08 + 0.5 * np.exp(-(((z - h * 0.42) / (h * 0.34)) ** 2))
    return turned(out, 'x', 180, (0, 0, h / 2)), [replace(b, glow=glow(b.points[:, 2])) for b in out]


@part(
    id='hexagon_lamp_shade',
    name='Hexagon lamp shade',
    cat='litho',
    sub='Lamp shades',
    note=LED,
    look={'dark': True, 'tilt': 16},
    blurb='A honeycomb around your light: dark frame, warm cells.',
    settings=[
        number('wide', 'Width', 110, 80, 180, 5, 'mm'),
        number('rows', 'Rows of cells', 5, 2, 8),
        number('cells', 'Cells around', 12, 8, 20),
        color('frame', 'Frame', NIGHT),
        color('cell', 'Cells', '#f6c667'),
    ],
)
def hexagon_lamp_shade(p):
    r = p.wide / 2 - 3
    long = 2 * np.pi * r
    s = long / p.cells
    up = s * 0.866
    h = up * (p.rows + 0.4)
    cells = [
        c
        for j in range(-1, p.rows)
        for i in range(p.cells)
        for c in move(
            ngon(6, s / 1.732 - 1.5, flat=False),
            (i + (j % 2) / 2) * s - long / 2,
            (j + 0.5) * up - h / 2 + up * 0.2,
        )
    ]
    band = rect(long, h)
    inside = inter(cells, rect(long * 2, h - 7))
    bodies = wrapped([(band, 0, 4, 'Frame'), (inside, -1, 9, None)], {'Frame': p.frame}, r, h / 2)
    glass = [lathe('Cells', p.cell, [(r - 0.9, 0), (r + 0.1, 0), (r + 0.1, h), (r - 0.9, h)], 120)]
    return bodies + glass, bodies + lit(glass, 1.1)


@part(
    id='toadstool_lamp',
    name='Toadstool lamp',
    cat='litho',
    sub='Lamp shades',
    note=LED + ' Print the cap with supports inside, then glue in its plate.',
    look={'dark': True, 'tilt': 12, 'turn': 14},
    blurb='A glowing mushroom for the nightstand. The cap lifts off, a small LED light goes into the stem.',
    settings=[
        number('wide', 'Cap width', 130, 90, 190, 5, 'mm'),
        number('high', 'Stem height', 80, 60, 130, 5, 'mm'),
        color('cap', 'Cap', '#e8573f'),
        color('stem', 'Stem and dots', WHITE),
        color('base', 'Meadow', MOSS),
    ],
)
def toadstool_lamp(p):
    R, h = p.wide / 2, p.high
    r = R * 0.42 + 2
    line = curve([(r * 1.3, 0), (r * 1.08, h * 0.3), (r, h * 0.75), (r * 1.1, h)], 10)
    trunk = lathe('Stem', p.stem, [*line.tolist(), *[(q - 1.8, z) for q, z in line[::-1].tolist()]], 96)
    hat = cap(R, R * 0.74, p.cap, p.stem, room=R - 5)
    # A plate under the cap carries it on the edge of the stem. Its collar goes around the stem.
    under = cake(
        [
            (diff(circle(R - 5.2), circle(r * 1.1 - 3)), 0, 2, 'Cap'),
            (diff(circle(r * 1.1 + 3), circle(r * 1.1 + 0.4)), 2, 6, 'Cap'),
        ],
        {'Cap': p.cap},
    )
    turf = grass(soften(union(circle(r * 1.9), move(circle(r * 0.7), r * 1.3, -r)), 0, 8), p.base, 7)
    # The stem goes over this ring. The stem gets narrower towards the top, so measure its inside at the
    # height of the ring.
    q = np.interp(5, line[:, 1], line[:, 0]) - 2.2
    ring_ = cake([(diff(circle(q), circle(q - 2.2)), 6, 11, 'Garden')], {'Garden': p.base})
    flowers = [
        b
        for x, y, t in (
            (r * 1.5, -r * 1.05, BLUSH),
            (r * 1.1, -r * 1.45, MUSTARD),
            (-r * 1.4, -r * 0.6, '#fbf6ea'),
        )
        for b in moved(blossom(5, t), x, y, 7.4)
    ]
    foot = turf + ring_ + flowers
    glow = lit(hat, 0.5)
    back = R + r * 1.9 + 6
    return [trunk] + moved(foot, r * 4.2) + moved(hat, 0, back) + moved(under, 2 * R, back), moved(
        lit([trunk], 0.75), 0, 0, 6.6
    ) + foot + moved(glow, 0, 0, h + 6.6) + moved(turned(lit(under, 0.4), 'x', 180), 0, 0, h + 8.6)


@part(
    id='cloud_lamp',
    name='Cloud lamp',
    cat='litho',
    sub='Lamp shades',
    note='LED only, never a candle. Print with supports. Glue the moon behind the cloud.',
    look={'dark': True, 'tilt': 10, 'turn': 8},
    blurb='A fluffy cloud that glows from inside, asleep in front of its moon.',
    settings=[
        number('wide', 'Width', 150, 100, 220, 5, 'mm'),
        select('face', 'Face', 'sleepy', {'sleepy': 'Sleeping', 'none': 'None'}),
        check('moon', 'A moon behind it', True),
        color('cloud', 'Cloud', WHITE),
        color('accent', 'Moon', MUSTARD),
    ],
)
def cloud_lamp(p):
    k = p.wide / 150
    puffs = [
        (-48, 0, 24, 26),
        (-20, -6, 34, 33),
        (16, 2, 40, 38),
        (50, 0, 25, 27),
        (0, -18, 22, 25),
        (-30, 14, 24, 24),
        (32, -14, 22, 24),
    ]
    # The balls that form the cloud are sunk below the print bed. What is left has sides steep enough to print
    # without supports.
    out = f.blend(5, *[f.ball((x, y, z - 9), r) for x, y, z, r in puffs])
    cloud = f.above(f.cut(out, f.above(f.grown(out, -2.6), -40)), 0)
    body = f.skin('Cloud', p.cloud, cloud, (-80, -50, 0), (82, 46, 84), 1.25)
    bodies = [body]
    if p.face == 'sleepy':
        for s in (-1, 1):
            a = np.linspace(np.pi * 1.1, np.pi * 1.9, 12)
            eye = np.column_stack([-4 + s * 17 + 6 * np.cos(a), np.zeros(12), 27 + 5 * np.sin(a)])
            bodies.append(onto(out, eye, 'Face', NIGHT, 1.3))
            cheek = np.array([[-4 + s * 27, 0, 17]])
            bodies.append(ball('Cheeks', BLUSH, reached(out, cheek)[0], (4.4, 1.6, 2.8), 16))
        smile = np.column_stack(
            [np.linspace(-9, 1, 9), np.zeros(9), 18 + 0.13 * (np.linspace(-5, 5, 9)) ** 2]
        )
        bodies.append(onto(out, smile, 'Face', NIGHT, 1.2))
    extra = []
    if p.moon:
        moon = diff(circle(32), move(circle(27), 13, 6))
        foot = move(rect(26, 10), -14, -32)
        extra = cake([(soften(union(moon, foot), 0.8, 1), 0, 6, 'Moon', {'top': 1.2})], {'Moon': p.accent})
    show = (
        lit([body], 0.8) + bodies[1:] + lit(moved(stand(extra), 44, 40, 74), 0.5)
        if extra
        else lit([body], 0.8) + bodies[1:]
    )
    return scaled(bodies + moved(extra, 0, 84), k), scaled(show, k)


def reached(field, points):
    """Moves each point along y to the front surface of the field."""
    out = points.astype(float).copy()
    out[:, 1] = -70
    for _ in range(60):
        out[:, 1] += np.maximum(field(out), 0) * 0.9
    return out


def onto(field, path, name, tint, thick):
    return tube(name, tint, reached(field, path), thick, 10)


@part(
    id='moon_phase_lamp',
    name='Moon phase light',
    cat='litho',
    sub='Lamp shades',
    note='LED strip or fairy lights only. Screw the rail to the wall, then glue the moons onto it; adhesive dots hold the stars.',
    look={'dark': True, 'tilt': 8, 'turn': 0},
    blurb='The moon waxes and wanes in an arch on your wall. Fairy lights or an LED strip go behind it.',
    settings=[
        number('long', 'Width', 230, 150, 250, 5, 'mm'),
        select('count', 'Moons', '5', {'5': 'Five', '7': 'Seven'}),
        color('moon', 'Lit side', '#f6e3b4'),
        color('dark', 'Dark side', NIGHT),
        color('frame', 'Stars and rail', MUSTARD),
    ],
)
def moon_phase_lamp(p):
    n = int(p.count)
    middle = n // 2
    near = np.sin(np.pi / 2 / (n - 1))
    R = p.long / 2 / (1 + 0.9 * near)
    layers = []
    for i, a in enumerate(np.linspace(np.pi, 0, n)):
        t = (i - middle) / (middle + 0.6)
        q = R * near * (0.9 if t else 1.06)
        x, y = R * np.cos(a), R * np.sin(a)
        disc = move(circle(q), x, y)
        # On the moon, the line between light and shadow is half an ellipse.
        edge = (
            [
                (x + np.sign(t) * q * (1 - 2 * abs(t)) * np.cos(b), y + q * np.sin(b))
                for b in np.linspace(-np.pi / 2, np.pi / 2, 30)
            ]
            if t
            else []
        )
        bright = disc
        if t:
            side = [(x - np.sign(t) * q * 1.2, y + q * 1.1), (x - np.sign(t) * q * 1.2, y - q * 1.1)]
            bright = inter(disc, polygon([*edge, *side]))
        layers += [(disc, 0, 2, 'Dark side'), (ring(disc, 2), 0, 12, 'Dark side', {'top': 0.6})]
        inside = inter(bright, offset(disc, -2))
        rng = np.random.default_rng(i)
        craters = [
            move(circle(q * k), x + q * u, y + q * v)
            for k, u, v in zip(
                rng.uniform(0.07, 0.16, 6), rng.uniform(-0.6, 0.6, 6), rng.uniform(-0.6, 0.6, 6)
            )
        ]
        layers += [(inside, 0, 2, 'Lit side'), (inter(union(*craters), inside), 1.3, 9, None)]
    flat = cake(layers, {'Dark side': p.dark, 'Lit side': p.moon})
    # A rail behind the moons holds them. Three stars stand at its foot.
    rail = stroke(arc(R, 0, 180, 40), 9)
    screws = lambda r: union(*[spin(move(circle(r), R), a) for a in (45, 135)])
    beam = cake(
        [
            (union(rail, screws(7)), 0, 4.6, 'Rail', {'top': 0.6}),
            (screws(2.3), -1, 9, None),
            (screws(4.4), 1.8, 9, None),
        ],
        {'Rail': p.frame},
    )
    sky = cake(
        [
            (
                union(
                    *[
                        move(star(5, R * s, R * s * 0.46), R * x, R * y)
                        for x, y, s in ((0, 0.26, 0.2), (-0.38, 0.06, 0.11), (0.38, 0.1, 0.13))
                    ]
                ),
                0,
                3,
                'Stars',
                {'top': 0.5},
            )
        ],
        {'Stars': p.frame},
    )
    up = stand(flat)
    glow = [*lit([b for b in up if b.name == 'Lit side'], 1.1), *[b for b in up if b.name != 'Lit side']]
    return flat + sky + moved(beam, 0, -R * 1.5), glow + moved(stand(beam), 0, 4.4, 0) + lit(stand(sky), 0.5)


@part(
    id='led_name_sign',
    name='LED name sign',
    cat='litho',
    sub='Light-up signs',
    note='For an LED strip up to 8 mm wide, 5 V from a USB plug. The back is pressed on.',
    look={'dark': True, 'tilt': 14, 'turn': -14},
    blurb="A name that glows like neon: dark letters' sides, a bright face, an LED strip inside.",
    settings=[
        words(
            'name',
            'Name',
            'Lena',
            12,
            needed=True,
            hint='Each letter needs about 22 mm of the length, or they run into each other.',
        ),
        font(default='pacifico'),
        number('long', 'Length', 200, 110, 245, 5, 'mm'),
        number('deep', 'Depth', 20, 14, 32, 1, 'mm'),
        color('side', 'Sides', NIGHT),
        color('face', 'Glowing face', '#ffb3c7'),
    ],
)
def led_name_sign(p):
    word = propped(tied(text(p.name, 80, p.font, fit=(p.long - 8, p.long * 0.55), thick=0.4, fill=True), 6))
    outer = offset(word, 1.4)
    low = box(outer)[1]
    plug = union(outer, move(rect(size(outer)[0] * 0.9, 8, 2), 0, low - 1))
    # The face lies on the print bed. The sides of the letters rise around it and leave room for the LED
    # strip.
    room = offset(plug, -1.3)
    # At the bottom, a notch in the wall lets the cable of the LED strip out.
    cable = move(rect(9, 14), 0, low - 5)
    flat = cake(
        [
            (room, 0, 1.4, 'Face'),
            (diff(plug, room), 0, p.deep, 'Sides'),
            (cable, p.deep - 4, 99, None),
        ],
        {'Face': p.face, 'Sides': p.side},
    )
    # The back of the sign lies on the sides of the letters and reaches slightly between them. Small ribs jam
    # there, so that it doesn't drop off.
    inner = offset(room, -0.3)
    ribs = []
    for line in inner:
        line = finer(line, 1)
        far = np.hypot(*np.diff(line, axis=0).T).cumsum()
        ribs += [move(circle(0.5), *line[i]) for i in np.searchsorted(far, np.arange(6, far[-1], 15))]
    lid = cake(
        [
            (plug, 0, 1.4, 'Back', {'foot': 0.3}),
            (diff(inner, cable), 1.4, 4, 'Back'),
            (diff(union(*ribs), cable), 1.4, 3.4, 'Back'),
        ],
        {'Back': p.side},
    )
    # Mirror the letters, so that they read correctly from the side that lay on the print bed.
    flat = [b.mirrored() for b in flat]
    front = [b.turned('x', 90).turned('z', 180) for b in flat]
    show = [*lit([b for b in front if b.name == 'Face'], 1.5), *[b for b in front if b.name != 'Face']]
    high = size(plug)[1]
    return flat + moved(lid, 0, -high - 6), show


@part(
    id='edge_lit_sign_base',
    name='Base for an acrylic sign',
    cat='litho',
    sub='Light-up signs',
    note='For clear acrylic, engraved or scratched. An LED strip of 8 or 10 mm slides in from the side.',
    look={'dark': True, 'tilt': 16, 'turn': 18},
    blurb='Holds a clear sheet over an LED strip: whatever is engraved in it begins to glow.',
    settings=[
        number('sheet', 'Sheet width', 150, 80, 230, 5, 'mm'),
        number('thick', 'Sheet thickness', 3, 2, 6, 0.5, 'mm'),
        words('words', 'Words on the base', 'Open', 18),
        color('base', 'Base', WOOD),
        color('ink', 'Words', CREAM),
    ],
)
def edge_lit_sign_base(p):
    w = p.sheet
    # The channel for the LED strip is shorter than the acrylic sheet. The sheet rests on both ends of the
    # channel.
    long = w - 10
    foot = cake(
        [
            (rect(w + 18, 46, 8), 0, 24, 'Base', {'top': 1.6, 'foot': 0.5}),
            (rect(w + 0.8, p.thick + 0.4), 9, 99, None),
            (rect(long, p.thick + 0.4), 2, 9.1, None),
            (union(rect(long, 11), move(rect(w, 11), w / 2)), 2, 5.2, None),
            *[(rect(long, 11 - i), 4.7 + i / 2, 5.2 + i / 2, None) for i in range(1, int(11 - p.thick))],
        ],
        {'Base': p.base},
    )
    word = text(p.words, 12, 'pacifico', fit=(w, 16), thick=0.2)
    foot += stand(cake([(word, 0, 1.6, 'Words')], {'Words': p.ink}), 0, -22.6, 12) if word else []
    high = w * 0.72
    art = union(
        ring(move(rect(w - 16, high - 30, 6), 0, 7), 1.4),
        move(shape('coffee_cup', high * 0.45), 0, high * 0.14),
        move(text('open', high * 0.13, 'pacifico', thick=0.1), 0, -high * 0.2),
    )
    sheet = cake(
        [(rect(w, high, 4), 0, p.thick, 'Sheet'), (art, p.thick - 0.2, p.thick + 0.2, 'Glow')],
        {'Sheet': '#39485f', 'Glow': '#bfe6ff'},
    )
    up = stand(sheet, 0, p.thick / 2, 9 + high / 2)
    show = foot + [b if b.name != 'Glow' else lit([b], 1.8)[0] for b in up]
    return foot, show
