import { readdirSync } from 'node:fs';
import { resolve } from 'node:path';
import { CODE_FILE } from '../core/scrub_env.js';
import { BUILT } from '../core/scrub_paths.js';

const OWN = resolve(import.meta.dirname, '../..');
const SKIPPED = new Set(['node_modules', 'assets', 'fonts', '__pycache__']);
const CODE = new RegExp(`^[a-z0-9_.-]{1,60}\\.${CODE_FILE}$`);
/** File names that the desktop runtime uses for its own code. */
const RUNTIME = ['browser_init', 'renderer_init'];

/** Returns the names of our own code files. A report may contain no other file names. */
export function knownFiles(): ReadonlySet<string> {
  return (known ??= new Set([...RUNTIME, ...codeFiles(OWN, 4)]));
}
let known: ReadonlySet<string> | undefined;

function codeFiles(folder: string, deeper: number): string[] {
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    if (entry.isFile()) return CODE.test(entry.name.replace(BUILT, '')) ? [entry.name] : [];
    const skipped = deeper === 0 || SKIPPED.has(entry.name) || entry.name.startsWith('.');
    return entry.isDirectory() && !skipped ? codeFiles(`${folder}/${entry.name}`, deeper - 1) : [];
  });
}
