import { h, type Child } from '../dom.js';
import { busyWhile } from './busy.js';
import { button } from './controls.js';
import { onEscape } from './escape.js';
import { syncInert } from './layers.js';

interface DialogParts {
  id: string;
  /** Gives the title, the body and Close ids that begin with it. */
  prefix?: string;
  title: string;
  body: Child;
  /** One line under the title; a low window leaves it out. */
  about?: Child;
  /** More buttons in the head, before Close. */
  beside?: Child;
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
   * Wide: 760 px. Sheet: 880 px, for a step that lies over a full one. Full: 1180 px and as high as the window, for a
   * screen of its own; its body has no padding and is drawn from the parts in drawn.ts. `--wide` in a feature's own
   * style sheet changes the width.
   */
  size?: 'wide' | 'sheet' | 'full';
  /** Makes the box a form, so that Enter in a field sends it and the fields check themselves. A promise keeps its button busy. */
  onsubmit?: () => unknown;
}

/**
 * Makes a dialog, still hidden, as a layer of the page. `box.hidden = false` opens it and `box.hidden = true`
 * closes it; the page's frame does the rest (focus, Tab, Escape, what lies under it).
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

/** Opens a dialog over another one that may be open: among dialogs the last in the page lies on top. */
export function openOver(layer: HTMLElement): void {
  document.body.append(layer);
  layer.hidden = false;
  // At once: whoever opens it may put the focus into it next, and closing it must find the way back.
  syncInert();
}
