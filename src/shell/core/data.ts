import { dataFile, record } from '../../base/core/data_file.js';

export const PREFS_FILE = dataFile({
  name: 'prefs.json',
  damaged: 'sync and start-up settings',
  backup: false,
  largestMiB: 1,
  /** Sync that stops without a word would let two offices drift apart. */
  merged: (next, here) => ({ ...next, ...(here.sync === true && { sync: true }) }),
});
export const WINDOW = dataFile({ name: 'window.json', largestMiB: 1 });

/** The keys only make sense together: the second file opens the first, and the third is the computer's id in it. */
export const VAULT = dataFile({
  name: 'vault.json',
  group: 'keys',
  accepts: record([], [], ({ enc }) => typeof enc === 'string' && /^[A-Za-z0-9+/=]{16,}$/.test(enc)),
});
/** The desktop's own. */
export const LOCAL_STATE = dataFile({ name: 'Local State', group: 'keys', largestMiB: 8 });
export const DEVICE = dataFile({
  name: 'device.json',
  group: 'keys',
  accepts: record([], [], ({ id }) => typeof id === 'string' && /^[\w-]{8,80}$/.test(id)),
});

export const PENDING_DRAFTS = dataFile({
  name: 'drafts_pending.json',
  accepts: (content) => typeof content === 'object' && content !== null,
});
