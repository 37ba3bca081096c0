import { sysText } from '../../base/core/system_words.js';
import { dayKey } from '../../base/core/dates.js';
import { LIM } from './limits.js';
import { fin } from './values.js';

/**
 * The parts of a job that cost money or time. "task" is an ordinary task for a teammate, with the same price as in
 * the Assign tab.
 */
type Step = 'design' | 'market' | 'listing' | 'script' | 'task' | 'file' | 'photos';

interface JobType {
  readonly label: string;
  /** Whether the AI may suggest this job in a plan. */
  readonly ai: boolean;
  /** Only for 3D printing shops. */
  readonly print: boolean;
  readonly needs: readonly ('product' | 'helper' | 'task')[];
  readonly steps: readonly Step[];
  readonly blurb: string;
}

export const TYPES = Object.freeze({
  new_product: {
    label: 'New product',
    ai: true,
    print: true,
    needs: ['product'],
    steps: ['design', 'market', 'listing'],
    blurb: 'Pick a Library design, then write the listing',
  },
  listing: {
    label: 'Listing',
    ai: true,
    print: false,
    needs: ['product'],
    steps: ['market', 'listing'],
    blurb: 'Title, 13 tags and description',
  },
  marketing: {
    label: 'Video script',
    ai: true,
    print: false,
    needs: ['product'],
    steps: ['script'],
    blurb: 'A TikTok / Reels script and caption (text only)',
  },
  make_more: {
    label: 'Make more',
    ai: true,
    print: true,
    needs: ['product'],
    steps: ['task'],
    blurb: 'Plan a print batch',
  },
  ask_agent: {
    label: 'Teammate',
    ai: true,
    print: false,
    needs: ['helper', 'task'],
    steps: ['task'],
    blurb: 'Hand a task to a teammate',
  },
  research: {
    label: 'Research',
    ai: true,
    print: false,
    needs: ['product'],
    steps: ['task'],
    blurb: 'Look it up on the web',
  },
  order_file: {
    label: 'Order',
    ai: false,
    print: true,
    needs: [],
    steps: ['file'],
    blurb: 'Make the print file for an order',
  },
} satisfies Record<string, JobType>);
export type TypeKey = keyof typeof TYPES;

const has = (all: readonly string[], one: string) => all.includes(one);
export const isTask = (key: TypeKey): boolean => has(TYPES[key].steps, 'task');
export const needsProduct = (key: TypeKey): boolean => has(TYPES[key].needs, 'product');

export const isType = (key: unknown): key is TypeKey => typeof key === 'string' && Object.hasOwn(TYPES, key);

export function typesFor(bizType: string): TypeKey[] {
  return (Object.keys(TYPES) as TypeKey[]).filter((key) => bizType === 'printing3d' || !TYPES[key].print);
}

/** The kinds of other agents that can get a job. `role` finds the agent by the text of its role. */
export const HELPERS = Object.freeze({
  social: { label: 'Social media', role: /social|content writer/i },
  support: { label: 'Customer support', role: /customer support|support|receptionist|order & shipping/i },
  reviews: { label: 'Reviews and follow-ups', role: /review|follow-up/i },
  research: { label: 'Research', role: /market research|research|scout|seo/i },
  money: { label: 'Bookkeeping', role: /bookkeep|billing/i },
  production: { label: 'Production', role: /production|scheduler|inventory/i },
  outreach: { label: 'Outreach', role: /outreach|influencer|new business/i },
  listing: { label: 'Listings', role: /listing|copywriter/i },
  ads: { label: 'Ads and email', role: /ads writer|email market/i },
});
export type HelperKey = keyof typeof HELPERS;

export const isHelper = (key: unknown): key is HelperKey =>
  typeof key === 'string' && Object.hasOwn(HELPERS, key);

type Teammate = { role: string; t3d?: boolean; img?: boolean; biz?: boolean };

export function helperAgent(
  team: Readonly<Record<string, Teammate | undefined>>,
  ids: readonly string[],
  key: string,
): string | undefined {
  if (!isHelper(key)) return undefined;
  return ids.find((id) => {
    const mate = team[id];
    return mate && !mate.t3d && !mate.img && !mate.biz && HELPERS[key].role.test(mate.role);
  });
}

type Tokens = readonly [inTok: number, outTok: number, searches?: number];

/** Tokens and searches of one AI step, somewhat above typical use. */
const STEP_TOK: Readonly<Record<string, { low?: Tokens; high: Tokens }>> = {
  listing: { high: [3000, 1200] },
  script: { high: [1800, 800] },
  task: { low: [1500, 400], high: [4000, 1500] },
  webtask: { low: [15000, 2000, 2], high: [35000, 3500, 5] },
};

export interface Estimate {
  lo: number;
  hi: number;
  text: string;
  steps: string[];
}

export function estimate(
  steps: readonly string[],
  {
    cost = () => 0,
    rsOn = false,
    rsCost,
  }: {
    cost?: (inTok: number, outTok: number, searches: number) => number;
    rsOn?: boolean;
    rsCost?: number;
  } = {},
): Estimate {
  const counted: string[] = [];
  const lookup = rsCost || 0.01;
  let [lo, hi, paid] = [0, 0, false];
  for (const step of steps) {
    if (step === 'market' && rsOn) {
      lo += lookup;
      hi += 2 * lookup;
      paid = true;
    } else if (Object.hasOwn(STEP_TOK, step)) {
      const { high, low = [high[0] * 0.6, high[1] * 0.6] as Tokens } = STEP_TOK[step];
      lo += cost(low[0], low[1], low[2] ?? 0);
      hi += cost(high[0], high[1], high[2] ?? 0);
      paid = true;
    } else if (step !== 'design' && step !== 'file' && step !== 'photos') continue;
    counted.push(step);
  }
  return { lo, hi, text: money(lo, hi, paid), steps: counted };
}

export function money(lo: number, hi: number, paid: boolean): string {
  const one = (v: number) => (v >= 1 ? `$${v.toFixed(2)}` : `${Math.max(1, Math.round(v * 100))}¢`);
  if (!paid) return sysText`free (it runs on this PC)`;
  if (hi < 0.01) return 'under 1¢';
  if (one(lo) === one(hi)) return `about ${one(lo)}`;
  return `about ${hi < 1 ? one(lo).slice(0, -1) : one(lo)}–${one(hi)}`;
}

/** The daily job limit and the number of jobs used, as the manager's settings save them. */
export interface JobCount {
  cap?: unknown;
  day?: string;
  used?: unknown;
  /**
   * Counts for other dates that the clock has shown lately. New jobs count for these too, so that a changed clock
   * doesn't reset the limit.
   */
  otherDays?: { used: number }[];
}

export function cleanCap(value: unknown): number {
  const cap = fin(value);
  return cap === null ? LIM.capDefault : Math.min(LIM.capMax, Math.max(1, Math.round(cap)));
}

export function capLeft(
  st: JobCount | null | undefined,
  today = dayKey(),
): { cap: number; used: number; left: number } {
  const cap = cleanCap(st?.cap);
  const used = st?.day === today ? Math.max(0, Math.round(fin(st.used) ?? 0)) : 0;
  return { cap, used, left: Math.max(0, cap - used) };
}

/** Counts one job. Returns false if today's limit is used up. The caller has to save the settings. */
export function useJob(st: JobCount, today = dayKey()): boolean {
  const { cap, used, left } = capLeft(st, today);
  if (!left) return false;
  Object.assign(st, { cap, day: today, used: used + 1 });
  for (const day of st.otherDays ?? []) day.used++;
  return true;
}
