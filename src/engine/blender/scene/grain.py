"""Removes the noise from rendered pictures, for engines that were built without a denoiser.

The layers of the render show where surfaces end. So colors are mixed over a wide area, but not from one thing to the
next.
"""

import os
import struct

import bpy
import numpy as np
import versions
from kit.picture_file import scratch

from . import textures

STEPS = ((1, 2.0), (2, 0.5), (4, 0.2), (8, 0.1), (16, 0.05))
"""For each round: how far around to mix (in pixels), and how different the colors may be. The difference gets
smaller, so that shadows stay."""


def prepare(scene):
    """Call this before the render, to get the layers that `clean` needs."""
    layer = scene.view_layers[0]
    layer.use_pass_normal = layer.use_pass_diffuse_color = layer.use_pass_z = True


def clean(scene, path):
    """Removes the noise from the picture at `path`, which must be the last render."""
    versions.layers_format(scene.render.image_settings)
    with scratch() as folder:
        aside = os.path.join(folder, 'layers.exr')
        bpy.data.images['Render Result'].save_render(aside, scene=scene)
        guide = surfaces(layers(aside))
    image = bpy.data.images.load(path)
    pixels = textures.pixels(image)
    pixels[..., :3] = smoothed(np.ascontiguousarray(pixels[..., :3]), guide[::-1])
    image.pixels.foreach_set(pixels.reshape(-1))
    image.save()
    bpy.data.images.remove(image)


def surfaces(found):
    """The layers that differ between two surfaces: direction, base color and distance."""
    turned = [4 * found['Normal.' + axis] for axis in 'XYZ']
    color = [8 * np.maximum(found['DiffCol.' + c], 0) ** 0.45 for c in 'RGB']
    return np.stack([*turned, *color, 30 * np.log(np.maximum(found['Depth.Z'], 1e-6))], -1)


def smoothed(color, guide):
    for step, differ in STEPS:
        total, weight = color.copy(), np.ones(color.shape[:2], np.float32)
        for down, right, share in ((0, 1, 0.5), (1, 0, 0.5), (1, 1, 0.25), (1, -1, 0.25)):
            # Each pixel `a` and its neighbor `b` give each other the same share.
            a = np.s_[step * down :, max(0, step * right) : (step * right if right < 0 else None)]
            b = np.s_[: -step * down or None, max(0, -step * right) : (-step * right if right > 0 else None)]
            off = squared(guide[a] - guide[b]) + squared(color[a] - color[b]) / differ**2
            w = share * np.exp(-off)
            total[a] += w[..., None] * color[b]
            total[b] += w[..., None] * color[a]
            weight[a] += w
            weight[b] += w
        color = total / weight[..., None]
    return color


def squared(v):
    return np.einsum('...i,...i', v, v)


def layers(path):
    """Reads an uncompressed EXR file as {'Normal.X': rows of numbers, ...}."""
    with open(path, 'rb') as file:
        data = file.read()
    # Newer versions of Blender write each layer as a separate part of the file.
    several = bool(struct.unpack_from('<I', data, 4)[0] & 0x1000)
    headers, at = [], 8
    while data[at]:
        header, at = fields(data, at)
        headers.append(header)
        if not several:
            break
    x0, y0, x1, y1 = struct.unpack('<4i', headers[0]['dataWindow'])
    wide, high = x1 - x0 + 1, y1 - y0 + 1
    at += several + 8 * high * len(headers)
    out = {}
    for header in headers:
        channels = list(named(header['channels']))
        row = np.dtype([('head', f'V{12 if several else 8}'), *[(*channel, wide) for channel in channels]])
        rows = np.frombuffer(data, row, high, at)
        at += row.itemsize * high
        out.update({name: rows[name].astype(np.float32) for name, _ in channels})
    return out


def fields(data, at):
    out = {}
    while data[at]:
        name, kind = data.index(b'\0', at), data.index(b'\0', data.index(b'\0', at) + 1)
        start = kind + 5
        end = start + struct.unpack_from('<I', data, kind + 1)[0]
        out[data[at:name].decode()] = data[start:end]
        at = end
    return out, at + 1


def named(channels):
    """Yields each channel's name and number type, in the file's order."""
    at = 0
    while channels[at]:
        end = channels.index(b'\0', at)
        name = channels[at:end].decode().split('.', 1)[1].replace('Diffuse Color', 'DiffCol')
        yield name, '<f2' if channels[end + 1] == 1 else '<f4'
        at = end + 17
