import { call, event } from '../../base/core/channels.js';
import { number } from '../../base/core/read.js';
import { isRecord, type Result } from '../../base/core/result.js';

/**
 * Whether the Microsoft Store build can import an office of the downloaded Pelmora: the one that was installed from the
 * maker's website.
 */
export type ImportOffer = (
  | { offer: false; reason?: string }
  | {
      offer: true;
      /** The import would replace an office that is in use. */
      replaces: boolean;
      /** What the owner would lose by the import, in words for them. */
      lost: string[];
      /** The downloaded Pelmora is open right now. */
      running: boolean;
      found: { business: string; results: number; schedules: number; keys: boolean; photos: number };
    }
) & {
  /** How many files were imported. Only present once, after a start that has imported an office. */
  imported?: { copied: number; skipped: number; failed: number };
};
export interface ImportProgress {
  done: number;
  total: number;
  bytes: number;
  totalBytes: number;
}

const count = (value: unknown) => number(value) || 0;

export const STORE = {
  startupSettings: call<() => { ok: boolean }>('store:startup-settings'),
  importCheck: call<(force?: boolean) => ImportOffer>('store:import-check', (force) => [force === true]),
  importRun: call<() => Result<{ copied: number; skipped: number }>>('store:import-run'),
  importDecline: call<() => { ok: boolean }>('store:import-decline'),
  onImportProgress: event<Partial<ImportProgress>>('store:import-progress', (data) => {
    if (!isRecord(data)) return [{}];
    const { done, total, bytes, totalBytes } = data;
    return [{ done: count(done), total: count(total), bytes: count(bytes), totalBytes: count(totalBytes) }];
  }),
};
