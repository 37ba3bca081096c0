"""Everything that a build step, a script by an AI, can use without an import."""

import math
from dataclasses import replace
from functools import lru_cache
from types import SimpleNamespace

import bmesh
import bpy
import mathutils
import numpy as np
from kit import body, cake, field, fits, flexi, outline, outlines, place, solid, work
from kit.body import listed
from scene import colors, laid, parts, solid as solids, surface
from wire import Refused

from . import ready
from .guards import Str, check_exists
from .together import assembled, by_piece, print_rotation

if np.lib.NumpyVersion(np.__version__) >= '2.0.0':
    # Otherwise print([width]) shows np.float64(3.5).
    np.set_printoptions(legacy='1.25')

PLAIN = (
    abs,
    all,
    any,
    bool,
    dict,
    enumerate,
    filter,
    float,
    int,
    isinstance,
    len,
    list,
    map,
    max,
    min,
    range,
    reversed,
    round,
    set,
    sorted,
    sum,
    tuple,
    zip,
)
KIT = {
    outline: 'circle rect ngon star polygon blob half curve stroke arc pie wave gear voronoi scatter',
    work: 'union diff inter offset soften move spin scale mirror both ring filled area size center fit',
    cake: 'cake dome',
    solid: 'slab block lathe cup ribs facets ball rod tube loft pull',
    body: 'extent',
    place: 'stand on_plate stick wrapped twisted around row',
    fits: 'screw_jar screw_lid press_lid hinge screw_hole magnet_hole',
    flexi: 'joints flexi',
    field: 'egg chain cube blend cut patch above mirrored rough skin',
    ready: 'designs design figure text',
}
# numpy's versions also take whole lists of numbers, which the kit's functions of (x, y, z) need.
MATHS = 'sin cos tan sqrt exp radians degrees floor ceil hypot arctan2 clip where linspace minimum maximum'

BMESH = {name: getattr(bmesh.types, name) for name in ('BMVert', 'BMEdge', 'BMFace')}
"""Steps use these types to sort the result of an extrusion."""


@lru_cache
def tools():
    out = {f.__name__: f for f in PLAIN}
    for module, words in KIT.items():
        out.update({word: getattr(module, word) for word in words.split()})
    out.update({word: getattr(np, word) for word in MATHS.split()})
    out.update(
        str=Str,
        drawn=outlines.shape,
        pi=math.pi,
        put=put,
        take=take,
        remove=remove,
        minus=minus,
        plus=plus,
        common=common,
    )
    out.update(Vector=mathutils.Vector, Matrix=mathutils.Matrix, Euler=mathutils.Euler)
    return out


def fixed(printed):
    def say(*values, sep=' ', end='\n'):
        printed.append(str(sep).join(str(check_exists(v)) for v in values)[:4000] + str(end))

    return {
        # As builtins, our tools can't be lost: if a step names something else `cube`, `del cube` brings ours back.
        '__builtins__': {**tools()},
        'print': say,
        # These are copies, so that a step can't change the modules for the rest of the engine.
        'bpy': SimpleNamespace(data=bpy.data, context=bpy.context, ops=bpy.ops),
        'bmesh': SimpleNamespace(new=bmesh.new, ops=bmesh.ops, types=SimpleNamespace(**BMESH)),
        'math': copied(math),
        'mathutils': copied(mathutils),
    }


def copied(module):
    return SimpleNamespace(
        **{name: value for name, value in vars(module).items() if not name.startswith('_')}
    )


def named(name):
    """The part with this name, and the other pieces of the design that `put` stored under it."""
    found = [(p, parts.facts(p)) for p in parts.every()]
    return [p for p, f in found if f['name'] == name or ('lies' in f and f['name'].startswith(f'{name}, '))]


def put(name, bodies, x=0, y=0, z=0, finish=None, apart=None):
    """Adds bodies to the model as one part. A part of the same name is replaced, so a step can run again. Settings
    that aren't given stay as they were. `apart`: the part is printed separately, wherever it stands in the model."""
    if finish not in (None, *colors.FINISHES):
        raise Refused(f'There is no finish called {finish}. There are: {", ".join(colors.FINISHES)}.')
    name = str(name)[:60]
    bodies = listed(bodies)
    if bodies and all(hasattr(b, 'place') for b in bodies):
        bodies = assembled(bodies)
    pieces = [(own + new, *surface.from_bodies(own + new)) for own, new in by_piece(bodies)]
    m = np.eye(4)
    m[:3, 3] = x, y, z
    if not all(np.isfinite(shape.points).all() for _, shape, _ in pieces) or not np.isfinite(m).all():
        raise Refused(
            f'Some points of {name} are no numbers (nan or inf). Look for a division by 0 or a root of less.'
        )
    known = {parts.id_of(p): parts.facts(p) for p in parts.every()}
    replaced = named(name)
    was = parts.facts(replaced[0]) if replaced else {}
    for old in replaced:
        parts.remove(old)
    several = len(pieces) > 1
    for i, ((first, *_), shape, palette) in enumerate(pieces):
        own = parts.own_name(f'{name}, {first.name}'[:60]) if i else name
        piece = laid.APART if first.piece else was.get('piece')
        if apart is not None and not several:
            piece = laid.APART if apart else None
        way, lies = m, None
        if piece and (several or first.lies is not None):
            # Store the shape as it lies on the plate. The matrix puts it back in its place in the model.
            down = laid.flat(shape) if first.lies is None else print_rotation(*first.lies)
            shape, way, lies = shape.moved(down), m @ down.T, True
        of = known.get(first.piece, was)
        look, needs = finish or of.get('finish', 'matte'), of.get('needs', [])
        parts.make(own, shape, palette, matrix=way, finish=look, piece=piece, lies=lies, needs=needs)


def remove(name):
    for part in named(str(name)):
        parts.remove(part)


def take(name):
    """Returns a part of the model as a list of `Body`, in the model's coordinates. Pieces that print separately still
    do after `put`."""
    found = named(str(name))
    if not found:
        raise Refused(f'There is no part called {name}.')
    out = []
    for p in found:
        facts = parts.facts(p)
        piece = facts['id'] if facts.get('piece') == laid.APART else ''
        lies = laid.as_drawn(p)[[0, 2]] if facts.get('lies') else None
        own = facts['name'].removeprefix(f'{name}, ')
        bodies = surface.to_bodies(parts.shape(p, True), parts.palette(p), own)
        out += [replace(b, piece=piece, lies=lies) for b in bodies]
    return out


def _combined(how, base, others):
    base = listed(base)
    if not base:
        raise Refused('There is no body to work on: the first list is empty.')
    others = [b for other in others for b in listed(other)]
    # A union adds each new body to one piece of the base. A cut goes through all pieces.
    rows = by_piece(base, others) if how == 'union' else [(own + new, others) for own, new in by_piece(base)]
    work, palettes = [], []
    for own, new in rows:
        shape, palette = surface.from_bodies(own)
        more = []
        for b in new:
            more.append(surface.from_bodies([b], palette if how == 'union' else None)[0])
            if how != 'union':
                # Surfaces that a cut exposes get the color of the body, not of the tool.
                more[-1].colors[:] = 0
        work.append((shape, more))
        palettes.append(palette)
    return [
        replace(b, piece=first.piece, lies=first.lies)
        for shape, palette, ((first, *_), _) in zip(solids.combined(work, how), palettes, rows)
        if shape
        for b in surface.to_bodies(shape, palette, first.name)
    ]


def minus(base, *others):
    return _combined('difference', base, others)


def plus(base, *others):
    """Returns one solid, in which each body keeps its color."""
    return _combined('union', base, others)


def common(base, *others):
    return _combined('intersect', base, others)
