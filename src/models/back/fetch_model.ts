import { rmSync, writeFileSync } from 'node:fs';
import { pause, stopError } from '../../base/back/stopped.js';
import { workSignal } from '../../base/back/work_limit.js';
import { PlainError } from '../../base/core/plain_error.js';
import { inspect } from './import3d.js';

/**
 * Hosts from which the services deliver models. Others are allowed, too, because services move, but they are logged.
 */
const MODEL_HOSTS = ['tripo3d.ai', 'tripo3d.com', 'bcebos.com', 'meshy.ai'];
const LOCAL = /(^|\.)(localhost|local|internal|lan|home|corp|intranet)$/;
const MAX_REQUESTS = 5;
const MAX_TRIES = 3;
const TRY_AGAIN_MS = 1000;
const MB = 1024 * 1024;

export interface ModelDownload {
  /** The service's name for error messages. */
  who?: string;
  /** The largest allowed size in megabytes. */
  max?: number;
  signal?: AbortSignal;
  /** Milliseconds for the whole download. */
  timeout?: number;
  /** Check the file like a GLB that the owner imports. */
  glb?: boolean;
  /** Another allowed origin, for stand-in services in tests. */
  also?: string;
}

function parsed(link: string, from?: string): URL | null {
  return URL.canParse(link, from) ? new URL(link, from) : null;
}

/**
 * Whether a link from a service may be followed. It has to be https, and must not lead into the owner's own network.
 */
export function modelUrlOk(link: string, also?: string): boolean {
  const url = parsed(link);
  if (!url || url.username || url.password) return false;
  if (also && url.origin === parsed(also)?.origin) return true;
  const host = url.hostname.toLowerCase().replace(/\.$/, '');
  if (url.protocol !== 'https:') return false;
  if (MODEL_HOSTS.some((known) => host === known || host.endsWith(`.${known}`))) return true;
  if (/^[\d.]*$|:|^\[/.test(host) || LOCAL.test(host) || !host.includes('.')) return false;
  console.warn(`[plm] model download from an unlisted host: ${host}`);
  return true;
}

/** The connection or the service's server has failed, so it is worth trying again. */
class Broken extends PlainError {}

/** Downloads a model that a service has made, saves it as `file` and returns its bytes. */
export async function fetchModel(link: string, file: string, options: ModelDownload = {}): Promise<Buffer> {
  const limit = workSignal(options.timeout ?? 300_000);
  const signal = options.signal ? AbortSignal.any([options.signal, limit]) : limit;
  for (let tries = 1; ; tries++) {
    try {
      return await fetchOnce(link, file, signal, options);
    } catch (error) {
      // The model is paid for, so try again if that may help.
      if (!(error instanceof Broken) || tries === MAX_TRIES || signal.aborted) throw error;
      await pause(TRY_AGAIN_MS, signal);
    }
  }
}

async function fetchOnce(
  link: string,
  file: string,
  signal: AbortSignal,
  { who = 'the model maker', max = 300, signal: stop, glb = false, also }: ModelDownload,
): Promise<Buffer> {
  const failed = (sentence: string) => (stop?.aborted ? stopError() : new Broken(sentence));

  const answer = await follow(link, who, signal, failed, also);
  const tooLarge = () => new PlainError(`The model from ${who} is too large.`);
  if (!answer.ok) {
    await answer.body?.cancel();
    const sentence = `Couldn't download the model from ${who} (${answer.status}).`;
    throw answer.status >= 500 ? new Broken(sentence) : new PlainError(sentence);
  }
  if (Number(answer.headers.get('content-length')) > max * MB) {
    await answer.body?.cancel();
    throw tooLarge();
  }
  const parts: Uint8Array[] = [];
  let size = 0;
  try {
    for await (const part of answer.body ?? []) {
      size += part.length;
      // Leaving the loop closes the connection.
      if (size > max * MB) break;
      parts.push(part);
    }
  } catch {
    throw failed(`The download from ${who} was cut off. Try again.`);
  }
  if (size > max * MB) throw tooLarge();

  const bytes = Buffer.concat(parts);
  writeFileSync(file, bytes);
  if (glb) checkGlb(file, who);
  return bytes;
}

async function follow(
  link: string,
  who: string,
  signal: AbortSignal,
  failed: (sentence: string) => Error,
  also?: string,
): Promise<Response> {
  for (let request = 1; ; request++) {
    if (!modelUrlOk(link, also)) {
      console.warn(`[plm] model download refused: ${parsed(link)?.hostname ?? 'bad url'}`);
      throw new PlainError(
        `${who} sent a download link Pelmora doesn't recognize, so the model wasn't downloaded. Try again.`,
      );
    }
    const answer = await fetch(link, { redirect: 'manual', signal }).catch(() => {
      throw failed(`Couldn't download the model from ${who}. Check your internet connection and try again.`);
    });
    const next = answer.headers.get('location');
    if (answer.status < 300 || answer.status > 399 || next === null || request === MAX_REQUESTS)
      return answer;
    await answer.body?.cancel();
    link = parsed(next, link)?.href ?? '';
  }
}

function checkGlb(file: string, who: string): void {
  try {
    inspect(file, 'glb');
  } catch (error) {
    const why = error instanceof Error ? error.message : String(error);
    console.warn(`[plm] ${who} model refused by the file check: ${why.slice(0, 160)}`);
    rmSync(file, { force: true });
    throw new PlainError(
      `The model from ${who} didn't pass Pelmora's file check, so it wasn't opened. Try making it again.`,
    );
  }
}
