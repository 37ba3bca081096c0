"""Eyes, brows, lashes and mouth. They are domed stickers and thin strands on the head, and drawn anew for each
expression."""

import numpy as np

from . import solid
from .field import slope, smooth_curve, trace, unit

# open: the eyes. brow: height of its inner and outer end, in units of half the head's width. curve: how far the
# corners of the mouth go up. wide: width of the mouth. gape: how far it opens.
FACES = {
    'neutral': dict(open=1.0, brow=(0.02, 0.0), curve=0.05, wide=0.22, gape=0),
    'smile': dict(open=0.97, brow=(0.05, 0.02), curve=0.12, wide=0.30, gape=0),
    'laugh': dict(open=0, brow=(0.09, 0.05), curve=0.14, wide=0.32, gape=0.24),
    'sad': dict(open=0.85, brow=(0.12, -0.06), curve=-0.09, wide=0.2, gape=0),
    'angry': dict(open=0.85, brow=(-0.09, 0.06), curve=-0.07, wide=0.24, gape=0),
    'surprised': dict(open=1.12, brow=(0.15, 0.12), curve=0, wide=0.12, gape=0.17),
    'wink': dict(open=1.0, wink=True, brow=(0.06, 0.03), curve=0.12, wide=0.28, gape=0),
    'sleepy': dict(open=0.4, brow=(0.03, -0.04), curve=0.02, wide=0.18, gape=0),
}


def mood(name, strength=1.0):
    """An expression between neutral (0) and full (1). Strengths up to 1.3 exaggerate it."""
    a, b, t = FACES['neutral'], FACES[name], float(np.clip(strength, 0, 1.3))
    m = {k: np.asarray(a[k]) + (np.asarray(b[k]) - np.asarray(a[k])) * t for k in a}
    m['wink'] = b.get('wink', False) and t > 0.3
    return m


class Canvas:
    """Draws on a surface as seen from one side. Places are given as u to the right and v up from the middle, in
    units of `size`."""

    def __init__(self, f, middle, size, way=(0, 1, 0), up=(0, 0, 1), tall=1.0):
        self.f, self.c, self.w, self.tall = f, np.asarray(middle, float), size, tall
        self.way, self.up = unit(way), np.asarray(up, float)
        self.u = np.cross(self.way, self.up)

    def at(self, uv, lift=0.0):
        uv = np.atleast_2d(np.asarray(uv, float))
        start = self.c + self.w * (uv[:, :1] * self.u + uv[:, 1:] * self.tall * self.up - 1.7 * self.way)
        P = trace(self.f, start, self.way)
        n = slope(self.f, P, self.w * 0.02)
        return P + n * (np.reshape(lift, (-1, 1)) if np.ndim(lift) else lift) * self.w, n

    def sticker(self, outline, lift=0.02, dome=0.03, middle=None, sink=0.05):
        """A closed shape on the surface. Its edge is raised by `lift`, and its middle by `dome` more."""
        o = np.asarray(outline, float)
        c = o.mean(0) if middle is None else np.asarray(middle, float)
        s = np.array([1.0, 0.97, 0.88, 0.72, 0.5, 0.25])
        P, n = self.at((c + (o - c) * s[:, None, None]).reshape(-1, 2))
        h = np.repeat(lift + dome * np.sqrt(1 - s**2), len(o)) * self.w
        rows = (P + n * h[:, None]).reshape(len(s), len(o), 3)
        low = (P[: len(o)] - n[: len(o)] * sink * self.w)[None]
        deep = low.mean(1, keepdims=True) * 0.4 + low * 0.6 + self.way * sink * 0.8 * self.w
        p, f = solid.grid(np.concatenate([deep, low, rows]))
        # The middle of the top has to follow the surface. The mean of the ring around it may not.
        m, mn = self.at(c[None])
        p[-1] = (m + mn * (lift + dome) * self.w)[0]
        return p, f

    def strand(self, uv, radii, lift=0.3, sides=8, steps=20, flat=1.0):
        uv = smooth_curve(np.asarray(uv, float), steps)
        r = np.maximum(smooth_curve(np.asarray(radii, float), steps), 0.004)
        P, n = self.at(uv)
        return solid.sweep(P + n * (r * lift * self.w)[:, None], r * self.w, sides, up=n, flat=flat)


def ellipse(c, r, n=36, top=None, low=None):
    a = np.linspace(0, 2 * np.pi, n, endpoint=False)
    o = np.stack([np.cos(a) * r[0], np.sin(a) * r[1]], 1)
    if top is not None:
        o[:, 1] = np.minimum(o[:, 1], top)
    if low is not None:
        o[:, 1] = np.maximum(o[:, 1], low)
    return o + c


def draw(fig, expression='smile', strength=1.0, colors=None):
    """Draws a whole face. Returns [(color, solid)]."""
    s = fig.spec
    m = mood(expression, strength)
    k = Canvas(fig.skin('head'), fig.c, fig.w, tall=fig.tall)
    hue = {'iris': s['iris'], 'brow': s['brow'], 'lip': '#a4443c', **(colors or {})}
    eu, ev, rx, ry = s['eye']
    out = []
    for side in (1, -1):
        c = np.array([side * eu, ev])
        width = 0.026 if fig.w > 20 else 0.032
        if m['open'] < 0.25 or (m['wink'] and side < 0):
            x = np.linspace(-1, 1, 5)
            arc = np.stack([c[0] + x * rx * 1.15, c[1] - 0.04 + (1 - x**2) * ry * 0.55], 1)
            out.append(('#2a1c18', k.strand(arc, (0.012, width, width * 1.2, width, 0.012))))
        else:
            o = float(m['open'])
            high, lid = ry * max(o, 0.8), ry * (1.0 if o > 0.8 else o * 1.1)
            white = ellipse(c, (rx, high), top=lid if o <= 0.8 else None)
            out.append(('#fbfaf6', k.sticker(white, 0.008, 0.018, middle=c + (0, min(0, lid - high) * 0.5))))
            ir = np.array([rx * 0.76, ry * 0.82])
            ic = c + (-side * rx * 0.08, -ry * 0.04)
            t = lid - (ic - c)[1] - 0.008 if o <= 0.8 else None
            mid = ic + (0, min(0, (t if t is not None else 1) - ir[1]) * 0.5)
            out.append((hue['iris'], k.sticker(ellipse(ic, ir, top=t), 0.02, 0.026, middle=mid)))
            out.append(('#17110f', k.sticker(ellipse(ic, ir * 0.6, top=t), 0.037, 0.016, middle=mid)))
            shine = ic + (0.3 * ir[0], 0.42 * ir[1] if t is None else min(0.42 * ir[1], t - 0.05))
            out.append(('#ffffff', k.sticker(ellipse(shine, ir * 0.25, 16), 0.052, 0.012)))
            # The line of the upper lid, with a flick at its outer end.
            x = np.linspace(-1, 1, 9)
            y = np.minimum(np.sqrt(1 - np.clip(np.abs(x) * 0.97, 0, 1) ** 2) * high, lid)
            line = np.stack([c[0] + side * x * rx * 1.03, c[1] + y + 0.006], 1)
            lash = s['lash']
            if lash:
                line = np.concatenate([line, [line[-1] + (side * 0.06 * lash, 0.045 * lash)]])
            r = width * (0.7 + 0.35 * lash) * np.sin(np.linspace(0.25, np.pi - 0.15, len(line))) ** 0.7
            out.append(('#2a1c18', k.strand(line, r, lift=0.6)))
        inner, outer = m['brow']
        y = ev + ry * 1.0 + 0.15
        big = 0.032 if s['lash'] >= 1 else 0.042
        b = [
            (side * (eu - rx * 1.05), y + inner),
            (side * eu, y + 0.055 + (inner + outer) / 2),
            (side * (eu + rx * 1.15), y + outer),
        ]
        out.append((hue['brow'], k.strand(b, (big, big * 1.1, big * 0.45), lift=0.3, flat=0.8)))
    mv, wide, curve, gape = s['mouth'], float(m['wide']), float(m['curve']), float(m['gape'])
    x = np.linspace(-1, 1, 9)
    if gape > 0.05:
        a = np.linspace(0, 2 * np.pi, 40, endpoint=False)
        o = np.stack([np.cos(a) * wide, np.sin(a) * gape], 1)
        if curve > 0.03:
            o[:, 1] = np.where(
                o[:, 1] > 0, o[:, 1] * 0.12 + curve * 0.5 * (o[:, 0] / wide) ** 2, o[:, 1] * 1.1
            )
        c = np.array([0, mv + 0.02])
        mid = c + (0, -gape * 0.35 if curve > 0.03 else 0)
        out.append(('#6d201f', k.sticker(o + c, 0.008, 0.012, middle=mid)))
        tongue = ellipse(mid + (0, -gape * 0.38), (wide * 0.5, gape * 0.28), 24)
        out.append(('#e07a78', k.sticker(tongue, 0.014, 0.02)))
        if curve > 0.03:
            teeth = np.array([(-0.78, 0.0), (0, -0.02), (0.78, 0.0), (0.6, -0.28), (0, -0.36), (-0.6, -0.28)])
            teeth = smooth_curve(np.concatenate([teeth, teeth[:1]]), 31)[:-1] * (wide, gape)
            out.append(('#fdfcf8', k.sticker(teeth[::-1] + c + (0, 0.005), 0.016, 0.012)))
    else:
        line = np.stack([x * wide, mv + curve * (x**2 - 0.5)], 1)
        r = 0.024 * np.array([0.55, 0.9, 1, 1.05, 1.1, 1.05, 1, 0.9, 0.55])
        out.append((hue['lip'], k.strand(line, r, lift=0.25)))
        if s['lash'] >= 1:
            low = np.stack([x[2:-2] * wide * 0.9, mv - 0.045 + curve * (x[2:-2] ** 2 - 0.5)], 1)
            out.append(('#d0766c', k.strand(low, (0.01, 0.03, 0.036, 0.03, 0.01), lift=0.0)))
    if s['lines']:
        for side in (1, -1):
            u = eu + rx * 1.05
            for dy in (0.03, -0.05):
                w = [(side * u, ev + dy * 0.6), (side * (u + 0.13), ev + dy * 2)]
                out.append(('#d79d7e', k.strand(w, (0.014, 0.006), lift=0.1)))
    return out
