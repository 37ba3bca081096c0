import type { DesktopHost } from './host.js';

export function electronHost(): DesktopHost {
  throw new Error('not written yet');
}
