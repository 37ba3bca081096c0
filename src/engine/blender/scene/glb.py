"""Writes GLB files. Each part is one node, named after the part's id, so that the page knows which part it shows.

Blender's own exporter takes a second for what this does in 20 ms.
"""

import json

import bpy
import numpy as np

from . import colors, layers, parts, surface, textures

UP = [1, 0, 0, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, 0, 0, 1]
"""The matrix that turns z-up into y-up, column by column"""


class Glb:
    def __init__(self):
        self.json = {
            'asset': {'version': '2.0', 'generator': 'Pelmora'},
            'scene': 0,
            'scenes': [{'nodes': [0]}],
            'nodes': [],
            'meshes': [],
            'materials': [],
            'accessors': [],
            'bufferViews': [],
            'buffers': [],
        }
        self.chunks = []
        self.length = 0
        self.materials = {}

    def view(self, data, target=None):
        data += bytes(-len(data) % 4)
        view = {'buffer': 0, 'byteOffset': self.length, 'byteLength': len(data)}
        if target:
            view['target'] = target
        self.chunks.append(data)
        self.length += len(data)
        self.json['bufferViews'].append(view)
        return len(self.json['bufferViews']) - 1

    def accessor(self, array, kind, target, bounds=False):
        entry = {
            'bufferView': self.view(array.tobytes(), target),
            'componentType': 5126 if array.dtype == np.float32 else 5125,
            'count': len(array),
            'type': kind,
        }
        if bounds:
            entry['min'], entry['max'] = array.min(0).tolist(), array.max(0).tolist()
        self.json['accessors'].append(entry)
        return len(self.json['accessors']) - 1

    def material(self, color, source=None, image=None, alpha=1.0, clear=False):
        """`source`: the Blender material whose roughness, metallic and glow are used. `image`: the picture that
        colors the material."""
        rough, metal, through, glow = colors.shine(source)
        key = (color, rough, metal, through, glow, image and image.name, alpha)
        if key not in self.materials:
            light = [1.0, 1.0, 1.0] if image else colors.linear(color)
            base = {
                'baseColorFactor': [*light, alpha * (1 - 0.6 * through)],
                'metallicFactor': metal,
                'roughnessFactor': rough,
            }
            entry = {'name': color, 'pbrMetallicRoughness': base}
            if glow:
                entry['emissiveFactor'] = [0.6 * c for c in light]
            if through or clear:
                entry['alphaMode'] = 'BLEND'
            if image:
                base['baseColorTexture'] = {'index': self.texture(image, clear)}
            self.json['materials'].append(entry)
            self.materials[key] = len(self.json['materials']) - 1
        return self.materials[key]

    def texture(self, image, clear):
        for key in ('images', 'textures', 'samplers'):
            self.json.setdefault(key, [])
        if not self.json['samplers']:
            # The second sampler doesn't repeat a picture beyond its edge.
            self.json['samplers'] += [{}, {'wrapS': 33071, 'wrapT': 33071}]
        names = [i['name'] for i in self.json['images']]
        if image.name not in names:
            kind, data = picture(image)
            self.json['images'].append({'name': image.name, 'mimeType': kind, 'bufferView': self.view(data)})
            self.json['textures'].append({'source': len(names), 'sampler': int(clear)})
            return len(names)
        return names.index(image.name)

    def node(self, **entry):
        self.json['nodes'].append(entry)
        return len(self.json['nodes']) - 1

    def mesh(self, primitives):
        self.json['meshes'].append({'primitives': primitives})
        return len(self.json['meshes']) - 1

    def save(self, path):
        self.json['buffers'] = [{'byteLength': self.length}]
        for key in ('meshes', 'materials', 'accessors', 'bufferViews'):
            if not self.json[key]:
                del self.json[key]
        if not self.length:
            del self.json['buffers']
        text = json.dumps(self.json, separators=(',', ':')).encode()
        text += b' ' * (-len(text) % 4)
        total = 12 + 8 + len(text) + (8 + self.length if self.length else 0)
        with open(path, 'wb') as file:
            file.write(b'glTF' + np.array([2, total, len(text)], '<u4').tobytes() + b'JSON' + text)
            if self.length:
                file.write(np.array([self.length], '<u4').tobytes() + b'BIN\0')
                file.writelines(self.chunks)


def picture(image):
    """The picture's type and bytes. JPEG and PNG files are copied unchanged."""
    if not image.packed_file or image.is_dirty:
        image.pack()
    data = bytes(image.packed_file.data)
    if data[:3] == b'\xff\xd8\xff' or data[:4] == b'\x89PNG':
        return 'image/jpeg' if data[0] == 0xFF else 'image/png', data
    # Convert other formats to PNG.
    pixels = np.empty(image.size[0] * image.size[1] * image.channels, np.float32)
    image.pixels.foreach_get(pixels)
    new = bpy.data.images.new('as png', *image.size, alpha=image.channels == 4)
    new.pixels.foreach_set(pixels)
    try:
        return picture(new)
    finally:
        bpy.data.images.remove(new)


def smooth(part, shape):
    """Splits points along hard edges, so that each has one normal. Returns the new surface and the normals."""
    mesh = part.data if parts.untouched(part) else surface.write(shape)
    if len(mesh.loops) != len(shape.corners):
        # Blender has repaired the mesh, so use its corners.
        shape = surface.read(mesh)
    normals = np.empty(len(mesh.loops) * 3, np.float32)
    mesh.corner_normals.foreach_get('vector', normals)
    if mesh != part.data:
        bpy.data.meshes.remove(mesh)
    normals = normals.reshape(-1, 3)
    # One number for each corner's point and direction, because that sorts fast.
    x, y, z = (np.round(normals * 200) + 200).astype(np.int64).T
    _, first, to = np.unique(
        ((shape.corners.astype(np.int64) * 401 + x) * 401 + y) * 401 + z,
        return_index=True,
        return_inverse=True,
    )
    split = surface.Surface(
        shape.points[shape.corners[first]], to.astype(np.int32), shape.sizes, shape.colors
    )
    return split, normals[first]


def colored(out, part, shape, normals):
    """Returns one primitive of the GLB mesh for each color. All of them share their points."""
    attributes = {}
    if normals:
        shape, directions = smooth(part, shape)
        attributes['NORMAL'] = out.accessor(directions, 'VEC3', 34962)
    attributes['POSITION'] = out.accessor(shape.points.astype(np.float32), 'VEC3', 34962, True)
    triangles, owner = shape.triangles()
    slots = shape.colors[owner]
    names = parts.palette(part)
    kinds = part.data.materials
    return [
        {
            'attributes': attributes,
            'indices': out.accessor(triangles[slots == i].astype(np.uint32).reshape(-1), 'SCALAR', 34963),
            'material': out.material(
                names[min(int(i), len(names) - 1)], kinds[int(i)] if i < len(kinds) else None
            ),
        }
        for i in np.unique(slots)
    ]


def textured(out, part, shape):
    """Returns one primitive of the GLB mesh for each material, with the pictures that the part was imported
    with."""
    mesh = part.data
    uv = textures.uvs(mesh)
    slots = np.empty(len(mesh.polygons), np.int32)
    mesh.polygons.foreach_get('material_index', slots)
    # Split points wherever a corner has another place on the picture.
    key = np.ascontiguousarray(np.column_stack([shape.corners.astype(np.float32), uv]))
    _, first, to = np.unique(
        key.view([('', np.float32)] * 3).reshape(-1), return_index=True, return_inverse=True
    )
    split = surface.Surface(
        shape.points[shape.corners[first]], to.reshape(-1).astype(np.int32), shape.sizes, slots
    )
    triangles, owner = split.triangles()
    attributes = {
        'POSITION': out.accessor(split.points.astype(np.float32), 'VEC3', 34962, True),
        'TEXCOORD_0': out.accessor(np.float32(uv[first] * [1, -1] + [0, 1]), 'VEC2', 34962),
    }
    pieces = []
    for i in np.unique(slots):
        material = mesh.materials[int(i)] if i < len(mesh.materials) else None
        pieces.append(
            {
                'attributes': attributes,
                'indices': out.accessor(
                    triangles[slots[owner] == i].astype(np.uint32).reshape(-1), 'SCALAR', 34963
                ),
                'material': out.material(colors.of(material), material, textures.image_of(material)),
            }
        )
    return pieces


def skin(out, points, triangles, uv, image, amount, id):
    """The node for a picture layer. It belongs below its part's node."""
    piece = {
        'attributes': {
            'POSITION': out.accessor(points.astype(np.float32), 'VEC3', 34962, True),
            'TEXCOORD_0': out.accessor(np.float32(uv * [1, -1] + [0, 1]), 'VEC2', 34962),
        },
        'indices': out.accessor(triangles.astype(np.uint32).reshape(-1), 'SCALAR', 34963),
        'material': out.material('#ffffff', None, image, amount, clear=True),
    }
    return {'name': f'layer {id}', 'extras': {'layer': id}, 'mesh': out.mesh([piece])}


def write(path, chosen, millimetres=True, normals=False):
    """Writes parts into a GLB file. `normals`: adds normals, for programs that need them for shading. The
    editor's page computes its own."""
    out = Glb()
    scale = 1 if millimetres else 0.001
    root = out.node(name='model', children=[], matrix=[*(v * scale for v in UP[:12]), *UP[12:]])
    for part in chosen:
        shape = parts.shape(part)
        f = parts.facts(part)
        entry = {
            'name': f['id'],
            'extras': {'id': f['id'], 'name': f['name']},
            'matrix': parts.matrix(part).T.reshape(-1).tolist(),
        }
        if textures.KEY in part.data and parts.untouched(part):
            entry['mesh'] = out.mesh(textured(out, part, shape))
        elif len(shape.sizes):
            entry['mesh'] = out.mesh(colored(out, part, shape, normals))
        skins = [out.node(**skin(out, *s)) for s in layers.skins(part)]
        if skins:
            entry['children'] = skins
        out.json['nodes'][root]['children'].append(out.node(**entry))
    if not out.json['nodes'][root]['children']:
        del out.json['nodes'][root]['children']
    out.save(path)
