"""Resizes a helmet so that it fits a head with foam, and cuts it for the printer."""

import re
import unicodedata

import numpy as np
from mathutils import Vector
from scene import laid, parts
from scene.rays import Rays
from wire import Refused

from .shared import blocks, joints, pieces
from .shared.answer import form_values, model, parted
from .shared.beds import bed_size
from .shared.inspect import tree_of, walls

SIDES = {
    'x-': (-1, 0, 0),
    'x+': (1, 0, 0),
    'y-': (0, -1, 0),
    'y+': (0, 1, 0),
    'z-': (0, 0, -1),
    'z+': (0, 0, 1),
}
EASE = {'snug': 1.5, 'normal': 4.0, 'loose': 8.0}
"""Air on each side of the head, in mm"""
SOLID = "That model isn't hollow, so no head fits in. Pick a helmet, or hollow it out with Fix model first."
JOINS = {'magnets': 'magnets', 'pegs': 'pegs', 'both': 'pegs_magnets', 'none': 'none'}


def run(params, out, say):
    p = form_values(params)
    chosen = parts.model()
    if not chosen:
        raise Refused("There's nothing printable in that model.")
    name = params.get('model_name') or 'Helmet'
    say('Measuring the helmet')
    shell, *others = worn(chosen)
    shape, palette = pieces.whole(shell)
    beside = []
    for thing in others:
        body, palette = pieces.whole(thing, palette)
        beside.append(body)
    middle = heart(shape)
    for body in (shape, *beside):
        body.points = body.points - middle
    turn = upright(shape, p)
    shape, *beside = (body.moved(turn) for body in (shape, *beside))
    inner = measured(shape)
    head = head_of(p)
    gap = float(p.padding) + EASE[p.fit]
    sized = lambda gap: scales((head + (2 * gap, 2 * gap, gap)) / inner['room'], p.keep_look / 100)
    scale = sized(gap)
    join = joints.Joining(JOINS[p.join], 5, 0.25, p.magnet, most=8)
    notes = []
    if (
        p.split
        and join.kind != 'none'
        and joints.cuts(*np.multiply(joints.box(shape), scale), bed_size(p), join.room())
    ):
        # The blocks for the joints stand out into the helmet. Thick foam leaves enough room for them, but
        # with thin foam, the helmet has to be larger.
        wall = max(thickness(shape, p.wall_min) * scale.min(), p.wall_min)
        least = blocks.reach(join, wall) + EASE['snug']
        if least > gap:
            scale = sized(least)
            notes.append(f'It is {least - gap:.1f} mm roomier all around, so that its joints do not press.')
    # The neck opening may be slightly narrower than the head, because foam, ears and cheeks give way.
    tight = float(((head[:2] * 0.97) / (inner['neck'] * scale[:2])).max())
    if tight > 1:
        if p.if_tight == 'grow':
            scale = scale * tight
            notes.append(f'Made {tight - 1:.0%} bigger so that your head fits through the neck opening.')
        else:
            w = inner['neck'] * scale[:2]
            notes.append(
                f'Careful: the neck opening is {w[0]:.0f} × {w[1]:.0f} mm and your head {head[0]:.0f} × {head[1]:.0f} mm. '
                'It may not go through; choose "Make it bigger", or cut the back open.'
            )
    for body in (shape, *beside):
        body.points = body.points * scale
    thickened(shape, p.wall_min, notes)
    middle = (0, 0, -shape.points[:, 2].min())
    for body in (shape, *beside):
        body.points = body.points + middle
    room = inner['room'] * scale
    fits = f'Inside it is now {room[0]:.0f} × {room[1]:.0f} mm wide, for a {p.head_circ:g} {p.head_unit} head with {p.padding} mm foam.'
    cut_pieces = [shape, *beside]
    if p.split:
        low, high = shape.points.min(0), shape.points.max(0)
        places = joints.cuts(low, high, bed_size(p), join.room())
        if join.kind != 'none' and places:
            shape = blocks.thickened(shape, places, join, middle)
            notes += ['Small blocks on its inside hold the joints.'] if join.blocks else []
        cut_pieces = joints.divided(shape, places, join, say)
        for body in beside:
            cut_pieces += joints.divided(
                body, joints.cuts(*joints.box(body), bed_size(p), join.room()), join, say
            )
    for part in parts.every():
        parts.remove(part)
    made = pieces.parted(cut_pieces, name, palette)
    pins = joints.separate_pins(join, '#e0a33a')
    if pins:
        parted(pins)
    files = pieces.files(parts.printed(), out) if len(cut_pieces) > 1 else []
    if len(cut_pieces) > 1:
        notes.append(f'{len(cut_pieces)} pieces. {joints.words(join)}'.strip())
    notes.append('Print one piece first and try it on.')
    return model(
        out,
        None,
        f'{name}, fitted'[:120],
        ' '.join([fits, *notes]),
        say,
        files=files,
        look='tools',
        shot={'apart': made},
    )


def typed(text, unit):
    """Returns the typed number in mm, or None. It may be 7.5, 7,5, 7 1/2 or 7½."""
    text = re.sub('[¼-¾⅐-⅞]', lambda sign: ' ' + unicodedata.normalize('NFKC', sign[0]), text)
    found = re.search(r'(\d+(?:[.,]\d+)?)(?:[ -]+(\d+)[/⁄]([1-9]\d*))?', text)
    if not found:
        return None
    whole, above, below = found.groups()
    return (float(whole.replace(',', '.')) + (int(above) / int(below) if below else 0)) * unit


def head_of(p):
    """Returns width, length and height of the head in mm. Measures that weren't typed are estimated from the
    size around the head."""
    unit = 25.4 if p.head_unit == 'in' else 10.0
    around = p.head_circ * unit
    if not 380 <= around <= 800:
        raise Refused('Heads are 40 to 75 cm around (16 to 30 inches). Check the head size and its unit.')
    usual = around * np.array([0.272, 0.345, 0.40])
    typed_sizes = [typed(t, unit) for t in (p.head_width, p.head_length, p.head_height)]
    out = np.array([a or u for a, u in zip(typed_sizes, usual)])
    if (out < 80).any() or (out > 400).any():
        raise Refused(
            'One of the head measures looks wrong. Type it in the unit you picked, or leave it empty.'
        )
    return out


def heart(shape):
    """Returns where the head goes: the place with the most room that has walls around it. Because of horns,
    ears and snouts, this isn't always the middle of the model."""
    tree = tree_of(shape)
    directions = [
        Vector(np.subtract(direction, 1)).normalized()
        for direction in np.ndindex(3, 3, 3)
        if direction != (1, 1, 1)
    ]

    def worth(at):
        hits = [tree.ray_cast(Vector(at), direction) + (direction,) for direction in directions]
        # Ignore surfaces that the ray hits from behind, because it started inside a solid then.
        distances = sorted(hit[3] for hit in hits if hit[0] is not None and hit[1].dot(hit[4]) < 0)
        return distances[2] * len(distances) ** 2 if len(distances) > 0.5 * len(directions) else 0

    low, high = joints.box(shape)
    step = (high - low) / 10
    best = max((low + step * (np.array(cell) + 0.5) for cell in np.ndindex(10, 10, 10)), key=worth)
    for _ in range(3):
        step = step / 2
        best = max((best + step * np.subtract(cell, 1) for cell in np.ndindex(3, 3, 3)), key=worth)
    if worth(best):
        return best
    # No place has walls all around, so this may be a mask, which is open at the back. Take the middle.
    middle = (low + high) / 2
    if Rays(shape).inside(middle):
        raise Refused(SOLID)
    return middle


def seen_through(shape):
    """Returns for each side which share of a bundle of rays leaves the helmet there. The rays start where the
    head goes."""
    tree = tree_of(shape)
    free = [tree.ray_cast(Vector(), Vector(direction))[3] for direction in SIDES.values()]
    spread = np.linspace(-0.6, 0.6, 9) * min((far for far in free if far), default=0)
    out = {}
    for name, direction in SIDES.items():
        direction = np.array(direction, float)
        across = [a for a in np.eye(3) if abs(a @ direction) < 0.5]
        free = 0
        for u in spread:
            for v in spread:
                start = across[0] * u + across[1] * v
                free += tree.ray_cast(Vector(start), Vector(direction))[0] is None
        out[name] = free / 81
    return out


def worn(chosen):
    """Returns the helmet's parts, and then the parts of each separate piece, such as a visor."""
    things = [[chosen[i] for i in group] for group in laid.groups(chosen)]
    separate = [thing for thing in things if parts.facts(thing[0]).get('piece') == laid.APART]
    helmet = [part for thing in things if thing not in separate for part in thing]
    if not helmet:
        room = lambda thing: np.prod(np.subtract(*parts.bounds(thing)[::-1]))
        separate.remove(helmet := max(separate, key=room))
    return [helmet, *separate]


def upright(shape, p):
    """Returns the rotation that brings the neck opening down and the face to the front."""
    free = seen_through(shape) if 'auto' in (p.opening, p.facing) else {}
    down = p.opening
    if down == 'auto':
        # Prefers the current bottom, because most models already stand upright.
        down = max(free, key=lambda s: free[s] + (0.25 if s == 'z-' else 0))
    face = p.facing
    if face == 'auto' or face[0] == down[0]:
        sides = [s for s in SIDES if s[0] != down[0]]
        free = free or seen_through(shape)
        # If a closed visor hides the face, it is probably at the front, or at the top if the helmet lies on
        # its back.
        face = max(sides, key=lambda s: free[s] + {'y-': 0.1, 'z+': 0.05}.get(s, 0))
    z, y = -np.array(SIDES[down], float), -np.array(SIDES[face], float)
    m = np.eye(4)
    m[:3, :3] = np.stack([np.cross(y, z), y, z])
    return m


def measured(shape):
    """Returns the room inside (width, length, height) and the size of the neck opening (width, length)."""
    tree = tree_of(shape)
    low, span = shape.points[:, 2].min(), np.ptp(shape.points, axis=0)

    def free(z, direction):
        return tree.ray_cast(Vector((0, 0, z)), Vector(direction))[3]

    def across(z, direction, most=np.inf):
        a, b = free(z, direction), free(z, [-v for v in direction])
        a = a and min(a, most)
        # A ray through the visor hits nothing. Then the distance to the opposite wall counts on both sides.
        return (a or b or 0) + (b or a or 0)

    tall = (free(0, (0, 0, 1)) or span[2] / 2) - low
    heights = low + np.linspace(0.35, 0.8, 12) * tall
    wide = max(across(z, (1, 0, 0)) for z in heights)
    # Leave out the room in an animal's muzzle, because no face reaches into it.
    forehead = max(free(z, (0, -1, 0)) or 0 for z in heights[6:]) or np.inf
    long = max(across(z, (0, -1, 0), 1.1 * forehead) for z in heights)
    if wide < 0.25 * span[0] or long < 0.25 * span[1]:
        raise Refused(SOLID)
    necks = low + np.linspace(0.01, 0.3, 14) * tall
    rows = [(across(z, (1, 0, 0)), across(z, (0, 1, 0))) for z in necks]
    neck = np.array([min((r[i] for r in rows if r[i]), default=(wide, long)[i]) for i in (0, 1)])
    return {'room': np.array([wide, long, tall]), 'neck': neck}


def scales(needed, keep):
    """Returns the scale for each axis: the smallest that fits, without stretching one axis more than `keep`
    against another."""
    most = needed[:2].max()
    return np.clip(needed, most / (1 + keep), most)


def thickness(shape, otherwise):
    _, thick = walls(shape, 1500)
    real = thick[np.isfinite(thick)]
    return float(np.percentile(real, 25)) if len(real) else otherwise


def thickened(shape, least, notes):
    """Walls that are too thin grow outwards, so that the room for the head stays the same."""
    now = thickness(shape, least)
    if now >= least - 0.05:
        notes.append(f'Its walls are about {now:.1f} mm thick.')
        return
    t = shape.triangles()[0]
    p = shape.points
    n = np.zeros_like(p)
    cross = np.cross(p[t[:, 1]] - p[t[:, 0]], p[t[:, 2]] - p[t[:, 0]])
    for i in range(3):
        np.add.at(n, t[:, i], cross)
    n /= np.maximum(np.linalg.norm(n, axis=1, keepdims=True), 1e-12)
    # The outside is what faces away from the head.
    away = p / np.maximum(np.linalg.norm(p, axis=1, keepdims=True), 1e-9)
    out = np.clip((n * away).sum(1) * 3, 0, 1)
    shape.points = p + n * (out * (least - now))[:, None]
    notes.append(f'Its walls were {now:.1f} mm thick and are {least:g} mm now.')
