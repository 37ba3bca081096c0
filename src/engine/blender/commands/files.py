import errno
import os
import re

import bpy
import numpy as np
from commands import command
from scene import colors, glb as glb_file, hanging
from scene import laid, layers, parts, stl as stl_file, surface
from wire import Refused


# The last bytes of a complete compressed project file.
WHOLE = b'\xb1\xea\x92\x8f'


def _save(path, compress):
    layers.drop_unused()
    bpy.ops.wm.save_as_mainfile(filepath=path, copy=True, compress=compress, check_existing=False)
    if compress:
        # Blender doesn't notice if the disk is full when it writes the end of a compressed file. So check that the
        # end is there.
        with open(path, 'rb') as file:
            file.seek(-min(4, os.path.getsize(path)), os.SEEK_END)
            if file.read() != WHOLE:
                raise OSError(errno.ENOSPC, 'disk full')


@command('blend')
def blend(path):
    _save(path, compress=True)
    return {'photos': parts.photos()}


@command('edit_snapshot')
def edit_snapshot(path):
    _save(path, compress=False)


@command('glb')
def glb(path, units='m'):
    glb_file.write(path, parts.solid(), units == 'mm', normals=True)


@command('edit_glb')
def edit_glb(path):
    glb_file.write(path, parts.every())


def picked(ids):
    """Returns the parts to print: a figure with everything that it wears, and a whole model with its supports."""
    found = parts.dressed(ids)
    whole = all(p in found for p in parts.model())
    return [p for p in parts.printed() if whole or p in found]


@command('stl')
def stl(path, ids=None, colors=False, mini=False):
    chosen = parts.every(['mini']) if mini else picked(ids) if ids else parts.printed()
    with laid.out(chosen):
        shape = stl_file.whole(chosen) if chosen else None
        if not shape or not len(shape.sizes):
            raise Refused("There's nothing printable in the model yet.")
        stl_file.save(path, shape, hanging.needs(chosen))
        found = stl_file.by_color(chosen) if colors else {}
    if not colors:
        return None
    if len(found) > 1:
        for i, solid in enumerate(found.values()):
            stl_file.save(f'{os.path.splitext(path)[0]}.c{i}.stl', solid)
    return {'colors': [c.upper() for c in found], 'apart': laid.needed(chosen)}


@command('obj')
def obj(path, plain=True):
    """Writes a closed solid for each color of a part, and a material file. `plain=False` writes nothing for a model
    with a single color."""
    chosen = parts.printed()
    if not chosen:
        raise Refused("There's nothing printable in the model yet.")
    if not plain and not stl_file.in_colors(chosen):
        return
    base = os.path.splitext(path)[0]
    seen, at = [], 1
    with laid.out(chosen), open(path, 'w', encoding='utf-8', newline='\n') as file:
        file.write(f'mtllib {os.path.basename(base)}.mtl\n')
        for part in chosen:
            label = re.sub(r'[^\w-]+', '_', parts.facts(part)['name'])
            for color, solid in stl_file.by_color([part]).items():
                seen += [color] if color not in seen else []
                file.write(f'o {label}\nusemtl {color[1:]}\n')
                file.write(lines('v %.4f %.4f %.4f\n', solid.points))
                file.write(lines('f %d %d %d\n', solid.triangles()[0] + at))
                at += len(solid.points)
    with open(base + '.mtl', 'w', encoding='utf-8', newline='\n') as file:
        for c in seen:
            tint = ' '.join(f'{v:.6f}' for v in colors.linear(c)[:3])
            file.write(f'newmtl {c[1:]}\nKd {tint}\n')


def lines(form, rows):
    """Formats all rows in one call, which is ten times as fast as one by one."""
    return form * len(rows) % tuple(rows.reshape(-1).tolist())


@command('pieces')
def pieces(path, every=False):
    """Writes one STL per piece, each lying on the plate by itself. `every` makes each part a piece of its own."""
    chosen = parts.printed()
    if not every and not laid.needed(chosen):
        return {'files': []}
    groups = [[i] for i in range(len(chosen))] if every else laid.groups(chosen)
    with laid.out(chosen):
        shapes = [stl_file.whole([chosen[i] for i in g]) for g in groups]
    files = []
    for group, shape in zip(groups, shapes):
        # The largest part names the piece: it is a truck, not the letters on its door.
        largest = max((chosen[i] for i in group), key=lambda p: np.prod(p.dimensions))
        name = re.sub(r'[^\w -]+', '', parts.facts(largest)['name']).strip()[:40] or 'Piece'
        os.makedirs(path, exist_ok=True)
        file = f'{len(files) + 1:02d} {name}.stl'
        stl_file.save(os.path.join(path, file), in_middle(shape), parts.needs([chosen[i] for i in group]))
        files.append(file)
    return {'files': files}


def in_middle(shape):
    """Moves the shape to the middle of the plate."""
    low, high = shape.points.min(0), shape.points.max(0)
    shape.points = shape.points - [*((low + high) / 2)[:2], low[2]]
    return shape


@command('plates')
def plates(path):
    """Writes one STL per plate, for a model that doesn't fit on one."""
    files = []
    for n, chosen in enumerate(laid.plates(parts.printed()), 1):
        os.makedirs(path, exist_ok=True)
        files.append(f'plate_{n}.stl')
        with laid.out(chosen):
            shape, needs = in_middle(stl_file.whole(chosen)), hanging.needs(chosen)
        stl_file.save(os.path.join(path, files[-1]), shape, needs)
    return {'files': files}


@command('edit_holes')
def edit_holes():
    """Counts the hole blocks that were not cut out. They are saved with the project, but must not appear as solid
    blocks when it is opened in Blender."""
    for part in parts.every(['hole']):
        part.display_type, part.hide_render = 'WIRE', True
    return {'holes': len(parts.every(['hole']))}


@command('mesh_get')
def mesh_get(part, path):
    found = parts.find(part)
    levels = parts.facts(found).get('levels')
    if levels and levels['now'] < levels['count'] - 1:
        shape = surface.read(found[f'level {levels["now"]}'])
    else:
        shape = parts.shape(found, plain=True)
    # Order the corners so that the page splits faces into the same triangles as the engine. Pictures lie just above
    # the surface, and would partly sink into other triangles.
    quad, rings = shape.quads()
    corners = shape.corners.copy()
    corners[shape.starts()[quad][:, None] + [0, 1, 2, 3]] = rings
    large = shape.faces_kept(shape.sizes > 4, False).triangles()[0]
    with open(path, 'wb') as file:
        head = [0x4D4D4C50, 1, len(shape.points), len(corners), len(shape.sizes), len(large), 0, 0]
        file.write(np.array(head, '<u4').tobytes())
        for data, kind in (
            (shape.points, '<f4'),
            (corners, '<i4'),
            (shape.sizes, '<u2'),
            (shape.colors, '<u2'),
            (large, '<i4'),
        ):
            file.write(data.astype(kind).tobytes())
