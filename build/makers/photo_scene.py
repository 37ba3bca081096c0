"""Runs in Blender: renders a Library design on a kitchen table, like an owner's photo, for the photo studio's
card."""

import sys
from pathlib import Path

import bpy
from mathutils import Matrix, Vector

sys.dont_write_bytecode = True
sys.path.insert(0, str(Path(__file__).parents[2] / 'src/engine/blender'))

import commands  # noqa: E402

commands.load()

from commands.scene import empty  # noqa: E402
from makers.shared import stage  # noqa: E402
from makers.shared.answer import parted  # noqa: E402
from parts import registry  # noqa: E402
from scene import colors  # noqa: E402


def kitchen(studio):
    """Adds a blurred tiled wall and warm light from one side."""
    r = studio.size
    camera = studio.scene.camera
    turn = Matrix.Rotation(camera.matrix_basis.to_euler().z, 4, 'Z')
    mesh = bpy.data.meshes.new('tiles')
    mesh.from_pydata([(-9, 0, -1), (9, 0, -1), (9, 0, 7), (-9, 0, 7)], [], [(0, 1, 2, 3)])
    mesh.uv_layers.new().uv.foreach_set('vector', [0, 0, 18, 0, 18, 8, 0, 8])
    m = bpy.data.materials.new('tiles')
    m.use_nodes = True
    place, tiles = (m.node_tree.nodes.new(f'ShaderNode{n}') for n in ('UVMap', 'TexBrick'))
    for name, color in (('Color1', '#8fb0a4'), ('Color2', '#a3c0b2'), ('Mortar', '#efe6d6')):
        tiles.inputs[name].default_value = (*colors.linear(color), 1)
    tiles.inputs['Scale'].default_value = 1.6
    tiles.inputs['Mortar Size'].default_value = 0.025
    m.node_tree.links.new(place.outputs[0], tiles.inputs['Vector'])
    m.node_tree.links.new(tiles.outputs['Color'], colors.principled(m).inputs['Base Color'])
    mesh.materials.append(m)
    wall = studio.add('tiles', mesh)
    floor = Vector((*studio.middle[:2], studio.low[2]))
    wall.matrix_basis = (
        Matrix.Translation(floor) @ turn @ Matrix.Translation((0, 1.7 * r, 0)) @ Matrix.Scale(r, 4)
    )
    lens = camera.data.dof
    lens.use_dof = True
    lens.focus_distance = (camera.matrix_basis.translation - Vector(studio.middle)).length - 0.2 * r
    # Blender counts the focal length in thousandths of a scene unit, but here a unit is a millimeter.
    lens.aperture_fstop = camera.data.lens / 1000 / (0.05 * r)


empty()
_, show = registry.made('animal_fox')
stage.photo(parted(show), sys.argv[-1], 'wood', (20, 12), 1000, 1000, 40, 0.8, kitchen)
