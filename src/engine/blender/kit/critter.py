"""Round animals that wiggle: a soft body along a spine, cut into pieces that stay linked by joints.

    a = Critter([(-20, 0), (10, 4), (40, -4)], [11, 13, 6], [0.4, 0.7], p.long / 70, 'Body', p.color)
    a.paws(0, 0.15, 5)                        # piece, share of the spine, size
    a.put(head(p.color, ears='round'), 0, 40) # at a share of the spine, turned 40 degrees to the viewer
    return a.bodies()

Draw the animal at any size; the fourth argument scales it. The joints keep their real clearance at every
scale. The first end of the spine is the head. At a cut, the body must be at least 12 wide. Each joint turns
25 degrees each way, and its ring can't be pulled, lifted or dropped off the pin.
"""

import numpy as np

from . import field as f
from .body import extent, joined
from .colors import BLUSH, CREAM, INK
from .outline import circle, curve, polygon
from .solid import ball, lathe, slab, tube
from .work import diff

GAP = 0.49
SLOPE = np.tan(np.radians(11))


def soft(name, color, field, at=(0, 0, 0), reach=84, step=0.8):
    """Turns a field (a distance function, see field.py) into a body that stands on the print bed. It looks
    for the field's surface within `reach` mm of the point `at`."""
    field = f.above(field)
    side = np.arange(-reach, reach + 1, 4.0)
    grid = np.stack(np.meshgrid(side + at[0], side + at[1], np.arange(0, 80, 4.0), indexing='ij'), 3).reshape(
        -1, 3
    )
    near = grid[field(grid) < 3.6]
    # Shift the grid of samples by a different amount for each field. On the same grid, overlapping bodies
    # would share edges on the print bed.
    shift = field(np.array([(1.3, 2.1, 0.7), (3.1, 0.4, 0.2)])) % 1 * step
    return f.skin(name, color, field, near.min(0) - (*(2.5 + shift), 3), near.max(0) + 3, step)


def hit(field, start, way):
    """Returns where a line that starts outside first meets the surface."""
    t = np.arange(0, 90, 0.2)
    way = np.asarray(way, float) / np.linalg.norm(way)
    inside = field(np.asarray(start, float) + t[:, None] * way) < 0
    return np.asarray(start, float) + way * t[np.argmax(inside)]


def front(field, x, z):
    return hit(field, (x, -45, z), (0, 1, 0))


def eyes(field, x, z, r=2.3, color=INK, sparkle=True):
    """A pair of eyes on the front of a head, each with a highlight."""
    out = []
    for s in (-1, 1):
        at = front(field, s * x, z) + (0, 0.5, 0)
        out.append(ball('Eyes', color, at, (r, r * 0.75, r * 1.12), 20))
        if sparkle:
            out.append(ball('Glint', '#ffffff', at + (r * 0.32, -r * 0.62, r * 0.45), r * 0.3, 10))
    return out


def smile(field, z, wide=3.0, x=0.0, deep=1.2):
    t = np.linspace(-1, 1, 9)
    path = [front(field, x + wide * u, z + deep * u * u) for u in t]
    return [tube('Eyes', INK, path, 0.5, 8)]


def cheeks(field, x, z, r=2.0, color=BLUSH):
    return [
        ball('Cheeks', color, front(field, s * x, z) + (0, 0.4, 0), (r, 0.9, r * 0.75), 16) for s in (-1, 1)
    ]


def ear(kind, r):
    """Returns two fields for a head of radius r: the right ear and its inner side (None if it has none)."""
    if kind == 'round':
        return f.egg((r * 0.66, 1, r * 1.62), (r * 0.3, r * 0.2, r * 0.3)), f.egg(
            (r * 0.66, -1.4, r * 1.62), (r * 0.18, r * 0.16, r * 0.18)
        )
    if kind == 'tiny':
        return f.egg((r * 0.62, 2, r * 1.6), (r * 0.17, r * 0.14, r * 0.2)), None
    if kind == 'point':
        return f.rod((r * 0.58, 1, r * 1.35), (r * 0.82, 1.6, r * 2.05), r * 0.32, r * 0.07), f.rod(
            (r * 0.6, -2, r * 1.42), (r * 0.78, 0, r * 1.84), r * 0.19, r * 0.05
        )
    if kind == 'big':
        return f.rod((r * 0.62, 1, r * 1.35), (r * 1.1, 2, r * 2.2), r * 0.42, r * 0.1), f.rod(
            (r * 0.66, -2.6, r * 1.45), (r * 1.02, -0.6, r * 1.96), r * 0.26, r * 0.06
        )
    if kind == 'long':
        turn = f.turned(y=10)
        return f.egg((r * 0.46, 2, r * 2.4), (r * 0.24, r * 0.17, r * 0.85), turn), f.egg(
            (r * 0.46, -0.2, r * 2.4), (r * 0.13, r * 0.12, r * 0.62), turn
        )
    if kind == 'flop':
        # Let the tip of the ear lean on the cheek. Hanging freely, it would start in mid-air and couldn't be
        # printed.
        return f.egg((r * 0.98, -0.5, r * 1.0), (r * 0.23, r * 0.36, r * 0.62), f.turned(y=4)), None
    if kind == 'side':
        # The ears point upwards. Lower ones would merge with the body next to them.
        return f.egg((r * 0.98, 0, r * 1.56), (r * 0.4, r * 0.16, r * 0.21), f.turned(y=-24)), None
    return None, None


def head(
    color,
    r=12,
    ears='round',
    wide=1.08,
    muzzle=(0.5, 0.42, 0.36),
    light=CREAM,
    inner=None,
    nose=INK,
    eye=0.17,
    apart=0.48,
    mask=None,
    ear_color=None,
    blush=True,
    more=(),
    grin=True,
):
    """A head that stands on the print bed and faces the front. `muzzle`: its width, length and height, as
    shares of r.

    `light`: the muzzle's color. `mask`: function of r that returns a marking as (color, field). `more`: fields to merge in.
    """
    skull = f.egg((0, 0, r * 0.86), (r * wide, r * 0.95, r * 0.96))
    mz = r * 0.56
    snout = f.egg((0, -r * 0.82, mz), (r * muzzle[0], r * muzzle[1], r * muzzle[2])) if muzzle else None
    outer, inside = ear(ears, r)
    # Below the cheeks and the snout, the head leans out by at most 45 degrees, so that it prints without
    # supports.
    chin = lambda p: (
        np.maximum(
            np.hypot(p[:, 0] / wide, p[:, 1]) - np.minimum(0.62 * r + 0.8 * p[:, 2], 0.84 * r),
            p[:, 2] - 0.5 * r,
        )
        * 0.7
    )
    if snout:
        w, far = r * muzzle[0], r * muzzle[1]
        snout = f.blend(
            1,
            snout,
            f.rod(
                (0, -0.58 * r, 0),
                (0, -0.82 * r - 0.35 * far, mz * 0.8),
                0.5 * w,
                0.62 * min(w, r * muzzle[2] * 1.3),
            ),
        )
    whole = f.blend(2, f.blend(0, skull, chin), *more)
    parts = [f.blend(1.4, whole, f.mirrored(outer)) if outer and not ear_color else whole]
    out = [soft('Body', color, parts[0])]
    if outer and ear_color:
        out.append(soft('Ears', ear_color, f.mirrored(outer)))
    if inside:
        out.append(soft('Ears', inner or BLUSH, f.mirrored(inside), step=0.7))
    look = whole
    for tint, region in mask(r) if mask else ():
        out.append(soft('Mask', tint, f.patch(look, region), step=0.7))
    if snout:
        out.append(soft('Muzzle', light or color, snout, step=0.7))
        look = f.blend(0, whole, snout)
        if nose:
            out.append(
                ball(
                    'Eyes',
                    nose,
                    front(look, 0, mz + r * muzzle[2] * 0.55) + (0, 0.3, 0),
                    (r * 0.15, r * 0.1, r * 0.105),
                    16,
                )
            )
    out += eyes(f.grown(whole, 0.4) if mask else whole, r * apart, r * 1.02, r * eye)
    if grin:
        out += smile(look, mz - r * 0.16, r * 0.2, deep=r * 0.09)
    if blush:
        out += cheeks(whole, r * 0.76, r * 0.68, r * 0.15)
    return out


def rounded(d, e, soft=5.0):
    """Returns the intersection of two fields, with a soft edge."""
    h = np.maximum(soft - np.abs(d - e), 0)
    return np.maximum(d, e) + h * h / (4 * soft)


def cone(name, color, at, way, r, long, tip=0.5):
    way = np.asarray(way, float) / np.linalg.norm(way)
    at = np.asarray(at, float)
    return tube(name, color, [at, at + way * long * 0.5, at + way * long], [r, r * 0.6, tip], 14)


def gather(sets, across=0, gap=4.0):
    """Arranges several animals in rows, the first ones in front. `across`: how many per row."""
    across = across or (1 if len(sets) < 4 else 2)
    out, y = [], 0.0
    for i in range(0, len(sets), across):
        some = [(b, *extent(b)) for b in sets[i : i + across]]
        deep = max(hi[1] - lo[1] for _, lo, hi in some)
        x = -(sum(hi[0] - lo[0] for _, lo, hi in some) + gap * (len(some) - 1)) / 2
        for bodies, lo, hi in some:
            out += [b.moved(x - lo[0], y + (deep - hi[1] - lo[1]) / 2, 0) for b in bodies]
            x += hi[0] - lo[0] + gap
        y += deep + gap
    return merged(out)


class Critter:
    def __init__(
        self,
        path,
        radii,
        cuts,
        k=1.0,
        name='Body',
        color=CREAM,
        tall=0.9,
        bead=0.2,
        colors=None,
        joint=1.0,
        closed=False,
    ):
        self.path = (
            curve(path, 10, closed)[:, :2] if len(path) > 2 else np.linspace(*np.asarray(path, float), 20)
        )
        self.closed = closed
        if closed:
            self.path = np.vstack([self.path, self.path[:1]])
        step = np.hypot(*np.diff(self.path, axis=0).T)
        self.far = np.concatenate([[0], np.cumsum(step)])
        self.radii, self.cuts, self.k = radii, list(cuts), k
        self.name, self.color, self.tall, self.bead, self.joint = name, color, tall, bead, joint
        self.colors = colors
        self.more = [[] for _ in range(len(self.cuts) + (not closed))]
        self.out = []
        self.taken = set()

    def at(self, share):
        """Returns (x, y, direction towards the tail in radians, half width) at a share of the spine's length."""
        share = share % 1 if self.closed else np.clip(share, 0, 1)
        d = share * self.far[-1]
        x, y = (np.interp(d, self.far, self.path[:, i]) for i in (0, 1))
        a, b = (
            np.array([np.interp(np.clip(d + e, 0, self.far[-1]), self.far, self.path[:, i]) for i in (0, 1)])
            for e in (-2, 2)
        )
        r = np.interp(share, np.linspace(0, 1, len(self.radii)), self.radii)
        return x, y, float(np.arctan2(*(b - a)[::-1])), float(r)

    def spot(self, share, ahead=0.0, side=0.0, z=0.0):
        """Returns a point near the spine. `ahead`: mm towards the tail; `side`: mm to the left of that
        direction."""
        x, y, a, _ = self.at(share)
        return np.array(
            [x + ahead * np.cos(a) - side * np.sin(a), y + ahead * np.sin(a) + side * np.cos(a), z]
        )

    def tint(self, i):
        return self.colors[i % len(self.colors)] if self.colors else self.color

    def add(self, i, *fields):
        """Merges fields into piece i."""
        self.more[i] += fields

    def paws(self, i, share, size=5.0, out=0.0, ahead=-2.0, long=1.35):
        """Adds a pair of short legs that lie on the print bed."""
        _, _, a, r = self.at(share)
        for s in (-1, 1):
            self.add(
                i,
                f.egg(
                    self.spot(share, ahead, s * (r * 0.92 + size * 0.35 + out), size * 0.5),
                    (size * long, size * 0.95, size * 0.85),
                    f.turned(z=np.degrees(a) - s * 32),
                ),
            )

    def limb(self, i, share, points, radii):
        """Adds a pair of longer legs through points of (towards the tail, outwards, up)."""
        for s in (-1, 1):
            self.add(i, f.chain([self.spot(share, u, s * v, w) for u, v, w in points], radii, 0))

    def put(self, bodies, share=0.0, turn=0.0, ahead=0.0, side=0.0, z=0.0):
        """Places finished bodies that face the front (-y) on the spine. `turn`: degrees by which they turn
        away from the spine's direction, towards the viewer."""
        a = np.degrees(self.at(share)[2]) - 90 + turn
        at = self.spot(share, ahead, side, z)
        self.out += [b.turned('z', a).moved(*at) for b in bodies]
        return self

    def ends(self, i):
        """Returns the shares of the spine where piece i begins and ends. In a closed ring, piece i begins at
        cut i."""
        ends = [*self.cuts, self.cuts[0] + 1] if self.closed else [0, *self.cuts, 1]
        return ends[i], ends[i + 1]

    def core(self, i):
        a, b = self.ends(i)
        if i or self.closed:
            a -= 7 / self.far[-1]
        n = 12
        shares = np.linspace(a if self.closed else max(a, 0), b, n)
        pts = [self.at(s) for s in shares]
        u = np.linspace(-1, 1, n)
        r = np.array([q[3] for q in pts]) * (1 + self.bead * (0.45 - u**4))
        line = np.array([(x, y, 0.45 * q) for (x, y, _, _), q in zip(pts, r)])
        bars = [f.rod(line[j], line[j + 1], r[j], r[j + 1]) for j in range(n - 1)]
        tall = np.array([1, 1, 1 / self.tall])

        def field(p):
            # Join the bars with a smooth minimum of their distances. With a plain minimum, the ends of the
            # bars would show as rings around the belly.
            d = np.array([g(p * tall) for g in bars])
            low = d.min(0)
            return low - 0.9 * np.log(np.exp((low - d) / 0.9).sum(0)) + 0.9

        return field

    def link(self, share):
        """Returns the joint's measures: x, y, heading, pin radius, flare of the pin's foot, outer radius of
        the ring, distance to the cut, ring height, clearance, half width of the body."""
        x, y, a, r = self.at(share)
        # Large animals have coarser surfaces, which use up some of the clearance, so they get more.
        g = (GAP + 0.15 * max(0.0, self.k - 1)) / self.k
        s = float(np.clip(r / 10, 0.66, 1.0)) * self.joint
        pin, flare = 1.75 * s, max(1.15 * s, g + 0.4)
        outer = pin + flare + g + max(1.25 * s, 0.95)
        return x, y, a, pin, flare, outer, outer + g + 0.3, 4.5 * s, g, r

    def piece(self, i):
        """Returns the field of piece i, including its cut faces and the hollow for the next piece's ring."""
        fields = [self.core(i), *self.more[i]]
        whole = f.blend(2.2, *fields) if len(fields) > 1 else fields[0]
        a, b = self.ends(i)
        before = self.link(a) if i or self.closed else None
        after = self.link(b) if i < len(self.cuts) else None

        def local(p, link):
            c, s = np.cos(link[2]), np.sin(link[2])
            q = p[:, :2] - link[:2]
            return q[:, 0] * c + q[:, 1] * s, np.abs(q[:, 1] * c - q[:, 0] * s)

        # A cut goes only through the body. A leg beside it may reach past the cut.
        past = lambda v, r: 2 * np.maximum(v - r * 1.1 - 0.5, 0)

        def field(p):
            d = whole(p)
            if after:
                u, v = local(p, after)
                d = rounded(
                    d, (u + after[6] + after[8] + SLOPE * np.minimum(v, after[9])) * 0.97 - past(v, after[9])
                )
            if before:
                _, _, _, pin, _, outer, back, ring, g, r = before
                u, v = local(p, before)
                d = rounded(d, (SLOPE * np.minimum(v, r) - u - back) * 0.97 - past(v, r))
                slot = np.maximum((v - pin - 0.5 - g + u * 0.47) * 0.9, u)
                hole = np.maximum(
                    np.minimum(np.hypot(u, v) - outer - g - 0.05, slot), p[:, 2] - ring - g - 0.1
                )
                d = np.maximum(d, -hole)
            return d

        return field

    def height(self, x, y):
        """Returns the height of the body's surface above a point."""
        whole = f.blend(0, *(self.core(i) for i in range(len(self.more))))
        return float(hit(whole, (x, y, 60), (0, 0, -1))[2])

    def clear(self, share, r):
        """Returns the nearest share of the spine where something of radius r doesn't bridge the gap between
        two pieces. Bridging it would lock the joint."""
        for cut in self.cuts:
            link = self.link(cut)
            gap, need = cut - (link[6] + link[8] / 2) / self.far[-1], (r + 2) / self.far[-1]
            if abs(share - gap) < need:
                return gap + (need if share > gap else -need)
        return share

    def ridge(self, shares, size, color, name='Spikes', side=0.0, lean=20, thick=0.42):
        """Adds cones along the back. The middle ones are the largest."""
        shares = np.asarray(list(shares), float)
        for n, share in enumerate(shares):
            grow = size * (0.72 + 0.28 * np.sin(np.pi * (n + 0.5) / len(shares)))
            share = self.clear(share, grow * thick + 0.4)
            x, y, a, r = self.at(share)
            q = self.spot(share, 0, side * r)
            z = self.height(q[0], q[1])
            way = np.array(
                [
                    np.cos(a) * np.sin(np.radians(lean)),
                    np.sin(a) * np.sin(np.radians(lean)),
                    np.cos(np.radians(lean)),
                ]
            )
            way += np.array([-np.sin(a), np.cos(a), 0]) * side * 0.7
            way /= np.linalg.norm(way)
            self.out.append(
                cone(name, color, np.array((q[0], q[1], z)) - way * 2.4, way, grow * thick, grow + 2.4)
            )
        return self

    def dots(self, places, r, color, name='Markings', thick=0.5):
        """Adds round spots on the back, each as (share of the spine, side from -1 to 1, size factor)."""
        for share, side, big in places:
            share = self.clear(share, r * big)
            x, y, a, w = self.at(share)
            q = self.spot(share, 0, side * w)
            if (round(share, 3), side) in self.taken:
                continue
            self.taken.add((round(share, 3), side))
            z = self.height(q[0], q[1])
            tilt = np.degrees(np.arcsin(np.clip(side, -0.9, 0.9))) * self.tall
            dot = (
                ball(name, color, (0, 0, 0), (r * big, r * big, thick + 0.7), 20)
                .turned('x', -tilt)
                .turned('z', np.degrees(a))
            )
            self.out.append(dot.moved(q[0], q[1], z - 0.6))
        return self

    def sail(self, share, region, color, name='Fins', thick=2.6, sink=1.0):
        """Adds a fin that stands on the back. Draw it with x towards the tail and y up."""
        x, y, a, _ = self.at(share)
        fin = slab(name, color, region, 0, thick, top=min(0.8, thick / 3)).turned('x', 90).moved(0, thick / 2)
        self.out.append(fin.turned('z', np.degrees(a)).moved(x, y, self.height(x, y) - sink))
        return self

    def bodies(self, step=0.8):
        for a, b in zip(self.cuts, self.cuts[1:]):
            first, second = self.link(a), self.link(b)
            room, need = (b - a) * self.far[-1], first[5] + first[8] + second[6] + second[8] + 2.4
            if room < need:
                raise ValueError(f'Cuts at {a:.2f} and {b:.2f} are {room:.1f} apart and need {need:.1f}.')
        out = []
        for i in range(len(self.more)):
            middle = self.spot(sum(self.ends(i)) / 2)
            out.append(soft(self.name, self.tint(i), self.piece(i), middle, 56, step))
        for i, share in enumerate(self.cuts):
            x, y, a, pin, flare, outer, back, ring, g, _ = self.link(share)
            top = ring + g + 1.3
            i -= self.closed
            # The pin hangs from above, and a pull would break it off there, between two layers. So the pin
            # and the ring's hole widen towards the top. The foot has the most clearance, so that it touches
            # the ring last: there, the lever is longest.
            waist, root = flare + 0.65, 1.6 * pin
            wider = (root - pin) / (ring + g - waist)
            post = lathe(
                self.name,
                self.tint(i + 1),
                [
                    (0, 0),
                    (pin + flare - 0.3, 0),
                    (pin + flare, 0.2),
                    (pin + flare, 0.35),
                    (pin, 0.35 + flare),
                    (pin, waist),
                    (root, ring + g),
                    (root, top),
                    (0, top),
                ],
                32,
            )
            eye = lathe(
                self.name,
                self.tint(i),
                [
                    (outer - 0.3, 0),
                    (outer, 0.4),
                    (outer, ring - 0.5),
                    (outer - 0.5, ring),
                    (pin + g + wider * (ring - flare - 0.55), ring),
                    (pin + g, 0.55 + flare),
                    (pin + flare + g + 0.1, 0.55),
                    (pin + flare + g + 0.1, 0),
                ],
                40,
            )
            w = pin + 0.3
            arm = diff(
                polygon([(-back - g - 2.2, -w), (-outer + 1.2, -w), (-outer + 1.2, w), (-back - g - 2.2, w)]),
                circle(outer - 0.5),
            )
            bar = slab(self.name, self.tint(i), arm, 0, ring)
            out += [b.turned('z', np.degrees(a)).moved(x, y) for b in (post, eye, bar)]
        return merged([b.scaled(self.k) for b in out + self.out])


def merged(bodies):
    """Joins all bodies that have the same name and color."""
    groups = {}
    for b in bodies:
        groups.setdefault((b.name, b.color), []).append(b)
    return [joined(*key, some) for key, some in groups.items()]
