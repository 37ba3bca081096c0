import { expect, test, vi } from 'vitest';
import { draw } from '../../../base/page/draw.js';
import type { OfficeApi } from '../../../office/core/context.js';
import { workshop, type ShownModel } from '../state.js';
import type { Editing } from '../editing.js';
import type { PrinterView } from '../../../printer/core/channels.js';
import { choices, ownPrinter } from './preset.js';
import { fileNow, makeFile, stopMaking, type PrintFile } from './print_file.js';
import { printers, sendTo } from './printers.js';
import { sendTab } from './send.js';

// Some modules subscribe to events as soon as they are loaded, so `plm` has to exist before that.
const call = vi.hoisted(() => {
  const call = vi.fn(async (): Promise<object> => ({ ok: false, error: "It doesn't fit." }));
  vi.stubGlobal('plm', { z48: { on() {}, call } });
  return call;
});

test('an error while slicing one model isn’t shown for the next one, even if that came into view meanwhile', async () => {
  workshop.office = { atWork: () => () => {} } as unknown as OfficeApi;
  const [bowl, cup] = ['bowl', 'cup'].map((uid) => ({ uid, title: uid }) as unknown as ShownModel);
  workshop.item = bowl!;
  const made = makeFile(choices.preset, 'Ruby');
  workshop.item = cup!;
  await made;
  expect(choices.trouble).toBe('');
  workshop.item = bowl!;
  expect(choices.trouble).toBe("It doesn't fit.");
});

test('while a model is being sliced, other models show its name', async () => {
  workshop.office = { atWork: () => () => {} } as unknown as OfficeApi;
  printers.list = [{ id: 'ruby', kind: 'octoprint', name: 'Ruby', address: '' } as PrinterView];
  const [bowl, cup] = ['Bowl', 'Cup'].map((task) => ({ uid: task, task }) as ShownModel);
  workshop.item = bowl!;
  const made = makeFile(choices.preset, 'Ruby');
  const nothing = () => {};
  const shown = () => {
    draw(document.body, sendTab(nothing, nothing));
    return document.body.textContent;
  };
  expect(shown()).toContain('Your model is being sliced.');
  workshop.item = cup!;
  expect(shown()).toContain('Bowl is being sliced.');
  await made;
});

test('a print file is marked as older after a change, even once that change is saved', async () => {
  const saved = (blend: string) => {
    Object.assign(workshop, { editing: null, item: { uid: 'bowl', model: { blend } } });
  };
  const edited = (now: object) => {
    workshop.editing = { now, selected: [] } as unknown as Editing;
  };
  const tag = () => fileNow()!.old?.tag;
  saved('1.blend');
  call.mockResolvedValueOnce({ ok: true, needs: [] });
  await makeFile(choices.preset, 'Ruby');
  expect(tag()).toBeUndefined();
  edited({ saved: '1.blend' });
  expect(tag()).toBeUndefined();
  edited({});
  expect(tag()).toBe('Older');
  saved('2.blend');
  expect(tag()).toBe('Older');
});

test('a part in the air is printed only by a click on "Print it anyway"', async () => {
  workshop.office = { atWork: () => () => {}, note() {} } as unknown as OfficeApi;
  const plate = { model: choices.preset.printer, bed: ownPrinter().bed };
  printers.list = [{ id: 'ruby', kind: 'octoprint', name: 'Ruby', address: '', ...plate } as PrinterView];
  Object.assign(workshop, { editing: null, item: { uid: 'knight', model: { blend: 'knight.blend' } } });
  const button = async (unsupported: boolean) => {
    call.mockResolvedValueOnce({ ok: true, needs: [], unsupported });
    await makeFile(choices.preset, 'Ruby');
    draw(document.body, sendTab(vi.fn(), vi.fn()));
    return document.querySelector('#wpSend')?.textContent;
  };
  expect(await button(false)).toBe('Send and print');
  expect(await button(true)).toBe('Print it anyway');
});

test('an owner who went back to the office is told there if slicing or sending has failed', async () => {
  const note = vi.fn();
  workshop.office = { atWork: () => () => {}, note } as unknown as OfficeApi;
  workshop.item = { uid: 'bowl', task: 'Bowl' } as ShownModel;
  document.body.innerHTML = '<div id="workshop" hidden></div>';
  await makeFile(choices.preset, 'Ruby');
  expect(note).toHaveBeenLastCalledWith("Bowl: It doesn't fit.", true);
  await sendTo('ruby', {} as PrintFile, true);
  expect(note).toHaveBeenLastCalledWith("It doesn't fit.", true);
  expect(workshop.news?.bad).toBe(true);
  const again = sendTo('ruby', {} as PrintFile, true);
  expect(workshop.news).toBeNull();
  await again;
});

test('Stop works while the model is still being changed, and doesn’t stop slicing for My shop', async () => {
  let changed = () => {};
  const settings = () => new Promise<void>((done) => (changed = done));
  workshop.editing = { sid: 's', parts: [], chosen: [], now: { snap: 0, ops: [] }, settings } as never;
  call.mockClear();
  const made = makeFile(choices.preset, 'Ruby');
  await stopMaking();
  changed();
  await made;
  expect(call).not.toHaveBeenCalled();
});
