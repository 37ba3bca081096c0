"""Reads the outlines and spacing of the TrueType fonts. Designs use text.py."""

import struct
from functools import lru_cache
from pathlib import Path

import numpy as np

FOLDER = Path(__file__).parent.parent / 'fonts'
FONTS = {
    'montserrat': ('Bold modern', 'Montserrat-ExtraBold.ttf'),
    'bebas': ('Tall bold', 'BebasNeue.ttf'),
    'roboto-slab': ('Classic slab', 'RobotoSlab-Bold.ttf'),
    'pacifico': ('Friendly script', 'Pacifico.ttf'),
    'lobster': ('Retro script', 'Lobster.ttf'),
    'great-vibes': ('Elegant script', 'GreatVibes.ttf'),
    'luckiest-guy': ('Fun cartoon', 'LuckiestGuy.ttf'),
    'permanent-marker': ('Marker', 'PermanentMarker.ttf'),
}
CURVE = np.linspace(0, 1, 6)[1:, None]


class Font:
    def __init__(self, path):
        self.data = d = path.read_bytes()
        self.tables = {}
        for i in range(self.u16(4)):
            tag, _, start, _ = struct.unpack_from('>4sIII', d, 12 + 16 * i)
            self.tables[tag.decode()] = start
        head, hhea = self.tables['head'], self.tables['hhea']
        self.em = self.u16(head + 18)
        self.long_loca = self.u16(head + 50)
        self.metrics = self.u16(hhea + 34)
        self.ascent, self.descent = self.s16(hhea + 4), self.s16(hhea + 6)
        self.chars = self.read_cmap()
        self.pairs = [*self.pair_tables()]
        self.kern = lru_cache(None)(self.read_kern)
        self.outline = lru_cache(None)(self.read_outline)
        self.capital = max(line[:, 1].max() for line in self.outline(self.chars[ord('H')]))

    def u16(self, at):
        return struct.unpack_from('>H', self.data, at)[0]

    def s16(self, at):
        return struct.unpack_from('>h', self.data, at)[0]

    def u32(self, at):
        return struct.unpack_from('>I', self.data, at)[0]

    def words(self, at, n, kind='H'):
        return struct.unpack_from(f'>{n}{kind}', self.data, at)

    def read_cmap(self):
        base = self.tables['cmap']
        chars = {}
        for i in range(self.u16(base + 2)):
            at = base + self.u32(base + 8 + 8 * i)
            if self.u16(at) == 4:
                n = self.u16(at + 6) // 2
                ends = self.words(at + 14, n)
                starts = self.words(at + 16 + 2 * n, n)
                deltas = self.words(at + 16 + 4 * n, n)
                offsets = self.words(at + 16 + 6 * n, n)
                for k in range(n):
                    for c in range(starts[k], min(ends[k], 0xFFFE) + 1):
                        g = c
                        if offsets[k]:
                            g = self.u16(at + 16 + 6 * n + 2 * k + offsets[k] + 2 * (c - starts[k]))
                            if not g:
                                continue
                        chars.setdefault(c, (g + deltas[k]) & 0xFFFF)
            elif self.u16(at) == 12:
                for k in range(self.u32(at + 12)):
                    a, b, g = self.words(at + 16 + 12 * k, 3, 'I')
                    for c in range(a, b + 1):
                        chars[c] = g + c - a
        return chars

    def advance(self, glyph):
        return self.u16(self.tables['hmtx'] + 4 * min(glyph, self.metrics - 1))

    def read_outline(self, glyph):
        loca, glyf = self.tables['loca'], self.tables['glyf']
        if self.long_loca:
            a, b = self.words(loca + 4 * glyph, 2, 'I')
        else:
            a, b = (2 * v for v in self.words(loca + 2 * glyph, 2))
        if a == b:
            return []
        at = glyf + a
        n = self.s16(at)
        return self.simple(at, n) if n >= 0 else self.composite(at + 10)

    def composite(self, at):
        out = []
        while True:
            flags, glyph = self.words(at, 2)
            at += 4
            x, y = self.words(at, 2, 'h' if flags & 1 else 'b')
            at += 4 if flags & 1 else 2
            m = (1, 0, 0, 1)
            if flags & 8:
                m = (self.s16(at) / 16384, 0, 0, self.s16(at) / 16384)
                at += 2
            elif flags & 0x40:
                m = (self.s16(at) / 16384, 0, 0, self.s16(at + 2) / 16384)
                at += 4
            elif flags & 0x80:
                m = tuple(v / 16384 for v in self.words(at, 4, 'h'))
                at += 8
            turn = np.array(m, float).reshape(2, 2)
            flip = np.linalg.det(turn) < 0
            out += [(line @ turn + (x, y))[:: -1 if flip else 1] for line in self.outline(glyph)]
            if not flags & 0x20:
                return out

    def simple(self, at, n):
        d = self.data
        ends = self.words(at + 10, n)
        count = ends[-1] + 1 if n else 0
        at += 10 + 2 * n
        at += 2 + self.u16(at)
        flags = []
        while len(flags) < count:
            f = d[at]
            at += 1
            flags.append(f)
            if f & 8:
                flags += [f] * d[at]
                at += 1
        xy = []
        for short, same in ((2, 16), (4, 32)):
            value, row = 0, []
            for f in flags:
                if f & short:
                    value += d[at] if f & same else -d[at]
                    at += 1
                elif not f & same:
                    value += self.s16(at)
                    at += 2
                row.append(value)
            xy.append(row)
        points = np.array(xy, float).T
        out, start = [], 0
        for end in ends:
            line = flattened(points[start : end + 1], [f & 1 for f in flags[start : end + 1]])
            if len(line) > 2:
                # Fonts draw outer loops clockwise; regions need them counterclockwise.
                out.append(line[::-1])
            start = end + 1
        return out

    def pair_tables(self):
        """Yields the positions of the font's kerning tables."""
        base = self.tables.get('GPOS')
        if base is None:
            return
        features = base + self.u16(base + 6)
        wanted = set()
        for i in range(self.u16(features)):
            if self.data[features + 2 + 6 * i : features + 6 + 6 * i] == b'kern':
                f = features + self.u16(features + 6 + 6 * i)
                wanted |= set(self.words(f + 4, self.u16(f + 2)))
        lookups = base + self.u16(base + 8)
        for i in sorted(wanted):
            at = lookups + self.u16(lookups + 2 + 2 * i)
            kind = self.u16(at)
            for k in range(self.u16(at + 4)):
                table = at + self.u16(at + 6 + 2 * k)
                if kind == 9 and self.u16(table + 2) == 2:
                    yield table + self.u32(table + 4)
                elif kind == 2:
                    yield table

    def covered(self, at, glyph):
        n = self.u16(at + 2)
        if self.u16(at) == 1:
            row = self.words(at + 4, n)
            return row.index(glyph) if glyph in row else -1
        for i in range(n):
            a, b, first = self.words(at + 4 + 6 * i, 3)
            if a <= glyph <= b:
                return first + glyph - a
        return -1

    def group(self, at, glyph):
        if self.u16(at) == 1:
            first, n = self.words(at + 2, 2)
            return self.u16(at + 6 + 2 * (glyph - first)) if first <= glyph < first + n else 0
        for i in range(self.u16(at + 2)):
            a, b, c = self.words(at + 4 + 6 * i, 3)
            if a <= glyph <= b:
                return c
        return 0

    def read_kern(self, a, b):
        for at in self.pairs:
            i = self.covered(at + self.u16(at + 2), a)
            if i < 0:
                continue
            first, second = self.words(at + 4, 2)
            if not first & 4:
                continue
            before = 2 * bin(first & 3).count('1')
            wide = 2 * (bin(first).count('1') + bin(second).count('1'))
            if self.u16(at) == 1:
                row = at + self.u16(at + 10 + 2 * i)
                for k in range(self.u16(row)):
                    pair = row + 2 + (2 + wide) * k
                    if self.u16(pair) == b:
                        return self.s16(pair + 2 + before)
            else:
                one, two = self.group(at + self.u16(at + 8), a), self.group(at + self.u16(at + 10), b)
                return self.s16(at + 16 + wide * (one * self.u16(at + 14) + two) + before)
        return 0


def flattened(points, on):
    """Replaces the curves of a TrueType loop with short lines."""
    n = len(points)
    if n < 3:
        return points
    full, real = [], []
    for i in range(n):
        full.append(points[i])
        real.append(on[i])
        j = (i + 1) % n
        if not on[i] and not on[j]:
            full.append((points[i] + points[j]) / 2)
            real.append(1)
    first = real.index(1)
    full, real = full[first:] + full[: first + 1], real[first:] + real[: first + 1]
    out, i = [full[0][None]], 0
    while i < len(full) - 1:
        if real[i + 1]:
            out.append(full[i + 1][None])
            i += 1
        else:
            a, b, c = full[i : i + 3]
            out.append((1 - CURVE) ** 2 * a + 2 * CURVE * (1 - CURVE) * b + CURVE**2 * c)
            i += 2
    return np.concatenate(out)[:-1]


@lru_cache(None)
def font(name):
    return Font(FOLDER / FONTS.get(name, FONTS['montserrat'])[1])
