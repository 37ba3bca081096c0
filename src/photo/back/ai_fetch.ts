import { readFileSync, statSync, writeFileSync } from 'node:fs';
import { mkdir, rename, statfs } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { PATIENT, whileHeld } from '../../base/back/copy_out.js';
import { download, DownloadError, length } from '../../base/back/download.js';
import type { AiPackFile } from './allow_list.js';
import { plainError, type Flags } from './errors.js';

/** Downloads files of the allow-list, and checks the size and SHA-256 of each. */

const MOST_ATTEMPTS = 40;
const MIN_FREE = 300_000_000;
const MB = 1_000_000;

interface FetchOptions {
  signal: AbortSignal;
  /** What messages to the owner call the download, for example "the photo AI model". */
  what?: string;
  /** The wait before a retry, in milliseconds. It grows with each attempt. */
  retryMs?: number;
}

const checkedMark = (path: string) => `${path}.ok`;

/**
 * Whether the file is there and was checked. The check reads the whole file, so it only happens after the download. A
 * file ending in ".ok" records that it passed.
 */
export function isInstalled(file: AiPackFile, path: string): boolean {
  try {
    return (
      file.size !== null &&
      file.sha256 !== null &&
      statSync(path).size === file.size &&
      readFileSync(checkedMark(path), 'utf8').trim() === file.sha256
    );
  } catch {
    return false;
  }
}

/** Downloads one file. Continues where an earlier download stopped. */
export async function downloadFile(
  { urls, size, sha256 }: AiPackFile,
  path: string,
  { signal, what: named, retryMs, onBytes = () => {} }: FetchOptions & { onBytes?: (have: number) => void },
): Promise<string> {
  const links = urls.filter((url) => /^https?:\/\//.test(url));
  if (links.length === 0 || !size || !sha256)
    throw plainError(`${named ?? 'That download'} isn't available in this version yet.`, { notPinned: true });
  const what = named ?? 'the file';
  await mkdir(dirname(path), { recursive: true });
  const part = `${path}.part`;
  const words = {
    offline: `Couldn't download ${what}. Check your internet connection, then try again.`,
    interrupted: `The download of ${what} keeps getting interrupted. Check your internet connection and try again.`,
    damaged: `The download of ${what} was damaged. Try again.`,
    refused: (reasons: string[], last: string) =>
      last === 'wrong file'
        ? `Couldn't download ${what}: the download servers have a different file than this version expects. Update Pelmora, then try again.`
        : `Couldn't download ${what}: every download server refused (error ${reasons.join(', ')}). This is usually a VPN, firewall or antivirus blocking downloads. Turn the VPN off or try another network, then try again.`,
  };
  await download({ urls: links, size, sha256, attempts: MOST_ATTEMPTS, words }, part, {
    signal,
    onBytes,
    retryMs,
  }).catch((error: unknown) => {
    if (!(error instanceof DownloadError)) throw error;
    const flags: Record<typeof error.why, Flags> = {
      offline: { offline: true },
      refused: { fatal: true },
      interrupted: {},
      damaged: { damaged: true },
    };
    throw plainError(error.message, flags[error.why]);
  });
  await whileHeld(() => rename(part, path), PATIENT);
  return path;
}

async function freeBytesOf(folder: string): Promise<number> {
  try {
    const { bavail, bsize } = await statfs(folder);
    return bavail * bsize;
  } catch {
    return Infinity;
  }
}

export interface Progress {
  have: number;
  total: number;
}

/** Downloads the files that the folder doesn't have yet. */
export async function ensureFiles(
  files: readonly AiPackFile[],
  folder: string,
  options: FetchOptions & { onProgress?: (progress: Progress) => void; freeBytes?: typeof freeBytesOf },
): Promise<void> {
  const { onProgress = () => {}, freeBytes = freeBytesOf } = options;
  const missing = files.filter((file) => !isInstalled(file, join(folder, file.name)));
  if (missing.length === 0) return;
  await mkdir(folder, { recursive: true });
  const total = missing.reduce((sum, file) => sum + file.size!, 0);
  const present = missing.reduce((sum, file) => sum + length(join(folder, `${file.name}.part`)), 0);
  const needed = total - present + MIN_FREE;
  if ((await freeBytes(folder)) < needed)
    throw plainError(
      `This needs about ${Math.ceil(needed / MB)} MB of free disk space. Free up some space and try again.`,
      { noSpace: true },
    );
  let done = 0;
  for (const file of missing) {
    const path = join(folder, file.name);
    await downloadFile(file, path, {
      ...options,
      onBytes: (have) => onProgress({ have: done + have, total }),
    });
    writeFileSync(checkedMark(path), file.sha256!);
    done += file.size!;
    onProgress({ have: done, total });
  }
}
