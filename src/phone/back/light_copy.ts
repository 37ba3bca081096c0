import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ModuleContext } from '../../base/back/context.js';
import { isFile } from '../../base/back/is_file.js';
import { PlainError } from '../../base/core/plain_error.js';
import { engineText, type EngineRun } from '../../engine/back/api.js';
import type { SendProgress } from '../core/channels.js';

const MINUTE = 60_000;
const SORRY = "The light copy couldn't be made. Try again.";

export type ShowProgress = (text: string, pct?: number, stage?: SendProgress['stage']) => void;

/** One run of Send to phone. `work` is its folder for temporary files, and `run` its own 3D engine, which Stop ends. */
export interface Job {
  run: EngineRun;
  work: string;
  showProgress: ShowProgress;
}

/** Makes a copy of a saved model that any phone can show: few triangles, and all colors in one small texture. */
export async function lightCopy(
  { ensureEngine, app }: Pick<ModuleContext, 'ensureEngine' | 'app'>,
  { run, work, showProgress }: Job,
  blend: string,
): Promise<Buffer> {
  const exe = await run.engine(ensureEngine, (state) => showProgress(engineText(state), 3));
  showProgress('Starting the 3D engine', 5);
  const file = join(work, 'phone.glb');
  const command = {
    cmd: 'motion_game',
    levels: { light: file },
    tex: 1024,
    normal: true,
    scale: 'printed',
    ids: [],
    small: !app.packaged && process.env.PLM_TEST_MOTION === '1',
  };
  await run.with(exe, undefined, async () => {
    run.yieldToWindow();
    await run.send({ cmd: 'edit_open', path: blend }, 3 * MINUTE, "The 3D engine couldn't open the model.");
    showProgress('Making a light copy for your phone', 10);
    await run.send(command, 20 * MINUTE, SORRY, (line) =>
      showProgress(line.replace(/light version/gi, 'phone copy')),
    );
  });
  if (!isFile(file)) throw new PlainError(SORRY);
  return readFile(file);
}
