"""Ready-made things for build steps, the scripts in which an AI builds a model: the Library's designs, animals and
people."""

import re

import numpy as np
from kit import text as lettering
from kit.solid import block
from scene import parts, solid, surface
from wire import Refused

from .together import standing

SOLES = 0.012
"""Share of a figure's height that is cut off at the bottom. On round feet it would neither stand nor stick to the
plate."""


def designs(words=''):
    """Lists the Library's designs that match these words, one per line with its settings."""
    from parts import catalogue

    wanted = str(words).lower().split()
    found = []
    for row in catalogue()['parts']:
        words_of_design = ' '.join(
            str(row.get(k) or '') for k in ('id', 'name', 'cat', 'sub', 'blurb')
        ).lower()
        # Match only the beginning of a word: "owl" must not find a bowl, but "key" finds a keychain.
        begins = lambda word: re.search(rf'(?<![a-z]){re.escape(word)}', words_of_design)
        if row['kind'] == 'design' and all(map(begins, wanted)):
            found.append((sum(word in row['name'].lower() for word in wanted), described(row)))
    # Only the first 25 are shown, so put designs with the words in their names first.
    lines = [line for _, line in sorted(found, key=lambda entry: -entry[0])]
    return '\n'.join(lines[:25]) or 'The Library has nothing for that.'


def described(row):
    """Describes a design in one line, with its settings."""
    from parts.registry import find

    moves = ', moves' if find(row['id']).moves else ''
    return f'{row["id"]}: {row["name"]}{moves} ({", ".join(setting(r) for r in row["params"] if usable(r))})'


def usable(row):
    """Steps can't use photo settings, because they must not read files, not even the owner's photos."""
    return row['type'] != 'photo'


def setting(row):
    """Describes a setting by its key and its values. If it were listed by its label, such as "knob color", the AI would
    guess the key `knob_color`."""
    if row['type'] == 'number':
        values = f'{row["min"]}..{row["max"]}'
    elif row['key'] == 'font':
        values = 'face'
    elif row['type'] == 'select':
        values = '|'.join(str(key) for key, _ in row['options'])
    elif row['type'] == 'text':
        values = f'text of {row["max"]}'
    else:
        values = row['type']
    return f'{row["key"]}={values}'


def design(id, **settings):
    """Returns a Library design as bodies, lying as they print. `put` shows them assembled, unless a step has changed
    them."""
    from parts import UnknownPart
    from parts.registry import drawn, find, sound

    try:
        entry = find(str(id))
        known = {r['key']: r for r in entry.settings if usable(r)}
    except UnknownPart:
        raise Refused(f'The Library has no design called {id}. print(designs("word")) lists some.') from None
    odd = set(settings) - set(known)
    if odd:
        raise Refused(
            f'{id} has no setting called {", ".join(sorted(odd))}. It has: {", ".join(sorted(known))}.'
        )
    for key, value in settings.items():
        most = known[key]['max'] if known[key]['type'] == 'text' else np.inf
        if len(str(value)) > most:
            raise Refused(
                f'{id} has room for {most} letters in {key}. Leave it empty and add the words yourself.'
            )
        if known[key]['type'] == 'text':
            written(value)
    # Empty the texts that a step doesn't set. They contain samples, and "Rosie" doesn't belong on Luna's tag.
    unsaid = {key: '' for key, row in known.items() if row['type'] == 'text'}
    bodies, show = drawn(entry, {**unsaid, **settings})
    places = None if entry.moves else standing(bodies, show)
    sound(bodies)
    for b, place in zip(bodies, places or ()):
        # `place` isn't a field of the class on purpose: moving or changing a body makes a new one, which then has no
        # `place`.
        b.place = place
    return bodies


def text(words, *given, **named):
    return lettering.text(written(words), *given, **named)


def written(words):
    """Raises an error for letters that no font has. They would silently be missing, so the owner has to be told."""
    missing = ''.join(lettering.unknown(words))
    if missing:
        raise Refused(
            f'No text face has {missing}. Leave that out, and tell the owner so in the finish summary.'
        )
    return words


def figure(kind, high=60, pose=None):
    """Returns an animal or a person as bodies, standing on the plate and facing the front."""
    from figure import api
    from figure.animals import ANIMALS
    from figure.bodies import BODIES

    if kind not in ANIMALS and kind not in BODIES:
        raise Refused(f'There is no figure called {kind}. There are: {", ".join([*ANIMALS, *BODIES])}.')
    made = api.make_figure(kind, kind)
    if pose:
        known = parts.facts(made[0])['figure']['poses']
        if pose not in known:
            raise Refused(f'There is no pose called {pose} for {kind}. There are: {", ".join(known)}.')
        api.pose(made[0], pose)
    low, top = parts.bounds(made)
    floor = low[2] + SOLES * (top - low)[2]
    ground = surface.from_bodies([block('ground', '#888888', 999, 999, 99, at=(0, 0, floor - 99))])[0]
    size = float(high) / (top[2] - floor)
    out = []
    for part in made:
        shape = parts.shape(part, True)
        if shape.points[:, 2].min() < floor:
            shape = solid.combine(shape, [ground], 'difference')
        for body in surface.to_bodies(shape, parts.palette(part), parts.facts(part)['name']):
            out.append(body.moved(*(-(low + top)[:2] / 2), -floor).scaled(size))
        parts.remove(part)
    return out
