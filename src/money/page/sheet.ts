import type { Child } from '../../base/page/dom.js';
import { button } from '../../base/page/kit/controls.js';
import { dialog, openOver } from '../../base/page/kit/dialog.js';
import { onEscape } from '../../base/page/kit/escape.js';

/** One step over the shop. It is made anew each time, so that nothing of the last one is in it. */
export function openSheet(parts: {
  id: string;
  title: string;
  about?: string;
  body: Child;
  foot: Child;
  onclose?: () => void;
}): () => void {
  const { onclose, ...others } = parts;
  const close = () => {
    layer.hidden = true;
    layer.remove();
    onclose?.();
  };
  const layer = dialog({ ...others, size: 'sheet', beside: onEscape(button('Cancel', close)) });
  openOver(layer);
  layer.querySelector<HTMLElement>('.modal-body :is(select, input, textarea)')?.focus();
  return close;
}
