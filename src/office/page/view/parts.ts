import { shortDate } from '../../../base/core/dates.js';
import { fill, h, type Child } from '../../../base/page/dom.js';
import { mdHtml } from '../../core/md.js';
import type { InboxItem } from '../../core/state.js';
import { followUps } from '../inbox/entry.js';
import { markup } from '../inbox/markup.js';
import { neighbours } from '../neighbours.js';

export function when(item: InboxItem): string {
  return shortDate(item.at) + (item.edited ? ' · edited by you' : '');
}

export function taskFold(item: InboxItem): Child {
  const files = item.files.length ? `  (files: ${item.files.join(', ')})` : '';
  return h('details.fold', h('summary', 'Task'), h('p.vw-task', item.task, files));
}

/** Everything before the latest answer. */
export function threadFold(item: InboxItem, agent: string): Child {
  const turns = item.turns ?? [];
  if (!turns.length) return null;
  const says = (who: string, ...words: Child[]) => h('section', h('h4', who), words);
  return h(
    'details.fold',
    h('summary', `Earlier in this conversation (${followUps(turns.length)})`),
    h(
      'div.vw-thread',
      says(agent, formatted(item.first ?? '')),
      turns.map((turn, i) => [
        says('You', h('p.vw-ask', turn.ask)),
        i < turns.length - 1 && says(agent, formatted(turn.answer)),
      ]),
    ),
  );
}

export function answerParts(item: InboxItem): Child {
  if (item.error) return h('p.message.bad', item.text);
  const views = item.kind ? undefined : neighbours.research;
  // Print help and listings claim facts, so they say when nobody checked them.
  const checked = item.kindNote ? item.checked === true : undefined;
  return [formatted(item.text), markup(views?.noteHtml(item)), markup(views?.listHtml(item, checked))];
}

function formatted(text: string): HTMLElement {
  return fill(h('div.md'), markup(mdHtml(text)));
}
