"""Boxes, trays and towers for dice."""

import numpy as np
from kit import props
from kit.body import Body
from kit.cake import cake, sunk
from kit.colors import BROWN, CREAM, GREEN, GREY, INK, LILAC, MOSS, MUSTARD, NIGHT, RED, TEAL
from kit.dice_tower import ramps
from kit.fits import hinge, shutting
from kit.game_props import d20
from kit.heal import healed
from kit.outline import circle, drop, ngon, polygon, rect
from kit.outlines import emblem, shape
from kit.place import moved, stand, stick, turned, wrapped
from kit.solid import ball, block, grid, lathe, rod
from kit.text import text
from kit.work import both, diff, inter, mirror, move, offset, size, soften, spin, union

from .registry import part
from .settings import color, number, select
from .settings import text as words

EMBLEMS = {'dragon': 'Dragon', 'skull': 'Skull', 'star': 'Star', 'sword': 'Sword', 'crown': 'Crown'}


@part(
    id='dice_case_7',
    moves=2,
    name='Case for seven dice',
    cat='gaming',
    sub='Dice',
    blurb="A flat case with a nest for each die of a role player's set. It prints in one piece and snaps shut.",
    settings=[
        number('size', 'Room for a die', 25, 20, 32, 1, 'mm'),
        words('name', 'Lid text', 'LUCKY 7', 12),
        select('icon', 'Emblem', 'dragon', EMBLEMS),
        color('case', 'Case', TEAL),
        color('trim', 'Emblem', CREAM),
    ],
    look={'tilt': 46, 'turn': 16},
)
def dice_case_7(p):
    s = p.size
    nests = [(0, 0)] + [
        (np.cos(a) * s * 1.06, np.sin(a) * s * 1.06) for a in np.arange(6) * np.pi / 3 + np.pi / 6
    ]
    outer = soften(ngon(6, s * 1.86, flat=False), 8, 0)
    reach, high = 3.4, s / 2 + 2.4
    w = s * 1.86 * 0.866
    rim, groove = shutting(outer, -w, high)
    wells = [q for at in nests for q in move(circle(s / 2 + 0.1), *at)]

    def half_(x, layers):
        return cake(
            [
                (move(r[0], x), *r[1:])
                for r in [(outer, 0, high, 'Case', {'foot': 1}), (wells, 2, 99, None), *layers]
            ],
            {'Case': p.case, 'Emblem': p.trim},
        )

    art = move(emblem(p.icon, s * 1.5, s * 1.4), 0, s * 0.16)
    label = move(text(p.name, s * 0.26, 'bebas', fit=(s * 1.9, s * 0.3)), 0, -s * 0.94)
    at = w + reach
    lid = half_(-at, [*sunk(mirror(union(art, label)), 'Emblem'), *rim])
    box_ = half_(at, groove)
    left, right = hinge(s * 1.5, high, p.case)
    dice = [
        b
        for i, q in enumerate(nests)
        for b in d20((at + q[0], q[1], 2.5), (RED, MUSTARD, LILAC, CREAM, NIGHT, MOSS, RED)[i], s * 0.42)
    ]
    shut = turned(lid + left, 'y', 68, (0, 0, high))
    return lid + box_ + left + right, shut + box_ + right + dice


@part(
    id='hex_dice_vault', name='Hexagon dice vault', cat='gaming', sub='Dice',
    blurb='A heavy little vault with a door wheel on its lid. Seven dice sleep in it, magnets hold the lid.',
    note='Six 6 x 2 mm magnets, glued in pairs with the right sides facing.',
    settings=[
        number('wide', 'Inner width', 62, 50, 90, 1, 'mm'),
        number('high', 'Inner height', 28, 22, 60, 1, 'mm'),
        color('vault', 'Vault', NIGHT),
        color('trim', 'Wheel and bolts', MUSTARD),
    ],
    look={'tilt': 30, 'turn': 16},
)  # fmt: skip
def hex_dice_vault(p):
    r = p.wide / 2 / 0.866 + 9
    inner = soften(ngon(6, p.wide / 2 / 0.866), 4, 0)
    outer = soften(ngon(6, r), 3, 0)
    spots = [q for i in (0, 2, 4) for q in spin(move(circle(3.1), 0, -r + 6), 60 * i + 30)]
    h = p.high + 3
    bolts = [q for i in range(6) for q in spin(move(circle(2), 0, -r + 6.6), 60 * i + 30)]
    body = cake(
        [(outer, 0, h, 'Vault', {'foot': 1.4}), (inner, 3, 99, None), (spots, h - 2.3, 99, None)],
        {'Vault': p.vault},
    )
    plates = []
    for i in range(6):
        side = cake(
            [
                (rect(r * 0.72, h - 12, 2), 0, 1.2, 'Vault', {'top': 0.6}),
                (both(move(circle(1.6), r * 0.3, 0)), 1.2, 2.2, 'Bolts', {'top': 0.5}),
            ],
            {'Vault': p.vault, 'Bolts': p.trim},
        )
        plates += turned(stand(side, 0, -r * 0.866 + 0.2, h / 2), 'z', 60 * i)
    wheel = union(
        diff(circle(r * 0.44), circle(r * 0.34)),
        *[spin(rect(r * 0.84, 4), a) for a in (0, 60, 120)],
        circle(r * 0.13),
    )
    knobs = [q for i in range(6) for q in spin(move(circle(3), r * 0.44), 60 * i)]
    lid = cake(
        [
            (outer, 0, 5, 'Vault', {'top': 1.4}),
            (spots, -1, 2.3, None),
            (diff(circle(r * 0.62), circle(r * 0.56)), 5, 6.2, 'Vault'),
            (union(wheel, knobs), 5, 9, 'Bolts', {'top': 0.8}),
            (bolts, 5, 6.4, 'Bolts', {'top': 0.6}),
        ],
        {'Vault': p.vault, 'Bolts': p.trim},
    )
    dice = d20((-8, 0, 3), RED, 10) + d20((13, -9, 3), TEAL, 9) + d20((10, 14, 3), CREAM, 9)
    return body + plates + moved(lid, 2 * r + 6), body + plates + dice + moved(
        turned(lid, 'y', -24), r * 0.9, r * 0.35, h + r * 0.38
    )


@part(
    id='hex_dice_tray',
    name='Hexagon dice tray',
    cat='gaming',
    sub='Dice towers and trays',
    blurb='Dice stay on the table: a rolling tray with a soft-looking floor, your emblem in its middle and a riveted rim.',
    note='Glue 1 mm felt or cork on the floor and it rolls silently.',
    settings=[
        number('wide', 'Width', 200, 140, 250, 5, 'mm'),
        number('high', 'Rim height', 24, 15, 40, 1, 'mm'),
        select('icon', 'Emblem', 'dragon', EMBLEMS),
        color('rim', 'Tray', BROWN),
        color('floor', 'Floor', GREEN),
        color('trim', 'Emblem and rivets', MUSTARD),
    ],
    look={'tilt': 44, 'turn': 12},
)
def hex_dice_tray(p):
    r = p.wide / 2
    outer = soften(ngon(6, r), 6, 0)
    inner = offset(outer, -9)
    art = emblem(p.icon, r * 0.8, r * 0.8)
    rivets = [
        q
        for i in range(6)
        for k in (-1, 0, 1)
        for q in spin(move(circle(2), k * r * 0.32, -r * 0.866 + 4.5), 60 * i)
    ]
    tray = cake(
        [
            (outer, 0, p.high, 'Tray', {'foot': 1.5, 'top': 1.6}),
            (inner, 3, 99, None),
            (inner, 1.6, 3, 'Floor'),
            (diff(offset(inner, -6), offset(inner, -7.6)), 2, 3.4, 'Emblem'),
            (art, 2, 3.4, 'Emblem'),
            (rivets, p.high, p.high + 1.2, 'Emblem', {'top': 0.8}),
        ],
        {'Tray': p.rim, 'Floor': p.floor, 'Emblem': p.trim},
    )
    return tray, tray + d20((-r * 0.4, -r * 0.44, 3.5), RED, 12) + props.die(
        (r * 0.36, -r * 0.4, 3.5), TEAL, 15, 30
    ) + d20((r * 0.52, r * 0.16, 3.5), LILAC, 10)


@part(
    id='dice_coffin_box',
    name='Dice coffin',
    cat='gaming',
    sub='Dice',
    blurb='Where unlucky dice go. A little coffin with a lid that slips on, a cross or a skull, and room for a full set.',
    note='Glue the rim into the groove under the lid.',
    settings=[
        number('long', 'Length', 120, 90, 180, 5, 'mm'),
        number('high', 'Height', 30, 24, 50, 1, 'mm'),
        words('name', 'Words on the lid', 'RIP', 10),
        select('icon', 'Emblem', 'skull', {'skull': 'Skull', 'bat': 'Bat', 'sword': 'Sword', 'dice': 'Die'}),
        color('wood', 'Coffin', BROWN),
        color('trim', 'Emblem', CREAM),
        color('lining', 'Lining', RED),
    ],
    look={'tilt': 38, 'turn': 22},
)
def dice_coffin_box(p):
    L = p.long
    form = polygon(
        [
            (-0.17 * L, L / 2),
            (0.17 * L, L / 2),
            (0.27 * L, L * 0.2),
            (0.16 * L, -L / 2),
            (-0.16 * L, -L / 2),
            (-0.27 * L, L * 0.2),
        ]
    )
    inner = offset(form, -3)
    planks = [q for x in (-0.17, 0, 0.17) for q in move(rect(0.9, L * 2), x * L, 0)]
    body = cake(
        [(form, 0, p.high, 'Coffin', {'foot': 0.8}), (inner, 2.4, 99, None), (inner, 1.4, 2.4, 'Lining')],
        {'Coffin': p.wood, 'Lining': p.lining},
    )
    art = move(emblem(p.icon, L * 0.27, L * 0.27), 0, L * 0.2)
    label = move(text(p.name, L * 0.1, 'luckiest-guy', fit=(L * 0.29, L * 0.12), thick=0.2), 0, -L * 0.06)
    brim = offset(form, 2)
    nails = [
        q
        for x, y in ((-0.13, 0.45), (0.13, 0.45), (0.22, 0.2), (-0.22, 0.2), (-0.12, -0.45), (0.12, -0.45))
        for q in move(circle(1.5), x * L, y * L)
    ]
    top = [
        (brim, 0, 4, 'Coffin', {'top': 1}),
        (diff(planks, offset(union(art, label), 1.4)), 3.2, 9, None),
        (offset(form, -6), 4, 6.4, 'Coffin', {'top': 1}),
        (diff(inter(planks, offset(form, -5)), offset(union(art, label), 1.4)), 5.6, 9, None),
        (union(art, label), 6.4, 7.4, 'Emblem', {'top': 0.3}),
        (nails, 4, 5, 'Emblem'),
    ]
    # A rim below the lid would need supports. So it prints separately, and a groove shows where to glue it.
    plug = offset(inner, -0.3)
    groove = diff(offset(plug, 0.15), offset(plug, -1.95))
    lid = cake([*top, (groove, -1, 0.6, None)], {'Coffin': p.wood, 'Emblem': p.trim})
    rim = cake([(diff(plug, offset(plug, -1.8)), 0, 4.6, 'Rim', {'foot': 0.3})], {'Rim': p.wood})
    show = (
        body
        + d20((0, L * 0.2, 2.4), TEAL, 9.5)
        + d20((2, -L * 0.06, 2.4), MUSTARD, 9)
        + d20((-1, -L * 0.28, 2.4), LILAC, 8.4)
    )
    return body + moved(lid, L * 0.6) + moved(rim, -L * 0.6), show + moved(
        turned(lid, 'y', 26), L * 0.52, -L * 0.04, L * 0.125
    )


@part(
    id='barred_dice_jail', thin=0.04, name='Dice jail', cat='gaming', sub='Dice',
    blurb='Rolled a one again? Behind bars with it. The roof lifts off, the sign tells why.',
    note='Glue the sign to the roof.',
    settings=[
        words('crime', 'Sign', 'BAD DICE', 14),
        number('wide', 'Width', 64, 44, 90, 2, 'mm'),
        number('bars', 'Bars', 6, 4, 9),
        color('stone', 'Stone', GREY),
        color('iron', 'Bars', INK),
        color('sign', 'Sign', MUSTARD),
    ],
    look={'tilt': 16, 'turn': 22},
)  # fmt: skip
def barred_dice_jail(p):
    w, h = p.wide, p.wide * 0.8
    corners = [(x, y) for x in (-1, 1) for y in (-1, 1)]
    post = 9.0
    bricks = lambda z: [
        q
        for x, y in corners
        for q in move(
            rect(post + (1.2 if z % 2 else 0), post + (0 if z % 2 else 1.2), 1),
            x * (w / 2 - post / 2),
            y * (w / 2 - post / 2),
        )
    ]
    base = cake(
        [(rect(w + 6, w + 6, 3), 0, 5, 'Stone', {'top': 1, 'foot': 0.5}), (rect(w - 8, w - 8), 4, 5, 'Bars')],
        {'Stone': p.stone, 'Bars': '#6d5a48'},
    )
    stones = [
        b
        for i in range(int(h / 7))
        for b in cake(
            [(bricks(i), 4.6 + i * 7, 4.6 + i * 7 + 7.1, 'Stone', {'top': 0.6})], {'Stone': p.stone}
        )
    ]
    high = 4.6 + int(h / 7) * 7
    gap = (w - 2 * post) / (p.bars + 1)
    irons = [
        q
        for a in range(4)
        for i in range(p.bars)
        for q in spin(move(circle(1.6), (i - (p.bars - 1) / 2) * gap, -w / 2 + post / 2), 90 * a)
    ]
    bars = cake([(irons, 4.6, high, 'Bars')], {'Bars': p.iron})
    belt = diff(rect(w - post + 3.2, w - post + 3.2), rect(w - post - 3.2, w - post - 3.2))
    bars += cake([(belt, high * 0.5, high * 0.5 + 3, 'Bars')], {'Bars': p.iron})
    roof = cake(
        [
            (rect(w + 7, w + 7, 3), 0, 5, 'Stone', {'top': 1}),
            (diff(rect(w + 5, w + 5, 2), rect(w - 14, w - 14, 1)), 5, 9, 'Stone'),
            (
                [
                    q
                    for x in np.linspace(-1, 1, 4)
                    for y in np.linspace(-1, 1, 4)
                    if max(abs(x), abs(y)) > 0.9
                    for q in move(rect(9, 9, 1), x * (w / 2 - 2), y * (w / 2 - 2))
                ],
                9,
                15,
                'Stone',
                {'top': 0.8},
            ),
            (
                [
                    q
                    for x, y in corners
                    for q in move(circle(2.2), x * (w / 2 - post / 2), y * (w / 2 - post / 2))
                ],
                -1,
                3.2,
                None,
            ),
        ],
        {'Stone': p.stone},
    )
    pins = cake(
        [
            (
                [
                    q
                    for x, y in corners
                    for q in move(circle(1.95), x * (w / 2 - post / 2), y * (w / 2 - post / 2))
                ],
                high,
                high + 2.8,
                'Stone',
            )
        ],
        {'Stone': p.stone},
    )
    label = text(p.crime, 8, 'bebas', fit=(w * 0.74, 9), thick=0.2)
    sign = cake(
        [
            (rect(size(label)[0] + 9, 15, 2) if label else [], 0, 2.4, 'Sign', {'top': 0.5}),
            (label, 2.4, 3.2, 'Bars'),
        ],
        {'Sign': p.sign, 'Bars': p.iron},
    )
    jail = base + stones + bars + pins
    hung = stand(sign, 0, -w / 2 - 3.2, high + 6)
    flat = jail + moved(roof, w + 14) + moved(sign, 0, -w / 2 - 18)
    return flat, jail + moved(roof, 0, 0, high) + hung + d20((-3, -2, 5), RED, w * 0.2) + props.die(
        (w * 0.22, -w * 0.2, 5), CREAM, w * 0.16, 15
    )


@part(
    id='wizard_spire_tower', name='Wizard spire dice tower', cat='gaming', sub='Dice towers and trays',
    blurb='A leaning-hat tower of a wizard: lift the hat, drop the dice in, and they tumble out of the door.',
    settings=[
        number('high', 'Tower height', 150, 130, 180, 5, 'mm'),
        number('wide', 'Tower width', 72, 64, 90, 2, 'mm'),
        color('wall', 'Walls', LILAC),
        color('roof', 'Roof', NIGHT),
        color('trim', 'Stars and frames', MUSTARD),
        color('garden', 'Tray', MOSS),
    ],
    look={'tilt': 18, 'turn': 20},
)  # fmt: skip
def wizard_spire_tower(p):
    def windows(r, h):
        pane = union(rect(9, 12), move(circle(4.5), 0, 6))
        one = cake(
            [(offset(pane, 2), 0, 2, 'Trim', {'top': 0.5}), (pane, 0, 2.3, 'Roof')],
            {'Trim': p.trim, 'Roof': p.roof},
        )
        stars = cake([(shape('star', 9), 0, 1.6, 'Trim', {'top': 0.4})], {'Trim': p.trim})
        return (
            stick(one, r, h * 0.6, -58)
            + stick(one, r, h * 0.78, -118)
            + [
                b
                for a, z in ((-90, 0.62), (-25, 0.44), (-150, 0.5), (-20, 0.8))
                for b in stick(stars, r, h * z, a)
            ]
        )

    tower, r = tower_body(p.wide, p.high, 'Walls', p.wall, 'Trim', p.trim, 'Tray', p.garden, BROWN, windows)
    # The hat is a lid that is lifted off to play.
    hat = lathe(
        'Roof',
        p.roof,
        # The edge of the wall goes into a groove, so that the hat can't slide off.
        [
            (0, 0),
            (r - 3.5, 0),
            (r - 3.5, 2.5),
            (r + 0.5, 2.5),
            (r + 0.5, 0),
            (r + 9, 0),
            (r + 7, 4),
            (r * 0.8, 16),
            (r * 0.5, 40),
            (r * 0.24, 66),
            (1.5, 92),
            (0, 92),
        ],
        64,
        fine=4,
    )
    hat = hat.mapped(
        lambda q: np.column_stack([q[:, 0] + 16 * np.clip(q[:, 2] / 92, 0, 1) ** 2.4, q[:, 1], q[:, 2]])
    )
    hat_ = [hat, ball('Trim', p.trim, (16, 0, 93), 4)] + [
        lathe('Trim', p.trim, [(r * 0.7, 15), (r * 0.86, 14), (r * 0.76, 21), (r * 0.66, 21)], 64)
    ]
    flat = tower + moved(hat_, r * 2 + 30, 30)
    dice = d20((-14, -r - 30, 3), RED, 10) + props.die((16, -r - 36, 3), TEAL, 14, 30)
    return flat, tower + dice + moved(hat_, 0, 0, p.high - 2.4)


def tower_body(wide, high, name, tint, trim_name, trim, tray_name, tray, floor, extra=None, rim=13.0):
    """Builds a tower with its gate, ramps and tray in one piece. Also returns its radius."""
    r, t = wide / 2, 3.0
    w = wide - 2 * t
    gate_w, arch_z = w * 0.7, 16.0
    long = 2 * np.pi * r
    gate = union(move(rect(gate_w, arch_z), 0, arch_z / 2), move(drop(gate_w / 2), 0, arch_z))
    frame = diff(offset(gate, 3.4), gate, move(rect(long, 20), 0, -7))
    body = wrapped(
        [
            (move(rect(long, high), 0, high / 2), -t, 0, name),
            (frame, -t, 1.8, trim_name),
            (union(gate, move(rect(gate_w, 8), 0, -3)), -9, 9, None),
        ],
        {name: tint, trim_name: trim},
        r,
        0,
        4,
    )
    # `wrapped` bends a flat pattern into this round wall, which leaves its lower edge slightly uneven.
    # Flatten the bottom again.
    body = [b.mapped(lambda q: np.where(q < (-1e9, -1e9, 0.2), 0, q)) for b in body]
    steps = []
    for one in ramps(w, high - 14, arch_z + gate_w * 0.7 + 4):
        # Cut each ramp to the round of the wall, so that it is joined to the wall along its whole edge.
        lo, hi = one[0][:, 0].min(), one[0][:, 0].max()
        plan = inter(circle(r - 1.4, 72), move(rect(2 * r, hi - lo), 0, (lo + hi) / 2))
        xs = np.array([lo, hi])
        upper = [one[0][np.abs(one[0][:, 0] - x) < 1e-6, 1].max() for x in xs]
        lower = [one[0][np.abs(one[0][:, 0] - x) < 1e-6, 1].min() for x in xs]
        body_ = cake([(plan, 0, 1, name)], {name: tint})[0]
        steps.append(
            body_.mapped(
                lambda q, xs=xs, u=upper, l=lower: np.column_stack(
                    [
                        q[:, 0],
                        q[:, 1],
                        np.where(q[:, 2] > 0.5, np.interp(q[:, 1], xs, u), np.interp(q[:, 1], xs, l)),
                    ]
                )
            )
        )
    form = soften(union(circle(r + 5), move(rect(wide + 30, 74, 26), 0, -r - 28)), 0, 12)
    inside_ = diff(offset(form, -3.6), circle(r - 0.8))
    ground = cake(
        [
            (form, 0, 3, tray_name, {'foot': 0.5}),
            (diff(form, offset(form, -3.6), circle(r - 0.8)), 3, rim, tray_name, {'top': 1}),
            (inside_, 2, 3, 'Floor'),
        ],
        {tray_name: tray, 'Floor': floor},
    )
    return body + steps + ground + (extra(r, high) if extra else []), r


@part(
    id='mountain_village_tower', name='Mountain village tower', cat='gaming', sub='Dice towers and trays',
    blurb='Dice fall into the summit, roll through the mountain and come out of the cave by the village.',
    settings=[
        number('high', 'Height', 150, 130, 190, 5, 'mm'),
        number('wide', 'Shaft width', 72, 64, 84, 2, 'mm'),
        color('rock', 'Rock', GREY),
        color('snow', 'Snow and walls', CREAM),
        color('grass', 'Meadow', MOSS),
        color('roof', 'Roofs', RED),
    ],
    look={'tilt': 20, 'turn': 24},
)  # fmt: skip
def mountain_village_tower(p):
    tower, r = tower_body(p.wide, p.high, 'Rock', p.rock, 'Wood', BROWN, 'Meadow', p.grass, '#7b6a55', rim=11)
    n, rows = 72, 13
    a = np.arange(n) * 2 * np.pi / n
    front = np.abs((np.degrees(a) + 270) % 360 - 180)
    # Peaks surround the summit. The highest is in the back, because players throw the dice in from the front.
    away = lambda at: np.abs((np.degrees(a) - at + 180) % 360 - 180)
    peaks = [
        (92, 40, 34),
        (30, 24, 30),
        (150, 28, 28),
        (-14, 9, 26),
        (196, 12, 24),
        (246, 5, 16),
        (300, 4, 16),
    ]
    top = p.high + np.max([high * np.clip(1 - away(at) / wide, 0, 1) for at, high, wide in peaks], 0)
    foot = np.where(front < 46, 52.0, 0.0)
    ridge = 26 + 14 * np.abs(np.sin(3.5 * a + 0.4)) + 5 * np.abs(np.sin(8 * a))
    rough = np.random.default_rng(8).uniform(-1.6, 1.6, (2 * rows, n))

    def slope(z):
        """Returns how far the rock sticks out of the wall. Over the cave, it never leans out more steeply
        than it can print."""
        u = np.clip(z / top, 0, 1)
        out = 3.2 + ridge * (1 - u) ** 1.1 + rough[: len(z)] * (1 - u) ** 0.3
        free = np.clip(front - 48, 0, 99) * 1.1
        return np.minimum(out, 1 + 0.85 * np.clip(z - 52, 0, 99) + free)

    def rock(name, tint, low, high, proud):
        z = low + (high - low) * np.linspace(0, 1, rows)[:, None]
        far = np.concatenate([r + slope(z) + proud, np.full((rows, n), r - 1.5)])
        z = np.concatenate([z, z[::-1]])
        points = np.stack([far * np.cos(a), far * np.sin(a), z], 2).reshape(-1, 3)
        return Body(name, tint, *healed(points, grid(2 * rows, n, True)))

    snow = top * 0.68 + 9 * np.abs((np.arange(n) * 5 / n * 4) % 2 - 1) + 5 * np.sin(3 * a)
    out = [rock('Rock', p.rock, foot, snow + 1, 0), rock('Snow', p.snow, snow, top, 1)]

    def house(x, y, turn, s=1.0):
        walls = block('Snow', p.snow, 14, 11, 9)
        gable = (
            cake([(polygon([(-7.6, 0), (7.6, 0), (0, 8)]), 0, 16, 'Roofs')], {'Roofs': p.roof})[0]
            .turned('x', 90)
            .turned('z', 90)
            .moved(-8, 0, 8.8)
        )
        door = stand(cake([(rect(3.4, 6), 0, 0.8, 'Wood')], {'Wood': BROWN}), -2.6, -5.4, 3)
        pane = stand(cake([(rect(2.6, 2.6), 0, 0.8, 'Glow')], {'Glow': MUSTARD}), 3, -5.4, 5)
        return [b.scaled(s).turned('z', turn).moved(x, y, 2.8) for b in (walls, gable, *door, *pane)]

    far = p.wide / 2
    houses = (
        house(-far - 8, -far - 12, 40)
        + house(far + 6, -far - 10, -35, 1.1)
        + house(far + 2, -far - 36, -70, 0.85)
    )
    trees = [
        lathe('Trees', GREEN, [(0, 0), (4.6, 0), (2.4, 6), (3.6, 6), (0.4, 15), (0, 15)], 10).moved(x, y, 2.8)
        for x, y in ((-far - 6, -far - 30), (-far - 7, -far - 40), (far + 9, -far - 24))
    ]
    everything = tower + out + houses + trees
    return everything, everything + d20((-6, -far - 34, 3), RED, 10) + props.die(
        (17, -far - 44, 3), TEAL, 13, 25
    )


@part(
    id='scifi_reactor_tower', name='Reactor dice tower', cat='gaming', sub='Dice towers and trays',
    blurb='Feed the reactor with dice. Pipes, warning stripes and a glowing core for space adventures.',
    settings=[
        number('high', 'Tower height', 145, 130, 190, 5, 'mm'),
        number('wide', 'Tower width', 74, 64, 90, 2, 'mm'),
        color('hull', 'Hull', GREY),
        color('dark', 'Pipes and tray', NIGHT),
        color('glow', 'Core', '#3fc7c0'),
        color('warn', 'Warning stripes', MUSTARD),
    ],
    look={'tilt': 20, 'turn': 24},
)  # fmt: skip
def scifi_reactor_tower(p):
    def extra(r, h):
        out = []
        for z in (h * 0.42, h * 0.9):
            out.append(
                lathe('Tray', p.dark, [(r - 1, z - 7), (r + 3, z - 3), (r + 3, z + 3), (r - 1, z + 7)], 72)
            )
        for a in (-150, -30, 30, 90, 150):
            c, s = np.cos(np.radians(a)), np.sin(np.radians(a))
            out.append(
                rod(
                    'Tray',
                    p.dark,
                    (c * (r + 2.4), s * (r + 2.4), 2),
                    (c * (r + 2.4), s * (r + 2.4), h - 2),
                    3.4,
                )
            )
            for z in (0.2, 0.56, 0.74):
                out.append(
                    lathe('Warn', p.warn, [(0, 0), (4.6, 0.8), (4.6, 4), (0, 4.8)], 28).moved(
                        c * (r + 2.4), s * (r + 2.4), h * z
                    )
                )
        core = union(rect(8, 34, 4))
        panel = cake(
            [(offset(core, 2.4), 0, 2.2, 'Tray', {'top': 0.6}), (core, 0, 3, 'Core', {'top': 0.8})],
            {'Tray': p.dark, 'Core': p.glow},
        )
        out += [b for a in (-112, -90, -68) for b in stick(panel, r, h * 0.66, a)]
        return out

    tower, r = tower_body(p.wide, p.high, 'Hull', p.hull, 'Warn', p.warn, 'Tray', p.dark, '#4a5266', extra)
    funnel = lathe(
        'Hull',
        p.hull,
        [
            (r - 3, p.high - 5),
            (r - 0.4, p.high - 5),
            (r + 8, p.high + 6),
            (r + 8, p.high + 9),
            (r + 5, p.high + 9),
            (r - 3, p.high + 1),
        ],
        12,
    )
    out = [*tower, funnel]
    return out, out + d20((-10, -r - 32, 3), RED, 10) + props.die((16, -r - 40, 3), TEAL, 14, 25)


@part(
    id='collapsible_dice_tower', name='Collapsible dice tower', cat='gaming', sub='Dice towers and trays',
    blurb='Three rings that nest inside each other for the trip and pull out to a tower at the table.',
    note='Print in a material that bends a little, like PETG. The rings jam softly when you pull them up.',
    settings=[
        number('wide', 'Width', 84, 72, 110, 2, 'mm'),
        number('high', 'Height of a ring', 52, 44, 70, 2, 'mm'),
        select('icon', 'Emblem', 'dragon', EMBLEMS),
        color('one', 'Lower ring', NIGHT),
        color('two', 'Middle ring', TEAL),
        color('three', 'Upper ring', MUSTARD),
    ],
    look={'tilt': 24, 'turn': 22},
)  # fmt: skip
def collapsible_dice_tower(p):
    # The rings of the tower slide up until their leaning walls touch. They then still overlap by `lap` mm,
    # which is enough even if the walls print slightly thin.
    t, play, h, lap = 2.0, 0.6, p.high, 16
    # The tower has eight sides. Wall and clearance are measured across its flat sides, radii to its corners.
    # So divide by 0.924, the cosine of 22.5 degrees.
    lean = play * h / (h - lap) / 0.924
    r0 = p.wide / 2 / 0.924
    step = (t + play) / 0.924
    rings = []
    for i, (name, tint) in enumerate(
        (('Lower ring', p.one), ('Middle ring', p.two), ('Upper ring', p.three))
    ):
        r = r0 - i * step
        side = r * 0.924
        face = polygon(
            [(-r * 0.3827, 0), (r * 0.3827, 0), ((r - lean) * 0.3827, h), (-(r - lean) * 0.3827, h)]
        )
        # The gate continues around the corners next to it. In a narrower gate, two dice would block each
        # other.
        wide = min(0.6 * r, (h - 8) / 1.42)
        low = min(8, h - 6 - 1.42 * wide)
        gate = union(rect(2 * wide, 2 * low), move(drop(wide), 0, low))
        out = []
        slope = np.degrees(np.arctan2(lean * 0.924, h))
        for k in range(8):
            beside = {7: 1, 0: 0, 1: -1}.get(k)
            holes = [(move(gate, beside * 0.7654 * r), -9, 9, None)] if i == 0 and beside is not None else []
            # Recess the emblem, because the rings slide along each other. This also makes it visible in a
            # print of one color.
            mark = move(emblem(p.icon, r * 0.44, h * 0.4), 0, h * 0.52)
            art = [(mark, 0.7, t - 0.5, 'Emblem'), (mark, t - 0.5, 9, None)] if i == 2 and k == 0 else []
            panel = cake([(face, 0, t, name), *holes, *art], {name: tint, 'Emblem': CREAM})
            out += turned(turned(stand(panel, 0, -side + t, 0), 'x', -slope, (0, -side, 0)), 'z', 45 * k)
        rings.append(out)
    rings = [
        [
            b.mapped(lambda q: np.column_stack([q[:, 0], q[:, 1], np.where(q[:, 2] < 0.4, 0, q[:, 2])]))
            for b in one
        ]
        for one in rings
    ]
    deck = ngon(8, r0 + 12)
    # The tray has no rim in front of the gate. With a rim there, the first die would stop in the doorway and
    # block the others.
    way = move(rect(1.3 * r0, 30), 0, -0.924 * (r0 + 12))
    base = cake(
        [
            (deck, 0, 3, 'Lower ring', {'foot': 0.5}),
            (diff(deck, offset(deck, -3), way), 3, 12, 'Lower ring', {'top': 0.8}),
            (offset(deck, -3), 2, 3, 'Upper ring'),
        ],
        {'Lower ring': p.one, 'Upper ring': p.three},
    )
    # The ramp fills the closed tower, because dice would come to rest next to a smaller one. It also slopes
    # to the gate from both sides.
    rr = p.wide / 2 - 3 * t - 2 * play - 1.2
    steep = min(0.7, (h - 4) / 2 / rr)
    fall = lambda x, y, d: steep * (y + rr) + 0.3 * np.hypot(x, 3) + 0.25 * x * x / rr
    ramp = (circle(rr), 0, 2.2, 'Upper ring', {'lift': fall, 'grid': 4})
    base += moved(cake([ramp], {'Upper ring': p.three}), 0, 0, 2.2)
    show = (
        base
        + moved(rings[0], 0, 0, 3)
        + moved(rings[1], 0, 0, 3 + h - lap)
        + moved(rings[2], 0, 0, 3 + 2 * (h - lap))
    )
    return base + moved(rings[0], 2 * r0 + 16) + moved(rings[1], 0, 2 * r0 + 16) + moved(
        rings[2], 2 * r0 + 16, 2 * r0 + 16
    ), show + d20((-4, -r0 - 30, 0), RED, 10)
