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

const PLACE = 'pelmora.starter';

/** The first pieces are to be about this business, and each costs money. */
export async function askAboutFirst(): Promise<void> {
  keep(PLACE, true);
  await office.openAbout({ firstRun: true });
  keep(PLACE, null);
}

export async function askThenOffer(): Promise<void> {
  await askAboutFirst();
  if (!S.starterDone) openStarter();
}

/** Pelmora was closed while it asked: the first pieces still wait. */
export const wasAsking = (): boolean => kept(PLACE) === true && !S.starterDone;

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
