const NAME = `[^\\s\\\\/:;,()"']`;
const STARTS = [
  // A drive (C:\) or a folder on another computer (\\server\share).
  `(?<!\\w)[a-z]:[\\\\/]|\\\\\\\\${NAME}{1,80}[\\\\/]`,
  `(?<![\\w\\\\:<>])\\\\${NAME}{1,255}\\\\`,
  `(?<![\\w.~:/\\\\<>-])(?:~/|//?)${NAME}{1,255}/`,
  `(?<!\\w)(?:Pelmora|Models|Pictures|Documents|Desktop|Downloads|OneDrive|AppData|Users|home|Videos|Music)[\\\\/]`,
];
/** The rest of the path. Names may contain spaces and apostrophes, but after a space, another path may begin. */
const REST = `(?:(?!\\s(?:[a-z]:[\\\\/]|\\\\\\\\|~?/${NAME}))(?:[^:;,()"'\\n]|(?<=\\p{L})'(?=\\p{L}))){0,600}`;
/** The hash that the build adds to the names of shared page files, as in "window-EADLLSMZ.js". */
export const BUILT = /-[A-Z0-9]{8}(?=\.js$)/;
const PATHS = STARTS.map((start) => new RegExp(`(?:${start})${REST}`, 'giu'));

/** Removes paths, but keeps the names of our own code files, because they show where the failure happened. */
export function scrubPaths(text: string, known: ReadonlySet<string>): string {
  return PATHS.reduce(
    (left, pattern) =>
      left.replace(pattern, (path) => {
        const trimmed = path.trimEnd();
        const name = trimmed.slice(Math.max(trimmed.lastIndexOf('/'), trimmed.lastIndexOf('\\')) + 1);
        return (known.has(name) ? name.replace(BUILT, '') : '<path>') + (trimmed === path ? '' : ' ');
      }),
    text,
  );
}
