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

export interface SyncOptions {
  DATA: () => string;
  /** Documents/Pelmora. */
  docsRoot: () => string;
  /** The Library photos. */
  libRoot: () => string;
  /** This computer's id: a name, not a secret. */
  host: () => string;
  /** Gives it another id: a copy of its disk has the same one. */
  newHost: () => void;
  /** Empty without one; null while the vault can't be read. */
  code: () => string | null;
  /** Throws the owner's sentence when the vault can't keep it. */
  setCode: (code: string) => void;
  api: () => string;
  log: Log;
  /** Null while they can't be read. */
  prefs: () => Fields | null;
  savePrefs: (members: Fields) => void;
  trash: (path: string) => Promise<void>;
  toPage: ToWin;
  askPage: AskPage;
  /** Tells how a data file differs from the head. */
  compare?: Compare;
  now?: () => number;
  /** Runs a function some time later and gives what cancels it. */
  later?: (f: () => void, ms: number) => () => void;
}

const MINUTE = 60_000;
const LONGEST_WAIT = 30 * MINUTE;
const AFTER_SAVE = 3000;
const LASTING = 10 * MINUTE;
const JOIN_LIMIT = 20_000;
const LOOK_LIMIT = 4000;

const NO_CODE = sysText`This PC has no sync code yet.`;
const WRONG_CODE = "That isn't a sync code. Compare it with the one on your other computer, sign by sign.";
const UNKNOWN_CODE =
  'No office is synced with that code. On your other computer, open Settings › Sync across computers and click Show sync code.';

/** Keeps this office and the owner's other ones the same. docs/sync.md tells how. */
export function createSync(options: SyncOptions) {
  const {
    code,
    log,
    prefs,
    host,
    toPage,
    now = Date.now,
    later = timer,
    compare = compareOnThread,
  } = options;
  let known: Fields | null = null;
  /** While the settings can't be read, as they last were. Before that nobody knows, which doesn't mean off. */
  const mayBeOn = () => (known = prefs() ?? known)?.sync === true || !known;
  const isOn = () => mayBeOn() && known !== null;

  let session: Session | null = null;
  let sessionCode = '';
  let queue: Promise<void> = Promise.resolve();
  let stopper = new AbortController();
  let cancelNext = () => {};
  let running = false;
  /** When passes began to fail; 0 while they don't. */
  let failing = 0;
  let waited = 0;

  let trouble = '';
  let asksOwner = false;
  let damaged = false;
  let load = false;
  let left = 0;
  let tooBig = 0;
  /** Every file that was there at the start of this run has been looked at. */
  let filesSeen = false;

  function open(): Session | null {
    const current = code();
    if (!isOn() || !current) return null;
    if (!session || sessionCode !== current) {
      session = openSession(current, { ...options, now, compare, platform: PLAT });
      sessionCode = current;
      filesSeen = false;
    }
    return session;
  }

  /** For what goes on without sync, also while another program holds what sync knows. */
  function openNow(): Session | null {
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
    const stuck = trouble !== '' && (asksOwner || (failing > 0 && now() - failing > LASTING));
    return { on, host: host(), last, state, trouble, stuck, damaged, load, left, tooBig, gaveWay, question };
  }

  function tell(): void {
    toPage(SYNC.onStatus, status());
  }

  /** One pass at a time; it never rejects. */
  function run(moment: Moment, signal: AbortSignal, withFiles = moment !== 'start'): Promise<void> {
    queue = queue.then(async () => {
      let wait = MINUTE;
      try {
        const current = signal.aborted ? null : open();
        if (!current) return;
        const data = await current.data(moment, signal);
        load = data.waiting.has('office');
        ({ damaged } = data);
        asksOwner = data.tooNew;
        trouble = data.tooNew || damaged ? new Trouble(damaged ? 'damaged' : 'newer').message : '';
        if (withFiles) {
          const files = await current.files(moment, signal);
          ({ left, tooBig } = files);
          filesSeen ||= !files.more;
          if (files.more) wait = 0;
        }
        if (damaged) {
          wait = longer();
          return;
        }
        current.memory.finished(now());
        failing = 0;
      } catch (error) {
        if (signal.aborted) return;
        if (!(error instanceof Trouble)) log('sync pass', error);
        trouble = plain(error);
        asksOwner = error instanceof Trouble && error.asksOwner;
        damaged = error instanceof Trouble && error.why === 'damaged';
        wait = longer();
      } finally {
        if (running && mayBeOn()) next(wait);
        tell();
      }
    });
    return queue;
  }

  /** An order on the other computers, as it is now. While that takes too long, as it was last seen. */
  async function order(id: string): Promise<Rec | null> {
    const current = openNow();
    if (!current) return null;
    const limit = AbortSignal.timeout(LOOK_LIMIT);
    const look = queue.then(() => current.refresh(limit)).catch(() => {});
    queue = look;
    await Promise.race([look, new Promise((done) => limit.addEventListener('abort', done))]);
    return current.order(id);
  }

  /**
   * Twice as long each time, however often the owner's work asks for a pass in between. A night's sleep is no reason to
   * wait: on waking the network is a moment late.
   */
  function longer(): number {
    if (!failing) [failing, waited] = [now(), MINUTE];
    waited = Math.min(LONGEST_WAIT, 2 * waited, Math.max(2 * MINUTE, now() - failing));
    return waited;
  }

  function next(ms: number): void {
    cancelNext();
    cancelNext = later(() => void run('open', stopper.signal), ms);
  }

  /** Ends what is under way, because it belongs to another room or to a sync that is off. */
  function interrupt(): void {
    stopper.abort();
    stopper = new AbortController();
    cancelNext();
    damaged = false;
    [trouble, load, left, tooBig, failing] = ['', false, 0, 0, 0];
  }

  function change(what: () => void): Result {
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
        changed: () => running && isOn() && next(AFTER_SAVE),
        mayCome: (path) => openNow()?.mayCome(path) ?? false,
      });
      running = true;
      if (mayBeOn()) next(0);
    },
    touched(): void {
      if (running && isOn()) next(AFTER_SAVE);
    },
    holdCleanup: (): boolean => mayBeOn() && code() !== '' && (!filesSeen || left > 0),

    stop(): void {
      running = false;
      stopper.abort();
      cancelNext();
    },
    async flush(ms: number): Promise<void> {
      const limit = AbortSignal.timeout(ms);
      await Promise.race([run('quit', limit), new Promise((done) => limit.addEventListener('abort', done))]);
    },

    async now(): Promise<void> {
      cancelNext();
      await run('open', stopper.signal);
    },

    setOn(on: boolean): Result {
      const answer = change(() => options.savePrefs({ sync: on }));
      if (!answer.ok) return answer;
      interrupt();
      if (on) next(0);
      tell();
      return answer;
    },

    async join(typed: string): Promise<Result> {
      const given = readCode(typed);
      if (!given) return { ok: false, error: WRONG_CODE };
      try {
        const { version } = (await openService(options.api(), secretsOf(given)).head(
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
      const answer = change(() => {
        options.setCode(given);
        options.savePrefs({ sync: true });
      });
      if (!answer.ok) return answer;
      interrupt();
      await run('open', stopper.signal, false);
      next(0);
      return trouble ? { ok: false, error: trouble } : answer;
    },

    code(): Result<{ code: string }> {
      const current = code();
      return current ? { ok: true, code: showCode(current) } : { ok: false, error: NO_CODE };
    },

    mass(choice: string): Result {
      const known = session !== null && ['accept', 'keep', 'remove', 'restore'].includes(choice);
      if (!known || !session!.questions.answer(choice as Choice, session!.memory)) return { ok: false };
      next(0);
      tell();
      return { ok: true };
    },

    /** A first computer, or one whose owner lost the code: a new room with this office. */
    startOver(): Result {
      const answer = change(() => {
        options.setCode(makeCode(randomBytes(24)));
        options.savePrefs({ sync: true });
      });
      if (!answer.ok) return answer;
      interrupt();
      next(0);
      tell();
      return answer;
    },
  };
}

export type Sync = ReturnType<typeof createSync>;

function timer(f: () => void, ms: number): () => void {
  const id = setTimeout(f, ms);
  id.unref();
  return () => clearTimeout(id);
}
