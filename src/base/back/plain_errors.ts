import { PlainError } from '../core/plain_error.js';
import type { Log } from './log.js';
import { isRecord, type Failure } from '../core/result.js';
import { isMac, PLAT, userPath, words } from './platform.js';
import { wasStopped } from './stopped.js';

/** Where Pelmora keeps its work, as the owner sees it. */
export const WHERE = userPath('Pelmora');

const SOMETHING = 'Something went wrong. Try again, or restart Pelmora.';

/** How Node calls it when iCloud can't bring a file that was taken off the Mac to save space. */
export const ICLOUD = 'Unknown system error -11';

/** The owner's sentence for a file-system failure, or null when the error is none. */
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
      // How Node calls it when OneDrive can't bring a file that it keeps online.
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

/** Windows calls it forbidden to replace or remove a file that another program holds. Protected folders refuse new files. */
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

/** The sentence the owner reads for a failure: one that was written for them, or what a full disk and the like mean. */
export function plain(error: unknown, fallback = SOMETHING, folder = WHERE): string {
  if ((error instanceof PlainError || wasStopped(error)) && error.message) return error.message;
  return fsPlain(error, folder) ?? fallback;
}

/** Logs a failure and gives the sentence the owner reads instead. */
export function userErr(log: Log, tag: string, error: unknown, fallback?: string, folder?: string): string {
  log(tag, error);
  return plain(error, fallback, folder);
}

export interface FailureWords {
  /** What the owner reads when nobody can say more. */
  sorry?: string;
  /** Where the work wanted to write, as a full or locked disk is told. */
  folder?: string;
}

/** A failure as the page gets it. What wasn't written for the owner is a fault of ours and goes to the log. */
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
