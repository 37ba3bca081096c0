"""Everything that a new model can begin with."""

from types import SimpleNamespace

import numpy as np

from scene import parts
from wire import Refused

from . import api, build, solid
from .animals import ANIMALS
from .bodies import BODIES
from .body import Figure, foot, hand
from .field import ellipsoid, limb, mesh, near, rings, smax, smin, smooth_curve

STARTERS = {}
CLAY = '#d08a63'
LABELS = {
    'child': 'Child',
    'toddler': 'Toddler',
    'woman': 'Woman',
    'man': 'Man',
    'hero': 'Hero',
    'heroine': 'Heroine',
    'grandma': 'Grandma',
    'grandpa': 'Grandpa',
}


def starter(id, name, cat, color):
    def add(f):
        STARTERS[id] = SimpleNamespace(id=id, name=name, cat=cat, color=color, make=f)
        return f

    return add


def start(id):
    """Adds a starter to the scene. Returns its parts, a figure first."""
    if id not in STARTERS:
        raise Refused("That starter shape couldn't be made.")
    return STARTERS[id].make()


for _id, _name in LABELS.items():
    starter(f'body_{_id}', _name, 'bodies', BODIES[_id]['skin'])(lambda i=_id, n=_name: api.make_figure(i, n))
for _id, _a in ANIMALS.items():
    starter(f'animal_{_id}', _a['name'], 'animals', _a['coat'])(
        lambda i=_id, n=_a['name']: api.make_figure(i, n)
    )


# Body parts: large, with a fine mesh, to sculpt on.


def body_part(id, name, f):
    """`f` returns the part as a list of (color, solid)."""

    @starter(f'part_{id}', name, 'bodyparts', '#f0c09a')
    def make():
        bits = f()
        s, palette, _, _ = build.from_bits(None, [(c, x, 'head') for c, x in bits])
        s.points -= (*((s.points.min(0) + s.points.max(0)) / 2)[:2], s.points[:, 2].min())
        return [parts.make(name, s, palette, 'mesh')]


def upright(pieces, low, high, step, way=None, cut=None):
    def f(P):
        d = near(pieces, P)
        return smax(d, cut(P), 0.5) if cut else d

    return mesh(f, low, high, step)


def head(who, high=70.0):
    """A head whose neck is cut flat, so that it stands."""

    def make():
        fig = Figure(BODIES[who])
        neck = fig.c[2] - fig.w * fig.tall * 1.3
        f = fig.skin('head', 'torso')
        cut = lambda P: smax(f(P), neck - np.asarray(P)[:, 2], 0.4)
        w = fig.w * 1.35
        keep = lambda P: smax(
            cut(P),
            np.hypot(P[:, 0], P[:, 1] - fig.c[1])
            - fig.w * 0.8
            - np.maximum(P[:, 2] - neck - fig.w * 0.25, 0) * 3,
            1.0,
        )
        s = mesh(
            keep, fig.c - (w, w, fig.c[2] - neck + 2), fig.c + (w, w, w * fig.tall), fig.w / 24, mirror=True
        )
        k = high / (2.45 * fig.w * fig.tall)
        return [
            (c, solid.moved(x, 0, size=k))
            for c, x in [(fig.spec['skin'], s), *((c, x) for c, x, _ in fig.features('neutral'))]
        ]

    return make


def open_hand():
    pieces, _ = hand(np.array([0.0, 0, 0]), np.array([0.02, 0, 1.0]), 1.0)
    pieces.append(limb((0, 0, -7), (0, 0, 1), (3.4, 3.1), k=1.5))
    s = upright(pieces, (-9, -9, -7), (9, 9, 17), 0.34, cut=lambda P: -6.5 - P[:, 2])
    return [('#f0c09a', solid.moved(s, 0, size=3.6))]


def fist():
    """A closed fist. A figure's own hand can't be used, because it leaves room for what it holds."""
    chain = lambda points, radii, k: [limb(*ends, r, k=k) for *ends, r in zip(points, points[1:], radii)]
    pieces = [
        ellipsoid((0, 0.5, 6), (4.9, 3, 4.9), k=1.2),
        limb((0, 0.2, -8), (0, 0.3, 3.4), (3.9, 3.1), k=2),
        ellipsoid((-3.6, -0.9, 3.6), (2.2, 2.2, 3), k=1.2),
    ]
    for x, up, r in ((-3.45, 0, 1.32), (-1.15, 0.35, 1.36), (1.15, 0.2, 1.32), (3.35, -0.35, 1.18)):
        line = [(x, 1.6, 9.9 + up), (x, -2.8, 10.2 + up), (x * 0.97, -3.7, 6.7), (x * 0.95, -1.6, 5.2)]
        pieces.append(limb(line[0], (x * 0.8, 1, 3), (r * 1.05, 1.8), k=0.9))
        pieces += chain(line, [(r * 1.05, r * 1.05), (r * 1.05, r), (r, r * 0.9)], 0.3)
    thumb = [(-4.2, -1.6, 3.4), (-4.3, -4.4, 5), (-0.9, -5.5, 5.7), (0.5, -5.4, 5.8)]
    pieces += chain(thumb, [(1.9, 1.6), (1.6, 1.4), (1.4, 1.25)], 0.35)
    s = upright(pieces, (-8, -9, -7), (8, 7, 13), 0.34, cut=lambda P: -6.5 - P[:, 2])
    return [('#f0c09a', solid.moved(s, 0, size=4.2))]


def bare_foot():
    pieces = foot(np.array([0.0, 0, 7]), 1.0, toes=True)
    pieces.append(limb((0, 0.6, 5), (0, 1.4, 17), (3.9, 3.7, 4.2), k=3))
    s = upright(pieces, (-8, -19, -1), (12, 8, 18), 0.36, cut=lambda P: P[:, 2] - 16.5)
    return [('#f0c09a', solid.moved(s, 0, size=3.4))]


def torso(who):
    def make():
        fig = Figure(BODIES[who])
        f, limb_, trunk = fig.skin('torso', 'arm', 'leg'), fig.skin('arm'), fig.skin('torso')
        top, low = fig.R[-2, 0] + 4, fig.L[0][2] - 7
        arm = (fig.A[1] - fig.A[0]) / np.linalg.norm(fig.A[1] - fig.A[0])

        def cut(P):
            P = np.asarray(P)
            Q = np.abs(P) * (1, 0, 0) + P * (0, 1, 1)
            # The arms end in round stumps, and the chest beside them stays whole.
            off = np.minimum((Q - fig.A[0] - arm * 6.5) @ arm, trunk(P) - limb_(P))
            return smax(smax(f(P), off, 4), np.maximum(P[:, 2] - top, low - P[:, 2]), 0.5)

        w = fig.A[0][0] + 16
        s = mesh(cut, (-w, -22, low - 2), (w, 20, top + 2), 0.8, mirror=True)
        return [(fig.spec['skin'], solid.moved(s, 0, size=1.9))]

    return make


def ear():
    plate = ellipsoid((0, 0, 0), (9.5, 3.4, 15), k=2)
    lobe = ellipsoid((-2.5, -0.8, -14), (5.4, 3.0, 6), k=5)
    line = lambda pts, r: (
        lambda p, q: [limb(a, b, (x, y), k=1.6) for a, b, x, y in zip(p, p[1:], q, q[1:])]
    )(smooth_curve(np.array(pts, float), 22), smooth_curve(np.array(r, float), 22))
    helix = line(
        [
            (-5, -3, 1),
            (-8, -2.6, 9),
            (-2, -2.4, 15.4),
            (6.4, -2.4, 12),
            (9, -2.4, 2),
            (6.4, -2.2, -8),
            (1, -1.8, -14),
        ],
        (1.4, 2.4, 2.6, 2.6, 2.4, 2.2, 2.0),
    )
    inner = line([(0.6, -2.8, 9.4), (3.6, -3.0, 4), (3.4, -3.2, -4), (-1.2, -3.0, -9)], (1.4, 1.9, 1.9, 1.8))
    tragus = ellipsoid((-7, -3.0, -4.5), (2.6, 2.6, 3.8), k=2)
    bowl = ellipsoid((-2.2, -5.4, -2.4), (4.4, 4.6, 6.4))
    f = lambda P: near([*helix, *inner, tragus], P)
    base = lambda P: smax(near([plate, lobe], P), -bowl.f(np.asarray(P, 'f')), 1.6)
    return [
        (
            '#f0c09a',
            solid.moved(
                mesh(lambda P: smin(base(P), f(P), 1.6), (-13, -9, -23), (14, 7, 20), 0.6), 0, size=1.7
            ),
        )
    ]


body_part('head_adult', 'Head', head('man'))
body_part('head_woman', 'Head, woman', head('woman'))
body_part('head_child', 'Head, child', head('child'))
body_part('hand', 'Hand', open_hand)
body_part('fist', 'Fist', fist)
body_part('foot', 'Foot', bare_foot)
body_part('torso_man', 'Torso, man', torso('hero'))
body_part('torso_woman', 'Torso, woman', torso('woman'))
body_part('ear', 'Ear', ear)


# Clay: shapes with even faces, which are good for sculpting.


def clay(id, name, f, low, high):
    @starter(f'clay_{id}', name, 'clay', CLAY)
    def make():
        points, faces = mesh(f, np.array(low, float), np.array(high, float), 1.1)
        points[:, 2] -= points[:, 2].min()
        return [parts.make(name, build.from_solid((points, faces)), [CLAY], 'mesh')]


def box_field(half, r):
    h = np.array(half, 'f') - r

    def f(P):
        q = np.abs(np.asarray(P, 'f')) - h
        return np.linalg.norm(np.maximum(q, 0), axis=1) + np.minimum(q.max(1), 0) - r

    return f


def can(radius, half, r, top=None):
    def f(P):
        P = np.asarray(P, 'f')
        t = (P[:, 2] + half) / (2 * half)
        own = radius if top is None else radius + (top - radius) * np.clip(t, 0, 1)
        slope = 1 if top is None else 1 / np.hypot(1, (radius - top) / (2 * half))
        return smax((np.hypot(P[:, 0], P[:, 1]) - own) * slope, np.abs(P[:, 2]) - half, r)

    return f


def egg(P):
    P = np.asarray(P, 'f')
    t = P[:, 2] / 32
    r = 23 * (1 - 0.16 * t)
    k = np.sqrt((P[:, 0] / r) ** 2 + (P[:, 1] / r) ** 2 + t**2)
    return (k - 1) * 22


clay('sphere', 'Ball', lambda P: np.linalg.norm(P, axis=1) - 25, (-27, -27, -27), (27, 27, 27))
clay('egg', 'Egg', egg, (-28, -28, -34), (28, 28, 34))
clay('block', 'Block', box_field((22, 22, 22), 3), (-24, -24, -24), (24, 24, 24))
clay('slab', 'Slab', box_field((32, 24, 7), 2.5), (-34, -26, -9), (34, 26, 9))
clay('cylinder', 'Cylinder', can(19, 27, 3), (-22, -22, -29), (22, 22, 29))
clay('cone', 'Cone', can(22, 27, 4, 3), (-25, -25, -29), (25, 25, 29))
clay(
    'capsule',
    'Capsule',
    lambda P: np.linalg.norm(P - np.clip(P, (0, 0, -15), (0, 0, 15)), axis=1) - 15,
    (-17, -17, -32),
    (17, 17, 32),
)
clay(
    'ring',
    'Ring',
    lambda P: np.hypot(np.hypot(P[:, 0], P[:, 1]) - 20, P[:, 2]) - 8,
    (-30, -30, -10),
    (30, 30, 10),
)


def bust_field():
    pieces = [
        ellipsoid((0, 1, 44), (14, 16, 18), k=0),
        ellipsoid((0, -4, 36), (10.5, 11, 12), k=5),
        limb((0, 3, 34), (0, 4, 14), (8, 8.5), k=4),
        limb((-15, 4, 11), (15, 4, 11), (7.5, 9, 10.5, 9, 7.5), k=7),
        rings([(0, 15, 9, 3), (5, 19, 11, 3), (12, 18, 10.5, 4), (20, 9, 8, 4)], k=5),
    ]
    return lambda P: smax(near(pieces, P), 0.5 - np.asarray(P)[:, 2], 0.6)


clay('bust', 'Bust', bust_field(), (-30, -22, -1), (30, 22, 65))
