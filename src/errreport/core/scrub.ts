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
/** Every group of two digits or more, which tells a telephone number from a version. */
const DOTTED_PHONE =
  /(?<![\w.#]|\d:)(?:\+?\d{1,5}(?:[ .()-]{1,3}\d{2,8}){2,5}|0\d{1,4}\.\d{5,9})(?!\w|[.:#]\w)/g;

/**
 * Leaves the shape of a failure and takes out whatever could tell about the owner. The order matters: an
 * earlier step takes whole what a later one would only take in part.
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
  const whole = name.trim();
  if (whole.length < 2) return text;
  const letter = '[\\p{L}\\p{N}_]';
  return text.replace(
    new RegExp(`(?<!${letter})${escaped(whole)}(?!${letter}|\\.${CODE_FILE}(?!${letter}))`, 'giu'),
    by,
  );
}

const longNumber = (all: string) => (all.replace(/\D/g, '').length >= 9 ? '<n>' : all);

function scrubNumbers(text: string): string {
  return text
    .replace(/(?<!\w)0[A-Z0-9]{14}(?!\w)/g, '<serial>')
    .replace(/(?<!\w)[0-9a-f]{12,}(?!\w)/gi, (all) =>
      all.length >= 16 || (/\d/.test(all) && /\D/.test(all)) ? '<hex>' : all,
    )
    .replace(/(?<![\w+/=-])[\w+/=-]{20,}(?![\w+/=-])/g, (all) => {
      const digits = all.replace(/\D/g, '').length;
      const mixed = /[a-z]/.test(all) && /[A-Z]/.test(all) && digits > 0;
      return mixed || (digits >= 4 && all.length - digits >= 4) ? '<secret>' : all;
    })
    .replace(PHONE, longNumber)
    .replace(DOTTED_PHONE, longNumber)
    .replace(/(?<![\w.:#-])\d{7,}(?!\w|\.\w)/g, '<n>');
}

const ID = '[A-Za-z_$][\\w$]{0,80}';
const FRAME = new RegExp(
  `^at ((?:async )?(?:new )?${ID}(?:\\.(?:${ID}|<anonymous>)){0,6}(?: \\[as ${ID}\\])?) \\((.{0,2000})\\)$`,
);

/** One stack line: a plain function name stays as it is. */
export function scrubFrame(line: string, env: ScrubEnv): string {
  const [, name, place] = FRAME.exec(line.trim()) ?? [];
  const user = env.user.trim().toLowerCase();
  const telling = !name || looksLikeKey(name) || (user.length >= 3 && name.toLowerCase().includes(user));
  return telling ? scrubText(line, env) : `at ${name} (${scrubText(place, env)})`.slice(0, MAX_LINE);
}
