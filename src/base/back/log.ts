import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { scrubSecrets } from '../core/scrub_secrets.js';

export type Log = (...parts: unknown[]) => void;

const FULL = 512 * 1024;
const LONGEST_ENTRY = 4000;

/**
 * Opens the support log. It holds errors and events, never task text or keys. Logging never throws, so every error
 * handler may use it.
 */
export function openLog(folder: () => string, now: () => number = Date.now): Log {
  return (...parts) => {
    try {
      const path = join(folder(), 'pelmora.log');
      mkdirSync(folder(), { recursive: true });
      startNewWhenFull(path);
      const text = urlsToPaths(parts.map(asText).join(' '));
      const entry = scrubSecrets(text.slice(0, 5 * LONGEST_ENTRY)).slice(0, LONGEST_ENTRY);
      appendFileSync(path, `${new Date(now()).toISOString()} ${entry}\n`);
    } catch {
      // With a full disk or a locked log, only log entries are lost.
    }
  };
}

function startNewWhenFull(path: string): void {
  try {
    if (statSync(path).size > FULL) renameSync(path, `${path}.old`);
  } catch {
    // There is no log yet, or another program has it open: keep writing to the same file.
  }
}

function asText(part: unknown): string {
  if (part instanceof Error)
    // The cause is the technical error behind a message for the owner.
    return `${part.stack ?? part.message}${part.cause === undefined ? '' : ` because of ${asText(part.cause)}`}`;
  return typeof part === 'string' ? part : (JSON.stringify(part) ?? '');
}

/**
 * Stack traces name our own files by URL. On Windows these are turned into paths, because `scrubSecrets` would take
 * most of a URL for a key, and the support report couldn't find the account name in "Ann%20Lee" to remove it.
 */
function urlsToPaths(text: string): string {
  return text.replace(/file:\/\/\/([a-z]:[^\s)]+)/gi, (address, path: string) => {
    try {
      return decodeURI(path).replaceAll('/', '\\');
    } catch {
      return address;
    }
  });
}
