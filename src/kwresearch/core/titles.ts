import { rule } from '../../base/core/markets.js';
import { clean, cut, len, noLinks, oneLine } from './plain_text.js';

/** Etsy accepts each of these characters only once in a title. */
const ONCE = { '&': ' and ', '+': ' plus ', ':': ',', '%': ' percent' };

/** Etsy refuses a title with an emoji or a sign such as "$". */
function forEtsy(title: string): string {
  const allowed = title
    .replace(/[^\p{L}\p{M}\p{N}\p{P}\p{Sm}\p{Zs}™©®]\ufe0f?/gu, ' ')
    // The second scale in "1:64 and 1:43 cars" becomes "1/43".
    .replace(/(?<=:.*\d):(?=\d)/g, '/');
  const worded = Object.entries(ONCE).reduce((text, [sign, word]) => {
    const rest = text.indexOf(sign) + 1;
    return text.slice(0, rest) + text.slice(rest).replaceAll(sign, word);
  }, allowed);
  // The words in ONCE end with a space: "S25+, S26" would become "S25 plus , S26".
  return worded.replace(/ (?=[,)])/g, '');
}

export function cleanTitle(value: unknown, place?: unknown): { title: string; cut: boolean; links: number } {
  const { id, titleMax } = rule(place);
  const { text, removed } = noLinks(clean(value, titleMax + 400));
  const title = oneLine(id === 'etsy' ? forEtsy(text) : text);
  if (len(title) <= titleMax) return { title, cut: false, links: removed };
  const start = cut(title, titleMax + 1);
  const word = start.lastIndexOf(' ');
  const short = word > 0.6 * titleMax ? start.slice(0, word) : cut(title, titleMax);
  return { title: short.replace(/[\s,|\-–:;]+$/, ''), cut: true, links: removed };
}

export interface TitleCheck {
  ok: boolean;
  n: number;
  max: number;
  /** The title is allowed, but the marketplace suggests another length. */
  tip: boolean;
  text: string;
}

export function checkTitle(value: unknown, place?: unknown): TitleCheck {
  const { name, titleMax: max, titleMin, titleTip } = rule(place);
  const n = len(oneLine(value));
  const answer = (ok: boolean, text: string, tip = false): TitleCheck => ({ ok, n, max, tip, text });
  if (!n) return answer(false, 'Add a title.');
  if (n > max) return answer(false, `${n - max} characters too long for ${name}.`);
  if (n < titleMin) return answer(false, `${name} needs at least ${titleMin} characters.`);
  if (titleTip && (n < titleTip[0] || n > titleTip[1]))
    return answer(true, `Fits. ${name} suggests ${titleTip[0]} to ${titleTip[1]} characters.`, true);
  return answer(true, '');
}
