"""Racks, dispensers and boxes for kitchen cabinets and counters."""

import numpy as np
from kit import gear
from kit.cake import cake, sunk
from kit.colors import BLUSH, BROWN, CREAM, GREEN, GREY, LILAC, MUSTARD, NIGHT, RED, TEAL
from kit.household import cloth, mug, over_door, side, tin
from kit.outline import circle, curve, drop, ngon, polygon, rect, stroke
from kit.outlines import shape
from kit.place import moved, on_plate, row, stand, stick, turned, wrapped
from kit.solid import block, lathe, loft
from kit.text import text
from kit.work import both, diff, filled, inter, mirror, move, offset, ring, soften, spin, union

from .registry import part
from .settings import color, font, number, select
from .settings import text as words


@part(
    id='foil_wrap_organizer',
    name='Foil and wrap rack',
    cat='kitchen',
    sub='Storage and racks',
    blurb='Two end frames carry your boxes of foil, plastic wrap and parchment paper in steps, each with its cutting edge free.',
    note='The frames stand by themselves, in a cabinet or on the counter. Slide the boxes in from the side.',
    settings=[
        number('box', 'Box size', 53, 40, 75, 1, 'mm'),
        number('count', 'Boxes', 3, 2, 4),
        number('deep', 'Frame thickness', 14, 10, 24, 1, 'mm'),
        color('frame', 'Frames', TEAL),
    ],
    look={'tilt': 20, 'turn': 32},
)
def foil_wrap_organizer(p):
    b, t = p.box + 1.5, 4.0
    step = b + t
    # The organizer as seen from the side. Each box of wrap is slightly further back than the one below.
    lean = b * 0.2
    rooms = [move(rect(b, b, 1.5), b / 2 + t + i * lean, b / 2 + t + i * step) for i in range(p.count)]
    frame = soften(
        union(
            *[offset(r, t) for r in rooms],
            move(rect(b + 2 * t + (p.count - 1) * lean, t), (b + 2 * t + (p.count - 1) * lean) / 2, t / 2),
        ),
        2,
        6,
    )
    mouth = [move(rect(t * 3, b * 0.56), i * lean, b / 2 + t + i * step) for i in range(p.count)]
    frame = soften(diff(frame, *rooms, *mouth), 0.8, 0)
    one = cake([(frame, 0, p.deep, 'Frames', {'top': 1, 'foot': 0.4})], {'Frames': p.frame})
    show = []
    for x in (-98, 98):
        show += [q.turned('x', 90).turned('z', 90).moved(x - p.deep / 2) for q in one]
    for i, tint in zip(range(p.count), (RED, CREAM, MUSTARD, GREY)):
        y, z = t + i * lean + 0.7, t + i * step + 0.4
        show += [
            block('Box', tint, 300, p.box, p.box, 1, (0, y + p.box / 2, z)),
            block('Paper', '#fbf8ef', 270, 0.6, 26, 0, (0, y - 0.3, z + p.box * 0.24)),
        ]
        show += stand(
            cake(
                [(text(('FOIL', 'WRAP', 'BAKING PAPER', 'BAGS')[i], 17, 'bebas', spacing=2), 0, 1, 'Words')],
                {'Words': NIGHT},
            ),
            0,
            y - 0.4,
            z + p.box * 0.24 + 13,
        )
    return row([one, one], 6), show


@part(
    id='bag_dispenser_wall',
    name='Wall bag dispenser',
    cat='kitchen',
    sub='Storage and racks',
    blurb='Stuff grocery bags in at the top, pull them out one by one at the front. The openings show how many are left.',
    note='Hangs on two screws, one above the other. Prints upright, without supports.',
    settings=[
        number('wide', 'Width', 110, 85, 150, 5, 'mm'),
        number('high', 'Height', 190, 140, 240, 5, 'mm'),
        color('body', 'Dispenser', GREEN),
        color('ring', 'Rims', CREAM),
    ],
    look={'tilt': 20, 'turn': 20},
)
def bag_dispenser_wall(p):
    t, h = 2.6, p.high
    r = p.wide / 2 - 2
    once = 2 * np.pi * (r - t)
    low, mouth = r * 0.78, r * 0.4
    leaf = shape('drop', 99, h * 0.115)
    rows = np.arange(low + mouth * 1.5 + h * 0.09, h - h * 0.08, h * 0.135)
    leaves = [
        move(leaf, (i - (2.5 if k % 2 else 2)) * r * 0.5, z)
        for k, z in enumerate(rows)
        for i in range(6 if k % 2 else 5)
    ]
    # The head of a screw goes in at the bottom of this hole, then its neck slides up.
    screws = [
        move(part_, once / 2, z)
        for z in (h * 0.3, h * 0.82)
        for part_ in (drop(4.8), move(rect(4.6, 8), 0, 5), move(drop(2.3), 0, 9))
    ]
    body = wrapped(
        [
            (move(rect(once, h - 1), 0, h / 2 + 0.5), 0, t, 'Dispenser'),
            (union(*leaves, *screws, move(drop(mouth), 0, low)), -1, 9, None),
        ],
        {'Dispenser': p.body},
        r - t,
        longest=3.5,
    )
    floor = lathe('Dispenser', p.body, [(0, 0), (r - 0.5, 0), (r - 0.05, 0.45), (r - 0.05, 3), (0, 3)], 96)
    # Two flat feet against the wall keep the round dispenser from rolling.
    feet = diff(move(rect(r * 1.2, r * 0.5 + 2), 0, r * 0.75 + 1), circle(r - 0.6), move(rect(12, 99), 0, r))
    feet = cake([(feet, 0, h - 3, 'Dispenser')], {'Dispenser': p.body})
    # The rims lean outwards at 45 degrees, so that they need no supports.
    rim = lathe(
        'Rims',
        p.ring,
        [
            (r - t, h - 3),
            (r - 0.6, h - 3),
            (r + 2, h - 0.4),
            (r + 2, h + 3),
            (r + 1, h + 4),
            (r - t + 1, h + 4),
            (r - t, h + 3),
        ],
        96,
    )
    lip = diff(drop(mouth + 5), drop(mouth))
    lip = stick(cake([(lip, 0, 2.4, 'Rims', {'top': 0.8})], {'Rims': p.ring}), r, low)
    out = [*body, floor, *feet, rim, *lip]

    def bag(at, long, wide, lean, waves=7):
        """For the picture: the end of a plastic bag, gathered where it comes out."""
        u = np.linspace(0, 1, 18)
        rise = [(3 + wide * v**1.3, long * v) for v in u]
        inner = [(max(a - 1.4, 0.1), b + 0.2) for a, b in rise[::-1]]
        fold = lambda a, rr, z: (
            rr
            * (
                1
                + np.clip(z / long, 0, 1)
                * (0.2 * np.sin(3 * a + waves) + 0.13 * np.sin(waves * a + 0.05 * z))
            )
        )
        return lathe('Bag', '#fdfbf6', [(0, 0), *rise, *inner], 140, fold).turned('x', lean).moved(*at)

    bags = [
        bag((0, -r + 8, low), 58, 15, 112),
        bag((-r * 0.3, 0, h - 22), 44, 24, -8),
        bag((r * 0.35, -6, h - 26), 42, 22, 10, 6),
        lathe('Bags', '#efe9dc', [(0, 5), (r - t - 2, 5), (r - t - 2, h * 0.8), (0, h * 0.8)], 48),
    ]
    return out, out + bags


@part(
    id='can_dispenser',
    name='Rolling can dispenser',
    cat='kitchen',
    sub='Storage and racks',
    blurb='Put cans in at the top, take the oldest out below. The next one rolls forward by itself.',
    settings=[
        number('can', 'Can width', 66, 50, 85, 1, 'mm'),
        number('long', 'Can length', 115, 60, 125, 1, 'mm'),
        number('row', 'Cans in a row', 3, 2, 3, hint='Of cans wider than 72 mm only two fit.'),
        color('rack', 'Rack', TEAL),
    ],
    look={'tilt': 14, 'turn': 38},
    fits='Can, Rack',
)
def can_dispenser(p):
    c, t = p.can + 2, 3.2
    count = min(p.row, int(224 / c))
    deep = c * count + 12
    fall = np.tan(np.radians(6))
    low, up = c + 12 + deep * fall, 2 * c + 19 + deep * fall
    # The rack as seen from the side, with its front on the left. The upper ramp slopes to the back, the lower
    # one to the front. The gap behind the upper ramp lets a can drop through even if it is slightly crooked.
    wall = union(
        stroke([(0, t), (0, c * 0.36)], t + 1),
        stroke([(0, t), (deep, t + deep * fall)], t + 1),
        stroke([(deep, t), (deep, up)], t + 1),
        stroke([(0, low + 4), (deep - c - 7, low + 4 - (deep - c - 4) * fall)], t + 1),
        stroke([(0, low + 4), (0, low + c * 0.34)], t + 1),
        stroke([(0, 2), (deep, 2)], t),
    )
    # The upper ramp is attached only on this side, so the panel is solid. With a frame of struts, two cans
    # would bend the ramp down by 4 cm.
    rim = [stroke([(0, c * 0.3), (0, low + 6)], 8), stroke([(deep, up - 4), (0, low + c * 0.34)], 9)]
    panel = soften(filled(union(wall, *rim)), 1, 5)
    high = p.long + 2
    rack = cake(
        [(panel, 0, 3, 'Rack', {'foot': 0.4}), (wall, 3, high, 'Rack', {'top': 0.5})], {'Rack': p.rack}
    )
    up_ = [b.turned('x', 90).turned('z', 90).moved(-high / 2) for b in rack]
    cans = []
    for i in range(count):
        x = c / 2 + 3 + i * c
        z = 2 * t + x * fall + c / 2 - 1
        cans += [
            b.turned('y', 90).moved(-p.long / 2 + 2, x, z)
            for b in tin((RED, MUSTARD, CREAM)[i], p.can / 2, p.long - 2)
        ]
    for i in range(count - 1):
        x = c / 2 + 3 + i * c
        cans += [
            b.turned('y', 90).moved(-p.long / 2 + 2, x, low + 8 - x * fall + c / 2)
            for b in tin((GREEN, BLUSH)[i], p.can / 2, p.long - 2)
        ]
    return rack, up_ + cans


@part(
    id='undershelf_mug_hooks',
    name='Under-shelf mug hooks',
    cat='kitchen',
    sub='Storage and racks',
    blurb='Push them onto the edge of a shelf: mugs hang below and the shelf is free for plates. No screws.',
    note='Prints lying on its side, so that the layers carry. About 700 g a hook.',
    settings=[
        number('shelf', 'Shelf thickness', 18, 10, 32, 0.5, 'mm'),
        number('count', 'Hooks', 3, 1, 6),
        number('wide', 'Hook width', 12, 8, 20, 1, 'mm'),
        color('hook', 'Hooks', MUSTARD),
    ],
    look={'tilt': 8, 'turn': 24, 'wall': True},
    fits='Hooks, Mug, Plank',
)
def undershelf_mug_hooks(p):
    s = p.shelf
    # The hook as seen from the side, with the front on the left: two arms clamp the shelf, and a mug hangs
    # below.
    arm = stroke([(48, s + 2.2), (0, s + 2.8), (-2.6, s), (-2.6, 0), (0, -2.7), (62, -2.4)], 5)
    # The hook is open to the front and wide enough for the thickest handle of a mug.
    hook = stroke(curve([(56, -3.6), (55, -24), (45, -42), (30, -45), (18, -37), (15, -27)]), [7, 6.5, 5])
    region = soften(union(arm, hook), 0, 2)
    one = cake([(region, 0, p.wide, 'Hooks', {'top': 1, 'foot': 0.4})], {'Hooks': p.hook})
    up, mugs = [], []
    for i in range(p.count):
        x = (i - (p.count - 1) / 2) * 92
        up += [b.turned('x', 90).turned('z', 90).moved(x - p.wide / 2) for b in one]
        mugs += [
            b.turned('y', -90).moved(x + 41, 34, -97.5)
            for b in mug((TEAL, RED, CREAM, BLUSH, GREEN, NIGHT)[i], 36, 80, None)
        ]
    board = [block('Plank', '#c99b66', max(120, p.count * 92 + 20), 110, s - 0.4, 1, (0, 56, 0.2))]
    return row([one] * p.count, 5), up + mugs + board


@part(
    id='cabinet_bag_holder',
    name='Cabinet door bag holder',
    cat='kitchen',
    sub='Storage and racks',
    blurb='Hooks over a cabinet door and holds a grocery bag open for peels and wrappers. Folds nothing, needs no screws.',
    note="Up to 2 kg; don't fill the bag to the brim. The door needs 3 mm of air above it.",
    settings=[
        number('door', 'Door thickness', 18, 12, 28, 0.5, 'mm'),
        number('wide', 'Width', 200, 140, 235, 5, 'mm'),
        number('deep', 'Depth', 120, 80, 160, 5, 'mm'),
        color('frame', 'Frame', RED),
    ],
    look={'tilt': 24, 'turn': 26},
    fits='Frame, Door',
)
def cabinet_bag_holder(p):
    w, d = p.wide, p.deep
    outer = soften(move(rect(w, d), 0, -d / 2), 22, 0)
    hoop = diff(outer, offset(outer, -8))
    notches = union(
        *[move(rect(3, 9, 1), x, -d + 4) for x in (-w * 0.22, w * 0.22)],
        *[move(rect(9, 3, 1), s * (w / 2 - 4), -d * 0.5) for s in (-1, 1)],
    )
    frame = cake(
        [(hoop, 0, 6, 'Frame', {'top': 1.2, 'foot': 0.5}), (notches, 3, 9, None)], {'Frame': p.frame}
    )
    # Two hooks go over the door. They are drawn from the side and print flat.
    t = p.door + 0.5
    hook = soften(
        union(
            move(rect(4, 38), -3, -13),
            stroke([(-4, 4), (-13, 4)], 5),
            stroke([(-4, -29), (-24, -8.2)], 5),
            stroke([(-4, -8.2), (-27, -8.2)], 6),
        ),
        0,
        2,
    )
    hook = union(hook, move(over_door(t, 39, 30), 0, 4.1))
    # The back of the frame slides in below the nose of the hook and drops behind a bump. So the weight of the
    # bag can't tip it off.
    hook = union(diff(hook, move(rect(10, 6.7), -11.5, -1.85)), move(rect(1.6, 2), -17, -5.2))
    clip = cake([(hook, 0, 16, 'Frame', {'top': 0.8, 'foot': 0.4})], {'Frame': p.frame})
    over = [
        b
        for x in (-min(w * 0.32, w / 2 - 32), min(w * 0.32, w / 2 - 32))
        for b in [q.turned('x', 90).turned('z', 90).moved(x - 8, 8, 0) for q in clip]
    ]
    door = [
        block('Door', '#e3cfac', w + 60, p.door, 173, 2, (0, 8 + p.door / 2 + 0.2, -169)),
        block('Door', '#d6bd92', w + 20, 1, 120, 2, (0, 7.8, -160)),
    ]
    a = np.linspace(0, 2 * np.pi, 72, endpoint=False)
    shape_ = lambda q, z: np.column_stack(
        [
            (w / 2 - 3) * q * np.sign(np.cos(a)) * np.abs(np.cos(a)) ** 0.4 * (1 + 0.012 * np.cos(18 * a)),
            -d / 2 + (d / 2 - 3) * q * np.sign(np.sin(a)) * np.abs(np.sin(a)) ** 0.4,
            np.full(72, z),
        ]
    )
    bag = loft(
        'Bag',
        '#f7f1e2',
        [
            shape_(1.03, 6.4),
            shape_(1.05, -4),
            shape_(0.96, -50),
            shape_(0.9, -110),
            shape_(0.7, -140),
            shape_(0.9, -108),
            shape_(0.9, -48),
            shape_(0.92, 6.4),
        ],
    )
    hung = moved([*frame, bag], 0, 0.6, -5.1)
    return moved(frame, 0, d / 2) + moved(row([clip, clip], 12), 0, -d / 2 - 32), hung + over + door


def box_and_lid(w, d, h, t, name, tint, lid_tint, art):
    """A box with round corners, and a lid that slips over its rim. `art`: picture on top of the lid."""
    base = cake(
        [
            (rect(w, d, 8), 0, h, name, {'foot': 0.6}),
            (rect(w - 2 * t, d - 2 * t, 6), t, h + 9, None),
            (diff(rect(w, d, 8), rect(w - t, d - t, 7)), h - 8, h + 1, None),
        ],
        {name: tint},
    )
    lid = cake(
        [
            (rect(w, d, 8), 0, 16, 'Lid', {'foot': 0.8}),
            (rect(w - 2 * t, d - 2 * t, 6), t, 20, None),
            (rect(w - t + 0.5, d - t + 0.5, 7), 8, 20, None),
            *sunk(mirror(art), name),
        ],
        {'Lid': lid_tint, name: tint},
    )
    return base, lid


def cards(w, h, count, room, tabs=()):
    """For pictures: recipe cards that stand in a box, with the first in front."""
    out = []
    for i in range(count):
        y = -room / 2 + room * (i + 0.5) / count
        tab = (
            union(rect(w, h, 2), move(rect(w * 0.2, 12, 2), -w * 0.36 + (i % 4) * w * 0.24, h / 2))
            if i in tabs
            else rect(w, h, 2)
        )
        tint = (RED, MUSTARD, TEAL, GREEN, BLUSH)[i % 5] if i in tabs else '#fbf6ea'
        out += stand(cake([(tab, 0, 0.8, 'Card', {})], {'Card': tint}), 0, y, h / 2)
    return out


@part(
    id='recipe_card_box',
    name='Recipe box with card stand',
    cat='kitchen',
    sub='Storage and racks',
    blurb='Keeps family recipes together. While you cook, the card stands in the groove of the lid, clear of the splashes.',
    settings=[
        select('card', 'Cards', '4x6', {'3x5': '3 × 5 in', '4x6': '4 × 6 in'}),
        number('deep', 'Inner depth', 65, 30, 120, 5, 'mm'),
        color('box', 'Box', TEAL),
        color('lid', 'Lid', CREAM),
        color('art', 'Spoon and whisk', RED),
    ],
    look={'tilt': 20, 'turn': 22},
    fits='Card, Lid, Box',
)
def recipe_card_box(p):
    cw, ch = {'3x5': (127, 76), '4x6': (152, 102)}[p.card]
    t = 2.8
    w, d, h = cw + 5 + 2 * t, p.deep + 2 * t, ch + t + 8
    base, _ = box_and_lid(w, d, h, t, 'Box', p.box, p.lid, [])
    k = h / 80
    spoon = spin(union(stroke([(0, -26), (0, 6)], [5.4, 4]), move(circle(8, squash=1.35), 0, 17)), 28)
    wires = union(
        *[ring(move(circle(q, squash=13 / q), 0, 17), 1.7) for q in (9.4, 4)],
        stroke([(0, 5), (0, 29)], 1.7),
        stroke([(0, -26), (0, 6)], [5.4, 4]),
    )
    crossed = union(spoon, spin(wires, -28))
    art = [a * k for a in crossed]
    base += stand(cake([(art, 0, 1.8, 'Art', {'top': 0.4})], {'Art': p.art}), 0, -d / 2 + 0.4, h * 0.45)
    # The lid prints upside down. The groove on its top, which holds a recipe card, is so deep that it shows
    # as a bar on the inside.
    lid = cake(
        [
            (rect(w + 2 * t + 0.6, d + 2 * t + 0.6, 10), 0, 15, 'Lid', {'top': 1.2}),
            (rect(w + 0.6, d + 0.6, 8), -1, 11, None),
            (move(rect(cw + 4.2, 6.4), 0, 2), 4.4, 11.5, 'Lid'),
            (move(rect(cw + 1.6, 2.4), 0, 2), 6, 20, None),
        ],
        {'Lid': p.lid},
    )
    flat = turned(lid, 'x', 180, (0, 0, 7.5))
    card = [
        b.turned('x', -8, (0, -ch / 2, 0))
        for b in cake(
            [
                (rect(cw, ch, 2), 0, 0.8, 'Card'),
                (
                    union(
                        move(rect(cw * 0.8, 1), 0, ch * 0.28),
                        *[move(rect(cw * 0.74, 1), 0, ch * (0.14 - 0.12 * i)) for i in range(5)],
                    ),
                    0.8,
                    1,
                    'Lines',
                ),
            ],
            {'Card': '#fdfaf1', 'Lines': '#c98d80'},
        )
    ]
    show = base + moved(lid, 0, 0, h - 11) + moved(stand(card), 0, 1.8, h - 4.6 + ch / 2)
    return base + moved(flat, 0, d + 2 * t + 8), show


@part(
    id='recipe_box_with_name',
    name='Recipe box with name',
    cat='kitchen',
    sub='Storage and racks',
    blurb='"Grandma\'s kitchen" in big letters on an open card box, with colored dividers for soups, mains and desserts.',
    settings=[
        words('name', 'Words', "Nana's recipes", 24),
        font(default='lobster'),
        select('card', 'Cards', '4x6', {'3x5': '3 × 5 in', '4x6': '4 × 6 in'}),
        number('deep', 'Inner depth', 80, 40, 140, 5, 'mm'),
        number('parts', 'Dividers', 3, 0, 5),
        color('box', 'Box', RED),
        color('ink', 'Words', CREAM),
        color('tabs', 'Dividers', MUSTARD),
    ],
    look={'tilt': 22, 'turn': 20},
)
def recipe_box_with_name(p):
    cw, ch = {'3x5': (127, 76), '4x6': (152, 102)}[p.card]
    t = 2.8
    w, d, h = cw + 5 + 2 * t, p.deep + 2 * t, ch * 0.62
    # The recipe box is low in front and high in the back. Its side walls curve down in between.
    floor = cake([(rect(w, d, 5), 0, t, 'Box', {'foot': 0.5})], {'Box': p.box})
    sideway = polygon(
        [
            (-d / 2 + 3, 1),
            (d / 2 - 3, 1),
            (d / 2 - 3, ch * 0.9),
            *[
                (d / 2 - 6 - (d - 12) * s, h + (ch * 0.9 - h) * (0.5 + 0.5 * np.cos(np.pi * s)))
                for s in np.linspace(0, 1, 16)
            ],
            (-d / 2 + 3, h),
        ]
    )
    walls = [b for x in (-w / 2 + t / 2, w / 2 - t / 2) for b in side('Box', p.box, sideway, t, x)]
    word = text(p.name, 26, p.font, fit=(w * 0.86, h * 0.6), thick=0.2)
    front = stand(
        cake(
            [
                (move(rect(w, h, 3), 0, h / 2), 0, t, 'Box', {'top': 0.8}),
                (move(word, 0, h * 0.52), t, t + 1.4, 'Words'),
                (move(ring(rect(w - 8, h - 8, 4), 1.2), 0, h / 2), t, t + 0.8, 'Words'),
            ],
            {'Box': p.box, 'Words': p.ink},
        ),
        0,
        -d / 2 + t,
    )
    back = stand(cake([(move(rect(w, ch * 0.9, 3), 0, ch * 0.45), 0, t, 'Box')], {'Box': p.box}), 0, d / 2)
    out = floor + walls + front + back
    # The dividers are joined to the side walls, so nothing has to be assembled.
    for i in range(p.parts):
        tab = union(
            move(rect(w - t, ch * 0.8), 0, ch * 0.4 + 1),
            # The tab is above the cards, which would otherwise hide it.
            move(rect(cw * 0.2, ch * 0.2 + 20, 4), -cw * 0.39 + i * cw * 0.195, ch * 0.9 + 3),
        )
        out += stand(
            cake([(tab, 0, 1.6, 'Dividers')], {'Dividers': p.tabs}),
            0,
            -p.deep / 2 + (i + 1) * p.deep / (p.parts + 1),
        )
    plain = moved(cards(cw, ch, 9, p.deep - 6), 0, 0, t)
    return out, out + plain


@part(
    id='cabinet_towel_bar',
    name='Cabinet door towel bar',
    cat='kitchen',
    sub='Handles and helpers',
    blurb='A round bar over the cabinet door by the sink, always with a dry towel. Hooks on without a screw.',
    note='For towels, not for leaning on: up to 1 kg. The door needs 3 mm of air above it.',
    settings=[
        number('door', 'Door thickness', 18, 12, 28, 0.5, 'mm'),
        number('long', 'Bar length', 210, 120, 235, 5, 'mm'),
        color('arms', 'Hooks', NIGHT),
        color('bar', 'Bar', MUSTARD),
    ],
    look={'tilt': 16, 'turn': 30, 'wall': True},
    fits='Hooks, Door',
)
def cabinet_towel_bar(p):
    t = p.door + 0.5
    at = (-32.0, -38.0)
    reach = union(stroke(curve([(-2.5, -16), (-12, -34), at]), [5, 8]), move(circle(11), *at))
    arm = union(over_door(t, 32, 32), soften(reach, 0, 4))
    socket = move(ngon(8, 6.2), *at)
    hook = cake([(arm, 0, 10, 'Hooks', {'top': 1, 'foot': 0.4}), (socket, 2.4, 20, None)], {'Hooks': p.arms})
    # The towel bar has eight sides. So it lies flat to print and can't turn in the hooks.
    flat_bar = side('Bar', p.bar, ngon(8, 5.95), p.long)
    left = [b.turned('x', 90).turned('z', 90).moved(-p.long / 2 - 2.4) for b in hook]
    right = cake([(arm, 0, 10, 'Hooks', {'top': 0.5}), (socket, -1, 7.6, None)], {'Hooks': p.arms})
    right = [b.turned('x', 90).turned('z', 90).moved(p.long / 2 - 7.6) for b in right]
    other = cake(
        [(mirror(arm), 0, 10, 'Hooks', {'top': 1, 'foot': 0.4}), (mirror(socket), 2.4, 20, None)],
        {'Hooks': p.arms},
    )
    bar = moved(flat_bar, 0, at[0], at[1])
    towel = moved(cloth(p.long * 0.58, 120, CREAM, RED), 0, at[0], at[1] + 4)
    door = [block('Door', '#e3cfac', p.long + 60, p.door, 190, 2, (0, t / 2, -190))]
    return row([hook, other], 6) + moved(row([flat_bar]), 0, -56), left + right + bar + towel + door


@part(
    id='under_cabinet_towel_brackets',
    name='Paper towel brackets',
    cat='kitchen',
    sub='Handles and helpers',
    blurb='Two leaf-shaped brackets under the cabinet hold a paper towel roll, off the counter and within reach.',
    note="Leave 2 mm more than the roll's length between them. Two short screws each; check that they are shorter than the cabinet's floor.",
    settings=[
        number('roll', 'Roll width', 130, 90, 160, 5, 'mm', hint='Across the full roll.'),
        number('core', 'Hole of the roll', 40, 30, 50, 1, 'mm'),
        color('arms', 'Brackets', GREEN),
        color('hubs', 'Hubs', CREAM),
    ],
    look={'tilt': 10, 'turn': 32, 'wall': True},
    fits='Brackets, Cabinet, Paper',
)
def under_cabinet_towel_brackets(p):
    drop = p.roll / 2 + 12
    leaf = soften(
        union(
            move(rect(58, 7), 0, -3.5),
            stroke([(0, -4), (0, -drop)], [40, 24]),
            move(circle(p.core / 2), 0, -drop),
        ),
        1,
        9,
    )
    leaf = inter(leaf, move(rect(200, 400), 0, -200))
    hub = move(circle(p.core / 2 - 1.5), 0, -drop)
    veins = union(
        stroke([(0, -12), (0, -drop + 14)], 1.6),
        *[both(stroke([(0, -q), (7, -q + 7)], 1.4)) for q in np.arange(22, drop - 10, 9)],
    )

    one = cake(
        [
            (leaf, 0, 5, 'Brackets', {'foot': 0.5}),
            *sunk(veins, 'Hubs'),
            (hub, 5, 13, 'Hubs', {'top': 3}),
            (offset(hub, -6), 8, 29, None),
        ],
        {'Brackets': p.arms, 'Hubs': p.hubs},
    )
    # The foot of the bracket is at a right angle to the arm. It prints standing on the edge of the bracket.
    screws = [(x, 2.2, -9, 5, 'z') for x in (-22, 22)]
    foot = cake(
        [(move(rect(58, 5), 0, -2.5), 5, 27, 'Brackets', {'top': 0.8}), *gear.bores(32, screws)],
        {'Brackets': p.arms},
    )
    both_ = one + foot
    left = [b.turned('x', 90).turned('z', 90) for b in both_]
    long = 270.0
    show = moved(left, -long / 2 - 6) + [b.turned('z', 180) for b in moved(left, -long / 2 - 6)]
    roll = (
        lathe(
            'Paper',
            '#fbf8ef',
            [(p.core / 2, 0), (p.roll / 2 - 4, 0), (p.roll / 2 - 4, long - 4), (p.core / 2, long - 4)],
            80,
        )
        .turned('y', 90)
        .moved(-long / 2 + 2, 0, -drop)
    )
    sheet = side(
        'Paper', '#fbf8ef', stroke([(-p.roll / 2 + 5, -drop), (-p.roll / 2 + 4, -drop - 60)], 1), long - 4
    )
    cabinet = [block('Cabinet', '#c99b66', long + 60, 120, 12, 2, (0, 0, 0))]
    return row([both_, both_], 8), show + [roll] + sheet + cabinet


@part(
    id='sponge_saddle',
    name='Sponge saddle',
    cat='kitchen',
    sub='Handles and helpers',
    blurb="Rides on the edge between two sinks or on the faucet's neck. The sponge dries on its ridges and drips into the sink.",
    note='PETG likes hot water better than PLA.',
    settings=[
        number('edge', 'Edge thickness', 22, 4, 45, 1, 'mm'),
        number('sponge', 'Sponge length', 110, 80, 130, 1, 'mm'),
        number('thick', 'Sponge thickness', 32, 20, 45, 1, 'mm'),
        color('saddle', 'Saddle', TEAL),
    ],
    look={'tilt': 26, 'turn': 28},
)
def sponge_saddle(p):
    e, l, s = p.edge + 0.5, p.sponge + 4, p.thick + 4
    # The sponge holder as seen from the side: a U that goes over the edge of the sink, and an open tray that
    # hangs in front.
    saddle = union(stroke([(e + 4, -34), (e + 4, 2), (0, 2), (0, -46), (-s - 4, -46), (-s - 4, -8)], 4))
    # Cut the slot for the edge of the sink after rounding the corners. Otherwise, the rounding would close a
    # narrow slot.
    saddle = diff(soften(saddle, 0, 4), move(rect(e, 60, 2), e / 2 + 2, -30))
    # The back and the floor are one profile. The front has round windows, small enough to need no supports.
    ridges = union(*[move(circle(1.8), -s * q, -44) for q in (0.25, 0.5, 0.75)])
    body = diff(union(saddle, ridges), move(rect(40, 60), -s - 21.8, -14))
    bubbles = union(
        *[
            move(circle((6.4, 3.6, 5, 2.6)[i % 4]), x, (-30, -19, -32, -22)[i % 4])
            for i, x in enumerate(np.arange(-l / 2 + 13, l / 2 - 10, 11))
        ]
    )
    front = diff(move(rect(l, 38), 0, -27), bubbles)
    out = side('Saddle', p.saddle, body, l) + stand(
        cake([(front, 0, 4, 'Saddle')], {'Saddle': p.saddle}), 0, -s - 2
    )
    sponge = [
        block(
            'Sponge', '#f0c64a', p.sponge, p.thick * 0.74, 62, 4, (0, -s / 2 - 2 + p.thick * 0.13 - 4, -43)
        ),
        block('Scourer', GREEN, p.sponge, p.thick * 0.24, 62, 2, (0, -4 - p.thick * 0.13, -43)),
    ]
    # The sponge holder prints on its side, where its ribs need only short bridges.
    return on_plate(turned(out, 'y', 90)), out + sponge


@part(
    id='pod_rail_tower',
    name='Coffee pod tower',
    cat='kitchen',
    sub='Storage and racks',
    blurb='Pods slide in from the top and line up between two rails on each side; take one out below.',
    note='Push the lowest pod up a little, then it comes out of its rails.',
    settings=[
        number(
            'pod', 'Pod rim width', 37.5, 30, 56, 0.5, 'mm', hint='Small espresso pods 37.5, big ones 51.'
        ),
        number('high', 'Height', 170, 100, 230, 5, 'mm'),
        number('sides', 'Sides', 4, 3, 6),
        color('tower', 'Tower', NIGHT),
        color('top', 'Top and foot', MUSTARD),
    ],
    look={'tilt': 18, 'turn': 20},
    fits='Pod, Tower, Top',
)
def pod_rail_tower(p):
    r, n = p.pod / 2 + 0.6, p.sides
    # The rim of each coffee pod runs in a groove. Its cup sticks out between the lips of the groove.
    apart = max(r + 4.5, (r + 5) / np.tan(np.pi / n))
    lane = union(move(rect(2 * r + 6.4, 9.4, 1.5), 0, -apart - 1))
    groove = move(rect(2 * r, 2.4), 0, -apart - 2.4)
    gap = move(rect(2 * r - 6, 20), 0, -apart - 12)
    core = ngon(n, (apart + 1) / np.cos(np.pi / n))
    lanes = [spin(r_, 360 * i / n) for i in range(n) for r_ in [diff(lane, union(groove, gap))]]
    section = diff(
        union(core, *lanes), *[spin(union(groove, gap), 360 * i / n) for i in range(n)], offset(core, -5)
    )
    foot = circle(apart + r * 0.9 + 12)
    # The lips hold a round rim only near its middle. They have a gap between the middles of the two lowest
    # pods: both pods sit tight, and the lowest comes out when it is pushed up. Above the gap, the lips begin
    # again at 45 degrees.
    free = 9 + p.pod / 2
    far = free + 2 * np.sqrt(3 * p.pod) + 1
    window = lambda half: union(
        *[spin(move(rect(2 * half, 10), 0, -apart - 7.8), 360 * i / n) for i in range(n)]
    )
    tower = cake(
        [
            (foot, 0, 5, 'Top', {'top': 2, 'foot': 0.4}),
            (section, 5, p.high, 'Tower'),
            (window(r), free, far, None),
            *[(window(r - i / 2), far + i / 2 - 0.5, far + i / 2, None) for i in range(1, 6)],
        ],
        {'Top': p.top, 'Tower': p.tower},
    )
    # The knob leaves the grooves open, so that pods can go in.
    knob = cake(
        [(soften(offset(core, -5.4), 2), 0, 8, 'Top'), (offset(core, -0.6), 8, 13, 'Top', {'top': 1})],
        {'Top': p.top},
    )
    pods = []
    for i in range(n):
        for j in range(int((p.high - 5) / (p.pod + 0.2))):
            tint = (RED, '#d9b04f', GREEN, LILAC, TEAL, BROWN)[(i * 2 + j * 3) % 6]
            pod = lathe(
                'Pod',
                tint,
                [(0, 0), (r - 0.8, 0), (r - 0.8, 1.4), (r - 3.6, 1.8), (r - 7, 20), (r - 10, 23), (0, 23)],
                40,
            )
            pods.append(
                pod.turned('x', 90)
                .moved(0, -apart - 1.6, 5.2 + p.pod / 2 + j * (p.pod + 0.2))
                .turned('z', 360 * i / n)
            )
    cap = moved(knob, 0, 0, p.high - 8)
    return tower + moved(turned(knob, 'x', 180, (0, 0, 6.5)), 2 * apart + r + 30), tower + cap + pods


@part(
    id='rolling_egg_ramp',
    name='Rolling egg ramp',
    cat='kitchen',
    sub='Storage and racks',
    blurb='Fresh eggs go in behind, the oldest rolls to the front. Looks like a little slide on the counter or in the fridge.',
    note='Lies on its side: switch on supports in the slicer.',
    settings=[
        number('egg', 'Egg width', 46, 38, 54, 1, 'mm'),
        number('long', 'Length', 220, 150, 240, 5, 'mm'),
        number('lanes', 'Lanes', 1, 1, 2),
        color('ramp', 'Ramp', TEAL),
        color('rail', 'Rails', CREAM),
    ],
    look={'tilt': 22, 'turn': 48},
)
def rolling_egg_ramp(p):
    # Even slim eggs are only 1.4 times as long as wide.
    e, l, n = 1.4 * p.egg, p.long, p.lanes
    w = n * (e + 3) + 3
    # The egg ramp as seen from the side, with x to the back. The floor rises towards the back and curls up in
    # front.
    floor = curve([(5, 18), (10, 8), (24, 6), (l * 0.5, 17), (l - 3, 40)], 10)
    plate = stroke(floor, 4)
    out = side('Ramp', p.ramp, plate, w)
    rail = np.asarray(floor) + (0, 17)
    panel = soften(
        union(
            stroke(np.concatenate([[(4, 22)], rail[8:]]), 6),
            plate,
            stroke([(l - 6, 0), (l - 6, 55)], 8),
            stroke([(26, 0), (26, 24)], 8),
            stroke([(l * 0.55, 0), (l * 0.55, 34)], 8),
            stroke([(8, 3), (l - 4, 3)], 6),
        ),
        0,
        4,
    )
    panel = inter(panel, move(rect(2 * l, 200), 0, 100))
    for i in range(n + 1):
        out += side('Rails', p.rail, panel, 3.4, (i - n / 2) * (e + 3))
    eggs = []
    for lane in range(n):
        for i in range(int((l - 20) / (p.egg + 1))):
            y = 16 + p.egg / 2 + i * (p.egg + 1)
            z = np.interp(y, floor[6:, 0], floor[6:, 1]) + p.egg / 2 + 2
            shell = lathe(
                'Egg',
                ('#f3dcc0', '#e0b48c', '#fbf3e2', '#cfe0d4')[(i + lane) % 4],
                [
                    (p.egg / 2 * np.sin(t) * (1 + 0.1 * np.cos(t)), p.egg * 0.64 * -np.cos(t))
                    for t in np.linspace(0, np.pi, 20)
                ],
                40,
            )
            eggs.append(shell.turned('y', 90).moved((lane - (n - 1) / 2) * (e + 3), y, z))
    # The egg ramp prints lying on its side rail, so that it needs no supports.
    return on_plate(turned(out, 'y', 90)), out + eggs


@part(
    id='pot_lid_divider_rack',
    name='Pot lid rack',
    cat='kitchen',
    sub='Storage and racks',
    blurb='Lids stand in a row between smooth waves instead of sliding around. For a drawer, a cabinet or the counter.',
    settings=[
        number('count', 'Lids', 5, 3, 7, hint='With much space for each fewer fit.'),
        number('apart', 'Space for a lid', 36, 25, 50, 1, 'mm'),
        number('deep', 'Depth', 100, 60, 150, 5, 'mm'),
        number('high', 'Wave height', 62, 40, 90, 2, 'mm'),
        color('rack', 'Rack', RED),
    ],
    look={'tilt': 20, 'turn': 28},
)
def pot_lid_divider_rack(p):
    a, count = p.apart, min(p.count, int(232 / p.apart))
    long = a * count
    x = np.linspace(0, long, 30 * count + 1)
    z = 5 + (p.high - 5) * (0.5 + 0.5 * np.cos(2 * np.pi * x / a)) ** 1.4
    line = np.column_stack([x - long / 2, z])
    wave_ = union(stroke(line, 4), move(rect(long + 8, 3.4, 1), 0, 1.7))
    open_ = move(rect(400, 200), 0, 100)
    # Each pot lid sinks into one of these gaps. Otherwise it would roll out at the front.
    gaps = union(*[move(rect(8, 30), a * (i + 0.5) - long / 2) for i in range(count)])
    rail = cake(
        [
            (inter(wave_, open_), 0, p.deep, 'Rack', {'top': 0.8, 'foot': 0.4}),
            (gaps, p.deep * 0.2, p.deep * 0.8, None),
        ],
        {'Rack': p.rack},
    )
    up = stand(rail, 0, p.deep / 2)
    lids = []
    for i in range(count):
        r = (80, 92, 70, 100, 84, 75, 90)[i] * 0.9
        lid = [
            lathe(
                'Lid',
                ('#c9d2d8', '#b9bec6')[i % 2],
                [(0, 6), (r * 0.6, 4.5), (r - 3, 0), (r, 0), (r, 2), (r * 0.6, 7), (0, 9)],
                64,
            ),
            lathe(
                'Knob',
                ('#23232b', MUSTARD, TEAL)[i % 3],
                [(0, 8), (6, 8), (6, 14), (13, 18), (12, 23), (0, 24)],
                32,
            ),
        ]
        lids += [b.turned('y', 84).moved(-long / 2 + a * (i + 0.5) - r * 0.1 - 1, 0, r + 2) for b in lid]
    return rail, up + lids


@part(
    id='cutting_board_stand',
    name='Cutting board stand',
    cat='kitchen',
    sub='Storage and racks',
    blurb='Two or three boards stand upright, dry on both sides and look good on the counter.',
    settings=[
        number('slot', 'Board thickness', 20, 8, 35, 1, 'mm'),
        number('count', 'Boards', 3, 1, 4),
        number('wide', 'Width', 120, 70, 180, 5, 'mm'),
        color('stand', 'Stand', RED),
    ],
    look={'tilt': 18, 'turn': 52},
    fits='Board, Stand',
)
def cutting_board_stand(p):
    s = p.slot + 1.5
    step = s + 7
    long = step * p.count + 7
    # The stand as seen from the side: rounded fins that get higher towards one end.
    fins = [stroke([(3.5 + i * step, 4), (3.5 + i * step, 42 + i * 16)], 7) for i in range(p.count + 1)]
    # The foot reaches 40 mm beyond the outer boards. Otherwise a single board there would tip the stand over.
    foot = move(rect(long + 66 - s, 7, 2), long / 2, 3.5)
    region = soften(union(*fins, foot), 0, 3)
    hollow = cake([(region, 0, p.wide, 'Stand', {'top': 1.4, 'foot': 0.6})], {'Stand': p.stand})
    up = [b.turned('x', 90).turned('z', 90).moved(-p.wide / 2) for b in hollow]
    boards = []
    for i, (tint, w, h) in enumerate(
        list(zip(('#c08a4e', TEAL, '#e0bd86', RED), (104, 126, 146, 156), (130, 160, 190, 214)))[: p.count]
    ):
        board = soften(union(rect(w, h, 14), move(rect(44, 40, 12), 0, h / 2 + 10)), 0, 8)
        board = diff(board, move(circle(8), 0, h / 2 + 14))
        boards += stand(
            cake([(board, 0, p.slot - 2, 'Board', {'top': 1.6})], {'Board': tint}),
            0,
            6.75 + i * step + p.slot,
            h / 2 + 7.6,
        )
    return hollow, up + boards
