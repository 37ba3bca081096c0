"""Builds a dollhouse from a floor plan: walls with windows, floors and simple furniture, at a real scale."""

import numpy as np
from kit.body import joined
from kit.cake import cake
from kit.outline import polygon, rect, stroke
from kit.place import turned
from kit.plane import inside
from kit.text import text
from kit.work import area, box, diff, filled, inter, move, offset, size, union
from wire import Refused

from .remodel import FLOORS
from .shared import furniture
from .shared.answer import form_values, model

BASE = 1.8
AMID = ('dining_table', 'coffee_table', 'island')
WALL = '#f4f1ea'
ROOM_FLOORS = (
    ('bath', 'tile'),
    ('wc', 'tile'),
    ('toilet', 'tile'),
    ('kitchen', 'tile'),
    ('hall', 'stone'),
    ('entr', 'stone'),
    ('garage', 'concrete'),
    ('bed', 'carpet'),
    ('terrace', 'stone'),
)


def run(params, out, say):
    p = form_values(params)
    plan = p.plan
    say('Raising the walls')
    walls = [
        (np.array([w['x1'], -w['y1']]), np.array([w['x2'], -w['y2']]), w.get('type')) for w in plan['walls']
    ]
    points = np.concatenate([w[:2] for w in walls])
    scale = 1000 / float(p.print_scale)
    thick = max(p.wall_thickness / 100 * scale, p.min_wall_mm)
    span = np.maximum(np.ptp(points, axis=0), 0.1)
    meters = outside(plan, span, thick / scale)
    if p.known_width:
        meters = meters * p.known_width * (0.3048 if p.width_unit == 'ft' else 1) / meters[0]
    if max(meters) * scale > 900:
        raise Refused(
            f"That would be {max(meters) * scale / 10:.0f} cm long. Pick a smaller print scale, or check the building's width."
        )
    # For each direction: how many mm of the print one unit of the plan takes. The plan's walls are lines, so
    # this is measured between the middles of the outer walls.
    k = np.maximum(meters * scale - thick, 1) / span
    shift = (points.min(0) + points.max(0)) / 2
    to = lambda q: (np.asarray(q, float) - shift) * k
    high = p.wall_height * scale
    lines = [stroke(np.array([to(a), to(b)]), thick, 'round') for a, b, _ in walls]
    solid = union(*[square_ends(line, to(a), to(b), thick) for line, (a, b, _) in zip(lines, walls)])
    doors = [gap(walls, o, to, thick) for o in plan.get('doors', [])]
    if doors:
        solid = diff(solid, *doors)
    rooms = [(r, polygon(to([(x, -y) for x, y in r['polygon']]))) for r in plan.get('rooms', [])]
    ground = filled(offset(union(solid, *doors, *[r for _, r in rooms]), 0.6))
    layers, tints = [(ground, 0, BASE, 'Base', {'foot': 0.3})], {'Base': '#d9d4ca'}
    for i, (room, region) in enumerate(rooms, 1):
        finish = floor_of(room, p.floor_finish)
        name = f'{room["label"]} floor'
        name = name if name not in tints else f'{name} {i}'
        tints[name] = FLOORS[finish][0]
        layers.append((region, BASE - 0.8, BASE, name))
        grooves = pattern(region, finish, scale)
        if grooves:
            layers.append((grooves, BASE - 0.25, BASE + 1, None))
    layers.append((solid, BASE - 0.4, BASE + high, 'Walls'))
    tints['Walls'] = WALL
    for o in plan.get('windows', []):
        hole = gap(walls, o, to, thick)
        low = min(o['sill_m'], p.wall_height - 0.5) * scale
        top = min((o['sill_m'] + o['height_m']) * scale, high - max(0.2 * scale, 1.2))
        if top > low + 1:
            layers.append((hole, BASE + low, BASE + top, None))
    if not p.furnished:
        for room, region in rooms:
            x0, y0, x1, y1 = box(region)
            word = text(room['label'], min(4.5, (y1 - y0) * 0.25), fit=((x1 - x0) * 0.8, (y1 - y0) * 0.4))
            if word and size(word)[1] > 1.2:
                layers.append((move(word, (x0 + x1) / 2, (y0 + y1) / 2), BASE, BASE + 0.5, 'Names'))
                tints['Names'] = '#3a3d40'
    bodies = cake(layers, tints)
    if p.furnished:
        say('Furnishing it')
        bodies += furnished(plan, rooms, doors, to, scale, thick)
    tip = f'{meters[0]:.1f} × {meters[1]:.1f} m at 1:{p.print_scale}, {len(rooms)} rooms. Check a length or two against your plan.'
    return model(out, bodies, 'Floor plan in 3D', tip, say, look='scenes', shot={'view': (14, 60)})


def square_ends(line, a, b, thick):
    """Adds a square at each end of a wall, which fills the corners where walls meet."""
    return union(line, move(rect(thick, thick), *a), move(rect(thick, thick), *b))


def outside(plan, span, thick):
    """Returns the width and depth of the building with its outer walls, in meters. The numbers from the
    plan's labels count if they roughly match the walls. The AI has drawn these on the outline, or half a wall
    inside it."""
    labeled = np.array([plan.get('width_m', 0), plan.get('depth_m', 0)])
    return np.where(np.abs(labeled - span) < 0.1 * span + thick, labeled, span + thick)


def gap(walls, o, to, thick):
    """Returns the opening for a door or a window in its wall."""
    a, b, _ = walls[o['wall']]
    long = max(np.linalg.norm(b - a), 1e-9)
    a, b = to(a), to(b)
    direction = (b - a) / max(np.linalg.norm(b - a), 1e-9)
    k = np.linalg.norm(b - a) / long
    middle, half = a + direction * o['at_m'] * k, direction * o['width_m'] * k / 2
    side = np.array([-direction[1], direction[0]]) * thick * 0.75
    return polygon([middle - half - side, middle + half - side, middle + half + side, middle - half + side])


def floor_of(room, wanted):
    if wanted != 'auto':
        return wanted
    if room.get('floor'):
        return room['floor']
    label = room['label'].lower()
    return next((finish for word, finish in ROOM_FLOORS if word in label), 'wood')


def pattern(region, finish, scale):
    """Returns the joints between boards or tiles, as far as a nozzle can draw them."""
    _, w, l = FLOORS[finish]
    if not w:
        return []
    step = max(w / 1000 * scale, 2.2)
    x0, y0, x1, y1 = box(region)
    line = 0.42
    strips = [move(rect(x1 - x0, line), (x0 + x1) / 2, y) for y in np.arange(y0 + step, y1 - 0.5, step)]
    if l == w:
        strips += [move(rect(line, y1 - y0), x, (y0 + y1) / 2) for x in np.arange(x0 + step, x1 - 0.5, step)]
    return inter(union(*strips), offset(region, -0.3)) if strips else []


def furnished(plan, rooms, doors, to, scale, thick):
    """Places the furniture. If the plan has no position for a piece, it goes along the walls of its room."""
    out, taken = [], []
    for f in plan.get('fixtures', []):
        w, d = (v / 1000 * scale for v in furniture.SIZES[f['type']])
        if f['type'] == 'base_cabinets':
            w = min(w, 2.4 * scale)
        if 'x' in f:
            at, turn = to((f['x'], -f['y'])), -f.get('rotation', 0)
            # The plan has the middle of each piece of furniture, but the origin of a piece is at its back.
            a = np.radians(turn)
            at = at + np.array([-np.sin(a), np.cos(a)]) * d / 2
            if f.get('room') is not None:
                at = within(rooms[f['room']][1], at, turn, w, d, thick, 0.7 * scale)
        else:
            free = amid if f['type'] in AMID else along
            spot = free(rooms[f['room']][1], w, d, taken, doors, thick)
            if spot is None:
                continue
            at, turn = spot
        taken.append(foot(at, turn, w, d))
        rows = furniture.blocks(furniture.rows(f['type'], *furniture.SIZES[f['type']]))
        small = [(x, y, z, ww, dd, h, 0, role) for x, y, z, ww, dd, h, _, role in rows]
        for b in furniture.bodies(small, {'main': '#8fa9b5'}):
            b = b.scaled(scale / 1000)
            out.append(turned(b, 'z', turn).moved(at[0], at[1], BASE - 0.2).named('Furniture ' + b.name))
    return joined_by_color(out)


def within(region, at, turn, w, d, thick, reach):
    """Returns the closest position between the room's walls, because the AI reads positions only to a few
    decimeters."""
    line = offset(region, -thick / 2)
    steps = np.linspace(-reach, reach, 29)
    for step in sorted(((x, y) for x in steps for y in steps), key=lambda s: np.hypot(*s)):
        f = foot(at + step, turn, w, d)
        if inside(f + (f.mean(0) - f) * 0.02, line).all():
            return at + step
    return at


def joined_by_color(bodies):
    groups = {}
    for b in bodies:
        groups.setdefault((b.name, b.color), []).append(b)
    return [joined(name, color, some) for (name, color), some in groups.items()]


def foot(at, turn, w, d):
    a = np.radians(turn)
    right, front = np.array([np.cos(a), np.sin(a)]), np.array([np.sin(a), -np.cos(a)])
    return polygon(
        [
            at - right * w / 2,
            at + right * w / 2,
            at + right * w / 2 + front * d,
            at - right * w / 2 + front * d,
        ]
    )[0]


def along(region, w, d, taken, doors, thick):
    """Returns (position, rotation) with the back to a wall of the room, away from doors and other furniture."""
    line = offset(region, -thick / 2 - 0.2)
    if not line:
        return None
    line = max(line, key=lambda a: area([a]))
    blocked = [*taken, *[loop for door in doors for loop in offset(door, 3)]]
    edges = sorted(range(len(line)), key=lambda i: -np.linalg.norm(line[(i + 1) % len(line)] - line[i]))
    for i in edges:
        a, b = line[i], line[(i + 1) % len(line)]
        long = np.linalg.norm(b - a)
        if long < w:
            continue
        direction = (b - a) / long
        # The room is to the left of its outline, and the back faces the other way.
        turn = np.degrees(np.arctan2(direction[1], direction[0])) + 180
        for share in (0.5, 0.25, 0.75, 0.08, 0.92):
            at = a + direction * (w / 2 + (long - w) * share)
            f = foot(at, turn, w, d)
            shrunk = f + (f.mean(0) - f) * 0.04
            if inside(shrunk, [line]).all() and not any(crossing(f, t) for t in blocked):
                return at, turn
    return None


def amid(region, w, d, taken, doors, thick):
    """Returns (position, rotation) as close to the room's middle as possible, with room for chairs, and away
    from doors and other furniture."""
    line = max(region, key=lambda a: area([a]))
    x0, y0, x1, y1 = box([line])
    blocked = [*taken, *[loop for door in doors for loop in offset(door, 3)]]
    best = None
    for turn in (0, 90):
        for x in np.linspace(x0, x1, 13)[1:-1]:
            for y in np.linspace(y0, y1, 13)[1:-1]:
                # The piece is centered on this point, so its back is half its depth away.
                at = np.array([x, y]) + (np.array([0, d / 2]) if turn == 0 else np.array([-d / 2, 0]))
                around = foot(at, turn, w, d)
                around = (x, y) + (around - (x, y)) * (
                    1 + 0.7 * d / np.array([w, d] if turn == 0 else [d, w])
                )
                if inside(around, [line]).all() and not any(crossing(around, t) for t in blocked):
                    off = np.hypot(x - (x0 + x1) / 2, y - (y0 + y1) / 2)
                    best = min(best or (off, at, turn), (off, at, turn), key=lambda b: b[0])
    return best and best[1:]


def crossing(a, b):
    for p in (a, b):
        for i in range(len(p)):
            n = p[(i + 1) % len(p)] - p[i]
            n = np.array([n[1], -n[0]])
            if (b @ n).min() >= (a @ n).max() - 1e-6 or (a @ n).min() >= (b @ n).max() - 1e-6:
                return False
    return True
