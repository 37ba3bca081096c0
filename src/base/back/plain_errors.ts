import { PlainError } from '../core/plain_error.js';
import type { Log } from './context.js';
import { isRecord } from '../core/result.js';
import { isMac, PLAT, userPath, words } from './platform.js';

/** Where Pelmora keeps its work, as the owner sees it. */
export const WHERE = userPath('Pelmora');

const SOMETHING = 'Something went wrong. Try again, or restart Pelmora.';

/** The owner's sentence for a file-system failure, or null when the error is none. */
export function fsPlain(error: unknown, folder = WHERE, platform = PLAT): string | null {
  switch (isRecord(error) ? error.code : undefined) {
    case 'EACCES':
    case 'EPERM':
      return isMac(platform)
        ? `macOS didn't let Pelmora save in ${folder}. Open System Settings › Privacy & Security › Files & Folders, turn on Documents for Pelmora, then try again.`
        : `Windows didn't let Pelmora save in ${folder}. If your antivirus or "Controlled folder access" protects your Documents folder, allow Pelmora (Pelmora.exe) there, then try again.`;
    case 'ENOSPC':
      return 'Your disk is full. Free up some space, then try again.';
    case 'EROFS':
      return sentence(`${folder} can't be written to right now. Check the drive, then try again.`);
    case 'EBUSY':
      return 'Another program is using that file right now. Close it, then try again.';
    case 'ENOENT':
    case 'ENOTDIR':
    case 'EEXIST':
    case 'EISDIR':
      return `${/^th(?:e|at) /.test(folder) ? sentence(folder) : `The folder ${folder}`} is missing or can't be used (something else may have the same name). Check it in ${words(platform).fileManager}, then try again.`;
    default:
      return null;
  }
}

const sentence = (words: string) => words[0].toUpperCase() + words.slice(1);

const RAW = [
  /[a-z]:\\/i,
  /(^|[\s"'(])\/[\w.-]+\//,
  /traceback|errno|error:|bpy\./i,
  /\bfile "/i,
  /\bat \S+ \(/i,
  /\.py\b/i,
  /\bE[A-Z]{3,}\b/,
];

/** Whether a message was written for people and may be shown as it is. */
export function isPlain(message: unknown): boolean {
  const text = asText(message);
  return text !== '' && text.length < 400 && !RAW.some((mark) => mark.test(text));
}

/** The sentence the owner reads for a failure. */
export function plain(error: unknown, fallback = SOMETHING, folder = WHERE): string {
  if (error instanceof PlainError && error.message) return error.message;
  const sentence = fsPlain(error, folder);
  if (sentence) return sentence;
  const message = asText(isRecord(error) && error.message != null ? error.message : error);
  return isPlain(message) ? message : fallback;
}

/**
 * For features that throw every sentence for the owner as a PlainError: nothing else is shown, however readable it
 * looks.
 */
export function plainOnly(error: unknown, fallback = SOMETHING, folder = WHERE): string {
  return error instanceof PlainError && error.message ? error.message : (fsPlain(error, folder) ?? fallback);
}

function asText(value: unknown): string {
  try {
    return value == null ? '' : String(value);
  } catch {
    return '';
  }
}

/** Logs a failure and gives the sentence the owner reads instead. */
export function userErr(log: Log, tag: string, error: unknown, fallback?: string, folder?: string): string {
  log(tag, error);
  return plain(error, fallback, folder);
}
