"""3D text."""

from kit.cake import cake
from kit.glyphs import FONTS
from kit.text import text
from wire import Refused

from . import surface


PLAIN = 'montserrat'


def solid(words, font, size):
    """`size` in mm: (the width that the text may fill, or 0; height of capital letters; thickness)."""
    wide, high, thick = size
    face = font if font in FONTS else PLAIN
    region = text(words, high, face, fit=wide or None)
    if not region:
        raise Refused('Type some text first.')
    return surface.from_bodies(cake([(region, 0, thick, 'text')], {'text': '#000000'}))[0]
