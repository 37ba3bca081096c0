import { expect, test, vi } from 'vitest';
import { provide } from '../actions.js';
import { fakeBack } from '../testing/fake_back.js';

vi.mock('../runner/thumb.js', () => ({ thumbOf: (png: string) => Promise.resolve(`small ${png}`) }));
const lamp = {
  dir: 'x/La\u0301mpara',
  blend: 'x/La\u0301mpara/model_v2.blend',
  glb: 'x/La\u0301mpara/model_v2.glb',
  stl: null,
  preview: null,
};
const back = fakeBack({
  'keys.status': () => ({ gemini: true, grok: true }),
  't3d.found': () => ({
    ok: true,
    models: [{ task: '3D Studio · Archived lamp', at: 5, version: 2, files: lamp }],
  }),
});
const chosen: (string | null)[] = [];
provide({ note: () => {}, chooseAgent: (id) => void chosen.push(id) });
const { neighbours } = await import('../neighbours.js');
const { S } = await import('../state/office.js');
const { isAtWork } = await import('../state/under_way.js');
await import('./ai.js');
await import('./models.js');
await import('./workshop_events.js');

const files = { dir: 'd', blend: 'd/model.blend', glb: 'd/model.glb', stl: null, preview: null };

test('PLM_AI picks a provider with a key, counts its calls and checks the limit', async () => {
  S.settings.provider = 'openai';
  S.settings.rates.anthropic = { in: 2, out: 10 };
  expect(await PLM_AI.pick()).toEqual({ provider: 'gemini', model: S.settings.model.gemini });

  expect(PLM_AI.count({ inTok: 10_000, outTok: 2_000 }, 'anthropic', 'watch')).toBeCloseTo(0.04);
  expect(S.usage).toMatchObject({ inTok: 10_000, outTok: 2_000, agents: {}, watch: { n: 1 } });
  // Print watch passes its own price for a model that has none.
  S.settings.rates.grok = { in: 0, out: 0 };
  await PLM_AI.pays(async () => ({ inTok: 1000, outTok: 80, cost: 0.0028 }), 'grok', 'watch', 0.003);
  expect(S.usage).toMatchObject({ cost: expect.closeTo(0.0428, 5), watch: { n: 2 } });
  S.usage.cost = 0.04;
  expect(PLM_AI.left()).toBeCloseTo(19.96);
  expect(PLM_AI.limit()).toBe('');
  S.usage.cost = 20;
  expect(PLM_AI.limit()).toBe('Your monthly limit of $20 is reached. Raise it in Settings first.');
});

test('the list has the newest 80 models, with safe thumbnails only, and includes models that only exist on disk', async () => {
  const thumb = 'data:image/png;base64,AAAA';
  S.inbox = Array.from({ length: 120 }, (_, i) => {
    const model = i === 0 ? { ...files, glb: '' } : files;
    return { uid: `m${i}`, id: '04', task: 't', files: [], text: '', at: 0, kind: '3d', model, thumb };
  });
  const more = PLM_MODELS.lookedThrough();
  const { listed, left } = PLM_MODELS.list(80, () => {});
  expect([listed.length, left]).toEqual([80, 39]);
  expect(listed[0]).toMatchObject({ uid: 'm1', version: 1, name: S.team['04']!.name, thumb: undefined });

  await more;
  const [newest, next] = PLM_MODELS.list(80, () => {}).listed;
  expect([newest, next]).toMatchObject([{ task: 'Archived lamp', version: 2 }, { uid: 'm1' }]);
  const view = vi.fn(async () => ({ ok: true as const }));
  neighbours.workshop = { view };
  expect(await PLM_MODELS.open(newest!.uid)).toEqual({ ok: true });
  expect(view.mock.lastCall).toMatchObject([{ task: 'Archived lamp', by: 'you', model: lamp }]);
  // Opening it has put it into the Inbox, where photos, phones and the Studio look for models.
  expect(S.inbox[0]).toMatchObject({ by: 'you', model: lamp });
  // After a restart, the path has "á" as one character. It is still the same model.
  S.inbox[0]!.model = { ...lamp, glb: lamp.glb.normalize('NFC') };
  expect(PLM_MODELS.list(80, () => {}).left).toBe(40);
});

test('a new model joins the Inbox with its first save, and a discarded one never does', async () => {
  S.inbox = [];
  const uid = await PLM_MODELS.add({ task: 'Empty', files, draft: true });
  const dropped = await PLM_MODELS.add({ files: { ...files, blend: 'other' }, draft: true });
  expect(S.inbox).toEqual([]);
  PLM_MODELS.dropDraft(dropped);
  expect(back.asked('parts.dropDraft')).toEqual([['other']]);

  const saved = { ...files, blend: 'd/model_v2.blend' };
  const detail = {
    oldBlend: files.blend,
    files: saved,
    version: 2,
    faces: 12,
    size: undefined,
    openEdges: 0,
  };
  window.dispatchEvent(new CustomEvent('plm-model-saved', { detail }));
  await Promise.resolve();
  expect(S.inbox).toHaveLength(1);
  expect(S.inbox[0]).toMatchObject({ uid, by: 'you', version: 2, model: { blend: saved.blend } });
  expect(S.inbox[0]!.draft).toBeUndefined();
  expect(isAtWork()).toBe(true);
  back.emit('t3d.onEditPicture', { blend: saved.blend, file: 'd/preview_v2.png', png: 'picture' });
  await Promise.resolve();
  expect(S.inbox[0]).toMatchObject({ model: { preview: 'd/preview_v2.png' }, thumb: 'small picture' });
  expect(isAtWork()).toBe(false);
  expect(await PLM_MODELS.open('gone')).toEqual({
    ok: false,
    error: 'That model was removed from your inbox.',
  });
});

test("after a change in the Workshop, the agent's text is marked as being about the first version", async () => {
  S.inbox = [];
  await PLM_MODELS.add({ task: 'Sign', text: '60 × 25 × 3 mm. Print it flat.', files });
  const save = async (oldBlend: string, version: number) => {
    const saved = { ...files, blend: `d/model_v${version}.blend` };
    const detail = { oldBlend, files: saved, version };
    window.dispatchEvent(new CustomEvent('plm-model-saved', { detail }));
    await Promise.resolve();
    return saved.blend;
  };
  await save(await save(files.blend, 2), 3);
  expect(S.inbox[0]).toMatchObject({
    text: 'As it was first made: 60 × 25 × 3 mm. Print it flat.',
    version: 3,
  });
});

test('without a 3D designer, the Assign tab opens with no agent chosen', () => {
  expect(PLM_MODELS.designer()).toBeUndefined();
  expect(chosen).toEqual([null]);
});
