import { execFileSync } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { expect, test } from 'vitest';
import { realEngine } from '../../src/engine/fixtures/real_engine.js';
import type { PartsCatalogue } from '../../src/parts/core/catalogue.js';
import { engineDoes, enginesDo } from './engine.js';

const written = createRequire(import.meta.url)('../../src/parts/core/catalogue_data.cjs') as PartsCatalogue;

const samples = [
  ...new Set([
    ...new Map(written.parts.map(({ cat, id }) => [cat, id])).values(),
    // These have threads, joints or photos, which are built in special ways.
    'name_keychain',
    'pet_treat_jar_with_name',
    'flexi_gecko',
    // The name on this dice case is printed upside down.
    'dice_case_7',
    'litho_cylinder_lamp',
    // The face on this pot must not cut through the wall to the soil.
    'skull_face_planter',
    // The cups of this toy have thin rims.
    'kendama',
    // The lid of this lamp must not be printed standing on the end of its stalk.
    'pumpkin_lamp_shell',
    // This clamp must fit the phone that its picture shows.
    'phone_tripod_clamp',
    // The wall of this bowl has a curled slot. The part inside the curl must not start in midair.
    'swirl_slot_yarn_bowl',
    // The tips of this stand's fins are in a line. A thin film between them could close the space for the boards.
    'cutting_board_stand',
  ]),
];

test(
  'sample designs of every category are watertight, stand on the plate, are thick enough and have joints that move',
  async () => {
    const found: Record<string, string[]> = {};
    await enginesDo<{ id: string; faults: string[] }>(2, { do: 'check', ids: samples, quick: true }, (r) => {
      found[r.id] = r.faults;
    });
    expect(found).toEqual(Object.fromEntries(samples.map((id) => [id, []])));
  },
  // A design takes about a second of work, but on a busy machine the engines get only a small share of the time.
  samples.length * 30_000,
);

test('the check finds pieces that fuse at some sizes, even if no picture shows them', () => {
  const script = `
import json, sys
sys.path[:0] = ${JSON.stringify([resolve('src/engine/blender'), import.meta.dirname])}
from kit.solid import block
from parts.registry import part
from parts.settings import number
from sweep import checked

def faults(id, usual):
    wide = number('wide', 'Width', usual, 30, 60, 1, 'mm')
    @part(id=id, name='Tray', cat='cups', sub='Coasters and holders', blurb='With a clip and a hook.', settings=[wide])
    def tray(p):
        tray = [block('Tray', '#aa5533', p.wide, 30, 10)]
        places = ('Clip', -0.3 * p.wide), ('Hook', 0.3 * p.wide)
        return tray + [block(name, '#ffffff', 20, 10, 5, at=(x, 40, 0)) for name, x in places], tray
    return checked(id)

print('faults', json.dumps([faults('apart', 40), faults('grown', 30)]), flush=True)`;
  const args = ['-b', '--factory-startup', '--python-exit-code', '1', '--python-expr', script];
  const output = execFileSync(realEngine(), args, { encoding: 'utf8' });
  expect(JSON.parse(/^faults (.*)$/m.exec(output)![1]!)).toEqual([
    ['wide=30: Clip and Hook print into one'],
    ['wide=60: comes off the plate in 3 pieces instead of 2'],
  ]);
});

test('a long phone number stays on the collar slider of a pet with a short name', () => {
  const script = `
import json, sys
sys.path[:0] = ${JSON.stringify([resolve('src/engine/blender'), import.meta.dirname])}
from parts import registry
from sweep import overrun, shown

slider = registry.find('collar_name_slider')
found = [overrun(slider, shown(slider), row) for row in slider.settings if row['type'] == 'text']
print('found', json.dumps(found), flush=True)`;
  const args = ['-b', '--factory-startup', '--python-exit-code', '1', '--python-expr', script];
  const output = execFileSync(realEngine(), args, { encoding: 'utf8' });
  expect(JSON.parse(/^found (.*)$/m.exec(output)![1]!)).toEqual([[], []]);
});

test('a printer leaves plastic between the digits of the phone number on a pet tag', () => {
  const script = `
import sys
sys.path[:0] = ${JSON.stringify([resolve('src/engine/blender'), import.meta.dirname])}
from itertools import combinations
from kit.body import shells
from parts import build
from pieces import Solid

gaps = []
for tag, name in ('cat_head_name_tag', 'Lettering'), ('bone_name_dog_tag', 'Lettering'), ('silhouette_pet_id_tag', 'Pet'):
    ink = [b for b in build(tag, {'phone': '555 684 0199'}) if b.name == name]
    digits = [Solid(s) for s in shells(ink) if s[..., 2].max() < 2]
    assert len(digits) == 10
    gaps.append(min(a.gap(b)[0] for a, b in combinations(digits, 2)))
print('gaps', *gaps, flush=True)`;
  const args = ['-b', '--factory-startup', '--python-exit-code', '1', '--python-expr', script];
  const output = execFileSync(realEngine(), args, { encoding: 'utf8' });
  expect(Math.min(.../^gaps (.*)$/m.exec(output)![1]!.split(' ').map(Number))).toBeGreaterThan(0.35);
});

test('the pins in thin tails, which print upright, hold when a child pulls', () => {
  const script = `
import sys
sys.path[:0] = ${JSON.stringify([resolve('src/engine/blender'), import.meta.dirname])}
import numpy as np
from kit.body import shells
from kit.cake import cake
from kit.critter import Critter
from kit.flexi import flexi
from kit.outline import rect
from pieces import Solid

def newtons(bodies):
    # Printed layers separate at 30 N/mm². The ring around the pin pulls at the pin's lower end.
    pin = next(s for s in map(Solid, shells(bodies)) if s.holds((0.1, 0.1, 1)))
    z = np.arange(1.3, 4.7, 0.1)
    r = np.array([pin.tree.ray_cast((0, 0, q), (0.01, 1, 0))[3] for q in z])
    return float((30 * np.pi * r**3 / 4 / (z - 1)).min())

layers, cuts = flexi(rect(80, 12), [(0, 0, 0)], 9, 'Fish')
round_one = Critter([(-30, 0), (30, 0)], [6, 6], [0.5]).bodies()
print('holds', newtons(round_one), newtons(cake(layers + cuts, {'Fish': '#ffffff'})), flush=True)`;
  const args = ['-b', '--factory-startup', '--python-exit-code', '1', '--python-expr', script];
  const output = execFileSync(realEngine(), args, { encoding: 'utf8' });
  const [, round, flat] = /^holds (.*) (.*)$/m.exec(output)!.map(Number);
  expect(Math.min(round!, flat!)).toBeGreaterThan(35);
});

test('a design printed with odd settings is still one for the printer', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'parts-'));
  const params = { name: '  ', long: 9999, letters: 'javascript:', nonsense: [1], font: 'comic' };
  await engineDoes({ do: 'stl', ids: ['name_keychain'], folder, params }, () => {});
  const stl = await readFile(join(folder, 'name_keychain.stl'));
  expect(stl.length).toBe(84 + 50 * stl.readUInt32LE(80));
  expect(stl.readUInt32LE(80)).toBeGreaterThan(100);
  await rm(folder, { recursive: true });
});

test('the name under a figure is in the lettering that its owner picked', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'parts-'));
  const plate = async (font: string) => {
    await engineDoes({ do: 'stl', ids: ['base_nameplate'], folder, params: { font } }, () => {});
    return readFile(join(folder, 'base_nameplate.stl'), 'base64');
  };
  expect((await plate('pacifico')) === (await plate('luckiest-guy'))).toBe(false);
  await rm(folder, { recursive: true });
});

/** Returns the corners of all triangles in the design's STL file. */
async function corners(id: string, params: Record<string, unknown>) {
  const folder = await mkdtemp(join(tmpdir(), 'parts-'));
  await engineDoes({ do: 'stl', ids: [id], folder, params }, () => {});
  const stl = await readFile(join(folder, `${id}.stl`));
  await rm(folder, { recursive: true });
  return Array.from({ length: 3 * stl.readUInt32LE(80) }, (_, i) => {
    const at = 96 + 50 * Math.floor(i / 3) + 12 * (i % 3);
    return { x: stl.readFloatLE(at), y: stl.readFloatLE(at + 4), z: stl.readFloatLE(at + 8) };
  });
}

test.each(['Emily', 'Harper'])(
  '%s stands on both sides, although only one letter reaches down',
  async (name) => {
    const points = await corners('name_script_sign', { name });
    // The plank is thinner than the letters, so these points belong to letters.
    const letters = points.filter(({ z }) => z > 12);
    const low = Math.min(...letters.map(({ y }) => y));
    const feet = letters.filter(({ y }) => y < low + 1).map(({ x }) => x);
    const all = letters.map(({ x }) => x);
    const middle = (Math.min(...all) + Math.max(...all)) / 2;
    expect(Math.min(...feet)).toBeLessThan(middle - 10);
    expect(Math.max(...feet)).toBeGreaterThan(middle + 10);
  },
);

test('a hose adapter of two widths that lie far apart stands on the plate', async () => {
  const points = await corners('stepped_dust_hose_adapter', { steps: 2, large: 100, small: 36 });
  expect(Math.min(...points.map(({ z }) => z))).toBeCloseTo(0, 2);
});

test('a name puzzle with the largest letters fits on a plate, even if one of them has two accents', async () => {
  const points = await corners('kid_name_puzzle', { name: 'Độ', high: 70 });
  const along = points.map(({ y }) => y).sort((a, b) => a - b);
  expect(along.at(-1)! - along[0]!).toBeLessThan(217);
});

test('the screw of a tripod, which is 4.5 mm long, takes hold of the nut', async () => {
  const points = await corners('action_cam_tripod_adapter', {});
  // The six corners of the nut. `z > 1` leaves out the points of the plate below it.
  const nut = points.filter(({ x, y, z }) => z > 1 && Math.abs(Math.hypot(x, y) - 6.52) < 0.05);
  expect(Math.min(...nut.map(({ z }) => z))).toBeLessThan(2);
});

test("a phone's clamp holds its rubber band from flat ears: it slips off a slope", async () => {
  const points = await corners('phone_tripod_clamp', { wide: 44 });
  const ear = points.filter(({ x }) => x < -25);
  expect(Math.min(...ear.map(({ z }) => z))).toBeCloseTo(0, 2);
});

test("a bike mount's high walls stay away from the phone's keys, which are in its upper half", async () => {
  const points = await corners('phone_bike_mount', { phone: 76, thick: 10 });
  // The inner sides of the walls, above the lower ends of the phone's buttons.
  const high = points.filter(({ x, z }) => Math.abs(Math.abs(x) - 38.3) < 0.1 && z > 7);
  expect(Math.max(...high.map(({ y }) => y))).toBeLessThan(-10);
});

test("a grinder's disc stands out of its dust shroud, or it wouldn't touch the wall", async () => {
  const points = await corners('grinder_dust_shroud', { reach: 40 });
  const high = (piece: typeof points) => Math.max(...piece.map(({ z }) => z));
  // On the plate, the skirt is in the middle, with the collar and the spout next to it.
  const skirt = high(points.filter(({ x }) => x < 70));
  const collar = high(points.filter(({ x, y }) => x > 72 && y < 6));
  expect(skirt + collar).toBeCloseTo(39, 1);
});

test("an elf ear tip is open where the wearer's ear joins the head", async () => {
  const points = await corners('pointed_elf_ear_tips', {});
  expect(points.filter(({ x, y, z }) => x > 0 && x < 14 && Math.abs(y - 1.4) < 2 && z < 10)).toEqual([]);
});

test.each([
  ['crusader_bucket_helm', 140, 200],
  ['scifi_visor_helmet', 30, 75],
])("%s has room for a man's nose, which is 222 mm from the back of his head", async (id, low, high) => {
  const wall = (await corners(id, {})).filter(({ x, z }) => Math.abs(x) < 8 && z > low && z < high);
  const near = (side: number) => Math.min(...wall.map(({ y }) => y * side).filter((y) => y > 0));
  expect(near(1) + near(-1)).toBeGreaterThan(226);
});

test("a tarp clip's slider shuts the jaws before it meets the tarp between their teeth", async () => {
  const points = await corners('tarp_clip', { long: 70, wide: 20, cloth: 0.8 });
  const span = (numbers: number[]) => Math.max(...numbers) - Math.min(...numbers);
  // The inner sides of the slider, below its rounded upper edge.
  const slider = points.filter(({ y, z }) => Math.abs(y + 34) < 9.7 && Math.abs(z - 12) < 0.05);
  const jaws = points.filter(({ x, y }) => x < 40 && y > -15);
  expect(span(jaws.map(({ y }) => y))).toBeGreaterThan(span(slider.map(({ x }) => x)) + 2);
});

test("a masquerade mask's holes for the ribbon don't touch its edge", async () => {
  const points = await corners('filigree_masquerade_mask', { wide: 175 });
  const beside = points.filter(({ x, y, z }) => z < 0.01 && x > 81 && x < 83 && y > 31 && y < 37);
  expect(beside).toEqual([]);
});

test('the shells for hermit crabs wind to the right, as the crabs do', async () => {
  const points = (await corners('spiral_hermit_crab_shells', {})).filter(({ x }) => x < -27);
  const tip = points.reduce((a, b) => (b.z > a.z ? b : a));
  // Seen from the opening, this edge is to the right of the tip.
  const edge = points.filter(({ y, z }) => z < 8 && Math.abs(y - tip.y) < 1);
  expect(Math.min(...edge.map(({ x }) => x)) - tip.x).toBeLessThan(-10);
});

test("the earbuds' cable has its way out below the watch's arm", async () => {
  const points = await corners('phone_watch_buds_charging_station', {});
  const arm = points.filter(({ x, y }) => Math.abs(x - 62) < 0.5 && y > 10 && y < 26);
  expect(Math.min(...arm.map(({ z }) => z))).toBeGreaterThan(5);
});

test("a soda bottle's mouth reaches its seat before the ring on its neck meets the watering head", async () => {
  const points = await corners('bottle_watering_head', {});
  // At this radius the cone is as wide as the inside of the bottle's mouth. The mouth's outer edge is 1.7 mm lower.
  const cone = points.filter(({ x, y }) => Math.abs(Math.hypot(x, y) - 10.8) < 0.05);
  expect(Math.min(...cone.map(({ z }) => z)) - 1.7).toBeLessThan(9.4);
});

test('a hard straw of 8 mm hardly bends the arms of its name tag, which break between their layers', async () => {
  const points = await corners('name_straw_topper', {});
  const arms = points.filter(({ z }) => z > 7.6);
  expect(2 * Math.min(...arms.map(({ x }) => Math.abs(x)))).toBeGreaterThan(7.2);
});

test('water that runs down in a tower of pots stays inside where they meet', async () => {
  const collar = (await corners('hydro_tower_pot', { wide: 90, pockets: 2 })).filter(({ x }) => x > 91);
  const middle = (Math.min(...collar.map(({ x }) => x)) + Math.max(...collar.map(({ x }) => x))) / 2;
  const high = Math.max(...collar.map(({ z }) => z));
  const rim = collar.filter(({ z }) => z > high - 0.1).map(({ x, y }) => Math.hypot(x - middle, y));
  expect(Math.min(...rim)).toBeGreaterThan(45);
});

test('a soap of 60 mm and a jar of 80 mm go into the insert of a box that is 150 mm wide', async () => {
  const points = await corners('cavity_insert_tray', { wide: 150, deep: 100, jar: 80, bar: 60 });
  // The right part of the floor of the square compartment. The corners of the tray itself are farther out.
  const floor = points.filter(({ x, y, z }) => x > 60 && Math.abs(y) < 45 && Math.abs(z - 2) < 0.01);
  const sides = floor.map(({ y }) => y);
  expect(Math.max(...sides) - Math.min(...sides)).toBeGreaterThan(60);
});

test("a dough docker's axle goes into its grips, and the roller turns on it", async () => {
  const points = await corners('dough_docker_roller', {});
  const axle = points.filter(({ x }) => x > -9 && x < 1);
  const thick = 2 * Math.max(...axle.map(({ x, z }) => Math.hypot(x + 3.8, z - 3.8)));
  const bore = (middle: number) => {
    const mouth = points.filter(({ x, z }) => Math.abs(x - middle) < 9 && z > 37);
    return 2 * Math.min(...mouth.map(({ x, y }) => Math.hypot(x - middle, y)));
  };
  expect(bore(20.6)).toBeGreaterThan(thick + 0.4);
  expect(bore(-39.8)).toBeGreaterThan(thick + 0.8);
});

test('the tube for washi tape goes onto its axle', async () => {
  const points = await corners('washi_tape_dispenser', {});
  const axle = points.filter(({ y }) => y > 72).map(({ y, z }) => Math.hypot(y - 78, z - 4.2));
  const tube = points.filter(({ y, z }) => y > 39 && y < 71 && z > 100);
  const bore = tube.map(({ x, y }) => Math.hypot(x, y - 55));
  expect(Math.min(...bore)).toBeGreaterThan(Math.max(...axle) + 0.3);
});

test("a clacker's outer hands can swing on their pins, which are 5.4 mm thick", async () => {
  const side = (await corners('paddle_clacker', {})).filter(({ x }) => Math.abs(x - 81) < 2);
  const slot = side.filter(({ y }) => y > -13 && y < 0).map(({ y }) => y);
  expect(Math.max(...slot) - Math.min(...slot)).toBeGreaterThan(8);
});

test('the chicks in a birdhouse sit so far below its hole that no paw reaches them', async () => {
  const points = await corners('cottage_birdhouse', {});
  // The frame of the hole is the highest thing on the front wall, which lies next to the house on the plate.
  const frame = points.filter(({ x, y, z }) => Math.abs(x - 104) < 2 && y > 0 && z > 6.1);
  expect(Math.min(...frame.map(({ y }) => y))).toBeGreaterThan(105);
});

test('signs and photos on two feet fall neither on their face nor on their back', () => {
  const script = `
import sys
sys.path[:0] = ${JSON.stringify([resolve('src/engine/blender'), import.meta.dirname])}
import numpy as np
from parts import registry
from sweep import shown

def lean(id):
    bodies = registry.made(id, shown(registry.find(id)))[1]()
    t = np.concatenate([b.points[b.triangles()] for b in bodies])
    volume = np.einsum('ij,ij->i', t[:, 0], np.cross(t[:, 1], t[:, 2]))
    middle = volume @ t.mean(1) * 0.75 / volume.sum()
    on = t[t[..., 2] < 0.5][:, 1]
    return float(np.degrees(np.arctan2(min(middle[1] - on.min(), on.max() - middle[1]), middle[2])))

print('leans', *[lean(id) for id in ('cocoa_bar_sign', 'litho_heart_frame')], flush=True)`;
  const args = ['-b', '--factory-startup', '--python-exit-code', '1', '--python-expr', script];
  const output = execFileSync(realEngine(), args, { encoding: 'utf8' });
  expect(Math.min(.../^leans (.*)$/m.exec(output)![1]!.split(' ').map(Number))).toBeGreaterThan(20);
});

test('the photos of a cube lamp, which are printed upright, have their full thickness at the bottom however bright they are', async () => {
  const edge = (await corners('litho_cube_lamp', {})).filter(({ x, z }) => x > 90 && z < 0.01);
  // The front and back of each of the four photos.
  expect(new Set(edge.map(({ x }) => x.toFixed(2))).size).toBe(8);
});

test("a domino's pips are engraved, because flush ones would be invisible in a print of one color", () => {
  const script = `
import sys
sys.path[:0] = ${JSON.stringify([resolve('src/engine/blender'), import.meta.dirname])}
from parts import build
from pieces import Solid

solids = [Solid(b.points[b.triangles()]) for b in build('domino_set', {'wide': 22, 'thick': 7})]
# Two points just below the face of the double six: between two of its pips, and inside one.
print('there', *[any(s.holds((x, 81.5, 6.8)) for s in solids) for x in (75, 80.7)], flush=True)`;
  const args = ['-b', '--factory-startup', '--python-exit-code', '1', '--python-expr', script];
  const output = execFileSync(realEngine(), args, { encoding: 'utf8' });
  expect(/^there .*$/m.exec(output)![0]).toBe('there True False');
});

test("a sugar skull's flowers make room for a wide name, which they would hide in a print of one color", () => {
  const script = `
import sys
sys.path[:0] = ${JSON.stringify([resolve('src/engine/blender'), import.meta.dirname])}
from parts import build
from pieces import Solid

solids = [Solid(b.points[b.triangles()]) for b in build('sugar_skull_plaque', {'name': 'Maximiliano'})]
# Three points from the M down into the petal below it.
print('there', *[any(s.holds((-26.3, y, 10)) for s in solids) for y in (28, 25.6, 23)], flush=True)`;
  const args = ['-b', '--factory-startup', '--python-exit-code', '1', '--python-expr', script];
  const output = execFileSync(realEngine(), args, { encoding: 'utf8' });
  expect(/^there .*$/m.exec(output)![0]).toBe('there True False True');
});

test('nothing stands in the way of dice that roll out of their folding tower', async () => {
  const points = await corners('collapsible_dice_tower', {});
  expect(points.filter(({ x, y, z }) => Math.abs(x) < 25 && y < -45 && z > 3.1)).toEqual([]);
});

test("a desk pinball's ball can't roll down along the wall, past all pins", async () => {
  const points = await corners('desk_pinball_board', {});
  const wall = points.filter(({ x, y, z }) => x > -47.9 && x < -40 && Math.abs(y) < 30 && z > 8);
  expect(Math.max(...wall.map(({ x }) => x)) + 48).toBeGreaterThan(4);
});

test('braille tiles leave no letter out', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'parts-'));
  const tiles = async (letters: string) => {
    let fault = '';
    const job = { do: 'stl' as const, ids: ['braille_letter_tiles'], folder, params: { letters } };
    await engineDoes<{ fault?: string }>(job, (r) => void (fault = r.fault ?? ''));
    return fault || readFile(join(folder, 'braille_letter_tiles.stl'), 'base64');
  };
  expect((await tiles('Zoë Øß')) === (await tiles('zoeoss'))).toBe(true);
  expect(await tiles('Ava 4')).toMatch(/from A to Z only. Take out 4\b/);
  await rm(folder, { recursive: true });
});

test("the saved catalogue matches the parts' own descriptions", async () => {
  let output: PartsCatalogue | undefined;
  await engineDoes<{ catalogue: PartsCatalogue; broken: object }>({ do: 'catalogue' }, (r) => {
    expect(r.broken).toEqual({});
    output = r.catalogue;
  });
  const rows = (parts: readonly PartsCatalogue['parts'][number][] = []) =>
    new Map(parts.map((row) => [row.id, JSON.stringify(row)]));
  const [read, wanted] = [rows(written.parts), rows(output?.parts.map((row) => ({ ...row, thumb: true })))];
  const stale = [...new Set([...read.keys(), ...wanted.keys()])].filter(
    (id) => read.get(id) !== wanted.get(id),
  );
  const todo =
    'The catalogue is out of date. Run "npm run parts -- thumbs --missing" and "npm run parts -- catalogue".';
  expect(stale, todo).toEqual([]);
  expect([...read.keys()], todo).toEqual([...wanted.keys()]);
  expect(written.categories, todo).toEqual(output!.categories);
});
