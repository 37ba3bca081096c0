import { h, type Child } from '../dom.js';
import { busyWhile } from './busy.js';
import { button } from './controls.js';
import { onEscape } from './escape.js';
import { syncInert } from './layers.js';

interface DialogParts {
  id: string;
  /** The beginning of the ids of the title, the body and the Close button. */
  prefix?: string;
  title: string;
  body: Child;
  /** One line under the title. It is left out in a low window. */
  about?: Child;
  /** More buttons in the head, left of Close. */
  beside?: Child;
  /** An icon before the title. */
  sign?: Child;
  /** The search field in the head, 290 px wide. It gets the focus when the dialog opens. */
  search?: HTMLInputElement;
  /**
   * Adds a Close button to the head, which Escape presses as well. `close: hide` just closes the dialog; a function of
   * your own may ask first. If the dialog has a Cancel button in its foot instead, write that one as
   * `onEscape(button(...))`.
   */
  close?: (layer: HTMLElement) => void;
  /** The row at the bottom: a `.message` line if needed, then the buttons. The main button comes last. */
  foot?: Child;
  /**
   * Wide: 760 px. Sheet: 880 px, for a step on top of a full dialog. Full: 1180 px and as high as the window, for a
   * large screen; its body has no padding and is drawn with the parts in drawn.ts. A feature's own style sheet can
   * change the width with `--wide`.
   */
  size?: 'wide' | 'sheet' | 'full';
  /**
   * Makes the dialog a form: Enter in a field submits it, and the browser validates the fields. If this returns a
   * promise, the submit button is busy until the promise ends.
   */
  onsubmit?: () => unknown;
}

/**
 * Builds a dialog and adds it to the page, still hidden. `layer.hidden = false` opens it and `layer.hidden = true`
 * closes it. layers.ts and escape.ts handle the focus, Tab, Escape and whatever is under the dialog.
 */
export function dialog(parts: DialogParts): HTMLElement {
  const { id, prefix, title, body, about, beside, sign, search, close, foot, size, onsubmit } = parts;
  if (search) search.autofocus = true;
  const heading = h(`h2#${prefix ?? id}Title`, title);
  const closer =
    close && onEscape(button('Close', () => close(layer), search || beside != null ? '' : 'push'));
  if (closer && prefix) closer.id = `${prefix}Close`;
  const inside = [
    h(
      'div.modal-head',
      sign,
      about == null ? heading : h('div.modal-title', heading, h('p.hint', about)),
      search && h('div.modal-search', search),
      beside != null && h('div.row', beside),
      closer,
    ),
    h('div.modal-body', { id: prefix && `${prefix}Body` }, body),
    foot != null && h('div.modal-foot', foot),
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

/** Opens a dialog on top of any other open one: of several dialogs, the last in the page is on top. */
export function openOver(layer: HTMLElement): void {
  document.body.append(layer);
  layer.hidden = false;
  // Not left to the next frame: the caller may focus a field in the dialog next, and closing the dialog has to restore
  // the focus from before.
  syncInert();
}
