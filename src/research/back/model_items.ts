import { fields, list } from '../../base/core/read.js';
import { cleanText } from '../core/clean.js';
import { licence } from '../core/licence.js';
import { MOST_MODELS, SITE_NAME, siteOf, type FoundModel } from '../core/models.js';
import { cleanUrl } from '../../base/back/web_link.js';

/** Returns the search results that are pages of the free model sites, without duplicates. */
export function modelItems(rows: unknown, { fromAI = false } = {}): FoundModel[] {
  const found = new Map<string, FoundModel>();
  for (const row of list(rows).map(fields)) {
    if (found.size === MOST_MODELS) break;
    const link = cleanUrl(row.url);
    const site = link && siteOf(link.domain);
    if (!site || found.has(link.url)) continue;
    const title = cleanText(row.title, 120) || 'Untitled model';
    const snippet = cleanText(row.snippet, 300);
    const { code, note, sell } = licence(`${title} ${snippet} ${cleanText(row.licence)}`, { fromAI });
    found.set(link.url, {
      ...link,
      site: SITE_NAME[site],
      title,
      snippet,
      licence: code,
      licenceNote: note,
      ...(sell !== undefined && { sell }),
    });
  }
  return [...found.values()];
}
