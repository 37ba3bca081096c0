"""The parts of the open model. A part is one mesh object. Its facts, such as what it is and which settings made it,
are stored in its one custom property, so that they survive every snapshot and save.

    part = parts.make('Box', surface, ['#d9402f'])
    parts.facts(part)['kind']
    parts.note(part, kind='hole')
"""

import json
import re
import secrets
import zlib
from itertools import count

import bpy
import numpy as np
from mathutils import Matrix
from wire import Refused

from . import colors, surface, textures

KEY = 'plm'


def facts(part):
    """The part's id, name, kind, n (its position in the list), and the settings that made it."""
    return json.loads(part[KEY]) if KEY in part else {}


def note(part, **changes):
    """Changes the part's facts. None removes an entry."""
    now = {**facts(part), **changes}
    part[KEY] = json.dumps({k: v for k, v in now.items() if v is not None}, ensure_ascii=False)
    if 'name' in changes:
        part.name = changes['name'][:60]


SOLID = ('MESH', 'CURVE', 'FONT', 'SURFACE', 'META')
"""Types of objects that have a surface. Build steps may leave any of them. Opening a model turns them into meshes."""


def aside(o):
    """True for objects that a build step (a script by an AI) has only used for cutting, and then hidden."""
    return (o.hide_render or o.hide_viewport) and facts(o)['kind'] != 'hole'


def adopt_new():
    """Turns objects that build steps (scripts by an AI) have added to the scene into parts."""
    bpy.context.view_layer.update()
    ids = set()
    for o in list(bpy.context.scene.objects):
        if KEY in o and id_of(o) in ids:
            # Blender copies the id along with the object, so the copy needs a new one.
            note(o, id=secrets.token_hex(5), n=max(facts(p).get('n', 0) for p in every()) + 1)
        ids.add(KEY in o and id_of(o))
        if o.type == 'CURVE':
            # Close the ends of open cables, or they couldn't be printed.
            o.data.use_fill_caps = True
        if o.type in SOLID and KEY not in o:
            adopt(o)
        elif (
            KEY in o
            and facts(o)['name'] != o.name
            and 'design' not in facts(o)
            and not o.name.startswith(facts(o)['name'])
        ):
            note(o, name=o.name)


def flattened():
    """Turns curves, modifiers and parents, which build steps by an AI may leave, into plain meshes. The
    editor can only work on those."""
    bpy.context.view_layer.update()
    graph = bpy.context.evaluated_depsgraph_get()
    foreign = [
        o
        for o in bpy.context.scene.objects
        if o.type != 'MESH' or o.parent or o.constraints or (o.modifiers and 'mods' not in facts(o))
    ]
    ready = []
    for o in foreign:
        if o.type in SOLID and KEY in o and not aside(o):
            ready.append((o, bpy.data.meshes.new_from_object(o.evaluated_get(graph)), o.matrix_world.copy()))
    for o, mesh, place in ready:
        surface.shade(mesh)
        if o.type == 'MESH':
            o.parent = None
            o.constraints.clear()
            o.modifiers.clear()
            o.data, o.matrix_world = mesh, place
        else:
            new = bpy.data.objects.new(o.name, mesh)
            new[KEY] = o[KEY]
            bpy.context.scene.collection.objects.link(new)
            new.matrix_world = place
    removed = [o for o in bpy.context.scene.objects if o.type != 'MESH' or KEY not in o or aside(o)]
    for o in removed:
        bpy.data.objects.remove(o)


def every(kinds=None):
    """All parts, in the order in which they were made."""
    out = [o for o in bpy.context.scene.objects if KEY in o and o.type in SOLID and not aside(o)]
    out.sort(key=lambda o: facts(o).get('n', 0))
    return [o for o in out if not kinds or facts(o)['kind'] in kinds]


def solid():
    """All parts that are visible in the model: everything but hole blocks."""
    return [o for o in every() if facts(o)['kind'] != 'hole']


def bought(part):
    """True for screws and other things that are bought. They show in the model, but nothing prints, cuts or joins
    them."""
    return 'buy' in facts(part)


def printed():
    return [o for o in solid() if not bought(o)]


def model():
    """All printed parts except resin supports, which are adjusted to the model automatically."""
    return [o for o in printed() if facts(o)['kind'] != 'support']


def needs(chosen):
    """Special requirements for slicing these parts, such as 'vase_mode'."""
    return sorted({need for p in chosen for need in facts(p).get('needs', ())})


def find(id):
    for o in bpy.context.scene.objects:
        if KEY in o and facts(o).get('id') == id:
            return o
    raise Refused("That part isn't there anymore.")


def dressed(ids):
    """These parts, and everything that the figures among them wear. Supports are left out, because they are made
    anew, unless nothing else was picked."""
    found = [find(id) for id in dict.fromkeys(ids)]
    found = [p for p in found if facts(p)['kind'] != 'support'] or found
    return found + [p for p in every() if facts(p).get('on') in ids and id_of(p) not in ids]


def wearer(id):
    """The id of the figure that wears this part, else the part's own id. A click on a figure hits its clothes, but
    is meant for the figure."""
    on = facts(find(id)).get('on')
    return on if any(id_of(p) == on for p in every()) else id


def id_of(part):
    return facts(part)['id']


def adopt(part, name=None, kind='mesh', **more):
    """Makes an object a part of the model."""
    last = max((facts(o).get('n', 0) for o in every()), default=0)
    name = (name or part.name).strip()[:60] or 'Part'
    note(part, id=secrets.token_hex(5), name=name, kind=kind, n=last + 1, **{'needs': [], **more})
    if kind == 'hole':
        part.display_type = 'WIRE'
        part.hide_render = True
    return part


def make(name, shape, palette, kind='mesh', matrix=None, finish='matte', **more):
    mesh = surface.write(shape, name[:60])
    for c in palette:
        mesh.materials.append(colors.material(c, finish))
    part = bpy.data.objects.new(name[:60], mesh)
    bpy.context.scene.collection.objects.link(part)
    if matrix is not None:
        part.matrix_world = Matrix(np.asarray(matrix, float).tolist())
    return adopt(part, name, kind, finish=None if finish == 'matte' else finish, **more)


def reshape(part, shape, names=None, levels=False):
    """Gives a part another surface. Its place, name and id stay. Sculpting levels and strokes are stored for each
    point, so they are deleted. Set `levels` to keep the levels, if the new surface is one of them or still has their
    points."""
    old = part.data
    finish = facts(part).get('finish', 'matte')
    names = names or palette(part)
    mesh = surface.write(shape, old.name)
    for c in names:
        mesh.materials.append(colors.material(c, finish))
    part.data = mesh
    if not levels:
        for key in [k for k in part.keys() if k.startswith('level ')]:
            del part[key]
        note(part, levels=None)
    note(part, strokes=None)
    if not old.users:
        bpy.data.meshes.remove(old)


def copy(part, matrix=None, name=None):
    new = part.copy()
    new.data = part.data.copy()
    bpy.context.scene.collection.objects.link(new)
    old = facts(part)
    note(new, n=max(facts(o).get('n', 0) for o in every()) + 1, id=secrets.token_hex(5))
    note(new, name=name or old['name'])
    if matrix is not None:
        new.matrix_world = Matrix(np.asarray(matrix, float).tolist())
    return new


def own_name(name):
    """Returns a name that no other part has: "Sphere 2" if there is a "Sphere" already."""
    taken = {facts(o)['name'] for o in every()}
    if name not in taken:
        return name
    plain = re.sub(r' \d+$', '', name)[:50]
    return next(other for i in count(2) if (other := f'{plain} {i}') not in taken)


def shrunk(part, factor):
    """Call this after resizing a part's mesh. The gaps in its joints have changed as well, and its matrix doesn't
    show that."""
    if moves := facts(part).get('moves'):
        note(part, moves=round(moves * float(factor), 4))


def copies(chosen, move):
    """Copies parts and moves the copies by a matrix. Copied clothes belong to the copied figure."""
    made = {}
    for p in chosen:
        f = facts(p)
        # A text part is named after its text, so the copy keeps the name.
        made[f['id']] = copy(p, move @ matrix(p), f['name'] if 'letters' in f else own_name(f['name']))
    for new in made.values():
        on = made.get(facts(new).get('on'))
        if on:
            note(new, on=id_of(on))
    return list(made.values())


def remove(part):
    mesh = part.data
    bpy.data.objects.remove(part)
    if mesh and not mesh.users:
        bpy.data.meshes.remove(mesh)


def stored():
    """Every part in the project file, including stowed ones."""
    return [o for o in bpy.data.objects if KEY in o]


def stow(stowed, instead):
    """Takes parts out of the model, but keeps them in the project file. Nothing shows or prints them until
    `instead`, the part that replaces them, is deleted."""
    for p in stowed:
        for collection in list(p.users_collection):
            collection.objects.unlink(p)
        p.use_fake_user = True
    note(instead, instead_of=[id_of(p) for p in stowed])


def unstow(ids):
    """Puts stowed parts back into the model, unless another part still replaces them. Returns the parts that came
    back."""
    held = {id for p in every() for id in facts(p).get('instead_of', ())}
    kept = {id_of(o): o for o in stored() if not o.users_collection}
    back = [kept[id] for id in dict.fromkeys(ids) if id in kept and id not in held]
    for o in back:
        bpy.context.scene.collection.objects.link(o)
        o.use_fake_user = False
    return back


def matrix(part):
    """The part's matrix in the world. Uses `matrix_basis` if possible, because `matrix_world` is outdated until the
    next redraw."""
    if not part.parent and not part.constraints:
        return np.array(part.matrix_basis)
    bpy.context.view_layer.update()
    return np.array(part.matrix_world)


def place(part, m):
    """Sets the part's matrix in the world. Its children move along."""
    m = Matrix(np.asarray(m, float).tolist())
    if part.parent:
        bpy.context.view_layer.update()
        part.matrix_world = m
    else:
        part.matrix_basis = m


RENDERED = {
    'levels': 'render_levels',
    'steps': 'render_steps',
    'viewport_resolution': 'resolution',
    'show_viewport': 'show_render',
}


def one_detail(part):
    """Makes pictures as detailed as the printed model. Blender has one level of detail for the screen, which
    exported files use, and another for pictures."""
    for m in part.modifiers:
        for screen, picture in RENDERED.items():
            if hasattr(m, screen) and hasattr(m, picture):
                setattr(m, picture, getattr(m, screen))
    if part.type == 'META':
        part.data.render_resolution = part.data.resolution
    elif part.type != 'MESH':
        # 0 means the same resolution as on the screen.
        part.data.render_resolution_u = part.data.render_resolution_v = 0


def untouched(part):
    """True if no modifier changes the part's mesh."""
    return part.type == 'MESH' and not any(m.show_viewport for m in part.modifiers)


def shape(part, world=False, plain=False):
    """The part's surface with its modifiers applied, or without them if `plain` is set."""
    if untouched(part) or (plain and part.type == 'MESH'):
        out = surface.read(part.data)
    else:
        # Update first, because Blender may not have evaluated the last change yet.
        bpy.context.view_layer.update()
        seen = part.evaluated_get(bpy.context.evaluated_depsgraph_get())
        mesh = seen.to_mesh()
        out = surface.read(mesh)
        seen.to_mesh_clear()
    return out.moved(matrix(part)) if world else out


def palette(part):
    if textures.KEY in part.data:
        return part.data[textures.KEY].split(',')
    return [colors.of(m) for m in part.data.materials] or [colors.PLAIN]


def bounds(parts_):
    """Lowest and highest corner of the box around these parts, or None if they are empty."""
    boxes = [shape(p, True).points for p in parts_]
    boxes = [(b.min(0), b.max(0)) for b in boxes if len(b)]
    if not boxes:
        return None
    return np.min([b[0] for b in boxes], 0), np.max([b[1] for b in boxes], 0)


def drop(parts_, to=0.0):
    """Moves the parts up or down together, until their lowest point is at `to`."""
    box = bounds(parts_)
    if box:
        for p in parts_:
            m = matrix(p)
            m[2, 3] += to - box[0][2]
            place(p, m)


PLATE = 220.0
"""Side of a usual printer's plate in mm. The page's plate begins with the same size."""
APART = 10.0


def free_spot(width, depth, near=None, but=()):
    """The middle of a free place on the plate, as close as possible to `near` or to the plate's middle. If the plate
    is full, the place is outside of it. The places of the parts in `but` count as free."""
    boxes = [b for b in (bounds([p]) for p in every() if p not in but) if b]
    if not boxes:
        return 0.0, 0.0
    low, high = np.array([b[0][:2] for b in boxes]), np.array([b[1][:2] for b in boxes])
    half = np.array([width, depth]) / 2
    # Try places to the left and right of each part, before and behind it, or level with it.
    tries = [
        np.unique(
            np.r_[
                high[:, i] + APART + half[i],
                low[:, i] - APART - half[i],
                (low + high)[:, i] / 2,
                [] if near is None else near[i],
            ]
        )
        for i in (0, 1)
    ]
    every_spot = np.stack(np.meshgrid(*tries), -1).reshape(-1, 2)
    room = PLATE / 2
    while True:
        spots = every_spot[(np.abs(every_spot) + half <= room).all(1)]
        for a, b in zip(low, high):
            spots = spots[((spots - half >= b + APART - 1e-3) | (spots + half <= a - APART + 1e-3)).any(1)]
        if len(spots):
            break
        # Look further out, because there is always room beyond the outermost part.
        room *= 1.5
    # Take the nearest place. If two are equally near, prefer the one to the side, then the one on the right.
    away = np.abs(spots - (0 if near is None else near)).round(3)
    return tuple(map(float, spots[np.lexsort((-spots[:, 0], away[:, 1], away.max(1)))[0]]))


def checksums(s):
    """Two checksums: of a surface's points, and of its face colors."""
    return [zlib.crc32(s.points.astype('<f4').tobytes()), zlib.crc32(s.colors.astype('<i4').tobytes())]


def by_hand(part):
    """True if the part was shaped or painted since its settings made it. Giving the whole part another color doesn't
    count."""
    made = facts(part).get('made')
    if not made:
        return False
    points, faces = checksums(shape(part, plain=True))
    return points != made[0] or (faces != made[1] and len(part.data.materials) > 1)


def record(part):
    """Describes the part for the list `parts` in a reply."""
    f = facts(part)
    s = shape(part)
    world = s.points @ matrix(part)[:3, :3].T + matrix(part)[:3, 3] if len(s.points) else np.zeros((1, 3))
    row = {
        'id': f['id'],
        'name': f['name'],
        'kind': f['kind'],
        'faces': len(s.sizes),
        'points': len(s.points),
        'low': world.min(0).round(4),
        'high': world.max(0).round(4),
        'colors': palette(part),
    }
    for key in (
        'finish',
        'mods',
        'design',
        'figure',
        'on',
        'exact',
        'letters',
        'layers',
        'levels',
        'strokes',
        'piece',
        'plate',
        'instead_of',
        'buy',
        'needs',
        'moves',
    ):
        if key in f:
            row[key] = f[key]
    if by_hand(part):
        row['byHand'] = True
    return row


def summary():
    rows = [record(p) for p in solid()]
    if not rows:
        return {'total_faces': 0, 'bounds_mm': {'size': [0, 0, 0]}, 'objects': []}
    low = np.min([r['low'] for r in rows], 0)
    high = np.max([r['high'] for r in rows], 0)
    return {
        'total_faces': sum(r['faces'] for r in rows),
        'bounds_mm': {
            'min': low.round(3),
            'max': high.round(3),
            'size': (high - low).round(3),
        },
        'objects': [
            {
                'name': r['name'],
                'size_mm': (r['high'] - r['low']).round(3),
                'from_mm': r['low'].round(2),
                'colors': r['colors'][:6],
                'faces': r['faces'],
                **({'finish': r['finish']} if 'finish' in r else {}),
                **({'apart': True} if r.get('piece') == 'apart' else {}),
            }
            for r in rows
        ],
    }


def photos():
    """Names of the Library photos that the model's designs use."""
    found = set()
    for p in stored():
        for value in facts(p).get('design', {}).get('params', {}).values():
            name = re.split(r'[\\/]', value)[-1] if isinstance(value, str) else ''
            if re.fullmatch(r'([0-9a-f]{24}|[0-9a-f]{64})\.(png|jpg)', name):
                found.add(name)
    return sorted(found)
