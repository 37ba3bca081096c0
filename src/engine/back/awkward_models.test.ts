import { mkdtempSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import type { OpName } from '../../editor/core/contract.js';
import { readStl } from '../../editor/core/stl.js';
import { measured, openScene, type Applied, type Sent } from '../fixtures/scene.js';

const { apply, send, printed, refused, file } = await openScene();

/** Its volume is 24,000 mm³. */
const box = { op: 'add', shape: 'box', size: [20, 30, 40], at: [0, 0, 0], color: '#d9402f' } as const;
const can = { ...box, shape: 'cylinder' } as const;

async function only(...ops: Sent[]): Promise<string> {
  await send('reset');
  return (await apply(...ops)).parts[0]!.id;
}

/** Runs a maker of the 3D Studio on the open model. */
async function studio(recipe: string, params: Record<string, unknown>) {
  const open = file('open.blend');
  await send('blend', { path: open });
  return send('studio', { recipe, params, out: mkdtempSync(file('made-')), open });
}

const bed = (size: number) => ({ bed: 'custom', bed_w: size, bed_d: size, bed_h: size });

const mended = (asked: Record<string, unknown>) => {
  const nothing = { make_solid: false, auto_orient: false, fit_bed: false, hollow: false, thin_walls: false };
  return studio('fix_model', { ...nothing, ...asked });
};

const split = (asked: Record<string, unknown>) => {
  const joints = { connector: 'none', pin_d: 5, clearance: 0.25, magnet: '6x2' };
  return studio('split_model', { mode: 'manual', axis: 'Z', count: 2, ...joints, ...bed(200), ...asked });
};

const lettered = (asked: Record<string, unknown>) => {
  const plain = { font: 'montserrat', color: '#ffffff', conform: true, depth: 1, offset_h: 0, offset_v: 0 };
  return studio('add_text', { ...plain, ...asked });
};

test('a shape with a hole is closed before it is cut, drilled or rebuilt', async () => {
  for (const step of [
    { op: 'cut', at: [0, 0, 20], normal: [0, 0, 1], join: 'flat' },
    { op: 'joint', kind: 'hole', at: [0, -15, 20], normal: [0, -1, 0], dia: 2, depth: 3 },
    { op: 'remesh', size: 1 },
  ] as const) {
    const id = await only(can);
    const { volume } = await printed();
    await apply({ op: 'mesh', id, do: 'delete', faces: [97] });
    await apply({ ...step, ...(step.op === 'joint' ? { id } : { ids: [id] }) });
    const made = await printed();
    expect(made.open, step.op).toBe(0);
    expect(made.volume / volume, step.op).toBeCloseTo(1, 1);
  }
});

test.each([
  // The loose box inside has to stay, too.
  ['a hollow box', 30, { ...box, size: [6, 6, 6], at: [0, 0, 15] }, 24_000 - 16 * 26 * 30 + 6 ** 3],
  [
    'a cup with its lid',
    40,
    { ...box, size: [20, 30, 8], at: [0, 0, 38] },
    24_000 - 16 * 26 * 33 + 20 * 30 * 6,
  ],
] as const)('%s stays hollow in a new surface', async (_, high, other, volume) => {
  const room = { op: 'block', shape: 'box', size: [16, 26, high], at: [0, 0, 5], hole: true } as const;
  for (const step of ['remesh', 'sculpt_detail'] as const) {
    const id = await only(box, room, { op: 'hole_cut' });
    const { parts } = await apply(other);
    await apply({ op: 'join', ids: parts.map((part) => part.id) });
    await apply({ op: step, size: 0.5, ...(step === 'remesh' ? { ids: [id] } : { id }) });
    const made = await printed();
    expect(made.open).toBe(0);
    expect(made.volume / volume, step).toBeCloseTo(1, 1);
  }
});

test('a hollow box with holes in its outer and its inner walls stays hollow when they are closed', async () => {
  const room = { op: 'block', shape: 'box', size: [16, 26, 30], at: [0, 0, 5], hole: true } as const;
  const id = await only(box, room, { op: 'hole_cut' });
  const { volume } = await printed();
  const { faces } = (await apply()).parts[0]!;
  await apply({ op: 'mesh', id, do: 'delete', faces: [0, faces - 1] });
  await apply({ op: 'sculpt_cleanup', id, do: 'holes' });
  expect((await printed()).volume / volume).toBeCloseTo(1, 3);
});

test('a hollow doll within a hollow doll keeps its cavity when both are cut', async () => {
  const room = { op: 'block', shape: 'box', hole: true } as const;
  await only(box, { ...room, size: [16, 26, 36], at: [0, 0, 2] }, { op: 'hole_cut' });
  // The outside of the inner doll measures 10,080 mm³, more than the 9,024 mm³ of the wall around it.
  const inner = { ...box, size: [14, 24, 30], at: [0, 0, 5] } as const;
  const { parts } = await apply(inner, { ...room, size: [10, 20, 20], at: [0, 0, 10] }, { op: 'hole_cut' });
  await apply({ op: 'join', ids: parts.map((part) => part.id) });
  const { volume } = await printed();
  await apply({ op: 'cut', at: [0, 0, 20], normal: [0, 0, 1], join: 'flat' });
  expect((await printed()).volume / volume).toBeCloseTo(1, 2);
});

test.each([
  ['smoothing', { op: 'sculpt_cleanup', do: 'smooth' }, [0.95, 1.01]],
  ['a smooth modifier', { op: 'mod_add', kind: 'smooth' }, [0.9, 1]],
  ['a twist', { op: 'mod_add', kind: 'twist', settings: { angle: 90 } }, [0.98, 1.01]],
  ['thickening', { op: 'mod_add', kind: 'thicken', settings: { thickness: 2 } }, [1.23, 1.24]],
  ['mirroring around its own middle', { op: 'mod_add', kind: 'mirror' }, [0.999, 1.001]],
  ['bending', { op: 'deform', kind: 'bend', axis: 'z', amount: 60 }, [0.99, 1.01]],
] as const)('a plain box is closed and complete after %s', async (_, step, [least, most]) => {
  const id = await only(box);
  await apply({ ...step, ...(step.op === 'deform' ? { ids: [id] } : { id }) } as Sent);
  const made = await printed();
  expect(made.open).toBe(0);
  expect(made.volume / 24_000).toBeGreaterThan(least);
  expect(made.volume / 24_000).toBeLessThan(most);
  if (step.op === 'deform') expect(made.low[2]).toBeCloseTo(0, 3);
});

test('smoothed letters thicken without spikes, and smoothing that would melt them is refused', async () => {
  const id = await only({ ...box, shape: 'text', text: 'Hello', font: 'pacifico', size: [0, 12, 4] });
  const smooth = { op: 'mod_add', id, kind: 'smooth' } as const;
  const high = async () => (await printed()).size[2]!;
  await apply({ ...smooth, settings: { rounds: 20, strength: 1 } });
  const before = await high();
  await apply({ op: 'mod_add', id, kind: 'thicken', settings: { thickness: 1.2 } });
  // Each point has to move like its neighbors. If it followed only its own faces, spikes would add 1.8 mm.
  expect((await high()) - before).toBeLessThan(1.25);
  const large = await only({ ...box, shape: 'text', text: 'Hello', font: 'pacifico', size: [0, 30, 4] });
  const much = { ...smooth, id: large, settings: { rounds: 100, strength: 1 } };
  expect(await refused('edit_apply', { ops: [much] })).toMatch(/melt this shape/);
});

test.each([undefined, 'bevel', 'twist', 'smooth'])(
  'letters grow as much as asked for, after %s',
  async (kind) => {
    for (const font of ['montserrat', 'pacifico']) {
      const id = await only({ ...box, shape: 'text', text: 'AnVM', font, size: [0, 20, 5] });
      if (kind) await apply({ op: 'mod_add', id, kind });
      const { size } = await printed();
      await apply({ op: 'mod_add', id, kind: 'thicken', settings: { thickness: 2 } });
      const grown = await printed();
      expect(grown.open).toBe(0);
      // After a twist or smoothing, letters may stand on a single corner, which adds to their height.
      if (!kind || kind === 'bevel') expect(grown.size[2]! - size[2]!).toBeCloseTo(2, 1);
      for (const i of [0, 1, 2]) expect(grown.size[i]! - size[i]!).toBeLessThan(4);
    }
  },
);

test('a pin that turns in its plate still turns with a new surface or round edges, and thickening warns if it sticks', async () => {
  const pin = { ...can, size: [4, 4, 10] } as const;
  const hole = { op: 'block', shape: 'cylinder', size: [4.8, 4.8, 14], at: [0, 0, -2], hole: true } as const;
  const turning = async (side: number) => {
    await only({ ...box, size: [side, side, 10] }, hole, { op: 'hole_cut' });
    const { parts } = await apply(pin);
    return (await apply({ op: 'join', ids: parts.map((part) => part.id) })).parts[0]!.id;
  };
  for (const step of [
    { op: 'remesh', size: 1 },
    { op: 'round', radius: 3, edges: 'all' },
    { op: 'sculpt_detail', size: 1 },
  ] as const) {
    const id = await turning(100);
    await apply({ ...step, ...(step.op === 'sculpt_detail' ? { id } : { ids: [id] }) });
    // If nothing was loose, there would be a note. So the pin was still separate from the plate.
    expect((await apply({ op: 'sculpt_cleanup', id, do: 'loose' })).notes, step.op).toEqual([]);
  }
  const id = await turning(30);
  const thicken = { op: 'mod_add', id, kind: 'thicken' } as const;
  const { info, notes } = await apply(thicken);
  expect(notes).toEqual([expect.stringContaining('touch now')]);
  const less = { op: 'mod_set', id, mod: info.mod, settings: { thickness: 0.2 } } as const;
  expect((await apply(less)).notes).toEqual([]);
});

test("an even surface leaves no crumbs of a hedgehog's spikes in the air", async () => {
  const spike = { ...box, shape: 'cone', size: [4, 4, 30] } as const;
  await only({ ...box, size: [80, 30, 40] });
  const ids = (await apply(spike, spike, spike)).parts.map((part) => part.id);
  const leaning = (x: number) => [1, 0, x / 50, x, 0, 1, 0.3, 0, 0, 0, 1, 45, 0, 0, 0, 1];
  await apply({ op: 'xform', items: ids.slice(1).map((id, i) => ({ id, matrix: leaning(20 * i - 20) })) });
  await apply({ op: 'join', ids }, { op: 'remesh', ids: [ids[0]], size: 1 });
  const { notes } = await apply({ op: 'sculpt_cleanup', id: ids[0], do: 'loose' });
  expect(notes).toEqual(['There are no loose bits.']);
});

test('a scan that stood on crumbs stands on the plate without them', async () => {
  const id = await only({ ...box, at: [0, 0, 12] });
  const { parts } = await apply({ ...box, size: [1, 1, 1], at: [30, 0, 0] });
  await apply({ op: 'join', ids: [id, parts[1]!.id] });
  expect((await apply({ op: 'sculpt_cleanup', id, do: 'loose' })).parts[0]!.low[2]).toBeCloseTo(0);
});

test('a fine surface becomes a wire with open meshes', async () => {
  const ball = await only({ ...box, shape: 'sphere', size: [30, 30, 30] });
  const { volume } = await printed();
  await apply({ op: 'mod_add', id: ball, kind: 'wire', settings: { thickness: 1.5 } });
  const wire = await printed();
  expect(wire.open).toBe(0);
  expect(wire.volume / volume).toBeGreaterThan(0.03);
  expect(wire.volume / volume).toBeLessThan(0.25);
});

test("a box can't be simplified", async () => {
  const id = await only(box);
  expect(await refused('edit_apply', { ops: [{ op: 'simplify', ids: [id], keep: 0.3 }] })).toMatch(/simple/);
});

test('parts that overlap are cut as one body, and the peg fits its hole', async () => {
  await only(box, { ...box, size: [30, 40, 40] });
  const { parts } = await apply({ op: 'cut', at: [0, 0, 20], normal: [0, 0, 1], join: 'pegs' });
  expect(parts).toHaveLength(2);
  const [low, high] = await Promise.all(parts.map(async ({ id }) => (await printed([id])).volume));
  expect(low! - 24_000).toBeGreaterThan(100);
  expect(24_000 - high!).toBeGreaterThan(low! - 24_000);
});

test("a peg ends where its piece gets too narrow for the peg's hole", async () => {
  const id = await only({ ...box, shape: 'cone', size: [40, 40, 20] });
  const { parts } = await apply({ op: 'cut', ids: [id], at: [0, 0, 12], normal: [0, 0, 1], join: 'pegs' });
  // The peg must end well below 16 mm, where the cone is only as wide as the peg.
  expect(parts[0]!.high[2]).toBeLessThan(15);
});

test('"Fix model" leaves sound parts as they are, however fine, and turns parts that are inside out', async () => {
  await only({ op: 'part', part: 'knight_hero_mini', params: {}, plate: true });
  const { volume } = await printed();
  const { parts } = await apply({ ...box, at: [60, 0, 0] });
  await apply({ op: 'mesh', id: parts[1]!.id, do: 'flip', faces: [0, 1, 2, 3, 4, 5] });
  await mended({ make_solid: true, solid_mode: 'repair' });
  const fixed = await printed();
  expect(fixed.open).toBe(0);
  expect(fixed.volume - 24_000).toBeCloseTo(volume, 0);
});

test('"Rebuild as one clean solid" makes a wall of a cape without thickness', async () => {
  const cape = await only({ ...can, size: [30, 30, 40] });
  const removedFaces = Array.from({ length: 98 }, (_, face) => face).filter((face) => face < 40 || face > 95);
  await apply({ op: 'mesh', id: cape, do: 'delete', faces: removedFaces });
  const { parts } = await apply({ ...box, size: [10, 10, 40] });
  const before = await printed();
  await apply({ op: 'join', ids: parts.map((part) => part.id) });
  await mended({ make_solid: true, solid_mode: 'rebuild' });
  const made = await printed();
  expect(made.open).toBe(0);
  expect(before.size[0]! - made.size[0]!).toBeLessThan(0.5);
});

test('"Fix model" does not report a thin layer on something thick as a thin wall', async () => {
  // Half of the thin plate lies under a thick block.
  await only({ ...box, size: [40, 40, 0.5] }, { ...box, size: [20, 40, 3], at: [10, 0, 0.5] });
  const { summary } = await mended({ thin_walls: true, min_wall: 0.8 });
  const share = Number(/About (\d+)% of its walls are thinner/.exec(String(summary))?.[1]);
  expect(share).toBeGreaterThan(20);
  expect(share).toBeLessThan(40);
});

test('"Fix model" remembers that joints were scaled down, and warns if it shrinks them', async () => {
  const id = await only({ op: 'part', part: 'flexi_fox', params: {}, plate: true });
  const half = [0.5, 0, 0, 0, 0, 0.5, 0, 0, 0, 0, 0.5, 0, 0, 0, 0, 1];
  await apply({ op: 'xform', items: [{ id, matrix: half }] });
  await mended({ make_solid: true, solid_mode: 'repair' });
  expect((await apply()).parts[0]!.moves).toBeCloseTo(0.5, 3);

  await only({ op: 'part', part: 'flexi_fox', params: {}, plate: true });
  const { summary } = await mended({ fit_bed: true, ...bed(90) });
  expect(summary).toContain('may print stuck');
  expect((await apply()).parts[0]!.moves).toBeLessThan(0.85);
});

test('"Fix model" does not shrink a model whose pieces fit the printer', async () => {
  await only(box);
  await apply({ op: 'cut', at: [0, 0, 20], normal: [0, 0, 1], join: 'flat' });
  const { summary } = await mended({ fit_bed: true, ...bed(35) });
  expect(summary).toContain('It fits that printer as it is.');
});

test('"Fix model" makes each piece of a kit hollow, also when they came as one part', async () => {
  await only(box);
  const { parts } = await apply({ ...box, at: [60, 0, 0] });
  await apply({ op: 'join', ids: parts.map((part) => part.id) });
  const { volume } = await printed();
  await mended({ hollow: true, shell: 2, holes: 1, hole_d: 4 });
  // Walls of 2 mm around cavities of 16 x 26 x 36 mm.
  expect((await printed()).volume / volume).toBeCloseTo(0.375, 1);
});

const price = (asked = {}) => {
  const form = { material: 'PLA', speed: 'fast', infill: 15, walls: 2, layer: 0.2, supports: false };
  const money = { power: 120, kwh: 0.2, price_kg: 20, labour_rate: 15, labour_min: 5, packaging: 0, fee: 0 };
  const rest = { currency: '$', markup: 100, failure: 0, quantity: 1 };
  return studio('print_cost', { ...form, ...money, ...rest, ...asked });
};

test('the table of "Price calculator" adds up in a German spreadsheet', async () => {
  await only(box);
  const { files } = await price({ decimal_comma: true, quantity: 2 });
  const [{ path }] = files as [{ path: string }];
  expect(readFileSync(path, 'utf8')).toContain('"Your time";"1,25";"2,50"\r\n');
});

test('"Price calculator" weighs a long lath as it weighs short pieces of it', async () => {
  const grams: number[] = [];
  for (const long of [90, 900]) {
    await only({ ...box, size: [long, 30, 4] });
    const { stats } = await price();
    grams.push((stats as { grams: number }).grams);
  }
  expect(grams[1]! / grams[0]! / 10).toBeCloseTo(1, 1);
});

test('"Multicolor 3MF" names soft and dark colors as people see them: a lawn is green, not gray', async () => {
  await only(
    { ...box, size: [60, 60, 9], color: '#6b8e4e' },
    { ...box, at: [0, 0, 9], color: '#800080' },
    { ...box, size: [9, 9, 9], at: [0, 0, 49], color: '#4d2914' },
  );
  const params = { max_colors: 8, merge: 'similar', default_color: '#f2f2f2', ...bed(200) };
  const { summary } = await studio('color_3mf', params);
  expect(summary).toContain('1 green, 2 purple, 3 brown.');
});

test('a figure is cut through body and clothes as one, and its pegs hold', async () => {
  const lower = async (join: string) => {
    await send('parts_starter', { starter: 'body_child' });
    const ids = (await apply()).parts.map(({ id }) => id);
    // This height goes through the sleeves, whose outline crosses itself there.
    const cut = await apply({ op: 'cut', ids: [ids[0]!], at: [0, 0, 77.45], normal: [0, 0, 1], join });
    expect(cut.parts).toHaveLength(2);
    expect(cut.notes).toEqual([]);
    const { volume, open } = await printed([ids[0]!]);
    expect(open).toBe(0);
    return volume;
  };
  expect((await lower('pegs')) - (await lower('flat'))).toBeGreaterThan(300);
});

test('"Split for printing" cuts a figure as one, too, and its pegs hold', async () => {
  const lower = async (connector: string) => {
    await send('parts_starter', { starter: 'body_child' });
    const made = await split({ cuts: '77.45', connector });
    expect(made.summary).not.toMatch(/too narrow/);
    const found = (await apply()).parts;
    expect(found).toHaveLength(2);
    return (await printed([found[0]!.id])).volume;
  };
  expect((await lower('pegs')) - (await lower('none'))).toBeGreaterThan(100);
});

test('"Split for printing" cuts where inches were typed as fractions', async () => {
  await only({ ...box, size: [20, 20, 100] });
  await split({ cuts: '3/4, 2 1/2 in' });
  const long = (await apply()).parts.map(({ low, high }) =>
    Math.max(...high.map((mm, i) => Math.round(mm - low[i]!))),
  );
  expect(long.sort((a, b) => a - b)).toEqual([20, 37, 44]);
});

test('"Split for printing" loses nothing of a scan that is open below', async () => {
  const id = await only({ ...can, size: [70, 70, 110] });
  const { volume } = await printed();
  await apply({ op: 'mesh', id, do: 'delete', faces: [96] });
  await split({ mode: 'auto', ...bed(60) });
  const made = await printed();
  expect(made.open).toBe(0);
  expect(made.volume / volume).toBeCloseTo(1, 3);
  expect((await apply()).parts).toHaveLength(8);
});

test('a figure that is split keeps its armor, although its clothes cross themselves', async () => {
  await send('parts_starter', { starter: 'body_child' });
  const on = (await apply()).parts[0]!.id;
  await apply({ op: 'part', part: 'chest_plate', params: {}, on });
  await split({ cuts: '90' });
  // Without the armor it would be 153,100 mm³.
  expect((await printed()).volume).toBeGreaterThan(155_000);
}, 120_000);

const written = async (model: Sent, asked: Record<string, unknown>) => {
  await only(model);
  await lettered({ text: 'MAXIMILIAN', style: 'emboss', ...asked });
  const { low, high } = (await apply()).parts.find(({ name }) => name === 'Text')!;
  return high.map((mm, i) => mm - low[i]!);
};

test('"Add text" on top of something hollow stands on one floor', async () => {
  const vase = { op: 'part', part: 'twisted_square_vase', params: {}, plate: true } as const;
  expect((await written(vase, { place: 'top', height: 14 }))[2]).toBeLessThan(2);
});

test('"Add text" keeps long names on the front of something round', async () => {
  // If the text were as wide as the can, it would reach 34 mm back.
  const size = await written({ ...can, size: [80, 80, 100] }, { place: 'front', height: 20 });
  expect(size[0]).toBeGreaterThan(55);
  expect(size[1]).toBeLessThan(25);
});

test('"Add text" cuts letters into a vase that is a single skin, as vase mode prints it', async () => {
  const id = await only({ ...can, size: [60, 60, 80] });
  const { volume } = await printed();
  await apply({ op: 'mesh', id, do: 'delete', faces: [97] });
  await lettered({ text: 'Zoë', style: 'engrave', place: 'front', height: 15 });
  const made = await printed();
  expect(made.open).toBe(0);
  expect(volume - made.volume).toBeGreaterThan(50);
  expect(volume - made.volume).toBeLessThan(500);
});

test('a head comes off with its hair, and the clothes stay on the body', async () => {
  await send('parts_starter', { starter: 'body_child' });
  const figure = (await apply()).parts[0]!;
  const { parts } = await apply({ op: 'cut', ids: [figure.id], target: 'head@neck', join: 'pegs' });
  expect(parts).toMatchObject([
    { id: figure.id, piece: true },
    { name: 'Child head', piece: true },
  ]);
  expect(parts[1]!.high[2]).toBeCloseTo(Math.max(...parts.map(({ high }) => high[2])));
  expect(parts[0]!.high[2]).toBeLessThan(115);
});

test('wide pieces get two pegs, which keep them from turning', async () => {
  const id = await only({ ...box, size: [100, 100, 40] });
  await apply({ op: 'cut', at: [0, 0, 20], normal: [0, 0, 1], join: 'pegs' });
  const pegs = (await printed([id])).volume - 200_000;
  // The thickest kind of peg has 430 mm³, so there must be two.
  expect(pegs).toBeGreaterThan(700);
});

test('a block can be cut off along the top of its base, with pegs that fit, but not a second time', async () => {
  await only({ ...box, size: [90, 90, 6] }, { ...box, size: [30, 30, 60], at: [20, 10, 5.5] });
  const along = { op: 'cut', at: [0, 0, 6], normal: [0, 0, 1], join: 'pegs' } as const;
  const { parts } = await apply(along);
  const [low, high] = await Promise.all(parts.map(async (part) => (await printed([part.id])).volume));
  const pegs = low! - 90 * 90 * 6;
  expect(pegs).toBeGreaterThan(100);
  expect(30 * 30 * 59.5 - high!).toBeGreaterThan(pegs);
  // A plane is refused if only the pegs of an earlier cut cross it, and if a base reaches only 0.0003 mm beyond it.
  expect(await refused('edit_apply', { ops: [along] })).toMatch(/doesn't go through/);
  await only({ ...box, size: [90, 90, 6.0003] });
  expect(await refused('edit_apply', { ops: [along] })).toMatch(/doesn't go through/);
});

test('a model whose pieces were joined again can have supports', async () => {
  await only({ ...box, shape: 'sphere' }, { op: 'supports', on: true });
  for (const normal of [
    [0, 0, 1],
    [1, 0, 0],
  ])
    await apply({ op: 'cut', at: [0, 0, 20], normal, join: 'pegs' });
  const ids = (await apply()).parts.map((part) => part.id);
  await apply({ op: 'join', ids: ids.slice(2) });
  const { parts } = await apply({ op: 'union', id: ids[0]!, with: ids.slice(1, 3) });
  expect(parts.map(({ piece }) => piece)).toEqual([undefined]);
  // The first cut removed the supports, which had lifted the ball.
  expect(parts[0]!.low[2]).toBeCloseTo(0);
  await apply({ op: 'supports', on: true });
});

test('half a ball is not printed standing on its pegs', async () => {
  const id = await only({ ...box, shape: 'sphere', size: [40, 40, 40] });
  await apply({ op: 'cut', at: [0, 0, 20], normal: [0, 0, 1], join: 'pegs' });
  await send('stl', { path: file('half.stl'), ids: [id] });
  const f = readStl(readFileSync(file('half.stl')));
  const leftmost = f.reduce((best, x, i) => (i % 3 === 0 && x < f[best]! ? i : best), 0);
  // The leftmost point is on the edge of the cut. It is 20 mm high, so the cut is on top, and its pegs point up.
  expect(f[leftmost + 2]).toBeCloseTo(20, 0);
});

test('a picture on a model survives cutting, drilling, rounding, twisting, mirroring and joining, and does not color cut faces', async () => {
  const blob = Uint8Array.of(0, 0, 255, 255);
  const top = { at: [0, 0, 40], normal: [0, 0, 1], up: [0, 1, 0] };
  for (const step of [
    { op: 'cut', at: [0, 0, 20], normal: [1, 0, 0], join: 'pegs' },
    { op: 'joint', kind: 'hole', at: [0, -15, 20], normal: [0, -1, 0], dia: 2, depth: 3 },
    { op: 'round', radius: 2 },
    { op: 'deform', kind: 'twist', axis: 'z', amount: 20 },
    { op: 'mirror', axis: 'x' },
    { op: 'join' },
  ] as const) {
    const id = await only(box, { ...box, at: [60, 0, 0] });
    await apply({ op: 'paint_image', id, width: 1, height: 1, size: 10, ...top, blob });
    const ids = (await apply()).parts.map((part) => part.id);
    await apply({ ...step, ...(step.op === 'joint' ? { id } : step.op === 'cut' ? { ids: [id] } : { ids }) });
    const path = file('laid.stl');
    const { colors } = await send('stl', { path, colors: true });
    expect(colors, step.op).toEqual(['#D9402F', '#0000FF']);
    // The picture is a layer 0.8 mm thick.
    expect(measured(file('laid.c1.stl')).volume, step.op).toBeLessThan(90);
  }
});

test("a figure's clothes move with it, and its paint survives a new expression", async () => {
  await send('parts_starter', { starter: 'body_woman' });
  const first = await apply();
  const id = first.parts[0]!.id;
  const apart = (a: Applied) => a.parts.map((p) => +(p.low[0] - a.parts[0]!.low[0]).toFixed(2));
  const steps: [OpName, Record<string, unknown>][] = [
    ['xform', { items: [{ id, matrix: [1, 0, 0, 80, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1] }] }],
    ['align', { ids: [id], axis: 'x', to: 'plate_center' }],
  ];
  for (const [op, fields] of steps) expect(apart(await apply({ op, ...fields })), op).toEqual(apart(first));
  const copied = await apply({ op: 'repeat', ids: [id], kind: 'line', axis: 'x', count: 2 });
  expect(copied.parts).toHaveLength(2 * first.parts.length);

  const blob = new Uint8Array(new Uint16Array(first.parts[0]!.faces).map((_, i) => i % 2).buffer);
  await apply({ op: 'facemat', id, colors: [first.parts[0]!.colors[0], '#00ff00'], blob });
  const laughing = await apply({ op: 'expression', id, face: 'laugh' });
  expect(laughing.parts[0]!.colors).toContain('#00ff00');
});
