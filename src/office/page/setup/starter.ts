import { fill, h } from '../../../base/page/dom.js';
import { button } from '../../../base/page/kit/controls.js';
import { keep, kept } from '../../../base/page/kept.js';
import { dialog } from '../../../base/page/kit/dialog.js';
import { onEscape } from '../../../base/page/kit/escape.js';
import { STARTER, typeOf } from '../../core/templates/index.js';
import { office, provide } from '../actions.js';
import { provName, provOf, refreshKeys } from '../state/keys.js';
import { S, save } from '../state/office.js';
import { estimate, handOut, taskRow } from './tasks.js';

const list = h('ul.setup-tasks');
const price = h('p.hint');
const skip = onEscape(button('Skip', done));
skip.id = 'stSkip';

const box = dialog({
  id: 'starterBox',
  title: "Your team's first assignment",
  body: h('div.stack', list, price),
  foot: [skip, button('Start the starter pack', () => start(), 'primary')],
});

function openStarter(): void {
  const tasks = STARTER[typeOf(S.settings.biz)];
  const providers = tasks.map(([id]) => provOf(id));
  fill(
    list,
    tasks.map(([id, title], i) =>
      taskRow(id, title, `${S.team[id]?.name ?? id} · ${provName(providers[i]!)}`),
    ),
  );
  const free = providers.every((id) => id === 'gemini') ? " On Gemini's free tier it's free." : '';
  price.textContent = `Estimated cost: about ${estimate(providers)} in total, billed by your AI provider.${free} You can run it again later from Settings.`;
  box.hidden = false;
}

const ASKING_KEY = 'pelmora.starter';

/**
 * Opens "About your business" before the first tasks are handed out. Each task costs money, so the results
 * should be about this business.
 */
export async function askAboutFirst(): Promise<void> {
  keep(ASKING_KEY, true);
  await office.openAbout({ firstRun: true });
  keep(ASKING_KEY, null);
}

export async function askThenOffer(): Promise<void> {
  await askAboutFirst();
  if (!S.starterDone) openStarter();
}

/** Whether Pelmora was closed while that form was open. The first tasks weren't offered yet in that case. */
export const wasAsking = (): boolean => kept(ASKING_KEY) === true && !S.starterDone;

function done(): void {
  box.hidden = true;
  S.starterDone = true;
  save();
}

async function start(): Promise<void> {
  if (box.hidden) return;
  done();
  await refreshKeys().catch(() => {});
  const n = handOut();
  office.showTab('assign');
  office.working(
    'team',
    `Your team is on it: ${n} starter pieces are being made. They'll walk them to your desk.`,
  );
}

provide({ openStarter });
