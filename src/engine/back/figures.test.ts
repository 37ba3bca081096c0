import { expect, test } from 'vitest';
import { openScene } from '../fixtures/scene.js';

const first = await openScene();
const second = await openScene();

test.each(['body_grandpa', 'animal_dragon', 'part_hand', 'clay_egg'])(
  'the starter %s stands on the plate, closed',
  async (starter) => {
    await first.send('parts_starter', { starter });
    const made = await first.printed();
    expect(made.open).toBe(0);
    expect(made.low[2]).toBeCloseTo(0, 1);
    expect(made.volume).toBeGreaterThan(5000);
  },
);

test('poses leave no trace: back in the first one, the figure and its clothes are as before', async () => {
  await first.send('parts_starter', { starter: 'body_hero' });
  const { parts } = await first.apply();
  const id = parts[0]!.id;
  const before = await first.printed();
  for (const pose of parts[0]!.figure!.poses) await first.apply({ op: 'pose', id, pose });
  await first.apply({ op: 'pose', id, pose: 'standing' });
  const after = await first.printed();
  expect(after.volume / before.volume).toBeCloseTo(1, 5);
  after.size.forEach((wide, i) => expect(wide).toBeCloseTo(before.size[i]!, 1));
});

test('a saved figure can be dressed and posed in another engine', async () => {
  await first.send('parts_starter', { starter: 'body_child' });
  const [figure] = (await first.apply()).parts;
  const path = first.file('figure.blend');
  await first.send('blend', { path });

  const { send, apply, printed } = second;
  await send('open', { path });
  const id = figure!.id;
  const worn = await apply({ op: 'part', part: 'top_hat', params: {}, on: id });
  expect(worn.parts.at(-1)).toMatchObject({ kind: 'worn', on: id });
  const horned = await apply({ op: 'part', part: 'horn_unicorn', params: {}, on: id });
  expect(horned.parts.map((p) => p.name)).toEqual(expect.arrayContaining(['Top hat', 'Unicorn horn']));
  const sword = await apply({ op: 'part', part: 'katana', params: {}, on: id });
  // A hanging arm would point it at the floor.
  expect(sword.parts[0]!.figure!.pose).toBe('hold');
  expect((await printed()).open).toBe(0);
});

test('high heels lift the heels of whoever wears them, and flat shoes put them down again', async () => {
  await first.send('parts_starter', { starter: 'body_woman' });
  const id = (await first.apply()).parts[0]!.id;
  const tall = async (part: string) => {
    await first.apply({ op: 'part', part, params: {}, on: id });
    const { size, open } = await first.printed();
    expect(open).toBe(0);
    return size[2]!;
  };
  const flat = await tall('sneakers');
  expect(await tall('heels')).toBeGreaterThan(flat + 2);
  expect(await tall('sneakers')).toBeCloseTo(flat, 1);
});
