import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { scrubSecrets } from '../core/scrub_secrets.js';

export type Log = (...parts: unknown[]) => void;

const FULL = 512 * 1024;
const LONGEST_ENTRY = 4000;

/** The support log: errors and events, never task text or keys. It never throws, so every error path may use it. */
export function openLog(folder: () => string, now: () => number = Date.now): Log {
  return (...parts) => {
    try {
      const path = join(folder(), 'pelmora.log');
      mkdirSync(folder(), { recursive: true });
      startNewWhenFull(path);
      const text = withPaths(parts.map(asText).join(' '));
      const entry = scrubSecrets(text.slice(0, 5 * LONGEST_ENTRY)).slice(0, LONGEST_ENTRY);
      appendFileSync(path, `${new Date(now()).toISOString()} ${entry}\n`);
    } catch {
      // A full disk or a locked log loses lines, nothing else.
    }
  };
}

function startNewWhenFull(path: string): void {
  try {
    if (statSync(path).size > FULL) renameSync(path, `${path}.old`);
  } catch {
    // No log yet, or somebody reads it: go on with the same file.
  }
}

function asText(part: unknown): string {
  if (part instanceof Error)
    // The raw reason behind a sentence for the owner.
    return `${part.stack ?? part.message}${part.cause === undefined ? '' : ` because of ${asText(part.cause)}`}`;
  return typeof part === 'string' ? part : (JSON.stringify(part) ?? '');
}

/**
 * A stack names our own code by web addresses. On Windows `scrubSecrets` would take most of one for a key, and the
 * support report doesn't find the account's name in "Ann%20Lee": so they are written as paths.
 */
function withPaths(text: string): string {
  return text.replace(/file:\/\/\/([a-z]:[^\s)]+)/gi, (address, path: string) => {
    try {
      return decodeURI(path).replaceAll('/', '\\');
    } catch {
      return address;
    }
  });
}
