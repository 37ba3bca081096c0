"""Designs made of flat layers. Read these examples first."""

import numpy as np
from kit import props
from kit.body import extent
from kit.cake import cake, dome, sunk
from kit.colors import BLUSH, BROWN, CREAM, GREEN, LILAC, MOSS, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.fits import catch, cutter, hinge
from kit.household import ring_prop
from kit.outline import arc, blob, circle, curve, polygon, rect, stroke
from kit.outlines import drawing, shape
from kit.place import moved, row, stand, turned
from kit.text import propped, text
from kit.work import (
    box,
    both,
    diff,
    firm,
    inter,
    mirror,
    move,
    offset,
    ring,
    soften,
    spin,
    tied,
    union,
)

from .registry import part
from .settings import check, color, font, number, select
from .settings import text as words


@part(
    id='name_script_sign',
    name='Script name sign',
    cat='gifts',
    sub='Signs and plaques',
    blurb='A name in flowing letters that stands by itself on a shelf, a desk or the table at a party.',
    settings=[
        words('name', 'Name', 'Amelia', 14, needed=True),
        font(default='pacifico'),
        number('long', 'Length', 170, 90, 240, 5, 'mm'),
        number('deep', 'Depth', 16, 12, 26, 1, 'mm'),
        color('letters', 'Letters', TEAL),
        color('base', 'Base', WOOD),
    ],
    look={'turn': -20, 'tilt': 14},
)
def name_script_sign(p):
    word = propped(firm(tied(text(p.name, 60, p.font, fit=(p.long - 14, 90), thick=0.8), 5)))
    low = box(word)[1]
    slot = p.deep + 14
    sign = cake([(word, 0, p.deep, 'Letters', {'top': 1.2})], {'Letters': p.letters})
    # The letters stand in a groove of the base that has the shape of their feet.
    feet = inter(word, move(rect(400, 6), 0, low + 3))
    spots = [(a[:, 0].min() - 0.15, a[:, 0].max() + 0.15) for a in feet]
    hollow = [
        polygon(
            [(a, -p.deep / 2 - 0.15), (b, -p.deep / 2 - 0.15), (b, p.deep / 2 + 0.15), (a, p.deep / 2 + 0.15)]
        )
        for a, b in spots
    ]
    plank = cake(
        [(rect(p.long, slot, 5), 0, 9, 'Base', {'top': 2, 'foot': 0.4}), (union(*hollow), 5, 20, None)],
        {'Base': p.base},
    )
    standing = stand(sign, 0, p.deep / 2, -low + 5)
    x0, y0, x1, y1 = box(word)
    return sign + moved(plank, 0, y0 - slot / 2 - 8), plank + standing


@part(
    id='dog_treat_cutters',
    name='Dog treat cutters',
    cat='cookies',
    sub='Cookie cutters',
    blurb='Bone, paw and heart for homemade dog treats. A broad rim spares your palm, a thin edge cuts clean.',
    note='Print in PLA or PETG, wash by hand and let it dry. Not for the dishwasher.',
    settings=[
        number('wide', 'Cookie size', 62, 40, 90, 1, 'mm'),
        number('high', 'Cutter height', 15, 11, 22, 1, 'mm'),
        color('one', 'Bone', TEAL),
        color('two', 'Paw', RED),
        color('three', 'Heart', MUSTARD),
    ],
    look={'tilt': 44, 'turn': 14},
)
def dog_treat_cutters(p):
    def one(region, name, tint):
        return cake(cutter(region, p.high, name), {name: tint})

    bone = one(shape('bone', p.wide), 'Bone', p.one)
    paw = one(soften(offset(shape('paw', p.wide * 0.86), 2.4), 0, 3), 'Paw', p.two)
    heart = one(shape('heart', p.wide * 0.74), 'Heart', p.three)
    pair = row([paw, heart], 8)
    gap = extent(pair)[0][1] - extent(bone)[1][1] - 6
    return moved(bone, 0, gap) + pair


@part(
    id='rugged_card_case',
    moves=2,
    name='Rugged card case',
    cat='gaming',
    sub='Cards and counters',
    blurb='A hinged case for a deck in sleeves. It prints in one piece, folds shut and clicks. Your own word or initials on the lid.',
    settings=[
        number('count', 'Sleeved cards', 60, 20, 100, 5),
        words('name', 'Lid text', 'ACE', 10),
        select(
            'icon',
            'Emblem',
            'dragon',
            {'dragon': 'Dragon', 'skull': 'Skull', 'star': 'Star', 'sword': 'Sword'},
        ),
        color('case', 'Case', NIGHT),
        color('trim', 'Emblem', MUSTARD),
    ],
    look={'tilt': 48, 'turn': 16},
)
def rugged_card_case(p):
    wall, w, h = 3.2, 67.5, 92.5
    deep = max(9.0, p.count * 0.66 / 2 + 1)
    high = deep + wall
    reach = 3.4
    # The cards stick out of the tray. Leave room so that the free wall of the lid can swing past their upper
    # edge.
    far = reach + wall + w
    room = max(0, np.hypot(far - 0.8, p.count * 0.6 - deep) - far)
    outer = soften(rect(w + room + 2 * wall, h + 2 * wall), 5, 0)
    at = reach + (w + room) / 2 + wall
    rim = diff(offset(outer, -1.1), offset(outer, -2.1))
    bead, dent = catch(rim, -(w + room) / 2 - wall)
    art = shape(p.icon, w * 0.62, h * 0.56)
    label = text(p.name, 11, 'bebas', fit=(w * 0.8, 12))
    picture = union(move(art, 0, 9), move(label, 0, -h / 2 + 14)) if label else art

    def half_(x, hollow, layers):
        body = [(outer, 0, high, 'Case', {'foot': 0.8}), (hollow, wall, high + 9, None), *layers]
        return cake([(move(r[0], x), *r[1:]) for r in body], {'Case': p.case, 'Emblem': p.trim})

    # The lid prints on its face, so the picture is mirrored and recessed.
    lid = half_(
        -at,
        rect(w + room, h, 3),
        [
            *sunk(mirror(picture), 'Emblem'),
            (rim, high, high + 1.6, 'Case'),
            (bead, high + 0.6, high + 1.2, 'Case'),
        ],
    )
    groove = [
        (offset(rim, 0.25), high - 1.9, high + 1, None),
        (mirror(dent), high - 1.5, high - 0.5, None),
    ]
    box_ = half_(at, move(rect(w, h, 3), -room / 2), groove)
    left, right = hinge(h - 16, high, p.case)
    deck = moved(props.cards(int(p.count / 2), color=p.trim), at - room / 2, 0, wall)
    shut = turned(lid + left, 'y', 180, (0, 0, high)) + box_ + right
    return lid + box_ + left + right, shut + moved(turned(deck, 'z', 12), -at - 34, -14, -wall)


@part(
    id='flower_drop_earrings',
    name='Flower drop earrings',
    cat='wearables',
    sub='Earrings',
    blurb='A pair of light layered flowers with a leaf that dangles below. Fits any ear wire.',
    note='Wear ear wires of steel or silver; printed plastic only hangs from them.',
    settings=[
        number('wide', 'Flower width', 30, 24, 45, 1, 'mm'),
        select('style', 'Flower', 'daisy', {'daisy': 'Daisy', 'flower': 'Cherry blossom'}),
        color('petals', 'Petals', BLUSH),
        color('middle', 'Middle', MUSTARD),
        color('leaf', 'Leaf', GREEN),
    ],
    look={'tilt': 62, 'turn': -10},
)
def flower_drop_earrings(p):
    w = p.wide
    petals = shape(p.style, w)
    tab = move(circle(2.3), 0, w / 2 + 0.6)
    leaf = move(shape('leaf', 99, w * 0.62), 0, -w * 0.72)
    base = union(petals, tab)
    veins = move(drawing('leaf', 99, w * 0.62)[1], 0, -w * 0.72)
    one = cake(
        [
            (union(leaf, stroke([(0, -w * 0.2), (0, -w * 0.5)], 2.4)), 0, 1.6, 'Leaf', {'top': 0.4}),
            (veins, 1.2, 3, None),
            (base, 0, 2, 'Petals', {'top': 0.6}),
            (spin(shape(p.style, w * 0.66), 18), 2, 3.2, 'Petals', {'top': 0.5}),
            (circle(w * 0.13), 2, 4, 'Middle', {'lift': dome(1.2)}),
            (move(circle(0.9), 0, w / 2 + 0.9), 0, 9, None),
        ],
        {'Petals': p.petals, 'Middle': p.middle, 'Leaf': p.leaf},
    )
    pair = row([one, one], 8)
    hooks = [b for s in (-1, 1) for b in props.earring_hook(s * (w + 8) / 2, w / 2 + 0.9 + w * 0.28, 1)]
    return pair, pair + hooks


@part(
    id='moth_wall_decor',
    name='Moth wall decor',
    cat='cottage',
    sub='Fairy and garden',
    blurb='A soft moth in layered colors for the wall above a desk or a bed. Hangs on one small nail.',
    settings=[
        number('wide', 'Wingspan', 150, 80, 220, 5, 'mm'),
        color('upper', 'Upper wings', LILAC),
        color('lower', 'Lower wings', BLUSH),
        color('body', 'Body', BROWN),
        color('marks', 'Markings', CREAM),
    ],
    look={'tilt': 66, 'turn': -8},
)
def moth_wall_decor(p):
    k = p.wide / 150
    s = lambda region: [a * k for a in region]
    upper = both(blob([(3, 8, 1), (12, 26), (40, 40), (74, 44, 1), (71, 24), (58, 4), (34, -8), (4, -6)], 12))
    lower = both(blob([(2, 0), (30, -2), (46, -14), (44, -34), (30, -42), (20, -34), (8, -24)], 12))
    eye = both(move(circle(8), 46, 20))
    spots = union(both(move(circle(5), 30, -22)), both(move(spin(circle(4, squash=1.7), -50), 62, 33)))
    edge = ring(upper, 3.2)
    body = union(stroke([(0, 16), (0, -28)], [13, 12, 5]), move(circle(7), 0, 20))
    stripes = inter(union(*[move(rect(20, 2.6), 0, y) for y in (4, -3, -10, -17)]), offset(body, 0.01))
    feeler = both(stroke(curve([(2, 24), (10, 38), (22, 46)]), [2.4, 3.6, 2]))
    # The hole for the nail keeps its size when the moth is scaled.
    hole = move(circle(2.2), 0, 12 * k)
    return cake(
        [
            (s(lower), 0, 3, 'Lower wings', {'top': 1}),
            (s(spots), 3, 3.8, 'Markings'),
            (s(upper), 0, 4.4, 'Upper wings', {'top': 1}),
            (s(edge), 3.2, 5.2, 'Markings', {'top': 0.5}),
            (s(eye), 4.4, 5.2, 'Markings'),
            (s(offset(eye, -3)), 4.4, 5.8, 'Body', {'top': 0.5}),
            (s(feeler), 0, 3, 'Body', {'top': 0.8}),
            (s(body), 0, 5, 'Body', {'lift': dome(4.5 * k)}),
            (s(stripes), 5, 5.6, 'Markings'),
            (hole, 0, 2.6, None),
        ],
        {'Lower wings': p.lower, 'Upper wings': p.upper, 'Markings': p.marks, 'Body': p.body},
    )


@part(
    id='leaf_trinket_dish',
    name='Leaf trinket dish',
    cat='cottage',
    sub='Fairy and garden',
    blurb='A curled leaf that keeps rings and earrings together on the nightstand.',
    settings=[
        number('long', 'Length', 130, 90, 190, 5, 'mm'),
        number('deep', 'Depth', 14, 8, 22, 1, 'mm'),
        color('leaf', 'Leaf', MOSS),
        color('veins', 'Veins', GREEN),
    ],
    look={'tilt': 40, 'turn': 26},
)
def leaf_trinket_dish(p):
    k = p.long / 130
    leaf = [
        a * k
        for a in blob(
            [(0, 62, 1), (26, 40), (40, 6), (28, -34), (0, -56), (-28, -34), (-40, 6), (-26, 40)], 14
        )
    ]
    side = [stroke(curve([(0, y), (17, y + 12), (34, y + 17)]), [3, 1.6]) for y in (-44, -28, -12, 4, 20)]
    veins = union(stroke([(0, -70), (0, 54)], [5, 2]), both([a for v in side for a in v]))
    veins = inter(
        [a * k for a in veins], union(offset(leaf, -3), [a * k for a in stroke([(0, -72), (0, -50)], 8)])
    )
    # The wall leans outwards at 45 degrees at the bottom and gets flatter further up. So it is thin and still
    # needs no supports.
    bowl = lambda x, y, d: p.deep * np.clip(1 - d / (p.deep * 1.7), 0, 1) ** 1.35
    dish = cake(
        [
            (leaf, 0, 2.6, 'Leaf', {'lift': bowl, 'foot': p.deep, 'top': 0.8}),
            (veins, 0, 3.6, 'Veins', {'top': 0.5}),
        ],
        {'Leaf': p.leaf, 'Veins': p.veins},
    )
    return dish, dish + ring_prop(9 * k, 14 * k, 5, 10, RED, 30) + ring_prop(
        -12 * k, -12 * k, 5, 9, CREAM, -50
    )


@part(
    id='pegboard_hook_assortment',
    name='Pegboard hook set',
    cat='workshop',
    sub='Pegboard (1/4 in board)',
    blurb='Hooks for quarter inch pegboard: short, long and double. They tilt in and hold by themselves.',
    note='Lie flat as they are: so the layers run along the hook. Up to about 2 kg a hook.',
    settings=[
        number('reach', 'Hook length', 45, 25, 90, 1, 'mm'),
        number('thick', 'Thickness', 6, 4, 8, 0.5, 'mm'),
        check('double', 'With double hook', True),
        color('one', 'Hooks', MUSTARD),
        color('two', 'Second color', TEAL),
    ],
    look={'tilt': 16, 'turn': 34},
)
def pegboard_hook_assortment(p):
    # Longer hooks are stronger, or the weight of a tool would bend them down.
    w = 5.2 * max(1, np.sqrt(p.reach / 45 * 6 / p.thick))
    # The hook as seen from the side, with x into the room and y up. The board is behind x = 0 and 6.4 mm
    # thick.
    back = stroke([(w / 2, 28), (w / 2, -4)], w, 'flat')
    # The holes are 6.35 mm wide. The upper peg is part of a circle, so that it can swing in through the thick
    # board.
    peg = 4.3
    pegs = union(
        stroke([(2, 24.6), *(arc(14, 270, 207, 12) + (0, 38.6)).tolist()], peg),
        stroke([(2, 0), (-3.4, 0)], peg),
    )

    def hook(far, *more):
        line = curve([(w / 2, -3), (w * 0.7, -9), (8, -11), (far - 7, -11), (far, -7), (far + 1, 1)])
        return soften(union(back, stroke(line, w), *more), 0, 1.2)

    second = stroke(
        curve([(w / 2 + 0.4, 14), (7, 8), (p.reach * 0.45, 8), (p.reach * 0.55, 13), (p.reach * 0.56, 19)]), w
    )
    kinds = [('Short hook', hook(max(18, p.reach * 0.6)), p.one), ('Long hook', hook(p.reach), p.two)]
    if p.double:
        kinds.append(('Double hook', hook(p.reach, second), p.one))
    flat, up = [], []
    for i, (name, region, tint) in enumerate(kinds):
        one = cake(
            [
                (region, 0, p.thick, name, {'foot': 0.3, 'top': 0.8}),
                (pegs, 0, min(peg, p.thick), name, {'foot': 0.4, 'top': 0.4}),
            ],
            {name: tint},
        )
        flat.append(one)
        x = (i - 1) * 25.4
        up += [b.turned('x', 90).turned('z', -90).moved(x + min(peg, p.thick) / 2) for b in one]
    return row(flat, 5), up + moved(props.pegboard(104, 84), 0, 0.1, 0)


@part(
    id='name_phone_stand',
    name='Name phone stand',
    cat='stands',
    sub='Phones and tablets',
    blurb='Your phone leans at just the right angle for calls and recipes, behind a name in big letters.',
    settings=[
        words('name', 'Name', 'Charlie', 12),
        number('wide', 'Width', 74, 60, 100, 1, 'mm'),
        number('slot', 'Phone with case', 12, 8, 18, 0.5, 'mm'),
        color('stand', 'Stand', TEAL),
        color('letters', 'Name color', CREAM),
    ],
    look={'tilt': 16, 'turn': 26},
)
def name_phone_stand(p):
    # The stand as seen from the side, with x to the back and y up
    foot = 78 + p.slot
    side = polygon(
        [
            (0, 0),
            (foot, 0),
            (foot, 5),
            (26 + p.slot, 7),
            (54 + p.slot, 84),
            (47 + p.slot, 86),
            (17 + p.slot, 8),
            (8, 8),
            (7, 27),
            (0, 27),
        ]
    )
    side = soften(side, 1.6, 2)
    body = cake([(side, 0, p.wide, 'Stand')], {'Stand': p.stand})
    body = [b.turned('x', 90).turned('z', 90).moved(-p.wide / 2, 0, 0) for b in body]
    name = text(p.name, 17, 'lobster', fit=(p.wide - 8, 20), thick=0.1)
    letters = cake([(name, 0, 1.8, 'Name')], {'Name': p.letters}) if name else []
    letters = stand(letters, 0, 0.4, 13.5)
    lean = np.degrees(np.arctan2(30, 78))
    phone = [b.turned('x', -lean).moved(0, 13 + p.slot / 2, 9) for b in props.phone()]
    return body + letters, body + letters + phone
