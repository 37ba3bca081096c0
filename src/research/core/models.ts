import { cleanText, privateText } from './clean.js';

/** The free model sites that Find me a model searches, by their domains. */
export const SITE_NAME: Record<string, string> = {
  'printables.com': 'Printables',
  'thingiverse.com': 'Thingiverse',
  'makerworld.com': 'MakerWorld',
  'thangs.com': 'Thangs',
};
export const MODEL_SITES = Object.keys(SITE_NAME);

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

/** The owner's words as they are sent. */
export function modelQuery(words: unknown): string {
  return cleanText(privateText(words), 120).replace(/\s+/g, ' ');
}

export function searchRequest(words: string): object {
  return {
    query: `${words} 3D printable model`,
    max_results: MOST_MODELS,
    search_domain_filter: MODEL_SITES,
  };
}

export function siteOf(domain: string): string | undefined {
  return MODEL_SITES.find((site) => domain === site || domain.endsWith(`.${site}`));
}

const SITES_IN_WORDS = `${MODEL_SITES.slice(0, -1).join(', ')} or ${MODEL_SITES.at(-1)}`;

/** The same search as a question to an AI that looks it up. */
export function modelQuestion(words: string): string {
  return `Find free 3D printable models matching "${words}" on ${SITES_IN_WORDS}. List up to 8, one per line, exactly as: TITLE | FULL PAGE URL | LICENSE (or "unknown"). Only real model pages you found.`;
}

/** The AI's lines as rows for modelItems. */
export function rowsOf(answer: string): object[] {
  return answer
    .split('\n')
    .map((line) => line.split('|').map((piece) => piece.trim()))
    .filter((pieces) => pieces.length >= 2)
    .map(([title, url, licence]) => ({ title, url, licence }));
}
