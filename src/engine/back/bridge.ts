import { spawn, type ChildProcess, type ChildProcessWithoutNullStreams } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { jsonBody } from '../../base/back/json_body.js';
import { PLAT, words } from '../../base/back/platform.js';
import { dropWorkFolder, workFolder } from '../../base/back/work_folder.js';
import { workLimit } from '../../base/back/work_limit.js';
import { PlainError } from '../../base/core/plain_error.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { memoryWatch, type MemoryWatch } from './memory_watch.js';
import { enginePlace, type EnginePlace, type Launch, type Room } from './place.js';

/** Every message from our engine script starts with this mark. All other output on stdout is ignored. */
const MARK = '@@PLM@@';

export interface EngineCommand {
  cmd: string;
  [argument: string]: unknown;
}
/**
 * `ok` is false if the engine refused the command. `error` is then a message for the owner. `fault` means that the
 * engine hit a bug, and that `error` gives no reason.
 */
export interface EngineReply extends Fields {
  ok: boolean;
  error?: string;
  fault?: boolean;
}

/** The engine's process ended by itself. Repeat the work in a new engine: there it mostly succeeds. */
export class EngineDied extends PlainError {}

interface PendingCommand {
  cmd: string;
  resolve: (reply: EngineReply) => void;
  reject: (error: Error) => void;
  timer: NodeJS.Timeout;
  onProgress?: (text: string) => void;
}

export const ENGINE_TEMP = 'pelmora-engine-';
const NOT_RUNNING = 'The 3D engine is not running.';
const DIED = 'The 3D engine closed unexpectedly.';
const NO_START =
  "The 3D engine doesn't start. Restart Pelmora, then try again. If it still doesn't, open Settings → 3D Workshop to set it up again.";
const TOO_MUCH_MEMORY = 'That 3D step needed too much memory, so it was stopped. Try a simpler shape.';
const OPENS_OR_SAVES = new Set(['blend', 'open', 'edit_open']);
const MAX_LOG_CHUNKS = 200;
/** Longest message, in characters. Files are not sent this way. */
const MAX_MESSAGE_LENGTH = 50_000_000;

/**
 * One hidden engine process. The code that creates a Bridge must also end it. A dead one can't be restarted; create a
 * new one.
 */
export class Bridge {
  /** How engines are launched. Set once, when the application starts. */
  static place: EnginePlace = enginePlace();
  /** The folder for the owner's photos in Library designs. Designs can't use photos from any other folder. */
  static photoDir?: () => string;
  /** Build volume of the owner's printer: width, depth and height in mm. */
  static plate?: () => readonly number[];
  /** Called after a model file was opened or saved, with the names of the Library photos that the model uses. */
  static onPhotos?: (file: string, names: unknown[]) => void;
  static onStderr?: (text: string) => void;
  /** Path of the engine program whose last start failed, else an empty string. */
  static failing = '';
  /** Called when an engine dies or a command hits a bug. `details` is the traceback or the last error output. */
  static onTrouble?: (event: string, details: string) => void;

  dead = false;
  /** The process ended without `quit` or `kill`. */
  private died = false;
  private killed = false;
  version = '';
  proc?: ChildProcess;
  /** The latest chunks of the engine's error output. */
  readonly log: string[] = [];
  private buf = '';
  private seq = 0;
  private readonly pending = new Map<unknown, PendingCommand>();
  private ready?: (message: Fields) => void;
  private watch?: MemoryWatch;
  private overMemory = false;
  /** The engine's folder for temporary files. Only an engine with a `room` has its own. */
  private temp = '';
  private ended: Promise<void> = Promise.resolve();

  /** `room` limits the engine to a few folders. Set it for files from strangers and for code written by an AI. */
  constructor(
    readonly exe: string,
    readonly room?: Room,
  ) {}

  start(timeoutMs = 90_000): Promise<Fields> {
    return new Promise((resolve, reject) => {
      let launch: Launch;
      try {
        if (this.room) this.temp = workFolder(ENGINE_TEMP);
        launch = Bridge.place.launch(this.exe, this.room && { ...this.room, temp: this.temp });
      } catch (error) {
        this.dead = true;
        void this.deleteTemp();
        reject(error as Error);
        return;
      }
      const photos = this.room ? null : quietly(() => Bridge.photoDir?.());
      if (photos) {
        launch.env.PLM_LIB_PHOTOS = photos;
        // Create the folder even if the owner has no photos yet: the sandbox can open only folders that exist at the
        // start.
        quietly(() => mkdirSync(photos, { recursive: true }));
      }

      let proc: ChildProcessWithoutNullStreams;
      try {
        // On Windows `spawn` throws at once for some programs, such as damaged ones.
        proc = spawn(launch.command, launch.args, { env: launch.env, windowsHide: true });
      } catch (error) {
        this.dead = true;
        Bridge.failing = this.exe;
        void this.deleteTemp();
        reject(new PlainError(startFailure((error as NodeJS.ErrnoException).code), { cause: error }));
        return;
      }
      this.proc = proc;
      const timer = workLimit(() => {
        reject(new PlainError('The 3D engine took too long to start.'));
        this.kill();
      }, timeoutMs);
      this.ready = (message) => {
        clearTimeout(timer);
        Bridge.failing = '';
        this.version = String(message.blender ?? '');
        resolve(message);
      };
      proc.stdout.setEncoding('utf8').on('data', (chunk: string) => this.read(chunk));
      proc.stderr.setEncoding('utf8').on('data', (chunk: string) => {
        this.log.push(chunk);
        if (this.log.length > MAX_LOG_CHUNKS) this.log.shift();
        quietly(() => Bridge.onStderr?.(chunk));
      });
      proc.stdin.on('error', () => (this.dead = true));
      this.ended = new Promise((done) => {
        proc.on('error', (error: NodeJS.ErrnoException) => {
          clearTimeout(timer);
          this.dead = true;
          Bridge.failing = this.exe;
          reject(new PlainError(startFailure(error.code), { cause: error }));
          void this.deleteTemp().then(done);
        });
        proc.on('exit', (code, signal) => {
          clearTimeout(timer);
          this.dead = true;
          this.died = !this.killed;
          this.watch?.stop();
          this.failAll(signal ?? `code ${code}`);
          const stoppedEarly = `The 3D engine stopped before it was ready (code ${code}).`;
          // The last start failed as well, so a third one would, too. Callers try again after an EngineDied, so reject
          // with a plain error before that.
          if (this.died && Bridge.failing === this.exe) reject(new PlainError(NO_START));
          if (this.died && !this.version) Bridge.failing = this.exe;
          reject(new (this.died ? EngineDied : PlainError)(code === null ? DIED : stoppedEarly));
          void this.deleteTemp().then(done);
        });
      });
      if (launch.env.PLM_SANDBOXED === '1' && proc.pid !== undefined)
        this.watch = memoryWatch(proc.pid, { onOver: () => this.stopOverMemory() });
    });
  }

  /** Resolves with the engine's reply, even if the engine refuses. Rejects only if no reply can come. */
  send(cmd: EngineCommand, timeoutMs = 180_000, onProgress?: (text: string) => void): Promise<EngineReply> {
    if (this.dead || !this.proc)
      return Promise.reject(new (this.died ? EngineDied : PlainError)(NOT_RUNNING));
    const id = ++this.seq;
    const { id: _ours, ...rest } = cmd;
    return new Promise((resolve, reject) => {
      const timer = workLimit(() => {
        this.pending.delete(id);
        reject(new PlainError('That 3D step took too long, so it was stopped.'));
        this.kill();
      }, timeoutMs);
      const onReply = (reply: EngineReply) => {
        if (OPENS_OR_SAVES.has(cmd.cmd) && typeof cmd.path === 'string') reportPhotos(cmd.path, reply);
        resolve(reply);
      };
      this.pending.set(id, { cmd: cmd.cmd, resolve: onReply, reject, timer, onProgress });
      try {
        const plate = quietly(() => Bridge.plate?.());
        this.proc!.stdin!.write(`${jsonBody({ plate, ...rest, id })}\n`);
      } catch {
        this.pending.delete(id);
        clearTimeout(timer);
        reject(new PlainError(NOT_RUNNING));
      }
    });
  }

  /**
   * Asks the engine to quit, then kills it. Waits up to 2 seconds for the process to exit, so that its files are no
   * longer locked.
   */
  async quit(): Promise<void> {
    this.killed = true;
    await this.send({ cmd: 'quit' }, 5000).catch(() => {});
    this.kill();
    await Promise.race([this.ended, new Promise((done) => setTimeout(done, 2000).unref())]);
  }

  kill(): void {
    this.dead = this.killed = true;
    this.watch?.stop();
    quietly(() => this.proc?.kill());
  }

  private read(chunk: string): void {
    this.buf += chunk;
    if (this.buf.length > MAX_MESSAGE_LENGTH) {
      // Our script never sends this much. Something else, such as code in a foreign model, has taken over the engine.
      this.buf = '';
      this.kill();
    }
    if (!chunk.includes('\n')) return;
    const lines = this.buf.split('\n');
    this.buf = lines.pop()!;
    for (const line of lines) {
      const at = line.indexOf(MARK);
      const message = at < 0 ? null : quietly((): unknown => JSON.parse(line.slice(at + MARK.length)));
      if (isRecord(message)) this.handle(message);
    }
  }

  private handle(message: Fields): void {
    if (message.ready === true) return this.ready?.(message);
    const command = this.pending.get(message.id);
    if (!command) return;
    if (message.progress != null && !('ok' in message)) {
      quietly(() => command.onProgress?.(String(message.progress)));
      return;
    }
    this.pending.delete(message.id);
    clearTimeout(command.timer);
    const { why, ...reply } = message;
    if (reply.fault) quietly(() => Bridge.onTrouble?.(`failed over ${command.cmd}`, String(why)));
    command.resolve(reply as EngineReply);
  }

  private failAll(reason: string): void {
    const waiting = [...this.pending.values()];
    this.pending.clear();
    if (this.died && waiting.length) {
      const commands = waiting.map(({ cmd }) => cmd).join(', ');
      quietly(() => Bridge.onTrouble?.(`died (${reason}) over ${commands}`, this.log.join('').slice(-3000)));
    }
    for (const { timer, reject } of waiting) {
      clearTimeout(timer);
      if (this.overMemory) reject(new PlainError(TOO_MUCH_MEMORY));
      else reject(new (this.died ? EngineDied : PlainError)(DIED));
    }
  }

  private async deleteTemp(): Promise<void> {
    if (this.temp) await dropWorkFolder(this.temp);
  }

  private stopOverMemory(): void {
    this.overMemory = true;
    this.log.push("[app] the 3D engine used more than 60% of this Mac's memory and was stopped\n");
    this.kill();
  }
}

function reportPhotos(file: string, reply: EngineReply): void {
  const { ok, photos } = reply;
  if (ok && Array.isArray(photos)) quietly(() => Bridge.onPhotos?.(file, photos));
}

function startFailure(code?: string): string {
  if (code === 'ENOENT') return 'The 3D engine is missing. Open Settings → 3D Workshop to set it up again.';
  if (code !== 'EACCES' && code !== 'EPERM')
    return "Couldn't start the 3D engine. Try again, or restart Pelmora.";
  const check = { darwin: 'Restart Pelmora', linux: "Check the permissions of the engine's folder" }[PLAT];
  return `${words().system} blocked the 3D engine from starting. ${check ?? 'Check your antivirus'}, then try again.`;
}

/** Calls `f` and ignores its errors. If a callback fails, the engine's reply must still reach its caller. */
function quietly<T>(f: () => T): T | undefined {
  try {
    return f();
  } catch {
    return undefined;
  }
}
