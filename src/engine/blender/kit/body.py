"""A body: one closed solid with a name and a color. The whole engine passes these around.

Body('lid', '#d9402f', points, faces).moved(0, 0, 12)
lowest, highest = extent(bodies)
"""

from dataclasses import dataclass, replace
from math import cos, radians, sin

import numpy as np

AXES = {'x': (1, 2), 'y': (2, 0), 'z': (0, 1)}


@dataclass
class Body:
    name: str
    color: str
    """'#rrggbb'"""
    points: np.ndarray
    """(N, 3) float64, millimeters, z up, front towards -y"""
    faces: np.ndarray
    """(M, 3) or (M, 4) int, counterclockwise seen from outside"""
    glow: object = 0.0
    """How strongly the body glows in pictures: one number, or one per point. Prints ignore it."""
    paint: tuple | None = None
    """For a body in several colors: (list of colors, index into that list for each triangle)"""
    piece: str = ''
    """The piece of the owner's model that this body came from, or ''. It stays the same when the body is
    moved or changed."""
    lies: np.ndarray | None = None
    """The directions of the body that point right and up while it prints, if known"""

    def triangles(self):
        f = np.asarray(self.faces)
        if f.shape[1] == 3:
            return f
        return np.concatenate([f[:, [0, 1, 2]], f[:, [0, 2, 3]]])

    def mapped(self, f):
        """Moves the body's points with `f`, which takes and returns (N, 3) points. It must not mirror them,
        because the faces would then point inwards."""
        return replace(self, points=np.asarray(f(self.points), float))

    def moved(self, x=0, y=0, z=0):
        return replace(self, points=self.points + (x, y, z))

    def turned(self, axis, degrees, about=(0, 0, 0)):
        a, b = AXES[axis]
        c, s = cos(radians(degrees)), sin(radians(degrees))

        def turn(p):
            q = p.copy()
            q[:, a] = c * p[:, a] - s * p[:, b]
            q[:, b] = s * p[:, a] + c * p[:, b]
            return q

        lies = None if self.lies is None else turn(self.lies)
        return replace(self, points=turn(self.points - about) + about, lies=lies)

    def scaled(self, x, y=None, z=None):
        y, z = x if y is None else y, x if z is None else z
        faces = self.faces[:, ::-1] if x * y * z < 0 else self.faces
        # The up direction is a normal, so it scales inversely: a roof that gets steeper must still lie flat
        # on the bed.
        lies = None if self.lies is None else self.lies * [(x, y, z), (1 / x, 1 / y, 1 / z)]
        return replace(self, points=self.points * (x, y, z), faces=faces, lies=lies)

    def mirrored(self):
        return self.scaled(-1, 1, 1)

    def named(self, name=None, color=None):
        paint = None if color else self.paint
        return replace(self, name=name or self.name, color=color or self.color, paint=paint)

    def volume(self):
        a, b, c = (self.points[self.triangles()[:, i]] for i in range(3))
        return float(np.einsum('ij,ij->i', a, np.cross(b, c)).sum() / 6)


def listed(bodies):
    """Returns a flat list of bodies from a single body or from nested lists, because some functions return
    one body and others several."""
    if isinstance(bodies, Body):
        return [bodies]
    if isinstance(bodies, (str, dict, np.ndarray)) or not hasattr(bodies, '__iter__'):
        raise TypeError(f'this takes bodies, such as block or cake make them, not {type(bodies).__name__}')
    return [body for item in bodies for body in listed(item)]


def extent(bodies):
    """Returns the lowest and the highest corner of the box around all bodies."""
    bodies = listed(bodies)
    return (
        np.min([b.points.min(0) for b in bodies], 0),
        np.max([b.points.max(0) for b in bodies], 0),
    )


def joined(name, color, bodies):
    """Puts several bodies into one, without cutting them. Where they overlap, the slicer merges them."""
    points, faces, n = [], [], 0
    for b in bodies:
        points.append(b.points)
        faces.append(b.triangles() + n)
        n += len(b.points)
    return Body(name, color, np.concatenate(points), np.concatenate(faces))


def shells(bodies):
    """Returns the triangles of every closed surface, as (N, 3, 3) arrays."""
    out = []
    for b in bodies:
        t = b.triangles()
        owner = surfaces(b)
        order = np.argsort(owner, kind='stable')
        out += [b.points[t[part]] for part in np.split(order, np.nonzero(np.diff(owner[order]))[0] + 1)]
    return out


def surfaces(body):
    """Returns, for each triangle, the number of the closed surface that it belongs to."""
    t = body.triangles()
    label = np.arange(len(body.points))
    while True:
        new = label.copy()
        np.minimum.at(new, t.ravel(), np.repeat(label[t].min(1), 3))
        new = new[new]
        if (new == label).all():
            return label[t[:, 0]]
        label = new


def scrapless(bodies, least=0.15):
    """Removes loose crumbs smaller than `least` mm³. Nearly equal outlines leave these where they cross."""
    out = []
    for b in bodies:
        t, owner = b.triangles(), surfaces(b)
        p = b.points[t]
        volume = np.bincount(owner, np.einsum('ij,ij->i', p[:, 0], np.cross(p[:, 1], p[:, 2])) / 6)
        out.append(replace(b, faces=t[np.abs(volume[owner]) > least]))
    return out
