import { beforeEach, expect, test, vi } from 'vitest';
import { draw } from '../../base/page/draw.js';
import type { OfficeApi } from '../../office/core/context.js';
import type { InboxItem } from '../../office/core/state.js';
import { defaultSettings } from '../../office/core/defaults.js';
import type { Work } from '../../office/core/work.js';
import type { MakerDescriptor, StudioResult } from '../core/channels.js';
import tools from '../core/makers/tools.js';
import { fieldsOf, stuShowIf } from './fields.js';
import { stuInputHtml } from './inputs.js';
import { stuGo } from './make.js';
import { own } from './own.js';
import { resultOf, stuPrintable, type WindowActions } from './result.js';
import { STU } from './state.js';
import { isOlder, newView, NOT_ALL, renewed, viewAgain } from './view.js';

const model = (uid: string, stl: string | null = `/${uid}/model_v2.stl`) =>
  ({
    uid,
    kind: '3d',
    task: `3D Studio · ${uid}`,
    model: { blend: `/${uid}/model_v2.blend`, stl },
  }) as InboxItem;
const maker = (more: Partial<MakerDescriptor> = {}): MakerDescriptor => ({
  id: 'qr_plaque',
  group: 'print',
  title: 'QR <codes>',
  blurb: '',
  fields: [{ key: 'password', label: '', type: 'text', default: 'secret' }],
  ...more,
});
const spent = { cost: 0.5, inTok: 10, outTok: 2, credits: 0 };
const good = {
  ok: true,
  jobId: 'j',
  kind: 'files',
  title: 'A plaque',
  summary: 'Nice',
  files: [{ path: '/d/a.png', label: 'A', type: 'png' }],
  preview: null,
  model: null,
  stats: {},
  dir: '/d',
  input: '/d/input.png',
  ...spent,
} satisfies StudioResult;

const run = vi.fn<(request: unknown) => Promise<StudioResult>>();
let office: Record<'countSpend' | 'arrive' | 'note' | 'overBudget' | 'mayBill', ReturnType<typeof vi.fn>>;
const working: Work[] = [];
const atWork = (work: Work) => {
  working.push(work);
  return () => void working.splice(working.indexOf(work), 1);
};
const arrivals = () => office.arrive.mock.calls.map(([item]) => item as InboxItem);

beforeEach(() => {
  run.mockReset().mockResolvedValue(good);
  office = {
    countSpend: vi.fn(),
    arrive: vi.fn(),
    note: vi.fn(),
    overBudget: vi.fn(() => ''),
    mayBill: vi.fn(() => () => {}),
  };
  const S = {
    settings: defaultSettings(),
    stats: { delivered: 0 },
    inbox: [model('dragon'), model('open', null)],
  };
  const A = {};
  own.office = {
    ...office,
    S,
    A,
    atWork,
    designerId: () => '04',
    budgetLeft: () => 20,
    changed() {},
    track() {},
  } as unknown as OfficeApi;
  Object.assign(globalThis, { plm: { studio: { run } }, PLM_MODELS: { all: () => S.inbox } });
});

const start = async (d: MakerDescriptor, showing = true, options = {}) => {
  const view = newView(d, options);
  await stuGo(
    view,
    () => showing || STU.jobs.size === 0,
    () => {},
  );
  return view;
};

test('a double click asks only once whether to download the photo AI', async () => {
  const beforeRun = vi.fn(() => Promise.resolve(false));
  vi.stubGlobal('PLM_PHOTO', { soon: () => false, beforeRun });
  const view = newView(maker(), {});
  const go = () =>
    stuGo(
      view,
      () => true,
      () => {},
    );
  await Promise.all([go(), go()]);
  expect(beforeRun).toHaveBeenCalledOnce();
  await go();
  expect(beforeRun).toHaveBeenCalledTimes(2);
  vi.unstubAllGlobals();
});

test('a new figure cannot spend money that is reserved for other work', async () => {
  office.overBudget.mockImplementation((_id, dollars = 0) => (dollars > 0.5 ? 'Limit reached.' : ''));
  await start(maker({ pre: 'meshy' }));
  await start(maker());
  expect(run.mock.calls).toMatchObject([[{ left: 0 }], [{ left: 20 }]]);
});

test('a result goes to the Inbox with its cost and the values to make another, but without the password', async () => {
  const view = await start(maker());
  expect(office.countSpend).toHaveBeenCalledWith('04', 0.5, 10, 2);
  expect(arrivals()).toMatchObject([
    {
      task: '3D Studio · A plaque',
      kind: 'studio',
      out: { preview: '/d/a.png' },
      studio: { recipe: 'qr_plaque', params: {}, input: '/d/input.png' },
    },
  ]);
  expect(arrivals()[0]!.studio!.params).toEqual({});
  expect(view.result?.title).toBe('A plaque');
  expect(own.office.S.stats.delivered).toBe(1);
  expect(STU.jobs.size).toBe(0);
});

test('the expected price of a figure is noted until Meshy reports the real one', async () => {
  const billed = vi.fn();
  office.mayBill.mockReturnValue(billed);
  run.mockImplementation(async () => {
    expect(billed).not.toHaveBeenCalled();
    expect(office.mayBill).toHaveBeenCalledWith('04', 0.6, working[0]!.id);
    return good;
  });
  await start({ ...maker(), pre: 'meshy' });
  expect(billed).toHaveBeenCalledOnce();
});

test('a failure counts its cost, and goes to the Inbox only if its form is closed and the owner did not stop it', async () => {
  run.mockResolvedValue({ ok: false, error: 'No walls.', needKey: 'anthropic', ...spent });
  expect(await start(maker())).toMatchObject({ err: 'No walls.', needKey: 'anthropic' });
  expect(office.countSpend).toHaveBeenCalledWith('04', 0.5, 10, 2);
  expect(office.arrive).not.toHaveBeenCalled();

  const view = newView(maker(), {});
  let showing = true;
  run.mockImplementation(async () => {
    showing = false;
    return { ok: false, error: 'No walls.' };
  });
  await stuGo(
    view,
    () => showing,
    () => {},
  );
  expect(arrivals()).toMatchObject([{ error: true, text: 'No walls.' }]);
  expect(office.note).toHaveBeenCalledWith('3D Studio: No walls.', true);

  run.mockResolvedValue({ ok: false, stopped: true, error: 'Stopped.' });
  expect(await start(maker())).toMatchObject({ err: '', info: 'Stopped. Nothing was made.' });
  run.mockResolvedValue({ ok: false, stopped: true, kept: true });
  expect(await start(maker())).toMatchObject({ info: expect.stringContaining('is paid for and kept') });
  expect(office.arrive).toHaveBeenCalledTimes(1);
});

test('a failure that is tried again stays in the Inbox until the next result replaces it', async () => {
  const left = () => own.office.S.inbox.map(({ uid }) => uid);
  run.mockResolvedValueOnce({ ok: false, stopped: true });
  await start(maker(), true, { failure: 'open' });
  expect(left()).toEqual(['dragon', 'open']);
  await start(maker(), true, { failure: 'open' });
  expect(left()).toEqual(['dragon']);
});

test('a model that is only in the Models folder is picked again, even right after the start', async () => {
  const found: InboxItem[] = [];
  const lookedThrough = async () => void found.push(model('dragon'));
  vi.stubGlobal('PLM_MODELS', { all: () => found, lookedThrough });
  const view = await viewAgain(maker({ needs: 'model' }), { model: '/dragon/model.blend' });
  expect(view.model).toBe('dragon');
});

test('says what is missing before anything is sent', async () => {
  const why = async (more: Partial<MakerDescriptor>, options = {}) =>
    (await start(maker(more), true, options)).err;
  expect(await why({ needs: 'image' })).toBe('Pick a picture first.');
  const fields = [{ key: 'from', label: '', type: 'text', default: 'words' }] as const;
  const words = await why({ needs: 'image', imageFor: { from: ['picture'] }, fields });
  expect([words, run.mock.calls.length]).toEqual(['', 1]);
  run.mockClear();
  expect(await why({ needs: 'model' })).toBe('Pick one of your models first.');
  expect(await why({ needs: 'models' }, { modelUid: 'open' })).toBe(
    'Pick at least one of your models first.',
  );
  office.overBudget.mockReturnValue('Monthly limit reached.');
  expect(await why({ pre: 'meshy' })).toBe('Monthly limit reached.');
  const building = { state: 'working', job: { kind: 'model' } };
  Object.assign(own.office.A, { a: building, b: building });
  expect(await why({})).toContain('Two 3D jobs are already running');
  expect(run).not.toHaveBeenCalled();
});

test('sends the newest files of the picked models, and counts as running until the result is in the Inbox', async () => {
  let row = '';
  run.mockImplementation(async () => {
    row = working[0]!.task();
    return good;
  });
  office.arrive.mockImplementation(() => expect(working).toEqual([]));
  const models = [{ stl: '/dragon/model.stl', count: 3 }, { stl: '/gone/model.stl' }];
  expect(newView(maker({ needs: 'models' }), { models }).info).toBe(NOT_ALL);
  await start(maker({ needs: 'models' }), true, { models });
  expect(run.mock.calls[0]![0]).toMatchObject({
    models: [{ stl: '/dragon/model_v2.stl', name: 'dragon', count: 3 }],
  });
  expect(row).toBe('QR <codes> · Starting…');
  expect(office.arrive).toHaveBeenCalledOnce();
});

test('a plate is outdated if one of its pieces was changed in the 3D Workshop since', async () => {
  const view = await start(maker({ needs: 'models' }), true, { modelUid: 'dragon' });
  expect(isOlder(view)).toBe(false);
  own.office.S.inbox[0]!.model!.blend = '/dragon/model_v3.blend';
  expect(isOlder(view)).toBe(true);
});

test('says so if a picked model was removed from the Inbox', async () => {
  own.office.S.inbox.push(model('owl'));
  const view = newView(maker({ needs: 'models' }), { modelUid: 'dragon' });
  view.models.set('owl', 1);
  own.office.S.inbox.pop();
  const go = () =>
    stuGo(
      view,
      () => true,
      () => {},
    );
  await go();
  expect([view.err, run.mock.calls.length]).toEqual([NOT_ALL, 0]);
  await go();
  expect(run).toHaveBeenCalledOnce();
});

test('a field is visible while all its conditions are met, and a slicer gets the best format first', () => {
  const field = { key: 'a', label: '', type: 'text', show: { kind: ['x', 'y'], split: true } } as const;
  const shown = (kind: string, split?: boolean) =>
    stuShowIf(field, { kind, ...(split !== undefined && { split }) });
  expect([shown('y', true), shown('z', true), shown('x', false), shown('x')]).toEqual([
    true,
    false,
    false,
    false,
  ]);

  const paths = ['/a.stl', '/b.3mf', '/c.png', '/A.obj'];
  const files = paths.map((path) => ({ path, label: '', type: '' }));
  expect(stuPrintable({ files, model: undefined })).toEqual(['/b.3mf', '/a.stl', '/A.obj']);
});

test.each([
  ['Open in my slicer', ['/sign.3mf', '/filaments.png']],
  ['Show files', ['/logo.mp4', '/poster.png', '/logo.stl']],
])('the likely next step is "%s" for %j', async (likely, paths) => {
  vi.stubGlobal('PLM_SLICER', {});
  run.mockResolvedValue({ ...good, files: paths.map((path) => ({ path, label: '', type: '' })) });
  const place = document.createElement('div');
  const view = await start(maker());
  const amber = () => {
    draw(place, resultOf(view, {} as WindowActions));
    return [...place.querySelectorAll('button.primary')].map(({ textContent }) => textContent);
  };
  expect(amber()).toEqual([likely]);
  expect(place.textContent).toContain('Open in my slicer');
  // The owner has already typed the next name, but the slicer would print the old one.
  view.vals.password = 'another';
  expect(amber()).toEqual([]);
  view.vals.password = 'secret';
  expect(amber()).toEqual([likely]);
  // The owner picked this picture while the last result was being made.
  view.pic = { url: '', name: 'next.png', mime: 'image/png', data: '' };
  expect(amber()).toEqual([]);
  Object.assign(view, { pic: null, batch: { token: 'next folder' } });
  expect(amber()).toEqual([]);
});

test('the slicer gets the latest version of a model that was changed in the 3D Workshop', async () => {
  const openModel = vi.fn(() => Promise.resolve({ ok: true }));
  vi.stubGlobal('PLM_SLICER', { openModel });
  const made = { ...model('sign').model!, stl: '/sign/model.stl', faces: 12, size: null, openEdges: 0 };
  run.mockResolvedValue({ ...good, kind: 'model', files: [], model: made });
  const view = await start(maker());
  const saved = { ...arrivals()[0]!, model: { ...made, stl: '/sign/model_v2.stl' } };
  own.office.S.inbox.push(saved);
  const place = document.createElement('div');
  draw(place, resultOf(view, { changed() {} } as WindowActions));
  place.querySelector<HTMLElement>('button.primary')!.click();
  expect(openModel).toHaveBeenCalledWith(saved.model, good.title);
});

test.each([
  ['labour_rate', '17.50', 17.5],
  ['resin_layer', '0.025', 0.025],
  ['quantity', '2.6', 3],
])('%s typed as %s is %d', (key, typed, meant) => {
  const price = tools.find(({ id }) => id === 'print_cost')!;
  const view = newView(price, { params: { material: 'Resin' } });
  const place = document.createElement('div');
  draw(
    place,
    fieldsOf(view, [], () => {}),
  );
  const box = place.querySelector<HTMLInputElement>(`#stuF_${key}`)!;
  box.value = typed;
  box.dispatchEvent(new Event('change', { bubbles: true }));
  expect(view.vals[key]).toBe(meant);
});

test('an open form changes to the printer that was picked meanwhile, and keeps its other values', () => {
  const split = (bed: string) =>
    maker({
      fields: [
        { key: 'bed', label: '', type: 'select', default: bed },
        { key: 'pieces', label: '', type: 'number', default: 2 },
      ],
    });
  const left = newView(split('mini'), { params: { pieces: 5 } });
  expect(renewed(left, split('ender3')).vals).toEqual({ bed: 'ender3', pieces: 5 });
  const other = newView(split('mini'), { params: { bed: 'voron' } });
  expect(renewed(other, split('ender3')).vals.bed).toBe('voron');
});

test('says which one of several dropped pictures is used', async () => {
  const view = newView(maker({ needs: 'image', accept: 'image' }), {});
  const at = document.createElement('div');
  draw(
    at,
    stuInputHtml(view, () => {}),
  );
  const png = Uint8Array.from([
    0x89, 0x50, 0x4e, 0x47, 0, 0, 0, 0, 0, 0, 0, 13, 73, 72, 68, 82, 0, 0, 0, 9, 0, 0, 0, 9,
  ]);
  const files = ['mug.png', 'bowl.png'].map((name) => new File([png], name, { type: 'image/png' }));
  const drop = Object.assign(new Event('drop'), { dataTransfer: { files } });
  at.querySelector('label')!.dispatchEvent(drop);
  await expect.poll(() => view.info).toBe('One picture at a time: this one is mug.png.');
  expect(view.pic?.name).toBe('mug.png');
});

test('a form that makes an old plate again shows its pieces, however many newer models there are', () => {
  const all = Array.from({ length: 99 }, (_, i) => model(`m${i}`));
  vi.stubGlobal('PLM_MODELS', { all: () => all });
  const view = newView(maker({ needs: 'models' }), { models: [{ stl: '/m98/model.stl' }] });
  const at = document.createElement('div');
  draw(
    at,
    stuInputHtml(view, () => {}),
  );
  expect([...at.querySelectorAll('input:checked')].map((one) => one.getAttribute('value'))).toEqual(['m98']);
});
