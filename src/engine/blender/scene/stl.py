"""Reads and writes STL files as slicers need them: closed, with points on one grid, and if asked for with one solid
per color."""

import os
import re

import numpy as np
from kit.heal import GRID, healed
from mathutils import Vector
from mathutils.bvhtree import BVHTree

from . import flat_paint, mend, parts, surface

SKIN = 0.8
"""How deep paint reaches into a part that prints in several colors, in mm"""
THIN = 1e-3
"""The depth of paint where there is no room for `SKIN`."""
ASLANT = 0.3
"""How directly the way from a painted point into the part must lead away from each face around it, where possible. 1
is straight away, 0 along the face."""
ROUNDS = 20
SLIVER = 1e-6
"""Area in mm². Faces smaller than this have no reliable normal."""
ROW = np.dtype([('normal', '<f4', 3), ('points', '<f4', (3, 3)), ('none', '<u2')])
TEXT = re.compile(rb'\s*solid\b(?=.*(?:\b(?:facet|vertex)\b|endsolid))', re.IGNORECASE | re.DOTALL)

HOLD = 'hold'
"""This word is written into the file if a part of the model starts in mid-air."""
HEAD = re.compile(r'Pelmora (hold )?needs:(.*)')


def save(path, shape, needs=()):
    """`needs`: the results of parts.needs and hanging.needs. They are written into the file itself, so that every
    copy has them."""
    triangles = shape.triangles()[0]
    p = shape.points.astype(np.float32)[triangles]
    normal = np.cross(p[:, 1] - p[:, 0], p[:, 2] - p[:, 0])
    length = np.linalg.norm(normal, axis=1, keepdims=True)
    rows = np.zeros(len(p), ROW)
    # Never write a normal of zeros. PrusaSlicer takes a file for text if no byte near its start is above 127,
    # and then can't load it. Zeros and round coordinates have only such bytes.
    rows['normal'] = np.where(length == 0, [0, 0, 1], normal / np.where(length == 0, 1, length))
    rows['points'] = p
    head = 'Pelmora hold needs:' if HOLD in needs else 'Pelmora needs:'
    head = ' '.join([head, *(need for need in needs if need != HOLD)])
    with open(path, 'wb') as file:
        file.write(head.encode().ljust(80) + np.array([len(rows)], '<u4').tobytes())
        file.write(rows.tobytes())


def needs(path):
    with open(path, 'rb') as file:
        match = HEAD.match(file.read(80).decode('latin1'))
    return match[2].split() + ([HOLD] if match[1] else []) if match else []


def load(path):
    """Reads a file's solids. Returns None if there are none. Blender's own importer isn't used, because it merges
    the points of solids that touch, which tears them open."""
    points = corners_of(path)
    span = np.ptp(points, axis=0).max() if len(points) else 0
    if not 0 < span < np.inf:
        return None
    shape = _solids(points, span)
    if shape and shape.open_edges():
        # Some programs write the same point slightly differently for each of its faces.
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
    # Scale the points first, so that they are merged equally well whatever the file's unit is.
    scale = 200 / span
    shape = _loose(points * scale).once(GRID)
    places, triangles = healed(shape.points, shape.triangles()[0])
    return surface.from_triangles(places / scale, triangles) if len(triangles) else None


def corners_of(path):
    """Returns the corners of all triangles, one after the other. Returns no corners for a text file that ends
    within a triangle, and for a binary file that was cut short. For all other files `readStl` in
    src/editor/core/stl.ts must return the same, because both read what is printed."""
    with open(path, 'rb') as file:
        head = file.read(1024)
        count = int.from_bytes(head[80:84], 'little')
        fit, over = divmod(os.fstat(file.fileno()).st_size - 84, ROW.itemsize)
        # Binary files may begin with "solid", too. Their size shows that they are binary.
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
    """All parts as one surface in the world, ready to print."""
    return surface.merged([parts.shape(p, True).printable() for p in chosen])


def in_colors(chosen):
    """True if the parts print in more than one color."""
    found = set()
    for part in chosen:
        if flat_paint.pictures(part):
            return True
        names = flat_paint.tints(part)
        found |= {names[min(int(c), len(names) - 1)] for c in np.unique(parts.shape(part, True).colors)}
    return len(found) > 1


def by_color(chosen):
    """One closed solid per color: {'#rrggbb': Surface}."""
    out = {}
    for part in chosen:
        shape, names = flat_paint.printed(part)
        for shell in shape.parted(shape.shells()):
            for slot, solid in split(shell).items():
                color = names[min(int(slot), len(names) - 1)]
                out.setdefault(color, []).append(solid.printable())
    return {color: surface.merged(found) for color, found in out.items()}


def split(shell):
    """Splits a painted solid into one solid per color. Paint becomes a thin skin, which is missing from the body."""
    used = np.unique(shell.colors)
    if len(used) == 1:
        return {used[0]: shell}
    t, owner = shell.triangles()
    slots = shell.colors[owner]
    p = shell.points
    normal = np.cross(p[t[:, 1]] - p[t[:, 0]], p[t[:, 2]] - p[t[:, 0]])
    area = np.linalg.norm(normal, axis=1)
    main = max(used, key=lambda c: area[slots == c].sum())
    # Every painted point gets one point below the surface. All colors around it share that point.
    flat = normal / np.maximum(area[:, None], 1e-12)
    flat[area < SLIVER] = 0
    inward, steep = _into(t, normal, flat, len(p))
    # From corners the way into the part is slanted. Go further there, so that the skin is equally thick.
    depth = np.where(steep > 0, SKIN / np.clip(steep, 0.5, 1), THIN)
    tree = BVHTree.FromPolygons(p.tolist(), t.tolist(), all_triangles=True)
    for i in np.unique(t[slots != main]):
        way = Vector(inward[i])
        hit = tree.ray_cast(Vector(p[i]) + way * 1e-3, way, 6 * SKIN)
        if hit[3]:
            depth[i] = min(depth[i], 0.4 * hit[3])
    n = len(p)
    # Where the surface crosses itself, no direction is safe. So stay within the part's box: a skin that reaches
    # below its foot couldn't be printed.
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
    """For each point, a direction into the part that leads away from all faces around it. Also returns how
    directly it leads away from the face where it does so least (see `ASLANT`). The mean normal wouldn't do:
    it follows the large faces of a slope, and would come out again through narrow faces below them."""
    way = np.zeros((count, 3))
    for i in range(3):
        np.add.at(way, t[:, i], -normal)
    has_normal = flat.any(1)
    t, flat = t[has_normal], flat[has_normal]
    left, side = t, flat
    for _ in range(ROUNDS):
        way = way / np.maximum(np.linalg.norm(way, axis=1, keepdims=True), 1e-12)
        short = np.maximum(ASLANT + np.einsum('ik,ijk->ij', side, way[left]), 0)
        if not short.any():
            break
        for i in range(3):
            np.add.at(way, left[:, i], -side * short[:, i : i + 1])
        # Repeat only for points that aren't done. All faces in each round would take seconds.
        again = np.isin(left, left[short > 0]).any(1)
        left, side = left[again], side[again]
    way /= np.maximum(np.linalg.norm(way, axis=1, keepdims=True), 1e-12)
    steep = np.ones(len(way))
    for i in range(3):
        np.minimum.at(steep, t[:, i], -(flat * way[t[:, i]]).sum(1))
    return way, steep


def _walls(t, n):
    """Triangles from the border of a patch down to its copy. The copy's points are numbered n higher."""
    a, b = t.reshape(-1), t[:, [1, 2, 0]].reshape(-1)
    forward, backward = a.astype(np.int64) * n + b, b.astype(np.int64) * n + a
    border = ~np.isin(forward, backward)
    a, b = a[border], b[border]
    return np.concatenate([np.stack([b, a, a + n], 1), np.stack([b, a + n, b + n], 1)])
