"""Makes a relief map of a real place, from the elevation tiles in the job's folder."""

import numpy as np
from kit import picture_file
from kit.cake import cake
from kit.outline import circle, contour, ngon, rect
from kit.text import around, text
from kit.work import area, box, diff, inter, move, offset, scale, size
from mathutils import Matrix, Vector
from wire import Refused

from .shared.answer import form_values, model, skipped_characters
from .shared.grid import blurred

SEA, SNOW = '#3f87b8', '#ffffff'
RIM = 10.5
"""Width of the strip with the place's name, in mm"""
READABLE = 4.0
"""The least height of readable capitals that lie flat, in mm"""


def run(params, out, say):
    p = form_values(params)
    say('Reading the heights')
    height = heights(p)
    n = len(height)
    meters = p.area_km * 1000 / p.size_mm
    water = still(height)
    if p.flatten_water:
        height = np.maximum(height, 0)
    floor = float(np.percentile(height, 0.2))
    relief = np.maximum(height - floor, 0) / meters * p.exaggeration
    if relief.max() > 3 * p.size_mm:
        raise Refused('That would be higher than it is wide. Use less height exaggeration.')
    if p.flatten_water:
        # Water is slightly lower than its shore, so that it is visible in a single color too.
        relief = relief + 0.8 * (1 - blurred(water.astype(float), 0.8))
    say('Building the mountains')
    plate = {
        'square': lambda: rect(p.size_mm, p.size_mm, 1.5),
        'round': lambda: circle(p.size_mm / 2),
        'hexagon': lambda: ngon(6, p.size_mm / 2),
    }[p.shape]()
    name = (p.label_text.strip() or short(params.get('place_label') or p.place)) if p.label != 'none' else ''
    land, strip, words, high = labelled(p, plate, name)
    step = p.size_mm / n
    half = p.size_mm / 2

    def lift(x, y, _):
        i = np.clip((x + half) / step - 0.5, 0, n - 1.001)
        j = np.clip((half - y) / step - 0.5, 0, n - 1.001)
        a, b = i.astype(int), j.astype(int)
        u, v = i - a, j - b
        return (relief[b, a] * (1 - u) + relief[b, a + 1] * u) * (1 - v) + (
            relief[b + 1, a] * (1 - u) + relief[b + 1, a + 1] * u
        ) * v

    base = p.base_mm
    layers = [(land, 0, base, 'Land', {'lift': lift, 'grid': max(0.4, p.size_mm / 300)})]
    colors = {'Land': p.color}
    if p.color_bands:
        grid = lambda mask: [
            line
            for line in contour(
                blurred(mask.astype(float), 1.6)[::-1] - 0.5, 0, step / 2 - half, step / 2 - half, step
            )
            if abs(area([line])) > 3
        ]
        top = height > height.min() + 0.66 * (height.max() - height.min())
        for label, mask, tint in (('Water', water, SEA), ('Peaks', top & ~water, SNOW)):
            region = inter(grid(mask), land) if mask.any() else []
            if region:
                layers.append((region, min(0.6, base / 3), base, label))
                colors[label] = tint
    if strip:
        layers.append((strip, 0, base, 'Land', {'top': 0.5}))
        if words:
            if p.label == 'raised':
                layers.append(
                    (words, base, base + 1.2, 'Land' if not p.color_bands else 'Name', {'top': 0.2})
                )
                colors['Name'] = '#2b2b30'
            else:
                layers.append((words, base - min(0.8, base / 2), 99, None))
    bodies = cake(layers, colors)
    tall = relief.max() + base
    title = f'{short(params.get("place_label") or "Terrain")} relief map'
    tip = f'{p.area_km:g} km across, mountains {p.exaggeration:g} times as high as they are.'
    if tall < base + 2:
        tip += ' This place is quite flat: more height exaggeration shows its hills better.'
    tip += skipped_characters(name)
    if words and high < READABLE:
        tip += f" The name's letters are only {high:.1f} mm high and may run together: use fewer, or make the map larger."
    return model(
        out, bodies, title[:120], tip, say, look='scenes', shot={'view': (12, 38), 'lights': evening}
    )


def evening(studio):
    """Adds a low sun from the left, as on maps. With light from above, valleys would be invisible."""
    for o in studio.made:
        if o.name.startswith('light key'):
            direction = Vector((-0.85, 0.0, 0.42)).normalized()
            o.matrix_basis = (
                Matrix.Translation(Vector(studio.middle) + direction * 2.2 * studio.size)
                @ direction.to_track_quat('Z', 'Y').to_matrix().to_4x4()
            )
            o.data.size *= 0.4
            o.data.energy *= 1.5
        elif o.name.startswith('light rim'):
            o.data.energy *= 0.2


def short(label):
    """Returns the place's name without its county and country. Coordinates stay complete."""
    first = label.split(',')[0].strip()
    return label if first.replace('.', '').replace('-', '').isdigit() else first


def labelled(p, plate, name):
    """Returns the land's area, the strip in front of it, the letters on the strip, and the height of the
    letters."""
    if not name:
        return plate, [], [], 0
    rim = min(RIM, p.size_mm * 0.11)
    if p.shape == 'round':
        land = offset(plate, -rim)
        strip = diff(plate, land)
        high = rim * 0.48
        words = around(name, p.size_mm / 2 - rim * 0.26, high, p.font, bottom=True)
        if size(words)[0] > p.size_mm * 0.86:
            high = rim * 0.32
            words = around(name[:40], p.size_mm / 2 - rim * 0.34, high, p.font, bottom=True)
        return land, strip, inter(words, strip), high
    x0, y0, x1, _ = box(plate)
    band = move(rect(x1 - x0 + 2, rim), 0, y0 + rim / 2)
    strip, land = inter(plate, band), diff(plate, band)
    # The strip of a hexagon is shorter at its lower edge.
    room = min(size(strip)[0], p.size_mm * (0.5 if p.shape == 'hexagon' else 1)) - 6
    high = rim * 0.5
    words = text(name.upper() if p.font in ('bebas', 'montserrat') else name, high, p.font, spacing=0.3)
    if words:
        w, h = size(words)
        k = min(1, room / w, rim * 0.62 / h)
        words, high = scale(words, k), high * k
    return land, strip, move(words, 0, y0 + rim / 2), high


def heights(p):
    """Returns the heights in meters as a square grid with north at the top, from the tiles that cover the
    area."""
    size_ = 256
    columns, rows = sorted({t['x'] for t in p.tiles}), sorted({t['y'] for t in p.tiles})
    whole = np.zeros((len(rows) * size_, len(columns) * size_))
    for t in p.tiles:
        rgb = np.round(picture_file.read(t['path'])[..., :3] * 255)
        y, x = rows.index(t['y']) * size_, columns.index(t['x']) * size_
        whole[y : y + size_, x : x + size_] = rgb @ (256.0, 1.0, 1 / 256) - 32768
    n = 2**p.zoom
    count = int(np.clip(p.size_mm / 0.4, 200, 420))
    lon = np.linspace(p.bbox['west'], p.bbox['east'], count)
    lat = np.radians(np.linspace(p.bbox['north'], p.bbox['south'], count))
    x = ((lon + 180) / 360 * n - columns[0]) * size_ - 0.5
    y = ((1 - np.log(np.tan(lat) + 1 / np.cos(lat)) / np.pi) / 2 * n - rows[0]) * size_ - 0.5
    x, y = np.clip(x, 0, whole.shape[1] - 1.001), np.clip(y, 0, whole.shape[0] - 1.001)
    a, b = x.astype(int), y.astype(int)
    u, v = (x - a)[None], (y - b)[:, None]
    top = whole[b][:, a] * (1 - u) + whole[b][:, a + 1] * u
    out = top * (1 - v) + (whole[b + 1][:, a] * (1 - u) + whole[b + 1][:, a + 1] * u) * v
    # A small area has few measured points, and the steps between them would be visible.
    return blurred(out, max(0.6, count / max(x[-1] - x[0], 1) * 0.45))


def still(height):
    """Returns where there is water. The ground is exactly level over some distance there, or below sea
    level."""
    flat = np.ones(height.shape, bool)
    for axis in (0, 1):
        for step in (1, 3):
            gap = np.abs(height - np.roll(height, step, axis))
            flat &= gap < 0.12 * step
    mask = blurred(flat.astype(float), 2.5) > 0.55
    return mask | (height < 0.3)
