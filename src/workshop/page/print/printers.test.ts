import { expect, test, vi } from 'vitest';
import { draw } from '../../../base/page/draw.js';
import type { PrinterView } from '../../../printer/core/channels.js';
import { setPreset } from './preset.js';
import { formOpen, openForm, printerForm } from './printer_form.js';
import { askAllStatuses, choosePrinter, printers, showCamera, stopPrint, testPrinter } from './printers.js';

const call = vi.hoisted(() => {
  const call = vi.fn<(...given: unknown[]) => Promise<object>>(async () => ({ ok: false }));
  vi.stubGlobal('plm', { z48: { on() {}, call } });
  return call;
});

test('printers are still asked for their status after the clock was set back', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  printers.list = [{ id: 'a', kind: 'octoprint' } as PrinterView];
  await askAllStatuses();
  call.mockClear();
  await askAllStatuses();
  expect(call).not.toHaveBeenCalled();
  vi.setSystemTime(Date.now() - 3_600_000);
  await askAllStatuses();
  expect(call).toHaveBeenCalledOnce();
});

test.each([true, false])(
  'the test of one printer doesn’t change the form of the next one (test succeeds: %s)',
  async (ok) => {
    const ruby = { id: 'ruby', kind: 'octoprint', name: 'Ruby', model: 'k1', address: 'ruby' } as PrinterView;
    let end: (answer: object) => void = () => {};
    const tested = new Promise<object>((done) => (end = done));
    call.mockImplementation(async (what) =>
      what === 'z48:printer:test' ? tested : { ok: true, printer: ruby, printers: [ruby], sending: {} },
    );
    openForm(ruby);
    draw(document.body, printerForm());
    document.getElementById('wpSave')!.click();
    await vi.waitFor(() => expect(call).toHaveBeenCalledWith('z48:printer:test', 'ruby'));
    openForm(null);
    end({ ok, error: 'It’s off.' });
    await new Promise((done) => setTimeout(done, 20));
    draw(document.body, printerForm());
    expect(formOpen()).toBe(true);
    expect(document.querySelector('.message.bad')?.textContent).toBe('');
  },
);

test('the model of a second printer is asked for, not taken from the first one', () => {
  const ruby = { id: 'ruby', kind: 'octoprint', model: 'ender3', address: 'ruby' } as PrinterView;
  const modelOf = (saved: PrinterView | null) => {
    openForm(saved);
    draw(document.body, printerForm());
    // The owner may have switched the printer to Klipper.
    document.querySelectorAll<HTMLElement>('[name=printerKind]')[2]!.click();
    draw(document.body, printerForm());
    return document.querySelector<HTMLSelectElement>('#wp-model')!.value;
  };
  setPreset({ printer: 'ender3' });
  printers.list = [];
  expect(modelOf(null)).toBe('ender3');
  printers.list = [ruby];
  expect({ forNew: modelOf(null), forRuby: modelOf(ruby) }).toEqual({ forNew: '', forRuby: 'ender3' });
});

test('an answer names its printer if another one was selected meanwhile', async () => {
  const list = ['Ruby', 'Pearl'].map((name) => ({ id: name, name, model: 'k1' }) as PrinterView);
  call.mockResolvedValue({ ok: true, printers: list, sending: {} });
  printers.list = list;
  choosePrinter('Ruby');
  const tested = testPrinter('Ruby');
  choosePrinter('Pearl');
  await tested;
  expect(printers.news?.text).toBe('Ruby: It answers.');
});

test('a printer can be stopped, tested and looked at while it sends Print watch a picture', async () => {
  const ruby = { id: 'ruby', name: 'Ruby', model: 'k1' } as PrinterView;
  vi.stubGlobal('PLM_CONFIRM', async () => true);
  printers.list = [ruby];
  const busy = { ok: false, error: 'The printer is still answering the last request.', code: 'BUSY' };
  const free = { ok: true, printers: [ruby], sending: {}, mime: 'image/jpeg', data: '/9j' };
  call.mockReset().mockResolvedValue(free).mockResolvedValueOnce(busy);
  await stopPrint(ruby);
  expect(printers.news?.text).toBe('Ruby was told to stop.');
  call.mockResolvedValueOnce(busy);
  expect(await testPrinter('ruby')).toBe(true);
  call.mockResolvedValueOnce(busy);
  await showCamera('ruby');
  expect(printers.picture?.url).toBe('data:image/jpeg;base64,/9j');
});

type Field = (id: string) => HTMLInputElement;
const tick = (field: Field) => field('[type=checkbox]').click();
const OUTSIDE = { address: 'https://192.168.1.50', outside: true, secure: true };
const HOME = { address: 'https://octopi.local', outside: false, secure: true };
test.each<[string, Partial<PrinterView>, (field: Field) => unknown, string]>([
  ['no longer outside home loses its https', OUTSIDE, tick, '192.168.1.50'],
  [
    'no longer outside home but has shown its certificate keeps its https',
    { ...OUTSIDE, trusted: true },
    tick,
    OUTSIDE.address,
  ],
  ['called outside by mistake keeps its https', HOME, (field) => [tick(field), tick(field)], HOME.address],
  [
    'at another address loses its https',
    HOME,
    (field) => {
      field('#wp-address').value = '192.168.1.50';
      field('#wp-address').dispatchEvent(new Event('input'));
    },
    '192.168.1.50',
  ],
])('a printer that is %s', async (_, saved, change, address) => {
  openForm({ id: 'a', kind: 'moonraker', model: 'voron', ...saved } as PrinterView);
  draw(document.body, printerForm());
  change((id) => document.querySelector<HTMLInputElement>(id)!);
  call.mockReset().mockResolvedValue({ ok: false });
  document.getElementById('wpSave')!.click();
  const form = expect.objectContaining({ address, secure: false });
  await vi.waitFor(() => expect(call).toHaveBeenCalledWith('z48:printer:save', form));
});
