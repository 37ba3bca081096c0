"""Name tags, collars and keepsakes for pets."""

import numpy as np
from kit import props
from kit.cake import cake, dome, sunk
from kit.colors import BLUSH, BROWN, CREAM, GREY, INK, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.fits import lid_radius, screw_jar, screw_lid
from kit.outline import arc, blob, circle, curve, pie, polygon, rect, stroke
from kit.outlines import drawing, shape
from kit.place import moved, stand, stick, turned
from kit.solid import lathe, rod, tube
from kit.text import text
from kit.work import both, box, diff, filled, inter, mirror, move, offset, ring, soften, spin, union

from .registry import part
from .settings import color, font, number, select
from .settings import text as words

TAG = 'Check tags for wear now and then: a chip and its registration are what really brings a pet home.'
TUCK = 'Bend the collar across and tuck its edges behind the hooks.'


def dial(number, wide, high):
    """A phone number in a narrow font with extra space between the digits. On a small tag, digits of a broad
    font would be so small that they run together when printed."""
    return text(number, high, 'bebas', fit=(wide, high), spacing=0.08 * high)


def tag(region, layers, tints, hole, thick=3.0):
    """Returns a tag with an eyelet for its ring, and the same with the ring for the picture."""
    x, y = hole
    plate = soften(union(region, move(circle(5.2), x, y)), 0, 1.5)
    out = cake(
        [
            (plate, 0, thick, 'Tag', {'top': 0.8, 'foot': 0.4}),
            *layers,
            (move(circle(2.4), x, y), -1, 20, None),
        ],
        tints,
    )
    loop = [b.turned('z', -90).moved(x, y) for b in props.key_ring(0.8, 0, thick / 2, 8)]
    return out, loop


@part(
    id='collar_name_slider',
    name='Collar name slider',
    cat='petgear',
    sub='Tags and keepsakes',
    blurb='Sits flat on the collar instead of dangling: no jingling, nothing to get caught.',
    note=TUCK + ' ' + TAG,
    settings=[
        words('name', 'Name', 'Bella', 10),
        words('phone', 'Phone', '', 18, sample='555 0199'),
        font(default='luckiest-guy'),
        number('band', 'Collar width', 20, 10, 40, 1, 'mm'),
        color('plate', 'Slider', TEAL),
        color('ink', 'Lettering', CREAM),
    ],
    look={'tilt': 24, 'turn': 18},
)
def collar_name_slider(p):
    name = text(p.name, 12, p.font, fit=(56, 14), thick=0.1)
    phone = dial(p.phone, 56, 6)
    high = max(p.band + 9, 26)
    # The plate must fit the wider text: a short name can be above a long number.
    half = max([15, *(box(words)[2] for words in (name, phone) if words)])
    w = 2 * half + 23
    art = union(move(name, 0, high * 0.14 if phone else 0), move(phone, 0, -high * 0.28))
    plate = diff(rect(w, high, high * 0.24), collar_slots(p.band, half + 5))
    out = cake(
        [
            (soften(plate, 0.8, 0), 0, 3.4, 'Slider', {'foot': 0.5, 'top': 0.6}),
            *sunk(mirror(art), 'Lettering'),
        ],
        {'Slider': p.plate, 'Lettering': p.ink},
    )
    up = stand(moved(turned(out, 'y', 180), 0, 0, 3.4))
    return out, up + collar(p.band, half + 5)


def collar_slots(band, x):
    """Slots for a collar at the distance x from the middle. They are open at the outside, because most
    collars have a buckle sewn to both ends and can't be threaded through. The collar is bent instead, and its
    edges slip behind the hooks."""
    hook = min(1 + band / 5, 7)
    return both(union(move(rect(4, band + 1, 1), x), move(rect(20, band + 1 - 2 * hook), x + 10)))


def collar(band, x):
    """For pictures: a collar in these slots. It runs behind the middle of the plate, whose back is at y = 0,
    and in front of the hooks."""
    way = [(x - 4, 1.4), (x, -1.7), (x + 5, -4.8), (x * 1.6, 6), (x * 1.9, 52), (x * 1.1, 98)]
    right, left = ([(s * q, y, 0) for q, y in way] for s in (1, -1))
    loop = curve([(0, 1.4, 0), *right, (0, 106, 0), *left[::-1]], 8, True)
    around = lambda name, tint, section: tube(name, tint, loop, 1, closed=True, section=section)
    buckle = curve([(-14, 106, -12), (14, 106, -12), (14, 106, 12), (-14, 106, 12)], 6, closed=True)
    return [
        around('Collar', RED, rect(2.2, band)),
        *[around('Stitches', CREAM, move(rect(2.8, 1), 0, s * band * 0.4)) for s in (-1, 1)],
        tube('Buckle', '#b9bec6', buckle, 2, 12, closed=True),
    ]


@part(
    id='silhouette_pet_id_tag',
    name='Silhouette pet tag',
    cat='petgear',
    sub='Tags and keepsakes',
    blurb='A round tag with the shape of your pet, its name, and your number on the back.',
    note=TAG,
    settings=[
        select(
            'pet',
            'Pet',
            'cat_sitting',
            {'cat_sitting': 'Cat', 'dachshund': 'Dachshund', 'dog': 'Dog', 'bunny': 'Bunny'},
        ),
        words('name', 'Name', 'Mimi', 10),
        words('phone', 'Phone (back)', '', 18, sample='555 0199'),
        number('wide', 'Width', 40, 28, 60, 1, 'mm'),
        color('tag', 'Tag', TEAL),
        color('pet_color', 'Pet and name', CREAM),
    ],
    look={'tilt': 60, 'turn': -10},
    thin=0.05,
)
def silhouette_pet_id_tag(p):
    r = p.wide / 2
    name = text(p.name, r * 0.46, 'luckiest-guy', fit=(r * 1.24, r * 0.44), thick=0.1)
    room = r * (0.86 if name else 1.3)
    pet, lines = drawing(p.pet, r * 1.2, room)
    up = r * 0.32 if name else 0
    phone = dial(p.phone, r * 1.6, r * 0.35)
    layers = [
        (ring(circle(r - 1.2), 1.2), 3, 3.6, 'Pet'),
        (move(pet, 0, up), 3, 4, 'Pet', {'top': 0.3}),
        (move(lines, 0, up), 3, 5, None),
        (move(name, 0, -r * 0.42), 3, 4, 'Pet'),
        *sunk(mirror(phone), 'Pet'),
    ]
    out, loop = tag(circle(r), layers, {'Tag': p.tag, 'Pet': p.pet_color}, (0, r + 2.4))
    return out, out + loop


@part(
    id='bone_name_dog_tag',
    name='Bone dog tag',
    cat='petgear',
    sub='Tags and keepsakes',
    blurb='The classic: a bone with the name in front and your number behind.',
    note=TAG,
    settings=[
        words('name', 'Name', 'Bruno', 10),
        words('phone', 'Phone (back)', '', 18, sample='555 0199'),
        font(default='lobster'),
        number('wide', 'Width', 52, 36, 80, 1, 'mm'),
        color('bone', 'Bone', RED),
        color('ink', 'Lettering', CREAM),
    ],
    look={'tilt': 62, 'turn': -12},
    thin=0.05,
)
def bone_name_dog_tag(p):
    w = p.wide
    bone = [q * (1, 1.2) for q in shape('bone', w)]
    name = text(p.name, w * 0.2, p.font, fit=(w * 0.62, w * 0.22), thick=0.25)
    phone = dial(p.phone, w * 0.62, w * 0.13)
    y = box(inter(bone, rect(8, 99)))[3] + 2.6
    layers = [
        (ring(offset(bone, -1.2), 1.2), 3, 3.6, 'Lettering'),
        (name, 3, 4, 'Lettering'),
        *sunk(mirror(phone), 'Lettering'),
    ]
    out, loop = tag(bone, layers, {'Tag': p.bone, 'Lettering': p.ink}, (0, y))
    return out, out + loop


@part(
    id='cat_head_name_tag',
    name='Cat head tag',
    cat='petgear',
    sub='Tags and keepsakes',
    blurb='A small light cat head for a small light cat, with its name on the forehead.',
    note=TAG + ' Use it with a safety collar that opens.',
    settings=[
        words('name', 'Name', 'Nala', 8),
        words('phone', 'Phone (back)', '', 18, sample='555 0199'),
        number('wide', 'Width', 36, 26, 60, 1, 'mm'),
        color('cat', 'Cat', GREY),
        color('ink', 'Lettering', CREAM),
        color('nose', 'Nose and ears', BLUSH),
    ],
    look={'tilt': 62, 'turn': -8},
    thin=0.05,
)
def cat_head_name_tag(p):
    w = p.wide
    head = soften(
        union(
            circle(w * 0.5, squash=0.84),
            both(polygon([(w * 0.1, w * 0.32), (w * 0.47, w * 0.1), (w * 0.44, w * 0.62)])),
        ),
        0.8,
        0.4,
    )
    inner = both(soften(polygon([(w * 0.24, w * 0.36), (w * 0.39, w * 0.24), (w * 0.395, w * 0.5)]), 0.3, 0))
    name = text(p.name, w * 0.23, 'luckiest-guy', fit=(w * 0.72, w * 0.25), thick=0.1)
    phone = dial(p.phone, w * 0.8, w * 0.17)
    face = union(
        both(stroke(curve([(w * 0.13, -w * 0.02), (w * 0.21, -w * 0.07), (w * 0.29, -w * 0.02)]), 1.1)),
        both(stroke([(w * 0.3, -w * 0.16), (w * 0.44, -w * 0.13)], 0.9)),
        both(stroke([(w * 0.29, -w * 0.23), (w * 0.41, -w * 0.26)], 0.9)),
    )
    nose = polygon([(-w * 0.05, -w * 0.13), (w * 0.05, -w * 0.13), (0, -w * 0.2)])
    mouth = both(stroke(curve([(0, -w * 0.19), (w * 0.04, -w * 0.26), (w * 0.11, -w * 0.24)]), 0.9))
    layers = [
        (inner, 3, 3.6, 'Nose'),
        (union(face, mouth), 3, 3.8, 'Lettering'),
        (soften(nose, 0.3, 0), 3, 4.2, 'Nose'),
        (move(name, 0, w * 0.15), 3, 4, 'Lettering'),
        *sunk(mirror(phone), 'Lettering'),
    ]
    out, loop = tag(head, layers, {'Tag': p.cat, 'Nose': p.nose, 'Lettering': p.ink}, (0, w * 0.42 + 2.4))
    return out, out + loop


@part(
    id='round_tracker_collar_holder',
    name='Tracker collar holder',
    cat='petgear',
    sub='Tags and keepsakes',
    blurb="Holds a coin-sized finder tag on the collar. The cover clicks on tight, so clever paws don't get it open.",
    note=TUCK
    + ' Print in PETG. To open it, lift the four tabs at its sides. Check the fit before the first walk.',
    settings=[
        number('tag', 'Tag width', 32, 25, 42, 0.5, 'mm'),
        number('thick', 'Tag thickness', 8, 5, 12, 0.5, 'mm'),
        number('band', 'Collar width', 20, 10, 30, 1, 'mm'),
        color('case', 'Holder', NIGHT),
        color('ring', 'Ring', MUSTARD),
    ],
    look={'tilt': 24, 'turn': 14},
    fits='Holder, Ring, Tag',
)
def round_tracker_collar_holder(p):
    r = p.tag / 2 + 0.3
    t = p.thick
    jar = pressed(r, t, p.case)
    out = r + 3
    wing = diff(both(move(rect(15, p.band + 10, 4), out + 4.5)), circle(r + 1), collar_slots(p.band, out + 6))
    wings = cake(
        [(soften(wing, 0.8, 0), 0, 3.4, 'Holder', {'top': 0.8, 'foot': 0.4})],
        {'Holder': p.case},
    )
    paw = shape('paw', r * 1.25)
    high = t + 2.4
    # Four tabs hook below the bead of the pocket, next to the wings. A full ring would be too stiff to press
    # on.
    beside = lambda half: union(*[pie(99, a - half, a + half) for a in (60, 120, 240, 300)])
    cover = cake(
        [
            (circle(out + 2.2), 0, 2, 'Ring', {'foot': 0.8}),
            (mirror(paw), -1, 9, None),
            (diff(circle(out + 2.2), circle(out + 0.25), beside(15)), 2, 5.8, 'Ring'),
            (inter(diff(circle(out + 1.8), circle(out + 0.55)), beside(12)), 2, high + 1.2, 'Ring'),
            (inter(diff(circle(out + 1.8), circle(out + 0.05)), beside(12)), high + 0.2, high + 1.2, 'Ring'),
        ],
        {'Ring': p.ring},
    )
    disc = lathe(
        'Tag',
        '#f7f7f4',
        [(0, 2), (r - 1.5, 2), (r - 0.4, 3.4), (r - 0.4, t), (r - 2, t + 1.8), (0, t + 2)],
        60,
    )
    worn = stand([jar, *wings, disc, *moved(turned(cover, 'y', 180), 0, 0, high + 2)])
    return [jar, *wings, *moved(cover, 0, -2 * out - 14)], worn + collar(p.band, out + 6)


def pressed(r, thick, tint):
    """A round pocket with a bead around its outside. The tabs of a cover hook below the bead."""
    out, h = r + 3, thick + 2.4
    return lathe(
        'Holder',
        tint,
        [
            (0, 0),
            (out - 0.8, 0),
            (out, 0.8),
            (out, 2),
            (out + 0.45, 2.15),
            (out + 0.45, 2.6),
            (out, 3.4),
            (out, h - 1),
            (out - 0.3, h),
            (r, h),
            (r, 2),
            (0, 2),
        ],
        96,
    )


@part(
    id='crate_name_sign',
    name='Crate name sign',
    cat='petgear',
    sub='Tags and keepsakes',
    blurb='Hooks onto the bars of a crate, cage or kennel and says who lives here.',
    note="Glue the two hooks behind the sign. Hang it outside the crate, where it can't be chewed.",
    settings=[
        words('name', 'Name', 'Oscar', 12),
        words('line', 'Second line', 'sleeps here', 20),
        font(default='lobster'),
        number('wide', 'Width', 150, 90, 220, 5, 'mm'),
        number('bar', 'Bar thickness', 4, 2, 8, 0.5, 'mm'),
        color('sign', 'Sign', TEAL),
        color('ink', 'Lettering', CREAM),
    ],
    look={'tilt': 8, 'turn': 16, 'wall': True},
)
def crate_name_sign(p):
    w = p.wide
    cloud = soften(
        union(
            rect(w, w * 0.36, w * 0.12),
            both(move(circle(w * 0.09), w * 0.24, w * 0.2)),
            both(move(circle(w * 0.07), w * 0.24, w * 0.2)),
        ),
        0,
        3,
    )
    name = text(p.name, w * 0.17, p.font, fit=(w * 0.84, w * 0.2), thick=0.2)
    line = text(p.line, w * 0.06, 'montserrat', fit=(w * 0.7, w * 0.08))
    paws = both(move(spin(shape('paw', w * 0.1), -14), w * 0.24, w * 0.2))
    sign = cake(
        [
            (cloud, 0, 4, 'Sign', {'top': 1, 'foot': 0.4}),
            (move(name, 0, 0.02 * w), 4, 5.4, 'Lettering'),
            (move(line, 0, -w * 0.12), 4, 5.2, 'Lettering'),
            (paws, 4, 5.2, 'Lettering'),
        ],
        {'Sign': p.sign, 'Lettering': p.ink},
    )
    b = p.bar
    # The hook is a separate clip that slides onto the back of the sign.
    hook = soften(
        union(
            stroke([(-3, 0), (-3, 26)], 4),
            stroke(np.array(arc(b / 2 + 2.2, 0, 190)) + (b / 2 - 0.8, 26), 4),
            stroke([(b + 1.4, 26), (b + 1.4, 17)], 4),
        ),
        0,
        1,
    )
    clip = cake([(hook, 0, 14, 'Sign', {'top': 0.6, 'foot': 0.4})], {'Sign': p.sign})
    low = -w * 0.18 - b / 2 - 36
    pair = moved(clip, -w * 0.2, low) + moved(clip, w * 0.1, low)
    up = stand(sign)
    bars = []
    for x in np.arange(-w * 0.66, w * 0.67, w * 0.12):
        bars.append(rod('Bars', '#6f7683', (x, 5, -w * 0.42), (x, 5, w * 0.46), b / 2))
    for z in (-w * 0.42, w * 0.46, w * 0.3):
        bars.append(rod('Bars', '#6f7683', (-w * 0.7, 5 + b * 0.6, z), (w * 0.7, 5 + b * 0.6, z), b / 2))
    return sign + pair, up + bars


@part(
    id='pet_urn_box',
    name='Pet urn box',
    cat='petgear',
    sub='Tags and keepsakes',
    blurb='A small house with a heart, for the ashes and the collar of a friend. The roof lifts off.',
    note='Put the ashes in a closed bag. About 16 cm³ (1 cubic inch) for each pound (450 g) of body weight.',
    settings=[
        words('name', 'Name', 'Buddy', 12),
        words('years', 'Years', '', 20, sample='2010 - 2024'),
        number(
            'wide',
            'Width',
            110,
            70,
            170,
            5,
            'mm',
            hint='110 mm for a pet of up to 25 lb (11 kg), 140 for 50 lb (23 kg), 170 for 95 lb (43 kg).',
        ),
        color('house', 'House', CREAM),
        color('roof', 'Roof', '#5f6f86'),
        color('ink', 'Lettering', BROWN),
    ],
    look={'tilt': 16, 'turn': 26},
)
def pet_urn_box(p):
    w, d, h = p.wide, p.wide * 0.74, p.wide * 0.52
    wall = 3
    outer = rect(w, d, 5)
    body = cake(
        [
            (offset(outer, 4), 0, 5, 'Roof', {'top': 1.4, 'foot': 0.5}),
            (outer, 5, h, 'House', {}),
            (offset(outer, -1.5), h, h + 2.4, 'House'),
            (offset(outer, -wall), 5, h + 9, None),
        ],
        {'House': p.house, 'Roof': p.roof},
    )
    name = text(p.name, h * 0.3, 'great-vibes', fit=(w * 0.84, h * 0.4), thick=0.35)
    years = text(p.years, h * 0.12, 'roboto-slab', fit=(w * 0.7, h * 0.16))
    front = stand(
        cake(
            [(move(name, 0, h * 0.6), 0, 1.6, 'Lettering'), (move(years, 0, h * 0.25), 0, 1.4, 'Lettering')],
            {'Lettering': p.ink},
        ),
        0,
        -d / 2 + 0.3,
    )
    # The roof is a gable drawn from the front and extruded to the back. It is hollow below.
    over = 6
    rise = w * 0.44
    gable = polygon(
        [(-w / 2 - over, 0), (w / 2 + over, 0), (w / 2 + over, 4), (0, rise + 4), (-w / 2 - over, 4)]
    )
    heart = move(shape('heart', w * 0.17), 0, rise * 0.45)
    long = d + 2 * over
    e = w / 2 - 1.2
    roof = cake(
        [
            (gable, 0, long, 'Roof', {'top': 0.8, 'foot': 0.8}),
            (
                polygon([(-e, -1), (e, -1), (e, 3), (0, rise - 2), (-e, 3)]),
                over + 1.2,
                long - over - 1.2,
                None,
            ),
            (heart, long, long + 1.4, 'House', {'top': 0.5}),
        ],
        {'Roof': p.roof, 'House': p.house},
    )
    roof = stand(roof, 0, long / 2)
    return body + front + moved(roof, 0, -d - 16), body + front + moved(roof, 0, 0, h)


@part(
    id='keepsake_pet_urn',
    name='Keepsake pet urn',
    cat='petgear',
    sub='Tags and keepsakes',
    blurb='A little round urn with a screw lid and paw prints that walk around it. Holds a pinch of ashes or a lock of fur.',
    note='Glue the heart onto the lid. Put the ashes in a closed bag.',
    settings=[
        words('name', 'Name', 'Coco', 10),
        number('wide', 'Opening', 40, 26, 70, 1, 'mm'),
        number('high', 'Height', 70, 45, 120, 5, 'mm'),
        color('urn', 'Urn', NIGHT),
        color('ink', 'Paws and lettering', MUSTARD),
    ],
    look={'tilt': 18, 'turn': 8},
)
def keepsake_pet_urn(p):
    r, h = p.wide / 2, p.high
    out = lid_radius(r)
    room = h - 11
    swell = lambda z: out * 0.24 * np.sin(np.pi * np.clip(z / room, 0, 1)) ** 0.9
    jar = screw_jar('Urn', p.urn, r, h, mod=lambda a, q, z: np.where(q > r + 2.2, q + swell(z), q))
    radius = lambda z: out + swell(z)
    name = text(p.name, room * 0.27, 'great-vibes', fit=(out * 1.5, room * 0.4), thick=0.3)
    art = (
        stick(cake([(name, 0, 1.5, 'Lettering')], {'Lettering': p.ink}), radius, room * 0.56) if name else []
    )
    paw = shape('paw', room * 0.2)
    for i in range(9):
        art += stick(
            cake([(spin(paw, -60), 0, 1.4, 'Lettering')], {'Lettering': p.ink}),
            radius,
            room * (0.2 if i % 2 else 0.3) - 1,
            -90 + 40 * i,
        )
    lid = screw_lid('Urn', p.urn, r)
    heart = stand(
        cake(
            [
                (
                    union(move(shape('heart', out * 0.9), 0, out * 0.42), move(rect(out * 0.3, 8), 0, 1)),
                    0,
                    7,
                    'Lettering',
                    {'top': 2, 'foot': 2},
                )
            ],
            {'Lettering': p.ink},
        ),
        0,
        3.5,
    )
    closed = turned([lid], 'x', 180)
    closed = moved(closed, 0, 0, h + 2.4) + moved(heart, 0, 0, h + 1)
    flat_heart = cake(
        [
            (
                union(move(shape('heart', out * 0.9), 0, out * 0.42), move(rect(out * 0.3, 8), 0, 1)),
                0,
                7,
                'Lettering',
                {'top': 2, 'foot': 0.6},
            )
        ],
        {'Lettering': p.ink},
    )
    return [jar, *art, lid.moved(2.3 * out + 8), *moved(flat_heart, 0, -2.3 * out - 4)], [jar, *art, *closed]


@part(
    id='pet_memorial_pebble',
    name='Pet memorial pebble',
    cat='petgear',
    sub='Tags and keepsakes',
    blurb='A smooth stone with a name and a paw, for the garden or the windowsill.',
    note='ASA or PETG last outdoors. Fill it with sand through a hole if it should be heavy.',
    settings=[
        words('name', 'Name', 'Max', 12),
        words('line', 'Line', 'Forever in our hearts', 30),
        number('wide', 'Width', 130, 80, 220, 5, 'mm'),
        color('stone', 'Stone', GREY),
        color('ink', 'Lettering', CREAM),
    ],
    look={'tilt': 46, 'turn': 12},
)
def pet_memorial_pebble(p):
    k = p.wide / 130
    stone = blob([(-64, -6), (-48, 36), (2, 47), (50, 34), (66, -4), (46, -38), (-6, -46), (-50, -38)], 14)
    name = text(p.name, 25, 'lobster', fit=(88, 28), thick=0.3)
    line = text(p.line, 7.5, 'pacifico', fit=(88, 10), thick=0.2)
    paw = spin(shape('paw', 25), 0)
    deep = lambda region: [q * k for q in region]
    return cake(
        [
            (deep(stone), 0, 10 * k, 'Stone', {'lift': dome(17 * k, 46 * k), 'reach': 48 * k, 'foot': 6 * k}),
            (deep(move(name, 0, -3)), 8 * k, 11.4 * k, 'Lettering'),
            (deep(move(paw, 0, 27)), 8 * k, 11.4 * k, 'Lettering'),
            (deep(move(line, 0, -25)), 8 * k, 11.2 * k, 'Lettering'),
        ],
        {'Stone': p.stone, 'Lettering': p.ink},
    )


@part(
    id='paw_print_photo_frame',
    name='Paw print photo frame',
    cat='petgear',
    sub='Tags and keepsakes',
    blurb='The face of your pet looks out of a big paw, with its name underneath.',
    note='Cut the photo with the printed disc as a template. Tape both in from behind, then glue the leg onto the disc.',
    settings=[
        words('name', 'Name', 'Simba', 12),
        number('wide', 'Width', 145, 110, 230, 5, 'mm'),
        color('frame', 'Frame', WOOD),
        color('pads', 'Toes and name', CREAM),
    ],
    look={'tilt': 12, 'turn': 18},
)
def paw_print_photo_frame(p):
    k = p.wide / 170
    toes = [(-62, 22, 20, 18), (-24, 62, 22, 8), (24, 62, 22, -8), (62, 22, 20, -18)]
    toe = lambda x, y, r, a, by=0.0: move(spin(circle(r - by, squash=1.3), a), x, y)
    pad = circle(58)
    pad = move(pad, 0, -28)
    body = soften(union(pad, *[toe(*t) for t in toes]), 0, 9)
    window = move(circle(43), 0, -28)
    name = text(p.name, 15, 'lobster', fit=(96, 17), thick=0.2)
    plate = offset(name, 5) if name else []
    plate = filled(soften(plate, 0, 6)) if name else []
    low = -86
    big = lambda r: [q * k for q in r]
    layers = [
        (big(union(body, move(plate, 0, low + 4))), 0, 8, 'Frame', {'top': 2, 'foot': 0.5}),
        (big(window), -1, 20, None),
        (big(offset(window, 4)), -1, 3, None),
        *[(big(offset(window, 4 - i / 2)), 2.5 + i / 2, 3 + i / 2, None) for i in range(1, 8)],
        *[(big(toe(*t, 7)), 8, 9.6, 'Pads', {'top': 1}) for t in toes],
        (big(ring(offset(window, 5), 2.6)), 8, 9.4, 'Pads', {'top': 0.6}),
        (big(move(name, 0, low + 4)), 8, 9.8, 'Pads'),
    ]
    frame = cake(layers, {'Frame': p.frame, 'Pads': p.pads})
    bottom = min(b.points[:, 1].min() for b in frame)
    # A disc closes the back of the photo frame. A leg glued to it reaches back to the table, so that the
    # frame leans by 10 degrees.
    disc = cake([(big(move(offset(window, 3.7), 0, 28)), 0, 1.6, 'Back')], {'Back': p.pads})
    floor = lambda x: (x, bottom + x * np.tan(np.radians(10)))
    side = polygon(
        [(0, 8 * k), (0, -66 * k), floor(36 * k), floor(48 * k), floor(48 * k) + np.array((0, 7 * k))]
    )
    leg = cake([(side, 0, 10, 'Frame', {'foot': 0.4})], {'Frame': p.frame})
    face, lines = drawing('cat', 62)
    photo = cake(
        [
            (big(window), 2, 3, 'Sky'),
            (big(inter(move(face, 0, -32), window)), 3, 3.4, 'Face'),
            (big(move(lines, 0, -32)), 3.4, 3.8, 'Lines'),
        ],
        {'Sky': '#bfdcd8', 'Face': '#e2933f', 'Lines': INK},
    )
    prop = [b.turned('y', 90).moved(-5) for b in leg]
    up = [b.turned('x', 80).moved(0, 0, -bottom * 0.985) for b in frame + photo + prop]
    low = bottom - 50 * k - 4
    return frame + moved(disc, -28 * k, low) + moved(leg, 28 * k, low + 40 * k), up
