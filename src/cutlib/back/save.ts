/*
 * Creates a folder for one design, writes its SVG, DXF, PNG and instruction text there, and
 * returns their paths with the design's details.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { newFolder } from '../../base/back/new_folder.js';
import type { CutFile, MadeFiles } from '../core/channels.js';
import type { CutFileSet } from '../core/job.js';

type JobDir = (task: string) => string;

/** Writes the files of a design into a new model folder. */
export async function save(made: CutFileSet, jobDir: JobDir): Promise<MadeFiles> {
  const { title, sizeText, warnings, dpi } = made;
  // The name goes into a path, so only 1 to 48 lowercase letters, digits and hyphens pass: `cat-2`
  // gives `cat-2.svg`, while `Cat` gives `cut-file.svg`.
  const base = /^[a-z0-9-]{1,48}$/.test(made.base) ? made.base : 'cut-file';
  const dir = newFolder(`cut file ${made.base.replaceAll('-', ' ')}`, jobDir);
  const file = (name: string, type: CutFile['type'], label: string) => ({
    path: join(dir, name),
    type,
    label,
  });
  const files = [
    file(`${base}.svg`, 'svg', 'SVG for Cricut Design Space, Silhouette Designer, Inkscape and lasers'),
    file(`${base}.dxf`, 'dxf', 'DXF for Silhouette Studio Basic and laser cutters'),
    file(`${base}.png`, 'png', `PNG picture (see-through, ${dpi} DPI) for print then cut`),
    file('How to cut.txt', 'txt', 'How to cut, step by step'),
  ];
  const contents = { svg: made.svg, dxf: made.dxf, png: made.png, txt: made.how };
  // The writes run one at a time. If one fails, the promise rejects and the files already written
  // stay.
  for (const { path, type } of files) await writeFile(path, contents[type]);
  return { dir, title, sizeText, warnings, dpi, files };
}
