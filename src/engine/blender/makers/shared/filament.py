"""Materials that look like printed plastic: its gloss, its fillers and its layers."""

import bpy
from scene import colors

KINDS = {
    # roughness, metallic, clear coat
    'matte': (0.75, 0.0, 0.0),
    'silk': (0.24, 0.35, 0.5),
    'petg': (0.12, 0.0, 0.8),
    'marble': (0.6, 0.0, 0.0),
    'wood': (0.72, 0.0, 0.0),
    'metallic': (0.34, 0.75, 0.1),
    'glow': (0.6, 0.0, 0.0),
    'carbon': (0.5, 0.15, 0.0),
}


def material(kind, color, layer=None):
    """`layer`: the height of the layer lines in mm, or None for a smooth surface."""
    rough, metal, coat = KINDS[kind]
    m = bpy.data.materials.new(f'{kind} {color}')
    m['color'] = color
    m.use_nodes = True
    tree = m.node_tree
    node = colors.principled(m)
    if kind == 'carbon':
        # The fibers darken every color.
        color = '#' + ''.join(f'{round(int(color[i : i + 2], 16) * 0.35 + 12):02x}' for i in (1, 3, 5))
    light = (*colors.linear(color), 1)
    node.inputs['Base Color'].default_value = light
    node.inputs['Roughness'].default_value = rough
    node.inputs['Metallic'].default_value = metal
    node.inputs['Coat Weight'].default_value = coat
    node.inputs['Coat Roughness'].default_value = 0.15
    place = tree.nodes.new('ShaderNodeNewGeometry')
    if kind in GRAIN:
        speckled(tree, node, place, light, *GRAIN[kind])
    if kind == 'glow':
        node.inputs['Emission Color'].default_value = (0.25, 1, 0.45, 1)
        node.inputs['Emission Strength'].default_value = 0.75
    if kind == 'petg':
        node.inputs['Transmission Weight'].default_value = 0.12
    if layer:
        lines(tree, node, place, layer, 0.5 if kind in ('matte', 'wood', 'marble', 'carbon') else 0.8)
    return m


GRAIN = {
    # size of the specks, stretch along z, brightness of the darkest specks, noise value above which the color
    # is pure
    'marble': (0.28, 1.0, 0.18, 0.42),
    'wood': (0.5, 5.0, 0.42, 0.62),
    'carbon': (3.0, 1.0, 0.3, 0.5),
    'metallic': (5.0, 1.0, 0.7, 0.6),
}


def speckled(tree, node, place, light, size, stretch, dark, pure):
    turn = tree.nodes.new('ShaderNodeMapping')
    turn.inputs['Scale'].default_value = (size, size, size * stretch)
    noise = tree.nodes.new('ShaderNodeTexNoise')
    noise.inputs['Scale'].default_value = 1
    noise.inputs['Detail'].default_value = 6
    noise.inputs['Distortion'].default_value = 0.8
    ramp = tree.nodes.new('ShaderNodeValToRGB')
    ramp.color_ramp.elements[0].color = (*(c * dark for c in light[:3]), 1)
    ramp.color_ramp.elements[0].position = pure - 0.13
    ramp.color_ramp.elements[1].color = light
    ramp.color_ramp.elements[1].position = pure
    tree.links.new(place.outputs['Position'], turn.inputs['Vector'])
    tree.links.new(turn.outputs['Vector'], noise.inputs['Vector'])
    tree.links.new(noise.outputs['Fac'], ramp.inputs['Fac'])
    tree.links.new(ramp.outputs['Color'], node.inputs['Base Color'])


def lines(tree, node, place, layer, strength):
    """Makes each layer bulge slightly."""
    split = tree.nodes.new('ShaderNodeSeparateXYZ')
    scale = tree.nodes.new('ShaderNodeMath')
    scale.operation = 'MULTIPLY'
    scale.inputs[1].default_value = 3.14159 / layer
    wave = tree.nodes.new('ShaderNodeMath')
    wave.operation = 'SINE'
    round_ = tree.nodes.new('ShaderNodeMath')
    round_.operation = 'ABSOLUTE'
    bump = tree.nodes.new('ShaderNodeBump')
    bump.inputs['Strength'].default_value = strength
    bump.inputs['Distance'].default_value = layer * 0.35
    links = tree.links
    links.new(place.outputs['Position'], split.inputs['Vector'])
    links.new(split.outputs['Z'], scale.inputs[0])
    links.new(scale.outputs[0], wave.inputs[0])
    links.new(wave.outputs[0], round_.inputs[0])
    links.new(round_.outputs[0], bump.inputs['Height'])
    links.new(bump.outputs['Normal'], node.inputs['Normal'])
