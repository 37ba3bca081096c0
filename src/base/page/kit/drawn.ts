import type { VNode } from 'preact';
import { el, type Drawn } from '../draw.js';
import { fieldInUse } from '../typed.js';
import { busyWhile } from './busy.js';

/*
 * The kit's parts for content that is drawn again with draw(). For elements that are built once, see controls.ts. More
 * parts: choose.ts (tabs, side list, segments), form.ts (fields), places.ts (cards, steps, side panel), news.ts. A big
 * screen is a `full` dialog whose body is drawn from them:
 *
 *     draw(body,
 *       tabs('Makers', groups, group, choose),
 *       el('div.shelf', { hidden: open !== null }, el('div.cards', makers.map(({ id, name, about, url }) =>
 *         pictureCard({ key: id, picture: url, name, about, onclick: () => show(id) })))),
 *       open && oneOpen({ back: 'All makers', onback: shut, wide: form(open), side: preview(open) }))
 *
 * The shelf is the part with the cards. While one entry is open, the shelf is only hidden, so "back" returns to the
 * same card and scroll position. See kit_screen.ts for a complete example, and add #kit to the office's address to try
 * it.
 *
 * `.cards` puts as many cards in a row as fit. `style: '--card: 158px'` sets their minimum width.
 */

/** A button with the class `btn`. If `onclick` returns a promise, the button is busy until the promise ends. */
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
  /** The picture's address. The card has its full size without one, so nothing moves when the picture arrives. */
  picture?: string;
  name: string;
  about?: Drawn;
  /** A gray line at the bottom, or a .tag. */
  note?: Drawn;
  /** An icon in the corner of the picture. */
  mark?: Drawn;
  title?: string;
  look?: string;
  onclick: () => void;
}

/** An entry of a shelf. The whole card is a button. */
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

/** A row for a file: its type, what it is for, and one or two small buttons. Put the rows into a `ul.files`. */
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
 * Shows one entry of a shelf: a wide column, and a tinted one of 440 px beside it, or below it in a narrow window. A
 * link at the top left leads back. Escape presses that link, unless going back would lose what was filled in.
 * Ctrl+Enter in any field calls `make`.
 *
 * Put the fields into a `.fields`, which has two per row; one with the class `whole` takes a full row. Put the main
 * button into an `.at-hand`, which a low window keeps at its lower edge. Remove that class once there is a result below
 * the button.
 */
export function oneOpen(parts: {
  back: string;
  onback: () => void;
  /** Going back clears the form, so Escape closes the dialog instead. */
  forgets?: boolean;
  /** Shown at the end of the line with the link back. */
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
        // The field still has the focus, so the browser hasn't fired its change event yet.
        fieldInUse()?.dispatchEvent(new Event('change', { bubbles: true }));
        make?.();
      },
    },
    el('div.wide-part', backIn === 'wide' && link, wide),
    el('div.side-part', backIn === 'side' && link, side),
  );
}

/**
 * Shows running work: a progress bar, what is happening now, a clock and a Stop button. `part` is the finished share,
 * from 0 to 1. Without it, the bar just moves.
 */
export function running(parts: {
  part?: number;
  line: string;
  clock?: string;
  onstop?: () => unknown;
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
