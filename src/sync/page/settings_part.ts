import { shortDay } from '../../base/core/dates.js';
import { sysText } from '../../base/core/system_words.js';
import { $, h } from '../../base/page/dom.js';
import { button, say, tick } from '../../base/page/kit/controls.js';
import type { Result } from '../../base/core/result.js';
import { ANSWERS, questionOf } from '../core/question.js';
import type { SyncState } from '../core/status.js';
import { codeBox } from './code_box.js';
import { mayJoin } from './may_join.js';
import { letIn } from './swap.js';
import { newsOf } from './words.js';

const FAILED = { ok: false as const, error: 'Something went wrong. Try again, or restart Pelmora.' };

const on = h('input', { type: 'checkbox', onchange: () => void act(on, () => plm.sync.set(on.checked)) });
const news = h('p.message', { role: 'status' });

const typed = codeBox('Sync code from your other computer', () => void useCode());
const noCode = button("I don't have the code", () => void act(noCode, () => plm.sync.startOver()));
const use = button('Use this code', () => void useCode());
const codeRow = h('div.row', { hidden: true }, typed, use, noCode);

const again = button(sysText`Start over from this PC`, () => void startOver());
const againRow = h(
  'div.notice.stack',
  { hidden: true },
  h(
    'p',
    sysText`If this stays for more than a day, start over: this PC sends its office anew. Your other computers then need the new sync code.`,
  ),
  h('div.row', again),
);

const massText = { there: h('p'), here: h('p') };
const mass = { there: massRow('there'), here: massRow('here') };

const now = button('Sync now', () => void act(now, () => letIn('unless typing', () => plm.sync.now())));
const show = button('Show sync code', () => void showCode());
const load = button('Load changes now', () => void loadNow());
const code = h('p.sync-code.num', { hidden: true });

$('#syncSet').append(
  h('legend', 'Sync across computers'),
  h(
    'p.hint',
    sysText`Keeps your team of agents, Inbox, schedules, business details and My shop the same on all your computers, and every file in Documents\\Pelmora up to 250 MB. It's encrypted on this PC with a sync code only your computers have, so nobody else can read it, including us. AI keys and printer access codes aren't synced: enter them once on each computer.`,
  ),
  tick(on, sysText`Sync this PC`, undefined, 'switch'),
  news,
  againRow,
  mass.there,
  mass.here,
  h('div.row', now, load, show),
  code,
  codeRow,
);

plm.sync.onStatus((status) => draw(status));
void refresh();

async function refresh(): Promise<void> {
  const status = await plm.sync.status().catch(() => null);
  if (status) draw(status);
}

function draw(status: SyncState): void {
  const { state, question } = status;
  const works = state !== 'off' && state !== 'code';
  on.checked = status.on;
  const { text, bad } = newsOf(status, clock);
  say(news, text, bad && 'bad');
  // With the code on screen, the owner may also join another computer instead.
  codeRow.hidden = state !== 'code' && code.hidden;
  noCode.hidden = state !== 'code';
  now.hidden = show.hidden = !works;
  againRow.hidden = !status.damaged;
  load.hidden = !status.load;
  if (!works) code.hidden = true;
  for (const side of ['there', 'here'] as const) {
    mass[side].hidden = question?.side !== side;
    if (question?.side === side) massText[side].textContent = questionOf(question);
  }
}

function clock(ms: number): string {
  const then = new Date(ms);
  const time = then.toLocaleTimeString([], { hour: 'numeric', minute: '2-digit' });
  return then.toDateString() === new Date().toDateString() ? `at ${time}` : `on ${shortDay(ms)} at ${time}`;
}

function massRow(side: 'there' | 'here'): HTMLElement {
  return h(
    'div.notice.stack',
    { hidden: true },
    massText[side],
    h(
      'div.row',
      ANSWERS[side].map(([label, choice]) =>
        button(label, (it) => void act(it, () => plm.sync.mass(choice))),
      ),
    ),
  );
}

/** Runs one of the buttons' calls; the status then says the rest. */
async function act(control: HTMLElement, call: () => Promise<Result | object>): Promise<boolean> {
  if (control.ariaBusy) return false;
  control.ariaBusy = 'true';
  const answer = await call().catch(() => FAILED);
  control.ariaBusy = null;
  await refresh();
  const failed = 'ok' in answer && !answer.ok;
  if (failed && 'error' in answer) say(news, String(answer.error), 'bad');
  return !failed;
}

async function useCode(): Promise<void> {
  if (use.ariaBusy || !(await mayJoin(typed.value))) return;
  if (!(await act(use, () => letIn('yes', () => plm.sync.join(typed.value))))) return;
  typed.value = '';
  code.hidden = true;
  await refresh();
}

async function loadNow(): Promise<void> {
  await act(load, () => letIn('yes', () => plm.sync.now()));
  if (!load.hidden)
    say(
      news,
      'The changes load by themselves once no agent is at work, no file is attached to a new task, and no 3D model is unsaved.',
    );
}

async function startOver(): Promise<void> {
  if (!(await act(again, () => plm.sync.startOver()))) return;
  code.hidden = true;
  await showCode();
}

async function showCode(): Promise<void> {
  const answer = await plm.sync.code().catch(() => FAILED);
  if (!answer.ok) return say(news, answer.error, 'bad');
  code.hidden = !code.hidden;
  code.textContent = answer.code;
  await refresh();
}
