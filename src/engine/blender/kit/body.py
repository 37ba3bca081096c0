"""The one record that all of the engine passes around: a closed solid.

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
    """(N, 3) float64, millimetres, z up, front towards -y"""
    faces: np.ndarray
    """(M, 3) or (M, 4) int, anticlockwise seen from outside"""
    glow: object = 0.0
    """For pictures only: how strongly it shines, one number or one a point"""
    paint: tuple | None = None
    """Of a solid in several colours: their list, and the number of each triangle's"""
    piece: str = ''
    """What a build step took from its model is still that piece of it, however it is moved and changed"""
    lies: np.ndarray | None = None
    """How such a piece is printed, where that is known: what points to the right and what upwards then"""

    def triangles(self):
        f = np.asarray(self.faces)
        if f.shape[1] == 3:
            return f
        return np.concatenate([f[:, [0, 1, 2]], f[:, [0, 2, 3]]])

    def mapped(self, f):
        """f takes and gives (N, 3) points; it must not mirror."""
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
        # A slanted roof that gets steeper still lies flat.
        lies = None if self.lies is None else self.lies * [(x, y, z), (1 / x, 1 / y, 1 / z)]
        return replace(self, points=self.points * (x, y, z), faces=faces, lies=lies)

    def mirrored(self):
        """Left becomes right."""
        return self.scaled(-1, 1, 1)

    def named(self, name=None, color=None):
        paint = None if color else self.paint
        return replace(self, name=name or self.name, color=color or self.color, paint=paint)

    def volume(self):
        a, b, c = (self.points[self.triangles()[:, i]] for i in range(3))
        return float(np.einsum('ij,ij->i', a, np.cross(b, c)).sum() / 6)


def listed(bodies):
    """One list of a body, or of lists within lists: some functions give one body, others several."""
    if isinstance(bodies, Body):
        return [bodies]
    if isinstance(bodies, (str, dict, np.ndarray)) or not hasattr(bodies, '__iter__'):
        raise TypeError(f'this takes bodies, such as block or cake make them, not {type(bodies).__name__}')
    return [body for one in bodies for body in listed(one)]


def extent(bodies):
    """Lowest and highest corner around all bodies."""
    bodies = listed(bodies)
    return (
        np.min([b.points.min(0) for b in bodies], 0),
        np.max([b.points.max(0) for b in bodies], 0),
    )


def joined(name, color, bodies):
    """Several bodies as one; where they overlap, the slicer unites them."""
    points, faces, n = [], [], 0
    for b in bodies:
        points.append(b.points)
        faces.append(b.triangles() + n)
        n += len(b.points)
    return Body(name, color, np.concatenate(points), np.concatenate(faces))


def shells(bodies):
    """The triangles of every closed surface, (N, 3, 3) each."""
    out = []
    for b in bodies:
        t = b.triangles()
        of = surfaces(b)
        order = np.argsort(of, kind='stable')
        out += [b.points[t[part]] for part in np.split(order, np.nonzero(np.diff(of[order]))[0] + 1)]
    return out


def surfaces(body):
    """For each triangle the number of the closed surface that it belongs to."""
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
    """Without the loose crumbs that nearly equal outlines leave where they cross; `least` in mm³."""
    out = []
    for b in bodies:
        t, of = b.triangles(), surfaces(b)
        p = b.points[t]
        volume = np.bincount(of, np.einsum('ij,ij->i', p[:, 0], np.cross(p[:, 1], p[:, 2])) / 6)
        out.append(replace(b, faces=t[np.abs(volume[of]) > least]))
    return out
