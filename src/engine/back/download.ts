import { download as fetchFile, type DownloadOptions } from '../../base/back/download.js';
import type { EngineBuild } from './mac_engine.js';

const WORDS = {
  offline: "Couldn't download the 3D engine. Check your internet connection, then try again.",
  interrupted:
    'The 3D engine download keeps getting interrupted. Check your internet connection and try again.',
  damaged: 'The 3D engine download was damaged. Try again.',
  refused: (reasons: string[]) =>
    `Couldn't download the 3D engine: every download server refused (error ${reasons.join(', ')}). This is usually a VPN, firewall or antivirus blocking large downloads. Turn the VPN off or try another network, then try again. If it keeps happening, contact support.`,
};

/** Downloads the engine's archive. Resumes where an earlier attempt stopped. */
export async function download(
  { url, mirrors, size, sha256 }: EngineBuild,
  file: string,
  options: DownloadOptions,
): Promise<void> {
  await fetchFile({ urls: [url, ...mirrors], size, sha256, attempts: 60, words: WORDS }, file, options);
}
