"""Checks that are only possible while a build step runs. Blender itself doesn't check what it gets: a wrong index, or
an object that was deleted, makes it read or write memory that now holds something else."""

from types import BuiltinMethodType, SimpleNamespace

import bpy
from kit.body import listed
from mathutils import Color, Euler, Matrix, Quaternion, Vector

t = bpy.types
CORNERS = ('vertices', 'vertex_index', 'edge_index', 'loop_start', 'loop_total')
"""Fields that hold the indices of a mesh's points, edges and corners."""
OF_BODIES = ('moved', 'turned', 'scaled', 'mirrored', 'named')
BUILD = 'Make a new mesh and fill it with mesh.from_pydata(points, edges, faces)'


def asked(value, field):
    """Called with each object before a step reads or sets one of its fields. Returns the object, or a safe
    replacement."""
    check_exists(value)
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
        # Some functions of the kit return one body, others a list, and AIs mix them up. So lists get the methods of
        # a body.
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


def check_exists(thing):
    """Raises an error if `thing` no longer exists. A variable may still refer to a modifier that was removed, or to
    a point of a mesh that has been rebuilt elsewhere in memory."""
    value = thing
    if isinstance(value, BuiltinMethodType):
        # A vector's method that is stored in a variable still works on that vector.
        value = value.__self__
    if isinstance(value, METHOD):
        raise TypeError('this has to be called where it stands, as in mesh.materials.append(m)')
    if isinstance(value, t.bpy_prop):
        # One of Blender's own lists, of objects or numbers.
        value = value.data
    if isinstance(value, PLACES):
        # The vector may belong to a mesh: a point's `co`, for example, reads and writes the point itself.
        check_exists(getattr(value.owner, 'data', value.owner))
    elif isinstance(value, ELEMENTS):
        if not among(value):
            raise ReferenceError(
                f'this {type(value).__name__} is from before its mesh or curve was rebuilt. Look it up again'
            )
    elif isinstance(value, LISTED):
        at = value.as_pointer()
        if not any(other.as_pointer() == at and type(other) is type(value) for other in all_of(value)):
            raise ReferenceError(
                f'this {type(value).__name__} was removed or applied. Look it up again or make another one'
            )
    return thing


def changed_in_place(value, held):
    """For `held += value`, which changes `held` in place."""
    check_exists(held)
    return value


METHOD = type(bpy.data.objects.new)
PLACES = (Vector, Euler, Quaternion, Color, Matrix)
MESH = {t.MeshVertex: 'vertices', t.MeshEdge: 'edges', t.MeshPolygon: 'polygons', t.MeshLoop: 'loops'}
ELEMENTS = (*MESH, t.SplinePoint, t.BezierSplinePoint)


def among(value):
    """True if `value` is still part of its mesh or curve. For a mesh only the index is checked, because reading its
    first point could move all points in memory."""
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
    """Everything in the file that is of the same kind as `value`."""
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
    """Blender reads or writes as many numbers as the mesh has. It checks the length of a plain list, but goes beyond
    the end of other kinds of lists."""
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
    """Replaces `str` in steps. Python's own can also decode the raw memory of a list of numbers."""

    def __new__(cls, value='', *more):
        if more:
            raise TypeError('str takes one value in a build step')
        return str(check_exists(value))


# Steps can't use names that begin with an underscore, so they can't replace these guards.
GUARDS = {
    '_asked': asked,
    '_there': check_exists,
    '_kept': changed_in_place,
    '_plain_list': plain_list,
    '_settable': settable,
}
