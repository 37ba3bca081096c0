import { fields, list, text } from '../../base/core/read.js';

export interface OfferedFile {
  url: string;
  /** Base64. */
  sha512: string;
}

/** What the maker's release feed offers. */
interface Offer {
  version: string;
  files: OfferedFile[];
}

/** The feed's JSON: `{"version": "1.2.3", "files": [{"url": "Pelmora-1.2.3.exe", "sha512": "…"}]}`. */
export function offerOf(feed: unknown): Offer {
  const { version, files } = fields(feed);
  return {
    version: text(version),
    files: list(files)
      .map(fields)
      .map((file) => ({ url: text(file.url), sha512: text(file.sha512) })),
  };
}

/** Returns the installer for this system. A Mac never gets the archive for the other processor. */
export function offeredFile(
  { files }: Offer,
  mac: boolean,
  processor: string = process.arch,
): OfferedFile | undefined {
  if (!mac) return files.find(({ url }) => /\.exe$/i.test(url)) ?? files[0];
  const archives = files.filter(({ url }) => /\.zip$/i.test(url));
  const [apple, intel] = [/arm64[^/]*$/i, /(x64|intel)[^/]*$/i];
  const [ownProcessor, otherProcessor] = processor === 'arm64' ? [apple, intel] : [intel, apple];
  return (
    archives.find(({ url }) => ownProcessor.test(url)) ??
    archives.find(({ url }) => !otherProcessor.test(url))
  );
}

/** Whether version `a` is newer than `b`. Only the first three numbers count. */
export function isNewer(a: string, b: string): boolean {
  const [left, right] = [a, b].map((version) => version.split(/[.-]/).map((part) => Number(part) || 0));
  for (let i = 0; i < 3; i++) {
    const difference = (left![i] ?? 0) - (right![i] ?? 0);
    if (difference !== 0) return difference > 0;
  }
  return false;
}
