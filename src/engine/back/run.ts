import { constants, setPriority } from 'node:os';
import { PlainError } from '../../base/core/plain_error.js';
import type { Failure } from '../../base/core/result.js';
import { Bridge, EngineDied, type EngineCommand, type EngineReply } from './bridge.js';
import type { Room } from './place.js';
import { handOn, takeSpare } from './spare.js';
import { STOPPED, stopError } from '../../base/back/stopped.js';

const NO_REASON = "The 3D engine couldn't do that.";
const DIED_TWICE =
  'The 3D engine closed unexpectedly, also at a second try. Nothing was changed. Restart Pelmora, then try again.';
export const NOT_SET_UP = "The 3D engine couldn't be set up. Try again, or restart Pelmora.";
export const STOPPED_ANSWER: Failure = { ok: false, stopped: true, error: STOPPED };

/**
 * Thrown when the engine refuses a command. The message can be shown to the owner. `cause` is the engine's original
 * text.
 */
export class Refusal extends PlainError {
  /** True if neither the engine nor the caller gave a reason. */
  readonly vague: boolean;
  /** True if the engine hit a bug, false if it can't do what the owner asked for. */
  readonly fault: boolean;

  constructor({ error, fault }: EngineReply, fallback?: string) {
    const reason = (!fault && error) || fallback;
    super(reason || NO_REASON, { cause: error });
    this.vague = !reason;
    this.fault = fault === true;
  }
}

const isEngineFault = (error: unknown) =>
  error instanceof EngineDied || (error instanceof Refusal && error.fault);

/**
 * Runs `work`. If the engine dies or hits a bug, runs it once more, because that mostly happens only once. `work` must
 * start its own engine each time. Give `isOver` to prevent the second try when nobody waits for the result any more.
 */
export async function survive<T>(work: () => Promise<T>, isOver: () => boolean): Promise<T> {
  try {
    return await work();
  } catch (error) {
    if (!isEngineFault(error) || isOver()) throw error;
  }
  return work().catch((error: unknown) => {
    throw error instanceof EngineDied ? new PlainError(DIED_TWICE, { cause: error }) : error;
  });
}

type OnStatus = (state: { state: string; pct?: number }) => void;
type Ensure = (onStatus: OnStatus, signal: AbortSignal) => Promise<string>;

/** One job with an engine of its own. The owner can stop it at any moment. */
export class EngineRun {
  bridge: Bridge | null = null;
  private readonly handle = new AbortController();

  get stopped(): boolean {
    return this.handle.signal.aborted;
  }
  get signal(): AbortSignal {
    return this.handle.signal;
  }

  stop(): void {
    this.handle.abort();
    this.bridge?.kill();
  }

  /** Throws if the run was stopped. */
  check(): void {
    if (this.stopped) throw stopError();
  }

  /** Returns the path of the engine's program. The first time the engine is installed, which may take minutes. */
  async engine(ensure: Ensure, onStatus: OnStatus = () => {}): Promise<string> {
    const exe = await ensure(onStatus, this.signal);
    this.check();
    return exe;
  }

  /**
   * Starts the engine. With 'any', it may be one that is already running and still holds another model. With a `Room`,
   * it can only use the folders of that room.
   */
  async start(exe: string, which?: 'any' | Room): Promise<void> {
    this.check();
    // End the engine of an earlier attempt, which may no longer work.
    this.bridge?.kill();
    const spare = which === 'any' ? takeSpare(exe) : null;
    this.bridge = spare?.bridge ?? new Bridge(exe, which === 'any' ? undefined : which);
    await (spare?.ready ?? this.bridge.start()).catch((error: Error) => {
      this.check();
      if (error instanceof EngineDied) throw error;
      // A PlainError tells the owner what to do, such as reinstalling Pelmora. Any other error counts as a fault, so
      // that its text is hidden.
      throw new Refusal({ ok: false, fault: !(error instanceof PlainError), error: error.message });
    });
    this.check();
  }

  /** Starts an engine and runs `work` with it. `work` may run twice (see `survive`). */
  with<T>(exe: string, which: 'any' | Room | undefined, work: () => Promise<T>): Promise<T> {
    return survive(
      async () => {
        await this.start(exe, which);
        return work();
      },
      () => this.stopped,
    );
  }

  /** Lowers the engine's priority, so that long background work doesn't slow down the application's window. */
  yieldToWindow(): void {
    const pid = this.bridge?.proc?.pid;
    try {
      if (pid !== undefined) setPriority(pid, constants.priority.PRIORITY_BELOW_NORMAL);
    } catch {
      // The engine keeps its normal priority. The work still succeeds.
    }
  }

  /** Sends a command. Resolves even if the engine refuses it, so check `ok`. */
  readonly ask = async (
    cmd: EngineCommand,
    ms?: number,
    onProgress?: (text: string) => void,
  ): Promise<EngineReply> => {
    this.check();
    try {
      return await this.bridge!.send(cmd, ms, onProgress);
    } finally {
      this.check();
    }
  };

  /**
   * Sends a command. Throws a `Refusal` if the engine refuses it. Its message is the engine's reason, or `sorry` if
   * the engine has none for the owner.
   */
  async send(
    cmd: EngineCommand,
    ms?: number,
    sorry?: string,
    onProgress?: (text: string) => void,
  ): Promise<EngineReply> {
    const reply = await this.ask(cmd, ms, onProgress);
    if (!reply.ok) throw new Refusal(reply, sorry);
    return reply;
  }

  /** Sends a command whose result is optional. Returns null if it fails. */
  async extra(cmd: EngineCommand, ms?: number): Promise<EngineReply | null> {
    const reply = await this.send(cmd, ms).catch(() => null);
    this.check();
    return reply;
  }

  /** Ends the run. If its engine still works, it is kept for the next job. */
  handOn(): void {
    const { bridge } = this;
    this.bridge = null;
    if (bridge && !bridge.dead) handOn(bridge);
  }

  async end(): Promise<void> {
    await this.bridge?.quit();
  }
}
