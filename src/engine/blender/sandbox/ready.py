"""Ready-made things for build steps: the Library's designs, animals and people."""

from scene import parts, surface
from wire import Refused


def designs(words=''):
    """What the Library has for these words, one design a line with its settings."""
    from parts import catalogue

    wanted = str(words).lower().split()
    found = []
    for row in catalogue()['parts']:
        said = ' '.join(str(row.get(k) or '') for k in ('id', 'name', 'cat', 'sub', 'blurb')).lower()
        if row['kind'] == 'design' and all(word in said for word in wanted):
            line = f'{row["id"]}: {row["name"]} ({", ".join(setting(r) for r in row["params"] if usable(r))})'
            found.append((sum(word in row['name'].lower() for word in wanted), line))
    # Only the first are told: those whose very name is asked for.
    lines = [line for _, line in sorted(found, key=lambda one: -one[0])]
    return '\n'.join(lines[:25]) or 'The Library has nothing for that.'


def usable(row):
    """A step must not reach for files, not even the owner's photos."""
    return row['type'] != 'photo'


def setting(row):
    if row['type'] == 'number':
        return f'{row["key"]} {row["min"]}..{row["max"]}'
    if row['type'] == 'select':
        return f'{row["key"]} {"|".join(str(key) for key, _ in row["options"])}'
    return f'{row["key"]} {row["type"]}'


def design(id, **settings):
    """A design of the Library as bodies, lying as it prints."""
    from parts import UnknownPart, build
    from parts.registry import find

    try:
        known = {r['key'] for r in find(str(id)).settings if usable(r)}
    except UnknownPart:
        raise Refused(f'The Library has no design called {id}. print(designs("word")) lists some.') from None
    odd = set(settings) - known
    if odd:
        raise Refused(
            f'{id} has no setting called {", ".join(sorted(odd))}. It has: {", ".join(sorted(known))}.'
        )
    return build(str(id), settings)


def figure(kind, high=60):
    """An animal or a person as bodies, standing on the plate and looking to the front."""
    from figure.api import make_figure
    from figure.animals import ANIMALS
    from figure.bodies import BODIES

    if kind not in ANIMALS and kind not in BODIES:
        raise Refused(f'There is no figure called {kind}. There are: {", ".join([*ANIMALS, *BODIES])}.')
    made = make_figure(kind, kind)
    low, top = parts.bounds(made)
    size = float(high) / (top - low)[2]
    out = []
    for part in made:
        name = parts.facts(part)['name']
        for body in surface.to_bodies(parts.shape(part, True), parts.palette(part), name):
            out.append(body.moved(*(-(low + top)[:2] / 2), -low[2]).scaled(size))
        parts.remove(part)
    return out
