import { MANAGER } from '../../office/core/desks.js';
import { attempt } from '../../base/page/attempt.js';
import { h } from '../../base/page/dom.js';
import { draw, el, type Drawn } from '../../base/page/draw.js';
import { dialog, hide } from '../../base/page/kit/dialog.js';
import { press } from '../../base/page/kit/drawn.js';
import { fieldOf } from '../../base/page/kit/form.js';
import { news } from '../../base/page/kit/news.js';
import { clean } from '../../kwresearch/core/kwrules.js';
import { fmtTime, runsByItself, otherHost, whenText, type SyncView } from '../../office/core/schedule.js';
import { capLeft } from '../core/jobs.js';
import { isTime } from '../core/settings.js';
import { doIt } from './do_it.js';
import { back, type Manager } from './manager.js';
import { SIGNS } from './signs.js';
import { makeSchedules, STILL_BUSY, turnOff, turnOn } from './turning.js';

const POINTS: readonly (readonly [sign: keyof typeof SIGNS, text: string])[] = [
  [
    'plan',
    "Every morning: a short plan in your Inbox (new orders, low stock, what's trending, today's jobs)",
  ],
  [
    'product',
    "One click hands a job to the right teammate: a new product, a listing, a video script, an order's print file",
  ],
  ['check', 'Nothing is posted, listed, sent or bought without you: every step lands in your Inbox to check'],
  ['report', 'Every Monday: a weekly report of sales and profit per item (from My shop)'],
];
const CAPS = [3, 5, 10, 15, 20, 30];
const DEFAULT_TIME = '08:00';

let open: (() => void) | undefined;

export function openBox(m: Manager): void {
  open ??= makeBox(m);
  open();
}

/** Builds the manager's window, and returns a function that opens it. */
function makeBox(m: Manager): () => void {
  const { office } = m;
  const subtitle = h('span.biz-state');
  const box = dialog({
    id: 'bizBox',
    title: 'Business Manager',
    about: subtitle,
    sign: h('img.biz-figure', { src: 'assets/agents/18.png', alt: '' }),
    size: 'wide',
    close: hide,
    body: null,
  });
  const body = box.querySelector('.modal-body')!;
  let message = '';
  let tone: '' | 'good' | 'bad' = '';
  let shop = false;
  const sync: SyncView = { on: false, host: '', settled: false };
  const typed = { time: '', cap: 0, idea: '', product: '' };

  function say(text: string, how: typeof tone = ''): void {
    message = text;
    tone = how;
    show();
  }

  function show(): void {
    const on = m.isOn;
    subtitle.textContent = on
      ? 'On · sits at the Master Office table'
      : m.allowedHere
        ? 'Off'
        : 'For 3D printing shops and online stores';
    subtitle.classList.toggle('on', on);
    box.firstElementChild!.classList.toggle('wide', on);
    draw(
      body,
      el('div.stack', news(message, tone), on ? cards() : m.allowedHere ? introduction() : elsewhere()),
    );
  }

  const elsewhere = (): Drawn =>
    el(
      'p',
      'The Business Manager is made for 3D printing shops and online stores. Change your business type in Settings to use it.',
    );

  const timeField = (): Drawn =>
    fieldOf(
      'Morning plan at',
      el('input', {
        type: 'time',
        value: typed.time,
        oninput: (event: Event) => (typed.time = (event.target as HTMLInputElement).value),
      }),
    );

  const introduction = (): Drawn => [
    el('h3', 'Your AI team runs the busywork so you can focus on printing and selling.'),
    el(
      'ul.biz-promises',
      POINTS.map(([sign, text]) => el('li', SIGNS[sign], el('span', text))),
    ),
    el('div.biz-time', timeField()),
    el(
      'p.hint',
      `Free to turn on. It uses your own AI key: ${m.priceRange} for each plan or job, inside your monthly limit. A plan is skipped if Pelmora is closed that morning.`,
    ),
    press('Turn on Business Manager', startWork, 'primary big block'),
  ];

  function startWork(): void {
    if (!turnOn(m, isTime(typed.time) ? typed.time : DEFAULT_TIME)) return;
    say(
      `The Business Manager joined your team. Your first morning plan comes at ${fmtTime(m.settings.time)}, or make one now.`,
      'good',
    );
  }

  /** Says when the next plan comes. The owner may have changed or deleted its schedule in the Schedule tab. */
  function nextPlanText(): string {
    const plan = m.office.S.schedules.find(({ agent, biz }) => agent === MANAGER && biz === 'plan');
    if (!plan) return 'Comes only when you ask for it. To have it every day again, save its time below.';
    // If the other computer no longer exists, the owner can move the plan to this one in the Schedule tab.
    const elsewhere = otherHost(plan, sync) ? ' from your other computer, as set in your schedule' : '';
    return !runsByItself(plan)
      ? 'Paused in your schedule. Make one now if you like.'
      : `Comes ${whenText(plan)
          .replace(/^Every/, 'every')
          .replace(/^Weekdays/, 'on weekdays')}${elsewhere}. Make one now if you like.`;
  }

  function cards(): Drawn {
    const isWeekly = m.office.S.schedules.some(
      (one) => one.agent === MANAGER && one.biz === 'week' && runsByItself(one),
    );
    return [
      el(
        'section.card.warn.biz-row',
        el('div.grow', el('h3', "Today's plan"), el('p', nextPlanText())),
        press("Make today's plan now", planNow, 'primary big'),
      ),
      el(
        'div.biz-pair',
        maker({
          key: 'idea',
          sign: 'product',
          title: 'New product',
          label: 'Your idea',
          placeholder: 'Like: pumpkin planter for Halloween',
          about: `Picks a Library design, then writes the listing (${m.estimateFor('new_product').text} on your AI key). You then make the print file and photos with one click each.`,
          go: m.prints ? 'Start' : '',
        }),
        maker({
          key: 'product',
          sign: 'film',
          title: 'Video script',
          label: 'Product',
          placeholder: 'Like: articulated dragon keychain',
          about: `A TikTok / Reels script and caption, text only (${m.estimateFor('marketing').text} on your AI key).`,
          go: 'Write it',
        }),
      ),
      el(
        'section.card.biz-row',
        SIGNS.report,
        el(
          'div.grow',
          el('h3', 'Weekly report'),
          el(
            'p.hint',
            shop
              ? `Sales and profit per item from My shop${isWeekly ? ', every Monday' : ''}.`
              : 'Add your orders in Tools › My shop to see profit. Until then the report lists what the Business Manager did.',
          ),
        ),
        press("Make this week's report", () => assign('week', 'Weekly report', 'the weekly report')),
      ),
      settings(),
    ];
  }

  function maker(parts: {
    key: 'idea' | 'product';
    sign: keyof typeof SIGNS;
    title: string;
    label: string;
    placeholder: string;
    about: string;
    /** The button's label. Empty if the job isn't available for this type of business. */
    go: string;
  }): Drawn {
    const { key, sign, title, label, placeholder, about, go } = parts;
    const send = (event: Event) => {
      event.preventDefault();
      (event.currentTarget as Element).querySelector('button')?.click();
    };
    return el(
      'form.card.stack',
      { key, novalidate: true, onsubmit: send },
      el('div.biz-title', SIGNS[sign], el('h3', title)),
      fieldOf(
        label,
        el('input', {
          maxlength: 80,
          placeholder,
          spellcheck: 'true',
          value: typed[key],
          'data-field': key,
          oninput: (event: Event) => (typed[key] = (event.target as HTMLInputElement).value),
        }),
        about,
      ),
      go
        ? el(
            'div.biz-go',
            press(go, () => startJob(key)),
          )
        : el('p.hint', 'For 3D printing shops.'),
    );
  }

  function settings(): Drawn {
    const { cap, left } = capLeft(m.settings);
    const choices = CAPS.includes(cap) ? CAPS : [...CAPS, cap].sort((a, b) => a - b);
    return el(
      'section.card.stack',
      el(
        'div.card-head',
        el('h3.grow', 'Settings'),
        press('Turn off', stopWork, 'quiet'),
        press('Save', saveSettings),
      ),
      el(
        'div.biz-settings',
        timeField(),
        fieldOf(
          'Jobs per day, at most',
          el(
            'select',
            { onchange: (event: Event) => (typed.cap = Number((event.target as HTMLSelectElement).value)) },
            choices.map((n) => el('option', { key: n, value: n, selected: n === typed.cap }, n)),
          ),
        ),
        el(
          'div.biz-left',
          el(
            'div.biz-blocks',
            { 'aria-hidden': 'true' },
            Array.from({ length: cap }, (_, i) => el('i', { class: i < cap - left ? '' : 'free' })),
          ),
          el('p.hint', `${m.capText} (each Do it, print file or photos click is one job).`),
        ),
      ),
    );
  }

  function saveSettings(): void {
    const { time, cap } = typed;
    // The owner may have deleted the plan's schedule on purpose. A change of only the job limit mustn't create it
    // again.
    const isOnlyCap = cap !== m.settings.cap && time === m.settings.time;
    Object.assign(m.settings, { cap, ...(isTime(time) && { time }) });
    typed.time = m.settings.time;
    if (!isOnlyCap) makeSchedules(m);
    // The plans in the Inbox show how many jobs are left.
    m.changed();
    say('Saved.', 'good');
  }

  function stopWork(): void {
    if (turnOff(m))
      say('The Business Manager is off. Its morning plan and weekly report were removed from your schedule.');
    else say(STILL_BUSY, 'bad');
  }

  async function planNow(): Promise<void> {
    await office.refreshKeys().catch(() => {});
    const problem = m.whyNot(MANAGER, 'plan');
    if (problem) say(problem, 'bad');
    else assign('plan', "Make today's plan", "today's plan");
  }

  function assign(biz: string, task: string, words: string): void {
    // The schedule may have just started the same job, because the owner has opened Pelmora in the morning.
    if (m.underWay((_, kind) => kind === biz))
      return leaveTo(`${m.nameOf(MANAGER)} is already on it: ${words}. It lands in your Inbox.`);
    const answer = office.assign(MANAGER, task, [], { biz });
    if (answer === 'gone') return;
    leaveTo(
      answer === 'queued'
        ? `${m.nameOf(MANAGER)} is busy. ${words[0]!.toUpperCase()}${words.slice(1)} is next in the queue.`
        : `${m.nameOf(MANAGER)} is on it: ${words}. It lands in your Inbox.`,
    );
  }

  function leaveTo(news?: string): void {
    box.hidden = true;
    office.showTab('assign');
    if (news) office.note(news);
  }

  async function startJob(key: 'idea' | 'product'): Promise<void> {
    const product = clean(typed[key], 80);
    if (product.length < 3 || !/\p{L}/u.test(product)) {
      say('Type the product in a few words first.', 'bad');
      box.querySelector<HTMLElement>(`[data-field=${key}]`)?.focus();
      return;
    }
    say('');
    const [type, what] =
      key === 'idea' ? (['new_product', 'New product'] as const) : (['marketing', 'Video script'] as const);
    const title = `${what}: ${product}`.slice(0, 80);
    const handed = await doIt(
      m,
      { id: 'j1', type, title, why: '', product, state: 'todo' },
      undefined,
      (why) => say(why, 'bad'),
    );
    if (!handed) return;
    typed[key] = '';
    leaveTo();
  }

  async function askBack(): Promise<void> {
    const status = await attempt(back.status());
    shop = status.ok && status.money;
    Object.assign(sync, await plm.sync.status().catch(() => null));
    if (!box.hidden) show();
  }

  return () => {
    const { time, cap } = m.settings;
    Object.assign(typed, { time, cap });
    say('');
    box.hidden = false;
    void askBack();
    setTimeout(() => body.querySelector<HTMLElement>('.primary')?.focus(), 30);
  };
}
