import { statSync } from 'node:fs';
import { basename } from 'node:path';
import type { ModuleContext } from '../../base/back/context.js';
import { copyOut } from '../../base/back/copy_out.js';
import { proposed } from '../../base/back/dialog_place.js';
import { isFile } from '../../base/back/is_file.js';
import { fsPlain } from '../../base/back/plain_errors.js';
import { fileSlug } from '../../editor/back/api.js';
import type { Sliced } from '../core/channels.js';
import { LIM } from './limits.js';
import { known, type PrintJob, type PrintJobs } from './print_jobs.js';
import { bambuStats } from './sliced_file.js';
import { UserError } from './user_error.js';

type Context = Pick<ModuleContext, 'dialogs' | 'app'>;

/** Lets the owner pick a file that another program has sliced. Null when they close the dialog. */
export async function pickSliced({ dialogs }: Context, jobs: PrintJobs): Promise<Sliced | null> {
  const [file] = await dialogs.openFile({
    title: 'Pick a sliced file',
    filters: [{ name: 'Sliced files', extensions: ['gcode', '3mf', 'bgcode'] }],
  });
  if (!file) return null;
  const size = isFile(file) ? statSync(file).size : 0;
  if (size < 20 || size > LIM.upload) throw new UserError("That file can't be sent (too big or empty).");
  const [, title, ext] = /^(.*?)((?:\.gcode)?\.3mf|\.b?gcode)?$/i.exec(basename(file))!;
  const sliced3mf = /3mf$/i.test(ext ?? '');
  const { plates } = sliced3mf ? bambuStats(file) : {};
  const end = sliced3mf ? '.gcode.3mf' : /bgcode$/i.test(ext ?? '') ? '.bgcode' : '.gcode';
  const name = fileSlug(title, 40) + end;
  const job = jobs.add({
    file,
    dir: null,
    kind: sliced3mf ? '3mf' : 'gcode',
    name,
    printer: null,
    bed: null,
  });
  return plates
    ? {
        ...job,
        note: `This file has ${plates} plates, and only the first one will print. Save the others from your slicer one by one.`,
      }
    : job;
}

/** Returns false when the owner closes the dialog. */
export async function saveSliced({ dialogs, app }: Context, job: PrintJob | undefined): Promise<boolean> {
  const { file, name, kind } = known(job);
  const path = await dialogs.saveFile({
    title: 'Save the sliced file',
    path: proposed(app, 'documents', name),
    filters: [{ name: 'Sliced file', extensions: [kind] }],
  });
  if (path)
    await copyOut(file, path).catch((error: unknown) => {
      throw new UserError(
        fsPlain(error, 'that folder') ?? "The file couldn't be saved there. Try another folder.",
      );
    });
  return path !== null;
}
