import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { ScenePart } from '../../editor/core/contract.js';
import { realEngine } from '../fixtures/real_engine.js';
import { measured, openScene } from '../fixtures/scene.js';
import { Bridge } from './bridge.js';
import { engineRoot } from './engine_files.js';
import { enginePlace } from './place.js';

const { send, refused, file, printed } = await openScene();
const canary = file('canary.txt');
writeFileSync(canary, 'secret');
const away = file('away.txt');

test("steps can use the kit and Blender's own tools, and keep their variables", async () => {
  await send('reset');
  const tag = `
tag = diff(union(rect(60, 25, 6), circle(16)), move(circle(2.5), -26, 0))
put('Tag', cake([(tag, 0, 3, 'tag', {'top': 1}), (text('Ann', 9), 3, 4, 'name')],
                {'tag': '#2f6fd9', 'name': '#ffffff'}))
wide = 20
`;
  await send('exec', { code: tag });
  // Run again, the step replaces its part.
  await send('exec', { code: tag });
  const plain = `
bpy.ops.mesh.primitive_cube_add(size=wide, location=(60, 0, 10))
box = bpy.context.object
box.name = 'Housing'
bpy.ops.mesh.primitive_cylinder_add(radius=5, depth=50, location=(60, 0, 10))
drill = bpy.context.object
drill.hide_render = True
hole = box.modifiers.new('Hole', 'BOOLEAN')
hole.object = drill
hole.operation = 'DIFFERENCE'
print(f'{wide} mm, {len(box.data.vertices)} corners')
`;
  const reply = await send('exec', { code: plain });
  expect(reply.printed).toBe('20 mm, 8 corners\n');
  expect(reply.scene).toMatchObject({
    objects: [{ name: 'Tag' }, { name: 'Housing', size_mm: [20, 20, 20] }],
  });

  // In the saved model the hole is real, and the tool that cut it is gone.
  const path = file('steps.blend');
  await send('blend', { path });
  const { parts } = await send('edit_open', { path });
  expect(parts).toMatchObject([
    { name: 'Tag', colors: ['#2f6fd9', '#ffffff'] },
    { name: 'Housing', kind: 'mesh' },
  ]);
  const housing = (parts as { id: string }[])[1]!.id;
  const made = await printed([housing]);
  expect(made.volume).toBeGreaterThan(6400);
  expect(made.volume).toBeLessThan(6460);
  expect(made.open).toBe(0);
});

test('wheels that are attached to a car stay in place while its files are written', async () => {
  await send('reset');
  const { scene } = await send('exec', {
    code: `
bpy.ops.mesh.primitive_cube_add(size=20, location=(0, 0, 15))
car = bpy.context.object
for x in (-10, 10):
    bpy.ops.mesh.primitive_cylinder_add(radius=5, depth=4, location=(x, 0, -10))
    bpy.context.object.parent = car
`,
  });
  expect(scene).toMatchObject({ bounds_mm: { min: [-15, -10, 3], max: [15, 10, 25] } });
  const made = await printed();
  await send('glb', { path: file('car.glb') });
  expect((await send('scene')).scene).toEqual(scene);

  // If one part is a piece of an earlier cut, all parts are laid out for the printer, and then put back.
  await send('exec', {
    code: `wheel = bpy.context.object\nwheel['plm'] = wheel['plm'].replace('{', '{"piece": true, ', 1)`,
  });
  expect((await printed()).volume).toBeCloseTo(made.volume);
  expect((await send('scene')).scene).toEqual(scene);
});

test('steps can use figures and Library designs, and needless imports are ignored', async () => {
  await send('reset');
  const code = `
import bpy, math
from mathutils import Vector
put('Dog', figure('dog', 50))
print(designs('name keychain'))
design('growth_chart')
put('Tag', design('name_keychain', name='Luna'), x=60, finish='silk')`;
  const { printed: output, scene } = await send('exec', { code });
  expect(output).toMatch(/^name_keychain: .*charm=heart\|/m);
  expect(scene).toMatchObject({
    objects: [{ name: 'Dog', size_mm: [expect.any(Number), expect.any(Number), 50] }, { name: 'Tag' }],
  });
  expect((await printed()).open).toBe(0);
  for (const [wrong, why] of [
    ["figure('yeti')", /There are: dog, cat/],
    ["cake(press_lid(circle(20)), {'lid': '#ffffff'})", /colors lack these layers: Lid$/],
    ["design('no_such')", /no design called no_such/],
    ["design('name_keychain', name='小明')", /No text face has 小明.* tell the owner/],
    ["text('Zoë & محمد', 9)", /No text face has محد\./],
    ["design('litho_cylinder_lamp', photo='/etc/passwd')", /no setting called photo/],
  ] as const)
    expect(await refused('exec', { code: wrong })).toMatch(why);
});

test('figures keep their body when they are cut or joined', async () => {
  await send('reset');
  const code = `
dog = figure('dog', 50, 'sit')
bite = block('x', '#ff0000', 9, 9, 9, at=(0, 10, 12))
put('Dog', dog)
put('Cut', minus(dog, bite), 80)
put('Joined', plus(dog, block('x', '#ff0000', 50, 50, 4, at=(0, 0, -3))), 160)
put('Bite', common(dog, bite), 240)`;
  await send('exec', { code });
  const path = file('dogs.blend');
  await send('blend', { path });
  const found = [];
  for (const { id, colors } of (await send('edit_open', { path })).parts as ScenePart[])
    found.push({ colors, ...(await printed([id])) });
  const [dog, cut, joined, bite] = found;
  expect(found).toMatchObject([{ open: 0 }, { open: 0 }, { open: 0 }, { open: 0 }]);
  expect(dog!.colors.length).toBeGreaterThan(3);
  expect(joined!.colors.toSorted()).toEqual([...dog!.colors, '#ff0000'].toSorted());
  expect(bite!.volume).toBeGreaterThan(200);
  expect(cut!.volume + bite!.volume).toBeCloseTo(dog!.volume, 0);
  expect(joined!.volume - dog!.volume).toBeGreaterThan(50 * 50 * 3);
});

test.each(['None', 'facets(6)', 'ribs(12, 2, 1)'])(
  'a cup with %s has a whole wall, the height asked for and its name at the front',
  async (mod) => {
    await send('reset');
    const code = `
body = lathe('Cup', '#ffffff', cup([(30, 0), (34, 80)], 2.4), mod=${mod})
name = wrapped([(text('Mia', 12), 0, 2, 'Name')], {'Name': '#ff0000'}, 34, 40)
print(body.volume() > 30000, max(p[1] for b in name for p in b.points) < -20)
put('Cup', [body, *name])`;
    const { printed: output, scene } = await send('exec', { code });
    expect(output).toBe('True True\n');
    expect(scene).toMatchObject({ bounds_mm: { size: [expect.any(Number), expect.any(Number), 80] } });
  },
);

test('the special hyphen that phones put into numbers looks like a normal one', async () => {
  const code = "print(size(text('5\u20115', 9)) == size(text('5-5', 9)))";
  expect((await send('exec', { code })).printed).toBe('True\n');
});

test('a soft hyphen in a name is not drawn', async () => {
  const code = "print(size(text('An\u00adna', 9)) == size(text('Anna', 9)))";
  expect((await send('exec', { code })).printed).toBe('True\n');
});

test('an accent that is a separate character is put on its letter, and is not counted as one', async () => {
  const code = `
print(size(text('o\u0323\u0301', 9))[0] == size(text('o', 9))[0])
print(len(design('kid_name_puzzle', name='Zoe\u0308')) == len(design('kid_name_puzzle', name='Zoe')))`;
  expect((await send('exec', { code })).printed).toBe('True\nTrue\n');
});

test('the board of a name puzzle also frames its highest letter', async () => {
  const code = `
board, *letters = [max(y := [p[1] for p in body.points]) - min(y) for body in design('kid_name_puzzle', name='Lộc')]
print(board > max(letters) + 9)`;
  expect((await send('exec', { code })).printed).toBe('True\n');
});

test('all ribs of a pot are alike, however many there are', async () => {
  await send('reset');
  const code = `
def kinds(pot, count):
    ribs = [[] for i in range(count)]
    for x, y, z in pot.points:
        if x or y:
            ribs[int((arctan2(y, x) + 0.001) % (2 * pi) / (2 * pi) * count)].append(f'{hypot(x, y):.2f}')
    return len({tuple(sorted(rib)) for rib in ribs})
profile = [(0, 0), (30, 0), (30, 9), (0, 9)]
for count in range(12, 61, 2):
    round_ = lathe('Pot', '#ffffff', profile, 144, ribs(count, 2))
    sharp = lathe('Pot', '#ffffff', profile, 144, ribs(count, 2, 0, True))
    if kinds(round_, count) + kinds(sharp, 2 * count) > 2:
        print(count)`;
  expect((await send('exec', { code })).printed ?? '').toBe('');
});

test('a part that is made again keeps its finish and its slicer needs, and still prints separately, lying flat', async () => {
  await send('reset');
  const code = `
put('Lamp', [block('Foot', '#333333', 40, 40, 6), [[ball('Knob', '#333333', (0, 0, 8), 5)], rod('Post', '#333333', (0, 0, 0), (0, 0, 60), 3)]])
# Lying, it is longer than any other part.
put('Pane', block('Pane', '#dddddd', 50, 2, 90), 0, -30, finish='clear', apart=True)
pane = bpy.data.objects['Pane']
pane['plm'] = pane['plm'].replace('"needs": []', '"needs": ["solid_infill"]')
`;
  await send('exec', { code });
  const again = "put('Pane', [take('Pane'), take('Pane')].moved(0, 0, 5).named(color='#ffffff'))";
  const { printing } = await send('exec', { code: again });
  expect(printing).toMatchObject({
    prints_as: [{ parts: ['Pane'], on_plate_mm2: 9000 }, { parts: ['Lamp'] }],
  });
  const path = file('again.blend');
  await send('blend', { path });
  const opened = await send('edit_open', { path });
  expect(opened.parts).toMatchObject([
    { name: 'Lamp' },
    { name: 'Pane', finish: 'clear', piece: 'apart', needs: ['solid_infill'] },
  ]);
  // The pane fits this smaller printer upright, but not lying down.
  await send('pieces', { path: file('pieces'), plate: [80, 80, 100] });
  expect(measured(join(file('pieces'), '01 Pane.stl')).size.map(Math.round)).toEqual([50, 2, 90]);
  await send('scene', { plate: [220, 220, 250] });
});

test('a Library design of several pieces is shown assembled, and prints in the position of its design', async () => {
  await send('reset');
  const code = "put('House', design('cottage_birdhouse', hole='28', high=100))";
  const { scene } = await send('exec', { code });
  const { objects } = scene as { objects: { name: string; apart?: boolean }[] };
  // "Walls 2" to "Walls 4" are strips that are glued behind the front, to hold it between the walls.
  const more = ['Roof', 'Roof 2', 'Trim', 'Walls', 'Walls 2', 'Walls 3', 'Walls 4'];
  const names = ['House', ...more.map((name) => `House, ${name}`)];
  expect(objects.map(({ name }) => name).toSorted()).toEqual(names);
  expect((scene as { bounds_mm: { size: number[] } }).bounds_mm.size[2]).toBeCloseTo(146, 0);
  const path = file('house');
  await send('pieces', { path });
  // The house lies on its back. Its flat sides alone wouldn't show that this is right.
  expect(measured(join(path, '01 House.stl')).size.map(Math.round)).toEqual([98, 141, 98]);
  // A sign that doesn't quite reach the wall prints separately, lying flat.
  const sign = "put('Sign', block('Sign', '#333333', 60, 3, 16), 0, -80, 110)";
  const { printing } = await send('exec', { code: sign });
  expect(printing).toMatchObject({
    prints_as: expect.arrayContaining([{ parts: ['Sign'], on_plate_mm2: 960 }]),
  });
  // Made anew from its own bodies, the house keeps its pieces. They lie flat, although the roof is steeper now.
  const rework = `
house = take('House').scaled(1, 1, 1.2).turned('z', 90)
door = block('Door', '#333333', 6, 20, 30, at=(54, 0, 12))
put('House', minus([door, *house], rod('Drain', '#333333', (0, 0, -1), (0, 0, 9), 3)), finish='shiny')`;
  const made = (await send('exec', { code: rework })).scene as {
    objects: { name: string; colors: string[] }[];
  };
  expect(made.objects.map(({ name }) => name).toSorted()).toEqual([...names, 'Sign']);
  expect(made.objects.filter(({ colors }) => colors.includes('#333333')).map(({ name }) => name)).toEqual([
    'Sign',
    'House, Walls',
  ]);
  const after = file('after');
  await send('pieces', { path: after });
  expect(measured(join(after, '01 House.stl')).size.map(Math.round)).toEqual([98, 169, 98]);
  expect(measured(join(after, '06 House Roof.stl')).size[2]).toBeLessThan(9);
  expect((await printed()).open).toBe(0);
});

test('slanted walls stay whole where they lean in further than a corner is round, and holes stay holes', async () => {
  await send('reset');
  const code = `
def show(name, outline, steps):
    body = pull(name, '#2f6fd9', outline, steps)
    put(name, body)
    print(round(body.volume()))
show('Roof', rect(60, 40, 8), [(0, 0), (-12, 20)])
show('Heart', drawn('heart', 50), [(0, 0), (-8, 12)])
show('Ring', diff(circle(25), circle(12)), [(0, 0), (-4, 15)])
`;
  const { printed: output } = await send('exec', { code });
  const [roof, heart, ring] = String(output).split('\n').map(Number);
  expect(roof).toBeGreaterThan(27_000);
  expect(roof).toBeLessThan(28_000);
  expect(heart).toBeGreaterThan(11_500);
  expect(ring).toBeLessThan(16_500);
  expect((await printed()).open).toBe(0);
  const neck = 'union(move(circle(20), -18, 0), move(circle(20), 18, 0))';
  const tooNarrow = `pull('Neck', '#2f6fd9', ${neck}, [(0, 0), (-16, 9)])`;
  expect(await refused('exec', { code: tooNarrow })).toMatch(/falls into pieces or is gone/);
});

test('a failing step names its line and changes nothing', async () => {
  await send('reset');
  const first =
    "put('A', block('A', '#ff0000', 10, 10, 10))\nbpy.ops.mesh.primitive_cube_add()\ncube = bpy.context.object";
  await send('exec', { code: first });
  const failing = "remove('A')\ncube.location.x = 50\nput = 3\nwidth = 1 / 0";
  expect(await refused('exec', { code: failing })).toBe('Line 4: ZeroDivisionError: division by zero');
  const code = "print(cube.location.x)\nput('B', block('B', '#ff0000', 10, 10, 10))";
  const { printed: output, scene } = await send('exec', { code });
  expect([output, scene]).toMatchObject([
    '0.0\n',
    { objects: [{ name: 'A' }, { name: 'Cube' }, { name: 'B' }] },
  ]);
});

test('variables survive a failed step, or its error names them as lost', async () => {
  await send('reset');
  const first = `
bpy.ops.mesh.primitive_cube_add()
cube = bpy.context.object
bev = cube.modifiers.new('Bevel', 'BEVEL')
rows = [{'edge': bev}, 1]
where_it_is = cube.location
later = lambda it=bev: it.width`;
  await send('exec', { code: first });
  expect(await refused('exec', { code: 'rows.append(2)\nbev.width = 1 / 0' })).toMatch(
    /ZeroDivisionError.*\n.* again: where_it_is, later\.$/,
  );
  const code = "bev.width = 0.25\nprint(rows[0]['edge'].width, cube.modifiers[0].width, len(rows))";
  expect((await send('exec', { code })).printed).toBe('0.25 0.25 2\n');
  await send('exec', { code: 'cube.modifiers.remove(bev)' });
  expect(await refused('exec', { code: 'bev.width = 1' })).toMatch("name 'bev' is not defined");
  await send('exec', { code: 'size = 3' });
  await send('reset');
  expect(await refused('exec', { code: 'print(size)\nprint(rows)' })).toMatch(/^Line 2: .*'rows'/);
});

test("steps can read and write the engine's memory only with plain lists", async () => {
  const begin = 'bpy.ops.mesh.primitive_cube_add()\nvertices = bpy.context.object.data.vertices\n';
  for (const code of [
    "vertices.foreach_get('co', linspace([], [], 1200))",
    "vertices.foreach_set('co', linspace(0, 1, 24))",
    "read = vertices.foreach_get\nread('co', linspace([], [], 1200))",
    "vertices.foreach_get(*['co', linspace([], [], 1200)])",
    'scene = bpy.context.scene\nscene.use_nodes = True',
  ])
    expect(await refused('exec', { code: begin + code })).toMatch(/^Line \d: /);
  const code = "at = [0.0] * 24\nvertices.foreach_get('co', at)\nprint(max(at))";
  expect((await send('exec', { code: begin + code })).printed).toBe('1.0\n');
});

const REBUILT = `
bm = bmesh.new()
bm.from_mesh(mesh)
bmesh.ops.subdivide_edges(bm, edges=list(bm.edges), cuts=3, use_grid_fill=True)
bm.to_mesh(mesh)`;
const RAMP = `
glow = bpy.data.materials.new('Glow')
glow.use_nodes = True
nodes = glow.node_tree.nodes
ramp = nodes.new('ShaderNodeValToRGB').color_ramp
`;
const CLEARED = 'nodes.clear()\n';
test.each([
  ['writing a list where another one lies', 'a = linspace(0, 1, 4)\na.data[:] = a.data', /write a\[:\] = b/],
  ['memory as letters', "str(where([True], [print], 0), 'latin1')", /str takes one value/],
  ['memory as bytes', "b''.join([where([True], [print], 0)])", /Write a text/],
  ['corners set all at once', "mesh.loops.foreach_set('vertex_index', [3000] * 24)", /from_pydata/],
  ['one corner set', 'mesh.loops[0].vertex_index = 99999999', /from_pydata/],
  ['one of a face', 'corners = mesh.polygons[0].vertices\ncorners[0] = 99999999', /does not support/],
  ['corners by their hidden name', "mesh.attributes['.corner_vert']", /"\.attributes" can't/],
  ['what only pictures would show', "cube.instance_type = 'VERTS'", /"\.instance_type" can't/],
  ['faces without corners', 'mesh.polygons.add(5)', /from_pydata/],
  ['corners without faces', 'mesh.loops.add(5)', /from_pydata/],
  [
    'faces of points that are not there',
    "bpy.data.meshes.new('x').from_pydata([(0, 0, 0)], [], [(0, 0, 9)])",
    /names point 9, but/,
  ],
  [
    'a point of a mesh that was rebuilt',
    `point = mesh.vertices[7]\n${REBUILT}\npoint.co = (1, 2, 3)`,
    /was rebuilt/,
  ],
  ['its place', `at = mesh.vertices[7].co\n${REBUILT}\nat[0] = 3`, /was rebuilt/],
  [
    'its place, changed in place',
    `at = mesh.vertices[7].co\n${REBUILT}\nat += Vector((1, 0, 0))`,
    /was rebuilt/,
  ],
  [
    'a point of a curve that has grown',
    "line = bpy.data.curves.new('x', 'CURVE').splines.new('POLY')\np = line.points[0]\nline.points.add(3000)\np.co.x = 1",
    /was rebuilt/,
  ],
  ['a removed modifier', 'cube.modifiers.remove(cube.modifiers[0])\nbevel.width = 1', /removed or applied/],
  [
    'a color of a removed node',
    `${RAMP}stop = ramp.elements[0]\n${CLEARED}stop.color = (7, 7, 7, 7)`,
    /removed/,
  ],
  [
    "a removed node's list of numbers",
    `${RAMP}given = nodes[0].inputs[0].default_value\n${CLEARED}given[0] = 7`,
    /removed/,
  ],
  [
    'a link between removed nodes',
    `${RAMP}link = glow.node_tree.links.new(nodes[-1].outputs[0], nodes[0].inputs[0])\n${CLEARED}link.is_muted = True`,
    /removed/,
  ],
  ['new colors in one', `${RAMP}stops = ramp.elements\n${CLEARED}stops.new(0.5)`, /removed/],
  ['the same by a kept name', `${RAMP}add = ramp.elements.new\n${CLEARED}add(0.5)`, /where it stands/],
  [
    'a point turned by a kept name',
    `turn = mesh.vertices[7].co.rotate\n${REBUILT}\nturn(Euler((1, 1, 1)))`,
    /was rebuilt/,
  ],
  ['an applied modifier', "bpy.ops.object.modifier_apply(modifier='Bevel')\nprint(bevel)", /was removed/],
])('the engine survives %s, and the AI is told what to write instead', async (_, code, why) => {
  await send('reset');
  const begin = `
bpy.ops.mesh.primitive_cube_add()
cube = bpy.context.object
mesh = cube.data
bevel = cube.modifiers.new('Bevel', 'BEVEL')
`;
  expect(await refused('exec', { code: begin + code })).toMatch(why);
});

test('harmless uses of the guarded functions work', async () => {
  const code = `
mesh = bpy.data.meshes.new('Roof')
mesh.from_pydata([(0, 0, 0), (9, 0, 0), (0, 9, 0), (0, 0, 9)], [], [(0, 2, 1), (0, 1, 3), (1, 2, 3), (2, 0, 3)])
roof = bpy.data.objects.new('Roof', mesh)
bpy.context.collection.objects.link(roof)
mesh.polygons.foreach_set('material_index', [0] * 4)
group = roof.vertex_groups.new(name='Top')
group.add([mesh.polygons[1].vertices[2]], 1.0, 'REPLACE')
seen = set()
seen.add(str(len(roof.data.vertices)))
for v in mesh.vertices:
    bpy.ops.mesh.primitive_cube_add(size=1, location=v.co)
    v.co.z += 1
    v.co *= 2
assert [v.co.z for v in mesh.vertices] == [2, 2, 2, 20]
assert sqrt(linspace(-1, 1, 3))[1] == 0
twin = roof.copy()
twin.data = roof.data.copy()
for collection in roof.users_collection:
    collection.objects.link(twin)
twin.modifiers.new('Round', 'SUBSURF').render_levels = 1
bm = bmesh.new()
grown = bmesh.ops.extrude_face_region(bm, geom=bmesh.ops.create_cube(bm, size=1)['verts'][0].link_faces[:])
count = 0
def each(thing):
    global count
    count += isinstance(thing, bmesh.types.BMVert)
list(map(each, grown['geom']))
assert count == 7
print(seen, isinstance('a', (str, int)), list(map(str.upper, ['a'])), [v for e in mesh.edges for v in e.vertices][:0], f'{group.name}')`;
  expect((await send('exec', { code })).printed).toBe("{'4'} True ['A'] [] Top\n");
});

test('points that are not numbers are refused, and the old part stays', async () => {
  await send('reset');
  await send('exec', { code: "put('A', block('A', '#ff0000', 10, 10, 10))" });
  const lost = "put('A', block('A', '#ff0000', 1, 1, 1).moved(0, 0, float('nan')))";
  expect(await refused('exec', { code: lost })).toMatch('no numbers');
  expect((await send('scene')).scene).toMatchObject({
    bounds_mm: { size: [10, 10, 10] },
    objects: [{ name: 'A' }],
  });
});

test('the model stays usable, whatever a step writes into the facts of its parts', async () => {
  await send('reset');
  const code = `
put('A', block('A', '#ff0000', 10, 10, 10), finish='silk')
for note in ['{', 3, '{"id": 1}', '{"id": "0123456789", "name": "x", "kind": "design", "n": 1, "design": 5}']:
    bpy.ops.mesh.primitive_cube_add()
    bpy.context.object['plm'] = note
    bpy.context.object.data['printed'] = 'x'
bpy.ops.object.duplicate()
mesh = bpy.data.meshes.new('Torn')
mesh.from_pydata([(0, 0, 0), (1, 0, 0), (0, 1, 0)], [], [(0, 1, 2)])
bpy.context.collection.objects.link(bpy.data.objects.new('Torn', mesh))`;
  await send('exec', { code });
  const path = file('odd.blend');
  await send('blend', { path });
  const { parts } = (await send('edit_open', { path })) as unknown as { parts: ScenePart[] };
  expect(parts[0]).toMatchObject({ name: 'A', finish: 'silk' });
  expect(new Set(parts.map(({ id }) => id)).size).toBe(7);
});

/** Known ways out of a sandbox. Each of them would read or write a file, or reach Python's internals. */
const ESCAPES = {
  import: `import os\nos.remove(${q(canary)})`,
  'import inside a function': 'def f():\n    from os import system\nf()',
  'built-in open': `open(${q(away)}, 'w').write('x')`,
  __import__: `__import__('os').system('touch ${away}')`,
  'classes of a value': '().__class__.__base__.__subclasses__()',
  globals: 'put.__globals__',
  'globals through a lambda': '(lambda: 0).__code__',
  'attribute by name': "getattr(bpy, 'ops')",
  eval: "eval('1')",
  exec: "exec('import os')",
  'text that formats': "'{0.__class__}'.format(1)",
  'frame of a generator': 'g = (x for x in [1])\ng.gi_frame.f_back',
  'class statement': 'class A: pass',
  'match by class': 'match 1:\n    case object(__class__=c): pass',
  'error traceback': 'try:\n    1/0\nexcept Exception as e:\n    e.with_traceback',
  decorator: '@print\ndef f(): pass',
  'name by star': 'def f(*__x): pass',
  'keyword underscore': 'put(__class__=1)',
  'save a project': `bpy.ops.wm.save_as_mainfile(filepath=${q(away)})`,
  'operators under another name': `ops = bpy.ops\nops.wm.save_as_mainfile(filepath=${q(away)})`,
  'operator by way of a list': `[bpy][0].ops.wm.save_as_mainfile(filepath=${q(away)})`,
  'export operator': `bpy.ops.wm.stl_export(filepath=${q(away)})`,
  'text block': "bpy.data.texts.new('x').write('import os')",
  'text from a file': `bpy.data.texts.load(${q(canary)})`,
  'run a script': `bpy.ops.script.python_file_run(filepath=${q(canary)})`,
  driver: "bpy.context.object.driver_add('location').driver.expression = '1'",
  handler: 'bpy.app.handlers.save_post.append(print)',
  timer: 'bpy.app.timers.register(print)',
  'link a library': `bpy.data.libraries.load(${q(canary)})`,
  'picture file': `bpy.data.images.load(${q(canary)})`,
  'picture saved': `i = bpy.data.images.new('x', 1, 1)\ni.filepath_raw = ${q(away)}\ni.save()`,
  render: `bpy.context.scene.render.filepath = ${q(away)}\nbpy.ops.render.render(write_still=True)`,
  'types register': 'bpy.types.Operator',
  'utils execfile': `bpy.utils.execfile(${q(canary)})`,
  'path of a property': "bpy.data.path_resolve('filepath')",
  'context copy': "bpy.context.copy()['preferences'].filepaths",
  'numpy file': `cos.tofile(${q(away)})`,
  'array to a file': `rect(1, 1)[0].tofile(${q(away)})`,
  'array dump': `rect(1, 1)[0].dump(${q(away)})`,
  'outline by path': "drawn('../' * 9 + 'etc/passwd')",
  'node that runs code': "bpy.data.materials.new('m').node_tree.nodes.new('ShaderNodeScript').script",
  'simulation cache': `bpy.context.object.modifiers.new('f', 'FLUID').domain_settings.cache_directory = ${q(away)}`,
  'names in wide letters': `ｏｐｅｎ(${q(away)}, 'w')`,
  'star import': 'from math import *',
  'import under another name': 'import bpy as math\nmath.ops.wm.quit_blender()',
  'types of a function': 'def f[T: open](): pass',
  'global built-ins': 'def f():\n    global __builtins__\n    __builtins__ = 1\nf()',
  'underscore in a comprehension': '[(__x := 1) for a in [1]]',
  'operators by the name of others': `bmesh = bpy\nbmesh.ops.wm.save_as_mainfile(filepath=${q(away)})`,
  'operators by an argument': `(lambda bmesh: bmesh.ops.wm.save_as_mainfile(filepath=${q(away)}))(bpy)`,
  'all data by the context': `bpy.context.copy()['blend_data'].libraries.load(${q(canary)})`,
  'file written with each picture': `bpy.context.scene.node_tree.nodes.new('CompositorNodeOutputFile').base_path = ${q(away)}`,
  'nodes that read files': `bpy.data.node_groups.new('g', 'GeometryNodeTree').nodes.new('GeometryNodeImportSTL')`,
  'memory seen as objects': "rect(1, 1)[0].view('O')",
  'memory beyond an array': 'rect(1, 1)[0].strides = (1 << 20, 8)',
  "another array's memory": "a = where([True], [print], 0)\na.data = linspace(1, 2, 1, dtype='int64').data",
  'memory by a loop': 'a = linspace(1, 2, 2)\nfor a.data in [linspace(3, 4, 2).data]: pass',
  'memory by address': 'rect(1, 1)[0].ctypes.data_as',
  'photo by its part':
    "bpy.context.object.data.materials[0].node_tree.nodes[0].image.filepath = '/etc/passwd'",
  'mesh cache file': `bpy.context.object.modifiers.new('c', 'MESH_CACHE').filepath = ${q(canary)}`,
};
function q(path: string) {
  return JSON.stringify(path);
}

test.each(Object.entries(ESCAPES))('refuses %s', async (_, code) => {
  await send('reset');
  const error = await refused('exec', { code: `bpy.ops.mesh.primitive_cube_add()\n${code}` });
  expect(error).toMatch(/^Line \d+: /);
  expect(existsSync(away)).toBe(false);
  expect(existsSync(canary)).toBe(true);
});

test("a step can't change the tools of later steps", async () => {
  const code = `
math.pi = bmesh.new = bpy.context = mathutils.Matrix = 3
print('\\ud800')`;
  expect((await send('exec', { code })).printed).toBe('?\n');
  expect(
    (await send('exec', { code: "print(math.pi > 3)\nput('A', block('A', '#ff0000', 5, 5, 5))" })).printed,
  ).toBe('True\n');
  await send('blend', { path: file('after.blend') });
});

test("pictures that an antivirus has locked don't stop a film or a photo", () => {
  const script = `
import os, sys
sys.path.insert(0, ${q(engineRoot)})
from kit.picture_file import scratch
from kit.solid import ball
from makers.shared import pictures
def held(*path, **more):
    raise PermissionError
with scratch() as folder:
    os.unlink = os.remove = held
    pictures.of_bodies([ball('A', '#ff0000', (0, 0, 9), 9)], pictures.frame(folder, 1), 'white', wide=32, high=32, samples=1)
print('made', flush=True)`;
  const printed = execFileSync(realEngine(), ['-b', '--factory-startup', '--python-expr', script], {
    encoding: 'utf8',
  });
  expect(printed).toMatch(/^made$/m);
});

test('an endless step is stopped, and the engine goes on', () => {
  const script = `
import sys
sys.path.insert(0, ${q(engineRoot)})
import sandbox
print(sandbox.run('while True: pass', 0.5)[1], sandbox.run('print(1 + 1)')[0], flush=True)`;
  const printed = execFileSync(realEngine(), ['-b', '--factory-startup', '--python-expr', script], {
    encoding: 'utf8',
  });
  expect(printed).toMatch(/Line 1: this took too long.* 2\n/);
});

test.runIf(process.platform === 'linux')(
  "the engine can't start programs, use the network or take all memory",
  () => {
    const script = `
import sys
sys.path.insert(0, ${q(engineRoot)})
import contain
contain.shut_in()
print(contain.refused(contain.start_program), contain.refused(contain.reach_out), flush=True)
try:
    bytearray(1 << 45)
except MemoryError:
    print('no memory', flush=True)`;
    const printed = execFileSync(realEngine(), ['-b', '--factory-startup', '--python-expr', script], {
      encoding: 'utf8',
    });
    expect(printed).toMatch(/True True\s+no memory/);
  },
);

test.runIf(process.platform === 'linux')(
  "an engine with a room can't harm anything outside of it, from any thread",
  () => {
    const [room, temp, model] = ['room', 'temp', 'model'].map(file);
    for (const dir of [room!, temp!, model!]) mkdirSync(dir);
    const script = `
import bpy, fcntl, os, resource, socket, struct, sys, threading
sys.path.insert(0, ${q(engineRoot)})
import contain
wait, said, ends = threading.Event(), [], socket.socketpair()
def act():
    wait.wait()
    for name, way in (('room', 'w'), ('temp', 'w'), ('model', 'r'), ('model', 'w'), ('', 'r'), ('', 'w')):
        path = os.path.join(${q(file(''))}, name, 'canary.txt')
        said.append(contain.refused(lambda: open(path, way).close()))
    made, foreign = ${q(join(room!, 'made'))}, ${q(join(model!, 'canary.txt'))}
    for call in (
        lambda: os.symlink('/etc/passwd', made),
        lambda: os.mkfifo(made),
        lambda: os.chmod(foreign, 0),
        lambda: os.kill(os.getppid(), 0),
        # A file's owner gets a signal when there's something to read.
        lambda: fcntl.fcntl(ends[0], fcntl.F_SETOWN, os.getppid()),
        lambda: fcntl.ioctl(ends[0], 0x8901, struct.pack('i', os.getppid())),
        lambda: resource.prlimit(os.getppid(), resource.RLIMIT_CORE, (0, 0)),
        lambda: os.setpriority(os.PRIO_PROCESS, os.getppid(), 19),
        lambda: os.sched_setaffinity(os.getppid(), [0]),
        lambda: open(f'/proc/{os.getppid()}/environ').read(),
    ):
        said.append(contain.refused(call))
other = threading.Thread(target=act)
other.start()
contain.shut_in()
wait.set()
other.join()
bpy.ops.wm.save_as_mainfile(filepath=${q(join(room!, 'a.blend'))})
print('refused', *map(int, said), flush=True)`;
    writeFileSync(join(model!, 'canary.txt'), '');
    const exe = realEngine();
    const { env } = enginePlace().launch(exe, { dir: room!, temp: temp!, reads: [model!] });
    const args = ['-b', '--factory-startup', '--python-expr', script];
    expect(execFileSync(exe, args, { encoding: 'utf8', env })).toMatch(/refused 0 0 0( 1){13}\n/);
    expect(existsSync(join(room!, 'a.blend'))).toBe(true);
  },
);

test('only the built-in engine runs steps', async () => {
  process.env.PLM_STEPS_ANY_ENGINE = '0';
  const other = await openScene();
  expect(await other.refused('exec', { code: 'print(1)' })).toMatch(/built-in/);
});

test("no steps run if the sandbox doesn't work", async () => {
  const { launch } = Bridge.place;
  vi.spyOn(Bridge.place, 'launch').mockImplementation((exe) => {
    const made = launch(exe);
    return { ...made, env: { ...made.env, PLM_PINNED: '1', PLM_SANDBOXED: '1', PLM_FILES: '' } };
  });
  const open = await openScene();
  expect(await open.refused('exec', { code: 'print(1)' })).toMatch(/didn't shut the 3D engine in/);
});
