import { createServer, type IncomingHttpHeaders, type RequestListener } from 'node:http';
import { createServer as createSecure } from 'node:https';
import type { Server } from 'node:net';
import { isRecord, type Fields } from '../../../src/base/core/result.js';
import { live, Machine, PICTURE } from './machine.js';
import { Network } from './network.js';
import { ownCertificate, type Certificate } from './certificate.js';

export interface Asked {
  method: string;
  path: string;
  headers: IncomingHttpHeaders;
  raw: Buffer;
}
export interface Answer {
  status?: number;
  body?: unknown;
  /** The delay before the answer, in milliseconds. */
  after?: number;
}

export interface WebPrinterOptions {
  key?: string;
  /** Whether to use HTTPS with a self-signed certificate. */
  secure?: boolean;
  /** How long a print takes, in seconds. */
  seconds?: number;
  address?: string;
  port?: number;
}

export interface WebPrinter {
  /** The address in the form that the owner types. */
  address: string;
  key: string;
  machine: Machine;
  network: Network;
  certificate: Certificate | null;
  files: Map<string, Buffer>;
  /** All requests, including those with a wrong key. */
  requests: Asked[];
  /** The camera, which runs on a port of its own. */
  camera: { port: number; requests: Asked[]; on: boolean; picture: Buffer };
  /** Whether the memory card is full. */
  full: boolean;
  /** Whether the web server in front of the printer times out before a file has been processed. */
  impatient: boolean;
  /** Whether the printer is disconnected from the computer that controls it. */
  unplugged: boolean;
  /** Whether to act like OctoPrint before version 1.8, which doesn't report whether a print starts. */
  old: boolean;
  close(): Promise<void>;
}

type Service = (printer: WebPrinter, asked: Asked) => Answer | undefined;

/** Starts a printer's web service on this computer. `early` can answer before the body of the request has arrived. */
export async function startWebPrinter(
  options: WebPrinterOptions,
  early: (printer: WebPrinter, asked: Omit<Asked, 'raw'>) => Answer | undefined,
  service: Service,
): Promise<WebPrinter> {
  const { key = 'A1B2C3D4E5F6A7B8', secure, seconds, address = '127.0.0.1' } = options;
  const network = new Network(address);
  const certificate = secure ? ownCertificate('printer') : null;
  const camera = { port: 0, requests: [] as Asked[], on: true, picture: PICTURE };
  const printer: WebPrinter = {
    address: '',
    key,
    machine: new Machine(seconds),
    network,
    certificate,
    files: new Map(),
    requests: [],
    camera,
    full: false,
    impatient: false,
    unplugged: false,
    old: false,
    async close() {
      await network.close();
      for (const server of servers) server.close();
    },
  };
  const web = listener(
    printer.requests,
    (asked) => early(printer, asked),
    (asked) => {
      const answer = service(printer, asked);
      return printer.impatient && asked.path.includes('files') ? { status: 504 } : answer;
    },
  );
  const pictures = listener(
    camera.requests,
    () => undefined,
    async () => (camera.on ? { body: await live(camera.picture) } : { status: 503 }),
  );
  const servers: Server[] = [
    certificate ? createSecure(certificate, web) : createServer(web),
    createServer(pictures),
  ];
  const port = await network.door(servers[0], options.port);
  camera.port = await network.door(servers[1]);
  printer.address = `${secure ? 'https://' : ''}${address}:${port}`;
  return printer;
}

function listener(
  requests: Asked[],
  early: (asked: Asked) => Answer | undefined,
  answer: (asked: Asked) => Answer | undefined | Promise<Answer>,
): RequestListener {
  return (request, response) => {
    const asked = {
      method: request.method ?? '',
      path: request.url ?? '',
      headers: request.headers,
      raw: Buffer.alloc(0),
    };
    requests.push(asked);
    const reply = ({ status = 200, body, after = 0 }: Answer) =>
      setTimeout(() => {
        const bytes = Buffer.isBuffer(body)
          ? body
          : Buffer.from(body === undefined ? '' : JSON.stringify(body));
        response.writeHead(status, { 'content-length': bytes.length }).end(bytes);
      }, after);
    const no = early(asked);
    if (no) return void reply(no);
    const pieces: Buffer[] = [];
    request.on('data', (piece: Buffer) => pieces.push(piece));
    request.on('end', () => {
      asked.raw = Buffer.concat(pieces);
      void Promise.resolve(answer(asked)).then((found) => reply(found ?? { status: 404 }));
    });
  };
}

/** Removes a file. `inUse` is the status for a file that is being printed. */
export function removeFile(printer: WebPrinter, { path }: Asked, inUse: number): Answer {
  const { files, machine } = printer;
  const name = decodeURIComponent(path.replace(/^.*\//, ''));
  if (machine.busy && machine.file === name) return { status: inUse };
  if (!files.delete(name)) return { status: 404 };
  printer.full = false;
  return { status: 200 };
}

export function jsonOf({ raw }: Asked): Fields {
  try {
    const value: unknown = JSON.parse(raw.toString());
    return isRecord(value) ? value : {};
  } catch {
    return {};
  }
}

/** Parses a form as browsers send it. Returns null if the request isn't a form or is incomplete. */
export function formOf({ headers, raw }: Asked) {
  const boundary = /^multipart\/form-data; boundary=(\S+)$/.exec(headers['content-type'] ?? '')?.[1];
  if (!boundary || !raw.subarray(-boundary.length - 8).equals(Buffer.from(`\r\n--${boundary}--\r\n`)))
    return null;
  const fields: Record<string, string> = {};
  let file: { name: string; bytes: Buffer } | null = null;
  const mark = `--${boundary}\r\n`;
  for (let at = raw.indexOf(mark); at >= 0;) {
    const next = raw.indexOf(`\r\n--${boundary}`, at);
    const part = raw.subarray(at + mark.length, next);
    const head = part.indexOf('\r\n\r\n');
    const [, name, fileName] =
      /^Content-Disposition: form-data; name="([^"]+)"(?:; filename="([^"]+)")?/.exec(
        part.toString('latin1', 0, head),
      ) ?? [];
    if (fileName) file = { name: fileName, bytes: part.subarray(head + 4) };
    else if (name) fields[name] = part.toString('utf8', head + 4);
    at = raw.indexOf(mark, next);
  }
  return file && { fields, file };
}
