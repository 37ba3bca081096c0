import { isRecord, type Fields } from '../../base/core/result.js';

const KiB = 1024;
const MiB = 1024 * KiB;

export interface FileRule {
  name: string;
  /** Bytes. */
  largest: number;
  accepts: (content: unknown) => boolean;
}

const listOrNone = (value: unknown) => value === undefined || Array.isArray(value);
const recordOrNone = (value: unknown) => value === undefined || isRecord(value);

/** A record whose named members are of the right kind wherever they are present. */
function record(lists: string[] = [], records: string[] = [], more: (r: Fields) => boolean = () => true) {
  return (content: unknown) =>
    isRecord(content) &&
    lists.every((name) => listOrNone(content[name])) &&
    records.every((name) => recordOrNone(content[name])) &&
    more(content);
}

const rule = (name: string, largest: number, accepts: FileRule['accepts'] = isRecord): FileRule => ({
  name,
  largest,
  accepts,
});

export const STATE = rule('state.json', 300 * MiB);
export const STATE_BACKUP = rule('state.bak.json', 300 * MiB);

/** What an office consists of, in the order in which it is copied. The 3D engine stays behind. */
export const FILES: readonly FileRule[] = [
  STATE,
  STATE_BACKUP,
  rule('prefs.json', MiB),
  rule('window.json', 64 * KiB),
  rule(
    'vault.json',
    4 * MiB,
    record([], [], ({ enc }) => typeof enc === 'string' && /^[A-Za-z0-9+/=]{16,}$/.test(enc)),
  ),
  rule('Local State', 8 * MiB),
  rule(
    'device.json',
    64 * KiB,
    record([], [], ({ id }) => typeof id === 'string' && /^[\w-]{8,80}$/.test(id)),
  ),
  rule('printers.json', 4 * MiB, record(['printers'])),
  rule('prints.json', 4 * MiB, record(['prints'])),
  rule('research.json', 4 * MiB),
  rule('design_usage.json', 4 * MiB),
  rule('error_reports.json', 4 * MiB),
  rule('personalize.json', 16 * MiB),
  rule('libphoto_index.json', 64 * MiB),
  rule('drafts_pending.json', 4 * MiB, (content) => isRecord(content) || Array.isArray(content)),
  rule(
    'money.json',
    64 * MiB,
    record(
      ['spools', 'parts', 'packaging', 'products', 'orders', 'alerted'],
      ['settings', 'fees'],
      ({ v }) => v === undefined || (Number.isInteger(v) && Number(v) >= 0 && Number(v) <= 999),
    ),
  ),
  rule('watch.json', MiB, record([], ['settings', 'spend', 'day', 'feedback'])),
  rule(
    'watch_history.json',
    8 * MiB,
    record([], [], ({ items }) => Array.isArray(items) && items.length <= 1000 && items.every(isRecord)),
  ),
];

/** These only make sense together: the second opens the first, and the third is the computer's id in it. */
export const KEY_SET = ['vault.json', 'Local State', 'device.json'];

/** Put in place as one, or not at all. Every other file is a group of its own. */
export const GROUPS: readonly string[][] = [[STATE.name, STATE_BACKUP.name], KEY_SET];

export const PHOTOS = {
  folder: 'Library photos',
  name: /^[\da-f]{64}\.(?:png|jpg)$/,
  largest: 40 * MiB,
  most: 20_000,
  mostBytes: 4096 * MiB,
};
