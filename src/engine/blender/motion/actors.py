"""The actors: things that move in a video. Each has `shown` (the objects to film), `seconds`, `show(t)`, `end()`,
and `room(points)`, which returns the points that must be in the picture."""

from math import cos, pi, sin

import bpy
import numpy as np
from mathutils import Matrix
from scene import flat_paint, parts, shapes, slice, surface
from wire import Refused

from . import cloth

CLOTHS = {'red': '#b3262e', 'white': '#f2efe8', 'black': '#26262b', 'blue': '#2c5fa8', 'gold': '#c99a2e'}


def make(spec, fps, small=False):
    if small:
        Cloth.GRID = 24
    return KINDS[spec['kind']](spec, fps)


class Still:
    """Only the camera moves."""

    def __init__(self, spec, fps):
        self.spec, self.fps = spec, fps
        self.seconds = float(spec.get('seconds', 4))
        self.shown = parts.solid()
        self.homes = [(p, p.matrix_basis.copy()) for p in self.shown]

    def room(self, points):
        return points

    def reach(self, moments):
        """Yields the points of everything at these moments, from 0 to 1."""
        for u in moments:
            self.show(self.seconds * u)
            yield from (parts.shape(p, True).points[::40] for p in self.shown)

    def show(self, t):
        pass

    def end(self):
        """Restores the model."""
        for part, place in self.homes:
            part.matrix_basis = place


class Figure(Still):
    """A starter figure, posed from moment to moment."""

    def __init__(self, spec, fps):
        super().__init__(spec, fps)
        from figure import api

        part = parts.find(spec['part'])
        if parts.facts(part)['kind'] != 'figure':
            raise Refused('Pick a figure first.')
        self.film = api.Film(part, spec)
        self.seconds = self.film.seconds

    def room(self, points):
        return np.concatenate([points, *self.reach(np.arange(8) / 8)])

    def show(self, t):
        self.film.show(t)

    def end(self):
        self.film.end()


def chosen(spec):
    ids = spec.get('ids') or []
    return [p for p in parts.solid() if not ids or parts.id_of(p) in ids]


class Logo(Still):
    """Lettering and logos that fly in, bounce, break or build themselves."""

    def __init__(self, spec, fps):
        super().__init__(spec, fps)
        moving = chosen(spec)
        low, high = parts.bounds(moving)
        self.size, self.middle, self.floor = float(np.linalg.norm(high - low)), (low + high) / 2, low[2]
        self.motion = spec['motion']
        if self.motion in ('shatter', 'assemble'):
            moving = self.broken(moving, int(spec.get('pieces', 24)))
        self.moving = [(o, np.array(o.matrix_basis)) for o in moving]
        luck = np.random.default_rng(4)
        self.ways = luck.normal(size=(len(moving), 3))
        self.spins = luck.normal(size=(len(moving), 3))

    def broken(self, moving, count):
        """Cuts the parts into pieces, which are filmed in their place."""
        # A video can show more colors than a printer has.
        flat_paint.flatten(moving, 64)
        found = []
        for part in moving:
            found.append((parts.shape(part, True), parts.palette(part)))
        luck = np.random.default_rng(7)
        for _ in range(count * 3):
            if len(found) >= count:
                break
            found.sort(key=lambda f: -abs(f[0].volume()))
            shape, names = found.pop(0)
            long = np.ptp(shape.points, axis=0)
            normal = np.eye(3)[long.argmax()] + luck.normal(size=3) * 0.45
            at = (shape.points.min(0) + shape.points.max(0)) / 2 + luck.normal(size=3) * long * 0.06
            found += [(half, names) for half in slice.halves(shape, at, normal) if len(half.sizes)]
        self.shown = [p for p in self.shown if p not in moving]
        out = []
        for shape, names in found:
            middle = (shape.points.min(0) + shape.points.max(0)) / 2
            shape.points = shape.points - middle
            m = np.eye(4)
            m[:3, 3] = middle
            out.append(parts.make('piece', shape, names, matrix=m))
        self.shown += out
        return out

    def room(self, points):
        """A path must be visible as a whole. Things that fly or fall in may start outside of the picture."""
        since = {'fly': 1, 'bounce': 0.35, 'assemble': 0.65}.get(self.motion, 0)
        seen = np.concatenate([points, *self.reach(np.linspace(since, 1, 12))])
        # The studio puts its floor at the lowest of these points, so none may be below the model's own floor.
        return np.maximum(seen, (-np.inf, -np.inf, self.floor))

    def show(self, t):
        u = min(t / self.seconds, 1)
        for i, (o, home) in enumerate(self.moving):
            o.matrix_basis = Matrix((self.placed(i, home, u)).tolist())

    def placed(self, i, home, u):
        move = np.eye(4)
        if self.motion == 'fly':
            way = {'left': (-1, 0, 0), 'right': (1, 0, 0), 'top': (0, 0, 1), 'back': (0, 1, 0.3)}[
                self.spec['from']
            ]
            # The parts come one after the other. Each moves a little past its goal and back.
            v = np.clip((u * 1.5 - 0.5 * i / max(len(self.moving), 1)) / 0.8, 0, 1) - 1
            near = 1 + 2.2 * v**3 + 1.2 * v * v
            move[:3, 3] = np.array(way) * self.size * 2.2 * (1 - near)
        elif self.motion == 'bounce':
            v = np.clip(u * 1.3 - 0.25 * i / max(len(self.moving), 1), 0, 1)
            high, start, length = 1.0, 0.0, 0.36
            z = 0.0
            while start < 1 and high > 0.01:
                if start == 0 and v < length:
                    z = high * (1 - (v / length) ** 2)
                elif start and start <= v < start + length:
                    w = (v - start) / length
                    z = high * 4 * w * (1 - w)
                start += length
                length *= 0.62 if start > 0.37 else 1.0
                high *= 0.3
            move[2, 3] = z * self.size * 1.2
        elif self.motion == 'path':
            a = 2 * pi * u
            x, y, z = {
                'circle': (sin(a), cos(a) - 1, 0),
                'wave': (sin(a), 0, 0.5 * sin(2 * a)),
                'figure8': (sin(a), 0.6 * sin(2 * a), 0),
                'arc': (-cos(pi * u), 0, sin(pi * u)),
            }[self.spec['path']]
            move[:3, 3] = np.array([x, y, z]) * self.size * 0.45
        else:
            # Assembling is shattering, played backwards.
            v = u if self.motion == 'shatter' else 1 - u
            v = max(0, (v - 0.18) / 0.82) if self.motion == 'shatter' else max(0, (v - 0.12) / 0.88)
            out = home[:3, 3] - self.middle
            way = out / max(np.linalg.norm(out), 1e-6) + 0.45 * self.ways[i]
            drop = self.motion == 'shatter'
            fly = way * self.size * 0.75 * v - np.array([0, 0, 1.6 * self.size * v * v if drop else 0])
            fly[2] = max(fly[2], self.floor - home[2, 3] + 0.02 * self.size)
            angle = self.spins[i] * 2.5 * v
            turn = np.array(
                Matrix.Rotation(angle[0], 3, 'X')
                @ Matrix.Rotation(angle[1], 3, 'Y')
                @ Matrix.Rotation(angle[2], 3, 'Z')
            )
            out = home.copy()
            out[:3, :3] = turn @ home[:3, :3]
            out[:3, 3] += fly
            return out
        return move @ home


SOLID = 2.0
"""In meters. Blender's physics is made for things of this size, so the model is scaled to it."""


class Drop(Still):
    """Drops the model onto the floor, as a whole or part by part."""

    def __init__(self, spec, fps):
        super().__init__(spec, fps)
        moving = chosen(spec)
        low, high = parts.bounds(moving)
        size = float(np.linalg.norm(high - low))
        k = SOLID / size
        groups = [[p] for p in moving] if spec.get('apart') else [moving]
        scene = bpy.data.scenes.new('drop')
        made = []
        bpy.context.window.scene = scene
        scene.render.fps = fps
        bpy.ops.rigidbody.world_add()
        world = scene.rigidbody_world
        world.substeps_per_frame, world.solver_iterations = 20, 20
        frames = round(self.seconds * fps)
        world.point_cache.frame_end = frames + 10
        scene.frame_end = frames + 10

        def body(shape, kind, hull):
            o = bpy.data.objects.new('body', surface.write(shape))
            scene.collection.objects.link(o)
            made.append(o)
            bpy.context.view_layer.objects.active = o
            bpy.ops.rigidbody.object_add(type=kind)
            o.rigid_body.collision_shape = hull
            o.rigid_body.use_margin, o.rigid_body.collision_margin = True, 0.004
            o.rigid_body.restitution = float(spec.get('bounce', 0.4))
            o.rigid_body.friction = 0.6
            return o

        # The physics puts a box around the object's origin, so its surface has to be there, too.
        floor = shapes.box((60, 60, 1))
        floor.points[:, 2] -= 0.5
        body(floor, 'PASSIVE', 'BOX').location = (0, 0, -0.5)
        luck = np.random.default_rng(3)
        self.rows = []
        for i, group in enumerate(groups):
            shape = surface.merged([parts.shape(p, True) for p in group])
            middle = (shape.points.min(0) + shape.points.max(0)) / 2
            shape.points = (shape.points - middle) * k
            o = body(shape, 'ACTIVE', 'CONVEX_HULL')
            at = (middle - (*((low + high) / 2)[:2], low[2])) * k
            o.location = at + (0, 0, 1.1 * SOLID + i * 0.25)
            o.rotation_euler = luck.normal(size=3) * 0.22
            self.rows.append((o, group, middle, [np.array(p.matrix_basis) for p in group]))
        self.path = []
        for f in range(1, frames + 2):
            scene.frame_set(f)
            self.path.append([np.array(o.matrix_world) for o, *_ in self.rows])
        self.k, self.floor = k, low[2]
        self.base = np.array([*((low + high) / 2)[:2], low[2]])
        bpy.context.window.scene = next(s for s in bpy.data.scenes if s != scene and s.name != 'drop')
        bpy.data.scenes.remove(scene)
        for o in made:
            bpy.data.objects.remove(o)

    def room(self, points):
        return np.concatenate([points, *self.reach((0.25, 0.6, 1))])

    def show(self, t):
        now = self.path[min(round(t * self.fps), len(self.path) - 1)]
        for (_, group, middle, homes), m in zip(self.rows, now):
            turn = np.eye(4)
            turn[:3, :3] = m[:3, :3]
            turn[:3, 3] = m[:3, 3] / self.k + self.base - m[:3, :3] @ middle
            for part, home in zip(group, homes):
                part.matrix_basis = Matrix((turn @ home).tolist())


class Cloth(Still):
    """A cloth sinks onto the model. Lifting it off is the same, played backwards."""

    GRID = 64
    """Points along each side of the cloth."""

    def __init__(self, spec, fps):
        super().__init__(spec, fps)
        shape = surface.merged([parts.shape(p, True) for p in self.shown])
        low, high = shape.points.min(0), shape.points.max(0)
        size = float((high - low).max())
        base = np.array([*((low + high) / 2)[:2], low[2]])
        shape.points = (shape.points - base) / size
        n = self.GRID
        frames = max(60, round(min(self.seconds, 5) * 24))
        top = float(shape.points[:, 2].max())
        self.moves = [p * size + base for p in cloth.drape(shape, n, 1.5, top + 0.06, frames)]
        # Leave out the frames in which the cloth hardly moves any more.
        speed = [np.abs(b - a).max() for a, b in zip(self.moves, self.moves[1:])]
        lively = np.flatnonzero(np.array(speed) > 0.006 * size)
        self.moves = self.moves[: max(8, lively.max(initial=0) + 2)]
        self.size = size
        i = (np.arange(n - 1)[:, None] * n + np.arange(n - 1)).reshape(-1)
        quads = np.stack([i, i + 1, i + n + 1, i + n], 1)
        four = np.full(len(quads), 4, np.int32)
        sheet = surface.Surface(self.moves[0], quads.reshape(-1).astype(np.int32), four, np.zeros_like(four))
        part = parts.make('Cloth', sheet, [CLOTHS.get(spec.get('color'), CLOTHS['red'])])
        part.data.polygons.foreach_set('use_smooth', [True] * len(quads))
        thick = part.modifiers.new('thick', 'SOLIDIFY')
        thick.thickness = size * 0.006
        part.modifiers.new('smooth', 'SUBSURF').levels = 1
        self.cloth = part
        self.shown = [*self.shown, part]

    def room(self, points):
        return np.concatenate([points, self.moves[0], self.moves[-1]])

    def show(self, t):
        u = min(t / self.seconds, 1)
        if self.spec['cloth'] == 'drape':
            # Leave some time to look at the result.
            at, lift = min(u / 0.85, 1), 0
        else:
            at, lift = 1 - np.clip((u - 0.1) / 0.6, 0, 1), max(u - 0.6, 0) / 0.4
        at *= len(self.moves) - 1
        i = min(int(at), len(self.moves) - 2)
        p = self.moves[i] + (self.moves[i + 1] - self.moves[i]) * (at - i) + (0, 0, 2 * self.size * lift**2)
        self.cloth.data.attributes['position'].data.foreach_set('vector', p.astype(np.float32).reshape(-1))
        self.cloth.data.update()


KINDS = {'pose': Figure, 'clip': Figure, 'logo': Logo, 'drop': Drop, 'cloth': Cloth, 'still': Still}
