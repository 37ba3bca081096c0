import { sysText } from '../../base/core/system_words.js';
import { shortDate } from '../../base/core/dates.js';
import { attempt } from '../../base/page/attempt.js';
import { el, type Drawn } from '../../base/page/draw.js';
import { press } from '../../base/page/kit/drawn.js';
import { news, nothing } from '../../base/page/kit/news.js';
import type { WatchEntry } from '../core/channels.js';
import { REASONS, WORDS } from '../core/verdict.js';
import { falseAlarm } from './alerts.js';
import { back, own, redraw, ST } from './state.js';
import { pct, ROW_WORDS } from './words.js';

let notCleared = '';

export function historyTab(): Drawn {
  const { history, feedback } = ST;
  const marked = REASONS.flatMap((reason) =>
    feedback[reason] ? [`${WORDS[reason].toLowerCase()} ${feedback[reason]}`] : [],
  );
  return el(
    'div.shelf.stack',
    el(
      'p.hint',
      sysText`Warnings and alerts from Print watch (fine checks aren't listed). If the AI got it wrong, click "False alarm": the mark stays on this PC and helps tune the watch later.`,
    ),
    history.length
      ? el('ul.watch-rows', { key: 'rows' }, history.map(row))
      : nothing('Nothing yet. Warnings and alerts show up here with a small picture.'),
    marked.length > 0 && el('p.hint', { key: 'marked' }, `False alarms marked so far: ${marked.join(', ')}.`),
    history.length > 0 &&
      el('div.row', { key: 'clear' }, press('Clear history', clear), news(notCleared, 'bad')),
  );
}

function row({ id, target, name, kind, at, verdict, thumb, error, falseAlarm: marked }: WatchEntry): Drawn {
  const wrong = (kind === 'check' || kind === 'alert') && verdict && verdict.status !== 'ok';
  return el(
    'li.card',
    { key: id, class: marked ? 'faded' : kind === 'alert' ? 'alert' : '' },
    thumb
      ? el('img', { src: thumb, alt: '', width: 76, height: 57 })
      : el('i.sign', { 'aria-hidden': 'true' }, kind === 'stopped' ? '■' : '!'),
    el(
      'div.grow',
      el('div', el('b', `${name} · ${ROW_WORDS[kind]}`), ' ', el('span.hint', shortDate(at))),
      verdict && el('div', `${WORDS[verdict.reason]} · ${verdict.status} (${pct(verdict)})`),
      error && el('div.message.bad', error),
    ),
    marked
      ? el('span.hint', 'Marked: false alarm')
      : wrong && press('False alarm', () => falseAlarm(id, target)),
  );
}

async function clear(): Promise<void> {
  const sure = await own.office.confirm({
    title: 'Clear the Print watch history?',
    text: 'The small pictures and their notes are deleted. Your false-alarm counts stay.',
    yes: 'Clear history',
  });
  if (!sure) return;
  const answer = await attempt(back.history_clear());
  notCleared = answer.ok ? '' : (answer.error ?? 'Something went wrong. Try again.');
  if (answer.ok) ST.history = [];
  redraw();
}
