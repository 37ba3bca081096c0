"""Figures as parts of the open model. The edit operations, the starters and the motion tools call these functions.

A figure is one part. Its facts have `figure`, which is the record that the page reads (body, pose, hands, skin,
sliders, outfits). It also has `face`, `strength`, `held` and `drop`, so that the figure can be built again. What it
wears or holds are parts of kind 'worn', with `on` (the figure's id) and `design` (part and params). `part` is always
the Blender object.

    wear(part, id, params)              puts a Library part on; the new part
    rewear(worn, params)                the same part with other settings
    pose(part, pose, hands, sliders)    sliders by name; those left out keep their value
    skin(part, color)   shape(part, sliders)   express(part, face, strength)   dress(part, outfit, colors)
    minify(part, height, base, resin)   one printable body; a new part of kind 'mini'
    landmarks(targets)                  [{id, name, found, cuts: {target: {at, normal}}}] for all figures
    cut(part, target)                   (rest, limb, at, normal): two closed surfaces in the world; or None
    adopt(part, joints)                 makes an imported character movable
    Film(part, spec)                    .seconds, .show(t) moves figure and clothes to that moment, .end() back
"""

import numpy as np

from scene import colors, parts, solid, surface
from wire import Refused

from . import build, rig
from .clothes import changed, dress, rewear, wear
from .face import FACES
from .film import Film
from .limbs import cut, landmarks
from .mini import minify
from .outfits import COMES, HAIR
from .state import body, figure, fresh, moves, put_points, record, repose, rested, worn

__all__ = [
    'Film',
    'adopt',
    'changed',
    'cut',
    'dress',
    'express',
    'landmarks',
    'make_figure',
    'minify',
    'pose',
    'rewear',
    'shape',
    'skin',
    'wear',
    'worn',
]


def make_figure(name, label, bare=False):
    """Adds a body to the scene, with its usual clothes. Returns its parts, the figure first."""
    fig = body(name)
    s, palette, names, W = body_and_face(
        fig, 'smile', 1, [fig.spec['skin'], fig.spec.get('suit') or fig.spec['skin']]
    )
    r = fresh(fig, name, fig.spec['skin'])
    part = parts.make(label, s, palette, 'figure', figure=r)
    build.keep_weights(part.data, names, W)
    put_points(part, rig.posed(fig.rig, names, W, s.points, moves(fig, r)))
    repose(part, r, lambda r: None)
    out = [part]
    if not bare and name in COMES:
        hair, clothes = COMES[name]
        for id, params in hair:
            out.append(wear(part, id, params, HAIR.get(name), last=False))
        for id, color in clothes:
            out.append(wear(part, id, {}, color, last=False))
        changed(part)
    return out


def body_and_face(fig, face, strength, palette):
    """Body and face as one surface, its list of colors, and the bones and weights that move it."""
    s = build.body(fig)
    names, W = fig.weights(s.points)
    f, palette, own, more = build.from_bits(fig, fig.features(face, strength), palette)
    # The face moves with the head. Every body has this bone, so it is among the names.
    rows = np.zeros((len(more), len(names)))
    rows[:, [names.index(n) for n in own]] = more
    return surface.merged([s, f]), palette, names, np.concatenate([W, rows])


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

    repose(part, r, change)


def skin(part, color):
    r, now = record(part), parts.palette(part)
    # On painted figures the skin's color can be anywhere in the list.
    slot = now.index(r['skin']) if r['skin'] in now else 0
    part.data.materials[slot] = colors.material(color, parts.facts(part).get('finish', 'matte'))
    r['skin'] = color
    parts.note(part, figure=r)


def shape(part, sliders):
    """Applies the shape sliders, and builds the body and everything it wears again."""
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
    repose(part, record(part), lambda r: None, True)


def painted(part):
    """The body's surface and colors if the owner has painted it, else None."""
    r = record(part)
    if r['body'] == 'own':
        return None
    now, plain = parts.shape(part, plain=True), rested(figure(part))[0]
    piece = now.shells()
    skin = piece == piece[0]
    # Figures from older versions have another mesh. It is unknown whether they were painted, so their colors
    # stay.
    if skin.sum() == len(plain.sizes) and (now.colors[skin] == plain.colors).all():
        return None
    return now.faces_kept(skin), parts.palette(part)


def rebuilt(part, paint):
    r, fig = record(part), figure(part)
    now = parts.palette(part)
    if paint:
        now = [r['skin'], fig.spec.get('suit') or r['skin']]
    s, palette, names, W = body_and_face(
        fig, r['face'], r['strength'], (now * 2)[:2] if len(now) < 2 else now[:2]
    )
    P = rig.posed(fig.rig, names, W, s.points, moves(fig, r))
    if paint:
        n = len(rested(fig)[0].sizes)
        old, tints = paint
        body_ = surface.Surface(P, s.corners, s.sizes, s.colors.copy()).faces_kept(
            np.arange(len(s.sizes)) < n
        )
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
    repose(part, record(part), lambda r: None, True)


def adopt(part, joints=None):
    from .adopted import Adopted, find_joints

    s = parts.shape(part)
    joints = find_joints(s.points, joints or {})
    fig = Adopted(joints)
    r = fresh(fig, 'own', parts.palette(part)[0], shapes=False) | {
        'joints': joints,
        'pose': 'rest',
        'outfits': [],
    }
    r['poses'] = ['rest', *r['poses']]
    names, W = fig.weights(s.points, s.edges())
    build.keep_weights(part.data, names, W)
    parts.note(part, kind='figure', figure=r)
