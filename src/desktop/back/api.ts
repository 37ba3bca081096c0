import type { DesktopHost } from './host.js';

export type * from './host.js';

/**
 * Opens the desktop host for this process. Electron's module is imported only under Electron, because anywhere else the
 * import alone would try to download Electron.
 */
export async function openHost(): Promise<DesktopHost> {
  if (process.versions.electron) return (await import('./electron/host.js')).electronHost();
  return (await import('./chromium/host.js')).chromiumHost();
}
