import type { DesktopHost, Sealing } from '../../desktop/back/host.js';
import type { CallMember, Calls, EventMember, Handlers, PageHandlers, Sent } from '../core/channels.js';
import type { DataFolder, ReadJSON } from './data_folder.js';
import type { Log } from './log.js';
import { failure, type FailureWords } from './plain_errors.js';

export type CallHandler = (
  from: { url: string; reply(channel: string, data?: unknown): void },
  ...args: unknown[]
) => unknown;
/** Sends an event to the page. Without a window, the event is dropped. */
export type ToWin = <D>(event: EventMember<D>, ...data: Sent<D>) => void;
export type { Log };

/**
 * What a feature module's `register()` receives: everything that a feature may use of the shell. `handle` only serves
 * the application's own page.
 */
export interface ModuleContext {
  handle(channel: string, handler: CallHandler): void;
  app: Pick<
    DesktopHost,
    'version' | 'packaged' | 'locale' | 'path' | 'onWillQuit' | 'openHidden' | 'on' | 'printPdf'
  >;
  seal: Sealing;
  shell: Pick<DesktopHost, 'openExternal' | 'openPath' | 'showInFolder' | 'trash'>;
  dialogs: Pick<DesktopHost, 'openFile' | 'saveFile' | 'ask'>;
  /**
   * Shows a desktop notification, even while the owner is looking at the office. A click on it brings the window
   * forward. Returns false if the system can't show notifications.
   */
  notify(notice: { title: string; body: string; urgent?: boolean; onClick?(): void }): boolean;
  log: Log;
  toWin: ToWin;
  /**
   * Reads one of the feature's own data files. Read it again before each change, because sync may have written it
   * meanwhile.
   */
  readJSON: ReadJSON;
  /**
   * Replaces the whole file. Throws if it can't be written, and also if the last read couldn't open it: the new value
   * was then made without the old data.
   */
  writeJSON: DataFolder['writeJSON'];
  paths: DataFolder['paths'];
  file(name: string): string;
  DATA(): string;
  prefs(): Record<string, unknown>;
  /** Returns the path with its links resolved if it lies inside the Models folder, else null. */
  inModels(path: unknown): string | null;
  /** Like `inModels`, for the Pictures folder. */
  inPictures(path: unknown): string | null;
  /** Returns the path of a new, dated model folder for a task. Doesn't create the folder. */
  jobDir(task: string): string;
  MODELS_DIR(): string;
  /** Open editor sessions by id. */
  edits: Map<string, { dir: string; kill(): void }>;
  editErr(error: unknown): { ok: false; error: string };
  /** Returns the path of the 3D engine's program. Installs the engine first if it is missing. */
  ensureEngine(
    status: (state: { state: string; pct?: number }) => void,
    signal: AbortSignal,
  ): Promise<string>;
  /** Calls `stop` when the page closes, reloads or crashes, so that work started for the page can be ended. */
  onPageReset(stop: (crashed?: boolean) => void): void;
  /**
   * The owner's saved API key, looked up at each call. Empty if there is none, or if MODULES doesn't list the key for
   * this feature.
   */
  keyFor: (name: string) => string;
}

/**
 * Registers a handler for each call of a group of the page global `plm`. The feature's core/channels.ts declares the
 * group.
 */
export function answerPage<G extends object>(
  ctx: Pick<ModuleContext, 'handle'>,
  group: G,
  handlers: PageHandlers<G>,
): void {
  for (const [name, handler] of Object.entries(handlers) as [string, (...args: unknown[]) => unknown][])
    ctx.handle((group as Record<string, CallMember<unknown>>)[name]!.channel, (_from, ...args) =>
      handler(...args),
    );
}

/** Registers a handler for each call of a module, on the channel `z48:<module>:<call>`. */
export function answer<T extends Calls<T>>(
  ctx: Pick<ModuleContext, 'handle'>,
  module: string,
  handlers: Handlers<T>,
): void {
  for (const [name, handler] of Object.entries(handlers) as [string, (...args: unknown[]) => unknown][])
    ctx.handle(`z48:${module}:${name}`, (_from, ...args) => handler(...args));
}

/**
 * Like `answer`, for handlers that may throw: the page then gets `{ ok: false, error }` with a message for the owner.
 */
export function answerSafely<T extends Calls<T>>(
  ctx: Pick<ModuleContext, 'handle' | 'log'>,
  module: string,
  handlers: Handlers<T>,
  { more, ...words }: FailureWords & { more?: (error: unknown) => object } = {},
): void {
  const safe = Object.entries<(...args: unknown[]) => unknown>(handlers).map(([name, handler]) => [
    name,
    async (...args: unknown[]) => {
      try {
        return await handler(...args);
      } catch (error) {
        return { ...failure(ctx.log, `${module} ${name}`, error, words), ...more?.(error) };
      }
    },
  ]);
  answer<T>(ctx, module, Object.fromEntries(safe) as Handlers<T>);
}
