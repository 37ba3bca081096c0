import { randomBytes } from 'node:crypto';
import { existsSync, mkdirSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { ModuleContext } from '../../base/back/context.js';
import { PlainError } from '../../base/core/plain_error.js';
import { plainLetters } from '../../base/core/plain_letters.js';
import { list } from '../../base/core/read.js';
import type { Result } from '../../base/core/result.js';
import { wordsIn } from '../../base/core/task_name.js';
import { checkOps, type EditOp } from '../core/edit_ops.js';
import { sessionOf } from './open_sessions.js';
import type { EditSession } from './session.js';

/** Helpers for features that make files from the open model: drawings, videos, game files. */

const ELSEWHERE = "This model isn't in your Models folder.";
const MOVED = "The model's folder isn't where it was. Give it its old name and place again, then try again.";

/** The model as the page shows it now: snapshot `base`, plus the changes `ops` that the engine hasn't applied yet. */
export interface ModelNow {
  session: EditSession;
  base: number;
  ops: unknown[];
}

/**
 * Checks a request from the page, and returns the model that the page shows. Throws an error with a message for the
 * owner.
 */
export function modelNow(
  ctx: Pick<ModuleContext, 'edits' | 'inModels'>,
  sid: unknown,
  base: unknown,
  ops: unknown,
): ModelNow {
  const session = sessionOf(ctx, sid);
  if (!ctx.inModels(session.src)) throw new PlainError(ELSEWHERE);
  if (!Number.isInteger(base) || (base as number) < 0)
    throw new PlainError("That step isn't available anymore.");
  if (!Array.isArray(ops)) throw new PlainError('Bad request.');
  return { session, base: base as number, ops };
}

/**
 * Runs engine work on the model as the page shows it now, without adding a snapshot. Other steps of the editor wait
 * until it ends.
 */
export function onModel<T>({ session, base, ops }: ModelNow, work: () => Promise<T>): Promise<T> {
  return session.stoppable(async () => {
    const checked: EditOp[] = checkOps(ops);
    await session.goTo(base);
    if (checked.length > 0) await session.change(checked);
    return work();
  });
}

const PART_ID = /^[\w-]{1,40}$/;
export const partIdOf = (id: unknown): string | null =>
  typeof id === 'string' && PART_ID.test(id) ? id : null;
export const partIds = (ids: unknown): string[] =>
  list(ids).filter((id): id is string => partIdOf(id) !== null);

/** Turns a title into a file name that every file system accepts. Returns `otherwise` if no letters are left. */
export function plainName(title: string, otherwise: string): string {
  const name = plainLetters(title)
    .replace(/[^\w -]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim();
  return name.slice(0, 40).trim() || otherwise;
}

/** The title from the model folder's name: "2026-05-01 0930 red-mug" gives "red-mug". */
export const titleOf = ({ session }: ModelNow): string => plainName(wordsIn(basename(session.dir)), 'Model');

/** Returns a folder inside the model's folder, or the model's folder itself for ''. Creates it if it is missing. */
export function outDir(
  ctx: Pick<ModuleContext, 'inModels'>,
  { session }: ModelNow,
  name: 'videos' | 'photos' | 'game' | '',
): string {
  const dir = ctx.inModels(join(session.dir, name));
  if (!dir) throw new PlainError(ELSEWHERE);
  // Don't create a missing model folder. The next versions would be saved there, apart from the earlier ones.
  if (!existsSync(session.dir)) throw new PlainError(MOVED);
  if (!existsSync(dir)) mkdirSync(dir);
  return dir;
}

/**
 * Files that a feature has made since Pelmora started. The page names them by tokens, so it can't open any other
 * file.
 */
export class MadeFiles {
  private readonly files = new Map<string, string>();

  constructor(
    private readonly ctx: Pick<ModuleContext, 'inModels' | 'shell' | 'log'>,
    private readonly maxFiles: number,
    private readonly words: { gone: string; noProgram: string },
  ) {}

  add(path: string): string {
    const token = randomBytes(12).toString('hex');
    this.files.set(token, path);
    if (this.files.size > this.maxFiles) this.files.delete(this.files.keys().next().value!);
    return token;
  }

  private find(token: unknown): string | null {
    const path = this.ctx.inModels(this.files.get(String(token)));
    return path && existsSync(path) ? path : null;
  }

  async open(token: unknown): Promise<Result> {
    const path = this.find(token);
    if (!path) return { ok: false, error: this.words.gone };
    try {
      await this.ctx.shell.openPath(path);
      return { ok: true };
    } catch (error) {
      this.ctx.log('open file', error);
      return { ok: false, error: this.words.noProgram };
    }
  }

  show(token: unknown): Result {
    const path = this.find(token);
    if (!path) return { ok: false, error: this.words.gone };
    this.ctx.shell.showInFolder(path);
    return { ok: true };
  }
}
