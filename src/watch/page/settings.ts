import { sysText } from '../../base/core/system_words.js';
import { limitText } from '../../base/core/money.js';
import { MAKER } from '../../base/core/maker.js';
import { el, type Drawn } from '../../base/page/draw.js';
import { moneyOf, numberOf, tickOf } from '../../base/page/kit/form.js';
import { card } from '../../base/page/kit/places.js';
import type { VisionAi } from '../core/channels.js';
import { TIMING } from '../core/plan.js';
import { money, ratesFor, VISION } from '../core/spend.js';
import { saveSettings } from './loop.js';
import { own, provider, redraw, ST } from './state.js';
import { aiName, BLIND, hourCost, measured } from './words.js';

const save = async (patch: Parameters<typeof saveSettings>[0]) => {
  const answer = await saveSettings(patch);
  if (!answer.ok) ST.limitsNote = { text: answer.error || "Couldn't save that.", good: false };
  redraw();
};

export function settingsTab(): Drawn {
  const ai = provider();
  return el(
    'div.shelf.watch-settings',
    el('div.stack', whichAi(ai), ai && costs(ai)),
    el('div.stack', limits(), alerts(), privacy()),
  );
}

function whichAi(ai: VisionAi | null): Drawn {
  const { KS } = own.office;
  const paid = ST.settings!.geminiPaid;
  return card(
    { key: 'ai', title: 'Which AI looks at the pictures' },
    el(
      'div.choices',
      { role: 'radiogroup', 'aria-label': 'Which AI looks at the pictures' },
      VISION.map((id) =>
        el(
          'label.choice',
          { key: id, class: KS[id] ? '' : 'without' },
          el('input', {
            type: 'radio',
            name: 'pwAi',
            checked: id === ai,
            disabled: !KS[id],
            onchange: () => void save({ provider: id }),
          }),
          el(
            'span',
            aiName(id),
            el(
              'small',
              KS[id] ? `about ${money(hourCost(id).typ)} per printer-hour` : 'no key yet (Settings)',
            ),
          ),
        ),
      ),
    ),
    el('p.hint', `It uses the model you picked for that AI in Settings. ${BLIND}`),
    ai === 'gemini' && [
      !paid &&
        el(
          'div.notice',
          { key: 'free' },
          'Free Gemini keys: Google may use the pictures you send to improve its products. To stop that, turn on billing for your key in Google AI Studio, or pick another AI.',
        ),
      tickOf('My Gemini key has billing turned on (paid plan)', paid, (on) => void save({ geminiPaid: on })),
    ],
  );
}

function costs(ai: VisionAi): Drawn {
  const { low, typ, high } = hourCost(ai);
  const { known } = ratesFor(ai, PLM_AI.rates(ai));
  const model = PLM_AI.model(ai).slice(0, 40);
  const name = aiName(ai);
  return card(
    { key: 'cost', title: 'What it costs' },
    el('p.watch-price', `About ${money(typ)} per printer for each hour it prints`),
    el(
      'p',
      `Usually between ${money(low)} and ${money(high)} an hour, paid to ${name} on your own key${measured() ? ' (worked out from your last checks)' : ''}. Nothing while a printer isn't printing. Example: 3 printers printing 6 hours a day for a month is about ${money(typ * 540)}.`,
    ),
    !known &&
      el(
        'p.hint',
        `Pelmora doesn't know the price of the ${name} model picked in Settings${model ? ` (${model})` : ''}, so Print watch counts each check at the price of ${name}'s usual model. That keeps your monthly limit working.`,
      ),
  );
}

function limits(): Drawn {
  const { settings, typed, spend, day, office, limitsNote } = ST;
  const { cap, perDay } = settings!;
  const keep = async () => {
    const answer = await saveSettings({ cap: typed.cap ?? cap, perDay: typed.perDay ?? perDay });
    if (answer.ok) ST.typed = {};
    ST.limitsNote = answer.ok
      ? { text: 'Saved.', good: true }
      : { text: answer.error || "Couldn't save that.", good: false };
    redraw();
  };
  return card(
    { key: 'limits', title: 'Limits' },
    el(
      'form.stack',
      {
        onsubmit(event: Event) {
          event.preventDefault();
          void keep();
        },
      },
      el(
        'div.watch-limits',
        moneyOf({
          id: 'pwCap',
          label: 'Monthly limit for Print watch',
          value: typed.cap ?? cap,
          max: 500,
          onvalue: (value) => (typed.cap = value),
        }),
        numberOf({
          id: 'pwPerDay',
          label: 'Most AI checks per day',
          value: typed.perDay ?? perDay,
          min: 10,
          max: 5000,
          decimals: 0,
          onvalue: (value) => (typed.perDay = value),
        }),
      ),
      el(
        'div.row',
        el('button.btn#pwSaveLim', { type: 'submit' }, 'Save'),
        el(
          'span.message#pwSetMsg',
          { role: 'status', class: limitsNote?.good ? 'good' : 'bad' },
          limitsNote?.text ?? '',
        ),
      ),
    ),
    el(
      'p.hint',
      `This month so far: $${spend.cost.toFixed(2)} (${spend.checks} checks). Today: ${day.checks} checks. At most ${TIMING.perHour} checks per printer per hour.`,
    ),
    el(
      'p.hint',
      sysText`Print watch also counts toward your app-wide monthly AI limit (${limitText(office.budget)}) in Settings. When a limit is reached, the free on-PC check keeps running, but there are no AI checks or alerts until the limit is raised.`,
    ),
  );
}

function alerts(): Drawn {
  const { settings, phones } = ST;
  const paired = phones ? `${phones} paired` : 'no phone paired yet: Settings > Phone';
  return card(
    { key: 'alerts', title: 'Alerts' },
    el(
      'p',
      sysText`A Windows notification always. Two "failed" answers in a row (each at least 60% sure) make an alert.`,
    ),
    tickOf(
      `Also send the alert to my phone (${paired})`,
      settings!.phone,
      (on) => void save({ phone: on }),
      undefined,
      { id: 'pwPhone' },
    ),
    el(
      'div.notice',
      el('b', 'Stopping prints automatically'),
      el(
        'p',
        'Off for every printer until you turn it on (Printers tab, on each printer). When it\'s on, Pelmora cancels the print after two "failed" answers. The AI can be wrong, so it may stop a good print, and a canceled print can\'t be resumed. Bambu Lab printers only accept the stop with Developer mode on (on the printer: Settings > Network).',
      ),
    ),
  );
}

const privacy = () =>
  card(
    { key: 'privacy', title: 'Privacy' },
    el(
      'p',
      sysText`Pictures go only from this PC straight to the AI company you picked, with your own key. They are never sent to ${MAKER}. The history (small pictures) and your false-alarm marks stay on this PC.`,
    ),
  );
