"""Jewelry to wear: earrings, pendants, rings, pins and charms."""

import numpy as np
from kit import field as f
from kit import props
from kit.body import scrapless
from kit.cake import cake, dome
from kit.colors import BLUSH, CREAM, GREEN, INK, MOSS, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.outline import arc, blob, circle, curve, ngon, polygon, rect, scatter, star, stroke, voronoi, wave
from kit.outlines import drawing, shape
from kit.people import head
from kit.place import moved, row, stand, turned, wrapped
from kit.solid import ball, lathe, tube
from kit.stars import constellation
from kit.text import text
from kit.work import both, box, diff, filled, inter, mirror, move, offset, ring, soften, spin, tied, union

from .registry import part
from .settings import color, font, number, select
from .settings import text as words

GOLD = '#d6b25e'
WIRES = 'Wear ear wires of steel or silver; printed plastic only hangs from them.'


def pair(one, top, gap=8, other=None):
    """Two earrings and, for the picture, their wires; `top`: where the hole is."""
    both_ = row([one, other or one], gap)
    low = min(b.points[:, 0].min() for b in one)
    high = max(b.points[:, 0].max() for b in one)
    y = -(min(b.points[:, 1].min() for b in one) + max(b.points[:, 1].max() for b in one)) / 2
    half_ = (high - low + gap) / 2
    middle = (low + high) / 2
    return both_, both_ + [b for s in (-1, 1) for b in props.earring_hook(s * half_ - middle, top + y, 1)]


def chain(spots, color=GOLD, up=46.0, spread=26.0):
    """A fine chain that rises from each side of a pendant lying flat; `spots`: left and right hole."""
    out = []
    for s, (x, y) in zip((-1, 1), spots):
        line = curve([(x, y), (x + s * spread * 0.4, y + up * 0.45), (x + s * spread, y + up)], 30)
        for i, q in enumerate(line[::2]):
            out.append(ball('Chain', color, (*q, 1.4), (1.25, 1.25, 0.8) if i % 2 else (0.9, 0.9, 1.1), 8))
    return out


@part(
    id='geometric_frame_earrings',
    name='Geometric frame earrings',
    cat='wearables',
    sub='Earrings',
    blurb='Light open frames with a second shape that floats inside. Hexagons, triangles, arches or drops.',
    note=WIRES,
    settings=[
        select('shape', 'Shape', 'hexagon', {'hexagon': 'Hexagon', 'triangle': 'Triangle', 'diamond': 'Diamond', 'drop': 'Drop'}),
        number('high', 'Height', 44, 28, 70, 1, 'mm'),
        number('line', 'Line width', 2.6, 1.8, 4.5, 0.2, 'mm'),
        color('frame', 'Frame', TEAL),
        color('inner', 'Inner shape', MUSTARD),
    ],
    look={'tilt': 62, 'turn': -10},
)
def geometric_frame_earrings(p):
    h = p.high
    outer = {'hexagon': ngon(6, h / 2, False), 'triangle': polygon([(-h * 0.46, -h / 2), (h * 0.46, -h / 2), (0, h / 2)]), 'diamond': polygon([(0, h / 2), (h * 0.34, 0), (0, -h / 2), (-h * 0.34, 0)]), 'drop': shape('drop', 99, h)}[p.shape]
    outer = soften(outer, 1, 0)
    inner = offset(outer, -p.line - h * 0.1)
    low = box(inner)[1]
    # The inner shape rests on the frame's lower corner.
    inner = move([a * 0.72 for a in inner], 0, (low - p.line * 0.2) * 0.28 - h * 0.1)
    ear = move(circle(2.6), 0, box(outer)[3] + 1.2)
    hole = (0, box(outer)[3] + 1.5)
    stem = stroke([(0, box(outer)[1] + p.line / 2), (0, box(inner)[1] + 1.5)], 2.2)
    one = cake([(union(ring(outer, p.line), ear, stem), 0, 2.4, 'Frame', {'top': 0.5}), (inner, 0, 1.8, 'Inner', {'top': 0.4}), (offset(inner, -h * 0.09), 1.8, 3.2, 'Inner', {'top': 0.5}), (move(circle(0.9), *hole), -1, 9, None)], {'Frame': p.frame, 'Inner': p.inner})
    return pair(one, hole[1])


@part(
    id='statement_drop_earrings',
    name='Statement drop earrings',
    cat='wearables',
    sub='Earrings',
    blurb='Big, bold and feather-light: a sun, an arch and a drop, linked by little steel rings.',
    note=WIRES + ' Join the pieces with 6 mm jump rings.',
    settings=[
        number('wide', 'Width', 34, 22, 50, 1, 'mm'),
        select('middle', 'Middle piece', 'rainbow', {'rainbow': 'Rainbow', 'moon': 'Half moon'}),
        color('one', 'Top', MUSTARD),
        color('two', 'Arch', RED),
        color('three', 'Second arch', BLUSH),
        color('four', 'Drop', TEAL),
    ],
    look={'tilt': 62, 'turn': -8},
)
def statement_drop_earrings(p):
    k = p.wide / 34
    s = lambda region: [a * k for a in region]
    eye = lambda x, y: move(circle(0.85), x, y)
    sun = s(union(wave(7.4, 12, 2.2)))
    a = cake([(sun, 0, 2, 'Top', {'top': 0.5}), (s(circle(4)), 2, 3, 'Top', {'lift': dome(0.8)}), (union(eye(0, 6 * k), eye(0, -6 * k)), -1, 9, None)], {'Top': p.one})
    arch = lambda r: union(polygon([(-r, 0), (r, 0), *arc(r, 0, 180, 30)]), move(rect(2 * r, 5), 0, -2.4))
    layers = [(s(arch(17)), 0, 2, 'Arch', {'top': 0.5})]
    if p.middle == 'rainbow':
        layers += [(s(diff(arch(12.6), arch(8.4))), 1, 2.8, 'Second', {'top': 0.4}), (s(arch(4.4)), 1, 3, 'Top', {'top': 0.4})]
    else:
        layers += [(s(inter(union(*[move(circle(1.5), x, y) for x, y in ((-11, 2), (-6, 9), (0, 4), (7, 10), (11, 2), (4, -1.6), (-5, -1))]), arch(16))), 1.6, 2.8, 'Second')]
    b = cake([*layers, (union(eye(0, 14.6 * k), eye(0, -2.6 * k)), -1, 9, None)], {'Arch': p.two, 'Second': p.three, 'Top': p.one})
    drop = s(shape('drop', 99, 26))
    c = cake([(drop, 0, 2, 'Drop', {'top': 0.5}), (offset(drop, -3.6 * k), 2, 3, 'Second', {'top': 0.5}), (eye(0, 9 * k), -1, 9, None)], {'Drop': p.four, 'Second': p.three})
    tops = [0, -(6 + 2.8 + 14.6) * k]
    y_c = tops[1] - (2.6 + 2.8 + 9) * k
    one = a + moved(b, 0, tops[1]) + moved(c, 0, y_c)
    out = row([a + moved(b, 0, -28 * k) + moved(c, 0, -52 * k)] * 2, 8)
    _, show = pair(one, 6 * k)
    rings_ = []
    low, high = min(q.points[:, 1].min() for q in one), max(q.points[:, 1].max() for q in one)
    for x in (-1, 1):
        for y in (-7.4 * k, tops[1] - 4 * k):
            rings_.append(tube('Rings', GOLD, [(x * (17 * k + 4) + 1.0 * np.sin(t), y - (low + high) / 2 + 2.7 * np.cos(t), 1.6 + 2 * np.sin(t)) for t in np.linspace(0, 2 * np.pi, 21)[:-1]], 0.45, 8, closed=True))
    return out, show + rings_


@part(
    id='organic_hoop_earrings',
    name='Organic hoop earrings',
    cat='wearables',
    sub='Earrings',
    blurb='Hoops like poured clay, thick below and slim above, with three pearls that sit in the wave.',
    note=WIRES,
    settings=[
        number('wide', 'Width', 52, 28, 65, 1, 'mm'),
        number('thick', 'Thickness', 7, 4, 8, 0.5, 'mm'),
        number('wild', 'Waves', 4, 0, 9),
        color('hoop', 'Hoop', TEAL),
        color('pearls', 'Pearls', CREAM),
    ],
    look={'tilt': 6, 'turn': 12, 'wall': True},
)
def organic_hoop_earrings(p):
    r = p.wide / 2 - p.thick / 2
    a = np.linspace(0, 2 * np.pi, 120, endpoint=False)
    q = r * (1 + 0.05 * np.sin(a * p.wild) * (p.wild > 0))
    thick = p.thick * (0.74 - 0.34 * np.sin(a) + 0.1 * np.sin(a * (p.wild + 1)))
    line = lambda f_: np.column_stack([(q + f_ * thick / 2) * np.cos(a), (q + f_ * thick / 2) * np.sin(a) * 1.08])
    hoop = diff([line(1)], [line(-1)])
    top = line(1)[np.argmax(line(1)[:, 1])]
    ear = move(circle(2.5), top[0], top[1] + 0.9)
    body = [(union(hoop, ear), 0, 3.6, 'Hoop', {'top': 1.5, 'foot': 0.6}), (move(circle(0.9), top[0], top[1] + 1.3), -1, 9, None)]
    one = cake(body, {'Hoop': p.hoop})
    for i, t in enumerate((-118, -90, -62)):
        i_ = int((t % 360) / 3)
        x, y = (line(1)[i_] + line(-1)[i_]) / 2
        one.append(ball('Pearls', p.pearls, (x, y, 3.4), p.thick * (0.42 if i == 1 else 0.33), 20))
    # On the ears.
    hang = lambda s: moved(stand(one + props.earring_hook(top[0], top[1] + 1.3, 1)), s * 83, -8, -30 - top[1])
    return row([one, one], 8), lambda: hang(-1) + hang(1) + head(hair='#4a2c22')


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
    ],
    look={'tilt': 62, 'turn': -6},
)
def script_name_necklace(p):
    word = text(p.name, 17, p.font, fit=(p.long - 4, 24), thick=0.35) or shape('heart', 16)
    word = tied(word, 2)
    points = np.concatenate(word)
    left, right = points[points[:, 0].argmin()], points[points[:, 0].argmax()]
    # The eyes sit where the letters are highest at each end, so that the name hangs upright.
    def corner(s):
        near = points[(points[:, 0] - (left if s < 0 else right)[0]) * -s < 6.5]
        return near[near[:, 1].argmax()]

    spots = [corner(-1) + (-0.6, 1.6), corner(1) + (0.6, 1.6)]
    layers = [(union(word, *[move(circle(2.4), *q) for q in spots]), 0, 2.4, 'Name', {'top': 0.5})]
    if p.extra != 'none':
        low = points[np.abs(points[:, 0]) < 5]
        y = (low if len(low) else points)[:, 1].min()
        art = move(shape(p.extra, 8), 0, y - 3.4)
        layers.append((union(art, move(rect(1.8, 3), 0, y)), 0, 2.4, 'Name', {'top': 0.5}))
    out = cake([*layers, (union(*[move(circle(1.1), *q) for q in spots]), -1, 9, None)], {'Name': p.name_color})
    return out, out + chain(spots, GOLD, 40, 16)


@part(
    id='initial_circle_pendant',
    name='Initial circle pendant',
    cat='wearables',
    sub='Necklaces and pendants',
    blurb='One letter in a disc with a beaded edge. Wear your own, your child\'s or all of them together.',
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
        beads = union(*[move(circle(r * 0.1), (r - 0.2) * np.cos(a), (r - 0.2) * np.sin(a)) for a in np.arange(n) * 2 * np.pi / n])
        ear = move(diff(circle(3), circle(1.4)), 0, r + 2.6)
        return cake([(circle(r), 0, 2, 'Disc', {'top': 0.4}), (union(beads, ring(circle(r), 1)), 0, 2.8, 'Letter', {'top': 0.4}), (ear, 0, 2, 'Letter', {'top': 0.4}), (letter, 2, 3, 'Letter', {'top': 0.3})], {'Disc': disc, 'Letter': ink})

    out = one(p.letter, p.disc, p.ink, p.wide)
    w = p.wide
    hole = [(-0.6, w / 2 + 2.8), (0.6, w / 2 + 2.8)]
    return out, out + chain(hole, GOLD, w * 1.1, w * 0.55) + moved(turned(one('J', RED, CREAM, w * 0.8), 'z', -14), w * 1.05, -w * 0.3)


SIGNS = dict(aries='Aries', taurus='Taurus', gemini='Gemini', cancer='Cancer', leo='Leo', virgo='Virgo', libra='Libra', scorpius='Scorpio', sagittarius='Sagittarius', capricornus='Capricorn', aquarius='Aquarius', pisces='Pisces')


@part(
    id='zodiac_constellation_pendant',
    name='Zodiac constellation pendant',
    cat='wearables',
    sub='Necklaces and pendants',
    blurb='Your star sign as it truly stands in the sky, on a night-blue disc held by the moon.',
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
    dots = union(*[move(star(4, 2.7 * k, 1.1 * k) if i % 3 == 0 else circle(1.15 * k), *q) for i, q in enumerate(at)])
    ear = move(diff(circle(3), circle(1.4)), 0, r + 4)
    out = cake([(circle(r), 0, 2, 'Sky'), (moon, 0, 3.4, 'Stars', {'top': 0.8}), (ear, 0, 2.4, 'Stars', {'top': 0.5}), (inter(web, circle(r - 1)), 2, 2.6, 'Stars'), (inter(dots, circle(r - 0.6)), 2, 3.2, 'Stars')], {'Sky': p.sky, 'Stars': p.stars})
    return out, out + chain([(-0.6, r + 4), (0.6, r + 4)], GOLD, r * 1.9, r)


BLOOMS = {
    '1': 'January, carnation', '2': 'February, violet', '3': 'March, daffodil', '4': 'April, daisy', '5': 'May, lily of the valley', '6': 'June, rose',
    '7': 'July, water lily', '8': 'August, poppy', '9': 'September, aster', '10': 'October, marigold', '11': 'November, chrysanthemum', '12': 'December, holly',
}  # fmt: skip


def petals(count, long, wide, start=0.0, tip=0.5):
    """Petals around the middle; `tip`: where they are widest."""
    one = blob([(0, 0), (wide / 2, long * tip), (wide * 0.22, long * 0.96), (0, long), (-wide * 0.22, long * 0.96), (-wide / 2, long * tip)], 6)
    return union(*[spin(one, start + 360 * i / count) for i in range(count)])


def bloom(month):
    """A flower of about 20 mm: layers (region, z0, z1, which colour, how), 'leaf' ones below."""
    P, M, L = 'Petals', 'Middle', 'Leaves'
    leaf = lambda *spins: union(*[spin(petals(1, 13.5, 6), a) for a in spins])
    disc = lambda r, z: (circle(r), z, z + 0.8, M, {'lift': dome(0.8)})
    flowers = {
        '1': [(leaf(150, 215), 0, 1.6, L), (wave(8.6, 13, 2.4), 0, 2, P), (spin(wave(6.2, 11, 2), 12), 2, 2.9, P), (wave(3.8, 8, 1.6), 2.9, 3.8, P), (ring(wave(6.2, 11, 2), 0.5), 2.8, 3, M)],
        '2': [(leaf(120, 240), 0, 1.6, L), (union(petals(1, 9, 8, 36), petals(1, 9, 8, -36), petals(1, 8, 7, 108), petals(1, 8, 7, -108), petals(1, 10, 10, 180)), 0, 2.2, P, {'top': 0.6}), (union(*[spin(stroke([(0, 1), (0, 5)], 0.7), a) for a in (150, 180, 210)]), 2.2, 2.8, M), disc(1.7, 2.2)],
        '3': [(leaf(160, 205), 0, 1.6, L), (petals(6, 10, 6.6), 0, 2, P, {'top': 0.5}), (wave(4.6, 10, 1.2), 2, 4, M, {'top': 0.5}), (circle(2.6), 2.8, 9, None), (circle(1), 2.8, 3.8, M)],
        '4': [(leaf(140, 220), 0, 1.6, L), (petals(13, 10, 3.4, 0, 0.7), 0, 2, P, {'top': 0.4}), disc(3.6, 2)],
        '5': [(union(petals(1, 19, 8, 24), petals(1, 18, 8, -6)), 0, 1.6, L), (stroke(curve([(0, -2), (5, 8), (12, 10)]), 1.3), 1.6, 2.4, L), (union(*[move(union(circle(2.4), move(wave(2.2, 5, 0.9), 0, -1.6)), x, y) for x, y in ((2.4, 1.6), (6.6, 4.6), (10.4, 6.2), (13.4, 6.4))]), 1.4, 3.6, P, {'top': 0.8}), (union(*[move(circle(0.6), x, y - 2.4) for x, y in ((2.4, 1.6), (6.6, 4.6), (10.4, 6.2))]), 3.4, 4.2, M)],
        '6': [(leaf(100, 180, 260), 0, 1.6, L), (wave(8.8, 5, 2.2), 0, 2, P, {'top': 0.5}), (spin(wave(6.4, 5, 1.8), 36), 2, 3, P, {'top': 0.5}), (stroke([(0.42 * t * np.cos(t), 0.42 * t * np.sin(t)) for t in np.linspace(1, 11, 60)], 0.9), 3, 3.7, M)],
        '7': [(circle(11), 0, 1.2, L), (polygon([(0, 0), (-5, -14), (5, -14)]), -1, 1.2, None), (petals(8, 10, 4.6), 1.2, 2.2, P, {'top': 0.4}), (petals(8, 7, 3.6, 22), 2.2, 3.2, P, {'top': 0.4}), disc(2, 3.2)],
        '8': [(leaf(150, 210), 0, 1.6, L), (petals(4, 10.4, 12.5, 45, 0.66), 0, 1.8, P, {'top': 0.5}), (petals(4, 8, 9, 0, 0.66), 1.8, 2.8, P, {'top': 0.4}), disc(2.8, 2.8), (union(*[spin(move(circle(0.6), 0, 4), 36 * i) for i in range(10)]), 2.8, 3.4, M)],
        '9': [(leaf(140, 220), 0, 1.6, L), (petals(18, 10, 2.4, 0, 0.6), 0, 1.8, P), (petals(14, 7.4, 2.2, 9, 0.6), 1.8, 2.6, P), disc(2.8, 2.6)],
        '10': [(leaf(120, 240), 0, 1.6, L), (wave(9, 16, 1.6), 0, 1.8, P), (wave(7, 13, 1.5), 1.8, 2.6, M), (wave(5, 10, 1.4), 2.6, 3.4, P), (wave(2.8, 7, 1.2), 3.4, 4.2, M)],
        '11': [(leaf(130, 230), 0, 1.6, L), (petals(16, 10, 3, 0, 0.8), 0, 1.8, P, {'top': 0.4}), (petals(14, 7.6, 2.8, 11, 0.8), 1.8, 2.7, P, {'top': 0.4}), (petals(10, 5, 2.6, 5, 0.8), 2.7, 3.6, P, {'top': 0.4}), disc(1.4, 3.6)],
        '12': [(union(*[spin(move(diff(circle(10, squash=0.56), *[move(circle(2.2), x, s * 6) for x in (-6, -1.6, 3) for s in (-1, 1)]), 8, 0), a) for a in (20, 160, 270)]), 0, 2, L, {'top': 0.4}), (union(*[spin(stroke([(1, 0), (15, 0)], 0.7), a) for a in (20, 160, 270)]), 1.4, 2.4, None), (union(*[spin(move(circle(2.3), 2.4), a) for a in (90, 210, 330)]), 1.4, 4, P, {'top': 1.2}), (union(*[spin(move(circle(0.5), 2.4), a) for a in (90, 210, 330)]), 3.8, 4.4, M)],
    }  # fmt: skip
    return flowers[month]


@part(
    id='birth_flower_pendant',
    name='Birth flower pendant',
    cat='wearables',
    sub='Necklaces and pendants',
    blurb='The flower of your birth month in an oval frame. Twelve blooms, from the January carnation to December\'s holly.',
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
        [([a * k for a in oval], 0, 1.6, 'Frame'), ([a * k for a in ring(oval, 1.5)], 1.6, 3.4, 'Frame', {'top': 0.6}), *[([a * k for a in inter(place(l[0]), offset(oval, -1.6))], l[1] + 1.6, l[2] + 1.6, *l[3:]) for l in layers], ([a * k for a in move(circle(2.9), 0, 20)], 0, 2.4, 'Frame', {'top': 0.5}), (move(circle(1.4), 0, 20.4 * k), -1, 9, None)],
        {'Frame': p.frame, 'Leaves': p.leaves, 'Petals': p.petals, 'Middle': p.middle},
    )
    return out, out + chain([(-0.6, 20.4 * k), (0.6, 20.4 * k)], GOLD, 34 * k, 17 * k)


@part(
    id='stacking_ring_trio',
    name='Stacking ring trio',
    cat='wearables',
    sub='Rings and bracelets',
    blurb='Twisted, beaded and faceted: three slim rings to wear together or on three fingers.',
    note='Print at 0.12 mm layers with the seam hidden at the back. Resin makes them shine.',
    settings=[
        number('finger', 'Inner width', 17.3, 14, 23, 0.1, 'mm', hint='US sizes: 6 = 16.5, 7 = 17.3, 8 = 18.2, 9 = 19, 10 = 19.8.'),
        number('high', 'Ring height', 4, 2.6, 7, 0.2, 'mm'),
        color('one', 'Twisted', MUSTARD),
        color('two', 'Beaded', BLUSH),
        color('three', 'Faceted', TEAL),
    ],
    look={'tilt': 28, 'turn': 16},
)
def stacking_ring_trio(p):
    r, h = p.finger / 2, p.high
    profile = [(r, 0), (r + 1.7, 0, 1), (r + 1.7, h, 1), (r, h)]
    weigh = [(q[0], q[1], q[2] if len(q) > 2 else 0) for q in profile]
    rope = lathe('Twisted', p.one, weigh, 192, lambda a, q, z: q + 0.75 * np.abs(np.sin(a * 9 + z * 1.5 / h * 2)) - 0.2, 0.4)
    n = int(2 * np.pi * (r + 1.4) / 3)
    beads = [lathe('Beaded', p.two, [(r, 0), (r + 1.3, 0), (r + 1.3, h), (r, h)], 96)] + [ball('Beaded', p.two, (r + 1.1, 0, h / 2), (1.35, 1.35, h / 2), 16).turned('z', 360 * i / n) for i in range(n)]

    def cut(a, q, z):
        m = 14
        a = (a + np.where(z > h / 2, 0, np.pi / m)) % (2 * np.pi / m) - np.pi / m
        return q * np.cos(np.pi / m) / np.cos(a) + 0.5

    gem = lathe('Faceted', p.three, [(r, 0, 0), (r + 1.3, 0, 1), (r + 2, h / 2, 1), (r + 1.3, h, 1), (r, h, 0)], 168, cut, 0.5)
    sets = [[rope], beads, [gem]]
    # In the slots of a ring box.
    step, low = 2 * r + 10, r + 5
    cushion = cake([(rect(3 * step + 4, 34, 7), -16, 0, 'Box', {'top': 1, 'foot': 1}), (rect(3 * step - 4, 26, 5), -1, 3, 'Cushion', {'top': 2})], {'Box': NIGHT, 'Cushion': '#f6ecdb'})
    shown = [b.turned('x', 90).turned('z', 14).moved((i - 1) * step, h / 2, low - 1) for i, one in enumerate(sets) for b in one]
    return row(sets, 5), shown + cushion


@part(
    id='elastic_link_bracelet',
    name='Elastic link bracelet',
    cat='wearables',
    sub='Rings and bracelets',
    blurb='Little tiles on two elastic cords: a bracelet in any size and color, with letters if you like.',
    note='Use 1 mm elastic cord. Not for children under 3.',
    settings=[
        words('text', 'Letters', 'LOVE', 10),
        number('wrist', 'Wrist', 165, 130, 220, 5, 'mm'),
        number('high', 'Tile height', 14, 11, 22, 1, 'mm'),
        color('one', 'Tiles', TEAL),
        color('two', 'Second tiles', CREAM),
        color('ink', 'Letters', RED),
    ],
    look={'tilt': 34, 'turn': 0},
)
def elastic_link_bracelet(p):
    w, h, t = 10.0, p.high, 5.4
    r = (p.wrist + 14) / 2 / np.pi
    n = round(2 * np.pi * r / (w + 0.6))
    letters = p.text.replace(' ', '')[:n]
    start = (n - len(letters)) // 2
    flat, up = [], []
    # The cords run through two tunnels; above them the tile bridges only 2 mm.
    section = soften(rect(w, h), 1.6, 0)
    tunnels = union(*[move(rect(w + 4, 1.8), 0, s * h * 0.28) for s in (-1, 1)])
    for i in range(n):
        c = letters[i - start] if start <= i < start + len(letters) else ''
        name, tint = ('Tiles', p.one) if i % 2 or c else ('Second', p.two)
        name, tint = ('Second', p.two) if c else (name, tint)
        art = text(c, h * 0.5, 'luckiest-guy', fit=(w * 0.74, h * 0.56)) if c else ngon(4, 2.4, False) if i % 2 else []
        one = cake([(section, 0, t, name, {'top': 1.1, 'foot': 0.4}), (tunnels, 1.6, 3.4, None), (art, t, t + 0.9, 'Letters')], {name: tint, 'Letters': p.ink})
        flat += moved(one, (i % 5) * (w + 4), -(i // 5) * (h + 4))
        # Letters face the viewer from the front of the round.
        a = -90 + (i - start - (len(letters) - 1) / 2) * 360 / n
        up += [b.turned('x', 90).moved(0, -r + 1.5, h / 2).turned('z', a + 90) for b in one]
    return flat, up


@part(
    id='lattice_cuff_bracelet',
    name='Lattice cuff bracelet',
    cat='wearables',
    sub='Rings and bracelets',
    blurb='An open net of leaves or cells around your wrist. Springs on from the side.',
    note='PETG or TPU stays springy. Bend PLA gently after a minute in warm water.',
    settings=[
        number('wrist', 'Inner width', 60, 48, 78, 1, 'mm'),
        number('high', 'Cuff height', 34, 18, 60, 1, 'mm'),
        select('net', 'Pattern', 'cells', {'cells': 'Organic cells', 'leaves': 'Leaves', 'diamonds': 'Diamonds'}),
        color('cuff', 'Cuff', RED),
    ],
    look={'tilt': 26, 'turn': 26},
)
def lattice_cuff_bracelet(p):
    r, h, t = p.wrist / 2, p.high, 2.6
    long = 2 * np.pi * r * 0.8
    band = rect(long, h, h * 0.34)
    inside = offset(band, -2.6)
    if p.net == 'cells':
        holes = voronoi(scatter(band, 9, seed=5), inside, 2.2, 1.2)
    elif p.net == 'diamonds':
        a = 10.0
        holes = inter(union(*[move(polygon([(0, a * 0.62), (a * 0.4, 0), (0, -a * 0.62), (-a * 0.4, 0)]), i * a / 2 * 1.12, (j + (i % 2) / 2) * a * 1.55) for i in range(int(-long / a), int(long / a) + 1) for j in range(-3, 4)]), inside)
    else:
        holes = inter(union(*[move(spin(shape('drop', 99, h * 0.52), (52 if k else 128)), (i + 0.5) * h * 0.3 - long / 2, (1 if k else -1) * h * 0.21) for i in range(int(long / h / 0.3)) for k in (0, 1)]), inside)
    holes = soften(holes, 0.5, 0)
    net = wrapped([(band, 0, t, 'Cuff', {'top': 0.8}), (holes, -2, 9, None)], {'Cuff': p.cuff}, r, h / 2, 1.2)
    return [b.turned('z', -90) for b in net]


@part(
    id='decorative_hair_comb',
    name='Flower hair comb',
    cat='wearables',
    sub='Hair and pins',
    blurb='A crown of flowers on a comb that follows the head: for weddings, dances and good hair days.',
    settings=[
        number('wide', 'Width', 78, 50, 110, 2, 'mm'),
        number('teeth', 'Teeth length', 42, 28, 60, 1, 'mm'),
        color('comb', 'Comb', WOOD),
        color('one', 'Big flowers', CREAM),
        color('two', 'Small flowers', BLUSH),
        color('leaf', 'Leaves', GREEN),
    ],
    look={'tilt': 18, 'turn': 0, 'wall': True},
)
def decorative_hair_comb(p):
    w = p.wide
    n = int(w / 5.6)
    teeth = [stroke([(x, 0), (x * 0.96, -p.teeth + 0.0022 * x * x * 4)], [3, 1.8]) for x in np.linspace(-w / 2 + 2, w / 2 - 2, n)]
    spine = stroke(curve([(-w / 2, -1), (0, 6), (w / 2, -1)]), 7)
    comb = union(spine, *teeth, *[move(circle(2.5), x, -1) for x in np.linspace(-w / 2 + 2, w / 2 - 2, n)])
    layers = [(comb, 0, 2.8, 'Comb', {'top': 0.7})]
    k = w / 78
    leaves = [move(spin(shape('leaf', 99, 20 * k), a), x * k, y * k) for x, y, a in ((-38, 9, 60), (-22, 18, 30), (22, 18, -30), (38, 9, -60), (-6, 24, 12), (9, 23, -14))]
    layers.append((union(*leaves), 0, 4, 'Leaves', {'top': 0.4}))
    flowers = [(0, 10, 25, 'Big'), (-24, 7, 19, 'Small'), (24, 7, 19, 'Small'), (-38, 1, 12, 'Big'), (38, 1, 12, 'Big')]
    for i, (x, y, s, name) in enumerate(flowers):
        petal = shape('flower' if name == 'Big' else 'daisy', s * k)
        layers += [(move(spin(petal, 15 * i), x * k, y * k), 0, 5.4, name, {'top': 0.7}), (move(circle(s * k * 0.15), x * k, y * k), 5.4, 6.2, 'Middle', {'lift': dome(0.8)})]
    comb = cake(layers, {'Comb': p.comb, 'Leaves': p.leaf, 'Big': p.one, 'Small': p.two, 'Middle': MUSTARD})
    # Above a bun, seen from behind.
    r = w * 0.5
    return comb, lambda: moved(turned(stand(comb), 'x', -24), 0, r * 0.3, r * 1.02) + bun(r)


def bun(r, hair='#6b3f26'):
    """The back of a head with twisted hair; the bun is at (0, 0, 0)."""
    t = np.linspace(0, 1, 90)
    a = 2 * np.pi * 2.6 * t
    q = r * (0.84 - 0.76 * t)
    out = [tube('Hair', hair, np.column_stack([q * np.cos(a), -r * 0.1 - r * 0.5 * t, q * np.sin(a)]), [r * 0.2, r * 0.24, r * 0.2], 20), ball('Hair', hair, (0, 2, 0), (r * 0.94, r * 0.5, r * 0.94), 40)]
    head_ = f.egg((0, r * 1.5, -r * 0.7), (r * 1.75, r * 1.5, r * 1.9))
    strands = lambda q: head_(q) + r * 0.025 * np.cos(26 * np.arctan2(q[:, 0], q[:, 2]))
    out.append(f.skin('Hair', hair, f.common(strands, lambda q: -q[:, 2] - r * 2.1), (-r * 2, -r * 0.3, -r * 2.3), (r * 2, r * 3.2, r * 1.5), r * 0.04))
    neck = f.blend(r * 0.3, f.rod((0, r * 1.5, -r * 1.6), (0, r * 1.5, -r * 3), r * 0.8), f.mirrored(f.egg((r * 1.78, r * 1.2, -r * 1.0), (r * 0.2, r * 0.34, r * 0.48))))
    return [*out, f.skin('Neck', '#e8b58f', neck, (-r * 2.2, 0, -r * 2.9), (r * 2.2, r * 3, -r * 0.3), r * 0.06)]


@part(
    id='flower_hair_stick',
    name='Flower hair stick',
    cat='wearables',
    sub='Hair and pins',
    blurb='Twist a bun, push it through: the flower sits on top. One long stick, slightly waved, so it holds.',
    note='Print it lying flat with four walls; sand the tip.',
    settings=[
        number('long', 'Length', 150, 110, 200, 5, 'mm'),
        number('flower', 'Flower width', 42, 22, 55, 1, 'mm'),
        select('kind', 'Flower', 'lotus', {'lotus': 'Lotus', 'daisy': 'Daisy', 'rose': 'Rose'}),
        color('stick', 'Stick', MUSTARD),
        color('petals', 'Petals', RED),
        color('middle', 'Middle', MUSTARD),
    ],
    look={'tilt': 18, 'turn': 0, 'wall': True},
)
def flower_hair_stick(p):
    l, s = p.long, p.flower / 20
    x = np.linspace(0, l, 50)
    stick = stroke(np.column_stack([x, 2.2 * np.sin(x / l * 2 * np.pi * 1.5)]), [6.5, 6, 5.4, 4.4, 2])
    month = {'lotus': '7', 'daisy': '4', 'rose': '6'}[p.kind]
    layers = [(stick, 0, 4.6, 'Stick', {'top': 1.6, 'foot': 0.8})]
    layers += [([a * s for a in spin(r[0], 90)], r[1] + 2.4, r[2] + 2.4, r[3], *r[4:]) for r in bloom(month)]
    # What stands beside the stick reaches down to the plate.
    layers.insert(1, ([a * s for a in spin(union(*[r[0] for r in bloom(month)[:2] if r[3]]), 90)], 0, 2.4, 'Leaves', {'foot': 0.4}))
    one = scrapless(cake(layers, {'Stick': p.stick, 'Leaves': GREEN, 'Petals': p.petals, 'Middle': p.middle}))
    # In a bun, seen from behind.
    worn = moved(turned(turned(one, 'x', 90), 'y', 32), -l * 0.42, -4, l * 0.27)
    return one, lambda: worn + bun(l * 0.3)


@part(
    id='bee_moon_brooch',
    name='Bee and moon brooch',
    cat='wearables',
    sub='Hair and pins',
    blurb='A sleepy moon with a plump bee on its lap. Glue a pin bar into the groove behind.',
    note='Fits common 25 mm brooch bars.',
    settings=[
        number('high', 'Height', 48, 40, 75, 1, 'mm'),
        color('moon', 'Moon', CREAM),
        color('bee', 'Bee', MUSTARD),
        color('dark', 'Stripes', INK),
        color('wings', 'Wings and stars', TEAL),
    ],
    look={'tilt': 62, 'turn': -10},
)
def bee_moon_brooch(p):
    k = p.high / 48
    s = lambda region: [a * k for a in region]
    moon = soften(diff(circle(24), move(circle(20.5), 10, 5)), 1, 0)
    body = move(spin(circle(9.4, squash=0.78), 22), 7, -3)
    stripes = inter(union(*[move(spin(rect(2.7, 30), 22), 7 + x * np.cos(0.38), -3 - x * np.sin(0.38)) for x in (-3, 2.6, 7.6)]), body)
    wings = union(move(spin(circle(4.8, squash=1.7), 24), 6, 8), move(spin(circle(4, squash=1.6), -34), 14, 5))
    feelers = union(stroke(curve([(3, 0), (-1, 3), (-4, 7), (-7, 7)]), 1.5), stroke(curve([(4, 0), (0, 4), (-1, 9), (-4, 11)]), 1.5), move(circle(1.6), -7, 7), move(circle(1.6), -4, 11))
    lid = stroke(arc(2.6, 200, 340, 14) + (-16, 4), 1.2)
    cheek = move(circle(1.9), -15.4, -1.4)
    sparkles = union(move(shape('star', 8), 14, 18), move(shape('star', 5), 22, 10))
    return cake(
        [
            (s(moon), 0, 3.4, 'Moon', {'top': 1}),
            (s(stroke([(3, -7), (-12, -12)], 3.4)), 0, 2, 'Moon'),
            (s(union(sparkles, stroke([(14, 18), (10, 8)], 1.2), stroke([(22, 10), (14, 4)], 1.2))), 0, 2, 'Wings'),
            (s(wings), 0, 3.6, 'Wings', {'top': 0.6}),
            (s(feelers), 0, 4, 'Stripes'),
            (s(body), 0, 4, 'Bee', {'lift': dome(2.2 * k)}),
            (s(stripes), 4, 5, 'Stripes'),
            (s(union(lid, move(circle(1.1), 0.4, 0.4))), 3.4, 4.6, 'Stripes'),
            (s(cheek), 3.4, 4, 'Cheek'),
            (s(move(spin(rect(26, 4.8), 8), -8, -18.4)), -1, 1.2, None),
        ],
        {'Moon': p.moon, 'Bee': p.bee, 'Stripes': p.dark, 'Wings': p.wings, 'Cheek': BLUSH},
    )


@part(
    id='custom_text_lapel_pin',
    name='Text lapel pin',
    cat='wearables',
    sub='Hair and pins',
    blurb='Your pronouns, your team or your inside joke on a little banner, a cloud or a ticket.',
    note='Glue a pin back or a 10 × 2 mm magnet into the round pocket behind.',
    settings=[
        words('text', 'Words', 'be kind', 18),
        font(default='luckiest-guy'),
        select('shape', 'Shape', 'cloud', {'cloud': 'Cloud', 'ticket': 'Ticket', 'speech': 'Speech bubble', 'oval': 'Oval'}),
        number('long', 'Length', 46, 30, 75, 1, 'mm'),
        color('plate', 'Pin', RED),
        color('ink', 'Words and edge', CREAM),
    ],
    look={'tilt': 62, 'turn': -10},
)
def custom_text_lapel_pin(p):
    l = p.long
    word = text(p.text, l * 0.2, p.font, fit=(l * 0.74, l * 0.26), thick=0.1)
    plate = {'cloud': union(rect(l * 0.9, l * 0.36, l * 0.18), move(circle(l * 0.2), -l * 0.14, l * 0.12), move(circle(l * 0.15), l * 0.16, l * 0.12), move(circle(l * 0.13), l * 0.02, -l * 0.13), move(circle(l * 0.11), -l * 0.22, -l * 0.12), move(circle(l * 0.1), l * 0.24, -l * 0.12)), 'ticket': diff(rect(l, l * 0.46, 2), both(move(circle(l * 0.07), l / 2, 0))), 'speech': union(rect(l * 0.94, l * 0.42, l * 0.12), polygon([(-l * 0.22, -l * 0.1), (-l * 0.06, -l * 0.1), (-l * 0.24, -l * 0.34)])), 'oval': circle(l / 2, squash=0.56)}[p.shape]
    plate = soften(plate, 0.4, 0.8)
    return cake([(plate, 0, 3.4, 'Pin', {'top': 0.6}), (ring(plate, 1.1), 2.4, 4, 'Words', {'top': 0.3}), (word, 3.4, 4.2, 'Words'), (circle(5.1), -1, 2.2, None)], {'Pin': p.plate, 'Words': p.ink})


@part(
    id='name_bag_charm',
    name='Name bag charm',
    cat='wearables',
    sub='Charms and cufflinks',
    blurb='A chunky name that swings from a backpack or handbag, with a flower, a star and a big loop.',
    settings=[
        words('name', 'Name', 'Mila', 10),
        font(default='luckiest-guy'),
        number('high', 'Letter height', 24, 16, 34, 1, 'mm'),
        color('plate', 'Plate', CREAM),
        color('letters', 'Letters', TEAL),
        color('flower', 'Flower', RED),
    ],
    look={'tilt': 60, 'turn': -14},
)
def name_bag_charm(p):
    # The letters hang below each other, as on a varsity ribbon.
    chars = [c for c in (p.name.strip() or 'HI') if c != ' ']
    step = min(p.high * 1.12, 190 / len(chars))
    k = step / (p.high * 1.12)
    letters = [move(spin(text(c, p.high * k, p.font, thick=0.2), (6, -6)[i % 2]), (2, -2)[i % 2], -i * step) for i, c in enumerate(chars)]
    word = union(*letters)
    flower = move(shape('flower', p.high * 0.95), 0, step * 0.95)
    plate = filled(soften(offset(union(word, flower), 3.2), 0, 4))
    plate = tied(plate, 9)
    top = box(plate)[3]
    eye = move(circle(5), 0, top + 1.6)
    out = cake(
        [(soften(union(plate, eye), 0, 2), 0, 3, 'Plate', {'top': 0.9, 'foot': 0.3}), (word, 3, 5, 'Letters', {'top': 0.5}), (flower, 3, 4.6, 'Flower', {'top': 0.6}), (move(circle(p.high * 0.14), 0, step * 0.95), 4.6, 5.2, 'Plate', {'lift': dome(1)}), (move(circle(2.4), 0, top + 2.2), -1, 9, None)],
        {'Plate': p.plate, 'Letters': p.letters, 'Flower': p.flower},
    )
    loop = [b.turned('z', -90).moved(0, top + 3.4) for b in props.key_ring(0, 0, 1.5, 11)]
    lay = lambda bodies: [b.turned('z', 10) for b in bodies]
    return out, lay(out + loop)


@part(
    id='clog_shoe_charms',
    name='Clog shoe charms',
    cat='wearables',
    sub='Charms and cufflinks',
    blurb='Six charms that push into the holes of foam clogs. Choose a theme, print, press in.',
    note='TPU holds best. Small parts: not for children under 3.',
    settings=[
        select('set', 'Theme', 'nature', {'nature': 'Garden', 'animals': 'Animals', 'food': 'Food', 'space': 'Sky and space'}),
        number('size', 'Size', 24, 18, 34, 1, 'mm'),
        number('hole', 'Hole in the shoe', 13, 10, 15, 0.5, 'mm'),
        color('one', 'First color', RED),
        color('two', 'Second color', MUSTARD),
        color('three', 'Third color', TEAL),
        color('lines', 'Details', CREAM),
    ],
    look={'tilt': 50, 'turn': 14},
)
def clog_shoe_charms(p):
    kinds = {'nature': ['mushroom', 'bee', 'butterfly', 'strawberry', 'daisy', 'snail'], 'animals': ['cat', 'fox', 'frog', 'bunny', 'bear', 'whale'], 'food': ['pizza', 'cupcake', 'avocado', 'strawberry', 'coffee_cup', 'carrot'], 'space': ['rocket', 'star', 'cloud', 'rainbow', 'moon', 'lightning']}[p.set]
    charms = []
    for i, kind in enumerate(kinds):
        region, lines = drawing(kind, p.size)
        name, tint = (('First', p.one), ('Second', p.two), ('Third', p.three))[i % 3]
        art = cake([(mirror(region), 0, 3, name, {'foot': 0.4}), (mirror(inter(lines, offset(region, -0.4))) if lines else [], 0, 0.8, 'Details')], {name: tint, 'Details': p.lines})
        # A neck and a head that squeezes through the hole.
        r = p.hole / 2
        stud = lathe(name, tint, [(0, 2.6), (r - 2.4, 2.6), (r - 2.4, 5.6), (r + 0.2, 7.4), (r + 0.2, 8), (r - 1.8, 10), (0, 10)], 40)
        charms.append([*art, stud])
    flat = row(charms[:3], 5) + moved(row(charms[3:], 5), 0, -p.size - 9)
    face = [[b.turned('y', 180) for b in one] for one in charms]
    shoe = [row(face[:3], 7), moved(row(face[3:], 7), 0, -p.size - 9)]
    top = [b for line in shoe for b in line]
    foam = cake([(move(rect(3 * p.size + 36, 2 * p.size + 34, 26), 0, -p.size / 2 - 4), 0, 6, 'Clog', {'top': 3}), (union(*[move(circle(p.hole / 2 - 1), x, y) for x in (-1.5 * p.size - 8, 1.5 * p.size + 8) for y in (-p.size / 2 - 4,)]), -1, 99, None)], {'Clog': '#a9d0c4'})
    return flat, moved(top, 0, 0, -1) + foam


@part(
    id='initial_cufflinks',
    name='Initial cufflinks',
    cat='wearables',
    sub='Charms and cufflinks',
    blurb='His initials, her initials or one of each, on sleek cufflinks with a bar that slips through the cuff.',
    note='Print with 0.12 mm layers. PETG for the neck, it bends before it breaks.',
    settings=[
        words('one', 'Left', 'J', 2),
        words('two', 'Right', 'D', 2),
        select('shape', 'Shape', 'round', {'round': 'Round', 'square': 'Square', 'hexagon': 'Hexagon'}),
        number('wide', 'Width', 17, 14, 24, 0.5, 'mm'),
        color('face', 'Face', NIGHT),
        color('ink', 'Letter and edge', MUSTARD),
    ],
    look={'tilt': 34, 'turn': -18},
)
def initial_cufflinks(p):
    w = p.wide
    plate = {'round': circle(w / 2), 'square': rect(w * 0.94, w * 0.94, 2.5), 'hexagon': ngon(6, w * 0.54)}[p.shape]

    def one(char):
        letter = text(char, w * 0.52, 'roboto-slab', fit=(w * 0.66, w * 0.56)) or shape('star', w * 0.5)
        face = cake([(plate, 0, 2.4, 'Face'), (mirror(union(letter, ring(plate, 1.1))), 0, 0.8, 'Letter')], {'Face': p.face, 'Letter': p.ink})
        neck = lathe('Face', p.face, [(0, 2), (3.4, 2), (2.3, 3.4), (2.3, 12.4), (0, 12.4)], 32)
        # A bar like a bean, its lower side rising at 45 degrees.
        bean = tube('Face', p.face, curve([(-7.4, 0, 15.6), (-3, 0, 13.6), (3, 0, 13.6), (7.4, 0, 15.6)]), [2.2, 2.6, 2.2], 20)
        return [*face, neck, bean]

    a, b = one(p.one), one(p.two)
    lying = [q.turned('y', 180).turned('x', 62) for q in b]
    drop = min(q.points[:, 2].min() for q in lying)
    first = [q.turned('y', 180).turned('x', 62).turned('z', 10) for q in a]
    return row([a, b], 8), moved(first, -w * 0.7, 0, -drop) + moved([q.turned('z', -16) for q in lying], w * 0.7, -4, -drop)


@part(
    id='text_tie_clip',
    name='Text tie clip',
    cat='wearables',
    sub='Charms and cufflinks',
    blurb='A slim clip with a word only the curious will read: a name, a date, "Best Dad".',
    note='Print it on its side in PETG: the spring then bends along the layers.',
    settings=[
        words('text', 'Words', 'BEST DAD', 14),
        number('long', 'Length', 55, 40, 75, 1, 'mm'),
        number('high', 'Height', 11, 6, 13, 0.5, 'mm'),
        color('clip', 'Clip', MUSTARD),
        color('ink', 'Words', CREAM),
    ],
    look={'tilt': 62, 'turn': -14},
)
def text_tie_clip(p):
    l, h = p.long, p.high
    # From above: the front bar, a bow at one end, the back bar that presses against it.
    bow = union(stroke([(0, 0), (l, 0)], 2.4), stroke(np.vstack([arc(2.2, -90, -270, 16) * (1, -1) + (0, 2.2), [(l * 0.5, 3.6), (l * 0.8, 2.9), (l * 0.94, 4.6)]]), 1.8))
    body = cake([(bow, 0, h, 'Clip', {'top': 0.5, 'foot': 0.3})], {'Clip': p.clip})
    word = text(p.text, h * 0.62, 'montserrat', fit=(l * 0.82, h * 0.66))
    sign = stand(cake([(word, 0, 0.9, 'Words')], {'Words': p.ink}), l * 0.5, -1, h / 2)
    out = body + sign
    silk = cake([(polygon([(-31, 34), (31, 34), (36, -30), (0, -58), (-36, -30)]), 0, 3, 'Tie', {'top': 1.2}), *[(inter(polygon([(-60, y), (60, y + 60), (60, y + 66), (-60, y + 6)]), polygon([(-30, 33), (30, 33), (35, -29), (0, -56), (-35, -29)])), 2.6, 3.3, 'Stripes') for y in range(-170, 60, 26)]], {'Tie': NIGHT, 'Stripes': RED})
    on = [b.turned('x', -90).moved(-l / 2, h / 2 - 4, 4.4) for b in out]
    return out, silk + on
