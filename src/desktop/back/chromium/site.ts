import { extname, join, resolve, sep } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { AHEAD, HOST_PATH, PAGE_ORIGIN } from '../../core/messages.js';
import { Answers } from './answers.js';
import { base64 } from './base64.js';
import type { Cdp } from './cdp.js';
import { serveFile, type Reply } from './served.js';

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
};

const LONGEST_HOLD = 15_000;

/** Answers a request to one origin. `range` is the requested part of a file. */
type Serve = (method: string, url: string, range?: string) => Promise<Reply>;

interface Paused {
  requestId: string;
  request: { url: string; method: string; headers: Record<string, string> };
  frameId: string;
  resourceType: string;
}

/**
 * Answers every request of every page. So Pelmora needs no open port, and no page can reach the network. The window's
 * page is served from one folder. Other pages get an origin of their own from the code that opens them.
 */
export class Site {
  readonly origins = new Map<string, Serve>();
  readonly answers = new Answers();
  /** Whether the window may open this address. */
  mayVisit: (url: string, frame: string) => boolean = () => true;
  /** Sends a page the data that its scripts ask for first. */
  beforeScripts: (frame: string) => Promise<void> = () => Promise.resolve();
  #folder = '';

  constructor(private readonly cdp: Cdp) {
    cdp.on<Paused>('Fetch.requestPaused', (paused, session) => void this.#reply(paused, session));
    this.origins.set(PAGE_ORIGIN, (_method, url, range) => this.#file(new URL(url), range));
  }

  /** Serves a folder and returns the address of a page in it. */
  open(folder: string, page: string): string {
    this.#folder = folder;
    return `${PAGE_ORIGIN}/${page}`;
  }

  /** Converts an address that we serve to its `file:` address, which the Electron host would report. */
  fileAddress(url: string): string {
    if (!url.startsWith(`${PAGE_ORIGIN}/`)) return url;
    const { pathname, search, hash } = new URL(url);
    return pathToFileURL(join(this.#folder, decodeURIComponent(pathname))).href + search + hash;
  }

  async #reply({ requestId, request, frameId, resourceType }: Paused, session: string): Promise<void> {
    const refuse = (errorReason: string) =>
      this.cdp.tell('Fetch.failRequest', { requestId, errorReason }, session);
    try {
      // After an aborted navigation, the window keeps showing its page.
      if (resourceType === 'Document' && !this.mayVisit(request.url, frameId)) return refuse('Aborted');
      const { origin, pathname } = new URL(request.url);
      const serve = this.origins.get(origin);
      if (!serve) return refuse('BlockedByClient');
      const range = request.headers.Range ?? request.headers.range;
      const reply = pathname.startsWith(HOST_PATH)
        ? await this.#answer(pathname.slice(HOST_PATH.length), frameId)
        : await serve(request.method, request.url, range);
      this.cdp.tell(
        'Fetch.fulfillRequest',
        {
          requestId,
          responseCode: reply.status,
          responseHeaders: Object.entries(reply.headers).map(([name, value]) => ({ name, value })),
          body: base64.to(reply.body),
        },
        session,
      );
    } catch {
      refuse('Failed');
    }
  }

  async #file({ pathname }: URL, range?: string): Promise<Reply> {
    const file = resolve(this.#folder, `.${decodeURIComponent(pathname)}`);
    const type = TYPES[extname(file)] ?? 'application/octet-stream';
    const headers = { 'content-type': type, 'cache-control': 'no-store' };
    const reply = file.startsWith(this.#folder + sep)
      ? await serveFile(file, { status: 200, headers }, range).catch(() => null)
      : null;
    if (!reply) return { status: 404, headers: {}, body: new Uint8Array() };
    if (extname(file) !== '.html') return reply;
    // The page's security policy forbids all connections, so those to the host have to be added.
    const html = Buffer.from(reply.body).toString('utf8');
    const open = html
      .replace(/connect-src /, `connect-src ${PAGE_ORIGIN}${HOST_PATH} `)
      // This script delays the page's own scripts, which are modules and only run after the whole page has been read.
      .replace('</body>', `<script src="${HOST_PATH}${AHEAD}"></script></body>`);
    return { ...reply, body: Buffer.from(open) };
  }

  async #answer(asked: string, frame: string): Promise<Reply> {
    const headers = { 'content-type': 'text/plain; charset=utf-8', 'cache-control': 'no-store' };
    if (asked !== AHEAD)
      return { status: 200, headers, body: Buffer.from(await this.answers.next(Number(asked))) };
    // If the data is missing or takes too long, the page asks for it itself.
    await Promise.race([
      this.beforeScripts(frame).catch(() => {}),
      wait(LONGEST_HOLD, undefined, { ref: false }),
    ]);
    return { status: 200, headers: { 'content-type': TYPES['.js'] }, body: new Uint8Array() };
  }
}
