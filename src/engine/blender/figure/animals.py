"""Animals on four legs, and birds. They have toy proportions: big heads, with eyes low and wide apart.

Places on the head are in units of half its width, everything else is in millimeters. Only the left half is
described. The front is towards -y.
"""

from functools import cached_property

import numpy as np

from . import solid
from .body import SOFT, Figure
from .color import dark
from .face import Canvas, ellipse
from .field import ellipsoid, limb, near, smooth_curve, unit
from .rig import Rig

# spine: (y, z, radius) from chest to rump. legs: x, y of the front leg, y of the hind leg, radius, size of the paw.
DOG = {
    'name': 'Dog',
    'head': (0, -33, 74),
    'hw': 21,
    'skull': (1, 0.96, 0.94),
    'muzzle': (0.86, -0.30, 0.50, 0.52, 0.36),
    'cheek': 0.42,
    'spine': [(-20, 43, 16.5), (2, 42, 14.5), (22, 42, 15)],
    'legs': (9.5, -20, 22, 6.4, 8.0),
    'ears': 'flop',
    'tail': [(0, 34, 46), (0, 46, 58), (0, 48, 70)],
    'tailr': (4, 3.6, 2.4),
    'coat': '#c98a4b',
    'light': '#f6e6cc',
    'ear': '#8a5530',
    'nose': '#2b2020',
    'eye': (0.44, 0.06, 0.15, 0.18),
}
CAT = DOG | {
    'name': 'Cat',
    'hw': 20,
    'skull': (1.06, 0.92, 0.88),
    'muzzle': (0.74, -0.34, 0.34, 0.30, 0.24),
    'cheek': 0.46,
    'spine': [(-18, 40, 13.5), (2, 40, 12.5), (22, 40, 13.5)],
    'legs': (7.6, -18, 22, 5.0, 6.4),
    'head': (0, -30, 69),
    'ears': 'point',
    'tail': [(0, 32, 44), (0, 48, 50), (0, 54, 70), (0, 46, 86)],
    'tailr': (3.4, 3.2, 3.0, 2.4),
    'coat': '#e3953f',
    'light': '#fdf1dd',
    'ear': '#f3b9a4',
    'nose': '#d9748a',
    'eye': (0.46, 0.02, 0.16, 0.21),
    'iris': '#6f9b3c',
    'whiskers': 1,
}
BEAR = DOG | {
    'name': 'Bear',
    'hw': 23,
    'skull': (1.04, 0.96, 0.94),
    'muzzle': (0.84, -0.30, 0.46, 0.36, 0.34),
    'cheek': 0.46,
    'head': (0, -32, 76),
    'spine': [(-18, 44, 20), (2, 44, 21), (22, 42, 20)],
    'legs': (12.5, -18, 22, 9, 10.5),
    'ears': 'round',
    'tail': [(0, 40, 50), (0, 45, 52)],
    'tailr': (5, 4.4),
    'coat': '#8a5a38',
    'light': '#e3bf94',
    'ear': '#c99468',
    'eye': (0.40, 0.06, 0.12, 0.14),
}
BUNNY = CAT | {
    'name': 'Bunny',
    'hw': 20.5,
    'skull': (1.0, 0.94, 0.95),
    'muzzle': (0.72, -0.34, 0.40, 0.30, 0.27),
    'cheek': 0.5,
    'spine': [(-14, 34, 13.5), (4, 35, 15), (19, 34, 16)],
    'legs': (8, -15, 18, 5.2, 7.4),
    'head': (0, -24, 62),
    'ears': 'long',
    'tail': [(0, 34, 36), (0, 38, 38)],
    'tailr': (6.4, 5.6),
    'coat': '#d9cfc4',
    'light': '#ffffff',
    'ear': '#f2b5b8',
    'eye': (0.50, 0.04, 0.15, 0.19),
    'iris': None,
    'whiskers': 0,
}
FOX = CAT | {
    'name': 'Fox',
    'skull': (1.08, 0.94, 0.86),
    'muzzle': (0.98, -0.34, 0.34, 0.50, 0.25),
    'cheek': 0.5,
    'ears': 'point',
    'tail': [(0, 32, 44), (0, 46, 44), (0, 60, 54), (0, 68, 70)],
    'tailr': (3.6, 8.5, 9.6, 2.2),
    'tip': 1,
    'coat': '#e0672b',
    'light': '#fbf1e4',
    'ear': '#3a2823',
    'nose': '#2b2020',
    'iris': None,
    'whiskers': 0,
}
HORSE = DOG | {
    'name': 'Horse',
    'hw': 15.5,
    'head': (0, -39, 101),
    'skull': (1, 1.1, 1.15),
    'muzzle': (1.15, -0.78, 0.66, 0.80, 0.60),
    'cheek': 0.3,
    'spine': [(-22, 58, 17), (2, 56, 15.5), (25, 58, 17)],
    'legs': (9.6, -22, 25, 6.2, 7),
    'ears': 'horse',
    'tail': [(0, 39, 66), (0, 50, 58), (0, 53, 38), (0, 50, 24)],
    'tailr': (3.4, 5.6, 5.4, 1.4),
    'hair': '#4a2c1c',
    'coat': '#b5713f',
    'light': '#f1dcc0',
    'ear': '#8a5530',
    'eye': (0.66, 0.16, 0.17, 0.22),
    'hoof': '#3a2a22',
}
DRAGON = DOG | {
    'name': 'Dragon',
    'hw': 21,
    'head': (0, -34, 78),
    'skull': (1, 0.98, 0.92),
    'muzzle': (0.86, -0.30, 0.60, 0.58, 0.36),
    'cheek': 0.4,
    'spine': [(-18, 44, 16), (2, 43, 17), (22, 42, 16)],
    'legs': (10.5, -18, 21, 7, 8.6),
    'ears': 'fin',
    'tail': [(0, 32, 42), (0, 52, 32), (0, 70, 30), (0, 86, 42)],
    'tailr': (10.5, 7.5, 4.6, 1.6),
    'coat': '#4fae7b',
    'light': '#f4dd9a',
    'ear': '#f2a24a',
    'nose': None,
    'eye': (0.46, 0.08, 0.17, 0.21),
    'iris': '#d9822b',
    'wings': '#f2a24a',
    'spikes': '#f2a24a',
    'horns': '#fbf1dd',
}
ELEPHANT = BEAR | {
    'name': 'Elephant',
    'hw': 21,
    'head': (0, -32, 76),
    'skull': (1, 0.98, 1.0),
    'muzzle': None,
    'cheek': 0.42,
    'spine': [(-16, 47, 20), (4, 48, 22.5), (24, 46, 21)],
    'legs': (12.5, -17, 23, 9, 9.6),
    'ears': 'elephant',
    'tail': [(0, 43, 56), (0, 49, 46), (0, 49, 36)],
    'tailr': (2.2, 1.6, 2.4),
    'trunk': 1,
    'coat': '#9aa9b8',
    'light': '#c9d3dc',
    'ear': '#e6b3b8',
    'nose': None,
    'eye': (0.46, 0.10, 0.12, 0.14),
    'brow': 0,
    'hoof': None,
}
BIRD = {
    'name': 'Bird',
    'bird': 1,
    'head': (0, -12, 74),
    'hw': 19,
    'skull': (1, 0.98, 0.96),
    'muzzle': None,
    'cheek': 0.4,
    'spine': [(-6, 38, 21), (8, 36, 19), (20, 38, 10)],
    'legs': (8, 2, 2, 2.6, 6),
    'ears': None,
    'tail': [(0, 22, 40), (0, 40, 46), (0, 54, 52)],
    'tailr': (7, 8, 5),
    'flat': 0.35,
    'coat': '#4b9cd9',
    'light': '#fdf1dd',
    'ear': '#2f78b3',
    'nose': None,
    'beak': '#f2a52e',
    'eye': (0.50, 0.10, 0.15, 0.18),
    'crest': 1,
}
PENGUIN = BIRD | {
    'name': 'Penguin',
    'head': (0, -3, 76),
    'spine': [(0, 34, 24), (1, 44, 22), (1, 54, 19)],
    'legs': (9, -4, -4, 3, 8),
    'tail': [(0, 20, 18), (0, 28, 13)],
    'tailr': (6, 2),
    'coat': '#34435c',
    'light': '#fbf8f0',
    'ear': '#2a364b',
    'crest': 0,
    'mask': 1,
}
ANIMALS = {
    'dog': DOG,
    'cat': CAT,
    'bear': BEAR,
    'bunny': BUNNY,
    'fox': FOX,
    'horse': HORSE,
    'elephant': ELEPHANT,
    'dragon': DRAGON,
    'bird': BIRD,
    'penguin': PENGUIN,
}
SHAPES = [
    ('build', 'Slim to sturdy'),
    ('legs', 'Leg length'),
    ('head', 'Head size'),
    ('eyes', 'Eye size'),
    ('ears', 'Ear size'),
    ('tail', 'Tail size'),
]


class Animal(Figure):
    four_legs = True
    shapes = SHAPES

    def __init__(self, a, shape=None):
        v = {k: np.clip(float(x), -100, 100) / 100 for k, x in (shape or {}).items()}
        g = lambda k: v.get(k, 0.0)
        a = dict(a)
        up = 10 * g('legs')
        fat = 1 + 0.25 * g('build')
        a['spine'] = [(y, z + up, r * fat) for y, z, r in a['spine']]
        a['tail'] = [(x, y, z + up) for x, y, z in a['tail']]
        big = 1 + 0.25 * g('head')
        a['head'] = (0, a['head'][1], a['head'][2] + up + a['hw'] * (big - 1) * 0.8)
        a['hw'] *= big
        e = a['eye']
        a['eye'] = (e[0], e[1], e[2] * (1 + 0.35 * g('eyes')), e[3] * (1 + 0.35 * g('eyes')))
        self.ear, self.tail_size = 1 + 0.4 * g('ears'), 1 + 0.4 * g('tail')
        self.a = a
        self.c, self.w, self.tall = np.array(a['head'], float), a['hw'], 1.0
        # Hats and glasses need these values of a body.
        self.spec = {
            'jaw': (0.8, 0.6),
            'eye': a['eye'],
            'hand': 1.0,
            'foot': 1.0,
            'skin': a['coat'],
            'suit': a['light'],
            'lash': 0,
            'armr': (a['legs'][3],) * 5,
            'legr': (a['legs'][3],) * 5,
            'head': a['head'],
            'hw': a['hw'],
            'ear': 1.0,
            'mouth': -0.5,
            'nose': 1.0,
        }
        x, yf, yb, r, paw = a['legs']
        S = a['spine']
        knee = lambda y, z, s: np.array(
            [[x, y, z], [x + 0.6, y + s, z * 0.52], [x + 0.8, y - 0.6, paw * 0.55]]
        )
        self.A = knee(yf, S[0][1] - 3, 1.2)
        self.L = knee(yb, S[-1][1] - 3, -2.2)
        self.R = np.array([(S[0][1] - 14 + 7 * i, S[0][2], S[0][2], S[0][0]) for i in range(5)])
        self.palm = np.array([0, -1.0, 0]), np.array([0, 0, 1.0]), np.array([-1.0, 0, 0])
        self.pieces = self.made()
        self.named = {}
        for p in self.pieces:
            self.named.setdefault(p.bone, []).append(p)
        self.rig = self.joints()
        far = np.linalg.norm(self.A[0] - self.L[0])
        lift = self.A[0][2] - 1.05 * S[-1][2] + 3
        self.sit = (float(np.degrees(np.arcsin(np.clip(lift / max(far, 1), 0, 0.7)))),)

    def u(self, *p):
        return self.c + self.w * np.array(p, float)

    def made(self):
        a, w = self.a, self.w
        S = np.array(a['spine'], float)
        out = [limb((0, S[0][0], S[0][1]), (0, S[-1][0], S[-1][1]), S[:, 2], bone='torso', k=0)]
        n0 = np.array([0, S[0][0] - 2, S[0][1] + S[0][2] * 0.35])
        out.append(limb(n0, self.u(0, 0.25, -0.35), (S[0][2] * 0.74, w * 0.56), bone='neck', k=7))
        for J, bones in ((self.A, ('arm', 'fore', 'hand')), (self.L, ('leg', 'shin', 'foot'))):
            x, yf, yb, r, paw = a['legs']
            if a.get('bird'):
                if J is self.A:
                    continue
                out.append(limb(J[0], J[2], (r, r), bone='shin', k=1.5))
                for t in (-0.5, 0, 0.5):
                    tip = J[2] + (paw * t * 1.1, -paw * (1.1 - 0.3 * abs(t)), -J[2][2] + 1.7)
                    out.append(limb(J[2] * (1, 1, 0) + (0, 0, 2), tip, (2.0, 1.7), bone='foot', k=1))
                out.append(
                    limb(
                        J[2] * (1, 1, 0) + (0, 0, 2),
                        J[2] * (1, 1, 0) + (0, paw * 0.5, 1.7),
                        (2.0, 1.6),
                        bone='foot',
                        k=1,
                    )
                )
                continue
            thigh = 1.25 if J is self.L else 1.1
            out.append(limb(J[0], J[1], (r * thigh * 1.15, r * thigh, r), bone=bones[0], k=4))
            out.append(limb(J[1], J[2], (r, r * 0.94, r * 0.96), bone=bones[1], k=2))
            if a.get('hoof'):
                out.append(
                    limb(
                        J[2] * (1, 1, 0) + (0, 0, 6),
                        J[2] * (1, 1, 0) + (0, -0.8, 3.6),
                        (paw * 0.78, paw * 0.9),
                        bone=bones[2],
                        k=1.5,
                    )
                )
            else:
                out.append(
                    ellipsoid(
                        J[2] * (1, 1, 0) + (0.3, -2.6, paw * 0.52),
                        (paw, paw * 1.16, paw * 0.62),
                        bone=bones[2],
                        k=2,
                    )
                )
                for t in (-0.46, 0.05, 0.56):
                    toe = J[2] * (1, 1, 0) + (
                        paw * t * 1.1 + 0.2,
                        -2.6 - paw * (1.0 - 0.25 * t * t),
                        paw * 0.36,
                    )
                    out.append(ellipsoid(toe, (paw * 0.36, paw * 0.36, paw * 0.38), bone=bones[2], k=0.7))
        T = np.array(a['tail'], float)
        T = T[0] + (T - T[0]) * self.tail_size
        R = np.array(a['tailr']) * (0.5 + 0.5 * self.tail_size)
        fine = smooth_curve(T, 9)
        rr = np.interp(np.linspace(0, 1, 9), np.linspace(0, 1, len(R)), R)
        for i in range(8):
            flat = {'flat': a['flat'], 'across': (0, -0.3, 0.95)} if a.get('flat') else {}
            out.append(
                limb(fine[i], fine[i + 1], (rr[i], rr[i + 1]), bone='tail', k=4 if i == 0 else 1.4, **flat)
            )
        if a.get('trunk'):
            path = smooth_curve(
                [
                    self.u(0, -0.75, -0.15),
                    self.u(0, -1.35, -0.5),
                    self.u(0, -1.55, -1.2),
                    self.u(0, -1.75, -1.72),
                    self.u(0, -2.1, -1.66),
                ],
                11,
            )
            rr = np.linspace(0.36, 0.17, 11) * w
            out += [
                limb(path[i], path[i + 1], (rr[i], rr[i + 1]), bone='head', k=3.5 if i == 0 else 1)
                for i in range(10)
            ]
        return out + self.head_pieces()

    def head_pieces(self):
        a, w, e = self.a, self.w, self.ear
        s = a['skull']
        out = [ellipsoid(self.u(0, 0, 0), np.array(s) * w, bone='head', k=3)]
        out.append(ellipsoid(self.u(0.46, -0.34, -0.34), np.full(3, a['cheek'] * w), bone='head', k=0.3 * w))
        if a['muzzle']:
            f, z, mx, my, mz = a['muzzle']
            out.append(ellipsoid(self.u(0, -f, z), np.array([mx, my, mz]) * w, bone='head', k=0.22 * w))
            if self.a['ears'] != 'horse':
                out.append(
                    ellipsoid(
                        self.u(mx * 0.42, -f - my * 0.42, z - mz * 0.18),
                        np.array([mx * 0.55, my * 0.5, mz * 0.7]) * w,
                        bone='head',
                        k=0.06 * w,
                    )
                )
        kind = a['ears']
        L = lambda p, q, r, **k: out.append(
            limb(
                self.u(*p), self.u(*q), np.array(r) * w * (0.5 + 0.5 * e), bone='head', **{'k': 0.1 * w, **k}
            )
        )
        if kind == 'point':
            L(
                (0.58, 0.1, 0.56),
                (0.58 + 0.24 * e, 0.08, 0.56 + 0.82 * e),
                (0.42, 0.30, 0.08),
                flat=0.45,
                across=(0, 1, 0),
            )
        elif kind == 'round':
            out.append(
                ellipsoid(
                    self.u(0.76, 0.08, 0.74), np.array([0.36, 0.2, 0.36]) * w * e, bone='head', k=0.08 * w
                )
            )
        elif kind == 'flop':
            L((0.74, 0.06, 0.62), (1.08, -0.02, 0.36), (0.24, 0.3), flat=0.5, across=unit((0.5, 0, 1)))
            L(
                (1.08, -0.02, 0.36),
                (1.20, -0.06, 0.36 - 0.92 * e),
                (0.28, 0.36, 0.24),
                flat=0.42,
                across=(1, 0, 0.1),
            )
        elif kind == 'long':
            L(
                (0.34, 0.16, 0.78),
                (0.46, 0.28, 0.78 + 1.45 * e),
                (0.18, 0.30, 0.14),
                flat=0.5,
                across=(0, 1, 0),
            )
        elif kind == 'horse':
            L((0.52, 0.3, 0.9), (0.62, 0.28, 0.9 + 0.85 * e), (0.24, 0.24, 0.05), flat=0.55, across=(0, 1, 0))
        elif kind == 'fin':
            L(
                (0.84, 0.1, 0.14),
                (0.84 + 0.62 * e, 0.4, 0.34),
                (0.26, 0.24, 0.05),
                flat=0.3,
                across=(0, 0.9, -0.3),
            )
        elif kind == 'elephant':
            out.append(
                ellipsoid(
                    self.u(1.28, 0.30, 0.02),
                    np.array([0.66, 0.15, 0.82]) * w * e,
                    np.array([[0.94, 0.34, 0], [-0.34, 0.94, 0], [0, 0, 1]]),
                    bone='head',
                    k=0.1 * w,
                )
            )
        return out

    def joints(self):
        a, A, L = self.a, self.A, self.L
        S = a['spine']
        neck = np.array([0, S[0][0] - 2, S[0][1] + S[0][2] * 0.5])
        bones = {
            'hips': ('', (0, S[-1][0], S[-1][1])),
            'chest': ('hips', (0, (S[0][0] + S[-1][0]) / 2, S[1][1])),
            'neck': ('chest', tuple(neck)),
            'head': ('neck', tuple(self.u(0, 0.25, -0.5))),
            'tail': ('hips', a['tail'][0]),
        }
        for side, x in (('_l', 1), ('_r', -1)):
            for J, names, up in ((A, ('arm', 'fore', 'hand'), 'chest'), (L, ('leg', 'shin', 'foot'), 'hips')):
                for j, n in zip(J, names):
                    bones[n + side] = (up, tuple(j * (x, 1, 1)))
                    up = n + side
        return Rig(bones)

    @cached_property
    def box(self):
        lo = np.min([p.c - p.r for p in self.pieces], 0)
        hi = np.max([p.c + p.r for p in self.pieces], 0)
        x = hi[0] + 2
        return np.array([-x, lo[1] - 2, -1.0]), np.array([x, hi[1] + 2, hi[2] + 2])

    def weights(self, P):
        P = np.asarray(P, float)
        names, E, soft = [], [], []
        torso = self.skin('torso')(P)
        mid = self.rig.joint('chest')[1]
        for b, e in (
            ('hips', torso + np.maximum(0, mid - P[:, 1])),
            ('chest', torso + np.maximum(0, P[:, 1] - mid)),
            ('neck', self.skin('neck')(P) + 1),
            ('head', self.skin('head')(P)),
            ('tail', self.skin('tail')(P)),
        ):
            names.append(b), E.append(e), soft.append(SOFT[b])
        for b in ('arm', 'fore', 'hand', 'leg', 'shin', 'foot'):
            if b in self.named:
                for side, x in (('_l', 1), ('_r', -1)):
                    names.append(b + side), E.append(near(self.named[b], P * (x, 1, 1))), soft.append(SOFT[b])
        return names, self.settle_weights(names, np.array(E, float).T, np.array(soft))

    def marking(self, P):
        """Returns a number for each place, which is negative where the coat is light: on the belly, the
        muzzle and the tip of the tail."""
        a = self.a
        Q = (P - self.c) / self.w
        x = np.abs(Q[:, 0])
        S = a['spine']
        if a.get('bird'):
            front = (
                np.sqrt((P[:, 0] / (S[0][2] * 0.78)) ** 2 + ((P[:, 2] - S[0][1] + 2) / (S[0][2] * 0.98)) ** 2)
                - 1
            )
            g = np.where(P[:, 1] < S[0][0], front * 12, 9)
            if a.get('mask'):
                eye = np.sqrt(((x - 0.34) / 0.48) ** 2 + ((Q[:, 2] + 0.08) / 0.58) ** 2) - 1
                g = np.minimum(g, np.where(Q[:, 1] < -0.1, eye * 10, 9))
            return g
        g = np.full(len(P), 9.0)
        chest = (
            np.sqrt((P[:, 0] / (S[0][2] * 0.62)) ** 2 + ((P[:, 2] - S[0][1] - 2) / (S[0][2] * 0.9)) ** 2) * 10
            - 10
        )
        low = np.abs(P[:, 2] - S[1][1]) < S[1][2] * 1.4
        g = np.where(low & (P[:, 1] < S[0][0] + 2), np.minimum(g, chest), g)
        if a['muzzle']:
            f, z, mx, my, mz = a['muzzle']
            m = np.sqrt((x / (mx * 1.12)) ** 2 + ((Q[:, 2] - z + 0.06) / (mz * 1.22)) ** 2) - 1
            if a['name'] == 'Fox':
                m = np.minimum(m, np.maximum(Q[:, 2] + 0.2 - 0.5 * np.clip(x - 0.35, 0, 1), -Q[:, 2] - 1.4))
            g = np.where(Q[:, 1] < -0.42, np.minimum(g, m * 12), g)
        if a.get('tip'):
            t = np.array(a['tail'][-1])
            g = np.minimum(g, np.linalg.norm(P - t, axis=1) - 17)
        return g

    def features(self, expression='smile', strength=1.0):
        a, w = self.a, self.w
        from .face import mood

        m = mood(expression, strength)
        k = Canvas(self.skin('head'), self.c, w)
        ex, ey, rx, ry = a['eye']
        out = []
        for side in (1, -1):
            c = np.array([side * ex, ey])
            if m['open'] < 0.25 or (m['wink'] and side < 0):
                x = np.linspace(-1, 1, 5)
                out.append(
                    (
                        '#2a1c18',
                        k.strand(
                            np.stack([c[0] + x * rx * 1.2, c[1] - 0.03 + (1 - x**2) * ry * 0.6], 1),
                            (0.02, 0.04, 0.05, 0.04, 0.02),
                        ),
                    )
                )
            else:
                o = float(m['open'])
                top = ry * o * 1.05 if o < 0.8 else None
                if a.get('iris'):
                    out.append(
                        (a['iris'], k.sticker(ellipse(c, (rx * 1.22, ry * 1.15), top=top), 0.006, 0.03))
                    )
                    out.append(('#1b1413', k.sticker(ellipse(c, (rx * 0.8, ry * 0.95), top=top), 0.03, 0.03)))
                else:
                    out.append(('#1b1413', k.sticker(ellipse(c, (rx, ry), top=top), 0.012, 0.05)))
                for dx, dy, r in ((0.32, 0.38, 0.32), (-0.3, -0.4, 0.16)):
                    if top is None or dy < 0:
                        out.append(
                            (
                                '#ffffff',
                                k.sticker(
                                    ellipse(c + (dx * rx, dy * ry), (rx * r, ry * r), 14),
                                    0.052 if a.get('iris') else 0.05,
                                    0.015,
                                ),
                            )
                        )
            inner, outer = m['brow']
            y = ey + ry + 0.17
            if abs(inner) + abs(outer) > 0.09 or expression in ('sad', 'angry', 'surprised'):
                b = [(side * (ex - rx), y + inner), (side * ex, y + 0.04), (side * (ex + rx), y + outer)]
                out.append((dark(a['coat'], 0.35), k.strand(b, (0.04, 0.05, 0.03))))
        out += self.mouth(k, m)
        out += self.extras()
        return [(c, s, how) for c, s, how in ((*o, 'head') if len(o) == 2 else o for o in out)]

    def mouth(self, k, m):
        a, w = self.a, self.w
        out = []
        if a.get('beak'):
            y = -0.9
            up = solid.sweep(
                [self.u(0, y + 0.2, -0.12), self.u(0, y - 0.18, -0.14), self.u(0, y - 0.48, -0.26)],
                np.array([0.27, 0.21, 0.03]) * w,
                16,
                up=(0, 0, 1),
                flat=0.62,
                smooth=10,
            )
            low = solid.sweep(
                [
                    self.u(0, y + 0.2, -0.26),
                    self.u(0, y - 0.1, -0.28 - 0.3 * float(m['gape'])),
                    self.u(0, y - 0.3, -0.32 - 0.7 * float(m['gape'])),
                ],
                np.array([0.22, 0.16, 0.03]) * w,
                14,
                up=(0, 0, 1),
                flat=0.5,
                smooth=10,
            )
            return [(a['beak'], up), (dark(a['beak'], 0.12), low)]
        if not a['muzzle']:
            return out
        f, z, mx, my, mz = a['muzzle']
        top = np.array([0, z + mz * 0.5])
        P, n = k.at([top])
        if a['nose']:
            r = w * (0.17 if a['name'] in ('Dog', 'Bear') else 0.105)
            out.append((a['nose'], solid.ball(P[0] + n[0] * r * 0.1, (r * 1.15, r * 0.85, r * 0.8), 18)))
        else:
            for side in (1, -1):
                out.append(
                    (
                        dark(a['coat'], 0.45),
                        k.sticker(ellipse((side * mx * 0.4, z + mz * 0.42), (0.055, 0.04), 14), 0.0, 0.012),
                    )
                )
        g = float(m['gape'])
        y0 = z - mz * 0.22
        curve = float(m['curve'])
        ink = '#4a2c26'
        if a['ears'] != 'horse' and a['nose']:
            out.append(
                (
                    ink,
                    k.strand(
                        [(0, top[1] - 0.06), (0, (top[1] + y0) / 2), (0, y0)], (0.02, 0.02, 0.02), lift=0.1
                    ),
                )
            )
        d = 0.09 if curve > -0.02 else -0.03
        for side in (1, -1):
            p = [
                (0, y0),
                (side * mx * 0.30, y0 - d),
                (side * mx * 0.66, y0 + (0.06 + curve * 0.5 if curve > 0 else curve)),
            ]
            out.append((ink, k.strand(p, (0.024, 0.026, 0.016), lift=0.1)))
        if g > 0.05:
            out.append(('#b8434a', k.sticker(ellipse((0, y0 - 0.12), (mx * 0.34, g * 0.62), 28), 0.0, 0.03)))
        if a.get('whiskers'):
            for side in (1, -1):
                for dz in (0.05, -0.05):
                    out.append(
                        (
                            ink,
                            k.strand(
                                [(side * mx * 1.3, z + dz * 0.5), (side * mx * 2.0, z + dz * 1.6)],
                                (0.014, 0.007),
                                lift=0.4,
                            ),
                        )
                    )
        return out

    def extras(self):
        """Returns the animal's inner ears, mane, horns, spikes, wings, crest and hooves, as far as it has
        them."""
        a, w, out = self.a, self.w, []
        if a['ears'] in ('point', 'round', 'long', 'elephant'):
            k = Canvas(self.skin('head'), self.c, w)
            e = self.ear
            for side in (1, -1):
                if a['ears'] == 'point':
                    o = np.array([(0.44, 0.72), (0.82, 0.66), (0.80, 0.56 + 0.72 * e)]) * (side, 1)
                    o = solid.outline(o, 8)
                    o = o.mean(0) + (o - o.mean(0)) * 0.82
                elif a['ears'] == 'round':
                    o = ellipse((side * 0.78, 0.78), (0.2 * e, 0.2 * e))
                elif a['ears'] == 'long':
                    o = ellipse((side * (0.34 + 0.06), 0.86 + 0.7 * e), (0.14, 0.5 * e))
                else:
                    o = ellipse((side * 1.46, 0.02), (0.3 * e, 0.54 * e))
                out.append((a['ear'], k.sticker(o, 0.0, 0.03)))
        if a.get('hair'):
            for i, t in enumerate(np.linspace(0, 1, 9)):
                p = (
                    self.u(0, 0.55, 0.95) * (1 - t)
                    + np.array([0, self.a['spine'][0][0] + 10, self.a['spine'][0][1] + 17]) * t
                )
                side = 1 if i % 2 else -1
                q = p + np.array([side * 7.5, 5.5, -9.0])
                out.append(
                    (
                        a['hair'],
                        solid.sweep(
                            [p + (0, -3, -2), p + (side * 3, 2.5, 2.0), q],
                            (4.6, 4.2, 0.5),
                            10,
                            smooth=12,
                            flat=0.7,
                        ),
                        'neck',
                    )
                )
            for x in (-0.22, 0.05, 0.3):
                P = [self.u(x * 0.3, 0.1, 1.12), self.u(x, -0.65, 1.12), self.u(x * 1.3, -1.08, 0.5)]
                out.append(
                    (a['hair'], solid.sweep(P, np.array([0.3, 0.26, 0.03]) * w, 10, smooth=14, flat=0.7))
                )
        if a.get('horns'):
            for x in (1, -1):
                p = [self.u(0.42 * x, 0.2, 0.72), self.u(0.62 * x, 0.42, 1.18), self.u(0.60 * x, 0.86, 1.5)]
                out.append((a['horns'], solid.sweep(p, np.array([0.17, 0.13, 0.02]) * w, 14, smooth=16)))
        if a.get('spikes'):
            S = np.array(a['spine'])
            path = (
                [self.u(0, 0.62, 0.74), self.u(0, 1.0, 0.1)]
                + [(0, y, z + r * 0.96) for y, z, r in S]
                + [tuple(np.array(t) + (0, 0, r * 0.9)) for t, r in zip(a['tail'][1:], a['tailr'][1:])]
            )
            path = smooth_curve(path, 15)
            for i, p in enumerate(path[:-1]):
                t = unit(path[i + 1] - p)
                up = unit(np.array([0, -t[2], t[1]]) * np.sign(t[1] or 1))
                h = 7.5 * (1 - 0.5 * i / 14)
                how = (
                    'head'
                    if i < 2
                    else 'neck'
                    if i == 2
                    else 'tail'
                    if p[1] > a['tail'][0][1] - 1
                    else 'chest'
                    if p[1] < self.rig.joint('chest')[1]
                    else 'hips'
                )
                out.append(
                    (
                        a['spikes'],
                        solid.sweep(
                            [p - up * 2, p + up * h * 0.5 + t, p + up * h + t * 3.4],
                            (h * 0.52, h * 0.36, 0.25),
                            12,
                            up=t,
                            flat=1.0,
                            smooth=8,
                            shape=np.stack(
                                [
                                    0.45 * np.cos(np.linspace(0, 2 * np.pi, 12, endpoint=False)),
                                    np.sin(np.linspace(0, 2 * np.pi, 12, endpoint=False)),
                                ],
                                1,
                            ),
                        ),
                        how,
                    )
                )
        if a.get('wings'):
            S = a['spine'][0]
            root = np.array([S[2] * 0.42, S[0] + 9, S[1] + S[2] * 0.74])
            from .wings import bat

            for c, s, _ in bat(root, 40, a['wings'], dark(a['coat'], 0.05), bones=3):
                out.append((c, s, 'chest'))
                out.append((c, solid.mirrored(s), 'chest'))
        if a.get('bird'):
            S = a['spine'][1]
            for x in (1, -1):
                for i, (ln, dz) in enumerate(((30, 8), (25, 3), (19, -2))):
                    r = S[2] if not a.get('mask') else 22
                    p = np.array(
                        [
                            [x * (r * 0.78), S[0] - 10, S[1] + 10 + dz * 0.4],
                            [x * (r * 1.14), S[0] + 2, S[1] + 4 + dz * 0.3],
                            [x * (r * 0.98), S[0] - 8 + ln, S[1] - 8 + dz],
                        ]
                    )
                    if a.get('mask'):
                        p = np.array([[x * r * 0.8, 0, 60], [x * r * 1.3, 0, 46], [x * r * 1.42, 0, 30]]) + (
                            0,
                            i * 0.2,
                            0,
                        )
                    out.append(
                        (
                            a['ear'] if i % 2 == 0 else a['coat'],
                            solid.sweep(p, (5.6, 8.2 - i, 1.4), 14, up=(1, 0, 0.1), flat=0.34, smooth=14),
                            'chest',
                        )
                    )
        if a.get('crest'):
            for i, t in enumerate((-0.25, 0, 0.25)):
                p = [
                    self.u(t * 0.5, -0.1, 0.86),
                    self.u(t * 0.8, 0.1, 1.2),
                    self.u(t, 0.42, 1.32 - abs(t) * 0.4),
                ]
                out.append((a['ear'], solid.sweep(p, np.array([0.12, 0.11, 0.02]) * w, 10, smooth=10)))
        if a.get('hoof'):
            for J, b in ((self.A, 'hand'), (self.L, 'foot')):
                paw = a['legs'][4]
                s = solid.lathe([(paw * 1.04, 0), (paw * 0.98, 2.5), (paw * 0.86, 5.2)], 24)
                for x, side in ((1, '_l'), (-1, '_r')):
                    out.append((a['hoof'], solid.moved(s, J[2] * (x, 1, 0) + (0, -0.8, -0.2)), b + side))
        return out
