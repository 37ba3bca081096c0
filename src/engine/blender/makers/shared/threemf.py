"""3MF files that Bambu Studio, OrcaSlicer and PrusaSlicer open with their colours: each colour is a filament, and
faces of another colour than their part's are painted, as with the slicer's own brush."""

import zipfile
from xml.sax.saxutils import quoteattr

import numpy as np
from scene import parts

CORE = 'http://schemas.microsoft.com/3dmanufacturing/core/2015/02'
TYPES = (
    '<?xml version="1.0" encoding="UTF-8"?>\n<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">'
    '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>'
    '<Default Extension="model" ContentType="application/vnd.ms-package.3dmanufacturing-3dmodel+xml"/></Types>'
)
RELS = (
    '<?xml version="1.0" encoding="UTF-8"?>\n<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">'
    '<Relationship Target="/3D/3dmodel.model" Id="rel0" Type="http://schemas.microsoft.com/3dmanufacturing/2013/01/3dmodel"/></Relationships>'
)


def of_parts(chosen, palette=None, pick=lambda color: color):
    """Rows for `save`: name, points, triangles, the filament (from 0) of each triangle, and the filaments' colours.
    `pick` may turn a colour into another one."""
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
    """The slicers' code for a face painted all over with a filament (from 1)."""
    return ('', '4', '8')[filament] if filament < 3 else f'{filament - 3:X}C'


def save(path, found, apart=False, place=(128, 128)):
    """`apart`: separate things on the plate, else the parts of one thing. `place`: the middle of the plate."""
    rows, palette = found
    points = np.concatenate([r[1] for r in rows])
    low, high = points.min(0), points.max(0)
    way = np.array([*(np.array(place) - (low + high)[:2] / 2), -low[2]])
    out, tints = (
        [],
        ''.join(
            f'<base name="Filament {i}" displaycolor="{c.upper()}FF"/>' for i, c in enumerate(palette, 1)
        ),
    )
    bambu = ['<?xml version="1.0" encoding="UTF-8"?>\n<config>']
    slic3r = ['<?xml version="1.0" encoding="UTF-8"?>\n<config>']
    total = len(rows) + 2
    for i, (name, p, t, slots) in enumerate(rows, 2):
        main = int(np.bincount(slots).argmax())
        out.append(
            f'<object id="{i}" type="model" name={quoteattr(name)} pid="1" pindex="{main}"><mesh><vertices>'
        )
        out += ['<vertex x="%.4f" y="%.4f" z="%.4f"/>' % tuple(v) for v in (p + way).tolist()]
        out.append('</vertices><triangles>')
        for (a, b, c), s in zip(t.tolist(), slots.tolist()):
            if s == main:
                out.append(f'<triangle v1="{a}" v2="{b}" v3="{c}"/>')
            else:
                code = brush(s + 1)
                out.append(
                    f'<triangle v1="{a}" v2="{b}" v3="{c}" pid="1" p1="{s}" paint_color="{code}" slic3rpe:mmu_segmentation="{code}"/>'
                )
        out.append('</triangles></mesh></object>')
        label = quoteattr(name)
        part = f'<metadata key="name" value={label}/><metadata key="extruder" value="{main + 1}"/>'
        if apart:
            bambu.append(f'<object id="{i}">{part}</object>')
            slic3r.append(
                f'<object id="{i}"><metadata type="object" key="name" value={label}/>'
                f'<metadata type="object" key="extruder" value="{main + 1}"/></object>'
            )
        else:
            bambu.append(
                ('' if i > 2 else f'<object id="{total}">')
                + f'<part id="{i}" subtype="normal_part">{part}</part>'
            )
    if apart:
        items = ''.join(f'<item objectid="{i}"/>' for i in range(2, total))
    else:
        bambu.append('</object>')
        kids = ''.join(f'<component objectid="{i}"/>' for i in range(2, total))
        out.append(f'<object id="{total}" type="model"><components>{kids}</components></object>')
        items = f'<item objectid="{total}"/>'
    model = (
        f'<?xml version="1.0" encoding="UTF-8"?>\n<model unit="millimeter" xml:lang="en-US" xmlns="{CORE}" '
        'xmlns:slic3rpe="http://schemas.slic3r.org/3mf/2017/06"><metadata name="Application">Pelmora</metadata>'
        '<metadata name="slic3rpe:Version3mf">1</metadata><metadata name="slic3rpe:MmPaintingVersion">1</metadata>'
        f'<resources><basematerials id="1">{tints}</basematerials>{"".join(out)}</resources><build>{items}</build></model>'
    )
    with zipfile.ZipFile(path, 'w', zipfile.ZIP_DEFLATED) as file:
        for name, text in (
            ('[Content_Types].xml', TYPES),
            ('_rels/.rels', RELS),
            ('3D/3dmodel.model', model),
            ('Metadata/model_settings.config', ''.join([*bambu, '</config>'])),
            ('Metadata/Slic3r_PE_model.config', ''.join([*slic3r, '</config>'])),
        ):
            # A fixed time: the same model gives the same file.
            info = zipfile.ZipInfo(name, (2024, 1, 1, 0, 0, 0))
            info.compress_type = zipfile.ZIP_DEFLATED
            file.writestr(info, text)
