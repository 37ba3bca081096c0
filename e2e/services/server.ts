import { createServer, type IncomingHttpHeaders, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import type { Fields } from '../../src/base/core/result.js';

/** A request that a stand-in service has received. */
export interface Asked {
  service: string;
  method: string;
  /** The path after the service's base address, including the query. */
  path: string;
  headers: IncomingHttpHeaders;
  /** The parsed JSON body. Empty for other kinds of bodies. */
  body: Fields;
  raw: Buffer;
}

export interface Reply {
  status?: number;
  headers?: Record<string, string>;
  /** The body of the answer. Text and bytes are sent as they are, everything else as JSON. */
  body?: unknown;
  /** The delay before the answer, in milliseconds. */
  after?: number;
  /** Breaks the connection, either before the answer or in the middle of it. */
  lost?: 'before' | 'half way';
  /** Accepts the request but never answers. */
  silent?: true;
}

/** A stand-in for an outside service. To add one, create a file that exports a `Service` and add it to services.ts. */
export interface Service {
  name: string;
  /** Returns the environment variables that make Pelmora use this service. `url` is its address. */
  env(url: string): Record<string, string>;
  answer(asked: Asked): Reply | Promise<Reply>;
  /** The service's error answers, by name: `services.next('openai', 'wrong key')`. */
  refusals?: Record<string, Reply>;
  /** Whether an AI produces the answers. If so, they are delayed by `pace`. */
  thinks?: true;
}

export interface Options {
  /** The delay of AI services in milliseconds, so that work can be watched. */
  pace?: number;
  port?: number;
}

export interface Services {
  url: string;
  /** The environment variables for the application. */
  env: Record<string, string>;
  /** All requests so far, oldest first. */
  requests: Asked[];
  /** Sets the answers to the next requests, in this order. After that, the service answers normally. */
  next(service: string, ...replies: (Reply | string)[]): void;
  /** Sets the answer to all requests from now on. With null, the service answers normally again. */
  always(service: string, reply: Reply | string | ((asked: Asked) => Reply | undefined) | null): void;
  close(): Promise<void>;
}

export async function serve(services: Service[], { pace = 0, port = 0 }: Options = {}): Promise<Services> {
  const requests: Asked[] = [];
  const queued = new Map<string, Reply[]>();
  const fixed = new Map<string, (asked: Asked) => Reply | undefined>();

  const server = createServer((request, response) => {
    const parts: Buffer[] = [];
    request.on('data', (part: Buffer) => parts.push(part));
    request.on('end', () => {
      const [, name = '', path = ''] = /^\/([^/?]*)(.*)$/.exec(request.url ?? '') ?? [];
      const raw = Buffer.concat(parts);
      const asked = {
        service: name,
        method: request.method ?? '',
        path,
        headers: request.headers,
        body: jsonOf(raw),
        raw,
      };
      requests.push(asked);
      reply(asked).then(
        (answer) => send(response, answer),
        (error: unknown) => send(response, { status: 500, body: String(error) }),
      );
    });
  });

  async function reply(asked: Asked): Promise<Reply> {
    const service = services.find((s) => s.name === asked.service);
    if (!service) return { status: 404, body: `There is no service "${asked.service}" here.` };
    const scripted = queued.get(service.name)?.shift() ?? fixed.get(service.name)?.(asked);
    if (scripted) return scripted;
    const quick = asked.method === 'GET' || asked.raw.includes('Reply with OK.');
    return { after: service.thinks && !quick ? pace : 0, ...(await service.answer(asked)) };
  }

  function find(service: string, reply: Reply | string): Reply {
    if (typeof reply !== 'string') return reply;
    const known = services.find((s) => s.name === service)?.refusals?.[reply];
    if (!known) throw new Error(`The service "${service}" knows no "${reply}".`);
    return known;
  }

  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, '127.0.0.1', resolve);
  });
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  return {
    url,
    env: Object.assign({}, ...services.map((s) => s.env(`${url}/${s.name}`))) as Record<string, string>,
    requests,
    next: (service, ...replies) =>
      void queued.set(service, [
        ...(queued.get(service) ?? []),
        ...replies.map((reply) => find(service, reply)),
      ]),
    always(service, reply) {
      if (reply === null) fixed.delete(service);
      else if (typeof reply === 'function') fixed.set(service, reply);
      else {
        const known = find(service, reply);
        fixed.set(service, () => known);
      }
    },
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}

async function send(response: ServerResponse, reply: Reply): Promise<void> {
  const { status = 200, headers = {}, body, after = 0, lost, silent } = reply;
  if (silent) return;
  if (after) await wait(after);
  if (lost === 'before') return void response.destroy();
  const plain = typeof body === 'string' || Buffer.isBuffer(body);
  const bytes = plain ? Buffer.from(body) : Buffer.from(body === undefined ? '' : JSON.stringify(body));
  response.writeHead(status, {
    'content-type': plain ? 'text/plain; charset=utf-8' : 'application/json',
    'content-length': String(bytes.length),
    ...headers,
  });
  if (lost) response.write(bytes.subarray(0, bytes.length >> 1), () => response.destroy());
  else response.end(bytes);
}

function jsonOf(raw: Buffer): Fields {
  try {
    return JSON.parse(raw.toString('utf8')) as Fields;
  } catch {
    return {};
  }
}
