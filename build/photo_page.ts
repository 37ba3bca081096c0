import { cp } from 'node:fs/promises';
import { join } from 'node:path';
import { build, type BuildOptions } from 'esbuild';

const SOURCE = 'src/photo/page/hidden';

/** Builds the hidden page that runs the photo AI, with its script in one file. */
export async function buildPhotoPage(common: BuildOptions, out: string): Promise<void> {
  const folder = join(out, 'photo/page');
  await build({
    ...common,
    platform: 'browser',
    entryPoints: [`${SOURCE}/worker.ts`],
    outdir: folder,
    bundle: true,
  });
  await cp(join(common.absWorkingDir!, SOURCE, 'worker.html'), join(folder, 'worker.html'));
}
