import { dataFile, record } from '../../base/core/data_file.js';

export const PREFS_FILE = dataFile({
  name: 'prefs.json',
  damaged: 'sync and start-up settings',
  backup: false,
  largestMiB: 1,
  /** An import never turns sync off. The owner wouldn't notice, and the offices on two computers would drift apart. */
  merged: (next, here) => ({ ...next, ...(here.sync === true && { sync: true }) }),
});
export const WINDOW = dataFile({ name: 'window.json', largestMiB: 1 });

/**
 * These three files are only useful together: Local State has the key that decrypts the vault, and device.json has the
 * id of the computer that some of its secrets belong to, such as the paired phones.
 */
export const VAULT = dataFile({
  name: 'vault.json',
  group: 'keys',
  accepts: record([], [], ({ enc }) => typeof enc === 'string' && /^[A-Za-z0-9+/=]{16,}$/.test(enc)),
});
/** Written by the desktop host, not by Pelmora. */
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
