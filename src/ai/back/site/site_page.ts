import { isUtf8 } from 'node:buffer';
import http from 'node:http';
import https from 'node:https';
import { constants, unzipSync } from 'node:zlib';
import { freshAgent } from '../../../base/back/proxy.js';
import { userAgent } from '../../../base/back/platform.js';
import { PlainError } from '../../../base/core/plain_error.js';
import { checkUrl, connectionLookup, findHost, NotFound, type Resolve } from './site_address.js';

const MAX_BYTES = 1_500_000;
const MOST_REDIRECTS = 5;

export interface Reading {
  /** Allows addresses of this computer and its network. */
  local: boolean;
  resolve: Resolve;
  /** The connection fails if nothing arrives for this long. */
  idleMs: number;
  /** Longest time for reading one page. The part that has arrived by then is used. */
  bodyMs: number;
}

export interface Page {
  /** The page's address after all redirects. */
  url: URL;
  html: string;
}

/** Reads one page. Follows redirects itself, so that each address is checked. */
export async function getPage(address: URL, reading: Reading): Promise<Page> {
  let url = address;
  for (let hop = 0; hop <= MOST_REDIRECTS; hop++) {
    const proxy = freshAgent(url.href);
    const host = url.hostname.replace(/^\[|\]$/g, '');
    await findHost(host, reading.local, reading.resolve).catch((error: unknown) => {
      // In networks with a proxy, often only the proxy can resolve outside names.
      if (!proxy || !(error instanceof NotFound)) throw error;
    });
    const answer = await request(url, reading, proxy);
    const status = answer.statusCode ?? 0;
    const { location } = answer.headers;
    if (status >= 300 && status < 400 && location) {
      answer.destroy();
      url = checkUrl(location, reading.local, url);
      continue;
    }
    try {
      refuseOthers(status, answer.headers['content-type']);
      return { url, html: await body(answer, reading.bodyMs) };
    } finally {
      answer.destroy();
    }
  }
  throw new PlainError('Your website redirects too many times.');
}

function refuseOthers(status: number, type = 'text/html'): void {
  if (status === 401 || status === 403)
    throw new PlainError(
      "Your website doesn't let apps read it (it may be behind a security check). Fill the details in by hand instead.",
    );
  if (status < 200 || status > 299)
    throw new PlainError(`Your website answered with error ${status}. Fill the details in by hand instead.`);
  if (!/text\/html|xhtml/i.test(type)) throw new PlainError("That address isn't a web page.");
}

function request(
  url: URL,
  { local, resolve, idleMs }: Reading,
  proxy: http.Agent | false,
): Promise<http.IncomingMessage> {
  return new Promise((done, fail) => {
    const client = url.protocol === 'https:' ? https : http;
    const headers = { 'user-agent': userAgent(), accept: 'text/html', 'accept-encoding': 'identity' };
    // The check for public addresses would refuse the proxy, which is in the owner's own network.
    const connection = proxy ? { agent: proxy } : { agent: false, lookup: connectionLookup(local, resolve) };
    const sent = client.get(url, { headers, ...connection, timeout: idleMs }, (answer) => {
      // body() notices a broken connection by 'close'. Without this listener, the 'error' event would end the
      // process.
      answer.on('error', () => {});
      done(answer);
    });
    sent.on('timeout', () => sent.destroy(new Error('nothing arrived')));
    sent.on('error', fail);
  });
}

function body(answer: http.IncomingMessage, bodyMs: number): Promise<string> {
  return new Promise((done) => {
    const parts: Buffer[] = [];
    let size = 0;
    const finish = () => {
      clearTimeout(late);
      const page = unpacked(Buffer.concat(parts)).subarray(0, MAX_BYTES);
      done(decoded(page, answer.headers['content-type']));
    };
    const late = setTimeout(finish, bodyMs);
    answer.on('data', (part: Buffer) => {
      parts.push(part);
      size += part.length;
      if (size >= MAX_BYTES) finish();
    });
    answer.on('close', finish);
  });
}

/** Some servers send compressed pages although the request asks for uncompressed ones. */
function unpacked(page: Buffer): Buffer {
  try {
    return unzipSync(page, { finishFlush: constants.Z_SYNC_FLUSH, maxOutputLength: 10 * MAX_BYTES });
  } catch {
    return page;
  }
}

/**
 * Decodes a page as UTF-8 if possible, else in the charset that it names. Some pages still name an old charset
 * although they are in UTF-8 by now.
 */
function decoded(html: Buffer, type = ''): string {
  if (isUtf8(html)) return html.toString('utf8');
  const [, charset] = /charset=["']?([\w-]+)/i.exec(`${type} ${html.toString('latin1', 0, 2000)}`) ?? [];
  try {
    return new TextDecoder(charset).decode(html);
  } catch {
    return html.toString('utf8');
  }
}
