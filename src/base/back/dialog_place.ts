import { join } from 'node:path';
import type { DesktopHost } from '../../desktop/back/host.js';

/** Where a dialog begins, and the name that it proposes: at home while the system can't say where the usual folder is. */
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
