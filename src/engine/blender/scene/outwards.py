"""A modifier that moves a closed surface outwards. All its faces move equally far, even if earlier modifiers have
changed the surface."""

from math import radians

import bpy
import numpy as np

from . import surface

SPIKE = 2.0
"""A sharp corner moves at most this many times as far as its faces."""
CALM = 1e-3
"""A small weight that pulls each point towards the mean normal of its faces. Without it, faces that look
almost the same way would send their common corner far off to the side."""
SLIVER = 2e-3
"""Area in mm² below which a face hardly counts. Rounded edges that found no room are strips without width,
whose normals are random."""

SMALL = 0.3
"""Area in mm² above which a face counts more. Where faces disagree, as those of rounded edges do in the
corners of letters, the large flat face must stay flat."""


def group(far, calm=False):
    """The modifier's nodes for a distance of `far` mm. `calm` is for fine surfaces that were smoothed: each point
    moves like its neighbors, because its own few faces could send it anywhere."""
    name = f'Outwards {far:.7g}' + ' calm' * calm
    found = bpy.data.node_groups.get(name)
    if found:
        return found
    tree = bpy.data.node_groups.new(name, 'GeometryNodeTree')
    for end in ('INPUT', 'OUTPUT'):
        tree.interface.new_socket('Geometry', in_out=end, socket_type='NodeSocketGeometry')
    f = _Fields(tree)
    begin = tree.nodes.new('NodeGroupInput').outputs[0]
    moved = f.add('GeometryNodeSetPosition', begin, Offset=f.vector('SCALE', _way(f, 0.5 * calm), Scale=far))
    steep = f.math('GREATER_THAN', f.add('GeometryNodeInputMeshEdgeAngle'), radians(surface.SHARP))
    shaded = f.add('GeometryNodeSetShadeSmooth', moved, steep, False, domain='EDGE')
    tree.links.new(shaded, tree.nodes.new('NodeGroupOutput').inputs[0])
    return tree


def _way(f, calm):
    """How a point moves so that each face around it moves by 1. That is the x with n·x = 1 for the normal n of every
    face, as nearly as possible, by the normal equations (Σ n nᵀ) x = Σ n."""
    normal = f.add('GeometryNodeInputNormal')
    area = f.add('GeometryNodeInputMeshFaceArea')
    square = f.math('MULTIPLY', area, area)
    sure = f.math('DIVIDE', square, f.math('ADD', square, SLIVER**2))
    heavy = f.math('MULTIPLY', sure, f.math('DIVIDE', area, f.math('ADD', area, SMALL)))
    weighted = f.vector('SCALE', normal, Scale=heavy)
    # If a face's value is read at a point, it is the mean of all faces there.
    mean = f.of_faces(weighted)
    goal = f.vector('ADD', mean, f.vector('SCALE', f.vector('NORMALIZE', mean), Scale=CALM))
    rows = [
        f.vector('ADD', f.of_faces(f.vector('SCALE', weighted, Scale=n)), [CALM * (i == k) for k in range(3)])
        for i, n in enumerate(f.parts(normal))
    ]
    sides = [f.vector('CROSS_PRODUCT', rows[i - 2], rows[i - 1]) for i in range(3)]
    size = f.vector('DOT_PRODUCT', rows[0], sides[0])
    a, b, c = (
        f.vector('SCALE', side, Scale=f.math('DIVIDE', part, size))
        for side, part in zip(sides, f.parts(goal))
    )
    way = f.vector('ADD', f.vector('ADD', a, b), c)
    long = f.math('MAXIMUM', f.vector('LENGTH', way), SPIKE)
    way = f.vector('SCALE', way, Scale=f.math('DIVIDE', SPIKE, long))
    # Among slivers a point moves like its neighbors.
    lost = f.math('SUBTRACT', 1.0, f.vector('LENGTH', f.of_faces(f.vector('SCALE', [1, 0, 0], Scale=sure))))
    led = f.math('MAXIMUM', f.math('POWER', lost, 4.0), calm)
    return f.add('GeometryNodeBlurAttribute', way, 8, led, data_type='FLOAT_VECTOR')


def astray(was, now, far):
    """The share of a surface that was turned over, or didn't move as far as it should."""
    way, new = was.normals(), now.normals()
    area = np.linalg.norm(way, axis=1)
    middle = lambda s: np.add.reduceat(s.points[s.corners], s.starts(), 0) / s.sizes[:, None]
    moved = ((middle(now) - middle(was)) * way).sum(1) / np.maximum(area, 1e-12) / far
    wrong = (np.abs(moved - 1) > 0.5) | ((way * new).sum(1) < 0)
    return max(float(size[wrong].sum() / size.sum()) for size in (area, np.linalg.norm(new, axis=1)))


class _Fields:
    """Builds calculations over the surface as nodes. A value is another node's output or a plain number."""

    def __init__(self, tree):
        self.tree = tree

    def add(self, kind, *values, **named):
        node = self.tree.nodes.new(kind)
        for key in [key for key in named if key.islower()]:
            setattr(node, key, named.pop(key))
        sockets = [s for s in node.inputs if s.enabled]
        for socket, value in [*zip(sockets, values), *((node.inputs[key], v) for key, v in named.items())]:
            if isinstance(value, bpy.types.NodeSocket):
                self.tree.links.new(value, socket)
            else:
                socket.default_value = value
        return next(s for s in node.outputs if s.enabled)

    def math(self, do, *values):
        return self.add('ShaderNodeMath', *values, operation=do)

    def vector(self, do, *values, **named):
        return self.add('ShaderNodeVectorMath', *values, operation=do, **named)

    def of_faces(self, value):
        return self.add('GeometryNodeFieldOnDomain', value, data_type='FLOAT_VECTOR', domain='FACE')

    def parts(self, value):
        return list(self.add('ShaderNodeSeparateXYZ', value).node.outputs)
