import type { DesktopHost } from './host.js';

export type * from './host.js';

/**
 * The desktop this process runs on. Electron's module is imported only under Electron: elsewhere the import
 * alone would try to download its binary.
 */
export async function openHost(): Promise<DesktopHost> {
  if (process.versions.electron) return (await import('./electron/host.js')).electronHost();
  return (await import('./chromium/host.js')).chromiumHost();
}
