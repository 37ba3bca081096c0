"""Makes vases and lamp shades, with ribs that wind around them or with low-poly facets."""

import numpy as np
from kit.body import Body
from kit.cake import cake
from kit.heal import healed
from kit.outline import circle, curve, pie
from kit.place import turned
from kit.solid import grid
from kit.work import diff, inter, union

from .shared.answer import form_values, model, surface_of
from .shared.inspect import tree_of

PROFILES = {
    # (radius, height), both from 0 to 1
    'classic': [(0.52, 0), (0.72, 0.1), (1, 0.42), (0.8, 0.69), (0.5, 0.86), (0.54, 0.93), (0.72, 1)],
    'bulb': [(0.5, 0), (0.86, 0.13), (1, 0.33), (0.72, 0.58), (0.4, 0.76), (0.38, 1)],
    'cylinder': [(0.97, 0), (1, 0.5), (0.97, 1)],
    'tulip': [(0.5, 0), (0.74, 0.16), (0.78, 0.45), (0.84, 0.75), (1, 1)],
    'bottle': [(0.9, 0), (1, 0.12), (0.98, 0.45), (0.5, 0.7), (0.36, 0.82), (0.4, 1)],
    'hourglass': [(0.95, 0), (0.86, 0.18), (0.55, 0.5), (0.84, 0.82), (1, 1)],
}
E27 = 20.3
"""Radius of the hole that the ring of an E27 lamp holder clamps, in mm"""
THICK = 2.8
"""Thickness of the plate around the hole for the lamp holder, in mm"""
OPENING = 35.0
"""Radius that has to be free inside a shade, in mm: for the bulb, and for the hand that turns the holder's
ring"""
LEAN = 1.4
"""How far a wall may go sideways for each mm that it rises. Beyond that, its layers would have nothing to lie
on."""


def run(params, out, say):
    p = form_values(params)
    say('Turning the shape')
    shade = p.mode == 'shade'
    solid = not shade and not p.hollow
    line = curve(PROFILES[p.profile], 8)
    ribs, deep = round(p.ribs), p.rib_depth if round(p.ribs) or p.faceted else 0
    widest = max(p.width / 2 - deep / 2, 8)
    r, z = line[:, 0] * widest / line[:, 0].max(), line[:, 1] * p.height
    wider, slim = False, r.min()
    if shade:
        # The end with the lamp holder lies on the print bed.
        least = OPENING + 1.4 * p.wall + p.rib_depth / 2
        least /= np.cos(np.pi / corners(p)) if p.faceted else 1
        wider = least > widest
        widest, slim = max(widest, least), max(slim, least)
    # If the shape is too slim, widen all of it, and not only its neck or its lip.
    steep = np.abs(np.diff(r) / np.diff(z)).max()
    r = widest - (r.max() - r) * min((widest - slim) / max(np.ptp(r), 1e-9), LEAN / steep, 1)
    twist = np.radians(p.twist) / p.height
    belly = z[r.argmax()]

    def shape(a, q, inset=0, slope=0):
        """`slope`: how much the radius grows for each mm of height. A slanted wall is thicker if it is
        measured horizontally."""
        # The ribs are round with sharp valleys between them, because this catches the light.
        wave = ribs / 2 * a
        out_ = q + deep * (np.abs(np.cos(wave)) - 0.5)
        # The limit of 1 keeps the wall from filling up the valleys of deep ribs.
        flank = np.minimum(deep * ribs / 2 * np.abs(np.sin(wave)) / np.maximum(out_, 2), 1)
        return np.maximum(out_ - inset * np.sqrt(1 + slope**2 + flank**2), 2)

    def made(wall):
        if p.faceted:
            return faceted(p, r, z, twist, wall, shade)
        # There are points on the top of each rib and in both its valleys.
        n = ribs or 1
        sides = 2 * n * max(-(-60 // n), min(6, 240 // n))
        steps = min(110, max(p.height / 1.2, abs(p.twist) / 3))
        h = np.linspace(0, p.height, int(steps) + 1)
        outside = np.column_stack([np.interp(h, z, r), h])

        def at(r, h, *how):
            a = np.arange(sides) * 2 * np.pi / sides
            # The grid winds with the ribs, because their edges would be jagged otherwise. At the widest
            # place, one rib points to the side, so that the vase is as wide as the owner has typed.
            return ring(a - twist * (h - belly), shape(a, r, *how), h)

        return turned_wall(p, outside, at, wall, shade)

    bodies = [made(0 if solid else p.wall)]
    if shade:
        bodies += [holder(bodies[0], p.color)]
        show = turned(bodies, 'x', 180)
        tip = 'It fits an E27 holder with a clamping ring. Use an LED bulb. Print it as it lies, without supports.'
        if wider:
            tip += ' It is wider than you asked for, so that a bulb and your hand fit in.'
    else:
        # The slicer makes the vase hollow, so the picture shows it with its wall.
        show = [made(p.wall)]
        tip = (
            'Slice it in vase mode (spiral vase).'
            if solid
            else 'It is hollow already: print it with normal settings. PETG holds water better than PLA.'
        )
    title = 'Lamp shade' if shade else 'Vase'
    return model(
        out,
        bodies,
        title,
        tip,
        say,
        show=show,
        shot={'view': (20, 10 if shade else 26), 'flat': p.faceted},
        needs=['vase_mode'] if solid else [],
        # A lamp shade has to stay light.
        colored=shade or params.get('color_chosen', True),
    )


def turned_wall(p, outside, at, wall, shade):
    """Returns the wall. Its inside follows the ribs too, so that its thickness is even."""
    rings = [at(r, h) for r, h in outside]
    floor = 0 if shade else wall * 1.3
    if wall:
        slopes = np.gradient(outside[:, 0], outside[:, 1])
        for h in np.append(outside[outside[:, 1] > floor][::-1, 1], floor):
            r, slope = (np.interp(h, outside[:, 1], of) for of in (outside[:, 0], slopes))
            rings.append(at(r, h, wall, slope))
    if not shade:
        rings = [rings[0] * 0, *rings, rings[-1] * (0, 0, 1)]
    return Body(
        'Shade' if shade else 'Vase',
        p.color,
        *healed(np.concatenate(rings), grid(len(rings), len(rings[0]), True)),
    )


def ring(a, r, h):
    return np.column_stack([r * np.cos(a), r * np.sin(a), np.full(len(a), float(h))])


def corners(p):
    return int(np.clip(round(p.ribs) or 9, 5, 24))


def faceted(p, r, z, twist, wall, shade):
    """Returns a wall with few corners and few rings. Each ring is turned by half a side against the last,
    which gives large flat triangles."""
    sides = corners(p)
    # A strong twist needs more rings. Otherwise, the triangles between two rings would cut through the vase.
    steps = max(4, round(p.height / max(p.width, 40) * 5), round(abs(p.twist) / 30))
    levels = np.linspace(0, p.height, steps + 1)
    half = np.pi / sides
    a = np.arange(sides) * 2 * half
    deep = min(p.rib_depth, LEAN * levels[1])
    bulge = deep * (np.arange(len(levels)) % 2 - 0.5)
    radius = np.interp(levels, z, r) + bulge
    # The widest place may be between two rings, so the radius is corrected.
    radius = np.maximum(radius + r.max() + deep / 2 - radius.max(), 4)

    def at(k, inset, h):
        return ring(a + k * half + twist * levels[k], np.full(sides, max(radius[k] - inset, 2)), h)

    body = [at(k, 0, h) for k, h in enumerate(levels)]
    ways = [1] * (len(levels) - 1)
    if wall:
        inset = wall / np.cos(half) + 0.15 * wall
        floor = 0 if shade else wall * 1.3
        body += [at(k, inset, levels[k]) for k in range(len(levels) - 1, 0, -1)] + [at(0, inset, floor)]
        ways += [0] + [-1] * (len(levels) - 1)
    if shade:
        body.append(body[0])
        ways.append(0)
    else:
        body = [body[0] * 0, *body, body[0] * 0 + (0, 0, body[-1][0, 2])]
        ways = [0, *ways, 0]
    i = np.arange(sides)
    j = (i + 1) % sides
    faces = []
    for n, way in enumerate(ways):
        low, up = n * sides, (n + 1) * sides
        if way > 0:
            faces += [np.stack([low + i, low + j, up + i], 1), np.stack([low + j, up + j, up + i], 1)]
        else:
            faces += [np.stack([low + i, low + j, up + j], 1), np.stack([low + i, up + j, up + i], 1)]
    return Body('Shade' if shade else 'Vase', p.color, *healed(np.concatenate(body), np.concatenate(faces)))


def holder(wall, color):
    """Returns a ring for the lamp holder on three wide arms, which let warm air out. Its rim is slanted like
    the wall. A straight rim would hold a wide shade only by its lowest layers."""
    tree = tree_of(surface_of(wall))
    directions = np.array([(np.cos(a), np.sin(a), 0) for a in np.radians(np.arange(0, 360, 0.5))])
    steps = np.linspace(0, THICK, 8)
    # Reaches almost through the wall, measured where the wall is closest to the center.
    reach = [
        min(
            999 - tree.ray_cast(999 * direction + (0, 0, h + 0.01), -direction)[3] for direction in directions
        )
        - 0.5
        for h in steps
    ]
    far = min(reach)
    hub = circle(E27 + 4.5)
    arms = [inter(circle(far), pie(2 * far, a - 14, a + 14)) for a in (90, 210, 330)]
    layers = []
    for low, up, *ends in zip(steps, steps[1:], reach, reach[1:]):
        rim = diff(circle(min(ends)), circle(max(far - 2.5, E27 + 1)))
        layers.append((diff(union(hub, rim, *arms), circle(E27)), low, up, 'Shade'))
    return cake(layers, {'Shade': color})[0]
