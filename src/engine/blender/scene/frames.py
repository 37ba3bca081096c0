"""Renders many pictures of one model for a video. Light and backdrop move with the camera, so the empty studio is
rendered only once. After that, only the area around the model is rendered."""

import bpy
import numpy as np

SOFT = 0.05
"""Share of the picture's width over which the new area fades into the old one."""


class Frames:
    def __init__(self, studio):
        self.studio, self.empty, self.seen_from = studio, None, None

    def shoot(self, path, samples, seconds=0):
        studio, render = self.studio, self.studio.scene.render
        # Small pictures are faster to render as a whole.
        if not studio.floor or self.pixels()[1] < 400:
            return studio.shoot(path, samples, seconds)
        view = self.view()
        if self.seen_from is not None and np.abs(view - self.seen_from).max() > 2e-3 * studio.size:
            # If the camera comes nearer, the backdrop looks different each time.
            return studio.shoot(path, samples, seconds)
        if self.empty is None or self.empty.shape[:2] != self.pixels():
            self.paint(path, samples, seconds)
            self.seen_from = view
        x0, y0, x1, y1 = self.around()
        high, wide = self.pixels()
        if min((x1 - x0) * wide, (y1 - y0) * high) < 2:
            # The model isn't in the picture yet, or has left it.
            save(self.empty, path)
            return None
        if (x1 - x0) * (y1 - y0) > 0.75:
            return studio.shoot(path, samples, seconds)
        render.use_border = render.use_crop_to_border = True
        render.border_min_x, render.border_min_y, render.border_max_x, render.border_max_y = x0, y0, x1, y1
        try:
            studio.shoot(path, samples, seconds)
        finally:
            render.use_border = render.use_crop_to_border = False
        self.put(path, read(path), x0, y0)

    def pixels(self):
        render = self.studio.scene.render
        share = render.resolution_percentage / 100
        return int(render.resolution_y * share), int(render.resolution_x * share)

    def view(self):
        """Where the camera is, relative to the backdrop."""
        made = {o.name.split('.')[0]: np.array(o.matrix_basis) for o in self.studio.made}
        return (np.linalg.inv(made['backdrop']) @ made['camera'])[:3]

    def paint(self, path, samples, seconds):
        hidden = [
            o for o in self.studio.scene.objects if o.type == 'MESH' and not o.name.startswith('backdrop')
        ]
        before = [o.hide_render for o in hidden]
        for o in hidden:
            o.hide_render = True
        self.studio.shoot(path, samples, seconds)
        for o, was in zip(hidden, before):
            o.hide_render = was
        self.empty = read(path)

    def around(self):
        """The area of the picture with the model and its shadows: left, bottom, right, top, from 0 to 1."""
        studio, scene = self.studio, self.studio.scene
        from . import parts

        points = np.concatenate([parts.shape(p, True).points for p in studio.shown])
        points = points[:: max(1, len(points) // 20_000)]
        floor = studio.low[2]
        spots = [points]
        light = next(o for o in studio.made if o.name.startswith('light key'))
        at = np.array(light.matrix_basis)[:3, 3]
        # Shadows of higher parts of the model are too large and soft to be seen.
        below = points[points[:, 2] < floor + 0.42 * studio.size]
        spots.append(at + (below - at) * ((at[2] - floor) / (at[2] - below[:, 2]))[:, None])
        spots = np.concatenate(spots)
        high, wide = self.pixels()
        lens = scene.camera.calc_matrix_camera(bpy.context.evaluated_depsgraph_get(), x=wide, y=high)
        m = np.array(lens) @ np.linalg.inv(np.array(scene.camera.matrix_basis))
        q = spots @ m[:3, :3].T + m[:3, 3]
        far = spots @ m[3, :3] + m[3, 3]
        if far.max() <= 1e-3:
            return 0, 0, 0, 0
        q = q[far > 1e-3, :2] / far[far > 1e-3, None] / 2 + 0.5
        low, top = q.min(0) - SOFT, q.max(0) + SOFT
        return (*np.clip(low, 0, 1).tolist(), *np.clip(top, 0, 1).tolist())

    def put(self, path, new, x0, y0):
        high, wide = self.empty.shape[:2]
        h, w = new.shape[:2]
        left, low = min(round(x0 * wide), wide - w), min(round(y0 * high), high - h)
        soft = max(2, int(SOFT * wide))

        def fade(start, n, whole):
            ramp = np.minimum(np.arange(n) + 0.5, soft) / soft if start else np.ones(n)
            return ramp * (np.minimum(np.arange(n)[::-1] + 0.5, soft) / soft if start + n < whole else 1)

        cover = (fade(low, h, high)[:, None] * fade(left, w, wide))[..., None]
        out = self.empty.copy()
        part = out[low : low + h, left : left + w]
        part += (new - part) * cover
        save(out, path)


def save(pixels, path):
    high, wide = pixels.shape[:2]
    image = bpy.data.images.new('frame', wide, high)
    image.pixels.foreach_set(pixels.reshape(-1))
    image.file_format, image.filepath_raw = 'PNG', path
    image.save()
    bpy.data.images.remove(image)


def read(path):
    image = bpy.data.images.load(path)
    wide, high = image.size
    out = np.empty(wide * high * 4, np.float32)
    image.pixels.foreach_get(out)
    bpy.data.images.remove(image)
    return out.reshape(high, wide, 4)
