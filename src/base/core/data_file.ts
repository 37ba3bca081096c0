import { isRecord, type Fields } from './result.js';

const MiB = 1024 * 1024;

/** The files whose records sync, as they are called there; sync/back/data_files.ts tells the records. */
export const SYNCED = ['office', 'shop', 'uses'] as const;

/** A backup may be anybody's; an installation on this computer is the owner's own. */
export type Origin = 'backup' | 'installation';

/**
 * A JSON file in the data folder. Its feature declares it once, in its core/data.ts; shell/core/data_files.ts lists
 * them all. Backups, bringing an office over, sync and repair learn here what to do with it.
 */
export interface DataFile<Name extends string = string> {
  readonly name: Name;
  /**
   * The owner's words for it, for telling that it was found damaged. Without any it begins anew in silence, or tells for
   * itself, as the office does.
   */
  readonly damaged?: string;
  /**
   * What of the owner's is in it, as "150 orders"; empty lines don't count. They are asked before another file takes its
   * place.
   */
  readonly holds?: (content: Fields) => string[];
  /** Where a backup file keeps it. Without it, backups go without. */
  readonly backup?: string;
  /** Where sync keeps its records. */
  readonly sync?: (typeof SYNCED)[number];
  /** It belongs to this installation: an office that is brought over comes without it. */
  readonly stays?: boolean;
  /** Files of one group come over all together or not at all. */
  readonly group?: 'office' | 'keys';
  /** What a file becomes that takes the place of the one here: nothing may undo what was spent this month. */
  readonly merged?: (next: Fields, here: Fields, origin: Origin) => Fields;
  /** What a file of another installation must be like to be taken. */
  readonly accepts: (content: unknown) => boolean;
  /** Bytes. */
  readonly largest: number;
}

/** Changes the paths in a file's content: into ones that hold on any computer, and back into this one's. */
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
    // What the owner has a word for is missed after a restore, too: whether backups have it is never left open.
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

/** A record whose named members are of the right kind wherever they are present. */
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

/** "1 order" or "150 orders"; empty for none. */
export function some(things: unknown, one: string, many = `${one}s`): string {
  const n = Array.isArray(things) ? things.length : 0;
  return n > 0 ? `${n} ${n === 1 ? one : many}` : '';
}
