import { expect, test, vi } from 'vitest';
import type { OfficeApi } from '../../../office/core/context.js';
import { workshop, type Shown } from '../state.js';
import { choices } from './preset.js';
import { makeFile } from './print_file.js';

// Some modules listen as soon as they are loaded.
vi.hoisted(() => {
  const call = async () => ({ ok: false, error: "It doesn't fit." });
  vi.stubGlobal('plm', { z48: { on() {}, call } });
});

test('a model that failed to be sliced leaves the next one in peace, also when that came into view meanwhile', async () => {
  workshop.office = { atWork: () => () => {} } as unknown as OfficeApi;
  const [bowl, cup] = ['bowl', 'cup'].map((uid) => ({ uid, title: uid }) as unknown as Shown);
  workshop.item = bowl!;
  const made = makeFile(choices.preset, 'Ruby');
  workshop.item = cup!;
  await made;
  expect(choices.trouble).toBe('');
  workshop.item = bowl!;
  expect(choices.trouble).toBe("It doesn't fit.");
});
