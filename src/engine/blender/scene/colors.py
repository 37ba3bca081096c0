"""Colors. A part's list of colors is its list of materials. Each material is named after its '#rrggbb' and its
finish."""

import re

import bpy

PLAIN = '#c9c4b8'
FINISHES = {
    # roughness, metallic, coat, transmission, glow
    'matte': (0.55, 0, 0, 0, 0),
    'silk': (0.3, 0.25, 0.2, 0, 0),
    'shiny': (0.12, 0, 0.6, 0, 0),
    'metal': (0.28, 1, 0, 0, 0),
    'wood': (0.6, 0, 0.05, 0, 0),
    'marble': (0.2, 0, 0.4, 0, 0),
    'glow': (0.5, 0, 0, 0, 1.2),
    'clear': (0.06, 0, 0, 0.85, 0),
}


def linear(color):
    """Converts '#rrggbb' to linear amounts of light, as Blender and GLB files use them."""
    out = []
    for i in (1, 3, 5):
        c = int(color[i : i + 2], 16) / 255
        out.append(c / 12.92 if c <= 0.04045 else ((c + 0.055) / 1.055) ** 2.4)
    return out


def from_linear(light):
    out = '#'
    for c in list(light)[:3]:
        c = min(max(c, 0), 1)
        c = c * 12.92 if c <= 0.0031308 else 1.055 * c ** (1 / 2.4) - 0.055
        out += f'{round(c * 255):02x}'
    return out


def material(color, finish='matte'):
    color = color.lower()
    name = color if finish == 'matte' else f'{color} {finish}'
    found = bpy.data.materials.get(name)
    if found:
        return found
    m = bpy.data.materials.new(name)
    m['color'] = color
    m['finish'] = finish
    m.use_fake_user = False
    light = (*linear(color), 1)
    m.diffuse_color = light
    m.use_nodes = True
    rough, metal, coat, through, glow = FINISHES[finish]
    node = next(n for n in m.node_tree.nodes if n.type == 'BSDF_PRINCIPLED')
    node.inputs['Base Color'].default_value = light
    node.inputs['Roughness'].default_value = rough
    node.inputs['Metallic'].default_value = metal
    node.inputs['Coat Weight'].default_value = coat
    node.inputs['Transmission Weight'].default_value = through
    node.inputs['Emission Color'].default_value = light
    node.inputs['Emission Strength'].default_value = glow
    if finish in ('wood', 'marble'):
        _grain(m.node_tree, node, light, finish)
    return m


def paper(name, color):
    """A material without any shine for backdrops, because it renders fastest."""
    found = bpy.data.materials.get(name)
    if found:
        return found
    m = bpy.data.materials.new(name)
    m.use_nodes = True
    nodes = m.node_tree.nodes
    nodes.clear()
    surface, out = nodes.new('ShaderNodeBsdfDiffuse'), nodes.new('ShaderNodeOutputMaterial')
    surface.inputs['Color'].default_value = (*linear(color), 1)
    m.node_tree.links.new(surface.outputs[0], out.inputs[0])
    return m


def _grain(tree, surface, light, finish):
    """Adds the rings of a tree trunk or the veins of marble. They run through the whole solid."""
    place = tree.nodes.new('ShaderNodeTexCoord')
    wave = tree.nodes.new('ShaderNodeTexWave')
    mix = tree.nodes.new('ShaderNodeValToRGB')
    wave.wave_type = 'RINGS' if finish == 'wood' else 'BANDS'
    wave.inputs['Scale'].default_value = 0.14 if finish == 'wood' else 0.03
    wave.inputs['Distortion'].default_value = 5 if finish == 'wood' else 18
    wave.inputs['Detail'].default_value = 4
    wave.inputs['Detail Scale'].default_value = 1.5 if finish == 'wood' else 1
    dark = 0.66 if finish == 'wood' else 0.35
    low, high = mix.color_ramp.elements
    low.color = (*(c * dark for c in light[:3]), 1)
    high.color = light
    high.position = 0.55 if finish == 'wood' else 0.25
    at = place.outputs['Object']
    if finish == 'wood':
        # The center of the trunk is far outside of the part, so that its rings appear as gentle lines.
        away = tree.nodes.new('ShaderNodeMapping')
        away.inputs['Location'].default_value = (0, 70, 90)
        away.inputs['Scale'].default_value = (0.25, 1, 1)
        tree.links.new(at, away.inputs['Vector'])
        at = away.outputs[0]
    tree.links.new(at, wave.inputs['Vector'])
    tree.links.new(wave.outputs['Color'], mix.inputs['Fac'])
    tree.links.new(mix.outputs['Color'], surface.inputs['Base Color'])


def principled(material):
    tree = material.node_tree if material and material.use_nodes else None
    return next((n for n in tree.nodes if n.type == 'BSDF_PRINCIPLED'), None) if tree else None


def of(material):
    """Returns the '#rrggbb' of any material, including those from files and build steps."""
    if not material:
        return PLAIN
    own = material.get('color')
    # Files may contain any value under this name.
    if isinstance(own, str) and re.fullmatch('#[0-9a-f]{6}', own):
        return own
    node = principled(material)
    if not node:
        return from_linear(material.diffuse_color)
    base = node.inputs['Base Color']
    for link in base.links:
        if link.from_node.type == 'VALTORGB':
            tints = [e.color[:3] for e in link.from_node.color_ramp.elements]
            return from_linear([sum(c) / len(tints) for c in zip(*tints)])
    return from_linear(base.default_value)


def shine(material):
    """The material's roughness, metallic, transmission and glow."""
    node = principled(material)
    if not node:
        return 0.55, 0.0, 0.0, 0.0
    return tuple(
        float(node.inputs[name].default_value)
        for name in ('Roughness', 'Metallic', 'Transmission Weight', 'Emission Strength')
    )
