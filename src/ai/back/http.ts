import http from 'node:http';
import https from 'node:https';
import { freshAgent } from '../../base/back/proxy.js';

export interface HttpRequest {
  method?: 'GET' | 'POST';
  headers?: Record<string, string>;
  body?: string | Uint8Array;
  signal?: AbortSignal;
  /** Longest response, in bytes. A longer one throws TooLong. */
  most?: number;
}

export interface HttpAnswer {
  status: number;
  headers: http.IncomingHttpHeaders;
  body: string;
}

/**
 * The connection broke or was aborted after the whole request had been sent. The service may still do the work and
 * bill it.
 */
export class Unanswered extends Error {}

export class TooLong extends Unanswered {}
/** In bytes. Enough for several pictures, and less than the longest string that Node allows. */
const LONGEST = 256 * 2 ** 20;

export type Send = (url: string, request: HttpRequest) => Promise<HttpAnswer>;

/**
 * Sends one request and reads the whole response. Doesn't use fetch, which gives up after five minutes without a
 * response: some AI work takes longer.
 */
export const send: Send = (url, { method = 'POST', headers, body, signal, most = LONGEST }) =>
  new Promise((resolve, reject) => {
    let sent = false;
    const failed = (error: Error) => reject(sent ? new Unanswered(error.message, { cause: error }) : error);
    const client = url.startsWith('https:') ? https : http;
    // Opens a new connection for each request, because one kept from an earlier request may be dead.
    const request = client.request(url, { method, headers, signal, agent: freshAgent(url) }, (answer) => {
      const parts: Buffer[] = [];
      let size = 0;
      answer.on('data', (part: Buffer) => {
        parts.push(part);
        if ((size += part.length) <= most) return;
        reject(new TooLong());
        request.destroy();
      });
      answer.on('error', failed);
      answer.on('end', () =>
        resolve({
          status: answer.statusCode ?? 0,
          headers: answer.headers,
          body: Buffer.concat(parts).toString('utf8'),
        }),
      );
    });
    // Home routers drop a connection after some minutes without traffic.
    request.on('socket', (socket) => socket.setKeepAlive(true, 30_000));
    // 'finish' also fires if the connection was never established.
    request.on('finish', () => (sent = request.socket?.destroyed === false));
    request.on('error', failed);
    request.end(body);
  });
