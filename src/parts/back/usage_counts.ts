import { fields } from '../../base/core/read.js';
import { partsCatalogue } from './api.js';

/**
 * How often each Library design was placed since the counts were last sent. They only have ids of Pelmora's own
 * designs, and nothing about the owner.
 */
export interface Usage {
  share: boolean;
  counts: Record<string, number>;
  /** The UTC date of the last try, or empty. */
  sentDay: string;
}

/** The server accepts no more than this per day. */
export const MAX_COUNT = 20;
export const MAX_IDS = 50;
export const MAX_TOTAL = 200;

let ids: Set<string> | null = null;
export function designIds(): Set<string> {
  if (!ids)
    try {
      ids = new Set(
        partsCatalogue()
          .parts.filter(({ kind }) => kind === 'design')
          .map(({ id }) => id),
      );
    } catch {
      ids = new Set();
    }
  return ids;
}

const total = (counts: Usage['counts']) => Object.values(counts).reduce((sum, n) => sum + n, 0);

export function clean(stored: unknown): Usage {
  const { share, counts, sentDay } = fields(stored);
  const usage: Usage = {
    share: share !== false,
    counts: {},
    sentDay: typeof sentDay === 'string' && /^\d{4}-\d\d-\d\d$/.test(sentDay) ? sentDay : '',
  };
  if (!usage.share) return usage;
  for (const [id, value] of Object.entries(fields(counts))) {
    if (Object.keys(usage.counts).length >= MAX_IDS || !designIds().has(id)) continue;
    const n = Math.min(MAX_COUNT, MAX_TOTAL - total(usage.counts), Math.floor(Number(value)) || 0);
    if (n > 0) usage.counts[id] = n;
  }
  return usage;
}

/** Counts one more placement of a design. Returns null if it doesn't count. */
export function placed({ counts, ...usage }: Usage, id: string): Usage | null {
  if (!usage.share || !designIds().has(id) || total(counts) >= MAX_TOTAL) return null;
  if (!counts[id] && Object.keys(counts).length >= MAX_IDS) return null;
  return { ...usage, counts: { ...counts, [id]: Math.min(MAX_COUNT, (counts[id] ?? 0) + 1) } };
}

/** Subtracts the counts that were sent. What was placed in the meantime is kept for the next day. */
export function without({ counts, ...usage }: Usage, sent: Usage['counts']): Usage {
  const left = Object.entries(counts).map(([id, n]) => [id, n - (sent[id] ?? 0)] as const);
  return { ...usage, counts: Object.fromEntries(left.filter(([, n]) => n > 0)) };
}
