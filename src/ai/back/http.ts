import http from 'node:http';
import https from 'node:https';
import { freshAgent } from '../../base/back/proxy.js';

export interface HttpRequest {
  method?: 'GET' | 'POST';
  headers?: Record<string, string>;
  body?: string | Uint8Array;
  signal?: AbortSignal;
}

export interface HttpAnswer {
  status: number;
  headers: http.IncomingHttpHeaders;
  body: string;
}

export type Send = (url: string, request: HttpRequest) => Promise<HttpAnswer>;

/**
 * One request, its answer read whole. Not fetch: that gives up by itself after five minutes without an answer,
 * and a long piece of AI work may take longer.
 */
export const send: Send = (url, { method = 'POST', headers, body, signal }) =>
  new Promise((resolve, reject) => {
    const client = url.startsWith('https:') ? https : http;
    // A connection of its own: one kept from an earlier request may be dead by now.
    const request = client.request(url, { method, headers, signal, agent: freshAgent(url) }, (answer) => {
      const parts: Buffer[] = [];
      answer.on('data', (part: Buffer) => parts.push(part));
      answer.on('error', reject);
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
    request.on('error', reject);
    request.end(body);
  });
