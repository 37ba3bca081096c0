"""Lettering as a region, in any of the fonts. The letters are merged and correctly spaced.

word = text(p.name, 12, p.font, fit=(70, 16))     # capitals 12 mm high, but never wider than 70
plate = offset(word, 3)                           # a plate that follows the letters
"""

import re
import unicodedata

import numpy as np

from . import work
from .glyphs import FONTS, font
from .outline import rect
from .plane import straightened


def text(
    words,
    high=10.0,
    face='montserrat',
    fit=None,
    align='center',
    spacing=0.0,
    leading=1.5,
    thick=0.0,
    fill=False,
):
    """Returns a text as a region. `high`: height of the capitals. `fit`: largest (width, height), or only a
    width. `fill`: short words grow to fill `fit`.

    The middle of the text is at (0, 0); `align` only arranges its lines. `spacing`: extra room between letters in mm.
    `thick`: by how many mm the strokes grow on each side, to make thin ones printable.
    """
    letters = font(face)
    scale = high / letters.capital
    lines = []
    for i, row in enumerate(str(words).strip().split('\n')):
        shapes, wide = line(row.strip(), letters, spacing / scale)
        at = {'left': 0, 'right': -wide}.get(align, -wide / 2)
        lines += [(s + (at, 0)) * scale + (0, -i * high * leading) for s in shapes]
    if not lines:
        return []
    region = [straightened(a, 0.012) for a in work.union(lines)]
    if fit is not None:
        wide, tall = fit if isinstance(fit, tuple) else (fit, None)
        w, h = work.size(region)
        wide, tall = wide - 2 * thick, (tall or 1e9) - 2 * thick
        region = work.scale(region, min(1e9 if fill else 1, wide / max(w, 1e-6), tall / max(h, 1e-6)))
    if thick:
        region = work.offset(region, thick)
    return work.center(region)


def singly(words):
    """Splits words into letters, each with its accents, for designs where every letter is a separate piece."""
    return re.findall('.[\u0300-\u036f]*', unicodedata.normalize('NFC', words), re.DOTALL)


def drawable(char):
    """Returns the character, or its plain letter if no font has the accented one, or nothing. Cut files use
    the same rule."""
    known = lambda c: any(ord(c) in font(f).chars for f in FONTS)
    if known(char):
        return char
    plain = [c for c in unicodedata.normalize('NFD', char) if unicodedata.category(c) != 'Mn']
    return ''.join(plain) if all(map(known, plain)) else ''


def unknown(words):
    """Returns the characters that are in none of the fonts. `text` leaves them out."""
    signs = dict.fromkeys(unicodedata.normalize('NFC', str(words)))
    return [c for c in signs if c.isprintable() and unicodedata.category(c) != 'Mn' and not drawable(c)]


def line(row, letters, spacing):
    """Returns the loops of one line in font units, and its width."""
    found, wide = letter_by_letter(row, letters, spacing)
    return [s for shapes in found for s in shapes], wide


def letter_by_letter(row, letters, spacing=0.0):
    """Like `line`, but with a separate list of loops for each letter. A blank has an empty list."""
    # Replace the non-breaking hyphen that phones put into numbers: only one font has it, and there it is
    # hair-thin. Remove soft hyphens, because they are invisible.
    row = unicodedata.normalize('NFC', row).translate({0x2011: '-', 0xAD: None})
    row = ''.join(map(drawable, row))
    found, x, last = [], 0.0, None
    for char in row:
        face, glyph = letters, letters.chars.get(ord(char))
        if glyph is None:
            face = next(f for f in map(font, FONTS) if ord(char) in f.chars)
            glyph = face.chars[ord(char)]
        size = letters.capital / face.capital
        if last and last[0] is face:
            x += face.kern(last[1], glyph) * size
        shapes = [s * size + (x, 0) for s in face.outline(glyph)]
        if unicodedata.combining(char) and found and found[-1]:
            found[-1] += accent(shapes, found[-1], letters.capital)
            continue
        found.append(shapes)
        x += face.advance(glyph) * size + spacing
        last = face, glyph
    return found, x - spacing


def accent(shapes, letter, capital):
    """Centers an accent above or below its letter. In fonts, combining accents aren't placed for any
    particular letter."""
    x0, low, x1, _ = work.box(shapes)
    left, _, right, top = work.box(letter)
    up = max(0, top + 0.08 * capital - low) if low > 0 else 0
    return [s + ((left + right - x0 - x1) / 2, up) for s in shapes]


def around(words, radius, high, face='montserrat', bottom=False, spacing=0.0):
    """Lettering along a circle: over its top, or under its bottom, where it is readable as well."""
    letters = font(face)
    scale = high / letters.capital
    shapes, wide = line(str(words).replace('\n', ' '), letters, spacing / scale)
    out = []
    for s in shapes:
        p = (s - (wide / 2, 0)) * scale
        middle = (p[:, 0].min() + p[:, 0].max()) / 2
        if bottom:
            turn, p = middle / radius, p - (middle, radius)
        else:
            turn, p = -middle / radius, p + (-middle, radius)
        out += work.spin([p], np.degrees(turn))
    return work.union(out)


def propped(word):
    """Adds posts below a word so that it stands upright. In "Emily", only the y reaches down, so the word
    would tip over. Each side without a low letter gets a post."""
    x0, low, x1, _ = work.box(word)
    mid, wide = (x0 + x1) / 2, x1 - x0
    feet = work.box(work.inter(word, work.move(rect(wide, 1), mid, low + 0.5)))
    under = lambda x: work.box(work.inter(word, work.move(rect(6, 400), x)))[1]
    posts = []
    for side, end in ((-1, feet[0]), (1, feet[2])):
        if side * (end - mid) < wide * 0.15:
            top, x = min((under(x), x) for x in mid + side * wide * np.linspace(0.25, 0.44, 8))
            posts.append(work.move(rect(6, top + 3 - low), x, (top + 3 + low) / 2))
    return work.union(word, *posts)
