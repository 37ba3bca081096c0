"""STL files as slicers like them: closed, rounded alike everywhere, one solid for each colour when asked."""

import os
import re

import numpy as np
from kit.heal import GRID, healed
from mathutils import Vector
from mathutils.bvhtree import BVHTree

from . import flat_paint, mend, parts, surface

SKIN = 0.8
"""How deep paint reaches into a part that prints in several colours."""
THIN = 1e-3
"""The same where there is no room for it"""
ASLANT = 0.3
"""At least this straight the skin's inside lies behind each face, where there is such a place"""
ROUNDS = 20
SLIVER = 1e-6
"""Faces so small have no side that could be told."""
ROW = np.dtype([('normal', '<f4', 3), ('points', '<f4', (3, 3)), ('none', '<u2')])
TEXT = re.compile(rb'\s*solid\b(?=.*(?:\b(?:facet|vertex)\b|endsolid))', re.IGNORECASE | re.DOTALL)

HOLD = 'hold'
"""Needed by a model of which a part begins in the air."""
HEAD = re.compile(r'Pelmora (hold )?needs:(.*)')


def save(path, shape, needs=()):
    """`needs`: as parts.needs and hanging.needs have them. They stand in the file itself, so that whoever copies it takes them along."""
    triangles = shape.triangles()[0]
    p = shape.points.astype(np.float32)[triangles]
    normal = np.cross(p[:, 1] - p[:, 0], p[:, 2] - p[:, 0])
    length = np.linalg.norm(normal, axis=1, keepdims=True)
    rows = np.zeros(len(p), ROW)
    # Never zero: slicers take a file whose first numbers are all round for text.
    rows['normal'] = np.where(length == 0, [0, 0, 1], normal / np.where(length == 0, 1, length))
    rows['points'] = p
    head = 'Pelmora hold needs:' if HOLD in needs else 'Pelmora needs:'
    head = ' '.join([head, *(need for need in needs if need != HOLD)])
    with open(path, 'wb') as file:
        file.write(head.encode().ljust(80) + np.array([len(rows)], '<u4').tobytes())
        file.write(rows.tobytes())


def needs(path):
    with open(path, 'rb') as file:
        said = HEAD.match(file.read(80).decode('latin1'))
    return said[2].split() + ([HOLD] if said[1] else []) if said else []


def load(path):
    """A file's solids; None if it has none that could be told. Blender would weld those that touch, and so tear them open."""
    points = corners_of(path)
    span = np.ptp(points, axis=0).max() if len(points) else 0
    if not 0 < span < np.inf:
        return None
    shape = _solids(points, span)
    if shape and shape.open_edges():
        # Some programs write a point a hair beside itself for each of its faces.
        points = surface.gathered(points, 1e-6 * span)
        shape = _solids(points, span)
    if not shape:
        return None
    if shape.open_edges():
        shape = _loose(points).once(1e-6 * span).welded(1e-6 * span)
    return mend.facing_out(shape if shape.volume() > 0 else shape.flipped())


def _loose(points):
    return surface.from_triangles(points, np.arange(len(points)).reshape(-1, 3))


def _solids(points, span):
    # Welded as finely whatever the file's unit is.
    scale = 200 / span
    shape = _loose(points * scale).once(GRID)
    places, triangles = healed(shape.points, shape.triangles()[0])
    return surface.from_triangles(places / scale, triangles) if len(triangles) else None


def corners_of(path):
    """Those of its triangles, one after the other; none of a text that breaks off within one, or of a binary file that was
    cut short. Else `readStl` in src/editor/core/stl.ts has to find the same: what is printed is read by both."""
    with open(path, 'rb') as file:
        head = file.read(1024)
        count = int.from_bytes(head[80:84], 'little')
        fit, over = divmod(os.fstat(file.fileno()).st_size - 84, ROW.itemsize)
        # Binary ones may begin with "solid", too: their size tells.
        if fit > 0 and ((count == fit and not over) or not TEXT.match(head)):
            file.seek(84)
            count = 0 if count > fit else count or fit
            return np.fromfile(file, ROW, count)['points'].reshape(-1, 3).astype(float)
        file.seek(0)
        found = re.findall(rb'vertex\s+(\S+\s+\S+\s+\S+)', file.read(), re.IGNORECASE)
    try:
        return np.fromstring(b' '.join(found), sep=' ').reshape(-1, 3, 3).reshape(-1, 3)
    except ValueError:
        return np.zeros((0, 3))


def whole(chosen):
    """All parts in the world, ready to print."""
    return surface.merged([parts.shape(p, True).printable() for p in chosen])


def in_colors(chosen):
    """Whether it prints in more than one."""
    found = set()
    for part in chosen:
        if flat_paint.pictures(part):
            return True
        names = flat_paint.tints(part)
        found |= {names[min(int(c), len(names) - 1)] for c in np.unique(parts.shape(part, True).colors)}
    return len(found) > 1


def by_color(chosen):
    """A closed solid for each colour: {'#rrggbb': Surface}."""
    out = {}
    for part in chosen:
        shape, names = flat_paint.printed(part)
        for shell in shape.parted(shape.shells()):
            for slot, solid in split(shell).items():
                color = names[min(int(slot), len(names) - 1)]
                out.setdefault(color, []).append(solid.printable())
    return {color: surface.merged(found) for color, found in out.items()}


def split(shell):
    """A painted solid as one solid for each colour: paint becomes a skin, and the body lacks just that."""
    used = np.unique(shell.colors)
    if len(used) == 1:
        return {used[0]: shell}
    t, owner = shell.triangles()
    slots = shell.colors[owner]
    p = shell.points
    normal = np.cross(p[t[:, 1]] - p[t[:, 0]], p[t[:, 2]] - p[t[:, 0]])
    area = np.linalg.norm(normal, axis=1)
    main = max(used, key=lambda c: area[slots == c].sum())
    # Every painted point gets one place below the surface, shared by all colours around it.
    flat = normal / np.maximum(area[:, None], 1e-12)
    flat[area < SLIVER] = 0
    inward, steep = _into(t, normal, flat, len(p))
    # Corners go in aslant: further, so that the skin is as thick there.
    depth = np.where(steep > 0, SKIN / np.clip(steep, 0.5, 1), THIN)
    tree = BVHTree.FromPolygons(p.tolist(), t.tolist(), all_triangles=True)
    for i in np.unique(t[slots != main]):
        way = Vector(inward[i])
        hit = tree.ray_cast(Vector(p[i]) + way * 1e-3, way, 6 * SKIN)
        if hit[3]:
            depth[i] = min(depth[i], 0.4 * hit[3])
    n = len(p)
    # Where the surface crosses itself no way is safe. Below its foot a model couldn't be printed.
    places = np.concatenate([p, np.clip(p + inward * depth[:, None], p.min(0), p.max(0))])
    out = {}
    painted = t[slots != main]
    for c in used:
        mine = t[slots == c]
        if c == main:
            faces = [mine, painted + n, _walls(painted, n)[:, ::-1]]
        else:
            faces = [mine, mine[:, ::-1] + n, _walls(mine, n)]
        faces = np.concatenate(faces)
        solid = surface.from_triangles(places, faces, c)
        out[c] = solid.faces_kept(np.ones(len(faces), bool))
    return out


def _into(t, normal, flat, count):
    """For each point a way that leads behind all faces around it, and how straight it goes into the one it meets most
    aslant. The large faces of a slope would lead out again below the narrow ones of the cut under it."""
    way = np.zeros((count, 3))
    for i in range(3):
        np.add.at(way, t[:, i], -normal)
    told = flat.any(1)
    t, flat = t[told], flat[told]
    left, side = t, flat
    for _ in range(ROUNDS):
        way = way / np.maximum(np.linalg.norm(way, axis=1, keepdims=True), 1e-12)
        short = np.maximum(ASLANT + np.einsum('ik,ijk->ij', side, way[left]), 0)
        if not short.any():
            break
        for i in range(3):
            np.add.at(way, left[:, i], -side * short[:, i : i + 1])
        # Most points are done at once: all faces in each round would take seconds.
        again = np.isin(left, left[short > 0]).any(1)
        left, side = left[again], side[again]
    way /= np.maximum(np.linalg.norm(way, axis=1, keepdims=True), 1e-12)
    steep = np.ones(len(way))
    for i in range(3):
        np.minimum.at(steep, t[:, i], -(flat * way[t[:, i]]).sum(1))
    return way, steep


def _walls(t, n):
    """Triangles from the border of a patch down to its copy, whose points are numbered n higher."""
    a, b = t.reshape(-1), t[:, [1, 2, 0]].reshape(-1)
    there, back = a.astype(np.int64) * n + b, b.astype(np.int64) * n + a
    border = ~np.isin(there, back)
    a, b = a[border], b[border]
    return np.concatenate([np.stack([b, a, a + n], 1), np.stack([b, a + n, b + n], 1)])
