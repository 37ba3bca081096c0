"""Reads 3D files into parts. Points are merged, surfaces closed if possible, and colors kept.

Sizes stay as they are in the file. GLB and GLTF files are in meters.
"""

import html
import json
import os
import re
import struct
import zipfile
from array import array
from bisect import bisect_left
from collections import Counter
from itertools import zip_longest
from xml.parsers.expat import ExpatError, ParserCreate

import bpy
import numpy as np
from wire import Refused

from . import brushed, colors, layered, mend, parts, seams, stl, surface, textures

DAMAGED = 'This file looks damaged. Export it again from the program it came from.'
TOO_BIG = 'This file is too detailed to open here. Simplify it first, or export it with fewer faces.'
MOST_FACES = 10_000_000
MOST_BYTES = 1_000_000_000
MOST_PIXELS = 100_000_000
MOST_PARTS = 60
MOST_APART = 5000
MOST_PLACED = 50_000
"""Limit for objects. Objects inside others count each time: a small file may name millions of empty ones."""
MOST_COLORS = 16
"""No printer takes more filaments. A small file may name thousands of colors, and each of them costs Blender time."""
MOST_CHANGES = 100


def parts_of(path, fmt, name):
    """Turns the file's objects into parts of the scene. Very many objects become one part."""
    if fmt == '3mf':
        found = from_3mf(path)
    elif fmt == 'stl' and (shape := stl.load(path)):
        found = [(None, shape, [colors.PLAIN])]
    else:
        found = from_blender(path, fmt)
    found = [(n, s, p) for n, s, p in found if len(p.polygons if isinstance(p, bpy.types.Mesh) else s.sizes)]
    if not found:
        raise Refused("This file's shape is flat or empty, so there's nothing to print.")
    found = [(n, shape and released(sewn(shape)), p) for n, shape, p in found]
    found = in_few_colors(found)
    if len(found) > MOST_PARTS and fmt != '3mf':
        found = [as_one_part(found)]
    made = []
    for i, (own, shape, source) in enumerate(found, 1):
        label = name if len(found) == 1 else own or f'{name} {i}'
        if isinstance(source, bpy.types.Mesh):
            source.name = label[:60]
            o = bpy.data.objects.new(label[:60], source)
            bpy.context.scene.collection.objects.link(o)
            made.append(parts.adopt(o, label))
        else:
            made.append(parts.make(label, shape, source))
    if fmt == 'stl':
        # Forget that a part started in mid-air, because the owner may move it.
        needs = [need for need in stl.needs(path) if need != stl.HOLD]
        for part in made:
            parts.note(part, needs=needs)
    return made


def sewn(shape):
    whole = seams.sewn(shape)
    return shape if whole is shape else mend.facing_out(whole)


def released(shape):
    """Gives each of the solids that touch, such as the walls of a house, its own points. If they shared points along
    their edges, they couldn't be cut: a wall would be missing afterwards."""
    edge, n = shape.meeting(), len(shape.points)
    count = np.bincount(edge)
    if count.max(initial=0) < 3 or shape.open_edges():
        return shape
    face = np.repeat(np.arange(len(shape.sizes)), shape.sizes)
    order = np.argsort(edge, kind='stable')
    order = order[count[edge[order]] == 2]
    label = surface.linked(len(shape.sizes), face[order[::2]], face[order[1::2]])
    own, corners = np.unique(label[face].astype(np.int64) * n + shape.corners, return_inverse=True)
    out = surface.Surface(shape.points[own % n], corners.astype(np.int32), shape.sizes, shape.colors)
    return shape if out.open_edges() else out


def in_few_colors(found):
    """Merges similar colors if the file has too many. Objects with pictures are left alone, because they have few
    colors already."""
    faces = Counter()
    for _, shape, source in found:
        if shape:
            for i, count in zip(*np.unique(shape.colors, return_counts=True), strict=True):
                faces[source[i]] += count
    if len(faces) <= MOST_COLORS:
        return found
    tints = np.array([[int(c[i : i + 2], 16) / 255 for i in (1, 3, 5)] for c in faces])
    names, near = textures.few(tints, MOST_COLORS, np.array([*faces.values()], float))
    place = dict(zip(faces, near, strict=True))
    out = []
    for label, shape, source in found:
        if shape:
            own = np.array([place.get(c, 0) for c in source])
            used, shape.colors = np.unique(own[shape.colors], return_inverse=True)
            source = [names[i] for i in used]
        out.append((label, shape, source))
    return out


def as_one_part(found):
    palette, shapes = [], []
    for _, shape, source in found:
        names = source
        if isinstance(source, bpy.types.Mesh):
            shape, names = surface.read(source), source[textures.KEY].split(',')
        palette += [c for c in names if c not in palette]
        shape.colors = np.array([palette.index(c) for c in names])[shape.colors]
        shapes.append(shape)
    bpy.data.batch_remove([source for _, _, source in found if isinstance(source, bpy.types.Mesh)])
    return None, surface.merged(shapes), palette


def from_blender(path, fmt):
    """Reads a file with Blender's own importers."""
    if fmt in ('glb', 'gltf'):
        check_gltf(path)
    scene = bpy.context.scene
    before = set(bpy.data.objects)
    units, scene.unit_settings.scale_length = scene.unit_settings.scale_length, 1
    try:
        if fmt == 'stl':
            bpy.ops.wm.stl_import(filepath=path)
        elif fmt == 'ply':
            bpy.ops.wm.ply_import(filepath=path)
        elif fmt == 'obj':
            bpy.ops.wm.obj_import(filepath=path, forward_axis='Y', up_axis='Z')
        elif fmt in ('glb', 'gltf'):
            bpy.ops.import_scene.gltf(filepath=path)
        else:
            raise Refused("This kind of file can't be opened.")
    except RuntimeError:
        raise Refused(DAMAGED) from None
    finally:
        scene.unit_settings.scale_length = units
    # A file of a few kilobytes can claim gigabytes of pixels.
    pictures = {textures.image_of(m) for m in bpy.data.materials} - {None}
    if any(i.size[0] * i.size[1] > MOST_PIXELS for i in pictures):
        raise Refused(
            "This file's pictures are too large. Save it with pictures of up to 8192 × 8192 pixels."
        )
    bpy.context.view_layer.update()
    new = [o for o in bpy.data.objects if o not in before]
    # The glTF importer adds a hidden ball, with which Blender displays a figure's bones.
    shown = [o for o in new if o.type == 'MESH' and o.data.polygons and o.visible_get()]
    # Get this only once, because Blender goes through all objects again after each change.
    now = bpy.context.evaluated_depsgraph_get()
    meshes = [bpy.data.meshes.new_from_object(o.evaluated_get(now)) for o in shown]
    found = []
    for o, mesh in zip(shown, meshes, strict=True):
        if len(mesh.polygons) > MOST_FACES:
            raise Refused(TOO_BIG)
        # In our own GLB files the objects are named after their ids, and have their real names in `name`.
        name = o.get('name')
        label = name if isinstance(name, str) and name else o.name
        found.append((label, *tidied(mesh, np.array(o.matrix_world))))
    # Removing thousands of objects one by one takes minutes.
    bpy.data.batch_remove(new)
    bpy.data.batch_remove([a for a in bpy.data.armatures if not a.users])
    return found


def tidied(mesh, matrix):
    """Places a mesh in the world, merges its points and turns it outwards. Returns its surface and colors, or None
    and the mesh if it has pictures."""
    import bmesh
    from mathutils import Matrix

    shape = surface.read(mesh)
    span = float(np.ptp(shape.points, axis=0).max())
    by_corners(mesh)
    bm = bmesh.new()
    bm.from_mesh(mesh)
    # Of several faces in one place Blender would keep one, which tears open solids that touch there.
    bm.faces.ensure_lookup_table()
    spare = [bm.faces[i] for i in np.flatnonzero(shape.spare(max(1e-6 * span, 1e-12)))]
    bmesh.ops.delete(bm, geom=spare, context='FACES')
    bm.transform(Matrix(matrix.tolist()))
    if np.linalg.det(matrix[:3, :3]) < 0:
        bmesh.ops.reverse_faces(bm, faces=bm.faces)
    # Files repeat points at every seam and face. A printer would take each of these for a tear.
    bmesh.ops.remove_doubles(bm, verts=bm.verts, dist=1e-6 * span)
    loose = [v for v in bm.verts if not v.link_faces]
    bmesh.ops.delete(bm, geom=loose, context='VERTS')
    bm.to_mesh(mesh)
    bm.free()
    if surface.read(mesh).volume() < 0:
        mesh.flip_normals()
    textures.simple(mesh)
    textures.bake(mesh)
    if textures.KEY not in mesh:
        shape = surface.read(mesh)
        names, shape.colors = tints_of(mesh, shape)
        bpy.data.meshes.remove(mesh)
        return mend.facing_out(shape), names
    seams.sew(mesh)
    for image in bpy.data.images:
        if image.source == 'FILE' and not image.packed_file:
            image.pack()
    for a in [a.name for a in mesh.attributes if a.name.startswith('custom_')]:
        mesh.attributes.remove(mesh.attributes[a])
    surface.shade(mesh)
    return None, mesh


def by_corners(mesh):
    """Moves colors from the points to the corners of faces. A file has its points twice where two colors meet. Once
    these are merged, the faces there would get a mix of both colors."""
    layer = mesh.color_attributes[0] if mesh.color_attributes else None
    if not layer or layer.domain != 'POINT':
        return
    values = np.empty(len(layer.data) * 4, np.float32)
    layer.data.foreach_get('color', values)
    while mesh.color_attributes:
        mesh.color_attributes.remove(mesh.color_attributes[0])
    layer = mesh.color_attributes.new('tint', 'FLOAT_COLOR', 'CORNER')
    layer.data.foreach_set('color', values.reshape(-1, 4)[surface.read(mesh).corners].ravel())


def tints_of(mesh, shape):
    """The mesh's colors, and which of them each face has. Colors that a file gives to points are averaged for each
    face."""
    layer = mesh.color_attributes[0] if mesh.color_attributes else None
    if not layer:
        names = [colors.of(m) for m in mesh.materials] or [colors.PLAIN]
        return names, np.minimum(shape.colors, len(names) - 1)
    values = np.empty(len(layer.data) * 4, np.float32)
    layer.data.foreach_get('color_srgb', values)
    values = values.reshape(-1, 4)[:, :3]
    tints = np.add.reduceat(values, shape.starts(), 0) / shape.sizes[:, None]
    return textures.few(tints, 8)


def check_gltf(path):
    """Refuses impossible files. A few bytes can claim billions of points, and Blender's importer would believe
    them."""
    size = os.path.getsize(path)
    with open(path, 'rb') as file:
        head = file.read(20)
        if head[:4] == b'glTF':
            length = struct.unpack('<I', head[12:16])[0]
            if length > size:
                raise Refused(DAMAGED)
            text = file.read(length)
        else:
            text = head + file.read()
    try:
        data = json.loads(text)
        views = data.get('bufferViews', [])
        corners = 0
        things = [*data.get('nodes', []), *(p for m in data.get('meshes', []) for p in m['primitives'])]
        things += [c for a in data.get('animations', []) for c in a['channels']]
        for a in data.get('accessors', []):
            count = int(a['count'])
            width = {5120: 1, 5121: 1, 5122: 2, 5123: 2}.get(a['componentType'], 4)
            width *= {'SCALAR': 1, 'VEC2': 2, 'VEC3': 3, 'MAT4': 16}.get(a['type'], 4)
            if 'bufferView' in a:
                if count * width > int(views[a['bufferView']]['byteLength']) + 64:
                    raise Refused(DAMAGED)
            elif count > 5_000_000:
                raise Refused(DAMAGED)
            corners += count
    except (KeyError, ValueError, TypeError, IndexError, AttributeError):
        raise Refused(DAMAGED) from None
    if corners > 8 * MOST_FACES or len(things) > MOST_PLACED:
        raise Refused(TOO_BIG)


UNITS = {'micron': 0.001, 'centimeter': 10, 'inch': 25.4, 'foot': 304.8, 'meter': 1000}
"""Units that a 3MF file may use besides millimeters, in mm."""


def from_3mf(path):
    """Reads a 3MF file's objects, their places and their colors, in millimeters."""
    objects, tints, build = {}, {}, []
    try:
        with zipfile.ZipFile(path) as pack:
            models = [n for n in pack.namelist() if n.lower().endswith('.model')]
            main = next((n for n in models if n.lower().lstrip('/') == '3d/3dmodel.model'), None) or models[0]
            left, named = MOST_BYTES, 0
            filaments = filaments_of(pack)
            looks = looks_of(pack, filaments)
            volumes = volumes_of(pack, looks, filaments)
            changes = changes_of(pack, filaments)
            for name in models:
                with pack.open(name) as file:
                    model = Model(name, objects, tints, build if name == main else [])
                    model.volumes = volumes if name == main else {}
                    tints[name, PAINTED] = filaments
                    model.named = named
                    left, named = model.read(file, left), model.named
                if name == main:
                    unit, idle = UNITS.get(model.unit, 1), model.idle
    except (zipfile.BadZipFile, ExpatError, IndexError, KeyError, ValueError, OverflowError, EOFError):
        raise Refused(DAMAGED) from None
    scale = np.diag([unit, unit, unit, 1.0])
    build = [(k, scale @ m) for k, m in build or idle or [(k, np.eye(4)) for k in objects]]
    return placed(objects, build, looks, changes)


NEGATIVE, SETTING = 'negative', 'setting'
CURA_HELPERS = [f'cura:{kind}_mesh' for kind in ('anti_overhang', 'cutting', 'infill', 'support')]
"""Cura's marks for objects that aren't printed themselves: they block supports, are supports, or have settings for
another object."""
PAINTED = 'painted'
"""The colors of the filaments are stored under this key, next to the ids of the file's own color groups."""


def kind_of(name):
    """Not all parts in a slicer's project are printed. Some are cut out of others, and some only contain other
    settings for the place where they are."""
    name = name.lower()
    return NEGATIVE if 'negative' in name else SETTING if re.search('modifier|support', name) else ''


def text_of(pack, name):
    if name not in pack.namelist():
        return ''
    with pack.open(name) as file:
        return file.read(1 << 22).decode('utf-8', 'replace')


def value(text, key):
    found = re.search(rf"""key="{key}" value=(["'])(.*?)\1""", text)
    return html.unescape(found[2]) if found else ''


def filaments_of(pack):
    """The colors of the filaments that were set in the slicer when the file was saved."""
    bambu = re.search(
        r'"filament_colou?r"\s*:\s*\[([^\]]*)\]', text_of(pack, 'Metadata/project_settings.config')
    )
    if bambu:
        return [c.lower() for c in re.findall(r'"(#[0-9a-fA-F]{6})', bambu[1])]
    prusa = text_of(pack, 'Metadata/Slic3r_PE.config')
    rows = [
        re.search(rf'^; {key} = (.*)$', prusa, re.MULTILINE) for key in ('extruder_colour', 'filament_colour')
    ]
    extruders, spools = ([c.strip('" \r').lower() for c in row[1].split(';')] if row else [] for row in rows)
    # With a single filament PrusaSlicer always saves its own orange, even if the model is printed in another color.
    found = [own or spool for own, spool in zip_longest(extruders, spools, fillvalue='')]
    return found if len(found) > 1 else []


def tint_of(filaments, *numbers):
    """`numbers`: the filament number of a part, then that of its object, which counts if the part has none."""
    number = next((n for n in numbers if n not in ('', '0')), '')
    i = int(number) - 1 if number.isdecimal() else -1
    return filaments[i] if 0 <= i < len(filaments) and re.fullmatch('#[0-9a-f]{6}', filaments[i]) else None


def volumes_of(pack, looks, filaments):
    """Reads how PrusaSlicer and Pelmora list an object's parts: {object: [(name, first face, last face)]}. Their
    colors and kinds are added to `looks`."""
    out = {}
    for block in text_of(pack, 'Metadata/Slic3r_PE_model.config').split('<object id="')[1:]:
        id_ = block.partition('"')[0]
        own, *inside = block.partition('</object>')[0].split('<volume ')
        out[id_] = volumes = []
        for volume in inside:
            volume = volume.partition('</volume>')[0]
            faces = re.match(r'firstid="(\d+)" lastid="(\d+)">', volume)
            if faces:
                tint = tint_of(filaments, value(volume, 'extruder'), value(own, 'extruder'), '1')
                looks[id_, f'{id_} {len(volumes)}'] = '', tint, kind_of(value(volume, 'volume_type'))
                # An object with a single part isn't taken apart, so it needs its own entry.
                looks[id_, id_] = '', tint, ''
                volumes.append((value(volume, 'name'), int(faces[1]), int(faces[2])))
    return out


def looks_of(pack, filaments):
    """Reads how Bambu Studio lists an object's parts, each with its filament: {(object, part): (name, color,
    kind)}."""
    out = {}
    for block in text_of(pack, 'Metadata/model_settings.config').split('<object id="')[1:]:
        own, *inside = block.partition('</object>')[0].split('<part id="')
        for part in inside:
            kind = re.match(r'\d+" subtype="(\w+)"', part)
            out[own.partition('"')[0], part.partition('"')[0]] = (
                value(part, 'name'),
                tint_of(filaments, value(part, 'extruder'), value(own, 'extruder')),
                kind_of(kind[1] if kind else ''),
            )
    return out


def changes_of(pack, filaments):
    """Where the filament is changed during the print: {object, or '' for all: [(height, color)]}."""
    settings = text_of(pack, 'Metadata/project_settings.config') or text_of(pack, 'Metadata/Slic3r_PE.config')
    layer = re.search(r'(?:"|; )layer_height(?:": "| = )([0-9.]+)', settings)
    plates = {
        value(plate, 'plater_id'): re.findall(r'key="object_id" value="(\d+)"', plate)
        for plate in text_of(pack, 'Metadata/model_settings.config').split('<plate>')[1:]
    }
    out = {}
    for plate in [
        text_of(pack, 'Metadata/Prusa_Slicer_custom_gcode_per_print_z.xml').partition('</custom')[0],
        *text_of(pack, 'Metadata/custom_gcode_per_layer.xml').split('<plate>')[1:],
    ]:
        found = []
        for row in re.findall(r'<(?:code|layer) ([^>]*)>', plate):
            get = dict(re.findall(r'(\w+)="([^"]*)"', row))
            color = get.get('color', '')[:7].lower()
            if get.get('type') == '2':
                color = tint_of(filaments, get.get('extruder', '')) or color
            # Type 0 is a change by hand, type 2 one by the printer. The others are pauses and the like.
            if get.get('type') in ('0', '2') and re.fullmatch('#[0-9a-f]{6}', color):
                # The file gives the top of the first layer in the new color.
                top = float(get.get('print_z') or get['top_z'])
                found.append((top - float(layer[1] if layer else 0.2), color))
        number = re.search(r'<plate_info id="(\d+)"', plate)
        # On a printer with several extruders, a change concerns only one of them, so it is left out.
        if found and 'MultiExtruder' not in plate:
            for id_ in plates.get(number[1], []) if number else ['']:
                out[id_] = sorted(found)[:MOST_CHANGES]
    return out


class Model:
    """Reads one model file of a 3MF package in portions, and keeps only the numbers. A small package can unpack to
    any size."""

    def __init__(self, name, objects, tints, build):
        self.name, self.objects, self.tints, self.build = name, objects, tints, build
        self.group, self.volumes, self.unit = None, {}, None
        # Objects that were switched off in the slicer.
        self.idle = []
        self.named = self.brushed = 0
        self.fresh({})

    def fresh(self, here):
        self.here, self.points, self.faces, self.paint, self.kids = here, array('d'), array('q'), [], []
        self.last, self.strokes = None, {}

    def read(self, file, left):
        parser = self.parser = ParserCreate()
        parser.StartElementHandler, parser.EndElementHandler = self.start, self.end
        parser.StartDoctypeDeclHandler = self.refuse
        while data := file.read(1 << 20):
            left -= len(data)
            faces = max(len(self.points), len(self.faces)) / 3 + self.brushed
            if left < 0 or faces > MOST_FACES or self.named > MOST_PLACED:
                raise Refused(TOO_BIG)
            parser.Parse(data, False)
        parser.Parse(b'', True)
        return left

    def refuse(self, *_):
        raise Refused(DAMAGED)

    def start(self, tag, get):
        tag = tag.rsplit(':', 1)[-1]
        if tag == 'vertex':
            self.points.extend((float(get['x']), float(get['y']), float(get['z'])))
        elif tag == 'triangle':
            self.faces.extend((int(get['v1']), int(get['v2']), int(get['v3'])))
            paint = get.get('pid') or self.here.get('pid'), get.get('p1') or self.here.get('pindex') or '0'
            brush = get.get('paint_color') or get.get('slic3rpe:mmu_segmentation')
            if brush and self.tints[self.name, PAINTED]:
                self.strokes[len(self.paint)] = brush
                self.brushed += len(brush)
            # Most faces look like the one before. Storing the same tuple again saves memory.
            self.last = self.last if paint == self.last else paint
            self.paint.append(self.last)
        elif tag == 'object':
            self.named += 1
            self.fresh(get)
        elif tag == 'model':
            self.unit = get.get('unit')
        elif tag == 'metadata' and get.get('name') in CURA_HELPERS:
            self.parser.CharacterDataHandler = self.switch
        elif tag in ('component', 'item'):
            path = next((v for k, v in get.items() if k.rsplit(':', 1)[-1] == 'path'), self.name)
            off = get.get('printable') == '0'
            where = self.kids if tag == 'component' else self.idle if off else self.build
            self.named += 1
            where.append(((path.lstrip('/'), get['objectid']), matrix(get.get('transform'))))
        elif tag in ('basematerials', 'colorgroup'):
            self.group = self.tints.setdefault((self.name, get['id']), [])
        elif tag in ('base', 'color') and self.group is not None:
            self.group.append((get.get('displaycolor') or get.get('color') or colors.PLAIN)[:7].lower())

    def switch(self, text):
        self.parser.CharacterDataHandler = None
        if text.strip().lower() == 'true':
            self.here['type'] = 'support'

    def end(self, tag):
        if tag.rsplit(':', 1)[-1] == 'object':
            points = np.array(self.points).reshape(-1, 3)
            faces = np.array(self.faces).reshape(-1, 3)
            home, id_ = self.name.lstrip('/'), self.here['id']
            ranges = self.volumes.get(id_, [])
            sizes = [last + 1 - first for _, first, last in ranges]
            # Refuse ranges that run backwards. They would make room for others that name every face again and
            # again.
            if 1 < len(ranges) <= MOST_APART and min(sizes) > 0 and sum(sizes) == len(faces):
                painted = [*self.strokes]
                for i, (label, first, last) in enumerate(ranges):
                    used, own = np.unique(faces[first : last + 1], return_inverse=True)
                    paint = self.paint[first : last + 1]
                    here = painted[bisect_left(painted, first) : bisect_left(painted, last + 1)]
                    strokes = {face - first: self.strokes[face] for face in here}
                    shape = mesh_of(points[used], own.reshape(-1, 3), paint, strokes, self.tints, self.name)
                    self.objects[(home, f'{id_} {i}')] = (label, shape, [])
                    self.kids.append(((home, f'{id_} {i}'), np.eye(4)))
                shape = None
            elif 'support' in self.here.get('type', ''):
                shape = None
            else:
                shape = mesh_of(points, faces, self.paint, self.strokes, self.tints, self.name)
            self.objects[(home, id_)] = (self.here.get('name', ''), shape, self.kids)
            self.fresh({})


def matrix(text):
    m = np.eye(4)
    if text:
        m[:3] = np.array([float(v) for v in text.split()]).reshape(4, 3).T
    return m


def mesh_of(points, faces, paint, strokes, tints, name):
    if not len(faces):
        return None
    if faces.min() < 0 or faces.max() >= len(points):
        raise ValueError('a face without its point')
    if strokes:
        points, faces, paint = brushed.split(points, faces, paint, strokes, lambda n: (PAINTED, str(n - 1)))
    palette, seen = {}, {}
    for key in dict.fromkeys(paint):
        group = tints.get((name, key[0]), [])
        i = int(key[1])
        color = group[i] if i < len(group) else colors.PLAIN
        if not re.fullmatch('#[0-9a-f]{6}', color):
            color = colors.PLAIN
        seen[key] = palette.setdefault(color, len(palette))
    shape = surface.from_triangles(points, faces, [seen[p] for p in paint])
    step = 1e-6 * max(float(np.ptp(shape.points, axis=0).max()), 1e-6)
    return mend.facing_out(shape.once(step).welded(step)), [*palette]


def placed(objects, build, looks, changes):
    """Puts every object in its place. There are limits, because a few objects that contain each other can stand for
    billions."""
    out, count, faces = [], 0, 0

    def place(key, m, above, depth, look, away):
        """`away` collects what will be cut out of the object."""
        nonlocal count, faces
        if depth > 20 or key not in objects:
            raise Refused(DAMAGED)
        label, own, kids = objects[key]
        count += 1
        faces += len(own[0].sizes) if own else 0
        if count > MOST_PLACED or len(out) > MOST_APART or faces > MOST_FACES:
            raise Refused(TOO_BIG)
        name, tint, kind = look
        if kind == SETTING:
            return
        label = label or name or above
        if own and kind == NEGATIVE:
            away.append(own[0].moved(m))
        elif own:
            shape, palette = own[0].moved(m), own[1]
            if tint and colors.PLAIN in palette:
                # Unpainted faces get the part's filament. The same color may already be in the list, from painted
                # faces.
                names = [tint if c == colors.PLAIN else c for c in palette]
                palette = [*dict.fromkeys(names)]
                shape.colors = np.array([palette.index(c) for c in names], np.int32)[shape.colors]
            out.append((label, shape, palette))
        for child, where in kids:
            place(child, m @ where, label, depth + 1, looks.get((key[1], child[1]), look), away)

    for key, m in build:
        first, away = len(out), []
        place(key, m, '', 0, looks.get((key[1], key[1]), ('', None, '')), away)
        if away:
            out[first:] = [(label, without(shape, away), palette) for label, shape, palette in out[first:]]
        if heights := changes.get(key[1], changes.get('')):
            out[first:] = [(label, *layered.colored(*rest, heights)) for label, *rest in out[first:]]
    return out


def without(shape, away):
    from . import solid

    near = [a for a in away if (a.points.min(0) < shape.points.max(0)).all()]
    near = [a for a in near if (a.points.max(0) > shape.points.min(0)).all()]
    for cutter in near:
        # Surfaces that a cut exposes get the part's own color.
        cutter.colors = np.full(len(cutter.sizes), shape.colors[0])
    try:
        return solid.combine(shape, near, 'difference') if near else shape
    except Refused:
        # Ignore a cut that would leave nothing, or change nothing.
        return shape


def scaled(made, factor):
    """Scales the meshes themselves and not only their matrices, so that they are in real millimeters."""
    for part in made:
        m = parts.matrix(part)
        m[:3, 3] *= factor
        parts.place(part, m)
        points = np.empty(len(part.data.vertices) * 3, np.float32)
        part.data.attributes['position'].data.foreach_get('vector', points)
        part.data.attributes['position'].data.foreach_set('vector', points * np.float32(factor))
        part.data.update()
        parts.shrunk(part, factor)
