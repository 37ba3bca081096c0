import { attempt } from '../../base/page/attempt.js';
import { $, h } from '../../base/page/dom.js';
import { button, field, say, tick } from '../../base/page/kit/controls.js';
import { numberBox } from '../../base/page/kit/form.js';
import { SITE } from '../../base/core/maker.js';
import type { ResearchStatus } from '../core/channels.js';
import { ABOUT_A_CENT } from '../core/price.js';
import type { Live } from './live.js';

const KEYS_PAGE = 'https://console.perplexity.ai/project/keys';
const GUIDE_PAGE = `${SITE}/guides/live-research`;

export function settingsPart(live: Live) {
  const state = h('p.message', { role: 'status' });
  const on = h('input', { type: 'checkbox', role: 'switch' });
  const key = h('input#rsKey', { type: 'password', autocomplete: 'off', spellcheck: 'false' });
  const testResult = h('p.message', { role: 'status' });
  const useGemini = h('input', { type: 'checkbox' });
  const perTask = h(
    'select',
    [1, 2, 3].map((n) => h('option', { value: n }, n)),
  );
  const perDay = numberBox({ min: 1, max: 200, decimals: 0 });

  $('#rsSet').append(
    h('legend', 'Live Research'),
    h(
      'p.hint',
      'Your agents can look things up on the web before they answer, and show their ',
      h('strong', 'Sources'),
      `. It uses your own research key (Perplexity), ${ABOUT_A_CENT} per lookup, paid from your prepaid credit there. Only the research question and what your business sells, and where, are sent, never your files or keys. Most names and addresses of people are taken out first, but some can slip through. `,
      h('button.link', { type: 'button', onclick: () => openPage(GUIDE_PAGE) }, 'How do I get a key?'),
    ),
    state,
    tick(on, 'Turn on Live Research', null, 'switch'),
    field('Research key (Perplexity)', key),
    h(
      'div.row',
      button('Test', () => void test()),
      button('Get a key', () => openPage(KEYS_PAGE)),
      testResult,
    ),
    tick(
      useGemini,
      "Use my Gemini key when there's no research key (Google Search; Google's own limits and prices apply)",
    ),
    h('div.set-pair', field('Lookups per task', perTask), field('Lookups per day', perDay.field)),
    h(
      'p.hint',
      'Lookups count toward your monthly limit. If a lookup fails, the agent still finishes the task and says so. Turn it on or off for each agent in the Team tab ("Can look things up on the web").',
    ),
  );

  /** The settings as last loaded. Only those that the owner has changed since are saved. */
  let shown = live.status;

  function show(): void {
    const { status } = live;
    shown = status;
    key.placeholder = status.key
      ? 'Saved and encrypted. Paste a new key to replace it.'
      : 'Paste your research key';
    on.checked = status.on;
    useGemini.checked = status.useGemini;
    perTask.value = String(status.perTask);
    perDay.value = status.perDay;
    say(testResult);
    say(state, stateLine(status));
  }

  async function test(): Promise<void> {
    say(testResult, 'Testing…');
    const answer = await plm.keys
      .test('perplexity', key.value.trim())
      .catch(() => ({ ok: false as const, error: "Pelmora couldn't test the key. Try again." }));
    if (!answer.ok) return say(testResult, answer.error, 'bad');
    // The owner has just turned Live Research off, so it stays off.
    if (shown.on && !on.checked) return say(testResult, 'Key works.', 'good');
    on.checked = true;
    say(testResult, 'Key works. Click Save to turn Live Research on.', 'good');
  }

  /** Resolves when the section shows the saved settings. */
  let opened = Promise.resolve();

  return {
    settingsOpen(): Promise<void> {
      // Cleared before the settings are loaded, because the owner may paste a key meanwhile.
      key.value = '';
      opened = live.refresh().then(show);
      return opened;
    },

    /**
     * Saves the section. Returns why that failed, or an empty string. A first key, or allowing the Gemini key, also
     * turns Live Research on, as most owners expect.
     */
    async settingsSave(): Promise<string> {
      await opened;
      const before = shown;
      const typed = key.value.trim();
      const failed = typed && (await saveKey(typed));
      if (failed) return failed;
      const chosen = {
        on: on.checked || (typed !== '' && !before.key) || (useGemini.checked && !before.useGemini),
        useGemini: useGemini.checked,
        perTask: Number(perTask.value),
        perDay: perDay.value ?? before.perDay,
      };
      // Saves only what the owner changed. If another program had locked the file, the section shows the default
      // settings, and these must not replace the saved ones.
      const error = await live.change(
        Object.fromEntries(
          Object.entries(chosen).filter(([name, value]) => value !== before[name as keyof typeof chosen]),
        ),
      );
      // Settings may stay open because another section couldn't be saved. Then this section is saved again later.
      if (!error) {
        key.value = '';
        show();
      }
      return error;
    },
  };
}

function stateLine({ on, via, usedToday, perDay }: ResearchStatus): string {
  if (!on)
    return 'Off. Agents work from what they already know, and those that may search the web with their own AI still do.';
  if (!via)
    return "On, but there's no research key yet. Paste one below (or check the Gemini option if you have a Gemini key).";
  return `On${via === 'gemini' ? ', using your Gemini key (Google Search)' : ''}. ${usedToday} of ${perDay} lookups used today.`;
}

const NOT_SAVED = "Pelmora couldn't save the research key securely. Try again.";

async function saveKey(key: string): Promise<string> {
  const answer = await attempt(plm.keys.set('perplexity', key), NOT_SAVED);
  if (answer === true || answer.ok) return '';
  return answer.error || NOT_SAVED;
}

function openPage(url: string): void {
  void plm.app.open(url);
}
