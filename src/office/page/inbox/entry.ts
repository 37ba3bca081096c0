import { shortDate } from '../../../base/core/dates.js';
import { h, type Child } from '../../../base/page/dom.js';
import type { InboxItem } from '../../core/state.js';
import { neighbours } from '../neighbours.js';
import { pic } from '../room/agents.js';
import { S } from '../store/office.js';
import { act, actionRow } from './action_row.js';
import { body } from './bodies.js';
import { markup } from './markup.js';

/** One result in the list. */
export function entry(item: InboxItem): HTMLElement {
  if (item.kind === 'biz') {
    const [drawn] = markup(neighbours.manager?.li(item)).filter((node) => node instanceof HTMLElement);
    if (drawn) return drawn;
  }
  return h(
    'li.entry.card',
    { 'data-uid': item.uid },
    h(
      'div.entry-head',
      h('img.portrait.small', { src: pic(item.id), alt: '' }),
      h('strong.grow.clip', S.team[item.id]?.name || item.id),
      h('span.hint.num', shortDate(item.at)),
    ),
    h('p.entry-task', task(item)),
    marks(item),
    research(item),
    body(item),
    actionRow(item),
    h(
      'div.entry-feedback',
      { hidden: true },
      h('textarea.input', {
        rows: 2,
        placeholder: 'What should change?',
        'aria-label': 'What should change?',
      }),
      act('resend', 'Send feedback', ''),
    ),
    markup(neighbours.phone?.messageHtml(item.uid)),
  );
}

function task(item: InboxItem): string {
  return [item.task.slice(0, 200), item.files.join(', ')].filter(Boolean).join(' · ');
}

function marks(item: InboxItem): Child {
  const turns = item.turns?.length ?? 0;
  if (!turns && !item.edited) return null;
  return h(
    'div.entry-marks',
    turns > 0 && h('span.tag', followUps(turns)),
    item.edited && h('span.tag', 'edited'),
  );
}

export function followUps(turns: number): string {
  return `${turns} ${turns === 1 ? 'follow-up' : 'follow-ups'}`;
}

function research(item: InboxItem): Child {
  if (item.error) return null;
  const views = item.kind ? undefined : neighbours.research;
  return [
    markup(views?.chipsHtml(item)),
    markup(views?.noteHtml(item)),
    item.rsHint &&
      h(
        'div.entry-tip',
        h(
          'span',
          'Tip: turn on Live Research so agents can look things up on the web and show their sources.',
        ),
        act('rson', 'Turn on Live Research'),
      ),
  ];
}
