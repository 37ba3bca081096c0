// Formats and lints the Python scripts: `tsx build/python.ts [--write] [FILE|FOLDER...]`. It runs Ruff from
// node_modules, so nobody has to install a tool and everybody has the same version.
import { PositionEncoding, Workspace, type Diagnostic } from '@astral-sh/ruff-wasm-nodejs';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join, relative, resolve, sep } from 'node:path';

const ROOT = join(import.meta.dirname, '..');
const FOLDERS = ['src', 'build'];

const ruff = new Workspace(
  {
    'line-length': 110,
    'target-version': 'py311',
    format: { 'quote-style': 'single' },
    lint: {
      select: ['E', 'F', 'W', 'B', 'PLE'],
      // E731 and E741 are off because short lambdas and names suit geometry. B023 warns of functions that use a
      // loop's variable, but here they are called before the loop goes on.
      ignore: ['E731', 'E741', 'B007', 'B023', 'B905'],
      // The formatter wraps code at 110. Only strings can be longer, such as sentences for the owner.
      pycodestyle: { 'max-line-length': 150 },
    },
  },
  PositionEncoding.Utf16,
);

const write = process.argv.includes('--write');
const paths = process.argv.slice(2).filter((word) => word !== '--write');
const within = paths.map((path) => resolve(path));
const files = FOLDERS.flatMap((folder) =>
  readdirSync(join(ROOT, folder), { recursive: true, encoding: 'utf8' }).map((name) =>
    join(ROOT, folder, name),
  ),
).filter(
  (file) =>
    file.endsWith('.py') &&
    (within.length === 0 || within.some((place) => file === place || file.startsWith(place + sep))),
);

for (const file of files) {
  const name = relative(ROOT, file);
  const complain = (what: string) => {
    console.error(`${name}${what}`);
    process.exitCode = 1;
  };
  const text = readFileSync(file, 'utf8');
  let formatted: string;
  try {
    formatted = ruff.format(text);
  } catch (error) {
    complain(`: ${String(error)}`);
    continue;
  }
  if (formatted !== text) {
    if (write) writeFileSync(file, formatted);
    else complain(': not formatted. Run `npm run format`.');
  }
  for (const { code, message, start_location: at } of ruff.check(formatted) as Diagnostic[])
    complain(`:${at.row}:${at.column} ${message} (${code})`);
}
