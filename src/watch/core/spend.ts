import { MODELS } from '../../ai/core/models.js';
import { isProvider, PROV, whoCan, type ProviderId } from '../../ai/core/providers.js';
import { sysText } from '../../base/core/system_words.js';
import { rateFor } from '../../office/core/providers.js';
import type { Rate } from '../../office/core/state.js';

/** The usual tokens of a check: for the picture, for the question and for the answer. */
const IMG_TOK = 800;
export const PROMPT_TOK = 420;
export const OUT_TOK = 80;
export const VISION: readonly ProviderId[] = whoCan(({ img }) => img);

/** In dollars. No check ever counts as free. */
export const MIN_CHECK = 0.0002;
export const DEFAULT_CAP = 12;

export interface Measured {
  n: number;
  inTok: number;
  outTok: number;
}

const pictureTokens = (provider: string) => (isProvider(provider) && PROV[provider].img) || IMG_TOK;
const safe = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) ? Math.min(500, Math.max(0, value)) : 0;

/** The tokens that a check usually takes. Once there are three checks, it is what they really took. */
export const usualTokens = (provider: string, measured?: Measured | null): Omit<Measured, 'n'> =>
  measured && measured.n >= 3
    ? { inTok: measured.inTok / measured.n, outTok: measured.outTok / measured.n }
    : { inTok: pictureTokens(provider) + PROMPT_TOK, outTok: OUT_TOK };

export function perCheck(provider: string, rates?: Partial<Rate> | null, measured?: Measured | null): number {
  const { inTok, outTok } = usualTokens(provider, measured);
  return (inTok * safe(rates?.in) + outTok * safe(rates?.out)) / 1e6;
}

/** If the office has no price for this AI, that of its default model is used, so that the monthly limit still works. */
export function ratesFor(provider: string, rates?: Partial<Rate> | null): Rate & { known: boolean } {
  const price = { in: safe(rates?.in), out: safe(rates?.out) };
  if (price.in > 0 || price.out > 0) return { ...price, known: true };
  return { ...rateFor(MODELS[isProvider(provider) ? provider : 'anthropic'][0]!)!, known: false };
}

/** Dollars for an hour of printing. `low`: many pictures stay the same. `high`: there are many sudden changes. */
export function perHour(
  provider: string,
  rates?: Partial<Rate> | null,
  measured?: Measured | null,
): { low: number; typ: number; high: number } {
  const check = perCheck(provider, rates, measured);
  return { low: check * 10, typ: check * 20, high: check * 30 };
}

export function money(usd: unknown): string {
  const amount = typeof usd === 'number' && Number.isFinite(usd) ? usd : 0;
  if (amount <= 0) return 'nothing';
  if (amount < 0.001) return 'less than 0.1¢';
  if (amount >= 0.1) return `$${amount.toFixed(2)}`;
  const cents = amount * 100;
  if (cents >= 10) return `${Math.round(cents)}¢`;
  const tenths = Math.round(cents * 10) / 10;
  return `${cents < 1 ? tenths.toFixed(1) : tenths}¢`;
}

export interface SpendStop {
  why: 'cap' | 'office' | 'day';
  say: string;
}

/** The limit that stops the next check, or null. `held` and `dayChecks` also count the checks that are still running. */
export function capStop(x: {
  cap?: number;
  spent?: number;
  held?: number;
  officeLeft?: number;
  dayChecks?: number;
  perDay?: number;
  est?: number;
}): SpendStop | null {
  const cap = safe(x.cap);
  const held = safe(x.held);
  const est = Math.max(0.0001, safe(x.est));
  if (cap <= 0)
    return { why: 'cap', say: "Print watch's monthly limit is $0. Raise it under Print watch > Settings." };
  if (safe(x.spent) + held + est > cap)
    return {
      why: 'cap',
      say: sysText`Print watch reached its monthly limit of $${cap.toFixed(2)}. It keeps the free on-PC check going, but can't ask the AI or send alerts. Raise the limit under Print watch > Settings.`,
    };
  if (typeof x.officeLeft === 'number' && Number.isFinite(x.officeLeft) && x.officeLeft - held < est)
    return {
      why: 'office',
      say: 'Your app-wide monthly AI limit is reached. Raise it in Settings to keep watching with the AI.',
    };
  if (Number.isInteger(x.perDay) && x.perDay! > 0 && (x.dayChecks ?? 0) >= x.perDay!)
    return {
      why: 'day',
      say: `Today's ${x.perDay} AI checks are used up. Watching with the AI starts again tomorrow, or raise the number under Print watch > Settings.`,
    };
  return null;
}

/** What the owner reads when a limit has paused the checks. */
export const PAUSE_WORDS: Readonly<
  Record<SpendStop['why'], { title: string; body(cap?: number, perDay?: number): string }>
> = Object.freeze({
  cap: {
    title: 'Print watch paused: monthly limit reached',
    body: (cap = 0) =>
      `Print watch reached its monthly limit${cap > 0 ? ` of $${cap.toFixed(2)}` : ''}. ` +
      sysText`The free check on this PC keeps running, but there are no AI checks or failure alerts until you raise the limit under Print watch > Settings.`,
  },
  office: {
    title: 'Print watch paused: monthly limit reached',
    body: () =>
      sysText`Your app-wide monthly AI limit (Settings) is reached. The free check on this PC keeps running, but there are no AI checks or failure alerts until you raise it.`,
  },
  day: {
    title: 'Print watch paused for today',
    body: (_cap, perDay) =>
      `Today's ${perDay ? `${perDay} ` : ''}AI checks are used up. There are no AI checks or failure alerts until tomorrow, or raise the number under Print watch > Settings.`,
  },
});
