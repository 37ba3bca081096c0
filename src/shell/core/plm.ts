import { number } from '../../base/core/read.js';
import type { Failure, Fields, Result } from '../../base/core/result.js';
import type { AiAnswer, AiRequest } from '../../ai/core/request.js';
import type { EngineState, ImageAnswer, ImageRequest, JobEvent, ModelFiles, Progress } from './plm_types.js';
import type {
  AppInfo,
  FeedbackForm,
  ImportOffer,
  ImportProgress,
  KeyStatus,
  LoadedState,
  Prefs,
  SyncStatus,
  UpdateCheck,
} from './plm_types.js';

/**
 * The bridge's one table: every group and member of the page global `plm`, and the channel behind it.
 * The bridge script is made from it, the page's type of `plm` too, and the back end registers its handlers
 * under the same names. A new shell call is one line here.
 */
export const PLM = {
  keys: {
    status: call<() => KeyStatus>('keys:status'),
    set: call<(name: string, key: string) => true | Result>('keys:set'),
    test: call<(name: string, key?: string, model?: string) => Result<Fields>>('keys:test'),
    forgetAll: call<() => Result>('keys:forget-all'),
  },
  ai: {
    call: call<(request: AiRequest) => AiAnswer>('ai:call'),
    stop: call<(jobId: string) => true>('ai:stop'),
  },
  state: {
    load: sync<() => LoadedState | null>('state:load'),
    save: call<(text: string) => Result>('state:save'),
    saveNow: sync<(text: string) => boolean>('state:save-now'),
    archive: call<(items: object[]) => Result<{ dir: string }>>('state:archive'),
    openArchive: call<() => true>('state:archive-open'),
  },
  img: {
    generate: call<(request: ImageRequest) => ImageAnswer>('img:generate'),
    stop: call<(jobId: string) => true>('img:stop'),
    load: call<(path: string) => Result<{ mime: string; data: string; name: string }>>('img:load'),
    open: call<(path: string, how?: string) => Result>('img:open'),
    save: call<(path: string) => Result<{ path: string }>>('img:save'),
  },
  parts: {
    newModel: call<(starterId: string, label?: string) => Result<Fields>>('parts:new-model'),
    newEmpty: call<(label?: string) => Result<Fields>>('parts:new-empty', (label) =>
      typeof label === 'string' ? [label.slice(0, 60)] : [],
    ),
    dropDraft: call<(blend: string) => Result>('parts:drop-draft'),
    sweep: call<() => Result<{ removed?: number; left?: number; skipped?: boolean }>>('parts:sweep-drafts'),
    stop: call<() => true>('parts:stop'),
  },
  library: {
    pickPhoto: call<() => Result<Fields>>('library:pick-photo'),
  },
  models: {
    importFile: call<(options?: { from?: 'downloads' }) => Result<Fields>>('models:import', (options) =>
      (options as Fields | undefined)?.from === 'downloads' ? [{ from: 'downloads' }] : [],
    ),
    importFinish: call<(token: string, answer: object) => Result<Fields>>('models:import-finish'),
    importCancel: call<(token: string) => Result>('models:import-cancel'),
    onImport: event<Fields>('models:import-progress'),
  },
  t3d: {
    status: call<
      () => {
        found: boolean;
        engine: EngineState;
        tripo: boolean;
        running: number;
        dir: string;
        cold?: boolean;
      }
    >('3d:status'),
    engineSetup: call<() => Result>('3d:engine-setup'),
    run: call<(request: object) => Result<{ jobId: string; dir: string }>>('3d:run'),
    stop: call<(jobId: string) => true>('3d:stop'),
    open: call<(path: string, how?: string) => Result>('3d:open'),
    save: call<(path: string) => Result<{ path: string }>>('3d:save'),
    load: call<(path: string) => Result<Fields>>('3d:load'),
    image: call<(path: string) => Result<Fields>>('3d:image'),
    editOpen: call<(path: string) => Result<Fields>>('3d:edit-open'),
    editApply: call<(session: string, base: string, ops: object[]) => Result<Fields>>('3d:edit-apply'),
    editMesh: call<(session: string, base: string, id: string) => Result<Fields>>('3d:edit-mesh'),
    editSave:
      call<(session: string, base: string, ops: object[]) => Result<{ files: ModelFiles } & Fields>>(
        '3d:edit-save',
      ),
    editClose: call<(session: string) => true>('3d:edit-close'),
    editPreview:
      call<(session: string, base: string, ops: object[], part?: string) => Result<Fields>>(
        '3d:edit-preview',
      ),
    editCancel: call<(session: string) => true>('3d:edit-cancel'),
    photos: call<(request: object) => Result<Fields>>('3d:photos'),
    photosStop: call<() => true>('3d:photos-stop'),
    onEngine: event<EngineState>('3d:engine'),
    onProgress: event<JobEvent>('3d:progress'),
    onEditProgress: event<Fields>('3d:edit-progress'),
    onPhoto: event<Fields>('3d:photo-progress'),
  },
  studio: {
    catalog: call<() => Result<Fields>>('studio:catalog'),
    run: call<(request: object) => Result<Fields>>('studio:run'),
    stop: call<(jobId: string) => true>('studio:stop'),
    file: call<(path: string, how: string) => Result<{ path?: string }>>('studio:file'),
    picture: call<(path: string) => Result<Fields>>('studio:picture'),
    onProgress: event<Progress>('studio:progress'),
  },
  phone: {
    list: call<() => Result<Fields>>('phone:list'),
    ready: call<() => unknown>('phone:ready'),
    pair: call<() => Result<Fields>>('phone:pair'),
    unpair: call<(room: string) => Result>('phone:unpair'),
    rename: call<(room: string, name: string) => Result>('phone:rename'),
    confirm: call<(room: string) => Result>('phone:pair-confirm'),
    cancel: call<(room: string) => Result>('phone:pair-cancel'),
    send: call<(room: string, message: object, options?: object) => Result>('phone:send'),
    onMessage: event<Fields>('phone:msg'),
    onStatus: event<Fields>('phone:status'),
  },
  prefs: {
    get: call<() => Prefs>('prefs:get'),
    set: call<(prefs: Partial<Prefs>) => Prefs | Failure>('prefs:set'),
  },
  sync: {
    status: call<() => SyncStatus>('sync:status'),
    now: call<() => SyncStatus>('sync:now'),
    restart: call<() => true>('sync:restart'),
    code: call<() => Result<{ code: string }>>('sync:code'),
    startOver: call<() => Result>('sync:start-over'),
    set: call<(on: boolean) => Result>('sync:set', (on) => [on === true]),
    join: call<(code: string) => Result>('sync:join', (code) => [word(code)]),
    mass: call<(choice: string) => Result>('sync:mass', (choice) => [word(choice)]),
    officeReady: call<(id: number, ready: boolean) => 'applied' | 'stale' | 'busy' | 'gone'>(
      'sync:office-ready',
      (id, ready) => [count(id), ready === true],
    ),
    onStatus: event<SyncStatus>('sync:status'),
    onOffice: event<{ id: number }>('sync:office', (data) => [{ id: count((data as Fields | null)?.id) }]),
  },
  store: {
    startupSettings: call<() => { ok: boolean }>('store:startup-settings'),
    importCheck: call<(force?: boolean) => ImportOffer>('store:import-check', (force) => [force === true]),
    importRun: call<() => Result<{ copied: number; skipped: number }>>('store:import-run'),
    importDecline: call<() => { ok: boolean }>('store:import-decline'),
    onImportProgress: event<Partial<ImportProgress>>('store:import-progress', (data) => {
      if (typeof data !== 'object' || data === null || Array.isArray(data)) return [{}];
      const d = data as Fields;
      return [
        {
          done: count(d.done),
          total: count(d.total),
          bytes: count(d.bytes),
          totalBytes: count(d.totalBytes),
        },
      ];
    }),
  },
  slicer: {
    list: call<(fresh?: boolean) => Result<Fields>>('slicer:list'),
    pick: call<(id: string) => Result<Fields>>('slicer:pick'),
    open: call<(request: object) => Result<Fields>>('slicer:open'),
  },
  app: {
    info: call<() => AppInfo>('app:info'),
    open: call<(url: string) => void>('app:open'),
    showFile: call<(path: string) => { ok: boolean }>('app:show-file'),
    log: call<(message: string) => true>('app:log'),
    feedback: call<(form: FeedbackForm) => Result>('app:feedback'),
    track: call<(name: string) => boolean>('app:track'),
    notify: call<(title: string, body: string) => boolean>('app:notify'),
    report: call<(extra: object) => Result<{ path: string }>>('app:report'),
    onOpenInbox: event<void>('open-inbox', () => []),
    fromSite: call<
      (
        url: string,
        provider: string,
        model: string,
      ) => Result<{ fields: Record<string, string>; inTok: number; outTok: number }> & {
        // also when the answer couldn't be read: it has been paid for
        inTok?: number;
        outTok?: number;
      }
    >('biz:from-site'),
    exportDoc:
      call<
        (kind: 'docx' | 'pdf', title: string, text: string, subtitle?: string) => Result<{ path: string }>
      >('app:export'),
    readTextFile: call<() => Result<{ name: string; text: string }>>('app:read-text-file'),
    backup: call<(text: string) => Result<{ path: string }>>('app:backup'),
    restore: call<() => Result<{ state: Fields; at?: number | string }>>('app:restore'),
    save: call<(name: string, text: string) => boolean | Result>('app:save'),
    checkUpdate: call<() => UpdateCheck>('app:check-update'),
    installUpdate: call<() => { ok: boolean }>('app:install-update'),
    onUpdateReady: event<string>('update-ready'),
    reportAi: call<
      (
        request: object,
        how?: 'email' | 'page',
      ) => Result<{ text: string; fits: boolean; email: string }> & { text?: string }
    >('app:report-ai', (request, how) => (how === 'email' || how === 'page' ? [request, how] : [request])),
  },
};

/** The page global `plm`: every member of the table, and the calls and events of the feature modules. */
export type Plm = {
  readonly [G in keyof typeof PLM]: { readonly [M in keyof (typeof PLM)[G]]: Reach<(typeof PLM)[G][M]> };
} & {
  readonly platform: string;
  readonly z48: {
    call(channel: string, ...args: unknown[]): Promise<unknown>;
    on(channel: string, callback: (data: unknown) => void): void;
  };
};

type Reach<M> =
  M extends CallMember<infer F>
    ? F extends (...args: infer A) => infer R
      ? (...args: A) => Promise<R>
      : never
    : M extends SyncMember<infer F>
      ? F
      : M extends EventMember<infer D>
        ? (callback: (data: D) => void) => void
        : never;

export interface CallMember<F> {
  readonly kind: 'call';
  readonly channel: string;
  readonly clean?: (...args: unknown[]) => unknown[];
  readonly type?: F;
}
export interface SyncMember<F> {
  readonly kind: 'sync';
  readonly channel: string;
  readonly type?: F;
}
export interface EventMember<D> {
  readonly kind: 'event';
  readonly channel: string;
  readonly clean?: (data: unknown) => unknown[];
  readonly type?: (data: D) => void;
}

function call<F>(channel: string, clean?: (...args: unknown[]) => unknown[]): CallMember<F> {
  return { kind: 'call', channel, clean };
}
function sync<F>(channel: string): SyncMember<F> {
  return { kind: 'sync', channel };
}
function event<D>(channel: string, clean?: (data: unknown) => unknown[]): EventMember<D> {
  return { kind: 'event', channel, clean };
}
function word(value: unknown): string {
  return value == null || typeof value === 'object' ? '' : String(value);
}
function count(value: unknown): number {
  return number(value) || 0;
}
