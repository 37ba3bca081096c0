import { h, type Child } from '../dom.js';
import { busyWhile } from './busy.js';
import { button } from './controls.js';
import { onEscape } from './escape.js';

export interface DialogParts {
  id: string;
  /** Gives the title, the body and Close ids that begin with it. */
  prefix?: string;
  title: string;
  body: Child;
  /** One line under the title; a low window leaves it out. */
  about?: Child;
  /** A drawn sign before the title. */
  sign?: Child;
  /** The search field in the head, 290 px wide. It has the focus when the dialog opens. */
  search?: HTMLInputElement;
  /**
   * Puts "Close" into the head. Escape presses it too: `close: hide` closes, your own function may ask first. A dialog
   * that has its Cancel in the foot marks that one with `onEscape(button(...))` instead.
   */
  close?: (layer: HTMLElement) => void;
  /** The row at the bottom: a `.message` line if there is one, then the buttons, the main one last. */
  foot?: Child;
  /**
   * Wide: 760 px. Full: 1180 px and as high as the window, for a screen of its own; its body has no padding and holds
   * `.tabs`, `.shelf` and `.one-open` (see drawn.ts).
   */
  size?: 'wide' | 'full';
  /** Makes the box a form, so that Enter in a field sends it and the fields check themselves. A promise keeps its button busy. */
  onsubmit?: () => unknown;
}

/**
 * Makes a dialog, still hidden, as a layer of the page. `box.hidden = false` opens it and `box.hidden = true`
 * closes it; the page's frame does the rest (focus, Tab, Escape, what lies under it).
 */
export function dialog(parts: DialogParts): HTMLElement {
  const { id, prefix, title, body, about, sign, search, close, foot, size, onsubmit } = parts;
  if (search) search.autofocus = true;
  const heading = h(`h2#${prefix ?? id}Title`, title);
  const closer = close && onEscape(button('Close', () => close(layer), search ? '' : 'push'));
  if (closer && prefix) closer.id = `${prefix}Close`;
  const inside = [
    h(
      'header.modal-head',
      sign,
      about == null ? heading : h('div.modal-title', heading, h('p.hint', about)),
      search && h('div.modal-search', search),
      closer,
    ),
    h('div.modal-body', { id: prefix && `${prefix}Body` }, body),
    foot != null && h('footer.modal-foot', foot),
  ];
  const send = (event: SubmitEvent) => {
    event.preventDefault();
    busyWhile(event.submitter ?? box, () => onsubmit?.());
  };
  const box: HTMLElement = onsubmit
    ? h('form.modal-box', { class: size, onsubmit: send }, inside)
    : h('div.modal-box', { class: size }, inside);
  const layer = h(
    `div.modal#${id}`,
    { hidden: true, role: 'dialog', 'aria-modal': 'true', 'aria-labelledby': heading.id },
    box,
  );
  document.body.append(layer);
  return layer;
}

export function hide(layer: HTMLElement): void {
  layer.hidden = true;
}

/** Opens a dialog over another one that may be open: among dialogs the last in the page lies on top. */
export function openOver(layer: HTMLElement): void {
  document.body.append(layer);
  layer.hidden = false;
}
