import { cp, mkdir, readdir, readFile, rm, utimes, writeFile } from 'node:fs/promises';
import { existsSync, globSync, putInPlace } from './files.js';
import { join, resolve } from 'node:path';
import { build, type BuildOptions } from 'esbuild';
import { writeEngineManifest } from './engine_manifest.js';
import { PAGE_SCRIPTS } from './page_scripts.js';
import { buildPhotoPage } from './photo_page.js';
import { tracers } from './tracers.js';

export const ROOT = join(import.meta.dirname, '..');
/** PELMORA_DIST names another output folder inside the project, so that several builds can run at once. */
export const DIST = resolve(ROOT, process.env.PELMORA_DIST || 'dist');
/** A file in the output folder. Its modification time is when the last complete build began. */
const STAMP = '.built';
export const BUILT_STAMP = join(DIST, STAMP);
/** Builds are written here first, so that a failed build leaves the last good one in place. */
const OUT = `${DIST}-new`;

const common: BuildOptions = {
  absWorkingDir: ROOT,
  target: 'es2023',
  format: 'esm',
  sourcemap: 'linked',
  sourcesContent: false,
  charset: 'utf8',
  logLevel: 'warning',
};

/**
 * Builds everything into dist/. The back end and core keep one file per source file, so that a stack trace names
 * files that developers know. The page goes to dist/page/.
 */
export async function buildApp(): Promise<void> {
  const began = new Date();
  await rm(OUT, { recursive: true, force: true });
  const sources = globSync('src', (f) => f.endsWith('.ts') && !/\.(test|d)\.ts$|\/fixtures\//.test(f));
  const nodeSide = sources.filter((f) => /\/(back|core)\//.test(f));
  const workers = nodeSide.filter((f) => f.endsWith('_worker.ts'));

  await Promise.all([
    build({
      ...common,
      platform: 'node',
      entryPoints: nodeSide.filter((f) => !workers.includes(f)),
      outbase: 'src',
      outdir: OUT,
    }),
    workers.length > 0 &&
      build({
        ...common,
        platform: 'node',
        entryPoints: workers,
        outbase: 'src',
        outdir: OUT,
        bundle: true,
        packages: 'external',
      }),
    buildPage(),
    buildBridges(),
    buildPhotoPage(common, OUT),
    copyData(),
    tracers().then((made) => cp(made, join(OUT, 'vector/tracer'), { recursive: true })),
  ]);
  await writeEngineManifest(join(OUT, 'engine'));
  await writeFile(join(OUT, 'package.json'), '{ "type": "module" }\n');
  await writeFile(join(OUT, STAMP), '');
  await utimes(join(OUT, STAMP), began, began);
  await putInPlace(OUT, DIST);
}

async function buildPage(): Promise<void> {
  const out = join(OUT, 'page');
  await mkdir(out, { recursive: true });
  await build({
    ...common,
    platform: 'browser',
    entryPoints: PAGE_SCRIPTS.map((s) => `src/${s}.ts`),
    outbase: 'src',
    outdir: out,
    bundle: true,
    splitting: true,
    chunkNames: 'shared/[name]-[hash]',
    loader: { '.png': 'file', '.svg': 'text', '.woff2': 'file', '.ttf': 'file' },
    assetNames: 'assets/[name]-[hash]',
    external: ['assets/*'],
  });
  // Scripts that are imported on demand don't load their styles, so the page links all styles from the start.
  const later = (await readdir(join(out, 'shared'))).filter((f) => f.endsWith('.css'));
  const styles = [
    ...PAGE_SCRIPTS.map((s) => `${s}.css`).filter((f) => existsSync(join(out, f))),
    ...later.map((f) => `shared/${f}`),
  ];
  const head = styles.map((f) => `<link rel="stylesheet" href="${f}" />`).join('\n    ');
  const scripts = PAGE_SCRIPTS.map((s) => `<script type="module" src="${s}.js"></script>`).join('\n    ');
  const html = await readFile(join(ROOT, 'src/office/page/index.html'), 'utf8');
  await writeFile(
    join(out, 'index.html'),
    html.replace('<!-- styles -->', head).replace('<!-- scripts -->', scripts),
  );
  // The office's pictures go straight into assets/, those of other features into a folder with the feature's name.
  for (const [feature, to] of [
    ['office', 'assets'],
    ['parts', 'assets/parts'],
    ['studio', 'assets/studio'],
  ])
    await cp(join(ROOT, `src/${feature}/page/assets`), join(out, to), { recursive: true });
  // This script is large, so the page loads it only when the Library is first needed.
  await cp(join(ROOT, 'src/parts/core/catalogue_data.cjs'), join(out, 'parts_catalogue.js'));
}

/** Scripts that run before a page's own scripts and give the page its connection to the back end. */
const BRIDGES = [
  { script: 'src/shell/page/bridge.ts', out: 'bridge' },
  { script: 'src/photo/page/hidden/bridge.ts', out: 'photo_bridge' },
];

/**
 * Builds each bridge as a classic script without imports. It talks to the back end through a port, which Chromium and
 * Electron each provide in their own way. Electron loads only one file, so its port is put in front of the bridge.
 */
async function buildBridges(): Promise<void> {
  const script = async (file: string, o: BuildOptions): Promise<string> => {
    const result = await build({
      ...common,
      ...o,
      format: 'iife',
      sourcemap: false,
      entryPoints: [file],
      bundle: true,
      write: false,
    });
    return result.outputFiles[0].text;
  };
  const [chromium, electron] = await Promise.all([
    script('src/desktop/page/chromium_port.ts', { platform: 'browser', globalName: 'hostPort' }),
    script('src/desktop/back/electron/port.ts', {
      platform: 'node',
      external: ['electron'],
      globalName: 'hostPort',
    }),
  ]);
  await mkdir(join(OUT, 'desktop'), { recursive: true });
  await writeFile(join(OUT, 'desktop', 'chromium_port.js'), chromium);
  for (const { script: file, out } of BRIDGES) {
    const bridge = await script(file, { platform: 'browser' });
    await writeFile(join(OUT, `${out}.js`), bridge);
    await writeFile(join(OUT, `${out}.electron.cjs`), `${electron}\nconst host = hostPort.port;\n${bridge}`);
  }
}

/** Copies the files that the back end reads at run time: data, pictures, engine scripts, fonts. */
async function copyData(): Promise<void> {
  const data = globSync(
    'src',
    (f) => /\/(back|core|engine\/blender)\//.test(f) && !/\.(ts|md)$|\/(fixtures|__pycache__)\//.test(f),
  );
  for (const f of data) await cp(join(ROOT, f), join(OUT, f.slice('src/'.length)), { recursive: true });
}
