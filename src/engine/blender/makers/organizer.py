"""Makes Gridfinity bins and baseplates, cable clips, wall hooks and phone stands. The sizes of the grid come
from the open Gridfinity standard."""

import numpy as np
from kit.cake import cake
from kit.fits import MAGNET
from kit.outline import circle, curve, polygon, rect, stroke
from kit.place import moved, turned
from kit.props import phone
from kit.solid import lathe, loft, pull, slab
from kit.work import diff, inter, move, offset, soften, union
from scene import solid

from .shared.answer import form_values, body_of, count, model, surface_of

GRID, UNIT = 42.0, 7.0
FOOT = 4.75
WALL = 1.2
PLUG = 27.0
"""In mm: how high a phone stands that can be charged. Below it, there is room for a plug and the bend of its
cable."""


def run(params, out, say):
    p = form_values(params)
    say('Building it')
    title, bodies, tip, options = KINDS[p.kind](p)
    return model(out, bodies, title, tip, say, colored=params.get('color_chosen', True), **options)


def cells(p):
    nx, ny = round(p.gx), round(p.gy)
    return (
        nx,
        ny,
        [((i - (nx - 1) / 2) * GRID, (j - (ny - 1) / 2) * GRID) for i in range(nx) for j in range(ny)],
    )


def gridfinity_bin(p):
    nx, ny, places = cells(p)
    wide, deep, high = nx * GRID - 0.5, ny * GRID - 0.5, round(p.gh) * UNIT
    outline = rect(wide, deep, 3.75)
    low, mid = rect(37.2, 37.2, 1.6), rect(41.5, 41.5, 3.75)
    layers = []
    for x, y in places:
        layers += [
            (move(low, x, y), 0, 2.6, 'Bin', {'foot': 0.8}),
            (move(mid, x, y), 2.6, FOOT, 'Bin', {'foot': 2.15}),
        ]
    layers.append((outline, FOOT, high, 'Bin'))
    floor = FOOT + 1.2
    room = offset(outline, -WALL)
    slots = round(p.dividers) + 1
    inner = wide - 2 * WALL
    pocket = (inner - (slots - 1) * WALL) / slots
    for i in range(slots):
        x = -inner / 2 + pocket / 2 + i * (pocket + WALL)
        hole = inter(room, move(rect(pocket, deep), x, 0)) if slots > 1 else room
        layers.append((soften(hole, 2.6 if slots == 1 else 1.0, 0), floor, high + 1, None))
    if p.magnets:
        radius, _ = MAGNET['6x2']
        for x, y in places:
            for a in (-13, 13):
                for b in (-13, 13):
                    layers.append((move(circle(radius), x + a, y + b), 0, 2.4, None))
    bodies = cake(layers, {'Bin': p.color})
    if p.label_shelf:
        # The label shelf is at the back wall. Its underside is slanted, so that it needs no supports.
        reach = min(12, deep * 0.35)
        top = high - (0.4 if p.lip else 0)
        side = polygon([(0, top), (-reach, top), (-reach, top - 1.2), (0, top - 1.2 - reach)])
        side = inter(side, polygon([(1, floor - 0.5), (1, high), (-99, high), (-99, floor - 0.5)]))
        shelf = slab('Bin', p.color, side, 0, wide - 2 * WALL - 0.5)
        shelf = turned(turned(shelf, 'x', 90), 'z', 90)
        bodies.append(moved(shelf, -(wide - 2 * WALL - 0.5) / 2, deep / 2 - WALL + 0.2))
    if p.lip:
        # The lip's slanted underside runs into the wall, so that it prints without supports.
        steps = [
            (0, high),
            (0, high + 4.2),
            (-0.25, high + 4.2),
            (-1.9, high + 2.5),
            (-1.9, high + 0.7),
            (-2.6, high),
            (-2.6, high - 0.1),
            (-0.9, high - 1.8),
        ]
        bodies.append(pull('Bin', p.color, rect(wide, deep, 3.75), steps, closed=True))
    tip = f'{nx} × {ny} units, {round(p.gh)} high. It fits every Gridfinity baseplate and prints without supports.'
    if p.magnets:
        tip += ' Glue the magnets in.'
    return 'Gridfinity bin', bodies, tip, {'shot': {'view': (28, 38)}}


def gridfinity_base(p):
    nx, ny, places = cells(p)
    plate = rect(nx * GRID, ny * GRID, 4)
    high = 4.65
    layers = [(plate, 0, high, 'Baseplate')]
    # Builds slopes from steps that are as thin as a printed layer.
    steps = [
        (0.02 + 2.13 * (k + 0.5) / 10, high - 2.15 * (k + 1) / 10, high - 2.15 * k / 10) for k in range(10)
    ]
    steps += [(2.15, 0.7, high - 2.15)] + [
        (2.15 + 0.7 * (k + 0.5) / 3, 0.7 - 0.7 * (k + 1) / 3, 0.7 - 0.7 * k / 3) for k in range(3)
    ]
    for inset, z0, z1 in steps:
        hole = rect(GRID - 2 * inset, GRID - 2 * inset, max(4 - inset, 0.6), steps=8)
        layers.append(
            (
                [line for x, y in places for line in move(hole, x, y)],
                max(z0, -1),
                z1 + (1 if z1 >= high - 1e-6 else 0),
                None,
            )
        )
    bodies = cake(layers, {'Baseplate': p.color})
    return (
        'Gridfinity baseplate',
        bodies,
        f'{nx} × {ny} units of 42 mm for a drawer or a desk.',
        {'shot': {'view': (24, 42)}},
    )


def cable_clip(p):
    """Makes cable clips that print on their side. So they bend along their layers and don't break."""
    n, d = round(p.cables), p.cable_d
    wall = 1.6 + d * 0.06
    r, pitch = d / 2, d + 2 * wall + 1.5
    long = n * pitch + 5
    base = 2.6
    profile = move(rect(long, base, 0.8), 0, base / 2)
    for i in range(n):
        x, y = (i - (n - 1) / 2) * pitch, base + r + 0.6
        ring = diff(circle(r + wall), circle(r))
        half = r * 0.72
        mouth = polygon(
            [(-half, 0), (half, 0), (half + r * 0.9, r * 2 + wall), (-half - r * 0.9, r * 2 + wall)]
        )
        clip = soften(diff(ring, mouth), 0.35, 0)
        neck = polygon([(-r * 0.7, -r - 0.4), (r * 0.7, -r - 0.4), (r * 0.9, -r - 1.6), (-r * 0.9, -r - 1.6)])
        profile = union(profile, move(clip, x, y), move(neck, x, y))
    high = 12 + d * 0.4
    tip = 'Stick it on with double-sided tape.'
    if p.clip_mount == 'desk':
        gap, arm, t = p.desk_t, 26, 4.0
        left = -long / 2
        jaw = [
            (left, 0.5),
            (left, -gap - t),
            (left + arm, -gap - t),
            (left + arm, -gap - t + 2.6),
            (left + arm - 3, -gap + 0.5),
            (left + t, -gap),
            (left + t, 0.5),
        ]
        profile = union(
            profile,
            polygon(
                [(left, base), (left, 0), (max(left + arm + 4, -left), 0), (max(left + arm + 4, -left), base)]
            ),
            polygon(jaw),
        )
        tip = f'It clamps onto a desk {gap:.0f} mm thick.'
    # Larger roundings would close the gaps that the clips need to spread.
    profile = soften(profile, 0, 0.7)
    bodies = cake([(profile, 0, high, 'Clip', {'foot': 0.4, 'top': 0.4})], {'Clip': p.color})
    show = moved(turned(bodies, 'x', 90), 0, 0, 0)
    return (
        'Cable clip',
        bodies,
        f'For {count(n, "cable")} of {d:g} mm. {tip} Print it on its side, with a brim.',
        {'show': show, 'shot': {'view': (24, 24)}},
    )


def wall_hook(p):
    k = {'S': 0.65, 'M': 1.0, 'L': 1.45}[p.hook_size]
    high, reach, wide = 62 * k, 34 * k, 15 + 7 * k
    t = 4 + 1.4 * k
    # Leaves enough material above the upper screw, because its head could split a small hook.
    top = max(high, high * 0.9 + 7)
    back = polygon([(0, high * 0.2), (t, high * 0.2), (t, top), (0, top)])
    arm = stroke(
        curve(
            [
                (t / 2, high * 0.34),
                (reach * 0.35, high * 0.12),
                (reach * 0.8, high * 0.13),
                (reach, high * 0.42),
            ],
            10,
        ),
        [t * 1.5, t * 1.25, t],
    )
    ball = move(circle(t * 0.72), reach, high * 0.42)
    profile = soften(union(back, arm, ball), 0, 3 * k)
    profile = inter(profile, polygon([(0, -99), (999, -99), (999, 999), (0, 999)]))
    body = cake([(soften(profile, 0.8, 0), 0, wide, 'Hook', {'top': 1, 'foot': 0.8})], {'Hook': p.color})[0]
    shape = surface_of(body)
    for y in (high * 0.9, high * 0.64):
        # A countersunk hole across the back plate.
        drill = lathe('d', '#000000', [(0, -2), (2.2, -2), (2.2, t - 2.2), (4.4, t), (4.4, 60), (0, 60)], 40)
        drill = drill.turned('y', 90).moved(0, y, wide / 2)
        shape = solid.combine(shape, [surface_of(drill)], 'difference')
    body = body_of(shape, 'Hook', p.color)
    show = moved(turned([body], 'x', 90), 0, 0, 0)
    show = turned(show, 'z', -90)
    load = {'S': 1, 'M': 3, 'L': 6}[p.hook_size]
    tip = f'Two 4 mm screws hold it; good for about {load} kg. Print it on its side: that makes it strong.'
    return 'Wall hook', [body], tip, {'show': show, 'shot': {'view': (38, 14)}}


def phone_stand(p):
    """Makes a stand from a folded band, which is drawn from the side and extruded across the phone's
    width."""
    lean = np.radians(p.angle)
    way, up = np.array([np.cos(lean), np.sin(lean)]), np.array([-np.sin(lean), np.cos(lean)])
    t, long, slot = 4.5, 92.0, p.phone_t + 1
    foot = np.array([slot + 6, PLUG if p.cable_hole else 6.5])
    top = foot + way * long
    tail = np.array([max(top[0] + 12, foot[0] + 58), t / 2])
    # The lip is at a right angle to the back rest.
    corner = foot + up * (slot + t)
    lip = corner + way * 13
    path = [lip, corner, foot, top]
    profile = stroke(np.array(path), t)
    brace = stroke(np.array([top - way * 14, tail]), t)
    bottom = stroke(np.array([(min(corner[0], foot[0] - 8), t / 2), tail]), t)
    pillar = polygon(
        [corner - (t / 2, 0), foot + (t / 2, 0), (foot[0] + t / 2, 0.1), (corner[0] - t / 2, 0.1)]
    )
    profile = union(profile, brace, bottom, pillar)
    profile = inter(profile, polygon([(-999, 0), (999, 0), (999, 999), (-999, 999)]))
    profile = soften(profile, 0.8, 2.5)
    wide = p.stand_width
    bodies = cake([(profile, 0, wide, 'Stand', {'top': 0.8, 'foot': 0.6})], {'Stand': p.color})
    if p.cable_hole:
        front, back = corner + up * 9, foot + up * (t * 0.5 + 0.9)
        deep = (front - back) @ up

        def slot_from(gone, z):
            """Returns the outline of the cable slot at height z. It goes through the lip and the seat, except
            for `gone` mm in front of the back rest."""
            near = back + up * gone
            cut = [
                at + way * (h - at[1]) / way[1]
                for at, h in ((front, t + 0.5), (front, 99), (near, 99), (near, t + 0.5))
            ]
            return np.column_stack([cut, [z] * 4])

        # The stand prints on its side, so one end of the slot is at the top then. That end is slanted, so
        # that it needs no supports.
        start, end = wide / 2 - 8, wide / 2 + 7
        # If only a spike of the lip would be left on that side, the lip ends there.
        gone = deep - 0.1 if end + slot + 10 < wide else slot - 2
        steps = [(0, start), (0, end), (gone, end + gone), (gone, end + gone + wide)]
        cable = loft('Cable', p.color, np.array([slot_from(*step) for step in steps]))
        bodies = [
            body_of(solid.combine(surface_of(bodies), [surface_of(cable)], 'difference'), 'Stand', p.color)
        ]
    show = moved(turned(turned(bodies, 'x', 90), 'z', 90), -wide / 2)
    seat = foot + up * (t / 2 + 4.6) + way * t / 2
    device = moved(turned(phone(), 'x', -(90 - p.angle)), 0, seat[0], seat[1])
    tip = f'Holds a phone up to {p.phone_t:g} mm thick at {p.angle:.0f}°. Print it on its side, without supports.'
    return 'Phone stand', bodies, tip, {'show': [*show, *device], 'shot': {'view': (34, 14)}}


KINDS = {
    'gridfinity_bin': gridfinity_bin,
    'gridfinity_base': gridfinity_base,
    'cable_clip': cable_clip,
    'wall_hook': wall_hook,
    'phone_stand': phone_stand,
}
