import type { PrinterRecord } from './saved_printers.js';
import { UserError } from './user_error.js';

const VALID_MS = 10 * 60_000;

/** Certificates that printers showed and nobody trusts yet. The page can only confirm one of these, never add another. */
export class SeenCertificates {
  private readonly seen = new Map<string, { fp: string; host: string; at: number }>();

  note({ id, host }: PrinterRecord, fp: string): void {
    this.seen.set(id, { fp, host, at: Date.now() });
  }

  forget(id: unknown): void {
    this.seen.delete(String(id));
  }

  /** Returns the certificate that the printer showed, if it is the one that the owner accepted. */
  confirm({ id, host }: PrinterRecord, fp: unknown): string {
    const noted = this.seen.get(id);
    const isShown = typeof fp === 'string' && fp.toUpperCase() === noted?.fp;
    if (!isShown || noted.host !== host || Date.now() - noted.at > VALID_MS)
      throw new UserError('Test the connection again, then trust the printer.');
    return noted.fp;
  }
}
