import { BrowserWindow, protocol, session } from 'electron';
import { readFile } from 'node:fs/promises';
import type { HiddenOptions, HostPage } from '../host.js';
import { pageOf, preload } from './page.js';
import { permitNothing } from './permissions.js';

const schemes: string[] = [];
let opened = 0;

export function privateScheme(name: string): string {
  schemes.push(name);
  // Each call replaces the previous one, so all schemes are registered again.
  protocol.registerSchemesAsPrivileged(
    schemes.map((scheme) => ({
      scheme,
      privileges: { standard: true, secure: true, supportFetchAPI: true, stream: true },
    })),
  );
  return `${name}://app`;
}

export function openHidden(o: HiddenOptions): HostPage {
  const scheme = new URL(o.url).protocol;
  // Without "persist:" in its name, a partition exists only in memory.
  const own = session.fromPartition(`hidden-${++opened}`);
  permitNothing(own);
  own.protocol.handle(scheme.slice(0, -1), async ({ method, url }) => {
    const { status, headers, file } = o.serve(method, url);
    const body = file ? new Uint8Array(await readFile(file)) : null;
    return new Response(body, { status, headers });
  });
  own.webRequest.onBeforeRequest(({ url }, answer) =>
    answer({ cancel: ![scheme, 'blob:', 'data:'].includes(new URL(url).protocol) }),
  );
  const window = new BrowserWindow({
    show: false,
    webPreferences: { session: own, preload: preload(o.bridge), sandbox: true, backgroundThrottling: false },
  });
  window.webContents.setWindowOpenHandler(() => ({ action: 'deny' }));
  void window.loadURL(o.url);
  return pageOf(window);
}
