"""Modifiers: changes that stay adjustable. A part's facts contain their list. Blender's own modifiers are made anew
from that list."""

import secrets
from math import ceil, radians

import bpy
import numpy as np
from edit import op
from edit.tools import thinner
from edit.whole import settle, unset
from mathutils import Matrix
from mathutils.bvhtree import BVHTree
from scene import footing, jointed, made, outwards, parts
from scene.mend import FLAKES, closed
from wire import Refused


def _mirror(part, s):
    shape = parts.shape(part)
    low, high = shape.points.min(0), shape.points.max(0)
    m = part.modifiers.new('mirror', 'MIRROR')
    m.use_axis = [bool(s['x']), bool(s['y']), bool(s['z'])]
    # A part that reaches over its own middle would overlap its mirror image. So only one half of it is mirrored.
    m.use_bisect_axis = [bool(s[a] and low[i] < -1e-4 and high[i] > 1e-4) for i, a in enumerate('xyz')]
    m.use_mirror_merge = True
    m.merge_threshold = 0.001
    m.use_clip = False
    if not shape.open_edges() and parts.shape(part).open_edges():
        # The surface has torn open, because some of its faces lie exactly in the mirror's plane. So keep both copies
        # whole. They print as one, too.
        m.use_mirror_merge, m.use_bisect_axis = False, [False] * 3


def _array(part, s):
    m = part.modifiers.new('array', 'ARRAY')
    m.count = int(max(1, min(s['count'], 200)))
    m.use_relative_offset = False
    m.use_constant_offset = True
    m.constant_offset_displace = [s['x'], s['y'], s['z']]


def _bevel(part, s):
    m = part.modifiers.new('bevel', 'BEVEL')
    m.width, m.segments = s['width'], int(max(1, min(s['segments'], 12)))
    m.limit_method = 'ANGLE'
    m.angle_limit = radians(30)
    m.use_clamp_overlap = True


def soft(part):
    return any(m.type == 'SMOOTH' for m in part.modifiers)


MOUTH = 1.0
"""In mm. If the middle of an opening is farther than this from its rim, it is meant to be there, as in a vase. A
narrower opening is a crack."""


def uncracked(part):
    """Closes the cracks of a solid before it is thickened. Otherwise it would be treated as an open sheet, and
    become an empty skin."""
    shape = parts.shape(part, True, plain=True)
    if not shape.open_edges():
        return
    whole = closed(shape)
    full = whole.volume()
    # Leave an open sheet as it is. Unlike a solid with cracks, it has a very different volume once it is closed.
    if whole.open_edges() or not abs(shape.volume() - full) < FLAKES * full:
        return
    t = whole.triangles()[0]
    around = whole.points[t]
    wide = np.linalg.norm(around - around[:, [1, 2, 0]], axis=2).max(1) > 2 * MOUTH
    tree = BVHTree.FromPolygons(shape.points.tolist(), shape.triangles()[0].tolist(), all_triangles=True)
    if all(tree.find_nearest(spot, MOUTH)[0] for spot in around[wide].mean(1).tolist()):
        settle(part, whole, parts.palette(part))


def _thicken(part, s):
    shape = parts.shape(part)
    if not shape.open_edges():
        far = s['thickness'] / 2
        m = part.modifiers.new('thicken', 'NODES')
        ways = [outwards.group(far), outwards.group(far, calm=True)][: 1 + soft(part)]
        wrong = []
        for m.node_group in ways:
            wrong.append(outwards.astray(shape, parts.shape(part), far) if far else 0)
            if wrong[-1] < 0.02:
                return
        m.node_group = ways[int(np.argmin(wrong))]
        return
    # An open sheet gets its thickness on both sides.
    m = part.modifiers.new('thicken', 'SOLIDIFY')
    m.thickness, m.offset, m.use_even_offset = s['thickness'], 0, True
    grown = np.ptp(parts.shape(part).points, axis=0) - np.ptp(shape.points, axis=0)
    # Even offsets make long spikes at sharp corners.
    m.use_even_offset = bool(grown.max() < outwards.SPIKE * abs(s['thickness']))


def _finer(part):
    """Splits long faces, because these can neither bend nor be smoothed: they would fold or shrink."""
    shape = parts.shape(part)
    a, b = (shape.points[i] for i in shape.edges())
    longest = np.linalg.norm(a - b, axis=1).max(initial=0)
    # A round face has only short edges. But when it is split, long ones appear from its middle to its rim, so measure
    # those as well.
    many = np.flatnonzero(np.repeat(shape.sizes > 4, shape.sizes))
    if len(many):
        face = np.repeat(np.arange(len(shape.sizes)), shape.sizes)[many]
        around = shape.points[shape.corners[many]]
        middle = np.stack([np.bincount(face, around[:, i]) for i in range(3)], 1)
        middle = middle[face] / shape.sizes[face, None]
        longest = max(longest, 2 * np.linalg.norm(around - middle, axis=1).max())
    allowed = np.ptp(shape.points, axis=0).max(initial=0) / 14
    _split(part, shape, longest / allowed if allowed else 1)


def _split(part, shape, times):
    levels = 0
    while times > 2**levels and len(shape.corners) * 4**levels < 150_000:
        levels += 1
    if levels:
        m = part.modifiers.new('finer', 'SUBSURF')
        m.subdivision_type, m.levels = 'SIMPLE', levels


def _smooth(part, s):
    rounds = max(1, min(s['rounds'], 100))
    split = lambda: 2 ** sum(m.levels for m in part.modifiers if m.type == 'SUBSURF')
    if 'letters' in parts.facts(part):
        # Letters are no larger in a longer name, so the part's size doesn't matter. On faces twice as long, one
        # round smooths four times as much.
        _split(part, parts.shape(part), 4 / split())
        rounds *= min(split() / 8, 1) ** 2
    else:
        _finer(part)
    m = part.modifiers.new('smooth', 'SMOOTH')
    m.iterations = ceil(rounds)
    m.factor = min(max(s['strength'], 0), 1) * rounds / m.iterations


def _simplify(part, s):
    m = part.modifiers.new('simplify', 'DECIMATE')
    # With fewer than about 40 faces nothing keeps its form.
    m.ratio = max(min(s['keep'], 1), 0.02, min(1, 40 / max(len(parts.shape(part).triangles()[0]), 1)))


def _placed(part, how, by):
    """Adds a modifier that moves, turns or scales the surface for the next modifier. `how` is "Translation",
    "Rotation" or "Scale"."""
    by = [float(v) for v in by]
    name = f'{how} ' + ' '.join(f'{v:.7g}' for v in by)
    group = bpy.data.node_groups.get(name)
    if not group:
        group = bpy.data.node_groups.new(name, 'GeometryNodeTree')
        for end in ('INPUT', 'OUTPUT'):
            group.interface.new_socket('Geometry', in_out=end, socket_type='NodeSocketGeometry')
        node = group.nodes.new('GeometryNodeTransform')
        node.inputs[how].default_value = by
        group.links.new(group.nodes.new('NodeGroupInput').outputs[0], node.inputs['Geometry'])
        group.links.new(node.outputs[0], group.nodes.new('NodeGroupOutput').inputs[0])
    part.modifiers.new(how.lower(), 'NODES').node_group = group


def _deform(part, kind, axis, **settings):
    """Deforms the part along the axis. The origin is the middle of its lower end."""
    a = 'xyz'.index(axis) if axis in ('x', 'y', 'z') else 2
    points = parts.shape(part).points
    low, high = points.min(0), points.max(0)
    foot = (low + high) / 2
    foot[a] = low[a]
    _placed(part, 'Translation', -foot)
    if kind == 'BEND':
        # Blender bends only in one direction. So first turn the part, to bend it towards its thinnest side.
        c = thinner(high - low, a)
        way = np.eye(3)[[a, c]]
        way = np.stack([*way, np.cross(*way)])
        _placed(part, 'Rotation', Matrix(way.tolist()).to_euler())
    m = part.modifiers.new(kind.lower(), 'SIMPLE_DEFORM')
    m.deform_method, m.deform_axis = kind, 'Z' if kind == 'BEND' else 'XYZ'[a]
    for key, value in settings.items():
        setattr(m, key, value)
    if kind == 'BEND':
        _placed(part, 'Rotation', Matrix(way.T.tolist()).to_euler())
    _placed(part, 'Translation', foot)


def _twist(part, s):
    _finer(part)
    _deform(part, 'TWIST', s['axis'], angle=radians(s['angle']))


def _bend(part, s):
    _finer(part)
    if abs(s['angle']) >= 0.01:
        _deform(part, 'BEND', s['axis'], angle=radians(s['angle']))


def _taper(part, s):
    _finer(part)
    _deform(part, 'TAPER', s['axis'], factor=s['amount'] - 1)


def _wire(part, s):
    thick = max(s['thickness'], 0.05)
    # Remove lines across flat faces, or they would become wires.
    flat = part.modifiers.new('flat', 'DECIMATE')
    flat.decimate_type, flat.angle_limit, flat.delimit = 'DISSOLVE', radians(1), {'MATERIAL'}
    # Where faces are narrower than the wire is thick, the wire would turn inside out.
    shape = parts.shape(part)
    a, b = (shape.points[i] for i in shape.edges())
    longest = np.maximum.reduceat(np.linalg.norm(a - b, axis=1), shape.starts())
    area = np.linalg.norm(shape.normals(), axis=1) / 2
    count = len(shape.triangles()[0])
    room = min(
        2 * area.sum() / (4 * thick) ** 2, count * np.median(area / np.maximum(longest, 1e-9)) / (3 * thick)
    )
    if count > max(room, 24):
        part.modifiers.new('coarse', 'DECIMATE').ratio = max(room, 24) / count
    m = part.modifiers.new('wire', 'WIREFRAME')
    # Blender measures a wire from corner to corner, which is twice its thickness.
    m.thickness = 2 * thick
    m.use_boundary = True
    m.use_even_offset = False


KINDS = {
    'mirror': (_mirror, {'x': True, 'y': False, 'z': False}),
    'array': (_array, {'count': 3, 'x': 0.0, 'y': 0.0, 'z': 0.0}),
    'bevel': (_bevel, {'width': 1.0, 'segments': 3}),
    'thicken': (_thicken, {'thickness': 1.2}),
    'smooth': (_smooth, {'strength': 0.5, 'rounds': 5}),
    'simplify': (_simplify, {'keep': 0.5}),
    'twist': (_twist, {'angle': 45.0, 'axis': 'z'}),
    'bend': (_bend, {'angle': 45.0, 'axis': 'z'}),
    'taper': (_taper, {'amount': 0.6, 'axis': 'z'}),
    'wire': (_wire, {'thickness': 1.5}),
}


ASTRAY = 0.125
"""Share of the surface that may be wrong. More than that shows as spikes and dents."""


def grown_right(part, by, was, now):
    more = (np.ptp(now.points, axis=0) - np.ptp(was.points, axis=0)) * np.sign(by)
    if more.max() > 1.01 * outwards.SPIKE * abs(by) + 1e-3 or more.min() < 0:
        return False
    return not by or not soft(part) or outwards.astray(was, now, by / 2) < ASTRAY


def proven(part, mod, was, now):
    """Refuses a modifier that didn't do what was asked. The shape would look right at first, but fail in print."""
    kind, settings = mod['kind'], mod['settings']
    if was.open_edges():
        return
    if now.open_edges():
        raise Refused('That would tear this shape open, so it stays as it was. Try it with smaller numbers.')
    if kind == 'thicken' and not grown_right(part, settings['thickness'], was, now):
        raise Refused(
            'This shape is too fine to grow that much: it would get spikes, so it stays as it was. Try less, or thicken it '
            'before you smooth it.'
        )
    if kind == 'smooth' and now.volume() < was.volume() / 2:
        raise Refused(
            'So much smoothing would melt this shape away, so it stays as it was. Try fewer rounds.'
        )


def rebuild(part, mods, prove=False):
    """Makes a part's modifiers anew from their list. With `prove`, each of them is measured, and refused if it
    didn't do what was asked."""
    with footing.kept_standing([part]):
        part.modifiers.clear()
        part.vertex_groups.clear()
        size = grown(part)
        resized = any(mod['on'] for mod in mods) and not np.allclose(size, 1, atol=1e-5)
        if resized:
            # Millimeters refer to the part as it stands, not to its mesh before it was resized.
            _placed(part, 'Scale', size)
        for mod in mods:
            if mod['on']:
                was = parts.shape(part) if prove else None
                KINDS[mod['kind']][0](part, mod['settings'])
                if prove:
                    proven(part, mod, was, parts.shape(part))
        if resized:
            _placed(part, 'Scale', 1 / size)
    parts.note(part, mods=mods or None)


def remade(part, shape, palette):
    """Gives a part the surface that its new settings make, and adjusts its modifiers to that. Otherwise a bend, for
    example, would go around the middle of the old name."""
    own_size = lambda: np.ptp(parts.shape(part, plain=True).points, axis=0) * grown(part)
    with footing.making_room(part), footing.kept_standing([part]):
        before = own_size()
        parts.reshape(part, shape, made.palette(part, palette))
        made.remember(part, palette)
        if mods := parts.facts(part).get('mods'):
            for mod in mods:
                if mod['kind'] == 'array':
                    keep_apart(mod['settings'], before, own_size())
            rebuild(part, mods, prove=True)


def keep_apart(steps, before, now):
    """Moves the copies of an array apart if they lay side by side and would now run into each other, for example
    with a longer name."""
    for axis, old, new in zip('xyz', before, now):
        far = abs(steps[axis])
        if old <= far < new:
            steps[axis] = round(float(np.copysign(far - old + new, steps[axis])), 2)


def grown(part):
    """Returns how many times as large as its mesh the part is, along its own three axes."""
    return np.linalg.norm(parts.matrix(part)[:3, :3], axis=0)


def place(part, matrix):
    """Gives a part another matrix. If that resizes the part, the lengths in its modifiers are resized as well, so
    that it looks the same."""
    before = grown(part)
    parts.place(part, matrix)
    by = grown(part) / before
    mods = parts.facts(part).get('mods')
    if not mods or np.allclose(by, 1, atol=1e-5):
        return
    along = dict(zip('xyz', by), **dict.fromkeys(('width', 'thickness'), np.prod(by) ** (1 / 3)))
    for mod in mods:
        for key, value in mod['settings'].items():
            if key in along and type(value) is not str and type(value) is not bool:
                mod['settings'][key] = round(float(value * along[key]), 4)
    rebuild(part, mods)


def listed(id, mod):
    part = parts.find(id)
    mods = parts.facts(part).get('mods', [])
    for i, m in enumerate(mods):
        if m['id'] == mod:
            return part, mods, i
    raise Refused("That modifier isn't there anymore.")


def cleaned(kind, settings, now):
    """The modifier's settings with the new values. Refuses unknown settings and values of another type."""
    out = dict(now)
    for key, value in (settings or {}).items():
        if key not in now:
            raise Refused(f'A {kind} modifier has no setting "{key[:30]}".')
        fits = (
            isinstance(value, (int, float)) if isinstance(now[key], (int, float)) else isinstance(value, str)
        )
        if not fits or isinstance(now[key], bool) != isinstance(value, bool):
            raise Refused(f'The setting "{key}" of a {kind} modifier can\'t be that.')
        out[key] = value
    return out


BODY_ONLY = ('mirror', 'array', 'twist', 'bend', 'taper')
"""Modifiers that a dressed figure can't get. They depend on the size of each surface, so its clothes would stay
behind, or move differently."""


@op('mod_add')
def mod_add(id, kind, settings=None):
    part = parts.find(id)
    if kind in BODY_ONLY and len(parts.dressed([id])) > 1:
        raise Refused(
            'Its clothes would stay behind. "Shape tools" and "Mirror" change a figure with all it wears.'
        )
    before = parts.facts(part).get('mods', [])
    if kind == 'thicken':
        uncracked(part)
    defaults = dict(KINDS[kind][1])
    if kind == 'array' and not {'x', 'y', 'z'} & set(settings or {}):
        defaults['x'] = round(float(np.ptp(parts.shape(part).points[:, 0]) * grown(part)[0]) + 2, 2)
    mod = {
        'id': secrets.token_hex(3),
        'kind': kind,
        'on': True,
        'settings': cleaned(kind, settings, defaults),
    }
    rebuild(part, [*before, mod], prove=True)
    return {'info': {'mod': mod['id']}, 'notes': seized(part, kind)}


@op('mod_set')
def mod_set(id, mod, settings):
    part, mods, i = listed(id, mod)
    mods[i]['settings'] = cleaned(mods[i]['kind'], settings, mods[i]['settings'])
    rebuild(part, mods, prove=True)
    return {'notes': seized(part, mods[i]['kind'])}


def seized(part, kind):
    """Returns a note if pieces that could move touch now. Links and hinges look the same when the gap between them
    has closed."""
    if kind != 'thicken':
        return []
    before, now = (jointed.joints(parts.shape(part, plain=plain)) for plain in (True, False))
    if now >= before:
        return []
    return ['Some of its pieces touch now. If they are to move once it is printed, try a smaller thickness.']


@op('mod_show')
def mod_show(id, mod, on):
    part, mods, i = listed(id, mod)
    mods[i]['on'] = on
    rebuild(part, mods, prove=True)


@op('mod_move')
def mod_move(id, mod, to):
    part, mods, i = listed(id, mod)
    mods.insert(int(max(0, min(to, len(mods) - 1))), mods.pop(i))
    rebuild(part, mods, prove=True)


@op('mod_remove')
def mod_remove(id, mod):
    part, mods, i = listed(id, mod)
    del mods[i]
    rebuild(part, mods)


@op('mod_apply')
def mod_apply(id, mod):
    """Applies a modifier together with those before it, because it builds on them. Hidden ones among them are left
    out."""
    part, mods, i = listed(id, mod)
    mods[i]['on'] = True
    rebuild(part, mods[: i + 1])
    settle(part, parts.shape(part, True), parts.palette(part))
    rebuild(part, mods[i + 1 :])


@op('tomesh')
def tomesh(ids):
    for id in ids:
        part = parts.find(id)
        settle(part, parts.shape(part, True), parts.palette(part))
        unset(part)
    return {'select': ids}
