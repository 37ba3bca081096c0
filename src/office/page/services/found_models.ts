/** Finds models that are in the Models folder on disk, because some of them have no Inbox item. */
import type { FoundModel } from '../../../models/core/channels.js';
import { whenChanged } from '../events.js';
import { thumbOf } from '../runner/thumb.js';
import { S } from '../state/office.js';

const RESCAN_MS = 5000;
/** Longest wait for a scan. A folder in a cloud such as OneDrive may take much longer. */
const PATIENCE_MS = 3000;

let found: readonly FoundModel[] = [];
let scannedAt = -Infinity;
/** Callbacks for when the running scan ends. null while no scan is running. */
let onScanned: Set<() => void> | null = null;
let scan: Promise<void> = Promise.resolve();
/** Thumbnails by the path of their picture. null: the picture is still being read, or can't be. */
const thumbs = new Map<string, string | null>();
let reading: Promise<void> = Promise.resolve();

/**
 * Returns the models found by the last scan, and starts a new scan if that one is old. `more` is called when it
 * ends.
 */
export function foundModels(more: () => void): readonly FoundModel[] {
  if (performance.now() - scannedAt > RESCAN_MS) {
    scannedAt = performance.now();
    onScanned ??= new Set();
    scan = look(onScanned);
  }
  onScanned?.add(more);
  return found;
}

/** Waits for a scan of the folder, for callers that need one certain model. */
export async function lookedThrough(): Promise<void> {
  foundModels(() => {});
  await Promise.race([scan, new Promise((done) => setTimeout(done, PATIENCE_MS))]);
}

async function look(asked: Set<() => void>): Promise<void> {
  const answer = await plm.t3d.found().catch(() => null);
  onScanned = null;
  // Keep the last list if the folder can't be read now, as in a cloud that is offline.
  if (!answer?.ok) return;
  found = answer.models;
  for (const tell of asked) tell();
}

const named = new Map<string, string>();

/** Tells the back end each model's name, so that a model keeps its name when its Inbox item is gone. */
whenChanged('inbox', () => {
  // Items of one folder share a name: the newest item's. It is first in the Inbox, so it comes last here and
  // wins.
  const names = new Map(S.inbox.toReversed().map(({ model, task }) => [model?.dir, task]));
  const fresh = [...names].flatMap(([dir, name]) => (dir && named.get(dir) !== name ? [{ dir, name }] : []));
  if (fresh.length === 0) return;
  for (const { dir, name } of fresh) named.set(dir, name);
  void plm.t3d.name(fresh).catch(() => {});
});

/**
 * A found model's thumbnail. Returns undefined while the picture is being read, and calls `more` when it is
 * there. Pictures are read one at a time.
 */
export function thumbFor({ files }: FoundModel, more: () => void): string | undefined {
  const { preview } = files;
  if (!preview) return undefined;
  if (!thumbs.has(preview)) {
    thumbs.set(preview, null);
    reading = reading.then(async () => {
      const answer = await plm.t3d.image(preview).catch(() => null);
      if (!answer?.ok) return;
      thumbs.set(preview, await thumbOf(answer.data));
      more();
    });
  }
  return thumbs.get(preview) ?? undefined;
}
