import { el, type Drawn } from '../../base/page/draw.js';
import type { Level, RankedPhrase } from '../core/insights.js';

const LOOK: Record<Level, string> = {
  strong: 'good full',
  good: 'good open',
  fair: 'warn',
  crowded: 'bad',
  few: 'kw-few',
  unknown: '',
};

/** A colored label that says how good a phrase is. */
export const levelTag = ({ level }: RankedPhrase, words: string): Drawn =>
  el('span.tag', { class: LOOK[level] }, words);
