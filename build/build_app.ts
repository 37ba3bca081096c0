import { cp, mkdir, readdir, readFile, rm, utimes, writeFile } from 'node:fs/promises';
import { existsSync, globSync, putInPlace } from './files.js';
import { join, resolve } from 'node:path';
import { build, type BuildOptions } from 'esbuild';
import { writeEngineManifest } from './engine_manifest.js';
import { PAGE_SCRIPTS } from './page_scripts.js';
import { buildPhotoPage } from './photo_page.js';
import { tracers } from './tracers.js';

export const ROOT = join(import.meta.dirname, '..');
/** Several people may build at once: PELMORA_DIST names another folder inside the project. */
export const DIST = resolve(ROOT, process.env.PELMORA_DIST ?? 'dist');
/** Carries the time at which the last whole build began. */
const STAMP = '.built';
export const BUILT_STAMP = join(DIST, STAMP);
/** A build that fails leaves the last good one in place. */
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
 * Builds everything into dist/. The back end and core keep their tree, file by file, so that a stack trace
 * names the file a developer knows. The page goes to dist/page/.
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
  // Nobody loads the styles of a part that comes on demand, so they are there from the start.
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
  // The office's pictures are the page's own; another feature's lie in a folder with its name.
  for (const [feature, to] of [
    ['office', 'assets'],
    ['parts', 'assets/parts'],
    ['studio', 'assets/studio'],
  ])
    await cp(join(ROOT, `src/${feature}/page/assets`), join(out, to), { recursive: true });
  // Heavy: the page adds this script when the Library is first needed.
  await cp(join(ROOT, 'src/parts/core/catalogue_data.cjs'), join(out, 'parts_catalogue.js'));
}

/** Scripts that run before a page's own, in a scope of their own; each host puts its port in front of them. */
const BRIDGES = [
  { script: 'src/shell/page/bridge.ts', out: 'bridge' },
  { script: 'src/photo/page/hidden/bridge.ts', out: 'photo_bridge' },
];

/** A bridge is one classic script with nothing left to import. Electron wants it in one file with its port. */
async function buildBridges(): Promise<void> {
  const script = async (file: string, o: BuildOptions): Promise<string> => {
    const made = await build({
      ...common,
      ...o,
      format: 'iife',
      sourcemap: false,
      entryPoints: [file],
      bundle: true,
      write: false,
    });
    return made.outputFiles[0].text;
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

/** Files that the back end reads beside its own code: data, pictures, engine scripts, fonts. */
async function copyData(): Promise<void> {
  const data = globSync(
    'src',
    (f) => /\/(back|core|engine\/blender)\//.test(f) && !/\.(ts|md)$|\/(fixtures|__pycache__)\//.test(f),
  );
  for (const f of data) await cp(join(ROOT, f), join(OUT, f.slice('src/'.length)), { recursive: true });
}
