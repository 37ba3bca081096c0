import { fields, list, text } from '../../base/core/read.js';
import { CODE_FILE, type ScrubEnv } from './scrub_env.js';
import { scrubFrame, scrubText } from './scrub.js';
import { scrubPaths } from './scrub_paths.js';

/** A failure without its private data, as it is saved and sent. */
export interface ErrorReport {
  sig: string;
  area: string;
  name: string;
  message: string;
  /** Innermost frame first. */
  stack: string;
  /** How often it happened since it was last sent. */
  count: number;
}

/** A report without its signature and count. */
export type Failure = Omit<ErrorReport, 'sig' | 'count'>;

export const MAX_PENDING = 30;
export const MAX_PER_DAY = 20;
export const MAX_COUNT = 1000;
const MAX_FRAMES = 12;
const MAX_MSG = 300;
const MAX_STACK = 2000;

const TRACEBACK = 'Traceback (most recent call last):';

export function fromError(kind: 'main' | 'page', error: unknown, env: ScrubEnv): Failure {
  const { message, name, stack, constructor } = (error ?? {}) as Partial<Error> & {
    constructor?: { name?: string };
  };
  if (typeof message !== 'string')
    return {
      area: kind,
      name: kind === 'page' ? 'UnhandledRejection' : 'NonErrorThrown',
      message: "A value that isn't an Error was thrown (its contents are not sent).",
      stack: '',
    };
  const frames = text(stack)
    .slice(0, 20_000)
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line.startsWith('at '))
    .slice(0, MAX_FRAMES)
    .map((line) => scrubFrame(line, env).slice(0, 200));
  return {
    area: areaOf(kind, frames),
    name: className(name || constructor?.name),
    message: oneLine(message, env),
    stack: frames.join('\n').slice(0, MAX_STACK),
  };
}

/**
 * Returns null if there is no traceback, or if it comes from code that an AI wrote for a task, because that may
 * contain the task's text.
 */
export function fromTraceback(output: string, env: ScrubEnv, area?: string): Failure | null {
  const recent = output.slice(-6000);
  const start = recent.lastIndexOf(TRACEBACK);
  if (start < 0) return null;

  const frames: { script: string; line: string }[] = [];
  let exception = '';
  for (const line of recent.slice(start + TRACEBACK.length).split(/\r?\n/)) {
    const [, file, at, where] = /^\s*File "([^"]*)", line (\d+), in (.+)$/.exec(line) ?? [];
    if (file !== undefined) {
      if (file.trim().startsWith('<')) return null;
      const place = scrubPaths(file, env.known);
      const name = /^[\w.<>]{1,60}$/.test(where!.trim()) ? where!.trim() : '?';
      frames.push({
        script: /^([a-z0-9_]{1,30})\.py$/.exec(place)?.[1] ?? '',
        line: `at ${name} (${place}:${at})`,
      });
    } else if (/^\S/.test(line)) {
      exception = line.trimEnd();
      break;
    }
  }
  if (frames.length === 0 || !exception) return null;

  frames.reverse();
  const [, name, message] = /^([A-Za-z_][\w.]{0,59})(?:: ?(.*))?$/.exec(exception) ?? [];
  const script = frames.find((frame) => frame.script)?.script;
  return {
    area: area ?? (script ? `engine/${script}` : 'engine'),
    name: name ? className(name.split('.').at(-1)) : 'PythonError',
    message: oneLine(name ? (message ?? '') : exception, env),
    stack: frames
      .slice(0, MAX_FRAMES)
      .map((frame) => frame.line)
      .join('\n')
      .slice(0, MAX_STACK),
  };
}

export type Process = 'page' | 'gpu' | 'helper';

export function fromCrash(
  process: Process,
  details: { reason?: unknown; exitCode?: unknown; type?: unknown } = {},
): Failure {
  const reason = /^[a-z-]{1,30}$/.test(text(details.reason)) ? text(details.reason) : 'unknown';
  const code = Number.isInteger(details.exitCode) ? ` (exit code ${String(details.exitCode)})` : '';
  const type = /^[A-Za-z -]{1,30}$/.test(text(details.type)) ? text(details.type).replace(/[ -]/g, '') : '';
  return {
    area: `crash/${process}`,
    name: process === 'page' ? 'PageCrash' : `${type || 'Helper'}Crash`,
    message: reason + code,
    stack: '',
  };
}

/**
 * Returns the text that is hashed for the signature. Line numbers and other numbers are left out, so that repeats of
 * a failure have the same signature.
 */
export function signedText({ area, name, message, stack }: Failure): string {
  return [area, name, message.replace(/\d+/g, '#'), stack.replace(/:\d+/g, '')].join('|');
}

const SIGNATURE = /^[0-9a-f]{16}$/;

/** The content of the file with the reports. */
export interface Reports {
  on: boolean;
  pending: ErrorReport[];
  /** The UTC day that `sent` belongs to. */
  day: string;
  sent: string[];
}

/** Returns valid content, whatever the file contains. If reports are off, the pending ones are dropped. */
export function clean(content: unknown, today: string): Reports {
  const file = fields(content);
  const on = file.on === true;
  const day = /^\d{4}-\d\d-\d\d$/.test(text(file.day)) ? text(file.day) : '';
  const signed = (sig: unknown): sig is string => SIGNATURE.test(text(sig));
  return {
    on,
    day,
    sent: day === today ? list(file.sent).filter(signed).slice(0, MAX_PER_DAY) : [],
    pending: on
      ? list(file.pending)
          .slice(0, MAX_PENDING)
          .map(fields)
          .filter((report) => signed(report.sig))
          .map((report) => ({
            sig: text(report.sig),
            area: text(report.area).slice(0, 40),
            name: className(text(report.name)),
            message: text(report.message).slice(0, MAX_MSG),
            stack: text(report.stack).slice(0, MAX_STACK),
            count: Math.min(MAX_COUNT, Math.max(1, Math.floor(Number(report.count)) || 1)),
          }))
      : [],
  };
}

function areaOf(kind: string, frames: string[]): string {
  const file = new RegExp(`(?<![\\w.-])([a-z0-9_-]{1,30})\\.${CODE_FILE}:\\d`);
  const names = frames.map((frame) => file.exec(frame)?.[1]);
  const where = names.find((name) => name && name !== 'errreport');
  return where ? `${kind}/${where}` : kind;
}

function className(name: unknown): string {
  return /^[A-Za-z][\w.]{0,59}$/.test(text(name)) ? text(name) : 'Error';
}

function oneLine(message: string, env: ScrubEnv): string {
  return scrubText(message, env).replace(/\n+/g, ' ').slice(0, MAX_MSG);
}
