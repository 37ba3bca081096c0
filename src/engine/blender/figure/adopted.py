"""Makes an imported character movable. Its joints are found by its shape, or clicked by the owner."""

from heapq import heappop, heappush

import numpy as np

from .field import unit
from .rig import Rig

SOFT = 0.045


def find_joints(points, given):
    """Finds all joints of a standing character by its outline. Its arms must be away from its sides. `given`: joints
    that the owner has clicked."""
    low, high = points.min(0), points.max(0)
    tall = high[2] - low[2]
    x, y, z = points.T
    # Use the median of all points as the middle, because hair often falls to one side.
    mid = float(np.median(x))
    at = lambda u: low[2] + tall * u
    ring = lambda u, t=0.02: points[np.abs(z - at(u)) < tall * t]
    deep = lambda u: float(np.median(ring(u)[:, 1])) if len(ring(u)) else float((low[1] + high[1]) / 2)
    # The neck is the narrowest place between arms and head. Below outstretched arms the waist may be just as narrow,
    # so begin above the arms.
    out = np.abs(x - mid)
    arms_from = (z[out > 0.6 * out.max()].min() - low[2]) / tall
    wide = []
    levels = np.linspace(0.45, 0.9, 46)
    levels = levels[levels > min(arms_from, 0.8)]
    for u in levels:
        r = ring(u, 0.01)
        near_ = np.abs(r[:, 0] - mid) if len(r) else np.zeros(1)
        wide.append(np.percentile(near_, 90) if len(r) > 4 else 9e9)
    # A strong neck is wider than the chin. So take the lowest place that is nearly as narrow.
    neck = float(levels[int(np.argmax(np.array(wide) < 1.3 * min(wide)))])
    body = neck
    # Arms hang down or point out. Among the points far out to the side, the hand is the one farthest from the neck.
    # Ears are left out.
    arms = points[(z > at(0.25 * body)) & (z < at(body + 0.01))] - (mid, 0, 0)
    arms[:, 0] = np.abs(arms[:, 0])
    arms = arms[arms[:, 0] > 0.8 * arms[:, 0].max()]
    hand = arms[np.argmax(np.linalg.norm(arms - (0, 0, at(body)), axis=1))] + (mid, 0, 0)
    # Find the shoulders by the width of the outline. Hanging arms are part of the outline, so the shoulders
    # lie further in. Below outstretched arms, it is the width of the trunk.
    hanging = hand[2] < at(0.7 * body)
    beside = ring(body * (0.88 if hanging else 0.76))
    half = np.abs(beside[:, 0] - mid).max() * (0.7 if hanging else 1) if len(beside) else tall * 0.1
    shoulder = np.array([mid + min(half, tall * 0.14), deep(body * 0.88), at(body * 0.92)])
    wrist = shoulder + (hand - shoulder) * 0.82
    foot_ = points[(z < at(0.08)) & (x > mid)]
    fx = float(np.median(foot_[:, 0])) if len(foot_) else mid + tall * 0.06
    hip = np.array([mid + (fx - mid) * 0.8, deep(body * 0.55), at(body * 0.56)])
    ankle = np.array([fx, deep(0.06), at(0.05)])
    found = {
        'neck': np.array([mid, deep(neck), at(neck)]),
        'head': np.array([mid, deep(min(neck + 0.05, 0.95)), at(neck + 0.03)]),
        'shoulder_l': shoulder,
        'elbow_l': (shoulder + wrist) / 2,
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


class Adopted:
    """An imported character, with the measurements and joints that poses need."""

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

    def weights(self, P, edges=None):
        """How much each bone moves each point, by the point's distance from the bone. The surface's `edges` help to
        tell a hanging arm from the hip beside it."""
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
            # Subtract the bone's thickness, which is larger in the trunk.
            E.append(d - {'hips': 0.055, 'chest': 0.07, 'head': 0.08}.get(n, 0.02) * self.tall)
        E = np.array(E).T
        if edges is not None:
            for group, bones, far in self.limbs(P, edges):
                own = np.isin(names, bones)
                # A large distance keeps the limb's bones from moving other points, and other bones from moving the
                # limb. Points near its root aren't in `far`, because they also move with the trunk.
                E[np.ix_(~group, own)] += self.tall
                E[np.ix_(group & far, ~own)] += self.tall
        W = np.clip(1 - (E - E.min(1)[:, None]) / (SOFT * self.tall), 0, 1) ** 2
        up = [self.rig.bones[n][0] for n in names]
        family = np.array(
            [[i == k or up[k] == n or up[i] == m for k, m in enumerate(names)] for i, n in enumerate(names)]
        )
        W *= family[E.argmin(1)]
        W /= W.sum(1, keepdims=True)
        if edges is not None:
            W = evened(W, edges)
        return names, W

    def limbs(self, P, edges):
        """For each arm and leg: flags for its points, its bones from the root on, and flags for its points beyond
        the root."""
        distances = SurfaceDistances(P, edges)
        out = []
        for side, x in (('_l', 1), ('_r', -1)):
            for joints, bones in ((self.A, ('arm', 'fore', 'hand')), (self.L, ('leg', 'shin', 'foot'))):
                root, bend, end = (joints - (self.mid, 0, 0)) * (x, 1, 1) + (self.mid, 0, 0)
                long = np.linalg.norm(bend - root) + np.linalg.norm(end - bend)
                # Take the outermost point near the end of the limb. The nearest one may belong to the hip
                # beside a hanging hand.
                near = np.linalg.norm(P - end, axis=1)
                near = np.flatnonzero(near < near.min() + 0.05 * self.tall)
                way = distances.from_point(int(near[np.argmax(x * P[near, 0])]), long * 1.3)
                # An arm includes everything up to the trunk. Otherwise, lowering an outstretched arm would leave a
                # square shoulder.
                reach = 1.15 if joints is self.A else 0.97
                if joints is self.A and root[2] - end[2] > 0.7 * long:
                    # On the outside a hanging arm begins above its joint, on the inside only at the armpit. On a
                    # short arm the armpit is further down.
                    armpit = 1.14 - 0.07 * self.tall / long
                    middle = np.interp(-P[:, 2], -joints[:, 2], joints[:, 0] - self.mid)
                    outside = np.clip((x * (P[:, 0] - self.mid) - middle) / (0.05 * self.tall), 0, 1)
                    reach = armpit + (1.18 - armpit) * outside
                # Distances start at the wrist or ankle, so fingers and toes on its other side are included.
                out.append((way <= long * reach, [b + side for b in bones], way < long * 0.72))
        return out


class SurfaceDistances:
    """Measures distances along a surface instead of through the air."""

    def __init__(self, P, edges):
        a, b = edges
        a, b = np.concatenate([a, b]), np.concatenate([b, a])
        order = np.argsort(a, kind='stable')
        self.to = b[order].tolist()
        self.long = np.linalg.norm(P[a] - P[b], axis=1)[order].tolist()
        self.starts = np.searchsorted(a[order], np.arange(len(P) + 1)).tolist()

    def from_point(self, start, most):
        """The distance of each point from `start`. It is infinite beyond `most`."""
        far = [np.inf] * (len(self.starts) - 1)
        far[start] = 0.0
        heap = [(0.0, start)]
        while heap:
            d, p = heappop(heap)
            if d > far[p]:
                continue
            for i in range(self.starts[p], self.starts[p + 1]):
                q, e = self.to[i], d + self.long[i]
                if e < far[q] and e <= most:
                    far[q] = e
                    heappush(heap, (e, q))
        return np.array(far)


def evened(W, edges, rounds=24):
    """Makes neighboring points move alike, or the surface would tear between them."""
    a, b = np.concatenate(edges), np.concatenate(edges[::-1])
    count = np.maximum(np.bincount(a, minlength=len(W)), 1)
    for _ in range(rounds):
        around = np.stack([np.bincount(a, W[b, i], len(W)) for i in range(W.shape[1])], 1) / count[:, None]
        W = (W + around) / 2
    return W / W.sum(1, keepdims=True)
