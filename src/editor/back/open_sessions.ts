import type { ModuleContext } from '../../base/back/context.js';
import { PlainError } from '../../base/core/plain_error.js';
import { text } from '../../base/core/read.js';
import { CLOSED, type EditSession } from './session.js';

/** Returns the open session with that id. Throws an error whose message can be shown to the owner. */
export function sessionOf({ edits }: Pick<ModuleContext, 'edits'>, sid: unknown): EditSession {
  const session = edits.get(text(sid));
  if (!session) throw new PlainError(CLOSED);
  return session as EditSession;
}

const closingEdits = new Map<string, Promise<void>>();

export async function trackClosing(dir: string, end: Promise<void>): Promise<void> {
  closingEdits.set(dir, end);
  await end;
  if (closingEdits.get(dir) === end) closingEdits.delete(dir);
}

/** Waits until a closing editor no longer uses the model's folder, but at most 15 seconds. */
export async function editorLeft(dir: string): Promise<void> {
  let timer: NodeJS.Timeout | undefined;
  const timeout = new Promise<void>((done) => (timer = setTimeout(done, 15_000)));
  await Promise.race([closingEdits.get(dir), timeout]);
  clearTimeout(timer);
}
