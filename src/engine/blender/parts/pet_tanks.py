"""Things for aquariums and terrariums. Parts for water are held by clips over the glass or by their own
weight."""

import numpy as np
from kit import field as f
from kit.cake import cake
from kit.colors import BLUSH, CREAM, GREEN, GREY, INK, MUSTARD, RED, TEAL
from kit.outline import circle, curve, ngon, polygon, rect, stroke
from kit.outlines import shape
from kit.pets import fish, pane, shrimp
from kit.place import moved, row, stand, turned
from kit.solid import ball, lathe, loft, tube
from kit.work import diff, inter, move, offset, rim, soften, union

from .registry import part
from .settings import color, number, select

SAFE = 'PETG or PLA without glitter or metal; rinse well before it goes in.'


def weed(x, y, z, high=60.0, color='#4f9a4d', count=5):
    """For pictures: a water plant."""
    out = []
    for i in range(count):
        a, lean = i * 2.4, 0.14 + 0.05 * (i % 3)
        tall = high * (0.7 + 0.3 * ((i * 3) % count) / count)
        path = [
            (
                x + np.cos(a) * lean * tall * t + 2.4 * np.sin(6 * t + i),
                y + np.sin(a) * lean * tall * t,
                z + tall * t,
            )
            for t in np.linspace(0, 1, 14)
        ]
        out.append(tube('Weed', color, path, [0.8, 1, 0.6], 8, section=rect(6, 1.2, 0.5)))
    return out


def rim_clip(glass, drop=26.0, thick=3.6):
    """A hook over the glass as seen from the side. The inside of the tank is at x < 0, its top edge at y = 0."""
    g = glass + 0.5
    return stroke(
        [
            (-thick / 2, -drop),
            (-thick / 2, thick / 2),
            (g + thick / 2, thick / 2),
            (g + thick / 2, -drop * 0.8),
        ],
        thick,
    )


def from_side(bodies, wide):
    """Stands up bodies that were drawn from the side, with the inside of the tank to the front."""
    return [b.turned('x', 90).turned('z', 90).moved(-wide / 2) for b in bodies]


@part(
    id='fish_feeding_ring',
    name='Fish feeding ring',
    cat='petgear',
    sub='Fish and reptiles',
    blurb='Keeps flakes in one place instead of in the filter. Swims up and down with the water on its arm.',
    note='Print with 5 % infill and three walls: the air inside lets it float. ' + SAFE,
    settings=[
        number('wide', 'Ring', 80, 50, 130, 5, 'mm'),
        number('glass', 'Glass thickness', 6, 3, 15, 0.5, 'mm'),
        select('form', 'Shape', 'round', {'round': 'Round', 'heart': 'Heart', 'star': 'Star'}),
        color('ring', 'Ring color', MUSTARD),
        color('arm', 'Arm', TEAL),
    ],
    look={'tilt': 24, 'turn': 26, 'wall': True},
)
def fish_feeding_ring(p):
    r = p.wide / 2
    region = circle(r) if p.form == 'round' else soften(shape(p.form, p.wide * 1.08), 5, 5)
    band = diff(region, offset(region, -8))
    # Attach the lug at the middle of the upper edge. In a heart, that is the bottom of the notch; above the
    # notch, nothing would hold it.
    back = rim(region, np.zeros(1), max)[0]
    lug = move(circle(8), 0, back + 3)
    ring = cake(
        [
            (soften(union(band, diff(lug, offset(region, -2))), 0, 2), 0, 10, 'Ring', {'top': 3, 'foot': 2}),
            (move(circle(3.2), 0, back + 4.5), -1, 20, None),
        ],
        {'Ring': p.ring},
    )
    # The ring slides on a rod that hangs from the glass.
    side = union(rim_clip(p.glass), stroke([(-2, 2), (-12, 2)], 4))
    clip = cake(
        [
            (soften(side, 0, 1.5), 0, 14, 'Arm', {'top': 0.8, 'foot': 0.5}),
            (stroke([(-12, 2), (-12, -72)], 4.4), 0, 4.4, 'Arm', {'top': 0.8, 'foot': 0.5}),
        ],
        {'Arm': p.arm},
    )
    y = back + 4.5
    up = moved(ring, 0, 0, -4) + [b.moved(4.8, y + 12, 42) for b in from_side(clip, 14)]
    flakes = [
        ball(
            'Flakes',
            (RED, MUSTARD, GREEN)[i % 3],
            (
                (r - 16) * np.sqrt((i * 0.618) % 1) * np.cos(i * 2.4),
                (r - 16) * np.sqrt((i * 0.618) % 1) * np.sin(i * 2.4),
                2,
            ),
            (2.6, 2, 0.5),
            8,
        )
        for i in range(26)
    ]
    water = (
        [lathe('Water', '#bfe0e4', [(0, -3), (r - 4, -3), (r - 4, 1), (0, 1)], 60)]
        if p.form == 'round'
        else cake([(offset(region, -6), -3, 1, 'Water')], {'Water': '#bfe0e4'})
    )
    guests = moved(turned(turned(fish(46), 'y', 34), 'z', 20), 6, -12, -34) + moved(
        turned(turned(fish(34, '#e2b23a'), 'y', 24), 'z', 190), -40, -22, -44
    )
    return ring + moved(clip, r + 22, 20), up + flakes + water + guests + pane(
        0, y + 12 + p.glass / 2 + 0.2, 2 * r + 50, 110, p.glass, -68
    )


@part(
    id='aquarium_plant_anchor',
    name='Aquarium plant anchor',
    cat='petgear',
    sub='Fish and reptiles',
    blurb='A ring of pebbles that keeps stems down until they have roots. Opens at one side, so nothing is squashed.',
    note='Print it solid, with 100 % infill, or it floats. ' + SAFE,
    settings=[
        number('wide', 'Width', 60, 40, 100, 5, 'mm'),
        number('hole', 'Room for stems', 18, 8, 26, 1, 'mm'),
        number('count', 'Set of', 2, 1, 3),
        color('stone', 'Pebbles', GREY),
        color('second', 'Other pebbles', CREAM),
    ],
    look={'tilt': 18, 'turn': 20},
)
def aquarium_plant_anchor(p):
    rng = np.random.default_rng(6)
    k = p.wide / 60
    h = p.hole / 2
    middle = (30 + h) / 2
    deep = (30 - h) / 2
    out = cake(
        [(diff(circle(30 - deep * 0.4), circle(h), move(rect(60, 7), 30)), 0, 5, 'Stone', {'top': 1})],
        {'Stone': p.stone},
    )
    # No stones next to the slit, because they would close it.
    for i, a in enumerate(np.radians(np.linspace(42, 318, 8))):
        r = float(rng.uniform(0.86, 1.04))
        size_ = np.array((deep * 1.02, middle * 0.41, 7.5 + 4 * (i % 3) * 0.6)) * r
        q = f.egg((middle * np.cos(a), middle * np.sin(a), 3), size_, f.turned(z=np.degrees(a)))
        name, tint = (('Stone', p.stone), ('Second', p.second))[i % 3 == 1]
        out.append(f.skin(name, tint, f.above(q), (-34, -34, 0), (34, 34, 20), 0.9))
    out = [b.scaled(k) for b in out]
    green = [
        weed(0, 0, 2, 78 * k, '#4f9a4d', 8),
        weed(0, 0, 2, 56 * k, '#8a4f5c', 7),
        weed(0, 0, 2, 66 * k, '#7fae58', 7),
    ]
    spots = [(0, 0), (p.wide * 0.9, p.wide * 0.5), (-p.wide * 0.8, p.wide * 0.7)][: p.count]
    return row([out] * p.count, 5), [b for g, (x, y) in zip(green, spots) for b in moved(out + g, x, y)]


@part(
    id='aquarium_tube_clips',
    name='Aquarium tube clips',
    cat='petgear',
    sub='Fish and reptiles',
    blurb='Hold hoses at the rim of the tank: air line, filter hose or the tube for water changes.',
    note=SAFE,
    settings=[
        number('tube', 'Hose thickness', 16, 4, 26, 0.5, 'mm'),
        number('glass', 'Glass thickness', 6, 3, 19, 0.5, 'mm'),
        number('count', 'Clips', 3, 1, 6),
        color('clip', 'Clips color', RED),
    ],
    look={'tilt': 16, 'turn': 34, 'wall': True},
)
def aquarium_tube_clips(p):
    # The clip is tight, because a full hose pulls itself out of the tank.
    t = p.tube / 2 - 0.1
    wall = 3
    # The ring for the hose is drawn from above, the hook over the glass from the side. So the clip consists
    # of two bodies.
    hook = cake(
        [(soften(rim_clip(p.glass), 0, 1), 0, 14, 'Clip', {'top': 0.6, 'foot': 0.4})], {'Clip': p.clip}
    )
    side = from_side(hook, 14)
    grip = diff(circle(t + wall), circle(t), polygon([(0, 0), (-3 * t, -4.2 * t), (3 * t, -4.2 * t)]))
    # The ring is as high as the hook, so that both stand on the print bed.
    c = cake(
        [
            (
                union(soften(grip, 0.9, 0), diff(move(rect(12, 6), 0, t + wall), circle(t + 0.5))),
                0,
                31.6,
                'Clip',
                {'top': 0.6, 'foot': 0.4},
            )
        ],
        {'Clip': p.clip},
    )
    up = side + moved(c, 0, -t - wall - 3.4, -28)
    # The clip prints upside down. It stands on the back of the hook, on the ring and on both legs.
    flat = moved(turned(up, 'x', 180), 0, 0, 3.6)
    show = []
    for i in range(p.count):
        x = (i - (p.count - 1) / 2) * (p.tube + 24)
        hose = tube(
            'Hose',
            ('#9fd3c7', '#d8dde3', '#9fc0dd')[i % 3],
            curve(
                [
                    (x, -t - wall - 3.4, -70),
                    (x, -t - wall - 3.4, 0),
                    (x, -t - wall, 26),
                    (x + 4, 16, 44),
                    (x + 12, 44, 26),
                    (x + 14, 50, -40),
                ]
            ),
            t - 0.2,
            20,
        )
        show += moved(up, x) + [hose]
    wide = p.count * (p.tube + 24) + 24
    return row([flat] * p.count, 6), show + pane(0, p.glass / 2 + 0.25, wide, 72, p.glass, -72)


@part(
    id='glass_clip_filter_bracket',
    name='Filter bracket for the glass',
    cat='petgear',
    sub='Fish and reptiles',
    blurb='Holds the filter outlet or a thermometer upright at the rim, exactly where you want the current.',
    note=SAFE,
    settings=[
        number('pipe', 'Pipe thickness', 22, 8, 50, 0.5, 'mm'),
        number('reach', 'Distance from the glass', 22, 8, 60, 1, 'mm'),
        number('glass', 'Glass thickness', 6, 3, 19, 0.5, 'mm'),
        color('bracket', 'Bracket', TEAL),
    ],
    look={'tilt': 24, 'turn': 30, 'wall': True},
    fits='Bracket, Glass, Pipe',
)
def glass_clip_filter_bracket(p):
    # `spring`: thickness of the clip around the pipe, which holds the pipe at its height.
    t, g, spring = p.pipe / 2 - 0.1, p.glass + 0.6, 2 + 0.08 * p.pipe
    far = p.reach + t
    # The bracket is drawn from above and prints upside down: the arm and the ring lie on the print bed, and
    # the hooks rise from them.
    ring = diff(circle(t + spring), circle(t), polygon([(0, 0), (-2.6 * t, -4 * t), (2.6 * t, -4 * t)]))
    arm = diff(
        union(
            stroke([(0, 0), (0, far + 2)], [min(24, 2 * t), 34], 'flat'),
            move(rect(40, g + 9, 3), 0, far + g / 2),
        ),
        circle(t + 1),
    )
    top = union(soften(move(ring, 0, 0), 1, 0), arm)
    low = move(rect(40, 4.2), 0, far - 2.4)
    back = move(rect(40, 4.2), 0, far + g + 2)
    gap = [(low, 6, 32, 'Bracket', {'top': 0.8}), (back, 6, 26, 'Bracket', {'top': 0.8})]
    body = cake([(top, 0, 7, 'Bracket', {'foot': 0.8}), *gap], {'Bracket': p.bracket})
    up = turned(body, 'y', 180)
    pipe = [
        tube('Pipe', '#6f7683', [(0, 0, -70), (0, 0, 24)], t - 0.3, 32, ends='flat'),
        tube(
            'Pipe',
            '#6f7683',
            curve(
                [
                    (0, 0, 20),
                    (0, 0, 34),
                    (4, 12, 42),
                    (10, far + g + 18, 42),
                    (14, far + g + 30, 24),
                    (14, far + g + 30, -40),
                ]
            ),
            t - 0.6,
            28,
        ),
    ]
    pipe += [ball('Slits', INK, (0, -t + 0.2, z), (t * 0.55, 0.8, 1.6), 12) for z in np.arange(-64, -26, 6)]
    swim = moved([b.turned('z', 160) for b in fish(44)], 48, far - 22, -30) + moved(
        fish(36, '#e2b23c'), -44, far - 26, -62
    )
    return body, up + pipe + pane(0, far + g / 2, 170, 110, p.glass, -118) + swim


@part(
    id='honeycomb_shrimp_tower',
    name='Honeycomb shrimp tower',
    cat='petgear',
    sub='Fish and reptiles',
    blurb='An apartment house for shrimp: every tenant gets a tube of its own to molt in peace.',
    note='Print it solid, with 100 % infill, or it hardly stays down. ' + SAFE,
    settings=[
        number('cell', 'Tube width', 16, 10, 30, 1, 'mm'),
        number('rows', 'Floors', 4, 2, 6),
        number('deep', 'Depth', 45, 25, 80, 5, 'mm'),
        color('tower', 'Tower', '#c9694a'),
        color('base', 'Foot', '#7a5a45'),
    ],
    look={'tilt': 14, 'turn': 28},
)
def honeycomb_shrimp_tower(p):
    # Each cell of the tower is a six-sided tube with corners at the top and the bottom, so that the printer
    # has nothing to bridge. The tower prints lying on its back.
    a = p.cell / 2 / np.cos(np.pi / 6) + 1.2
    step, up_ = np.sqrt(3) * a, 1.5 * a
    cells = []
    for k in range(p.rows):
        n = 4 - (k % 2) - (1 if k == p.rows - 1 and p.rows > 2 else 0)
        for i in range(n):
            shift = (i - (n - 1) / 2) * step
            if k == p.rows - 1 and p.rows > 2 and (4 - k % 2 - n) % 2:
                shift += step / 2
            cells.append((shift, a + k * up_))
    six = lambda r: ngon(6, r, False)
    solid_ = union(*[move(six(a + 1.4), *c) for c in cells])
    holes = [move(six(a - 1.2), *c) for c in cells]
    foot = move(rect(4.8 * step, 5, 2), 0, 2)
    body = cake(
        [
            (solid_, 0, p.deep, 'Tower', {'top': 0.6, 'foot': 0.3}),
            (foot, 0, p.deep, 'Foot', {'top': 1}),
            (union(*holes), -1, p.deep + 9, None),
        ],
        {'Tower': p.tower, 'Foot': p.base},
    )
    up = stand(body, 0, p.deep / 2)
    s = p.cell * 1.9
    guests = []
    for i, tint in ((1, RED), (5 if len(cells) > 5 else 2, '#e8862c'), (len(cells) - 1, '#3f79b5')):
        x, z = cells[min(i, len(cells) - 1)]
        guests += moved(turned(shrimp(s, tint), 'z', 76), x, -p.deep / 2 + 1, z - p.cell * 0.42)
    guests += moved(turned(shrimp(s, RED), 'z', 20), -step * 1.5, -p.deep / 2 - 22, 0)
    return body, up + guests + weed(2.9 * step, 4, 0, cells[-1][1] * 1.15, '#4f9a4d', 6)


@part(
    id='hang_on_breeder_box',
    name='Breeder box',
    cat='petgear',
    sub='Fish and reptiles',
    blurb='A nursery in the big tank: fresh water flows through the slits, and nobody eats the little ones.',
    note='Slits of 1 mm hold newborn guppies. ' + SAFE,
    settings=[
        number('long', 'Length', 140, 90, 200, 5, 'mm'),
        number('deep', 'Width', 70, 50, 110, 5, 'mm'),
        number('high', 'Height', 80, 50, 130, 5, 'mm'),
        number('glass', 'Glass thickness', 6, 3, 15, 0.5, 'mm'),
        number('slit', 'Slits', 1.2, 0.8, 3, 0.2, 'mm'),
        color('box', 'Box', CREAM),
        color('clip', 'Hooks', TEAL),
    ],
    look={'tilt': 24, 'turn': 24, 'wall': True},
    fits='Box, Hooks',
)
def hang_on_breeder_box(p):
    l, d, h = p.long, p.deep, p.high
    outer = rect(l, d, 6)
    inner = offset(outer, -2)
    step = p.slit + 3.2
    # The slits are vertical, so that the printer has to bridge only their upper end.
    xs = np.arange(-l / 2 + 14, l / 2 - 13, step)
    ys = np.arange(-d / 2 + 14, d / 2 - 13, step)
    front = union(*[move(rect(p.slit, 6), x, -d / 2) for x in xs])
    ends = union(*[move(rect(6, p.slit), s * l / 2, y) for y in ys for s in (-1, 1)])
    below = inter(union(*[move(rect(p.slit, d - 22), x, 0) for x in xs]), inner)
    body = cake(
        [
            (outer, 0, h, 'Box', {'top': 0.8, 'foot': 0.5}),
            (inner, 2, h + 9, None),
            (union(front, ends), 10, h * 0.78, None),
            (below, -1, 9, None),
            (union(*[move(rect(16.8, 8), x, d / 2) for x in (-l * 0.3, l * 0.3)]), h - 34, h - 18.6, None),
        ],
        {'Box': p.box},
    )
    g = p.glass + 0.6
    # The lower end of the hook goes through a window of the box and up inside. The back of the hook covers
    # the rest of the window.
    hook = soften(stroke([(-1.6, -35), (-1.6, 1.8), (g + 1.8, 1.8), (g + 1.8, -26)], 3.4), 0, 1)
    hook = cake(
        [(union(hook, stroke([(-1.6, -20), (-7, -20), (-7, -8)], 2.4)), 0, 16, 'Hooks', {'top': 0.5})],
        {'Hooks': p.clip},
    )
    placed = [b for x in (-l * 0.3, l * 0.3) for b in moved(from_side(hook, 16), x, d / 2 + 3.4, h)]
    lie = [b for i in (0, 1) for b in moved(hook, l / 2 + 14, -i * 46 + 30)]
    water = cake([(offset(inner, -0.4), 4, h * 0.8, 'Water')], {'Water': '#bfe0e4'})
    fry = []
    for i in range(9):
        x, y = (i * 0.618 % 1 - 0.5) * (l - 40), (i * 0.381 % 1 - 0.5) * (d - 26)
        fry += moved(
            turned(fish(15 + 3 * (i % 2), ('#e8762c', '#e2b23a')[i % 2]), 'z', i * 77), x, y, h * 0.8 + 2
        )
    return body + lie, body + placed + water + fry + pane(
        0, d / 2 + 3.6 + g / 2, l * 1.3, h + 20, p.glass, -22
    )


@part(
    id='coral_frag_plug_rack',
    name='Coral frag rack',
    cat='petgear',
    sub='Fish and reptiles',
    blurb='Keeps coral cuttings upright, apart and in the light. On legs, or flat on the sand.',
    note='PETG, solid, with 100 % infill, or it floats. Let it stand in salt water for a day before corals move in.',
    settings=[
        number('plug', 'Plug stem', 12, 6, 20, 0.5, 'mm'),
        number('across', 'Across', 5, 3, 8),
        number('rows', 'Rows', 3, 1, 5),
        number('legs', 'Leg height', 32, 0, 70, 2, 'mm'),
        color('rack', 'Rack', INK),
    ],
    look={'tilt': 26, 'turn': 24},
)
def coral_frag_plug_rack(p):
    step = p.plug + 17
    w, d = p.across * step + 6, p.rows * step + 6
    spots = [
        ((i - (p.across - 1) / 2) * step, (j - (p.rows - 1) / 2) * step)
        for i in range(p.across)
        for j in range(p.rows)
    ]
    flow = [
        move(circle(4), x + step / 2, y + step / 2) for x, y in spots if x + step < w / 2 and y + step < d / 2
    ]
    plate = rect(w, d, 9)
    body = cake(
        [
            (plate, 0, 5, 'Rack', {'foot': 0.8, 'top': 0.6}),
            *[(move(circle(p.plug / 2 + 0.4), *s), -1, 9, None) for s in spots],
            *[(c, -1, 9, None) for c in flow],
            *(
                [
                    (move(circle(5), sx * (w / 2 - 7), sy * (d / 2 - 7)), 0, 5 + p.legs, 'Rack', {'top': 1})
                    for sx in (-1, 1)
                    for sy in (-1, 1)
                ]
                if p.legs
                else []
            ),
        ],
        {'Rack': p.rack},
    )
    up = moved(turned(body, 'x', 180), 0, 0, 5 + p.legs)
    z = 5 + p.legs
    out = []
    tints = ('#e0568a', '#7fd06a', '#f0913c', '#8f6fd0', '#3fb5c4', '#f0cf4a')
    for i, (x, y) in enumerate(spots):
        tint = tints[(i * 5) % 6]
        out.append(
            lathe(
                'Plug',
                '#d9d0c4',
                [
                    (0, -8),
                    (p.plug / 2, -8),
                    (p.plug / 2, 0),
                    (p.plug / 2 + 4, 0),
                    (p.plug / 2 + 4, 4),
                    (0, 4),
                ],
                24,
            ).moved(x, y, z)
        )
        if i % 3 == 0:
            for a in np.arange(0, 360, 60):
                q = np.radians(a + i * 20)
                out.append(
                    tube(
                        'Coral',
                        tint,
                        curve(
                            [
                                (x, y, z + 3),
                                (x + 4 * np.cos(q), y + 4 * np.sin(q), z + 10),
                                (x + 7 * np.cos(q), y + 7 * np.sin(q), z + 19 + 3 * np.cos(a)),
                            ]
                        ),
                        [2.4, 1.6],
                        8,
                    )
                )
        elif i % 3 == 1:
            out += [
                ball(
                    'Coral',
                    tint,
                    (
                        x + 5.4 * np.cos(k * 2.4) * (k > 0),
                        y + 5.4 * np.sin(k * 2.4) * (k > 0),
                        z + 7 + 2.4 * (k == 0),
                    ),
                    4.4,
                    14,
                )
                for k in range(6)
            ]
        else:
            out.append(
                lathe(
                    'Coral',
                    tint,
                    [(0, 3), (3, 3), (4, 10), (10, 15), (10, 17), (3, 13), (0, 12)],
                    40,
                    lambda a, r, h: r * (1 + 0.1 * np.cos(7 * a)),
                ).moved(x, y, z)
            )
    return body, up + out


@part(
    id='spiral_hermit_crab_shells',
    name='Spiral hermit crab shells',
    cat='petgear',
    sub='Fish and reptiles',
    blurb='Three new homes in growing sizes. Hermit crabs move house when they grow, and they are choosy.',
    note='Print with supports and a brim, smooth the opening with fine sandpaper. Natural PLA or PETG without pigments is safest.',
    settings=[
        number('mouth', 'Smallest opening', 14, 12, 26, 1, 'mm'),
        number('grow', 'Next size', 25, 10, 40, 5, '%'),
        number('turns', 'Turns', 3.5, 2.5, 4.5, 0.5),
        color('one', 'Small', CREAM),
        color('two', 'Middle', BLUSH),
        color('three', 'Large', TEAL),
    ],
    look={'tilt': 26, 'turn': 12},
)
def spiral_hermit_crab_shells(p):
    def shell(mouth, tint, name):
        """A shell with its tip up, designed for an opening with a radius of 10 mm."""
        t = np.linspace(0, 1, 40 * int(np.ceil(p.turns)))
        a = 2 * np.pi * p.turns * (t - 1)
        size_ = 11.6 * np.exp(1.9 * (t - 1) * p.turns / 3)
        far = size_ * 0.98
        high = 46 * (1 - (size_ / 11.6)) + 11.2
        path = np.column_stack([far * np.cos(a), far * np.sin(a), high])
        ring_ = np.linspace(0, 2 * np.pi, 28, endpoint=False)
        way = np.gradient(path, axis=0)
        way /= np.linalg.norm(way, axis=1)[:, None]
        out = np.column_stack([np.cos(a), np.sin(a), 0 * a])
        out -= way * (out * way).sum(1)[:, None]
        out /= np.linalg.norm(out, axis=1)[:, None]
        upw = np.cross(way, out)

        def rings(r):
            bump = 1 + 0.045 * np.cos(2 * np.pi * p.turns * 9 * t)[:, None]
            return path[:, None] + (r[:, None] * bump)[:, :, None] * (
                np.cos(ring_)[None, :, None] * out[:, None] + np.sin(ring_)[None, :, None] * upw[:, None]
            )

        skin = rings(size_)
        hollow = rings(np.maximum(size_ - 1.7, size_ * 0.4))
        start = int(len(t) * 0.3)
        body = loft(name, tint, np.concatenate([skin, hollow[start:][::-1]]))
        k = mouth / 20
        low = body.points[:, 2].min()
        cut = body.moved(0, 0, -low - 0.8)
        flat = cut.mapped(lambda q: np.column_stack([q[:, 0], q[:, 1], np.maximum(q[:, 2], 0)]))
        # Mirror the shell. Hermit crabs are curled to the right and don't fit into a shell that winds to the
        # left.
        return flat.scaled(k).mirrored()

    sizes = [p.mouth * (1 + p.grow / 100) ** i for i in range(3)]
    sets = [
        [shell(m, tint, name)]
        for m, tint, name in zip(sizes, (p.one, p.two, p.three), ('Small', 'Middle', 'Large'))
    ]
    flat = row(sets, 5)
    # For the picture: a crab that looks out of the largest shell.
    big = flat[-1]
    k = sizes[-1] / 20
    x = float((big.points[:, 0].min() + big.points[:, 0].max()) / 2)
    crab = []
    for s in (-1, 1):
        crab += [
            tube(
                'Crab',
                '#d9603a',
                curve([(11 + s * 3, 4, 11), (11 + s * 4, 12, 15), (11 + s * 5, 15, 21)]),
                [1.1, 0.8],
                8,
            ),
            ball('Eyes', INK, (11 + s * 5, 15, 22), 1.9, 12),
        ]
        crab += [
            tube(
                'Crab',
                '#d9603a',
                curve([(11 + s * 5, 4, 8), (11 + s * 13, 14, 8), (11 + s * 12, 22, 3)]),
                [2.6, 2],
                10,
            ),
            ball('Crab', '#d9603a', (11 + s * 10, 24, 5), (4.4, 6, 4), 16),
        ]
        crab += [
            tube(
                'Crab',
                '#d9603a',
                curve(
                    [
                        (11 + s * 5, 6, 6),
                        (11 + s * (16 + j * 3), 10 - j * 6, 9),
                        (11 + s * (20 + j * 2), 12 - j * 8, 0.6),
                    ]
                ),
                [1.5, 0.7],
                8,
            )
            for j in (0, 1)
        ]
    crab.append(ball('Crab', '#d9603a', (11, 4, 9), (7, 9, 6), 20))
    crab = [b.scaled(k).mirrored().moved(x) for b in crab]
    spin_ = lambda bodies: [b.turned('z', 180) for b in bodies]
    return flat, spin_(flat + crab)
