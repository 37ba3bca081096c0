"""Finishes, paint layers and pictures."""

import secrets

import bpy
import numpy as np
from edit import op
from edit.whole import settle
from scene import colors, flat_paint, layers as paint, parts, textures
from wire import Refused


@op('paint_finish')
def paint_finish(ids, finish):
    for id in ids:
        part = parts.find(id)
        names = parts.palette(part)
        textures.plain(part.data)
        for i, c in enumerate(names):
            part.data.materials[i] = colors.material(c, finish)
        parts.note(part, finish=None if finish == 'matte' else finish)
    return {'select': ids}


def show(part, layers):
    """Stores the layers, and gives the part the resulting colors."""
    f = parts.facts(part)
    under = f.get('under') or parts.palette(part)
    tinted = any('color' in l for l in layers)
    textures.plain(part.data)
    for i, c in enumerate(paint.mixed(under, layers)):
        part.data.materials[i] = colors.material(c, f.get('finish', 'matte'))
    parts.note(part, layers=layers or None, under=under if tinted else None)


@op('paint_layer')
def paint_layer(id, do, layer=None, amount=None, color=None):
    part = parts.find(id)
    layers = parts.facts(part).get('layers', [])
    if do == 'add':
        if not color:
            raise Refused('Pick a color for the new layer.')
        amount = 0.5 if amount is None else min(max(amount, 0), 1)
        new = {'id': secrets.token_hex(3), 'name': 'Tint', 'on': True, 'amount': amount, 'color': color}
        show(part, [*layers, new])
        return {'info': {'layer': new['id']}}
    at = next((i for i, l in enumerate(layers) if l['id'] == layer), None)
    if at is None:
        raise Refused("That layer isn't there anymore.")
    if do == 'remove':
        del layers[at]
    elif do in ('show', 'hide'):
        layers[at]['on'] = do == 'show'
    elif do == 'amount':
        layers[at]['amount'] = min(max(1 if amount is None else amount, 0), 1)
    else:
        to = at + (1 if do == 'up' else -1)
        layers.insert(max(0, min(to, len(layers) - 1)), layers.pop(at))
    show(part, layers)


@op('paint_image')
def paint_image(id, width, height, at, normal, up, size, path, name='Picture'):
    part = parts.find(id)
    width, height = int(width), int(height)
    data = np.fromfile(path, np.uint8)
    if not (1 <= width <= 1024 and 1 <= height <= 1024 and len(data) == width * height * 4):
        raise Refused("That picture can't be used. Pick another one.")
    if size <= 0 or not any(normal):
        raise Refused('Pick a spot on the model first.')
    # Add a transparent border, because the edge of a picture is repeated outside of it.
    full = np.zeros((height + 2, width + 2, 4), np.float32)
    full[1:-1, 1:-1] = data.reshape(height, width, 4)[::-1] / 255
    image = bpy.data.images.new(f'layer {secrets.token_hex(4)}', width + 2, height + 2, alpha=True)
    image.pixels.foreach_set(full.reshape(-1))
    image.pack()
    image.use_fake_user = True
    back = np.linalg.inv(parts.matrix(part))
    scale = abs(np.linalg.det(back[:3, :3])) ** (1 / 3)
    layer = {
        'id': secrets.token_hex(3),
        'name': name.strip()[:40] or 'Picture',
        'on': True,
        'amount': 1,
        'image': image.name,
        'width': width + 2,
        'height': height + 2,
        'at': (back[:3, :3] @ at + back[:3, 3]).tolist(),
        'normal': (np.linalg.inv(back[:3, :3]).T @ normal).tolist(),
        'up': (back[:3, :3] @ up).tolist(),
        'size': float(size * scale * (width + 2) / width),
    }
    if next(paint.skins(_with(part, layer)), None) is None:
        _without(part, layer)
        raise Refused("The picture doesn't reach the surface there. Pick another spot.")
    return {'select': [id], 'info': {'layer': layer['id']}}


def _with(part, layer):
    parts.note(part, layers=[*parts.facts(part).get('layers', []), layer])
    return part


def _without(part, layer):
    parts.note(part, layers=[l for l in parts.facts(part)['layers'] if l['id'] != layer['id']] or None)


@op('paint_flatten')
def paint_flatten(id, colors):
    part = parts.find(id)
    most = int(min(max(colors, 1), 16))
    flat_paint.untextured(part, most)
    shape, names = flat_paint.flattened(part, most)
    parts.note(part, layers=None, under=None)
    settle(part, shape.moved(parts.matrix(part)), names)
    return {'select': [id], 'info': {'colors': len(names)}}
