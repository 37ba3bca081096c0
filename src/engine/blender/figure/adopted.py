"""An imported character made movable: joints found by its shape or clicked by the owner."""

import numpy as np

from .field import unit
from .rig import Rig

SOFT = 0.045


def find_joints(points, given):
    """All joints of a standing character, arms away from its sides, from its outline."""
    low, high = points.min(0), points.max(0)
    tall = high[2] - low[2]
    x, y, z = points.T
    # Of all of it: hair often falls to one side.
    mid = float(np.median(x))
    at = lambda u: low[2] + tall * u
    ring = lambda u, t=0.02: points[np.abs(z - at(u)) < tall * t]
    deep = lambda u: float(np.median(ring(u)[:, 1])) if len(ring(u)) else float((low[1] + high[1]) / 2)
    # The neck is the narrowest place below the head; big heads have it lower.
    wide = []
    levels = np.linspace(0.55, 0.9, 36)
    for u in levels:
        r = ring(u, 0.01)
        near_ = np.abs(r[:, 0] - mid) if len(r) else np.zeros(1)
        wide.append(np.percentile(near_, 90) if len(r) > 4 else 9e9)
    neck = float(levels[int(np.argmin(wide))])
    body = neck
    hand = (
        points[np.argmax(x - mid)]
        if high[0] - mid > mid - low[0]
        else points[np.argmin(x)] * (-1, 1, 1) + (2 * mid, 0, 0)
    )
    # Arms hang or point out: the tip is the farthest point above the knees.
    up = points[z > at(0.25 * body)]
    hand = up[np.argmax(np.abs(up[:, 0] - mid))].copy()
    hand[0] = mid + abs(hand[0] - mid)
    arm = hanging(points, mid, tall, low[2], body)
    if len(arm) > 4:
        hand = arm[-1, :3].copy()
    chest = ring(body * 0.86)
    half = float(np.percentile(np.abs(chest[:, 0] - mid), 55)) if len(chest) else tall * 0.1
    shoulder = np.array([mid + min(half, tall * 0.13), deep(body * 0.88), at(body * 0.93)])
    wrist = shoulder + (hand - shoulder) * 0.82
    elbow = (shoulder + wrist) / 2
    if len(arm) > 4:
        # It hangs in a bow.
        elbow[:2] = arm[np.abs(arm[:, 2] - elbow[2]).argmin(), :2]
    foot_ = points[(z < at(0.08)) & (x > mid)]
    fx = float(np.median(foot_[:, 0])) if len(foot_) else mid + tall * 0.06
    hip = np.array([mid + (fx - mid) * 0.8, deep(body * 0.55), at(body * 0.56)])
    ankle = np.array([fx, deep(0.06), at(0.05)])
    found = {
        'neck': np.array([mid, deep(neck), at(neck)]),
        'head': np.array([mid, deep(min(neck + 0.05, 0.95)), at(neck + 0.03)]),
        'shoulder_l': shoulder,
        'elbow_l': elbow,
        'wrist_l': wrist,
        'hip_l': hip,
        'knee_l': (hip + ankle) / 2 - (0, 0.01 * tall, 0),
        'ankle_l': ankle,
    }
    for k, v in given.items():
        v = np.asarray(v, float)
        if k.endswith('_r') and k[:-2] + '_l' not in given:
            k, v = k[:-2] + '_l', v * (-1, 1, 1) + (2 * mid, 0, 0)
        if k in found:
            found[k] = v
    return {k: [round(float(c), 4) for c in v] for k, v in found.items()} | {
        'low': low.tolist(),
        'high': high.tolist(),
    }


def hanging(points, mid, tall, ground, body):
    """The middles of an arm that hangs beside the body, from the armpit down to the fingertips, each with how far
    from the middle the arm begins there; none for other arms."""
    out = []
    side = np.abs(points[:, 0] - mid)
    for u in np.arange(body * 0.85, 0.2, -0.01):
        near_ = np.abs(points[:, 2] - ground - tall * u) < 0.01 * tall
        x = np.sort(side[near_])
        gaps = np.diff(x)
        found = np.flatnonzero((gaps > 0.006 * tall) & (x[:-1] > 0.07 * tall))
        if not len(found):
            if len(out) > 4:
                break
            out = []
            continue
        edge = x[found[0]] + gaps[found[0]] / 2
        outer = points[near_ & (side > edge)]
        middle = mid + np.abs(outer[:, 0] - mid).mean()
        if out and abs(middle - out[-1][0]) > 0.03 * tall:
            # That is the hip already, below the fingertips.
            break
        out.append((middle, outer[:, 1].mean(), ground + tall * u, edge))
    return np.array(out).reshape(-1, 4)


ARM = ('arm', 'fore', 'hand')


def kept_apart(points, names, W, joints):
    """Hanging arms lie beside hips and thighs: what is across the gap doesn't go with them."""
    low, high = joints['low'], joints['high']
    tall, mid = high[2] - low[2], joints['neck'][0]
    arm = hanging(points, mid, tall, low[2], (joints['neck'][2] - low[2]) / tall)
    if len(arm) < 5:
        return W
    # Above, sleeves may touch the flanks: from there the border runs on to the shoulder.
    shoulder = np.array(joints['shoulder_l'])
    pit = shoulder - (0, 0, 0.1 * tall)
    if pit[2] > arm[0, 2]:
        arm = np.concatenate([[(*pit, pit[0] - mid)], arm])
    z, side = points[:, 2], np.abs(points[:, 0] - mid)
    edge = np.interp(-z, -arm[:, 2], arm[:, 3])
    within = (z < arm[0, 2]) & (z > arm[-1, 2] - 0.02 * tall)
    arms = np.array([n[:-2] in ARM for n in names])
    outer = within & (side > edge)
    inner = (within & ~outer) | (z < arm[-1, 2] - 0.02 * tall)
    W = W.copy()
    W[np.ix_(inner, arms)] = 0
    W[np.ix_(outer, ~arms)] = 0
    # Whoever has nothing left goes with the nearest limb of its own kind.
    empty = np.flatnonzero(W.sum(1) < 1e-6)
    for i in empty:
        own = [
            k
            for k, n in enumerate(names)
            if (n[:-2] in ARM) == bool(outer[i])
            and n[-2:] in ('_l' if points[i, 0] > mid else '_r',)
            or (not outer[i] and n == 'hips')
        ]
        near_ = min(own, key=lambda k: np.linalg.norm(points[i] - joint_of(joints, names[k], mid)))
        W[i, near_] = 1
    return W / W.sum(1, keepdims=True)


def joint_of(joints, name, mid):
    limb_ = {
        'arm': 'shoulder_l',
        'fore': 'elbow_l',
        'hand': 'wrist_l',
        'leg': 'hip_l',
        'shin': 'knee_l',
        'foot': 'ankle_l',
    }
    at = np.array(joints[limb_.get(name[:-2], 'hip_l')], float)
    if name == 'hips':
        at[0] = mid
    elif name.endswith('_r'):
        at[0] = 2 * mid - at[0]
    return at


class Adopted:
    """Answers what poses ask of a figure."""

    four_legs = False
    shapes = []

    def __init__(self, joints):
        J = {k: np.array(v, float) for k, v in joints.items()}
        self.J = J
        mid = J['neck'][0]
        self.tall = J['high'][2] - J['low'][2]
        k = self.tall / 150
        self.A = np.array([J['shoulder_l'], J['elbow_l'], J['wrist_l']])
        self.L = np.array([J['hip_l'], J['knee_l'], J['ankle_l']])
        half = max(J['shoulder_l'][0] - mid, 1e-3)
        z0, z1 = self.L[0][2], J['neck'][2]
        self.R = np.array(
            [(z0 + (z1 - z0) * u, half * 0.85, half * 0.6, J['neck'][1]) for u in np.linspace(0, 1, 6)]
        )
        self.w, self.c = (
            (J['high'][2] - J['neck'][2]) / 2,
            (J['neck'] + J['high'] * (0, 0, 1) + J['neck'] * (1, 1, 0)) / 2,
        )
        along = unit(self.A[2] - self.A[1])
        t = unit(np.array([0, -1.0, 0]) + along[1] * along)
        self.palm = along, t, np.cross(t, along) * -np.sign(np.cross(t, along)[0] or 1)
        self.spec = {'hand': k, 'legr': (6 * k,) * 5, 'armr': (4 * k,) * 5}
        self.mid = mid
        bones = {
            'hips': ('', (mid, self.L[0][1], z0)),
            'chest': ('hips', (mid, self.L[0][1], z0 + (z1 - z0) * 0.35)),
            'neck': ('chest', tuple(J['neck'])),
            'head': ('neck', tuple(J['head'])),
        }
        for side, x in (('_l', 1), ('_r', -1)):
            for limb_, names, up in (
                (self.A, ('arm', 'fore', 'hand'), 'chest'),
                (self.L, ('leg', 'shin', 'foot'), 'hips'),
            ):
                for p, n in zip(limb_, names):
                    bones[n + side] = (up, tuple((p - (mid, 0, 0)) * (x, 1, 1) + (mid, 0, 0)))
                    up = n + side
        self.rig = Rig(bones)

    def weights(self, P):
        """By the distance to each bone's middle line."""
        P = np.asarray(P, float)
        end = {}
        for n, (up, j) in self.rig.bones.items():
            if up and (
                up not in end or n in ('chest', 'neck', 'head', 'fore_l', 'fore_r', 'shin_l', 'shin_r')
            ):
                end[up] = np.array(j)
        end['head'] = np.array([self.mid, self.J['head'][1], self.J['high'][2]])
        for side, x in (('_l', 1), ('_r', -1)):
            wrist, elbow = self.rig.joint('hand' + side), self.rig.joint('fore' + side)
            end['hand' + side] = wrist + (wrist - elbow) * 0.5
            ankle = self.rig.joint('foot' + side)
            end['foot' + side] = ankle + (0, -0.09 * self.tall, -0.02 * self.tall)
        names = list(self.rig.bones)
        E = []
        for n in names:
            a = self.rig.joint(n)
            ab = end[n] - a
            t = np.clip((P - a) @ ab / max(ab @ ab, 1e-9), 0, 1)
            d = np.linalg.norm(P - a - t[:, None] * ab, axis=1)
            # The trunk is thicker than its line.
            E.append(d - {'hips': 0.055, 'chest': 0.07, 'head': 0.08}.get(n, 0.02) * self.tall)
        E = np.array(E).T
        W = np.clip(1 - (E - E.min(1)[:, None]) / (SOFT * self.tall), 0, 1) ** 2
        up = [self.rig.bones[n][0] for n in names]
        family = np.array(
            [[i == k or up[k] == n or up[i] == m for k, m in enumerate(names)] for i, n in enumerate(names)]
        )
        W *= family[E.argmin(1)]
        return names, W / W.sum(1, keepdims=True)
