import { createHash } from 'node:crypto';
import type { ModuleContext } from '../../base/back/context.js';
import { plain } from '../../base/back/plain_errors.js';
import {
  clean,
  MAX_COUNT,
  MAX_PENDING,
  MAX_PER_DAY,
  signedText,
  type ErrorReport,
  type Failure,
  type Reports,
} from '../core/report.js';
import type { ScrubEnv } from '../core/scrub_env.js';
import { REPORTS } from '../core/data.js';

const MINUTE = 60_000;
const FIRST_SEND = 2 * MINUTE;
const EVERY = 30 * MINUTE;
const BATCH = MINUTE;
const RETRY = 30 * MINUTE;
const SAVE_DELAY = 1500;
const MAX_CAPTURE_HOUR = 200;
const MAX_EARLY = 10;

/** The server's answer; status 0 when there was none. */
export type Post = (reports: ErrorReport[]) => Promise<{ status: number; retryAfter?: number }>;
type Make = (env: ScrubEnv) => Failure | null;

interface Clock {
  now: () => number;
  later: (f: () => void, ms: number) => void;
}

interface ReporterDeps {
  data: Pick<ModuleContext, 'readJSON' | 'writeJSON' | 'log'>;
  post: Post;
}

interface SendAnswer {
  ok: true;
  sent: number;
  full?: boolean;
  wait?: boolean;
  status?: number;
}

export interface Reporter {
  /** Takes one failure; true when it was kept. Never throws. */
  add: (make: Make) => boolean;
  /** From here on the owner's choice is known; what was captured before is looked at now. */
  start: (deps: ReporterDeps) => void;
  isOn: () => boolean;
  turn: (on: boolean) => void;
  /** Why the choice isn't on the disk yet, as a sentence; it is tried again by itself. */
  unsaved: () => string;
  send: () => Promise<SendAnswer>;
}

/** Keeps scrubbed failures while the owner wants them reported, and sends them in small batches. */
export function createReporter(env: () => ScrubEnv, { now, later }: Clock): Reporter {
  let deps: ReporterDeps | null = null;
  let kept: Reports | null = null;
  let early: Make[] = [];
  let capturing = false;
  let hour = { began: 0, count: 0 };
  let saveWaits = false;
  let saveFailed = false;
  let unsaved = '';
  let sendWaits = false;
  let sending = false;
  let notBefore = 0;

  const today = () => new Date(now()).toISOString().slice(0, 10);
  /** Fails while the file can't be read: then nobody knows what the owner chose, and nothing is kept or sent. */
  const reports = () => (kept ??= clean(deps!.data.readJSON(REPORTS), today()));

  /** Also what could not be read has to take the owner's choice. */
  function known(): Reports {
    try {
      return reports();
    } catch {
      return (kept = clean(null, today()));
    }
  }

  function save(): void {
    try {
      const { readJSON, writeJSON } = deps!.data;
      const now = reports();
      // After a read that found the file locked, only another one lets it be replaced.
      readJSON(REPORTS);
      writeJSON(REPORTS, now);
      saveFailed = false;
      unsaved = '';
    } catch (error) {
      unsaved = plain(error);
      // The owner's choice has to outlast this run.
      if (!saveFailed) saveAgain();
      saveFailed = true;
    }
  }

  function saveAgain(): void {
    later(() => {
      if (!saveFailed) return;
      saveFailed = false;
      save();
    }, MINUTE);
  }

  function sendIn(ms: number): void {
    if (sendWaits) return;
    sendWaits = true;
    later(() => {
      sendWaits = false;
      void send();
    }, ms);
  }

  function add(make: Make): boolean {
    // A failure in here must not report itself.
    if (capturing) return false;
    capturing = true;
    try {
      return capture(make);
    } catch {
      return false;
    } finally {
      capturing = false;
    }
  }

  function capture(make: Make): boolean {
    if (now() - hour.began > 60 * MINUTE) hour = { began: now(), count: 0 };
    if (++hour.count > MAX_CAPTURE_HOUR) return false;
    if (!deps) {
      if (early.length < MAX_EARLY) early.push(make);
      return false;
    }
    const { on, pending } = reports();
    const failure = on ? make(env()) : null;
    if (!failure) return false;

    const sig = createHash('sha256').update(signedText(failure)).digest('hex').slice(0, 16);
    const same = pending.find((report) => report.sig === sig);
    if (same) same.count = Math.min(MAX_COUNT, same.count + 1);
    else if (pending.length < MAX_PENDING) pending.push({ sig, ...failure, count: 1 });
    else return false;

    if (!saveWaits) {
      saveWaits = true;
      later(() => {
        saveWaits = false;
        save();
      }, SAVE_DELAY);
    }
    sendIn(BATCH);
    return true;
  }

  async function send(): Promise<SendAnswer> {
    if (!deps || sending) return { ok: true, sent: 0 };
    sending = true;
    try {
      return await sendBatch(deps);
    } catch {
      return { ok: true, sent: 0 };
    } finally {
      sending = false;
    }
  }

  function startDay(file: Reports): void {
    if (file.day === today()) return;
    file.day = today();
    file.sent = [];
  }

  async function sendBatch({ post, data }: ReporterDeps): Promise<SendAnswer> {
    const file = reports();
    if (!file.on || file.pending.length === 0) return { ok: true, sent: 0 };
    // The regular send comes back to it.
    if (now() < notBefore) return { ok: true, sent: 0, wait: true };
    startDay(file);
    const room = MAX_PER_DAY - file.sent.length;
    const batch = file.pending
      .filter((report) => !file.sent.includes(report.sig))
      .slice(0, Math.max(0, room))
      .map((report) => ({ ...report }));
    if (batch.length === 0) return { ok: true, sent: 0, full: room <= 0 };

    const { status, retryAfter = 0 } = await post(batch);
    if (![204, 400, 413].includes(status)) {
      const wait = status === 429 ? Math.min(26 * 3600, Math.max(60, Math.floor(retryAfter))) * 1000 : RETRY;
      notBefore = now() + wait;
      data.log('error report not sent', status || 'offline');
      return { ok: true, sent: 0, status };
    }
    startDay(file);
    for (const { sig, count } of batch) {
      // More may have happened while the batch was on its way.
      const report = file.pending.find((one) => one.sig === sig);
      if (report) report.count -= count;
      if (!file.sent.includes(sig)) file.sent.push(sig);
    }
    file.pending = file.pending.filter((report) => report.count > 0);
    save();
    return { ok: true, sent: status === 204 ? batch.length : 0, status };
  }

  function sendRegularly(): void {
    later(() => {
      sendRegularly();
      void send();
    }, EVERY);
  }

  return {
    add,
    send,
    start(given) {
      deps = given;
      kept = null;
      const waiting = early;
      early = [];
      for (const make of waiting) add(make);
      later(() => void send(), FIRST_SEND);
      sendRegularly();
    },
    isOn: () => reports().on,
    unsaved: () => unsaved,
    turn(on) {
      const file = known();
      file.on = on;
      if (!on) file.pending = [];
      save();
    },
  };
}
