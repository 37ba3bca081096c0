"""Simple solids. They stand on z = 0 around the middle. `size` is their width, depth and height."""

from math import pi

import numpy as np

from . import surface


def _faces(points, faces):
    corners = np.array([p for f in faces for p in f], np.int32)
    sizes = np.array([len(f) for f in faces], np.int32)
    return surface.Surface(np.array(points, float), corners, sizes, np.zeros(len(sizes), np.int32))


def box(size):
    x, y, z = size[0] / 2, size[1] / 2, size[2]
    points = [(a, b, c) for c in (0, z) for a, b in ((-x, -y), (x, -y), (x, y), (-x, y))]
    return _faces(
        points, [(3, 2, 1, 0), (4, 5, 6, 7), (0, 1, 5, 4), (1, 2, 6, 5), (2, 3, 7, 6), (3, 0, 4, 7)]
    )


def wedge(size):
    """A ramp, low in front."""
    x, y, z = size[0] / 2, size[1] / 2, size[2]
    points = [(-x, -y, 0), (x, -y, 0), (x, y, 0), (-x, y, 0), (x, y, z), (-x, y, z)]
    return _faces(points, [(3, 2, 1, 0), (0, 1, 4, 5), (1, 2, 4), (2, 3, 5, 4), (3, 0, 5)])


def lathe(profile, n=96):
    """Turns a profile of (radius, z) around the z axis. It runs from bottom to top. A radius of 0 closes the solid
    there."""
    angle = np.arange(n) * 2 * pi / n
    points, rings = [], []
    for r, z in profile:
        if r:
            rings.append([len(points) + i for i in range(n)])
            points += [(r * np.cos(a), r * np.sin(a), z) for a in angle]
        else:
            rings.append([len(points)])
            points.append((0, 0, z))
    faces = []
    for low, high in zip(rings, rings[1:]):
        for i in range(n):
            j = (i + 1) % n
            if len(low) == 1:
                faces.append((low[0], high[j], high[i]))
            elif len(high) == 1:
                faces.append((low[i], low[j], high[0]))
            else:
                faces.append((low[i], low[j], high[j], high[i]))
    if len(rings[0]) > 1:
        faces.append(rings[0][::-1])
    if len(rings[-1]) > 1:
        faces.append(rings[-1])
    return _faces(points, faces)


def _fit(shape, size):
    low, high = shape.points.min(0), shape.points.max(0)
    shape.points = (shape.points - [*((low + high) / 2)[:2], low[2]]) * (np.array(size) / (high - low))
    return shape


def cylinder(size):
    return _fit(lathe([(1, 0), (1, 1)]), size)


def cone(size):
    return _fit(lathe([(1, 0), (0, 1)]), size)


def sphere(size):
    t = np.linspace(-pi / 2, pi / 2, 33)
    return _fit(lathe([(0, -1), *zip(np.cos(t[1:-1]), np.sin(t[1:-1])), (0, 1)], 64), size)


def ring(size):
    """A ring around the z axis. It is as thick as it is high."""
    thick = min(size[2], size[0] * 0.48, size[1] * 0.48) / 2
    n, m = 96, 32
    a, b = np.arange(n) * 2 * pi / n, np.arange(m) * 2 * pi / m
    r = np.ones(m) + np.cos(b) * thick / (size[0] / 2 - thick)
    points = [(r[j] * np.cos(i), r[j] * np.sin(i), np.sin(b[j])) for i in a for j in range(m)]
    faces = [
        (i * m + j, (i + 1) % n * m + j, (i + 1) % n * m + (j + 1) % m, i * m + (j + 1) % m)
        for i in range(n)
        for j in range(m)
    ]
    return _fit(_faces(points, faces), size)


MAKERS = {'box': box, 'wedge': wedge, 'cylinder': cylinder, 'cone': cone, 'sphere': sphere, 'ring': ring}
