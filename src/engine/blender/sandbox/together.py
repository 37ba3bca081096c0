"""Assembles Library designs that consist of several pieces. The pieces lie side by side, as they print. The design's
picture shows them assembled, and comparing the two tells how each piece has to move.

A lot is a group of bodies that touch on the plate, so that they may come off it as one piece.
"""

from collections import Counter
from dataclasses import dataclass, replace

import numpy as np
from kit.body import Body, extent
from kit.place import way_to
from scene import solid, surface

NEAR = 0.3
APART = 8.0


def standing(bodies, show):
    """Returns for each body the number of its piece, and the 4 x 4 matrix that moves it into the assembled thing.
    Returns None for a single piece, or if the picture doesn't show how the pieces fit."""
    lot = lots(bodies)
    if not show or lot.max(initial=0) == 0:
        return None
    rest = list(show() if callable(show) else show)
    # Begin with the largest bodies, which show best where their lot has moved. Of many equal studs, each then stays
    # with its own lid.
    order = sorted(range(len(bodies)), key=lambda i: -len(bodies[i].points))
    pieces = []
    for i in order:
        near = [(k, piece) for k, piece in enumerate(pieces) if piece.lot == lot[i]]
        found = [(n, way) for n, other in enumerate(rest) if (way := way_to(bodies[i], other)) is not None]
        n, way = next(
            (candidate for candidate in found if any(alike(candidate[1], piece.way) for _, piece in near)),
            found[0] if found else (None, None),
        )
        if way is not None:
            del rest[n]
        same_piece = [piece for _, piece in near if way is not None and alike(way, piece.way)]
        # Pictures aren't always exact. Bodies that touch on the plate are one piece anyway.
        same_piece = same_piece or [piece for _, piece in near if piece.touches(bodies[i])]
        if same_piece:
            same_piece[0].members.append(i)
        else:
            pieces.append(Piece(lot[i], way, [i], bodies))
    known = [piece for piece in pieces if piece.way is not None]
    if len(known) < 2 or all(alike(piece.way, known[0].way) for piece in known):
        return None
    box = extent([piece.there() for piece in known])
    beside = box[1][0]
    for piece in pieces:
        if piece.way is None:
            # A pin that the picture doesn't show is put beside the assembled thing.
            low, high = extent([bodies[i] for i in piece.members])
            piece.way = shift(beside + APART - low[0], box[0][1] - low[1], box[0][2] - low[2])
            beside += APART + high[0] - low[0]
    down = shift(*(-(box[0] + box[1])[:2] / 2), -box[0][2])
    place = {i: (k, down @ piece.way) for k, piece in enumerate(pieces) for i in piece.members}
    return [place[i] for i in range(len(bodies))]


@dataclass
class Piece:
    lot: int
    way: np.ndarray | None
    members: list
    bodies: list

    def touches(self, body):
        return touch([self.bodies[i] for i in self.members], body)

    def there(self):
        points = np.concatenate([self.bodies[i].points for i in self.members])
        return Body('', '', points @ self.way[:3, :3].T + self.way[:3, 3], np.zeros((0, 3), int))


def touch(bodies, body):
    shape = surface.from_bodies([body])[0]
    return any(solid.overlap(surface.from_bodies([b])[0], shape) for b in bodies)


def assembled(bodies):
    """Moves a design's bodies into the assembled thing. Those of its largest piece come first."""
    volume = Counter()
    for b in bodies:
        volume[b.place[0]] += b.volume()
    out = []
    for b in sorted(bodies, key=lambda b: b.place[0] != max(volume, key=volume.get)):
        k, way = b.place
        points = b.points @ way[:3, :3].T + way[:3, 3]
        out.append(replace(b, points=points, piece=str(k), lies=way[:3, [0, 2]].T))
    return out


def by_piece(bodies, more=()):
    """Groups the bodies by the piece that they belonged to. Each group is a pair: its old bodies, and the new ones
    that touch it."""
    found = {}
    for b in bodies:
        if b.piece:
            found.setdefault(b.piece, ([], []))[0].append(b)
    if not found:
        return [(bodies, list(more))]
    rows, new = list(found.values()), [b for b in bodies if not b.piece] + list(more)
    if len(rows) == 1:
        return [(rows[0][0], new)]
    while new:
        # A new body may touch only another new body, such as a knob on a new stem.
        ways = ((i, row) for i, b in enumerate(new) for row in rows if touch([*row[0], *row[1]], b))
        i, row = next(ways, (0, rows[0]))
        row[1].append(new.pop(i))
    return rows


def print_rotation(along, up):
    """The 4 x 4 rotation that turns a piece as it prints: `along` becomes the X axis and `up` the Z axis."""
    x, z = along / np.linalg.norm(along), up / np.linalg.norm(up)
    out = np.eye(4)
    out[:3, :3] = x, np.cross(z, x), z
    return out


def shift(*by):
    out = np.eye(4)
    out[:3, 3] = by
    return out


def alike(a, b):
    # `b` is None for a piece that the picture doesn't show.
    return b is not None and np.allclose(a, b, atol=0.1)


def lots(bodies):
    """Returns the number of each body's lot, which is a group of bodies whose boxes touch."""
    low = np.array([b.points.min(0) for b in bodies]) - NEAR
    high = np.array([b.points.max(0) for b in bodies]) + NEAR
    a, b = np.nonzero((low[:, None] <= high[None]).all(2) & (low[None] <= high[:, None]).all(2))
    return np.unique(surface.linked(len(bodies), a, b), return_inverse=True)[1]
