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

/** Answers a request of one origin; `range` is the part of the file that is wanted. */
type Serve = (method: string, url: string, range?: string) => Promise<Reply>;

interface Paused {
  requestId: string;
  request: { url: string; method: string; headers: Record<string, string> };
  frameId: string;
  resourceType: string;
}

/**
 * Answers every request that any page makes, so that nothing listens on a port and nothing reaches the network.
 * The window's page lives in one folder; other origins are added by whoever opens a page there.
 */
export class Site {
  readonly origins = new Map<string, Serve>();
  readonly answers = new Answers();
  /** Whether the window may go there. */
  mayVisit: (url: string, frame: string) => boolean = () => true;
  /** Gives a page what its scripts ask for first. */
  beforeScripts: (frame: string) => Promise<void> = () => Promise.resolve();
  #folder = '';

  constructor(private readonly cdp: Cdp) {
    cdp.on<Paused>('Fetch.requestPaused', (paused, session) => void this.#reply(paused, session));
    this.origins.set(PAGE_ORIGIN, (_method, url, range) => this.#file(new URL(url), range));
  }

  /** Serves a folder; gives the address of the page in it. */
  open(folder: string, page: string): string {
    this.#folder = folder;
    return `${PAGE_ORIGIN}/${page}`;
  }

  /** The file: address behind one of ours, as the other host would report it. */
  fileAddress(url: string): string {
    if (!url.startsWith(`${PAGE_ORIGIN}/`)) return url;
    const { pathname, search, hash } = new URL(url);
    return pathToFileURL(join(this.#folder, decodeURIComponent(pathname))).href + search + hash;
  }

  async #reply({ requestId, request, frameId, resourceType }: Paused, session: string): Promise<void> {
    const refuse = (errorReason: string) =>
      this.cdp.tell('Fetch.failRequest', { requestId, errorReason }, session);
    try {
      // An aborted navigation leaves the window on the page it shows.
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
    // The page's policy lets it connect to nothing: make room for its answers.
    const html = Buffer.from(reply.body).toString('utf8');
    const open = html
      .replace(/connect-src /, `connect-src ${PAGE_ORIGIN}${HOST_PATH} `)
      // The page's own scripts are modules, which run when the whole page is read.
      .replace('</body>', `<script src="${HOST_PATH}${AHEAD}"></script></body>`);
    return { ...reply, body: Buffer.from(open) };
  }

  async #answer(asked: string, frame: string): Promise<Reply> {
    const headers = { 'content-type': 'text/plain; charset=utf-8', 'cache-control': 'no-store' };
    if (asked !== AHEAD)
      return { status: 200, headers, body: Buffer.from(await this.answers.next(Number(asked))) };
    // Without them, or when they take too long, the page asks for itself.
    await Promise.race([
      this.beforeScripts(frame).catch(() => {}),
      wait(LONGEST_HOLD, undefined, { ref: false }),
    ]);
    return { status: 200, headers: { 'content-type': TYPES['.js'] }, body: new Uint8Array() };
  }
}
