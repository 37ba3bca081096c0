"""Everything written to a file of its own."""

import os

import bpy
from commands import command
from scene import glb as glb_file
from scene import parts, stl as stl_file
from wire import Refused


@command('blend')
def blend(path):
    bpy.ops.wm.save_as_mainfile(filepath=path, copy=True, compress=True, check_existing=False)
    return {'photos': parts.photos()}


@command('edit_snapshot')
def edit_snapshot(path):
    bpy.ops.wm.save_as_mainfile(filepath=path, copy=True, compress=False, check_existing=False)


@command('glb')
def glb(path, units='m'):
    glb_file.write(path, parts.solid(), units == 'mm', normals=True)


@command('edit_glb')
def edit_glb(path):
    glb_file.write(path, parts.every())


@command('stl')
def stl(path, ids=None, colors=False, mini=False):
    chosen = parts.every(['mini']) if mini else [p for p in parts.solid() if not ids or parts.id_of(p) in ids]
    shape = stl_file.whole(chosen) if chosen else None
    if not shape or not len(shape.sizes):
        raise Refused("There's nothing printable in the model yet.")
    stl_file.save(path, shape)
    if not colors:
        return None
    found = stl_file.by_color(chosen)
    if len(found) > 1:
        for i, solid in enumerate(found.values()):
            stl_file.save(f'{os.path.splitext(path)[0]}.c{i}.stl', solid)
    return {'colors': [c.upper() for c in found]}


@command('mesh_get')
def mesh_get(part, path):
    import numpy as np

    shape = parts.shape(parts.find(part), plain=True)
    with open(path, 'wb') as file:
        head = [0x4D4D4C50, 1, len(shape.points), len(shape.corners), len(shape.sizes), 0, 0, 0]
        file.write(np.array(head, '<u4').tobytes())
        for data, kind in (
            (shape.points, '<f4'),
            (shape.corners, '<i4'),
            (shape.sizes, '<u2'),
            (shape.colors, '<u2'),
        ):
            file.write(data.astype(kind).tobytes())
