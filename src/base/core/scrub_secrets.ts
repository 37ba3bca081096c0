/** How secret keys begin, at AI, code-hosting, payment, model-hub, hosting and chat services. */
const PREFIXES = [
  'sk|pk|rk|xai|pplx|tsk|tcli|msy|gsk|nvapi|hf|r8',
  'ghp|gho|ghu|ghs|ghr|github_pat|glpat|npm|pypi|dckr_pat',
  'xoxa|xoxb|xoxp|xoxr|xoxs|xapp|whsec|shpat|dop_v1|sntrys',
].join('|');

const NAMED = [
  'x-api-key|x-goog-api-key|x-admin-token|api[ _-]?key',
  '(?:access|refresh)[ _-]?token|(?:access|pairing|pin)[ _-]?code|pass[ _-]?phrase|token|secret',
  'password|passwd|passcode|pass|pwd|pw|pin|authorization|auth',
  'key|email|ssid|wifi|serial|sn',
].join('|');

const RULES: [RegExp, string][] = [
  [/-----BEGIN [A-Z0-9 ]{1,40}-----(?:(?!-----END )[^])*(?:-----END [A-Z0-9 ]{1,40}-----)?/g, '<secret>'],
  [/(?<!\w)wifi:.*/gi, '<wifi>'],
  [/(?<!\w)eyJ[\w-]{6,}\.[\w-]{2,}(?:\.[\w-]*)?/g, '<secret>'],
  [new RegExp(`(?<!\\w)(?:${PREFIXES})[-_][\\w-]{6,}`, 'g'), '<key>'],
  [/(?<!\w)AIza[\w-]{20,}/g, '<key>'],
  [/(?<!\w)(?:AKIA|ASIA)[A-Z0-9]{16}(?!\w)/g, '<key>'],
  [/(?<!\w)(bearer)\s+[\w.~+/=-]{3,}/gi, '$1 <secret>'],
  // "Basic package" and "token limit" are ordinary words and stay.
  [
    /(?<!\w)(basic|BASIC|Basic|token|TOKEN|Token)\s+(?![A-Z]?[a-z]+(?![\w~+/=-]|\.\w))[\w.~+/=-]{3,}/g,
    '$1 <secret>',
  ],
  // Attached to a word, such a prefix may also be part of a name: "desk-organizer-with-two-drawers". Only a long run of
  // digits, small and capital letters is a key then.
  [
    new RegExp(
      `(?<=\\w)(?:${PREFIXES})[-_](?=[\\w-]{0,200}\\d)(?=[\\w-]{0,200}[a-z])(?=[\\w-]{0,200}[A-Z])[\\w-]{16,}`,
      'g',
    ),
    '<key>',
  ],
];

const VALUES: [RegExp, string][] = [
  [new RegExp(`(?<!\\w)((?:${NAMED})["']?[ \\t]*[:=][ \\t]*["']?)[^\\s"',;&}\\])]+`, 'gi'), '$1<secret>'],
  [
    /(?<!\w)(password|passwd|passcode|passphrase|pass phrase|access code|pairing code|pin code|pw)\s+(?:(?:is|of) )?(?!<)[^\s,;)]+/gi,
    '$1 <secret>',
  ],
];

const KEY_LIKE = new RegExp(`(?:^|[. ])(?:(?:${PREFIXES})[-_]|AIza|AKIA|ASIA|eyJ)`);

/** Replaces keys and tokens that are recognizable by their format. */
export function scrubKeys(text: string): string {
  return apply(RULES, text);
}

/** Replaces values that follow a word like "password". */
export function scrubNamedValues(text: string): string {
  return apply(VALUES, text);
}

/**
 * Replaces every secret in a text for the log or a report that the owner may pass on. Error messages of services and
 * programs may repeat a key.
 */
export function scrubSecrets(text: string): string {
  return scrubLongRuns(scrubNamedValues(scrubKeys(text)));
}

const HEX = /(?<![\da-f])[\da-f]{32,}/gi;
const LONG_RUN = /(?<![\w+/-])(?=[\w+/-]{0,200}\d)[\w+/-]{40,}={0,2}/g;

/** Replaces long random strings, because some services' keys have no prefix. */
function scrubLongRuns(text: string): string {
  return text.replace(HEX, '<secret>').replace(LONG_RUN, (run) =>
    isPath(run)
      ? run
          .split('/')
          .map((part) => (part.length >= 40 && /\d/.test(part) ? '<secret>' : part))
          .join('/')
      : '<secret>',
  );
}

function isPath(run: string): boolean {
  const parts = run.split('/');
  return parts.length > 2 && !/[+=]/.test(run) && parts.every(isName);
}

/**
 * Names of files and folders seldom switch between small letters, capitals and digits. Random keys do so all the time.
 */
function isName(part: string): boolean {
  if (part.length > 64) return false;
  const kinds = [...part].map((c) =>
    /\d/.test(c) ? 'digit' : /[a-z]/.test(c) ? 'small' : /[A-Z]/.test(c) ? 'capital' : '',
  );
  const changes = kinds.filter((kind, i) => i > 0 && kind && kinds[i - 1] && kind !== kinds[i - 1]).length;
  return part.length < 6 || changes <= 0.4 * (part.length - 1);
}

export function looksLikeKey(name: string): boolean {
  return KEY_LIKE.test(name);
}

export function apply(rules: [RegExp, string][], text: string): string {
  return rules.reduce((left, [pattern, by]) => left.replace(pattern, by), text);
}
