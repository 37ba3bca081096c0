"""A figure in the scene: the record that it is built from, what it wears, and how all of that moves with a pose."""

from functools import lru_cache

import numpy as np

from scene import made, parts
from wire import Refused

from . import build, rig
from . import pose as poses
from .bodies import BODIES
from .body import Figure
from .drape import draped, girt, hung
from .outfits import OUTFITS
from .tuck import covers, maned, tucked
from .wearer import worn_entry


def record(part):
    f = parts.facts(part).get('figure')
    if not f:
        raise Refused('Pick a figure first.')
    return f


APART = 0.2
"""How far a figure's legs are apart at rest, in mm per mm below the hip"""


@lru_cache(12)
def body(name, shape=()):
    from .animals import ANIMALS, Animal

    if name in ANIMALS:
        return Animal(ANIMALS[name], dict(shape))
    return Figure(BODIES[name], dict(shape), APART)


def figure(part):
    """The body that a part was built from, with its measurements."""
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
            {'id': i, 'label': label, 'group': 'shape', 'min': -100, 'max': 100, 'value': 0}
            for i, label in fig.shapes
        ]
    return {
        'body': name,
        'pose': 'standing',
        'hands': 'auto',
        'skin': skin,
        'poses': [p for p in (poses.ANIMAL if fig.four_legs else poses.POSES) if p != 'gather'],
        'sliders': sliders,
        'outfits': [] if fig.four_legs else list(OUTFITS),
        'face': 'smile',
        'strength': 1,
        'held': [],
        'drop': 0,
        'tiptoe': 0,
        # Only older versions of Pelmora read `rest`. Without it, they would put the legs together.
        'rest': 2,
        'planted': True,
    }


def turns(fig, r):
    # Figures from older versions must be bent back in the way they were bent.
    solve = poses.planted if r.get('planted') else poses.solve
    return solve(
        fig, r['pose'], r['hands'], values(r, 'pose'), r['held'], r.get('tail', False), r.get('room', 0)
    )


def moves(fig, r):
    return fig.rig.place(poses.tiptoe(turns(fig, r), r.get('tiptoe', 0)), r['drop'])


def worn(part):
    """The parts that the figure wears or holds, the innermost first. Parts that were bent by hand aren't among them:
    they move along with the figure, but can't be posed any more."""
    id = parts.id_of(part)
    out = [p for p in parts.every(['worn']) if parts.facts(p).get('on') == id]
    entries = [worn_entry(parts.facts(p)['design']['part']) for p in out]
    long = [i for i, entry in enumerate(entries) if entry.sub == 'Tops' and entry.more.get('skirt')]
    for i, entry in enumerate(entries):
        # Trousers go under a dress, even if they were put on later.
        if entry.sub == 'Bottoms' and long and long[0] < i:
            out.insert(long[0], out.pop(i))
    return out


def points(o):
    out = np.empty(len(o.data.vertices) * 3, np.float32)
    o.data.attributes['position'].data.foreach_get('vector', out)
    return out.reshape(-1, 3).astype(float)


def put_points(o, P):
    o.data.attributes['position'].data.foreach_set('vector', P.astype(np.float32).reshape(-1))
    o.data.update()


def weights(fig, r, o):
    """A part's bones and weights. If its surface was made anew, each point takes the weights of the nearest point on
    the body."""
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


def grounded(o):
    """True for what a figure stands on: its feet and shoes, but not the hem of its cape."""
    f = parts.facts(o)
    if f['kind'] == 'figure':
        return True
    entry = worn_entry(f['design']['part'])
    return entry.kind == 'base' or entry.sub in ('Shoes', 'Tails')


OFF = 'off bones'
LYING = 1.5
SOLE = 0.7
"""Height in mm up to which bare feet and paws are pressed flat. They are round below, so a print would
otherwise begin on a few dots."""


def pressed_flat(z):
    """Returns new heights for cloth that would hang below the ground. It is pressed flat, but keeps some
    thickness."""
    return np.where(z < LYING, LYING * np.exp((np.minimum(z, LYING) - LYING) / LYING), z)


def laid(o, P, free, low):
    """Moves a part's points to `P`. `free` is where its bones alone would put them. Cloth that would hang below the
    ground is laid on it. The difference to `free` is stored, so that `lifted` can undo it."""
    P = P - (0, 0, low)
    if not grounded(o):
        P[:, 2] = pressed_flat(P[:, 2])
    elif parts.facts(o)['kind'] == 'figure':
        P[P[:, 2] < SOLE, 2] = 0
    off = P - (free - (0, 0, low))
    old = o.data.attributes.get(OFF)
    if old:
        o.data.attributes.remove(old)
    if np.abs(off).max() > 1e-6:
        made_ = o.data.attributes.new(OFF, 'FLOAT_VECTOR', 'POINT')
        made_.data.foreach_set('vector', off.astype(np.float32).reshape(-1))
    put_points(o, P)


def lifted(o):
    """Returns the part's points where its bones alone have put them, before cloth was laid on the ground."""
    P = points(o)
    old = o.data.attributes.get(OFF)
    if old:
        off = np.empty((len(P), 3), np.float32)
        old.data.foreach_get('vector', off.reshape(-1))
        P = P - off
    return P


def posed(fig, o, names, W, rest, new):
    """Moves a part from the rest pose to another pose. Returns its points where its bones alone put them, and
    where they really lie."""
    free = rig.posed(fig.rig, names, W, rest, new)
    if 'design' not in parts.facts(o) or not getattr(fig, 'apart', 0):
        return free, free
    if not worn_entry(parts.facts(o)['design']['part']).more.get('skirt'):
        return free, free
    return free, draped(fig, new, names, W, rest, free)


SUNK = 0.4
"""How deep feet are sunk into a base, in mm. Round feet would otherwise only touch it."""


def below(base, feet):
    """Returns how far to move a base so that it carries the feet: sideways and up. Sideways it moves only as
    far as necessary, and toes may reach over its edge. If the base moved farther, a sitting figure would fall
    over backwards."""
    wide = 0.9 * np.abs([base.min(0), base.max(0)])[:, :2].min()
    steps = np.linspace(0, 1, 41)[:, None] * (feet.min(0) + feet.max(0)) / 2
    over = [max(np.linalg.norm(feet - step, axis=1).mean() - wide, 0) for step in steps]
    return np.append(steps[np.argmin(over)], SUNK)


ARMS = ('arm', 'fore', 'hand', 'fing', 'tip', 'thumb', 'head')


def all_posed(fig, rows, new):
    """For each row (part, bones, weights, points in the rest pose): the part, its points where its bones
    alone put them, and where they really lie."""
    out = [(o, *posed(fig, o, names, W, P, new)) for o, names, W, P in rows]
    for i, (o, free, P) in enumerate(out):
        if extra(o, 'tight'):
            trunk = [
                Q[W[:, [n in ('hips', 'chest') for n in names]].sum(1) > 0.3]
                for (other, names, W, _), (_, _, Q) in zip(rows, out)
                if 'design' not in parts.facts(other) or covers(other)
            ]
            out[i] = o, free, girt(new['hips'], P, np.concatenate(trunk))
        if not capelike(o):
            continue
        # The cape doesn't hang over arms, which swing beside it, or over wings, which come through it.
        behind = [
            Q[W[:, [n.startswith(ARMS) for n in names]].sum(1) < 0.5]
            for (other, names, W, _), (_, _, Q) in zip(rows, out)
            if bears(other)
        ]
        R, t = new['chest']
        out[i] = o, free, hung(R @ fig.A[0] + t, P, np.concatenate(behind))
    return out


def extra(o, key):
    f = parts.facts(o)
    return 'design' in f and worn_entry(f['design']['part']).more.get(key, False)


def capelike(o):
    return extra(o, 'cape')


def bears(o):
    """True if a cape hangs over this part."""
    f = parts.facts(o)
    return 'design' not in f or not (capelike(o) or worn_entry(f['design']['part']).cat == 'fantasy')


def padding(fig, clothes):
    """How far clothes keep the hands off the waist. `clothes`: (bones, weights, points in the rest pose) of
    each."""
    _, _, z = poses.reach(fig, 'waist')
    skin = np.interp(z, fig.R[:, 0], fig.R[:, 1])
    far = 0.0
    for names, W, P in clothes:
        trunk = W[:, [i for i, n in enumerate(names) if n in ('hips', 'chest')]].sum(1) > 0.8
        wide = np.abs(P[trunk & (np.abs(P[:, 2] - z) < 4), 0])
        far = max(far, wide.max(initial=0) - skin)
    return float(far)


def repose(part, r, change, dressed=False):
    """Moves everything from the pose in `r` to the one after `change(r)`, and stores the new record. `dressed`: the
    clothes have changed, so other skin is covered."""
    fig = figure(part)
    group = [part, *worn(part)]
    old = moves(fig, r)
    loose, bases = [], []
    for o in group:
        names, W = weights(fig, r, o)
        if names == ['base']:
            bases.append(o)
        else:
            loose.append([o, names, W, rig.posed(fig.rig, names, W, lifted(o), None, old)])
    change(r)
    r['drop'], r['planted'] = 0, True
    new = moves(fig, r)
    plain = [o for o in group if 'made' in parts.facts(o) and not parts.by_hand(o)]
    if dressed and not fig.four_legs:
        for row, P in zip(loose, tucked(fig, [(o, P) for o, _, _, P in loose], r.get('tail', False))):
            row[3] = P
        r['room'] = padding(fig, [row for o, *row in loose[1:] if covers(o)])
        new = moves(fig, r)
    elif dressed and fig.four_legs:
        hat = any(extra(o, 'hat') for o in group[1:])
        loose[0][3] = maned(fig, part, loose[0][3], fig.features(r['face'], r['strength']), hat)
    rows = all_posed(fig, loose, new)
    low = min(P[:, 2].min() for o, _, P in rows if grounded(o))
    for o, free, P in rows:
        laid(o, P, free, low)
    if bases:
        feet = np.concatenate([P[P[:, 2] < low + SUNK, :2] for o, _, P in rows if grounded(o)])
    for o in bases:
        P = lifted(o)
        laid(o, P + below(P, feet), P, 0)
    for o in plain:
        made.remember(o, parts.facts(o)['made'][-1])
    r['drop'] = float(low)
    parts.note(part, figure=r)
