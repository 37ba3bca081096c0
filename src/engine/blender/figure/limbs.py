"""Takes limbs off at their joints, with the clothes on them."""

import numpy as np

from scene import parts

from .sever import severed
from .state import figure, moves, record, weights

JOINTS = {
    'arm@shoulder': ('arm', 0.14, ('arm', 'fore', 'hand', 'fing', 'tip', 'thumb')),
    'arm@elbow': ('arm', 1.0, ('fore', 'hand', 'fing', 'tip', 'thumb')),
    'hand@wrist': ('arm', 1.94, ('hand', 'fing', 'tip', 'thumb')),
    'leg@hip': ('leg', 0.22, ('leg', 'shin', 'foot')),
    'leg@knee': ('leg', 1.0, ('shin', 'foot')),
    'foot@ankle': ('leg', 1.9, ('foot',)),
}


def joint(fig, target, more=0.0):
    """Place and direction of a cut on the body in its rest pose, the bones beyond it, and the bone that moves
    it."""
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
    """The cut in the world: a place, and the direction towards the limb."""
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
        out.append(
            {'id': parts.id_of(part), 'name': parts.facts(part)['name'], 'found': list(cuts), 'cuts': cuts}
        )
    return out


def cut(part, target, sunk=0.0):
    """Takes a limb off. Returns (rest, limb, place, direction). The first two are closed surfaces in the world, with
    the part's color indices.

    A plane alone would cut through the whole body. `part` may also be something that the figure wears, because a
    sleeve goes with its arm. Returns None if the limb doesn't reach into the part.
    """
    own = part if 'figure' in parts.facts(part) else parts.find(parts.facts(part)['on'])
    fig, r = figure(own), record(own)
    names, W = weights(fig, r, part)
    _, _, bones, _ = joint(fig, target)
    share = W[:, [i for i, n in enumerate(names) if n in bones]].sum(1)
    s = parts.shape(part, True, True)
    # Move the cut farther out along the limb until it no longer runs into the body. Short arms separate from the
    # body only near the elbow.
    for more in np.arange(0, 0.84 if target.endswith(('shoulder', 'hip')) else 0.5, 0.04):
        at, normal = plane(own, target, more)
        found = severed(s, share, at, normal, sunk)
        if found or target.startswith('head'):
            break
    return (*found, at, normal) if found else None
