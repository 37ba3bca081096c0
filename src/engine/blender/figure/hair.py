"""Hair: a thin cap on the scalp, with pointed, grooved locks over it."""

import numpy as np

from . import solid
from .field import ellipsoid, mesh, slope, smax, smin, smooth_curve, trace, unit

# The hairline: (degrees around from the front, height in units of half the head's width).
LINE = [
    (0, 0.60),
    (30, 0.56),
    (52, 0.40),
    (70, 0.12),
    (82, -0.12),
    (96, -0.10),
    (112, -0.42),
    (140, -0.60),
    (180, -0.64),
]


class Scalp:
    def __init__(self, fig):
        self.fig = fig
        jx, jz = fig.spec['jaw']
        a = ellipsoid((0, 0.08, 0.12), (1, 1.02, 1.04))
        b = ellipsoid((0, -0.17, -0.42), (jx, 0.78, jz))
        self.f = lambda Q: smin(a.f(Q), b.f(Q), 0.42)

    def mm(self, Q):
        return np.asarray(Q) * (self.fig.w, self.fig.w, self.fig.w * self.fig.tall) + self.fig.c

    def on(self, way, lift=0.0):
        """The place on the scalp in this direction from the middle of the head."""
        way = unit(way)
        C = np.array([0, 0.05, 0.0])
        P = trace(self.f, C + way * 3, -way, far=5)
        return P + way * (np.reshape(lift, (-1, 1)) if np.ndim(lift) else lift)

    def line(self, azimuth):
        a = np.abs((np.asarray(azimuth) + 180) % 360 - 180)
        return np.interp(a, *np.array(LINE).T)

    def cap(self, thick=0.07, line=None, bumps=None, step=0.05):
        line = line or self.line

        def f(P):
            Q = (np.asarray(P) - self.fig.c) / (self.fig.w, self.fig.w, self.fig.w * self.fig.tall)
            d = self.f(Q.astype('f')) - (thick if bumps is None else bumps(Q))
            az = np.degrees(np.arctan2(np.abs(Q[:, 0]), -Q[:, 1]))
            return smax(d, (line(az) - Q[:, 2]) * 0.8, 0.05) * self.fig.w

        w = self.fig.w * (1.18 + thick)
        h = self.fig.w * self.fig.tall * (1.18 + thick)
        lo, hi = self.fig.c - (w, w, h), self.fig.c + (w, w, h * 1.05)
        return mesh(f, lo, hi, max(0.7, self.fig.w * step), mirror=True)

    def lock(self, start, end, wide, lift=0.08, thick=0.35, tip=0.06, bulge=0.05, steps=14, ways=None):
        """A lock that runs over the scalp from one direction to another, and ends in a point. `ways`: directions
        between the two."""
        dirs = [unit(start), *(unit(w) for w in (ways or ())), unit(end)]
        way = unit(smooth_curve(np.array(dirs), steps)) if len(dirs) > 2 else slerp(dirs[0], dirs[1], steps)
        u = np.linspace(0, 1, steps)
        h = lift + bulge * np.sin(np.pi * u) + tip * u**3
        P = self.on(way, h)
        return self.strand(P, way, wide, thick)

    def strand(self, P, up, wide, thick=0.35, root=0.45):
        u = np.linspace(0, 1, len(P))
        r = wide * np.interp(u, [0, 0.25, 0.6, 0.85, 1], [root, 0.85, 1, 0.66, 0.04])
        a = np.linspace(0, 2 * np.pi, 20, endpoint=False)
        groove = 1 + 0.13 * np.cos(6 * a) * (np.sin(a) > 0)
        shape = np.stack([np.cos(a), np.sin(a) * groove], 1)
        w = self.fig.w
        s = solid.sweep(P, r, up=up, flat=thick, shape=shape)
        return s[0] * (w, w, w * self.fig.tall) + self.fig.c, s[1]


def slerp(a, b, n):
    o = np.arccos(np.clip(a @ b, -1, 1))
    t = np.linspace(0, 1, n)[:, None]
    return (np.sin((1 - t) * o) * a + np.sin(t * o) * b) / max(np.sin(o), 1e-6)


def way(azimuth, high, scalp=None):
    """The direction to a place on the head, by its height and its azimuth in degrees: 0 is the front, and left is
    positive."""
    a = np.radians(azimuth)
    r = np.sqrt(max(1 - high * high, 0.05)) if abs(high) < 0.97 else 0.25
    return np.array([np.sin(a) * r, -np.cos(a) * r, high])


def short(fig, volume=1.0, part=1, fringe=1.0):
    """Short hair, combed from a side parting, neat over the ears and at the neck."""
    s = Scalp(fig)
    out = [s.cap(0.065)]
    crown = unit((0.05 * part, 0.3, 1))
    v = volume
    for i, az in enumerate(np.arange(62, 300, 15.5)):
        low = s.line(az) - (0.05 if 70 < az < 290 else 0) - 0.04 * (i % 2)
        out.append(s.lock(crown, way(az, low), 0.2, 0.07 * v, 0.36, 0.05 * v, 0.05 * v))
    for az in np.arange(75, 290, 20):
        out.append(s.lock(crown, way(az + 5, s.line(az) + 0.32), 0.22, 0.11 * v, 0.34, 0.05 * v, 0.06 * v))
    return out + bangs(s, v, part, fringe)


def bangs(s, v=1.0, part=1, fringe=1.0, sides=True):
    """A fringe that falls from the parting to the other side."""
    out = []
    root = unit((0.42 * part, -0.35, 0.95))
    for az, low in ((48, 0.46), (30, 0.50), (12, 0.50), (-6, 0.48), (-24, 0.44), (-42, 0.34), (-58, 0.18)):
        az *= part
        mid = unit(way(az + 8 * part, 0.82))
        low = low + (1 - fringe) * 0.3
        out.append(
            s.lock(root, way(az - 7 * part, low), 0.19, 0.09 * v, 0.42, 0.09 * v, 0.13 * v, ways=[mid])
        )
    if sides:
        for az in (58, 74):
            out.append(s.lock(root, way(az * part, s.line(az) - 0.06), 0.2, 0.09 * v, 0.36, 0.04, 0.07 * v))
    return out


def hanging(s, az, low, wide, lift=0.1, thick=0.4, length=1.0, out_=0.0, curl=0.0):
    """A lock that lies on the scalp, then hangs free from the ears down, around the shoulders and the back."""
    fig = s.fig
    a = np.radians(az)
    crown = unit((0.04, 0.25, 1))
    dirs = slerp(crown, unit(way(az, -0.02)), 8)
    P = s.mm(s.on(dirs, lift + 0.05 * np.sin(np.linspace(0, np.pi, 8))))
    end = fig.c[2] - fig.w * fig.tall * (0.15 + low * length)
    r = P[-1]
    z = np.linspace(r[2], end, 10)[1:]
    u = np.linspace(0, 1, 10)[1:]
    drop = np.stack(
        [
            r[0] + np.sin(a) * fig.w * (0.04 + out_) * u + curl * np.sin(u * 5) * 0.05 * fig.w,
            r[1] - np.cos(a) * fig.w * 0.04 * u,
            z,
        ],
        1,
    )
    # Let the lock lie on shoulders and back instead of sinking in.
    body = fig.skin('torso', 'arm')
    for _ in range(2):
        d = body(drop)
        n = slope(body, drop) * (1, 1, 0.15)
        drop = drop + n * np.maximum(fig.w * 0.16 + 1.6 - d, 0)[:, None]
    path = smooth_curve(np.concatenate([P, drop]), 26)
    up = path - (fig.c * (1, 1, 0) + (0, 0, 1) * np.minimum(path[:, 2:], fig.c[2]))
    t = np.linspace(0, 1, 26)
    radii = wide * fig.w * np.interp(t, [0, 0.25, 0.6, 0.85, 1], [0.4, 0.8, 1, 0.75, 0.06])
    b = np.linspace(0, 2 * np.pi, 18, endpoint=False)
    shape = np.stack([np.cos(b), np.sin(b) * (1 + 0.14 * np.cos(6 * b) * (np.sin(b) > 0))], 1)
    return solid.sweep(path, radii, up=unit(up), flat=thick, shape=shape)


def pulled(s, tie, v=1.0, step=15):
    """All hair combed to one place at the back. `tie`: this place, in units of half the head's width."""
    out = [s.cap(0.07)]
    goal = unit(np.array(tie))
    for az in np.arange(0, 360, step):
        start = unit(way(az, float(s.line(az)) + 0.02))
        if start @ goal > 0.93:
            continue
        out.append(s.lock(start, goal, 0.17, 0.06 * v, 0.36, 0.02, 0.07 * v))
    return out
