import { costTag } from '../../../base/core/money.js';
import { shortDate } from '../../../base/core/dates.js';
import { h } from '../../../base/page/dom.js';
import { el, markup, type Drawn } from '../../../base/page/draw.js';
import { madeBy } from '../../core/made_by.js';
import type { InboxItem } from '../../core/state.js';
import { neighbours } from '../neighbours.js';
import { makerPic } from '../room/agents.js';
import { S } from '../state/office.js';
import { act, actionRow } from './action_row.js';
import { body } from './bodies.js';

export function entry(item: InboxItem): Drawn {
  return el(
    'li.entry.card',
    { key: item.uid, 'data-uid': item.uid },
    el(
      'div.entry-head',
      el('img.portrait.small', { src: makerPic(item), alt: '' }),
      el('strong.grow.clip', madeBy(item, S.team)),
      el('span.hint.num.entry-when', shortDate(item.at), el('span', costTag(item.cost))),
    ),
    el('p.entry-task', task(item)),
    marks(item),
    research(item),
    body(item),
    actionRow(item),
    feedback(item),
    markup(neighbours.phone?.messageHtml(item.uid)),
  );
}

/**
 * The "Send back" boxes, each built once: the text typed there survives a search that hides the result, and a removal
 * that is undone.
 */
const feedbacks = new Map<string, HTMLElement>();

/** The box that "Send back" opens. */
function feedback({ uid }: InboxItem): HTMLElement {
  let box = feedbacks.get(uid);
  if (!box) {
    const words = { placeholder: 'What should change?', 'aria-label': 'What should change?' };
    box = h('div.entry-feedback', { hidden: true }, h('textarea.input', { rows: 2, ...words }));
    box.append(h('button.btn.small', { type: 'button', 'data-act': 'resend' }, 'Send feedback'));
    feedbacks.set(uid, box);
  }
  return box;
}

export function brokenEntry({ uid, id }: InboxItem): Drawn {
  return el(
    'li.entry.card',
    { key: uid, 'data-uid': uid },
    el('strong', S.team[id]?.name || 'A result'),
    el('p.hint', "This result is damaged and can't be shown."),
    el('div.entry-acts', act('del', 'Remove', 'quiet remove')),
  );
}

function task(item: InboxItem): string {
  return [item.task.slice(0, 200), item.files.join(', ')].filter(Boolean).join(' · ');
}

function marks(item: InboxItem): Drawn {
  const turns = item.turns?.length ?? 0;
  if (!turns && !item.edited) return null;
  return el(
    'div.entry-marks',
    turns > 0 && el('span.tag', followUps(turns)),
    item.edited && el('span.tag', 'edited'),
  );
}

export function followUps(turns: number): string {
  return `${turns} ${turns === 1 ? 'follow-up' : 'follow-ups'}`;
}

function research(item: InboxItem): Drawn {
  if (item.error) return null;
  const views = item.kind ? undefined : neighbours.research;
  return [
    markup(views?.chipsHtml(item)),
    markup(views?.noteHtml(item)),
    item.rsHint &&
      el(
        'div.entry-tip',
        el(
          'span',
          'Tip: turn on Live Research so agents can look things up on the web and show their sources.',
        ),
        act('rson', 'Turn on Live Research'),
      ),
  ];
}
