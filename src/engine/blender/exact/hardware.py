"""Things that are bought: screws, nuts, inserts, bearings, magnets. They are shown as they are, or as the hole that
they need.

Sizes are those of the common metric standards.
"""

import numpy as np
from kit.fits import MAGNET_SIZES
from kit.outline import circle, ngon
from kit.solid import lathe, slab
from kit.work import diff
from wire import Refused

STEEL, BRASS = '#b4b8bd', '#c9a24b'
# thread: (clearance hole, head diameter, head height, nut across flats, nut height, washer, insert hole, insert
# length)
METRIC = {
    'M2': (2.4, 3.8, 2.0, 4.0, 1.6, 5, 3.2, 4),
    'M2.5': (2.9, 4.5, 2.5, 5.0, 2.0, 6, 3.6, 5),
    'M3': (3.4, 5.5, 3.0, 5.5, 2.4, 7, 4.0, 5.7),
    'M4': (4.5, 7.0, 4.0, 7.0, 3.2, 9, 5.6, 8.1),
    'M5': (5.5, 8.5, 5.0, 8.0, 4.0, 10, 6.4, 9.5),
    'M6': (6.6, 10.0, 6.0, 10.0, 5.0, 12, 8.0, 12.7),
    'M8': (9.0, 13.0, 8.0, 13.0, 6.5, 16, 9.7, 12.7),
}
LENGTHS = {'M2': (6, 10), 'M2.5': (6, 10), 'M3': (6, 8, 10, 12, 16, 20, 30), 'M4': (8, 10, 12, 16, 20, 30),
           'M5': (10, 16, 20, 30, 40), 'M6': (12, 16, 20, 30, 40, 50), 'M8': (16, 20, 30, 40, 50)}  # fmt: skip
BEARINGS = {
    '623': (3, 10, 4),
    '625': (5, 16, 5),
    '608': (8, 22, 7),
    '6001': (12, 28, 8),
    '6202': (15, 35, 11),
}

WORDS = {
    'screw': ('Screw', [f'{m}x{l}' for m in METRIC for l in LENGTHS[m]]),
    'nut': ('Nut', list(METRIC)),
    'washer': ('Washer', list(METRIC)),
    'insert': ('Melt-in insert', list(METRIC)),
    'bearing': ('Ball bearing', list(BEARINGS)),
    'magnet': ('Magnet', list(MAGNET_SIZES)),
}


def rows():
    return [{'id': id, 'name': name, 'sizes': sizes} for id, (name, sizes) in WORDS.items()]


def turned(color, *profile):
    return [lathe('hardware', color, list(profile), 64)]


def build(id, size, hole):
    """Returns the hardware's name and bodies. It points down from a surface at z = 0, with a screw's head above the
    surface."""
    if id not in WORDS or size not in WORDS[id][1]:
        raise Refused("That hardware isn't there anymore.")
    name = f'{WORDS[id][0]} {size.replace("x", " × ")}'
    if id == 'magnet':
        wide, deep = MAGNET_SIZES[size]
        more = 0.25 if hole else 0
        return name, turned(
            STEEL,
            (0, -deep - more),
            (wide / 2 + more / 2, -deep - more),
            (wide / 2 + more / 2, more),
            (0, more),
        )
    if id == 'bearing':
        bore, wide, deep = BEARINGS[size]
        if hole:
            return name, turned(STEEL, (0, -deep), (wide / 2 + 0.08, -deep), (wide / 2 + 0.08, 0.2), (0, 0.2))
        a, b = bore / 2, wide / 2
        mid = (a + b) / 2
        groove = [(mid + 1, -0.4), (mid - 1, -0.4)]
        return name, turned(
            STEEL, (a, -deep), (b, -deep), (b, 0), (mid + 1, 0), *groove, (mid - 1, 0), (a, 0)
        )
    m = size.split('x')[0]
    clear, head, tall, flats, thick, washer, insert, long = METRIC[m]
    d = float(m[1:])
    if id == 'screw':
        long = float(size.split('x')[1])
        if hole:
            # Leave room above the head, up to the surface.
            c, h = clear / 2, head / 2 + 0.3
            return name, turned(
                STEEL, (0, -long - 0.5), (c, -long - 0.5), (c, 0), (h, 0), (h, tall + 0.3), (0, tall + 0.3)
            )
        socket = d * 0.45
        return name, turned(
            STEEL,
            (0, -long),
            (d / 2 - 0.3, -long),
            (d / 2, -long + 0.3),
            (d / 2, 0),
            (head / 2, 0),
            (head / 2, tall - 0.3),
            (head / 2 - 0.3, tall),
            (socket, tall),
            (socket, tall / 2),
            (0, tall / 2),
        )
    if id == 'nut':
        r = (flats + (0.3 if hole else 0)) / 2 / np.cos(np.pi / 6)
        region = ngon(6, r) if hole else diff(ngon(6, r), circle(d / 2))
        return name, [slab('hardware', STEEL, region, -thick - (0.2 if hole else 0), 0.2 if hole else 0)]
    if id == 'washer':
        region = circle(washer / 2 + 0.2) if hole else diff(circle(washer / 2), circle(clear / 2))
        return name, [slab('hardware', STEEL, region, -d * 0.18 - 0.2, 0.2 if hole else 0)]
    if hole:
        return name, turned(BRASS, (0, -long - 1), (insert / 2, -long - 1), (insert / 2, 0.2), (0, 0.2))
    r = insert / 2 + 0.25
    ribs = [(r - (0.25 if i % 2 else 0), -long + long * i / 8) for i in range(9)]
    return name, turned(BRASS, (d / 2, -long), *ribs, (d / 2, 0))
