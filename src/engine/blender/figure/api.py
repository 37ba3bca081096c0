"""Figures as parts of the open model: what the edit operations, the starters and the motion tools call.

A figure is one part whose facts hold `figure`: the record the page reads (body, pose, hands, skin, sliders,
outfits) with `face`, `strength`, `held` and `drop`, enough to build it again. What it wears or holds are parts of
kind 'worn' with `on` (the figure's id) and `design` (part and params). `part` is always the Blender object.

    starters()                          rows for the catalogue: id, name, cat, color
    start(id)                           makes a starter shape in the scene; its parts, the figure first
    wear(part, id, params)              puts a Library part on; the new part
    rewear(worn, params)                the same part with other settings
    takes(id)                           whether a Library part belongs on a figure
    pose(part, pose, hands, sliders)    sliders by name; those left out keep their value
    skin(part, color)   shape(part, sliders)   express(part, face, strength)   dress(part, outfit, colors)
    minify(part, height, base, resin)   one printable body; a new part of kind 'mini'
    landmarks(targets)                  [{id, name, found, cuts: {target: {at, normal}}}] for all figures
    cut(part, target)                   (rest, limb, at, normal): two closed surfaces in the world; or None
    adopt(part, joints)                 makes an imported character movable
    Film(part, spec)                    .seconds, .show(t) moves figure and clothes to that moment, .end() back
"""

from functools import lru_cache

import numpy as np

from parts import registry
from scene import colors, parts, solid, surface
from wire import Refused

from . import build, rig
from . import pose as poses
from .bodies import BODIES
from .body import Figure
from .face import FACES
from .outfits import COMES, HAIR, OUTFITS
from .sever import severed
from .solid import slab
from .wearer import WORN, dark, light

NOT_FIGURE = 'Pick a figure first.'


def record(part):
    f = parts.facts(part).get('figure')
    if not f:
        raise Refused(NOT_FIGURE)
    return f


@lru_cache(12)
def body(name, shape=()):
    from .animals import ANIMALS, Animal

    if name in ANIMALS:
        return Animal(ANIMALS[name], dict(shape))
    return Figure(BODIES[name], dict(shape))


def figure(part):
    """The body's measures behind a part."""
    r = record(part)
    if r['body'] == 'own':
        from .adopted import Adopted

        return Adopted(r['joints'])
    return body(r['body'], tuple(sorted((k, v) for k, v in values(r, 'shape').items() if v)))


def values(r, group):
    return {s['id']: s['value'] for s in r['sliders'] if s['group'] == group}


def fresh(fig, name, skin, shapes=True):
    sliders = [
        {'id': i, 'label': label, 'group': 'pose', 'min': lo, 'max': hi, 'value': 0}
        for i, label, lo, hi in poses.SLIDERS
    ]
    if shapes:
        sliders += [
            {'id': i, 'label': label, 'group': 'shape', 'min': -100, 'max': 100, 'value': 0} for i, label in fig.shapes
        ]
    return {
        'body': name, 'pose': 'standing', 'hands': 'auto', 'skin': skin,
        'poses': [p for p in (poses.ANIMAL if fig.four_legs else poses.POSES) if p != 'gather'], 'sliders': sliders,
        'outfits': [] if fig.four_legs else list(OUTFITS), 'face': 'smile', 'strength': 1, 'held': [], 'drop': 0,
    }


def turns(fig, r):
    return poses.solve(fig, r['pose'], r['hands'], values(r, 'pose'), r['held'])


def moves(fig, r):
    return fig.rig.place(turns(fig, r), r['drop'])


def worn(part):
    """What it wears and holds."""
    id = parts.id_of(part)
    return [p for p in parts.every() if parts.facts(p).get('on') == id]


def points(o):
    out = np.empty(len(o.data.vertices) * 3, np.float32)
    o.data.attributes['position'].data.foreach_get('vector', out)
    return out.reshape(-1, 3).astype(float)


def put_points(o, P):
    o.data.attributes['position'].data.foreach_set('vector', P.astype(np.float32).reshape(-1))
    o.data.update()


def weights(fig, r, o):
    """A part's bones and weights. A surface made anew takes those of the nearest places on the body."""
    found = build.weights(o.data)
    if found:
        return found
    from mathutils.kdtree import KDTree

    s, names, W = rested(fig)
    at = rig.posed(fig.rig, names, W, s.points, moves(fig, r))
    tree = KDTree(len(at))
    for i, p in enumerate(at):
        tree.insert(p, i)
    tree.balance()
    W = W[[tree.find(p)[1] for p in points(o)]]
    build.keep_weights(o.data, names, W)
    return names, W


@lru_cache(4)
def rested(fig):
    s = build.body(fig)
    return s, *fig.weights(s.points)


def again(part, r, change):
    """Moves everything from the pose in `r` to the one after `change(r)` and writes it down."""
    fig = figure(part)
    group = [part, *worn(part)]
    old = moves(fig, r)
    loose = []
    for o in group:
        names, W = weights(fig, r, o)
        if names != ['base']:
            loose.append((o, names, W, rig.posed(fig.rig, names, W, points(o), None, old)))
    change(r)
    r['drop'] = 0
    new = moves(fig, r)
    rows = [(o, rig.posed(fig.rig, names, W, P, new)) for o, names, W, P in loose]
    low = min(P[:, 2].min() for _, P in rows)
    for o, P in rows:
        put_points(o, P - (0, 0, low))
    r['drop'] = float(low)
    parts.note(part, figure=r)


# Starters ---------------------------------------------------------------------------------------------------


def starters():
    from .starters import STARTERS

    return [{'id': s.id, 'name': s.name, 'cat': s.cat, 'color': s.color} for s in STARTERS.values()]


def start(id):
    from .starters import STARTERS

    if id not in STARTERS:
        raise Refused("That starter shape couldn't be made.")
    return STARTERS[id].make()


def make_figure(name, label, bare=False):
    """A body in the scene, dressed as it comes."""
    fig = body(name)
    s, palette, names, W = whole(fig, 'smile', 1, [fig.spec['skin'], fig.spec.get('suit') or fig.spec['skin']])
    r = fresh(fig, name, fig.spec['skin'])
    part = parts.make(label, s, palette, 'figure', figure=r)
    build.keep_weights(part.data, names, W)
    put_points(part, rig.posed(fig.rig, names, W, s.points, moves(fig, r)))
    again(part, r, lambda r: None)
    out = [part]
    if not bare and name in COMES:
        hair, clothes = COMES[name]
        for id, params in hair:
            out.append(wear(part, id, params, HAIR.get(name)))
        for id, color in clothes:
            out.append(wear(part, id, {}, color))
    return out


def whole(fig, face, strength, palette):
    """Body and face as one surface with its colour list, and what moves it."""
    s = build.body(fig)
    names, W = fig.weights(s.points)
    f, palette, own, more = build.from_bits(fig, fig.features(face, strength), palette)
    # Faces move with the head, which every body has.
    rows = np.zeros((len(more), len(names)))
    rows[:, [names.index(n) for n in own]] = more
    return surface.merged([s, f]), palette, names, np.concatenate([W, rows])


# Clothes ----------------------------------------------------------------------------------------------------


def takes(id):
    return registry.find(id).kind != 'design'


def known(id):
    """What the figure has to know of a part; its file may not be read yet."""
    registry.find(id)
    return WORN[id]


def slot(id):
    """What takes the same place: a second one replaces the first."""
    one = known(id)
    if one.cat == 'hair' or one.kind == 'base':
        return one.cat if one.cat == 'hair' else 'base'
    if one.sub in ('Hats', 'Bottoms', 'Shoes'):
        return one.sub
    if one.more.get('slot'):
        return one.more['slot']
    if one.sub == 'Tops':
        return f'top {one.more.get("layer", 1)}'
    return id


def made(fig, id, params, side='r', hatted=False):
    if fig.four_legs and not known(id).animals:
        raise Refused('That part fits people. Animals take hats, horns, wings and glasses.')
    return build.from_bits(fig, known(id).bits(fig, params, side, hatted))


def wear(part, id, params=None, color=None):
    row = registry.find(id).row
    r, fig = record(part), figure(part)
    if r['body'] == 'own':
        raise Refused('Library parts fit the starter figures. Pick one of them first.')
    now = worn(part)
    side = None
    if row['kind'] == 'hold':
        side = known(id).more.get('hand', 'r')
        taken = {parts.facts(o)['side']: o for o in now if parts.facts(o).get('side')}
        if side in taken and parts.facts(taken[side])['design']['part'] != id:
            other = 'l' if side == 'r' else 'r'
            if other not in taken and not known(id).more.get('two'):
                side = other
        if side in taken:
            parts.remove(taken[side])
    else:
        for o in now:
            if not parts.facts(o).get('side') and slot(parts.facts(o)['design']['part']) == slot(id):
                parts.remove(o)
    s, palette, names, W = made(fig, id, params or {}, side or 'r', hatted(part))
    built_palette = list(palette)
    if color:
        main = known(id).color.lower()
        palette = [color if c == main else retinted(c, main, color) for c in palette]
    new = parts.make(
        row['name'], s, palette, 'worn', parts.matrix(part), on=parts.id_of(part), side=side,
        design={'part': id, 'params': params or {}}, built=built_palette,
    )
    build.keep_weights(new.data, names, W)
    put_points(new, rig.posed(fig.rig, names, W, points(new), moves(fig, r)) if names != ['base'] else points(new))
    changed(part, new)
    return new


def retinted(c, main, color):
    """Trims are shades of the part's colour: they follow it."""
    for f in (dark, light):
        for t in np.arange(0.04, 0.81, 0.01):
            if f(main, round(float(t), 2)) == c:
                return f(color, round(float(t), 2))
    return c


def hatted(part):
    return any(known(parts.facts(o)['design']['part']).more.get('hat') for o in worn(part))


def changed(part, new=None):
    """After something was put on or taken off: hands close around what they hold, hair goes under hats."""
    r = record(part)
    held = sorted({parts.facts(o)['side'] for o in worn(part) if parts.facts(o).get('side')})
    hat = hatted(part)
    if held != r['held'] or (new is not None and parts.facts(new).get('side')):

        def change(r):
            r['held'] = held
            # A hanging arm would point a sword at the floor.
            if new is not None and parts.facts(new).get('side') and r['pose'] in ('standing', 'relaxed'):
                r['pose'] = 'hold'

        again(part, r, change)
    else:
        again(part, r, lambda r: None)
    if hat != r.get('hat', False):
        r['hat'] = hat
        parts.note(part, figure=r)
        for o in worn(part):
            if known(parts.facts(o)['design']['part']).cat == 'hair':
                rewear(o)
    ground(part)


def ground(part):
    """The figure with its base stands where it stood before."""
    group = [part, *worn(part)]
    low = parts.bounds(group)[0][2]
    if abs(low) > 1e-3 and any(parts.facts(o)['design']['part'].startswith('base_') for o in group[1:]):
        parts.drop(group)


def rewear(o, params=None):
    """Builds a worn part again, on the figure as it is now; colours the owner changed stay."""
    f = parts.facts(o)
    part = parts.find(f['on'])
    fig, r = figure(part), record(part)
    params = f['design']['params'] if params is None else params
    s, palette, names, W = made(fig, f['design']['part'], params, f.get('side') or 'r', hatted(part))
    now, was = parts.palette(o), f.get('built', [])
    mine = {a: b for a, b in zip(was, now) if a != b} if len(was) == len(now) else {}
    parts.reshape(o, s, [mine.get(c, c) for c in palette])
    build.keep_weights(o.data, names, W)
    if names != ['base']:
        put_points(o, rig.posed(fig.rig, names, W, points(o), moves(fig, r)))
    parts.note(o, design={'part': f['design']['part'], 'params': params}, built=palette)
    return o


def dress(part, outfit, colors=()):
    if outfit not in OUTFITS:
        raise Refused("That outfit isn't there anymore. Pick another one.")
    if figure(part).four_legs:
        raise Refused('Outfits fit people. Put hats and wings on animals one by one.')
    for o in worn(part):
        if known(parts.facts(o)['design']['part']).cat != 'hair':
            parts.remove(o)
    changed(part)
    out = []
    for i, (id, params, *own) in enumerate(OUTFITS[outfit]):
        out.append(wear(part, id, params, colors[i] if colors and i < len(colors) else own[0] if own else None))
    return out


# Changes ----------------------------------------------------------------------------------------------------


def pose(part, pose=None, hands=None, sliders=None):
    r = record(part)
    if pose and pose != 'current' and pose not in r['poses']:
        raise Refused("This figure can't take that pose. Pick another one.")

    def change(r):
        if pose and pose != 'current':
            r['pose'] = pose
        r['hands'] = hands or r['hands']
        for s in r['sliders']:
            if s['group'] == 'pose' and s['id'] in (sliders or {}):
                s['value'] = float(np.clip(float(sliders[s['id']]), s['min'], s['max']))

    again(part, r, change)


def skin(part, color):
    r, now = record(part), parts.palette(part)
    # Painted figures may list their skin anywhere.
    slot = now.index(r['skin']) if r['skin'] in now else 0
    part.data.materials[slot] = colors.material(color, parts.facts(part).get('finish', 'matte'))
    r['skin'] = color
    parts.note(part, figure=r)


def shape(part, sliders):
    """Builds the body and all it wears again."""
    r, paint = record(part), painted(part)
    if r['body'] == 'own':
        raise Refused('Body shape works on the starter figures.')
    for s in r['sliders']:
        if s['group'] == 'shape' and s['id'] in sliders:
            s['value'] = float(np.clip(float(sliders[s['id']]), s['min'], s['max']))
    parts.note(part, figure=r)
    rebuilt(part, paint)
    for o in worn(part):
        rewear(o)
    again(part, record(part), lambda r: None)


def painted(part):
    """The body as the owner painted it, with its colours; None when it is as it came."""
    r = record(part)
    if r['body'] == 'own':
        return None
    now, plain = parts.shape(part, plain=True), rested(figure(part))[0]
    n = len(plain.sizes)
    if len(now.sizes) < n or (now.colors[:n] == plain.colors).all():
        return None
    return now.faces_kept(np.arange(len(now.sizes)) < n), parts.palette(part)


def rebuilt(part, paint):
    r, fig = record(part), figure(part)
    now = parts.palette(part)
    if paint:
        now = [r['skin'], fig.spec.get('suit') or r['skin']]
    s, palette, names, W = whole(fig, r['face'], r['strength'], (now * 2)[:2] if len(now) < 2 else now[:2])
    P = rig.posed(fig.rig, names, W, s.points, moves(fig, r))
    if paint:
        n = len(rested(fig)[0].sizes)
        old, tints = paint
        body_ = surface.Surface(P, s.corners, s.sizes, s.colors.copy()).faces_kept(np.arange(len(s.sizes)) < n)
        palette = palette + [c for c in tints if c not in palette]
        s.colors[:n] = np.array([palette.index(c) for c in tints])[solid.recolored(body_, old).colors]
        used, s.colors = np.unique(s.colors, return_inverse=True)
        palette = [palette[i] for i in used]
    parts.reshape(part, s, palette)
    build.keep_weights(part.data, names, W)
    put_points(part, P)


def express(part, face, strength=None):
    r = record(part)
    if r['body'] == 'own':
        raise Refused('Expressions work on the starter figures.')
    if face not in FACES:
        raise Refused("That expression isn't there anymore. Pick another one.")
    paint = painted(part)
    r['face'], r['strength'] = face, 1.0 if strength is None else float(np.clip(strength, 0, 1.3))
    parts.note(part, figure=r)
    rebuilt(part, paint)


# Cutting ----------------------------------------------------------------------------------------------------

JOINTS = {
    'arm@shoulder': ('arm', 0.14, ('arm', 'fore', 'hand', 'fing', 'tip', 'thumb')),
    'arm@elbow': ('arm', 1.0, ('fore', 'hand', 'fing', 'tip', 'thumb')),
    'hand@wrist': ('arm', 1.94, ('hand', 'fing', 'tip', 'thumb')), 'leg@hip': ('leg', 0.22, ('leg', 'shin', 'foot')),
    'leg@knee': ('leg', 1.0, ('shin', 'foot')), 'foot@ankle': ('leg', 1.9, ('foot',)),
}


def joint(fig, target, more=0.0):
    """Place and direction of a cut on the resting body, and the bones beyond it."""
    limb, at = target.split('@')
    if limb == 'head':
        j = fig.rig.joint('head')
        return j - (0, 0, 0.5), np.array([0, 0, 1.0]), ['head'], 'neck'
    name, side = limb[:-2], limb[-2:]
    chain, t, bones = JOINTS[f'{name}@{at}']
    t += more
    J = fig.A if chain == 'arm' else fig.L
    i = 0 if t < 1 else 1
    way = J[i + 1] - J[i]
    m = np.array([1 if side == '_l' else -1, 1, 1])
    p = J[i] + way * (t - i)
    chain_bones = ('arm', 'fore') if chain == 'arm' else ('leg', 'shin')
    return p * m, way / np.linalg.norm(way) * m, [b + side for b in bones], chain_bones[i] + side


def plane(part, target, more=0.0):
    """The cut in the world: a place and a direction towards the limb."""
    fig, r = figure(part), record(part)
    p, n, _, bone = joint(fig, target, more)
    R, t = moves(fig, r)[bone]
    m = parts.matrix(part)
    n = m[:3, :3] @ (R @ n)
    return m[:3, :3] @ (R @ p + t) + m[:3, 3], n / np.linalg.norm(n)


def landmarks(targets):
    out = []
    for part in parts.every(('figure',)):
        cuts = {}
        for t in targets:
            try:
                at, n = plane(part, t)
            except (KeyError, ValueError, IndexError):
                continue
            cuts[t] = {'at': at.round(3).tolist(), 'normal': n.round(5).tolist()}
        out.append({'id': parts.id_of(part), 'name': parts.facts(part)['name'], 'found': list(cuts), 'cuts': cuts})
    return out


def cut(part, target, sunk=0.0):
    """Takes a limb off: (rest, limb, place, direction), both closed, in the world, with the part's colour numbers.

    A plane alone would go through the whole body. `part` may also be worn by the figure: a sleeve goes with its
    arm. None where the limb doesn't reach into the part.
    """
    own = part if 'figure' in parts.facts(part) else parts.find(parts.facts(part)['on'])
    fig, r = figure(own), record(own)
    names, W = weights(fig, r, part)
    _, _, bones, _ = joint(fig, target)
    share = W[:, [i for i, n in enumerate(names) if n in bones]].sum(1)
    s = parts.shape(part, True, True)
    # Farther out along the limb until the cut no longer runs into the body.
    for more in np.arange(0, 0.5, 0.04):
        at, normal = plane(own, target, more)
        found = severed(s, share, at, normal, sunk)
        if found or target.startswith('head'):
            break
    return (*found, at, normal) if found else None


# Minis ------------------------------------------------------------------------------------------------------


def minify(part, height=32.0, base='round', resin=False):
    """Everything as one closed body; thin things grow until a nozzle can print them."""
    group = [part, *worn(part)]
    whole_ = [(parts.shape(o, True), parts.palette(o)) for o in group]
    low = min(s.points[:, 2].min() for s, _ in whole_)
    top = max(s.points[:, 2].max() for s, _ in whole_)
    if not 8 <= height <= 400:
        raise Refused('Give the mini a height between 8 and 400 mm.')
    foot = 0 if base == 'none' else min(max(height * 0.075, 1.6), 4)
    k = (height - foot) / (top - low)
    least = 0.35 if resin else 0.8
    grow = float(np.clip((least - 1.6 * k) / 2 / k, 0, 1.5)) * k
    palette, shapes = [], []
    middle = None
    for s, own in whole_:
        s.points = (s.points - (0, 0, low)) * k
        if middle is None:
            middle = (s.points.min(0) + s.points.max(0))[:2] / 2
        s.points[:, :2] -= middle
        if grow:
            s.points += grow * point_normals(s)
        for c in own:
            if c not in palette:
                palette.append(c)
        s.colors = np.array([palette.index(c) for c in own], np.int32)[np.minimum(s.colors, len(own) - 1)]
        shapes.append(s)
    if foot:
        feet = np.concatenate([s.points[s.points[:, 2] < 0.06 * height] for s in shapes])
        reach = max(np.linalg.norm(feet[:, :2], axis=1).max() + 0.04 * height, 0.24 * height)
        shapes = [
            s.moved(np.array([[1, 0, 0, 0], [0, 1, 0, 0], [0, 0, 1, foot - 0.02 * foot], [0, 0, 0, 1]])) for s in shapes
        ]
        palette.append('#3a3d46')
        shapes.append(plinth(base, reach, foot, len(palette) - 1))
    one = solid.remeshed(surface.merged(shapes), max(height / 360, 0.09 if resin else 0.12))
    one = biggest(one)
    one.points[:, 2] -= one.points[:, 2].min()
    one.points[:, 2][one.points[:, 2] < height / 500] = 0
    used, one.colors = np.unique(one.colors, return_inverse=True)
    one.colors = one.colors.astype(np.int32)
    x, y = parts.free_spot(*np.ptp(one.points, axis=0)[:2])
    m = np.eye(4)
    m[:2, 3] = x, y
    return parts.make(parts.facts(part)['name'] + ' mini', one, [palette[i] for i in used], 'mini', m)


def point_normals(s):
    n = np.zeros_like(s.points)
    f = np.repeat(s.normals(), s.sizes, 0)
    for i in range(3):
        n[:, i] = np.bincount(s.corners, f[:, i], len(n))
    return n / np.maximum(np.linalg.norm(n, axis=1, keepdims=True), 1e-9)


def plinth(base, reach, high, color):
    a = np.linspace(0, 2 * np.pi, 96, endpoint=False)
    o = np.stack([np.cos(a), np.sin(a)], 1)
    if base in ('square', 'hex'):
        n = 4 if base == 'square' else 6
        b = (a + (np.pi / 4 if n == 4 else 0)) % (2 * np.pi / n) - np.pi / n
        o = o * (np.cos(np.pi / n) / np.cos(b))[:, None] * (1.3 if n == 4 else 1.12)
    return build.from_solid(slab(o * reach, 0, high, high * 0.3, (0, 0)), color)


def biggest(s):
    """Without hollows and loose crumbs."""
    label = s.shells()
    if label.max(initial=0) == 0:
        return s
    volumes = [s.faces_kept(label == i).volume() for i in range(label.max() + 1)]
    keep = [i for i, v in enumerate(volumes) if v > 0.01 * max(volumes)]
    return s.faces_kept(np.isin(label, keep))


# Motion -----------------------------------------------------------------------------------------------------


def adopt(part, joints=None):
    from .adopted import Adopted, find_joints

    s = parts.shape(part)
    joints = find_joints(s.points, joints or {})
    fig = Adopted(joints)
    r = fresh(fig, 'own', parts.palette(part)[0], shapes=False) | {'joints': joints, 'pose': 'rest', 'outfits': []}
    r['poses'] = ['rest', *r['poses']]
    names, W = fig.weights(s.points)
    build.keep_weights(part.data, names, W)
    parts.note(part, kind='figure', figure=r)


class Film:
    """A figure's motion over time, from a request with `kind` pose or clip."""

    def __init__(self, part, spec):
        self.part, self.spec = part, spec
        self.fig, self.r = figure(part), record(part)
        old = moves(self.fig, self.r)
        self.rows = []
        for o in [part, *worn(part)]:
            names, W = weights(self.fig, self.r, o)
            if names != ['base']:
                P = points(o)
                self.rows.append((o, names, W, rig.posed(self.fig.rig, names, W, P, None, old), P))
        self.keys, self.seconds = [], float(spec.get('seconds', 4))
        if spec['kind'] == 'pose':
            t = 0.0
            for k in spec['keys']:
                word = self.r['pose'] if k['pose'] == 'current' else k['pose']
                L = poses.solve(
                    self.fig, word, k['hands'],
                    k['sliders'] or (values(self.r, 'pose') if k['pose'] == 'current' else {}), self.r['held'],
                )
                if self.keys:
                    t += k['move']
                self.keys.append((t, t + k['hold'], L, k['ease']))
                t += k['hold']
            if spec.get('loop'):
                t += spec['keys'][0]['move']
                self.keys.append((t, t, self.keys[0][2], spec['keys'][0]['ease']))
            # The owner's length wins: the keys keep their shares of it.
            self.scale = t / self.seconds if t else 1

    def turns(self, t):
        s = self.spec
        if s['kind'] == 'clip':
            rounds = {'walk': 1.0, 'run': 1.5, 'wave': 0.7, 'dance': 0.8}[s['clip']] * s.get('speed', 1)
            # Whole rounds, so that the video can loop.
            rounds = max(1, round(rounds * self.seconds)) / self.seconds
            return poses.clip(self.fig, s['clip'], (t * rounds) % 1, s.get('amount', 1), self.r['held'])
        t *= self.scale
        before = self.keys[0]
        for k in self.keys:
            if t < k[0]:
                u = (t - before[1]) / max(k[0] - before[1], 1e-6)
                return rig.mix(before[2], k[2], eased(u, k[3]))
            if t <= k[1]:
                return k[2]
            before = k
        return before[2]

    def show(self, t):
        L = self.turns(t)
        new = self.fig.rig.place(L)
        rows = [(o, rig.posed(self.fig.rig, n, W, P, new)) for o, n, W, P, _ in self.rows]
        low = min(P[:, 2].min() for _, P in rows)
        if self.spec.get('clip') == 'run':
            # Both feet leave the ground between two steps.
            low -= 3.0 * abs(np.sin(2 * np.pi * t * 1.5)) * self.spec.get('amount', 1)
        for o, P in rows:
            put_points(o, P - (0, 0, low))

    def end(self):
        for o, _, _, _, P in self.rows:
            put_points(o, P)


def eased(u, ease):
    u = float(np.clip(u, 0, 1))
    return {'linear': u, 'in': u * u, 'out': u * (2 - u)}.get(ease, u * u * (3 - 2 * u))
