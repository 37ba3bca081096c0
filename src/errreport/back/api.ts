import { homedir, hostname, userInfo } from 'node:os';
import { isMac } from '../../base/back/platform.js';
import { fromCrash, fromError, fromTraceback, type Process } from '../core/report.js';
import { redact as redactFor } from '../core/redact.js';
import type { ScrubEnv } from '../core/scrub_env.js';
import { knownFiles } from './known_files.js';
import { createReporter } from './reporter.js';

let privateTexts: () => string[] = () => [];

function scrubEnv(): ScrubEnv {
  return { user: userName(), host: hostname(), exact: attempt(privateTexts, []), known: knownFiles() };
}

export const reporter = createReporter(scrubEnv, {
  now: Date.now,
  later: (f, ms) => void setTimeout(f, ms).unref(),
});

/** Reports an uncaught error. */
export function capture(kind: 'main' | 'page', error: unknown): boolean {
  return reporter.add((env) => fromError(kind, error, env));
}

const TRACEBACK = 'Traceback (most recent call last):';

/** Reports the errors in the 3D engine's output, which may contain several tracebacks. */
export function engine(output: string, area?: string): boolean {
  const tracebacks = output.slice(-20_000).split(TRACEBACK).slice(1, 6);
  const kept = tracebacks.map((text) => reporter.add((env) => fromTraceback(TRACEBACK + text, env, area)));
  return kept.includes(true);
}

/** Reports a process of the desktop that has crashed. */
export function crash(
  which: Process,
  details: { reason?: unknown; exitCode?: unknown; type?: unknown },
): void {
  reporter.add(() => fromCrash(which, details));
}

/** Sets a function that returns private texts. They are removed from every report. */
export function setPrivate(texts: () => string[]): void {
  privateTexts = texts;
}

/** Removes the owner's folders and names from a support report. */
export function redact(text: string): string {
  return redactFor(text, { home: homedir(), user: userName(), mac: isMac() });
}

function userName(): string {
  return attempt(() => userInfo().username, '');
}

function attempt<T>(ask: () => T, otherwise: T): T {
  try {
    return ask();
  } catch {
    return otherwise;
  }
}
