"""More parts for camping, and travel cases for the toiletry bag or pocket."""

import numpy as np
from kit import props
from kit.cake import cake, sunk
from kit.colors import BLUSH, CREAM, GREEN, INK, LILAC, MUSTARD, NIGHT, RED, TEAL
from kit.fits import PLAY
from kit.gear import front
from kit.outline import arc, blob, circle, curve, pie, polygon, rect, stroke
from kit.outlines import shape
from kit.people import head
from kit.place import lit, moved, turned
from kit.plate import plate
from kit.solid import ball, block, lathe, rod, tube
from kit.text import text
from kit.work import diff, inter, mirror, move, offset, soften, spin, union

from .outdoor_camp import ORANGE, cord
from .registry import part
from .settings import check, color, number, select
from .settings import text as words


@part(
    id='gear_clip',
    name='Gear clip',
    cat='outdoor',
    sub='Camping',
    blurb='A springy snap hook for keys, cup and gloves on your pack, with your initials cut into its back.',
    note='PETG. Not for climbing, not for anything that may fall on people.',
    settings=[
        number('long', 'Length', 76, 50, 120, 1, 'mm'),
        words('name', 'Initials', 'LEO', 6),
        number('thick', 'Thickness', 8, 6, 12, 0.5, 'mm'),
        color('clip', 'Clip', TEAL),
        color('ink', 'Initials color', CREAM),
    ],
    look={'tilt': 50, 'turn': 24},
)
def gear_clip(p):
    k = p.long / 76
    outer = [
        a * k
        for a in blob(
            [
                (-26, -38),
                (14, -38),
                (22, -30),
                (24, 0),
                (22, 26),
                (8, 38),
                (-12, 38),
                (-26, 28),
                (-32, 0),
                (-33, -28),
            ],
            10,
        )
    ]
    inner = [
        a * k
        for a in blob(
            [
                (-12, -28),
                (9, -29),
                (14, -22),
                (15, 0),
                (14, 22),
                (4, 29),
                (-8, 29),
                (-15, 20),
                (-18, 0),
                (-17, -20),
            ],
            10,
        )
    ]
    body = diff(outer, inner)
    # The gate (the arm that opens) is thin at its root, so that it bends. It opens only inwards, because its
    # tip lies behind a nose.
    body = diff(
        body,
        move(spin(rect(18 * k, 1.3), -42), 18.6 * k, 16.7 * k),
        move(rect(9 * k, 30 * k, 2), 15 * k + max(3 * k, 2.4) + 4.5 * k, -6 * k),
    )
    word = spin(text(p.name, 8 * k, 'montserrat', fit=(44 * k, 9 * k)), 90)
    one = cake(
        [
            (body, 0, p.thick, 'Clip', {'top': 1, 'foot': 0.6}),
            (move(word, -25 * k, 0), p.thick - 0.4, p.thick + 0.8, 'Initials'),
        ],
        {'Clip': p.clip, 'Initials': p.ink},
    )
    keys = props.key_ring(4 * k, -32 * k, p.thick / 2, 13)
    return one, one + keys


@part(
    id='canister_stabilizer',
    name='Canister stabilizer',
    cat='outdoor',
    sub='Camping',
    blurb='Three wide feet snap under the gas canister, so the soup stays on the stove on uneven ground.',
    note='PETG. It only touches the cool bottom of the canister; keep flames and hot pots away from the plastic.',
    settings=[
        select(
            'size',
            'Canister',
            'mid',
            {'small': '100 g (90 mm)', 'mid': '230 g (110 mm)', 'big': '450 g (110 mm, tall)'},
        ),
        number('reach', 'Foot length', 56, 25, 62, 1, 'mm'),
        number('play', 'Play', 0.4, 0, 1.5, 0.1, 'mm'),
        color('feet', 'Feet', ORANGE),
    ],
    look={'tilt': 18, 'turn': 26},
)
def canister_stabilizer(p):
    R = {'small': 45.0, 'mid': 55.0, 'big': 55.0}[p.size] + p.play
    far = min(R + p.reach, 118)
    arm = lambda a: spin(union(stroke([(R * 0.3, 0), (far - 9, 0)], [30, 18]), move(circle(11), far - 11)), a)
    star_ = soften(union(*[arm(a) for a in (90, 210, 330)], circle(R * 0.5)), 0, 14)
    grip = lambda reach, half: union(*[stroke(arc(reach, a - half, a + half), 4) for a in (90, 210, 330)])
    claws = grip(R + 2, 16)
    lips = union(claws, grip(R + 1.1, 12))
    body = cake(
        [
            (star_, 0, 6, 'Feet', {'top': 1.4, 'foot': 1}),
            (claws, 0, 13, 'Feet'),
            (lips, 13, 15.5, 'Feet', {'top': 0.8}),
            (circle(R * 0.3), -1, 99, None),
        ],
        {'Feet': p.feet},
    )
    h = {'small': 62, 'mid': 84, 'big': 138}[p.size]
    r = R - p.play - 0.2
    gas = [
        lathe(
            'Canister',
            TEAL,
            [
                (0, 9),
                (r - 3, 6.2),
                (r, 9),
                (r, h * 0.7),
                *curve([(r, h * 0.7), (r * 0.86, h * 0.92), (r * 0.3, h)], 6)[1:].tolist(),
                (0, h),
            ],
            72,
        ),
        lathe(
            'Band', CREAM, [(r - 1, h * 0.3), (r + 0.3, h * 0.3), (r + 0.3, h * 0.56), (r - 1, h * 0.56)], 72
        ),
    ]
    stove = [
        rod('Stove', props.SILVER, (0, 0, h - 2), (0, 0, h + 24), 9),
        lathe('Burner', '#3c4050', [(0, h + 24), (14, h + 24), (19, h + 32), (19, h + 36), (0, h + 36)], 40),
        rod('Knob', RED, (0, -8, h + 10), (0, -30, h + 10), 4),
    ]
    stove += [
        b
        for a in (30, 150, 270)
        for b in turned([tube('Arm', props.SILVER, [(12, 0, h + 28), (40, 0, h + 46)], 2, 10)], 'z', a)
    ]
    flames = [
        lathe('Flame', '#7fb6ee', [(0, h + 36), (3.4, h + 37), (2.6, h + 42), (0, h + 46)], 16).moved(
            12 * np.cos(a), 12 * np.sin(a)
        )
        for a in np.arange(8) * np.pi / 4
    ]
    z = h + 48
    pot = [
        lathe(
            'Pot',
            '#8b93a3',
            [(0, z), (50, z), (54, z + 4), (54, z + 56), (56, z + 58), (52, z + 58), (51, z + 6), (0, z + 4)],
            72,
        ),
        lathe('Soup', ORANGE, [(0, z + 40), (51.4, z + 40), (51.4, z + 44), (0, z + 44)], 56),
        tube('Handle', INK, curve([(54, 0, z + 44), (92, 0, z + 50), (130, 0, z + 47)]), 4.4),
    ]
    pot += [
        ball(
            'Carrot',
            MUSTARD if i % 2 else GREEN,
            (30 * np.cos(i * 2.4), 30 * np.sin(i * 2.4), z + 44),
            (6, 5, 2.4),
            14,
        )
        for i in range(6)
    ]
    return body, body + gas + stove + flames + pot


@part(
    id='tarp_clip',
    name='Tarp clip',
    cat='outdoor',
    sub='Camping',
    blurb='Grabs a tarp or an awning anywhere, even where the eyelet has torn out. A slider shuts the jaws, whose teeth hold the cloth.',
    note='PETG, solid. Four hold a small tarp. The slider goes on over the eye.',
    settings=[
        number('long', 'Length', 70, 55, 100, 1, 'mm'),
        number('wide', 'Width', 20, 14, 32, 1, 'mm'),
        number('cloth', 'Cloth thickness', 0.8, 0.2, 3, 0.1, 'mm'),
        color('jaws', 'Jaws', RED),
        color('slide', 'Slider', MUSTARD),
    ],
    look={'tilt': 12, 'turn': 52, 'wall': True},
)
def tarp_clip(p):
    L, w, g = p.long, p.wide, p.cloth
    # The clip as seen from the side: two jaws that are joined at the eyelet in the back. The slider comes
    # over the eyelet and closes the jaws before it touches the tarp. The tarp lies in a zigzag between their
    # teeth.
    teeth = lambda shift: [
        (L * (0.58 + 0.04 * i - shift), g / 2 + (2.4, 1, 2.6, 1.2, 2.8, 1.4)[i]) for i in range(6)
    ]
    jaw = lambda shift: polygon(
        [
            (0, g / 2 + 0.4),
            *teeth(shift),
            (L * 0.84, g / 2 + 3.6),
            (L * 0.84, 10.4 + g / 2),
            (L * 0.56, 10.4 + g / 2),
            (L * 0.18, 5.4 + g / 2),
            (0, 5 + g / 2),
        ]
    )
    flip = [a[::-1] * (1, -1) for a in jaw(0.04)]
    eye = union(move(circle(8.4), -6), move(rect(10, 10 + g), 0))
    jaws = cake(
        [
            (
                soften(diff(union(jaw(0), flip, eye), move(circle(4.6), -6.6)), 0.4, 0.6),
                0,
                w,
                'Jaws',
                {'top': 0.8, 'foot': 0.4},
            )
        ],
        {'Jaws': p.jaws},
    )
    high = 17.2 + g
    slide = cake(
        [(diff(rect(high + 7, w + 8, 4), rect(high, w + 0.8, 1)), 0, 13, 'Slider', {'top': 1, 'foot': 0.6})],
        {'Slider': p.slide},
    )
    up = [b.turned('x', 90).moved(0, w / 2, 0) for b in jaws]
    on = [b.turned('y', 90).moved(L * 0.55 - 13, 0, 0) for b in slide]
    # For the picture: the tarp hangs in folds.
    along = lambda u: -42 + 84 * u
    wave_ = lambda u, v: 9 * v * np.sin(along(u) * 0.16) * np.clip(np.abs(along(u)) / 26, 0, 1)
    sag = lambda u: 0.006 * along(u) ** 2
    tarp = [
        plate(
            'Tarp',
            '#4f8a72',
            lambda u, v: (L * 0.58 + sag(u) * (1 - v) + 58 * v, along(u), wave_(u, v)),
            1.4,
            90,
            24,
            tidy=False,
        )
    ]
    line = cord(
        [(-6.6, 12, 0), (-6.6, 0, 0), (-11, -10, 0), (-17, 0, 0), (-11, 10, 1), (-25, 4, 2), (-40, 0, 0)],
        2.4,
        CREAM,
        NIGHT,
    )
    return jaws + moved(slide, L * 0.3, -w / 2 - 24), turned(up + on + tarp + line, 'y', 90)


@part(
    id='headlamp_diffuser',
    name='Headlamp diffuser',
    cat='outdoor',
    sub='Camping',
    blurb='Snaps over your headlamp and turns its hard spot into a soft glow for the whole tent. Stars included.',
    note='Print in white or natural PETG, one wall, no infill. Only for cool LED lamps.',
    settings=[
        number('lamp', 'Lamp width', 45, 30, 70, 0.5, 'mm'),
        number('deep', 'Rim depth', 9, 5, 16, 0.5, 'mm'),
        number('high', 'Dome height', 26, 14, 45, 1, 'mm'),
        check('stars', 'Stars', True),
        color('dome_', 'Dome', CREAM),
        color('star', 'Stars color', MUSTARD),
    ],
    look={'tilt': 10, 'turn': 26, 'dark': True},
)
def headlamp_diffuser(p):
    R, d, h = p.lamp / 2 + 0.15, p.deep, p.high

    # The diffuser cap prints on its flat face. Its wall leans outwards by at most 45 degrees. A small bead
    # snaps behind the edge of the lamp in only three places, because a full ring would be too stiff.
    def beaded(a, r, z):
        return np.where((r < R) & (z > h + d - 3), R - (R - r) * np.clip(2 * np.cos(3 * a), 0, 1), r)

    out_ = min(R * 0.42, h * 0.55)
    face, up = R + 1.2 - out_, np.linspace(0, 1, 14)
    wall = lambda thick: [(face - thick + out_ * u * (2 - u), h * u) for u in up]
    inner = [(r, z) for r, z in wall(1.5) if z > 1.2]
    line = [
        (face - 3, 0),
        *wall(0),
        (R + 1.6, h + 1),
        (R + 1.6, h + d),
        (R, h + d),
        (R - 0.5, h + d - 1),
        (R - 0.5, h + d - 2),
        (R, h + d - 3.5),
        *inner[::-1],
        (face - 3, 1.2),
    ]
    stars = (
        [
            shape('star', face * 0.8),
            *[spin(move(shape('star', face * 0.34), 0, face * 0.7), 72 * i + 36) for i in range(5)],
        ]
        if p.stars
        else []
    )
    out = [
        lathe('Dome', p.dome_, line, 96, beaded),
        *cake(
            [(circle(face - 0.4), 0, 1.2, 'Dome'), (union(*stars) if stars else [], 0, 0.6, 'Stars')],
            {'Dome': p.dome_, 'Stars': p.star},
        ),
    ]
    on = [b.turned('x', -90).moved(0, -8 - h - d, 60) for b in (lit(out[:2], 0.5) + out[2:])]
    lamp = [
        b.turned('x', 90).moved(0, 0, 60)
        for b in [
            lathe('Lamp', ORANGE, [(0, -16), (R - 4, -16), (R + 3, -12), (R + 3, 2), (R, 4), (0, 4)], 56)
        ]
    ]
    a = np.linspace(0, 2 * np.pi, 60, endpoint=False)
    band = tube(
        'Band',
        TEAL,
        np.column_stack([84 * np.sin(a), 106 - 100 * np.cos(a), 60 + 0 * a]),
        1,
        12,
        closed=True,
        section=rect(2.4, 24, 1),
    )
    return out, lambda: on + lamp + [band] + moved(head(hair='#8a5a34'), 0, 95, 6)


@part(
    id='travel_toothbrush_case',
    name='Travel toothbrush case',
    cat='outdoor',
    sub='Travel',
    blurb='Two halves slide together over your toothbrush. Holes in the tip let it dry, your name keeps families at peace.',
    note='Rinse it now and then; let the brush dry before you shut it.',
    settings=[
        number('long', 'Brush length', 195, 150, 230, 1, 'mm'),
        number('head', 'Head height', 18, 14, 26, 1, 'mm', hint='Bristles and neck together.'),
        words('name', 'Name', 'Mia', 10),
        color('case', 'Case', TEAL),
        color('cap', 'Cap', CREAM),
        color('ink', 'Name color', MUSTARD),
    ],
    look={'tilt': 30, 'turn': 52},
)
def travel_toothbrush_case(p):
    w, d = 22.0, p.head + 2
    inner = rect(w, d, 6)
    wall, lap = 1.8, 12.0
    low, high = p.long * 0.56 + 4, p.long * 0.44 + 4
    outer = offset(inner, 2 * wall + PLAY)
    # Both halves of the case print standing. The neck of the lower half slides into the cap and clicks in.
    snap = lambda by: inter(offset(inner, wall + by), rect(10, 99))
    body = cake(
        [
            (outer, 0, low, 'Case', {'foot': 1.6, 'top': 0.4}),
            (offset(inner, wall), low - 0.5, low + lap, 'Case', {'top': 0.5}),
            (snap(0.3), low + 5, low + 6.2, 'Case'),
            (snap(0.6), low + 5.3, low + 5.9, 'Case'),
            (inner, 2, 999, None),
        ],
        {'Case': p.case},
    )
    vents = union(*[move(circle(1.8), x, y) for x in (-6, 0, 6) for y in (-4, 4)])
    cap = cake(
        [
            (outer, 0, high + 1, 'Cap', {'foot': 1.6, 'top': 0.4}),
            (inner, 2, 999, None),
            (offset(inner, wall + PLAY), high - lap - 0.6, 999, None),
            (snap(PLAY + 0.55), high - 5.6, high - 3.6, None),
            (vents, -1, 9, None),
        ],
        {'Cap': p.cap},
    )
    name = spin(text(p.name, 12, 'pacifico', fit=(low - 24, 13), thick=0.25), -90)
    y = -d / 2 - 2 * wall - PLAY
    ink = front('Name', p.ink, name, y, low / 2, high=0.8)
    # For the picture: the case lies with the name up, the cap is pulled off, and the brush sticks out.
    laid = lambda bodies: [b.turned('y', -90).turned('x', -90) for b in bodies]
    case = laid(body + ink)
    lid_ = [b.turned('z', 180) for b in laid(cap)]
    brush = [
        rod('Brush', ORANGE, (-20, 0, 0), (-low - 42, 0, 0), 4.4, 3),
        block('Brush', ORANGE, 30, 11, 5, 4, (-low - 50, 0, -2.5)),
        *[
            block('Bristles', '#fbf8ef' if i % 2 else '#8fc1cf', 4.4, 9, 10, 1, (-low - 60 + i * 5, 0, 2))
            for i in range(5)
        ],
    ]
    return body + ink + moved(cap, w + 16), case + brush + moved(lid_, -low - high - 58, 0, 0)


@part(
    id='travel_soap_case',
    name='Travel soap case',
    cat='outdoor',
    sub='Travel',
    blurb='Solid soap or shampoo, dry on little ribs and shut tight under its lid. Bubbles tell which side is up.',
    settings=[
        number('long', 'Soap length', 82, 55, 105, 1, 'mm'),
        number('wide', 'Soap width', 56, 40, 80, 1, 'mm'),
        number('high', 'Soap height', 26, 16, 45, 1, 'mm'),
        color('box', 'Box', CREAM),
        color('lid', 'Lid', TEAL),
        color('bubbles', 'Bubbles', BLUSH),
    ],
    look={'tilt': 34, 'turn': 26},
)
def travel_soap_case(p):
    w, d, wall = p.long + 6, p.wide + 6, 2.6
    inner = rect(w, d, d * 0.3)
    outer = offset(inner, wall)
    base = p.high * 0.6 + 6
    ribs = union(
        *[stroke([(x, -d / 2 + 8), (x, d / 2 - 8)], 3) for x in np.arange(-w / 2 + 14, w / 2 - 10, 10)]
    )
    # A bead on the long sides of the rim clicks into the lid.
    snap = lambda by: inter(offset(inner, wall * 0.5 + by), rect(w * 0.4, 999))
    box = cake(
        [
            (outer, 0, base, 'Box', {'foot': 2}),
            (offset(inner, wall * 0.5 - 0.1), base, base + 4, 'Box', {'top': 0.4}),
            (snap(0.2), base + 1.4, base + 2.6, 'Box'),
            (snap(0.45), base + 1.7, base + 2.3, 'Box'),
            (inner, 2.4, 999, None),
            (inter(ribs, inner), 2.4, 6, 'Box', {'top': 0.8}),
        ],
        {'Box': p.box},
    )
    top = p.high * 0.4 + 8
    spots = [
        (-0.26, 0.1, 0.2),
        (-0.02, -0.16, 0.14),
        (0.1, 0.2, 0.11),
        (0.27, -0.06, 0.18),
        (-0.3, -0.27, 0.09),
        (0.3, 0.27, 0.07),
        (-0.05, 0.32, 0.06),
    ]
    rings = union(
        *[move(diff(circle(q * d), circle(max(q * d - 2.4, 0.3))), x * w, y * d) for x, y, q in spots]
    )
    # The lid prints on its face, with the bubbles recessed into it.
    lid = cake(
        [
            (outer, 0, top, 'Lid', {'foot': 1}),
            *sunk(inter(mirror(rings), offset(outer, -3)), 'Bubbles'),
            (inner, 2.2, 999, None),
            (offset(inner, wall * 0.5 + 0.15), top - 4.4, 999, None),
            (snap(0.6), top - 2.8, top - 1.2, None),
        ],
        {'Lid': p.lid, 'Bubbles': p.bubbles},
    )
    soap = cake(
        [
            (rect(p.long, p.wide, p.wide * 0.28), 6.2, 6.2 + p.high, 'Soap', {'top': 7, 'foot': 4}),
            (shape('flower', p.wide * 0.6), 6 + p.high, 7 + p.high, 'Soap', {'top': 0.5}),
        ],
        {'Soap': LILAC},
    )
    foam = [
        ball('Foam', '#fbf8ef', (x, y, 6 + p.high), q, 16)
        for x, y, q in (
            (p.long * 0.3, p.wide * 0.2, 6),
            (p.long * 0.36, 2, 4),
            (p.long * 0.24, p.wide * 0.32, 4),
        )
    ]
    leaned = [
        b.turned('y', 180).moved(0, 0, top).turned('x', 62).moved(0, d * 0.5 + top + 8, d * 0.45) for b in lid
    ]
    return box + moved(lid, 0, d + 12), box + soap + foam + leaned


DAYS = {'en': 'MTWTFSS', 'es': 'LMXJVSD', 'fr': 'LMMJVSD', 'de': 'MDMDFSS'}


@part(
    id='pill_organizer_week',
    name='Weekly pill wheel',
    cat='outdoor',
    sub='Travel',
    blurb='Seven rooms under one turning lid: click to today, tip out, done. Flat enough for every toiletry bag.',
    note='Not childproof: keep it away from children. Wash and dry it before the first use.',
    settings=[
        number('wide', 'Width', 94, 70, 140, 2, 'mm'),
        number('high', 'Height', 20, 14, 34, 1, 'mm'),
        select('days', 'Days', 'en', {'en': 'English', 'es': 'Spanish', 'fr': 'French', 'de': 'German'}),
        color('box', 'Box', CREAM),
        color('lid', 'Lid', TEAL),
        color('ink', 'Letters', RED),
    ],
    look={'tilt': 46, 'turn': 16},
)
def pill_organizer_week(p):
    R, h = p.wide / 2, p.high
    r, each = R - 10, 360 / 7
    rooms = []
    for i in range(7):
        a = 90 - i * each
        cell = inter(diff(circle(r - 2), circle(7.4)), pie(R * 2, a - each / 2, a + each / 2))
        rooms.append(soften(offset(cell, -0.8), 2, 0))
    letters = [
        spin(move(text(c, 7, 'montserrat', fit=(9, 7), thick=0.1), 0, R - 5), -i * each)
        for i, c in enumerate(DAYS[p.days])
    ]
    # The letters are on the rim, outside the lid. Small notches in the rim catch the bead of the lid.
    bead = lambda grow: move(circle(4 + grow), 0, 3.3 - r)
    notches = union(*[spin(bead(0.25), i * each) for i in range(7)])
    box = cake(
        [
            (circle(R), 0, h, 'Box', {'top': 1, 'foot': 1}),
            (union(*letters), h, h + 0.8, 'Letters'),
            (circle(r), h - 3, 99, None),
            (union(*rooms), 2, 99, None),
            (notches, h - 3, 99, None),
            # The pin for the lid is split far down, so that its halves bend instead of breaking.
            (circle(5), h - 11, 99, None),
            (diff(circle(3.4), rect(1.6, 9)), h - 11, h + 2.2, 'Box'),
            (inter(diff(circle(4.1), rect(1.6, 9)), rect(9, 5)), h - 0.4, h + 1, 'Box', {'top': 0.4}),
        ],
        {'Box': p.box, 'Letters': p.ink},
    )
    window = offset(
        inter(diff(circle(r - 4), circle(9)), pie(R * 2, 90 - each / 2 + 2, 90 + each / 2 - 2)), -0.6
    )
    # This slot lets the edge of the lid flex behind its bead. Otherwise the bead couldn't leave a notch.
    spring = stroke(arc(r - 2.4, 238, 302), 1)
    lid = cake(
        [
            (union(circle(r - 0.35), bead(-0.1)), 0, 2.4, 'Lid', {'top': 0.4}),
            (diff(offset(window, 2), window), 2.4, 3.4, 'Lid', {'top': 0.4}),
            (union(window, circle(3.8), spring), -1, 99, None),
            (move(rect(3, r * 0.5, 1.4), 0, -r * 0.55), 2.4, 5, 'Lid', {'top': 0.8}),
        ],
        {'Lid': p.lid},
    )
    tints = (RED, '#fbf8ef', MUSTARD, '#8fc1cf')
    pills = []
    for i in range(2):
        for j in range(3):
            a = np.radians(90 - i * each + (j - 1) * 15)
            q = r * (0.66 if j != 1 else 0.5)
            pills.append(
                ball('Pill', tints[(i + j) % 4], (q * np.cos(a), q * np.sin(a), 5.5), (5.4, 3.4, 3.4), 18)
            )
    return box + moved(lid, R + r + 8), box + moved(lid, 0, 0, h - 2.8) + pills
