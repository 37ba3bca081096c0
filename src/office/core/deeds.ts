import { sysText } from '../../base/core/system_words.js';
import type { InboxItem, TeamEntry } from './state.js';

/** What can be done with an Inbox entry. `change`: the agent answers a message, or does the piece again. */
export type Deed = 'change' | 'retry' | 'approve' | 'report' | 'make3d' | 'phone';

const FAILED = sysText`That task couldn't be finished. Click Try again on your PC.`;

/**
 * Empty, or why an entry doesn't allow it. The Inbox leaves such a button out; who asks from elsewhere gets the
 * sentence.
 */
export function whyNot(deed: Deed, { kind, error, studio, model, pics }: InboxItem): string {
  if (deed === 'retry') return error ? '' : 'That task is done.';
  if (error) return FAILED;
  switch (deed) {
    case 'change':
      // It holds buyers' words, which no AI may read.
      if (kind === 'biz') return sysText`That can't be sent back. It goes on by its own buttons on your PC.`;
      return studio
        ? sysText`That was made in the 3D Studio. Click Make another on your PC to change it.`
        : '';
    case 'report':
      return kind === 'biz' ? 'No AI answer stands in there.' : '';
    case 'make3d':
      return kind === 'img' ? '' : "That isn't a picture.";
    case 'phone':
      if (kind === '3d') return model?.blend ? '' : sysText`That model was removed on your PC.`;
      return kind === 'img' && pics?.length ? '' : 'There is no file to send.';
    default:
      return '';
  }
}

interface Office {
  team: Readonly<Record<string, TeamEntry>>;
  ids: readonly string[];
}

/** Who works on an entry again: its agent, but a model is for whoever builds in 3D. Nobody, when its agent has left. */
export function workerFor(
  { id, kind }: Pick<InboxItem, 'id' | 'kind'>,
  { team, ids }: Office,
): string | undefined {
  const designer = kind === '3d' && !team[id]?.t3d && ids.find((one) => team[one]?.t3d);
  return designer || ids.find((one) => one === id);
}
