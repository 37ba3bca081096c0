"""Arranges many copies of models on as few plates as possible."""

import json
import os
import re
import struct

import bpy
import numpy as np
from kit.cake import cake
from kit.outline import rect
from scene import colors, fitting, importing, parts, solid, stl, surface
from wire import Refused

from .shared import joints, pictures, threemf
from .shared.answer import form_values, count as counted, file_entry, model
from .shared.beds import bed_size

COLORS = ('#3f76b5', '#f0a83a', '#4f9d69', '#c65a4a', '#8a6bc0', '#4aa3a8')
MOST_FACES = 12_000_000
MOST_THINGS = 500
VIEW = (14, 50)


def run(params, out, say):
    p = form_values(params)
    bed = bed_size(p)
    say('Reading the models')
    models, shapes = [], []
    for m in p.models:
        shape = read(m)
        fits = fitting.fits(joints.box(shape), bed)
        for row, piece in [(m, shape)] if fits else pieces_of(m, shape, bed, p.split, say):
            models.append(row)
            shapes.append(piece)
    # If a model has a colored file or a color of its own, it keeps it, and each plate is also saved as a 3MF.
    tinted = [m.get('colored') or m.get('hex') for m in models]
    palette = []
    known = {}
    # This maker has no color to choose, so the flag is only set for the plates of an order. Its buyer has seen all
    # pieces in their colors, so these count, even if nobody has chosen them.
    sold = params.get('color_chosen', False)
    looks = (
        [in_colors(m, shape, palette, known, sold) for m, shape in zip(models, shapes)] if any(tinted) else []
    )
    copies = [
        (i, shapes[i].points[:, :2].max(0)) for i, m in enumerate(models) for _ in range(int(m['count']))
    ]
    if sum(len(shapes[i].sizes) for i, _ in copies) > MOST_FACES:
        return {
            'ok': False,
            'too_much': True,
            'error': 'So many copies of such detailed models are too much for one job. Take fewer copies, or simplify the models first.',
        }
    # The 3D Workshop shows the chosen colors. If there are none, its colors tell the models apart.
    for i, shape in enumerate(shapes):
        shape.colors[:] = i % len(COLORS)
        if palette:
            look = [surface.from_triangles(s.points, s.triangles()[0], slots) for _, s, slots in looks[i]]
            solid.recolored(shape, surface.merged(look))
    say('Filling the plates')
    # There is always a tiny gap, because pieces that touch would print as one.
    plates = packed(copies, bed, max(p.spacing, 0.03), p.rotate)
    files, prints = [], []
    for n, plate in enumerate(plates, 1):
        say(f'Writing plate {n} of {len(plates)}')
        copied = [placed(shapes[i], x, y, turn) for i, x, y, turn in plate]
        # Centers all pieces together on the print bed.
        whole = surface.merged(copied)
        low, high = whole.points.min(0), whole.points.max(0)
        shift = np.array([*(np.array(bed[:2]) - low[:2] - high[:2]) / 2, 0])
        whole.points = whole.points + shift
        path = os.path.join(out, f'plate_{n}.stl')
        needs = sorted({need for i, *_ in plate for need in stl.needs(models[i]['stl'])})
        stl.save(path, whole, needs)
        files.append(file_entry(path, f'Plate {n}: {counted(len(plate), "piece")}', 'stl'))
        prints.append({'stl': path})
        if len(palette) > 1:
            path = os.path.join(out, f'plate_{n}.3mf')
            things = [
                (
                    models[i]['name'],
                    [
                        (
                            name,
                            placed(s, x, y, turn, shapes[i].points[:, 1].max()).points,
                            s.triangles()[0],
                            slots,
                        )
                        for name, s, slots in looks[i]
                    ],
                )
                for i, x, y, turn in plate
            ]
            threemf.save_things(path, things, palette, (bed[0] / 2, bed[1] / 2))
            files.append(file_entry(path, f'Plate {n} in its colors'))
            prints[-1]['threemf'] = path
        # In the 3D Workshop, the middle of the first plate is at (0, 0).
        whole.points = whole.points + ((n - 1) * (bed[0] + 25) - bed[0] / 2, -bed[1] / 2, 0)
        used, whole.colors = np.unique(whole.colors, return_inverse=True)
        whole.colors = whole.colors.astype(np.int32)
        needs = [need for need in needs if need != stl.HOLD]
        parts.make(f'Plate {n}', whole, [(palette or COLORS)[c] for c in used], needs=needs, plate=n)
    total = len(copies)
    text = f'{counted(total, "piece")} on {counted(len(plates), "plate")}, {p.spacing:g} mm apart. Print one copy first to check it.'
    return model(
        out,
        None,
        f'{counted(total, "piece")} on {counted(len(plates), "plate")}',
        text,
        say,
        files=files,
        plates=prints,
        look='tools',
        colored=False,
        size=False,
        shot={'view': VIEW, 'lights': sheets(len(plates), bed)},
    )


def sheets(count, bed):
    """Adds the print beds to the picture."""

    def add(studio):
        shown = min(count, 6)
        far = (shown * bed[0] + (shown - 1) * 25, bed[1])
        corners = [(x - bed[0] / 2, y - bed[1] / 2, 0) for x in (0, far[0]) for y in (0, far[1])]
        studio.frame(np.concatenate([studio.points, np.array(corners, float)]))
        studio.aim(VIEW, studio.scene.render.resolution_x, studio.scene.render.resolution_y)
        for n in range(shown):
            body = cake([(rect(bed[0], bed[1], 8), -2.5, -0.05, 'Bed')], {'Bed': '#4b4f5a'})[0].moved(
                n * (bed[0] + 25), 0
            )
            part = pictures.shown(body)
            mesh = part.data.copy()
            parts.remove(part)
            studio.add('sheet', mesh)

    return add


def read(row):
    """Returns the model with its lowest corner at (0, 0, 0)."""
    imported = importing.parts_of(row['stl'], 'stl', row['name'] or 'Model')
    shape = surface.merged([parts.shape(part, True) for part in imported])
    for part in imported:
        parts.remove(part)
    shape.colors[:] = 0
    return in_corner(shape)


def in_corner(shape):
    shape.points = shape.points - shape.points.min(0)
    return shape


def pieces_of(row, shape, bed, split, say):
    """Splits a model that is too big for the printer into its loose pieces. If one of them is still too big,
    it is cut, and the pieces get pegs."""
    things = fitting.loose(shape, MOST_THINGS)
    large = [thing for thing in things if not fitting.fits(joints.box(thing), bed)]
    if not large:
        return [({**row, 'within': joints.box(thing)}, in_corner(thing)) for thing in things]
    if not split:
        size = np.ptp(large[0].points, axis=0)
        which = 'A part of ' if len(things) > 1 else ''
        raise Refused(
            f'{which}"{row["name"]}" is {size[0]:.0f} × {size[1]:.0f} × {size[2]:.0f} mm: too big for that printer. '
            'Pick a larger one, or turn on "Cut what is too big for it".'
        )
    join = joints.Joining('pegs')
    # A cut piece has no colored file.
    return [
        ({**row, 'colored': None}, in_corner(piece))
        for thing, places in joints.planned([shape], bed, join.room())
        for piece in joints.divided(thing, places, join, say, bed)
    ]


def in_colors(row, shape, palette, known, sold):
    """Returns the model's parts as (name, Surface, filament of each triangle), in the same position as from
    `read`. `known`: the files that were already read. `sold`: the plate is for an order."""
    path = row.get('colored')
    if not path:
        color = row.get('hex') or own_color(row['stl'], sold)
        if color and color not in palette:
            palette.append(color)
        # If nobody has chosen a color, any filament that is used anyway is fine.
        slot = palette.index(color) if color else 0
        return [(row['name'], shape, np.full(len(shape.triangles()[0]), slot))]
    if path not in known:
        imported = importing.parts_of(path, os.path.splitext(path)[1][1:].lower(), row['name'] or 'Model')
        rows, found = threemf.of_parts(imported)
        palette += [c for c in found if c not in palette]
        numbers = np.array([palette.index(c) for c in found])
        low = np.min([p.min(0) for _, p, _, _ in rows], 0)
        known[path] = [(name, p - low, t, numbers[slots]) for name, p, t, slots in rows]
        for part in imported:
            parts.remove(part)
    if 'within' not in row:
        return [(name, surface.from_triangles(p, t), slots) for name, p, t, slots in known[path]]
    low, high = row['within']
    out = []
    for name, p, t, slots in known[path]:
        # The bounding boxes of loose pieces don't overlap, so the first corner shows to which piece a
        # triangle belongs.
        is_own = ((p[t[:, 0]] > low - 0.05) & (p[t[:, 0]] < high + 0.05)).all(1)
        if is_own.any():
            out.append((name, surface.from_triangles(p - low, t).faces_kept(is_own), slots[is_own]))
    return out


def own_color(path, sold):
    """Returns the color of a model with a single color, or None if nobody has chosen it. The color is read
    from the GLB next to the STL, because an STL has no colors."""
    base = os.path.splitext(path)[0]
    try:
        with open(base + '.glb', 'rb') as file:
            (length,) = struct.unpack('<I', file.read(20)[12:16])
            material = json.loads(file.read(length))['materials'][0]['pbrMetallicRoughness']
        color = colors.from_linear(material['baseColorFactor'])
        return color if color != colors.PLAIN and (sold or not as_it_came(base + '.blend')) else None
    except (OSError, ValueError, LookupError, struct.error):
        return None


def as_it_came(path):
    """Whether a project has only Library designs and pieces from the 3D Studio whose colors nobody has chosen."""
    if not os.path.isfile(path):
        return False
    with bpy.data.libraries.load(path, link=True) as (source, loaded):
        loaded.objects = source.objects
    made = [(parts.facts(o), parts.palette(o)) for o in loaded.objects if parts.KEY in o]
    for library in list(bpy.data.libraries):
        bpy.data.libraries.remove(library)
    return bool(made) and all(
        palette == f.get('any_color')
        or 'design' in f
        and palette == f.get('made', [palette])[-1]
        and not any(re.fullmatch('#[0-9a-fA-F]{6}', str(v)) for v in f['design']['params'].values())
        for f, palette in made
    )


def placed(shape, x, y, turn, deep=None):
    """`deep`: the depth of the whole model, if the shape is only a part of it."""
    m = np.eye(4)
    if turn:
        m[:2, :2] = [[0, -1], [1, 0]]
        m[0, 3] = deep or shape.points[:, 1].max()
    m[0, 3] += x
    m[1, 3] += y
    return shape.moved(m)


def packed(copies, bed, gap, turns):
    """Returns [[(model, x, y, turned)]]: a list for each plate. The largest pieces come first. Each goes to
    the tightest free rectangle on the first plate that has room."""
    order = sorted(copies, key=lambda c: (-max(c[1]), -min(c[1]), c[0]))
    best = None
    # None of the rules is always the best, so all are tried.
    for rule in (short_side, long_side, low_left):
        plates, spaces = [], []
        for i, size in order:
            w, h = size + gap
            orientations = [(w, h, 0)] + ([(h, w, 1)] if turns and abs(w - h) > 0.01 else [])
            for n in range(len(plates) + 1):
                if n == len(plates):
                    plates.append([])
                    # A piece at the edge needs no gap to the outside.
                    spaces.append([(0.0, 0.0, bed[0] + gap, bed[1] + gap)])
                fits = [
                    (rule(s, a, b), s[0], s[1], a, b, t)
                    for s in spaces[n]
                    for a, b, t in orientations
                    if a <= s[2] - s[0] + 1e-6 and b <= s[3] - s[1] + 1e-6
                ]
                if fits:
                    _, x, y, a, b, t = min(fits)
                    plates[n].append((i, x, y, t))
                    spaces[n] = left(spaces[n], (x, y, x + a, y + b))
                    break
                if not plates[n]:
                    raise Refused(
                        'One of the models only fits that printer when it is turned. Turn on "Turn pieces to fit more".'
                    )
        if (
            best is None
            or len(plates) < len(best)
            or (len(plates) == len(best) and len(plates[-1]) < len(best[-1]))
        ):
            best = plates
    return best


def short_side(s, w, h):
    return min(s[2] - s[0] - w, s[3] - s[1] - h)


def long_side(s, w, h):
    return max(s[2] - s[0] - w, s[3] - s[1] - h)


def low_left(s, _, h):
    return s[1] + h


def left(spaces, taken):
    """Returns the largest free rectangles after `taken` is used. They may overlap."""
    x0, y0, x1, y1 = taken
    out = []
    for a, b, c, d in spaces:
        if x0 >= c - 1e-9 or x1 <= a + 1e-9 or y0 >= d - 1e-9 or y1 <= b + 1e-9:
            out.append((a, b, c, d))
            continue
        out += [
            r
            for r in ((a, b, x0, d), (x1, b, c, d), (a, b, c, y0), (a, y1, c, d))
            if r[2] - r[0] > 1 and r[3] - r[1] > 1
        ]
    keep = []
    for i, r in enumerate(out):
        inside = any(
            j != i and o[0] <= r[0] and o[1] <= r[1] and o[2] >= r[2] and o[3] >= r[3] and (o != r or j < i)
            for j, o in enumerate(out)
        )
        if not inside:
            keep.append(r)
    return keep
