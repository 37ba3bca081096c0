import http from 'node:http';
import https from 'node:https';
import { freshAgent } from '../../base/back/proxy.js';

export interface HttpRequest {
  method?: 'GET' | 'POST';
  headers?: Record<string, string>;
  body?: string | Uint8Array;
  signal?: AbortSignal;
  /** The longest answer that is read, in bytes. */
  most?: number;
}

export interface HttpAnswer {
  status: number;
  headers: http.IncomingHttpHeaders;
  body: string;
}

/** The connection broke, or was given up, after the whole request had gone out: the service may be at work on it. */
export class Unanswered extends Error {}

export class TooLong extends Unanswered {}
/** Of bytes: several pictures, and far less than a text can hold. */
const LONGEST = 256 * 2 ** 20;

export type Send = (url: string, request: HttpRequest) => Promise<HttpAnswer>;

/**
 * One request, its answer read whole. Not fetch: that gives up by itself after five minutes without an answer,
 * and a long piece of AI work may take longer.
 */
export const send: Send = (url, { method = 'POST', headers, body, signal, most = LONGEST }) =>
  new Promise((resolve, reject) => {
    let sent = false;
    const failed = (error: Error) => reject(sent ? new Unanswered(error.message, { cause: error }) : error);
    const client = url.startsWith('https:') ? https : http;
    // A connection of its own: one kept from an earlier request may be dead by now.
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
    // Home routers forget a connection that stays silent for minutes.
    request.on('socket', (socket) => socket.setKeepAlive(true, 30_000));
    // It also comes when the connection never stood.
    request.on('finish', () => (sent = request.socket?.destroyed === false));
    request.on('error', failed);
    request.end(body);
  });
