import { existsSync } from 'node:fs';
import { mkdir, readFile, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { Log, ModuleContext } from '../../base/back/context.js';
import { whereNow } from '../../base/back/in_dir.js';
import { plain } from '../../base/back/plain_errors.js';
import { roomFor } from '../../base/back/room_for.js';
import { wasStopped } from '../../base/back/stopped.js';
import { PlainError } from '../../base/core/plain_error.js';
import {
  Bridge,
  Refusal,
  sceneFaces,
  sceneSize,
  survive,
  type EngineCommand,
  type EngineReply,
} from '../../engine/back/api.js';
import { writeModel, type WrittenModel } from '../../models/back/api.js';
import type { BuildNews } from '../core/channels.js';
import { cleanNews } from './clean_news.js';

const PROJECT = 'model.blend';
const PHOTO_MS = 6 * 60_000;
const NO_MONEY =
  "Stopped at the spending limit before anything was built. Raise the limit in Settings or this agent's budget in the Team tab.";
const NOTHING = "The agent didn't build anything. Try describing the model in more detail.";
const NOT_SAVED =
  "The model couldn't be saved. Check that your disk has free space and that Pelmora and its 3D engine (Blender) may write to your Documents folder, then try again.";

export interface BuildOptions {
  id: string;
  exe: string;
  /** The new model's folder. The build creates it. */
  dir: string;
  inModels: ModuleContext['inModels'];
  task: string;
  /** How many dollars may be spent. Null means no limit. */
  budget: number | null;
  /** Also save every object as a file of its own. */
  pieces: boolean;
  emit: (news: BuildNews) => void;
  log: Log;
}

/**
 * Builds one new model, from starting the engine to saving the files. Ends with exactly one `done` or `error` event.
 */
export abstract class ModelBuild {
  readonly usage = { inTok: 0, outTok: 0, credits: 0 };
  /** Returns how many dollars other builds have spent since this one began, because they share one budget. */
  othersSpent = (): number => 0;
  protected summary = '';
  protected finished = false;
  protected budgetHit = false;
  protected stepNo = 0;
  private readonly ac = new AbortController();
  private bridge?: Bridge;
  private limited = false;
  /** The page was closed or reloaded, so the owner won't receive the finished model. */
  private pageGone = false;
  /**
   * The project file was saved at least once. That happens after every step, so that a step that kills the engine
   * doesn't lose the paid work.
   */
  private isSaved = false;

  constructor(private readonly options: BuildOptions) {}

  abstract cost(): number;
  /** Builds the scene. Saving it comes later. */
  protected abstract make(): Promise<void>;
  /** Called when the owner has received the finished model. */
  protected delivered(): void {}
  /** Returns the names of parts that may come loose while they are printed, because they stand on very little. */
  protected wobbly(): string[] {
    return [];
  }
  /** Whether a service was paid for a model that is still waiting there. */
  protected paidFor(): boolean {
    return false;
  }

  /** Returns the files outside the model's folder that the engine has to read. */
  protected reads(): string[] {
    return [];
  }

  get stopped(): boolean {
    return this.ac.signal.aborted;
  }
  protected get signal(): AbortSignal {
    return this.ac.signal;
  }

  /** Aborts requests at once. What was built so far is still saved. */
  stop(pageGone = false): void {
    this.pageGone ||= pageGone;
    this.ac.abort();
  }
  /** Ends the build and its engine at once, because the application is quitting. */
  kill(): void {
    this.stop(true);
    this.bridge?.kill();
  }

  /** Forbids further spending. Other agents may have used up the month's limit since this build began. */
  atLimit(): void {
    this.limited = true;
  }

  overBudget(extra = 0): boolean {
    const { budget } = this.options;
    if (this.limited) return true;
    if (budget === null) return false;
    const left = budget - this.cost() - this.othersSpent();
    // A purchase with a known price may use up the budget exactly.
    return extra > 0 ? extra > left + 1e-6 : left <= 0;
  }

  /** Throws only if the folder can't be created. Later errors are sent as an event. */
  async run(): Promise<void> {
    await roomFor(dirname(this.options.dir));
    await mkdir(this.options.dir, { recursive: true });
    try {
      await this.make();
      await this.wrapUp();
      if (!this.pageGone) this.delivered();
    } catch (error) {
      await this.fail(error);
    } finally {
      await this.bridge?.quit();
      await rm(this.f('live.glb'), { force: true }).catch(() => {});
    }
  }

  protected emit(news: BuildNews): void {
    this.options.emit(cleanNews(news));
  }
  protected status(text: string): void {
    this.emit({ type: 'status', text });
  }
  protected emitUsage(mayCost = 0): void {
    this.emit({ type: 'usage', usage: { ...this.usage }, cost: this.cost(), mayCost });
  }

  private get dir(): string {
    return whereNow(this.options.dir, this.options.inModels);
  }
  /** Returns the path of a file in the model's folder. */
  protected f(name: string): string {
    return join(this.dir, name);
  }

  /**
   * Starts the engine and returns its version. `toSave` means that it is only needed to save what was built, so the
   * owner's Stop doesn't end it.
   */
  protected async startEngine(toSave = false): Promise<string> {
    this.status('Starting the 3D engine');
    this.bridge?.kill();
    const bridge = (this.bridge = new Bridge(this.options.exe, {
      dir: this.dir,
      reads: this.reads(),
    }));
    const ended = () => bridge.kill();
    if (!toSave) this.signal.addEventListener('abort', ended);
    try {
      if (this.stopped && !toSave) throw nothingYet();
      await bridge.start();
      return bridge.version;
    } catch (error) {
      throw this.stopped && !toSave ? nothingYet() : error;
    } finally {
      this.signal.removeEventListener('abort', ended);
    }
  }

  protected get engineEnded(): boolean {
    return this.bridge?.dead === true;
  }

  /** Starts a new engine and opens the model as it was last saved. */
  protected async reviveEngine(toSave = false): Promise<void> {
    await this.startEngine(toSave);
    const reply = await this.send(this.isSaved ? { cmd: 'open', path: this.f(PROJECT) } : { cmd: 'reset' });
    if (!reply.ok) throw new Refusal(reply);
  }

  /**
   * Sends a command. If the engine itself fails, sends it again to a new engine: the old one may be broken for good,
   * and the AI can't do anything about that.
   */
  protected async sendWithRetry(command: () => EngineCommand): Promise<EngineReply> {
    const reply = await this.send(command());
    if (!reply.fault) return reply;
    await this.reviveEngine();
    const again = await this.send(command());
    if (again.fault) throw new Refusal(again);
    return again;
  }

  /** Sends a command to the engine. Stop doesn't interrupt it, because the scene could be left half changed. */
  protected send(command: EngineCommand, ms?: number): Promise<EngineReply> {
    return this.bridge!.send(command, ms);
  }

  /** Shows the owner the model as it is now. */
  protected async pushModel(): Promise<void> {
    const scene = await this.send({ cmd: 'scene' });
    const faces = sceneFaces(scene);
    if (!faces) return;
    const { ok } = await this.send({ cmd: 'glb', path: this.f('live.glb'), units: 'mm' });
    if (ok) {
      const glb = await readFile(this.f('live.glb'));
      this.emit({ type: 'model', glb, faces, size: sceneSize(scene), blend: this.f(PROJECT) });
    }
    await this.saveProject();
  }

  private async saveProject(): Promise<boolean> {
    const path = this.f(PROJECT);
    const { ok } = await this.send({ cmd: 'blend', path });
    // The engine has renamed the previous file to .blend1.
    await rm(`${path}1`, { force: true }).catch(() => {});
    const saved = ok && existsSync(path);
    this.isSaved ||= saved;
    return saved;
  }

  /**
   * Throws if the engine can't save the model, so that this is known before an AI is paid. An antivirus may let
   * Pelmora write to the folder, but not the engine.
   */
  protected async trySaving(): Promise<void> {
    const path = this.f('trial.blend');
    const reply = await this.send({ cmd: 'blend', path });
    await rm(path, { force: true }).catch(() => {});
    if (!reply.ok) throw new Refusal(reply, NOT_SAVED);
  }

  private async save(): Promise<WrittenModel> {
    this.status('Saving files');
    if (!sceneFaces(await this.send({ cmd: 'scene' })))
      throw this.stopped ? nothingYet() : new PlainError(this.budgetHit ? NO_MONEY : NOTHING);
    const ask = (command: EngineCommand, ms?: number) => this.send(command, ms);
    return writeModel(ask, this.dir, { sorry: NOT_SAVED, everyPart: this.options.pieces, picture: 1024 });
  }

  private async wrapUp(): Promise<void> {
    let isEngineReady = !this.engineEnded;
    const written = await survive(
      async () => {
        if (!isEngineReady) await this.reviveEngine(true);
        // If saving ends the engine, the second try needs a new one.
        isEngineReady = false;
        return this.save();
      },
      () => false,
    );
    const { pieces: split, ...model } = written;
    // All files of the model are saved. If the owner stops the photo, the model still counts as finished.
    const { stopped } = this;
    const photo = await this.photo();

    const wobbly = this.wobbly();
    this.emit({
      type: 'done',
      summary:
        this.lastWords(stopped) +
        (wobbly.length ? `\n- Print it with a brim: ${wobbly.join(', ')} would stand on very little.` : '') +
        (split
          ? `\n- ${split.count} pieces saved as separate STL files in the "pieces" folder (Show files).`
          : ''),
      ...model,
      files: { ...model.files, photo },
      preview: photo ? await readFile(photo, 'base64') : model.preview,
      steps: this.stepNo,
      usage: { ...this.usage },
      cost: this.cost(),
      finished: this.finished,
      stopped,
    });
  }

  private lastWords(stopped: boolean): string {
    if (this.summary) return this.summary;
    if (stopped) return "Stopped by you. Here's what was built so far.";
    if (this.budgetHit) return "Stopped at the spending limit. Here's what was built so far.";
    return this.finished
      ? "Here's the model as far as the agent got."
      : "The agent ran out of steps. Here's the model as far as it got. Send it back to keep refining.";
  }

  private async photo(): Promise<string | null> {
    if (this.stopped) return null;
    this.status('Taking a photo of the model');
    const path = this.f('photo.png');
    const look = { look: 'studio', view: 'hero', size: 1024, samples: 48 };
    const ended = () => this.bridge?.kill();
    this.signal.addEventListener('abort', ended);
    const reply = await this.tryToSend({ cmd: 'photo', path, ...look }, PHOTO_MS);
    this.signal.removeEventListener('abort', ended);
    return reply && existsSync(path) ? path : null;
  }

  /** Sends a command that the result doesn't depend on. Returns null if it fails. */
  private async tryToSend(command: EngineCommand, ms?: number): Promise<EngineReply | null> {
    const reply = await this.send(command, ms).catch(() => null);
    return reply?.ok ? reply : null;
  }

  private async fail(error: unknown): Promise<void> {
    const stopped = wasStopped(error);
    if (!stopped) this.options.log('3d build', error, error instanceof Refusal ? error.cause : '');
    const built = await this.tryToSend({ cmd: 'scene' }).catch(() => null);
    if (sceneFaces(built)) await this.saveProject().catch(() => false);
    this.emit({
      type: 'error',
      error: plain(error),
      usage: { ...this.usage },
      cost: this.cost(),
      files: this.isSaved ? { dir: this.dir, blend: this.f(PROJECT) } : null,
      ...(stopped && { stopped }),
      ...(this.paidFor() && { kept: true }),
    });
  }
}

function nothingYet(): Error {
  return Object.assign(new PlainError('Stopped before anything was built.'), { stopped: true });
}
