import type { InboxItem } from '../../core/state.js';
import { S } from '../state/office.js';

/** Shows a desktop notification for a new result, unless the owner is looking at the office. */
export function notifyDone(item: InboxItem | undefined): void {
  if (!item || S.settings.notify === false || (!document.hidden && document.hasFocus())) return;
  const name = S.team[item.id]?.name || 'An agent';
  const title = item.error ? `${name} couldn't finish` : `${name} finished`;
  plm.app.notify(title, item.task.slice(0, 120)).catch(() => {});
}

/** Counts an event, if the owner shares usage counts. Pass fixed words and agent ids only, never the owner's text. */
export function track(event: string): void {
  if (S.settings.share === true) plm.app.track(event).catch(() => {});
}
