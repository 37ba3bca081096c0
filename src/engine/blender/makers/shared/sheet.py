"""Drawings in real millimeters for cutting machines and lasers, as SVG and DXF.

A row is (layer, color, kind, region or paths). The kind is 'fill', 'line' (closed outlines) or 'path' (open
lines).
"""

from html import escape

import numpy as np
from kit import work

ACI = {'#ff0000': 1, '#00ff00': 3, '#0000ff': 5, '#ff00ff': 6, '#000000': 7}


def around(rows, margin=0.0):
    p = np.concatenate([np.asarray(line) for r in rows for line in r[3]])
    return (*(p.min(0) - margin).tolist(), *(p.max(0) + margin).tolist())


def svg(path, rows, title=''):
    x0, y0, x1, y1 = around(rows, 0.5 if any(r[2] != 'fill' for r in rows) else 0)
    w, h = x1 - x0, y1 - y0
    point = lambda p: f'{p[0] - x0:.3f} {y1 - p[1]:.3f}'
    out = [
        f'<svg xmlns="http://www.w3.org/2000/svg" width="{w:.3f}mm" height="{h:.3f}mm" viewBox="0 0 {w:.3f} {h:.3f}">',
        f'<title>{escape(title)}</title>',
    ]
    for layer, color, kind, region in rows:
        d = ''.join(
            'M' + 'L'.join(point(p) for p in line) + ('' if kind == 'path' else 'Z') for line in region
        )
        look = (
            f'fill="{color}" fill-rule="evenodd"'
            if kind == 'fill'
            else f'fill="none" stroke="{color}" stroke-width="0.1"'
        )
        out.append(f'<g id="{escape(layer, True)}"><path {look} d="{d}"/></g>')
    with open(path, 'w', encoding='utf-8', newline='\n') as file:
        file.write('\n'.join([*out, '</svg>\n']))


def dxf(path, rows):
    """Writes the oldest version of DXF, which every cutting program can read."""
    out = [
        '0',
        'SECTION',
        '2',
        'HEADER',
        '9',
        '$ACADVER',
        '1',
        'AC1009',
        '9',
        '$INSUNITS',
        '70',
        '4',
        '0',
        'ENDSEC',
    ]
    out += ['0', 'SECTION', '2', 'TABLES', '0', 'TABLE', '2', 'LAYER', '70', str(len(rows))]
    for layer, color, *_ in rows:
        out += [
            '0',
            'LAYER',
            '2',
            layer.upper().replace(' ', '_'),
            '70',
            '0',
            '62',
            str(ACI.get(color, 7)),
            '6',
            'CONTINUOUS',
        ]
    out += ['0', 'ENDTAB', '0', 'ENDSEC', '0', 'SECTION', '2', 'ENTITIES']
    for layer, _, kind, region in rows:
        name = layer.upper().replace(' ', '_')
        for line in region:
            out += [
                '0',
                'POLYLINE',
                '8',
                name,
                '66',
                '1',
                '70',
                '0' if kind == 'path' else '1',
                '10',
                '0',
                '20',
                '0',
                '30',
                '0',
            ]
            for x, y in np.asarray(line).tolist():
                out += ['0', 'VERTEX', '8', name, '10', f'{x:.4f}', '20', f'{y:.4f}', '30', '0']
            out += ['0', 'SEQEND', '8', name]
    with open(path, 'w', encoding='ascii', errors='replace', newline='\r\n') as file:
        file.write('\n'.join([*out, '0', 'ENDSEC', '0', 'EOF', '']))


def pieces(region):
    """Splits a region into its separate pieces, each with its holes."""
    from kit.plane import inside

    out = [[line] for line in region if work.area([line]) > 0]
    sizes = np.array([work.area(piece) for piece in out])
    boxes = np.array([work.box(piece) for piece in out]).reshape(-1, 4)
    for hole in region:
        if work.area([hole]) <= 0:
            # If a hole is inside several pieces, it belongs to the smallest.
            around = np.flatnonzero(
                (boxes[:, :2] <= hole.min(0)).all(1) & (boxes[:, 2:] >= hole.max(0)).all(1)
            )
            for i in around[np.argsort(sizes[around])]:
                if inside(hole[:1], out[i][:1])[0]:
                    out[i].append(hole)
                    break
    return out
