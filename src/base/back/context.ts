import type { DesktopHost, Sealing } from '../../desktop/back/host.js';
import type { CallMember, Calls, EventMember, Handlers, PageHandlers, Sent } from '../core/channels.js';
import type { DataFolder, ReadJSON } from './data_folder.js';
import type { Log } from './log.js';
import { failure, type FailureWords } from './plain_errors.js';

export type CallHandler = (
  from: { url: string; reply(channel: string, data?: unknown): void },
  ...args: unknown[]
) => unknown;
/** Sends an event to the page; dropped while there is no window. */
export type ToWin = <D>(event: EventMember<D>, ...data: Sent<D>) => void;
export type { Log };

/**
 * What a feature module's register() gets, and all it may use of the shell. `handle` answers only the
 * application's own page.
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
   * A desktop notice, also while the owner looks at the office. A click brings the window forward. False where the
   * system shows none.
   */
  notify(notice: { title: string; body: string; urgent?: boolean; onClick?(): void }): boolean;
  log: Log;
  toWin: ToWin;
  /** A feature keeps its data in a file of its own: read it again before each change. */
  readJSON: ReadJSON;
  /** Replaces the file whole; fails when it can't, or when the last read couldn't open what is there. */
  writeJSON: DataFolder['writeJSON'];
  paths: DataFolder['paths'];
  file(name: string): string;
  DATA(): string;
  prefs(): Record<string, unknown>;
  /** The real path when it lies inside the Models folder, else null. */
  inModels(path: unknown): string | null;
  /** The same for the Pictures folder. */
  inPictures(path: unknown): string | null;
  /** The path of a new dated model folder for a task; not created yet. */
  jobDir(task: string): string;
  MODELS_DIR(): string;
  /** Open editor sessions by id. */
  edits: Map<string, { dir: string; kill(): void }>;
  editErr(error: unknown): { ok: false; error: string };
  /** The 3D engine's program, set up first when there is none. */
  ensureEngine(
    status: (state: { state: string; pct?: number }) => void,
    signal: AbortSignal,
  ): Promise<string>;
  /** Runs when the page closes, reloads or crashes: stop whatever was started for it. */
  onPageReset(stop: (crashed?: boolean) => void): void;
  /** The owner's saved key at this moment; empty without one, and for keys not listed for the feature in MODULES. */
  keyFor: (name: string) => string;
}

/** Answers every call of a group of the page global `plm`, as the group's core/channels.ts declares it. */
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

/** Registers one handler per declared call of the module, on `z48:<module>:<call>`. */
export function answer<T extends Calls<T>>(
  ctx: Pick<ModuleContext, 'handle'>,
  module: string,
  handlers: Handlers<T>,
): void {
  for (const [name, handler] of Object.entries(handlers) as [string, (...args: unknown[]) => unknown][])
    ctx.handle(`z48:${module}:${name}`, (_from, ...args) => handler(...args));
}

/** The same where a handler may fail: the page still gets an answer, with a sentence for the owner. */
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
