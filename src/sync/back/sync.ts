import { sysText } from '../../base/core/system_words.js';
import { randomBytes } from 'node:crypto';
import type { Log, ToWin } from '../../base/back/context.js';
import { PLAT } from '../../base/back/platform.js';
import { plain } from '../../base/back/plain_errors.js';
import type { Fields, Result } from '../../base/core/result.js';
import { SYNC } from '../core/channels.js';
import type { Rec } from '../core/records.js';
import type { SyncState } from '../core/status.js';
import { makeCode, readCode, showCode } from '../core/sync_code.js';
import type { Compare } from './data_files.js';
import { compareOnThread } from './compare_thread.js';
import { offerElsewhere } from './elsewhere.js';
import type { AskPage, Moment } from './exchange_data.js';
import type { Choice } from './questions.js';
import { secretsOf } from './secrets.js';
import { openService } from './service.js';
import { openSession, type Session } from './session.js';
import { Trouble } from './trouble.js';

interface SyncOptions {
  DATA: () => string;
  /** Documents/Pelmora. */
  docsRoot: () => string;
  /** The Library photos. */
  libRoot: () => string;
  /** This computer's id. */
  host: () => string;
  /** Gives this computer a new id, because a copy of its disk uses the same one. */
  newHost: () => void;
  /** The sync code. Empty: there is none. Null: the vault can't be read right now. */
  code: () => string | null;
  /** Throws an error with a sentence for the owner if the vault can't save the code. */
  setCode: (code: string) => void;
  api: () => string;
  log: Log;
  /** Null: the settings can't be read right now. */
  prefs: () => Fields | null;
  savePrefs: (members: Fields) => void;
  trash: (path: string) => Promise<void>;
  toPage: ToWin;
  askPage: AskPage;
  compare?: Compare;
  now?: () => number;
  /** Like `setTimeout`, but returns a function that cancels it. */
  later?: (f: () => void, ms: number) => () => void;
}

const MINUTE = 60_000;
const LONGEST_WAIT = 30 * MINUTE;
const AFTER_SAVE = 3000;
const STUCK_AFTER = 10 * MINUTE;
const JOIN_LIMIT = 20_000;
const ORDER_LIMIT = 4000;

const NO_CODE = sysText`This PC has no sync code yet.`;
const WRONG_CODE = "That isn't a sync code. Compare it with the one on your other computer, sign by sign.";
const UNKNOWN_CODE =
  'No office is synced with that code. On your other computer, open Settings › Sync across computers and click Show sync code.';

/** Keeps the office the same on all of the owner's computers. docs/sync.md explains how. */
export function createSync(options: SyncOptions) {
  const {
    code,
    log,
    prefs,
    host,
    toPage,
    now = Date.now,
    later = startTimer,
    compare = compareOnThread,
  } = options;
  let lastPrefs: Fields | null = null;
  /**
   * While the settings can't be read, their last known state counts. Until they have been read once, sync may be on.
   */
  const mayBeOn = () => (lastPrefs = prefs() ?? lastPrefs)?.sync === true || !lastPrefs;
  const isOn = () => mayBeOn() && lastPrefs !== null;

  let session: Session | null = null;
  let sessionCode = '';
  let queue: Promise<void> = Promise.resolve();
  let stopper = new AbortController();
  let cancelNext = () => {};
  let running = false;
  /** When passes began to fail; 0: the last one worked. */
  let failingSince = 0;
  let lastWait = 0;

  let trouble = '';
  let asksOwner = false;
  let damaged = false;
  let officeWaits = false;
  let left = 0;
  let tooBig = 0;
  /** Whether all files have been compared once since Pelmora started. */
  let allFilesCompared = false;

  function open(): Session | null {
    const current = code();
    if (!isOn() || !current) return null;
    if (!session || sessionCode !== current) {
      session = openSession(current, { ...options, now, compare, platform: PLAT });
      sessionCode = current;
      allFilesCompared = false;
    }
    return session;
  }

  /**
   * Like `open`, but null if another program has sync's own files open. Features that only ask about other computers
   * can do without an answer.
   */
  function tryOpen(): Session | null {
    try {
      return open();
    } catch {
      return null;
    }
  }

  function status(): SyncState {
    const on = isOn();
    const current = (on && code()) || '';
    const last = (on && sessionCode === current && session?.memory.done) || 0;
    let state: SyncState['state'] = last && !left ? 'ok' : 'busy';
    if (trouble) state = 'trouble';
    if (!current) state = on ? 'code' : 'off';
    const question = (last && session?.questions.open()) || null;
    const gaveWay = (last && session?.gaveWay()) || null;
    const stuck = trouble !== '' && (asksOwner || (failingSince > 0 && now() - failingSince > STUCK_AFTER));
    return {
      on,
      host: host(),
      last,
      state,
      trouble,
      stuck,
      damaged,
      load: officeWaits,
      left,
      tooBig,
      gaveWay,
      question,
    };
  }

  function sendStatus(): void {
    toPage(SYNC.onStatus, status());
  }

  /** Runs a pass once the one before it has ended. The promise never rejects. */
  function run(moment: Moment, signal: AbortSignal, withFiles = moment !== 'start'): Promise<void> {
    queue = queue.then(async () => {
      let wait = MINUTE;
      try {
        const current = signal.aborted ? null : open();
        if (!current) return;
        const data = await current.data(moment, signal);
        officeWaits = data.waiting.has('office');
        ({ damaged } = data);
        asksOwner = data.tooNew;
        trouble = data.tooNew || damaged ? new Trouble(damaged ? 'damaged' : 'newer').message : '';
        if (withFiles) {
          const files = await current.files(moment, signal);
          ({ left, tooBig } = files);
          allFilesCompared ||= !files.more;
          if (files.more) wait = 0;
        }
        if (damaged) {
          wait = nextWait();
          return;
        }
        current.memory.finished(now());
        failingSince = 0;
      } catch (error) {
        if (signal.aborted) return;
        if (!(error instanceof Trouble)) log('sync pass', error);
        trouble = plain(error);
        asksOwner = error instanceof Trouble && error.asksOwner;
        damaged = error instanceof Trouble && error.why === 'damaged';
        wait = nextWait();
      } finally {
        if (running && mayBeOn()) schedulePass(wait);
        sendStatus();
      }
    });
    return queue;
  }

  /** An order as the other computers have it now. If the server takes too long, as this computer last saw it. */
  async function order(id: string): Promise<Rec | null> {
    const current = tryOpen();
    if (!current) return null;
    const timeout = AbortSignal.timeout(ORDER_LIMIT);
    const refreshed = queue.then(() => current.refresh(timeout)).catch(() => {});
    queue = refreshed;
    await Promise.race([refreshed, new Promise((done) => timeout.addEventListener('abort', done))]);
    return current.order(id);
  }

  /**
   * How long to wait after a failed pass: twice as long each time, up to half an hour.
   *
   * Each save starts a pass, too. Many of those failing in a short time must not make the wait long, so it's never
   * longer than sync has been failing.
   *
   * Time alone doesn't make the wait longer either. A laptop that wakes up in the morning has no network for a
   * moment, and should sync soon after.
   */
  function nextWait(): number {
    if (!failingSince) [failingSince, lastWait] = [now(), MINUTE];
    lastWait = Math.min(LONGEST_WAIT, 2 * lastWait, Math.max(2 * MINUTE, now() - failingSince));
    return lastWait;
  }

  function schedulePass(ms: number): void {
    cancelNext();
    cancelNext = later(() => void run('open', stopper.signal), ms);
  }

  /** Stops the pass that is running: it belongs to another sync code, or sync was turned off. */
  function interrupt(): void {
    stopper.abort();
    stopper = new AbortController();
    cancelNext();
    damaged = false;
    [trouble, officeWaits, left, tooBig, failingSince] = ['', false, 0, 0, 0];
  }

  function tryChange(what: () => void): Result {
    try {
      what();
      return { ok: true };
    } catch (error) {
      log('sync settings', error);
      return { ok: false, error: plain(error) };
    }
  }

  return {
    status,

    async startup(ms: number): Promise<void> {
      await run('start', AbortSignal.any([stopper.signal, AbortSignal.timeout(ms)]));
    },
    start(): void {
      offerElsewhere({
        isOn: mayBeOn,
        order,
        changed: () => running && isOn() && schedulePass(AFTER_SAVE),
        mayCome: (path) => tryOpen()?.mayCome(path) ?? false,
      });
      running = true;
      if (mayBeOn()) schedulePass(0);
    },
    touched(): void {
      if (running && isOn()) schedulePass(AFTER_SAVE);
    },
    holdCleanup: (): boolean => mayBeOn() && code() !== '' && (!allFilesCompared || left > 0),

    stop(): void {
      running = false;
      stopper.abort();
      cancelNext();
    },
    async flush(ms: number): Promise<void> {
      const timeout = AbortSignal.timeout(ms);
      await Promise.race([
        run('quit', timeout),
        new Promise((done) => timeout.addEventListener('abort', done)),
      ]);
    },

    async now(): Promise<void> {
      cancelNext();
      await run('open', stopper.signal);
    },

    setOn(on: boolean): Result {
      const answer = tryChange(() => options.savePrefs({ sync: on }));
      if (!answer.ok) return answer;
      interrupt();
      if (on) schedulePass(0);
      sendStatus();
      return answer;
    },

    async join(typed: string): Promise<Result> {
      const newCode = readCode(typed);
      if (!newCode) return { ok: false, error: WRONG_CODE };
      try {
        const { version } = (await openService(options.api(), secretsOf(newCode)).head(
          0,
          AbortSignal.timeout(JOIN_LIMIT),
        ))!;
        if (version === 0) return { ok: false, error: UNKNOWN_CODE };
      } catch (error) {
        return {
          ok: false,
          error: error instanceof Trouble ? error.message : new Trouble('offline').message,
        };
      }
      const answer = tryChange(() => {
        options.setCode(newCode);
        options.savePrefs({ sync: true });
      });
      if (!answer.ok) return answer;
      interrupt();
      await run('open', stopper.signal, false);
      schedulePass(0);
      return trouble ? { ok: false, error: trouble } : answer;
    },

    code(): Result<{ code: string }> {
      const current = code();
      return current ? { ok: true, code: showCode(current) } : { ok: false, error: NO_CODE };
    },

    mass(choice: string): Result {
      const canAnswer = session !== null && ['accept', 'keep', 'remove', 'restore'].includes(choice);
      if (!canAnswer || !session!.questions.answer(choice as Choice, session!.memory)) return { ok: false };
      schedulePass(0);
      sendStatus();
      return { ok: true };
    },

    /**
     * Makes a new sync code, and with it a new room for this office. That's for the owner's first computer, for a
     * lost code, and for a room that can't be repaired.
     */
    startOver(): Result {
      const answer = tryChange(() => {
        options.setCode(makeCode(randomBytes(24)));
        options.savePrefs({ sync: true });
      });
      if (!answer.ok) return answer;
      interrupt();
      schedulePass(0);
      sendStatus();
      return answer;
    },
  };
}

export type Sync = ReturnType<typeof createSync>;

function startTimer(f: () => void, ms: number): () => void {
  const id = setTimeout(f, ms);
  id.unref();
  return () => clearTimeout(id);
}
