"""Measures a maker's files and lists where they don't keep the maker's promises."""

import glob
import hashlib
import os
import zlib

import numpy as np
from commands.scene import load
from kit.outline import rect
from kit.plane import borders
from kit.work import area, box, inter, move, offset, size
from makers import helmet_fit
from makers.shared.answer import form_values
from mathutils import Vector
from mathutils.bvhtree import BVHTree
from scene import parts, slice, solid, surface, voxels
from scene.rays import Rays

MUST = ('kind', 'title', 'summary', 'files', 'preview')


def faults(reply, job):
    out = [f'answers no {key}' for key in MUST if not reply.get(key)] if reply['kind'] == 'files' else []
    model = dict(reply.get('model', {}))
    plates = [path for plate in model.pop('plates', []) for path in plate.values()]
    found = [f['path'] for f in reply['files']] + [reply['preview'], *model.values(), *plates]
    out += [
        f'names a file that is not there: {os.path.basename(p)}'
        for p in found
        if not p or not os.path.isfile(p)
    ]
    out += [
        f'wrote outside its folder: {p}'
        for p in found
        if p and not os.path.realpath(p).startswith(os.path.realpath(job['out']))
    ]
    out += [f'a label is too long: {f["label"]}' for f in reply['files'] if len(f['label']) > 80]
    if len(reply['title']) > 120:
        out.append('its title is too long')
    if reply['kind'] == 'model':
        shape = read_stl(reply['model']['stl'])
        out += sound(shape, 'model.stl')
        if shape.points[:, 2].min() < -0.02:
            out.append(f'reaches {shape.points[:, 2].min():.2f} mm below the plate')
    promise = PROMISES.get(job['recipe'])
    return out + (promise(reply, job) if promise else [])


def sound(shape, name):
    if not len(shape.sizes):
        return [f'{name} is empty']
    out = []
    if shape.open_edges():
        out.append(f'{name} is open at {shape.open_edges()} edges')
    if shape.volume() <= 0:
        out.append(f'{name} is inside out')
    return out


def read_stl(path):
    with open(path, 'rb') as file:
        data = file.read()
    n = int.from_bytes(data[80:84], 'little')
    rows = np.frombuffer(data, [('normal', '<f4', 3), ('points', '<f4', (3, 3)), ('none', '<u2')], n, 84)
    return surface.from_triangles(
        rows['points'].reshape(-1, 3).astype(float), np.arange(n * 3).reshape(-1, 3)
    ).welded(1e-5)


def every_stl(job, pattern='*.stl'):
    return {
        os.path.basename(p): read_stl(p)
        for p in sorted(glob.glob(os.path.join(glob.escape(job['out']), pattern)))
        if not p.endswith('model.stl')
    }


def ring(reply, job):
    from makers.charm_bobble import loose
    from makers.ring_maker import inside

    asked_ = form_values(job['params'])
    wanted = inside(asked_)
    shape = read_stl(reply['model']['stl'])
    p = shape.points
    if len(loose(shape)) > 1:
        return ['comes apart']
    if asked_.kind == 'ring' and asked_.stone != 'none':
        # The stone is put in from outside, between the tips of the prongs or into the rim. Oval stones
        # measure 8 × 6 or 10 × 8 mm.
        across = 1 - 2 / asked_.stone_mm if asked_.stone == 'oval' else 1
        tips = p[p[:, 1] < p[:, 1].min() + 0.12 * asked_.stone_mm][:, [0, 2]]
        way = np.abs(tips - (tips.min(0) + tips.max(0)) / 2) / (1, across)
        room = 2 * (way.max(1) if asked_.stone == 'princess' else np.hypot(*way.T)).min()
        if room < asked_.stone_mm - 0.2:
            return [f'takes a stone of {room:.1f} mm, not {asked_.stone_mm:g}']
    if asked_.kind == 'ring' and asked_.stone != 'none' and asked_.setting == 'bezel':
        metal, x, z = Rays(shape), asked_.stone_mm / 2 + 0.4, (p[:, 2].min() + p[:, 2].max()) / 2
        near = np.sqrt((wanted / 2 + 0.5 * asked_.band_t) ** 2 - x * x)
        if not all(metal.inside((x, -y, z)) for y in np.linspace(near, wanted / 2 + asked_.band_t + 1, 12)):
            return ["its stone's rim doesn't reach the band"]
    # Measures only the band, because signets and stones move the center of the whole ring.
    far = np.hypot(p[:, 0], p[:, 1])
    real = 2 * far.min()
    if abs(real - wanted) > 0.12:
        return [f'is {real:.2f} mm wide inside instead of {wanted:.2f}']
    metal, high = tree(shape), p[far < real / 2 + 0.02, 2]
    walls = []
    for z in high.mean() + np.ptp(high) * np.array([-0.2, 0, 0.2]):
        for a in np.radians(np.arange(0.5, 360)):
            way = Vector((np.cos(a), np.sin(a), 0))
            if near := metal.ray_cast((0, 0, z), way)[0]:
                walls.append((metal.ray_cast(near + way * 1e-3, way)[0] - near).length)
    return [] if min(walls) > 0.3 else [f'is only {min(walls):.2f} mm thick behind its letters']


def fits_bed(job, shapes, turned=True):
    """Returns a fault for each shape that is larger than the printer's bed or isn't a closed solid. With
    `turned`, a shape may also be turned by 90 degrees to fit."""
    from makers.shared.beds import bed_size

    bed = np.array(bed_size(form_values(job['params'])))
    out = []
    for name, shape in shapes.items():
        size = np.ptp(shape.points, axis=0)
        if (size > bed + 0.05).any() and (not turned or (size[[1, 0, 2]] > bed + 0.05).any()):
            out.append(f'{name} is {size.round(1).tolist()} mm: too big for the printer')
        out += sound(shape, name)
    return out


def split(reply, job):
    p = job['params']
    return (fits_bed(job, every_stl(job), False) if p['mode'] == 'auto' else []) + joined(
        p['connector'], p['clearance']
    )


def helmet(reply, job):
    p = job['params']
    if not p['split']:
        return []
    points = np.concatenate([parts.shape(part, True).points for part in parts.printed()])
    # The head is an ellipsoid. Its top is 8 mm below the top of the helmet, because of the wall and some air.
    # Only points up to 45 mm above or below its center are checked.
    head = helmet_fit.head_of(form_values(p)) / 2
    away = points - (0, 0, points[:, 2].max() - 8 - head[2])
    near = (np.abs(away[:, 2]) < 45) & (np.linalg.norm(away / head, axis=1) < 1)
    return [
        *fits_bed(job, every_stl(job)),
        *joined(p['join'], 0.25),
        # If the owner chose the wrong side for the opening, no head goes in at all, so the joints don't
        # matter.
        *(['its joints press on the head'] if near.any() and p['opening'] in ('auto', 'z-') else []),
    ]


def joined(kind, play):
    """Checks the joints between neighboring pieces: assembled pieces touch only at their cut faces, and each
    joint fits and holds."""
    pieces = [parts.shape(part, True) for part in parts.printed() if parts.facts(part).get('piece')]
    boxes = [(s.points.min(0), s.points.max(0)) for s in pieces]
    out = []
    for i, a in enumerate(pieces):
        for j, b in enumerate(pieces[i + 1 :], i + 1):
            # How far the two bounding boxes overlap. Across the cut, that is hardly at all: only pegs may
            # cross it.
            shared = np.minimum(boxes[i][1], boxes[j][1]) - np.maximum(boxes[i][0], boxes[j][0])
            axis = int(shared.argmin())
            if shared[axis] < -0.05 or np.sort(shared)[1] < 12:
                continue
            way = np.eye(3)[axis] * np.sign((boxes[j][0] + boxes[j][1] - boxes[i][0] - boxes[i][1])[axis])
            fixed = tree(a)
            hits = lambda by: bool(fixed.overlap(tree(b.moved(shift(by)))))
            sides = [np.eye(3)[k] * sign for k in range(3) if k != axis for sign in (1, -1)]
            if hits(way * 0.03):
                out.append(f'pieces {i + 1} and {j + 1} do not fit together')
            elif any(hits(way * 0.03 + side * play * 0.4) for side in sides):
                out.append(f'pieces {i + 1} and {j + 1} have no play')
            elif kind == 'dovetail':
                ways = [k for k in sides if not any(hits(way * 0.03 + k * far) for far in (2, 9, 30))]
                if not ways:
                    out.append(f'pieces {i + 1} and {j + 1} do not slide together')
            elif any(hits(way * far) for far in (1, 3, 8)):
                out.append(f'pieces {i + 1} and {j + 1} can not be put together')
            elif (
                'pegs' in kind
                # Only pieces that share a cut face need a joint. Arms that were cut off next to each other
                # don't share one.
                and hits(0.07 * sum(sides[::2]) - 0.3 * way)
                and not any(hits(way * 0.03 + side * (play + 0.3)) for side in sides)
            ):
                out.append(f'pieces {i + 1} and {j + 1} are held by nothing')
    return out


def shift(by):
    m = np.eye(4)
    m[:3, 3] = by
    return m


def drained(reply, job):
    """Checks that hollowing a model adds no closed spaces, because liquid resin could not run out of them."""
    p = job['params']
    shape = read_stl(reply['model']['stl'])
    step = max(p['hole_d'] / 5, float(np.ptp(shape.points, axis=0).max()) / 400)
    if not p['hollow'] or not p['holes'] or step > p['hole_d'] / 3:
        return []
    load(job['open'])
    left = shut(shape, step) - shut(surface.merged([parts.shape(part, True) for part in parts.model()]), step)
    return [f'holds {left / 1000:.1f} ml that can not run out'] if left > 500 else []


def shut(shape, step):
    """Returns the volume of all closed spaces in mm³."""
    free = ~voxels.filled(shape, step)[0]
    air = np.zeros_like(free)
    air[0] = True
    before = 0
    while (count := air.sum()) > before:
        before = count
        for axis in range(3):
            for way in (1, -1):
                wet, open_ = (np.moveaxis(a, axis, 0)[::way] for a in (air, free))
                for i in range(1, len(wet)):
                    wet[i] |= wet[i - 1] & open_[i]
    return (free & ~air).sum() * step**3


def plates(reply, job):
    shapes = every_stl(job, 'plate_*.stl')
    wanted = sum(m['count'] for m in job['params']['models'] if m['name'] == 'Badge')
    out = fits_bed(job, shapes)
    # Counts the badges. Each is a single shell, whose length times width is about 989 mm².
    found = 0
    for shape in shapes.values():
        label = shape.shells()
        for i in range(label.max() + 1):
            p = shape.faces_kept(label == i).points
            found += abs(np.ptp(p[:, 0]) * np.ptp(p[:, 1]) - 989) < 60
    return out + ([] if found == wanted else [f'holds {found} badges instead of {wanted}'])


def stencil(reply, job):
    shape = read_stl(reply['model']['stl'])
    pieces = shape.shells().max() + 1
    if pieces > 1:
        return [f'falls into {pieces} pieces']
    held = [line for line in offset(sole(shape), -0.35) if area([line]) > 0.6]
    return [] if len(held) == 1 else ['hangs on thin bridges']


def sign(reply, job):
    p = job['params']
    shape = read_stl(reply['model']['stl'])
    if p['kind'] == 'keychain' and p['style'] == 'letters' and p['font'] != 'great-vibes':
        held = [line for line in offset(sole(shape), -0.1) if area([line]) > 1]
        return [] if len(held) == 1 else ['hangs on thin necks']
    if p['kind'] != 'cake_topper':
        return []
    pieces = shape.shells().max() + 1
    if pieces > 1:
        return [f'falls into {pieces} pieces']
    # The cake topper's letters must still be connected after everything thinner than 2.7 mm is removed. Only
    # two fonts with thick lines are checked, because nothing would be left of fine lines.
    firm = offset(sole(shape), -1.35) if job['params']['font'] in ('montserrat', 'luckiest-guy') else []
    share = max(map(area, ([line] for line in firm)), default=1) / max(area(firm), 1)
    return [] if share > 0.9 or not firm else [f'hangs on thin necks: {share:.0%} of it hold together']


def title(reply, job):
    """Checks that the upper part isn't held by a single thin neck."""
    outline = sole(next(iter(every_stl(job).values())))
    x0, y0, x1, y1 = box(outline)
    across = lambda y: size(inter(outline, move(rect(2 * (x1 - x0), 0.2), (x0 + x1) / 2, y)))[0]
    held = min(across(y) for y in np.linspace(y0 + 1, (y0 + y1) / 2, 40)) / (x1 - x0)
    return [] if held > 0.2 else [f'hangs on a neck of {held:.0%} of its width']


def sole(shape):
    """Returns the outline of the model's underside on the plate."""
    triangles, _ = shape.triangles()
    flat = (shape.points[triangles][:, :, 2] < 0.01).all(1)
    return borders(shape.points[:, :2], triangles[flat][:, ::-1], np.ones(flat.sum(), bool))


def written(reply, job):
    from makers.add_text import loose

    if job['params']['style'] != 'emboss':
        return []
    words = [parts.shape(part, True) for part in parts.printed() if parts.facts(part)['name'] == 'Text']
    rest = [parts.shape(part, True) for part in parts.printed() if parts.facts(part)['name'] != 'Text']
    held = sum(solid.overlap(body, words[0]) for body in loose(surface.merged(rest)))
    return [] if held == 1 else [f'is written on {held} bodies']


def charm(reply, job):
    from makers.charm_bobble import loose

    p = job['params']
    if p['kind'] == 'bobblehead':
        fallen = [name for name, shape in every_stl(job).items() if len(loose(shape)) > 1]
        stands = np.ptp(read_stl(reply['model']['stl']).points[:, 2]) > 0.95 * p['bobble_height']
        body = every_stl(job)['Body.stl']
        top = body.points[:, 2].max()
        end = body.points[body.points[:, 2] > top - 1e-3]
        # The head sits on a tip at the top of the body. These points go down next to the tip's axis. Where
        # they have entered the body, they must stay in it. Otherwise the tip stands on a thin neck.
        r, metal = np.ptp(end[:, 0]) / 0.7, Rays(body)
        beside = [end.mean(0) + (0.7 * r, 0, -z) for z in np.arange(0, 6 * r, 0.1)]
        level, feet = (body.points[body.points[:, 2] < share * top, 0] for share in (1e-4, 0.03))
        inner = [bool(metal.inside(at)) for at in beside]
        hangs = any(inner) and not all(inner[inner.index(True) :])
        return [
            *(f'{name} comes off in parts' for name in fallen),
            *(['its head prints on its body'] if stands else []),
            *(["its head's tip stands on a thin neck"] if hangs else []),
            *(['its body stands on one foot'] if np.ptp(level) < 0.4 * np.ptp(feet) else []),
        ]
    if p['kind'] != 'bag_charm':
        return []
    loop = next(part for part in parts.printed() if parts.facts(part)['name'] == 'Loop')
    figure = [parts.shape(part, True) for part in parts.printed() if part is not loop]
    held = any(solid.overlap(parts.shape(loop, True), shape) for shape in figure)
    return [] if held else ['its loop hangs in the air']


def lamp(reply, job):
    """Checks that a lamp has no overhangs and room for a bulb. Points close to the plate are left out: they
    belong to the floor and to the arms that hold the lamp."""
    shape = read_stl(reply['model']['stl'])
    ways, rows = shape.normals(), shape.points[shape.triangles()[0]]
    air = (rows[:, :, 2].min(1) > 4) & (ways[:, 2] < -0.9 * np.linalg.norm(ways, axis=1))
    out = ['leans out so far that its layers fall'] if air.any() else []
    if job['params']['mode'] != 'shade':
        return out
    free = 2 * np.hypot(*shape.points[shape.points[:, 2] > 4].T[:2]).min()
    out += [] if free > 69 else [f'takes neither bulb nor hand through {free:.0f} mm']
    # The lampshade's wall and the holder for the bulb must also be connected above the lowest 1.5 mm.
    bodies = sorted(solid.pieces(shape), key=lambda one: np.ptp(one.points[:, 2]))
    rest = [slice.halves(one, (0, 0, 1.5), np.array([0, 0, 1.0]))[1] for one in bodies]
    return out + ([] if len(rest) == 1 or solid.overlap(*rest[:2]) else ['hangs on its lowest layers alone'])


def night_light(reply, job):
    if job['params']['shape'] != 'nightlight':
        return []
    picture, base = (parts.shape(part, True) for part in parts.printed())
    return ['its picture and its base print as one'] if solid.boxes_meet(picture, base) else []


def charged(reply, job):
    """Checks that a charging plug has room below the phone in its stand."""
    p = job['params']
    if p['kind'] != 'phone_stand' or not p['cable_hole']:
        return []
    lean = np.radians(p['angle'])
    down, out = Vector((-np.cos(lean), -np.sin(lean), 0)), Vector((-np.sin(lean), np.cos(lean), 0))
    # The file has the stand lying on its side, as it is printed.
    stand = tree(read_stl(reply['model']['stl']))
    rest = stand.ray_cast((-99, 75, 3), (1, 0, 0))[0] + out * (p['phone_t'] / 2)
    seat, below = (stand.ray_cast((*rest[:2], z), down)[3] or 99 for z in (3, p['stand_width'] / 2))
    return [] if below - seat > 24 else [f'has only {below - seat:.0f} mm for a plug']


def land(reply, job):
    """Checks that the terrain has enough points along its straight sides. With few points, a thin wall would
    stretch across the valleys."""
    if job['params']['shape'] != 'square':
        return []
    p = read_stl(reply['model']['stl']).points
    side = p[(p[:, 0] > p[:, 0].max() - 0.01) & (p[:, 2] > job['params']['base_mm'] + 0.01)]
    return [] if len(side) > job['params']['size_mm'] / 2 else [f'has only {len(side)} points along a side']


def tree(shape, angle=0.0, up=0.0, out=0.0):
    c, s = np.cos(angle), np.sin(angle)
    p = shape.points @ np.array([[c, s, 0], [-s, c, 0], [0, 0, 1]]) + (out, 0, up)
    return BVHTree.FromPolygons(p.tolist(), shape.triangles()[0].tolist(), all_triangles=True)


def threads(reply, job):
    """Checks that two threads can be screwed together without touching, and that they hold when pulled
    without turning."""
    from makers.thread_maker import thread

    p = job['params']
    shapes = every_stl(job)
    if p['preset'] == 'jar':
        pitch, male, female = 4.0, shapes['Jar.stl'], shapes['Lid.stl']
        # The lid is printed upside down.
        turned = female.moved(np.diag([1.0, -1, -1, 1]))
        top = p['jar_h'] + 2.4
        start = [(0.0, top + 0.05 + k * pitch / 24) for k in range(24)]
        female = turned
    else:
        pitch = thread(int(p['size'][1:]))[0]
        names = {'bolt': ('Bolt', 'Nut'), 'hole': ('Screw', 'Block'), 'rod': ('Rod', 'Cap')}[p['preset']]
        male, female = (shapes[f'{n}.stl'] for n in names)
        if p['preset'] == 'bolt':
            base = np.ceil((int(p['size'][1:]) * 0.6 + 1) / pitch) * pitch
            start = [(0.0, base)]
        else:
            female = female.moved(np.diag([1.0, -1, -1, 1]))
            # Screwed in as far as possible: until the screw reaches the floor of the hole, or its head
            # reaches the block.
            head = int(p['size'][1:]) * 0.55 if p['preset'] == 'hole' else 0
            floor, seat = male.points[:, 2].max() + 3, head - female.points[:, 2].min()
            if p['preset'] == 'hole' and floor > seat:
                return [f"its screw's head stops {floor - seat:.1f} mm above the block"]
            high = max(floor, seat) + 0.05
            start = [(0.0, high + k * pitch / 96) for k in range(96)]
    fixed = tree(male)
    free = [(a, z) for a, z in start if not fixed.overlap(tree(female, a, z))]
    if not free:
        return ['its thread does not fit']
    a, z = free[len(free) // 2]
    for k in range(1, 9):
        turn = k * np.pi / 4
        if fixed.overlap(tree(female, a + turn, z + pitch * turn / (2 * np.pi))):
            return [f'its thread jams after {np.degrees(turn):.0f} degrees']
    # Very short threads have less than one turn, so they aren't checked for this.
    if p['length'] > 10 and not fixed.overlap(tree(female, a, z + pitch / 2)):
        return ['its thread holds nothing']
    return []


def cut_files(reply, job):
    with open(os.path.join(job['out'], 'logo.svg'), encoding='utf-8') as file:
        head = file.read(400)
    sizes = [float(head.split(f'{side}="')[1].split('mm')[0]) for side in ('width', 'height')]
    more = 2 * job['params']['contour_mm'] if job['params']['contour'] else 0
    return [] if abs(max(sizes) - job['params']['size'] - more) < 1.2 else [f'is {max(sizes):.1f} mm long']


PROMISES = {
    'ring_maker': ring, 'split_model': split, 'helmet_fit': helmet, 'batch_plate': plates, 'stencil': stencil, 'thread_maker': threads,
    'fix_model': drained, 'cut_files': cut_files, 'name_sign': sign, 'text_title': title, 'add_text': written,
    'charm_bobble': charm, 'vase_lamp': lamp, 'lithophane': night_light, 'organizer': charged,
    'terrain': land,
}  # fmt: skip


def print_of(reply, folder):
    """Returns a digest that changes whenever anything changes that the owner gets. Pictures count by their
    pixels, because their files also contain the time."""
    total = hashlib.sha1(
        (reply['title'] + reply['summary'] + str([f['label'] for f in reply['files']])).encode()
    )
    for path in sorted(glob.glob(os.path.join(glob.escape(folder), '*'))):
        name = os.path.basename(path)
        if name.endswith('.blend') or name.startswith('input.') or not os.path.isfile(path):
            continue
        with open(path, 'rb') as file:
            data = file.read()
        if name.endswith('.png'):
            data = pixels(data)
        elif name.endswith('.html'):
            # Pages with embedded pictures are left out, because the picture files contain the time.
            data = data[:0] if b'data:image/png' in data else data
        elif name.endswith('.mp4'):
            data = data[data.find(b'mdat') :]
        total.update(data)
    return total.hexdigest()


def pixels(data):
    out, at = b'', 8
    while at < len(data):
        size = int.from_bytes(data[at : at + 4], 'big')
        if data[at + 4 : at + 8] in (b'IDAT', b'IHDR'):
            out += data[at + 8 : at + 8 + size]
        at += 12 + size
    return out[:13] + zlib.decompress(out[13:])
