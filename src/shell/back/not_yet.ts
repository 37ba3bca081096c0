import { PLM } from '../core/plm.js';
import type { Channels } from './channels.js';

const error = "This part of Pelmora isn't available in this version yet.";

/** Handles every call that no feature handles, so that the page gets a message for the owner instead of an error. */
export function answerRest(channels: Channels): void {
  for (const group of Object.values(PLM))
    for (const { kind, channel } of Object.values(group))
      if (kind === 'call' && !channels.has(channel)) channels.handle(channel, () => ({ ok: false, error }));
}
