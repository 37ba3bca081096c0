"""Photo lamps of any outline on a lit base. The photos are lithophanes: panels that show a picture when light
shines through them."""

import numpy as np
from kit import props
from kit.body import scrapless
from kit.cake import cake
from kit.colors import BLUSH, BROWN, CREAM, GREEN, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.outline import arc, circle, polygon, rect, stroke
from kit.outlines import shape
from kit.photo import dimmed, litho_panel, litho_plate
from kit.photo import photo as picture
from kit.place import lit, moved, row, stand, turned
from kit.text import text
from kit.work import box, diff, firm, inter, move, offset, ring, size, soften, spin, tied, union

from .registry import part
from .settings import color, font, number, photo, select
from .settings import text as words

WHITE = '#f4f1ea'
NOTE = 'LED only, never a candle. Print the picture in white, 100 % infill, 0.12 mm layers.'
DARK = {'dark': True, 'tilt': 10, 'turn': 12}
SLOT = 4.4


def base(wide, tab, tint, label='', ink=CREAM, face='pacifico', high=16, deep=66):
    """A base with a slot for the photo panel, room for an LED tealight behind it, and words in front."""
    front = -deep / 2
    layers = [
        (rect(wide, deep, 7), 0, high, 'Base', {'top': 1.4, 'foot': 0.5}),
        (move(rect(tab + 0.5, SLOT), 0, front + 11), 4, 99, None),
        (move(circle(19.8), 0, 9), 3, 99, None),
        (move(rect(7, 60), 0, 40), 3, 99, None),
    ]
    out = cake(layers, {'Base': tint})
    word = text(label, 9, face, fit=(wide - 14, high - 4.4), thick=0.2)
    return out + (
        stand(cake([(word, 0, 1.6, 'Words')], {'Words': ink}), 0, front + 0.4, high / 2) if word else []
    ), front + 11


def legible(foot_):
    """Makes the words glow slightly. In a dark picture, nobody could read them otherwise."""
    return [lit([b], 0.45)[0] if b.name == 'Words' else b for b in foot_]


def photo_lamp(p, region, frame, label='', tab=0.45, rim=3.2, top=None, face='pacifico', accent=None):
    """Builds a whole lamp. `region`: outline of the photo panel; `top`: extra layers on the panel, as for
    `cake`."""
    x0, y0, x1, y1 = box(region)
    w = x1 - x0
    foot = max(24, w * tab)
    # The tab below the panel goes 12 mm into the slot of the base. It must also reach the lowest edge of the
    # outline.
    plug = move(rect(foot, 16 + w * 0.09), 0, y0 - 4 + w * 0.045)
    inside = offset(region, -rim)
    see = picture(p.photo, size(inside)[0] / size(inside)[1])
    plate = litho_plate('Photo', p.shade, see, inside)
    edge = diff(union(region, plug), inside)
    plate += cake([(edge, 0, 3.8, 'Frame', {'top': 0.6}), *(top or [])], {'Frame': frame, **(accent or {})})
    foot_, at = base(max(w * 0.8, foot + 22), foot, p.base, label, CREAM, face)
    low = y0 - 12
    up = stand(plate, 0, at + 1.9, 4 - low)
    show = legible(up) + legible(foot_) + lit(props.tealight(0, 9, 3), 0.8)
    return dimmed(plate) + moved(foot_, 0, low - 42), show


def shaped(tint=BROWN, wide=110, frame=CREAM, **kw):
    return [
        photo(),
        number('wide', 'Width', wide, 70, 170, 5, 'mm'),
        color('shade', 'Picture', WHITE),
        color('frame', 'Frame', frame),
        color('base', 'Base', tint),
    ]


@part(
    id='litho_heart_lamp', name='Photo heart lamp', cat='litho', sub='Lamps', note=NOTE, look=DARK,
    blurb='A heart that shows your photo when the light is on, with your words on its base.',
    settings=[*shaped(RED, frame=RED), words('words', 'Words', 'Love you', 18)],
)  # fmt: skip
def litho_heart_lamp(p):
    return photo_lamp(p, shape('heart', p.wide), p.frame, p.words, 0.3)


@part(
    id='litho_pet_paw_lamp', name='Photo paw lamp', cat='litho', sub='Lamps', note=NOTE, look=DARK,
    blurb='Your pet in the middle of a paw, its name on the base: a light that always wags its tail.',
    settings=[*shaped(WOOD, 120, TEAL), words('name', 'Name', 'Buddy', 14)],
)  # fmt: skip
def litho_pet_paw_lamp(p):
    w = p.wide
    pad = circle(w * 0.37, squash=0.92)
    toes = [
        move(spin(circle(w * 0.105, squash=1.3), a), w * x, w * y)
        for a, x, y in ((24, -0.37, 0.31), (8, -0.135, 0.455), (-8, 0.135, 0.455), (-24, 0.37, 0.31))
    ]
    bridges = union(*[offset(t, 2) for t in toes])
    region = soften(union(pad, bridges), 0, 3)
    inside = offset(pad, -3)
    see = picture(p.photo, size(inside)[0] / size(inside)[1])
    low = box(pad)[1]
    plug = move(rect(w * 0.4, 26), 0, low)
    plate = litho_plate('Photo', p.shade, see, inside)
    windows = [offset(t, -1.6) for t in toes]
    windows_ = [a for t in windows for a in t]
    plate += cake(
        [(diff(union(region, plug), inside), 0, 3.8, 'Frame', {'top': 0.6}), (windows_, -1, 9, None)],
        {'Frame': p.frame},
    )
    plate += [
        b.named('Toes') for t in windows for b in lit(cake([(t, 0, 1.2, 'Photo')], {'Photo': p.shade}), 0.7)
    ]
    foot_, at = base(w * 0.78, w * 0.4, p.base, p.name)
    return dimmed(plate) + moved(foot_, 0, low - 56), stand(plate, 0, at + 1.9, 4 + 13 - low) + legible(foot_)


@part(
    id='litho_baby_cloud_lamp',
    name='Photo cloud lamp',
    cat='litho',
    sub='Lamps',
    note=NOTE + ' Keep the cable away from the crib.',
    look=DARK,
    blurb="A soft cloud with the baby's photo and name, for the quiet light beside the crib.",
    settings=[*shaped(BLUSH, 130), words('name', 'Name', 'Emilia', 14)],
)
def litho_baby_cloud_lamp(p):
    w = p.wide
    region = union(
        move(rect(w, w * 0.4, w * 0.2), 0, -w * 0.1),
        move(circle(w * 0.25), -w * 0.14, w * 0.08),
        move(circle(w * 0.2), w * 0.17, w * 0.06),
    )
    region = soften(region, 0, 5)
    stars = [
        (move(shape('star', w * s), w * x, w * y), 0, 4.6, 'Stars', {'top': 0.5})
        for s, x, y in ((0.15, 0.36, 0.26), (0.09, 0.47, 0.13), (0.08, 0.27, 0.38))
    ]
    # Thin bars connect the stars to the cloud's frame.
    links = [
        (move(spin(rect(2.4, w * 0.16), a), w * x, w * y), 0, 2, 'Stars')
        for a, x, y in ((30, 0.33, 0.2), (60, 0.42, 0.1), (-20, 0.25, 0.3))
    ]
    return photo_lamp(p, region, p.frame, p.name, 0.4, top=links + stars, accent={'Stars': MUSTARD})


@part(
    id='litho_memorial_lamp',
    name='Memorial photo lamp',
    cat='litho',
    sub='Keepsakes',
    note=NOTE,
    look=DARK,
    blurb='A quiet light for somebody who is missed: their photo in an arch, their name and your words below.',
    settings=[
        *shaped(NIGHT, 95),
        words('name', 'Name', 'Grandpa Joe', 22),
        words('line', 'Line', 'Forever in our hearts', 34),
    ],
)
def litho_memorial_lamp(p):
    w = p.wide
    region = union(move(rect(w, w * 0.8), 0, -w * 0.2), move(circle(w / 2), 0, w * 0.2))
    name = text(p.name, 12, 'lobster', fit=(w - 10, 12), thick=0.2)
    line = text(p.line, 6, 'montserrat', fit=(w - 8, 6), thick=0.2)
    board = move(rect(w - 1, 25, 2), 0, -w * 0.6 + 13)
    top = [
        (board, 0, 4, 'Board'),
        (move(name, 0, -w * 0.6 + 18.5), 3.8, 5, 'Words'),
        (move(line, 0, -w * 0.6 + 7), 3.8, 5, 'Words'),
    ]
    see_through = inter(region, move(rect(w * 2, w * 2), 0, -w * 0.6 + 25 + w))
    edge = union(region)
    inside = offset(see_through, -3.2)
    plate = litho_plate('Photo', p.shade, picture(p.photo, size(inside)[0] / size(inside)[1]), inside)
    plug = move(rect(w * 0.6, 20), 0, -w * 0.6 - 3)
    plate += cake(
        [(diff(union(edge, plug), inside), 0, 3.8, 'Frame', {'top': 0.5}), *[(r, *rest) for r, *rest in top]],
        {'Frame': p.frame, 'Board': p.base, 'Words': p.frame},
    )
    foot_, at = base(w * 0.96, w * 0.6, p.base)
    low = -w * 0.6 - 13
    up = stand(plate, 0, at + 1.9, 4 - low)
    return dimmed(plate) + moved(foot_, 0, low - 42), legible(up) + legible(foot_)


@part(
    id='litho_wedding_lamp',
    name='Wedding photo lamp',
    cat='litho',
    sub='Keepsakes',
    note=NOTE,
    look=DARK,
    blurb="The couple in a ring of light, with both names and the day that you won't forget.",
    settings=[
        *shaped(WOOD, 120, MUSTARD),
        words('names', 'Names', 'Anna & Ben', 22),
        words('date', 'Date', '', 18, sample='June 12, 2027'),
    ],
)
def litho_wedding_lamp(p):
    w = p.wide
    second = ring(move(circle(w * 0.19), w * 0.44, w * 0.34), 3.6)
    date = text(p.date, 8, 'montserrat', fit=(w * 0.56, 8), thick=0.2)
    tag = move(rect(w * 0.64, 14, 4), 0, -w * 0.5 + 8)
    top = [
        (second, 0, 4.4, 'Frame', {'top': 0.8}),
        (tag, 0, 4.8, 'Tag', {'top': 0.6}),
        (move(date, 0, -w * 0.5 + 8), 4.8, 5.8, 'Words'),
    ]
    return photo_lamp(
        p, circle(w / 2), p.frame, p.names, 0.46, 4, top, accent={'Tag': p.base, 'Words': CREAM}
    )


@part(
    id='litho_moon_disc_lamp', name='Photo moon disc lamp', cat='litho', sub='Lamps', note=NOTE, look=DARK,
    blurb='A crescent moon holds your photo in its arms: to the moon and back.',
    settings=[*shaped(NIGHT, 130, MUSTARD), words('words', 'Words', 'to the moon & back', 24)],
)  # fmt: skip
def litho_moon_disc_lamp(p):
    w = p.wide
    moon = diff(circle(w / 2), move(circle(w * 0.41), w * 0.12, w * 0.03))
    disc = move(circle(w * 0.33), w * 0.09, w * 0.03)
    holder = diff(move(circle(w * 0.33 + 3), w * 0.09, w * 0.03), disc)
    arms = union(*[spin(move(rect(w * 0.2, 3), -w * 0.34, 0), a) for a in (-38, 20, 62)])
    stars = [move(shape('star', w * s), w * x, w * y) for s, x, y in ((0.13, 0.42, 0.35), (0.08, 0.5, 0.2))]
    links = union(*[spin(move(rect(w * 0.2, 3), w * 0.44, 0), a) for a in (22, 40)])
    plug = move(rect(w * 0.36, 22 + w * 0.05), 0, -w * 0.5)
    plate = litho_plate('Photo', p.shade, picture(p.photo, 1), disc)
    solid = diff(union(moon, holder, diff(union(arms, links), disc), plug, *stars), disc)
    plate += scrapless(
        cake(
            [
                (solid, 0, 3.8, 'Frame', {'top': 0.6}),
                (union(offset(moon, -1.6)), 3.8, 4.8, 'Frame', {'top': 0.5}),
            ],
            {'Frame': p.frame},
        )
    )
    foot_, at = base(w * 0.84, w * 0.36, p.base, p.words)
    low = -w * 0.525 - 11
    return dimmed(plate) + moved(foot_, 0, low - 42), stand(plate, 0, at + 1.9, 4 - low) + legible(foot_)


@part(
    id='litho_heart_frame',
    name='Photo heart frame',
    cat='litho',
    sub='Keepsakes',
    note=NOTE,
    look=DARK,
    blurb='A square frame with a heart-shaped window: stands in front of a light or on the windowsill.',
    settings=[
        photo(),
        number('wide', 'Width', 110, 80, 170, 5, 'mm'),
        words('words', 'Words', 'Family', 16),
        color('shade', 'Picture', WHITE),
        color('frame', 'Frame', '#fbf1e0'),
        color('ink', 'Words', RED),
    ],
    fits='Frame, Feet',
)
def litho_heart_frame(p):
    w = p.wide
    heart = move(shape('heart', w * 0.8), 0, w * 0.08)
    outer = rect(w, w * 1.08, 8)
    word = move(text(p.words, w * 0.11, 'pacifico', fit=(w - 23, w * 0.15), thick=0.2), 0, -w * 0.41)
    plate = litho_plate('Photo', p.shade, picture(p.photo, size(heart)[0] / size(heart)[1]), heart)
    plate += cake(
        [
            (diff(outer, heart), 0, 5, 'Frame', {'top': 1.2}),
            (diff(offset(heart, 3), heart), 0, 6.2, 'Words', {'top': 0.8}),
            (word, 5, 6.2, 'Words', {'top': 0.3}),
        ],
        {'Frame': p.frame, 'Words': p.ink},
    )
    # Two feet make the panel stand. Each has a toe in front, because a draft would otherwise blow the panel
    # over.
    sole = [(-16, 0), (34, 0), (34, 4), (5.4, 13), (5.4, 20), (0, 20), (0, 9), (-16, 4)]
    leg = cake(
        [
            (polygon(sole), 0, 8, 'Feet'),
            (polygon([(5.6, 4), (11, 4), (11, 60), (5.6, 60)]), -1, 9, None),
        ],
        {'Feet': p.frame},
    )
    legs = [moved(turned(turned(leg, 'x', 90), 'z', 90), s * (w / 2 - 6) - 4, -10.8) for s in (-1, 1)]
    return dimmed(plate) + moved(leg, w / 2 + 24, -20) + moved(leg, w / 2 + 24, 16), stand(
        plate, 0, 0, w * 0.54 + 4
    ) + legs[0] + legs[1]


@part(
    id='litho_curved_panel',
    name='Photo curved panel',
    cat='litho',
    sub='Keepsakes',
    note=NOTE + ' It needs a brim.',
    look=DARK,
    blurb='A curved photo that stands by itself: put any small light behind it.',
    settings=[
        photo(),
        number('wide', 'Width', 120, 70, 180, 5, 'mm'),
        number('bend', 'Curve', 70, 30, 150, 5, 'deg'),
        select('form', 'Format', 'wide', {'wide': 'Landscape', 'tall': 'Portrait', 'square': 'Square'}),
        color('shade', 'Picture', WHITE),
        color('foot', 'Foot', TEAL),
    ],
)
def litho_curved_panel(p):
    high = p.wide * {'wide': 0.72, 'tall': 1.36, 'square': 1}[p.form]
    see = picture(p.photo, p.wide / high)
    panel = litho_panel('Photo', p.shade, see, p.wide, high, p.bend, 0.5, foot=5)
    r = p.wide / np.radians(p.bend)
    a = p.bend / 2 + 1
    path = arc(r + 1.5, -90 - a, -90 + a, 40) + (0, r)
    # A panel that is hardly bent needs a deeper foot. Otherwise it falls over.
    rail = stroke(path, 11 + max(0, high / 5 - size(stroke(path, 11))[1]))
    groove = stroke(arc(r + 1.5, -90 - a - 1, -90 + a + 1, 40) + (0, r), 3.5, 'flat')
    foot = cake([(rail, 0, 9, 'Foot', {'top': 1.2, 'foot': 0.4}), (groove, 3, 12, None)], {'Foot': p.foot})
    deep = size(rail)[1]
    return dimmed([panel]) + moved(foot, 0, -deep - 6), moved([panel], 0, 0, 3) + foot


@part(
    id='litho_night_light', name='Photo night light', cat='litho', sub='Lamps', note=NOTE, look=DARK,
    blurb='A photo in a rounded frame on a little stage, with room for an LED tealight behind it.',
    settings=[*shaped(TEAL, 95), select('form', 'Format', 'tall', {'tall': 'Portrait', 'wide': 'Landscape'})],
)  # fmt: skip
def litho_night_light(p):
    high = p.wide * (1.25 if p.form == 'tall' else 0.75)
    return photo_lamp(p, rect(p.wide, high, 12), p.frame, '', 0.7, 4)


@part(
    id='litho_name_night_light',
    name='Night light with photo and name',
    cat='litho',
    sub='Lamps',
    note=NOTE + ' Glue the name onto the base.',
    look=DARK,
    blurb='A favorite photo glows behind a big name: for the nursery or the bookshelf.',
    settings=[
        *shaped(WOOD, 120),
        words('name', 'Name', 'Noah', 12),
        font(default='luckiest-guy'),
        color('ink', 'Name color', TEAL),
    ],
)
def litho_name_night_light(p):
    w = p.wide
    bodies, show = photo_lamp(p, move(rect(w, w * 0.76, 10), 0, 0), p.frame, '', 0.7)
    word = text(p.name, 26, p.font, fit=(w * 0.84, 30), thick=0.3)
    if not word:
        return bodies, show
    word = firm(tied(word, 4))
    low = box(word)[1]
    letters = scrapless(
        cake(
            [
                (word, 0, 5, 'Name', {'top': 0.8}),
                (move(rect(size(word)[0] + 2, 5, 1), 0, low - 1), 0, 5, 'Name'),
            ],
            {'Name': p.ink},
        )
    )
    x0, y0, _, _ = box(rect(w, w * 0.76))
    return bodies + moved(letters, 0, w * 0.38 + 22), show + stand(letters, 0, -28, 16 - low + 3)


@part(
    id='litho_keychain',
    name='Photo keychain',
    cat='litho',
    sub='Keepsakes',
    look={'dark': True, 'tilt': 58, 'turn': 10},
    blurb='Hold it up to the light and somebody smiles at you. As small as a coin purse charm.',
    note='Print the picture in white with 0.1 mm layers and 100 % infill.',
    settings=[
        photo(),
        select('form', 'Shape', 'round', {'round': 'Round', 'heart': 'Heart', 'square': 'Square'}),
        number('wide', 'Width', 44, 32, 65, 1, 'mm'),
        color('shade', 'Picture', WHITE),
        color('frame', 'Frame', TEAL),
    ],
)
def litho_keychain(p):
    outer = {'round': circle(p.wide / 2), 'heart': shape('heart', p.wide), 'square': rect(p.wide, p.wide, 6)}[
        p.form
    ]
    inside = offset(outer, -2.8)
    top = box(outer)[3] - (p.wide * 0.2 if p.form == 'heart' else 0)
    ear = move(circle(4.4), 0, top + 1.6)
    plate = litho_plate('Photo', p.shade, picture(p.photo, size(inside)[0] / size(inside)[1]), inside, 0.4)
    plate += cake(
        [
            (diff(union(outer, ear), inside), 0, 3.8, 'Frame', {'top': 0.7}),
            (move(circle(2.1), 0, top + 2), 0, 9, None),
        ],
        {'Frame': p.frame},
    )
    loop = [b.turned('z', -90, (0, top + 2, 2)) for b in props.key_ring(0, top + 2, 2, 8)]
    return dimmed(plate), plate + loop


@part(
    id='litho_xmas_ornament_set',
    name='Photo ornaments',
    cat='litho',
    sub='Keepsakes',
    look={'dark': True, 'tilt': 60, 'turn': 8},
    blurb="Three photo ornaments, bauble, star and heart: hang them in front of the tree's lights and they come alive.",
    note='LED lights only. Print with 0.12 mm layers and 100 % infill.',
    settings=[
        photo(),
        photo('second', 'Second photo'),
        photo('third', 'Third photo'),
        number('wide', 'Width', 68, 50, 95, 1, 'mm'),
        color('shade', 'Pictures', WHITE),
        color('frame', 'Frames', RED),
        color('other', 'Second frame', GREEN),
    ],
)
def litho_xmas_ornament_set(p):
    w = p.wide
    sets = [
        (p.photo, circle(w / 2), p.frame),
        (p.second or p.photo, soften(shape('star', w * 1.24), 5, 5), p.other),
        (p.third or p.photo, shape('heart', w), p.frame),
    ]
    parts = []
    for file, outer, tint in sets:
        inside = offset(outer, -3)
        top = box(outer)[3]
        high = top if tint == p.other else top - (w * 0.16 if outer is sets[2][1] else 0)
        cap = union(move(rect(11, 8, 1), 0, high + 2), move(circle(4), 0, high + 8))
        plate = litho_plate('Photo', p.shade, picture(file, size(inside)[0] / size(inside)[1]), inside)
        plate += cake(
            [
                (diff(union(outer, cap), inside), 0, 3.8, 'Frame', {'top': 0.7}),
                (diff(cap, outer), 0, 4.4, 'Cap', {'top': 0.5}),
                (move(circle(1.9), 0, high + 8.6), 0, 9, None),
            ],
            {'Frame': tint, 'Cap': MUSTARD},
        )
        parts.append(plate)
    out = row(parts[:2], 7) + moved(parts[2], 0, -w * 1.15 - 8)
    return dimmed(out), out


@part(
    id='litho_name_ornament',
    name='Photo ornament with name',
    cat='litho',
    sub='Keepsakes',
    look={'dark': True, 'tilt': 60, 'turn': 8},
    blurb="Baby's first Christmas, a new home, a good year: a photo bauble with a name and a year.",
    note='LED lights only. Print with 0.12 mm layers and 100 % infill.',
    settings=[
        photo(),
        words('name', 'Name', 'Oliver', 12),
        words('year', 'Year', '', 6, sample='2027'),
        number('wide', 'Width', 84, 60, 120, 2, 'mm'),
        color('shade', 'Picture', WHITE),
        color('frame', 'Frame', GREEN),
        color('ink', 'Words', CREAM),
    ],
)
def litho_name_ornament(p):
    w = p.wide
    outer = circle(w / 2)
    board = move(rect(w * 1.06, w * 0.25, w * 0.1), 0, -w * 0.31)
    inside = diff(circle(w / 2 - 4), offset(board, -0.4))
    inside = [max(inside, key=lambda a: np.ptp(a[:, 1]))]
    cap = union(move(rect(13, 9, 1), 0, w / 2 + 2), move(circle(4.6), 0, w / 2 + 9))
    name = move(text(p.name, w * 0.14, 'pacifico', fit=(w * 0.9, w * 0.19), thick=0.2), 0, -w * 0.31)
    year = move(text(p.year, w * 0.05, 'montserrat', fit=(w * 0.3, w * 0.055), thick=0.15), 0, -w * 0.468)
    plate = litho_plate('Photo', p.shade, picture(p.photo, size(inside)[0] / size(inside)[1]), inside)
    tag = move(rect(w * 0.34, w * 0.1, 2), 0, -w * 0.465)
    plate += cake(
        [
            (diff(union(outer, cap, board, tag), inside), 0, 3.8, 'Frame', {'top': 0.6}),
            (diff(board, inside), 0, 4.6, 'Frame', {'top': 0.6}),
            (diff(cap, outer), 0, 4.4, 'Cap', {'top': 0.5}),
            (name, 4.6, 5.6, 'Words', {'top': 0.3}),
            (year, 3.8, 4.8, 'Words'),
            (move(circle(2), 0, w / 2 + 9.6), 0, 9, None),
        ],
        {'Frame': p.frame, 'Words': p.ink, 'Cap': MUSTARD},
    )
    return dimmed(plate), plate


@part(
    id='litho_book_lamp',
    name='Photo book lamp',
    cat='litho',
    sub='Lamps',
    note=NOTE + ' Print the spine with a brim and glue the pages into it.',
    look={'dark': True, 'tilt': 16, 'turn': 8},
    thin=0.04,
    blurb='An open book whose two pages are photos. Set an LED light behind it and read your memories.',
    settings=[
        photo(),
        photo('second', 'Photo on the right'),
        number('wide', 'Page width', 78, 55, 110, 1, 'mm'),
        color('shade', 'Pages', WHITE),
        color('cover', 'Cover', RED),
    ],
    fits='Page, Cover',
)
def litho_book_lamp(p):
    w, h = p.wide, p.wide * 1.3
    show, flat = [], []
    for s, file in ((-1, p.photo), (1, p.second or p.photo)):
        inside = rect(w - 8, h - 8, 1.5)
        page = litho_plate('Page', p.shade, picture(file, (w - 8) / (h - 8)), inside)
        page += cake([(diff(rect(w, h, 2), inside), 0, 3.2, 'Page')], {'Page': p.shade})
        cover = cake(
            [(diff(move(rect(w + 5, h + 9, 3), s * 2.5), rect(w, h, 2)), 0, 2.4, 'Cover')], {'Cover': p.cover}
        )
        leaf = moved(page + cover, s * (w / 2 + 4.2))
        flat += leaf
        show += [b.turned('z', s * 24) for b in stand(leaf, 0, 1.6, h / 2 + 4.5)]
    # The spine of the book holds both halves at their angle.
    slot = cake(
        [
            # The spine is thick enough to stay upright while it prints.
            (union(circle(max(7, (h + 9) / 16))), 0, h + 9, 'Cover'),
            *[(spin(move(rect(30, 3.5), s * 19), s * 24), -1, h + 20, None) for s in (-1, 1)],
        ],
        {'Cover': p.cover},
    )
    return dimmed(flat) + moved(slot, w + 24), show + slot


@part(
    id='litho_keepsake_box',
    name='Photo keepsake box',
    cat='litho',
    sub='Keepsakes',
    look={'dark': True, 'tilt': 30, 'turn': 22},
    blurb='A box for letters and first locks. An LED tealight inside lights up the photo in the lid.',
    note=NOTE + ' Glue the rim under the lid.',
    settings=[
        photo(),
        number('wide', 'Width', 120, 80, 180, 5, 'mm'),
        number('high', 'Height', 48, 30, 80, 2, 'mm'),
        words('name', 'Name on the front', 'Memories', 16),
        color('shade', 'Picture', WHITE),
        color('box', 'Box', TEAL),
        color('lid', 'Lid and name', CREAM),
    ],
)
def litho_keepsake_box(p):
    w, d = p.wide, p.wide * 0.76
    outer = rect(w, d, 6)
    pot = cake(
        [(outer, 0, p.high, 'Box', {'foot': 0.6}), (offset(outer, -2.4), 2, 999, None)], {'Box': p.box}
    )
    name = text(p.name, 14, 'pacifico', fit=(w - 18, p.high * 0.5), thick=0.25)
    pot += stand(cake([(name, 0, 1.6, 'Name')], {'Name': p.lid}), 0, -d / 2 + 0.3, p.high / 2) if name else []
    inside = offset(outer, -9)
    lid = litho_plate('Photo', p.shade, picture(p.photo, (w - 18) / (d - 18)), inside)
    rim = cake([(diff(outer, inside), 0, 4, 'Lid', {'top': 1})], {'Lid': p.lid})
    plug = offset(outer, -2.7)
    # The rim that keeps the lid in place is glued on from below.
    lip = cake([(diff(plug, offset(plug, -2)), 0, 5, 'Lid')], {'Lid': p.lid})
    return dimmed(pot + moved(lid + rim, w + 6)) + moved(lip, 0, -d - 6), pot + moved(
        lid + rim, 0, 0, p.high
    ) + moved(lip, 0, 0, p.high - 5)
