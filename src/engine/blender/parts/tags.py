"""Keychains, tags and other small things with a name."""

from kit.cake import cake
from kit.outline import circle
from kit.text import text
from kit.work import box, diff, filled, move, offset, union

from .registry import part
from .settings import color, font, number
from .settings import text as words


@part(
    id='name_keychain',
    name='Name keychain',
    cat='gifts',
    sub='Keychains and tags',
    blurb='Any name in raised letters on a soft plate that follows them, with a hole for the ring. Prints in half an hour.',
    settings=[
        words('name', 'Name', 'Rosie', 14, placeholder='e.g. Rosie'),
        font(),
        number('long', 'Length', 70, 35, 120, 1, 'mm'),
        color('letters', 'Letters', '#c8352b'),
        color('plate', 'Plate', '#f1e6d2'),
    ],
)
def name_keychain(p):
    word = text(p.name or ' ', 18, p.font, fit=(p.long - 14, 30), thick=0.2)
    return cake([(offset(word, 3), 0, 3, 'Plate', {'top': 1}), (word, 3, 4.6, 'Letters')], {'Plate': p.plate, 'Letters': p.letters})
