import { event } from '../../base/core/channels.js';
import type { Failure, Result } from '../../base/core/result.js';
import type { Rate } from '../../office/core/state.js';
import type { SpendStop, VISION } from './spend.js';
import type { BLIND, Reason, Verdict } from './verdict.js';

export type VisionAi = (typeof VISION)[number];
export type Limit = SpendStop['why'];

/** One watched camera, under the id of a saved printer or, for a webcam alone, one that begins with "usb". */
export interface WatchTarget {
  on: boolean;
  cam: 'printer' | 'usb';
  /** An alert also stops the print. */
  autoStop: boolean;
  usbLabel?: string;
  /** Webcams alone: Pelmora can't see whether that printer prints, so they are watched for some hours. */
  name?: string;
  hours?: number;
  until?: number;
}

export interface WatchSettings {
  /** Empty: the first one that has a key. */
  provider: VisionAi | '';
  /** Dollars a month. */
  cap: number;
  /** AI checks a day. */
  perDay: number;
  /** Alerts go to paired phones too. */
  phone: boolean;
  /** The owner says that the Gemini key has billing on. */
  geminiPaid: boolean;
  /** The introduction was read. */
  seen: boolean;
  targets: Record<string, WatchTarget>;
}

export interface WatchSpend {
  month: string;
  cost: number;
  checks: number;
  inTok: number;
  outTok: number;
}

export const ENTRY_KINDS = ['check', 'alert', 'stopped', 'stop_failed'] as const;
export interface WatchEntry {
  id: string;
  at: number;
  target: string;
  name: string;
  kind: (typeof ENTRY_KINDS)[number];
  verdict: Verdict | null;
  /** The print that it is about, where a printer told. */
  print?: string | null;
  /** A small JPEG data URL. */
  thumb: string | null;
  error?: string;
  /** An alert that its owner hasn't put away yet. */
  open?: boolean;
  falseAlarm: boolean;
}
export type NewEntry = Omit<WatchEntry, 'id' | 'at' | 'falseAlarm'>;

export interface WatchSummary {
  settings: WatchSettings;
  spend: WatchSpend;
  day: { date: string; checks: number };
  office: { budget: number; spent: number };
  /** False alarms by what the AI had said. */
  feedback: Partial<Record<Reason, number>>;
  vision: readonly VisionAi[];
}

export interface CheckRequest {
  target: string;
  provider: VisionAi;
  model: string;
  /** A JPEG in base64, exactly as large as `AI_PICTURE`. */
  image: string;
  /** The office's price of that AI. */
  rates: Rate;
  /** What is left of the office's month, as the page counts it. */
  left: number;
  /** How far the printer says the print is, 0 to 100. */
  progress?: number | null;
}
export const AI_PICTURE = { w: 768, h: 576 } as const;

export interface Used {
  inTok: number;
  outTok: number;
  /** The model that answered, when it was another than the one asked for. */
  model?: string;
}

/** Also a failed check may have been counted by the provider. */
export type CheckAnswer =
  | ({ ok: true; cost: number; verdict: Verdict | null; unreadable: boolean } & Pick<
      WatchSummary,
      'spend' | 'day'
    > &
      Used)
  | (Omit<Failure, 'budget'> & { needAi?: true; hour?: true; budget?: Limit } & Partial<Used>);

export interface WatchCalls {
  state(): Result<WatchSummary & { history: WatchEntry[] }>;
  /** `targets` always whole. */
  settings(patch: Partial<WatchSettings>): Result<WatchSummary>;
  check(request: CheckRequest): CheckAnswer;
  history_add(entry: NewEntry): Result<{ item: WatchEntry }>;
  false_alarm(id: string): Result<{ item: WatchEntry; feedback: WatchSummary['feedback'] }>;
  /** The owner has looked at the alerts of that target. */
  looked(target: string): Result;
  history_clear(): Result;
  /** Shows the desktop notice of a failed print. */
  alert(alert: { target: string; name: string; reason: Reason; stopped: boolean }): { ok: boolean };
  /** The same for a print that can't be judged, for want of a picture or an answer. */
  blind(target: string, name: string, why: keyof typeof BLIND): { ok: boolean };
  /** Tells, once a month or day, that a limit has paused the watch. `news`: the phones haven't heard it either. */
  paused(why: Limit): Result<{ news: boolean }>;
  /** What is being watched: a webcam may be open only meanwhile, and closing Pelmora asks about the prints. */
  active(on: boolean, usb: boolean, prints: number): { ok: true };
  /** The list of webcams is being opened: their names can be read for a moment. */
  camera_pick(): { ok: true };
}

/** A notice of the watch was clicked. */
export const WATCH_OPEN = event<{ target?: string; tab?: 'settings' }>('z48:watch:open');
