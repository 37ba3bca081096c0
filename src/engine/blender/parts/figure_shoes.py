"""Shoes and boots, each with its own sole."""

import numpy as np

from figure import solid
from figure.field import ellipsoid, mesh, smax, smin, trace, unit
from figure.rig import turn
from figure.tailor import Flat
from figure.wearer import both, check, choice, color, dark, factor, light, on_tiptoe, wear

WHITE, INK, GOLD = '#f4f1ea', '#2b2730', '#d8a93a'


def shoe(w, grow=1.3, high=1.0, color_=None, below=-0.8):
    """Returns the shape of both shoes as a field, the shoes as one solid with its color, and the height of
    their upper edge. `high`: height of the shoe, in foot heights."""
    s = w.fig.spec['foot']
    top_ = 7.4 * s * high
    pieces, shin = w.fig.skin('foot'), w.fig.skin('shin')
    # The shaft of a boot must be wide enough to go over pants.
    shaft = grow + (1.1 if high > 1.4 else 0)

    def f(P):
        P = np.asarray(P)
        d = pieces(P) - grow
        if high > 0.9:
            d = smin(d, shin(P) - shaft, 3.0)
        # Keep the left and the right shoe apart.
        d = smax(d, 0.5 - np.abs(P[:, 0]), 0.3)
        return smax(smax(d, P[:, 2] - top_, 0.5), below - P[:, 2], 0.4)

    x = w.fig.L[2][0] + 8 * s + grow + 1
    lo, hi = np.array([-x, -17 * s - grow - 3, below - 1]), np.array([x, 9 * s + grow, top_ + 1.5])
    return f, (color_ or w.color, mesh(f, lo, hi, 1.0, mirror=True), 'cloth'), top_


def footprint(w, f, out):
    """Returns a shoe's outline on the ground, and the point in its middle from which the outline was found."""
    s = w.fig.spec['foot']
    c = w.fig.L[2] * (1, 1, 0) + np.array([0.4 * s, -4.6 * s, 2.0])
    a = np.linspace(0, 2 * np.pi, 56, endpoint=False)
    way = np.stack([np.cos(a), np.sin(a), a * 0], 1)
    return (trace(lambda Q: -f(Q), np.broadcast_to(c, way.shape), way) + way * out)[:, :2], c


def sole(w, f, color_, low=-2.2, high=1.0, out=0.7, heel=0.0):
    s = w.fig.spec['foot']
    P, c = footprint(w, f, out)
    t = solid.slab(P, 0, high - low, 0.5, c[:2])
    p = t[0] + (0, 0, low)
    if heel:
        p = p.copy()
        back = np.clip((p[:, 1] - c[1]) / (8 * s), -1, 1)
        p[:, 2] -= np.where(p[:, 2] < low + 0.01, heel * np.clip(back * 4, 0, 1), 0)
    return both(color_, 'foot', (p, t[1]))


def laces(w, f, top_, color_, count=3):
    """Laces over the instep, or up the shaft of a boot."""
    s = w.fig.spec['foot']
    x, y, _ = w.fig.L[2]
    out = []
    if top_ > 10 * s:
        c = Flat(f, (x, y, 0), (0, 1, 0))
        spots = [(c, top_ * u) for u in np.linspace(0.5, 0.78, count)]
    else:
        c = Flat(f, (x + 0.5 * s, y - 8.0 * s, 0), (0, 0, -1), (0, -1, 0))
        spots = [(c, -1.4 * s + i * 1.9 * s) for i in range(count)]
    for c, v in spots:
        lace = c.seam([(-1.9 * s, v), (0, v + 0.2), (1.9 * s, v)], 0.5 * s)
        # Mark the laces as cloth, so that they bend with the leather below. Otherwise they would come off
        # when the figure takes a stride.
        out += [(color_, lace, 'cloth'), (color_, solid.mirrored(lace), 'cloth')]
    return out


@wear(
    'sneakers',
    'Sneakers',
    'clothes',
    'Shoes',
    '#e5484d',
    color('sole', 'Sole', WHITE),
    check('laces', 'Laces'),
    choice('cut', 'Cut', 'low', low='Low', high='High'),
)
def sneakers(w, cut='low', **k):
    f, s, top_ = shoe(w, 1.4, 1.24 if cut == 'low' else 1.8)
    out = [s, *sole(w, f, k['sole'])]
    p = w.fig.L[2] * (1, 1, 0) + (0, 0.3, top_ - 0.6)
    out += w.trim(f, p - (0, 0, 0.5), (0, 0, 1), k['sole'], 1.3, 0.9)
    if k['laces']:
        out += laces(w, f, top_, WHITE if k['sole'] != w.color else INK)
    return out


@wear(
    'boots',
    'Boots',
    'clothes',
    'Shoes',
    '#6b4a33',
    factor('height', 'Height', 1.0, 0.7, 1.6),
    color('sole', 'Sole', '#2f2622'),
)
def boots(w, height, **k):
    f, s, top_ = shoe(w, 1.6, 2.3 * height)
    p = w.fig.L[2] * (1, 1, 0) + (0, 0, top_ - 1.2)
    return [
        s,
        *sole(w, f, k['sole'], -2.6, 0.8, 0.7, 0.0),
        *w.trim(f, p, (0, 0, 1), light(w.color, 0.2), 2.8, 1.4),
        *laces(w, f, top_, GOLD, 3),
    ]


def lean(height):
    return 16 + 10 * height


@wear(
    'heels',
    'Heels',
    'clothes',
    'Shoes',
    '#c2263f',
    factor('height', 'Heel height', 1.0, 0.5, 1.6),
    check('strap', 'Ankle strap'),
    look={'tilt': 15, 'turn': 62},
    tiptoe=lean,
)
def heels(w, height, strap):
    """A pump. It is designed as worn, with the heel up, and then turned back to fit the flat foot of the
    resting pose."""
    s = w.fig.spec['foot']
    ankle = w.fig.L[2]
    T = turn((1, 0, 0), lean(height))
    rest = lambda Q: (np.asarray(Q) - ankle) @ T + ankle
    stands = lambda x, y, z: (ankle * (1, 1, 0) + np.array([x, y, z]) * s - ankle) @ T.T + ankle
    foot = w.fig.skin('foot')
    toe = ellipsoid(ankle * (1, 1, 0) + np.array([-0.2, -12.6, 2.0]) * s, np.array([3.6, 4.6, 2.1]) * s).f
    ground = stands(0, -15, 0)[2] - 0.9

    def shape(P):
        return smin(foot(P) - 0.8, toe(P) - 0.5, 2.0)

    def upper(P):
        """The leather is high around the heel, low at the sides, and closed over the toes."""
        y = (P[:, 1] - ankle[1]) / s
        edge = np.interp(y, (-10.6, -8.6, -6.5, -2, 2, 5.5), (8, 4.4, 2.7, 2.1, 3.9, 6.2)) * s
        return smax(shape(P), P[:, 2] - edge, 0.5)

    def sole(P):
        """The sole is flat below the toes. From the ball of the foot, it rises to the heel in an arch."""
        y = P[:, 1] - ankle[1]
        t = np.clip((y / s + 12.5) / 8.5, 0, 1)
        t = t * t * (3 - 2 * t)
        flat = ankle[2] + (ground - ankle[2] - y * T[2, 1]) / T[2, 2]
        under = flat * (1 - t) - 0.9 * t
        print_ = shape(np.column_stack([P[:, :2], np.full(len(P), 2.0 * s)])) + 0.45
        return smax(smax(print_, P[:, 2] - 1.2, 0.3), under - P[:, 2], 1.0)

    x = ankle[0]
    low, high = (
        np.array([x - 8 * s, ankle[1] - 22 * s, ground - 2]),
        np.array([x + 8 * s, ankle[1] + 10 * s, ankle[2] + 5 * s]),
    )
    shell = mesh(lambda Q: upper(rest(Q)), low, high, 0.5)
    below = mesh(lambda Q: sole(rest(Q)), low, high, 0.5)
    seat = stands(0.2, 2.0, 0.8)
    tip = np.array([seat[0], seat[1] + 0.6 * s, ground])
    heel = solid.sweep(
        [seat, seat * 0.66 + tip * 0.34, seat * 0.3 + tip * 0.7, tip],
        np.array([3.6, 1.6, 1.0, 1.05]) * s,
        20,
        up=(0, 1, 0),
        smooth=16,
    )
    dim = dark(w.color, 0.3)
    out = [
        q
        for tint, (p, faces) in ((w.color, shell), (dim, below), (dim, heel))
        for q in both(tint, 'foot', (rest(p), faces))
    ]
    if strap:
        [(_, (p, faces), _)] = w.trim(
            on_tiptoe(w.fig, T), ankle + (0, 0.8 * s, 2.2), (0, 0, 1), w.color, 1.4, 1.1, both=False
        )
        out += both(w.color, 'foot', (rest(p), faces))
        behind = p[p[:, 1].argmax()]
        hold = solid.sweep([stands(0.1, 5.4, 4.6), behind - (0, 0, 0.2)], 0.9 * s, 12, up=(0, 1, 0), flat=0.7)
        out += both(w.color, 'foot', (rest(hold[0]), hold[1]))
    return out


@wear(
    'sandals',
    'Sandals',
    'clothes',
    'Shoes',
    '#a8713d',
    color('sole', 'Sole', '#5d4330'),
    factor('straps', 'Straps', 2, 1, 3, 1),
)
def sandals(w, straps, **k):
    s = w.fig.spec['foot']
    f = w.fig.skin('foot')
    out = sole(w, lambda P: f(P) - 0.8, k['sole'], -1.8, 0.5, 0.5)
    x, y, _ = w.fig.L[2]
    for i in range(int(straps)):
        p = np.array([x + 0.6 * s, y - (9.4 - 4.0 * i) * s, 2.4 * s])
        out += w.trim(f, p, unit((0, -1, 0.25)), w.color, 2.4 * s, 1.2)
    out += w.trim(w.fig.skin('foot', 'shin'), w.fig.L[2] + (0, 0, 0.5), (0, 0.1, 1), w.color, 1.6, 1.2)
    return out


@wear(
    'slippers',
    'Slippers',
    'clothes',
    'Shoes',
    '#f2a0b5',
    choice('ears', 'Look', 'bunny', plain='Plain', bunny='Bunny'),
    look={'tilt': 30, 'turn': 20},
)
def slippers(w, ears):
    s = w.fig.spec['foot']
    f, body, top_ = shoe(w, 2.0, 0.82)
    out = [body, *sole(w, f, dark(w.color, 0.2), -1.6, 0.4, 0.3)]
    out += w.trim(f, w.fig.L[2] * (1, 1, 0) + (0, 0.3, top_ - 0.5), (0, 0, 1), light(w.color, 0.5), 1.4, 1.6)
    if ears == 'bunny':
        x, y, _ = w.fig.L[2]
        top_ = lambda dx, dy: np.array([x + dx * s, y + dy * s, 6.0 * s])
        toe = lambda dx, z: trace(f, np.array([(x + dx * s, y - 40 * s, z * s)]), np.array([(0, 1.0, 0)]))[0]
        for d in (1.7, -1.7):
            out += both(
                w.color,
                'foot',
                solid.sweep(
                    [top_(d, -9), top_(d * 1.7, -8) + (0, 0, 5 * s), top_(d * 2.6, -5.0) + (0, 0, 10 * s)],
                    [1.2 * s, 2.3 * s, 0.6 * s],
                    10,
                    flat=0.6,
                    up=(0, -1, 0),
                    smooth=12,
                ),
            )
            out += both(INK, 'foot', solid.ball(toe(d * 1.2, 4.6), 0.95 * s, 12))
        out += both('#e0607f', 'foot', solid.ball(toe(0, 3.0), 1.0 * s, 12))
    return out


@wear(
    'cowboy_boots',
    'Cowboy boots',
    'clothes',
    'Shoes',
    '#9a5b34',
    factor('height', 'Height', 1.0, 0.7, 1.4),
    color('trim', 'Stitching', '#f0d9a8'),
)
def cowboy_boots(w, height, trim):
    s = w.fig.spec['foot']
    f, body, top_ = shoe(w, 1.7, 2.9 * height)
    x, y, _ = w.fig.L[2]
    dim = dark(w.color, 0.45)
    heel = solid.box((x - 3.4 * s, y + 0.5 * s, -3.2), (x + 3.6 * s, y + 5.4 * s, 0.5))
    # The front of the sole is as low as the heel, so that the figure stands on both.
    P, _ = footprint(w, f, 0.5)
    P[:, 1] = np.minimum(P[:, 1], y - 5 * s)
    ball = solid.slab(P, -3.2, -1.2, 0, (x, y - 9 * s))
    out = [body, *sole(w, f, dim, -1.6, 0.5, 0.5), *both(dim, 'foot', heel, ball)]
    out += w.trim(f, np.array([x, y + 0.2, top_ - 0.8]), (0, 0, 1), trim, 1.6, 1.2)
    for x2 in (1, -1):
        c = Flat(f, (x * x2 + 0, y, top_ * 0.66), (0, 1, 0))
        v = [(-2.6 * s, top_ * 0.2), (0, -top_ * 0.06), (2.6 * s, top_ * 0.2)]
        out.append((trim, c.seam(v, 0.5), 'cloth'))
        out.append((trim, c.seam([(a, b - 3.2) for a, b in v], 0.45), 'cloth'))
    return out
