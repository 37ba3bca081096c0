import type { PrinterRecord } from './saved_printers.js';
import { UserError } from './user_error.js';

const LONGEST = 10 * 60_000;

/** Certificates that printers showed and nobody trusts yet. The page can only confirm one of them, never name its own. */
export class SeenCertificates {
  private readonly seen = new Map<string, { fp: string; host: string; at: number }>();

  note({ id, host }: PrinterRecord, fp: string): void {
    this.seen.set(id, { fp, host, at: Date.now() });
  }

  forget(id: unknown): void {
    this.seen.delete(String(id));
  }

  /** The noted certificate of that printer, if it is the given one. */
  confirm({ id, host }: PrinterRecord, fp: unknown): string {
    const noted = this.seen.get(id);
    const same = typeof fp === 'string' && fp.toUpperCase() === noted?.fp;
    if (!same || noted.host !== host || Date.now() - noted.at > LONGEST)
      throw new UserError('Test the connection again, then trust the printer.');
    return noted.fp;
  }
}
