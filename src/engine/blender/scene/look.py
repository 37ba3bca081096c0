"""Pictures of the model: a small photo studio with soft light and a backdrop that curves up behind.

with look.Studio(parts.solid(), 'studio') as studio:
    studio.aim('hero', 1024, 1024)
    studio.shoot('/tmp/a.png', samples=32)
"""

import os
from math import cos, pi, radians, sin

import bpy
import numpy as np
import versions
from kit.picture_file import scratch
from mathutils import Matrix, Vector

from . import colors, grain, layers, parts, surface, textures

LOOKS = {
    # backdrop, ambient light, key light, rim light
    'studio': ('#f4ecdf', 0.8, 1.0, 0.5),
    'studio deep': ('#d8c8ad', 0.7, 1.0, 0.5),
    'white': ('#ffffff', 0.7, 1.2, 0.3),
    'dark': ('#60636b', 0.35, 1.1, 1.3),
    'sunset': ('#f3d3bd', 0.55, 1.0, 1.2),
    'neon': ('#3d3560', 0.35, 0.9, 1.6),
    'outdoor': ('#dbe6e6', 0.9, 1.3, 0.3),
}
TINTS = {'sunset': ('#ffc78a', '#ff7a5c'), 'neon': ('#ff4fb4', '#38c9ff'), 'outdoor': ('#fff2d8', '#dcecff')}
VIEWS = {
    # Camera angles in degrees: how far around from the front to the right, and how far up.
    'iso': (28, 28),
    'front': (0, 8),
    'back': (180, 8),
    'side': (90, 8),
    'left': (-90, 8),
    'top': (0, 89.9),
    'below': (28, -40),
    'hero': (20, 19),
}
LENS = 85
HAIR = 5e-5
"""Pictures show solids slightly enlarged, by different multiples of this share of the model's size. If two
solids had sides in the same plane, these would render black."""
DARKEST = 205 / 255
SLACK = 4 / 255
"""How much the white backdrop varies, including noise, between two places without a shadow."""
ENOUGH = 32
"""Maximum number of samples. More would only take longer, because the noise is removed afterwards."""


def _deeper(look, chosen, shapes):
    """Returns the variant of this look with a deeper backdrop if much of the model is pale. On the usual one, pale
    parts would vanish."""
    if look + ' deep' not in LOOKS:
        return look
    pale = total = 0.0
    for part, shape in zip(chosen, shapes):
        area = np.linalg.norm(shape.normals(), axis=1)
        names = parts.palette(part)
        tint = np.array([sum(colors.linear(c)) / 3 for c in names])
        pale += float(area[tint[np.minimum(shape.colors, len(names) - 1)] > 0.6].sum())
        total += float(area.sum())
    return look + (' deep' if pale > 0.3 * total else '')


class Studio:
    def __init__(self, chosen, look='studio', transparent=False, floor=True):
        self.made = []
        self.model = bpy.context.scene
        self.scene = bpy.data.scenes.new('studio')
        self.floor = floor and not transparent
        self.transparent = transparent
        self.shown = list(chosen)
        shapes = [parts.shape(part, True) for part in self.shown]
        self.look = _deeper(look if look in LOOKS else 'studio', self.shown, shapes)
        # A few thousand points are enough to frame any shape.
        points = [s.points[:: max(1, len(s.points) // 4000)] for s in shapes]
        points = np.concatenate(points or [np.zeros((1, 3))])
        self.frame(points)
        self.plain = []
        self._thicken()
        for part in self.shown:
            parts.one_detail(part)
            self.scene.collection.objects.link(part)
            for skin in layers.skins(part):
                o = layers.skin_object(part, *skin[:5])
                self.scene.collection.objects.link(o)
                self.made.append(o)
        self._settings()

    def __enter__(self):
        return self

    def _thicken(self):
        """Enlarges solids slightly. Those that may share a plane are each enlarged by a different amount."""
        n = 0
        for part in self.shown:
            # Leave out figures and their clothes. They never share a plane, and videos move their points.
            facts = parts.facts(part)
            if part.type != 'MESH' or facts['kind'] in ('figure', 'worn') or 'layers' in facts:
                continue
            shape = surface.read(part.data)
            _, solid = np.unique(surface.linked(len(shape.points), *shape.edges()), return_inverse=True)
            by = HAIR * self.size * ((solid + n) % 5)
            n += solid.max(initial=-1) + 1
            if not by.any():
                continue
            self.plain.append((part, part.data))
            part.data = part.data.copy()
            points = shape.points + shape.point_normals() * by[:, None]
            part.data.attributes['position'].data.foreach_set('vector', points.astype(np.float32).reshape(-1))

    def __exit__(self, *_):
        for part, mesh in self.plain:
            copy, part.data = part.data, mesh
            bpy.data.meshes.remove(copy)
        for o in self.made:
            data = o.data
            bpy.data.objects.remove(o)
            getattr(
                bpy.data, {'MESH': 'meshes', 'LIGHT': 'lights', 'CAMERA': 'cameras'}[data.id_type]
            ).remove(data)
        for m in [m for m in bpy.data.materials if not m.users]:
            bpy.data.materials.remove(m)
        world = self.scene.world
        bpy.data.scenes.remove(self.scene)
        bpy.data.worlds.remove(world)

    def frame(self, points):
        """Sets the points that have to be in the picture."""
        self.points = points
        self.low, self.high = points.min(0), points.max(0)
        self.middle = (self.low + self.high) / 2
        self.size = max(float(np.linalg.norm(self.high - self.low)), 1)

    @property
    def flat(self):
        """True for flat things, which show nothing from the side."""
        wide, deep, high = self.high - self.low
        return bool(high < 0.25 * max(wide, deep))

    def all_round(self):
        """Leaves room for the model from every side, so that it doesn't change its size or place while it turns."""
        middle = (self.low + self.high) / 2
        r = np.linalg.norm((self.points - middle)[:, :2], axis=1)
        z = self.points[:, 2]
        rows = [(r[z >= h].max(), h) for h in np.linspace(self.low[2], self.high[2], 12)]
        rows += [(r[z <= h].max(), h) for h in np.linspace(self.low[2], self.high[2], 12)]
        angle = np.linspace(0, 2 * pi, 144, endpoint=False)
        around = [middle * (1, 1, 0) + (q * cos(a), q * sin(a), h) for q, h in rows for a in angle]
        self.frame(np.array(around))

    def add(self, name, data):
        o = bpy.data.objects.new(name, data)
        self.scene.collection.objects.link(o)
        self.made.append(o)
        return o

    def _settings(self):
        scene = self.scene
        scene.unit_settings.system = 'METRIC'
        scene.render.engine = 'CYCLES'
        versions.unsigned(scene)
        scene.cycles.device = 'CPU'
        scene.cycles.max_bounces = 4
        # Light that bounces more often between the surfaces takes long, and hardly shows.
        scene.cycles.diffuse_bounces = 2
        scene.cycles.use_light_tree = False
        scene.cycles.caustics_reflective = scene.cycles.caustics_refractive = False
        scene.cycles.use_adaptive_sampling = True
        scene.cycles.adaptive_threshold = 0.02
        self.grainy = not versions.denoise(scene.cycles)
        if self.grainy:
            grain.prepare(scene)
        scene.render.film_transparent = self.transparent
        scene.display_settings.display_device = 'sRGB'
        for view in ('Khronos PBR Neutral', 'Standard'):
            try:
                scene.view_settings.view_transform = view
                break
            except TypeError:
                continue
        backdrop, air, self.key, self.rim = LOOKS[self.look]
        world = bpy.data.worlds.new('studio')
        world.use_nodes = True
        node = next(n for n in world.node_tree.nodes if n.type == 'BACKGROUND')
        tint = colors.linear(backdrop)
        node.inputs['Color'].default_value = (*(0.5 + 0.5 * c for c in tint), 1)
        node.inputs['Strength'].default_value = air
        # The background is one color, so there are no brighter spots to look for.
        world.cycles.sampling_method = 'NONE'
        scene.world = world
        self.backdrop = backdrop

    def aim(self, view='iso', width=768, height=768, zoom=1.0):
        round_, up = VIEWS[view] if isinstance(view, str) else view
        if view in ('iso', 'hero') and self.flat:
            round_, up = 12, 55
        for o in [o for o in self.made if o.name.startswith(('camera', 'light', 'backdrop'))]:
            self.made.remove(o)
            bpy.data.objects.remove(o)
        if self.floor:
            # From below, nothing but the underside of the backdrop would be visible.
            up = max(up, 1)
        a, e = radians(round_), radians(up)
        away = np.array([sin(a) * cos(e), -cos(a) * cos(e), sin(e)])
        camera = bpy.data.cameras.new('camera')
        camera.lens = LENS
        camera.sensor_width = 36
        o = self.add('camera', camera)
        turn = np.array(Vector(away).to_track_quat('Z', 'Y').to_matrix())
        if up > 89:
            turn = np.eye(3)
        # The closest place from which every point is in the picture, with a small margin.
        wide = 18 / LENS * (1 if width >= height else width / height) * 0.84
        tall = 18 / LENS * (1 if height >= width else height / width) * 0.84
        q = (self.points - self.middle) @ turn
        x, y = 0.0, 0.0
        for _ in range(4):
            far = np.maximum(np.abs(q[:, 0] - x) / wide, np.abs(q[:, 1] - y) / tall) + q[:, 2]
            distance = float(far.max())
            depth = distance - q[:, 2]
            sx, sy = (q[:, 0] - x) / depth, (q[:, 1] - y) / depth
            x += float((sx.max() + sx.min()) / 2 * distance)
            y += float((sy.max() + sy.min()) / 2 * distance)
        place = self.middle + turn @ np.array([x, y, distance / zoom])
        o.matrix_basis = Matrix.Translation(place) @ Matrix(turn.tolist()).to_4x4()
        camera.clip_start, camera.clip_end = distance / 100, distance * 100
        self.scene.camera = o
        self.scene.render.resolution_x, self.scene.render.resolution_y = int(width), int(height)
        self.scene.render.resolution_percentage = 100
        self._lights(a)
        if self.floor:
            self._sweep(a)
        return distance

    def edges(self):
        """For a straight view in a square picture. Returns for both axes the positions in mm at the left and right,
        or the lower and upper edge of the picture, halfway into the model."""
        at = np.array(self.scene.camera.matrix_basis)
        far = (at[:3, 3] - self.middle) @ at[:3, 2]
        half, middle = far * 18 / LENS, at[:3, 3] - far * at[:3, 2]
        out = {}
        for way in at[:3, :2].T:
            axis = int(np.abs(way).argmax())
            by = np.sign(way[axis]) * half
            out['xyz'[axis]] = [round(float(middle[axis] - by)), round(float(middle[axis] + by))]
        return out

    def _lights(self, a):
        """The key light comes from the upper left of the camera, the rim light from behind on the right."""
        r = self.size
        warm, cool = TINTS.get(self.look, ('#fff6ea', '#eef3ff'))
        for name, side, up, size, power, tint in (
            ('light key', a - 0.85, 0.85, 1.6, 30 * self.key, warm),
            ('light rim', a + pi - 0.7, 0.75, 1.0, 16 * self.rim, cool),
        ):
            light = bpy.data.lights.new(name, 'AREA')
            light.shape = 'DISK'
            light.size = size * r
            light.color = colors.linear(tint)
            light.energy = power * r * r
            o = self.add(name, light)
            away = Vector((sin(side) * cos(up), -cos(side) * cos(up), sin(up)))
            o.matrix_basis = Matrix.Translation(Vector(self.middle) + away * 2.2 * r) @ (
                away.to_track_quat('Z', 'Y').to_matrix().to_4x4()
            )

    def _sweep(self, a):
        r = self.size
        bend = 3 * r
        flat = [(-14 * r, 0), (2.2 * r, 0)]
        arc = [(2.2 * r + bend * sin(t), bend - bend * cos(t)) for t in np.linspace(0, pi / 2, 24)[1:]]
        line = [*flat, *arc, (2.2 * r + bend, 30 * r)]
        points = [(x, y, z) for y, z in line for x in (-30 * r, 30 * r)]
        faces = [(2 * i, 2 * i + 1, 2 * i + 3, 2 * i + 2) for i in range(len(line) - 1)]
        mesh = bpy.data.meshes.new('backdrop')
        mesh.from_pydata(points, [], faces)
        mesh.polygons.foreach_set('use_smooth', [True] * len(faces))
        mesh.materials.append(colors.paper('backdrop ' + self.backdrop, self.backdrop))
        o = self.add('backdrop', mesh)
        base = Vector((self.middle[0], self.middle[1], self.low[2] - 0.0005 * r))
        o.matrix_basis = Matrix.Translation(base) @ Matrix.Rotation(a, 4, 'Z')

    def shoot(self, path, samples=8, seconds=0):
        """Renders the picture. A slow computer stops refining after `seconds` and keeps what it has."""
        self.scene.cycles.time_limit = seconds
        self.scene.cycles.samples = min(int(samples), ENOUGH)
        self.scene.render.filepath = path
        versions.picture_format(self.scene.render.image_settings, self.transparent)
        bpy.ops.render.render(write_still=True, scene=self.scene.name)
        if self.grainy:
            grain.clean(self.scene, path)
        if self.look == 'white' and self.floor:
            self._whiten(path)

    def _whiten(self, path):
        """Makes the background pure white (255), as marketplaces require. No lit backdrop is that white. The model
        keeps its colors."""
        image = bpy.data.images.load(path)
        pixels = textures.pixels(image)
        # The light falls off across the picture, so measure at both edges how white the backdrop is there.
        up = np.linspace(-1, 1, pixels.shape[0])
        bent = np.vander(up, 4)
        edges = [
            bent @ np.linalg.lstsq(bent, side.mean(1), None)[0]
            for side in (pixels[:, :8, :3], pixels[:, -8:, :3])
        ]
        across = np.linspace(0, 1, pixels.shape[1])[:, None]
        white = edges[0][:, None] * (1 - across) + edges[1][:, None] * across - SLACK
        with scratch() as folder:
            cover = self._cover(os.path.join(folder, 'cover.png'))
        # The backdrop is never darker than DARKEST. This limit keeps a model that touches the edge from being taken
        # for backdrop.
        pixels[..., :3] *= cover + (1 - cover) / np.maximum(white, DARKEST)
        pixels = np.minimum(pixels, 1)
        # Fade out long shadows before the edge of the picture.
        ends = [np.minimum(1, (1 - np.abs(np.linspace(-1, 1, n))) * 12) for n in pixels.shape[:2]]
        fade = (1 - cover) * (1 - ends[0][:, None, None] * ends[1][:, None])
        pixels += fade * (1 - pixels)
        image.pixels.foreach_set(pixels.reshape(-1))
        image.save()
        bpy.data.images.remove(image)

    def _cover(self, aside):
        """How much of each pixel the model covers."""
        scene = self.scene
        backdrop = next(o for o in self.made if o.name.startswith('backdrop'))
        before = scene.cycles.samples, scene.cycles.max_bounces
        backdrop.hide_render, scene.render.film_transparent = True, True
        scene.cycles.samples, scene.cycles.max_bounces = 8, 0
        scene.render.filepath = aside
        versions.picture_format(scene.render.image_settings, True)
        bpy.ops.render.render(write_still=True, scene=scene.name)
        image = bpy.data.images.load(aside)
        cover = textures.pixels(image)[..., 3:].copy()
        bpy.data.images.remove(image)
        backdrop.hide_render, scene.render.film_transparent = False, False
        scene.cycles.samples, scene.cycles.max_bounces = before
        return cover
