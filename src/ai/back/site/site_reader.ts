import { objectIn } from '../../../base/core/ai_json.js';
import { PlainError } from '../../../base/core/plain_error.js';
import { isRecord, type Fields } from '../../../base/core/result.js';
import { textOf } from './html_text.js';
import { normalize, resolve } from './site_address.js';
import { getPage, type Page, type Reading } from './site_page.js';

const MAX_TEXT = 14_000;
const MOST_PAGES = 7;
/** Finds pages with business details by their address or the text of their link, most important kind first. */
const DETAILS = [
  /contact|in.touch|reach.us|call.us|impressum|imprint|find.us|visit/i,
  /service|pric|\brates?\b|charge|menu/i,
  /faq|question|help/i,
  /shop|product|store|collection/i,
  /\bareas?\b|hours|location|shipping|delivery|returns/i,
  /about|story|who.we.are|\bteam\b|\bmeet\b/i,
];
/** Matches a link's address and the beginning of its text. The length limits keep this fast on malformed pages. */
const LINK =
  /\shref\s*=\s*(?:"([^"]*)"|'([^']*)')(?:[^<>]{0,300}>(?:\s{0,40}<(?!\/?a\b)[^<>]{0,300}>){0,3}([^<]{0,60}))?/gi;

const FIELDS = ['name', 'about', 'services', 'area', 'hours', 'contact', 'tone', 'faq'] as const;
export type SiteFields = Record<(typeof FIELDS)[number], string>;

export const PROMPT = [
  "You read a small business's website and fill in a profile their AI assistants will use. Answer with JSON only, no other text:",
  JSON.stringify(Object.fromEntries(FIELDS.map((field) => [field, '']))),
  '- about: what they do and for whom, 1 to 3 sentences.',
  '- services: their services or products with prices or price ranges if the site shows them, one per line.',
  '- area: where they work or ship.',
  '- hours: opening hours if shown.',
  '- contact: how customers book or reach them (phone, email, booking link).',
  '- tone: 3 to 6 words describing how the site sounds.',
  '- faq: up to 6 common questions with their answers from the site, as "Q: ... A: ..." lines.',
  'Use only what the website says. Leave a field as "" if the site doesn\'t say. Never invent prices, phone numbers or hours.',
].join('\n');

/** Returns the text of a website's home page and of its most useful pages with business details. */
export async function readSite(typed: string, options: Partial<Reading> = {}): Promise<string> {
  const reading = { local: false, resolve, idleMs: 15_000, bodyMs: 20_000, ...options };
  const home = await getHome(typed, reading);
  const pages = [home];
  const seen = new Set([withoutQuery(home.url)]);
  for (const link of detailLinks(home)) {
    if (pages.length >= MOST_PAGES) break;
    if (seen.has(withoutQuery(link))) continue;
    seen.add(withoutQuery(link));
    const page = await getPage(link, reading).catch(() => null);
    if (page) pages.push(page);
  }
  let room = 3 * MAX_TEXT;
  const texts = pages.map(({ url, html }, i) => {
    // Each page gets an equal share of the room that is left. Otherwise, a long home page would take all of it.
    const words = textOf(html).slice(0, Math.min(MAX_TEXT, room / (pages.length - i)));
    room -= words.length;
    return `\n\n=== ${url.href} ===\n${words}`;
  });
  return `Website pages:\n${texts.join('')}`;
}

/** Whether the pages contain enough text to ask the AI about them. */
export function hasText(site: string): boolean {
  return (
    site
      .replace('Website pages:', '')
      .replace(/^=== .* ===$/gm, '')
      .trim().length >= 80
  );
}

async function getHome(typed: string, reading: Reading): Promise<Page> {
  const url = normalize(typed, reading.local);
  try {
    return await getPage(url, reading);
  } catch (error) {
    if (error instanceof PlainError) throw error;
    // Many small websites still have no working certificate.
    if (!/^\s*https?:\/\//i.test(typed)) {
      url.protocol = 'http:';
      const plain = await getPage(url, reading).catch(() => null);
      if (plain) return plain;
    }
    throw new PlainError("Couldn't open your website. Check the address and your internet connection.");
  }
}

/**
 * Returns the links to pages with details, starting with the best page of each kind: a menu may begin with twenty
 * products.
 */
function detailLinks(home: Page): URL[] {
  const links = [...linksOf(home)].map(({ link, words }) => {
    const byAddress = DETAILS.findIndex((kind) => kind.test(link.pathname));
    return { link, kind: byAddress < 0 ? DETAILS.findIndex((kind) => kind.test(words)) : byAddress };
  });
  const best = DETAILS.flatMap((_, kind) => {
    const ofKind = links.filter((link) => link.kind === kind);
    // The shortest path is best: "/contact" rather than "/blog/how-we-contact-buyers".
    return ofKind.sort((a, b) => a.link.pathname.length - b.link.pathname.length)[0] ?? [];
  });
  return [...best, ...links.filter((one) => one.kind >= 0 && !best.includes(one))].map(({ link }) => link);
}

function* linksOf({ url, html }: Page): Generator<{ link: URL; words: string }> {
  for (const [, double, single, words = ''] of html.matchAll(LINK)) {
    const href = double ?? single;
    if (!URL.canParse(href, url.href)) continue;
    const link = new URL(href, url);
    link.hash = '';
    if (link.origin === url.origin) yield { link, words };
  }
}

const withoutQuery = (url: URL) => url.origin + url.pathname;

/** Reads the profile from the AI's answer, which may contain other text around it. */
export function parse(answer: string): SiteFields {
  const profile = objectIn(answer);
  if (!profile) throw new PlainError("Couldn't read the details from your website. Fill them in by hand.");
  return Object.fromEntries(
    FIELDS.map((field) => [field, asText(profile[field]).slice(0, 3000)]),
  ) as SiteFields;
}

/**
 * Converts a field to text. The AI was asked for text, but sometimes returns lists and objects. A number alone means
 * nothing, so it is dropped.
 */
function asText(value: unknown): string {
  if (typeof value === 'string') return value.trim();
  if (Array.isArray(value))
    return value
      .map((one) => (isRecord(one) ? inOneLine(one) : asText(one)))
      .filter(Boolean)
      .join('\n');
  if (!isRecord(value)) return '';
  return Object.entries(value)
    .map(([name, one]) => [name, part(one)])
    .filter(([, one]) => one)
    .map(([name, one]) => `${name}: ${one}`)
    .join('\n');
}

const part = (value: unknown): string =>
  typeof value === 'number' ? String(value) : asText(value).replaceAll('\n', ', ');

/** {question, answer} becomes "Q: ... A: ...", and {name, price} "Gutter cleaning, $120". */
function inOneLine(record: Fields): string {
  const parts = Object.entries(record).flatMap(([name, value]) => {
    const words = part(value);
    if (!words) return [];
    const mark = /^(q|a)(uestion|nswer)?$/i.exec(name)?.[1];
    return [{ mark, words: mark ? `${mark.toUpperCase()}: ${words}` : words }];
  });
  return parts.map(({ words }) => words).join(parts.some(({ mark }) => mark) ? ' ' : ', ');
}
