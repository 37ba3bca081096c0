// A back end that only uses the desktop host, for the tests in this folder.
import { truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

const api = join(process.env.PELMORA_DIST, 'desktop', 'back', 'api.js');
const { openHost } = await import(pathToFileURL(api).href);
const here = import.meta.dirname;
const host = await openHost();
const say = (...words) => console.log(...words);

if (!host.lock(() => say('second start'))) host.exit(0);
const hiddenOrigin = host.privateScheme('quiet');

let staysOpen = false;
let hidden;
host.onBeforeQuit(() => say('before quit'));
let held = false;
host.onWillQuit((hold) => {
  say('will quit');
  if (!process.env.HOLD || held) return;
  held = true;
  hold();
  setTimeout(() => host.quit(), 50);
});

host.handle('echo', (_from, ...args) => args);
host.handle('from', (from) => ({ url: from.url, main: from.main }));
host.handle('fail', () => {
  throw new Error('Not today.');
});
host.handle('events', (from, count) => {
  for (let i = 0; i < count; i++) from.reply('event', i % 2 ? i : { i, fill: 'x'.repeat(400_000) });
});
host.handleSync('sync', (_from, value) => value);
host.handleSync('first', () => 'asked');
host.handleSync('last', (_from, text) => writeFileSync(join(host.path('userData'), 'last.txt'), text));
host.handle('stay', (_from, on) => (staysOpen = on));
host.handle('pdf', (_from, file, options) => host.printPdf(file, options));
host.handle('restart', () => {
  host.relaunch();
  host.quit();
});
host.handle('hidden', (_from, found) => say('hidden says', JSON.stringify(found)));
host.handle('open hidden', () => {
  // Chromium doesn't accept a file of this size in one piece.
  const large = join(host.path('userData'), 'large');
  writeFileSync(large, 'first');
  truncateSync(large, 90_000_000);
  hidden = host.openHidden({
    url: `${hiddenOrigin}/page.html`,
    bridge: join(here, 'bridge.js'),
    serve: (_method, url) => ({
      status: 200,
      headers: {
        'content-type': 'text/html',
        'cross-origin-opener-policy': 'same-origin',
        'cross-origin-embedder-policy': 'require-corp',
      },
      file: url.endsWith('large')
        ? large
        : join(here, url.endsWith('page.html') ? 'hidden.html' : 'other.html'),
    }),
  });
});
host.handle('close hidden', () => hidden.destroy());
host.on('hello', (from) => say('hello from', from.url));

await host.ready();
host.allowCamera((_url, video, audio) => process.env.CAMERA === 'yes' && video && !audio);
const pageUrl = pathToFileURL(join(here, 'page.html')).href;
const known = join(host.path('userData'), 'known.json');
writeFileSync(known, JSON.stringify({ long: 'ä'.repeat(2_000_000) }));
const window = host.openWindow({
  page: join(here, 'page.html'),
  bridge: join(here, 'bridge.js'),
  icon: '',
  title: 'Host',
  background: '#000000',
  bounds: { x: 20, y: 30, width: 1000, height: 700 },
  minWidth: 300,
  minHeight: 200,
  ahead: {
    channel: 'first',
    expected: () => ({ answer: { from: 'file' }, member: 'data', file: known }),
  },
  isPage: (url) => url.split('#')[0] === pageUrl,
  leave: { message: 'Leave?', buttons: ['Stay', 'Leave'], cancelId: 0 },
  onKept: () => say('kept'),
});
window.onClose(() => (staysOpen ? 'keep' : 'close'));
window.onLoading(() => say('loading'));
window.onGone((why) => {
  say('gone', why);
  window.reload();
});
host.handle('window', () => window.state());
host.handle('maximize', () => window.maximize());
