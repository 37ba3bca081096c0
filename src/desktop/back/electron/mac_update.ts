import { autoUpdater } from 'electron';
import { randomUUID } from 'node:crypto';
import { createReadStream, statSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { DesktopHost } from '../host.js';

/**
 * Passes an update to the Mac's installer, which only accepts a web address. So the archive is served from this
 * computer.
 */
export const takeMacUpdate: DesktopHost['takeMacUpdate'] = async (archive) => {
  const path = `/${randomUUID()}`;
  const server = createServer(({ url = '' }, response) => {
    if (url === path) {
      response.writeHead(200, { 'content-type': 'application/json' });
      response.end(JSON.stringify({ url: `${origin}${path}.zip` }));
    } else if (url === `${path}.zip`) {
      response.writeHead(200, { 'content-length': statSync(archive).size });
      createReadStream(archive).pipe(response);
    } else response.writeHead(404).end();
  });
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  try {
    await new Promise<void>((done, failed) => {
      autoUpdater.once('update-downloaded', () => done());
      autoUpdater.once('update-not-available', () => failed(new Error('macOS took no update.')));
      // This listener stays, because a later error without a listener would end the application.
      autoUpdater.on('error', failed);
      autoUpdater.setFeedURL({ url: `${origin}${path}` });
      autoUpdater.checkForUpdates();
    });
  } finally {
    server.close();
  }
  return () => autoUpdater.quitAndInstall();
};
