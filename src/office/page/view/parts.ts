import { shortDate } from '../../../base/core/dates.js';
import { el, markup, type Drawn } from '../../../base/page/draw.js';
import { forYou, mayHoldNotes, READ_FIRST, readable } from '../../core/for_you.js';
import { mdHtml } from '../../core/md.js';
import type { InboxItem } from '../../core/state.js';
import { followUps } from '../inbox/entry.js';
import { neighbours } from '../neighbours.js';

export function when(item: InboxItem): string {
  return shortDate(item.at) + (item.edited ? ' · edited by you' : '');
}

export function taskFold(item: InboxItem): Drawn {
  const files = item.files.length ? `  (files: ${item.files.join(', ')})` : '';
  return el('details.fold', { key: item.uid }, el('summary', 'Task'), el('p.vw-task', item.task, files));
}

/** The conversation before the latest answer, in a section that the owner can open. */
export function threadFold(item: InboxItem, agent: string): Drawn {
  const turns = item.turns ?? [];
  if (!turns.length) return null;
  const says = (who: string, ...words: Drawn[]) => el('section', el('h4', who), words);
  return el(
    'details.fold',
    { key: `${item.uid} thread` },
    el('summary', `Earlier in this conversation (${followUps(turns.length)})`),
    el(
      'div.vw-thread',
      says(agent, formatted(readable(item.first ?? ''))),
      turns.map((turn, i) => [
        says('You', el('p.vw-ask', turn.ask)),
        i < turns.length - 1 && says(agent, formatted(readable(turn.answer))),
      ]),
    ),
  );
}

/**
 * The latest answer with the agent's notes and its sources. While the owner edits the text (`isEdited`), only
 * the notes and sources are shown, below the editor.
 */
export function answerParts(item: InboxItem, isEdited = false): Drawn[] {
  if (item.error) return [el('p.message.bad', item.text)];
  const views = item.kind ? undefined : neighbours.research;
  // Print help and listings state facts, so the view warns if these weren't checked on the web.
  const checked = item.kindNote ? item.checked === true : undefined;
  const { work, notes } = item.kind ? { work: item.text, notes: '' } : forYou(item.text);
  return [
    !isEdited && [mayHoldNotes(item) && el('p.notice', READ_FIRST), formatted(work)],
    notes &&
      el(
        'section.vw-notes',
        el('h4', 'For you'),
        el('p.hint', 'Copy, Word, PDF and text leave this part out.'),
        formatted(notes),
      ),
    markup(views?.noteHtml(item)),
    markup(views?.listHtml(item, checked)),
  ];
}

function formatted(text: string): Drawn {
  return markup(mdHtml(text), 'div.md');
}
