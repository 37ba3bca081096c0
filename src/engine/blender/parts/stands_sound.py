"""Things around the monitor and the camera: headphone hooks, microphones, speakers, quick-release plates."""

import numpy as np
from kit import gear, props
from kit.cake import cake
from kit.colors import GREY, INK, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.gear import fingers, nut_slot, on_side
from kit.household import side
from kit.outline import arc, circle, curve, polygon, rect, stroke
from kit.place import moved, stand
from kit.solid import ball, block, lathe, ribs, rod
from kit.work import diff, inter, move, offset, soften, spin, union

from .registry import part
from .settings import color, number, select
from .stands_desk import TOP, screen


@part(
    id='monitor_webcam_shelf',
    name='Monitor webcam shelf',
    cat='stands',
    sub='Computer and desk',
    blurb='Puts a webcam or a small camera right above the screen, so you look people in the eye. The screw below holds it.',
    note='Takes a 1/4 in screw, 10 mm (3/8 in) long, behind the monitor.',
    settings=[
        number(
            'screen', 'Monitor edge', 16, 5, 45, 0.5, 'mm', hint='Thickness of the monitor at its upper edge.'
        ),
        number('wide', 'Shelf width', 74, 45, 140, 1, 'mm'),
        number('deep', 'Shelf depth', 52, 35, 80, 1, 'mm'),
        color('shelf', 'Shelf', TEAL),
    ],
    look={'tilt': 18, 'turn': 28, 'wall': True},
)
def monitor_webcam_shelf(p):
    # Leave room behind the monitor, between the legs of the shelf, for the head of the camera's screw.
    s, w = p.screen + 0.4, p.wide
    d = max(p.deep, s + 35)
    # The plate prints upside down, with its legs up. The slot for the screw is in the middle.
    plate = move(rect(w, d, 9), 0, d / 2 - 10)
    slot = stroke([(0, 2), (0, d - 22)], 6.8)
    body = cake([(plate, 0, 5, 'Shelf', {'foot': 1}), (slot, -1, 99, None)], {'Shelf': p.shelf})
    legs = union(
        polygon([(-4, 4.5), (0, 4.5), (0, 14), (-3, 14)]),
        polygon([(s, 4.5), (s + 5, 4.5), (s + 4, 46), (s + 0.4, 46)]),
    )
    legs = union(legs, polygon([(s + 3, 4.5), (min(d - 12, s + 26), 4.5), (s + 3, 34)]))
    body += [
        b
        for q in (-1, 1)
        for b in side('Shelf', p.shelf, legs, w / 2 - 13, q * (w / 4 + 3.5), top=0.6, foot=0.6)
    ]
    up = [b.turned('y', 180) for b in body]
    cam = [
        lathe('Camera', INK, [(0, 0), (14, 0), (14, 52), (0, 52)], 40).turned('y', 90).moved(-26, 10, 24),
        rod('Lens', '#5779b8', (0, -4.6, 24), (0, -1, 24), 8),
        rod('Ring', GREY, (0, -4, 24), (0, 0, 24), 10),
        rod('Light', '#8fd06a', (18, -4, 26), (18, -2, 26), 1.6),
        block('Foot', INK, 30, 22, 12, 4, (0, 10, 0.1)),
    ]
    return body, up + cam + screen(300, 130, (0, 0, -135), p.screen)


@part(
    id='desk_edge_headphone_hook',
    name='Desk edge headphone hook',
    cat='stands',
    sub='Computer and desk',
    blurb="Slides onto the desk by itself, no screws, no glue. Your headphones hang below the edge, where knees don't reach.",
    note='Lies on its side to print. PETG keeps its grip longest.',
    settings=[
        number('desk', 'Desk thickness', 25, 10, 45, 0.5, 'mm'),
        number('band', 'Headband width', 45, 25, 70, 1, 'mm'),
        number('wide', 'Hook width', 26, 18, 45, 1, 'mm'),
        color('hook', 'Hook', MUSTARD),
    ],
    look={'tilt': 10, 'turn': 36, 'wall': True},
)
def desk_edge_headphone_hook(p):
    t, b = p.desk - 0.4, p.band + 10
    # The hook as seen from the side, with the desk on the right. The lower jaw springs up against the desk.
    jaw = union(
        stroke([(56, t + 4), (-4, t + 4), (-4, -4), (30, -4), (62, -2)], 7.5), move(circle(4.6), 60, -2.4)
    )
    arm = stroke(
        curve([(30, -4), (24, -24), (10, -34), (-b * 0.5, -36), (-b, -33), (-b - 6, -20)]), [8, 9, 9, 9, 8, 8]
    )
    # Cut out the slot for the desk after rounding the corners. Otherwise, the rounding would close the slot
    # of a thin desk.
    slot = diff(move(rect(120, t + 0.5, 5), 59.75, t / 2), jaw)
    region = diff(soften(union(jaw, arm, stroke([(-4, -4), (2, -34)], 8)), 0.6, 5), slot)
    body = side('Hook', p.hook, region, p.wide, top=1.6, foot=1.6)
    desk = [block('Desk', TOP, 250, 130, p.desk, 2, (0, 65, 0))]
    phones = moved(gear.headphones(INK, RED), 0, -b * 0.5, -31)
    return on_side(body), body + desk + phones


@part(
    id='desktop_mic_stand',
    name='Desktop microphone stand',
    cat='stands',
    sub='Audio and camera',
    blurb='A heavy round foot, a slender neck and a springy clip: for the first podcast, karaoke or calls that sound like radio.',
    note='Joint: one M5 x 25 mm screw with nut. Put coins or a steel washer into the hollow below the foot.',
    settings=[
        number('mic', 'Microphone width', 26, 18, 52, 0.5, 'mm', hint='Where the clip holds it.'),
        number('high', 'Height', 110, 70, 180, 5, 'mm'),
        color('stand', 'Stand', NIGHT),
        color('clip', 'Clip', MUSTARD),
    ],
    look={'tilt': 12, 'turn': 50},
)
def desktop_mic_stand(p):
    h, r = p.high, p.mic / 2
    line = curve(
        [(52, 5), (44, 10), (20, 14), (10, 26), (8, h * 0.5), (8, h - 12), (11.4, h - 2)], 8
    ).tolist()
    foot = [lathe('Stand', p.stand, [(0, 6), (17, 6), (17, 0), (51, 0), *line, (11.4, h), (0, h)], 96)]
    foot += moved(fingers('Stand', p.stand, 3, 23), 0, 0, h - 0.6)
    mouth = polygon([(0, 0), (-r * 1.5, r * 2.4), (r * 1.5, r * 2.4)])
    hug = union(
        soften(diff(circle(r + 3), circle(r), mouth), 1, 0),
        *[move(circle(2.4), s * (r + 1.6) * 0.53, (r + 1.6) * 0.85) for s in (-1, 1)],
    )
    clip = cake([(hug, 0, 22, 'Clip', {'top': 1, 'foot': 0.5})], {'Clip': p.clip})
    clip += [b.turned('x', 90).moved(0, -r - 1, 7.5) for b in fingers('Clip', p.clip, 2, 22)]
    pivot = (0, -r - 1 - 14.5, 7.5)
    line = [(0, -70), (r * 0.7, -70), (r * 0.78, -64), (r, 10), (r * 1.04, 60), (r * 1.1, 66), (0, 66)]
    mic = [
        lathe('Microphone', '#3c4050', line, 56),
        lathe('Ring', p.clip, [(0, 64), (r * 1.34, 64), (r * 1.34, 70), (0, 70)], 56),
        ball('Head', props.SILVER, (0, 0, 70 + r), (r * 1.5, r * 1.5, r * 1.5), 40),
        lathe(
            'Band',
            '#3c4050',
            [(r * 1.2, 68 + r), (r * 1.58, 68 + r), (r * 1.58, 72 + r), (r * 1.2, 72 + r)],
            56,
        ),
    ]
    tilted = [b.moved(*[-q for q in pivot]).turned('x', 52).moved(0, 0, h + 14.9) for b in clip + mic]
    bolt = [
        rod('Screw', props.SILVER, (-13, 0, h + 14.9), (13, 0, h + 14.9), 2.5),
        rod('Screw', props.SILVER, (10, 0, h + 14.9), (14, 0, h + 14.9), 4.4),
    ]
    return foot + moved(clip, 52 + r + 12, 8), foot + tilted + bolt


@part(
    id='phone_tripod_mount_shoe',
    name='Phone tripod mount with shoe',
    cat='stands',
    sub='Audio and camera',
    blurb='Your phone clicks in sideways, the tripod screws in below, and a light or microphone slides into the shoe on top.',
    note='Needs one 1/4 in nut, slid in from behind. Supports help below the upper jaw.',
    settings=[
        number('phone', 'Phone width', 77, 62, 92, 0.5, 'mm', hint='With its case.'),
        number('thick', 'Phone thickness', 11, 7, 18, 0.5, 'mm', hint='With its case.'),
        number('wide', 'Mount width', 34, 26, 60, 1, 'mm'),
        color('mount', 'Mount', RED),
    ],
    look={'tilt': 14, 'turn': 32},
    fits='Phone, Mount',
)
def phone_tripod_mount_shoe(p):
    # The opening of the mount is 0.4 mm smaller than the phone. The back of the mount acts as a spring that
    # clamps the phone, which would otherwise slip out when the tripod tilts.
    H, t, w = p.phone - 0.4, p.thick + 0.6, p.wide
    z, back_ = 15.0, 4.6
    # The mount as seen from the side: lips at the bottom and at the top hold the edges of the phone. The
    # slopes below the arms need no supports.
    back = polygon(
        [
            (0, z - 1),
            (back_, z - 1),
            (back_, z + H + 6),
            (-t - 3.4, z + H + 6),
            (-t - 3.4, z + H - 2),
            (-t - 1, z + H - 3),
            (-t + 0.6, z + H - 0.4),
            (-t + 2, z + H),
            (0, z + H),
        ]
    )
    lip = polygon([(-t - 3.4, z - 1), (-t - 3.4, z + 2.4), (-t - 1.6, z + 3.4), (-t, z + 2), (-t, z - 1)])
    body = side('Mount', p.mount, back, w, top=0.8, foot=0.8) + side(
        'Mount', p.mount, lip, w, top=0.8, foot=0.8
    )
    deep = t + 9.4
    foot = move(rect(w, deep + 10, 5), 0, 6 + 5 - deep / 2 - 5)
    body += cake(
        [(foot, 0, z, 'Mount', {'top': 0.8, 'foot': 0.8}), *nut_slot(-t / 2 + 1)], {'Mount': p.mount}
    )
    y, top = -t / 2 + 1.3, z + H + 5.6
    shoe = rect(min(w, 25), 20, 2)
    body += moved(
        cake(
            [
                (shoe, 0, 2, 'Mount'),
                (diff(shoe, rect(19, 50)), 2, 4.4, 'Mount'),
                (diff(shoe, rect(12.8, 50)), 4.4, 6, 'Mount', {'top': 0.5}),
            ],
            {'Mount': p.mount},
        ),
        0,
        y,
        top,
    )
    phone = [b.turned('y', 90).moved(-76, -t / 2, z + H / 2) for b in props.phone(H - 0.4, p.thick - 0.4)]
    light = [
        block('Shoe', INK, 18, 18, 2, 1, (0, y, top + 2.1)),
        rod('Post', INK, (0, y, top + 3), (0, y, top + 14), 5),
        *stand(
            cake(
                [
                    (rect(64, 38, 6), 0, 12, 'Lamp', {'top': 2, 'foot': 2}),
                    (rect(56, 30, 3), 12, 12.4, 'Light'),
                ],
                {'Lamp': INK, 'Light': '#fff1c9'},
            ),
            0,
            y + 6,
            top + 32,
        ),
    ]
    tripod = [
        lathe('Tripod', '#3c4050', [(0, -6), (19, -6), (19, -0.3), (0, -0.3)], 40),
        lathe('Tripod', '#3c4050', [(0, -40), (9, -40), (9, -6), (0, -6)], 32),
    ]
    tripod += [
        rod('Leg', '#3c4050', (0, 0, -30), (70 * np.cos(a), 70 * np.sin(a), -120), 6, 4)
        for a in (-0.6, 1.5, 3.6)
    ]
    return body, body + phone + light + tripod


def dovetail(wide, long, z, name, y=0.0):
    """Returns the layers of a rail that gets narrower towards the top. The steps are as fine as a printer's
    layers."""
    zs = np.linspace(z + 2, z + 9, 21)
    taper = [
        (move(rect(wide - 10 * (i + 0.5) / 20, long), 0, y), a, b, name)
        for i, (a, b) in enumerate(zip(zs, zs[1:]))
    ]
    return [(move(rect(wide, long), 0, y), z, z + 2, name), *taper]


@part(
    id='dovetail_quick_release',
    name='Dovetail quick release',
    cat='stands',
    sub='Audio and camera',
    blurb='Camera on, camera off, in a second: the plate stays on the camera and slides into the base on the tripod. Print a plate for each camera.',
    note=(
        'Needs a 1/4 in nut in the base and a 1/4 in camera screw in the plate. Print solid, in PETG; '
        'for cameras up to 1 kg. Supports help in its slots.'
    ),
    settings=[
        number('wide', 'Plate width', 38, 30, 60, 1, 'mm'),
        number('long', 'Plate length', 50, 40, 90, 1, 'mm'),
        number('play', 'Play', 0.2, 0.1, 0.4, 0.05, 'mm', hint='More when the plate slides too hard.'),
        color('base', 'Base', NIGHT),
        color('plate', 'Plate', MUSTARD),
    ],
    look={'tilt': 30, 'turn': 52},
)
def dovetail_quick_release(p):
    w, L = p.wide, p.long
    slot = stroke([(0, -8), (0, 8)], 6.8)
    head = stroke([(0, -8), (0, 8)], 14.8)
    plate = cake(
        [
            *dovetail(w, L, 0, 'Plate'),
            (rect(w - 10, L), 9, 11, 'Plate', {'top': 0.6}),
            (head, -1, 5, None),
            (slot, -1, 99, None),
        ],
        {'Plate': p.plate},
    )
    # The groove is open in front. A small bump in its floor keeps the plate from sliding out.
    far = L / 2 + 4
    base = cake(
        [
            (rect(w + 16, L + 8, 6), 0, 21, 'Base', {'foot': 0.8}),
            *dovetail(w + 2 * p.play, L + 9, 12, None, -4.4),
            (move(rect(10, 1.4, 0.5), 0, 1.2 - far), 11, 12.5, 'Base'),
            *nut_slot(),
        ],
        {'Base': p.base},
    )
    out = L * 0.62
    screw = [
        lathe('Screw', props.SILVER, [(0, 14), (7, 14), (7, 17), (3.1, 17), (3.1, 49), (0, 49)], 32).moved(
            0, -out
        )
    ]
    tripod = [
        lathe('Tripod', '#3c4050', [(0, -6), (19, -6), (19, -0.2), (0, -0.2)], 40),
        lathe('Tripod', GREY, [(0, -30), (9, -30), (9, -6), (0, -6)], 32),
    ]
    # For the picture: the camera hovers above its plate, which is halfway into the groove, so that both are
    # visible.
    return base + moved(plate, 0, L + 12), base + moved(
        plate, 0, -L * 0.62, 12.1
    ) + screw + tripod + gear.action_camera((0, -L * 0.62, 50))


@part(
    id='action_cam_tripod_adapter',
    name='Action camera tripod adapter',
    cat='stands',
    sub='Audio and camera',
    blurb='Joins the three-finger mount of an action camera with any photo tripod or selfie stick. Ribs for cold fingers.',
    note="Needs a 1/4 in nut, slid in from the side, and the camera's own screw. Its M5 nut goes into the outer one of three fingers.",
    settings=[
        number('wide', 'Base width', 30, 26, 44, 1, 'mm'),
        number('neck', 'Finger length', 22, 18, 40, 1, 'mm'),
        select('fingers', 'Fingers', 'three', {'three': 'Three', 'two': 'Two'}),
        color('adapter', 'Adapter', RED),
    ],
    look={'tilt': 16, 'turn': 34},
)
def action_cam_tripod_adapter(p):
    R, n = p.wide / 2, 3 if p.fingers == 'three' else 2
    knob = soften(diff(circle(R), *[spin(move(circle(1.8), R + 0.4), 20 * i) for i in range(18)]), 0.4, 0)
    body = cake([(knob, 0, 13, 'Adapter', {'top': 1.4, 'foot': 0.8}), *nut_slot()], {'Adapter': p.adapter})
    body += moved(fingers('Adapter', p.adapter, n, p.neck, nut=n == 3), 0, 0, 12.4)
    z = 12.4 + p.neck - 7.5
    other = [b.turned('x', 180).moved(0, 0, z + 14.5) for b in fingers('Camera', '#3c4050', 5 - n, 22)]
    screw = [
        rod('Screw', props.SILVER, (-12, 0, z), (14, 0, z), 2.5),
        lathe('Knob', INK, [(0, 0), (8, 0), (8, 9), (0, 9)], 40, ribs(8, 2)).turned('y', 90).moved(10, 0, z),
    ]
    pole = [
        lathe('Tripod', '#3c4050', [(0, -6), (17, -6), (17, -0.2), (0, -0.2)], 40),
        lathe('Tripod', GREY, [(0, -46), (9, -46), (9, -6), (0, -6)], 32),
    ]
    return body, body + other + screw + pole + gear.action_camera((0, 0, z + 14))


@part(
    id='speaker_tilt_risers',
    name='Speaker tilt risers',
    cat='stands',
    sub='Audio and camera',
    blurb='Point your desk speakers at your ears instead of your stomach. A pair of wedges with sound waves cut through their sides.',
    note='Print one for each speaker. Stick felt or rubber dots on top: less rattle, more bass.',
    settings=[
        number('deep', 'Speaker depth', 140, 90, 200, 5, 'mm'),
        number('wide', 'Speaker width', 105, 70, 170, 5, 'mm'),
        number('lean', 'Tilt', 12, 5, 20, 1, 'deg'),
        color('riser', 'Risers', MUSTARD),
    ],
    look={'tilt': 12, 'turn': 40},
)
def speaker_tilt_risers(p):
    d, low = p.deep, 12.0
    slope = np.tan(np.radians(p.lean))
    high = low + d * slope
    # The riser is higher in front. A lip in the back keeps the speaker from sliding.
    wedge = polygon([(0, 0), (d + 8, 0), (d + 8, low + 9), (d + 2, low + 9), (d + 1.4, low), (0, high)])
    waves = union(*[stroke(arc(k, -40, 40, 20) + (4, 0), 4.4) for k in range(18, int(d * 0.9), 13)])
    waves = inter(move(waves, 0, high * 0.44), offset(polygon([(0, 0), (d, 0), (d, low), (0, high)]), -4.6))
    region = diff(soften(wedge, 1.2, 1), soften(waves, 0.8, 0)) if waves else wedge
    cheek = cake([(region, 0, 9, 'Riser', {'top': 1, 'foot': 0.4})], {'Riser': p.riser})
    w = p.wide
    up = [b.turned('x', 90).turned('z', 90) for b in cheek]
    bar = [block('Riser', p.riser, w - 8, 10, 7, 1, (0, y, 0)) for y in (14, d - 8)]
    one = moved(up, -w / 2) + moved(up, w / 2 - 9) + bar
    box = cake(
        [
            (rect(w - 6, 180, 8), 0, d - 4, 'Speaker', {'top': 2}),
            (diff(circle(w * 0.4), circle(w * 0.34)), d - 4.4, d - 2, 'Ring'),
            (circle(w * 0.34), d - 12, d - 3.4, 'Cone'),
            (circle(w * 0.13), d - 4, d, 'Ring', {'top': 2}),
        ],
        {'Speaker': WOOD, 'Ring': INK, 'Cone': '#4a4d58'},
    )
    tweeter = cake(
        [(circle(w * 0.18), d - 4.4, d - 2.4, 'Ring'), (circle(w * 0.09), d - 3, d - 1, 'Tip', {'top': 1})],
        {'Ring': INK, 'Tip': props.SILVER},
    )
    sound = [
        b.turned('x', 90).moved(0, d - 2, 90).turned('x', -p.lean).moved(0, 0, high)
        for b in box + moved(tweeter, 0, 62)
    ]
    return one, moved(one + sound, -w * 0.72) + moved(one + sound, w * 0.72)
