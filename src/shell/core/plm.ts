import { AI, FROM_SITE, IMAGES } from '../../ai/core/channels.js';
import type { CallMember, EventMember, SyncMember } from '../../base/core/channels.js';
import { DOCUMENTS } from '../../docs/core/channels.js';
import { EDITOR, SLICER } from '../../editor/core/channels.js';
import { ENGINE } from '../../engine/core/channels.js';
import { IMPORTS, LIBRARY, MODEL_FILES } from '../../models/core/channels.js';
import { STARTERS } from '../../parts/core/channels.js';
import { PHONE } from '../../phone/core/channels.js';
import { PHOTOS_3D } from '../../photos3d/core/channels.js';
import { REPORT_AI } from '../../report_ai/core/channels.js';
import { STORE } from '../../ms_store/core/channels.js';
import { STUDIO } from '../../studio/core/channels.js';
import { SYNC } from '../../sync/core/channels.js';
import { BUILDS } from '../../threed/core/channels.js';
import { UPDATES } from '../../updates/core/channels.js';
import { APP, BACKUPS, DRAFTS, KEYS, PREFS, SERVICES, STATE } from './channels.js';

/**
 * The groups of the page global `plm`. Each feature declares its members in its own core/channels.ts, and several
 * features may share a group. The bridge script and the type of `plm` are both derived from this list.
 */
export const PLM = {
  keys: KEYS,
  ai: AI,
  state: STATE,
  img: IMAGES,
  parts: { ...STARTERS, ...DRAFTS },
  library: LIBRARY,
  models: IMPORTS,
  t3d: { ...ENGINE, ...BUILDS, ...MODEL_FILES, ...EDITOR, ...PHOTOS_3D },
  studio: STUDIO,
  phone: PHONE,
  prefs: PREFS,
  sync: SYNC,
  store: STORE,
  slicer: SLICER,
  app: { ...APP, ...SERVICES, ...BACKUPS, ...DOCUMENTS, ...UPDATES, ...FROM_SITE, ...REPORT_AI },
};

/**
 * The type of the page global `plm`: the groups of the list above, and `z48` for the calls and events of feature
 * modules.
 */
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
