import type { Removing, Sending } from './family.js';
import { hasStatus, type HttpRequest } from './http_call.js';
import { LIM } from './limits.js';

/** The request that brings a print file; what makes it start goes last, so that Stop works until then. */
export const uploadOf = (
  path: string,
  fields: Record<string, string>,
  { file, size, name, start, signal, onProgress, commit }: Sending,
): HttpRequest => ({
  method: 'POST',
  path,
  timeoutMs: LIM.uploadMs,
  signal,
  upload: { fields, file, size, name, onProgress, beforeEnd: () => start && commit() },
});

/** One that is in use stays. */
export async function removeFrom(
  folder: string,
  { files, gone, signal }: Removing,
  call: (asked: HttpRequest) => Promise<unknown>,
): Promise<void> {
  for (const file of files)
    try {
      await call({ method: 'DELETE', path: `${folder}/${encodeURIComponent(file)}`, signal });
      gone(file);
    } catch (error) {
      if (hasStatus(error, 404)) gone(file);
      else if (!hasStatus(error, 403) && !hasStatus(error, 409)) throw error;
    }
}
