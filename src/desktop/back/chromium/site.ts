import { readFile } from 'node:fs/promises';
import { extname, join, resolve, sep } from 'node:path';
import { pathToFileURL } from 'node:url';
import { HOST_PATH, PAGE_ORIGIN } from '../../core/messages.js';
import { Answers } from './answers.js';
import type { Cdp } from './cdp.js';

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

export interface Reply {
  status: number;
  headers: Record<string, string>;
  body: Buffer;
}

interface Paused {
  requestId: string;
  request: { url: string; method: string };
  frameId: string;
  resourceType: string;
}

/**
 * Answers every request that any page makes, so that nothing listens on a port and nothing reaches the network.
 * The window's page lives in one folder; other origins are added by whoever opens a page there.
 */
export class Site {
  readonly origins = new Map<string, (method: string, url: string) => Promise<Reply>>();
  readonly answers = new Answers();
  /** Whether the window may go there. */
  mayVisit: (url: string, frame: string) => boolean = () => true;
  #folder = '';

  constructor(private readonly cdp: Cdp) {
    cdp.on<Paused>('Fetch.requestPaused', (paused, session) => void this.#reply(paused, session));
    this.origins.set(PAGE_ORIGIN, (_method, url) => this.#file(new URL(url)));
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
      const serve = this.origins.get(new URL(request.url).origin);
      if (!serve) return refuse('BlockedByClient');
      const reply = await serve(request.method, request.url);
      this.cdp.tell(
        'Fetch.fulfillRequest',
        {
          requestId,
          responseCode: reply.status,
          responseHeaders: Object.entries(reply.headers).map(([name, value]) => ({ name, value })),
          body: reply.body.toString('base64'),
        },
        session,
      );
    } catch {
      refuse('Failed');
    }
  }

  async #file({ pathname }: URL): Promise<Reply> {
    if (pathname.startsWith(HOST_PATH)) return this.#answer(Number(pathname.slice(HOST_PATH.length)));
    const file = resolve(this.#folder, `.${decodeURIComponent(pathname)}`);
    const type = TYPES[extname(file)] ?? 'application/octet-stream';
    const body = file.startsWith(this.#folder + sep) ? await readFile(file).catch(() => null) : null;
    if (!body) return { status: 404, headers: {}, body: Buffer.alloc(0) };
    const headers = { 'content-type': type, 'cache-control': 'no-store' };
    if (extname(file) !== '.html') return { status: 200, headers, body };
    // The page's policy lets it connect to nothing: make room for its answers.
    const html = body.toString('utf8').replace(/connect-src /, `connect-src ${PAGE_ORIGIN}${HOST_PATH} `);
    return { status: 200, headers, body: Buffer.from(html) };
  }

  async #answer(id: number): Promise<Reply> {
    const headers = { 'content-type': 'text/plain; charset=utf-8', 'cache-control': 'no-store' };
    return { status: 200, headers, body: Buffer.from(await this.answers.next(id)) };
  }
}
