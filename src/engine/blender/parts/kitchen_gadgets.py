"""Small tools for cooking, opening and closing."""

import numpy as np
from kit import props
from kit.cake import cake, dome, sunk
from kit.colors import CREAM, GREEN, INK, MOSS, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.fits import cutter
from kit.household import screw_holes, side
from kit.outline import arc, blob, circle, curve, polygon, rect, stroke
from kit.outlines import drawing, shape
from kit.place import moved, stand, stick, turned
from kit.solid import ball, block, cup, lathe, loft, ribs, tube
from kit.text import text
from kit.work import both, box, diff, inter, mirror, move, offset, soften, spin, union

from .registry import part
from .settings import color, number, select
from .settings import text as words

HAND = 'Wash by hand: the dishwasher bends PLA.'


def toothed(region, deep=1.2, apart=4.0, gentle=0.5):
    """Returns the outline with small teeth along it, which grip a lid."""
    line = region[0]
    step = np.hypot(*(np.roll(line, -1, 0) - line).T)
    way = np.concatenate([[0], np.cumsum(step)])
    n = max(12, int(way[-1] / apart)) * 4
    at = np.arange(n) / n * way[-1]
    loop = np.vstack([line, line[:1]])
    p = np.column_stack([np.interp(at, way, loop[:, 0]), np.interp(at, way, loop[:, 1])])
    ahead = np.roll(p, -1, 0) - np.roll(p, 1, 0)
    ahead /= np.maximum(np.hypot(*ahead.T), 1e-9)[:, None]
    normal = np.column_stack([ahead[:, 1], -ahead[:, 0]])
    return soften(
        [p + normal * np.where(np.arange(n) % 4 < 2, deep / 2, -deep / 2)[:, None]], gentle * 0.5, 0
    )


@part(
    id='jar_opener',
    name='Jar opener',
    cat='kitchen',
    sub='Gadgets',
    blurb='One long handle, a toothed mouth for every lid from soda bottle to pickle jar. Gentle on hands that hurt.',
    note='Print with four walls and 40 % infill. A wide rubber band around a smooth lid keeps it from slipping.',
    settings=[
        number('big', 'Biggest lid', 88, 60, 100, 1, 'mm'),
        number('handle', 'Handle length', 105, 70, 130, 5, 'mm'),
        number('thick', 'Thickness', 9, 7, 14, 1, 'mm'),
        color('body', 'Opener', RED),
        color('grip', 'Grip', CREAM),
    ],
    look={'tilt': 56, 'turn': 18},
    fits='Opener, Lid',
)
def jar_opener(p):
    # The teeth reach 0.7 mm into the opening. The lid still fits in.
    r = p.big / 2 + 1.2
    # The opening narrows, so that every lid finds a place where it sits tight. The narrow end fits a bottle
    # cap of 28 mm. If the opening narrowed faster, lids would slip out instead of turning.
    end = 12.0
    deep = -r * 0.36 - (r * 0.93 - end) * 2.3
    mouth = soften(
        union(
            move(circle(r), 0, 0),
            move(circle(end), 0, deep),
            polygon([(-r * 0.93, -r * 0.36), (r * 0.93, -r * 0.36), (end, deep), (-end, deep)]),
        ),
        1,
        2,
    )
    frame = offset(mouth, 9)
    low = box(frame)[1]
    handle = stroke(curve([(0, low + 8), (1, low - p.handle * 0.5), (-2, low - p.handle)]), [28, 22, 30])
    body = soften(union(frame, handle), 0, 12)
    grip = [move(spin(circle(9, squash=0.28), 0), 0, low - p.handle * (0.3 + 0.12 * i)) for i in range(6)]
    hole = move(circle(5), -2, low - p.handle)
    out = cake(
        [
            (body, 0, p.thick, 'Opener', {'top': 1.6, 'foot': 0.5}),
            (toothed(mouth, 1.4, 5), -1, 99, None),
            (union(*grip), p.thick, p.thick + 1.2, 'Grip', {'top': 0.5}),
            (hole, -1, 99, None),
        ],
        {'Opener': p.body, 'Grip': p.grip},
    )
    out = [b.turned('z', 45) for b in out]
    # For the picture: a jar below the opener, with its lid in the opening.
    k = p.big / 2
    jar = [
        lathe('Jar', '#8fae62', [(0, -85), (k, -85), (k + 3, -80), (k + 3, -14), (k - 4, -5), (0, -5)], 64),
        lathe(
            'Lid',
            MUSTARD,
            [(0, -6), (k, -6), (k, p.thick - 1), (k - 1.5, p.thick + 0.4), (0, p.thick + 0.4)],
            64,
        ),
    ]
    return out, out + moved(jar, 0, 0)


@part(
    id='under_cabinet_jar_opener',
    name='Under-cabinet jar opener',
    cat='kitchen',
    sub='Gadgets',
    blurb='Hidden under a cabinet: push the lid into the toothed wedge and turn the jar with both hands.',
    note="Four countersunk screws, shorter than the cabinet's floor is thick.",
    settings=[
        number('big', 'Biggest lid', 95, 60, 120, 1, 'mm'),
        number('small', 'Smallest lid', 25, 18, 45, 1, 'mm'),
        color('body', 'Opener', TEAL),
        color('teeth', 'Teeth', MUSTARD),
    ],
    look={'tilt': -28, 'turn': 20, 'wall': True},
)
def under_cabinet_jar_opener(p):
    # Even the biggest lid can go in slightly before it meets the teeth on both sides.
    a, b, l = p.big * 0.52 + 3.5, p.small / 2, p.big * 1.45
    wedge = polygon([(-a, -1), (a, -1), (b * 0.8, l), (-b * 0.8, l)])
    teeth = [
        polygon(
            [
                (a + (b * 0.8 - a) * t, l * t),
                (a + (b * 0.8 - a) * (t + 0.5 / n) - 2.6, l * (t + 0.6 / n)),
                (a + (b * 0.8 - a) * (t + 1 / n), l * (t + 1 / n)),
            ]
        )
        for n in [int(l / 6)]
        for t in np.arange(n) / n
    ]
    plate = soften(polygon([(-a - 20, 0), (a + 20, 0), (b + 24, l + 16), (-b - 24, l + 16)]), 12, 0)
    jaw = diff(plate, wedge)
    strip = both(union(*teeth, stroke([(a + 1.6, 1), (b * 0.8 + 1.6, l)], 4)))
    strip = inter(strip, offset(plate, -0.6))
    holes = both(screw_holes((a + 10, 12), (b + 13, l - 2)))
    sink = both(screw_holes((a + 10, 12), (b + 13, l - 2), radius=4.4))
    # The word is upright for a person who stands in front of the cabinet and looks up.
    shield = move(spin(text('OPEN', 9, 'bebas', spacing=1), 180), 0, l + 9)
    out = cake(
        [
            (plate, 0, 3, 'Opener', {'foot': 0.5}),
            (jaw, 3, 12, 'Opener', {'top': 1.4}),
            (strip, 3, 12, 'Teeth'),
            (shield, 12, 12.8, 'Teeth'),
            (holes, -1, 99, None),
            (sink, 8, 99, None),
        ],
        {'Opener': p.body, 'Teeth': p.teeth},
    )
    # For the picture, seen from below: the opener under a cabinet, and a jar on its way in.
    up = turned(out, 'y', 180)
    wide, deep, y0 = 2 * a + 90, l + 60, -26
    middle = y0 + deep / 2
    cabinet = [block('Cabinet', CREAM, wide, deep, 76, 2, (0, middle, 0))]
    for s in (-1, 1):
        x = s * (wide / 4)
        cabinet += [
            block('Door', '#f7f1e2', wide / 2 - 4, 8, 70, 2, (x, y0 - 4, 3)),
            ball('Knob', WOOD, (s * 16, y0 - 12, 22), 6.5),
        ]
    r = a * 0.72
    jar = [
        lathe('Lid', RED, [(0, -18), (r, -18), (r, -1), (r - 1, 0), (0, 0)], 72, ribs(60, 0.8)),
        lathe(
            'Jar',
            '#e9a13b',
            [(0, -118), (r * 0.9, -118), (r * 1.06, -108), (r * 1.06, -34), (r * 0.9, -20), (0, -18)],
            72,
        ),
        lathe('Label', CREAM, [(r, -94), (r * 1.08, -94), (r * 1.08, -50), (r, -50)], 72),
    ]
    return out, up + cabinet + moved(jar, 0, l * 0.12, -46)


COOKIES = {
    'heart': 'Heart',
    'star': 'Star',
    'cat': 'Cat',
    'dinosaur': 'Dinosaur',
    'unicorn': 'Unicorn',
    'flower': 'Flower',
    'rocket': 'Rocket',
    'tree': 'Tree',
    'pumpkin': 'Pumpkin',
    'bunny': 'Bunny',
    'gingerbread': 'Gingerbread man',
}


@part(
    id='cookie_cutter',
    name='Cookie cutter',
    cat='kitchen',
    sub='Gadgets',
    blurb='Pick a shape and the size of your cookies. A broad rim for the hand, a thin edge for the dough.',
    note=HAND,
    settings=[
        select('shape', 'Shape', 'dinosaur', COOKIES),
        number('wide', 'Cookie size', 80, 40, 130, 1, 'mm'),
        number('high', 'Height', 15, 11, 25, 1, 'mm'),
        color('cutter', 'Cutter', RED),
    ],
    look={'tilt': 44, 'turn': 14},
)
def cookie_cutter(p):
    region, lines = drawing(p.shape, p.wide)
    region = soften(offset(region, 0.6), 0.4, 1.2)
    out = cake(cutter(region, p.high, 'Cutter'), {'Cutter': p.cutter})
    small = offset(region, -0.8)
    cookie = cake(
        [
            (small, 0, 6, 'Cookie', {'top': 2.2}),
            (inter(offset(lines, 0.3), offset(small, -2)) if lines else [], 5.4, 6.8, 'Icing'),
        ],
        {'Cookie': '#d9a25f', 'Icing': '#fdf6e6'},
    )
    return out, out + moved(turned(cookie, 'z', -14), p.wide * 0.72, -p.wide * 0.62)


OPEN = 14.0
"""By how many degrees a bag clip is open when it prints"""


def bag_clip(l, name, tint, opened):
    """A clip with two arms, `l` mm long, as it prints. `opened`: angle between the arms in degrees; at 0,
    they lie on each other along y = 0."""
    # x of the point that both arms turn about when the bow at their end bends. The ridge of one arm then
    # meets the groove of the other along its whole length.
    about = -2.7
    arm = lambda y: union(move(rect(l, 7), l / 2, y), move(circle(3.5), l, y))
    groove = stroke([(4, -0.7), (l - 4, -0.7)], 2.8)
    lower = diff(union(arm(-4), move(rect(9, 4), l - 1, -5.5)), groove)
    # The hook snaps around the tip of the lower arm.
    hook = union(
        stroke([(l, 6.4), (l + 5.6, 6.4), (l + 5.6, -7.6)], 2.1),
        polygon([(l + 2.2, -7.6), (l + 6.65, -7.6), (l + 6.65, -12.4), (l + 5.4, -12.4), (l + 2.2, -8.8)]),
    )
    upper = union(arm(4), stroke([(6, -0.9), (l - 6, -0.9)], 2), hook)
    lower, upper = (soften(region, 0.3, 0.4) for region in (lower, upper))
    c, s = np.cos(np.radians(opened / 2)), np.sin(np.radians(opened / 2))
    r = 4 - about * s / c
    bow = stroke(arc(r, 90 + opened / 2, 270 - opened / 2) + (about - about * c + (r - 4) * s, 0), 1.4)
    body = union(spin(upper, opened / 2, (about, 0)), spin(lower, -opened / 2, (about, 0)), bow)
    dots = union(*[move(circle(1.4), x, 4.3) for x in np.linspace(16, l - 16, int(l / 14))])
    dots = spin(dots, opened / 2, (about, 0))
    return cake(
        [(body, 0, 10, name, {'top': 0.6, 'foot': 0.3}), (dots, 10, 11, 'Dots')], {name: tint, 'Dots': CREAM}
    )


@part(
    id='flex_chip_bag_clips',
    name='Chip bag clips',
    cat='kitchen',
    sub='Gadgets',
    blurb='Print them open, press shut and click: three clips in three lengths keep chips crisp and flour shut.',
    note='PETG or tough PLA; bend the bow slowly the first time.',
    settings=[
        number('long', 'Longest clip', 150, 90, 230, 5, 'mm'),
        number('count', 'Clips', 3, 1, 4),
        color('one', 'First color', RED),
        color('two', 'Second color', MUSTARD),
        color('three', 'Third color', TEAL),
    ],
    look={'tilt': 50, 'turn': 18},
)
def flex_chip_bag_clips(p):
    tints = (('First', p.one), ('Second', p.two), ('Third', p.three))
    clips = [(p.long * (1 - 0.2 * i), *tints[i % 3]) for i in range(p.count)]
    flat, y = [], 0
    for clip in clips:
        flat += moved(turned(bag_clip(*clip, OPEN), 'z', OPEN / 2), 0, y)
        y -= clip[0] * 0.8 * np.tan(np.radians(OPEN)) + 24

    def show():
        half = cake(
            [
                (move(rect(118, 20), 0, -77), 0, 0.2, 'Bag'),
                (soften(rect(118, 150), 4), 0, 0.2, 'Bag', {'lift': dome(15, 50)}),
                (shape('star', 44), 0.2, 1, 'Star'),
            ],
            {'Bag': '#e6b64a', 'Star': RED},
        )
        bag = half + [b.scaled(1, 1, -1) for b in half[:1]]
        first, *others = [bag_clip(*clip, 0) for clip in clips]
        on = moved(turned(turned(first, 'x', 90), 'y', 180), p.long / 2, -75)
        lying = [b for i, one in enumerate(others) for b in moved(turned(one, 'z', 84), 84 + i * 26, -64)]
        return moved(bag + on, 0, 0, 15) + lying

    return flat, show


@part(
    id='ribbed_citrus_juicer',
    name='Citrus juicer',
    cat='kitchen',
    sub='Gadgets',
    blurb='A ribbed cone on a saucer that holds back the seeds and pours without a drop beside the glass.',
    note='Wash right after use, by hand. Print with 4 walls so that no juice seeps in.',
    settings=[
        select('fruit', 'Fruit', 'lemon', {'lemon': 'Lemons and limes', 'orange': 'Oranges'}),
        number('ribs', 'Ribs', 9, 6, 14),
        number('wide', 'Saucer width', 120, 100, 160, 5, 'mm'),
        color('juicer', 'Juicer', MUSTARD),
    ],
    look={'tilt': 32, 'turn': 30},
)
def ribbed_citrus_juicer(p):
    R = p.wide / 2
    cr, ch = (24, 40) if p.fruit == 'lemon' else (33, 52)
    flute = lambda a, r, z: (
        r * (1 - 0.2 * np.abs(np.sin(a * p.ribs / 2)) ** 0.7 * np.clip((ch + 6 - z) / ch * 1.5, 0, 1))
    )
    cone = lathe(
        'Juicer',
        p.juicer,
        [
            (0, 2),
            (cr, 2),
            *[(cr * np.cos(t) ** 0.75, 4 + ch * np.sin(t)) for t in np.linspace(0, np.pi / 2 - 0.08, 22)],
            (0, ch + 4.6),
        ],
        p.ribs * 14,
        flute,
        1.6,
    )

    def lip(a, r, z):
        near = np.exp(-((np.angle(np.exp(1j * (a + np.pi / 2))) / 0.2) ** 2))
        return r + near * np.clip((z - 9) / 12, 0, 1) * 10

    bowl = lathe(
        'Juicer',
        p.juicer,
        cup([(R * 0.74, 0), (R * 0.93, 10), (R, 22)], 2.6, 2.6, smooth_inside=False),
        160,
        lip,
        1.5,
    )
    dam = [
        lathe('Juicer', p.juicer, [(0, 0), (1.6, 0), (1.6, 8), (0, 9)], 16)
        .moved(cr + 5)
        .turned('z', 360 * i / 24)
        for i in range(24)
    ]
    out = [cone, bowl, *dam]
    half_ = [
        lathe(
            'Lemon',
            '#f2c230',
            [
                (0, 0),
                (26, 0),
                (26, 2),
                *[(26 * np.cos(t), 2 + 26 * np.sin(t)) for t in np.linspace(0, 1.5, 12)],
                (0, 29),
            ],
            48,
        ),
        lathe('Pulp', '#fae38e', [(0, -0.4), (23, -0.4), (23, 1), (0, 1)], 48),
    ]
    half_ += [
        b.moved(0, 0, -0.8)
        for b in cake(
            [(union(*[spin(stroke([(3, 0), (21, 0)], 1.4), 45 * i) for i in range(8)]), 0, 1, 'Pith')],
            {'Pith': '#fdf6dc'},
        )
    ]
    lying = [b.turned('x', -128).turned('z', 20).moved(R + 30, -R * 0.6, 22) for b in half_]
    return out, out + lying


@part(
    id='level_measuring_spoons',
    name='Level measuring spoons',
    cat='kitchen',
    sub='Gadgets',
    blurb='From a quarter teaspoon to a tablespoon: flat rims to strike level, clear numbers on the handles, one ring for all.',
    note=HAND + ' Supports in the cups keep them exact.',
    settings=[
        select('set', 'Set', 'four', {'four': '1 tbsp, 1 tsp, ½, ¼', 'six': 'With ¾ and ⅛ teaspoon'}),
        number('handle', 'Handle length', 68, 50, 100, 2, 'mm'),
        color('one', 'First color', TEAL),
        color('two', 'Second color', MUSTARD),
        color('ink', 'Numbers', CREAM),
    ],
    look={'tilt': 50, 'turn': -20},
)
def level_measuring_spoons(p):
    sizes = [('1 TBSP', 14.79), ('1 TSP', 4.93), ('1/2 TSP', 2.46), ('1/4 TSP', 1.23)]
    if p.set == 'six':
        sizes = [sizes[0], sizes[1], ('3/4 TSP', 3.7), *sizes[2:], ('1/8 TSP', 0.62)]
    parts = []
    for i, (label, ml) in enumerate(sizes):
        name, tint = (('First', p.one), ('Second', p.two))[i % 2]
        # The cup is a cylinder as high as its radius, so it holds pi r³.
        r = (ml * 1000 / np.pi) ** (1 / 3)
        t = 1.6
        high = r + t
        cup_ = circle(r + t)
        handle = soften(union(stroke([(0, 0), (r + p.handle, 0)], 13), cup_), 0, 5)
        word = move(text(label, 6.4, 'montserrat', fit=(p.handle - 16, 7)), r + p.handle / 2 - 1, 0)
        end = move(circle(2.4), r + p.handle, 0)
        # The spoons print upside down, so that rims and handles lie flat on the print bed. That is why the
        # labels are recessed into this side.
        one = cake(
            [
                (handle, 0, 2.6, name),
                (cup_, 0, high, name, {'top': 1.2}),
                (circle(r), -1, high - t, None),
                *sunk(mirror_y(word), 'Numbers'),
                (end, -1, 9, None),
            ],
            {name: tint, 'Numbers': p.ink},
        )
        parts.append(one)
    flat, y = [], 0.0
    for i, one in enumerate(parts):
        r = (sizes[i][1] * 1000 / np.pi) ** (1 / 3) + 1.6
        flat += moved(one, 0, -y - max(r, 7))
        y += 2 * max(r, 7) + 4
    up = []
    for i, one in enumerate(parts):
        ends = (sizes[i][1] * 1000 / np.pi) ** (1 / 3) + p.handle
        high = (sizes[i][1] * 1000 / np.pi) ** (1 / 3) + 1.6
        spread = (i - (len(parts) - 1) / 2) * (100 / len(parts) + 6)
        up += [b.turned('x', 180).moved(-ends, 0, high).turned('z', spread) for b in one]
    return flat, up + props.key_ring(9, 0, 16, 9)


def mirror_y(region):
    return [(a * (1, -1))[::-1] for a in region]


@part(
    id='turntable_utensil_caddy',
    name='Turning utensil caddy',
    cat='kitchen',
    sub='Storage and racks',
    blurb='Four rooms for spoons, whisks and spatulas. It turns on its foot, so what you need comes to the front.',
    note='Not for hot pans or wet food; wash by hand.',
    settings=[
        number('wide', 'Width', 115, 100, 180, 5, 'mm'),
        number('high', 'Height', 125, 90, 170, 5, 'mm'),
        number('rooms', 'Rooms', 4, 2, 6),
        color('caddy', 'Caddy', TEAL),
        color('foot', 'Foot', CREAM),
    ],
    look={'tilt': 20, 'turn': 20},
)
def turntable_utensil_caddy(p):
    r, h = p.wide / 2, p.high
    fluted = lambda a, q, z: q + 1.1 * np.abs(np.cos(a * 18)) * (q > r - 2.2)
    shell = lathe(
        'Caddy',
        p.caddy,
        [
            (5.4, 0),
            (r - 3, 0),
            (r, 3),
            (r, h - 1.4),
            (r - 1.4, h),
            (r - 2.8, h - 1.4),
            (r - 2.8, 3.4),
            (7.6, 3.4),
            (7.6, 14),
            (0, 17),
            (0, 13.5),
            (5.4, 11),
        ],
        216,
        fluted,
        6,
    )
    walls = cake(
        [
            (
                union(
                    *[spin(move(rect(r - 2, 2.4), (r - 2) / 2), 360 * i / p.rooms) for i in range(p.rooms)]
                ),
                3,
                h * 0.86,
                'Caddy',
                {'top': 0.8},
            ),
            (circle(6.5), 0, 13, None),
        ],
        {'Caddy': p.caddy},
    )
    foot = [
        lathe(
            'Foot',
            p.foot,
            [
                (0, 0),
                (r + 3, 0),
                (r + 4, 1),
                (r + 4, 3),
                (r + 2.6, 4.4),
                (r - 12, 4.4),
                (r - 13, 6),
                (r - 17, 6),
                (r - 18, 4.4),
                (5, 4.4),
                (5, 13),
                (4, 14.4),
                (0, 15),
            ],
            96,
        )
    ]
    tools = []
    for i, (x, y, lean, tint) in enumerate(
        (
            (-r * 0.45, r * 0.4, -9, '#c08a4e'),
            (r * 0.4, r * 0.45, 8, RED),
            (-r * 0.35, -r * 0.35, -5, '#e0bd86'),
            (r * 0.45, -r * 0.3, 11, MUSTARD),
        )
    ):
        long = 190 + 14 * (i % 3)
        if i == 1:
            head = diff(rect(44, 58, 8), *[move(rect(4, 34, 2), k, 0) for k in (-10, 0, 10)])
            tool = cake(
                [(union(move(head, 0, long), stroke([(0, 0), (0, long - 28)], 9)), 0, 4, 'Tool', {'top': 1})],
                {'Tool': tint},
            )
        else:
            tool = cake(
                [
                    (
                        union(
                            move(circle(19, squash=1.4), 0, long), stroke([(0, 0), (0, long - 20)], [10, 8])
                        ),
                        0,
                        5,
                        'Tool',
                        {'top': 1.6},
                    )
                ],
                {'Tool': tint},
            )
        tools += [b.turned('y', lean).moved(x * 0.7, y, 9) for b in stand(tool)]
    return [shell, *walls, *moved(foot, 2 * r + 14)], moved([shell, *walls], 0, 0, 6.3) + foot + tools


@part(
    id='spice_lid_word_toppers',
    name='Spice lid labels',
    cat='kitchen',
    sub='Storage and racks',
    blurb='Round caps that sit on your spice jars and say what is inside. Read from above, in the drawer.',
    settings=[
        words(
            'names',
            'Spices, with commas',
            'Basil, Curry, Paprika, Cumin, Thyme, Chili',
            110,
            names=9,
            needed=True,
        ),
        number('lid', 'Lid width', 44, 30, 70, 0.5, 'mm'),
        number('deep', 'Rim height', 8, 4, 14, 1, 'mm'),
        color('cap', 'Caps', GREEN),
        color('ink', 'Words', CREAM),
    ],
    look={'tilt': 48, 'turn': 14},
)
def spice_lid_word_toppers(p):
    r = p.lid / 2 + 0.25
    icons = ['leaf', 'flame', 'flower', 'star', 'wheat_sprig', 'sun']
    caps = []
    for i, name in enumerate(p.names):
        word = text(name, r * 0.42, 'montserrat', fit=(r * 1.62, r * 0.5))
        art = move(shape(icons[i % 6], r * 0.56), 0, r * 0.56)
        line = move(rect(r * 0.9, 1, 0.5), 0, -r * 0.46)
        # The caps print on their faces.
        caps.append(
            cake(
                [
                    (circle(r + 2), 0, 2.4, 'Caps', {'foot': 0.5}),
                    (diff(circle(r + 2), circle(r)), 2.4, 2.4 + p.deep, 'Caps'),
                    *sunk(mirror(union(word, art, line)), 'Words'),
                ],
                {'Caps': p.cap, 'Words': p.ink},
            )
        )
    n = 3 if len(caps) > 2 else len(caps)
    flat = [
        b for i, one in enumerate(caps) for b in moved(one, (i % n) * (2 * r + 9), -(i // n) * (2 * r + 9))
    ]
    show = []
    for i, one in enumerate(caps):
        x, y = (i % n) * (2 * r + 10), -(i // n) * (2 * r + 10)
        tint = ('#7d9a4b', '#d99a2b', '#b8402a', '#b58a4c', '#5f7f4a', '#a62b20')[i % 6]
        show += [
            lathe('Jar', tint, [(0, 0), (r + 0.6, 0), (r + 0.6, 34), (r - 2, 38), (0, 38)], 48).moved(x, y)
        ] + [b.turned('y', 180).moved(x, y, 48) for b in one]
    return flat, show


def knife(x, y, z, long, tint=INK, lean=0.0):
    """For the picture: a knife handle that sticks out of a block."""
    grip = soften(union(rect(22, 96, 8), move(rect(26, 12, 5), 0, 42)), 0, 4)
    rivets = union(*[move(circle(2), 0, k) for k in (-26, 0, 26)])
    out = stand(
        cake(
            [
                (move(grip, 0, 48), 0, 13, 'Handle', {'top': 3, 'foot': 3}),
                (move(rivets, 0, 48), 13, 13.5, 'Rivets'),
            ],
            {'Handle': tint, 'Rivets': props.SILVER},
        ),
        0,
        6.5,
    )
    out += stand(cake([(move(rect(long, 40), 0, -19), 0, 2.4, 'Blade')], {'Blade': props.SILVER}), 0, 1.2)
    return [b.turned('x', lean).moved(x, y, z) for b in out]


@part(
    id='slotted_universal_knife_block',
    name='Universal knife block',
    cat='kitchen',
    sub='Storage and racks',
    blurb='Rows of slim fins take any knife in any place, and the block leans toward you.',
    note='Print with four walls and 30 % infill: the heavier, the steadier it stands.',
    settings=[
        number('wide', 'Width', 130, 90, 180, 5, 'mm'),
        number('high', 'Height', 210, 120, 240, 5, 'mm', hint='A little more than your longest blade.'),
        number('gap', 'Room between fins', 5, 3.5, 8, 0.5, 'mm'),
        color('block', 'Block', CREAM),
        color('fins', 'Fins', NIGHT),
    ],
    look={'tilt': 26, 'turn': 30},
)
def slotted_universal_knife_block(p):
    w, h, d = p.wide, p.high, 90.0
    lean = 14
    shift = np.tan(np.radians(lean))
    outer, inner = rect(w, d, 16, 6)[0], rect(w - 8, d - 8, 12, 6)[0]
    at = lambda loop, z: np.column_stack([loop[:, 0], loop[:, 1] + z * shift, np.full(len(loop), z)])
    shell = loft('Block', p.block, [at(outer, 0), at(outer, h), at(inner, h), at(inner, 3.4)])
    n = int((w - 12) / (p.gap + 2.4))
    fin = polygon(
        [
            (-d / 2 + 3 + 3 * shift, 3),
            (d / 2 - 3 + 3 * shift, 3),
            (d / 2 - 3 + (h - 6) * shift, h - 6),
            (-d / 2 + 3 + (h - 6) * shift, h - 6),
        ]
    )
    fins = [b for i in range(n) for b in side('Fins', p.fins, fin, 2.4, (i - (n - 1) / 2) * (p.gap + 2.4))]
    # A long foot below the leaning side keeps the block from tipping over.
    toe = cake(
        [
            (
                move(rect(w, d + h * shift * 0.9, 16), 0, h * shift * 0.45),
                0,
                5,
                'Block',
                {'foot': 0.6, 'top': 2},
            )
        ],
        {'Block': p.block},
    )
    out = [shell, *fins, *toe]
    knives = []
    for i, (x, y) in enumerate(((-0.3, 14), (-0.05, 10), (0.2, 16), (0.36, 8), (-0.18, -22), (0.1, -24))):
        x = round(x * w / (p.gap + 2.4)) * (p.gap + 2.4) + (0 if n % 2 == 0 else (p.gap + 2.4) / 2)
        k = knife(0, 0, 24, 20, (RED, TEAL, MUSTARD, RED, TEAL, MUSTARD)[i])
        knives += [
            b.turned('z', 90)
            .scaled(0.82 if i > 3 else 0.95)
            .turned('x', -lean)
            .moved(x, y + h * shift, h - 2)
            for b in k
        ]
    return out, out + knives


@part(
    id='coffee_scoop_bag_clip',
    name='Coffee scoop and bag clip',
    cat='kitchen',
    sub='Gadgets',
    blurb='Measures a heaped two tablespoons, then its long handle clamps the bag shut. Never lose the scoop again.',
    note=HAND,
    settings=[
        number('ml', 'Scoop', 30, 10, 45, 1, hint='In milliliters. 30 are two tablespoons.'),
        number('long', 'Handle length', 110, 80, 150, 5, 'mm'),
        color('scoop', 'Scoop', RED),
        color('art', 'Cup', CREAM),
    ],
    look={'tilt': 34, 'turn': -24},
)
def coffee_scoop_bag_clip(p):
    r = (p.ml * 1000 / np.pi / 1.1) ** (1 / 3)
    high = 1.1 * r + 2
    l = p.long
    # The handle consists of two springy arms. The folded edge of the coffee bag slides in between them from
    # the end. The slit is hardly wider than the bag, and its waves hold the bag.
    start = r + 1
    arms = union(
        stroke([(start - 3, 2.9), (start + l, 2.9), (start + l + 6, 7.5)], 6),
        stroke([(start - 3, -2.9), (start + l, -2.9), (start + l + 6, -7.5)], 6),
        move(circle(9), start + 4, 0),
    )
    x = np.arange(start + 16, start + l + 8)
    slit = stroke(np.column_stack([x, 0.7 * np.sin(x * np.pi / 6)]), 0.7)
    handle = cake(
        [
            (diff(arms, slit), 0, 9, 'Scoop', {'top': 1.2, 'foot': 0.4}),
            (circle(r), -1, 99, None),
        ],
        {'Scoop': p.scoop},
    )
    bowl = [
        lathe(
            'Scoop',
            p.scoop,
            [
                (0, 0),
                (r + 1, 0),
                (r + 2, 1),
                (r + 2, high - 0.6),
                (r + 1.4, high),
                (r + 0.4, high),
                (r, high - 0.6),
                (r, 2),
                (0, 2),
            ],
            80,
        )
    ]
    art = stick(
        cake([(shape('coffee_cup', high * 0.66), 0, 1.4, 'Cup')], {'Cup': p.art}), r + 2, high * 0.52, -90
    )
    out = handle + bowl + art
    beans = [
        ball(
            'Beans', '#4a2c1a', (q * np.cos(a), q * np.sin(a), high - 3 + (1 - q / r) * 6), (4.4, 3, 2.6), 12
        )
        for a, q in ((i * 2.4, r * 0.84 * (i / 26) ** 0.5) for i in range(26))
    ]
    spilled = [
        ball('Beans', '#4a2c1a', (x, y, 2.4), (4.4, 3, 2.4), 12)
        for x, y in ((-r - 10, -8), (-r - 16, 4), (-r * 0.6, -r - 12), (r * 0.5, -r - 9))
    ]
    return out, out + beans + spilled


@part(
    id='herb_leaf_stripper',
    name='Herb leaf stripper',
    cat='kitchen',
    sub='Gadgets',
    blurb='Pull a stem of thyme, rosemary or kale through the hole that fits: the leaves stay behind.',
    note=HAND,
    settings=[
        number('long', 'Length', 125, 90, 170, 5, 'mm'),
        number('thick', 'Thickness', 3.4, 2.4, 5, 0.2, 'mm'),
        color('leaf', 'Leaf', GREEN),
        color('veins', 'Veins', MOSS),
    ],
    look={'tilt': 56, 'turn': -22},
)
def herb_leaf_stripper(p):
    k = p.long / 125
    leaf = union(
        blob([(-50, 0, 1), (-30, 24), (8, 30), (44, 14), (62, 0, 1), (44, -14), (8, -30), (-30, -24)], 12),
        stroke([(-62, -3), (-46, 0)], [6, 8]),
    )
    spots = [(36, 0, 1.5), (20, 0, 2.3), (1, 0, 3.3), (-21, 0, 4.8)]
    veins = union(
        stroke([(-56, -1), (54, 0)], [3, 1.4]),
        *[
            stroke(curve([(x, 0), (x + 9, s * 10), (x + 15, s * y)]), [2.2, 1])
            for x, y in ((-40, 19), (-24, 24), (-8, 25), (9, 20), (25, 13))
            for s in (-1, 1)
        ],
    )
    veins = diff(inter(veins, offset(leaf, -2)), *[move(circle(r + 2.4), x, y) for x, y, r in spots])
    holes = union(*[move(circle(r), x, y) for x, y, r in spots])
    rims = union(*[move(circle(r + 2.2), x, y) for x, y, r in spots])
    s = lambda q: [a * k for a in q]
    edge = move(
        s(union(*[move(circle(2.4), x, -28 - 0.02 * (x - 8) ** 2) for x in range(-14, 30, 6)])), 0, -1.4
    )
    out = cake(
        [
            (diff(s(leaf), edge), 0, p.thick, 'Leaf', {'top': 0.9, 'foot': 0.3}),
            (s(veins), p.thick, p.thick + 0.8, 'Veins'),
            (s(rims), p.thick, p.thick + 1.2, 'Veins', {'top': 0.5}),
            (s(holes), -1, 99, None),
        ],
        {'Leaf': p.leaf, 'Veins': p.veins},
    )
    sprig = []
    t = np.linspace(0, 1, 20)
    path = np.column_stack([-21 * k + 0 * t + 8 * t, -4 * t, -26 + 74 * t])
    sprig.append(tube('Stem', '#7a6a3a', path, 1.1, 10))
    for i in range(22):
        q = path[6 + int(i * 13 / 22)]
        if q[2] > 8:
            sprig.append(
                ball('Sprig', '#4f7a45', (5, 0, 0), (5, 1.5, 1), 10)
                .turned('y', -30)
                .turned('z', i * 137)
                .moved(*q)
            )
    return out, out + [b for b in sprig if b.points[:, 2].max() > 3]
