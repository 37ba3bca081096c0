import { cleanText } from '../core/clean.js';
import type { FoundSource } from '../core/brief.js';
import { cleanUrl } from '../../base/back/web_link.js';

const MOST_SOURCES = 20;

/** Adds a source if its link is safe to show and not in the list yet. Returns the source if it was added. */
export function addSource(
  sources: FoundSource[],
  link: unknown,
  title?: unknown,
  snippet?: unknown,
): FoundSource | undefined {
  const found = cleanUrl(link);
  if (!found || sources.length >= MOST_SOURCES || sources.some(({ url }) => url === found.url))
    return undefined;
  const source = {
    ...found,
    title: cleanText(title, 140) || found.domain,
    snippet: cleanText(snippet, 400),
  };
  sources.push(source);
  return source;
}
