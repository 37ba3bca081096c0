"""Pictures as their owners have them: photos of phones lie on their side in the file, copies break off."""

import tempfile

import numpy as np
from wire import Refused


def read(path, most=2400):
    """(height, width, 4) from 0 to 1, top row first and upright, whatever way the camera was held."""
    import bpy

    image = bpy.data.images.load(path)
    try:
        w, h = image.size
        if not w or not h or cut_short(path):
            raise Refused("That picture can't be read. Save it again as a PNG or JPG and try again.")
        if max(w, h) > most:
            k = most / max(w, h)
            image.scale(max(1, round(w * k)), max(1, round(h * k)))
        image.alpha_mode = 'STRAIGHT'
        out = pixels(image)[::-1]
    finally:
        bpy.data.images.remove(image)
    way = orientation(path)
    if way in (2, 4, 5, 7):
        out = out[:, ::-1]
    if way in (3, 4):
        out = out[::-1, ::-1]
    elif way in (5, 8):
        out = np.rot90(out, 1)
    elif way in (6, 7):
        out = np.rot90(out, -1)
    return np.ascontiguousarray(out)


def scratch():
    """A folder for pictures on the way to others, gone after use, but for those that an antivirus still reads."""
    return tempfile.TemporaryDirectory(ignore_cleanup_errors=True)


def cut_short(path):
    """A copy that broke off: it would show its upper part over a grey rest."""
    with open(path, 'rb') as file:
        d = file.read()
    if d[:4] == b'\x89PNG':
        return b'IEND' not in d
    i = 2
    while d[:2] == b'\xff\xd8' and i + 4 < len(d):
        if d[i] != 0xFF or d[i + 1] == 0xDA:
            # Only the picture's true end has this mark; what phones add after it doesn't matter.
            return d.find(b'\xff\xd9', i) < 0
        i += 2 + max(int.from_bytes(d[i + 2 : i + 4], 'big'), 2)
    return False


def orientation(path):
    """How a camera was held, as the picture says; 1 is upright."""
    with open(path, 'rb') as file:
        t = exif(file.read(1 << 18))
    order = 'little' if t[:2] == b'II' else 'big'
    at = int.from_bytes(t[4:8], order)
    for k in range(int.from_bytes(t[at : at + 2], order)):
        row = t[at + 2 + 12 * k : at + 14 + 12 * k]
        if int.from_bytes(row[:2], order) == 0x112:
            way = int.from_bytes(row[8:10], order)
            return way if 1 <= way <= 8 else 1
    return 1


def exif(d):
    """What a camera noted in a picture of these first bytes; empty where there is nothing."""
    i = 8
    while d[:4] == b'\x89PNG' and i + 8 < len(d) and d[i + 4 : i + 8] != b'IDAT':
        end = i + 8 + int.from_bytes(d[i : i + 4], 'big')
        if d[i + 4 : i + 8] == b'eXIf':
            return d[i + 8 : end]
        i = end + 4
    i = 2
    while d[:2] == b'\xff\xd8' and i + 4 < len(d) and d[i] == 0xFF and d[i + 1] != 0xDA:
        size = int.from_bytes(d[i + 2 : i + 4], 'big')
        if d[i + 1] == 0xE1 and d[i + 4 : i + 10] == b'Exif\0\0':
            return d[i + 10 : i + 2 + size]
        i += 2 + max(size, 2)
    return b''


def pixels(image):
    """(height, width, 4) from 0 to 1, bottom row first, as on screen."""
    w, h = image.size
    raw = np.empty(w * h * image.channels, np.float32)
    image.pixels.foreach_get(raw)
    raw = raw.reshape(h, w, image.channels)
    if image.channels < 4:
        raw = np.concatenate(
            [raw[..., [0, 0, 0] if image.channels < 3 else [0, 1, 2]], np.ones((h, w, 1))], 2
        )
    if image.is_float:
        # Of 16 bits a colour Blender gives the light, not the shade that a screen is told.
        light = np.clip(raw[..., :3], 0, 1)
        raw[..., :3] = np.where(light > 0.0031308, 1.055 * light ** (1 / 2.4) - 0.055, light * 12.92)
    return raw
