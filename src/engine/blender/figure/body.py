"""Builds a body from its numbers in bodies.py: its pieces, its joints, and how the skin follows them."""

from copy import deepcopy
from functools import cached_property

import numpy as np

from . import face
from .field import Piece, ellipsoid, limb, near, rings, smax, smin, unit
from .rig import Rig

SIDES = ('arm', 'fore', 'hand', 'fing', 'tip', 'thumb', 'leg', 'shin', 'foot')
SOFT = {'hips': 9, 'chest': 9, 'neck': 6, 'head': 5, 'arm': 10, 'fore': 6, 'hand': 4, 'fing': 2, 'tip': 2}
SOFT |= {'thumb': 2, 'leg': 9, 'shin': 6, 'foot': 5, 'tail': 8}


def shaped(spec, shape):
    """Applies the shape sliders to a body. Each is from -100 to 100; 0 is the original design."""
    s = deepcopy(spec)
    v = {k: np.clip(float(x), -100, 100) / 100 for k, x in shape.items()}
    g = lambda k: v.get(k, 0.0)
    R = np.array(s['rings'], float)
    z0, z1 = R[0, 0], R[-1, 0]
    u = (R[:, 0] - z0) / (z1 - z0)
    bump = lambda at, w: np.exp(-(((u - at) / w) ** 2))
    body = u < 0.86
    full, belly = g('build'), g('belly')
    R[:, 1] *= 1 + body * (
        0.24 * full + 0.2 * belly * bump(0.35, 0.22) + 0.14 * g('muscle') * bump(0.72, 0.2)
    )
    R[:, 2] *= 1 + body * (0.26 * full + 0.34 * belly * bump(0.36, 0.2) + 0.12 * g('muscle') * bump(0.7, 0.2))
    R[:, 3] -= body * 3.5 * max(belly, 0) * bump(0.36, 0.2)
    R[:, 1] *= 1 + 0.22 * g('shoulders') * bump(0.72, 0.17) + 0.22 * g('hips') * bump(0.12, 0.16)
    s['rings'] = R.tolist()
    fat = 1 + 0.24 * full
    s['legr'] = tuple(r * fat * (1 + 0.14 * g('muscle')) for r in s['legr'])
    s['armr'] = tuple(r * fat * (1 + 0.3 * g('muscle') * (1 - 0.15 * i)) for i, r in enumerate(s['armr']))
    wide = np.interp(s['arm'][0][2], R[:, 0], R[:, 1]) / np.interp(
        s['arm'][0][2], *np.array(spec['rings']).T[:2]
    )
    out = s['arm'][0][0] * (wide - 1)
    s['arm'] = [(x + out, y, z) for x, y, z in s['arm']]
    s['leg'] = [(x * (1 + 0.12 * full + 0.1 * max(g('hips'), 0)), y, z) for x, y, z in s['leg']]
    s['muscle'] = s.get('muscle', 0) + max(g('muscle'), 0) * 0.7
    s['bust'] = max(s['bust'] * (1 + 0.6 * g('bust')), 0)
    s['hand'] *= 1 + 0.3 * g('hands')
    s['foot'] *= 1 + 0.3 * g('feet')
    s['nose'] *= 1 + 0.6 * g('nose')
    s['ear'] *= 1 + 0.6 * g('ears')
    e = s['eye']
    s['eye'] = (e[0], e[1], e[2] * (1 + 0.3 * g('eyes')), e[3] * (1 + 0.3 * g('eyes')))
    # Longer legs lift everything above them.
    hip = s['leg'][0][2]
    up = (hip - s['leg'][2][2]) * 0.28 * g('legs')
    z = lambda p: (p[0], p[1], p[2] + up)
    knee = s['leg'][1]
    s['leg'] = [z(s['leg'][0]), (knee[0], knee[1], knee[2] + up * 0.5), s['leg'][2]]
    s['rings'] = [(r[0] + up, *r[1:]) for r in s['rings']]
    s['arm'] = [z(p) for p in s['arm']]
    big = 1 + 0.25 * g('head')
    chin = 0.95 * s['hw'] * s['tall']
    c = s['head']
    s['head'] = (c[0], c[1], c[2] + up + chin * (big - 1))
    s['hw'] *= big
    return s


SHAPES = [
    ('build', 'Slim to sturdy'),
    ('belly', 'Belly'),
    ('muscle', 'Muscles'),
    ('shoulders', 'Shoulders'),
    ('hips', 'Hips'),
    ('legs', 'Leg length'),
    ('head', 'Head size'),
    ('eyes', 'Eye size'),
    ('nose', 'Nose size'),
    ('ears', 'Ear size'),
    ('hands', 'Hand size'),
    ('feet', 'Foot size'),
]


def hand(wrist, along, s, k=1.0, side=''):
    """Returns the pieces of a hand: palm, thumb and four fingers that touch each other. At rest the thumb
    points to the front."""
    a = unit(along)
    t = unit(np.array([0, -1.0, 0]) + a[1] * a)
    n = np.cross(t, a)
    if n[0] > 0:
        n = -n
    at = lambda i, j, h=0.0: wrist + s * (a * i + t * j + n * h)
    out = [ellipsoid(at(4.0, 0), np.array([5.2, 4.0, 2.5]) * s, np.array([a, t, n]), bone='hand', k=2.0 * s)]
    for i, length in enumerate((6.4, 7.2, 6.6, 5.2)):
        j = 2.75 - 1.85 * i
        b, m = at(7.2 - abs(i - 1.2) * 0.3, j), at(7.6 + length * 0.5, j * 1.04, 0.25)
        e = at(7.4 + length, j * 1.0, 0.9)
        r = s * (1.28 if i < 3 else 1.12)
        out.append(limb(b, m, (r * 1.08, r), bone='fing', k=0.5 * s if i else 0.9 * s))
        out.append(limb(m, e, (r, r * 0.86), bone='tip', k=0.4 * s))
    out.append(
        limb(at(1.8, 2.6, 0.6), at(7.6, 6.4, 1.9), (1.9 * s, 1.6 * s, 1.3 * s), bone='thumb', k=1.0 * s)
    )
    return out, (a, t, n)


def foot(ankle, s, toes=False):
    x, y, _ = ankle
    f = lambda *p: np.array([x, y, 0]) + s * np.array(p)
    h = lambda r: r * s
    out = [
        ellipsoid(f(0.2, 0.6, 3.6), (h(4.4), h(5), h(3.9)), bone='foot', k=3 * s),
        ellipsoid(f(0.9, -6.4, 2.7), (h(5.2), h(8), h(3.0)), bone='foot', k=3.5 * s),
    ]
    if toes:
        for i in range(5):
            r = (2.1, 1.55, 1.45, 1.35, 1.2)[i]
            p = f(-2.4 + (0, 3.3, 5.6, 7.6, 9.3)[i] * 0.92, -13.4 + (0, 0.1, 0.8, 2.0, 3.6)[i], r)
            out.append(ellipsoid(p, (h(r), h(r * 1.5), h(r)), bone='foot', k=0.7 * s))
    else:
        out.append(ellipsoid(f(-0.6, -10.6, 2.6), (h(4.2), h(4), h(2.6)), bone='foot', k=2.5 * s))
    return out


def head(s):
    """Skull, jaw, cheeks, nose and hollow ears as one piece."""
    c, w, tall = np.array(s['head'], float), s['hw'], s['tall']
    jx, jz = s['jaw']
    e = lambda p, r, turn=None: ellipsoid(np.array(p), np.array(r), turn)
    skull = e((0, 0.08, 0.12), (1, 1.02, 1.04))
    jaw = e((0, -0.17, -0.42), (jx, 0.78, jz))
    cheek = e((0.46, -0.56, -0.42), (0.34, 0.30, 0.28))
    hollow = e((s['eye'][0], -1.12, s['eye'][1]), (0.30, 0.3, 0.26))
    n = s['nose']
    nose = e((0, -0.95 - 0.03 * n, -0.31), (0.125 * n, 0.17 * n, 0.115 * n))
    q = s['ear']
    tilt = np.array([[0.94, 0.34, 0], [-0.34, 0.94, 0], [0, 0, 1]])
    ear = e((0.99, 0.1, -0.16), (0.12 * q, 0.21 * q, 0.27 * q), tilt)
    dish = e((1.11 + 0.03 * (q - 1), 0.0, -0.14), (0.10 * q, 0.12 * q, 0.17 * q), tilt)

    def f(P):
        Q = (P - c.astype('f')) / np.array([w, w, w * tall], 'f')
        d = smin(skull.f(Q), jaw.f(Q), 0.42)
        d = smin(d, cheek.f(Q) + 0.1 * (1 - s['cheek']), 0.3)
        d = smax(d, -hollow.f(Q), 0.3)
        d = smin(d, nose.f(Q), 0.07)
        side = np.abs(Q[:, 0]) > 0.5
        if side.any():
            q2 = Q[side]
            d[side] = smin(d[side], smax(ear.f(q2), -dish.f(q2), 0.05), 0.06)
        return d * w

    return Piece(f, c, w * 1.32 * max(1, tall), bone='head', k=0.16 * w if w < 20 else 3.0)


class Figure:
    """A body, with everything that clothes, hair and other parts need to fit."""

    four_legs = False
    shapes = SHAPES
    mid = 0.0

    def __init__(self, spec, shape=None, apart=0.0):
        """`apart`: how far the legs are apart at rest, per millimeter below the hip. Thighs that touch share their
        skin and clothes, which would tear in a stride."""
        self.apart = apart
        self.closed = Figure(spec, shape) if apart else self
        s = self.spec = shaped(spec, shape or {})
        self.stand = np.array(s['leg'], float)
        hip = s['leg'][0][2]
        s['leg'] = [(x + apart * (hip - z), y, z) for x, y, z in s['leg']]
        self.c, self.w, self.tall = np.array(s['head'], float), s['hw'], s['tall']
        A, L = np.array(s['arm'], float), np.array(s['leg'], float)
        self.A, self.L = A, L
        self.R = np.array(s['rings'], float)
        hand_pieces, self.palm = hand(A[2], A[2] - A[1], s['hand'])
        mid = lambda r: (r[:3], r[2:])
        a0, a1 = mid(s['armr'])
        l0, l1 = mid(s['legr'])
        m = s.get('muscle', 0)
        torso = rings(s['rings'], bone='torso', k=0.0)
        P = [torso]
        if s['bust']:
            z = np.interp(0.62, [0, 1], [self.R[0, 0], self.R[-1, 0]])
            b = s['bust']
            y, d = np.interp(z, self.R[:, 0], self.R[:, 3]), np.interp(z, self.R[:, 0], self.R[:, 2])
            P.append(ellipsoid((5.4, y - d * 0.66, z - 2), (4.6 * b, 4.2 * b, 4.6 * b), bone='torso', k=3.0))
        if m:
            z = np.interp(0.63, [0, 1], [self.R[0, 0], self.R[-1, 0]])
            y, d = np.interp(z, self.R[:, 0], self.R[:, 3]), np.interp(z, self.R[:, 0], self.R[:, 2])
            w = np.interp(z, self.R[:, 0], self.R[:, 1])
            if not s['bust']:
                P.append(
                    ellipsoid((w * 0.44, y - d * 0.72, z), (w * 0.44, 4.2 * m, 5.6), bone='torso', k=1.4)
                )
            up = unit(A[1] - A[0])
            P.append(
                ellipsoid(
                    A[0] + up * 2,
                    np.array([8, 6.6, 6.6]) * s['armr'][0] / 7 * (0.8 + 0.2 * m),
                    bone='arm',
                    k=2.0,
                )
            )
        arm_k = 0.3 * a0[0] + 1.6
        P += [
            limb(A[0], A[1], a0, bone='arm', k=arm_k),
            limb(A[1], A[2], a1, bone='fore', k=1.5),
            *hand_pieces,
            limb(L[0], L[1], l0, bone='leg', k=3.0),
            limb(L[1], L[2], l1, bone='shin', k=1.5),
            *foot(L[2], s['foot']),
            head(s),
        ]
        self.pieces = P
        self.named = {}
        for p in P:
            self.named.setdefault(p.bone, []).append(p)
        self.rig = self.joints()

    def joints(self):
        s, A, L, R = self.spec, self.A, self.L, self.R
        a, t, n = self.palm
        h = s['hand']
        z = lambda u: R[0, 0] + (R[-1, 0] - R[0, 0]) * u
        neck = s['rings'][-3][0] + 1
        bones = {
            'hips': ('', (0, 0.6, L[0][2] + 3)),
            'chest': ('hips', (0, 0.6, z(0.34))),
            'neck': ('chest', (0, 1, neck)),
            'head': ('neck', (0, 0.6 + self.c[1] * 0.5, self.c[2] - 0.78 * self.w * self.tall)),
        }
        for side, x in (('_l', 1), ('_r', -1)):
            m = np.array([x, 1, 1])
            for name, parent, j in (
                ('arm', 'chest', A[0]),
                ('fore', 'arm', A[1]),
                ('hand', 'fore', A[2]),
                ('fing', 'hand', A[2] + h * a * 7.2),
                ('tip', 'fing', A[2] + h * (a * 10.9 + n * 0.2)),
                ('thumb', 'hand', A[2] + h * (a * 1.8 + t * 2.6)),
                ('leg', 'hips', L[0]),
                ('shin', 'leg', L[1]),
                ('foot', 'shin', L[2]),
            ):
                up = parent if parent in ('chest', 'hips') else parent + side
                bones[name + side] = (up, tuple(np.asarray(j) * m))
        return Rig(bones)

    def field(self, P, grow=0.0):
        P = np.asarray(P, 'f').copy()
        P[:, 0] = np.abs(P[:, 0])
        return near(self.pieces, P, grow)

    def skin(self, *bones, grow=0.0):
        """Returns the distance function of only these pieces of the body. `grow`: by how much they are
        enlarged."""
        pick = [p for b in bones for p in self.named[b]]

        def f(P):
            P = np.asarray(P, 'f').copy()
            P[:, 0] = np.abs(P[:, 0])
            return near(pick, P, grow)

        return f

    @cached_property
    def box(self):
        a, t, n = self.palm
        tip = self.A[2] + a * 16 * self.spec['hand']
        top = self.c[2] + 1.2 * self.w * self.tall
        deep = max(self.R[:, 2].max() + 3, self.w * 1.15 + abs(self.c[1]), 16 * self.spec['foot'])
        return np.array([-tip[0] - 4, -deep - 2, -1.0]), np.array([tip[0] + 4, deep + 1, top + 2])

    def weights(self, P):
        """Returns how much each bone moves each point: the names of the bones, and an array (N, bones)."""
        P = np.asarray(P, float)
        scale = 1.0
        names, E, soft = [], [], []
        torso = self.skin('torso')(P)
        z = P[:, 2]
        j = {b: self.rig.joint(b) for b in ('chest', 'neck', 'head')}
        waist, neck = j['chest'][2], j['neck'][2]
        for b, e in (
            ('hips', torso + np.maximum(0, z - waist)),
            ('chest', torso + np.maximum(0, waist - z) + np.maximum(0, z - neck)),
            ('neck', torso + np.maximum(0, neck - z)),
            ('head', self.skin('head')(P)),
        ):
            names.append(b), E.append(e), soft.append(SOFT[b] * scale)
        for b in SIDES:
            if b not in self.named:
                continue
            for side, x in (('_l', 1), ('_r', -1)):
                e = near(self.named[b], P * (x, 1, 1))
                if b in ('shin', 'foot'):
                    # Boots may touch each other, but each must move with its own leg.
                    e = e + np.where(P[:, 0] * x < 0, 12, 0)
                names.append(b + side), E.append(e), soft.append(SOFT[b] * scale)
        return names, self.settle_weights(names, np.array(E, float).T, np.array(soft))

    def settle_weights(self, names, E, soft):
        W = np.clip(1 - (E - E.min(1)[:, None]) / soft, 0, 1) ** 2
        family = np.eye(len(names), dtype=bool)
        up = [self.rig.bones[n][0] for n in names]
        for i, n in enumerate(names):
            for k, m in enumerate(names):
                if up[k] == n or up[i] == m or (up[i] and up[i] == up[k]):
                    family[i, k] = True
        W *= family[E.argmin(1)]
        return W / W.sum(1, keepdims=True)

    def features(self, expression='smile', strength=1.0):
        """The face as a list of (color, solid, bone that moves it)."""
        return [(c, s, 'head') for c, s in face.draw(self, expression, strength)]
