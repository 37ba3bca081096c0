"""Shows a room after its remodel. The owner's AI has made the plan from a photo of the room."""

import os

import bpy
import numpy as np
from commands import files as write
from kit.body import joined
from kit.cake import cake
from kit.outline import rect
from kit.place import moved, turned
from kit.solid import slab
from kit.work import diff, move
from mathutils import Matrix
from scene import colors, parts, surface

from .shared import furniture, pictures
from .shared.answer import form_values, file_entry, only_files

FLOORS = {
    # color, width and length of a board or tile in mm (0: none)
    'wood': ('#b98d62', 180, 1500),
    'laminate': ('#c4a27c', 190, 1300),
    'vinyl': ('#b7a48c', 180, 1200),
    'tile': ('#d8d3ca', 450, 450),
    'stone': ('#b5aea3', 600, 600),
    'marble': ('#ecebe7', 800, 800),
    'carpet': ('#cfc6b8', 0, 0),
    'concrete': ('#a9a8a5', 0, 0),
}
COUNTERS = {
    'quartz': '#f1efea',
    'marble': '#efeeeb',
    'granite': '#5a5a5c',
    'butcher': '#b9834e',
    'concrete': '#9d9c99',
    'laminate': '#d9cfbd',
}
FINISHES = {
    'black': '#1f1f22',
    'brass': '#b8913a',
    'chrome': '#cfd3d8',
    'nickel': '#b3b1ab',
    'gold': '#c9a24a',
    'steel': '#9da2a8',
}
STYLES = {
    # walls, main color of the furniture, wood, handles, accents
    'modern': ('#f3f1ec', '#e9e6df', '#b48a64', '#3a3d40', '#c99a2e'),
    'farmhouse': ('#f4efe4', '#f6f2e9', '#a3764b', '#2b2b2e', '#7f93a0'),
    'scandinavian': ('#f6f5f1', '#eeece6', '#d2b48f', '#8b9096', '#a9c3cf'),
    'industrial': ('#d4cec6', '#6b6661', '#7a5337', '#1f1f22', '#a0522d'),
    'luxury': ('#efe9df', '#3f4a54', '#5b4030', '#c9a24a', '#c9a24a'),
    'coastal': ('#f1f4f3', '#f7f7f3', '#cdb38c', '#b3b1ab', '#7fa8bd'),
    'traditional': ('#f0e6d4', '#e9dfcb', '#7a4a2b', '#b8913a', '#6b1f2a'),
}
ROOMS = {
    'kitchen': (4.2, 3.6),
    'bathroom': (2.8, 2.4),
    'bedroom': (4.2, 3.8),
    'living': (5.4, 4.4),
    'office': (3.6, 3.2),
    'other': (4.5, 4.0),
}
USUAL = {
    'kitchen': ('base_cabinets', 'wall_cabinets', 'sink', 'fridge', 'island', 'pendant_lights'),
    'bathroom': ('vanity', 'mirror', 'toilet', 'shower'),
    'bedroom': ('bed', 'nightstand', 'wardrobe', 'rug'),
    'living': ('sofa', 'tv_console', 'tv', 'coffee_table', 'rug', 'plant'),
    'office': ('desk', 'shelves', 'armchair', 'plant'),
    'other': ('sofa', 'rug', 'plant', 'shelves'),
}
CENTER = ('island', 'dining_table', 'coffee_table', 'rug', 'pendant_lights')
# A rug or coffee table without a position goes to the sofa or the bed. The number is the distance from the
# front of the sofa or bed to the middle of the rug or table, in mm.
BEFORE = {'sofa': {'rug': 500, 'coffee_table': 750}, 'bed': {'rug': -500}}
HANGING = ('wall_cabinets', 'hood', 'backsplash', 'mirror', 'tv', 'wall_art', 'curtains')
ON_COUNTER = ('sink', 'cooktop')
BUILT_IN = ('range', 'fridge', 'dishwasher', 'tall_cabinet')
TURN = {'north': 0, 'west': 90, 'south': 180, 'east': -90}
THICK = 120.0
SHINE = {
    'glass': 'clear',
    'mirror': 'metal',
    'metal': 'silk',
    'handle': 'silk',
    'counter': 'silk',
    'water': 'shiny',
    'screen': 'shiny',
}


def run(params, out, say):
    p = form_values(params)
    plan = p.plan
    style = STYLES.get(plan.get('style') or p.style, STYLES['modern'])
    room = size_of(p, plan)
    say('Building the room')
    walls = shell(plan, room, style, p.budget)
    say('Furnishing it')
    items = plan.get('items') or [{'type': t} for t in USUAL[plan['room'].get('type', 'other')]]
    inside = furnished(items, plan, room, style, p.budget)
    shown = {}
    for name, some in walls.items():
        shown[name] = built([b.named(f'{name} {b.name}') for b in some])
    things = built(inside)
    files = []
    shots = [
        ('From the door', ('south',), inner_view),
        ('The whole room', ('south', 'ceiling'), (0, 38)),
        ('From the corner', ('south', 'east', 'ceiling'), (38, 30)),
    ]
    for i, (label, hidden, view) in enumerate(shots, 1):
        say(f'Taking photo {i} of {len(shots)}')
        path = os.path.join(out, f'remodel {i}.png')
        chosen = [part for name, some in shown.items() if name not in hidden for part in some] + things
        photo(chosen, path, view, room, shown['ceiling'])
        files.append(file_entry(path, label))
    for part in shown['ceiling']:
        parts.remove(part)
    say('Saving the 3D room')
    glb = os.path.join(out, 'room.glb')
    write.glb(glb)
    files.append(file_entry(glb, '3D room to walk around in'))
    text = plan.get('summary') or 'Your room after the remodel.'
    kind = {'living': 'Living room', 'office': 'Home office', 'other': 'Room'}.get(
        plan['room'].get('type'), plan['room'].get('type', 'room').capitalize()
    )
    size = f' The room is {room[0] / 1000:.1f} × {room[1] / 1000:.1f} m, {room[2] / 1000:.1f} m high.'
    return only_files(f'{kind} remodel', text + size, files, files[0]['path'])


def called(name):
    """Returns the name for the owner: 'Countertop' for 'counter 6', 'South wall' for 'south Wall'."""
    role = name.split()[0]
    return furniture.NAMES.get(role) or ' '.join(dict.fromkeys(name.lower().split())).capitalize()


def built(bodies):
    """Converts the bodies to parts with matching materials."""
    made = []
    for b in bodies:
        # Window panes glow, because there is daylight behind them.
        finish = (
            'glow'
            if b.name.endswith('Glass')
            else next((f for role, f in SHINE.items() if b.name.startswith(role)), 'matte')
        )
        made.append(parts.make(called(b.name), *surface.from_bodies([b]), finish=finish))
    return made


def size_of(p, plan):
    """Returns the room's size in mm. What the owner has typed counts first, then what the AI saw in the
    photo, then the usual size."""
    r = plan['room']
    usual = (*ROOMS.get(r.get('type'), ROOMS['other']), 2.6)
    typed = (p.length_m, p.width_m, p.height_m)
    seen = (r.get('length_m'), r.get('width_m'), r.get('height_m'))
    least = (1.5, 1.4, 2.2)
    return [1000 * max(low, a or b or c) for a, b, c, low in zip(typed, seen, usual, least)]


def shell(plan, room, style, budget):
    """Returns {name: bodies} for the floor, the ceiling, and the four walls with their openings."""
    long, wide, high = room
    paint = plan.get('walls', {}).get('color') or style[0]
    accent = plan.get('walls', {}).get('accent_wall')
    out = {
        'floor': floor(plan, long, wide),
        'ceiling': [
            slab(
                'Ceiling',
                (plan.get('ceiling') or {}).get('color') or '#fbfaf7',
                rect(long, wide),
                high,
                high + 20,
            ).moved(long / 2, wide / 2)
        ],
    }
    for name in ('north', 'east', 'south', 'west'):
        length = long if name in ('north', 'south') else wide
        tint = plan['walls']['accent_color'] if accent == name else paint
        out[name] = wall(
            name, length, room, [o for o in plan.get('openings', []) if o['wall'] == name], tint, budget
        )
    return out


def against(bodies, name, room, offset=0.0):
    """Moves bodies to this wall. They were drawn with their back at y = 0 and with x from the wall's left
    end."""
    long, wide, _ = room
    at = {'north': (0, wide), 'south': (long, 0), 'west': (0, 0), 'east': (long, wide)}[name]
    return moved(turned(moved(bodies, offset), 'z', TURN[name]), *at)


def wall(name, length, room, openings, tint, budget):
    """Returns a wall with its openings. It is drawn as seen from inside, with x from its left end."""
    high = room[2]
    # The north and the south wall fill the corners.
    face = move(rect(length + (2 * THICK if name in ('north', 'south') else 0), high), length / 2, high / 2)
    holes, frames, panes = [], [], []
    for o in openings:
        w = min(o['width_m'] * 1000, length - 100)
        h = min(o['height_m'] * 1000, high - 60)
        x = min(o['offset_m'] * 1000, length - w - 40) + w / 2
        z = min(o.get('sill_m', 0) * 1000, high - h - 40)
        hole = move(rect(w, h), x, z + h / 2)
        holes.append(hole)
        outer = move(
            rect(w + 110, h + (110 if o['type'] == 'window' else 55)),
            x,
            z + h / 2 + (0 if o['type'] == 'window' else 27),
        )
        frames.append(diff(outer, hole))
        if o['type'] == 'window':
            bars = diff(
                hole, *[move(rect((w - 90) / 2, h - 60), x + s * (w - 30) / 4, z + h / 2) for s in (-1, 1)]
            )
            frames.append(bars)
            panes.append(hole)
        else:
            panels = diff(hole, *[move(rect(w - 220, h * 0.36), x, z + h * v) for v in (0.28, 0.72)])
            panes.append(('door', hole, panels))
    skirt = (
        [move(rect(length, 90), length / 2, 45)]
        if budget != 'budget'
        else [move(rect(length, 50), length / 2, 25)]
    )
    if holes:
        skirt = diff(skirt, *holes)
        face = diff(face, *holes)
    layers = [(face, -THICK, 0, 'Wall'), (skirt, 0, 14, 'Trim')]
    layers += [(f, -20, 22, 'Trim') for f in frames]
    tints = {'Wall': tint, 'Trim': '#fbfaf7', 'Glass': '#d6ebf7', 'Door': '#efe9dd', 'Panels': '#e4dccd'}
    for pane in panes:
        if isinstance(pane, tuple):
            layers += [(pane[1], -50, -20, 'Door'), (pane[2], -20, -10, 'Panels')]
        else:
            layers.append((pane, -60, -50, 'Glass'))
    # The wall is drawn flat with its front up. Upright, its front faces -y, which is into the room for the
    # north wall.
    made = turned(cake(layers, tints), 'x', 90)
    return against(made, name, room)


def floor(plan, long, wide):
    wanted = plan.get('floor', {})
    tint, w, l = FLOORS.get(wanted.get('material'), FLOORS['wood'])
    tint = wanted.get('color') or tint
    if wanted.get('size_cm') and w:
        k = wanted['size_cm'] * 10 / w
        w, l = w * k, l * (k if l == w else 1)
    ground = move(rect(long + 2 * THICK, wide + 2 * THICK), long / 2, wide / 2)
    out = [slab('Floor', shade(tint, 0.72) if w else tint, ground, -60, -4 if w else 0)]
    if not w:
        return out
    rng = np.random.default_rng(4)
    boards = {0: [], 1: [], 2: []}
    rows = int(np.ceil(wide / w))
    for r in range(rows):
        x = -rng.uniform(0, l) if l != w else 0
        while x < long:
            a, b = max(x + 2, 0), min(x + l - 2, long)
            y0, y1 = r * w + 2, min((r + 1) * w - 2, wide)
            if b - a > 20 and y1 - y0 > 10:
                boards[int(rng.integers(3))].append((a, y0, b, y1))
            x += l
    for i, group in boards.items():
        if group:
            region = [np.array([(a, c), (b, c), (b, d), (a, d)]) for a, c, b, d in group]
            out.append(slab(f'Boards {i}', shade(tint, 0.94 + 0.06 * i), region, -5, 0))
    return out


def shade(color, k):
    return '#' + ''.join(f'{min(255, round(int(color[i : i + 2], 16) * k)):02x}' for i in (1, 3, 5))


def furnished(items, plan, room, style, budget):
    """Places all items. An item with a position keeps it, and others get a free stretch of wall."""
    long, wide, high = room
    doors = {
        name: [
            (o['offset_m'] * 1000 - 60, (o['offset_m'] + o['width_m']) * 1000 + 60)
            for o in plan.get('openings', [])
            if o['wall'] == name and o['type'] == 'door'
        ]
        for name in TURN
    }
    taken = {name: list(doors[name]) for name in TURN}
    over = {name: [] for name in TURN}
    runs, out, middle, front = {}, [], [], {}
    length = {name: long if name in ('north', 'south') else wide for name in TURN}
    row = []
    for item in items:
        kind = item['type']
        w, d = furniture.SIZES[kind]
        if item.get('length_m') and kind not in ('toilet', 'plant', 'floor_lamp', 'dishwasher'):
            # Cabinets may be narrower than other items, because a narrow one can fill the end of a row.
            least = 0.15 if kind.endswith('cabinets') else 0.4
            w = float(np.clip(item['length_m'] * 1000, least * w, 3.5 * w))
        row.append([item, kind, w, d])
    # Cabinets come first, because sinks and stoves go into them. Items with a position come before those
    # without.
    order = lambda r: (r[1] != 'base_cabinets', r[1] in ON_COUNTER, 'offset_m' not in r[0], -r[2])
    for item, kind, w, d in sorted(row, key=order):
        tints = coloring(item, kind, plan, style)
        place = item.get('wall')
        if place == 'center' or (place is None and kind in CENTER):
            middle.append((item, kind, w, d, tints))
            continue
        walls = [place] if place else ['north', 'west', 'east', 'south']
        if kind in ON_COUNTER and runs:
            walls = [n for n in walls if n in runs] or list(runs)
        if kind == 'hood':
            walls = (
                [n for n in walls if n in over and any(k == 'range' for *_, k in over[n])]
                or [n for n in TURN if any(k == 'range' for *_, k in over[n])]
                or walls
            )
        spot = None
        for name in walls + [n for n in TURN if n not in walls]:
            w = min(w, length[name] - 20)
            blocked = taken[name] if kind not in HANGING and kind not in ON_COUNTER else []
            if kind in BUILT_IN and name in runs:
                blocked = [b for b in taken[name] if b not in [r[:2] for r in runs[name]]]
            wished = item.get('offset_m')
            if kind == 'hood' and wished is None:
                wished = next((a / 1000 for a, _, k in over[name] if k == 'range'), None)
            if kind == 'backsplash' and name in runs:
                wished, w = runs[name][0][0] / 1000, runs[name][0][1] - runs[name][0][0]
            if kind in ON_COUNTER and wished is None and name in runs:
                a, b, _ = runs[name][0]
                wished = ((a + b - w) / 2) / 1000 + (0.9 if kind == 'cooktop' and b - a > 2600 else 0)
            spot = stretch(blocked, length[name], w, None if wished is None else wished * 1000)
            if spot is not None:
                break
        if spot is None:
            continue
        over[name].append((spot, spot + w, kind))
        if kind == 'base_cabinets':
            runs.setdefault(name, []).append((spot, spot + w, (item, d, tints)))
            taken[name].append((spot, spot + w))
            continue
        if kind not in HANGING and kind not in ON_COUNTER:
            taken[name].append((spot, spot + w))
        if kind in BEFORE:
            front.setdefault(kind, (name, spot + w / 2, d))
        # If a table stands at a wall, the chairs behind it would be in the wall, so they are left out.
        rows = [
            row
            for row in furniture.rows(kind, w, d, item.get('style', 'slab'), item.get('count', 0))
            if row[1] <= 0
        ]
        if kind == 'backsplash':
            rows = around_windows(rows, plan, name, spot + w / 2)
        out += against(furniture.bodies(rows, tints), name, room, spot + w / 2)
    for name, some in runs.items():
        for a, b, (item, d, tints) in some:
            gaps = sorted((s, e) for s, e, k in over[name] if k in BUILT_IN and s < b and e > a)
            for s, e in left((a, b), gaps):
                if e - s > 150:
                    made = furniture.bodies(
                        furniture.rows('base_cabinets', e - s, d, item.get('style', 'slab')), tints
                    )
                    out += against(made, name, room, (s + e) / 2)
    out += in_the_middle(middle, room, front)
    if budget == 'high':
        lamp = furniture.bodies(furniture.rows('wall_art', 900, 30), coloring({}, 'wall_art', plan, style))
        if not any(k == 'wall_art' for n in over for *_, k in over[n]) and not over['east']:
            out += against(lamp, 'east', room, wide / 2)
    return merged(out)


def around_windows(rows, plan, name, middle):
    """Cuts the tiles off at the frames of the wall's windows."""
    for o in plan.get('openings', []):
        if o['wall'] != name or o['type'] != 'window':
            continue
        a, b = o['offset_m'] * 1000 - middle - 55, (o['offset_m'] + o['width_m']) * 1000 - middle + 55
        low = o.get('sill_m', 0) * 1000 - 55
        high = low + o['height_m'] * 1000 + 110
        cut = []
        for x, y, z, w, d, h, r, role in rows:
            x0, x1, z1 = x - w / 2, x + w / 2, z + h
            if x1 <= a or x0 >= b or z1 <= low or z >= high:
                cut.append((x, y, z, w, d, h, r, role))
                continue
            across = max(x0, a), min(x1, b)
            for s, e, bottom, top in (
                (x0, a, z, z1),
                (b, x1, z, z1),
                (*across, z, low),
                (*across, high, z1),
            ):
                if e - s > 1 and top - bottom > 1:
                    cut.append(((s + e) / 2, y, bottom, e - s, d, top - bottom, r, role))
        rows = cut
    return rows


def left(run_, gaps):
    a, b = run_
    for s, e in gaps:
        if s > a:
            yield a, s
        a = max(a, e)
    if b > a:
        yield a, b


def stretch(blocked, length, w, wished):
    """Returns where an item of width `w` has room on a wall, as close as possible to `wished`. Returns None
    if there is no room."""
    free = lambda a: a >= -1 and a + w <= length + 1 and all(a + w <= s + 1 or a >= e - 1 for s, e in blocked)
    spots = [
        a
        for a in (0.0, (length - w) / 2, length - w, *[e for _, e in blocked], *[s - w for s, _ in blocked])
        if free(a)
    ]
    if wished is not None:
        wished = min(max(wished, 0), length - w)
        if free(wished):
            return wished
        return min(spots, key=lambda a: abs(a - wished), default=None)
    return spots[0] if spots else None


def coloring(item, kind, plan, style):
    top = plan.get('countertop', {})
    main = {'sofa': style[4], 'armchair': style[4], 'rug': style[4], 'bed': style[4], 'tv': '#16181d'}.get(
        kind, style[1]
    )
    out = {
        'main': item.get('color') or main,
        'wood': style[2],
        'handle': FINISHES.get(item.get('finish'), style[3]),
        'art': style[4],
        'counter': top.get('color') or COUNTERS.get(top.get('material'), COUNTERS['quartz']),
    }
    if item.get('color') and kind in ('fridge', 'range', 'dishwasher', 'hood'):
        out['metal'] = item['color']
    if item.get('color') and kind in (
        'dining_table',
        'coffee_table',
        'desk',
        'tv_console',
        'bathtub',
        'toilet',
        'plant',
    ):
        out[{'bathtub': 'white', 'toilet': 'white', 'plant': 'green'}.get(kind, 'wood')] = item['color']
    return out


def in_the_middle(items, room, front):
    """Places items that don't stand at a wall. The first large one goes to the middle, and others go around
    it. Rugs lie below them, and lamps hang above them."""
    long, wide, _ = room
    at = np.array([long / 2, wide * 0.44])
    out, used = [], 0
    around_ = [(-0.27, -0.1), (0.27, -0.1), (-0.27, 0.16), (0.27, 0.16), (0, -0.28)]
    for item, kind, w, d, tints in sorted(items, key=lambda f: -f[2] * f[3]):
        w, d = min(w, long * 0.6), min(d, wide * 0.5)
        place, turn = at.copy(), 0
        to = next((anchor for anchor in BEFORE if anchor in front and kind in BEFORE[anchor]), None)
        if to:
            name, along, deep = front[to]
            off = deep + BEFORE[to][kind]
            turn = TURN[name]
            place = np.array(
                {
                    'north': (along, wide - off),
                    'south': (long - along, off),
                    'west': (off, along),
                    'east': (long - off, wide - along),
                }[name]
            )
        elif kind not in ('rug', 'pendant_lights'):
            if used:
                dx, dy = around_[(used - 1) % len(around_)]
                place = at + (dx * long, dy * wide)
            used += 1
        made = furniture.bodies(
            furniture.rows(kind, w, d, item.get('style', 'slab'), item.get('count', 0)), tints
        )
        out += moved(turned(moved(made, 0, d / 2), 'z', turn), *place)
    return out


def merged(bodies):
    """Joins bodies with the same role and color, because a room has hundreds of bodies."""
    groups = {}
    for b in bodies:
        groups.setdefault((b.name, b.color), []).append(b)
    return [joined(f'{name} {i}', color, group) for i, ((name, color), group) in enumerate(groups.items(), 1)]


def inner_view(studio, room):
    """Puts the camera into the doorway at eye height, with a lens that shows the whole room."""
    long = room[0]
    camera = studio.scene.camera
    camera.data.lens = 19
    camera.data.clip_start = 10
    camera.matrix_basis = (
        Matrix.Translation((long * 0.56, -250, 1480))
        @ Matrix.Rotation(np.radians(5), 4, 'Z')
        @ Matrix.Rotation(np.radians(86.5), 4, 'X')
    )


def photo(chosen, path, view, room, ceiling):
    for part in ceiling:
        # The ceiling is visible, but it lets the light through.
        part.visible_shadow = part.visible_diffuse = part.visible_glossy = False

    def light(studio):
        if callable(view):
            view(studio, room)
        lamp = bpy.data.lights.new('light room', 'AREA')
        lamp.size, lamp.energy, lamp.color = room[0] * 0.9, 1.5 * room[0] * room[1], colors.linear('#fff3e2')
        o = studio.add('light room', lamp)
        o.matrix_basis = Matrix.Translation((room[0] / 2, room[1] / 2, room[2] * 1.5))

    angle = (0, 12) if callable(view) else view
    pictures.of_parts(chosen, path, 'scenes', view=angle, wide=1600, high=1100, samples=72, lights=light)
