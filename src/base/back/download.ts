import { createHash } from 'node:crypto';
import { createReadStream, createWriteStream, rmSync, statSync } from 'node:fs';
import { Readable, Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { PlainError } from '../core/plain_error.js';
import { isRecord } from '../core/result.js';
import { userAgent } from './platform.js';
import { pause, stopError } from './stopped.js';

const REQUEST_MS = 10 * 60_000;
/**
 * HTTP errors that may go away: the server was too slow (408) or asked too often (429). Any other 4xx rules the server
 * out.
 */
const PASSING = [408, 429];
/** Errors of a connection that was never established, as the system or the HTTP client names them. */
const NO_CONNECTION =
  /ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ENETUNREACH|EHOSTUNREACH|ENETDOWN|ECONNRESET|ETIMEDOUT|UND_ERR_CONNECT_TIMEOUT|UND_ERR_SOCKET|CERT|SSL|TLS/i;

/** A large file of known size and checksum, and the servers that offer it. */
interface Download {
  urls: readonly string[];
  size: number;
  sha256: string;
  attempts: number;
  /**
   * What the owner reads when the download fails. `reasons` are HTTP status codes or "wrong file"; `last` is the latest
   * of them.
   */
  words: {
    offline: string;
    interrupted: string;
    damaged: string;
    refused(reasons: string[], last: string): string;
  };
}

/** `why` names the member of the download's `words` that the message was taken from. */
export class DownloadError extends PlainError {
  constructor(
    readonly why: keyof Download['words'],
    message: string,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}

export interface DownloadOptions {
  signal: AbortSignal;
  onBytes: (present: number) => void;
  /** Called once the whole file has arrived and its checksum is being computed. */
  onCheck?: () => void;
  /** Milliseconds before the first retry. Later retries wait longer. */
  retryMs?: number;
}

/** Downloads a file and verifies its checksum. A server that sent a damaged copy isn't asked again. */
export async function download(what: Download, file: string, options: DownloadOptions): Promise<void> {
  let { urls } = what;
  for (;;) {
    const isFresh = length(file) === 0;
    const from = await downloadRest({ ...what, urls }, file, options);
    options.onCheck?.();
    const found = await sha256File(file);
    if (options.signal.aborted) throw stopError();
    if (found === what.sha256) return;
    rmSync(file, { force: true });
    // If an earlier attempt had left part of the file, that part may be the damaged one, so the server isn't to blame.
    if (isFresh) urls = urls.filter((url) => url !== from);
    if (urls.length === 0) throw new DownloadError('damaged', what.words.damaged);
  }
}

export async function sha256File(path: string): Promise<string> {
  const hash = createHash('sha256');
  await pipeline(createReadStream(path), hash);
  return hash.digest('hex');
}

/**
 * Downloads the rest of a file, continuing where an earlier attempt stopped. Returns the server that sent the last
 * part.
 */
async function downloadRest(
  { urls: servers, size, attempts, words }: Download,
  file: string,
  { signal, onBytes, retryMs = 1500 }: DownloadOptions,
): Promise<string | undefined> {
  const refusals = new Map<string, string>();
  let at = 0;
  let unreached = 0;
  const next = () => (at = (at + 1) % servers.length);
  const restart = () => rmSync(file, { force: true });

  if (length(file) > size) restart();
  for (let attempt = 0; length(file) < size; attempt++) {
    if (signal.aborted) throw stopError();
    if (attempt > attempts) throw new DownloadError('interrupted', words.interrupted);
    const present = length(file);
    try {
      const outcome = await fetchInto(servers[at]!, file, size, signal, onBytes);
      if (outcome === 'again') restart();
      else if (outcome !== 'done') {
        refusals.set(servers[at]!, outcome);
        // The partial file stays, so that a later download can continue with it.
        if (refusals.size === new Set(servers).size)
          throw new DownloadError('refused', words.refused([...new Set(refusals.values())], outcome));
        next();
      } else if (length(file) < size) throw new Error('the connection ended early');
    } catch (error) {
      if (signal.aborted) throw stopError();
      if (error instanceof DownloadError || isFileError(error)) throw error;
      if (length(file) === present && failedToConnect(error)) {
        if (++unreached >= servers.length)
          throw new DownloadError('offline', words.offline, { cause: error });
        next();
        await pause(Math.min(800, retryMs), signal);
      } else {
        unreached = 0;
        if (attempt % 3 === 2) next();
        await pause(Math.min(15_000, retryMs * (attempt + 1)), signal);
      }
    }
  }
  return servers[at];
}

/**
 * Returns 'done', 'again' if the partial file doesn't fit the server's file, or the reason why this server can't be
 * used.
 */
async function fetchInto(
  url: string,
  file: string,
  size: number,
  stop: AbortSignal,
  onBytes: (present: number) => void,
): Promise<string> {
  const signal = AbortSignal.any([stop, AbortSignal.timeout(REQUEST_MS)]);
  let present = length(file);
  const headers: Record<string, string> = { 'user-agent': userAgent(), 'accept-encoding': 'identity' };
  if (present > 0) headers.range = `bytes=${present}-`;
  const answer = await fetch(url, { headers, signal });
  const leave = async (why: string) => {
    await answer.body?.cancel();
    return why;
  };
  if (answer.status === 416) return leave('again');
  if (answer.status >= 400 && answer.status < 500 && !PASSING.includes(answer.status))
    return leave(String(answer.status));
  if (!answer.ok || !answer.body) {
    await leave('');
    throw new Error(`server said ${answer.status}`);
  }
  const total = totalOf(answer);
  // A web page, such as "prove that you are human", often comes without a length.
  const isPage = /html/i.test(answer.headers.get('content-type') ?? '');
  if (total === null ? isPage : total !== size) return leave('wrong file');
  // The server ignored the requested range and sends the whole file.
  if (answer.status === 200) present = 0;

  let isTooLong = false;
  const counted = new Transform({
    transform(chunk: Buffer, _encoding, done) {
      present += chunk.length;
      isTooLong = present > size;
      if (isTooLong) return done(new Error('more than the file holds'));
      onBytes(present);
      done(null, chunk);
    },
  });
  try {
    const flags = present > 0 ? 'a' : 'w';
    await pipeline(Readable.fromWeb(answer.body as never), counted, createWriteStream(file, { flags }));
  } catch (error) {
    if (!isTooLong) throw error;
  }
  // A chunked response marks its own end. So this one wasn't cut off: the server's file is too short.
  const isTooShort =
    present < size && answer.status === 200 && total === null && answer.headers.has('transfer-encoding');
  if (!isTooLong && !isTooShort) return 'done';
  rmSync(file, { force: true });
  return 'wrong file';
}

function totalOf({ status, headers }: Response): number | null {
  const ranged = /\/(\d+)\s*$/.exec(headers.get('content-range') ?? '')?.[1];
  if (ranged) return Number(ranged);
  const packed = headers.get('content-encoding') ?? 'identity';
  const whole = headers.get('content-length');
  return status === 200 && packed === 'identity' && whole !== null ? Number(whole) : null;
}

function failedToConnect(error: unknown): boolean {
  if (!(error instanceof Error)) return false;
  const cause = isRecord(error.cause) ? `${error.cause.code} ${error.cause.message}` : '';
  return (
    error.name === 'TimeoutError' ||
    error.message === 'fetch failed' ||
    NO_CONNECTION.test(cause || error.message)
  );
}

/** True for errors of the disk rather than the network: a retry won't help. */
function isFileError(error: unknown): boolean {
  return isRecord(error) && ['open', 'write', 'close'].includes(String(error.syscall));
}

export function length(file: string): number {
  return statSync(file, { throwIfNoEntry: false })?.size ?? 0;
}
