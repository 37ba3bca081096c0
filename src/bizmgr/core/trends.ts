import { withoutCites } from '../../research/core/brief.js';
import { cutTo } from '../../research/core/clean.js';
import { productsIn } from '../../research/core/wants.js';
import { txt } from './values.js';

/** The questions that Live Research answers for the morning plan. */
export function trendQuestions(
  biz: { services?: unknown } | null | undefined,
  prints = true,
  best: readonly string[] = [],
): string[] {
  const own = best.length ? best.slice(0, 4).join('; ') : productsIn(biz?.services);
  const shop = own ? ` that go with what this shop sells (${cutTo(own, 100)})` : '';
  return [
    `Which ${prints ? '3D printed products' : 'products'}${shop} are selling well or trending on Etsy and TikTok Shop this month? Give 5 ideas, each with its usual price and a short reason.`,
  ];
}

/** The periods in "$12.50" and "1. Dragons" don't end a sentence. */
const SENTENCE_END = /(?<=[.!?])(?<!(?:^|[\s(])\d{1,2}\.)\s+/;

/** Returns the first sentences of a web answer, without duplicates. The result has at most `max` characters. */
export function trendShort(value: unknown, max = 280, sentences = 3): string {
  const text = txt(withoutCites(String(value ?? '')), 4000);
  const kept = new Map<string, string>();
  for (const sentence of text.split(SENTENCE_END)) {
    const key = sentence
      .toLowerCase()
      .replace(/[^\p{L}\p{N}]+/gu, ' ')
      .trim();
    if (key && !kept.has(key)) kept.set(key, sentence.trim());
    if (kept.size >= sentences) break;
  }
  return shortened([...kept.values()].join(' '), max);
}

/** Shortens a text to `max` characters. It ends with a whole sentence if possible, or else with a whole word. */
export function shortened(text: string, max: number): string {
  if (text.length <= max) return text;
  const whole = text.split(SENTENCE_END);
  while (whole.join(' ').length > max) whole.pop();
  const short = whole.join(' ');
  if (short.length > max / 2) return short;
  // Removes the last word, which may be cut off. Not if it's very long: Chinese, Japanese and Thai have no spaces.
  const start = cutTo(text, max).replace(/ \S{0,40}$/, '');
  return `${start.replace(/[\s,;:.\-–]+$/, '')}…`;
}
