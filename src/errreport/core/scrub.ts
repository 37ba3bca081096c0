import { apply, looksLikeKey, scrubKeys, scrubNamedValues } from '../../base/core/scrub_secrets.js';
import { UNSEEN } from '../../base/core/unseen.js';
import { CODE_FILE, escaped, type ScrubEnv } from './scrub_env.js';
import { scrubAddresses, scrubEmails, scrubHosts, scrubLinks } from './scrub_hosts.js';
import { scrubPaths } from './scrub_paths.js';
import { scrubQuotes } from './scrub_quotes.js';

const MAX_IN = 20_000;
const MAX_LINE = 300;

const SHORT_NAME = /(?<!\w)[a-z0-9]{1,6}~\d{1,2}(?!\w)/gi;
const MODELS: [RegExp, string][] = [
  [
    /(?<!\w)(?:claude|chatgpt|gpt|gemini|grok|deepseek|sonar|llama|mistral|mixtral|qwen|kimi|meshy|tripo|phi|command)(?:-[\w.:]+)+/gi,
    '<model>',
  ],
  [/(?<!\w)(?:llama|qwen|gpt|phi)\d[\w.:-]*/gi, '<model>'],
  [/(?<!\w)o[1-9](?!\w)(?:-[\w.:-]+)?/g, '<model>'],
];
const PHONE = /(?<![\w.#]|\d:)\+?\d[\d \t()-]{7,40}\d(?!\w|:|[.#]\w)/g;
/**
 * A telephone number with dots, such as 555.123.4567. After the first group, each has at least two digits, unlike in
 * most version numbers.
 */
const DOTTED_PHONE =
  /(?<![\w.#]|\d:)(?:\+?\d{1,5}(?:[ .()-]{1,3}\d{2,8}){2,5}|0\d{1,4}\.\d{5,9})(?!\w|[.:#]\w)/g;

/**
 * Removes everything that could say something about the owner, and keeps what describes the failure. The order
 * matters: each step removes as a whole what a later one would only remove in part.
 */
export function scrubText(given: unknown, env: ScrubEnv): string {
  let text = (given == null ? '' : String(given))
    .slice(0, MAX_IN)
    .normalize('NFKC')
    .replace(/\r\n?/g, '\n')
    .replace(UNSEEN, ' ');
  for (const secret of env.exact.map((s) => s.trim()))
    if (secret.length >= 3) text = text.replace(new RegExp(escaped(secret), 'gi'), '<private>');

  text = scrubLinks(scrubKeys(text));
  text = scrubEmails(scrubNamedValues(text));
  text = scrubPaths(text, env.known).replace(SHORT_NAME, '<path>');
  text = scrubName(scrubName(text, env.user, '<user>'), env.host, '<pc>');
  text = scrubAddresses(apply(MODELS, scrubHosts(text)));
  text = scrubQuotes(scrubNumbers(text));

  return text
    .split('\n')
    .map((line) =>
      line
        .replace(/[ \t]+/g, ' ')
        .trimEnd()
        .slice(0, MAX_LINE),
    )
    .join('\n')
    .trim();
}

function scrubName(text: string, name: string, by: string): string {
  const trimmed = name.trim();
  if (trimmed.length < 2) return text;
  const letter = '[\\p{L}\\p{N}_]';
  return text.replace(
    new RegExp(`(?<!${letter})${escaped(trimmed)}(?!${letter}|\\.${CODE_FILE}(?!${letter}))`, 'giu'),
    by,
  );
}

const longNumber = (match: string) => (match.replace(/\D/g, '').length >= 9 ? '<n>' : match);

function scrubNumbers(text: string): string {
  return text
    .replace(/(?<!\w)0[A-Z0-9]{14}(?!\w)/g, '<serial>')
    .replace(/(?<!\w)[0-9a-f]{12,}(?!\w)/gi, (match) =>
      match.length >= 16 || (/\d/.test(match) && /\D/.test(match)) ? '<hex>' : match,
    )
    .replace(/(?<![\w+/=-])[\w+/=-]{20,}(?![\w+/=-])/g, (match) => {
      const digits = match.replace(/\D/g, '').length;
      const mixed = /[a-z]/.test(match) && /[A-Z]/.test(match) && digits > 0;
      return mixed || (digits >= 4 && match.length - digits >= 4) ? '<secret>' : match;
    })
    .replace(PHONE, longNumber)
    .replace(DOTTED_PHONE, longNumber)
    .replace(/(?<![\w.:#-])\d{7,}(?!\w|\.\w)/g, '<n>');
}

const ID = '[A-Za-z_$][\\w$]{0,80}';
const FRAME = new RegExp(
  `^at ((?:async )?(?:new )?${ID}(?:\\.(?:${ID}|<anonymous>)){0,6}(?: \\[as ${ID}\\])?) \\((.{0,2000})\\)$`,
);

/** Scrubs one line of a stack trace. An ordinary function name is kept. */
export function scrubFrame(line: string, env: ScrubEnv): string {
  const [, name, place] = FRAME.exec(line.trim()) ?? [];
  const user = env.user.trim().toLowerCase();
  const mayBePrivate = !name || looksLikeKey(name) || (user.length >= 3 && name.toLowerCase().includes(user));
  return mayBePrivate ? scrubText(line, env) : `at ${name} (${scrubText(place, env)})`.slice(0, MAX_LINE);
}
