"""Checks a part: builds it with its defaults and with the extreme values of each setting, and lists the
faults."""

import re
import time
from string import ascii_uppercase
from types import SimpleNamespace

import numpy as np
from mathutils import Vector
from mathutils.bvhtree import BVHTree
from kit.body import joined, shells
from kit.glyphs import FONTS
from lettering import blank
from overhang import hanging
from parts import registry
from parts.settings import clean
from pieces import Solid, fused, grown, jammed, loose, pieces, unbalanced
from rims import noted, ragged
from vessel import filled, leaking
from wire import Refused

TEXTS = ('W', 'Maximilian & Zoë', 'i8%', '')
# The longest build time in seconds. Owners should wait at most two seconds. One more is allowed here, because
# test machines may be busy.
SLOW = 3.0
THIN = 0.75
BED = 256


def checked(part_id, quick=False):
    """Returns the faults of a part as sentences."""
    part = registry.find(part_id)
    faults = described(part)
    usual = shown(part)
    with noted() as rims:
        first, found = tried(part_id, usual)
    faults += found
    if first is None:
        return faults
    faults += ragged(rims)
    faults += [*stray(first), *thin(first, part.thin)]
    if part.kind == 'design':
        lying = pieces(first)
        faults += blank(part, usual) + printed(part, first, lying, usual)
        faults += leaking(first) if filled(part, registry.made(part_id, usual)[1]()) else []
    if quick:
        return faults
    mark = fingerprint(first)
    seen = tints(part, usual)
    for row in part.settings:
        if row['key'] in seen:
            continue
        changed = False
        for value in variants(row):
            now = {**usual, row['key']: value}
            bodies, found = tried(part_id, now)
            if bodies is not None:
                changed |= fingerprint(bodies) != mark
                if row['type'] == 'number':
                    found += thin(bodies, part.thin + 0.01, 600)
                if row['type'] in ('number', 'select', 'check'):
                    found += stray(bodies)
                    if part.kind == 'design':
                        there = pieces(bodies)
                        found += printed(part, bodies, there, now)
                        # For parts with moving pieces, `joints` has counted the pieces already.
                        found += [] if part.moves else grown(lying[0], there[0], as_many(row, first, bodies))
            faults += [f'{row["key"]}={value!r}: {f}' for f in found]
        if not changed and row['type'] != 'photo':
            faults.append(f'{row["key"]} changes nothing')
        faults += stuck(part, usual, row) + swallowed(part, usual, row) + overrun(part, usual, row)
    return list(dict.fromkeys(faults))


def as_many(row, bodies, others):
    """Whether both builds should have the same number of pieces: their bodies have the same names, and the
    setting isn't a count."""
    counts = row['key'] == 'count' or (row['type'] == 'number' and 'unit' not in row)
    return not counts and [b.name for b in bodies] == [b.name for b in others]


def printed(part, bodies, lying, params):
    """Returns the faults of a build on the printer and in use. Each size is checked, because it can have its
    own faults."""
    return [
        *joints(part, lying, params),
        *assembled(part, params),
        *([] if supported(part) else hanging(bodies)),
    ]


def supported(part):
    """Whether the part's note asks for supports."""
    return 'support' in re.sub('(no|without) supports', '', (part.row.get('note') or '').lower())


def shown(part):
    """Returns the settings with which the Library's picture is made."""
    return {r['key']: r.get('sample', r['default']) for r in part.settings}


def stuck(part, usual, row):
    """Returns a fault if the length setting has no effect on short names."""
    texts = {r['key']: 'Al' for r in part.settings if r['type'] == 'text'}
    if row['key'] != 'long' or not texts:
        return []
    short, long = (
        fingerprint(registry.build(part.id, {**usual, **texts, 'long': row[end]})) for end in ('min', 'max')
    )
    return [f'{row["key"]} changes nothing with a short name'] if short == long else []


def swallowed(part, usual, row):
    """Returns a fault if the last letter of a long text is missing on the piece."""
    if row['type'] != 'text' or 'names' in row:
        return []
    whole = (ascii_uppercase * 4)[: row['max']]
    long, short = (
        fingerprint(registry.build(part.id, {**usual, row['key']: text})) for text in (whole, whole[:-1])
    )
    return [f'{row["key"]} swallows its last letter'] if long == short else []


def overrun(part, usual, row):
    """Returns a fault if a long text runs off the piece when the other texts are short."""
    others = {r['key']: 'Al' for r in part.settings if r['type'] == 'text' and r is not row}
    if row['type'] != 'text' or not others or part.kind != 'design':
        return []
    params = {**usual, **others, row['key']: TEXTS[1][: row['max']]}
    bodies, _ = tried(part.id, params)
    found = joints(part, pieces(bodies), params) if bodies else []
    return [f'long {row["key"]} beside short texts: {f}' for f in found]


def joints(part, lying, params):
    moves = part.moves(SimpleNamespace(**params)) if callable(part.moves) else part.moves
    brim = 3 if 'with a brim' in (part.row.get('note') or '') else 0
    return loose(*lying, moves, part.nested, part.play, supported(part), brim)


def assembled(part, params):
    """Returns what goes wrong between the plate and the assembled state that the picture shows."""
    bodies, show = registry.drawn(part, params)
    seen = (show() if callable(show) else show) or bodies
    if show:
        faults = fused(bodies, seen)
    else:
        # The picture shows the part as it is printed. So it also stands like that in use, and must not fall over.
        faults = ['falls over where it stands'] * (not part.look.get('wall') and unbalanced(bodies))
    # Settings may remove things. Only with the settings of the Library's picture must everything be there.
    there = part.fits if params == shown(part) else {b.name for b in seen}
    fitting = registry.sound([b for b in seen if b.name in part.fits])
    return faults + jammed(fitting, [name for name in part.fits if name in there])


def tints(part, usual):
    """Returns the color settings that appear unchanged on a body. One build with a different color for each
    setting shows all of them."""
    own = {r['key']: f'#0000{i + 16:02x}' for i, r in enumerate(part.settings) if r['type'] == 'color'}
    shown = {b.color for b in tried(part.id, {**usual, **own})[0] or []} if own else set()
    return {key for key, tint in own.items() if tint in shown}


def described(part):
    """Returns what is wrong with the part's description for the Library's catalogue."""
    row, faults = part.row, []
    cats = {c['id']: c for c in registry.CATEGORIES}
    if row['cat'] not in cats:
        return [f'there is no category {row["cat"]}']
    subs = cats[row['cat']]['subs']
    if (row['sub'] or '') not in (subs or ['']):
        faults.append(f'{row["cat"]} has no sub-category {row["sub"]}')
    if row['kind'] == 'design' and not row.get('blurb'):
        faults.append('has no blurb')
    if len(row.get('blurb', '')) > 389 or len(row.get('note', '')) > 198 or len(row['name']) > 35:
        faults.append('its texts are too long')
    keys = [r['key'] for r in part.settings]
    if len(set(keys)) < len(keys) or any(len(k) > 14 for k in keys):
        faults.append('setting keys repeat or are too long')
    for r in part.settings:
        if clean(r, r['default']) != r['default'] or (r['type'] == 'text' and len(r['default']) > r['max']):
            faults.append(f'{r["key"]} has an impossible default')
    return faults


def variants(row):
    kind = row['type']
    if kind == 'number':
        return [v for v in (row['min'], row['max']) if v != row['default']]
    if kind == 'select':
        return [o[0] for o in row['options'] if o[0] != row['default']]
    if kind == 'font':
        return [f for f in FONTS if f != row['default']]
    if kind == 'color':
        return ['#123456']
    if kind == 'check':
        return [not row['default']]
    if kind == 'text':
        return [t[: row['max']] for t in TEXTS]
    return []


def tried(part_id, params):
    took = SLOW + 1
    # If the build was slow, tries again, later after a pause: other programs may have slowed it down.
    for calm in (0, 0, 10, 40):
        if took > SLOW:
            time.sleep(calm)
            start = time.process_time()
            try:
                bodies = registry.build(part_id, params)
            except Refused:
                # The build refused with a message for the owner, for example because of a digit among braille
                # letters. That isn't a fault.
                return None, []
            except Exception as error:
                return None, [f'{type(error).__name__}: {error}']
            took = min(took, time.process_time() - start)
    if not bodies:
        return None, ['builds nothing']
    return bodies, [*([f'takes {took:.1f} s'] if took > SLOW else []), *unsound(part_id, bodies, params)]


def unsound(part_id, bodies, params):
    faults = []
    for b in bodies:
        if not np.isfinite(b.points).all():
            return [f'{b.name} has no size']
        open_, touching = edges(b)
        if open_:
            faults.append(f'{b.name} is open at {open_} edges')
        if touching:
            faults.append(f'{b.name} touches itself along {touching} edges')
        if b.volume() <= 0:
            faults.append(f'{b.name} is inside out')
    points = np.concatenate([b.points for b in bodies])
    size = np.ptp(points, axis=0)
    part = registry.find(part_id)
    if part.kind == 'design':
        if abs(points[:, 2].min()) > 0.011:
            faults.append(f'lies at {points[:, 2].min():.2f} mm instead of on the plate')
        elif footing(bodies) < min(20, 0.03 * size[0] * size[1]):
            faults.append(f'stands on only {footing(bodies):.0f} mm²')
        usual = params == shown(part)
        # If only the arrangement of several pieces is too large, they can be printed one by one.
        longest = max(size) if usual else max(np.ptp(b.points, axis=0).max() for b in bodies)
        if longest > BED:
            faults.append(f'is {longest:.0f} mm long: no usual printer can make that')
    if part.size:
        for axis, real, want in zip('xyz', size, part.size(SimpleNamespace(**params))):
            if want is not None and abs(real - want) > 0.5:
                faults.append(f'is {real:.1f} mm in {axis} instead of {want:.1f}')
    return faults


def edges(b):
    t, n = b.triangles().astype(np.int64), len(b.points)
    a, c = t.ravel(), t[:, [1, 2, 0]].ravel()
    there, back = np.sort(a * n + c), np.sort(c * n + a)
    _, count = np.unique(np.minimum(a, c) * n + np.maximum(a, c), return_counts=True)
    return int((there != back).sum()), int((count > 2).sum())


def footing(bodies):
    """Returns the area on the plate in mm²."""
    total = 0.0
    for b in bodies:
        p = b.points[b.triangles()]
        p = p[(p[:, :, 2] < 0.02).all(1)]
        total += np.abs(np.cross(p[:, 1] - p[:, 0], p[:, 2] - p[:, 0])[:, 2]).sum() / 2
    return total


def stray(bodies):
    """Returns a fault for each scrap that a cut has left, which is a loose piece smaller than a grain of
    rice. Intended small details, such as the glint in an eye, are sunk into another body."""
    faults = []
    # Scraps below 0.001 mm³ are ignored, because printers don't print them.
    for b in bodies:
        for p in shells([b]):
            volume = np.einsum('ij,ij->i', p[:, 0], np.cross(p[:, 1], p[:, 2])).sum() / 6
            if (
                1e-3 < abs(volume) < 0.15
                and len(faults) < 3
                and not sunk(p, [o for o in bodies if o is not b])
            ):
                faults.append(f'{b.name} has a scrap of {volume:.2f} mm³ {spot(p.reshape(-1, 3))}')
    return faults


def sunk(triangles, bodies):
    """Whether a shape reaches into one of the bodies instead of only touching it."""
    corners = np.unique(triangles.reshape(-1, 3), axis=0)
    near = [
        b for b in bodies if ((b.points.min(0) < corners.max(0)) & (b.points.max(0) > corners.min(0))).all()
    ]
    for solid in (Solid(b.points[b.triangles()]) for b in near):
        if any(solid.tree.find_nearest(q)[3] > 0.05 and solid.holds(q) for q in corners.tolist()):
            return True
    return False


def spot(points):
    return 'at ({:.0f}, {:.0f}, {:.0f})'.format(*np.mean(points, 0))


def thin(bodies, allowed, rays=1500):
    """Measures the thickness of walls with random rays from outside. Returns a fault if more than the share
    `allowed` is too thin."""
    corners = np.concatenate([b.points[b.triangles()] for b in bodies])
    whole = joined('all', '', bodies)
    tree = BVHTree.FromPolygons(whole.points.tolist(), whole.faces.tolist(), all_triangles=True)
    cross = np.cross(corners[:, 1] - corners[:, 0], corners[:, 2] - corners[:, 0])
    area = np.linalg.norm(cross, axis=1)
    rng = np.random.default_rng(5)
    chosen = rng.choice(len(corners), rays, p=area / area.sum())
    u, v = rng.random((2, rays))
    flip = u + v > 1
    u, v = np.where(flip, 1 - u, u), np.where(flip, 1 - v, v)
    start = (
        corners[chosen, 0]
        + u[:, None] * (corners[chosen, 1] - corners[chosen, 0])
        + v[:, None] * (corners[chosen, 2] - corners[chosen, 0])
    )
    way = -cross[chosen] / area[chosen][:, None]
    few, counted = [], 0
    for p, d in zip(start, way):
        p, d = Vector(p), Vector(d)
        # This point is inside another solid, so it isn't on the outside.
        if covered(tree, p - d * 1e-3, -d):
            continue
        counted += 1
        if through(tree, p + d * 1e-3, d) < THIN:
            few.append(p)
    share = len(few) / max(counted, 1)
    if share <= allowed:
        return []
    # Names the median point, because an average might not be on a wall.
    few = sorted(few, key=tuple)
    return [f'{share:.0%} of its walls are thinner than {THIN} mm, one {spot([few[len(few) // 2]])}']


def covered(tree, p, d):
    """Whether the point is inside a solid."""
    level = 0
    for _ in range(40):
        hit = tree.ray_cast(p, d)
        if hit[0] is None:
            break
        level += 1 if hit[1].dot(d) > 0 else -1
        p = hit[0] + d * 1e-3
    return level > 0


def through(tree, p, d):
    level, far = 1, 0.0
    while far < THIN and level > 0:
        hit = tree.ray_cast(p, d, THIN)
        # If the face behind isn't roughly parallel, this is an edge and not a thin wall.
        if hit[0] is None or abs(hit[1].dot(d)) < 0.8:
            return THIN
        level += -1 if hit[1].dot(d) > 0 else 1
        far += hit[3] + 1e-3
        p = hit[0] + d * 1e-3
    return far


def fingerprint(bodies):
    return tuple(
        (b.color, len(b.faces), round(float(np.abs(b.points).sum()), 3), *np.round(b.points.max(0), 3))
        for b in bodies
    )
