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

/** Sends reports to the server. The status is 0 if there was no answer. */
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
  /** Adds a failure. Returns true if it was kept. Never throws. */
  add: (make: Make) => boolean;
  /** Called when the owner's choice can be read. Failures from before are added now. */
  start: (deps: ReporterDeps) => void;
  isOn: () => boolean;
  turn: (on: boolean) => void;
  /**
   * Returns why the owner's choice isn't saved yet, as a message for them, or an empty string if it is. Saving is
   * retried automatically.
   */
  unsaved: () => string;
  send: () => Promise<SendAnswer>;
}

/** Collects failures without their private data, if the owner wants them reported, and sends them in small batches. */
export function createReporter(env: () => ScrubEnv, { now, later }: Clock): Reporter {
  let deps: ReporterDeps | null = null;
  let cached: Reports | null = null;
  let beforeStart: Make[] = [];
  let capturing = false;
  let hour = { began: 0, count: 0 };
  let saveWaits = false;
  let saveFailed = false;
  let unsaved = '';
  let sendWaits = false;
  let sending = false;
  let notBefore = 0;

  const today = () => new Date(now()).toISOString().slice(0, 10);
  /** Throws if the file can't be read. The owner's choice isn't known then, so nothing may be kept or sent. */
  const reports = () => (cached ??= clean(deps!.data.readJSON(REPORTS), today()));

  /**
   * Like `reports`, but starts with an empty file if it can't be read, so that the owner can always change their
   * choice.
   */
  function reportsOrEmpty(): Reports {
    try {
      return reports();
    } catch {
      return (cached = clean(null, today()));
    }
  }

  function save(): void {
    try {
      const { readJSON, writeJSON } = deps!.data;
      const content = reports();
      // If the last read has found the file locked, it can't be replaced until another read succeeds.
      readJSON(REPORTS);
      writeJSON(REPORTS, content);
      saveFailed = false;
      unsaved = '';
    } catch (error) {
      unsaved = plain(error);
      // Try again later, because the owner's choice must still be known after a restart.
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
    // A failure in this code must not report itself.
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
      if (beforeStart.length < MAX_EARLY) beforeStart.push(make);
      return false;
    }
    const { on, pending } = reports();
    const failure = on ? make(env()) : null;
    if (!failure) return false;

    const sig = createHash('sha256').update(signedText(failure)).digest('hex').slice(0, 16);
    const existing = pending.find((report) => report.sig === sig);
    if (existing) existing.count = Math.min(MAX_COUNT, existing.count + 1);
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
    // The next regular send tries again.
    if (now() < notBefore) return { ok: true, sent: 0, wait: true };
    startDay(file);
    const leftToday = MAX_PER_DAY - file.sent.length;
    const batch = file.pending
      .filter((report) => !file.sent.includes(report.sig))
      .slice(0, Math.max(0, leftToday))
      .map((report) => ({ ...report }));
    if (batch.length === 0) return { ok: true, sent: 0, full: leftToday <= 0 };

    const { status, retryAfter = 0 } = await post(batch);
    if (![204, 400, 413].includes(status)) {
      const wait = status === 429 ? Math.min(26 * 3600, Math.max(60, Math.floor(retryAfter))) * 1000 : RETRY;
      notBefore = now() + wait;
      data.log('error report not sent', status || 'offline');
      return { ok: true, sent: 0, status };
    }
    startDay(file);
    for (const { sig, count } of batch) {
      // The failure may have happened again during the request. Those repeats are sent next time.
      const report = file.pending.find((waiting) => waiting.sig === sig);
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
      cached = null;
      const waiting = beforeStart;
      beforeStart = [];
      for (const make of waiting) add(make);
      later(() => void send(), FIRST_SEND);
      sendRegularly();
    },
    isOn: () => reports().on,
    unsaved: () => unsaved,
    turn(on) {
      const file = reportsOrEmpty();
      file.on = on;
      if (!on) file.pending = [];
      save();
    },
  };
}
