"""Cloth that fits by construction: the body's own pieces, enlarged and cut by planes.

Worn parts are lists of bits: (color, solid, how). `how` says what moves the bit: 'cloth' follows the skin
below, 'skirt' follows hips and thighs, anything else is the name of a bone. Everything is built on the body
in its rest pose.
"""

import numpy as np

from . import solid
from .face import Canvas
from .field import F, mesh, near, slope, smax, smin, smooth_curve, trace, unit

STEP = 1.2


def half(P):
    P = np.asarray(P, F).copy()
    P[:, 0] = np.abs(P[:, 0])
    return P


class Tailor:
    """Measurements of a body. Patterns use shares of them, so that they fit every body."""

    def __init__(self, fig):
        self.fig = fig
        R = fig.R
        self.low, self.top = fig.L[0][2], fig.A[0][2]
        # The height where the torso has narrowed to the neck.
        up = np.linspace(R[-1, 0], R[len(R) // 2, 0], 80)
        self.neck = float(up[np.argmax(np.interp(up, R[:, 0], R[:, 1]) > 1.24 * R[-1, 1])])
        self.neck_hole = 1.42 * R[-1, 1] + 1.8
        self.size = 1.0 if fig.four_legs else (self.top - self.low) / 34

    def z(self, u):
        """The height at `u`, which is 0 at the hip joints and 1 at the shoulders."""
        return self.low + (self.top - self.low) * u

    def ring(self, z):
        """Half width, half depth and middle of the torso at this height."""
        R = self.fig.R
        return [float(np.interp(z, R[:, 0], R[:, i])) for i in (1, 2, 3)]

    def along(self, limb, t):
        """A place on the left arm or leg, and the direction of the limb there. `t` is 0 to 1 on its upper half, and
        1 to 2 on its lower half."""
        J = self.fig.A if limb == 'arm' else self.fig.L
        i = 0 if t < 1 else 1
        way = unit(J[i + 1] - J[i])
        return J[i] + (J[i + 1] - J[i]) * (t - i), way

    def radius(self, limb, t):
        r = self.fig.spec['armr' if limb == 'arm' else 'legr']
        return float(np.interp(t, np.linspace(0, 2, 5), r))

    def cloth(
        self,
        grow,
        low=None,
        high=None,
        arm=None,
        leg=None,
        flare=0.0,
        sleeve=None,
        dip=0.3,
        k=None,
        leg_flare=0.0,
        legs_join=3.0,
    ):
        """The distance field of a garment. `low`, `high`: heights where it ends. `arm`, `leg`: how far it goes along
        the limbs. `flare`: how much wider it gets towards `low`. `dip`: how much lower the neckline is in front."""
        fig = self.fig
        named = fig.named
        sleeve = grow if sleeve is None else sleeve
        cut = lambda d, P, p, n: smax(d, (P - np.asarray(p, F)) @ np.asarray(n, F), 0.6)
        ends = {}
        for limb, t in (('arm', arm), ('leg', leg)):
            if t is not None:
                ends[limb] = self.along(limb, t)
        chest = self.z(0.8)

        def f(P):
            P = half(P)
            g = F(grow)
            if flare and low is not None:
                g = g + F(flare) * np.clip((chest - P[:, 2]) / F(max(chest - low, 1)), 0, 1.2) ** F(1.5)
            d = near(named['torso'], P) - g
            if arm is not None:
                p, way = ends['arm']
                a = near(named['arm'] + (named['fore'] if arm > 1 else []), P) - F(sleeve)
                d = smin(d, cut(a, P, p, way), F(k or 0.3 * fig.spec['armr'][0] + 2.2))
            if leg is not None:
                p, way = ends['leg']
                a = near(named['leg'] + (named['shin'] if leg > 1 else []), P) - F(grow)
                if leg_flare:
                    a = a - F(leg_flare) * np.clip((fig.L[1][2] + 6 - P[:, 2]) / F(fig.L[1][2]), 0, 1)
                a = cut(a, P, p, way)
                if legs_join <= 3:
                    # Trouser legs stay apart below the crotch, or a stride would stretch them.
                    a = smax(a, np.minimum(F(0.6) - P[:, 0], (F(fig.R[0, 0] - 3) - P[:, 2]) * F(0.5)), F(0.5))
                d = smin(d, a, F(legs_join))
            if low is not None:
                d = smax(d, F(low) - P[:, 2], F(0.6))
            if flat is not None:
                d = smax(d, P[:, 2] - F(flat), F(0.6))
            return d

        def trunk(P):
            P = half(P)
            g = F(grow) + F(flare if low is not None else 0) * np.clip(
                (chest - P[:, 2]) / F(max(chest - (low or 0), 1)), 0, 1.2
            ) ** F(1.5)
            return near(named['torso'] + (named['leg'] if leg is not None else []), P) - g

        # Trims follow a single piece. Otherwise a cuff would continue through the armpit.
        f.piece = {
            'trunk': trunk,
            'arm': lambda P: near(named['arm'] + named['fore'], half(P)) - F(sleeve),
            'leg': lambda P: (
                smax(near(named['leg'] + named['shin'], half(P)), F(0.5 + grow) - half(P)[:, 0], F(0.4))
                - F(grow)
                - F(leg_flare) * np.clip((fig.L[1][2] + 6 - half(P)[:, 2]) / F(fig.L[1][2]), 0, 1)
            ),
        }
        flat = high if high is not None and high < self.z(0.7) else None
        if high is None or flat is not None:
            return f
        y, n = self.ring(high)[2], unit((0, -dip, 1)).astype(F)
        # The opening must be wider than the neck with this cloth, or nothing would be cut away.
        wide = max(self.neck_hole, self.fig.R[-1, 1] + grow + 1.8)

        def opened(P):
            """The garment's distance field with an opening for the neck. Only the neck is cut out, because
            shoulders may be higher than the neckline."""
            P = np.asarray(P, F)
            over = (P - np.array((0, y, high), F)) @ n
            return smax(f(P), np.minimum(over, wide - np.hypot(P[:, 0], P[:, 1] - F(y))), F(0.6))

        opened.whole, opened.piece = f, f.piece
        opened.high = high, n, y, wide
        return opened

    def collar(self, f, color, wide=2.0, thick=1.3, lift=0.0):
        """A band along the neckline."""
        P, up = self.neckline(f)
        return (
            color,
            solid.sweep(P + up * (0.1 + lift), wide * 0.62, 10, closed=True, up=up, flat=thick / wide),
            'chest',
        )

    def neckline(self, f, sides=48):
        """The edge around the neck, and the direction out of the cloth there."""
        high, n, y, wide = f.high
        a = np.linspace(0, 2 * np.pi, sides, endpoint=False)
        way = np.stack([np.cos(a), np.sin(a), -(np.sin(a) * n[1]) / n[2]], 1)
        flat = np.stack([np.cos(a), np.sin(a), a * 0], 1)
        P = trace(lambda Q: -f.whole(Q), np.broadcast_to((0, y, high), way.shape), way, far=30)
        r = np.hypot(P[:, 0], P[:, 1] - y)
        out = r > wide
        if out.any():
            top = np.array([0, y, high + 12]) + flat[out] * wide
            P[out] = trace(f.whole, top, np.array([0, 0, -1.0]))
        for _ in range(2):
            P = (np.roll(P, 1, 0) + 2 * P + np.roll(P, -1, 0)) / 4
        return P, unit(slope(f.whole, P) + flat * 0.8)

    def sew(self, f, color, low=None, high=None, how='cloth', step=None):
        """Makes a solid from a garment's distance field. Returns (color, solid, what moves it)."""
        lo, hi = (b.copy() for b in self.fig.box)
        if low is not None:
            lo[2] = low - 3
        if high is not None:
            hi[2] = high + 6
        lo[1] -= 6
        hi[1] += 6
        s = mesh(f, lo, hi, step or STEP, mirror=True)
        return color, s, how

    def outline(self, f, p, n, sides=48, toward=None):
        """The points where a garment meets the plane through `p`, their directions from `p`, and the plane's
        normal."""
        n = unit(n)
        a = unit(np.cross(n, (0, 1, 0) if abs(n[1]) < 0.8 else (1, 0, 0)))
        b = np.cross(n, a)
        t = np.linspace(0, 2 * np.pi, sides, endpoint=False)[:, None]
        way = np.cos(t) * a + np.sin(t) * b
        inside = lambda P: -f(P)
        return trace(inside, np.broadcast_to(p, way.shape), way, far=45), way, n

    def trim(self, f, p, n, color, wide=2.0, thick=0.9, both=True, how='cloth', out=0.15):
        """A flat band around the edge of a garment."""
        P, way, n = self.outline(f, p, n)
        P = P + way * out
        w, t = wide / 2, thick / 2
        shape = [(-w, -t), (-w * 0.85, t * 0.8), (-w * 0.4, t), (w * 0.4, t), (w * 0.85, t * 0.8), (w, -t)]
        path, up = P, way
        t_, side, u = solid.frames(path, up, True)
        rows = path[:, None] + np.array(shape)[None, :, :1] * n + np.array(shape)[None, :, 1:] * up[:, None]
        if both:
            # Keep left and right apart, or a stride would stretch the band.
            rows[..., 0] = np.maximum(rows[..., 0], 0.25)
        s = solid.loop(rows)
        bits = [(color, s, how)]
        if both:
            bits.append((color, solid.mirrored(s), how))
        return bits

    def cuffs(self, f, limb, t, color, wide=2.0, thick=0.9):
        p, n = self.along(limb, t)
        f = f.piece[limb] if hasattr(f, 'piece') else f
        return self.trim(f, p - n * wide * 0.4, n, color, wide, thick)

    def band(self, f, z, color, wide=2.4, thick=1.0, tilt=0.0):
        y = self.ring(z)[2]
        f = f.piece['trunk'] if hasattr(f, 'piece') and z > self.z(0.1) else f
        return self.trim(f, (0, y, z), (0, -tilt, 1), color, wide, thick, both=False)

    def front(self, f, z, back=False, x=0.0):
        """A canvas for drawing on the front or back of a garment. Places on it are in mm, from the height
        `z`."""
        way = (0, -1, 0) if back else (0, 1, 0)
        return Flat(f, (x, self.ring(z)[2], z), way)

    def skirt(
        self,
        color,
        top,
        low,
        flare=8.0,
        folds=0,
        deep=1.0,
        grow=1.6,
        thick=1.5,
        how='skirt',
        lift=0.0,
        rows=12,
        f=None,
    ):
        """A skirt from the height `top` to `low` that keeps clear of the legs. Its first rows * 96 points are the
        outside.

        It is closed a little above the hem, so that its inside isn't visible when the figure sits.
        """
        f = f or self.cloth(grow, leg=1.99, legs_join=6)
        if low < 14 * self.fig.spec['foot']:
            # A long hem goes around the shoes.
            legs, feet = f, self.fig.skin('foot', grow=3.4)
            f = lambda P: smin(legs(P), feet(P), F(8))
        a = np.linspace(0, 2 * np.pi, 96, endpoint=False)
        way = np.stack([np.cos(a), np.sin(a), a * 0], 1)
        out, last = [], None
        for i, z in enumerate(np.linspace(top, low, rows)):
            u = i / (rows - 1)
            y = self.ring(max(z, self.fig.R[1, 0]))[2]
            start = np.array([0, y, z]) + way * 60
            P = trace(f, start, -way)
            r = np.linalg.norm(P - (0, y, z), axis=1)
            r[r > 59] = 0
            if last is None:
                r = r + 0.4
            else:
                # The skirt must not get narrower towards the hem. Where the legs leave a gap, it is round.
                r = np.maximum(r + 0.6, last)
            r = r * (1 - 0.5 * u) + 0.5 * u * (np.sqrt((r**2).mean()) + r) / 2 if last is not None else r
            last = r
            # Keep the skirt straight over the hips, because a shirt may lie over it.
            v = np.clip((self.z(0.02) - z) / max(self.z(0.02) - low, 1), 0, 1)
            s = r + flare * v**0.85 + folds_at(a, folds) * deep * min(1, v * 2)
            out.append(np.array([0, y, z + lift * u]) + way * s[:, None])
        out = np.array(out)
        edge = out[-1] - way * thick
        middle = edge.mean(0)
        lining = [middle + (edge - middle) * s + (0, 0, 3 * (1 - s**4)) for s in (1, 0.9, 0.6, 0.3, 0.1)]
        return color, solid.outward(solid.grid(np.concatenate([out, lining]))), how


def folds_at(a, n):
    return np.sin(a * n) if n else a * 0


class Flat(Canvas):
    """A canvas that is measured in millimeters."""

    def __init__(self, f, middle, way=(0, 1, 0), up=(0, 0, 1)):
        super().__init__(f, middle, 1.0, way, up)

    def at(self, uv, lift=0.0):
        uv = np.atleast_2d(np.asarray(uv, float))
        start = self.c + uv[:, :1] * self.u + uv[:, 1:] * self.up - 45 * self.way
        P = trace(self.f, start, self.way)
        n = slope(self.f, P, 0.4)
        return P + n * np.reshape(lift, (-1, 1) if np.ndim(lift) else ()), n

    def patch(self, outline, high=0.7, dome=0.3):
        return self.sticker(outline, high, dome, sink=0.6)

    def button(self, x, z, r=1.0, high=0.6):
        a = np.linspace(0, 2 * np.pi, 16, endpoint=False)
        return self.patch(np.stack([x + r * np.cos(a), z + r * np.sin(a)], 1), high, 0.25)

    def seam(self, path, r=0.35, steps=20):
        return self.strand(path, [r] * 4, lift=0.2, steps=steps)


def rounded(x, z, wide, high, r=1.0, n=5):
    """A rectangle around (x, z) with round corners."""
    out = []
    for i, (a, b) in enumerate(((1, 1), (-1, 1), (-1, -1), (1, -1))):
        t = np.radians(np.linspace(90 * i, 90 * i + 90, n))
        c = (x + a * (wide / 2 - r), z + b * (high / 2 - r))
        out.append(np.stack([c[0] + r * np.cos(t), c[1] + r * np.sin(t)], 1))
    o = np.concatenate(out)
    return solid.outline(o, 3)


HELMET = np.array([(-2.1, 1.6), (-1.2, 0.74), (-0.95, 0.84), (-0.5, 1.0), (0, 1.07), (0.5, 1.07)])
"""The shape of hair in a closed helmet, from its rim up: (height, how wide the hair may be there). Below the
rim, hair falls freely."""


def capped(fig, solid_, high=0.40, room=0.05, tilt=0.12, helmet=False):
    """Hair under a hat. It is pressed to the head above the hat's line. A helmet presses it down to the neck."""
    p, f = solid_
    Q = (p - fig.c) / (fig.w, fig.w, fig.w * fig.tall)
    C = np.array([0, 0.08, 0.12])
    v = Q - C
    r = np.linalg.norm(v / (1, 1.02, 1.04), axis=1)
    line = high - tilt * Q[:, 1]
    t = np.clip((Q[:, 2] - line) / 0.08, 0, 1)
    want = np.minimum(r, 1 + room)
    s = 1 + t * (want / np.maximum(r, 1e-6) - 1)
    Q = C + v * s[:, None]
    if helmet:
        wide = np.hypot(Q[:, 0], Q[:, 1])
        # Leave room in front for the chin and a beard.
        room = 1 + 0.24 * np.clip(-2 * Q[:, 1] / np.maximum(wide, 1e-6) - 1, 0, 1)
        most = room * np.where(Q[:, 2] < HELMET[0, 0], np.inf, np.interp(Q[:, 2], *HELMET.T))
        Q[:, :2] *= np.minimum(1, most / np.maximum(wide, 1e-6))[:, None]
    return Q * (fig.w, fig.w, fig.w * fig.tall) + fig.c, f


__all__ = ['Tailor', 'Flat', 'capped', 'rounded', 'smooth_curve']
