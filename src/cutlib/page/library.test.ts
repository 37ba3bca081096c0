import { beforeEach, expect, test, vi } from 'vitest';
import { fakeBack } from '../../office/page/testing/fake_back.js';
import type { CutTemplate } from '../core/catalog.js';

const template = (id: string, name: string): CutTemplate => ({
  id,
  name,
  cat: 'christmas',
  tags: [],
  use: 'paper',
  pieces: 1,
  size: 100,
  min: 40,
  max: 400,
  note: '',
  fields: [{ key: 'name', label: 'Name', type: 'text', def: 'Ava', max: 6, optional: false, hint: '' }],
});
const templates = [template('star', 'Star'), template('bell', 'Bell')];
const files = { dir: '', title: '', sizeText: '100 × 50 mm', warnings: [], dpi: 300 };

/** Calls that the test answers later, with `give`. */
const waiting: { args: unknown[]; give: (answer: object) => void }[] = [];
const later = (...args: unknown[]) => new Promise((give) => waiting.push({ args, give }));
const thumbs = vi.fn<(ids: string[]) => object>(() => ({ ok: true, items: [] }));
fakeBack({
  'z48:cutlib:catalog': () => ({
    ok: true,
    cats: [{ id: 'christmas', label: 'Christmas', count: 2 }],
    fonts: [],
    uses: { paper: 'Cardstock' },
    templates,
    licence: 'Sell things.',
  }),
  'z48:cutlib:thumbs': thumbs,
  'z48:cutlib:preview': later,
  'z48:cutlib:export': later,
});
document.body.innerHTML = '<div id="app"></div>';
const { open } = await import('./library.js');
const { Pictures } = await import('./pictures.js');
await open();

const box = document.querySelector<HTMLElement>('#cutlBox')!;
const button = (words: string) =>
  [...box.querySelectorAll('button')].find((one) => one.textContent.includes(words))!;
const type = (id: string, value: string) => {
  const input = box.querySelector<HTMLInputElement>(id)!;
  input.value = value;
  input.dispatchEvent(new Event('input', { bubbles: true }));
  return input;
};
const settled = () => vi.advanceTimersByTimeAsync(0);
const picture = (svg: string) => ({
  ok: true,
  svg,
  dark: false,
  sizeText: svg,
  warnings: [],
  layers: [{ name: 'Top', color: '#ff0000' }],
});

beforeEach(async () => {
  vi.useFakeTimers();
  waiting.length = 0;
  button('All templates')?.click();
  button('Star').click();
  await settled();
});

test('files are shown only with the design that they were made from', async () => {
  button('Make my files').click();
  const made = waiting.at(-1)!;
  button('All templates').click();
  button('Bell').click();
  made.give({ ok: true, ...files, files: [{ path: '/m/star.svg', type: 'svg', label: 'SVG' }] });
  await settled();
  expect(box.textContent).not.toContain('Your files are ready');

  button('All templates').click();
  button('Star').click();
  expect(box.textContent).toContain('Your files are ready');
  type('#cutlF_name', 'Mia');
  expect(box.textContent).not.toContain('Your files are ready');
});

test('a failed export is still reported after the next name was typed', async () => {
  button('Make my files').click();
  const made = waiting.at(-1)!;
  type('#cutlF_name', 'Mia');
  made.give({ ok: false, error: 'Your disk is full.' });
  await settled();
  type('#cutlF_name', 'Mia L');
  expect(box.textContent).toContain("Your last files weren't made. Your disk is full.");
});

test('only the newest preview is shown, and stays if the next one fails', async () => {
  type('#cutlF_name', 'Mia');
  await vi.advanceTimersByTimeAsync(260);
  const [first, second] = waiting;
  expect(second!.args).toEqual(['star', { name: 'Mia' }, 100]);
  second!.give(picture('new'));
  await settled();
  first!.give(picture('old'));
  await settled();
  const src = () => box.querySelector('.stage img')!.getAttribute('src');
  expect(src()).toMatch(/,new$/);

  type('#cutlF_name', 'Mia Li');
  expect(box.textContent).toContain("That's the most letters this one fits (6).");
  await vi.advanceTimersByTimeAsync(260);
  waiting.at(-1)!.give({ ok: false, error: 'Other words.' });
  await settled();
  expect(src()).toMatch(/,new$/);
  expect(box.querySelector('.cut-design .bad')!.textContent).toBe('Other words.');
});

test("a size that is out of range isn't used", async () => {
  type('#cutlSize', '150.5');
  const size = type('#cutlSize', '20');
  expect(box.textContent).toContain('Your files stay at 150.5 mm until then.');
  expect(box.querySelector<HTMLButtonElement>('#cutlMake')!.disabled).toBe(true);
  size.dispatchEvent(new Event('change', { bubbles: true }));
  size.dispatchEvent(new Event('focusout', { bubbles: true }));
  expect(size.value).toBe('150.5');
  expect(box.querySelector<HTMLButtonElement>('#cutlMake')!.disabled).toBe(false);
});

test('small pictures are loaded four at a time, even after a failed request', async () => {
  thumbs.mockReset();
  thumbs.mockReturnValueOnce({ ok: false, error: '' }).mockImplementation((ids) => ({
    ok: true,
    items: ids.map((id) => ({ id, svg: '', dark: true })),
  }));
  const pictures = new Pictures(() => {});
  for (let i = 0; i < 7; i++) pictures.near(`t${i}`, true);
  pictures.near('t5', false);
  await vi.advanceTimersByTimeAsync(100);
  expect(thumbs.mock.calls).toEqual([[['t0', 't1', 't2', 't3']], [['t4', 't6']]]);
  expect(pictures.get('t0')).toBeUndefined();
  expect(pictures.get('t6')).toMatchObject({ dark: true });
});
