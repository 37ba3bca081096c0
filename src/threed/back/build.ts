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
  /** The engine's program. */
  exe: string;
  /** The new model's folder, made by the build. */
  dir: string;
  inModels: ModuleContext['inModels'];
  task: string;
  /** Dollars that may be spent; null is no limit. */
  budget: number | null;
  /** Save every object as a file of its own too. */
  pieces: boolean;
  emit: (news: BuildNews) => void;
  log: Log;
}

/** One new model, from the start of the engine to its saved files. It ends with exactly one `done` or `error`. */
export abstract class ModelBuild {
  readonly usage = { inTok: 0, outTok: 0, credits: 0 };
  /** Dollars that other builds spent since this one began: they share one budget. */
  othersSpent = (): number => 0;
  protected summary = '';
  protected finished = false;
  protected budgetHit = false;
  protected stepNo = 0;
  private readonly ac = new AbortController();
  private bridge?: Bridge;
  private limited = false;
  /** The page that asked for it is gone: the finished model doesn't reach its owner. */
  private pageGone = false;
  /** The project file, as last saved. A step that kills the engine must not take the paid work with it. */
  private kept = false;

  constructor(private readonly options: BuildOptions) {}

  abstract cost(): number;
  /** Everything up to the finished scene. */
  protected abstract make(): Promise<void>;
  /** The finished model has been handed over. */
  protected delivered(): void {}
  /** Parts that stand on so little that they may come loose while they print. */
  protected wobbly(): string[] {
    return [];
  }
  /** A service was paid for a model and still holds it. */
  protected paidFor(): boolean {
    return false;
  }

  /** What it begins with. */
  protected reads(): string[] {
    return [];
  }

  get stopped(): boolean {
    return this.ac.signal.aborted;
  }
  protected get signal(): AbortSignal {
    return this.ac.signal;
  }

  /** Ends requests at once; what was built so far is saved. */
  stop(pageGone = false): void {
    this.pageGone ||= pageGone;
    this.ac.abort();
  }
  /** For the end of the application. */
  kill(): void {
    this.stop(true);
    this.bridge?.kill();
  }

  /** The others may spend what was left when this build began. */
  atLimit(): void {
    this.limited = true;
  }

  overBudget(extra = 0): boolean {
    const { budget } = this.options;
    if (this.limited) return true;
    if (budget === null) return false;
    const left = budget - this.cost() - this.othersSpent();
    // What has a price may take the last cent.
    return extra > 0 ? extra > left + 1e-6 : left <= 0;
  }

  /** Fails only when the folder can't be made; everything later is told as an event. */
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
  protected tellUsage(mayCost = 0): void {
    this.emit({ type: 'usage', usage: { ...this.usage }, cost: this.cost(), mayCost });
  }

  private get dir(): string {
    return whereNow(this.options.dir, this.options.inModels);
  }
  protected f(name: string): string {
    return join(this.dir, name);
  }

  /** Answers the engine's version. `toSave`: what is built already, so the owner's Stop doesn't end it. */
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

  /** A new engine with the model as it was last saved. */
  protected async reviveEngine(toSave = false): Promise<void> {
    await this.startEngine(toSave);
    const reply = await this.send(this.kept ? { cmd: 'open', path: this.f(PROJECT) } : { cmd: 'reset' });
    if (!reply.ok) throw new Refusal(reply);
  }

  /** An engine that fails by itself may never work again, and no AI can help it: a new one does the same once more. */
  protected async surely(command: () => EngineCommand): Promise<EngineReply> {
    const reply = await this.send(command());
    if (!reply.fault) return reply;
    await this.reviveEngine();
    const again = await this.send(command());
    if (again.fault) throw new Refusal(again);
    return again;
  }

  /** Stop waits for a running command: the scene has to stay whole. */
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
    await this.keep();
  }

  private async keep(): Promise<boolean> {
    const path = this.f(PROJECT);
    const { ok } = await this.send({ cmd: 'blend', path });
    // The engine puts the file's last version aside.
    await rm(`${path}1`, { force: true }).catch(() => {});
    const saved = ok && existsSync(path);
    this.kept ||= saved;
    return saved;
  }

  /** An antivirus may let Pelmora write there, and not the engine: that is told before an AI is paid. */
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
    let fit = !this.engineEnded;
    const written = await survive(
      async () => {
        if (!fit) await this.reviveEngine(true);
        fit = false;
        return this.save();
      },
      () => false,
    );
    const { pieces: split, ...model } = written;
    // The model is whole by now: a Stop ends the photo, and it's a finished model all the same.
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
    const reply = await this.extra({ cmd: 'photo', path, ...look }, PHOTO_MS);
    this.signal.removeEventListener('abort', ended);
    return reply && existsSync(path) ? path : null;
  }

  /** A step that the result may do without. */
  private async extra(command: EngineCommand, ms?: number): Promise<EngineReply | null> {
    const reply = await this.send(command, ms).catch(() => null);
    return reply?.ok ? reply : null;
  }

  private async fail(error: unknown): Promise<void> {
    const stopped = wasStopped(error);
    if (!stopped) this.options.log('3d build', error, error instanceof Refusal ? error.cause : '');
    const built = await this.extra({ cmd: 'scene' }).catch(() => null);
    if (sceneFaces(built)) await this.keep().catch(() => false);
    this.emit({
      type: 'error',
      error: plain(error),
      usage: { ...this.usage },
      cost: this.cost(),
      files: this.kept ? { dir: this.dir, blend: this.f(PROJECT) } : null,
      ...(stopped && { stopped }),
      ...(this.paidFor() && { kept: true }),
    });
  }
}

function nothingYet(): Error {
  return Object.assign(new PlainError('Stopped before anything was built.'), { stopped: true });
}
