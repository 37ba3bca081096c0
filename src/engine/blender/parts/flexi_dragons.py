"""Dragons, their eggs and baby dragons."""

import numpy as np
from kit.cake import cake
from kit.colors import BLUSH, CREAM, GREEN, LILAC, MOSS, MUSTARD, NIGHT, RED, TEAL
from kit.critter import Critter, cone, gather, head, merged
from kit.fits import DEEP, THREAD_PLAY, thread
from kit.outline import circle, ngon, polygon, star, stroke
from kit.solid import ball, lathe, tube
from kit.work import move, soften, union

from .flexi_common import NOTE, long
from .registry import part
from .settings import check, color, number

LOOK = {'tilt': 40, 'turn': 8}


def dragon_head(coat, horns, r=15, belly=None, fins=None):
    """A friendly dragon's head: a long snout, two horns that lean back and little cheek fins."""
    face = head(coat, r, None, 1.02, (0.64, 0.74, 0.42), belly or coat, nose=None, eye=0.18, apart=0.62)
    for s in (-1, 1):
        face.append(
            cone('Horns', horns, (s * r * 0.42, r * 0.1, r * 1.5), (s * 0.35, 0.62, 1), r * 0.2, r * 1.05)
        )
        face.append(
            cone(
                'Horns',
                fins or horns,
                (s * r * 0.82, r * 0.2, r * 0.95),
                (s * 1, 0.45, 0.55),
                r * 0.2,
                r * 0.68,
            )
        )
        face.append(ball('Eyes', '#23232b', (s * r * 0.2, -r * 1.46, r * 0.8), r * 0.06, 10))
    return face


def fan(size, skin, bone, fingers=4):
    """A left wing, drawn upwards from its root. No edge hangs in the air when it stands."""
    t = np.radians(np.linspace(44, 128, fingers))
    far = size * np.interp(np.linspace(0, 1, fingers), [0, 0.45, 1], [0.86, 1, 0.78])
    tips = np.column_stack([far * np.cos(t), far * np.sin(t)])
    edge = [(-size * 0.1, 0), (size * 0.1, 0)]
    for i in range(fingers):
        edge.append(tips[i])
        if i + 1 < fingers:
            edge += [((tips[i] + tips[i + 1]) / 2 * q) for q in (0.84,)]
    web = soften(polygon(edge), 0.4, size * 0.07)
    bones = union(*[stroke([(0, 0), tip], [size * 0.13, 2.2]) for tip in tips])
    return cake(
        [(web, 0, 1.8, 'Wings'), (bones, 0, 3, 'Bones', {'top': 0.8})], {'Wings': skin, 'Bones': bone}
    )


def crystals(size, one, two):
    out = []
    for i, (angle, far) in enumerate(((48, 0.74), (68, 1), (90, 0.86), (112, 0.98), (130, 0.62))):
        a = np.radians(angle)
        way = np.array([np.cos(a), np.sin(a), 0]) * size * far
        line = [way * q for q in (0.02, 0.5, 0.78, 1)]
        gem = tube(
            'Crystals' if i % 2 else 'Bright crystals',
            one if i % 2 else two,
            line,
            [1.8, size * 0.105, size * 0.1, 0.5],
            ends='flat',
            section=ngon(6, 1),
        )
        out.append(gem.scaled(1, 1, 0.75))
    return out


def raised(a, share, wing, lean=20, side=0.4, apart=24):
    """Puts a pair of wings on the back. The wings lean outwards."""
    x, y, d, r = a.at(share)
    for s in (-1, 1):
        q = a.spot(share, 0, s * r * side)
        z = a.height(q[0], q[1])
        for b in wing:
            b = b.turned('x', 90)
            b = b if s < 0 else b.scaled(1, -1, 1)
            a.out.append(
                b.turned('x', -s * lean).turned('z', np.degrees(d) + s * apart).moved(q[0], q[1], z - 3.5)
            )


def dragon(k, coat, accent, horns, wing, belly=None, spikes=True, r=15, ridge=7.0):
    """The shape that all dragons share: a big head in front, raised wings, and a tail that curls around to
    the front."""
    spine = ((-30, -10), (-8, 4), (18, 10), (44, 4), (60, -14), (54, -38), (30, -46))
    a = Critter(
        spine,
        (9, 12.5, 14, 13, 11, 9.5, 8, 6.5, 4, 2.2),
        (0.16, 0.29, 0.42, 0.54, 0.65, 0.75, 0.84),
        k,
        'Body',
        coat,
        0.95,
    )
    a.put(dragon_head(coat, horns, r, belly), 0, 50, -4)
    a.paws(1, 0.215, 5.5, 1.5)
    a.paws(3, 0.47, 6, 1.5)
    if wing:
        raised(a, 0.235, wing)
    if spikes:
        a.ridge((0.12, 0.33, 0.385, 0.455, 0.505, 0.57, 0.615, 0.68, 0.715, 0.78, 0.87, 0.92), ridge, accent)
    end = a.spot(1)
    _, _, d, _ = a.at(1)
    tip = soften(polygon([(-6, 0), (0, 6.5), (12, 0), (0, -6.5)]), 0.6, 1)
    a.out += [
        b.turned('z', np.degrees(d)).moved(*end)
        for b in cake([(tip, 0, 4, 'Spikes', {'top': 1.2})], {'Spikes': accent})
    ]
    return a


@part(
    id='crystal_wing_flexi_dragon',
    moves=8,
    name='Crystal wing dragon',
    cat='flexi',
    sub='Dragons and eggs',
    blurb='A flexible dragon with wings of faceted crystals. Print the wings in a silk or clear filament and let them sparkle.',
    note=NOTE,
    settings=[
        long(140, 125, 220),
        number('wing', 'Wing size', 40, 28, 52, 1, 'mm'),
        color('body', 'Dragon', NIGHT),
        color('gems', 'Crystals', TEAL),
        color('light', 'Bright crystals', '#8fd0cf'),
        color('horns', 'Horns', CREAM),
    ],
    look=LOOK,
)
def crystal_wing_flexi_dragon(p):
    a = dragon(
        p.long / 140, p.body, p.gems, p.horns, crystals(p.wing, p.gems, p.light), p.light, spikes=False
    )
    for n, share in enumerate((0.12, 0.35, 0.48, 0.6, 0.7, 0.79, 0.89)):
        x, y, d, r = a.at(a.clear(share, 3.4))
        gem = tube(
            'Crystals',
            p.gems,
            [(0, 0, -3), (1.6, 0, 4), (3, 0, 9 - n * 0.6)],
            [2.6, 3, 0.5],
            ends='flat',
            section=ngon(6, 1),
        )
        a.out.append(gem.turned('z', np.degrees(d)).moved(x, y, a.height(x, y)))
    return a.bodies()


@part(
    id='galaxy_scale_flexi_dragon',
    moves=8,
    name='Galaxy scale dragon',
    cat='flexi',
    sub='Dragons and eggs',
    blurb='Rows of scales like a night sky, with small stars in between. Every link of the long tail moves.',
    note=NOTE,
    settings=[
        long(140, 125, 220),
        check('stars', 'Stars', True),
        color('body', 'Dragon', NIGHT),
        color('scales', 'Scales', LILAC),
        color('light', 'Stars and horns', MUSTARD),
    ],
    look=LOOK,
)
def galaxy_scale_flexi_dragon(p):
    a = dragon(p.long / 140, p.body, p.scales, p.light, fan(40, p.scales, p.body), p.scales, spikes=False)
    cuts = [0, *a.cuts, 1]
    for i in range(len(cuts) - 1):
        for n, u in enumerate(np.linspace(cuts[i], cuts[i + 1], 4)[:3] + 0.01):
            for side in (-0.7, 0, 0.7) if n % 2 else (-0.38, 0.38):
                size = 0.31 * a.at(u)[3]
                if abs(a.clear(u, size) - u) < 0.012 and abs(u - 0.235) > 0.02:
                    a.dots([(u, side, 1)], size, p.scales, 'Scales', 0.9)
    if p.stars:
        for share, side in ((0.35, 0.5), (0.47, -0.55), (0.59, 0.5), (0.7, -0.4)):
            q = a.spot(share, 0, side * a.at(share)[3])
            one = cake([(star(5, 3.8, 1.8), 0, 3, 'Stars', {'top': 0.4})], {'Stars': p.light})[0]
            a.out.append(one.moved(q[0], q[1], a.height(q[0], q[1]) - 0.9))
    return a.bodies()


@part(
    id='twin_head_flexi_dragon',
    moves=10,
    name='Two-headed dragon',
    cat='flexi',
    sub='Dragons and eggs',
    blurb='Two heads, two opinions, one tail. Both necks bend on their own, so they can quarrel or make up.',
    note=NOTE,
    settings=[
        long(140, 125, 220),
        color('body', 'Dragon', GREEN),
        color('accent', 'Spikes and wings', MUSTARD),
        color('horns', 'Horns', CREAM),
    ],
    look=LOOK,
)
def twin_head_flexi_dragon(p):
    k = p.long / 140
    out = []
    for spine, turn in ((((-40, -44), (-22, -24), (5, -4)), 14), (((-52, 25), (-26, 26), (5, 9)), 46)):
        neck = Critter(spine, (9, 9.5, 9.5, 11), (0.4, 0.69), k, 'Body', p.body, 0.95)
        neck.put(dragon_head(p.body, p.horns, 13.5, p.horns), 0, turn, -4)
        neck.ridge((0.36, 0.58), 6, p.accent)
        out += neck.bodies()
    a = Critter(
        ((7, 3), (22, 4), (44, 2), (60, -16), (50, -38), (28, -44)),
        (12, 15, 13, 10.5, 9, 7.5, 5, 2.4),
        (0.24, 0.41, 0.55, 0.68, 0.8),
        k,
        'Body',
        p.body,
        0.95,
    )
    a.paws(0, 0.06, 6, 1.5, 3)
    a.paws(2, 0.5, 6, 1.5)
    raised(a, 0.07, fan(36, p.accent, p.body))
    a.ridge((0.3, 0.36, 0.46, 0.51, 0.6, 0.64, 0.74, 0.85, 0.91), 7, p.accent)
    return merged(out + a.bodies())


def flat_wings(a, share, size, skin, bone):
    """Wings that lie spread on the print bed. Each is joined to the body at the shoulder."""
    x, y, d, r = a.at(share)
    q = size / 80
    root, elbow = np.array((0, r * 0.5)), np.array((-15 * q, 34 * q))
    tips = np.array([(-6, 86), (20, 78), (41, 58), (46, 33)]) * q
    edge = [root + (-5, 0), elbow + (-2, 0), tips[0]]
    for i in range(3):
        edge += [(tips[i] + tips[i + 1]) / 2 * 0.8 + elbow * 0.2, tips[i + 1]]
    edge += [(21 * q, max(r + 5, 21 * q)), root + (5, 0)]
    web = soften(polygon(edge), 0.5, 3)
    bones = union(stroke([root, elbow], [8, 5]), *[stroke([elbow, tip], [5, 2.4]) for tip in tips])
    wing = cake([(web, 0, 2, 'Wings'), (bones, 0, 4.2, 'Body', {'top': 1})], {'Wings': skin, 'Body': bone})
    for b in wing:
        for s in (1, -1):
            a.out.append(b.scaled(1, s, 1).turned('z', np.degrees(d)).moved(x, y))


@part(
    id='flexi_wyvern',
    moves=7,
    name='Flexi wyvern',
    cat='flexi',
    sub='Dragons and eggs',
    blurb='Wings spread wide and a long tail: the wyvern glides over your desk, or hangs from a thread above the bed.',
    note=NOTE,
    settings=[
        long(150, 130, 220),
        number('wing', 'Wing size', 68, 50, 84, 2, 'mm'),
        color('body', 'Wyvern', RED),
        color('wings', 'Wings', MUSTARD),
        color('horns', 'Horns', CREAM),
    ],
    look={'tilt': 50, 'turn': -24},
)
def flexi_wyvern(p):
    a = Critter(
        ((0, -44), (0, -22), (0, 4), (5, 32), (-3, 62), (-18, 84)),
        (9, 11, 14, 12, 10, 9, 8, 6.5, 3),
        (0.17, 0.42, 0.54, 0.65, 0.75, 0.84),
        p.long / 150,
        'Body',
        p.body,
        0.95,
    )
    a.put(dragon_head(p.body, p.horns, 15, p.horns), 0, 0, -4)
    # Limit the wings to the width of a print bed.
    flat_wings(a, 0.29, min(p.wing, 115 / a.k), p.wings, p.body)
    a.ridge((0.13, 0.23, 0.29, 0.35, 0.46, 0.58, 0.69, 0.78, 0.88), 7, p.wings)
    return a.bodies()


def baby(k, coat, accent, horns, belly=CREAM):
    """A small dragon for the pocket."""
    a = Critter(
        ((-14, -2), (4, 3), (24, 3), (40, -6), (44, -20)),
        (10, 12, 12, 9, 5.5, 2.4),
        (0.26, 0.5, 0.74),
        k,
        'Body',
        coat,
        0.95,
    )
    a.put(dragon_head(coat, horns, 13.5, belly), 0, 58, -5, 1)
    a.paws(0, 0.12, 4.6, 1.5)
    a.paws(2, 0.58, 5, 1.5)
    raised(a, 0.37, fan(22, accent, coat, 3))
    a.ridge((0.58, 0.66, 0.82, 0.9), 5, accent)
    return a.bodies()


@part(
    id='mini_baby_wyvern',
    moves=4,
    name='Mini baby wyvern',
    cat='flexi',
    sub='Mini animals',
    blurb='Freshly hatched, with wings still far too small and very big eyes. Fits into a pants pocket.',
    note=NOTE,
    settings=[
        long(70, 65, 120),
        color('body', 'Wyvern', TEAL),
        color('accent', 'Wings', MUSTARD),
        color('belly', 'Snout', CREAM),
    ],
    look={'tilt': 32, 'turn': 8},
)
def mini_baby_wyvern(p):
    return baby(p.long / 70, p.body, p.accent, p.accent, p.belly)


@part(
    id='mini_dragon_five_pack',
    moves=lambda p: 4 * p.count,
    name='Mini dragon five pack',
    cat='flexi',
    sub='Mini animals',
    blurb='Five baby dragons in five colors: for party bags, the market stall or one very happy child.',
    note=NOTE,
    settings=[
        long(70, 65, 100),
        number('count', 'Dragons', 5, 1, 8),
        color('one', 'First', RED),
        color('two', 'Second', MOSS),
        color('three', 'Third', LILAC),
        color('four', 'Fourth', TEAL),
        color('five', 'Fifth', BLUSH),
        color('accent', 'Wings and horns', MUSTARD),
    ],
    look={'tilt': 44, 'turn': 8},
)
def mini_dragon_five_pack(p):
    tints = (p.one, p.two, p.three, p.four, p.five)[: p.count]
    # The babies differ only in color, so build one and recolor its copies. That saves time.
    first = baby(p.long / 70, '#010101', p.accent, p.accent)
    made = [[b.named(color=tint if b.color == '#010101' else b.color) for b in first] for tint in tints]
    return gather([made[i % 5] for i in range(p.count)])


def scales(count, row, deep):
    """Returns a function for `lathe` (its `mod`) that covers the wall with overlapping scales. They point
    upwards."""

    def mod(a, r, z):
        best = np.zeros(np.broadcast(a, r).shape)
        first = np.floor(z / row)
        for i in range(3):
            n = first + i
            v = ((n + 1) * row - z) / (2.2 * row)
            u = (a * count / (2 * np.pi) + 0.5 * (n % 2)) % 1 - 0.5
            inside = (v > 0) & (v < 1) & (np.abs(u) < 0.62 * np.sqrt(np.clip(v * 1.8, 0, 1)))
            best = np.maximum(best, np.where(inside, 1 - v * 0.85, 0))
        return r + deep * best * np.clip(r / 9 - 0.3, 0, 1)

    return mod


def egg_line(r, high):
    """Returns half the outline of an egg, from its flat foot to its tip, as (r, z) points."""
    t = np.linspace(0.1, 1, 40)
    z = high * t
    w = np.sqrt(np.clip(1 - ((t - 0.42) / np.where(t < 0.42, 0.5, 0.58)) ** 2, 0, 1)) ** 1.08
    return np.column_stack([r * w, z - high * 0.1])


def egg(r, shell, top, high=None):
    """An egg of two halves that screw together. The upper half prints standing on its rim."""
    high = high or r * 2.7
    line = egg_line(r, high)
    split = high * 0.36
    neck = r - 2.4 - DEEP - THREAD_PLAY
    mod = scales(12, r * 0.3, r * 0.075)
    low = line[line[:, 1] < split]
    inner = [(max(min(q - 2.4, neck - 2), 0.5), z, 0) for q, z in low if z > 2.4]
    bowl = lathe(
        'Egg',
        shell,
        [
            (0, 0, 0),
            (low[0, 0], 0, 0),
            *[(*q, 1) for q in low[1:]],
            (r - 0.6, split, 0),
            (neck - 2, split, 0),
            *inner[::-1],
            (0, 2.4, 0),
        ],
        140,
        mod,
        1.1,
    )
    z0, z1 = split - 1, split + 9
    ring = [
        (neck - 2, z0, 0),
        (neck, z0, 0),
        (neck, split + 0.4, 1),
        (neck, z1 - 0.8, 1),
        (neck - 0.8, z1, 0),
        (neck - 2, z1, 0),
    ]
    thread_ = lathe('Egg', shell, ring, 120, lambda a, q, z: q + thread(a, z, split + 0.8, z1 - 0.8), 0.5)
    root = neck + DEEP + THREAD_PLAY
    up = line[line[:, 1] > split + 0.5]
    # The inside of the tip is a cone, because a round ceiling would sag while printing.
    tip = high * 0.9 - 2.6
    roof = [
        (q - 2.4, min(z, tip - 0.85 * (q - 2.4)), 0) for q, z in up if z > split + 12 and 2.9 < q < root + 1.9
    ]
    roof = [q for q in roof if q[1] > split + 11]
    cap = [
        (root, split + 0.1, 0),
        (r - 0.6, split + 0.1, 0),
        *[(*q, 1) for q in up[:-1]],
        (0, high * 0.9, 0),
        (0, tip, 0),
        *roof[::-1],
        (root, split + 10.6, 0),
        (root, split + 10, 1),
        (root, split + 0.6, 1),
    ]

    def both(a, q, z):
        return np.where(
            (q < root + 0.05) & (z < split + 10.4), q - thread(a, z, split + 0.6, split + 10), mod(a, q, z)
        )

    lid = lathe('Lid', top, cap, 140, both, 0.9)
    return [bowl, thread_], [lid.moved(0, 0, -split - 0.1)], split + 0.1


@part(
    id='dragon_egg_twist',
    moves=lambda p: 6 if p.baby else 2,
    name='Twist-open dragon egg',
    cat='flexi',
    sub='Dragons and eggs',
    blurb='A scaly egg that opens with a twist. Hide a flexible baby dragon, candy or a note inside.',
    note=(
        'The halves print side by side without supports. Oil the thread if it squeaks. The baby fits into eggs of 72 mm '
        'or more. Small parts: not for children under 3.'
    ),
    settings=[
        number('wide', 'Width', 76, 56, 110, 2, 'mm'),
        check('baby', 'Baby dragon with it', True),
        color('shell', 'Lower half', TEAL),
        color('top', 'Upper half', '#6fb5ae'),
        color('baby_color', 'Baby dragon', MUSTARD),
    ],
    look={'tilt': 20, 'turn': 10},
)
def dragon_egg_twist(p):
    low, top, rise = egg(p.wide / 2, p.shell, p.top)
    small = baby(0.95, p.baby_color, RED, RED) if p.baby else []
    w = p.wide
    flat = low + [b.moved(w + 8) for b in top] + [b.moved(w / 2, -w / 2 - 34) for b in small]
    return flat, low + [b.moved(0, 0, rise) for b in top] + [b.moved(w * 0.2, -w / 2 - 26) for b in small]


@part(
    id='dragon_egg_six_pack',
    name='Dragon egg six pack',
    cat='flexi',
    sub='Dragons and eggs',
    blurb='Half a dozen dragon eggs in their own carton. Each twists open and has room for a surprise.',
    note='Print the eggs two by two if your plate is small. Small parts: not for children under 3.',
    settings=[
        number('wide', 'Egg width', 42, 36, 43, 1, 'mm'),
        color('one', 'First pair', RED),
        color('two', 'Second pair', TEAL),
        color('three', 'Third pair', LILAC),
        color('box', 'Carton', '#c9b08a'),
    ],
    look={'tilt': 34, 'turn': 20},
)
def dragon_egg_six_pack(p):
    w, r = p.wide + 6, p.wide / 2
    spots = [((i - 1) * w, (j - 0.5) * w) for i in range(3) for j in range(2)]
    plate = soften(
        union(
            *[move(circle(w / 2 + 2), x, y) for x, y in spots],
            polygon([(-w, -w / 2), (w, -w / 2), (w, w / 2), (-w, w / 2)]),
        ),
        0,
        4,
    )
    holes = [(move(circle(r * 0.98), x, y), 3, 99, None) for x, y in spots]
    box = cake([(plate, 0, r * 0.75, 'Carton', {'top': 1.4, 'foot': 0.6}), *holes], {'Carton': p.box})
    free = [(x * w, y * w) for y in (1.7, -1.7) for x in (-2, -1, 0, 1, 2)] + [
        (x * w * 1.12, y * w) for x in (-2, 2) for y in (-0.5, 0.5)
    ]
    flat, show = list(box), list(box)
    for i, (x, y) in enumerate(spots):
        tint = (p.one, p.two, p.three)[i // 2]
        if i % 2 == 0:
            low, top, rise = egg(r, tint, tint)
        show += [b.moved(x, y, 3) for b in low] + [b.moved(x, y, 3 + rise) for b in top]
        ax, ay = free.pop(0), free.pop(0)
        flat += [b.moved(*ax) for b in low] + [b.moved(*ay) for b in top]
    return merged(flat), merged(show)


@part(
    id='hatchling_in_egg',
    moves=5,
    name='Hatchling in its egg',
    cat='flexi',
    sub='Dragons and eggs',
    blurb='A baby dragon peeks out of its broken shell. Take it out and it wiggles; put it back and it sleeps.',
    note=NOTE,
    settings=[
        number('wide', 'Egg width', 72, 66, 110, 2, 'mm'),
        color('egg', 'Eggshell', CREAM),
        color('spots', 'Spots', TEAL),
        color('body', 'Dragon', MOSS),
        color('accent', 'Wings and horns', MUSTARD),
    ],
    look={'tilt': 26, 'turn': 4},
)
def hatchling_in_egg(p):
    k = p.wide / 72
    line = [(q, z) for q, z in egg_line(36, 92) if z < 40]
    shell = lathe(
        'Egg',
        p.egg,
        [(0, 0), *line, *[(q - 2.6, z) for q, z in line[::-1] if z > 2.6], (0, 2.6)],
        144,
        None,
        1.5,
    )

    def broken(q):
        a = np.arctan2(q[:, 1], q[:, 0])
        teeth = np.abs((a * 9 / (2 * np.pi)) % 1 - 0.5) * 2
        q = q.copy()
        q[:, 2] += np.clip(q[:, 2] - 20, 0, None) / 20 * (teeth * 11 - 9)
        return q

    shell = shell.mapped(broken)
    dots = [
        ball('Spots', p.spots, (0, 0, 0), (1.3, s, s), 18)
        .moved(np.interp(z, [q[1] for q in line], [q[0] for q in line]) - 0.2, 0, z)
        .turned('z', a)
        for a, z, s in (
            (-126, 16, 5),
            (-84, 11, 4),
            (-50, 19, 5.4),
            (-10, 13, 4.4),
            (40, 18, 5),
            (90, 12, 5),
            (140, 18, 4),
            (190, 13, 5),
        )
    ]
    one = [b.scaled(k) for b in [shell, *dots]]
    small = baby(1.0, p.body, p.accent, p.accent)
    inside = [b.turned('z', 30).turned('y', 36).moved(1, -6, 33 * k) for b in small]
    return one + [b.moved(p.wide / 2 + 38) for b in small], one + inside


@part(
    id='flexi_sea_serpent',
    moves=12,
    name='Flexi sea serpent',
    cat='flexi',
    sub='Dragons and eggs',
    blurb='A long sea serpent with a fin along its back and a fluke at the end. It winds around cups, lamps and wrists.',
    note=NOTE,
    settings=[
        long(150, 130, 220),
        color('body', 'Serpent', TEAL),
        color('fins', 'Fins', MUSTARD),
        color('belly', 'Snout', CREAM),
    ],
    look=LOOK,
)
def flexi_sea_serpent(p):
    spine = ((-52, -34), (-40, -8), (-22, 10), (2, 0), (16, -24), (40, -34), (58, -12), (52, 16), (28, 26))
    a = Critter(
        spine,
        (9.5, 11, 11.5, 11.5, 11, 10, 9, 8, 7, 5),
        np.linspace(0.1, 0.9, 11),
        p.long / 150,
        'Body',
        p.body,
        0.95,
    )
    face = head(p.body, 15, None, 1.0, (0.6, 0.7, 0.42), p.belly, nose=None, eye=0.18, apart=0.62)
    fin = cake(
        [
            (
                soften(polygon([(0, 0), (6, 13), (1, 11), (-2, 16), (-5, 10), (-10, 11), (-6, 0)]), 0.5, 1),
                0,
                2.4,
                'Fins',
                {'top': 0.6},
            )
        ],
        {'Fins': p.fins},
    )[0].turned('x', 90)
    for s in (-1, 1):
        face.append(fin.turned('z', 90).turned('y', s * 42).moved(s * 10, 4, 17))
    face.append(cone('Fins', p.fins, (0, 2, 27), (0, 0.5, 1), 3, 11))
    a.put(face, 0, 20, -5)
    cuts = [0.02, *a.cuts, 1]
    sail = (
        cake(
            [
                (
                    soften(polygon([(-4.4, -3), (4, -3), (5.6, 7), (1, 5)]), 0.5, 1),
                    0,
                    2.2,
                    'Fins',
                    {'top': 0.5},
                )
            ],
            {'Fins': p.fins},
        )[0]
        .turned('x', 90)
        .moved(0, 1.1)
    )
    for i in range(1, len(cuts) - 1):
        x, y, d, r = a.at(cuts[i] + (cuts[i + 1] - cuts[i]) * 0.28)
        a.out.append(sail.scaled(0.6 + r / 28).turned('z', np.degrees(d)).moved(x, y, a.height(x, y)))
    x, y, d, _ = a.at(1)
    fluke = soften(
        polygon([(-4, -3), (6, -5), (16, -16), (18, -6), (13, 0), (18, 6), (16, 16), (6, 5), (-4, 3)]), 1, 2
    )
    a.out += [
        b.turned('z', np.degrees(d)).moved(x, y)
        for b in cake([(fluke, 0, 4, 'Fins', {'top': 1.4})], {'Fins': p.fins})
    ]
    return a.bodies()
