"""What a figure's parts are built on: its measures, and places on head, back and hands.

    @wear('cape', 'Cape', 'clothes', 'Wearables', '#b3263a', number('length', 'Length', 1, 0.4, 1.3))
    def cape(w, length): return [...]

The function gets the wearer and the settings; it returns bits (see tailor.py). `color` is the part's own colour.
"""

from dataclasses import dataclass, field as member

import numpy as np

from . import solid
from .field import slope, trace, unit
from .hair import Scalp
from .rig import turn
from .tailor import Tailor

PARTS = {}


@dataclass
class Wear:
    id: str
    name: str
    cat: str
    sub: str | None
    color: str
    params: list
    make: object
    kind: str = 'wear'
    pair: bool = False
    align: bool = False
    more: dict = member(default_factory=dict)


def wear(id, name, cat, sub, color, *params, kind='wear', pair=False, align=False, **more):
    """`more`: layer (0 skin-tight to 3 outermost), hat (presses the hair down), cover (hides the skin below)."""

    def add(f):
        PARTS[id] = Wear(id, name, cat, sub, color, list(params), f, kind, pair, align, more)
        return f

    return add


def number(key, label, default, low, high, step=0.05, unit=None):
    out = {'key': key, 'label': label, 'type': 'number', 'default': default, 'min': low, 'max': high, 'step': step}
    return {**out, 'unit': unit} if unit else out


def choice(key, label, default, **options):
    return {'key': key, 'label': label, 'type': 'select', 'default': default, 'options': [[k, v] for k, v in options.items()]}


def check(key, label, default=True):
    return {'key': key, 'label': label, 'type': 'check', 'default': default}


def color(key, label, default):
    return {'key': key, 'label': label, 'type': 'color', 'default': default}


def text(key, label, default, longest, placeholder=None):
    out = {'key': key, 'label': label, 'type': 'text', 'default': default, 'max': longest}
    return {**out, 'placeholder': placeholder} if placeholder else out


def mixed(a, b, t):
    """A colour between two."""
    p, q = ([int(c[i : i + 2], 16) for i in (1, 3, 5)] for c in (a, b))
    return '#' + ''.join(f'{round(x + (y - x) * t):02x}' for x, y in zip(p, q))


def dark(c, t=0.25):
    return mixed(c, '#120c14', t)


def light(c, t=0.3):
    return mixed(c, '#ffffff', t)


class Wearer(Tailor):
    """`color`: the part's main colour; `side`: the hand that holds ('r' or 'l')."""

    def __init__(self, fig, color='#888888', side='r'):
        super().__init__(fig)
        self.color, self.side = color, side
        self.scalp = Scalp(fig)
        self.h = fig.spec['hand']

    # Head: in its half widths around its middle, up along z.
    def head(self, s, color=None, tilt=0.0, at=(0, 0, 0), how='head'):
        """A solid in head units as a bit; `tilt` leans it back."""
        p, f = s
        p = p @ turn((1, 0, 0), tilt).T + at
        return (color or self.color, (self.scalp.mm(p), f), how)

    def hat(self, profile, color=None, line=0.42, tilt=-7, sides=48, smooth=0, lean=0.0, back=0.04, round=1.0):
        """A turned solid that stands on the hat's line; radii count in hat widths."""
        s = solid.lathe(np.asarray(profile, float) * (1.11, 1), sides, smooth=smooth)
        return self.head(s, color, tilt, (0, 0.06 + back, line))

    def on_scalp(self, azimuth, high, lift=0.1):
        """A place on the hair and the way out of it, in millimetres."""
        a = np.radians(azimuth)
        r = np.sqrt(max(1 - high * high, 0))
        way = np.array([[np.sin(a) * r, -np.cos(a) * r, high]])
        return self.scalp.mm(self.scalp.on(way, lift))[0], unit(way[0] * (1, 1, 1 / self.fig.tall))

    def on_skin(self, spot, way):
        """Where a ray in direction `way` meets the body, and the slope there."""
        P = trace(self.fig.field, np.asarray([spot], float), np.asarray(way, float))
        return P[0], slope(self.fig.field, P)[0]

    def back(self, z, room=2.0):
        """The middle of the back over a shirt."""
        w, d, y = self.ring(z)
        return np.array([0, y + d + room, z])

    def hold(self, s, color=None, scale=None):
        """A solid around the handle's middle, up along z, front -y, as a bit in the hand."""
        p, f = s
        k = (self.h * 0.5 + 0.5) if scale is None else scale
        return (color or self.color, self.place(self.grip(), (np.asarray(p) * k, f)), 'hand_' + self.side)

    def grip(self):
        """Turn and place of what the hand holds."""
        x = 1 if self.side == 'l' else -1
        a, t, n = (v * (x, 1, 1) for v in self.fig.palm)
        at = self.fig.A[2] * (x, 1, 1) + self.h * (a * 7.6 + n * 3.0 + t * 0.2)
        return np.stack([np.cross(-a, t), -a, t], 1), at

    def arm_frame(self, t=1.55):
        """On the outside of the forearm: z along the arm to the shoulder, -y away from the arm."""
        x = 1 if self.side == 'l' else -1
        p, way = self.along('arm', t)
        a, _, n = self.fig.palm
        out = unit(-n - (-n @ way) * way)
        m = np.array([x, 1, 1])
        way, out, p = way * m, out * m, p * m
        r = self.radius('arm', t)
        return np.stack([np.cross(-out, -way), -out, -way], 1), p + out * (r + 1.6)

    @staticmethod
    def place(frame, s):
        R, at = frame
        return s[0] @ R.T + at, s[1]


def bits(color, how, *solids):
    return [(color, s, how) for s in solids]


def both(color, name, *solids):
    """Left ones and their pictures on the right; `name` without its side ('' for the head)."""
    out = []
    for s in solids:
        out.append((color, s, name + '_l' if name != 'head' else name))
        out.append((color, solid.mirrored(s), name + '_r' if name != 'head' else name))
    return out
