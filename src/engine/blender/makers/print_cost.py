"""Calculates what a print costs and what to charge for it."""

import csv
import os
from html import escape

import numpy as np
from scene import parts, stl, voxels

from .shared import pictures
from .shared.answer import form_values, file_entry, only_files

DENSITY = {'PLA': 1.24, 'PETG': 1.27, 'ABS': 1.04, 'ASA': 1.07, 'TPU': 1.21, 'Resin': 1.1}
"""Grams per cm³, as in src/money/core/moneycalc.ts."""
SPEEDS = {
    # mm per second for walls and for the inside, most mm³ per second, seconds per layer for moves and turns,
    # minutes to heat up
    'fast': (82, 150, 15, 1.3, 6),
    'normal': (38, 62, 8, 2.2, 5),
    'slow': (30, 48, 6, 2.6, 6),
}
LINE = 0.45


def run(params, out, say):
    p = form_values(params)
    say('Weighing the model')
    chosen = parts.printed()
    shape, needs = stl.whole(chosen), parts.needs(chosen)
    cm3, minutes = resin(p, shape) if p.material == 'Resin' else filament(p, shape, needs)
    rows, price, each = sums(p, cm3 * DENSITY[p.material], minutes)
    money = lambda v: f'{p.currency}{v:.2f}'
    count = round(p.quantity)
    table = os.path.join(out, 'price.csv')
    comma = params.get('decimal_comma')
    amount = lambda v: f'{v:.2f}'.replace('.', ',' if comma else '.')
    with open(table, 'w', encoding='utf-8-sig', newline='') as file:
        form = {'delimiter': ';', 'quoting': csv.QUOTE_ALL} if comma else {}
        csv.writer(file, **form).writerows(
            [
                ['', f'Each ({p.currency})', f'All {count} ({p.currency})'],
                *([name, amount(v), amount(v * count)] for name, v in rows),
            ]
        )
    preview = os.path.join(out, 'preview.png')
    say('Taking its picture')
    pictures.of_parts(parts.solid(), preview, 'tools', wide=800, high=500)
    html = os.path.join(out, 'price.html')
    name = params.get('model_name') or 'Your model'
    with open(html, 'w', encoding='utf-8') as file:
        file.write(page(name, p, rows, price, cm3 * DENSITY[p.material], minutes, count))
    text = (
        f'Charge about {money(price)} each. It costs you {money(each)}: {cm3 * DENSITY[p.material]:.0f} g of {p.material}, '
        f'{clock(minutes)} of printing.'
    )
    if count > 1:
        text += f' {count} pieces: {money(price * count)}, {clock(minutes * count)} of printing.'
    return only_files(
        f'Price for {name}'[:120],
        text,
        [file_entry(table, 'Price table for your spreadsheet')],
        preview,
        pdf_from_html=html,
        pdf_path=os.path.join(out, 'price.pdf'),
        pdf_label='Price sheet (PDF)',
        pdf_page=params.get('paper'),
        stats={
            'grams': round(cm3 * DENSITY[p.material], 1),
            'minutes': round(minutes),
            'price': round(price, 2),
            'cost': round(each, 2),
        },
    )


def clock(minutes):
    hours, rest = divmod(round(minutes), 60)
    return f'{hours} h {rest} min' if hours else f'{rest} min'


def filament(p, shape, needs):
    """Returns the plastic in cm³ and the time in minutes. The solid shell is estimated from the surface in
    each direction, because walls, floors and ceilings have different thicknesses."""
    volume, area = measured(shape)
    thick = np.array([p.walls * LINE, p.walls * LINE, max(4, np.ceil(0.8 / p.layer)) * p.layer])
    if 'vase_mode' in needs:
        # In vase mode, there is only a floor and a wall of one line.
        n = shape.normals() / 2
        floor = shape.points[shape.corners[shape.starts()], 2] < shape.points[:, 2].min() + p.layer
        shell = np.hypot(n[:, 0], n[:, 1]).sum() * LINE - n[floor, 2].clip(max=0).sum() * thick[2]
        inner = 0
    else:
        shell = volume * (1 - np.prod(1 - np.minimum(area * thick / volume, 1)))
        inner = (volume - shell) * (1 if 'solid_infill' in needs else p.infill / 100)
    supports = 0.0
    if p.supports:
        n = shape.normals()
        long = np.linalg.norm(n, axis=1)
        low = shape.points[:, 2].min()
        at = np.add.reduceat(shape.points[shape.corners, 2], shape.starts()) / shape.sizes - low
        hanging = (n[:, 2] < -0.7 * long) & (at > 0.3)
        supports = float((-n[hanging, 2] / 2 * at[hanging]).sum()) * 0.16
    wall_speed, fill_speed, flow, pause, warm = SPEEDS[p.speed]
    lane = LINE * p.layer
    layers = np.ptp(shape.points[:, 2]) / p.layer
    seconds = (
        shell / min(wall_speed * lane, flow)
        + (inner + supports) / min(fill_speed * lane, flow)
        + layers * pause
    )
    soft = 2.2 if p.material == 'TPU' else 1
    return (shell + inner + supports) / 1000, seconds * soft / 60 + warm


def measured(shape):
    """Returns the volume, and the surface that faces along each axis. Surfaces that overlapping parts hide in
    each other don't count."""
    # The step depends on the volume of the bounding box and not on its length: a sword is long, but its blade
    # is thin.
    step = max(float(np.prod(np.ptp(shape.points, axis=0))) ** (1 / 3) / 170, 0.25)
    cells, _ = voxels.filled(shape, step)
    volume = float(cells.sum()) * step**3
    plain = shape.volume()
    if volume < 0.6 * plain:
        # Walls that are thinner than a cell are missing in the grid.
        return max(plain, 1e-6), np.abs(shape.normals() / 2).sum(0)
    faces = [np.count_nonzero(np.diff(cells.astype(np.int8), axis=axis)) for axis in range(3)]
    return max(volume, 1e-6), np.array(faces) * step**2


def resin(p, shape):
    """Returns the resin in cm³ and the time in minutes. Each layer takes the same time, however large it is.
    Supports take 10% more resin."""
    layers = np.ptp(shape.points[:, 2]) / p.resin_layer
    return measured(shape)[0] * 1.1 / 1000, layers * 8.5 / 60 + 4


def sums(p, grams, minutes):
    """Returns the rows of the price sheet, the price to charge, and the cost of one piece."""
    material = grams / 1000 * p.price_kg
    power = p.power / 1000 * minutes / 60 * p.kwh
    failed = (material + power) * p.failure / 100
    labour = p.labour_rate * p.labour_min / 60
    cost = material + power + failed + labour + p.packaging
    profit = cost * p.markup / 100
    price = (cost + profit) / (1 - p.fee / 100)
    rows = [
        ('Material', material),
        ('Electricity', power),
        ('Failed prints', failed),
        ('Your time', labour),
        ('Packaging', p.packaging),
        ('What it costs you', cost),
        ('Your profit', profit),
        ('Shop fee', price - cost - profit),
        ('Charge', price),
    ]
    return rows, price, cost


def page(name, p, rows, price, grams, minutes, count):
    strong = ('What it costs you', 'Charge')
    cells = ''.join(
        f'<tr{" class=sum" if label in strong else ""}><td>{label}<td>{escape(p.currency)}{v:.2f}'
        + (f'<td>{escape(p.currency)}{v * count:.2f}' if count > 1 else '')
        for label, v in rows
    )
    head = f'<tr><th><th>Each<th>All {count}' if count > 1 else ''
    return f"""<!doctype html><meta charset="utf-8"><title>{escape(name)}</title>
<style>body{{font:15px/1.5 system-ui,sans-serif;color:#222a44;margin:40px}}h1{{font-size:26px;margin:0}}
table{{border-collapse:collapse;width:100%;max-width:460px;margin:24px 0}}td,th{{padding:8px 4px;border-bottom:1px solid #ddd;text-align:right}}
td:first-child{{text-align:left}}.sum td{{font-weight:700;border-bottom:2px solid #222a44}}p{{color:#566}}</style>
<h1>{escape(name)}</h1><p>{grams:.0f} g of {escape(p.material)}, {clock(minutes)} of printing each.</p>
<table>{head}{cells}</table><p>An estimate within about 15%. Your slicer shows the exact grams and time.</p>"""
