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
  /** A short licence code, or empty. */
  licence: string;
  licenceNote: string;
  sell?: boolean;
}

/** The owner's words on one line. */
export function modelQuery(words: unknown): string {
  return cleanText(words, 120).replace(/\s+/g, ' ');
}

export function siteOf(domain: string): ModelSite | undefined {
  return MODEL_SITES.find((site) => domain === site || domain.endsWith(`.${site}`));
}

const SITES_IN_WORDS = listed(MODEL_SITES, 'or');

export const modelWords = (words: string): string => `${words} 3D printable model`;

/** The same search as a question to an AI that looks it up. */
export function modelQuestion(words: string): string {
  return `Find free 3D printable models matching "${words}" on ${SITES_IN_WORDS}. List up to 8, one per line, exactly as: TITLE | FULL PAGE URL | LICENSE (or "unknown"). Only real model pages you found.`;
}

/** Also in a Markdown link or as code. Some sites' addresses hold "(v2)". */
const LINK = /https?:\/\/(?:[^\s()[\]<>`*]|\([^\s()]*\))+/i;

/** The AI's lines as rows for modelItems. Many titles have a "|" of their own. */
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
