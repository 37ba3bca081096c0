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

/** The AI's lines as rows for modelItems. */
export function rowsOf(answer: string): object[] {
  return answer
    .split('\n')
    .map((line) => line.split('|').map((piece) => piece.trim()))
    .filter((pieces) => pieces.length >= 2)
    .map(([title, url, licence]) => ({ title, url, licence }));
}
