import { existsSync } from 'node:fs';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { copyOut } from '../../../base/back/copy_out.js';
import { proposed } from '../../../base/back/dialog_place.js';
import { fsPlain, plain } from '../../../base/back/plain_errors.js';
import { userPath } from '../../../base/back/platform.js';
import { roomFor } from '../../../base/back/room_for.js';
import { SHORT_WAITS } from '../../../base/back/whole_file.js';
import type { Result } from '../../../base/core/result.js';
import { taskName, wordsIn } from '../../../base/core/task_name.js';
import { whyMissing } from '../../../sync/back/api.js';
import type { AiContext } from '../context.js';
import type { Picture } from './draw.js';

/** The Pictures folder, as shown to the owner. */
export const WHERE_PICTURES = userPath(['Pelmora', 'Pictures']);

const MOST_SAVED = 4;
const SHOWN = ['.png', '.jpg', '.jpeg', '.webp'];
const missing = (path: unknown): Result<never> => ({
  ok: false,
  error: whyMissing(path, 'That picture is no longer there.'),
});

interface SavedPicture extends Picture {
  path: string;
}

export class PictureFiles {
  constructor(private readonly ctx: Pick<AiContext, 'app' | 'shell' | 'dialogs' | 'log' | 'inPictures'>) {}

  private folder(): string {
    return join(this.ctx.app.path('documents'), 'Pelmora', 'Pictures');
  }

  /** Throws if pictures can't be saved. Called before a picture is paid for. */
  tryFolder(): Promise<void> {
    return roomFor(this.folder());
  }

  async keep(images: Picture[], task: string, now: Date): Promise<SavedPicture[]> {
    const dir = this.folder();
    await mkdir(dir, { recursive: true });
    const saved: SavedPicture[] = [];
    const name = taskName(task, now, 'picture');
    for (const [i, { mime, data }] of images.slice(0, MOST_SAVED).entries()) {
      const number = i ? `-${i + 1}` : '';
      const path = await write(dir, name + number, endingOf(mime), Buffer.from(data, 'base64'));
      saved.push({ mime, data, path });
    }
    return saved;
  }

  async load(path: unknown): Promise<Result<Picture & { name: string }>> {
    const file = this.find(path);
    const ending = file && extname(file).toLowerCase();
    if (!file || !ending || !SHOWN.includes(ending))
      return { ok: false, error: whyMissing(path, `That picture is no longer in ${WHERE_PICTURES}.`) };
    const mime = ending === '.jpg' || ending === '.jpeg' ? 'image/jpeg' : `image/${ending.slice(1)}`;
    try {
      return { ok: true, mime, data: await readFile(file, 'base64'), name: basename(file) };
    } catch (error) {
      return this.failed(error, WHERE_PICTURES, "The picture couldn't be opened. Try again.");
    }
  }

  async open(path: unknown, how: unknown): Promise<Result> {
    const file = this.find(path);
    if (!file) return missing(path);
    try {
      if (how === 'folder') this.ctx.shell.showInFolder(file);
      else await this.ctx.shell.openPath(file);
      return { ok: true };
    } catch (error) {
      return { ok: false, error: plain(error) };
    }
  }

  async saveCopy(path: unknown): Promise<Result<{ path: string }>> {
    const file = this.find(path);
    if (!file) return missing(path);
    const ending = extname(file).slice(1);
    const name = wordsIn(basename(file));
    const target = await this.ctx.dialogs.saveFile({
      path: proposed(this.ctx.app, 'desktop', name),
      filters: [{ name: ending.toUpperCase(), extensions: [ending] }],
    });
    if (!target) return { ok: false };
    try {
      await copyOut(file, target, SHORT_WAITS);
      return { ok: true, path: target };
    } catch (error) {
      return this.failed(
        error,
        'that folder',
        "The picture couldn't be saved. Pick another folder and try again.",
      );
    }
  }

  private find(path: unknown): string | null {
    const file = this.ctx.inPictures(path);
    return file && existsSync(file) ? file : null;
  }

  private failed(error: unknown, folder: string, otherwise: string): Result<never> {
    this.ctx.log('image', error);
    return { ok: false, error: fsPlain(error, folder) ?? otherwise };
  }
}

/** Saves a file without replacing another one: if "vase.png" exists, as "vase (2).png". */
async function write(dir: string, name: string, ending: string, bytes: Buffer): Promise<string> {
  for (let n = 1; ; n++) {
    const path = join(dir, `${name}${n > 1 ? ` (${n})` : ''}.${ending}`);
    try {
      await writeFile(path, bytes, { flag: 'wx', flush: true });
      return path;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
}

function endingOf(mime: string): string {
  return mime === 'image/jpeg' ? 'jpg' : mime === 'image/webp' ? 'webp' : 'png';
}
