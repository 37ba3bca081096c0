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
import type { CheckPlan, CheckSchedule, Said } from '../core/plan.js';
import type { Frame, PrecheckResult } from '../core/precheck.js';
import { VISION } from '../core/spend.js';
import type { Status, Verdict } from '../core/verdict.js';

export type WatchTab = 'printers' | 'history' | 'settings';

/** What the watch knows. It stays while the dialog is closed, and ends with the page. */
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
  /** The latest alerts as phones got them, newest first. */
  told: [] as PhoneItem[],
  usbOk: true,
  usbWhy: '',
  /** One line for the Printers tab, shown until the next change. */
  msg: '',
  /** Whose webcam is being chosen. */
  usbPick: null as string | null,
  /** The names found; null while looking. */
  cams: null as string[] | null,
  /** A webcam that is being added. */
  newUsb: null as { id: string; name: string; hours: number } | null,
  /** A limit that has stopped the AI checks. */
  paused: null as { key: string; why: Limit; hidden: boolean } | null,
  /** Typed into the limits and not saved yet. */
  typed: {} as { cap?: number | null; perDay?: number | null },
  limitsSaid: null as { text: string; good: boolean } | null,
};

export interface Alert {
  at: number;
  /** The print that it is about; null on a webcam alone. */
  print: string | null;
  verdict: Verdict;
  /** Null: no stop was tried. */
  stopped: boolean | null;
  stopErr: string;
  /** Its row in the history. */
  entry: string | null;
  /** The owner put its banner away. */
  hidden: boolean;
}

/** What the last look by the AI said; an answer that couldn't be read says nothing. */
interface LastCheck {
  at: number;
  verdict: Verdict | null;
  eff: Status | null;
  falseAlarm: boolean;
}

/** How the watching of one target goes. Never saved. */
export interface TargetRun {
  sched: CheckSchedule;
  /** What was seen of the print that it is on; `judge` answers what follows. */
  seen: Seen;
  nextFrame: number;
  nextStatus: number;
  busy: boolean;
  status: Pick<PrinterStatus, 'printing' | 'state' | 'progress' | 'file'> | null;
  /** The last print that the printer has shown, also once that is over. */
  latest: string | null;
  /** When the printer was first seen at its print. */
  begun: number;
  statusErr: string;
  camErr: string;
  aiErr: string;
  capped: boolean;
  /** Until then the AI is asked only by hand. */
  holdUntil: number;
  /** Looks in a row that nobody could judge, for want of a clear picture or an answer, and whether the owner knows. */
  blind: number;
  blindTold: boolean;
  /** The latest picture and when it was taken. */
  view: HTMLCanvasElement | null;
  viewAt: number;
  prevGray: Frame | null;
  /** The last picture that was known to be fine. */
  refGray: Frame | null;
  /** What the AI saw last. */
  aiGray: Frame | null;
  pre: PrecheckResult | null;
  plan: CheckPlan | null;
  last: LastCheck | null;
  alert: Alert | null;
  lastEntry: string | null;
  /** A webcam's watching time is up. */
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
    blindTold: false,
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
export const SEES = { blind: 0, blindTold: false };
/** What the pictures of one print showed says nothing of the next. */
export const NEW_PRINT = { refGray: null, last: null, lastEntry: null, ...SEES };

export const saidOf = ({ aiErr, last }: TargetRun): Said =>
  aiErr ? 'nothing' : last && (last.verdict ?? 'nothing');

/** What is to be done about the target's print, or about the earlier one that an alert names. */
export const answerFor = (id: string, print?: string | null): ReturnType<typeof judge> =>
  judge(run(id).seen, targetOf(id)?.cfg.autoStop === true, print);

/** Whether its printer has gone on to another print, which nobody should take for the one that failed. */
export function isEarlier(id: string, alert: Alert): boolean {
  const { latest } = run(id);
  return latest !== null && latest !== alert.print;
}

/** Whether its owner has marked a false alarm of that print. */
export const isCalledFine = (print: string): boolean =>
  ST.history.some((row) => row.falseAlarm && row.print === print);

/** The alert whose print may still be stopped. */
export function openAlert(id: string): Alert | null {
  const { alert } = run(id);
  return alert && answerFor(id, alert.print) !== 'over' ? alert : null;
}

/** Its owner has seen it: it doesn't come back with the next start. */
export const looked = (id: string): unknown => attempt(back.looked(id));

/** My shop would call its order done otherwise, once the printer gets to the end. */
export const tellRecord = (print: string | null | undefined, failed: boolean): unknown =>
  print && attempt(printer.looks_failed(print, failed));

export function putAway(id: string): void {
  const rt = run(id);
  if (rt.alert) looked(id);
  rt.alert = null;
}

/** What nobody has looked at is on the screen again after a restart, as in the morning. */
export function takeUpAlerts(): void {
  for (const { id } of targets()) {
    const rows = ST.history.filter(({ target }) => target === id);
    const row = rows.find(({ open }) => open);
    if (!row?.verdict || run(id).alert) continue;
    const { at, print = null, verdict } = row;
    const stop = rows.find((one) => one.kind.startsWith('stop') && one.at >= at);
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

/** What shows the watch: `live` while it is only the loop that has news. */
export const whenDrawn = (drawing: (live: boolean) => void): unknown => drawings.add(drawing);

export function redraw(live = false): void {
  for (const drawing of drawings) drawing(live);
}

/** After a moment: the loop has much news at once. */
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
  ST.limitsSaid = null;
  redraw();
}

export interface TargetView {
  id: string;
  name: string;
  kind: PrinterKind | 'usb';
  /** A saved printer: it can be asked and stopped. */
  connected: boolean;
  /** The printer's own camera gives pictures. */
  printerCam: boolean;
  cfg: WatchTarget;
}

/** Every camera that can be watched: the saved printers', then the webcams beside them. */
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
export const targetOf = (id: string): TargetView | undefined => targets().find((one) => one.id === id);
export const watched = (): TargetView[] => targets().filter(({ cfg }) => cfg.on);
export const usesWebcam = ({ cfg, connected }: TargetView): boolean => cfg.cam === 'usb' || !connected;
/** A saved printer without any camera that gives pictures. */
export const isBlind = (target: TargetView): boolean => !usesWebcam(target) && !target.printerCam;

/** The AI that checks the pictures: the chosen one, or else the first that has a key. */
export function provider(): VisionAi | null {
  const { KS } = own.office;
  const chosen = ST.settings?.provider;
  return chosen && KS[chosen] ? chosen : (VISION.find((id) => KS[id]) ?? null);
}

/** Changes of the settings so far: what was answered before the last of them is out of date. */
let changes = 0;
const take = (settings: WatchSettings, asOf: number) => {
  if (asOf === changes || !ST.settings) ST.settings = settings;
};

/** Reads everything anew. What can't be read stays as it was; false says that something couldn't. */
export async function refresh(): Promise<boolean> {
  const asOf = changes;
  const [state, printers, presets, info, phones] = await Promise.all([
    attempt(back.state()),
    attempt(printer.list()),
    ST.camOf.size ? null : attempt(printer.presets()),
    plm.app.info().catch(() => null),
    // Without the phone link its answer is no list.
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

/** Saves a change of the settings; what follows from it is the caller's to do. */
export async function keep(patch: Partial<WatchSettings>): Promise<Result> {
  const mine = ++changes;
  const answer = await attempt(back.settings(patch));
  if (answer.ok) {
    const { settings, spend, day, office } = answer;
    Object.assign(ST, { spend, day, office });
    take(settings, mine);
  } else ST.msg = answer.error || "Couldn't save that.";
  return answer;
}
