import { beforeEach, expect, test, vi } from 'vitest';
import { draw } from '../../base/page/draw.js';
import type { MakerDescriptor } from '../../studio/core/channels.js';
import type { PhotoForm, StudioScreen } from '../../studio/core/photo_hooks.js';

const MAKERS = [
  { id: 'photo_studio', title: 'Product photo studio', local: 'photo', ai: 'cutout', batch: true },
  { id: 'photo_enlarge', title: 'Photo sharpener & enlarger', local: 'photo', ai: 'enlarge' },
  { id: 'photo_relief', title: 'Photo reliefs', enlarge: 1000 },
  { id: 'image_svg', title: 'Image to SVG', local: 'vector' },
].map((maker) => ({ ...maker, group: 'photo', blurb: '', fields: [] }) as MakerDescriptor);

const answers: Record<string, unknown> = {};
/** Whether sync copies this office to the owner's other computers. */
let isShared = false;
let shown: PhotoForm;
const opened: unknown[] = [];

const form = (id: string, more: Partial<PhotoForm> = {}): PhotoForm =>
  (shown = {
    d: MAKERS.find((maker) => maker.id === id)!,
    vals: {},
    pic: null,
    jobId: null,
    result: null,
    err: '',
    info: '',
    ...more,
  });

/** Loads the photo tools into a new page. `avail` says which ones this version has. */
async function addOn(avail: { cutout: boolean; enlarge: boolean }) {
  Object.assign(answers, { avail: { ok: true, ...avail } });
  vi.resetModules();
  await import('./photo_ui.js');
  await PLM_PHOTO!.ready();
  return PLM_PHOTO!;
}

const drawn = (content: Parameters<typeof draw>[1]): HTMLElement => {
  const box = document.createElement('div');
  document.body.replaceChildren(box);
  draw(box, content);
  return box;
};
const press = (label: string) =>
  [...document.querySelectorAll('button')].find((button) => button.textContent === label)!.click();

beforeEach(() => {
  const call = async (channel: string) => answers[channel.split(':')[2]!];
  const studio: StudioScreen = {
    async open(options) {
      opened.push(options);
      form(options.recipe);
    },
    view: () => shown,
    side() {},
    input() {},
    cat: () => MAKERS,
  };
  const sync = { onStatus() {}, status: async () => ({ on: isShared }) };
  Object.assign(globalThis, { plm: { z48: { call }, sync }, PLM_STUDIO_API: studio });
  document.body.innerHTML = '<div id="app"></div>';
  opened.length = 0;
  isShared = false;
});

const plan = {
  ok: true,
  task: 'cutout',
  available: true,
  ready: false,
  mb: 19,
  parts: [{ label: 'Engine', mb: 14 }],
};

test('a photo maker asks once for the download; "Not now" starts nothing', async () => {
  const photo = await addOn({ cutout: true, enlarge: false });
  answers.plan = plan;
  const view = form('photo_studio', { batch: { token: 't', name: 'Mugs', count: 2, more: 0, unusable: 0 } });

  const no = photo.beforeRun(view);
  await expect.poll(() => document.body.textContent).toContain('about 19 MB');
  press('Not now');
  expect(await no).toBe(false);
  expect(view.info).toBe('Nothing was downloaded.');

  const yes = photo.beforeRun(view);
  await expect.poll(() => document.querySelector('#photoAsk')).not.toBeNull();
  press('Download and make it');
  expect(await yes).toEqual({ batchToken: 't', aiDownload: true });

  answers.plan = { ...plan, ready: true };
  expect(await photo.beforeRun(form('photo_studio'))).toEqual({});
  expect(await photo.beforeRun(form('photo_relief'))).toEqual({});
});

test.each([false, true])('the owner reads that photos stay on this PC, unless sync is on: %s', async (on) => {
  isShared = on;
  const photo = await addOn({ cutout: true, enlarge: false });
  answers.plan = plan;
  void photo.beforeRun(form('photo_studio'));
  await expect.poll(() => document.body.textContent).toContain('runs on this PC');
  expect(document.body.textContent.includes('your photos never leave it')).toBe(!on);
});

test('missing tools are marked as coming soon, and other makers run without them', async () => {
  const photo = await addOn({ cutout: true, enlarge: false });
  expect(photo.soon('photo_enlarge')).toBe(true);
  expect(photo.soon('photo_studio')).toBe(false);
  expect(photo.soon('photo_relief')).toBe(false);
  expect(photo.soonMsg('photo_enlarge')).toMatch(/^Coming soon: the photo enlarger/);
  answers.plan = { ...plan, available: false };
  expect(await photo.beforeRun(form('image_svg', { vals: { preclean: true } }))).toEqual({});

  const view = form('image_svg', { vals: { preclean: true } });
  document.body.innerHTML =
    '<div data-k="preclean"><label><input type="checkbox" checked><span>Sharpen it first</span></label></div>';
  photo.afterForm(view);
  await expect.poll(() => view.vals.preclean).toBe(false);
  expect(document.querySelector('input')!.disabled).toBe(true);
  photo.afterForm(view);
  await photo.ready();
  expect(document.body.textContent).toBe('Sharpen it first coming soon');
});

test('a choice that this computer can’t run is disabled, and "auto" is selected instead', async () => {
  const photo = await addOn({ cutout: true, enlarge: true });
  answers.plan = { ...plan, webgpu: false, bestEnlarge: false };
  document.body.innerHTML =
    '<div data-k="model"><select><option value="auto">Standard</option><option value="best" selected>Best</option></select></div>';
  const view = form('photo_enlarge', { vals: { model: 'best' } });
  photo.afterForm(view);
  await expect.poll(() => view.vals.model).toBe('auto');
  expect(document.querySelector('select')!.value).toBe('auto');
  expect(document.querySelector<HTMLOptionElement>('[value=best]')!.text).toBe(
    'Best (needs a graphics card)',
  );
});

test('picking a folder removes the picture from the form', async () => {
  const photo = await addOn({ cutout: true, enlarge: true });
  answers.pick_folder = { ok: true, token: 't', name: 'Mugs <new>', count: 200, more: 50, unusable: 1 };
  const view = form('photo_studio', { pic: { url: 'data:,' } });
  drawn(photo.inputExtra(view));
  press('Do a whole folder');
  await expect.poll(() => view.batch?.token).toBe('t');
  expect(view.pic).toBeNull();
  expect(drawn(photo.inputExtra(view)).textContent).toContain(
    'Folder: Mugs <new>200 photos (the first 200; 50 more are left out): one listing photo and one cut-out each.1 photo is left out: only PNG and JPG up to 40 MB can be used.',
  );
});

test('a small photo can be enlarged first, and the maker then gets its values back', async () => {
  const photo = await addOn({ cutout: true, enlarge: true });
  const pic = { url: 'data:,small' };
  const relief = form('photo_relief', { pic, vals: { depth: 3 }, picSize: { w: 999, h: 500, url: pic.url } });
  expect(drawn(photo.inputExtra(relief)).textContent).toContain('This photo is small (999 × 500 px)');
  press('Enlarge it first');
  await expect.poll(() => shown.back?.recipe).toBe('photo_relief');
  expect(shown.pic).toBe(pic);

  const file = { path: '/m/enlarged-4x.png', label: 'Bigger photo', type: 'png' };
  shown.result = { title: 'Enlarged 4×', files: [file], thumb: 'data:,big' };
  expect(drawn(photo.preview(shown)).querySelectorAll('img')).toHaveLength(2);
  drawn(photo.resultExtra(shown));
  press('Use it in Photo reliefs');
  expect(opened.at(-1)).toEqual({ recipe: 'photo_relief', input: file.path, params: { depth: 3 } });

  const batch = form('photo_studio', {
    pic,
    result: { title: '3 listing photos', files: [], thumb: 'data:,' },
  });
  expect(photo.preview(batch)).toBeNull();
});
