/** What the AI may answer about a camera picture. */
export const STATUS = Object.freeze(['ok', 'warning', 'failed'] as const);
export const REASONS = Object.freeze([
  'none',
  'spaghetti',
  'detached',
  'blob',
  'layer_shift',
  'warping',
  'stringing',
  'nothing_printing',
  'camera_blocked',
  'other',
] as const);
export type Status = (typeof STATUS)[number];
export type Reason = (typeof REASONS)[number];

export const WORDS: Readonly<Record<Reason, string>> = Object.freeze({
  none: 'Looks fine',
  spaghetti: 'Loose tangled strands of plastic ("spaghetti")',
  detached: 'The print came loose from the plate',
  blob: 'A big blob of plastic around the nozzle',
  layer_shift: 'The layers shifted sideways',
  warping: 'Corners are lifting off the plate',
  stringing: 'Thin strings of plastic',
  nothing_printing: 'No plastic seems to be coming out',
  camera_blocked: "The camera can't see the print clearly",
  other: 'Something looks wrong',
});

/** What the owner reads when a print couldn't be checked for a while. */
export const BLIND = Object.freeze({
  camera: {
    title: "Print watch can't see your print",
    why: 'There is no clear picture, so nobody would notice if the print fails. Is it dark there, or the camera off?',
  },
  printer: {
    title: "Print watch can't reach your printer",
    why: "It doesn't answer, so nobody would notice if the print fails. Is it on, and your Wi-Fi working?",
  },
  ai: {
    title: "Print watch can't check your print",
    why: "The AI doesn't answer, so nobody would notice if the print fails. Open Print watch to see why.",
  },
});

export interface Verdict {
  readonly status: Status;
  readonly reason: Reason;
  readonly confidence: number;
}

/** A "failed" less sure than this counts as a warning. */
export const SURE = 0.6;

/**
 * Reads the AI's answer. It isn't trusted: only one valid JSON object in it counts, and none of its other words are ever
 * used. `why` is for the log.
 */
export function parseVerdict(text: unknown): { ok: true; v: Verdict } | { ok: false; why: string } {
  const refuse = (why: string) => ({ ok: false as const, why });
  if (typeof text !== 'string') return refuse('not text');
  if (text.length > 4000) return refuse('too long');
  // Some models add a sentence, and Gemini repeats some answers. If two differ, nobody knows which one counts.
  const json = /^[^{}]*(\{[^{}]*\})(?:[^{}]*\1)*[^{}]*$/.exec(text)?.[1];
  if (!json) return refuse('not one object');
  // JSON.parse would silently keep the last of two equal keys.
  if (json.match(/"(?:status|reason|confidence)"\s*:/g)?.length !== 3)
    return refuse('fields repeated or missing');
  let value: unknown;
  try {
    value = JSON.parse(json);
  } catch {
    return refuse('not JSON');
  }
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return refuse('not an object');
  const why = problemOf(value);
  if (why) return refuse(why);
  const { status, reason, confidence } = value as Verdict;
  return { ok: true, v: Object.freeze({ status, reason, confidence: Math.round(confidence * 100) / 100 }) };
}

function problemOf(value: object): string {
  const keys = Object.keys(value);
  if (keys.length !== 3 || !keys.every((key) => ['status', 'reason', 'confidence'].includes(key)))
    return 'wrong fields';
  const { status, reason, confidence } = value as Record<string, unknown>;
  if (!(STATUS as readonly unknown[]).includes(status)) return 'unknown status';
  if (!(REASONS as readonly unknown[]).includes(reason)) return 'unknown reason';
  if (typeof confidence !== 'number' || !(confidence >= 0 && confidence <= 1)) return 'bad confidence';
  return (status === 'ok') === (reason === 'none') ? '' : 'status and reason disagree';
}

export function isVerdict(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false;
  const { status, reason, confidence } = value as Record<string, unknown>;
  return !problemOf({ status, reason, confidence });
}

export function effective(v: Verdict | null | undefined): Status | null {
  if (!v) return null;
  // If the camera is blocked, the AI can't know that the print has failed.
  const sure = v.confidence >= SURE && v.reason !== 'camera_blocked';
  return v.status === 'failed' && !sure ? 'warning' : v.status;
}
