import { PlainError } from '../core/plain_error.js';
import type { Log } from './log.js';
import { isRecord, type Failure } from '../core/result.js';
import { isMac, PLAT, userPath, words } from './platform.js';
import { wasStopped } from './stopped.js';

/** The folder of the owner's files, as their file manager shows it. */
export const WHERE = userPath('Pelmora');

const SOMETHING = 'Something went wrong. Try again, or restart Pelmora.';

/** Node's error code when iCloud can't download a file that it keeps online. */
export const ICLOUD = 'Unknown system error -11';

/** Returns the message for a file-system error, or null for any other error. */
export function fsPlain(error: unknown, folder = WHERE, platform = PLAT): string | null {
  switch (codeOf(error, platform)) {
    case 'EACCES':
    case 'EPERM':
      return `${words(platform).system} didn't let Pelmora save in ${folder}. ${allow(platform)}, then try again.`;
    case 'ENOSPC':
      return 'Your disk is full. Free up some space, then try again.';
    case 'EROFS':
      return sentence(`${folder} can't be written to right now. Check the drive, then try again.`);
    case 'EBUSY':
      return 'Another program is using that file right now. Close it, then try again.';
    case 'UNKNOWN':
      // Node's error code when OneDrive can't download a file that it keeps online.
      return platform === 'win32'
        ? "Windows couldn't open that file. If OneDrive keeps it online, check that OneDrive is running and you're on the internet, then try again."
        : null;
    case ICLOUD:
      return "Your Mac couldn't open that file. If iCloud keeps it online, check that you're on the internet, then try again.";
    case 'ENOENT':
    case 'ENOTDIR':
    case 'EEXIST':
    case 'EISDIR':
      return `${/^th(?:e|at) /.test(folder) ? sentence(folder) : `The folder ${folder}`} is missing or can't be used (something else may have the same name). Check it in ${words(platform).fileManager}, then try again.`;
    default:
      return null;
  }
}

/**
 * Returns the error's code. On Windows, replacing or deleting a file that another program has open fails with EPERM or
 * EACCES, which becomes EBUSY here. For a new file, the same codes mean that its folder is protected.
 */
function codeOf(error: unknown, platform: string): unknown {
  if (!isRecord(error)) return undefined;
  const { code, syscall } = error;
  const held = ['rename', 'unlink', 'rmdir', 'rm'].includes(String(syscall));
  return platform === 'win32' && held && (code === 'EPERM' || code === 'EACCES') ? 'EBUSY' : code;
}

function allow(platform: string): string {
  if (isMac(platform))
    return 'Open System Settings › Privacy & Security › Files & Folders, turn on Documents for Pelmora';
  return platform === 'linux'
    ? "Check that you may write there (the folder's permissions)"
    : 'If your antivirus or "Controlled folder access" protects your Documents folder, allow Pelmora (Pelmora.exe) there';
}

const sentence = (words: string) => words[0].toUpperCase() + words.slice(1);

/**
 * Returns the message that the owner sees: the error's own if it was written for them, advice for a file error such as
 * a full disk, else the fallback.
 */
export function plain(error: unknown, fallback = SOMETHING, folder = WHERE): string {
  if ((error instanceof PlainError || wasStopped(error)) && error.message) return error.message;
  return fsPlain(error, folder) ?? fallback;
}

export function userErr(log: Log, tag: string, error: unknown, fallback?: string, folder?: string): string {
  log(tag, error);
  return plain(error, fallback, folder);
}

export interface FailureWords {
  /** The message if nothing more specific is known. */
  sorry?: string;
  /** The folder that was written to, for messages about a missing permission and the like. */
  folder?: string;
}

/**
 * Turns an error into the result that the page gets. An unexpected error is also logged: it is a bug, not something
 * that the owner did.
 */
export function failure(
  log: Log,
  what: string,
  error: unknown,
  { sorry = 'Something went wrong. Try again.', folder = "the app's data folder" }: FailureWords = {},
): Failure & { error: string } {
  const stopped = wasStopped(error);
  const expected = stopped || (error instanceof PlainError && error.cause === undefined);
  if (!expected) log(what, error);
  return { ok: false, ...(stopped && { stopped }), error: plain(error, sorry, folder) };
}
