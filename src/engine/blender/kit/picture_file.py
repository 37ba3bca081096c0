"""Reads picture files as owners have them: a phone's photos can be stored sideways, and some copies are
incomplete."""

import tempfile

import numpy as np
from wire import Refused


def read(path, most=2400):
    """Returns the pixels as (height, width, 4) from 0 to 1, with the top row first. They are upright, however
    the camera was held."""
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
    """Returns a temporary folder for pictures that other programs read. It is deleted after use, except for
    files that an antivirus program still has open."""
    return tempfile.TemporaryDirectory(ignore_cleanup_errors=True)


def cut_short(path):
    """Returns whether the file is incomplete. Such a picture would show its upper part above a gray area."""
    with open(path, 'rb') as file:
        data = file.read()
    if data[:4] == b'\x89PNG':
        return b'IEND' not in data
    i = 2
    while data[:2] == b'\xff\xd8' and i + 4 < len(data):
        if data[i] != 0xFF or data[i + 1] == 0xDA:
            # The marker FF D9 is only at the picture's true end. Any data that phones append after it doesn't
            # matter.
            return data.find(b'\xff\xd9', i) < 0
        i += 2 + max(int.from_bytes(data[i + 2 : i + 4], 'big'), 2)
    return False


def orientation(path):
    """Returns the EXIF orientation, from 1 to 8. 1 is upright."""
    with open(path, 'rb') as file:
        data = exif(file.read(1 << 18))
    order = 'little' if data[:2] == b'II' else 'big'
    at = int.from_bytes(data[4:8], order)
    for i in range(int.from_bytes(data[at : at + 2], order)):
        row = data[at + 2 + 12 * i : at + 14 + 12 * i]
        if int.from_bytes(row[:2], order) == 0x112:
            value = int.from_bytes(row[8:10], order)
            return value if 1 <= value <= 8 else 1
    return 1


def exif(data):
    """Returns the EXIF data in the first bytes of a picture file, or empty bytes if there is none."""
    i = 8
    while data[:4] == b'\x89PNG' and i + 8 < len(data) and data[i + 4 : i + 8] != b'IDAT':
        end = i + 8 + int.from_bytes(data[i : i + 4], 'big')
        if data[i + 4 : i + 8] == b'eXIf':
            return data[i + 8 : end]
        i = end + 4
    i = 2
    while data[:2] == b'\xff\xd8' and i + 4 < len(data) and data[i] == 0xFF and data[i + 1] != 0xDA:
        size = int.from_bytes(data[i + 2 : i + 4], 'big')
        if data[i + 1] == 0xE1 and data[i + 4 : i + 10] == b'Exif\0\0':
            return data[i + 10 : i + 2 + size]
        i += 2 + max(size, 2)
    return b''


def pixels(image):
    """Returns the pixels as (height, width, 4) from 0 to 1, with the bottom row first. The values are those
    that a screen uses (sRGB)."""
    w, h = image.size
    raw = np.empty(w * h * image.channels, np.float32)
    image.pixels.foreach_get(raw)
    raw = raw.reshape(h, w, image.channels)
    if image.channels < 4:
        raw = np.concatenate(
            [raw[..., [0, 0, 0] if image.channels < 3 else [0, 1, 2]], np.ones((h, w, 1))], 2
        )
    if image.is_float:
        # For pictures with 16 bits per channel, Blender returns linear light, so convert it to sRGB.
        light = np.clip(raw[..., :3], 0, 1)
        raw[..., :3] = np.where(light > 0.0031308, 1.055 * light ** (1 / 2.4) - 0.055, light * 12.92)
    return raw
