const REMOVED = '[removed]';

/** What the AI providers and a few other services put in front of their keys. */
const PREFIX = '(?:sk-(?:ant-|proj-)?|AIza|xai-|pplx-|tsk_|msy_|gsk_|hf_|ghp_|gho_|ghs_|github_pat_|r8_)';
const KEY = '[\\w-]';
const AHEAD = `(?=${KEY}{0,200}`;

const RULES = [
  new RegExp(`\\b(?:${PREFIX}${KEY}{16,}|xox[abps][-_]${KEY}{10,})`, 'g'),
  // Glued to a word it may also be a name: "desk-organizer-with-two-drawers".
  new RegExp(`(?<=\\w)${PREFIX}${AHEAD}\\d)${AHEAD}[a-z])${AHEAD}[A-Z])${KEY}{16,}`, 'g'),
  /bearer\s+\S{16,}/gi,
  /eyJ[\w-]{10,}\.[\w-]{10,}\.[\w-]+/g,
  /(?<![\da-f])[\da-f]{32,}/gi,
];

const LONG_RUN = /(?<![\w+/-])(?=[\w+/-]{0,200}\d)[\w+/-]{40,}={0,2}/g;

/** Blanks whatever looks like a key, a token or a password. A report is better with a hole than with a secret. */
export function scrub(text: string): string {
  return RULES.reduce((left, rule) => left.replace(rule, REMOVED), text).replace(LONG_RUN, (run) =>
    isPath(run)
      ? run
          .split('/')
          .map((part) => (part.length >= 40 && /\d/.test(part) ? REMOVED : part))
          .join('/')
      : REMOVED,
  );
}

function isPath(run: string): boolean {
  const parts = run.split('/');
  return parts.length > 2 && !/[+=]/.test(run) && parts.every(isName);
}

/** Words, files and folders seldom switch between small letters, capitals and digits; random keys always do. */
function isName(part: string): boolean {
  if (part.length > 64) return false;
  const kinds = [...part].map((c) =>
    /\d/.test(c) ? 'digit' : /[a-z]/.test(c) ? 'small' : /[A-Z]/.test(c) ? 'capital' : '',
  );
  const changes = kinds.filter((kind, i) => i > 0 && kind && kinds[i - 1] && kind !== kinds[i - 1]).length;
  return part.length < 6 || changes <= 0.4 * (part.length - 1);
}
