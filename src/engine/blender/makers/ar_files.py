"""Makes files that show the model at its real size in the owner's room, through a phone's camera: USDZ for
iPhones, GLB for Android."""

import os
import struct
import zlib

import numpy as np
from scene import colors, flat_paint, glb, parts
from wire import Refused

from .shared import pictures
from .shared.answer import form_values, file_entry, file_name, mm, only_files
from .shared.light import lightened, shine, smooth_normals

MOST = 180_000
"""Limit for the number of triangles. Every phone can show this many."""


def run(params, out, say):
    form_values(params)
    chosen = parts.solid()
    if not chosen:
        raise Refused('That model is empty.')
    name = params.get('model_name') or 'Model'
    # Put the origin below the middle of the model. In the room, it is the point that the owner taps on.
    parts.drop(chosen)
    low, high = parts.bounds(chosen)
    for part in chosen:
        m = parts.matrix(part)
        m[:2, 3] -= ((low + high) / 2)[:2]
        parts.place(part, m)
    usdz = os.path.join(out, file_name(name, 'usdz'))

    def for_iphones(surfaces):
        say('Making the iPhone file')
        packed(usdz, 'model.usda', scene(surfaces).encode())

    surfaces = lightened(chosen, MOST)
    pictured = any(map(flat_paint.pictured, chosen))
    if not pictured:
        for_iphones(surfaces)
    say('Making the Android file')
    android = os.path.join(out, file_name(name, 'glb'))
    for part, shape in surfaces:
        if len(shape.sizes) != len(parts.shape(part).sizes):
            parts.reshape(part, shape.moved(np.linalg.inv(parts.matrix(part))))
    glb.write(android, chosen, millimetres=False, normals=True)
    preview = os.path.join(out, 'preview.png')
    say('Taking its picture')
    pictures.of_parts(chosen, preview, 'tools', wide=800, high=500)
    if pictured:
        # This comes last, because it removes the pictures from the model.
        flat_paint.in_faces(chosen)
        for_iphones(lightened(chosen, MOST))
    files = [
        file_entry(usdz, 'iPhone and iPad: tap to see it in your room', 'usdz'),
        file_entry(android, 'Android: open it in Scene Viewer', 'glb'),
    ]
    size = mm(*(high - low))
    return only_files(
        f'{name} in your room'[:120],
        f'It shows at its real size, {size}. Send the file to your phone and tap it.',
        files,
        preview,
    )


def scene(surfaces):
    """Returns the scene as text, in meters and with y upwards."""
    meshes, looks, seen = [], [], {}
    for i, (part, shape) in enumerate(surfaces):
        t, owner = shape.triangles()
        names = parts.palette(part)
        slots = np.minimum(shape.colors[owner], len(names) - 1)
        normals = smooth_normals(shape.points[t])
        for slot in np.unique(slots):
            key = (names[slot], *shine(part))
            if key not in seen:
                seen[key] = f'Look{len(seen)}'
                looks.append(look(seen[key], *key))
            points = shape.points[t[slots == slot]] / 1000
            upright = lambda v: v.reshape(-1, 3)[:, [0, 2, 1]] * (1, 1, -1)
            meshes.append(
                mesh(f'Part{i}_{slot}', upright(points), upright(normals[slots == slot]), seen[key])
            )
    return f"""#usda 1.0
(
    defaultPrim = "Model"
    metersPerUnit = 1
    upAxis = "Y"
)
def Xform "Model" (kind = "component")
{{
{''.join(meshes)}    def Scope "Looks"
    {{
{''.join(looks)}    }}
}}
"""


def mesh(name, points, normals, tint):
    low, high = points.min(0), points.max(0)
    row = lambda v, form: ', '.join(form % tuple(q) for q in v.tolist())
    # Points that triangles share are written only once. Otherwise, the text would be several times as long.
    shared, corners = np.unique(np.hstack([points.round(5), normals.round(3)]), axis=0, return_inverse=True)
    points, normals = shared[:, :3], shared[:, 3:]
    return f'''    def Mesh "{name}" (prepend apiSchemas = ["MaterialBindingAPI"])
    {{
        float3[] extent = [{row(np.array([low, high]), '(%.5f, %.5f, %.5f)')}]
        int[] faceVertexCounts = [{', '.join(['3'] * (len(corners) // 3))}]
        int[] faceVertexIndices = [{', '.join(map(str, corners.reshape(-1).tolist()))}]
        point3f[] points = [{row(points, '(%.5f, %.5f, %.5f)')}]
        normal3f[] normals = [{row(normals, '(%.3f, %.3f, %.3f)')}] (interpolation = "vertex")
        uniform token subdivisionScheme = "none"
        rel material:binding = </Model/Looks/{tint}>
    }}
'''


def look(name, color, rough, metal, through, glow):
    light = ', '.join(f'{c:.4f}' for c in colors.linear(color))
    return f'''        def Material "{name}"
        {{
            token outputs:surface.connect = </Model/Looks/{name}/Surface.outputs:surface>
            def Shader "Surface"
            {{
                uniform token info:id = "UsdPreviewSurface"
                color3f inputs:diffuseColor = ({light})
                color3f inputs:emissiveColor = ({light if glow else '0, 0, 0'})
                float inputs:roughness = {rough:.2f}
                float inputs:metallic = {metal:.2f}
                float inputs:opacity = {1 - 0.6 * through:.2f}
                token outputs:surface
            }}
        }}
'''


def packed(path, name, data):
    """Writes an uncompressed zip file. Its content starts at a multiple of 64 bytes, because phones demand
    that."""
    label = name.encode()
    # The padding is an extra field, whose header takes 4 bytes.
    extra = (-(30 + len(label) + 4)) % 64 + 4
    field = struct.pack('<HH', 0x1986, extra - 4) + bytes(extra - 4)
    facts = struct.pack('<HHHHHIII', 20, 0, 0, 0, 0x21, zlib.crc32(data), len(data), len(data))
    head = struct.pack('<I', 0x04034B50) + facts + struct.pack('<HH', len(label), extra) + label + field
    entry_ = (
        struct.pack('<IH', 0x02014B50, 20)
        + facts
        + struct.pack('<HHHHHII', len(label), 0, 0, 0, 0, 0, 0)
        + label
    )
    end = struct.pack('<IHHHHIIH', 0x06054B50, 0, 0, 1, 1, len(entry_), len(head) + len(data), 0)
    with open(path, 'wb') as file:
        file.write(head + data + entry_ + end)
