import type { DesktopHost } from '../host.js';

export function chromiumHost(): DesktopHost {
  throw new Error('not written yet');
}
