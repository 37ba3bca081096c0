import { rule } from '../../base/core/markets.js';
import { asText, clean, cut, len, oneLine } from './plain_text.js';

export interface TagCheck {
  ok: boolean;
  tag: string;
  n: number;
  problem: '' | 'none' | 'empty' | 'long';
  /** Whether cleaning changed more than case and spacing. */
  changed?: boolean;
  /** A message for the owner, or an empty string. */
  text: string;
}

/** Keeps only characters that marketplaces allow in tags. */
export function cleanTag(value: unknown): string {
  return asText(value)
    .slice(0, 200)
    .normalize('NFC')
    .replace(/[\u2018\u2019\u02bc`\u00b4]/g, "'")
    .replace(/[\u2010-\u2015]/g, '-')
    .replace(/[_/\\|,;:.&+]+/g, ' ')
    .replace(/[^\p{Script=Latin}0-9 '-]/gu, '')
    .replace(/ +/g, ' ')
    .replace(/^['\- ]+|['\- ]+$/g, '')
    .toLowerCase();
}

export function checkTag(value: unknown, place?: unknown): TagCheck {
  const { name, tags, tagMax } = rule(place);
  const tag = cleanTag(value);
  const n = len(tag);
  const refuse = (problem: TagCheck['problem'], text: string): TagCheck => ({
    ok: false,
    tag,
    n,
    problem,
    text,
  });
  if (!tags) return refuse('none', `${name} listings don't use tags.`);
  if (!tag) return refuse('empty', 'Type a word or short phrase. Letters, numbers and spaces only.');
  if (n > tagMax) return refuse('long', `Too long: ${n} of ${tagMax} characters. Use a shorter phrase.`);
  const changed = tag !== oneLine(value).toLowerCase();
  const text = changed ? "Changed to fit Etsy's rules (letters, numbers and spaces only)." : '';
  return { ok: true, tag, n, problem: '', changed, text };
}

interface Dropped {
  tag: string;
  why: 'not text' | 'empty' | 'long' | 'full';
}

export function tagList(given: unknown, place?: unknown): { tags: string[]; dropped: Dropped[] } {
  // Some AI models return the tags as one text.
  const list: unknown = typeof given === 'string' ? given.split(/[,;\n]+/) : given;
  const most = rule(place).tags;
  const tags: string[] = [];
  const dropped: Dropped[] = [];
  for (const entry of most && Array.isArray(list) ? (list.slice(0, 60) as unknown[]) : []) {
    if (typeof entry !== 'string') {
      dropped.push({ tag: '', why: 'not text' });
      continue;
    }
    const checked = checkTag(entry, place);
    if (!checked.ok)
      dropped.push({
        tag: cut(checked.tag || clean(entry, 40), 40),
        why: checked.problem as 'empty' | 'long',
      });
    else if (tags.includes(checked.tag)) continue;
    else if (tags.length >= most) dropped.push({ tag: checked.tag, why: 'full' });
    else tags.push(checked.tag);
  }
  return { tags, dropped };
}

/** Fills the list of tags with search phrases. These have to be sorted, best first. */
export function fillTags(
  tags: readonly string[],
  phrases: readonly (string | { keyword: string })[],
  place?: unknown,
): { tags: string[] } {
  const most = rule(place).tags;
  const full = tags.slice(0, most);
  for (const phrase of phrases) {
    if (full.length >= most) break;
    const checked = checkTag(typeof phrase === 'string' ? phrase : phrase?.keyword, place);
    if (checked.ok && !full.includes(checked.tag)) full.push(checked.tag);
  }
  return { tags: full };
}
