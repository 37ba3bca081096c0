"""The base of all wearable parts: a figure's measurements, and places on its head, back and hands.

    @wear('cape', 'Cape', 'clothes', 'Wearables', '#b3263a', factor('length', 'Length', 1, 0.4, 1.3))
    def cape(w, length): return [...]

The function gets the wearer and the settings, and returns bits (see tailor.py). `color` is the part's own color.
"""

from functools import lru_cache
from types import SimpleNamespace

import numpy as np

from kit.body import Body, extent
from kit.place import on_plate
from parts.registry import find, part
from parts.settings import check, clean, color, meant, number, select, text

from . import solid
from .bodies import BODIES
from .body import Figure
from .color import dark, light, mixed
from .field import mesh, smax, smin, unit
from .hair import Scalp
from .rig import between, turn
from .tailor import Tailor, capped

__all__ = [
    'Wearer',
    'both',
    'check',
    'choice',
    'color',
    'dark',
    'factor',
    'grown',
    'light',
    'mixed',
    'number',
    'on_tiptoe',
    'text',
    'wear',
    'worn_entry',
]

SIDE = 64
"""Angle in degrees from which pictures show things that are held in the hand, such as blades"""
BEHIND = ('cape', 'backpack', 'jetpack', 'mech_thrusters', 'spikes_row', 'tentacle')
WORN = {}
"""The wearable parts by id, with what a figure needs besides their rows in the catalog. `more` may contain:

- `hat`: hair under it is pressed to the head. With 'helmet', this includes the hair down to the neck
- `two`: it needs two hands
- `hand`: the hand that holds it
- `skirt`: it lies on the lap
- `tight`: it is a belt
- `tiptoe`: returns, for the part's first setting, by how many degrees the part lifts the heels
- `bust`: its picture also shows the chest above it
"""


def wear(id, name, cat, sub, color, *settings, kind='wear', pair=False, align=False, look=None, **more):
    if look is None:
        # Show things on the back from behind, and blades from their broad side.
        behind = sub in ('Tails', 'Wings') or id in BEHIND
        look = (
            {'turn': 128 if sub == 'Tails' else 152}
            if behind
            else {'turn': SIDE}
            if kind == 'hold' and more.get('hand') != 'l'
            else None
        )

    def add(f):
        def make(p, fig=None):
            return built(id, f, p, fig)

        # `npm run parts` needs this to find the file of the part's family.
        make.__module__ = f.__module__
        part(id, name, cat, sub, settings, kind=kind, color=color, pair=pair, align=align, look=look)(make)

        hairy = cat == 'hair' or sub == 'Facial hair'

        def bits(fig, params, side='r', hatted=False):
            p = {r['key']: meant(r, clean(r, params.get(r['key'], r['default']))) for r in settings}
            out = f(Wearer(fig, color, side), **p)
            if not hatted or not hairy:
                return out
            return [(c, capped(fig, s, helmet=hatted == 'helmet'), how) for c, s, how in out]

        WORN[id] = SimpleNamespace(
            make=f,
            bits=bits,
            color=color,
            kind=kind,
            settings=settings,
            cat=cat,
            sub=sub,
            hairy=hairy,
            more=more,
            animals=more.get('animals', sub in ('Hats', 'Horns') or kind == 'base'),
        )
        return f

    return add


def worn_entry(id):
    """Returns a part's entry in `WORN`. `find` loads the part's file, if necessary."""
    find(id)
    return WORN[id]


def grown(id, name, sub, tint, *settings, **k):
    """Something that belongs to the body of a magic being, such as horns or a tail."""
    return wear(id, name, 'fantasy', sub, tint, *settings, kind='attach', **k)


def tiptoe(id, params):
    entry = worn_entry(id)
    if 'tiptoe' not in entry.more:
        return 0
    first = entry.settings[0]
    return entry.more['tiptoe'](clean(first, params.get(first['key'], first['default'])))


def factor(key, label, default, low, high, step=0.05):
    return number(key, label, default, low, high, step)


def choice(key, label, default, **options):
    return select(key, label, default, options)


HEADWEAR = ('Hats', 'Horns', 'Ears')
HEAD_PARTS = ('headphones', 'halo', 'third_eye', 'fangs', 'antenna_set', 'crown', 'tiara')


@lru_cache(2)
def reference(who):
    """The 150 mm body on which a part is shown, and for which it is printed if no figure wears it."""
    return Figure(BODIES[who])


def on_head(id):
    entry = WORN[id]
    return (
        entry.cat in ('hair', 'face') or entry.sub in HEADWEAR or id in HEAD_PARTS or id.startswith('helmet')
    )


def built(id, f, p, fig):
    """The part's bodies, named after the bones that move them. Without a figure: the part alone, lying as it prints
    best, and what its picture shows."""
    entry = WORN[id]
    alone = fig is None
    fig = fig or reference('child' if on_head(id) else 'woman')
    if alone and entry.more.get('one_limb'):
        fig = fig.closed
    w = Wearer(fig, entry.color, entry.more.get('hand', 'r'))
    w.loose = alone and entry.kind == 'hold'
    bodies = [solid_body(how, c, s) for c, s, how in f(w, **vars(p))]
    if not alone:
        return bodies
    if entry.kind == 'base':
        return on_plate(bodies)
    lean = tiptoe(id, vars(p))
    if lean:
        # High shoes are drawn on a flat foot. Tilt them, so that they stand on their own soles.
        T = turn((1, 0, 0), lean)
        bodies = [b.mapped(lambda q: (q - fig.L[2]) @ T.T + fig.L[2]) for b in bodies]
        return on_plate(bodies), [*bodies, feet(fig, T)]
    if w.flat:
        return on_plate([b.mapped(lambda q: q[:, [0, 2, 1]] * (1, 1, -1)) for b in bodies]), bodies
    if w.loose:
        # Something in the hand stands upright there, but prints lying on its side.
        return on_plate([b.mapped(lambda q: q[:, [1, 2, 0]]) for b in bodies]), slanted(bodies)
    if entry.more.get('form') == 'arms':
        return on_plate(bodies), raised(fig, bodies, entry.more.get('aim'))
    return on_plate(bodies), [*bodies, *(head_stand(entry) if on_head(id) else form(entry, bodies))]


def slanted(bodies):
    """Long thin things are shown diagonally, or they would be tiny in their picture."""
    low, high = extent(bodies)
    wide, deep, tall = high - low
    if tall < 3.2 * max(wide, deep):
        return bodies
    return [b.turned('z', -SIDE).turned('y', 40).turned('z', SIDE) for b in bodies]


def solid_body(name, color, s):
    """Makes a body of triangles. A quad that repeats a corner gives only one triangle."""
    f = np.asarray(s[1])
    if f.shape[1] == 4:
        f = np.concatenate([f[:, :3], f[f[:, 2] != f[:, 3]][:, [0, 2, 3]]])
    return Body(name, color, np.asarray(s[0], float), f)


@lru_cache(1)
def bare_head():
    from .hair import short

    fig = reference('child')
    w = fig.w
    neck = fig.c[2] - 1.16 * w
    f = fig.skin('head', 'torso')

    def cut(P):
        d = smax(f(P), neck - P[:, 2], 0.5)
        return smax(
            d, np.hypot(P[:, 0], P[:, 1]) - 0.34 * w - 4 * np.maximum(P[:, 2] - neck - 0.2 * w, 0), 0.8
        )

    s = mesh(cut, fig.c - (1.4 * w, 1.3 * w, 1.25 * w), fig.c + (1.4 * w, 1.3 * w, 1.3 * w), 1.1, mirror=True)
    face = [solid_body('face', c, x) for c, x, _ in fig.features('smile')]
    return [Body('head', fig.spec['skin'], *s), *face], [solid_body('hair', '#6b4a32', x) for x in short(fig)]


def head_stand(entry):
    """A child's head, on which hats and beards are shown."""
    head, hair = bare_head()
    if entry.cat == 'hair':
        return head
    if entry.more.get('hat'):
        fig = reference('child')
        deep = entry.more['hat'] == 'helmet'
        return head + [Body('hair', b.color, *capped(fig, (b.points, b.faces), helmet=deep)) for b in hair]
    return head + hair


def raised(fig, bodies, aim=None):
    """Shows one of a pair of parts on a pale arm. The back of the hand is in front, because a hand is recognized by
    its fingers. `aim`: where the arm points instead of up."""
    side = 1 if any((b.points[:, 0] > 0).any() for b in bodies) else -1
    bodies = [half(b, side) for b in bodies if (b.points[:, 0] * side > 0).any()]
    a, t, n = fig.palm
    way = unit(fig.A[2] - fig.A[1])
    points = np.concatenate([b.points for b in bodies]) * (side, 1, 1)
    end = ((points - fig.A[2]) @ way).min() - 5
    skin = fig.skin(*ARMS)
    cut = lambda P: smax(skin(P), end - (P - fig.A[2]) @ way, 1.2)
    tip = fig.A[2] + a * 17 * fig.spec['hand']
    ends = np.array([tip, fig.A[2] + way * end])
    p, f = mesh(cut, ends.min(0) - 9, ends.max(0) + 9, 0.5)
    if side < 0:
        p, f = solid.mirrored((p, f))
    m = np.array([side, 1, 1])
    up, back = way * m, unit(-n + (n @ way) * way) * m
    frame = np.stack([np.cross(up, -back), -back, up])
    R = between((0, 0, 1), aim) @ frame if aim else frame
    return [b.mapped(lambda q: q @ R.T) for b in [*bodies, Body('form', '#eadfce', p, f)]]


def half(b, side):
    """Only the faces on one side of the figure."""
    keep = (b.points[b.faces][:, :, 0] * side > 0).all(1)
    used, faces = np.unique(b.faces[keep], return_inverse=True)
    return Body(b.name, b.color, b.points[used], faces.reshape(-1, b.faces.shape[1]))


def on_tiptoe(fig, T):
    """The distance field of the left leg, with its foot turned by T."""
    foot, shin = fig.skin('foot'), fig.skin('shin')
    return lambda P: smin(foot((P - fig.L[2]) @ T + fig.L[2]), shin(P), 3)


def feet(fig, T):
    """Pale feet, on which high shoes are shown."""
    skin = on_tiptoe(fig, T)
    x, y, z = fig.L[2]
    s = fig.spec['foot']
    high = z + 10 * s
    f = lambda P: smax(skin(np.abs(P) * (1, 0, 0) + P * (0, 1, 1)), P[:, 2] - high, 1)
    low, top = (-x - 9 * s, y - 20 * s, z - 16 * s), (x + 9 * s, y + 10 * s, high + 2)
    return Body('form', '#eadfce', *mesh(f, low, top, 0.8, mirror=True))


ARMS = ('fore', 'hand', 'fing', 'tip', 'thumb')
LEGS = ('shin', 'foot')


def form(entry, bodies):
    """A pale torso on which a part is shown. It is only as large as the part needs."""
    fig = reference('woman')
    low, high = extent(bodies)
    side = max(-low[0], high[0]) + 7
    # A tail needs a back above it, or it would look like one more leg.
    tail = entry.sub == 'Tails' and not entry.more.get('bust')
    bust = not tail and (entry.more.get('bust') or high[2] > fig.A[0][2] - 18)
    top = fig.A[0][2] - 7 if tail else fig.R[-1, 0] if bust else high[2] + 5
    high = min(top, fig.R[-1, 0] - 3)
    # A thin slice doesn't look like a body. So parts around the shoulders also show the chest below.
    low = max(min(low[2] - 9, high - 42 if high > fig.A[0][2] else high), -1)
    low_down = tail or high < fig.A[0][2] - 6
    hidden = ('head', *((*ARMS, 'arm') if low_down else ()), *(LEGS if entry.more.get('one_limb') else ()))
    bones = [n for n in fig.named if n not in hidden]
    body = fig.skin(*bones)
    a, b = fig.box
    a, b = a.copy(), b.copy()
    a[2], b[2] = low - 2, high + 2

    def f(P):
        d = smax(smax(body(P), P[:, 2] - high, 1.4), low - P[:, 2], 1.4)
        return smax(d, np.abs(P[:, 0]) - side, 1.4)

    return [Body('form', '#eadfce', *mesh(f, a, b, 1.3, mirror=True))]


class Wearer(Tailor):
    """The figure that a part is built for, with places to put things. `color`: the part's main color. `side`:
    the hand that holds it ('r' or 'l')."""

    def __init__(self, fig, color='#888888', side='r'):
        super().__init__(fig)
        self.color, self.side, self.loose, self.flat = color, side, False, False
        self.scalp = Scalp(fig)
        self.h = fig.spec['hand']

    # Places on the head are in units of half its width, from its middle, with z up.
    def head(self, s, color=None, tilt=0.0, at=(0, 0, 0), how='head'):
        """Places a solid that is drawn in these units, and returns it with its color and bone. `tilt` leans
        it back."""
        p, f = s
        p = p @ turn((1, 0, 0), tilt).T + at
        return (color or self.color, (self.scalp.mm(p), f), how)

    def back(self, z, room=2.0):
        """The middle of the back, with room for a shirt."""
        if self.fig.four_legs:
            y, up, r = self.fig.a['spine'][0]
            return np.array([0, y + r * 0.5, up + r * 0.72])
        w, d, y = self.ring(z)
        return np.array([0, y + d + room, z])

    def hold(self, s, color=None, scale=None):
        """Puts a solid in the hand, and returns it with its color and bone. It is drawn around the middle of
        its handle, with z up and its front towards -y."""
        p, f = s
        k = (self.h * 0.5 + 0.5) if scale is None else scale
        if self.loose:
            return (color or self.color, (np.asarray(p) * k, f), 'hand_r')
        return (color or self.color, self.place(self.grip(), (np.asarray(p) * k, f)), 'hand_' + self.side)

    def grip(self):
        """Rotation and place of what the hand holds."""
        x = 1 if self.side == 'l' else -1
        a, t, n = (v * (x, 1, 1) for v in self.fig.palm)
        at = self.fig.A[2] * (x, 1, 1) + self.h * (a * 7.6 + n * 3.0 + t * 0.2)
        return np.stack([np.cross(-a, t), -a, t], 1), at

    def strap(self, s, color=None, t=1.5, scale=None):
        """Puts a solid on the forearm, such as a shield. It is drawn upright, with its face towards -y and its back
        at y = 0."""
        p, f = s
        k = self.size if scale is None else scale
        if self.loose:
            self.flat = True
            return (color or self.color, (np.asarray(p) * k, f), 'fore_l')
        return (
            color or self.color,
            self.place(self.arm_frame(t), (np.asarray(p) * k, f)),
            'fore_' + self.side,
        )

    def arm_frame(self, t=1.55):
        """Rotation and place on the outside of the forearm. z runs along the arm to the shoulder, and -y points away
        from the arm."""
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
    """The solids on the left side, and their mirror images on the right. `name`: the bone without its side, or
    'head'."""
    out = []
    for s in solids:
        out.append((color, s, name + '_l' if name != 'head' else name))
        out.append((color, solid.mirrored(s), name + '_r' if name != 'head' else name))
    return out
