import { PlainError } from '../../base/core/plain_error.js';
import type { PrinterCode } from '../core/channels.js';

interface More {
  /** Callers test this, never the wording. After a failed connection it is the system's code, such as "ECONNREFUSED". */
  code?: PrinterCode | (string & {});
  /** With CERT_UNTRUSTED: the fingerprint of the certificate that the printer showed. */
  fp?: string;
  /** With HTTP: the status of the printer's answer. */
  status?: number;
}

/** A failure of a printer or slicer, in a sentence for the owner. */
export class UserError extends PlainError implements More {
  override readonly name = 'UserError';
  declare readonly code?: string;
  declare readonly fp?: string;
  declare readonly status?: number;

  constructor(message: string, more: More = {}) {
    super(message);
    Object.assign(this, more);
  }
}

export function codeOf(error: unknown): string | undefined {
  return error instanceof Error && 'code' in error && typeof error.code === 'string' ? error.code : undefined;
}
