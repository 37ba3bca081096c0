import { limitText } from '../../../base/core/money.js';
import { fill, h } from '../../../base/page/dom.js';
import { button, say } from '../../../base/page/kit/controls.js';
import { PROV } from '../../core/providers.js';
import { STARTER, TEMPLATES } from '../../core/templates/index.js';
import { S } from '../state/office.js';
import { chosenType } from './business_step.js';
import { check } from './connect_step.js';
import type { Step } from './step.js';
import { estimate, taskRow } from './tasks.js';

const list = h('ul.setup-tasks');
const price = h('p.hint');
const line = h('p.message', { role: 'alert' });

export const firstStep: Step & { say(error: string): void } = {
  title: "Your team's first assignment",
  body: h(
    'section.stack',
    h(
      'p.hint',
      'Five ready-to-use pieces for your business. Your agents get to work right away and walk each one to your desk ' +
        "when it's done.",
    ),
    list,
    price,
    line,
  ),
  foot: (ways) => [
    // The step before has "I'll do this later", which is the only way out if the key can't be saved on this
    // computer.
    button('Back', () => ways.go(3)),
    button("Skip, I'll explore first", () => ways.finish(false), 'push'),
    button('Start my team', () => ways.finish(true), 'primary'),
  ],
  say: (error) => say(line, error, 'bad'),
};

export function drawFirst(): void {
  const type = chosenType();
  const { agents } = TEMPLATES[type];
  const provider = check.provider() ?? S.settings.provider;
  const tasks = STARTER[type];
  fill(
    list,
    tasks.map(([id, title]) => taskRow(id, title, agents[id]?.[0] ?? '')),
  );
  const free = provider === 'gemini' ? " On Gemini's free allowance it's free." : '';
  const total = estimate(tasks.map(() => provider));
  price.textContent =
    `Estimated cost: about ${total} in total, billed by ${PROV[provider].co}.${free} ` +
    `Your monthly limit is ${limitText(S.settings.budget)}; change it any time in Settings.`;
  say(line);
}
