const NAME = `[^\\s\\\\/:;,()"']`;
const STARTS = [
  // A drive or another computer.
  `(?<!\\w)[a-z]:[\\\\/]|\\\\\\\\${NAME}{1,80}[\\\\/]`,
  `(?<![\\w\\\\:<>])\\\\${NAME}{1,255}\\\\`,
  `(?<![\\w.~:/\\\\<>-])(?:~/|//?)${NAME}{1,255}/`,
  `(?<!\\w)(?:Pelmora|Models|Pictures|Documents|Desktop|Downloads|OneDrive|AppData|Users|home|Videos|Music)[\\\\/]`,
];
/** Names hold blanks and apostrophes; what follows a blank may also be the next path. */
const REST = `(?:(?!\\s(?:[a-z]:[\\\\/]|\\\\\\\\|~?/${NAME}))(?:[^:;,()"'\\n]|(?<=\\p{L})'(?=\\p{L}))){0,600}`;
/** What the build adds to the names of the page's shared parts. */
export const BUILT = /-[A-Z0-9]{8}(?=\.js$)/;
const PATHS = STARTS.map((start) => new RegExp(`(?:${start})${REST}`, 'giu'));

/** Paths go, names of our own code files stay: they tell where it failed. */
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
