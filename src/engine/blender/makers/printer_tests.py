"""Makes calibration tests. Each test is a separate file, and a text explains how to read them."""

import os

import numpy as np
from kit.body import extent
from kit.cake import cake
from kit.outline import circle, polygon, rect
from kit.place import moved, row, stand, turned
from kit.solid import lathe
from kit.text import text
from kit.work import diff, move, offset, ring, union
from scene import parts
from wire import Refused

from .shared import pieces
from .shared.answer import form_values, file_entry, model, parted

TINT = '#4f86c6'


def run(params, out, say):
    p = form_values(params)
    chosen = [key for key in TESTS if getattr(p, 't_' + key)]
    if not chosen:
        raise Refused('Turn on at least one test.')
    say('Building the tests')
    sets, notes = [], []
    for key in chosen:
        name, make, note = TESTS[key]
        sets.append([b.named(name) for b in make(p)])
        notes.append((name, note))
    bodies = laid_out(sets)
    made = parted(bodies)
    files = pieces.files(made, out, 'tests', 'All tests in one file')
    for part in made:
        parts.remove(part)
    path = os.path.join(out, 'how to read the tests.txt')
    with open(path, 'w', encoding='utf-8', newline='\r\n') as file:
        file.write('\n\n'.join(f'{name.upper()}\n{note}' for name, note in notes) + '\n')
    files.append(file_entry(path, 'How to read the tests'))
    text_ = f'{len(sets)} {"test" if len(sets) == 1 else "tests"}, each its own file. The notes say how to read them.'
    return model(
        out,
        bodies,
        'Printer tests',
        text_,
        say,
        files=files,
        look='tools',
        colored=False,
        size=False,
        shot={'view': (18, 30)},
    )


def laid_out(sets):
    """Arranges the tests in rows that are about as long as the longest test."""
    wide = [float((extent(bodies)[1] - extent(bodies)[0])[0]) for bodies in sets]
    rows, free = [], 0.0
    for i in np.argsort(wide)[::-1]:
        if wide[i] > free:
            rows.append([])
            free = max(wide) + 20
        rows[-1].append(sets[i])
        free -= wide[i] + 10
    out, y = [], 0.0
    for some in rows:
        line = row(some, 10)
        low, high = extent(line)
        out += moved(line, 0, y - low[1])
        y += high[1] - low[1] + 12
    return out


def temperature(p):
    """A tower of blocks. Each has a window to bridge, an overhang and its temperature on the front."""
    step = p.temp_step if p.temp_end > p.temp_start else -p.temp_step
    count = int(abs(p.temp_end - p.temp_start) / p.temp_step + 1e-6) + 1
    high = min(10.0, 245 / count)
    if high < 7:
        raise Refused(f'That would be a tower of {count} blocks. Use bigger steps or a smaller range.')
    layers = [(rect(52, 34, 5), 0, 1.2, 'T')]
    base = cake(layers, {'T': TINT})
    wide = 32
    front, words = [], []
    for i in range(count):
        z = 1 + i * high
        block = polygon(
            [
                (-wide / 2, z),
                (wide / 2 - high * 0.55, z),
                (wide / 2, z + high * 0.55),
                (wide / 2, z + high - 0.6),
                (wide / 2 - 0.6, z + high),
                (-wide / 2, z + high),
            ]
        )
        window = move(rect(9, high * 0.5, 0.3), 7, z + high * 0.52)
        front.append(diff(block, window))
        number = text(f'{p.temp_start + i * step:.0f}', high * 0.52, 'bebas')
        words.append(move(number, -7.5, z + high * 0.5))
    tower = cake([(union(*front), 0, 9, 'T'), (union(*words), 9, 9.7, 'T')], {'T': TINT})
    return [*base, *stand(tower, 0, 4.5)]


def flow(_):
    box = rect(30, 30)
    return cake([(box, 0, 0.8, 'T'), (ring(box, 0.8), 0.8, 18, 'T')], {'T': TINT})


def fit(_):
    """Five holes for one peg. They are 0.1 to 0.5 mm wider than the peg."""
    plays = (0.1, 0.2, 0.3, 0.4, 0.5)
    layers = [(rect(86, 24, 3), 0, 6, 'T', {'foot': 0.4, 'top': 0.5})]
    for i, play in enumerate(plays):
        x = (i - 2) * 16.5
        layers += [
            (move(circle(5 + play / 2), x, 3), -1, 7, None),
            (move(circle(5.6 + play / 2), x, 3), 5.5, 7, None),
        ]
        layers.append((move(text(f'{play:.1f}', 3.6), x, -7), 5.4, 7, None))
    peg = lathe('T', TINT, [(0, 0), (7, 0), (7, 3), (5, 4), (5, 15), (4.4, 15.6), (0, 15.6)], 64)
    return [*cake(layers, {'T': TINT}), peg.moved(0, -24)]


def bridge(_):
    """Bridges of 10 to 50 mm between pillars, each with its length on top. The test is short enough for the
    smallest printers."""
    spans, wall = (10, 20, 30, 40, 50), 4
    long = sum(spans) + wall * (len(spans) + 1)
    region = rect(long, 14)
    x = -long / 2 + wall
    holes = []
    words = []
    for s in spans:
        holes.append(move(rect(s, 10), x + s / 2, -3.5))
        words.append((x + s / 2, s))
        x += s + wall
    arch = stand(cake([(diff(region, *holes), 0, 8, 'T')], {'T': TINT}), 0, 4, 7)
    marks = cake([(move(text(str(s), 4, 'bebas'), x, 0), 13.9, 14.6, 'T') for x, s in words], {'T': TINT})
    # Without a common base, the narrow pillars would come off the print bed.
    foot = cake([(rect(long + 2, 16, 3), 0, 0.8, 'T')], {'T': TINT})
    return [*foot, *moved([*arch, *marks], 0, 0, 0.6)]


def overhang(_):
    """Arms that lean out further and further, from 30 to 70 degrees."""
    out = cake([(move(rect(71, 36, 3), 0, -8), 0, 0.8, 'T')], {'T': TINT})
    for i, angle in enumerate((30, 40, 50, 60, 70)):
        lean = np.radians(angle)
        reach = np.array([np.sin(lean), np.cos(lean)]) * 22
        side = union(
            polygon([(0, 0), (9, 0), (9, 24), (0, 24)]),
            polygon([(8, 3), tuple(np.add((8, 3), reach)), tuple(np.add((8, 7), reach)), (8, 12)]),
        )
        arm = cake([(side, 0, 13, 'T')], {'T': TINT})
        # Turns the profile upright, with the arm towards the front.
        arm = moved(turned(turned(arm, 'x', 90), 'z', -90), -26 + i * 13 - 6.5)
        number = stand(cake([(text(str(angle), 5, 'bebas'), 0, 0.8, 'T')], {'T': TINT}))
        number = moved(turned(number, 'z', 180), -26 + i * 13 + 0.0, 0, 16)
        low = min(b.points[:, 0].min() for b in arm)
        arm = moved(arm, -32.5 + i * 13 - low)
        out += [*arm, *number]
    return out


def strings(_):
    base = union(rect(64, 12, 6))
    cones = [
        lathe('T', TINT, [(0, 0), (5, 0), (5, 2), (2.4, 45), (0, 45)], 40).moved(x) for x in (-25, 0, 25)
    ]
    return [*cake([(offset(base, 0), 0, 1.2, 'T')], {'T': TINT}), *cones]


TESTS = {
    'temp': (
        'Temperature tower',
        temperature,
        "Set the numbers as the nozzle temperature of each block: in the slicer's preview, right-click "
        'the layer slider where a block begins and change the temperature. Keep the temperature of the '
        'block with clean edges, a straight window and no strings.',
    ),
    'flow': (
        'Flow test',
        flow,
        'Measure the walls with a caliper: they should be 0.8 mm. Multiply your flow by 0.8 and divide it by what you measured.',
    ),
    'fit': (
        'Fit test',
        fit,
        "Push the peg into the holes. The first that goes in with light pressure is your printer's play "
        'for parts that fit; one step more lets them move.',
    ),
    'bridge': (
        'Bridge test',
        bridge,
        'The longest span without sagging threads is what you can print without supports. More cooling and slower bridges make it longer.',
    ),
    'overhang': (
        'Overhang test',
        overhang,
        'Look at the arms from below: the last clean one tells how far parts may lean out without supports. Bambu Studio, '
        'OrcaSlicer and PrusaSlicer count the other way round: type 90 less its number as the threshold angle for supports '
        '(30 for the arm with 60). Cura takes the number itself.',
    ),
    'retract': (
        'Stringing test',
        strings,
        'Hairs between the cones? Raise the retraction by 0.2 mm (direct drive) or 1 mm (Bowden), or print 5 °C cooler, and try again.',
    ),
}
