import { PAGE_ORIGIN } from '../../core/messages.js';
import { launch } from './browser.js';
import { Files } from './files.js';
import type { Cdp } from './cdp.js';
import { Site } from './site.js';

const FIRST_PAGE = 'data:text/html,<title>Pelmora</title><body style="background:%23121a31">';

/** A running Chromium that loads only what `site` serves. */
export interface Session {
  cdp: Cdp;
  site: Site;
  files: Files;
  /** The id of the page in the window that Chromium opens by itself. */
  firstPage: Promise<string>;
  /** Allows or forbids the camera. Whatever isn't allowed is refused without a question. */
  grantCamera: (yes: boolean) => Promise<void>;
  end: () => Promise<void>;
}

export function openSession(
  profile: string,
  o: { headless: boolean; underTest: boolean; onEnd: () => void },
): Session {
  const extra = o.underTest ? ['--remote-debugging-port=0', '--use-fake-device-for-media-stream'] : [];
  const { cdp, end } = launch(profile, FIRST_PAGE, { headless: o.headless, extra, onEnd: o.onEnd });
  const site = new Site(cdp);
  const files = new Files(cdp, profile);
  const grantCamera = async (yes: boolean): Promise<void> => {
    const permissions = ['clipboardSanitizedWrite', ...(yes ? ['videoCapture'] : [])];
    await cdp.call('Browser.grantPermissions', { origin: PAGE_ORIGIN, permissions });
  };
  const prepare = async (): Promise<string> => {
    const [{ targetInfos }] = await Promise.all([
      cdp.call<{ targetInfos: { type: string; targetId: string }[] }>('Target.getTargets'),
      cdp.call('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
      cdp.call('Target.setDiscoverTargets', { discover: true }),
      grantCamera(false),
    ]);
    const page = targetInfos.find((t) => t.type === 'page');
    if (!page) throw new Error('Chromium opened no window.');
    return page.targetId;
  };
  const firstPage = prepare();
  // Whoever opens the window gets this error, too. Without this line, it would count as unhandled until then.
  firstPage.catch(() => {});
  return { cdp, site, files, firstPage, grantCamera, end };
}
