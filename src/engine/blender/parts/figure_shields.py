"""Shields for figures: a domed plate with a rim, an emblem and rivets."""

import numpy as np

from figure import solid
from figure.field import smooth_curve
from figure.tailor import rounded
from figure.wearer import choice, color, dark, factor, wear
from parts.figure_weapons import STEEL

SIZE = factor('size', 'Size', 1.0, 0.6, 1.6)
EMBLEM = choice('emblem', 'Emblem', 'star', none='None', star='Star', cross='Cross', stripe='Stripe')
TRIM = color('trim', 'Rim', STEEL)


def shield(id, name, tint, *more):
    return wear(id, name, 'weapons', 'Shields', tint, SIZE, *more, kind='hold', pair=True, hand='l')


def plate(outline, deep=2.6, thick=1.8, inset=1.0):
    """A domed shield that faces -y. Its middle is `deep` in front of its edge. Also returns a function that
    maps (x, z) to points on its face."""
    o = np.asarray(outline, float)
    c = o.mean(0) * 0 + (0, (o[:, 1].max() + o[:, 1].min()) / 2)
    rows = []
    for side in (0, 1):
        for u in (0.12, 0.4, 0.7, 0.9, 1.0) if side == 0 else (1.0, 0.9, 0.7, 0.4, 0.12):
            p = c + (o - c) * u * inset
            y = -deep * (1 - u * u) - (thick if side else 0)
            rows.append(np.stack([p[:, 0], p[:, 0] * 0 + y, p[:, 1]], 1))
    return solid.grid(np.array(rows)), lambda uv: np.stack(
        [
            np.asarray(uv)[..., 0],
            -thick
            - deep * (1 - np.clip(((np.asarray(uv) - c) ** 2).sum(-1) / ((o - c) ** 2).sum(1).max(), 0, 1)),
            np.asarray(uv)[..., 1],
        ],
        -1,
    )


def rim(outline, r=1.2, thick=1.8):
    o = np.asarray(outline, float)
    return solid.sweep(
        np.stack([o[:, 0], o[:, 0] * 0 - thick / 2, o[:, 1]], 1), r, 10, closed=True, up=(0, -1, 0)
    )


def emblem(kind, at, r, z=0.0):
    """Returns raised emblems as solids on the face of the shield."""
    if kind == 'star':
        t = np.linspace(0, 2 * np.pi, 10, endpoint=False)
        o = np.stack([np.sin(t), np.cos(t)], 1) * np.where(np.arange(10) % 2, 0.42, 1)[:, None] * r
        o = solid.outline(o, 4)
        shapes = [o]
    elif kind == 'cross':
        shapes = [box_(0.2 * r, 1.5 * r), box_(1.05 * r, 0.2 * r)]
    elif kind == 'stripe':
        shapes = [box_(0.3 * r, 1.7 * r)]
    else:
        return []
    out = []
    for o in shapes:
        u = np.array([0.05, 0.5, 1.0, 1.0, 0.5, 0.05])[:, None, None]
        P = at(o[None] * u + (0, z))
        P[..., 1] += np.array([-0.9, -0.9, -0.7, 0.7, 0.7, 0.7])[:, None]
        out.append(solid.grid(P))
    return out


def box_(a, b):
    o = np.array([(a, -b), (a, b), (-a, b), (-a, -b)], float)
    return solid.outline(o, 10)


def arm_grip(w, deep, size, color, wide=4.4):
    """A grip between the shield and the arm. It alone carries the shield, so it reaches into the shield and
    into the arm, even a thin one."""
    x, z = wide / 2, 6 * size
    return w.strap(solid.box((-x, -deep - 0.6, -z), (x, 3.4, z)), color)


def finished(w, o, size, trim, mark, deep=2.6, r=None, z=0.0, boss=0.0, rivets=0):
    o = np.asarray(o) * size
    s, at = plate(o, deep)
    out = [w.strap(s), w.strap(rim(o), trim)]
    r = r or np.abs(o[:, 0]).max() * 0.52
    out += [w.strap(q, trim) for q in emblem(mark, at, r, z)]
    if boss:
        out.append(w.strap(solid.ball((0, -deep - 1.6, 0), (boss * size, 2.4 * size, boss * size), 18), trim))
    for i in range(rivets):
        p = o[int(i * len(o) / rivets)] * 0.86
        out.append(w.strap(solid.ball(at(p), (1.0, 0.8, 1.0), 10), trim))
    return [*out, arm_grip(w, deep, size, dark(w.color, 0.4))]


def circle(r, n=64):
    a = np.linspace(0, 2 * np.pi, n, endpoint=False)
    return np.stack([np.cos(a), np.sin(a)], 1) * r


@shield('shield_round', 'Round shield', '#b3263a', EMBLEM, TRIM)
def shield_round(w, size, emblem, trim):
    return finished(w, circle(17), size, trim, emblem, 3.6, boss=3.4 if emblem == 'none' else 0, rivets=10)


@shield('shield_kite', 'Kite shield', '#2f6fd0', EMBLEM, TRIM)
def shield_kite(w, size, emblem, trim):
    o = smooth_curve(
        [
            (0, 17),
            (8, 17),
            (13, 12),
            (12.5, 2),
            (8, -12),
            (0, -25),
            (-8, -12),
            (-12.5, 2),
            (-13, 12),
            (-8, 17),
            (0, 17),
        ],
        81,
    )[:-1]
    return finished(w, o[::-1], size, trim, emblem, 3.0, 6.8 * size, 3 * size)


@shield('shield_tower', 'Tower shield', '#8a3b32', EMBLEM, TRIM)
def shield_tower(w, size, emblem, trim):
    return finished(w, rounded(0, 0, 27, 47, 4, 6), size, trim, emblem, 4.2, 7.5 * size, rivets=8)


@shield('shield_buckler', 'Buckler', '#a9713f', TRIM)
def shield_buckler(w, size, trim):
    s = finished(w, circle(10.5), size, trim, 'none', 2.6, boss=4.2, rivets=8)
    return s
