import { SYNONYMS } from '../../base/core/synonyms.js';
import { withoutCites } from '../../research/core/brief.js';
import { arr, txt } from './values.js';

/** Finds the Library designs that fit a product idea, on this PC and for free. */
const STOP = new Set(
  'the and for with printed print 3d custom personalized personalised gift gifts set of a an my your new cute small big mini style'.split(
    ' ',
  ),
);

export interface Catalog {
  parts?: readonly {
    kind?: string;
    id: string;
    name?: string;
    sub?: string | null;
    cat?: string;
    blurb?: string;
  }[];
  categories?: readonly { id: string; label?: string }[];
}
export interface Match {
  id: string;
  name: string;
  cat: string;
  score: number;
}

export function words(value: unknown): string[] {
  return String(value ?? '')
    .toLowerCase()
    .normalize('NFKD')
    .replace(/[^\p{L}\p{N}\s-]/gu, ' ')
    .split(/[\s-]+/)
    .filter((word) => word.length >= 3 && !STOP.has(word))
    .map((word) => singular(Object.hasOwn(SYNONYMS, word) ? SYNONYMS[word] : word));
}

function singular(word: string): string {
  if (word.length > 4 && word.endsWith('ies')) return `${word.slice(0, -3)}y`;
  return word.length > 3 && word.endsWith('s') && !word.endsWith('ss') ? word.slice(0, -1) : word;
}

export function matchDesigns(idea: string, catalog: Catalog | null | undefined, n = 5): Match[] {
  const query = [...new Set(words(idea.slice(0, 200)))].slice(0, 12);
  if (!query.length) return [];
  const whole = idea.toLowerCase().trim();
  const labels = new Map((catalog?.categories ?? []).map((cat) => [cat.id, cat.label || cat.id]));
  const matches: Match[] = [];
  for (const part of catalog?.parts ?? []) {
    if (part.kind !== 'design' || !/^[a-z0-9_]{1,48}$/.test(part.id)) continue;
    const cat = labels.get(part.cat ?? '') ?? '';
    const worth: [string[], number][] = [
      [words(part.name), 3],
      [words(`${part.sub ?? ''} ${cat}`), 1],
      [words(part.blurb), 0.5],
    ];
    let score = 0;
    for (const word of query) for (const [known, points] of worth) if (known.includes(word)) score += points;
    if (!score) continue;
    if (part.name?.toLowerCase().includes(whole)) score += 5;
    matches.push({ id: part.id, name: (part.name || part.id).slice(0, 60), cat, score });
  }
  matches.sort((a, b) => b.score - a.score || a.name.localeCompare(b.name));
  return matches.slice(0, Math.min(10, Math.max(1, n)));
}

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
