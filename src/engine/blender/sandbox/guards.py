"""What can only be told while a step runs: its code asks here before it touches a thing. The engine itself trusts
whoever speaks to it, and one wrong number reads or writes memory that is something else by now."""

from types import BuiltinMethodType, SimpleNamespace

import bpy
from kit.body import listed
from mathutils import Color, Euler, Matrix, Quaternion, Vector

t = bpy.types
CORNERS = ('vertices', 'vertex_index', 'edge_index', 'loop_start', 'loop_total')
"""Fields that number a mesh's points, edges and corners"""
OF_BODIES = ('moved', 'turned', 'scaled', 'mirrored', 'named')
BUILD = 'Make a new mesh and fill it with mesh.from_pydata(points, edges, faces)'


def asked(value, field):
    """Stands around whatever a step reads or sets a field of."""
    there(value)
    if field == 'data' and not isinstance(value, (t.bpy_struct, SimpleNamespace)):
        raise TypeError(
            'a list of numbers has no .data in a build step. To copy one into another write a[:] = b'
        )
    if field in ('use_nodes', 'node_tree') and isinstance(value, t.Scene):
        raise TypeError("a scene's nodes can't be used in a build step")
    if field == 'add' and isinstance(value, t.bpy_prop_collection):
        kind = getattr(value, 'bl_rna', None)
        if kind and kind.identifier in ('MeshPolygons', 'MeshLoops', 'MeshEdges'):
            raise TypeError(f"a mesh's faces, edges and corners can't be added one by one. {BUILD}")
    if field == 'vertices' and isinstance(value, (t.MeshPolygon, t.MeshEdge)):
        return SimpleNamespace(vertices=tuple(value.vertices))
    if field in OF_BODIES and type(value) in (list, tuple) and value:
        # The kit gives now one body, now several, and nobody remembers when.
        bodies = listed(value)
        each = lambda *given, **named: [getattr(b, field)(*given, **named) for b in bodies]
        return SimpleNamespace(**{field: each})
    if field == 'from_pydata' and isinstance(value, t.Mesh):
        return SimpleNamespace(from_pydata=lambda *given, **named: filled(value, *given, **named))
    return value


def filled(mesh, vertices, edges, faces, shade_flat=True):
    vertices, edges, faces = (list(rows) for rows in (vertices, edges, faces))
    for rows, what in ((edges, 'edge'), (faces, 'face')):
        for row in rows:
            for i in row:
                if not 0 <= i < len(vertices):
                    raise IndexError(
                        f'{what} {tuple(row)} names point {i}, but the points are 0 to {len(vertices) - 1}'
                    )
    mesh.from_pydata(vertices, edges, faces, shade_flat)


def there(thing):
    """Modifiers and the like can be gone while a name still stands for them, and a mesh's points lie elsewhere once it
    was rebuilt."""
    value = thing
    if isinstance(value, BuiltinMethodType):
        # A place's own method, kept under a name, works on that place.
        value = value.__self__
    if isinstance(value, METHOD):
        raise TypeError('this has to be called where it stands, as in mesh.materials.append(m)')
    if isinstance(value, t.bpy_prop):
        # A list of the engine's, of things or of numbers
        value = value.data
    if isinstance(value, PLACES):
        # The place of a point, say, reads and writes the point itself.
        there(getattr(value.owner, 'data', value.owner))
    elif isinstance(value, ELEMENTS):
        if not among(value):
            raise ReferenceError(
                f'this {type(value).__name__} is from before its mesh or curve was rebuilt. Look it up again'
            )
    elif isinstance(value, LISTED):
        at = value.as_pointer()
        if not any(one.as_pointer() == at and type(one) is type(value) for one in all_of(value)):
            raise ReferenceError(
                f'this {type(value).__name__} was removed or applied. Look it up again or make another one'
            )
    return thing


def kept(value, held):
    """For what `held` is changed by in place."""
    there(held)
    return value


METHOD = type(bpy.data.objects.new)
PLACES = (Vector, Euler, Quaternion, Color, Matrix)
MESH = {t.MeshVertex: 'vertices', t.MeshEdge: 'edges', t.MeshPolygon: 'polygons', t.MeshLoop: 'loops'}
ELEMENTS = (*MESH, t.SplinePoint, t.BezierSplinePoint)


def among(value):
    """Whether it lies in what its mesh or curve has now. Asking a mesh for its first point instead could move them all."""
    if type(value) in MESH:
        return 0 <= value.index < len(getattr(value.id_data, MESH[type(value)]))
    at = value.as_pointer()
    for spline in value.id_data.splines:
        points = spline.points if isinstance(value, t.SplinePoint) else spline.bezier_points
        if len(points) and points[0].as_pointer() <= at <= points[-1].as_pointer():
            return True
    return False


LISTED = (
    t.Modifier,
    t.Constraint,
    t.VertexGroup,
    t.Spline,
    t.MetaElement,
    t.Node,
    t.NodeLink,
    t.NodeSocket,
    t.ColorRamp,
    t.ColorRampElement,
)


def all_of(value):
    """All there are of its kind."""
    if isinstance(value, t.Modifier):
        return (m for o in bpy.data.objects for m in o.modifiers)
    if isinstance(value, t.Constraint):
        return (c for o in bpy.data.objects for c in o.constraints)
    if isinstance(value, t.VertexGroup):
        return (g for o in bpy.data.objects for g in o.vertex_groups)
    if isinstance(value, t.Spline):
        return (s for c in bpy.data.curves for s in c.splines)
    if isinstance(value, t.MetaElement):
        return (e for ball in bpy.data.metaballs for e in ball.elements)
    trees = (m.node_tree for m in bpy.data.materials if m.node_tree)
    if isinstance(value, t.NodeLink):
        return (link for tree in trees for link in tree.links)
    nodes = (n for tree in trees for n in tree.nodes)
    if isinstance(value, t.Node):
        return nodes
    if isinstance(value, t.NodeSocket):
        return (s for n in nodes for s in (*n.inputs, *n.outputs))
    ramps = (n.color_ramp for n in nodes if hasattr(n, 'color_ramp'))
    return ramps if isinstance(value, t.ColorRamp) else (e for ramp in ramps for e in ramp.elements)


def plain_list(values):
    """The engine reads and writes as many numbers as a mesh has, wherever another kind of list may end."""
    if type(values) is not list:
        raise TypeError('foreach_get and foreach_set take a plain list, such as list(values) or [0.0] * n')
    return values


def settable(field):
    if type(field) is not str or field in CORNERS:
        raise TypeError(f"{field} can't be set with foreach_set. {BUILD}")
    return field


class Text(type):
    def __instancecheck__(cls, value):
        return isinstance(value, str)


class Str(str, metaclass=Text):
    """Python's own `str` would also show the memory of a list of numbers as letters."""

    def __new__(cls, value='', *more):
        if more:
            raise TypeError('str takes one value in a build step')
        return str(there(value))


# Steps can't use names that begin with an underscore: what guards them stays out of their reach.
GUARDS = {'_asked': asked, '_there': there, '_kept': kept, '_plain_list': plain_list, '_settable': settable}
