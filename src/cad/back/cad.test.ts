import { existsSync, readdirSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openModel } from '../../editor/fixtures/open_model.js';
import type { Drawing, JointCheck } from '../core/channels.js';
import { register } from './cad.js';

const model = await openModel([
  { op: 'cad_new', kind: 'hinge', values: {} },
  { op: 'add', shape: 'box', size: [40, 30, 20] },
]);
const { ctx, base, call, dir, shown } = model;
register(ctx);
const [hinge, box] = model.parts;

test('a drawing of the model as it is shown is saved in its folder, and never overwrites another', async () => {
  const bigger = { op: 'rename', id: box.id, name: 'Spacer block' };
  const first = await call<Drawing>('cad:drawing', 'open', base, [bigger], {
    title: 'Shelf bracket / final',
    sheet: 'A3',
  });
  expect(first).toMatchObject({ ok: true, name: 'Shelf bracket final drawing.pdf' });
  expect(first.list.map(({ name }) => name)).toContain('Spacer block');
  expect(readFileSync(join(dir, first.name)).toString('latin1', 0, 5)).toBe('%PDF-');
  const second = await call<Drawing>('cad:drawing', 'open', base, [], { title: 'Shelf bracket / final' });
  expect(second.name).toBe('Shelf bracket final drawing (2).pdf');

  expect(await call('cad:open', first.token)).toEqual({ ok: true });
  expect(shown).toEqual([`open ${join(dir, first.name)}`]);
  rmSync(join(dir, first.name));
  for (const token of [first.token, 'f'.repeat(24), join(dir, second.name)])
    expect(await call('cad:show', token)).toEqual({ ok: false, error: 'That drawing is no longer there.' });
  // The part was only renamed for the drawing.
  const { parts } = await model.session.apply(base, []);
  expect(parts.map(({ name }) => name)).not.toContain('Spacer block');
});

test("a hinge moves freely, but sticks if it is made much smaller, and a box isn't a joint", async () => {
  expect(await call<JointCheck>('cad:check', 'open', base, [], hinge.id)).toMatchObject({
    ok: true,
    free: true,
    safe: true,
    at: 180,
  });
  const smaller = [0.4, 0, 0, 0, 0, 0.4, 0, 0, 0, 0, 0.4, 0, 0, 0, 0, 1];
  const shrunk = [{ op: 'xform', items: [{ id: hinge.id, matrix: smaller }] }];
  expect(await call<JointCheck>('cad:check', 'open', base, shrunk, hinge.id)).toMatchObject({
    free: false,
    safe: false,
    text: expect.stringContaining('0.16 mm of play'),
  });
  const { error } = await call('cad:check', 'open', base, [], box.id);
  expect(error).toBe('Pick a hinge, a ball joint, a clip or a bolt first.');
});

test.each([
  ['The editor was closed. Open it again.', ['x'.repeat(81), base, []]],
  ["That step isn't available anymore.", ['open', 1.5, []]],
  ["That step isn't available anymore.", ['open', 99, []]],
  ['Bad request.', ['open', base, {}]],
  ['Unknown change.', ['open', base, [{ op: 'add', path: '/etc/passwd' }]]],
])('%s', async (error, args) => {
  const before = readdirSync(dir);
  expect(await call('cad:drawing', ...args, {})).toEqual({ ok: false, error });
  expect(readdirSync(dir)).toEqual(before);
});

test("a model's folder that the owner has renamed isn't created again for a drawing", async () => {
  renameSync(dir, `${dir} for Ann`);
  expect(await call('cad:drawing', 'open', base, [], {})).toEqual({
    ok: false,
    error: "The model's folder isn't where it was. Give it its old name and place again, then try again.",
  });
  expect(existsSync(dir)).toBe(false);
  renameSync(`${dir} for Ann`, dir);
});
