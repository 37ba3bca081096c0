import type { Removing, Sending } from './driver.js';
import { hasStatus, type HttpRequest } from './http_call.js';
import { LIM } from './limits.js';

/** The request that uploads a print file. What makes the printer start is sent last, so that Stop works until then. */
export const uploadOf = (
  path: string,
  fields: Record<string, string>,
  { file, size, nameOnPrinter, start, signal, onProgress, commit }: Sending,
): HttpRequest => ({
  method: 'POST',
  path,
  timeoutMs: LIM.uploadMs,
  signal,
  upload: { fields, file, size, nameOnPrinter, onProgress, beforeEnd: () => start && commit() },
});

/** Removes files from a folder on the printer, except those in use. */
export async function removeFrom(
  folder: string,
  { files, onRemoved, signal }: Removing,
  call: (request: HttpRequest) => Promise<unknown>,
): Promise<void> {
  for (const file of files)
    try {
      await call({ method: 'DELETE', path: `${folder}/${encodeURIComponent(file)}`, signal });
      onRemoved(file);
    } catch (error) {
      if (hasStatus(error, 404)) onRemoved(file);
      else if (!hasStatus(error, 403) && !hasStatus(error, 409)) throw error;
    }
}
