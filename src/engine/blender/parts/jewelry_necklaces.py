"""Necklaces and pendants to wear on the owner's own chain."""

import numpy as np
from kit import props
from kit.birth_flowers import bloom
from kit.cake import cake
from kit.colors import CREAM, MOSS, MUSTARD, NIGHT, RED, TEAL
from kit.outline import circle, curve, rect, star, stroke
from kit.outlines import shape
from kit.place import moved, turned
from kit.solid import ball
from kit.stars import constellation
from kit.text import text
from kit.work import box, diff, firm, inter, move, offset, ring, soften, tied, union

from .registry import part
from .settings import color, font, number, select
from .settings import text as words

RING = 'Hang it on its chain with a small jump ring, so that it shows its face.'


def chain(spots, up, spread):
    """For the picture: a fine chain that rises from both sides of a pendant lying flat. `spots`: the left and
    the right hole."""
    out = []
    for s, (x, y) in zip((-1, 1), spots):
        line = curve([(x, y), (x + s * spread * 0.4, y + up * 0.45), (x + s * spread, y + up)], 30)
        for i, q in enumerate(line[::2]):
            out.append(
                ball('Chain', props.GOLD, (*q, 1.4), (1.25, 1.25, 0.8) if i % 2 else (0.9, 0.9, 1.1), 8)
            )
    return out


@part(
    id='script_name_necklace',
    name='Script name necklace',
    cat='wearables',
    sub='Necklaces and pendants',
    blurb='A name in one flowing line with an eye on each side for your own chain. A present from the printer in twenty minutes.',
    settings=[
        words('name', 'Name', 'Sophia', 12),
        font(default='lobster', only=('pacifico', 'lobster', 'great-vibes', 'permanent-marker')),
        number('long', 'Length', 52, 30, 80, 1, 'mm'),
        select('extra', 'Below the name', 'heart', {'heart': 'A heart', 'star': 'A star', 'none': 'Nothing'}),
        color('name_color', 'Name color', RED),
        color('charm', 'Heart or star', props.GOLD),
    ],
    look={'tilt': 62, 'turn': -6},
)
def script_name_necklace(p):
    word = text(p.name, 17, p.font, fit=(p.long - 4, p.long * 0.46), thick=0.35, fill=True) or shape(
        'heart', 16
    )
    word = firm(tied(word, 2))
    points = np.concatenate(word)
    # The eyelets are next to the first and the last letter, at the height of the lower of the two. At
    # different heights, the name would hang crooked. They must also be above the middle, or it would tip
    # over.
    ends = [points[np.abs(points[:, 0] - x) < 6.5] for x in (points[:, 0].min(), points[:, 0].max())]
    middle, top = points[:, 1].mean(), points[:, 1].max()
    level = np.clip(min(q[:, 1].max() for q in ends) - 1, middle + 0.1 * (top - middle), top - 1)
    side = np.concatenate(inter(word, move(rect(400, 2), 0, level)))
    spots = [side[(side[:, 0] * s).argmax()] + (s * 1.2, 0) for s in (-1, 1)]
    layers = [(union(word, *[move(circle(2.4), *q) for q in spots]), 0, 2.4, 'Name', {'top': 0.5})]
    if p.extra != 'none':
        # The charm hangs clear of the name and its tails. Otherwise it would look like another letter.
        low = points[np.abs(points[:, 0]) < 5.5]
        x, y = min(low if len(low) else points, key=lambda q: q[1])
        top = points[np.abs(points[:, 0] - x) < 6][:, 1].min()
        # The arm that holds the charm reaches deep into it, because a heart has a deep notch.
        arm = rect(1.9, y - top + 8)
        layers += [
            (move(arm, x, (y + top) / 2 - 2.8), 0, 2, 'Name'),
            (move(shape(p.extra, 9), x, top - 6.6), 0, 2.4, 'Charm', {'top': 0.5}),
        ]
    holes = union(*[move(circle(1.1), *q) for q in spots])
    out = cake([*layers, (holes, -1, 9, None)], {'Name': p.name_color, 'Charm': p.charm})
    return out, out + chain(spots, 40, 16)


@part(
    id='initial_circle_pendant',
    name='Initial circle pendant',
    cat='wearables',
    sub='Necklaces and pendants',
    blurb="One letter in a disc with a beaded edge. Wear your own, your child's or all of them together.",
    note=RING,
    settings=[
        words('letter', 'Initial', 'M', 2),
        font(default='roboto-slab'),
        number('wide', 'Width', 28, 18, 45, 1, 'mm'),
        color('disc', 'Disc', NIGHT),
        color('ink', 'Letter and edge', MUSTARD),
    ],
    look={'tilt': 62, 'turn': -8},
)
def initial_circle_pendant(p):
    def one(char, disc, ink, w):
        r = w / 2
        letter = text(char, w * 0.46, p.font, fit=(w * 0.58, w * 0.5), thick=0.2) or shape('heart', w * 0.5)
        n = 26
        beads = union(
            *[
                move(circle(r * 0.1), (r - 0.2) * np.cos(a), (r - 0.2) * np.sin(a))
                for a in np.arange(n) * 2 * np.pi / n
            ]
        )
        ear = move(diff(circle(3), circle(1.4)), 0, r + 2.6)
        return cake(
            [
                (circle(r), 0, 2, 'Disc', {'top': 0.4}),
                (union(beads, ring(circle(r), 1)), 0, 2.8, 'Letter', {'top': 0.4}),
                (ear, 0, 2, 'Letter', {'top': 0.4}),
                (letter, 2, 3, 'Letter', {'top': 0.3}),
            ],
            {'Disc': disc, 'Letter': ink},
        )

    out = one(p.letter, p.disc, p.ink, p.wide)
    w = p.wide
    hole = [(-0.6, w / 2 + 2.8), (0.6, w / 2 + 2.8)]
    return out, out + chain(hole, w * 1.1, w * 0.55) + moved(
        turned(one('J', RED, CREAM, w * 0.8), 'z', -14), w * 1.05, -w * 0.3
    )


SIGNS = dict(
    aries='Aries',
    taurus='Taurus',
    gemini='Gemini',
    cancer='Cancer',
    leo='Leo',
    virgo='Virgo',
    libra='Libra',
    scorpius='Scorpio',
    sagittarius='Sagittarius',
    capricornus='Capricorn',
    aquarius='Aquarius',
    pisces='Pisces',
)


@part(
    id='zodiac_constellation_pendant',
    name='Zodiac constellation pendant',
    cat='wearables',
    sub='Necklaces and pendants',
    blurb='Your star sign as it truly stands in the sky, on a night-blue disc held by the moon.',
    note=RING,
    settings=[
        select('sign', 'Sign', 'leo', SIGNS),
        number('wide', 'Width', 36, 26, 55, 1, 'mm'),
        color('sky', 'Sky', NIGHT),
        color('stars', 'Stars and moon', MUSTARD),
    ],
    look={'tilt': 62, 'turn': -8},
)
def zodiac_constellation_pendant(p):
    r = p.wide / 2
    k = r / 18
    at, lines = constellation(p.sign, r * 1.12, r * 1.12)
    at = at + (r * 0.06, 0)
    moon = diff(circle(r + 2), move(circle(r * 0.98), r * 0.16, r * 0.08))
    moon = soften(moon, 0.4, 0)
    web = union(*[stroke([at[a], at[b]], 0.8) for a, b in lines])
    dots = union(
        *[move(star(4, 2.7 * k, 1.1 * k) if i % 3 == 0 else circle(1.15 * k), *q) for i, q in enumerate(at)]
    )
    ear = move(diff(circle(3), circle(1.4)), 0, r + 4)
    out = cake(
        [
            (circle(r), 0, 2, 'Sky'),
            (moon, 0, 3.4, 'Stars', {'top': 0.8}),
            (ear, 0, 2.4, 'Stars', {'top': 0.5}),
            (inter(web, circle(r - 1)), 2, 2.6, 'Stars'),
            (inter(dots, circle(r - 0.6)), 2, 3.2, 'Stars'),
        ],
        {'Sky': p.sky, 'Stars': p.stars},
    )
    return out, out + chain([(-0.6, r + 4), (0.6, r + 4)], r * 1.9, r)


BLOOMS = {
    '1': 'January, carnation',
    '2': 'February, violet',
    '3': 'March, daffodil',
    '4': 'April, daisy',
    '5': 'May, lily of the valley',
    '6': 'June, rose',
    '7': 'July, water lily',
    '8': 'August, poppy',
    '9': 'September, aster',
    '10': 'October, marigold',
    '11': 'November, chrysanthemum',
    '12': 'December, holly',
}


@part(
    id='birth_flower_pendant',
    name='Birth flower pendant',
    cat='wearables',
    sub='Necklaces and pendants',
    blurb="The flower of your birth month in an oval frame. Twelve blooms, from the January carnation to December's holly.",
    note=RING,
    settings=[
        select('month', 'Month', '4', BLOOMS),
        number('high', 'Height', 40, 28, 60, 1, 'mm'),
        color('petals', 'Petals', CREAM),
        color('middle', 'Middle', MUSTARD),
        color('leaves', 'Leaves', MOSS),
        color('frame', 'Frame', TEAL),
    ],
    look={'tilt': 62, 'turn': -8},
)
def birth_flower_pendant(p):
    k = p.high / 36
    oval = circle(14.4, squash=1.25)
    layers = bloom(p.month)
    every = union(*[l[0] for l in layers if l[3]])
    x0, y0, x1, y1 = box(every)
    f_ = min(24 / (x1 - x0), 31 / (y1 - y0))
    place = lambda r: [(a - ((x0 + x1) / 2, (y0 + y1) / 2)) * f_ for a in r]
    out = cake(
        [
            ([a * k for a in oval], 0, 1.6, 'Frame'),
            ([a * k for a in ring(oval, 1.5)], 1.6, 3.4, 'Frame', {'top': 0.6}),
            *[
                ([a * k for a in inter(place(l[0]), offset(oval, -1.6))], l[1] + 1.6, l[2] + 1.6, *l[3:])
                for l in layers
            ],
            (move(circle(2.9 * max(k, 1)), 0, 20.2 * k), 0, 2.4, 'Frame', {'top': 0.5}),
            (move(circle(1.4), 0, 20.4 * k), -1, 9, None),
        ],
        {'Frame': p.frame, 'Leaves': p.leaves, 'Petals': p.petals, 'Middle': p.middle},
    )
    return out, out + chain([(-0.6, 20.4 * k), (0.6, 20.4 * k)], 34 * k, 17 * k)
