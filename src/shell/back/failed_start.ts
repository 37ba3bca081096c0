import { openLog } from '../../base/back/log.js';
import { plain } from '../../base/back/plain_errors.js';
import { host } from './first.js';

/**
 * Logs the error, tells the owner, and ends the process. Without a window the owner couldn't end it, and it would block
 * every later start.
 */
export async function failedStart(error: unknown): Promise<void> {
  openLog(() => host.path('userData'))('start', error);
  console.error(error);
  try {
    await host.ready();
    await host.ask({
      type: 'warning',
      title: 'Pelmora',
      message: "Pelmora couldn't start.",
      detail: plain(
        error,
        "Restart your computer and try again. If that doesn't help, install Pelmora again: your office and your keys stay as they are.",
        "the app's data folder",
      ),
      buttons: ['OK'],
    });
  } finally {
    host.exit(1);
  }
}
