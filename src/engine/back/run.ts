import { constants, setPriority } from 'node:os';
import { PlainError } from '../../base/core/plain_error.js';
import type { Failure } from '../../base/core/result.js';
import { Bridge, EngineDied, type EngineCommand, type EngineReply } from './bridge.js';
import type { Room } from './place.js';
import { handOn, takeSpare } from './spare.js';
import { STOPPED, stopError } from '../../base/back/stopped.js';

const COULD_NOT = "The 3D engine couldn't do that.";
const TWICE =
  'The 3D engine closed unexpectedly, also at a second try. Nothing was changed. Restart Pelmora, then try again.';
export const NOT_SET_UP = "The 3D engine couldn't be set up. Try again, or restart Pelmora.";
export const STOPPED_ANSWER: Failure = { ok: false, stopped: true, error: STOPPED };

/** What the engine refused, in its own words when it has any; `cause` keeps those of a fault. */
export class Refusal extends PlainError {
  /** Nobody could say why. */
  readonly vague: boolean;
  /** The engine's, not the owner's. */
  readonly fault: boolean;

  constructor({ error, fault }: EngineReply, otherwise?: string) {
    const why = (!fault && error) || otherwise;
    super(why || COULD_NOT, { cause: error });
    this.vague = !why;
    this.fault = fault === true;
  }
}

const byItself = (error: unknown) => error instanceof EngineDied || (error instanceof Refusal && error.fault);

/**
 * An engine that dies or fails by itself mostly does so only once: the work is then begun anew, in a new engine that it
 * starts itself. `over`: nobody waits for it any more.
 */
export async function survive<T>(work: () => Promise<T>, over: () => boolean): Promise<T> {
  try {
    return await work();
  } catch (error) {
    if (!byItself(error) || over()) throw error;
  }
  return work().catch((error: unknown) => {
    throw error instanceof EngineDied ? new PlainError(TWICE, { cause: error }) : error;
  });
}

type OnStatus = (state: { state: string; pct?: number }) => void;
type Ensure = (onStatus: OnStatus, signal: AbortSignal) => Promise<string>;

/** One piece of work with an engine of its own, which the owner's Stop ends at any moment. */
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

  /** Fails once the run was stopped. */
  check(): void {
    if (this.stopped) throw stopError();
  }

  /** The engine's program; the first time it is set up, which may take minutes. */
  async engine(ensure: Ensure, onStatus: OnStatus = () => {}): Promise<string> {
    const exe = await ensure(onStatus, this.signal);
    this.check();
    return exe;
  }

  /** 'any' engine, also one that may still hold another model; or one that stays in its room. */
  async start(exe: string, which?: 'any' | Room): Promise<void> {
    this.check();
    // One that failed may never work again.
    this.bridge?.kill();
    const spare = which === 'any' ? takeSpare(exe) : null;
    this.bridge = spare?.bridge ?? new Bridge(exe, which === 'any' ? undefined : which);
    await (spare?.ready ?? this.bridge.start()).catch((error: Error) => {
      this.check();
      if (error instanceof EngineDied) throw error;
      // What the owner can do about it, such as installing Pelmora again, is the same whatever was wanted.
      throw new Refusal({ ok: false, fault: !(error instanceof PlainError), error: error.message });
    });
    this.check();
  }

  /** Starts the engine and does `work` with it, which has to bear being begun anew. */
  with<T>(exe: string, which: 'any' | Room | undefined, work: () => Promise<T>): Promise<T> {
    return survive(
      async () => {
        await this.start(exe, which);
        return work();
      },
      () => this.stopped,
    );
  }

  /** For long work that nobody watches: the application's window goes first. */
  yieldToWindow(): void {
    const pid = this.bridge?.proc?.pid;
    try {
      if (pid !== undefined) setPriority(pid, constants.priority.PRIORITY_BELOW_NORMAL);
    } catch {
      // It is only slower for the others then.
    }
  }

  /** Resolves with a refusal too. */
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

  /** A refusal fails with the engine's own words when they are plain, else with `sorry`. */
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

  /** A step that the result may do without. */
  async extra(cmd: EngineCommand, ms?: number): Promise<EngineReply | null> {
    const reply = await this.send(cmd, ms).catch(() => null);
    this.check();
    return reply;
  }

  /** Ends the run, but not its engine when that is still fit for the next one. */
  handOn(): void {
    const { bridge } = this;
    this.bridge = null;
    if (bridge && !bridge.dead) handOn(bridge);
  }

  async end(): Promise<void> {
    await this.bridge?.quit();
  }
}
