/** What AI, code-hosting, payment, model-hub, hosting and chat services put in front of their secret keys. */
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
  [/(?<!\w)(bearer|basic|token)\s+[\w.~+/=-]{3,}/gi, '$1 <secret>'],
];

const VALUES: [RegExp, string][] = [
  [new RegExp(`(?<!\\w)((?:${NAMED})["']?[ \\t]*[:=][ \\t]*["']?)[^\\s"',;&}\\])]+`, 'gi'), '$1<secret>'],
  [
    /(?<!\w)(password|passwd|passcode|passphrase|pass phrase|access code|pairing code|pin code|pw)\s+(?:(?:is|of) )?(?!<)[^\s,;)]+/gi,
    '$1 <secret>',
  ],
];

const KEY_LIKE = new RegExp(`(?:^|[. ])(?:(?:${PREFIXES})[-_]|AIza|AKIA|ASIA|eyJ)`);

/** Keys and tokens that show by their own form. */
export function scrubKeys(text: string): string {
  return apply(RULES, text);
}

/** Values that stand behind a word like "password". */
export function scrubNamedValues(text: string): string {
  return apply(VALUES, text);
}

/** For what the owner may hand on, such as the log: services and programs repeat keys in their own messages. */
export function scrubSecrets(text: string): string {
  return scrubNamedValues(scrubKeys(text));
}

export function looksLikeKey(name: string): boolean {
  return KEY_LIKE.test(name);
}

export function apply(rules: [RegExp, string][], text: string): string {
  return rules.reduce((left, [pattern, by]) => left.replace(pattern, by), text);
}
