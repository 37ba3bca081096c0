"""Writes GLB files: one node for each part, named by its id, so that the page knows what it shows.

An own writer, since Blender's takes a second on what this does in 20 ms.
"""

import json

import bpy
import numpy as np

from . import colors, parts, surface

UP = [1, 0, 0, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, 0, 0, 1]
"""Column after column: z-up becomes y-up."""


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

    def material(self, color, finish='matte', picture=None, alpha=1.0):
        key = (color, finish, picture, alpha)
        if key not in self.materials:
            rough, metal, _, through, glow = colors.FINISHES[finish]
            light = [1.0, 1.0, 1.0] if picture else colors.linear(color)
            entry = {
                'name': color,
                'pbrMetallicRoughness': {
                    'baseColorFactor': [*light, alpha * (1 - 0.6 * through)],
                    'metallicFactor': metal,
                    'roughnessFactor': rough,
                },
            }
            if glow:
                entry['emissiveFactor'] = [0.6 * c for c in light]
            if through or alpha < 1:
                entry['alphaMode'] = 'BLEND'
            if picture:
                entry['alphaMode'] = 'BLEND'
                entry['pbrMetallicRoughness']['baseColorTexture'] = {'index': self.texture(picture)}
            self.json['materials'].append(entry)
            self.materials[key] = len(self.json['materials']) - 1
        return self.materials[key]

    def texture(self, name):
        """A picture kept in the project file, by its name."""
        for key in ('images', 'textures', 'samplers'):
            self.json.setdefault(key, [])
        if not self.json['samplers']:
            self.json['samplers'].append({'wrapS': 33071, 'wrapT': 33071})
        for i, image in enumerate(self.json['images']):
            if image['name'] == name:
                return i
        view = self.view(png(bpy.data.images[name]))
        self.json['images'].append({'name': name, 'mimeType': 'image/png', 'bufferView': view})
        self.json['textures'].append({'source': len(self.json['images']) - 1, 'sampler': 0})
        return len(self.json['textures']) - 1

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


def png(image):
    """The bytes of a picture as a PNG file."""
    import os
    import tempfile

    if image.packed_file and image.file_format == 'PNG' and not image.is_dirty:
        return bytes(image.packed_file.data)
    file = tempfile.mktemp('.png', 'plm-')
    old = image.filepath_raw, image.file_format
    try:
        image.filepath_raw, image.file_format = file, 'PNG'
        image.save()
        with open(file, 'rb') as f:
            return f.read()
    finally:
        image.filepath_raw, image.file_format = old
        if os.path.exists(file):
            os.remove(file)


def smooth(shape):
    """Points with their normals, split along hard edges, and each corner's point among them."""
    import bpy

    mesh = surface.write(shape)
    normals = np.empty(len(mesh.loops) * 3, np.float32)
    if len(mesh.loops) != len(shape.corners):
        # Blender mended something; its own corners count then.
        shape = surface.read(mesh)
    mesh.corner_normals.foreach_get('vector', normals)
    bpy.data.meshes.remove(mesh)
    normals = normals.reshape(-1, 3)
    key = np.empty((len(shape.corners), 4), np.int32)
    key[:, 0] = shape.corners
    key[:, 1:] = np.round(normals * 200)
    flat = np.ascontiguousarray(key).view([('', np.int32)] * 4).reshape(-1)
    _, first, to = np.unique(flat, return_index=True, return_inverse=True)
    to = to.reshape(-1).astype(np.int32)
    split = surface.Surface(shape.points[shape.corners[first]], to, shape.sizes, shape.colors)
    return split, normals[first]


def write(path, chosen, millimetres=True, normals=False):
    """`normals` for programs that shade by them; the editor's page makes its own."""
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
        if len(shape.sizes):
            attributes = {}
            if normals:
                shape, directions = smooth(shape)
                attributes['NORMAL'] = out.accessor(directions, 'VEC3', 34962)
            attributes['POSITION'] = out.accessor(shape.points.astype(np.float32), 'VEC3', 34962, True)
            triangles, owner = shape.triangles()
            slots = shape.colors[owner]
            names = parts.palette(part)
            primitives = []
            for slot in np.unique(slots):
                found = triangles[slots == slot].astype(np.uint32).reshape(-1)
                color = names[min(int(slot), len(names) - 1)]
                primitives.append(
                    {
                        'attributes': attributes,
                        'indices': out.accessor(found, 'SCALAR', 34963),
                        'material': out.material(color, f.get('finish', 'matte')),
                    }
                )
            entry['mesh'] = out.mesh(primitives)
        out.json['nodes'][root]['children'].append(out.node(**entry))
    if not out.json['nodes'][root]['children']:
        del out.json['nodes'][root]['children']
    out.save(path)
