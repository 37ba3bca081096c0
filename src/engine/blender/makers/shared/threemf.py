"""3MF files that Bambu Studio, OrcaSlicer and PrusaSlicer open with all parts and colors. Each color is a
filament. Faces that have another color than their part are painted, as with the slicer's own brush.

An object is one mesh, and its parts are ranges of its triangles. `editor/core/threemf.ts` writes the same
format, and adapts a file to the slicer that Pelmora opens it in.
"""

import zipfile
from xml.sax.saxutils import quoteattr

import numpy as np
from scene import laid, parts

CORE = 'http://schemas.microsoft.com/3dmanufacturing/core/2015/02'
TYPES = (
    '<?xml version="1.0" encoding="UTF-8"?>\n<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">'
    '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>'
    '<Default Extension="model" ContentType="application/vnd.ms-package.3dmanufacturing-3dmodel+xml"/>'
    '<Default Extension="config" ContentType="text/xml"/></Types>'
)
RELS = (
    '<?xml version="1.0" encoding="UTF-8"?>\n<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">'
    '<Relationship Target="/3D/3dmodel.model" Id="rel0" Type="http://schemas.microsoft.com/3dmanufacturing/2013/01/3dmodel"/></Relationships>'
)


def of_parts(chosen, palette=None, pick=lambda color: color):
    """Returns the rows of one object for `save_things`, and the colors of the filaments. A row is (name,
    points, triangles, the filament of each triangle, counted from 0). `pick` may replace a color with another
    one."""
    palette = list(palette or [])
    rows = []
    for part in chosen:
        shape = parts.shape(part, True).welded()
        names = [pick(c) for c in parts.palette(part)]
        for c in names:
            if c not in palette:
                palette.append(c)
        slots = np.array([palette.index(c) for c in names])[np.minimum(shape.colors, len(names) - 1)]
        rows.append((parts.facts(part)['name'], shape.points, shape.triangles()[0], slots))
    return rows, palette


def brush(filament):
    """Returns the slicers' code for a face that is completely painted with a filament (counted from 1)."""
    return ('', '4', '8')[filament] if filament < 3 else f'{filament - 3:X}C'


def things(chosen, name, palette=None, pick=lambda color: color):
    """Returns the model as it is printed, for `save_things`. A lid lies next to its box as an object of its
    own. On the box, both would print as one piece."""
    with laid.out(chosen):
        rows, palette = of_parts(chosen, palette, pick)
    found = [[rows[i] for i in group] for group in laid.groups(chosen)]
    largest = lambda group_rows: max(group_rows, key=lambda row: np.prod(np.ptp(row[1], axis=0)))[0]
    return [(largest(group_rows) if len(found) > 1 else name, group_rows) for group_rows in found], palette


def save_things(path, things, palette, place=(128, 128)):
    """`things`: [(name, rows)]. `place`: the center of the print bed."""
    points = np.concatenate([r[1] for _, rows in things for r in rows])
    low, high = points.min(0), points.max(0)
    shift = np.array([*(np.array(place) - (low + high)[:2] / 2), -low[2]])
    tints = ''.join(
        f'<base name="Filament {i}" displaycolor="{c.upper()}FF"/>' for i, c in enumerate(palette, 1)
    )
    out, settings, items = [], ['<?xml version="1.0" encoding="UTF-8"?>\n<config>'], ''
    for i, (name, parted) in enumerate(things, 2):
        mains = [int(np.bincount(slots).argmax()) for _, _, _, slots in parted]
        out.append(
            f'<object id="{i}" name={quoteattr(name)} type="model" pid="1" pindex="{mains[0]}"><mesh><vertices>'
        )
        for _, p, _, _ in parted:
            out += ['<vertex x="%.4f" y="%.4f" z="%.4f"/>' % tuple(v) for v in (p + shift).tolist()]
        out.append('</vertices><triangles>')
        settings.append(f'<object id="{i}">{facts("object", name, mains[0])}')
        corner = face = 0
        for (label, p, t, slots), main in zip(parted, mains):
            # Slicers skip triangles without an area. If a range counts more triangles than the slicer does,
            # the file can't be read.
            real = (t[:, 0] != t[:, 1]) & (t[:, 1] != t[:, 2]) & (t[:, 0] != t[:, 2])
            t, slots = t[real] + corner, slots[real]
            looks = {s: look(s, main, mains[0]) for s in np.unique(slots).tolist()}
            out += [
                f'<triangle v1="{a}" v2="{b}" v3="{c}"{looks[s]}/>'
                for (a, b, c), s in zip(t.tolist(), slots.tolist())
            ]
            settings.append(
                f'<volume firstid="{face}" lastid="{face + len(t) - 1}">{facts("volume", label, main)}</volume>'
            )
            corner, face = corner + len(p), face + len(t)
        out.append('</triangles></mesh></object>')
        settings.append('</object>')
        items += f'<item objectid="{i}"/>'
    model = (
        f'<?xml version="1.0" encoding="UTF-8"?>\n<model unit="millimeter" xml:lang="en-US" xmlns="{CORE}" '
        'xmlns:slic3rpe="http://schemas.slic3r.org/3mf/2017/06">'
        # Other slicers only read the ranges of triangles if they find PrusaSlicer's name here. It mustn't
        # come first, because they expect a version of PrusaSlicer at the start.
        '<metadata name="Application">Pelmora, parts as in PrusaSlicer</metadata>'
        f'<resources><basematerials id="1">{tints}</basematerials>{"".join(out)}</resources><build>{items}</build></model>'
    )
    with zipfile.ZipFile(path, 'w', zipfile.ZIP_DEFLATED) as file:
        for name, text in (
            ('[Content_Types].xml', TYPES),
            ('_rels/.rels', RELS),
            ('3D/3dmodel.model', model),
            ('Metadata/Slic3r_PE_model.config', ''.join([*settings, '</config>'])),
        ):
            # With a fixed time, the same model always gives the same file.
            info = zipfile.ZipInfo(name, (2024, 1, 1, 0, 0, 0))
            info.compress_type = zipfile.ZIP_DEFLATED
            file.writestr(info, text)


def facts(kind, name, filament):
    return (
        f'<metadata type="{kind}" key="name" value={quoteattr(name)}/>'
        f'<metadata type="{kind}" key="extruder" value="{filament + 1}"/>'
    )


def look(filament, part, thing):
    """Returns the attributes of a triangle whose filament isn't its part's or its object's."""
    marks = '' if filament == thing else f' pid="1" p1="{filament}"'
    if filament != part:
        code = brush(filament + 1)
        marks += f' paint_color="{code}" slic3rpe:mmu_segmentation="{code}"'
    return marks
