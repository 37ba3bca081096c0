import { sysText } from '../../../base/core/system_words.js';
import { PROVIDERS, type ProviderId } from '../../../ai/core/providers.js';
import { fill, h } from '../../../base/page/dom.js';
import { button, field, say } from '../../../base/page/kit/controls.js';
import { numberBox } from '../../../base/page/kit/form.js';
import { MODELS, PROV, rateFor } from '../../core/providers.js';
import { savedKeys } from '../state/keys.js';
import { S } from '../state/office.js';
import { hasKey, mainProvider, newDraft, startOnFreeModel, stash, tabBoxes, type Draft } from './draft.js';
import { keyTestLine, testKey } from './key_test.js';

export let draft: Draft = newDraft(S.settings);
let tab: ProviderId = 'anthropic';
/** Whether the owner has picked a Gemini model since Settings opened. */
let hasPickedModel = false;

export const keyBox = h('input#setKey', { type: 'password', autocomplete: 'off', spellcheck: 'false' });
const keyLabel = h('span');
const help = h('p.hint');
const model = h('input#setModel', { spellcheck: 'false', autocomplete: 'off' });
const models = h('div.set-models', { role: 'group', 'aria-label': 'Models to pick from' });
const keyPage = button('', () => openKeyPage());
const tested = h('p.message', { role: 'status' });
const tabs = h(
  'div.tabs.set-tabs',
  { role: 'tablist', 'aria-label': 'AI providers' },
  PROVIDERS.map((id) =>
    h(
      'button',
      { type: 'button', role: 'tab', 'data-id': id, 'aria-controls': 'setTab', onclick: () => pickTab(id) },
      PROV[id].label,
      h('span.set-tick'),
    ),
  ),
);
const panel = h('div#setTab.set-tab', { role: 'tabpanel' });
export const mainBox = h('select#setMain');

/** The token prices of the open provider tab. They are shown in the "Spending" section. */
export const priceIn = numberBox({ id: 'setPriceIn', decimals: 4 });
export const priceOut = numberBox({ id: 'setPriceOut', decimals: 4 });
export const priceNames = [h('span'), h('span')];

export const providersPart = [
  h('p.hint', 'Add a key for any of these. Each agent can run on a different one: pick it in the Team tab.'),
  tabs,
  fill(
    panel,
    h('label.field', keyLabel, keyBox),
    h(
      'div.row',
      button('Test key', () => test()),
      keyPage,
      tested,
    ),
    help,
    h('div.stack.set-model', field('Model', model), models),
  ),
  field(
    'Main provider',
    mainBox,
    'Agents use this unless you pick a different one for them in the Team tab.',
  ),
];

/** Fills the section from the saved settings. `free` prepares it for a free Gemini key. */
export function openProviders(free: boolean): void {
  draft = newDraft(S.settings);
  hasPickedModel = false;
  if (free) startOnFreeModel(draft);
  mainBox.replaceChildren();
  const main = free ? 'gemini' : S.settings.provider;
  syncProviderFields(main, true);
  renderProvTabs(main);
}

/** Opens a provider's tab. What was typed on the tab before is kept, unless `fresh` is set. */
export function syncProviderFields(id: ProviderId, fresh = false): void {
  if (!fresh) stashTab();
  tab = id;
  panel.ariaLabel = PROV[id].label;
  const { label, co, help: about, free } = PROV[id];
  const boxes = tabBoxes(draft, id);
  keyBox.value = boxes.key;
  keyBox.placeholder = savedKeys[id]
    ? 'Saved and encrypted. Paste a new key to replace it.'
    : `Paste your ${label} key`;
  keyLabel.textContent = `${label} API key (${co})`;
  help.textContent = sysText`${about} It's stored encrypted on this PC and only sent to ${co}.`;
  keyPage.textContent = `Get a ${free ? 'free ' : ''}${label} key`;
  model.value = boxes.model;
  priceIn.value = boxes.in;
  priceOut.value = boxes.out;
  priceNames.forEach(
    (name, i) => (name.textContent = `$ per 1M ${i ? 'output' : 'input'} tokens (${label})`),
  );
  fillModels(id);
  say(tested);
}

export function stashTab(): void {
  stash(draft, tab, { key: keyBox.value, model: model.value, in: priceIn.value, out: priceOut.value });
}

export function renderProvTabs(main = mainBox.value as ProviderId | ''): void {
  for (const one of tabs.querySelectorAll('button')) {
    const id = one.dataset.id as ProviderId;
    const has = hasKey(draft, savedKeys, id);
    one.ariaSelected = String(id === tab);
    one.tabIndex = id === tab ? 0 : -1;
    const tick = one.querySelector('span')!;
    tick.textContent = has ? '✓' : '';
    tick.title = has ? 'Key added' : '';
  }
  const chosen = mainProvider(draft, savedKeys, main || S.settings.provider);
  fill(
    mainBox,
    PROVIDERS.map((id) => {
      const has = hasKey(draft, savedKeys, id);
      return h('option', { value: id, disabled: !has }, PROV[id].label + (has ? '' : ' (no key yet)'));
    }),
  );
  mainBox.value = chosen;
}

export function pickTab(id: ProviderId): void {
  syncProviderFields(id);
  renderProvTabs();
}

export function openKeyPage(): void {
  void plm.app.open(PROV[tab].keyUrl);
}

/** Clears typed keys that aren't saved yet. Called after all saved keys were removed. */
export function forgetTypedKeys(): void {
  draft.key = {};
  syncProviderFields(tab, true);
  renderProvTabs();
}

function fillModels(id: ProviderId): void {
  const noteOf = (name: string) => PROV[id].models[name]?.note;
  fill(
    models,
    MODELS[id].map((name) =>
      h(
        'button.chip',
        {
          type: 'button',
          'aria-pressed': String(name === model.value),
          onclick: () => {
            model.value = name;
            model.dispatchEvent(new Event('input', { bubbles: true }));
          },
        },
        name,
        noteOf(name) && h('span.hint', noteOf(name)),
      ),
    ),
  );
}

function modelChanged(): void {
  hasPickedModel ||= tab === 'gemini';
  const rate = rateFor(model.value.trim());
  if (rate) {
    priceIn.value = rate.in;
    priceOut.value = rate.out;
  }
  for (const chip of models.querySelectorAll('button'))
    chip.ariaPressed = String(chip.firstChild?.textContent === model.value.trim());
}

/** Typed keys that their service has rejected. */
const rejected = new Set<string>();

/**
 * If a typed key was rejected, opens its tab and returns an error message: saving it could replace a key that
 * works. Returns '' if no key was rejected.
 */
export function rejectedKey(): string {
  const id = PROVIDERS.find((one) => rejected.has(draft.key[one] ?? ''));
  if (!id) return '';
  pickTab(id);
  return `This ${PROV[id].label} key was rejected. Paste another one${savedKeys[id] ? ', or clear the box to keep your saved key' : ''}.`;
}

let testing = 0;
async function test(): Promise<void> {
  const mine = ++testing;
  const id = tab;
  const key = keyBox.value.trim();
  say(tested, 'Testing…');
  const answer = await testKey(id, key, model.value.trim() || MODELS[id][0]);
  if (answer.ok) rejected.delete(key);
  else if (key && answer.why === 'rejected') rejected.add(key);
  if (mine === testing && id === tab) say(tested, keyTestLine(id, answer), answer.ok ? 'good' : 'bad');
}

keyBox.addEventListener('input', () => {
  const first =
    tab === 'gemini' && !hasPickedModel && !hasKey(draft, savedKeys, tab) && S.settings.provider !== tab;
  stashTab();
  if (first) {
    startOnFreeModel(draft);
    syncProviderFields(tab, true);
  }
  renderProvTabs();
});
model.addEventListener('input', modelChanged);

tabs.addEventListener('keydown', (event) => {
  const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
  if (!step) return;
  event.preventDefault();
  const to = PROVIDERS[(PROVIDERS.indexOf(tab) + step + PROVIDERS.length) % PROVIDERS.length]!;
  pickTab(to);
  tabs.querySelector<HTMLElement>(`[data-id="${to}"]`)!.focus();
});
