import type { VNode } from 'preact';
import { el, type Drawn } from '../draw.js';
import { fieldInUse } from '../typed.js';
import { busyWhile } from './busy.js';

/*
 * The kit's parts for what is drawn again with draw(); controls.ts has those for what is built once. Beside these:
 * choose.ts (tabs, side list, segments), form.ts (fields), places.ts (cards, steps, side panel), news.ts. A big screen
 * is a `full` dialog whose body is drawn from them:
 *
 *     draw(body,
 *       tabs('Makers', groups, group, choose),
 *       el('div.shelf', { hidden: open !== null }, el('div.cards', makers.map(({ id, name, about, url }) =>
 *         pictureCard({ key: id, picture: url, name, about, onclick: () => show(id) })))),
 *       open && oneOpen({ back: 'All makers', onback: shut, wide: form(open), side: preview(open) }))
 *
 * The shelf is only hidden while one thing is open: so "back" comes to the same card at the same place. See
 * kit_screen.ts for a whole one, and #kit in the office's address to try it.
 *
 * `.cards` puts as many in a row as fit; `style: '--card: 158px'` is their least width.
 */

/** Any .btn. Work that is a promise keeps it busy until it ends. */
export function press(
  label: Drawn,
  onclick: () => unknown,
  look = '',
  more: Record<string, unknown> = {},
): VNode {
  const click = ({ currentTarget }: MouseEvent) => busyWhile(currentTarget as HTMLElement, onclick);
  return el('button.btn', { type: 'button', class: look, onclick: click, ...more }, label);
}

interface PictureCard {
  key: string | number;
  /** Its address. None yet: the card has its full size already, and nothing jumps when the picture comes. */
  picture?: string;
  name: string;
  about?: Drawn;
  /** A soft line at the bottom, or a .tag. */
  note?: Drawn;
  /** A sign in the corner of the picture. */
  mark?: Drawn;
  title?: string;
  look?: string;
  onclick: () => void;
}

/** A thing on a shelf: the whole card is the button. */
export function pictureCard({
  key,
  picture,
  name,
  about,
  note,
  mark,
  title,
  look,
  onclick,
}: PictureCard): VNode {
  return el(
    'button.picture-card',
    { key, type: 'button', class: look, title, 'data-id': key, onclick },
    el(
      'span.picture',
      picture && el('img', { src: picture, alt: '', loading: 'lazy', decoding: 'async' }),
      mark,
    ),
    el('span.words', el('b', name), about != null && el('span', about), note != null && el('small', note)),
  );
}

/** A file: its kind, what it is for, and a small button or two. Rows stand in `ul.files`. */
export function fileRow(type: string, label: string, ...buttons: Drawn[]): VNode {
  return el(
    'li',
    { key: `${type} ${label}` },
    el('span.tag', type.toUpperCase()),
    el('span.label', { title: label }, label),
    buttons,
  );
}

/**
 * One thing of a shelf, open: a wide column, and a tinted one of 440 px beside it, or below it in a narrow window.
 * The way back is top left, and Escape takes it unless that would lose what was filled in. Ctrl+Enter makes it from any field.
 *
 * Its fields stand in a `.fields`, two a row; `.whole` takes a row for itself. The one button that makes it stands in
 * a `.at-hand`, which a low window keeps at the lower edge: drop that class once there is a result below the button.
 */
export function oneOpen(parts: {
  back: string;
  onback: () => void;
  /** The way back begins anew: Escape closes the dialog instead. */
  forgets?: boolean;
  /** Stands at the end of the line with the way back. */
  beside?: Drawn;
  wide: Drawn;
  side: Drawn;
  backIn?: 'wide' | 'side';
  make?: () => unknown;
}): VNode {
  const { back, onback, forgets, beside, wide, side, backIn = 'wide', make } = parts;
  const link = el(
    'div.back-line',
    el(
      'button.link',
      { type: 'button', 'data-escape': forgets ? undefined : '', onclick: onback },
      `‹ ${back}`,
    ),
    beside,
  );
  return el(
    'div.one-open',
    {
      onkeydown: (event: KeyboardEvent) => {
        if (event.key !== 'Enter' || event.repeat || !(event.ctrlKey || event.metaKey)) return;
        event.preventDefault();
        // What was typed counts now, not only once its field is left.
        fieldInUse()?.dispatchEvent(new Event('change', { bubbles: true }));
        make?.();
      },
    },
    el('div.wide-part', backIn === 'wide' && link, wide),
    el('div.side-part', backIn === 'side' && link, side),
  );
}

/** Work that goes on: a bar (running while `part` of 1 isn't known), what happens now, a clock, and Stop. */
export function running(parts: {
  part?: number;
  line: string;
  clock?: string;
  onstop?: () => unknown;
  /** Stop was pressed. */
  stopping?: boolean;
  hidden?: boolean;
  ids?: { box?: string; line?: string; clock?: string };
}): VNode {
  const { part, line, clock, onstop, stopping = false, hidden = false, ids = {} } = parts;
  return el(
    'div.running',
    { id: ids.box, hidden },
    el('progress.progress', { key: part == null ? 'runs' : 'part', value: part, 'aria-label': line }),
    el(
      'div.row',
      el('span.grow', { id: ids.line, role: 'status' }, line),
      clock != null && el('span.hint.num', { id: ids.clock }, clock),
      onstop && press(stopping ? 'Stopping…' : 'Stop', onstop, 'small', { disabled: stopping }),
    ),
  );
}
