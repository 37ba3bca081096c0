import { join } from 'node:path';
import type { DesktopHost } from '../../desktop/back/host.js';

/**
 * Returns the path at which a file dialog opens, ending in the proposed file name. Falls back to the home folder if the
 * system doesn't know the usual one.
 */
export function proposed(
  app: Pick<DesktopHost, 'path'>,
  folder: 'documents' | 'desktop' | 'downloads',
  name = '',
): string {
  try {
    return join(app.path(folder), name);
  } catch {
    return join(app.path('home'), name);
  }
}
