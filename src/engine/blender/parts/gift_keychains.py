"""Name keychains, which most people make first."""

from types import SimpleNamespace

from kit import props
from kit.cake import cake, dome
from kit.colors import CREAM, MUSTARD, RED, TEAL
from kit.outline import circle
from kit.outlines import shape
from kit.place import moved
from kit.text import text
from kit.work import box, filled, move, offset, soften, tied, union

from .registry import part
from .settings import color, font, number, select
from .settings import text as words

CHARMS = {
    'heart': 'Heart',
    'star': 'Star',
    'paw': 'Paw',
    'flower': 'Flower',
    'crown': 'Crown',
    'none': 'None',
}


@part(
    id='name_keychain',
    name='Name keychain',
    cat='gifts',
    sub='Keychains and tags',
    blurb=(
        'Any name in raised letters on a soft plate that follows them. Add a little charm, thread the '
        'ring and give it away: it prints in half an hour.'
    ),
    settings=[
        words('name', 'Name', 'Rosie', 14, placeholder='e.g. Rosie'),
        font(),
        select('charm', 'Charm', 'heart', CHARMS),
        number('long', 'Length', 75, 45, 120, 1, 'mm'),
        number('thick', 'Plate thickness', 3, 2, 5, 0.2, 'mm'),
        color('letters', 'Letters', RED),
        color('plate', 'Plate', CREAM),
        color('accent', 'Charm color', MUSTARD),
    ],
    look={'tilt': 62, 'turn': -14},
)
def name_keychain(p):
    bodies, ring_ = keychain(p)
    # The picture also shows a second keychain with another name, so that buyers see that they can choose the
    # name.
    other = SimpleNamespace(
        **{
            **vars(p),
            'name': 'Max',
            'font': 'lobster',
            'charm': 'star',
            'long': 62,
            'letters': CREAM,
            'plate': TEAL,
        }
    )
    more, more_ring = keychain(other)
    return bodies, bodies + ring_ + moved(more + more_ring, -2, -27)


def keychain(p):
    """Returns the keychain, and the steel ring for its picture."""
    word = text(
        p.name,
        17,
        p.font,
        fit=(p.long - (28 if p.charm != 'none' else 18), p.long * 0.4),
        thick=0.15,
        fill=True,
    )
    charm = (
        []
        if p.charm == 'none' and word
        else shape(p.charm if p.charm != 'none' else 'heart', 10 if word else 24)
    )
    if word and charm:
        charm = move(charm, box(word)[2] + 8, 0)
    # Join everything into one piece, however far apart two words are.
    plate = filled(soften(offset(union(word, charm), 3.2), 0, 4))
    plate = tied(plate, 6)
    left = min((a for a in plate), key=lambda a: a[:, 0].min())
    x, y = left[left[:, 0].argmin()]
    plate = soften(union(plate, move(circle(5), x - 1.6, y)), 0, 2.5)
    hole = (x - 2.2, y)
    bodies = cake(
        [
            (plate, 0, p.thick, 'Plate', {'top': 1, 'foot': 0.3}),
            (word, p.thick, p.thick + 1.8, 'Letters', {'top': 0.45}),
            (charm, p.thick, p.thick + 1.8, 'Charm', {'lift': dome(0.8)}),
            (move(circle(2.4), *hole), 0, 99, None),
        ],
        {'Plate': p.plate, 'Letters': p.letters, 'Charm': p.accent},
    )
    return bodies, props.key_ring(hole[0] + 1, hole[1], p.thick / 2, 8)
