"""Takes photos of a model as it would look in a certain filament."""

import os

import numpy as np
from scene import parts
from wire import Refused

from .shared import filament, pictures
from .shared.answer import form_values, file_entry, only_files

WORDS = {
    'matte': 'matte PLA',
    'silk': 'silk PLA',
    'petg': 'glossy PETG',
    'marble': 'marble PLA',
    'wood': 'wood fill',
    'metallic': 'metallic PLA',
    'glow': 'glow in the dark',
    'carbon': 'carbon fiber',
}
VIEWS = (('hero', 'From the front'), ((-38, 16), 'From the left'), ((24, 50), 'From above'))


def run(params, out, say):
    p = form_values(params)
    chosen = parts.printed()
    if not chosen:
        raise Refused("There's nothing printable in that model.")
    parts.drop(chosen)
    pick = recolored(p, chosen)
    materials = {}
    for part in chosen:
        names = parts.palette(part)
        # Removes pictures from the surface, because they would hide the filament.
        parts.reshape(part, parts.shape(part), names)
        for i in range(len(part.data.materials)):
            c = pick.get((parts.id_of(part), i), names[min(i, len(names) - 1)])
            if c not in materials:
                materials[c] = filament.material(p.finish, c, p.layer if p.layer_lines else None)
            part.data.materials[i] = materials[c]
    look = {'studio': 'studio gray', 'white': 'white', 'dark': 'dark'}[p.background]
    pictures.LOOKS['studio gray'] = ('#c9ccd2', 0.75, 1.0, 0.6)
    files = []
    for i, (view, label) in enumerate(VIEWS, 1):
        say(f'Taking photo {i} of {len(VIEWS)}')
        path = os.path.join(out, f'photo {i}.png')
        pictures.of_parts(chosen, path, look, view=view, wide=1400, high=1400, samples=56)
        files.append(file_entry(path, label))
    name = params.get('model_name') or 'Your model'
    return only_files(
        f'{name} in {WORDS[p.finish]}'[:120],
        'Three photos for your shop, 1400 pixels wide.',
        files,
        files[0]['path'],
    )


def recolored(p, chosen):
    """Returns the new color for each (part, number of its color). The first color that the owner has picked
    goes to the largest surface."""
    if p.colors == 'model':
        return {}
    wanted = [p.color1, p.color2, p.color3, p.color4][: int(p.colors)]
    sizes = {}
    for part in chosen:
        shape = parts.shape(part, True)
        area = np.linalg.norm(shape.normals(), axis=1)
        for slot in np.unique(shape.colors):
            sizes[(parts.id_of(part), int(slot))] = float(area[shape.colors == slot].sum())
    order = sorted(sizes, key=lambda k: -sizes[k])
    return {k: wanted[min(i, len(wanted) - 1)] for i, k in enumerate(order)}
