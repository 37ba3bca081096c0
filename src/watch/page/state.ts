import { calls } from '../../base/page/bridge.js';
import { attempt } from '../../base/page/attempt.js';
import type { Result } from '../../base/core/result.js';
import type { OfficeApi } from '../../office/core/context.js';
import type { PhoneItem } from '../../phone/core/messages.js';
import type { PrinterCalls, PrinterKind, PrinterStatus, PrinterView } from '../../printer/core/channels.js';
import type {
  Limit,
  VisionAi,
  WatchCalls,
  WatchEntry,
  WatchSettings,
  WatchSummary,
  WatchTarget,
} from '../core/channels.js';
import { judge, UNSEEN, type Seen } from '../core/judge.js';
import type { CheckPlan, CheckSchedule, LastAnswer } from '../core/plan.js';
import type { Frame, PrecheckResult } from '../core/precheck.js';
import { VISION } from '../core/spend.js';
import type { Status, Verdict } from '../core/verdict.js';

export type WatchTab = 'printers' | 'history' | 'settings';

/** The state of Print watch. It is kept while the dialog is closed, and lost with the page. */
export const ST = {
  open: false,
  tab: 'printers' as WatchTab,
  settings: null as WatchSettings | null,
  spend: { month: '', cost: 0, checks: 0, inTok: 0, outTok: 0 } as WatchSummary['spend'],
  day: { date: '', checks: 0 } as WatchSummary['day'],
  office: { budget: 0, spent: 0 } as WatchSummary['office'],
  feedback: {} as WatchSummary['feedback'],
  /** Newest first. */
  history: [] as WatchEntry[],
  printers: [] as PrinterView[],
  /** Whether a printer model's camera gives single pictures. */
  camOf: new Map<string, boolean | null>(),
  phones: 0,
  /** The latest alerts in the form that phones show, newest first. */
  phoneItems: [] as PhoneItem[],
  usbOk: true,
  usbWhy: '',
  /** One line for the Printers tab, shown until the next change. */
  msg: '',
  /** The target whose webcam is being picked. */
  usbPick: null as string | null,
  /** The names of the webcams. Null while they are being looked for. */
  cams: null as string[] | null,
  /** A webcam that is being added. */
  newUsb: null as { id: string; name: string; hours: number } | null,
  /** A limit that has stopped the AI checks. */
  paused: null as { key: string; why: Limit; hidden: boolean } | null,
  /** Limits that the owner has typed, but not saved yet. */
  typed: {} as { cap?: number | null; perDay?: number | null },
  limitsNote: null as { text: string; good: boolean } | null,
};

export interface Alert {
  at: number;
  /** The print that the alert is about. Null for a webcam on its own. */
  print: string | null;
  verdict: Verdict;
  /** Null if nobody has tried to stop the print. */
  stopped: boolean | null;
  stopErr: string;
  /** Its row in the history. */
  entry: string | null;
  /** The owner has hidden its banner. */
  hidden: boolean;
}

/** The last check by the AI. `verdict` is null if the answer couldn't be read. */
interface LastCheck {
  at: number;
  verdict: Verdict | null;
  eff: Status | null;
  falseAlarm: boolean;
}

/** How the watching of one target is going. It is never saved. */
export interface TargetRun {
  sched: CheckSchedule;
  /** What is known about the current print. `judge` decides what follows from it. */
  seen: Seen;
  nextFrame: number;
  nextStatus: number;
  busy: boolean;
  status: Pick<PrinterStatus, 'printing' | 'state' | 'progress' | 'file'> | null;
  /** The last print that the printer has reported, even if it is over. */
  latest: string | null;
  /** When the current print was first seen. */
  begun: number;
  statusErr: string;
  camErr: string;
  aiErr: string;
  capped: boolean;
  /** Until this time, only "Check now" asks the AI. */
  holdUntil: number;
  /** How many looks in a row had no clear picture or no answer, and whether the owner got a notice about that. */
  blind: number;
  blindReported: boolean;
  /** The latest picture and when it was taken. */
  view: HTMLCanvasElement | null;
  viewAt: number;
  prevGray: Frame | null;
  /** The last picture that was known to be fine. */
  refGray: Frame | null;
  /** The last picture that the AI saw. */
  aiGray: Frame | null;
  pre: PrecheckResult | null;
  plan: CheckPlan | null;
  last: LastCheck | null;
  alert: Alert | null;
  lastEntry: string | null;
  /** The time for which a webcam was to be watched is over. */
  ended: boolean;
}

const RT = new Map<string, TargetRun>();

export function run(id: string): TargetRun {
  const known = RT.get(id);
  if (known) return known;
  const fresh: TargetRun = {
    sched: { lastAi: 0, aiTimes: [] },
    seen: UNSEEN,
    nextFrame: 0,
    nextStatus: 0,
    busy: false,
    status: null,
    latest: null,
    begun: 0,
    statusErr: '',
    camErr: '',
    aiErr: '',
    capped: false,
    holdUntil: 0,
    blind: 0,
    blindReported: false,
    view: null,
    viewAt: 0,
    prevGray: null,
    refGray: null,
    aiGray: null,
    pre: null,
    plan: null,
    last: null,
    alert: null,
    lastEntry: null,
    ended: false,
  };
  RT.set(id, fresh);
  return fresh;
}
export const SEES = { blind: 0, blindReported: false };
/** Resets what the pictures of the last print showed, when a new print begins. */
export const NEW_PRINT = { refGray: null, last: null, lastEntry: null, ...SEES };

export const lastAnswerOf = ({ aiErr, last }: TargetRun): LastAnswer =>
  aiErr ? 'nothing' : last && (last.verdict ?? 'nothing');

/** What to do about the target's current print, or about the earlier `print` of an alert. */
export const answerFor = (id: string, print?: string | null): ReturnType<typeof judge> =>
  judge(run(id).seen, targetOf(id)?.cfg.autoStop === true, print);

/** Whether the printer is at another print by now. Nobody should take that for the one that failed. */
export function isEarlier(id: string, alert: Alert): boolean {
  const { latest } = run(id);
  return latest !== null && latest !== alert.print;
}

export const hasFalseAlarm = (print: string): boolean =>
  ST.history.some((row) => row.falseAlarm && row.print === print);

/** The alert, if its print may still have to be stopped. */
export function openAlert(id: string): Alert | null {
  const { alert } = run(id);
  return alert && answerFor(id, alert.print) !== 'over' ? alert : null;
}

/** Notes that the owner has seen the alerts, so that they don't come back after a restart. */
export const looked = (id: string): unknown => attempt(back.looked(id));

/**
 * Notes in the record of prints whether a print has failed. Otherwise, My shop would count a failed print as done once
 * the printer has finished it.
 */
export const tellRecord = (print: string | null | undefined, failed: boolean): unknown =>
  print && attempt(printer.looks_failed(print, failed));

export function putAway(id: string): void {
  const rt = run(id);
  if (rt.alert) looked(id);
  rt.alert = null;
}

/** Shows alerts again after a restart if nobody has seen them yet, as after a night. */
export function takeUpAlerts(): void {
  for (const { id } of targets()) {
    const rows = ST.history.filter(({ target }) => target === id);
    const row = rows.find(({ open }) => open);
    if (!row?.verdict || run(id).alert) continue;
    const { at, print = null, verdict } = row;
    const stop = rows.find((other) => other.kind.startsWith('stop') && other.at >= at);
    run(id).alert = {
      at,
      print,
      verdict,
      stopped: stop ? stop.kind === 'stopped' : null,
      stopErr: stop?.error ?? '',
      entry: row.id,
      hidden: false,
    };
  }
}

export const runs = (): [string, TargetRun][] => [...RT];
export const forget = (id: string): boolean => RT.delete(id);

export const own = {} as { office: OfficeApi };

const drawings = new Set<(live: boolean) => void>();
let later = 0;

/** Adds a function that draws a part of Print watch. `live` is true if only the loop has news. */
export const whenDrawn = (drawing: (live: boolean) => void): unknown => drawings.add(drawing);

export function redraw(live = false): void {
  for (const drawing of drawings) drawing(live);
}

/** Redraws in a moment, because the loop often has several news at once. */
export function soon(): void {
  later ||= window.setTimeout(() => {
    later = 0;
    redraw(true);
  }, 120);
}

export const back = calls<WatchCalls>('watch');
export const printer = calls<PrinterCalls>('printer');

export function closePicker(): void {
  ST.usbPick = null;
  ST.cams = null;
  ST.newUsb = null;
}

export function show(tab: WatchTab): void {
  closePicker();
  ST.tab = tab;
  ST.msg = '';
  ST.limitsNote = null;
  redraw();
}

export interface TargetView {
  id: string;
  name: string;
  kind: PrinterKind | 'usb';
  /** Whether it is a saved printer, even if that is switched off. Otherwise it is a webcam on its own. */
  connected: boolean;
  /** The printer's own camera sends single pictures. */
  printerCam: boolean;
  cfg: WatchTarget;
}

/** Everything that can be watched: the saved printers, then the webcams on their own. */
export function targets(): TargetView[] {
  const saved = ST.settings?.targets ?? {};
  return [
    ...ST.printers.map(({ id, name, kind, model }) => ({
      id,
      name,
      kind,
      connected: true,
      // Some Bambu Lab cameras only stream.
      printerCam: kind !== 'bambu' || ST.camOf.get(model) !== false,
      cfg: saved[id] ?? { on: false, cam: 'printer' as const, autoStop: false },
    })),
    ...Object.entries(saved)
      .filter(([id]) => id.startsWith('usb'))
      .map(([id, cfg]) => ({
        id,
        name: cfg.name || 'USB webcam',
        kind: 'usb' as const,
        connected: false,
        printerCam: false,
        cfg,
      })),
  ];
}
export const targetOf = (id: string): TargetView | undefined => targets().find((target) => target.id === id);
export const watched = (): TargetView[] => targets().filter(({ cfg }) => cfg.on);
export const usesWebcam = ({ cfg, connected }: TargetView): boolean => cfg.cam === 'usb' || !connected;
/** Whether it is a saved printer without any camera that sends single pictures. */
export const isBlind = (target: TargetView): boolean => !usesWebcam(target) && !target.printerCam;

/** The AI that checks the pictures: the chosen one, or else the first that has a key. */
export function provider(): VisionAi | null {
  const { KS } = own.office;
  const chosen = ST.settings?.provider;
  return chosen && KS[chosen] ? chosen : (VISION.find((id) => KS[id]) ?? null);
}

/** Counts the changes to the settings. An answer to a call from before the latest change is out of date. */
let changes = 0;
const take = (settings: WatchSettings, asOf: number) => {
  if (asOf === changes || !ST.settings) ST.settings = settings;
};

/** Reads everything again. What can't be read stays as it was, and the answer is false. */
export async function refresh(): Promise<boolean> {
  const asOf = changes;
  const [state, printers, presets, info, phones] = await Promise.all([
    attempt(back.state()),
    attempt(printer.list()),
    ST.camOf.size ? null : attempt(printer.presets()),
    plm.app.info().catch(() => null),
    // If the phone link is missing, the answer isn't a list.
    plm.phone
      .list()
      .then((all) => all.filter(({ pending }) => !pending).length)
      .catch(() => 0),
    own.office.refreshKeys().catch(() => {}),
  ]);
  if (state.ok) {
    const { settings, spend, day, office, feedback, history } = state;
    Object.assign(ST, { spend, day, office, feedback, history });
    take(settings, asOf);
  }
  if (printers.ok) ST.printers = printers.printers;
  if (presets?.ok) for (const { id, cam } of presets.printers) ST.camOf.set(id, cam);
  ST.usbWhy = info?.store
    ? 'USB webcams come to the Microsoft Store version of Pelmora in a later update.'
    : plm.platform === 'darwin'
      ? "USB webcams aren't available on a Mac yet."
      : '';
  ST.usbOk = !ST.usbWhy;
  ST.phones = phones;
  return state.ok && printers.ok;
}

/** Saves a change to the settings, and nothing more. `saveSettings` also acts on the new limits and targets. */
export async function keep(patch: Partial<WatchSettings>): Promise<Result> {
  const thisChange = ++changes;
  const answer = await attempt(back.settings(patch));
  if (answer.ok) {
    const { settings, spend, day, office } = answer;
    Object.assign(ST, { spend, day, office });
    take(settings, thisChange);
  } else ST.msg = answer.error || "Couldn't save that.";
  return answer;
}
