import { arch, platform, release } from 'node:os';
import { answer, type ModuleContext } from '../../base/back/context.js';
import { makerApi } from '../../base/back/maker.js';
import { fields, text } from '../../base/core/read.js';
import { isRecord } from '../../base/core/result.js';
import type { ErrreportCalls } from '../core/channels.js';
import { capture, reporter } from './api.js';
import type { Post } from './reporter.js';

const choice = () => ({ ok: true as const, on: reporter.isOn(), unsaved: reporter.unsaved() });

export function register(ctx: ModuleContext): void {
  reporter.start({ data: ctx, post: postTo(`${makerApi(ctx.app.packaged)}/error-report`, ctx.app.version) });
  answer<ErrreportCalls>(ctx, 'errreport', {
    get: choice,
    set(given) {
      reporter.turn(fields(given).on === true);
      return choice();
    },
    error: (given) => ({ ok: true, kept: isRecord(given) && capture('page', pageError(given)) }),
  });
}

/** Returns the page's error as it came over the bridge, or null if the thrown value wasn't an Error. */
function pageError(given: Record<string, unknown>): unknown {
  if (given.isError !== true || typeof given.message !== 'string') return null;
  return {
    name: text(given.name).slice(0, 80) || 'Error',
    message: given.message.slice(0, 4000),
    stack: text(given.stack).slice(0, 12_000),
  };
}

export function osLine(system: string = platform(), version = release(), processor: string = arch()): string {
  const name = { win32: 'windows', darwin: 'mac', linux: 'linux' }[system] ?? 'other';
  const number = /^[\d.]{1,24}/.exec(version)?.[0] ?? '0';
  return [name, number, ...(['x64', 'arm64', 'ia32'].includes(processor) ? [processor] : [])].join(' ');
}

function postTo(url: string, version: string): Post {
  return async (reports) => {
    try {
      const response = await fetch(url, {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify({ v: 1, app: version.slice(0, 20), os: osLine(), reports }),
        signal: AbortSignal.timeout(15_000),
      });
      return { status: response.status, retryAfter: Number(response.headers.get('retry-after')) || 0 };
    } catch {
      return { status: 0 };
    }
  };
}
