"""Turns bits into surfaces that can be posed. A bit is a small solid with a color and what moves it, see
tailor.py."""

import numpy as np

from scene import surface
from scene.surface import Surface

from .field import mesh, settle, unit

STEP = 1.1


def suit(fig):
    """Returns a function that is negative where the body's plain suit covers it."""
    R, L, A = fig.R, fig.L, fig.A
    top = A[0][2] - 0.04 * (A[0][2] - L[0][2])
    neck = R[:, 1][np.argmin(np.abs(R[:, 0] - top))]
    leg = L[0] + (L[1] - L[0]) * 0.30
    way = unit(L[1] - L[0])
    arm, torso = fig.skin('arm', 'fore', 'hand'), fig.skin('torso', 'leg')

    def g(P):
        Q = np.abs(P) * (1, 0, 0) + P * (0, 1, 1)
        # The suit is scooped at the neck and has straps.
        line = top + 1.5 - 5.5 * np.exp(-((Q[:, 0] / (0.42 * neck)) ** 4)) * (1 + 0.35 * np.sign(-Q[:, 1]))
        over = np.maximum(Q[:, 2] - line, torso(Q) - arm(Q) - 0.6)
        return np.maximum(over, (Q - leg) @ way)

    return g


def edges(faces):
    e = np.stack([faces.ravel(), np.roll(faces, -1, 1).ravel()], 1)
    return np.unique(np.sort(e[e[:, 0] != e[:, 1]], 1), axis=0)


def crossed(points, v, faces, g):
    """Returns the edges that cross the line where g = 0, and how far along each edge it crosses. `g` may jump
    there, so its values can't be interpolated."""
    e = edges(faces)
    e = e[v[e[:, 0]] * v[e[:, 1]] < 0]
    a, b = points[e[:, 0]], points[e[:, 1]]
    low, high = np.zeros(len(e)), np.ones(len(e))
    for _ in range(10):
        t = (low + high) / 2
        same_side = (g(a + (b - a) * t[:, None]) < 0) == (v[e[:, 0]] < 0)
        low, high = np.where(same_side, t, low), np.where(same_side, high, t)
    return e, (low + high) / 2


def halved(points, faces, g):
    """Cuts faces along the line g = 0, so that the border between two colors is clean. Also returns which faces lie
    inside."""
    v = g(points)
    v[v == 0] = 1e-9
    e, t = crossed(points, v, faces, g)
    # Move points that are nearly on the line onto it, or the cut would leave splinters.
    for end, far in ((0, t), (1, 1 - t)):
        p, q, far = (x[far < 0.25] for x in (e[:, end], e[:, 1 - end], far))
        p, first = np.unique(p, return_index=True)
        points[p] += (points[q[first]] - points[p]) * far[first, None]
        v[p] = 0
    low, high = v[faces].min(1) < 0, v[faces].max(1) > 0
    rest, mixed = faces[~(low & high)], faces[low & high]
    mixed = np.concatenate([mixed[:, [0, 1, 2]], mixed[:, [0, 2, 3]]])
    mixed = mixed[mixed[:, 1] != mixed[:, 2]]
    e, t = crossed(points, v, mixed, g)
    new = {tuple(k): len(points) + i for i, k in enumerate(e.tolist())}
    points = np.concatenate([points, points[e[:, 0]] + (points[e[:, 1]] - points[e[:, 0]]) * t[:, None]])
    v = np.concatenate([v, np.zeros(len(e))])
    cut = []
    for corners in mixed.tolist():
        ring = []
        for a, b in zip(corners, corners[1:] + corners[:1]):
            ring += [a, new[k]] if (k := (min(a, b), max(a, b))) in new else [a]
        for side in (-1, 1):
            part = [i for i in ring if v[i] * side >= 0]
            if any(v[i] for i in part):
                cut.append((part + part[-1:])[:4])
    faces = np.concatenate([rest, np.array(cut, faces.dtype).reshape(-1, 4)])
    inside = v[faces].min(1) < 0
    on = (v[faces] == 0).all(1)
    inside[on] = g(points[faces[on]].mean(1)) < 0
    return points, faces, inside


def body(fig):
    """Skin (color 0) and suit (color 1) as one closed surface."""
    low, high = fig.box
    points, faces = mesh(fig.field, low, high, STEP, mirror=True)
    color = 0
    if fig.spec.get('suit'):
        points, faces, inside = halved(points, faces, fig.marking if fig.four_legs else suit(fig))
        color = inside.astype(np.int32)
    return from_solid((points, faces), color)


def from_solid(s, color=0):
    """Makes a Surface of (points, faces). A quad that repeats its last corner is a triangle."""
    points, faces = s
    faces = np.asarray(faces, np.int32)
    if faces.shape[1] == 3:
        return surface.from_triangles(points, faces, color)
    sizes = np.where(faces[:, 2] == faces[:, 3], 3, 4).astype(np.int32)
    keep = np.ones(faces.shape, bool)
    keep[sizes == 3, 3] = False
    color = np.broadcast_to(np.asarray(color, np.int32), len(faces)).copy()
    return Surface(np.asarray(points, float), faces[keep], sizes, color)


def from_bits(fig, bits, palette=()):
    """Joins bits (color, solid, what moves it) into one surface. Returns it with its list of colors, and the
    bones and weights of its points."""
    palette = list(palette)
    shapes, names, rows = [], [], []
    for c, s, how in bits:
        c = c.lower()
        if c not in palette:
            palette.append(c)
        shapes.append(from_solid(s, palette.index(c)))
        rows.append(follow(fig, how, shapes[-1].points))
        names += [n for n in rows[-1][0] if n not in names]
    W = np.zeros((sum(len(s.points) for s in shapes), len(names)))
    at = 0
    for own, w in rows:
        W[at : at + len(w), [names.index(n) for n in own]] = w
        at += len(w)
    return surface.merged(shapes), palette, names, W


def follow(fig, how, P):
    """Returns the bones that move the points of a bit, and their weights. `how`: what moves the bit, see
    tailor.py."""
    if how == 'cloth':
        if not fig.four_legs:
            # Give cloth the weights of the skin below it. By its own position, a wide side would follow the
            # arm.
            for _ in range(3):
                P = settle(fig.field, P, 9)
        return fig.weights(P)
    if how == 'fishtail':
        # A fish's tail is one limb around both legs, so each leg moves it by half.
        hip, knee = fig.L[0][2], fig.L[1][2]
        down = np.clip((hip + 5 - P[:, 2]) / 14, 0, 1)
        shin = np.clip((knee + 5 - P[:, 2]) / 10, 0, 1)
        rows = [1 - down, *(w / 2 for w in (down * (1 - shin), down * shin) for _ in '12')]
        return ['hips', 'leg_l', 'leg_r', 'shin_l', 'shin_r'], np.stack(rows, 1)
    if how == 'skirt':
        # The hips move the top, then the thighs, then the shins. Both sides are blended, so that the cloth doesn't
        # tear.
        hip, knee = fig.L[0][2], fig.L[1][2]
        down = np.clip((hip + 5 - P[:, 2]) / (hip + 5 - knee) / 0.5, 0, 1)
        # Above the knee, the back of a skirt hangs down more than it follows the thighs. Otherwise it would stand
        # out like a disc when the figure sits.
        behind = np.clip(P[:, 1] / (2.2 * fig.L[0][0]) + 0.2, 0, 1) * np.clip(
            1 + 4 * (P[:, 2] - knee) / (hip - knee), 0, 1
        )
        down = down * (1 - 0.6 * behind)
        shin = np.clip((knee + 3 - P[:, 2]) / (0.5 * (hip - knee)), 0, 1) * 0.9
        side = 0.5 + 0.5 * np.clip(P[:, 0] / (fig.L[0][0] * 1.2), -1, 1)
        down, shin, side = (v * v * (3 - 2 * v) for v in (down, shin, side))
        rows = [1 - down, *(w * s for w in (down * (1 - shin), down * shin) for s in (side, 1 - side))]
        return ['hips', 'leg_l', 'leg_r', 'shin_l', 'shin_r'], np.stack(rows, 1)
    if how == 'cape':
        t = np.clip((fig.A[0][2] - P[:, 2]) / 40, 0, 1)[:, None]
        return ['chest', 'hips'], np.concatenate([1 - t, t], 1)
    return [how], np.ones((len(P), 1))


# Weights are stored in the mesh, as one number per point for each bone. So they survive cuts and finer faces.
MARK = 'bone '


def keep_weights(mesh_, names, W):
    # Remove old weights by name, because each removal moves the others in memory.
    for name in [a.name for a in mesh_.attributes if a.name.startswith(MARK)]:
        mesh_.attributes.remove(mesh_.attributes[name])
    for i, n in enumerate(names):
        if W[:, i].max(initial=0) > 0:
            a = mesh_.attributes.new(MARK + n, 'FLOAT', 'POINT')
            a.data.foreach_set('value', W[:, i].astype(np.float32))


def weights(mesh_):
    """The mesh's bones and weights, or None if its surface was made anew."""
    names, cols = [], []
    for a in mesh_.attributes:
        if a.name.startswith(MARK):
            v = np.empty(len(mesh_.vertices), np.float32)
            a.data.foreach_get('value', v)
            names.append(a.name[len(MARK) :])
            cols.append(v)
    if not names:
        return None
    W = np.stack(cols, 1).astype(float)
    total = W.sum(1, keepdims=True)
    if (total < 1e-3).any():
        return None
    return names, W / total
