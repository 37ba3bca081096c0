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
  /** Asked before the owner leaves it. */
  mayLeave?: () => Promise<boolean>;
}): () => void {
  const { onclose, mayLeave, ...others } = parts;
  const close = () => {
    layer.hidden = true;
    layer.remove();
    onclose?.();
  };
  const leave = async () => {
    if (!mayLeave || (await mayLeave())) close();
  };
  const layer = dialog({ ...others, size: 'sheet', beside: onEscape(button('Cancel', leave)) });
  openOver(layer);
  layer.querySelector<HTMLElement>('.modal-body :is(select, input, textarea)')?.focus();
  return close;
}
