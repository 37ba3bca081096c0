import { randomBytes } from 'node:crypto';
import { request, type ClientRequest, type IncomingMessage } from 'node:http';
import { isIPv6 } from 'node:net';
import { toUtf8 } from '../../base/core/bytes.js';
import { PlainError } from '../../base/core/plain_error.js';
import { dropped, late, openSocket, stopped, type ConnectionTarget } from './connection.js';
import { LIM } from './limits.js';
import { Patience, sendFile, write } from './patience.js';
import { codeOf, UserError } from './user_error.js';

/** A file to send, and the form fields that go before it. */
interface Upload {
  fields: Record<string, string>;
  file: string;
  size: number;
  nameOnPrinter: string;
  onProgress: (done: number) => void;
  /** Called before the last bytes are sent, with which the printer may start. If it throws, they aren't sent. */
  beforeEnd: () => void;
}

export interface HttpRequest {
  method?: 'GET' | 'POST' | 'DELETE';
  path: string;
  headers?: Record<string, string>;
  /** Sent as JSON. */
  body?: object;
  upload?: Upload;
  timeoutMs?: number;
  signal?: AbortSignal;
}

export interface Picture {
  mime: 'image/jpeg' | 'image/png';
  bytes: Buffer;
}

/** Returns the printer's JSON answer, or an empty object when it is empty. */
export async function httpCall(target: ConnectionTarget, options: HttpRequest): Promise<unknown> {
  const answer = (await exchange(target, options, 'application/json', LIM.json)).toString();
  try {
    return answer ? (JSON.parse(answer) as unknown) : {};
  } catch {
    throw new UserError("The printer's answer couldn't be read. Check the printer type you picked.");
  }
}

export async function httpPicture(target: ConnectionTarget, options: HttpRequest): Promise<Picture> {
  const bytes = await exchange(target, options, 'image/jpeg, image/png', LIM.image);
  const begins = (hex: string) => bytes.toString('hex', 0, hex.length / 2) === hex;
  if (begins('ffd8')) return { mime: 'image/jpeg', bytes };
  if (begins('89504e470d0a1a0a')) return { mime: 'image/png', bytes };
  throw new UserError("The camera didn't send a picture.");
}

/** Sends one request on a socket of its own. Redirects are never followed. */
async function exchange(
  target: ConnectionTarget,
  options: HttpRequest,
  accept: string,
  max: number,
): Promise<Buffer> {
  const { signal, timeoutMs = LIM.requestMs, upload } = options;
  const { tls, port, pin, host } = target;
  const socket = await openSocket(target, port, { secure: tls, pin, signal });
  const patience = new Patience(signal, { ms: timeoutMs, error: late });
  const form = upload && multipart(upload);
  const body = form ? null : options.body && toUtf8(JSON.stringify(options.body));
  const length = form ? form.head.length + upload!.size + form.tail.length : (body?.length ?? 0);
  const sent = request({
    createConnection: () => socket,
    method: options.method ?? 'GET',
    path: options.path,
    setHost: false,
    headers: {
      Host: (isIPv6(host) ? `[${host}]` : host) + (port === (tls ? 443 : 80) ? '' : `:${port}`),
      'User-Agent': 'Pelmora',
      Accept: accept,
      Connection: 'close',
      ...(options.method === 'POST' && { 'Content-Length': String(length) }),
      ...(form && { 'Content-Type': form.type }),
      ...(body && { 'Content-Type': 'application/json' }),
      ...options.headers,
    },
  });
  const stop = () => sent.destroy();
  patience.signal.addEventListener('abort', stop);
  const head = headOf(sent);
  try {
    patience.signal.throwIfAborted();
    if (form) await sendForm(sent, upload!, form, patience, head);
    else sent.end(body ?? undefined);
    const answer = await head.answer;
    patience.moved();
    if (answer.statusCode! >= 300) throw refusal(answer.statusCode!);
    return await bodyOf(answer, max, patience);
  } catch (error) {
    const why = patience.why(error);
    throw why instanceof PlainError ? why : dropped();
  } finally {
    patience.end();
    sent.destroy();
    socket.destroy();
  }
}

/** Listens for the answer from the beginning, because a printer may refuse a file before it has all of it. */
function headOf(sent: ClientRequest) {
  const head = { here: false, answer: undefined as unknown as Promise<IncomingMessage> };
  head.answer = new Promise((done, fail) => {
    sent.on('response', (answer: IncomingMessage) => {
      head.here = true;
      done(answer);
    });
    sent.on('error', fail);
    sent.on('close', () => fail(dropped()));
  });
  head.answer.catch(() => {});
  return head;
}

async function sendForm(
  sent: ClientRequest,
  upload: Upload,
  form: Form,
  patience: Patience,
  head: ReturnType<typeof headOf>,
): Promise<void> {
  try {
    await write(sent, form.head, patience.signal);
    await sendFile(upload.file, upload.size, sent, patience, upload.onProgress, () => head.here);
    if (head.here) return;
    if (patience.signal.aborted) throw stopped();
    upload.beforeEnd();
    sent.end(form.tail);
  } catch (error) {
    if (error instanceof PlainError || patience.signal.aborted) throw error;
    // The printer closed the connection. If its answer came through, that says why.
    await head.answer;
  }
}

interface Form {
  type: string;
  head: Buffer;
  tail: Buffer;
}

/** The form data around a file. Nothing has to be escaped: file names here only contain letters, digits and "._-". */
export function multipart({ fields, nameOnPrinter }: Pick<Upload, 'fields' | 'nameOnPrinter'>): Form {
  const boundary = `----Pelmora${randomBytes(12).toString('hex')}`;
  const part = (about: string, content: string) =>
    `--${boundary}\r\nContent-Disposition: form-data; ${about}\r\n${content}`;
  const head = [
    ...Object.entries(fields).map(([field, value]) => part(`name="${field}"`, `\r\n${value}\r\n`)),
    part(`name="file"; filename="${nameOnPrinter}"`, 'Content-Type: application/octet-stream\r\n\r\n'),
  ];
  return {
    type: `multipart/form-data; boundary=${boundary}`,
    head: Buffer.from(head.join('')),
    tail: Buffer.from(`\r\n--${boundary}--\r\n`),
  };
}

export function refusal(status: number): UserError {
  // A web server in front of the printer stopped waiting. The printer itself may still do what it was asked.
  if (status === 504) return late();
  const sentences: Record<number, string> = {
    401: 'The printer said no: check the API key.',
    403: 'The printer said no: check the API key.',
    404: "The printer doesn't know this request. Check the printer type you picked.",
    409: 'The printer is busy or not ready (is it printing or disconnected?).',
    413: 'The file is too big for the printer.',
    415: "The printer doesn't take this kind of file. Save it as plain G-code in your slicer, then pick that one.",
    507: "The printer's storage is full. Delete old files on the printer, then send this one again.",
  };
  const redirect =
    'The printer answered with a redirect. Type its address exactly as it shows (http or https).';
  const other = status < 400 ? redirect : `The printer answered with an error (${status}).`;
  return new UserError(sentences[status] ?? other, { code: status === 507 ? 'FULL' : 'HTTP', status });
}

async function bodyOf(answer: IncomingMessage, max: number, patience: Patience): Promise<Buffer> {
  const tooBig = () => new UserError("The printer's answer was too big.");
  if (Number(answer.headers['content-length']) > max) throw tooBig();
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of answer as AsyncIterable<Buffer>) {
    patience.moved();
    size += piece.length;
    if (size > max) throw tooBig();
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}

export function hasStatus(error: unknown, status: number): boolean {
  return error instanceof UserError && codeOf(error) === 'HTTP' && error.status === status;
}
