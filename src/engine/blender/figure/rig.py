"""Joints, poses, and how a surface follows them.

At rest no bone is turned, and all use the figure's own axes (left is +x, front is -y). A pose says where limbs
point, so it fits every body. Each point moves like a solid, with the blended motion of its bones, so nothing shrinks
at a bend. The way back to rest is exact, so even sculpted or cut figures can be posed.
"""

from dataclasses import dataclass

import numpy as np

from .field import unit


def turn(axis, degrees):
    x, y, z = unit(axis)
    a = np.radians(degrees)
    K = np.array([[0, -z, y], [z, 0, -x], [-y, x, 0]])
    return np.eye(3) + np.sin(a) * K + (1 - np.cos(a)) * K @ K


def between(a, b):
    """The shortest rotation from direction a to direction b."""
    a, b = unit(a), unit(b)
    axis = np.cross(a, b)
    s, c = np.linalg.norm(axis), float(a @ b)
    if s < 1e-6:
        return np.eye(3) if c > 0 else turn((0, 1, 0) if abs(a[1]) < 0.9 else (1, 0, 0), 180)
    return turn(axis, np.degrees(np.arctan2(s, c)))


def quat(R):
    """A rotation matrix as a quaternion (w, x, y, z)."""
    t = np.trace(R)
    if t > 0:
        s = np.sqrt(t + 1) * 2
        return np.array([s / 4, (R[2, 1] - R[1, 2]) / s, (R[0, 2] - R[2, 0]) / s, (R[1, 0] - R[0, 1]) / s])
    i = int(np.argmax(np.diag(R)))
    j, k = (i + 1) % 3, (i + 2) % 3
    s = np.sqrt(max(R[i, i] - R[j, j] - R[k, k] + 1, 1e-12)) * 2
    q = np.zeros(4)
    q[0] = (R[k, j] - R[j, k]) / s
    q[1 + i], q[1 + j], q[1 + k] = s / 4, (R[j, i] + R[i, j]) / s, (R[k, i] + R[i, k]) / s
    return q


def matrix(q):
    w, x, y, z = np.asarray(q) / np.linalg.norm(q)
    return np.array(
        [
            [1 - 2 * (y * y + z * z), 2 * (x * y - w * z), 2 * (x * z + w * y)],
            [2 * (x * y + w * z), 1 - 2 * (x * x + z * z), 2 * (y * z - w * x)],
            [2 * (x * z - w * y), 2 * (y * z + w * x), 1 - 2 * (x * x + y * y)],
        ]
    )


def times(a, b):
    """Products of quaternions, row by row."""
    aw, av, bw, bv = a[..., :1], a[..., 1:], b[..., :1], b[..., 1:]
    return np.concatenate(
        [aw * bw - (av * bv).sum(-1, keepdims=True), aw * bv + bw * av + np.cross(av, bv)], -1
    )


@dataclass
class Rig:
    bones: dict
    """{name: (parent or '', joint)}. Parents come first."""

    def joint(self, name):
        return np.asarray(self.bones[name][1], float)

    def place(self, local, drop=0.0):
        """Turns local rotations {bone: 3x3} into motions {bone: (rotation, shift)}. `drop` lowers everything."""
        out = {}
        for name, (parent, joint) in self.bones.items():
            j = np.asarray(joint, float)
            R, t = out[parent] if parent else (np.eye(3), np.array([0, 0, -drop]))
            L = local.get(name)
            at = R @ j + t
            if L is not None:
                R = R @ L
            out[name] = R, at - R @ j
        return out


def duals(rig, moves, names):
    """The motion of each bone as a dual quaternion (8 numbers). Its sign matches that of the parent bone, or a limb
    would turn the long way round."""
    real = {}
    for name, (parent, _) in rig.bones.items():
        q = quat(moves[name][0])
        if parent and q @ real[parent] < 0:
            q = -q
        real[name] = q
    rows = []
    for name in names:
        q, t = real[name], np.concatenate([[0], moves[name][1]])
        rows.append(np.concatenate([q, times(t, q) / 2]))
    return np.array(rows)


def blended(rig, moves, names, W):
    D = W @ duals(rig, moves, names)
    return D / np.linalg.norm(D[:, :4], axis=1, keepdims=True)


def follow(D, P):
    q, d = D[:, :4], D[:, 4:]
    w, v = q[:, :1], q[:, 1:]
    out = P + 2 * np.cross(v, np.cross(v, P) + w * P)
    return out + 2 * (w * d[:, 1:] - d[:, :1] * v + np.cross(v, d[:, 1:]))


def undo_follow(D, P):
    q = D * np.array([1, -1, -1, -1] * 2)
    return follow(q, P)


def posed(rig, names, W, P, new, old=None):
    """Moves points from the pose `old` to the pose `new`. None is the rest pose."""
    if old is not None:
        P = undo_follow(blended(rig, old, names, W), P)
    return P if new is None else follow(blended(rig, new, names, W), P)


def mix(a, b, t):
    """The pose between a (t = 0) and b (t = 1), as local rotations."""
    out = {}
    for name in {*a, *b}:
        p, q = quat(a.get(name, np.eye(3))), quat(b.get(name, np.eye(3)))
        if p @ q < 0:
            q = -q
        o = np.arccos(np.clip(p @ q, -1, 1))
        s = np.sin(o)
        r = p * (1 - t) + q * t if s < 1e-4 else (np.sin((1 - t) * o) * p + np.sin(t * o) * q) / s
        out[name] = matrix(r)
    return out
