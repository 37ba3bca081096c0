import { listed } from '../../base/core/listed.js';
import { cleanText } from './clean.js';

/** The free model sites that Find me a model searches. */
export const MODEL_SITES = ['printables.com', 'thingiverse.com', 'makerworld.com', 'thangs.com'] as const;
type ModelSite = (typeof MODEL_SITES)[number];
export const SITE_NAME: Record<ModelSite, string> = {
  'printables.com': 'Printables',
  'thingiverse.com': 'Thingiverse',
  'makerworld.com': 'MakerWorld',
  'thangs.com': 'Thangs',
};

export const MOST_MODELS = 12;

export interface FoundModel {
  url: string;
  site: string;
  domain: string;
  title: string;
  snippet: string;
  /** The license, such as "CC BY-SA", or an empty string. */
  licence: string;
  licenceNote: string;
  sell?: boolean;
}

/** Returns the owner's search words on one line. */
export function modelQuery(words: unknown): string {
  return cleanText(words, 120).replace(/\s+/g, ' ');
}

export function siteOf(domain: string): ModelSite | undefined {
  return MODEL_SITES.find((site) => domain === site || domain.endsWith(`.${site}`));
}

const SITES_IN_WORDS = listed(MODEL_SITES, 'or');

export const modelWords = (words: string): string => `${words} 3D printable model`;

/** Returns the search as a question for an AI that can search the web. */
export function modelQuestion(words: string): string {
  return `Find free 3D printable models matching "${words}" on ${SITES_IN_WORDS}. List up to 8, one per line, exactly as: TITLE | FULL PAGE URL | LICENSE (or "unknown"). Only real model pages you found.`;
}

/** Finds a link in plain text, Markdown or code. Some links contain parentheses, such as "(v2)". */
const LINK = /https?:\/\/(?:[^\s()[\]<>`*]|\([^\s()]*\))+/i;

/** Converts the lines of the AI's answer to rows for modelItems(). Many titles contain a "|" themselves. */
export function rowsOf(answer: string): object[] {
  return answer.split('\n').flatMap((line) => {
    const pieces = line.split('|').map((piece) => piece.trim());
    const links = pieces.map((piece) => LINK.exec(piece)?.[0]);
    const at = links.findIndex(Boolean);
    if (at < 1) return [];
    const title = pieces.slice(0, at).filter(Boolean).join(' | ');
    return [{ title: title.replace(/^(?:[-*•]|\d+\.) |\*\*/g, ''), url: links[at], licence: pieces[at + 1] }];
  });
}
