import type { FoundModel } from '../../../models/core/channels.js';
import { whenChanged } from '../events.js';
import { thumbOf } from '../runner/thumb.js';
import { S } from '../state/office.js';

const LOOK_AGAIN_MS = 5000;
/** A cloud's folder may take far longer. */
const PATIENCE_MS = 3000;

let found: readonly FoundModel[] = [];
let lookedAt = -Infinity;
/** Whom to tell what the look that goes on has found. */
let waiting: Set<() => void> | null = null;
let looking: Promise<void> = Promise.resolve();
/** By the picture's path; null while it is read, and for one that can't be. */
const thumbs = new Map<string, string | null>();
let reading: Promise<void> = Promise.resolve();

/** What lies in the Models folder, as far as it is known. `more` is called when more is. */
export function foundModels(more: () => void): readonly FoundModel[] {
  if (performance.now() - lookedAt > LOOK_AGAIN_MS) {
    lookedAt = performance.now();
    waiting ??= new Set();
    looking = look(waiting);
  }
  waiting?.add(more);
  return found;
}

/** For whoever needs a certain one: waits until the folder was looked through. */
export async function lookedThrough(): Promise<void> {
  foundModels(() => {});
  await Promise.race([looking, new Promise((done) => setTimeout(done, PATIENCE_MS))]);
}

async function look(asked: Set<() => void>): Promise<void> {
  const answer = await plm.t3d.found().catch(() => null);
  waiting = null;
  // A folder that can't be read now, as in a cloud that is offline, isn't an empty one.
  if (!answer?.ok) return;
  found = answer.models;
  for (const tell of asked) tell();
}

const named = new Map<string, string>();

/** So that a model is called the same when only its folder tells of it. */
whenChanged('inbox', () => {
  // Of several results in one folder the newest, which comes first, says it.
  const names = new Map(S.inbox.toReversed().map(({ model, task }) => [model?.dir, task]));
  const fresh = [...names].flatMap(([dir, name]) => (dir && named.get(dir) !== name ? [{ dir, name }] : []));
  if (fresh.length === 0) return;
  for (const { dir, name } of fresh) named.set(dir, name);
  void plm.t3d.name(fresh).catch(() => {});
});

/** A found model's picture, read one after another. */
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
