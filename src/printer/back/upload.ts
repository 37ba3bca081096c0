import type { Sending } from './family.js';
import type { HttpRequest } from './http_call.js';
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
