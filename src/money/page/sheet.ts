import type { Child } from '../../base/page/dom.js';
import { button } from '../../base/page/kit/controls.js';
import { dialog, openOver } from '../../base/page/kit/dialog.js';
import { onEscape } from '../../base/page/kit/escape.js';

/**
 * Opens a dialog above My shop, and returns a function that closes it. It is created anew each time, so that nothing
 * remains from the last one.
 */
export function openSheet(parts: {
  id: string;
  title: string;
  about?: string;
  body: Child;
  foot: Child;
  onclose?: () => void;
  /** Called when the owner cancels. If it returns false, the dialog stays open. */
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
