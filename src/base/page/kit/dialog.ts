import { h, type Child } from '../dom.js';

export interface DialogParts {
  id: string;
  title: string;
  body: Child;
  /** The row at the bottom: a `.message` line if there is one, then the buttons, the main one last. */
  foot?: Child;
  /** Wide: about 760 px. Full: most of the window. */
  size?: 'wide' | 'full';
  /** Makes the box a form, so that Enter in a field sends it and the fields check themselves. */
  onsubmit?: () => void;
}

/**
 * Makes a dialog, still hidden, as a layer of the page. `box.hidden = false` opens it and `box.hidden = true`
 * closes it; the page's frame does the rest (focus, Tab, Escape, what lies under it).
 */
export function dialog({ id, title, body, foot, size, onsubmit }: DialogParts): HTMLElement {
  const inside = [
    h('header.modal-head', {}, h(`h2#${id}Title`, {}, title)),
    h('div.modal-body', {}, body),
    foot != null && h('footer.modal-foot', {}, foot),
  ];
  const box = onsubmit
    ? h(
        'form.modal-box',
        {
          class: size,
          onsubmit: (event) => {
            event.preventDefault();
            onsubmit();
          },
        },
        inside,
      )
    : h('div.modal-box', { class: size }, inside);
  const layer = h(
    `div.modal#${id}`,
    { hidden: true, role: 'dialog', 'aria-modal': 'true', 'aria-labelledby': `${id}Title` },
    box,
  );
  document.body.append(layer);
  return layer;
}

/** Opens a dialog over another one that may be open: among dialogs the last in the page lies on top. */
export function openOver(layer: HTMLElement): void {
  document.body.append(layer);
  layer.hidden = false;
}
