"""Counters for points, lives, rounds and spells."""

import numpy as np
from kit.cake import cake, sunk
from kit.colors import BROWN, CREAM, GREEN, MOSS, NIGHT, RED, TEAL
from kit.minis import based, hood, person, sword
from kit.outline import circle, ngon, polygon, rect, stroke, wave
from kit.outlines import emblem, shape
from kit.place import moved, turned
from kit.solid import ball, lathe
from kit.text import around, text
from kit.work import both, box, diff, inter, mirror, move, offset, soften, spin, union

from .registry import part
from .settings import color, number, select
from .settings import text as words


def number_wheel(r, numbers, far, high, name, tint, ink, bore=4.3, thick=3.0, start=90):
    """A knurled disc with numbers. Each number is upright when it reaches the angle `start`."""
    n = len(numbers)
    signs = [
        q
        for i, c in enumerate(numbers)
        for q in spin(
            move(text(str(c), high, 'montserrat', fit=(2 * np.pi * far / n * 0.86, high), thick=0.2), 0, far),
            -360 * i / n,
        )
    ]
    signs = spin(signs, start - 90)
    if start != 90:
        signs = [
            q
            for i, c in enumerate(numbers)
            for q in spin(
                move(
                    text(str(c), high, 'montserrat', thick=0.2),
                    far * np.cos(np.radians(start)),
                    far * np.sin(np.radians(start)),
                ),
                -360 * i / n,
            )
        ]
    grip = soften(wave(r, max(24, int(r * 1.2)), 1.6), 0.4, 0)
    return cake(
        [
            (grip, 0, thick, name, {'foot': 0.3, 'top': 0.4}),
            (signs, thick, thick + 0.5, 'Numbers'),
            (circle(bore), -1, 99, None),
        ],
        {name: tint, 'Numbers': ink},
    )


def cap(name, tint, length, r=7.0):
    """A cap with a pin. The pin goes into the hole of an axle and keeps a wheel on it."""
    return lathe(
        name, tint, [(0, 0), (r, 0), (r, 1.8), (2.0, 1.8), (2.0, 1.8 + length), (0, 1.8 + length)], 36
    )


@part(
    id='score_tracker_dial',
    name='Score dial',
    cat='gaming',
    sub='Cards and counters',
    blurb='One hand, all points from zero up. Give every player a color of their own.',
    note='Put a drop of glue on the end of the pin; the hand turns around it.',
    settings=[
        number('top', 'Highest number', 20, 10, 30),
        number('wide', 'Width', 90, 70, 130, 2, 'mm'),
        select(
            'icon', 'Emblem', 'star', {'star': 'Star', 'heart': 'Heart', 'crown': 'Crown', 'skull': 'Skull'}
        ),
        color('dial', 'Dial', TEAL),
        color('hand', 'Hand', RED),
        color('ink', 'Numbers', CREAM),
    ],
    look={'tilt': 56, 'turn': 12},
    thin=0.06,
)
def score_tracker_dial(p):
    r, n = p.wide / 2, p.top + 1
    high = min(7.5, 2 * np.pi * r * 0.8 / n * 0.5)
    signs = [
        q
        for i in range(n)
        for q in spin(move(text(str(i), high, 'montserrat', thick=0.2), 0, r * 0.82), -360 * i / n)
    ]
    dots = [q for i in range(n) for q in spin(move(circle(0.9, 12), 0, r * 0.67), -360 * i / n)]
    art = emblem(p.icon, r * 0.5)
    dial = cake(
        [
            (wave(r + 1, 24, 2.4), 0, 4, 'Dial', {'top': 1, 'foot': 0.4}),
            (union(signs, dots), 4, 4.7, 'Numbers'),
            (circle(5), 4, 8.4, 'Dial'),
            (circle(2.2), 1.4, 99, None),
        ],
        {'Dial': p.dial, 'Numbers': p.ink},
    )
    form = union(circle(r * 0.42), polygon([(-r * 0.16, r * 0.3), (0, r * 0.65), (r * 0.16, r * 0.3)]))
    plain = cake(
        [(soften(form, 0.6, 2), 0, 3, 'Hand', {'top': 0.8, 'foot': 0.3}), (circle(5.3), -1, 99, None)],
        {'Hand': p.hand},
    )
    knob = cake(
        [
            (circle(r * 0.36), 0, 1.8, 'Hand'),
            *sunk(mirror(art), 'Numbers'),
            (circle(2.05), 1.8, 6.6, 'Hand'),
        ],
        {'Hand': p.hand, 'Numbers': p.ink},
    )
    show = (
        dial + moved(turned(plain, 'z', -360 * 7 / n), 0, 0, 4.5) + moved(turned(knob, 'y', 180), 0, 0, 10.3)
    )
    return dial + moved(plain, r * 1.6) + moved(knob, r * 1.6, -r * 0.86), show


@part(
    id='life_counter_spinner',
    name='Life counter',
    cat='gaming',
    sub='Cards and counters',
    blurb='Two wheels, tens and ones, turned with the thumb from the side. Lives never get lost under a card again.',
    note='Put a drop of glue on the ends of the pins; the wheels turn around them.',
    settings=[
        words('name', 'Name', 'LIFE', 10),
        select(
            'icon', 'Emblem', 'heart', {'heart': 'Heart', 'skull': 'Skull', 'flame': 'Flame', 'star': 'Star'}
        ),
        number('wide', 'Width', 96, 84, 130, 2, 'mm'),
        color('case', 'Case', NIGHT),
        color('wheel', 'Wheels', CREAM),
        color('ink', 'Numbers and emblem', RED),
    ],
    look={'tilt': 54, 'turn': 12},
    thin=0.06,
)
def life_counter_spinner(p):
    k = p.wide / 96
    r = 25.5 * k
    high = 64 * k
    # The wheels stick out at both sides of the case, so that a thumb reaches them.
    x = 27 * k
    form = rect(96 * k, high, 9 * k)
    axles = both(move(circle(4), x, 0))
    bores = both(move(circle(2.2), x, 0))
    # The numbers are so far from the axle that only one of them shows in the window.
    far = r * 0.68
    wheel = lambda start: number_wheel(
        r, range(10), far, 8 * k, 'Wheels', p.wheel, p.ink, thick=3, start=start
    )
    left, right = wheel(0), wheel(180)
    windows = union(*[move(rect(11 * k, 10 * k, 2), s * (x - far), 0) for s in (-1, 1)])
    art = move(emblem(p.icon, 13 * k), 0, 20 * k)
    label = move(text(p.name, 7 * k, 'luckiest-guy', fit=(60 * k, 8 * k)), 0, -21 * k)
    thumb = both(move(circle(17 * k), 57 * k, 0))
    front = cake(
        [
            (diff(form, thumb), 0, 2.4, 'Case', {'top': 0.8}),
            (diff(offset(windows, 1.6), windows), 2.4, 3.2, 'Numbers', {'top': 0.3}),
            (union(art, label), 2.4, 3.2, 'Numbers'),
            (windows, -1, 99, None),
            (bores, -1, 99, None),
        ],
        {'Case': p.case, 'Numbers': p.ink},
    )
    spacer = [q for x_ in (-1, 1) for y in (-1, 1) for q in move(circle(3.2), x_ * 42 * k, y * 27.6 * k)]
    back = cake(
        [
            (diff(form, thumb), 0, 2.6, 'Case', {'foot': 0.6}),
            (axles, 2.6, 6.8, 'Case'),
            (spacer, 2.6, 7.2, 'Case'),
            (bores, 1.2, 99, None),
        ],
        {'Case': p.case},
    )
    pins = [cap('Numbers', p.ink, 7.4, 5).moved(s * 9, 0, 0) for s in (-1, 1)]
    turn = lambda w, i: turned(w, 'z', 36 * i)
    show = back + moved(turn(left, 2), -x, 0, 3) + moved(turn(right, 0), x, 0, 3) + moved(front, 0, 0, 7.2)
    show += [cap('Numbers', p.ink, 7.4, 5).turned('x', 180).moved(s * x, 0, 11.4) for s in (-1, 1)]
    return back + moved(front, 0, high + 6) + moved(left, -x - 2, -high - 2) + moved(
        right, x + 2, -high - 2
    ) + moved(pins, 0, -high * 1.6), show


@part(
    id='dice_score_wheel', name='Big die score wheel', cat='gaming', sub='Cards and counters',
    blurb='It looks like a twenty-sided die. Turn the wheel behind it and the number on its face changes.',
    note='Put a drop of glue on the end of the pin and on the three posts; the wheel turns around the pin.',
    settings=[
        number('wide', 'Width', 80, 60, 120, 2, 'mm'),
        number('top', 'Highest number', 20, 10, 24),
        color('die', 'Die', RED),
        color('lines', 'Edges', CREAM),
        color('wheel', 'Wheel', NIGHT),
    ],
    look={'tilt': 56, 'turn': -10},
)  # fmt: skip
def dice_score_wheel(p):
    r = p.wide / 2
    hexa = soften(ngon(6, r, flat=False), 1.5, 0)
    a = [(r * np.cos(np.radians(t)), r * np.sin(np.radians(t))) for t in range(30, 390, 60)]
    tri = [(0.0, r * 0.6), (-r * 0.52, -r * 0.3), (r * 0.52, -r * 0.3)]
    pairs = [
        (tri[0], tri[1]),
        (tri[1], tri[2]),
        (tri[2], tri[0]),
        (tri[0], a[1]),
        (tri[0], a[0]),
        (tri[0], a[2]),
        (tri[1], a[2]),
        (tri[1], a[3]),
        (tri[1], a[4]),
        (tri[2], a[4]),
        (tri[2], a[5]),
        (tri[2], a[0]),
    ]
    edges = inter(union(*[stroke([u, v], 1.7) for u, v in pairs]), offset(hexa, -0.4))
    far, n = r * 0.64, p.top + 1
    window = move(rect(r * 0.24, r * 0.22, 1.5), 0, r * 0.06)
    # The wheel turns around a point below the window, so that its numbers pass behind the window.
    centre = (0, r * 0.06 - far)
    wheel_r = r * 0.8
    wheel = number_wheel(wheel_r, range(n), far, r * 0.17, 'Wheel', p.wheel, p.lines, thick=2.6)
    bore = move(circle(2.2), *centre)
    face = cake(
        [
            (diff(hexa, window), 0, 3, 'Die', {'top': 0.6}),
            (diff(edges, offset(window, 1)), 3, 3.8, 'Edges', {'top': 0.3}),
            (bore, -1, 99, None),
        ],
        {'Die': p.die, 'Edges': p.lines},
    )
    spacer = [
        q
        for t in (30, 90, 150)
        for q in move(circle(3), r * 0.84 * np.cos(np.radians(t)), r * 0.84 * np.sin(np.radians(t)))
    ]
    back = cake(
        [
            (hexa, 0, 2.4, 'Die', {'foot': 0.5}),
            (move(circle(4), *centre), 2.4, 6, 'Die'),
            (spacer, 2.4, 6.2, 'Die'),
            (bore, 1, 99, None),
        ],
        {'Die': p.die},
    )
    pin = cap('Edges', p.lines, 6.8, 4.4)
    show = (
        back
        + moved(turned(wheel, 'z', 360 * p.top / n), *centre, 3)
        + moved(face, 0, 0, 6.2)
        + [pin.turned('x', 180).moved(*centre, 11)]
    )
    return back + moved(face, 2 * r + 2) + moved(wheel, 0, -2 * r - 4) + [pin.moved(r * 1.3, -r * 1.6)], show


@part(
    id='round_tracker_bar',
    name='Round tracker',
    cat='gaming',
    sub='Cards and counters',
    blurb='A path of numbered stones and a little crown that moves on. Everybody sees when the last round begins.',
    settings=[
        number('rounds', 'Rounds', 10, 4, 14),
        number('long', 'Length', 180, 120, 250, 5, 'mm'),
        words('last', 'Word on the last stone', 'END', 5),
        color('bar', 'Path', MOSS),
        color('stones', 'Stones', CREAM),
        color('crown', 'Marker and last stone', RED),
    ],
    look={'tilt': 50, 'turn': 12},
)
def round_tracker_bar(p):
    n = p.rounds
    upper = -(-n // 2)
    gap = p.long / (upper + 0.3)
    r = min(gap * 0.42, 19)
    # The path of stones goes to the right in the upper row and comes back in the lower one.
    places = [((i - (upper - 1) / 2) * gap, r * 1.35 + (i % 2) * r * 0.3) for i in range(upper)]
    places += [
        ((upper - 1 - i - (upper - 1) / 2) * gap, -r * 1.35 - (i % 2) * r * 0.3) for i in range(n - upper)
    ]
    path = soften(union(*[move(circle(r + 4.5), *q) for q in places], stroke(places, r * 1.7)), 0, 6)
    stones = [q for at in places[:-1] for q in move(circle(r), *at)]
    signs = [
        q
        for i, at in enumerate(places[:-1])
        for q in move(text(str(i + 1), r * 0.86, 'luckiest-guy', fit=(r * 1.3, r), thick=0.2), *at)
    ]
    end = move(
        text(p.last or str(n), r * 0.7, 'luckiest-guy', fit=(r * 1.6, r * 0.8), thick=0.2), *places[-1]
    )
    bar = cake(
        [
            (path, 0, 4, 'Path', {'top': 1.4, 'foot': 0.4}),
            (stones, 3, 5, 'Stones', {'top': 0.6}),
            (move(circle(r), *places[-1]), 3, 5, 'Marker', {'top': 0.6}),
            (signs, 4.4, 5.6, 'Path'),
            (end, 4.4, 5.6, 'Stones'),
        ],
        {'Path': p.bar, 'Stones': p.stones, 'Marker': p.crown},
    )
    # The crown is open in the middle, so that the number stays readable.
    c = r * 0.9
    crown = lathe('Marker', p.crown, [(c - 2, 0), (c, 0), (c + 1.4, 8), (c - 0.4, 8)], 80, fine=2)
    crown = crown.mapped(
        lambda q: np.column_stack(
            [
                q[:, 0],
                q[:, 1],
                np.where(
                    q[:, 2] > 3.9,
                    4
                    + (q[:, 2] - 4)
                    * (0.25 + 1.0 * np.abs(1 - ((np.arctan2(q[:, 1], q[:, 0]) / (2 * np.pi) * 5) % 1) * 2)),
                    q[:, 2],
                ),
            ]
        )
    )
    pearls = [
        ball('Stones', p.stones, ((c + 0.6) * np.cos(a), (c + 0.6) * np.sin(a), 9.4), 1.6, 12)
        for a in np.arange(5) * 2 * np.pi / 5
    ]
    at = places[min(2, n - 2)]
    return bar + moved([crown, *pearls], 0, box(path)[1] - c - 6), bar + moved([crown, *pearls], *at, 5)


@part(
    id='spell_slot_tracker',
    name='Spell slot tracker',
    cat='gaming',
    sub='Cards and counters',
    blurb='An open spellbook with a hole for each slot. Cast a spell, pull a gem; rest, and put them all back.',
    settings=[
        number('levels', 'Spell levels', 9, 3, 9),
        words('name', 'Name', 'SPELLS', 12),
        number('wide', 'Width', 150, 120, 200, 5, 'mm'),
        color('cover', 'Cover', BROWN),
        color('pages', 'Pages', CREAM),
        color('gems', 'Gems', '#7a4fc0'),
    ],
    look={'tilt': 48, 'turn': 12},
)
def spell_slot_tracker(p):
    k = p.wide / 150
    counts = (4, 3, 3, 3, 3, 2, 2, 1, 1)[: p.levels]
    w, h = 150 * k, 104 * k
    cover = soften(union(rect(w, h), []), 5 * k, 0)
    page = [move(rect(w / 2 - 6 * k, h - 9 * k, 2), s * (w / 4 - 1.2 * k), 0) for s in (-1, 1)]
    holes, signs, gems = [], [], []
    left = -(-len(counts) // 2)
    for i, c in enumerate(counts):
        side = -1 if i < left else 1
        j = i if i < left else i - left
        y = h / 2 - (24 + j * 16.5) * k
        x0 = side * w / 4 - 26 * k
        signs += move(text(str(i + 1), 8 * k, 'luckiest-guy', thick=0.2), x0, y)
        for m in range(c):
            at = (x0 + (14 + m * 12.4) * k, y)
            holes += move(circle(2.7), *at)
            gems.append(at)
    head = h / 2 - 11 * k
    title = move(text(p.name, 9 * k, 'luckiest-guy', fit=(60 * k, 9 * k)), -w / 4, head)
    stars = ((w / 4, head, 10), (w / 4 - 13 * k, head, 6), (w / 4 + 13 * k, head, 6))
    art = union(*[move(emblem('star', a * k), x, y) for x, y, a in stars])
    if len(counts) - left < 5:
        art = union(art, move(emblem('witch_hat', 20 * k), w / 4 + 12 * k, -h / 2 + 17 * k))
    z = 8.0
    body = cake(
        [
            (cover, 0, 3, 'Cover', {'top': 0.8, 'foot': 0.4}),
            *[(q, 3, z, 'Pages', {'top': 0.5}) for q in page],
            (union(signs, title, art), z - 0.5, z + 0.4, 'Cover'),
            (holes, 3, 99, None),
        ],
        {'Cover': p.cover, 'Pages': p.pages},
    )
    gem = lathe('Gems', p.gems, [(0, 0), (2.45, 0), (2.45, 4.4), (4.6, 5.4), (5, 7), (2.8, 9.6), (0, 9.6)], 8)
    # The gems print upside down, standing on their flat tops.
    flat = [
        gem.turned('x', 180).moved((i % 12 - 5.5) * 12, -h / 2 - 10 - (i // 12) * 12, 9.6)
        for i in range(len(gems))
    ]
    show = [gem.moved(x, y, 3.4) for i, (x, y) in enumerate(gems) if i not in (3, 9, 10)] + [
        gem.turned('x', 180).moved(w * 0.32 + i * 13, -h / 2 - 9, 9.6) for i in range(2)
    ]
    return body + flat, body + show


@part(
    id='condition_ring_markers', name='Condition rings', cat='gaming', sub='Cards and counters',
    blurb='Drop a ring over a mini and everybody sees that it is poisoned, stunned or on fire.',
    settings=[
        number('base', 'Mini\'s base', 25, 20, 50, 1, 'mm'),
        words('own', 'A word of your own', 'CURSED', 12),
        color('one', 'Poisoned, blessed', GREEN),
        color('two', 'Burning, own word', RED),
        color('three', 'Stunned, frozen', TEAL),
        color('ink', 'Words', CREAM),
    ],
    look={'tilt': 34, 'turn': 0},
    thin=0.07,
)  # fmt: skip
def condition_ring_markers(p):
    inner, wide = p.base / 2 + 0.8, max(7.4, p.base * 0.28)
    out, rings = [], []
    # The rings with flames are the widest, so they decide the spacing.
    step = 2 * (inner + wide * 1.625 + 1.6) + 3
    for i, (word, name) in enumerate(
        (('POISONED', 0), ('BURNING', 1), ('FROZEN', 2), ('BLESSED', 0), (p.own.upper(), 1), ('STUNNED', 2))
    ):
        tint = (p.one, p.two, p.three)[name]
        far = inner + wide
        edge = [
            wave(far + 0.6, 12, 2.4),
            union(
                circle(far),
                *[spin(move(shape('flame', wide * 1.25), 0, far + 1.6), a) for a in range(0, 360, 36)],
            ),
            union(
                circle(far),
                *[
                    spin(polygon([(-3.4, far - 1), (0, far + 4.6), (3.4, far - 1)]), a)
                    for a in range(0, 360, 24)
                ],
            ),
        ][name]
        plate = soften(diff(edge, circle(inner)), 0.3, 0.5)
        high = min(wide * 0.64, 6)
        sign = around(word, inner + wide * 0.2, high, 'bebas')
        low = around(word, inner + wide * 0.2 + high, high, 'bebas', bottom=True)
        label = (union(sign, low) if len(word) < 9 else sign) if word.strip() else []
        one = cake(
            [(plate, 0, 3, f'Ring {name + 1}', {'top': 0.5, 'foot': 0.3}), (label, 3, 3.6, 'Words')],
            {f'Ring {name + 1}': tint, 'Words': p.ink},
        )
        out += moved(one, (i % 3 - 1) * step, (0.5 - i // 3) * step)
        rings.append(one)

    def worn():
        show = []
        for one, x, y, coat, hat in (
            (rings[0], -0.52, 0.1, '#7a5a9a', '#5a3f78'),
            (rings[1], 0.5, 0.16, '#8b93a3', '#6d7280'),
            (rings[2], 0, -0.72, '#b8793f', '#6b4229'),
        ):
            mini = person(top=coat, legs=hat) + hood(hat) + sword((8.4, -5, 13.5), blade='#c3c8d0')
            show += moved(one + based(mini, 1.45 * p.base, r=12.5, drawn=36), x * step, y * step)
        return show

    return out, worn
