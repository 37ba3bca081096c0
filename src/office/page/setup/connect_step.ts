import { namesOf, PAID, type ProviderId } from '../../../ai/core/providers.js';
import { fill, h, type Child } from '../../../base/page/dom.js';
import { button, say } from '../../../base/page/kit/controls.js';
import { PROV } from '../../core/providers.js';
import { track } from '../frame/notices.js';
import { testKey } from '../settings/key_test.js';
import { savedKeys } from '../state/keys.js';
import { createKeyCheck } from './key_check.js';
import type { Step } from './step.js';

const paths = h(
  'div.setup-paths',
  { role: 'radiogroup', 'aria-label': 'How to connect' },
  path('free', 'Start free with Google Gemini', 'Recommended. A free daily allowance and no card needed.'),
  path(
    'paid',
    `Use ${namesOf(PAID)}`,
    'Pay as you go. This is separate from a ChatGPT Plus or Claude Pro subscription.',
  ),
);
const providers = h(
  'div.choices.setup-providers',
  { role: 'radiogroup', 'aria-label': 'AI provider' },
  PAID.map((id) =>
    h(
      'label.choice',
      h('input', { type: 'radio', name: 'wzProvider', value: id, onchange: () => showProvider() }),
      PROV[id].label,
    ),
  ),
);
const steps = h('ol.setup-how');
const page = button('', () => void plm.app.open(PROV[provider()].keyUrl));
const keyLabel = h('span');
const keyBox = h('input#wzKey', { type: 'password', autocomplete: 'off', spellcheck: 'false' });
const line = h('p.message', { role: 'status' });
/**
 * Tests the same key again, after the owner has bought credit or is online again. Some services show a key only
 * once, so the owner may be unable to paste it a second time.
 */
const again = button('Try again', () => check.typed(keyBox.value), 'small');
const next = button('Next', () => {}, 'primary');

export const check = createKeyCheck({
  test: testKey,
  isSaved: (id) => savedKeys[id] === true,
  show(message, look) {
    say(line, message, look);
    again.hidden = look !== 'bad';
    for (const part of [line, again]) part.scrollIntoView({ block: 'nearest' });
  },
  good: (isGood) => (next.disabled = !isGood),
  count: track,
  wait: (ms, then) => window.setTimeout(then, ms),
  cancel: (timer) => window.clearTimeout(timer),
});

export const connectStep: Step = {
  title: ['Connect your AI ', h('span.tag', 'about 2 minutes')],
  body: h(
    'section.stack',
    h(
      'p.hint',
      'Your agents need a key: a long code that works like a password. You pay the AI company directly, usually a ' +
        'fraction of a cent to a few cents per task, and you set a monthly limit.',
    ),
    paths,
    providers,
    h(
      'div.setup-connect',
      steps,
      h('div.setup-get', page, h('label.field.grow', keyLabel, keyBox)),
      line,
      again,
    ),
  ),
  foot(ways) {
    next.onclick = ways.connected;
    return [
      button('Back', () => ways.go(2)),
      h('button.link.push', { type: 'button', onclick: ways.later }, "I'll do this later"),
      next,
    ];
  },
};

function path(value: string, label: string, about: string): HTMLElement {
  return h(
    'label.choice',
    h('input', { type: 'radio', name: 'wzPath', value, onchange: () => showProvider() }),
    h('span', label, h('small.hint', about)),
  );
}

function choose(group: HTMLElement, value: string): void {
  for (const input of group.querySelectorAll('input')) input.checked = input.value === value;
}

function provider(): ProviderId {
  if (paths.querySelector<HTMLInputElement>(':checked')?.value !== 'paid') return 'gemini';
  return (providers.querySelector<HTMLInputElement>(':checked')?.value as ProviderId | undefined) ?? PAID[0]!;
}

/** Makes `**words**` bold. They are names that the owner has to find on the provider's page. */
function withBold(text: string): Child[] {
  return text.split('**').map((piece, i) => (i % 2 ? h('strong', piece) : piece));
}

/** Resets the step. It starts with the provider that has a saved key, or else with the free one. */
export function openConnectStep(saved?: ProviderId): void {
  const paid = saved && saved !== 'gemini';
  choose(paths, paid ? 'paid' : 'free');
  choose(providers, paid ? saved : PAID[0]!);
  keyBox.value = '';
  check.reset();
}

export function showProvider(): void {
  const id = provider();
  providers.hidden = id === 'gemini';
  if (check.use(id)) keyBox.value = '';
  const { label } = PROV[id];
  fill(
    steps,
    PROV[id].steps.map((step) => h('li', withBold(step))),
  );
  page.textContent = PROV[id].keyPage;
  keyLabel.textContent = `Paste your ${label} key here`;
}

keyBox.addEventListener('input', () => check.typed(keyBox.value));
