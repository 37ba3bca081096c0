"""Decides from a step's syntax tree whether the step may run. Only what is listed here is allowed: kinds of
statements, attributes and operators. Names must not begin with an underscore.

An allowed attribute is allowed on every object. So add a name only if it is harmless on all of them: no access to
files, other programs or Python's internals, and no text that Blender would run as code.
"""

import ast
import re
from functools import lru_cache

from .guards import BUILD, CORNERS

STATEMENTS = (
    ast.Module, ast.Expr, ast.Assign, ast.AugAssign, ast.AnnAssign, ast.For, ast.While, ast.If, ast.Break,
    ast.Continue, ast.Pass, ast.FunctionDef, ast.Return, ast.Assert, ast.Delete, ast.Global, ast.Nonlocal,
)  # fmt: skip
VALUES = (
    ast.BoolOp,
    ast.NamedExpr,
    ast.BinOp,
    ast.UnaryOp,
    ast.Lambda,
    ast.IfExp,
    ast.Dict,
    ast.Set,
    ast.ListComp,
    ast.SetComp,
    ast.DictComp,
    ast.GeneratorExp,
    ast.Compare,
    ast.Call,
    ast.FormattedValue,
    ast.JoinedStr,
    ast.Constant,
    ast.Attribute,
    ast.Subscript,
    ast.Starred,
    ast.Name,
    ast.List,
    ast.Tuple,
    ast.Slice,
    ast.comprehension,
    ast.arguments,
    ast.arg,
    ast.keyword,
    ast.expr_context,
    ast.boolop,
    ast.operator,
    ast.unaryop,
    ast.cmpop,
)

OPERATORS = {
    'mesh': 'primitive_.*_add|bevel|subdivide|extrude_region_move|extrude_region_shrink_fatten|inset|select_all'
    '|select_mode|select_non_manifold|normals_make_consistent|remove_doubles|fill|fill_holes|edge_face_add|delete'
    '|dissolve_limited|spin|separate|bisect|solidify|faces_shade_smooth|faces_shade_flat|quads_convert_to_tris'
    '|tris_convert_to_quads|bridge_edge_loops|flip_normals|vertices_smooth',
    'object': 'select_all|mode_set|modifier_add|modifier_apply|modifier_remove|convert|join|duplicate|delete'
    '|transform_apply|origin_set|shade_smooth|shade_flat|shade_smooth_by_angle|text_add|empty_add|parent_set'
    '|parent_clear|editmode_toggle|voxel_remesh|metaball_add',
    'curve': 'primitive_.*_add',
    'surface': 'primitive_.*_add',
    'transform': 'translate|rotate|resize|mirror',
}

WORDS = """
append extend insert pop index count sort reverse copy items keys values get update clear add discard union
intersection upper lower title strip split join replace startswith endswith zfill ljust rjust
moved turned scaled mirrored named mapped volume points faces color name min max
sin cos tan asin acos atan atan2 sqrt pi tau e radians degrees floor ceil hypot pow exp log fabs isclose fmod dist
copysign trunc gcd sinh cosh tanh factorial inf
Vector Matrix Euler Quaternion Color x y z w xy xz yz xyz length length_squared normalized normalize cross dot lerp
angle rotation_difference to_track_quat to_matrix to_3x3 to_4x4 to_euler to_quaternion inverted transposed
Translation Rotation Scale Diagonal Identity translation row col determinant rotate resized to_3d to_2d freeze
data context objects meshes materials curves metaballs collections scene collection view_layer active object
selected_objects active_object new remove link unlink children children_recursive new_from_object
evaluated_depsgraph_get evaluated_get to_mesh to_mesh_clear from_pydata foreach_get foreach_set transform
shade_smooth shade_flat set_sharp_from_angle flip_normals validate calc_loop_triangles select_set select_get
hide_set hide_get select modifiers nodes links inputs outputs default_value node_tree use_nodes splines
bezier_points handle_left handle_right handle_left_type handle_right_type co elements color_ramp position
vertex_groups polygon_layers vertices edges polygons loops vertex_index loop_indices normal center area
verts from_mesh from_object free ensure_lookup_table normal_update index_update vert edge face link_faces link_edges
link_loops is_valid is_boundary is_manifold other_vert calc_length calc_area calc_face_angle calc_center_median
material_index smooth material_slots material tag seam hide_render hide_viewport render_levels users_collection
types BMVert BMEdge BMFace to_tuple
""".split()
"""Allowed attributes, in addition to the settings that `settings` finds."""

BMESH = """
create_cube create_uvsphere create_icosphere create_cone create_circle create_grid create_monkey bevel
extrude_face_region extrude_edge_only extrude_vert_indiv extrude_discrete_faces inset_region inset_individual
translate rotate scale transform spin subdivide_edges remove_doubles recalc_face_normals reverse_faces delete
dissolve_limit dissolve_faces dissolve_edges dissolve_verts contextual_create holes_fill edgeloop_fill triangle_fill
bridge_loops mirror symmetrize bisect_plane solidify smooth_vert convex_hull triangulate join_triangles poke duplicate
split_edges pointmerge collapse grid_fill wireframe
""".split()

MEMORY = ('foreach_get', 'foreach_set')
"""These methods read and write the engine's memory directly."""

# Settings with these words in their names are forbidden. Most lead to files or code. Instances would show in
# pictures, but exported files would lack them.
UNSAFE = re.compile(
    r'^rna_|^bl_|instance|path|file|dir|script|bytecode|driver|expression|text|library|animation|cache|python|image|sound|clip|font'
    r'|preset|asset|override|bake|handler|keymap|app|preferences|session|render'
)


class Forbidden(Exception):
    """The text tells the AI what to write instead."""


@lru_cache
def settings():
    """Names of the plain settings of objects, modifiers, materials and curves. They are read from Blender, because
    they differ between its versions."""
    import bpy

    t = bpy.types
    kinds = [
        t.Object,
        t.Mesh,
        t.Curve,
        t.TextCurve,
        t.Spline,
        t.BezierSplinePoint,
        t.SplinePoint,
        t.MetaBall,
        t.MetaElement,
        t.Material,
        t.ColorRamp,
        t.ColorRampElement,
        t.ShaderNodeBsdfPrincipled,
        t.ShaderNodeTexNoise,
        t.ShaderNodeTexWave,
        t.ShaderNodeValToRGB,
        t.ShaderNodeMix,
        t.ShaderNodeBump,
        t.ShaderNodeMapping,
        t.NodeLink,
    ]
    unwanted = ('Fluid', 'Ocean', 'Cache', 'Nodes', 'Dynamic', 'Particle', 'Explode', 'Surface')
    kinds += [
        k
        for k in (
            getattr(t, n) for n in dir(t) if n.endswith('Modifier') and not any(u in n for u in unwanted)
        )
        if issubclass(k, t.Modifier)
    ]
    found = {p.identifier for k in kinds for p in k.bl_rna.properties}
    # A mesh's `attributes` would also give access to the corners of its faces.
    return {name for name in found - {'attributes'} if not UNSAFE.search(name)} | set(WORDS)


def step(tree):
    """Raises Forbidden for the first thing that isn't allowed. Where that depends on a value, inserts a check that
    runs with the step."""
    allowed = settings()
    passed, called = set(), set()
    for node in ast.walk(tree):
        if node in passed:
            continue
        at = f'Line {getattr(node, "lineno", "?")}: '
        if not isinstance(node, STATEMENTS + VALUES):
            raise Forbidden(
                f"{at}{kind(node)} can't be used in a build step. What a step may use is there without it."
            )
        if isinstance(node, ast.Call):
            chain = dotted(node.func)
            if chain[:2] in (['bpy', 'ops'], ['bmesh', 'ops']):
                operator(chain, at)
                passed.update(n for n in ast.walk(node.func))
            elif isinstance(node.func, ast.Attribute) and node.func.attr in MEMORY:
                if len(node.args) != 2 or node.keywords or any(isinstance(a, ast.Starred) for a in node.args):
                    raise Forbidden(f"{at}.{node.func.attr} takes a field's name and a list.")
                node.args[1] = guarded('_plain_list', node.args[1])
                if node.func.attr == 'foreach_set':
                    node.args[0] = guarded('_settable', node.args[0])
                called.add(node.func)
            elif not isinstance(node.func, ast.Attribute):
                node.func = guarded('_there', node.func)
        elif isinstance(node, ast.Attribute):
            if node.attr.startswith('_') or node.attr not in allowed:
                raise Forbidden(f'{at}".{node.attr}" can\'t be used in a build step.')
            if node.attr in MEMORY and node not in called:
                raise Forbidden(f'{at}".{node.attr}" has to be called where it stands.')
            if node.attr in CORNERS and not isinstance(node.ctx, ast.Load):
                raise Forbidden(f'{at}".{node.attr}" can\'t be set. {BUILD}.')
            node.value = guarded('_asked', node.value, ast.Constant(node.attr))
        elif isinstance(node, (ast.FormattedValue, ast.Subscript)):
            node.value = guarded('_there', node.value)
        elif isinstance(node, ast.AugAssign) and isinstance(node.target, ast.Name):
            node.value = guarded('_kept', node.value, ast.Name(node.target.id, ast.Load()))
        elif isinstance(node, ast.Constant) and isinstance(node.value, bytes):
            raise Forbidden(f"{at}bytes can't be used in a build step. Write a text without the b before it.")
        elif isinstance(node, ast.FunctionDef):
            if node.decorator_list:
                raise Forbidden(f"{at}decorators can't be used in a build step.")
        for name in named(node):
            if name.startswith('_'):
                raise Forbidden(f"{at}names that begin with an underscore can't be used.")


def guarded(guard, value, *more):
    """Wraps a value in a call that checks it while the step runs. The walk in `step` has already listed the children
    of this node, so it doesn't visit the new call."""
    call = ast.Call(ast.Name(guard, ast.Load()), [value, *more], [])
    return ast.fix_missing_locations(ast.copy_location(call, value))


def kind(node):
    words = {
        'Import': 'imports',
        'ImportFrom': 'imports',
        'ClassDef': 'classes',
        'Try': '"try"',
        'With': '"with"',
    }
    return words.get(type(node).__name__, f'"{type(node).__name__}"')


def named(node):
    """Yields every name that the node reads or defines."""
    if isinstance(node, ast.Name):
        yield node.id
    elif isinstance(node, (ast.FunctionDef,)):
        yield node.name
    elif isinstance(node, (ast.arg, ast.keyword)) and node.arg:
        yield node.arg
    elif isinstance(node, (ast.Global, ast.Nonlocal)):
        yield from node.names


def dotted(node):
    """['bpy', 'ops', 'mesh', 'bevel'] for `bpy.ops.mesh.bevel`. An empty list if it contains anything but names."""
    out = []
    while isinstance(node, ast.Attribute):
        out.insert(0, node.attr)
        node = node.value
    return [node.id, *out] if isinstance(node, ast.Name) else []


def operator(chain, at):
    if chain[0] == 'bmesh' and len(chain) == 3 and chain[2] in BMESH:
        return
    if chain[0] == 'bpy' and len(chain) == 4 and re.fullmatch(OPERATORS.get(chain[2], '-'), chain[3]):
        return
    raise Forbidden(f"{at}{'.'.join(chain)} can't be used in a build step.")
