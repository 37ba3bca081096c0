"""Makes a fixed copy of a model: closed, in the best position and hollow if wanted. Also finds thin walls."""

import os

import numpy as np
from edit import supports
from edit.whole import settle, together
from kit.solid import ball
from scene import fitting, importing, jointed, laid, parts, shapes, solid, stl, surface, voxels
from scene.mend import closed
from scene.rays import Rays
from wire import Refused

from .shared import inspect, pictures
from .shared.answer import form_values, file_entry, model, of_part
from .shared.beds import bed_size

TIGHT = 0.85
"""In mm. Joints with a smaller gap may print stuck. The 3D Workshop warns at the same value."""


def run(params, out, say):
    p = form_values(params)
    notes, files = [], []
    with supports.kept(()) as messages:
        fixed(p, out, say, notes, files)
    notes += messages
    name = params.get('model_name') or 'Model'
    title = f'{name}, fixed'
    return model(
        out,
        None,
        title[:120],
        ' '.join(notes) or 'Nothing had to be changed.',
        say,
        files=files,
        look='tools',
    )


def fixed(p, out, say, notes, files):
    chosen = parts.model()
    if not chosen:
        raise Refused("There's nothing printable in that model.")
    if p.make_solid:
        say('Closing holes')
        mended(chosen, p.solid_mode, notes)
        chosen = parts.model()
    if p.auto_orient:
        say('Finding the best way up')
        turn = np.eye(4)
        turn[:3, :3] = inspect.upright(stl.whole(chosen))
        if np.allclose(turn, np.eye(4), atol=0.01):
            notes.append('It already lies the best way.')
        else:
            for part in parts.every():
                parts.place(part, turn @ parts.matrix(part))
            notes.append('It now lies the way that needs the least support.')
    if p.fit_bed:
        shrunk(chosen, bed_size(p), notes)
    parts.drop(parts.every())
    if p.hollow:
        say('Hollowing it out')
        hollowed(chosen, p, notes)
    if p.thin_walls:
        say('Checking the walls')
        files += thin_walls(chosen, p.min_wall, out, notes)


def mended(chosen, mode, notes):
    before = sum(parts.shape(part, True).welded().open_edges() for part in chosen)
    things = [[part] for part in chosen]
    if mode != 'repair':
        # Merges everything into one solid, except for separate pieces: a box that was merged with its lid
        # couldn't be opened.
        things = [[chosen[i] for i in group] for group in laid.groups(chosen)]
    for first, *others in things:
        shape, palette = parts.shape(first, True), parts.palette(first)
        if others:
            # The faces keep the colors of their parts.
            ids = [parts.id_of(part) for part in others]
            first, others, found, palette = together(parts.id_of(first), ids)
            shape = surface.merged(found)
            for other in others:
                parts.remove(other)
        shape = closed(shape)
        if mode == 'merge':
            shape = solid.one(shape)
        elif mode == 'rebuild':
            shape = jointed.each(shape, solid.remeshed, solid.fine(shape, 220))
        settle(first, shape, palette, forget=True)
    chosen = [thing[0] for thing in things]
    still_open = sum(parts.shape(part, True).welded().open_edges() for part in chosen)
    if before and not still_open:
        notes.append('Its holes are closed.')
    elif still_open:
        notes.append('Some holes stayed open. Try "Rebuild as one clean solid".')
    else:
        notes.append('It is solid and closed.')


def shrunk(chosen, bed, notes):
    groups = laid.groups(chosen)
    # Each piece only has to fit by itself, because pieces can be printed one after another.
    with laid.out(chosen):
        boxes = [parts.bounds([chosen[i] for i in group]) for group in groups]
    sizes = np.array([high - low for low, high in boxes])
    straight, turned = (np.divide(bed, way).min(1) for way in (sizes, sizes[:, [1, 0, 2]]))
    k = np.maximum(straight, turned).min()
    if k >= 1:
        notes.append('It fits that printer as it is.')
        return
    k *= 0.998
    importing.scaled(parts.every(), k)
    if len(groups) == 1 and straight < turned:
        turn = np.array([[0, -1, 0, 0], [1, 0, 0, 0], [0, 0, 1, 0], [0, 0, 0, 1]], float)
        for part in parts.every():
            parts.place(part, turn @ parts.matrix(part))
    notes.append(f'It is now {k:.0%} of its size, to fit that printer.')
    if any(parts.facts(part).get('moves', 1) < TIGHT for part in chosen):
        notes.append(
            'Its joints may print stuck, as their gaps are smaller now: choose a smaller size in its settings instead.'
        )


def hollowed(chosen, p, notes):
    """Hollows out everything that prints as one piece together. If each part had its own hollow space, a
    figure's would be full of its clothes, and its drain holes would end in them."""
    saved = full = 0.0
    drilled = 0
    for thing in laid.things([part for part in chosen if not parts.shape(part).open_edges()]):
        found = [parts.shape(part, True) for part in thing]
        away = []
        # A file may contain several separate models.
        for whole in fitting.loose(surface.merged(found)):
            hollow_space, volume = voxels.hollow(whole, p.shell)
            full += volume
            if hollow_space is None or hollow_space.volume() < 100:
                continue
            largest, *rest = sorted(solid.pieces(hollow_space), key=lambda body: -body.volume())
            holes = drains(whole, largest, round(p.holes), p.hole_d, p.shell)
            if holes:
                # Spaces that no drain hole reaches stay solid, because resin would be trapped in them.
                rest = [body for body in rest if any(solid.overlap(body, hole) for hole in holes)]
            hollow_space = surface.merged([largest, *rest])
            saved += hollow_space.volume()
            drilled += len(holes)
            away += [hollow_space, *holes]
        if not away:
            continue
        for part, shape in zip(thing, found):
            left = [rest for body in solid.pieces(shape) if len((rest := less(body, away)).sizes)]
            if left:
                settle(part, surface.merged(left), parts.palette(part), forget=True)
                parts.note(part, needs=[])
            else:
                parts.remove(part)
    if not saved:
        notes.append('There was no room to hollow it out: its walls are thin already.')
        return
    notes.append(
        f'Hollow inside: {saved / full:.0%} less resin. Filament printers fill a solid model only loosely: there it '
        'saves little, and a small one may take more.'
    )
    if drilled:
        notes.append(f'{drilled} drain {"hole" if drilled == 1 else "holes"} in the bottom.')


def less(shape, holes):
    for hole in holes:
        if len(shape.sizes):
            hole.colors[:] = np.bincount(shape.colors).argmax()
            shape = solid.pair(shape, hole, 'difference')
    return shape


def drains(shape, room, count, wide, wall):
    """Returns drain holes from below into the lowest places of the hollow, far from each other."""
    if not count:
        return []
    low = room.points[:, 2].min()
    reach = np.ptp(room.points[:, 2])
    spots = room.points[room.points[:, 2] < low + max(0.12 * reach, wall)]
    middle = spots[:, :2].mean(0)
    picked = [
        spots[
            np.linalg.norm(spots[:, :2] - middle, axis=1).argmin()
            if count == 1
            else np.linalg.norm(spots[:, :2] - middle, axis=1).argmax()
        ]
    ]
    while len(picked) < count:
        gap = np.min([np.linalg.norm(spots[:, :2] - q[:2], axis=1) for q in picked], 0)
        if gap.max() < wide * 1.5:
            break
        picked.append(spots[gap.argmax()])
    out = []
    for x, y, z in picked:
        # Moves the hole towards the middle, so that it doesn't cut into the side wall.
        inward = middle - (x, y)
        far = np.linalg.norm(inward)
        x, y = (x, y) + inward / max(far, 1e-9) * min(far, wide / 2 + 0.3 * wall)
        floor = shape.points[:, 2].min()
        hole = shapes.cylinder((wide, wide, z + wide * 0.6 + wall - floor + 1))
        hole.points += (x, y, floor - 1)
        out.append(hole)
    return out


def thin_walls(chosen, least, out, notes):
    spots, shares, areas = [], [], []
    for thing in laid.things(chosen):
        shapes = [parts.shape(part, True) for part in thing]
        whole = Rays(surface.merged(shapes))
        for shape in shapes:
            thin_spots, share = inspect.thin(shape, least, whole)
            spots += list(thin_spots)
            shares.append(share)
            areas.append(np.linalg.norm(shape.normals(), axis=1).sum())
    if max(shares) < 0.003:
        notes.append(f'All walls are at least {least:g} mm thick.')
        return []
    path = os.path.join(out, 'thin walls.png')
    size = float(np.linalg.norm(np.subtract(*parts.bounds(chosen))))
    marks = [ball('Thin', '#e02424', at, size * 0.008, 8) for at in spots[:: max(1, len(spots) // 250)]]
    model_ = [b.named(color='#dfe3e8') for part in chosen for b in of_part(part)]
    pictures.of_bodies([*model_, *marks], path, 'tools', wide=800, high=800)
    notes.append(
        f'About {max(np.average(shares, weights=areas), 0.01):.0%} of its walls are thinner than {least:g} mm; the picture marks them red.'
    )
    return [file_entry(path, 'Thin walls, marked red')]
