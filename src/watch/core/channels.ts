import { event } from '../../base/core/channels.js';
import type { Failure, Result } from '../../base/core/result.js';
import type { Rate } from '../../office/core/state.js';
import type { SpendStop, VISION } from './spend.js';
import type { BLIND, Reason, Verdict } from './verdict.js';

/*
 * Words of Print watch:
 * - target: a camera that can be watched, at a saved printer or on its own.
 * - look: a picture is taken and compared with the ones before, every 20 seconds. That is free.
 * - check: the AI judges a picture, which costs money. Its answer is the verdict.
 * - alert: two checks in a row said that a print has failed.
 * - blind: there is no clear picture or no answer, so the print can't be judged.
 */

export type VisionAi = (typeof VISION)[number];
export type Limit = SpendStop['why'];

/** A camera that can be watched. Its id is that of a saved printer, or begins with "usb" for a webcam on its own. */
export interface WatchTarget {
  on: boolean;
  cam: 'printer' | 'usb';
  /** An alert also stops the print. Only possible on a saved printer. */
  autoStop: boolean;
  usbLabel?: string;
  /** The rest is for a webcam on its own. Pelmora can't see whether its printer prints, so it watches for some hours. */
  name?: string;
  hours?: number;
  until?: number;
}

export interface WatchSettings {
  /** The AI that checks the pictures. Empty means the first AI that has a key. */
  provider: VisionAi | '';
  /** In dollars a month. */
  cap: number;
  /** AI checks a day. */
  perDay: number;
  /** Alerts go to paired phones too. */
  phone: boolean;
  /** The owner says that the Gemini key has billing on. */
  geminiPaid: boolean;
  /** The owner has read the introduction. */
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
  /** The id of the print, if a printer reported one. */
  print?: string | null;
  /** A small JPEG data URL. */
  thumb: string | null;
  error?: string;
  /** An alert that the owner hasn't dismissed yet. */
  open?: boolean;
  falseAlarm: boolean;
}
export type NewEntry = Omit<WatchEntry, 'id' | 'at' | 'falseAlarm'>;

export interface WatchSummary {
  settings: WatchSettings;
  spend: WatchSpend;
  day: { date: string; checks: number };
  office: { budget: number; spent: number };
  /** How many false alarms the owner has marked, by the reason that the AI gave. */
  feedback: Partial<Record<Reason, number>>;
  vision: readonly VisionAi[];
}

export interface CheckRequest {
  target: string;
  provider: VisionAi;
  model: string;
  /** A JPEG in base64, exactly as large as `AI_PICTURE`. */
  image: string;
  /** The price of that AI in the office. */
  rates: Rate;
  /** How many dollars are left of the office's monthly limit, as the page counts them. */
  left: number;
  /** The print's progress as the printer reports it, 0 to 100. */
  progress?: number | null;
}
export const AI_PICTURE = { w: 768, h: 576 } as const;

export interface Used {
  inTok: number;
  outTok: number;
  /** The model that answered, if it isn't the one that was asked. */
  model?: string;
}

/** A failed check has tokens, too, if the AI company may bill it. */
export type CheckAnswer =
  | ({ ok: true; cost: number; verdict: Verdict | null; unreadable: boolean } & Pick<
      WatchSummary,
      'spend' | 'day'
    > &
      Used)
  | (Omit<Failure, 'budget'> & { needAi?: true; hour?: true; budget?: Limit } & Partial<Used>);

export interface WatchCalls {
  state(): Result<WatchSummary & { history: WatchEntry[] }>;
  /** `targets` replaces all saved targets. */
  settings(patch: Partial<WatchSettings>): Result<WatchSummary>;
  check(request: CheckRequest): CheckAnswer;
  history_add(entry: NewEntry): Result<{ item: WatchEntry }>;
  false_alarm(id: string): Result<{ item: WatchEntry; feedback: WatchSummary['feedback'] }>;
  /** Notes that the owner has seen the alerts of that target. */
  looked(target: string): Result;
  history_clear(): Result;
  /** Shows the desktop notice of a failed print. */
  alert(alert: { target: string; name: string; reason: Reason; stopped: boolean }): { ok: boolean };
  /** Shows the notice that a print can't be checked, because there is no picture or no answer. */
  blind(target: string, name: string, why: keyof typeof BLIND): { ok: boolean };
  /** Shows the notice that a limit has paused the checks, once a month or day. `news` is false if it was shown before. */
  paused(why: Limit): Result<{ news: boolean }>;
  /**
   * Reports whether anything is watched, whether that takes a webcam, and how many prints are watched. The back end allows
   * a webcam only while it is needed, and asks about the prints before Pelmora is closed.
   */
  active(on: boolean, usb: boolean, prints: number): { ok: true };
  /** Lets the page open a webcam for two minutes, because the names of the webcams can only be read then. */
  camera_pick(): { ok: true };
}

/** The owner clicked a notice of Print watch. */
export const WATCH_OPEN = event<{ target?: string; tab?: 'settings' }>('z48:watch:open');
