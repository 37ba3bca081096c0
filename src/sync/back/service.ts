import { setTimeout as sleep } from 'node:timers/promises';
import { readBody } from '../../base/back/read_body.js';
import { list, text } from '../../base/core/read.js';
import { isRecord } from '../../base/core/result.js';
import type { Secrets } from './secrets.js';
import { Trouble } from './trouble.js';

/** The sync server's calls for one room. Everything is encrypted before it gets here. */
export interface Service {
  /** Null: the head still has the version `known`. Version 0: the room doesn't exist. */
  head(known: number, signal: AbortSignal): Promise<{ version: number; sealed: Buffer } | null>;
  /**
   * Replaces the head of version `from` and returns the new version. `add` and `drop` are the blobs that the new head
   * needs, and no longer needs. Throws `Trouble('behind')` if another computer replaced the head first.
   */
  putHead(from: number, sealed: Buffer, add: string[], drop: string[], signal: AbortSignal): Promise<number>;
  missing(ids: string[], signal: AbortSignal): Promise<Set<string>>;
  putBlob(id: string, sealed: Buffer, signal: AbortSignal): Promise<void>;
  blob(id: string, signal: AbortSignal): Promise<Buffer>;
}

/** In milliseconds. A blob of 4 MB takes a minute on a slow connection. */
const BLOB_LIMIT = 3 * 60_000;
const CALL_LIMIT = 20_000;
/** A short break of the connection shouldn't end a pass that moves large files. */
const RETRY_WAITS = [500, 3000];
const LARGEST = 64 * 1024 * 1024;

export function openService(api: string, secrets: Pick<Secrets, 'room' | 'credential'>): Service {
  async function once(
    method: string,
    path: string,
    signal: AbortSignal,
    {
      headers = {},
      body,
      limit = CALL_LIMIT,
    }: { headers?: Record<string, string>; body?: Buffer | string; limit?: number },
  ): Promise<{ status: number; version: number; body: Buffer }> {
    try {
      const answer = await fetch(`${api}/sync/${secrets.room}/${path}`, {
        method,
        headers: { authorization: `Bearer ${secrets.credential}`, ...headers },
        body: typeof body === 'string' ? body : body && new Uint8Array(body),
        signal: AbortSignal.any([signal, AbortSignal.timeout(limit)]),
        redirect: 'error',
      });
      const content = await readBody(answer, LARGEST);
      if (!content) throw new Trouble('damaged');
      return {
        status: answer.status,
        version: Number(/\d+/.exec(answer.headers.get('etag') ?? '')?.[0] ?? 0),
        body: content,
      };
    } catch (error) {
      signal.throwIfAborted();
      throw error instanceof Trouble ? error : new Trouble('offline');
    }
  }

  async function withRetries(...request: Parameters<typeof once>): ReturnType<typeof once> {
    for (const wait of RETRY_WAITS) {
      try {
        return await once(...request);
      } catch (error) {
        if (!(error instanceof Trouble)) throw error;
        await sleep(wait, undefined, { signal: request[2] });
      }
    }
    return once(...request);
  }

  return {
    async head(known, signal) {
      const headers: Record<string, string> = known ? { 'if-none-match': `"${known}"` } : {};
      const answer = await once('GET', 'head', signal, { headers });
      if (answer.status === 304) return null;
      if (answer.status === 404) return { version: 0, sealed: answer.body };
      if (answer.status !== 200 || !answer.version) throw refusal(answer.status);
      return { version: answer.version, sealed: answer.body };
    },
    async putHead(from, sealed, add, drop, signal) {
      const headers: Record<string, string> = {
        'content-type': 'application/json',
        ...(from ? { 'if-match': `"${from}"` } : { 'if-none-match': '*' }),
      };
      const body = JSON.stringify({ head: sealed.toString('base64'), add, drop });
      const answer = await once('PUT', 'head', signal, { headers, body });
      if (answer.status !== 200 || !answer.version) throw refusal(answer.status);
      return answer.version;
    },
    async missing(ids, signal) {
      const headers = { 'content-type': 'application/json' };
      const answer = await once('POST', 'missing', signal, { headers, body: JSON.stringify({ ids }) });
      if (answer.status !== 200) throw refusal(answer.status);
      const content: unknown = JSON.parse(answer.body.toString());
      return new Set(list(isRecord(content) && content.missing).map(text));
    },
    async putBlob(id, sealed, signal) {
      const headers = { 'content-type': 'application/octet-stream' };
      const answer = await withRetries('PUT', `blob/${id}`, signal, {
        headers,
        body: sealed,
        limit: BLOB_LIMIT,
      });
      if (answer.status !== 200) throw refusal(answer.status);
    },
    async blob(id, signal) {
      const answer = await withRetries('GET', `blob/${id}`, signal, { limit: BLOB_LIMIT });
      if (answer.status !== 200) throw refusal(answer.status);
      return answer.body;
    },
  };
}

function refusal(status: number): Trouble {
  if (status === 412) return new Trouble('behind');
  if (status === 404 || status === 409) return new Trouble('missing');
  if (status === 507) return new Trouble('full');
  if (status === 429 || status >= 500) return new Trouble('busy');
  return new Trouble('refused');
}
