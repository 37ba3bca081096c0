import type { Log } from '../../base/back/context.js';
import { SUPPORT_EMAIL, SUPPORT_PAGE } from '../../base/core/maker.js';
import { fields } from '../../base/core/read.js';
import type { Failure } from '../../base/core/result.js';
import type { DesktopHost } from '../../desktop/back/api.js';
import { allowedOpen, build, REPORT_FAILED } from '../core/report.js';

/**
 * The Microsoft Store requires a way to report AI answers. Set this to true to offer it in the direct download, too.
 */
const DIRECT_DOWNLOAD_REPORT = false;

export function enabled(store: boolean): boolean {
  return store || DIRECT_DOWNLOAD_REPORT;
}

type Answer = { ok: true; text: string; fits: boolean; email: string } | (Failure & { text?: string });

const NOT_OPENED = {
  email: 'No email app opened. Copy the report and paste it on the support page instead.',
  page: "The support page didn't open.",
};

/** Writes the report and opens the owner's email app or the support page. Pelmora itself doesn't send anything. */
export async function reportAi(
  host: Pick<DesktopHost, 'version' | 'openExternal'>,
  log: Log,
  store: boolean,
  about: unknown,
  how: unknown,
): Promise<Answer> {
  if (!enabled(store)) return { ok: false, error: REPORT_FAILED };
  try {
    const { text, mailto, fits } = build(fields(about), { version: host.version, store, now: Date.now() });
    if (how === 'email' || how === 'page') {
      const link = how === 'email' ? mailto : SUPPORT_PAGE;
      try {
        if (allowedOpen(link)) await host.openExternal(link);
      } catch (error) {
        log('report ai open', error);
        return { ok: false, text, error: NOT_OPENED[how] };
      }
    }
    return { ok: true, text, fits, email: SUPPORT_EMAIL };
  } catch (error) {
    log('report ai', error);
    return { ok: false, error: REPORT_FAILED };
  }
}
