import { existsSync } from 'node:fs';
import { readdir, readFile, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, join, relative, sep } from 'node:path';
import { entriesIn } from '../../base/back/folder_entries.js';
import type { FoundModel } from '../core/channels.js';
import { isDraft, NAME_FILE, PIECES_FILE, type ModelFiles, type Plate } from '../core/model.js';
import { coloredBeside } from './colored_beside.js';
import { modelNames } from './model_files.js';
import { shownTitle } from './title.js';

const PROJECT = /^model(?:_v(\d+))?\.blend$/;
/** Matches files of a mini (a small copy of a figure) or a plate. They have no versions of their own. */
const PART = /(?:^plate_\d+|_mini)\.\w+$/i;
const DATED = /^(\d{4}-\d\d-\d\d) (\d\d)(\d\d) /;
const AT_ONCE = 32;

/** Returns the newest version of every model in the Models folder that can be displayed and edited. */
export async function foundModels(models: string): Promise<FoundModel[]> {
  const folders = (await entriesIn(models))
    .filter(({ about }) => about?.isDirectory())
    .map(({ path }) => path);
  const found: (FoundModel | null)[] = [];
  while (folders.length > 0) found.push(...(await Promise.all(folders.splice(0, AT_ONCE).map(findModel))));
  return found.filter((one) => one !== null).toSorted((a, b) => b.at - a.at);
}

/**
 * Returns the files of the model's newest version, or null if `file` belongs to that version. The owner may have
 * changed the model in the 3D Workshop since `file` was noted.
 */
export async function newerVersion(file: string): Promise<ModelFiles | null> {
  const dir = dirname(file);
  const version = PART.test(basename(file)) ? 0 : newestOf(await namesIn(dir));
  if (version === 0 || modelNames(dir, version).blend === file.replace(/\.\w+$/, '.blend')) return null;
  return version > 1 || !existsSync(file) ? ((await findModel(dir))?.files ?? null) : null;
}

/**
 * Writes down which files are on the plates in `dir`, so that any computer can tell whether one of them has changed
 * since.
 */
export async function notePieces(dir: string, files: readonly string[]): Promise<void> {
  const lines = files.map((file) => relative(dirname(dir), file).replaceAll(sep, '/'));
  await writeFile(join(dir, PIECES_FILE), `${lines.join('\n')}\n`).catch(() => {});
}

/**
 * Returns the newest version of a plate, or null if there is none. Also returns null if the model now has more or fewer
 * plates, because then it isn't clear which of them replaces this one.
 */
export async function newerPlate(plate: string): Promise<Plate | null> {
  const dir = plateFolder(plate);
  const newest = existsSync(join(dir, PIECES_FILE)) ? await findModel(dir) : null;
  if (!newest || newest.version === 1) return null;
  const { plates = [newest.files] } = newest.files;
  const found = plates[Number(/^plate_(\d+)/.exec(basename(plate))?.[1] ?? 1) - 1];
  return found?.stl && found.stl !== plate && plates.length === (await platesIn(dir)).length ? found : null;
}

/**
 * Returns the model's folder. Version 1 has its plates in that folder, later versions in a subfolder such as
 * model_v2_plates.
 */
const plateFolder = (plate: string): string =>
  dirname(plate).endsWith('_plates') ? dirname(dirname(plate)) : dirname(plate);

/** Returns the pieces on an order's plates that have a newer version. */
export async function changedPieces(plates: readonly string[]): Promise<string[]> {
  // Plates that were laid out together share one list of pieces.
  const pieces = new Set((await Promise.all(plates.map(piecesWith))).flat());
  const changed = [...pieces].map(async (file) => ((await newerVersion(file)) ? file : []));
  return (await Promise.all(changed)).flat();
}

/** Returns the files that are on a plate. If the folder has no PIECES_FILE, the plate itself is the only piece. */
async function piecesWith(plate: string): Promise<string[]> {
  const dir = plateFolder(plate);
  const noted = await readFile(join(dir, PIECES_FILE), 'utf8').catch(() => null);
  const pieces = noted?.split('\n').filter(Boolean) ?? [relative(dirname(dir), plate)];
  return pieces.map((piece) => join(dirname(dir), piece));
}

const namesIn = async (dir: string) => new Set(await readdir(dir).catch(() => []));

/** Returns the newest version's number, or 0 if the model was never saved. */
function newestOf(names: ReadonlySet<string>): number {
  const versions = [...names].flatMap((name) => {
    const project = PROJECT.exec(name);
    return project && names.has(name.replace('.blend', '.glb')) ? Number(project[1] ?? 1) : [];
  });
  return isDraft([...names]) ? 0 : Math.max(0, ...versions);
}

async function findModel(dir: string): Promise<FoundModel | null> {
  const names = await namesIn(dir);
  const version = newestOf(names);
  if (version === 0) return null;
  const { blend, glb, ...rest } = modelNames(dir, version);
  const ifExists = (path: string) => (names.has(basename(path)) ? path : null);
  const [stl, mini] = [ifExists(rest.stl), ifExists(rest.mini)];
  const colored = stl && coloredBeside(stl);
  // The 3D Studio saves the plates of version 1 in the model's folder itself.
  const plates = await platesIn(names.has(basename(rest.plates)) ? rest.plates : version === 1 ? dir : null);
  return {
    task: (names.has(NAME_FILE) && (await nameIn(dir))) || shownTitle(dir),
    at: await madeAt(dir),
    version,
    files: {
      dir,
      blend,
      glb,
      stl,
      preview: ifExists(rest.preview),
      obj: ifExists(rest.obj),
      ...(colored?.endsWith('.3mf') && { threemf: colored }),
      ...(mini && { mini }),
      ...(plates.length > 1 && { plates }),
    },
  };
}

const nameIn = (dir: string) =>
  readFile(join(dir, NAME_FILE), 'utf8').then(
    (name) => name.trim().slice(0, 500),
    () => '',
  );

/** Saves a model's name in its folder. If the folder is missing or can't be written, the name stays as it is. */
export async function nameModel(dir: string, name: string): Promise<void> {
  if (name.trim() && (await nameIn(dir)) !== name.trim().slice(0, 500))
    await writeFile(join(dir, NAME_FILE), `${name.trim()}\n`).catch(() => {});
}

async function platesIn(dir: string | null): Promise<Plate[]> {
  const names = dir ? await readdir(dir).catch(() => []) : [];
  const plates: Plate[] = [];
  for (let n = 1; names.includes(`plate_${n}.stl`); n++) {
    const path = (ending: string) => join(dir!, `plate_${n}.${ending}`);
    plates.push({
      stl: path('stl'),
      ...(names.includes(`plate_${n}.3mf`) && { threemf: path('3mf') }),
    });
  }
  return plates;
}

/**
 * Returns when the model was made. The folder's name still has the right time after the files were copied to another
 * computer.
 */
async function madeAt(dir: string): Promise<number> {
  const [, day, hour, minute] = DATED.exec(basename(dir)) ?? [];
  const at = new Date(`${day}T${hour}:${minute}`).getTime();
  return Number.isFinite(at) ? at : ((await stat(dir).catch(() => null))?.mtimeMs ?? 0);
}
