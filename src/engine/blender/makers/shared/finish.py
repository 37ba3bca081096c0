"""Materials and lights for pictures that have to impress: gold, chrome, neon and others."""

import bpy
import numpy as np
from kit.work import diff, offset
from mathutils import Matrix, Vector
from scene import colors

LOOKS = {
    # color (None: the given one), roughness, metallic, clear coat, glow
    'gold': ('#e8b23c', 0.16, 1, 0, 0),
    'chrome': ('#dfe3e8', 0.07, 1, 0, 0),
    'glossy': (None, 0.18, 0, 1, 0),
    'matte': ('#1b1b1e', 0.42, 0, 0.15, 0),
    'neon': (None, 0.4, 0, 0, 3.2),
    'balloon': (None, 0.1, 0.25, 1, 0),
    'stone': (None, 0.85, 0, 0, 0),
}


def material(look, color):
    fixed, rough, metal, coat, glow = LOOKS[look]
    tint = fixed or color
    m = bpy.data.materials.new(f'{look} {tint}')
    m['color'] = tint
    m.use_nodes = True
    node = colors.principled(m)
    light = (*colors.linear(tint), 1)
    node.inputs['Base Color'].default_value = light
    node.inputs['Roughness'].default_value = rough
    node.inputs['Metallic'].default_value = metal
    node.inputs['Coat Weight'].default_value = coat
    if glow:
        node.inputs['Emission Color'].default_value = light
        node.inputs['Emission Strength'].default_value = glow
    if look == 'stone':
        weathered(m.node_tree, node, light)
    return m


def weathered(tree, node, light):
    place = tree.nodes.new('ShaderNodeTexCoord')
    noise = tree.nodes.new('ShaderNodeTexNoise')
    noise.inputs['Scale'].default_value = 0.35
    noise.inputs['Detail'].default_value = 9
    ramp = tree.nodes.new('ShaderNodeValToRGB')
    ramp.color_ramp.elements[0].color = (*(c * 0.35 for c in light[:3]), 1)
    ramp.color_ramp.elements[0].position = 0.3
    ramp.color_ramp.elements[1].color = light
    ramp.color_ramp.elements[1].position = 0.62
    bump = tree.nodes.new('ShaderNodeBump')
    bump.inputs['Strength'].default_value = 0.55
    bump.inputs['Distance'].default_value = 0.8
    tree.links.new(place.outputs['Object'], noise.inputs['Vector'])
    tree.links.new(noise.outputs['Fac'], ramp.inputs['Fac'])
    tree.links.new(ramp.outputs['Color'], node.inputs['Base Color'])
    tree.links.new(noise.outputs['Fac'], bump.inputs['Height'])
    tree.links.new(bump.outputs['Normal'], node.inputs['Normal'])


DARK = '#1d1e26'
"""The color of the backing of neon tubes"""


def neon(region, deep, name):
    """Returns layers for the function `cake`: dark letters with a glowing tube along their edge."""
    tube = diff(offset(region, -0.5), offset(region, -2.0))
    return [(region, 0, deep, f'{name} back', {'foot': 0.4}), (tube, deep, deep + 1.4, name, {'top': 0.7})]


def dressed(part, look, even=False):
    """Replaces the part's materials. `even`: flat faces reflect like flat ones, up to their rounded edges.
    Letters look livelier without that."""
    names = [colors.of(m) for m in part.data.materials]
    for i, old_color in enumerate(names):
        part.data.materials[i] = material('matte' if old_color == DARK else look, old_color)
    if even:
        part.modifiers.new('even', 'WEIGHTED_NORMAL').weight = 100
    return part


def mirrored(studio, strength=1.0):
    """Gives metal something bright to reflect: a sky with a band of light above a dark ground."""
    tree = studio.scene.world.node_tree
    back = next(n for n in tree.nodes if n.type == 'BACKGROUND')
    place = tree.nodes.new('ShaderNodeTexCoord')
    split = tree.nodes.new('ShaderNodeSeparateXYZ')
    shift = tree.nodes.new('ShaderNodeMath')
    shift.operation = 'MULTIPLY_ADD'
    shift.inputs[1].default_value = shift.inputs[2].default_value = 0.5
    ramp = tree.nodes.new('ShaderNodeValToRGB')
    ramp.color_ramp.elements[0].color = (0.02, 0.02, 0.03, 1)
    ramp.color_ramp.elements[0].position = 0.3
    ramp.color_ramp.elements[1].color = (0.25, 0.27, 0.33, 1)
    for at, light in ((0.47, 0.14), (0.52, 3.0), (0.66, 2.0), (0.76, 0.3)):
        stop = ramp.color_ramp.elements.new(at)
        stop.color = (light, light * 0.97, light * 0.92, 1)
    tree.links.new(place.outputs['Generated'], split.inputs['Vector'])
    tree.links.new(split.outputs['Z'], shift.inputs[0])
    tree.links.new(shift.outputs[0], ramp.inputs['Fac'])
    tree.links.new(ramp.outputs['Color'], back.inputs['Color'])
    back.inputs['Strength'].default_value = strength


def strip(studio, at, to, size, power, color='#ffffff'):
    """Adds a lamp of this (width, height) at `at` that shines towards `to`."""
    light = bpy.data.lights.new('light strip', 'AREA')
    light.shape, light.size, light.size_y = 'RECTANGLE', *size
    light.energy, light.color = power, colors.linear(color)
    o = studio.add('light strip', light)
    direction = Vector(np.array(at, float) - np.array(to, float))
    o.matrix_basis = Matrix.Translation(Vector(at)) @ direction.to_track_quat('Z', 'Y').to_matrix().to_4x4()
    return o
