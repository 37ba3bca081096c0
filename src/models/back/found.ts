import { existsSync } from 'node:fs';
import { readdir, readFile, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { entriesIn } from '../../base/back/folder_entries.js';
import type { FoundModel } from '../core/channels.js';
import { DRAFT_MARK, NAME_FILE, type ModelFiles, type Plate } from '../core/model.js';
import { coloredBeside } from './colored_beside.js';
import { modelNames } from './model_files.js';
import { shownTitle } from './title.js';

const PROJECT = /^model(?:_v(\d+))?\.blend$/;
const DATED = /^(\d{4}-\d\d-\d\d) (\d\d)(\d\d) /;
const AT_ONCE = 32;

/** The newest version of every model in the Models folder that can be shown and changed, whoever made it. */
export async function foundModels(models: string): Promise<FoundModel[]> {
  const folders = (await entriesIn(models))
    .filter(({ about }) => about?.isDirectory())
    .map(({ path }) => path);
  const found: (FoundModel | null)[] = [];
  while (folders.length > 0) found.push(...(await Promise.all(folders.splice(0, AT_ONCE).map(look))));
  return found.filter((one) => one !== null).toSorted((a, b) => b.at - a.at);
}

/**
 * The files to use in place of one that was noted when the model was made: its owner may have changed it in the 3D
 * Workshop since. Null while that file is the newest.
 */
export async function newerVersion(file: string): Promise<ModelFiles | null> {
  const newest = await look(dirname(file));
  if (!newest || newest.files.blend === file.replace(/\.\w+$/, '.blend')) return null;
  return newest.version > 1 || !existsSync(file) ? newest.files : null;
}

async function look(dir: string): Promise<FoundModel | null> {
  const names = new Set(await readdir(dir).catch(() => []));
  const versions = [...names].flatMap((name) => {
    const project = PROJECT.exec(name);
    return project && names.has(name.replace('.blend', '.glb')) ? Number(project[1] ?? 1) : [];
  });
  if (versions.length === 0 || names.has(DRAFT_MARK)) return null;
  const version = Math.max(...versions);
  const { blend, glb, ...rest } = modelNames(dir, version);
  const there = (path: string) => (names.has(basename(path)) ? path : null);
  const [stl, mini] = [there(rest.stl), there(rest.mini)];
  const colored = stl && coloredBeside(stl);
  // The 3D Studio lays them beside the model that it has made.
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
      preview: there(rest.preview),
      obj: there(rest.obj),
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

/** A folder that isn't there, or can't be written now, keeps the name it has. */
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

/** The folder's name says it, also on a computer to which the files were copied later. */
async function madeAt(dir: string): Promise<number> {
  const [, day, hour, minute] = DATED.exec(basename(dir)) ?? [];
  const at = new Date(`${day}T${hour}:${minute}`).getTime();
  return Number.isFinite(at) ? at : ((await stat(dir).catch(() => null))?.mtimeMs ?? 0);
}
