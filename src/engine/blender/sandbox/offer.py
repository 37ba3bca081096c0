"""The names that a build step finds ready to use."""

import math
from functools import lru_cache
from types import SimpleNamespace

import bmesh
import bpy
import mathutils
import numpy as np
from kit import body, cake, field, fits, flexi, outline, outlines, place, solid, text, work
from kit.body import listed
from scene import colors, laid, parts, solid as solids, surface
from wire import Refused

from . import ready
from .guards import Str, there

if np.lib.NumpyVersion(np.__version__) >= '2.0.0':
    # Or print([wide]) says np.float64(3.5).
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
    text: 'text',
    fits: 'screw_jar screw_lid press_lid hinge screw_hole magnet_hole',
    flexi: 'joints flexi',
    field: 'egg chain cube blend cut patch above mirrored rough skin',
    ready: 'designs design figure',
}
# These take whole lists of numbers as well, which the kit's functions of (x, y, z) need.
MATHS = 'sin cos tan sqrt exp radians degrees floor ceil hypot arctan2 clip where linspace minimum maximum'

BMESH = {name: getattr(bmesh.types, name) for name in ('BMVert', 'BMEdge', 'BMFace')}
"""Steps sort by them what an extrusion gives back."""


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
        printed.append(str(sep).join(str(there(v)) for v in values)[:4000] + str(end))

    return {
        # Below the step's own names: whoever calls something else "cube" can still delete that and have ours back.
        '__builtins__': {**tools()},
        'print': say,
        # Copies: what a step puts into them must not reach the rest of the engine.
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
    """The part of that name, and the other pieces of a design that was put under it."""
    found = [(p, parts.facts(p)) for p in parts.every()]
    return [p for p, f in found if f['name'] == name or ('lies' in f and f['name'].startswith(f'{name}, '))]


def put(name, bodies, x=0, y=0, z=0, finish=None, apart=None):
    """Shows bodies as one part of the model. A part of that name is replaced, so a step can be run again, and what isn't
    said stays as it was. `apart`: it is printed by itself, wherever it stands in the model."""
    if finish not in (None, *colors.FINISHES):
        raise Refused(f'There is no finish called {finish}. There are: {", ".join(colors.FINISHES)}.')
    name = str(name)[:60]
    bodies = listed(bodies)
    shape, palette = surface.from_bodies(bodies)
    m = np.eye(4)
    m[:3, 3] = x, y, z
    if not (np.isfinite(shape.points).all() and np.isfinite(m).all()):
        raise Refused(
            f'Some points of {name} are no numbers (nan or inf). Look for a division by 0 or a root of less.'
        )
    replaced = named(name)
    was = parts.facts(replaced[0]) if replaced else {}
    for old in replaced:
        parts.remove(old)
    finish = finish or was.get('finish', 'matte')
    if bodies and all(hasattr(b, 'place') for b in bodies):
        return put_together(name, bodies, m, finish)
    piece = was.get('piece') if apart is None else laid.APART if apart else None
    parts.make(name, shape, palette, matrix=m, finish=finish, piece=piece)


def put_together(name, bodies, m, finish):
    """A design's pieces as they belong together. Each prints by itself, lying as the design has it."""
    pieces = {}
    for b in bodies:
        pieces.setdefault(b.place[0], []).append(b)
    largest = max(pieces.values(), key=lambda some: sum(b.volume() for b in some))
    for some in [largest, *(p for p in pieces.values() if p is not largest)]:
        shape, palette = surface.from_bodies(some)
        own = name if some is largest else parts.own_name(f'{name}, {some[0].name}'[:60])
        way = m @ some[0].place[1]
        parts.make(own, shape, palette, matrix=way, finish=finish, piece=laid.APART, lies=True)


def remove(name):
    for part in named(str(name)):
        parts.remove(part)


def take(name):
    """A part of the model as bodies again, where it stands."""
    found = named(str(name))
    if not found:
        raise Refused(f'There is no part called {name}.')
    return [b for p in found for b in surface.to_bodies(parts.shape(p, True), parts.palette(p), name)]


def _combined(how, base, others):
    base = listed(base)
    if not base:
        raise Refused('There is no body to work on: the first list is empty.')
    shape, palette = surface.from_bodies(base)
    more = []
    for b in [b for other in others for b in listed(other)]:
        more.append(surface.from_bodies([b], palette if how == 'union' else None)[0])
        if how != 'union':
            # What a cut lays bare has the body's own colour.
            more[-1].colors[:] = 0
    return surface.to_bodies(solids.combine(shape, more, how), palette, base[0].name)


def minus(base, *others):
    return _combined('difference', base, others)


def plus(base, *others):
    """One solid, in which each keeps its colour."""
    return _combined('union', base, others)


def common(base, *others):
    return _combined('intersect', base, others)
