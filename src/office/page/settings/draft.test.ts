import { expect, test } from 'vitest';
import { defaultSettings } from '../../core/defaults.js';
import { GEM_LITE } from '../../core/gemini.js';
import { MODELS, rateFor } from '../../core/providers.js';
import { mainProvider, missingKey, newDraft, startOnFreeModel, stash, tabBoxes } from './draft.js';

const boxes = { key: ' sk-claude ', model: '', in: 3, out: null };

test('a provider tab keeps what was typed, without changing the saved settings', () => {
  const settings = defaultSettings();
  const draft = newDraft(settings);
  stash(draft, 'anthropic', boxes);
  stash(draft, 'gemini', { key: 'g', model: 'my-model', in: 1, out: 2 });
  expect(tabBoxes(draft, 'anthropic')).toEqual({
    key: 'sk-claude',
    model: MODELS.anthropic[0],
    in: 3,
    out: 0,
  });
  expect(tabBoxes(draft, 'gemini').model).toBe('my-model');
  expect(settings).toEqual(defaultSettings());
});

test('a provider can be the main one only while its key is typed or saved', () => {
  const draft = newDraft(defaultSettings());
  expect(missingKey(draft, {}, 'anthropic')?.box).toBe('key');
  draft.key.grok = 'xai';
  expect(mainProvider(draft, {}, 'anthropic')).toBe('grok');
  expect(missingKey(draft, {}, 'anthropic')).toEqual({
    error: "Your main provider is Claude, but there's no Claude key. Add one or pick another main provider.",
    box: 'main',
  });
  expect(missingKey(draft, {}, 'grok')).toBeNull();
  draft.key.grok = '';
  expect(mainProvider(draft, { gemini: true }, 'grok')).toBe('gemini');
});

test('a free key changes the model only if it is a former default', () => {
  const draft = newDraft(defaultSettings());
  startOnFreeModel(draft);
  expect([draft.model.gemini, draft.rates.gemini]).toEqual([GEM_LITE, rateFor(GEM_LITE)]);
  draft.model.gemini = 'gemini-3.1-pro-preview';
  startOnFreeModel(draft);
  expect(draft.model.gemini).toBe('gemini-3.1-pro-preview');
});
