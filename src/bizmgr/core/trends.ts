import { withoutCites } from '../../research/core/brief.js';
import { arr, txt } from './values.js';

/** What Live Research is asked for the morning plan. */
export function trendQuestions(biz: { services?: unknown } | null | undefined): string[] {
  const services = txt(biz?.services, 80);
  const shop = services ? ` for a shop that sells ${services}` : '';
  return [
    `What 3D printed products are selling well or trending on Etsy and TikTok Shop this week${shop}? Give 5 product ideas with one short reason each.`,
  ];
}

/** The first few sentences of a web answer, each once, cut at a sentence or a word. */
export function trendShort(value: unknown, max = 280, sentences = 3): string {
  const text = txt(withoutCites(String(value ?? '')), 4000);
  const kept = new Map<string, string>();
  for (const sentence of arr(text.match(/[^.!?]+[.!?]*/g)) as string[]) {
    const key = sentence
      .toLowerCase()
      .replace(/[^\p{L}\p{N}]+/gu, ' ')
      .trim();
    if (key && !kept.has(key)) kept.set(key, sentence.trim());
    if (kept.size >= sentences) break;
  }
  const short = [...kept.values()].join(' ');
  if (short.length <= max) return short;
  const start = short.slice(0, max);
  const end = Math.max(...['. ', '! ', '? '].map((mark) => start.lastIndexOf(mark)));
  if (end > max / 2) return start.slice(0, end + 1);
  return `${start.slice(0, Math.max(1, start.lastIndexOf(' '))).replace(/[\s,;:.\-–]+$/, '')}…`;
}
