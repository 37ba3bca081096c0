import { isRecord, type Fields } from './result.js';

const MiB = 1024 * 1024;

/** Names under which sync keeps the records of data files. sync/back/data_files.ts reads and changes these records. */
export const SYNCED = ['office', 'shop', 'uses'] as const;

/**
 * Where an imported file comes from. A backup may come from a stranger. Another installation on this computer belongs
 * to the owner.
 */
export type Origin = 'backup' | 'installation';

/**
 * A JSON file in the data folder. Its feature declares it once, in its core/data.ts, and shell/core/data_files.ts lists
 * all of them. The declaration controls backups, the import of an office, sync and repair.
 */
export interface DataFile<Name extends string = string> {
  readonly name: Name;
  /**
   * The owner's words for the content, such as "saved lamps", to report that the file was damaged. Without them, a
   * damaged file is replaced silently, unless the feature reports it itself, as the office does.
   */
  readonly damaged?: string;
  /**
   * Describes the owner's data in the file, such as "150 orders". The owner is shown this before another file replaces
   * it. Empty texts are ignored.
   */
  readonly holds?: (content: Fields) => string[];
  /** The file's name in a backup. Without it, backups leave the file out. */
  readonly backup?: string;
  /** The name under which sync keeps the file's records. Without it, the file doesn't sync. */
  readonly sync?: (typeof SYNCED)[number];
  /** The file belongs to this installation, so importing an office leaves it out. */
  readonly stays?: boolean;
  /** Files of one group are imported together or not at all. */
  readonly group?: 'office' | 'keys';
  /**
   * Merges an imported file with the existing one, for instance so that an import can't undo what was spent this month.
   */
  readonly merged?: (next: Fields, here: Fields, origin: Origin) => Fields;
  /** Whether content from another installation is valid. */
  readonly accepts: (content: unknown) => boolean;
  /** In bytes. */
  readonly largest: number;
}

/** Converts the paths in a file's content: to ones that are valid on any computer, and back to this computer's. */
export interface Paths {
  toFile: <T>(content: T) => T;
  fromFile: <T>(content: T) => T;
}

export const AS_THEY_ARE: Paths = { toFile: (content) => content, fromFile: (content) => content };

type Declared<Name extends string> = Omit<DataFile<Name>, 'accepts' | 'largest' | 'damaged' | 'backup'> & {
  accepts?: DataFile['accepts'];
  largestMiB?: number;
} & (
    | { damaged?: undefined; backup?: string }
    // The owner would also miss such a file after a restore, so its declaration has to say whether backups include it.
    | { damaged: string; backup: string | false }
  );

export function dataFile<const Name extends string>({
  accepts = isRecord,
  largestMiB = 4,
  backup,
  ...file
}: Declared<Name>): DataFile<Name> {
  return { ...file, ...(backup && { backup }), accepts, largest: largestMiB * MiB };
}

/** Accepts an object whose named members are arrays (`lists`) or objects (`records`). Any of them may be missing. */
export function record(
  lists: readonly string[] = [],
  records: readonly string[] = [],
  more: (content: Fields) => boolean = () => true,
): DataFile['accepts'] {
  const every = (content: Fields, names: readonly string[], test: (value: unknown) => boolean) =>
    names.every((name) => content[name] === undefined || test(content[name]));
  return (content) =>
    isRecord(content) &&
    every(content, lists, Array.isArray) &&
    every(content, records, isRecord) &&
    more(content);
}

/** "1 order" or "150 orders"; '' if there are none. */
export function some(things: unknown, one: string, many = `${one}s`): string {
  const n = Array.isArray(things) ? things.length : 0;
  return n > 0 ? `${n} ${n === 1 ? one : many}` : '';
}
