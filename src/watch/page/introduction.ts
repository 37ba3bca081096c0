import { WITH_EYES } from '../../ai/core/providers.js';
import { sysText } from '../../base/core/system_words.js';
import { MAKER } from '../../base/core/maker.js';
import { el, type Drawn } from '../../base/page/draw.js';
import { press } from '../../base/page/kit/drawn.js';
import { steps } from '../../base/page/kit/places.js';
import { money } from '../core/spend.js';
import { saveSettings } from './loop.js';
import { provider, redraw, ST } from './state.js';
import { aiName, BLIND, hourCost } from './words.js';

export function introduction(): Drawn {
  const ai = provider();
  return el(
    'div.shelf.watch-first',
    { key: 'first' },
    el(
      'section.card',
      el('h2', 'Get an alert when a print fails'),
      steps(
        'How Print watch works',
        [
          {
            label: 'Pelmora looks at the camera picture every 20 seconds',
            about: sysText`This check runs on this PC and is free. It notices when the picture suddenly changes, like a tangle of loose plastic.`,
          },
          {
            label: 'Every 3 minutes, your own AI takes a look',
            about: `One picture goes to the AI you already use in Pelmora${ai ? ` (${aiName(ai)})` : ''}, which answers "looks fine", "warning" or "failed". It's checked sooner when the picture changes suddenly.`,
          },
          {
            label: 'Two "failed" answers in a row: you get an alert',
            about: sysText`A Windows notification and a notice on your paired phone. If you want, Pelmora can also stop the print for you (off until you turn it on).`,
          },
        ],
        { down: true },
      ),
      el(
        'div.notice',
        el('b', 'Your pictures stay yours'),
        el(
          'p',
          sysText`Pictures go only from this PC to the AI company you pick (for example Google or OpenAI), using your own key. They are never sent to ${MAKER}. `,
          ai
            ? `Cost: about ${money(hourCost(ai).typ)} per printer for each hour it prints, paid to ${aiName(ai)} on your key. Nothing while the printer isn't printing. You set a monthly limit.`
            : `You need a ${WITH_EYES} key (Settings). ${BLIND}`,
        ),
      ),
      el('p.message.bad', { role: 'status' }, ST.msg),
      el(
        'div.row',
        press(
          'Set up Print watch',
          async () => {
            ST.msg = '';
            await saveSettings({ seen: true, ...(ai && !ST.settings?.provider && { provider: ai }) });
            ST.tab = 'printers';
            redraw();
          },
          'primary big',
          { id: 'pwStart' },
        ),
      ),
    ),
  );
}
